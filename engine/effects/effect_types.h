// The catalogue: what can stand in a slot, and which controls it has. Slots, menus and presets walk these rows and name
// no effect. The README says what a new effect takes.
#pragma once

#include "engine/effects/effect_object.h"

#include <memory>
#include <span>

namespace juce {
class String;
}

namespace tovex {

class SG;

enum class Role {
    none,
    on,
    dryWet,
    wakes,  // makes the effect sound, beside its On switch
};

struct EffectParameter {
    const char* name;
    int look;  // SG_GUI_SHOWS_AS
    int unit;  // of the value text
    float initial;
    Role role = Role::none;
};

/// How the controls are laid out in the effect's panel. All have their On switch at the left edge and Dry/Wet at the
/// right.
enum class KnobLayout {
    singleRow,
    compact,  // one column further from the On switch
    twoRow,   // pairs of parameters above each other
    fourRow,
};

/// When a slot counts as sounding. The parameters of a slot that doesn't are not computed.
enum class Activity {
    ofEffect,  // asks the effect; without one it never sounds
    onSwitch,  // reads the parameter with the role `on`
    always,
};

/// What a slot does while the song is stopped. Some effects show or control something even then.
enum class Standstill { rests, playsOn };

struct EffectType {
    int type;  // in structures and presets, so it never changes
    const char* name;
    std::span<const EffectParameter> parameters;
    KnobLayout layout;
    float columns;
    std::unique_ptr<EffectObject> (*make)(double sampleRate) = nullptr;  // of an effect that is more than a module
    Activity activity = Activity::ofEffect;
    std::span<const float> pairShifts = {};  // moves the pairs of a twoRow panel into groups, in 0.0777 columns
    Standstill standstill = Standstill::rests;

    /// False when the slot passes its sound on unchanged.
    bool hasEffect() const noexcept;
    /// What sounds in the slot, or null.
    std::unique_ptr<EffectObject> makeEffect(double sampleRate) const;
};

/// The types that an effect can be chosen from, in the order of the menu.
std::span<const EffectType> effectTypes() noexcept;

/// The row of a type. Types 21..59 are reserved and share a row without an effect; null for numbers that no type has.
const EffectType* findEffectType(int type) noexcept;

/// Appends the name of a type, nothing for an unknown one.
void _GET_FX_NAME(juce::String& text, int type);

/// Sets up a generator as the type describes its parameter `index`: name, look, unit, initial value and place. An index
/// that the type doesn't have changes nothing.
void describeParameter(SG& target, int type, int index) noexcept;

}  // namespace tovex

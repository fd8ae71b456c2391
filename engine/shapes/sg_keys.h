// The XML keys of a shape generator. Each setting is one row. The structure and presets are both read and written by
// walking this table.
#pragma once

#include "engine/shapes/sg.h"
#include "engine/shapes/sg_looks.h"

#include <limits>
#include <span>
#include <variant>

namespace tovex {

enum class KeyRule {
    integer,  // the whole number at the start of the text
    real,     // a decimal number; in the compact form a whole number of 100000ths, where -1 is the initial value
    decimal,  // a decimal number in both forms
    flag,     // true when the text begins with 1, t or y
    colour,   // ARGB, written as an unsigned decimal number
    text,
};

/// When a preset stores the setting.
enum class PresetPart {
    none,     // never: the structure alone decides
    value,    // always
    editing,  // with the shapes
    midi,     // with the shapes, when the preset may bring its own MIDI map
    meta,     // of generators that carry meta values
};

/// A field of the settings or of the looks, or one entry of an array.
struct SG_Member {
    using S = SG_Settings;
    using L = SG_Looks;
    using Field =
        std::variant<int S::*, float S::*, double S::*, bool S::*, std::array<int, 4> S::*, std::array<int, 18> S::*,
                     std::array<float, 18> S::*, int L::*, float L::*, char (L::*)[128], std::array<int, 13> L::*,
                     std::array<float, 64> L::*, std::array<bool, 4> L::*>;

    template <typename Pointer>
    SG_Member(Pointer member, int onlyEntry = -1) : field(member), entry(onlyEntry) {}

    Field field;
    int entry;  // -1 = all of them: the name of the key is followed by the index
};

template <typename Field>
auto& fieldOf(auto& generator, Field SG_Settings::*member) noexcept {
    return generator.settings.*member;
}
template <typename Field>
auto& fieldOf(auto& generator, Field SG_Looks::*member) noexcept {
    return (*generator.looks).*member;
}

struct SG_Key {
    const char *longName, *compactName;
    KeyRule rule;
    double initial;  // when the key is missing or not a finite number
    SG_Member member;
    PresetPart preset = PresetPart::none;
    double lowest = -std::numeric_limits<double>::infinity(), highest = -lowest;
};

std::span<const SG_Key> sgKeys();  // in reading order

/// The number that an attribute holds by the rule; `initial` when it is missing or not finite.
double readNumber(const juce::XmlElement* element, const juce::String& name, KeyRule rule, bool compact,
                  double initial);

/// Reads one row. A null element gives the initial value.
void readKey(const SG_Key& key, const juce::XmlElement* element, bool compact, SG& generator);
/// All rows at once: what the element doesn't name gets its initial value.
void readKeys(const juce::XmlElement* element, bool compact, SG& generator);
void writeKey(const SG_Key& key, juce::XmlElement& element, bool compact, const SG& generator);
/// The same, but leaves the key out when the setting has its initial value.
void writeChangedKey(const SG_Key& key, juce::XmlElement& element, bool compact, const SG& generator);
/// True while the setting has the value that a missing key gives.
bool isInitial(const SG_Key& key, const SG& generator);
void copyKey(const SG_Key& key, const SG& from, SG& to) noexcept;  // [audio]

}  // namespace tovex

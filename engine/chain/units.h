// What a musician reads beside a knob and in the host's automation lane: every parameter carries a unit id, and the
// unit turns the parameter's position 0..1 into text.
//
// Ids 0..126 are the system's own units. Ids from 10000 name a parameter of an effect module, whose own descriptor
// writes the text: 10000 + (effect type - 60) * 100 + parameter. Any other id has no text.
//
// All functions append to the string they get, hold no state, and may be called on any thread, the audio thread
// included. Any position is safe, NaN and infinity included, and so is any id.
#pragma once

#include "engine/effects/unit_ids.h"

#include <juce_core/juce_core.h>

#include <array>
#include <functional>

namespace tovex {

constexpr int ownUnitCount = unit::count;

/// The text of the position `x` in a unit. The short form is for narrow buttons in the performance view.
void UNIT_get_LABEL(bool shortForm, juce::String& out, int unit, float x);

/// The name of an own unit, "-" for any other id.
void UNIT_getString_UNIT(juce::String& out, int unit);

/// The unit of a rate under one of the SG_SYNC types; `unsynced` where the type is none.
int UNIT_of_sync(int sync, int unsynced) noexcept;

/// How many choices the host offers for a parameter of this unit; 0 where the host shows a continuous value.
int UNIT_get_host_choices(int unit) noexcept;

/// Unit 51 numbers the buttons of a selector, so its count of choices follows from how the selector is drawn.
constexpr int hostChoicesFollowButtons = -1;

/// For host parameters that run from 0 to 100: entry k writes the long form of unit k. The length that the host asks
/// for is ignored: hosts cut texts themselves.
extern const std::array<std::function<juce::String(float percent, int maximumLength)>, ownUnitCount> valueToKELO_UNIT;

/// The name or a value's text of an effect module's parameter, written by the module's own descriptor. With `nameOut`
/// the name is written and no value text. Both buffers hold 512 bytes. Returns the module's number of parameters, or -1
/// (and writes nothing) when the effect type has no module or the module no such parameter.
int UNIT_get_QV_String_from_Norm(int type, int index, float x, char* nameOut, char* textOut);

/// "C3" for note 60. The names of notes 0..127 also bind presets to keys by their file names.
void UNIT_note_to_string(juce::String& out, int note);

}  // namespace tovex

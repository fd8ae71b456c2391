// Reads MIDI controllers, and stores the user's default map in a file.
#pragma once

#include "engine/chain/host_param.h"

#include <cstdint>
#include <optional>
#include <vector>

namespace juce {
class File;
}

namespace tovex {

/// A control change, a pitch bend or a channel pressure.
struct ControllerMove {
    int channel = 0;     // 1..16
    int controller = 0;  // as in MIDIMAP_Structure
    float position = 0.0f;
};
std::optional<ControllerMove> controllerMoveOf(const std::uint8_t* message, int bytes) noexcept;  // [audio]

/// Whether the message may come from the host: many reset the pedal, the wheels and the pressure of all channels when a
/// song starts, stops or jumps. MIDI learn must wait for a knob that is really moved.
bool isReset(const ControllerMove& move) noexcept;  // [audio]

/// False when the map could not be written; an older file then stays as it was.
[[nodiscard]] bool saveMIDIMappingToFile(const std::vector<MIDIMAP_Structure>& map, const juce::File& file);
/// Nothing when there is no such file or it can't be read. A damaged one yields the records that are left.
std::optional<std::vector<MIDIMAP_Structure>> loadMIDIMappingFromFile(const juce::File& file);

/// The player's own map, for new instances and for sounds without one.
juce::File defaultMidiMapFile();
bool usesDefaultMidiMap();  // the player can switch it off
std::optional<std::vector<MIDIMAP_Structure>> readDefaultMidiMap();

}  // namespace tovex

/*
 * Turns raw MIDI bytes into controller positions from 0 to 1, recognises those that may be a
 * host's reset, and keeps bindings in a binary file. Pitch bend and channel pressure get
 * controller numbers above 127, so that they fit into a binding like any control change without
 * clashing with one. Loading reads the fields in the order in which saving writes them, so both
 * must change together.
 */
#include "engine/chain/midi_map.h"

#include "engine/dsp/toolbox/files.h"
#include "engine/dsp/toolbox/found_files.h"
#include "engine/dsp/toolbox/paths.h"

#include <juce_core/juce_core.h>

#include <algorithm>

namespace tovex {

namespace {

constexpr int firstModeMessage = 120, lastModeMessage = 127, pitchBend = 130, channelPressure = 131;

}  // namespace

std::optional<ControllerMove> controllerMoveOf(const std::uint8_t* message, int bytes) noexcept {
    const int kind = bytes > 0 ? message[0] & 0xF0 : 0, channel = bytes > 0 ? (message[0] & 0x0F) + 1 : 0;
    // A control change divides by 128, so that its highest value stays just below the end of the travel.
    if (kind == 0xB0 && bytes >= 3)
        return ControllerMove{ channel, message[1], static_cast<float>(message[2]) / 128.0f };
    // The low seven bits come first. A centred wheel sends 0 and 64: 64 * 128 + 0 = 8192, and 8192
    // / 16384 is exactly 0.5, the value that isReset compares with.
    if (kind == 0xE0 && bytes >= 3)
        return ControllerMove{ channel, pitchBend, static_cast<float>(message[2] * 128 + message[1]) / 16384.0f };
    // Has a single data byte, so two bytes are enough. Its highest value, 127, gives exactly 1.
    if (kind == 0xD0 && bytes >= 2)
        return ControllerMove{ channel, channelPressure, static_cast<float>(message[1]) / 127.0f };
    return std::nullopt;
}

bool isReset(const ControllerMove& move) noexcept {
    const bool isModeMessage = move.controller >= firstModeMessage && move.controller <= lastModeMessage;
    // A knob that is really turned down to 0 counts as a reset too.
    return isModeMessage || move.position == (move.controller == pitchBend ? 0.5f : 0.0f);
}

// The file: a count, then for each binding channel, controller and host position, all 32-bit little-endian.

bool saveMIDIMappingToFile(const std::vector<MIDIMAP_Structure>& map, const juce::File& file) {
    juce::MemoryOutputStream out;
    out.writeInt(static_cast<int>(map.size()));
    for (const MIDIMAP_Structure& binding : map)
        for (const int field : { binding.MIDIMAP_CH, binding.MIDIMAP_CC, binding.MIDIMAP_HOST_POS })
            out.writeInt(field);
    return replaceFile(file, out.getMemoryBlock());
}

std::optional<std::vector<MIDIMAP_Structure>> loadMIDIMappingFromFile(const juce::File& file) {
    juce::MemoryBlock data;
    if (constexpr int longest = 1 << 20; !readFile(file, data, longest)) return std::nullopt;
    // Reads from `data` without copying it, so the block has to outlive the stream.
    juce::MemoryInputStream in(data, false);
    std::vector<MIDIMAP_Structure> map;
    // The count is only trusted as far as there is data.
    for (int left = in.readInt(); left > 0 && !in.isExhausted(); --left) {
        MIDIMAP_Structure& binding = map.emplace_back();
        // Past the end readInt gives 0: a last record that breaks off after its channel is kept,
        // with controller and host position 0.
        for (int* field : { &binding.MIDIMAP_CH, &binding.MIDIMAP_CC, &binding.MIDIMAP_HOST_POS })
            *field = in.readInt();
    }
    return map;
}

juce::File defaultMidiMapFile() {
    return Paths::get(Folder::preferences).getChildFile("defaultusermidimapping.dat");
}

// The file's presence is the switch; its contents are not read here.
bool usesDefaultMidiMap() {
    return Paths::get(Folder::preferences).getChildFile("midiauto.txt").existsAsFile();
}

std::optional<std::vector<MIDIMAP_Structure>> readDefaultMidiMap() {
    return usesDefaultMidiMap() ? loadMIDIMappingFromFile(defaultMidiMapFile()) : std::nullopt;
}

}  // namespace tovex

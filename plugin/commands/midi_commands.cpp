// MIDI learn and the MIDI map.

#include "plugin/commands.h"
#include "plugin/plugin_processor.h"

namespace tovex {
namespace {

void setLearnMode(KELOAudioProcessor& processor, COMMAND_POST& command) {
    processor.midi_learn_mode = command.ints[0] == 1;
    if (!processor.midi_learn_mode) processor.fx_chain.MIDIMAP_cancel_learn();
    if (command.ints[1] == 1) processor.reportMidiMap();
}

void learnOrForget(KELOAudioProcessor& processor, COMMAND_POST& command) {
    auto& chain = processor.fx_chain;
    const int position = command.ints[0];
    const bool forgets = command.ints[1] == 1, learns = command.ints[2] == 1;
    if (!forgets && !learns) {
        chain.MIDIMAP_cancel_learn();
    } else if (static_cast<std::size_t>(position) < chain.host.HOST_PARAMS.size()) {
        if (forgets)
            chain.MIDIMAP_forget(command.target.ID_LV, command.target.ID_SG);
        else
            chain.MIDIMAP_start_learn(position, command.target.ID_LV, command.target.ID_SG);
    }
}

// clang-format off
constexpr CommandRow rows[] = {
    { 1024, CommandRow::engine, setLearnMode },
    { 1025, CommandRow::engine, learnOrForget },
    { 1026, CommandRow::engine, [](KELOAudioProcessor& p, COMMAND_POST&) { p.fx_chain.MIDIMAP_forget_all(); } },
    { 1027, CommandRow::engine, [](KELOAudioProcessor& p, COMMAND_POST& c) { p.fx_chain.midi.KEEP_MIDI_LEARN = c.ints[0] == 1; } },
    { 1028, CommandRow::engine, [](KELOAudioProcessor& p, COMMAND_POST& c) { p.fx_chain.midi.LEARN_PANEL_FLAG = c.ints[0] == 1; } },
    { 1029, CommandRow::engine, [](KELOAudioProcessor& p, COMMAND_POST& c) { p.fx_chain.midi.LEARN_PANEL_VALUE = c.ints[0]; } },
    { 1030, CommandRow::service, [](KELOAudioProcessor& p, COMMAND_POST&) { p.update_midiauto(true); } },
};
// clang-format on

}  // namespace

std::span<const CommandRow> midiCommands() {
    return rows;
}

}  // namespace tovex

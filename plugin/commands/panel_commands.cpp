// What the preset panel shows, kept here while no window is open; and the preferences.

#include "engine/dsp/text.h"
#include "plugin/commands.h"
#include "plugin/plugin_processor.h"

namespace tovex {
namespace {

void setManualId(KELOAudioProcessor& processor, COMMAND_POST& command) {
    auto& masters = processor.fx_chain.MASTER_SG_CHAIN;
    const auto position = static_cast<std::size_t>(command.ints[0]);
    if (position >= masters.size()) return;
    masters[position]->settings.SG_VPG[KELO_VPG_MANUAL] = command.ints[1];
    if (SG* const live = processor.fx_chain.get_SG(masters[position]->settings))
        live->settings.SG_VPG[KELO_VPG_MANUAL] = command.ints[1];
}

/// The view hides and shows controls by what selectors say; twice, since one selector can bring another to light.
void refreshVisibility(KELOAudioProcessor& processor, COMMAND_POST&) {
    if (processor.fx_chain.host.HOST_PARAMS.empty()) return;
    for (int i = 0; i < 2; ++i) processor.fx_chain.post({ .code = 525 });
}

// clang-format off
constexpr CommandRow rows[] = {
    { 1005, CommandRow::service,
      [](KELOAudioProcessor& p, COMMAND_POST& c) { p.set_ZARN_Preference(c.ints[0], c.ints[1] == 1, c.text.c_str()); } },
    { 1032, CommandRow::engine, [](KELOAudioProcessor& p, COMMAND_POST& c) { p.fx_chain.editor.HELP_OPEN = c.ints[0] == 1; } },
    { 1033, CommandRow::engine, [](KELOAudioProcessor& p, COMMAND_POST& c) { p.fx_chain.editor.SETTINGS_OPEN = c.ints[0] == 1; } },
    { 1034, CommandRow::engine, [](KELOAudioProcessor& p, COMMAND_POST& c) { p.fx_chain.editor.METER_LAYOUT = c.ints[0]; } },
    { 1035, CommandRow::engine, [](KELOAudioProcessor& p, COMMAND_POST& c) { p.fx_chain.preset.PRESET_EDITED = c.ints[0] == 1; } },
    { 1036, CommandRow::engine, [](KELOAudioProcessor& p, COMMAND_POST& c) { p.fx_chain.preset.PRESET_FAVOURITE = c.ints[0] == 1; } },
    { 1037, CommandRow::engine, refreshVisibility },
    { 1038, CommandRow::engine, [](KELOAudioProcessor& p, COMMAND_POST& c) { p.fx_chain.preset.PresetLockMode = c.ints[0]; } },
    { 1039, CommandRow::engine, [](KELOAudioProcessor& p, COMMAND_POST& c) { p.gui_height = c.ints[0]; } },
    { 1040, CommandRow::engine, setManualId },
};
// clang-format on

}  // namespace

std::span<const CommandRow> panelCommands() {
    return rows;
}

}  // namespace tovex

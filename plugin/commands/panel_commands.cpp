// The state of the panels, kept here while no window is open, and the preferences.

#include "engine/chain/messages/panel_messages.h"
#include "engine/chain/messages/preset_messages.h"
#include "engine/chain/messages/view_messages.h"
#include "engine/chain/preferences.h"
#include "plugin/commands.h"
#include "plugin/plugin_processor.h"

#include <utility>

namespace tovex {
namespace {

using Processor = KELOAudioProcessor;

void setPreference(Processor& processor, const command::SetPreference& change, COMMAND_POST& record) {
    processor.set_ZARN_Preference(change.preference, change.isOn, record.text.c_str());
}

// The id is stored twice: in the settings of the master at this position and, if get_SG finds one
// for them, in those of the live generator. Writing only one of them would let the two disagree. A
// negative element becomes a huge position in the cast and is refused.
void setManualId(Processor& processor, const command::SetManualId& change) {
    auto& masters = processor.fx_chain.MASTER_SG_CHAIN;
    const auto position = static_cast<std::size_t>(change.element);
    if (position >= masters.size()) return;
    masters[position]->settings.SG_VPG[KELO_VPG_MANUAL] = change.manualId;
    if (SG* const live = processor.fx_chain.get_SG(masters[position]->settings))
        live->settings.SG_VPG[KELO_VPG_MANUAL] = change.manualId;
}

/// Selectors decide which controls the view shows. Done twice, since one selector can reveal another.
void refreshVisibility(Processor& processor, const command::RefreshVisibility&) {
    // Without host parameters there are no selectors to report.
    if (processor.fx_chain.host.HOST_PARAMS.empty()) return;
    for (int i = 0; i < 2; ++i) processor.fx_chain.post(report::SelectorsMoved{});
}

// An entry with two functions splits its work: for the window height, the first writes the value
// to storage, the second sets gui_height in the processor.
constexpr CommandRow rows[] = {
    inService<setPreference>(),
    inEngine<[](Processor& p, const command::SetHelpOpen& c) { p.fx_chain.editor.HELP_OPEN = c.isOpen; }>(),
    inEngine<[](Processor& p, const command::SetSettingsOpen& c) { p.fx_chain.editor.SETTINGS_OPEN = c.isOpen; }>(),
    inEngine<[](Processor& p, const command::SetMeterLayout& c) { p.fx_chain.editor.METER_LAYOUT = c.layout; }>(),
    inEngine<[](Processor& p, const command::SetPresetEdited& c) {
        // Setting the mark goes through markEdited, while clearing it writes the field directly.
        // The return keeps the line below from clearing the mark again at once.
        if (c.isEdited) return p.fx_chain.markEdited();
        p.fx_chain.preset.PRESET_EDITED = Edited::no;
    }>(),
    inEngine<[](Processor& p, const command::SetPresetFavourite& c) {
        // std::exchange stores the new value and returns the old one, so the host hears of a
        // change only if the two differ. Sending the same state twice tells it nothing.
        if (std::exchange(p.fx_chain.preset.PRESET_FAVOURITE, c.isFavourite) != c.isFavourite) p.tellHostOfChange();
    }>(),
    inEngine<refreshVisibility>(),
    inEngine<[](Processor& p, const command::SetPresetLock& c) { p.fx_chain.preset.PresetLockMode = c.lockMode; }>(),
    inService<[](Processor&, const command::SetWindowHeight& c) { writeWindowHeight(c.height); },
              [](Processor& p, const command::SetWindowHeight& c) { p.gui_height = c.height; }>(),
    inEngine<setManualId>(),
};

}  // namespace

std::span<const CommandRow> panelCommands() {
    return rows;
}

}  // namespace tovex

// MIDI learn and the MIDI map.

#include "engine/chain/messages/midi_messages.h"
#include "plugin/commands.h"
#include "plugin/plugin_processor.h"

namespace tovex {
namespace {

using Processor = KELOAudioProcessor;

// Switching the mode off also cancels a learn that is still waiting for a controller; switching it
// on starts none, since that takes a LearnControl command. The map is reported only on request, in
// either case.
void setLearnMode(Processor& processor, const command::SetLearnMode& mode) {
    processor.midi_learn_mode = mode.isOn;
    if (!mode.isOn) processor.fx_chain.MIDIMAP_cancel_learn();
    if (mode.wantsMap) processor.reportMidiMap();
}

// The two flags give three cases. With neither set, a waiting learn is cancelled, and the host
// parameter isn't looked at. Otherwise the parameter must exist, even for forgetting, which then
// uses only the generator's ids. If both flags are set, forgetting wins.
void learnControl(Processor& processor, const command::LearnControl& control) {
    auto& chain = processor.fx_chain;
    if (!control.forgets && !control.learns) {
        chain.MIDIMAP_cancel_learn();
    } else if (chain.host.at(control.hostParam) != nullptr) {
        if (control.forgets)
            chain.MIDIMAP_forget(control.generator.ID_LV, control.generator.ID_SG);
        else
            chain.MIDIMAP_start_learn(control.hostParam, control.generator.ID_LV, control.generator.ID_SG);
    }
}

constexpr CommandRow rows[] = {
    inEngine<setLearnMode>(),
    inEngine<learnControl>(),
    inEngine<[](Processor& p, const command::ForgetMidiMap&) { p.fx_chain.MIDIMAP_forget_all(); }>(),
    inEngine<[](Processor& p, const command::KeepMidiMap& c) { p.fx_chain.midi.KEEP_MIDI_LEARN = c.isOn; }>(),
    inEngine<[](Processor& p, const command::SetLearnPanelFlag& c) { p.fx_chain.midi.LEARN_PANEL_FLAG = c.isOn; }>(),
    inEngine<[](Processor& p, const command::SetLearnPanelValue& c) { p.fx_chain.midi.LEARN_PANEL_VALUE = c.value; }>(),
    inService<[](Processor& p, const command::StoreDefaultMidiMap&) { p.update_midiauto(true); }>(),
};

}  // namespace

std::span<const CommandRow> midiCommands() {
    return rows;
}

}  // namespace tovex

// Commands of the performance view: texts, elements, and UNDO for knobs.

#include "engine/chain/messages/view_messages.h"
#include "plugin/commands.h"
#include "plugin/plugin_processor.h"

#include <cmath>

namespace tovex {
namespace {

using Processor = KELOAudioProcessor;

KELO_HOST_PARAM* controlAt(Processor& processor, int hostParam) {
    const auto& controls = processor.fx_chain.host.HOST_PARAMS;  // never changes
    const auto place = static_cast<std::size_t>(hostParam);
    return place < controls.size() ? controls[place].get() : nullptr;
}

void sendValueText(Processor& processor, const command::RequestValueText& request) {
    const auto& masters = processor.fx_chain.MASTER_SG_CHAIN;
    if (const auto place = static_cast<std::size_t>(request.element); place < masters.size())
        processor.fx_chain.FX_SG_MASTER_KNOB_send_Label_Value_to_GUI(masters[place]->settings);
}

void storeKnobStep(Processor& processor, const command::StoreKnobStep& step) {
    if (const auto* const control = controlAt(processor, step.hostParam))
        processor.keepKnobStep({ step.hostParam, control->position() });
}

void storeKnobValue(Processor& processor, const command::StoreKnobValue& step) {
    if (controlAt(processor, step.hostParam) != nullptr && std::isfinite(step.value))
        processor.keepKnobStep({ step.hostParam, clamp01(step.value) });
}

/// The window sets the control to its older value and notifies the host. The present value is kept for the way back.
void stepKnobs(Processor& processor, bool (ChangesManager<KnobStep>::*step)(KnobStep&), const KnobStep* next) {
    KnobStep current = next != nullptr ? *next : KnobStep{};
    if (const auto* const control = controlAt(processor, current.hostParam)) current.value = control->position();
    const bool hasMoved = next != nullptr && (processor.knob_undo.*step)(current);
    const EngineGate::Visit visit(processor.gate);
    if (hasMoved)
        processor.postKnobUndo(current.hostParam, current.value);
    else
        processor.postKnobUndo();
}

void undoKnob(Processor& processor, const command::UndoKnob&) {
    stepKnobs(processor, &ChangesManager<KnobStep>::undo, processor.knob_undo.nextUndo());
}

void redoKnob(Processor& processor, const command::RedoKnob&) {
    stepKnobs(processor, &ChangesManager<KnobStep>::redo, processor.knob_undo.nextRedo());
}

void setUnit(Processor& processor, const command::SetUnit& change) {
    if (SG* const sg = processor.fx_chain.get_modulator(change.generator)) {
        sg->settings.SG_UNIT = change.unit;
        sg->settings.value_updated = true;
    }
}

void sendElements(Processor& processor, const command::RequestElements&) {
    processor.fx_chain.OPENGL_Send_FFX_Data(processor.visits());
}

constexpr CommandRow rows[] = {
    inEngine<sendValueText>(),
    inService<storeKnobStep>(),
    inService<storeKnobValue>(),
    inService<undoKnob>(),
    inService<redoKnob>(),
    inEngine<setUnit>(),
    inService<sendElements>(),
    inEngine<[](Processor& p, const command::ResendValueTexts&) { p.fx_chain.forget_sent_labels(); }>(),
    inEngine<[](Processor& p, const command::RestartModulation&) { p.fx_chain.restart_modulation(); }>(),
};

}  // namespace

std::span<const CommandRow> controlCommands() {
    return rows;
}

}  // namespace tovex

// Commands of the performance view: texts, elements, and UNDO of what the player does there.

#include "engine/chain/messages/view_messages.h"
#include "plugin/commands.h"
#include "plugin/plugin_processor.h"
#include "plugin/shape_lists.h"

#include <algorithm>
#include <cmath>

namespace tovex {
namespace {

using Processor = KELOAudioProcessor;

void sendValueText(Processor& processor, const command::RequestValueText& request) {
    const auto& masters = processor.fx_chain.MASTER_SG_CHAIN;
    if (const auto place = static_cast<std::size_t>(request.element); place < masters.size())
        processor.fx_chain.FX_SG_MASTER_KNOB_send_Label_Value_to_GUI(masters[place]->settings);
}

void storeKnobStep(Processor& processor, const command::StoreKnobStep& step) {
    if (const auto* const control = processor.fx_chain.host.at(step.hostParam))
        processor.keepFaceStep({ .knobs = { { step.hostParam, control->position() } } });
}

void storeKnobValue(Processor& processor, const command::StoreKnobValue& step) {
    if (processor.fx_chain.host.at(step.hostParam) == nullptr || !std::isfinite(step.value)) return;
    const KnobStep knob{ step.hostParam, clamp01(step.value) };
    FaceStep* const last = step.joinsLastStep ? processor.face_undo.newest() : nullptr;
    if (last == nullptr) return processor.keepFaceStep({ .knobs = { knob } });
    if (std::ranges::find(last->knobs, knob.hostParam, &KnobStep::hostParam) == last->knobs.end())
        last->knobs.push_back(knob);
}

/// Each control gets its older position, and the present one is kept for the way back.
void exchangePositions(Engine_FX_Chain& chain, std::vector<KnobStep>& knobs) noexcept {
    for (KnobStep& knob : knobs) {
        KELO_HOST_PARAM& control = *chain.host.at(knob.hostParam);
        control.setFromPlayer(std::exchange(knob.value, control.position()));
    }
    chain.markEdited();
}

/// Takes the player's last action back, or the last one that was taken back forward again. What the shape editor has
/// changed since then belongs to its own UNDO, and is left out here.
template <bool isRedo, typename Command>
void stepThroughActions(Processor& processor, const Command&) {
    auto& steps = processor.face_undo;
    while (const FaceStep* const next = isRedo ? steps.nextRedo() : steps.nextUndo()) {
        FaceStep step = *next;
        const bool isCurve = step.curve != noGenerator;
        if (isCurve && !stepThroughShapes(processor, step.curve, isRedo, isRedo ? step.before : step.after)) {
            steps.dropNext(isRedo);
            continue;
        }
        if (!isCurve) {
            const EngineGate::Visit visit(processor.gate);
            if (step.sound != processor.fx_chain.editor.LOADS) break;  // another preset has begun in this moment
            exchangePositions(processor.fx_chain, step.knobs);
        }
        isRedo ? steps.redo(step) : steps.undo(step);
        break;
    }
    const EngineGate::Visit visit(processor.gate);
    processor.postKnobUndo();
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
    inService<stepThroughActions<false, command::UndoKnob>>(),
    inService<stepThroughActions<true, command::RedoKnob>>(),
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

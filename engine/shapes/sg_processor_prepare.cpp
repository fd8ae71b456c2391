/*
 * Decides, before a slice is computed, which nodes of the modulation graph have work to do. Each
 * node enters itself in the shared list, then visits its upstream and the nodes in its slots, so a
 * reader stands before the inputs that it is the first to reach. The answers travel back the other
 * way: an input that moves makes its reader move, unless the reader's effect is silent. The list
 * of occupied slots is built only while children_count is -1.
 */
#include "engine/dsp/rc_envelope.h"
#include "engine/dsp/toolbox/numeric.h"
#include "engine/shapes/fast_path.h"
#include "engine/shapes/sg_processor.h"
#include "engine/shapes/value_operations.h"

namespace tovex {

bool SG_Processor::SG_Process_node_Pre_Process_Init(std::vector<SG_Processor*>& prepared,
                                                    const SlicePrep& prep) noexcept {
    // order_index may be left from an earlier pass, so it counts only if the list holds this very
    // node there. Entering before the recursion also ends loops: a node reached again through its
    // own inputs answers with the needs_process it had before.
    if (order_index < prepared.size() && prepared[order_index] == this)
        return needs_process;  // reached before in this pass
    order_index = prepared.size();
    prepared.push_back(this);

    SG_Settings& settings = sg->settings;
    if (prep.restart) children_count = proc_selector = -1;
    if (prep.sample_rate > 2000.0 && prep.sample_rate != sample_rate) {
        sample_rate = prep.sample_rate;
        last_slot_value.fill(-1.0f);  // all times are counted in samples
        if (env != nullptr) env->set_sample_freq(static_cast<float>(sample_rate));
    }
    if (prep.tempo_changed || prep.restart) settings.resync = true;

    // An effect that doesn't sound needs no modulation, except of its On switch, which otherwise could never wake it
    // again.
    const bool isOfEffect = settings.ID_LV == -1 && settings.ID_FX >= 0;
    const auto slot = static_cast<std::size_t>(settings.ID_FX);
    if (isOfEffect && !prep.forced && !settings.fx_active_hold && prep.active_effects != nullptr &&
        slot < prep.active_effects->size())
        settings.fx_active = (*prep.active_effects)[slot];

    if (isPlainParameter()) {
        value_in = value_out = value_follow = out[0] = clamp01(settings.SG_GUI_POS_CURRENT_IN);
        out_per_sample = 0;
        return needs_process = false;
    }

    const auto slides = [&settings](int input) { return settings.SGC_GUI_CURRENT_IN[input] > 0.0f; };
    passes_input = isParameter() && !slides(InputSlot::up) && !slides(InputSlot::down) && !slides(InputSlot::inertia);

    const bool isComputedAnyway = prep.forced || prep.restart;
    bool inputsMove = false;
    if (upstream != nullptr && (settings.fx_active || isComputedAnyway))
        inputsMove = upstream->SG_Process_node_Pre_Process_Init(prepared, prep);
    if (children_count == -1) listChildren();
    // Must follow the upstream's call above, because it reads the slots_move and needs_process
    // that are set there.
    slots_move = hasMovingRate();
    // The assignment doesn't short-circuit, so each child is entered in the list even when an
    // earlier one has already moved.
    for (int i = 0; i < children_count; ++i)
        slots_move |= slot_node[children_slot[i]]->SG_Process_node_Pre_Process_Init(prepared, prep);
    slots_read = false;
    inputsMove |= slots_move;

    const bool hasMoved = out_per_sample == 1;  // a value that has come to rest is computed once more
    // Relies on the order of SgMode: the modes from lfo to out must stay together.
    const bool hasOwnTime = settings.SG_MODE >= SgMode::lfo && settings.SG_MODE <= SgMode::out;
    bool changed = inputsMove || is_edited || hasMoved || hasOwnTime;
    if (settings.ID_LV >= 0) changed |= movesByItself(proc_selector != -1 ? proc_selector : valueOperation());
    // A follower is computed again when its curve gives another result than value_follow, or while
    // velocity isn't zero. With the knob at rest, an edited curve alone can be enough.
    if (settings.ID_LV >= 0 && settings.SG_MODE == SgMode::follow) {
        if (upstream == nullptr && slotInput(InputSlot::in) == nullptr) value_in = settings.SG_GUI_POS_CURRENT_IN;
        sg->Update_SG_LFO_SHAPE_MORPHED(&settings.curve_changed, false);
        value_out = CurveReader(*sg, bezier, CurveReader::Input::position).at(value_in);
        changed |= value_out != value_follow || velocity != 0.0f;
    }
    needs_process = isComputedAnyway || (settings.fx_active && changed);
    if (needs_process) return true;
    block = this;
    if (hasMoved) {  // its effect has gone silent: the block would now repeat for ever
        out[0] = value_follow;
        out_per_sample = 0;
        ramp_done = rampSamples;
    }
    return false;
}

/// A generator without a Rate of its own takes the one of the follower that feeds it.
bool SG_Processor::hasMovingRate() const noexcept {
    if (upstream == nullptr || upstream->sg->settings.SG_MODE != SgMode::follow) return false;
    const bool isPassedOn = sg->settings.SG_SYNC > 0 && upstream->sg->settings.SG_SYNC > 0;
    return upstream->slots_move || (isPassedOn && upstream->needs_process);
}

// Packs the occupied slots to the front: nodes in slots 0 and 3, neither of them Other, give
// children_slot 0, 3 and a count of 2. Under thru, Other is left out, so its node isn't visited
// from here.
void SG_Processor::listChildren() noexcept {
    const bool usesOther = valueOperation() != ValueOperation::thru;
    children_count = 0;
    for (std::size_t slot = 0; slot < slot_node.size(); ++slot)
        if (slot_node[slot] != nullptr && (slot != InputSlot::other || usesOther))
            children_slot[children_count++] = static_cast<std::int8_t>(slot);
}

}  // namespace tovex

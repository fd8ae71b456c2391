/*
 * Computes one generator for one slice. SG_Process_node_Process calls itself on the main input,
 * then on the slot nodes when the slots must be read, and only then runs the stage of the
 * generator's mode, which fills the block that readers reach through at(). done_this_slice lets
 * several readers share a node without computing it twice. Current values are also kept in
 * SG_Settings, from which play() resumes and to which set_constant() writes an edited slot.
 */
#include "engine/shapes/sg_processor.h"

#include "engine/dsp/rc_envelope.h"
#include "engine/dsp/toolbox/numeric.h"
#include "engine/shapes/sync_rates.h"
#include "engine/shapes/value_operations.h"

#include <algorithm>

namespace tovex {

// A constant has no generator: sg stays null, so processing returns at once and readers get out[0]
// for the whole slice.
SG_Processor::SG_Processor() {
    block = this;
}
// Defined here because the header only declares AdsrRc, and unique_ptr needs the complete type to
// delete it.
SG_Processor::~SG_Processor() = default;

SG_Processor::SG_Processor(SG* generator, fast_Bezier* curves) : SG_Processor() {
    bezier = curves;
    // The player can turn any modulator into an envelope while it sounds.
    if (generator->settings.ID_LV >= 0) env = std::make_unique<kqv::dsp::ctrl::env::AdsrRc>();
    play(generator);
}

void SG_Processor::play(SG* generator) noexcept {
    sg = generator;
    const SG_Settings& settings = sg->settings;
    if (settings.SG_MODE == SgMode::lfo) return;  // starts at 0
    value_in = out[0] = settings.SG_GUI_POS_CURRENT_IN;
    value_out = settings.SG_GUI_POS_CURRENT_OUT;
    value_follow = foreseen = settings.SG_GUI_POS_FOLLOW_OUT;
}

// With foreseen at 0 and the ramp marked as done, the first slice can't glide down from a value of
// the previous song. The delay buffer is kept but emptied, which needs no allocation.
void SG_Processor::beginSong() noexcept {
    velocity = std::numeric_limits<float>::infinity();  // the value arrives with the next slice
    foreseen = 0.0f;
    ramp_done = rampSamples;

    SG_Settings& settings = sg->settings;
    settings.lfo_phase = 0.0;
    settings.resync = true;
    last_phase = 1.0f;
    last_segment = last_grid_step = last_tick = -1;

    settings.walk_value = 0.0f;
    settings.walk_playing = false;
    slope_memory = 0.5f;
    held_sample = -1.0f;
    ppq_anchor = -1;
    delay_position = 0;
    if (delay_buffer != nullptr) std::fill_n(delay_buffer.get(), delayCapacity, 0.0f);
}

double SG_Processor::SYNC_Translate_01_to_Real_Second(float value, int sync) const noexcept {
    return periodOfRate(value, sync, sg->settings.SG_SYNC_BAR_IN_SECOND);
}

float SG_Processor::SYNC_Translate_Real_Second_to_01(double seconds, int sync) const noexcept {
    return rateOfPeriod(seconds, sync, sg->settings.SG_SYNC_BAR_IN_SECOND);
}

// A constant doesn't know its slot, so it looks itself up among its owner's fake nodes. Input is
// limited first: 1.3 is stored as 1.
void SG_Processor::set_constant(float value) noexcept {
    value_in = value_out = value_follow = out[0] = clamp01(value);
    if (owner == nullptr) return;
    SG_Settings& settings = owner->sg->settings;
    for (std::size_t slot = 0; slot < owner->fake_node.size(); ++slot)
        if (owner->fake_node[slot] == this)
            settings.SGC_GUI_CURRENT_IN[slot] = settings.SGC_GUI_CURRENT_OUT[slot] = settings.SGC_GUI_FOLLOW_OUT[slot] =
                value_in;
    if (owner->fake_node[InputSlot::in] == this) settings.SG_GUI_POS_CURRENT_IN = value_in;
}

/// Presets and the choice of a shape move the slots of an edited generator too, through its settings.
void SG_Processor::readConstants() noexcept {
    SG_Settings& settings = sg->settings;
    for (std::size_t slot = 0; slot < fake_node.size(); ++slot)
        if (use_fake[slot]) fake_node[slot]->set_constant(settings.SGC_GUI_CURRENT_IN[slot]);
    // Dereferenced without a check, so the constant of the main input must exist whenever this is
    // called.
    fake_node[InputSlot::in]->set_constant(settings.SG_GUI_POS_CURRENT_IN);
}

void SG_Processor::SG_Process_node_Process(const SliceRun& run) noexcept {
    if (sg == nullptr || !needs_process || done_this_slice) return;
    // Set before the inputs are computed, so nodes that feed each other in a circle end the
    // recursion here. It must be cleared again before the next slice.
    done_this_slice = true;
    if (passes_input) {
        upstream->SG_Process_node_Process(run);
        return passInput(run.n);
    }
    SG_Settings& settings = sg->settings;

    // No slot value equals -1, so followSpeedSlot() takes the slot as moved and returns its
    // seconds, without which askForLead() does nothing.
    if (run.read_ahead != last_read_ahead) last_slot_value[InputSlot::up] = -1.0f;  // asks the LFO above again
    last_read_ahead = run.read_ahead;
    for (float* value : { &value_in, &value_out, &value_follow, &foreseen }) *value = clamp01(*value);

    if (upstream != nullptr) upstream->SG_Process_node_Process(run);
    if (run.forced) settings.value_updated = settings.curve_changed = true;
    if (is_edited) readConstants();
    const bool editing = run.editor != nullptr && run.editor->enabled && run.editor->shows(settings);
    if (editing || mustReadSlots()) {
        processSlots(run, editing);
        followRateAndSync(run);
        last_slot_value[InputSlot::morph] = sg->get_morph_position();
        slots_read = true;
    }
    if (proc_selector == -1) proc_selector = static_cast<std::int8_t>(valueOperation());

    // Without a stage of its own a generator holds its value; the value stages must not read what they wrote before.
    out[0] = value_follow;
    // Set anew for every slice, since passInput() may have left block pointing at another node and
    // a stage may have written one value per sample.
    out_per_sample = 0;
    block = this;
    knows_next = true;
    switch (settings.SG_MODE) {
        case SgMode::follow:
            followInput(run, editing);
            break;
        case SgMode::lfo:
            runLfo(run, editing);
            break;
        case SgMode::env:
            runEnvelope(run);
            break;
        case SgMode::wave:
            copyUpstream();
            break;
        default:
            break;
    }
    // followInput() sets its own forecast, 0 where the next value is a guess. The others take
    // entry n: after 64 samples that is out[64], or out[0] if one value serves the slice.
    if (settings.SG_MODE != SgMode::follow) foreseen = at(run.n);
    if (settings.ID_LV >= 0) processValueStages(run);
}

int SG_Processor::valueOperation() const noexcept {
    const SG_Processor* const input = slotInput(InputSlot::process);
    return operationAt(input != nullptr ? input->value_follow : sg->settings.SGC_GUI_FOLLOW_OUT[InputSlot::process]);
}

void SG_Processor::reportToEditor(const SliceRun& run) noexcept {
    SG_EDITOR_SGC_FOR_GUI_UPDATE& editor = *run.editor;
    // Compared before the copies below overwrite the old values, and combined with |= so that an
    // earlier change isn't lost.
    editor.updated |=
        editor.edited_in != value_in || editor.edited_out != value_out || editor.edited_follow != value_follow;
    editor.edited_in = value_in;
    editor.edited_out = value_out;
    editor.edited_follow = value_follow;
}

}  // namespace tovex

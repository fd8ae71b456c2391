/*
 * Keeps the moving state of a module's parameters and feeds it from events. handle_msg passes new
 * values to set_val, which sets a target and marks the parameter as changed; process_block then
 * visits only marked parameters and moves each by one block. val_beg and val_end hold the
 * normalised value at the block's two ends, and natural follows val_end. init must come first, as
 * the conversions go through the descriptors it stores.
 */
#include "engine/dsp/framework/param_state.h"

#include "engine/dsp/toolbox/numeric.h"

#include <cmath>
#include <utility>

namespace kqv::pi {

void ParamStateSet::init(piapi::ParamCateg newCateg, const ParamDescSet& desc_set) {
    categ = newCateg;
    const int count = desc_set.get_nbr_param(categ);
    states = tovex::SliceVector<ParamState>(static_cast<std::size_t>(count));
    changed.set_nbr_elt(count);
    natural.resize(static_cast<std::size_t>(count));
    for (int i = 0; i < count; ++i) {
        // Kept by address, so the descriptor must outlive this state. It is set first because
        // arriveAt converts through it.
        state(i).desc = &desc_set.get_param(categ, i);
        arriveAt(i, 0.0);
    }
}

/// The value at the end of the block.
void ParamStateSet::arriveAt(int index, double val) noexcept {
    ParamState& s = state(index);
    s.val_end = val;
    natural[static_cast<std::size_t>(index)] = s.desc->conv_nrm_to_nat(val);
}

void ParamStateSet::jumpToTarget(int index) noexcept {
    ParamState& s = state(index);
    s.val_start = s.val_cur = s.val_beg = s.val_tgt;
    s.step = 0.0;
    arriveAt(index, s.val_tgt);
}

void ParamStateSet::set_val(int index, double val) noexcept {
    ParamState& s = state(index);
    val = tovex::clamp01(val);
    if (s.ramp_time == 0.0) {
        s.val_start = s.val_tgt = s.val_cur = val;
        s.step = 0.0;
    } else {
        // A faster glide in the same direction continues, so that a control turned in small steps doesn't lag behind.
        const double newStep = (val - s.val_cur) * s.ramp_factor;
        // With a ramp_factor of 1/480, a glide from 0 to 1 has step 1/480. If the target becomes
        // 0.6 at 0.5, the new step would be 0.1/480; the old one stays and arrives after 48
        // samples.
        if (!(newStep * s.step > 0.0 && std::abs(newStep) <= std::abs(s.step))) s.step = newStep;
        s.val_start = s.val_cur;
        s.val_tgt = val;
    }
    s.notif_flag.notify_observers();
    changed.set_bit(index);
}

void ParamStateSet::set_val_nat(const ParamDescSet& desc_set, int index, double val_nat) noexcept {
    set_val(index, desc_set.get_param(categ, index).conv_nat_to_nrm(val_nat));
}

void ParamStateSet::process_block(int nbr_spl) noexcept {
    const int count = size();
    for (int i = 0; (i = changed.get_next_bit_set_from_rec(0, i, count)) >= 0; ++i) {
        ParamState& s = state(i);
        if (s.step != 0.0) {
            s.val_beg = s.val_cur;
            s.val_cur += s.step * nbr_spl;
            // The factor step makes one test serve both directions. At 1/480 per sample and 64
            // samples per block, the eighth block would reach 512/480 and is set to the target
            // instead.
            if ((s.val_cur - s.val_tgt) * s.step >= 0.0) {
                s.val_cur = s.val_start = s.val_tgt;
                s.step = 0.0;
            }
            arriveAt(i, s.val_cur);
            s.notif_flag.notify_observers();
        } else {
            if (s.val_end != s.val_tgt) arriveAt(i, s.val_tgt);
            // After a glide's last block val_beg still lags behind, so one more block is needed to
            // level it and tell the observers.
            if (s.val_beg != s.val_tgt) {
                s.val_beg = s.val_tgt;
                s.notif_flag.notify_observers();
            }
        }
        if (s.val_end == s.val_beg) changed.clear_bit(i);
    }
}

void ParamStateSet::set_ramp_time(int index, double seconds) noexcept {
    ParamState& s = state(index);
    s.ramp_time = seconds;
    // For 0 seconds this is infinite, but set_val doesn't use it then. A running glide keeps its
    // step.
    s.ramp_factor = 1.0 / (s.sample_freq * seconds);
}

void ParamStateSet::set_sample_freq(double newSampleFreq) noexcept {
    for (int i = 0; i < size(); ++i) {
        state(i).sample_freq = newSampleFreq;
        set_ramp_time(i, state(i).ramp_time);
    }
    // Running glides must end here, as their steps were computed per sample at the old rate.
    clear_buffers();
}

void ParamStateSet::clear_buffers() noexcept {
    for (int i = 0; i < size(); ++i) {
        jumpToTarget(i);
        state(i).notif_flag.notify_observers();
        changed.set_bit(i);
    }
}

// A val_beg that still lags doesn't count as movement here; process_block levels it.
void ParamStateSet::makeSteady() noexcept {
    for (int i = 0; i < size(); ++i) {
        ParamState& s = state(i);
        // A module that is notified of a phase sets it, so a sweep would restart whenever its effect is switched on.
        if (s.val_start == s.val_tgt && s.val_cur == s.val_tgt && s.val_end == s.val_tgt) continue;
        jumpToTarget(i);
        s.notif_flag.notify_observers();
    }
}

void ParamProcSimple::handle_msg(const piapi::ProcInfo& proc) noexcept {
    isSteady = std::exchange(steadyPending, false);
    isClear = std::exchange(clearPending, false);
    for (int i = 0; i < proc.nbr_evt; ++i) {
        const piapi::EventTs& event = *proc.evt_arr[i];
        if (event.type == piapi::paramChange) {
            if (event.index >= 0 && event.index < stateSet.size()) stateSet.set_val(event.index, event.val);
        } else if (event.type == piapi::resetRequest) {
            isSteady |= event.steady != 0;
            isClear |= event.clear != 0;
        }
    }
    // Done after the loop, so that values arriving in the same batch are reached at once too, even
    // those behind the reset request.
    if (isSteady) stateSet.makeSteady();
}

}  // namespace kqv::pi

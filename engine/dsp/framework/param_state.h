// The moving side of a module's parameters: where each one is, where it is going, and which of them a block must look
// at. All values are normalised, 0..1.
#pragma once

#include "engine/dsp/framework/bit_field_sparse.h"
#include "engine/dsp/framework/module.h"
#include "engine/dsp/framework/notification_flag.h"
#include "engine/dsp/framework/param_desc.h"

#include <limits>

namespace kqv::pi {

/// One parameter. It glides exactly while `val_start` and `val_tgt` differ.
struct ParamState {
    double val_beg = 0.0, val_end = 0.0;  // at the two ends of the current block
    double val_start = 0.0, val_tgt = 0.0, val_cur = 0.0;
    double step = 0.0;                                             // per sample
    double ramp_time = 0.0;                                        // s; 0: a new value is taken at once
    double ramp_factor = std::numeric_limits<double>::infinity();  // 1 / (glide in samples)
    toolbox::util::NotificationFlagCascadeMulti notif_flag;        // notifies its observers of each change
    const piapi::ParamDescInterface* desc = nullptr;
    double sample_freq = 44100.0;
};

class ParamStateSet {
public:
    /// One state per descriptor of the category. The descriptors must outlive the set.
    void init(piapi::ParamCateg categ, const ParamDescSet& desc_set);

    /// Numbers outside 0..1 are limited to it, NaN counts as 0. [audio]
    void set_val(int index, double val) noexcept;
    void set_val_nat(const ParamDescSet& desc_set, int index, double val_nat) noexcept;
    /// Moves every gliding parameter on, and notifies the observers of each one that moves. [audio]
    void process_block(int nbr_spl) noexcept;

    void set_ramp_time(int index, double seconds) noexcept;
    /// Also ends every glide at its target, as `clear_buffers` does.
    void set_sample_freq(double newSampleFreq) noexcept;
    void clear_buffers() noexcept;
    /// Ends every glide within the current block. [audio]
    void makeSteady() noexcept;

    int size() const noexcept { return static_cast<int>(states.size()); }
    double get_val_tgt(int index) const noexcept { return state(index).val_tgt; }
    double get_val_beg(int index) const noexcept { return state(index).val_beg; }
    double get_val_end(int index) const noexcept { return state(index).val_end; }
    double get_val_end_nat(int index) const noexcept { return natural[static_cast<std::size_t>(index)]; }
    toolbox::util::NotificationFlagCascadeMulti& use_notif_flag(int index) noexcept { return state(index).notif_flag; }

private:
    ParamState& state(int index) noexcept { return states[static_cast<std::size_t>(index)]; }
    const ParamState& state(int index) const noexcept { return states[static_cast<std::size_t>(index)]; }
    void arriveAt(int index, double val) noexcept;
    void jumpToTarget(int index) noexcept;

    piapi::ParamCateg categ = piapi::ParamCateg::global;
    tovex::SliceVector<ParamState> states;
    // Each `val_end` in its parameter's own unit. A module reads them all when one has moved; only that one is
    // converted.
    tovex::SliceVector<double> natural;
    toolbox::BitFieldSparse changed;  // the next block looks at these
};

/// Takes a block's events. A request made between blocks applies to the next one.
class ParamProcSimple {
public:
    explicit ParamProcSimple(ParamStateSet& newStateSet) : stateSet(newStateSet) {}

    void handle_msg(const piapi::ProcInfo& proc) noexcept;

    void request_steady() noexcept { steadyPending = true; }
    void request_clear() noexcept { clearPending = true; }
    bool is_steady_requested() const noexcept { return isSteady; }
    bool is_clear_requested() const noexcept { return isClear; }

private:
    ParamStateSet& stateSet;
    bool isSteady = false, isClear = false, steadyPending = false, clearPending = false;
};

}  // namespace kqv::pi

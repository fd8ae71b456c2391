// The base of every effect module. A module is its rows of parameters and four verbs; everything that modules share is
// here: host, state, parameter glides, events, change groups, and the head and tail of a block.
#pragma once

#include "engine/dsp/framework/module.h"
#include "engine/dsp/framework/param_desc.h"
#include "engine/dsp/framework/param_state.h"

#include <bitset>
#include <memory>
#include <span>
#include <vector>

namespace kqv::pi {

/// A module's names and parameters.
struct ModuleIdentity {
    const char* unique_id;
    const char* name_list;  // '\n'-separated, longest first
    const char* tag_list;   // '\n'-separated
    std::span<const param::ParamRow> parameters;
    int inputs = 1;
    int mode_hint = 0;
};

/// A module's parameters without the module. Each module has its own class, which passes on its rows.
class ModuleDesc : public piapi::PluginDescInterface {
public:
    explicit ModuleDesc(const ModuleIdentity& identity);
    const ParamDescSet& parameters() const noexcept { return *descriptors; }

protected:
    piapi::ModuleInfo do_get_info() const override;
    void do_get_nbr_io(int& nbr_in, int& nbr_out, int& nbr_sig) const override;
    int do_get_nbr_param(piapi::ParamCateg categ) const override { return descriptors->get_nbr_param(categ); }
    const piapi::ParamDescInterface& do_get_param_info(piapi::ParamCateg categ, int index) const override {
        return descriptors->get_param(categ, index);
    }

private:
    const ModuleIdentity& source;
    std::shared_ptr<const ParamDescSet> descriptors;
};

class EffectModule : public piapi::PluginInterface {
protected:
    /// The groups of parameters that have changed, by the numbers in the rows.
    using Groups = std::bitset<32>;

    /// No block is longer.
    static constexpr int maxBlock = 64;

    /// Every module is written for two channels: a mono sound is on both. Inputs and outputs are separate buffers.
    struct Block {
        const float* const* in;
        float* const* out;
        int outputs;                 // 2, or more for a module that returns more than its sound
        const float* const* aux_in;  // a second pair of inputs, or null
        int n;
        int pending;       // samples of the same block that later calls will bring
        bool isContinued;  // one of these calls: glides go on where they were
        bool isSteady;     // the module's own glides jump to their targets too
    };

    /// `identity` must outlive the module. Parameters start at their initial values.
    EffectModule(piapi::HostInterface& newHost, const ModuleIdentity& identity);

    /// Takes all memory, and computes what depends only on the rate. `update` and `clear` follow.
    virtual void prepare(double sampleRate, int maxBlockLength) = 0;
    /// Turns parameters into what the loop needs. At most once per block.
    virtual void update(Groups changed) noexcept = 0;
    /// Removes all sound from filters and delay lines, and returns oscillators to their start.
    virtual void clear() noexcept = 0;
    /// Nothing but signal.
    virtual void process(const Block& block) noexcept = 0;
    /// Asked after `prepare`.
    virtual int latencySamples() const noexcept { return 0; }

    /// The natural value that a parameter has reached at the end of the block.
    double value(int index) const noexcept { return states.get_val_end_nat(index); }
    bool isOn(int index) const noexcept { return value(index) >= 0.5; }

    int do_get_state() const noexcept override { return state; }
    double do_get_param_val(piapi::ParamCateg, int index, int) const noexcept override {
        return states.get_val_tgt(index);
    }
    int do_reset(double sampleRate, int maxBlockLength, int& latency) override;
    void do_process_block(piapi::ProcInfo& proc) noexcept override;
    void do_take_events(const piapi::ProcInfo& proc) noexcept override;
    /// Makes the module start afresh when it is next audible. One that plays from a delay line keeps the line up to
    /// date instead.
    void do_listen(const float* const*, int) noexcept override;

    /// Calls `update` with the groups that have changed since the last call, or with all of them.
    void update_param(bool force) noexcept;

    piapi::HostInterface& host;
    ModuleDesc desc;
    ParamStateSet states;
    ParamProcSimple events{ states };

private:
    State state = created;
    toolbox::util::NotificationFlag anyChange;
    tovex::SliceVector<toolbox::util::NotificationFlagCascadeSingle> groupFlags;
};

}  // namespace kqv::pi

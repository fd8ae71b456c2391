/*
 * Carries parameters and events from the host to a module's own update(), clear() and process(). A
 * changed parameter raises the flag of its group and through it anyChange, and update_param()
 * turns these flags into the set that update() receives. do_reset() has to run first, since it
 * prepares the module and forces a full update. Descriptor sets are shared between instances
 * through a table guarded by a mutex.
 */
#include "engine/modules/effect_module.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <string_view>

namespace kqv::pi {
namespace {

/// Made for the first instance of a module. They never change, so the others share them.
std::shared_ptr<const ParamDescSet> descriptorsOf(const ModuleIdentity& identity) {
    static std::mutex mutex;
    // The key is the address of the identity, so each module needs one lasting object. Weak
    // pointers let a set go with its last user, and the next instance makes it again.
    static std::map<const ModuleIdentity*, std::weak_ptr<const ParamDescSet>> inUse;
    // Held until the new set is stored, so that two threads can't both make one.
    const std::lock_guard lock(mutex);
    auto& known = inUse[&identity];
    if (const auto shared = known.lock()) return shared;
    const auto made = std::make_shared<ParamDescSet>(static_cast<int>(identity.parameters.size()));
    for (std::size_t i = 0; i < identity.parameters.size(); ++i)
        made->set_desc(static_cast<int>(i), param::makeParam(identity.parameters[i]));
    known = made;
    return made;
}

}  // namespace

ModuleDesc::ModuleDesc(const ModuleIdentity& identity) : source(identity), descriptors(descriptorsOf(identity)) {}

piapi::ModuleInfo ModuleDesc::do_get_info() const {
    piapi::ModuleInfo info{ source.unique_id, source.name_list, {}, source.mode_hint };
    for (std::string_view rest = source.tag_list; !rest.empty();) {
        const std::size_t end = std::min(rest.find('\n'), rest.size());
        info.tag_list.emplace_back(rest.substr(0, end));
        // The last tag has no newline after it, so the step is limited to what remains. An empty
        // list gives no tags.
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    return info;
}

void ModuleDesc::do_get_nbr_io(int& nbr_in, int& nbr_out, int& nbr_sig) const {
    nbr_in = source.inputs;
    nbr_out = 1;
    nbr_sig = 0;
}

EffectModule::EffectModule(piapi::HostInterface& newHost, const ModuleIdentity& identity)
    : host(newHost), desc(identity) {
    const auto rows = identity.parameters;
    // The highest group number plus one, and at least 1. Numbers must stay below 32, the size of
    // Groups.
    int groupCount = 1;
    for (const param::ParamRow& row : rows) groupCount = std::max(groupCount, row.group + 1);
    groupFlags = tovex::SliceVector<toolbox::util::NotificationFlagCascadeSingle>(static_cast<std::size_t>(groupCount));
    for (auto& flag : groupFlags) flag.add_observer(anyChange);

    states.init(piapi::ParamCateg::global, desc.parameters());
    for (int i = 0; i < states.size(); ++i) {
        const param::ParamRow& row = rows[static_cast<std::size_t>(i)];
        states.set_val_nat(desc.parameters(), i, row.initial);
        states.use_notif_flag(i).add_observer(groupFlags[static_cast<std::size_t>(row.group)]);
        if (row.glideSeconds > 0.0) states.set_ramp_time(i, row.glideSeconds);
    }
}

int EffectModule::do_reset(double sampleRate, int maxBlockLength, int& latency) {
    states.set_sample_freq(sampleRate);
    prepare(sampleRate, maxBlockLength);
    // Forced, so that each group is computed for the new rate. It needs what prepare() has stored,
    // so it can't come earlier.
    update_param(true);
    clear();
    events.request_steady();
    state = ready;
    latency = latencySamples();
    return 0;
}

void EffectModule::update_param(bool force) noexcept {
    // Without a change this single test is the whole cost.
    if (!anyChange.get_state() && !force) return;
    anyChange.reset();
    Groups changed;
    for (std::size_t i = 0; i < groupFlags.size(); ++i) {
        changed[i] = force || groupFlags[i].get_state();
        groupFlags[i].reset();
    }
    update(changed);
}

void EffectModule::do_process_block(piapi::ProcInfo& proc) noexcept {
    events.handle_msg(proc);
    const bool isContinued = proc.is_continued && !events.is_steady_requested() && !events.is_clear_requested();
    if (!isContinued) {
        // Parameters advance once for the whole block. If 64 samples arrive as 16 and 48, the
        // first call advances by 16 + 48 and the second, being continued, leaves them alone.
        states.process_block(proc.nbr_spl + proc.nbr_spl_pending);
        update_param(false);
    }
    if (events.is_clear_requested()) clear();

    // A mono input is handed over twice, as process() expects two channels.
    const float* const bothSides[] = { proc.in_arr[0], proc.in_arr[0] };
    process({ .in = proc.nbr_chn_in == 1 ? bothSides : proc.in_arr,
              .out = proc.out_arr,
              .outputs = proc.nbr_chn_out,
              .aux_in = proc.aux_in < 0 ? nullptr : proc.in_arr + proc.aux_in,
              .n = proc.nbr_spl,
              .pending = proc.nbr_spl_pending,
              .isContinued = isContinued,
              .isSteady = events.is_steady_requested() });
}

void EffectModule::do_take_events(const piapi::ProcInfo& proc) noexcept {
    events.handle_msg(proc);
    if (events.is_clear_requested()) clear();  // before it listens: later it would lose what it has heard
    events.request_steady();
    // Comes before the update, so that update() reads the final values and not points on a glide.
    states.makeSteady();
    update_param(false);
}

void EffectModule::do_listen(const float* const*, int) noexcept {
    // Both requests wait in `events` until the next block or batch of events acts on them.
    events.request_steady();
    events.request_clear();
}

}  // namespace kqv::pi

// What an effect module looks like from outside: take a sample rate, process blocks with parameter events, describe the
// parameters. Public operations forward to virtual ones of the same name with the prefix do_.
//
// A module and its descriptor are used by one thread at a time; a descriptor never changes once it is built, so any
// number of threads may read it.
#pragma once

#include "engine/dsp/toolbox/slice_memory.h"

#include <cstdint>
#include <string>
#include <vector>

namespace kqv::piapi {

enum class ParamCateg : int { global = 0, perNote = 1 };  // no module has parameters per note

/// Codes of `EventTs::type`.
enum EventKind : int { paramChange = 2, resetRequest = 4 };

/// One event of a block. Every event takes effect at the start of its block, whatever its timestamp.
struct EventTs {
    int timestamp = 0;  // samples from the start of the block
    int type = paramChange;
    // paramChange
    int categ = 0;
    int note_id = 0;
    int index = 0;
    float val = 0.0f;  // new normalised value, 0..1
    // resetRequest: other than 0 asks for it
    std::uint8_t steady = 0;  // every parameter jumps to its target
    std::uint8_t clear = 0;   // delay lines and filters are emptied
};

/// One call of `process_block`. Inputs and outputs are separate buffers of `nbr_spl` samples or more. A single input
/// channel feeds both sides. There are at least two outputs: left, right, then any others that the module has.
struct ProcInfo {
    float* const* out_arr = nullptr;
    float* const* out_extra_arr = nullptr;  // unused
    const float* const* in_arr = nullptr;
    const float* const* in_extra_arr = nullptr;  // unused
    int nbr_chn_in = 0;
    int aux_in = -1;  // where a second pair of inputs begins in `in_arr`, such as a side chain
    int nbr_chn_out = 0;
    int aux_out = -1;
    int spare = 0;
    int nbr_spl = 0;  // 1 .. the max_buf_len given to `reset`
    // A block can arrive in parts, and sounds as if it were whole: parameters move with the first part.
    int nbr_spl_pending = 0;                  // what later parts will bring
    bool is_continued = false;                // not the first part
    const EventTs* const* evt_arr = nullptr;  // in ascending order of their timestamps
    int nbr_evt = 0;
};

/// A parameter's labels, its natural range (in its own unit) and the ways between its three forms: the normalised value
/// 0..1, the natural value and the text.
class ParamDescInterface {
public:
    enum Range : int { continuous = 0, discrete = 1 };

    ParamDescInterface() = default;
    ParamDescInterface(const ParamDescInterface&) = delete;
    ParamDescInterface& operator=(const ParamDescInterface&) = delete;
    virtual ~ParamDescInterface() = default;

    /// The label that fits best into `max_len` characters; 0 gives the whole list, separated by '\n', longest first.
    std::string get_name(int max_len) const { return do_get_name(max_len); }
    std::string get_unit(int max_len) const { return do_get_unit(max_len); }
    Range get_range() const { return do_get_range(); }
    int get_categ() const {
        return do_get_categ();
    }  // 0 any, 1 time in s, 2 modulation speed in Hz, 3 audio frequency in Hz
    int get_flags() const { return do_get_flags(); }
    double get_nat_min() const { return do_get_nat_min(); }
    double get_nat_max() const { return do_get_nat_max(); }
    /// At most `max_len` bytes, never a cut character.
    std::string conv_nat_to_str(double nat, int max_len) const { return do_conv_nat_to_str(nat, max_len); }
    /// False, with `nat` unchanged, when the text can't be read.
    bool conv_str_to_nat(double& nat, const std::string& txt) const { return do_conv_str_to_nat(nat, txt); }
    /// Accepts any number: it is limited to 0..1 first, and NaN counts as 0.
    double conv_nrm_to_nat(double nrm) const noexcept {
        return do_conv_nrm_to_nat(nrm > 0.0 ? (nrm < 1.0 ? nrm : 1.0) : 0.0);
    }
    double conv_nat_to_nrm(double nat) const noexcept { return do_conv_nat_to_nrm(nat); }

protected:
    virtual std::string do_get_name(int max_len) const = 0;
    virtual std::string do_get_unit(int max_len) const = 0;
    virtual Range do_get_range() const = 0;
    virtual int do_get_categ() const = 0;
    virtual int do_get_flags() const = 0;
    virtual double do_get_nat_min() const = 0;
    virtual double do_get_nat_max() const = 0;
    virtual std::string do_conv_nat_to_str(double nat, int max_len) const = 0;
    virtual bool do_conv_str_to_nat(double& nat, const std::string& txt) const = 0;
    virtual double do_conv_nrm_to_nat(double nrm) const noexcept = 0;
    virtual double do_conv_nat_to_nrm(double nat) const noexcept = 0;
};

struct ModuleInfo {
    std::string unique_id;  // short, lower case
    std::string name_list;  // separated by '\n', longest first
    std::vector<std::string> tag_list;
    int mode_hint = 0;
};

/// A module's parameters, without the module.
class PluginDescInterface {
public:
    PluginDescInterface() = default;
    PluginDescInterface(const PluginDescInterface&) = delete;
    PluginDescInterface& operator=(const PluginDescInterface&) = delete;
    virtual ~PluginDescInterface() = default;

    ModuleInfo get_info() const { return do_get_info(); }
    void get_nbr_io(int& nbr_in, int& nbr_out, int& nbr_sig) const { do_get_nbr_io(nbr_in, nbr_out, nbr_sig); }
    int get_nbr_param(ParamCateg categ = ParamCateg::global) const { return do_get_nbr_param(categ); }
    /// `index` must be below `get_nbr_param(categ)`. The descriptor lives as long as this object.
    const ParamDescInterface& get_param_info(ParamCateg categ, int index) const {
        return do_get_param_info(categ, index);
    }

protected:
    virtual ModuleInfo do_get_info() const = 0;
    virtual void do_get_nbr_io(int& nbr_in, int& nbr_out, int& nbr_sig) const = 0;
    virtual int do_get_nbr_param(ParamCateg categ) const = 0;
    virtual const ParamDescInterface& do_get_param_info(ParamCateg categ, int index) const = 0;
};

/// An effect module.
class PluginInterface : public tovex::InSliceMemory {
public:
    enum State : int { created = 0, ready = 1 };

    PluginInterface() = default;
    PluginInterface(const PluginInterface&) = delete;
    PluginInterface& operator=(const PluginInterface&) = delete;
    virtual ~PluginInterface() = default;

    int get_state() const noexcept { return do_get_state(); }
    /// The normalised value last set, which a gliding parameter may not have reached yet.
    double get_param_val(ParamCateg categ, int index, int note_id) const noexcept {
        return do_get_param_val(categ, index, note_id);
    }
    /// Takes all memory and empties every buffer; parameters keep their values. Also called to change the rate.
    /// `latency` receives the module's delay in samples. 0 means success.
    int reset(double sample_freq, int max_buf_len, int& latency) { return do_reset(sample_freq, max_buf_len, latency); }
    /// [audio] Only after `reset`.
    void process_block(ProcInfo& proc) noexcept { do_process_block(proc); }
    /// [audio] Parameters that moved while the module is inaudible. How `listen` works can depend on them.
    void take_events(const ProcInfo& proc) noexcept { do_take_events(proc); }
    /// [audio] In place of `process_block` while the module is inaudible, so that it doesn't return with an old sound.
    /// Takes both channels.
    void listen(const float* const* in_arr, int nbr_spl) noexcept { do_listen(in_arr, nbr_spl); }

protected:
    virtual int do_get_state() const noexcept = 0;
    virtual double do_get_param_val(ParamCateg categ, int index, int note_id) const noexcept = 0;
    virtual int do_reset(double sample_freq, int max_buf_len, int& latency) = 0;
    virtual void do_process_block(ProcInfo& proc) noexcept = 0;
    virtual void do_take_events(const ProcInfo&) noexcept {}
    virtual void do_listen(const float* const*, int) noexcept {}
};

/// What a module is built with. It outlives the module, which never calls it.
class HostInterface {
public:
    virtual ~HostInterface() = default;
};

}  // namespace kqv::piapi

namespace kqv {

class PluginPoolHostInterface : public piapi::HostInterface {
public:
    void set_plugin_id(int id) { do_set_plugin_id(id); }
    int get_plugin_id() const { return do_get_plugin_id(); }

protected:
    virtual void do_set_plugin_id(int id) = 0;
    virtual int do_get_plugin_id() const = 0;
};

/// The host of a module that is alone in its slot.
class PluginPoolHostMini final : public PluginPoolHostInterface {
public:
    explicit PluginPoolHostMini(int id = -1) : pluginId(id) {}

protected:
    void do_set_plugin_id(int id) override { pluginId = id; }
    int do_get_plugin_id() const override { return pluginId; }

private:
    int pluginId;
};

}  // namespace kqv

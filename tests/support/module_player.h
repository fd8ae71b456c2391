// Plays sound through an effect module as a slot does: slices of at most 64 samples, parameters as events at their
// start.
#pragma once

#include "engine/dsp/framework/module.h"
#include "engine/modules/module_list.h"

#include <algorithm>
#include <array>
#include <memory>
#include <span>
#include <utility>
#include <vector>

namespace tovex::test {

// Owns one effect module with its host, and runs sound through it. set and clear only queue
// events; the next playSlice hands them to the module and empties the queue. Both play methods cut
// a whole sound into slices and end in playSlice. The module isn't reset between calls, so a
// second sound continues where the first ended unless reset or clear comes between.
class ModulePlayer {
public:
    using Make = std::unique_ptr<kqv::piapi::PluginInterface> (*)(kqv::piapi::HostInterface&);
    using Stereo = std::array<std::vector<float>, 2>;

    // An instance of this template fits Make, for players of a module class instead of a type.
    template <class Module>
    static std::unique_ptr<kqv::piapi::PluginInterface> make(kqv::piapi::HostInterface& host) {
        return std::make_unique<Module>(host);
    }

    ModulePlayer(Make makeModule, double sampleRate) : module(makeModule(host)) { reset(sampleRate); }
    /// The module of an effect type.
    ModulePlayer(int type, double sampleRate) : ModulePlayer(kqv::pi::findModule(type)->make, sampleRate) {
        descriptor = kqv::pi::findModule(type)->describe();
    }

    // Promises the module blocks of at most 64 samples, which slice lengths have to keep to.
    void reset(double sampleRate) { module->reset(sampleRate, 64, latency); }

    /// In the parameter's own unit, for players that were made by type.
    void setNatural(int index, double value) {
        set(index, static_cast<float>(
                       descriptor->get_param_info(kqv::piapi::ParamCateg::global, index).conv_nat_to_nrm(value)));
    }

    /// Waits for the next slice. Normalised value.
    void set(int index, float value) {
        kqv::piapi::EventTs event;
        event.index = index;
        event.val = value;
        events[static_cast<std::size_t>(eventCount++)] = event;
    }
    void clear() {
        kqv::piapi::EventTs event;
        event.type = kqv::piapi::resetRequest;
        event.clear = 1;
        events[static_cast<std::size_t>(eventCount++)] = event;
    }

    void playSlice(const float* const* in, float* const* out, int n, int inputCount = 2, int outputCount = 2) noexcept {
        std::array<const kqv::piapi::EventTs*, 64> pointers;
        // The module takes an array of pointers, not of events. All 64 are set, but nbr_evt tells
        // how many count.
        for (std::size_t i = 0; i < pointers.size(); ++i) pointers[i] = &events[i];
        kqv::piapi::ProcInfo proc;
        proc.in_arr = in;
        proc.out_arr = out;
        proc.nbr_chn_in = inputCount;
        proc.nbr_chn_out = outputCount;
        proc.nbr_spl = n;
        proc.evt_arr = pointers.data();
        // Reads the count and sets it to 0 in one step, so that no event is delivered twice.
        proc.nbr_evt = std::exchange(eventCount, 0);
        module->process_block(proc);
    }

    // The left channel sets the length, so the right one must not be shorter. sliceLength has to
    // be 1 to 64.
    Stereo play(std::span<const float> left, std::span<const float> right, int sliceLength = 64) {
        Stereo out{ std::vector<float>(left.size()), std::vector<float>(left.size()) };
        const int length = static_cast<int>(left.size());
        for (int start = 0; start < length; start += sliceLength) {
            const float* const in[] = { left.data() + start, right.data() + start };
            float* const to[] = { out[0].data() + start, out[1].data() + start };
            // The last slice takes the rest: 150 samples give 64, 64 and 22.
            playSlice(in, to, std::min(sliceLength, length - start));
        }
        return out;
    }
    std::vector<float> play(std::span<const float> sound, int sliceLength = 64) {
        // The same sound goes to both inputs, and only the left output is returned.
        return play(sound, sound, sliceLength)[0];
    }

    int latency = 0;

private:
    // Declared before the module, which is made with a reference to it and has to be destroyed
    // first.
    kqv::PluginPoolHostMini host;
    std::unique_ptr<kqv::piapi::PluginInterface> module;
    std::unique_ptr<kqv::piapi::PluginDescInterface> descriptor;
    // Room for 64 events between two slices, those of clear() included.
    std::array<kqv::piapi::EventTs, 64> events;
    int eventCount = 0;
};

}  // namespace tovex::test

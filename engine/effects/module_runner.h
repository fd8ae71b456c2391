// Plays one effect module, and sends it only the parameters that have moved.
#pragma once

#include "engine/dsp/framework/module.h"
#include "engine/effects/effect_object.h"

#include <array>
#include <memory>
#include <utility>

namespace tovex {

class ModuleRunner {
public:
    explicit ModuleRunner(std::unique_ptr<kqv::piapi::PluginInterface> (*make)(kqv::piapi::HostInterface&))
        : module(make(host)) {
        lastSent.fill(-1.0f);  // no control has this value, so the first ones are always sent
    }

    void set_Samplerate(double sampleRate) {
        int latency = 0;
        module->reset(sampleRate, maxSliceSamples, latency);
    }

    /// For the next block, at most once each. All values run 0..1.
    void set(int parameter, float value) noexcept {
        float& last = lastSent[static_cast<std::size_t>(parameter)];
        if (value == last) return;
        last = value;
        kqv::piapi::EventTs& event = events[static_cast<std::size_t>(eventCount++)];
        event.type = kqv::piapi::paramChange;
        event.index = parameter;
        event.val = value;
    }
    /// The next block begins as if the module were new, except for its parameters.
    void clear() noexcept { mustClear = true; }

    /// `pending` and `isContinued` as in a slice.
    void process(const float* const* in, float* const* out, int n, int outputs = 2, int pending = 0,
                 bool isContinued = false) noexcept {
        sendClear();
        wasHeard = true;
        EventPointers pointers;
        kqv::piapi::ProcInfo block = takeEvents(pointers);
        block.in_arr = in;
        block.out_arr = out;
        block.nbr_chn_in = 2;
        block.nbr_chn_out = outputs;
        block.nbr_spl = n;
        block.nbr_spl_pending = pending;
        block.is_continued = isContinued;
        module->process_block(block);
    }
    /// Replaces `process` while the module isn't heard.
    void listen(const float* const* in, int n) noexcept {
        sendClear();
        // The first time its parameters arrive, wherever they were on their way: nothing else would move them.
        if (EventPointers pointers; std::exchange(wasHeard, false) || eventCount > 0)
            module->take_events(takeEvents(pointers));
        module->listen(in, n);
    }

private:
    static constexpr std::size_t maxParameters = 64;

    void sendClear() noexcept {
        if (!std::exchange(mustClear, false)) return;
        kqv::piapi::EventTs& event = events[static_cast<std::size_t>(eventCount++)];
        event.type = kqv::piapi::resetRequest;
        event.steady = event.clear = 1;
    }

    using EventPointers = std::array<const kqv::piapi::EventTs*, maxParameters + 1>;

    kqv::piapi::ProcInfo takeEvents(EventPointers& pointers) noexcept {
        const int count = std::exchange(eventCount, 0);
        for (int i = 0; i < count; ++i) pointers[static_cast<std::size_t>(i)] = &events[static_cast<std::size_t>(i)];
        kqv::piapi::ProcInfo block;
        block.evt_arr = pointers.data();
        block.nbr_evt = count;
        return block;
    }

    kqv::PluginPoolHostMini host;  // outlives the module
    std::unique_ptr<kqv::piapi::PluginInterface> module;
    int eventCount = 0;
    bool mustClear = false, wasHeard = false;
    std::array<float, maxParameters> lastSent;
    std::array<kqv::piapi::EventTs, maxParameters + 1> events;
};

}  // namespace tovex

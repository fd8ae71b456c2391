// Runs an effect module in a slot. The slot's parameters are those of the module in the same order, then Dry/Wet, then
// On.
#pragma once

#include "engine/dsp/module.h"
#include "engine/effects/effect_object.h"
#include "engine/effects/mixing.h"

#include <array>
#include <memory>

namespace tovex {

class ModuleEffect final : public EffectObject {
public:
    using Make = std::unique_ptr<kqv::piapi::PluginInterface> (*)(kqv::piapi::HostInterface&);

    ModuleEffect(Make makeModule, double sampleRate);

    void set_Samplerate(double newSampleRate) override;
    void Clear_Buffers() noexcept override {}  // what modules hold is part of a sound that goes on
    void reinitialise() noexcept override { mustClear = true; }
    bool is_active() const noexcept override { return fade.isAudible(); }
    void process(SliceAudio& audio, const SlotInputs& inputs) noexcept override;

private:
    static constexpr int maxParameters = 64;

    /// The module hears of a parameter when it has moved, once per slice. Returns the number of events.
    int collectEvents(const SlotInputs& inputs, int parameterCount) noexcept;

    kqv::PluginPoolHostMini host;  // outlives the module
    std::unique_ptr<kqv::piapi::PluginInterface> module;
    OnOffFade fade;
    StepSmoother mixSmoother;
    StereoCopy input;
    bool mustClear = false;
    std::array<float, maxParameters> lastSent;
    std::array<kqv::piapi::EventTs, maxParameters + 1> events;
    std::array<const kqv::piapi::EventTs*, maxParameters + 1> eventPointers;
};

}  // namespace tovex

// Turns any sound into a pulse wave of its pitch: one pulse of a fixed length for each cycle, always equally loud.
#pragma once

#include "engine/dsp/filters.h"
#include "engine/modules/effect_module.h"

#include <array>

namespace kqv::pi::distpwm {

class DistoPwmDesc final : public ModuleDesc {
public:
    DistoPwmDesc();
};

class DistoPwm final : public EffectModule {
public:
    explicit DistoPwm(piapi::HostInterface& newHost);

private:
    /// Times are samples.
    struct Pulse {
        static constexpr float ended = 1e10f;
        float clock = ended;  // since its start between two samples
        float last = 0.0f;    // input
        bool isArmed = false;

        float next(float x, float length) noexcept;
    };

    void prepare(double newSampleRate, int maxBlockLength) override;
    void update(Groups changed) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;

    double sampleRate = 44100.0;
    float pulseSamples = 0.0f;
    std::array<Pulse, 2> pulses;
    dsp::iir::StateVariable inputFilter;
    dsp::iir::FirstOrder outputFilter;
    bool isNew = true;
};

}  // namespace kqv::pi::distpwm

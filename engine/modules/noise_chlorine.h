// Noise gate of eight notches in series: each cuts its band out of the sound as that band becomes quiet. Removes hum,
// whine and resonances from pauses.
#pragma once

#include "engine/dsp/filters.h"
#include "engine/dsp/glide.h"
#include "engine/modules/effect_module.h"
#include "engine/modules/gate.h"

#include <array>

namespace kqv::pi::nzcl {

class NoiseChlorineDesc final : public ModuleDesc {
public:
    NoiseChlorineDesc();
};

class NoiseChlorine final : public EffectModule {
public:
    explicit NoiseChlorine(piapi::HostInterface& newHost);

private:
    struct Notch {
        dsp::iir::StateVariable bandPass;
        gate::PowerFollower follower;
        std::array<dsp::Glide, 2> cuts;  // left and right: 1 removes the band, 0 keeps it
        float threshold = 0.0f;
        bool isResting = true;

        void tune(double frequencyHz, double q, double sampleRate) noexcept;
        void clear() noexcept;
        void process(float* const* out, const float* const* in, int n, bool isSteady) noexcept;
    };

    void prepare(double newSampleRate, int) override { sampleRate = newSampleRate; }
    void update(Groups changed) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;

    double sampleRate = 44100.0;
    std::array<Notch, 8> notches;
};

}  // namespace kqv::pi::nzcl

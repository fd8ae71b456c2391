// A room: early reflections, then the diffuse field of a plate that can be stretched, transposed, frozen and emptied.
#pragma once

#include "engine/dsp/filters.h"
#include "engine/dsp/plate_reverb.h"
#include "engine/modules/effect_module.h"

#include <array>
#include <vector>

namespace kqv::pi::verb2 {

class PlatitudeDesc final : public ModuleDesc {
public:
    PlatitudeDesc();
};

class Platitude final : public EffectModule {
public:
    explicit Platitude(piapi::HostInterface& newHost);

private:
    /// The times and levels of one side's reflections.
    struct Reflections {
        struct Tap {
            int delay;  // samples after the pre-delay
            float gain;
        };
        int preDelay = 0, count = 0;
        std::array<Tap, 50> taps{};
    };
    struct Side {
        dsp::spat::PlateLine line;
        Reflections current, old;
        std::vector<float> delayed, early, diffuse;
    };
    struct Levels {
        float dry = 0.0f, early = 0.0f, diffuse = 0.0f;
    };

    void prepare(double newSampleRate, int maxBlockLength) override;
    void update(Groups changed) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;

    void makeReflections() noexcept;
    void fillTaps(Reflections& reflections, unsigned seed) const noexcept;
    void reflect(Side& side, const float* in, int n) noexcept;

    double sampleRate = 44100.0;
    dsp::spat::ReverbDattorro plate;
    dsp::iir::StateVariable offsetFilter;
    std::array<Side, 2> sides;
    std::vector<float> scratch;
    Levels levels, lastLevels;
    bool areReflectionsOld = false, wasFlushed = false;
    int fadePosition = 0, fadeLength = 0;  // between two sets of reflections; equal = no fade
};

}  // namespace kqv::pi::verb2

// The thirty ways in which the big distortions bend a wave: curves from tables, arithmetic on the bits of the samples,
// and a few with a memory of past samples.
#pragma once

#include "engine/dsp/chaos.h"
#include "engine/dsp/filters.h"
#include "engine/dsp/shaper_bag.h"

namespace kqv::pi {

/// One channel at the rate of the oversampler.
class WaveShaper {
public:
    enum Type {
        arcsinh,
        arcsinhScaled,
        asym1,
        prog1,
        prog2,
        prog3,
        sudden,
        hardclip,
        puncher1,
        puncher2,
        puncher3,
        overshoot,
        bitcrush,
        slewRate,
        lopsided,
        porridge,
        smartE1,
        smartE2,
        attract,
        randomWalk,
        squareRoot,
        belt,
        badMood,
        bounce,
        light1,
        light2,
        light3,
        tanh,
        tanhLinear,
        breakLinear,
        asym2,
        typeCount
    };

    void set_sample_freq(float sampleFreq) noexcept;
    void clear_buffers() noexcept;
    /// In place. Types don't share their memory, so two of them may run side by side.
    void process(Type type, float* samples, int n) noexcept;

private:
    float bounced(float x) noexcept;

    const cdsp::ShaperBag& curves = cdsp::ShaperBag::use();
    dsp::dyn::LimiterRms limiter;
    dsp::shape::DistAttract attractor;
    dsp::shape::DistRandWalk walker;
    float slewStep = 0.0f, slewOutput = 0.0f;
    struct {
        float gravity = 0.0f, fastest = 0.0f;
        float position = 0.0f, speed = 0.0f, lastInput = 0.0f;
    } ball;
};

}  // namespace kqv::pi

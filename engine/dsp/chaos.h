// Two distortions with a will of their own: one swings on a spring, one wanders at random.
#pragma once

#include <random>

#include "engine/dsp/design.h"

namespace kqv::dsp::shape {

/// Pulls the signal towards full level. Driven above twice that level it starts to oscillate by itself, until the input
/// falls below it.
class DistAttract {
public:
    void set_sample_freq(float sample_freq) noexcept;
    void clear_buffers() noexcept;
    /// `dst` may be `src`.
    void process_block(float* dst, const float* src, int nbr_spl) noexcept;

private:
    float follow(float x) noexcept;
    float oscillate(float x, float level) noexcept;

    float rateScale = 1.0f;  // its steps are measured at 44.1 kHz
    float levelCoef = followerCoef(0.001, 44100.0), meanSquare = 0.0f;
    bool isOscillating = false;
    float direction = 1.0f, speed = 0.0f, output = 0.0f;
};

/// Walks in straight lines of random length to where the signal was on average during the line before.
class DistRandWalk {
public:
    void set_sample_freq(float sample_freq) noexcept { meanLength = sample_freq / 2300.0f; }
    void clear_buffers() noexcept;
    /// `dst` may be `src`.
    void process_block(float* dst, const float* src, int nbr_spl) noexcept;

private:
    int drawLength() noexcept;

    std::minstd_rand random;  // seeded with 1
    float meanLength = 44100.0f / 2300.0f;
    float sum = 0.0f, output = 0.0f, step = 0.0f;
    int position = 0, length = 1;
};

}  // namespace kqv::dsp::shape

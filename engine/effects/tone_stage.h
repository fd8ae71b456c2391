// What both rooms do to the sound before it enters: one control leads from dull through plain to thin.
#pragma once

#include "engine/dsp/comb_reverb.h"
#include "engine/effects/mixing.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace tovex {

// Runs both channels through a two-integrator filter, in place, and blends its low or its high
// output with the plain sound. The control sets both the blend and the filter's frequency: 0 gives
// the low output alone, 0.5 the plain sound, 1 the high output alone. After a new rate or a clear,
// the next slice that is filtered starts at its own tuning instead of gliding there from an old
// one.
class ToneStage {
public:
    void set_Samplerate(double newSampleRate) noexcept {
        sampleRate = static_cast<float>(newSampleRate);
        roomRate = sampleRate / static_cast<float>(kqv::dsp::spat::fv::lengthMultiple(newSampleRate));
        isFresh = true;
    }
    void clear() noexcept {
        sides = {};
        smoother.restart();
        isFresh = true;
    }
    void process(float* left, float* right, int n, ParamPair control) noexcept {
        const ParamPair colour = smoother.follow(control, n);
        if (colour.restsAt(0.5f) && !isColoured) return;  // plain, and it was so before
        isColoured = !colour.restsAt(0.5f);
        const Tuning target = tuningAt(clamp01(colour.at(n)));
        if (isFresh) tuning = target;
        isFresh = false;
        const float perSample = 1.0f / static_cast<float>(n);
        const Tuning step{ (target.speed - tuning.speed) * perSample, (target.damping - tuning.damping) * perSample };
        for (int i = 0; i < n; ++i) {
            tuning.speed += step.speed;
            tuning.damping += step.damping;
            // At 0.75 thin is 0.5 and dull 0, so half of the high output meets half of the plain
            // sound.
            const float thin = std::max(0.0f, 2.0f * colour.at(i) - 1.0f),
                        dull = std::max(0.0f, 1.0f - 2.0f * colour.at(i));
            float* const samples[] = { left + i, right + i };
            for (std::size_t side : { std::size_t(0), std::size_t(1) }) {
                auto& [low, band] = sides[side];
                const float x = *samples[side], s = std::clamp(x, -1.0f, 1.0f) - tuning.damping * band;
                low += tuning.speed * band;
                const float high = s - low;
                // The cube holds back a loud band and hardly touches a quiet one: it takes 0.05 at
                // 1, but 0.00005 at 0.1.
                band += tuning.speed * high - 0.05f * band * band * band;
                *samples[side] = thin * high + dull * low + (1.0f - thin - dull) * x;
            }
        }
        // Set exactly, so that the rounding of n small steps doesn't add up over the slices.
        tuning = target;
    }

private:
    struct Tuning {
        float speed = 0.0f, damping = 0.0f;
    };
    struct Side {
        float low = 0.0f, band = 0.0f;
    };

    Tuning tuningAt(float colour) const noexcept {
        // With a roomRate of 44100, colour 0 gives about 350 Hz and colour 1 about 2330 Hz.
        const float bend = 0.3f * colour + 0.19f;
        const float hz = std::clamp(0.22f * roomRate * bend * bend + 0.2f, 41.0f, 10000.0f);
        // The polynomial stands in for a sine: speed is about 2 sin(u), and the cap on u keeps it
        // below 1.42.
        const float u = 3.141f * std::min(hz / (2.0f * sampleRate), 0.25f), square = u * u;
        const float speed = 2.0f * u * (1.0f - 0.16605f * square + 0.00761f * square * square);
        return { speed, std::min(2.0f / speed - speed / 2.0f, 0.66251934f) };
    }

    float sampleRate = 44100.0f;
    float roomRate = 44100.0f;  // what the colours are tuned for; at twice the rate they'd lie an octave higher
    std::array<Side, 2> sides;
    Tuning tuning;
    StepSmoother smoother;
    bool isFresh = true, isColoured = false;
};

}  // namespace tovex

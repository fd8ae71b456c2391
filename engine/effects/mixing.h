// What every effect does with its input at the end of a slice: mix it in, and fade to it while the effect is switched.
#pragma once

#include "engine/effects/effect_object.h"

#include <algorithm>

namespace tovex {

/// A signal that moves to a new value by the same step each sample.
inline float moved(float value, float target, float step) noexcept {
    return value < target ? std::min(target, value + step) : std::max(target, value - step);
}

/// A copy of a slice's two channels.
struct StereoCopy {
    float left[maxSliceSamples], right[maxSliceSamples];

    void take(const float* newLeft, const float* newRight, int n) noexcept {
        std::copy_n(newLeft, n, left);
        std::copy_n(newRight, n, right);
    }
};

/// Both sides at full level in the middle, so that neither gets quieter on its own half of the knob.
struct DryWetGains {
    explicit DryWetGains(float mix) noexcept
        : dry(std::min(1.0f, 2.0f - 2.0f * mix)), wet(std::min(1.0f, 2.0f * mix)) {}
    float dry, wet;
};

inline void mixDryWet(const StereoCopy& dry, ParamPair mix, float* left, float* right, int n) noexcept {
    if (mix.restsAt(1.0f)) return;
    for (int i = 0; i < n; ++i) {
        const DryWetGains gains(mix.at(i));
        left[i] = dry.left[i] * gains.dry + left[i] * gains.wet;
        right[i] = dry.right[i] * gains.dry + right[i] * gains.wet;
    }
}

/// From the input to the processed sound, or back.
inline void fadeOnOff(OnOffFade& fade, bool isOn, const StereoCopy& input, float* left, float* right, int n) noexcept {
    if (isOn && fade.fade_level == 1.0f) return;
    for (int i = 0; i < n; ++i) {
        const float level = fade.next(isOn);
        left[i] = (1.0f - level) * input.left[i] + level * left[i];
        right[i] = (1.0f - level) * input.right[i] + level * right[i];
    }
}

/// Hands, hosts and MIDI move a control between two slices. In a gain such a step is a click, and a row of them is
/// zipper noise, so the control gets 64 samples to arrive. Curves go on from slice to slice as announced and stay
/// exact, together with the steps that were drawn into them.
class StepSmoother {
public:
    /// The control without its steps, as n + 1 values in this object; at rest `control` itself.
    ParamPair follow(ParamPair control, int n) noexcept {
        const float start = control.v[0];
        if (isFresh) announced = start;
        if (start != announced) {
            height = height * static_cast<float>(remaining) / length + announced - start;
            remaining = length;
        }
        isFresh = false;
        announced = control.at(n);
        if (remaining == 0) return control;
        for (int i = 0; i <= n; ++i)
            values[i] = control.at(i) + height * static_cast<float>(std::max(0, remaining - i)) / length;
        remaining = std::max(0, remaining - n);
        return { values, 1 };
    }

    /// The next slice starts where its control stands.
    void restart() noexcept {
        isFresh = true;
        remaining = 0;
    }

private:
    static constexpr int length = 64;
    float values[maxSliceSamples + 1];
    float announced = 0.0f, height = 0.0f;
    int remaining = 0;
    bool isFresh = true;
};

}  // namespace tovex

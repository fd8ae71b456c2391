// Delays a sound by a few samples, so that it lines up with its counterpart from a path that is late: otherwise the two
// would cancel each other at high frequencies.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>

namespace kqv::dsp {

class ShortDelay {
public:
    static constexpr int longest = 8;

    ShortDelay() = default;
    /// Starts with this many samples of silence. A default one starts without any delay.
    explicit ShortDelay(int samples) noexcept : delay(samples) {}

    void clear() noexcept {
        past = {};
        fade = 1.0f;
    }

    /// In place, in slices of at most 64 samples. A new delay fades in.
    void process(float* left, float* right, int n, int samples) noexcept {
        if (fade == 1.0f && samples != delay) {
            if (delay == 0) {  // the samples before aren't known, and hardly audible yet
                past[0].fill(left[0]);
                past[1].fill(right[0]);
            }
            before = delay;
            delay = samples;
            fade = 0.0f;
        }
        if (fade == 1.0f && delay == 0) return;
        const float start = fade;
        float* const sides[] = { left, right };
        for (std::size_t side : { 0u, 1u }) {
            float line[longest + 64];
            std::ranges::copy(past[side], line);
            std::copy_n(sides[side], n, line + longest);
            std::copy_n(line + n, longest, past[side].begin());
            const float *const to = line + longest - delay, *const from = line + longest - before;
            std::copy_n(to, n, sides[side]);
            fade = start;
            for (int i = 0; i < n && fade < 1.0f; ++i) {
                fade = std::min(1.0f, fade + 1.0f / 64.0f);
                sides[side][i] = from[i] + (to[i] - from[i]) * (fade * fade * (3.0f - 2.0f * fade));
            }
        }
    }

private:
    int delay = 0, before = 0;
    float fade = 1.0f;  // from `before` to `delay`
    std::array<std::array<float, longest>, 2> past{};
};

}  // namespace kqv::dsp

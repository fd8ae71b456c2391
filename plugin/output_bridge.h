// The last thing before the host's buffer. Wherever the sound is cut (a block that found the engine's gate shut, a restored
// state, a preset called by MIDI, the host's bypass), the output goes on from the last sample sent and melts into the new
// sound, so that no cut is heard as a click.
#pragma once

#include <algorithm>
#include <array>
#include <atomic>

namespace tovex {

class OutputBridge {
public:
    void prepare(double sampleRate) noexcept {
        progressPerSample = static_cast<float>(1.0 / (fadeSeconds * sampleRate));
        progress = 1.0f;
        last = {};
        isCut.store(false, std::memory_order_relaxed);
    }

    /// [any] The next block doesn't continue the last one.
    void cut() noexcept { isCut.store(true, std::memory_order_relaxed); }

    /// [audio] `right` may be null or the same as `left`.
    void process(float* left, float* right, int samples) noexcept {
        if (samples <= 0) return;
        if (isCut.exchange(false, std::memory_order_relaxed)) {
            held = last;
            progress = 0.0f;
        }
        for (int i = 0; i < samples && progress < 1.0f; ++i) {
            // Flat at both ends: neither the held level nor the new sound gets a corner.
            const float weight = progress * progress * (3.0f - 2.0f * progress);
            left[i] = held[0] + weight * (left[i] - held[0]);
            if (right != nullptr && right != left) right[i] = held[1] + weight * (right[i] - held[1]);
            progress = std::min(1.0f, progress + progressPerSample);
        }
        last = { left[samples - 1], right != nullptr ? right[samples - 1] : left[samples - 1] };
    }

private:
    static constexpr double fadeSeconds = 0.005;

    std::atomic<bool> isCut { false };
    std::array<float, 2> last {}, held {};
    float progress = 1.0f, progressPerSample = 1.0f / 220.5f;
};

}  // namespace tovex

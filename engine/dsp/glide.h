// How a value that has moved arrives in the sound: evenly, within 64 samples or more. In one step it would click, and a
// row of steps is zipper noise. Blocks may have any length; the way is the same.
#pragma once

#include <algorithm>

namespace kqv::dsp {

/// Divides the way among blocks.
class GlideClock {
public:
    explicit GlideClock(int newLength = 64) noexcept : length(newLength) {}

    void start() noexcept { remaining = length; }
    void stop() noexcept { remaining = 0; }
    bool isRunning() const noexcept { return remaining > 0; }
    /// The share of the rest of the way that each sample of the next block covers. A glide ends with a block, never
    /// within it.
    float shareOf(int blockLength) noexcept {
        const float share = 1.0f / static_cast<float>(std::max(remaining, blockLength));
        remaining = std::max(0, remaining - blockLength);
        return share;
    }

private:
    int length, remaining = 0;
};

/// The values of one block.
struct Ramp {
    float value;  // before the first sample
    float step;
    float next() noexcept { return value += step; }
};

class Glide {
public:
    /// A filter or a shaper that runs at four times the host's rate needs four times the length.
    explicit Glide(int length = 64) noexcept : clock(length) {}

    void to(float newTarget) noexcept {
        if (newTarget != target) clock.start();
        target = newTarget;
    }
    /// Once per block. A steady one stands at the target from its first sample.
    Ramp over(int blockLength, bool isSteady) noexcept {
        if (isSteady) clock.stop();
        if (!clock.isRunning()) return { value = target, 0.0f };
        const Ramp ramp{ value, (target - value) * clock.shareOf(blockLength) };
        value = clock.isRunning() ? value + ramp.step * static_cast<float>(blockLength) : target;
        return ramp;
    }

private:
    GlideClock clock;
    float target = 0.0f, value = 0.0f;
};

}  // namespace kqv::dsp

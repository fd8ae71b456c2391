// How a changed value reaches the sound: evenly, within 64 samples or more. A single step would click, and a row of
// steps is zipper noise. The glide is the same whatever the length of the blocks.
#pragma once

#include <algorithm>
#include <cmath>
#include <utility>

namespace kqv::dsp {

/// Divides a glide among blocks.
class GlideClock {
public:
    explicit GlideClock(int newLength = 64) noexcept : length(newLength) {}

    void start() noexcept { remaining = length; }
    void start(int samples) noexcept { remaining = samples; }
    /// Continues at its speed over this share of the remaining distance, unless a new glide would be faster.
    void goOn(float share) noexcept {
        const float samples = std::ceil(share * static_cast<float>(remaining)), longest = static_cast<float>(length);
        remaining = static_cast<int>(samples > 0.0f ? std::min(samples, longest) : longest);
    }
    void stop() noexcept { remaining = 0; }
    bool isRunning() const noexcept { return remaining > 0; }
    /// The share of the remaining distance that each sample of the next block covers. A glide ends with a block, never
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

/// Fades in a sound that is already playing when its effect starts. A sudden start would strike a low corner, or
/// circulate in a loop as a step.
class FadeIn {
public:
    explicit FadeIn(double samples = 64.0) noexcept { takeTime(samples); }

    void takeTime(double samples) noexcept { step = static_cast<float>(1.0 / samples); }
    void restart() noexcept { level = 0.0f; }
    void skip() noexcept { level = 1.0f; }
    bool isOver() const noexcept { return level == 1.0f; }
    float next() noexcept { return level = std::min(1.0f, level + step); }

private:
    float level = 0.0f, step;
};

class Glide {
public:
    /// A filter or a shaper that runs at four times the host's rate needs four times the length.
    explicit Glide(int length = 64, float initial = 0.0f) noexcept : clock(length), target(initial), value(initial) {}

    void to(float newTarget) noexcept {
        if (newTarget != target) clock.start();
        target = newTarget;
    }
    /// The same for a long glide: a faster one in the same direction continues, or a curve that moves on after a leap
    /// would hold it back again and again. A curve that slows down is followed less smoothly.
    void keepUpWith(float newTarget) noexcept {
        if (newTarget == target) return;
        clock.goOn(clock.isRunning() ? (newTarget - value) / (target - value) : 0.0f);
        target = newTarget;
    }
    /// Once per block. A steady block is at the target from its first sample.
    Ramp over(int blockLength, bool isSteady) noexcept {
        if (isSteady) clock.stop();
        if (!clock.isRunning()) return { value = target, 0.0f };
        const Ramp ramp{ value, (target - value) * clock.shareOf(blockLength) };
        value = clock.isRunning() ? value + ramp.step * static_cast<float>(blockLength) : target;
        return ramp;
    }

    bool restsAt(float wanted) const noexcept { return !clock.isRunning() && target == wanted; }
    float goal() const noexcept { return target; }

private:
    GlideClock clock;
    float target, value;
};

/// A gain that makes up for another one in front of a stage. When that one falls, the stage still holds the louder
/// sound for a moment, so this one rises no faster than that sound fades.
class MakeupGain {
public:
    void prepare(double sampleRate) noexcept {
        constexpr double octaves = 6.0, seconds = 0.05;
        octavesPerSample = static_cast<float>(octaves / (seconds * sampleRate));
    }
    void to(float target) noexcept { wanted.to(target); }
    /// Once per block. A steady block is at the target from its first sample.
    Ramp over(int blockLength, bool isSteady) noexcept {
        const float samples = static_cast<float>(blockLength);
        const Ramp way = wanted.over(blockLength, isSteady);
        if (isSteady) value = way.value;
        const float start = value;
        value = std::min(way.value + way.step * samples, start * std::exp2(octavesPerSample * samples));
        return { start, (value - start) / samples };
    }

private:
    Glide wanted;
    float octavesPerSample = 0.0f, value = 1.0f;
};

/// A setting that has no values in between, such as a choice. Old and new run side by side and fade into each other; a
/// request made meanwhile waits.
template <class Setting>
class Choice {
public:
    explicit Choice(int newLength = 64) noexcept : length(static_cast<float>(newLength)) {}

    void to(const Setting& newWanted) noexcept { wanted = newWanted; }
    /// Once per block: the share of `now()`. The rest belongs to `before()`.
    Ramp over(int blockLength, bool isSteady) noexcept {
        if (isSteady) {
            newer = older = wanted;
            share = 1.0f;
        }
        hasBegun = share == 1.0f && !(wanted == newer);
        if (hasBegun) {
            older = std::exchange(newer, wanted);
            share = 0.0f;
        }
        const float start = share, samples = static_cast<float>(blockLength);
        share = std::min(1.0f, start + samples / length);
        return { start, (share - start) / samples };
    }
    /// Whether the latest block started a new setting, which may take over the memory of the old one.
    bool isNew() const noexcept { return hasBegun; }
    const Setting& now() const noexcept { return newer; }
    const Setting& before() const noexcept { return older; }

private:
    Setting wanted{}, newer{}, older{};
    float length, share = 1.0f;
    bool hasBegun = false;
};

}  // namespace kqv::dsp

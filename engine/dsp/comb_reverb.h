// A room made of eight damped echoes side by side, then four all-pass filters in a row that blur them. The lengths are
// tuned so that no two echoes meet soon.
#pragma once

#include "engine/dsp/simd.h"

#include <array>
#include <cstddef>
#include <vector>

namespace kqv::dsp::spat {
namespace fv {

/// Repeats its input after `delay` samples and gives all frequencies the same level.
class DelayAllPassSimd {
public:
    /// Takes memory, and starts silent.
    void set_delay(int newDelay);
    void clear_buffers() noexcept;
    /// `dst` may be `src`.
    void process_block(float* dst, const float* src, int nbr_spl) noexcept;

private:
    static constexpr float gain = 0.5f;

    std::vector<float> ring;
    int delay = 0, writePos = 0;
};

/// Eight echoes that lose some treble on each trip. Their sum is the output.
class CombBank {
public:
    static constexpr int combCount = 8;

    /// Takes memory, and starts silent. Delays are longer than the blocks.
    void set_delays(const std::array<int, combCount>& newDelays);
    /// `feedback` 1 with `damping` 0 lets them ring for ever. The next block glides there and arrives with its last
    /// sample: a step would circulate with the echoes.
    void set_reverb(float feedback, float damping) noexcept { target = { damping, feedback * (1.0f - damping) }; }
    void clear_buffers() noexcept;
    /// `dst` is not `src`.
    void process_block(float* dst, const float* src, int nbr_spl) noexcept;

private:
    std::vector<float> rings;  // one after the other, all of one length
    int ringLength = 0, writePos = 0;
    std::array<int, combCount> delays{};
    std::array<Float4, combCount / 4> echoes;  // what each comb fed back last
    struct Loop {
        float keep = 0.0f, take = 0.0f;  // of the last echo, and of the comb's output
    };
    Loop loop, target;
};

/// One side of the room.
class Channel {
public:
    /// Lengths are multiples of those at 44.1 kHz. The right side's echoes are a little longer.
    Channel(bool isRight, int multiple) { set_size(isRight, multiple); }
    void set_size(bool isRight, int multiple);
    void set_reverb(float feedback, float damping) noexcept { combs.set_reverb(feedback, damping); }
    void clear_buffers() noexcept;
    void process_block(float* dst, const float* src, int nbr_spl) noexcept;

private:
    CombBank combs;
    std::array<DelayAllPassSimd, 4> allPasses;
};

/// Lengths in samples that were chosen for 44.1 kHz are multiplied by this, so that a room keeps its size.
int lengthMultiple(double sampleFreq) noexcept;

/// Both sides, at any sample rate.
class FreeverbCore {
public:
    /// Takes memory, and starts silent.
    void set_sample_freq(double sample_freq);
    void set_reverb(float feedback, float damping) noexcept;
    void clear_buffers() noexcept;
    /// Blocks of up to 1000 samples. `dst` is not `src`.
    void process_block(int channel, float* dst, const float* src, int nbr_spl) noexcept {
        channels[static_cast<std::size_t>(channel)].process_block(dst, src, nbr_spl);
    }

private:
    std::array<Channel, 2> channels{ Channel(false, 1), Channel(true, 1) };
};

}  // namespace fv

/// The left side of the room, with its own levels.
class revmodel {
public:
    revmodel() {
        update();
        lastOutputGain = outputGain;
    }

    /// Takes memory, and starts silent.
    void set_sample_freq(double sample_freq);

    void set_roomsize(float position) noexcept { set(roomSize, position * 0.28f + 0.7f); }
    void set_damp(float newDamping) noexcept { set(damping, newDamping); }
    void set_wet(float gain) noexcept { set(wet, gain); }
    void set_dry(float gain) noexcept { set(dry, gain); }
    void set_width(float share) noexcept { set(width, share); }
    /// Keeps the tail unchanged for ever, and lets nothing new in.
    void set_freeze(bool isOn) noexcept {
        isFrozen = isOn;
        update();
    }

    /// Silence, unless it is frozen.
    void mute() noexcept;
    void processmono(float* samples, int nbr_spl) noexcept;

private:
    void set(float& value, float newValue) noexcept {
        value = newValue;
        update();
    }
    void update() noexcept;

    fv::Channel room{ false, 1 };
    float roomSize = 0.84f, damping = 0.2f, wet = 1.0f, dry = 0.0f, width = 1.0f;
    float inputGain = 0.0f, outputGain = 0.0f, lastOutputGain = 0.0f;
    bool isFrozen = false;
};

}  // namespace kqv::dsp::spat

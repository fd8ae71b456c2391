// The 39 waves as voices that play at any pitch, slightly detuned between left and right, and can restart in time with
// the input's waves.
#pragma once

#include "engine/dsp/resampler.h"
#include "engine/effects/mixing.h"
#include "engine/effects/waves.h"

#include <array>
#include <cstddef>
#include <vector>

namespace tovex {

/// The ratio by which the right side plays above the middle; the left side plays as far below.
inline double spreadRatio(double position) noexcept {
    if (position > 0.5003) return 1.0 + 0.25 * (position - 0.5);
    if (position < 0.4997) return 1.0 / (1.0 + 0.25 * (0.5 - position));
    return 1.0;
}

class WaveVoices {
public:
    struct Playing {
        std::size_t wave;
        double increment;  // of the middle between both sides, in samples of the wave for each sample of output
        float spread;      // 0.5 = both sides alike
        double startTurn = 0.0;
        bool isSynced = false;
        float gain = 1.0f;
    };

    WaveVoices();

    /// Takes memory. A restart fades over `fadeSamples` at 44.1 kHz.
    void set_Samplerate(double newSampleRate, double fadeSamples);
    void reinitialise() noexcept;
    /// Overwrites `mix`. The input times the restarts.
    void process(StereoCopy& mix, const float* left, const float* right, int n, const Playing& playing) noexcept;

private:
    /// One side of a wave's oscillator. A restart in the middle of the cycle would click, so the old sound continues
    /// underneath for a third of a millisecond.
    class Oscillator {
    public:
        void setWave(const kqv::dsp::resampler::MipMapFlt& wave,
                     const kqv::dsp::resampler::InterpPack& interpolation) noexcept;
        void setFadeLength(int samples);
        void setIncrement(double newIncrement) noexcept;
        void restart(double turn) noexcept;
        /// For an oscillator that isn't heard yet.
        void jumpTo(double turn) noexcept;
        void process(float* output, int n) noexcept;
        bool isFading() const noexcept { return fadePosition < fading.size(); }

    private:
        kqv::dsp::resampler::ResamplerFlt player;
        double increment = 0.0;
        std::vector<float> fading, next;  // what the oscillator would have played without its last restart
        std::size_t fadePosition = 0;
    };
    struct Voice {
        /// Both sides sound the same, and the first one serves both.
        bool isMono() const noexcept { return beganTogether && !sides[0].isFading() && !sides[1].isFading(); }
        /// Lets the sides differ from here on.
        void separate() noexcept {
            if (isMono()) sides[1] = sides[0];
            beganTogether = false;
        }

        std::array<Oscillator, 2> sides;
        float gain = 0.0f;
        bool beganTogether = false;  // at the same place, and at the same pitch ever since
    };
    /// Finds the places where one channel of the input rises through zero, with a pause after each.
    class RisingZeroDetector {
    public:
        /// The first such sample, or -1.
        int find(const float* samples, int n, int pauseSamples) noexcept;

    private:
        float last = -1e-8f;  // a sound that begins with a rise counts
        int pause = 0;
    };

    std::vector<Voice> voices = std::vector<Voice>(waveCount);
    std::array<RisingZeroDetector, 2> zeroDetectors;
    int restartFadeSamples = 16;
    float gainStep = 0.001f, lastSpread = -1.0f;
    std::size_t lastWave = 0;
    bool othersSound = false;  // earlier waves fade out
};

}  // namespace tovex

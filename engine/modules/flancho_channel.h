// One side of the flanger: up to four voices, each a delay that its own oscillator moves, on one short line.
#pragma once

#include "engine/dsp/lfo.h"
#include "engine/dsp/sample_line.h"

#include <array>

namespace kqv::pi::flancho {

enum class WfType { sine, triangle, parabola, invertedParabola, rampUp, rampDown, random };

/// The short line. A voice may read a few samples behind the newest one, so its echo is fed back sample by sample.
class FlanchoLine {
public:
    /// Takes memory, and starts silent. `isFine` reads through four points, otherwise two, which is enough when the
    /// line runs at four times the rate.
    void prepare(double newSampleRate, bool newIsFine);
    void clear_buffers() noexcept { line.clear_buffers(); }

    double shortestSamples() const noexcept { return isFine ? 4.0 : 3.0; }
    double longestSamples() const noexcept { return longest; }
    double sampleRate() const noexcept { return rate; }

    void write(float x) noexcept { line.write(x); }
    float read(double delay, int back = 0) const noexcept {
        return isFine ? line.read(delay, back) : line.read<dsp::rspl::CurveLerp>(delay, back);
    }

private:
    dsp::dly::SampleLine line;
    double rate = 44100.0, longest = 0.0;
    bool isFine = true;
};

class FlanchoChn {
public:
    static constexpr int maxVoices = 4, maxBlock = 64;
    static constexpr double longestSeconds = 0.08;

    /// The voices' delays during a slice, in seconds. Each moves on by its own slope until the next sample, whose delay
    /// may be elsewhere after a fade.
    struct Voice {
        bool isHeard = false, isFading = false;
        float gain = 0.0f, gainStep = 0.0f;
        std::array<double, maxBlock> delay{}, slope{}, oldDelay{};
        std::array<float, maxBlock> share{};  // of `delay`, while it takes over from `oldDelay`
    };

    explicit FlanchoChn(double newChannelOffset);

    void set_sample_freq(double sampleFreq);
    void set_period(double seconds) noexcept;
    void set_delay(double seconds, double newDepth) noexcept {
        baseDelay = seconds;
        depth = newDepth;
    }
    void set_wf_type(WfType type, double newShape) noexcept;
    /// Voices that join start in step with the first one, and fade in.
    void set_nbr_voices(int n, bool isSubtracted) noexcept;
    void set_phase(double turns) noexcept;
    void clear_buffers() noexcept;
    /// Moves all voices to where their oscillators are now.
    void settle() noexcept;

    /// Moves the voices through the next slice.
    const std::array<Voice, maxVoices>& move(int nbr_spl) noexcept;
    /// The shortest delay that the first voice will reach.
    double shortestDelay() const noexcept { return (1.0 - depth) * baseDelay; }

private:
    struct Sweep {
        dsp::ctrl::lfo::LfoModule lfo;
        double now = 0.0, slope = 0.0, old = 0.0;  // seconds, and seconds per sample
        int fadeLeft = 0;
        float gain = 0.0f, target = 0.0f;
    };

    double delayOf(const Sweep& sweep) const noexcept;
    double phaseOf(int voice) const noexcept;
    void beginStep() noexcept;

    double sampleFreq = 44100.0, period = 1.0, baseDelay = 0.02, depth = 0.5, shape = 0.0;
    double channelOffset, startPhase = 0.0;  // turns
    WfType type = WfType::sine;
    struct Warp {
        double inputScale = 1.0, inputOffset = 0.0, outputScale = 1.0, outputOffset = 0.0;
    } warp;
    int stepLength = 64, stepLeft = 0;
    std::array<Sweep, maxVoices> sweeps;
    std::array<Voice, maxVoices> voices;
};

}  // namespace kqv::pi::flancho

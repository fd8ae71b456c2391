// Flanger and chorus in one, at the host's rate or at four times that.
#pragma once

#include "engine/dsp/filters.h"
#include "engine/dsp/halfband.h"
#include "engine/modules/effect_module.h"
#include "engine/modules/flancho_channel.h"

#include <array>
#include <vector>

namespace kqv::pi::flancho {

class FlanchoDesc final : public ModuleDesc {
public:
    FlanchoDesc();
};

class Flancho final : public EffectModule {
public:
    explicit Flancho(piapi::HostInterface& newHost);

private:
    void prepare(double newSampleRate, int maxBlockLength) override;
    void update(Groups changed) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;
    void do_listen(const float* const* in, int n) noexcept override;

    /// The lines at one of the two rates.
    struct Path {
        std::array<FlanchoLine, 2> lines;
        std::array<dsp::dyn::LimiterRms, 2> limiters;  // full feedback lifts a tone that fits the loop by 46 dB
        std::array<float, 2> lowStates{};              // of the low-cut in the shortest loops
        float filterShare = 0.0f, filterCoef = 0.0f;
        float backShare = 1.0f;  // of the feedback, which returns slowly to a line that had none
        int samplesPerStep = 1;
        void prepare(double sampleRate, int newSamplesPerStep);
        void clear() noexcept;
    };
    struct Levels {
        float feedback = 0.0f, mix = 0.5f;
    };
    using Voices = std::array<FlanchoChn::Voice, FlanchoChn::maxVoices>;

    /// Leaves dry and wet sound mixed in `out`, at the path's rate.
    void play(Path& path, std::size_t side, const Voices& voices, float* out, const float* in, int n) noexcept;
    /// `perStep` is a constant because each sample needs its place within its step, for each voice.
    template <int perStep>
    void playSteps(Path& path, std::size_t side, const Voices& voices, float* out, const float* in, int n) noexcept;
    /// The feedback fades in and out within 10 ms: a step in the line would circulate with it.
    Levels levelsAfter(int n, bool isHeard) noexcept;
    void playFast(const Block& block, const std::array<const Voices*, 2>& voices, float* const* out) noexcept;

    double sampleRate = 44100.0;
    std::array<FlanchoChn, 2> channels{ FlanchoChn(0.0), FlanchoChn(0.25) };
    Path plain, fast;
    dsp::iir::Upsampler4xSimd<3, 8> upsampler;
    dsp::iir::Downsampler4xSimd<3, 8> downsampler;
    std::array<std::vector<float>, 2> fastIn, fastOut, fadeOut;
    Levels levels, target, lastLevels;  // as set, and at the two ends of the current slice
    float loopShare = 1.0f;             // 0 while the module is inaudible: there is no feedback
    bool isOversampling = false;
    dsp::FadeIn fastEntry;  // into the fast path
    int fastPosition = 0;   // samples since the fast path began to fill; 0 = not running
};

}  // namespace kqv::pi::flancho

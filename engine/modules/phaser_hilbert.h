// Phaser that shifts frequencies by a few hertz: mixed with the dry sound, its notches move on for ever in one
// direction.
#pragma once

#include "engine/dsp/filters.h"
#include "engine/dsp/halfband.h"
#include "engine/modules/effect_module.h"

#include <array>
#include <tuple>
#include <vector>

namespace kqv::pi::phase1 {

class PhaserDesc final : public ModuleDesc {
public:
    PhaserDesc();
};

class Phaser final : public EffectModule {
public:
    explicit Phaser(piapi::HostInterface& newHost);

private:
    void prepare(double newSampleRate, int maxBlockLength) override;
    void update(Groups) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;
    void do_listen(const float* const* in, int n) noexcept override;
    void clearSound() noexcept;

    /// What can't change gradually: a new layout starts in the other path, which runs silently until it has filled, and
    /// then fades in.
    struct Layout {
        int depth = 0, stereoMode = 0;
        bool isMixed = false;  // Bi-mono: both outputs of a voice on its side
        bool operator==(const Layout&) const = default;
    };
    template <int coefCount>
    using Splitters = std::array<dsp::halfband::PhaseHalfPiSse<coefCount>, 2>;
    /// Two voices side by side, left and right.
    struct Path {
        Layout layout;
        std::tuple<Splitters<4>, Splitters<8>, Splitters<16>, Splitters<32>> splitters;
        std::vector<dsp::Float4> chain;  // its last input, then each all-pass stage's last output
        dsp::Float4 feedback;
        dsp::iir::StateVariable band;
        void clear() noexcept;
    };
    struct Values {
        float feedback = 0.0f, mix = 0.5f, bandShare = 0.0f;
        double offset = 0.0, colour = 0.0;  // turns
        int stages = 0;
        float coef = -0.5f, lastCoef = 1.0f;  // of the all-pass stages, and of the last one, which may be partial
    };

    void playPath(Path& path, const Block& block, float* const* wet) noexcept;
    template <class Pair>
    void playWith(Pair& splitters, Path& path, const Block& block, float* const* wet) noexcept;

    double sampleRate = 44100.0, phase = 0.0, speed = 0.0;  // turns, turns per sample
    Values values, lastValues;
    Layout wanted;
    std::array<Path, 2> paths;
    bool hasSound = false;  // in the paths
    int current = 0;
    int fadePosition = 0;  // of the other path, which takes over at the end; 0 = not running
    std::array<std::vector<float>, 4> buffers;
};

}  // namespace kqv::pi::phase1

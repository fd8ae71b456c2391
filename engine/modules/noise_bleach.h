// Noise gate in eight bands: a band that falls towards its threshold is turned down, so that steady noise disappears
// while louder sound passes. Open bands add up to the input with its phase turned.
#pragma once

#include "engine/dsp/crossover.h"
#include "engine/dsp/filters.h"
#include "engine/dsp/glide.h"
#include "engine/modules/effect_module.h"
#include "engine/modules/gate.h"

#include <array>
#include <vector>

namespace kqv::pi::nzbl {

inline constexpr int bandCount = 8;
using PerBand = std::array<float, bandCount>;

/// What a caller may set beyond the gate's parameters, and the results, renewed for each block. Passed as output 20;
/// without it, these defaults apply.
struct GateControl {
    PerBand linkSource{};  // another band's number. Its gain affects this band's by `linkAmount`:
    PerBand linkAmount{ 0.5f, 0.5f, 0.5f, 0.5f, 0.5f, 0.5f, 0.5f, 0.5f };  // 0 its inverse, 1 its own, 0.5 not at all
    PerBand isOpen{};                                                      // 1 = this band always passes
    PerBand isSolo{};
    float isInverted = 0.0f;  // 1 = only what the gate would remove
    float depth = 1.0f;
    float givesRemoved = 0.0f;                      // 1 = outputs 2 and 3 get what the gate removes
    float monitorBand = 0.0f, isMonitoring = 0.0f;  // the band before the gate, on outputs 4 + band and 12 + band

    PerBand gain{}, gateGain{}, meter{};  // results: at the end of the block, and before depth and links
};
inline constexpr int controlOutput = 20;

class NoiseBleachDesc final : public ModuleDesc {
public:
    NoiseBleachDesc();
};

class NoiseBleach final : public EffectModule {
public:
    explicit NoiseBleach(piapi::HostInterface& newHost);

private:
    /// Left and right of a lower band in lanes 0 and 1, of the next higher one in lanes 2 and 3.
    using Pair = dsp::Float4;

    /// Turns the phase like those crossovers that a band doesn't pass.
    struct Compensation {
        dsp::iir::StateVariable section;
        void tune(double lowHz, double highHz, double sampleRate) noexcept;
    };

    void prepare(double newSampleRate, int maxBlockLength) override;
    void update(Groups changed) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;
    int latencySamples() const noexcept override;

    void split(const Block& block) noexcept;
    void findGains(GateControl& control, int n) noexcept;
    float meterOf(int band, float meanSquare) const noexcept;

    double sampleRate = 44100.0;
    dsp::Crossover first;
    std::array<dsp::Crossover, 2> second;
    std::array<dsp::Crossover, 4> third;
    std::array<Compensation, 3> behindFirst;
    std::array<Compensation, 2> behindSecond;

    std::array<std::vector<Pair>, 4> bands;  // of the block
    std::array<gate::PowerFollower, 4> followers;
    PerBand thresholds{};
    std::array<dsp::Glide, bandCount> gains;
    PerBand soloFades;
    float removedFade = 1.0f, depth = 1.0f;
};

}  // namespace kqv::pi::nzbl

// Wah from the parts of its circuit: an inductor and a capacitor ring, and the pedal sets how much of the amplified
// sound is fed back into them. Its last stage clips softly. Six builds differ in their parts.
#pragma once

#include "engine/dsp/glide.h"
#include "engine/dsp/simd.h"
#include "engine/modules/effect_module.h"

#include <array>

namespace kqv::pi::wah2 {

class Wah2Desc final : public ModuleDesc {
public:
    Wah2Desc();
};

class Wah2 final : public EffectModule {
public:
    explicit Wah2(piapi::HostInterface& newHost);

private:
    /// Left and right. In single precision the resonance would drown in rounding at high rates.
    using Pair __attribute__((vector_size(16))) = double;

    /// One build, tuned to the sample rate. Polynomials in z^-1.
    struct Circuit {
        double inputGain, inputFeedback;                      // high-pass in front, with the amplifier's gain
        std::array<double, 3> numerator, denominator, pedal;  // the pedal's share adds to the denominator

        Circuit() = default;
        Circuit(int build, double sampleRate) noexcept;
        bool operator==(const Circuit&) const = default;
    };
    struct Memory {
        Pair x1{}, u1{}, u2{}, f1{}, f2{};  // the input, the amplified sound, and the circuit's output
        dsp::Float4 process(dsp::Float4 in, const Circuit& circuit, double pedalShare) noexcept;
    };

    void prepare(double newSampleRate, int) override { sampleRate = newSampleRate; }
    void update(Groups changed) noexcept override;
    void clear() noexcept override { memory = memoryBefore = {}; }
    void process(const Block& block) noexcept override;
    /// Keeps ringing while inaudible: a resonance that starts in the middle of a sound is louder than one that has
    /// followed it.
    void do_listen(const float* const* in, int n) noexcept override;

    double sampleRate = 44100.0;
    dsp::Choice<Circuit> circuit;
    dsp::Glide pedal;
    Memory memory, memoryBefore;
};

}  // namespace kqv::pi::wah2

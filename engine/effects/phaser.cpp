// Phaser: six all-pass stages on each side, from 50 Hz to 5 kHz, moved by what moves their "Position".
#include "engine/effects/built_in_effects.h"
#include "engine/effects/mixing.h"

#include "engine/dsp/simd.h"

#include <array>

namespace tovex {
namespace {

using kqv::dsp::Float4;

enum Parameter { position, feedback, spread, dryWet, on };

constexpr double lowestHz = 50.0, highestHz = 5000.0;
constexpr float mixStep = 0.0001f;  // a full swing takes 10,000 samples

class Zazure_FX_Phaser final : public EffectObject {
public:
    explicit Zazure_FX_Phaser(double newSampleRate) { set_Samplerate(newSampleRate); }

    void set_Samplerate(double newSampleRate) override { sampleRate = newSampleRate; }
    void Clear_Buffers() noexcept override {}  // holds no tail
    void reinitialise() noexcept override {
        frame.restart();
        clear();
        mix = unknown;
    }
    bool is_active() const noexcept override { return frame.isActive(); }

    void process(SliceAudio& audio, const SlotInputs& inputs) noexcept override {
        static constexpr float mixesByItself = 1.0f;
        if (frame.begin(audio, { &mixesByItself }, inputs.on(on)) == SlotFrame::off) return clear();
        if (mix == unknown) mix = clamp01(inputs.first(dryWet));
        const ParamPair place = positionSmoother.follow(inputs.pair(position), audio.n),
                        apart = spreadSmoother.follow(inputs.pair(spread), audio.n),
                        echo = feedbackSmoother.follow(inputs.pair(feedback), audio.n);
        const float lowest = static_cast<float>(2.0 * lowestHz / sampleRate),
                    range = static_cast<float>(2.0 * (highestHz - lowestHz) / sampleRate);
        const Float4 one(1.0f), loudest(10.0f), back(-10.0f);
        float* const sides[] = { audio.left, audio.right };
        int i = 0;
        kqv::dsp::runBothSides(sides, sides, audio.n, [&](Float4 x) {
            mix = moved(mix, clamp01(inputs.pair(dryWet).at(i)), mixStep);
            const float offset = 0.5f - apart.at(i);
            const Float4 corner(lowest + range * clamp01(place.at(i) + offset),
                                lowest + range * clamp01(place.at(i) - offset), 0.0f, 0.0f);
            const Float4 coef = (one - corner) / (one + corner);
            Float4 y = x + returning * Float4(std::min(0.9f, clamp01(echo.at(i))));
            for (Float4& stage : stages) {
                const Float4 output = stage - coef * y;
                stage = limited(coef * output + y, back, loudest);
                y = output;
            }
            returning = limited(y, back, loudest);
            ++i;
            return x + y * Float4(mix);
        });
        frame.end(audio);
    }

private:
    static constexpr float unknown = -1.0f;

    /// All but the mix, which would need 0.2 s to return each time the effect is switched on.
    void clear() noexcept {
        stages = {};
        returning = {};
        for (StepSmoother* smoother : { &positionSmoother, &spreadSmoother, &feedbackSmoother }) smoother->restart();
    }

    double sampleRate = 44100.0;
    std::array<Float4, 6> stages;
    Float4 returning;
    float mix = 0.0f;
    SlotFrame frame;
    StepSmoother positionSmoother, spreadSmoother, feedbackSmoother;
};

}  // namespace

std::unique_ptr<EffectObject> makePhaser(double sampleRate) {
    return std::make_unique<Zazure_FX_Phaser>(sampleRate);
}

}  // namespace tovex

// Flanger: a delay of half a millisecond to two and a half, moved by what moves its "Position".
#include "engine/effects/built_in_effects.h"
#include "engine/effects/mixing.h"

#include "engine/dsp/sample_line.h"

#include <array>
#include <utility>

namespace tovex {
namespace {

// Indices into the slot's parameters, so they must match the order in the type's row.
enum Parameter { position, feedback, invert, spread, dryWet, on };

constexpr double shortestSeconds = 0.0005, longestSeconds = 0.0025;
constexpr float mixStep = 0.0001f;  // a full swing takes 10,000 samples

class Zazure_FX_Flanger final : public EffectObject {
public:
    explicit Zazure_FX_Flanger(double newSampleRate) { set_Samplerate(newSampleRate); }

    void set_Samplerate(double newSampleRate) override {
        // The rate starts at 0, so the constructor's call gets past this. Later calls with the
        // same rate leave the echoes as they are.
        if (newSampleRate == sampleRate) return;
        sampleRate = newSampleRate;
        // Room for the longest delay, the 2 samples that process() adds and a few to spare: at
        // 44100 Hz 118 samples, where 112.25 is the furthest read.
        for (Side& side : sides) side.line.prepare(static_cast<int>(longestSeconds * sampleRate) + 8);
        clear();
        mix = 0.0f;
    }
    void Clear_Buffers() noexcept override {}  // holds 2.5 ms at most
    void reinitialise() noexcept override {
        frame.restart();
        clear();
        // The next slice that is heard then starts at its own Dry/Wet. After a change of rate the
        // mix is 0 instead, and climbs from there.
        mix = unknown;
    }
    bool is_active() const noexcept override { return frame.isActive(); }

    void process(SliceAudio& audio, const SlotInputs& inputs) noexcept override {
        static constexpr float mixesByItself = 1.0f;
        const float wantedPolarity = inputs.first(invert) >= 0.5f ? -1.0f : 1.0f;
        // The frame is told that the sound is fully wet, because the loop below does the mixing
        // with its own slow ramp.
        if (frame.begin(audio, { &mixesByItself }, inputs.on(on)) == SlotFrame::off) return clear();
        if (std::exchange(isFresh, false)) polarity = wantedPolarity;
        if (mix == unknown) mix = clamp01(inputs.first(dryWet));
        const ParamPair place = positionSmoother.follow(inputs.pair(position), audio.n),
                        apart = spreadSmoother.follow(inputs.pair(spread), audio.n),
                        echo = feedbackSmoother.follow(inputs.pair(feedback), audio.n);
        const double shortest = shortestSeconds * sampleRate, range = (longestSeconds - shortestSeconds) * sampleRate;
        SlotFrame::Entry entry = frame.entry();
        for (int i = 0; i < audio.n; ++i) {
            mix = moved(mix, clamp01(inputs.pair(dryWet).at(i)), mixStep);
            // A switch of polarity passes through 0 and takes 64 samples, so it makes no click.
            polarity = moved(polarity, wantedPolarity, 2.0f / 64.0f);
            // The sides move in opposite directions around the position, and meet at a spread of
            // 0.5. With position 0.5 and spread 0.7 the left reads at 0.3 and the right at 0.7:
            // about 50.5 and 85.8 samples at 44100 Hz. The entry level is drawn once for both
            // sides, so they rise together.
            const float offset = 0.5f - apart.at(i), level = entry.next();
            float* const samples[] = { audio.left + i, audio.right + i };
            for (std::size_t s : { std::size_t(0), std::size_t(1) }) {
                Side& side = sides[s];
                const float x = *samples[s];
                // The entry ramp acts on what goes into the line, not on the dry sound. Polarity
                // also acts on the feedback, so when inverted an echo changes its sign with each
                // round.
                side.line.write((x * level + side.returning) * polarity);
                const float where = std::clamp(place.at(i) + (s == 0 ? offset : -offset), 0.001f, 1.0f);
                const float wet = side.line.read(std::max(3.0, static_cast<double>(where) * range + shortest + 2.0));
                // Capped below 1, so that the echoes die away even at full feedback.
                side.returning = wet * std::clamp(echo.at(i), 0.0f, 0.95f);
                *samples[s] = (1.0f - mix) * x + mix * wet;
            }
        }
        frame.end(audio);
    }

private:
    static constexpr float unknown = -1.0f;
    struct Side {
        kqv::dsp::dly::SampleLine line;
        float returning = 0.0f;
    };

    /// All but the mix, which would need 0.2 s to return each time the effect is switched on.
    void clear() noexcept {
        isFresh = true;
        for (Side& side : sides) {
            side.line.clear_buffers();
            side.returning = 0.0f;
        }
        for (StepSmoother* smoother : { &positionSmoother, &spreadSmoother, &feedbackSmoother }) smoother->restart();
    }

    double sampleRate = 0.0;
    std::array<Side, 2> sides;
    float mix = 0.0f, polarity = 1.0f;
    bool isFresh = true;
    SlotFrame frame;
    StepSmoother positionSmoother, spreadSmoother, feedbackSmoother;
};

}  // namespace

std::unique_ptr<EffectObject> makeFlanger(double sampleRate) {
    return std::make_unique<Zazure_FX_Flanger>(sampleRate);
}

}  // namespace tovex

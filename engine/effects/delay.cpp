// Stereo delay of up to 8 seconds. A new time is reached as a tape would, by playing faster or slower.
#include "engine/effects/built_in_effects.h"
#include "engine/effects/mixing.h"

#include "engine/dsp/filters.h"
#include "engine/dsp/sample_line.h"

#include <array>
#include <cmath>

namespace tovex {
namespace {

// Keeps the past of each side in a line and plays it back as repeats. For each sample process has
// wantedAt turn the controls into a delay and a feedback, echoOf moves the side towards them and
// reads the echo, and the limited echo plus the input is written back. While nothing moves,
// repeatAtRest does the same sums piece by piece, so a change to one path belongs in both.
// Clear_Buffers raises `isFresh`, which lets the next sample start at the controls' values instead
// of gliding there.
enum Parameter { time, feedback, dryWet, send, balance, on };

constexpr double longestSeconds = 8.0;
constexpr double shortestSamples = 10.0;

class Zazure_FX_Delay final : public EffectObject {
public:
    explicit Zazure_FX_Delay(double newSampleRate) { set_Samplerate(newSampleRate); }

    void set_Samplerate(double newSampleRate) override {
        sampleRate = newSampleRate;
        // This is 0.0001 at 44.1 kHz. A full change of the feedback takes 1 / 4.41 seconds, about
        // 0.23, at whatever rate.
        slew = static_cast<float>(4.41 / sampleRate);
        for (Side& side : sides) {
            side.line.prepare(static_cast<int>(longestSeconds * sampleRate));
            side.limiter.set_sample_freq(sampleRate);
            side.limiter.set_time(0.005);
        }
        Clear_Buffers();
    }
    void Clear_Buffers() noexcept override {
        for (Side& side : sides) {
            side.line.clear_buffers();
            side.limiter.clear_buffers();
        }
        isFresh = true;
    }
    void reinitialise() noexcept override {
        frame.restart();
        sendSmoother.restart();
        Clear_Buffers();
    }
    bool is_active() const noexcept override { return frame.isActive(); }

    void process(SliceAudio& audio, const SlotInputs& inputs) noexcept override {
        static constexpr float mixesByItself = 1.0f;
        if (frame.begin(audio, { &mixesByItself }, inputs.on(on)) == SlotFrame::off) {
            sendSmoother.restart();
            // Emptied while off, so that switching on again brings back no old repeats.
            return Clear_Buffers();
        }
        const ParamPair sent = sendSmoother.follow(inputs.pair(send), audio.n);
        SlotFrame::Entry entry = frame.entry();
        const bool isDrawn =
            (inputs.pair(time).per_sample | inputs.pair(feedback).per_sample | inputs.pair(balance).per_sample) != 0;
        std::array<Wanted, 2> wanted{};
        if (!isDrawn && !isFresh && repeatAtRest(audio, inputs, sent, entry)) return frame.end(audio);
        for (int i = 0; i < audio.n; ++i) {
            if (i == 0 || isDrawn) wanted = { wantedAt(inputs, i, true), wantedAt(inputs, i, false) };
            const DryWetGains mixTarget(clamp01(inputs.pair(dryWet).at(i)));
            // Send and entry scale only what goes into the line. The dry part below uses the bare
            // input, and repeats already in the line go on.
            const float level = sent.at(i) * entry.next();
            // Both gains glide, not the control: on its way from one end to the other it would pass the middle, where
            // both are 1.
            mix.dry = isFresh ? mixTarget.dry : moved(mix.dry, mixTarget.dry, 2.0f * slew);
            mix.wet = isFresh ? mixTarget.wet : moved(mix.wet, mixTarget.wet, 2.0f * slew);
            float* const samples[] = { audio.left + i, audio.right + i };
            for (std::size_t s : { std::size_t(0), std::size_t(1) }) {
                Side& side = sides[s];
                // The echo is read before this sample is written, the same order as in
                // repeatAtRest. The limiter holds only the returning echo, not the new input.
                const float x = *samples[s], echo = echoOf(side, wanted[s]);
                side.line.write(side.limiter.process_sample(echo * side.feedback) + level * x);
                *samples[s] = echo * mix.wet + x * mix.dry;
            }
            isFresh = false;
        }
        frame.end(audio);
    }

private:
    struct Side {
        kqv::dsp::dly::SampleLine line;
        kqv::dsp::dyn::LimiterRms limiter;  // holds repeats that add up
        double delay = shortestSamples, oldDelay = shortestSamples;
        float fade = 1.0f;  // from the old place to the present one
        float feedback = 0.0f;
    };

    struct Wanted {
        double delay;
        float feedback;
    };
    /// The control sets the fourth root of the time. Away from the middle, "L/R" shortens one side and lets it repeat
    /// longer.
    Wanted wantedAt(const SlotInputs& inputs, int i, bool isLeft) const noexcept {
        // In the middle both sides get 2 * 0.5 = 1. At 0.25 the left gets 0.5 and the right 1.5,
        // which is held at 1.
        const float place = inputs.pair(balance).at(i), towards = isLeft ? 2.0f * place : 2.0f - 2.0f * place;
        const float share = std::min(1.0f, clamp01(towards));
        // A share of 0.5 leaves 0.75 of the control, and by the fourth power about 0.32 of the
        // time. With the time at 0.5 and a share of 1, 0.0625 of the range is about half a second.
        const double position =
            std::max(1e-7, static_cast<double>(clamp01(inputs.pair(time).at(i)) * (0.5f + 0.5f * share)));
        const float f = clamp01(inputs.pair(feedback).at(i));
        // A share of 1 leaves f as it is. At 0 the sum becomes 1 - (1 - f)^2, so 0.5 turns into
        // 0.75 and the result cannot pass 1.
        return { std::max(shortestSamples,
                          position * position * position * position * (longestSeconds * sampleRate - shortestSamples)),
                 clamp01(share < 1.0f ? (1.0f - f) * f * (2.0f - share) + f * f : f) };
    }

    /// The slice in pieces as long as the shorter echo, while nothing moves. Else false, and nothing is done.
    bool repeatAtRest(const SliceAudio& audio, const SlotInputs& inputs, ParamPair sent,
                      SlotFrame::Entry& entry) noexcept {
        const ParamPair wanted = inputs.pair(dryWet);
        const DryWetGains gains(clamp01(wanted.v[0]));
        // All the tests come before the first entry.next(), so after a false the sample-by-sample
        // path finds the entry untouched.
        if (wanted.per_sample != 0 || mix.dry != gains.dry || mix.wet != gains.wet) return false;
        int piece = audio.n;
        for (std::size_t s : { std::size_t(0), std::size_t(1) }) {
            const Wanted place = wantedAt(inputs, 0, s == 0);
            const Side& side = sides[s];
            if (side.delay != place.delay || side.feedback != place.feedback || side.fade < 1.0f) return false;
            // Reading ahead must stop short of samples that this same piece has yet to write.
            piece = std::min(piece, side.line.readable(side.delay));
        }
        // A piece of 0 would never move the loop on.
        if (piece <= 0) return false;
        auto leftLimiter = sides[0].limiter, rightLimiter = sides[1].limiter;  // side by side: each waits for itself
        const float feedbacks[] = { sides[0].feedback, sides[1].feedback };
        for (int begin = 0; begin < audio.n; begin += piece) {
            const int count = std::min(piece, audio.n - begin);
            float* const samples[] = { audio.left + begin, audio.right + begin };
            float echo[2][maxSliceSamples], back[2][maxSliceSamples];
            // A whole piece is read before any of it is written, which the length of the piece
            // allows. The buffers need slices of at most maxSliceSamples.
            for (std::size_t s : { std::size_t(0), std::size_t(1) }) sides[s].line.read(sides[s].delay, echo[s], count);
            for (int i = 0; i < count; ++i) {
                const float level = sent.at(begin + i) * entry.next();
                back[0][i] = leftLimiter.process_sample(echo[0][i] * feedbacks[0]) + level * samples[0][i];
                back[1][i] = rightLimiter.process_sample(echo[1][i] * feedbacks[1]) + level * samples[1][i];
            }
            for (std::size_t s : { std::size_t(0), std::size_t(1) }) {
                for (int i = 0; i < count; ++i) sides[s].line.write(back[s][i]);
                for (int i = 0; i < count; ++i) samples[s][i] = echo[s][i] * gains.wet + samples[s][i] * gains.dry;
            }
        }
        // Put back, or the next slice would continue from old limiter states.
        sides[0].limiter = leftLimiter;
        sides[1].limiter = rightLimiter;
        return true;
    }

    float echoOf(Side& side, const Wanted& wanted) noexcept {
        if (isFresh) {
            side.delay = wanted.delay;
            side.feedback = wanted.feedback;
            side.fade = 1.0f;
        }
        side.feedback = moved(side.feedback, wanted.feedback, slew);
        if (side.delay != wanted.delay) moveTo(side, wanted.delay);
        const float echo = side.line.read(side.delay);
        if (side.fade >= 1.0f) return echo;
        const float old = side.line.read(side.oldDelay);
        // Stepped before use, so the last step gives the new place alone. At 44.1 kHz the fade
        // takes 441 samples, 10 ms.
        side.fade = std::min(1.0f, side.fade + fadeStep());
        return old + (echo - old) * side.fade;
    }

    /// Glides by up to 4.8 samples in each sample, the speed of a doubled "Time". A longer way would be heard as a
    /// burst of noise, so a place further away is faded to.
    void moveTo(Side& side, double target) noexcept {
        constexpr double farthest = 16.0, speed = 0.3;
        // At least 1 in either direction, and no delay is below shortestSamples, so the division
        // holds. From 1000 to 8000 samples it is 8, a first step of 2.4 samples that shrinks
        // towards 0.3 near the target.
        const double ratio = side.delay < target ? target / side.delay : side.delay / target;
        if (ratio > farthest) {
            // A second jump waits. The delay still differs from the target, so echoOf asks again
            // for the next sample.
            if (side.fade < 1.0f) return;
            side.oldDelay = side.delay;
            side.delay = target;
            side.fade = 0.0f;
            return;
        }
        const double step = speed * ratio;
        side.delay = side.delay < target ? std::min(target, side.delay + step) : std::max(target, side.delay - step);
    }
    float fadeStep() const noexcept { return static_cast<float>(100.0 / sampleRate); }

    double sampleRate = 44100.0;
    std::array<Side, 2> sides;
    DryWetGains mix{ 0.0f };
    float slew = 0.0001f;
    bool isFresh = true;  // the next sample starts at its controls' values
    SlotFrame frame;
    StepSmoother sendSmoother;
};

}  // namespace

std::unique_ptr<EffectObject> makeDelay(double sampleRate) {
    return std::make_unique<Zazure_FX_Delay>(sampleRate);
}

}  // namespace tovex

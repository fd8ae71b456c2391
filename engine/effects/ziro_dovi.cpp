// A room of four blurring delays and eight echoes on each side. Its sizes are drawn again with every "Rnd".
#include "engine/effects/built_in_effects.h"
#include "engine/effects/tone_stage.h"

#include "engine/dsp/comb_reverb.h"

#include <array>
#include <cmath>
#include <vector>

namespace tovex {
namespace {

// These numbers select the slot's inputs, so an entry added in the middle would shift all later
// ones.
enum Parameter { size, send, colour, leftRandom1, leftRandom2, rightRandom1, rightRandom2, dryWet, on };

constexpr int diffuserLength = 32768, tapLength = 8192;  // samples at 44.1 kHz; longer delays wrap
constexpr std::array diffuserBases{ 19.0f, 80.0f, 130.0f, 225.0f };
constexpr std::array tapBases{ 0.0253f, 0.029f, 0.0322f, 0.038f, 0.043f, 0.05f, 0.053f, 0.07f };
constexpr float blur = 0.7071f, outputGain = 4.0f * 0.075f;
constexpr int fadeSamples = 64;

/// A ring that is emptied without being touched: what is older than the last clear reads as silence.
class Ring {
public:
    void prepare(int newLength) {
        samples.assign(static_cast<std::size_t>(newLength), 0.0f);
        position = written = 0;
    }
    void clear() noexcept { written = 0; }
    void write(float x) noexcept {
        samples[static_cast<std::size_t>(position)] = x;
        if (++position == length()) position = 0;
        // Stops at the length, since by then each slot holds a sample from after the last clear.
        written = std::min(written + 1, length());
    }
    /// `delay` samples before the next one, 1 to the ring's length.
    float read(int delay) const noexcept {
        // `position` is the slot to be written next, so a delay of 1 gives the newest sample and
        // the full length gives the oldest. In a ring of 8 with `position` 2, a delay of 5 reads
        // slot 2 - 5 + 8 = 5.
        if (delay > written) return 0.0f;
        const int at = position - delay;
        return samples[static_cast<std::size_t>(at < 0 ? at + length() : at)];
    }
    int length() const noexcept { return static_cast<int>(samples.size()); }

private:
    std::vector<float> samples;
    int position = 0, written = 0;
};

// One channel of the room: four all-pass delays in a row smear the sound, then eight taps on a
// single ring are summed as echoes.
class Side {
public:
    // Takes memory. The delays still fit the old rate afterwards, so `setLengths` has to follow
    // before any sound does.
    void prepare(double newSampleRate) {
        sampleRate = newSampleRate;
        multiple = kqv::dsp::spat::fv::lengthMultiple(sampleRate);
        for (Ring& ring : diffusers) ring.prepare(diffuserLength * multiple);
        taps.prepare(tapLength * multiple);
    }
    /// The two random numbers move all lengths. `room` is 17 times the size, and a little more.
    void setLengths(float random1, float random2, float room) noexcept {
        // The fraction scatters neighbouring settings: 0.5 gives 62.6127, of which 0.6127 stays.
        const float scattered = std::abs(random1 * 125.22545f), rest = scattered - std::floor(scattered);
        const float offset = 3.0f * rest + 100.0f * random2;
        for (std::size_t i = 0; i < delays.size(); ++i) {
            const int wanted = static_cast<int>((offset + diffuserBases[i]) * room * 4.3f) % diffuserLength;
            // At least 1, since a delay of 0 would read the oldest sample. With size and random
            // numbers at 0, 19 * 0.01 * 4.3 = 0.8 is cut to 0 and becomes 1. The multiple comes
            // after the wrap, so the result still fits the longer ring.
            delays[i] = std::max(1, wanted) * multiple;
        }
        const float tapOffset = 0.02f * rest + 100.0f * random2;
        for (std::size_t i = 0; i < tapDelays.size(); ++i) {
            // The room size has no part in the echoes. At 44.1 kHz and a multiple of 1, the first
            // base alone gives 11.2 samples, rounded up to 12. A second random number of 0.5 adds
            // 22050, and 22062 wraps to 5678.
            const double samples = static_cast<double>(tapOffset + tapBases[i]) * sampleRate / multiple * 0.01;
            tapDelays[i] = static_cast<int>(std::ceil(samples)) % tapLength * multiple;
        }
    }
    void clear() noexcept {
        for (Ring& ring : diffusers) ring.clear();
        taps.clear();
    }
    float process(float x) noexcept {
        for (std::size_t i = 0; i < diffusers.size(); ++i) {
            // Reads before writing, so the delay counts back from the previous sample. A single 1
            // into an empty ring comes out as -0.7071 at once and as 1 - 0.5 = 0.5 after the
            // delay.
            const float old = diffusers[i].read(delays[i]), entering = x + blur * old;
            diffusers[i].write(entering);
            x = old - blur * entering;
        }
        taps.write(x);
        float sum = 0.0f;
        // The current sample is already in the ring, so the added 1 makes a tap delay of 0 mean
        // that sample.
        for (int delay : tapDelays) sum += taps.read(delay + 1);
        return sum * outputGain;
    }

private:
    double sampleRate = 44100.0;
    int multiple = 1;
    std::array<Ring, 4> diffusers;
    Ring taps;
    std::array<int, 4> delays{ 1, 1, 1, 1 };
    std::array<int, 8> tapDelays{};
};

// Sends the coloured input through one `Side` for each channel. A change of size or random numbers
// replaces the room at once, and a short tail of the old one covers the seam.
class Zazure_FX_Reverb final : public EffectObject {
public:
    explicit Zazure_FX_Reverb(double sampleRate) { set_Samplerate(sampleRate); }

    void set_Samplerate(double sampleRate) override {
        for (Side& side : sides) side.prepare(sampleRate);
        tone.set_Samplerate(sampleRate);
        Clear_Buffers();
    }
    void Clear_Buffers() noexcept override {
        for (Side& side : sides) side.clear();
        tone.clear();
        // Wanted values lie within 0..1, so -1 differs from all of them and the next slice sets
        // the lengths anew.
        settings.fill(-1.0f);
        isEmpty = true;
        leavingLeft = 0;
        entryLevel = 1.0f;
    }
    void reinitialise() noexcept override {
        frame.restart();
        sendSmoother.restart();
        Clear_Buffers();
    }
    bool is_active() const noexcept override { return frame.isActive(); }

    void process(SliceAudio& audio, const SlotInputs& inputs) noexcept override {
        const SlotFrame::State state = frame.begin(audio, inputs.pair(dryWet), inputs.on(on));
        if (state == SlotFrame::off) {
            sendSmoother.restart();
            // Clears once on the way out; further slices while off find the room empty.
            if (!isEmpty) Clear_Buffers();
            return;
        }
        // `resize` relies on this order: size, two numbers for the left side, two for the right.
        std::array<float, 5> wanted{ inputs.first(size), inputs.first(leftRandom1), inputs.first(leftRandom2),
                                     inputs.first(rightRandom1), inputs.first(rightRandom2) };
        for (float& value : wanted) value = clamp01(value);
        if (wanted != settings) resize(wanted);
        // Comes after `resize`, which needs to know whether the old room had sound to fade out.
        isEmpty = false;

        const ParamPair sent = sendSmoother.follow(inputs.pair(send), audio.n);
        tone.process(audio.left, audio.right, audio.n, inputs.pair(colour));
        SlotFrame::Entry entry = frame.entry();
        for (int i = 0; i < audio.n; ++i) {
            const float level = sent.at(i) * entry.next() * entryLevel;
            // After a change the input fades in over 64 samples, the first of them at 0, while the
            // tail fades out.
            entryLevel = std::min(1.0f, entryLevel + 1.0f / fadeSamples);
            audio.left[i] = sides[0].process(audio.left[i] * level);
            audio.right[i] = sides[1].process(audio.right[i] * level);
            if (leavingLeft == 0) continue;
            // Counts up as the remainder counts down: 64 left reads index 0, 1 left reads index
            // 63.
            const auto at = static_cast<std::size_t>(fadeSamples - leavingLeft--);
            audio.left[i] += leaving[0][at];
            audio.right[i] += leaving[1][at];
        }
        frame.end(audio);
    }

private:
    /// Another room begins empty. What the old one would have played next fades out over it.
    void resize(const std::array<float, 5>& wanted) noexcept {
        std::array<std::array<float, fadeSamples>, 2> tail{};
        if (!isEmpty)
            for (std::size_t side : { std::size_t(0), std::size_t(1) })
                for (int i = 0; i < fadeSamples; ++i) {
                    const auto at = static_cast<std::size_t>(i);
                    const float share = 1.0f - static_cast<float>(i) / fadeSamples;
                    // Keeps the unheard part of an earlier tail when changes follow quickly: with
                    // 40 samples left, it goes on from index 24.
                    const float before = i < leavingLeft
                                             ? leaving[side][at + static_cast<std::size_t>(fadeSamples - leavingLeft)]
                                             : 0.0f;
                    // Runs the old room on without input, so this has to happen before the lengths
                    // change and the rings are cleared.
                    tail[side][at] = (sides[side].process(0.0f) + before) * share;
                }
        leaving = tail;
        leavingLeft = isEmpty ? 0 : fadeSamples;
        entryLevel = isEmpty ? 1.0f : 0.0f;
        settings = wanted;
        const float room = 17.0f * settings[0];
        // The small extras keep the room above 0 and set the sides slightly apart even with equal
        // random numbers: at size 0.5 and random numbers of 0, the longest blurring delay is 8233
        // on the left and 8234 on the right, before the multiple.
        sides[0].setLengths(settings[1], settings[2], room + 0.01f);
        sides[1].setLengths(settings[3], settings[4], room + 0.011f);
        for (Side& side : sides) side.clear();
    }

    std::array<Side, 2> sides;
    std::array<float, 5> settings{};  // size and random numbers, as taken
    std::array<std::array<float, fadeSamples>, 2> leaving{};
    int leavingLeft = 0;  // samples of it still to be heard
    float entryLevel = 1.0f;
    ToneStage tone;
    SlotFrame frame;
    StepSmoother sendSmoother;
    bool isEmpty = true;
};

}  // namespace

std::unique_ptr<EffectObject> makeZiroDovi(double sampleRate) {
    return std::make_unique<Zazure_FX_Reverb>(sampleRate);
}

}  // namespace tovex

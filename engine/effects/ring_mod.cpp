// Multiplies the sound by a tone, plays the tone alone, or turns the sound itself into a tone by looping it.
#include "engine/dsp/resampler.h"
#include "engine/effects/built_in_effects.h"
#include "engine/effects/loop_capture.h"
#include "engine/effects/mixing.h"
#include "engine/effects/scales.h"
#include "engine/effects/waves.h"

#include <cmath>
#include <cstdint>

namespace tovex {
namespace {

namespace resampler = kqv::dsp::resampler;

// clang-format off
enum Parameter {
    note = 0, pitch = 1, wave = 2, syncToInput = 3, spread = 4, modulation = 5, dryWet = 6, on = 7, scale = 8, flux = 9,
    volume = 10, fineShift = 11, coarseShift = 12, wetGain = 13, inputToPitch = 15, doublePitch = 18, slideUp = 22,
    slideDown = 23, startPhase = 25
};

enum class Source { input, ring, loop, tone };
struct Mode {
    Source source;
    double lowerBySemitones;
};
constexpr Mode modes[] = {  // in the order of the "Modulation" control
    { Source::input, 0.0 }, { Source::ring, 0.0 }, { Source::ring, 12.0 }, { Source::loop, 0.0 },
    { Source::loop, 12.0 }, { Source::tone, 0.0 }, { Source::tone, 12.0 },
};
// clang-format on

/// The waves in a form that plays at any pitch. All instances share them.
struct WaveBank {
    WaveBank() {
        for (int i = 0; i < waveCount; ++i) {
            auto& mipMap = waves[static_cast<size_t>(i)];
            mipMap.init_sample(waveLength);
            mipMap.fill_sample(singleCycleWave(i).data(), waveLength);
        }
    }
    static const WaveBank& shared() {
        static const WaveBank bank;
        return bank;
    }

    resampler::InterpPack interpolation;
    std::array<resampler::MipMapFlt, waveCount> waves;
};

/// One side of a wave's oscillator. A restart in the middle of the cycle would click, so the old sound goes on
/// underneath for a third of a millisecond.
class Oscillator {
public:
    void setWave(const resampler::MipMapFlt& newWave, const resampler::InterpPack& interpolation) noexcept {
        player.set_interp(interpolation);
        player.set_sample(newWave);
    }
    void setFadeLength(int samples) {
        fading.assign(static_cast<size_t>(samples), 0.0f);
        next = fading;
        fadePosition = fading.size();
    }
    /// In samples of the wave for each sample of output.
    void setIncrement(double newIncrement) noexcept {
        if (newIncrement == increment) return;
        increment = newIncrement;
        player.set_pitch(static_cast<int>(std::lround(std::log2(increment) * 65536.0)));
    }
    void restart(double turn) noexcept {
        process(next.data(), static_cast<int>(next.size()));
        std::swap(fading, next);
        fadePosition = 0;
        jumpTo(turn);
    }
    /// For an oscillator that nobody hears yet.
    void jumpTo(double turn) noexcept {
        player.clear_buffers();
        player.set_playback_pos({ static_cast<std::int64_t>(turn * waveLength) << 32 });
    }
    void process(float* output, int n) noexcept {
        player.interpolate_block(output, n);
        for (int i = 0; i < n && fadePosition < fading.size(); ++i, ++fadePosition) {
            const float share = static_cast<float>(fadePosition + 1) / static_cast<float>(fading.size());
            output[i] = (1.0f - share) * fading[fadePosition] + share * output[i];
        }
    }

private:
    resampler::ResamplerFlt player;
    double increment = 0.0;
    std::vector<float> fading, next;  // what the oscillator would have played without its last restart
    size_t fadePosition = 0;
};

struct WaveVoice {
    std::array<Oscillator, 2> sides;
    float gain = 0.0f;
};

/// Finds the places where one channel of the input rises through zero, with a pause after each.
class RisingZeroDetector {
public:
    /// The first such sample, or -1.
    int find(const float* samples, int n, int pauseSamples) noexcept {
        int found = -1;
        for (int i = 0; i < n; ++i) {
            if (pause == 0 && samples[i] >= 0.0f && last < 0.0f) {
                found = i;
                pause = pauseSamples;
            }
            pause = std::max(0, pause - 1);
            last = samples[i];
        }
        return found;
    }

private:
    float last = -1e-8f;  // a sound that begins with a rise counts
    int pause = 0;
};

class Zazure_FX_RingMod final : public EffectObject {
public:
    explicit Zazure_FX_RingMod(double newSampleRate) {
        const WaveBank& bank = WaveBank::shared();
        for (size_t i = 0; i < voices.size(); ++i)
            for (Oscillator& side : voices[i].sides) side.setWave(bank.waves[i], bank.interpolation);
        set_Samplerate(newSampleRate);
    }

    void set_Samplerate(double newSampleRate) override {
        increment *= sampleRate / newSampleRate;  // a slide goes on from the same pitch
        targetIncrement = 0.0;
        sampleRate = newSampleRate;
        restartFadeSamples = static_cast<int>(16.0 * sampleRate / 44100.0);
        for (WaveVoice& voice : voices)
            for (Oscillator& side : voice.sides) side.setFadeLength(restartFadeSamples);
        loops.set_Samplerate(sampleRate);
    }
    void Clear_Buffers() noexcept override {}  // holds no tail
    void reinitialise() noexcept override {
        for (WaveVoice& voice : voices) {
            for (Oscillator& side : voice.sides) side.jumpTo(0.0);
            voice.gain = 0.0f;
        }
        increment = 0.0;
        zeroDetectors = {};
        loops.set_Samplerate(sampleRate);
        for (StepSmoother* smoother : { &volumeSmoother, &gainSmoother }) smoother->restart();
    }
    bool is_active() const noexcept override { return frame.isActive(); }
    void process(SliceAudio& audio, const SlotInputs& inputs) noexcept override { filter(audio, inputs); }

private:
    /// A stretch of the slice that is computed in one go.
    struct Stretch {
        float *left, *right;
        int begin, n;  // within the slice
        int last() const noexcept { return begin + n - 1; }
    };

    void filter(SliceAudio& audio, const SlotInputs& inputs) noexcept;
    void makeWet(SliceAudio& audio, const SlotInputs& inputs, bool isMuted) noexcept;
    void renderLoop(const SliceAudio& audio, const SlotInputs& inputs, Stretch part) noexcept;
    void renderTone(const SlotInputs& inputs, Stretch part) noexcept;
    void playVoices(const SlotInputs& inputs, Stretch part) noexcept;
    bool pitchRests(const SlotInputs& inputs) noexcept;
    void followPitch(const SlotInputs& inputs, Stretch part) noexcept;
    double noteAt(const SlotInputs& inputs, int sample) const noexcept;
    void glide(const SlotInputs& inputs, double frequencyHz, int n) noexcept;

    double sampleRate = 44100.0;
    std::array<WaveVoice, waveCount> voices;
    std::array<RisingZeroDetector, 2> zeroDetectors;
    int restartFadeSamples = 16;
    double increment = 0.0;  // of the middle between both sides, in samples of the wave. 0 = no pitch yet
    double targetIncrement = 0.0;
    std::array<float, 8> lastPitch{};  // the controls and the mode that led there
    float lastSpread = -1.0f;
    FLUX_for_ring loops;

    int mode = 0;      // of the "Modulation" control
    int modeFade = 0;  // 0..64. Another mode is taken at 0
    SlotFrame frame;
    StepSmoother volumeSmoother, gainSmoother;
};

/// How far the right side stands above the middle; the left side stands as far below.
double spreadRatio(double position) noexcept {
    if (position > 0.5003) return 1.0 + 0.25 * (position - 0.5);
    if (position < 0.4997) return 1.0 / (1.0 + 0.25 * (0.5 - position));
    return 1.0;
}

void Zazure_FX_RingMod::filter(SliceAudio& audio, const SlotInputs& inputs) noexcept {
    const int n = audio.n;
    const SlotFrame::State state = frame.begin(audio, inputs.pair(dryWet), inputs.on(on));
    loops.append(audio.left, audio.right, n);  // also while nobody loops, so that the first loop is never an old one
    if (state != SlotFrame::heard) {
        for (StepSmoother* smoother : { &volumeSmoother, &gainSmoother }) smoother->restart();
        return;
    }

    const float gain = 0.5f * std::pow(10.0f, 1.8f * inputs.first(wetGain) - 1.0f);
    const ParamPair level = volumeSmoother.follow(inputs.pair(volume), n);
    const ParamPair boost = gainSmoother.follow({ &gain, 0 }, n);
    makeWet(audio, inputs, level.restsAt(0.0f));
    for (int i = 0; i < n; ++i) {
        const float wet = level.at(i) * boost.at(i);
        audio.left[i] *= wet;
        audio.right[i] *= wet;
    }
    frame.end(audio);
}

/// Replaces the input by the sound of the mode. Another mode waits until the old one has faded out.
void Zazure_FX_RingMod::makeWet(SliceAudio& audio, const SlotInputs& inputs, bool isMuted) noexcept {
    constexpr int modeFadeSamples = 64;
    const int wanted = inputs.choice(modulation, std::size(modes));
    for (int begin = 0, count = 0; begin < audio.n; begin += count) {
        if (modeFade == 0) mode = wanted;
        const bool isLeaving = mode != wanted;
        count = isLeaving ? std::min(audio.n - begin, modeFade) : audio.n - begin;
        const Stretch part{ audio.left + begin, audio.right + begin, begin, count };
        switch (isMuted ? Source::input : modes[mode].source) {
            case Source::input:
                break;
            case Source::loop:
                renderLoop(audio, inputs, part);
                break;
            case Source::ring:
            case Source::tone:
                renderTone(inputs, part);
                break;
        }
        for (int i = 0; i < count && (isLeaving || modeFade < modeFadeSamples); ++i) {
            modeFade += isLeaving ? -1 : 1;
            const float gain = static_cast<float>(modeFade) / modeFadeSamples;
            part.left[i] *= gain;
            part.right[i] *= gain;
        }
    }
}

/// The pitch as a note of MIDI, with fractions. May leave the range of the keyboard.
double Zazure_FX_RingMod::noteAt(const SlotInputs& inputs, int sample) const noexcept {
    const auto value = [&](int parameter) { return static_cast<double>(inputs.pair(parameter).at(sample)); };
    const double offset = snapToScale(96.0 * value(pitch), inputs.choice(scale, scaleChoices)) - 48.0;
    return quantize_01(inputs.pair(note).at(sample), 128) - modes[mode].lowerBySemitones +
           offset * (inputs.on(doublePitch) ? 2.0 : 1.0) + 4.0 * (value(fineShift) - 0.5) +
           24.0 * (value(coarseShift) - 0.5);
}

void Zazure_FX_RingMod::renderLoop(const SliceAudio& audio, const SlotInputs& inputs, Stretch part) noexcept {
    LoopCapture::Playing playing;
    playing.frequencyHz = noteFrequencyHz(noteAt(inputs, part.last()));
    playing.rightRatio = spreadRatio(inputs.pair(spread).at(part.last()));
    playing.leftRatio = spreadRatio(1.0 - inputs.pair(spread).at(part.last()));
    playing.fadeStep = static_cast<float>(50.0 / sampleRate);
    constexpr int newSegment = 1;  // a curve that sends triggers has reached its next point
    if (const int* const triggers = audio.grid_trigger_record;
        triggers != nullptr && (triggers[66] & newSegment) != 0) {
        for (int i = part.last(); i >= part.begin; --i)
            if ((triggers[i] & newSegment) != 0) playing.triggerSample = i;
    }
    playing.renewal = 0.25f * std::pow(clamp01(inputs.first(flux)), 4.0f);
    loops.process(part.left, part.right, part.n, playing);
}

/// The pitch is followed every 8 samples: often enough that its steps aren't heard, and cheaper than at each.
void Zazure_FX_RingMod::renderTone(const SlotInputs& inputs, Stretch part) noexcept {
    constexpr int pieceSamples = 8;
    const bool isSteady = pitchRests(inputs);
    for (int begin = 0; begin < part.n; begin += pieceSamples) {
        const int n = std::min(pieceSamples, part.n - begin);
        const Stretch piece{ part.left + begin, part.right + begin, part.begin + begin, n };
        if (!isSteady) followPitch(inputs, piece);
        playVoices(inputs, piece);
    }
}

/// Whether nothing has moved the pitch since the last time: working it out takes a quarter of the time.
bool Zazure_FX_RingMod::pitchRests(const SlotInputs& inputs) noexcept {
    bool isSteady = increment == targetIncrement && inputs.pair(inputToPitch).restsAt(0.5f);
    std::array<float, 8> now{ static_cast<float>(mode) };
    for (size_t i = 1; int control : { note, pitch, scale, inputToPitch, doublePitch, fineShift, coarseShift }) {
        isSteady &= inputs.pair(control).per_sample == 0;
        now[i++] = inputs.first(control);
    }
    isSteady &= now == lastPitch;
    lastPitch = now;
    return isSteady;
}

void Zazure_FX_RingMod::followPitch(const SlotInputs& inputs, Stretch part) noexcept {
    double playedNote = noteAt(inputs, part.last());
    const double depth = 128.0 * (static_cast<double>(inputs.pair(inputToPitch).at(part.last())) - 0.5);
    if (depth != 0.0) playedNote += depth * (std::abs(part.left[0]) + std::abs(part.right[0]));
    glide(inputs, noteFrequencyHz(playedNote), part.n);
}

/// Moves the pitch towards its target. Slides take equal time for equal intervals, 8 seconds at most for a factor of e.
void Zazure_FX_RingMod::glide(const SlotInputs& inputs, double frequencyHz, int n) noexcept {
    const double target = targetIncrement = frequencyHz * waveLength / sampleRate;
    const double position = inputs.first(increment < target ? slideUp : slideDown);
    const double slideSamples = 8.0 * std::pow(position, 4.0) * sampleRate;
    if (increment == 0.0 || !(slideSamples > n)) {
        increment = target;
        return;
    }
    const double factor = n / slideSamples;
    increment = increment < target ? std::min(target, increment * (1.0 + factor))
                                   : std::max(target, increment * (1.0 - factor));
}

void Zazure_FX_RingMod::playVoices(const SlotInputs& inputs, Stretch part) noexcept {
    const int n = part.n;
    const float* const channels[] = { part.left, part.right };

    const double turn = inputs.first(startPhase);
    const size_t selected = static_cast<size_t>(inputs.choice(wave, waveCount));
    WaveVoice& voice = voices[selected];
    const float position = inputs.pair(spread).at(part.last());
    voice.sides[0].setIncrement(increment * spreadRatio(1.0 - position));
    voice.sides[1].setIncrement(increment * spreadRatio(position));
    if (voice.gain == 0.0f) {
        for (Oscillator& side : voice.sides) side.jumpTo(turn);
    } else if (position == 0.5f && lastSpread != 0.5f) {  // back in the middle both sides move as one again
        for (Oscillator& side : voice.sides) side.restart(turn);
    }
    lastSpread = position;

    int syncSamples[] = { -1, -1 };
    if (inputs.on(syncToInput))
        for (size_t side : { size_t(0), size_t(1) })
            syncSamples[side] = zeroDetectors[side].find(channels[side], n, 2 * restartFadeSamples);

    StereoCopy mix;
    float* const mixed[] = { mix.left, mix.right };
    for (float* side : mixed) std::fill_n(side, n, 0.0f);
    const float gainStep = static_cast<float>(50.0 / sampleRate);  // 20 ms from one wave to the next
    for (size_t i = 0; i < voices.size(); ++i) {
        WaveVoice& playing = voices[i];
        if (i != selected && playing.gain == 0.0f) continue;
        const float target = i == selected ? 1.0f : 0.0f;
        float gain = playing.gain;
        for (size_t side : { size_t(0), size_t(1) }) {
            Oscillator& oscillator = playing.sides[side];
            float output[maxSliceSamples];
            const int sync = std::max(0, syncSamples[side]);
            oscillator.process(output, sync);
            if (syncSamples[side] >= 0) oscillator.restart(turn);
            oscillator.process(output + sync, n - sync);

            gain = playing.gain;
            for (int s = 0; s < n; ++s) {
                gain = moved(gain, target, gainStep);
                mixed[side][s] += gain * output[s];
            }
        }
        playing.gain = gain;
    }

    if (modes[mode].source == Source::ring) {
        for (int i = 0; i < n; ++i) part.left[i] *= mix.left[i];
        for (int i = 0; i < n; ++i) part.right[i] *= mix.right[i];
    } else {
        for (int i = 0; i < n; ++i) part.left[i] = 0.5f * mix.left[i];
        for (int i = 0; i < n; ++i) part.right[i] = 0.5f * mix.right[i];
    }
}

}  // namespace

std::unique_ptr<EffectObject> makeRingMod(double sampleRate) {
    return std::make_unique<Zazure_FX_RingMod>(sampleRate);
}

}  // namespace tovex

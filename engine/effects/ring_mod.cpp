// Multiplies the sound by a tone, plays the tone alone, or turns the sound itself into a tone by looping it.
#include "engine/effects/built_in_effects.h"
#include "engine/effects/loop_capture.h"
#include "engine/effects/mixing.h"
#include "engine/effects/scales.h"
#include "engine/effects/wave_voices.h"

#include <cmath>

namespace tovex {
namespace {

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

class Zazure_FX_RingMod final : public EffectObject {
public:
    explicit Zazure_FX_RingMod(double newSampleRate) { set_Samplerate(newSampleRate); }

    void set_Samplerate(double newSampleRate) override {
        increment *= sampleRate / newSampleRate;  // a slide continues from the same pitch
        targetIncrement = 0.0;
        sampleRate = newSampleRate;
        voices.set_Samplerate(sampleRate, 16.0);
        loops.set_Samplerate(sampleRate);
    }
    void Clear_Buffers() noexcept override {}  // holds no tail
    void reinitialise() noexcept override {
        frame.restart();
        turns.restart(0);
        voices.reinitialise();
        increment = 0.0;
        loops.set_Samplerate(sampleRate);
        for (StepGlide* glide : { &volumeGlide, &boostGlide }) glide->restart();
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
    void makeWet(SliceAudio& audio, const SlotInputs& inputs, ParamPair level) noexcept;
    void renderLoop(const SliceAudio& audio, const SlotInputs& inputs, Stretch part) noexcept;
    void renderTone(const SlotInputs& inputs, Stretch part) noexcept;
    void playVoices(const SlotInputs& inputs, Stretch part) noexcept;
    bool pitchRests(const SlotInputs& inputs) noexcept;
    void followPitch(const SlotInputs& inputs, Stretch part) noexcept;
    double noteAt(const SlotInputs& inputs, int sample) const noexcept;
    void glide(const SlotInputs& inputs, double frequencyHz, int n) noexcept;

    // What each slice reads lies together, in front of the large parts that only a tone needs.
    SlotFrame frame;
    StepGlide volumeGlide, boostGlide;
    TurnFade turns;  // of the "Modulation" control
    double sampleRate = 44100.0;
    double increment = 0.0;  // of the middle between both sides, in samples of the wave. 0 = no pitch yet
    double targetIncrement = 0.0;
    std::array<float, 8> lastPitch{};  // the controls and the mode that led there
    FLUX_for_ring loops;
    WaveVoices voices;
};

void Zazure_FX_RingMod::filter(SliceAudio& audio, const SlotInputs& inputs) noexcept {
    const int n = audio.n;
    const SlotFrame::State state = frame.begin(audio, inputs.pair(dryWet), inputs.on(on));
    loops.append(audio.left, audio.right, n);  // also while nothing loops, so that the first loop is never an old one
    if (state != SlotFrame::heard) {
        for (StepGlide* glide : { &volumeGlide, &boostGlide }) glide->restart();
        return;
    }

    const float gain = 0.5f * std::pow(10.0f, 1.8f * inputs.first(wetGain) - 1.0f);
    float levels[maxSliceSamples + 1], boosts[maxSliceSamples + 1];
    const ParamPair level = volumeGlide.follow(inputs.pair(volume), n, levels, audio.isContinued);
    const ParamPair boost = boostGlide.follow({ &gain, 0 }, n, boosts, audio.isContinued);
    makeWet(audio, inputs, level);
    for (int i = 0; i < n; ++i) {
        const float wet = level.at(i) * boost.at(i);
        audio.left[i] *= wet;
        audio.right[i] *= wet;
    }
    frame.end(audio);
}

/// Replaces the input by the sound of the mode. Another mode waits until the old one has faded out. In pauses the ring
/// stands still, which saves time: from the very sample where its level reaches 0 up to the one where it rises again,
/// so that it continues at the same place however the song is divided into slices.
void Zazure_FX_RingMod::makeWet(SliceAudio& audio, const SlotInputs& inputs, ParamPair level) noexcept {
    int first = 0, end = level.restsAt(0.0f) ? 0 : audio.n;
    while (first < end && level.at(first) == 0.0f) ++first;
    while (first < end && level.at(end - 1) == 0.0f) --end;
    turns.run(inputs.choice(modulation, std::size(modes)), audio.left, audio.right, audio.n,
              [&](int mode, int turnBegin, int turnCount) {
                  const int begin = std::max(first, turnBegin), count = std::min(end, turnBegin + turnCount) - begin;
                  if (count <= 0) return;
                  const Stretch part{ audio.left + begin, audio.right + begin, begin, count };
                  switch (modes[mode].source) {
                      case Source::input:
                          break;
                      case Source::loop:
                          return renderLoop(audio, inputs, part);
                      case Source::ring:
                      case Source::tone:
                          return renderTone(inputs, part);
                  }
              });
}

/// The pitch as a MIDI note, with fractions. May leave the range of the keyboard.
double Zazure_FX_RingMod::noteAt(const SlotInputs& inputs, int sample) const noexcept {
    const auto value = [&](int parameter) { return static_cast<double>(inputs.pair(parameter).at(sample)); };
    const double offset = snapToScale(96.0 * value(pitch), inputs.choice(scale, scaleChoices)) - 48.0;
    return quantize_01(inputs.pair(note).at(sample), 128) - modes[turns.current()].lowerBySemitones +
           offset * (inputs.on(doublePitch) ? 2.0 : 1.0) + 4.0 * (value(fineShift) - 0.5) +
           24.0 * (value(coarseShift) - 0.5);
}

void Zazure_FX_RingMod::renderLoop(const SliceAudio& audio, const SlotInputs& inputs, Stretch part) noexcept {
    LoopCapture::Playing playing;
    playing.frequencyHz = noteFrequencyHz(noteAt(inputs, part.last()));
    playing.rightRatio = spreadRatio(inputs.pair(spread).at(part.last()));
    playing.leftRatio = spreadRatio(1.0 - inputs.pair(spread).at(part.last()));
    playing.fadeStep = static_cast<float>(50.0 / sampleRate);
    playing.after = audio.n - part.begin - part.n;
    constexpr int newSegment = 1;  // a curve that sends triggers has reached its next point
    if (const int* const triggers = audio.grid_trigger_record;
        triggers != nullptr && (triggers[66] & newSegment) != 0) {
        for (int i = part.last(); i >= part.begin; --i)
            if ((triggers[i] & newSegment) != 0) playing.triggerSample = i - part.begin;
    }
    playing.renewal = 0.25f * std::pow(clamp01(inputs.first(flux)), 4.0f);
    loops.process(part.left, part.right, part.n, playing);
}

/// A pitch that moves is followed every 8 samples: often enough that its steps aren't heard, and cheaper than at each.
/// The input's waves are searched for just as often, since each piece finds one.
void Zazure_FX_RingMod::renderTone(const SlotInputs& inputs, Stretch part) noexcept {
    const bool isSteady = pitchRests(inputs);
    const bool isWhole = isSteady && inputs.pair(spread).per_sample == 0 && !inputs.on(syncToInput);
    const int pieceSamples = isWhole ? part.n : 8;
    for (int begin = 0; begin < part.n; begin += pieceSamples) {
        const int n = std::min(pieceSamples, part.n - begin);
        const Stretch piece{ part.left + begin, part.right + begin, part.begin + begin, n };
        if (!isSteady) followPitch(inputs, piece);
        playVoices(inputs, piece);
    }
}

/// Whether nothing has moved the pitch since the last time: calculating it takes a quarter of the time.
bool Zazure_FX_RingMod::pitchRests(const SlotInputs& inputs) noexcept {
    bool isSteady = increment != 0.0 && increment == targetIncrement && inputs.pair(inputToPitch).restsAt(0.5f);
    std::array<float, 8> now{ static_cast<float>(turns.current()) };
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
    StereoCopy mix;
    voices.process(mix, part.left, part.right, n,
                   { .wave = static_cast<size_t>(inputs.choice(wave, waveCount)),
                     .increment = increment,
                     .spread = inputs.pair(spread).at(part.last()),
                     .startTurn = inputs.first(startPhase),
                     .isSynced = inputs.on(syncToInput) });

    if (modes[turns.current()].source == Source::ring) {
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

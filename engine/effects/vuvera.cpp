// Multiplies the sound by a tone, plays the tone alone, or loops the sound on a rhythm: a simpler ring modulator with
// noise in it.
#include "engine/effects/built_in_effects.h"
#include "engine/effects/loop_capture.h"
#include "engine/effects/mixing.h"
#include "engine/effects/scales.h"
#include "engine/effects/wave_voices.h"
#include "engine/shapes/value_operations.h"

#include <cmath>
#include <numbers>

namespace tovex {
namespace {

// Turns the input into a ring-modulated sound, a bare tone or a pitched loop of itself, as the
// first control chooses from the table of modes. process opens the slot frame, feeds the loop
// capture, and lets the turn fade call renderLoop or renderTone for stretches of the slice, which
// they overwrite in place; the volume comes last. Both take their pitch from frequencyHz. The
// enum's numbers are the positions at which the controls are read, so its gaps must stay.
enum Parameter {
    modulation,
    root,
    wave,
    noise,
    syncToInput,
    volume,
    rhythm,
    scale,
    renewal,
    pitch = 11,
    spread,
    dryWet = 15,
    on
};

enum class Source { input, ring, loop, tone };
struct Mode {
    Source source;
    double lowerBySemitones;
};
// The first entry must stay the plain input, because process treats choice 0 as switched off.
constexpr Mode modes[] = {
    // in the order of the "MOD" control
    { Source::input, 0.0 }, { Source::ring, 0.0 }, { Source::ring, 12.0 }, { Source::loop, 0.0 },
    { Source::loop, 12.0 }, { Source::tone, 0.0 }, { Source::tone, 12.0 },
};

/// The waves of frequency modulation are products of sines, and as loud here as these are. Squares and pulses begin
/// low.
std::array<float, waveCount> waveGains() {
    std::array<float, waveCount> gains;
    gains.fill(1.0f);
    // A negative gain turns these waves upside down.
    for (std::size_t i : { 28, 29, 30, 35, 36, 37, 38 }) gains[i] = -1.0f;
    constexpr int firstProduct = 6;
    constexpr double turns[][3] = { { 1, 0.5, 0.5 },   { 2, 1, 0.5 },     { 2.5, 0.5, 0.5 },
                                    { 1, 1.5, 1.5 },   { 1, 2.5, 2.5 },   { 1.5, 2, 2 },
                                    { 2.5, 1.5, 0.5 }, { 3.5, 1.5, 0.5 }, { 4, 1.5, 0.5 } };
    // Row k belongs to wave 6 + k, so the nine rows fill gains 6 to 14. The first row, sin(x)
    // times sin(x/2) twice, peaks at about 0.65, and that becomes the gain of wave 6.
    for (std::size_t k = 0; k < std::size(turns); ++k) {
        double peak = 0.0;
        for (int i = 0; i < waveLength; ++i) {
            double product = 1.0;
            for (double speed : turns[k]) product *= std::sin(2.0 * std::numbers::pi * speed * i / waveLength);
            peak = std::max(peak, std::abs(product));
        }
        gains[firstProduct + k] = static_cast<float>(peak);
    }
    return gains;
}

class Zazure_FX_Vuvera2 final : public EffectObject {
public:
    explicit Zazure_FX_Vuvera2(double newSampleRate) : gains(sharedGains()) { set_Samplerate(newSampleRate); }

    void set_Samplerate(double newSampleRate) override {
        sampleRate = newSampleRate;
        voices.set_Samplerate(sampleRate, 32.0);
        loops.set_Samplerate(sampleRate);
    }
    void Clear_Buffers() noexcept override {}  // what it holds is its sound
    void reinitialise() noexcept override {
        frame.restart();
        turns.restart(0);
        voices.reinitialise();
        loops.set_Samplerate(sampleRate);
        noiseSource.restart();
        noiseMix.restart();
        volumeSmoother.restart();
    }
    bool is_active() const noexcept override { return frame.isActive(); }

    void process(SliceAudio& audio, const SlotInputs& inputs) noexcept override {
        const int n = audio.n, wanted = inputs.choice(modulation, std::size(modes));
        // Both must be 0: when the control has just gone back to 0, the slot stays on until the
        // turn away from the last mode is over.
        const bool isOff = wanted == 0 && turns.current() == 0;
        const SlotFrame::State state = frame.begin(audio, inputs.pair(dryWet), inputs.on(on) && !isOff);
        if (state != SlotFrame::heard) {
            loops.append(audio.left, audio.right, n);  // so that the first loop is never old
            // While the slot is off, a new mode is taken at once, so switching on doesn't begin
            // with a turn from an older one.
            if (state == SlotFrame::off) turns.restart(wanted);
            noiseMix.restart();
            volumeSmoother.restart();
            return;
        }
        DryWetValues noiseGains;
        noiseMix.follow(inputs.pair(noise), n, noiseGains);
        const ParamPair level = volumeSmoother.follow(inputs.pair(volume), n);
        const Source source = modes[turns.current()].source;
        // Loops get their noise before they are captured, so it is repeated with them. Tones get
        // theirs in renderTone.
        if (source == Source::loop) addNoise(audio.left, audio.right, 0, n);
        // Has to come before the turn, which overwrites the slice with the effect's own sound.
        loops.append(audio.left, audio.right, n);
        // A stretch in the input mode is left as it is.
        turns.run(wanted, audio.left, audio.right, n, [&](int mode, int begin, int count) {
            if (modes[mode].source == Source::loop) return renderLoop(audio, inputs, mode, begin, count);
            if (modes[mode].source != Source::input) renderTone(audio, inputs, mode, begin, count);
        });
        for (int i = 0; i < n; ++i) {
            audio.left[i] *= level.at(i);
            audio.right[i] *= level.at(i);
        }
        frame.end(audio);
    }

private:
    // Calculated once, when the first effect is constructed, and shared by all later ones. The
    // many sines would be too much work for process.
    static const std::array<float, waveCount>& sharedGains() {
        static const std::array<float, waveCount> shared = waveGains();
        return shared;
    }

    // The pointers already stand at the stretch; begin only shifts the gains, which cover the
    // whole slice. Each side draws its own noise value, so the noise is not the same left and
    // right.
    void addNoise(float* left, float* right, int begin, int n) noexcept {
        if (noiseMix.isDry()) return;
        constexpr float loudest = 0.17f;
        for (int i = 0; i < n; ++i) {
            const float dry = noiseMix.dry.at(begin + i), wet = loudest * noiseMix.wet.at(begin + i);
            for (float* side : { left, right })
                side[i] = std::clamp(dry * side[i] + wet * noiseSource.next(), -1.0f, 1.0f);
        }
    }

    // One value for the whole stretch, from the pitch at sample `last`. The offset is snapped
    // before the root is added, so the scale is relative to the root. Root 69 and pitch 0.75 give
    // 72 semitones, if the scale keeps them, and so note 69 + 72 - 48 = 93, or 81 in a mode that
    // lies 12 lower.
    double frequencyHz(const SlotInputs& inputs, int mode, int last) const noexcept {
        const double semitones =
            snapToScale(96.0 * static_cast<double>(inputs.pair(pitch).at(last)), inputs.choice(scale, scaleChoices));
        return noteFrequencyHz(inputs.choice(root, 128) + semitones - 48.0 - modes[mode].lowerBySemitones);
    }

    void renderLoop(const SliceAudio& audio, const SlotInputs& inputs, int mode, int begin, int n) noexcept {
        const int* const triggers = audio.grid_trigger_record;
        const int bit = triggerBit(inputs.choice(rhythm, triggerChoices));
        int triggered = -1;
        if (triggers != nullptr && (triggers[66] & bit) != 0)
            for (int i = begin + n - 1; i >= begin; --i)
                if ((triggers[i] & bit) != 0) triggered = i - begin;
        const double apart = static_cast<double>(inputs.pair(spread).at(begin + n - 1));
        // The fourth power leaves most of the control's way to small amounts: 0.5 gives about
        // 0.016, and 1 gives 0.25.
        const float weight = clamp01(inputs.first(renewal));
        loops.process(audio.left + begin, audio.right + begin, n,
                      { .frequencyHz = frequencyHz(inputs, mode, begin + n - 1),
                        .leftRatio = spreadRatio(1.0 - apart),
                        .rightRatio = spreadRatio(apart),
                        .triggerSample = triggered,
                        .renewal = 0.25f * weight * weight * weight * weight,
                        .fadeStep = static_cast<float>(50.0 / sampleRate) });
    }

    void renderTone(const SliceAudio& audio, const SlotInputs& inputs, int mode, int begin, int n) noexcept {
        float *const left = audio.left + begin, *const right = audio.right + begin;
        const auto chosen = static_cast<std::size_t>(inputs.choice(wave, waveCount));
        // In wave samples per output sample: a wave of waveLength samples has to pass once per
        // period.
        const double increment = frequencyHz(inputs, mode, begin + n - 1) * waveLength / sampleRate;
        // The tone needs a buffer of its own, because left and right still hold the input by which
        // a ring modulation multiplies it.
        StereoCopy mix;
        voices.process(mix, left, right, n,
                       { .wave = chosen,
                         .increment = std::clamp(increment, 0.01, 1023.0),
                         .spread = inputs.pair(spread).at(begin + n - 1),
                         .isSynced = inputs.on(syncToInput),
                         .gain = gains[chosen] });
        // Added before the multiplication, so in a ring mode the noise follows the input's
        // loudness too.
        addNoise(mix.left, mix.right, begin, n);
        const bool isRing = modes[mode].source == Source::ring;
        for (int i = 0; i < n; ++i) {
            left[i] = mix.left[i] * (isRing ? left[i] : 0.5f);
            right[i] = mix.right[i] * (isRing ? right[i] : 0.5f);
        }
    }

    const std::array<float, waveCount>& gains;
    double sampleRate = 44100.0;
    WaveVoices voices;
    LoopCapture loops;
    Noise noiseSource;
    TurnFade turns;
    SlotFrame frame;
    DryWetMix noiseMix;
    StepSmoother volumeSmoother;
};

}  // namespace

std::unique_ptr<EffectObject> makeVuvera(double sampleRate) {
    return std::make_unique<Zazure_FX_Vuvera2>(sampleRate);
}

}  // namespace tovex

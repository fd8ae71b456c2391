// Turns the sound into a tone by repeating a short stretch of it, cut again on the rhythm.
#include "engine/effects/built_in_effects.h"
#include "engine/effects/loop_capture.h"
#include "engine/effects/mixing.h"
#include "engine/effects/scales.h"
#include "engine/effects/wave_voices.h"
#include "engine/shapes/value_operations.h"

#include <cmath>

namespace tovex {
namespace {

// Indices into the slot's parameters, so they must match the order in the type's row.
enum Parameter { note, pitch, fine, noise, spread, rhythm, scale, renewal, evenness, dryWet, on };

constexpr int scaleGrid = 256;  // a pitch in a scale moves on sixteenths

class Zazure_FX_Flux final : public EffectObject {
public:
    explicit Zazure_FX_Flux(double newSampleRate) { set_Samplerate(newSampleRate); }

    void set_Samplerate(double newSampleRate) override {
        sampleRate = newSampleRate;
        loops.set_Samplerate(sampleRate);
    }
    void Clear_Buffers() noexcept override {}  // what it holds is its sound
    void reinitialise() noexcept override {
        frame.restart();
        loops.set_Samplerate(sampleRate);
        // 0 means no pitch yet: the next slice that is heard computes one, even if a scale is
        // chosen and no sixteenth falls into it.
        frequencyHz = 0.0;
        entryLevel = 0.0f;
        noiseSource.restart();
        noiseMix.restart();
        evennessSmoother.restart();
    }
    bool is_active() const noexcept override { return frame.isActive(); }

    void process(SliceAudio& audio, const SlotInputs& inputs) noexcept override {
        const int n = audio.n;
        const SlotFrame::State state = frame.begin(audio, inputs.pair(dryWet), inputs.on(on));
        loops.append(audio.left, audio.right, n);  // also while it isn't heard, so that the first loop is never old
        if (state != SlotFrame::heard) return;

        const int* const triggers = audio.grid_trigger_record;
        // Entry 66 is asked first whether the slice has the chosen rhythm at all. The search then
        // runs backwards, so the earliest hit is the one that remains: with hits at 5 and 20 it
        // gives 5. Without a hit it stays -1.
        const int bit = triggerBit(inputs.choice(rhythm, triggerChoices));
        int triggered = -1;
        if (triggers != nullptr && (triggers[66] & bit) != 0)
            for (int i = n - 1; i >= 0; --i)
                if ((triggers[i] & bit) != 0) triggered = i;

        const int chosenScale = inputs.choice(scale, scaleChoices);
        const bool isOnGrid = triggers != nullptr && (triggers[66] & scaleGrid) != 0;
        // Without a scale the pitch follows in each slice. With one it holds its last value
        // between sixteenths, so a sweep climbs in steps.
        if (chosenScale == 0 || frequencyHz == 0.0 || isOnGrid) {
            const ParamPair height = inputs.pair(pitch);
            // A new cut takes the pitch at its own sample, otherwise the end of the slice counts.
            // The range is 96 semitones with its middle at 48: a pitch of 0.625 gives 60, which
            // before snapping is an octave above the note.
            const double semitones = 96.0 * static_cast<double>(height.at(triggered >= 0 ? triggered : n - 1));
            frequencyHz = noteFrequencyHz(quantize_01(inputs.pair(note).at(n - 1), 128) +
                                          snapToScale(semitones, chosenScale) - 48.0);
        }
        // Spread drives the sides apart and fine shifts both the same way. Spread 0.6 with fine at
        // 0.5 gives 0.4 on the left and 0.6 on the right; fine at 0.7 makes that 0.6 and 0.8.
        const double apart = static_cast<double>(inputs.pair(spread).at(n - 1)),
                     shift = static_cast<double>(inputs.first(fine)) - 0.5;
        // The fourth power leaves most of the control's travel for small amounts: 0.5 gives about
        // 0.016, and 1 gives 0.25. The fade step adds up to 1 in a fiftieth of a second, 882
        // samples at 44100 Hz.
        const float weight = clamp01(inputs.first(renewal));
        loops.process(audio.left, audio.right, n,
                      { .frequencyHz = frequencyHz,
                        .leftRatio = spreadRatio(clamp01(1.0 - apart + shift)),
                        .rightRatio = spreadRatio(clamp01(apart + shift)),
                        .triggerSample = triggered,
                        .renewal = 0.25f * weight * weight * weight * weight,
                        .fadeStep = static_cast<float>(50.0 / sampleRate),
                        .evenness = clamp01(evennessSmoother.follow(inputs.pair(evenness), n).at(n)) });
        DryWetValues noiseGains;
        // Followed even when there is no noise, and before addNoise(), which takes its gains from
        // it.
        noiseMix.follow(inputs.pair(noise), n, noiseGains);
        addNoise(audio);
        // Raises the first 64 samples after a reset, loop and noise together. The level is kept
        // across slices and stays at 1 until the next reset.
        for (int i = 0; i < n && entryLevel < 1.0f; ++i) {
            entryLevel = std::min(1.0f, entryLevel + 1.0f / 64.0f);
            audio.left[i] *= entryLevel;
            audio.right[i] *= entryLevel;
        }
        frame.end(audio);
    }

private:
    void addNoise(const SliceAudio& audio) noexcept {
        // Without noise the sound isn't touched, so it isn't clamped either. With it, each side
        // draws values of its own, and the noise is wide rather than in the middle.
        if (noiseMix.isDry()) return;
        for (int i = 0; i < audio.n; ++i)
            for (float* side : { audio.left, audio.right })
                side[i] =
                    std::clamp(noiseMix.dry.at(i) * side[i] + noiseMix.wet.at(i) * noiseSource.next(), -1.0f, 1.0f);
    }

    double sampleRate = 44100.0, frequencyHz = 0.0;
    LoopCapture loops{ LoopCapture::Start::anywhere };
    Noise noiseSource;
    float entryLevel = 0.0f;
    SlotFrame frame;
    DryWetMix noiseMix;
    StepSmoother evennessSmoother;
};

}  // namespace

std::unique_ptr<EffectObject> makeFlux(double sampleRate) {
    return std::make_unique<Zazure_FX_Flux>(sampleRate);
}

}  // namespace tovex

// Filter: a resonant one with three responses, the ladder with its ten, and a voice; and a distortion made of all-pass
// filters, before or after them.
#include "engine/dsp/filters.h"
#include "engine/effects/built_in_effects.h"
#include "engine/effects/effect_types.h"
#include "engine/effects/ladder_filter.h"
#include "engine/effects/mixing.h"
#include "engine/effects/module_runner.h"
#include "engine/modules/color_me.h"

#include <array>
#include <cmath>
#include <utility>

namespace tovex {
namespace {

// Indices into the slot's parameters, so they must match the order in the type's row. Index 5
// isn't read here.
enum Parameter {
    cutoff,
    resonance,
    type,
    transpose,
    pole3,
    allPassGain = 6,
    allPassSlew,
    allPassFirst,
    allPassMix,
    dryWet,
    on
};

// Types 0 to 2 are the resonant filter, 3 to 12 the ladder, 13 and 14 the voice. kindOf() relies
// on the three ranges following one another.
constexpr int typeCount = 15, firstLadder = 3, firstVowel = 13, allPassType = 65;
constexpr int fadeSamples = 64, pieceSamples = 16;

std::unique_ptr<kqv::piapi::PluginInterface> makeVowels(kqv::piapi::HostInterface& host) {
    return std::make_unique<kqv::pi::colorme::ColorMe>(host);
}

class Zazure_FX_Filter final : public EffectObject {
public:
    // The all-pass effect is made through the table of types, so its type must be there and have a
    // maker. The voice gets its sample rate from the call in the body.
    explicit Zazure_FX_Filter(double newSampleRate)
        : ladder(newSampleRate), vowels(makeVowels), allPass(findEffectType(allPassType)->makeEffect(newSampleRate)) {
        set_Samplerate(newSampleRate);
    }

    void set_Samplerate(double newSampleRate) override {
        sampleRate = newSampleRate;
        ladder.set_Samplerate(sampleRate);
        vowels.set_Samplerate(sampleRate);
        allPass->set_Samplerate(sampleRate);
        reinitialise();
    }
    void Clear_Buffers() noexcept override {}  // rings for a moment at most
    void reinitialise() noexcept override {
        frame.restart();
        resonant.clear_buffers();
        isResonantFresh = true;
        ladder.reinitialise();
        vowels.clear();
        allPass->reinitialise();
        for (StepSmoother* smoother : { &cutoffSmoother, &transposeSmoother }) smoother->restart();
        fade = 1.0f;
        allPassShare = 1.0f;
        isFresh = true;
    }
    bool is_active() const noexcept override { return frame.isActive(); }

    void process(SliceAudio& audio, const SlotInputs& inputs) noexcept override {
        // While it is dry it keeps running, so that a drawn Dry/Wet finds it in full swing.
        if (frame.begin(audio, inputs.pair(dryWet), inputs.on(on)) == SlotFrame::off) {
            // Resets once on the way out. After that isFresh stays true, and further silent slices
            // cost nothing.
            if (!isFresh) reinitialise();
            return;
        }
        const int n = audio.n;
        frame.fadeEntry(audio);  // a sound that entered abruptly would strike the resonance
        const Kind wanted = kindOf(inputs.choice(type, typeCount));
        // After a reset there is no old sound to fade from, so the filter and the place of the
        // distortion are taken over at once.
        if (isFresh) {
            kind = wanted;
            isAllPassFirst = inputs.on(allPassFirst);
        }
        const ParamPair height = transposeSmoother.follow(inputs.pair(transpose), n);
        const ParamPair place = cutoffSmoother.follow(inputs.pair(cutoff), n);
        corner = cornerOf(place, height, n);

        if (isAllPassFirst) distort(audio, inputs);
        // Fades between kinds, not between types: 0 to 1 stays within the resonant filter, 2 to 3
        // changes to the ladder. A change that comes during a fade waits until it is over, because
        // there is room for one leaving filter.
        if (fade >= 1.0f && wanted != kind) {
            leaving = kind;
            kind = wanted;
            start(kind);
            fade = 0.0f;
        }
        StereoCopy before;
        if (fade < 1.0f) {
            // The leaving filter works on a copy taken before the ramp below, so it still hears
            // the sound at full level.
            before.take(audio.left, audio.right, n);
            filter(leaving, before.left, before.right, n, inputs);
            // The new filter starts empty, so its input is raised along with its output. A local
            // counter is used because the mix further down needs fade as it was at the start of
            // the slice.
            float entry = fade;
            for (int i = 0; i < n && entry < 1.0f; ++i, entry += 1.0f / fadeSamples) {
                audio.left[i] *= entry;
                audio.right[i] *= entry;
            }
        }
        filter(kind, audio.left, audio.right, n, inputs);
        // Goes on in the next slice if this one is shorter than what is left of the 64 samples.
        for (int i = 0; i < n && fade < 1.0f; ++i) {
            audio.left[i] = before.left[i] + (audio.left[i] - before.left[i]) * fade;
            audio.right[i] = before.right[i] + (audio.right[i] - before.right[i]) * fade;
            fade = std::min(1.0f, fade + 1.0f / fadeSamples);
        }
        if (!isAllPassFirst) distort(audio, inputs);
        isFresh = false;
        // Tells the frame how many samples late the sound is; of the three kinds the ladder is the
        // one that reports a delay.
        frame.end(audio, kind == Kind::ladder ? ladder.lateSamples() : 0);
    }

private:
    enum class Kind { resonant, ladder, vowels };
    static Kind kindOf(int wantedType) noexcept {
        return wantedType < firstLadder ? Kind::resonant : wantedType < firstVowel ? Kind::ladder : Kind::vowels;
    }

    /// The cutoff after "TRANSP", which shrinks its range towards the bottom, or lifts it.
    ParamPair cornerOf(ParamPair place, ParamPair height, int n) noexcept {
        // One value is enough if both inputs rest. Otherwise n + 1 are written, because resonate()
        // also reads the value at the very end of the slice.
        const int perSample = place.per_sample | height.per_sample;
        for (int i = 0; i <= n * perSample; ++i) {
            // At 0.5 the cutoff passes unchanged. A transpose of 0.25 halves it, so 0.8 becomes
            // 0.4; 0.75 adds 0.5, so 0.2 becomes 0.7, and anything above 1 is cut off.
            const float t = height.at(i), scale = std::min(1.0f, 2.0f * t), lift = std::max(0.0f, 2.0f * (t - 0.5f));
            corners[static_cast<std::size_t>(i)] = clamp01(place.at(i) * scale + lift);
        }
        return { corners.data(), perSample };
    }

    // Empties a filter that is about to be heard again: it has stood still since its last fade,
    // and what it holds is old.
    void start(Kind next) noexcept {
        if (next == Kind::resonant) {
            resonant.clear_buffers();
            isResonantFresh = true;
        }
        if (next == Kind::ladder) ladder.reinitialise();
        if (next == Kind::vowels) vowels.clear();
    }

    void filter(Kind which, float* left, float* right, int n, const SlotInputs& inputs) noexcept {
        const int wantedType = inputs.choice(type, typeCount);
        // A filter that is fading out keeps the type it had.
        if (kindOf(wantedType) == which) types[static_cast<std::size_t>(which)] = wantedType;
        const int ownType = types[static_cast<std::size_t>(which)];
        switch (which) {
            case Kind::resonant:
                return resonate(ownType, left, right, n, inputs);
            case Kind::ladder:
                // Type 5 is the ladder's mode 2. The corner counts as linear, so it bypasses the
                // ladder's curve, and resonance reaches half of the ladder's range.
                return ladder.process(left, right, n,
                                      { .mode = ownType - firstLadder,
                                        .resonance = inputs.first(resonance) * 0.5f,
                                        .gainCompensation = 0.3f,
                                        .isLinear = true,
                                        .cutoff = corner,
                                        .envelopeGain = corner });
            case Kind::vowels:
                return sing(left, right, n, inputs);
        }
    }

    void resonate(int response, float* left, float* right, int n, const SlotInputs& inputs) noexcept {
        // The root makes the lower part of the control act faster: 0 gives 0.25, a quarter already
        // 11.125, and 1 gives 22.
        const double q =
            std::clamp(0.25 + 21.75 * std::sqrt(static_cast<double>(clamp01(inputs.first(resonance)))), 0.25, 22.0);
        // The three types differ in the first three factors alone: a 1 in the first, second or
        // third place.
        const kqv::dsp::AnalogueFilter responses[] = { { 1.0, 0.0, 0.0, 1.0, 1.0 / q, 1.0 },
                                                       { 0.0, 1.0, 0.0, 1.0, 1.0 / q, 1.0 },
                                                       { 0.0, 0.0, 1.0, 1.0, 1.0 / q, 1.0 } };
        // Works on a copy that is stored back after the loop. Leaving in between would lose the
        // filter's state.
        kqv::dsp::iir::StateVariable now = resonant;
        for (int begin = 0, count = 0; begin < n; begin += count) {
            // A moving corner is followed in pieces: 40 samples are done as 16, 16 and 8, each
            // tuned to the value at its end. A resting corner needs one piece.
            count = corner.per_sample != 0 ? std::min(pieceSamples, n - begin) : n;
            // Ten octaves from 20 Hz: a corner of 0.5 is 640 Hz, and 1 is 20480 Hz.
            const double hz = 20.0 * std::exp2(10.0 * static_cast<double>(corner.at(begin + count)));
            now.tune(responses[response], kqv::dsp::prewarp(hz, sampleRate));
            // Runs once after a reset, and gets the length of one cycle at the corner: 68 samples
            // for 640 Hz at 44100 Hz.
            if (isResonantFresh) now.enter(static_cast<int>(sampleRate / hz));
            now.begin(count, false);
            isResonantFresh = false;
            float* const sides[] = { left + begin, right + begin };
            kqv::dsp::runBothSides(sides, sides, count, [&now](kqv::dsp::Float4 x) { return now.process_sample(x); });
        }
        resonant = now;
    }

    /// The cutoff chooses the vowel.
    void sing(float* left, float* right, int n, const SlotInputs& inputs) noexcept {
        enum {
            formantResonance = 1,
            selectivity,
            formantTranspose,
            formantCount,
            vowelCount,
            firstVowelType,
            vowelParameters = 14
        };
        // All fourteen are set for each slice, those without a control here to 0. The voice takes
        // cutoff and transpose as they come, not the corner made of them.
        for (int i = 0; i < vowelParameters; ++i) {
            // Resonance never falls below 0.2, and selectivity is its square: a control at 0.5
            // gives 0.6 and 0.36.
            const float peak = inputs.first(resonance) * 0.8f + 0.2f;
            vowels.set(i, i == formantResonance   ? peak
                          : i == selectivity      ? peak * peak
                          : i == formantTranspose ? inputs.first(transpose)
                          : i == formantCount     ? (inputs.on(pole3) ? 1.0f : 0.0f)
                          : i == firstVowelType   ? inputs.first(cutoff)
                                                  : 0.0f);
        }
        StereoCopy input;
        input.take(left, right, n);
        const float* const in[] = { input.left, input.right };
        float* const out[] = { left, right };
        vowels.process(in, out, n);
    }

    /// Before or after the filter. To change its place it fades out, and in again.
    void distort(SliceAudio& audio, const SlotInputs& inputs) noexcept {
        const ParamPair mix = inputs.pair(allPassMix);
        const bool mustMove = isAllPassFirst != inputs.on(allPassFirst);
        // Nothing is heard of the all-pass, so it can change its place without a fade. It is
        // emptied once, on the first such slice.
        if (mix.restsAt(0.0f)) {
            if (mustMove) isAllPassFirst = !isAllPassFirst;
            if (!std::exchange(isAllPassClear, true)) allPass->reinitialise();
            return;
        }
        isAllPassClear = false;
        static constexpr float off = 0.0f, full = 1.0f;
        // These stand in the order of the all-pass type's own parameters, which is the order its
        // process() reads them in. The third is held at 0 and the last at 1.
        const ParamPair pairs[] = { inputs.pair(allPassGain), inputs.pair(allPassSlew), { &off }, mix, { &full } };
        StereoCopy plain;
        plain.take(audio.left, audio.right, audio.n);
        SliceAudio ofAllPass = audio;  // it keeps its own input there
        ofAllPass.isChecked = false;
        allPass->process(ofAllPass, SlotInputs(pairs, nullptr, std::size(pairs)));
        // While the place must change, the share falls to 0; otherwise it climbs back to 1. At 0
        // the sound before the distortion passes, so the change itself makes no step.
        for (int i = 0; i < audio.n && (mustMove || allPassShare < 1.0f); ++i) {
            allPassShare = moved(allPassShare, mustMove ? 0.0f : 1.0f, 1.0f / fadeSamples);
            audio.left[i] = plain.left[i] + (audio.left[i] - plain.left[i]) * allPassShare;
            audio.right[i] = plain.right[i] + (audio.right[i] - plain.right[i]) * allPassShare;
        }
        // Changes place once the share has reached 0, which can take several slices. If the switch
        // is turned back before that, the share simply rises again.
        if (mustMove && allPassShare == 0.0f) isAllPassFirst = !isAllPassFirst;
    }

    double sampleRate = 44100.0;
    kqv::dsp::iir::StateVariable resonant;
    LadderFilter ladder;
    ModuleRunner vowels;
    std::unique_ptr<EffectObject> allPass;

    Kind kind = Kind::resonant, leaving = Kind::resonant;
    std::array<int, 3> types{ 0, firstLadder, firstVowel };  // of each kind, as last chosen
    float fade = 1.0f, allPassShare = 1.0f;
    bool isAllPassFirst = false, isAllPassClear = false, isFresh = true, isResonantFresh = true;
    // Points into corners, and holds for the current slice.
    ParamPair corner;
    std::array<float, maxSliceSamples + 1> corners{};
    SlotFrame frame;
    StepSmoother cutoffSmoother, transposeSmoother;
};

}  // namespace

std::unique_ptr<EffectObject> makeFilter(double sampleRate) {
    return std::make_unique<Zazure_FX_Filter>(sampleRate);
}

}  // namespace tovex

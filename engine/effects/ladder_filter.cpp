/*
 * Wraps a ladder filter module for use inside other effects, and offers it as an effect of its
 * own. LadderFilter::process() decides between the filter and the last mode, which merely scales
 * the sound by an envelope, and crossfades when the choice changes. filter() sets the module's
 * controls for the slice, lowers the level, runs the module, restores level and sign, and limits
 * the result. A reset marks the state as fresh, so the next slice starts without a crossfade and
 * without comparing its cutoff to an old one.
 */
#include "engine/effects/ladder_filter.h"

#include "engine/effects/built_in_effects.h"
#include "engine/modules/moog_lpf.h"

#include <algorithm>
#include <cmath>

namespace tovex {
namespace {

// clang-format off
/// The filter's own cutoff control at every hundredth of ours.
constexpr float cutoffCurve[] = {
    0.0f, 0.0701589f, 0.138434f, 0.202332f, 0.259768f, 0.309388f, 0.350898f, 0.384929f, 0.412644f, 0.435329f,
    0.45407f, 0.469815f, 0.4832f, 0.494746f, 0.504865f, 0.513849f, 0.521919f, 0.529255f, 0.535998f, 0.542248f,
    0.548094f, 0.553612f, 0.558839f, 0.56386f, 0.56867f, 0.573333f, 0.577856f, 0.582274f, 0.58659f, 0.590839f,
    0.59503f, 0.599165f, 0.603264f, 0.607332f, 0.611383f, 0.615405f, 0.61943f, 0.623436f, 0.626455f, 0.628982f,
    0.631515f, 0.634051f, 0.636591f, 0.639129f, 0.641677f, 0.64423f, 0.646791f, 0.649366f, 0.651947f, 0.654536f,
    0.657147f, 0.65977f, 0.662417f, 0.66509f, 0.66778f, 0.67051f, 0.673267f, 0.676069f, 0.678916f, 0.681818f,
    0.684765f, 0.68779f, 0.690883f, 0.694059f, 0.697333f, 0.700707f, 0.704205f, 0.707834f, 0.711601f, 0.715544f,
    0.719658f, 0.72398f, 0.728511f, 0.733278f, 0.738299f, 0.743578f, 0.749128f, 0.754967f, 0.761102f, 0.767515f,
    0.774222f, 0.781207f, 0.788444f, 0.795948f, 0.803678f, 0.811619f, 0.819767f, 0.82807f, 0.836543f, 0.845129f,
    0.853842f, 0.86263f, 0.871517f, 0.880453f, 0.889449f, 0.898496f, 0.907561f, 0.916659f, 0.925751f, 0.934873f,
    0.94398f,
};
// clang-format on

float curved(float cutoff) noexcept {
    // Interpolates between neighbouring entries: 0.505 lies halfway between entries 50 and 51 and
    // gives about 0.6585. The index stops one short of the last, so that a cutoff of 1 still has
    // an entry above it; its share is then 1.
    constexpr int last = std::size(cutoffCurve) - 1;
    const float position = clamp01(cutoff) * static_cast<float>(last);
    const int index = std::min(static_cast<int>(position), last - 1);
    const float share = position - static_cast<float>(index);
    return cutoffCurve[index] + (cutoffCurve[index + 1] - cutoffCurve[index]) * share;
}

// The module's own parameter numbers, which differ in order from the controls of the effect below.
enum ModuleParameter { modeParameter, variantParameter, cutoffParameter, resonanceParameter, compensationParameter };

/// Full scale would saturate the ladder's stages.
constexpr float levelInside = 0.02f;

constexpr int fadeSamples = 64;

std::unique_ptr<kqv::piapi::PluginInterface> makeModule(kqv::piapi::HostInterface& host) {
    return std::make_unique<kqv::pi::moog1::MoogLpf>(host);
}

}  // namespace

LadderFilter::LadderFilter(double sampleRate) : module(makeModule) {
    set_Samplerate(sampleRate);
}

void LadderFilter::set_Samplerate(double sampleRate) {
    module.set_Samplerate(sampleRate);
    limiter.set_sample_freq(sampleRate);
    reinitialise();
}

// Leaves filterShare alone: because of isFresh, process() sets it straight to what the mode wants.
void LadderFilter::reinitialise() noexcept {
    module.clear();
    limiter.clear_buffers();
    gainSmoother.restart();
    entry.restart();
    isFresh = true;
}

void LadderFilter::process(float* left, float* right, int n, const Controls& controls) noexcept {
    float* const sound[] = { left, right };
    // filterShare is 1 for the filter alone and 0 for the envelope alone. In between both are
    // computed and mixed.
    const float target = controls.mode < modeCount - 1 ? 1.0f : 0.0f;
    if (isFresh) filterShare = target;
    // The usual case works in place and needs no copy. The envelope gain has no effect here.
    if (filterShare == 1.0f && target == 1.0f) return filter(sound, n, controls);

    StereoCopy filtered;
    // The filter gets a copy taken before the gain is applied, so while fading the two are
    // separate versions of the same input.
    if (filterShare > 0.0f || target > 0.0f) {
        filtered.take(left, right, n);
        float* const copy[] = { filtered.left, filtered.right };
        filter(copy, n, controls);
    }
    const ParamPair gain = gainSmoother.follow(controls.envelopeGain, n);
    const bool isAlone = filterShare == 0.0f && target == 0.0f;
    if (isAlone) module.clear();  // what rings in it will be old when it is heard again
    for (int i = 0; i < n; ++i) {
        left[i] *= gain.at(i);
        right[i] *= gain.at(i);
        if (isAlone) continue;
        // Moves by a 64th per sample and is kept across slices. If the mode changes back halfway,
        // it turns round from where it is.
        filterShare = moved(filterShare, target, 1.0f / fadeSamples);
        left[i] += (filtered.left[i] - left[i]) * filterShare;
        right[i] += (filtered.right[i] - right[i]) * filterShare;
    }
    isFresh = false;
}

void LadderFilter::filter(float* const* sound, int n, const Controls& controls) noexcept {
    const auto cutoffAt = [&](int i) {
        return controls.isLinear ? controls.cutoff.at(i) : curved(controls.cutoff.at(i));
    };
    // The filter follows the value at the slice's start, and glides there. A jump within the slice mustn't wait for the
    // next one.
    constexpr float jump = 0.4f;
    // Compared after the curve, that is in the module's own terms, unless the control is linear.
    const float first = cutoffAt(0), last = cutoffAt(n - 1);
    // If the last slice ended at 0.1 and this one steps to 0.9 in its middle, the first value
    // would still be 0.1 and the step would come a slice late. The difference of 0.8 exceeds the
    // limit, so 0.9 is set at once. A resting cutoff has the same value at both ends and needs no
    // such choice.
    const bool isJump = !isFresh && controls.cutoff.per_sample != 0 && std::abs(last - lastCutoff) > jump;
    lastCutoff = last;
    isFresh = false;

    // The last mode has no counterpart in the module. While the filter fades out for it, the
    // module keeps the mode it had.
    if (controls.mode < modeCount - 1) module.set(modeParameter, positionOfStep(controls.mode, modeCount - 1));
    module.set(variantParameter, controls.variant);
    module.set(cutoffParameter, isJump ? last : first);
    module.set(resonanceParameter, controls.resonance);
    module.set(compensationParameter, controls.gainCompensation);

    StereoCopy input;
    // The ramp after a reset acts on the input, with one level for both sides. The scaled sound
    // goes into a buffer of its own, and the module writes its output over the original.
    for (int i = 0; i < n; ++i) {
        const float level = levelInside * entry.next();
        input.left[i] = sound[0][i] * level;
        input.right[i] = sound[1][i] * level;
    }
    const float* const in[] = { input.left, input.right };
    module.process(in, sound, n);
    // Multiplies by -50, which undoes the 0.02 at the input and turns the wave upright again. The
    // limiter has to come after this, where the sound is back at its full level.
    for (int side : { 0, 1 })
        for (int i = 0; i < n; ++i) sound[side][i] *= -1.0f / levelInside;  // the ladder inverts the wave
    limiter.process_block(sound, n);
}

namespace {

// Indices into the slot's parameters, so they must match the order in the type's row. Those from 5
// to 9 aren't read here.
enum Control { mode, variant, cutoff, resonance, gainCompensation, envelopeGain = 10, dryWet, on, isLinear };

/// The filter alone in its slot.
class QV_MoogLpf final : public EffectObject {
public:
    explicit QV_MoogLpf(double sampleRate) : ladder(sampleRate) {}

    void set_Samplerate(double sampleRate) override { ladder.set_Samplerate(sampleRate); }
    void Clear_Buffers() noexcept override {}  // rings for a moment at most
    void reinitialise() noexcept override {
        frame.restart();
        ladder.reinitialise();
    }
    bool is_active() const noexcept override { return frame.isActive(); }
    void process(SliceAudio& audio, const SlotInputs& inputs) noexcept override {
        // When it isn't heard the ladder is emptied rather than kept running, so it comes back
        // with a fresh start and its entry ramp.
        if (frame.begin(audio, inputs.pair(dryWet), inputs.on(on)) != SlotFrame::heard) return ladder.reinitialise();
        ladder.process(audio.left, audio.right, audio.n,
                       { .mode = inputs.choice(mode, LadderFilter::modeCount),
                         .variant = inputs.first(variant),
                         .resonance = inputs.first(resonance),
                         .gainCompensation = inputs.first(gainCompensation),
                         .isLinear = inputs.on(isLinear),
                         .cutoff = inputs.pair(cutoff),
                         .envelopeGain = inputs.pair(envelopeGain) });
        // Passes on the ladder's delay, so the frame knows how late the filtered sound is.
        frame.end(audio, ladder.lateSamples());
    }

private:
    SlotFrame frame;
    LadderFilter ladder;
};

}  // namespace

std::unique_ptr<EffectObject> makeMoogLpf(double sampleRate) {
    return std::make_unique<QV_MoogLpf>(sampleRate);
}

}  // namespace tovex

// The compressor in its slot. "limiter On" replaces it by a plain gain.
#include "engine/dsp/glide.h"
#include "engine/effects/built_in_effects.h"
#include "engine/effects/module_effect.h"

#include <cmath>

namespace tovex {
namespace {

// Runs module 61 as an effect and can fade over to a plain gain on the same input. In each slice
// makeWet lets the module write its sound, unless the gain has taken over fully, and then blends
// the gain's sound over it. A new rate or a restart raises `isFresh`, which the next makeWet
// passes to both glides and then lowers.
constexpr int type = 61;
enum Control { gainControl = 5, gainOnly = 7 };

class QV_Cpx final : public ModuleEffect {
public:
    explicit QV_Cpx(double sampleRate)
        : ModuleEffect(*kqv::pi::findModule(type), findEffectType(type)->parameters, sampleRate) {
        setGlide(sampleRate);
    }

    void set_Samplerate(double sampleRate) override {
        ModuleEffect::set_Samplerate(sampleRate);
        setGlide(sampleRate);
    }
    void reinitialise() noexcept override {
        ModuleEffect::reinitialise();
        isFresh = true;
    }

private:
    void setGlide(double sampleRate) noexcept {
        gain = kqv::dsp::Glide(static_cast<int>(0.01 * sampleRate));
        // The new Glide does not know the old target. No position from 0 to 1 equals -1, so the
        // next slice calculates it again.
        gainPosition = -1.0f;
        isFresh = true;
    }

    void makeWet(const SliceAudio& audio, const SlotInputs& inputs) noexcept override {
        const int n = audio.n;
        isGainOnly.to(inputs.on(gainOnly));
        const kqv::dsp::Ramp share = isGainOnly.over(n, isFresh);
        const bool isFading = share.value < 1.0f;
        if (isFading || !isGainOnly.now())
            ModuleEffect::makeWet(audio, inputs);
        else
            listen(n);

        if (const float position = inputs.first(gainControl); position != gainPosition) {
            gainPosition = position;
            // Position 0 gives -36 dB, 0.5 gives 0 dB and 1 gives +36 dB, a factor of about 63.
            gain.to(std::pow(10.0f, (72.0f * position - 36.0f) / 20.0f));
        }
        // With the module alone the gain is unheard, so it gets the same flag as at a fresh start.
        const kqv::dsp::Ramp level = gain.over(n, isFresh || !(isFading || isGainOnly.now()));
        isFresh = false;
        if (!isFading && !isGainOnly.now()) return;
        for (int i = 0; i < n; ++i) {
            const float at = static_cast<float>(i + 1), moved = share.value + share.step * at;
            // `moved` belongs to the newer choice. At 0.25 on the way back to the module, the gain
            // still has 0.75.
            const float ofGain = isGainOnly.now() ? moved : 1.0f - moved, factor = level.value + level.step * at;
            audio.left[i] += (frame.input().left[i] * factor - audio.left[i]) * ofGain;
            audio.right[i] += (frame.input().right[i] * factor - audio.right[i]) * ofGain;
        }
    }

    kqv::dsp::Choice<bool> isGainOnly;
    kqv::dsp::Glide gain;
    float gainPosition = -1.0f;  // from which `gain` was calculated
    bool isFresh = true;
};

}  // namespace

std::unique_ptr<EffectObject> makeCompex(double sampleRate) {
    return std::make_unique<QV_Cpx>(sampleRate);
}

}  // namespace tovex

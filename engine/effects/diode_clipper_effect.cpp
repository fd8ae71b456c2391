// The diode clipper in its slot: its input is limited to full scale, and a level control follows.
#include "engine/effects/built_in_effects.h"
#include "engine/effects/module_effect.h"

#include <algorithm>

namespace tovex {
namespace {

// Clips the input, runs module 63 on it and scales the result by the level control. All of this
// happens in makeWet, in that order: the clamp must come before the base method reads the input,
// and the level after it has written the output.
constexpr int type = 63, levelControl = 4;

class QV_DiodeClipper final : public ModuleEffect {
public:
    explicit QV_DiodeClipper(double sampleRate)
        : ModuleEffect(*kqv::pi::findModule(type), findEffectType(type)->parameters, sampleRate) {}

    void reinitialise() noexcept override {
        ModuleEffect::reinitialise();
        smoother.restart();
    }

private:
    void makeWet(const SliceAudio& audio, const SlotInputs& inputs) noexcept override {
        // Clamped in place, so whatever reads frame.input() later gets the limited samples too. A
        // sample of 1.8 becomes 1.
        for (float* side : { frame.input().left, frame.input().right })
            for (int i = 0; i < audio.n; ++i) side[i] = std::clamp(side[i], -1.0f, 1.0f);
        ModuleEffect::makeWet(audio, inputs);
        const ParamPair level = smoother.follow(inputs.pair(levelControl), audio.n);
        for (int i = 0; i < audio.n; ++i) {
            audio.left[i] *= level.at(i);
            audio.right[i] *= level.at(i);
        }
    }

    StepSmoother smoother;
};

}  // namespace

std::unique_ptr<EffectObject> makeDiodeClipper(double sampleRate) {
    return std::make_unique<QV_DiodeClipper>(sampleRate);
}

}  // namespace tovex

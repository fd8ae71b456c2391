// Controls of an effect that is off aren't computed. When it sounds again, it must know of all that it has missed.
#include "engine/effects/effect_types.h"
#include "tests/chain/small_chain.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace tovex {
namespace {

using test::SmallChain;

int find(const EffectType& type, Role role) {
    return static_cast<int>(std::ranges::find(type.parameters, role, &EffectParameter::role) - type.parameters.begin());
}

/// An effect whose controls are moved by knobs, each through a curve. The knobs also lead to slots that are always on,
/// so they are computed even while the curves aren't.
class KnobbedEffect {
public:
    explicit KnobbedEffect(const EffectType& type) : small({ type.type, alwaysOn, alwaysOn, alwaysOn }) {
        const int count = static_cast<int>(type.parameters.size());
        const int others = static_cast<int>(small.chain.FX_CHAIN[1]->params.size());
        for (int i = 0; i < count; ++i) {
            SG &knob = small.add(i, 0), &curve = small.add(count + i, 0);
            for (SG* generator : { &knob, &curve })
                generator->settings.SG_GUI_POS_CURRENT_IN = type.parameters[static_cast<std::size_t>(i)].initial;
            small.feed(knob, curve.settings);
            small.feed(knob, { 0, -1, 1 + i / others, i % others });
            small.feed(curve, { 0, -1, 0, i });
        }
        small.chain.REFRESH_COUNT = -1;
        small.chain.Rebuild_FX_and_send_to_GUI(false);
    }

    void set(int control, float value) { small.chain.FX_SG_KNOB_SetValue({ 0, control, 0, 0 }, value, 0, false); }
    std::vector<float> play(int slices) {
        std::vector<float> heard;
        for (int last = time + 64 * slices; time < last;) {
            for (int i = 0; i < 64; ++i, ++time) {
                small.left[i] = 0.3f * std::sin(0.0288f * static_cast<float>(time % 48000));
                small.right[i] = 0.3f * std::sin(0.0432f * static_cast<float>(time % 48000));
            }
            small.playWhatIsThere();
            for (const float* side : { small.left, small.right }) heard.insert(heard.end(), side, side + 64);
        }
        return heard;
    }
    void beginAnew() { small.chain.FX_CHAIN[0]->effect->reinitialise(); }

    bool isActive() const { return small.chain.FX_CHAIN[0]->get_is_active(); }

private:
    static constexpr int alwaysOn = 14;  // a type without a sound
    SmallChain small;
    int time = 0;
};

float largestDifference(const std::vector<float>& a, const std::vector<float>& b) {
    float largest = 0.0f;
    for (std::size_t i = 0; i < a.size(); ++i) largest = std::max(largest, std::abs(a[i] - b[i]));
    return largest;
}

TEST(WokenEffect, SoundsAsIfItsControlsHadAlwaysBeenThere) {
    // An oscillator, a loop or a tail goes on from where it is, so these can only be compared from a new start.
    constexpr int goOn[] = { 7, 8, 10, 11, 15, 72, 73, 75, 79, 80, 81, 85, 86, 88 };
    constexpr int freezes[] = { 89, 90 };  // even that doesn't end what they hold
    for (const EffectType& type : effectTypes()) {
        if (!type.hasEffect() || std::ranges::count(freezes, type.type) > 0) continue;
        const bool goesOn = std::ranges::count(goOn, type.type) > 0;
        KnobbedEffect moved(type), same(type);
        for (int control = 0; control < static_cast<int>(type.parameters.size()); ++control) {
            const EffectParameter& parameter = type.parameters[static_cast<std::size_t>(control)];
            if (parameter.role == Role::on || parameter.role == Role::dryWet) continue;
            const float end = parameter.initial < 0.5f ? 0.9f : 0.1f;
            same.set(control, end);
            for (KnobbedEffect* effect : { &moved, &same }) {
                effect->play(10);
                effect->set(find(type, Role::on), 0.0f);
                effect->play(20);
                effect->set(control, end);
                effect->play(10);
                effect->set(find(type, Role::on), 1.0f);
                effect->play(goesOn ? 20 : 300);
            }
            if (!goesOn) {
                EXPECT_LT(largestDifference(moved.play(10), same.play(10)), 0.01f)
                    << type.name << ", " << parameter.name;
            }
            for (KnobbedEffect* effect : { &moved, &same }) effect->beginAnew();
            EXPECT_LT(largestDifference(moved.play(30), same.play(30)), 1e-5f) << type.name << ", " << parameter.name;
            for (KnobbedEffect* effect : { &moved, &same }) effect->set(control, parameter.initial);
        }
    }
}

TEST(WokenEffect, HearsEveryControlThatWakesIt) {
    struct Case {
        int type, control;
        float on;
    };
    for (const Case& c : { Case{ 8, 8, 0.0f }, Case{ 15, 0, 1.0f } }) {  // an offset, and another mode than none
        const EffectType& type = *findEffectType(c.type);
        KnobbedEffect effect(type);
        effect.set(find(type, Role::on), c.on);
        effect.play(600);  // by then nothing is computed that isn't needed
        EXPECT_FALSE(effect.isActive()) << type.name;
        effect.set(c.control, 1.0f);
        effect.play(2);
        EXPECT_TRUE(effect.isActive()) << type.name;
    }
}

}  // namespace
}  // namespace tovex

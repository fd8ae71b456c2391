// Every control may be drawn as a shape that leaps, in time with the song.
#include "tests/support/module_player.h"
#include "tests/support/tone.h"

#include <gtest/gtest.h>

namespace kqv::pi {
namespace {

using namespace tovex::test;

struct Setting {
    int type;
    std::vector<std::pair<int, double>> values;  // in their own units
    std::vector<int> except = {};
    std::size_t slicesBetweenMoves = 17;
};

const std::vector<Setting> settings = {
    { 60, { { 0, 0.5 }, { 5, 4.0 } } },
    { 60, { { 2, 4.0 } }, {}, 60 },  // high peaks take 50 ms to rise and fall
    { 61, { { 0, 0.25 }, { 2, -4.0 } } },
    { 62, { { 2, 0.01 }, { 3, 0.5 } } },
    { 63, { { 0, 4.0 } } },
    { 64, { { 1, 4.0 } } },
    { 65, {} },
    { 66, { { 7, 2.0 } } },
    { 67, {} },
    { 68, {} },
    { 69, { { 0, 4.0 } } },
    { 70, {} },
    { 71, { { 3, 0.6 }, { 6, 3.0 } } },
    { 71, { { 0, 3.0 }, { 1, 0.0 }, { 3, 0.6 }, { 10, 1.0 } }, {}, 90 },  // its fast line takes 90 ms to fill
    { 72, {} },
    { 73, {} },
    { 74, {} },
    { 75, {} },
    { 76, { { 2, 2000.0 } } },
    { 77, { { 0, 0.001 }, { 3, 1.0 } } },
    { 78, { { 0, 0.001 }, { 3, 1.0 } } },
    { 79, { { 2, 0.5 }, { 8, 1000.0 }, { 9, 1.0 } } },
    { 80, { { 2, 0.5 } } },
    { 81, {} },
    { 82, {} },
    { 83, {} },
    { 84, { { 2, 0.0 }, { 4, 2.0 } }, { 2 } },  // a coarse feedback oscillates by itself once something sets it off
    { 85, {} },
    { 86, {} },
    { 87, {} },
    { 88, {} },
    { 89, { { 0, 1.0 } } },
    { 90, { { 0, 1.0 } } },
};

/// A bend in the wave gives a click away sooner than a step does.
float sharpestBend(std::span<const float> sound) {
    float sharpest = 0.0f;
    for (std::size_t i = 2; i < sound.size(); ++i)
        sharpest = std::max(sharpest, std::abs(sound[i] - 2.0f * sound[i - 1] + sound[i - 2]));
    return sharpest;
}

// Nothing may be sharper than the sound itself with the control at either end, except for what a fade of 64 samples
// adds. Taken in one sample, most of these controls reach a third of the level.
TEST(Modules, MoveEveryControlWithoutAClick) {
    for (const Setting& setting : settings) {
        const std::size_t hold = setting.slicesBetweenMoves, count = 9 * hold;
        const auto tone = sine(110.0, 48000.0, static_cast<int>(64 * count), 0.5);
        const int controls = findModule(setting.type)->describe()->get_nbr_param();
        for (int control = 0; control < controls; ++control) {
            if (std::ranges::find(setting.except, control) != setting.except.end()) continue;
            const auto play = [&](float from, float to) {
                ModulePlayer player(setting.type, 48000.0);
                std::vector<float> sound;
                for (std::size_t slice = 0; slice < count; ++slice) {
                    for (const auto& [index, value] : setting.values)  // once there is sound that a freeze can hold
                        if (slice == 10 && index != control) player.setNatural(index, value);
                    if (slice % hold == 0) player.set(control, slice / hold % 2 == 0 ? from : to);
                    const auto played = player.play(std::span(tone).subspan(64 * slice, 64));
                    sound.insert(sound.end(), played.begin(), played.end());
                }
                sound.erase(sound.begin(), sound.begin() + 64 * 30);
                return sound;
            };
            const auto moving = play(0.0f, 1.0f);
            const float own = std::max(sharpestBend(play(0.0f, 0.0f)), sharpestBend(play(1.0f, 1.0f)));
            const auto [lowest, highest] = std::ranges::minmax(moving);
            EXPECT_LT(sharpestBend(moving), 1.1f * own + 0.04f * (highest - lowest)) << setting.type << ", " << control;
        }
    }
}

}  // namespace
}  // namespace kqv::pi

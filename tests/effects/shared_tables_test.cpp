#include "engine/dsp/shaper_bag.h"
#include "engine/effects/wave_voices.h"
#include "engine/shapes/bezier.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <vector>

namespace tovex {
namespace {

using kqv::pi::cdsp::ShaperBag;

/// Reads every table that all instances share.
struct Reader {
    Reader() { voices.set_Samplerate(44100.0, 15.0); }

    float read() {
        const float silence[64] = {};
        StereoCopy mix;
        voices.reinitialise();
        voices.process(mix, silence, silence, 64, { .wave = 3, .increment = 1.0, .spread = 0.5f });
        float sum = mix.left[32] + shapers[ShaperBag::tanh](0.5f);
        for (float x : { 0.2f, 0.8f }) sum += curves.get_Y_01_from_X_01_DATA(x, { 0.0f, 0.0f, 0.9f, 0.1f, 1.0f, 1.0f });
        return sum;
    }

    fast_Bezier curves;
    const ShaperBag& shapers = ShaperBag::use();
    WaveVoices voices;
};

/// exit() destroys static objects, and some hosts call it while their audio thread still plays.
TEST(SharedTables, CanBeReadUntilTheProcessIsGone) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");  // a new process, which has no tables yet
    static Reader* reader = nullptr;
    static float sound = 0.0f;
    const auto playAndExit = [] {
        std::atexit([] {  // what is made later is destroyed earlier, and the next objects take its memory
            const std::vector<std::vector<float>> others(1000, std::vector<float>(1000, 9.0f));
            std::_Exit(reader->read() == sound ? 0 : 1);
        });
        reader = new Reader;
        sound = reader->read();
        std::exit(2);
    };
    EXPECT_EXIT(playAndExit(), testing::ExitedWithCode(0), "");
}

}  // namespace
}  // namespace tovex

#include "tests/effects/sound.h"

namespace tovex {
namespace {

using namespace test;

constexpr int bitReducerType = 8;
constexpr double sampleRates[] = { 44100.0, 48000.0, 96000.0, 192000.0 };

/// Passes everything, until a test asks for less.
class BitReducer : public EffectPlayer {
public:
    explicit BitReducer(double sampleRate) : EffectPlayer(bitReducerType, sampleRate) {
        for (const char* control : { "Bit", "Sample", "Level", "Dry/Wet" }) set(control, 1.0f);
    }
    /// Both sides once the effect has faded in.
    Stereo settled(float left, float right) {
        const std::size_t length = 1280;
        return play(Stereo(std::vector<float>(length, left), std::vector<float>(length, right)));
    }
};

// Worked out from the formulas in double precision.
TEST(BitReducer, BendsTheSoundByItsFormulas) {
    constexpr struct {
        float at03, atMinus07;
    } formulas[] = {
        { 0.300000f, -0.700000f },  { 0.570634f, -1.000000f }, { 1.000000f, -1.000000f }, { 0.755577f, 0.000730f },
        { 0.540048f, 0.999954f },   { 0.564462f, -0.968329f }, { 0.859466f, 0.963529f },  { 0.902537f, -0.925340f },
        { -0.732778f, -1.000000f }, { -0.232294f, 1.000000f }, { 0.975221f, 0.975221f },  { 0.550334f, 0.715197f },
        { 0.520744f, -0.742410f },  { 0.200000f, -0.600000f }, { 0.250000f, -0.246548f }, { 0.229803f, -0.545940f },
        { -0.820000f, -0.020000f },
    };
    for (double rate : sampleRates)
        for (std::size_t i = 0; i < std::size(formulas); ++i) {
            BitReducer reducer(rate);
            reducer.set("WS", static_cast<float>(i) / 16.0f);
            const Stereo sound = reducer.settled(0.3f, -0.7f);
            EXPECT_NEAR(sound.left.back(), formulas[i].at03, 2e-5f) << i;
            EXPECT_NEAR(sound.right.back(), formulas[i].atMinus07, 2e-5f) << i;
        }
}

// Wherever Dry/Wet stands. The formula turns silence into full level, so that what a switch lets through would show.
TEST(BitReducer, PlaysTheOffsetAloneAsLoudAsItsInput) {
    for (float mix : { 0.0f, 0.25f, 0.5f, 0.75f, 1.0f }) {
        BitReducer reducer(48000.0);
        for (const char* control : { "ON Bit", "ON SR" }) reducer.set(control, 0.0f);
        reducer.set("Dry/Wet", mix);
        reducer.set("WS", 0.5f);
        reducer.set("ON DC", 1.0f);
        for (float formulaIsOn : { 0.0f, 1.0f, 0.0f }) {
            reducer.set("ON MATH", formulaIsOn);
            const Stereo sound = reducer.settled(0.01f, 0.01f);
            if (formulaIsOn == 0.0f) {
                EXPECT_NEAR(sound.left.back(), 0.01f, 1e-6f) << mix;
            }
            if (mix == 0.0f) {
                EXPECT_NEAR(std::ranges::max(sound.left), 0.01f, 1e-6f) << "a switch is heard";
            }
        }
    }
}

TEST(BitReducer, ReturnsWithTheFormulaThatWasChosenMeanwhile) {
    BitReducer reducer(48000.0);
    for (const char* control : { "ON Bit", "ON SR" }) reducer.set(control, 0.0f);
    reducer.set("ON DC", 1.0f);
    reducer.set("WS", 0.5f);  // turns silence into full level
    reducer.settled(0.01f, 0.01f);
    reducer.set("ON MATH", 0.0f);
    reducer.settled(0.01f, 0.01f);
    reducer.set("WS", 0.0f);
    reducer.set("ON MATH", 1.0f);
    EXPECT_NEAR(std::ranges::max(reducer.settled(0.01f, 0.01f).left), 0.01f, 1e-6f);
}

// In the middle the "Bit" control leaves 8.1 bits. Every output value but 0 lies halfway between two whole steps, and
// below the input.
TEST(BitReducer, LeavesEvenStepsAndSilence) {
    const float step = 2.0f / std::exp2(8.1f);
    BitReducer reducer(48000.0);
    reducer.set("Bit", 0.5f);
    for (float level : { 0.2f, 0.5f, 0.9f, 1e-4f }) {
        const Stereo sound = reducer.settled(level, -level);
        const float steps = sound.left.back() / step;
        EXPECT_NEAR(steps - std::floor(steps), 0.5f, 0.01f) << level;
        EXPECT_NEAR(sound.left.back(), level - step, 0.55f * step) << level;
        EXPECT_EQ(sound.right.back(), -sound.left.back());
    }
    EXPECT_EQ(reducer.settled(1e-7f, 0.0f).left.back(), 0.0f) << "the end of a tail doesn't play at half a step";
}

// The same hold runs through a slice of the left side, then through that of the right one. So blocks that don't consist
// of whole slices sound a little different.
TEST(BitReducer, HoldsItsSamplesInTime) {
    for (double rate : sampleRates)
        for (float position : { 0.0f, 0.3f, 0.5f, 0.8f }) {
            BitReducer reducer(rate);
            reducer.set("Sample", position);
            std::vector<float> sound, played;  // in the order in which the hold gets it
            for (int slice = 0; slice < 300; ++slice) {
                std::vector<float> left(maxSliceSamples), right(maxSliceSamples);
                for (std::vector<float>* side : { &left, &right })
                    for (float& x : *side) {
                        x = static_cast<float>(sound.size() + 1) * 2e-5f;
                        sound.push_back(x);
                    }
                const Stereo output = reducer.play(Stereo(left, right));
                played.insert(played.end(), output.left.begin(), output.left.end());
                played.insert(played.end(), output.right.begin(), output.right.end());
            }
            const double hz = std::pow(static_cast<double>(position), 3.0) * 16314.0 + 70.0;
            const auto period = static_cast<std::size_t>(rate / hz) + 2;
            std::size_t last = 0;
            for (std::size_t i = 1000; i < sound.size(); ++i) {  // by then the effect has faded in
                if (played[i] == played[i - 1]) continue;
                ASSERT_TRUE(last == 0 || i - last == period) << i - last << " for " << period << " at " << rate;
                ASSERT_EQ(played[i], sound[i]);
                last = i;
            }
            EXPECT_GT(last, 0u);
        }
}

}  // namespace
}  // namespace tovex

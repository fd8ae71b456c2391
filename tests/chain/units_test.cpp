/*
 * Checks the texts that make a parameter's value readable, in a long and a short form. A unit
 * number chooses the wording: those from 0 up to ownUnitCount have their own, while the ones tried
 * from 10000 on lead to the effect module and its parameters. label() wraps UNIT_get_LABEL, so
 * that results can be compared with expected texts. Further checks cover memory use with extreme
 * input and the table of functions for the host, which must agree with label().
 */
#include "engine/chain/units.h"

#include "tests/support/allocations.h"

#include <gtest/gtest.h>

#include <limits>

namespace tovex {
namespace {

constexpr float nan = std::numeric_limits<float>::quiet_NaN();
constexpr float infinite = std::numeric_limits<float>::infinity();

std::string label(int unit, float x, bool shortForm = false) {
    juce::String text;
    UNIT_get_LABEL(shortForm, text, unit, x);
    return text.toStdString();
}

TEST(UnitText, ReadsAsTheMusicianKnowsIt) {
    struct Case {
        int unit;
        float x;
        // Without a short form, both forms must read alike. An empty string is different from
        // nullptr: unit 51 has no long text, but a short one.
        const char *longForm, *shortForm = nullptr;
    };
    // Close values pin down where a text changes: unit 11 turns from Off to On between 0.49 and
    // 0.5. Unit 14 follows 20 * log10(x), so 0.5 gives -6.02, shown as -6.0 dB, and values above 1
    // become positive. Unit 3 spreads the notes 0 to 127 over 0 to 1, so 60 / 127 is C3.
    constexpr Case cases[] = {
        // times
        { 0, 0.0f, "0 ms" },
        { 0, 1.0f, "8.00 s" },
        { 4, 0.5f, "500 ms" },
        { 4, 0.14953488f, "4.000 ms" },
        { 123, 1.0f, "32.00 s" },
        { 79, 0.03125f, "500.0 ms" },
        { 79, 0.0625f, "1.0 s" },
        { 64, 0.5f, "1000 ms" },
        { 64, 0.12345f, "246.9 ms" },
        { 16, 0.0f, "1.0ms" },
        { 20, 0.0f, "0.50ms" },  // the flanger's delay
        { 20, 1.0f, "2.50ms" },
        { 113, 1.0f, "100.00 ms" },
        // shares
        { 7, 0.5f, "50.0 %" },
        { 7, 1.2f, "120.0 %" },
        { 8, 0.0f, "-100.0 %" },
        { 9, 1.0f, "50.0 %" },
        { 10, 0.5002f, "Center" },
        { 10, 0.25f, "L50.0" },
        { 10, 1.0f, "R100.0" },
        { 12, 0.5f, "=" },
        { 12, 0.25f, "100.0-50.0" },
        { 12, 1.0f, "0.0-100.0" },
        { 41, 0.25f, "75.0-25.0" },
        { 42, 0.25f, "50.0-50.0" },
        { 42, 0.81f, "10.0-90.0" },
        { 42, 0.5f, "=" },
        // levels
        { 14, 0.5f, "-6.0 dB" },
        { 14, 2.0f, "6.0 dB" },
        { 14, 0.00001f, "-inf." },
        { 69, 0.5f, "-12.0 dB" },
        { 66, 0.25f, "-20.0 dB" },
        { 66, 0.75f, "7.5 dB" },
        { 80, 0.0f, "-96.00 dB" },
        { 80, 1.0f, "0.00 dB" },
        { 99, 0.5f, "1.500 dB" },
        { 119, 1.0f, "-36.0 dB" },
        { 102, 1.0f, "35dB" },
        // frequencies, pitches, angles
        { 19, 0.5f, "640.0Hz" },
        { 19, 7.0f, "20480.0Hz" },
        { 21, 0.0f, "50.0Hz" },  // the phaser's lowest corner
        { 59, 0.25f, "59.0Hz" },
        { 116, 1.0f, "400.0 Hz" },
        { 13, 0.5f, "0.00" },
        { 120, 0.0f, "-2.00 semi" },
        { 114, 0.25f, "90.0°" },
        { 3, 0.0f, "C-2" },
        { 3, 60.0f / 127.0f, "C3" },
        { 3, 1.0f, "G8" },
        // whole numbers; single precision decides the step in the middle
        { 43, 0.0f, "Off" },
        { 43, 0.5f, "x50.5" },
        { 44, 0.5f, "x5.5" },
        { 70, 0.5f, "50" },
        { 88, 0.5f, "0 ms" },
        { 17, 0.03f, "Off", "Off" },
        { 17, 0.04f, "WS 1", "1" },
        { 17, 1.0f, "WS 16", "16" },
        { 51, 0.0f, "", "Off" },
        { 51, 1.0f, "", "16" },
        { 91, 1.0f, "", "128" },
        { 61, 0.0f, "1" },
        { 86, 0.0f, "P.B." },
        { 86, 1.0f, "127" },
        { 89, 1.0f, "64 sample" },
        { 100, 1.0f, "#1023" },
        { 106, 0.0f, "Sin 1" },
        { 112, 1.0f, "Voc 39" },
        { 63, 1.0f, "10" },
        { 117, 0.0f, "2" },
        { 71, 0.0f, "3" },
        // options
        { 11, 0.49f, "Off" },
        { 11, 0.5f, "On" },
        { 22, 0.5f, "3 Formants" },
        { 52, 0.5f, "ON" },
        { 1, 7.0f / 24.0f, "1 Bar" },
        { 2, 0.5f, "4th" },
        { 6, 5.0f / 47.0f, "Mult" },
        { 6, 1.0f, "Futur30" },
        { 53, 0.0f, "", "OFF" },
        { 53, 4.0f / 6.0f, "TOVEX", "F12" },
        { 121, 0.6f, "TOVEX", "TVX" },
        { 56, 0.5f, "Hamarik\nFreqshifter / NA" },
        { 57, 12.0f / 13.0f, "Grid X" },
        { 54, 1.0f, "OSC-/OSC" },
        { 23, 0.05f, "i" },
        { 23, 0.06f, "é" },
        { 24, 1.0f, "Set 3" },
        { 76, 1.0f, "VW2", "V2" },
        { 77, 0.0f, "FLUX", "F" },
        { 83, 1.0f, "FREEZE 2" },
        { 84, 0.0f, "SIN 1" },
        { 93, 0.5f, "NO SHIFT" },
        { 101, 1.0f / 3.0f, "4.5dB" },
        { 124, 0.24f, "OFF" },
        { 124, 0.5f, "VAR 1" },
        // no text
        { 30, 0.5f, "" },
        { 127, 0.5f, "" },
        { -5, 0.5f, "" },
    };
    for (const Case& c : cases) {
        EXPECT_EQ(label(c.unit, c.x), c.longForm) << "unit " << c.unit << " at " << c.x;
        EXPECT_EQ(label(c.unit, c.x, true), c.shortForm ? c.shortForm : c.longForm)
            << "unit " << c.unit << " at " << c.x;
    }
}

// The number holds both the effect and its parameter: 10000 to 10013 are the fourteen parameters
// of one effect, and 10500 belongs to another. Input out of range still gets an answer: the last
// choice of a list, the text for 0 if the value is NaN, or no text for a parameter that doesn't
// exist.
TEST(UnitText, ComesFromTheModuleForItsParameters) {
    EXPECT_EQ(label(10000, 0.5f), " 50.0 %");          // vowel morphing
    EXPECT_EQ(label(10001, 1.0f), "40.0 dB");          // a gain loses its plus sign
    EXPECT_EQ(label(10007, 500000.0f), "Set 3 ");      // beyond the end of a choice list
    EXPECT_EQ(label(10500, nan), label(10500, 0.0f));  // all-pass distortion
    EXPECT_EQ(label(10014, 0.5f), "");                 // the module has only fourteen parameters
    // The last check on this buffer covers the successful call too: a result of 3 comes with a
    // name, but leaves text as it was.
    char name[512] = "", text[512] = "untouched";
    EXPECT_EQ(UNIT_get_QV_String_from_Norm(65, 0, 0.5f, name, text), 3);
    EXPECT_STREQ(name, "Gain");
    for (int type : { 59, 91 }) EXPECT_EQ(UNIT_get_QV_String_from_Norm(type, 0, 0.5f, nullptr, text), -1);
    EXPECT_STREQ(text, "untouched");
}

TEST(UnitText, AnswersAnythingWithoutTakingMemory) {
    juce::String text;
    // Room is taken before the counting begins, or the growth of the String itself would be
    // counted.
    text.preallocateBytes(1 << 20);
    const std::int64_t allocations = allocationsIn([&] {
        // 3e38 is finite, but doubling it overflows a float, so a unit's own arithmetic can meet
        // infinity even then.
        for (int unit = -3; unit < ownUnitCount + 3; ++unit)
            for (float x : { -infinite, -3e38f, -1.0f, 0.0f, 0.3f, 1.0f, 3e38f, infinite, nan })
                for (bool shortForm : { false, true }) UNIT_get_LABEL(shortForm, text, unit, x);
        for (int unit = 10000; unit < 11000; ++unit) UNIT_get_LABEL(false, text, unit, 0.77f);
        for (int unit : { std::numeric_limits<int>::min(), std::numeric_limits<int>::max(), 9999, 13100, 13199 })
            UNIT_get_LABEL(false, text, unit, nan);
    });
    EXPECT_EQ(allocations, 0);
    // This looks at the last text written. The terminating null ends the check long before the
    // limit.
    EXPECT_TRUE(juce::CharPointer_UTF8::isValidString(text.toRawUTF8(), std::numeric_limits<int>::max()));
}

TEST(UnitText, GivesTheHostOneFunctionForEachUnit) {
    for (int unit = 0; unit < ownUnitCount; ++unit) {
        const auto& toText = valueToKELO_UNIT[static_cast<std::size_t>(unit)];
        // Values beyond the host's range are held at its ends, so 250 reads like 1 and -5 like 0.
        // The second argument, a length, mustn't cut the text: with 3, unit 123 still reads 32.00
        // s.
        EXPECT_EQ(toText(250.0f, 3).toStdString(), label(unit, 1.0f)) << unit;
        EXPECT_EQ(toText(-5.0f, 0).toStdString(), label(unit, 0.0f)) << unit;
    }
}

}  // namespace
}  // namespace tovex

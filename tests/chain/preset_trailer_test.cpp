/*
 * Checks how the name and tag behind the :END of a preset are found, both in a text and in a file,
 * and how they are written back. Both ways must agree.
 */
#include "engine/chain/preset_file.h"
#include "engine/dsp/toolbox/files.h"

#include <gtest/gtest.h>

namespace tovex {
namespace {

TEST(PresetTrailer, ReadsNameAndTagAndWritesThemBack) {
    // Only a last bracket with a letter and two digits is a tag here; "(live)" stays in the name.
    // Writing drops the space before the tag and the line end, and turns a colon into a dash:
    // "12:30" becomes "12-30".
    struct Case {
        const char *trailer, *name, *tag, *written;
    };
    constexpr Case cases[] = {
        { "Haze(A10)", "Haze", "A10", "Haze(A10)" },
        { "My Sound (B10)\r\n", "My Sound", "B10", "My Sound(B10)" },
        { "Stage/Haze (live)(C01)", "Stage/Haze (live)", "C01", "Stage/Haze (live)(C01)" },
        { "Haze (live)(live)(A00)", "Haze (live)(live)", "A00", "Haze (live)(live)(A00)" },
        { "Haze (live)", "Haze (live)", "", "Haze (live)" },
        { "12:30(A00)", "12:30", "A00", "12-30(A00)" },
        { ":END(A00)", ":END", "A00", "-END(A00)" },
        { "", "", "", "" },
        { "(A01)", "", "A01", "(A01)" },
    };
    const auto file = juce::File::createTempFile(".txt");
    for (const int sound : { 8, 20000 }) {  // a long file is only read at its end
        const std::string head = "ZARN Tovex_PRESET:" + std::string(static_cast<std::size_t>(sound), 'A') + ":END";
        for (const Case& c : cases) {
            ASSERT_TRUE(replaceFile(file, juce::String(head + c.trailer)));
            const auto found = PresetTrailer::find(head + c.trailer), read = PresetTrailer::readFrom(file);
            ASSERT_TRUE(found && read) << c.trailer;
            for (const PresetTrailer& trailer : { *found, *read }) {
                EXPECT_EQ(trailer.name, c.name) << c.trailer;
                EXPECT_EQ(trailer.marks ? trailer.marks->tag() : juce::String(), c.tag) << c.trailer;
                // Counted from the start of the whole text, even if only the end was read: 18 + 8
                // + 4 = 30 for the short one, 20022 for the long one.
                EXPECT_EQ(trailer.begin, head.size()) << c.trailer;
            }
            EXPECT_EQ(found->writeInto(head + c.trailer), head + c.written);
        }
    }
    // Either marker alone isn't enough, whereas an empty trailer behind a complete preset is
    // found.
    for (const char* other : { "", "notes", "X:END", "X_PRESET:AAAA:BEGIN", "a:b" }) {
        ASSERT_TRUE(replaceFile(file, juce::String(other)));
        EXPECT_FALSE(PresetTrailer::find(other)) << other;
        EXPECT_FALSE(PresetTrailer::readFrom(file)) << other;
    }
    file.deleteFile();
}

}  // namespace
}  // namespace tovex

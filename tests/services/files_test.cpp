/*
 * Checks that a file is replaced as a whole or not at all, and that the program's folders appear
 * where they should. The fixture gives each test a fresh temporary directory and points Paths at
 * it, so that the real folders of the user stay out of play. It has to point Paths back before the
 * directory is deleted.
 */
#include "engine/dsp/files.h"
#include "engine/dsp/paths.h"

#include <gtest/gtest.h>

#ifndef _WIN32
#include <sys/resource.h>
#include <csignal>
#endif

namespace tovex {
namespace {

class Files : public testing::Test {
protected:
    void SetUp() override {
        folder =
            juce::File::getSpecialLocation(juce::File::tempDirectory).getNonexistentChildFile("tovex files", {}, false);
        // A fatal failure here skips the test's body, but TearDown still runs.
        ASSERT_TRUE(folder.createDirectory().wasOk());
        Paths::moveTo(folder);
    }
    void TearDown() override {
        Paths::moveTo({});
        folder.deleteRecursively();
    }
    // A temporary file that a replacement left behind would raise this count above 1.
    int filesInFolder() const { return folder.getNumberOfChildFiles(juce::File::findFiles); }

    juce::File folder;
};

TEST_F(Files, ReplacesWholeAndLeavesNothingBeside) {
    const auto target = folder.getChildFile(juce::String::fromUTF8("Prése:t.txt"));
    ASSERT_TRUE(replaceFile(target, juce::String("a long first text")));
    // The second text is the shorter one: writing over the first without cutting it would leave
    // its tail.
    ASSERT_TRUE(replaceFile(target, juce::String("short")));
    EXPECT_EQ(target.loadFileAsString(), "short");
    EXPECT_EQ(filesInFolder(), 1);
}

#ifndef _WIN32
TEST_F(Files, AFullDiskLeavesTheOldFile) {
    const auto target = folder.getChildFile("preset.txt");
    ASSERT_TRUE(replaceFile(target, juce::String("old")));

    // A limit on the file size stops the write half way, as a full disk does.
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    // Unless ignored, this signal ends the process. Ignored, the write just returns an error.
    const auto oldHandler = std::signal(SIGXFSZ, SIG_IGN);
    // The text has 15000 characters, so the write passes 1000 bytes. The hard limit stays, or the
    // old one couldn't be restored.
    const rlimit small{ 1000, before.rlim_max };
    setrlimit(RLIMIT_FSIZE, &small);
    const bool isReplaced = replaceFile(target, juce::String::repeatedString("new", 5000));
    setrlimit(RLIMIT_FSIZE, &before);
    std::signal(SIGXFSZ, oldHandler);

    EXPECT_FALSE(isReplaced);
    EXPECT_EQ(target.loadFileAsString(), "old");
    EXPECT_EQ(filesInFolder(), 1);
}

#endif
TEST_F(Files, AMissingFolderIsAFailure) {
    EXPECT_FALSE(replaceFile(folder.getChildFile("missing/preset.txt"), juce::String("text")));
}

TEST_F(Files, FoldersAppearWhereTheyBelong) {
    // Starts with the wrong answer, to prove that get() writes it.
    bool existed = true;
    const auto preferences = Paths::get(Folder::preferences, existed);
    EXPECT_FALSE(existed);
    EXPECT_EQ(preferences, folder.getChildFile("ZARN Audio/ZARN Tovex/Preferences"));
    EXPECT_TRUE(preferences.getChildFile("helpactive.txt").existsAsFile());
    Paths::get(Folder::preferences, existed);
    EXPECT_TRUE(existed);
}

TEST_F(Files, RecordingsGoToTheChosenFolderWhileItExists) {
    const auto desktop = folder.getChildFile("Desktop");
    EXPECT_EQ(Paths::exportFolder(), desktop);

    const auto chosen = folder.getChildFile("takes");
    const auto choice = Paths::get(Folder::preferences).getChildFile("exportfolder.txt");
    ASSERT_TRUE(replaceFile(choice, chosen.getFullPathName()));
    EXPECT_EQ(Paths::exportFolder(), desktop);
    ASSERT_TRUE(chosen.createDirectory().wasOk());
    EXPECT_EQ(Paths::exportFolder(), chosen);
}

}  // namespace
}  // namespace tovex

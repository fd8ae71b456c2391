/*
 * Runs the file helpers on a real folder: replacing, claiming, renaming, listing, trashing and
 * opening, and also checks names, paths and notices. The fixture gives each test a new folder and
 * points Paths at it, then resets Paths and deletes the folder. On Linux, renameat2 is replaced
 * for the whole program, so that a flag can imitate a network drive. That flag, Paths and the
 * environment variables belong to the process, so tests that use them can't run at the same time
 * within one process.
 */
#include "engine/dsp/toolbox/files.h"
#include "engine/dsp/toolbox/file_manager.h"
#include "engine/dsp/toolbox/file_names.h"
#include "engine/dsp/toolbox/found_files.h"
#include "engine/dsp/toolbox/notices.h"
#include "engine/dsp/toolbox/paths.h"
#include "engine/dsp/toolbox/trash.h"
#include "tests/support/full_disk.h"

#include <gtest/gtest.h>

#ifndef _WIN32
#include <sys/stat.h>
#endif
#ifdef __linux__
#include <sys/syscall.h>
#include <unistd.h>
#endif
#include <atomic>
#include <barrier>
#include <cerrno>
#include <cstdlib>
#include <fstream>
#include <set>
#include <thread>
#include <vector>

#ifdef __linux__
// Atomic because the writer threads read it with every rename. It is set before they start and
// cleared after they have ended.
static std::atomic<bool> isNetworkDrive{ false };

/// In place of the system's own: network drives refuse all flags.
extern "C" int renameat2(int fromFolder, const char* from, int toFolder, const char* to, unsigned flags) noexcept {
    // Goes to the kernel by number, since a call of renameat2 by name would end up here again.
    if (!isNetworkDrive || flags == 0)
        return static_cast<int>(syscall(SYS_renameat2, fromFolder, from, toFolder, to, flags));
    // The kernel gives this error when a file system doesn't support a flag, so callers see what a
    // real network drive would answer.
    errno = EINVAL;
    return -1;
}
#endif

namespace tovex {
namespace {

class Files : public testing::Test {
protected:
    void SetUp() override {
        // Tests run side by side, so a free name may be taken by the time it is used.
        folder = juce::File::getSpecialLocation(juce::File::tempDirectory)
                     .getChildFile("tovex files " + juce::Uuid().toString());
        ASSERT_TRUE(folder.createDirectory().wasOk());
        Paths::moveTo(folder);
    }
    void TearDown() override {
        // Paths must let go of the folder before it is deleted.
        Paths::moveTo({});
        std::error_code ignored;
        // The form with an error code doesn't throw, so a leftover file fails no test. Links are
        // removed and not followed, which matters because one test links to the parent folder.
        std::filesystem::remove_all(nativePath(folder), ignored);
    }
    // Counts only what lies directly in the folder, which is enough to reveal temporary files left
    // beside a target.
    int filesInFolder() const { return folder.getNumberOfChildFiles(juce::File::findFiles); }

    juce::File folder;
};

TEST_F(Files, ReplacesWholeAndLeavesNothingBeside) {
    // The temporary file must not need a longer name than the target.
    const auto target = folder.getChildFile(juce::String::repeatedString(juce::String::fromUTF8("é"), 125) + ".txt");
    ASSERT_TRUE(replaceFile(target, juce::String("a long first text")));
    // The second text is shorter, so a rest of the first would show if the file were overwritten
    // in place.
    ASSERT_TRUE(replaceFile(target, juce::String("short")));
    EXPECT_EQ(target.loadFileAsString(), "short");
    EXPECT_EQ(filesInFolder(), 1);
}

#ifndef _WIN32
TEST_F(Files, AFullDiskLeavesTheOldFile) {
    const auto target = folder.getChildFile("preset.txt");
    ASSERT_TRUE(replaceFile(target, juce::String("old")));

    {
        // The disk is full only within this block, so the old file is written before it and
        // checked after it.
        const test::FullDisk fullDisk(1000);
        EXPECT_FALSE(replaceFile(target, juce::String::repeatedString("new", 5000)));
    }
    EXPECT_EQ(target.loadFileAsString(), "old");
    EXPECT_EQ(filesInFolder(), 1);
}
#endif

TEST_F(Files, AReaderDoesntHoldUpTheNextVersion) {  // Windows refuses to replace an open file
    const auto target = folder.getChildFile("preset.txt");
    ASSERT_TRUE(replaceFile(target, juce::String("old")));
    auto reader = target.createInputStream();
    ASSERT_NE(reader, nullptr);
    // From here on only this thread touches the reader. Where an open file can't be replaced,
    // replaceFile has to keep trying for more than the second that passes until it is closed.
    std::thread closing([&] {
        juce::Thread::sleep(1000);  // a virus scanner
        reader.reset();
    });
    EXPECT_TRUE(replaceFile(target, juce::String("new")));
    closing.join();
    EXPECT_EQ(target.loadFileAsString(), "new");
}

#ifndef _WIN32
// A host that opened them would hang.
TEST_F(Files, ReadsNothingThatHasNoEnd) {
    // Opening a pipe for reading waits for a writer, and /dev/zero never ends, so readText has to
    // recognize both without reading them to the end.
    const auto pipe = folder.getChildFile("INIT.txt"), device = folder.getChildFile("OFF.txt"),
               text = folder.getChildFile("ON.txt");
    ASSERT_EQ(mkfifo(pipe.getFullPathName().toRawUTF8(), 0600), 0);
    std::filesystem::create_symlink("/dev/zero", nativePath(device));
    ASSERT_TRUE(text.replaceWithText("ON"));
    EXPECT_EQ(readText(pipe), "");
    EXPECT_EQ(readText(device), "");
    EXPECT_EQ(readText(text), "ON");
    // A text above the limit is refused as a whole and not cut to "O".
    EXPECT_EQ(readText(text, 1), "") << "too long";

    const auto link = folder.getChildFile("link.txt");
    // Writing through the link would wait on the pipe, so replaceFile must exchange the link
    // itself.
    std::filesystem::create_symlink(nativePath(pipe), nativePath(link));
    ASSERT_TRUE(replaceFile(link, juce::String("new")));
    EXPECT_TRUE(std::filesystem::is_fifo(nativePath(pipe))) << "only the link is replaced";
    EXPECT_EQ(readText(link), "new");
}
#endif

TEST_F(Files, AMissingFolderIsAFailure) {
    const auto file = folder.getChildFile("missing/preset.txt");
    EXPECT_FALSE(replaceFile(file, juce::String("text")));
    // No name can be taken in a missing folder, and claimFile reports that with an empty File.
    EXPECT_EQ(claimFile(file), juce::File());
}

TEST_F(Files, AClaimedNameBelongsToOne) {
    std::vector<std::thread> recorders;
    for (int i = 0; i < 20; ++i)
        recorders.emplace_back([this, i] {
            // Looking for a free name and taking it must be one step, or two threads could find
            // the same name free.
            const auto file = claimFile(folder.getChildFile("take.wav"));
            EXPECT_TRUE(replaceFile(file, juce::String(i)));
        });
    for (auto& recorder : recorders) recorder.join();

    // Each thread wrote its own number. If two had shared a file, one number would be lost and the
    // set would be smaller than 20.
    std::set<juce::String> contents;
    for (const auto& file : folder.findChildFiles(juce::File::findFiles, false, "take*.wav"))
        contents.insert(file.loadFileAsString());
    EXPECT_EQ(contents.size(), recorders.size());
    EXPECT_EQ(filesInFolder(), 20);
    // The first file has no number and the second gets (2), so twenty claims end at (20) without a
    // gap.
    EXPECT_TRUE(folder.getChildFile("take (20).wav").existsAsFile());
}

#ifdef __linux__
// A whole class saves its homework under the same name, at the same moment and from different machines.
TEST_F(Files, OnANetworkDriveANameBelongsToOneToo) {
    constexpr int rounds = 2000, writers = 4;
    isNetworkDrive = true;
    // Holds the threads back until all four have their file ready, so that they rename at nearly
    // the same moment in every round.
    std::barrier together(writers);
    std::atomic<int> saved{ 0 };
    std::vector<std::thread> machines;
    for (int machine = 0; machine < writers; ++machine)
        machines.emplace_back([&, machine] {
            for (int round = 0; round < rounds; ++round) {
                const auto own = folder.getChildFile(juce::String(machine) + ".new");
                // A file left from a lost round is still there, and create() accepts that. EXPECT
                // is used because ASSERT would end this thread and leave the others waiting at the
                // barrier.
                EXPECT_TRUE(own.create().wasOk());
                together.arrive_and_wait();
                // Adds 1 for a rename that went through. Just one of the four may win each round,
                // so the sum must equal the number of rounds.
                saved += renameFile(own, folder.getChildFile(juce::String(round) + ".txt"), false) == Renamed::done;
            }
        });
    for (auto& machine : machines) machine.join();
    isNetworkDrive = false;
    EXPECT_EQ(saved, rounds);
    // Each round leaves one target, and each writer at most one file that lost, so more than 2004
    // files would mean that helper files stay behind.
    EXPECT_LE(filesInFolder(), rounds + writers);
}
#endif

TEST(FileNames, ArePossibleEverywhere) {
    struct Case {
        const char *typed, *name;
    };
    // Forbidden characters are dropped, and so are spaces and dots at the ends. Device names of
    // Windows get an underscore before the extension, while "Contra" only begins like one. A name
    // of dots alone becomes empty.
    constexpr Case cases[] = {
        { "=C#3 Déjà vu (2)", "=C#3 Déjà vu (2)" },
        { "AC/DC: \"who?\" <1|2*3\\4>\n", "ACDC who 1234" },
        { " Wait... . ", "Wait" },
        { "con", "con_" },
        { "Lpt1.old", "Lpt1_.old" },
        { "Contra", "Contra" },
        { "..", "" },
    };
    for (const Case& c : cases)
        EXPECT_EQ(possibleFileName(juce::String::fromUTF8(c.typed)), juce::String::fromUTF8(c.name)) << c.typed;

    // The limit is 251 bytes: 83 of these characters make 249, and one more would make 252.
    const auto longest = possibleFileName(juce::String::repeatedString(juce::String::fromUTF8("音"), 100));
    EXPECT_EQ(longest.getNumBytesAsUTF8(), 249u);  // three bytes each, cut between them
    // Not even read to its end: it may come from a stranger's project, which would take hours to open.
    EXPECT_EQ(possibleFileName(juce::String::repeatedString("x", 5000000)).length(), 251);
}

TEST_F(Files, ListsEveryFileOnceWhateverTheFoldersHold) {
    namespace fs = std::filesystem;
    for (const char* name : { "b.txt", "a.TXT", "a.zip", "deep/er/c.txt", ".hidden.txt" }) {
        const auto file = folder.getChildFile(name);
        file.getParentDirectory().createDirectory();
        ASSERT_TRUE(replaceFile(file, juce::String("text")));
    }
    // A folder with a matching ending must not be listed as a file.
    folder.getChildFile("folder.txt").createDirectory();
#ifndef _WIN32
    // These single bytes are not valid UTF-8. The listings below are expected to leave this file
    // out.
    std::ofstream((nativePath(folder) / "D\xe9j\xe0 vu.txt").c_str()) << "an old name";
    // Two links lead back to the folder itself, where a search that follows them would go round in
    // circles. The third leads to the parent, so following it would find the file outside.
    fs::create_directory_symlink(nativePath(folder), nativePath(folder) / "deep/back");
    fs::create_directory_symlink(nativePath(folder), nativePath(folder) / "again");
    fs::create_directory_symlink(nativePath(folder.getParentDirectory()), nativePath(folder) / "deep/disk");
    // TemporaryFile chooses a name of its own beside the folder, keeps the .txt ending and deletes
    // the file at the end of the test.
    const juce::TemporaryFile outside(folder.getSiblingFile("outside.txt"));
    ASSERT_TRUE(outside.getFile().create().wasOk());
#endif
    juce::StringArray found;
    for (const auto& file : listFiles(folder, ".txt"))
        found.add(file.getRelativePathFrom(folder).replaceCharacter('\\', '/'));
    // The order counts too: sorted without regard to case, with paths relative to the folder.
    EXPECT_EQ(found.joinIntoString(" "), ".hidden.txt a.TXT b.txt deep/er/c.txt");
#ifdef _WIN32
    const juce::File asOnNetwork("\\\\?\\" + folder.getFullPathName());  // begins like "\\\\server\\share"
    EXPECT_EQ(static_cast<int>(listFiles(asOnNetwork, ".txt").size()), found.size());
#endif
    std::set<juce::String> entries;
    for (const auto& entry : entriesOf(folder)) entries.insert(entry.getFileName());
    // Erasing tells whether the entry was there, so whatever remains afterwards is something that
    // should not have been listed.
    for (const char* name : { "b.txt", "a.TXT", "a.zip", "deep", ".hidden.txt", "folder.txt" })
        EXPECT_EQ(entries.erase(name), 1u) << name;
    // This link exists only where links were made above, so the result of erasing it is not
    // checked.
    entries.erase("again");
    EXPECT_TRUE(entries.empty()) << *entries.begin();
    EXPECT_TRUE(listFiles(folder.getChildFile("missing"), ".txt").empty());
}

#if JUCE_LINUX
TEST_F(Files, TheTrashKeepsWhereAFileCameFrom) {
    const auto data = folder.getChildFile("data"), trash = data.getChildFile("Trash");
    // The desktop's trash lies under this folder, so the test's files stay out of the user's own
    // trash.
    setenv("XDG_DATA_HOME", data.getFullPathName().toRawUTF8(), 1);
    const auto file = folder.getChildFile(juce::String::fromUTF8("Dünne Luft.txt"));
    // Both files have the same name, so the second must get another one in the trash and must not
    // replace the first.
    for (const char* text : { "first", "second" }) {
        ASSERT_TRUE(replaceFile(file, juce::String(text)));
        EXPECT_TRUE(moveToTrash(file));
        EXPECT_FALSE(file.exists());
    }
    EXPECT_FALSE(moveToTrash(file)) << "gone already";
    unsetenv("XDG_DATA_HOME");
    EXPECT_EQ(trash.getChildFile("files").getChildFile(file.getFileName()).loadFileAsString(), "first");
    EXPECT_EQ(trash.getChildFile("files").getChildFile(juce::String::fromUTF8("Dünne Luft 2.txt")).loadFileAsString(),
              "second");
    const auto notes = trash.getChildFile("info").findChildFiles(juce::File::findFiles, false);
    ASSERT_EQ(notes.size(), 2);
    // Each note holds the old absolute path in percent-coded UTF-8, where ü is %C3%BC and a space
    // is %20. Both notes name the same path, although the second file is kept under a different
    // name.
    for (const auto& note : notes) {
        const auto text = note.loadFileAsString();
        EXPECT_TRUE(text.startsWith("[Trash Info]\nPath=/")) << text;
        EXPECT_TRUE(text.contains("/D%C3%BCnne%20Luft.txt\nDeletionDate=20")) << text;
    }
}
#endif

TEST_F(Files, FoldersAppearWhereTheyBelong) {
    // Starts as true, so that the false below can only come from the call.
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
    // The choice is written but its folder doesn't exist yet, so the desktop still applies.
    // Creating the folder is enough to change the next answer.
    EXPECT_EQ(Paths::exportFolder(), desktop);
    ASSERT_TRUE(chosen.createDirectory().wasOk());
    EXPECT_EQ(Paths::exportFolder(), chosen);
    ASSERT_TRUE(replaceFile(choice, chosen.getFullPathName() + "\r\n"));  // by hand
    EXPECT_EQ(Paths::exportFolder(), chosen);
}

#ifdef __linux__
TEST_F(Files, AFoldersNameIsNeverACommand) {
    // The script takes the place of the desktop's opener and writes down its first argument. In a
    // shell, the folder's name would run a command or break apart at its quotes, semicolon and
    // space.
    const auto opened = folder.getChildFile("opened"), opener = folder.getChildFile("xdg-open"),
               trap = folder.getChildFile("a$(touch trapped)'\"; x");
    ASSERT_TRUE(trap.createDirectory().wasOk());
    // The rename makes the answer appear complete.
    const auto answer = opened.getFullPathName();
    ASSERT_TRUE(replaceFile(opener, "#!/bin/sh\nprintf %s \"$1\" > \"" + answer + ".new\"\nmv \"" + answer +
                                        ".new\" \"" + answer + "\"\n"));
    ASSERT_TRUE(opener.setExecutePermission(true));
    // A copy, because the pointer from getenv may no longer be valid once the variable is set
    // again.
    const std::string path = std::getenv("PATH");
    setenv("PATH", (folder.getFullPathName().toStdString() + ":" + path).c_str(), 1);
    const bool isOpening = openFolder(trap.getFullPathName());
    // Restored before the ASSERT, which could leave the test with the changed PATH.
    setenv("PATH", path.c_str(), 1);
    ASSERT_TRUE(isOpening);
    // The script may still be running when openFolder returns, so the test waits up to ten seconds
    // for its answer.
    for (int i = 0; i < 5000 && !opened.existsAsFile(); ++i) juce::Thread::sleep(2);
    EXPECT_EQ(opened.loadFileAsString(), trap.getFullPathName());
    EXPECT_FALSE(openFolder(folder.getChildFile("missing").getFullPathName()));
    EXPECT_FALSE(openFolder(opener.getFullPathName())) << "a file would run";
}
#endif

// The notices belong to the whole program, so the test first makes sure that none is waiting. The
// third text equals one that still waits and is dropped.
TEST(Notices, WaitInOrderAndAppearOnce) {
    EXPECT_EQ(takeNotice(), std::nullopt);
    for (const char* text : { "first", "second", "first" }) addNotice("Title", text);
    EXPECT_EQ(takeNotice(), (Notice{ "Title", "first" }));
    EXPECT_EQ(takeNotice(), (Notice{ "Title", "second" }));
    EXPECT_EQ(takeNotice(), std::nullopt);
}

}  // namespace
}  // namespace tovex

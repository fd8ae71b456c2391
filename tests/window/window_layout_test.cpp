// Where everything is at any size of the window, and what kind of file was dropped.

#include "gui/window/window_layout.h"
#include "engine/dsp/toolbox/file_names.h"
#include "engine/dsp/toolbox/found_files.h"
#include "gui/window/dropped_file.h"
#include "gui/window/update_file.h"

#include <gtest/gtest.h>
#ifndef _WIN32
#include <sys/stat.h>
#endif

#include <cmath>

namespace tovex {
namespace {

constexpr double faceRatio = 1912.0 / 701.0;

TEST(WindowSize, ComesFromTheScreenOrFromTheLastWindow) {
    // The strip above the face makes the window less wide for its height: about 2.50 instead of
    // 2.73, so a width of 1056 goes with 423.
    const double ratio = windowRatio(faceRatio);
    struct Case {
        const char* where;
        int screen, storedHeight, width, height;
    };
    // Stored heights of 0 and 29 are ignored and the size comes from the screen, while 30 counts
    // as stored and is raised to the least height, 200. A height too large for the screen is cut,
    // here from 1000 to 597. On a screen 400 wide even the least width of 499 doesn't fit, so the
    // height gives way too and becomes 160.
    for (const Case& c : {
             Case{ "first window on a full HD screen", 1920, 0, 1056, 423 },
             { "left at this height", 1920, 300, 748, 300 },
             { "no height of ours", 1920, 29, 1056, 423 },
             { "left large on a large screen", 3840, 1102, 2751, 1102 },
             { "nobody could use so low a window", 1920, 30, 499, 200 },
             { "from a larger screen", 1920, 1000, 1491, 597 },
             { "a small laptop at twice the scale", 683, 0, 499, 200 },
             { "hardly a screen", 400, 1000, 400, 160 },
         }) {
        const auto size = firstWindowSize(ratio, c.screen, c.storedHeight);
        EXPECT_NEAR(size.x, c.width, 1) << c.where;
        EXPECT_EQ(size.y, c.height) << c.where;
    }
}

TEST(WindowLayout, KeepsTheWholeFaceInViewAtAnySize) {
    for (const double ratio : { faceRatio, 6.5, 0.5 })
        for (int width = 0; width < 3000; width += 37)
            for (int height = 0; height < 2000; height += 41) {
                const juce::Rectangle<int> window(width, height);
                // The call comes before the check for an empty window, so sizes of 0 are run
                // through it as well, though nothing is asked of the result.
                const auto areas = layOutWindow(width, height, ratio);
                if (window.isEmpty()) continue;
                const auto where = std::to_string(width) + " x " + std::to_string(height);
                ASSERT_TRUE(window.contains(areas.strip) && window.contains(areas.face)) << where;
                ASSERT_FALSE(areas.strip.intersects(areas.face)) << where;
                // Whole pixels cost accuracy: one pixel of height changes the matching width by
                // ratio, and the width itself may be off by one.
                ASSERT_LE(std::abs(areas.face.getWidth() - areas.face.getHeight() * ratio), 1.0 + ratio) << where;
                ASSERT_LE(std::abs(areas.face.getCentreX() - width / 2), 1) << where;
                // One picture: a strip of another scale than the face would be unreadable, or full of holes.
                ASSERT_EQ(areas.strip.getBottomLeft(), areas.face.getTopLeft()) << where;
                ASSERT_EQ(areas.strip.getWidth(), areas.face.getWidth()) << where;
                ASSERT_LE(std::abs(areas.strip.getHeight() - 0.034 * areas.strip.getWidth()), 2.1) << where;
            }
    // A window with the face's proportions has no margins, however its size is rounded.
    for (int width = 499; width < 3000; ++width) {
        // The cast cuts the fraction off, so the height can be almost a pixel short; the face must
        // still fill everything below the strip.
        const int height = static_cast<int>(width / windowRatio(faceRatio));
        const auto areas = layOutWindow(width, height, faceRatio);
        ASSERT_EQ(areas.face, juce::Rectangle<int>::leftTopRightBottom(0, areas.strip.getBottom(), width, height));
    }
}

class Drops : public testing::Test {
protected:
    // createTempFile just picks a free name, so the folder has to be made here; the destructor
    // removes it with all that a test left inside.
    Drops() { EXPECT_TRUE(folder.createDirectory().wasOk()); }
    ~Drops() override { folder.deleteRecursively(); }
    juce::File make(const juce::String& name, const juce::String& text = "x") const {
        const auto file = folder.getChildFile(name);
        EXPECT_TRUE(file.replaceWithText(text));
        return file;
    }
    const juce::File folder = juce::File::createTempFile("drops");
    // A member because install, the lambda that fills it, uses ASSERT macros: these return without
    // a value, so the lambda can't return the result itself.
    UpdateResult result;
};

TEST_F(Drops, AreKnownByTheirNamesAndPresetsByTheirHeaderToo) {
    const juce::String header = "ZARN Tovex", preset = "ZARN Tovex_PRESET:abc:END";
    struct Case {
        const char* fileName;
        juce::String text;
        DroppedFile::Kind kind;
        const char* name;
    };
    // Names decide about updates and packs, and capitals count: 101 and 199b are taken, the latter
    // as 199, while 100 and 200 are not. For a text file the content decides as well, and a preset
    // with another header than the given one is refused.
    for (const Case& c : {
             Case{ "ZARN Tovex_UPDATE_101.zip", "", DroppedFile::update, "101" },
             { "ZARN Tovex_UPDATE_199b.zip", "", DroppedFile::update, "199" },
             { "ZARN Tovex_UPDATE_100.zip", "", DroppedFile::nothing, "" },
             { "ZARN Tovex_UPDATE_200.zip", "", DroppedFile::nothing, "" },
             { "zarn tovex_UPDATE_101.zip", "", DroppedFile::nothing, "" },
             { "ZARN Tovex_PACK_Stage.zip", "", DroppedFile::pack, "Stage" },
             { "ZARN Tovex_PACK_S.zip", "", DroppedFile::nothing, "" },
             { "Haze.txt", preset, DroppedFile::preset, "Haze" },
             { "Letter.txt", "Dear Sir", DroppedFile::nothing, "" },
             { "Other.txt", "ZARN Other_PRESET:abc:END", DroppedFile::nothing, "" },
             { "Beat.mid", "MThd", DroppedFile::midi, "" },
         }) {
        const auto file = make(c.fileName, c.text);
        const auto dropped = classifyDrop({ file.getFullPathName() }, header, false);
        EXPECT_EQ(dropped.kind, c.kind) << c.fileName;
        EXPECT_EQ(dropped.name, c.name) << c.fileName;
    }
    const auto haze = folder.getChildFile("Haze.txt").getFullPathName(),
               letter = folder.getChildFile("Letter.txt").getFullPathName();
    EXPECT_EQ(classifyDrop({ haze, letter }, header, false).kind, DroppedFile::nothing) << "one at a time";
    // The last argument takes a file as a preset whatever it contains, but a folder is still
    // refused.
    EXPECT_EQ(classifyDrop({ letter }, header, true).kind, DroppedFile::preset) << "the user insists";
    EXPECT_EQ(classifyDrop({ folder.getFullPathName() }, header, true).kind, DroppedFile::nothing);
}

TEST_F(Drops, AnUpdateIsInstalledWholeOrNotAtAll) {
    const auto updates = folder.getChildFile("Updates"), old = updates.getChildFile("list.txt");
    ASSERT_TRUE(updates.createDirectory().wasOk());
    struct Entry {
        const char *path, *text;
    };
    // Puts list.txt back to "old", packs the entries into an archive, drops cutBytes from its end
    // and installs it. The list then shows whether the install went through or left things as they
    // were.
    const auto install = [&](std::initializer_list<Entry> entries, int cutBytes = 0) {
        ASSERT_TRUE(old.replaceWithText("old"));
        juce::ZipFile::Builder builder;
        for (const Entry& entry : entries)
            builder.addEntry(new juce::MemoryInputStream(entry.text, std::strlen(entry.text), true), 9, entry.path, {});
        juce::MemoryOutputStream zip;
        builder.writeToStream(zip, nullptr);
        const auto archive = folder.getChildFile("ZARN Tovex_UPDATE_101.zip");
        ASSERT_TRUE(archive.replaceWithData(zip.getData(), zip.getDataSize() - static_cast<std::size_t>(cutBytes)));
        result = installUpdate(archive, updates);
        // The two are the archive and the Updates folder, so no working folder may remain.
        EXPECT_EQ(folder.getNumberOfChildFiles(juce::File::findFilesAndDirectories), 2) << "nothing is left beside";
    };
    install({ { "list.txt", "new" }, { "sub/more.txt", "1" }, { "ZARN Tovex_UPDATE_101_ReadMe.txt", "Hello" } });
    EXPECT_TRUE(result.isInstalled);
    EXPECT_EQ(result.readMe, "Hello");
    EXPECT_EQ(old.loadFileAsString(), "new");
    EXPECT_EQ(updates.getNumberOfChildFiles(juce::File::findFiles), 1) << "the text isn't kept";
    EXPECT_EQ(updates.getChildFile("sub/more.txt").loadFileAsString(), "1");

    install({});
    EXPECT_FALSE(result.isInstalled) << "empty";
    install({ { "../../stranger.txt", "1" } });
    EXPECT_FALSE(result.isInstalled) << "nothing that belongs here";
    const auto deep = juce::String::repeatedString("a/", 30000) + "stranger.txt";
    install({ { deep.toRawUTF8(), "1" } });
    EXPECT_FALSE(result.isInstalled) << "more folders than the stack can hold";
    // On Linux and macOS, JUCE's getChildFile takes a leading ~ for the home folder, so the check
    // below goes through fileIn.
    install({ { "~/stranger.txt", "1" } });
    EXPECT_TRUE(fileIn(updates, "~/stranger.txt").existsAsFile()) << "not in the user's home";
    // The closing record of a zip file without a comment has 22 bytes, so a cut of 30 takes it
    // away whole.
    install({ { "list.txt", "new" } }, 30);
    EXPECT_FALSE(result.isInstalled) << "cut short";
    EXPECT_EQ(old.loadFileAsString(), "old");

    // A folder that isn't empty stands where the third entry should go. The first two entries
    // could be placed, so the failure of the third must leave no trace of them either.
    ASSERT_TRUE(updates.getChildFile("taken.txt/inside").createDirectory().wasOk());
    install({ { "list.txt", "new" }, { "first.txt", "1" }, { "taken.txt", "1" } });
    EXPECT_FALSE(result.isInstalled) << "the last one has no place";
    EXPECT_EQ(old.loadFileAsString(), "old");
    EXPECT_FALSE(updates.getChildFile("first.txt").exists());

#ifndef _WIN32
    const auto pipe = updates.getChildFile("pipe.txt");
    // A named pipe holds up whoever opens it until the other end is opened too.
    ASSERT_EQ(mkfifo(pipe.getFullPathName().toRawUTF8(), 0600), 0);
    install({ { "pipe.txt", "1" } });
    EXPECT_EQ(readText(pipe), "1") << "replaced, since opening it would hang";
#endif
}

}  // namespace
}  // namespace tovex

// The player's own curves on disk.
#include "gui/shape_editor/shape_library.h"

#include "engine/dsp/files.h"
#include "engine/dsp/paths.h"
#include "engine/shapes/shape_files.h"
#include "tests/support/full_disk.h"
#include "tests/support/temporary_home.h"

#include <gmock/gmock.h>

#include <thread>

namespace tovex {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class ShapeLibrary : public testing::Test {
protected:
    // The paths move first, so that the folder is asked for when they already point to the new
    // home. The variable sends the trash of the desktop to "data" in that home, where a test can
    // look into it.
    void SetUp() override {
        ASSERT_TRUE(home.createDirectory().wasOk());
        Paths::moveTo(home);
        setenv("XDG_DATA_HOME", home.getChildFile("data").getFullPathName().toRawUTF8(), 1);
        folder = shapeFolder(SgMode::lfo);
    }
    // The paths go back to the home shared by the test program before this one is deleted, so they
    // don't point to a folder that is gone.
    void TearDown() override {
        unsetenv("XDG_DATA_HOME");
        Paths::moveTo(test::temporaryHome.folder);
        home.deleteRecursively();
    }

    /// The level tells shapes apart.
    juce::File add(const juce::String& name, float level = 0.5f) const {
        KELO_SHAPE_Store shape;
        shape.push_segment({ 0.0f, level, 0.5f, 0.5f, 1.0f, level });
        const auto file = folder.getChildFile(name);
        // The parent is made first, because a name may contain a folder, as in "Below/Deep_0.xml".
        // EXPECT is used since ASSERT can't stand in a function that returns a value.
        EXPECT_TRUE(file.getParentDirectory().createDirectory().wasOk() && saveShape(file, shape));
        return file;
    }
    std::vector<ShapeSet> read() const {
        return readShapeSets(folder, [] { return false; });
    }
    /// "Name: levels" of each set.
    std::vector<std::string> list() const {
        std::vector<std::string> found;
        for (const ShapeSet& set : read()) {
            juce::String text = set.firstFile.getFileNameWithoutExtension() + ":";
            // Levels are shown in tenths, so a set of shapes at 0.1 and 0.2 reads "Good_0: 1 2".
            for (const KELO_SHAPE_Store& shape : set.shapes)
                text << " " << juce::roundToInt(10.0f * shape.segments[0].y1);
            found.push_back(text.toStdString());
        }
        return found;
    }
    std::vector<std::string> names(const juce::File& where) const {
        std::vector<std::string> found;
        // The order of a directory is unspecified, hence the sorting. Every entry is listed, so
        // temporary files left behind would show up too.
        for (const auto& entry : std::filesystem::directory_iterator(nativePath(where)))
            found.push_back(entry.path().filename().string());
        std::ranges::sort(found);
        return found;
    }

    // A random name for each test keeps tests that run side by side apart. The space in it puts
    // paths with spaces to use as well.
    const juce::File home =
        juce::File::getSpecialLocation(juce::File::tempDirectory).getChildFile("tovex " + juce::Uuid().toString());
    juce::File folder;
};

TEST_F(ShapeLibrary, MakesSetsOfFilesThatBelongTogether) {
    struct Case {
        const char* why;
        std::vector<const char*> files;
        std::vector<std::vector<const char*>> sets;
    };
    // A set begins with a name that ends in _0 and takes in the names with the same beginning and
    // one other digit. For "A_00_0" the beginning is "A_00", so "A_1" is no part of it.
    const Case cases[] = {
        { "nothing", {}, {} },
        { "one shape is a set", { "A_0.xml" }, { { "A_0" } } },
        { "gaps close, in the order of numbers", { "A_9.xml", "A_0.xml", "A_2.xml" }, { { "A_0", "A_2", "A_9" } } },
        { "two digits belong to none", { "A_0.xml", "A_1.xml", "A_10.xml" }, { { "A_0", "A_1" } } },
        { "no first shape, no set", { "A_1.xml", "A_2.xml", "Notes.xml" }, {} },
        { "case counts", { "A_0.xml", "a_1.xml" }, { { "A_0" } } },
        { "only the last zero is the number", { "A_00_0.xml", "A_00_1.xml", "A_1.xml" }, { { "A_00_0", "A_00_1" } } },
        { "dots in names", { "my.xml.d_0.xml", "my.xml.d_1.xml", "my_1.xml" }, { { "my.xml.d_0", "my.xml.d_1" } } },
        { "by name", { "B_0.xml", "A_0.xml" }, { { "A_0" }, { "B_0" } } },
    };
    for (const Case& c : cases) {
        std::vector<juce::File> files;
        // These files are never written, so the grouping has to get by with the names.
        for (const char* const name : c.files) files.push_back(folder.getChildFile(name));
        std::vector<std::vector<std::string>> found;
        for (const auto& set : groupShapeFiles(files)) {
            found.emplace_back();
            for (const auto& file : set) found.back().push_back(file.getFileNameWithoutExtension().toStdString());
        }
        // The names become strings, so that the comparison looks at their text and not at
        // pointers.
        const std::vector<std::vector<std::string>> expected = [&] {
            std::vector<std::vector<std::string>> all;
            for (const auto& set : c.sets) all.emplace_back(set.begin(), set.end());
            return all;
        }();
        EXPECT_EQ(found, expected) << c.why;
    }
}

TEST_F(ShapeLibrary, LeavesOutWhatIsNoCurve) {
    add("Good_0.xml", 0.1f);
    add("Good_1.xml", 0.2f);
    // The first shape of this set can't be read. The set still appears under its name, with the
    // one shape that is left.
    add("Half_0.xml").replaceWithText("damaged");
    add("Half_1.xml", 0.3f);
    // None of the next entries may become a set: other XML, an empty file, a shape without
    // segments, a folder named like a shape, and a shape one folder further down.
    folder.getChildFile("Foreign_0.xml").replaceWithText("<xml/>");
    folder.getChildFile("Empty_0.xml").create();
    ASSERT_TRUE(saveShape(folder.getChildFile("Flat_0.xml"), {}));
    folder.getChildFile("Folder_0.xml").createDirectory();
    add("Below/Deep_0.xml");
    EXPECT_THAT(list(), ElementsAre("Good_0: 1 2", "Half_0: 3"));
    EXPECT_THAT(readShapeSets(folder.getChildFile("missing"), [] { return false; }), IsEmpty());
}

TEST_F(ShapeLibrary, SortsWithoutDisturbingEquals) {
    const auto set = [&](const char* name, std::int64_t createdMs, int rating, int shapes) {
        return ShapeSet{ std::vector<KELO_SHAPE_Store>(static_cast<std::size_t>(shapes)), folder.getChildFile(name),
                         rating, createdMs };
    };
    // There is a tie for each order. b and d are both from 3, a and c both have no stars and three
    // shapes, and equals must stay in the order they came in: newest gives b, d, a, c. The unknown
    // order 7 changes nothing.
    const std::vector<ShapeSet> sets{ set("a", 2, 0, 3), set("b", 3, 5, 1), set("c", 0, 0, 3), set("d", 3, 1, 2) };
    const std::pair<int, const char*> cases[] = {
        { SetOrder::newest, "bdac" },      { SetOrder::oldest, "cabd" },     { SetOrder::favourite, "bdac" },
        { SetOrder::fewerShapes, "bdac" }, { SetOrder::moreShapes, "acdb" }, { 7, "abcd" },
    };
    for (const auto& [order, expected] : cases) {
        // Each order starts from a fresh copy, or ties would depend on the order sorted before.
        auto sorted = sets;
        sortShapeSets(sorted, order);
        std::string found;
        for (const ShapeSet& s : sorted) found += s.firstFile.getFileName().toStdString();
        EXPECT_EQ(found, expected) << "order " << order;
    }
}

TEST_F(ShapeLibrary, KnowsWhenASetWasMadeNotWhenItWasTouched) {
    const auto first = add("A_0.xml");
    std::this_thread::sleep_for(std::chrono::milliseconds(20));  // the clock of disks ticks up to every 10 ms
    add("B_0.xml");
    // Switching the write permission off and on changes the file's status time but not its
    // content. Were that taken for the time of making, A would now be the newest.
    ASSERT_TRUE(first.setReadOnly(true) && first.setReadOnly(false));
    auto sets = read();
    sortShapeSets(sets, SetOrder::newest);
    ASSERT_EQ(sets.size(), 2u);
    EXPECT_EQ(sets[0].firstFile.getFileName(), "B_0.xml");
}

TEST_F(ShapeLibrary, KeepsStarsAndOrderWhenTheDiskIsFull) {
    const auto set = add("A_0.xml");
    EXPECT_EQ(storeRating(set, 3), 3);
    storeSetOrder(SetOrder::moreShapes);
    {
        // The disk is full only inside these braces, and writing works again after them.
        const test::FullDisk full(0);
        EXPECT_EQ(storeRating(set, 5), 3) << "what is shown is what is stored";
        storeSetOrder(SetOrder::oldest);
    }
    EXPECT_EQ(read().at(0).rating, 3);
    EXPECT_EQ(storedSetOrder(), SetOrder::moreShapes);
    EXPECT_EQ(storeRating(set, 0), 0);
    // Zero stars leave no text file behind, and the failed writes have left no remains either.
    EXPECT_THAT(names(folder), ElementsAre("A_0.xml"));

    // Stars stand in a text file beside the first shape, which a player may have edited. The
    // leading number counts and is held within 0 to 5, and text without one means no stars.
    const std::pair<const char*, int> foreign[] = { { "4 stars", 4 }, { "great", 0 }, { "99", 5 }, { "-2", 0 } };
    for (const auto& [text, stars] : foreign) {
        folder.getChildFile("A_0.txt").replaceWithText(text);
        EXPECT_EQ(read().at(0).rating, stars) << text;
    }
}

TEST_F(ShapeLibrary, ThrowsAwayWholeSetsAndNothingElse) {
    const auto set = add("my.xml.d_0.xml");
    // Two names are close to the set but not part of it: _10 has two digits, and "my_0" has
    // another beginning.
    for (const char* const name : { "my.xml.d_1.xml", "my.xml.d_4.xml", "my.xml.d_10.xml", "my_0.xml" }) add(name);
    storeRating(set, 2);
    // This is the name that would be hit if "my.xml.d_0.xml" were cut at its first ".xml" and not
    // at the last.
    folder.getChildFile("my.txt").replaceWithText("a foreign file");
    EXPECT_TRUE(trashShapeSet(set));
    EXPECT_THAT(names(folder), ElementsAre("my.txt", "my.xml.d_10.xml", "my_0.xml"));
    // The file with the stars goes along with its set, here as "my.xml.d_0.txt".
    EXPECT_THAT(names(home.getChildFile("data/Trash/files")),
                ElementsAre("my.xml.d_0.txt", "my.xml.d_0.xml", "my.xml.d_1.xml", "my.xml.d_4.xml"));
    EXPECT_TRUE(trashShapeSet(set)) << "gone already";
}

}  // namespace
}  // namespace tovex

// The player's own curves: on disk, and in the browser.
#include "gui/shape_editor/library/shape_browser.h"

#include "engine/chain/messages/drawing_messages.h"
#include "engine/chain/messages/shape_messages.h"
#include "engine/dsp/toolbox/files.h"
#include "engine/dsp/toolbox/paths.h"
#include "engine/shapes/shape_files.h"
#include "gui/window/editor_command.h"
#include "tests/support/environment.h"
#include "tests/support/full_disk.h"
#include "tests/support/library_hand.h"
#include "tests/support/temporary_home.h"
#include "tests/support/window_rig.h"

#include <gmock/gmock.h>

#include <thread>

namespace tovex {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Gives each test a home folder of its own: SetUp() leads the paths and the trash there, and
// TearDown() leads the paths back and deletes it. The helpers write curves into that folder and
// read them back as short texts, so that a test can compare a whole library with a few strings.
class ShapeLibrary : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(home.createDirectory().wasOk());
        Paths::moveTo(home);
        // On Linux the trash lies below XDG_DATA_HOME, so thrown-away files land in the temporary
        // home, where ThrowsAwayWholeSetsAndNothingElse looks for them. The 1 replaces a value
        // that is already set.
        setenv("XDG_DATA_HOME", home.getChildFile("data").getFullPathName().toRawUTF8(), 1);
        // Asked for only after Paths::moveTo(), so that the answer can follow the new home.
        folder = shapeFolder(SgMode::lfo);
    }
    void TearDown() override {
        unsetenv("XDG_DATA_HOME");
        // Must come before the deletion: the paths would otherwise point to a folder that is gone
        // when the next test starts.
        Paths::moveTo(test::temporaryHome.folder);
        home.deleteRecursively();
    }

    /// The level tells shapes apart.
    juce::File add(const juce::String& name, float level = 0.5f) const {
        KELO_SHAPE_Store shape;
        // The level stands in the second and the last place. list() reads it back as y1 of the
        // first segment.
        shape.push_segment({ 0.0f, level, 0.5f, 0.5f, 1.0f, level });
        const auto file = folder.getChildFile(name);
        // The folder has to exist before the shape is saved, and && keeps that order; names such
        // as "Below/Deep_0.xml" bring a folder of their own. EXPECT rather than ASSERT, because
        // ASSERT can't be used in a function that returns a value.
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
            for (const KELO_SHAPE_Store& shape : set.shapes)
                text << " " << juce::roundToInt(10.0f * shape.segments[0].y1);
            // Levels come out as tenths, rounded: a set of 0.1f and 0.2f whose first file is
            // Good_0.xml reads "Good_0: 1 2". Taking segments[0] relies on readShapeSets() leaving
            // out shapes without segments.
            found.push_back(text.toStdString());
        }
        return found;
    }
    std::vector<std::string> names(const juce::File& where) const {
        std::vector<std::string> found;
        for (const auto& entry : std::filesystem::directory_iterator(nativePath(where)))
            found.push_back(entry.path().filename().string());
        // A directory iterator promises no order. The sort compares characters, so '.' comes
        // before '_' and "my.xml.d_10.xml" before "my_0.xml".
        std::ranges::sort(found);
        return found;
    }

    // A new name for each fixture object, so tests that run side by side don't share files. The
    // name has a space in it, and so has each path below it.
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
    // What stands before the last underscore names the set, and a single digit after it gives the
    // place. A_10 therefore isn't the shape after A_9, and A_1 without A_0 makes no set at all.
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
        // These files are never created: the grouping has to work from the names alone.
        for (const char* const name : c.files) files.push_back(folder.getChildFile(name));
        std::vector<std::vector<std::string>> found;
        for (const auto& set : groupShapeFiles(files)) {
            found.emplace_back();
            for (const auto& file : set) found.back().push_back(file.getFileNameWithoutExtension().toStdString());
        }
        // The names become std::string before they are compared, because == on const char* would
        // compare addresses and not letters.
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
    // A damaged first file doesn't take its set along. Files are grouped by name before their
    // contents count, so the set is still called Half_0 but holds only the level 3 of Half_1.
    add("Half_0.xml").replaceWithText("damaged");
    add("Half_1.xml", 0.3f);
    folder.getChildFile("Foreign_0.xml").replaceWithText("<xml/>");
    folder.getChildFile("Empty_0.xml").create();
    // Saving a shape without segments succeeds; it is the reading that has to drop it.
    ASSERT_TRUE(saveShape(folder.getChildFile("Flat_0.xml"), {}));
    folder.getChildFile("Folder_0.xml").createDirectory();
    add("Below/Deep_0.xml");
    EXPECT_THAT(list(), ElementsAre("Good_0: 1 2", "Half_0: 3"));
    EXPECT_THAT(readShapeSets(folder.getChildFile("missing"), [] { return false; }), IsEmpty());
}

TEST_F(ShapeLibrary, SortsWithoutDisturbingEquals) {
    const auto set = [&](const char* name, std::int64_t createdMs, int rating, int shapes) {
        // ShapeSet takes the rating before the time, the other way round than this lambda's
        // parameters.
        return ShapeSet{ std::vector<KELO_SHAPE_Store>(static_cast<std::size_t>(shapes)), folder.getChildFile(name),
                         rating, createdMs };
    };
    // Chosen for their ties. b and d are both made at 3, so "newest" must give b d a c with b
    // still before d; a and c tie in rating and in number of shapes, and a has to stay ahead of c.
    const std::vector<ShapeSet> sets{ set("a", 2, 0, 3), set("b", 3, 5, 1), set("c", 0, 0, 3), set("d", 3, 1, 2) };
    // 7 is no known order, and must leave the sets as they came.
    const std::pair<int, const char*> cases[] = {
        { SetOrder::newest, "bdac" },      { SetOrder::oldest, "cabd" },     { SetOrder::favourite, "bdac" },
        { SetOrder::fewerShapes, "bdac" }, { SetOrder::moreShapes, "acdb" }, { 7, "abcd" },
    };
    for (const auto& [order, expected] : cases) {
        // Each order starts from the same unsorted copy, as the result of a tie depends on the
        // order before.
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
    // Changing the permissions touches A after B was made. On Unix this moves the time of the last
    // status change, so a reader that took that time for the creation would put A first.
    ASSERT_TRUE(first.setReadOnly(true) && first.setReadOnly(false));
    auto sets = read();
    sortShapeSets(sets, SetOrder::newest);
    ASSERT_EQ(sets.size(), 2u);
    EXPECT_EQ(sets[0].firstFile.getFileName(), "B_0.xml");
}

#ifndef _WIN32
TEST_F(ShapeLibrary, KeepsStarsAndOrderWhenTheDiskIsFull) {
    const auto set = add("A_0.xml");
    EXPECT_EQ(storeRating(set, 3), 3);
    storeSetOrder(SetOrder::moreShapes);
    {
        // Writing fails until the end of this block. The checks after it read what survived.
        const test::FullDisk full(0);
        // storeRating() returns the rating that holds afterwards, not the one asked for: 5 can't
        // be written, so the answer is the earlier 3.
        EXPECT_EQ(storeRating(set, 5), 3) << "what is shown is what is stored";
        storeSetOrder(SetOrder::oldest);
    }
    EXPECT_EQ(read().at(0).rating, 3);
    EXPECT_EQ(storedSetOrder(), SetOrder::moreShapes);
    EXPECT_EQ(storeRating(set, 0), 0);
    // A rating of 0 leaves no text file behind, and the writes that failed have left no remains
    // either.
    EXPECT_THAT(names(folder), ElementsAre("A_0.xml"));

    // A leading number counts and is kept within 0 to 5: "4 stars" gives 4, "99" gives 5, "-2"
    // gives 0, and text without a number gives 0.
    const std::pair<const char*, int> foreign[] = { { "4 stars", 4 }, { "great", 0 }, { "99", 5 }, { "-2", 0 } };
    for (const auto& [text, stars] : foreign) {
        // The rating lies beside the first shape, under the same name but with the ending .txt.
        folder.getChildFile("A_0.txt").replaceWithText(text);
        EXPECT_EQ(read().at(0).rating, stars) << text;
    }
}
#endif

TEST_F(ShapeLibrary, ThrowsAwayWholeSetsAndNothingElse) {
    const auto set = add("my.xml.d_0.xml");
    // Only _1 and _4 belong to the set of _0. _10 has two digits, and my_0.xml is what a name cut
    // at its first dot would wrongly reach; the same goes for my.txt below.
    for (const char* const name : { "my.xml.d_1.xml", "my.xml.d_4.xml", "my.xml.d_10.xml", "my_0.xml" }) add(name);
    storeRating(set, 2);
    folder.getChildFile("my.txt").replaceWithText("a foreign file");
    EXPECT_TRUE(trashShapeSet(set));
    EXPECT_THAT(names(folder), ElementsAre("my.txt", "my.xml.d_10.xml", "my_0.xml"));
#if JUCE_LINUX  // other systems keep their trash out of sight
    // The rating goes to the trash together with the shapes, so four files arrive there.
    EXPECT_THAT(names(home.getChildFile("data/Trash/files")),
                ElementsAre("my.xml.d_0.txt", "my.xml.d_0.xml", "my.xml.d_1.xml", "my.xml.d_4.xml"));
#endif
    EXPECT_TRUE(trashShapeSet(set)) << "gone already";
}

// ------------------------------------------------------------------------------------------------ the browser

class ShapeBrowser : public ShapeLibrary {
protected:
    test::LibraryHand hand() const { return { *browser }; }
    void open(int shapes = 3) {
        // Three shapes by default, so tiles 0 to 2 exist and a drop further down lands below them.
        generator.SG_LFO_SHAPE.assign(static_cast<std::size_t>(shapes), KELO_SHAPE_Store::diagonal());
        generator.Update_Morph();
        browser = std::make_unique<KELO_SG_EDITOR_LOAD>(rig.context);
        window.addAndMakeVisible(*browser);
        browser->setSize(1000, 400);
        browser->update_SG_Current(&generator);
        // The library is read here, so a test has to put its files on disk before it calls open().
        reload();
    }
    void reload() {
        browser->Load_All_Shapes();
        settle();
    }
    /// Waits until all jobs on files are done, and their answers have arrived.
    void settle() {
        for (int i = 0; i < 3; ++i) {  // an answer may ask for the next job
            bool isDone = false;
            // An empty job behind those already waiting: once its answer is here, theirs have come
            // too. Each further round catches the jobs that those answers have started.
            rig.files.run(
                window, [] {}, [&] { isDone = true; });
            // A failed ASSERT leaves only settle(), not the test that called it.
            ASSERT_TRUE(test::pumpUntil([&] { return isDone; }));
        }
        test::pumpMessages();
    }
    std::vector<test::LibraryHand::Tile*> tiles(bool areSets) const { return hand().tiles(areSets); }
    std::vector<std::string> shownSets() const {
        std::vector<std::string> found;
        for (const auto* const tile : tiles(true))
            found.push_back(tile->set()->firstFile.getFileNameWithoutExtension().toStdString());
        return found;
    }
    std::vector<CommandRecord> sent() {
        // Clicks and drops may still be on their way as messages. They have to arrive before the
        // browser is asked for its commands.
        test::pumpMessages();
        std::vector<CommandRecord> records;
        browser->fill_all_posts(records);
        return records;
    }

    // The order of these members matters: they are destroyed from the last to the first, so the
    // browser goes while the window, the generator and the rig that it was given still exist.
    test::WindowRig rig;
    SG generator;
    test::Listener window;
    std::unique_ptr<KELO_SG_EDITOR_LOAD> browser;
};

TEST_F(ShapeBrowser, ShowsEverySetOnOnePage) {
    std::vector<std::string> all;
    for (int i = 0; i < 100; ++i) {
        // Padded to three digits, so that the order of letters is the order of numbers and the
        // list of expected names is sorted from the start.
        const auto name = "Curve " + juce::String(i).paddedLeft('0', 3) + "_0";
        ASSERT_TRUE(i == 0 ? add(name + ".xml").existsAsFile()
                           : folder.getChildFile("Curve 000_0.xml").copyFileTo(folder.getChildFile(name + ".xml")));
        all.push_back(name.toStdString());
    }
    open();
    EXPECT_EQ(tiles(false).size(), 12u);
    std::vector<std::string> found;
    for (int page = 0; page < 10; ++page) {
        const auto shown = shownSets();
        // Compares the first set shown with the one at which the page before began. If the last
        // page holds 4 of the 100 sets, that is found[96]; seeing it again means that "next" no
        // longer moved.
        if (page > 0 && shown.front() == found[found.size() - shown.size()]) break;  // the last page stays
        found.insert(found.end(), shown.begin(), shown.end());
        browser->handleCommandMessage(EditorCommand::next);
    }
    // Pages follow the browser's order, not the names. After the sort, a set that was skipped or
    // shown twice makes the lists differ.
    std::ranges::sort(found);
    EXPECT_EQ(found, all);
    for (const auto* const tile : tiles(true)) EXPECT_TRUE(browser->getLocalBounds().contains(tile->getBounds()));
}

TEST_F(ShapeBrowser, FitsAnyWindow) {
    add("A_0.xml");
    open();
    // Even a window of one pixel must keep one tile for sets, or the page would be empty.
    for (const auto& [width, height] : { std::pair(1, 1), { 10, 2000 }, { 4000, 10 }, { 480, 200 }, { 3000, 1200 } }) {
        browser->setSize(width, height);
        EXPECT_EQ(shownSets().size(), 1u) << width << " x " << height;
    }
}

TEST_F(ShapeBrowser, SendsWhatTheHandAsksFor) {
    add("A_0.xml", 0.2f);
    add("A_1.xml", 0.4f);
    open();
    struct Case {
        const char* what;
        std::function<void()> act;
        std::function<bool(COMMAND_POST&)> isRight;
    };
    const auto isShape = [](COMMAND_POST& record) { return record.payload.get<KELO_SHAPE_Store>() != nullptr; };
    const auto isSet = [](COMMAND_POST& record) {
        const auto* const sent = record.payload.get<SG>();
        // The set on disk has two shapes while the generator has three, so a size of 2 shows that
        // the file was sent and not the present shapes.
        return record.as<command::ReplaceShapes>() != nullptr && sent != nullptr && sent->SG_LFO_SHAPE.size() == 2;
    };
    // Places count from 0: a drop at 1 replaces the second shape, and one at 9 is past the three
    // tiles and appends instead.
    const Case cases[] = {
        { "a curve on the second tile", [&] { hand().drop(*tiles(false)[3], 1); },
          [&](COMMAND_POST& r) {
              const auto* const load = r.as<command::LoadShape>();
              return load != nullptr && load->shape == 1 && isShape(r);
          } },
        { "a curve below the tiles", [&] { hand().drop(*tiles(false)[3], 9); },
          [&](COMMAND_POST& r) { return r.as<command::AppendShape>() != nullptr && isShape(r); } },
        { "a curve, double-clicked", [&] { hand().click(*tiles(false)[3], 2); },
          [&](COMMAND_POST& r) { return r.as<command::AppendShape>() != nullptr && isShape(r); } },
        { "a set on a tile", [&] { hand().drop(*tiles(true)[0], 1); }, isSet },
        { "a set, double-clicked", [&] { hand().click(*tiles(true)[0], 2); }, isSet },
        { "the X of the first tile", [&] { hand().item(0).handleCommandMessage(EditorCommand::close); },
          [](COMMAND_POST& r) {
              const auto* const remove = r.as<command::DeleteShape>();
              return remove != nullptr && remove->shape == 0 && remove->storesUndo;
          } },
    };
    for (const Case& c : cases) {
        c.act();
        const auto records = sent();
        ASSERT_FALSE(records.empty()) << c.what;
        // Only the last command is judged, so a gesture may send others before it.
        EXPECT_TRUE(c.isRight(*records.back())) << c.what << ": " << records.back()->code;
    }
    EXPECT_THAT(window.take(), testing::Contains(EditorCommand::browserLoaded)) << "a double-clicked set closes it";
}

TEST_F(ShapeBrowser, ADoubleClickThrowsAwayOneSet) {
    for (const char* const name : { "A_0.xml", "A_1.xml", "B_0.xml", "C_0.xml" }) add(name);
    // Five stars and the order of favourites put A on the first tile, the one that is clicked.
    // Both files must be there before open() reads them.
    folder.getChildFile("A_0.txt").replaceWithText("5");
    Paths::get(Folder::preferences).getChildFile("SORT.txt").replaceWithText("2");  // favourites first
    open();
    const auto shift = juce::ModifierKeys(juce::ModifierKeys::shiftModifier);
    hand().click(*tiles(true)[0], 1, shift);
    settle();
    EXPECT_EQ(shownSets().size(), 3u) << "nothing has said yet what the key does";
    // The browser acts on the keys it has seen in a frame, not on those that come with the click.
    // That is why the same click did nothing above.
    rig.context.keys = shift;
    browser->frame();
    hand().click(*tiles(true)[0], 1, shift);
    settle();
    EXPECT_THAT(shownSets(), ElementsAre("B_0", "C_0"));
    // The second half of a double click. B_0 has moved to the place of A_0 by now, and must be
    // neither thrown away nor loaded.
    hand().click(*tiles(true)[0], 2, shift);
    settle();
    EXPECT_THAT(shownSets(), ElementsAre("B_0", "C_0"));
    EXPECT_TRUE(sent().empty()) << "nor does it load the next one";
}

TEST_F(ShapeBrowser, RefusesAnEleventhShape) {
    // The generator is full from the start. With three shapes the same double click sends
    // AppendShape.
    open(SG::maxShapes);
    hand().click(*tiles(false)[0], 2);
    EXPECT_TRUE(sent().empty());
}

}  // namespace
}  // namespace tovex

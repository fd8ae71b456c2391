// What the grid editor asks of the engine when its cells and buttons are touched.
#include "gui/shape_editor/grid/grid_screen.h"
#include "engine/chain/messages/grid_messages.h"
#include "engine/chain/messages/shape_messages.h"
#include "gui/shape_editor/grid/grid_recorder.h"
#include "gui/shape_editor/grid/grid_slot_panel.h"
#include "gui/shape_editor/grid/honeycomb.h"
#include "gui/widgets/grid_glyphs.h"
#include "tests/support/temporary_home.h"
#include "tests/support/window_rig.h"

#include <gmock/gmock.h>

#include <sstream>

namespace tovex {
namespace {

TEST(Honeycomb, FindsEachCellAtItsPlace) {
    // The point lies a little off the centre, so that a cell has to be found by its area and not
    // by one exact point.
    for (int cell = 0; cell < grid::patternCount; ++cell)
        ASSERT_EQ(honeycomb::cellAt(honeycomb::centreOf(cell) + juce::Point(2.0f, -2.0f)), cell);
    EXPECT_EQ(honeycomb::cellAt({ -10.0f, 5.0f }), -1);
}

TEST(GridGlyphs, HaveOutlines) {
    using namespace gridGlyph;
    for (const auto glyph : { cell, recall, preview, plus, triangle, trace, equals, arrows, die })
        EXPECT_FALSE(glyph().isEmpty());
}

/// The commands of a panel in short: number, then level and code if they have one.
std::vector<std::string> take(POST_COMMAND& panel) {
    std::vector<CommandRecord> records;
    // Empties the panel's list as well, so each call of take returns only what was sent since the
    // last one.
    panel.fill_all_posts(records);
    std::vector<std::string> texts;
    for (const CommandRecord& record : records) {
        std::ostringstream text;
        text << record->code;
        // A record gives a null pointer for every type but its own, so at most one of the calls
        // below adds text. A choice of cell 300 in hive 1 reads "1067 0 " and the code.
        const auto add = [&text](const auto* m) {
            if (m != nullptr) text << ' ' << m->level << ' ' << m->gridCode;
        };
        add(record->as<command::ChooseGridCode>());
        add(record->as<command::AddGridMorph>());
        add(record->as<command::PreviewGridCode>());
        if (const auto* m = record->as<command::StepGridHive>()) text << ' ' << m->hives;
        if (const auto* m = record->as<command::StartGrid>()) text << (m->isCancelled ? " cancel" : " done");
        texts.push_back(text.str());
    }
    return texts;
}

// Plays the engine's part by hand: show writes the state into the generator and hands it to both
// components. A click only collects commands and changes nothing in the generator, so a test has
// to call show to reach another level.
struct GridEditor : testing::Test {
    GridEditor() {
        screen.setBounds(0, 0, 1000, 600);
        panel.setBounds(0, 0, 200, 600);
        show(0);
    }
    void show(int level) {
        auto& data = generator.SG_LFO_SHAPE[0].grid;
        data = {};
        // Rows below the level have a chosen cell, the others have cell 0. Level 2 gives hive 1
        // with cell 50, hive 2 with cell 51 and hive 3 with cell 0, so the open row always belongs
        // to hive level + 1.
        for (int i = 0; i < 3; ++i)
            data.codes[static_cast<std::size_t>(i)] = grid::codeOf(i + 1, i < level ? 50 + i : 0);
        data.isWorkedOn = true;
        data.level = level;
        screen.update_SG_Current(&generator);
        panel.WLM_Update_from_SG_Current(&generator);
    }
    juce::Point<float> placeOf(int cell) const {
        // The room that the screen leaves for the honeycomb at 1000 by 600. It has to match the
        // screen's own layout, or the clicks land on other cells.
        const juce::Rectangle<float> room(42.0f, 18.0f, 916.0f, 564.0f);
        return honeycomb::centreOf(cell).transformedBy(
            juce::RectanglePlacement().getTransformToFit(honeycomb::bounds(), room));
    }
    std::vector<std::string> click(juce::Component& component, juce::Point<float> place, int keys) {
        // Pressing the button is enough; no release is sent.
        component.mouseDown(test::mouseAt(component, place, place, keys));
        return take(&component == &screen ? static_cast<POST_COMMAND&>(screen) : panel);
    }

    // The order matters: both components are built with the rig's context and are given the
    // generator's address, so they have to be destroyed before either.
    test::WindowRig rig;
    SG generator;
    KELO_SG_EDITOR_WAVLOOM_SCREEN screen{ rig.context };
    KELO_SG_EDITOR_WAVLOOM panel{ rig.context };
};

constexpr int left = juce::ModifierKeys::leftButtonModifier, right = juce::ModifierKeys::rightButtonModifier,
              middle = juce::ModifierKeys::middleButtonModifier, shift = juce::ModifierKeys::shiftModifier;

TEST_F(GridEditor, ClicksOnCellsLeadFromLevelToLevel) {
    const auto sent = [](const char* command, int hive) { return command + std::to_string(grid::codeOf(hive, 300)); };
    struct Case {
        int level, keys;
        std::vector<std::string> sent;
    };
    // The same button means something else on each level. At level 2 a left click with shift
    // chooses the cell and ends the work at once, hence two commands. At level 3 no row is open,
    // so the cell under the mouse no longer counts.
    const Case cases[] = {
        { 0, left, { sent("1067 0 ", 1) } },
        { 0, right, { sent("1071 0 ", 1), "1068" } },
        { 1, left, { sent("1070 1 ", 2) } },
        { 1, right, { sent("1067 1 ", 2) } },
        { 1, left | shift, { sent("1067 1 ", 2) } },
        { 1, middle, {} },  // the wheel, pressed by accident
        { 2, middle, {} },
        { 2, left, { sent("1070 2 ", 3) } },
        { 2, right, { "1072" } },
        { 2, left | shift, { sent("1067 2 ", 3), "1066 done" } },
        { 3, left, { "1066 done" } },
        { 3, right, { "1072" } },
    };
    for (const Case& c : cases) {
        show(c.level);
        EXPECT_EQ(click(screen, placeOf(300), c.keys), c.sent) << "level " << c.level << ", keys " << c.keys;
    }
}

TEST_F(GridEditor, AsksForAPreviewAtOnceAndThenForTheNewestOnly) {
    show(1);
    const auto askFor = [](int cell) { return "1071 1 " + std::to_string(grid::codeOf(2, cell)); };
    screen.mouseMove(test::mouseAt(screen, placeOf(200)));
    EXPECT_THAT(take(screen), testing::ElementsAre(askFor(200)));
    // All these moves come before any message is handled, as when the mouse crosses the cells
    // faster than previews can be made.
    for (int cell = 201; cell < 220; ++cell) screen.mouseMove(test::mouseAt(screen, placeOf(cell)));
    std::vector<std::string> sent;
    EXPECT_TRUE(test::pumpUntil([&] {
        // Gathers over several rounds, because take empties the list each time. The last cell has
        // to arrive, while those in between may be left out.
        for (const std::string& text : take(screen)) sent.push_back(text);
        return !sent.empty() && sent.back() == askFor(219);
    }));
    EXPECT_LT(sent.size(), 10u) << "each one is composed";
}

TEST_F(GridEditor, LeavesAClickedCurveAloneUntilTheMouseMovesOn) {
    const auto rest = [&](int cell) {
        screen.mouseMove(test::mouseAt(screen, placeOf(cell)));
        return take(screen);
    };
    // The mouse doesn't move after the click, yet the level below it changes. Without the rule,
    // cell 300 of hive 2 would be asked for although nobody pointed at it.
    click(screen, placeOf(300), left);
    show(1);
    EXPECT_THAT(rest(300), testing::IsEmpty()) << "the same place is another curve on the next level";
    EXPECT_THAT(rest(301), testing::SizeIs(1));
}

TEST_F(GridEditor, LetsTheChosenCurveBeHeardOnTheWayToDone) {
    show(1);
    screen.mouseMove(test::mouseAt(screen, placeOf(200)));
    EXPECT_THAT(take(screen), testing::SizeIs(1));
    std::vector<std::string> sent;
    // This place is right of the honeycomb, whose room ends at 958. The preview goes back to the
    // code that the open row holds, cell 0 of hive 2, instead of the cell touched last.
    screen.mouseMove(test::mouseAt(screen, { 973.0f, 45.0f }));
    EXPECT_TRUE(test::pumpUntil([&] { return !(sent = take(screen)).empty(); }));
    EXPECT_THAT(sent, testing::ElementsAre("1071 1 " + std::to_string(grid::codeOf(2, 0))));
}

TEST_F(GridEditor, GoesToAnotherHiveWithEachNotchAndHearsWhatLiesThere) {
    show(1);
    const auto at = test::mouseAt(screen, placeOf(300));
    screen.mouseEnter(at);
    // Drops what entering the screen may have asked for, so that the notches are counted alone.
    take(screen);
    for (int notch = 0; notch < 3; ++notch) {
        screen.mouseWheelMove(
            at, { .deltaX = 0.0f, .deltaY = -0.195f, .isReversed = false, .isSmooth = false, .isInertial = false });
        // One notch sends exactly one step and no preview: the new hive is known only when the
        // engine has answered.
        EXPECT_THAT(take(screen), testing::ElementsAre("1073 1413")) << notch;
    }
    auto& data = generator.SG_LFO_SHAPE[0].grid;  // as the engine answers
    // Hive 2 plus 1413 is 1415. The mouse has not moved, so the preview has to combine the new
    // hive with the cell that still lies under it, 300.
    data.codes[1] = grid::codeOf(1415, 0);
    data.transition = grid::hiveDown;
    screen.update_SG_Current(&generator);
    std::vector<std::string> sent;
    EXPECT_TRUE(test::pumpUntil([&] { return !(sent = take(screen)).empty(); }));
    EXPECT_THAT(sent, testing::ElementsAre("1071 1 " + std::to_string(grid::codeOf(1415, 300))));
}

TEST_F(GridEditor, FindsItsCellsAfterAChangeOfHeightAlone) {
    screen.setBounds(0, 0, 1000, 300);
    // Only the side margins follow the height, from 42 at 600 to 21 at 300; those above and below
    // stay at 18. Cells placed by the old height would be missed.
    const juce::Rectangle<float> room(21.0f, 18.0f, 958.0f, 264.0f);
    const auto place =
        honeycomb::centreOf(300).transformedBy(juce::RectanglePlacement().getTransformToFit(honeycomb::bounds(), room));
    EXPECT_THAT(click(screen, place, left), testing::ElementsAre("1067 0 " + std::to_string(grid::codeOf(1, 300))));
}

TEST_F(GridEditor, EndsTheWorkWhenTheWindowCloses) {
    // Takes over the commands of the closing screen, which can't be asked any more once it is
    // destroyed.
    struct Window : POST_COMMAND {
    } window;
    for (const int level : { 0, 2 }) {
        auto closing = std::make_unique<KELO_SG_EDITOR_WAVLOOM_SCREEN>(rig.context);
        closing->forwardTo(window);
        show(level);
        closing->update_SG_Current(&generator);
        // The destructor itself sends the command. At level 0 nothing has been chosen, so the work
        // is cancelled; at level 2 the choices made so far are kept.
        closing.reset();
        EXPECT_THAT(take(window), testing::ElementsAre(level == 0 ? "1066 cancel" : "1066 done"));
    }
}

TEST_F(GridEditor, RowsOfThePanelStepBackAndToOtherHives) {
    struct Case {
        int level;
        juce::Point<float> place;
        int keys;
        std::vector<std::string> sent;
    };
    // The second row covers the places at 300 and 390. The die steps its hive forwards with the
    // left button and backwards with the right one, and a click elsewhere in the row chooses the
    // code it already has.
    const Case cases[] = {
        { 0, { 190, 20 }, left, {} },               // nowhere to go back to
        { 1, { 190, 20 }, left, { "1072" } },       //
        { 1, { 190, 390 }, left, { "1073 1" } },    // the die of its own row
        { 1, { 190, 390 }, right, { "1073 -1" } },  //
        { 1, { 190, 190 }, left, {} },              // the die of a finished row
        { 1, { 60, 300 }, left, { "1067 1 " + std::to_string(grid::codeOf(2, 0)) } },
    };
    for (const Case& c : cases) {
        show(c.level);
        EXPECT_EQ(click(panel, c.place, c.keys), c.sent) << c.level << ": " << c.place.toString();
    }
}

TEST_F(GridEditor, ANewRowOfThePanelFadesIn) {
    // Paints the panel anew on each call and reads one point within the second row.
    const auto light = [&] {
        return panel.createComponentSnapshot(panel.getLocalBounds()).getPixelAt(100, 220).getBrightness();
    };
    panel.setVisible(true);
    generator.SG_LFO_SHAPE.push_back(generator.SG_LFO_SHAPE.back());  // a choice of style also adds a shape
    generator.set_morph_position(1.0f);
    // Taken only after the shape was added, since a growing list may move its elements and leave
    // an older reference dangling.
    GridMarks& marks = generator.SG_LFO_SHAPE.back().grid;
    marks.level = grid::variation;
    marks.transition = grid::styleChosen;
    panel.WLM_Update_from_SG_Current(&generator);
    // The first picture after the update has to be dark already; a row that flashed up before
    // fading in would fail here.
    EXPECT_LT(light(), 0.02f);
    EXPECT_TRUE(test::pumpUntil([&] { return light() > 0.15f; }));
}

TEST(GridRecorder, CountsWhatStandsThereAndStartsNewFiles) {
    const juce::File folder = test::temporaryHome.folder.getChildFile("training");
    folder.deleteRecursively();  // left by an earlier run
    ASSERT_TRUE(folder.createDirectory());
    const auto file = [&](int number) {
        return folder.getChildFile("0 TRAINING 0000" + juce::String(number) + ".txt");
    };
    KELO_SHAPE_Store shape;
    // 1075 * 5 + 3 is 5378, the code found in the entry. The digits start with a for 0, so 62 is
    // written as ba.
    shape.grid.codes[0] = 1075 * 5 + 3;
    shape.grid.codes[1] = 1075 * 7 + 9;
    shape.grid.level = grid::variation;
    const juce::String entry = trainingEntry(shape, 62, 120.0f, 7);
    EXPECT_EQ(entry, "0th0" + juce::String(grid::inBase62(5378)) + "_ba_a") << "120 beats are band 19, rate 7 is h";
    recordTraining(folder, entry);
    recordTraining(folder, entry);
    EXPECT_EQ(file(1).loadFileAsString(), entry + "," + entry);
    // The first character of an entry is its count. Recording it again turns 2 into 3 in place,
    // and the neighbouring x stays as it was.
    ASSERT_TRUE(file(1).replaceWithText("x,2" + entry.substring(1)));
    recordTraining(folder, entry);
    EXPECT_EQ(file(1).loadFileAsString(), "x,3" + entry.substring(1));
    juce::StringArray full;
    // 500 entries fill a file, so the next one opens the file with number 2.
    for (int i = 0; i < 500; ++i) full.add("0a");
    ASSERT_TRUE(file(1).replaceWithText(full.joinIntoString(",")));
    recordTraining(folder, entry);
    EXPECT_EQ(file(2).loadFileAsString(), entry);
}

}  // namespace
}  // namespace tovex

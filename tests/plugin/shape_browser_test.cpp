// The shape browser and the engine: whatever the player does, both end with the same curves.

#include "engine/shapes/shape_files.h"
#include "gui/window/editor_command.h"
#include "tests/plugin/editor_rig.h"
#include "tests/support/library_hand.h"
#include "tests/support/window_rig.h"

#include <functional>
#include <random>

namespace tovex {
namespace {

/// Flat curves, told apart by their heights.
using Heights = std::vector<int>;

// Lets a simulated hand use the shape browser on one side while a real engine holds the shapes on
// the other, and compares the two lists. Flat curves stand for whole numbers, so a list of curves
// can be compared as a list of heights. The browser's commands and the engine's reports travel
// only when settle() carries them across, which lets a test decide how late the answers come. One
// test settles after each deed and predicts the list, the other settles at random and compares
// only at the end.
KELO_SHAPE_Store flat(int height) {
    KELO_SHAPE_Store shape;
    const float y = 0.01f * static_cast<float>(height);
    shape.push_segment({ 0.0f, y, 0.5f, 0.5f, 1.0f, y });
    return shape;
}
// Undoes flat(). Rounding takes away the float error of the factor 0.01, so heights compare
// exactly.
int heightOf(const KELO_SHAPE_Store& shape) {
    return juce::roundToInt(100.0f * shape.segments.front().y1);
}
Heights heightsOf(const std::vector<KELO_SHAPE_Store>& shapes) {
    Heights heights;
    for (const auto& shape : shapes) heights.push_back(heightOf(shape));
    return heights;
}

struct ShapeBrowserAndEngine : EditorTest {
    // Set n gets n + 1 shapes, and the height rises with every file: set 0 holds 1, set 1 holds 2
    // and 3, and set 9 ends at 55. No two shapes are alike, so a wrong one can't pass for the
    // right one.
    void open() {
        int height = 0;
        for (int set = 0; set < 10; ++set)
            for (int i = 0; i <= set; ++i)
                ASSERT_TRUE(saveShape(
                    shapeFolder(SgMode::lfo).getChildFile("Set " + juce::String(set) + "_" + juce::String(i) + ".xml"),
                    flat(++height)));
        browser = std::make_unique<KELO_SG_EDITOR_LOAD>(rig.context);
        window.addAndMakeVisible(*browser);
        browser->setSize(1000, 400);
        tell(command::OpenShapeEditor{ gate });
        show();
        browser->Load_All_Shapes();
        ASSERT_TRUE(test::pumpUntil([&] { return hand().tiles(true).size() == 10; }));
    }
    // The browser goes first, while the window, the context and the copy it uses still exist.
    void TearDown() override {
        browser.reset();
        EditorTest::TearDown();
    }
    /// Passes the browser's commands to the engine, and the engine's reports to the browser.
    void settle() {
        test::pumpMessages();
        std::vector<CommandRecord> posts;
        browser->fill_all_posts(posts);
        for (CommandRecord& post : posts) ASSERT_TRUE(plugin->ring_gui_to_engine.push(post));
        hear();
        show();
    }
    void show() {
        const SG* newest = sentWith<report::GeneratorOpened, SG>();
        if (newest == nullptr) newest = sentWith<report::GeneratorChanged, SG>();
        if (newest != nullptr) {
            // The old copy stays alive until the end of this block, because the browser may still
            // use it until it has been given the new one.
            const auto old = std::exchange(copy, std::make_unique<SG>(*newest));
            browser->update_SG_Current(copy.get());
        }
        // Positions go into the copy after it was exchanged, so the new copy gets them.
        for (const auto& moved : heard<report::MorphPosition>()) copy->set_morph_position(moved.position);
    }
    test::LibraryHand hand() const { return { *browser }; }
    Heights inEngine() const { return heightsOf(generator(gate).SG_LFO_SHAPE); }
    Heights onScreen() const {
        Heights heights;
        for (int i = 0; i < hand().strip().count(); ++i) heights.push_back(heightOf(hand().item(i).shape()));
        return heights;
    }

    test::WindowRig rig;
    test::Listener window;
    std::unique_ptr<SG> copy;
    // Declared after everything it refers to, and so destroyed before it.
    std::unique_ptr<KELO_SG_EDITOR_LOAD> browser;
};

TEST_F(ShapeBrowserAndEngine, AgreeWhateverTheHandDoes) {
    open();
    // A fixed seed and a plain remainder give the same numbers on every platform, so a failing
    // step can be repeated.
    std::mt19937 random(22);
    const auto upTo = [&](std::size_t count) { return static_cast<int>(random() % count); };
    hand().drop(*hand().tiles(true)[4], 0);
    settle();
    Heights expected = inEngine();
    ASSERT_EQ(expected.size(), copy->SG_LFO_SHAPE.size());
    for (int step = 0; step < 200; ++step) {
        const auto hand = this->hand();
        const auto sets = hand.tiles(true), shapes = hand.tiles(false);
        // The list never gets empty in this test, or there would be no remainder to take.
        const auto place = upTo(expected.size());
        const Heights before = expected;
        bool canUndo = true;
        const int deed = upTo(6);
        switch (deed) {
            case 0: {
                // A dropped set replaces the whole list, wherever it lands.
                auto& set = *sets[static_cast<std::size_t>(upTo(sets.size()))];
                expected = heightsOf(set.set()->shapes);
                hand.drop(set, place);
                break;
            }
            case 1: {
                auto& shape = *shapes[static_cast<std::size_t>(upTo(shapes.size()))];
                expected[static_cast<std::size_t>(place)] = heightOf(shape.shape());
                hand.drop(shape, place);
                break;
            }
            case 2: {
                auto& shape = *shapes[static_cast<std::size_t>(upTo(shapes.size()))];
                // A full list ignores the double click, and the prediction must do the same.
                if (expected.size() < SG::maxShapes) expected.push_back(heightOf(shape.shape()));
                hand.click(shape, 2);
                canUndo = false;
                break;
            }
            case 3:
                // The last shape can't be closed. Then nothing happens and there is nothing to
                // undo.
                canUndo = expected.size() > 1;
                if (canUndo) expected.erase(expected.begin() + place);
                hand.item(place).handleCommandMessage(EditorCommand::close);
                break;
            case 4: {
                // The target counts after the shape was taken out. Moving place 0 to 2 turns 1, 2,
                // 3 into 2, 3, 1.
                const int to = upTo(expected.size()), moved = expected[static_cast<std::size_t>(place)];
                expected.erase(expected.begin() + place);
                expected.insert(expected.begin() + to, moved);
                hand.move(place, to);
                canUndo = false;
                break;
            }
            default:
                hand.click(*sets[static_cast<std::size_t>(upTo(sets.size()))]);
                canUndo = false;
        }
        settle();
        ASSERT_EQ(inEngine(), expected) << "step " << step << ", deed " << deed;
        ASSERT_EQ(onScreen(), expected) << "step " << step << ", deed " << deed;
        // About half of the deeds that can be undone are undone, so later steps start both from
        // changed lists and from restored ones.
        if (!canUndo || upTo(2) == 0) continue;
        tell(command::UndoShapes{ gate });
        show();
        expected = before;
        ASSERT_EQ(inEngine(), expected) << "undone: step " << step << ", deed " << deed;
    }
}

TEST_F(ShapeBrowserAndEngine, AgreeInTheEndWhenTheEngineAnswersLate) {
    open();
    std::mt19937 random(5);
    const auto any = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
    // The list of tiles ends with the call, but it holds only pointers, so the tile itself can be
    // returned.
    const auto anyTile = [&](bool isSet) -> test::LibraryHand::Tile& {
        const auto tiles = hand().tiles(isSet);
        return *tiles[random() % tiles.size()];
    };
    const auto anyItem = [&] { return any(hand().strip().count()); };
    // Only one of the nine deeds settles, so the browser usually acts on a list that the engine
    // has yet to confirm. The two places of a move may be drawn in either order, depending on the
    // compiler, which doesn't matter as no result is predicted.
    const std::function<void()> deeds[] = {
        [&] { hand().drop(anyTile(true), 0); },
        [&] { hand().drop(anyTile(false), any(SG::maxShapes)); },
        [&] { hand().click(anyTile(false), 2); },
        [&] { hand().click(anyTile(true)); },
        [&] { hand().item(anyItem()).handleCommandMessage(EditorCommand::close); },
        [&] { hand().move(anyItem(), anyItem()); },
        [&] { browser->Load_All_Shapes(); },
        [&] { test::pumpMessages(); },
        [&] { settle(); },
    };
    for (int step = 0; step < 400; ++step) {
        deeds[random() % std::size(deeds)]();
        browser->frame();
    }
    settle();
    browser->frame();
    // What the list should be isn't known after so many crossed messages. It only has to be the
    // same on both sides.
    EXPECT_EQ(onScreen(), inEngine());
}

}  // namespace
}  // namespace tovex

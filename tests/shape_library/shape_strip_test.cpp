// The column of shape tiles: what the mouse does to it, and which messages its owner gets.
#include "gui/shape_editor/library/shape_strip.h"
#include "gui/window/editor_command.h"
#include "tests/support/window_rig.h"

#include <gmock/gmock.h>

#include <numeric>
#include <random>

namespace tovex {
namespace {

using C = EditorCommand;
using test::mouseAt;
using testing::ElementsAre;

// Tiles stand at multiples of 100 while up to ten fit, so y = 50 is the middle of the first tile
// and y = 250 that of the third.
constexpr int width = 150, height = 100;  // of a tile

/// Acts as the panels and the engine, whose copies of the shapes arrive late. The speed of a shape serves as its name.
struct Panel : juce::Component {
    // Shapes get the speeds 1, 2, 3 and so on. A shape keeps its speed when it moves, so a list of
    // speeds tells the order.
    explicit Panel(int count = 5) {
        setVisible(true);
        engine.SG_LFO_SHAPE.assign(static_cast<std::size_t>(count), KELO_SHAPE_Store::diagonal());
        for (int i = 0; i < count; ++i)
            engine.SG_LFO_SHAPE[static_cast<std::size_t>(i)].speed = static_cast<float>(i + 1);
        // The strip has to be a child of the panel, as its messages go to its parent and are heard
        // in handleCommandMessage().
        addAndMakeVisible(tiles.strip);
        tiles.strip.setBounds(0, 0, width, 10 * height);
        tiles.strip.onReorder = [this] {
            heard.push_back(C::stripReordered);
            // Holds, from the top, the index that each shape had before. With the first of five
            // tiles dragged to the third place it is 1 2 0 3 4, and the names become 2 3 1 4 5. It
            // is empty if the order doesn't fit the shapes, and then nothing moves.
            const auto order = tiles.newOrder();
            std::vector<KELO_SHAPE_Store> sorted;
            for (const int from : order) sorted.push_back(engine.SG_LFO_SHAPE[static_cast<std::size_t>(from)]);
            if (!order.empty()) engine.SG_LFO_SHAPE = sorted, ++reorders;
        };
        answer();
    }

    void answer() {
        auto next = std::make_unique<SG>(engine);
        // The strip gets the new copy before the old one is freed by the move below. It keeps the
        // pointer, so the other way round it would look at freed memory in between.
        tiles.setGenerator(next.get());
        copy = std::move(next);
    }
    void handleCommandMessage(int command) override {
        heard.push_back(command);
        if (command == C::deleteTile)
            if (const int closed = tiles.takeClosed(); closed >= 0 && engine.SG_LFO_SHAPE.size() > 1) {
                // The name is taken before the shape is erased, since afterwards the index belongs
                // to the next one. The last remaining shape is never deleted.
                deleted = names()[static_cast<std::size_t>(closed)];
                engine.SG_LFO_SHAPE.erase(engine.SG_LFO_SHAPE.begin() + closed);
            }
        if (command == C::tilePicked) picked = tiles.strip.clicked_index;
    }

    std::vector<int> names() const {
        std::vector<int> all;
        for (const auto& shape : engine.SG_LFO_SHAPE) all.push_back(static_cast<int>(shape.speed));
        return all;
    }
    /// From the top, as they are seen.
    std::vector<int> seen() {
        std::vector<std::pair<int, int>> byPlace;
        for (int i = 0; i < tiles.count(); ++i)
            byPlace.emplace_back(tiles.tile(i)->getBounds().getCentreY(),
                                 static_cast<int>(tiles.tile(i)->shape().speed));
        // Sorts by the height at which tiles stand and not by their index, because the two differ
        // while a move hasn't been answered yet.
        std::ranges::sort(byPlace);
        std::vector<int> all;
        for (const auto& [y, name] : byPlace) all.push_back(name);
        return all;
    }
    std::vector<int> take() {
        test::pumpMessages();
        // Empties the list, so each call returns only what came since the one before.
        return std::exchange(heard, {});
    }

    void press(int y, juce::ModifierKeys keys = juce::ModifierKeys::leftButtonModifier) {
        // Kept for drag() and release(), whose mouse events also carry the place where the button
        // went down.
        pressedAt = { 20.0f, static_cast<float>(y) };
        tiles.strip.mouseDown(mouseAt(tiles.strip, pressedAt, pressedAt, keys));
    }
    void drag(int y) { tiles.strip.mouseDrag(mouseAt(tiles.strip, { 20.0f, static_cast<float>(y) }, pressedAt)); }
    void release(int y) { tiles.strip.mouseUp(mouseAt(tiles.strip, { 20.0f, static_cast<float>(y) }, pressedAt)); }
    // Ends the gliding at once, so a test needn't wait for the animation. The new order is
    // announced by then.
    void settle() { tiles.strip.endSettling(); }

    // The engine holds the true shapes and the copy what the strip was last told. They differ
    // until answer() is called. The copy is declared before the tiles, so it outlives them.
    SG engine;
    std::unique_ptr<SG> copy;
    ShapeStrip tiles;
    std::vector<int> heard;
    int deleted = 0, picked = -1, reorders = 0;
    juce::Point<float> pressedAt;
};

TEST(Strip, GivesEachItemItsHeight) {
    struct Case {
        int width, count, itemHeight;
    };
    test::WindowRig rig;
    // An item is two thirds as high as it is wide, unless that many don't fit into 1000: 150 wide
    // gives 100, 49 gives 32, and eleven items get 1000 / 11 = 90. Fractions are cut off, so
    // eleven items fill only 990.
    for (const Case& c : { Case{ 150, 1, 100 }, { 150, 10, 100 }, { 150, 11, 90 }, { 150, 12, 83 }, { 49, 10, 32 } }) {
        KELO_ARRAY strip;
        std::vector<std::unique_ptr<juce::Component>> items;
        for (int i = 0; i < c.count; ++i) strip.COMP_ADD(items.emplace_back(std::make_unique<juce::Component>()).get());
        strip.setSize(c.width, 1000);
        EXPECT_EQ(strip.get_Current_Size(), c.count * c.itemHeight);
        const juce::Rectangle<int> last(0, (c.count - 1) * c.itemHeight, c.width, c.itemHeight);
        EXPECT_EQ(items.back()->getBounds(), last) << c.width << " x " << c.count;
    }
}

TEST(Strip, PutsTheDraggedTileWhereTheHandIs) {
    struct Case {
        int from, to;
        std::vector<int> order;
    };
    // The centre of the dragged tile decides. From 50 to 250 the first tile lands in the third
    // place; from 50 to 99 its centre is still within the first 100, so nothing changes. Targets
    // far outside mean the first or the last place.
    const Case cases[] = {
        { 50, 250, { 2, 3, 1, 4, 5 } },   { 450, 110, { 1, 5, 2, 3, 4 } }, { 250, -300, { 3, 1, 2, 4, 5 } },
        { 150, 9000, { 1, 3, 4, 5, 2 } }, { 150, 165, { 1, 2, 3, 4, 5 } },  // too short a drag
        { 50, 99, { 1, 2, 3, 4, 5 } },                                      // lifted, and dropped where it was
        { 700, 50, { 1, 2, 3, 4, 5 } },                                     // from below the tiles
    };
    test::WindowRig rig;
    for (const Case& c : cases) {
        Panel panel;
        panel.press(c.from);
        panel.drag(c.to);
        panel.release(c.to);
        panel.settle();
        EXPECT_EQ(panel.names(), c.order) << c.from << " to " << c.to;
        // A drag that ends in the old order must not be announced as a new one.
        EXPECT_EQ(panel.reorders, std::ranges::is_sorted(c.order) ? 0 : 1);
        panel.answer();
        EXPECT_EQ(panel.seen(), c.order);
    }
}

TEST(Strip, AnnouncesTheOrderWhenItsTilesRest) {
    test::WindowRig rig;
    Panel panel;
    panel.press(50);
    panel.drag(250);
    panel.release(250);
    // Letting go only reports the pick. The order follows when the tiles have stopped gliding, so
    // the list is empty again before the wait below.
    EXPECT_THAT(panel.take(), ElementsAre(C::tilePicked));
    EXPECT_TRUE(test::pumpUntil([&] { return !panel.tiles.strip.isInGesture(); }));
    EXPECT_THAT(panel.heard, ElementsAre(C::stripReordered));
    EXPECT_THAT(panel.names(), ElementsAre(2, 3, 1, 4, 5));
}

TEST(Strip, HoldingATileLiftsItAndChangesNothing) {
    test::WindowRig rig;
    Panel panel;
    panel.press(150);
    // The tile is lifted after a while without any movement, which shows in its growing wider than
    // its place.
    EXPECT_TRUE(test::pumpUntil([&] { return panel.tiles.tile(1)->getWidth() > width; }));
    panel.release(150);
    EXPECT_TRUE(test::pumpUntil([&] { return !panel.tiles.strip.isInGesture(); }));
    EXPECT_EQ(panel.reorders, 0);
    EXPECT_EQ(panel.tiles.tile(1)->getBounds(), juce::Rectangle<int>(0, height, width, height));
}

TEST(Strip, APressWhileTilesGlideMeansWhatIsSeen) {
    test::WindowRig rig;
    Panel panel;
    panel.press(50);
    panel.drag(450);
    panel.release(450);  // 2 3 4 5 1
    panel.take();
    panel.press(450);
    // The press ends the gliding first. The order has to be announced before the pick, because the
    // index of the pick counts in the new order: the tile named 1 is now at 4.
    EXPECT_THAT(panel.take(), ElementsAre(C::stripReordered, C::tilePicked));
    EXPECT_EQ(panel.names()[static_cast<std::size_t>(panel.picked)], 1);
    panel.drag(50);  // and the next drag can start at once
    panel.release(50);
    panel.settle();
    EXPECT_THAT(panel.names(), ElementsAre(1, 2, 3, 4, 5));

    // The same for the parts of a tile that handle their own clicks.
    panel.press(50);
    panel.drag(450);
    panel.release(450);
    // Tile 0 keeps its index until the engine answers, while the engine already has the order 2 3
    // 4 5 1 when the message arrives. takeClosed() must therefore give 4; a 0 would delete shape
    // 2.
    panel.tiles.tile(0)->handleCommandMessage(C::close);  // the tile that shows 1
    panel.settle();
    panel.take();
    EXPECT_EQ(panel.deleted, 1);
}

TEST(Strip, KeepsTilesTextsAndDragsWhileTheGeneratorIsReplaced) {
    test::WindowRig rig;
    Panel panel(3);
    const auto* const first = panel.tiles.tile(0);
    panel.press(50);
    panel.drag(150);
    // The engine gains a fourth shape while the first tile is held over the second place.
    panel.engine.SG_LFO_SHAPE.push_back(panel.engine.SG_LFO_SHAPE[0]);
    panel.engine.SG_LFO_SHAPE[2].speed = 7.0f;
    panel.answer();
    EXPECT_EQ(panel.tiles.tile(2)->shape().speed, 7.0f) << "shapes follow at once";
    EXPECT_EQ(panel.tiles.count(), 3) << "their number doesn't while one is held";
    panel.release(150);
    panel.settle();
    // The number of tiles is put right only here, after the gesture. Tiles that remain are kept
    // and not built anew, as the comparison with the first one shows.
    panel.tiles.catchUp();
    EXPECT_EQ(panel.tiles.count(), 4);
    EXPECT_EQ(panel.tiles.tile(0), first);
    EXPECT_EQ(panel.reorders, 0) << "the order of three shapes says nothing about four";
}

TEST(Strip, LockedOrWithoutItsTilesForgetsTheGesture) {
    test::WindowRig rig;
    for (const bool isLocked : { true, false }) {
        Panel panel;
        panel.press(50);
        panel.drag(250);
        if (isLocked) {
            // Locking in the middle of a drag drops it: the release that follows must not move
            // anything, and a new press must not start a gesture.
            panel.tiles.setGridFlag(true);
            panel.release(250);
            panel.press(50);
            EXPECT_FALSE(panel.tiles.strip.isInGesture());
            panel.tiles.setGridFlag(false);
        } else {
            // The shapes are the same, but they belong to another generator. The drag was meant
            // for the old one, so its release must not reorder these.
            panel.engine.settings.ID_SG = 3;  // another generator
            panel.answer();
            panel.release(250);
        }
        panel.settle();
        EXPECT_THAT(panel.seen(), ElementsAre(1, 2, 3, 4, 5));
        EXPECT_EQ(panel.reorders, 0);
        // A gesture that was only half forgotten would swallow this drag or mix with it.
        panel.press(50);
        panel.drag(150);
        panel.release(150);
        panel.settle();
        EXPECT_THAT(panel.names(), ElementsAre(2, 1, 3, 4, 5)) << "the strip isn't stuck";
    }
}

struct Source : juce::Component, StripSource {
    // Two different numbers, so that the list of messages tells which of the two ways the strip
    // took.
    explicit Source(bool isWholeSet) : isWhole(isWholeSet) { dropId = 20001, doubleClickId = 30001; }
    bool isSet() const override { return isWhole; }
    bool isWhole;
};

TEST(Strip, TakesWhatIsDroppedOnIt) {
    struct Case {
        bool isSet;
        int y;
        std::vector<int> heard;
        int clicked;
    };
    // A curve dropped on a tile first picks it, so that the owner knows the target when the drop
    // is reported. Below the five tiles it counts as a double click, and no tile is picked. A set
    // replaces all shapes, so its place doesn't matter.
    const Case cases[] = {
        { false, 250, { C::tilePicked, 20001 }, 2 },
        { false, 700, { 30001 }, -1 },
        { true, 250, { 20001 }, -1 },
        { true, 700, { 20001 }, -1 },
    };
    test::WindowRig rig;
    for (const Case& c : cases) {
        Panel panel;
        Source source(c.isSet);
        const auto at = [&](int y) {
            return juce::DragAndDropTarget::SourceDetails({}, &source, juce::Point<int>(20, y));
        };
        KELO_ARRAY& strip = panel.tiles.strip;
        strip.itemDragEnter(at(c.y));
        strip.itemDragMove(at(c.y + 10));
        EXPECT_EQ(panel.tiles.tile(0)->isVisible(), !c.isSet) << "a set replaces all of them";
        strip.itemDropped(at(c.y));
        EXPECT_EQ(panel.take(), c.heard) << c.isSet << ' ' << c.y;
        EXPECT_EQ(strip.clicked_index, c.clicked);
        // Tiles hidden while the set was above them have to come back after the drop, even before
        // the engine has answered.
        EXPECT_TRUE(panel.tiles.tile(0)->isVisible());
    }
}

/// Random gestures, with the engine's answers in the middle of them. Each must hit the tile that it aims at, and in the
/// end strip and engine must agree.
TEST(Strip, EndsLikeTheEngineWhateverTheHandDoes) {
    test::WindowRig rig;
    Panel panel(8);
    // A fixed seed and a plain remainder give the same gestures with each standard library, which
    // the distributions of <random> don't promise. A failure can thus be repeated and found by its
    // i.
    std::mt19937 random(7);
    const auto upTo = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
    for (int i = 0; i < 8000; ++i) {
        // From -100 to 1099, so that hands also land above and below the strip.
        const int y = upTo(1200) - 100;
        switch (upTo(9)) {
            case 0:
            case 1:
                if (!panel.tiles.strip.isInGesture()) panel.answer();  // the engine is faster than the player
                panel.press(y);
                break;
            case 2:
            case 3:
                panel.drag(y);
                break;
            case 4:
                panel.release(y);
                break;
            case 5:
                panel.answer();
                break;
            case 6:
                panel.tiles.catchUp();
                break;
            case 7:
                panel.tiles.setGridFlag(upTo(4) == 0);
                break;
            default:
                // Keeps enough shapes for drags to mean something. New names start at 10, apart
                // from the first eight.
                if (panel.engine.SG_LFO_SHAPE.size() < 4) {
                    auto added = KELO_SHAPE_Store::diagonal();
                    added.speed = static_cast<float>(10 + upTo(900));
                    panel.engine.SG_LFO_SHAPE.push_back(added);
                } else if (upTo(3) == 0) {
                    // Ends any gesture and brings strip and engine into step, so that the tile
                    // aimed at stands for a shape the engine still has.
                    panel.release(y);
                    panel.settle();
                    panel.answer();
                    auto* const tile = panel.tiles.tile(upTo(panel.tiles.count()));
                    const int aimedAt = static_cast<int>(tile->shape().speed);
                    tile->handleCommandMessage(C::close);
                    // Cleared before the message arrives in take(), so that the name from an
                    // earlier round can't pass for this one.
                    panel.deleted = 0;
                    panel.take();
                    ASSERT_EQ(panel.deleted, aimedAt) << i;
                }
        }
    }
    // A locked strip takes no gestures and a held one keeps its number of tiles. Both states have
    // to end before strip and engine can be compared.
    panel.tiles.setGridFlag(false);
    panel.release(0);
    panel.settle();
    panel.answer();
    panel.tiles.catchUp();
    // Guards the test itself: if hardly any drag had counted, the comparison below would prove
    // little.
    EXPECT_GT(panel.reorders, 50);
    EXPECT_EQ(panel.seen(), panel.names());
}

/// Notes which tile asks to be drawn.
struct Repaints : juce::CachedComponentImage {
    explicit Repaints(std::vector<int>& places) : tops(places) {}
    void paint(juce::Graphics&) override {}
    // A repaint of the whole strip comes here and isn't noted; invalidate() gets those of single
    // areas. Returning false ends the repaint at the strip.
    bool invalidateAll() override { return false; }
    bool invalidate(const juce::Rectangle<int>& area) override {
        // The area is in the strip's coordinates, so a tile at y = 300 is noted as 3.
        tops.push_back(area.getY() / height);
        return false;
    }
    void releaseResources() override {}
    std::vector<int>& tops;
};

TEST(Strip, DrawsOnlyWhatIsNew) {
    test::WindowRig rig;
    Panel panel;
    juce::Image screen(juce::Image::RGB, width, height, true);
    juce::Graphics g(screen);
    const auto paintAll = [&] {
        for (int i = 0; i < panel.tiles.count(); ++i) panel.tiles.tile(i)->paint(g);
    };
    // Tiles have to be drawn once first, as "new" means different from what was drawn last.
    paintAll();
    std::vector<int> drawn;
    // The strip takes ownership of the object.
    panel.tiles.strip.setCachedComponentImage(new Repaints(drawn));

    panel.answer();
    panel.tiles.repaintAll();
    EXPECT_THAT(drawn, ElementsAre()) << "the same copy";

    panel.engine.SG_LFO_SHAPE[3].segments[0].y1 = 0.5f;
    panel.answer();
    EXPECT_THAT(drawn, ElementsAre(3));

    paintAll();
    drawn.clear();
    // Changes the copy in place, without a call of setGenerator(). With five shapes 0.5 is the
    // third one, so the mark moves from tile 0 to tile 2 and only these two are drawn.
    panel.copy->set_morph_position(0.5f);
    panel.tiles.repaintAll();
    EXPECT_THAT(drawn, ElementsAre(0, 2)) << "the current one before and now";
}

std::vector<bool> crossesOn(ShapeStrip& tiles) {
    std::vector<bool> crosses;
    for (int i = 0; i < tiles.count(); ++i)
        for (auto* const child : tiles.tile(i)->getChildren())
            if (dynamic_cast<KELO_SG_EDITOR_CLOSE*>(child) != nullptr) crosses.push_back(child->isVisible());
    return crosses;
}

TEST(Strip, OffersNoCrossForWhatTheGridEditorWorksOn) {
    test::WindowRig rig;
    Panel panel(3);
    // The end of the range makes the last of the three shapes the current one, which is the one
    // that the grid editor works on.
    panel.copy->set_morph_position(1.0f);
    for (const bool isWorking : { false, true }) {
        panel.tiles.setGridFlag(isWorking);
        // Tells each tile directly that the mouse has entered, so all crosses can show at once, as
        // no real mouse could make them.
        for (int i = 0; i < 3; ++i) panel.tiles.tile(i)->handleCommandMessage(C::tileEntered);
        EXPECT_THAT(crossesOn(panel.tiles), ElementsAre(true, true, !isWorking));
    }
}

TEST(Strip, LeavesNoCrossBehindAMenu) {
    test::WindowRig rig;
    Panel panel(3);
    const auto overTheSecond = mouseAt(panel.tiles.strip, { 20.0f, 1.5f * height });
    panel.tiles.strip.mouseMove(overTheSecond);
    panel.take();
    EXPECT_THAT(crossesOn(panel.tiles), ElementsAre(false, true, false));
    panel.tiles.strip.mouseExit(overTheSecond);  // the menu covers the strip where the mouse is
    panel.take();
    EXPECT_THAT(crossesOn(panel.tiles), ElementsAre(false, false, false));
}

juce::Label& labelOf(juce::Component& rate) {
    for (auto* const child : rate.getChildren())
        if (auto* const label = dynamic_cast<juce::Label*>(child)) return *label;
    // Returns a reference, so a missing label can't be reported as null.
    throw std::logic_error("no text");
}

TEST(TileRate, ReadsWhatIsTyped) {
    struct Case {
        const char* typed;
        float speed;
        const char* shown;
    };
    // A comma works like a point, and speeds end at 1000. Text that gives no usable number leaves
    // 1. The display is shorter than the value: 3.14159265 is kept but shown as 3.14159, and zeros
    // at the end are dropped.
    const Case cases[] = {
        { "2.5", 2.5f, "2.5" },       { "2,5", 2.5f, "2.5" }, { "1000", 1000.0f, "1000" },
        { "5000", 1000.0f, "1000" },  { "nan", 1.0f, "1" },   { "inf", 1.0f, "1" },
        { "-3", 1.0f, "1" },          { "fast", 1.0f, "1" },  { "3.14159265", 3.14159265f, "3.14159" },
        { "120.50", 120.5f, "120.5" }
    };
    test::WindowRig rig;
    for (const Case& c : cases) {
        test::Listener tile;
        KELO_SHAPE_PREVIEW_CONTAINER_RATE rate;
        tile.addAndMakeVisible(rate);
        // The synchronous notification runs before setText() returns, so the speed can be read
        // right away.
        labelOf(rate).setText(c.typed, juce::sendNotificationSync);
        EXPECT_FLOAT_EQ(rate.speed(), c.speed) << c.typed;
        EXPECT_EQ(labelOf(rate).getText(), c.shown);
        // One message for each input, even if the text was refused or rewritten.
        EXPECT_THAT(tile.take(), ElementsAre(C::tileRate));
    }
}

TEST(TileRate, TypedTextOutlivesNewCopiesOfTheGenerator) {
    test::WindowRig rig;
    Panel panel(3);
    panel.tiles.setRateDisplay(true);
    auto* const tile = panel.tiles.tile(1);
    juce::Label* label = nullptr;
    for (auto* const child : tile->getChildren())
        if (dynamic_cast<KELO_SHAPE_PREVIEW_CONTAINER_RATE*>(child) != nullptr) label = &labelOf(*child);
    ASSERT_NE(label, nullptr);

    label->showEditor();
    label->getCurrentTextEditor()->setText("12");
    // Three things now speak against the open editor: its shape count shrinks from 3 to 2, the
    // speed of its shape changes to 4, and the rates are switched off. None of them may take away
    // the text.
    panel.engine.SG_LFO_SHAPE.pop_back();
    panel.engine.SG_LFO_SHAPE[1].speed = 4.0f;
    panel.answer();
    panel.tiles.setRateDisplay(false);
    ASSERT_TRUE(tile->isTyping());
    // With true, the label returns what stands in the open editor and not the last accepted text.
    EXPECT_EQ(label->getText(true), "12");
    EXPECT_EQ(panel.tiles.count(), 3);

    // With false, the editor closes and keeps what was typed.
    label->hideEditor(false);
    panel.take();
    EXPECT_THAT(panel.tiles.takeRates(), ElementsAre(std::pair(1, 12.0f)));
    panel.tiles.catchUp();
    EXPECT_EQ(panel.tiles.count(), 2);
    // The copy still says 4, as nobody has passed the typed rate on to the engine. Catching up
    // must not put the old speed over it.
    EXPECT_EQ(label->getText(), "12");
}

}  // namespace
}  // namespace tovex

// The shape editor and the engine together: the player doesn't wait for answers, and both end with the same shapes.

#include "engine/chain/messages/drawing_messages.h"
#include "engine/chain/messages/grid_messages.h"
#include "tests/plugin/main_panel_rig.h"
#include "tests/support/random_hand.h"

#include <random>

namespace tovex {
namespace {

using C = EditorCommand;
using Keys = juce::ModifierKeys;

/// All that can be heard and drawn of a list of shapes.
std::vector<std::vector<float>> valuesOf(const std::vector<KELO_SHAPE_Store>& shapes) {
    // A shape becomes one row: start and speed, then six numbers per segment, so a shape of two
    // segments gives 14. Rows of different length never compare equal, so the number of segments
    // needs no check of its own.
    std::vector<std::vector<float>> values;
    for (const KELO_SHAPE_Store& shape : shapes) {
        values.push_back({ shape.start, shape.speed });
        for (const auto& s : shape.segments)
            values.back().insert(values.back().end(), { s.x1, s.y1, s.cx, s.cy, s.x2, s.y2 });
    }
    return values;
}

/// Empty if they are the same.
std::string differenceOf(const std::vector<KELO_SHAPE_Store>& shown, const std::vector<KELO_SHAPE_Store>& wanted) {
    // The sizes must agree before the loop below, which reads both lists at the same index.
    if (shown.size() != wanted.size())
        return std::to_string(shown.size()) + " shapes in place of " + std::to_string(wanted.size());
    const auto shownValues = valuesOf(shown), wantedValues = valuesOf(wanted);
    std::string text;
    for (std::size_t i = 0; i < shown.size(); ++i) {
        if (shownValues[i] == wantedValues[i]) continue;
        // Tells a wrong order from wrong contents. With A, B wanted and B, A shown, the text is
        // "shape 0 is number 1, shape 1 is number 0, "; a shape that equals none of the wanted
        // ones is "unknown". Of equal wanted shapes, the first is named.
        const auto other = std::ranges::find(wantedValues, shownValues[i]);
        text += "shape " + std::to_string(i) + " is " +
                (other != wantedValues.end() ? "number " + std::to_string(other - wantedValues.begin()) : "unknown") +
                ", ";
    }
    return text;
}

// Looks at direct children only, in the parent's order. The pointers are borrowed: they dangle as
// soon as the window that owns the components is closed.
template <typename Wanted>
std::vector<Wanted*> childrenOf(juce::Component& parent) {
    std::vector<Wanted*> found;
    for (juce::Component* const child : parent.getChildren())
        if (auto* const wanted = dynamic_cast<Wanted*>(child)) found.push_back(wanted);
    return found;
}

// Plays both sides of the plugin in one thread: the window's commands gather in posts, sendPosts()
// moves them to the engine's ring, play() runs the engine, and its reports go back to the window.
// A test acts on the window, calls exchange() to let some of this happen or settle() to let all of
// it happen, and then compares.
struct ShapeEditorHand : MainPanelTest {
    void SetUp() override {
        MainPanelTest::SetUp();
        openWindow();
    }
    void TearDown() override {
        closeWindow();
        MainPanelTest::TearDown();
    }

    void openWindow() {
        // Reports meant for the previous window are emptied out first, together with what they
        // carry; otherwise the new window would take them for its own.
        for (CommandRecord old; plugin->ring_engine_to_gui.pop(old);) old.reset();
        reports.clear();
        main = std::make_unique<KELO_GUI_MAIN>(*context, 2.5f);
        main->forwardTo(posts);
        main->setSize(1000, 423);
        plugin->editor_alive = true;
        settle();
        if (main->isShapeEditorOpen()) return;  // the last window left it open
        // Opening goes through the engine, so the editor exists only once its report has come
        // back. Hence the second settle() before the check.
        ASSERT_TRUE(send(*plugin, command::OpenShapeEditor{ .generator = gate }));
        settle();
        ASSERT_TRUE(main->isShapeEditorOpen());
    }
    void closeWindow() {
        // The window goes first, so that commands it posts while it closes are still in posts for
        // the next line to pass on.
        main.reset();
        sendPosts();
        hear();  // no player opens the next window before the engine has obeyed this one
        plugin->editor_alive = false;
        play();
    }
    void sendPosts() {
        std::vector<CommandRecord> commands;
        // A full ring fails the test here, since a lost command would later look like a difference
        // between the two sides.
        posts.fill_all_posts(commands);
        for (CommandRecord& each : commands) ASSERT_TRUE(plugin->ring_gui_to_engine.push(each));
    }

    /// Passes on the window's commands, plays a block, and shows the reports that the engine has sent by then.
    void exchange() {
        // Messages and the animation frame come before sendPosts(), because either may post
        // commands that belong to this block.
        test::pumpMessages();
        panel().frame(0.016f);
        sendPosts();
        // While the host is stopped, commands still enter the ring and wait there. No block is
        // played, and the window is shown nothing new.
        if (isHostStopped) return;
        play();
        main->COMMAND_execute_GUI_POST(reports);
        reports.clear();
    }
    /// Goes on until neither side has anything left to send.
    void settle() {
        // A host that a random step has stopped runs again from here, or no answer could ever
        // come.
        isHostStopped = false;
        for (int round = 0; round < 4; ++round) {  // an answer may lead to another question
            bool isAnswered = false;
            // A probe: the engine answers this command with FlashListFull. Once that report is
            // here, the engine has got as far as this command.
            ASSERT_TRUE(send(*plugin, command::RefuseShape{}));
            for (int i = 0; i < 20000 && !isAnswered; ++i) {
                play();
                for (const auto& record : reports) isAnswered |= record->as<report::FlashListFull>() != nullptr;
                main->COMMAND_execute_GUI_POST(reports);
                reports.clear();
                // The first eleven blocks run without a pause, which is enough for a quick answer.
                // After that, each block leaves a millisecond to the engine's other threads.
                if (i > 10) juce::Thread::sleep(1);
            }
            ASSERT_TRUE(isAnswered);
            // Without an open shape editor, strip() and shapeEditor() have nothing to return, so
            // the round consists of the probe alone.
            if (!main->isShapeEditorOpen()) continue;
            // A tile may still be gliding to its place, and the strip counts this as part of the
            // gesture. Comparing before it ends would read an unfinished order.
            ASSERT_TRUE(test::pumpUntil([&] { return !strip().isInGesture(); }));
            main->shapeEditor()->sendEdit();  // strokes wait some milliseconds for the next ones
            exchange();
        }
    }

    KELO_SG_EDITOR_PROPS& panel() { return *main->shapeEditor()->PROPS; }
    // Needs an open shape editor. The reference ends with the window, so fetch it again after
    // closeWindow().
    KELO_ARRAY& strip() { return *childrenOf<KELO_ARRAY>(panel()).front(); }
    std::vector<KELO_SHAPE_PREVIEW_CONTAINER*> tiles() {
        auto found = childrenOf<KELO_SHAPE_PREVIEW_CONTAINER>(strip());
        // Children need not be stored in the order in which they appear. Sorted by height, index 0
        // is the topmost tile and can be compared with shape 0.
        std::ranges::sort(found, {}, [](const auto* tile) { return tile->getY(); });
        return found;
    }
    // The engine's own list, not a copy: it changes with the next block. Take valuesOf() of it to
    // remember a state.
    const std::vector<KELO_SHAPE_Store>& shapes() const { return generator(gate).SG_LFO_SHAPE; }

    // Compares three holders of the same data: the engine, the window's copy and the tiles. It is
    // meaningful only after settle(), as the window may lag behind before. A failed ASSERT leaves
    // just this function, so a caller that must stop has to look at HasFatalFailure().
    void expectSameShapes(const std::string& where) {
        std::vector<KELO_SHAPE_Store> shown;
        for (const auto* const tile : tiles()) shown.push_back(tile->shape());
        ASSERT_EQ(differenceOf(main->generator()->SG_LFO_SHAPE, shapes()), "") << "the editor's copy, " << where;
        ASSERT_EQ(differenceOf(shown, shapes()), "") << "the strip, " << where;
        const SG_Settings &copy = main->generator()->settings, &live = generator(gate).settings;
        ASSERT_EQ(copy.SG_SHAPE_MORPH_MODE, live.SG_SHAPE_MORPH_MODE) << where;
        ASSERT_EQ(copy.SG_PENCIL_MODE, live.SG_PENCIL_MODE) << where;
        ASSERT_EQ(copy.SG_GRID_X, live.SG_GRID_X) << where;
        ASSERT_EQ(copy.SG_GRID_Y, live.SG_GRID_Y) << where;
        ASSERT_EQ(copy.SG_GRID_SNAP, live.SG_GRID_SNAP) << where;
        ASSERT_EQ(main->generator()->currentShape(), generator(gate).currentShape()) << where;
    }

    static void press(juce::Component& component, juce::Point<float> at, int keys = Keys::leftButtonModifier) {
        component.mouseDown(test::mouseAt(component, at, at, keys));
    }
    static void drag(juce::Component& component, juce::Point<float> from, juce::Point<float> to) {
        // The present position comes first, then the one where the button went down.
        component.mouseDrag(test::mouseAt(component, to, from));
    }
    static void release(juce::Component& component, juce::Point<float> at) {
        component.mouseUp(test::mouseAt(component, at));
    }
    void clickCross(std::size_t tile) {
        strip().endSettling();  // as a press on anything in a tile does
        // An index past the last tile does nothing, so callers may draw one without knowing how
        // many tiles there are.
        if (const auto all = tiles(); tile < all.size()) all[tile]->handleCommandMessage(C::close);
    }

    POST_COMMAND posts;
    bool isHostStopped = false;  // the engine neither takes commands nor answers
};

/// The engine's threads run at their own pace, so a seed repeats what the player does, but not when the engine answers.
struct RandomShapeEditorHand : ShapeEditorHand {
    void playAtRandom(unsigned seed, int steps);
};

// Draws one of 14 actions per step; an action with several case labels comes up more often, as the
// buttons do with 3 in 14. Every tenth step lets both sides finish and compares them. In between,
// commands and answers may overlap in any way.
void RandomShapeEditorHand::playAtRandom(unsigned seed, int steps) {
    std::minstd_rand random(seed);
    // The remainder is taken directly, since the results of the standard distributions differ
    // between libraries. The count must be above zero.
    const auto draw = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
    const auto placeIn = [&](const juce::Component& c) {
        return juce::Point(static_cast<float>(draw(c.getWidth())), static_cast<float>(draw(c.getHeight())));
    };
    // The state at the start, which a later step restores in the middle of the playing, as a host
    // does when it loads a project.
    const juce::MemoryBlock project = stateOf(*plugin);
    main->shapeEditor()->CURVE_GL->tools.functions.setSeed(seed);

    // The actions since the last comparison, shown when one fails. It is cleared after each
    // success, so that at most ten steps remain to be looked through.
    std::string way;
    for (int step = 0; step < steps; ++step) {
        // Fetched anew in each step, because the previous one may have replaced the whole window.
        KELO_ARRAY& column = strip();
        auto& curve = *main->shapeEditor()->CURVE_GL;
        const int action = draw(14);
        way += ' ' + std::to_string(action);
        switch (action) {
            case 0:
            case 1:
            case 2: {
                constexpr int opensFiles[] = { 25, 26, 27, 28 };
                const auto buttons = childrenOf<KELO_SG_EDITOR_BUTTON>(panel());
                KELO_SG_EDITOR_BUTTON& button =
                    *buttons[static_cast<std::size_t>(draw(static_cast<int>(buttons.size())))];
                // Buttons with these ids are not pressed; the step then passes without an action.
                if (std::ranges::count(opensFiles, button.button_id) > 0) break;
                way += '(' + std::to_string(button.button_id) + ')';
                // The answer to a question must be ready before the press that may raise it.
                prompts.isOk = draw(2) == 0;
                press(button, {}, draw(4) == 0 ? Keys::rightButtonModifier : Keys::leftButtonModifier);
                release(button, {});
                break;
            }
            case 3:
                panel().handleCommandMessage(draw(2) == 0 ? C::plus : C::plusRight);
                break;
            case 4: {
                const auto from = placeIn(column), to = placeIn(column);
                press(column, from);
                drag(column, from, to);
                if (draw(2) == 0) exchange();  // answers arrive while the tile is being dragged
                drag(column, from, placeIn(column));
                release(column, to);
                break;
            }
            case 5:
                // Often there are fewer than ten tiles. clickCross() ignores the numbers beyond
                // them.
                clickCross(static_cast<std::size_t>(draw(10)));
                break;
            case 6:
                prompts.menuId = draw(4);
                prompts.isOk = draw(2) == 0;
                press(column, placeIn(column), Keys::rightButtonModifier);
                break;
            case 7: {
                const auto all = tiles();
                auto* const tile = all[static_cast<std::size_t>(draw(static_cast<int>(all.size())))];
                childrenOf<KELO_SHAPE_PREVIEW_CONTAINER_RATE>(*tile).front()->handleCommandMessage(C::next);
                break;
            }
            case 8:
            case 9: {
                const auto from = placeIn(curve);
                press(curve, from);
                // Zero to four moves: with none, it is a plain click.
                for (int i = draw(5); i > 0; --i) {
                    drag(curve, from, placeIn(curve));
                    if (draw(3) == 0) exchange();
                }
                // One stroke in twenty loses its window while the button is down. The old curve is
                // gone then, so only the other branch may release the button.
                if (draw(20) == 0) {
                    closeWindow();
                    openWindow();
                } else {
                    release(curve, from);
                }
                break;
            }
            case 10: {
                KELO_SG_KNOB& knob = childrenOf<KELO_KNOB_SHOW>(panel()).front()->knob;
                press(knob, {});
                // Moves the knob by -100 to 99 pixels, so both directions occur.
                drag(knob, {}, { 0.0f, static_cast<float>(draw(200) - 100) });
                if (draw(2) == 0) exchange();
                release(knob, {});
                break;
            }
            case 11:
                if (draw(8) == 0) restore(*plugin, project);
                break;
            default:
                // A quarter of these steps stop the host, the others let it run. A stop lasts
                // until another such step or the next settle().
                isHostStopped = draw(4) == 0;
        }
        // An ASSERT that fails in a helper returns from that helper only; without this check the
        // loop would go on with a broken window.
        if (HasFatalFailure()) return;
        // One step in three sends nothing, so the next action comes before the engine has heard of
        // this one.
        if (draw(3) != 0) exchange();
        if (step % 10 != 9) continue;
        settle();
        for (int i = 0; i < 50 && main->generator()->currentShape() != generator(gate).currentShape(); ++i)
            settle();  // the morph glides
        expectSameShapes(way);
        // Both sides could agree on a broken shape, so each is also checked by itself.
        for (const KELO_SHAPE_Store& shape : shapes()) ASSERT_EQ(test::faultOf(shape), "") << way;
        if (HasFatalFailure()) return;
        way.clear();
    }
}

TEST_F(RandomShapeEditorHand, EndsWithTheEnginesShapesWhateverItDoes) {
    constexpr int steps = 250;
    const auto [first, end] = test::seedsFor(steps, 1);
    for (unsigned seed = first; seed != end && !HasFailure(); ++seed) {
        SCOPED_TRACE("seed " + std::to_string(seed));
        playAtRandom(seed, steps);
        TearDown();  // starts from scratch, so that each seed can be played alone
        SetUp();
    }
}

/// UNDO to the very beginning and REDO to the end, over strokes, tiles, loaded sets and sessions of the grid editor.
TEST_F(ShapeEditorHand, FindsBeginningAndEndOfAllItHasDone) {
    constexpr int steps = 25;
    const auto [first, end] = test::seedsFor(steps, 4);
    for (unsigned seed = first; seed != end && !HasFailure(); ++seed) {
        std::minstd_rand random(seed);
        const auto draw = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
        std::string way = "seed " + std::to_string(seed) + ":";
        prompts.isOk = true;
        // Taken by value, as the engine's list is about to change under it.
        const auto beginning = valuesOf(shapes());
        for (int step = 0; step < steps; ++step) {
            auto& curve = *main->shapeEditor()->CURVE_GL;
            // The last step ended with settle(), so the engine's count is also the number of
            // tiles, and the index fits both.
            const int action = draw(12), shape = draw(static_cast<int>(shapes().size()));
            way += ' ' + std::to_string(action);
            switch (action) {
                case 0:
                case 1: {
                    const auto place = [&] {  // left of the buttons: UNDO leaves an unused grid session, for good
                        // From 0 to 94 hundredths of the width, and 0 to 99 of the height.
                        return juce::Point(0.01f * static_cast<float>(draw(95) * curve.getWidth()),
                                           0.01f * static_cast<float>(draw(100) * curve.getHeight()));
                    };
                    const auto from = place(), to = place();
                    press(curve, from);
                    drag(curve, from, to);
                    release(curve, to);
                    break;
                }
                case 2:
                    main->shapeEditor()->handleCommandMessage(draw(2) == 0 ? C::rollLeft : C::flipVertical);
                    break;
                case 3:
                    panel().selectShape(shape);
                    break;
                case 4:
                    panel().handleCommandMessage(C::plus);
                    break;
                case 5:
                    clickCross(static_cast<std::size_t>(shape));
                    break;
                case 6:
                    childrenOf<KELO_SHAPE_PREVIEW_CONTAINER_RATE>(*tiles()[static_cast<std::size_t>(shape)])
                        .front()
                        ->handleCommandMessage(C::next);
                    break;
                case 7:
                    main->shapeEditor()->handleCommandMessage(draw(2) == 0 ? C::optimizeMorphs : C::simplifyMorphs);
                    break;
                case 8: {
                    auto set = std::make_unique<SG>();
                    // One to five copies of the last shape, so the number of shapes may grow or
                    // shrink.
                    set->SG_LFO_SHAPE.assign(1 + static_cast<std::size_t>(draw(5)), shapes().back());
                    // Posted like a command of the window itself. It leaves with the first
                    // exchange() in settle(), and the probes of the later rounds follow it.
                    posts.post({ command::ReplaceShapes{ gate }, CommandPayload(std::move(set)) });
                    break;
                }
                case 9:
                    posts.post({ command::LoadShape{ .generator = gate, .shape = shape, .gridX = 4 * draw(2) },
                                 CommandPayload(std::make_unique<KELO_SHAPE_Store>(shapes().front())) });
                    break;
                case 10: {
                    KELO_ARRAY& column = strip();
                    // The middle of a tile, taking tiles to be as high as the column is wide: at a
                    // width of 80, tile 0 is hit at 40 and tile 2 at 200.
                    const auto at = [&column, middle = 0.5f * static_cast<float>(column.getWidth())](int tile) {
                        return juce::Point(middle, middle * static_cast<float>(1 + 2 * tile));
                    };
                    press(column, at(0));
                    drag(column, at(0), at(shape));
                    release(column, at(shape));
                    break;
                }
                default: {
                    // A whole session with the grid editor: open it, choose a code for both
                    // levels, and leave. The engine must have opened it before the codes arrive,
                    // hence the settle() in between.
                    main->shapeEditor()->handleCommandMessage(C::gridAdd);
                    settle();
                    for (int level = 0; level < 2; ++level)
                        ASSERT_TRUE(send(*plugin,
                                         command::ChooseGridCode{ gate, level, grid::codeOf(draw(99), 1 + draw(99)) }));
                    ASSERT_TRUE(send(*plugin, command::StartGrid{ .generator = gate, .isOn = false }));
                }
            }
            settle();
            // One step in eight opens a new window, so the history has to outlive the one in which
            // it was made.
            if (draw(8) != 0) continue;
            closeWindow();
            openWindow();
        }
        const auto last = valuesOf(shapes());
        const auto goOn = [&](int command) {
            // Twice as many as there were steps: 50 for 25. This leaves room for steps that need
            // more than one UNDO, and the surplus must change nothing at either end.
            for (int i = 0; i < 2 * steps; ++i) {
                main->shapeEditor()->handleCommandMessage(command);
                settle();
            }
        };
        goOn(C::undo);
        ASSERT_EQ(valuesOf(shapes()), beginning) << way;
        expectSameShapes(way);
        goOn(C::redo);
        ASSERT_EQ(valuesOf(shapes()), last) << way;
        expectSameShapes(way);
        TearDown();  // the next seed starts from scratch
        SetUp();
    }
}

TEST_F(ShapeEditorHand, DrawsWhileTheHostMovesTheMorph) {
    auto& editor = *main->shapeEditor();
    auto& curve = *editor.CURVE_GL;
    // The height of every shape at the same place, 0.4 along the curve. One number per shape is
    // enough to see which of them a stroke has changed.
    const auto levels = [this] {
        fast_Bezier curves;
        std::vector<float> found;
        for (KELO_SHAPE_Store shape : shapes()) found.push_back(shape.get_value_at_X_Position(0.4f, &curves));
        return found;
    };
    const auto before = levels();
    const int last = static_cast<int>(before.size()) - 1;
    // The positions used below reach 1.6, which lies between shapes 1 and 2, so at least three
    // shapes are needed.
    ASSERT_GE(last, 2);
    const auto playPulse = [&](float shape, const std::function<bool()>& isShown) {
        // The control runs from 0 to 1 over all shapes. With four of them, last is 3, and 0.7
        // becomes about 0.23: between shapes 0 and 1, nearer to 1.
        control(*plugin, "Pulse").setValue(shape / static_cast<float>(last));
        for (int i = 0; i < 2000 && !isShown(); ++i) {
            exchange();
            juce::Thread::sleep(1);
        }
        EXPECT_TRUE(isShown()) << "Pulse at shape " << shape;
    };
    playPulse(0.7f, [&] { return curve.showsMorph(); });

    editor.handleCommandMessage(C::stepPencil);
    const CurveArea area(curve.getWidth(), curve.getHeight(), 0.0f, 1.0f);
    const auto from = area.at(0.4f, 0.3f), to = area.at(0.4f, 0.25f);
    press(curve, from);
    // The press alone settles which shape is drawn on, before the engine has answered.
    EXPECT_FALSE(curve.showsMorph());
    // Shape 2 is now the nearest, yet the stroke must stay on shape 1, where it began.
    control(*plugin, "Pulse").setValue(1.6f / static_cast<float>(last));  // the host doesn't wait for the stroke
    exchange();
    drag(curve, from, to);
    release(curve, to);
    settle();
    auto drawn = before;
    drawn[1] = 0.25f;  // the shape nearest to the morph's position
    EXPECT_THAT(levels(), testing::Pointwise(testing::FloatNear(0.01f), drawn));

    // Moves away to shape 0, so that the UNDO below concerns a shape other than the one that is
    // playing.
    playPulse(0.4f, [&] { return curve.showsMorph(); });
    playPulse(0.0f, [&] { return !curve.showsMorph() && main->generator()->currentShape() == 0; });
    editor.handleCommandMessage(C::undo);
    settle();
    EXPECT_THAT(levels(), testing::Pointwise(testing::FloatNear(0.001f), before)) << "other shapes have sounded since";
    EXPECT_EQ(main->generator()->currentShape(), 1) << "and shows what it has done";
    expectSameShapes("after UNDO");
}

// A knob that stands on a shape may stand between two shapes of a set with another number of them.
TEST_F(ShapeEditorHand, ShowsWhatPlaysAfterASetHasComeAndGone) {
    // The view follows the engine with a delay, so this polls for up to 2000 blocks and then
    // checks once more, to report a failure.
    const auto expectMixture = [this](bool isMixture) {
        const auto isShown = [&] { return main->shapeEditor()->CURVE_GL->showsMorph() == isMixture; };
        for (int i = 0; i < 2000 && !isShown(); ++i) {
            exchange();
            juce::Thread::sleep(1);
        }
        EXPECT_TRUE(isShown()) << isMixture;
    };
    const auto load = [this](std::vector<KELO_SHAPE_Store> loaded) {
        auto set = std::make_unique<SG>();
        set->SG_LFO_SHAPE = std::move(loaded);
        posts.post({ command::ReplaceShapes{ gate }, CommandPayload(std::move(set)) });
    };
    const auto all = shapes();
    // With one shape fewer, the same knob position means another place. A knob at 1/3 stands on
    // shape 1 of four, but at 0.67 among three, which is a mixture of shapes 0 and 1.
    load({ all.begin(), all.end() - 1 });
    expectMixture(true);
    prompts.isOk = true;
    // The full set is back, and the knob, which has not moved, stands on a shape again.
    main->shapeEditor()->handleCommandMessage(C::undo);
    settle();
    expectMixture(false);

    load({ all.begin(), all.end() - 1 });
    expectMixture(true);
    load({ all.front() });
    settle();
    while (plugin->fx_chain.editor.MORPH_LOOKS > 0) exchange();
    settle();
    expectMixture(false);  // there is nothing to mix, wherever the knob stands
}

TEST_F(ShapeEditorHand, GetsBackWhatItHasRemovedWithOneUndo) {
    const auto removeAndUndo = [&](const char* what, const std::function<void()>& remove) {
        settle();
        const auto before = valuesOf(shapes());
        remove();
        settle();
        // Makes sure that something was removed; otherwise the comparison after UNDO would pass
        // without proving anything.
        ASSERT_LT(shapes().size(), before.size()) << what;
        prompts.isOk = true;
        main->shapeEditor()->handleCommandMessage(C::undo);
        settle();
        ASSERT_EQ(valuesOf(shapes()), before) << what;
        expectSameShapes(what);
    };
    removeAndUndo("the X of a tile", [&] { clickCross(1); });
    removeAndUndo("two of them, faster than the engine", [&] {
        clickCross(0);
        // Lets the window act on the first click, but plays no block: the second click comes
        // before the engine knows of the first. One UNDO must still bring back both.
        test::pumpMessages();
        clickCross(2);
    });
    for (const int choice : { 1, 2, 3 })
        removeAndUndo("the menu of a tile", [&] {
            // Each choice starts from the full set, because the UNDO of the one before has
            // restored it.
            prompts.menuId = choice;
            const float middle = 0.5f * static_cast<float>(strip().getWidth());
            press(strip(), { middle, middle * 2.0f }, Keys::rightButtonModifier);
            test::pumpMessages();
            test::pumpMessages();
        });
}

}  // namespace
}  // namespace tovex

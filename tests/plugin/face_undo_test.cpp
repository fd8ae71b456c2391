// UNDO and REDO of the face: one for each action of the player, whatever it has moved, and nothing is left over.

#include "gui/face/geometry.h"
#include "tests/plugin/main_panel_rig.h"
#include "tests/support/random_hand.h"

#include <random>

namespace tovex {
namespace {

using Keys = juce::ModifierKeys;

// Drives the face with made-up mouse events while the test itself carries messages between window
// and engine. Gestures make the window put commands into `posts`; settle() hands them to the
// plug-in, runs it and gives its reports to the window. state() then reads the values from the
// plug-in, not from the window, and `counts` holds the latest KnobUndo report. Call settle() after
// a gesture and before reading either of them.
struct FaceUndo : MainPanelTest {
    void SetUp() override {
        MainPanelTest::SetUp();
        context->preferences[Preference::mouseWheel] = context->preferences[Preference::rightClickMenu] = true;
        openWindow();
    }
    // Also called in the middle of the random test, so the old window goes before the new one is
    // built. The engine plays once with editor_alive off and once with it on, so it can notice the
    // change. Pointers and references into the old window's elements end here.
    void openWindow() {
        main.reset();
        main = std::make_unique<KELO_GUI_MAIN>(*context, 2.5f);
        main->forwardTo(posts);
        main->setSize(1000, 423);
        plugin->editor_alive = false;
        play();
        plugin->editor_alive = true;
        play();
        for (int i = 0; i < 2000 && main->view.elements().empty(); ++i) settle();
        ASSERT_FALSE(main->view.elements().empty());
    }

    /// Goes on until neither side has anything left to send.
    void settle() {
        for (int round = 0; round < 3; ++round) {  // an answer may lead to another question
            // A round is one exchange: pending messages may post commands, the commands go to the
            // engine, and its reports go to the window. Clearing the reports at the end keeps the
            // next round from applying them twice.
            test::pumpMessages();
            std::vector<CommandRecord> commands;
            posts.fill_all_posts(commands);
            // A failed push returns from settle() alone, not from the test that called it. The
            // loop over the seeds therefore asks HasFailure() as well.
            for (CommandRecord& each : commands) ASSERT_TRUE(plugin->ring_gui_to_engine.push(each));
            hear();
            for (const auto& record : reports)
                if (const auto* const undo = record->as<report::KnobUndo>()) counts = *undo;
            main->COMMAND_execute_GUI_POST(reports);
            reports.clear();
        }
    }

    /// All that a preset would keep of what the face can change.
    std::vector<float> state() const {
        // The order is fixed, first controls and then generators, so two states can be compared
        // entry by entry. A segment added or removed changes the length, which makes the states
        // unequal too.
        std::vector<float> values;
        for (const auto& element : main->view.elements())
            if (element != nullptr && element->hostParamIndex >= 0 && face::isInPresets(*element))
                values.push_back(plugin->fx_chain.host.at(element->hostParamIndex)->position());
        for (const auto& sg : plugin->fx_chain.SGCHAIN) {
            values.push_back(static_cast<float>(sg->settings.SG_SHAPE_MORPH_MODE));
            for (const KELO_SHAPE_Store& shape : sg->SG_LFO_SHAPE) {
                values.insert(values.end(), { shape.start, shape.speed });
                for (const auto& s : shape.segments)
                    values.insert(values.end(), { s.x1, s.y1, s.cx, s.cy, s.x2, s.y2 });
            }
        }
        return values;
    }

    // x and y are fractions of the element's own rectangle. For one that begins at 100 and is 40
    // wide, x = 0.25 gives 110.
    juce::Point<float> placeOn(const FFX_Element& element, float x, float y) const {
        const auto place = face::placeOf(element, main->view.getLocalBounds().getBottomRight().toFloat());
        return { place.getX() + x * place.getWidth(), place.getY() + y * place.getHeight() };
    }
    void press(juce::Point<float> at, int keys = Keys::leftButtonModifier) {
        main->view.mouseDown(test::mouseAt(main->view, at, at, keys));
    }
    void release(juce::Point<float> at, juce::Point<float> from, int keys = Keys::leftButtonModifier) {
        main->view.mouseUp(test::mouseAt(main->view, at, from, keys));
    }
    void undo() { step(command::UndoKnob{}); }
    void redo() { step(command::RedoKnob{}); }
    // The command takes the same way as those of the window, through `posts`. When this returns,
    // both state() and `counts` are up to date.
    void step(COMMAND_POST command) {
        main->view.mouseExit(test::mouseAt(main->view));  // on the way to the button
        posts.post(std::move(command));
        settle();
    }

    POST_COMMAND posts;
    report::KnobUndo counts;
};

// Keeps its own model of the history beside the real one and compares both after each random
// action.
TEST_F(FaceUndo, TakesEachActionBackAsAWhole) {
    constexpr int steps = 120;
    const auto [first, end] = test::seedsFor(steps, 2);
    for (unsigned seed = first; seed != end && !HasFailure(); ++seed) {
        std::minstd_rand random(seed);
        // Taking the remainder, instead of using a standard distribution, makes a seed give the
        // same draws with each standard library.
        const auto draw = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
        const auto part = [&] { return 0.01f * static_cast<float>(draw(100)); };
        // The last entry of `past` is the present state, so the expected number of UNDO steps is
        // past.size() - 1. `future` has the next REDO state at its end.
        std::vector<std::vector<float>> past{ state() }, future;
        juce::String way = "seed " + juce::String(seed) + ":";
        for (int step = 0; step < steps; ++step) {
            // Fetched anew in each step, because openWindow() may have replaced the window in the
            // step before.
            const auto& elements = main->view.elements();
            const FFX_Element* element = nullptr;
            while (element == nullptr || !element->visible)
                element = elements[static_cast<std::size_t>(draw(static_cast<int>(elements.size())))].get();
            const auto at = placeOn(*element, part(), part());
            const int action = draw(9);
            way << " " << action << " " << juce::String(element->label).upToFirstOccurrenceOf(":", false, false);
            // Set back in each step, so that an item picked for an earlier menu doesn't answer a
            // prompt of this one.
            prompts.isOk = true;
            prompts.menuId = 0;
            switch (action) {
                case 0:
                case 1:
                case 2: {  // a click or a drag
                    press(at);
                    auto to = at;
                    // No drag at all makes it a plain click. Offsets run from -50 to 49 pixels and
                    // count from the place of the press, not from the last drag.
                    for (int i = draw(3); i > 0; --i) {
                        to = at + juce::Point(100.0f * part() - 50.0f, 100.0f * part() - 50.0f);
                        main->view.mouseDrag(test::mouseAt(main->view, to, at));
                        // Settling halfway lets the engine receive one gesture in several
                        // portions, which must still end up as one step.
                        if (draw(2) == 0) settle();
                    }
                    release(to, at);
                    break;
                }
                case 3:
                    if (!face::isKnob(*element)) break;  // two clicks on a switch are two actions
                    // JUCE sends a double click as two full clicks, the second with a count of 2,
                    // and calls mouseDoubleClick after its mouseUp.
                    for (const int clicks : { 1, 2 }) {
                        const auto middle = placeOn(*element, 0.3f + 0.4f * part(), 0.5f);
                        const juce::MouseEvent click(juce::Desktop::getInstance().getMainMouseSource(), middle,
                                                     Keys::leftButtonModifier, 0.0f, 0.0f, 0.0f, 0.0f, 0.0f,
                                                     &main->view, &main->view, {}, middle, {}, clicks, false);
                        main->view.mouseDown(click);
                        main->view.mouseUp(click);
                        if (clicks == 2) main->view.mouseDoubleClick(click);
                    }
                    break;
                case 4:
                    // One to three turns of the wheel are one action; leaving the view ends the
                    // series before the count is checked.
                    for (int i = 1 + draw(3); i > 0; --i)
                        main->view.mouseWheelMove(test::mouseAt(main->view, at),
                                                  { 0.0f, part() - 0.5f, false, false, false });
                    main->view.mouseExit(test::mouseAt(main->view));
                    break;
                case 5:
                case 6:
                    prompts.menuId = 1 + draw(26);
                    press(at, Keys::rightButtonModifier);
                    release(at, at, Keys::rightButtonModifier);
                    test::pumpMessages();
                    break;
                case 7:
                    // Two commands, but together they may add no more than one step.
                    main->handleCommandMessage(EditorCommand::captureAllMorphs);
                    main->handleCommandMessage(EditorCommand::applyMorphs);
                    break;
                default:
                    if (draw(4) == 0) openWindow();  // the steps outlast the window
                    // The oldest state stays in `past`, as there is nothing before it to go back
                    // to. Each state taken back moves to `future`, where the loop below finds it.
                    for (int i = draw(4); i > 0 && past.size() > 1; --i) {
                        undo();
                        future.push_back(std::move(past.back()));
                        past.pop_back();
                        ASSERT_EQ(state(), past.back()) << "UNDO after " << way;
                    }
                    for (int i = draw(4); i > 0 && !future.empty(); --i) {
                        redo();
                        past.push_back(std::move(future.back()));
                        future.pop_back();
                        ASSERT_EQ(state(), past.back()) << "REDO after " << way;
                    }
            }
            settle();
            // An action may have opened the shape editor. It is closed here so that the next step
            // meets the face again, and what this changes is judged together with the action.
            if (main->isShapeEditorOpen()) {
                if (draw(2) == 0) main->shapeEditor()->PROPS->selectShape(0);
                main->handleCommandMessage(EditorCommand::close);
                settle();
            }
            const auto now = state();
            // With three states in `past`, a count of 2 means no new step and the state must be
            // unchanged. A count of 3 is one new step, which must have changed something and drops
            // what REDO could reach. Any other count fails.
            if (counts.undoCount != static_cast<int>(past.size()) - 1) {
                ASSERT_EQ(counts.undoCount, static_cast<int>(past.size())) << "one action, one step: " << way;
                ASSERT_NE(now, past.back()) << "a step without a change: " << way << " item " << prompts.menuId;
                past.push_back(now);
                future.clear();
            }
            ASSERT_EQ(now, past.back()) << "a change without a step: " << way;
        }
        // The framework calls TearDown() once more after the test, which matches the last SetUp()
        // here.
        TearDown();  // the next seed starts from scratch
        SetUp();
    }
}

// A song calls it by a MIDI key, whatever the player is doing.
TEST_F(FaceUndo, LeavesAPresetThatHasBegunWhileAKnobWasHeld) {
    const auto& elements = main->view.elements();
    const auto knob = std::ranges::find_if(elements, [](const auto& element) {
        return element != nullptr && element->visible && face::isKnob(*element) && face::isInPresets(*element);
    });
    ASSERT_NE(knob, elements.end());
    auto& control = *plugin->fx_chain.host.at((*knob)->hostParamIndex);
    // Read before anything is touched; the end of the test expects INIT.txt to lead to this same
    // value.
    const float presets = control.position();
    control.setFromEditor(0.3f);
    settle();

    const auto at = placeOn(**knob, 0.5f, 0.5f), to = at.translated(0.0f, -30.0f);
    // The button stays down from here until after the preset has been applied, so the release
    // arrives when the knob already has its new value. Moving up by 30 pixels means a smaller y.
    press(at);
    main->view.mouseDrag(test::mouseAt(main->view, to, at));
    settle();
    ASSERT_GT(control.position(), 0.3f);
    plugin->presets.read(presetFolder().getChildFile("INIT.txt"))->applyTo(plugin->fx_chain);
    settle();
    release(to, at);
    settle();
    // Neither 0.3 nor the dragged value may come back, since both belong to the sound that the
    // preset has replaced.
    undo();
    EXPECT_EQ(control.position(), presets);
}

}  // namespace
}  // namespace tovex

// The shape editor's window against an engine that answers late.
#include "gui/shape_editor/shape_editor.h"
#include "engine/chain/messages/drawing_messages.h"
#include "engine/chain/messages/shape_messages.h"
#include "engine/dsp/toolbox/notices.h"
#include "engine/dsp/toolbox/paths.h"
#include "gui/window/editor_command.h"
#include "tests/support/full_disk.h"
#include "tests/support/random_hand.h"
#include "tests/support/system_mouse.h"
#include "tests/support/temporary_home.h"
#include "tests/support/window_rig.h"

#include <gtest/gtest.h>

#include <deque>
#include <random>

namespace tovex {
namespace {

using test::mouseAt;

// Lists of different length are unequal. The template arguments are spelled out since an algorithm
// needs one definite function.
bool drawSame(const std::vector<KELO_SHAPE_Store>& a, const std::vector<KELO_SHAPE_Store>& b) {
    return std::ranges::equal(a, b, isSameCurve<KELO_SHAPE_Store, KELO_SHAPE_Store>);
}

/// The engine's side and the main panel's: both do what they promise, but in their own time.
struct Session {
    // Ends with a first copy delivered, so the editor has something to draw on before a test
    // begins. The loop starts at 1 because the engine is expected to have one curve from the
    // outset.
    explicit Session(int shapes = 1) : editor(rig.context) {
        engine.settings.SG_MODE = SgMode::lfo;
        for (int i = 1; i < shapes; ++i) engine.SG_LFO_SHAPE.push_back(KELO_SHAPE_Store::diagonal());
        engine.Update_Morph();
        editor.setSize(1000, 400);
        sendCopy();
        deliver();
    }
    // Takes the copy away from the editor while both still exist.
    ~Session() { editor.update_SG_Current(nullptr); }

    // Applies drawn curves and drops all other commands. A stroke that carries another load count
    // than the engine's was drawn on a preset that has since been replaced, so it is ignored. The
    // number of the last stroke moves on only when the engine accepts the curve, and later copies
    // carry it.
    void obey() {  // the next block of sound
        std::vector<CommandRecord> records;
        editor.fill_all_posts(records);
        for (const CommandRecord& record : records)
            if (const auto* stroke = record->as<command::DrawShape>(); stroke != nullptr && stroke->loads == loads)
                if (engine.replaceShape(stroke->shape, *record->payload.get<ShapeStroke>()))
                    lastStroke = stroke->stroke;
    }
    // The copy is frozen here, together with the two counters. However late it is delivered, it
    // tells the state of this moment.
    void sendCopy() { underway.push_back({ std::make_unique<SG>(engine), lastStroke, loads }); }
    void deliver() {
        // During a gesture the copy stays at the front of the queue, so the order of arrival is
        // kept.
        if (underway.empty() || editor.isInGesture()) return;
        auto report = std::move(underway.front());
        underway.pop_front();
        editor.update_SG_Current(report.copy.get(), report.lastStroke, report.loads);
        // Only after the editor has its new pointer may the old copy go: this assignment deletes
        // it.
        copy = std::move(report.copy);
    }
    // Brings both sides to rest. Closing has to end the gesture first, as deliver() takes nothing
    // from the queue during one and the loop would never finish. No fresh copy is made here, so a
    // copy that agrees with the engine afterwards may owe that to the editor, which has put its
    // own strokes into it.
    void settle() {
        editor.handleCommandMessage(EditorCommand::close);  // ends a gesture and sends everything
        obey();
        while (!underway.empty()) deliver();
    }
    void loadPreset(float level) {
        // Counts up before the copy is sent, so that the copy bears the new number and strokes
        // with the old one are refused.
        ++loads;
        for (KELO_SHAPE_Store& shape : engine.SG_LFO_SHAPE) {
            shape = KELO_SHAPE_Store::diagonal();
            shape.segments[0].y1 = level;
        }
        engine.Update_Morph();
        sendCopy();
    }
    // Turns an index into a morph position: of 3 curves, number 1 is at 1 / 2 = 0.5. A single
    // curve is at 0, which also avoids dividing by zero. The editor learns of it when the copy is
    // delivered.
    void selectShape(int index) {
        const int count = static_cast<int>(engine.SG_LFO_SHAPE.size());
        engine.set_morph_position(count > 1 ? static_cast<float>(index) / static_cast<float>(count - 1) : 0.0f);
        sendCopy();
    }

    juce::Point<float> place(float x, float level) const {
        const CurveArea area(editor.CURVE_GL->getWidth(), editor.CURVE_GL->getHeight(), 0.0f, 1.0f);
        return area.at(x, level);
    }
    // Calls the view directly, without a system mouse. The place is kept, because the events of
    // drag() and release() have to name where the press was.
    void press(float x, float level) {
        pressedAt = place(x, level);
        editor.CURVE_GL->mouseDown(mouseAt(*editor.CURVE_GL, pressedAt));
    }
    void drag(float x, float level) {
        editor.CURVE_GL->mouseDrag(mouseAt(*editor.CURVE_GL, place(x, level), pressedAt));
    }
    void release(float x, float level) {
        editor.CURVE_GL->mouseUp(mouseAt(*editor.CURVE_GL, place(x, level), pressedAt));
    }

    struct Report {
        std::unique_ptr<SG> copy;
        int lastStroke, loads;
    };
    test::WindowRig rig;
    SG engine;
    int lastStroke = 0, loads = 0;
    std::deque<Report> underway;
    std::unique_ptr<SG> copy;
    // Declared after the context and the copy, so it is destroyed before them.
    KELO_SG_EDITOR_COMMON editor;
    juce::Point<float> pressedAt;
};

// Reads the engine's own curve, not a copy or what the editor shows.
float levelInEngine(Session& session, float x) {
    static fast_Bezier curves;
    return session.engine.SG_LFO_SHAPE[0].get_value_at_X_Position(x, &curves);
}

TEST(ShapeEditor, LosesNoStrokeToAnOlderCopy) {
    Session session;
    session.sendCopy();  // made before the stroke, but arrives after it
    session.press(0.3f, 0.3f);
    session.drag(0.3f, 0.9f);
    session.deliver();
    EXPECT_TRUE(session.editor.isInGesture()) << "copies wait for the end of the gesture";
    session.release(0.3f, 0.9f);
    // This older copy comes when the stroke is finished but the engine hasn't obeyed yet, so it
    // can't contain the stroke. The editor has to keep its curve all the same.
    session.deliver();
    session.settle();
    EXPECT_NEAR(levelInEngine(session, 0.3f), 0.9f, 0.01f);
    EXPECT_TRUE(drawSame(session.engine.SG_LFO_SHAPE, session.copy->SG_LFO_SHAPE));

    // The second half turns it round: now the engine is ahead. It has loaded a preset, and the
    // stroke still bears the old load count, so it has to be lost.
    session.loadPreset(0.6f);
    session.press(0.8f, 0.9f);  // before the editor knows of the new preset
    session.drag(0.8f, 0.1f);
    session.release(0.8f, 0.1f);
    session.settle();
    // Close to the start, where each curve of the new preset has the level 0.6.
    EXPECT_NEAR(levelInEngine(session, 0.01f), 0.6f, 0.01f) << "the old preset's curve isn't written into the new one";
    EXPECT_TRUE(drawSame(session.engine.SG_LFO_SHAPE, session.copy->SG_LFO_SHAPE));
}

TEST(ShapeEditor, SendsNothingWhenNothingWasDrawn) {
    Session session;
    // The middle segment has no length, as both its points are at 0.5 and 0.8. If a mere click
    // tidied that away, the curve would differ and be sent.
    session.engine.SG_LFO_SHAPE[0].segments = { { 0.0f, 0.2f, 0.5f, 0.5f, 0.5f, 0.8f },  // as in every factory curve
                                                { 0.5f, 0.8f, 0.5f, 0.5f, 0.5f, 0.8f },
                                                { 0.5f, 0.8f, 0.5f, 0.5f, 1.0f, 0.4f } };
    session.sendCopy();
    session.deliver();
    // Pressed and released on the end point without a drag in between.
    session.press(1.0f, 0.4f);
    session.release(1.0f, 0.4f);
    session.settle();
    EXPECT_EQ(session.lastStroke, 0) << "the preset would count as edited";
}

TEST(ShapeEditor, SendsTheLastStrokeOfAClosedWindow) {
    // Lives outside the block, as the records and the curves they carry are read when the session
    // is gone.
    std::vector<CommandRecord> records;
    {
        Session session;
        POST_COMMAND window;
        session.editor.forwardTo(window);
        session.press(0.3f, 0.3f);
        session.drag(0.3f, 0.9f);
        session.drag(0.3f, 0.8f);
        // Closes in the middle of the gesture, without a release. The level of the last drag, 0.8,
        // has to go out and not the 0.9 before it.
        session.editor.handleCommandMessage(EditorCommand::close);
        window.fill_all_posts(records);
    }
    const ShapeStroke* edit = nullptr;
    for (const CommandRecord& record : records)  // the end of the stroke may follow the last curve
        if (record->as<command::DrawShape>() != nullptr) edit = record->payload.get<ShapeStroke>();
    ASSERT_NE(edit, nullptr);
    EXPECT_NEAR(edit->shape.segments[0].y2, 0.8f, 0.01f);
}

TEST(ShapeEditor, TakesOverLoadedToolsWithItsOwnLaterChanges) {
    Session session;
    session.editor.PROPS->handleCommandMessage(EditorCommand::gridXUp);  // the preset that loads now will have it, too
    // Delivers a copy that says how many of the editor's own changes of settings the engine had
    // taken in when it was made. All of these bear load count 1, while the session began with 0,
    // so to the editor they belong to a newly loaded preset.
    const auto arrive = [&session](int gridX, int settings) {
        auto next = std::make_unique<SG>(session.engine);
        next->settings.SG_GRID_X = gridX;
        session.editor.update_SG_Current(next.get(), 0, 1, 0, settings);
        session.copy = std::move(next);
    };
    for (const int copies : { 1, 2 }) arrive(8 * copies, 0);  // made before the change arrived
    constexpr int all = 2;                                    // columns, and the rows that follow them
    // Now both changes are confirmed, so 24 is taken from the copy. The next copy claims 8 with
    // the same count, and the editor must write its 24 over that.
    arrive(24, all);
    EXPECT_EQ(session.copy->settings.SG_GRID_X, 24);
    arrive(8, all);
    EXPECT_EQ(session.copy->settings.SG_GRID_X, 24) << "from then on only the editor changes it";
}

TEST(ShapeEditor, KeepsANewSpeedWhenOlderCopiesArrive) {
    Session session;
    session.sendCopy();
    session.editor.PROPS->onSpeed(0, 2.0f);
    session.deliver();
    // The copy was made before the speed changed, so the 2 in it can only come from the editor.
    EXPECT_EQ(session.copy->SG_LFO_SHAPE[0].speed, 2.0f);
    session.press(0.3f, 0.3f);
    session.drag(0.3f, 0.9f);
    session.release(0.3f, 0.9f);
    session.settle();
    // Session::obey() passes on nothing but drawn curves. The speed therefore reached the engine
    // as a part of the stroke.
    EXPECT_EQ(session.engine.SG_LFO_SHAPE[0].speed, 2.0f) << "the next stroke has it, too";
}

TEST(ShapeEditor, LetsGoWhenASecondButtonIsPressed) {
    Session session;
    auto& curve = *session.editor.CURVE_GL;
    session.press(0.3f, 0.3f);
    session.drag(0.3f, 0.9f);
    // The view isn't sent an event for the second button. It has to notice the keys at its next
    // frame.
    session.rig.context.keys = juce::ModifierKeys::leftButtonModifier | juce::ModifierKeys::rightButtonModifier;
    curve.frame(0.016f);
    EXPECT_FALSE(session.editor.isInGesture());
    // These would pull the point down to 0.1 if the gesture were still on, but 0.9 has to stay.
    session.drag(0.3f, 0.1f);
    session.release(0.3f, 0.1f);
    // Lets posted commands arrive, so that a change of tool would show in the next line.
    test::pumpMessages();
    EXPECT_EQ(session.editor.PROPS->current_tool, pointTool) << "no click of the right button";
    session.settle();
    EXPECT_NEAR(levelInEngine(session, 0.3f), 0.9f, 0.01f);
}

TEST(ShapeEditor, ShowsWhatShiftDoesToGridShapesAsLongAsItIsHeld) {
    Paths::get(Folder::gridEditor).getChildFile("HELP.txt").create();  // no help: its card would move for seconds
    Session session;
    GridMarks& marks = session.engine.SG_LFO_SHAPE[0].grid;
    // Marks the curve as one still being made in the grid editor, since this is about what shift
    // does there.
    marks.isWorkedOn = true;
    marks.level = grid::variation;
    session.sendCopy();
    session.deliver();
    test::SystemMouse mouse(session.editor, 1000, 400);
    const auto done = session.editor.WLM_SCREEN->getBounds().getTopRight().translated(-20, 20);  // or CANCEL
    const auto hive = session.editor.PROPS->getPosition().translated(session.editor.PROPS->grid_panel_width / 2,
                                                                     session.editor.PROPS->gridGuides()[0]);
    test::pumpMessages();
    for (const juce::ModifierKeys keys : { juce::ModifierKeys::shiftModifier, juce::ModifierKeys::noModifiers }) {
        // Forgets earlier repaints, so that each round proves its own. The second round matters as
        // much as the first: letting go of shift has to repaint both places, too.
        mouse.stale.clear();
        juce::ModifierKeys::currentModifiers = keys;
        EXPECT_TRUE(test::pumpUntil([&] { return mouse.stale.containsPoint(done); }));
        EXPECT_TRUE(test::pumpUntil([&] { return mouse.stale.containsPoint(hive); }));
    }
}

// Plays user, engine and late copies in random order. The same seed gives the same run, so a
// failure can be repeated. Now and then it lets both sides come to rest and compares them.
void playAtRandom(unsigned seed, int rounds) {
    std::mt19937 random(seed);
    const auto below = [&](int n) { return static_cast<int>(random() % static_cast<unsigned>(n)); };
    // Steps of a thousandth, with both 0 and 1 included, so the very edges are hit as well.
    const auto fraction = [&] { return static_cast<float>(below(1001)) / 1000.0f; };
    Session session(3);
    // The editor's functions draw random numbers of their own, which have to repeat, too.
    session.editor.CURVE_GL->tools.functions.setSeed(seed);
    constexpr int commands[] = { EditorCommand::undo,       EditorCommand::redo,       EditorCommand::smooth,
                                 EditorCommand::mirror,     EditorCommand::rollRight,  EditorCommand::pointEditor,
                                 EditorCommand::stepPencil, EditorCommand::linePencil, EditorCommand::blockEditorAll,
                                 EditorCommand::simplify,   EditorCommand::decayPencil };
    for (int round = 0; round < rounds; ++round) {
        // Of twelve numbers, 0 to 2 change something on the engine's side, 3 and 4 give a command,
        // and the other seven draw a stroke.
        switch (below(12)) {
            case 0:
                session.loadPreset(fraction());
                break;
            case 1:
                session.selectShape(below(3));
                break;
            case 2:
                session.sendCopy();
                break;
            case 3:
            case 4:
                session.editor.handleCommandMessage(commands[below(static_cast<int>(std::size(commands)))]);
                break;
            default: {
                session.press(fraction(), fraction());
                for (int i = below(6); i > 0; --i) {
                    session.drag(fraction(), fraction());
                    // The engine and the copies go on in the middle of a stroke, which is where
                    // the two sides could get out of step.
                    if (below(3) == 0) session.obey();
                    if (below(3) == 0) session.deliver();
                }
                // One stroke in ten isn't released, so the next round meets a gesture that is
                // still open.
                if (below(10) != 0) session.release(fraction(), fraction());
            }
        }
        if (below(3) == 0) session.obey();
        if (below(3) == 0) session.deliver();
        // About one round in twenty goes on to the comparison. Settling more often would hide what
        // builds up while messages are late.
        if (below(20) != 0) continue;
        session.settle();
        const auto& shapes = session.engine.SG_LFO_SHAPE;
        const KELO_SHAPE stored = session.editor.CURVE_GL->tools.sheet.stored();
        const KELO_SHAPE_Store drawn(&stored);
        // Taken from the copy and not from the engine, since the copy is what the editor was told
        // to show.
        const auto current = static_cast<std::size_t>(session.copy->currentShape());
        ASSERT_TRUE(drawSame(shapes, session.copy->SG_LFO_SHAPE)) << "round " << round;
        // The third party: what is on the screen has to equal the current curve of the copy, which
        // was just found equal to the engine's.
        ASSERT_TRUE(drawSame({ drawn }, { session.copy->SG_LFO_SHAPE[current] })) << "round " << round;
        for (const KELO_SHAPE_Store& shape : shapes) ASSERT_EQ(test::faultOf(shape), "") << "round " << round;
    }
}

TEST(ShapeEditor, AgreesWithTheEngineWheneverBothRest) {
    constexpr int rounds = 500;
    const auto [first, end] = test::seedsFor(rounds, 3);
    // A failed ASSERT only leaves playAtRandom(), so the loop has to look for failures itself.
    for (unsigned seed = first; seed != end && !HasFailure(); ++seed) {
        SCOPED_TRACE("seed " + std::to_string(seed));
        playAtRandom(seed, rounds);
    }
}

#ifndef _WIN32
TEST(ShapeEditor, TellsWhenCurvesCantBeSaved) {
    // Empties the queue, so that a notice from an earlier test can't be taken for this one.
    while (takeNotice()) {
    }
    Session session(3);
    // Made after the session, whose own start isn't meant to fail, and kept until the notice has
    // come.
    const test::FullDisk full(0);
    session.editor.handleCommandMessage(EditorCommand::saveMorph);
    std::optional<Notice> notice;
    // The notice may come some time after the command, so this asks up to 1000 times with 5 ms
    // between, about 5 seconds in all.
    for (int i = 0; i < 1000 && !(notice = takeNotice()); ++i) juce::Thread::sleep(5);
    ASSERT_TRUE(notice);
    EXPECT_EQ(notice->title, "Couldn't Save Curves");
}
#endif

}  // namespace
}  // namespace tovex

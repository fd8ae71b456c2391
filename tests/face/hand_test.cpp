/*
 * Plays mouse movements on a face in a test window and compares what comes out at its two ends:
 * the text that the host has heard, and the commands for UNDO. In the host's text a name with "("
 * begins a gesture, numbers are the values sent and ")" ends it. Both records are emptied by
 * reading them, so each expectation covers what happened since the one before, and the order of
 * the calls matters. Later tests add locks, menus and lists that are exchanged during a movement,
 * and the last one mixes all this at random.
 */
#include "engine/chain/messages/shape_messages.h"
#include "engine/chain/preset.h"
#include "tests/face/face_rig.h"
#include "tests/support/system_mouse.h"
#include "tests/support/window_rig.h"

#include <gmock/gmock.h>

#include <future>
#include <random>

namespace tovex {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
constexpr int right = juce::ModifierKeys::rightButtonModifier, shift = juce::ModifierKeys::shiftModifier;
constexpr int left = juce::ModifierKeys::leftButtonModifier;

struct Hand : testing::Test {
    /// What the host has received since the last call.
    std::string heard() { return std::exchange(rig.host->heard, {}); }
    /// The steps for UNDO since the last call, such as "Talk 0.55": control and value before the movement. A "+" stands
    /// before what the same step takes back.
    std::vector<std::string> undoSteps() {
        // Other commands may be among the posts. They are passed over here, and as the posts are
        // fetched by this call, a test that needs them has to read them itself.
        std::vector<CommandRecord> commands;
        rig.view->fill_all_posts(commands);
        std::vector<std::string> steps;
        for (const auto& command : commands)
            if (const auto* step = command->as<command::StoreKnobValue>())
                steps.push_back((juce::String(step->joinsLastStep ? "+" : "") +
                                 juce::String(rig.chain.host.at(step->hostParam)->HP_NAME) + " " +
                                 juce::String(step->value, 2))
                                    .toStdString());
        return steps;
    }
    float position(std::string_view caption) const {
        return rig.chain.host.HOST_PARAMS[static_cast<std::size_t>(rig.element(caption).hostParamIndex)]->position();
    }

    test::FaceRig rig;
};

TEST_F(Hand, OneMovementIsOneGestureAndOneUndoStep) {
    rig.press("DRIVE");
    EXPECT_EQ(heard(), "") << "a press moves nothing";
    // Distances count from the press, not from the last position: 100 pixels are 0.58 of the
    // range, so 20 give 0.12 and 60 give 0.35. Adding them up would end at 1.
    for (const float up : { 20.0f, 60.0f, 100.0f }) rig.drag(0.0f, -up);
    rig.release();
    EXPECT_EQ(heard(), "Drive( 0.12 0.35 0.58 ) ");
    EXPECT_THAT(undoSteps(), ElementsAre("Drive 0.00"));

    rig.click("DRIVE");
    rig.press("MIX");
    rig.drag(0.0f, -50.0f);  // it is at its end already
    rig.release();
    rig.doubleClick("MIX");
    // A gesture begins with the first change of the value. Neither a click nor a movement against
    // the end of the range may reach the host or leave a step for UNDO.
    EXPECT_EQ(heard(), "");
    EXPECT_THAT(undoSteps(), IsEmpty());

    rig.doubleClick("DRIVE");
    EXPECT_EQ(heard(), "Drive( 0.00 ) ");
    EXPECT_THAT(undoSteps(), ElementsAre("Drive 0.58"));

    // A notch of 0.2 moves the knob by 0.075. The wheel has no release, so the gesture stays open
    // between the notches and all three share one step for UNDO.
    for (int notch = 0; notch < 3; ++notch) rig.wheel("DRIVE", 0.2f);
    EXPECT_EQ(heard(), "Drive( 0.08 0.15 0.23 ");
    rig.press("MIX");  // another press ends the movement by the wheel
    EXPECT_EQ(heard(), ") ");
    EXPECT_THAT(undoSteps(), ElementsAre("Drive 0.00"));
}

TEST_F(Hand, TouchesAKnobAgainRightAfterADrag) {
    const auto touchAgain = [&] {  // as JUCE sends it, which counts the press of the drag, too
        rig.press("DRIVE");
        rig.release();
        rig.view->mouseDoubleClick(rig.event({ .clicks = 2 }));
    };
    rig.press("DRIVE");
    rig.drag(0.0f, -50.0f);
    rig.release();
    // JUCE reports a double-click here, although its first press was a drag. Taking that at its
    // word would reset the knob that has just been set.
    touchAgain();
    EXPECT_EQ(heard(), "Drive( 0.29 ) ") << "it stays where it was put";
    touchAgain();
    EXPECT_EQ(heard(), "Drive( 0.00 ) ") << "these two are a double-click";
}

// UNDO would begin a second recording.
TEST_F(Hand, ARecordingIsNoStepToTakeBack) {
    rig.click("CATCH");
    EXPECT_EQ(heard(), "Catch( 1.00 ) ");
    EXPECT_THAT(undoSteps(), IsEmpty());
}

TEST_F(Hand, TakesAControlOverFromTheKeys) {
    KELO_HOST_PARAM& drive = *rig.chain.host.HOST_PARAMS[static_cast<std::size_t>(rig.element("DRIVE").hostParamIndex)];
    drive.setFromPlayer(0.5f);
    // This opens a gesture for the value from the player. The hand must end it before it begins
    // its own, and the later call at 2000 must not open another while the knob is held: 0.50 + 20
    // * 0.0058 = 0.62 is all that follows.
    drive.tellHostInGestures(1000);
    rig.press("DRIVE");
    rig.drag(0.0f, -20.0f);
    drive.tellHostInGestures(2000);
    rig.release();
    EXPECT_EQ(heard(), "Drive( 0.50 ) Drive( 0.62 ) ") << "a host can't store one touch within another";
}

TEST_F(Hand, GoesOnInANewListUnlessItsControlHasGone) {
    rig.press("DRIVE");
    rig.drag(0.0f, -10.0f);
    auto shifted = rig.elements();
    shifted->erase(shifted->begin());  // all others move up
    rig.view->set_FFX_List_And_Rebuilt_OPENGL(std::move(shifted));
    // The distance still counts from the press, so 100 pixels give 0.58 in the same open gesture.
    // Holding on to the old index instead would now move the neighbour of DRIVE.
    rig.drag(0.0f, -100.0f);
    EXPECT_EQ(heard(), "Drive( 0.06 0.58 ");

    // The view holds the shortened list, so DRIVE stands one place further down in this full one.
    // The entry is emptied, not erased, which leaves the others at their index.
    auto without = rig.elements();
    (*without)[static_cast<std::size_t>(rig.find("DRIVE") + 1)] = nullptr;
    rig.view->set_FFX_List_And_Rebuilt_OPENGL(std::move(without));
    // The gesture ends with the control, at the exchange of the lists. Waiting for the release
    // would be too late, as nothing is left by then to end it on.
    EXPECT_EQ(heard(), ") ");
    rig.drag(0.0f, -50.0f);
    rig.release();
    EXPECT_EQ(heard(), "");
}

TEST_F(Hand, HelpFollowsTheMouseFromAnOldListIntoANewOne) {
    test::Listener window;
    window.addAndMakeVisible(*rig.view);
    test::SystemMouse mouse(window, rig.view->getWidth(), rig.view->getHeight());
    rig.pointAt("DRIVE");
    mouse.moveTo(rig.at);
    // Drops the message about the help for DRIVE, so that the one expected below can come only
    // from leaving it.
    window.take();
    rig.view->set_FFX_List_And_Rebuilt_OPENGL(rig.elements());
    // The new list brings new elements without any movement of the mouse. What is under it has to
    // be known by index in the new list, not by an element of the old one.
    EXPECT_EQ(rig.view->hoveredElement(), rig.find("DRIVE")) << "the mouse still rests there";
    mouse.moveTo({ 1.0f, 1.0f });
    EXPECT_THAT(window.take(), ElementsAre(EditorCommand::helpChanged)) << "nothing is explained any more";
}

TEST_F(Hand, AKnobInvitesADoubleClickOnlyAsLongAsItCanTakeAStep) {
    test::SystemMouse mouse(*rig.view, rig.view->getWidth(), rig.view->getHeight());
    rig.pointAt("PULSE", { .x = 0.705f });
    // Samples the picture at rig.at. That point therefore has to be set back to PULSE before this
    // is asked again.
    const auto isInviting = [&] {  // with half a ring on its black cap
        return rig.picture().getPixelAt(juce::roundToInt(rig.at.x), juce::roundToInt(rig.at.y)).getBrightness() > 0.3f;
    };
    mouse.moveTo(rig.at);
    EXPECT_TRUE(test::pumpUntil(isInviting));

    const auto place = rig.at;
    test::pumpFor(200);  // the ring stands still
    // From here on the area that is drawn again comes from the move to SWAY alone, not from the
    // ring's appearance.
    mouse.stale.clear();
    rig.pointAt("SWAY", { .x = 0.705f });
    mouse.moveTo(rig.at);
    EXPECT_TRUE(test::pumpUntil([&] { return mouse.stale.containsPoint(place.toInt()); }))
        << "it would stay behind on the first knob";

    mouse.moveTo(rig.at = place);
    // Each double-click on this side of the knob takes one step up. At 1 no further step is
    // possible, and the ring has to go although the mouse still rests there.
    while (position("PULSE") < 1.0f) {
        mouse.click(rig.at, 2);
        mouse.rest();
    }
    EXPECT_TRUE(test::pumpUntil([&] { return !isInviting(); }));
}

TEST_F(Hand, TheBarMovesBothOfItsControls) {
    const test::Press handle{ .x = 0.97f, .y = 0.59f }, handleOfAll{ .x = 0.97f, .y = 0.5f };
    rig.doubleClick("VOICE", handle);
    // The gesture of Vowel lies within that of Talk: nesting is allowed between two controls, not
    // for the same one. The "+" makes one UNDO take back both.
    EXPECT_EQ(heard(), "Talk( 1.00 Vowel( 0.50 ) ) ");
    EXPECT_THAT(undoSteps(), ElementsAre("Talk 0.55", "+Vowel 0.35"));

    rig.press("VOICE", handleOfAll);
    rig.drag(-30.0f, 5.0f);
    rig.drag(-60.0f, 5.0f);
    rig.release();
    const std::string both = heard();
    // Two drags must still be one gesture for each of the two controls, whatever values they send
    // in between.
    EXPECT_EQ(std::count(both.begin(), both.end(), '('), 2) << both;
    EXPECT_EQ(std::count(both.begin(), both.end(), ')'), 2) << both;
    EXPECT_EQ(undoSteps().size(), 2u);
    constexpr float widest = 0.65f;  // the curve's range with TALK at its end
    // The movement covers 60 of 181 pixels, of which the first tenth doesn't count: 0.65 - 1.7 *
    // (0.331 - 0.1) = 0.26.
    EXPECT_NEAR(position("TALK"), widest - 1.7f * (60.0f / 181.0f - 0.1f), 0.01f);
}

TEST_F(Hand, TouchingASleeperWakesWhatItNeeds) {
    rig.press("MELODY");
    rig.drag(0.0f, 50.0f);
    rig.release();
    // The switch has a complete gesture of its own before the knob moves by 50 * 0.0058 = 0.29,
    // down from 0.75. Its step comes first, and the knob's joins it, so one UNDO also puts the
    // sleeper back to sleep.
    EXPECT_EQ(heard(), "Pitch( 1.00 ) Melody( 0.46 ) ");
    EXPECT_THAT(undoSteps(), ElementsAre("Pitch 0.00", "+Melody 0.75"));

    rig.click("MODE", { .x = 0.25f, .y = 0.6f });  // R, its lit key: it wakes RING and does nothing else
    EXPECT_EQ(heard(), "Ring( 1.00 ) ");
    rig.click("RING");
    EXPECT_EQ(heard(), "Ring( 0.00 ) ") << "a switch doesn't spring back";
    EXPECT_THAT(undoSteps(), ElementsAre("Ring 0.00", "Ring 1.00")) << "two clicks";

    rig.click("MODE", { .x = 0.75f, .y = 0.6f });
    // The keys of MODE are numbered 0 to 6 and R is number 1, so the value before this click was 1
    // / 6 = 0.17.
    EXPECT_THAT(undoSteps(), ElementsAre("Ring 0.00", "+Ring Mode 0.17")) << "one click";
    rig.click("RING");
    (void)undoSteps();
    rig.doubleClick("NOTE");
    // The step that wakes RING has to be the one without a "+". If a later step stood alone, UNDO
    // would take back the movement in two parts.
    for (const auto& step : undoSteps()) EXPECT_EQ(step[0] == '+', step != "Ring 0.00") << step;
    rig.wheel("NOTE", 0.1f);
    // Leaving the face ends the movement by the wheel, which no release would do.
    rig.view->mouseExit(rig.event({}));
    EXPECT_EQ(undoSteps().size(), 1u) << "UNDO isn't on the face: it must find the turn of the wheel";
}

TEST_F(Hand, ChangesNothingWhileItLearnsOrLocks) {
    // While it learns, a movement chooses a control and must not reach the host, whichever way it
    // is made: double-click, wheel, drag or click.
    rig.view->setLearning(true, {});
    rig.doubleClick("DRIVE");
    rig.wheel("DRIVE", 0.2f);
    rig.press("VOICE", { .x = 0.97f, .y = 0.59f });
    rig.drag(60.0f, 5.0f);
    rig.release();
    rig.click("HOST");
    EXPECT_EQ(heard(), "");
    rig.view->setLearning(false, {});

    rig.view->setLockMode(4);
    rig.click("DRIVE");
    rig.click("HOST");
    rig.press("DRIVE");
    rig.drag(0.0f, -17.0f);  // still a click
    rig.release();
    EXPECT_EQ(heard(), "");
    // One pixel more makes it a drag. The 17 pixels before are not lost: 18 * 0.0058 = 0.10,
    // counted from the press.
    rig.press("DRIVE");
    rig.drag(0.0f, -18.0f);
    rig.release();
    EXPECT_EQ(heard(), "Drive( 0.10 ) ");

    // A knob, a switch and a curve each bring their own menu, and the entry for the locks must be
    // in all three.
    for (const char* const place : { "DRIVE", "HOST", "GATE" }) {
        rig.prompts.menuItems.clear();
        rig.click(place, { .keys = right });
        EXPECT_TRUE(rig.prompts.menuItems.contains("Lock All")) << place;
    }
}

// The file is shared by all windows: each changes what it holds now, not what it held when the window opened.
TEST_F(Hand, LocksOfTwoWindowsAreBothKept) {
    test::FaceRig other;
    // Runs an empty job behind the one that writes the locks and waits for it. Reading the file
    // without this could find it as it was before the click.
    const auto written = [](test::FaceRig& window) {
        std::promise<void> isDone;
        window.files.run([&] { isDone.set_value(); });
        isDone.get_future().wait();
    };
    UserLocks locks;
    locks.fill(true);
    ASSERT_TRUE(_ZARN_set_all_lock_user(locks));
    // Both windows were open before the file was written. A click unlocks one control in each, and
    // if the second window wrote its own old copy, the lock changed by the first would be back.
    for (test::FaceRig* window : { &rig, &other }) {
        window->view->setLockMode(4);
        window->click(window == &rig ? "DRIVE" : "HOST");
        written(*window);
    }
    locks[static_cast<std::size_t>(rig.find("DRIVE"))] = locks[static_cast<std::size_t>(rig.find("HOST"))] = false;
    EXPECT_EQ(_ZARN_get_all_lock_user(), locks);
    // One character stands for each of the 256 locks, without separators or a line end.
    const auto file = Paths::get(Folder::preferences).getChildFile("userlock.txt").loadFileAsString();
    EXPECT_EQ(file.length(), 256);
    EXPECT_TRUE(file.containsOnly("01"));
}

TEST_F(Hand, AClickClosesTheAboutBoxAndDoesNothingElse) {
    rig.view->toggleAbout();
    rig.click("HOST");
    EXPECT_EQ(heard(), "");
    rig.click("HOST");
    EXPECT_EQ(heard(), "With Host( 1.00 ) ");
}

TEST_F(Hand, MenusAnswerToWhatIsStillThere) {
    rig.prompts.menuId = 3;
    rig.click("VOICE", { .keys = right });
    // The menu answers by a message, so nothing has happened before this call. The same gap is
    // used below to let a preset arrive between the click and the answer.
    test::pumpMessages();
    EXPECT_TRUE(rig.prompts.asked.size() == 1 && rig.prompts.asked[0].startsWith("Delete All Current Shapes?"));
    EXPECT_TRUE(rig.prompts.menuItems.contains("Apply Range To All Shapes"));
    std::vector<CommandRecord> commands;
    rig.view->fill_all_posts(commands);
    EXPECT_EQ(commands.back()->code, command::StartWithShape::code);

    rig.click("VOICE", { .keys = right });
    rig.view->update_HIDE_SHOW_FFX();  // a preset loads while the menu is open
    test::pumpMessages();
    commands.clear();
    rig.view->fill_all_posts(commands);
    // The shape that the menu was opened for may be gone, so the answer must be dropped and not be
    // applied to the one that took its place.
    EXPECT_THAT(commands, IsEmpty());
}

// Whatever the mouse does while lists, presets and modes change, each gesture that begins also ends.
TEST_F(Hand, LeavesNoGestureOpen) {
    // The fixed seed repeats the same movements in each run. The remainder is used because the
    // standard leaves the results of std::uniform_int_distribution to each library.
    std::mt19937 dice(11);
    const auto roll = [&](int n) { return static_cast<int>(dice() % static_cast<unsigned>(n)); };
    constexpr const char* captions[] = { "PITCH_LINE", "VOICE", "GATE", "MELODY", "WORD", "CHORD", "TALK", "RATE",
                                         "NOTE",       "DRIVE", "MIX",  "PITCH",  "RING", "HOST",  "MODE", "THEME" };
    constexpr int buttons[] = { left, left, left, right, left | shift };
    for (int round = 0; round < 3000; ++round) {
        const char* const caption = captions[roll(std::size(captions))];
        const test::Press press{ 0.01f * static_cast<float>(roll(100)), 0.01f * static_cast<float>(roll(100)),
                                 buttons[roll(5)] };
        rig.prompts.menuId = roll(30);
        // Cases 10 and 11 fall to the press, so presses outnumber releases. This makes lists,
        // modes and sizes change in the middle of a movement again and again.
        switch (roll(12)) {
            case 0:
                rig.release();
                break;
            case 1:
                rig.wheel(caption, 0.1f * static_cast<float>(roll(7) - 3));
                break;
            case 2:
                rig.doubleClick(caption, press);
                break;
            case 3:
                rig.view->set_FFX_List_And_Rebuilt_OPENGL(rig.elements());
                break;
            case 4:
                rig.view->update_HIDE_SHOW_FFX();
                break;
            case 5:
                rig.view->setLearning(roll(4) == 0, {});
                break;
            case 6:
                rig.view->setLockMode(roll(8));
                break;
            case 7:
                if (roll(20) == 0) rig.view->toggleAbout();
                break;
            case 8:
                rig.drag(static_cast<float>(roll(200) - 100), static_cast<float>(roll(200) - 100));
                break;
            case 9:
                if (roll(10) == 0) rig.view->setSize(400 + roll(900), 100 + roll(400));
                break;
            default:
                rig.press(caption, press);
        }
        if (roll(50) == 0) rig.picture();
        // Replaces the window, perhaps during a gesture, which the old one then has to end.
        if (roll(50) == 0) rig.open();
        test::pumpMessages();  // menus answer
    }
    // Closing the window must end the last gesture too, so it goes before the text is counted.
    rig.view = nullptr;
    int depth = 0;
    for (const char letter : rig.host->heard) {
        // The depth may exceed 1, as the bar moves two controls at once. It must not fall below 0,
        // which would be an end without a beginning.
        depth += letter == '(' ? 1 : letter == ')' ? -1 : 0;
        ASSERT_GE(depth, 0);
    }
    EXPECT_EQ(depth, 0);
    for (const auto& control : rig.chain.host.HOST_PARAMS) EXPECT_FALSE(control->HP_EDITING) << control->HP_NAME;
}

}  // namespace
}  // namespace tovex

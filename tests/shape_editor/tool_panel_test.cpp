// What the tool panel asks of the curve view and of the engine.
#include "gui/shape_editor/tool_panel.h"

#include "engine/chain/messages/shape_messages.h"
#include "tests/support/system_mouse.h"
#include "tests/support/temporary_home.h"
#include "tests/support/window_rig.h"

#include <gmock/gmock.h>

#include <sstream>

namespace tovex {
namespace {

using testing::ElementsAre;
using C = EditorCommand;
using Keys = juce::ModifierKeys;

// Plain numbers, so that they can be joined with | before they become modifier keys.
constexpr int leftClick = Keys::leftButtonModifier, rightClick = Keys::rightButtonModifier, shift = Keys::shiftModifier,
              alt = Keys::altModifier;

// Finds a button by the command of its left click. The id of a button is its row in toolButtons(),
// and if no row matches, the result is the number of rows, which belongs to no button.
int idOf(int command) {
    const auto found =
        std::ranges::find_if(toolButtons(), [&](const ToolButton& row) { return row.commands.left.id == command; });
    return static_cast<int>(found - toolButtons().begin());
}

TEST(ToolButtons, AskForWhatTheirKeysSay) {
    // This test has no rig, but the components and their posted messages need JUCE running.
    const juce::ScopedJuceInitialiser_GUI juceIsRunning;
    struct Case {
        int id, left, right, shift, alt;  // commands
        int held, released;               // what it shows then
    };
    const Case cases[] = {
        { pointTool, 5005, 5005, 5005, 5005, 1, 1 },        { snapButton, 5012, 5013, 5012, 5013, 1, 1 },
        { gridXButton, 5014, 5015, 5014, 5014, 1, 0 },      { gridLinkButton, 5018, 5019, 5018, 5019, 1, 1 },
        { morphModeButton, 5063, 5064, 5062, 5063, 1, 1 },  { firstDie, 5051, 5051, 5051, 5051, 1, 0 },
        { idOf(C::doubled), 5032, 5033, 5032, 5032, 1, 0 }, { idOf(C::simplify), 5041, 5041, 5040, 5061, 1, 0 },
    };
    for (const Case& c : cases) {
        test::Listener parent;
        KELO_SG_EDITOR_BUTTON button(c.id);
        parent.addAndMakeVisible(button);
        // Gives the state between press and release, as that is where a button that merely flashes
        // differs from one that stays lit.
        const auto press = [&](int keys) {
            button.mouseDown(test::mouseAt(button, {}, {}, keys));
            const int held = button.state();
            button.mouseUp(test::mouseAt(button));
            return held;
        };
        EXPECT_EQ(press(leftClick), c.held) << c.id;
        EXPECT_EQ(button.state(), c.released) << c.id;
        // The order has to be that of the expected list: after the left click come right, shift
        // and alt.
        for (const int keys : { rightClick, leftClick | shift, leftClick | alt }) press(keys);
        // Exactly one command for each of the four presses, so nothing is sent twice by press and
        // release.
        EXPECT_THAT(parent.take(), ElementsAre(c.left, c.right, c.shift, c.alt)) << c.id;
    }
}

TEST(Grid, StepsUpAndDownItsLadder) {
    struct Case {
        int from, up, down, fineUp, fineDown;
    };
    // Plain steps go along fixed rungs, such as 4, 6, 8, 12, 16, and fine ones count by one. From
    // 13, between two rungs, it goes up to 16 or down to 12, while fine steps give 14 and 12. Both
    // ends lead round: 64 goes up to 2, and 2 goes down to 64.
    constexpr Case cases[] = { { 1, 2, 64, 2, 64 },    { 2, 3, 64, 3, 64 },    { 3, 4, 2, 4, 2 },
                               { 4, 6, 3, 5, 3 },      { 5, 6, 4, 6, 4 },      { 12, 16, 8, 13, 11 },
                               { 13, 16, 12, 14, 12 }, { 48, 64, 32, 49, 47 }, { 50, 64, 48, 51, 49 },
                               { 63, 64, 48, 64, 62 }, { 64, 2, 48, 2, 63 } };
    for (const Case& c : cases) {
        EXPECT_EQ(stepGrid(c.from, true, false), c.up) << c.from;
        EXPECT_EQ(stepGrid(c.from, false, false), c.down) << c.from;
        EXPECT_EQ(stepGrid(c.from, true, true), c.fineUp) << c.from;
        EXPECT_EQ(stepGrid(c.from, false, true), c.fineDown) << c.from;
    }
}

struct ToolPanel : testing::Test {
    ToolPanel() {
        window.addAndMakeVisible(panel);
        panel.setBounds(0, 0, 260, 400);
        give(3);
    }
    /// A copy, as the engine sends it.
    void give(int shapes, int current = 1) {
        // The old copy is kept until this method returns, since the panel holds on to it until it
        // is given the new one below.
        const auto before = std::exchange(generator, std::make_unique<SG>());
        generator->SG_LFO_SHAPE.resize(static_cast<std::size_t>(shapes));
        generator->set_morph_position(positionOf(current, shapes));
        // The engine would know the chosen pencil and send it back. A blank copy would look as if
        // another tool had been chosen.
        if (before != nullptr) generator->settings.SG_PENCIL_MODE = before->settings.SG_PENCIL_MODE;
        panel.update_SG_Current(generator.get());
        // Forgets the commands that the copy itself has caused, so that a test sees just its own.
        window.take();
    }
    // Spreads the curves evenly from 0 to 1: number 1 of 3 is at 0.5. With a single curve there is
    // nothing to divide by.
    static float positionOf(int shape, int count) {
        return count > 1 ? static_cast<float>(shape) / static_cast<float>(count - 1) : 0.0f;
    }
    // Sets the keys without an event. The panel finds out in its next frame, so one is run at
    // once.
    void hold(int keys) {
        rig.context.keys = Keys(keys);
        panel.frame(0.016f);
    }
    /// What the engine gets, in short: the code, then the numbers of the message.
    std::vector<std::string> sent() {
        // Commands may still be waiting as posted messages, and have to be handled before the
        // records are collected.
        test::pumpMessages();
        std::vector<CommandRecord> records;
        panel.fill_all_posts(records);
        std::vector<std::string> texts;
        for (const CommandRecord& record : records) {
            std::ostringstream text;
            text << record->code;
            // Adds the fields if the record is of that type, and nothing if the pointer is null. A
            // message of a type that isn't listed below is thus its bare code, such as 1006.
            const auto add = [&](const auto* m, auto... fields) {
                if (m != nullptr) ((text << ' ' << m->*fields), ...);
            };
            add(record->as<command::SetMorphMode>(), &command::SetMorphMode::mode);
            add(record->as<command::SetPencil>(), &command::SetPencil::pencil);
            add(record->as<command::SetGridX>(), &command::SetGridX::steps);
            add(record->as<command::SetGridY>(), &command::SetGridY::steps);
            add(record->as<command::LinkGrid>(), &command::LinkGrid::isLinked);
            add(record->as<command::SetGridSnap>(), &command::SetGridSnap::isOn);
            add(record->as<command::SelectShape>(), &command::SelectShape::shape);
            add(record->as<command::DeleteShape>(), &command::DeleteShape::shape, &command::DeleteShape::storesUndo);
            add(record->as<command::AddShape>(), &command::AddShape::after, &command::AddShape::isFlat,
                &command::AddShape::height);
            texts.push_back(text.str());
        }
        return texts;
    }
    std::vector<std::string> sentAfter(int command) {
        panel.handleCommandMessage(command);
        return sent();
    }

    test::WindowRig rig;
    test::Listener window;
    std::unique_ptr<SG> generator;
    KELO_SG_EDITOR_PROPS panel{ rig.context };
};

TEST_F(ToolPanel, TellsTheEngineWhatIsChosen) {
    struct Case {
        int command, keys;
        std::vector<std::string> sent;
    };
    // One panel goes through all rows, so each starts from what the last has left. The grid begins
    // at 16, goes to 24 and back with X and Y linked, then Y alone goes to 17. Linking again sends
    // Y back to 16, the value of X.
    const Case cases[] = {
        { C::linePencil, 0, { "1077 1" } },
        { C::stepPencil, 0, { "1077 4" } },
        { C::decayPencil, 0, { "1077 2" } },
        { C::attackPencil, 0, { "1077 3" } },
        { C::blockEditorAll, 0, { "1077 5" } },
        { C::pointEditor, 0, { "1077 0" } },
        { C::snapOn, 0, { "1081 1" } },
        { C::morphLinear, 0, { "1076 2" } },
        { C::gridXUp, 0, { "1078 24", "1079 24" } },  // X and Y are linked at first
        { C::gridYDown, 0, { "1079 16", "1078 16" } },
        { C::gridLinkOff, 0, { "1080 0" } },
        { C::gridYUp, shift, { "1079 17" } },
        { C::gridLinkOn, 0, { "1080 1", "1079 16" } },
        { C::plus, 0, { "1048 1 0 0", "1006" } },
        { C::plusRight, 0, { "1048 1 1 0", "1006" } },
        { C::plusRight, alt, { "1048 1 1 0.5", "1006" } },
        { C::plusRight, alt | shift, { "1048 1 1 1", "1006" } },
    };
    for (const Case& c : cases) {
        // Set directly and not with hold(), as no frame is wanted: the command itself has to look
        // at the keys.
        rig.context.keys = Keys(c.keys);
        EXPECT_EQ(sentAfter(c.command), c.sent) << c.command;
    }
    give(10);
    EXPECT_THAT(sent(), ElementsAre("1006")) << "the copy is older than the way of melting: another one is due";
    // With ten curves, plus sends another message than the 1048 that adds one.
    EXPECT_THAT(sentAfter(C::plus), ElementsAre("1057"));
    EXPECT_THAT(window.take(), testing::IsEmpty()) << "nothing was added";
}

TEST_F(ToolPanel, HasAPlaceAndAnEffectForEachButton) {
    panel.setBounds(0, 0, 520, 800);
    // The id serves as row of the table and as index of the child, so the panel has to add its
    // buttons first and in that order.
    for (int id = 0; id < static_cast<int>(toolButtons().size()); ++id) {
        const ToolButton& row = toolButtons()[static_cast<std::size_t>(id)];
        const juce::Rectangle<int> place = panel.getChildComponent(id)->getBounds();
        EXPECT_GT(place.getWidth(), 0) << row.name;
        EXPECT_FALSE(place.intersects(panel.help.getBounds())) << row.name << " covers the help";
        // Compares with the earlier buttons only, which covers each pair once.
        for (int other = 0; other < id; ++other) {
            EXPECT_FALSE(place.intersects(panel.getChildComponent(other)->getBounds()))
                << row.name << " covers " << toolButtons()[static_cast<std::size_t>(other)].name;
        }
        for (const ToolButton::Command& command :
             { row.commands.left, row.commands.right, row.commands.shift, row.commands.alt }) {
            // 0 means that this kind of click has no command.
            if (command.id == 0) continue;
            // Two kinds of effect count: a record for the engine, or a command passed on to the
            // window.
            const bool reachesTheEngine = !sentAfter(command.id).empty();
            EXPECT_TRUE(reachesTheEngine || !window.take().empty()) << row.name << ": nothing does " << command.id;
        }
    }
}

TEST_F(ToolPanel, TurnsHeldKeysIntoToolsForAsLongAsTheyAreHeld) {
    sentAfter(C::linePencil);
    window.take();
    hold(alt);
    // The held key borrows the step pencil while the line pencil remains the chosen one. That
    // choice has to survive the new copy below, which comes while the key is still down.
    EXPECT_THAT(window.take(), ElementsAre(C::stepPencil));
    give(4);
    sent();
    hold(alt);
    hold(0);
    EXPECT_THAT(window.take(), ElementsAre(C::linePencil)) << "what was chosen, also after a new copy";
    EXPECT_TRUE(sent().empty()) << "the engine needn't know";

    // Now the chosen pencil is the one that alt stands for, so holding the key can't simply switch
    // to it.
    sentAfter(C::stepPencil);
    hold(alt);
    window.take();
    // When the keyboard is lost, no release will be seen. The panel has to return to the chosen
    // tool by itself.
    panel.forgetKeys();
    EXPECT_THAT(window.take(), ElementsAre(C::stepPencil)) << "the window has lost the keyboard";
    hold(alt);
    hold(0);
    EXPECT_EQ(panel.current_tool, pointTool) << "the pencil's own key leads out of it";
}

TEST_F(ToolPanel, TheWheelStepsTheGridUnlessItTurnsTheMorph) {
    test::SystemMouse mouse(panel, panel.getWidth(), panel.getHeight());
    // The panel has no name for this knob here, so it is found by its type.
    juce::Component* morph = nullptr;
    for (juce::Component* const child : panel.getChildren())
        if (dynamic_cast<KELO_KNOB_SHOW*>(child) != nullptr) morph = child;
    ASSERT_NE(morph, nullptr);
    const juce::Component& knob = static_cast<KELO_KNOB_SHOW*>(morph)->knob;
    mouse.moveTo(panel.getLocalPoint(&knob, knob.getLocalBounds().getCentre()).toFloat());
    mouse.wheel(0.195f);
    // The wheel was over the morph knob, so no message about the grid may go out.
    EXPECT_THAT(sent(), testing::IsEmpty());
    mouse.moveTo({ 100.0f, 250.0f });
    mouse.wheel(0.195f);
    // Away from the knob the wheel steps the grid, and both axes follow, as they are linked: 16
    // becomes 24.
    EXPECT_THAT(sent(), ElementsAre("1078 24", "1079 24"));
    sentAfter(C::gridLinkOff);
    // Looks the button up by its command and not by a fixed number, so new rows in the table don't
    // matter.
    const auto isY = [](const ToolButton& row) { return row.commands.left.id == C::gridYDown; };
    const auto y = std::ranges::find_if(toolButtons(), isY) - toolButtons().begin();
    mouse.moveTo(panel.getChildComponent(static_cast<int>(y))->getBounds().getCentre().toFloat());
    mouse.wheel(0.195f);
    // Y was at 24 from the linked step before, and the next rung is 32. X sends nothing, now that
    // the link is off.
    EXPECT_THAT(sent(), ElementsAre("1079 32")) << "over Y it steps Y";
}

/// Counts the requests to paint again.
class RepaintProbe : public juce::CachedComponentImage {
public:
    explicit RepaintProbe(int& counter) : count(counter) {}

private:
    void paint(juce::Graphics&) override {}
    // Both calls count and then return true, which lets JUCE go on with the repaint as usual.
    bool invalidateAll() override { return ++count > 0; }
    bool invalidate(const juce::Rectangle<int>&) override { return ++count > 0; }
    void releaseResources() override {}

    int& count;
};

TEST_F(ToolPanel, PaintsNothingAtRest) {
    give(10);
    // Without fading, what is left to wait for is whatever the first picture has started.
    panel.setFade(0.0f);
    (void)panel.createComponentSnapshot(panel.getLocalBounds());  // the first picture starts what fades in
    int repaints = 0, frames = 0;
    // JUCE cuts a repaint to the bounds of each parent, so a window without a size would let
    // nothing through to the counter.
    window.setSize(panel.getWidth(), panel.getHeight());
    // The window takes ownership of the probe. Repaints of the panel pass through its parent, so
    // counting there catches those of all its children as well.
    window.setCachedComponentImage(new RepaintProbe(repaints));
    FrameTicks ticks([&](float seconds) {
        panel.frame(seconds);
        ++frames;
    });
    ticks.wake();
    // Starts both counters again, lets so many frames go by and gives the repaints that came in
    // that time.
    const auto repaintsIn = [&](int count) {
        repaints = frames = 0;
        EXPECT_TRUE(test::pumpUntil([&] { return frames >= count; }));
        return repaints;
    };
    // Fades may still be running, so this waits for five frames in a row without a repaint. Only
    // then do the next ten prove that it stays quiet.
    EXPECT_TRUE(test::pumpUntil([&] { return repaintsIn(5) == 0; }));
    EXPECT_EQ(repaintsIn(10), 0);
    hold(shift);
    // The counter was 0 after the last ten frames, so what it shows now comes from the held key.
    EXPECT_GT(repaints, 0) << "SNAP lights up";
}

TEST_F(ToolPanel, DeletesWhatWasMeantAndLeavesOneWayBack) {
    give(5);
    struct Case {
        int choice, shape;
        std::vector<std::string> sent;
    };
    // Choice 1 deletes the curves before the clicked one, 2 all others and 3 those after it, while
    // 0 closes the menu. Deleting goes from the highest index down, so that those still to come
    // don't shift. Just the first message has a 1 at its end and stores an undo step, which makes
    // one undo enough for them all.
    const Case cases[] = {
        { 1, 2, { "1055 2", "1051 1 1", "1051 0 0", "1006" } },  // 1006 asks for a new copy, even if the list stays
        { 2, 2, { "1055 2", "1051 4 1", "1051 3 0", "1051 1 0", "1051 0 0", "1006" } },
        { 2, 4, { "1055 4", "1051 3 1", "1051 2 0", "1051 1 0", "1051 0 0", "1006" } },  // of the last one, too
        { 3, 2, { "1055 2", "1051 4 1", "1051 3 0", "1006" } },
        { 0, 2, { "1055 2" } },
    };
    const auto openMenu = [&](int shape) {
        // The strip of curves is the child that follows all the buttons.
        auto& strip = *panel.getChildComponent(static_cast<int>(toolButtons().size()));
        const float tileHeight = static_cast<float>(strip.getWidth()) / 1.5f;
        // The middle of the tile in height: for curve 2 that is 2.5 tiles down.
        const juce::Point<float> place(5.0f, (static_cast<float>(shape) + 0.5f) * tileHeight);
        strip.mouseDown(test::mouseAt(strip, place, place, Keys::rightButtonModifier));
    };
    for (const Case& c : cases) {
        // The answer that the menu will give, set before it opens.
        rig.prompts.menuId = c.choice;
        openMenu(c.shape);
        test::pumpMessages();
        // A second time, as handling the first messages can post others.
        test::pumpMessages();
        EXPECT_EQ(sent(), c.sent) << c.choice << ' ' << c.shape;
        give(5);
        sent();  // the panel asks for a copy that includes the click
    }
    // After the last case, with that shape still the clicked one.
    rig.prompts.menuId = 1;
    panel.handleCommandMessage(C::tileMenu);
    // The list shrinks from 5 to 4 between the opening of the menu and its answer. Choice 1 for
    // curve 2 would have deleted curves 1 and 0, which now belong to another preset, so no 1051
    // may be sent.
    give(4);
    test::pumpMessages();
    EXPECT_THAT(sent(), ElementsAre("1055 2", "1006")) << "a preset has loaded while the menu was open";
}

}  // namespace
}  // namespace tovex

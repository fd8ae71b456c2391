// What the mouse does to the widgets, and which messages their owners get.

#include "engine/chain/messages/panel_messages.h"
#include "engine/dsp/toolbox/paths.h"
#include "gui/widgets/help_panel.h"
#include "gui/widgets/knob.h"
#include "gui/widgets/level_meter.h"
#include "gui/widgets/settings_panel.h"
#include "gui/window/editor_command.h"
#include "gui/window/window_prompts.h"
#include "tests/support/system_mouse.h"
#include "tests/support/temporary_home.h"
#include "tests/support/window_rig.h"

#include <gmock/gmock.h>

#include <map>

namespace tovex {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(LevelMeter, RisesAtOnceAndHoldsItsReadingsWhileTheBarFalls) {
    MeterBallistics meter;
    // Both values lie outside 0 to 1: 1.5 shows as a full bar and -0.3 as an empty one. A step of
    // zero seconds is enough, since rising takes no time.
    meter.deliver(1.5f, -0.3f);
    meter.step(0.0f);
    EXPECT_EQ(meter.sides[0].display, 1.0f);
    EXPECT_EQ(meter.sides[1].display, 0.0f);

    struct Case {
        float seconds, bar, clip, peakDb;
    };
    // The bar falls by a fifth a second, the lamp goes out two seconds after the last full scale, and readings are held
    // for 0.625 s, since both sides use up the same time.
    for (const Case& c :
         { Case{ 0.5f, 0.9f, 0.775f, 0.0f }, { 1.0f, 0.8f, 0.525f, -1.94f }, { 4.9f, 0.02f, 0.0f, -33.98f } }) {
        // Each case starts from a copy of the risen meter, so its seconds count from the peak and
        // not from the case before. Frames last 10 ms: 0.5 s makes 50 of them, and the bar falls
        // by 0.2 * 0.5 to 0.9.
        MeterBallistics falling = meter;
        for (int frame = 0; frame < juce::roundToInt(c.seconds * 100.0f); ++frame) {
            const float before = falling.sides[0].display;
            falling.step(0.01f);
            ASSERT_LE(falling.sides[0].display, before) << "a falling bar never trembles";
        }
        EXPECT_NEAR(falling.sides[0].display, c.bar, 0.001f) << c.seconds;
        EXPECT_NEAR(falling.sides[0].clip, c.clip, 0.03f) << c.seconds;
        // At 0.5 s the reading still holds 0 dB though the bar is at 0.9. Later it follows the
        // bar: 20 * log10(0.8) is -1.94 and 20 * log10(0.02) is -33.98.
        EXPECT_NEAR(falling.sides[0].peakDb, c.peakDb, 0.2f) << c.seconds;
    }
}

// Puts one knob into a parent that collects its messages. The knob writes through valueRecord into
// the fixture's value, which is declared before the knob and therefore outlives it.
struct Knob : testing::Test {
    Knob() {
        parent.addAndMakeVisible(knob);
        knob.setBounds(0, 0, 100, 100);
        knob.valueRecord = &value;
    }
    void drag(float to) { knob.mouseDrag(test::mouseAt(knob, { 50.0f, to }, { 50.0f, 50.0f })); }

    test::WindowRig rig;
    test::Listener parent;
    KELO_SG_KNOB_VALUE value{ .value = 1.0f, .defaultValue = 0.25f };
    KELO_SG_KNOB knob;
};

TEST_F(Knob, TurnsBackAtOnceFromBeyondItsEnd) {
    knob.mouseDown(test::mouseAt(knob, { 50.0f, 50.0f }));
    // Ten pixels are worth 0.068, so the whole range takes about 147 pixels and 148 just pass the
    // end. The next 152 must leave no debt: turning back counts from the furthest point, 300, and
    // not from where the end was reached.
    drag(50.0f + 148.0f);
    EXPECT_EQ(value.value, 0.0f);
    drag(50.0f + 300.0f);
    drag(50.0f + 290.0f);
    EXPECT_NEAR(value.value, 0.068f, 1e-5f) << "ten pixels";
    knob.mouseUp(test::mouseAt(knob));
    EXPECT_THAT(parent.take(), ElementsAre(KELO_SG_KNOB::pressed, KELO_SG_KNOB::moved, KELO_SG_KNOB::moved,
                                           KELO_SG_KNOB::moved, KELO_SG_KNOB::released));
}

TEST_F(Knob, StaysWhenItIsTouchedRightAfterADrag) {
    test::SystemMouse mouse(parent, 100, 100);
    mouse.drag({ { 50.0f, 50.0f }, { 50.0f, 100.0f } });
    const float dragged = value.value;
    // This click falls where the drag was pressed, so by place and time it could count as the
    // second half of a double-click, which would reset the value to its default.
    mouse.click({ 50.0f, 50.0f });
    EXPECT_EQ(value.value, dragged);
    mouse.click({ 50.0f, 50.0f });
    EXPECT_EQ(value.value, value.defaultValue) << "the second click without a drag";
}

TEST_F(Knob, EndsEveryGestureThatItBegins) {
    value.value = 0.3f;
    std::vector<int> heard;
    // Both knobs of this test report into one list; std::exchange empties it between the parts, so
    // that each is checked against its own messages.
    const auto listen = [&](KELO_SG_KNOB& any) {
        any.valueRecord = &value;
        any.onMessage = [&](KELO_SG_KNOB::Message message) { heard.push_back(message); };
    };
    listen(knob);
    knob.mouseDoubleClick(test::mouseAt(knob));
    EXPECT_EQ(value.value, 0.25f);
    EXPECT_THAT(std::exchange(heard, {}), ElementsAre(KELO_SG_KNOB::moved, KELO_SG_KNOB::released));

    const juce::MouseWheelDetails notch{
        .deltaX = 0.0f, .deltaY = 0.1f, .isReversed = false, .isSmooth = false, .isInertial = false
    };
    knob.mouseWheelMove(test::mouseAt(knob), notch);
    EXPECT_THAT(heard, IsEmpty()) << "the wheel is off";
    knob.wheelEnabled = true;
    knob.mouseWheelMove(test::mouseAt(knob), notch);
    knob.mouseWheelMove(test::mouseAt(knob), notch);
    // A notch with deltaY 0.1 moves the value by 0.05, so two lead from the default 0.25 to 0.35.
    EXPECT_NEAR(value.value, 0.35f, 1e-6f);
    // A wheel has no release of its own. The gesture ends when wheelHold has run down to 0, and
    // the two notches share one released message.
    ASSERT_TRUE(test::pumpUntil([&] { return knob.wheelHold == 0.0f; }));
    EXPECT_THAT(std::exchange(heard, {}),
                ElementsAre(KELO_SG_KNOB::moved, KELO_SG_KNOB::moved, KELO_SG_KNOB::released));

    knob.mouseDown(test::mouseAt(knob));
    // The button is still down here, and a hidden or deleted knob can't count on a mouseUp, so it
    // has to end the gesture itself.
    knob.setVisible(false);
    EXPECT_THAT(std::exchange(heard, {}), ElementsAre(KELO_SG_KNOB::pressed, KELO_SG_KNOB::released)) << "hidden";
    {
        KELO_SG_KNOB closing;
        listen(closing);
        closing.mouseDown(test::mouseAt(closing));
    }
    EXPECT_THAT(heard, ElementsAre(KELO_SG_KNOB::pressed, KELO_SG_KNOB::released)) << "deleted";
}

TEST(Help, ShowsATextOnceAndAgainAfterAPause) {
    const test::WindowRig rig;
    KELO_HELP help;
    help.set_Current_Help("While help is off", 1);
    EXPECT_EQ(help.shownText(), "");
    help.enabled = true;
    struct Case {
        const char* text;
        int index;
        const char* shown;
    };
    // The cases run in order on one panel. A repeated number is ignored even with a new text; an
    // empty text with -1 leaves the old one standing, but lets number 2 be shown again. "How loud"
    // and "Again" get a full stop, "OK" gets none, and "Done." no second one.
    for (const Case& c : { Case{ "How loud", 1, "How loud." },
                           { "Same number", 1, "How loud." },
                           { "OK", 2, "OK" },
                           { "", -1, "OK" },
                           { "Again", 2, "Again." },
                           { "Done.", 3, "Done." } }) {
        help.set_Current_Help(c.text, c.index);
        EXPECT_EQ(help.shownText(), c.shown);
    }
}

TEST(HiddenWidgets, FadeOnWhenTheyAreSeenAgain) {
    const test::WindowRig rig;
    juce::Component window;
    window.setVisible(true);
    // Lights the widget with begin, hides the window, calls end while nothing can be seen, and
    // then waits for black. A widget whose fade stopped when it was hidden and didn't go on
    // afterwards would stay lit, and the last pumpUntil would fail.
    const auto expectRest = [&](juce::Component& widget, const std::function<void()>& begin,
                                const std::function<void()>& end) {
        window.addAndMakeVisible(widget);
        widget.setSize(200, 40);
        const auto isBlack = [&] {
            const auto picture = widget.createComponentSnapshot(widget.getLocalBounds().withTrimmedBottom(1));
            for (int y = 0; y < picture.getHeight(); ++y)
                for (int x = 0; x < picture.getWidth(); ++x)
                    if (picture.getPixelAt(x, y) != juce::Colours::black) return false;
            return true;
        };
        begin();
        test::pumpFor(250);
        EXPECT_TRUE(test::pumpUntil([&] { return !isBlack(); }));
        window.setVisible(false);
        end();
        test::pumpFor(50);
        window.setVisible(true);
        EXPECT_TRUE(test::pumpUntil(isBlack));
    };
    KELO_HELP help;
    help.plainMode = true;
    expectRest(
        help, [&] { help.set_Current_Help("How loud", 1); }, [&] { help.set_Current_Help("", -1); });
    KELO_VUMETER meter(KELO_VUMETER::output);
    expectRest(
        meter, [&] { meter.setLevels(0.1f, 0.1f); }, [] {});
}

TEST(LevelMeter, ForgetsWhatWasLoudWhileItWasHidden) {
    const test::WindowRig rig;
    KELO_VUMETER meter(KELO_VUMETER::input);
    meter.setSize(200, 40);
    // This report arrives before the meter is visible. If it were kept, the bar would still stand
    // near 0.99 after 50 ms, as it falls by a fifth a second, and the pixel in the middle would be
    // lit at 0.1 too.
    meter.setLevels(1.0f, 1.0f);
    test::pumpFor(50);
    meter.setVisible(true);
    const auto barAfterAReportOf = [&](float level) {
        meter.setLevels(level, level);
        test::pumpFor(50);
        return meter.createComponentSnapshot(meter.getLocalBounds()).getPixelAt(100, 10);
    };
    EXPECT_EQ(barAfterAReportOf(0.1f), juce::Colours::black);
    EXPECT_NE(barAfterAReportOf(1.0f), juce::Colours::black);
}

TEST(Settings, HaveACellForEachPreferenceThatTheyOffer) {
    std::map<std::pair<int, int>, const char*> cells;
    for (const PreferenceRow& row : preferenceRows()) {
        if (row.cell.row < 0) continue;
        EXPECT_TRUE(row.cell.row < 3 && row.cell.column < 5) << row.label << " lies outside";
        // When the cell is taken, emplace inserts nothing and returns the entry that was there, so
        // the message can name both labels.
        const auto& [cell, isFree] = cells.emplace(std::pair(row.cell.row, row.cell.column), row.label);
        EXPECT_TRUE(isFree) << row.label << " covers " << cell->second;
    }
}

TEST(Settings, SendWhatWasSwitchedAndTheFolderThatWasChosen) {
    test::WindowRig rig;
    test::Listener parent;
    KELO_SETTINGS settings(rig.context);
    parent.addAndMakeVisible(settings);
    settings.setSize(500, 100);
    EXPECT_EQ(settings.options[Preference::halfGlow]->getBounds(), juce::Rectangle<int>(50, 59, 85, 40));

    struct Case {
        int index;
        juce::Array<juce::File> chosen;
        juce::String text;
    };
    const auto folder = test::temporaryHome.folder;
    for (const Case& c : { Case{ Preference::hideMouse, {}, "" },
                           { Preference::exportFolder, { folder }, folder.getFullPathName() },
                           { Preference::exportFolder, {}, "" } }) {
        // Sets what the file chooser will answer; an empty list stands for a chooser closed
        // without a choice. Even then one message is sent, switched on and with an empty text.
        rig.prompts.files = c.chosen;
        auto& option = *settings.options[static_cast<std::size_t>(c.index)];
        // The folder option is pressed twice in this table, so its state is put back to make each
        // press switch it on.
        option.state = false;
        option.mouseDown(test::mouseAt(option));
        test::pumpMessages();
        test::pumpMessages();  // the answer of the chooser
        std::vector<CommandRecord> sent;
        settings.fill_all_posts(sent);
        ASSERT_EQ(sent.size(), 1u) << c.index;
        const auto* const message = sent[0]->as<command::SetPreference>();
        ASSERT_NE(message, nullptr);
        EXPECT_TRUE(message->preference == c.index && message->isOn);
        EXPECT_EQ(juce::String::fromUTF8(sent[0]->text.c_str()), c.text);
    }
    auto& option = *settings.options[Preference::mouseWheel];
    option.mouseEnter(test::mouseAt(option));
    EXPECT_EQ(textOf(parent.helpLine), "Use the mouse wheel to control knobs.");
}

// The JUCE initialiser comes first, so the message manager exists before the components and
// outlives them. The prompts are added without being shown, since they appear by themselves when a
// box is asked for.
struct Boxes : testing::Test {
    Boxes() {
        window.setSize(500, 200);
        window.addChildComponent(prompts);
        prompts.setBounds(window.getLocalBounds());
    }
    const juce::ScopedJuceInitialiser_GUI juceIsRunning;
    juce::Component window;
    WindowPrompts prompts;
};

TEST_F(Boxes, AppearOneAtATimeAndAnswerOnlyWindowsThatStillExist) {
    std::vector<juce::String> heard;
    auto gone = std::make_unique<juce::Component>();
    const auto note = [&](const char* who) {
        return [&heard, who](bool isOk) { heard.push_back(who + juce::String(isOk ? " ok" : " no")); };
    };
    prompts.confirm(window, "Delete", "a", note("a"));
    prompts.confirm(window, "Delete", "a", note("again"));  // a second, impatient click
    prompts.confirm(*gone, "Delete", "b", note("b"));
    prompts.askText(window, "Name", "c", "Haze", [&](const juce::String& text) { heard.push_back(text); });
    prompts.askText(window, "Name", "d", "Dust", [&](const juce::String& text) { heard.push_back(text); });
    gone.reset();
    // The three answers go to a, c and d. The repeated question was refused while a was still
    // open, which puts its "no" first in the list. The question for b disappears with its window,
    // and the "no" to d calls nothing.
    for (const bool isOk : { true, true, false }) {
        ASSERT_TRUE(prompts.isVisible());
        EXPECT_EQ(prompts.getNumChildComponents(), 1);
        EXPECT_TRUE(window.getLocalBounds().contains(prompts.getChildComponent(0)->getBounds()));
        prompts.handleCommandMessage(isOk);
    }
    EXPECT_FALSE(prompts.isVisible()) << "the window is free again";
    EXPECT_THAT(heard, ElementsAre("again no", "a ok", "Haze"));
}

// A stranger's archive may bring a megabyte to read: laying all of it out would hold the host for minutes.
TEST_F(Boxes, ShowTheBeginningOfAnEndlessText) {
    prompts.inform(window, "Update", juce::String::repeatedString("a\n", 200000));
    const juce::Viewport* text = nullptr;
    for (auto* const child : prompts.getChildComponent(0)->getChildren())
        if (text == nullptr) text = dynamic_cast<const juce::Viewport*>(child);
    ASSERT_NE(text, nullptr);
    EXPECT_GT(text->getViewedComponent()->getHeight(), window.getHeight()) << "it scrolls";
    // Laid out in full, 200000 lines would pass this limit even at three pixels each.
    EXPECT_LT(text->getViewedComponent()->getHeight(), 500000);
}

// Some answers open a file manager. While that starts, the host may close the window.
TEST_F(Boxes, SurviveAnAnswerThatClosesTheWindow) {
    auto closing = std::make_unique<WindowPrompts>();
    // The callback deletes the object whose handleCommandMessage is still running, so that method
    // must not touch a member after the answer.
    closing->confirm(window, "Show", "", [&](bool) { closing.reset(); });
    closing->handleCommandMessage(true);
    EXPECT_EQ(closing, nullptr);
}

TEST_F(Boxes, TakeTheKeysOnlyFromAPlayerWhoIsAnswering) {
    const auto takesKeys = [&] { return prompts.getChildComponent(0)->getWantsKeyboardFocus(); };
    prompts.inform(window, "Disk full", "");
    EXPECT_FALSE(takesKeys()) << "the next key may be meant for the host";
    prompts.handleCommandMessage(true);
    // The second box opens from inside the answer to the first. The player has just been typing,
    // so it may take the keys, although the same kind of box on its own doesn't.
    prompts.askText(window, "Name", "", "", [&](const juce::String&) { prompts.inform(window, "Too short", ""); });
    prompts.handleCommandMessage(true);
    EXPECT_TRUE(takesKeys());
}

}  // namespace
}  // namespace tovex

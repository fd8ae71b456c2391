// What all panels rely on: frames, file jobs, fonts, the mouse wheel.

#include "gui/window/animation.h"
#include "gui/window/dead_keys.h"
#include "gui/window/file_worker.h"
#include "gui/window/look.h"
#include "gui/window/wheel_notches.h"
#include "tests/support/message_loop.h"

#include <gtest/gtest.h>

#include <set>

namespace tovex {
namespace {

class Helpers : public testing::Test {
protected:
    const juce::ScopedJuceInitialiser_GUI juceIsRunning;
};

TEST_F(Helpers, FramesRunUntilPutToSleepAndSurviveADeletedNeighbour) {
    int frames = 0;
    // The first frame of ticks deletes this neighbour, which is awake and due as well, so it
    // vanishes while the frame is still being handed out.
    auto neighbour = std::make_unique<FrameTicks>([](float) { FAIL() << "was deleted before its turn"; });
    FrameTicks ticks([&](float seconds) {
        // However long the message loop was held up, a frame reports at most a tenth of a second.
        EXPECT_LE(seconds, 0.1f);
        neighbour.reset();
        if (++frames == 3) ticks.sleep();
    });
    ticks.wake();
    neighbour->wake();
    ASSERT_TRUE(test::pumpUntil([&] { return !ticks.isAwake(); }));
    EXPECT_EQ(frames, 3);
    ticks.wake();
    EXPECT_TRUE(test::pumpUntil([&] { return frames > 3; })) << "awake again";
}

// In the other order each frame would show old values, and be drawn again a moment later.
TEST_F(Helpers, NewValuesAreReadBeforeDrawing) {
    std::string order;
    FrameTicks drawing([&](float) { order += 'd'; });
    FrameTicks reading([&](float) { order += 'r'; }, FrameTicks::Turn::first);
    // Drawing is created and woken first, so that "rd" can only come from Turn::first and not from
    // the order of waking.
    drawing.wake();
    reading.wake();
    ASSERT_TRUE(test::pumpUntil([&] { return order.size() >= 4; }));
    EXPECT_EQ(order.substr(0, 4), "rdrd");
}

// Reports and waiting clicks are handled in the middle of a frame.
TEST_F(Helpers, WhatAFrameWakesFadesToItsEnd) {
    Fade light{ 1.0f, 1.0f, 20.0f };
    FrameTicks fading([&](float seconds) {
        if (!light.step(false, seconds)) fading.sleep();
    });
    FrameTicks reading(
        [&](float) {
            // Waking another ticker from inside a frame must work, even though reading goes to
            // sleep in the same call. After that fading runs until step returns false, with the
            // value at exactly 0.
            fading.wake();
            reading.sleep();
        },
        FrameTicks::Turn::first);
    reading.wake();
    ASSERT_TRUE(test::pumpUntil([&] { return !reading.isAwake() && !fading.isAwake(); }));
    EXPECT_EQ(light.value, 0.0f);
}

// Turns a text into its outline at a height of 20, so that glyphs can be compared by shape instead
// of by the name of their font.
juce::Path outlineOf(const juce::String& text) {
    juce::GlyphArrangement line;
    line.addLineOfText(editorFont(FontRole::menu, 20.0f), text, 0.0f, 0.0f);
    juce::Path outline;
    line.createPath(outline);
    return outline;
}

#if JUCE_LINUX || JUCE_WINDOWS
TEST_F(Helpers, LettersOfOtherScriptsComeFromTheSystem) {
    if (!juce::Font::findAllTypefaceNames().contains("Droid Sans Fallback")) GTEST_SKIP() << "no such font here";
    // A font without these signs would draw the same box for both, and U+FFFF, which is no
    // character, shows what that box looks like.
    const auto night = outlineOf(juce::String::fromUTF8("夜"));
    EXPECT_FALSE(night == outlineOf(juce::String::fromUTF8("の")));
    EXPECT_FALSE(night == outlineOf(juce::String::charToString(0xFFFF))) << "a box";
}
#endif

TEST_F(Helpers, WhatFollowsAnEmojiIsDrawnBesideIt) {
    const auto name = outlineOf(juce::String::fromUTF8("🎹x"));
    EXPECT_FALSE(name == outlineOf(juce::String::fromUTF8("🎹")));
    EXPECT_LT(name.getBounds().getRight(), 60.0f) << "three times as far as letters are high";
}

TEST_F(Helpers, FileJobsRunInOrderAndAnswerOnlyWindowsThatStillExist) {
    std::vector<int> done, answers;
    auto gone = std::make_unique<juce::Component>();
    juce::Component asker;
    {
        // The end of this block destroys the worker, which has to finish the waiting jobs first.
        // Job 1 runs although its asker is deleted; just its answer is dropped.
        FileWorker files;
        files.run(
            *gone, [&] { done.push_back(1); }, [] { FAIL() << "the asker has gone"; });
        files.run(
            asker, [&] { return done.push_back(2), 2; }, [&](int answer) { answers.push_back(answer); });
        files.run([&] { done.push_back(3); });
        gone.reset();
    }
    EXPECT_EQ(done, (std::vector{ 1, 2, 3 })) << "closing loses no job";
    EXPECT_TRUE(answers.empty()) << "answers arrive as messages";
    test::pumpMessages();
    EXPECT_EQ(answers, std::vector{ 2 });
}

TEST(WheelNotches, ActAtTheFirstNotchAndOnceForEachEvent) {
    struct Case {
        const char* what;
        std::vector<float> sent;
        std::vector<int> notches;
        bool isReversed = false;
    };
    // A single event of 0.1953 is a notch, but three of 0.06 make 0.18 and are none; the fourth
    // brings 0.24 and acts. Turning back drops what was collected: 0.15 is forgotten, and -0.1
    // twice gives -1. One event gives one notch at most, even at 2.8.
    const Case cases[] = {
        { "Linux", { 0.1953f, 0.1953f, -0.1953f }, { 1, 1, -1 } },
        { "Windows, also turned fast", { 0.47f, -0.47f, 2.8f, 0.47f }, { 1, -1, 1, 1 } },
        { "a trackpad", { 0.06f, 0.06f, 0.06f, 0.06f, 0.06f }, { 0, 0, 0, 1, 0 } },
        { "a trackpad turned back", { 0.15f, -0.1f, -0.1f }, { 0, 0, -1 } },
        { "sideways", { 0.15f, 0.0f }, { 0, 0 } },
        { "with the direction reversed by the system", { 0.2f }, { -1 }, true },
    };
    for (const Case& c : cases) {
        WheelNotches wheel;
        std::vector<int> notches;
        for (const float way : c.sent) notches.push_back(wheel.turn({ 0.0f, way, c.isReversed, true, false }));
        EXPECT_EQ(notches, c.notches) << c.what;
    }
}

TEST_F(Helpers, EveryRoleHasAFontOfItsOwnThatIsAsHighAsAsked) {
    std::set<juce::String> names;
    for (const auto role : { FontRole::caption, FontRole::text, FontRole::textBold, FontRole::large, FontRole::menu }) {
        const auto font = editorFont(role, 20.0f);
        // The style is part of the key, since a bold and a plain face may share one family name.
        names.insert(font.getTypefaceName() + font.getTypefaceStyle());
        EXPECT_NEAR(font.getAscent() + font.getDescent(), 20.0f, 0.01f);
        EXPECT_GT(widthOf("MELODY 12", font), 40.0f);
    }
    EXPECT_EQ(names.size(), 5u);
}

TEST_F(Helpers, DeadKeysPutAccentsOnLettersAndOtherSignsStayAsTheyAre) {
    const auto typed = [](DeadKeys::IsDead isDead, const char* keys) {
        DeadKeys deadKeys(isDead);
        juce::TextEditor field;
        // Follows the path of a real key: deadKeys sees the sign first, and the field gets it
        // unchanged if it wasn't taken.
        for (const auto sign : juce::String::fromUTF8(keys))
            if (!deadKeys.keyPressed(juce::KeyPress(static_cast<int>(sign), {}, sign), &field))
                field.insertTextAtCaret(juce::String::charToString(sign));
        return field.getText().toStdString();
    };
    // Makes the acute, the circumflex and the grave dead and leaves the tilde alone.
    const auto german = [](int number) { return number <= 2; };
    EXPECT_EQ(typed(german, "Caf´e C^ote `A"), "Café Côte À");
    // A space after a dead sign gives the bare sign, a second dead sign releases the first, and a
    // letter that can't carry the accent follows it unchanged.
    EXPECT_EQ(typed(german, "´ e ^^o ´x ~a"), "´e ^ô ´x ~a");
    EXPECT_EQ(typed([](int) { return true; }, "Can¸c~ao ˇz°u˛e¨I"), "Canção žůęÏ");
    EXPECT_EQ(typed([](int) { return false; }, "2^a `e"), "2^a `e");
}

}  // namespace
}  // namespace tovex

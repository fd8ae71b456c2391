/*
 * Checks which MIDI messages the effect of type 9 sends when its two keys are pressed for
 * different times and in different orders. Stage sets the keys with hold. Its wait then plays
 * slices of 64 samples and writes the messages left in the player's buffer into a string, which
 * take hands over and empties. A gesture is therefore a series of hold and wait calls, and its
 * answer is a text that can be compared as a whole.
 */
#include "engine/effects/page_keys.h"
#include "tests/effects/sound.h"
#include "tests/support/allocations.h"

#include <juce_audio_basics/juce_audio_basics.h>

namespace tovex {
namespace {

using namespace test;

/// Plays Cuedeck by its two keys.
class Stage {
public:
    Stage() {
        // wait(1) plays a single slice, as 48 samples fit into one of 64, so this makes ten
        // slices. A message sent here would turn up in the first answer, because nothing takes it
        // away.
        for (int i = 0; i < 10; ++i) wait(1);  // until it has read its first song, marker and level
    }
    // The keys come from PageKeys::shared() and may outlive this Stage, so a key left down could
    // reach the next test.
    ~Stage() { hold(false, false); }

    void hold(bool isUp, bool isDown) noexcept {
        keys->up.move(isUp);
        keys->down.move(isDown);
    }
    void wait(int ms) {
        // At 48 kHz a millisecond is 48 samples, rounded up to whole slices: wait(2) is 96 samples
        // and plays two, wait(100) plays 75.
        for (int sample = 0; sample < 48 * ms; sample += 64) {
            float left[64] = {}, right[64] = {};
            player.midi.clear();
            // Room is made and the host's notes are added outside allocationsIn, so only what
            // playSlice itself allocates is counted.
            player.midi.ensureSize(2048);
            for (int i = 0; i < hostEvents; ++i) player.midi.addEvent(juce::MidiMessage::noteOn(16, 60, 1.0f), 0);
            allocations += allocationsIn([&] { player.playSlice(left, right, 64); });
            // The host's notes are on channel 16 so that they can be told from the effect's
            // messages and left out.
            for (const auto event : player.midi)
                if (const auto message = event.getMessage(); !message.isForChannel(16))
                    said += (said.empty() ? "" : ", ") +
                            (message.isController()
                                 ? "cc" + std::to_string(message.getControllerNumber()) + '=' +
                                       std::to_string(message.getControllerValue())
                                 : (message.isNoteOn() ? "on" : "off") + std::to_string(message.getChannel()) + ':' +
                                       std::to_string(message.getNoteNumber()));
        }
    }
    std::string take() { return std::exchange(said, {}); }

    int hostEvents = 0;
    std::int64_t allocations = 0;

private:
    const std::shared_ptr<PageKeys> keys = PageKeys::shared();
    EffectPlayer player{ 9 };
    std::string said;
};

struct Touch {
    bool isUp, isDown;
    int ms;
};
constexpr Touch tap[] = { { false, true, 100 }, { false, false, 600 } };

TEST(Cuedeck, AnswersEachGesture) {
    struct Case {
        const char* name;
        std::vector<Touch> touches;
        const char* answer;
    };
    const std::string songStart = "cc27=127, cc28=108, cc27=0, on1:0, off1:0, cc30=127, cc30=0, cc31=127, cc31=0";
    Stage stage;
    const auto play = [&](std::span<const Touch> touches) {
        for (const Touch& touch : touches) {
            stage.hold(touch.isUp, touch.isDown);
            stage.wait(touch.ms);
        }
        return stage.take();
    };
    EXPECT_EQ(play(tap), songStart);
    // The rows share one Stage and build on each other, so their order matters. From "record" to
    // "level" the up key stays down. "undo all" repeats the gesture of "undo" and gets another
    // answer because it follows it. "level" lowers cc28 by one, from the 108 of the song's start
    // to 107.
    const Case cases[] = {
        { "next marker", { tap[0], tap[1] }, "on1:1, off1:1" },
        { "record",
          { { true, false, 50 }, { true, true, 100 }, { true, false, 600 } },
          "cc25=127, cc32=127, cc25=0, cc32=0" },
        { "and stop", { { true, true, 100 }, { true, false, 600 } }, "cc25=127, cc25=0" },
        { "undo",
          { { true, true, 50 }, { true, false, 50 }, { true, true, 50 }, { true, false, 600 } },
          "cc26=127, cc26=0" },
        { "undo all",
          { { true, true, 50 }, { true, false, 50 }, { true, true, 50 }, { true, false, 600 } },
          "cc27=127, cc27=0" },
        { "level",
          { { true, true, 1300 }, { true, false, 50 }, { true, true, 50 }, { true, false, 600 } },
          "cc28=107" },
        { "let go", { { false, false, 600 } }, "" },
        { "arm the next song", { { false, true, 1300 }, { false, false, 600 } }, "" },
        { "start it", { tap[0], tap[1] }, "cc27=127, cc28=108, cc27=0, on2:0, off2:0, cc31=127, cc31=0" },
        { "back to the start",
          { { false, true, 4000 }, { false, false, 600 } },
          "cc29=127, cc29=0, on1:0, off1:0, cc27=127, cc27=0, cc31=127, cc31=0" },
    };
    for (const Case& c : cases) EXPECT_EQ(play(c.touches), c.answer) << c.name;
}

// A foot switch may be pressed and released before the next slice.
TEST(Cuedeck, ReactsToTheShortestPress) {
    Stage stage;
    stage.hold(false, true);
    stage.hold(false, false);
    stage.wait(600);
    EXPECT_NE(stage.take(), "");
    // The same press as above, so only the pause before the next slice makes the difference. wait
    // counts samples, not time on the clock, hence the sleep.
    stage.hold(false, true);
    stage.hold(false, false);
    juce::Thread::sleep(600);  // the host is idle: the song must not start by itself later
    stage.wait(600);
    EXPECT_EQ(stage.take(), "");
}

// When the host's MIDI buffer is full, a command has to wait, as the audio thread must not enlarge the buffer.
TEST(Cuedeck, WaitsForABlockWithRoom) {
    Stage stage;
    stage.hold(false, true);
    stage.wait(100);
    stage.hold(false, false);
    // A note-on takes 9 bytes in a juce::MidiBuffer: 4 for the position, 2 for the size, 3 for the
    // message. 220 of them fill 1,980 of the 2,048 bytes that wait reserves.
    stage.hostEvents = 220;
    stage.wait(600);
    EXPECT_EQ(stage.take(), "");
    stage.hostEvents = 0;
    // Two slices are enough, which shows that the command was kept and goes out once there is
    // room.
    stage.wait(2);
    EXPECT_NE(stage.take(), "");
    EXPECT_EQ(stage.allocations, 0);
}

}  // namespace
}  // namespace tovex

/*
 * Plays short slices through a small chain and checks which slots run, when fades end and whether
 * memory is taken. Most tests put a Doubler into every slot, so the output level tells how many of
 * them ran: the input times two for each. A chain is first given its effects and controls, then
 * rebuilt, and only then played. The last test keeps the chain's own effects and counts
 * allocations instead.
 */
#include "tests/chain/small_chain.h"
#include "tests/support/allocations.h"

#include <gtest/gtest.h>

namespace tovex {
namespace {

using test::SmallChain;

/// Doubles its input, so that the level shows how many slots run.
struct Doubler : EffectObject {
    void set_Samplerate(double) override {}
    void Clear_Buffers() noexcept override { ++clears; }
    void reinitialise() noexcept override {}
    bool is_active() const noexcept override { return isActive; }
    bool wants_read_ahead() const noexcept override { return true; }
    void process(SliceAudio& audio, const SlotInputs& inputs) noexcept override {
        for (float* side : { audio.left, audio.right })
            for (int i = 0; i < audio.n; ++i) side[i] *= 2.0f;
        // Lets a test see whether the slot's first input moved from one slice to the next.
        lastInput = inputs.first(0);
    }
    bool isActive = true;
    int clears = 0;
    float lastInput = -1.0f;
};

// The slots own the effects. The plain pointers only look at them and are good as long as small
// keeps its slots unchanged.
struct Slots : testing::Test {
    Slots() {
        for (std::size_t i = 0; i < 3; ++i) {
            auto effect = std::make_unique<Doubler>();
            // Taken before the move, which leaves effect empty.
            effects[i] = effect.get();
            small.chain.FX_CHAIN[i]->effect = std::move(effect);
        }
    }
    SmallChain small{ SmallChain::filterType, SmallChain::volumeType, SmallChain::filterType };
    Doubler* effects[3];
};

// A pedal can start the song, and recordings are exported after it has ended.
TEST(RestingSong, LeavesPedalsAndRecordersAtWork) {
    constexpr int cuedeckType = 9, duv2Type = 13;
    SmallChain small{ SmallChain::filterType, cuedeckType, duv2Type };
    for (const auto& slot : small.chain.FX_CHAIN) slot->effect = std::make_unique<Doubler>();
    small.chain.Rebuild_FX_and_send_to_GUI(false);
    // With the last argument true the song is stopped. The filter rests and the other two double:
    // 0.1 * 2 * 2 = 0.4.
    small.play(64, 0.1f, 0, true);
    EXPECT_FLOAT_EQ(small.left[63], 0.4f);
}

TEST_F(Slots, SoundInSeries) {
    small.chain.Rebuild_FX_and_send_to_GUI(false);
    small.play(64, 0.1f);
    // All three slots run: 0.1 * 2 * 2 * 2 = 0.8.
    EXPECT_FLOAT_EQ(small.left[63], 0.8f);
    small.play(64, 0.1f, 0, true);
    EXPECT_FLOAT_EQ(small.left[63], 0.2f) << "only Volume sounds while the song is stopped";
    EXPECT_TRUE(small.chain.get_READAHEAD());
    small.chain.update_Sync(true, false);
    EXPECT_EQ(effects[0]->clears, 0);
    small.chain.update_Sync(false, true);
    // Counts from the start of the test, so neither the rebuild nor stopping the song may have
    // cleared this slot before.
    EXPECT_EQ(effects[2]->clears, 1);
}

TEST_F(Slots, EveryRestartAfterALoadIsOverWithTheFadeOfAPreset) {
    small.chain.Rebuild_FX_and_send_to_GUI(false);
    for (const char* load : { "first", "second" }) {
        small.chain.restart_modulation();
        small.play();
        EXPECT_EQ(small.chain.REFRESH_COUNT, 2) << load;
        // A slice of 64 samples lasts 1.33 ms at 48 kHz, so this plays 40 more, about 53 ms. The
        // second pass shows that a later load gets the same fade as the first.
        for (double ms = 0.0; ms < 53.0; ms += 64 / 48.0) small.play();
        EXPECT_EQ(small.chain.REFRESH_COUNT, -1) << load;
    }
}

TEST_F(Slots, AWokenSlotMovesWithTheNextSlice) {
    SG& lfo = small.addControl(0, 0, "LFO", -1);
    lfo.settings.SG_MODE = SgMode::lfo;
    // The value that the counter has once a fade is over, as the test above shows, so no fade is
    // running here.
    small.chain.REFRESH_COUNT = -1;
    small.chain.Rebuild_FX_and_send_to_GUI(false);
    effects[0]->isActive = false;
    // About 133 ms, time enough for the inactive slot to fall asleep before its input is noted.
    for (int slice = 0; slice < 100; ++slice) small.play();
    const float asleep = effects[0]->lastInput;
    small.play();
    EXPECT_EQ(effects[0]->lastInput, asleep) << "it can't be heard";

    effects[0]->isActive = true;
    small.play();
    const float first = effects[0]->lastInput;
    small.play();
    EXPECT_NE(effects[0]->lastInput, first);
}

// Sets up everything that might allocate during playback: an LFO feeding a knob's rate, a host
// parameter, a MIDI controller and an open editor. The setup itself is outside the count.
TEST(Chain, TakesNoMemoryWhilePlaying) {
    SmallChain small{ SmallChain::filterType, SmallChain::volumeType };
    SG& lfo = small.addControl(0, 0, "LFO", -1);
    SG& knob = small.addControl(0, 1, "+KNOB", 0, 1);
    lfo.settings.SG_MODE = SgMode::lfo;
    SmallChain::feedSlot(knob, lfo, InputSlot::rate);
    small.chain.Rebuild_FX_and_send_to_GUI(false);
    small.chain.editor.EDITOR_OPEN = true;
    const std::uint8_t controller[] = { 0xB0, 1, 100 };
    small.midi.addEvent(controller, 3, 0);
    // Matches the event above: status 0xB0 is a control change on the first channel, here for
    // controller 1.
    knob.settings.SG_MIDIMAP_CH = knob.settings.SG_MIDIMAP_CC = 1;
    small.chain.MIDIMAP_CURRENT_VECTOR_RESET();

    EXPECT_EQ(allocationsIn([&] {
                  for (int slice = 0; slice < 1000; ++slice) {
                      // A new tempo for every slice, from 100 to 106, so the work that follows a
                      // change of tempo is counted too.
                      small.transport.bpm = 100.0 + slice % 7;
                      small.chain.HOST_PARAM_update_from_host(slice % 10 == 0, true);
                      small.play();
                  }
                  small.chain.HOST_PARAM_update_all_values_after_preset_Load(false, nullptr);
                  small.chain.MIDIMAP_start_learn(0, 0, 1);
                  small.play();
              }),
              0);
}

}  // namespace
}  // namespace tovex

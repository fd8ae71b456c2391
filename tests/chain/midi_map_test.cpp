/*
 * Sends raw MIDI bytes through a small chain and checks which controls they bind and move. The
 * fixture offers one knob and one stepped selector; a test queues messages, plays a slice, and
 * then reads the bindings, the settings or the host positions. Learning starts with a waiting host
 * position that the first suitable controller takes, and a binding then exists both in the map of
 * the chain and in the settings of its generator. The last test leaves the chain aside and checks
 * the binary file that stores such a map.
 */
#include "engine/chain/midi_map.h"
#include "tests/chain/small_chain.h"
#include "tests/support/allocations.h"

#include <gmock/gmock.h>

namespace tovex {
namespace {

using test::SmallChain;

struct MidiControl : testing::Test {
    // The body runs after the members are initialised, so both controls exist here. The unit must
    // be set before the rebuild.
    MidiControl() {
        selector.settings.SG_UNIT = 71;  // four choices
        small.chain.Rebuild_FX_and_send_to_GUI(false);
    }

    void send(std::initializer_list<int> bytes, int sample = 0) {
        std::vector<std::uint8_t> message(bytes.begin(), bytes.end());
        small.midi.addEvent(message.data(), static_cast<int>(message.size()), sample);
    }
    // The buffer is cleared last, or the next call would play the same events again. Tests that
    // spread one buffer over two slices call play() directly instead.
    void playAndUpdate(int start = 0) {
        small.play(64, 0.0f, start);
        small.chain.HOST_PARAM_update_from_host(false, true);
        small.midi.clear();
    }
    float positionOf(std::size_t parameter) const { return small.chain.host.HOST_PARAMS[parameter]->position(); }

    // Must stay above the two references: members are initialised in order of declaration, and
    // both are made by this chain.
    SmallChain small;
    SG& knob = small.addControl(0, 0, "KNOB", 0);
    SG& selector = small.addControl(1, 0, "SELECTOR", 1, 1);
};

TEST_F(MidiControl, LearnsTheFirstControllerAndObeysItAtOnce) {
    struct Case {
        const char* what;
        std::initializer_list<int> message;
        int channel, controller;
        float position;
    };
    // The low four bits of the first byte plus one give the channel: 0xB2 is channel 3. A control
    // change counts in steps of 1/128, so 127 gives 0.9921875, while a pressure of 127 reaches 1.
    // The bend takes its high seven bits from the last byte: 96 * 128 / 16384 = 0.75. Bend and
    // pressure have no controller number of their own and are stored as 130 and 131.
    const Case cases[] = {
        { "control change", { 0xB2, 7, 127 }, 3, 7, 0.9921875f },
        { "pitch bend", { 0xE0, 0, 96 }, 1, 130, 0.75f },
        { "channel pressure", { 0xDF, 127 }, 16, 131, 1.0f },
    };
    for (const Case& c : cases) {
        // The same knob learns again in each round, so a map that still has one entry shows that
        // the new binding replaced the old one.
        small.chain.MIDIMAP_start_learn(0, 0, 0);
        send({ 0x90, 60, 100 }, 3);
        playAndUpdate();
        EXPECT_EQ(small.chain.midi.LEARN_HOST_POS, 0) << "a note binds nothing";

        send({ 0x90, 60, 100 }, 3);
        send(c.message, 9);
        // Only play() is counted: taking over a controller while sound is made must not allocate
        // memory.
        EXPECT_EQ(allocationsIn([&] { small.play(); }), 0);
        small.chain.HOST_PARAM_update_from_host(false, true);
        small.midi.clear();
        EXPECT_EQ(small.chain.midi.LEARN_HOST_POS, -1);
        ASSERT_EQ(small.chain.midi.MIDIMAP.size(), 1u) << c.what;
        EXPECT_EQ(small.chain.midi.MIDIMAP[0].MIDIMAP_CH, c.channel) << c.what;
        EXPECT_EQ(small.chain.midi.MIDIMAP[0].MIDIMAP_CC, c.controller) << c.what;
        EXPECT_EQ(knob.settings.SG_MIDIMAP_CC, c.controller) << c.what;
        EXPECT_NEAR(knob.settings.SG_GUI_POS_CURRENT_IN, c.position, 1e-4f) << c.what;
    }
}

TEST_F(MidiControl, LearnsTheMovedKnobAndNotWhatTheHostResetsWhenTheSongStarts) {
    small.chain.MIDIMAP_start_learn(0, 0, 0);
    // Resting values must not end the wait: the bend of 64 * 128 = 8192 is its middle, and the
    // modulation wheel and the pressure are at 0. The later message for controller 21 has a value
    // of just 1 and is enough to bind.
    for (const int channel : { 0, 1, 15 }) {
        send({ 0xB0 | channel, 64, 0 });     // pedal up
        send({ 0xB0 | channel, 123, 0 });    // all notes off
        send({ 0xB0 | channel, 121, 0 });    // all controllers at rest
        send({ 0xB0 | channel, 122, 127 });  // local control
        send({ 0xB0 | channel, 1, 0 });
        send({ 0xE0 | channel, 0, 64 });
        send({ 0xD0 | channel, 0 });
    }
    playAndUpdate();
    EXPECT_EQ(small.chain.midi.LEARN_HOST_POS, 0);
    EXPECT_TRUE(small.chain.midi.MIDIMAP.empty());

    send({ 0xB0, 21, 1 });
    playAndUpdate();
    EXPECT_EQ(knob.settings.SG_MIDIMAP_CC, 21);
}

TEST_F(MidiControl, LearnsNothingOnceTheWindowNoLongerShowsAControlThatWaits) {
    const std::pair<const char*, std::function<void()>> cases[] = {
        { "forgotten", [this] { small.chain.MIDIMAP_forget(0, 0); } },
        { "all forgotten", [this] { small.chain.MIDIMAP_forget_all(); } },
        { "new preset", [this] { small.chain.HOST_PARAM_update_all_values_after_preset_Load(false, nullptr); } },
    };
    for (const auto& [what, happens] : cases) {
        small.chain.MIDIMAP_start_learn(0, 0, 0);
        happens();
        send({ 0xB0, 21, 64 });
        playAndUpdate();
        EXPECT_TRUE(small.chain.midi.MIDIMAP.empty()) << what;
    }
}

TEST_F(MidiControl, LearningControllerZeroLeavesTheControlUnbound) {
    small.chain.MIDIMAP_start_learn(0, 0, 0);
    send({ 0xB0, 0, 100 });
    // Cleared after learning has started, so that only what follows can set it again.
    small.chain.midi.MIDIMAP_CHANGED = false;
    playAndUpdate();
    EXPECT_TRUE(small.chain.midi.MIDIMAP.empty());
    EXPECT_TRUE(small.chain.midi.MIDIMAP_CHANGED) << "the editor must learn that MIDI learn has ended";
}

TEST_F(MidiControl, MovesEachBoundControlInItsOwnSlice) {
    // Two controls may share a controller. The settings are written by hand here, so the map has
    // to be rebuilt from them before it knows the bindings.
    for (SG* control : { &knob, &selector }) control->settings.SG_MIDIMAP_CH = 2, control->settings.SG_MIDIMAP_CC = 1;
    small.chain.MIDIMAP_CURRENT_VECTOR_RESET();
    send({ 0xB1, 1, 64 }, 70);
    // Sample 70 lies outside 0 to 63 but within 64 to 127. The event stays in the buffer for both
    // calls, and only the start of the slice decides who sees it.
    small.play(64, 0.0f, 0);
    EXPECT_FLOAT_EQ(positionOf(0), 0.0f) << "the event belongs to the second slice";
    small.play(64, 0.0f, 64);
    EXPECT_NEAR(positionOf(0), 0.5f, 1e-4f);
    // Four choices lie at 0, 1/3, 2/3 and 1, so the 0.5 that the knob takes as it is becomes 2/3
    // here.
    EXPECT_FLOAT_EQ(positionOf(1), 2.0f / 3.0f) << "choices land on a step";
    EXPECT_TRUE(small.chain.midi.MIDI_ACTIVITY);

    small.chain.MIDIMAP_forget(0, 0);
    small.midi.clear();
    send({ 0xB1, 1, 0 });
    small.play();
    EXPECT_NEAR(positionOf(0), 0.5f, 1e-4f) << "forgotten";
    EXPECT_FLOAT_EQ(positionOf(1), 0.0f);
}

TEST_F(MidiControl, DefaultMapServesOnlyWhileNothingIsBound) {
    // The third number is the host position. This chain has only positions 0 and 1, so the entries
    // for 99 and -1 are dropped and one remains.
    const std::vector<MIDIMAP_Structure> defaultMap{ { 1, 20, 1 }, { 1, 21, 99 }, { 1, 22, -1 } };
    small.chain.set_MIDIAUTO_ON(true, &defaultMap);
    ASSERT_EQ(small.chain.midi.MIDIMAP.size(), 1u);
    EXPECT_EQ(selector.settings.SG_MIDIMAP_CC, 20);

    const std::vector<MIDIMAP_Structure> other{ { 1, 30, 0 } };
    small.chain.set_MIDIAUTO_ON(true, &other);
    EXPECT_EQ(knob.settings.SG_MIDIMAP_CC, -1);

    small.chain.MIDIMAP_forget_all();
    small.chain.HOST_PARAM_update_all_values_after_preset_Load(false, &other);
    EXPECT_EQ(knob.settings.SG_MIDIMAP_CC, 30) << "a preset without bindings brings the default map back";
}

TEST(MidiMapFile, GivesWhatItHolds) {
    const juce::TemporaryFile temporary;
    const juce::File file = temporary.getFile();
    EXPECT_FALSE(loadMIDIMappingFromFile(file));

    ASSERT_TRUE(saveMIDIMappingToFile({ { 3, 7, 0 }, { 16, 130, 17 } }, file));
    juce::MemoryBlock data;
    file.loadFileAsData(data);
    // A count of four bytes, then twelve for each record: 4 + 2 * 12 = 28. The channel of the
    // first record therefore starts at byte 4.
    ASSERT_EQ(data.getSize(), 28u);
    EXPECT_EQ(data[4], 3);
    const auto map = loadMIDIMappingFromFile(file);
    ASSERT_TRUE(map && map->size() == 2);
    EXPECT_EQ((*map)[1].MIDIMAP_CC, 130);

    struct Case {
        const char* what;
        int count;
        std::size_t bytes, records;
    };
    // A missing file gives no map at all, but a damaged one gives a map with what could be read.
    // With 16 bytes there is room for one record, whatever the count promises. With 18 bytes the
    // second record has only two of its twelve bytes and still counts.
    for (const Case& c : { Case{ "count without records", 3, 4, 0 },
                           { "more promised than there is", 5, 16, 1 },
                           { "a negative count", -1, 28, 0 },
                           { "a cut record", 2, 18, 2 },
                           { "not even a count", 2, 2, 0 } }) {
        juce::MemoryBlock damaged(data);
        // The count goes in before the block is cut, because copyFrom() writes only what fits into
        // the block.
        damaged.copyFrom(&c.count, 0, sizeof c.count);
        damaged.setSize(c.bytes);
        ASSERT_TRUE(file.replaceWithData(damaged.getData(), damaged.getSize()));
        EXPECT_EQ(loadMIDIMappingFromFile(file)->size(), c.records) << c.what;
    }
}

}  // namespace
}  // namespace tovex

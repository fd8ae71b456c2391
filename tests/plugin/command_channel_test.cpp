// The channel between window and engine: what arrives, what is dropped under load, and which reports a window gets.

#include "plugin/command_channel.h"
#include "engine/chain/messages/panel_messages.h"
#include "engine/chain/messages/preset_messages.h"
#include "engine/chain/messages/view_messages.h"
#include "engine/shapes/sg_looks.h"
#include "tests/plugin/plugin_rig.h"

#include <map>
#include <set>

namespace tovex {
namespace {

// The ring test numbers its records through the layout field, so this reads back a record's place
// in the sending order. The result of as is dereferenced unchecked: it suits SetMeterLayout
// records and nothing else.
int numberOf(const CommandRecord& record) {
    return record->as<command::SetMeterLayout>()->layout;
}

TEST(CommandChannel, KeepsTheOrderAndForgetsTheOldestWhenOneSideFallsBehind) {
    struct Case {
        int sent, firstHeard, heard;
    };
    // With 4097 sent, numbers 4095 and 4096 arrive and the 4095 older ones are dropped. With 9000
    // sent, 4095 to 8191 arrive, which makes 4097; the other 4903, namely 4095 older and 808 newer
    // ones, must turn up in dropped.
    for (const Case& c : { Case{ 3, 0, 3 }, { 4096, 0, 4096 }, { 4097, 4095, 2 }, { 9000, 4095, 8192 - 4095 } }) {
        CommandRing ring;
        std::vector<CommandRecord> out, in, dropped;
        for (int i = 0; i < c.sent; ++i) out.push_back(makeRecord(command::SetMeterLayout{ i }));
        // Nothing is drained until the whole batch is pushed, so the reader is as far behind as it
        // can get.
        push(out, ring, dropped);
        drain(ring, in, dropped);
        ASSERT_EQ(static_cast<int>(in.size()), c.heard) << c.sent;
        EXPECT_EQ(numberOf(in.front()), c.firstHeard) << c.sent;
        EXPECT_EQ(numberOf(in.back()), std::min(c.sent, 8192) - 1) << c.sent;
        EXPECT_EQ(static_cast<int>(in.size() + dropped.size()), c.sent) << "a record is never lost with its memory";
    }
}

using Window = PluginTest;

TEST_F(Window, GetsEveryControlWhenItOpensAndThenWhatMoves) {
    KELOAudioProcessor plugin;
    // Reports are popped after the whole render and sorted by code; each call starts with an empty
    // map.
    const auto listen = [&](double seconds) {
        std::map<int, std::vector<CommandRecord>> heard;
        RenderSettings settings;
        settings.inRealTime = true;  // reports are paced by the clock
        settings.isOffline = false;
        render(plugin, steadyTone(seconds), settings);
        for (CommandRecord report; plugin.ring_engine_to_gui.pop(report);) {
            // The code is read first because the next line moves the record away.
            const int code = report->code;
            heard[code].push_back(std::move(report));
        }
        return heard;
    };
    EXPECT_TRUE(listen(0.05).empty()) << "no window is open yet";

    plugin.editor_alive = true;
    auto first = listen(0.3);
    // A set, since one control may report more than once and only distinct ones count.
    std::set<int> controls;
    for (const auto& record : first[report::ElementMoved::code])
        controls.insert(record->as<report::ElementMoved>()->element);
    EXPECT_EQ(controls.size(), 22u) << "eighteen controls and four curves";
    EXPECT_FALSE(first[report::InputLevel::code].empty() || first[report::OutputLevel::code].empty()) << "meters";
    EXPECT_NEAR(first[report::InputLevel::code].front()->as<report::InputLevel>()->left, 0.25f, 0.001f)
        << "the peak of the tone, not of the last slice";
    EXPECT_EQ(first[report::PresetPanel::code].size(), 1u) << "name and marks of the preset";

    // 0.625 is exact in binary, so the comparison below can use ==.
    control(plugin, "Drive").setValue(0.625f);
    bool hasMoved = false;
    const auto moved = listen(0.1);
    // A const map has no operator[], and without such reports hasMoved stays false.
    if (const auto updates = moved.find(report::ElementMoved::code); updates != moved.end())
        for (const auto& record : updates->second) {
            const auto& update = *record->as<report::ElementMoved>();
            hasMoved |= plugin.fx_chain.get_SG(update.generator)->looks->SG_NAME == std::string("DRIVE") &&
                        update.value == 0.625f;
        }
    EXPECT_TRUE(hasMoved);
}

}  // namespace
}  // namespace tovex

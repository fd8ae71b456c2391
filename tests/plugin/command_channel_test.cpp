// The way between window and engine: what arrives, what is dropped under load, and what a window hears.

#include "plugin/command_channel.h"
#include "engine/chain/command_codes.h"
#include "tests/plugin/plugin_rig.h"

#include <map>
#include <set>

namespace tovex {
namespace {

CommandRecord numbered(int number) {
    CommandRecord record(new COMMAND_POST, CommandReturn{});
    record->code = 1034;
    record->ints[0] = number;
    return record;
}

TEST(CommandChannel, KeepsTheOrderAndForgetsTheOldestWhenOneSideFallsBehind) {
    struct Case {
        int sent, firstHeard, heard;
    };
    for (const Case& c : { Case{ 3, 0, 3 }, { 4096, 0, 4096 }, { 4097, 4095, 2 }, { 9000, 4095, 8192 - 4095 } }) {
        CommandRing ring;
        std::vector<CommandRecord> out, in, dropped;
        for (int i = 0; i < c.sent; ++i) out.push_back(numbered(i));
        push(out, ring, dropped);
        drain(ring, in, dropped);
        ASSERT_EQ(static_cast<int>(in.size()), c.heard) << c.sent;
        EXPECT_EQ(in.front()->ints[0], c.firstHeard) << c.sent;
        EXPECT_EQ(in.back()->ints[0], std::min(c.sent, 8192) - 1) << c.sent;
        EXPECT_EQ(static_cast<int>(in.size() + dropped.size()), c.sent) << "a record is never lost with its memory";
    }
}

using Window = PluginTest;

TEST_F(Window, HearsEveryControlWhenItOpensAndThenWhatMoves) {
    KELOAudioProcessor plugin;
    const auto listen = [&](double seconds) {
        std::map<int, std::vector<CommandRecord>> heard;
        RenderSettings settings;
        settings.inRealTime = true;  // reports are paced by the clock
        settings.isOffline = false;
        render(plugin, steadyTone(seconds), settings);
        for (CommandRecord report; plugin.ring_engine_to_gui.pop(report);) {
            const int code = report->code;
            heard[code].push_back(std::move(report));
        }
        return heard;
    };
    EXPECT_TRUE(listen(0.05).empty()) << "nobody listens yet";

    plugin.editor_alive = true;
    auto first = listen(0.3);
    std::set<int> controls;
    for (const auto& report : first[GUI_POST_CODE::elementUpdate]) controls.insert(report->ints[0]);
    EXPECT_EQ(controls.size(), 22u) << "eighteen controls and four curves";
    EXPECT_FALSE(first[511].empty() || first[512].empty()) << "meters";
    EXPECT_GT(first[511].front()->values[0], 0.1f) << "the peak of one slice, a third of a cycle of the tone";
    EXPECT_EQ(first[541].size(), 1u) << "name and marks of the preset";

    control(plugin, "Drive").setValue(0.625f);
    bool hasMoved = false;
    const auto moved = listen(0.1);
    if (const auto updates = moved.find(GUI_POST_CODE::elementUpdate); updates != moved.end())
        for (const auto& report : updates->second)
            hasMoved |= plugin.fx_chain.get_SG(report->target)->settings.SG_NAME == std::string("DRIVE") &&
                        report->values[0] == 0.625f;
    EXPECT_TRUE(hasMoved);
}

}  // namespace
}  // namespace tovex

// How the window's panels work together with the engine.

#include "tests/plugin/main_panel_rig.h"

#include <algorithm>

namespace tovex {
namespace {

struct MorphRow : MainPanelTest {
    void SetUp() override {
        MainPanelTest::SetUp();
        main = std::make_unique<KELO_GUI_MAIN>(*context, plugin->fx_chain.editor.ZARN_Lock_WH_Proportion);
        main->setSize(1000, 400);
        main->COMMAND_execute_GUI_POST(reports);
        for (int i = 0; i < 1000 && !showsGate(); ++i) {  // only a shape that is shown can be collected
            hear();
            main->COMMAND_execute_GUI_POST(reports);
        }
        ASSERT_TRUE(showsGate());
    }
    bool showsGate() const {
        const auto& elements = main->view.elements();
        const auto curve = std::ranges::find_if(elements, [](const auto& each) {
            return each != nullptr && juce::String(each->label).contains("MORPHMENUDST1");
        });
        return curve != elements.end() && main->view.shapeOf(static_cast<int>(curve - elements.begin())) != nullptr;
    }
    /// Clicks this many pixels to the right of LOCK, and waits for all that follows.
    void click(int pixels) {
        KELO_GUI_PRESET& strip = main->presetPanel;
        const int lock = strip.getWidth() - 4 * strip.getHeight();
        strip.mouseDown(test::mouseAt(strip, juce::Point(lock + pixels, strip.getHeight() / 2).toFloat()));
        for (int round = 0; round < 3; ++round) {  // the answer to a question is a message of its own
            test::pumpMessages();
            std::vector<CommandRecord> commands;
            main->fill_all_posts(commands);
            for (CommandRecord& each : commands) ASSERT_TRUE(plugin->ring_gui_to_engine.push(each));
            hear();
            main->COMMAND_execute_GUI_POST(reports);
        }
    }
};

TEST_F(MorphRow, MakesAMorphOfTheShapesThatItHasCollected) {
    constexpr int lock = 10, create = -30, add = -440;
    const auto shapes = generator(gate).SG_LFO_SHAPE.size();
    for (const int apply : { create, lock }) {  // LOCK asks first
        SCOPED_TRACE(apply);
        const auto before = generator(gate).SG_LFO_SHAPE.size();
        click(lock);
        click(add);
        click(apply);
        EXPECT_EQ(generator(gate).SG_LFO_SHAPE.size(), before + 1);
    }
    EXPECT_EQ(prompts.asked.size(), 1);

    prompts.isOk = false;
    click(lock);
    click(add);
    click(lock);
    EXPECT_EQ(generator(gate).SG_LFO_SHAPE.size(), shapes + 2) << "declined";
}

}  // namespace
}  // namespace tovex

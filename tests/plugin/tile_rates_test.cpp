// Speeds are typed and stepped on the tiles of the open shape editor while shapes are added, deleted and moved: each
// one must reach the shape that it was meant for.

#include "tests/plugin/main_panel_rig.h"

#include <random>

namespace tovex {
namespace {

using C = EditorCommand;

// Looks at direct children in their order and returns the first of the wanted type, or null. The
// tests dereference the result at once, so the child must exist.
template <typename Wanted>
Wanted* childOf(juce::Component& parent) {
    for (juce::Component* const child : parent.getChildren())
        if (auto* const wanted = dynamic_cast<Wanted*>(child)) return wanted;
    return nullptr;
}

// Keeps the open panel and the engine in step by hand: neither hears from the other except through
// exchange and settle, so a test can leave answers outstanding for as long as it likes.
struct TileRates : MainPanelTest {
    void SetUp() override {
        MainPanelTest::SetUp();
        main = std::make_unique<KELO_GUI_MAIN>(*context, 2.5f);
        main->setSize(1000, 423);
        tell(command::OpenShapeEditor{ .generator = gate });
        settle();
        ASSERT_TRUE(main->isShapeEditorOpen());
        panel().handleCommandMessage(C::blockEditor);  // tiles show their speeds
        settle();
    }

    void exchange() {
        main->COMMAND_execute_GUI_POST(reports);
        test::pumpMessages();
        panel().frame(0.016f);
        // Collected after the messages and the frame, so that commands which these cause still go
        // out in this round, before the engine plays.
        std::vector<CommandRecord> commands;
        main->fill_all_posts(commands);
        for (CommandRecord& each : commands) ASSERT_TRUE(plugin->ring_gui_to_engine.push(each));
        reports.clear();
        play();
    }
    void settle() {
        for (int round = 0; round < 4; ++round) {  // an answer may lead to another question
            exchange();
            main->COMMAND_execute_GUI_POST(reports);
            hear();
        }
        // The last reports in the loop may have made the panel post again. One more exchange
        // carries those posts to the engine.
        exchange();
    }

    KELO_SG_EDITOR_PROPS& panel() { return *main->shapeEditor()->PROPS; }
    std::vector<KELO_SHAPE_PREVIEW_CONTAINER*> tiles() {
        std::vector<KELO_SHAPE_PREVIEW_CONTAINER*> found;
        for (juce::Component* const child : childOf<KELO_ARRAY>(panel())->getChildren())
            if (auto* const tile = dynamic_cast<KELO_SHAPE_PREVIEW_CONTAINER*>(child)) found.push_back(tile);
        // The order of child components need not be their order on screen. Sorted from top to
        // bottom, tile i can be compared with shape i.
        std::ranges::sort(found, {}, [](const auto* tile) { return tile->getY(); });
        return found;
    }
    static std::vector<float> speedsOf(const std::vector<KELO_SHAPE_Store>& shapes) {
        std::vector<float> speeds;
        for (const KELO_SHAPE_Store& shape : shapes) speeds.push_back(shape.speed);
        return speeds;
    }
    std::vector<float> inEngine() const { return speedsOf(generator(gate).SG_LFO_SHAPE); }
};

/// A repeated and shuffled run takes a different path each time.
TEST_F(TileRates, EndOnTheShapesThatTheyWereMeantFor) {
    const int seed = GTEST_FLAG_GET(shuffle) ? testing::UnitTest::GetInstance()->random_seed() : 0;
    // This generator turns a seed of 0 into 1, so adding one keeps seeds 0 and 1 apart.
    std::minstd_rand random(static_cast<unsigned>(seed) + 1);
    const auto draw = [&](std::size_t count) { return random() % count; };
    // The model of what must come out: each action below makes the same change here as it asks of
    // the plugin.
    std::vector<float> wanted = inEngine();
    for (int step = 0; step < 60; ++step) {
        const auto shown = tiles();
        ASSERT_EQ(shown.size(), wanted.size());
        const std::size_t i = draw(shown.size());
        auto& rate = *childOf<KELO_SHAPE_PREVIEW_CONTAINER_RATE>(*shown[i]);
        // Half of the draws type a speed. Adding at the maximum and deleting at two shapes are
        // left out, and such a step changes nothing.
        const auto action = draw(6);
        if (action < 3) {
            auto& label = *childOf<juce::Label>(rate);
            label.showEditor();
            // Quarters from 0 to 12.25 are exact as floats, so speeds can be compared with ==.
            // Entries below 1 count as 1.
            const float typed = 0.25f * static_cast<float>(draw(50));
            label.getCurrentTextEditor()->setText(juce::String(typed), false);
            for (std::size_t answers = draw(4); answers > 0; --answers) exchange();
            ASSERT_TRUE(rate.isTyping()) << "answers leave the text alone";
            // One time in five the text is discarded. The label then shows its earlier text, and
            // the model changes only if the label reads the typed speed, raised to at least 1.
            label.hideEditor(draw(5) == 0);
            if (label.getText().getFloatValue() == std::max(1.0f, typed)) wanted[i] = std::max(1.0f, typed);
        } else if (action == 3) {
            rate.handleCommandMessage(C::next);
            wanted[i] += 1.0f;
        } else if (action == 4 && wanted.size() < SG::maxShapes) {
            // Read before the command, which may change the current shape. The copy goes right
            // behind it: with shape 2 current, the new shape 3 starts with the speed of shape 2.
            const auto current = static_cast<std::size_t>(main->generator()->currentShape());
            panel().handleCommandMessage(C::plus);
            wanted.insert(wanted.begin() + static_cast<std::ptrdiff_t>(current) + 1, wanted[current]);
            settle();
        } else if (action == 5 && wanted.size() > 2) {
            shown[i]->handleCommandMessage(C::close);
            test::pumpMessages();
            // Until the engine answers, it is open which shape another tile will show.
            rate.handleCommandMessage(C::next);
            // The step went to a tile whose shape is being deleted, so entry i goes and no other
            // speed gains 1.
            wanted.erase(wanted.begin() + static_cast<std::ptrdiff_t>(i));
            settle();
        }
        test::pumpMessages();
        // Checks come after steps 3, 7 and so on up to 59, the last. In between, typed and stepped
        // speeds pile up without a settle.
        if (step % 4 != 3) continue;
        settle();
        ASSERT_EQ(inEngine(), wanted) << "seed " << seed << ", step " << step;
        ASSERT_EQ(speedsOf(main->generator()->SG_LFO_SHAPE), wanted) << "the editor's copy";
        for (std::size_t tile = 0; tile < wanted.size(); ++tile)
            ASSERT_EQ(childOf<KELO_SHAPE_PREVIEW_CONTAINER_RATE>(*tiles()[tile])->speed(), wanted[tile]) << tile;
    }
}

}  // namespace
}  // namespace tovex

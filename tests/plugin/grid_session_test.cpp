// The grid editor at work on a playing instrument: whatever happens meanwhile, the player's own shapes stay.
#include "engine/chain/messages/grid_messages.h"
#include "engine/dsp/paths.h"
#include "plugin/preferences.h"
#include "tests/plugin/editor_rig.h"

#include <gmock/gmock.h>

namespace tovex {
namespace {

using Shapes = std::vector<KELO_SHAPE_Store>;

Shapes ownShapes(int count) {
    Shapes shapes;
    for (int i = 0; i < count; ++i) {
        shapes.push_back(KELO_SHAPE_Store::diagonal());
        shapes.back().segments[0].y1 = 0.125f * static_cast<float>(i);
        shapes.back().eS[0] = 7 * i;
    }
    return shapes;
}

bool areSame(const Shapes& a, const Shapes& b, std::size_t count) {
    for (std::size_t i = 0; i < count; ++i) {
        if (i >= a.size() || i >= b.size() || a[i].eS != b[i].eS || a[i].segments.size() != b[i].segments.size())
            return false;
        if (a[i].segments[0].y1 != b[i].segments[0].y1) return false;
    }
    return true;
}

class GridSessions : public EditorTest {
protected:
    void SetUp() override {
        EditorTest::SetUp();
        own = ownShapes(3);
        setShapes(gate, own);
        tell(command::OpenShapeEditor{ .generator = gate });
    }
    void setShapes(const SG_ID& address, const Shapes& shapes) {
        auto prepared = std::make_unique<SG>();
        prepared->SG_LFO_SHAPE = shapes;
        prepared->Update_Morph();
        const EngineGate::Visit visit(plugin->gate);
        generator(address).swapShapes(*prepared);
    }
    const Shapes& shapes() const { return generator(gate).SG_LFO_SHAPE; }
    Shapes undo() const {
        const auto& copy = generator(gate).undo_shapes;
        return copy != nullptr ? copy->shapes : Shapes{};
    }
    bool isWorking() const { return generator(gate).grid.isOn(); }
    void begin(bool adds = false) { tell(command::StartGrid{ .generator = gate, .isOn = true, .adds = adds }); }
    void chooseStyleAndPattern() {
        tell(command::ChooseGridCode{ gate, 0, grid::codeOf(12, 400) },
             command::ChooseGridCode{ gate, 1, grid::codeOf(13, 500) });
    }

    Shapes own;
};

TEST_F(GridSessions, EndAsTheirButtonSays) {
    begin();
    EXPECT_TRUE(isWorking());
    EXPECT_EQ(shapes().size(), 1u);
    tell(command::StartGrid{ .generator = gate, .isOn = false, .isCancelled = true });
    EXPECT_FALSE(isWorking());
    EXPECT_TRUE(areSame(shapes(), own, 3)) << "cancelled";

    begin();
    chooseStyleAndPattern();
    tell(command::StartGrid{ .generator = gate, .isOn = false });
    EXPECT_EQ(shapes().size(), 2u) << "the style, and its variation";
    EXPECT_TRUE(areSame(undo(), own, 3)) << "UNDO brings the own shapes back";
    tell(command::UndoShapes{ gate });
    EXPECT_TRUE(areSame(shapes(), own, 3));

    begin(true);
    chooseStyleAndPattern();
    tell(command::StartGrid{ .generator = gate, .isOn = false });
    EXPECT_EQ(shapes().size(), 5u);
    EXPECT_TRUE(areSame(shapes(), own, 3)) << "added behind the own ones";
}

TEST_F(GridSessions, EndWithWhateverTakesTheEditorAway) {
    for (const bool hasChosen : { false, true }) {
        setShapes(gate, own);
        begin();
        if (hasChosen) chooseStyleAndPattern();
        if (hasChosen)
            tell(command::CloseShapeEditor{});
        else
            tell(command::OpenShapeEditor{ .generator = space });
        EXPECT_FALSE(isWorking());
        EXPECT_TRUE(areSame(hasChosen ? undo() : shapes(), own, 3));
        tell(command::OpenShapeEditor{ .generator = gate });
    }
    // New shapes from a preset stay untouched, and later clicks change nothing.
    begin();
    const Shapes loaded = ownShapes(5);
    setShapes(gate, loaded);
    chooseStyleAndPattern();
    tell(command::PreviewGridCode{ gate, 0, 4711, true }, command::StartGrid{ .generator = gate, .isOn = false });
    EXPECT_EQ(shapes().size(), 5u);
    EXPECT_TRUE(areSame(shapes(), loaded, 5));
}

TEST_F(GridSessions, LoseAMadeShapeToItsTile) {
    begin();
    chooseStyleAndPattern();
    tell(command::DeleteShape{ .generator = gate, .shape = 1, .storesUndo = true });
    EXPECT_EQ(shapes().size(), 2u) << "the shape that is being worked on stays";
    tell(command::DeleteShape{ .generator = gate, .shape = 0, .storesUndo = true });
    EXPECT_EQ(shapes().size(), 1u);
    EXPECT_TRUE(isWorking());
    // Whatever changes the whole list finds it as the editor would leave it.
    tell(command::ReverseShapes{ gate });
    EXPECT_FALSE(isWorking());
    EXPECT_TRUE(areSame(undo(), own, 3));
}

TEST_F(GridSessions, AreLeftOutOfProjects) {
    for (const bool hasChosen : { false, true }) {
        setShapes(gate, own);
        begin();
        if (hasChosen) chooseStyleAndPattern();
        tell(command::PreviewGridCode{ gate, hasChosen ? 2 : 0, grid::codeOf(3, 99), true });
        juce::MemoryBlock project;
        plugin->getStateInformation(project);
        EXPECT_TRUE(isWorking()) << "a save doesn't end it";

        KELOAudioProcessor opened;
        opened.prepareToPlay(48000.0, samples);
        opened.setStateInformation(project.getData(), static_cast<int>(project.getSize()));
        const Shapes& found = opened.fx_chain.get_SG(gate)->SG_LFO_SHAPE;
        if (hasChosen)
            EXPECT_EQ(found.size(), 2u) << "what closing the editor now would leave";
        else
            EXPECT_TRUE(areSame(found, own, 3));
        tell(command::StartGrid{ .generator = gate, .isOn = false, .isCancelled = true });
        EXPECT_TRUE(areSame(shapes(), own, 3));
    }
}

TEST_F(GridSessions, TellTheWindowWhatSounds) {
    begin();
    EXPECT_THAT(heard<report::GridRecall>(), testing::SizeIs(1));
    const auto* const copy = sentWith<report::GeneratorOpened, SG>();
    ASSERT_NE(copy, nullptr);
    EXPECT_TRUE(copy->grid.isOn());
    tell(command::PreviewGridCode{ gate, 0, grid::codeOf(3, 99), true });
    const auto* const curve = sentWith<report::ShapeReplaced, KELO_SHAPE_Store>();
    ASSERT_NE(curve, nullptr);
    EXPECT_EQ(curve->eS[grid::previewedPattern], 99);
    play(2);
    EXPECT_EQ(generator(gate).SG_LFO_SHAPE_MORPHED.segments.size(), curve->segments.size()) << "it is what sounds";
}

}  // namespace
}  // namespace tovex

// What the shape editor and the menu of a curve do to a generator's shapes.

#include "engine/chain/messages/grid_messages.h"
#include "engine/chain/messages/preset_messages.h"
#include "engine/chain/messages/view_messages.h"
#include "engine/shapes/sg_looks.h"
#include "tests/plugin/editor_rig.h"

#include <functional>
#include <limits>

namespace tovex {
namespace {

using Heights = std::vector<float>;

// Sends shape commands to the engine and checks the list of curves that results, with flat curves
// told apart by height alone. give() sets up a known list with an empty history, tell() carries
// the commands, and the heights, the chosen shape and the undo list are read straight from the
// generator. With the editor open, a change must also reach it as a copy of the generator. Further
// tests cover full and empty lists, undo, snapshots, a stroke during a command and a pause of the
// host.
std::unique_ptr<KELO_SHAPE_Store> flat(float height) {
    auto shape = std::make_unique<KELO_SHAPE_Store>();
    shape->push_segment({ 0.0f, height, 0.5f, 0.5f, 1.0f, height });
    return shape;
}

// Packs a command together with the shape it needs. The shape is handed over, so a command made
// here can be sent once.
template <typename Command>
COMMAND_POST with(const Command& command, std::unique_ptr<KELO_SHAPE_Store> shape) {
    return { command, CommandPayload(std::move(shape)) };
}

struct ShapeCommands : EditorTest {
    /// Flat shapes of these heights, with the given one shown in the editor and nothing to undo.
    void give(const Heights& heights, int current) {
        auto source = std::make_unique<SG>();
        // Cleared first, so that the list holds only the given shapes even if a new generator
        // starts with some.
        source->SG_LFO_SHAPE.clear();
        for (const float height : heights) source->SG_LFO_SHAPE.push_back(*flat(height));
        tell(COMMAND_POST(command::ReplaceShapes{ gate }, CommandPayload(std::move(source))),
             command::SelectShape{ gate, current });
        // The history is dropped last, because replacing the shapes may itself leave something to
        // undo. The gate is held meanwhile, to keep the engine's threads away from the generator.
        const EngineGate::Visit visit(plugin->gate);
        generator(gate).history.reset();
    }
    static Heights heightsOf(const std::vector<KELO_SHAPE_Store>& shapes) {
        Heights heights;
        for (const auto& shape : shapes) heights.push_back(shape.segments.front().y1);
        return heights;
    }
    Heights heights() const { return heightsOf(generator(gate).SG_LFO_SHAPE); }
    Heights undoHeights() const {
        const auto& history = generator(gate).history;
        // Without a history the result is an empty list. With one, there must be a step left to
        // undo.
        return history != nullptr ? heightsOf(history->nextUndo()->list->shapes) : Heights();
    }
    /// Everything else in the plug-in, as a project stores it.
    juce::String others() const {
        juce::XmlElement preset("PRESET");
        plugin->fx_chain.fill_XML_KELO_PRESET(&preset, 0, true);
        auto* const data = preset.getFirstChildElement();
        // Names in the file count from one, so these are PR1 and PR19. A shape command may change
        // both, and everything that is left has to stay the same.
        for (const int edited : { 0, 18 })  // the knob that moves the morph, and the curve
            data->removeChildElement(data->getChildByName("PR" + juce::String(edited + 1)), true);
        return preset.toString();
    }
};

TEST_F(ShapeCommands, ChangeTheListAsAskedAndNothingElse) {
    struct Case {
        const char* what;
        // A function and not a finished command, because a command owns its shape and is used up
        // by sending. The cases in this array are constant.
        std::function<COMMAND_POST()> command;
        Heights heights;
        int current;
    };
    const Heights before{ 0.1f, 0.2f, 0.3f };
    constexpr float nan = std::numeric_limits<float>::quiet_NaN();
    using namespace command;
    const Case cases[] = {
        { "insert",
          [] {
              // The number names the shape to insert after: behind shape 0 means place 1, and the
              // new shape becomes the chosen one.
              return with(InsertShape{ gate, 0 }, flat(0.9f));
          },
          { 0.1f, 0.9f, 0.2f, 0.3f },
          1 },
        { "insert at the end",
          [] {
              // A number beyond the end means the end.
              return with(InsertShape{ gate, 7 }, flat(0.9f));
          },
          { 0.1f, 0.2f, 0.3f, 0.9f },
          3 },
        { "insert nothing",
          [] {
              // The command came without a shape, so nothing may change.
              return COMMAND_POST(InsertShape{ gate, 0 });
          },
          before, 1 },
        { "remove",
          [] {
              // Here a number beyond the end stands for the last shape, unlike in the delete case
              // further down, which refuses it.
              return COMMAND_POST(RemoveShape{ gate, 99 });
          },
          { 0.1f, 0.2f },
          1 },
        { "start with", [] { return with(StartWithShape{ gate }, flat(0.9f)); }, { 0.9f }, 0 },
        { "reverse", [] { return COMMAND_POST(ReverseShapes{ gate }); }, { 0.3f, 0.2f, 0.1f }, 1 },
        { "scale",
          [] {
              // Each height becomes height * 0 + 0.25.
              return COMMAND_POST(ScaleShapes{ gate, 0.0f, 0.25f });
          },
          { 0.25f, 0.25f, 0.25f },
          1 },
        { "start with, scaled",
          [] {
              // The shape sent along replaces the whole list and is scaled on the way: 0.9 * 0.5 +
              // 0 = 0.45.
              return with(ScaleShapes{ gate, 0.5f, 0.0f }, flat(0.9f));
          },
          { 0.45f },
          0 },
        { "scale by no number",
          [] {
              // Not a number would spoil every height for good, so the whole command is refused.
              return COMMAND_POST(ScaleShapes{ gate, nan, 0.25f });
          },
          before, 1 },
        { "basic morph",
          [] {
              return COMMAND_POST(CreateBasicMorph{ gate, 4 });
          },
          { 0.5f, 0.5f },
          0 },
        { "no such morph",
          [] {
              return COMMAND_POST(CreateBasicMorph{ gate, 7 });
          },
          before, 1 },
        { "basic retime",
          [] {
              return COMMAND_POST(CreateBasicRetime{ gate, 3 });
          },
          { 1.0f, 0.0f },
          0 },
        { "add a copy",
          [] {
              // What gets copied is the chosen shape, 0.2, and not shape 0. The number only says
              // where the copy goes, and the copy at place 1 is then the chosen one.
              return COMMAND_POST(AddShape{ gate, 0 });
          },
          { 0.1f, 0.2f, 0.2f, 0.3f },
          1 },
        { "add a flat one",
          [] {
              // The number is beyond the end, so the flat shape comes last.
              return COMMAND_POST(AddShape{ gate, 9, true, 0.5f });
          },
          { 0.1f, 0.2f, 0.3f, 0.5f },
          3 },
        { "keep the old one",
          [] {
              // The new shape takes the place of the chosen one, and the old 0.2 moves behind
              // shape 2. The choice goes with the old shape to place 3.
              return with(AddKeepingCurrent{ gate, 2 }, flat(0.9f));
          },
          { 0.1f, 0.9f, 0.3f, 0.2f },
          3 },
        { "append", [] { return with(AppendShape{ gate }, flat(0.9f)); }, { 0.1f, 0.2f, 0.3f, 0.9f }, 3 },
        { "delete",
          [] {
              // The choice stays with its shape: 0.2 was at place 1 and is now at 0.
              return COMMAND_POST(DeleteShape{ gate, 0, true });
          },
          { 0.2f, 0.3f },
          0 },
        { "delete what isn't there",
          [] {
              return COMMAND_POST(DeleteShape{ gate, 3, true });
          },
          before, 1 },
        { "reorder",
          [] {
              // Each number says which old shape comes to that place, so 1, 2, 0 gives 0.2, 0.3,
              // 0.1. The chosen 0.2 moves from place 1 to 0.
              return COMMAND_POST(ReorderShapes{ gate, 3, { 1, 2, 0 } });
          },
          { 0.2f, 0.3f, 0.1f },
          0 },
        { "no order",
          [] {
              // Shape 1 comes twice and shape 2 is missing. Obeying would lose a curve.
              return COMMAND_POST(ReorderShapes{ gate, 3, { 1, 1, 0 } });
          },
          before, 1 },
        { "half an order",
          [] {
              // Only two places are given for three shapes, so this is refused as well.
              return COMMAND_POST(ReorderShapes{ gate, 2, { 1, 0 } });
          },
          before, 1 },
        { "select",
          [] {
              return COMMAND_POST(SelectShape{ gate, 2 });
          },
          before, 2 },
        { "simplify", [] { return COMMAND_POST(SimplifyMorphs{ gate }); }, before, 1 },
        { "optimize", [] { return COMMAND_POST(OptimizeMorphs{ gate }); }, before, 1 },
        { "undo without a copy", [] { return COMMAND_POST(UndoShapes{ gate }); }, before, 1 },
    };
    tell(OpenShapeEditor{ gate });
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        give(before, 1);
        // Taken after give(), so that only what the command itself does can make a difference.
        const auto othersBefore = others();
        tell(c.command());
        EXPECT_EQ(heights(), c.heights);
        EXPECT_EQ(generator(gate).currentShape(), c.current);
        EXPECT_EQ(others(), othersBefore);
        // A copy sent to the editor means that the list changed, and then the old one must be
        // there to undo. No copy means that neither the list nor the history may have moved.
        if (const auto* const shown = sentWith<report::GeneratorOpened, SG>()) {
            EXPECT_EQ(heightsOf(shown->SG_LFO_SHAPE), c.heights);
            EXPECT_STREQ(shown->looks->SG_FINAL_LABEL, generator(gate).looks->SG_FINAL_LABEL);
            EXPECT_EQ(undoHeights(), before);
        } else {
            EXPECT_EQ(heights(), before) << "the editor must get the change";
            EXPECT_EQ(undoHeights(), Heights());
        }
    }
}

TEST_F(ShapeCommands, StopAtTenShapesAndBeginWithNone) {
    const Heights full(10, 0.5f);
    give(full, 0);
    // All four ways of adding meet a full list. None may add an eleventh shape or push out one of
    // the ten.
    tell(with(command::InsertShape{ gate, 0 }, flat(0.9f)), command::AddShape{ gate, 0 },
         with(command::AddKeepingCurrent{ gate, 0 }, flat(0.9f)), with(command::AppendShape{ gate }, flat(0.9f)));
    EXPECT_EQ(heights(), full);

    // Empties the list directly, and then updates the morph so that it fits the empty list.
    const auto withoutShapes = [&] {
        generator(gate).SG_LFO_SHAPE.clear();
        generator(gate).Update_Morph();
    };
    withoutShapes();
    tell(with(command::InsertShape{ gate, 3 }, flat(0.9f)));
    EXPECT_EQ(heights(), Heights{ 0.9f });
    withoutShapes();
    // There is no chosen shape to keep, so the new one is alone afterwards.
    tell(with(command::AddKeepingCurrent{ gate, 0 }, flat(0.8f)));
    EXPECT_EQ(heights(), Heights{ 0.8f });
    withoutShapes();
    // There is nothing to copy either. A shape must still appear, whatever its height.
    tell(command::AddShape{ gate, 0 });
    EXPECT_EQ(heights().size(), 1u);
}

TEST_F(ShapeCommands, UndoBringsBackShapesAndTheirWayToMelt) {
    auto& pulse = control(*plugin, "Pulse");
    give({ 0.1f, 0.2f }, 0);
    pulse.setValue(0.7f);
    // The morph made here also sets its knob to 0 and the mode back to linear, so one undo has to
    // restore three things.
    tell(command::SetMorphMode{ gate, MorphMode::eased }, command::CreateBasicMorph{ gate, 2 });
    EXPECT_EQ(pulse.getValue(), 0.0f);
    EXPECT_EQ(generator(gate).settings.SG_SHAPE_MORPH_MODE, MorphMode::linear);
    const Heights made = heights();
    tell(command::OpenShapeEditor{ gate });
    EXPECT_TRUE(heard<report::ShapeHistoryChanged>().back().hasEarlier);
    tell(command::UndoShapes{ gate });
    EXPECT_EQ(heights(), (Heights{ 0.1f, 0.2f }));
    EXPECT_FLOAT_EQ(generator(gate).get_morph_position(), 0.7f) << "where its knob stood before the menu moved it";
    EXPECT_EQ(generator(gate).settings.SG_SHAPE_MORPH_MODE, MorphMode::eased);
    // A single undo uses up the history, so choosing the morph mode was no step of its own.
    EXPECT_FALSE(heard<report::ShapeHistoryChanged>().back().hasEarlier);
    EXPECT_TRUE(heard<report::ShapeHistoryChanged>().back().hasLater);
    // Redo must bring back the mode along with the shapes.
    tell(command::UndoShapes{ .generator = gate, .isRedo = true });
    EXPECT_EQ(heights(), made);
    EXPECT_EQ(generator(gate).settings.SG_SHAPE_MORPH_MODE, MorphMode::linear);
}

TEST_F(ShapeCommands, SnapshotsBecomeAMorphAtTheSlowestRate) {
    // Steps 7, 10, 12 and 11 of the rate control are cycles of 1, 1/2, 1/4 and 1/3 of a bar.
    tell(command::DropSnapshots{}, with(command::AddSnapshot{ 7 }, flat(0.1f)),
         with(command::AddSnapshot{ 10 }, flat(0.2f)), with(command::AddSnapshot{ 12 }, flat(0.3f)),
         with(command::AddSnapshot{ 11 }, flat(0.4f)));
    EXPECT_EQ(heard<report::SnapshotsShown>().back().last, 3);
    auto& rate = control(*plugin, "Rate");
    tell(command::ApplySnapshots{ gate, rate.getParameterIndex() });
    EXPECT_EQ(heights(), (Heights{ 0.1f, 0.2f, 0.3f, 0.4f }));
    const auto& shapes = generator(gate).SG_LFO_SHAPE;
    // All shapes have to fit the slowest cycle, a whole bar. The one of half a bar is repeated
    // twice and the one of a quarter four times. The third of a bar stays a single segment and
    // runs at three times the speed.
    const std::size_t segments[] = { 1, 2, 4, 1 };
    const float speeds[] = { 1.0f, 1.0f, 1.0f, 3.0f };
    for (std::size_t i = 0; i < 4; ++i) {
        EXPECT_EQ(shapes[i].segments.size(), segments[i]) << i;
        EXPECT_FLOAT_EQ(shapes[i].speed, speeds[i]) << i;
    }
    EXPECT_FLOAT_EQ(rate.getValue(), positionOfStep(7, 25));
    // Applying uses up the snapshots, and -1 says that none is left.
    EXPECT_EQ(heard<report::SnapshotsShown>().back().last, -1);

    rate.setValue(0.0f);
    // These snapshots are taken from a generator's own shapes and with -1 in place of a step. So
    // there is no slowest rate to find, and the rate control must stay where it is.
    tell(command::SnapshotShapes{ gate, -1 }, command::ApplySnapshots{ space, rate.getParameterIndex() });
    EXPECT_EQ(heightsOf(generator(space).SG_LFO_SHAPE), (Heights{ 0.1f, 0.2f, 0.3f, 0.4f }));
    EXPECT_EQ(rate.getValue(), 0.0f) << "nothing to align";
}

TEST_F(ShapeCommands, NeverLoseAStrokeInBetween) {
    // A stroke swaps a shape in on the audio thread while the service thread works on its copy.
    give(Heights(10, 0.5f), 0);
    SG stroke;
    for (int round = 0; round < 50; ++round) {
        // Sent without waiting for the result, so that the stroke below can fall into the middle
        // of the work.
        ASSERT_TRUE(send(*plugin, command::ReverseShapes{ gate }));
        play();
        // The heights run from 0 to 0.049 and never repeat, so neither an earlier stroke nor the
        // 0.5 of the other shapes can stand in for this one.
        const float height = 0.001f * static_cast<float>(round);
        {
            const EngineGate::Visit visit(plugin->gate);
            SG& live = generator(gate);
            live.SG_LFO_SHAPE[4].segments[0].y1 = height;
            // The counter shows that the shapes have changed since a copy was taken. Without it,
            // the finished copy could overwrite the stroke.
            ++live.shapeChanges;
        }
        hear();
        // The place is left open. The stroke is at 4 if the reversal came before it, and at 9 - 4
        // = 5 if the reversal was applied to it.
        EXPECT_THAT(heights(), testing::Contains(height)) << round;
    }
}

TEST_F(ShapeCommands, TheChosenShapeOutlastsAPauseOfTheHost) {
    give({ 0.1f, 0.2f, 0.3f, 0.4f }, 0);
    tell(command::OpenShapeEditor{ .generator = gate }, command::SelectShape{ gate, 3 });
    juce::Thread::sleep(250);  // the host stops, and then plays again
    play(2);
    // The choice must survive the gap, and must not fall back to the place where the morph stands.
    EXPECT_EQ(generator(gate).currentShape(), 3);
    tell(command::DeleteShape{ .generator = gate, .shape = 0 });
    // Removing a shape in front moves the chosen one from 3 to 2, so the same curve stays chosen.
    EXPECT_EQ(generator(gate).currentShape(), 2);
}

}  // namespace
}  // namespace tovex

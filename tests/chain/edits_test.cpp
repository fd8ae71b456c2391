/*
 * Drives the engine's edit calls on a small hand-made chain and checks the answers meant for the
 * editor: value texts, morph partners, released slot knobs and the curve display. A test adds its
 * controls, rebuilds the chain, makes a call and then collects the reports which that call left
 * behind. Collecting empties the queue, so an expectation covers just what happened since the
 * collection before it.
 */
#include "engine/chain/messages/shape_messages.h"
#include "engine/chain/messages/view_messages.h"
#include "engine/chain/reports.h"
#include "tests/chain/small_chain.h"
#include "tests/support/allocations.h"

#include <gmock/gmock.h>

namespace tovex {
namespace {

using test::SmallChain;

// The editor counts as open from the start, because a closed one is sent no value texts.
struct Edits : testing::Test {
    Edits() { small.chain.editor.EDITOR_OPEN = true; }
    void build() {
        small.chain.Rebuild_FX_and_send_to_GUI(false);
        // Throws away the reports of the rebuild itself, which would otherwise turn up in a test's
        // first collection.
        small.reports();
    }
    // Empties the queue and returns the value texts found in it. The text is written here, on the
    // collecting side, so writeValueText has to run before the record's text is read.
    std::vector<std::string> texts() {
        std::vector<std::string> all;
        for (const CommandRecord& record : small.reports()) {
            writeValueText(*record);
            if (record->as<report::ValueText>() != nullptr) all.emplace_back(record->text.c_str());
        }
        return all;
    }
    SmallChain small;
};

TEST_F(Edits, AnswersWithTheTextOfTheNewValue) {
    SG& knob = small.addControl(0, 0, "KNOB", 0);
    SG& rate = small.addControl(0, 1, "RATE", 1, 1);
    SG& deputy = small.addControl(0, 2, "DEPUTY", 2, 2);
    // Unit 7 shows a position as a percentage, 0.25 as "25.0 %". The rate has the same unit, so
    // its "8.00 s" further down comes from the sync mode.
    knob.settings.SG_UNIT = rate.settings.SG_UNIT = 7;
    rate.settings.SG_SYNC = SgSync::seconds;
    // With these links at zero the deputy's label belongs to the knob: turned to 0.9, it still
    // answers with the knob's 0.25.
    deputy.settings.CONNECTED_TO_CHILD_FX_LABEL_LV = 0, deputy.settings.CONNECTED_TO_CHILD_FX_LABEL_SG = 0;
    deputy.settings.CONNECTED_TO_CHILD_FX_LABEL_FX = 0, deputy.settings.SG_UNIT = 7;
    build();
    const auto turn = [&](const SG& control, float value) {
        small.chain.FX_SG_KNOB_SetValue(control.settings, value, 0, true);
    };

    // Formatting is left to texts(), outside the measured call, so turning a knob must not
    // allocate.
    EXPECT_EQ(allocationsIn([&] { turn(knob, 0.25f); }), 0);
    EXPECT_THAT(texts(), testing::ElementsAre("25.0 %"));
    turn(knob, 0.25f);
    EXPECT_THAT(texts(), testing::ElementsAre()) << "nothing has changed";
    small.chain.FX_SG_MASTER_KNOB_send_Label_Value_to_GUI(knob.settings);
    EXPECT_THAT(texts(), testing::ElementsAre("25.0 %")) << "but somebody asks";
    turn(rate, 1.0f);
    EXPECT_THAT(texts(), testing::ElementsAre("8.00 s")) << "a synced control shows its time";
    turn(deputy, 0.9f);
    EXPECT_THAT(texts(), testing::ElementsAre("25.0 %")) << "speaks for the knob";

    // Closing the editor silences the text alone. The new position still has to reach the
    // settings.
    small.chain.editor.EDITOR_OPEN = false;
    turn(knob, 0.5f);
    EXPECT_THAT(texts(), testing::ElementsAre()) << "no editor shows it";
    EXPECT_FLOAT_EQ(knob.settings.SG_GUI_POS_CURRENT_IN, 0.5f);
}

TEST_F(Edits, RepeatsAnUnchangedTextLessAndLess) {
    SG& knob = small.addControl(0, 0, "KNOB", 0);
    build();
    std::string sent;
    // Collecting inside the loop gives one mark per call. Calls 1 to 11 send, 12 to 50 are silent,
    // 51 and 52 send again, and the last ten are silent: 62 in all.
    for (int i = 0; i < 62; ++i) {
        small.chain.Send_Label_Value_for_this_sg(&knob, false);
        sent += texts().empty() ? '.' : 'x';
    }
    // The first call counts as a change.
    EXPECT_EQ(sent, std::string(11, 'x').append(39, '.').append("xx").append(10, '.'));
}

// A destination tag finds the source tag with the same number, whatever the case of its letters.
// The control with 12 stands first, so a comparison that stopped after the digit 1 would return it
// instead of "ONE".
TEST_F(Edits, MorphPartnersMeetByTheWholeNumber) {
    small.addControl(0, 0, "TWELVE:MORPHMENUSRC12:", 0);
    small.addControl(0, 1, "ONE:MorphMenuSrc1:", 1, 1);
    SG& curve = small.addControl(0, 2, "CURVE:MORPHMENUDST1:", -1, 2);
    // A number that no source carries and a label without a tag both have to give a null pointer.
    SG& lonely = small.addControl(0, 3, "CURVE:MORPHMENUDST3:", -1, 3);
    SG& plain = small.addControl(0, 4, "CURVE", -1, 4);
    build();
    const SG* partner = small.chain.get_PARENT_SG_move_this_one_auto(curve.settings);
    ASSERT_NE(partner, nullptr);
    EXPECT_STREQ(partner->looks->SG_FINAL_LABEL, "ONE:MorphMenuSrc1:");
    EXPECT_EQ(small.chain.get_PARENT_SG_move_this_one_auto(lonely.settings), nullptr);
    EXPECT_EQ(small.chain.get_PARENT_SG_move_this_one_auto(plain.settings), nullptr);
}

TEST_F(Edits, ReleasedSlotKnobsLandWhereTheyShould) {
    SG& source = small.addControl(0, 0, "SOURCE:MORPHMENUSRC1:", 0);
    SG& curve = small.addControl(0, 1, "CURVE:MORPHMENUDST1:", -1, 1);
    SG& other = small.addControl(0, 2, "OTHER", -1, 2);
    // The source feeds the curve's morph slot, so a value released on that slot lands in the
    // source's settings.
    SmallChain::feedSlot(source, curve, InputSlot::morph);
    curve.settings.SG_MODE = SgMode::lfo;
    // Three shapes lie at 0, 0.5 and 1, which is why 0.6 snaps to 0.5 at the end of a drag.
    curve.SG_LFO_SHAPE.assign(3, KELO_SHAPE_Store::diagonal());
    curve.Update_Morph();
    build();
    small.chain.Enable_SG_EDITOR_SGC_Prop(true, curve.settings);
    const auto release = [&](SG& sg, int slot, float value) {
        small.chain.SG_EDITOR_SGC_Set_Value_from_GUI_UP(&sg, slot, value);
    };

    release(other, InputSlot::sync, 0.5f);
    EXPECT_EQ(other.settings.SG_SYNC, 0) << "the editor shows another generator";
    // Cleared by hand, so that finding it set afterwards is due to the release on the next line.
    small.chain.host.SYNC_CHANGED = false;
    release(curve, InputSlot::sync, 0.5f);
    EXPECT_EQ(curve.settings.SG_SYNC, 5);
    EXPECT_TRUE(small.chain.host.SYNC_CHANGED);

    release(curve, InputSlot::morph, 0.6f);
    EXPECT_FLOAT_EQ(source.settings.SG_GUI_POS_CURRENT_IN, 0.6f) << "no drag, no snap";
    small.chain.editor.SG_EDITOR_MORPH_DRAG = true;
    release(curve, InputSlot::morph, 0.6f);
    EXPECT_FLOAT_EQ(source.settings.SG_GUI_POS_CURRENT_IN, 0.5f) << "the nearest of three shapes";
    // The morph slot was released twice, but the release without a drag must not report the end of
    // one.
    EXPECT_EQ(small.reports<report::MorphDragEnded>().size(), 1u);
    // Nothing is expected of this slot number except that the call returns.
    release(curve, 99, 0.5f);
}

TEST_F(Edits, EditorSeesCurveAndSlots) {
    SG& curve = small.addControl(0, 0, "CURVE", -1);
    curve.settings.SG_MODE = SgMode::lfo;
    KELO_SHAPE_Store high = KELO_SHAPE_Store::diagonal();
    // Makes the second shape differ from the first, so the report can show which of the two was
    // sent at position 1.
    high.segments[0].y1 = 1.0f;
    curve.SG_LFO_SHAPE = { KELO_SHAPE_Store::diagonal(), high };
    curve.Update_Morph();
    build();
    // Done before the measured call, which must not allocate although it sends a whole shape.
    small.chain.lent.refill();
    small.chain.Enable_SG_EDITOR_SGC_Prop(true, curve.settings);
    small.chain.editor.SG_EDITOR_MORPH_DRAG = true;
    curve.set_morph_position(1.0f);
    EXPECT_EQ(allocationsIn([&] { small.chain.SG_EDITOR_SGC_Global_Update_to_GUI(curve.settings, false); }), 0);

    // The list has to stay alive to the end of the test, since the pointers below lead into its
    // payloads. The order is fixed: position, shape, then the display with its slot values.
    const auto reports = small.reports();
    ASSERT_EQ(reports.size(), 3u);
    ASSERT_NE(reports[0]->as<report::MorphPosition>(), nullptr);
    EXPECT_FLOAT_EQ(reports[0]->as<report::MorphPosition>()->position, 1.0f) << "snapped";
    const auto* shape = reports[1]->payload.get<KELO_SHAPE_Store>();
    ASSERT_NE(shape, nullptr);
    EXPECT_FLOAT_EQ(shape->segments[0].y1, 1.0f);
    const auto* display = reports[2]->payload.get<SG_EDITOR_SGC_FOR_GUI_UPDATE>();
    ASSERT_NE(display, nullptr);
    EXPECT_FLOAT_EQ(display->slot_value[InputSlot::morph], 1.0f);
}

}  // namespace
}  // namespace tovex

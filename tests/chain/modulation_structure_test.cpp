/*
 * Checks what a rebuild makes of a network of generators: it drops those that feed nothing,
 * renumbers levels and indices without gaps, and redirects what refers to them by address. The
 * tests build a network by hand with add(), addControl(), feed() and feedSlot(), call
 * Rebuild_FX_and_send_to_GUI(), and then look at addresses, links, the editor and MIDI learn.
 * Others cover the lookup of addresses, the way a control is displayed, and the list of masters
 * that the rebuild puts in order. References to surviving generators are used after the rebuild,
 * so these objects must stay where they are in memory.
 */
#include "engine/shapes/value_operations.h"
#include "tests/chain/small_chain.h"

#include <gmock/gmock.h>

namespace tovex {
namespace {

using test::SmallChain;
using testing::ElementsAre;

std::vector<std::string> names(const GeneratorList& generators) {
    std::vector<std::string> all;
    for (const auto& generator : generators) all.emplace_back(generator->looks->SG_FINAL_LABEL);
    return all;
}

/// "level.index" of the generator with this label.
std::string addressOf(const Engine_FX_Chain& chain, const char* label) {
    const SG* found = chain.Get_SG_containing(label);
    return found == nullptr ? "gone"
                            : std::to_string(found->settings.ID_LV) + '.' + std::to_string(found->settings.ID_SG);
}

// Levels 0 and 2 vanish with the orphan and its feeder, so level 1 becomes 0 and level 3 becomes
// 1. Within the levels, index 4 becomes 0, and 2 and 5 become 0 and 1.
TEST(ModulationStructure, ClosesGapsAndKeepsEveryLinkOnItsGenerator) {
    SmallChain small;
    SG& knob = small.add(3, 5, "knob");
    SG& curve = small.add(3, 2, "curve");
    SG& upper = small.add(1, 4, "upper");
    small.add(0, 0, "orphan");
    SG& feedsOrphan = small.add(2, 0, "feeds the orphan");
    // This one does feed something, but only the orphan. It must go too, so a single pass that
    // looks for unused generators in the wrong order isn't enough.
    small.feed(feedsOrphan, { 0, 0, 0, 0 });
    SmallChain::feedSlot(knob, curve, InputSlot::morph);
    // Level -1 stands for the parameters of an effect slot: here slot 0, parameter 1.
    small.feed(curve, { 0, -1, 0, 1 });
    small.feed(upper, { 0, -1, 0, 0 });
    // Two more kinds of link, both to the curve at 3.2. They must follow it to 1.0 although it
    // neither feeds nor is fed through them.
    knob.settings.CONNECTED_TO_CHILD_GUI_FOLLOW_LV = upper.settings.CONNECTED_TO_CHILD_FX_LABEL_LV = 3;
    knob.settings.CONNECTED_TO_CHILD_GUI_FOLLOW_SG = upper.settings.CONNECTED_TO_CHILD_FX_LABEL_SG = 2;
    // Settings of a level must move with the level: 11 goes from 1 to 0, and 33 from 3 to 1.
    small.chain.levels[3].WH_C = 33;
    small.chain.levels[1].WH_C = 11;
    small.chain.Enable_SG_EDITOR_SGC_Prop(true, { 0, 3, 0, 2 });

    small.chain.Rebuild_FX_and_send_to_GUI(false);

    EXPECT_THAT(names(small.chain.SGCHAIN), ElementsAre("upper", "curve", "knob"));
    EXPECT_EQ(addressOf(small.chain, "upper"), "0.0");
    EXPECT_EQ(addressOf(small.chain, "curve"), "1.0");
    EXPECT_EQ(addressOf(small.chain, "knob"), "1.1");
    EXPECT_EQ(small.chain.levels[0].WH_C, 11);
    EXPECT_EQ(small.chain.levels[1].WH_C, 33);

    // An input slot stores the index of its feeder on the same level. The knob moved from 5 to 1,
    // so the number changes while the link stays.
    EXPECT_EQ(curve.settings.SGC_P[InputSlot::morph], 1);
    EXPECT_TRUE(feedsMainInput(curve, small.parameter(0, 1)));
    EXPECT_TRUE(feedsMainInput(upper, small.parameter(0, 0)));
    EXPECT_EQ(knob.settings.CONNECTED_TO_CHILD_GUI_FOLLOW_LV, 1);
    EXPECT_EQ(knob.settings.CONNECTED_TO_CHILD_GUI_FOLLOW_SG, 0);
    EXPECT_EQ(upper.settings.CONNECTED_TO_CHILD_FX_LABEL_LV, 1);
    EXPECT_EQ(upper.settings.CONNECTED_TO_CHILD_FX_LABEL_SG, 0);
    EXPECT_EQ(small.chain.editor.SG_EDITOR_ID, (SG_ID{ 0, 1, 0, 0 }))
        << "the editor still edits the curve that it shows";
}

TEST(ModulationStructure, RemovesAGeneratorWithAllThatOnlyServesIt) {
    SmallChain small;
    SG& control = small.addControl(0, 0, "control", 0);
    SG& curve = small.add(0, 1, "curve");
    SG& rate = small.add(0, 2, "rate");
    SG& learnt = small.addControl(0, 3, "learnt", 1, 2);
    SmallChain::feedSlot(curve, control, InputSlot::range);
    SmallChain::feedSlot(rate, curve, InputSlot::rate);
    SmallChain::feedSlot(learnt, curve, InputSlot::sync);  // shared: it must stay
    SmallChain::feedSlot(learnt, control, InputSlot::offset);
    small.chain.Rebuild_FX_and_send_to_GUI(false);
    small.chain.MIDIMAP_start_learn(1, 0, 3);
    // The curve has index 1, which the learnt control takes over once curve and rate are gone. An
    // editor that only kept the address would then show the wrong generator.
    small.chain.Enable_SG_EDITOR_SGC_Prop(true, { 0, 0, 0, 1 });

    // The rate served only the curve and goes with it. The learnt control also feeds the offset of
    // the control, so it survives and moves from index 3 to 1.
    small.chain.LV_delete_on_same(&curve);
    small.chain.Rebuild_FX_and_send_to_GUI(false);

    EXPECT_THAT(names(small.chain.SGCHAIN), ElementsAre("control", "learnt"));
    EXPECT_EQ(control.settings.SGC_P[InputSlot::range], -1);
    EXPECT_EQ(control.settings.SGC_P[InputSlot::offset], 1);
    EXPECT_EQ(small.chain.midi.LEARN_HOST_POS, -1) << "the controller must not be bound to another control";
    EXPECT_FALSE(small.chain.editor.SG_EDITOR_ON) << "what the editor showed is gone";
    small.play();
}

// The next structure is prepared while the sound plays on, and the musician may move a control meanwhile.
TEST(ModulationStructure, KeepsWhatMovesDuringARebuild) {
    SmallChain small;
    small.add(0, 0, "orphan");
    SG& control = small.addControl(0, 1, "control", 0);
    small.chain.Rebuild_FX_and_send_to_GUI(false);
    // Gives the second rebuild something to remove; after the first one the control is alone at
    // index 0.
    small.add(0, 1, "another orphan");

    bool hasMoved = false;
    // The rebuild hands over its work in pieces, and the caller decides how to run them. This one
    // moves the control and plays a slice right after the first piece, once only, so the change
    // falls into the middle of the rebuild.
    small.chain.Rebuild_FX_and_send_to_GUI(false, [&](const std::function<void()>& work) {
        work();
        if (std::exchange(hasMoved, true)) return;
        small.chain.FX_SG_KNOB_SetValue(control.settings, 0.7f, 0, false);
        small.play();
    });
    EXPECT_EQ(control.settings.SG_GUI_POS_CURRENT_IN, 0.7f);
    EXPECT_EQ(small.chain.get_master(control.settings)->settings.SG_GUI_POS_CURRENT_IN, 0.7f);
    // The settings and the master hold the new value already; this slice shows that it reaches the
    // effect's parameter as well.
    small.play();
    EXPECT_EQ(small.chain.FX_CHAIN[0]->processors[0]->value_follow, 0.7f);
    EXPECT_EQ(small.chain.SGCHAIN.size(), 1u);
}

TEST(ModulationStructure, FindsAddressesOutsideTheTable) {
    SmallChain small;
    for (int index = 0; index < 40; ++index) small.addControl(0, index, "", -1, 0);
    const Engine_FX_Chain& chain = small.chain;
    EXPECT_EQ(chain.get_SG({ 0, 0, 0, 16 }), chain.SGCHAIN[16].get());
    EXPECT_EQ(chain.get_SG({ 0, 0, 0, 39 }), chain.SGCHAIN[39].get());
    // An empty level, a level far too high, a negative index, a slot that isn't there and a wrong
    // first number all give null. Only the index of an effect parameter is limited instead: 99
    // becomes 17.
    for (const SG_ID& unknown : { SG_ID{ 0, 1, 0, 0 }, SG_ID{ 0, 512, 0, 0 }, SG_ID{ 0, 0, 0, -1 },
                                  SG_ID{ 0, -1, 7, 0 }, SG_ID{ 1, 0, 0, 0 } })
        EXPECT_EQ(chain.get_SG(unknown), nullptr);
    EXPECT_EQ(chain.get_SG({ 0, -1, 0, 99 }), &small.parameter(0, 17)) << "limited to the last parameter of Volume";
}

TEST(ModulationStructure, ShowsAControlByWhatItDrives) {
    // The numbers that SG_GUI_SHOWS_AS takes, given names for the table below.
    enum { knob = 0, bipolar = 1, trigger = 2, selector = 3, operation = 4, curve = 5 };
    struct Case {
        const char* what;
        int mode, drivenValue, forced;
        float process;
        int expected;
    };
    constexpr Case cases[] = {
        { "a plain value", SgMode::follow, 0, -1, 0.0f, knob },
        { "an offset", SgMode::follow, InputSlot::offset, -1, 0.0f, bipolar },
        { "a trigger", SgMode::follow, InputSlot::trigger, -1, 0.0f, trigger },
        { "something without a slot", SgMode::follow, -1, -1, 0.0f, selector },
        { "forced by the structure", SgMode::follow, 0, selector, 0.0f, selector },
        { "a value operation with its own display", SgMode::follow, 0, -1, positionOf(ValueOperation::subInput),
          operation },
        { "an LFO", SgMode::lfo, 0, -1, 0.0f, curve },
    };
    // A new chain for each case, since the rebuild writes its result into the settings. A forced
    // display wins over the driven value: with value 0 alone the control would be a knob.
    for (const Case& c : cases) {
        SmallChain small;
        SG& control = small.addControl(0, 0, "", -1);
        control.settings.SG_MODE = c.mode;
        control.looks->SG_GUI_SHOWS_AS_FORCED = c.forced;
        control.settings.SGC_GUI_FOLLOW_OUT[InputSlot::process] = c.process;
        small.parameter(0, 0).looks->SG_GUI_SHOWS_IS = c.drivenValue;
        small.chain.Rebuild_FX_and_send_to_GUI(false);
        EXPECT_EQ(control.settings.SG_GUI_SHOWS_AS, c.expected) << c.what;
    }
}

TEST(MasterList, IsInTheOrderOfTheView) {
    SmallChain small;
    small.addControl(0, 0, "knob", 0);
    small.addControl(0, 1, "selector", 1, 1).looks->SG_GUI_SHOWS_AS_FORCED = 3;
    small.addControl(1, 0, "curve", -1, 2).settings.SG_MODE = SgMode::lfo;
    SG& hidden = small.addControl(2, 0, "hidden", -1, 3);
    // Without a master it must not appear in the list below.
    hidden.settings.SG_IS_CONNECTED_TO_MASTER = false;
    small.chain.Rebuild_FX_and_send_to_GUI(false);

    const GeneratorList& masters = small.chain.MASTER_SG_CHAIN;
    // Eight fixed entries come first and FRONT comes last. Between them the curve stands before
    // the knob and the knob before the selector, whatever their order in the structure, so the
    // selector has index 8 + 2 = 10.
    EXPECT_THAT(names(masters),
                ElementsAre("BACK", "SUPERFORM 1", "SUPERFORM 2", "SUPERFORM 3", "SUPERFORM 4", "SUPERFORM 5",
                            "PLAQUE 1", "PLAQUE 2", "curve", "knob", "selector", "FRONT"));
    EXPECT_EQ(small.chain.get_master_index({ 0, 0, 0, 1 }), 10);
    EXPECT_FLOAT_EQ(masters[8]->looks->SG_GUI_X, 0.2f) << "third in the structure, and without a place of its own";
    EXPECT_EQ(small.chain.get_master(small.parameter(0, 0).settings), nullptr);
}

}  // namespace
}  // namespace tovex

// The structure definition is built into the plug-in, but even a damaged one must leave a chain that plays.
#include "tests/chain/small_chain.h"

#include <gtest/gtest.h>
#include <juce_core/juce_core.h>

namespace tovex {
namespace {

// Starts without slots, so that the documents alone decide what the chain holds.
struct Reader : test::SmallChain {
    Reader() : SmallChain({}) {}
    // The parsed document lives until the end of this statement, which covers the whole call.
    void read(const char* allFx) { chain.load_XML_KELO_FX(juce::parseXML(allFx).get()); }
    void startUp() {
        chain.Rebuild_FX_and_send_to_GUI(false);
        play();
    }
};

// Fractions are stored multiplied by 100000: Gf 50000 arrives as 0.5 and MC 30000 as 0.3. Slots
// and generators are announced by a count, and single entries may be missing from it, like FX1 and
// SG1 here.
TEST(StructureReader, TakesWhatIsThereAndTheInitialValueForTheRest) {
    Reader r;
    r.read(R"(<ALL_FX>
        <PGUI SHO="1" A="-1" G="0" Gf="50000" H="Other" EP0="200000" EN0="ground" EP7="200000" WH_P1="5"/>
        <FXC><FXCHAIN A="2"><FX0 D="6"/></FXCHAIN></FXC>
        <SGC><SGCHAIN><Structure As="3">
            <SG0 B="0" L="1" GI="0" F="ONE::"/><SG2 B="1" L="1" GI="1" F="TWO::" ID_LV="4"/>
        </Structure></SGCHAIN></SGC>
        <SG_BACK MC="30000"/></ALL_FX>)");
    EXPECT_FLOAT_EQ(r.chain.editor.ZARN_Lock_WH_Proportion, 6.5f);  // -1 means the initial value
    EXPECT_FLOAT_EQ(r.chain.editor.Global_SCREEN_DIV, 0.0f);
    EXPECT_FLOAT_EQ(r.chain.editor.Global_SCREEN_DIV_FLW, 0.5f);
    EXPECT_STREQ(r.chain.preset.TEMP_DEV_NAME_FOR_PRESET, "Other");
    EXPECT_FLOAT_EQ(r.chain.VISUAL_SG[0]->looks->SG_GUI_W, 0.3f);

    ASSERT_EQ(r.chain.FX_CHAIN.size(), 2u);
    EXPECT_EQ(r.chain.FX_CHAIN[0]->type, 6);
    EXPECT_EQ(r.chain.FX_CHAIN[1]->type, 0);  // announced, but missing

    EXPECT_FLOAT_EQ(r.chain.levels[0].WH_P, 2.0f);
    EXPECT_STREQ(r.chain.levels[0].WH_N, "ground");
    EXPECT_FLOAT_EQ(r.chain.levels[1].WH_P, 13.0f);  // keys of the other form are ignored
    EXPECT_FLOAT_EQ(r.chain.levels[7].WH_P, 13.0f);  // and so are levels without a generator
    r.startUp();
}

// Each case is read over a chain that already has one slot and one generator. What a document
// doesn't mention must survive. A slot count that it does state is held between 0 and 256, so -5
// gives 0 and 2000000000 gives 256; text that is no number counts as 0.
TEST(StructureReader, KeepsWhatADocumentLacks) {
    struct Case {
        const char* document;
        std::size_t slots;
    };
    constexpr Case cases[] = {
        { "<ALL_FX/>", 1 },
        { R"(<ALL_FX><FXC><FXCHAIN FXCHAIN_size="0"/></FXC></ALL_FX>)", 1 },  // ignored without <PGUI>
        { R"(<ALL_FX><PGUI/></ALL_FX>)", 1 },
        { R"(<ALL_FX><PGUI/><SGC><SGCHAIN><Structure structure_size="0"/></SGCHAIN></SGC></ALL_FX>)", 1 },
        { R"(<ALL_FX><PGUI/><FXC><FXCHAIN FXCHAIN_size="x"/></FXC></ALL_FX>)", 0 },
        { R"(<ALL_FX><PGUI/><FXC><FXCHAIN FXCHAIN_size="-5"/></FXC></ALL_FX>)", 0 },
        { R"(<ALL_FX><PGUI/><FXC><FXCHAIN FXCHAIN_size="2000000000"/></FXC></ALL_FX>)", 256 },
    };
    for (const Case& c : cases) {
        Reader r;
        r.read(R"(<ALL_FX><PGUI/><FXC><FXCHAIN FXCHAIN_size="1"><FX0 ID_SG="6"/></FXCHAIN></FXC><SGC><SGCHAIN>
            <Structure structure_size="1"><SG0 SG_IS_CONNECTED_TO_MASTER="1"/></Structure></SGCHAIN></SGC></ALL_FX>)");
        r.read(c.document);
        EXPECT_EQ(r.chain.FX_CHAIN.size(), c.slots) << c.document;
        // Even a structure_size of 0 leaves one generator.
        EXPECT_EQ(r.chain.SGCHAIN.size(), 1u) << c.document;
        // Whatever was read, the chain must get through a rebuild and a slice.
        r.startUp();
    }
}

}  // namespace
}  // namespace tovex

// The instrument as the engine finds it after loading: what other code and every saved project rely on.

#include "engine/chain/engine_fx_chain.h"
#include "engine/effects/engine_fx.h"
#include "resources/embedded.h"
#include "resources/instrument.h"

#include <gmock/gmock.h>
#include <juce_core/juce_core.h>

#include <map>

namespace tovex {
namespace {

using testing::ElementsAre;

class Instrument : public testing::Test {
protected:
    void SetUp() override {
        chain.prepareToPlay(48000.0, 512);
        chain.load_XML_KELO_FX(embedded::structure()->getFirstChildElement());
        chain.Rebuild_FX_and_send_to_GUI(false);
        chain.HOST_PARAM_create_vector();
    }
    static std::string keyOf(const SG& sg) { return sg.settings.SG_NAME; }

    fast_Bezier curves;
    Engine_FX_Chain chain { &curves };
};

TEST_F(Instrument, SurvivesTheRepairUnchanged) {
    std::vector<int> types;
    int parameters = 0;
    for (const auto& slot : chain.FX_CHAIN) {
        types.push_back(slot->type);
        parameters += static_cast<int>(slot->params.size());
    }
    EXPECT_THAT(types, ElementsAre(19, 7, 81, 60, 65, 6, 6));
    EXPECT_EQ(parameters, 132);

    ASSERT_EQ(chain.SGCHAIN.size(), instrument::generators().size());
    for (const auto& row : instrument::generators()) {
        const SG* const sg = chain.get_SG({ 0, row.level, 0, row.index });
        ASSERT_NE(sg, nullptr) << row.key;
        EXPECT_EQ(keyOf(*sg), row.key);
        EXPECT_EQ(sg->settings.SG_GUI_POS_CURRENT_IN, sg->settings.SG_GUI_POS_DEFAULT) << row.key;
        EXPECT_EQ(sg->settings.SGC_GUI_FOLLOW_OUT[InputSlot::range] > 0.0f, true) << row.key << " would be mute in its editor";
    }
}

// The view finds the masters of its groups by position.
TEST_F(Instrument, ListsItsControlsInTheOrderOfTheFace) {
    std::vector<std::string> keys;
    for (const auto& master : chain.MASTER_SG_CHAIN) keys.push_back(keyOf(*master));
    EXPECT_THAT(keys, ElementsAre("", "", "", "", "", "", "", "", "GATE", "VOICE", "SPACE", "LINE", "CHORD", "NOTE", "RATE",
                                  "PULSE", "SWAY", "MELODY", "VOWEL", "TALK", "WORD", "DRIVE", "MIX", "RING", "PITCH", "MODE",
                                  "THEME", "HOST", "CATCH", "STAY", ""));
}

// Projects store automation by position and name.
TEST_F(Instrument, ShowsTheHostEighteenControls) {
    std::vector<std::string> names;
    for (const auto& parameter : chain.HOST_PARAMS) names.push_back(parameter->HP_NAME);
    EXPECT_THAT(names, ElementsAre("Pulse", "Melody", "Talk", "Vowel", "Sway", "Drive", "Mix", "Rate", "Word", "Chord", "Note",
                                   "Ring", "Pitch", "Ring Mode", "With Host", "Catch", "Theme", "Stay"));
}

}  // namespace
}  // namespace tovex

// The instrument as the engine finds it after loading: what other code and every saved project rely on.

#include "resources/instrument.h"
#include "engine/chain/engine_fx_chain.h"
#include "engine/chain/label_tags.h"
#include "engine/effects/engine_fx.h"
#include "engine/shapes/sg_keys.h"
#include "resources/embedded.h"
#include "resources/factory_presets.h"

#include <gmock/gmock.h>
#include <juce_audio_processors/juce_audio_processors.h>

#include <algorithm>
#include <set>

namespace tovex {
namespace {

using testing::ElementsAre;

class Instrument : public testing::Test {
protected:
    void SetUp() override {
        chain.prepareToPlay(48000.0, 512);
        chain.load_XML_KELO_FX(embedded::structure()->getFirstChildElement());
        defined = copyOfAll();
        chain.Rebuild_FX_and_send_to_GUI(false);
        chain.HOST_PARAM_create_vector();
    }
    static std::string keyOf(const SG& sg) { return sg.looks->SG_NAME; }

    /// All generators, then the parameters of each slot.
    std::vector<SG> copyOfAll() const {
        std::vector<SG> all;
        for (const auto& sg : chain.SGCHAIN) all.push_back(*sg);
        for (const auto& slot : chain.FX_CHAIN)
            for (const auto& parameter : slot->params) all.push_back(*parameter);
        return all;
    }
    /// MODE starts on its second key, but a preset that doesn't mention it selects the first one.
    static bool isResetByPresets(std::string_view setting, const SG& sg) {
        return setting == "SG_GUI_POS_DEFAULT" && keyOf(sg) == "MODE";
    }
    const SG& control(std::string_view key) const {
        const auto& row = instrument::generator(key);
        return *chain.get_SG({ 0, row.level, 0, row.index });
    }

    std::vector<SG> defined;

    fast_Bezier curves;
    Engine_FX_Chain chain{ &curves };
};

TEST_F(Instrument, SurvivesTheRepairUnchanged) {
    std::vector<int> types;
    int parameters = 0;
    for (const auto& slot : chain.FX_CHAIN) {
        types.push_back(slot->type);
        parameters += static_cast<int>(slot->params.size());
    }
    EXPECT_THAT(types, ElementsAre(7, 81, 60, 65, 61, 6, 6));
    EXPECT_EQ(parameters, 127);

    // The repair drops what feeds nothing, cuts links that lead nowhere, and closes gaps in the numbering.
    const auto repaired = copyOfAll();
    ASSERT_EQ(repaired.size(), defined.size());
    const std::set<std::string> workedOutEachTime{ "SG_GUI_SHOWS_AS", "SG_GUI_X", "SG_GUI_W", "SG_COLOR_DEFAULT" };
    for (std::size_t i = 0; i < defined.size(); ++i)
        for (const SG_Key& key : sgKeys()) {
            if (workedOutEachTime.contains(key.longName) || isResetByPresets(key.longName, defined[i])) continue;
            juce::XmlElement before("SG"), after("SG");
            writeKey(key, before, false, defined[i]);
            writeKey(key, after, false, repaired[i]);
            EXPECT_TRUE(before.isEquivalentTo(&after, true)) << keyOf(defined[i]) << ' ' << key.longName;
        }

    ASSERT_EQ(chain.SGCHAIN.size(), instrument::generators().size());
    for (const auto& row : instrument::generators()) {
        const SG* const sg = chain.get_SG({ 0, row.level, 0, row.index });
        ASSERT_NE(sg, nullptr) << row.key;
        EXPECT_EQ(keyOf(*sg), row.key);
        if (row.key != std::string_view("MODE")) {
            EXPECT_EQ(sg->settings.SG_GUI_POS_CURRENT_IN, sg->settings.SG_GUI_POS_DEFAULT) << row.key;
        }
        EXPECT_EQ(sg->settings.SGC_GUI_FOLLOW_OUT[InputSlot::range] > 0.0f, true)
            << row.key << " would be mute in its editor";
    }
}

// The view finds the masters of its groups by position.
TEST_F(Instrument, ListsItsControlsInTheOrderOfTheFace) {
    std::vector<std::string> keys;
    for (const auto& master : chain.MASTER_SG_CHAIN) keys.push_back(keyOf(*master));
    EXPECT_THAT(keys, ElementsAre("", "", "", "", "", "", "", "", "GATE", "VOICE", "SPACE", "LINE", "CHORD", "NOTE",
                                  "RATE", "PULSE", "SWAY", "MELODY", "VOWEL", "TALK", "WORD", "DRIVE", "MIX", "RING",
                                  "PITCH", "MODE", "THEME", "HOST", "CATCH", "STAY", ""));
}

// Tags tie a control to what it moves; view, keyboard and MIDI follow them instead of the links.
TEST_F(Instrument, EveryTagHoldsWhatItPromises) {
    struct Case {
        const char *tag, *holder, *moved;
        int slot;
    };
    constexpr Case cases[] = {
        { "MORPHMENUSRC1", "PULSE", "GATE", InputSlot::morph },
        { "MORPHMENUSRC2", "WORD", "VOICE", InputSlot::morph },
        { "MORPHMENUSRC3", "SWAY", "SPACE", InputSlot::morph },
        { "MORPHMENUSRC4", "MELODY", "LINE", InputSlot::morph },
        { "LFORATE1", "RATE", "GATE", InputSlot::rate },
        { "LFORATE2", "RATE", "VOICE", InputSlot::rate },
        { "LFORATE3", "RATE", "SPACE", InputSlot::rate },
        { "LFORATE4", "RATE", "LINE", InputSlot::rate },
        { "VISUALSHP1", "WORD", "VOICE", InputSlot::morph },
        { "VISUALRNG1", "TALK", "VOICE", InputSlot::range },
        { "VISUALOFS1", "VOWEL", "VOICE", InputSlot::offset },
        { "VISUALDST1", "VOICE", "VOICE", -1 },
        { "MORPHMENUDST1", "GATE", "GATE", -1 },
        { "MORPHMENUDST2", "VOICE", "VOICE", -1 },
        { "MORPHMENUDST3", "SPACE", "SPACE", -1 },
        { "MORPHMENUDST4", "LINE", "LINE", -1 },
        { ":READAHEAD", "GATE", "GATE", -1 },
        { ":ISTHEME", "THEME", "THEME", -1 },
        { ":ISCHAOSBUTTON:", "STAY", "STAY", -1 },
    };
    for (const Case& c : cases) {
        std::vector<std::string> holders;
        for (const auto& sg : chain.SGCHAIN)
            if (containsAnyCase(sg->looks->SG_FINAL_LABEL, c.tag)) holders.push_back(keyOf(*sg));
        EXPECT_THAT(holders, ElementsAre(c.holder)) << c.tag;
        if (c.slot < 0) continue;
        const SG_Settings& moved = control(c.moved).settings;
        const std::string feeder =
            keyOf(*chain.get_SG({ 0, moved.ID_LV, 0, moved.SGC_P[static_cast<std::size_t>(c.slot)] }));
        EXPECT_TRUE(feeder == c.holder || instrument::generator(feeder).source == c.holder) << c.tag << ' ' << feeder;
    }
}

TEST_F(Instrument, ControlsAreFitForHostAndPresets) {
    std::set<int> presetSlots;
    for (const auto& sg : chain.SGCHAIN) {
        const SG_Settings& s = sg->settings;
        const std::string_view label(sg->looks->SG_FINAL_LABEL);
        if (!s.SG_IS_CONNECTED_TO_MASTER) {
            float x = 0.0f;  // a curve that leaves the square or runs backwards has places without a value
            for (const auto& [at, height] : sg->SG_LFO_SHAPE.front().get_points_vector()) {
                EXPECT_TRUE(at >= x && at <= 1.0f && height >= 0.0f && height <= 1.0f) << label;
                x = at;
            }
            EXPECT_EQ(x, 1.0f) << label;
            continue;
        }
        EXPECT_TRUE(label.find("::") != label.npos && label.find("::") == label.rfind("::")) << label << ": help text";
        const int presetSlot = s.SG_VPG[KELO_VPG_PRESET];
        EXPECT_TRUE(presetSlot == -1 || presetSlots.insert(presetSlot).second) << label;
        EXPECT_TRUE(s.SG_VPG[KELO_VPG_LOCK] >= 0 && s.SG_VPG[KELO_VPG_LOCK] <= 6) << label;
        EXPECT_EQ(s.SG_VPG[KELO_VPG_VST] >= 0, s.SG_MODE == SgMode::follow) << label << ": curves make their own value";
        // Mode 2 keeps bars as they are; any other one recalculates the rate from seconds.
        EXPECT_EQ(s.SG_SYNC, s.SG_MODE == SgMode::lfo ? SgSync::bar : SgSync::none) << label;
    }
    EXPECT_EQ(presetSlots.size(), 21u);  // all but CATCH: a preset must not start a recording

    // A selector has one button for each of its choices: a grid, and single ones beside it.
    for (const auto& [key, choices] : { std::pair("MODE", 7), std::pair("THEME", 8) }) {
        const auto& style = control(key).looks->FFX_PARAM;
        const auto count = [&](std::size_t i) { return static_cast<int>(9.0f * style[i]); };
        EXPECT_EQ((count(16) + 1) * (count(17) + 1) + count(15), choices) << key;
    }
}

// Projects store automation by position and name.
TEST_F(Instrument, ShowsTheHostEighteenControls) {
    std::vector<std::string> names;
    for (const auto& parameter : chain.host.HOST_PARAMS) names.push_back(parameter->HP_NAME);
    EXPECT_THAT(names, ElementsAre("Pulse", "Melody", "Talk", "Vowel", "Sway", "Drive", "Mix", "Rate", "Word", "Chord",
                                   "Note", "Ring", "Pitch", "Ring Mode", "With Host", "Catch", "Theme", "Stay"));
    // The automation lane shows the same word for a choice as its key.
    const auto lane = chain.host.HOST_PARAMS[13]->HP_CHOICE->choices;
    EXPECT_EQ(lane.joinIntoString(" "), "OFF R R12 F F12 O O12");
}

// A morph moves each point of a shape to its partner in the next one, so all shapes need the same points in the same
// places.
TEST_F(Instrument, FactoryPresetsMeltWithoutSliding) {
    const auto presets = instrument::factoryPresets();
    std::set<std::string> names;
    for (const auto& preset : presets) {
        EXPECT_TRUE(names.insert(preset.name).second) << preset.name;
        EXPECT_EQ(std::count(preset.name.begin(), preset.name.end(), ' '), preset.name == "INIT" ? 0 : 1)
            << preset.name;
        EXPECT_EQ(preset.name.find_first_of(":/("), std::string::npos) << preset.name;
        EXPECT_EQ(preset.curves.size(), 4u) << preset.name;
        for (const auto& [key, shapes] : preset.curves) {
            const auto grid = [](const KELO_SHAPE_Store& shape) {
                std::vector<float> places;
                for (const auto& point : shape.get_points_vector()) places.push_back(point.x);
                return places;
            };
            for (const auto& shape : shapes) EXPECT_EQ(grid(shape), grid(shapes.front())) << preset.name << ' ' << key;
        }
    }
    ASSERT_EQ(presets.front().name, "INIT");
    for (const auto& [key, value] : presets.front().controls) {
        const float mode = key == "MODE" ? 1 / 6.0f : 0.0f;  // once woken, RING must be heard
        EXPECT_NEAR(value - mode, control(key).settings.SG_GUI_POS_DEFAULT, 1e-5f) << key;
    }
}

// By the areas that react to the mouse. That of a knob has a radius of 0.3 times its width, around its middle.
TEST(InstrumentFace, NoControlCoversAnother) {
    struct Area {
        std::string_view key;
        float left, top, right, bottom;
    };
    std::vector<Area> areas{ { "the logo", 0.07f - 0.136f / instrument::widthToHeight, 0.80f,
                               0.07f + 0.136f / instrument::widthToHeight, 0.96f } };
    for (const auto& row : instrument::generators()) {
        if (row.kind == instrument::Kind::hidden) continue;
        auto [x, y, w, h] = row.place;
        if (row.kind == instrument::Kind::knob) {
            const float middle = y + 0.5f * h;
            x += 0.2f * w, w *= 0.6f, h = w * instrument::widthToHeight, y = middle - 0.5f * h;
        }
        areas.push_back({ row.key, x, y, x + w, y + h });
        EXPECT_TRUE(x >= 0.0f && y >= 0.0f && x + w <= 1.0f && y + h <= 1.0f) << row.key << " leaves the view";
    }
    for (std::size_t a = 0; a < areas.size(); ++a)
        for (std::size_t b = a + 1; b < areas.size(); ++b)
            EXPECT_FALSE(areas[a].left < areas[b].right && areas[b].left < areas[a].right &&
                         areas[a].top < areas[b].bottom && areas[b].top < areas[a].bottom)
                << areas[a].key << " and " << areas[b].key;
}

}  // namespace
}  // namespace tovex

/*
 * Checks that a generator survives the way through XML, once as part of the structure and once as
 * a preset. The key table from sgKeys drives writing and reading in a compact and a long form,
 * where the compact form stores many fractions as whole numbers, 100000 standing for 1. Further
 * tests feed hand-written elements to load_XML_this and load_XML_this_PRESET, to fix what missing,
 * odd and extreme values become. Presets can also be read first into SG_PresetValues and applied
 * later, so that the change itself needs no memory.
 */
#include "engine/dsp/toolbox/xml.h"
#include "engine/shapes/sg_keys.h"
#include "engine/shapes/sg_preset.h"
#include "tests/support/allocations.h"

#include <gtest/gtest.h>

#include <juce_core/juce_core.h>

#include <cstdio>
#include <limits>
#include <string>

namespace tovex {
namespace {

// The 20000 is 0.2 in the compact form, so the first shape can be told from a default one, which
// starts at 0.
constexpr const char* twoShapes =
    R"(<all_shapes HS="2"><SH0 nos="1"><S0 b="20000"/></SH0><SH1 nos="1"><S0/></SH1></all_shapes>)";

TEST(StructureXml, ReadsEveryKeyInBothForms) {
    // Every setting gets a value of its own, is written, and must be read back. Texts get the name of their key.
    for (const bool compact : { true, false }) {
        SG source;
        // Numbers run on across all keys, so two keys that are mixed up show up as different
        // values.
        int number = 2;
        const auto change = [&](auto& entry) {
            using Entry = std::remove_reference_t<decltype(entry)>;
            // bool has to be asked for first, because it counts as an integral type as well.
            if constexpr (std::is_same_v<Entry, bool>)
                entry = !entry;
            else if constexpr (std::is_integral_v<Entry>)
                entry = number++;
            else
                entry = static_cast<Entry>(number++) / 512;  // exact in binary, and to five decimals within rounding
        };
        for (const SG_Key& key : sgKeys()) {
            std::visit(
                [&](auto member) {
                    // The variant holds pointers to members of different structs, and fieldOf
                    // finds the object that each belongs to. Plain arrays are texts and have no
                    // size(), so they are sorted out before the containers.
                    auto& field = fieldOf(source, member);
                    if constexpr (std::is_array_v<std::remove_reference_t<decltype(field)>>)
                        std::snprintf(field, 128, "%s", key.longName);
                    else if constexpr (requires { field.size(); })
                        for (auto& entry : field) change(entry);
                    else
                        change(field);
                },
                key.member.field);
        }
        source.settings.SG_PENCIL_MODE = PencilMode::step;
        source.settings.SG_MIDIMAP_CH = 16;
        source.settings.SG_MIDIMAP_CC = 131;
        // In the compact form -1 stands for a missing number, yet for a colour it is a value with
        // all 32 bits set, and must come back.
        source.looks->SG_COLOR[12] = -1;

        juce::XmlElement element("SG0");
        for (const SG_Key& key : sgKeys()) writeKey(key, element, compact, source);
        // Reads into a fresh generator, so a key that was lost on the way shows its default
        // instead of the written value.
        SG read;
        read.load_XML_this(&element, compact);
        for (const SG_Key& key : sgKeys()) {
            std::visit(
                [&](auto member) {
                    // Five decimals are off by at most half of 1e-5, hence the 0.6e-5. Entries of
                    // containers go through the same check even if they are integers, which a
                    // double holds exactly.
                    const auto &expected = fieldOf(source, member), &field = fieldOf(read, member);
                    using Field = std::remove_cvref_t<decltype(field)>;
                    if constexpr (std::is_array_v<Field>)
                        EXPECT_STREQ(field, expected) << key.longName;
                    else if constexpr (std::is_floating_point_v<Field>)
                        EXPECT_NEAR(field, expected, 0.6e-5) << key.longName;
                    else if constexpr (requires { field.size(); })
                        for (std::size_t i = 0; i < field.size(); ++i)
                            EXPECT_NEAR(field[i], expected[i], 0.6e-5) << key.longName << i;
                    else
                        EXPECT_EQ(field, expected) << key.longName;
                },
                key.member.field);
        }
    }
}

TEST(StructureXml, KnowsWhatAMissingKeyMeans) {
    // The parsed element lives until the load is done, and the generator is returned on its own.
    const auto load = [](const char* xml, bool compact = true) {
        auto sg = std::make_unique<SG>();
        const auto element = parseXml(xml);
        sg->load_XML_this(element.get(), compact);
        return sg;
    };
    // 272530 / 100000 is 2.7253, and 5000000 gives 50, which is limited to 1. A -1 means "missing"
    // in the compact form but is an ordinary value in the long one. A key of the other form is
    // ignored, and "nan" falls back to the default.
    const struct {
        const char *what, *xml;
        bool compact;
        std::variant<float SG_Settings::*, float SG_Looks::*> member;
        float expected;
    } widths[] = {
        { "missing", "<x/>", true, &SG_Looks::SG_GUI_W, 0.1f },
        { "-1 in the compact form", R"(<x MC="-1"/>)", true, &SG_Looks::SG_GUI_W, 0.1f },
        { "-1 in the long form", R"(<x SG_GUI_W="-1"/>)", false, &SG_Looks::SG_GUI_W, -1 },
        { "the other form's key", R"(<x SG_GUI_W="0.7"/>)", true, &SG_Looks::SG_GUI_W, 0.1f },
        { "scaled", R"(<x MC="272530"/>)", true, &SG_Looks::SG_GUI_W, 2.7253f },
        { "not a number", R"(<x SG_GUI_W="nan"/>)", false, &SG_Looks::SG_GUI_W, 0.1f },
        { "a value that can't be one", R"(<x PA="5000000"/>)", true, &SG_Settings::SG_GUI_POS_CURRENT_IN, 1 },
    };
    for (const auto& c : widths) {
        const auto sg = load(c.xml, c.compact);
        EXPECT_EQ(std::visit([&](auto member) { return fieldOf(*sg, member); }, c.member), c.expected) << c.what;
    }

    // A missing key has a meaning of its own, which may differ from the value that a new generator
    // starts with.
    const auto empty = load("<x/>");
    const SG_Settings& settings = empty->settings;
    EXPECT_EQ(settings.SG_MODE, SgMode::follow);
    EXPECT_EQ(settings.SGC_GUI_FOLLOW_OUT[InputSlot::rate], 0.0f) << "not what a new generator has";
    EXPECT_TRUE(settings.SG_STICK_SECOND_LFO_TO_HOST);

    // Numbers may come in any notation or size: 4.294967295e9 fills all 32 bits and reads as -1,
    // and 99999999999 stops at the largest int. PG is not divided by 100000 although the form is
    // compact.
    const auto odd = load(
        R"(<x B="3" D="7" GC="7" GD="3" PN="7" PG="2.5" PH=" yes" H0="4.294967295e9" H1="1e300" PX0="99999999999"/>)");
    EXPECT_EQ(odd->settings.CONNECTED_TO_CHILD_GUI_FOLLOW_SG, -1) << "no generator follows itself";
    EXPECT_EQ(odd->looks->FFX_PARAM[52], 0.0f);
    EXPECT_EQ(empty->looks->FFX_PARAM[52], 1.0f) << "drawn as a knob";
    EXPECT_EQ(odd->settings.SG_SYNC_BAR_IN_SECOND, 2.5) << "never scaled";
    EXPECT_TRUE(odd->settings.SG_STICK_SECOND_LFO_TO_HOST);
    EXPECT_EQ(odd->looks->SG_COLOR[0], -1) << "all 32 bits";
    EXPECT_EQ(odd->settings.METAINT, std::numeric_limits<int>::max());

    // 126 letters and a character of two bytes make 128 bytes, while a field of 128 holds 127 and
    // the terminator. Cutting at 127 would leave half a character, so the whole character goes.
    const std::string longName = "<x E=\"" + std::string(126, 'n') + "\u00e9\"/>";
    EXPECT_EQ(load(longName.c_str())->looks->SG_NAME, std::string(126, 'n')) << "cut between two characters";
}

TEST(StructureXml, ReadsTheShapesItMayHave) {
    // Announces nine shapes but brings three, of which the middle one has no segments. The two
    // others must remain.
    const std::string damaged =
        R"(<all_shapes shape_size="3" HS="9"><SH0><S0/></SH0><SH1 nos="5"/><SH2><S0/></SH2></all_shapes>)";
    // Neither the million announced nor the twenty present may decide the count; SG::maxShapes
    // does. The closing tag is added in the table.
    std::string many = "<all_shapes HS=\"1000000\">";
    for (int i = 0; i < 20; ++i) many += "<SH" + std::to_string(i) + "><S0/></SH" + std::to_string(i) + ">";
    // No all_shapes element leaves the old shape in place, but one without HS yields no shapes at
    // all. With PN at 3 a single shape starting at 0 results, so it is not the first of the stored
    // ones; with PN at 5 both are read.
    const struct {
        const char* what;
        std::string xml;
        std::size_t count;
        float start;
    } cases[] = {
        { "two", std::string("<x>") + twoShapes + "</x>", 2, 0.2f },
        { "none given: the old ones stay", "<x/>", 1, 0 },
        { "no count", "<x><all_shapes><SH0><S0/></SH0></all_shapes></x>", 0, 0 },
        { "a damaged one is left out", "<x>" + damaged + "</x>", 2, 0 },
        { "moved by the host", std::string("<x L=\"1\" PN=\"3\">") + twoShapes + "</x>", 1, 0 },
        { "moved by the host along a curve", std::string("<x L=\"1\" PN=\"5\">") + twoShapes + "</x>", 2, 0.2f },
        { "more than a generator holds", "<x>" + many + "</all_shapes></x>", SG::maxShapes, 0 },
    };
    for (const auto& c : cases) {
        SG sg;
        sg.load_XML_this(parseXml(c.xml).get(), true);
        ASSERT_EQ(sg.SG_LFO_SHAPE.size(), c.count) << c.what;
        // Without shapes there is no first segment to look at.
        if (c.count > 0) {
            EXPECT_EQ(sg.SG_LFO_SHAPE[0].segments[0].y1, c.start) << c.what;
        }
        // n shapes have n - 1 slices between them. Zero is handled apart, since the unsigned
        // difference would wrap around.
        EXPECT_EQ(sg.SG_LFO_MORPH_START.size(), c.count > 0 ? c.count - 1 : 0) << c.what;
    }
}

TEST(PresetXml, BringsBackWhatTheUserSet) {
    SG played;
    played.settings.SG_MODE = SgMode::follow;
    // Five decimals are just what the compact form keeps, so this value can be compared exactly
    // below.
    played.settings.SG_GUI_POS_CURRENT_IN = 0.12345f;
    played.settings.SG_GRID_X = 7;
    played.settings.SG_SHAPE_MORPH_MODE = MorphMode::linear;
    played.settings.SG_MIDIMAP_CH = 3;
    played.settings.SG_MIDIMAP_CC = 74;
    // If the empty shape in the middle were skipped, the third would move up and the check of
    // index 2 would fail.
    played.SG_LFO_SHAPE = { KELO_SHAPE_Store::diagonal(), KELO_SHAPE_Store(), KELO_SHAPE_Store::diagonal() };
    played.SG_LFO_SHAPE[2].segments[0].y1 = 0.5f;
    juce::XmlElement element("PR1");
    fill_XML_this_PRESET(element, played, true);

    SG sg;
    // Set before the load, to show that a preset leaves the position on the screen alone.
    sg.looks->SG_GUI_X = 0.3f;
    // The last argument says whether the MIDI map is taken along. It is false here, and the same
    // element is loaded again with true below.
    sg.load_XML_this_PRESET(&element, true, false);
    EXPECT_EQ(sg.settings.SG_GUI_POS_FOLLOW_OUT, 0.12345f);
    EXPECT_EQ(sg.settings.SG_GRID_X, 7);
    EXPECT_EQ(sg.settings.SG_GRID_Y, 16);
    EXPECT_EQ(sg.settings.SG_SHAPE_MORPH_MODE, MorphMode::linear);
    EXPECT_EQ(sg.settings.SG_MIDIMAP_CC, -1) << "the user keeps the MIDI map";
    EXPECT_EQ(sg.looks->SG_GUI_X, 0.3f) << "the structure's business";
    ASSERT_EQ(sg.SG_LFO_SHAPE.size(), 3u) << "an empty shape keeps its place among the others";
    EXPECT_EQ(sg.SG_LFO_SHAPE[2].segments[0].y1, 0.5f);
    sg.load_XML_this_PRESET(&element, true, true);
    EXPECT_EQ(sg.settings.SG_MIDIMAP_CC, 74);
}

TEST(PresetXml, TakesOnlyWhatBelongsToTheGenerator) {
    // Each generator starts with a grid of 33 and a meta value of 5. A preset without PJ resets
    // the grid to 16, but HS="0" keeps both the old shape and the 33, even though shapes and a PJ
    // follow. The grid is held within 1 and 1024, and PX0 is shown to count in meta mode.
    const struct {
        const char *what, *xml;
        int mode;
        float value;
        int gridX;
        std::size_t shapes;
        int meta;
    } cases[] = {
        { "missing keys", "<PR1/>", SgMode::follow, 0, 16, 1, 5 },
        { "without shapes the editing settings stay", R"(<PR1 HS="0" PA="50000" PJ="9">)", SgMode::follow, 0.5f, 33, 1,
          5 },
        { "meta values", R"(<PR1 PX0="12"/>)", SgMode::meta, 0, 16, 1, 12 },
        { "out of all bounds", R"(<PR1 PA="5000000" PJ="-7"/>)", SgMode::follow, 1, 1, 1, 5 },
        { "far out of all bounds", R"(<PR1 PA="-99999999999999999999" PJ="99999999999999999999"/>)", SgMode::follow, 0,
          1024, 1, 5 },
        { "-1 is no value", R"(<PR1 PA="-1"/>)", SgMode::follow, 0, 16, 1, 5 },
    };
    for (const auto& c : cases) {
        SG sg;
        sg.settings.SG_MODE = c.mode;
        sg.settings.SG_GRID_X = 33;
        sg.settings.METAINT = 5;
        std::string xml = c.xml;
        // An entry that is left open gets the two shapes and its closing tag here.
        if (!xml.ends_with("/>")) xml += twoShapes + std::string("</PR1>");
        sg.load_XML_this_PRESET(parseXml(xml).get(), true, true);
        EXPECT_EQ(sg.settings.SG_GUI_POS_CURRENT_OUT, c.value) << c.what;
        EXPECT_EQ(sg.settings.SG_GRID_X, c.gridX) << c.what;
        EXPECT_EQ(sg.SG_LFO_SHAPE.size(), c.shapes) << c.what;
        EXPECT_EQ(sg.settings.METAINT, c.meta) << c.what;
    }
}

TEST(PresetXml, IsTakenOverWithoutMemory) {
    // Between two blocks of sound: whatever takes time has happened before, and the old shapes are freed afterwards.
    SG sg;
    const auto element = parseXml(std::string("<PR1 PA=\"25000\">") + twoShapes + "</PR1>");
    // All parsing happens in this constructor. The generator must still have its one old shape
    // afterwards, as the next line checks.
    SG_PresetValues values(*element, true, SG_PresetValues::takesShapes(sg.settings));
    EXPECT_EQ(sg.SG_LFO_SHAPE.size(), 1u);
    bool changed = false;
    // The first update with the new shapes is measured as well, so their slices must be ready when
    // applyTo returns.
    EXPECT_EQ(allocationsIn([&] {
                  values.applyTo(sg, true);
                  sg.set_morph_position(0.3f);
                  sg.Update_SG_LFO_SHAPE_MORPHED(&changed, false);
              }),
              0);
    EXPECT_EQ(sg.SG_LFO_SHAPE.size(), 2u);
    EXPECT_EQ(sg.settings.SG_GUI_POS_CURRENT_IN, 0.25f);
}

}  // namespace
}  // namespace tovex

/*
 * Checks how controls turn into the elements that the editor draws. First, labels alone are parsed
 * into the numbered properties of an element. Then a whole chain is rebuilt and resent, and the
 * resulting element list is compared with the current state of its controls rather than with the
 * state at the time of the rebuild.
 */
#include "engine/chain/messages/view_messages.h"
#include "engine/chain/reports.h"
#include "tests/chain/small_chain.h"

#include <gmock/gmock.h>

namespace tovex {
namespace {

using test::SmallChain;

TEST(ElementLabel, TagsBecomeProperties) {
    struct Case {
        const char* label;
        int property, value;
    };
    // Whether case matters depends on the tag: "isbipolar" works in small letters, "istheme" and
    // "lin" do not. Absent tags leave 0, 1, -1 or -2, depending on the property. For a repeated
    // tag one property counts and the next keeps the last number: "H(3)" and "H(8)" give 2 and 8.
    // VISUALDST is stored one lower, so 1 becomes 0 and 0 becomes -1.
    constexpr Case cases[] = {
        { "KNOB", 0, 1 },
        { "KNOB:notrail:", 0, 0 },
        { "KNOB:isbipolar:", 3, 1 },
        { "KNOB:SHOWDBVISU:", 4, 1 },
        { "KNOB:NOCURVEDRAW:", 9, 1 },
        { "KNOB", 10, 1 },
        { "KNOB:NOEDIT:", 10, 0 },
        { "KNOB:WTSAL5:", 11, 5 },
        { "KNOB", 11, -1 },
        { "LIN:X", 12, 1 },
        { "lin:X", 12, 0 },
        { "K:ISUNITSRC(12):", 13, 12 },
        { "K:ISUNITSRC(12):", 14, 0 },
        { "*NOTE::Pitch of the ring.", 19, 1 },
        { "NOTES::x", 19, 0 },
        { "+RATE::x", 28, 1 },
        { "X:RATE:", 28, 0 },
        { "+LFE*:x", 30, 1 },
        { "PITCH24:x", 31, 0 },
        { "X:PITCH24:", 31, 1 },
        { "K:H(3):H(8):", 35, 2 },
        { "K:H(3):H(8):", 36, 8 },
        { "K", 36, -2 },
        { "K:S(4):s(7):S(9)", 37, 3 },
        { "K:S(4):s(7):S(9)", 38, 9 },
        { "K:VISUALDST1::x", 39, 0 },
        { "K:VISUALDST0:", 39, -1 },
        { "K", 40, -1 },
        { "K:OUTVISU3:", 52, 1 },
        { "K:OUTVISU3:", 50, -2 },
        { "K:ISTHEME::x", 56, 1 },
        { "K:istheme::x", 56, 0 },
    };
    for (const Case& c : cases) {
        // A fresh element for each row, so that no property of an earlier label is carried over.
        FFX_Element element;
        std::snprintf(element.label, sizeof element.label, "%s", c.label);
        element.set_all_FFX_PROPS_FINAL_LABEL();
        EXPECT_EQ(element.props[static_cast<std::size_t>(c.property)], c.value)
            << c.label << " property " << c.property;
    }
    // The presets are read without set_all_FFX_PROPS_FINAL_LABEL() having run. The index counts
    // from zero: 1 gives the second number, 7, and 3 lies past the last one and gives -1.
    FFX_Element element;
    std::snprintf(element.label, sizeof element.label, "K:S(4):S(7):S(9)");
    EXPECT_EQ(element.get_SHOW_FFX_PRESET(1), 7);
    EXPECT_EQ(element.get_SHOW_FFX_PRESET(3), -1);
}

TEST(ElementList, ShowsTheControlsAsTheySoundNow) {
    SmallChain small;
    SG& knob = small.addControl(0, 0, "+KNOB::help", 0);
    SG& curve = small.addControl(0, 1, "CURVE", -1, 1);
    curve.settings.SG_MODE = SgMode::lfo;
    curve.looks->SG_MASTER_GUI_X = 0.4f;
    // The colour is packed as alpha, red, green, blue, but the element lists alpha last: 80 FF 40
    // 20 becomes 255, 64, 32, 128.
    knob.looks->SG_COLOR[2] = static_cast<int>(0x80FF4020u);
    small.chain.editor.MASTER_show_ZARN = 2;
    small.chain.editor.EDITOR_OPEN = true;
    small.chain.Rebuild_FX_and_send_to_GUI(true);
    small.reports();

    knob.settings.SG_GUI_POS_CURRENT_IN = 0.5f;  // changed after the masters were made
    knob.settings.SG_UNIT = 7;
    // Both the shapes and the knob's position change after the rebuild, so a list made from stale
    // copies would miss two shapes and "50.0 %".
    curve.SG_LFO_SHAPE.assign(2, KELO_SHAPE_Store::diagonal());
    curve.Update_Morph();
    small.chain.resend_MASTER_ZARN_LOCK_WH_INFO(true);

    auto reports = small.reports();
    ASSERT_EQ(reports.size(), 3u);
    EXPECT_NE(reports[0]->as<report::ViewProportion>(), nullptr);
    EXPECT_NE(reports[2]->as<report::ValueText>(), nullptr);
    // Takes the list out of the report, so the elements stay valid independently of it. The null
    // check comes first because the size is read through the same pointer.
    const auto elements = reports[1]->payload.take<ElementList>();
    ASSERT_TRUE(elements != nullptr && elements->size() == 11);

    const FFX_Element& back = *elements->front();
    EXPECT_EQ(back.type, 1);
    EXPECT_EQ(back.linkId, 999);
    // The curve comes before the knob although it was added after it.
    const FFX_Element& curveElement = *(*elements)[8];
    EXPECT_EQ(curveElement.type, 10);
    EXPECT_EQ(curveElement.shapeCount, 2);
    EXPECT_FLOAT_EQ(curveElement.x, 0.4f);
    ASSERT_NE(curveElement.shape, nullptr);
    const FFX_Element& knobElement = *(*elements)[9];
    EXPECT_EQ(knobElement.type, 17);
    EXPECT_STREQ(knobElement.valueText, "50.0 %");
    EXPECT_EQ(knobElement.hostParamIndex, 0);
    EXPECT_THAT(knobElement.colours[2], testing::ElementsAre(255.0f, 64.0f, 32.0f, 128.0f));

    // An element made from another one takes over the host parameter, but not the properties: the
    // first is -2 here, a value that parsing "+KNOB::help" would not leave.
    const FFX_Element button(&knobElement);
    EXPECT_EQ(button.hostParamIndex, 0);
    EXPECT_EQ(button.props[0], -2);
}

}  // namespace
}  // namespace tovex

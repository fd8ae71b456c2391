/*
 * Checks the state behind the face without a mouse or a window's drawing: which controls are
 * awake, which value counts when hand and engine disagree, and what becomes of damaged lists. The
 * fixture adopts the rig's elements, and report() stands in for the engine by sending a value with
 * a time in milliseconds. No clock is read, so the tests choose the times and the model has to be
 * told when to let reports back in.
 */
#include "tests/face/face_rig.h"

#include <gmock/gmock.h>

#include <limits>

namespace tovex::face {
namespace {

using testing::ElementsAre;

struct Face : testing::Test {
    Face() { model.adopt(rig.elements()); }

    int find(std::string_view caption) const { return rig.find(caption); }
    void report(std::string_view caption, float value, double nowMs) {
        // The update carries the grid as well, so the element's present divisions are sent back
        // with it. Otherwise a report of a value would change the grid too. The caption must
        // belong to an element in the model.
        const FFX_Element& e = *model.find(find(caption));
        model.update({ .element = find(caption),
                       .gridX = e.gridDivisionsX,
                       .gridY = e.gridDivisionsY,
                       .value = value,
                       .output = value,
                       .shown = value },
                     nullptr, nowMs);
    }
    float value(std::string_view caption) const { return model.find(find(caption))->value; }

    test::FaceRig rig;
    Model model;
};

TEST_F(Face, ControlsSleepUntilTheirSwitchWakesThem) {
    const auto sleeping = [&] {
        std::vector<std::string> names;
        for (const char* caption : { "PITCH_LINE", "MELODY", "CHORD", "NOTE", "MODE", "VOICE", "PULSE" })
            if (!model.isActive(find(caption))) names.push_back(caption);
        return names;
    };
    // VOICE and PULSE are asked about as well and must not appear, as they have no switch that is
    // off.
    EXPECT_THAT(sleeping(), ElementsAre("PITCH_LINE", "MELODY", "CHORD", "NOTE", "MODE"));
    EXPECT_THAT(model.sleepingMastersOf(find("MODE")), ElementsAre(find("RING")));
    report("PITCH", 1.0f, 0.0);
    EXPECT_THAT(sleeping(), ElementsAre("NOTE", "MODE"));
    // Waking changes how a control looks though its own value stays, so it has to be marked for
    // drawing by the report of its switch.
    EXPECT_TRUE(model.changes.standing[static_cast<std::size_t>(find("PITCH_LINE"))]);
}

TEST_F(Face, AValueSetByHandStaysUntilTheEngineHasReceivedIt) {
    const int talk = find("TALK");
    // The first report differs and is taken for an older one. The report of 0.9 confirms the value
    // set by hand, and from then on any other counts again, such as 0.4.
    model.setByHand(talk, 0.9f, 0.0);
    report("TALK", 0.2f, 10.0);  // older than the movement by hand
    EXPECT_EQ(value("TALK"), 0.9f);
    EXPECT_FLOAT_EQ(model.spanOf(find("VOICE")).range, 0.6375f) << "the last quarter of TALK leaves VOWEL its room";
    report("TALK", 0.9f, 20.0);
    report("TALK", 0.4f, 30.0);  // from a preset, after the value set by hand has arrived
    EXPECT_EQ(value("TALK"), 0.4f);

    model.setByHand(talk, 0.7f, 100.0);
    report("TALK", 0.3f, 110.0);
    model.letReportsBackIn(250.0);
    // At 250 only 150 ms have passed since the hand and its value stays. At 301 it is 201 ms, and
    // the report kept from 110 takes its place.
    EXPECT_EQ(value("TALK"), 0.7f);
    model.letReportsBackIn(301.0);
    EXPECT_EQ(value("TALK"), 0.3f) << "nobody confirmed it, so the newest report counts";
    EXPECT_FALSE(model.isWaitingForReports());

    model.setByHand(talk, 0.6f, 400.0);
    model.setText(talk, "60 %");
    // While it is held, no time is long enough: the report 4600 ms later is kept but not shown,
    // nor is its text. Both appear once the control is let go and the wait after it is over.
    model.hold(talk, true, 400.0);
    report("TALK", 0.3f, 5000.0);
    model.updateText(talk, "30 %");
    model.letReportsBackIn(5000.0);
    EXPECT_EQ(value("TALK"), 0.6f) << "a control in the hand moves with nothing else";
    EXPECT_STREQ(model.find(talk)->valueText, "60 %");
    model.hold(talk, false, 5000.0);
    model.letReportsBackIn(5300.0);
    EXPECT_EQ(value("TALK"), 0.3f);
    EXPECT_STREQ(model.find(talk)->valueText, "30 %");
}

TEST_F(Face, SelectorsHideAndShowWhatTheirTagsName) {
    auto list = rig.elements();
    const auto label = [&](std::string_view caption, const char* text) {
        FFX_Element& e = *(*list)[static_cast<std::size_t>(find(caption))];
        std::snprintf(e.label, sizeof e.label, "%s", text);
        e.set_all_FFX_PROPS_FINAL_LABEL();
    };
    const int drive = (*list)[static_cast<std::size_t>(find("DRIVE"))]->linkId,
              mix = (*list)[static_cast<std::size_t>(find("MIX"))]->linkId;
    label("HOST", ("HOST:H(" + std::to_string(drive) + "):h(" + std::to_string(mix) + ")").c_str());
    label("STAY", ("STAY:S(" + std::to_string(mix) + ")").c_str());
    // Both selectors start switched off, before the list is adopted. DRIVE is then there, as
    // nothing hides it, but MIX is not, as STAY shows it only while on.
    for (const char* off : { "HOST", "STAY" }) (*list)[static_cast<std::size_t>(find(off))]->value = 0.0f;
    model.adopt(std::move(list));
    const auto active = [&] { return std::pair(model.isActive(find("DRIVE")), model.isActive(find("MIX"))); };
    EXPECT_EQ(active(), std::pair(true, false)) << "a control that some selector shows is there only while that is on";
    report("HOST", 1.0f, 0.0);
    EXPECT_EQ(active(), std::pair(false, false));
    report("STAY", 1.0f, 0.0);
    EXPECT_EQ(active(), std::pair(false, true)) << "to show counts more than to hide";
}

TEST_F(Face, AColourIsChosenByTheNearestStep) {
    // The range has seven steps between eight themes: 0.4 * 7 = 2.8 gives 3, 0.5 * 7 = 3.5 is
    // rounded up to 4 and 0.93 * 7 = 6.51 gives 7.
    for (const auto& [value, theme] : { std::pair(0.0f, 0), { 0.4f, 3 }, { 0.5f, 4 }, { 0.93f, 7 }, { 1.0f, 7 } }) {
        report("THEME", value, 0.0);
        EXPECT_EQ(model.theme(), theme) << value;
    }
}

TEST_F(Face, TakesWhatCanBeDrawnAndLeavesTheRest) {
    const int size = model.size();
    auto tooLong = std::make_unique<ElementList>(256);
    // A refused list leaves the present one as it was, which the unchanged size shows.
    EXPECT_FALSE(model.adopt(std::move(tooLong)));
    EXPECT_FALSE(model.adopt(nullptr));
    EXPECT_EQ(model.size(), size);

    auto damaged = rig.elements();
    constexpr float nan = std::numeric_limits<float>::quiet_NaN();
    (*damaged)[static_cast<std::size_t>(find("MIX"))] = nullptr;
    (*damaged)[static_cast<std::size_t>(find("DRIVE"))]->x = nan;
    (*damaged)[static_cast<std::size_t>(find("TALK"))]->value = nan;
    ASSERT_TRUE(model.adopt(std::move(damaged)));
    // An empty entry or a place that is no number makes a control invisible. A damaged value alone
    // doesn't: it becomes 0 and the control stays.
    EXPECT_EQ(model.visible(find("MIX")), nullptr);
    EXPECT_EQ(model.visible(find("DRIVE")), nullptr);
    EXPECT_EQ(value("TALK"), 0.0f);
    // Below the list, beyond it, and at an empty entry within it: late messages with such an index
    // must pass without effect.
    for (const int index : { -1, 300, find("MIX") }) {
        model.update({ .element = index }, std::make_unique<KELO_SHAPE_Store>(KELO_SHAPE_Store::diagonal()), 0.0);
        model.setText(index, "x");
        model.setByHand(index, 1.0f, 0.0);
    }
    ASSERT_TRUE(model.adopt(std::make_unique<ElementList>()));
    EXPECT_EQ(model.sleepingMastersOf(0).size(), 0u);
}

}  // namespace
}  // namespace tovex::face

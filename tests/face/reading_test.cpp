// Whether the face can be read: its colours, and the places of its words.
#include "gui/face/colours.h"
#include "gui/face/painting.h"
#include "tests/face/face_rig.h"

#include <gmock/gmock.h>

#include <cmath>

namespace tovex::face {
namespace {

/// The contrast ratio of the accessibility guidelines: 1 = the same colour, 21 = black on white.
float contrast(juce::Colour a, juce::Colour b) {
    // Undoes the sRGB curve of each part before weighting them, as the eye's response counts for
    // light, not for stored numbers. Transparency is not considered, so callers pass opaque
    // colours or leave transparent ones out.
    const auto light = [](juce::Colour colour) {
        const auto part = [](float value) {
            return value <= 0.04045f ? value / 12.92f : std::pow((value + 0.055f) / 1.055f, 2.4f);
        };
        return 0.2126f * part(colour.getFloatRed()) + 0.7152f * part(colour.getFloatGreen()) +
               0.0722f * part(colour.getFloatBlue());
    };
    const float first = light(a), second = light(b);
    // The lighter colour goes above the line, so the order of the arguments doesn't matter. For
    // black and white this is 1.05 / 0.05 = 21.
    return (std::max(first, second) + 0.05f) / (std::min(first, second) + 0.05f);
}

TEST(Themes, FollowOneColourEach) {
    struct Case {
        juce::uint32 colour;
        float ground, strength, curve;  // saturation of the ground's tint (-1 = as it is) and of the curves
    };
    // The order is that of the themes, and there must be one case for each, as the loop below runs
    // over the themes and takes the case of the same index.
    constexpr Case cases[] = {
        { 0xffffffff, -1.0f, 0.10f, 0.0f },  { 0xff0000ff, 0.2f, 0.25f, 0.28f }, { 0xff00ff00, 0.2f, 0.25f, 0.28f },
        { 0xffff0000, 0.3f, 0.37f, 0.27f },  { 0xffee7700, 0.7f, 0.37f, 0.27f }, { 0xffee82ee, -1.0f, 0.20f, 0.27f },
        { 0xff00dddd, 0.37f, 0.26f, 0.37f }, { 0xff000000, -1.0f, 0.61f, 0.0f },
    };
    const auto isNear = [](juce::Colour a, juce::Colour b) {
        // Each part may differ by 2 of 255, as the stored colours are whole numbers and have been
        // through a change of saturation and a mixture.
        constexpr int rounding = 2;
        return std::abs(a.getRed() - b.getRed()) <= rounding && std::abs(a.getGreen() - b.getGreen()) <= rounding &&
               std::abs(a.getBlue() - b.getBlue()) <= rounding;
    };
    for (std::size_t i = 0; i < themes.size(); ++i) {
        const juce::Colour colour(cases[i].colour);
        // The ground is the common light grey mixed with this tint. For the black theme with
        // strength 0.61, 228 * 0.39 = 89 remains of the red part.
        const juce::Colour tint = cases[i].ground < 0.0f ? colour : colour.withSaturation(cases[i].ground);
        EXPECT_TRUE(isNear(juce::Colour(themes[i].tint), tint)) << i << ' ' << tint.toString();
        EXPECT_EQ(themes[i].strength, cases[i].strength) << i;
        EXPECT_TRUE(
            isNear(juce::Colour(themes[i].ground), juce::Colour(0xffe4e4e1).interpolatedWith(tint, cases[i].strength)))
            << i;
        // Black stays black at any saturation, so the night theme needs a colour of its own for
        // its curves.
        const juce::Colour curve = i == night ? juce::Colour(0xff555555) : colour.withSaturation(cases[i].curve);
        EXPECT_TRUE(isNear(juce::Colour(themes[i].curve), curve)) << i << ' ' << curve.toString();
    }
}

TEST(Words, HaveEnoughContrastInEveryTheme) {
    test::FaceRig rig;
    Model model;
    model.adopt(rig.elements());
    for (int theme = 0; theme < 8; ++theme)
        for (int i = 0; i < model.size(); ++i) {
            const FFX_Element* const element = model.visible(i);
            if (element == nullptr || !(isCurve(*element) || isKnob(*element) || isButtons(*element))) continue;
            for (const int paint : { Paint::caption, Paint::value }) {
                if (isCurve(*element) && paint == Paint::value) continue;  // the grid of its editor
                for (const bool isContrasted : { false, true }) {
                    const juce::Colour words = textColourOf(*element, paint, theme, isContrasted);
                    // Words that aren't drawn in this theme have no contrast to measure.
                    if (words.isTransparent()) continue;
                    // The words of buttons stand on their keys, whose colour also depends on the
                    // contrast setting. Those of knobs and curves stand on the ground.
                    const juce::Colour beneath = isButtons(*element)
                                                     ? keyColour(theme, isContrasted)
                                                     : juce::Colour(themes[static_cast<std::size_t>(theme)].ground);
                    // 4.5 and 7 are the two usual limits for normal text. The setting for more
                    // contrast has to reach the higher one, not merely improve on the plain
                    // colours.
                    EXPECT_GE(contrast(words, beneath), isContrasted ? 7.0f : 4.5f)
                        << element->label << " in theme " << theme;
                }
            }
        }
    EXPECT_GE(contrast(juce::Colours::black, colourOf(rig.element("PITCH"), Paint::light)), 4.5f);
}

// Words that are always shown: captions, and the values of RATE and NOTE. Others appear above their knobs at times.
TEST(Words, CoverNoOtherWordAndNoKnob) {
    test::FaceRig rig;
    Model model;
    model.adopt(rig.elements());
    // Type doesn't shrink evenly with the face, as letters have rounded widths. Words that fit at
    // one size may therefore touch at another.
    for (const float width : { 499.0f, 1056.0f, 1912.0f }) {
        const Point size(width, width / instrument::widthToHeight);
        struct Thing {
            std::string name;
            Area area;
        };
        std::vector<Thing> words, things;
        for (int i = 0; i < model.size(); ++i) {
            const FFX_Element* const element = model.visible(i);
            if (element == nullptr || !(isCurve(*element) || isKnob(*element) || isButtons(*element))) continue;
            // Takes the length of the text as it is really set, not the width of its box: boxes
            // may overlap as long as the letters in them don't. The spacing has to be the one used
            // for drawing.
            const auto add = [&](const Writing& writing, float spacing) {
                if (writing.text.isEmpty()) return;
                const float length = widthOf(
                    writing.text, editorFont(FontRole::caption, writing.height).withExtraKerningFactor(spacing));
                // Capitals fill the middle 0.6 of their line.
                words.push_back(
                    { writing.text.toStdString(), writing.box.withSizeKeepingCentre(length, 0.6f * writing.height) });
                // Text longer than its box would be squeezed when it is drawn. The 2 % allow for
                // differences in measuring.
                EXPECT_LE(length, 1.02f * writing.box.getWidth()) << writing.text << " is squeezed";
                // The limit grows with the face: at a height of 387 pixels the line must be at
                // least 13.2 high.
                EXPECT_GE(writing.height, 0.034f * size.y) << writing.text << " is too small";
            };
            add(captionOf(*element, size), 0.033f);
            if (valueShownBy(element->label) == ValueShown::always)
                add(valueTextOf(*element, element->valueText, size), 0.0f);
            // A knob counts with its disc up to the rim, not with its whole place, in whose
            // remaining room its caption may stand. Buttons are left out, as their words belong on
            // them.
            if (isKnob(*element)) things.push_back({ element->label, discOf(*element, rimRadius, size) });
            if (isCurve(*element)) things.push_back({ element->label, placeOf(*element, size) });
        }
        // Without this count the loops below would also pass if captions were missing.
        EXPECT_EQ(words.size(), 21u);
        // The inner loop stops before the word itself, so each pair is compared once and no word
        // with itself.
        for (std::size_t a = 0; a < words.size(); ++a) {
            for (std::size_t b = 0; b < a; ++b)
                EXPECT_FALSE(words[a].area.intersects(words[b].area))
                    << words[a].name << ' ' << words[b].name << " at " << width;
            for (const Thing& thing : things)
                EXPECT_FALSE(words[a].area.intersects(thing.area))
                    << words[a].name << " on " << thing.name << " at " << width;
        }
    }
}

TEST(Words, SayWhatTheHandLooksFor) {
    FFX_Element element;
    // The element has no extent, so the size of the box comes from the text and the label size
    // alone.
    element.x = 0.5f, element.y = 0.5f, element.w = 0.0f, element.h = 0.0f;
    element.labelSize = 0.14f;
    element.colours[7][3] = 255.0f;
    struct Case {
        const char *label, *caption;
        int lines;
    };
    // The caption ends at the first colon, and a sign in front of it is dropped. A semicolon
    // begins a new line, unless a minus follows, which hides that part. A single minus leaves
    // nothing, and its box has no height.
    constexpr Case cases[] = { { "TALK:TAG::help", "TALK", 1 },  { "+TALK:TAG", "TALK", 1 },   { "*TALK", "TALK", 1 },
                               { "FREE;RUN:X", "FREE\nRUN", 2 }, { "FREE;-RUN:X", "FREE", 1 }, { "-", "", 0 } };
    for (const Case& c : cases) {
        std::snprintf(element.label, sizeof element.label, "%s", c.label);
        const Writing writing = captionOf(element, { 900.0f, 300.0f });
        EXPECT_EQ(writing.text, c.caption) << c.label;
        // On a face 300 high a line takes 15 pixels, so the two lines of FREE and RUN take 30.
        EXPECT_NEAR(writing.box.getHeight(), 15.0f * static_cast<float>(c.lines), 0.01f) << c.label;
    }
    std::snprintf(element.label, sizeof element.label, "WORDS");
    // The box is wider than the word needs to be: 2 * 900 * 0.025 = 45, times 1.217, gives 54.75
    // pixels.
    EXPECT_NEAR(captionOf(element, { 900.0f, 300.0f }).box.getWidth(), 2.0f * 900.0f * 0.025f * (3.5f / 3.0f + 0.05f),
                0.01f);

    EXPECT_EQ(speedText(2.5f), "x 2.50");
    // The normal speed isn't worth a word, so the text is empty and nothing is drawn.
    EXPECT_EQ(speedText(1.0f), "");
    // The number of the controller comes first, then the channel in brackets. 130 and 131 are
    // shown by a short name instead, and from 132 on there is nothing to show.
    EXPECT_EQ(controllerText(74, 1), "74 (1)");
    EXPECT_EQ(controllerText(130, 3), "P.B. (3)");
    EXPECT_EQ(controllerText(131, 16), "AFT. (16)");
    EXPECT_EQ(controllerText(132, 1), "");
}

}  // namespace
}  // namespace tovex::face

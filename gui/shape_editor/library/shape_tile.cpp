/*
 * Paints a small picture of one shape, with its highlights, grid sign, frame and speed. The shape
 * is copied into `shown`, while the colours are read through the generator's pointer whenever they
 * are needed. `flash`, `mark` and `refuse` set the level of a highlight, `frame` lowers it, and
 * `paint` turns it into light. The ticks sleep when nothing fades or moves or the tile can't be
 * seen, and painting a lit tile wakes them.
 */
#include "gui/shape_editor/library/shape_tile.h"

#include "engine/shapes/grid_codes.h"
#include "engine/shapes/sg_looks.h"
#include "gui/widgets/grid_colours.h"
#include "gui/widgets/grid_glyphs.h"
#include "gui/widgets/level_colours.h"
#include "gui/window/look.h"
#include "gui/window/on_screen.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace tovex {
namespace {

// The divisor must be at least 1, or a bright part would no longer fit into its byte. 1.5 turns
// 180 into 120; the alpha stays.
juce::Colour darkened(juce::Colour colour, float divisor) {
    const auto part = [&](juce::uint8 value) { return static_cast<juce::uint8>(static_cast<float>(value) / divisor); };
    return { part(colour.getRed()), part(colour.getGreen()), part(colour.getBlue()), colour.getAlpha() };
}

// Compares the segments byte by byte, so equal values with different bytes, such as 0 and -0,
// merely cost another repaint. Two empty shapes count as different, which keeps `memcmp` away from
// an empty vector's pointer.
bool looksLike(const KELO_SHAPE_Store& a, const KELO_SHAPE_Store& b) noexcept {
    return a.start == b.start && a.speed == b.speed && a.grid == b.grid && a.segments.size() == b.segments.size() &&
           a.segments.size() > 0 &&
           std::memcmp(a.segments.data(), b.segments.data(), a.segments.size() * sizeof(KELO_SHAPE_SEGMENT_Store)) == 0;
}

}  // namespace

const juce::Colour KELO_SHAPE_PREVIEW_CONTAINER::amber =
    juce::Colours::orange.interpolatedWith(juce::Colours::yellow, 0.5f);
const juce::Colour KELO_SHAPE_PREVIEW_CONTAINER::lightGrey = juce::Colours::lightgrey;

KELO_SHAPE_PREVIEW_CONTAINER::KELO_SHAPE_PREVIEW_CONTAINER(float cornerRadius)
    : corner(cornerRadius), ticks([this](float seconds) { frame(seconds); }) {}
KELO_SHAPE_PREVIEW_CONTAINER::~KELO_SHAPE_PREVIEW_CONTAINER() = default;

void KELO_SHAPE_PREVIEW_CONTAINER::setGenerator(const SG* generator) {
    sg = generator;
    // `painted` holds the colours of the last paint, so a new copy with the same looks costs
    // nothing. The pointer is kept: the generator must exist until the next call.
    if (colours() != painted) repaint();
}

void KELO_SHAPE_PREVIEW_CONTAINER::Update_Shape_from_engine(const KELO_SHAPE_Store& store) {
    if (looksLike(store, shown)) return;  // most shapes in a generator's copy haven't changed
    shown = store;
    picture.invalidate();
    repaint();
}

void KELO_SHAPE_PREVIEW_CONTAINER::light(Highlight& highlight, float level) {
    highlight.level = level;
    ticks.wake();
    repaint();
}
void KELO_SHAPE_PREVIEW_CONTAINER::flash(float level) {
    light(white, level);
}
void KELO_SHAPE_PREVIEW_CONTAINER::mark(float level) {
    // Leftover white would also brighten and darken the curve under the new colour, because
    // `paint` takes its brightness from white alone.
    white.level = 0.0f;
    light(green, level);
}
void KELO_SHAPE_PREVIEW_CONTAINER::refuse() {
    white.level = 0.0f;
    light(red, 1.0f);
}

void KELO_SHAPE_PREVIEW_CONTAINER::frame(float seconds) {
    // The levels stay as they are, so a highlight goes on fading from there when the tile is seen
    // again.
    if (!isSeen(*this)) return ticks.sleep();  // paint() wakes it again
    bool isLit = false;
    for (Highlight* const highlight : { &white, &green, &red })
        if (highlight->level > 0.0f) {
            // `fall` is the loss per second: at 2, a level of 0.8 is gone after 0.4 s.
            highlight->level = std::max(0.0f, highlight->level - highlight->fall * seconds);
            isLit = true;
        }
    const bool isMoving = move(seconds);
    // A level that has just reached 0 still counts as lit here, so the tile is painted once more
    // without it. The ticks sleep one frame later.
    if (isLit) repaint();
    if (!isLit && !isMoving) ticks.sleep();
}

void KELO_SHAPE_PREVIEW_CONTAINER::setOn(bool& flag, bool isOn) {
    if (std::exchange(flag, isOn) != isOn) repaint();
}

// --- Places

juce::Rectangle<float> KELO_SHAPE_PREVIEW_CONTAINER::inner() const {
    // At least 1 each way, so that a tile narrower than its margins doesn't get a negative size.
    return { 4.0f, 2.5f, std::max(static_cast<float>(getWidth()) - 8.0f, 1.0f),
             std::max(static_cast<float>(getHeight()) - 5.0f, 1.0f) };
}

// A tile of 100 x 60 gives x 10, y 24 and a size of 80 x 25. On a flat one the height decides:
// with 100 x 40 the label is 20 high.
juce::Rectangle<float> KELO_SHAPE_PREVIEW_CONTAINER::ratePlace() const {
    const auto width = static_cast<float>(getWidth()), height = static_cast<float>(getHeight());
    return { std::round(0.1f * width), std::round(0.4f * height), std::round(0.8f * width),
             std::min(std::round(0.25f * width), std::round(0.49f * height)) };
}

// --- Looks

KELO_SHAPE_PREVIEW_CONTAINER::Colours KELO_SHAPE_PREVIEW_CONTAINER::colours() const {
    Colours c{ juce::Colours::black, lightGrey, lightGrey.withAlpha(juce::uint8{ 0xc6 }),
               lightGrey.withAlpha(juce::uint8{ 0xba }) };
    if (isActive() && sg != nullptr) {
        // A stored 0 means that no colour was chosen, so the other one is taken.
        const auto own = [&](std::size_t number, juce::Colour otherwise) {
            const auto argb = static_cast<juce::uint32>(sg->looks->SG_COLOR[number]);
            return argb != 0 ? juce::Colour(argb) : otherwise;
        };
        const juce::Colour level = sg->settings.SG_GUI_SHOWS_AS == showsAsCurve
                                       ? _get_Level_Color(sg->looks->SG_COLOR_DEFAULT)
                                       : juce::Colours::white;
        c = { own(1, juce::Colour(0xff0d0d0d)), own(3, level), own(4, level), panelColour::value };
    }
    return c;
}

void KELO_SHAPE_PREVIEW_CONTAINER::paint(juce::Graphics& g) {
    if (getLocalBounds().isEmpty()) return;
    const auto area = onPixels(g, inner());
    // `painted` is stored before the highlights tint `c`. Otherwise `setGenerator` would see a
    // difference after each flash and repaint for nothing.
    Colours c = painted = colours();
    const auto fill = [&](juce::Colour colour) {
        g.setColour(colour);
        corner > 0.0f ? g.fillRoundedRectangle(area, corner) : g.fillRect(area);
    };
    fill(c.ground);

    float top = 0.46f, bottom = 0.7f;
    const float brightness = std::min(1.0f, white.level);
    // From above 1 the light swings between 0 and 0.8 while the level falls, 14 times per unit, as
    // 87.9646 is 28 pi: from 1.16 to 1 that makes about two swings. Below 1 it simply fades.
    for (const Highlight* const highlight : { &white, &green, &red }) {
        if (highlight->level <= 0.0f) continue;
        ticks.wake();  // it may have been covered
        // Above 1 it blinks.
        const float level = highlight->level < 1.0f
                                ? highlight->level
                                : 0.8f * (0.5f + 0.5f * std::sin(87.9646f * std::min(1.0f, 2.0f - highlight->level)));
        fill(highlight->colour.withAlpha(highlight->opacity * std::min(1.0f, level)));
        // White at 0.5 alone raises the curve's opacities from 0.46 to 0.73 and from 0.7 to 0.85,
        // and divides its colour by 1.25, so that it stands out on the lit ground. With green or
        // red alone the brightness is 0, and just the line changes.
        top += (1.0f - top) * brightness;
        bottom += (1.0f - bottom) * brightness;
        c.curve = darkened(c.curve, 1.0f + 0.5f * brightness);
        c.line = c.line.interpolatedWith(juce::Colours::black.withAlpha(0.5f), std::min(1.0f, highlight->level));
    }

    // Painted after the fills, which would hide it, and before the curve, which stays readable on
    // top.
    paintGridCodes(g);
    const float strength = isActive() ? 1.0f : 0.88f;
    picture.paint(g, shown, area, getLocalBounds().toFloat(),
                  { c.curve.withAlpha(strength * top), c.curve.withAlpha(strength * bottom), c.line });

    g.setColour(c.frame);
    paintFrame(g, area);
    paintSpeed(g);
}

void KELO_SHAPE_PREVIEW_CONTAINER::paintGridCodes(juce::Graphics& g) const {
    const auto height = static_cast<float>(getHeight());
    const GridMarks& marks = gridMarks();
    const auto square = [](float size, juce::Point<float> at) {
        return juce::Rectangle<float>(size, size).withCentre(at);
    };
    if (marks.isWorkedOn) {
        for (int level = 0; level <= std::min<int>(marks.level, grid::random); ++level) {
            // Each level is smaller than the one before, 0.605 of the height, then 0.418, so the
            // marks lie inside each other around the middle. The limit on `level` keeps the size
            // from shrinking further.
            const float size = 1.1f * (0.55f - 0.17f * static_cast<float>(level)) * height;
            g.setColour(WLM_get_colour(level, isActive() ? 1.0f : 0.5f));
            if (level <= grid::morph)
                g.strokePath(gridGlyph::fitted(gridGlyph::cell(), square(size, getLocalBounds().toFloat().getCentre())),
                             juce::PathStrokeType(0.055f * height));
            else
                g.fillEllipse(square(2.2f * size, getLocalBounds().toFloat().getCentre()));
        }
        return;
    }
    const int level = grid::codeIndex(marks.level);
    const bool isMade = marks.codes != std::array<int, 3>{};
    // No sign when all three codes are 0, nor on the style level when the first code has no
    // pattern.
    if (!isMade || (level == grid::style && grid::patternOf(marks.codes[0]) == 0)) return;
    const Badge sign = badge();
    const auto cell = gridGlyph::fitted(gridGlyph::cell(), square(sign.size, sign.middle));
    const juce::Colour colour = WLM_get_level_colour(level, sign.strength);
    g.setColour(colour.withMultipliedAlpha(sign.fill));
    g.fillPath(cell);
    g.setColour(colour.withMultipliedAlpha(sign.outline));
    g.strokePath(cell, juce::PathStrokeType(0.028f * height));
}

void KELO_SHAPE_PREVIEW_CONTAINER::paintSpeed(juce::Graphics& g) const {
    // A speed of 1 or less has no label.
    const juce::String label = shown.speed > 1.0f ? speedLabel() : juce::String();
    if (label.isEmpty()) return;
    // Takes 0.7 of the height off both ends: 80 x 25 leaves a bar 45 wide.
    const auto area = ratePlace().reduced(0.7f * ratePlace().getHeight(), 0.0f);
    g.setColour(juce::Colours::yellow.withAlpha(juce::uint8{ 0xa3 }));
    g.fillRect(area);
    g.setColour(juce::Colours::black);
    g.setFont(editorFont(FontRole::text, 0.93f * area.getHeight()));
    g.drawText(label, area, juce::Justification::centred, false);
}

}  // namespace tovex

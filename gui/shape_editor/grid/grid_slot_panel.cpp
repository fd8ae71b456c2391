/*
 * Draws and handles a panel of up to three stacked rows, one for each step of the current
 * generator's grid shape reached so far, with a hint in the space below. Clicks change nothing
 * here: they post commands that name the generator, and the panel shows the outcome once
 * WLM_Update_from_SG_Current hands it the new state. Animation runs on a ticker that painting and
 * mouse movement wake, and that frame puts back to sleep once no fade or flash is moving. Painting
 * and hit testing share the row rectangles set by resized, so the two must change together.
 */
#include "gui/shape_editor/grid/grid_slot_panel.h"

#include "engine/chain/messages/grid_messages.h"
#include "engine/shapes/grid_codes.h"
#include "gui/widgets/grid_colours.h"
#include "gui/widgets/grid_glyphs.h"
#include "gui/window/look.h"
#include "gui/window/on_screen.h"

namespace tovex {
namespace {

using juce::Justification;

// Integer division keeps a sixth of each channel, so 255 becomes 42. The result is opaque whatever
// the alpha of the input, which lets it cover what lies beneath.
juce::Colour darkened(juce::Colour colour) {
    const auto part = [](juce::uint8 channel) { return static_cast<juce::uint8>(channel / 6); };
    return juce::Colour(part(colour.getRed()), part(colour.getGreen()), part(colour.getBlue()));
}

// Both ends of the blend carry the same alpha, and it is set once more on the result, so
// towardsWhite shifts only the hue and the caller gets exactly the alpha asked for.
juce::Colour lightened(int level, float alpha, float towardsWhite) {
    return WLM_get_level_colour(level, alpha)
        .interpolatedWith(juce::Colours::white.withAlpha(alpha), towardsWhite)
        .withAlpha(alpha);
}

}  // namespace

KELO_SG_EDITOR_WAVLOOM::KELO_SG_EDITOR_WAVLOOM(EditorContext& window)
    : context(window), ticks([this](float seconds) { frame(seconds); }) {
    for (Row& row : rows)
        for (Fade& fade : row.hover) fade.rise = fade.fall = 4.6f;
    // Holds because paint begins by filling the whole component with black; a paint that left
    // pixels untouched would break this promise.
    setOpaque(true);
}

// Keeps the pointer, not a copy, and later paints and clicks read through it, so the generator
// must outlive its time as the current one. The repaint comes before the early return because the
// shape can differ even when the transition does not. A pass through grid::none resets
// last_change, so the same kind of transition can flash again afterwards.
void KELO_SG_EDITOR_WAVLOOM::WLM_Update_from_SG_Current(const SG* generator) {
    current_sg = generator;
    repaint();
    const KELO_SHAPE_Store* const shape = gridShape();
    const int change = shape != nullptr ? shape->grid.transition : grid::none;
    if (std::exchange(last_change, change) == change || change == grid::none) return;  // later copies repeat it
    flash_kind = change;
    flash_level = 0.01f;
}

// Each row takes a third of the height, and its two buttons are squares of half a row stacked at
// the right edge. At a height of 300 a row is 100 high, with a 50 by 50 back button above a hive
// button of the same size.
void KELO_SG_EDITOR_WAVLOOM::resized() {
    const float width = static_cast<float>(getWidth()), height = static_cast<float>(getHeight()) / 3.0f;
    for (int k = 0; k < 3; ++k) {
        Row& row = rows[static_cast<std::size_t>(k)];
        row.area = { 0.0f, static_cast<float>(k) * height, width, height };
        row.back = row.area.withTrimmedLeft(width - 0.5f * height).withTrimmedBottom(0.5f * height);
        row.hive = row.back.translated(0.0f, 0.5f * height);
    }
}

void KELO_SG_EDITOR_WAVLOOM::mouseMove(const juce::MouseEvent& event) {
    for (Row& row : rows) {
        const bool isInside = row.area.contains(event.position);
        // The order of these four flags must match the zone indices that the drawing code uses on
        // row.hover, since frame pairs them by position. A button or the disc also counts as the
        // row, so several fades can run together.
        row.isHovered = { row.back.contains(event.position), row.hive.contains(event.position), isInside,
                          isInside &&
                              row.area.getCentre().getDistanceFrom(event.position) < 0.35f * row.area.getHeight() };
    }
    ticks.wake();
}

/// When the panel disappears under the mouse, the event's place is still inside.
void KELO_SG_EDITOR_WAVLOOM::mouseExit(const juce::MouseEvent&) {
    for (Row& row : rows) row.isHovered = {};
    ticks.wake();
}

// The order of the tests decides what a press means. The back button is tried first because it
// works on every drawn row, while all the rest belongs to the row equal to the reached level. The
// first row holding the press ends the search, whether or not a command was posted.
void KELO_SG_EDITOR_WAVLOOM::mouseDown(const juce::MouseEvent& press) {
    const KELO_SHAPE_Store* const shape = gridShape();
    if (shape == nullptr) return;
    const SG_ID& generator = current_sg->settings;
    const int level = shape->grid.reached();
    for (int k = 0; k < 3; ++k) {
        const Row& row = rows[static_cast<std::size_t>(k)];
        if (!row.area.contains(press.position)) continue;
        const float height = row.area.getHeight(), fromTop = (press.position.y - row.area.getY()) / height;
        if (row.back.contains(press.position)) {
            if (level >= grid::variation) post(command::StepGridBack{ generator });
        } else if (k != level) {
            return;
        } else if (row.hive.contains(press.position)) {
            // The right button steps the hive down by one and any other button steps it up.
            post(command::StepGridHive{ generator, level, press.mods.isRightButtonDown() ? -1 : 1 });
        } else if (!press.mods.isLeftButtonDown()) {
            // From here on only the left button acts.
            return;
        } else if (shift.value > 0.0f && fromTop >= 0.8589f && fromTop < 0.9711f) {
            // The band lies over the bottom text line, where the hive number is drawn while
            // shift.value is above zero. Testing the fade, not the key, keeps the number clickable
            // as long as it is visible.
            askForHive(level);
        } else if (level <= grid::variation && row.area.getCentre().getDistanceFrom(press.position) < 0.35f * height) {
            // The same circle as the disc hover zone in mouseMove; the two radii must stay equal,
            // or the highlight would not match what can be clicked.
            post(command::ChooseGridCode{ generator, level, shape->grid.codeAt(level) });
        }
        return;
    }
}

// Call only while gridShape() gives a shape, as mouseDown has checked, because the prompt's
// initial text is read from it without a test.
void KELO_SG_EDITOR_WAVLOOM::askForHive(int level) {
    // Copied by value, so the answer can be compared with whichever generator is current when it
    // arrives.
    const SG_ID generator = current_sg->settings;
    const auto typed = [this, generator, level](const juce::String& text) {
        // The curve may have changed while the question was open.
        const KELO_SHAPE_Store* const shape = gridShape();
        if (shape == nullptr || !(SG_ID(current_sg->settings) == generator) || shape->grid.reached() != level) return;
        // Text without a leading number reads as 0, a minus sign is dropped, and large values stop
        // at the highest hive number.
        const auto wanted = std::min<juce::int64>(std::abs(text.getLargeIntValue()), grid::hiveCount - 1);
        // The command takes a step and not a target: typing 5 while hive 8 is set sends -3.
        post(command::StepGridHive{ generator, level,
                                    static_cast<int>(wanted) - grid::hiveOf(shape->grid.codeAt(level)) });
    };
    context.prompts.askText(*this, "Set Hive Number", "Set Hive Number (0 - " + juce::String(grid::hiveCount - 1) + ")",
                            juce::String(grid::hiveOf(gridShape()->grid.codeAt(level))), typed);
}

// Advances every animation by the elapsed time. An unseen panel stops its ticker at once, and the
// next paint wakes it.
void KELO_SG_EDITOR_WAVLOOM::frame(float seconds) {
    if (!isSeen(*this)) return ticks.sleep();
    bool moves = false;
    if (flash_kind != 0) {
        // A full flash takes about 0.24 seconds, since 1 / 4.17 is 0.24. The tick that ends it
        // still counts as movement, so the final state gets painted.
        flash_level = std::min(flash_level + 4.17f * seconds, 1.0f);
        if (flash_level >= 1.0f) flash_kind = 0;
        moves = true;
    }
    moves |= shift.step(context.keys.isShiftDown(), seconds);
    // The |= does not short-circuit, so each fade is stepped even after another has reported
    // movement. Writing || here would freeze the later ones.
    for (Row& row : rows)
        for (std::size_t zone = 0; zone < zoneCount; ++zone)
            moves |= row.hover[zone].step(row.isHovered[zone], seconds);
    if (moves)
        repaint();
    else
        ticks.sleep();
}

// Tells how filled a row's disc is, from 0 to 1. Kinds 2 to 4 fill rows 0 to 2, and kinds 5 to 7
// empty rows 2 to 0: kind 3 fills row 1, and kind 6 empties it. Without a matching flash, rows
// before the reached level are full and the others empty.
float KELO_SG_EDITOR_WAVLOOM::completion(int level, int shapeLevel) const {
    if (flash_kind >= 2 && flash_kind <= 4 && level == flash_kind - 2) return flash_level;
    if (flash_kind >= 5 && flash_kind <= 7 && level == 7 - flash_kind) return 1.0f - flash_level;
    return level < shapeLevel ? 1.0f : 0.0f;
}

void KELO_SG_EDITOR_WAVLOOM::paint(juce::Graphics& g) {
    g.fillAll(juce::Colours::black);
    const KELO_SHAPE_Store* const shape = gridShape();
    if (shape == nullptr) return;
    // Gives fades and flashes a tick after each paint; if nothing moves, frame goes back to sleep
    // without repainting, so this does not loop.
    ticks.wake();
    const int active = grid::codeIndex(shape->grid.reached());
    for (int level = 0; level <= active; ++level) drawRow(g, level, *shape);
    drawHint(g, *shape);
    // Going back from an earlier row discards the last one.
    for (int level = 0; level < active; ++level) {
        const float hover = rows[static_cast<std::size_t>(level)].hover[backButton].value;
        g.setColour(juce::Colours::black.withAlpha(0.7f * hover));
        if (hover > 0.0f) g.fillRect(rows[static_cast<std::size_t>(active)].area);
    }
}

// Paints one row from back to front: frame, title, disc, texts, preview glyph, buttons and last
// the cover for a new row. Sizes are fractions of the row's height or width, so everything scales
// with the panel.
void KELO_SG_EDITOR_WAVLOOM::drawRow(juce::Graphics& g, int level, const KELO_SHAPE_Store& shape) {
    constexpr const char* titles[] = { "LFO STYLE", "PATTERN", "ADVANCED" };
    const Row& row = rows[static_cast<std::size_t>(level)];
    const juce::Rectangle<float> area = row.area;
    const float h = area.getHeight(), width = area.getWidth();
    const int shapeLevel = shape.grid.reached();
    const bool isActive = level == grid::codeIndex(shapeLevel) && shapeLevel != grid::random;
    const float done = completion(level, shapeLevel);
    const juce::Colour dark = darkened(WLM_get_level_colour(level, 1.0f));
    const auto colour = [level](float alpha) { return WLM_get_level_colour(level, alpha); };

    g.setColour(dark);
    g.fillRect(area.reduced(0.037f * h, 0.0148f * h));
    g.setColour(colour(1.0f));
    g.drawRect(area.reduced(0.0595f * h, 0.0629f * h), 1.0f);
    g.setColour(dark);
    g.fillRect(area.reduced(0.1f * width, 0.0444f * h));  // a gap in the frame, for the texts

    g.setFont(editorFont(FontRole::textBold, 0.182f * h));
    g.setColour(lightened(level, 0.75f, 0.777f));
    g.drawText(titles[level], area.reduced(0.12f * width, 0.0051f * h).withHeight(0.18f * h), Justification::topLeft);

    // The hexagon's box is half the row height and gains 0.0425 h on each side at full growth,
    // which makes 0.585 h. The hover fill grows from the smaller size until it meets the outline.
    const auto hexagon = [&](float growth) {
        return gridGlyph::fitted(
            gridGlyph::cell(),
            juce::Rectangle<float>(0.5f * h, 0.5f * h).withCentre(area.getCentre()).expanded(0.0425f * h * growth));
    };
    const float hover = isActive ? row.hover[disc].value : 0.0f;
    g.setColour(colour(0.25f * done));
    g.fillPath(hexagon(1.0f));
    if (hover > 0.0f) {
        g.setColour(colour(0.5f * hover));
        g.fillPath(hexagon(hover));
    }
    g.setColour(colour(0.61f + 0.39f * done + 0.39f * hover));
    g.strokePath(hexagon(1.0f), juce::PathStrokeType(0.0289f * h));

    // A previewed pattern replaces the stored one on the active row only, and 0 means there is no
    // preview.
    const int code = shape.grid.codeAt(level), previewed = isActive ? shape.grid.previewedPattern : 0;
    const int pattern = previewed != 0 ? previewed : grid::patternOf(code);
    const float strength = previewed != 0 ? 0.7f + 0.3f * done : 1.0f;
    g.setFont(editorFont(FontRole::text, 0.17f * h));
    g.setColour(lightened(level, strength, 0.5f));
    // Patterns count from 0 but show from 1. Pattern 0 reads "THRU" on the later rows, and "#1" on
    // the first.
    g.drawText(pattern == 0 && level > 0 ? "THRU" : "#" + juce::String(pattern + 1),
               juce::Rectangle<float>(h, 0.5f * h).withCentre(area.getCentre()), Justification::centred);

    g.setFont(editorFont(FontRole::text, 0.135f * h));
    const auto bottomLine = area.reduced(0.0f, 0.0425f * h);
    // The hive number takes the place of the style name while shift is fading in or out, as both
    // use the same line.
    if (shift.value > 0.0f) {
        g.setColour(lightened(level, strength * 0.5f * shift.value, 0.5f));
        g.drawText("HIVE #" + juce::String(grid::hiveOf(code)), bottomLine, Justification::centredBottom);
    } else if (level == grid::style) {
        g.setColour(panelColour::hint);
        g.drawText(grid::styleNames[static_cast<std::size_t>(grid::styleOf(pattern))], bottomLine,
                   Justification::centredBottom);
    }
    if (done < 1.0f) {
        // The glyph shrinks with the width and vanishes when there is no room. With h at 100, a
        // width of 200 gives 42.4, capped at 40, and a width of 48 gives 0.
        const float size = std::clamp(0.28f * width - 0.136f * h, 0.0f, 0.4f * h);
        g.setColour(colour(0.7f * (1.0f - done)));
        g.fillPath(
            gridGlyph::fitted(gridGlyph::preview(),
                              juce::Rectangle<float>(size, size).withCentre({ 0.2044f * width, area.getCentreY() })));
    }
    drawButtons(g, level, shapeLevel);
    if ((flash_kind == 2 && level == 1) || (flash_kind == 3 && level == 2)) {  // the new row fades in
        g.setColour(juce::Colours::black.withAlpha(1.0f - flash_level));
        g.fillRect(area);
    }
}

// The buttons appear under the same level conditions that mouseDown applies to them, so a visible
// button is one that responds.
void KELO_SG_EDITOR_WAVLOOM::drawButtons(juce::Graphics& g, int level, int shapeLevel) {
    const Row& row = rows[static_cast<std::size_t>(level)];
    const juce::Colour colour = juce::Colours::white.interpolatedWith(WLM_get_level_colour(level, 1.0f), 0.3f);
    const float overBack = row.hover[backButton].value, overRow = row.hover[wholeRow].value;
    // Over the button itself both fades count, giving 0.85 + 0.15 = 1 at most; elsewhere in the
    // row it stays a faint 0.15.
    if (const float alpha = 0.85f * overBack + 0.15f * overRow; shapeLevel >= grid::variation && alpha > 0.0f) {
        const auto box = row.back.reduced(0.28f * row.back.getWidth(), 0.28f * row.back.getHeight());
        g.setColour(colour.withAlpha(alpha));
        // The reached row shows a cross and the rows before it an arrow, though a press posts the
        // same command for either.
        if (level == shapeLevel) {
            const float thickness = 0.127f * box.getHeight();
            g.drawLine({ box.getTopLeft(), box.getBottomRight() }, thickness);
            g.drawLine({ box.getTopRight(), box.getBottomLeft() }, thickness);
        } else {
            juce::Path arrow = gridGlyph::fitted(gridGlyph::triangle(), box);
            // The flip height is twice the centre, which mirrors the triangle about the middle of
            // its box: with the centre at 25, y = 10 goes to 40. The arrow rests slightly low and
            // rises into place as the button's hover grows.
            arrow.applyTransform(juce::AffineTransform::verticalFlip(2.0f * box.getCentreY())
                                     .translated(0.0f, (1.0f - overBack) * 0.17f * box.getHeight()));
            g.fillPath(arrow);
        }
    }
    if (const float alpha = 0.5f * row.hover[hiveButton].value + 0.35f * overRow; level == shapeLevel && alpha > 0.0f) {
        const auto box = row.hive.reduced(0.26f * row.hive.getWidth(), 0.26f * row.hive.getHeight());
        g.setColour(colour.withAlpha(alpha));
        g.fillRoundedRectangle(box, 0.127f * box.getHeight());
        g.setColour(darkened(WLM_get_level_colour(level, 1.0f)).withAlpha(0.7f));
        g.fillPath(gridGlyph::dots(box, 0.18f, 0.23f));
    }
}

void KELO_SG_EDITOR_WAVLOOM::drawHint(juce::Graphics& g, const KELO_SHAPE_Store& shape) {
    const int active = grid::codeIndex(shape.grid.reached()), style = grid::styleOf(shape.grid.codes[0]);
    const bool hasRhythm = style != 1 && style != 3;  // stairs and simple curves have no busier versions
    const char* const hint = active == grid::style                    ? "RIGHT-CLICK\n\nTO\n\nADJUST RATE"
                             : active == grid::variation && hasRhythm ? "RELAXED on TOP\n-\nBUSY on BOTTOM"
                                                                      : nullptr;
    if (hint == nullptr) return;
    // The hint gets what is left below the active row, so it has to stay limited to levels that
    // leave rows free.
    const auto space = getLocalBounds()
                           .withTop(juce::roundToInt(rows[static_cast<std::size_t>(active)].area.getBottom()))
                           .reduced(getWidth() / 10);
    g.setFont(editorFont(FontRole::text, 0.127f * static_cast<float>(space.getWidth())));
    g.setColour(panelColour::hint.withAlpha(0.875f));
    // Five lines is what the longest hint needs, counting its blank ones.
    g.drawFittedText(hint, space, Justification::centred, 5);
}

}  // namespace tovex

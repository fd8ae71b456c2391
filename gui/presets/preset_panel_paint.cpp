// How the strip looks. All sizes follow its height and width.
#include "gui/presets/preset_panel.h"
#include "gui/window/look.h"

#include <array>
#include <cmath>
#include <numbers>

namespace tovex {
namespace {

using Place = juce::Rectangle<float>;

const juce::Colour resting{ 0xff6a6d70 }, lightGrey{ 0xffd3d3d3 }, lightBlue{ 0xffadd8e6 }, locked{ 0xffff3030 };
constexpr float pi = std::numbers::pi_v<float>;

/// Strokes in a square of 64, five wide, with round ends.
void drawIcon(juce::Graphics& g, const juce::Path& icon, Place square, juce::Colour colour) {
    g.setColour(colour);
    const float scale = square.getWidth() / 64.0f;
    // JUCE applies the transform to the points before it strokes them, so the width is not scaled
    // along and needs the factor itself. In a square of 32 the scale is 0.5 and the stroke 2.5
    // wide.
    g.strokePath(icon, juce::PathStrokeType(5.0f * scale, juce::PathStrokeType::curved, juce::PathStrokeType::rounded),
                 juce::AffineTransform::scale(scale).translated(square.getPosition()));
}

// Takes SVG path syntax; the coordinates should lie within the 64 by 64 square that drawIcon
// scales from.
juce::Path iconPath(const char* strokes) {
    return juce::Drawable::parseSVGPath(strokes);
}

// Ten corners around the origin, 36 degrees apart, alternate between the radii 4.23 and 10. Corner
// 0 is an inner one straight below the centre, since y grows downwards; corner 5 is odd, so it
// gets radius 10 at 180 degrees and becomes the tip at the top. The caller scales and moves the
// shape.
juce::Path makeStar() {
    juce::Path star;
    for (int i = 0; i < 10; ++i) {
        const float radius = i % 2 == 0 ? 4.23f : 10.0f, angle = static_cast<float>(i) * pi / 5.0f;
        const juce::Point<float> corner(radius * std::sin(angle), radius * std::cos(angle));
        if (i == 0)
            star.startNewSubPath(corner);
        else
            star.lineTo(corner);
    }
    star.closeSubPath();
    return star;
}

/// `inset` on every side; the shackle reaches above its body.
void drawPadlock(juce::Graphics& g, Place area, float inset, juce::Colour colour) {
    // Only the width counts, so the area should be about square. The clamp catches an inset of
    // more than half the width, which would make the size negative.
    const float size = std::max(area.getWidth() - 2.0f * inset, 0.0f);
    // With a size of 100 the body starts 28.6 below the inset and is 74 high. The circle on its
    // top edge has a radius of 27.4 and so rises to 1.2 below the inset: the two together just
    // about fill the square.
    const Place body(area.getX() + inset, area.getY() + inset + 0.286f * size, size, 0.74f * size);
    const float radius = 0.37f * 0.74f * size;
    g.setColour(colour);
    g.fillRoundedRectangle(body, 0.13f * inset);
    // A whole circle is drawn; its lower half falls on the body in the same colour, which leaves
    // the upper half to be seen as the shackle.
    g.drawEllipse(Place(2.0f * radius, 2.0f * radius).withCentre({ body.getCentreX(), body.getY() }), 0.19f * inset);
}

}  // namespace

// The order counts, as later steps cover earlier ones: ground, frame, logo, section name and star,
// then the black strip, which may slide over some of that, then the buttons on it, and the
// hairlines at the end.
void KELO_GUI_PRESET::paint(juce::Graphics& g) {
    const float height = static_cast<float>(getHeight());
    if (getWidth() < 1 || getHeight() < 1) return;
    g.fillAll(panelColour::ground);
    if (desk.isAutoSaving()) {
        g.setColour(juce::Colours::red.withAlpha(0.5f));
        // Only a rim of two pixels stays visible, because the selector is a child, is painted
        // after this and fills its own bounds. marksChanged repaints the same two extra pixels.
        g.fillRect(presetSelector.getBounds().expanded(2));
    }
    paintLogo(g);

    const auto section = presetSelector.get_preset_section();
    const float right = placeOf(Area::star).getX(), left = 0.107f * static_cast<float>(getWidth());
    g.setColour(juce::Colour(0xff949494));
    g.setFont(editorFont(FontRole::text, 0.34f * height));
    g.drawFittedText(section, Place(left, 0.0f, right - left - 0.05f * height, height).toNearestInt(),
                     juce::Justification::centredRight, 2, 0.8f);
    paintStar(g);

    // The buttons lie on black, which grows to the left while the row of a new morph appears.
    const auto lock = placeOf(Area::lock), learn = placeOf(Area::learn);
    // The left edge of the black slides from the lock at row 0 to just right of the selector at
    // row 1. With the lock at 800 and the far end at 500, a row of 0.25 gives 725.
    const float row = morphRow.value, start = lock.getX() * (1.0f - row) +
                                              (static_cast<float>(presetSelector.getRight()) + 0.05f * height) * row;
    g.setColour(panelColour::screen);
    g.fillRect(Place::leftTopRightBottom(start, 0.0f, learn.getRight(), height));
    paintLearn(g);
    if (row > 0.0f) paintMorphRow(g);
    paintLock(g);
    // Drawn only once the row is gone completely, as the black strip then begins at the lock and
    // leaves this space free.
    if (row == 0.0f) {
        paintUndo(g);
        // The labels are right-aligned in a column that starts one height left of `meters` and is
        // 0.9 of the height wide. In a strip of 1000 by 50, `meters` is 500 and the column runs
        // from 450 to 495.
        const int meters = juce::roundToInt(0.55 * getWidth()) - getHeight(), labels = juce::roundToInt(0.9f * height);
        g.setColour(juce::Colours::white.withAlpha(0.6f));
        // The smaller of two limits, so that the text also shrinks in a strip that is narrow for
        // its height: 1000 by 50 allows 13.5 by height but 9.2 by width, and 9.2 is used.
        g.setFont(editorFont(FontRole::text, std::min(0.27f * height, 0.0092f * static_cast<float>(getWidth()))));
        const auto label = [&](const char* text, float y, float share) {
            g.drawText(text, meters - getHeight(), juce::roundToInt(y * height), labels,
                       juce::roundToInt(share * height), juce::Justification::centredRight);
        };
        // Layout 0 stacks both labels, each over half the height; layout 1 shows only "In" and
        // layout 2 only "Out", over the full height.
        if (meterLayout != 2) label("In", 0.0f, meterLayout == 0 ? 0.5f : 1.0f);
        if (meterLayout != 1) label("Out", meterLayout == 0 ? 0.5f : 0.0f, meterLayout == 0 ? 0.5f : 1.0f);
    }
    // Drawn after the buttons so that none of them covers a line. Rounding x keeps each line one
    // sharp pixel wide while `start` slides.
    g.setColour(panelColour::hairline);
    for (const float x : { start, learn.getX() - 1.0f, learn.getRight() - 1.0f })
        g.fillRect(Place(std::round(x), 0.0f, 1.0f, height));
}

void KELO_GUI_PRESET::paintOverChildren(juce::Graphics& g) {
    // The cast turns a negative index into a very large one, so a single comparison rejects
    // indices off either end.
    if (slotFlash.value > 0.0f && static_cast<std::size_t>(morphSlotFlashIndex) < snapshots) {
        const auto place = snapshotPlace(static_cast<std::size_t>(morphSlotFlashIndex));
        g.setColour(juce::Colours::white.withAlpha(slotFlash.value));
        g.fillRoundedRectangle(place, 0.2f * place.getHeight());
    }
    // Comes after the flash and, like it, after the children, so the fade darkens everything in
    // the strip.
    if (blackFade > 0.0f) g.fillAll(juce::Colours::black.withAlpha(blackFade));
}

void KELO_GUI_PRESET::paintLogo(juce::Graphics& g) const {
    // Built on the first call and shared by all strips from then on; this works because size and
    // position are left to the transform.
    static const juce::Path mark = markPath();
    static const juce::Path web =
        iconPath("M8 32 C8 0 56 0 56 32 C56 64 8 64 8 32 Z M8 32 L56 32 M32 8 C16 20 16 44 32 56 C48 44 48 20 32 8 Z");
    const float width = static_cast<float>(getWidth()), height = static_cast<float>(getHeight());
    const auto lit = [this](Area area, float alpha) {
        // Goes from the given alpha at rest to 0.89 at full hover: for the logo, 0.61 becomes 0.75
        // halfway.
        return juce::Colours::white.withAlpha(alpha +
                                              (0.89f - alpha) * hoverLevels[static_cast<std::size_t>(area)].value);
    };
    const float size = 0.64f * height, left = 0.0075f * width, top = 0.18f * height, scale = 0.0072f * size;
    // The hint acts on top of the hover: at 1 the mark is fully white, whatever the pointer does.
    g.setColour(lit(Area::logo, 0.61f).interpolatedWith(juce::Colours::white, logoHint.value));
    g.strokePath(mark, juce::PathStrokeType(0.07f * size),
                 juce::AffineTransform::scale(scale).translated(left, top + 0.3f * size));
    g.setFont(editorFont(FontRole::caption, 0.56f * size).withExtraKerningFactor(0.04f));
    g.drawText("TOVEX", Place(left + 1.55f * size, top, 2.2f * size, size), juce::Justification::centredLeft, false);
    drawIcon(g, web, { 0.0865f * width, 0.29f * height, 0.42f * height, 0.42f * height }, lit(Area::web, 0.37f));
}

void KELO_GUI_PRESET::paintStar(juce::Graphics& g) const {
    static const juce::Path star = makeStar();
    // Scaled first and moved second, so the star's centre, at its origin, lands exactly on the
    // given point; the other way round the offset would be scaled as well. At a height of 55 the
    // tips lie 10 pixels from the centre.
    const auto place = juce::AffineTransform::scale(static_cast<float>(getHeight()) / 55.0f)
                           .translated(0.186f * static_cast<float>(getWidth()), 0.5f * static_cast<float>(getHeight()));
    const float hover = hoverLevels[static_cast<std::size_t>(Area::star)].value;
    const bool isFavourite = desk.currentPreset().isFavourite;
    g.setColour(isFavourite ? panelColour::hint : juce::Colour(0xff15161a));
    g.fillPath(star, place);
    // A favourite is a filled star whose outline appears only with the hover; the others keep a
    // grey outline at all times.
    if (isFavourite && hover <= 0.0f) return;
    const auto outline =
        isFavourite ? panelColour::hint.withAlpha(hover) : juce::Colour(0xff808080).interpolatedWith(lightGrey, hover);
    g.setColour(outline);
    g.strokePath(star, juce::PathStrokeType(0.03f * static_cast<float>(getHeight())), place);
}

void KELO_GUI_PRESET::paintUndo(juce::Graphics& g) const {
    static const juce::Path undo = iconPath("M22 10 L8 24 L22 38 M8 24 L40 24 C60 24 60 52 40 52 L24 52");
    static const juce::Path redo = iconPath("M42 10 L56 24 L42 38 M56 24 L24 24 C4 24 4 52 24 52 L40 52");
    const auto draw = [&](Area area, const juce::Path& icon, bool isAvailable) {
        const auto place = placeOf(area);
        const auto i = static_cast<std::size_t>(area);
        // Hovering goes halfway to white and pressing all the way. The larger of the two counts,
        // so they do not add up. An unavailable button ignores both.
        const auto colour = isAvailable
                                ? juce::Colour(0xffb0b0b0)
                                      .interpolatedWith(juce::Colours::white,
                                                        std::max(0.5f * hoverLevels[i].value, pressLevels[i].value))
                                : juce::Colour(0xff3c3f42);
        drawIcon(g, icon, Place(0.46f * place.getHeight(), 0.46f * place.getHeight()).withCentre(place.getCentre()),
                 colour);
        g.setColour(panelColour::hairline);
        g.fillRect(place.withWidth(1.0f));
        g.fillRect(place.withX(place.getRight()).withWidth(1.0f));
    };
    draw(Area::undo, undo, undoAvailable);
    draw(Area::redo, redo, redoAvailable);
}

void KELO_GUI_PRESET::paintLock(juce::Graphics& g) const {
    const auto area = placeOf(Area::lock);
    const float height = area.getHeight(), hover = hoverLevels[static_cast<std::size_t>(Area::lock)].value;
    const bool isUsers = lockButton.mode == 4;
    // lockLevel blends from the resting grey to the colour of the mode, so the padlock can fade
    // between states while `mode` itself changes at once.
    drawPadlock(
        g, area, 0.27f * height,
        resting.interpolatedWith(isUsers ? juce::Colours::orange : locked, lockLevel.value).brighter(0.5f * hover));
    // Mode 0 shows the bare padlock, mode 4 the word USER at the bottom, and other modes their
    // number at the top left.
    if (lockButton.mode == 0) return;
    g.setColour(juce::Colours::white.withAlpha(isUsers ? 1.0f : 0.79f));
    g.setFont(editorFont(FontRole::text, (isUsers ? 0.25f : 0.35f) * height));
    if (isUsers)
        g.drawText("USER", area.reduced(0.0777f * height), juce::Justification::bottomLeft, false);
    else
        g.drawText(juce::String(lockButton.mode), area.reduced(0.15f * height), juce::Justification::topLeft, false);
}

/// A five-pin socket.
void KELO_GUI_PRESET::paintLearn(juce::Graphics& g) const {
    const auto area = placeOf(Area::learn);
    const float size = 0.584f * area.getHeight(), hover = hoverLevels[static_cast<std::size_t>(Area::learn)].value;
    g.setColour(juce::Colours::black.interpolatedWith(juce::Colour(0xff000063), learnLevel.value));
    // The last column of pixels is left out, as paint draws a hairline there.
    g.fillRect(area.withTrimmedRight(1.0f));
    if (assignFlash.value > 0.0f) {
        g.setColour(juce::Colours::white.withAlpha(assignFlash.value));
        g.fillRect(area.withTrimmedRight(1.0f));
    }
    // Once a control is mapped, the ring has one fixed colour, whatever the hover or learn level.
    // Otherwise hovering takes it at most a quarter of the way to light blue, and learning all the
    // way.
    const auto ring = midiMapCount > 0 ? lightGrey.interpolatedWith(lightBlue, 0.25f)
                                       : resting.interpolatedWith(lightBlue, std::max(0.25f * hover, learnLevel.value));
    const auto centre = area.getCentre();
    const auto disc = [&](juce::Point<float> middle, float radius) {
        g.fillEllipse(Place(2.0f * radius, 2.0f * radius).withCentre(middle));
    };
    g.setColour(ring);
    g.drawEllipse(Place(size, size).withCentre(centre), 0.1f * size);
    // The pins stand at 0, 45, 90, 135 and 180 degrees. As y grows downwards, they fill the lower
    // half from right to left: pin 1 lies 0.23 of the size to the right of the centre and as far
    // below it.
    for (int pin = 0; pin < 5; ++pin) {
        const float angle = static_cast<float>(pin) * pi / 4.0f;
        // Only the pin in midiActivityPin lights up. Its colour fades with the flash, but its
        // larger radius stays until the flash has reached zero.
        const bool isLit = pin == midiActivityPin && activityFlash.value > 0.0f;
        g.setColour(isLit ? ring.interpolatedWith(juce::Colours::white, activityFlash.value) : ring);
        disc(centre + juce::Point(std::cos(angle), std::sin(angle)) * 0.325f * size, (isLit ? 0.088f : 0.07f) * size);
    }
    g.setColour(ring);
    // The notch at the top, opposite the middle pin. It starts within the stroke of the ring, so
    // no gap shows between them.
    g.fillRect(Place(centre.x - 0.11f * size, centre.y - 0.464f * size, 0.22f * size, 0.127f * size));
    if (keepMidiLearn) drawPadlock(g, area, 0.39f * area.getHeight(), lightBlue);
}

void KELO_GUI_PRESET::paintMorphRow(juce::Graphics& g) const {
    const float row = morphRow.value;
    const auto hover = [this](Area area) { return hoverLevels[static_cast<std::size_t>(area)].value; };
    const auto button = [&](Area area, juce::Colour colour, const char* text, FontRole role, float size) {
        const auto place = placeOf(area);
        // Also the colour of the text. A fifth of the button's own colour shows at rest and all of
        // it at full hover, while the alpha follows the row as it appears.
        const auto outline =
            juce::Colour(0xff808080).interpolatedWith(colour, 0.2f + 0.8f * hover(area)).withAlpha(row);
        g.setColour(panelColour::ground);
        g.fillRoundedRectangle(place, 0.15f * place.getHeight());
        g.setColour(outline);
        g.drawRoundedRectangle(place, 0.15f * place.getHeight(), 1.5f);
        g.setFont(editorFont(role, size * place.getHeight()));
        g.drawFittedText(text, place.toNearestInt(), juce::Justification::centred, 2, 0.7f);
    };
    button(Area::createMorph, juce::Colour(0xff90ee90), "DONE\n(Create Morph)", FontRole::text, 0.32f);
    button(Area::addMorph, juce::Colours::orange, "+", FontRole::textBold, 0.777f);

    bool isNext = true;
    for (std::size_t i = 0; i < snapshots; ++i) {
        const auto place = snapshotPlace(i);
        g.setColour(panelColour::ground);
        g.fillRect(place);
        g.setColour(juce::Colour(0xff555555).withAlpha(0.7f * row));
        g.drawRoundedRectangle(place, 0.2f * place.getHeight(), 1.0f);
        // A loaded slot ends the test before the exchange, so it does not use up the turn. With
        // slots 0 and 1 loaded, slot 2 takes it and gets the dot, and slot 3 finds isNext false.
        if (thumbnailLoaded[i] || !std::exchange(isNext, false)) continue;
        // The next shape will be added here.
        const float pulse = std::clamp((std::sin(pi * addPulse) + 1.249f) * 0.5f, 0.0f, 1.0f) * hover(Area::addMorph);
        // The sine makes the pulse run from about 0.12 to 1.12, cut off at 1, so it lingers at
        // full strength and does not go out between beats. The hover factor then hides the dot
        // unless the add button is hovered.
        g.setColour(juce::Colours::orange.withAlpha(pulse));
        g.fillEllipse(Place(0.3f * place.getHeight(), 0.3f * place.getHeight()).withCentre(place.getCentre()));
    }
}

}  // namespace tovex

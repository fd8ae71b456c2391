/*
 * Previews a shape or a set, and turns clicks into commands for the parent or into a call of
 * onRating. setSet gives the tile its own copy of a set. While the pointer is over it, mouseEnter
 * has built a generator from that copy, move runs it back and forth, and mouseExit drops it and
 * shows the first shape again. A click on a star changes nothing here until the owner answers with
 * setRating.
 */
#include "gui/shape_editor/library/library_tile.h"

#include "gui/window/editor_command.h"
#include "gui/window/look.h"

#include <cmath>
#include <utility>

namespace tovex {
namespace {

constexpr int starCount = 5;

}  // namespace

LibraryTile::LibraryTile() : KELO_SHAPE_PREVIEW_CONTAINER(2.0f) {}

void LibraryTile::setSet(const ShapeSet& set) {
    ownSet = std::make_unique<ShapeSet>(set);
    // The preview holds the shapes of the former set. A tile already under the pointer starts
    // melting again when the pointer next enters.
    melting = nullptr;
    Update_Shape_from_engine(set.shapes.empty() ? KELO_SHAPE_Store() : set.shapes.front());
}

void LibraryTile::setSelected(bool on) {
    setOn(isSelected, on);
}
void LibraryTile::setTrashHint(bool isOn) {
    setOn(hasTrashHint, isOn);
}
void LibraryTile::setRating(int stars) {
    if (ownSet == nullptr) return;
    ownSet->rating = juce::jlimit(0, starCount, stars);
    repaint();
}

/// There and back again, a second each way.
bool LibraryTile::move(float seconds) {
    if (melting == nullptr) return false;
    // The phase runs from 0 to 2 and wraps: 1.9 and a step of 0.3 give 0.2. The second half is
    // mirrored, so phase 1.4 is position 0.6.
    meltPhase = std::fmod(meltPhase + seconds, 2.0f);
    melting->set_morph_position(meltPhase <= 1.0f ? meltPhase : 2.0f - meltPhase);
    Update_Shape_from_engine(*melting->get_Current_Morph_Mix());
    return true;
}

// --- The mouse

void LibraryTile::mouseEnter(const juce::MouseEvent&) {
    isHovered = true;
    // A set without shapes never melts, so mouseExit may rely on a first shape whenever there was
    // a preview.
    if (ownSet != nullptr && !ownSet->shapes.empty()) {
        melting = std::make_unique<SG>();
        melting->SG_LFO_SHAPE = ownSet->shapes;
        melting->Update_Morph();
        meltPhase = 0.0f;
        wake();
    }
    repaint();
}
void LibraryTile::mouseExit(const juce::MouseEvent&) {
    isHovered = false;
    if (std::exchange(melting, nullptr) != nullptr) Update_Shape_from_engine(ownSet->shapes.front());
    repaint();
}

void LibraryTile::press(int command) {
    flash();
    // An id that was left at -1 flashes the tile but sends nothing.
    if (command >= 0) tellParent(*this, command);
}
void LibraryTile::mouseDown(const juce::MouseEvent& click) {
    const int star = starAt(click.getPosition());
    if (star == 0) return press(pressId);
    const bool isSecond = click.getNumberOfClicks() > 1;  // it would undo what the first one has set
    // A click on the star that equals the rating takes it back to 0: with three stars, the third
    // one clears them.
    if (!isSecond && onRating != nullptr) onRating(star == ownSet->rating ? 0 : star);
}
void LibraryTile::mouseDoubleClick(const juce::MouseEvent& click) {
    // By now both presses have sent pressId, so the parent gets this command in addition to them.
    if (starAt(click.getPosition()) == 0) press(doubleClickId);
}
void LibraryTile::mouseUp(const juce::MouseEvent&) {
    tellParent(*this, EditorCommand::tileReleased);
}

juce::Rectangle<float> LibraryTile::starPlace(int star) const {
    // Five centres at sixths of the width. A tile of 120 by 80 has them 20 apart with squares of
    // 19.6, so the places don't overlap and starAt finds at most one.
    const float step = std::round(static_cast<float>(getWidth()) / 6.0f);
    const float size = 0.7f * std::round(0.35f * static_cast<float>(getHeight()));
    return juce::Rectangle<float>(size, size).withCentre({ static_cast<float>(star) * step, 0.88f * step });
}

int LibraryTile::starAt(juce::Point<int> where) const {
    // Without a set there are no stars, and the whole tile takes presses.
    if (ownSet == nullptr) return 0;
    for (int star = 1; star <= starCount; ++star)
        if (starPlace(star).contains(where.toFloat())) return star;
    return 0;
}

// --- Looks

LibraryTile::Colours LibraryTile::colours() const {
    Colours c = KELO_SHAPE_PREVIEW_CONTAINER::colours();
    const juce::Colour chosen = juce::Colours::lightgreen;
    if (isSelected) {
        c.ground = c.ground.interpolatedWith(chosen, 0.3f);
        c.frame = juce::Colours::white.interpolatedWith(chosen, 0.3f);
    }
    // The pointer overrides the frame of a selected tile, whose tinted ground still shows the
    // selection.
    if (isHovered) c.frame = juce::Colours::white;
    return c;
}

LibraryTile::Badge LibraryTile::badge() const {
    const auto width = static_cast<float>(getWidth()), height = static_cast<float>(getHeight());
    return { 0.197f * width, { 0.5f * width, 0.7f * height }, 1.0f, 0.55f, 1.0f };
}

void LibraryTile::paint(juce::Graphics& g) {
    if (melting != nullptr) wake();  // it may have been covered
    KELO_SHAPE_PREVIEW_CONTAINER::paint(g);
}

void LibraryTile::paintFrame(juce::Graphics& g, juce::Rectangle<float> area) const {
    const float line = std::max(1.0f, 0.01f * area.getWidth());  // thin, so that a full page doesn't look busy
    g.drawRoundedRectangle(area, 2.0f, isHovered || isSelected ? 2.0f * line : line);
    if (ownSet != nullptr) paintSet(g);
}

juce::String LibraryTile::speedLabel() const {
    return melting == nullptr ? juce::String() : "x" + juce::String(shown.speed, 1);
}

void LibraryTile::paintSet(juce::Graphics& g) const {
    const auto width = static_cast<float>(getWidth()), height = static_cast<float>(getHeight());
    const float size = std::round(0.35f * height);
    // A single shape needs no number.
    if (const auto count = ownSet->shapes.size(); count > 1) {
        const juce::Rectangle<float> badge(std::round(0.1f * height), std::round(0.55f * height), size, size);
        g.setColour(juce::Colours::black);
        g.fillEllipse(badge);
        g.setColour(juce::Colours::white);
        g.drawEllipse(badge, 0.061f * size);
        g.setFont(editorFont(FontRole::text, 0.7f * size));
        g.drawText(juce::String(count), badge, juce::Justification::centred, false);
    }
    for (int star = 1; star <= starCount; ++star) {
        const auto centre = starPlace(star).getCentre();
        juce::Path path;
        constexpr float innerRadius = 0.423f, outerRadius = 1.0f;
        // The count of stars also serves as the number of points of the star. Its outer radius of
        // 1 becomes a quarter of the badge's size.
        path.addStar({}, starCount, innerRadius, outerRadius);
        path.applyTransform(juce::AffineTransform::scale(0.25f * size).translated(centre));
        if (star <= ownSet->rating) {
            g.setColour(amber);
            g.fillPath(path);
        } else {
            g.setColour(lightGrey.withAlpha(juce::uint8{ 0x33 }));
            g.strokePath(path, juce::PathStrokeType(0.061f * size));
        }
    }
    // The owner may set the hint on a whole page, but the cross appears just on the tile under the
    // pointer.
    if (isHovered && hasTrashHint) {
        const auto cross =
            juce::Rectangle<float>(0.7f * height, 0.7f * height).withCentre({ 0.5f * width, 0.5f * height });
        g.setColour(juce::Colours::red.interpolatedWith(juce::Colours::white, 0.55f));
        g.drawLine({ cross.getTopLeft(), cross.getBottomRight() }, 0.08f * width);
        g.drawLine({ cross.getTopRight(), cross.getBottomLeft() }, 0.08f * width);
    }
}

}  // namespace tovex

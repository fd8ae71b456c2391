/*
 * Draws one shape of the generator in the strip, with a button to delete it and a field for its
 * speed. Both report to handleCommandMessage(), which keeps the result in `isClosed` or `newRate`
 * and then sends a command past the strip to the strip's parent. The result waits until
 * takeClosed() or takeRate() fetches and clears it.
 */
#include "gui/shape_editor/library/strip_tile.h"

#include "gui/window/editor_command.h"

#include <utility>

namespace tovex {

StripTile::StripTile() : KELO_SHAPE_PREVIEW_CONTAINER(0.0f) {  // round corners take longer to draw
    // Presses on the picture go through to the strip, which needs them to pick and drag; the
    // button and the field still get theirs.
    setInterceptsMouseClicks(false, true);
    addChildComponent(closeButton);
    addChildComponent(rate);
}

void StripTile::Update_Shape_from_engine(const KELO_SHAPE_Store& store) {
    rate.set_CURRENT_SHAPE_SPEED(store.speed, false);
    KELO_SHAPE_PREVIEW_CONTAINER::Update_Shape_from_engine(store);
}

void StripTile::setRateDisplay(bool on) {
    // The field isn't hidden while a speed is being typed; the call then has no effect and isn't
    // remembered.
    if (rate.isVisible() != on && (on || !rate.isTyping())) {
        rate.setVisible(on);
        repaint();
    }
}
void StripTile::setGridFlag(bool isOn) {
    setOn(isOnGrid, isOn);
}
bool StripTile::isTyping() const noexcept {
    return rate.isTyping();
}
bool StripTile::takeClosed() noexcept {
    return std::exchange(isClosed, false);
}
std::optional<float> StripTile::takeRate() noexcept {
    return std::exchange(newRate, {});
}

void StripTile::handleCommandMessage(int command) {
    juce::Component* const strip = getParentComponent();
    switch (command) {
        case EditorCommand::close:
            isClosed = true;
            if (strip != nullptr) tellParent(*strip, EditorCommand::deleteTile);
            break;
        case EditorCommand::tileRate:
            // speedLabel() reads `shown`, which has to agree with the field once that is hidden.
            shown.speed = rate.speed();
            newRate = rate.speed();
            if (strip != nullptr) tellParent(*strip, EditorCommand::tileRate);
            break;
        case EditorCommand::tileEntered:
        case EditorCommand::tileLeft:
            // The shape that the grid editor works on is deleted by that editor's own button.
            closeButton.setVisible(command == EditorCommand::tileEntered && !(isOnGrid && isActive()));
            repaint();
            break;
        default:
            break;
    }
}

void StripTile::resized() {
    if (getLocalBounds().isEmpty()) return;
    const auto width = static_cast<float>(getWidth()), height = static_cast<float>(getHeight());
    const int size = juce::roundToInt(0.16f * width);
    closeButton.setBounds(juce::roundToInt(0.73f * width), juce::roundToInt(0.12f * height), size, size);
    rate.setBounds(ratePlace().toNearestInt());
}

bool StripTile::isActive() const noexcept {
    return sg != nullptr && !sg->SG_LFO_SHAPE.empty() && index == sg->currentShape();
}

StripTile::Colours StripTile::colours() const {
    Colours c = KELO_SHAPE_PREVIEW_CONTAINER::colours();
    if (!isActive()) return c;
    c.ground = c.ground.interpolatedWith(juce::Colours::white, 0.07f);
    if (isOnGrid) c.frame = amber;
    return c;
}

/// The grid editor changes them in the generator's copy.
const GridMarks& StripTile::gridMarks() const {
    const bool isInGenerator =
        sg != nullptr && index >= 0 && index < static_cast<int>(sg->SG_LFO_SHAPE.size()) && shown.grid.isWorkedOn;
    // Refers to the generator's own list, so its changes show at the next paint without a new
    // Update_Shape_from_engine(). The checks on `index` matter when that list is shorter than the
    // strip.
    return isInGenerator ? sg->SG_LFO_SHAPE[static_cast<std::size_t>(index)].grid : shown.grid;
}

StripTile::Badge StripTile::badge() const {
    const float size = 0.154f * static_cast<float>(getWidth());
    return { size, { 1.27f * size, 1.09f * size }, isActive() ? 1.0f : 0.1f, 0.37f, 0.37f };
}

void StripTile::paintFrame(juce::Graphics& g, juce::Rectangle<float> area) const {
    // An active area 60 pixels high gets a line of 4.2; below about 21 pixels the minimum of 1.5
    // applies.
    const float line = isActive() ? std::max(1.5f, 0.07f * area.getHeight()) : 0.7f;
    g.drawRect(isActive() ? area.expanded(0.5f * line) : area, line);  // half of it outside, or it would hide peaks
    // The X also serves as the sign that the pointer is on the tile, so a tile that may not show
    // it gets no veil either.
    if (!closeButton.isVisible()) return;
    g.setColour(lightGrey.withAlpha(juce::uint8{ 0x57 }));
    g.drawRoundedRectangle(area, 2.0f, 1.27f);
    g.setColour(lightGrey.withAlpha(juce::uint8{ 0x14 }));
    g.fillRect(area);
}

juce::String StripTile::speedLabel() const {
    return rate.isVisible() ? juce::String() : "x " + speedText(shown.speed);
}

}  // namespace tovex

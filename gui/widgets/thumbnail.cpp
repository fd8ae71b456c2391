/*
 * Draws one curve on a dark rounded plate with a thin outline on top. A new store replaces the old
 * one and invalidates the picture; before the first arrives, only the background is filled.
 */
#include "gui/widgets/thumbnail.h"

namespace tovex {

void KELO_SG_SHAPE::Update_Shape_from_engine(std::unique_ptr<KELO_SHAPE_Store> store) {
    if (store == nullptr) return;
    shape = std::move(store);
    picture.invalidate();
    repaint();
}

void KELO_SG_SHAPE::paint(juce::Graphics& g) {
    if (getLocalBounds().isEmpty()) return;
    g.fillAll(juce::Colour(0xff323e44));
    if (shape == nullptr) return;
    const auto bounds = getLocalBounds().toFloat();
    // A component of 60 by 40 passes on 58 by 35. The floor of 1 keeps the size positive when it
    // is narrower than 3 or lower than 6.
    const auto area = onPixels(
        g, { 1.0f, 2.5f, std::max(bounds.getWidth() - 2.0f, 1.0f), std::max(bounds.getHeight() - 5.0f, 1.0f) });
    const juce::Colour line = juce::Colours::white.withAlpha(0.22f);
    constexpr float rounding = 1.21f;
    g.setColour(juce::Colour(0xff0d0d0d));
    g.fillRoundedRectangle(area, 2.0f);
    picture.paint(g, *shape, area, bounds,
                  { juce::Colours::orange.withAlpha(0.1f), juce::Colours::orange.withAlpha(0.6f), line });
    g.setColour(line);
    g.drawRoundedRectangle(area, rounding, rounding);
}

}  // namespace tovex

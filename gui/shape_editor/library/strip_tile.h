// A shape of the edited generator: it can be deleted, and has a speed.
#pragma once

#include "gui/shape_editor/library/shape_tile.h"
#include "gui/shape_editor/library/tile_rate.h"
#include "gui/widgets/close_button.h"

#include <optional>

namespace tovex {

class StripTile : public KELO_SHAPE_PREVIEW_CONTAINER {
public:
    StripTile();

    void setRateDisplay(bool on);
    void setGridFlag(bool isOn);     // the generator's current shape is made by the grid editor
    bool isTyping() const noexcept;  // its speed
    bool takeClosed() noexcept;      // its X was clicked since the last call: sends the strip's parent deleteTile
    std::optional<float> takeRate() noexcept;  // a new speed since the last call: sends the strip's parent tileRate

    void Update_Shape_from_engine(const KELO_SHAPE_Store& store) override;
    void resized() override;
    void handleCommandMessage(int command) override;

private:
    bool isActive() const noexcept override;
    Colours colours() const override;
    const GridMarks& gridMarks() const override;
    Badge badge() const override;
    void paintFrame(juce::Graphics& g, juce::Rectangle<float> area) const override;
    juce::String speedLabel() const override;

    KELO_SG_EDITOR_CLOSE closeButton;
    KELO_SHAPE_PREVIEW_CONTAINER_RATE rate;
    bool isClosed = false, isOnGrid = false;
    std::optional<float> newRate;
};

}  // namespace tovex

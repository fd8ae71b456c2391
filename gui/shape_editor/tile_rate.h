// How often a shape runs in one cycle, between two arrows, on its tile.
#pragma once

#include "gui/selector.h"

namespace tovex {

/// Tells its parent EditorCommand::tileRate when the player has changed the speed.
class KELO_SHAPE_PREVIEW_CONTAINER_RATE : public juce::Component, private juce::Label::Listener {
public:
    KELO_SHAPE_PREVIEW_CONTAINER_RATE();

    void set_CURRENT_SHAPE_SPEED(float value, bool notify);  // 1..1000
    float speed() const noexcept { return value; }
    bool isTyping() const noexcept;

private:
    void labelTextChanged(juce::Label*) override;

    float value = 1.0f;
};

}  // namespace tovex

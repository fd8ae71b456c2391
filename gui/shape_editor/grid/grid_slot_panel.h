// The codes of a grid shape as three rows, one for each level: what has been chosen, the way back, another hive.
#pragma once

#include "engine/chain/command.h"
#include "engine/shapes/sg.h"
#include "gui/window/animation.h"
#include "gui/window/editor_context.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

class KELO_SG_EDITOR_WAVLOOM : public juce::Component, public POST_COMMAND {
public:
    explicit KELO_SG_EDITOR_WAVLOOM(EditorContext& context);

    /// After every change of the window's copy, which must exist until the next call. The panel is shown while the
    /// current shape is a grid shape.
    void WLM_Update_from_SG_Current(const SG* generator);

    void paint(juce::Graphics& g) override;
    void resized() override;
    void mouseMove(const juce::MouseEvent& event) override;
    void mouseEnter(const juce::MouseEvent& event) override { mouseMove(event); }
    void mouseExit(const juce::MouseEvent& event) override;
    void mouseDown(const juce::MouseEvent& press) override;

private:
    enum Zone { backButton, hiveButton, wholeRow, disc, zoneCount };
    struct Row {
        juce::Rectangle<float> area, back, hive;
        std::array<bool, zoneCount> isHovered{};
        std::array<Fade, zoneCount> hover{};
    };

    const KELO_SHAPE_Store* gridShape() const { return current_sg != nullptr ? current_sg->gridShape() : nullptr; }
    void frame(float seconds);
    void askForHive(int level);
    void drawRow(juce::Graphics& g, int level, const KELO_SHAPE_Store& shape);
    void drawButtons(juce::Graphics& g, int level, int shapeLevel);
    void drawHint(juce::Graphics& g, const KELO_SHAPE_Store& shape);
    /// 0 while the row's code is being chosen, 1 once it has been.
    float completion(int level, int shapeLevel) const;

    EditorContext& context;
    const SG* current_sg = nullptr;
    std::array<Row, 3> rows;
    int flash_kind = 0, last_change = 0;  // changes of level, as stored in the shape
    float flash_level = 0.0f;
    Fade shift{ .rise = 3.0f, .fall = 3.7f };
    FrameTicks ticks;
};

}  // namespace tovex

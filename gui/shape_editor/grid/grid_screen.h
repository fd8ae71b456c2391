// Finds curves in a honeycomb instead of drawing them: 1075 cells in each hive, on three levels. The cell under the
// mouse is played a moment later, and a click keeps it. The engine composes the curves and determines which level is
// reached; the screen shows what it reads in the window's copy of the generator.
#pragma once

#include "engine/shapes/grid_codes.h"
#include "engine/shapes/sg.h"
#include "gui/window/animation.h"
#include "gui/window/editor_context.h"
#include "gui/window/wheel_notches.h"

#include <optional>

namespace tovex {

class KELO_SG_EDITOR_WAVLOOM_SCREEN : public juce::Component, public POST_COMMAND {
public:
    explicit KELO_SG_EDITOR_WAVLOOM_SCREEN(EditorContext& context);
    /// Finishes like its button: what has been chosen stays.
    ~KELO_SG_EDITOR_WAVLOOM_SCREEN() override;

    /// After every change of the window's copy, which must exist until the next call. Show the screen while the copy
    /// has a `gridShape`.
    void update_SG_Current(const SG* generator);
    /// Where the lines from the cell lead, in pixels from the top: the curve's preview, then the slot panel's rows.
    void setAnchors(const std::array<float, 4>& fromTop) { anchor_y = fromTop; }
    /// Composes the current shape again from its codes, or from those that it had before the grid editor was opened.
    void WLM_Recall(bool fromRemembered);

    void setRecall(std::array<int, 3> codes, int level);  // the shape that RECALL brings back
    void flashRate(int choice);                           // the rate that was adapted to the shape
    void setFade(float level);                            // 0 clear .. 1 black

    void paint(juce::Graphics& g) override;
    void resized() override;
    void visibilityChanged() override { ticks.wake(); }
    void mouseMove(const juce::MouseEvent& event) override;
    void mouseEnter(const juce::MouseEvent& event) override;
    void mouseExit(const juce::MouseEvent& event) override;
    void mouseDown(const juce::MouseEvent& press) override;
    void mouseWheelMove(const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel) override;

private:
    using enum grid::Transition;
    enum Button { help, trace, recall, back, done, buttonCount };
    static constexpr int noButton = -1;

    // --- Input (grid_screen.cpp)
    const KELO_SHAPE_Store* gridShape() const { return sg_data != nullptr ? sg_data->gridShape() : nullptr; }
    int buttonAt(juce::Point<float> place) const;
    int cellAt(juce::Point<float> place) const;  // -1 = none
    void hover();                                // what lies under the mouse now
    void press(Button button, const juce::ModifierKeys& keys, const KELO_SHAPE_Store& shape);
    void pressCell(int cell, const juce::ModifierKeys& keys, const KELO_SHAPE_Store& shape);
    void askForPreview(int level, int code, bool isCell);
    void sendPreview();  // if enough time has passed since the last one
    void refuse();
    void record(const KELO_SHAPE_Store& shape, int code);
    bool isCancelling() const;  // so the button at the top shows CANCEL
    void storeSwitch(const char* fileName, bool on, const char* content);
    void frame(float seconds);
    bool stepFades(float seconds);

    // --- Drawing (grid_screen_drawing.cpp)
    struct Cell;   // on the screen
    struct Scene;  // everything that one frame shows
    void preparePictures(float displayScale);
    void drawPicture(juce::Graphics& g, const juce::Image& picture, const juce::AffineTransform& place, float alpha);
    Cell placeOf(int cell) const;
    void drawResting(juce::Graphics& g, const Scene& scene);
    void drawTrace(juce::Graphics& g, const Scene& scene);
    void drawLines(juce::Graphics& g, const Scene& scene);
    void drawMarker(juce::Graphics& g, const Scene& scene);
    void drawRandomLevel(juce::Graphics& g, const Scene& scene);
    void drawZoom(juce::Graphics& g, const Scene& scene);
    void drawCellsNear(juce::Graphics& g, const juce::AffineTransform& place, juce::Colour colour);
    void drawSplash(juce::Graphics& g, const Scene& scene);
    void drawRefusal(juce::Graphics& g, const Scene& scene);
    void drawControls(juce::Graphics& g, const Scene& scene);
    void drawHelp(juce::Graphics& g, const Scene& scene, float alpha);
    void drawCaptions(juce::Graphics& g, const Scene& scene);
    void drawCard(juce::Graphics& g, const Scene& scene, float alpha);
    void drawDone(juce::Graphics& g, const Scene& scene);

    EditorContext& context;
    const SG* sg_data = nullptr;
    std::array<float, 4> anchor_y{ -1.0f, -1.0f, -1.0f, -1.0f };

    std::optional<SG_ID> working;  // the generator whose current shape is a grid shape
    int working_level = 0;
    std::array<int, 5> seen_state{};  // the last change that was shown, with codes and level

    // Layout
    std::array<juce::Rectangle<float>, buttonCount> buttons;
    juce::AffineTransform honeycomb_to_screen;

    // Under the mouse
    int hover_cell = 0, last_hover_cell = 0, clicked_cell = 0, clicked_level = 0;
    bool isClickHeard = false;  // the chosen curve sounds until the mouse leaves the cell
    int hovered_button = noButton;
    bool mouse_inside = false;
    juce::Point<float> mouse_place;
    std::array<std::array<float, grid::patternCount>, 3> cell_heat{};  // where the mouse has been, by level
    struct Preview {
        SG_ID generator;
        int level, code;
        bool isCell;
    };
    std::optional<Preview> preview;  // waits to be sent
    double previewedMs = 0.0;        // when the last one was sent
    WheelNotches notches{ 0.15f };

    // Switches, remembered as files
    bool help_active, trace_active, record_training;

    // What RECALL brings back
    bool recall_available = false;
    std::array<int, 4> recall_codes{};  // and the level

    // Fades and countdowns
    Fade hover_fade{ .rise = 2.6f, .fall = 2.6f }, click_glow{ .rise = 3.0f, .fall = 3.7f };
    Fade help_fade{ .rise = 4.6f, .fall = 3.6f }, trace_fade = help_fade, recall_fade = help_fade;
    std::array<Fade, buttonCount> button_fades;
    bool is_glowing = false;  // a click without keys has added or is about to add
    int transition_kind = none, transition_cell = 0;
    float transition_progress = 1.0f;
    bool last_was_back = false;
    float help_angle = 0.0f;  // of the help card: radians
    float phase_slow = 0.0f, phase_fast = 0.0f;
    float step_countdown = 0.0f, blink_level = 0.0f;  // while a shape flies to its tile, and the tile flashes
    float activation_countdown = 0.0f, refuse_flash = 0.0f;
    int rate_choice = 0;
    float rate_flash = 0.0f;
    float fade_to_black = 0.0f;

    // Pictures of the whole honeycomb in the colour of each level, at the display's resolution
    std::array<juce::Image, 3> level_pictures;
    juce::Image style_picture;
    float picture_scale = 0.0f;

    FrameTicks ticks;
};

}  // namespace tovex

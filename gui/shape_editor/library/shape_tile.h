// The picture of one curve: in the column of the edited generator's shapes, or in the shape browser.
#pragma once

#include "engine/shapes/sg.h"
#include "gui/shape_editor/library/strip.h"
#include "gui/shape_editor/library/tile_rate.h"
#include "gui/widgets/close_button.h"
#include "gui/widgets/curve_picture.h"

#include <optional>

namespace tovex {

/// A morph set of the library: its shapes in order, and the file of the first one.
struct ShapeSet {
    std::vector<KELO_SHAPE_Store> shapes;
    juce::File firstFile;
    int rating = 0;  // stars, 0..5
    std::int64_t createdMs = 0;
};

class KELO_SHAPE_PREVIEW_CONTAINER : public juce::Component, public StripSource {
public:
    enum class Place { strip, browser };
    explicit KELO_SHAPE_PREVIEW_CONTAINER(Place place);
    ~KELO_SHAPE_PREVIEW_CONTAINER() override;

    int index = 0;  // of its shape in the generator, or its place in the browser

    /// Whose colours and current shape it follows; must stand until the next call. Draws only what is new.
    void setGenerator(const SG* generator);
    void Update_Shape_from_engine(const KELO_SHAPE_Store& store);
    const KELO_SHAPE_Store& shape() const noexcept { return shown; }

    // --- Highlights
    void flash(float level = 0.8f);  // white; above 1 it blinks first
    void mark(float level = 1.0f);   // green
    void refuse();                   // red

    // --- In the strip
    void setRateDisplay(bool on);
    void setGridFlag(bool isOn);     // the generator's current shape is made by the grid editor
    bool isTyping() const noexcept;  // its speed
    bool takeClosed() noexcept;      // its X was clicked since the last call: tells the strip's parent deleteTile
    std::optional<float> takeRate() noexcept;  // a new speed since the last call: tells the strip's parent tileRate

    // --- In the browser. Tells its parent `pressId` and `doubleClickId`, and tileReleased.
    int pressId = -1;
    void setSet(const ShapeSet& set);  // melts through its shapes under the pointer, and has stars
    const ShapeSet* set() const noexcept { return ownSet.get(); }
    void setSelected(bool isSelected);
    void setTrashHint(bool isOn);
    void setRating(int stars);
    /// Asked for by a click on a star, 0..5. The owner stores it and calls setRating with what is stored then.
    std::function<void(int stars)> onRating;

    bool isSet() const override { return ownSet != nullptr; }

    void paint(juce::Graphics& g) override;
    void resized() override;
    void handleCommandMessage(int command) override;
    void mouseEnter(const juce::MouseEvent&) override;
    void mouseExit(const juce::MouseEvent&) override;
    void mouseDown(const juce::MouseEvent& press) override;
    void mouseUp(const juce::MouseEvent&) override;
    void mouseDoubleClick(const juce::MouseEvent& press) override;

private:
    struct Highlight {
        juce::Colour colour;
        float fall, opacity;  // a second; at level 1
        float level = 0.0f;
    };
    struct Colours {
        juce::Colour ground, curve, line, frame;
        bool operator==(const Colours&) const = default;
    };

    bool isActive() const noexcept;
    Colours colours() const;
    juce::Rectangle<float> inner() const;
    juce::Rectangle<float> ratePlace() const;
    juce::Rectangle<float> starPlace(int star) const;
    int starAt(juce::Point<int> place) const;  // 0 = none

    void melt(float seconds);
    void light(Highlight& highlight, float level);
    void frame(float seconds);
    void press(int command);
    void setOn(bool& flag, bool isOn);

    void paintGridCodes(juce::Graphics& g) const;
    void paintSet(juce::Graphics& g) const;
    void paintSpeed(juce::Graphics& g) const;

    const Place place;
    const SG* sg = nullptr;
    KELO_SHAPE_Store shown;
    CurvePicture picture;
    Colours painted;
    FrameTicks ticks;
    Highlight white{ juce::Colours::white, 1.48f, 1.0f }, green{ juce::Colours::lightgreen, 0.4f, 0.8f },
        red{ juce::Colours::mediumvioletred, 0.68f, 0.8f };

    // In the strip
    std::unique_ptr<KELO_SG_EDITOR_CLOSE> closeButton;
    std::unique_ptr<KELO_SHAPE_PREVIEW_CONTAINER_RATE> rate;
    bool isClosed = false, isOnGrid = false;
    std::optional<float> newRate;

    // In the browser
    std::unique_ptr<ShapeSet> ownSet;
    std::unique_ptr<SG> melting;  // while the pointer is over the set
    float meltPhase = 0.0f;       // 0 first shape .. 1 last one .. 2 first one
    bool isHovered = false, isSelected = false, hasTrashHint = false;
};

}  // namespace tovex

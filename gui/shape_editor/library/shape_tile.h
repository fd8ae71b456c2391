// The picture of one curve. `strip_tile.h` contains the tile for the column of the edited generator's shapes, and
// `library_tile.h` the one for the shape browser.
#pragma once

#include "engine/shapes/sg.h"
#include "gui/widgets/curve_picture.h"
#include "gui/window/animation.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

class KELO_SHAPE_PREVIEW_CONTAINER : public juce::Component {
public:
    ~KELO_SHAPE_PREVIEW_CONTAINER() override;

    int index = 0;  // of its shape in the generator, or its place in the browser

    /// The tile follows the generator's colours and current shape. The generator must exist until the next call.
    /// Redraws only what has changed.
    void setGenerator(const SG* generator);
    virtual void Update_Shape_from_engine(const KELO_SHAPE_Store& store);
    const KELO_SHAPE_Store& shape() const noexcept { return shown; }

    // --- Highlights
    void flash(float level = 0.8f);  // white; above 1 it blinks first
    void mark(float level = 1.0f);   // green
    void refuse();                   // red

    void paint(juce::Graphics& g) override;

protected:
    struct Colours {
        juce::Colour ground, curve, line, frame;
        bool operator==(const Colours&) const = default;
    };
    /// The small sign of a curve that was found in the grid editor.
    struct Badge {
        float size;
        juce::Point<float> middle;
        float strength, fill, outline;  // opacities
    };

    explicit KELO_SHAPE_PREVIEW_CONTAINER(float cornerRadius);

    virtual bool isActive() const noexcept = 0;
    virtual Colours colours() const;
    virtual const GridMarks& gridMarks() const { return shown.grid; }
    virtual Badge badge() const = 0;
    virtual void paintFrame(juce::Graphics& g, juce::Rectangle<float> area) const = 0;  // in the colour that is set
    virtual juce::String speedLabel() const = 0;                                        // empty = none
    virtual bool move(float /*seconds*/) { return false; }                              // false once it rests

    juce::Rectangle<float> ratePlace() const;
    void wake() { ticks.wake(); }
    void setOn(bool& flag, bool isOn);

    static const juce::Colour amber, lightGrey;
    const SG* sg = nullptr;
    KELO_SHAPE_Store shown;

private:
    struct Highlight {
        juce::Colour colour;
        float fall, opacity;  // per second; at level 1
        float level = 0.0f;
    };

    juce::Rectangle<float> inner() const;
    void light(Highlight& highlight, float level);
    void frame(float seconds);
    void paintGridCodes(juce::Graphics& g) const;
    void paintSpeed(juce::Graphics& g) const;

    const float corner;
    CurvePicture picture;
    Colours painted;
    FrameTicks ticks;
    Highlight white{ juce::Colours::white, 1.48f, 1.0f }, green{ juce::Colours::lightgreen, 0.4f, 0.8f },
        red{ juce::Colours::mediumvioletred, 0.68f, 0.8f };
};

}  // namespace tovex

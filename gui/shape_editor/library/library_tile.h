// A curve, or a set of them, that the shape browser offers.
#pragma once

#include "gui/shape_editor/library/shape_tile.h"
#include "gui/shape_editor/library/strip.h"

#include <functional>

namespace tovex {

/// A morph set of the library: its shapes in order, and the file of the first one.
struct ShapeSet {
    std::vector<KELO_SHAPE_Store> shapes;
    juce::File firstFile;
    int rating = 0;  // stars, 0..5
    std::int64_t createdMs = 0;
};

/// Sends its parent `pressId`, `doubleClickId` and tileReleased.
class LibraryTile : public KELO_SHAPE_PREVIEW_CONTAINER, public StripSource {
public:
    LibraryTile();

    int pressId = -1;
    void setSet(const ShapeSet& set);  // a set melts through its shapes under the pointer, and has stars
    const ShapeSet* set() const noexcept { return ownSet.get(); }
    void setSelected(bool isSelected);
    void setTrashHint(bool isOn);
    void setRating(int stars);
    /// Called after a click on a star, 0..5. The owner stores the rating, then calls setRating with what is stored.
    std::function<void(int stars)> onRating;

    bool isSet() const override { return ownSet != nullptr; }

    void paint(juce::Graphics& g) override;
    void mouseEnter(const juce::MouseEvent&) override;
    void mouseExit(const juce::MouseEvent&) override;
    void mouseDown(const juce::MouseEvent& press) override;
    void mouseUp(const juce::MouseEvent&) override;
    void mouseDoubleClick(const juce::MouseEvent& press) override;

private:
    bool isActive() const noexcept override { return isHovered; }
    Colours colours() const override;
    Badge badge() const override;
    void paintFrame(juce::Graphics& g, juce::Rectangle<float> area) const override;
    juce::String speedLabel() const override;
    bool move(float seconds) override;

    juce::Rectangle<float> starPlace(int star) const;
    int starAt(juce::Point<int> place) const;  // 0 = none
    void press(int command);
    void paintSet(juce::Graphics& g) const;

    std::unique_ptr<ShapeSet> ownSet;
    std::unique_ptr<SG> melting;  // while the pointer is over the set
    float meltPhase = 0.0f;       // 0 first shape .. 1 last one .. 2 first one
    bool isHovered = false, isSelected = false, hasTrashHint = false;
};

}  // namespace tovex

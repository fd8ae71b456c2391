// The picture of one curve: in the column of the edited generator's shapes, or in the shape browser.
#pragma once

#include "engine/shapes/sg.h"
#include "gui/editor_context.h"
#include "gui/shape_editor/close_button.h"
#include "gui/shape_editor/curve_picture.h"
#include "gui/shape_editor/strip.h"
#include "gui/shape_editor/tile_rate.h"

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
    KELO_SHAPE_PREVIEW_CONTAINER(EditorContext& context, Place place);
    ~KELO_SHAPE_PREVIEW_CONTAINER() override;

    int index = 0;  // of its shape in the generator, or its place in the browser

    /// Whose colours and current shape it follows; must stand until the next call.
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
    EditorContext& context;
    const Place place;
    const SG* sg = nullptr;
    KELO_SHAPE_Store shown;
    std::unique_ptr<ShapeSet> ownSet;
};

}  // namespace tovex

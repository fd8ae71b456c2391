// The shapes of the edited generator as a strip of tiles, for the tool panel and the shape browser.
#pragma once

#include "gui/shape_editor/library/strip.h"
#include "gui/shape_editor/library/strip_tile.h"

namespace tovex {

/// The column at the right edge, and the X above it. Their place is the same beside the curve and in the browser, so
/// that nothing moves when one replaces the other.
struct StripPlace {
    StripPlace(int panelWidth, int panelHeight);
    juce::Rectangle<int> strip, close;
};

/// When the generator's copy is replaced, the tiles stay and take the new shapes, so that typing a speed, a press or a
/// drag can continue. The owner adds `strip` to itself, and receives the commands of the strip and the tiles.
class ShapeStrip {
public:
    ~ShapeStrip();

    KELO_ARRAY strip;

    /// A new copy, which must exist until the next one. While a speed is typed or an item is dragged, only the shapes
    /// are updated. The number of tiles follows later, in `catchUp`, which the owner calls once a frame.
    void setGenerator(const SG* generator);
    void catchUp();
    void shapeChanged(int index);
    void repaintAll();  // another one is the current shape

    int count() const noexcept { return static_cast<int>(tiles.size()); }
    StripTile* tile(int index) noexcept;  // null outside the list

    // --- Answers to the commands, for the owner to post
    int takeClosed();                                // the last tile whose X was clicked, or -1
    std::vector<std::pair<int, float>> takeRates();  // tile and speed
    /// Where each shape was before; empty when the drop has changed nothing.
    std::vector<int> newOrder();
    /// Sends the new order to the engine, if there is one.
    void postOrder(POST_COMMAND& panel);

    // --- From the engine
    void flashTile(int index, bool strong);
    void setTile(int index, std::unique_ptr<KELO_SHAPE_Store> shape);

    void setRateDisplay(bool on);
    void setGridFlag(bool isOn);  // locks the strip, too

private:
    void add(int index);
    bool isTyping() const noexcept;

    const SG* sg = nullptr;
    SG_ID generator;
    std::vector<std::unique_ptr<StripTile>> tiles;  // in the engine's order
    bool hasRateDisplay = false, isOnGrid = false;
};

}  // namespace tovex

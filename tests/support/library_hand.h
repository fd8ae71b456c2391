// A simulated user of the shape browser: it finds what is shown, clicks and drags.
#pragma once

#include "gui/shape_editor/library/shape_browser.h"

#include <algorithm>
#include <vector>

namespace tovex::test {

// Acts on the browser by calling the mouse and drop handlers of its components directly, with
// events made here. Tiles, strip and items are looked up among the children at each call, so the
// hand keeps no pointers to them. Items are addressed by their place in the strip, which placeOf
// works out from its size and count. The browser is only referenced and has to outlive the hand.
struct LibraryHand {
    using Tile = LibraryTile;
    KELO_SG_EDITOR_LOAD& browser;

    /// In reading order.
    std::vector<Tile*> tiles(bool areSets) const {
        std::vector<Tile*> found;
        for (juce::Component* const child : browser.getChildren())
            if (auto* const tile = dynamic_cast<Tile*>(child);
                tile != nullptr && tile->isVisible() && tile->isSet() == areSets)
                found.push_back(tile);
        // Row before column: a tile at x 80, y 0 comes before one at x 0, y 40.
        std::ranges::sort(found, {}, [](const Tile* tile) { return std::pair(tile->getY(), tile->getX()); });
        return found;
    }
    KELO_ARRAY& strip() const {
        for (juce::Component* const child : browser.getChildren())
            if (auto* const found = dynamic_cast<KELO_ARRAY*>(child)) return *found;
        throw std::logic_error("no strip");
    }
    /// The middle of an item, or a free place below the last one.
    juce::Point<int> placeOf(int item) const {
        // At least 1, as an empty strip would otherwise divide by zero.
        const int count = std::max(1, strip().count());
        // Odd multiples of half an item's height: with 4 items in a size of 400, item 1 is at 3 *
        // 400 / 8 = 150, and item 4, one past the last, at 450.
        return { strip().getWidth() / 3, (2 * item + 1) * strip().get_Current_Size() / (2 * count) };
    }
    StripTile& item(int index) const {
        // Found by position, so the order of the children doesn't matter.
        for (juce::Component* const child : strip().getChildren())
            if (auto* const tile = dynamic_cast<StripTile*>(child);
                tile != nullptr && tile->getBounds().contains(placeOf(index)))
                return *tile;
        throw std::logic_error("no such item");
    }

    void drop(Tile& tile, int onItem) const {
        const juce::DragAndDropTarget::SourceDetails drag("", &tile, placeOf(onItem));
        strip().itemDragEnter(drag);
        strip().itemDropped(drag);
    }
    void click(Tile& tile, int clicks = 1, juce::ModifierKeys keys = {}) const {
        const juce::MouseEvent press = at(tile, { 3, tile.getHeight() - 3 }, clicks, keys);  // below the stars
        tile.mouseDown(press);
        if (clicks == 2) tile.mouseDoubleClick(press);
        tile.mouseUp(press);
    }
    void move(int fromItem, int toItem) const {
        // Both places are fixed before the press, so the target refers to the layout at that time.
        const juce::Point<int> from = placeOf(fromItem), to = placeOf(toItem);
        strip().mouseDown(at(strip(), from));
        strip().mouseDrag(at(strip(), to));
        strip().mouseUp(at(strip(), to));
        strip().endSettling();
    }

private:
    static juce::MouseEvent at(juce::Component& component, juce::Point<int> place, int clicks = 1,
                               juce::ModifierKeys keys = {}) {
        // The place is relative to the component. It also serves as the place of the press, so a
        // handler that asks the event for its distance from there gets 0.
        return { juce::Desktop::getInstance().getMainMouseSource(),
                 place.toFloat(),
                 keys.withFlags(juce::ModifierKeys::leftButtonModifier),
                 0.0f,
                 0.0f,
                 0.0f,
                 0.0f,
                 0.0f,
                 &component,
                 &component,
                 {},
                 place.toFloat(),
                 {},
                 clicks,
                 false };
    }
};

}  // namespace tovex::test

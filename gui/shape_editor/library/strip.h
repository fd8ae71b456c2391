// A column of components that the player reorders by dragging.
#pragma once

#include "gui/window/animation.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <vector>

namespace tovex {

/// What can be dropped on a strip. Each drop sends the strip's parent one of these commands.
class StripSource {
public:
    virtual ~StripSource() = default;

    virtual bool isSet() const = 0;  // replaces all items at once, not one
    int dropId = -1;                 // on an item, or a set anywhere
    int doubleClickId = -1;          // a single item on the free place below the others
};

/// Sends its parent these commands, see EditorCommand: stripHover, tilePicked, tileMenu, tileDoubleClicked (all with
/// `clicked_index`) and stripReordered (with `final_order`). Sends the items tileEntered and tileLeft.
class KELO_ARRAY : public juce::Component, public juce::DragAndDropTarget {
public:
    KELO_ARRAY();
    ~KELO_ARRAY() override;

    /// The owner keeps the component, which must not take clicks itself; its children may.
    void COMP_ADD(juce::Component* component);
    void COMP_REMOVE(juce::Component* component);
    void COMP_CLEAR();
    void refresh_comp_sizes();
    int count() const noexcept { return static_cast<int>(items.size()); }
    int get_Current_Size() const noexcept;  // length of the column in pixels

    /// True during a press or a drag, and while items glide: the order on screen isn't the owner's then.
    bool isInGesture() const noexcept;
    /// Moves the items to their places at once, and announces a new order before it returns: by `onReorder` if that is
    /// set, since a command message would arrive too late for a press on an item that has moved.
    void endSettling();
    std::function<void()> onReorder;

    int clicked_index = -1;         // pressed last, or under a dragged tile
    std::vector<int> final_order;   // of the last drop: where each item was before
    void setLocked(bool isLocked);  // ignores presses; a gesture that is under way is cancelled

    void paint(juce::Graphics& g) override;
    void resized() override;
    void mouseMove(const juce::MouseEvent& event) override;
    void mouseEnter(const juce::MouseEvent& event) override;
    void mouseExit(const juce::MouseEvent& event) override;
    void mouseDown(const juce::MouseEvent& press) override;
    void mouseDrag(const juce::MouseEvent& drag) override;
    void mouseUp(const juce::MouseEvent&) override;
    void mouseDoubleClick(const juce::MouseEvent& press) override;

    bool isInterestedInDragSource(const SourceDetails&) override;
    void itemDragEnter(const SourceDetails& drag) override;
    void itemDragMove(const SourceDetails& drag) override;
    void itemDragExit(const SourceDetails&) override;
    void itemDropped(const SourceDetails& drag) override;

private:
    struct Item {
        juce::Component* component = nullptr;
        int from = 0, to = 0;   // top edges, in pixels
        float progress = 1.0f;  // of the way
    };
    class Shadow;
    class ChildWatch;

    int itemHeight() const noexcept;
    int slotOf(int index) const noexcept;  // where it would be if it were dropped now
    int topOf(int index) const noexcept;
    int itemAt(juce::Point<int> place) const noexcept;

    void hover(int index);  // -1 = none
    void lift(int index);
    void dragTo(int y);
    void drop();
    void cancel();
    void place();
    void frame(float seconds);
    void announce();
    void showDrop(const SourceDetails& drag);
    void setItemsHidden(bool areHidden);

    std::vector<Item> items;
    const std::unique_ptr<Shadow> shadow;
    const std::unique_ptr<ChildWatch> childWatch;
    FrameTicks ticks;
    Fade liftLevel{ 0.0f, 18.0f, 18.0f }, plusLevel{ 0.0f, 5.0f, 5.0f };
    juce::Component* hovered = nullptr;  // one of the items
    int pressedIndex = -1, liftedIndex = -1;
    int dropSlot = -1;  // while an item is dragged
    juce::Point<int> pressedAt;
    float heldSeconds = 0.0f;
    bool isLocked = false, hasNewOrder = false, showsPlus = false, hidesItems = false;
};

}  // namespace tovex

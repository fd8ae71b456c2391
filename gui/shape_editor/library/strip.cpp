/*
 * Keeps components in a column, lets the pointer reorder them, and takes tiles dropped from
 * elsewhere. A press sets `pressedIndex`; moving or holding it calls lift(), and from then on
 * `dropSlot` is where the item would land. slotOf() derives the other places from that, dragTo()
 * starts the glides, and frame() advances them and has place() set the bounds. drop() sorts
 * `items` at once but only raises `hasNewOrder`: the owner hears of the order when the glide has
 * ended, or earlier through endSettling().
 */
#include "gui/shape_editor/library/strip.h"

#include "gui/window/editor_command.h"
#include "gui/window/look.h"
#include "gui/window/on_screen.h"

#include <cmath>
#include <numeric>

namespace tovex {
namespace {

constexpr float holdSeconds = 0.35f, moveSeconds = 0.25f;
constexpr float liftedGrowth = 0.05f;   // on each side, of its size
constexpr float mostSidePixels = 3.0f;  // the strip clips what lies outside it, and a tile's frame is at its edge

}  // namespace

/// Below the lifted item, over the others.
class KELO_ARRAY::Shadow : public juce::Component {
public:
    Shadow() { setInterceptsMouseClicks(false, false); }
    void paint(juce::Graphics& g) override {
        g.setGradientFill(juce::ColourGradient::vertical(juce::Colour(0xf0000000), 0.0f, juce::Colour(0x00000000),
                                                         static_cast<float>(getHeight())));
        g.fillAll();
    }
};

/// The buttons and texts on an item take their own clicks, but the strip has to notice them too.
class KELO_ARRAY::ChildWatch : public juce::MouseListener {
public:
    explicit ChildWatch(KELO_ARRAY& owner) : strip(owner) {}

    void mouseEnter(const juce::MouseEvent& event) override { follow(event); }
    void mouseExit(const juce::MouseEvent& event) override { follow(event); }
    void mouseDown(const juce::MouseEvent& press) override {
        if (press.eventComponent != &strip) strip.endSettling();
    }

private:
    void follow(const juce::MouseEvent& event) {
        // A child's event has coordinates relative to the child, so they are converted before
        // itemAt() can use them.
        if (event.eventComponent != &strip) strip.hover(strip.itemAt(event.getEventRelativeTo(&strip).getPosition()));
    }
    KELO_ARRAY& strip;
};

KELO_ARRAY::KELO_ARRAY()
    : shadow(std::make_unique<Shadow>()),
      childWatch(std::make_unique<ChildWatch>(*this)),
      ticks([this](float seconds) { frame(seconds); }) {
    addChildComponent(*shadow);
    addMouseListener(childWatch.get(), true);
}
KELO_ARRAY::~KELO_ARRAY() {
    removeMouseListener(childWatch.get());
}

// --- The column

void KELO_ARRAY::COMP_ADD(juce::Component* component) {
    // cancel() throws away an order that hasn't been announced, so this comes first.
    endSettling();
    cancel();
    items.push_back({ component });
    addAndMakeVisible(component);
    refresh_comp_sizes();
}

void KELO_ARRAY::COMP_REMOVE(juce::Component* component) {
    cancel();
    // Otherwise hover() would later post tileLeft to a component that has been taken out.
    if (hovered == component) hovered = nullptr;
    std::erase_if(items, [component](const Item& item) { return item.component == component; });
    removeChildComponent(component);
    refresh_comp_sizes();
}

void KELO_ARRAY::COMP_CLEAR() {
    while (!items.empty()) COMP_REMOVE(items.back().component);
    setItemsHidden(false);
}

/// Ten fill the column; with more of them, each gets smaller.
int KELO_ARRAY::itemHeight() const noexcept {
    // At width 90, up to ten items get 1800 / 30 = 60 pixels each, and 20 items get 1800 / 60 =
    // 30. The division rounds down, so a full column can end some pixels short.
    return 20 * getWidth() / (3 * std::max(count(), 10));
}
int KELO_ARRAY::get_Current_Size() const noexcept {
    return count() * itemHeight();
}

int KELO_ARRAY::slotOf(int index) const noexcept {
    if (dropSlot < 0 || liftedIndex < 0) return index;
    if (index == liftedIndex) return dropSlot;
    // Takes the lifted item out of the count, then makes room for it at `dropSlot`. With item 1
    // held over slot 3 of five, items 2 and 3 go to slots 1 and 2, while 0 and 4 stay.
    const int without = index > liftedIndex ? index - 1 : index;
    return without >= dropSlot ? without + 1 : without;
}

int KELO_ARRAY::topOf(int index) const noexcept {
    const Item& item = items[static_cast<std::size_t>(index)];
    if (item.progress >= 1.0f) return item.to;
    // The item being dragged arrives almost at once.
    const float way = index == liftedIndex ? std::sqrt(std::sqrt(item.progress)) : item.progress;
    // A sixteenth into its glide the lifted item is already halfway, since the fourth root of
    // 0.0625 is 0.5.
    return static_cast<int>(static_cast<float>(item.from) * (1.0f - way) + static_cast<float>(item.to) * way);
}

int KELO_ARRAY::itemAt(juce::Point<int> place) const noexcept {
    for (int i = 0; i < count(); ++i)
        if (juce::Rectangle<int>(0, topOf(i), getWidth(), itemHeight()).contains(place)) return i;
    return -1;
}

void KELO_ARRAY::refresh_comp_sizes() {
    for (int i = 0; i < count(); ++i) {
        Item& item = items[static_cast<std::size_t>(i)];
        // slotOf() still counts a drag that is under way, so a resize in the middle of one keeps
        // the gap.
        item.from = item.to = slotOf(i) * itemHeight();
        item.progress = 1.0f;
    }
    place();
}

void KELO_ARRAY::resized() {
    if (getWidth() > 0 && getHeight() > 0) refresh_comp_sizes();
}

void KELO_ARRAY::place() {
    const int width = getWidth(), height = itemHeight();
    for (int i = 0; i < count(); ++i) {
        const float growth = i == liftedIndex ? liftedGrowth * liftLevel.value : 0.0f;
        const auto bounds =
            juce::Rectangle<int>(0, topOf(i), width, height)
                .expanded(juce::roundToInt(std::min(mostSidePixels, growth * static_cast<float>(width))),
                          juce::roundToInt(growth * static_cast<float>(height)));
        // Pushed back inside the strip, or the growth of the first item would be clipped. The max
        // keeps the limits in order when an item is taller than the strip.
        items[static_cast<std::size_t>(i)].component->setBounds(
            bounds.withY(juce::jlimit(0, std::max(0, getHeight() - bounds.getHeight()), bounds.getY())));
    }
    shadow->setVisible(liftedIndex >= 0 && liftLevel.value > 0.0f);
    if (!shadow->isVisible()) return;
    const float depth = slotOf(liftedIndex) == count() - 1 ? 0.05f : 0.1f;
    // Read after the loop, because the shadow hangs from the bounds that were set there.
    const int bottom = items[static_cast<std::size_t>(liftedIndex)].component->getBottom();
    shadow->setBounds(0, bottom, width, static_cast<int>(2.0f + liftLevel.value * depth * static_cast<float>(width)));
}

void KELO_ARRAY::setItemsHidden(bool areHidden) {
    if (std::exchange(hidesItems, areHidden) == areHidden) return;
    for (const Item& item : items) item.component->setVisible(!areHidden);
}

// --- The pointer

void KELO_ARRAY::hover(int index) {
    juce::Component* const entered = index >= 0 ? items[static_cast<std::size_t>(index)].component : nullptr;
    juce::Component* const left = std::exchange(hovered, entered);
    if (entered == left) return;
    if (left != nullptr) left->postCommandMessage(EditorCommand::tileLeft);
    if (entered != nullptr) entered->postCommandMessage(EditorCommand::tileEntered);
}

void KELO_ARRAY::mouseMove(const juce::MouseEvent& event) {
    hover(itemAt(event.getPosition()));
}
void KELO_ARRAY::mouseEnter(const juce::MouseEvent& event) {
    hover(itemAt(event.getPosition()));
    tellParent(*this, EditorCommand::stripHover);
}
void KELO_ARRAY::mouseExit(const juce::MouseEvent& event) {
    // It may have moved to a button on the item. Or a menu has covered the strip, and the mouse hasn't moved.
    hover(isMouseOver(true) ? itemAt(event.getPosition()) : -1);
}

void KELO_ARRAY::mouseDown(const juce::MouseEvent& press) {
    if (isLocked) return;
    // Settling moves items, so it comes before itemAt(): the press counts for what is under the
    // pointer afterwards.
    endSettling();
    const int index = itemAt(press.getPosition());
    // Without a press under way `pressedIndex` is -1, so a press on the free place ends here too.
    if (index == pressedIndex) return;
    clicked_index = index;
    // Leaves before `pressedIndex` is set, so a press for the menu can't lift the item.
    if (press.mods.isPopupMenu()) return tellParent(*this, EditorCommand::tileMenu);
    pressedIndex = index;
    pressedAt = press.getPosition();
    heldSeconds = 0.0f;
    ticks.wake();
    if (press.mods.isLeftButtonDown()) tellParent(*this, EditorCommand::tilePicked);
}

void KELO_ARRAY::mouseDrag(const juce::MouseEvent& drag) {
    if (isLocked || pressedIndex < 0 || drag.mods.isPopupMenu()) return;
    const int way = juce::roundToInt(drag.getPosition().toFloat().getDistanceFrom(pressedAt.toFloat()));
    // At an item height of 60 the pointer has to get more than 12 pixels away from the press. A
    // smaller wobble stays a click, unless frame() lifts the item for being held.
    if (dropSlot < 0 && way > itemHeight() / 5) lift(pressedIndex);
    dragTo(drag.y);
}

void KELO_ARRAY::mouseUp(const juce::MouseEvent& release) {
    if (isLocked) return;
    pressedIndex = -1;
    if (dropSlot < 0) return;
    drop();
    hover(itemAt(release.getPosition()));
}

void KELO_ARRAY::mouseDoubleClick(const juce::MouseEvent& press) {
    if (!isLocked && itemAt(press.getPosition()) >= 0) tellParent(*this, EditorCommand::tileDoubleClicked);
}

// --- Reordering

bool KELO_ARRAY::isInGesture() const noexcept {
    return pressedIndex >= 0 || dropSlot >= 0 || hasNewOrder;
}

void KELO_ARRAY::lift(int index) {
    // While both are equal, slotOf() gives each item its own index, so nothing moves until the
    // pointer reaches another slot.
    liftedIndex = dropSlot = index;
    liftLevel.value = 0.0f;
    juce::Component& component = *items[static_cast<std::size_t>(index)].component;
    component.toFront(false);
    shadow->toBehind(&component);
    ticks.wake();
}

void KELO_ARRAY::dragTo(int y) {
    if (dropSlot < 0) return;
    // At a height of 60, y = 130 gives slot 2; a pointer above or below the column gives the first
    // or last slot. A strip without width has items of height 0, hence the max.
    const int slot = juce::jlimit(0, count() - 1, y / std::max(1, itemHeight()));
    if (std::exchange(dropSlot, slot) == slot) return;
    for (int i = 0; i < count(); ++i) {
        Item& item = items[static_cast<std::size_t>(i)];
        const int to = slotOf(i) * itemHeight();
        if (to == item.to) continue;
        // topOf() depends on all three fields, so it is read before they change. An item that is
        // already gliding then turns around where it is and doesn't jump.
        item.from = topOf(i);
        item.to = to;
        item.progress = 0.0f;
    }
    ticks.wake();
}

void KELO_ARRAY::drop() {
    final_order.resize(items.size());
    std::vector<Item> sorted(items.size());
    for (int i = 0; i < count(); ++i) {
        const auto slot = static_cast<std::size_t>(slotOf(i));
        // Item 1 dropped in slot 3 of five gives 0, 2, 3, 1, 4.
        final_order[slot] = i;
        sorted[slot] = items[static_cast<std::size_t>(i)];
    }
    items = std::move(sorted);
    // The lifted item's index is now its slot. With `dropSlot` at -1, slotOf() returns plain
    // indices, which fit the sorted items.
    liftedIndex = std::exchange(dropSlot, -1);
    hasNewOrder = true;
    ticks.wake();
}

void KELO_ARRAY::endSettling() {
    if (!hasNewOrder) return;
    liftedIndex = -1;
    liftLevel.value = 0.0f;
    // The bounds are final before the owner is told, since it may change the column in response.
    refresh_comp_sizes();
    announce();
}

void KELO_ARRAY::announce() {
    // Cleared before the call, so an `onReorder` that leads back to endSettling() doesn't announce
    // the order twice.
    if (!std::exchange(hasNewOrder, false)) return;
    if (onReorder != nullptr)
        onReorder();
    else
        tellParent(*this, EditorCommand::stripReordered);
}

void KELO_ARRAY::cancel() {
    pressedIndex = liftedIndex = dropSlot = -1;
    liftLevel.value = 0.0f;
    hasNewOrder = false;
    refresh_comp_sizes();
}

void KELO_ARRAY::setLocked(bool on) {
    if (std::exchange(isLocked, on) == on || !on) return;
    // An order that was already dropped is still announced; a drag that is under way is given up.
    endSettling();
    cancel();
}

void KELO_ARRAY::frame(float seconds) {
    if (!isSeen(*this)) {  // paint() wakes it again
        endSettling();     // what covers it shows the same shapes
        return ticks.sleep();
    }
    if (plusLevel.step(showsPlus, seconds)) repaint();

    const bool isHolding = pressedIndex >= 0 && dropSlot < 0;
    if (isHolding) heldSeconds += seconds;
    if (isHolding && heldSeconds > holdSeconds) lift(pressedIndex);

    bool moves = false;
    for (Item& item : items)
        if (item.progress < 1.0f) {
            item.progress = std::min(1.0f, item.progress + seconds / moveSeconds);
            moves = true;
        }
    if (liftedIndex >= 0 && liftLevel.step(dropSlot >= 0, seconds)) moves = true;
    // The frame that brings the last item to rest still returns here, so the announcement below
    // waits until everything has been placed.
    if (moves) return place();

    if (dropSlot < 0 && liftedIndex >= 0) {
        liftedIndex = -1;
        announce();
    }
    const bool fades = plusLevel.value != (showsPlus ? 1.0f : 0.0f), waits = pressedIndex >= 0 && dropSlot < 0;
    // A drag at rest needs no ticks, as dragTo() wakes them. A press that hasn't lifted its item
    // does, to count the time.
    if (!fades && !waits) ticks.sleep();
}

// --- Tiles from elsewhere

bool KELO_ARRAY::isInterestedInDragSource(const SourceDetails&) {
    return true;
}

void KELO_ARRAY::showDrop(const SourceDetails& drag) {
    const auto* const source = dynamic_cast<const StripSource*>(drag.sourceComponent.get());
    if (source == nullptr) return;
    endSettling();
    setItemsHidden(source->isSet());
    const int index = source->isSet() ? -1 : itemAt(drag.localPosition);
    showsPlus = index < 0;
    ticks.wake();
    // Sent when the drag reaches another item, not on each move. The free place leaves
    // `clicked_index` alone, so coming back to the same item sends nothing.
    if (index >= 0 && std::exchange(clicked_index, index) != index) tellParent(*this, EditorCommand::tilePicked);
}

void KELO_ARRAY::itemDragEnter(const SourceDetails& drag) {
    clicked_index = -1;  // the first item counts as new, even if it was pressed last
    showDrop(drag);
}
void KELO_ARRAY::itemDragMove(const SourceDetails& drag) {
    showDrop(drag);
}
void KELO_ARRAY::itemDragExit(const SourceDetails&) {
    showsPlus = false;
    setItemsHidden(false);
    ticks.wake();
}

void KELO_ARRAY::itemDropped(const SourceDetails& drag) {
    itemDragExit(drag);
    const auto* const source = dynamic_cast<const StripSource*>(drag.sourceComponent.get());
    if (source == nullptr) return;
    const int index = source->isSet() ? -1 : itemAt(drag.localPosition);
    if (index >= 0) clicked_index = index;
    // A negative id means that the source has no command for this place, and nothing is sent.
    const int command = source->isSet() || index >= 0 ? source->dropId : source->doubleClickId;
    if (command >= 0) tellParent(*this, command);
}

void KELO_ARRAY::paint(juce::Graphics& g) {
    const bool isMoving = hasNewOrder || pressedIndex >= 0 || plusLevel.value != (showsPlus ? 1.0f : 0.0f);
    if (isMoving) ticks.wake();
    if (plusLevel.value <= 0.0f) return;
    const int width = getWidth();
    g.setColour(juce::Colours::grey.withAlpha(plusLevel.value));
    g.setFont(editorFont(FontRole::text, static_cast<float>(width)));
    g.drawText("+", 0, getHeight() - width, width, width, juce::Justification::centred);
}

}  // namespace tovex

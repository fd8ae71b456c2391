/*
 * Stacks components in one column, in the order they were added, each as wide as the strip and two
 * thirds as high. Adding, removing and resizing lay out the whole column again. The strip does not
 * own its components, so their owner has to remove them before deleting them.
 */
#include "gui/shape_editor/strip.h"

namespace tovex {

KELO_ARRAY::KELO_ARRAY() = default;
KELO_ARRAY::~KELO_ARRAY() = default;

void KELO_ARRAY::COMP_ADD(juce::Component* component) {
    items.push_back({ component });
    addAndMakeVisible(component);
    refresh_comp_sizes();
}
void KELO_ARRAY::COMP_REMOVE(juce::Component* component) {
    // Drops all entries with this pointer; for one that is not in the list nothing is erased.
    std::erase_if(items, [component](const Item& item) { return item.component == component; });
    removeChildComponent(component);
    refresh_comp_sizes();
}
// Ends because each COMP_REMOVE takes at least the last entry away.
void KELO_ARRAY::COMP_CLEAR() {
    while (!items.empty()) COMP_REMOVE(items.back().component);
}
void KELO_ARRAY::refresh_comp_sizes() {
    int y = 0;
    // exchange hands over the old y and moves it on by one height: a width of 100 gives heights of
    // 66 and tops at 0, 66 and 132.
    for (const Item& item : items)
        item.component->setBounds(0, std::exchange(y, y + getWidth() * 2 / 3), getWidth(), getWidth() * 2 / 3);
}
int KELO_ARRAY::get_Current_Size() const noexcept {
    return 0;
}
bool KELO_ARRAY::isInGesture() const noexcept {
    return false;
}
void KELO_ARRAY::endSettling() {}
void KELO_ARRAY::setLocked(bool) {}
void KELO_ARRAY::paint(juce::Graphics&) {}
void KELO_ARRAY::resized() {
    refresh_comp_sizes();
}
void KELO_ARRAY::mouseMove(const juce::MouseEvent&) {}
void KELO_ARRAY::mouseEnter(const juce::MouseEvent&) {}
void KELO_ARRAY::mouseExit(const juce::MouseEvent&) {}
void KELO_ARRAY::mouseDown(const juce::MouseEvent&) {}
void KELO_ARRAY::mouseDrag(const juce::MouseEvent&) {}
void KELO_ARRAY::mouseUp(const juce::MouseEvent&) {}
void KELO_ARRAY::mouseDoubleClick(const juce::MouseEvent&) {}
bool KELO_ARRAY::isInterestedInDragSource(const SourceDetails&) {
    return true;
}
void KELO_ARRAY::itemDragEnter(const SourceDetails&) {}
void KELO_ARRAY::itemDragMove(const SourceDetails&) {}
void KELO_ARRAY::itemDragExit(const SourceDetails&) {}
void KELO_ARRAY::itemDropped(const SourceDetails&) {}

}  // namespace tovex

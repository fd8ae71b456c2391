/*
 * Draws a panel of keys from one table and passes clicks on as commands to the parent component.
 * Painting and hit testing both go through placeOf, so a key is hit where it is drawn. Which tool
 * looks pressed is decided here by the last click on a tool key, while the work behind a command
 * is left to the parent.
 */
#include "gui/shape_editor/editor_keys.h"

#include "gui/editor_command.h"
#include "gui/look.h"

#include <utility>

namespace tovex {
namespace {

// The row counts from below the title; columns is how many keys share that row, and their width
// follows from it. The six tool keys must stay first in the table, because mouseDown compares
// indices with toolCount.
struct Key {
    const char* caption;
    int command, row, column, columns;
};

using C = EditorCommand;

// clang-format off
constexpr Key keys[] = {
    { "Points",    C::pointEditor,    0, 0, 2 }, { "Blocks",    C::blockEditor,    0, 1, 2 },
    { "Line",      C::linePencil,     1, 0, 4 }, { "Step",      C::stepPencil,     1, 1, 4 },
    { "Attack",    C::attackPencil,   1, 2, 4 }, { "Decay",     C::decayPencil,    1, 3, 4 },
    { "Undo",      C::undo,           2, 0, 2 }, { "Redo",      C::redo,           2, 1, 2 },
    { "Smooth",    C::smooth,         3, 0, 4 }, { "Double",    C::doubled,        3, 1, 4 },
    { "Mirror",    C::mirror,         3, 2, 4 }, { "Full",      C::normalize,      3, 3, 4 },
    { "Flip X",    C::flipHorizontal, 4, 0, 4 }, { "Flip Y",    C::flipVertical,   4, 1, 4 },
    { "Left",      C::rollLeft,       4, 2, 4 }, { "Right",     C::rollRight,      4, 3, 4 },
    { "Copy",      C::copy,           5, 0, 4 }, { "Paste",     C::paste,          5, 1, 4 },
    { "Chop",      C::chop,           5, 2, 4 }, { "Simple",    C::simplify,       5, 3, 4 },
    { "Shuffle",   C::randomOrder,    6, 0, 4 }, { "Curve",     C::randomCurve,    6, 1, 4 },
    { "Steps",     C::randomSequence, 6, 2, 4 }, { "Random",    C::randomize,      6, 3, 4 },
    { "Load",      C::openBrowser,    7, 0, 3 }, { "Save",      C::saveMorph,      7, 1, 3 },
    { "Close",     C::close,          7, 2, 3 },
};
// clang-format on
constexpr int keyCount = static_cast<int>(std::size(keys)), toolCount = 6;
constexpr float rows = 9.0f;  // the first one holds the title

}  // namespace

void EditorKeys::setTitle(const juce::String& newTitle) {
    if (std::exchange(title, newTitle) != newTitle) repaint();
}

// A width of 212 leaves 200 between margins of 6, so in a row of four each key gets 50; the one in
// column 2 starts at 106, or at 108 once the gap is taken off.
juce::Rectangle<float> EditorKeys::placeOf(int key) const {
    const Key& k = keys[key];
    const float width = static_cast<float>(getWidth() - 12) / static_cast<float>(k.columns);
    const float height = static_cast<float>(getHeight()) / rows;
    return juce::Rectangle<float>(6.0f + width * static_cast<float>(k.column), height * static_cast<float>(k.row + 1),
                                  width, height)
        .reduced(2.0f);
}

int EditorKeys::keyAt(juce::Point<float> place) const {
    for (int i = 0; i < keyCount; ++i)
        if (placeOf(i).contains(place)) return i;
    return none;
}

void EditorKeys::hover(int key) {
    // Mouse moves come in quick succession; only a change of key needs a new painting.
    if (std::exchange(hovered, key) != key) repaint();
}

void EditorKeys::mouseDown(const juce::MouseEvent& event) {
    const int key = keyAt(event.position);
    if (key == none) return;
    if (key < toolCount) tool = key;
    repaint();
    // The message is posted, so the parent handles it after this method has returned, even if the
    // command makes it remove these keys.
    if (auto* const parent = getParentComponent()) parent->postCommandMessage(keys[key].command);
}

void EditorKeys::paint(juce::Graphics& g) {
    const float row = static_cast<float>(getHeight()) / rows;
    g.setColour(panelColour::text);
    g.setFont(editorFont(FontRole::large, row * 0.6f));
    g.drawText(title, getLocalBounds().withHeight(juce::roundToInt(row)), juce::Justification::centred);
    // The smaller limit wins, so that captions suit narrow keys too: a row of 30 and a width of
    // 212 give 11.66 rather than 13.5.
    g.setFont(editorFont(FontRole::caption, std::min(row * 0.45f, static_cast<float>(getWidth()) * 0.055f)));
    for (int i = 0; i < keyCount; ++i) {
        const auto place = placeOf(i);
        const bool isPressed = i == tool;
        g.setColour(isPressed ? panelColour::pressed : panelColour::button.brighter(i == hovered ? 0.25f : 0.0f));
        g.fillRect(place);
        g.setColour(panelColour::buttonFrame);
        g.drawRect(place, 1.0f);
        g.setColour(isPressed ? panelColour::onPressed : panelColour::text);
        g.drawText(keys[i].caption, place, juce::Justification::centred);
    }
}

}  // namespace tovex

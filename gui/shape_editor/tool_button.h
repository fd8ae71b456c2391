// The buttons of the tool panel. One table says all there is to know of each: what it asks for, how it behaves and
// looks, where it stands, and what its help says.
#pragma once

#include "gui/widgets/icons.h"
#include "gui/window/editor_command.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <array>

namespace tovex {

struct ToolButton {
    enum Kind {
        tool,      // stays pressed until another tool is chosen
        toggle,    // asks for `left` when it goes on, and for the command behind it when it goes off
        cycle,     // three states, with the commands from `left` on
        steps,     // shows a number, and is pressed as long as the mouse
        function,  // pressed as long as the mouse
    };
    enum Sketch { none, decay, attack, simplify, optimize, die1, die2, die3, die4 };

    struct Commands {
        int left, right = 0, shift = 0, alt = 0;  // 0 = as left; Shift wins over Alt
    };
    struct Look {
        const char* icon = nullptr;
        const char* caption = nullptr;
        Sketch sketch = none;  // in place of an icon
    };
    struct Cell {
        int row;
        float start, width;  // in parts of the row
    };

    Kind kind;
    Commands commands;
    Look look;
    Cell cell;
    const char *name, *hint = "";

    int nextState(int state) const noexcept;
    int commandFor(int state, juce::ModifierKeys keys) const noexcept;
    bool isRound() const noexcept { return kind == function && look.caption == nullptr; }
};

enum ToolId {
    pointTool,
    lineTool,
    stepTool,
    decayTool,
    attackTool,
    blockTool,
    snapButton,
    gridXButton,
    gridLinkButton,
    gridYButton,
    morphModeButton,
    firstFunction,
    lastFunction = 28,
    toolButtonCount = 31,
    toolCount = snapButton
};

extern const std::array<ToolButton, toolButtonCount> toolButtons;  // the place of each is its id

/// Tells its parent what its row says, and buttonHover when the mouse comes or goes.
class KELO_SG_EDITOR_BUTTON : public juce::Component {
public:
    explicit KELO_SG_EDITOR_BUTTON(int id);

    const int button_id;
    const ToolButton& row;
    int state() const noexcept { return button_state; }  // 0 released, 1 pressed or on, 2 the third one
    int value() const noexcept { return button_value; }
    bool isHovered() const noexcept { return hovered; }

    void setState(int newState) { change(button_state, newState); }
    void setValue(int newValue) { change(button_value, newValue); }  // the number that it shows
    void setPressedColour(juce::Colour colour) { change(pressedColour, colour); }
    void setAlternateLook(bool isOn) { change(alternate_look, isOn); }  // a die throws steps of the chosen pencil

    void paint(juce::Graphics& g) override;
    void mouseEnter(const juce::MouseEvent&) override;
    void mouseExit(const juce::MouseEvent&) override;
    void mouseDown(const juce::MouseEvent& press) override;
    void mouseUp(const juce::MouseEvent&) override;

private:
    template <typename Value>
    void change(Value& value, Value newValue) {
        if (std::exchange(value, newValue) != newValue) repaint();
    }
    juce::String captionText() const;
    void paintDie(juce::Graphics& g, juce::Rectangle<float> body, int pips) const;
    void paintSketch(juce::Graphics& g, juce::Rectangle<float> body) const;

    int button_state = 0, button_value = 16;
    bool hovered = false, alternate_look = false;
    juce::Colour pressedColour;
};

}  // namespace tovex

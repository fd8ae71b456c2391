// The buttons of the tool panel. One table defines everything about them: command, who carries it out, behaviour, look,
// place and help.
#pragma once

#include "gui/shape_editor/drawing/curve_functions.h"
#include "gui/widgets/icons.h"
#include "gui/window/editor_command.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <optional>
#include <span>

namespace tovex {

struct ToolButton {
    enum Kind {
        tool,      // stays pressed until another tool is chosen
        toggle,    // sends `left` when it is switched on, and the command after that when it is switched off
        cycle,     // three states, with the commands from `left` on
        steps,     // shows a number; pressed only while the mouse button is
        function,  // pressed only while the mouse button is
    };
    enum Sketch { none, decay, attack, simplify, optimize, die1, die2, die3, die4 };

    enum Actor {
        panel,        // the tool panel, with what belongs to the generator
        editor,       // the shape editor, with the current shape, whose tile flashes
        editorOnAll,  // the same with all shapes
    };
    struct Command {
        constexpr Command(int newId = 0, Actor newActor = panel) noexcept : id(newId), actor(newActor) {}
        constexpr Command(int newId, ShapeFunction newFunction) noexcept
            : id(newId), actor(editor), function(newFunction) {}

        int id;  // an EditorCommand
        Actor actor;
        std::optional<ShapeFunction> function;  // what the editor applies to the curve, if that is all
    };
    struct Commands {
        Command left, right = {}, shift = {}, alt = {};  // without a command: as left; Shift wins over Alt
    };
    struct Look {
        const char* icon = nullptr;
        const char* caption = nullptr;
        Sketch sketch = none;  // instead of an icon
    };
    struct Cell {
        int row;
        float start, width;  // in parts of the row
    };
    struct Caption {
        const char *withShift = "", *withPencil = "";  // instead of the name
        bool isShown = true;
    };

    Kind kind;
    Commands commands;
    Look look;
    Cell cell;
    const char *name, *hint = "";
    Caption caption = {};  // of a function, over the curve

    CurveCaption curveCaption() const;
    int nextState(int state) const noexcept;
    int commandFor(int state, juce::ModifierKeys keys) const noexcept;
    bool isRound() const noexcept { return kind == function && look.caption == nullptr; }
};

/// The buttons that code asks for by name: their places in the table. New ones follow at its end.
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
    firstDie,
    toolCount = snapButton
};

std::span<const ToolButton> toolButtons() noexcept;

/// The command with this id, as in the row of its button; without an id if no button has it.
ToolButton::Command findToolCommand(int id) noexcept;

/// Sends its parent the command of its row, and buttonHover when the mouse enters or leaves.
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

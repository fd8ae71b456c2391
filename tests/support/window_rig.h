// What a panel needs around it, and simulated mouse events.
#pragma once

#include "gui/widgets/help_lines.h"
#include "gui/window/editor_command.h"
#include "gui/window/editor_context.h"
#include "tests/support/message_loop.h"
#include "tests/support/prepared_prompts.h"

namespace tovex::test {

/// The parent of a widget: it records the messages that it receives.
struct Listener : juce::Component, HelpLineOwner {
    // JUCE components start out invisible, so the parent shows itself at once.
    Listener() { setVisible(true); }
    void handleCommandMessage(int command) override { heard.push_back(command); }
    void showHelpLine(HelpLine line) override { helpLine = line; }
    // Posted commands arrive only when the message loop runs, so it is pumped first. The list is
    // then emptied, and the next call returns only newer commands.
    std::vector<int> take() {
        pumpMessages();
        return std::exchange(heard, {});
    }
    std::vector<int> heard;
    HelpLine helpLine = HelpLine::none;
};

struct WindowRig {
    // Must stay the first member: it is constructed before the others and destroyed after them, so
    // JUCE runs for their whole life.
    const juce::ScopedJuceInitialiser_GUI juceIsRunning;
    PreparedPrompts prompts;
    FileWorker files;
    HostParamList controls;
    // Built from the three members above, so it must stay below them.
    EditorContext context{ prompts, files, controls };
};

// A place other than `pressedAt` makes the event a drag: (5, 0) pressed at (0, 0) is one, and
// equal points are a plain click.
inline juce::MouseEvent mouseAt(juce::Component& component, juce::Point<float> place, juce::Point<float> pressedAt,
                                juce::ModifierKeys keys = juce::ModifierKeys::leftButtonModifier) {
    return { juce::Desktop::getInstance().getMainMouseSource(),
             place,
             keys,
             0.0f,
             0.0f,
             0.0f,
             0.0f,
             0.0f,
             &component,
             &component,
             {},
             pressedAt,
             {},
             1,
             place != pressedAt };
}
inline juce::MouseEvent mouseAt(juce::Component& component, juce::Point<float> place = {}) {
    return mouseAt(component, place, place);
}

}  // namespace tovex::test

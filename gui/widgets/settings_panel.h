// The preferences that the user can switch, and the button that shows them.
#pragma once

#include "gui/widgets/selector.h"
#include "gui/window/animation.h"
#include "gui/window/editor_context.h"

namespace tovex {

// Holds a reference to the window's EditorContext, so the context has to outlive the panel.
class KELO_SETTINGS : public juce::Component, public POST_COMMAND {
public:
    explicit KELO_SETTINGS(EditorContext& context);

    void open();  // starts the panel's opening animation

    void paint(juce::Graphics& g) override;
    void resized() override;
    void handleCommandMessage(int command) override;

    // One slot per preference, as many as EditorContext::preferences has. A slot is null until it
    // is filled.
    std::array<std::unique_ptr<ToggleSelector>, Preference::count> options;

private:
    void send(int index, bool on, const juce::String& folder = {});
    void frame(float seconds);

    EditorContext& context;
    float openLevel = 1.0f;
    // Declared last, so it goes first: its destructor takes it off the shared clock while the
    // other members still exist.
    FrameTicks ticks;
};

class KELO_PREFERENCE_SHOW : public juce::Component {
public:
    KELO_PREFERENCE_SHOW();

    // A plain field: assigning it redraws nothing by itself.
    bool open = false;

    void paint(juce::Graphics& g) override;
    void mouseEnter(const juce::MouseEvent&) override;
    void mouseExit(const juce::MouseEvent&) override;
    void mouseDown(const juce::MouseEvent&) override;

private:
    bool hovered = false;
    float gearPhase = 0.0f;  // teeth
    FrameTicks ticks;
};

}  // namespace tovex

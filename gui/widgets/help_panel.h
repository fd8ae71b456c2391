// One help text at a time, and the button that switches help on.
#pragma once

#include "gui/window/animation.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

class KELO_HELP : public juce::Component {
public:
    KELO_HELP();

    /// -1 hides the text. The same number shows its text only once, and again after a pause.
    void set_Current_Help(const juce::String& newText, int index);

    bool enabled = false;    // the user has switched help on
    bool plainMode = false;  // always shows texts, unchanged; a click hides them or shows them again

    const juce::String& shownText() const noexcept { return text; }

    void paint(juce::Graphics& g) override;
    void mouseDown(const juce::MouseEvent&) override;

private:
    void frame(float seconds);

    juce::String text, previousText;
    int currentIndex = -1, requestedIndex = -1;
    bool hasText = false, isWanted = true;
    Fade badge{ .rise = 0.65f };                 // the "?" that is shown when the panel opens
    Fade change{ .value = 1.0f, .rise = 4.9f };  // from the previous text to the new one
    Fade visibility{ .rise = 2.0f, .fall = 2.0f };
    FrameTicks ticks;
};

class KELO_HELP_SHOW : public juce::Component {
public:
    KELO_HELP_SHOW() { setOpaque(true); }

    bool on = false;

    void paint(juce::Graphics& g) override;
    void mouseEnter(const juce::MouseEvent&) override;
    void mouseExit(const juce::MouseEvent&) override;
    void mouseDown(const juce::MouseEvent&) override;

private:
    bool hovered = false;
};

}  // namespace tovex

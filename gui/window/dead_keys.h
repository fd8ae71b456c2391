// Accents in typed names: "´" and "e" make "é". Windows and macOS put them together, but on Linux JUCE hands out both.
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

/// Add it to a text field as a listener.
class DeadKeys : public juce::KeyListener {
public:
    using IsDead = bool (*)(int number);               // whether the keyboard has this one of X11's dead keys
    explicit DeadKeys(IsDead isOnKeyboard = nullptr);  // null: asks the system

    bool keyPressed(const juce::KeyPress& key, juce::Component* field) override;

private:
    const IsDead isDead;
    int lastAccent = -1;  // typed just now; its sign stands before the cursor
};

}  // namespace tovex

// Questions of a window, drawn inside it: a box of its own on the desktop can hide behind the host, and would outlive
// the window. Menus and file choosers need more room and do stand on the desktop, but never longer than the window.
#pragma once

#include "gui/window/user_prompts.h"

#include <deque>
#include <memory>

namespace tovex {

/// Lies over everything else in the window, invisible while nothing is asked.
class WindowPrompts : public juce::Component, public UserPrompts {
public:
    WindowPrompts();
    ~WindowPrompts() override;

    void inform(juce::Component& asker, juce::String title, juce::String text) override;
    void confirm(juce::Component& asker, juce::String title, juce::String text,
                 std::function<void(bool)> answer) override;
    void askText(juce::Component& asker, juce::String title, juce::String text, juce::String initial,
                 std::function<void(juce::String)> answer) override;
    void chooseFiles(juce::Component& asker, const FileQuestion& what,
                     std::function<void(juce::Array<juce::File>)> answer) override;
    void showMenu(juce::Component& target, const CustomPopupMenu& menu, std::function<void(int)> answer) override;

    void paint(juce::Graphics& g) override;
    void resized() override;
    void handleCommandMessage(int isOk) override;  // from the box on show

private:
    struct Question;
    class Box;

    void ask(std::unique_ptr<Question> question);
    void showNext();

    std::deque<std::unique_ptr<Question>> waiting;  // the first one is on show
    std::unique_ptr<Box> box;
    SafePointer<juce::Component> keyboardOwner;  // before the first box
    std::unique_ptr<juce::FileChooser> chooser;
    std::function<void(juce::Array<juce::File>)> chooserAnswer;
    int openMenus = 0;
};

}  // namespace tovex

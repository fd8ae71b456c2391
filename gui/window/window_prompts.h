// The questions of a window, drawn inside it: a separate box on the desktop could hide behind the host, and would
// outlive the window. Menus and file choosers need more room and do open on the desktop, but close with the window.
#pragma once

#include "gui/window/user_prompts.h"

#include <deque>
#include <memory>

namespace tovex {

/// Covers everything else in the window while there is a question or an open menu.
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
    /// On Windows this handles messages until the chooser's thread has ended: timers and the host may call anything.
    void closeFileChooser();
    void showMenu(juce::Component& target, const CustomPopupMenu& menu, std::function<void(int)> answer) override;
    bool takeKey(const juce::KeyPress& key) override;

    /// What answers to keys in the open question; null if there is none, and for notices that leave them to the host.
    juce::Component* keyTaker() const;

    void paint(juce::Graphics& g) override;
    void resized() override;
    void mouseDown(const juce::MouseEvent&) override;  // anywhere in the plug-in's windows
    void handleCommandMessage(int isOk) override;      // from the visible box

private:
    struct Question;
    class Box;

    void ask(std::unique_ptr<Question> question);
    void showNext();
    void coverWindow();

    std::deque<std::unique_ptr<Question>> waiting;  // the first one is visible
    std::unique_ptr<Box> box;
    SafePointer<juce::Component> keyboardOwner;  // before the first box
    std::unique_ptr<juce::FileChooser> chooser;
    std::function<void(juce::Array<juce::File>)> chooserAnswer;
    juce::String chooserTitle;
    int openMenus = 0;
    bool isReplying = false;
};

}  // namespace tovex

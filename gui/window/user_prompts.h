// Questions to the user. None of them blocks. When the component that asked has been deleted, its answer is dropped.
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

namespace tovex {

class CustomPopupMenu;

struct FileQuestion {
    juce::String title;
    juce::File folder;  // where to begin; the home folder if this one doesn't exist
    juce::String pattern = "*";
    bool isFolderWanted = false;
    bool areSeveralAllowed = false;
};

class UserPrompts {
public:
    virtual ~UserPrompts() = default;

    virtual void inform(juce::Component& asker, juce::String title, juce::String text) = 0;
    virtual void confirm(juce::Component& asker, juce::String title, juce::String text,
                         std::function<void(bool isOk)> answer) = 0;
    /// No answer after Cancel.
    virtual void askText(juce::Component& asker, juce::String title, juce::String text, juce::String initial,
                         std::function<void(juce::String)> answer) = 0;
    /// Empty after Cancel.
    virtual void chooseFiles(juce::Component& asker, const FileQuestion& what,
                             std::function<void(juce::Array<juce::File>)> answer) = 0;
    /// Beside `target`. 0 = nothing chosen.
    virtual void showMenu(juce::Component& target, const CustomPopupMenu& menu, std::function<void(int id)> answer) = 0;

    /// To be asked first about each key that arrives elsewhere in the window: the window system may return the keyboard
    /// to what lies beneath an open question. False if no question has a use for it.
    virtual bool takeKey(const juce::KeyPress&) { return false; }
};

}  // namespace tovex

// Answers the window's questions as prepared by a test, with a message between question and answer as in real life.
#pragma once

#include "gui/window/popup_menu.h"
#include "gui/window/user_prompts.h"

namespace tovex::test {

class PreparedPrompts : public UserPrompts {
public:
    bool isOk = true;  // for confirm; askText answers with `text` if it holds
    juce::String text;
    juce::Array<juce::File> files;
    int menuId = 0;

    juce::StringArray asked;      // the title and text of each box, the title of each chooser
    juce::StringArray menuItems;  // of the last menu

    void inform(juce::Component&, juce::String title, juce::String message) override {
        asked.add(title + ": " + message);
    }
    void confirm(juce::Component& asker, juce::String title, juce::String message,
                 std::function<void(bool)> answer) override {
        asked.add(title + ": " + message);
        reply(asker, std::move(answer), isOk);
    }
    void askText(juce::Component& asker, juce::String title, juce::String message, juce::String,
                 std::function<void(juce::String)> answer) override {
        asked.add(title + ": " + message);
        if (isOk) reply(asker, std::move(answer), text);
    }
    void chooseFiles(juce::Component& asker, const FileQuestion& what,
                     std::function<void(juce::Array<juce::File>)> answer) override {
        asked.add(what.title);
        reply(asker, std::move(answer), files);
    }
    void showMenu(juce::Component& target, const CustomPopupMenu& menu, std::function<void(int)> answer) override {
        menuItems.clear();
        for (juce::PopupMenu::MenuItemIterator item(menu, true); item.next();)
            if (!item.getItem().isSeparator) menuItems.add(item.getItem().text);
        reply(target, std::move(answer), menuId);
    }

private:
    template <typename Answer, typename Value>
    static void reply(juce::Component& asker, Answer answer, Value value) {
        juce::MessageManager::callAsync(
            [asker = juce::Component::SafePointer<juce::Component>(&asker), answer = std::move(answer), value] {
                if (asker != nullptr) answer(value);
            });
    }
};

}  // namespace tovex::test

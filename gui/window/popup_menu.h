// The menus of the window, with the look of everything that JUCE draws itself. Show them with UserPrompts::showMenu.
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

/// One for the whole process, since a menu stays open after the object that described it is deleted.
class PopupMenuLookAndFeel : public juce::LookAndFeel_V4 {
public:
    static PopupMenuLookAndFeel& shared();  // [message]

    static constexpr int rowHeight = 26;

    juce::Font getPopupMenuFont() override;
    juce::Typeface::Ptr getTypefaceForFont(const juce::Font& font) override;
    void getIdealPopupMenuItemSize(const juce::String& text, bool isSeparator, int standardHeight, int& width,
                                   int& height) override;
    void drawPopupMenuBackground(juce::Graphics& g, int width, int height) override;
    void drawPopupMenuItem(juce::Graphics& g, const juce::Rectangle<int>& area, bool isSeparator, bool isActive,
                           bool isHighlighted, bool isTicked, bool hasSubMenu, const juce::String& text,
                           const juce::String& shortcutKeyText, const juce::Drawable* icon,
                           const juce::Colour* textColour) override;

private:
    PopupMenuLookAndFeel();
};

class CustomPopupMenu : public juce::PopupMenu {
public:
    CustomPopupMenu();

    /// A submenu with a picture before its name.
    void addPicturedMenu(const juce::String& name, juce::PopupMenu submenu, std::unique_ptr<juce::Drawable> picture,
                         bool isTicked);

    /// For a menu of something that `target` draws and that isn't a component itself.
    void openAtPointer(const juce::Component& target) {
        area = juce::Rectangle<int>(1, 1) + target.getMouseXYRelative();
    }

    /// What the menu opens beside, in the coordinates of its target component; empty = the whole component.
    juce::Rectangle<int> area;
    int narrowest = 0;  // pixels
};

}  // namespace tovex

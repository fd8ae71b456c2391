// The look that all menus share. Show them with UserPrompts::showMenu.
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

class CustomPopupMenu : public juce::PopupMenu {
public:
    CustomPopupMenu();
};

}  // namespace tovex

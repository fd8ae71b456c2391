/*
 * Gives menus, and what else JUCE draws with this look, the window's colours and fonts. All
 * CustomPopupMenu objects use one look, which shared() makes when there is none and JUCE deletes
 * at shutdown. JUCE asks getIdealPopupMenuItemSize how large a row should be and later has
 * drawPopupMenuItem fill it, so the two must agree on the space for margin, text and arrow.
 * addPicturedMenu adds the space for a picture through the shortcut text.
 */
#include "gui/window/popup_menu.h"

#include "gui/window/look.h"

#include <algorithm>

namespace tovex {
namespace {

constexpr int margin = 18;  // pixels before the text; the tick is in their middle
// Pixels between a picture and the name after it.
constexpr int behindPicture = 4;
constexpr int widestText = 370;  // a name of 250 letters would cover the screen

/// An open arrow head that points to the right.
juce::Path arrowTo(float x, float middle, float size) {
    // x is the centre here: the head is as wide as size and twice as high.
    juce::Path arrow;
    arrow.startNewSubPath(x - size * 0.5f, middle - size);
    arrow.lineTo(x + size * 0.5f, middle);
    arrow.lineTo(x - size * 0.5f, middle + size);
    return arrow;
}

// Unlike in arrowTo, x is the left end.
juce::Path tickAt(float x, float middle, float size) {
    juce::Path tick;
    tick.startNewSubPath(x, middle);
    tick.lineTo(x + size * 0.35f, middle + size * 0.35f);
    tick.lineTo(x + size, middle - size * 0.4f);
    return tick;
}

// Owns the look until JUCE's shutdown. The destructor clears the pointer, so that a later call of
// shared() makes a new look and doesn't use the deleted one.
struct SharedLook : juce::DeletedAtShutdown {
    explicit SharedLook(std::unique_ptr<PopupMenuLookAndFeel> made) : look(std::move(made)) {}
    ~SharedLook() override { instance = nullptr; }
    std::unique_ptr<PopupMenuLookAndFeel> look;
    inline static SharedLook* instance = nullptr;
};

}  // namespace

PopupMenuLookAndFeel& PopupMenuLookAndFeel::shared() {
    // There is no lock, so this relies on being called on the message thread. The look's
    // constructor is private, which rules out std::make_unique.
    if (SharedLook::instance == nullptr)
        SharedLook::instance = new SharedLook(std::unique_ptr<PopupMenuLookAndFeel>(new PopupMenuLookAndFeel));
    return *SharedLook::instance->look;
}

PopupMenuLookAndFeel::PopupMenuLookAndFeel() {
    using namespace panelColour;
    // A component asks its look for the colours that it hasn't been given itself, so editors,
    // carets and scroll bars find theirs here too.
    const struct {
        int id;
        juce::Colour colour;
    } rows[] = {
        { juce::PopupMenu::backgroundColourId, ground },
        { juce::PopupMenu::highlightedBackgroundColourId, menuHighlight },
        { juce::PopupMenu::highlightedTextColourId, juce::Colours::white },
        { juce::PopupMenu::textColourId, text },
        { juce::TextEditor::backgroundColourId, screen },
        { juce::TextEditor::textColourId, text },
        { juce::TextEditor::outlineColourId, hairline },
        { juce::TextEditor::focusedOutlineColourId, menuHighlight },
        { juce::TextEditor::highlightColourId, value.withAlpha(0.6f) },
        { juce::TextEditor::highlightedTextColourId, juce::Colours::white },
        { juce::CaretComponent::caretColourId, juce::Colours::white },
        { juce::ScrollBar::thumbColourId, menuHighlight },
    };
    for (const auto& row : rows) setColour(row.id, row.colour);
}

juce::Font PopupMenuLookAndFeel::getPopupMenuFont() {
    return editorFont(FontRole::menu, 20.0f);
}

juce::Typeface::Ptr PopupMenuLookAndFeel::getTypefaceForFont(const juce::Font& font) {
    // Only fonts that name no family of their own, but JUCE's placeholder for the default one, get
    // ours. Just the typeface is taken from the result; JUCE applies the height itself.
    if (font.getTypefaceName() == juce::Font::getDefaultSansSerifFontName())
        return editorFont(font.isBold() ? FontRole::textBold : FontRole::text, font.getHeight()).getTypefacePtr();
    return LookAndFeel_V4::getTypefaceForFont(font);
}

void PopupMenuLookAndFeel::getIdealPopupMenuItemSize(const juce::String& text, bool isSeparator, int standardHeight,
                                                     int& width, int& height) {
    const int row = standardHeight > 0 ? standardHeight : rowHeight;
    // A text of 100 pixels in a row of 26 gives 100 + 18 + 26 = 144; one of 900 is cut to 370 and
    // gives 414. The last 26 hold the submenu's arrow, 13, and the 6 pixels kept free at the right
    // edge.
    width = isSeparator ? 50 : std::min(juce::roundToInt(widthOf(text, getPopupMenuFont())), widestText) + margin + row;
    height = isSeparator ? row / 2 : row;
}

void PopupMenuLookAndFeel::drawPopupMenuBackground(juce::Graphics& g, int width, int height) {
    g.fillAll(panelColour::ground);
    g.setColour(juce::Colour(0xff555555));
    g.drawRect(0, 0, width, height);
}

void PopupMenuLookAndFeel::drawPopupMenuItem(juce::Graphics& g, const juce::Rectangle<int>& area, bool isSeparator,
                                             bool isActive, bool isHighlighted, bool isTicked, bool hasSubMenu,
                                             const juce::String& text, const juce::String& shortcutKeyText,
                                             const juce::Drawable* icon, const juce::Colour* textColour) {
    if (isSeparator) {
        g.setColour(findColour(juce::PopupMenu::textColourId).withAlpha(0.2f));
        // withTop keeps the bottom where it is and so changes the height; the single pixel has to
        // be set after it.
        g.fillRect(area.reduced(8, 0).withTop(area.getCentreY()).withHeight(1));
        return;
    }
    // A disabled row isn't lit under the pointer either.
    const bool isLit = isHighlighted && isActive;
    if (isLit) {
        g.setColour(findColour(juce::PopupMenu::highlightedBackgroundColourId));
        g.fillRect(area);
    }
    // The highlight goes before the item's own colour, which might not be readable on it.
    const auto colour = isLit                   ? findColour(juce::PopupMenu::highlightedTextColourId)
                        : textColour != nullptr ? *textColour
                                                : findColour(juce::PopupMenu::textColourId);
    // Tick, arrow and both texts are drawn in this colour. The picture has colours of its own and
    // gets the same 0.38 as its opacity.
    g.setColour(isActive ? colour : colour.withMultipliedAlpha(0.38f));

    const float rowPixels = static_cast<float>(area.getHeight()), middle = area.toFloat().getCentreY();
    // What is left for the texts; picture and arrow each cut their part off it. In a row of 200 x
    // 26 it starts with 176 pixels, a picture takes 26 + 4 and an arrow 13, which leaves 133. The
    // tick lies in the margin outside it, so names line up whether ticked or not.
    auto room = area.withTrimmedLeft(margin).withTrimmedRight(6);
    if (isTicked)
        g.strokePath(tickAt(static_cast<float>(area.getX()) + 5.5f, middle, rowPixels * 0.28f),
                     juce::PathStrokeType(1.7f));
    if (icon != nullptr) {
        const auto square = room.removeFromLeft(area.getHeight()).toFloat().reduced(2.0f);
        icon->drawWithin(g, square, juce::RectanglePlacement::centred, isActive ? 1.0f : 0.38f);
        room.removeFromLeft(behindPicture);
    }
    // This comes before the shortcut is drawn, which thus ends to the left of the arrow.
    if (hasSubMenu)
        g.strokePath(arrowTo(static_cast<float>(room.removeFromRight(area.getHeight() / 2).getCentreX()), middle,
                             rowPixels * 0.16f),
                     juce::PathStrokeType(1.5f));
    // A row of 26 just reaches the full 20 pixels, one of 13 gets 10. Widths are measured at 20,
    // so text in lower rows needs less than its measured width.
    const auto font = getPopupMenuFont().withHeight(std::min(20.0f, rowPixels / 1.3f));
    if (shortcutKeyText.isNotEmpty()) {
        g.setFont(font.withHeight(font.getHeight() * 0.75f).withHorizontalScale(0.95f));
        g.drawText(shortcutKeyText, room, juce::Justification::centredRight);
    }
    g.setFont(font);
    // The last argument ends a name that doesn't fit with an ellipsis.
    g.drawText(text, room, juce::Justification::centredLeft, true);
}

CustomPopupMenu::CustomPopupMenu() {
    // The menu doesn't own the look, which therefore has to outlive it.
    setLookAndFeel(&PopupMenuLookAndFeel::shared());
}

void CustomPopupMenu::addPicturedMenu(const juce::String& name, juce::PopupMenu submenu,
                                      std::unique_ptr<juce::Drawable> picture, bool isTicked) {
    Item item(name);
    item.itemID = 0;  // JUCE's -1 would make it a choice of its own: a click would close the menu
    // An empty submenu is greyed out. Its items must be counted before it is moved into the item
    // below.
    item.isEnabled = submenu.getNumItems() > 0;
    item.isTicked = isTicked;
    item.subMenu = std::make_unique<juce::PopupMenu>(std::move(submenu));
    item.image = std::move(picture);
    // JUCE measures names and keys, but no pictures: two spaces as wide as letters are high keep the room.
    item.shortcutKeyDescription = juce::String::repeatedString(juce::String::charToString(0x2003), 2);
    addItem(std::move(item));
}

}  // namespace tovex

/*
 * Queues the questions of a window and shows the first one in a box above everything else. A
 * question goes through `ask` into `waiting`, `showNext` builds its box, and a button or key sends
 * a command message, upon which `handleCommandMessage` takes the question off the queue, shows the
 * next and only then gives the answer. Menus and file choosers bypass the queue: open menus are
 * counted in `openMenus`, and the one chooser keeps its pending answer in `chooserAnswer`. The
 * cover is visible while there is a box or a counted menu.
 */
#include "gui/window/window_prompts.h"

#include "gui/window/dead_keys.h"
#include "gui/window/editor_command.h"
#include "gui/window/host_window.h"
#include "gui/window/look.h"
#include "gui/window/popup_menu.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace tovex {
namespace {

constexpr float textHeight = 15.0f, titleHeight = 17.0f;
constexpr int buttonHeight = 26, buttonWidth = 92, gap = 12;

class BoxButton : public juce::Button {
public:
    // Without the focus, a click on a button leaves the keyboard with the box or its text field,
    // where Return and Escape are handled.
    explicit BoxButton(const juce::String& caption) : Button(caption) { setWantsKeyboardFocus(false); }

    void paintButton(juce::Graphics& g, bool isUnderMouse, bool isDown) override {
        g.fillAll(isDown ? panelColour::pressed : panelColour::button.brighter(isUnderMouse ? 0.15f : 0.0f));
        g.setColour(panelColour::buttonFrame);
        g.drawRect(getLocalBounds());
        g.setColour(isDown ? panelColour::onPressed : juce::Colours::white);
        g.setFont(editorFont(FontRole::text, textHeight));
        g.drawText(getName(), getLocalBounds(), juce::Justification::centred);
    }
};

/// The first pages of a text. A stranger's archive may bring a megabyte, whose layout would hold the host for minutes;
/// so would ten thousand empty lines.
juce::String beginningOf(const juce::String& text) {
    constexpr int mostLetters = 10000, mostLines = 500;
    auto end = text.getCharPointer();
    for (int letters = 0, lines = 0; !end.isEmpty() && letters < mostLetters && lines < mostLines; ++letters)
        if (end.getAndAdvance() == '\n') ++lines;
    return end.isEmpty() ? text : juce::String(text.getCharPointer(), end) + "...";
}

/// A text of any length: it scrolls where the window isn't high enough for it.
class LongText : public juce::Viewport {
public:
    explicit LongText(const juce::String& text) {
        attributed.append(beginningOf(text), editorFont(FontRole::text, textHeight), panelColour::text);
        // False because the page is a member, which the viewport must not delete.
        setViewedComponent(&page, false);
        setScrollBarsShown(true, false);
    }
    /// The height that shows all of it at this width.
    int layOut(int width) {
        page.layout.createLayout(attributed, static_cast<float>(width));
        // Rounded up, or the last line could lose its lowest row.
        page.setSize(width, static_cast<int>(std::ceil(page.layout.getHeight())));
        return page.getHeight();
    }

private:
    struct Page : juce::Component {
        juce::TextLayout layout;
        void paint(juce::Graphics& g) override { layout.draw(g, getLocalBounds().toFloat()); }
    };
    juce::AttributedString attributed;
    Page page;
};

}  // namespace

// One entry of the queue. The three kinds share one form of answer, which `confirm` and `askText`
// wrap around the caller's function.
struct WindowPrompts::Question {
    enum Kind { inform, confirm, askText } kind;
    juce::Component::SafePointer<juce::Component> asker;
    juce::String title, text, initial;
    std::function<void(bool isOk, const juce::String& entered)> answer;
    bool followsAnswer = false;  // to another question

    // `initial` isn't compared: the same question with another suggestion still counts as a
    // repetition.
    bool isSame(const Question& other) const {
        return kind == other.kind && asker == other.asker && title == other.title && text == other.text;
    }
    // A notice has no answer at all, so an empty function is normal here.
    void reply(bool isOk, const juce::String& entered) const {
        if (asker != nullptr && answer != nullptr) answer(isOk, entered);
    }
};

// What is seen of the first question. It copies the texts and keeps no reference to the question,
// which may therefore leave the queue before the box is deleted.
class WindowPrompts::Box : public juce::Component {
public:
    explicit Box(const Question& question) : title(question.title), text(question.text) {
        addAndMakeVisible(text);
        addAndMakeVisible(ok);
        ok.onClick = [this] { finish(true); };
        // `showNext` has already discarded questions whose asker is gone, so `asker` can be used
        // here.
        setWantsKeyboardFocus(question.kind != Question::inform || question.followsAnswer ||
                              question.asker->hasKeyboardFocus(true));
        // From here each kind adds to the one before: a notice has only OK, a confirmation also
        // Cancel, and a text question also the field.
        if (question.kind == Question::inform) return;
        addAndMakeVisible(cancel);
        cancel.onClick = [this] { finish(false); };
        if (question.kind != Question::askText) return;
        entry = std::make_unique<juce::TextEditor>();
        entry->setFont(editorFont(FontRole::menu, 18.0f));
        entry->setText(question.initial, false);
        entry->selectAll();
        entry->addKeyListener(&deadKeys);
        entry->onReturnKey = [this] { finish(true); };
        entry->onEscapeKey = [this] { finish(false); };
        addAndMakeVisible(*entry);
    }

    juce::String entered() const { return entry != nullptr ? entry->getText() : juce::String(); }
    /// Only for questions, which follow a click, and for notices about what was typed or answered here: any other
    /// notice may appear while the player is using the host's keys.
    juce::Component* keyTaker() {
        // The field if there is one, otherwise the box itself. Null also while it isn't showing,
        // since JUCE can give the focus only to what is on the screen.
        auto& taker = entry != nullptr ? static_cast<juce::Component&>(*entry) : *this;
        return taker.getWantsKeyboardFocus() && taker.isShowing() ? &taker : nullptr;
    }
    bool keyPressed(const juce::KeyPress& key) override {
        // Whatever else is held: the Shift key may still be down from the click that has asked this.
        const bool isOk = key.isKeyCode(juce::KeyPress::returnKey), isCancel = key.isKeyCode(juce::KeyPress::escapeKey);
        if (isOk || isCancel) finish(isOk);
        // Other keys are reported as unused, so JUCE offers them to the parents.
        return isOk || isCancel;
    }

    bool takeKey(const juce::KeyPress& key) { return entry != nullptr ? entry->keyPressed(key) : keyPressed(key); }

    void placeWithin(juce::Rectangle<int> window) {
        const int width = std::min(440, window.getWidth() - 2 * gap), inner = width - 2 * gap;
        // Four gaps: above the title, below it, above the buttons and below them. A confirmation
        // needs 48 + 17 + 26 = 91 rows besides its text, a text question 40 more for the field and
        // its gap.
        const int fixed = 4 * gap + static_cast<int>(titleHeight) + buttonHeight + (entry != nullptr ? 28 + gap : 0);
        const int room = std::max(0, window.getHeight() - fixed - 4);
        int textRoom = text.layOut(inner);
        // Too long for the window: the lines are broken again for a narrower page, since the
        // scroll bar now takes part of the width.
        if (textRoom > room) {
            text.layOut(inner - text.getScrollBarThickness());
            textRoom = room;
        }
        setBounds(window.withSizeKeepingCentre(width, fixed + textRoom));
        auto area = getLocalBounds().reduced(gap);
        titleArea = area.removeFromTop(static_cast<int>(titleHeight));
        area.removeFromTop(gap);
        auto buttons = area.removeFromBottom(buttonHeight);
        // From the right, so Cancel is outermost and OK lies to its left. A notice never shows
        // Cancel, and its OK moves to the edge.
        for (auto* const button : { &cancel, &ok })
            if (button->isVisible()) {
                button->setBounds(buttons.removeFromRight(buttonWidth));
                buttons.removeFromRight(gap);
            }
        area.removeFromBottom(gap);
        if (entry != nullptr) {
            entry->setBounds(area.removeFromBottom(28));
            area.removeFromBottom(gap);
        }
        // What is left is just the room chosen above: with 40 rows of text the box is 131 high,
        // and 131 - 91 = 40 remain.
        text.setBounds(area);
    }

    void paint(juce::Graphics& g) override {
        g.fillAll(panelColour::ground);
        g.setColour(panelColour::buttonFrame);
        g.drawRect(getLocalBounds());
        g.setColour(juce::Colours::white);
        g.setFont(editorFont(FontRole::textBold, titleHeight));
        g.drawText(title, titleArea, juce::Justification::centredLeft);
    }

private:
    /// As a message, since the answer deletes this box.
    void finish(bool isOk) { tellParent(*this, isOk); }

    const juce::String title;
    LongText text;
    juce::Rectangle<int> titleArea;
    BoxButton ok{ "OK" }, cancel{ "Cancel" };
    // Declared before `entry` and so destroyed after it, because the field refers to this
    // listener.
    DeadKeys deadKeys;
    // Null unless a text is asked for; the other methods tell the kinds apart by this.
    std::unique_ptr<juce::TextEditor> entry;
};

WindowPrompts::WindowPrompts() {
    setAlwaysOnTop(true);
    setVisible(false);
}

WindowPrompts::~WindowPrompts() {
    // The desktop keeps a plain pointer to this listener, which must not outlive the window.
    juce::Desktop::getInstance().removeGlobalMouseListener(this);
    // This closes the menus of other windows too, so it is called only while one of ours is open.
    if (openMenus > 0) juce::PopupMenu::dismissAllActiveMenus();
}

void WindowPrompts::inform(juce::Component& asker, juce::String title, juce::String text) {
    ask(std::make_unique<Question>(Question{ Question::inform, &asker, std::move(title), std::move(text), {}, {} }));
}

void WindowPrompts::confirm(juce::Component& asker, juce::String title, juce::String text,
                            std::function<void(bool)> answer) {
    // The answer also comes after Cancel, as false.
    ask(std::make_unique<Question>(
        Question{ Question::confirm,
                  &asker,
                  std::move(title),
                  std::move(text),
                  {},
                  [answer = std::move(answer)](bool isOk, const juce::String&) { answer(isOk); } }));
}

void WindowPrompts::askText(juce::Component& asker, juce::String title, juce::String text, juce::String initial,
                            std::function<void(juce::String)> answer) {
    ask(std::make_unique<Question>(Question{ Question::askText, &asker, std::move(title), std::move(text),
                                             std::move(initial),
                                             [answer = std::move(answer)](bool isOk, const juce::String& entered) {
                                                 if (isOk) answer(entered);
                                             } }));
}

/// An impatient click asks the same question twice: the second one counts as cancelled.
void WindowPrompts::ask(std::unique_ptr<Question> question) {
    // The repeated question is answered at once, before `ask` returns; the first one stays in the
    // queue with its own answer.
    if (std::ranges::any_of(waiting, [&](const auto& other) { return other->isSame(*question); }))
        return question->reply(false, {});
    // True only for what is asked from within an answer: such a notice may take the keyboard.
    question->followsAnswer = isReplying;
    waiting.push_back(std::move(question));
    if (box == nullptr) showNext();
}

void WindowPrompts::showNext() {
    // Only before the first box of a row. Later the focus may lie in a box that is about to be
    // deleted.
    if (box == nullptr) keyboardOwner = getCurrentlyFocusedComponent();
    box.reset();
    while (!waiting.empty() && waiting.front()->asker == nullptr) waiting.pop_front();
    if (waiting.empty()) {
        coverWindow();
        if (keyboardOwner != nullptr && keyboardOwner->isShowing()) keyboardOwner->grabKeyboardFocus();
        return;
    }
    box = std::make_unique<Box>(*waiting.front());
    addAndMakeVisible(*box);
    // The cover must be visible before the focus is requested, because `keyTaker` returns null for
    // a box that isn't showing.
    coverWindow();
    // Called directly: a new box doesn't change the size of the cover, so JUCE wouldn't call it.
    resized();
    if (auto* const taker = keyTaker()) taker->grabKeyboardFocus();
}

juce::Component* WindowPrompts::keyTaker() const {
    return box != nullptr ? box->keyTaker() : nullptr;
}

bool WindowPrompts::takeKey(const juce::KeyPress& key) {
    if (box == nullptr) return false;
    // Brings the keyboard back for the keys that follow. A notice that doesn't take the focus
    // still gets this key, and closes on Return or Escape.
    if (auto* const taker = keyTaker()) taker->grabKeyboardFocus();
    return box->takeKey(key);
}

/// A click beside an open menu closes it, and JUCE passes it on to what lies there. That must not also open an editor
/// or press a key.
void WindowPrompts::coverWindow() {
    // For a menu alone the cover is visible but paints nothing: it only catches the clicks.
    setVisible(box != nullptr || openMenus > 0);
    repaint();
}

void WindowPrompts::handleCommandMessage(int isOk) {
    if (box == nullptr) return;  // a double click
    const auto answered = std::move(waiting.front());
    // Read now, since `showNext` deletes the box with its field.
    const auto entered = box->entered();
    waiting.pop_front();
    // Before the answer, which may ask something itself: that question then opens at once, or
    // waits behind those already in the queue.
    showNext();
    isReplying = true;
    const SafePointer<WindowPrompts> window(this);  // the answer may close it
    answered->reply(isOk != 0, entered);
    if (window != nullptr) isReplying = false;
}

void WindowPrompts::closeFileChooser() {
    chooser.reset();
    // Taken out before the call, so it is answered only once even if the answer opens another
    // chooser. No files means cancelled.
    if (const auto unanswered = std::exchange(chooserAnswer, nullptr)) unanswered({});
}

void WindowPrompts::chooseFiles(juce::Component& asker, const FileQuestion& what,
                                std::function<void(juce::Array<juce::File>)> answer) {
    closeFileChooser();  // it may be hidden behind the host
    chooserAnswer = [asker = SafePointer<juce::Component>(&asker),
                     answer = std::move(answer)](juce::Array<juce::File> files) {
        if (asker != nullptr) answer(std::move(files));
    };
    const auto folder =
        what.folder.isDirectory() ? what.folder : juce::File::getSpecialLocation(juce::File::userHomeDirectory);
    chooserTitle = what.title;
    // JUCE's list holds a listener once, so a repeated call adds nothing.
    juce::Desktop::getInstance().addGlobalMouseListener(this);
    chooser = std::make_unique<juce::FileChooser>(what.title, folder, what.pattern);
    using Browser = juce::FileBrowserComponent;
    const int kind = what.isFolderWanted ? Browser::canSelectDirectories : Browser::canSelectFiles;
    const int amount = what.areSeveralAllowed ? Browser::canSelectMultipleItems : 0;
    // `this` may be captured because the chooser belongs to the window and drops its callback when
    // it is deleted.
    chooser->launchAsync(Browser::openMode | kind | amount, [this](const juce::FileChooser& closed) {
        if (const auto chosen = std::exchange(chooserAnswer, nullptr)) chosen(closed.getResults());
    });
}

void WindowPrompts::mouseDown(const juce::MouseEvent&) {
    // The pending answer tells that the dialog is open; `chooser` itself remains after it has
    // closed.
    if (chooserAnswer != nullptr) raiseFileDialog(chooserTitle);
}

void WindowPrompts::showMenu(juce::Component& target, const CustomPopupMenu& menu, std::function<void(int)> answer) {
    // Must come before the count is raised, which only the menu's callback lowers again.
    if (menu.getNumItems() == 0) return;  // JUCE would neither show it nor answer
    auto options = juce::PopupMenu::Options()
                       .withTargetComponent(target)
                       .withStandardItemHeight(PopupMenuLookAndFeel::rowHeight)
                       .withMinimumWidth(menu.narrowest);
    if (!menu.area.isEmpty()) options = options.withTargetScreenArea(target.localAreaToGlobal(menu.area));
    if (auto* const peer = target.getPeer()) peer->grabFocus();  // menus close unless a window of ours has the focus
    // A count instead of a flag: if menus overlap, the cover stays until the last one has called
    // back.
    ++openMenus;
    coverWindow();
    juce::PopupMenu(menu).showMenuAsync(
        options, [window = SafePointer<WindowPrompts>(this), asker = SafePointer<juce::Component>(&target),
                  answer = std::move(answer)](int id) {
            // Window and target are checked separately, since either may be deleted first. The
            // cover goes before the answer, which may open a question or another menu.
            if (window != nullptr) {
                --window->openMenus;
                window->coverWindow();
            }
            if (asker != nullptr && answer != nullptr) answer(id);
        });
}

void WindowPrompts::paint(juce::Graphics& g) {
    if (box != nullptr) g.fillAll(juce::Colours::black.withAlpha(0.5f));
}

void WindowPrompts::resized() {
    if (box != nullptr) box->placeWithin(getLocalBounds());
}

}  // namespace tovex

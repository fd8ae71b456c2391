/*
 * Keeps track of the preset shown, steps or throws a die to another one, and takes a typed name
 * for saving. Requests arrive as commands in handleCommandMessage; a step yields a new place,
 * which move stores with setPlace before it calls choose. Menus, saving, deleting and locks are
 * left to the parent, which is told by command. A place joins an index into `items` with a menu
 * code that holds the section, so both must be set anew when `items` or `packs` are replaced. The
 * section name is only marked stale by setPlace and worked out when next asked for.
 */
#include "gui/presets/preset_selector.h"

#include "engine/dsp/toolbox/file_names.h"
#include "gui/window/dead_keys.h"
#include "gui/window/editor_command.h"
#include "gui/window/look.h"

namespace tovex {

/// The field for a new name. Leaving it in any way except Return changes nothing.
class PresetSelector::mylabel : public juce::Label {
public:
    explicit mylabel(PresetSelector& owner) : Label("saveasfile"), selector(owner) {
        // No editing on a single click, editing on a double click, and text discarded when the
        // focus is lost; the last makes clicking elsewhere a way to cancel.
        setEditable(false, true, true);
        setJustificationType(juce::Justification::centred);
        setColour(backgroundColourId, panelColour::screen);
        setColour(textWhenEditingColourId, juce::Colours::white);
        setColour(outlineWhenEditingColourId, juce::Colours::transparentBlack);
    }

    void textEditorReturnKeyPressed(juce::TextEditor& typed) override {
        // The text is copied and dealt with in a posted message, which runs after this callback
        // has returned. Handling it right here would hide the editor, and so delete it, while it
        // is still calling.
        enteredText = typed.getText();
        selector.postCommandMessage(EditorCommand::nameTyped);
    }
    void editorShown(juce::TextEditor* field) override {
        Label::editorShown(field);
        // A Label creates a new editor each time, so the listener has to be added each time as
        // well.
        field->addKeyListener(&deadKeys);
    }
    // The label is visible only during editing; if it stayed, it would cover the name painted
    // beneath it.
    void editorAboutToBeHidden(juce::TextEditor*) override { setVisible(false); }

    juce::String enteredText;

private:
    PresetSelector& selector;
    DeadKeys deadKeys;
};

PresetSelector::PresetSelector(UserPrompts& questions, int ownId)
    : KELO_SG_SELECTOR(ownId),
      prompts(questions),
      nameLabel(std::make_unique<mylabel>(*this)),
      randomWalk(juce::Random::getSystemRandom().nextInt64()) {
    nextArrow.isNext = true;
    diceButton.kind = KELO_SG_SELECTOR_ARROW::die;
    diceButton.helpLine = HelpLine::randomPreset;
    previousArrow.helpLine = HelpLine::previousPreset;
    nextArrow.helpLine = HelpLine::nextPreset;
    for (auto* const button : { &previousArrow, &nextArrow, &diceButton }) addAndMakeVisible(button);
    // Added without being made visible; Set_Edit_Name_For_Save shows it.
    addChildComponent(*nameLabel);
}

// Defined here because the unique_ptr can only delete a mylabel where that class is complete.
PresetSelector::~PresetSelector() = default;

// ------------------------------------------------------------------------------------------------ choosing

void PresetSelector::mouseDown(const juce::MouseEvent& press) {
    if (press.x > getWidth() / 4) show_preset_menu();  // the arrows are left of it
}

void PresetSelector::handleCommandMessage(int command) {
    const PresetPlace here = place();
    // The step is passed as a function so that it runs only when there are presets: a throw also
    // advances the random walk. For an empty list the parent gets a command that tells it which
    // kind of step was wanted.
    const auto orRefresh = [&](int whenEmpty, auto&& step) {
        if (items.isEmpty())
            tellParent(*this, whenEmpty);
        else
            move(step());
    };
    switch (command) {
        case EditorCommand::previous:
            return orRefresh(EditorCommand::previousOfEmpty, [&] { return steppedPreset(items, packs, here, false); });
        case EditorCommand::next:
            return orRefresh(EditorCommand::nextOfEmpty, [&] { return steppedPreset(items, packs, here, true); });
        case EditorCommand::random:
            return orRefresh(EditorCommand::randomOfEmpty, [&] { return throwDie(); });
        case EditorCommand::randomBack:
            return orRefresh(EditorCommand::randomOfEmpty, [&] { return takeThrowBack(); });
        case EditorCommand::nameTyped:
            nameEntered = true;
            return User_entered_Text(nameLabel->enteredText);
        default:
            // Tested as a range, so the lock commands must keep adjoining values, with lockOff
            // first and lock3 last.
            if (command >= EditorCommand::lockOff && command <= EditorCommand::lock3) tellParent(*this, command);
    }
}

std::optional<PresetPlace> PresetSelector::throwDie() {
    const PresetPlace here = place();
    const auto next = randomPreset(items, packs, here, randomWalk, true);
    // Recorded only if the throw found something and a listed preset was selected before. The path
    // is stored beside the place because indices may shift before the throw is taken back.
    if (next && here.selected >= 0 && here.selected < items.size())
        thrownFrom.push_back({ here, presetPath(items[here.selected]) });
    return next;
}

/// To what sounded before the last throw, however it was chosen.
std::optional<PresetPlace> PresetSelector::takeThrowBack() {
    while (!thrownFrom.empty()) {
        auto [from, name] = std::move(thrownFrom.back());
        thrownFrom.pop_back();
        // Each entry stands for one throw, so the walk goes back a step even when the entry is
        // skipped below.
        randomWalk.step(false);
        const int found = findPreset(items, name);  // the list may have changed since
        // Only the very same path will do; if that preset is gone, the throw before it is tried.
        if (found < 0 || presetPath(items[found]) != name) continue;
        // Outside packs the code counts along `items`, so it shifts with the preset: from index 10
        // to 12 it grows by 2. Inside a pack it counts that pack's presets and stays. This needs
        // the old from.selected, so it must come before the next line.
        if (from.section() < PresetPlace::firstPack) from.code += found - from.selected;
        from.selected = found;
        return from;
    }
    // With no recorded throw left, the random walk itself is followed backwards, and nothing is
    // added to thrownFrom.
    return randomPreset(items, packs, place(), randomWalk, false);
}

void PresetSelector::move(std::optional<PresetPlace> next) {
    // No place means that no preset was found: the current one stays and nothing is chosen.
    if (!next) return;
    setPlace(*next);
    choose();
}

void PresetSelector::setPlace(PresetPlace shown) {
    selected = shown.selected;
    menuCode = shown.code;
    sectionDirty = true;
}

// ------------------------------------------------------------------------------------------------ names

juce::String PresetSelector::get_preset_section() {
    if (!std::exchange(sectionDirty, false)) return sectionName;
    const int section = place().section(), pack = section - PresetPlace::firstPack;
    // An index past the last pack, as after a pack has gone, does not count as a pack. The flag is
    // refreshed only here, so it may lag behind setPlace until this is called.
    sectionIsPack = pack >= 0 && pack < static_cast<int>(packs.size());
    if (sectionIsPack)
        sectionName = packs[static_cast<std::size_t>(pack)]->name;
    else if (section <= 2)
        sectionName = std::array{ "All Presets", "User", "Favorites" }[static_cast<std::size_t>(section)];
    return sectionName;  // a category keeps the name that the menu gave it
}

juce::String PresetSelector::get_Current_Selected_char() const {
    if (items.isEmpty() || selected < 0) return fallbackName;
    return presetPath(items[selected]);
}

void PresetSelector::set_current_selection_from_preset_name(const juce::String& name) {
    if (items.isEmpty()) {
        // Kept for display until there is a list. With a list, a name that is not in it leaves the
        // selection as it was.
        fallbackName = name;
    } else if (const int found = findPreset(items, name); found >= 0) {
        selected = found;
        nameEntered = false;
    }
    repaint();
}

void PresetSelector::show_preset_menu() {
    tellParent(*this, EditorCommand::openPresetMenu);
}

void PresetSelector::Set_Edit_Name_For_Save() {
    // Read at this very moment, as the call may also come from a later answer, as in showMoveMenu.
    // Alt is tested first and so wins over Shift when both are held.
    const auto keys = juce::ModifierKeys::getCurrentModifiersRealtime();
    if (keys.isAltDown()) return tellParent(*this, EditorCommand::exportPreset);
    if (keys.isShiftDown()) return tellParent(*this, EditorCommand::deletePreset);
    nameEntered = false;
    nameLabel->setFont(editorFont(FontRole::menu, 0.6f * static_cast<float>(getHeight())));
    // Must precede showEditor, which fills the editor from the label. Only the part after the last
    // slash is offered: "Pads/Warm" gives "Warm", and a name without a slash stays whole.
    nameLabel->setText(get_Current_Selected_char().fromLastOccurrenceOf("/", false, false), juce::dontSendNotification);
    // Visible before the editor opens, since JUCE gives the keyboard focus only to a component
    // that is showing.
    nameLabel->setVisible(true);
    nameLabel->toFront(false);
    nameLabel->showEditor();
    repaint();
}

void PresetSelector::User_entered_Text(const juce::String& text) {
    enteredName = possibleFileName(text);
    if (enteredName.isEmpty())  // while this still has the keyboard: the next Return is for the box
        prompts.inform(*this, "Preset Name too Short", "Preset Name is too short. Please enter at least 1 character.");
    // `true` discards the editor's text instead of storing it in the label; the name is already in
    // enteredName.
    nameLabel->hideEditor(true);
    nameLabel->setVisible(false);
    repaint();
    // Told last, when enteredName is set and the field is closed. An empty name ends here without
    // saving.
    if (enteredName.isNotEmpty()) tellParent(*this, EditorCommand::savePreset);
}

// ------------------------------------------------------------------------------------------------ layout and painting

void PresetSelector::resized() {
    // Everything is a fraction of the height, so the buttons keep their shape at any width. At a
    // height of 50 the die spans 10 to 40, the previous arrow 42 to 68 and the next arrow 68 to
    // 94.
    const auto at = [height = getHeight()](double heights) { return juce::roundToInt(heights * height); };
    diceButton.setBounds(at(0.2), at(0.2), at(0.6), at(0.6));
    previousArrow.setBounds(at(0.84), at(0.16), at(0.52), at(0.68));
    nextArrow.setBounds(at(1.36), at(0.16), at(0.52), at(0.68));
    nameLabel->setBounds(getLocalBounds().reduced(2));
}

void PresetSelector::paint(juce::Graphics& g) {
    if (getLocalBounds().isEmpty()) return;
    const float height = static_cast<float>(getHeight());
    g.fillAll(panelColour::ground);
    g.setGradientFill(juce::ColourGradient::vertical(juce::Colours::black.withAlpha(0.94f), 0.0f,
                                                     juce::Colours::transparentBlack, height / 2.0f));
    g.fillRect(getLocalBounds());

    // An index beyond the end of the list is cut to the last item, so painting does not depend on
    // the place having been updated already.
    shownName = selected >= 0 && !items.isEmpty()
                    ? presetName(items[std::min(selected, items.size() - 1)])
                    : fallbackName.fromLastOccurrenceOf("/", false, false);  // has no tag, but perhaps "(live)"
    if (shownName.isEmpty()) shownName = "INIT";
    const auto text = withStars(shownName);
    const bool isCalledByMidi = shownName.startsWithChar('=');
    g.setColour(juce::Colour(isCalledByMidi ? 0xffffc355 : 0xffcccccc));
    const int arrows = std::max(getWidth() / 5, nextArrow.getRight());
    const auto room = getLocalBounds().withTrimmedLeft(arrows).withTrimmedRight(getHeight() / 5);
    constexpr float smallest = 0.72f;  // longer names end in dots rather than become illegible
    const juce::Font font = editorFont(FontRole::menu, 0.6f * height);
    // With room for 200, a text 250 wide is shrunk to 0.8. One 400 wide would need 0.5, but gets
    // 0.72 and is cut short with dots by drawText. The lower limit of 1 prevents a division by
    // zero.
    const float fitting = static_cast<float>(room.getWidth()) / std::max(1.0f, widthOf(text, font));
    g.setFont(font.withHeight(font.getHeight() * std::clamp(fitting, smallest, 1.0f)));
    g.drawText(text, room, juce::Justification::centred);

    g.setColour(juce::Colours::white.withAlpha(0.07f));
    g.drawRect(getLocalBounds(), 2);
}

void PresetSelector::paintOverChildren(juce::Graphics& g) {
    // Painted here because the editor is a child and would cover anything from paint. nameEntered
    // is set before the typed name is examined, so the hint is not drawn again once Return has
    // been handled.
    if (!nameLabel->isBeingEdited() || nameEntered) return;
    const auto room = nameLabel->getBounds().reduced(4, 0);
    const juce::Font font = editorFont(FontRole::large, 0.61f * static_cast<float>(room.getHeight()));
    const juce::String hint = "ENTER PRESET NAME";
    const float typed = widthOf(nameLabel->getCurrentTextEditor()->getText(), nameLabel->getFont());
    // The hint gives way as soon as it and the typed text together are wider than the field.
    if (typed + widthOf(hint, font) > static_cast<float>(room.getWidth())) return;
    g.setColour(juce::Colours::white.withAlpha(0.4f));
    g.setFont(font);
    g.drawText(hint, room, juce::Justification::centredRight);
}

}  // namespace tovex

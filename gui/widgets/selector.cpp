#include "gui/widgets/selector.h"

#include "gui/window/editor_command.h"
#include "gui/window/look.h"
#include "gui/window/popup_menu.h"

#include <cmath>

namespace tovex {
namespace {

const juce::Colour lightGrey{ 0xffd3d3d3 };

juce::String withStars(const juce::String& text, bool edited) {
    return edited ? "* " + text + " *" : text;
}

}  // namespace

// ------------------------------------------------------------------------------------------------ arrows and die

void KELO_SG_SELECTOR_ARROW::paint(juce::Graphics& g) {
    if (kind == die)
        return paintDie(g, pressed ? juce::Colours::white : hovered ? lightGrey : panelColour::menuHighlight);
    const auto middle = getLocalBounds().toFloat().getCentre();
    const float size = 0.26f * static_cast<float>(getHeight()), tip = isNext ? 0.5f * size : -0.5f * size;
    juce::Path path;
    path.startNewSubPath(middle.translated(-tip, -size));
    path.lineTo(middle.translated(tip, 0.0f));
    path.lineTo(middle.translated(-tip, size));
    g.setColour(pressed ? juce::Colours::white : hovered ? lightGrey : juce::Colour(0xff8c8c8c));
    g.strokePath(path, juce::PathStrokeType(std::max(1.5f, 0.13f * static_cast<float>(getHeight()))));
}

void KELO_SG_SELECTOR_ARROW::paintDie(juce::Graphics& g, juce::Colour colour) const {
    const float height = static_cast<float>(getHeight()), inset = 0.15f * height;
    const auto face = getLocalBounds().toFloat().reduced(inset);
    g.setColour(colour);
    g.fillRoundedRectangle(face, inset);
    g.setColour(juce::Colours::black.withAlpha(0.7f));
    constexpr int places[][2] = { { 0, 0 }, { -1, -1 }, { 1, -1 }, { -1, 1 }, { 1, 1 } };
    for (const auto& [x, y] : places)
        g.fillEllipse(juce::Rectangle<float>(inset, inset)
                          .withCentre(face.getCentre().translated(0.17f * height * static_cast<float>(x),
                                                                  0.17f * height * static_cast<float>(y))));
}

void KELO_SG_SELECTOR_ARROW::mouseEnter(const juce::MouseEvent&) {
    hovered = true;
    repaint();
    if (helpIndex >= 0) showHelpLine(*this, helpIndex);
}
void KELO_SG_SELECTOR_ARROW::mouseExit(const juce::MouseEvent&) {
    hovered = false;
    repaint();
    showHelpLine(*this, noHelpLine);
}
void KELO_SG_SELECTOR_ARROW::mouseDown(const juce::MouseEvent& press) {
    pressed = true;
    repaint();
    if (kind == die)
        tellParent(*this, press.mods.isPopupMenu() ? EditorCommand::randomBack : EditorCommand::random);
    else
        tellParent(*this, isNext ? EditorCommand::next : EditorCommand::previous);
}
void KELO_SG_SELECTOR_ARROW::mouseUp(const juce::MouseEvent&) {
    pressed = false;
    repaint();
}

// ------------------------------------------------------------------------------------------------ the name of a preset

/// Where a name is typed. Leaving it in any way but Return changes nothing.
class KELO_SG_SELECTOR::mylabel : public juce::Label {
public:
    explicit mylabel(KELO_SG_SELECTOR& owner) : Label("saveasfile"), selector(owner) {
        setEditable(false, true, true);
        setJustificationType(juce::Justification::centred);
        setColour(backgroundColourId, panelColour::screen);
        setColour(textWhenEditingColourId, juce::Colours::white);
        setColour(outlineWhenEditingColourId, juce::Colours::transparentBlack);
    }

    void textEditorReturnKeyPressed(juce::TextEditor& typed) override {
        enteredText = typed.getText();
        selector.postCommandMessage(EditorCommand::nameTyped);
    }
    void editorAboutToBeHidden(juce::TextEditor*) override { setVisible(false); }

    juce::TextEditor* createEditorComponent() override {
        struct AnyScript : juce::TextEditor::InputFilter {
            juce::String filterNewText(juce::TextEditor&, const juce::String& typed) override {
                learnLettersOf(typed);
                return typed;
            }
        };
        auto* const field = Label::createEditorComponent();
        field->setInputFilter(new AnyScript, true);
        return field;
    }

    juce::String enteredText;

private:
    KELO_SG_SELECTOR& selector;
};

// ------------------------------------------------------------------------------------------------ the selector

KELO_SG_SELECTOR::KELO_SG_SELECTOR(EditorContext& window, int newId, int newMode)
    : context(window), id(newId), mode(newMode), randomWalk(juce::Random::getSystemRandom().nextInt64()) {
    nextArrow.isNext = true;
    diceButton.kind = KELO_SG_SELECTOR_ARROW::die;
    if (mode == SelectorMode::toggle) return;
    addAndMakeVisible(previousArrow);
    addAndMakeVisible(nextArrow);
    if (mode != SelectorMode::presets) return;
    sectionName = "All Presets";
    diceButton.helpIndex = 27;
    previousArrow.helpIndex = 28;
    nextArrow.helpIndex = 29;
    addAndMakeVisible(diceButton);
    nameLabel = std::make_unique<mylabel>(*this);
    addChildComponent(*nameLabel);
}

KELO_SG_SELECTOR::~KELO_SG_SELECTOR() = default;

void KELO_SG_SELECTOR::choose() {
    repaint();
    tellParent(*this, id);
}

void KELO_SG_SELECTOR::mouseEnter(const juce::MouseEvent&) {
    hovered = true;
    repaint();
    if (helpIndex >= 0) showHelpLine(*this, helpIndex);
}
void KELO_SG_SELECTOR::mouseExit(const juce::MouseEvent&) {
    hovered = false;
    repaint();
    if (helpIndex >= 0) showHelpLine(*this, noHelpLine);
}

void KELO_SG_SELECTOR::mouseDown(const juce::MouseEvent& press) {
    if (mode == SelectorMode::toggle) {
        state = !state;
        choose();
    } else if (mode == SelectorMode::list) {
        if (!items.isEmpty()) showList();
    } else if (press.x > getWidth() / 4) {  // left of it stand the arrows
        show_preset_menu();
    }
}

void KELO_SG_SELECTOR::showList() {
    CustomPopupMenu menu;
    for (int i = 0; i < items.size(); ++i) menu.addItem(i + 1, items[i], true, i == selected);
    context.prompts.showMenu(*this, menu, [this](int chosen) {
        if (chosen < 1 || chosen > items.size()) return;
        selected = chosen - 1;
        choose();
    });
}

void KELO_SG_SELECTOR::handleCommandMessage(int command) {
    if (mode == SelectorMode::list) {
        const int wanted = selected + (command == EditorCommand::next ? 1 : -1);
        if ((command == EditorCommand::next || command == EditorCommand::previous) && wanted >= 0 &&
            wanted < items.size()) {
            selected = wanted;
            choose();
        }
        return;
    }
    const PresetPlace here{ selected, menuCode };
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
        case EditorCommand::randomBack:
            return orRefresh(EditorCommand::randomOfEmpty, [&] {
                return randomPreset(items, packs, here, randomWalk, command == EditorCommand::random);
            });
        case EditorCommand::nameTyped:
            nameEntered = true;
            return User_entered_Text(nameLabel->enteredText);
        default:
            if (command >= EditorCommand::lockOff && command <= EditorCommand::lock3) tellParent(*this, command);
    }
}

void KELO_SG_SELECTOR::move(std::optional<PresetPlace> place) {
    if (!place) return;
    selected = place->selected;
    menuCode = place->code;
    sectionDirty = true;
    choose();
}

// ------------------------------------------------------------------------------------------------ presets

juce::String KELO_SG_SELECTOR::get_preset_section() {
    if (!std::exchange(sectionDirty, false)) return sectionName;
    const int section = PresetPlace{ selected, menuCode }.section(), pack = section - PresetPlace::firstPack;
    sectionIsPack = pack >= 0 && pack < static_cast<int>(packs.size());
    if (sectionIsPack)
        sectionName = packs[static_cast<std::size_t>(pack)]->name;
    else if (section <= 2)
        sectionName = std::array{ "All Presets", "User", "Favorites" }[static_cast<std::size_t>(section)];
    return sectionName;  // a category keeps the name that the menu gave it
}

juce::String KELO_SG_SELECTOR::get_Current_Selected_char() const {
    if (items.isEmpty() || selected < 0) return fallbackName;
    return mode == SelectorMode::presets ? presetPath(items[selected]) : items[selected];
}

void KELO_SG_SELECTOR::set_current_selection_from_preset_name(const juce::String& name) {
    if (items.isEmpty()) {
        fallbackName = name;
    } else if (const int found = findPreset(items, name); found >= 0) {
        selected = found;
        nameEntered = false;
    }
    repaint();
}

void KELO_SG_SELECTOR::show_preset_menu() {
    tellParent(*this, EditorCommand::openPresetMenu);
}

void KELO_SG_SELECTOR::Set_Edit_Name_For_Save() {
    if (nameLabel == nullptr) return;
    const auto keys = juce::ModifierKeys::getCurrentModifiersRealtime();
    if (keys.isAltDown()) return tellParent(*this, EditorCommand::exportPreset);
    if (keys.isShiftDown()) return tellParent(*this, EditorCommand::deletePreset);
    nameEntered = false;
    nameLabel->setFont(editorFont(FontRole::menu, 0.6f * static_cast<float>(getHeight())));
    nameLabel->setText(get_Current_Selected_char().fromLastOccurrenceOf("/", false, false), juce::dontSendNotification);
    nameLabel->setVisible(true);
    nameLabel->toFront(false);
    nameLabel->showEditor();
    repaint();
}

void KELO_SG_SELECTOR::hideNameEntry() {
    nameLabel->hideEditor(true);
    nameLabel->setVisible(false);
    repaint();
}

void KELO_SG_SELECTOR::User_entered_Text(const juce::String& text) {
    if (nameLabel == nullptr) return;
    enteredName = text.removeCharacters("\\/:*?|<>\"").trim();
    if (enteredName.isEmpty())  // while this still has the keyboard: the next Return is for the box
        context.prompts.inform(*this, "Preset Name too Short",
                               "Preset Name is too short. Please enter at least 1 character.");
    hideNameEntry();
    if (enteredName.isNotEmpty()) tellParent(*this, EditorCommand::savePreset);
}

// ------------------------------------------------------------------------------------------------ layout and painting

void KELO_SG_SELECTOR::resized() {
    const int width = getWidth(), height = getHeight();
    if (mode == SelectorMode::list) {
        const int inset = height * 10 / 63, size = std::max(0, height - 2 * inset);
        previousArrow.setBounds(inset, inset, size, size);
        nextArrow.setBounds(width - height + inset, inset, size, size);
    } else if (mode == SelectorMode::presets) {
        const auto at = [height](double heights) { return juce::roundToInt(heights * height); };
        diceButton.setBounds(at(0.2), at(0.2), at(0.6), at(0.6));
        previousArrow.setBounds(at(0.84), at(0.16), at(0.52), at(0.68));
        nextArrow.setBounds(at(1.36), at(0.16), at(0.52), at(0.68));
        nameLabel->setBounds(getLocalBounds().reduced(2));
    }
}

void KELO_SG_SELECTOR::paint(juce::Graphics& g) {
    if (getLocalBounds().isEmpty()) return;
    if (mode == SelectorMode::toggle) return paintToggle(g);
    if (mode == SelectorMode::list) return paintList(g);
    paintPreset(g);
}

void KELO_SG_SELECTOR::paintList(juce::Graphics& g) {
    g.fillAll(panelColour::screen);
    if (!items.isEmpty()) {
        if (selected != -1) selected = juce::jlimit(0, items.size() - 1, selected);
        g.setColour(juce::Colour(0xffe7e7e7));
        g.setFont(editorFont(FontRole::text, std::max(8.0f, 0.61f * static_cast<float>(getHeight()))));
        const auto room = getLocalBounds().reduced(getHeight(), 0);  // between the arrows
        g.drawText(withStars(selected < 0 ? juce::String("INIT") : items[selected], edited), room,
                   juce::Justification::centred);
    }
    g.setColour(juce::Colours::white.withAlpha(0.18f));
    g.drawRect(getLocalBounds(), 2);
}

void KELO_SG_SELECTOR::paintToggle(juce::Graphics& g) const {
    if (items.isEmpty()) return;
    const float height = static_cast<float>(getHeight());
    const auto box =
        juce::Rectangle(0.0f, std::round(0.3f * height), std::round(0.4f * height), std::round(0.4f * height));
    g.setColour(juce::Colours::white);
    if (state) g.fillRect(box);
    g.setColour(juce::Colours::white.withAlpha(0.55f));
    g.drawRect(box, 1.0f);
    g.setColour(juce::Colours::white.withAlpha(state ? 0.95f : hovered ? 0.8f : 0.65f));
    g.setFont(editorFont(FontRole::text, 0.8f * height));
    g.drawFittedText(
        items[0], getLocalBounds().withTrimmedLeft(juce::roundToInt(0.6f * height)).withTrimmedRight(getHeight() / 3),
        juce::Justification::centredLeft, 1, 0.7f);
}

void KELO_SG_SELECTOR::paintPreset(juce::Graphics& g) {
    const float height = static_cast<float>(getHeight());
    g.fillAll(panelColour::ground);
    g.setGradientFill(juce::ColourGradient::vertical(juce::Colours::black.withAlpha(0.94f), 0.0f,
                                                     juce::Colours::transparentBlack, height / 2.0f));
    g.fillRect(getLocalBounds());

    shownName = selected >= 0 && !items.isEmpty() ? presetName(items[std::min(selected, items.size() - 1)])
                : fallbackName.isNotEmpty()       ? presetName(fallbackName)
                                                  : juce::String("INIT");
    const auto text = withStars(shownName, edited);
    const bool isCalledByMidi = shownName.startsWithChar('=');
    g.setColour(juce::Colour(isCalledByMidi ? 0xffffc355 : 0xffcccccc));
    const int arrows = std::max(getWidth() / 5, nextArrow.getRight());
    const auto room = getLocalBounds().withTrimmedLeft(arrows).withTrimmedRight(getHeight() / 5);
    constexpr float smallest = 0.72f;  // longer names end in dots rather than in letters that nobody can read
    const juce::Font font = editorFont(FontRole::menu, 0.6f * height);
    const float fitting = static_cast<float>(room.getWidth()) / std::max(1.0f, widthOf(text, font));
    g.setFont(font.withHeight(font.getHeight() * std::clamp(fitting, smallest, 1.0f)));
    g.drawText(text, room, juce::Justification::centred);

    g.setColour(juce::Colours::white.withAlpha(0.07f));
    g.drawRect(getLocalBounds(), 2);
}

void KELO_SG_SELECTOR::paintOverChildren(juce::Graphics& g) {
    if (nameLabel == nullptr || !nameLabel->isBeingEdited() || nameEntered) return;
    const auto room = nameLabel->getBounds().reduced(4, 0);
    const juce::Font font = editorFont(FontRole::large, 0.61f * static_cast<float>(room.getHeight()));
    const juce::String hint = "ENTER PRESET NAME";
    const auto typed = static_cast<float>(nameLabel->getCurrentTextEditor()->getTextWidth());
    if (typed + widthOf(hint, font) > static_cast<float>(room.getWidth())) return;
    g.setColour(juce::Colours::white.withAlpha(0.4f));
    g.setFont(font);
    g.drawText(hint, room, juce::Justification::centredRight);
}

}  // namespace tovex

/*
 * Runs the panel of controls beside the curve: it turns clicks, keys and the wheel into commands
 * for its parent component or for the engine. Child components report through
 * handleCommandMessage(), which sorts the commands. Some handlers also write the panel's copy of
 * the generator, current_sg, so that the view can follow before the engine answers. The engine's
 * replies arrive as fresh copies through update_SG_Current(), and two counters, settingsTold and
 * settingsHeard, show whether a copy still lacks changes. Changes to the list of shapes set
 * isListOutdated, which holds back further deletions and rates until the next copy. frame() has to
 * run regularly, since held keys are noticed there.
 */
#include "gui/shape_editor/tool_panel.h"

#include "engine/chain/messages/shape_messages.h"
#include "engine/shapes/sg_looks.h"
#include "gui/widgets/help_lines.h"
#include "gui/widgets/level_colours.h"
#include "gui/window/look.h"
#include "gui/window/popup_menu.h"

#include <algorithm>

namespace tovex {
namespace {

using C = EditorCommand;
using juce::roundToInt;

// These ids are negative so that they can't meet a button's index. showHelp() adds 100 to them:
// the strip gets 96, the morph 99, and the buttons start at 100.
enum HelpId { overStrip = -4, overClose, overAdd, overMorph };  // from 0 on: the buttons

// The position in this table is the tool's number, the value is what the generator stores.
// chooseTool() reads it forwards and toolOfPencil() backwards, so the order must match that of the
// tools.
constexpr int pencilOfTool[toolCount] = { PencilMode::point, PencilMode::line,   PencilMode::step,
                                          PencilMode::decay, PencilMode::attack, PencilMode::block };

int toolOfPencil(int pencil) {
    // A stored pencil that no tool has falls back to the point tool, so the result can be used as
    // a button's index.
    const auto* const found = std::ranges::find(pencilOfTool, pencil);
    return found != std::end(pencilOfTool) ? static_cast<int>(found - pencilOfTool) : pointTool;
}

}  // namespace

int stepGrid(int steps, bool isUp, bool isFine) noexcept {
    // Has to stay sorted, because the binary searches below rely on it.
    constexpr int ladder[] = { 2, 3, 4, 6, 8, 12, 16, 24, 32, 48, 64 };
    constexpr int fewest = ladder[0], most = std::end(ladder)[-1];
    // The two wraps also keep the searches in range: past this point an upward step has a larger
    // entry to find, and a downward one a smaller entry.
    if (isUp && steps >= most) return fewest;
    if (!isUp && steps <= fewest) return most;
    if (isFine) return steps + (isUp ? 1 : -1);
    const auto* const above = std::ranges::upper_bound(ladder, steps);
    // A number between two entries goes to its neighbour in the chosen direction: 5 goes up to 6
    // and down to 4, while 8 goes to 12 or 6. Above the ladder, 70 goes down to 64.
    return isUp ? *above : std::ranges::lower_bound(ladder, steps)[-1];
}

KELO_SG_EDITOR_PROPS::KELO_SG_EDITOR_PROPS(EditorContext& window) : context(window), grid_panel(window) {
    // Opaque means that nothing is painted behind this panel, so paint() must fill all of it, even
    // without a generator.
    setOpaque(true);
    // A button's id is its index in toolButtons() and in `buttons` alike. button(id) depends on
    // that, so none may be left out or added in another order.
    for (std::size_t id = 0; id < toolButtons().size(); ++id)
        addAndMakeVisible(*buttons.emplace_back(std::make_unique<KELO_SG_EDITOR_BUTTON>(static_cast<int>(id))));
    help.plainMode = true;
    add_button.colour = juce::Colour(0xff9cc4a3).withAlpha(0.9f);
    add_button.plusColour = juce::Colours::white;
    for (juce::Component* child :
         { static_cast<juce::Component*>(&tiles.strip), static_cast<juce::Component*>(&help),
           static_cast<juce::Component*>(&morph_holder), static_cast<juce::Component*>(&add_button),
           static_cast<juce::Component*>(&close_button) })
        addAndMakeVisible(child);
    // Stays hidden until update_visible_elements() finds a shape that belongs to the grid editor.
    addChildComponent(grid_panel);
    grid_panel.forwardTo(*this);
    tiles.strip.onReorder = [this] { tiles.postOrder(*this); };
    morph_holder.onChange = [this](float value, bool isLast) {
        if (current_sg == nullptr) return;
        // Also for the last value: a quick turn, or one by the wheel, sends no other, and only a drag snaps to a shape.
        post(command::DragSlot{ current_sg->settings, InputSlot::morph, value });
        // Only the release goes through tell() and is counted as a change of settings; the values
        // in between are merely posted.
        if (isLast) tell(command::ReleaseSlot{ current_sg->settings, InputSlot::morph, value });
    };
}

KELO_SG_EDITOR_PROPS::~KELO_SG_EDITOR_PROPS() = default;

// ------------------------------------------------------------------------------------------------ the generator

bool KELO_SG_EDITOR_PROPS::isGridShape() const {
    return current_sg != nullptr && current_sg->gridShape() != nullptr;
}

void KELO_SG_EDITOR_PROPS::update_SG_Current(SG* generator) {
    SG_Settings& settings = generator->settings;
    // Compares the identity and not the pointer, since a new copy of the same generator may be
    // another object.
    const bool isSame = current_sg != nullptr && static_cast<const SG_ID&>(current_sg->settings) == settings;
    if (!isSame) tiles.strip.endSettling();  // its new order belongs to the previous generator
    current_sg = generator;
    // This copy was made before the engine had all the changes sent from here. Asking again on
    // each such arrival continues until the counts agree.
    if (isCopyBehind()) requestCopy();
    isListOutdated = false;
    tiles.setGenerator(generator);

    // Must come before showTool(), because toolOfKeys() returns this tool when no key is held.
    current_tool = toolOfPencil(settings.SG_PENCIL_MODE);
    showTool(toolOfKeys());
    // A colour of 0 counts as not set, and the generator's default level colour takes its place.
    const auto blockColour = static_cast<juce::uint32>(generator->looks->SG_COLOR[12]);
    button(blockTool).setPressedColour(
        (blockColour != 0 ? juce::Colour(blockColour) : _get_Level_Color(generator->looks->SG_COLOR_DEFAULT))
            .interpolatedWith(juce::Colours::white, 0.63f));
    // Holding Shift lights the button without changing the setting, so both have to be looked at
    // here as well as in followKeys().
    button(snapButton).setState(settings.SG_GRID_SNAP == 1 || heldKeys.isShiftDown());
    button(gridXButton).setValue(settings.SG_GRID_X);
    button(gridYButton).setValue(settings.SG_GRID_Y);
    button(gridLinkButton).setState(settings.SG_GRID_XY_LINK == 1);
    button(morphModeButton).setState(std::clamp<int>(settings.SG_SHAPE_MORPH_MODE, 0, 2));
    reset_SG_SHAPE_SELECT();
    repaint();
}

/// Copies that are already on their way don't contain the change, so another one is requested then.
void KELO_SG_EDITOR_PROPS::tell(COMMAND_POST command) {
    // Counted before sending. With 5 changes told and 3 heard, isCopyBehind() is true, and the
    // next request carries the 5 that its copy should confirm.
    ++settingsTold;
    post(std::move(command));
}

void KELO_SG_EDITOR_PROPS::heardSettings(int count) {
    // The count never goes down, so a smaller number that comes in late can't make confirmed
    // changes look missing again.
    settingsHeard = std::max(settingsHeard, count);
}

void KELO_SG_EDITOR_PROPS::requestCopy() {
    if (current_sg != nullptr) post(command::RequestGenerator{ current_sg->settings, settingsTold });
}

void KELO_SG_EDITOR_PROPS::reset_SG_SHAPE_SELECT() {
    if (current_sg == nullptr) return;
    morph_holder.setValue(current_sg->get_morph_position());
    tiles.repaintAll();
    update_visible_elements();
}

void KELO_SG_EDITOR_PROPS::showMorph(float position) {
    morph_holder.setValue(position);
}

void KELO_SG_EDITOR_PROPS::shapeChanged(int index) {
    tiles.shapeChanged(index);
    update_visible_elements();
}

// Switches between two faces of the panel: the tool buttons with help, plus button and morph, or
// the grid panel. The tiles stay in both and are told which one applies.
void KELO_SG_EDITOR_PROPS::update_visible_elements() {
    if (current_sg == nullptr) return;
    const bool isGrid = isGridShape();
    for (const auto& each : buttons) each->setVisible(!isGrid);
    help.setVisible(!isGrid);
    add_button.setVisible(!isGrid);
    morph_holder.setVisible(!isGrid && current_sg->settings.SG_MODE <= SgMode::seq);
    tiles.setGridFlag(isGrid);
    // Compared before the visibility changes below. paint() draws an extra title while the grid
    // panel is visible, so a switch needs a repaint.
    if (isGrid != grid_panel.isVisible()) repaint();
    grid_panel.setVisible(isGrid);
    grid_panel.WLM_Update_from_SG_Current(current_sg);
}

// ------------------------------------------------------------------------------------------------ tools and keys

void KELO_SG_EDITOR_PROPS::frame(float seconds) {
    followKeys();
    tiles.catchUp();
    morph_holder.frame(seconds);
}

// Alt wins when both keys are held. The chosen tool isn't touched, so releasing the key brings it
// back.
int KELO_SG_EDITOR_PROPS::toolOfKeys() const {
    return heldKeys.isAltDown() ? stepTool : heldKeys.isCommandDown() ? lineTool : current_tool;
}

void KELO_SG_EDITOR_PROPS::followKeys() {
    // heldKeys has to hold the new keys before toolOfKeys() is called below, while `before` keeps
    // the old ones to detect a press or release.
    const juce::ModifierKeys keys = context.keys, before = std::exchange(heldKeys, keys);
    if (before.isShiftDown() != keys.isShiftDown() && current_sg != nullptr)
        button(snapButton).setState(current_sg->settings.SG_GRID_SNAP == 1 || keys.isShiftDown());
    const bool leavesStep = before.isAltDown() && !keys.isAltDown(),
               leavesLine = before.isCommandDown() && !keys.isCommandDown();
    // The key of the pencil that is already chosen switches it off.
    if ((leavesStep && current_tool == stepTool) || (leavesLine && current_tool == lineTool))
        chooseTool(C::pointEditor);
    // Runs after a possible chooseTool(), which shows the chosen tool alone. If Alt is released
    // while Command is still down, this puts the line tool back on view. Without a change of keys
    // nothing is shown again, as showTool() also sends a command to the parent.
    if (before.isAltDown() != keys.isAltDown() || before.isCommandDown() != keys.isCommandDown())
        showTool(toolOfKeys());
}

void KELO_SG_EDITOR_PROPS::forgetKeys() {
    // Cleared directly and not through followKeys(), so losing the keyboard doesn't count as a
    // release that would switch off a chosen step or line pencil.
    heldKeys = {};
    if (current_sg != nullptr) button(snapButton).setState(current_sg->settings.SG_GRID_SNAP == 1);
    showTool(current_tool);
}

// Shows a tool without choosing it: current_tool stays as it is. The tools' numbers serve as the
// ids of their buttons and as offsets from C::pointEditor, so these three orders have to agree.
void KELO_SG_EDITOR_PROPS::showTool(int tool) {
    for (int id = 0; id < toolCount; ++id) button(id).setState(id == tool ? 1 : 0);
    constexpr int stampingDice = 3;  // the fourth one makes whole curves
    for (int i = 0; i < stampingDice; ++i)
        button(firstDie + i).setAlternateLook(tool == decayTool || tool == attackTool);
    tellParent(*this, C::pointEditor + tool);
}

void KELO_SG_EDITOR_PROPS::restore_from_clicked() {
    showTool(current_tool);
}

void KELO_SG_EDITOR_PROPS::chooseTool(int command) {
    // blockEditorAll lies beyond the last tool and is brought down to the block tool. The parent
    // therefore first hears of the block tool from showTool(), and then gets the command for all
    // blocks.
    current_tool = std::min<int>(command - C::pointEditor, blockTool);
    showTool(current_tool);
    if (command == C::blockEditorAll) tellParent(*this, command);
    if (current_tool == decayTool || current_tool == attackTool) tellParent(*this, C::stampChanged);
    if (current_sg == nullptr) return;
    const int pencil = pencilOfTool[current_tool];
    // Written to the copy as well as sent, and without a generator neither happens: the tool then
    // changes in the panel alone.
    current_sg->settings.SG_PENCIL_MODE = pencil;
    tell(command::SetPencil{ current_sg->settings, pencil });
}

// ------------------------------------------------------------------------------------------------ the grid

void KELO_SG_EDITOR_PROPS::setSnap(bool isOn) {
    // Needs a generator, as do linkGrid(), setGrid() and setMorphMode(). Their callers have
    // checked for one.
    tellParent(*this, isOn ? C::snapOn : C::snapOff);
    tell(command::SetGridSnap{ current_sg->settings, isOn });
}

void KELO_SG_EDITOR_PROPS::linkGrid(bool isOn) {
    SG_Settings& settings = current_sg->settings;
    tell(command::LinkGrid{ settings, isOn });
    settings.SG_GRID_XY_LINK = isOn ? 1 : 0;
    // Linking makes Y take over X: 8 by 6 becomes 8 by 8. Unlinking leaves both numbers as they
    // are.
    if (isOn) {
        settings.SG_GRID_Y = settings.SG_GRID_X;
        button(gridYButton).setValue(settings.SG_GRID_X);
        tell(command::SetGridY{ settings, settings.SG_GRID_X });
    }
    tellParent(*this, C::gridChanged);
}

void KELO_SG_EDITOR_PROPS::setGrid(int buttonId, int steps) {
    SG_Settings& settings = current_sg->settings;
    // Sets one axis in three places: button, copy and engine. With linked axes it runs twice, so 8
    // by 8 becomes 12 by 12 with two commands to the engine, but the parent hears of the change
    // once, when both are done.
    const auto set = [&](int id) {
        button(id).setValue(steps);
        if (id == gridXButton) {
            settings.SG_GRID_X = steps;
            tell(command::SetGridX{ settings, steps });
        } else {
            settings.SG_GRID_Y = steps;
            tell(command::SetGridY{ settings, steps });
        }
    };
    set(buttonId);
    if (settings.SG_GRID_XY_LINK != 0) set(buttonId == gridXButton ? gridYButton : gridXButton);
    tellParent(*this, C::gridChanged);
}

void KELO_SG_EDITOR_PROPS::mouseWheelMove(const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel) {
    if (current_sg == nullptr || isGridShape()) return;
    const int notch = notches.turn(wheel);
    if (notch == 0) return;
    // The preference flips the direction. Y changes only when the wheel is turned over its own
    // button; anywhere else the wheel changes X. originalComponent still names that button after
    // the event has been passed up to this panel.
    const bool isUp = (notch > 0) != wheel_reversed, isOnY = event.originalComponent == &button(gridYButton);
    const SG_Settings& settings = current_sg->settings;
    setGrid(isOnY ? gridYButton : gridXButton,
            stepGrid(isOnY ? settings.SG_GRID_Y : settings.SG_GRID_X, isUp, context.keys.isShiftDown()));
}

// ------------------------------------------------------------------------------------------------ the list of shapes

void KELO_SG_EDITOR_PROPS::addShape(bool isFlat) {
    if (tiles.count() >= SG::maxShapes) return post(command::RefuseShape{});
    isListOutdated = true;
    // Shift wins over Alt. The height matters for a flat shape only; a copy is sent with 0.
    const float height = context.keys.isShiftDown() ? 1.0f : context.keys.isAltDown() ? 0.5f : 0.0f;
    post(command::AddShape{ .generator = current_sg->settings,
                            .after = current_sg->currentShape(),
                            .isFlat = isFlat,
                            .height = isFlat ? height : 0.0f });
    // AddShape isn't counted by tell(), so isCopyBehind() wouldn't notice that the list has
    // changed, and the copy must be requested explicitly.
    requestCopy();
    tellParent(*this, C::flashFunctions);
}

void KELO_SG_EDITOR_PROPS::deleteClosedShape() {
    const int shape = tiles.takeClosed(), count = tiles.count();
    const bool isWorkedOn = isGridShape() && shape == count - 1;  // by the grid editor
    // The order matters: the exchange comes last, so the list is marked as outdated only when a
    // deletion is really sent. A second click before the next copy finds the mark and does
    // nothing. The last remaining shape can't be deleted.
    if (shape < 0 || count < 2 || isWorkedOn || std::exchange(isListOutdated, true)) return;
    post(command::DeleteShape{ .generator = current_sg->settings, .shape = shape, .storesUndo = true });
    requestCopy();  // needed even if the engine has another list by now, and refuses
}

void KELO_SG_EDITOR_PROPS::selectShape(int shape) {
    if (!isGridShape() && shape >= 0 && shape < tiles.count())
        tell(command::SelectShape{ current_sg->settings, shape });
}

namespace {

// Items are numbered from 1, because 0 stands for a menu closed without a choice.
enum DeletionChoice { none, before, others, after };

// The range includes both ends. An empty one has `last` just below `first`: before shape 0 it is 0
// to -1, which gives a count of 0.
struct Deletion {
    const char *item, *title, *ending;
    int first, last;  // of the shapes to delete

    int count() const { return last - first + 1; }
};

/// What is deleted when `shape` of `shapeCount` has been clicked. That shape itself stays.
Deletion deletionOf(int choice, int shape, int shapeCount) {
    // With five shapes and shape 2 clicked, "before" gives 0 to 1, "after" 3 to 4, and "others" 0
    // to 4. The last range still contains the clicked shape, which confirmDeletion() leaves out.
    if (choice == before)
        return { "Delete Before...", "Delete Before this shape ?",
                 " shapes before this one will be deleted.\n\n Press OK to proceed.", 0, shape - 1 };
    if (choice == after)
        return { "Delete After...", "Delete After this shape ?",
                 " shapes after this one will be deleted.\n\n Press OK to proceed.", shape + 1, shapeCount - 1 };
    return { "Delete Other shapes...", "Delete Other shapes ?",
             " other shapes will be deleted.\n\nPress OK to proceed.", 0, shapeCount - 1 };
}

}  // namespace

void KELO_SG_EDITOR_PROPS::askWhatToDelete() {
    const int shape = tiles.strip.clicked_index, count = tiles.count();
    if (isGridShape() || shape < 0 || shape >= count || count < 2) return;
    CustomPopupMenu menu;
    for (const int choice : { before, others, after }) {
        if (choice != before) menu.addSeparator();
        const Deletion deletion = deletionOf(choice, shape, count);
        // An item with nothing to delete is shown but disabled, such as "before" on the first
        // tile.
        menu.addItem(choice, juce::translate(deletion.item), deletion.count() > 0);
    }
    const juce::Component& target = *tiles.tile(shape);
    menu.area = getLocalArea(&target, target.getLocalBounds());
    context.prompts.showMenu(*this, menu, [this, shape, count](int choice) {
        if (choice != none) confirmDeletion(choice, shape, count);
    });
}

void KELO_SG_EDITOR_PROPS::confirmDeletion(int choice, int shape, int count) {
    const Deletion deletion = deletionOf(choice, shape, count);
    // The range of "others" includes the shape that stays, so the question names one less: 4 of 5.
    const int goingCount = deletion.count() - (choice == others ? 1 : 0);
    // Keeps the generator's identity by value, since current_sg may point to another copy when the
    // answer comes.
    const auto answer = [this, deletion, shape, count, generator = SG_ID(current_sg->settings)](bool isOk) {
        // A preset may have loaded another list while the question was open.
        if (!isOk || tiles.count() != count || current_sg->settings != generator) return;
        if (std::exchange(isListOutdated, true)) return;
        bool storesUndo = true;  // once for all of them
        // Goes from the last to the first, because each deletion moves the later shapes down by
        // one. To keep shape 2 of five it sends 4, 3, 1, 0, and only the 4 stores an undo step.
        // Upwards, deleting 0 would move the kept shape to place 1, where it would be deleted
        // next.
        for (int going = deletion.last; going >= deletion.first; --going)
            if (going != shape) post(command::DeleteShape{ generator, going, std::exchange(storesUndo, false) });
        requestCopy();
    };
    context.prompts.confirm(*this, juce::translate(deletion.title),
                            juce::translate("The ") + juce::String(goingCount) + juce::translate(deletion.ending),
                            answer);
}

void KELO_SG_EDITOR_PROPS::sendRates() {
    // Fetched before the check, so rates collected while the list is outdated are dropped and
    // can't reach another shape that has moved to the same place.
    const auto rates = tiles.takeRates();
    if (isListOutdated) return;
    for (const auto& [shape, speed] : rates) onSpeed(shape, speed);
}

void KELO_SG_EDITOR_PROPS::setMorphMode(int mode) {
    current_sg->settings.SG_SHAPE_MORPH_MODE = mode;
    tell(command::SetMorphMode{ current_sg->settings, mode });
}

// ------------------------------------------------------------------------------------------------ from the children

void KELO_SG_EDITOR_PROPS::handleCommandMessage(int command) {
    // Handled before the check for a generator, because a tool can be chosen without one.
    if (command >= C::pointEditor && command <= C::blockEditorAll) return chooseTool(command);
    // Without a generator only closing gets through. The cases below rely on this and use
    // current_sg unchecked.
    if (current_sg == nullptr) return command == C::close ? tellParent(*this, command) : void();
    const bool isFine = context.keys.isShiftDown();
    const SG_Settings& settings = current_sg->settings;
    switch (command) {
        case C::close:
        case C::functionEntered:
        case C::clipboardEntered:
        case C::buttonLeft:
            return tellParent(*this, command);
        case C::snapOn:
        case C::snapOff:
            return setSnap(command == C::snapOn);
        case C::gridXDown:
        case C::gridXUp:
            return setGrid(gridXButton, stepGrid(settings.SG_GRID_X, command == C::gridXUp, isFine));
        case C::gridYDown:
        case C::gridYUp:
            return setGrid(gridYButton, stepGrid(settings.SG_GRID_Y, command == C::gridYUp, isFine));
        case C::gridLinkOn:
        case C::gridLinkOff:
            return linkGrid(command == C::gridLinkOn);
        case C::morphOff:
        case C::morphEased:
        case C::morphLinear:
            return setMorphMode(command - C::morphOff);
        case C::plus:
        case C::plusRight:
            return addShape(command == C::plusRight);
        case C::deleteTile:
            return deleteClosedShape();
        case C::tilePicked:
            return selectShape(tiles.strip.clicked_index);
        case C::tileMenu:
            // Selects the clicked shape first, then asks, so the menu opens for the shape that is
            // being selected.
            selectShape(tiles.strip.clicked_index);
            return askWhatToDelete();
        case C::tileRate:
            return sendRates();
        case C::buttonHover:
            return showHelpOfButton();
        case C::morphKnobHover:
            return showHelp(overMorph, "SHAPE SELECT", "Morph (SHIFT to see points)");
        case C::plusHover:
            return showHelp(overAdd, "ADD NEW SHAPE", "Left=Copy / Right=Flat (Shift=high)");
        case C::stripHover:
            return showHelp(overStrip, "SHAPE MANAGER", "(Drag to exchange)");
        case C::closeHover:
            return showHelp(overClose, "CLOSE", "(Keyboard ESC if in pref)");
        case C::saveShape:  // has no button
            return letEditorAct({ command, ToolButton::editor });
        default:
            return letEditorAct(findToolCommand(command));
    }
}

void KELO_SG_EDITOR_PROPS::letEditorAct(const ToolButton::Command& command) {
    // Commands that belong to the panel itself are not passed on. The others go to the parent, and
    // then the tiles they affect respond: all of them, or the current shape's.
    if (command.actor == ToolButton::panel) return;
    tellParent(*this, command.id);
    if (command.actor == ToolButton::editorOnAll)
        for (int i = 0; i < tiles.count(); ++i) tiles.tile(i)->mark(0.5f);
    else if (auto* const tile = tiles.tile(current_sg->currentShape()))
        tile->flash();
}

CurveCaption KELO_SG_EDITOR_PROPS::captionOfHovered() const {
    return hovered_function >= 0 ? toolButtons()[static_cast<std::size_t>(hovered_function)].curveCaption()
                                 : CurveCaption();
}

void KELO_SG_EDITOR_PROPS::showHelpOfButton() {
    const auto found = std::ranges::find_if(buttons, [](const auto& each) { return each->isHovered(); });
    // Remains -1 when no button is hovered or the hovered one has no caption, which clears the
    // caption over the curve. The parent is told only when this value changes.
    int function = -1;
    if (found != buttons.end()) {
        const auto& [id, row] = std::pair((*found)->button_id, (*found)->row);
        showHelp(id, row.name, row.hint);
        if (row.curveCaption().plain.isNotEmpty()) function = id;
    }
    if (std::exchange(hovered_function, function) != function) tellParent(*this, C::captionChanged);
}

void KELO_SG_EDITOR_PROPS::showHelp(int id, const char* name, const char* hint) {
    constexpr int behindCurve = 100;  // the curve view's texts have the first numbers
    help.set_Current_Help(withKeysOfSystem(juce::translate(name) + "\n" + juce::translate(hint)), behindCurve + id);
}

// ------------------------------------------------------------------------------------------------ from the engine

void KELO_SG_EDITOR_PROPS::setRateDisplay(bool on) {
    rate_display = on;
    tiles.setRateDisplay(on);
}
void KELO_SG_EDITOR_PROPS::showSteps(float steps) {
    if (std::exchange(shown_steps, steps) != steps) repaint();
}
void KELO_SG_EDITOR_PROPS::flashTiles() {
    for (int i = 0; i < tiles.count(); ++i) tiles.tile(i)->refuse();
}
void KELO_SG_EDITOR_PROPS::flashTile(int index, bool strong) {
    tiles.flashTile(index, strong);
}
void KELO_SG_EDITOR_PROPS::markTile(int index) {
    if (auto* const tile = tiles.tile(index)) tile->mark();
}
void KELO_SG_EDITOR_PROPS::resetTile(int index) {
    if (auto* const tile = tiles.tile(index)) tile->refuse();
}
void KELO_SG_EDITOR_PROPS::setTile(int index, std::unique_ptr<KELO_SHAPE_Store> shape) {
    tiles.setTile(index, std::move(shape));
}
void KELO_SG_EDITOR_PROPS::showCaption(const juce::String& text) {
    // Keeps what follows the last colon, so "Morph: 0.50" shows as "0.50". A text without a colon
    // is shown whole.
    morph_holder.showText(text.fromLastOccurrenceOf(":", false, false).trim());
}

void KELO_SG_EDITOR_PROPS::set_Preference(int index, bool on) {
    if (index == Preference::mouseWheel) morph_holder.knob.wheelEnabled = on;
    if (index == Preference::hideMouse) morph_holder.knob.hideCursorOnDrag = on;
    // Despite its name this preference is also used by mouseWheelMove(), where it reverses the
    // steps of the grid.
    if (index == Preference::invertZoom) wheel_reversed = on;
}

void KELO_SG_EDITOR_PROPS::setFade(float level) {
    if (std::exchange(fade_level, level) != level) repaint();
}

// ------------------------------------------------------------------------------------------------ places

bool KELO_SG_EDITOR_PROPS::isMorphKnobHeld() const {
    return morph_holder.isHeld();
}

// The centres of three equal rows lie at 1/6, 3/6 and 5/6 of the height. A grid panel at y 100
// that is 300 high gives 150, 250 and 350.
std::array<int, 3> KELO_SG_EDITOR_PROPS::gridGuides() const {
    const int y = grid_panel.getY(), height = grid_panel.getHeight();
    return { y + height / 6, y + height / 2, y + 5 * height / 6 };
}

void KELO_SG_EDITOR_PROPS::resized() {
    const int width = getWidth(), height = getHeight();
    if (width < 1 || height < 1) return;
    const float h = static_cast<float>(height);
    const StripPlace place(width, height);
    // The strip's left edge is also the width left for the controls, so across() measures
    // fractions of that and not of the whole panel.
    const int top = place.strip.getY(), area = place.strip.getX();  // of the buttons
    const auto across = [area](float part) { return part * static_cast<float>(area); };
    tiles.strip.setBounds(place.strip);
    close_button.setBounds(place.close);

    // Ten rows fill the lower 85 percent. At a height of 1000 they start at 150 and are 85 high
    // each; the help takes the whole width of the fifth, from 490.
    const juce::Rectangle<float> grid(across(0.03f), 0.15f * h, across(0.952f), 0.85f * h);
    const float rowHeight = grid.getHeight() / 10.0f, gap = 0.015f * rowHeight;
    for (const auto& each : buttons) {
        const ToolButton::Cell& cell = each->row.cell;
        each->setBounds(juce::Rectangle<float>(grid.getX() + cell.start * grid.getWidth(),
                                               grid.getY() + static_cast<float>(cell.row) * rowHeight,
                                               cell.width * grid.getWidth(), rowHeight)
                            .reduced(gap, 1.2f * gap)
                            .toNearestInt());
    }
    help.setBounds(0, roundToInt(grid.getY() + 4.0f * rowHeight), area, roundToInt(rowHeight));

    // One row above them: the morph, how it melts, and one more shape.
    const float middle = static_cast<float>(top) + 0.042f * h;
    button(morphModeButton)
        .setBounds(juce::Rectangle<float>(across(0.5f), 0.06f * h)
                       .withCentre({ across(0.5f), middle })
                       .toNearestInt()
                       .expanded(1));
    morph_holder.setBounds(
        juce::Rectangle<float>(across(0.25f), 0.114f * h).withCentre({ across(0.115f), 0.104f * h }).toNearestInt());
    const float disc = 0.048f * h;
    // Placed so that the point 73 percent across the button, not its centre, lies at 0.88 of the
    // width. With a disc of 48 the button is 144 wide and its centre moves 33 to the left.
    add_button.setBounds(
        juce::Rectangle<float>(3.0f * disc, 1.34f * disc)
            .withCentre({ across(0.88f) - (0.73f - 0.5f) * 3.0f * disc, static_cast<float>(top) + 0.048f * h })
            .toNearestInt());

    // Read after the loop above has placed the snap button. The bottom edge is a public field that
    // is used here alone, so a new value takes effect at the next resized().
    const int gridTop = button(snapButton).getY();
    grid_panel_width = area;
    grid_panel.setBounds(0, gridTop, area, std::max(0, grid_panel_bottom - gridTop));
}

void KELO_SG_EDITOR_PROPS::paint(juce::Graphics& g) {
    g.fillAll(juce::Colours::black);
    if (current_sg == nullptr) return;
    const int top = 7 * getHeight() / 100;
    juce::String caption = juce::String(shown_steps, 2);
    // Zero steps means that the name is shown: the label up to its first colon, then without its
    // last underscore and what follows. "A_B_1:x" becomes "A_B". Other values are shown with two
    // decimals, 7.5 as "7.50".
    if (shown_steps == 0.0f) {
        caption = juce::String::fromUTF8(current_sg->looks->SG_FINAL_LABEL).upToFirstOccurrenceOf(":", false, false);
        if (caption.containsChar('_')) caption = caption.upToLastOccurrenceOf("_", false, false);
    }
    g.setColour(juce::Colours::white.withAlpha(0.88f));
    g.setFont(editorFont(FontRole::caption, 0.67f * static_cast<float>(top)).withExtraKerningFactor(0.04f));
    g.drawText(caption.toUpperCase(), 0, 0, getWidth() - 10 * top / 6, top, juce::Justification::centred);

    if (grid_panel.isVisible()) {
        const auto place = juce::Rectangle<int>(0, top, tiles.strip.getX(), grid_panel.getY() - top);
        g.setColour(juce::Colours::orange.interpolatedWith(juce::Colours::yellow, 0.5f));
        g.setFont(editorFont(FontRole::text, 0.55f * static_cast<float>(place.getHeight())));
        g.drawFittedText("WAVLOOM SESSION", place, juce::Justification::centred, 1, 0.7f);
    }
}

void KELO_SG_EDITOR_PROPS::paintOverChildren(juce::Graphics& g) {
    // Drawn over the children so that they fade too. The level starts at 1, so the panel is black
    // until setFade() lowers it.
    if (fade_level > 0.0f) g.fillAll(juce::Colours::black.withAlpha(std::min(fade_level, 1.0f)));
}

}  // namespace tovex

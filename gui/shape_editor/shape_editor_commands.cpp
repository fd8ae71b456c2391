// What the buttons of the shape editor do.
#include "gui/shape_editor/shape_editor.h"

#include "engine/chain/messages/drawing_messages.h"
#include "engine/chain/messages/grid_messages.h"
#include "engine/chain/messages/shape_messages.h"
#include "engine/dsp/toolbox/notices.h"
#include "engine/shapes/shape_files.h"
#include "gui/window/editor_command.h"

#include <algorithm>
#include <iterator>

namespace tovex {
namespace {

// A command in this table is handled by setMode. Both block commands lead to the same mode, and
// setMode tells them apart by the command itself.
constexpr std::pair<int, int> modesByCommand[] = {
    { EditorCommand::pointEditor, PencilMode::point },    { EditorCommand::linePencil, PencilMode::line },
    { EditorCommand::stepPencil, PencilMode::step },      { EditorCommand::decayPencil, PencilMode::decay },
    { EditorCommand::attackPencil, PencilMode::attack },  { EditorCommand::blockEditor, PencilMode::block },
    { EditorCommand::blockEditorAll, PencilMode::block },
};

constexpr std::size_t mostShapes = SG::maxShapes;

}  // namespace

// Looks for a function of the curve first, then for a drawing mode, and only then goes through the
// single commands. Commands that it doesn't know are ignored.
void KELO_SG_EDITOR_COMMON::handleCommandMessage(int command) {
    using C = EditorCommand;
    CurveTools& tools = CURVE_GL->tools;
    if (const auto function = findToolCommand(command).function) return apply(*function);
    if (std::ranges::find(modesByCommand, command, &std::pair<int, int>::first) != std::end(modesByCommand))
        return setMode(command);

    switch (command) {
        case C::close:
            // With the browser open, the first close only leads back to the curve. The next one
            // ends the edit and goes to the parent.
            if (is_showing_load) return closeBrowser();
            finishEdit();
            return tellParent(*this, C::close);
        case C::rightClick:
        case C::rightClickAll:
            // A right click switches between points and blocks: from any other mode it leads to
            // points, from points to blocks. It goes through the tool panel, so the mode changes
            // when the command comes back.
            if (tools.sheet.editMode != PencilMode::point) return tellToolPanel(C::pointEditor);
            return tellToolPanel(command == C::rightClick ? C::blockEditor : C::blockEditorAll);
        case C::snapOn:
        case C::snapOff:
            if (SG_Current == nullptr) return;
            SG_Current->settings.SG_GRID_SNAP = command == C::snapOn ? 1 : 0;
            return CURVE_GL->followGenerator(*SG_Current);
        case C::gridChanged:
            if (SG_Current != nullptr) CURVE_GL->followGenerator(*SG_Current);
            return;
        case C::gridXUpFromCurve:
            return tellToolPanel(C::gridXUp);
        case C::gridXDownFromCurve:
            return tellToolPanel(C::gridXDown);
        case C::functionEntered:
        case C::clipboardEntered:
        case C::buttonLeft:
            return CURVE_GL->previewFunctions(command != C::buttonLeft);
        case C::captionChanged:
            return CURVE_GL->showCaption(PROPS->captionOfHovered());
        case C::copy:
            return copy();
        case C::paste:
            return paste();
        case C::saveShape:
        case C::saveMorph:
            return save(command == C::saveMorph);
        case C::undo:
            return undo();
        case C::redo:
            return redo();
        case C::optimizeMorphs:
            if (context.keys.isShiftDown()) return chopAllOnGrid();
            // The engine works on its own shapes, so the last stroke has to be in the queue before
            // the command that changes them all.
            finishEdit();
            if (SG_Current != nullptr) post(command::OptimizeMorphs{ SG_Current->settings, context.keys.isAltDown() });
            return;
        case C::simplifyMorphs:
            finishEdit();
            if (SG_Current != nullptr) post(command::SimplifyMorphs{ SG_Current->settings });
            return;
        case C::openBrowser:
            return openBrowser();
        case C::reloadBrowser:
            return LOAD->Load_All_Shapes();
        case C::browserLoaded:
            post(command::RefreshShapeEditor{});
            // The panel gets this as a posted message, so the browser is closed and the curve laid
            // out before the mode is set.
            tellToolPanel(C::pointEditor);  // as the engine does
            return closeBrowser();
        case C::gridAdd:
        case C::gridRecall:
            return startGridEditor(command == C::gridRecall);
        case C::flashTiles:
            PROPS->flashTiles();
            return;
        case C::helpZoneChanged:
            // A zone without a text leaves the help that is already there.
            if (const juce::String text = helpOfZone(CURVE_GL->helpZone()); text.isNotEmpty())
                PROPS->help.set_Current_Help(text, CURVE_GL->helpZone());
            return;
        case C::flashFunctions:
            return CURVE_GL->flashFunctions();
        case C::stampChanged:
            tools.pencils.stamp = PROPS->stamp;
            return;
        default:
            return;
    }
}

void KELO_SG_EDITOR_COMMON::tellToolPanel(int command) {
    // The message is delivered later, so nothing has changed yet when this returns.
    PROPS->postCommandMessage(command);  // lights its button and sends the command back
}

void KELO_SG_EDITOR_COMMON::setMode(int command) {
    // The result isn't compared with the end of the table, so only commands found there may come
    // here, as handleCommandMessage makes sure.
    const auto* const found = std::ranges::find(modesByCommand, command, &std::pair<int, int>::first);
    // Behind the grid editor the curve keeps its tool, but the rate display follows the button all
    // the same.
    if (CURVE_GL->isActive()) {
        CURVE_GL->tools.setMode(found->second, command == EditorCommand::blockEditorAll);
        CURVE_GL->toolHasChanged();
    }
    PROPS->setRateDisplay(found->second == PencilMode::block);
}

void KELO_SG_EDITOR_COMMON::apply(ShapeFunction function) {
    if (!CURVE_GL->isActive() || SG_Current == nullptr) return;
    // The function needs a real shape to work on, so a mixture on show is replaced by the nearest
    // shape first.
    openMixedShape();
    const SlotValues& slots = SG_Current->settings.SGC_GUI_CURRENT_IN;
    CURVE_GL->tools.apply(function, { context.keys.isShiftDown(), slots[InputSlot::sync], slots[InputSlot::rate] });
    CURVE_GL->editedByCommand();
}

// --- Undo and redo

void KELO_SG_EDITOR_COMMON::undo() {
    // Single strokes come first. When they are used up, the engine's earlier list is offered,
    // after a question, since that changes all shapes. With neither, the curve flashes.
    if (stepThroughStrokes(false)) return;
    if (hasEarlierList) return askToUndoAll();
    CURVE_GL->flash(ViewFlash::refused);
}

void KELO_SG_EDITOR_COMMON::redo() {
    if (stepThroughStrokes(true)) return;
    // The true asks for the later list instead of the earlier one. Unlike UNDO, this asks no
    // question.
    if (hasLaterList && SG_Current != nullptr) return post(command::UndoShapes{ SG_Current->settings, true });
    CURVE_GL->flash(ViewFlash::refused);
}

/// To the next stroke, on any shape of the list. False when there is none.
bool KELO_SG_EDITOR_COMMON::stepThroughStrokes(bool isForward) {
    // A stroke that is still being drawn has to be finished and sent first, so that it is the one
    // that UNDO takes back.
    finishEdit();
    CurveTools& tools = CURVE_GL->tools;
    for (;;) {
        const DrawnShape* const stroke = isForward ? tools.sheet.strokes->nextRedo() : tools.sheet.strokes->nextUndo();
        if (stroke == nullptr || SG_Current == nullptr) return false;
        // The history covers the whole list, so the next stroke may be on another shape. That
        // shape is opened first, because the tools change only the one they hold.
        if (stroke->place != editedIndex || CURVE_GL->showsMorph()) selectShape(stroke->place);
        const KELO_SHAPE before = tools.sheet.editedShape;
        // If this leaves the curve as it was, the loop goes on to the next entry, so that one
        // press always shows a change or reports that there is none.
        isForward ? tools.redo() : tools.undo();
        // When the engine refused a stroke, since the list was changing, there is nothing to take back.
        if (!isSameCurve(before, tools.sheet.editedShape)) break;
    }
    CURVE_GL->editedByCommand();
    return true;
}

void KELO_SG_EDITOR_COMMON::askToUndoAll() {
    context.prompts.confirm(*this, juce::translate("Undo Last Action on Multiple Shapes?"),
                            juce::translate("Press OK to undo the action globally on all shapes."), [this](bool isOk) {
                                // The answer comes later, and by then the list or the generator
                                // may be gone, so both are tested again.
                                if (isOk && hasEarlierList && SG_Current != nullptr)
                                    post(command::UndoShapes{ SG_Current->settings });
                            });
}

// --- Clipboard and files

void KELO_SG_EDITOR_COMMON::copy() {
    openMixedShape();
    CurveTools& tools = CURVE_GL->tools;
    // Taken now, so that the flash marks what was copied even if the selection has changed once
    // the file is written.
    const CurveRange range = tools.copyRange();
    const KELO_SHAPE_Store part = tools.copy();
    // An empty selection leaves the clipboard as it is.
    if (part.segments.empty()) return;
    context.files.run(
        *this, [part] { return saveShape(shapeClipboard(), part); },
        [this, range](bool isSaved) {
            if (isSaved)
                CURVE_GL->flashRange(range);
            else
                CURVE_GL->flash(ViewFlash::refused);
        });
}

void KELO_SG_EDITOR_COMMON::paste() {
    // This may load another shape and raise shownShape, so it has to come before the number is
    // captured below.
    openMixedShape();
    context.files.run(
        *this, [] { return Load_Current_Shape_from_Clipboard(); },
        [this, shown = shownShape](std::unique_ptr<KELO_SHAPE_Store> shape) {
            // If another shape was loaded while the clipboard was being read, the paste is dropped
            // instead of landing on the wrong curve.
            if (shape == nullptr || shape->segments.empty() || shown != shownShape) return;
            openMixedShape();  // the host may have moved on
            CurveTools& tools = CURVE_GL->tools;
            tools.paste(*shape);
            CURVE_GL->flashRange(tools.copyRange());
            CURVE_GL->editedByCommand();
        });
}

void KELO_SG_EDITOR_COMMON::save(bool allShapes) {
    if (editedStore() == nullptr) return;
    finishEdit();
    // Copied after the gesture has ended, so the last stroke is in it. The job works on its own
    // copy, and later drawing doesn't reach the files.
    const auto saved = allShapes ? SG_Current->SG_LFO_SHAPE : std::vector{ *editedStore() };
    context.files.run(
        *this,
        [saved, mode = SG_Current->settings.SG_MODE] {
            const juce::File set = newShapeSet(mode);
            const auto fileOf = [&set](std::size_t i) {
                return juce::File(set.getFullPathName() + "_" + juce::String(static_cast<int>(i)) + ".xml");
            };
            // The files end in _0.xml, _1.xml and so on, and a single shape gets _0. If number 2
            // fails, 0 and 1 are deleted again.
            for (std::size_t i = 0; i < saved.size(); ++i)
                if (!saveShape(fileOf(i), saved[i])) {  // half a set would be a different set
                    for (std::size_t k = 0; k < i; ++k) fileOf(k).deleteFile();
                    tellUnwritten("Couldn't Save Curves", set.getParentDirectory());
                    return false;
                }
            return true;
        },
        [this](bool isSaved) {
            if (!isSaved) return CURVE_GL->flash(ViewFlash::refused);
            // Marking the whole cycle, 0 to 1, shows that the files have been written.
            CURVE_GL->tools.sheet.highlight({ 0.0f, 1.0f });
            CURVE_GL->repaint();
        });
}

void KELO_SG_EDITOR_COMMON::chopAllOnGrid() {
    if (editedStore() == nullptr) return;
    finishEdit();
    // The shapes on screen stay as they are: the result is made in a second copy and posted to the
    // engine.
    auto chopped = std::make_unique<SG>(*SG_Current);
    // A grid of 0 columns counts as one.
    for (KELO_SHAPE_Store& shape : chopped->SG_LFO_SHAPE)
        shape.chop_on_grid_keep_vertical(std::max(1, SG_Current->settings.SG_GRID_X), &CURVE_GL->tools.sheet.curves);
    chopped->Update_Morph();
    // The last shape is copied out here because the next line gives the chopped list away, and the
    // pointer is null after that.
    context.files.run([last = chopped->SG_LFO_SHAPE.back()] { (void)saveShape(shapeClipboard(), last); });
    post({ command::ReplaceShapes{ SG_Current->settings }, CommandPayload(std::move(chopped)) });
}

// --- The other screens

void KELO_SG_EDITOR_COMMON::openBrowser() {
    if (is_showing_load) return;
    finishEdit();
    // Set before the calls below, since resized reads it to hide the curve and the tools and to
    // show the browser.
    is_showing_load = true;
    LOAD->open();  // reads the files each time: other windows save curves, too
    PROPS->requestCopy();
    PROPS->update_visible_elements();
    resized();
    repaint();
}

void KELO_SG_EDITOR_COMMON::closeBrowser() {
    // Does nothing when the browser isn't open, so visibilityChanged can call it without a test.
    if (!std::exchange(is_showing_load, false)) return;
    PROPS->update_visible_elements();
    resized();
    repaint();
}

void KELO_SG_EDITOR_COMMON::startGridEditor(bool recalls) {
    if (SG_Current == nullptr) return;
    finishEdit();
    const bool adds = context.keys.isShiftDown();
    // Only adding a shape can exceed the limit, so a full list can still get a grid in place of a
    // shape. This test also comes before a recall when Shift is held.
    if (adds && SG_Current->SG_LFO_SHAPE.size() >= mostShapes) return post(command::RefuseShape{});
    if (recalls) return WLM_SCREEN->WLM_Recall(false);
    post(command::StartGrid{ .generator = SG_Current->settings, .adds = adds });
}

}  // namespace tovex

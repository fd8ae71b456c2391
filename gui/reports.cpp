// Which panel gets which report of the engine, with one row for each report.

#include "engine/chain/messages/grid_messages.h"
#include "engine/chain/messages/handler.h"
#include "engine/chain/messages/midi_messages.h"
#include "engine/chain/messages/panel_messages.h"
#include "engine/chain/messages/preset_messages.h"
#include "engine/chain/messages/shape_messages.h"
#include "engine/chain/messages/view_messages.h"
#include "engine/dsp/toolbox/foreign_text.h"
#include "gui/main_panel.h"
#include "gui/window/editor_command.h"

#include <array>

namespace tovex {
namespace {

using Main = KELO_GUI_MAIN;

// Moves the object out of the record, so the caller owns it from here on. Use payload.get instead
// where the record should keep it.
template <typename Object>
std::unique_ptr<Object> payloadOf(COMMAND_POST& record) {
    return record.payload.take<Object>();
}

// The shape editor exists once it has been opened.
template <typename Action>
void withEditor(Main& main, Action&& action) {
    // Without an editor the action is skipped and not made up for later, so whatever has to
    // outlast that goes into main's generator first, as in changeShape.
    if (auto* const editor = main.shapeEditor()) action(*editor);
}
template <typename Action>
void withTools(Main& main, Action&& action) {
    withEditor(main, [&](auto& editor) { action(*editor.PROPS); });
}
// Runs the action twice, first on PROPS and then on LOAD. It must therefore compile for both types
// and must not move away anything that the second run needs.
template <typename Action>
void withTilePanels(Main& main, Action&& action) {
    withEditor(main, [&](auto& editor) {
        action(*editor.PROPS);
        action(*editor.LOAD);
    });
}
template <typename Action>
void withGrid(Main& main, Action&& action) {
    withEditor(main, [&](auto& editor) { action(*editor.WLM_SCREEN); });
}

// ------------------------------------------------------------------------------------------------ presets

PresetDesk& deskOf(Main& main) {
    return main.presetPanel.presetDesk();
}

// The lock is passed on one higher than reported, so lockMode 0 becomes 1. showPreset gives the
// view the same sum, and the two have to stay equal. The named fields must keep the order in which
// PresetPanelState declares them.
PresetPanelState stateOf(const report::PresetPanel& panel, const COMMAND_POST& record) {
    return { .name = textFromBytes(record.text.c_str()),
             .edited = panel.isEdited,
             .helpOpen = panel.isHelpOpen,
             .settingsOpen = panel.isSettingsOpen,
             .layout = panel.meterLayout,
             .lock = panel.lockMode + 1,
             .learnOn = panel.isLearning,
             .favourite = panel.isFavourite,
             .sound = panel.sound };
}

void showPreset(Main& main, const report::PresetPanel& panel, COMMAND_POST& record) {
    main.presetPanel.set_PRESET(stateOf(panel, record));
    main.view.setLockMode(panel.lockMode + 1);
}

// ------------------------------------------------------------------------------------------------ the face

void showInput(Main& main, const report::InputLevel& level) {
    main.presetPanel.meter(KELO_VUMETER::input).setLevels(level.left, level.right);
    main.presetPanel.meter(KELO_VUMETER::input).setHostStopped(level.isStopped);
    // The view is told whether the transport runs, the meter above whether it has stopped, hence
    // the negation here only.
    main.view.setTransport(!level.isStopped, level.isSynced);
}

void showOutput(Main& main, const report::OutputLevel& level) {
    main.presetPanel.meter(KELO_VUMETER::output).setLevels(level.left, level.right);
}

void showMidiMap(Main& main, const report::MidiMap& report, COMMAND_POST& record) {
    auto map = payloadOf<std::vector<MIDIMAP_Structure>>(record);
    // Without a map the whole report is dropped, including its learning flag, so panel and view
    // can't disagree about it.
    if (map == nullptr) return;
    // The size has to be read before the next line moves the map's contents into the view.
    main.presetPanel.setLearning(report.isLearning, report.keepsMap, report.asksToKeep, static_cast<int>(map->size()));
    main.view.setLearning(report.isLearning, std::move(*map));
}

void showKnobUndo(Main& main, const report::KnobUndo& undo) {
    main.presetPanel.setKnobUndo(undo.undoCount > 0, undo.redoCount > 0);
}

void changePreference(Main& main, const report::PreferenceChanged& changed) {
    main.setPreference(changed.preference, changed.isOn);
    main.view.set_Preference(changed.preference, changed.isOn, true);
}

// ------------------------------------------------------------------------------------------------ the shape editor

void openGenerator(Main& main, const report::GeneratorOpened& opened, COMMAND_POST& record) {
    auto generator = payloadOf<SG>(record);
    // Without a payload the editor isn't even opened, and the generator that main has stays in
    // place.
    if (generator == nullptr) return;
    main.showShapeEditor(true);
    main.setGenerator(std::move(generator), opened.lastStroke, opened.loads, opened.lists);
}

/// Without an editor, the copy is kept for when it opens.
template <typename Report>
void updateGenerator(Main& main, const Report& changed, COMMAND_POST& record) {
    // Passes the copy and its last stroke only; openGenerator and the row for GeneratorSent also
    // hand over loads and lists.
    main.setGenerator(payloadOf<SG>(record), changed.lastStroke);
}

/// Null for a shape that the copy doesn't have.
KELO_SHAPE_Store* shapeAt(Main& main, int index) {
    // The result points into main's own generator, so it must not be kept beyond the current
    // report: a later setGenerator may replace what it points to.
    SG* const generator = main.generator();
    if (generator == nullptr || index < 0 || index >= static_cast<int>(generator->SG_LFO_SHAPE.size())) return nullptr;
    return &generator->SG_LFO_SHAPE[static_cast<std::size_t>(index)];
}

// Tells whether the editor already holds a later stroke for this shape than the report knows of.
// Such a report is out of date and would take the player's last stroke back. Without an editor the
// answer is false and the report counts.
template <typename Report>
bool hasNewerStroke(Main& main, const Report& changed) {
    const auto* const editor = main.shapeEditor();
    return editor != nullptr && editor->hasNewerStroke(changed.shape, changed.lastStroke);
}

template <typename Report>
void changeShape(Main& main, const Report& changed, COMMAND_POST& record) {
    // The payload is taken before the checks, so a refused shape is freed when the method returns.
    const auto newShape = payloadOf<KELO_SHAPE_Store>(record);
    KELO_SHAPE_Store* const shape = shapeAt(main, changed.shape);
    if (newShape == nullptr || shape == nullptr || hasNewerStroke(main, changed)) return;
    // Swapping the contents leaves the shape at its address within the generator; the old contents
    // go away with newShape.
    std::swap(*shape, *newShape);
    withEditor(main, [&](auto& open) { open.shapeChanged(changed.shape); });
}

void changeSpeed(Main& main, const report::ShapeSpeed& changed) {
    KELO_SHAPE_Store* const shape = shapeAt(main, changed.shape);
    // Same checks as in changeShape, but the report carries just a number and the rest of the
    // shape stays untouched.
    if (shape == nullptr || hasNewerStroke(main, changed)) return;
    shape->speed = changed.speed;
    withEditor(main, [&](auto& editor) { editor.shapeChanged(changed.shape); });
}

void moveMorph(Main& main, const report::MorphPosition& morph) {
    if (main.generator() == nullptr) return;
    main.generator()->set_morph_position(morph.position);
    // Comes after the new position is set, so that the editor resets against the generator's
    // current state.
    withEditor(main, [](auto& editor) { editor.reset_SG_SHAPE_SELECT(); });
}

void showMorph(Main& main, const report::MorphedShape& morph, COMMAND_POST& record) {
    auto shape = payloadOf<KELO_SHAPE_Store>(record);
    // Null is a proper value here: it tells the editor that there is no shape in between to show.
    if (morph.standsOnShape) shape = nullptr;
    withEditor(main, [&](auto& editor) { editor.showMorph(std::move(shape)); });
}

void flashEditor(Main& main, ViewFlash kind) {
    // Stricter than withEditor: an editor that exists but is closed doesn't flash.
    if (main.isShapeEditorOpen()) main.shapeEditor()->flash(kind);
}

void showSlotValues(Main& main, const report::SlotValues&, COMMAND_POST& record) {
    // Only looks at the values, which stay in the record, so the editor must not hold on to the
    // reference after showLive.
    const auto* const values = record.payload.get<SG_EDITOR_SGC_FOR_GUI_UPDATE>();
    if (values != nullptr) withEditor(main, [&](auto& editor) { editor.showLive(*values); });
}

// ------------------------------------------------------------------------------------------------ the table

struct ReportRow {
    int code;
    // A plain function pointer, so a handler can't capture anything and gets all it needs from
    // main and the record.
    void (*show)(Main& main, COMMAND_POST& record);
    bool waitsForGesture = false;  // it would replace what the player is drawing
};

// Makes a row from the handler alone: the report type in its signature settles the code. That is
// why handlers name a report type even when they don't use the report.
template <auto show>
constexpr ReportRow at() {
    return { codeHandledBy<show>, handle<show> };
}
// For reports that replace or change the shapes being drawn. They are put off until the gesture is
// over, and keep their order among themselves.
template <auto show>
constexpr ReportRow afterGesture() {
    return { codeHandledBy<show>, handle<show>, true };
}

// The order of the rows has no effect, since they are looked up by code. To handle another report,
// add a row here; its code must lie between firstReport and lastReport.
constexpr ReportRow rows[] = {
    at<[](Main& m, const report::ViewProportion& r) { m.setProportion(r.widthToHeight); }>(),
    at<[](Main& m, const report::ThemeChanged& r) { m.setTheme(r.theme); }>(),
    at<changePreference>(),

    at<[](Main& m, const report::FactoryPresetsInstalled& r) { deskOf(m).presetsInstalled(r.failures); }>(),
    at<[](Main& m, const report::PresetSaved&, COMMAND_POST& record) { deskOf(m).saveAnswered(std::move(record)); }>(),
    at<[](Main& m, const report::PresetAdded&) { deskOf(m).refreshList(); }>(),
    at<[](Main& m, const report::PresetNotSaved&, COMMAND_POST& record) {
        deskOf(m).saveAnswered(std::move(record));
    }>(),
    at<[](Main& m, const report::PresetLoaded& r, COMMAND_POST& record) {
        if (!r.isKept) m.view.presetLoaded();
        deskOf(m).presetLoaded(r, textFromBytes(record.text.c_str()));
    }>(),
    at<[](Main& m, const report::PresetMoved&) { deskOf(m).presetMoved(); }>(),
    at<[](Main& m, const report::PresetNotLoaded& r) { deskOf(m).loadFailed(r); }>(),
    at<[](Main& m, const report::PresetEdited&) { deskOf(m).showEdited(); }>(),
    at<showPreset>(),
    at<[](Main& m, const report::SnapshotsShown& r) { m.presetPanel.showSnapshots(r.last); }>(),
    at<[](Main& m, const report::SnapshotSet& r, COMMAND_POST& record) {
        // Without a shape the snapshot stays as it is.
        if (auto shape = payloadOf<KELO_SHAPE_Store>(record)) m.presetPanel.setSnapshot(r.snapshot, std::move(shape));
    }>(),

    at<showInput>(),
    at<showOutput>(),
    at<[](Main& m, const report::ElementsBuilt&, COMMAND_POST& record) {
        if (auto list = payloadOf<ElementList>(record)) m.view.set_FFX_List_And_Rebuilt_OPENGL(std::move(list));
    }>(),
    at<[](Main& m, const report::ElementMoved& r, COMMAND_POST& record) {
        m.view.set_FFX_UPDATE_OPENGL(r, payloadOf<KELO_SHAPE_Store>(record));
    }>(),
    at<[](Main& m, const report::CurveTrail& r, COMMAND_POST& record) {
        m.view.set_FFX_UPDATE_WTS_OPENGL(r.element, payloadOf<KELO_SHAPE_Store>(record));
    }>(),
    at<[](Main& m, const report::ElementVisible& r) { m.view.setShown(r.element, r.isVisible); }>(),
    at<[](Main& m, const report::ValueText& r, COMMAND_POST& record) {
        m.view.set_FFX_Label_Value(r.element, record.text.c_str(), r.isEditing);
    }>(),
    at<[](Main& m, const report::SelectorsMoved&) { m.view.update_HIDE_SHOW_FFX(); }>(),
    at<showKnobUndo>(),
    at<showMidiMap>(),
    at<[](Main& m, const report::MidiActivity&) { m.presetPanel.midiActivity(); }>(),

    afterGesture<openGenerator>(),
    afterGesture<updateGenerator<report::GeneratorChanged>>(),
    afterGesture<[](Main& m, const report::GeneratorSent& r, COMMAND_POST& record) {
        m.setGenerator(payloadOf<SG>(record), r.lastStroke, r.loads, r.lists, r.settings);
    }>(),
    afterGesture<changeShape<report::ShapeChanged>>(),
    afterGesture<changeShape<report::ShapeReplaced>>(),
    afterGesture<changeSpeed>(),
    at<[](Main& m, const report::ShapeEditorClosed&) { m.showShapeEditor(false); }>(),
    at<[](Main& m, const report::ShapeHistoryChanged& r) {
        withEditor(m, [&](auto& editor) { editor.setLists(r.hasEarlier, r.hasLater); });
    }>(),
    at<[](Main& m, const report::ZoomWindow& r) {
        withEditor(m, [&](auto& editor) { editor.armZoom(r.from, r.to, r.isByWheel); });
    }>(),
    at<showMorph>(),
    at<[](Main& m, const report::MorphDragBegan&) { withEditor(m, [](auto& editor) { editor.endMorph(); }); }>(),
    at<[](Main& m, const report::MorphDragEnded&) { withEditor(m, [](auto& editor) { editor.endMorph(); }); }>(),
    afterGesture<moveMorph>(),  // otherwise an older copy that is still waiting would undo it
    at<showSlotValues>(),
    at<[](Main& m, const report::SlotText&, COMMAND_POST& record) {
        withTools(m, [&](auto& tools) { tools.showCaption(textFromBytes(record.text.c_str())); });
    }>(),
    at<[](Main& m, const report::FlashGrid&) {
        // The flash needs an open editor, while the tools are restored even if it exists but is
        // closed.
        flashEditor(m, ViewFlash::begun);
        withTools(m, [](auto& tools) { tools.restore_from_clicked(); });
    }>(),
    at<[](Main& m, const report::FlashEdit&) { flashEditor(m, ViewFlash::refused); }>(),
    at<[](Main& m, const report::FlashListFull&) {
        flashEditor(m, ViewFlash::refused);
        // The message is delivered later by the message loop, so the tiles flash after this report
        // has been dealt with.
        withEditor(m, [](auto& editor) { editor.postCommandMessage(EditorCommand::flashTiles); });
    }>(),

    at<[](Main& m, const report::TileFlashed& r) {
        withTilePanels(m, [&](auto& panel) { panel.flashTile(r.tile, r.isStrong); });
    }>(),
    at<[](Main& m, const report::TileMarked& r) { withTools(m, [&](auto& tools) { tools.markTile(r.tile); }); }>(),
    at<[](Main& m, const report::TileReset& r) { withTools(m, [&](auto& tools) { tools.resetTile(r.tile); }); }>(),
    at<[](Main& m, const report::TileSet& r, COMMAND_POST& record) {
        const auto shape = payloadOf<KELO_SHAPE_Store>(record);
        if (shape == nullptr) return;
        // Each panel gets its own copy, because the action runs once per panel and moving the
        // shape would leave nothing for the second.
        withTilePanels(m, [&](auto& panel) { panel.setTile(r.tile, std::make_unique<KELO_SHAPE_Store>(*shape)); });
    }>(),

    at<[](Main& m, const report::GridRecall& r) {
        withGrid(m, [&](auto& grid) { grid.setRecall(r.codes, r.level); });
    }>(),
    at<[](Main& m, const report::GridRateChosen& r) { withGrid(m, [&](auto& grid) { grid.flashRate(r.choice); }); }>(),
};

// Both ends belong to the range, hence the + 1 in the table's size. A report with a higher code
// needs a higher lastReport.
constexpr int firstReport = firstCommandCode, lastReport = 578;

// Built at compile time, with null for each code that has no row. If two rows shared a code, the
// later one would win; a row outside the range would stop the build.
constexpr auto table = [] {
    std::array<const ReportRow*, lastReport - firstReport + 1> byCode{};
    for (const ReportRow& row : rows) byCode[static_cast<std::size_t>(row.code - firstReport)] = &row;
    return byCode;
}();

// Null both for a code outside the range and for one within it that has no row.
const ReportRow* findReport(int code) {
    return code >= firstReport && code <= lastReport ? table[static_cast<std::size_t>(code - firstReport)] : nullptr;
}

}  // namespace

// Shows the reports in the order they came, except that rows marked waitsForGesture are kept in
// waitingReports while the player draws. Those are shown at the start of the first later call that
// finds no gesture, not at the moment the gesture ends.
void KELO_GUI_MAIN::COMMAND_execute_GUI_POST(std::vector<CommandRecord>& reports) {
    // Asked anew each time, as a handler may open or close the editor in the middle of the loop.
    const auto isDrawing = [this] { return isShapeEditorOpen() && sgEditor->isInGesture(); };
    // The exchange empties waitingReports before the first handler runs. The row needs no check
    // for null, since only records with a row are put there.
    if (!isDrawing())
        for (const auto& record : std::exchange(waitingReports, {})) findReport(record->code)->show(*this, *record);
    // Skips empty records, those no longer pending and those without a row.
    for (CommandRecord& record : reports) {
        const ReportRow* const row = record != nullptr && record->pending ? findReport(record->code) : nullptr;
        if (row == nullptr) continue;
        // Once one report waits, later ones of this kind must wait too, even if the gesture has
        // ended meanwhile. Otherwise an older shape, shown at the next call, would overwrite a
        // newer one.
        if (row->waitsForGesture && (isDrawing() || !waitingReports.empty()))
            waitingReports.push_back(std::move(record));
        else
            row->show(*this, *record);
    }
    // The waiting records were moved out above, so clearing the list doesn't touch them.
    reports.clear();
}

}  // namespace tovex

// The shape editor: which generator is open, its list of shapes, their tiles, and its input slots.
//
// The editor numbers its strokes. `lastStroke` is the newest one that a report already contains, so that the editor
// can apply newer ones again to what it receives. `loads` counts the presets and projects that have been loaded,
// `lists` the changes of the list of shapes.
#pragma once

#include "engine/shapes/sg.h"

#include <array>
#include <cstdint>

namespace tovex::report {

// --- The generator that is open

/// Payload: SG. Opens the editor, or refreshes everything in it after a load.
struct GeneratorOpened {
    static constexpr int code = 543;
    float screenPart = 0.0f, followScreenPart = 0.0f;  // the view's share of the editor, by the generator's mode
    int lastStroke = 0, loads = 0, lists = 0;
};

/// Payload: SG, after an edit.
struct GeneratorChanged {
    static constexpr int code = 545;
    int lastStroke = 0;
};

/// Payload: SG, as an answer to RequestGenerator.
struct GeneratorSent {
    static constexpr int code = 546;
    int lastStroke = 0, loads = 0, lists = 0;
    int settings = 0;  // of the request
};

struct ShapeEditorClosed {
    static constexpr int code = 575;
};

/// Whether UNDO and REDO can restore another list of shapes, once no strokes on this one are left.
struct ShapeHistoryChanged {
    static constexpr int code = 555;
    bool hasEarlier = false, hasLater = false;
};

/// The part of the curve that the editor shows at first.
struct ZoomWindow {
    static constexpr int code = 564;
    float from = 0.0f, to = 1.0f;
    bool isByWheel = false;
};

// --- Single shapes

/// Payload: KELO_SHAPE_Store, for the editor's copy of the generator.
struct ShapeChanged {
    static constexpr int code = 549;
    int shape = 0;
    int lastStroke = 0;
};

/// Payload: KELO_SHAPE_Store, for the copy and for the curve that is being edited.
struct ShapeReplaced {
    static constexpr int code = 570;
    int shape = 0;
    int lastStroke = 0;
};

struct ShapeSpeed {
    static constexpr int code = 569;
    int shape = 0;
    float speed = 1.0f;
    int lastStroke = 0;
};

// --- Tiles, one a shape

struct TileFlashed {
    static constexpr int code = 502;
    int tile = 0;
    bool isStrong = false;
};

struct TileMarked {
    static constexpr int code = 503;
    int tile = 0;
};

struct TileReset {
    static constexpr int code = 504;
    int tile = 0;
};

struct TilesCleared {
    static constexpr int code = 505;
};

/// Payload: KELO_SHAPE_Store
struct TileSet {
    static constexpr int code = 506;
    int tile = 0;
    int lastStroke = 0;
};

// --- Flashes of the curve view

/// The grid editor opens, or keeps what was made in it: the tool chosen before is selected again.
struct FlashGrid {
    static constexpr int code = 520;
};

struct FlashEdit {
    static constexpr int code = 521;
};

/// There is no room for another shape.
struct FlashListFull {
    static constexpr int code = 522;
};

// --- Morph

/// The morph is being dragged: the editor stops showing the mixture of two shapes.
struct MorphDragBegan {
    static constexpr int code = 550;
};

/// Payload: KELO_SHAPE_Store, the shape between two others as it sounds now.
struct MorphedShape {
    static constexpr int code = 551;
    SG_ID generator = {};
    bool standsOnShape = false;
};

struct MorphDragEnded {
    static constexpr int code = 552;
};

struct MorphPosition {
    static constexpr int code = 554;
    SG_ID generator = {};
    float position = 0.0f;
};

// --- Input slots

/// Payload: SG_EDITOR_SGC_FOR_GUI_UPDATE
struct SlotValues {
    static constexpr int code = 572;
    SG_ID generator = {};
};

/// Text: the name of an input slot and its value. The audio thread sends the numbers in its place.
struct SlotText {
    static constexpr int code = 574;
    int slot = 0, sync = 0;
    float value = 0.0f;
    bool isUnwritten = false;
};

}  // namespace tovex::report

namespace tovex::command {

// --- The generator that is open

struct OpenShapeEditor {
    static constexpr int code = 1002;
    SG_ID generator = {};
    bool isBlockEditor = false;  // opens with the tool for blocks in place of the one for points
    float zoomFrom = 0.0f, zoomTo = 1.0f;
    bool isZoomByWheel = false;
};

/// Sends everything of the open generator again.
struct RefreshShapeEditor {
    static constexpr int code = 1004;
};

struct RequestGenerator {
    static constexpr int code = 1006;
    SG_ID generator = {};
    int settings = 0;  // how many of them the editor has changed so far: the answer contains these
};

struct CloseShapeEditor {
    static constexpr int code = 1007;
    int rate = 0;  // step of the rate control that the snapshots are taken at
};

// --- The list of shapes, as the menu of a curve changes it. The knob that moves the morph follows.

/// Payload: KELO_SHAPE_Store
struct InsertShape {
    static constexpr int code = 1012;
    SG_ID generator = {};
    int after = 0;  // the shape before it
};

struct RemoveShape {
    static constexpr int code = 1013;
    SG_ID generator = {};
    int shape = 0;
};

/// Payload: KELO_SHAPE_Store, which becomes the only shape.
struct StartWithShape {
    static constexpr int code = 1014;
    SG_ID generator = {};
};

struct ReverseShapes {
    static constexpr int code = 1015;
    SG_ID generator = {};
};

/// Moves the heights of all points towards the centre, or away from it. The controls of the window through which the
/// curve is seen, as places in HOST_PARAMS, then open it: they move to 1 and 0. -1 = that one stays where it is.
/// Payload: a KELO_SHAPE_Store that replaces all shapes first, or nothing.
struct ScaleShapes {
    static constexpr int code = 1016;
    SG_ID generator = {};
    float scale = 1.0f, centre = 0.5f;
    int rangeControl = -1, offsetControl = -1;
};

struct CreateBasicMorph {
    static constexpr int code = 1017;
    SG_ID generator = {};
    int choice = 0;  // 0..6, in the order of the menu
};

struct CreateBasicRetime {
    static constexpr int code = 1018;
    SG_ID generator = {};
    int choice = 0;  // 0..3
};

// --- Snapshots, from which a new morph is made. Rates are steps of the rate control, -1 without one.

/// Payload: KELO_SHAPE_Store
struct AddSnapshot {
    static constexpr int code = 1019;
    int rate = -1;
};

struct SnapshotShapes {
    static constexpr int code = 1020;
    SG_ID generator = {};
    int rate = -1;
};

/// The rate control moves to the slowest rate at which a snapshot was taken.
struct ApplySnapshots {
    static constexpr int code = 1021;
    SG_ID generator = {};
    int rateControl = -1;  // place in HOST_PARAMS, -1 without one
};

struct DropSnapshots {
    static constexpr int code = 1022;
};

// --- The list of shapes, as the shape editor changes it

/// Payload: SG, whose shapes replace the present ones.
struct ReplaceShapes {
    static constexpr int code = 1046;
    SG_ID generator = {};
};

struct RefreshTiles {
    static constexpr int code = 1047;
    SG_ID generator = {};
};

struct AddShape {
    static constexpr int code = 1048;
    SG_ID generator = {};
    int after = 0;
    bool isFlat = false;  // otherwise a copy of the current shape
    float height = 0.0f;  // of the flat one
};

/// Payload: KELO_SHAPE_Store, which takes the place of the current shape. That one moves behind `after`.
struct AddKeepingCurrent {
    static constexpr int code = 1049;
    SG_ID generator = {};
    int after = 0;
};

/// Payload: KELO_SHAPE_Store
struct AppendShape {
    static constexpr int code = 1050;
    SG_ID generator = {};
};

struct DeleteShape {
    static constexpr int code = 1051;
    SG_ID generator = {};
    int shape = 0;
    bool storesUndo = false;
};

/// Swaps the list for the previous one.
struct UndoShapes {
    static constexpr int code = 1052;
    SG_ID generator = {};
    bool isRedo = false;  // for the one that UNDO left
};

struct ReorderShapes {
    static constexpr int code = 1054;
    SG_ID generator = {};
    int count = 0;
    std::array<std::uint8_t, 10> order = {};  // the present place of each shape
};

struct SelectShape {
    static constexpr int code = 1055;
    SG_ID generator = {};
    int shape = 0;
};

// --- Flashes that the editor asks for, so that they follow the edits that it has sent

struct RequestEditFlash {
    static constexpr int code = 1056;
};

struct RefuseShape {
    static constexpr int code = 1057;
};

struct FlashAddedTile {
    static constexpr int code = 1058;
};

// --- Settings of the generator

struct SetMorphMode {
    static constexpr int code = 1076;
    SG_ID generator = {};
    int mode = 0;  // 0 nearest, 1 eased, 2 linear
};

struct SetPencil {
    static constexpr int code = 1077;
    SG_ID generator = {};
    int pencil = 0;
};

/// Steps of the editor's grid, 1..64.
struct SetGridX {
    static constexpr int code = 1078;
    SG_ID generator = {};
    int steps = 16;
};

struct SetGridY {
    static constexpr int code = 1079;
    SG_ID generator = {};
    int steps = 16;
};

struct LinkGrid {
    static constexpr int code = 1080;
    SG_ID generator = {};
    bool isLinked = true;
};

struct SetGridSnap {
    static constexpr int code = 1081;
    SG_ID generator = {};
    bool isOn = false;
};

/// Counts as a stroke: see DrawShape.
struct SetShapeSpeed {
    static constexpr int code = 1087;
    SG_ID generator = {};
    int shape = 0;
    float speed = 1.0f;
    int stroke = 0, loads = 0, lists = 0;
};

// --- Input slots of the generator that is open

struct DragSlot {
    static constexpr int code = 1084;
    SG_ID generator = {};
    int slot = 0;
    float value = 0.0f;
};

struct ReleaseSlot {
    static constexpr int code = 1086;
    SG_ID generator = {};
    int slot = 0;
    float value = 0.0f;
};

/// Adds or removes a generator that feeds only this slot.
struct FeedSlot {
    static constexpr int code = 1085;
    SG_ID generator = {};
    int slot = 0;
    bool isFed = true;
};

}  // namespace tovex::command

// The performance view: what it shows, and what moves in it.
#pragma once

#include "engine/chain/ffx_element.h"
#include "engine/shapes/sg.h"

namespace tovex::report {

struct ViewProportion {
    static constexpr int code = 507;
    float widthToHeight = 0.0f;
};

/// Payload: ElementList
struct ElementsBuilt {
    static constexpr int code = 514;
};

/// Payload: KELO_SHAPE_Store, if the curve has changed.
struct ElementMoved {
    static constexpr int code = 516;
    SG_ID generator = {};
    int element = 0;  // place in the element list, as in all reports of the view
    int gridX = 0, gridY = 0, shapeCount = 0;
    float value = 0.0f, output = 0.0f, shown = 0.0f;  // `shown` comes from another generator if `isFollowing`
    bool isFollowing = false;
    bool hasCurve = false, hasTrail = false;
    FFX_TRAIL_Struct trail = {};
};

struct ElementVisible {
    static constexpr int code = 517;
    int element = 0;
    bool isVisible = false;
};

/// Text: the value. The audio thread sends position and unit in its place, see writeValueText.
struct ValueText {
    static constexpr int code = 523;
    int element = 0;
    bool isEditing = false;
    bool isUnwritten = false;
    int unit = 0;
    float position = 0.0f;
};

/// Selectors hide and show other controls, and may have moved.
struct SelectorsMoved {
    static constexpr int code = 525;
};

struct ThemeChanged {
    static constexpr int code = 539;
    int theme = 0;
};

/// The highest level since the last report, as a factor.
struct InputLevel {
    static constexpr int code = 511;
    float left = 0.0f, right = 0.0f;
    bool isStopped = false, isSynced = false;  // the host's song; whether the sound follows it
};

struct OutputLevel {
    static constexpr int code = 512;
    float left = 0.0f, right = 0.0f;
};

/// Payload: KELO_SHAPE_Store, the trail that a curve leaves.
struct CurveTrail {
    static constexpr int code = 518;
    int element = 0;
};

/// How many of the player's actions on the face can be undone and redone.
struct KnobUndo {
    static constexpr int code = 524;
    int undoCount = 0, redoCount = 0;
};

}  // namespace tovex::report

namespace tovex::command {

/// Asks for the present text of a control on which the mouse rests.
struct RequestValueText {
    static constexpr int code = 1059;
    int element = 0;
};

// One action of the player is one step that can be undone. Controls are identified by their place in HOST_PARAMS.

/// With the value that the control has now.
struct StoreKnobStep {
    static constexpr int code = 1060;
    int hostParam = 0;
};

/// With the value that it had before the gesture. The value after it is read when the step is undone.
struct StoreKnobValue {
    static constexpr int code = 1061;
    int hostParam = 0;
    float value = 0.0f;
    bool joinsLastStep = false;  // the same action has already moved another control
};

struct UndoKnob {
    static constexpr int code = 1063;
};

struct RedoKnob {
    static constexpr int code = 1064;
};

struct SetUnit {
    static constexpr int code = 1065;
    SG_ID generator = {};
    int unit = 0;
};

struct RequestElements {
    static constexpr int code = 1083;
};

struct ResendValueTexts {
    static constexpr int code = 1088;
};

/// Restarts everything that runs in time.
struct RestartModulation {
    static constexpr int code = 1089;
};

struct RefreshVisibility {
    static constexpr int code = 1037;
};

struct SetManualId {
    static constexpr int code = 1040;
    int element = 0, manualId = 0;
};

}  // namespace tovex::command

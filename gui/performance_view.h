// The instrument's face: four curves, their knobs, and everything else that is played.
#pragma once

#include "engine/chain/reports.h"
#include "gui/editor_context.h"

namespace tovex {

/// What is dragged over the window.
enum class Drop { none, update, pack, preset };

/// What the engine says of one element. Values run 0..1.
struct ElementState {
    int index = 0;
    int gridX = 16, gridY = 16, shapeCount = 1;
    float value = 0.0f, outputValue = 0.0f, auxValue = 0.0f;
    bool isDeferred = false;  // it shows another element's value, so drawing it may wait
    FFX_TRAIL_Struct trail;
};

class KELO_OPENGL_FINAL_FX : public juce::Component, public POST_COMMAND {
public:
    explicit KELO_OPENGL_FINAL_FX(EditorContext& context);

    // --- From the engine. An index out of range changes nothing.
    void set_FFX_List_And_Rebuilt_OPENGL(std::unique_ptr<ElementList> list);
    /// `shape` is null while the curve stays as it was.
    void set_FFX_UPDATE_OPENGL(const ElementState& state, std::unique_ptr<KELO_SHAPE_Store> shape);
    void set_FFX_UPDATE_WTS_OPENGL(int index, std::unique_ptr<KELO_SHAPE_Store> shape);
    void set_FFX_Label_Value(int index, const char* text, bool force);
    void update_HIDE_SHOW_FFX();
    void set_Preference(int index, bool on, bool showNotice);
    void setTransport(bool playing, bool synced);
    void setEngineRunning(bool running);
    void setShown(int index, bool shown);
    void setLearning(bool on, std::vector<MIDIMAP_Structure> map);

    // --- From the window
    void setLockMode(int mode);  // 0 none, 1..3, 4 the user's own
    void toggleAbout();
    void showHelpLine(int index);  // -1 = none
    void showDrop(Drop kind, const juce::String& name);
    void setFade(float level);  // 0 clear .. 1 black
    /// One gesture for the host, and no undo step.
    void moveControl(int hostParam, float value);

    struct HoverHelp {
        juce::String text;
        int index = -1;
    };
    HoverHelp hoverHelp() const;
    const ElementList& elements() const noexcept { return list; }
    int hoveredElement() const noexcept { return -1; }   // -1 = none
    const KELO_SHAPE_Short* shapeOf(int element) const;  // null for what isn't a curve

private:
    EditorContext& context;
    ElementList list;
};

}  // namespace tovex

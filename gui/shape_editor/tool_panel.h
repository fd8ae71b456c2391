// Beside the curve: tools, functions, input knobs, and one tile for each shape.
#pragma once

#include "gui/editor_context.h"

namespace tovex {

class KELO_SG_EDITOR_PROPS : public juce::Component, public POST_COMMAND {
public:
    explicit KELO_SG_EDITOR_PROPS(EditorContext& context);

    // --- Tiles 0..9, from the engine
    void flashTile(int index, bool strong);
    void markTile(int index);
    void resetTile(int index);
    void clearTiles();
    void setTile(int index, std::unique_ptr<KELO_SHAPE_Store> shape);

    void restore_from_clicked();
    void showCaption(const juce::String& text);  // in place of a knob's name
    void set_Preference(int index, bool on);
    void setFade(float level);  // 0 clear .. 1 black

private:
    EditorContext& context;
};

}  // namespace tovex

// The player's own curves, and the factory's.
#pragma once

#include "gui/editor_context.h"

namespace tovex {

class KELO_SG_EDITOR_LOAD : public juce::Component, public POST_COMMAND {
public:
    explicit KELO_SG_EDITOR_LOAD(EditorContext& context);

    // --- From the editor's window
    void update_SG_Current(SG* generator);  // a new copy of the generator, perhaps of another one
    void Load_All_Shapes();                 // the library has changed, or is shown for the first time

    // --- Tiles 0..9 of the edited generator, from the engine
    void flashTile(int index, bool strong);
    void clearTiles();
    void setTile(int index, std::unique_ptr<KELO_SHAPE_Store> shape);

    void setFade(float level);  // 0 clear .. 1 black

private:
    EditorContext& context;
};

}  // namespace tovex

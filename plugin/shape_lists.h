// Changes of a generator's shapes as a whole: the list grows, shrinks or gets another order. They are made on a copy
// while the present shapes sound, and then swapped in. Belongs to the service thread, outside the gate.
#pragma once

#include "engine/shapes/sg.h"

#include <functional>
#include <optional>

namespace tovex {

class KELOAudioProcessor;

/// The copy, while it is being changed.
struct ShapeEdit {
    std::vector<KELO_SHAPE_Store>& shapes;
    SG_Settings& settings;  // SG_SHAPE_MORPH_MODE counts, the rest is there to be read
    GridWork& grid;  // what the grid editor keeps with this list; while it works, only it knows which shape sounds
    int current;     // the shape that the editor shows

    int selected = -1;                // the shape that it shows afterwards; -1 leaves the morph where it is
    bool outdatesStrokes = false;     // the editor's history belongs to shapes that have gone
    std::vector<int> flashes = {};    // tiles
    bool isPreview = false;           // nothing but the curve of the last shape has changed
    std::optional<float> morph = {};  // instead of `selected`: a place between shapes
    std::optional<std::vector<KELO_SHAPE_Store>> undoShapes = {};  // what UNDO brings back from now on

    bool isFull() const noexcept { return static_cast<int>(shapes.size()) >= SG::maxShapes; }
};

enum class UndoCopy {
    keep,     // what UNDO brings back stays as it is
    store,    // the shapes before this change
    restore,  // begin with it, and use it up
};

/// Takes the generator's shapes through `change`, once more if a stroke or a preset came between. False, with
/// everything as it was, when there is no such generator or `change` says so. An open editor hears of it.
///
/// What the grid editor is working on there ends first, so that the player's own shapes are back in their place.
bool changeShapes(KELOAudioProcessor& processor, const SG_ID& generator, UndoCopy undo,
                  const std::function<bool(ShapeEdit&)>& change);
/// The same without that: the work goes on. Its shape is the last one and has to stay there.
bool changeShapesInGridEditor(KELOAudioProcessor& processor, const SG_ID& generator, UndoCopy undo,
                              const std::function<bool(ShapeEdit&)>& change);

}  // namespace tovex

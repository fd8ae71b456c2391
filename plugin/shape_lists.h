// Changes of a generator's shapes as a whole: the list grows, shrinks or gets another order. They are made on a copy
// while the present shapes sound, and then swapped in. Belongs to the service thread, outside the gate.
#pragma once

#include "engine/shapes/sg.h"

#include <functional>

namespace tovex {

class KELOAudioProcessor;

/// The copy, while it is being changed.
struct ShapeEdit {
    std::vector<KELO_SHAPE_Store>& shapes;
    SG_Settings& settings;  // SG_SHAPE_MORPH_MODE counts, the rest is there to be read
    int current;            // the shape that the editor shows

    int selected = -1;              // the shape that it shows afterwards; -1 leaves the morph where it is
    bool outdatesStrokes = false;   // the editor's history belongs to shapes that have gone
    std::vector<int> flashes = {};  // tiles

    bool isFull() const noexcept { return static_cast<int>(shapes.size()) >= SG::maxShapes; }
};

enum class UndoCopy {
    keep,     // what UNDO brings back stays as it is
    store,    // the shapes before this change
    restore,  // begin with it, and use it up
};

/// Takes the generator's shapes through `change`, once more if a stroke or a preset came between. False, with
/// everything as it was, when there is no such generator or `change` says so. An open editor hears of it.
bool changeShapes(KELOAudioProcessor& processor, const SG_ID& generator, UndoCopy undo,
                  const std::function<bool(ShapeEdit&)>& change);

}  // namespace tovex

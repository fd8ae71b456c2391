// What a generator remembers while the grid editor works on its shapes.
#pragma once

#include "engine/shapes/shape_history.h"

#include <map>

namespace tovex {

/// It is kept with the list of shapes, so anything that replaces them, such as a preset, also ends the work.
struct GridWork {
    bool isOn() const noexcept { return own != nullptr; }

    std::shared_ptr<const ShapeList> own;  // the shapes from before; CANCEL or UNDO restores them
    bool adds = false;                     // the new shapes are added to these instead of replacing them
    ControlMove rate;                      // by "ADAPT RATE"
    int previewedCode = -1;                // what the working shape, the last one, sounds like; -1 = like its own codes
    int chosenVariant = 0;                 // of its own codes
    std::map<int, int> variants;           // by code: what has been heard once sounds the same until the work ends
};

}  // namespace tovex

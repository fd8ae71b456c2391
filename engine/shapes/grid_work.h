// What a generator remembers while the grid editor works on its shapes.
#pragma once

#include "engine/shapes/shape_history.h"

#include <map>

namespace tovex {

/// It travels with the list of shapes. So whatever brings other shapes, a preset for instance, also ends the work.
struct GridWork {
    bool isOn() const noexcept { return own != nullptr; }

    std::shared_ptr<const ShapeList> own;  // what was there before; it returns, or UNDO leads back to it
    bool adds = false;                     // the new shapes join the own ones instead of replacing them
    ControlMove rate;                      // by "ADAPT RATE"
    int previewedCode = -1;       // the working shape, which is the last one, sounds like this one; -1 = like its own
    int chosenVariant = 0;        // of its own codes
    std::map<int, int> variants;  // by code: what has been heard once sounds the same until the work ends
};

}  // namespace tovex

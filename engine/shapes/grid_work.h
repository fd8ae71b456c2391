// What a generator remembers while the grid editor works on its shapes.
#pragma once

#include "engine/shapes/shapes.h"

#include <memory>

namespace tovex {

/// It travels with the list of shapes. So whatever brings other shapes, a preset for instance, also ends the work.
struct GridWork {
    /// What stood there when the work began. Nobody changes it any more, so all copies share it.
    struct Own {
        std::vector<KELO_SHAPE_Store> shapes;
        float morph = 0.0f;
    };

    bool isOn() const noexcept { return own != nullptr; }

    std::shared_ptr<const Own> own;
    bool adds = false;       // the new shapes join the own ones instead of replacing them
    int previewedCode = -1;  // the working shape, which is the last one, sounds like this one; -1 = like its own
    int chosenVariant = 0;   // of its own codes
};

}  // namespace tovex

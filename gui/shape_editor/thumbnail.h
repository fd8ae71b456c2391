// A small picture of one curve.
#pragma once

#include "engine/shapes/shapes.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

class KELO_SG_SHAPE : public juce::Component {
public:
    void Update_Shape_from_engine(std::unique_ptr<KELO_SHAPE_Store>) {}
};

}  // namespace tovex

// A small picture of one curve.
#pragma once

#include "gui/widgets/curve_picture.h"

#include <memory>

namespace tovex {

/// Where it stands clicks go to the panel below.
class KELO_SG_SHAPE : public juce::Component {
public:
    KELO_SG_SHAPE() { setInterceptsMouseClicks(false, false); }

    void Update_Shape_from_engine(std::unique_ptr<KELO_SHAPE_Store> store);  // nothing without one

    void paint(juce::Graphics& g) override;

private:
    std::unique_ptr<KELO_SHAPE_Store> shape;
    CurvePicture picture;
};

}  // namespace tovex

// A small picture of one curve.
#pragma once

#include "gui/widgets/curve_picture.h"

#include <memory>

namespace tovex {

/// Lets clicks through to the panel below.
class KELO_SG_SHAPE : public juce::Component {
public:
    KELO_SG_SHAPE() { setInterceptsMouseClicks(false, false); }

    void Update_Shape_from_engine(std::unique_ptr<KELO_SHAPE_Store> store);  // null changes nothing

    void paint(juce::Graphics& g) override;

private:
    std::unique_ptr<KELO_SHAPE_Store> shape;
    CurvePicture picture;
};

}  // namespace tovex

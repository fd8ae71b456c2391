// What both tremolos share: two of their controls, and the curve from the oscillator to a gain.
#pragma once

#include "engine/dsp/framework/param_desc.h"

#include <algorithm>

namespace kqv::pi {

inline constexpr param::MapPoint tremoloSpeedPoints[] = {
    { 0.0, 0.5 }, { 0.25, 4.0, true }, { 0.75, 10.0 }, { 1.0, 50.0, true }
};
inline constexpr param::MapPoint tremoloAmountPoints[] = {
    { 0.0, 0.0 }, { 0.25, 0.25 }, { 0.75, 1.5, true }, { 1.0, 10.0, true }
};

/// `swing` is how far the level moves around 1. Near saturation 0 it does so symmetrically; more saturation bends the
/// loud half towards a ceiling of 1 / saturation.
inline float tremoloGain(float swing, float saturation) noexcept {
    const float bend = std::max(saturation, 0.0001f);
    const float x = std::clamp((1.0f + swing) * bend * 0.5f, 0.0f, 1.0f);
    return x * (2.0f - x) / bend;
}

}  // namespace kqv::pi

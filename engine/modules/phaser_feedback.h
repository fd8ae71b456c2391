// Both phasers saturate their feedback, so that it can't run away.
#pragma once

#include "engine/dsp/simd.h"

namespace kqv::pi {

/// Nearly straight in the middle, and constant at 1 from 1.5 on.
inline dsp::Float4 heldFeedback(dsp::Float4 x) noexcept {
    const dsp::Float4 inside = dsp::limited(x, dsp::Float4(-1.5f), dsp::Float4(1.5f));
    return inside * (dsp::Float4(1.0f) - dsp::Float4(4.0f / 27.0f) * inside * inside);
}

}  // namespace kqv::pi

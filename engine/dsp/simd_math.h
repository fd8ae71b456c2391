// Octaves and levels for four signals at once, as exact as the single ones in design.h.
#pragma once

#include "engine/dsp/simd.h"

#include <bit>

namespace kqv::dsp {

using Int4 __attribute__((vector_size(16))) = int;

/// Towards 0. For |x| below 2^31.
inline Int4 truncated(Float4 x) noexcept {
    return __builtin_convertvector(x.lanes, Int4);
}
inline Float4 toFloat(Int4 x) noexcept {
    return __builtin_convertvector(x, Float4::Lanes);
}

/// 2^octaves within 0.35 %, exact at whole octaves. Limited to 126 octaves each way.
inline Float4 fastExp2(Float4 octaves) noexcept {
    const Float4 x = limited(octaves, Float4(-126.0f), Float4(126.0f));
    const Int4 towardsZero = truncated(x);
    const Int4 whole = towardsZero + (toFloat(towardsZero).lanes > x.lanes);  // a true comparison is -1
    const Float4 rest = x - toFloat(whole);
    const Float4 mantissa = (rest * Float4(1.0f / 3.0f) + Float4(2.0f / 3.0f)) * rest + Float4(1.0f);
    return std::bit_cast<Float4::Lanes>(std::bit_cast<Int4>(mantissa.lanes) + whole * (1 << 23));
}

/// log2 within 0.01, exact at powers of two. Only for numbers above 0.
inline Float4 fastLog2(Float4 x) noexcept {
    const Int4 bits = std::bit_cast<Int4>(x.lanes);
    const Float4 mantissa(std::bit_cast<Float4::Lanes>((bits & 0x7fffff) | 0x3f800000));
    return toFloat((bits >> 23) - 127) +
           ((Float4(2.0f) - mantissa * Float4(1.0f / 3.0f)) * mantissa - Float4(5.0f / 3.0f));
}

}  // namespace kqv::dsp

// A delay line that is written and read sample by sample, for loops that may be shorter than a block.
#pragma once

#include "engine/dsp/interpolators.h"

#include <algorithm>
#include <cstddef>
#include <vector>

namespace kqv::dsp::dly {

class SampleLine {
public:
    /// Takes memory for delays of up to `longest` samples, and starts silent.
    void prepare(int longest) {
        length = longest + pointsAround;
        ring.assign(static_cast<std::size_t>(length + pointsAround), 0.0f);
        writePos = written = 0;
    }
    /// Costs nothing, however long the line is: what was written before reads as silence from now on.
    void clear_buffers() noexcept { written = 0; }

    void write(float x) noexcept {
        ring[static_cast<std::size_t>(writePos)] = x;
        // The first samples are repeated after the end, so that a curve's points are always contiguous.
        if (writePos < pointsAround) ring[static_cast<std::size_t>(writePos + length)] = x;
        if (++writePos == length) writePos = 0;
        written = std::min(written + 1, length);
    }
    /// What entered `delay` samples before the next one to be written, or before one that lies `back` samples before
    /// that. The curve's newest point must have been written: delays start at 3 for a cubic, at 2 for a line.
    template <class Curve = rspl::CurveHermite43>
    float read(double delay, int back = 0) const noexcept {
        const int whole = static_cast<int>(delay);
        const float fraction = 1.0f - static_cast<float>(delay - whole);
        const int oldest = back + whole + 1 + Curve::groupDelay;
        int first = writePos - oldest;
        if (first < 0) first += length;
        const float* const points = &ring[static_cast<std::size_t>(first)];
        if (oldest <= written) return Curve::at(points, fraction);
        float heard[Curve::pointCount];
        for (int i = 0; i < Curve::pointCount; ++i) heard[i] = oldest - i <= written ? points[i] : 0.0f;
        return Curve::at(heard, fraction);
    }

    /// How many answers of `read` in a row need only what has been written so far. None while the line isn't filled
    /// that far back.
    template <class Curve = rspl::CurveHermite43>
    int readable(double delay) const noexcept {
        const int oldest = static_cast<int>(delay) + 1 + Curve::groupDelay;
        return oldest > written ? 0 : oldest - Curve::pointCount;
    }
    /// The next answers of `read`, at most `readable` ones, while a sample is written after each.
    template <class Curve = rspl::CurveHermite43>
    void read(double delay, float* echoes, int count) const noexcept {
        const int whole = static_cast<int>(delay);
        const float fraction = 1.0f - static_cast<float>(delay - whole);
        const int oldest = whole + 1 + Curve::groupDelay;
        int first = writePos - oldest;
        if (first < 0) first += length;
        const int untilEnd = std::min(count, length - first);
        const float* points = &ring[static_cast<std::size_t>(first)];
        for (int i = 0; i < untilEnd; ++i) echoes[i] = Curve::at(points + i, fraction);
        points = ring.data() - untilEnd;
        for (int i = untilEnd; i < count; ++i) echoes[i] = Curve::at(points + i, fraction);
    }

private:
    static constexpr int pointsAround = 4;
    std::vector<float> ring;
    int length = 0, writePos = 0, written = 0;
};

}  // namespace kqv::dsp::dly

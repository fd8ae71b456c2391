// Reading a signal between its samples, for delay lines and pitch changes.
#pragma once

#include <algorithm>
#include <cstdint>

namespace kqv {
namespace toolbox {

/// A position or a speed in samples, in steps of 2^-32: a long delay keeps its fine tuning, and nothing drifts.
struct FixedPoint {
    std::int64_t raw = 0;

    static FixedPoint from(double samples) noexcept { return { static_cast<std::int64_t>(samples * 0x1p32) }; }
    int whole() const noexcept { return static_cast<int>(raw >> 32); }
    /// From 0 up to, never at, 1.
    float fraction() const noexcept { return static_cast<float>(static_cast<int>(raw >> 8 & 0xffffff)) * 0x1p-24f; }

    friend FixedPoint operator+(FixedPoint a, FixedPoint b) noexcept { return { a.raw + b.raw }; }
    friend FixedPoint operator-(FixedPoint a, FixedPoint b) noexcept { return { a.raw - b.raw }; }
    friend bool operator==(FixedPoint a, FixedPoint b) noexcept = default;
};

}  // namespace toolbox

namespace dsp::rspl {

using toolbox::FixedPoint;

class InterpolatorInterface {
public:
    virtual ~InterpolatorInterface() = default;

    /// Samples that each output reads, the first one at its position.
    int get_impulse_len() const noexcept { return do_get_impulse_len(); }
    /// How far behind its position an output lies, in samples.
    FixedPoint get_group_delay() const noexcept { return do_get_group_delay(); }
    void start(int nbr_chn) noexcept { do_start(nbr_chn); }

    /// Writes dest_arr[channel][pos_dest ...] and returns how many samples it wrote to each: it stops before
    /// `end_dest`, and where the next one would read outside `beg_src` .. `end_src` - 1. The first position must be
    /// valid. `rate` is the step from one output to the next and grows by `rate_step`.
    int process_block(float* const* dest_arr, const float* const* src_arr, int pos_dest, FixedPoint pos_src,
                      int end_dest, int beg_src, int end_src, FixedPoint rate, FixedPoint rate_step) noexcept {
        return do_process_block(dest_arr, src_arr, pos_dest, pos_src, end_dest, beg_src, end_src, rate, rate_step);
    }
    float process_sample(const float* src, FixedPoint pos_src) noexcept { return do_process_sample(src, pos_src); }

protected:
    virtual int do_get_impulse_len() const noexcept = 0;
    virtual FixedPoint do_get_group_delay() const noexcept = 0;
    virtual void do_start(int nbr_chn) noexcept = 0;
    virtual int do_process_block(float* const* dest_arr, const float* const* src_arr, int pos_dest, FixedPoint pos_src,
                                 int end_dest, int beg_src, int end_src, FixedPoint rate,
                                 FixedPoint rate_step) noexcept = 0;
    virtual float do_process_sample(const float* src, FixedPoint pos_src) noexcept = 0;
};

/// Cubic through four points with the slopes of their neighbours. The output lies between the second and the third.
struct CurveHermite43 {
    static constexpr int pointCount = 4, groupDelay = 1;
    static float at(const float* x, float fraction) noexcept {
        const float c1 = 0.5f * (x[2] - x[0]);
        const float c3 = 0.5f * (x[3] - x[0]) + 1.5f * (x[1] - x[2]);
        const float c2 = x[0] - x[1] + c1 - c3;
        return ((c3 * fraction + c2) * fraction + c1) * fraction + x[1];
    }
};

struct CurveLerp {
    static constexpr int pointCount = 2, groupDelay = 0;
    static float at(const float* x, float fraction) noexcept { return x[0] + (x[1] - x[0]) * fraction; }
};

/// It stores only the channel count, so that any number of readers on one thread can share it.
template <typename Curve>
class Interpolator final : public InterpolatorInterface {
protected:
    int do_get_impulse_len() const noexcept override { return Curve::pointCount; }
    FixedPoint do_get_group_delay() const noexcept override { return FixedPoint::from(Curve::groupDelay); }
    void do_start(int nbr_chn) noexcept override { channelCount = nbr_chn; }

    int do_process_block(float* const* dest_arr, const float* const* src_arr, int pos_dest, FixedPoint pos_src,
                         int end_dest, int beg_src, int end_src, FixedPoint rate,
                         FixedPoint rate_step) noexcept override {
        const int lastStart = end_src - Curve::pointCount;
        int end = end_dest;
        for (int channel = 0; channel < channelCount; ++channel) {
            float* const dest = dest_arr[channel];
            const float* const src = src_arr[channel];
            if (rate == FixedPoint::from(1.0) && rate_step.raw == 0) {  // a constant delay: three times as fast
                const float fraction = pos_src.fraction();
                const float* const from = src + pos_src.whole();
                end = std::min(end, pos_dest + std::max(1, lastStart - pos_src.whole() + 1));
                for (int i = 0; i < end - pos_dest; ++i) dest[pos_dest + i] = Curve::at(from + i, fraction);
                continue;
            }
            FixedPoint position = pos_src, step = rate;
            int i = pos_dest;
            do {
                dest[i++] = Curve::at(src + position.whole(), position.fraction());
                position = position + step;
                step = step + rate_step;
            } while (i < end && position.whole() >= beg_src && position.whole() <= lastStart);
            end = i;
        }
        return end - pos_dest;
    }
    float do_process_sample(const float* src, FixedPoint pos_src) noexcept override {
        return Curve::at(src + pos_src.whole(), pos_src.fraction());
    }

private:
    int channelCount = 1;
};

using InterpolatorHermite43 = Interpolator<CurveHermite43>;
using InterpolatorLerp = Interpolator<CurveLerp>;

}  // namespace dsp::rspl
}  // namespace kqv

// The sound tools on slices of 64 samples, each beside the plainest loop that gives the same sound. At 48 kHz a slice
// lasts 1333 microseconds.
#include <benchmark/benchmark.h>

#include <array>
#include <cmath>
#include <vector>

#include "engine/dsp/comb_reverb.h"
#include "engine/dsp/delay_line.h"
#include "engine/dsp/filters.h"
#include "engine/dsp/halfband.h"
#include "engine/dsp/plate_reverb.h"
#include "engine/dsp/resampler.h"
#include "engine/dsp/shaper_bag.h"
#include "engine/dsp/toolbox/numeric.h"

namespace kqv::dsp {
namespace {

constexpr int sliceLength = 64;

// The generator starts from the same state in each call, so runs are repeatable and two calls of
// one length return equal samples. Unsigned arithmetic wraps by definition; read as signed and
// scaled by 2^-31, the values lie between -1 and 1. The first is 1015568748 / 2^31, about 0.473.
std::vector<float> noise(int length) {
    std::vector<float> samples(static_cast<std::size_t>(length));
    unsigned state = 1;
    for (float& x : samples)
        x = static_cast<float>(static_cast<int>(state = state * 1664525u + 1013904223u)) * 0x1p-31f;
    return samples;
}

/// One channel of a half-band filter, written exactly like the formula.
template <int coefCount>
struct PlainHalfband {
    // Even and odd places belong to two separate branches, which `chain` selects by its first
    // index.
    std::array<double, coefCount> coefs;
    struct Section {
        float x = 0, y = 0;
    };
    std::array<Section, coefCount> sections{};

    // Runs a sample through every second all-pass section, starting at `first`. With three
    // coefficients, branch 0 uses sections 0 and 2, and branch 1 only section 1. Each call moves
    // the state on by one step, so a branch must be called once for each sample of the slower
    // rate.
    float chain(int first, float x) {
        for (std::size_t i = static_cast<std::size_t>(first); i < coefCount; i += 2) {
            // With a coefficient of 0.5 and an empty state, an input of 1 gives 0.5, and a
            // following 0 gives (0 - 0.5) * 0.5 + 1 = 0.75.
            const float y = (x - sections[i].y) * static_cast<float>(coefs[i]) + sections[i].x;
            sections[i] = { x, y };
            x = y;
        }
        return x;
    }
};

struct PlainOversampler {
    // The filters for the way down are copies: the same coefficients, but a state of their own.
    // They must be declared after the filters they copy.
    PlainHalfband<8> up21{ halfband::design<8>(0.0159287) }, down21 = up21;
    PlainHalfband<3> up42{ halfband::design<3>(0.225513) }, down42 = up42;

    void up(float* out, const float* in) {
        for (int i = 0; i < sliceLength; ++i)
            for (int half : { 0, 1 }) {
                // Each branch gives one of the two samples at double rate, and each of those
                // becomes two again, so 64 samples in fill 256 out.
                const float x = up21.chain(half, in[i]);
                *out++ = up42.chain(0, x);
                *out++ = up42.chain(1, x);
            }
    }
    void down(float* out, const float* in) {
        for (int i = 0; i < sliceLength; ++i) {
            float pair[2];
            for (float& x : pair) {
                // The branches swap roles against `up`: the earlier sample goes to branch 1, the
                // later to branch 0. They share no section, so the order in which the operands are
                // evaluated doesn't matter. Halving the sum keeps a constant signal at its level.
                x = 0.5f * (down42.chain(1, in[0]) + down42.chain(0, in[1]));
                in += 2;
            }
            out[i] = 0.5f * (down21.chain(1, pair[0]) + down21.chain(0, pair[1]));
        }
    }
};

void oversampleStereoPlain(benchmark::State& state) {
    const tovex::FlushToZero flush;
    PlainOversampler left, right;
    const auto input = noise(sliceLength);
    std::array<float, 4 * sliceLength> fast;
    std::array<float, sliceLength> output;
    for (auto _ : state)
        for (PlainOversampler* channel : { &left, &right }) {
            channel->up(fast.data(), input.data());
            channel->down(output.data(), fast.data());
            benchmark::DoNotOptimize(output);
        }
}
BENCHMARK(oversampleStereoPlain)->Unit(benchmark::kMicrosecond);

void oversampleStereo(benchmark::State& state) {
    const tovex::FlushToZero flush;
    iir::Upsampler4xSimd<3, 8> up;
    iir::Downsampler4xSimd<3, 8> down;
    // Both directions get the same designs as PlainOversampler, so a change to one must be made in
    // the other as well.
    up.set_coefs(halfband::design<3>(0.225513).data(), halfband::design<8>(0.0159287).data());
    down.set_coefs(halfband::design<3>(0.225513).data(), halfband::design<8>(0.0159287).data());
    const auto input = noise(sliceLength);
    std::array<float, 4 * sliceLength> fastLeft, fastRight;
    std::array<float, sliceLength> left, right;
    for (auto _ : state) {
        up.process_block(fastLeft.data(), fastRight.data(), input.data(), input.data(), sliceLength);
        down.process_block(left.data(), right.data(), fastLeft.data(), fastRight.data(), sliceLength);
        benchmark::DoNotOptimize(left);
        benchmark::DoNotOptimize(right);
    }
}
BENCHMARK(oversampleStereo)->Unit(benchmark::kMicrosecond);

/// Plays a cycle with one tap of the filter at a time, on the copy one octave up: two inner samples for each output.
void resamplerPlain(benchmark::State& state) {
    const tovex::FlushToZero flush;
    // The sizes cover the furthest reads. A tap reaches cycle[1023 + 11], inside the 24 extra
    // samples, and k[1] reaches kernel[63 + 64 * 11 + 1] = kernel[768], the last element.
    const auto cycle = noise(1024 + 24), kernel = noise(12 * 64 + 1);
    PlainHalfband<7> down{ halfband::design<7>(0.05) };
    std::array<float, sliceLength> output;
    double position = 0.0;
    for (auto _ : state) {
        for (float& y : output) {
            float pair[2];
            for (float& x : pair) {
                const int whole = static_cast<int>(position);
                // Splits the position into a sample, one of 64 kernel points and a remainder: 2.7
                // gives whole 2, phase 44.8, point 44 and rest 0.8.
                const double phase = 64.0 * (position - whole);
                const int point = static_cast<int>(phase);
                const float rest = static_cast<float>(phase - point);
                x = 0.0f;
                for (int tap = 0; tap < 12; ++tap) {
                    // The kernel runs backwards against the cycle: tap 0 reads its last stretch of
                    // 64 points, tap 11 its first. The next line interpolates between neighbouring
                    // points.
                    const float* const k = &kernel[static_cast<std::size_t>(point + 64 * (11 - tap))];
                    x += cycle[static_cast<std::size_t>(whole + tap)] * (k[0] + rest * (k[1] - k[0]));
                }
                position += 0.7;
                // One subtraction is enough because the step is far shorter than the cycle.
                if (position >= 1024.0) position -= 1024.0;
            }
            // The sum isn't halved here, so a constant signal comes out twice as large.
            y = down.chain(0, pair[1]) + down.chain(1, pair[0]);
        }
        benchmark::DoNotOptimize(output);
    }
}
BENCHMARK(resamplerPlain)->Unit(benchmark::kMicrosecond);

void resamplerVoice(benchmark::State& state) {
    state.SetLabel(state.range(0) == 0 ? "steady" : "each slice fades to another octave");
    const tovex::FlushToZero flush;
    // The filters and the cycle are declared before the voice that is given them, so they outlive
    // it.
    const resampler::InterpPack filters;
    resampler::MipMapFlt cycle;
    cycle.init_sample();
    // The vector lives only until the end of this statement, so its pointer is valid just during
    // the call.
    cycle.fill_sample(noise(1024).data(), 1024);
    resampler::ResamplerFlt voice;
    voice.set_interp(filters);
    voice.set_sample(cycle);
    std::array<float, sliceLength> output;
    int pitch = 0;
    for (auto _ : state) {
        // The toggle runs in both cases, but is multiplied by the argument. With 0 the pitch stays
        // at 32768; with 1 it alternates between 163840 and 32768, beginning with the former.
        voice.set_pitch(static_cast<int>(state.range(0)) * (pitch ^= 1 << 17) + (1 << 15));
        voice.interpolate_block(output.data(), sliceLength);
        benchmark::DoNotOptimize(output);
    }
}
BENCHMARK(resamplerVoice)->Unit(benchmark::kMicrosecond)->Arg(0)->Arg(1);

void shaperPlain(benchmark::State& state) {
    // 256 samples are a slice at the fourfold rate of the oversampler.
    const auto input = noise(4 * sliceLength);
    std::array<float, 4 * sliceLength> output;
    for (auto _ : state) {
        for (std::size_t i = 0; i < output.size(); ++i) output[i] = std::tanh(3.0f * input[i]);
        benchmark::DoNotOptimize(output);
    }
}
BENCHMARK(shaperPlain)->Unit(benchmark::kMicrosecond);

void shaperTable(benchmark::State& state) {
    // Fetched before the loop, so that only its use is timed.
    const auto& curve = pi::cdsp::ShaperBag::use()[pi::cdsp::ShaperBag::tanh];
    const auto input = noise(4 * sliceLength);
    std::array<float, 4 * sliceLength> output;
    for (auto _ : state) {
        curve.process_block(output.data(), input.data(), 4 * sliceLength);
        benchmark::DoNotOptimize(output);
    }
}
BENCHMARK(shaperTable)->Unit(benchmark::kMicrosecond);

void fourBiquadsPlain(benchmark::State& state) {
    const tovex::FlushToZero flush;
    std::array<iir::Biquad, 4> filters;
    for (auto& filter : filters) filter.set_coefs(bilinear(butterworthLowpass, prewarp(1000.0, 48000.0)));
    const auto input = noise(sliceLength);
    std::array<float, sliceLength> output;
    for (auto _ : state) {
        for (std::size_t i = 0; i < sliceLength; ++i) {
            output[i] = input[i];
            // The filters work in series: each takes the output of the one before, and a sample
            // passes all four before the next begins.
            for (auto& filter : filters) output[i] = filter.process_sample(output[i]);
        }
        benchmark::DoNotOptimize(output);
    }
}
BENCHMARK(fourBiquadsPlain)->Unit(benchmark::kMicrosecond);

void fourBiquads(benchmark::State& state) {
    const tovex::FlushToZero flush;
    iir::Biquad4Simd filters;
    // Each of the four places gets the coefficients that the plain version uses.
    for (int i = 0; i < 4; ++i) filters.set_coefs(i, bilinear(butterworthLowpass, prewarp(1000.0, 48000.0)));
    const auto input = noise(sliceLength);
    std::array<float, sliceLength> output;
    for (auto _ : state) {
        filters.process_block_serial_immediate(output.data(), input.data(), sliceLength);
        benchmark::DoNotOptimize(output);
    }
}
BENCHMARK(fourBiquads)->Unit(benchmark::kMicrosecond);

void delayLine(benchmark::State& state) {
    rspl::InterpolatorHermite43 interpolator;
    dly::DelayLine line;
    line.set_sample_freq(48000.0);
    line.set_max_delay_time(1.0);
    line.set_interpolator(interpolator);
    const auto input = noise(sliceLength);
    std::array<float, sliceLength> output;
    const double movement = state.range(0) != 0 ? 1e-4 : 0.0;
    for (auto _ : state) {
        line.write_block(input.data(), sliceLength);
        // The slice has already been written, so the offset of -64 goes back to its first sample.
        // When moving, the delay slides from 4800 to 4804.8 samples within the slice and starts
        // again at 4800 in the next.
        line.read_block(output.data(), sliceLength, 0.1, 0.1 + movement, -sliceLength);
        benchmark::DoNotOptimize(output);
    }
}
BENCHMARK(delayLine)->ArgName("moving")->Unit(benchmark::kMicrosecond)->Arg(0)->Arg(1);

/// Both sides of the room, one sample at a time.
void combReverbPlain(benchmark::State& state) {
    const tovex::FlushToZero flush;
    struct Line {
        explicit Line(int length) : ring(static_cast<std::size_t>(length)) {}
        // Steps first, then returns the cell, so a cell comes round again after exactly `length`
        // calls. The caller reads the old value through the reference and then overwrites it.
        float& next() { return ring[index = index + 1 < ring.size() ? index + 1 : 0]; }
        std::vector<float> ring;
        std::size_t index = 0;
        float store = 0.0f;
    };
    std::array<std::vector<Line>, 2> combs, allPasses;
    for (std::size_t side : { 0u, 1u }) {
        // The second side has combs 23 samples longer, 1139 instead of 1116 for the first, so the
        // sides differ. Their all-passes are equally long.
        for (int length : { 1116, 1188, 1277, 1356, 1422, 1491, 1557, 1617 })
            combs[side].emplace_back(length + 23 * static_cast<int>(side));
        for (int length : { 556, 441, 341, 225 }) allPasses[side].emplace_back(length);
    }
    const auto input = noise(sliceLength);
    std::array<float, sliceLength> output;
    for (auto _ : state)
        for (std::size_t side : { 0u, 1u }) {
            for (std::size_t i = 0; i < sliceLength; ++i) {
                float sum = 0.0f;
                for (Line& comb : combs[side]) {
                    float& cell = comb.next();
                    sum += cell;
                    // A low-pass in the feedback path. From an empty store, a cell of 1 gives 0.7,
                    // of which 0.63 returns to the ring with the input. The sum must take the old
                    // cell before this overwrites it.
                    comb.store = comb.store * 0.3f + cell * 0.7f;
                    cell = input[i] + comb.store * 0.9f;
                }
                for (Line& allPass : allPasses[side]) {
                    float& cell = allPass.next();
                    // Copied because the cell is overwritten before the result is formed. A sum of
                    // 1 and an echo of 0.4 store 1.2 and pass on -0.6.
                    const float echo = cell;
                    cell = sum + echo * 0.5f;
                    sum = echo - sum;
                }
                output[i] = sum;
            }
            benchmark::DoNotOptimize(output);
        }
}
BENCHMARK(combReverbPlain)->Unit(benchmark::kMicrosecond);

void combReverb(benchmark::State& state) {
    const tovex::FlushToZero flush;
    spat::fv::FreeverbCore core;
    // The same two numbers as the feedback and the damping of the plain loop.
    core.set_reverb(0.9f, 0.3f);
    const auto input = noise(sliceLength);
    std::array<float, sliceLength> output;
    for (auto _ : state)
        for (int side : { 0, 1 }) {
            // One core keeps both sides, and the index selects which one runs.
            core.process_block(side, output.data(), input.data(), sliceLength);
            benchmark::DoNotOptimize(output);
        }
}
BENCHMARK(combReverb)->Unit(benchmark::kMicrosecond);

void plateReverb(benchmark::State& state) {
    const tovex::FlushToZero flush;
    spat::ReverbDattorro plate;
    // At 192 kHz the same 64 samples last only 333 microseconds, so the time must be judged
    // against a quarter of the budget.
    plate.set_sample_freq(static_cast<double>(state.range(0)));
    plate.set_pitch_shift(300.0f, true);
    const auto input = noise(sliceLength);
    std::array<float, sliceLength> left, right;
    for (auto _ : state) {
        plate.process_block(left.data(), right.data(), input.data(), input.data(), sliceLength);
        benchmark::DoNotOptimize(left);
        benchmark::DoNotOptimize(right);
    }
}
BENCHMARK(plateReverb)->ArgName("rate")->Unit(benchmark::kMicrosecond)->Arg(48000)->Arg(192000);

}  // namespace
}  // namespace kqv::dsp

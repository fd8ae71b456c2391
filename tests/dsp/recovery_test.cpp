// A host may send a sample that isn't a number. Every tool that stores sound must forget it when it is cleared.
#include <gtest/gtest.h>

#include <functional>
#include <limits>

#include "engine/dsp/chaos.h"
#include "engine/dsp/comb.h"
#include "engine/dsp/comb_reverb.h"
#include "engine/dsp/halfband.h"
#include "engine/dsp/plate_reverb.h"
#include "engine/dsp/toolbox/numeric.h"
#include "tests/support/tone.h"

namespace kqv::dsp {
namespace {

using Samples = std::vector<float>;

/// Plays a bad sample and then a tone, clears, and plays the tone again.
template <typename Tool>
void expectRecovery(const char* name, Tool tool, const std::function<void(Tool&, float*, const float*, int)>& play) {
    // The tool is a copy that serves both rounds, so the round with infinity starts from a tool
    // that was cleared after NaN.
    const Samples tone = tovex::test::sine(440, 44100, 8192);
    Samples output(8192);
    for (float bad : { std::numeric_limits<float>::quiet_NaN(), std::numeric_limits<float>::infinity() }) {
        Samples broken = tone;
        // The bad sample sits in the first block, which leaves the rest of the 8192 samples for it
        // to spread through any feedback.
        broken[3] = bad;
        for (int start = 0; start < 8192; start += 64)
            play(tool, &output[static_cast<std::size_t>(start)], &broken[static_cast<std::size_t>(start)], 64);
        // Nothing is set again after this, so the tool has to keep working with the settings it
        // was given before the clear.
        tool.clear_buffers();
        for (int start = 0; start < 8192; start += 64)
            play(tool, &output[static_cast<std::size_t>(start)], &tone[static_cast<std::size_t>(start)], 64);
        // The second pass has overwritten the output of the first, so only sound made after the
        // clear is judged.
        EXPECT_TRUE(tovex::allFinite(output.data(), 8192)) << name;
        // Silence is finite too. This rejects a tool that stops sounding after the clear.
        EXPECT_GT(tovex::test::rmsDb(output), -100.0) << name;
    }
}

// For tools whose process_block takes output, input and length; the others pass their own function
// to the overload above.
template <typename Tool>
void expectRecovery(const char* name, Tool tool = {}) {
    expectRecovery<Tool>(name, std::move(tool),
                         [](Tool& t, float* dst, const float* src, int n) { t.process_block(dst, src, n); });
}

TEST(EveryTool, ForgetsABadSampleWhenItIsCleared) {
    iir::Biquad resonance;
    resonance.set_coefs(bilinear({ 1, 2, 1, 1, 0.1, 1 }, prewarp(500, 44100)));
    expectRecovery("biquad", resonance);
    expectRecovery<dyn::LimiterRms>("limiter");
    expectRecovery<iir::FilterComb>("comb", {}, [](auto& t, float* dst, const float* src, int n) {
        // The second channel is needed for the call but not checked. Its 64 samples match the
        // block length used by expectRecovery.
        float other[64];
        float* const outputs[] = { dst, other };
        const float* const inputs[] = { src, src };
        t.process_block(outputs, inputs, n);
    });
    expectRecovery<shape::DistAttract>("attract");
    expectRecovery<shape::DistRandWalk>("random walk");

    expectRecovery<iir::Biquad4Simd>("four biquads", {}, [](auto& t, float* dst, const float* src, int n) {
        t.process_block_serial_immediate(dst, src, n);
    });
    iir::AllPass1pChain chain;
    chain.set_length(6);
    expectRecovery<iir::AllPass1pChain>("all-pass chain", chain, [](auto& t, float* dst, const float* src, int n) {
        // This tool works sample by sample and takes its coefficient with each call.
        for (int i = 0; i < n; ++i) dst[i] = t.process_sample(src[i], 0.5f);
    });
    // Sixteen input samples become 64 output samples, hence n / 4. Just the first 16 of each input
    // block are read, and the bad sample at index 3 is among them.
    iir::Upsampler4xSimd<3, 8> up;
    up.set_coefs(halfband::design<3>(0.225513).data(), halfband::design<8>(0.0159287).data());
    expectRecovery<iir::Upsampler4xSimd<3, 8>>(
        "oversampler", up, [](auto& t, float* dst, const float* src, int n) { t.process_block(dst, src, n / 4); });
    halfband::PhaseHalfPiSse<8> splitter;
    splitter.set_coefs(halfband::design<8>(0.001).data());
    expectRecovery<halfband::PhaseHalfPiSse<8>>("phase splitter", splitter,
                                                [](auto& t, float* dst, const float* src, int n) {
                                                    // Of the two outputs, the first goes to the check
                                                    // and the second is dropped.
                                                    float other[64];
                                                    t.process_block(dst, other, src, n);
                                                });

    // The settings are made before the room is handed over, because expectRecovery works on its
    // own copy.
    spat::fv::FreeverbCore room;
    room.set_reverb(0.9f, 0.3f);
    expectRecovery<spat::fv::FreeverbCore>(
        "room", room, [](auto& t, float* dst, const float* src, int n) { t.process_block(0, dst, src, n); });
    expectRecovery<spat::ReverbDattorro>("plate", {}, [](auto& t, float* dst, const float* src, int n) {
        // Both inputs get the same signal, so the bad sample enters on both sides; the left output
        // is the one checked.
        float other[64];
        t.process_block(dst, other, src, src, n);
    });
}

}  // namespace
}  // namespace kqv::dsp

/*
 * Shifts a sound by modulating it with an oscillator so that one sideband is left. A low cut first
 * removes what would cross 0 Hz, then a splitter for each side makes two copies a quarter turn
 * apart, and their products with a cosine and a sine are summed. update() turns the control into a
 * speed in turns per sample, and process() glides to it from the speed of the block before. Both
 * sides share the oscillator, whose phase runs on from block to block until clear().
 */
#include "engine/modules/frequency_shifter.h"

#include "engine/dsp/design.h"
#include "engine/dsp/rotor.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace kqv::pi::freqsh {
namespace {

using namespace param;

constexpr MapPoint shiftPoints[] = { { 0.0, -2500.0 }, { 1.0, 2500.0 } };
constexpr ParamRow parameters[] = {
    { "Frequency\nFreq", "Hz", piecewise(shiftPoints, -2500.0, 2500.0), 0.0, plain("%+7.1f"), 0, 0.01 },
};
constexpr ModuleIdentity identity{ "freqshift1", "Frequency Shifter\nFreq Shift\nFShift", "pitch-shift", parameters };

// The constructor makes the first call, so the design is already done when latencySamples() reads
// it.
const std::array<double, 8>& splitterCoefs() {
    static const std::array<double, 8> coefs = dsp::halfband::design<8>(0.001);
    return coefs;
}

}  // namespace

FreqShiftDesc::FreqShiftDesc() : ModuleDesc(identity) {}
FrequencyShifter::FrequencyShifter(piapi::HostInterface& newHost) : EffectModule(newHost, identity) {
    for (auto& splitter : splitters) splitter.set_coefs(splitterCoefs().data());
}

void FrequencyShifter::prepare(double newSampleRate, int maxBlockLength) {
    sampleRate = newSampleRate;
    for (auto* buffer : { &cosine, &sine, &leading, &lagging })
        buffer->resize(static_cast<std::size_t>(maxBlockLength));
}

void FrequencyShifter::update(Groups) noexcept {
    const double shiftHz = value(0);
    // At 48 kHz a shift of -480 Hz gives -0.01 turns per sample and a low cut at 480 Hz. For
    // upward shifts the cut stays at 20 Hz.
    turnsPerSample = shiftHz / sampleRate;
    // What a downward shift pushes through 0 Hz would come back up on the other side, out of tune.
    lowCut.tune(dsp::butterworthHighpass, dsp::prewarp(std::max(20.0, -shiftHz), sampleRate));
}

void FrequencyShifter::clear() noexcept {
    phase = 0.0;
    lowCut.clear_buffers();
    for (auto& splitter : splitters) splitter.clear_buffers();
}

/// How much one path of the splitter delays a tone of 1 kHz.
int FrequencyShifter::latencySamples() const noexcept {
    const double cosineOfTwice = std::cos(4.0 * std::numbers::pi * 1000.0 / sampleRate);
    double delay = 2.0;
    for (std::size_t i = 0; i < splitterCoefs().size(); i += 2) {
        const double c = splitterCoefs()[i];
        // The group delay of an all-pass section in steps of two samples: a coefficient of 0 would
        // add exactly 2.
        delay += 2.0 * (1.0 - c * c) / (1.0 - 2.0 * c * cosineOfTwice + c * c);
    }
    return static_cast<int>(std::lround(delay));
}

void FrequencyShifter::process(const Block& block) noexcept {
    if (block.isSteady) lastTurnsPerSample = turnsPerSample;
    const double bend = (turnsPerSample - lastTurnsPerSample) / block.n;
    dsp::Rotor oscillator(phase, lastTurnsPerSample, bend);
    for (std::size_t i = 0; i < static_cast<std::size_t>(block.n); ++i, oscillator.next()) {
        cosine[i] = static_cast<float>(oscillator.cosine());
        sine[i] = static_cast<float>(oscillator.sine());
    }
    // The sum of all speeds along the ramp, so that the next block joins without a jump: for n = 4
    // it is 4 * last + 6 * bend. Taking off the floor keeps the phase from 0 to 1, for downward
    // shifts too.
    phase += block.n * (lastTurnsPerSample + 0.5 * (block.n - 1) * bend);
    phase -= std::floor(phase);
    lastTurnsPerSample = turnsPerSample;

    lowCut.begin(block.n, block.isSteady);
    dsp::iir::StateVariable filter = lowCut;
    dsp::runBothSides(block.out, block.in, block.n, [&filter](dsp::Float4 x) { return filter.process_sample(x); });
    lowCut = filter;
    for (std::size_t side : { 0, 1 }) {
        float* const out = block.out[side];
        // Both sides use the same two buffers, so one side must be mixed before the next is split.
        splitters[side].process_block(leading.data(), lagging.data(), out, block.n);
        for (std::size_t i = 0; i < static_cast<std::size_t>(block.n); ++i)
            out[i] = cosine[i] * lagging[i] + sine[i] * leading[i];
    }
}

}  // namespace kqv::pi::freqsh

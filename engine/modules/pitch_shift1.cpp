/*
 * Writes the sound into one delay line for each side and reads both back through a common reader
 * at another speed, which changes the pitch. Each block goes into the lines before it is read, and
 * the lines are filled even while nothing is played.
 */
#include "engine/modules/pitch_shift1.h"

#include <cmath>

namespace kqv::pi::psh1 {
namespace {

using namespace param;
using Reader = dsp::dly::DelayLineReaderPitch;

enum Parameter { pitchOctaves, windowSeconds };

// The pitch is held in octaves and shown in semitones: 0.5 reads +6.00.
constexpr ParamRow parameters[] = {
    // labels, unit, scale, initial, display
    { "Pitch\nPtch\nP", "%", linear(-1.0, 1.0), 0.0, times(12.0, "%+6.2f") },
    { "Window duration\nWin duration\nWin dur\nW dur\nWD", "ms",
      logarithmic(Reader::shortestWindow, Reader::longestWindow), 0.1, milliseconds("%5.1f") },
};

constexpr ModuleIdentity identity{ "psh1", "Pitch shifter\nPitch sh", "pitch-shift", parameters };

}  // namespace

PitchShift1Desc::PitchShift1Desc() : ModuleDesc(identity) {}

PitchShift1::PitchShift1(piapi::HostInterface& newHost) : EffectModule(newHost, identity) {}

void PitchShift1::prepare(double sampleRate, int maxBlockLength) {
    for (dsp::dly::DelayLine& line : lines) {
        line.set_interpolator(interpolator);
        line.set_sample_freq(sampleRate);
        // A block is written before it is read.
        line.set_max_delay_time(Reader::longestDelay + line.get_min_delay_time() + maxBlockLength / sampleRate);
    }
    reader.set_delay_lines(lines[0], lines[1]);
}

void PitchShift1::update(Groups) noexcept {
    // A short series for the power would be up to six cents out of tune.
    reader.set_rate(std::exp2(value(pitchOctaves)));
    reader.set_window(value(windowSeconds));
}

void PitchShift1::clear() noexcept {
    for (dsp::dly::DelayLine& line : lines) line.clear_buffers();
    reader.clear_buffers();
}

// Reading starts n samples back, at the beginning of the block just written, so these two calls
// can't change places.
void PitchShift1::process(const Block& block) noexcept {
    do_listen(block.in, block.n);
    reader.read_data(block.out, block.n, -block.n, block.isContinued);
}

// Keeps the lines up to date, so that process() finds recent sound in them when it starts again.
void PitchShift1::do_listen(const float* const* in, int n) noexcept {
    for (std::size_t side : { 0u, 1u }) lines[side].write_block(in[side], n);
}

}  // namespace kqv::pi::psh1

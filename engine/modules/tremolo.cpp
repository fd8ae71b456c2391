/*
 * Multiplies both sides by a gain that follows a slow waveform. At each step of 64 samples
 * beginStep() moves the phase on and works out the gain at the step's end, and process() goes
 * there in a straight line. update() only stores the controls, so a change is heard from the next
 * step on, or at once in a steady block. prepare() must come first, since the speed is divided by
 * the sample rate.
 */
#include "engine/modules/tremolo.h"

#include "engine/modules/tremolo_gain.h"

#include <cmath>

namespace kqv::pi::trem1 {
namespace {

using namespace param;

enum Parameter { speed, depth, wave, gainSaturation, shift };
enum Waveform { sine, square, triangle, sawUp, sawDown };

constexpr ParamRow parameters[] = {
    // labels, unit, scale, initial, display, group, glide
    { "Speed\nSpd", "Hz", piecewise(tremoloSpeedPoints, 0.5, 50.0), 6.4, plain("%6.3f") },
    { "Amount\nAmt", "%", piecewise(tremoloAmountPoints, 0.0, 10.0), 0.3099689, percent("%6.1f"), 0, 0.01 },
    { "Waveform\nWF", "", choice("Sine\nSquare\nTriangle\nSaw Up\nSaw Down"), sine, chosenText() },
    { "Gain Saturation\nGain Sat\nGSat", "%", linear(0.0, 1.0), 0.75, times(100.0, "%5.1f"), 0, 0.01 },
    { "Bias", "%", linear(-1.0, 1.0), 0.0, times(100.0, "%+6.1f"), 0, 0.01 },
};

constexpr ModuleIdentity identity{ "tremolo1", "Tremolo", "modulation", parameters };

/// The phase lies in -0.5..0.5.
double valueAt(double phase, int waveform) noexcept {
    switch (waveform) {
        case sine: {  // a parabola that is bent towards a sine
            const double parabola = 8.0 * phase - 16.0 * phase * std::abs(phase);
            // At phase 0.125 the parabola is 0.75, and the correction makes it 0.708, close to the
            // sine's 0.7071. Zeros and peaks stay where they are.
            return parabola + 0.224008 * (parabola * std::abs(parabola) - parabola);
        }
        case square:
            return phase >= 0.0 ? 1.0 : -1.0;
        case triangle:
            return 1.0 - 4.0 * std::abs(0.5 - std::abs(phase + 0.25));
        case sawUp:
            return 2.0 * phase;
        default:
            return -2.0 * phase;
    }
}

}  // namespace

TremoloDesc::TremoloDesc() : ModuleDesc(identity) {}
Tremolo::Tremolo(piapi::HostInterface& newHost) : EffectModule(newHost, identity) {}

void Tremolo::update(Groups) noexcept {
    phaseStep = value(speed) / sampleRate;
    waveform = static_cast<int>(value(wave));
    amount = static_cast<float>(value(depth));
    saturation = static_cast<float>(value(gainSaturation));
    bias = static_cast<float>(value(shift));
}

float Tremolo::nextGain() const noexcept {
    return tremoloGain(amount * (static_cast<float>(valueAt(phase, waveform)) + bias), saturation);
}

void Tremolo::clear() noexcept {
    phase = 0.0;
    steps.restart();
    gain.jumpTo(nextGain());
}

void Tremolo::beginStep() noexcept {
    phase += SweepSteps::length * phaseStep;
    // Brings the phase back into the range that valueAt() expects: 0.507 becomes -0.493.
    phase -= std::round(phase);
    gain.moveTo(nextGain());
}

void Tremolo::process(const Block& block) noexcept {
    if (block.isSteady) gain.jumpTo(nextGain());
    steps.run(
        block.n, [this] { beginStep(); },
        [&](int first, int count, int position) {
            // The slope spans the whole step, even if the slice holds only part of it: the sample
            // at position 16 lies a quarter of the way from start to end.
            const float step = (gain.end - gain.start) / SweepSteps::length;
            for (int side : { 0, 1 })
                for (int i = 0; i < count; ++i)
                    block.out[side][first + i] =
                        block.in[side][first + i] * (gain.start + step * static_cast<float>(position + i));
        });
}

// Lets the sweep run on without touching any sound, so that its phase keeps time.
void Tremolo::do_listen(const float* const*, int n) noexcept {
    events.request_steady();
    steps.run(
        n, [this] { beginStep(); }, [](int, int, int) {});
}

}  // namespace kqv::pi::trem1

/*
 * Splits the sound at a crossover into bass and treble and gives both bands gains from one sweep.
 * beginStep() moves the sweep on once in a fixed number of samples and asks nextGains() for four
 * new gains, and process() draws straight lines between them. Steps and blocks needn't line up, so
 * the position within a step is kept across blocks. While the module isn't heard, do_listen()
 * keeps the same steps running, so that the sweep is in its right place when the sound returns.
 */
#include "engine/modules/harmonic_tremolo.h"

#include "engine/dsp/design.h"
#include "engine/modules/tremolo_gain.h"

#include <utility>

namespace kqv::pi::tremh {
namespace {

using namespace param;
using dsp::Float4;

// These are indices into the rows below and must keep their order. The nine own rows take 0 to 8,
// so the controls of the sweep begin at firstSweep = 9.
enum Parameter { speed, amount, bassSwing, trebleSwing, cutoff, gainSaturation, bias, tone, stereo, firstSweep };

constexpr ParamRow ownParameters[] = {
    // labels, unit, scale, initial, display, group, glide
    { "Speed\nSpd", "Hz", piecewise(tremoloSpeedPoints, 0.5, 50.0), 5.0, plain("%6.3f") },
    { "Amount\nAmt", "%", piecewise(tremoloAmountPoints, 0.0, 10.0), 1.0, percent("%6.1f"), 0, 0.01 },
    { "Bass", "%", linear(-1.0, 1.0), 1.0, times(100.0, "%+6.1f"), 0, 0.01 },
    { "Treb\nTreble", "%", linear(-1.0, 1.0), -1.0, times(100.0, "%+6.1f"), 0, 0.01 },
    { "Cut\nCutoff\nCutoff freq\nCutoff frequency", "Hz", logarithmic(750.0, 3000.0), 1500.0, plain("%4.0f"), 0, 0.01 },
    { "Gain Saturation\nGain Sat\nGSat", "%", linear(0.0, 1.0), 0.75, times(100.0, "%5.1f"), 0, 0.01 },
    { "Bias", "%", linear(-1.0, 1.0), 0.0, times(100.0, "%+6.1f"), 0, 0.01 },
    { "To\nTone", "%", linear(-1.0, 1.0), 0.0, times(100.0, "%+6.1f"), 0, 0.01 },
    { "St\nStereo", "%", linear(0.0, 1.0), 0.0, times(100.0, "%5.1f"), 0, 0.01 },
};
constexpr auto parameters = withSweep(ownParameters, 0.0, "SnH\nSplHold\nSample & Hold\nSample And Hold");

constexpr ModuleIdentity identity{ "harmotremo", "Harmonic Tremolo", "modulation", parameters };

/// From 1 at 0 down to 0 at 1.
float faded(float x) noexcept {
    // A smooth curve with level ends: 0.25 gives 0.84, and 0.5 gives 0.5.
    const float share = std::clamp(x, 0.0f, 1.0f);
    return 1.0f - share * share * (3.0f - 2.0f * share);
}

}  // namespace

HarmTremDesc::HarmTremDesc() : ModuleDesc(identity) {}
HarmTrem::HarmTrem(piapi::HostInterface& newHost) : EffectModule(newHost, identity) {}

void HarmTrem::prepare(double newSampleRate, int) {
    sampleRate = newSampleRate;
    lfo.set_sample_freq(sampleRate);
}

void HarmTrem::update(Groups changed) noexcept {
    crossover = static_cast<float>(1.0 / (1.0 + dsp::prewarp(value(cutoff), sampleRate)));
    lfo.set_period(1.0 / value(speed));
    setSweep(lfo, [this](int control) { return value(firstSweep + control); });
    // Setting the phase at other changes too would throw the sweep back whenever a control moves.
    if (changed[SweepControl::phaseGroup]) lfo.set_phase(sweepPhase(value(firstSweep + SweepControl::phaseSet)));
}

Float4 HarmTrem::nextGains() const noexcept {
    const auto now = [this](int parameter) { return static_cast<float>(value(parameter)); };
    const float wave = static_cast<float>(lfo.get_val()), saturation = now(gainSaturation);
    // The same curve at opposite points of the sweep. Bias shifts both the same way, so they then
    // no longer mirror each other.
    const float along = tremoloGain((wave + now(bias)) * now(amount), saturation);
    const float against = tremoloGain((now(bias) - wave) * now(amount), saturation);

    const float width = now(stereo), bass = now(bassSwing), treble = now(trebleSwing);
    // The first of each pair is for positive swings, the second for negative ones. At width 0 the
    // right side equals the left, at 1 it has the two exchanged.
    const std::pair<float, float> sides[] = {
        { along, against }, { along + (against - along) * width, against + (along - against) * width }
    };
    // A swing of 1 gives the first gain, -1 the second, and 0 leaves the band at 1. With a first
    // gain of 0.4, a swing of 0.5 gives 0.7.
    const auto band = [](float swing, const std::pair<float, float>& side) {
        return 1.0f + std::max(swing, 0.0f) * (side.first - 1.0f) + std::max(-swing, 0.0f) * (side.second - 1.0f);
    };
    const float bassLevel = faded(now(tone)), trebleLevel = faded(-now(tone));
    return { bassLevel * band(bass, sides[0]), bassLevel * band(bass, sides[1]), trebleLevel * band(treble, sides[0]),
             trebleLevel * band(treble, sides[1]) };
}

void HarmTrem::clear() noexcept {
    // The phase comes before the gains, because nextGains() reads the sweep.
    lfo.set_phase(sweepPhase(value(firstSweep + SweepControl::phaseSet)));
    lfo.clear_buffers();
    steps.restart();
    gains.jumpTo(nextGains());
    lowState = {};
}

void HarmTrem::beginStep() noexcept {
    lfo.tick(SweepSteps::length);
    gains.moveTo(nextGains());
}

void HarmTrem::process(const Block& block) noexcept {
    if (block.isSteady) {
        lastCrossover = crossover;
        gains.jumpTo(nextGains());
    }
    const Float4 crossoverStep((crossover - lastCrossover) / static_cast<float>(block.n));
    Float4 share(lastCrossover), bass = lowState;
    steps.run(
        block.n, [this] { beginStep(); },
        [&](int first, int count, int position) {
            // A piece may begin in the middle of a step, so the gain starts as far along the line
            // as the position says.
            const Float4 gainStep = (gains.end - gains.start) * Float4(1.0f / SweepSteps::length);
            Float4 gain = gains.start + gainStep * Float4(static_cast<float>(position));
            const float* const in[] = { block.in[0] + first, block.in[1] + first };
            float* const out[] = { block.out[0] + first, block.out[1] + first };
            dsp::runBothSides(out, in, count, [&](Float4 x) {
                // Moves before its use, so the last sample of the block has the new crossover.
                share = share + crossoverStep;
                const Float4 low = bass + share * (x - bass);
                bass = low + low - bass;
                // Lanes are bass left, bass right, treble left, treble right. Treble is the input
                // less the bass, so with all gains at 1 the sum below is the input again.
                const Float4 bands = dsp::pick<0, 1, 4, 5>(low, x - low) * gain;
                gain = gain + gainStep;
                return bands + dsp::pick<2, 3, 4, 5>(bands, bands);
            });
        });
    lowState = bass;
    lastCrossover = crossover;
}

void HarmTrem::do_listen(const float* const*, int n) noexcept {
    events.request_steady();
    steps.run(
        n, [this] { beginStep(); }, [](int, int, int) {});
    // The low-pass heard nothing meanwhile, so its old state would sound as a jump.
    lowState = {};
}

}  // namespace kqv::pi::tremh

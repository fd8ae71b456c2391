/*
 * Filters the sound with a ladder of four stages at a raised sample rate, and mixes the input and
 * the stages into the chosen mode. update() only sets goals. process() turns them into ramps,
 * raises the rate, and hands the sound to play(), which cuts it into pieces of steady tuning, and
 * run() does the work for each sample. When the cutoff leaps, a copy of the voice plays on at the
 * old place while the new one fades in, so a voice must hold all the state that its sound depends
 * on.
 */
#include "engine/modules/moog_lpf.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace kqv::pi::moog1 {
namespace {

using namespace param;
using dsp::Float4;

// The indices must follow the order of the rows below. The choices of the mode are in turn indices
// into stageWeights, so a new mode needs a row there too.
enum Parameter {
    mode,
    variant,
    cutoffHz,
    resonanceShare,
    compensation,
    sideChainSwitch,
    sideChainGain,
    selfSwitch,
    selfGain,
    selfHz,
};
enum Group { modeGroup, filterGroup, modulationGroup };

// The middle of the control is stretched around 1: between 0.45 and 0.75 of its way, the resonance
// goes only from 0.9 to 1.05.
constexpr MapPoint resonancePoints[] = { { 0.0, 0.0 }, { 0.45, 0.9 }, { 0.75, 1.05 }, { 1.0, 1.5 } };
constexpr MapPoint sideChainPoints[] = { { 0.0, 0.0 }, { 0.5, 1.0 }, { 1.0, 10.0, true } };
constexpr MapPoint selfPoints[] = { { 0.0, 0.0 }, { 0.5, 1.0 }, { 1.0, 100.0, true } };
constexpr int audioFrequency = 3;

constexpr ParamRow parameters[] = {
    // labels, unit, scale, initial, display, group, glide, number, category
    { "Mode\nMo", "", choice("LP4\nLP2\nBP4\nBP2\nHP4\nHP2\nN4\nN2\nN2X\nPK"), 0.0, chosenText(), modeGroup },
    { "Variant\nVar", "", choice("Standard\nQuantize\nFlip"), 0.0, chosenText(), modeGroup },
    { "Cutoff frequency\nCutoff freq\nCutoff\nFreq\nF", "Hz", logarithmic(20.0, 20480.0), 20480.0, plain("%7.1f"),
      filterGroup, 0.0, 0, audioFrequency },
    { "Resonance\nReso\nR", "%", piecewise(resonancePoints, 0.0, 1.5), 0.0, percent("%5.1f"), filterGroup },
    { "DC gain compensation\nGain compensation\nGain comp\nGComp\nGC", "%", linear(0.0, 1.0), 0.5, percent("%5.1f"),
      filterGroup },
    { "Side chain FM\nSideC FM\nScFM", "", choice("Off\nOn"), 0.0, chosenText(), modulationGroup },
    { "Side chain FM amplitude\nSide chain FM amp\nSideC FM amp\nScFM amp\nScA", "dB",
      piecewise(sideChainPoints, 0.0, 10.0), 0.0, decibels("%+5.1f"), modulationGroup, 0.01 },
    { "Self-FM\nSelFM\nSlFM", "", choice("Off\nOn"), 0.0, chosenText(), modulationGroup },
    { "Self-FM amplitude\nSelf-FM amp\nSelFM amp\nSlFM amp\nSlA", "dB", piecewise(selfPoints, 0.0, 100.0), 0.0,
      decibels("%+5.1f"), modulationGroup, 0.01 },
    { "Self-FM low-pass filter frequency\nSelf-FM LPF frequency\nSelf-FM LPF freq\nSelFM LP freq\nSelFM freq\nSlFm "
      "freq\nSlF",
      "Hz", logarithmic(20.0, 20480.0), 20480.0, plain("%5.0f"), modulationGroup, 0.0, 0, audioFrequency },
};

constexpr ModuleIdentity identity{ "moog1", "Moog filter\nMoog flt\nMoogF", "eq:filter", parameters, 2 };

// clang-format off
/// Of the ladder's input, its first three stages and its output, for each mode.
constexpr double stageWeights[][5] = {
    { 0.0,  0.0,  0.0,    0.0,  1.0  },  // LP4
    { 0.0,  0.0,  1.0,    0.0,  0.0  },  // LP2
    { 0.0,  0.0,  4.0,   -8.0,  4.0  },  // BP4
    { 0.0,  2.0, -2.0,    0.0,  0.0  },  // BP2
    { 1.0, -4.0,  6.0,   -4.0,  1.0  },  // HP4
    { 1.0, -2.0,  1.0,    0.0,  0.0  },  // HP2
    { 1.0, -4.0,  8.0,   -8.0,  4.0  },  // N4
    { 1.0, -2.0,  2.0,    0.0,  0.0  },  // N2
    { 1.0, -4.0, 10.25, -12.5,  6.25 },  // N2X
    { 1.0,  0.0,  0.0,    0.0,  0.0  },  // PK
};
// clang-format on

/// Full scale is far into the stages' saturation.
constexpr float drive = 8.0f;
// A side chain at 0.25 with a gain of 0.5 moves the cutoff by 0.25 * 0.5 * 8 = 1 octave.
constexpr float octavesPerFullScale = 8.0f;

/// To the nearest half. Adding this number leaves no room for smaller parts.
Float4 quantize(Float4 x) noexcept {
    // This is 6291456, halfway between 2^22 and 2^23, where neighbouring floats are 0.5 apart. The
    // middle leaves room for negative values too. 0.3 becomes 0.5 and 0.2 becomes 0. It relies on
    // the compiler keeping the order of the sum and the difference; with relaxed floating-point
    // rules the two could cancel out.
    const Float4 large(0.5f * 12582912.0f);
    return (x + large) - large;
}

/// Values between a quarter and a half change their sign.
Float4 flip(Float4 x) noexcept {
    const Float4 size = dsp::abs(x);
    return ((size.lanes >= 0.25f) & (size.lanes < 0.5f)) ? -x.lanes : x.lanes;
}

}  // namespace

MoogLpfDesc::MoogLpfDesc() : ModuleDesc(identity) {}

MoogLpf::MoogLpf(piapi::HostInterface& newHost)
    : EffectModule(newHost, identity),
      oversampler(dsp::HalfbandPair::steep()),
      sideChainOversampler(dsp::HalfbandPair::steep()) {}

void MoogLpf::prepare(double newSampleRate, int maxBlockLength) {
    sampleRate = newSampleRate;
    voice.ladder.init(oversampling * sampleRate, 0.6 * sampleRate);
    leaving = voice;
    oversampler.prepare(maxBlockLength);
    sideChainOversampler.prepare(maxBlockLength);
    // The share of a one-pole low-pass at 5 Hz, at the raised rate. run() subtracts what this
    // low-pass finds, and so takes the constant part out of the sound.
    const double g = 1.0 / dsp::prewarp(5.0, oversampling * sampleRate);
    offsetShare = static_cast<float>(g / (1.0 + g));
}

int MoogLpf::latencySamples() const noexcept {
    return static_cast<int>(std::lround(oversampler.delaySamples(sampleRate)));
}

void MoogLpf::update(Groups changed) noexcept {
    if (changed[modeGroup]) {
        const long chosen = std::lround(value(variant));
        // The variants are shares from 0 to 1 instead of switches, so that a change fades from one
        // to the other.
        quantized.to(chosen == 1 ? 1.0f : 0.0f);
        flipped.to(chosen == 2 ? 1.0f : 0.0f);
    }
    if (changed[filterGroup]) {
        const double share = value(resonanceShare);
        // The cutoff glides in octaves, so equal times cover equal intervals. 20 Hz is about 4.32,
        // and 20480 Hz is 14.32.
        cutoffOctaves.to(static_cast<float>(std::log2(value(cutoffHz))));
        resonance.to(static_cast<float>(share));
    }
    // The weights depend on both groups. A resonance of 0.9, half compensated, gives (1 + 4 * 0.9
    // * 0.5) / 8 = 0.35. The division takes back the drive that run() puts on the input, and the
    // cap at 1 stops the gain from rising on where the resonance goes beyond it.
    if (changed[modeGroup] || changed[filterGroup]) {
        // Feedback takes the same part from all low frequencies.
        const double gain = (1.0 + 4.0 * std::min(value(resonanceShare), 1.0) * value(compensation)) / drive;
        // With L for one low-pass stage, a high-pass is 1 - L. Two of them are 1 - 2L + L * L,
        // which are the weights 1, -2 and 1 of HP2.
        const auto& row = stageWeights[std::lround(value(mode))];
        weights.set({ gain * row[0], gain * row[1], gain * row[2], gain * row[3], gain * row[4] });
    }
    if (changed[modulationGroup]) {
        hasSideChain = isOn(sideChainSwitch);
        hasSelf = isOn(selfSwitch);
        sideChainAmount.to(octavesPerFullScale * static_cast<float>(value(sideChainGain)));
        selfAmount.to(octavesPerFullScale * static_cast<float>(value(selfGain)));
        for (auto& filter : voice.selfFilters)
            filter.tune(dsp::butterworthLowpass, dsp::prewarp(value(selfHz), oversampling * sampleRate));
    }
}

void MoogLpf::clear() noexcept {
    voice.ladder.clear_buffers();
    oversampler.clear_buffers();
    sideChainOversampler.clear_buffers();
    for (auto& filter : voice.selfFilters) filter.clear_buffers();
    voice.offset = voice.output = {};
    // Drops a crossfade under way, whose old voice would bring back sound from before.
    leavingShare = 0.0f;
}

void MoogLpf::process(const Block& block) noexcept {
    const int length = oversampling * block.n;
    // These ramps move once per raised sample, as run() uses them. Those of pitch and resonance
    // further down count samples of the block, as play() does.
    const auto over = [&](dsp::Glide& glide) { return glide.over(length, block.isSteady); };
    Ramps ramps;
    weights.begin(length, block.isSteady);
    ramps.weights = weights;
    ramps.quantized = over(quantized);
    ramps.flipped = over(flipped);
    ramps.sideChain = over(sideChainAmount);
    ramps.self = over(selfAmount);
    for (auto& filter : voice.selfFilters) filter.begin(length, block.isSteady);
    // With a side chain alone, the modulated loop still runs the self-modulation, and an empty
    // ramp makes it add nothing. The glide above has moved on all the same.
    if (!hasSelf) ramps.self = {};

    // This is the oversampler's own buffer. The filters rewrite it in place, and down() at the end
    // takes the result from there.
    float* const* const sound = oversampler.up(block.in, block.n);
    const bool isFollowing = hasSideChain && block.aux_in != nullptr;
    float* const* const octaves = isFollowing ? sideChainOversampler.up(block.aux_in, block.n) : nullptr;

    // A cutoff that leaps would pass the sound's own pitch within a few samples, and click. So a second filter starts
    // at the new cutoff at once, and fades in while the old one continues.
    constexpr float widestGlide = 2.0f;
    // Measured from where the last block ended: from 100 to 1000 Hz is 3.3 octaves and leaps, from
    // 500 to 1000 Hz is one and glides. During a crossfade no second one begins, because there is
    // just one spare voice, so the cutoff glides then.
    const bool isLeap = !block.isSteady && leavingShare == 0.0f && std::abs(cutoffOctaves.goal() - pitch) > widestGlide;
    if (isLeap) {
        leaving = voice;
        leavingPitch = pitch;
        leavingShare = 1.0f;
    }
    const dsp::Ramp pitches = cutoffOctaves.over(block.n, block.isSteady || isLeap),
                    feedback = resonance.over(block.n, block.isSteady);
    if (leavingShare > 0.0f) {
        float copies[2][oversampling * maxBlock];
        float* const old[] = { copies[0], copies[1] };
        // play() works in place, so the old voice needs its own copy of the input, taken before
        // the new voice overwrites it.
        for (int side : { 0, 1 }) std::copy_n(sound[side], length, old[side]);
        // The ramps go in by value, so both voices start from the same point of them.
        play(leaving, old, octaves, block.n, { leavingPitch, 0.0f }, feedback, ramps);
        play(voice, sound, octaves, block.n, pitches, feedback, ramps);
        constexpr float step = 1.0f / glideLength;
        for (int i = 0; i < length; ++i) {
            // The share sinks before its use and is kept between blocks, so a fade longer than a
            // block goes on in the next one.
            leavingShare = std::max(0.0f, leavingShare - step);
            for (int side : { 0, 1 }) sound[side][i] += (old[side][i] - sound[side][i]) * leavingShare;
        }
    } else {
        play(voice, sound, octaves, block.n, pitches, feedback, ramps);
    }
    // The next block measures its leap from here, and a leaving voice stays at this pitch.
    pitch = pitches.value + pitches.step * static_cast<float>(block.n);
    oversampler.down(block.out, block.n);
}

void MoogLpf::play(Voice& which, float* const* sound, const float* const* octaves, int count, dsp::Ramp pitches,
                   dsp::Ramp feedback, Ramps ramps) noexcept {
    // A step counts as well as a value, since a variant that is just fading in starts at 0.
    // Choosing one of four compiled loops here keeps these tests out of the work for each sample.
    const bool isBent = ramps.quantized.value != 0.0f || ramps.quantized.step != 0.0f || ramps.flipped.value != 0.0f ||
                        ramps.flipped.step != 0.0f;
    const auto runner = hasSelf || octaves != nullptr
                            ? (isBent ? &MoogLpf::run<true, true> : &MoogLpf::run<false, true>)
                            : (isBent ? &MoogLpf::run<true, false> : &MoogLpf::run<false, false>);
    // A new tuning costs as much as several samples, and one for each slice would click.
    const int pieceLength = pitches.step != 0.0f || feedback.step != 0.0f ? 8 : count;
    // While the tuning moves, a block of 20 samples is cut into 8, 8 and 4, and each piece is
    // tuned to the end of its part of the ramp. Otherwise one piece covers the block.
    for (int begin = 0; begin < count; begin += pieceLength) {
        const int n = std::min(pieceLength, count - begin);
        pitches.value += pitches.step * static_cast<float>(n);
        feedback.value += feedback.step * static_cast<float>(n);
        which.ladder.set_param(std::exp2(pitches.value), std::max(0.0f, feedback.value));
        float* const piece[] = { sound[0] + oversampling * begin, sound[1] + oversampling * begin };
        const float* const modulation[] = { octaves != nullptr ? octaves[0] + oversampling * begin : nullptr,
                                            octaves != nullptr ? octaves[1] + oversampling * begin : nullptr };
        (this->*runner)(which, piece, modulation, oversampling * n, ramps);
    }
}

template <bool isBent, bool isModulated>
void MoogLpf::run(Voice& which, float* const* sound, const float* const* octaves, int length, Ramps& ramps) noexcept {
    // The loop works on local copies, which must all be written back at the end, or the next piece
    // would start from old state.
    auto stagesOfLadder = which.ladder;
    auto filters = which.selfFilters;
    auto weightsNow = ramps.weights;
    Float4 low = which.offset, last = which.output;
    const Float4 share(offsetShare), input(drive);
    int i = 0;
    dsp::runBothSides(sound, sound, length, [&](Float4 x) {
        // At a share of 1 the changed feedback replaces the plain one. Each call moves both ramps
        // on by one step.
        const auto shape = [&](Float4 feedback) {
            if constexpr (!isBent) return feedback;
            return feedback + Float4(ramps.quantized.next()) * (quantize(feedback) - feedback) +
                   Float4(ramps.flipped.next()) * (flip(feedback) - feedback);
        };
        dsp::va::MoogLadderDAngelo::Stages stages;
        if constexpr (isModulated) {
            // Uses the output of the sample before, since the present one depends on the cutoff
            // that is being worked out.
            Float4 moved = last * Float4(ramps.self.next());
            for (auto& filter : filters) moved = filter.process_sample(moved);
            // Holds the self-modulation to an octave either way. The side chain is added
            // afterwards and isn't held by this.
            moved = dsp::limited(moved, Float4(-1.0f), Float4(1.0f));
            // With self-modulation alone, play() passes null pointers for both sides.
            if (octaves[0] != nullptr)
                moved = moved + Float4(ramps.sideChain.next()) * Float4(octaves[0][i], octaves[1][i], 0.0f, 0.0f);
            ++i;
            stages = stagesOfLadder.process_sample_pitch_mod(x * input, moved, shape);
        } else {
            stages = stagesOfLadder.process_sample(x * input, shape);
        }
        Float4 mixed;
        const auto& shares = weightsNow.next();
        for (std::size_t k = 0; k < stages.size(); ++k) mixed = mixed + shares[k] * stages[k];
        // The output is what lies above the low-pass, low + rise. The state moves by twice the
        // rise, as the trapezoidal rule asks, and must do so after the output is taken.
        const Float4 rise = (mixed - low) * share;
        last = mixed - (low + rise);
        low = low + rise + rise;
        return last;
    });
    which.ladder = stagesOfLadder;
    which.selfFilters = filters;
    // The other ramps were moved through the reference; the weights ran in a copy, so they are put
    // back for the next piece.
    ramps.weights = weightsNow;
    which.offset = low;
    which.output = last;
}

}  // namespace kqv::pi::moog1

/*
 * Splits the sound at a crossover, drives the upper band through two distorting stages in a row,
 * and can fade to the clean bass at the end. An analyser of attack and sustain sets the gain in
 * front of the first stage, sample by sample. The output mixes both stages, loses its offset, and
 * can be pulled back towards the level it had before the distortion. Delays keep the mixed paths
 * in step. The analyser's memory is kept apart from the sound's: do_listen() clears the sound but
 * lets the analyser run on.
 */
#include "engine/modules/disto2x.h"

#include "engine/dsp/simd_math.h"

#include <algorithm>
#include <cmath>

namespace kqv::pi::dist2 {
namespace {

using namespace param;
using dsp::Float4;

// Indices of the rows in parameters. Each stage owns five rows from firstStage on, 4 to 8 and 9 to
// 13, so stageBalance must be 14. The gain of the second stage, for example, is row 4 + 5 + 3 =
// 12.
enum Parameter {
    crossoverHz,
    lowPassHz,
    attackGain,
    sustainGain,
    firstStage,
    stageBalance = 14,
    lowBand,
    densityShare,
    threshold
};
enum StageParameter { highPassHz, biasShare, distortionType, distortionGain, outputHz, perStage };
// The rows of a stage carry its number, 1 or 2, as their group, so the stage with index i belongs
// to firstStageGroup + i.
enum Group { generalGroup, firstStageGroup };

constexpr const char* typeNames =
    "Arcsinh\nAsym 1\nProg 1\nProg 2\nProg 3\nSudden\nHardclip\nPuncher 1\nPuncher 2\nPuncher 3\nOvershoot\nBitcrush\n"
    "Slew rate\nLopsided\nPorridge\nSmartE 1\nSmartE 2\nAttract\nRandWalk\nSq Root\nBelt\nBad mood\nBounce\nLight 1\n"
    "Light 2\nLight 3\nTanh\nTanh+lin\nBreak\nAsym 2";

// Must match typeNames entry by entry, since the chosen number indexes this table directly. A name
// without a type here would read past the end.
constexpr WaveShaper::Type types[] = {
    WaveShaper::arcsinh,     WaveShaper::asym1,    WaveShaper::prog1,      WaveShaper::prog2,
    WaveShaper::prog3,       WaveShaper::sudden,   WaveShaper::hardclip,   WaveShaper::puncher1,
    WaveShaper::puncher2,    WaveShaper::puncher3, WaveShaper::overshoot,  WaveShaper::bitcrush,
    WaveShaper::slewRate,    WaveShaper::lopsided, WaveShaper::porridge,   WaveShaper::smartE1,
    WaveShaper::smartE2,     WaveShaper::attract,  WaveShaper::randomWalk, WaveShaper::squareRoot,
    WaveShaper::belt,        WaveShaper::badMood,  WaveShaper::bounce,     WaveShaper::light1,
    WaveShaper::light2,      WaveShaper::light3,   WaveShaper::tanh,       WaveShaper::tanhLinear,
    WaveShaper::breakLinear, WaveShaper::asym2,
};

constexpr int audioFrequency = 3;

constexpr ParamRow highPassOf(int stage) {
    return {
        "Stage %d input high-pass filter cutoff frequency\nStage %d input HPF frequency\nStage %d HPF cutoff "
        "frequency\nStage %d HPF frequency\nStage %d HPF freq\nStage %d HPF\nS%d HPF",
        "Hz",
        logarithmic(3.0, 3000.0),
        30.0,
        plain("%4.0f"),
        stage,
        0.01,
        stage,
        audioFrequency
    };
}
constexpr ParamRow biasOf(int stage) {
    return { "Stage %d bias\nS%d bias", "%", linear(-1.0, 1.0), 0.0, percent("%+6.1f"), stage, 0.01, stage };
}
constexpr ParamRow typeOf(int stage) {
    return { "Stage %d distortion type\nStage %d disto type\nStage %d type\nS%d type",
             "",
             growingChoice(typeNames),
             0.0,
             chosenText(),
             stage,
             0.0,
             stage };
}
constexpr ParamRow gainOf(int stage) {
    return { "Stage %d distortion gain\nStage %d gain\nS%d gain",
             "dB",
             logarithmic(0.1, 1000.0),
             1.0,
             decibels("%+5.1f"),
             stage,
             0.01,
             stage };
}
constexpr ParamRow lowPassOf(int stage) {
    return {
        "Stage %d output low-pass filter cutoff frequency\nStage %d output LPF frequency\nStage %d LPF cutoff "
        "frequency\nStage %d LPF frequency\nStage %d LPF freq\nStage %d LPF\nS%d LPF",
        "Hz",
        logarithmic(20.0, 20480.0),
        20480.0,
        plain("%5.0f"),
        stage,
        0.01,
        stage,
        audioFrequency
    };
}

// A filter that leaps is a short loud noise in front of so much gain, so all of them glide.
constexpr ParamRow parameters[] = {
    // labels, unit, scale, initial, display, group, glide, number, category
    { "Crossover frequency\nCrossover freq\nCrossover\nXover", "Hz", logarithmic(5.0, 20480.0), 30.0, plain("%5.0f"),
      generalGroup, 0.01, 0, audioFrequency },
    { "Input low-pass filter cutoff frequency\nInput LPF frequency\nLPF freq\nLPF", "Hz", logarithmic(20.0, 20480.0),
      20480.0, plain("%5.0f"), generalGroup, 0.01, 0, audioFrequency },
    { "Attack gain modifier\nAttack gain mod\nAttack gain\nAtk gain\nAtk G", "dB", logarithmic(0.0625, 16.0), 1.0,
      decibels("%+5.1f"), generalGroup, 0.01 },
    { "Sustain gain modifier\nSustain gain mod\nSustain gain\nSus gain\nSus G", "dB", logarithmic(0.0625, 16.0), 1.0,
      decibels("%+5.1f"), generalGroup, 0.01 },
    highPassOf(1),
    biasOf(1),
    typeOf(1),
    gainOf(1),
    lowPassOf(1),  //
    highPassOf(2),
    biasOf(2),
    typeOf(2),
    gainOf(2),
    lowPassOf(2),
    { "Stage 1-2 mix\nS12 mix", "%", sShaped(0.0, 1.0), 1.0, percent("%5.1f"), generalGroup, 0.01 },
    { "Low band mix\nLow mix\nL mix", "%", sShaped(0.0, 1.0), 0.0, percent("%5.1f"), generalGroup, 0.01 },
    { "Density\nDens", "%", linear(0.0, 1.0), 1.0, percent("%5.1f"), generalGroup, 0.01 },
    { "Threshold\nThresh\nThr", "dB", pseudoLog(0.0, 1.0), 0.0, decibels("%+5.1f"), generalGroup, 0.01 },
};

constexpr ModuleIdentity identity{ "dist2", "Double distortion\nDouble dist\nDist2x", "distortion", parameters };

constexpr float highestOctaves = 3.0f;  // the most that counts, however hard the attack of a note

}  // namespace

Disto2xDesc::Disto2xDesc() : ModuleDesc(identity) {}
Disto2x::Disto2x(piapi::HostInterface& newHost) : EffectModule(newHost, identity) {}

void TransientAnalyser::prepare(double sampleRate) noexcept {
    // The noise of hands and strings is high up, so the treble counts 28 dB more.
    emphasis.tune({ 0.125, 3.0, 0.0, 1.0, 1.0, 0.0 }, dsp::prewarp(2000.0, sampleRate));
    emphasis.begin(1, true);  // it never glides
    const auto share = [=](double seconds) { return dsp::followerCoef(seconds, sampleRate); };
    // Each lane is a follower of its own. Lanes 0 and 1 fall alike but rise in 0.1 and 15 ms,
    // which reveals the attack; lanes 2 and 3 rise alike but fall in 150 and 450 ms, which reveals
    // the sustain.
    attackShare = { share(0.0001), share(0.015), share(0.004), share(0.004) };
    releaseShare = { share(0.015), share(0.015), share(0.15), share(0.45) };
    // A rectified wave peaks once per half period, and without the hold the followers would sink
    // between its peaks. At 44100 Hz it lasts 441 samples.
    holdSamples = static_cast<float>(std::round(sampleRate * 0.01));  // half a period of the lowest note
}

void TransientAnalyser::clear() noexcept {
    emphasis.clear_buffers();
    peaks = levels = holds = {};
}

void TransientAnalyser::process(const float* const* in, int n, float* attack, float* sustain) noexcept {
    emphasis.begin(n, false);
    dsp::iir::FirstOrder filter = emphasis;
    Float4 peak = peaks, level = levels, hold = holds;
    const Float4 none(0.0f), one(1.0f), full(holdSamples), smallest(1e-18f);
    // Sets the limit for n: 64 samples per call.
    Float4 found[64];
    for (int i = 0; i < n; ++i) {
        const Float4 sides = dsp::abs(filter.process_sample({ in[0][i], in[1][i], 0.0f, 0.0f }));
        // The sides are rectified before they are averaged, so opposite phases don't cancel. All
        // four lanes get the same level.
        const Float4 x(0.5f * (sides.lanes[0] + sides.lanes[1]));
        const auto isUp = x.lanes >= peak.lanes;
        const Float4 release = hold.lanes > 0.0f ? none.lanes : releaseShare.lanes;
        peak = peak + Float4(isUp ? attackShare.lanes : release.lanes) * (x - peak);
        hold = isUp ? full.lanes : dsp::max(hold - one, none).lanes;
        level = level + Float4(peak.lanes >= level.lanes ? attackShare.lanes : releaseShare.lanes) * (peak - level);
        // smallest keeps the logarithm finite. After clear(), silence leaves the lanes equal, so
        // attack and sustain are 0.
        found[i] = dsp::fastLog2(level + smallest);
    }
    for (int i = 0; i < n; ++i) {
        // A difference of logarithms is a ratio in octaves: a quick level of 0.4 over a slow one
        // of 0.1 is an attack of 2.
        attack[i] = std::max(0.0f, found[i].lanes[0] - found[i].lanes[1]);
        sustain[i] = std::max(0.0f, found[i].lanes[3] - found[i].lanes[2]);
    }
    emphasis = filter;
    peaks = peak;
    levels = level;
    holds = hold;
}

void Disto2x::prepare(double newSampleRate, int maxBlockLength) {
    sampleRate = newSampleRate;
    analyser.prepare(sampleRate);
    offsetFilter.tune(dsp::firstOrderHighpass, dsp::prewarp(30.0, sampleRate));
    for (DistoStage& stage : stages) stage.prepare(sampleRate, maxBlockLength);
    levelBefore.set_sample_freq(sampleRate);
    levelAfter.set_sample_freq(sampleRate);
}

int Disto2x::latencySamples() const noexcept {
    return static_cast<int>(std::lround(stages[0].delaySamples() + stages[1].delaySamples()));
}

void Disto2x::update(Groups changed) noexcept {
    if (changed[generalGroup]) {
        crossover.tune(value(crossoverHz), sampleRate);
        inputFilter.tune(dsp::butterworthLowpass, dsp::prewarp(value(lowPassHz), sampleRate));
        // Octaves of gain per octave of attack: a factor of 2 becomes 1, and 0 dB becomes 0, which
        // takes the attack out of the sum in process().
        attackOctaves.to(static_cast<float>(std::log2(value(attackGain))));
        sustainOctaves.to(static_cast<float>(std::log2(value(sustainGain))));
        stageMix.to(static_cast<float>(value(stageBalance)));
        lowMix.to(static_cast<float>(value(lowBand)));
        density.to(static_cast<float>(value(densityShare)));
        lowestLevel = static_cast<float>(value(threshold));
    }
    for (std::size_t i = 0; i < stages.size(); ++i) {
        if (!changed[firstStageGroup + i]) continue;
        const int first = firstStage + perStage * static_cast<int>(i);
        stages[i].set_hpf_freq(value(first + highPassHz));
        stages[i].set_bias(static_cast<float>(value(first + biasShare)));
        stages[i].set_type(types[std::lround(value(first + distortionType))]);
        stages[i].set_gain(static_cast<float>(value(first + distortionGain)));
        stages[i].set_lpf_freq(value(first + outputHz));
    }
}

void Disto2x::clear() noexcept {
    analyser.clear();
    clearSound();
}

void Disto2x::clearSound() noexcept {
    crossover.clear_buffers();
    inputFilter.clear_buffers();
    offsetFilter.clear_buffers();
    for (DistoStage& stage : stages) stage.clear_buffers();
    firstDelay.clear();
    lowDelay.clear();
    levelBefore.clear_buffers();
    levelAfter.clear_buffers();
}

void Disto2x::do_listen(const float* const* in, int n) noexcept {
    float attack[maxBlock], sustain[maxBlock];
    // The results are dropped; only the analyser's memory counts here.
    analyser.process(in, n, attack, sustain);
    events.request_steady();
    clearSound();
}

void Disto2x::process(const Block& block) noexcept {
    const int n = block.n;
    float attack[maxBlock], sustain[maxBlock];
    analyser.process(block.in, n, attack, sustain);
    dsp::Ramp attackGains = attackOctaves.over(n, block.isSteady),
              sustainGains = sustainOctaves.over(n, block.isSteady);
    for (int i = 0; i < n; ++i) {
        const float up = attackGains.next(), on = sustainGains.next();
        // Both contributions add up to one gain in octaves. With up = 1, an attack of 5 octaves
        // counts as 3 and gives a factor of 8. Above 3 the cap rises to up itself, so up = 4
        // allows 16 octaves. With both modifiers at 0 the gain is 2^0 = 1.
        attack[i] = up * std::min(attack[i], std::max(highestOctaves, up)) +
                    on * std::min(sustain[i], std::max(highestOctaves, on));
    }
    for (int i = 0; i < n; ++i) attack[i] = dsp::fastExp2(attack[i]);

    float buffers[4][maxBlock];
    float *const low[] = { buffers[0], buffers[1] }, *const high[] = { buffers[2], buffers[3] };
    crossover.begin(n, block.isSteady);
    inputFilter.begin(n, block.isSteady);
    auto splitter = crossover;
    for (int i = 0; i < n; ++i) {
        const Float4 bands = splitter.process_sample(Float4(block.in[0][i], block.in[1][i], 0.0f, 0.0f) * Float4(0.5f));
        low[0][i] = bands.lanes[0];
        low[1][i] = bands.lanes[1];
        high[0][i] = bands.lanes[2];
        high[1][i] = bands.lanes[3];
    }
    crossover = splitter;
    const dsp::Ramp kept = density.over(n, block.isSteady), clean = lowMix.over(n, block.isSteady);
    // At a steady density of 1 there is nothing to restore and the followers are skipped. The step
    // is checked too, because a glide may just be leaving 1.
    const bool isRestoring = kept.value != 1.0f || kept.step != 0.0f;
    PieceLevels before;
    // Measured ahead of the input filter and the drive, so the reference is the upper band as the
    // crossover delivers it.
    if (isRestoring) before = levelBefore.follow(high, n);
    auto filter = inputFilter;
    int index = 0;
    dsp::runBothSides(high, high, n, [&](Float4 x) { return filter.process_sample(x) * Float4(attack[index++]); });
    inputFilter = filter;

    // The first stage works in place, so high now holds its output, which feeds both the second
    // stage and the mix below.
    stages[0].process_block(high, high, n, block.isSteady);
    stages[1].process_block(block.out, high, n, block.isSteady);
    // Only now may high be delayed, as the second stage has read it. The first stage's sound waits
    // 4 samples for the second stage, and the bass 8 samples for both; paths out of step would
    // colour the mixes.
    firstDelay.process(high[0], high[1], n, stageDelay);
    lowDelay.process(low[0], low[1], n, 2 * stageDelay);

    offsetFilter.begin(n, block.isSteady);
    auto offset = offsetFilter;
    dsp::Ramp balance = stageMix.over(n, block.isSteady);
    index = 0;
    dsp::runBothSides(block.out, block.out, n, [&](Float4 second) {
        const Float4 first(high[0][index], high[1][index], 0.0f, 0.0f);
        ++index;
        // A balance of 0 gives the first stage alone, 1 the second. The high-pass filter then
        // takes out the constant offset that a biased or lopsided curve leaves.
        return offset.process_sample(first + (second - first) * Float4(balance.next()));
    });
    offsetFilter = offset;

    if (isRestoring) {
        const PieceLevels after = levelAfter.follow(block.out, n);
        followGain(block.out, n, restored, block.isSteady, [&](std::size_t piece, float end) {
            return restoringGain(before[piece], after[piece], lowestLevel, kept.value + kept.step * end);
        });
    } else {
        // The next glide away from full density then starts from a gain of 1.
        restored = 1.0f;
    }
    // Comes after the restoring, so density leaves the bass alone. It is a crossfade: 0.25 takes a
    // quarter of bass and three quarters of distortion, 1 takes bass only. Each side walks the
    // block separately, so the ramp is computed from i instead of being advanced by next().
    for (int side : { 0, 1 })
        for (int i = 0; i < n; ++i)
            block.out[side][i] +=
                (low[side][i] - block.out[side][i]) * (clean.value + clean.step * static_cast<float>(i + 1));
}

}  // namespace kqv::pi::dist2

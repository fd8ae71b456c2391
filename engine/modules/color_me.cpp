/*
 * Shapes stereo sound with three resonant formant filters in series, whose frequencies glide
 * between chosen vowels. `update` turns the parameters into filter tunings and an input gain, and
 * `process` ramps towards them while it filters. The first two formants share one four-lane
 * vector, left and right of each, and the third has its own. To run the first two side by side,
 * the second works two samples behind the first, and extra steps at the end of each block make up
 * for this, so the output isn't delayed.
 */
#include "engine/modules/color_me.h"

#include "engine/dsp/design.h"

#include <algorithm>
#include <cmath>

namespace kqv::pi::colorme {
namespace {

using namespace param;

// Has to match the order of the rows in `parameters`. From `firstVowel` on, type and set
// alternate, one pair for each of the `maxVowels` vowels.
enum Parameter { morph, resonance, selectivity, transpose, formantCount, vowelCount, firstVowel };
constexpr int maxVowels = 4;

constexpr ParamRow vowelType(int number, double initial) {
    return { "Vowel %d type\nV %d type\nV%dT", "", choice(vowelNames), initial, chosenText(), 0, 0.0, number };
}
constexpr ParamRow vowelSet(int number) {
    return { "Vowel %d set\nV %d set\nV%dS", "", choice(vowelSetNames), 0.0, chosenText(), 0, 0.0, number };
}

constexpr ParamRow parameters[] = {
    // labels, unit, scale, initial, display, group, glide
    { "Vowel morphing\nMorphing\nMorph\nMor", "%", linear(0.0, 1.0), 0.0, percent("%5.1f"), 0, 0.01 },
    { "Formant resonance\nFormant reso\nReso\nRes", "dB", logarithmic(1.0, 100.0), 10.0, decibels("%+5.1f"), 0, 0.01 },
    { "Formant selectivity\nFormant Q\nQ", "", logarithmic(1.0, 100.0), 10.0, plain("%5.1f"), 0, 0.01 },
    { "Formant transpose\nFormant transp\nTranspose\nTransp\nTrn", "semitones", linear(-12.0, 12.0), 0.0,
      plain("%+5.1f"), 0, 0.01 },
    { "Number of formants\nN formants\nFormants\nFrm", "", integer(2, 3), 3.0, plain("%.0f") },
    { "Number of vowels\nN vowels\nVowels\nVow", "", integer(2, maxVowels), 2.0, plain("%.0f") },
    vowelType(1, 0.0),
    vowelSet(1),
    vowelType(2, 1.0),
    vowelSet(2),
    vowelType(3, 2.0),
    vowelSet(3),
    vowelType(4, 3.0),
    vowelSet(4),
};

constexpr ModuleIdentity identity{ "colorme", "Color Me\nColorMe\nColMe", "eq:filter\nvocal", parameters };

// clang-format off
/// Hz, in the order of the names, for three voices.
constexpr float formantHz[3][10][3] = {
    { { 306, 2456, 3389 }, { 417, 2351, 3128 }, { 660, 2080, 2954 }, { 788, 1503, 2737 }, { 305, 2046, 2535 },
      { 469, 1605, 2581 }, { 647, 1690, 2753 }, { 311,  804, 2485 }, { 461,  855, 2756 }, { 634, 1180, 2690 } },
    { { 275, 2585, 3815 }, { 405, 2553, 3346 }, { 614, 2306, 3137 }, { 830, 1438, 2900 }, { 276, 2091, 2579 },
      { 409, 1599, 2703 }, { 599, 1678, 2843 }, { 291,  779, 2648 }, { 415,  842, 2862 }, { 595, 1144, 2907 } },
    { { 348, 2365, 3130 }, { 423, 2176, 2860 }, { 526, 2016, 2800 }, { 685, 1677, 2735 }, { 371, 2063, 2745 },
      { 420, 1693, 2687 }, { 436, 1643, 2715 }, { 404, 1153, 2742 }, { 438, 1140, 2790 }, { 528, 1347, 2743 } },
};
// clang-format on

}  // namespace

ColorMeDesc::ColorMeDesc() : ModuleDesc(identity) {}
ColorMe::ColorMe(piapi::HostInterface& newHost) : EffectModule(newHost, identity) {}

void ColorMe::slowDownHighPeaks() noexcept {
    const double now = states.get_val_end(resonance), target = states.get_val_tgt(resonance);
    // Looks at both ends of the glide, so coming down from a high peak is slowed as well as going
    // up to one.
    const bool isHigh = std::max(now, target) > 0.7;
    // Without this, each update would start the glide again.
    if (isHigh == isSlow) return;
    isSlow = isHigh;
    states.set_ramp_time(resonance, isHigh ? 0.05 : 0.01);
    if (!isHigh) return;
    states.set_val(resonance, now);  // ends the fast glide, which would continue
    states.set_val(resonance, target);
}

void ColorMe::update(Groups) noexcept {
    slowDownHighPeaks();
    const float peakGain = static_cast<float>(value(resonance)), q = static_cast<float>(value(selectivity));
    // Twelve semitones double the frequencies: +12 gives 2, -12 gives 0.5.
    const float ratio = dsp::fastExp2(static_cast<float>(value(transpose)) / 12.0f);

    // With 3 vowels and morphing at 0.75 this is 1.5: halfway between the second vowel and the
    // third.
    const float position = static_cast<float>((value(vowelCount) - 1.0) * value(morph));
    // The limit keeps the lookup inside the parameters when morphing reaches the last of four
    // vowels. The share is 0 there, so the repeated vowel has no effect.
    const int vowel = static_cast<int>(position), next = std::min(vowel + 1, maxVowels - 1);
    const float share = position - static_cast<float>(vowel);
    const auto formantsOf = [this](int i) {
        return formantHz[static_cast<int>(value(firstVowel + 2 * i + 1))][static_cast<int>(value(firstVowel + 2 * i))];
    };
    const float *from = formantsOf(vowel), *to = formantsOf(next);

    const double damping = 1.0 / q;
    const auto tune = [&](int formant, Formants& lanes, int firstLane) {
        const double k = dsp::prewarp((from[formant] + (to[formant] - from[formant]) * share) * ratio, sampleRate);
        // An unused formant is tuned with a gain of 0 rather than skipped, so its filter keeps
        // running and can come back without a stale state.
        const bool isUsed = formant < static_cast<int>(value(formantCount));
        // A band-pass with this damping peaks at 1 / damping, so the factor makes the boost
        // independent of the selectivity. For a peak gain of 10 and a Q of 10, the gain is 0.9,
        // the band adds 0.9 * 10 = 9, and with the direct sound that makes 10.
        lanes.tune(k, damping, isUsed ? (peakGain - 1.0) * damping : 0.0, firstLane);
    };
    tune(0, firstTwo, 0);
    tune(1, firstTwo, 2);
    tune(2, third, 0);

    // Narrow, high peaks hold little of the spectrum but make it much louder: this keeps the level of wide-band sound.
    // After the filters it would raise the energy stored in them when the resonance is turned down.
    const float rise = peakGain - 1.0f;
    // A peak gain of 1 gives exactly 1 here. With a peak gain and a Q of 10 it's 910 / 2881, or
    // about 0.32.
    inputGain.to(peakGain * (q * rise + 1.0f) / (rise * peakGain * (3.0f * peakGain + 2.0f) + 1.0f));
}

void ColorMe::Formants::tune(double k, double damping, double gain, int firstLane) noexcept {
    const double g = 1.0 / k, scale = 2.0 / (1.0 + g * (g + damping));
    // The second value equals scale - 2, but as a product it stays precise at low frequencies,
    // where both numbers nearly cancel. With g = 1 and a damping of 0.1, scale is 0.952 and the
    // value -1.048. The two lanes are left and right.
    tuning.set({ g * scale, -g * (g + damping) * scale, g * g * scale, gain }, firstLane, firstLane + 1);
}

void ColorMe::clear() noexcept {
    firstTwo.clear();
    third.clear();
}

void ColorMe::process(const Block& block) noexcept {
    using dsp::Float4;
    // If the first two formants were only one sample apart, each step would have to wait for the whole of the one
    // before.
    constexpr int lag = 2;
    // The ramps are laid out over the whole block including its pending part, and a continued
    // block takes up the saved runs instead of beginning new ones.
    const int n = block.n, whole = n + block.pending;
    const bool goesOn = block.isContinued;
    Formants::Run pair = goesOn ? paused.firstTwo : firstTwo.begin(whole, block.isSteady),
                  last = goesOn ? paused.third : third.begin(whole, block.isSteady);
    dsp::Ramp gain = goesOn ? paused.inputGain : inputGain.over(whole, block.isSteady);
    const float *const left = block.in[0], *const right = block.in[1];
    float *const leftOut = block.out[0], *const rightOut = block.out[1];
    Float4 before, twoBefore;  // the pair's last outputs
    const auto enter = [&](Float4 x) {
        // Lanes 0 and 1 take the new input, lanes 2 and 3 what the first formant gave two steps
        // ago. Sample 5 thus passes the first formant at step 5, the second at step 7, and then
        // leaves through the third.
        const Float4 y = pair.process(dsp::pick<0, 1, 4, 5>(x, twoBefore));
        twoBefore = before;
        before = y;
    };
    // Each call moves the gain ramp on, so it has to be called once for each sample, in order.
    const auto input = [&](int i) { return Float4(left[i], right[i], 0.0f, 0.0f) * Float4(gain.next()); };
    const auto leave = [&](int i) {
        const Float4 y = last.process(dsp::pick<2, 3, 6, 7>(before, before));
        leftOut[i] = y.lanes[0];
        rightOut[i] = y.lanes[1];
    };
    // A formant waits before the block has reached it and after it has left.
    const auto enterSomeLanes = [&](int step) {
        const Formants::Run waiting = pair;
        enter(step < n ? input(step) : Float4());
        // Selects the lanes that have a sample at this step. In a block of one sample, step 1
        // gives 2 and 1, a range without lanes: the first formant is done and the second hasn't
        // started.
        const int firstLane = step < n ? 0 : 2, lastLane = step < lag ? 1 : 3;
        const auto keepWaiting = [=](Float4& value, Float4 old) {
            value = dsp::mergeLanes(firstLane, lastLane, value, old);
        };
        keepWaiting(pair.memory.band, waiting.memory.band);
        keepWaiting(pair.memory.low, waiting.memory.low);
        // The tuning glides by a step with each sample, so waiting lanes must not move on here
        // either.
        for (std::size_t i = 0; i < pair.tuning.now.size(); ++i) keepWaiting(pair.tuning.now[i], waiting.tuning.now[i]);
    };

    // With 4 samples, steps 0 and 1 just fill the first formant, steps 2 and 3 run both and write
    // outputs 0 and 1, and steps 4 and 5 empty the second and write outputs 2 and 3.
    int step = 0;
    for (; step < lag; ++step) enterSomeLanes(step);
    for (; step < n; ++step) {
        enter(input(step));
        leave(step - lag);
    }
    for (; step < n + lag; ++step) {
        enterSomeLanes(step);
        leave(step - lag);
    }
    firstTwo.end(pair);
    third.end(last);
    if (block.pending > 0) paused = { pair, last, gain };
}

}  // namespace kqv::pi::colorme

#include "engine/modules/color_me.h"

#include "engine/dsp/design.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace kqv::pi::colorme {
namespace {

using namespace param;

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

void ColorMe::update(Groups) noexcept {
    const float peakGain = static_cast<float>(value(resonance)), q = static_cast<float>(value(selectivity));
    const float ratio = dsp::fastExp2(static_cast<float>(value(transpose)) / 12.0f);

    const float position = static_cast<float>((value(vowelCount) - 1.0) * value(morph));
    const int vowel = static_cast<int>(position), next = std::min(vowel + 1, maxVowels - 1);
    const float share = position - static_cast<float>(vowel);
    const auto formantsOf = [this](int i) {
        return formantHz[static_cast<int>(value(firstVowel + 2 * i + 1))][static_cast<int>(value(firstVowel + 2 * i))];
    };
    const float *from = formantsOf(vowel), *to = formantsOf(next);

    const std::size_t count = static_cast<std::size_t>(value(formantCount));
    for (std::size_t i = 0; i < formants.size(); ++i) {
        const float gain = i < count ? peakGain : 1.0f;  // a peak of 1 lets the sound pass
        formants[i].tune((from[i] + (to[i] - from[i]) * share) * ratio, sampleRate, gain, q);
    }

    // Narrow, high peaks hold little of the spectrum but make it much louder: this keeps the level of wide-band sound.
    const float rise = peakGain - 1.0f;
    outputGain = peakGain * (q * rise + 1.0f) / (rise * peakGain * (3.0f * peakGain + 2.0f) + 1.0f);
}

void ColorMe::clear() noexcept {
    for (Formant& formant : formants) formant.ic1 = formant.ic2 = {};
}

void ColorMe::process(const Block& block) noexcept {
    // A moved control arrives at the end of the block. In one step it would click, and a turned one would buzz.
    const float perSample = 1.0f / static_cast<float>(block.n);
    auto stages = formants;
    for (Formant& formant : stages) {
        if (block.isSteady) formant.tuning = formant.target;
        formant.step = (formant.target - formant.tuning) * dsp::Float4(perSample);
    }
    if (block.isSteady) lastOutputGain = outputGain;
    const dsp::Float4 gainStep((outputGain - lastOutputGain) * perSample);
    dsp::Float4 gain(lastOutputGain);

    const float *left = block.in[0], *right = block.in[block.channels - 1];
    for (int i = 0; i < block.n; ++i) {
        dsp::Float4 x(left[i], right[i], 0.0f, 0.0f);
        for (Formant& formant : stages) x = formant.process(x);
        gain = gain + gainStep;
        float out[4];
        (x * gain).store(out);
        for (int c = 0; c < block.channels; ++c) block.out[c][i] = out[c];
    }
    for (Formant& formant : stages) formant.tuning = formant.target;
    formants = stages;
    lastOutputGain = outputGain;
}

void ColorMe::Formant::tune(double frequencyHz, double sampleRate, float peakGain, float selectivity) noexcept {
    // The usual tangent coefficients, numerator and denominator multiplied by the squared cosine.
    const double w = std::numbers::pi * dsp::designTurns(frequencyHz, sampleRate);
    const double sine = std::sin(w), sine2 = std::sin(2.0 * w), damping = 1.0 / static_cast<double>(selectivity);
    const double scale = 1.0 / (damping * sine2 + 2.0);
    target = { static_cast<float>(sine2 * scale), static_cast<float>(-(2.0 * sine * sine + damping * sine2) * scale),
               static_cast<float>(2.0 * sine * sine * scale), (peakGain - 1.0f) / selectivity };
}

/// No tuning lets the energy in `ic1` and `ic2` grow by itself, and so no mixture of two does: the way from one to the
/// other is as stable as its ends.
dsp::Float4 ColorMe::Formant::process(dsp::Float4 x) noexcept {
    tuning = tuning + step;
    const dsp::Float4 g0 = dsp::pick<0, 0, 4, 4>(tuning, tuning), g1 = dsp::pick<1, 1, 5, 5>(tuning, tuning),
                      g2 = dsp::pick<2, 2, 6, 6>(tuning, tuning), bandGain = dsp::pick<3, 3, 7, 7>(tuning, tuning);
    const dsp::Float4 t0 = x - ic2, t1 = g0 * t0 + g1 * ic1, t2 = g2 * t0 + g0 * ic1;
    const dsp::Float4 out = x + bandGain * (ic1 + t1);
    ic1 = ic1 + t1 + t1;
    ic2 = ic2 + t2 + t2;
    return out;
}

}  // namespace kqv::pi::colorme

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
        if (i < count) {
            formants[i].tune((from[i] + (to[i] - from[i]) * share) * ratio, sampleRate, peakGain, q);
        } else {
            formants[i].bandGain = 0.0f;  // passes the signal
        }
    }

    // Narrow, high peaks hold little of the spectrum but make it much louder: this keeps the level of wide-band sound.
    const float rise = peakGain - 1.0f;
    outputGain = peakGain * (q * rise + 1.0f) / (rise * peakGain * (3.0f * peakGain + 2.0f) + 1.0f);
}

void ColorMe::clear() noexcept {
    for (Formant& formant : formants) formant.ic1 = formant.ic2 = {};
    arriveAtGains();
}

void ColorMe::arriveAtGains() noexcept {
    lastOutputGain = outputGain;
    for (Formant& formant : formants) formant.lastBandGain = formant.bandGain;
}

/// Gains glide from the last block's to this one's. In steps, a turn of the resonance crackles.
void ColorMe::process(const Block& block) noexcept {
    if (block.isSteady) arriveAtGains();
    const float *left = block.in[0], *right = block.in[block.channels - 1];
    const float step = 1.0f / static_cast<float>(block.n), outputChange = outputGain - lastOutputGain;
    auto stages = formants;
    for (int i = 0; i < block.n; ++i) {
        const float progress = step * static_cast<float>(i + 1);
        dsp::Float4 x(left[i], right[i], 0.0f, 0.0f);
        for (Formant& formant : stages) x = formant.process(x, progress);
        float out[4];
        (x * dsp::Float4(lastOutputGain + outputChange * progress)).store(out);
        for (int c = 0; c < block.channels; ++c) block.out[c][i] = out[c];
    }
    formants = stages;
    arriveAtGains();
}

void ColorMe::Formant::tune(double frequencyHz, double sampleRate, float peakGain, float selectivity) noexcept {
    // The sine form of the usual tangent coefficients, which is finite at every frequency.
    const double w = std::numbers::pi * frequencyHz / sampleRate;
    const double sine = std::sin(w), sine2 = std::sin(2.0 * w), damping = 1.0 / static_cast<double>(selectivity);
    const double scale = 1.0 / (damping * sine2 + 2.0);
    g0 = static_cast<float>(sine2 * scale);
    g1 = static_cast<float>(-(2.0 * sine * sine + damping * sine2) * scale);
    g2 = static_cast<float>(2.0 * sine * sine * scale);
    bandGain = (peakGain - 1.0f) / selectivity;
}

dsp::Float4 ColorMe::Formant::process(dsp::Float4 x, float progress) noexcept {
    const dsp::Float4 a(g0), b(g1), c(g2);
    const dsp::Float4 t0 = x - ic2, t1 = a * t0 + b * ic1, t2 = c * t0 + a * ic1;
    const dsp::Float4 out = x + dsp::Float4(lastBandGain + (bandGain - lastBandGain) * progress) * (ic1 + t1);
    ic1 = ic1 + t1 + t1;
    ic2 = ic2 + t2 + t2;
    return out;
}

}  // namespace kqv::pi::colorme

#include "engine/modules/color_me.h"

#include "engine/dsp/design.h"

#include <algorithm>
#include <cmath>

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
        const double gain = i < count ? peakGain : 1.0, damping = 1.0 / q;  // a peak of 1 lets the sound pass
        formants[i].tune({ 1.0, gain * damping, 1.0, 1.0, damping, 1.0 },
                         dsp::prewarp((from[i] + (to[i] - from[i]) * share) * ratio, sampleRate));
    }

    // Narrow, high peaks hold little of the spectrum but make it much louder: this keeps the level of wide-band sound.
    // Behind the filters it would raise what they have stored when the resonance is turned down.
    const float rise = peakGain - 1.0f;
    inputGain.to(peakGain * (q * rise + 1.0f) / (rise * peakGain * (3.0f * peakGain + 2.0f) + 1.0f));
}

void ColorMe::clear() noexcept {
    for (dsp::iir::StateVariable& formant : formants) formant.clear_buffers();
}

void ColorMe::process(const Block& block) noexcept {
    auto stages = formants;
    for (dsp::iir::StateVariable& formant : stages) formant.begin(block.n, block.isSteady);
    dsp::Ramp gain = inputGain.over(block.n, block.isSteady);
    dsp::runBothSides(block.out, block.in, block.n, [&](dsp::Float4 x) {
        x = x * dsp::Float4(gain.next());
        for (dsp::iir::StateVariable& formant : stages) x = formant.process_sample(x);
        return x;
    });
    formants = stages;
}

}  // namespace kqv::pi::colorme

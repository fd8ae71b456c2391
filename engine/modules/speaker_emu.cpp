/*
 * Filters both sides through a chain of sections that imitates a loudspeaker, subtracts one
 * delayed copy and blends the result with the input. `tune` fills a cabinet from one of three
 * tables, two sections to a `StateVariable`. `update` sets targets, and `process` glides to them.
 * When the model changes, the previous cabinet runs on beside the new one until the crossfade is
 * over; the delay line is fed after that crossfade, so both models share one reflection.
 */
#include "engine/modules/speaker_emu.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

namespace kqv::pi::spkem {
namespace {

using namespace param;
using dsp::Float4;

enum Parameter { modelChoice, midLevel, midHz, trebleLevel, trebleHz, combLevel, sides };

constexpr ParamRow parameters[] = {
    // labels, unit, scale, initial, display, group, glide, number, category
    { "Type", "", choice("0\n1A\n1B"), 0.0, chosenText() },
    { "Mid level\nMid lvl\nM Lvl", "dB", logarithmic(1.0, 4.0), 2.2387211, decibels("%+5.1f") },
    { "Mid frequency\nMid freq\nM freq", "Hz", logarithmic(1500.0, 3000.0), 1700.0, plain("%4.0f"), 0, 0.0, 0, 3 },
    { "Treble level\nTreble lvl\nT Lvl", "dB", logarithmic(0.001, 0.1), 0.022387212, decibels("%+5.1f") },
    { "Treble frequency\nTreble freq\nT freq", "Hz", logarithmic(4000.0, 8000.0), 6500.0, plain("%4.0f"), 0, 0.0, 0,
      3 },
    { "Comb level\nComb lvl\nC Lvl", "%", linear(0.0, 0.5), 0.125, percent("%4.1f") },
    { "Channels\nChn", "", choice("All\nLeft\nRight"), 0.0, chosenText() },
};

constexpr ModuleIdentity identity{ "spkemu1", "Speaker emulator\nSpeaker emu\nSpk emu", "amp-simulator\nguitar",
                                   parameters };

struct Section {
    double hz;
    dsp::AnalogueFilter shape;
};

// clang-format off
constexpr Section model0[] = {  // plus four that the controls move
    { 320.0, { 1.0, 0.31108478, 1.0, 1.0, 0.3571731, 1.0 } },
    { 1050.0, { 1.0, 0.64784336, 1.0, 1.0, 0.38589576, 1.0 } },
    { 1500.0, { 1.0, 0.26477608, 1.0, 1.0, 0.41964176, 1.0 } },
    { 10000.0, { 1.0, 0.18744712, 1.0, 1.0, 0.5927598, 1.0 } },
};
constexpr Section model1A[] = {
    { 73.0, { 0.34, 0.4485348, 1.0, 1.0, 0.7692308, 1.0 } },
    { 73.0, { 0.0, 0.0, 1.0, 1.0, 0.8, 1.0 } },
    { 144.0, { 1.0, 0.35355338, 1.0, 1.0, 0.70710677, 1.0 } },
    { 180.0, { 1.0, 0.61237246, 1.0, 1.0, 0.40824828, 1.0 } },
    { 300.0, { 1.0, 0.18439089, 1.0, 1.0, 0.21693046, 1.0 } },
    { 620.0, { 1.0, 0.11517511, 1.0, 1.0, 0.17719248, 1.0 } },
    { 760.0, { 1.0, 0.049497478, 0.98, 1.0, 0.05, 1.0 } },
    { 920.0, { 1.0, 0.1264911, 1.0, 1.0, 0.07905694, 1.0 } },
    { 1100.0, { 1.0, 0.06733003, 1.02, 1.0, 0.06666667, 1.0 } },
    { 1580.0, { 1.0, 0.1457738, 1.0, 1.0, 0.42874646, 1.0 } },
    { 2200.0, { 1.0, 0.3125, 0.25, 1.0, 0.625, 1.0 } },
    { 3300.0, { 1.0, 1.3162727, 0.8660254, 1.0, 1.5199008, 1.1547005 } },
    { 3600.0, { 1.0, 0.0, 0.0, 1.0, 0.11764706, 1.0 } },
    { 5000.0, { 1.0, 0.21428572, 1.0, 1.0, 0.0952381, 1.0 } },
    { 7000.0, { 1.0, 0.056237347, 1.024695, 1.0, 0.054882035, 0.9759001 } },
    { 9700.0, { 1.0, 0.4506939, 1.0, 1.0, 0.13867505, 1.0 } },
};
constexpr Section model1B[] = {
    { 73.0, { 0.34, 0.4485348, 1.0, 1.0, 0.7692308, 1.0 } },
    { 73.0, { 0.0, 0.0, 1.0, 1.0, 0.8, 1.0 } },
    { 130.0, { 1.0, 0.35355338, 1.0, 1.0, 0.70710677, 1.0 } },
    { 170.0, { 1.0, 0.5237828, 1.0, 1.0, 0.2618914, 1.0 } },
    { 300.0, { 0.8, 1.6917939, 0.8944272, 1.0, 1.8914832, 0.8944272 } },
    { 870.0, { 1.0, 0.1706856, 1.0488088, 1.0, 0.16274235, 0.9534626 } },
    { 1780.0, { 1.0, 0.23143774, 1.183216, 1.0, 0.19560058, 0.8451542 } },
    { 3750.0, { 1.0, 0.0, 0.0, 1.0, 1.25, 1.0 } },
    { 3720.0, { 1.0, 0.048476797, 0.94, 1.0, 0.05, 1.0 } },
    { 6000.0, { 1.0, 0.0, 0.0, 1.0, 1.25, 1.0 } },
    { 8500.0, { 1.0, 0.2795085, 1.25, 1.0, 0.25, 1.0 } },
    { 10000.0, { 1.0, 0.1, 0.01, 1.0, 1.0, 1.0 } },
};
// clang-format on
constexpr std::span<const Section> models[] = { model0, model1A, model1B };  // in pairs
// An odd section would be lost, because `begin` and `process` run `count / 2` pairs. The longest
// table has 16 sections, which is all that the 8 pairs of a `Cabinet` can hold.
static_assert(std::size(model0) % 2 == 0 && std::size(model1A) % 2 == 0 && std::size(model1B) % 2 == 0);

/// 1 below its frequency, `gain` above.
dsp::AnalogueFilter shelf(double gain, double q) noexcept {
    // The first and fourth values rule far below the frequency, the third and sixth far above it.
    // A gain of 4 has the root 2, which makes 1 / 1 below, 2 / 0.5 = 4 above and 2 at the
    // frequency itself.
    const double root = std::sqrt(gain), slope = std::sqrt(root) / q;
    return { 1.0, slope, root, 1.0, slope / root, 1.0 / root };
}

}  // namespace

SpeakerEmuDesc::SpeakerEmuDesc() : ModuleDesc(identity) {}
SpeakerEmu::SpeakerEmu(piapi::HostInterface& newHost) : EffectModule(newHost, identity) {}

void SpeakerEmu::prepare(double newSampleRate, int) {
    sampleRate = newSampleRate;
    // The line is read and written at the same index, so its length is the delay: 24 samples at
    // 44.1 kHz, 26 at 48 kHz.
    line.assign(static_cast<std::size_t>(std::lround(24.0 * sampleRate / 44100.0)), Float4());  // 19 cm there and back
}

void SpeakerEmu::tune(Cabinet& cabinet, int whichModel) noexcept {
    cabinet.count = 0;
    const auto add = [&](double hz, const dsp::AnalogueFilter& shape) {
        // Even sections use lanes 0 and 1, odd ones 2 and 3, one lane for each side. The lane has
        // to be found before the next line raises the count.
        const int lane = 2 * static_cast<int>(cabinet.count % 2);
        cabinet.pairs[cabinet.count++ / 2].tune(shape, dsp::prewarp(hz, sampleRate), lane, lane + 1);
    };
    for (const Section& section : models[whichModel]) add(section.hz, section.shape);
    if (whichModel != 0) return;
    add(value(midHz), shelf(value(midLevel), 1.5));
    // Three equal shelves make a steeper slope, and the cube root keeps their product at the level
    // set: 0.0224, or -33 dB, is three times -11 dB. With the mid shelf they bring the table's
    // four sections to an even eight.
    for (int i = 0; i < 3; ++i) add(value(trebleHz), shelf(std::cbrt(value(trebleLevel)), 0.75));
}

void SpeakerEmu::update(Groups) noexcept {
    model.to(static_cast<int>(std::lround(value(modelChoice))));
    // The other models come from constant tables, so the controls can't change them.
    if (model.now() == 0) tune(cabinets[0], 0);
    reflection.to(static_cast<float>(value(combLevel)));
    const long chosen = std::lround(value(sides));
    // A share of 0 passes that side's input unfiltered: choice 1, Left, does so on the right, and
    // choice 2 on the left.
    shares[0].to(chosen == 2 ? 0.0f : 1.0f);
    shares[1].to(chosen == 1 ? 0.0f : 1.0f);
}

void SpeakerEmu::clear() noexcept {
    for (Cabinet& cabinet : cabinets)
        for (auto& pair : cabinet.pairs) pair.clear_buffers();
    std::fill(line.begin(), line.end(), Float4());
    writeIndex = 0;
}

void SpeakerEmu::Cabinet::begin(int n, bool isSteady) noexcept {
    for (std::size_t i = 0; i < count / 2; ++i) pairs[i].begin(n, isSteady);
}

void SpeakerEmu::Cabinet::process(Float4* samples, int n) noexcept {
    for (std::size_t i = 0; i < count / 2; ++i) pairs[i].process_in_series(samples, n);
}

void SpeakerEmu::process(const Block& block) noexcept {
    dsp::Ramp share = model.over(block.n, block.isSteady), level = reflection.over(block.n, block.isSteady);
    if (model.isNew() || block.isSteady) {
        // The cabinet in use moves to the fading place with its filter memory, and the other is
        // built anew. What that one remembers belongs to an earlier model, so it is emptied, and
        // the steady `begin` puts it on its new tuning at once instead of gliding there.
        std::swap(cabinets[0], cabinets[1]);
        tune(cabinets[0], model.now());
        for (auto& pair : cabinets[0].pairs) pair.clear_buffers();
        cabinets[0].begin(1, true);
    }
    for (Cabinet& cabinet : cabinets) cabinet.begin(block.n, block.isSteady);

    Float4 now[maxBlock], before[maxBlock];
    for (int i = 0; i < block.n; ++i) now[i] = before[i] = { block.in[0][i], block.in[1][i], 0.0f, 0.0f };
    const bool isFading = share.value < 1.0f;
    if (isFading) cabinets[1].process(before, block.n);
    cabinets[0].process(now, block.n);

    dsp::Ramp left = shares[0].over(block.n, block.isSteady), right = shares[1].over(block.n, block.isSteady);
    std::size_t index = writeIndex;
    int i = 0;
    dsp::runBothSides(block.out, block.in, block.n, [&](Float4 x) {
        Float4 y = now[i];
        if (isFading) y = before[i] + Float4(share.next()) * (y - before[i]);
        ++i;
        // The line gets the sound without its reflection, so there is one echo and no tail. At
        // 44.1 kHz a level of 0.125 gives a gain of 0.875 at 0 Hz and 1.125 at 919 Hz, where 24
        // samples are half a period.
        const Float4 late = line[index];
        line[index] = y;
        index = index + 1 < line.size() ? index + 1 : 0;
        y = y - Float4(level.next()) * late;
        const float ofLeft = left.next();
        return x + Float4(ofLeft, right.next(), 0.0f, 0.0f) * (y - x);
    });
    writeIndex = index;
}

}  // namespace kqv::pi::spkem

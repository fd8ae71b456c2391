// On and Dry/Wet drawn as gates, in time with the song: what players do with echoes, rooms and sweeps.
#include "tests/effects/sound.h"

#include <gtest/gtest.h>

namespace tovex {
namespace {

using namespace test;

// One effect under test: the type that its player is made with, and the controls that differ from
// their initial values. Type 80 has two rows; the second leaves `sweeps` false, so the test of
// "On" passes over it.
struct Gated {
    int type;
    std::vector<std::pair<const char*, float>> controls;
    bool sweeps = false;  // its oscillator runs on while the effect can't be heard
};

const std::vector<Gated> gated = {
    { 62, {} },
    { 71, { { "Speed", 0.7f }, { "Depth", 0.5f }, { "Fdbk", 0.5f } }, true },
    { 72, {} },
    { 73, { { "Frequency", 0.6f } } },
    { 74, { { "Speed", 0.6f }, { "Amount", 0.8f }, { "Low", 0.8f }, { "High", 0.8f } }, true },
    { 79, { { "Speed", 0.6f }, { "Fdbk Level", 0.2f } }, true },
    { 80, { { "Speed", 0.6f }, { "Feedback", 0.5f } }, true },
    { 80, {} },  // its resonance howls
    { 82, { { "Speed", 0.6f }, { "Width", 0.5f }, { "Deph", 0.5f }, { "Mix", 0.5f }, { "Feedback", 0.5f } }, true },
    { 85, {}, true },
    { 88, {} },
    { 89, { { "1 frz", 1.0f } } },
    { 90, { { "1 frz", 1.0f } } },
};

constexpr int toneSlices = 600, slices = 900;  // 0.8 s of sound, then silence

Stereo toneThenSilence() {
    std::vector<float> tone = sine(110.0, 48000.0, toneSlices * maxSliceSamples, 0.25);
    // The last sample is multiplied by 0 and the one 1999 before it by 0.9995, a fade of about 42
    // ms.
    for (std::size_t i = 0; i < 2000; ++i)  // so that its end doesn't click by itself
        tone[tone.size() - 1 - i] *= static_cast<float>(i) / 2000.0f;
    // The added samples are zeros, 300 slices or 0.4 s in which only a tail can still sound.
    tone.resize(static_cast<std::size_t>(slices * maxSliceSamples));
    return Stereo(std::move(tone));
}

/// The gate opens for 23 slices, shuts for 23, and is open from slice `last` on.
std::vector<float> play(const Gated& effect, const char* gate, int last, float shut = 0.0f) {
    EffectPlayer player(effect.type);
    player.set("Dry/Wet", 1.0f);
    player.set("On", 1.0f);
    for (const auto& [control, value] : effect.controls) player.set(control, value);
    return player
        .play(toneThenSilence(),
              [&](int begin) {
                  const int slice = begin / maxSliceSamples;
                  // With `last` at 0 the gate never shuts, and with `slices` it is never forced
                  // open. Slice 630 shows the rest: 630 / 23 is 27, which is odd, so the gate is
                  // shut unless `last` has been reached.
                  player.set(gate, slice >= last || slice / 23 % 2 == 0 ? 1.0f : shut);
              })
        .left;
}

// Subtracts sample by sample, so a sweep that resumes at another phase shows up even if both
// sounds are equally loud. The range excludes `toSlice`.
double differenceDb(const std::vector<float>& a, const std::vector<float>& b, int fromSlice, int toSlice) {
    std::vector<float> difference;
    for (auto i = static_cast<std::size_t>(fromSlice * maxSliceSamples);
         i < static_cast<std::size_t>(toSlice * maxSliceSamples); ++i)
        difference.push_back(a[i] - b[i]);
    return rmsDb(difference);
}

TEST(Gates, TailsAndSweepsGoOnBehindDryWet) {
    for (const Gated& effect : gated) {
        // The tone ends at slice 600. The gate shuts at 621 and opens at 640, so from 645 on the
        // two sounds agree only if the tail went on unheard.
        const auto free = play(effect, "Dry/Wet", 0), cut = play(effect, "Dry/Wet", 640);
        EXPECT_LT(differenceDb(free, cut, 645, slices), -120.0) << effect.type;
    }
}

TEST(Gates, SweepsGoOnBehindOn) {
    for (const Gated& effect : gated) {
        if (!effect.sweeps) continue;
        // The last shut stretch is 299 to 321, as 330 falls into an open one. That leaves about
        // 0.24 s until slice 500 for all but the sweep to settle.
        const auto free = play(effect, "On", 0), cut = play(effect, "On", 330);
        EXPECT_LT(differenceDb(free, cut, 500, toneSlices), -60.0) << effect.type;
    }
}

TEST(Gates, SoundAtOnceAsTheyDidBefore) {
    const Gated effects[] = { { 3, { { "Feedback", 0.0f } } },
                              { 4, { { "Feedback", 0.0f } } },
                              { 12, { { "0 SUB", 0.0f }, { "1 SUB", 0.0f }, { "7 SOLO", 1.0f } } } };
    for (const Gated& effect : effects) {
        const auto free = play(effect, "On", 0), cut = play(effect, "On", slices);
        // Slices 552 to 574 are open, so the comparison begins 8 slices, about 11 ms, after the
        // gate has opened.
        EXPECT_LT(differenceDb(free, cut, 560, 574), -60.0) << effect.type;
    }
}

/// A bend in the wave gives a click away sooner than a step does.
float sharpestBend(const std::vector<float>& sound) {
    float sharpest = 0.0f;
    // The first 100 slices are left out, so the effect's own start doesn't count.
    for (std::size_t i = 100 * maxSliceSamples; i < sound.size(); ++i)
        sharpest = std::max(sharpest, std::abs(sound[i] - 2.0f * sound[i - 1] + sound[i - 2]));
    return sharpest;
}

TEST(Gates, OpenAndShutWithoutAClick) {
    for (const Gated& effect : gated) {
        // The ungated sound sets the measure, as some effects bend the wave sharply themselves.
        // The floor keeps a very smooth one from making the limit too strict.
        const float own = std::max(sharpestBend(play(effect, "Dry/Wet", 0)), 0.0001f);
        for (const char* gate : { "On", "Dry/Wet" }) {
            const auto sound = play(effect, gate, slices);
            const auto [lowest, highest] = std::ranges::minmax(sound);
            EXPECT_LT(sharpestBend(sound), 1.1f * own + 0.04f * (highest - lowest)) << effect.type << ' ' << gate;
        }
    }
}

}  // namespace
}  // namespace tovex

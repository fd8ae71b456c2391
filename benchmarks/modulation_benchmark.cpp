// What the modulation costs in one slice of 64 samples, which lasts 1333 microseconds at 48 kHz.
#include "tests/support/modulation_rig.h"

#include <benchmark/benchmark.h>

namespace tovex {
namespace {

/// The generators of the instrument: level, index, level and index of the generator at the main input, kind of curve.
enum Curve { plain, lfo, ramp, bend, steps };
// A `fromLevel` of -1 means that nothing is connected to the main input.
struct Generator {
    int level, index, fromLevel, fromIndex;
    Curve curve;
};
// 36 generators on levels 0 to 25, eleven of them on level 2. Each source lies on a lower level
// than the generator it feeds. Another level at the end would also need a larger step than the 26
// in buildInstrument.
constexpr Generator instrument[] = {
    { 0, 0, -1, -1, plain },  { 1, 0, -1, -1, plain },  { 2, 0, -1, -1, lfo },    { 2, 1, -1, -1, lfo },
    { 2, 2, -1, -1, lfo },    { 2, 3, -1, -1, lfo },    { 2, 4, -1, -1, plain },  { 2, 5, -1, -1, plain },
    { 2, 6, -1, -1, plain },  { 2, 7, -1, -1, plain },  { 2, 8, -1, -1, plain },  { 2, 9, -1, -1, plain },
    { 2, 10, -1, -1, plain }, { 3, 0, 2, 0, ramp },     { 4, 0, 2, 2, ramp },     { 5, 0, 2, 3, steps },
    { 6, 0, -1, -1, plain },  { 7, 0, -1, -1, plain },  { 8, 0, -1, -1, plain },  { 9, 0, -1, -1, plain },
    { 10, 0, -1, -1, plain }, { 11, 0, -1, -1, plain }, { 12, 0, -1, -1, plain }, { 13, 0, -1, -1, plain },
    { 14, 0, -1, -1, plain }, { 15, 0, 2, 9, bend },    { 16, 0, 2, 9, bend },    { 17, 0, 2, 10, ramp },
    { 18, 0, 0, 0, ramp },    { 19, 0, 2, 4, ramp },    { 20, 0, 10, 0, steps },  { 21, 0, 10, 0, steps },
    { 22, 0, 6, 0, ramp },    { 23, 0, 6, 0, ramp },    { 24, 0, 6, 0, steps },   { 25, 0, 7, 0, ramp },
};
constexpr int parameterCount = 132;
/// Levels of the generators that move a parameter; those on level 2 by index 1.
constexpr int driven[] = { 5, 14, 11, 1, 10, 20, 9, 21, 5, 19, 18, 9, 2, 15, 16, 17, 22, 23, 24, 3, 4, 7, 25, 12, 13 };

// A plain generator keeps the curve that the rig gave it. A piece is written as start, middle and
// end point, and neighbours share a point, as the two pieces of `bend` do at 0.3, 0.36.
void setCurve(SG& generator, Curve curve) {
    if (curve == ramp) ModulationRig::setShape(generator, { { 0.0f, 0.1f, 0.5f, 0.5f, 1.0f, 0.9f } });
    if (curve == bend)
        ModulationRig::setShape(generator,
                                { { 0.0f, 0.0f, 0.5f, 0.5f, 0.3f, 0.36f }, { 0.3f, 0.36f, 0.5f, 0.5f, 1.0f, 0.5f } });
    if (curve != lfo && curve != steps) return;
    const int count = curve == lfo ? 16 : 7;  // the LFOs play rhythms: falling pieces with jumps between them
    std::vector<KELO_SHAPE_SEGMENT_Store> segments;
    for (int i = 0; i < count; ++i) {
        const float x1 = static_cast<float>(i) / static_cast<float>(count),
                    x2 = static_cast<float>(i + 1) / static_cast<float>(count);
        // 5 has no common factor with 16 or 7, so each height occurs once, in a jumpy order. An
        // LFO piece falls to half its height: number 1 goes from 5/16 to 5/32, then number 2
        // starts at 10/16. Steps stay level, at 0, 5/7, 3/7, 1/7 and so on.
        const float y = static_cast<float>((i * 5) % count) / static_cast<float>(count);
        segments.push_back(
            { x1, y, curve == lfo ? 0.2f : 0.5f, curve == lfo ? 0.8f : 0.5f, x2, curve == lfo ? y * 0.5f : y });
    }
    ModulationRig::setShape(generator, segments);
}

/// As many instruments side by side as it takes to have this many `parameters`, and `extraLfos` more, each of which
/// moves a parameter.
void buildInstrument(ModulationRig& rig, int parameters, int extraLfos) {
    // Rounds up: 24 and 132 parameters take one copy, 792 take six and 1584 twelve. Even for 24
    // the copy gets all its generators.
    for (int copy = 0; copy * parameterCount < parameters; ++copy) {
        // A copy fills 26 levels, so the second one starts at 26 and no pair of level and index
        // occurs twice.
        const int base = copy * 26;
        const auto find = [&](int level, int index) -> SG& {
            for (auto& each : rig.generators)
                if (each->settings.ID_LV == base + level && each->settings.ID_SG == index) return *each;
            // Reached only if the tables name a generator that wasn't added. Stopping is better
            // than measuring a different instrument.
            std::abort();
        };
        for (const Generator& g : instrument) {
            SG& sg = g.curve == lfo ? rig.addLfo(base + g.level, g.index) : rig.add(base + g.level, g.index);
            setCurve(sg, g.curve);
            sg.settings.SG_GUI_POS_CURRENT_IN = 0.4f;
        }
        // A second pass, when all generators of this copy exist, so `find` can reach both ends of
        // a connection whatever the order of the rows.
        for (const Generator& g : instrument)
            if (g.fromLevel >= 0) ModulationRig::feed(find(g.level, g.index), find(g.fromLevel, g.fromIndex));
        constexpr int rateKnob = 4, morphKnobs[] = { 5, 10, 6, 7 };
        // The four LFOs are indices 0 to 3 on level 2. They get the same number for their rate but
        // each its own for the morph.
        for (int i = 0; i < 4; ++i) {
            find(2, i).settings.SGC_P[InputSlot::rate] = rateKnob;
            find(2, i).settings.SGC_P[InputSlot::morph] = morphKnobs[i];
        }
        // The last copy gets only what is left. The first 25 parameters of a copy are each moved
        // by a generator, and the other 107 get a null pointer and have none.
        for (int i = 0; i < std::min(parameterCount, parameters - copy * parameterCount); ++i)
            rig.addParameter(i < static_cast<int>(std::size(driven)) ? &find(driven[i], driven[i] == 2 ? 1 : 0)
                                                                     : nullptr);
    }
    // Levels from 400 on are free: twelve copies, the most that are built here, end at level 311.
    for (int i = 0; i < extraLfos; ++i) {
        SG& sg = rig.addLfo(400 + i, 0, 10);
        setCurve(sg, lfo);
        rig.addParameter(&sg);
    }
    // Comes after the last generator and parameter has been added; playing needs the finished
    // tree.
    rig.build();
    // 1000 slices, about 1.3 s, before the timing starts. Otherwise the first iterations would
    // include work that later ones don't have.
    rig.play(64 * 1000);  // everything that doesn't move has gone to sleep
}

void reportSlices(benchmark::State& state, ModulationRig& rig) {
    for (auto _ : state) {
        rig.runSlice(64);
        // 24000 samples are half a second at 48 kHz, a quarter note at 120 beats per minute, so a
        // slice moves the song by 64/24000. With the song stopped, the position stays where it is.
        rig.song.ppq += rig.song.isPlaying ? 64.0 / 24000.0 : 0.0;
    }
    state.counters["nodes"] = static_cast<double>(rig.tree->SG_PROC_ORDER.size());
}

void restingInstrument(benchmark::State& state) {
    ModulationRig rig;
    // Set before the instrument is built, because buildInstrument already plays a second of it.
    rig.song.isPlaying = false;
    buildInstrument(rig, parameterCount, 0);
    reportSlices(state, rig);
}

void playingInstrument(benchmark::State& state) {  // with its own four LFOs
    ModulationRig rig;
    // The argument counts all LFOs, and the instrument brings four: 4 adds none, 10 adds six.
    buildInstrument(rig, parameterCount, static_cast<int>(state.range(0)) - 4);
    reportSlices(state, rig);
}

void automatedInstrument(benchmark::State& state) {  // the host moves a knob in every slice, so nothing may sleep
    ModulationRig rig;
    buildInstrument(rig, parameterCount, 0);
    float value = 0.0f;
    for (auto _ : state) {
        // Rises by a thousandth per slice and starts again at 0 once it has reached 1, so the
        // value differs from the one before in each slice.
        rig.turn(*rig.generators[7], value = value < 1.0f ? value + 0.001f : 0.0f);
        rig.runSlice(64);
        rig.song.ppq += 64.0 / 24000.0;
    }
}

void growingTree(benchmark::State& state) {
    ModulationRig rig;
    buildInstrument(rig, static_cast<int>(state.range(0)), 0);
    reportSlices(state, rig);
}

void preparation(benchmark::State& state) {
    ModulationRig rig;
    // Building is outside the loop, so the figure holds only the call to prepare, with `forced`
    // set because nothing changes between two iterations.
    buildInstrument(rig, parameterCount, 0);
    for (auto _ : state)
        rig.tree->prepare({ .forced = true, .sample_rate = 48000.0, .active_effects = &rig.activeEffects });
}

BENCHMARK(restingInstrument)->Unit(benchmark::kMicrosecond);
BENCHMARK(playingInstrument)->ArgName("lfos")->Arg(4)->Arg(10)->Unit(benchmark::kMicrosecond);
BENCHMARK(automatedInstrument)->Unit(benchmark::kMicrosecond);
// The last two are 6 and 12 whole instruments, which shows how the cost grows with the tree.
BENCHMARK(growingTree)->ArgName("parameters")->Arg(24)->Arg(132)->Arg(792)->Arg(1584)->Unit(benchmark::kMicrosecond);
BENCHMARK(preparation)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace tovex

#include "resources/factory_presets.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace tovex::instrument {
namespace {

// A shape is a row of equal steps. All shapes of one curve have as many of them, so that a morph melts one into the
// next without sliding sideways.
struct Step {
    float start, end;
    float bend = 0.0f;  // 0 straight, 1 stays and then goes, -1 goes and then stays
};
using Steps = std::vector<Step>;

Steps hold(const std::vector<float>& levels) {
    Steps steps;
    for (float level : levels) steps.push_back({ level, level });
    return steps;
}
Steps flat(int count, float level) {
    return hold(std::vector<float>(static_cast<std::size_t>(count), level));
}

Steps glide(const std::vector<float>& levels) {
    Steps steps;
    for (std::size_t i = 0; i < levels.size(); ++i) steps.push_back({ levels[i], levels[(i + 1) % levels.size()] });
    return steps;
}

/// 'x' is a full hit, 'o' a softer one, and '.' lets it ring on, down to `tail` of its level.
Steps hits(std::string_view pattern, float tail = 0.25f, float bend = 0.0f, float floor = 0.05f) {
    Steps steps;
    float level = floor;
    for (char c : pattern) {
        const float start = c == 'x' ? 1.0f : c == 'o' ? 0.6f : level;
        level = std::max(floor, start * (c == '.' ? tail : 0.62f));
        steps.push_back({ start, level, bend });
    }
    return steps;
}

/// The same rhythm, half as deep.
Steps softened(Steps steps) {
    for (Step& step : steps) step = { 0.5f + 0.5f * step.start, 0.5f + 0.5f * step.end, step.bend };
    return steps;
}

/// A melody in semitones from -12 to 12.
Steps melody(const std::vector<float>& semitones) {
    Steps steps = hold(semitones);
    for (Step& step : steps) step.start = step.end = 0.5f + step.start / 24.0f;
    return steps;
}

KELO_SHAPE_Store draw(const Steps& steps) {
    KELO_SHAPE_Store shape;
    const float width = 1.0f / static_cast<float>(steps.size());
    for (std::size_t i = 0; i < steps.size(); ++i) {
        const float left = static_cast<float>(i) * width;
        const float right = i + 1 == steps.size() ? 1.0f : static_cast<float>(i + 1) * width;
        // An upright segment joins every two steps, also where they meet: all shapes of a curve need the same points.
        if (i > 0) shape.push_segment({ left, steps[i - 1].end, 0.5f, 0.5f, left, steps[i].start });
        const float bend = 0.3f * steps[i].bend;
        shape.push_segment({ left, steps[i].start, 0.5f + bend, 0.5f - bend, right, steps[i].end });
    }
    return shape;
}

std::vector<KELO_SHAPE_Store> drawAll(const std::vector<Steps>& all) {
    std::vector<KELO_SHAPE_Store> shapes;
    std::transform(all.begin(), all.end(), std::back_inserter(shapes), draw);
    return shapes;
}

// ---------------------------------------------------------------------------------------- what presets choose from

// clang-format off
enum Rhythm { heart, eight, gallop, sixteen, tresillo, broken, offbeat, stutter, swell };
constexpr std::string_view rhythms[] = {
    "x...x...x...x...", "x.o.x.o.x.o.x.o.", "x..x..x.x..x..x.", "xoxoxoxoxoxoxoxo", "x..x..x.o..x..x.",
    "x.xx.x..xx.x.xx.", "o.x.o.x.o.x.o.xx", "xxxx..x.x.x.xxxx",
};

/// Swells twice a cycle in place of hitting.
Steps swelling() {
    Steps steps;
    for (int i = 0; i < 16; ++i) {
        const float way = static_cast<float>(i % 8) / 8.0f;
        steps.push_back({ 0.35f + 0.65f * way, 0.35f + 0.65f * (way + 0.125f) });
    }
    return steps;
}

/// From open through a soft and the full rhythm to one with its gaps filled.
std::vector<Steps> gateOf(Rhythm rhythm) {
    if (rhythm == swell)
        return { flat(16, 1.0f), softened(swelling()), swelling(), hits("xoxxoxxoxoxxoxxo", 0.1f, 1.0f) };
    std::string filled(rhythms[rhythm]);
    for (int gaps = 0; gaps < 2; ++gaps)
        if (const auto gap = filled.find(".."); gap != std::string::npos) filled[gap + 1] = 'o';
    const Steps full = hits(rhythms[rhythm]);
    return { flat(16, 1.0f), softened(full), full, hits(filled, 0.12f, 1.0f) };
}

enum Word { sweep, yawn, talk, chatter, rise, answer };
Steps stepsOf(Word word) {  // heights: "oo" at the bottom, "ee" at the top
    switch (word) {
        case sweep: return glide({ 0.0f, 0.25f, 0.5f, 0.75f, 1.0f, 0.75f, 0.5f, 0.25f });
        case yawn: return glide({ 0.1f, 0.9f, 0.7f, 0.3f, 0.1f, 1.0f, 0.6f, 0.2f });
        case talk: return hold({ 0.1f, 0.8f, 0.35f, 1.0f, 0.0f, 0.65f, 0.9f, 0.25f });
        case chatter: return Steps(8, { 1.0f, 0.0f, -1.0f });
        case rise: return glide({ 0.0f, 0.15f, 0.3f, 0.45f, 0.6f, 0.75f, 0.9f, 1.0f });
        case answer: return hold({ 0.9f, 0.9f, 0.2f, 0.2f, 0.7f, 0.7f, 0.05f, 0.05f });
    }
    return {};
}

enum Space { sway, ping, scatter, circle };
Steps stepsOf(Space space) {  // left at the bottom
    switch (space) {
        case sway: return glide({ 0.5f, 0.75f, 0.85f, 0.75f, 0.5f, 0.25f, 0.15f, 0.25f });
        case ping: return hold({ 0.1f, 0.1f, 0.9f, 0.9f, 0.1f, 0.1f, 0.9f, 0.9f });
        case scatter: return hold({ 0.1f, 0.9f, 0.3f, 0.7f, 0.95f, 0.05f, 0.8f, 0.2f });
        case circle: return glide({ 0.5f, 0.9f, 0.5f, 0.1f, 0.5f, 0.9f, 0.5f, 0.1f });
    }
    return {};
}

enum Line { dive, under, hop, climb, run, octaves, fifths, high, low, bells };
Steps stepsOf(Line line) {
    switch (line) {
        case dive: return melody({ 0, 0, 0, 0, 0, 0, 0, 0, -12, -12, -12, -12, -12, -12, -12, -12 });
        case under: return melody({ 0, 0, -5, -5, -7, -7, -12, -12, 0, 0, -5, -5, -7, -7, -12, -12 });
        case hop: return melody({ 0, 0, 0, 12, 0, 0, 0, 12, 0, 0, 0, 12, 0, 0, 7, 12 });
        case climb: return melody({ 0, 0, 5, 5, 7, 7, 12, 12, 0, 0, 5, 5, 7, 7, 12, 12 });
        case run: return melody({ 0, 7, 12, 7, 5, 12, 0, -5, 0, 7, 12, 7, -12, 12, 7, 5 });
        case octaves: return melody({ 12, 12, 0, 0, 12, 0, 12, 0, 12, 12, 0, 0, 12, 0, 12, 0 });
        case fifths: return melody({ 7, 7, 7, 7, 0, 0, 7, 7, 5, 5, 5, 5, 0, 0, 7, 12 });
        case high: return melody({ 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 12, 7, 7, 7, 7 });
        case low: return melody({ -12, -12, -12, -12, -12, -12, -12, -12, -12, -12, -12, -12, -5, -5, -5, -5 });
        case bells: return melody({ 12, 7, 12, 5, 12, 7, 12, 0, 12, 7, 12, 5, 12, 7, 12, 0 });
    }
    return {};
}

// ---------------------------------------------------------------------------------------- the presets

struct Values {
    int rate;  // step of 25, from 4 bars to a sixteenth; 7 is one bar
    float pulse, sway, vowel, talk, word, drive, chord;
    int note;  // of the ring
    bool ringIsAwake, pitchIsAwake;
    int mode;  // of 7
};

struct Row {
    const char* name;
    char group;
    Rhythm rhythm;
    std::array<Word, 3> words;
    std::array<Space, 3> spaces;
    std::array<Line, 5> lines;
    Values values;
};

constexpr Row rows[] = {
    { "Broken Steps",            'A', heart,      { chatter, talk, sweep }, { circle, ping, scatter },
      { octaves, run, high, climb, fifths }, { 10, 2 / 3.0f, 0.24f, 0.74f, 0.17f, 0.5f, 0.23f, 0.0f, 36, false, false, 1 } },
    { "Early Clock",             'A', gallop,     { chatter, rise, answer }, { ping, circle, sway },
      { hop, climb, dive, bells, fifths }, {  7, 2 / 3.0f, 0.08f, 0.45f, 0.31f, 0.0f, 0.15f, 0.0f, 48, false, false, 1 } },
    { "Wooden Stairs",           'A', broken,     { sweep, rise, chatter }, { sway, circle, scatter },
      { low, fifths, under, high, bells }, { 10, 1.0f, 0.27f, 0.5f, 0.3f, 1.0f, 0.41f, 0.0f, 60, false, true, 2 } },
    { "Paper Knuckles",          'A', sixteen,    { yawn, answer, rise }, { scatter, ping, sway },
      { octaves, high, bells, climb, fifths }, {  7, 1.0f, 0.29f, 0.75f, 0.33f, 0.0f, 0.74f, 0.0f, 48, false, false, 2 } },
    { "Copper Kitchen",          'A', offbeat,    { sweep, talk, yawn }, { circle, scatter, sway },
      { hop, climb, high, under, octaves }, {  7, 1.0f, 0.08f, 0.4f, 0.33f, 0.5f, 0.16f, 0.0f, 60, false, false, 1 } },
    { "Hollow Engine",           'A', stutter,    { sweep, rise, talk }, { ping, sway, circle },
      { low, climb, dive, under, fifths }, {  7, 2 / 3.0f, 0.02f, 0.57f, 0.14f, 0.5f, 0.74f, 0.0f, 36, false, true, 2 } },
    { "Crooked Parade",          'A', heart,      { rise, yawn, talk }, { ping, circle, scatter },
      { octaves, bells, under, fifths, climb }, {  7, 1.0f, 0.21f, 0.58f, 0.13f, 1.0f, 0.68f, 0.0f, 60, false, false, 2 } },
    { "Narrow Fence",            'A', gallop,     { talk, rise, yawn }, { ping, sway, scatter },
      { hop, low, dive, climb, octaves }, {  7, 2 / 3.0f, 0.13f, 0.57f, 0.33f, 0.0f, 0.18f, 0.0f, 60, false, false, 1 } },
    { "Dusty Hammer",            'A', broken,     { yawn, answer, rise }, { circle, scatter, ping },
      { low, bells, run, dive, octaves }, {  7, 2 / 3.0f, 0.06f, 0.43f, 0.18f, 0.0f, 0.62f, 0.0f, 48, false, false, 2 } },
    { "Rubber Pocket",           'A', sixteen,    { talk, sweep, answer }, { sway, scatter, ping },
      { octaves, fifths, low, under, run }, { 10, 1.0f, 0.2f, 0.33f, 0.17f, 0.0f, 0.15f, 0.0f, 36, false, true, 2 } },
    { "Loose Corner",            'A', offbeat,    { yawn, answer, sweep }, { sway, ping, circle },
      { hop, low, bells, climb, fifths }, {  7, 2 / 3.0f, 0.05f, 0.39f, 0.2f, 0.5f, 0.17f, 0.0f, 36, false, false, 1 } },
    { "Second Ladder",           'A', stutter,    { chatter, sweep, yawn }, { sway, scatter, ping },
      { low, hop, run, under, fifths }, {  7, 2 / 3.0f, 0.0f, 0.31f, 0.33f, 0.0f, 0.22f, 0.0f, 48, false, false, 2 } },
    { "Empty Shuffle",           'A', heart,      { sweep, answer, rise }, { sway, circle, ping },
      { octaves, run, hop, dive, high }, { 10, 1.0f, 0.3f, 0.29f, 0.34f, 0.0f, 0.33f, 0.0f, 36, false, false, 1 } },
    { "Double Train",            'A', gallop,     { talk, chatter, answer }, { ping, sway, scatter },
      { hop, low, dive, octaves, high }, {  7, 2 / 3.0f, 0.12f, 0.7f, 0.19f, 0.5f, 0.67f, 0.0f, 48, false, false, 2 } },
    { "Heavy Anchor",            'B', eight,      { sweep, talk, answer }, { sway, circle, scatter },
      { low, fifths, dive, high, octaves }, {  3, 2 / 3.0f, 0.15f, 0.08f, 0.36f, 0.5f, 0.73f, 0.38f, 36, true, false, 2 } },
    { "Lower Cellar",            'B', gallop,     { yawn, talk, sweep }, { ping, sway, scatter },
      { dive, low, octaves, fifths, high }, {  7, 2 / 3.0f, 0.11f, 0.26f, 0.23f, 0.0f, 0.99f, 0.37f, 36, false, false, 2 } },
    { "Iron Tunnel",             'B', tresillo,   { talk, answer, yawn }, { ping, sway, scatter },
      { under, dive, fifths, low, high }, {  7, 2 / 3.0f, 0.1f, 0.01f, 0.26f, 1.0f, 0.95f, 0.43f, 24, false, false, 2 } },
    { "Buried Boots",            'B', sixteen,    { rise, talk, answer }, { circle, sway, scatter },
      { low, octaves, run, under, fifths }, {  3, 2 / 3.0f, 0.18f, 0.08f, 0.21f, 1.0f, 0.9f, 0.32f, 36, false, false, 2 } },
    { "Sunken Harbour",          'B', eight,      { talk, chatter, yawn }, { sway, scatter, circle },
      { dive, run, under, hop, bells }, {  7, 1 / 3.0f, 0.04f, 0.33f, 0.29f, 1.0f, 0.85f, 0.33f, 24, false, true, 2 } },
    { "Velvet Furnace",          'B', gallop,     { sweep, chatter, answer }, { sway, circle, ping },
      { under, low, dive, fifths, climb }, {  7, 1 / 3.0f, 0.13f, 0.35f, 0.24f, 0.0f, 0.63f, 0.4f, 24, false, true, 2 } },
    { "Muddy Whale",             'B', tresillo,   { yawn, sweep, chatter }, { sway, ping, circle },
      { low, bells, under, run, high }, {  3, 1.0f, 0.03f, 0.13f, 0.28f, 0.5f, 0.65f, 0.37f, 24, false, true, 2 } },
    { "Black Basement",          'B', sixteen,    { sweep, rise, yawn }, { ping, circle, scatter },
      { dive, hop, bells, fifths, under }, {  7, 1.0f, 0.11f, 0.1f, 0.35f, 0.0f, 0.68f, 0.5f, 24, true, true, 2 } },
    { "Diesel Gravel",           'B', eight,      { answer, sweep, yawn }, { scatter, ping, circle },
      { under, low, dive, climb, bells }, {  3, 1 / 3.0f, 0.19f, 0.33f, 0.38f, 0.5f, 0.71f, 0.4f, 24, false, true, 2 } },
    { "Slow Barrel",             'B', gallop,     { answer, talk, yawn }, { ping, sway, scatter },
      { low, dive, fifths, octaves, hop }, {  7, 1 / 3.0f, 0.13f, 0.27f, 0.18f, 1.0f, 0.87f, 0.46f, 24, false, false, 2 } },
    { "Quiet Motor",             'B', tresillo,   { chatter, rise, talk }, { circle, ping, sway },
      { dive, fifths, high, hop, under }, {  3, 1.0f, 0.09f, 0.18f, 0.18f, 0.5f, 0.84f, 0.43f, 24, false, false, 2 } },
    { "Tidal Canyon",            'B', sixteen,    { rise, chatter, yawn }, { circle, sway, ping },
      { under, climb, hop, dive, fifths }, {  7, 2 / 3.0f, 0.13f, 0.34f, 0.27f, 0.0f, 0.61f, 0.43f, 36, false, false, 2 } },
    { "Square Root",             'B', eight,      { rise, talk, yawn }, { ping, circle, sway },
      { low, hop, bells, run, under }, {  7, 1 / 3.0f, 0.18f, 0.19f, 0.33f, 0.0f, 0.82f, 0.52f, 36, false, false, 2 } },
    { "Leaden Bridge",           'B', gallop,     { sweep, answer, talk }, { sway, ping, circle },
      { dive, octaves, run, bells, hop }, {  7, 2 / 3.0f, 0.2f, 0.13f, 0.21f, 0.5f, 0.74f, 0.4f, 36, true, false, 2 } },
    { "Floating Meadow",         'C', swell,      { sweep, yawn, talk }, { scatter, circle, sway },
      { fifths, high, climb, under, octaves }, {  7, 2 / 3.0f, 0.77f, 0.38f, 0.66f, 0.5f, 0.13f, 1.0f, 48, false, true, 1 } },
    { "Woollen Curtain",         'C', eight,      { talk, answer, sweep }, { scatter, sway, ping },
      { octaves, bells, high, fifths, low }, {  3, 1 / 3.0f, 0.97f, 0.77f, 0.44f, 0.0f, 0.29f, 0.71f, 48, false, false, 1 } },
    { "Amber Lantern",           'C', heart,      { yawn, talk, chatter }, { ping, scatter, sway },
      { high, octaves, low, under, fifths }, {  3, 1 / 3.0f, 0.8f, 0.9f, 0.63f, 1.0f, 0.06f, 0.58f, 48, false, true, 1 } },
    { "Distant Horizon",         'C', swell,      { rise, yawn, sweep }, { circle, sway, scatter },
      { fifths, run, under, climb, low }, {  0, 1 / 3.0f, 0.99f, 0.24f, 0.42f, 0.5f, 0.15f, 0.57f, 36, false, false, 1 } },
    { "Northern Harbour",        'C', eight,      { rise, talk, answer }, { scatter, ping, circle },
      { octaves, hop, high, low, bells }, {  3, 1 / 3.0f, 0.58f, 0.72f, 0.49f, 1.0f, 0.29f, 0.69f, 36, false, true, 1 } },
    { "Silver Blanket",          'C', heart,      { answer, yawn, talk }, { scatter, sway, ping },
      { high, low, dive, hop, bells }, {  0, 2 / 3.0f, 0.76f, 0.46f, 0.56f, 0.0f, 0.02f, 0.85f, 48, false, false, 1 } },
    { "Open Orchard",            'C', swell,      { chatter, sweep, answer }, { circle, sway, ping },
      { fifths, run, low, high, climb }, {  7, 1 / 3.0f, 0.76f, 0.88f, 0.48f, 0.5f, 0.14f, 0.56f, 36, false, false, 1 } },
    { "Fading Window",           'C', eight,      { rise, answer, sweep }, { scatter, circle, sway },
      { octaves, under, run, hop, dive }, {  3, 1 / 3.0f, 0.35f, 0.78f, 0.57f, 0.0f, 0.15f, 0.83f, 48, false, true, 1 } },
    { "Winter Cloud",            'C', heart,      { chatter, sweep, talk }, { circle, scatter, sway },
      { high, hop, run, climb, low }, {  3, 1 / 3.0f, 0.54f, 0.86f, 0.36f, 1.0f, 0.26f, 0.89f, 36, false, false, 1 } },
    { "Salted Lake",             'C', swell,      { sweep, talk, rise }, { sway, ping, scatter },
      { fifths, run, high, low, under }, {  3, 1 / 3.0f, 0.36f, 0.85f, 0.34f, 0.5f, 0.02f, 0.61f, 48, false, true, 1 } },
    { "Pale Snowfall",           'C', eight,      { answer, rise, talk }, { circle, scatter, ping },
      { octaves, dive, low, climb, high }, {  3, 1 / 3.0f, 0.71f, 0.43f, 0.63f, 1.0f, 0.11f, 0.63f, 36, true, true, 1 } },
    { "Tender Feather",          'C', heart,      { talk, rise, yawn }, { sway, circle, scatter },
      { high, hop, under, fifths, climb }, {  3, 1 / 3.0f, 0.65f, 0.78f, 0.78f, 0.0f, 0.04f, 0.79f, 36, false, false, 1 } },
    { "Hidden Garden",           'C', swell,      { rise, yawn, talk }, { scatter, circle, sway },
      { fifths, run, high, dive, under }, {  7, 1 / 3.0f, 0.47f, 0.65f, 0.36f, 0.5f, 0.04f, 0.61f, 36, false, true, 1 } },
    { "Borrowed Letter",         'D', heart,      { yawn, talk, answer }, { sway, scatter, circle },
      { fifths, hop, climb, octaves, high }, {  7, 0.0f, 0.25f, 0.47f, 0.0f, 0.5f, 0.15f, 0.91f, 48, false, true, 3 } },
    { "Whispered Choir",         'D', tresillo,   { chatter, rise, yawn }, { ping, sway, scatter },
      { climb, high, fifths, run, low }, {  7, 0.0f, 0.63f, 0.55f, 0.23f, 0.0f, 0.36f, 0.77f, 60, false, true, 3 } },
    { "Golden Promise",          'D', swell,      { answer, sweep, yawn }, { sway, circle, scatter },
      { low, fifths, bells, under, run }, {  3, 1 / 3.0f, 0.26f, 0.76f, 0.3f, 0.0f, 0.32f, 0.89f, 55, false, true, 3 } },
    { "Second Rumour",           'D', heart,      { rise, answer, yawn }, { sway, scatter, ping },
      { high, run, fifths, under, bells }, {  7, 0.0f, 0.63f, 0.35f, 0.3f, 0.5f, 0.02f, 0.9f, 60, true, true, 3 } },
    { "Foreign Stranger",        'D', tresillo,   { rise, sweep, yawn }, { ping, sway, scatter },
      { fifths, dive, high, low, bells }, {  7, 1 / 3.0f, 0.34f, 0.45f, 0.27f, 1.0f, 0.33f, 0.78f, 60, false, true, 3 } },
    { "Sleeping Lullaby",        'D', swell,      { yawn, answer, talk }, { ping, sway, circle },
      { climb, bells, dive, hop, under }, {  7, 0.0f, 0.55f, 0.46f, 0.24f, 1.0f, 0.33f, 0.86f, 60, false, false, 3 } },
    { "Answered Sermon",         'D', heart,      { sweep, chatter, talk }, { circle, scatter, sway },
      { low, run, octaves, hop, bells }, {  7, 1 / 3.0f, 0.47f, 0.78f, 0.11f, 0.5f, 0.09f, 0.9f, 60, false, true, 3 } },
    { "Painted Question",        'D', tresillo,   { chatter, yawn, rise }, { scatter, sway, circle },
      { high, bells, under, low, hop }, {  3, 1 / 3.0f, 0.59f, 0.68f, 0.3f, 0.5f, 0.02f, 0.96f, 48, false, false, 3 } },
    { "Secret Mirror",           'D', swell,      { yawn, answer, rise }, { circle, ping, sway },
      { fifths, dive, climb, low, run }, {  3, 1 / 3.0f, 0.01f, 0.53f, 0.19f, 0.0f, 0.03f, 0.69f, 48, false, true, 3 } },
    { "Lonely Telephone",        'D', heart,      { talk, yawn, answer }, { scatter, circle, ping },
      { climb, bells, run, under, low }, {  3, 0.0f, 0.26f, 0.62f, 0.29f, 1.0f, 0.05f, 0.64f, 48, false, true, 3 } },
    { "Restless Neighbour",      'D', tresillo,   { rise, yawn, talk }, { ping, circle, scatter },
      { low, dive, bells, fifths, under }, {  7, 0.0f, 0.26f, 0.73f, 0.17f, 0.5f, 0.31f, 0.69f, 48, false, false, 3 } },
    { "Patient Witness",         'D', swell,      { answer, yawn, chatter }, { circle, ping, sway },
      { high, dive, run, fifths, under }, {  7, 1 / 3.0f, 0.58f, 0.52f, 0.27f, 1.0f, 0.27f, 0.81f, 48, false, true, 3 } },
    { "Honest Confession",       'D', heart,      { yawn, chatter, talk }, { circle, sway, scatter },
      { fifths, climb, hop, high, bells }, {  7, 1 / 3.0f, 0.44f, 0.42f, 0.21f, 0.5f, 0.15f, 0.89f, 48, false, true, 3 } },
    { "Tiny Marbles",            'E', sixteen,    { talk, rise, chatter }, { ping, scatter, sway },
      { bells, fifths, hop, low, under }, {  7, 2 / 3.0f, 0.01f, 0.32f, 0.12f, 1.0f, 0.24f, 0.56f, 60, false, true, 1 } },
    { "Glass Rain",              'E', gallop,     { rise, answer, talk }, { scatter, circle, sway },
      { run, hop, fifths, octaves, dive }, {  7, 2 / 3.0f, 0.05f, 0.75f, 0.27f, 0.0f, 0.08f, 0.64f, 72, false, true, 1 } },
    { "Running Beads",           'E', offbeat,    { talk, chatter, rise }, { circle, sway, ping },
      { climb, hop, low, run, under }, { 10, 2 / 3.0f, 0.4f, 0.39f, 0.2f, 0.5f, 0.14f, 0.56f, 60, false, true, 1 } },
    { "Folded Needles",          'E', sixteen,    { talk, chatter, answer }, { circle, scatter, ping },
      { octaves, low, high, bells, dive }, { 10, 1 / 3.0f, 0.41f, 0.93f, 0.14f, 0.0f, 0.19f, 0.05f, 72, false, true, 1 } },
    { "Spinning Carousel",       'E', gallop,     { rise, chatter, answer }, { sway, circle, ping },
      { bells, dive, run, under, low }, {  7, 2 / 3.0f, 0.62f, 0.35f, 0.38f, 0.5f, 0.28f, 0.62f, 72, false, true, 1 } },
    { "Bright Lemons",           'E', offbeat,    { chatter, rise, sweep }, { ping, circle, scatter },
      { run, under, low, fifths, high }, {  7, 2 / 3.0f, 0.2f, 0.59f, 0.39f, 1.0f, 0.27f, 0.39f, 72, false, true, 1 } },
    { "Sugar Staircase",         'E', sixteen,    { answer, chatter, rise }, { sway, circle, scatter },
      { climb, fifths, low, under, dive }, { 10, 1 / 3.0f, 0.65f, 0.58f, 0.21f, 0.5f, 0.03f, 0.11f, 60, false, true, 1 } },
    { "Brass Crickets",          'E', gallop,     { yawn, sweep, rise }, { scatter, circle, ping },
      { octaves, low, high, hop, run }, { 10, 2 / 3.0f, 0.53f, 0.5f, 0.2f, 1.0f, 0.39f, 0.54f, 60, false, true, 1 } },
    { "Skipping Compass",        'E', offbeat,    { sweep, rise, answer }, { circle, scatter, ping },
      { bells, octaves, run, hop, dive }, { 10, 2 / 3.0f, 0.12f, 0.99f, 0.38f, 1.0f, 0.35f, 0.79f, 60, false, true, 1 } },
    { "Nimble Ribbons",          'E', sixteen,    { rise, yawn, chatter }, { sway, ping, circle },
      { run, hop, high, low, dive }, { 10, 2 / 3.0f, 0.18f, 0.59f, 0.21f, 0.0f, 0.04f, 0.19f, 60, false, true, 1 } },
    { "Scattered Fireflies",     'E', gallop,     { chatter, rise, talk }, { scatter, circle, sway },
      { climb, low, bells, dive, run }, {  7, 2 / 3.0f, 0.11f, 0.35f, 0.33f, 0.0f, 0.18f, 0.21f, 60, false, true, 1 } },
    { "Polished Pebbles",        'E', offbeat,    { answer, rise, sweep }, { sway, scatter, ping },
      { octaves, low, hop, high, run }, {  7, 1 / 3.0f, 0.51f, 0.79f, 0.25f, 0.5f, 0.31f, 0.46f, 60, false, true, 1 } },
    { "Seven Keys",              'E', sixteen,    { chatter, talk, yawn }, { circle, sway, scatter },
      { bells, climb, run, hop, fifths }, {  7, 1 / 3.0f, 0.37f, 0.62f, 0.12f, 0.0f, 0.14f, 0.58f, 72, false, true, 1 } },
    { "Burning Wires",           'F', stutter,    { answer, talk, yawn }, { ping, circle, sway },
      { run, under, octaves, dive, high }, { 10, 2 / 3.0f, 0.41f, 0.06f, 0.65f, 0.5f, 0.93f, 0.05f, 67, true, true, 4 } },
    { "Rusty Hornet",            'F', broken,     { talk, chatter, rise }, { sway, scatter, ping },
      { dive, hop, run, under, octaves }, { 16, 2 / 3.0f, 0.92f, 0.0f, 0.86f, 0.5f, 0.93f, 0.45f, 43, true, false, 3 } },
    { "Electric Siren",          'F', sixteen,    { yawn, talk, rise }, { ping, circle, sway },
      { bells, high, under, octaves, fifths }, { 12, 1.0f, 0.72f, 0.45f, 0.73f, 0.0f, 0.87f, 0.3f, 24, true, true, 3 } },
    { "Feral Circuit",           'F', stutter,    { sweep, answer, yawn }, { circle, ping, sway },
      { run, under, bells, fifths, high }, { 10, 2 / 3.0f, 0.72f, 0.86f, 0.65f, 0.0f, 0.59f, 0.12f, 43, true, false, 3 } },
    { "Shattered Static",        'F', broken,     { rise, chatter, yawn }, { circle, scatter, sway },
      { dive, under, high, bells, low }, { 12, 1.0f, 0.51f, 0.62f, 0.55f, 0.5f, 0.65f, 0.41f, 43, false, true, 4 } },
    { "Reckless Furnace",        'F', sixteen,    { sweep, talk, rise }, { sway, ping, circle },
      { bells, low, fifths, dive, run }, { 12, 1.0f, 0.81f, 0.17f, 0.93f, 0.0f, 0.71f, 0.22f, 24, false, false, 4 } },
    { "Neon Kettle",             'F', stutter,    { answer, rise, yawn }, { sway, ping, scatter },
      { run, climb, hop, low, under }, { 12, 2 / 3.0f, 0.99f, 0.06f, 0.86f, 0.5f, 0.71f, 0.23f, 36, true, false, 3 } },
    { "Nervous Comet",           'F', broken,     { rise, sweep, answer }, { circle, sway, ping },
      { dive, under, low, high, fifths }, { 12, 1.0f, 0.49f, 0.05f, 0.99f, 1.0f, 0.7f, 0.27f, 36, true, true, 4 } },
    { "Tangled Fever",           'F', sixteen,    { rise, talk, yawn }, { sway, ping, scatter },
      { bells, high, run, dive, fifths }, { 10, 2 / 3.0f, 0.74f, 0.98f, 0.73f, 0.5f, 0.54f, 0.0f, 67, true, true, 4 } },
    { "Sudden Insects",          'F', stutter,    { answer, sweep, chatter }, { scatter, sway, ping },
      { run, hop, high, octaves, bells }, { 16, 2 / 3.0f, 0.49f, 0.39f, 0.72f, 1.0f, 0.84f, 0.43f, 67, true, true, 1 } },
    { "Magnetic Turbine",        'F', broken,     { answer, sweep, rise }, { sway, scatter, circle },
      { dive, climb, run, octaves, bells }, { 16, 2 / 3.0f, 0.55f, 0.17f, 0.65f, 0.0f, 0.58f, 0.11f, 67, true, true, 3 } },
    { "Howling Wolves",          'F', sixteen,    { talk, yawn, sweep }, { scatter, ping, circle },
      { bells, fifths, high, dive, low }, { 10, 2 / 3.0f, 0.54f, 0.9f, 0.6f, 1.0f, 0.59f, 0.01f, 36, false, false, 4 } },
    { "Backward Lightning",      'F', stutter,    { talk, answer, yawn }, { sway, scatter, circle },
      { run, fifths, climb, octaves, bells }, { 12, 2 / 3.0f, 0.51f, 0.95f, 0.58f, 1.0f, 0.58f, 0.36f, 43, true, true, 3 } },
    { "Endless Tide",            'G', swell,      { answer, rise, talk }, { sway, circle, scatter },
      { fifths, bells, high, climb, dive }, {  0, 1 / 3.0f, 0.45f, 0.15f, 0.53f, 0.0f, 0.07f, 0.99f, 36, false, false, 1 } },
    { "Drowsy Moon",             'G', heart,      { rise, answer, talk }, { scatter, ping, sway },
      { high, climb, hop, octaves, dive }, {  1, 0.0f, 0.36f, 0.66f, 0.47f, 1.0f, 0.22f, 0.71f, 36, false, true, 1 } },
    { "Weightless Glacier",      'G', swell,      { answer, sweep, yawn }, { scatter, circle, ping },
      { fifths, low, bells, climb, octaves }, {  1, 0.0f, 0.49f, 0.24f, 0.38f, 1.0f, 0.02f, 0.95f, 36, false, true, 1 } },
    { "Lunar Breath",            'G', heart,      { rise, answer, chatter }, { sway, scatter, circle },
      { high, fifths, dive, hop, bells }, {  0, 0.0f, 0.37f, 0.75f, 0.51f, 0.5f, 0.01f, 0.92f, 36, false, false, 1 } },
    { "Frozen Fog",              'G', swell,      { talk, rise, answer }, { scatter, sway, circle },
      { fifths, bells, under, dive, climb }, {  1, 1 / 3.0f, 0.45f, 0.69f, 0.41f, 0.0f, 0.12f, 0.69f, 36, false, true, 1 } },
    { "Gentle Orbit",            'G', heart,      { rise, answer, sweep }, { ping, scatter, sway },
      { high, hop, run, under, fifths }, {  0, 1 / 3.0f, 0.65f, 0.34f, 0.67f, 1.0f, 0.16f, 0.93f, 36, false, true, 1 } },
    { "Faint Afternoon",         'G', swell,      { answer, rise, sweep }, { scatter, sway, ping },
      { fifths, bells, low, climb, run }, {  0, 1 / 3.0f, 0.59f, 0.49f, 0.61f, 0.5f, 0.18f, 0.51f, 36, false, false, 1 } },
    { "Wandering Drift",         'G', heart,      { sweep, rise, talk }, { scatter, ping, circle },
      { high, climb, hop, run, fifths }, {  0, 0.0f, 0.66f, 0.6f, 0.29f, 1.0f, 0.02f, 0.87f, 36, false, false, 1 } },
    { "Blurred Ocean",           'G', swell,      { chatter, talk, yawn }, { scatter, ping, circle },
      { fifths, high, bells, hop, octaves }, {  1, 0.0f, 0.66f, 0.65f, 0.38f, 1.0f, 0.07f, 0.68f, 36, false, false, 1 } },
    { "Silent Island",           'G', heart,      { chatter, sweep, yawn }, { ping, sway, scatter },
      { high, climb, low, run, bells }, {  3, 1 / 3.0f, 0.55f, 0.5f, 0.32f, 1.0f, 0.06f, 0.82f, 36, false, false, 1 } },
    { "Arctic Twilight",         'G', swell,      { yawn, sweep, answer }, { scatter, circle, sway },
      { fifths, high, low, run, under }, {  3, 1 / 3.0f, 0.39f, 0.68f, 0.48f, 1.0f, 0.15f, 0.83f, 36, false, false, 1 } },
    { "Deep Lighthouse",         'G', heart,      { sweep, talk, rise }, { sway, scatter, ping },
      { high, low, under, dive, fifths }, {  0, 1 / 3.0f, 0.65f, 0.31f, 0.5f, 0.0f, 0.06f, 0.93f, 36, false, false, 1 } },
    { "Patient Sleep",           'G', swell,      { answer, rise, sweep }, { circle, ping, scatter },
      { fifths, run, bells, climb, low }, {  0, 0.0f, 0.54f, 0.29f, 0.25f, 0.5f, 0.14f, 0.5f, 36, false, false, 1 } },
    { "Played Strings",          'H', eight,      { answer, rise, chatter }, { ping, scatter, sway },
      { octaves, high, bells, run, fifths }, {  7, 2 / 3.0f, 0.1f, 0.36f, 0.5f, 0.0f, 0.31f, 0.48f, 55, true, true, 5 } },
    { "Tuned Organ",             'H', gallop,     { rise, yawn, talk }, { scatter, sway, ping },
      { fifths, low, octaves, bells, climb }, {  7, 2 / 3.0f, 0.58f, 0.9f, 0.35f, 1.0f, 0.45f, 0.51f, 55, true, false, 5 } },
    { "Humming Bees",            'H', swell,      { answer, chatter, talk }, { sway, circle, ping },
      { octaves, fifths, low, dive, run }, { 10, 1 / 3.0f, 0.06f, 0.83f, 0.38f, 1.0f, 0.44f, 0.64f, 55, true, true, 6 } },
    { "Singing Pipes",           'H', sixteen,    { answer, chatter, rise }, { ping, sway, circle },
      { fifths, under, climb, dive, bells }, { 10, 2 / 3.0f, 0.06f, 0.38f, 0.42f, 1.0f, 0.47f, 0.68f, 36, true, true, 3 } },
    { "Woven Reeds",             'H', eight,      { chatter, rise, answer }, { scatter, ping, circle },
      { octaves, fifths, run, low, high }, { 10, 1 / 3.0f, 0.26f, 0.89f, 0.68f, 0.0f, 0.47f, 0.46f, 52, true, true, 5 } },
    { "Bowed Copper",            'H', gallop,     { talk, chatter, rise }, { circle, scatter, sway },
      { fifths, dive, hop, bells, climb }, {  7, 2 / 3.0f, 0.59f, 0.63f, 0.71f, 0.0f, 0.53f, 0.61f, 52, true, true, 6 } },
    { "Plucked Harp",            'H', swell,      { answer, rise, chatter }, { sway, ping, scatter },
      { octaves, high, under, run, low }, { 10, 1 / 3.0f, 0.52f, 0.83f, 0.77f, 0.5f, 0.15f, 0.55f, 36, true, false, 6 } },
    { "Breathing Bellows",       'H', sixteen,    { rise, chatter, answer }, { scatter, ping, sway },
      { fifths, run, under, low, high }, {  7, 2 / 3.0f, 0.23f, 0.7f, 0.35f, 0.5f, 0.12f, 0.5f, 55, true, true, 3 } },
    { "Ringing Bottles",         'H', eight,      { talk, answer, chatter }, { scatter, sway, circle },
      { octaves, low, high, dive, bells }, {  7, 1 / 3.0f, 0.41f, 0.71f, 0.61f, 0.5f, 0.29f, 0.38f, 48, true, false, 3 } },
    { "Wired Machine",           'H', gallop,     { sweep, answer, yawn }, { ping, circle, scatter },
      { fifths, hop, high, climb, run }, {  7, 1 / 3.0f, 0.63f, 0.78f, 0.41f, 1.0f, 0.17f, 0.36f, 52, true, false, 3 } },
    { "Carved Voices",           'H', swell,      { talk, rise, sweep }, { circle, scatter, sway },
      { octaves, low, bells, high, run }, {  7, 1 / 3.0f, 0.62f, 0.23f, 0.73f, 0.0f, 0.13f, 0.47f, 48, true, false, 4 } },
    { "Answering Bells",         'H', sixteen,    { sweep, yawn, answer }, { sway, scatter, circle },
      { fifths, climb, octaves, run, under }, {  7, 1 / 3.0f, 0.14f, 0.14f, 0.54f, 0.0f, 0.15f, 0.43f, 52, true, false, 5 } },
    { "Glowing Lamp",            'H', eight,      { yawn, sweep, answer }, { circle, sway, ping },
      { octaves, under, climb, hop, dive }, {  7, 2 / 3.0f, 0.0f, 0.28f, 0.4f, 0.0f, 0.3f, 0.36f, 48, true, false, 3 } },
};

std::vector<std::pair<std::string_view, float>> controls(const Values& v, float melodyPosition) {
    return {
        { "RATE", static_cast<float>(v.rate) / 24.0f }, { "PULSE", v.pulse }, { "SWAY", v.sway },
        { "MELODY", melodyPosition }, { "VOWEL", v.vowel }, { "TALK", v.talk }, { "WORD", v.word },
        { "DRIVE", v.drive }, { "MIX", 1.0f }, { "CHORD", v.chord },
        { "NOTE", static_cast<float>(v.note) / 127.0f }, { "RING", v.ringIsAwake ? 1.0f : 0.0f },
        { "PITCH", v.pitchIsAwake ? 1.0f : 0.0f }, { "MODE", static_cast<float>(v.mode) / 6.0f },
    };
}
// clang-format on

/// The sound that everybody hears first: it breathes on the beat and says one long vowel a bar.
FactoryPreset initialPreset() {
    Steps heartbeat;
    for (int beat = 0; beat < 4; ++beat)
        heartbeat.insert(heartbeat.end(), { { 1.0f, 0.76f }, { 0.76f, 0.59f }, { 0.59f, 0.49f }, { 0.49f, 0.45f } });
    return { "INIT",
             'A',
             controls({ 7, 0.25f, 0.0f, 0.35f, 0.45f, 0.0f, 0.0f, 0.0f, 48, false, false, 1 }, 0.75f),
             { { "GATE", drawAll({ flat(16, 1.0f), heartbeat, hits(rhythms[eight]), hits(rhythms[gallop]),
                                   hits("x.xx.xx.x.xxx.xx", 0.1f, 1.0f, 0.04f) }) },
               { "VOICE", drawAll({ stepsOf(sweep), stepsOf(yawn), stepsOf(talk), stepsOf(chatter) }) },
               { "SPACE", drawAll({ flat(8, 0.5f), stepsOf(sway), stepsOf(ping), stepsOf(scatter) }) },
               { "LINE", drawAll({ stepsOf(dive), stepsOf(under), stepsOf(hop), stepsOf(climb), stepsOf(run) }) } } };
}

}  // namespace

std::vector<FactoryPreset> factoryPresets() {
    std::vector<FactoryPreset> presets{ initialPreset() };
    for (const Row& row : rows) {
        std::vector<Steps> words, spaces{ flat(8, 0.5f) }, lines;
        for (Word w : row.words) words.push_back(stepsOf(w));
        for (Space s : row.spaces) spaces.push_back(stepsOf(s));
        for (Line l : row.lines) lines.push_back(stepsOf(l));
        presets.push_back({ row.name,
                            row.group,
                            controls(row.values, 0.0f),
                            { { "GATE", drawAll(gateOf(row.rhythm)) },
                              { "VOICE", drawAll(words) },
                              { "SPACE", drawAll(spaces) },
                              { "LINE", drawAll(lines) } } });
    }
    return presets;
}

}  // namespace tovex::instrument

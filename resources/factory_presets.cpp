/*
 * Builds the factory presets: factoryPresets() puts one preset made by hand first and then turns
 * each row of a table into another. Small functions make lists of steps, others change such lists,
 * and draw() turns a finished list into a curve. A row picks its shapes by enum value from the
 * lists of rhythms, words, spaces and lines, so each enum and its list must keep the same order.
 * gateOf() derives four gates from one rhythm, and make() joins them with the other shapes and
 * with the row's numbers, scaled to 0..1.
 */
#include "resources/factory_presets.h"

#include <algorithm>
#include <iterator>

namespace tovex::instrument {
namespace {

// A shape is a row of equal steps. All shapes of a curve have the same number of them, so that morphing from one to the
// next never slides sideways.
struct Step {
    // The level where the step begins and where it stops. The next step may begin elsewhere, which
    // gives a jump: { 1, 0.5 } followed by { 0.03, 0.03 } drops from 0.5 to 0.03 at the border.
    float start, end;
};
using Steps = std::vector<Step>;

// Start and end are the same, so a level stays put for its whole step and leaps at the border: {
// 0.1, 0.9 } becomes { 0.1, 0.1 }, { 0.9, 0.9 }.
Steps hold(const std::vector<float>& levels) {
    Steps steps;
    for (float level : levels) steps.push_back({ level, level });
    return steps;
}
// The count has to match the other shapes of the curve it joins: 16 beside the rhythms, 8 beside
// the spaces.
Steps flat(int count, float level) {
    return hold(std::vector<float>(static_cast<std::size_t>(count), level));
}

// Each step ends where the next one starts, and the modulo leads the last one back to the first
// level, so the cycle repeats without a jump: { 0, 1 } becomes { 0, 1 }, { 1, 0 }. In "rise" this
// makes the eighth step fall from 1 straight back to 0.
Steps glide(const std::vector<float>& levels) {
    Steps steps;
    for (std::size_t i = 0; i < levels.size(); ++i) steps.push_back({ levels[i], levels[(i + 1) % levels.size()] });
    return steps;
}

// The copies lie one after the other, so the number of steps grows: four times a group of four
// gives the 16 that a rhythm needs.
Steps repeated(int times, const Steps& steps) {
    Steps all;
    for (int i = 0; i < times; ++i) all.insert(all.end(), steps.begin(), steps.end());
    return all;
}

/// 'x' is a full hit, 'o' a softer one, and '.' lets it ring on. '=' is open for its whole step, '-' is shut.
Steps hits(std::string_view pattern) {
    // The floor of the whole pattern: no step starts or ends below it, however long a hit rings.
    constexpr float shut = 0.03f;
    Steps steps;
    // A '.' at the very start has no hit before it and so stays shut.
    float level = shut;
    for (char c : pattern) {
        // A '.' starts where the step before it ended. After '-' that is the floor, so the "-." in
        // "broken" stays shut for both steps.
        const float start = c == 'x' || c == '=' ? 1.0f : c == 'o' ? 0.65f : c == '-' ? shut : level;
        // Except for '=', a step falls to half of its start. "x..." runs 1 to 0.5, 0.5 to 0.25,
        // 0.25 to 0.125 and 0.125 to 0.0625; one more '.' would reach 0.03125, and the next would
        // stop at the floor of 0.03.
        level = c == '=' ? 1.0f : std::max(shut, 0.5f * start);
        steps.push_back({ start, level });
    }
    return steps;
}

/// Holds each level for half of its step, then glides to the next.
Steps spoken(const Steps& levels) {
    // Gives twice as many steps as it gets: the eight of a word become 16, so the result can only
    // share a curve with other shapes of 16. { 1, 1 }, { 0, 0 } becomes 1 held, 1 to 0, 0 held, 0
    // to 1.
    Steps steps;
    for (std::size_t i = 0; i < levels.size(); ++i) {
        // Meant for held levels, where start and end are equal. In a list from glide() each end is
        // already the next start, so both halves of the step would stay at that one level.
        const float now = levels[i].end, next = levels[(i + 1) % levels.size()].start;
        steps.push_back({ now, now });
        steps.push_back({ now, next });
    }
    return steps;
}

/// The same rhythm, half as deep.
Steps softened(Steps steps) {
    // Each level moves halfway towards 1: a full hit stays at 1, while 0.03 rises to 0.515. The
    // steps come in by value, so the list that the caller passes in keeps its own levels.
    for (Step& step : steps) step = { 0.5f + 0.5f * step.start, 0.5f + 0.5f * step.end };
    return steps;
}

/// The same rhythm, twice as fast.
Steps hurried(const Steps& steps) {
    // Keeps the number of steps, as the shapes of one curve need: each pair of steps becomes one,
    // and the pattern is run through twice. With 16 steps, the first eight results cover all of it
    // and the other eight repeat them.
    Steps fast;
    // A pair keeps the start of its first step and the end of its second; the levels between them
    // are lost. "x..." becomes 1 to 0.25 and 0.25 to 0.0625, and "=-" becomes one fall from 1 to
    // 0.03. A hit on the second step of a pair therefore has no attack of its own. Pairs only line
    // up in both rounds if the number of steps is even.
    for (std::size_t i = 0; i < 2 * steps.size(); i += 2)
        fast.push_back({ steps[i % steps.size()].start, steps[(i + 1) % steps.size()].end });
    return fast;
}

/// A melody in semitones from -12 to 12.
Steps melody(const std::vector<float>& semitones) {
    Steps steps = hold(semitones);
    // Puts -12 at 0, 0 at 0.5 and 12 at 1; a fifth up, 7, lands at about 0.79. Anything beyond an
    // octave either way would leave the range 0..1. Reading start alone is enough, because hold()
    // has made both ends equal.
    for (Step& step : steps) step.start = step.end = 0.5f + step.start / 24.0f;
    return steps;
}

// Lays the steps side by side from 0 to 1. A list of n steps gives n segments and n - 1 vertical
// ones between them, so 16 steps make 31 segments and 8 make 15, whatever their levels are.
KELO_SHAPE_Store draw(const Steps& steps) {
    KELO_SHAPE_Store shape;
    // An empty list would divide by zero here, so each shape needs at least one step.
    const float width = 1.0f / static_cast<float>(steps.size());
    for (std::size_t i = 0; i < steps.size(); ++i) {
        const float left = static_cast<float>(i) * width;
        // The last step ends at exactly 1, which a rounded product might miss. Elsewhere the right
        // edge of a step is worked out just like the left edge of the next, so the two meet
        // without a gap.
        const float right = i + 1 == steps.size() ? 1.0f : static_cast<float>(i + 1) * width;
        // A vertical segment joins steps at the same height, too: all shapes of a curve need the same points.
        if (i > 0) shape.push_segment({ left, steps[i - 1].end, 0.5f, 0.5f, left, steps[i].start });
        // Comes after the vertical segment, since the segments run on from left to right: each
        // begins at the point where the one before it ended.
        shape.push_segment({ left, steps[i].start, 0.5f, 0.5f, right, steps[i].end });
    }
    return shape;
}

// Keeps the order, which decides what a knob passes through on its way from 0 to 1.
std::vector<KELO_SHAPE_Store> drawAll(const std::vector<Steps>& all) {
    std::vector<KELO_SHAPE_Store> shapes;
    std::transform(all.begin(), all.end(), std::back_inserter(shapes), draw);
    return shapes;
}

// ---------------------------------------------------------------------------------------- what presets choose from

// clang-format off
enum Rhythm { heart, eight, gallop, tresillo, broken, skank, stutter, chop, trance, clave, dotted, sixteen,
              pump, reverse, swell, breath, toll };
// One entry for each Rhythm, in the same order, and 16 steps in every one, because gateOf() puts
// them beside a flat shape of 16. Like the lists below, it is filled while the program or plug-in
// loads, so factoryPresets() must not be called from the initialiser of a global in another source
// file: the lists might not exist yet.
const Steps rhythms[] = {
    hits("x...x...x...x..."), hits("x.o.x.o.x.o.x.o."), hits("x-xxx-xxx-xxx-xx"), hits("x..x..x.x..x..x."),
    hits("x-xx-x-.xx-x-xx-"), hits("--x---x---x---x-"), hits("xxxx--x-x-x-xxxx"), hits("=-=-=-=-=-=-=-=-"),
    hits("==-==-=-==-==-=-"), hits("x..x..x...x.x..."), hits("x..x..x..x..x..x"), hits("xoxoxoxoxoxoxoxo"),
    repeated(4, { { 0.1f, 0.55f }, { 0.55f, 0.85f }, { 0.85f, 1.0f }, { 1.0f, 1.0f } }),  // ducks on the beat
    repeated(4, { { 1.0f, 1.0f }, { 0.03f, 0.08f }, { 0.08f, 0.3f }, { 0.3f, 0.9f } }),  // sucked into the next beat
    repeated(2, { { 0.2f, 0.3f }, { 0.3f, 0.4f }, { 0.4f, 0.5f }, { 0.5f, 0.6f },
                  { 0.6f, 0.7f }, { 0.7f, 0.8f }, { 0.8f, 0.9f }, { 0.9f, 1.0f } }),
    repeated(2, glide({ 1.0f, 0.87f, 0.6f, 0.33f, 0.2f, 0.33f, 0.6f, 0.87f })),
    { { 1.0f, 0.9f }, { 0.9f, 0.8f }, { 0.8f, 0.7f }, { 0.7f, 0.6f }, { 0.6f, 0.5f }, { 0.5f, 0.4f },
      { 0.4f, 0.3f }, { 0.3f, 0.2f }, { 0.8f, 0.7f }, { 0.7f, 0.6f }, { 0.6f, 0.5f }, { 0.5f, 0.4f },
      { 0.4f, 0.3f }, { 0.3f, 0.2f }, { 0.2f, 0.15f }, { 0.15f, 0.1f } },
};

enum Word { sweep, yawn, talk, chatter, wah, hum, rise, answer };
// Eight steps each, in the order of Word. Since addFrom() mixes neighbours in one curve, a word
// with another number of steps would break the presets that start up to three places before it,
// too.
const Steps words[] = {  // heights: "oo" at the bottom, "ee" at the top
    glide({ 0.25f, 0.37f, 0.5f, 0.63f, 0.75f, 0.63f, 0.5f, 0.37f }),
    glide({ 0.1f, 0.9f, 0.7f, 0.3f, 0.1f, 1.0f, 0.6f, 0.2f }),
    hold({ 0.1f, 0.8f, 0.35f, 1.0f, 0.0f, 0.65f, 0.9f, 0.25f }),
    hold({ 1.0f, 0.0f, 1.0f, 0.0f, 1.0f, 0.0f, 1.0f, 0.0f }),
    glide({ 0.0f, 1.0f, 0.0f, 1.0f, 0.0f, 1.0f, 0.0f, 1.0f }),
    glide({ 0.4f, 0.5f, 0.6f, 0.5f, 0.4f, 0.5f, 0.6f, 0.5f }),
    glide({ 0.0f, 0.15f, 0.3f, 0.45f, 0.6f, 0.75f, 0.9f, 1.0f }),
    hold({ 0.9f, 0.9f, 0.2f, 0.2f, 0.7f, 0.7f, 0.05f, 0.05f }),
};

enum Space { sway, ping, scatter, circle };
// Eight steps each, in the order of Space, to match the flat shape that make() puts in front of
// them. 0.5 is the middle.
const Steps spaces[] = {  // left at the bottom
    glide({ 0.5f, 0.75f, 0.85f, 0.75f, 0.5f, 0.25f, 0.15f, 0.25f }),
    hold({ 0.1f, 0.1f, 0.9f, 0.9f, 0.1f, 0.1f, 0.9f, 0.9f }),
    hold({ 0.1f, 0.9f, 0.3f, 0.7f, 0.95f, 0.05f, 0.8f, 0.2f }),
    glide({ 0.5f, 0.9f, 0.5f, 0.1f, 0.5f, 0.9f, 0.5f, 0.1f }),
};

// "asleep" must stay last: it stands for no melody, has no entry in the list, and its value is the
// number of real lines, which the assertion below relies on. A new line goes before it, at the
// same place as in the list.
enum Line { dive, under, hop, climb, run, tumble, cascade, bounce, octaves, fifths, duet, bells, top, deep, asleep };
// 16 steps each. The assertion below compares only the sizes, so two swapped entries would still
// compile and give presets the wrong melody.
const Steps lines[] = {
    melody({ 0, 0, 0, 0, 0, 0, 0, 0, -12, -12, -12, -12, -12, -12, -12, -12 }),
    melody({ 0, 0, -5, -5, -7, -7, -12, -12, 0, 0, -5, -5, -7, -7, -12, -12 }),
    melody({ 0, 0, 0, 12, 0, 0, 0, 12, 0, 0, 0, 12, 0, 0, 7, 12 }),
    melody({ 0, 0, 5, 5, 7, 7, 12, 12, 0, 0, 5, 5, 7, 7, 12, 12 }),
    melody({ 0, 7, 12, 7, 5, 7, 0, -5, 0, 7, 12, 7, -12, 0, 7, 5 }),
    melody({ 12, 12, 7, 7, 5, 5, 0, 0, 0, 0, -5, -5, -7, -7, -12, -12 }),
    melody({ 12, 7, 5, 0, 12, 7, 5, 0, 7, 5, 0, -5, 7, 5, 0, -5 }),
    melody({ 0, 0, 12, 12, 0, 0, 12, 12, 0, 0, 12, 12, 0, 0, 12, 12 }),
    melody({ 12, 12, 0, 0, 12, 0, 12, 0, 12, 12, 0, 0, 12, 0, 12, 0 }),
    melody({ 7, 7, 7, 7, 0, 0, 7, 7, 5, 5, 5, 5, 0, 0, 7, 12 }),
    melody({ 7, 7, 7, 7, 7, 7, 7, 7, 5, 5, 5, 5, 5, 5, 5, 5 }),
    melody({ 12, 7, 12, 5, 12, 7, 12, 0, 12, 7, 12, 5, 12, 7, 12, 0 }),
    melody(std::vector<float>(16, 12.0f)),
    melody(std::vector<float>(16, -12.0f)),
};
// clang-format on
static_assert(std::size(rhythms) == toll + 1 && std::size(words) == answer + 1 && std::size(spaces) == circle + 1 &&
              std::size(lines) == asleep);

/// Adds the chosen shape and the ones after it in the list, which the knob leads to.
template <std::size_t size>
void addFrom(const Steps (&list)[size], int first, int count, std::vector<Steps>& shapes) {
    // Starts over at the front when the list ends: five lines from "deep", the last, are deep,
    // dive, under, hop and climb. Neighbours in the list are thus also neighbours on a knob, and
    // moving an entry changes the presets that pass over it. What is already in "shapes" stays in
    // front.
    for (int i = 0; i < count; ++i) shapes.push_back(list[static_cast<std::size_t>(first + i) % size]);
}

/// From open through a soft and the full rhythm to one twice as fast.
std::vector<Steps> gateOf(Rhythm rhythm, float level) {
    // The four shapes lie at 0, 33, 67 and 100 percent of PULSE. The soft one is exactly halfway
    // between open and the full rhythm, so the gate deepens evenly up to 67.
    const Steps& full = rhythms[rhythm];
    std::vector<Steps> shapes{ flat(16, 1.0f), softened(full), full, hurried(full) };
    // Scales all four, the open one too, so that the level holds wherever PULSE stands: at 80, a
    // full hit reaches 0.8 and the open gate stays at 0.8. It must come last, since softened()
    // moves levels towards 1 and would undo part of it.
    for (Steps& steps : shapes)
        for (Step& step : steps) step = { level * step.start, level * step.end };
    return shapes;
}

// ---------------------------------------------------------------------------------------- the presets

enum Ring { off, ringing, ringing12, singing, singing12, tone, tone12 };

// The table fills this by position, so the order of the fields is the order of its columns. Two
// neighbouring ints that change places would still compile.
struct Row {
    const char* name;  // first what it is for, then how it sounds
    char group;
    // make() divides it by 24, the highest step: 7, one bar, becomes about 0.29.
    int rate;  // step of 25: 0, 3, 7, 10, 12, 16 are 4, 2, 1, 1/2, 1/4, 1/8 bars
    // Read by factoryPresets() and not by make(), which gets the finished gate; the same goes for
    // the level.
    Rhythm rhythm;
    int pulse;  // in percent, like all but choices and the note: 33 is the soft, 67 the full rhythm
    Word word;
    int talk, vowel;
    // The first of three spaces in a row that SWAY leads to after the middle.
    Space space;
    int sway;  // 33 is the chosen shape at full width
    int drive;
    // The first of five melodies, or "asleep" for none.
    Line line;
    int chord;
    // Divided by 6 for MODE, so the order of Ring counts and "tone12" must remain its sixth value
    // after "off".
    Ring ring;
    // From 0 to 127, as make() divides it by 127. Rows with the ring off carry 48, which is still
    // written to the preset.
    int note;
    int level;  // height of the gate: evens out what the other controls do to loudness and peaks
};

// clang-format off
constexpr Row rows[] = {
    //                   rate rhythm  pulse word  talk vowel space sway drive line  chord ring     note level
    { "Bass Acid",      'B', 10, sixteen,   40, chatter, 38, 30, sway,     0,  40, octaves,   0, off,      48,  96 },
    { "Bass Chug",      'B',  7, chop,      50, hum,     20, 30, sway,     0,  45, asleep,    0, off,       48, 100 },
    { "Bass Clave",     'B',  7, clave,     67, sweep,   25, 20, sway,     0,   0, asleep,    0, off,       48, 100 },
    { "Bass Disco",     'B',  7, eight,     15, hum,     15, 40, sway,     0,   0, bounce,    0, off,      48, 100 },
    { "Bass Drop",      'B',  3, heart,     33, yawn,    25, 20, sway,     0,  25, dive,     60, off,      48, 100 },
    { "Bass Engine",    'B', 10, chop,      15, hum,     20, 20, sway,     0,   0, asleep,    0, ringing12, 45, 100 },
    { "Bass Fuzz",      'B',  7, sixteen,   50, hum,     30, 40, sway,     0, 100, asleep,    0, off,       48,  96 },
    { "Bass Gallop",    'B',  7, gallop,    67, answer,  30, 20, sway,     0,  15, asleep,    0, off,       48, 100 },
    { "Bass Growl",     'B',  7, eight,      5, talk,    50, 35, sway,     0,  60, deep,     100, off,      48,  94 },
    { "Bass Octaver",   'B',  7, heart,      5, sweep,   20, 30, sway,     0,   0, deep,     100, off,      48, 100 },
    { "Bass Pump",      'B',  7, pump,      55, sweep,   20, 20, sway,     0,  20, asleep,    0, off,       48, 100 },
    { "Bass Steps",     'B',  7, tresillo,  40, answer,  25, 30, sway,     0,  10, under,    30, off,       48, 100 },
    { "Bass Talker",    'B',  7, dotted,    40, talk,    80, 30, sway,     0,  15, asleep,    0, off,      48, 100 },
    { "Bass Wobble",    'B', 10, breath,    60, wah,     35, 10, sway,     0,  10, asleep,    0, off,       48, 100 },
    { "Beat Anvil",     'A',  7, clave,     12, hum,      8, 50, sway,     0,  10, asleep,    0, ringing,   91, 100 },
    { "Beat Chop",      'A',  7, chop,      67, sweep,   10, 50, sway,     0,   0, asleep,    0, off,       48, 100 },
    { "Beat Crunch",    'A',  7, tresillo,  50, hum,     20, 50, sway,     0,  90, asleep,    0, off,       48,  96 },
    { "Beat Gallop",    'A',  7, gallop,    67, sweep,   15, 40, sway,     0,   0, asleep,    0, off,       48, 100 },
    { "Beat Halftime",  'A',  3, eight,      5, yawn,    30, 45, sway,     0,   0, deep,     100, off,      48,  97 },
    { "Beat Marimba",   'A',  7, eight,     33, sweep,   15, 50, sway,    10,   0, asleep,    0, singing,   69, 100 },
    { "Beat Pingpong",  'A',  7, eight,     15, hum,     10, 50, ping,    33,   0, asleep,    0, off,       48, 100 },
    { "Beat Pump",      'A',  7, pump,      75, sweep,   40, 20, sway,     0,  25, asleep,    0, off,      48, 100 },
    { "Beat Reverse",   'A',  7, reverse,   67, rise,    25, 50, sway,     0,   0, asleep,    0, off,      48, 100 },
    { "Beat Skank",     'A',  7, skank,     48, hum,     25, 80, sway,     0,   0, asleep,    0, off,      48, 100 },
    { "Beat Stutter",   'A', 10, stutter,   67, talk,    20, 50, sway,     0,   0, asleep,    0, off,       48, 100 },
    { "Beat Toms",      'A',  7, tresillo,  16, hum,     10, 50, sway,    15,   0, under,     0, off,       48, 100 },
    { "Beat Tumble",    'A',  7, broken,    30, rise,    20, 40, sway,     0,   0, tumble,    0, off,       48, 100 },
    { "Beat Wahwah",    'A',  7, heart,      0, wah,     100, 40, sway,     0,   0, asleep,    0, off,      48,  80 },
    { "Drift Aurora",   'G',  3, breath,    20, sweep,   35, 60, circle,  20,   0, top,      60, off,       48, 100 },
    { "Drift Bells",    'G',  3, heart,     20, hum,     25, 60, sway,    20,   0, bells,    60, off,       48, 100 },
    { "Drift Breath",   'G',  3, breath,    67, yawn,    30, 40, sway,    20,   0, asleep,    0, off,       48, 100 },
    { "Drift Choir",    'G',  0, breath,    10, yawn,    45, 30, sway,    20,   0, fifths,   80, off,       48,  92 },
    { "Drift Dawn",     'G',  0, swell,     33, rise,    45,  0, sway,    20,   0, climb,    80, off,       48, 100 },
    { "Drift Foghorn",  'G',  0, breath,    14, hum,     40,  0, sway,    20,   0, asleep,    0, singing12,48,  94 },
    { "Drift Ladder",   'G',  0, eight,     45, rise,    30, 30, sway,    20,   0, climb,     0, off,      48, 100 },
    { "Drift Orbit",    'G',  0, breath,    10, yawn,    25, 50, circle,  25,   0, cascade,  80, off,       48, 100 },
    { "Drift Snow",     'G',  0, sixteen,   30, answer,  25, 80, scatter, 20,   0, run,      60, off,       48, 100 },
    { "Drift Tide",     'G',  0, swell,     67, sweep,   30, 30, sway,    20,   0, asleep,    0, off,       48, 100 },
    { "Drift Waves",    'G',  0, swell,     50, sweep,   20, 50, circle,  20,   0, bounce,   80, off,       48, 100 },
    { "Drift Whale",    'G',  0, breath,     0, yawn,    40, 15, sway,    20,   0, deep,     100, off,      48, 100 },
    { "Drift Wind",     'G',  0, breath,    40, sweep,   30, 60, scatter, 17,   0, asleep,    0, singing,   81, 100 },
    { "Keys Arpeggio",  'E',  7, eight,     45, hum,     10, 50, sway,     0,   0, climb,     0, off,       48, 100 },
    { "Keys Banjo",     'E',  7, gallop,    50, hum,     20, 70, sway,     0,  15, hop,       0, off,      48, 100 },
    { "Keys Bells",     'E',  7, eight,     33, hum,     15, 80, ping,    12,   0, bells,    50, off,       48, 100 },
    { "Keys Cascade",   'E',  7, sixteen,   33, sweep,   15, 50, sway,    15,   0, cascade,  40, off,       48, 100 },
    { "Keys Clock",     'E',  7, eight,     45, answer,  30, 40, ping,    20,   0, octaves,   0, off,       48, 100 },
    { "Keys Funk",      'E', 10, broken,    52, wah,     25, 20, sway,     0,  20, asleep,    0, off,       48, 100 },
    { "Keys Harp",      'E',  7, sixteen,   45, sweep,   10, 50, scatter, 10,   0, run,      70, off,       48, 100 },
    { "Keys Musicbox",  'E',  7, dotted,    50, hum,     30, 90, sway,    10,   0, top,       0, off,       48, 100 },
    { "Keys Rain",      'E', 10, broken,    40, talk,    15, 70, scatter, 20,   0, run,      30, off,       48, 100 },
    { "Keys Reggae",    'E',  7, skank,     40, hum,     25, 60, sway,     0,   0, bounce,   80, off,       48, 100 },
    { "Keys Tango",     'E',  7, tresillo,  50, sweep,   20, 50, sway,    15,   0, fifths,   40, off,       48, 100 },
    { "Keys Tremolo",   'E', 12, breath,    70, hum,     30, 20, sway,     0,   0, asleep,    0, off,      48, 100 },
    { "Keys Vibes",     'E', 12, eight,     50, hum,     30, 75, circle,  33,   0, asleep,    0, off,      48, 100 },
    { "Pad Breath",     'C',  7, breath,    67, yawn,    30, 40, sway,     0,   0, asleep,    0, off,       48, 100 },
    { "Pad Falling",    'C',  3, swell,     33, sweep,   20, 50, sway,    10,   0, tumble,   60, off,       48, 100 },
    { "Pad Glass",      'C',  7, eight,     20, hum,     45, 90, sway,    12,   0, top,      50, off,       48, 100 },
    { "Pad Monks",      'C',  3, breath,    20, yawn,    45,  5, sway,    10,   0, under,    80, off,      48, 100 },
    { "Pad Organ",      'C', 10, heart,      0, hum,     15, 50, circle,  15,  15, top,     100, off,       48, 100 },
    { "Pad Pulse",      'C',  7, eight,     67, sweep,   25, 50, sway,     0,   0, asleep,    0, off,       48, 100 },
    { "Pad Pump",       'C',  7, pump,      60, sweep,   25, 40, sway,     0,   0, octaves,  30, off,       48, 100 },
    { "Pad Rotor",      'C', 10, heart,      0, hum,     15, 50, circle,  33,  20, asleep,    0, off,       48, 100 },
    { "Pad Scatter",    'C',  7, chop,      67, hum,     10, 60, scatter, 25,   0, asleep,    0, off,       48, 100 },
    { "Pad Shimmer",    'C',  3, breath,    20, sweep,   30, 60, circle,  10,   0, octaves,  80, off,       48, 100 },
    { "Pad Swell",      'C',  7, swell,     67, rise,    35, 20, sway,     0,   0, asleep,    0, off,       48, 100 },
    { "Pad Trance",     'C',  7, trance,    67, sweep,   20, 50, sway,     0,   0, asleep,    0, off,       48, 100 },
    { "Pad Wide",       'C',  7, heart,      0, sweep,   25, 50, ping,    20,   0, duet,     70, off,       48, 100 },
    { "Play Bees",      'H', 16, chop,      10, chatter, 10, 60, sway,    15,  30, duet,     70, singing,  57, 100 },
    { "Play Bells",     'H',  7, toll,      40, hum,     10, 80, sway,     0,   0, top,      60, tone,     72, 100 },
    { "Play Cello",     'H',  7, swell,     15, yawn,    12, 15, sway,     0,   5, under,    100, singing12,64,  95 },
    { "Play Choir",     'H',  3, breath,     5, yawn,    15, 40, sway,     5,   0, duet,     80, singing,  57,  97 },
    { "Play Flute",     'H',  7, breath,    40, hum,     20, 70, sway,     0,   0, asleep,    0, tone,     81,  75 },
    { "Play Gong",      'H',  3, toll,      50, yawn,    40, 30, sway,     0,   0, asleep,    0, singing12,48, 100 },
    { "Play Guitar",    'H',  7, gallop,    38, sweep,   30, 50, sway,     0,  90, asleep,    0, singing,  52,  95 },
    { "Play Harp",      'H',  7, sixteen,   60, hum,     15, 60, scatter, 10,   0, asleep,    0, tone,     69,  96 },
    { "Play Motor",     'H', 12, chop,      33, hum,     15, 20, sway,     0,   0, fifths,   60, tone12,   45,  94 },
    { "Play Organ",     'H',  7, heart,      0, hum,     10, 50, circle,  15,   0, top,      60, tone,     57,  77 },
    { "Play Reeds",     'H',  7, dotted,    20, answer,  60, 30, sway,     0,  60, asleep,    0, tone,     57,  94 },
    { "Play Robot",     'H',  7, chop,      28, talk,    32, 50, sway,     0,  10, asleep,    0, singing12,60,  92 },
    { "Play Sub",       'H',  7, heart,     33, hum,     10, 20, sway,     0,   0, asleep,    0, tone12,    48, 100 },
    { "Voice Alien",    'D',  7, heart,     10, sweep,   30, 50, sway,    10,   0, asleep,    0, ringing,   60, 100 },
    { "Voice Chant",    'D',  7, eight,     42, answer,  25, 40, sway,     0,   0, duet,     80, off,       48,  98 },
    { "Voice Choir",    'D',  3, breath,    10, hum,     15, 40, sway,    15,   0, under,    90, off,      48, 100 },
    { "Voice Cyborg",   'D',  7, heart,      0, talk,    35, 40, sway,     0,   0, asleep,    0, ringing,   23,  92 },
    { "Voice Dialogue", 'D',  3, heart,      0, hum,     10, 50, ping,    33,   0, octaves,   0, off,       48, 100 },
    { "Voice Duet",     'D',  3, heart,      0, hum,     10, 50, sway,     0,   0, duet,    100, off,       48,  98 },
    { "Voice Flutter",  'D', 10, chop,      67, sweep,   20, 50, sway,     0,   0, asleep,    0, off,       48, 100 },
    { "Voice Ghost",    'D', 12, breath,    45, hum,     25, 20, circle,  10,   0, top,     100, off,       48,  90 },
    { "Voice Giant",    'D',  7, heart,      0, hum,     20, 20, sway,     0,   5, deep,     35, off,      48, 100 },
    { "Voice Gnome",    'D',  7, heart,      0, hum,     20, 70, sway,     0,   0, top,       0, off,       48,  97 },
    { "Voice Radio",    'D',  7, heart,      0, hum,     80, 95, sway,     0,  35, asleep,    0, off,       48,  98 },
    { "Voice Robot",    'D',  7, eight,     15, hum,     25, 40, sway,     0,   0, asleep,    0, singing,   45, 100 },
    { "Voice Yodel",    'D',  7, heart,     10, hum,     10, 50, sway,     0,   0, hop,       0, off,       48, 100 },
    { "Wild Anvil",     'F', 10, clave,     15, talk,    20, 60, scatter,  5,  15, asleep,    0, ringing,   95, 100 },
    { "Wild Circuit",   'F', 10, stutter,   10, talk,    15, 60, sway,     0,  15, run,      40, singing,   72,  89 },
    { "Wild Comet",     'F', 10, sixteen,   40, rise,    45, 20, circle,  20,  50, tumble,    0, off,       48, 100 },
    { "Wild Fever",     'F', 10, broken,    20, wah,     20, 40, sway,     0,   0, asleep,    0, ringing12,76, 100 },
    { "Wild Hornet",    'F', 16, breath,    28, chatter, 26, 60, sway,    10,  80, asleep,    0, singing12,69,  98 },
    { "Wild Insects",   'F', 16, chop,      45, talk,    20, 80, scatter, 12,  20, top,       0, off,       48,  94 },
    { "Wild Lightning", 'F', 10, sixteen,   40, chatter, 45, 50, scatter, 13,  27, hop,      20, off,      48, 100 },
    { "Wild Robots",    'F', 10, trance,    35, answer,  25, 50, ping,     8,  10, octaves,  20, singing12,52,  96 },
    { "Wild Siren",     'F',  7, heart,      0, rise,    30, 10, sway,     8,   0, asleep,    0, ringing,   72,  96 },
    { "Wild Static",    'F', 12, trance,    60, hum,      0, 80, scatter, 30, 100, asleep,    0, off,      48,  89 },
    { "Wild Teeth",     'F', 10, trance,    52, chatter, 60, 40, sway,     0,  60, asleep,    0, off,      48,  92 },
    { "Wild Turbine",   'F', 12, breath,    15, wah,     10, 30, circle,   5,   0, asleep,    0, ringing,  43, 100 },
    { "Wild Wolves",    'F',  7, breath,     0, yawn,     6, 20, sway,     5,   0, climb,    90, singing,  57,  90 },
};
// clang-format on

FactoryPreset make(const Row& row, const std::vector<Steps>& gate) {
    // Melody and ring can each sleep. They still get full shapes and a real mode, so that the
    // preset is complete and the controls have something to lead to.
    const bool isMelodyAwake = row.line != asleep, isRingAwake = row.ring != off;
    const auto percent = [](int value) { return static_cast<float>(value) / 100.0f; };
    // Space begins with a flat shape in the middle, so SWAY at 0 doesn't move the sound. With
    // three more after it the shapes lie at 0, 33, 67 and 100 percent, which is why 33 is the
    // chosen one.
    std::vector<Steps> voice, space{ flat(8, 0.5f) }, line;
    addFrom(words, row.word, 4, voice);
    addFrom(spaces, row.space, 3, space);
    // "asleep" is no place in the list, so a sleeping melody gets the five lines from "dive" on.
    addFrom(lines, isMelodyAwake ? row.line : dive, 5, line);
    // An awake melody has MELODY at 0, its chosen line, and PITCH at 1. A sleeping one has PITCH
    // at 0 and MELODY at 0.75, the fourth of five evenly spread shapes: climb. MODE is the ring's
    // number over 6, so "tone" gives 5/6; with the ring off it is 1/6, for "ringing", and RING is
    // 0. WORD is 0 in every row, which picks the row's own word, with the next three further up
    // the knob.
    return { row.name,
             row.group,
             { { "RATE", static_cast<float>(row.rate) / 24.0f },
               { "PULSE", percent(row.pulse) },
               { "SWAY", percent(row.sway) },
               { "MELODY", isMelodyAwake ? 0.0f : 0.75f },
               { "VOWEL", percent(row.vowel) },
               { "TALK", percent(row.talk) },
               { "WORD", 0.0f },
               { "DRIVE", percent(row.drive) },
               { "MIX", 1.0f },
               { "CHORD", percent(row.chord) },
               { "NOTE", static_cast<float>(row.note) / 127.0f },
               { "RING", isRingAwake ? 1.0f : 0.0f },
               { "PITCH", isMelodyAwake ? 1.0f : 0.0f },
               { "MODE", static_cast<float>(isRingAwake ? row.ring : ringing) / 6.0f } },
             { { "GATE", drawAll(gate) },
               { "VOICE", drawAll(voice) },
               { "SPACE", drawAll(space) },
               { "LINE", drawAll(line) } } };
}

/// The sound that every player hears first: a heart that beats with the song and skips at the end of each bar, and one
/// long "oh-yeah-oo". The first quarter turn of any knob must be heard at once, so WORD and SWAY lead to quick shapes.
FactoryPreset initialPreset() {
    // Only the values of this row last, along with its line: the gate is passed in separately, and
    // the shapes for voice and space are replaced below. PULSE at 25 is the second of the five
    // gates, the heartbeat.
    constexpr Row row{ "INIT", 'A', 7, heart, 25, sweep, 55, 35, sway, 0, 0, asleep, 0, off, 48, 100 };
    // One beat of four steps, as the cycle lasts one bar: it stays loud for three of them and
    // falls to 0.18 in the fourth.
    const Steps beat{ { 0.95f, 0.95f }, { 0.95f, 0.92f }, { 0.92f, 0.8f }, { 0.8f, 0.18f } };
    // Three beats make 12 steps. The four added below bring it to 16 and fall to 0.18 twice, after
    // two steps each, which is the skip.
    Steps heartbeat = repeated(3, beat);
    for (const Step step : { Step{ 0.95f, 0.92f }, { 0.92f, 0.18f }, { 0.92f, 0.88f }, { 0.88f, 0.18f } })
        heartbeat.push_back(step);
    // All about as loud as the heartbeat, so that turning PULSE keeps the loudness.
    const std::vector<Steps> gate{
        flat(16, 1.0f),
        heartbeat,
        repeated(8, { { 0.97f, 0.94f }, { 0.94f, 0.12f } }),
        repeated(4, { { 0.97f, 0.94f }, { 0.94f, 0.05f }, { 0.97f, 0.75f }, { 0.94f, 0.3f } }),
        repeated(8, { { 0.97f, 0.97f }, { 0.03f, 0.03f } }),
    };
    // In time with "ping", so that SWAY stays as wide halfway between the two.
    const Steps swing = repeated(2, { { 0.5f, 0.05f }, { 0.05f, 0.5f }, { 0.5f, 0.95f }, { 0.95f, 0.5f } });
    // Has to come first, because the loop below overwrites two of the curves that make() has
    // drawn.
    FactoryPreset preset = make(row, gate);
    // All four voice shapes have 16 steps: the glide lists 16 levels, spoken() doubles the eight
    // of a word, and the last repeats a pair eight times. The four for space have eight each. GATE
    // and LINE stay as make() left them.
    for (auto& [key, shapes] : preset.curves) {
        // A leaping vowel is too fast for the limiter: a flute would jump out for a moment.
        if (key == "VOICE")
            shapes = drawAll({ glide({ 0.28f, 0.4f, 0.5f, 0.6f, 0.66f, 0.66f, 0.7f, 0.76f, 0.76f, 0.7f, 0.6f, 0.48f,
                                       0.36f, 0.25f, 0.2f, 0.22f }),
                               spoken(words[chatter]), spoken(words[talk]),
                               repeated(8, { { 0.75f, 0.25f }, { 0.25f, 0.75f } }) });
        if (key == "SPACE") shapes = drawAll({ flat(8, 0.5f), swing, spaces[ping], spaces[scatter] });
    }
    return preset;
}

}  // namespace

// Builds everything anew on each call and hands it over to the caller. INIT comes first, then the
// rows in the order of the table.
std::vector<FactoryPreset> factoryPresets() {
    std::vector<FactoryPreset> presets{ initialPreset() };
    // The level is turned from percent into a factor here, so 96 scales the gate by 0.96.
    for (const Row& row : rows)
        presets.push_back(make(row, gateOf(row.rhythm, static_cast<float>(row.level) / 100.0f)));
    return presets;
}

}  // namespace tovex::instrument

#include "resources/instrument.h"

#include "engine/chain/element_style.h"
#include "engine/effects/unit_ids.h"
#include "engine/shapes/value_operations.h"

#include <cmath>
#include <cstdlib>
#include <iterator>

namespace tovex::instrument {
namespace {

// clang-format off
/// What loading a preset leaves alone: lock level 1 keeps the rhythm, 2 the tone, 3 the tuning; each keeps `always`.
namespace lock {
enum { rhythm = 0, tone = 1, tuning = 2, space = 4, always = 6 };
}
// clang-format on

/// Plateaus of equal width, one for each choice of a selector.
Way stairs(const std::vector<float>& levels) {
    Way way{ { 0.0f, levels.front() } };
    const float last = static_cast<float>(levels.size() - 1);
    for (std::size_t i = 1; i < levels.size(); ++i) {
        const float edge = (static_cast<float>(i) - 0.5f) / last;
        way.push_back({ edge, levels[i - 1] });
        way.push_back({ edge, levels[i] });
    }
    way.push_back({ 1.0f, levels.back() });
    return way;
}

/// Snaps any height to the nearest of these intervals, so that even a scribble stays in tune.
Way nearestSafeStep() {
    constexpr float semitones[] = { -12.0f, -7.0f, -5.0f, 0.0f, 5.0f, 7.0f, 12.0f };
    const auto heightOf = [](float interval) { return 0.5f + interval / 24.0f; };
    Way way{ { 0.0f, 0.0f } };
    for (std::size_t i = 1; i < std::size(semitones); ++i) {
        const float below = heightOf(semitones[i - 1]), above = heightOf(semitones[i]), edge = 0.5f * (below + above);
        way.push_back({ edge, below });
        way.push_back({ edge, above });
    }
    way.push_back({ 1.0f, 1.0f });
    return way;
}

/// TALK opens the range of vowels in step with the knob up to the bend, and hardly any further beyond it. The view
/// draws the same range, and reads both numbers from the knob's style.
constexpr float reachBend = 0.6f, widestReach = 0.65f;

/// Makes the plate behind a switch light up for a moment when it is turned on.
std::vector<StyleValue> flashes(Place plate) {
    return { { Style::wakes, 1.0f },        { Style::wakingFall, 0.1f },   { Style::light, plate.x },
             { Style::light + 1, plate.y }, { Style::light + 2, plate.w }, { Style::light + 3, plate.h },
             { Style::lightCorner, 0.03f }, { Style::lightAlpha, 0.35f } };
}

// clang-format off
const Generator rows[] = {
    // Level 0 to 2: what the user plays. Slot links work only within a level: curves and all that moves them share one.
    { .key = "CHORD", .level = 0, .index = 0, .kind = Kind::knob,
      .label = "+CHORD::Keeps the original sounding under the melody.",
      .unit = unit::percent, .host = 9, .preset = 9, .lock = lock::tuning,
      .place = { 0.2639f, 0.5382f, 0.058f }, .captionSize = 0.135f },
    { .key = "NOTE", .level = 1, .index = 0, .kind = Kind::knob,
      .label = "*NOTE::Pitch of the ring. A MIDI note you play moves it too.",
      .unit = unit::note, .initial = 48 / 127.0f, .host = 10, .preset = 10, .lock = lock::tuning,
      .place = { 0.0027f, 0.4241f, 0.074f }, .captionSize = 0.135f },
    { .key = "GATE", .level = 2, .index = 0, .kind = Kind::curve,
      .label = "GATE:MORPHMENUDST1:READAHEAD::How loud, over one cycle. Click to draw, right-click for shapes.",
      .unit = unit::percent, .preset = 18, .lock = lock::rhythm,
      .feeds = { { InputSlot::morph, "PULSE" }, { InputSlot::rate, "RATE" } },
      .morph = MorphMode::eased, .givesTriggers = true, .grid = { 16, 4 },
      .place = { 0.5167f, 0.1227f, 0.1715f, 0.4679f }, .captionSize = 0.175f },
    { .key = "VOICE", .level = 2, .index = 1, .kind = Kind::curve,
      .label = "VOICE:MORPHMENUDST2:VISUALDST1::Which vowel, over one cycle. Drag the bar at its right edge.",
      .unit = unit::percent, .preset = 19, .lock = lock::tone,
      .feeds = { { InputSlot::morph, "WORD" }, { InputSlot::rate, "RATE" }, { InputSlot::range, "REACH" },
                 { InputSlot::offset, "VOWEL" } },
      .morph = MorphMode::linear, .grid = { 16, 3 },
      .place = { 0.3305f, 0.1227f, 0.1715f, 0.4679f }, .captionSize = 0.175f },
    { .key = "SPACE", .level = 2, .index = 2, .kind = Kind::curve,
      .label = "SPACE:MORPHMENUDST3:ISBIPOLAR::Left or right, over one cycle. The middle line is the centre.",
      .unit = unit::percent, .preset = 20, .lock = lock::space,
      .feeds = { { InputSlot::morph, "SWAY" }, { InputSlot::rate, "RATE" } }, .morph = MorphMode::eased,
      .grid = { 16, 2 }, .place = { 0.7029f, 0.1227f, 0.1715f, 0.4679f }, .captionSize = 0.175f },
    { .key = "LINE", .level = 2, .index = 3, .kind = Kind::curve,
      .label = "PITCH_LINE:MORPHMENUDST4:ISBIPOLAR::The melody, over one cycle. What you draw lands on the nearest fourth, fifth or octave.",
      .unit = unit::percent, .preset = 21, .lock = lock::tuning,
      .feeds = { { InputSlot::morph, "MELODY" }, { InputSlot::rate, "RATE" } }, .morph = MorphMode::nearest,
      .grid = { 16, 24, true }, .place = { 0.1444f, 0.1227f, 0.1715f, 0.4679f }, .captionSize = 0.175f,
      .hidesCaption = true },
    { .key = "RATE", .level = 2, .index = 4, .kind = Kind::knob,
      .label = "*RATE:LFORATE1:LFORATE2:LFORATE3:LFORATE4::How long one cycle of all four shapes lasts.",
      .unit = unit::bars, .initial = 7 / 24.0f, .host = 7, .preset = 7, .lock = lock::rhythm,
      .place = { 0.0115f, 0.0104f, 0.115f }, .styles = { { Style::ring, 0.25f } } },
    { .key = "PULSE", .level = 2, .index = 5, .kind = Kind::knob,
      .label = "+PULSE:MORPHMENUSRC1:HASFOL::Melts the gate from open through heartbeat to chop.",
      .unit = unit::percent, .initial = 0.25f, .host = 0, .preset = 0, .lock = lock::rhythm, .ringShows = "EDGE",
      .place = { 0.545f, 0.5382f, 0.115f } },
    { .key = "SWAY", .level = 2, .index = 6, .kind = Kind::knob,
      .label = "+SWAY:MORPHMENUSRC3:HASFOL::Melts the space from still through sway to scatter.",
      .unit = unit::percent, .host = 4, .preset = 4, .lock = lock::space, .ringShows = "PAN",
      .place = { 0.7312f, 0.5382f, 0.115f }, .styles = { { Style::ring, 1.0f } } },
    { .key = "MELODY", .level = 2, .index = 7, .kind = Kind::knob,
      .label = "+MELODY:MORPHMENUSRC4:HASFOL::Left: the line dives. Right: it climbs and runs.",
      .unit = unit::percent, .initial = 0.75f, .host = 1, .preset = 1, .lock = lock::tuning, .ringShows = "STEPS",
      .place = { 0.1726f, 0.5382f, 0.115f }, .styles = { { Style::ring, 1.0f } } },
    { .key = "VOWEL", .level = 2, .index = 8, .kind = Kind::knob,
      .label = "+VOWEL:VISUALOFS1::Play it by hand: oo, oh, ah, ee.",
      .unit = unit::percent, .initial = 0.35f, .host = 3, .preset = 3, .lock = lock::tone,
      .place = { 0.4501f, 0.5382f, 0.058f }, .captionSize = 0.135f },
    { .key = "TALK", .level = 2, .index = 9, .kind = Kind::knob,
      .label = "+TALK:VISUALRNG1::How much the mouth opens and moves. At zero it is gone.",
      .unit = unit::percent, .initial = 0.55f, .host = 2, .preset = 2, .lock = lock::tone,
      .place = { 0.3246f, 0.5382f, 0.058f }, .captionSize = 0.135f, .styles = { { Style::reach, reachBend }, { Style::reach + 1, widestReach } } },
    { .key = "WORD", .level = 2, .index = 10, .kind = Kind::knob,
      .label = "+WORD:MORPHMENUSRC2:VISUALSHP1:HASFOL::What it says: from a slow sweep to chatter.",
      .unit = unit::percent, .host = 8, .preset = 8, .lock = lock::tone, .ringShows = "VOICE",
      .place = { 0.3588f, 0.5382f, 0.115f } },
    { .key = "REACH", .level = 2, .index = 11, .kind = Kind::hidden, .label = "REACH",
      .unit = unit::percent, .initial = 0.55f, .source = "TALK",  // leaves VOWEL room wherever TALK is
      .way = { { 0.0f, 0.0f }, { reachBend, reachBend }, { 1.0f, widestReach } } },
    // Level 3 to 5: the curves on their way to the sound, freed of clicks and out-of-tune notes.
    { .key = "EDGE", .level = 3, .index = 0, .kind = Kind::hidden, .label = "EDGE",
      .unit = unit::percent, .source = "GATE", .way = { { 0.0f, 0.0f }, { 1.0f, 1.0f } }, .rise = 0.15f, .fall = 0.2f },
    { .key = "PAN", .level = 4, .index = 0, .kind = Kind::hidden, .label = "PAN",
      .unit = unit::pan, .source = "SPACE", .way = { { 0.0f, 0.1f }, { 1.0f, 0.9f } }, .rise = 0.2f, .fall = 0.2f },
    { .key = "STEPS", .level = 5, .index = 0, .kind = Kind::hidden, .label = "STEPS",
      .unit = unit::semitones12, .source = "LINE", .way = nearestSafeStep() },
    // Level 6 to 14: one control each.
    { .key = "DRIVE", .level = 6, .index = 0, .kind = Kind::knob,
      .label = "+DRIVE::Grit that follows the sound. It bends the phase, so the level hardly moves.",
      .unit = unit::percent, .host = 5, .preset = 5, .lock = lock::tone,
      .place = { 0.8994f, 0.0104f, 0.082f }, .captionSize = 0.135f },
    { .key = "MIX", .level = 7, .index = 0, .kind = Kind::knob,
      .label = "+MIX::From the untouched sound to the moved one.",
      .unit = unit::percent, .initial = 1.0f, .host = 6, .preset = 6, .lock = lock::always,
      .place = { 0.8829f, 0.5382f, 0.115f } },
    { .key = "RING", .level = 8, .index = 0, .kind = Kind::toggle,
      .label = "RING:UPDATEALLPROC::Wakes the ring. Touching NOTE or a mode wakes it too.",
      .unit = unit::onOff, .host = 11, .preset = 11, .lock = lock::tuning,
      .place = { 0.0272f, 0.4337f, 0.0837f, 0.0628f }, .captionSize = 0.165f,
      .styles = flashes({ 0.008f, 0.414f, 0.121f, 0.374f }) },
    { .key = "PITCH", .level = 9, .index = 0, .kind = Kind::toggle,
      .label = "PITCH:UPDATEALLPROC::Wakes the melody. Touching its line or its knobs wakes it too.",
      .unit = unit::onOff, .host = 12, .preset = 12, .lock = lock::tuning,
      .place = { 0.1883f, 0.0342f, 0.0837f, 0.0628f }, .captionSize = 0.165f,
      .styles = flashes({ 0.137f, 0.014f, 0.186f, 0.971f }) },
    { .key = "MODE", .level = 10, .index = 0, .kind = Kind::selector,
      .label = "MODE:NAME_Ring Mode::R rings, F sings your sound, O adds a tone; 12 is an octave lower.",
      .unit = unit::modulationSource, .initial = 1 / 6.0f, .host = 13, .preset = 13, .lock = lock::tuning,
      .place = { 0.068f, 0.525f, 0.0554f, 0.2397f },
      .hidesCaption = true, .styles = { { Style::singles, 0.12f }, { Style::columns, 0.12f }, { Style::rows, 0.23f }, { Style::nameSize, 0.62f } } },
    { .key = "THEME", .level = 11, .index = 0, .kind = Kind::selector,
      .label = "THEME:ISTHEME::Colour of the face.",
      .unit = unit::colour, .host = 16, .preset = 16, .lock = lock::always,
      .place = { 0.8964f, 0.0499f, 0.0879f, 0.03f },
      .hidesCaption = true, .styles = { { Style::corner, 0.5f }, { Style::columns, 0.78f } } },
    { .key = "HOST", .level = 12, .index = 0, .kind = Kind::toggle,
      .label = "HOST:NAME_With Host::On: stops with the host. Off: keeps moving.",
      .unit = unit::onOff, .host = 14, .preset = 14, .lock = lock::always,
      .place = { 0.8985f, 0.3852f, 0.0837f, 0.0571f }, .captionSize = 0.12f },
    { .key = "CATCH", .level = 13, .index = 0, .kind = Kind::toggle,
      .label = "CATCH::On: records the moved sound. Off: saves it as a WAV file, usually on the desktop.",
      .unit = unit::onOff, .host = 15, .lock = lock::always,
      .place = { 0.8985f, 0.4593f, 0.0837f, 0.0571f }, .captionSize = 0.12f },
    { .key = "STAY", .level = 14, .index = 0, .kind = Kind::toggle,
      .label = "STAY:ISCHAOSBUTTON::On: closing the shape editor leaves the knob where it was.",
      .unit = unit::onOff, .host = 17, .preset = 17, .lock = lock::always,
      .place = { 0.8985f, 0.5335f, 0.0837f, 0.0571f }, .captionSize = 0.12f },
    // Level 15 to 30: how far, and along which curve, a knob moves a parameter. The knobs themselves can't hold it,
    // since every preset resets them to a straight line.
    { .key = "RESO", .level = 15, .index = 0, .kind = Kind::hidden, .label = "RESO",
      .unit = unit::percent, .source = "MOUTH",
      // The peaks of a spoken vowel rise 15 to 25 dB above its valleys. The mouth gets there at TALK 100 %. On the way
      // FOCUS narrows the peaks, so that strings and voices don't jump out, and drums and basses don't vanish.
      .way = { { 0.0f, 0.0f }, { 0.15f, 0.16f }, { 0.275f, 0.25f }, { 0.5f, 0.48f }, { 1.0f, 0.48f } } },
    { .key = "FOCUS", .level = 16, .index = 0, .kind = Kind::hidden, .label = "FOCUS",
      .unit = unit::percent, .source = "MOUTH",
      .way = { { 0.0f, 0.3f }, { 0.15f, 0.46f }, { 0.275f, 0.53f }, { 0.5f, 0.63f }, { 1.0f, 0.63f } } },
    // Lowers the gain for short peaks that no limiter catches: grit shifts the phase of a snare, and a melody adds to
    // the sound beneath it. Each takes off up to 0.8 dB; the value operation lets the lower one through.
    { .key = "TRIM", .level = 17, .index = 0, .kind = Kind::hidden, .label = "TRIM",
      .unit = unit::percent, .initial = 0.5f, .source = "DRIVE",
      .feeds = { { InputSlot::process, "LEAST" }, { InputSlot::other, "ROOM" } },
      .way = { { 0.0f, 0.5f }, { 0.3f, 0.4917f }, { 1.0f, 0.4917f } } },
    { .key = "LEAST", .level = 17, .index = 1, .kind = Kind::hidden, .label = "LEAST",
      .unit = unit::percent, .initial = positionOf(ValueOperation::smaller), .way = { { 0.0f, 0.0f }, { 1.0f, 1.0f } } },
    { .key = "ROOM", .level = 17, .index = 2, .kind = Kind::hidden, .label = "ROOM",
      .unit = unit::percent, .initial = 0.5f, .source = "CHORD", .way = { { 0.0f, 0.5f }, { 1.0f, 0.4917f } } },
    { .key = "BLEND", .level = 18, .index = 0, .kind = Kind::hidden, .label = "BLEND",
      .unit = unit::mix, .source = "CHORD", .way = { { 0.0f, 1.0f }, { 1.0f, 0.8f } } },
    { .key = "GRAIN", .level = 19, .index = 0, .kind = Kind::hidden, .label = "GRAIN",
      .unit = unit::percent, .source = "RATE",
      // 121, 43 and 30 ms. Long grains keep chords smooth, short ones keep drums in time.
      .way = { { 0.0f, 0.72f }, { 7 / 24.0f, 0.43f }, { 1.0f, 0.32f } } },
    { .key = "RMIX", .level = 20, .index = 0, .kind = Kind::hidden, .label = "RMIX",
      .unit = unit::mix, .source = "MODE",
      // Off, ring, ring an octave lower, follow, follow lower, tone, tone lower. Mix and gain rise only after the old
      // mode has faded out: otherwise the tone would burst out at the follower's level.
      .way = stairs({ 0.0f, 0.9f, 0.9f, 0.7f, 0.7f, 0.5f, 0.5f }), .rise = 0.2f },
    { .key = "RGAIN", .level = 21, .index = 0, .kind = Kind::hidden, .label = "RGAIN",
      .unit = unit::gainDb24, .source = "MODE",  // 0.5, 0.87, 0.9, 0.36
      .way = stairs({ 0.5556f, 0.6915f, 0.6915f, 0.6974f, 0.6974f, 0.476f, 0.476f }), .rise = 0.2f },
    { .key = "PUSH", .level = 22, .index = 0, .kind = Kind::hidden, .label = "PUSH",
      .unit = unit::percent, .source = "DRIVE",
      .way = { { 0.0f, 0.0f }, { 0.25f, 0.12f }, { 0.5f, 0.27f }, { 0.75f, 0.5f }, { 1.0f, 1.0f } } },
    { .key = "LIFT", .level = 23, .index = 0, .kind = Kind::hidden, .label = "LIFT",
      .unit = unit::mix, .source = "PULSE",
      // A gate makes the sound quieter. The sound beneath the vowel makes up for some of it: 2 dB from the middle on.
      .way = { { 0.0f, 1.0f }, { 0.25f, 1.0f }, { 0.5f, 0.87f }, { 1.0f, 0.87f } }, .rise = 0.35f, .fall = 0.35f },
    { .key = "WAKE", .level = 24, .index = 0, .kind = Kind::hidden, .label = "WAKE",
      .unit = unit::onOff, .source = "DRIVE",
      .way = { { 0.0f, 0.0f }, { 0.015f, 0.0f }, { 0.015f, 1.0f }, { 1.0f, 1.0f } } },
    { .key = "CROSS", .level = 25, .index = 0, .kind = Kind::hidden, .label = "CROSS",
      .unit = unit::mix, .source = "MIX", .way = { { 0.0f, 0.5f }, { 1.0f, 1.0f } } },
    // The ring falls silent together with the input. The value operation makes EAR the loudness of the input.
    { .key = "EAR", .level = 26, .index = 0, .kind = Kind::hidden, .label = "EAR",
      .unit = unit::percent, .feeds = { { InputSlot::process, "LISTEN" } }, .way = { { 0.0f, 0.0f }, { 1.0f, 1.0f } } },
    { .key = "LISTEN", .level = 26, .index = 1, .kind = Kind::hidden, .label = "LISTEN",
      .unit = unit::percent, .initial = positionOf(ValueOperation::inputLevel), .way = { { 0.0f, 0.0f }, { 1.0f, 1.0f } } },
    { .key = "TOUCH", .level = 27, .index = 0, .kind = Kind::hidden, .label = "TOUCH",
      .unit = unit::percent, .source = "EAR", .way = { { 0.0f, 0.0f }, { 0.1f, 1.0f }, { 1.0f, 1.0f } },
      .rise = 0.12f, .fall = 0.45f },
    { .key = "CEIL", .level = 28, .index = 0, .kind = Kind::hidden, .label = "CEIL",
      .unit = unit::percent, .source = "EAR",
      .feeds = { { InputSlot::process, "SCALE" }, { InputSlot::other, "STRAIN" } },
      // The limiter's threshold: 1.3 dB above the input's peaks, as long as these are above -24 dBFS. Its scale is
      // logarithmic. It falls by only 12 dB a second, so that each drum hit finds it where the last one left it.
      .way = { { 0.0f, 0.638f }, { 0.0625f, 0.638f }, { 0.125f, 0.7005f }, { 0.25f, 0.763f }, { 0.5f, 0.8255f },
               { 1.0f, 0.888f } },
      .fall = 1.0f },
    // The ring and the melody beat faster than the limiter reacts: while they are on, the threshold is 1.2 dB lower.
    // The first value operation multiplies by ten times its other input, the second lets the lower one through.
    { .key = "SCALE", .level = 28, .index = 1, .kind = Kind::hidden, .label = "SCALE",
      .unit = unit::percent, .initial = positionOf(ValueOperation::times10), .way = { { 0.0f, 0.0f }, { 1.0f, 1.0f } } },
    { .key = "STRAIN", .level = 28, .index = 2, .kind = Kind::hidden, .label = "STRAIN",
      .unit = unit::percent, .initial = 0.1f, .source = "RING",
      .feeds = { { InputSlot::process, "LOWER" }, { InputSlot::other, "CLIMB" } },
      .way = { { 0.0f, 0.1f }, { 1.0f, 0.0985f } } },
    { .key = "LOWER", .level = 28, .index = 3, .kind = Kind::hidden, .label = "LOWER",
      .unit = unit::percent, .initial = positionOf(ValueOperation::smaller), .way = { { 0.0f, 0.0f }, { 1.0f, 1.0f } } },
    { .key = "CLIMB", .level = 28, .index = 4, .kind = Kind::hidden, .label = "CLIMB",
      .unit = unit::percent, .initial = 0.1f, .source = "PITCH", .way = { { 0.0f, 0.1f }, { 1.0f, 0.0984f } } },
    // WORD opens the mouth up to 1.7 times as wide, so that even its first turn can be heard. The value operation
    // multiplies by ten times its other input: with WORD at 0, MOUTH is half of TALK.
    { .key = "MOUTH", .level = 29, .index = 0, .kind = Kind::hidden, .label = "MOUTH",
      .unit = unit::percent, .source = "TALK",
      .feeds = { { InputSlot::process, "TIMES" }, { InputSlot::other, "STRESS" } },
      .way = { { 0.0f, 0.0f }, { 1.0f, 1.0f } } },
    { .key = "TIMES", .level = 29, .index = 1, .kind = Kind::hidden, .label = "TIMES",
      .unit = unit::percent, .initial = positionOf(ValueOperation::times10), .way = { { 0.0f, 0.0f }, { 1.0f, 1.0f } } },
    { .key = "STRESS", .level = 29, .index = 2, .kind = Kind::hidden, .label = "STRESS",
      .unit = unit::percent, .initial = 0.05f, .source = "WORD",
      .way = { { 0.0f, 0.05f }, { 0.1f, 0.083f }, { 1.0f, 0.086f } } },
    { .key = "GRIP", .level = 30, .index = 0, .kind = Kind::hidden, .label = "GRIP",
      .unit = unit::percent, .initial = 1.0f, .source = "TALK",
      // Without a vowel nothing jumps out, so the limiter lets go: it would take a sound on one side only for too loud.
      .way = { { 0.0f, 0.5f }, { 0.08f, 1.0f }, { 1.0f, 1.0f } } },
};

const Slot chain[] = {
    { 7, {  // the ring
        { "Note", "NOTE" },
        { "Modulation", "MODE" },
        { "Dry/Wet", "RMIX" },
        { "On", "RING" },
        { "Flux", {}, 0.3f },
        { "Wet Gain", "RGAIN" },
        { "Volume", "TOUCH" },
        { "Sl Up", {}, 0.25f },
        { "Sl Dw", {}, 0.25f },
    } },
    { 81, {  // plays the melody
        { "Pitch", "STEPS" },
        { "Win.Dur", "GRAIN" },
        { "Dry/Wet", "BLEND" },
        { "On", "PITCH" },
    } },
    { 60, {  // the mouth
        { "Morph", "VOICE" },
        { "Reso", "RESO" },
        { "Q", "FOCUS" },
        { "N.Form", {}, 1.0f },
        { "Type 1", {}, 7 / 9.0f },
        { "Type 2", {}, 1.0f },
        { "Type 3", {}, 3 / 9.0f },
        { "Type 4", {}, 0.0f },
        { "Dry/Wet", "LIFT" },
    } },
    { 65, {  // grit
        { "Gain", "PUSH" },
        { "Slewrate", {}, 1.0f },
        { "OverSmp", {}, 1.0f },
        { "On", "WAKE" },
    } },
    { 61, {  // limiter: a vowel can lift a pure tone by 10 dB, of which 3 may pass
        { "Ratio H", "GRIP" },
        { "Knee", "CEIL" },
        { "Attack", {}, 0.0f },
        { "Release", {}, 0.72f },
        { "Gain", "TRIM" },
        { "Knee Shape", {}, 0.0f },
        { "Hard Clip", "STEPS" },  // has no effect here, but keeps the melody running while PITCH is off
    } },
    { 6, {  // gate and place
        { "Level", "EDGE" },
        { "Pan", "PAN" },
        { "P.LAW", {}, 1.0f },
        { "KICK", "STAY" },  // has no effect: the window's own controls have to lead somewhere
    } },
    { 6, {  // mix with the untouched input, transport, recorder
        { "Level", "MIX" },
        { "Main D/W", {}, 1.0f },
        { "Dry/Wet", "CROSS" },
        { "SYNC", "HOST" },
        { "WET REC", {}, 1.0f },
        { "Export", "CATCH" },
        { "KICK", "THEME" },  // like STAY
    } },
};

constexpr Visual plates[] = {
    { "SG_BACK",       7,  { 0.0f,    0.0f,   1.0f,    1.0f } },
    { "SG_FRONT",      8,  { 0.0f,    0.0f,   1.0f,    1.0f } },
    { "SG_PLAQUE",     9,  { 0.006f,  0.012f, 0.178f,  0.325f } },  // rate
    { "SG_PLAQUE2",    10, { 0.86f,   0.012f, 0.136f,  0.975f } },  // drive, mix, switches
    { "SG_SUPERFORM1", 12, { 0.006f,  0.35f,  0.178f,  0.43f } },   // ring
    { "SG_SUPERFORM2", 13, { 0.189f,  0.012f, 0.1635f, 0.975f } },  // pitch
    { "SG_SUPERFORM3", 14, { 0.3565f, 0.012f, 0.1635f, 0.975f } },  // voice
    { "SG_SUPERFORM4", 16, { 0.524f,  0.012f, 0.1635f, 0.975f } },  // gate
    { "SG_SUPERFORM5", 17, { 0.6915f, 0.012f, 0.1635f, 0.975f } },  // space
};
// clang-format on

}  // namespace

std::span<const Generator> generators() {
    return rows;
}
std::span<const Slot> slots() {
    return chain;
}
std::span<const Visual> visuals() {
    return plates;
}

const Generator& generator(std::string_view key) {
    for (const Generator& row : rows)
        if (row.key == key) return row;
    std::abort();
}

}  // namespace tovex::instrument

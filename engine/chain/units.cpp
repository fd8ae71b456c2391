/*
 * Turns a control's position, 0 to 1, into the text that stands for it. The table `units` has one
 * row per unit id, and a row describes its long form, and where needed a short one, as one of a
 * few kinds of data; the visitor Append turns that data into characters. UNIT_get_LABEL is the way
 * in: it sends module units to appendModuleText and looks the others up by index. The remaining
 * lookups use the same rows for names, host choices and the percent converters. Texts are appended
 * to the caller's string, so what it holds already stays in front.
 */
#include "engine/chain/units.h"

#include "engine/chain/units_formatters.h"
#include "engine/dsp/toolbox/notes.h"
#include "engine/dsp/toolbox/numeric.h"
#include "engine/effects/unit_ids.h"
#include "engine/shapes/value_operations.h"

#include <cmath>
#include <optional>
#include <span>
#include <variant>

namespace tovex {
namespace {

// The ways a position becomes a text.
struct Number {  // continuous; a position outside 0..1 extends the scale
    // A plain function pointer, so the table can be constexpr: lambdas without captures convert to
    // it. In semitones12, 0.75 gives (0.75 - 0.5) * 24 = 6, shown with two decimals.
    float (*value)(float x);
    int decimals;
    const char* suffix = "";
};
constexpr int plain = -1;  // in place of decimals: as many as the number needs
// The text is prefix, first + step, suffix. In shiftMs, with 601 steps from -300, step 0 reads
// -300 ms, step 300 reads 0 ms and step 600 reads 300 ms.
struct Whole {             // one of `steps` neighbouring whole numbers
    int steps, first = 0;
    // insteadOfFirst replaces the entire text of step 0, prefix and suffix included: the long form
    // of shaperMode reads "Off" there, and "WS 3" at step 3.
    const char *prefix = "", *suffix = "", *insteadOfFirst = nullptr;
};
// The span owns nothing; it points to the constant arrays below, which last as long as the
// program. Its length is also the number of steps, so adding an option moves the borders between
// all the others.
struct Choices {
    std::span<const char* const> options;
};
// Hands the position over as it came, so the function has to do its own quantizing, as noteName
// does with 128 steps.
struct Formatter {
    void (*append)(juce::String& out, float x);
};
using Text = std::variant<std::monostate, Number, Whole, Choices, Formatter>;

struct Unit {
    unit::Id id;
    const char* name;
    // Independent of the steps in the text: loopTrigger has 14 options and fineDb 36 numbers, yet
    // both have 0 here. Whoever changes a list has to look at this figure separately.
    int hostChoices;  // 0 where the host shows a continuous value
    // Empty braces mean monostate, a unit without a text: noText adds nothing, and buttonNumber
    // has a text in its short form alone.
    Text longForm;
    std::optional<Text> shortForm = {};  // where it differs
};

// Stored presets hold positions, so an option keeps its place, and its spelling is what musicians know.
constexpr const char* barDivisions[] = {
    "4 Bars",  "3 Bars",  "2.5 Bars", "2 Bars", "1.67 Bar", "1.5 Bar", "1.33 Bar", "1 Bar", "3/4 Bar",
    "2/3 Bar", "1/2 Bar", "1/3 Bar",  "4th",    "5th",      "6th",     "7th",      "8th",   "9th",
    "10th",    "11th",    "12th",     "13th",   "14th",     "15th",    "16th",
};
// The index is the sync type that UNIT_of_sync takes: "Bar" at 2 leads to unit::bars, and the five
// "Futur" places at 5 to 9 lead to unit::percent.
constexpr const char* rateModes[] = {
    "---", "Sec", "Bar", "MIDISHOT", "Note", "Futur1", "Futur2", "Futur3", "Futur4", "Futur5",
};
// Sized by ValueOperation::count. One text too many stops the build, but one too few would leave a
// null pointer at the end of the list, so extend this together with the operations.
constexpr const char* processModes[ValueOperation::count] = {
    "Thru",       "+",          "+05",       "-",        "-05",      "Mult",      "MultBi",    "MultTop",
    "Min",        "Max",        "Input",     "InLvl",    "SubIn",    "SubLvl",    "CrossFade", "CrFdSqr",
    "DryWet",     "Noise",      "Mult100",   "Mult10",   "Derive",   "RETIME",    "Invert",    "PLAYSTOP",
    "Div16",      "DELAY 2s",   "LFOSWITCH", "CHAOS",    "MultBi2",  "RANGE-OFS", "- INV",     "PRE RNG",
    "LFOSWITCH2", "QUANT.TRIG", "LFO BI",    "LFO BI %", "VELOCITY", "+/- 1",     "NOTE NO",   "CF MULT",
    "Futur23",    "Futur24",    "Futur25",   "Futur26",  "Futur27",  "Futur28",   "Futur29",   "Futur30",
};
constexpr const char* ringWaves[] = {
    "Sin 1", "Sin 2", "Sin 3", "Tri 1", "Tri 2", "Tri 3", "FM 1",  "FM 2",  "FM 3",  "FM 4",  "FM 5",  "FM 6",  "FM 7",
    "FM 8",  "FM 9",  "Log 1", "Log 2", "Log 3", "Ell 1", "Ell 2", "Ell 3", "Saw 1", "Saw 2", "Saw 3", "Saw 4", "Saw 5",
    "Saw 6", "Saw 7", "Squ 1", "Squ 2", "Squ 3", "Squ 4", "Squ 5", "Squ 6", "Squ 7", "Pul 1", "Pul 2", "Pul 3", "Pul 4",
};
constexpr const char* bends[] = {
    "BEND OFF", "BEND 1", "BEND 2", "BEND 3", "BEND 4", "BEND 5", "BEND 6", "BEND 7", "BEND 8",
};
constexpr const char* scales[] = {
    "OFF",     "Octave", "I-V",    "I-IV",    "I-IV-V", "Tetra.", "Tetra.m", "Trit.",   "Pent.1", "Pent.2",
    "Pent.3",  "Pent.4", "Pent.5", "Miyako",  "Iwato",  "Hiraj",  "Insen",   "Whole",   "Blues",  "Enigma",
    "Persian", "Ionian", "Dorian", "Phryg",   "Lydian", "Mixol",  "Aeol",    "Locr",    "Harm m", "Melo m",
    "Phryg 6", "Lydi A", "Lydi D", "Mixo b6", "Locr 2", "Alt m",  "Harm M",  "Chromat",
};
constexpr const char* modulationSources[] = { "", "RINGMOD", "REVERB", "VUVERA", "TOVEX", "OSC", "FLANGE" };
// Has the same length as modulationSources, so that a position falls on the same step in both
// forms: Append quantizes by the length of the list it is given.
constexpr const char* modulationSourcesShort[] = { "OFF", "R", "R12", "F", "F12", "O", "O12" };
constexpr const char* modulationSourcesWithoutOff[] = { "NCF", "FREQ.S", "VUVERA", "TOVEX", "OSC", "FLANGE" };
constexpr const char* modulationSourcesWithoutOffShort[] = { "NCF", "FS", "FLX", "TVX", "OSC", "FLG" };
// These are 34 fixed pairs and not the product of two lists: a combination such as FLUX-/RING- has
// no place. The two halves therefore can't be computed from the step.
constexpr const char* dualRoutings[] = {
    "OFF/OFF",    "RING/OFF",  "RING-/OFF",  "OFF/RING",   "OFF/RING-", "RING/RING",  "RING/RING-",
    "RING-/RING", "FLUX/RING", "FLUX/RING-", "FLUX-/RING", "RING/FLUX", "RING/FLUX-", "RING-/FLUX",
    "FLUX/OFF",   "FLUX-/OFF", "OFF/FLUX",   "OFF/FLUX-",  "FLUX/FLUX", "FLUX/FLUX-", "FLUX-/FLUX",
    "OSC/RING",   "OSC/RING-", "OSC-/RING",  "OSC/FLUX",   "OSC/FLUX-", "OSC-/FLUX",  "OSC/OFF",
    "OSC-/OFF",   "OFF/OSC",   "OFF/OSC-",   "OSC/OSC",    "OSC/OSC-",  "OSC-/OSC",
};
// Covers each ordered pair of different entries from six, NA included, which makes 6 * 5 = 30. An
// even index and the one after it hold the same pair in opposite order, as 2 and 3 do with Phaser
// and Flanger. The line break puts the name on a line of its own above the pair.
constexpr const char* dualEffects[] = {
    "Phobetor\nPhaser / NA",
    "Arber\nNA / Phaser",
    "Naqa\nPhaser / Flanger",
    "Isli\nFlanger / Phaser",
    "Vytis\nPhaser / Freqshifter",
    "Drukyu\nFreqshifter / Phaser",
    "Yaga\nPhaser / Reverb",
    "Jebus\nReverb / Phaser",
    "Guarani\nFlanger / NA",
    "Kavian\nNA / Flanger",
    "Bendida\nFlanger / Freqshifter",
    "Awasis\nFreqshifter / Flanger",
    "Hiisi\nFlanger / Reverb",
    "Melqui\nReverb / Flanger",
    "Hamarik\nFreqshifter / NA",
    "Asye\nNA / Freqshifter",
    "Veles\nFreqshifter / Reverb",
    "Onasil\nReverb / Freqshifter",
    "Cuptor\nReverb / NA",
    "Inayel\nNA / Reverb",
    "Eyek\nDiode / NA",
    "Xolotl\nNA / Diode",
    "Magor\nDiode / Phaser",
    "Neri\nPhaser / Diode",
    "Lete\nDiode / Flanger",
    "Haik\nFlanger / Diode",
    "Sullun\nDiode/ Freqshifter",
    "Pirx\nFreqshifter / Diode",
    "Viria\nDiode / Reverb",
    "Teber\nReverb / Diode",
};
// The numbers aren't evenly spaced, 12 and 16 being followed by 24 and 32, so a Whole couldn't
// express them; "Grid X" and "Points" are the last two of the 14 steps.
constexpr const char* loopTriggers[] = {
    "Off", "2", "3", "4", "6", "8", "12", "16", "24", "32", "48", "64", "Grid X", "Points",
};
constexpr const char* diodeShapes[] = { "SYM-H", "ASYM-H", "SYM-S", "ASYM-S" };
constexpr const char* ladderVariants[] = { "OFF", "VAR 1", "VAR 2" };
constexpr const char* oscillatorEffects[] = { "OFF", "NZW", "NZP", "RM", "AM" };
constexpr const char* offOn[] = { "OFF", "ON" };
// Step n stands for 2 to the power of n samples: step 5 reads "32 sample".
constexpr const char* sampleCounts[] = {
    "1 sample", "2 sample", "4 sample", "8 sample", "16 sample", "32 sample", "64 sample",
};
constexpr const char* unused[] = { "Unused" };
// A single option gives the same text at every position, although the row of unit::times16 has 2
// host choices.
constexpr const char* sixteenTimes[] = { "x16" };
constexpr const char* notAvailable[] = { "N/A" };

// 8 or 32 seconds at the top, and fine enough for milliseconds at the bottom.
void eightSecondsAtMost(juce::String& out, float x) {
    // The fourth power spreads out the short times: 0.5 gives 0.0625 * 8 = 0.5 s, and 0.1 gives
    // 0.0008 s, or 0.8 ms.
    const double square = double{ x } * double{ x };
    UNIT_getString_Time_Second_or_MS(out, static_cast<float>(square * square * 8.0));
}
void thirtyTwoSecondsAtMost(juce::String& out, float x) {
    // The same curve with four times the range, so 0.5 gives 0.0625 * 32 = 2 s.
    UNIT_getString_Time_Second_or_MS(out, (x * x) * (x * x) * 32.0f);
}
void noteName(juce::String& out, float x) {
    UNIT_note_to_string(out, quantize_01(x, 128));
}
void offOrOn(juce::String& out, float x) {
    // The border belongs to the upper half: exactly 0.5 reads "On".
    Label().text(x < 0.5f ? "Off" : "On").appendTo(out);
}
void formantCount(juce::String& out, float x) {
    Label().text(x < 0.5f ? "2 Formants" : "3 Formants").appendTo(out);
}
// Converts a gain to a level: 1 gives 0 dB and 0.5 about -6.02 dB. Zero and below are caught,
// since the logarithm has no finite result there, and read -96 dB.
float levelDb(float gain) {
    return gain > 0.0f ? 20.0f * std::log10(gain) : -96.0f;
}

// clang-format off
constexpr Unit units[] = {
    { unit::seconds8, "Second (0 - 8 sec)", 0, Formatter{ eightSecondsAtMost } },
    { unit::bars, "Bar (1/128 to 4 Bars)", 25, Choices{ barDivisions } },
    { unit::midiShotBars, "Bar (1/128 to 4 Bars)", 25, Choices{ barDivisions } },
    { unit::note, "Note", 128, Formatter{ noteName } },
    { unit::slideSeconds8, "Slide (0 to 8 sec)", 0, Formatter{ eightSecondsAtMost } },
    { unit::rateSync, "Rate Sync", 10, Choices{ rateModes } },
    { unit::process, "Other Proc", ValueOperation::count, Choices{ processModes } },
    { unit::percent, "Generic Percent (0% to 100%)", 0, Number{ [](float x) { return x * 100.0f; }, 1, " %" } },
    { unit::bipolarPercent, "Generic Percent Bi (-100% to 100%)", 0, Number{ [](float x) { return x * 200.0f - 100.0f; }, 1, " %" } },
    { unit::halfBipolarPercent, "Generic Percent Bi (-50% to 50%)", 0, Number{ [](float x) { return x * 100.0f - 50.0f; }, 1, " %" } },
    { unit::pan, "Generic Pan", 0, Formatter{ UNIT_getString_Pan } },
    { unit::onOff, "Generic On/Off", 2, Formatter{ offOrOn } },
    { unit::mix, "Generic Dry/Wet", 0, Formatter{ UNIT_getString_Percent_DW } },
    { unit::semitones12, "Generic Pitch (-12 to 12)", 0, Number{ [](float x) { return (x - 0.5f) * 24.0f; }, 2 } },
    { unit::decibels, "Generic dB", 0, Formatter{ UNIT_getString_dB } },
    { unit::ringWave, "Ringmod Mode", 39, Choices{ ringWaves } },
    { unit::ringMs, "Ring Freq", 0, Number{ [](float x) { return x * 7999.0f + 1.0f; }, 1, "ms" } },
    { unit::shaperMode, "WaveShaper Mode", 17, Whole{ 17, 0, "WS ", "", "Off" }, Whole{ 17, 0, "", "", "Off" } },
    { unit::unused, "Multi Filter Type", 0, Choices{ unused } },
    { unit::filterHz, "Stable Filter Freq", 0, Formatter{ UNIT_getString_STABLE_FILTER_FREQ } },
    { unit::flangerMs, "Flanger Pos", 0, Number{ [](float x) { return x * 2.0f + 0.5f; }, 2, "ms" } },
    { unit::phaserHz, "Phaser Pos", 0, Number{ [](float x) { return x * 4950.0f + 50.0f; }, 1, "Hz" } },
    { unit::formantCount, "Form.N", 2, Formatter{ formantCount } },
    { unit::vowel, "Vowel", 10, Formatter{ UNIT_getString_QV_COLORME_VOWELS } },
    { unit::vowelSet, "N.Set", 3, Formatter{ UNIT_getString_QV_COLORME_VOWELS_N_SET } },
    { unit::ladderMode, "MOOG Mode", 11, Formatter{ UNIT_getString_KELO_UNIT_QV_MOOGLPF_MODE } },
    { unit::moduleNumber, "QV FL", 0, {} },
    { unit::modulePercent, "QV Percent", 0, {} },
    { unit::moduleMs, "QV Millis", 0, {} },
    { unit::moduleUs, "QV Micro", 0, {} },
    { unit::noText, "QV DB", 0, {} },
    { unit::moduleLogDb, "QV DGLOG2", 0, {} },
    { unit::moduleWhole, "QV INT0", 0, {} },
    { unit::moduleWholeFrom1, "QV INT1", 0, {} },
    { unit::moduleMidiNote, "QV MIDINOTE", 128, {} },
    { unit::moduleSemitones, "QV M_SEMI", 0, {} },
    { unit::moduleCents, "QV M CENTS", 0, {} },
    { unit::moduleNoteHz, "QV FREQNOTE", 0, {} },
    { unit::moduleFraction, "QV FRAC STD", 0, {} },
    { unit::moduleRatio, "QV RATIO STD", 0, {} },
    { unit::moduleInverseRatio, "QV RATIO INV", 0, {} },
    { unit::crossfade, "Crossfade", 0, Formatter{ UNIT_getString_CrossFade } },
    { unit::squareCrossfade, "Crossfade SQR", 0, Formatter{ UNIT_getString_CrossFadeSqr } },
    { unit::times100, "Mult 100", 0, Formatter{ UNIT_getString_Mult_100 } },
    { unit::times10, "Mult 10", 0, Formatter{ UNIT_getString_Mult_10 } },
    { unit::semitones24, "Generic Pitch (-24 to 24)", 0, Number{ [](float x) { return (x - 0.5f) * 48.0f; }, 2 } },
    { unit::semitones36, "Generic Pitch (-36 to 36)", 0, Number{ [](float x) { return (x - 0.5f) * 72.0f; }, 2 } },
    { unit::instantRecord, "Instant Record", 0, Number{ [](float x) { return x * 100.0f; }, 1, " %" } },
    { unit::circuitBend, "LP - CIRCUIT", 9, Choices{ bends } },
    { unit::semitones48, "Generic Pitch (-48 to 48)", 0, Number{ [](float x) { return (x - 0.5f) * 96.0f; }, 2 } },
    { unit::scale, "Scales & Modes", 38, Choices{ scales } },
    { unit::buttonNumber, "Generic Number for MultiButton", hostChoicesFollowButtons, {}, Whole{ 17, 0, "", "", "Off" } },
    { unit::offOn, "Generic ON - OFF", 2, Choices{ offOn } },
    { unit::modulationSource, "RINGMOD Modulation", 7, Choices{ modulationSources }, Choices{ modulationSourcesShort } },
    { unit::modulationMatrix, "Modulation Matrix", 34, Choices{ dualRoutings } },
    { unit::times16, "Div 16", 2, Choices{ sixteenTimes } },
    { unit::dualEffect, "Dual Effect Matrix", 30, Choices{ dualEffects } },
    { unit::loopTrigger, "Flux Trig", 0, Choices{ loopTriggers } },
    { unit::compressorGainDb, "QV COMPEX GAIN", 0, Number{ [](float x) { return (x - 0.5f) * 96.0f; }, 2, " dB" } },
    { unit::ladderHz, "QV MOOG FREQ", 0, Formatter{ UNIT_getString_MOOGFILTER_FREQ } },
    { unit::bleachGainDb, "VIZIZ EVERUR GAIN (-6/+6)", 0, Number{ [](float x) { return x * 12.0f - 6.0f; }, 1, " dB" } },
    { unit::song, "CUEDECK SONG (0/15)", 16, Whole{ 16, 1 } },
    { unit::marker, "CUEDECK MARKER (0/15)", 16, Whole{ 16, 1 } },
    { unit::bendResonance, "BEND RESO", 9, Whole{ 11, 0, "", "", "Off" } },
    { unit::linearMs2000, "Delay 2sec linear", 0, Number{ [](float x) { return x * 2000.0f; }, plain, " ms" } },
    { unit::bandGainDb24, "DB -24/24", 0, Number{ [](float x) { return x * 48.0f - 24.0f; }, 1, " dB" } },
    { unit::freezeGain, "QV_SF_GAIN", 0, Formatter{ UNIT_getString_KELO_UNIT_QV_SF_GAIN } },
    { unit::freezeGainDb18, "QV_SF_GAIN 0-18dB", 0, Number{ [](float x) { return x * 18.0f; }, 1, " dB" } },
    { unit::freezeSynth, "QV_SF_SYNTH MODE", 16, Formatter{ UNIT_getString_KELO_UNIT_QV_SF_SYNTH_MODE } },
    { unit::squareLawDb, "EXPON X DB INF TO 0", 0, Formatter{ UNIT_getString_dB_expX } },
    { unit::chaos100, "CHAOS ZUDE 0-100", 100, Whole{ 100, 1 } },
    { unit::permuteCount, "PERMUTE NUMBER", 4, Whole{ 4, 3 } },
    { unit::permute3, "PERMUTE 3", 6, Whole{ 6 } },
    { unit::permute4, "PERMUTE 4", 24, Whole{ 24 } },
    { unit::permute5, "PERMUTE 5", 120, Whole{ 120 } },
    { unit::permute6, "PERMUTE 6", 720, Whole{ 720 } },
    { unit::filterType, "QFIL TYPE", 15, Formatter{ UNIT_getString_KELO_UNIT_KELO_FILTER_TYPE },
      Formatter{ UNIT_getString_KELO_UNIT_KELO_FILTER_TYPE_s } },
    { unit::loopEffect, "VUVERA TYPE", 6, Formatter{ UNIT_getString_KELO_UNIT_KELO_VUVERA2_TYPE },
      Formatter{ UNIT_getString_KELO_UNIT_KELO_VUVERA2_TYPE_s } },
    { unit::semitone1, "Generic Pitch Fine (-1 to +1)", 0, Number{ [](float x) { return (x - 0.5f) * 2.0f; }, 2 } },
    { unit::seconds16, "KS Env Time 0-16 s", 0, Formatter{ UNIT_getString_KELO_UNIT_KS_ENV_TIME } },
    { unit::sustainDb, "KS Env Sustain", 0, Number{ levelDb, 2, " dB" } },
    { unit::permuteShift, "Permutator Shift", 10, Whole{ 10 } },
    { unit::permuteUnison, "Permutator Unison", 5, Whole{ 5 } },
    { unit::zudeEffect, "ZUDE FX Type", 53, Formatter{ UNIT_getString_KELO_UNIT_KELO_SEED_FX_TYPE } },
    { unit::oscillatorFamily, "ZUDE VC OSC2 Type", 6, Formatter{ UNIT_getString_KELO_UNIT_KELO_SEED_VC_OSC2_TYPE } },
    { unit::oscillatorShaper, "ZUDE VC WS Type", 18, Formatter{ UNIT_getString_KELO_UNIT_KELO_SEED_VC_O_WS_TYPE } },
    { unit::midiController, "MIDI FX CONTROLLER", 128, Whole{ 128, 0, "", "", "P.B." } },
    { unit::midiChannel, "MIDI FX CHANNEL", 16, Whole{ 16, 1 } },
    { unit::shiftMs, "MIDI FX SHIFT", 601, Whole{ 601, -300, "", " ms" } },
    { unit::samplesPerEvent, "MIDI FX RATE", 7, Choices{ sampleCounts } },
    { unit::colour, "MIDI FX COLOR", 8, Formatter{ UNIT_getString_KELO_UNIT_MIDI_FX_COLOR } },
    { unit::gridButton, "DUV BUTTON", 128, {}, Whole{ 128, 1 } },
    { unit::vowelCount, "Vow.Numb.", 3, Formatter{ UNIT_getString_QV_COLORME_VOWEL_NUM } },
    { unit::sixteenths, "16TH OFFSET", 17, Formatter{ UNIT_getString_16TH_OFFSET } },
    { unit::gainDb18, "GAIN -18/+18", 0, Number{ [](float x) { return x * 36.0f - 18.0f; }, 1, " dB" } },
    { unit::syncDivider, "RM OSC SYNC DIV", 8, Formatter{ UNIT_getString_RINGMOD_OSYNC_DIV } },
    { unit::visualMode, "VISUAL MODES", 4, Formatter{ UNIT_getString_VISUALIZER_MODE } },
    { unit::visualIndex, "VISUAL INDEX 1-9", 9, Whole{ 9, 1 } },
    { unit::freezeLadderMode, "VOCAL FREEZE MOOG MODE", 10, Formatter{ UNIT_getString_VOCAL_FREEZE_MODE } },
    { unit::fineDb3, "VOLUME FINE -3dB/+3dB", 0, Number{ [](float x) { return x * 3.0f; }, 3, " dB" } },
    { unit::chaos1024, "CHAOS ZUDE 0 - 1024", 1024, Whole{ 1024, 0, "#" } },
    { unit::panLaw, "Pan Law: 3,4.5,pow,lin", 4, Formatter{ UNIT_getString_PAN_LAW } },
    { unit::fineDb, "VOLUME FINE DB 0 to 36", 0, Whole{ 36, 0, "", "dB" } },
    { unit::barsTimes16, "RATE BAR x16", 25, Formatter{ UNIT_getString_RATE_BAR_X_16 } },
    { unit::loopDelayMode, "LOOPDELAY MODE", 4, Formatter{ UNIT_getString_LOOP_DELAY_MODE } },
    { unit::oscillatorType, "OSC TYPE SELECT", 1, Choices{ notAvailable } },
    { unit::sineNumber, "OSC TYPE SIN", 39, Whole{ 39, 1, "Sin " } },
    { unit::sawNumber, "OSC TYPE SAW", 39, Whole{ 39, 1, "Saw " } },
    { unit::squareNumber, "OSC TYPE SQU", 39, Whole{ 39, 1, "Squ " } },
    { unit::dbsNumber, "OSC TYPE DBS", 39, Whole{ 39, 1, "Dbs " } },
    { unit::ebsNumber, "OSC TYPE EBS", 39, Whole{ 39, 1, "Ebs " } },
    { unit::bitNumber, "OSC TYPE BIT", 39, Whole{ 39, 1, "Bit " } },
    { unit::vocNumber, "OSC TYPE VOC", 39, Whole{ 39, 1, "Voc " } },
    { unit::phaseShiftMs, "PH SHIFT", 0, Number{ [](float x) { return x * 1000.0f * 0.1f; }, 2, " ms" } },
    { unit::degrees, "OSC PHASE", 0, Number{ [](float x) { return x * 360.0f; }, 1, "°" } },
    { unit::bendRange, "PB RANGE 0-48", 49, Whole{ 49 } },
    { unit::lowHz, "LOW END 40-5000Hz", 0, Number{ [](float x) { return x * x * 390.0f + 10.0f; }, 1, " Hz" } },
    { unit::unisonVoices, "55 UNISON", 54, Whole{ 54, 2 } },
    { unit::gainDb24, "GAIN -24/+24", 0, Number{ [](float x) { return x * 48.0f - 24.0f; }, 1, " dB" } },
    { unit::clipDb, "HARD CLIP 0 /-36 dB", 0, Number{ [](float x) { return x * -36.0f; }, 1, " dB" } },
    { unit::semitones2, "Generic Pitch Fine (-2 to +2)", 0, Number{ [](float x) { return (x - 0.5f) * 4.0f; }, 2, " semi" } },
    { unit::modulationSourceNoOff, "RINGMOD Modulation NO OFF", 6, Choices{ modulationSourcesWithoutOff },
      Choices{ modulationSourcesWithoutOffShort } },
    { unit::diodeShape, "DIODE SHAPE TYPE", 4, Choices{ diodeShapes } },
    { unit::seconds32, "ENV ADSR TIME", 0, Formatter{ thirtyTwoSecondsAtMost } },
    { unit::ladderVariant, "MOOG Variant", 3, Choices{ ladderVariants } },
    { unit::oscillatorEffect, "MIRTA OSC FX Type", 5, Choices{ oscillatorEffects } },
    { unit::gainDb17, "KARVEL GAIN 17.5", 0, Number{ [](float x) { return x * 17.5f; }, 1, " dB" } },
};
// clang-format on
static_assert(std::size(units) == ownUnitCount);
// A unit id serves as an index into `units`, without a search. `place` counts the rows and every
// id has to equal it, so a row that is inserted or moved out of order stops the build instead of
// showing another unit's text.
static_assert([] {
    for (int place = 0; const Unit& row : units)
        if (row.id != place++) return false;
    return true;
}());

// The visitor for Text. std::visit needs a call operator for each alternative, so a new kind of
// text doesn't build until it has one here. It holds a reference to the caller's string and is
// meant for a single call.
struct Append {
    juce::String& out;
    float x;

    void operator()(std::monostate) const {}
    void operator()(const Number& number) const {
        Label label;
        // Nothing clamps the position here, so 1.5 in unit::percent gives 150 %.
        const float value = number.value(x);
        (number.decimals == plain ? label.plain(value) : label.fixed(value, number.decimals)).text(number.suffix);
        label.appendTo(out);
    }
    void operator()(const Whole& whole) const {
        const int step = quantize_01(x, whole.steps);
        if (step == 0 && whole.insteadOfFirst != nullptr) return Label().text(whole.insteadOfFirst).appendTo(out);
        Label().text(whole.prefix).whole(whole.first + step).text(whole.suffix).appendTo(out);
    }
    void operator()(const Choices& choices) const {
        // The step is used as an index without a further check, so it has to stay below the number
        // of options, and a list must not be empty.
        const int step = quantize_01(x, static_cast<int>(choices.options.size()));
        Label().text(choices.options[static_cast<std::size_t>(step)]).appendTo(out);
    }
    void operator()(const Formatter& formatter) const { formatter.append(out, x); }
};

// Has to be asked before units[unit]: ids arrive as plain ints and can be negative or beyond the
// table.
bool isOwn(int unit) noexcept {
    return unit >= 0 && unit < ownUnitCount;
}

void appendModuleText(juce::String& out, int unit, float x) {
    // A module's id packs two numbers: the hundreds give the type, counted from 60, and the rest
    // is the parameter. An offset of 205 gives type 62 and parameter 5, so a type has room for 100
    // parameters.
    const int type = (unit - unit::firstOfModules) / 100 + 60, parameter = (unit - unit::firstOfModules) % 100;
    char text[512];
    if (UNIT_get_QV_String_from_Norm(type, parameter, x, nullptr, text) >= 0)
        out.appendCharPointer(juce::CharPointer_UTF8(text));
}

}  // namespace

void UNIT_get_LABEL(bool shortForm, juce::String& out, int unit, float x) {
    // Module ids are sorted out first, because they have no row. An id below zero, or one between
    // the table's end and firstOfModules, adds no text.
    if (unit >= unit::firstOfModules) return appendModuleText(out, unit, x);
    if (!isOwn(unit)) return;
    const Unit& row = units[unit];
    // A row without a short form gives its long one, so asking for the short form is allowed with
    // any unit.
    std::visit(Append{ out, x }, shortForm && row.shortForm ? *row.shortForm : row.longForm);
}

void UNIT_getString_UNIT(juce::String& out, int unit) {
    // Names exist for the table's units alone; any other id gets "-".
    Label().text(isOwn(unit) ? units[unit].name : "-").appendTo(out);
}

int UNIT_of_sync(int sync, int unsynced) noexcept {
    using namespace unit;
    constexpr int rateUnits[] = { seconds8, bars,    midiShotBars, note,   percent,  // of types 1 to 9
                                  percent,  percent, percent,      percent };
    // Zero or less leaves the caller's own unit in force. Types 1 to 9 use indices 0 to 8, so type
    // 2 gives bars; above 9 the answer is seconds8, the same as for type 1.
    if (sync <= 0) return unsynced;
    return static_cast<std::size_t>(sync) <= std::size(rateUnits) ? rateUnits[sync - 1] : seconds8;
}

int UNIT_get_host_choices(int unit) noexcept {
    // Passes on the table's figure as it stands, so buttonNumber gives the constant
    // hostChoicesFollowButtons.
    return isOwn(unit) ? units[unit].hostChoices : 0;
}

// One converter per unit, taking percent where UNIT_get_LABEL takes 0 to 1. The table is filled
// while the program starts, so the initialiser of a static object in another file can't count on
// it. The second argument isn't used.
const std::array<std::function<juce::String(float, int)>, ownUnitCount> valueToKELO_UNIT = [] {
    std::remove_const_t<decltype(valueToKELO_UNIT)> table;
    // `unit` is captured by value, because the loop variable is gone when the converter is called.
    // 25 percent becomes position 0.25, and clamp01 holds values outside 0 to 100 at the ends.
    for (int unit = 0; unit < ownUnitCount; ++unit)
        table[static_cast<std::size_t>(unit)] = [unit](float percent, int) {
            juce::String text;
            UNIT_get_LABEL(false, text, unit, clamp01(percent * 0.01f));
            return text;
        };
    return table;
}();

void UNIT_note_to_string(juce::String& out, int note) {
    // Floor instead of integer division serves negative notes: -1 falls in octave -1 with index -1
    // + 12 = 11, where a truncating division would give octave 0 and index -1. Note 60 has octave
    // 5 and index 0, before lowestOctave shifts the number.
    const int octave = static_cast<int>(std::floor(note / 12.0));
    Label().text(noteNames[static_cast<std::size_t>(note - octave * 12)]).whole(octave + lowestOctave).appendTo(out);
}

}  // namespace tovex

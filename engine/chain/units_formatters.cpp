/*
 * Writes values as the short texts a user reads: a number scaled for display with its unit, or one
 * entry picked from a list. The numeric functions convert their argument first, and some then
 * choose a form by its range; the list functions leave the choice to appendOption. Each call
 * builds one Label on the stack and appends it to the caller's string. Nothing is kept between
 * calls, so their order is free.
 */
#include "engine/chain/units_formatters.h"

#include "engine/dsp/toolbox/numeric.h"
#include "engine/modules/color_me.h"

#include <cmath>

namespace tovex {
namespace {

// The length of the list sets how many steps the position has, so adding or removing an entry
// moves the others to new positions. The index isn't checked here: the list must not be empty, and
// quantize_01 must stay below its size.
void appendOption(juce::String& out, float x, std::initializer_list<const char*> options) {
    Label().text(options.begin()[quantize_01(x, static_cast<int>(options.size()))]).appendTo(out);
}

/// Options as modules list them, one a line.
void appendOption(juce::String& out, float x, std::string_view lines) {
    // Two line breaks make three options, so a break after the last option would add an empty one.
    const int count = 1 + static_cast<int>(std::count(lines.begin(), lines.end(), '\n'));
    for (int i = quantize_01(x, count); i > 0; --i) lines.remove_prefix(lines.find('\n') + 1);
    // The last option has no break after it: find returns npos and substr takes the rest.
    Label().text(lines.substr(0, lines.find('\n'))).appendTo(out);
}

/// The shares of two sources in percent, "=" in the middle. Each share stops at 100.
void appendShares(juce::String& out, float x, float first, float second) {
    if (x == 0.5f) return Label().text("=").appendTo(out);
    // With 100 as its first argument, std::min returns 100 for NaN too.
    Label().fixed(std::min(100.0f, first), 1).text("-").fixed(std::min(100.0f, second), 1).appendTo(out);
}

// Only a position of exactly 0 reads "Off"; just above it the text is "x1.0". With a largest
// factor of 10, position 0.5 gives 1 + 9 * 0.5, or "x5.5". The largest factor must be at least 1,
// because std::clamp needs ordered bounds.
void appendMultiplier(juce::String& out, float x, float largest) {
    if (x == 0.0f) return Label().text("Off").appendTo(out);
    Label().text("x").fixed(std::clamp(1.0f + (largest - 1.0f) * x, 1.0f, largest), 1).appendTo(out);
}

}  // namespace

void UNIT_getString_Time_Second_or_MS(juce::String& out, float seconds) {
    // The negated test brings NaN here along with times from 1 s up.
    if (!(seconds < 1.0f)) return Label().fixed(seconds, 2).text(" s").appendTo(out);
    // 0.00123456 s rounds to 1235 microseconds and reads "1.235 ms". Zero is kept out of this
    // branch and reads "0 ms".
    if (seconds > 0.0f && seconds < 0.005f)  // whole microseconds
        return Label().fixed(std::round(seconds * 1000000.0f) * 0.001f, 3).text(" ms").appendTo(out);
    Label().plain(std::round(seconds * 1000.0f)).text(" ms").appendTo(out);
}
void UNIT_getString_KELO_UNIT_KS_ENV_TIME(juce::String& out, float x) {
    const float seconds = 16.0f * x;
    if (seconds < 1.0f) return Label().fixed(seconds * 1000.0f, 1).text(" ms").appendTo(out);
    Label().fixed(seconds, 1).text(" s").appendTo(out);
}
void UNIT_getString_Pan(juce::String& out, float x) {
    // The band is just wide enough that "L0.0" and "R0.0" don't appear: at its edge 0.0003 * 200
    // is 0.06, which rounds to 0.1.
    if (std::abs(x - 0.5f) < 0.0003f) return Label().text("Center").appendTo(out);
    if (x < 0.5f) return Label().text("L").fixed((0.5f - x) * 200.0f, 1).appendTo(out);
    Label().text("R").fixed((x - 0.5f) * 200.0f, 1).appendTo(out);
}
// Both shares are full in the middle and only one falls to either side, because appendShares cuts
// the other at 100: position 0.25 gives 150 and 50 and reads "100.0-50.0".
void UNIT_getString_Percent_DW(juce::String& out, float x) {
    appendShares(out, x, (1.0f - x) * 200.0f, x * 200.0f);
}
// Here the shares add up to 100, so 0.25 reads "75.0-25.0".
void UNIT_getString_CrossFade(juce::String& out, float x) {
    appendShares(out, x, (1.0f - x) * 100.0f, x * 100.0f);
}
// The root makes the second share rise quickly at first: 0.81 has the root 0.9 and reads
// "10.0-90.0".
void UNIT_getString_CrossFadeSqr(juce::String& out, float x) {
    const float root = std::sqrt(x);
    appendShares(out, x, (1.0f - root) * 100.0f, root * 100.0f);
}
void UNIT_getString_Mult_100(juce::String& out, float x) {
    appendMultiplier(out, x, 100.0f);
}
void UNIT_getString_Mult_10(juce::String& out, float x) {
    appendMultiplier(out, x, 10.0f);
}
void UNIT_getString_dB(juce::String& out, float gain) {
    const float levelDb = 20.0f * std::log10(gain);
    // A gain of 0 has a logarithm of minus infinity and ends here too, as do gains below about
    // 0.000016.
    if (levelDb < -96.0f) return Label().text("-inf.").appendTo(out);
    Label().fixed(levelDb, 1).text(" dB").appendTo(out);
}
// Squaring the position doubles its decibels: 0.5 becomes a gain of 0.25, which reads "-12.0 dB"
// and not -6.0.
void UNIT_getString_dB_expX(juce::String& out, float x) {
    UNIT_getString_dB(out, x * x);
}
void UNIT_getString_KELO_UNIT_QV_SF_GAIN(juce::String& out, float x) {
    // Two slopes meet at 0 dB in the middle: position 0 is -40 dB, 0.25 is -20 dB, 0.75 is +7.5 dB
    // and 1 is +15 dB.
    const float levelDb = x < 0.5f ? -40.0f * (1.0f - 2.0f * x) : 30.0f * (x - 0.5f);
    Label().fixed(levelDb, 1).text(" dB").appendTo(out);
}
void UNIT_getString_STABLE_FILTER_FREQ(juce::String& out, float x) {
    // Ten octaves up from 20 Hz: 0.5 is five octaves, or 640 Hz, and 1 is 20480 Hz. Clamping comes
    // first because the exponent would grow quickly outside 0..1.
    const double frequencyHz = 20.0 * std::exp2(10.0 * double{ clamp01(x) });
    Label().fixed(static_cast<float>(frequencyHz), 1).text("Hz").appendTo(out);
}
void UNIT_getString_MOOGFILTER_FREQ(juce::String& out, float x) {
    // The fourth power gives the low end most of the travel: 0.5 adds only 9980 / 16 to 20 Hz,
    // which makes 643.75 Hz.
    const double square = double{ x } * double{ x };
    Label().fixed(static_cast<float>(20.0 + 9980.0 * (square * square)), 1).text("Hz").appendTo(out);
}

// The names come from the module's own list, so a line added there also changes the number of
// steps here.
void UNIT_getString_QV_COLORME_VOWELS(juce::String& out, float x) {
    appendOption(out, x, kqv::pi::colorme::vowelNames);
}
void UNIT_getString_QV_COLORME_VOWELS_N_SET(juce::String& out, float x) {
    appendOption(out, x, kqv::pi::colorme::vowelSetNames);
}
void UNIT_getString_QV_COLORME_VOWEL_NUM(juce::String& out, float x) {
    appendOption(out, x, { "2 Vow", "3 Vow", "4 Vow" });
}
void UNIT_getString_KELO_UNIT_QV_MOOGLPF_MODE(juce::String& out, float x) {
    appendOption(out, x, { "LP4", "LP2", "BP4", "BP2", "HP4", "HP2", "N4", "N2", "N2X", "PEAK", "VOL" });
}
// The same order as the MOOGLPF modes but without "VOL", so one position can name different modes
// in the two lists.
void UNIT_getString_VOCAL_FREEZE_MODE(juce::String& out, float x) {
    appendOption(out, x, { "LP4", "LP2", "BP4", "BP2", "HP4", "HP2", "N4", "N2", "N2X", "PEAK" });
}
void UNIT_getString_KELO_UNIT_KELO_FILTER_TYPE(juce::String& out, float x) {
    appendOption(
        out, x,
        { "LPF", "BPF", "HPF", "LP4", "LP2", "BP4", "BP2", "HP4", "HP2", "N4", "N2", "N2X", "PEAK", "VW1", "VW2" });
}
// Must keep the length and order of the long list above, or one position would name two different
// types.
void UNIT_getString_KELO_UNIT_KELO_FILTER_TYPE_s(juce::String& out, float x) {
    appendOption(out, x, { "L", "B", "H", "L4", "L2", "B4", "B2", "H4", "H2", "N4", "N2", "NX", "PK", "V1", "V2" });
}
void UNIT_getString_KELO_UNIT_KELO_VUVERA2_TYPE(juce::String& out, float x) {
    appendOption(out, x, { "FLUX", "RING", "OSC", "F.S.", "COMB", "PWM" });
}
void UNIT_getString_KELO_UNIT_KELO_VUVERA2_TYPE_s(juce::String& out, float x) {
    appendOption(out, x, { "F", "R", "O", "FS", "CB", "PW" });
}
// "OFF" takes index 0, so each number equals its index.
void UNIT_getString_KELO_UNIT_QV_SF_SYNTH_MODE(juce::String& out, float x) {
    appendOption(out, x, { "OFF", "1", "2", "3", "4", "5", "6", "7", "8", "9", "10", "11", "12", "13", "14", "15" });
}
void UNIT_getString_KELO_UNIT_KELO_SEED_FX_TYPE(juce::String& out, float x) {
    appendOption(
        out, x,
        {
            "DIODE",    "APF",        "PWM",        "SIMPLE",     "TONE",      "EXTREME",    "SPEAKER",   "MATH",
            "BIT RED",  "SAMPLERATE", "SQUEEZER",   "LPF",        "BPF",       "HPF",        "MG LP4",    "MG LP2",
            "MG BP4",   "MG BP2",     "MG HP4",     "MG HP2",     "MG N4",     "MG N2",      "MG N2X",    "MG PEAK",
            "VOWEL",    "WAH Q",      "WAH MODEL",  "TREMOLO",    "FAST EQ",   "FLANGER",    "FLANGER 2", "PHASER",
            "PHASER 2", "RING MOD",   "FREQ SHIFT", "PITCHSHIFT", "RESONATOR", "OSCILLATOR", "VUVERA",    "REVERB",
            "ZIRODOVI", "FILTERVERB", "PLATITUDE",  "DELAY SYNC", "DELAY EQ",  "LEVEL",      "PAN",       "COMP",
            "TREM",     "TREM H",     "SPACIAL",    "FREEZE 1",   "FREEZE 2",
        });
}
void UNIT_getString_KELO_UNIT_KELO_SEED_VC_OSC2_TYPE(juce::String& out, float x) {
    appendOption(out, x, { "SIN 1", "SAW 1", "SQU 1", "TRI 1", "PLS 1", "OTH 1" });
}
void UNIT_getString_KELO_UNIT_KELO_SEED_VC_O_WS_TYPE(juce::String& out, float x) {
    appendOption(out, x,
                 { "PWM", "PWM 5", "PWM I", "PWM I5", "MIR Q", "MIR Q5", "MIR", "MIR 5", "REP", "REP 5", "BIT", "LOFI",
                   "SQR", "SQR UP", "SQR DW", "CLIP", "CLIP UP", "CLIP DW" });
}
void UNIT_getString_KELO_UNIT_MIDI_FX_COLOR(juce::String& out, float x) {
    appendOption(out, x, { "LIGHT", "BLUE", "GREEN", "RED", "ORAN", "VIOLET", "CYAN", "DARK" });
}
// The shift is the index minus 8: "NO SHIFT" sits at index 8 of 17, and index 3 is "-5 16th".
void UNIT_getString_16TH_OFFSET(juce::String& out, float x) {
    appendOption(out, x,
                 { "-8 16th", "-7 16th", "-6 16th", "-5 16th", "-4 16th", "-3 16th", "-2 16th", "-1 16th", "NO SHIFT",
                   "+1 16th", "+2 16th", "+3 16th", "+4 16th", "+5 16th", "+6 16th", "+7 16th", "+8 16th" });
}
void UNIT_getString_RINGMOD_OSYNC_DIV(juce::String& out, float x) {
    appendOption(out, x, { "N 1", "N 2", "N 3", "N 4", "N 5", "N 6", "N 7", "N 8" });
}
void UNIT_getString_VISUALIZER_MODE(juce::String& out, float x) {
    appendOption(out, x, { "M", "ME", "S", "SE" });
}
void UNIT_getString_PAN_LAW(juce::String& out, float x) {
    appendOption(out, x, { "3dB", "4.5dB", "POWER", "LINEAR" });
}
void UNIT_getString_RATE_BAR_X_16(juce::String& out, float x) {
    appendOption(
        out, x,
        {
            "64 Bars",  "48 Bars",  "40 Bars", "32 Bars",  "37 Bars",  "24 Bars",  "20 Bars",  "16 Bars", "12 Bars",
            "10 Bars",  "8 Bars",   "5 Bars",  "4 Bars",   "3.5 Bars", "3 Bars",   "2.5 Bars", "2 Bars",  "1.84 Bar",
            "1.75 Bar", "1.66 Bar", "1.5 Bar", "1.37 Bar", "1.25 Bar", "1.12 Bar", "1 Bar",
        });
}
void UNIT_getString_LOOP_DELAY_MODE(juce::String& out, float x) {
    appendOption(out, x, { "OFF", "PRE", "POST", "LOOP" });
}

}  // namespace tovex

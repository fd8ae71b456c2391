/*
 * Runs the input through up to eight tuned feedback combs and adds up what they ring. update()
 * sends changes to the voices by group: tune() sets a voice's pitch, decay and input level, while
 * the loop's filters are set alike for all voices. process() skips a voice whose gain rests at 0.
 * So that such a voice can come back in mid-sound, the recent input is kept in one history that
 * all voices share, and a returning comb is started from it. For this, both process() and
 * do_listen() must pass on what they receive.
 */
#include "engine/modules/hyper_comb.h"

#include <algorithm>
#include <cmath>

namespace kqv::pi::hcomb {
namespace {

using namespace param;
using dsp::Float4;

// The indices follow the order of the rows: six common ones, then five for each voice. The note of
// voice 2 is at 6 + 5 * 2 + 1 = 17.
enum Parameter { tuneSemitones, durationSeconds, volume, filterHz, filterResonance, filterDamping, firstVoice };
enum VoiceParameter { polarity, note, fineTune, durationFactor, voiceGain, perVoice };
enum Polarity { off, positive, negative };
// Voice i has the group firstVoiceGroup + i, so a change to one voice leaves the tuning of the
// others alone.
enum Group { pitchGroup, filterGroup, volumeGroup, firstVoiceGroup };

constexpr ParamRow polarityOf(int voice, double initial) {
    return { "Voice %d polarity\nV%d polarity\nV%d pol\nV%dP",
             "",
             choice("Off\nPos\nNeg"),
             initial,
             chosenText(),
             firstVoiceGroup + voice,
             0.0,
             voice };
}
constexpr ParamRow noteOf(int voice, double initial) {
    return { "Voice %d note\nV%d note\nV%dN",
             "",
             integer(12, 92),
             initial,
             { HelperDispNum::Preset::noteName, "%s" },
             firstVoiceGroup + voice,
             0.0,
             voice };
}
constexpr ParamRow fineTuneOf(int voice) {
    return { "Voice %d finetune\nV%d finetune\nV%d ftune\nV%dFT",
             "cents",
             linear(-1.0, 1.0),
             0.0,
             times(100.0, "%.0f"),
             firstVoiceGroup + voice,
             0.0,
             voice };
}
constexpr ParamRow durationOf(int voice) {
    return { "Voice %d duration multiplier\nVoice %d dur mult\nVoice %d dur\nV%d dur\nV%dD",
             "",
             logSegments(4, 0.1, 10.0),
             1.0,
             plain("%6.3f"),
             firstVoiceGroup + voice,
             0.0,
             voice };
}
constexpr ParamRow gainOf(int voice) {
    return { "Voice %d gain\nV%d gain\nV%dG",
             "dB",
             logSegments(4, 0.1, 10.0),
             1.0,
             decibels("%+5.1f"),
             firstVoiceGroup + voice,
             0.0,
             voice };
}

constexpr ParamRow parameters[] = {
    // labels, unit, scale, initial, display, group, glide, number, category
    { "Tune", "semitones", linear(-12.0, 12.0), 0.0, plain("%+6.2f"), pitchGroup },
    { "Duration\nDur", "s", logSegments(8, 0.01, 100.0), 1.0, plain("%7.2f"), pitchGroup, 0.0, 0, 1 },
    { "Volume\nVol", "dB", logSegments(4, 0.01, 1.0), 1.0, decibels("%+5.1f"), volumeGroup },
    { "Filter frequency\nFilter freq\nFlt freq\nFFreq\nFreq\nFF", "Hz", logSegments(10, 20.0, 20480.0), 4000.0,
      plain("%5.0f"), filterGroup, 0.0, 0, 3 },
    { "Filter resonance\nFilter reso\nflt reso\nFReso\nReso\nFR", "%", linear(0.0, 1.0), 0.0, percent("%5.1f"),
      filterGroup },
    { "Filter damping\nDamping\nFDamp\nDamp\nFD", "%", linear(0.0, 1.0), 0.5, percent("%5.1f"), filterGroup },
    polarityOf(0, positive),
    noteOf(0, 48.0),
    fineTuneOf(0),
    durationOf(0),
    gainOf(0),  //
    polarityOf(1, off),
    noteOf(1, 52.0),
    fineTuneOf(1),
    durationOf(1),
    gainOf(1),  //
    polarityOf(2, off),
    noteOf(2, 55.0),
    fineTuneOf(2),
    durationOf(2),
    gainOf(2),  //
    polarityOf(3, off),
    noteOf(3, 59.0),
    fineTuneOf(3),
    durationOf(3),
    gainOf(3),  //
    polarityOf(4, off),
    noteOf(4, 60.0),
    fineTuneOf(4),
    durationOf(4),
    gainOf(4),  //
    polarityOf(5, off),
    noteOf(5, 62.0),
    fineTuneOf(5),
    durationOf(5),
    gainOf(5),  //
    polarityOf(6, off),
    noteOf(6, 67.0),
    fineTuneOf(6),
    durationOf(6),
    gainOf(6),  //
    polarityOf(7, off),
    noteOf(7, 72.0),
    fineTuneOf(7),
    durationOf(7),
    gainOf(7),
};

constexpr ModuleIdentity identity{ "hypercomb", "Hypercomb\nHComb", "eq:filter", parameters };

}  // namespace

HyperCombDesc::HyperCombDesc() : ModuleDesc(identity) {}
HyperComb::HyperComb(piapi::HostInterface& newHost) : EffectModule(newHost, identity) {}

void HyperComb::prepare(double newSampleRate, int) {
    sampleRate = newSampleRate;
    // A tenth of a second holds two periods of 20 Hz, the lowest frequency that tune() lets
    // through.
    past.prepare(static_cast<int>(0.1 * sampleRate));
    for (Voice& voice : voices) {
        voice.comb.set_sample_freq(sampleRate);
        voice.comb.set_min_freq(20.0);
        voice.comb.set_limit(0.125f, 0.03);
    }
}

void HyperComb::tune(int index) noexcept {
    const int first = firstVoice + perVoice * index;
    const long chosen = std::lround(value(first + polarity));
    // Changes of pitch that are missed here are made up for: turning the voice on changes its own
    // group, and update() then calls this again.
    if (chosen == off) return;  // it fades out unchanged
    const bool isNegative = chosen == negative;
    const double pitch = value(first + note) + value(first + fineTune) + value(tuneSemitones);
    // Note 69 is 440 Hz. A comb with negative feedback rings at odd multiples of half its
    // frequency, so it is set an octave higher: 880 Hz rings at 440 and 1320. The limits count for
    // the comb itself, so note 12, at about 16 Hz, becomes 20 Hz.
    const double hz = std::clamp(440.0 * std::exp2((pitch - 69.0) / 12.0) * (isNegative ? 2.0 : 1.0), 20.0, 2000.0);
    const double seconds = value(durationSeconds) * value(first + durationFactor);
    // Two to the power of -10 is about -60 dB, spread over the periods that fit into the time. One
    // second at 100 Hz keeps 2^-0.1, or 0.933, of each period. The lower bound matters when the
    // time is shorter than one period.
    const double kept = std::exp2(std::max(-10.0, -10.0 / (seconds * hz)));  // of a period: 60 dB in that time

    Voice& voice = voices[static_cast<std::size_t>(index)];
    voice.comb.set_freq(hz);
    voice.comb.set_feedback(static_cast<float>(isNegative ? -kept : kept));
    // The squares of the echoes add up to 1 / (1 - kept * kept), and the root evens this out. The
    // next line keeps the gain from falling under 0.09375 for very long times: kept = 0.933 gives
    // 0.36 here and 0.42 in the end.
    const double share = std::sqrt(1.0 - kept * kept);  // a long ringing adds up to more
    voice.inputGain.to(static_cast<float>(share + (1.0 - share) * 0.09375));
}

void HyperComb::update(Groups changed) noexcept {
    if (changed[filterGroup]) {
        const double damping = std::exp2(-2.0 * value(filterResonance) * value(filterResonance));
        // The fourth power leaves most of the effect to the upper end of the control: 0.5 still
        // gives 0.9375, and 1 gives 0.
        const double dampedLevel = 1.0 - std::pow(value(filterDamping), 4.0);
        // The peak is as far above 1 as the rest is below. Above 1 it oscillates, and the limiter holds it.
        const double level = std::min(1.0, std::sqrt(damping * std::sqrt(2.0 / (1.0 + dampedLevel * dampedLevel))));
        // Both filters of the loop turn at the same frequency. With resonance at 1 and damping at
        // 0, the level is 0.5 and the peak 0.5 / 0.25 = 2.
        const double k = dsp::prewarp(value(filterHz), sampleRate);
        for (Voice& voice : voices) {
            voice.comb.set_resonance({ level, level, level, 1.0, damping, 1.0 }, k);
            voice.comb.set_damping({ 1.0, dampedLevel, 0.0, 1.0, 1.0, 0.0 }, k);
        }
    }
    for (int i = 0; i < static_cast<int>(voices.size()); ++i) {
        const bool isOwn = changed[static_cast<std::size_t>(firstVoiceGroup + i)];
        const int first = firstVoice + perVoice * i;
        if (isOwn || changed[pitchGroup]) tune(i);
        // The common volume is part of each voice's gain, so a change to it reaches all eight. A
        // voice that is off gets the goal 0 and fades out.
        if (isOwn || changed[volumeGroup])
            voices[static_cast<std::size_t>(i)].gain.to(
                std::lround(value(first + polarity)) == off
                    ? 0.0f
                    : static_cast<float>(value(first + voiceGain) * value(volume)));
    }
}

void HyperComb::clear() noexcept {
    // The combs keep their old content. It isn't heard, because a resting voice is started anew
    // from the history.
    for (Voice& voice : voices) voice.isResting = true;
    past.clear_buffers();
    entry.restart();
}

void HyperComb::do_listen(const float* const* in, int n) noexcept {
    events.request_steady();
    for (Voice& voice : voices) voice.isResting = true;
    past.take(in, n);
    entry.skip();
}

void HyperComb::process(const Block& block) noexcept {
    float entering[2][maxBlock];
    for (int i = 0; i < block.n; ++i) {
        const float level = entry.next();
        for (int side : { 0, 1 }) entering[side][i] = block.in[side][i] * level;
    }
    // From here on the voices and the history read this copy, so filling the output with zeros
    // can't harm the input.
    const float* const in[] = { entering[0], entering[1] };

    for (int side : { 0, 1 }) std::fill_n(block.out[side], block.n, 0.0f);
    for (Voice& voice : voices) {
        const dsp::Ramp gain = voice.gain.over(block.n, block.isSteady);
        // Both must be 0: a voice that begins to fade in has the value 0 but already a step.
        if (gain.value == 0.0f && gain.step == 0.0f) {
            voice.isResting = true;
            continue;
        }
        // A resting voice has no sound of its own to keep smooth, so its input gain jumps to the
        // goal.
        dsp::Ramp input = voice.inputGain.over(block.n, block.isSteady || voice.isResting);
        if (voice.isResting) voice.comb.begin_within(past, input.value);  // its content is old
        voice.isResting = false;

        float left[maxBlock], right[maxBlock];
        float* const sound[] = { left, right };
        dsp::runBothSides(sound, in, block.n, [&](Float4 x) { return x * Float4(input.next()); });
        voice.comb.process_block(sound, sound, block.n);
        // Counting from 1 lets the last sample reach the end of the ramp, where the next block
        // goes on.
        for (int side : { 0, 1 })
            for (int i = 0; i < block.n; ++i)
                block.out[side][i] += sound[side][i] * (gain.value + gain.step * static_cast<float>(i + 1));
    }
    // Comes after the voices: a comb that starts in this block gets the block itself as input, and
    // would otherwise find it in the history as well.
    past.take(in, block.n);
}

}  // namespace kqv::pi::hcomb

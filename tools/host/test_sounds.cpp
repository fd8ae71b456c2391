/*
 * Computes short stereo signals sample by sample from sines, saws, pulses and noise. makeTestSound
 * chooses a generator class; renderSource builds a fresh one, asks its next() for a stereo frame
 * at rising times from zero, and scales the finished buffer to a fixed peak. The generators carry
 * phases, filter memories and random state from one call to the next, so next() must be called
 * once per sample, in order, at the rate the constructor received. Fresh state and fixed seeds
 * make repeated calls return equal samples.
 */
#include "tools/host/test_sounds.h"

#include <cmath>
#include <numbers>
#include <random>

namespace tovex {
namespace {

constexpr double tau = 2.0 * std::numbers::pi;

/// Second-order band-pass with unity gain at its centre; the sound's only filter.
class Resonator {
public:
    Resonator(double centreHz, double bandwidthHz, double sampleRate) {
        // The bandwidth sets how far the poles lie inside the unit circle: 2600 Hz at 48 kHz gives
        // exp(-0.170) = 0.843. A positive bandwidth keeps the radius below 1; at 1 or more the
        // ringing would not die away.
        const double radius = std::exp(-std::numbers::pi * bandwidthHz / sampleRate);
        feedback1 = 2.0 * radius * std::cos(tau * centreHz / sampleRate);
        feedback2 = -radius * radius;
        gain = (1.0 - radius * radius) * 0.5;
    }
    double process(double input) {
        const double output = gain * (input - input2) + feedback1 * output1 + feedback2 * output2;
        input2 = std::exchange(input1, input);
        output2 = std::exchange(output1, output);
        return output;
    }

private:
    double feedback1, feedback2, gain, input1 = 0.0, input2 = 0.0, output1 = 0.0, output2 = 0.0;
};

struct Stereo {
    double left, right;
};

class Drums {
public:
    // A step is a quarter of a beat, 60 / bpm / 4 seconds: 0.125 s at 120 BPM, so sixteen steps
    // last 2 s.
    Drums(double rate, double bpm) : sampleRate(rate), stepSeconds(15.0 / bpm) {}

    Stereo next(double seconds) {
        const double place = seconds / stepSeconds;
        const int step = static_cast<int>(place) % 16;
        const double sinceStep = (place - std::floor(place)) * stepSeconds;
        // True at the first sample of a step, including step 0, because lastStep begins at -1.
        // Subtracting sinceStep dates a hit to the exact start of the step, which may fall between
        // two samples.
        if (step != lastStep) {
            lastStep = step;
            if ("x.....x.x....x.."[step] == 'x') kickStart = seconds - sinceStep;
            if ("....x.......x..x"[step] == 'x') snareStart = seconds - sinceStep;
            hatStart = seconds - sinceStep;
            // Steps 2, 6, 10 and 14 get the louder hat; a level above 0.1 also selects the longer
            // decay of 70 ms below.
            hatLevel = step % 4 == 2 ? 0.20 : 0.09;
        }
        const double noise = uniform(random);
        const double kickAge = seconds - kickStart, snareAge = seconds - snareStart, hatAge = seconds - hatStart;
        // The pitch falls from 190 Hz to 45 Hz within 60 ms; its integral is the phase.
        const double kickPhase = 45.0 * kickAge + 145.0 * 0.02 * (1.0 - std::exp(-kickAge / 0.02));
        const double kick = std::sin(tau * kickPhase) * std::exp(-kickAge / 0.16);
        const double snare = (0.5 * std::sin(tau * 186.0 * snareAge) * std::exp(-snareAge / 0.06) +
                              0.6 * snareBody.process(noise) * std::exp(-snareAge / 0.09) * 3.0);
        const double bright = noise - lastNoise;
        lastNoise = noise;
        const double hat = hatLevel * bright * std::exp(-hatAge / (hatLevel > 0.1 ? 0.07 : 0.025));
        return { kick + snare + 1.1 * hat, kick + snare + 0.8 * hat };
    }

private:
    double sampleRate, stepSeconds;
    int lastStep = -1;
    // Nine seconds before the start, so that a drum's envelope is practically zero until its first
    // hit: the snare stays silent up to step 4.
    double kickStart = -9.0, snareStart = -9.0, hatStart = -9.0, hatLevel = 0.0, lastNoise = 0.0;
    // Members are initialised in order of declaration, and this one reads sampleRate, which must
    // therefore stay above it.
    Resonator snareBody{ 2200.0, 2600.0, sampleRate };
    std::minstd_rand random{ 7 };
    std::uniform_real_distribution<double> uniform{ -1.0, 1.0 };
};

/// A minor seventh chord of detuned saws behind a soft lowpass.
class Pad {
public:
    Pad(double rate, double) : sampleRate(rate), smoothing(1.0 - std::exp(-tau * 1800.0 / rate)) {}

    Stereo next(double) {
        double sides[2] = {};
        // Four notes in three tunings: voice 7 takes note 7 / 3 = 2, 196 Hz, and tuning 7 % 3 = 1,
        // unchanged. Even voices lean left and odd ones right, with 0.4 of their level on the
        // other side.
        for (int voice = 0; voice < 12; ++voice) {
            constexpr double chordHz[] = { 110.0, 164.81, 196.0, 261.63 };
            constexpr double detune[] = { 0.996, 1.0, 1.005 };
            double& phase = phases[voice];
            phase += chordHz[voice / 3] * detune[voice % 3] / sampleRate;
            phase -= std::floor(phase);
            sides[voice % 2] += 2.0 * phase - 1.0;
            sides[1 - voice % 2] += 0.4 * (2.0 * phase - 1.0);
        }
        for (int side = 0; side < 2; ++side) low[side] += smoothing * (sides[side] - low[side]);
        return { low[0], low[1] };
    }

private:
    double sampleRate, smoothing, phases[12] = { .1, .5, .9, .3, .7, .2, .6, .0, .4, .8, .35, .75 }, low[2] = {};
};

/// A resonance of the vocal tract; frequencies below it pass unchanged.
class Formant {
public:
    Formant(double centreHz, double bandwidthHz, double sampleRate) {
        const double radius = std::exp(-std::numbers::pi * bandwidthHz / sampleRate);
        feedback1 = 2.0 * radius * std::cos(tau * centreHz / sampleRate);
        feedback2 = -radius * radius;
    }
    double process(double input) {
        // The factor of the input gives a steady input a gain of one, because output = input then
        // solves the equation for any feedback. Three formants in series therefore leave the level
        // of the lowest frequencies alone.
        const double output = (1.0 - feedback1 - feedback2) * input + feedback1 * output1 + feedback2 * output2;
        output2 = std::exchange(output1, output);
        return output;
    }

private:
    double feedback1, feedback2, output1 = 0.0, output2 = 0.0;
};

/// Pulses through three formants that wander between vowels, four syllables a second, with short pauses.
class Voice {
public:
    Voice(double rate, double) : sampleRate(rate), softness(1.0 - std::exp(-tau * 100.0 / rate)) {}

    Stereo next(double seconds) {
        const double syllable = seconds * 4.0;
        const int vowel = static_cast<int>(syllable) % 5;
        if (vowel != lastVowel) {
            lastVowel = vowel;
            constexpr double formantsHz[5][3] = {
                { 730, 1090, 2440 }, { 270, 2290, 3010 }, { 570, 840, 2410 }, { 530, 1840, 2480 }, { 300, 870, 2240 }
            };
            // New filters start with empty memories. The change comes at a syllable's boundary,
            // where loudness is at or near zero, which softens the cut.
            for (int i = 0; i < 3; ++i) formants[i] = Formant(formantsHz[vowel][i], 80.0 + 40.0 * i, sampleRate);
        }
        const double pitchHz =
            125.0 * (1.0 + 0.12 * std::sin(tau * 0.6 * seconds) + 0.01 * std::sin(tau * 5.2 * seconds));
        phase += pitchHz / sampleRate;
        const double pulse = phase >= 1.0 ? 1.0 : 0.0;
        phase -= std::floor(phase);
        const double place = syllable - std::floor(syllable);
        const double loudness = std::min(1.0, place * 12.0) * std::min(1.0, (1.0 - place) * 6.0);
        // Vocal folds close softly: 6 dB per octave.
        throat += softness * (loudness * (pulse + 0.002 * uniform(random)) - throat);
        const double sound = formants[2].process(formants[1].process(formants[0].process(throat)));
        return { sound, sound };
    }

private:
    double sampleRate, softness, throat = 0.0, phase = 0.0;
    int lastVowel = -1;
    // Formant has no default constructor, so these values fill the array until the first next()
    // replaces all three.
    Formant formants[3]{ { 700, 80, 48000 }, { 1100, 120, 48000 }, { 2400, 160, 48000 } };
    std::minstd_rand random{ 11 };
    std::uniform_real_distribution<double> uniform{ -1.0, 1.0 };
};

/// Nearly a sine, with vibrato and breath, so any resonance lifts the whole sound. Six notes, half a second each.
class Flute {
public:
    Flute(double rate, double) : sampleRate(rate) {}

    Stereo next(double seconds) {
        constexpr double notesHz[] = { 659.26, 587.33, 523.25, 440.0, 783.99, 880.0 };
        const double place = 2.0 * seconds - std::floor(2.0 * seconds);
        const double vibrato = std::sin(tau * 5.0 * seconds) * place;
        // Adding up the phase keeps the wave continuous when the note or the vibrato changes its
        // frequency.
        phase += notesHz[static_cast<int>(2.0 * seconds) % 6] * (1.0 + 0.008 * vibrato) / sampleRate;
        phase -= std::floor(phase);
        const double loudness =
            (1.0 + 0.12 * vibrato) * std::min(1.0, place * 12.0) * std::min(1.0, (1.0 - place) * 12.0);
        const double tone =
            std::sin(tau * phase) + 0.12 * std::sin(2.0 * tau * phase) + 0.05 * std::sin(3.0 * tau * phase);
        const double sound = loudness * (tone + 0.1 * breath.process(uniform(random)));
        return { sound, sound };
    }

private:
    double sampleRate, phase = 0.0;
    Resonator breath{ 1300.0, 1500.0, sampleRate };
    std::minstd_rand random{ 13 };
    std::uniform_real_distribution<double> uniform{ -1.0, 1.0 };
};

template <typename Source>
juce::AudioBuffer<float> renderSource(double seconds, double sampleRate, double bpm) {
    Source source(sampleRate, bpm);
    juce::AudioBuffer<float> sound(2, static_cast<int>(seconds * sampleRate));
    for (int i = 0; i < sound.getNumSamples(); ++i) {
        const Stereo sample = source.next(i / sampleRate);
        sound.setSample(0, i, static_cast<float>(sample.left));
        sound.setSample(1, i, static_cast<float>(sample.right));
    }
    // 0.501187 is 10^(-6/20). One gain for both channels keeps the stereo balance, and the test
    // avoids dividing by zero for an empty or silent buffer.
    if (const float peak = sound.getMagnitude(0, sound.getNumSamples()); peak > 0.0f) sound.applyGain(0.501187f / peak);
    return sound;
}

}  // namespace

juce::AudioBuffer<float> makeTestSound(TestSound sound, double seconds, double sampleRate, double bpm) {
    switch (sound) {
        case TestSound::drums:
            return renderSource<Drums>(seconds, sampleRate, bpm);
        case TestSound::pad:
            return renderSource<Pad>(seconds, sampleRate, bpm);
        case TestSound::voice:
            return renderSource<Voice>(seconds, sampleRate, bpm);
        case TestSound::flute:
            return renderSource<Flute>(seconds, sampleRate, bpm);
    }
    return {};
}

}  // namespace tovex

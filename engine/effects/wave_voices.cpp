/*
 * Plays the chosen wave on a left and a right oscillator while waves chosen earlier fade out
 * underneath. For each slice, `process` tunes the chosen voice, decides whether its phase has to
 * start again, looks for sync points in the input and adds the sounding voices to the cleared mix.
 * While both sides are certain to be equal, just the left oscillator runs and its output serves
 * both, so `separate` has to come before anything that treats the sides differently. A gain of
 * exactly 0 marks a voice as silent.
 */
#include "engine/effects/wave_voices.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <utility>

namespace tovex {
namespace {

namespace resampler = kqv::dsp::resampler;

/// The waves in a form that plays at any pitch. All instances share them, until the process ends: a host may end by
/// exit() while its audio thread still plays.
struct WaveBank {
    WaveBank() {
        for (int i = 0; i < waveCount; ++i) {
            auto& mipMap = waves[static_cast<std::size_t>(i)];
            mipMap.init_sample(waveLength);
            mipMap.fill_sample(singleCycleWave(i).data(), waveLength);
        }
    }
    static const WaveBank& shared() {
        static const WaveBank& bank = *new WaveBank;
        return bank;
    }

    resampler::InterpPack interpolation;
    std::array<resampler::MipMapFlt, waveCount> waves;
};

}  // namespace

void WaveVoices::Oscillator::setWave(const resampler::MipMapFlt& wave,
                                     const resampler::InterpPack& interpolation) noexcept {
    player.set_interp(interpolation);
    player.set_sample(wave);
}

void WaveVoices::Oscillator::setFadeLength(int samples) {
    fading.assign(static_cast<std::size_t>(samples), 0.0f);
    next = fading;
    // A position at the end of the buffer means that no fade is running.
    fadePosition = fading.size();
}

// Needs an increment above 0 because of the logarithm. The pitch counts octaves in steps of
// 1/65536: an increment of 2.0 gives 65536, 0.5 gives -65536.
void WaveVoices::Oscillator::setIncrement(double newIncrement) noexcept {
    if (newIncrement == increment) return;
    increment = newIncrement;
    player.set_pitch(static_cast<int>(std::lround(std::log2(increment) * 65536.0)));
}

// Plays the old sound ahead into `next` before the jump discards it. A fade that still runs is
// mixed in by `process`, so quick restarts don't click either. `jumpTo` ends any fade, which is
// why the position goes back to 0 last.
void WaveVoices::Oscillator::restart(double turn) noexcept {
    process(next.data(), static_cast<int>(next.size()));
    std::swap(fading, next);
    jumpTo(turn);
    fadePosition = 0;
}

void WaveVoices::Oscillator::jumpTo(double turn) noexcept {
    fadePosition = fading.size();
    player.clear_buffers();
    // The upper 32 bits take the whole sample and the fraction is lost: a turn of 0.25 starts at
    // sample 256.
    player.set_playback_pos({ static_cast<std::int64_t>(turn * waveLength) << 32 });
}

void WaveVoices::Oscillator::process(float* output, int n) noexcept {
    player.interpolate_block(output, n);
    for (int i = 0; i < n && fadePosition < fading.size(); ++i, ++fadePosition) {
        const float share = static_cast<float>(fadePosition + 1) / static_cast<float>(fading.size());
        output[i] = (1.0f - share) * fading[fadePosition] + share * output[i];
    }
}

// `last` and `pause` outlive the call, so a rise between two slices is found at index 0 of the
// second. With a pause of 32, a hit at sample 5 blocks further ones up to sample 36.
int WaveVoices::RisingZeroDetector::find(const float* samples, int n, int pauseSamples) noexcept {
    int found = -1;
    for (int i = 0; i < n; ++i) {
        if (pause == 0 && samples[i] >= 0.0f && last < 0.0f) {
            found = i;
            pause = pauseSamples;
        }
        pause = std::max(0, pause - 1);
        last = samples[i];
    }
    return found;
}

WaveVoices::WaveVoices() {
    const WaveBank& bank = WaveBank::shared();
    for (std::size_t i = 0; i < voices.size(); ++i)
        for (Oscillator& side : voices[i].sides) side.setWave(bank.waves[i], bank.interpolation);
}

void WaveVoices::set_Samplerate(double newSampleRate, double fadeSamples) {
    restartFadeSamples = static_cast<int>(fadeSamples * newSampleRate / 44100.0);
    gainStep = static_cast<float>(50.0 / newSampleRate);  // 20 ms from one wave to the next
    for (Voice& voice : voices)
        for (Oscillator& side : voice.sides) side.setFadeLength(restartFadeSamples);
}

void WaveVoices::reinitialise() noexcept {
    for (Voice& voice : voices) {
        for (Oscillator& side : voice.sides) side.jumpTo(0.0);
        voice.gain = 0.0f;
        voice.beganTogether = false;
    }
    zeroDetectors = {};
    lastSpread = -1.0f;
    othersSound = false;
}

void WaveVoices::process(StereoCopy& mix, const float* left, const float* right, int n,
                         const Playing& playing) noexcept {
    const float* const channels[] = { left, right };
    const double turn = playing.startTurn;
    Voice& voice = voices[playing.wave];
    const float position = playing.spread;
    // Has to precede the tuning: it may copy the left oscillator over the right one, and with it
    // the left pitch.
    if (position != 0.5f || playing.isSynced) voice.separate();
    // A spread of 0.9 gives the left side 1 / 1.1 and the right side 1.1 times the increment.
    voice.sides[0].setIncrement(playing.increment * spreadRatio(1.0 - position));
    voice.sides[1].setIncrement(playing.increment * spreadRatio(position));
    // A silent voice needs no crossfade, since its gain starts from 0.
    if (voice.gain == 0.0f) {
        for (Oscillator& side : voice.sides) side.jumpTo(turn);
        voice.beganTogether = position == 0.5f && !playing.isSynced;
    } else if (position == 0.5f && lastSpread != 0.5f) {  // back in the middle both sides move as one again
        // This voice may have been fading out as mono while the spread moved, with its right side
        // standing still. The copy gives that side the current sound to fade from.
        voice.separate();
        for (Oscillator& side : voice.sides) side.restart(turn);
        voice.beganTogether = !playing.isSynced;
    }
    lastSpread = position;

    int syncSamples[] = { -1, -1 };
    if (playing.isSynced)
        for (std::size_t side : { std::size_t(0), std::size_t(1) })
            syncSamples[side] = zeroDetectors[side].find(channels[side], n, 2 * restartFadeSamples);

    for (float* side : { mix.left, mix.right }) std::fill_n(side, n, 0.0f);
    const auto play = [&](Voice& sounding, float target) {
        if (playing.isSynced) sounding.separate();
        const bool isMono = sounding.isMono();
        float output[maxSliceSamples], gain = sounding.gain;
        for (std::size_t side : { std::size_t(0), std::size_t(1) }) {
            // A mono voice skips the right side, and `output` still holds the left one.
            if (side == 0 || !isMono) {
                Oscillator& oscillator = sounding.sides[side];
                const int sync = std::max(0, syncSamples[side]);
                oscillator.process(output, sync);
                if (syncSamples[side] >= 0) oscillator.restart(turn);
                oscillator.process(output + sync, n - sync);
            }
            // Both sides ramp from the same gain, so it's stored after the loop.
            gain = sounding.gain;
            float* const mixed = side == 0 ? mix.left : mix.right;
            if (gain == target) {
                for (int s = 0; s < n; ++s) mixed[s] += target * output[s];
            } else {
                for (int s = 0; s < n; ++s) mixed[s] += (gain = moved(gain, target, gainStep)) * output[s];
            }
        }
        sounding.gain = gain;
    };
    play(voice, playing.gain);
    othersSound |= std::exchange(lastWave, playing.wave) != playing.wave;
    if (!othersSound) return;
    othersSound = false;
    for (Voice& other : voices) {
        if (&other == &voice || other.gain == 0.0f) continue;
        play(other, 0.0f);
        othersSound |= other.gain > 0.0f;
    }
}

}  // namespace tovex

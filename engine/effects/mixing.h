// What all effects do with their input: mix it in, fade to it when the effect is switched off, and follow the controls
// for this without steps.
#pragma once

#include "engine/dsp/short_delay.h"
#include "engine/effects/effect_object.h"

#include <algorithm>
#include <array>
#include <cstdint>

namespace tovex {

/// A signal that moves to a new value by the same step each sample.
inline float moved(float value, float target, float step) noexcept {
    return value < target ? std::min(target, value + step) : std::max(target, value - step);
}

/// Both sides at full level in the middle, so that neither gets quieter on its own half of the knob.
struct DryWetGains {
    explicit DryWetGains(float mix) noexcept
        : dry(std::min(1.0f, 2.0f - 2.0f * mix)), wet(std::min(1.0f, 2.0f * mix)) {}
    float dry, wet;
};

inline void multiply(float* samples, ParamPair gain, int n) noexcept {
    const float resting = gain.v[0];
    if (gain.per_sample == 0)
        for (int i = 0; i < n; ++i) samples[i] *= resting;
    else
        for (int i = 0; i < n; ++i) samples[i] *= gain.v[i];
}

/// Mouse, host and MIDI move a control between two slices. In a gain such a step is a click, and a series of them is
/// zipper noise, so the control gets 64 samples to arrive. Curves continue from slice to slice as announced and stay
/// exact, including the steps drawn into them.
class StepGlide {
public:
    /// The control without its steps: at rest `control` itself, otherwise n + 1 values in `values`, where those of the
    /// control may already be. A slice that is continued goes on as its curve does: what was announced can be a guess.
    ParamPair follow(ParamPair control, int n, float* values, bool isContinued = false) noexcept {
        const float start = control.v[0];
        if (isFresh || isContinued) announced = start;
        if (start != announced) {
            height = height * static_cast<float>(remaining) / length + announced - start;
            remaining = length;
        }
        isFresh = false;
        announced = control.at(n);
        if (remaining == 0) return control;
        for (int i = 0; i <= n; ++i)
            values[i] = (control.per_sample == 0 ? start : control.v[i]) +
                        height * static_cast<float>(std::max(0, remaining - i)) / length;
        remaining = std::max(0, remaining - n);
        return { values, 1 };
    }

    /// The next slice starts at its control's value.
    void restart() noexcept {
        isFresh = true;
        remaining = 0;
    }

private:
    static constexpr int length = 64;
    float announced = 0.0f, height = 0.0f;
    int remaining = 0;
    bool isFresh = true;
};

/// The same with room for its values, which last until the next slice.
class StepSmoother {
public:
    ParamPair follow(ParamPair control, int n) noexcept { return glide.follow(control, n, values); }
    void restart() noexcept { glide.restart(); }

private:
    StepGlide glide;
    float values[maxSliceSamples + 1];
};

/// Mixes two sounds by a Dry/Wet control. When the control jumps, the two gains glide and not the control itself: on
/// its way from one end to the other it would pass the middle, where both sounds are at full level.
class DryWetMix {
public:
    /// `values` must last as long as this slice is mixed.
    void follow(ParamPair control, int n, DryWetValues& values, bool isContinued = false) noexcept {
        for (int i = 0; i <= n * control.per_sample; ++i) {
            const DryWetGains gains(clamp01(control.v[i]));
            values.dry[i] = gains.dry;
            values.wet[i] = gains.wet;
        }
        dry = dryGlide.follow({ values.dry, control.per_sample }, n, values.dry, isContinued);
        wet = wetGlide.follow({ values.wet, control.per_sample }, n, values.wet, isContinued);
    }
    /// The next slice starts at its control's value.
    void restart() noexcept {
        dryGlide.restart();
        wetGlide.restart();
    }

    bool isDry() const noexcept { return dry.restsAt(1.0f) && wet.restsAt(0.0f); }
    bool isWet() const noexcept { return dry.restsAt(0.0f) && wet.restsAt(1.0f); }
    bool isAtRest() const noexcept { return (dry.per_sample | wet.per_sample) == 0; }

    /// `left` and `right` hold the wet sound, and the mix afterwards.
    void mix(const StereoCopy& source, float* left, float* right, int n) const noexcept {
        if (isWet()) return;
        // Each side by itself, and gains at rest apart from moving ones, so that the compiler can vectorise the loops.
        const float* const dries[] = { source.left, source.right };
        float* const wets[] = { left, right };
        const float restingDry = dry.v[0], restingWet = wet.v[0];
        for (int side : { 0, 1 }) {
            const float* const from = dries[side];
            float* const to = wets[side];
            if (isAtRest())
                for (int i = 0; i < n; ++i) to[i] = from[i] * restingDry + to[i] * restingWet;
            else
                for (int i = 0; i < n; ++i) to[i] = from[i] * dry.at(i) + to[i] * wet.at(i);
        }
    }

    ParamPair dry, wet;  // gains of this slice

private:
    StepGlide dryGlide, wetGlide;
};

/// Replaces one source of sound by another: the old one fades out, then the new one fades in, 64 samples each.
class TurnFade {
public:
    int current() const noexcept { return mode; }
    /// While it isn't heard: the next slice begins with this mode, and fades in.
    void restart(int newMode) noexcept {
        mode = newMode;
        level = 0;
    }

    /// `play(mode, begin, count)` renders a part of the slice in place.
    template <class Play>
    void run(int wanted, float* left, float* right, int n, Play play) noexcept {
        for (int begin = 0, count = 0; begin < n; begin += count) {
            if (level == 0) mode = wanted;
            const bool isLeaving = mode != wanted;
            count = isLeaving ? std::min(n - begin, level) : n - begin;
            play(mode, begin, count);
            for (int i = begin; i < begin + count && (isLeaving || level < length); ++i) {
                level += isLeaving ? -1 : 1;
                const float gain = static_cast<float>(level) / length;
                left[i] *= gain;
                right[i] *= gain;
            }
        }
    }

private:
    static constexpr int length = 64;
    int mode = 0, level = 0;
};

/// White noise that is the same in every bounce.
class Noise {
public:
    void restart() noexcept { state = 1; }
    /// -1 to 1.
    float next() noexcept {
        state = state * 1664525u + 1013904223u;
        return static_cast<float>(static_cast<std::int32_t>(state)) * 0x1p-31f;
    }

private:
    std::uint32_t state = 1;
};

/// What surrounds an effect in its slot: the Dry/Wet control, the On switch, and the input that both return to.
class SlotFrame {
public:
    enum State {
        off,  // the effect isn't heard; its slot may get no new values
        dry,  // Dry/Wet rests at 0
        heard,
    };

    /// Must be called first in a slice. Samples that are no sound, such as NaN, become silence here, before a delay
    /// line or a filter can keep them. An effect that mixes by itself passes a Dry/Wet of 1.
    State begin(SliceAudio& audio, ParamPair dryWet, bool isOn) noexcept {
        if (!audio.isChecked && !(isSound(audio.left, audio.n) && isSound(audio.right, audio.n))) {
            std::fill_n(audio.left, audio.n, 0.0f);
            std::fill_n(audio.right, audio.n, 0.0f);
        }
        isSwitchedOn = isOn;
        source = &audio.input;
        if (!isOn && fade.fade_level == 0.0f) {
            mix.restart();
            audio.isUntouched = true;
            return off;
        }
        mix.follow(dryWet, audio.n, audio.mix, audio.isContinued);
        if (mix.isDry()) holdBack(audio, audio.left, audio.right, 0);
        source->take(audio.left, audio.right, audio.n);
        if (!mix.isDry()) return heard;
        // The fade continues unheard. A slot that doesn't count as on gets no new values, and would stay dry for ever.
        fade.fade_level =
            moved(fade.fade_level, isOn ? 1.0f : 0.0f, OnOffFade::stepPerSample * static_cast<float>(audio.n));
        return dry;
    }

    /// The input of the slice, for an effect that is dry or heard. What is changed here is heard as the dry sound.
    StereoCopy& input() noexcept { return *source; }

    /// Mixes what the effect has left in `audio` with the input. Not needed when it has touched nothing. If its sound
    /// is some samples late, the dry one is delayed to match.
    void end(const SliceAudio& audio, int lateSamples = 0) noexcept {
        const int n = audio.n;
        float *const left = audio.left, *const right = audio.right;
        if (mix.isDry()) {
            std::copy_n(source->left, n, left);
            std::copy_n(source->right, n, right);
            return;
        }
        holdBack(audio, source->left, source->right, isSwitchedOn ? lateSamples : 0);
        mix.mix(*source, left, right, n);
        if (isSwitchedOn && fade.fade_level == 1.0f) return;
        for (int i = 0; i < n; ++i) {
            const float level = fade.next(isSwitchedOn);
            left[i] = (1.0f - level) * source->left[i] + level * left[i];
            right[i] = (1.0f - level) * source->right[i] + level * right[i];
        }
    }

    bool isActive() const noexcept { return fade.isAudible(); }
    /// As if the slot were new: the effect fades in.
    void restart() noexcept {
        fade = {};
        mix.restart();
        inputDelay = mainDelay = {};
    }

    /// How the effect fades in and out during this slice. What enters a delay line must follow it: a sound that is cut
    /// off there returns as a step with each echo.
    class Entry {
    public:
        Entry(OnOffFade newFade, bool newIsOn) noexcept : fade(newFade), isOn(newIsOn) {}
        float next() noexcept { return fade.next(isOn); }

    private:
        OnOffFade fade;
        bool isOn;
    };
    Entry entry() const noexcept { return { fade, isSwitchedOn }; }
    /// Applies it to the whole slice.
    void fadeEntry(const SliceAudio& audio) const noexcept {
        if (isSwitchedOn && fade.fade_level == 1.0f) return;
        Entry level = entry();
        for (int i = 0; i < audio.n; ++i) {
            const float gain = level.next();
            audio.left[i] *= gain;
            audio.right[i] *= gain;
        }
    }

private:
    /// Delays the slot's input, and the plug-in's input on its way to the end of the chain. An effect that is off or
    /// dry doesn't change a bit of either.
    void holdBack(const SliceAudio& audio, float* left, float* right, int samples) noexcept {
        wasEverLate |= samples != 0;
        if (!wasEverLate) return;
        inputDelay.process(left, right, audio.n, samples);
        if (audio.dry_left != nullptr) mainDelay.process(audio.dry_left, audio.dry_right, audio.n, samples);
    }

    OnOffFade fade;
    bool isSwitchedOn = false, wasEverLate = false;
    StereoCopy* source = nullptr;  // the slot's input, until the end of the slice
    DryWetMix mix;
    kqv::dsp::ShortDelay inputDelay, mainDelay;
};

}  // namespace tovex

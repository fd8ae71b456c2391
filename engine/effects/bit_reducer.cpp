// Lo-fi: sixteen formulas, fewer bits, fewer samples, and an offset that makes all of them uneven.
#include "engine/effects/built_in_effects.h"
#include "engine/effects/setting_fade.h"

#include <cmath>
#include <numbers>

namespace tovex {
namespace {

enum Parameter { bit, sample, formula, level, offset, bitOn, rateOn, mathOn, offsetOn, isAutomatic, dryWet, on };

constexpr float pi = std::numbers::pi_v<float>;
constexpr int formulaCount = 17;  // the first one does nothing

float crushed(float c) noexcept {
    for (int i = 0; i < 5; ++i) c = c > 0.0f ? std::sin(std::sqrt(8.0f * c)) : -std::sin(std::sqrt(-2.0002f * c));
    return std::clamp(c, -1.0f, 1.0f) * 0.25f;
}

/// The shapers. Every result is limited to full scale.
float shaped(float s, int type) noexcept {
    const auto cube = [](float x) { return x * x * x; };
    switch (type) {
        case 1:
            return 2.0f * s * std::sin(2.0f * pi * s);
        case 2:
            return 2.0f * cube(std::sin(pi * s));
        case 3:
            return 0.8f * std::sin(std::exp(10.0f * std::min(s, 8.0f)));  // beyond it single precision overflows
        case 4:
            return std::cos(std::pow(s + 1.095f, 5.0f));
        case 5:
            return std::sin(std::cos(cube(s)) * 2.0f * s);
        case 6:
            return std::cos(std::sin(40.0f * s));
        case 7:
            return 0.6f * std::atan2(s, 0.02f);
        case 8:
            return std::log(1.0f / (100.0f * s * s + 0.01f)) / 3.0f;
        case 9:
            return 2.0f * std::sin(s * std::sin(100.0f * s) + 2.0f * s * s);
        case 10:
            return std::sqrt(std::abs(std::sin(2.0f * pi * s)));
        case 11:
            return std::cos(std::sin(100.0f * s));
        case 12:
            return s > 0.0f ? std::sin(std::sqrt(s)) : -std::sin(std::sqrt(-s));
        case 13:
            return s >= 0.0f ? s - 0.1f : s + 0.1f;
        case 14:
            return crushed(s);
        case 15: {
            const float l = s >= 0.0f ? s - 0.1f : s + 0.1f, square = l * l;
            return 2.0f * cube(l) + l * std::sin(200.0f * square) + 0.1f * std::sin(100.0f * square * square);
        }
        default:
            return 2.0f * (s * s - 0.5f);
    }
}

/// Formula, bits and rate.
struct Reducer {
    struct Settings {
        int type = 0;
        float bits = 1.0f, rate = 1.0f;  // positions of the controls; 1 leaves the sound alone
        bool operator==(const Settings&) const = default;
    } settings;
    double sampleRate = 44100.0;
    // Both sides share them: the right side continues with what the left one held at the end of the slice.
    int held = 0;
    float heldSample = 0.0f;

    void process(float* left, float* right, int n) noexcept {
        const float steps = std::exp2(16.0f * settings.bits + 0.1f) / 2.0f, half = 0.5f / steps;
        const double position = static_cast<double>(settings.rate);
        const int period = static_cast<int>(sampleRate / (position * position * position * 16314.0 + 70.0));
        for (float* samples : { left, right })
            for (int i = 0; i < n; ++i) {
                float& s = samples[i];
                if (settings.type > 0) s = std::clamp(shaped(s, settings.type), -1.0f, 1.0f);
                if (settings.bits < 1.0f) {
                    const float step = std::floor(std::abs(s) * steps + half) / steps - half;
                    // The faintest end of a tail would play at half a step.
                    s = std::abs(s) < 1e-6f ? 0.0f : s > 0.0f ? step : -step;
                }
                if (settings.rate >= 1.0f) continue;
                if (period < held) {
                    heldSample = s;
                    held = 0;
                } else {
                    ++held;
                }
                s = heldSample;
            }
    }
};

class Zazure_FX_BitRed final : public EffectObject {
public:
    explicit Zazure_FX_BitRed(double sampleRate) { set_Samplerate(sampleRate); }

    void set_Samplerate(double newSampleRate) override {
        reducer.stage().sampleRate = newSampleRate;
        offsetStep = static_cast<float>(4.0 / newSampleRate);
    }
    void Clear_Buffers() noexcept override {}  // holds no tail
    void reinitialise() noexcept override {
        frame.restart();
        forgetReducer();
        offsetNow = removedShare = 0.0f;
        isFresh = true;
    }
    bool is_active() const noexcept override { return frame.isActive(); }

    void process(SliceAudio& audio, const SlotInputs& inputs) noexcept override {
        // An offset wakes the effect, even while its switch is off.
        const bool hasOffset = inputs.on(offsetOn);
        const SlotFrame::State state = frame.begin(audio, inputs.pair(dryWet), inputs.on(on) || hasOffset);
        if (state == SlotFrame::off) return reinitialise();
        addOffset(frame.input(), audio.n, hasOffset, inputs);
        if (hasOffset || inputs.on(on))  // otherwise it fades out as it was
            isAlone = hasOffset && !inputs.on(bitOn) && !inputs.on(rateOn) && !inputs.on(mathOn);
        if (std::exchange(isFresh, false) || state == SlotFrame::dry) aloneShare = isAlone ? 1.0f : 0.0f;
        if (state == SlotFrame::dry) return frame.end(audio);
        if (aloneShare < 1.0f || !isAlone)
            reduce(audio, inputs);
        else
            forgetReducer();  // or a formula that was replaced meanwhile would be heard when it returns
        frame.end(audio);
        // The offset alone isn't mixed: it would only be louder.
        for (int i = 0; i < audio.n && (isAlone || aloneShare > 0.0f); ++i) {
            aloneShare = moved(aloneShare, isAlone ? 1.0f : 0.0f, 1.0f / 64.0f);
            audio.left[i] = audio.left[i] * (1.0f - aloneShare) + frame.input().left[i] * aloneShare;
            audio.right[i] = audio.right[i] * (1.0f - aloneShare) + frame.input().right[i] * aloneShare;
        }
    }

private:
    void reduce(SliceAudio& audio, const SlotInputs& inputs) noexcept {
        std::copy_n(frame.input().left, audio.n, audio.left);
        std::copy_n(frame.input().right, audio.n, audio.right);
        const bool isDrawn = inputs.pair(bit).per_sample != 0 || inputs.pair(sample).per_sample != 0;
        reducer.set({ inputs.choice(formula, formulaCount), inputs.first(bit), inputs.first(sample) }, isDrawn);
        reducer.process(audio.left, audio.right, audio.n);
        const ParamPair gain = levelSmoother.follow(inputs.pair(level), audio.n);
        for (int i = 0; i < audio.n; ++i) {
            audio.left[i] *= gain.at(i);
            audio.right[i] *= gain.at(i);
        }
    }

    void forgetReducer() noexcept {
        reducer.stage().held = 0;
        reducer.stage().heldSample = 0.0f;
        reducer.restart();
        levelSmoother.restart();
    }

    /// Glides from 0 and back to 0, a full swing in half a second. "AUTODC" removes the offset again after the
    /// clipping, which then affects only one half of the wave.
    void addOffset(StereoCopy& sound, int n, bool isOn, const SlotInputs& inputs) noexcept {
        const bool isRemoved = inputs.on(isAutomatic);
        const auto isSilent = [n](const float* samples) {
            return std::all_of(samples, samples + n, [](float x) { return x == 0.0f; });
        };
        const bool rests = !isOn || (!isRemoved && isSilent(sound.left) && isSilent(sound.right));
        const float target = rests ? 0.0f : 2.0f * clamp01(inputs.first(offset)) - 1.0f;
        if (offsetNow == 0.0f && target == 0.0f) {
            removedShare = isRemoved ? 1.0f : 0.0f;
            return;
        }
        for (int i = 0; i < n; ++i) {
            removedShare = moved(removedShare, isRemoved ? 1.0f : 0.0f, 1.0f / 64.0f);
            for (float* side : { sound.left, sound.right }) {
                const float uneven = std::clamp(side[i] + offsetNow, -1.0f, 1.0f);
                side[i] = std::clamp(uneven - offsetNow * removedShare, -1.0f, 1.0f);
            }
            offsetNow = moved(offsetNow, target, offsetStep);
        }
    }

    SettingFade<Reducer> reducer;
    bool isAlone = false;     // the offset plays without the reducer
    float aloneShare = 0.0f;  // follows it within 64 samples
    bool isFresh = true;      // or at once, while nothing is heard yet
    float offsetNow = 0.0f, offsetStep = 0.0001f, removedShare = 0.0f;
    SlotFrame frame;
    StepSmoother levelSmoother;
};

}  // namespace

std::unique_ptr<EffectObject> makeBitReducer(double sampleRate) {
    return std::make_unique<Zazure_FX_BitRed>(sampleRate);
}

}  // namespace tovex

// Plays whole sounds through one effect. Its controls are found by name, and keep their initial values until a test
// moves them.
#pragma once

#include "engine/effects/effect_types.h"
#include "tests/support/slice_host.h"
#include "tests/support/temporary_home.h"
#include "tests/support/tone.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <stdexcept>
#include <string>
#include <string_view>

namespace tovex::test {

struct Stereo {
    std::vector<float> left, right;

    explicit Stereo(std::vector<float> both) : left(both), right(std::move(both)) {}
    Stereo(std::vector<float> newLeft, std::vector<float> newRight)
        : left(std::move(newLeft)), right(std::move(newRight)) {}
    int size() const { return static_cast<int>(left.size()); }
};

/// The largest difference between neighbouring samples. A click makes it larger.
inline float largestStep(std::span<const float> samples) {
    float largest = 0.0f;
    for (size_t i = 1; i < samples.size(); ++i) largest = std::max(largest, std::abs(samples[i] - samples[i - 1]));
    return largest;
}

class EffectPlayer : public SliceHost {
public:
    explicit EffectPlayer(int type, double sampleRate = 48000.0)
        : row(rowOfType(type)), effect(row.makeEffect(sampleRate)), rate(sampleRate) {
        for (const EffectParameter& parameter : row.parameters) values.push_back(parameter.initial);
        pairs.resize(values.size());
    }

    int size() const noexcept { return static_cast<int>(values.size()); }
    int indexOf(std::string_view name) const {
        const auto found =
            std::ranges::find_if(row.parameters, [&](const EffectParameter& p) { return p.name == name; });
        EXPECT_NE(found, row.parameters.end()) << name;
        return static_cast<int>(found - row.parameters.begin());
    }

    void set(int parameter, float value) noexcept { values[static_cast<size_t>(parameter)] = value; }
    void set(std::string_view name, float value) { set(indexOf(name), value); }

    void changeRate(double sampleRate) {
        effect->set_Samplerate(sampleRate);
        rate = sampleRate;
    }

    /// `beforeSlice` may move controls; it gets the position of the slice.
    Stereo play(Stereo sound, const std::function<void(int begin)>& beforeSlice = nullptr,
                int sliceLength = maxSliceSamples) {
        for (int begin = 0; begin < sound.size(); begin += sliceLength) {
            if (beforeSlice != nullptr) beforeSlice(begin);
            playSlice(sound.left.data() + begin, sound.right.data() + begin,
                      std::min(sliceLength, sound.size() - begin));
        }
        return sound;
    }

    void playSlice(float* left, float* right, int n) noexcept {
        std::ranges::transform(values, pairs.begin(), [](const float& value) { return ParamPair{ &value }; });
        transport.seconds = startSeconds + position / rate;
        transport.ppq = transport.seconds * transport.bpm / 60.0 + beatsAhead;
        transport.ppqOfBarStart = barStart;
        SliceAudio audio = slice(left, right, n);
        if (mainInput != nullptr) {
            std::copy_n(mainInput->left.data() + position, n, audio.dry_left);
            std::copy_n(mainInput->right.data() + position, n, audio.dry_right);
        }
        effect->process(audio, SlotInputs(pairs.data(), sources.empty() ? nullptr : sources.data(), size()));
        if (mainOutput != nullptr) mainOutput->insert(mainOutput->end(), dry[0], dry[0] + n);
        position += n;
    }

    const EffectType& row;
    const std::unique_ptr<EffectObject> effect;
    const Stereo* mainInput = nullptr;         // the plug-in's own input; without one, it is what the effect gets
    std::vector<float>* mainOutput = nullptr;  // gets the left side of that input, as the effect passes it on
    double startSeconds = 0.0;
    double beatsAhead = 0.0;   // of a song at a steady tempo
    double barStart = 0.0;     // as the host reports it, in beats
    std::vector<SG*> sources;  // the generator that feeds each control, if any does

private:
    static const EffectType& rowOfType(int type) {
        const EffectType* const found = findEffectType(type);
        if (found == nullptr) throw std::invalid_argument("effect_types.cpp has no row for " + std::to_string(type));
        return *found;
    }

    std::vector<float> values;  // one for each control
    std::vector<ParamPair> pairs;
    double rate;
    int position = 0;
};

}  // namespace tovex::test

// Plays whole sounds through one effect, whose controls have names and stand at their initial values until a test moves
// them.
#pragma once

#include "engine/effects/effect_types.h"
#include "tests/support/temporary_home.h"
#include "tests/support/tone.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <string_view>

namespace tovex::test {

struct Stereo {
    std::vector<float> left, right;

    explicit Stereo(std::vector<float> both) : left(both), right(std::move(both)) {}
    Stereo(std::vector<float> newLeft, std::vector<float> newRight)
        : left(std::move(newLeft)), right(std::move(newRight)) {}
    int size() const { return static_cast<int>(left.size()); }
};

/// The largest difference between neighbouring samples: what a click sticks out of.
inline float largestStep(std::span<const float> samples) {
    float largest = 0.0f;
    for (size_t i = 1; i < samples.size(); ++i) largest = std::max(largest, std::abs(samples[i] - samples[i - 1]));
    return largest;
}

class EffectPlayer {
public:
    explicit EffectPlayer(int type, double sampleRate = 48000.0)
        : row(*findEffectType(type)), effect(row.make(sampleRate)), blocks(row.parameters.size()), rate(sampleRate) {
        for (size_t i = 0; i < blocks.size(); ++i) set(static_cast<int>(i), row.parameters[i].initial);
    }

    int size() const noexcept { return static_cast<int>(blocks.size()); }
    int indexOf(std::string_view name) const {
        const auto found =
            std::ranges::find_if(row.parameters, [&](const EffectParameter& p) { return p.name == name; });
        EXPECT_NE(found, row.parameters.end()) << name;
        return static_cast<int>(found - row.parameters.begin());
    }

    void set(int parameter, float value) noexcept {
        Block& block = blocks[static_cast<size_t>(parameter)];
        block.values[0] = value;
        block.perSample = 0;
    }
    void set(std::string_view name, float value) { set(indexOf(name), value); }
    /// The next slices of 64 samples move in a straight line from the last value to this one.
    void glide(int parameter, float value) noexcept {
        Block& block = blocks[static_cast<size_t>(parameter)];
        const float start = block.values[block.perSample * maxSliceSamples];
        for (int i = 0; i <= maxSliceSamples; ++i)
            block.values[i] = start + (value - start) * static_cast<float>(i) / maxSliceSamples;
        block.perSample = 1;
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
        ParamPair pairs[64];
        std::ranges::transform(blocks, pairs, [](const Block& block) {
            return ParamPair{ block.values, block.perSample };
        });
        float dry[2][maxSliceSamples];
        std::copy_n(mainInput != nullptr ? mainInput->left.data() + position : left, n, dry[0]);
        std::copy_n(mainInput != nullptr ? mainInput->right.data() + position : right, n, dry[1]);
        transport.seconds = startSeconds + position / rate;
        SliceAudio audio;
        audio.left = left;
        audio.right = right;
        audio.dry_left = dry[0];
        audio.dry_right = dry[1];
        audio.grid_trigger_record = triggers;
        audio.info = &transport;
        audio.transport_sync = &transportSync;
        audio.sync_offset = &syncOffset;
        audio.n = n;
        effect->process(audio, SlotInputs(pairs, nullptr, size()));
        position += n;
    }

    const EffectType& row;
    const std::unique_ptr<EffectObject> effect;
    const Stereo* mainInput = nullptr;  // the plug-in's own input; without one, it is what the effect gets
    TransportInfo transport;
    double startSeconds = 0.0;
    int triggers[67] = {};
    bool transportSync = false;
    float syncOffset = 0.5f;

private:
    struct Block {
        float values[maxSliceSamples + 1] = {};
        int perSample = 0;
    };
    std::vector<Block> blocks;
    double rate;
    int position = 0;
};

}  // namespace tovex::test

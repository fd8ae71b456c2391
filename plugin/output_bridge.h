// The last stage before the host's buffer. Wherever the sound is cut (a block that found the engine's gate closed, a
// restored state, a preset called by MIDI), the output continues from the last sample sent and glides into the new
// sound, so that no cut is heard as a click. The new sound is whole at once: a drum on the cut loses nothing.
// A second one does the same for what the effects hear.
#pragma once

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>

namespace tovex {

class OutputBridge {
public:
    void prepare(double sampleRate, double fadeSeconds = 0.005) noexcept {  // [any]
        progressPerSample.store(static_cast<float>(1.0 / (fadeSeconds * sampleRate)), std::memory_order_relaxed);
    }
    /// [any] The next block starts a new sound: there is nothing to fade from.
    void begin() noexcept { isNew.store(true, std::memory_order_relaxed); }

    /// [any] The next block doesn't continue the last one.
    void cut() noexcept { isCut.store(true, std::memory_order_relaxed); }

    /// [audio] There is nothing to fade from, and a fade would only soften the first hit.
    bool isSilent() const noexcept {
        constexpr float silence = 1e-5f;
        const auto isQuiet = [](float x) { return std::abs(x) < silence; };
        return std::ranges::all_of(last, isQuiet) && std::ranges::all_of(beforeLast, isQuiet);
    }

    /// [audio] `right` may be null or the same as `left`.
    void process(float* left, float* right, int samples) noexcept {
        if (samples <= 0) return;
        float* const sides[] = { left, right != nullptr ? right : left };
        if (isCut.exchange(false, std::memory_order_relaxed)) {
            for (const std::size_t side : { 0u, 1u }) {
                const float* const next = sides[side];
                const float oldSpeed = std::clamp(last[side] - beforeLast[side], -fastest, fastest),
                            newSpeed = samples > 1 ? std::clamp(next[1] - next[0], -fastest, fastest) : oldSpeed;
                expected[side] = last[side] + oldSpeed;
                offset[side] = expected[side] - next[0];
                speed[side] = oldSpeed - newSpeed;
            }
            progress = 0.0f;
        }
        if (isNew.exchange(false, std::memory_order_relaxed)) progress = 1.0f;
        const float step = progressPerSample.load(std::memory_order_relaxed);
        const std::size_t count = sides[0] == sides[1] ? 1 : 2;
        for (int i = 0; i < samples && progress < 1.0f; ++i) {
            // The distance between the sounds coasts on in its last direction, and the fade is flat at both ends: no
            // corner anywhere. Sounds of opposite phase mustn't add up to more than the louder one.
            const float rest = 1.0f - progress * progress * (3.0f - 2.0f * progress);
            for (std::size_t side = 0; side < count; ++side) {
                float& sample = sides[side][i];
                const float loudest = std::max(std::abs(expected[side]), std::abs(sample));
                sample = std::clamp(sample + rest * offset[side], -loudest, loudest);
                offset[side] += speed[side] *= slowing;
            }
            progress = std::min(1.0f, progress + step);
        }
        for (const std::size_t side : { 0u, 1u }) {
            beforeLast[side] = samples > 1 ? sides[side][samples - 2] : last[side];
            last[side] = sides[side][samples - 1];
        }
    }

private:
    static constexpr float fastest = 0.02f, slowing = 0.92f;  // together at most a quarter of full scale

    std::atomic<bool> isCut{ false }, isNew{ true };
    std::atomic<float> progressPerSample{ 1.0f / 220.5f };
    std::array<float, 2> last{}, beforeLast{}, expected{}, offset{}, speed{};
    float progress = 1.0f;
};

}  // namespace tovex

// How much of the effect is heard; the rest is the input. It falls when the song stops or the host bypasses the
// plug-in, and rises whenever the effect begins.
#pragma once

#include <algorithm>
#include <utility>

namespace tovex {

class Presence {
public:
    /// The way from the start of a slice to its end.
    struct Fade {
        float start, end, perSample;

        float at(int sample) const noexcept {
            return std::clamp(start + static_cast<float>(sample) * perSample, 0.0f, 1.0f);
        }
        bool isWhole() const noexcept { return std::min(start, end) >= 1.0f; }
    };

    bool isHeard() const noexcept { return level > 0.0f; }
    /// Leaves only the input, at once. True if the effect was heard until now, so that the cut has to be hidden.
    bool cut() noexcept { return std::exchange(level, 0.0f) > 0.0f; }
    /// Only a plug-in that is inserted while the song plays fades in slowly. This one isn't.
    void hurry() noexcept { fadeInSeconds = shortSeconds; }

    Fade advance(int samples, double sampleRate, bool isPlaying, bool isBypassed) noexcept {
        constexpr double stopSeconds = 0.1;
        const double seconds = isBypassed ? -shortSeconds : isPlaying ? fadeInSeconds : -stopSeconds;
        Fade fade{ .start = level, .end = level, .perSample = static_cast<float>(1.0 / (seconds * sampleRate)) };
        level = fade.end = fade.at(samples);
        if (level >= 1.0f) hurry();
        return fade;
    }

private:
    static constexpr float shortSeconds = 0.005f, slowSeconds = 0.5f;

    float level = 0.0f;
    float fadeInSeconds = slowSeconds;
};

}  // namespace tovex

// For settings that can't glide from one value to the next, such as a choice: the old one keeps playing beside the new
// one for 64 samples, and fades out.
#pragma once

#include "engine/effects/mixing.h"

#include <utility>

namespace tovex {

/// `Stage` is copied with its memory. It has `Settings`, which compare, as its member `settings`, and
/// `process(left, right, n)`, which works in place.
template <class Stage>
class SettingFade {
public:
    /// Once per slice. What a curve moves is followed as it is drawn: `isDrawn` takes the settings without a fade.
    void set(const typename Stage::Settings& wanted, bool isDrawn) noexcept {
        if (wanted == now.settings || left > 0) return;
        if (!isDrawn && !isFresh) {
            old = now;
            left = length;
        }
        now.settings = wanted;
        isFresh = false;
    }
    /// The next setting applies at once.
    void restart() noexcept {
        isFresh = true;
        left = 0;
    }
    Stage& stage() noexcept { return now; }

    void process(float* leftSide, float* rightSide, int n) noexcept {
        if (left == 0) return now.process(leftSide, rightSide, n);
        StereoCopy before;
        before.take(leftSide, rightSide, n);
        old.process(before.left, before.right, n);
        now.process(leftSide, rightSide, n);
        for (int i = 0; i < n; ++i) {
            const float share = static_cast<float>(std::max(0, left - i)) / length;
            leftSide[i] += (before.left[i] - leftSide[i]) * share;
            rightSide[i] += (before.right[i] - rightSide[i]) * share;
        }
        left = std::max(0, left - n);
    }

private:
    static constexpr int length = 64;
    Stage now, old;
    int left = 0;
    bool isFresh = true;
};

}  // namespace tovex

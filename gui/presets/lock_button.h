// What a press on LOCK does. Mode 0 is off, 1 to 3 are the levels, and 4 the user's own choice of controls; level 1
// also opens the row in which a new morph is created.
#pragma once

namespace tovex {

struct LockButton {
    int mode = 0;
    bool hasLoaded = false;    // a preset has been loaded since: the next press ends the lock
    bool hasCaptured = false;  // the row holds shapes that a press might discard

    enum class Press { done, asksToApply };
    /// Changes nothing when it has to ask first.
    Press press(bool isRight) noexcept {
        if (isRight) return set(mode == 4 ? 0 : 4);
        if (mode == 1 && hasCaptured) return Press::asksToApply;
        if (mode == 4 || (hasLoaded && mode < 3)) return set(0);
        return set(mode + 1);
    }
    Press set(int newMode) noexcept {
        mode = newMode;
        if (mode == 0) hasLoaded = false;
        if (mode == 1) hasCaptured = false;
        return Press::done;
    }
};

}  // namespace tovex

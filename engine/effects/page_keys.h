// The keys Page Up and Page Down of the computer's keyboard, whatever window has the focus: a player on stage has no
// hand free for the mouse.
#pragma once

#include <atomic>
#include <memory>
#include <thread>

namespace tovex {

/// A foot switch may send a stroke that is over before the next slice of sound. So presses and releases are counted,
/// and listeners follow them one by one. The count is odd while the key is held.
class PageKey {
public:
    void move(bool isHeld) noexcept {  // [one thread]
        if ((moves.load(std::memory_order_relaxed) % 2 != 0) != isHeld) moves.fetch_add(1, std::memory_order_relaxed);
    }
    unsigned count() const noexcept { return moves.load(std::memory_order_relaxed); }

private:
    std::atomic<unsigned> moves{ 0 };
};

/// How far one listener has followed the moves of a key.
class KeyFollower {
public:
    /// Whether the key counts as held in this slice. [audio]
    bool follow(const PageKey& key) noexcept {
        if (key.count() != seen) ++seen;
        return seen % 2 != 0;
    }
    /// Forgets the moves that haven't been followed. [audio]
    void skip(const PageKey& key) noexcept { seen = key.count(); }

private:
    unsigned seen = 0;
};

class PageKeys {
public:
    /// One for the process. A thread watches the keys while the object has owners. [not the audio thread]
    static std::shared_ptr<PageKeys> shared();
    ~PageKeys();

    PageKey up, down;

private:
    PageKeys();
    void watch();

    std::atomic<bool> mustStop{ false };
    std::thread thread;
};

}  // namespace tovex

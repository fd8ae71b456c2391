// The keys Page Up and Page Down of the computer's keyboard, whatever window has the focus: a player on a stage has no
// hand for the mouse.
#pragma once

#include <atomic>
#include <memory>
#include <thread>

namespace tovex {

class PageKeys {
public:
    /// One for the process. A thread looks at the keys every 10 ms while anyone holds it. [not the audio thread]
    static std::shared_ptr<PageKeys> shared();
    ~PageKeys();

    std::atomic<bool> isUpHeld{ false }, isDownHeld{ false };  // [audio] reads. Written only as a key moves

private:
    PageKeys();
    void watch();

    std::atomic<bool> mustStop{ false };
    std::thread thread;
};

}  // namespace tovex

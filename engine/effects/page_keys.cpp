#include "engine/effects/page_keys.h"

#include <chrono>
#include <mutex>

#if defined(_WIN32)
#define WIN32_LEAN_AND_MEAN
#include <windows.h>
#elif defined(__APPLE__)
#include <ApplicationServices/ApplicationServices.h>
#else
#include <dlfcn.h>
#endif

namespace tovex {
namespace {

#if defined(_WIN32)
class Keyboard {
public:
    bool canSee() const noexcept { return true; }
    void look() noexcept {}
    bool isUp() const noexcept { return GetAsyncKeyState(VK_PRIOR) < 0; }
    bool isDown() const noexcept { return GetAsyncKeyState(VK_NEXT) < 0; }
};
#elif defined(__APPLE__)
class Keyboard {
public:
    bool canSee() const noexcept { return true; }
    void look() noexcept {}
    bool isUp() const noexcept { return CGEventSourceKeyState(kCGEventSourceStateHIDSystemState, 0x74); }
    bool isDown() const noexcept { return CGEventSourceKeyState(kCGEventSourceStateHIDSystemState, 0x79); }
};
#else
/// Asks the X server through a connection of its own. The library is loaded at run time, so that the engine needs no
/// display to be built or to run; without one the keys are up.
class Keyboard {
public:
    Keyboard() : library(dlopen("libX11.so.6", RTLD_LAZY | RTLD_LOCAL)) {
        if (library == nullptr) return;
        const auto open = find<void* (*)(const char*)>("XOpenDisplay");
        const auto codeOf = find<unsigned char (*)(void*, unsigned long)>("XKeysymToKeycode");
        query = find<int (*)(void*, char*)>("XQueryKeymap");
        close = find<int (*)(void*)>("XCloseDisplay");
        if (open == nullptr || codeOf == nullptr || query == nullptr || close == nullptr) return;
        display = open(nullptr);
        if (display == nullptr) return;
        constexpr unsigned long pageUp = 0xff55, pageDown = 0xff56;
        up = codeOf(display, pageUp);
        down = codeOf(display, pageDown);
    }
    ~Keyboard() {
        if (display != nullptr) close(display);
        if (library != nullptr) dlclose(library);
    }
    Keyboard(const Keyboard&) = delete;
    Keyboard& operator=(const Keyboard&) = delete;

    bool canSee() const noexcept { return display != nullptr; }
    void look() noexcept { query(display, held); }
    bool isUp() const noexcept { return isHeld(up); }
    bool isDown() const noexcept { return isHeld(down); }

private:
    template <class Function>
    Function find(const char* name) const noexcept {
        return reinterpret_cast<Function>(dlsym(library, name));
    }
    bool isHeld(unsigned code) const noexcept { return code != 0 && (held[code / 8] >> (code % 8) & 1) != 0; }

    void *library, *display = nullptr;
    int (*query)(void*, char*) = nullptr;
    int (*close)(void*) = nullptr;
    unsigned up = 0, down = 0;
    char held[32] = {};  // a bit for each key
};
#endif

}  // namespace

std::shared_ptr<PageKeys> PageKeys::shared() {
    static std::mutex mutex;
    static std::weak_ptr<PageKeys> present;
    const std::lock_guard lock(mutex);
    std::shared_ptr<PageKeys> keys = present.lock();
    if (keys == nullptr) {
        keys.reset(new PageKeys);
        present = keys;
    }
    return keys;
}

PageKeys::PageKeys() : thread([this] { watch(); }) {}

PageKeys::~PageKeys() {
    mustStop = true;
    thread.join();
}

void PageKeys::watch() {
    Keyboard keyboard;
    if (!keyboard.canSee()) return;
    bool wasUp = false, wasDown = false;
    while (!mustStop) {
        keyboard.look();
        if (keyboard.isUp() != wasUp) isUpHeld = wasUp = !wasUp;
        if (keyboard.isDown() != wasDown) isDownHeld = wasDown = !wasDown;
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
}

}  // namespace tovex

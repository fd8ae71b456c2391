#include "engine/effects/page_keys.h"

#include <mutex>

#if defined(_WIN32)
#define WIN32_LEAN_AND_MEAN
#include <windows.h>
#elif defined(__APPLE__)
#include <ApplicationServices/ApplicationServices.h>
#else
#include <dlfcn.h>
#include <poll.h>
#endif

#include <chrono>

namespace tovex {
namespace {

#if defined(_WIN32)

/// The system remembers a stroke until the key is queried.
class Keyboard {
public:
    bool canSee() const noexcept { return true; }
    void look(PageKeys& keys) noexcept {
        look(VK_PRIOR, keys.up, isUpHeld);
        look(VK_NEXT, keys.down, isDownHeld);
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }

private:
    /// Like the events of other systems it only tells what changes, so that tests can press the keys, too.
    static void look(int code, PageKey& key, bool& wasHeld) noexcept {
        const SHORT state = GetAsyncKeyState(code);
        const bool isStroke = (state & 1) != 0, isHeld = state < 0;
        if (isStroke) key.move(true);
        if (isStroke || isHeld != wasHeld) key.move(isHeld);
        wasHeld = isHeld;
    }

    bool isUpHeld = false, isDownHeld = false;
};

#elif defined(__APPLE__)

/// Key events would need the user's consent for each host. Reading the state needs none, but it has to be polled often.
class Keyboard {
public:
    bool canSee() const noexcept { return true; }
    void look(PageKeys& keys) noexcept {
        constexpr CGKeyCode pageUp = 0x74, pageDown = 0x79;
        keys.up.move(CGEventSourceKeyState(kCGEventSourceStateHIDSystemState, pageUp));
        keys.down.move(CGEventSourceKeyState(kCGEventSourceStateHIDSystemState, pageDown));
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
};

#else

/// Receives the raw events of the X server, which reach every client that asks for them, through a connection of its
/// own. The libraries are loaded at run time, so that the engine needs no display to be built or to run; without one
/// the keys are up.
class Keyboard {
public:
    Keyboard() : library(dlopen("libX11.so.6", RTLD_LAZY | RTLD_LOCAL)) {
        inputLibrary = dlopen("libXi.so.6", RTLD_LAZY | RTLD_LOCAL);
        if (library == nullptr || inputLibrary == nullptr) return;
        const auto open = find<void* (*)(const char*)>("XOpenDisplay");
        const auto codeOf = find<unsigned char (*)(void*, unsigned long)>("XKeysymToKeycode");
        const auto rootOf = find<unsigned long (*)(void*)>("XDefaultRootWindow");
        const auto socketOf = find<int (*)(void*)>("XConnectionNumber");
        const auto hasExtension = find<int (*)(void*, const char*, int*, int*, int*)>("XQueryExtension");
        const auto askVersion = find<int (*)(void*, int*, int*)>("XIQueryVersion", inputLibrary);
        const auto select = find<int (*)(void*, unsigned long, EventMask*, int)>("XISelectEvents", inputLibrary);
        close = find<int (*)(void*)>("XCloseDisplay");
        countEvents = find<int (*)(void*)>("XPending");
        nextEvent = find<int (*)(void*, Event*)>("XNextEvent");
        getData = find<int (*)(void*, Event*)>("XGetEventData");
        freeData = find<void (*)(void*, Event*)>("XFreeEventData");
        if (!isComplete) return;
        display = open(nullptr);
        if (display == nullptr) return;

        int firstEvent = 0, firstError = 0, major = 2, minor = 1;  // older ones withhold the events during a grab
        if (hasExtension(display, "XInputExtension", &extension, &firstEvent, &firstError) == 0 ||
            askVersion(display, &major, &minor) != 0)
            return;
        constexpr unsigned long pageUp = 0xff55, pageDown = 0xff56;
        up = codeOf(display, pageUp);
        down = codeOf(display, pageDown);
        unsigned char wanted[4] = {};
        for (const int kind : { rawPress, rawRelease }) wanted[kind / 8] |= static_cast<unsigned char>(1 << (kind % 8));
        constexpr int allMasters = 1;
        EventMask mask{ allMasters, sizeof wanted, wanted };
        select(display, rootOf(display), &mask, 1);
        socket = socketOf(display);
    }
    ~Keyboard() {
        if (display != nullptr) close(display);
        for (void* const loaded : { inputLibrary, library })
            if (loaded != nullptr) dlclose(loaded);
    }
    Keyboard(const Keyboard&) = delete;
    Keyboard& operator=(const Keyboard&) = delete;

    bool canSee() const noexcept { return socket >= 0; }
    void look(PageKeys& keys) noexcept {
        while (countEvents(display) > 0) {
            Event event;
            nextEvent(display, &event);
            constexpr int generic = 35;
            if (event.cookie.type != generic || event.cookie.extension != extension) continue;
            if (getData(display, &event) == 0) continue;
            const auto& key = *static_cast<const RawEvent*>(event.cookie.data);
            const auto code = static_cast<unsigned>(key.detail);
            if (code == up) keys.up.move(key.kind == rawPress);
            if (code == down) keys.down.move(key.kind == rawPress);
            freeData(display, &event);
        }
        constexpr int longestMs = 20;  // the owner may be waiting to end
        pollfd waiting{ socket, POLLIN, 0 };
        poll(&waiting, 1, longestMs);
    }

private:
    // As the libraries lay them out in memory.
    struct EventHead {
        int type;
        unsigned long serial;
        int isSent;
        void* display;
        int extension, kind;
    };
    struct Cookie : EventHead {
        unsigned cookie;
        void* data;
    };
    struct RawEvent : EventHead {
        unsigned long time;
        int device, source, detail;
    };
    union Event {
        Cookie cookie;
        long size[24];
    };
    struct EventMask {
        int device, bytes;
        unsigned char* bits;
    };
    static constexpr int rawPress = 13, rawRelease = 14;

    template <class Function>
    Function find(const char* name, void* from = nullptr) noexcept {
        void* const found = dlsym(from != nullptr ? from : library, name);
        isComplete &= found != nullptr;
        return reinterpret_cast<Function>(found);
    }

    void *library, *inputLibrary = nullptr, *display = nullptr;
    bool isComplete = true;
    int (*close)(void*) = nullptr;
    int (*countEvents)(void*) = nullptr;
    int (*nextEvent)(void*, Event*) = nullptr;
    int (*getData)(void*, Event*) = nullptr;
    void (*freeData)(void*, Event*) = nullptr;
    int extension = 0, socket = -1;
    unsigned up = 0, down = 0;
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
    while (keyboard.canSee() && !mustStop) keyboard.look(*this);
}

}  // namespace tovex

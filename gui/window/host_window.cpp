#define JUCE_GUI_BASICS_INCLUDE_XHEADERS 1  // gives access to the display connection that JUCE has open
#include "gui/window/host_window.h"

#if JUCE_LINUX && JUCE_MAJOR_VERSION < 8
#include <juce_events/native/juce_linux_EventLoopInternal.h>
#elif JUCE_LINUX
#include <juce_events/native/juce_EventLoopInternal_linux.h>
#elif JUCE_WINDOWS
#include <windows.h>
#endif

namespace tovex {

#if JUCE_LINUX
namespace {

/// The window that the window manager knows: the one around ours that has a state. 0 before ours lies in one.
Window hostWindowOf(Display* display, Window window) {
    const auto& x11 = *juce::X11Symbols::getInstance();
    const Atom state = x11.xInternAtom(display, "WM_STATE", True);
    for (Window root = 0, parent = 0; window != 0; window = parent != root ? parent : 0) {
        Window* children = nullptr;
        unsigned count = 0;
        if (x11.xQueryTree(display, window, &root, &parent, &children, &count) == 0) return 0;
        if (children != nullptr) x11.xFree(children);
        Atom type = 0;
        int format = 0;
        unsigned long items = 0, rest = 0;
        unsigned char* data = nullptr;
        if (state != 0)
            x11.xGetWindowProperty(display, window, state, 0, 0, False, AnyPropertyType, &type, &format, &items, &rest,
                                   &data);
        if (data != nullptr) x11.xFree(data);
        if (type != 0 || parent == root) return window;
    }
    return 0;
}

/// Calls `visit` with the display and the host's window, if both exist.
template <typename Visit>
void withHostWindow(const juce::Component& component, Visit visit) {
    const auto* const peer = component.getPeer();
    auto* const display = juce::XWindowSystem::getInstance()->getDisplay();
    if (peer == nullptr || display == nullptr) return;
    const juce::XWindowSystemUtilities::ScopedXLock lock;
    const auto own = reinterpret_cast<Window>(peer->getNativeHandle());
    if (const Window host = hostWindowOf(display, own); host != 0 && host != own) visit(display, host);
}

/// Shift and the like as X11's mask, also those that were pressed in another program's window.
unsigned heldKeys(Display* display) {
    Window root = 0, child = 0;
    int x = 0, y = 0;
    unsigned held = 0;
    juce::X11Symbols::getInstance()->xQueryPointer(display, DefaultRootWindow(display), &root, &child, &x, &y, &x, &y,
                                                   &held);
    return held;
}

/// While the keys were the host's, JUCE has missed the release of the Shift key that was held for a click. Until the
/// mouse moves, Escape would count as Shift and Escape.
void noticeReleasedKeys(Display* display) {
    const unsigned held = heldKeys(display);
    using Keys = juce::ModifierKeys;
    const int released = ((held & ShiftMask) == 0 ? Keys::shiftModifier : 0) |
                         ((held & ControlMask) == 0 ? Keys::ctrlModifier : 0) |
                         ((held & Mod1Mask) == 0 ? Keys::altModifier : 0);
    Keys::currentModifiers = Keys::currentModifiers.withoutFlags(released);
}

}  // namespace

void keepErrorsFromHost() {
    auto* const display = juce::XWindowSystem::getInstance()->getDisplay();
    if (display == nullptr) return;
    using Decoder = int (*)(Display*, XErrorEvent*, void*);
    juce::DynamicLibrary x11("libX11.so.6");
    const auto setDecoder = reinterpret_cast<Decoder (*)(Display*, int, Decoder)>(x11.getFunction("XESetWireToError"));
    for (int code = 1; setDecoder != nullptr && code < 256; ++code)
        setDecoder(display, code, [](Display*, XErrorEvent*, void*) { return 0; });  // 0: no handler is to see it
}

void handleWaitingEvents() {
    if (auto* const display = juce::XWindowSystem::getInstance()->getDisplay(); display != nullptr)
        juce::LinuxEventLoopInternal::invokeEventLoopCallbackForFd(
            juce::X11Symbols::getInstance()->xConnectionNumber(display));
}

/// X sends a key to the window under the pointer if that window wants keys, whichever window around it has the focus.
/// JUCE also takes the focus at each click.
void takeKeys(const juce::Component& component, bool wanted) {
    withHostWindow(component, [&](Display* display, Window host) {
        const auto& x11 = *juce::X11Symbols::getInstance();
        const auto own = reinterpret_cast<Window>(component.getPeer()->getNativeHandle());
        constexpr long keys = KeyPressMask | KeyReleaseMask;
        XWindowAttributes now{};
        if (x11.xGetWindowAttributes(display, own, &now) == 0) return;
        const long mask = wanted ? now.your_event_mask | keys : now.your_event_mask & ~keys;
        if (mask != now.your_event_mask) {
            x11.xSelectInput(display, own, mask);
            if (wanted) noticeReleasedKeys(display);
        }
        if (!wanted && component.getPeer()->isFocused()) {
            x11.xSetInputFocus(display, host, RevertToParent, CurrentTime);
            x11.xFlush(display);
        }
    });
}

bool hasHostKeys(const juce::Component& component) {
    bool hasKeys = false;
    withHostWindow(component, [&](Display* display, Window host) {
        Window focused = 0;
        int revert = 0;
        juce::X11Symbols::getInstance()->xGetInputFocus(display, &focused, &revert);
        hasKeys = hostWindowOf(display, focused) == host;  // toolkits may focus a window of their own within it
    });
    return hasKeys;
}

void uncover(const juce::Component& component) {
    auto* const peer = component.getPeer();
    const auto isBlocked = [&] { return component.isCurrentlyBlockedByAnotherModalComponent(); };
    // JUCE itself ends typing in another window too late: it has already looked there for what was clicked here.
    if (isBlocked() && juce::ModifierKeys::currentModifiers.isAnyMouseButtonDown())
        if (auto* const field = juce::Component::getCurrentlyModalComponent();
            !field->isOnDesktop() && field->getPeer() != peer)
            field->inputAttemptWhenModal();
    if (peer != nullptr && !isBlocked()) peer->handleBroughtToFront();  // JUCE would raise what blocks it instead
}

bool passKeyToHost(const juce::Component& component, const juce::KeyPress& key) {
    withHostWindow(component, [&](Display* display, Window host) {
        const auto& x11 = *juce::X11Symbols::getInstance();
        constexpr int pressed = 2, released = 3;           // JUCE undefines the names of these events
        constexpr int isSpecialKey = 0x10000000;           // JUCE's mark on keys that type no character
        constexpr unsigned long firstSpecialKey = 0xff00;  // of the X server
        const int code = key.getKeyCode();
        const auto symbol = static_cast<KeySym>((code & isSpecialKey) != 0 ? (code & 0xff) | firstSpecialKey
                                                                           : static_cast<unsigned long>(code));
        const auto mods = key.getModifiers();
        XEvent event{};
        event.xkey.display = display;
        event.xkey.window = host;
        event.xkey.root = DefaultRootWindow(display);
        event.xkey.same_screen = True;
        event.xkey.keycode = x11.xKeysymToKeycode(display, symbol);
        event.xkey.state = (mods.isShiftDown() ? ShiftMask : 0u) | (mods.isCtrlDown() ? ControlMask : 0u) |
                           (mods.isAltDown() ? Mod1Mask : 0u);
        if (event.xkey.keycode == 0) return;
        for (const int type : { pressed, released }) {
            event.type = type;
            x11.xSendEvent(display, host, True, type == pressed ? KeyPressMask : KeyReleaseMask, &event);
        }
    });
    return true;
}

bool isShiftHeld() {
    auto* const display = juce::XWindowSystem::getInstance()->getDisplay();
    const juce::XWindowSystemUtilities::ScopedXLock lock;
    return display != nullptr && (heldKeys(display) & ShiftMask) != 0;
}

bool hasDeadKey(int number) {
    constexpr KeySym deadGrave = 0xfe50;
    auto* const display = juce::XWindowSystem::getInstance()->getDisplay();
    const juce::XWindowSystemUtilities::ScopedXLock lock;
    return display != nullptr &&
           juce::X11Symbols::getInstance()->xKeysymToKeycode(display, deadGrave + static_cast<KeySym>(number)) != 0;
}

bool isHiddenByHost(const juce::Component& component) {
    const auto* const peer = component.getPeer();
    auto* const display = juce::XWindowSystem::getInstance()->getDisplay();
    if (peer == nullptr || display == nullptr) return false;
    const juce::XWindowSystemUtilities::ScopedXLock lock;
    XWindowAttributes now{};
    const auto own = reinterpret_cast<Window>(peer->getNativeHandle());
    return juce::X11Symbols::getInstance()->xGetWindowAttributes(display, own, &now) != 0 &&
           now.map_state != IsViewable;
}

void raiseFileDialog(const juce::String&) {}

#elif JUCE_WINDOWS

void raiseFileDialog(const juce::String& title) {
    HWND window = nullptr;
    while ((window = FindWindowExW(nullptr, window, nullptr, title.toWideCharPointer())) != nullptr) {
        DWORD process = 0;
        GetWindowThreadProcessId(window, &process);
        if (process != GetCurrentProcessId()) continue;
        SetForegroundWindow(window);
        // Wine only gives it the keyboard. The dialog's thread may be busy with a slow disk, so nobody waits for it.
        SetWindowPos(window, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_ASYNCWINDOWPOS);
    }
}

void keepErrorsFromHost() {}
void handleWaitingEvents() {}

void takeKeys(const juce::Component& component, bool wanted) {
    const auto* const peer = component.getPeer();
    if (!wanted && peer != nullptr && peer->isFocused())
        SetFocus(GetAncestor(static_cast<HWND>(peer->getNativeHandle()), GA_ROOT));
}

bool hasHostKeys(const juce::Component& component) {
    const auto* const peer = component.getPeer();
    return peer != nullptr && GetForegroundWindow() == GetAncestor(static_cast<HWND>(peer->getNativeHandle()), GA_ROOT);
}

void uncover(const juce::Component&) {}

bool passKeyToHost(const juce::Component&, const juce::KeyPress&) {
    return false;
}

bool isShiftHeld() {
    return juce::ModifierKeys::getCurrentModifiersRealtime().isShiftDown();
}

bool hasDeadKey(int) {
    return false;
}

bool isHiddenByHost(const juce::Component& component) {
    const auto* const peer = component.getPeer();
    if (peer == nullptr) return false;
    const auto own = static_cast<HWND>(peer->getNativeHandle());
    return IsWindowVisible(own) == 0 || IsIconic(GetAncestor(own, GA_ROOT)) != 0;
}

#else  // the system offers unused keys to the views around ours by itself

void raiseFileDialog(const juce::String&) {}
void keepErrorsFromHost() {}
void handleWaitingEvents() {}
void takeKeys(const juce::Component&, bool) {}
void uncover(const juce::Component&) {}
bool hasHostKeys(const juce::Component&) {
    return false;  // a click gives them to the view that was clicked, for good
}
bool passKeyToHost(const juce::Component&, const juce::KeyPress&) {
    return false;
}
bool isShiftHeld() {
    return juce::ModifierKeys::getCurrentModifiersRealtime().isShiftDown();
}
bool hasDeadKey(int) {
    return false;
}
bool isHiddenByHost(const juce::Component& component) {
    const auto* const peer = component.getPeer();
    return peer != nullptr && peer->isMinimised();
}

#endif

}  // namespace tovex

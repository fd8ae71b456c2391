#include "tools/host/plugin_file.h"

#if JUCE_LINUX
#include <X11/Xlib.h>
#endif

#include <algorithm>

namespace tovex {

#if JUCE_LINUX
namespace {

bool takesDrops(Display* display, Window window, Atom aware) {
    int count = 0;
    Atom* const properties = XListProperties(display, window, &count);
    const bool isAware = std::find(properties, properties + count, aware) != properties + count;
    if (properties != nullptr) XFree(properties);
    return isAware;
}

bool hasDropTarget(Display* display, Window parent, Atom aware) {
    Window root = 0, above = 0, *children = nullptr;
    unsigned count = 0;
    if (XQueryTree(display, parent, &root, &above, &children, &count) == 0) return false;
    const bool isFound = std::any_of(children, children + count, [=](Window child) {
        return takesDrops(display, child, aware) || hasDropTarget(display, child, aware);
    });
    if (children != nullptr) XFree(children);
    return isFound;
}

}  // namespace

/// The connection stays open: an X server resets when its last client disconnects, and would lose the atoms.
void prepareScreen() {
    Display* const display = XOpenDisplay(nullptr);
    if (display == nullptr) return;
    for (const char* name :
         { "WM_PROTOCOLS", "WM_TAKE_FOCUS", "WM_DELETE_WINDOW", "WM_CHANGE_STATE", "WM_STATE", "_NET_WM_PING",
           "_NET_WM_PID", "_NET_WM_STATE", "_NET_WM_STATE_HIDDEN", "_NET_WM_WINDOW_TYPE", "_MOTIF_WM_HINTS" })
        XInternAtom(display, name, False);
}

/// Other programs search for a drop target from the outermost window inwards. JUCE marks the host's own window as one,
/// too, so this removes the mark.
bool passDropsOn(void* nativeHandle) {
    Display* const display = XOpenDisplay(nullptr);
    if (display == nullptr) return true;
    const auto outer = static_cast<Window>(reinterpret_cast<std::uintptr_t>(nativeHandle));
    const Atom aware = XInternAtom(display, "XdndAware", False);
    const bool hasTarget = hasDropTarget(display, outer, aware);
    if (hasTarget) XDeleteProperty(display, outer, aware);
    XCloseDisplay(display);
    return hasTarget;
}

#else

void prepareScreen() {}

bool passDropsOn(void*) {
    return true;  // the system itself finds the innermost window that accepts drops
}

#endif

}  // namespace tovex

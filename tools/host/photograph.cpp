#include "tools/host/plugin_file.h"

#if JUCE_LINUX
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#endif

namespace tovex {

juce::Image photographWindow(void* nativeHandle) {
#if JUCE_LINUX
    Display* const display = XOpenDisplay(nullptr);
    if (display == nullptr || nativeHandle == nullptr) return {};
    const auto window = static_cast<Window>(reinterpret_cast<std::uintptr_t>(nativeHandle));
    juce::Image picture;
    XWindowAttributes attributes{};
    if (XGetWindowAttributes(display, window, &attributes) != 0) {
        if (XImage* const seen = XGetImage(display, window, 0, 0, static_cast<unsigned>(attributes.width),
                                           static_cast<unsigned>(attributes.height), AllPlanes, ZPixmap)) {
            picture = juce::Image(juce::Image::RGB, attributes.width, attributes.height, false);
            for (int y = 0; y < attributes.height; ++y)
                for (int x = 0; x < attributes.width; ++x)
                    picture.setPixelAt(x, y,
                                       juce::Colour(0xff000000u | static_cast<juce::uint32>(XGetPixel(seen, x, y))));
            XDestroyImage(seen);
        }
    }
    XCloseDisplay(display);
    return picture;
#else
    juce::ignoreUnused(nativeHandle);
    return {};
#endif
}

}  // namespace tovex

#include "tools/host/plugin_file.h"

#if JUCE_LINUX
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#elif JUCE_WINDOWS
#include <windows.h>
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
#elif JUCE_WINDOWS
    const auto window = static_cast<HWND>(nativeHandle);
    RECT area{};
    GetClientRect(window, &area);
    const int width = area.right, height = area.bottom;
    if (width <= 0 || height <= 0) return {};
    BITMAPINFO format{};
    format.bmiHeader = { sizeof(BITMAPINFOHEADER), width, -height, 1, 32, BI_RGB, 0, 0, 0, 0, 0 };
    void* pixels = nullptr;
    const HDC shown = GetDC(window), memory = CreateCompatibleDC(shown);
    const HBITMAP bitmap = CreateDIBSection(shown, &format, DIB_RGB_COLORS, &pixels, nullptr, 0);
    const auto previous = SelectObject(memory, bitmap);
    BitBlt(memory, 0, 0, width, height, shown, 0, 0, SRCCOPY);
    GdiFlush();
    juce::Image picture(juce::Image::RGB, width, height, false);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            picture.setPixelAt(x, y,
                               juce::Colour(0xff000000u | static_cast<const juce::uint32*>(pixels)[y * width + x]));
    SelectObject(memory, previous);
    DeleteObject(bitmap);
    DeleteDC(memory);
    ReleaseDC(window, shown);
    return picture;
#else
    juce::ignoreUnused(nativeHandle);
    return {};
#endif
}

}  // namespace tovex

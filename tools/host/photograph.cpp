/*
 * Copies the pixels of a window from the screen into a JUCE image, through Xlib on Linux and GDI
 * on Windows. A null handle stands for the whole screen on both. Elsewhere, or when the window
 * can't be measured, the result is a null image, so callers have to check it. Each branch releases
 * its system resources before it returns the picture.
 */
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
    // This connection is separate from JUCE's own, and every path below reaches XCloseDisplay.
    Display* const display = XOpenDisplay(nullptr);
    if (display == nullptr) return {};
    const auto window = nativeHandle != nullptr ? static_cast<Window>(reinterpret_cast<std::uintptr_t>(nativeHandle))
                                                : DefaultRootWindow(display);
    juce::Image picture;
    XWindowAttributes attributes{};
    if (XGetWindowAttributes(display, window, &attributes) != 0) {
        // Parts of the window beyond the edge of the screen have no pixels.
        int left = 0, top = 0;
        Window child = 0;
        // The position in the attributes is relative to the parent window, so the origin is
        // translated to the root window to find where it lies on the screen.
        XTranslateCoordinates(display, window, attributes.root, 0, 0, &left, &top, &child);
        // The rectangle is clipped in screen coordinates, then moved back into the window's. A
        // window 800 wide at left -100 shows 0 to 700 on the screen, which becomes x 100 and width
        // 700 within the window.
        const auto seen = juce::Rectangle(left, top, attributes.width, attributes.height)
                              .getIntersection({ WidthOfScreen(attributes.screen), HeightOfScreen(attributes.screen) })
                              .translated(-left, -top);
        XImage* const image = seen.isEmpty() ? nullptr
                                             : XGetImage(display, window, seen.getX(), seen.getY(),
                                                         static_cast<unsigned>(seen.getWidth()),
                                                         static_cast<unsigned>(seen.getHeight()), AllPlanes, ZPixmap);
        if (image != nullptr) {
            picture = juce::Image(juce::Image::RGB, seen.getWidth(), seen.getHeight(), false);
            // The low 24 bits of a pixel are taken as red, green and blue, and full opacity is
            // added.
            for (int y = 0; y < seen.getHeight(); ++y)
                for (int x = 0; x < seen.getWidth(); ++x)
                    picture.setPixelAt(x, y,
                                       juce::Colour(0xff000000u | static_cast<juce::uint32>(XGetPixel(image, x, y))));
            XDestroyImage(image);
        }
    }
    XCloseDisplay(display);
    return picture;
#elif JUCE_WINDOWS
    const auto window = static_cast<HWND>(nativeHandle);
    // JUCE paints on the screen's vertical sync, which Wine doesn't provide.
    RedrawWindow(window, nullptr, nullptr, RDW_INVALIDATE | RDW_UPDATENOW | RDW_ALLCHILDREN);
    RECT area{};
    // GetClientRect needs a real window, unlike GetDC, which takes null for the screen. The
    // rectangle starts at 0, so right and bottom are the size.
    GetClientRect(window != nullptr ? window : GetDesktopWindow(), &area);
    const int width = area.right, height = area.bottom;
    // Nothing has been acquired yet, so there is nothing to release here.
    if (width <= 0 || height <= 0) return {};
    BITMAPINFO format{};
    // The negative height puts the top row first. With 32 bits per pixel the rows have no padding,
    // so a pixel is found at y * width + x.
    format.bmiHeader = { sizeof(BITMAPINFOHEADER), width, -height, 1, 32, BI_RGB, 0, 0, 0, 0, 0 };
    void* pixels = nullptr;
    const HDC shown = GetDC(window), memory = CreateCompatibleDC(shown);
    // The bitmap owns the memory behind pixels, which is valid only until DeleteObject.
    const HBITMAP bitmap = CreateDIBSection(shown, &format, DIB_RGB_COLORS, &pixels, nullptr, 0);
    const auto previous = SelectObject(memory, bitmap);
    BitBlt(memory, 0, 0, width, height, shown, 0, 0, SRCCOPY);
    // GDI may batch its drawing, so the copy must be flushed before the memory is read directly.
    GdiFlush();
    juce::Image picture(juce::Image::RGB, width, height, false);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            picture.setPixelAt(x, y,
                               juce::Colour(0xff000000u | static_cast<const juce::uint32*>(pixels)[y * width + x]));
    // A bitmap can't be deleted while it is selected into a device context, so the previous one
    // goes back first.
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

// A window without a display, and the mouse over it. JUCE turns what the mouse does into the events of components, with
// their order and their counts of clicks: a test that calls mouseDown() itself only repeats its own assumptions about
// them.
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex::test {

class SystemMouse : private juce::Component {
public:
    SystemMouse(juce::Component& content, int width, int height) {
        setLookAndFeel(&cursors);
        setSize(width, height);
        content.setSize(width, height);
        addAndMakeVisible(content);
        setVisible(true);
        addToDesktop(0);
    }
    ~SystemMouse() override {
        removeFromDesktop();
        setLookAndFeel(nullptr);
    }

    using Point = juce::Point<float>;  // in the content
    using Keys = juce::ModifierKeys;

    void moveTo(Point newPlace) {
        place = newPlace;
        send(Keys::currentModifiers.withoutMouseButtons());
    }
    void press(Keys button = Keys::leftButtonModifier) { send(button); }
    void release() { send({}); }
    void click(Point at, int times = 1, Keys button = Keys::leftButtonModifier) {
        moveTo(at);
        for (int i = 0; i < times; ++i) {
            press(button);
            release();
        }
    }
    void drag(std::initializer_list<Point> way) {
        moveTo(*way.begin());
        press();
        for (const Point& at : way) dragTo(at);
        release();
    }
    void dragTo(Point at) {  // after a press
        place = at;
        send(Keys::leftButtonModifier);
    }
    /// One event; up is above 0.
    void wheel(float way) {
        getPeer()->handleMouseWheel(mouse, place, timeMs += stepMs, { 0.0f, way, false, false, false });
    }
    /// Waits long enough for the next click not to count as part of a double-click.
    void rest() { timeMs += 2 * juce::MouseEvent::getDoubleClickTimeout(); }

    juce::RectangleList<int> stale;  // has to be drawn again

private:
    class Window : public juce::ComponentPeer {
    public:
        using ComponentPeer::ComponentPeer;
        void* getNativeHandle() const override { return nullptr; }
        void setVisible(bool) override {}
        void setTitle(const juce::String&) override {}
        void setBounds(const juce::Rectangle<int>&, bool) override {}
        juce::Rectangle<int> getBounds() const override { return component.getLocalBounds(); }
        Point localToGlobal(Point at) override { return at; }
        Point globalToLocal(Point at) override { return at; }
        void setMinimised(bool) override {}
        bool isMinimised() const override { return false; }
        void setFullScreen(bool) override {}
        bool isFullScreen() const override { return false; }
        bool isShowing() const { return true; }  // JUCE 8 demands it, 7 doesn't know it
        void setIcon(const juce::Image&) override {}
        bool contains(juce::Point<int> at, bool) const override { return component.getLocalBounds().contains(at); }
        OptionalBorderSize getFrameSizeIfPresent() const override { return {}; }
        juce::BorderSize<int> getFrameSize() const override { return {}; }
        bool setAlwaysOnTop(bool) override { return true; }
        void toFront(bool) override {}
        void toBehind(ComponentPeer*) override {}
        bool isFocused() const override { return true; }
        void grabFocus() override {}
        void repaint(const juce::Rectangle<int>& area) override {
            static_cast<SystemMouse&>(component).stale.add(area);
        }
        void performAnyPendingRepaintsNow() override {}
        void setAlpha(float) override {}
        juce::StringArray getAvailableRenderingEngines() override { return {}; }

    private:
        void textInputRequired(juce::Point<int>, juce::TextInputTarget&) override {}
    };
    /// Showing any other cursor needs a display.
    struct OneCursor : juce::LookAndFeel_V4 {
        juce::MouseCursor getMouseCursorFor(juce::Component&) override { return juce::MouseCursor::NormalCursor; }
    };

    juce::ComponentPeer* createNewPeer(int style, void*) override { return new Window(*this, style); }
    void send(Keys buttons) {
        Keys::currentModifiers = Keys::currentModifiers.withoutMouseButtons().withFlags(buttons.getRawFlags());
        getPeer()->handleMouseEvent(mouse, place, Keys::currentModifiers, 0.0f, 0.0f, timeMs += stepMs);
    }

    static constexpr auto mouse = juce::MouseInputSource::InputSourceType::mouse;
    static constexpr int stepMs = 20;
    OneCursor cursors;
    Point place;
    juce::int64 timeMs = juce::Time::currentTimeMillis();
};

}  // namespace tovex::test

// Two bars with held peaks, for the input or the output.
#pragma once

#include "gui/window/animation.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <array>

namespace tovex {

/// How the bars rise at once and fall slowly.
struct MeterBallistics {
    struct Side {
        float level = 0.0f;    // the latest peaks, falling by a fifth per second
        float display = 0.0f;  // the bar, 0..1
        float clip = 0.0f;     // the lamp: 1 at full scale, off two seconds later
        float peakDb = -180.0f;
    };
    std::array<Side, 2> sides;
    float hold = 0.0f;  // both readings stay until it has run out

    void deliver(float left, float right) noexcept;  // peaks as gains; anything above full scale counts as that
    void step(float seconds) noexcept;
    bool isAtRest() const noexcept;
};

class KELO_VUMETER : public juce::Component {
public:
    enum { input, output };
    explicit KELO_VUMETER(int channel);

    /// Peaks since the last report, as gains.
    void setLevels(float left, float right);
    void setHostStopped(bool stopped);

    bool expanded = false;  // readings show without the pointer

    void paint(juce::Graphics& g) override;
    void mouseEnter(const juce::MouseEvent&) override;
    void mouseExit(const juce::MouseEvent&) override;
    void mouseDown(const juce::MouseEvent&) override;

private:
    /// Everything that affects a pixel. While it stays the same, nothing is painted.
    struct Look {
        std::array<int, 2> barPixels{}, clip{}, peakTenthDb{};
        int readings = 0;
        bool operator==(const Look&) const = default;
    };
    Look look() const;
    bool isAtRest() const;
    void frame(float seconds);
    void paintScale(juce::Graphics& g, float readings) const;

    const int channel;
    bool hostStopped = false, hovered = false;
    MeterBallistics meter;
    Fade hover{ .rise = 1.8f, .fall = 1.8f };
    Look painted;
    FrameTicks ticks;
};

}  // namespace tovex

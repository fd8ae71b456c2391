// Two bars with held peaks, for the sound that comes in or goes out.
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

class KELO_VUMETER : public juce::Component {
public:
    enum { input, output };
    explicit KELO_VUMETER(int channel);

    /// Peaks since the last report, as gains.
    void setLevels(float left, float right);
    void setHostStopped(bool stopped);

    bool expanded = false;  // readings show without the pointer

private:
    const int channel;
};

}  // namespace tovex

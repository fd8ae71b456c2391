// A knob of the dark panels: drag, wheel, double-click.
#pragma once

#include "engine/chain/command.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace tovex {

/// What a knob shows and changes. Values run 0..1.
struct KELO_SG_KNOB_VALUE {
    float value = 0.0f;       // where the user has put it: the pointer
    float shownValue = 0.0f;  // what the engine makes of it: the ring
    float defaultValue = 0.0f;
    int arcStyle = 0;  // 0 the ring begins at the left end, 1 at the top, else there is none
};

class KELO_SG_KNOB : public juce::Component, public POST_COMMAND {
public:
    /// What the parent hears, as command messages.
    enum Message { moved, pressed, released };

    KELO_SG_KNOB_VALUE* valueRecord = nullptr;  // the owner's; set it before the knob is shown
    bool highlighted = false;
    bool wheelEnabled = false;      // by preference
    bool hideCursorOnDrag = false;  // by preference
    bool arcColourCustom = false;
    juce::Colour arcColour;

    // While one of these holds, the knob belongs to the hand: push no value from outside into its record.
    bool dragging = false;
    float wheelHold = 0.0f;  // above 0 while the wheel is turning
    float lastDragValue = 0.0f;
};

}  // namespace tovex

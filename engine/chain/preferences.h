// The user's 24 switches: one small file each, shared by every instance on the machine.
#pragma once

#include <juce_core/juce_core.h>

namespace tovex {

struct Preference {
    // clang-format off
    enum {
        escapeCloses, fastest, midiToNote, showClicks, midiPresets, fullGraphics, openGl, mouseWheel,
        latency, waveforms, hideMouse, exportFolder, glowingPoint, fastAnimation, halfGlow, autoOptimize,
        invertZoom, showRouting, contrastLabels, rightClickMenu, noteToHost, midiOut, wheelOpensEditor, revealRecording,
        count,
    };
    // clang-format on
};

/// False for an unknown index. The export folder counts as on when it isn't the desktop.
bool readPreference(int index);

/// The value that is now in force. `folder` is used by the export folder alone, which falls back to the desktop when
/// there is no such folder. A file that can't be written leaves the old value for the next start.
bool writePreference(int index, bool on, const juce::String& folder);

/// The height at which the last window of any instance was left, 0 if there is none.
int readWindowHeight();
void writeWindowHeight(int height);

/// The export folder for its index, nothing for every other.
juce::String _get_ZARN_Preference_text(int index);

}  // namespace tovex

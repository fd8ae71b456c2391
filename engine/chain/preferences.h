// The user's switches: one small file each, shared by every instance on the machine. A new one is a name here and a row
// in preferences.cpp, in the same place.
#pragma once

#include <juce_core/juce_core.h>

#include <span>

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

struct PreferenceRow {
    struct Cell {
        int row = -1, column = -1;
    };

    int preference;
    const char* file;
    bool initial;
    const char *label, *help;
    Cell cell = {};  // in the settings; without one it is kept in its file and never offered
};

std::span<const PreferenceRow> preferenceRows() noexcept;  // by Preference

/// False for an unknown index. The export folder counts as on when it isn't the desktop.
bool readPreference(int index);

/// Returns the value that is now in force. `folder` is used by the export folder alone, which falls back to the desktop
/// when there is no such folder. A file that can't be written leaves the old value for the next start.
bool writePreference(int index, bool on, const juce::String& folder);

/// The height at which the last window of any instance was left, 0 if there is none.
int readWindowHeight();
void writeWindowHeight(int height);

/// The export folder for its index, an empty text for any other.
juce::String _get_ZARN_Preference_text(int index);

}  // namespace tovex

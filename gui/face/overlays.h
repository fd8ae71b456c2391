// What lies over the whole face for a while: MIDI learn, messages over a dropped file, a line of help, the about box.
#pragma once

#include "engine/chain/host_param.h"
#include "gui/face/painting.h"

namespace tovex {

/// What is dragged over the window.
enum class Drop { none, update, pack, preset };

namespace face {

struct Learning {
    bool isOn = false;
    float level = 0.0f;
    float title = 0.0f;  // falls from 1 while the words are shown
    int waiting = -1;    // the control that waits for a controller
    float phase = 0.0f;  // of its pulse, in radians
    std::vector<MIDIMAP_Structure> map;

    juce::Image tint;  // over everything that can't be learnt, in the picture's size
};
void paintLearning(const Canvas& canvas, const Model& model, Learning& learning, int hovered);

void paintDrop(const Canvas& canvas, Drop kind, const juce::String& name, float level);
void paintHelpLine(const Canvas& canvas, const juce::String& text, float level);
void paintAbout(const Canvas& canvas, float level);

}  // namespace face
}  // namespace tovex

// MIDI learn and the MIDI map.
#pragma once

#include "engine/shapes/sg.h"

namespace tovex::report {

/// Payload: std::vector<MIDIMAP_Structure>, attached outside the audio thread.
struct MidiMap {
    static constexpr int code = 561;
    bool isLearning = false;
    bool keepsMap = false;  // when presets are loaded
    bool asksToKeep = false;
};

struct MidiActivity {
    static constexpr int code = 562;
};

}  // namespace tovex::report

namespace tovex::command {

struct SetLearnMode {
    static constexpr int code = 1024;
    bool isOn = false;
    bool wantsMap = false;  // as an answer
};

/// Binds the control to the next controller that moves, or removes its binding. Neither: stops waiting.
struct LearnControl {
    static constexpr int code = 1025;
    SG_ID generator = {};
    int hostParam = 0;  // place in HOST_PARAMS
    bool forgets = false, learns = false;
};

struct ForgetMidiMap {
    static constexpr int code = 1026;
};

struct KeepMidiMap {
    static constexpr int code = 1027;
    bool isOn = false;
};

struct SetLearnPanelFlag {
    static constexpr int code = 1028;
    bool isOn = false;
};

struct SetLearnPanelValue {
    static constexpr int code = 1029;
    int value = 0;
};

/// The present map becomes the one that new instances start with.
struct StoreDefaultMidiMap {
    static constexpr int code = 1030;
};

}  // namespace tovex::command

// The effect modules that exist. The catalogue of effects, value texts, tests and benchmarks walk these rows.
#pragma once

#include "engine/dsp/framework/module.h"

#include <memory>
#include <span>

namespace kqv::pi {

/// What a module needs of the slot that runs it, beyond the common frame.
struct ModuleNeeds {
    bool runsWhileDry = false;             // its tail, its sweep or its voices go on while Dry/Wet rests at 0
    bool isMeasuring = false;              // goes on measuring while it isn't heard, so its controls still count
    bool isCleared = false;                // the slot's Clear_Buffers reaches the module
    bool entersSoftly = false;             // begins empty: a sound that set in at once there would click in its echoes
    std::span<const int> exactSwitches{};  // controls that act at the very sample where they rise, not once a slice
    bool leavesOffset = false;             // its curve is uneven, and it doesn't remove what this adds to the sound
    float gain = 1.0f;                     // of the module's output
    int lateSamples = 0;                   // how much later than its input it sounds
    int fineSwitch = -1, fineSamples = 0;  // the same while this switch is on
};

struct ModuleRow {
    int type;  // of the effect that the module belongs to
    std::unique_ptr<piapi::PluginInterface> (*make)(piapi::HostInterface&);
    std::unique_ptr<piapi::PluginDescInterface> (*describe)();
    ModuleNeeds needs = {};
};

std::span<const ModuleRow> moduleList() noexcept;

/// Null when the type has no module.
const ModuleRow* findModule(int type) noexcept;

}  // namespace kqv::pi

// Windows, instances and hosts share the preset folder. Whoever has looked whether a file is still the one that he
// means holds this until he has renamed or replaced it: for moments, never while he writes.
#pragma once

#include <juce_core/juce_core.h>

#include <mutex>

namespace tovex {

class PresetFolderLock {
public:
    PresetFolderLock() : thread(mutex()), process("ZARN Tovex presets " + juce::SystemStats::getLogonName()) {
        constexpr int longestWaitMs = 1000;  // an instance that hangs must not hold up the others
        process.enter(longestWaitMs);
    }

private:
    static std::mutex& mutex() {
        static std::mutex shared;
        return shared;
    }

    std::scoped_lock<std::mutex> thread;
    juce::InterProcessLock process;  // gives way when it is destroyed
};

}  // namespace tovex

// Windows, instances and hosts share the preset folder. Hold this lock from the check that a file is still the expected
// one until it has been renamed or replaced: only for moments, never while writing.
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
    juce::InterProcessLock process;  // released when it is destroyed
};

}  // namespace tovex

// Gives a program its own home folder, which is deleted when it ends. Effects record to the desktop, so every program
// that plays them without a listener includes this.
#pragma once

#include "engine/dsp/toolbox/paths.h"

#include <cstdlib>

namespace tovex::test {

class TemporaryHome {
public:
    TemporaryHome() : folder(juce::File::createTempFile("home")) {
        if (folder.createDirectory().failed()) std::abort();
        Paths::moveTo(folder);
    }
    ~TemporaryHome() { folder.deleteRecursively(); }
    TemporaryHome(const TemporaryHome&) = delete;
    TemporaryHome& operator=(const TemporaryHome&) = delete;

    const juce::File folder;
};

inline const TemporaryHome temporaryHome;

}  // namespace tovex::test

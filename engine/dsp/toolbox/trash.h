// The trash of the system, from which a file manager can put things back.
#pragma once

namespace juce {
class File;
}

namespace tovex {

/// For a file or a folder. False when it couldn't be moved.
[[nodiscard]] bool moveToTrash(const juce::File& file);

}  // namespace tovex

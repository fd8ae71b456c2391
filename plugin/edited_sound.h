// The sound at one moment, and the preset that it belongs to: whatever plays by the time it is written, no other
// preset's file gets it.
#pragma once

#include "engine/chain/preset.h"
#include "engine/chain/preset_trailer.h"
#include "engine/dsp/toolbox/files.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace tovex {

struct SoundCopy {
    explicit SoundCopy(const Engine_FX_Chain& chain);  // [gate]

    /// What the file is to contain. Without automation, controls that a playing host moved last keep the positions that
    /// the file has now. [outside]
    std::string presetText(const juce::File& file, PresetMarks marks, bool hasAutomation) const;

    const int sound;  // see EditorSession::LOADS
    const juce::String name;
    const FileStamp file;
    const bool isFavourite;
    const Origin origin;

private:
    const PresetSnapshot snapshot;
    const std::vector<int> automated;
    const juce::String product;
};

/// How an auto-save ended. `file` is where the sound is now.
struct AutoSaved {
    enum { done, missing, failed } result = missing;  // missing: the preset has been deleted, so nothing was written
    juce::File file{};
    FileStamp stamp{};
};
/// Saves an edited sound in its preset's own file. If another window or program has saved there meanwhile, both are
/// kept, and what a project's sound replaces can be taken back from the trash. [outside]
AutoSaved saveInPlace(const SoundCopy& edited);

/// Saves sounds that have already given way to others, and keeps what finds no room until there is some. Belongs to the
/// service thread.
class LateSaves {
public:
    using Save = std::function<bool(const SoundCopy& edited)>;
    explicit LateSaves(Save function) : save(std::move(function)) {}
    ~LateSaves() { tryAgain(); }

    void add(std::unique_ptr<SoundCopy> edited);
    /// Call it before a preset is read or saved: it may be the same one.
    void tryAgain();

private:
    const Save save;
    std::vector<std::unique_ptr<SoundCopy>> unsaved;
};

}  // namespace tovex

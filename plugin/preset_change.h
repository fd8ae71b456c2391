// A preset chosen while the sound runs: the old sound plays until the new preset has been read, fades out, and the new
// one fades in at once.
#pragma once

#include "engine/chain/preset.h"
#include "engine/chain/preset_file.h"
#include "engine/dsp/toolbox/files.h"

#include <memory>
#include <optional>

namespace tovex {

/// A preset with all that applying it needs, read outside. What the engine had before leaves it with this object.
struct PresetLoad {
    PresetError error = PresetError::none;
    std::unique_ptr<PreparedPreset> preset;  // null when there was an error
    UserLocks locks{};
    std::optional<std::vector<MIDIMAP_Structure>> defaultMidiMap;

    // What the window is told once it sounds.
    CommandText name;
    bool isFavourite = false;
    FileStamp file;
    int ticket = 0;

    void applyTo(Engine_FX_Chain& chain) noexcept;  // [audio]
};

class PresetChange {
public:
    void prepare(double sampleRate) noexcept;

    /// A preset has been chosen and is being read. It follows by `deliver`; the number tells which request it answers.
    /// [audio]
    int begin() noexcept;
    /// The old sound begins to fade. A late answer to an earlier request is given back, and so is one without a preset:
    /// the old sound stays. [gate]
    std::unique_ptr<PresetLoad> deliver(int request, std::unique_ptr<PresetLoad> load) noexcept;
    bool isWaiting() const noexcept { return isAwaited; }

    /// One slice of the finished sound. Returns the load once it has been applied, for another thread to free. [audio]
    std::unique_ptr<PresetLoad> process(Engine_FX_Chain& chain, float* left, float* right, int samples) noexcept;
    /// Applies a delivered preset at once: the project is being saved and must hold what the user chose. [gate]
    std::unique_ptr<PresetLoad> finish(Engine_FX_Chain& chain) noexcept;
    /// The number of a choice that comes without a fade: a preset called by MIDI, or a restored project. Reading the
    /// file takes a while, and whatever the user chooses meanwhile has a higher number. [audio, gate]
    int announce() noexcept { return ++choices; }
    bool isCurrent(int choice) const noexcept { return choice == current; }
    /// False when something chosen later has come first. [gate]
    bool isNewest(int choice) const noexcept { return choice > current; }
    /// The announced choice takes the place of a preset that was on its way. [gate]
    std::unique_ptr<PresetLoad> cancelFor(int choice) noexcept;

private:
    static constexpr double fadeSeconds = 1.0 / 23.0;

    std::unique_ptr<PresetLoad> next;  // sounds when the old sound has faded out
    bool isAwaited = false;            // the current choice is still being read
    int choices = 0;                   // so far
    int current = 0;                   // the choice that sounds or is on its way
    float gain = 1.0f, gainStep = 0.0005f;
};

}  // namespace tovex

// A preset chosen while sound is playing: the old sound plays on until the new preset has been read, then fades out,
// and the new one fades in at once.
#pragma once

#include "engine/chain/preset.h"
#include "engine/chain/preset_file.h"
#include "engine/dsp/toolbox/files.h"

#include <memory>
#include <optional>

namespace tovex {

/// A preset and all that is needed to apply it, read outside the gate. Afterwards it holds what the engine had before,
/// to be freed by another thread.
struct PresetLoad {
    PresetError error = PresetError::none;
    std::unique_ptr<PreparedPreset> preset;  // null when there was an error
    UserLocks locks{};
    std::optional<std::vector<MIDIMAP_Structure>> defaultMidiMap;
    int call = 0;  // by MIDI, see PresetState::lastCall; 0 = chosen by hand

    // For the window, once the preset sounds
    CommandText name;
    bool isFavourite = false;
    FileStamp file;
    int ticket = 0;

    void applyTo(Engine_FX_Chain& chain) noexcept;  // [audio]
};

class PresetChange {
public:
    /// A new sound begins: what is still on its way in applies at once, and nothing fades. [gate]
    std::unique_ptr<PresetLoad> prepare(Engine_FX_Chain& chain, double sampleRate) noexcept;

    /// A preset has been chosen and is being read. Returns the request's number, to be passed to `deliver`. [audio]
    int begin() noexcept;
    /// The old sound begins to fade. A late answer to an earlier request is handed back, and so is one without a
    /// preset, in which case the old sound stays. [gate]
    std::unique_ptr<PresetLoad> deliver(int request, std::unique_ptr<PresetLoad> load) noexcept;
    bool isWaiting() const noexcept { return isAwaited; }

    /// One slice of the finished sound. Returns the load once it has been applied, for another thread to free. [audio]
    std::unique_ptr<PresetLoad> process(Engine_FX_Chain& chain, float* left, float* right, int samples) noexcept;
    /// Applies a delivered preset at once: the project is being saved and must hold what the user chose. [gate]
    std::unique_ptr<PresetLoad> finish(Engine_FX_Chain& chain) noexcept;
    /// Returns the number of a choice that is applied without this fade: a preset called by MIDI, or a restored
    /// project. Reading the file takes a while; what the user chooses meanwhile gets a higher number. [audio, gate]
    int announce() noexcept { return ++choices; }
    bool isCurrent(int choice) const noexcept { return choice == current; }
    /// False if something chosen later has already taken its place. [gate]
    bool isNewest(int choice) const noexcept { return choice > current; }
    /// The announced choice replaces a preset that was still on its way. [gate]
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

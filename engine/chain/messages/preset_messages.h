// Presets: loading, saving, and what the preset panel shows.
#pragma once

#include "engine/dsp/toolbox/files.h"

namespace tovex {
enum class PresetError;
}

namespace tovex::report {

// The browser recognises an answer by its ticket: the command's own, or 0 for what it hasn't asked for.

/// Text: the preset's name, as in PresetLoaded.
struct PresetSaved {
    static constexpr int code = 509;
    int ticket = 0;  // 0: by an auto-save session
    int sound = 0;   // see EditorSession::LOADS; another one may sound by now. 0: a copy, so its name hasn't changed
    bool isFavourite = false;
    bool isEdited = false;  // since it was written
};

/// The browser has to read its list again. Text: the path of a file that is new there, or has another mark.
struct PresetAdded {
    static constexpr int code = 510;
};

/// The preset that sounds from now on. Text: its name with its pack in front, "Stage/Haze".
struct PresetLoaded {
    static constexpr int code = 513;
    int ticket = 0;
    int sound = 0;  // see EditorSession::LOADS
    bool isFavourite = false;
    bool isKept = false;  // another one was asked for, but not loaded
};

struct FactoryPresetsInstalled {
    static constexpr int code = 508;
    int failures = 0;  // presets that could not be written
};

struct PresetNotLoaded {
    static constexpr int code = 527;
    int ticket = 0;
    PresetError error = {};
};

/// Text: the preset's name, if an auto-save session wanted to save it.
struct PresetNotSaved {
    static constexpr int code = 538;
    int ticket = 0;
    bool isTaken = false;  // ask whether to replace the file. Payload: the sound, which may be gone by the answer
    bool isGone = false;   // the sound that was meant doesn't play any more
};

/// Text: the preset's name.
struct PresetPanel {
    static constexpr int code = 541;
    int sound = 0;  // see EditorSession::LOADS
    bool isEdited = false, isFavourite = false, isHelpOpen = false, isSettingsOpen = false, isLearning = false;
    int meterLayout = 0;
    int lockMode = 0;  // -1 = off, 0 to 2 = lock levels, 3 = the user's own
};

/// What sounds is no longer what its file holds.
struct PresetEdited {
    static constexpr int code = 515;
};

/// The same, but so far only a host or a MIDI controller has changed it.
struct PresetMoved {
    static constexpr int code = 540;
};

// --- Snapshots of shapes, from which a new morph is made

struct SnapshotsShown {
    static constexpr int code = 577;
    int last = -1;  // -1 = none
};

/// Payload: KELO_SHAPE_Store
struct SnapshotSet {
    static constexpr int code = 578;
    int snapshot = 0;
};

}  // namespace tovex::report

namespace tovex::command {

/// Updates the host's parameters to what a preset has set.
struct UpdateHostParameters {
    static constexpr int code = 1009;
};

/// Text: the file. The preset's name and favourite mark are taken from it.
struct LoadPreset {
    static constexpr int code = 1010;
    int ticket = 0;
    int request = 0;  // filled in by the engine
};

/// Text: the file's full path. Outside the preset folder it becomes a copy: what sounds keeps its name and stays
/// edited. None = the preset's own file, which is renewed if it is still as this preset was loaded or saved.
/// Payload: after a question, the one of PresetNotSaved.
struct SavePreset {
    static constexpr int code = 1011;
    int ticket = 0;
    int sound = 0;  // see EditorSession::LOADS: no other one is saved. 0 = whichever plays
    bool isFavourite = false;
    bool mayReplace = true;  // what else has this name. If not, ask the player: see PresetNotSaved::isTaken
};

/// The window has found, marked or moved the file of this sound. Text: the preset's new name, if it was moved.
struct SetPresetFile {
    static constexpr int code = 1031;
    int sound = 0;  // see EditorSession::LOADS
    FileStamp before = {}, after = {};
};

/// Until this is switched off, an edited sound is saved in its preset's file before another one takes its place.
struct SetAutoSave {
    static constexpr int code = 1008;
    bool isOn = false;
};

struct SetPresetEdited {
    static constexpr int code = 1035;
    bool isEdited = false;
};

struct SetPresetFavourite {
    static constexpr int code = 1036;
    bool isFavourite = false;
};

struct InstallFactoryPresets {
    static constexpr int code = 1082;
};

struct SetPresetLock {
    static constexpr int code = 1038;
    int lockMode = 0;  // as in report::PresetPanel
};

}  // namespace tovex::command

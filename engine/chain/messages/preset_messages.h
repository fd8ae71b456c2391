// Presets: loading, saving, and what the preset panel shows.
#pragma once

namespace tovex {
enum class PresetError;
}

namespace tovex::report {

/// Text: the name as the browser shows it.
struct PresetSaved {
    static constexpr int code = 509;
};

/// Text: the path of a file that the browser doesn't list yet.
struct PresetAdded {
    static constexpr int code = 510;
};

/// Text: the name of a preset that MIDI has called.
struct PresetCalled {
    static constexpr int code = 513;
};

struct PresetNotLoaded {
    static constexpr int code = 527;
    PresetError error = {};
};

struct PresetNotSaved {
    static constexpr int code = 538;
};

/// Text: the preset's name.
struct PresetPanel {
    static constexpr int code = 541;
    bool isEdited = false, isFavourite = false, isHelpOpen = false, isSettingsOpen = false, isLearning = false;
    int meterLayout = 0;
    int lockMode = 0;  // -1 = off, 0 to 2 = lock levels, 3 = the user's own
};

}  // namespace tovex::report

namespace tovex::command {

/// The host's parameters follow what a preset has set.
struct UpdateHostParameters {
    static constexpr int code = 1009;
};

/// Text: the file. Payload: juce::XmlElement, if the document is at hand already.
struct LoadPreset {
    static constexpr int code = 1010;
    int request = 0;  // filled in by the engine
};

/// Text: the file's full path.
struct SavePreset {
    static constexpr int code = 1011;
    bool isInPack = false, isUsers = false, isFavourite = false;
    bool isQuiet = false;  // no report of a success
};

/// Payload: std::vector<PresetInfo>
struct StorePresetList {
    static constexpr int code = 1023;
};

/// Text: the name.
struct SetPresetName {
    static constexpr int code = 1031;
};

struct SetPresetEdited {
    static constexpr int code = 1035;
    bool isEdited = false;
};

struct SetPresetFavourite {
    static constexpr int code = 1036;
    bool isFavourite = false;
};

struct SetPresetLock {
    static constexpr int code = 1038;
    int lockMode = 0;  // as in report::PresetPanel
};

}  // namespace tovex::command

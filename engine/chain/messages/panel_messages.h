// Preferences, and what the window remembers while it is closed.
#pragma once

namespace tovex::report {

struct PreferenceChanged {
    static constexpr int code = 576;
    int preference = 0;
    bool isOn = false;
};

}  // namespace tovex::report

namespace tovex::command {

/// Text: the export folder, for the preference that has one.
struct SetPreference {
    static constexpr int code = 1005;
    int preference = 0;
    bool isOn = false;
};

struct SetHelpOpen {
    static constexpr int code = 1032;
    bool isOpen = false;
};

struct SetSettingsOpen {
    static constexpr int code = 1033;
    bool isOpen = false;
};

struct SetMeterLayout {
    static constexpr int code = 1034;
    int layout = 0;
};

struct SetWindowHeight {
    static constexpr int code = 1039;
    int height = 0;  // logical pixels
};

}  // namespace tovex::command

// What every panel of one window needs to know. Each holds a reference to it.
#pragma once

#include "engine/chain/command.h"
#include "engine/chain/host_param_list.h"
#include "engine/chain/preferences.h"
#include "gui/window/file_worker.h"
#include "gui/window/user_prompts.h"

#include <array>

namespace tovex {

struct EditorContext {
    UserPrompts& prompts;
    FileWorker& files;
    const HostParamList& controls;

    std::array<bool, Preference::count> preferences{};
    bool hasPacks = false;      // the presets contain folders
    int theme = 0;              // 0..7
    juce::ModifierKeys keys{};  // held down now; the open shape editor reads them once a frame
};

}  // namespace tovex

// The preferences that the user may switch, and the button that shows them.
#pragma once

#include "gui/editor_context.h"
#include "gui/selector.h"

namespace tovex {

class KELO_SETTINGS : public juce::Component, public POST_COMMAND {
public:
    explicit KELO_SETTINGS(EditorContext& context);

    /// Begins the movement with which the panel appears.
    void open();
    /// As the engine has stored it.
    void setPreference(int index, bool on);

    std::array<std::unique_ptr<KELO_SG_SELECTOR>, Preference::count> options;

private:
    EditorContext& context;
};

class KELO_PREFERENCE_SHOW : public juce::Component {
public:
    bool open = false;
};

}  // namespace tovex

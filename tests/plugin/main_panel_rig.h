// The window's panels together with the engine, without a screen.
#pragma once

#include "gui/main_panel.h"
#include "tests/plugin/editor_rig.h"
#include "tests/support/window_rig.h"

#include <optional>

namespace tovex {

/// What a main panel needs around it. Each test makes one of its own.
struct MainPanelTest : EditorTest {
    void SetUp() override {
        EditorTest::SetUp();
        files.emplace();
        context.emplace(EditorContext{ prompts, *files, plugin->fx_chain.host.HOST_PARAMS });
    }
    void TearDown() override {
        main.reset();
        context.reset();
        files.reset();  // its thread may still look for the folders of this test
        EditorTest::TearDown();
    }

    const juce::ScopedJuceInitialiser_GUI juceIsRunning;
    test::PreparedPrompts prompts;
    std::optional<FileWorker> files;
    std::optional<EditorContext> context;
    std::unique_ptr<KELO_GUI_MAIN> main;
};

}  // namespace tovex

// The window that the host opens. The host may close it within the same second, or never show it at all. Everything
// here runs on the message thread.
#pragma once

#include "gui/main_panel.h"
#include "gui/window/dropped_file.h"
#include "gui/window/late_clicks.h"
#include "gui/window/screen_beat.h"
#include "gui/window/window_prompts.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <optional>

namespace tovex {

class KELOAudioProcessor;

class KELOAudioProcessorEditor : public juce::AudioProcessorEditor,
                                 public juce::FileDragAndDropTarget,
                                 public POST_COMMAND,
                                 private juce::AsyncUpdater,
                                 private juce::Timer {
public:
    explicit KELOAudioProcessorEditor(KELOAudioProcessor& processor);
    ~KELOAudioProcessorEditor() override;

    void resized() override;
    void setScaleFactor(float pixelsPerUnit) override;
    void parentHierarchyChanged() override;
    bool hitTest(int x, int y) override;
    bool keyPressed(const juce::KeyPress& key) override;
    void focusOfChildComponentChanged(FocusChangeType) override { settleKeys(); }

    bool isInterestedInFileDrag(const juce::StringArray& files) override;
    void fileDragEnter(const juce::StringArray& files, int x, int y) override;
    void fileDragExit(const juce::StringArray& files) override;
    void filesDropped(const juce::StringArray& files, int x, int y) override;

    KELO_GUI_MAIN& mainPanel() noexcept { return *main_panel; }

private:
    void timerCallback() override;
    void commandWaits() override { triggerAsyncUpdate(); }
    void handleAsyncUpdate() override { sendCommands(); }

    void tick();
    void readReports();
    void sendCommands();
    void watchHost();
    void watchHostWindow();
    void settleKeys();
    juce::Component* keyTaker() const;
    void fetchKeys();
    bool hasNewHeight() const;
    void rememberHeight(bool atOnce);
    const DroppedFile& classify(const juce::StringArray& files);
    void endLostDrag();
    void installUpdate(const juce::File& archive);

    KELOAudioProcessor& owner;
    WindowPrompts prompts;
    FileWorker files;
    EditorContext context;
    std::unique_ptr<KELO_GUI_MAIN> main_panel;
    juce::ComponentBoundsConstrainer size_constrainer;
    std::vector<CommandRecord> commands;  // in the order posted; those that don't fit into the ring wait here
    std::vector<CommandRecord> reports;
    ScreenBeat beat{ *this };
    FrameTicks ticks;

    struct KeyState {
        bool areWanted = false;
        int clicks = 0;
        const juce::Component* taker = nullptr;
        bool operator==(const KeyState&) const = default;
    };
    KeyState keyState;
    int unsettledTicks = 3, ticksToFetch = 0, ticksSinceAsked = 0;
    bool isTakerNew = false;  // why keys are fetched: not only for a click

    bool isHostRunning = true;
    int chosenHeight = 0;  // by the player, in this window or the last one; 0 = never
    int knownHeight = 0;   // the chosen one, or what the screen has made of it
    int lastHeight = 0;
    std::optional<juce::Point<int>> scaledSize;  // until JUCE has given back the size before a new scale
    std::uint32_t heightChangedMs = 0;
    DroppedFile dragged;
    juce::StringArray draggedPaths;
    LateClicks lateClicks{ *this };
};

}  // namespace tovex

// The strip of a window and the plug-in behind it.
#pragma once

#include "engine/dsp/toolbox/foreign_text.h"
#include "gui/presets/preset_panel.h"
#include "gui/window/editor_command.h"
#include "tests/plugin/plugin_rig.h"
#include "tests/support/window_rig.h"

namespace tovex {

/// A window and its plug-in, which a host plays.
struct Instance {
    // Returns only after the engine's first PresetPanel report, so a test starts with a panel that
    // already knows the current preset. The plug-in has to be prepared before the first tick, with
    // the same 512 samples that tick passes to processBlock.
    explicit Instance(EditorContext& window) : context(window) {
        parent.addAndMakeVisible(panel);
        panel.setBounds(0, 0, 1056, 42);
        plugin.setNonRealtime(false);
        plugin.prepareToPlay(48000.0, 512);
        plugin.editor_alive = true;
        while (!isGreeted) tick();
    }

    /// A block of the host, and all that the window does meanwhile.
    void tick() {
        // The panel's commands go into the ring before the block is processed and the reports are
        // read after it, so one tick can carry a request and its immediate answer.
        std::vector<CommandRecord> commands;
        panel.fill_all_posts(commands);
        // A failed push ends this tick at once, before any audio is processed.
        for (CommandRecord& command : commands) ASSERT_TRUE(plugin.ring_gui_to_engine.push(command));
        juce::AudioBuffer<float> block(2, 512);
        // A new AudioBuffer holds undefined samples until it is cleared.
        block.clear();
        plugin.processBlock(block, midi);
        // Emptied after the block, or the same events would be played again in the next one.
        midi.clear();
        for (CommandRecord record; plugin.ring_engine_to_gui.pop(record);) {
            const auto text = textFromBytes(record->text.c_str());
            if (const auto* const loaded = record->as<report::PresetLoaded>())
                panel.presetDesk().presetLoaded(*loaded, text);
            if (const auto* const failure = record->as<report::PresetNotLoaded>())
                panel.presetDesk().loadFailed(*failure);
            if (record->as<report::PresetEdited>()) panel.presetDesk().showEdited();
            if (record->as<report::PresetMoved>()) panel.presetDesk().presetMoved();
            if (record->as<report::PresetAdded>()) panel.presetDesk().refreshList();
            if (record->as<report::PresetSaved>() || record->as<report::PresetNotSaved>())
                panel.presetDesk().saveAnswered(std::move(*record));
            if (const auto* const state = record->as<report::PresetPanel>()) {
                panel.set_PRESET({ .name = text,
                                   .edited = state->isEdited,
                                   .favourite = state->isFavourite,
                                   .sound = state->sound });
                isGreeted = true;
            }
        }
        test::pumpMessages();
    }
    /// Plays on until no answer is pending on either side.
    void settle() {
        const auto end = juce::Time::getMillisecondCounter() + 10000;
        // Three rounds, because an answer that ends one round may have set off further work. The
        // limit of 10000 ms is looked at between rounds.
        for (int quietRounds = 0; quietRounds < 3 && juce::Time::getMillisecondCounter() < end;) {
            bool isWorkDone = false;
            // An empty job whose completion shows that the file worker has answered. The callback
            // writes to a local of this round, so the loop below mustn't end before it has run.
            context.files.run(
                parent, [] {}, [&] { isWorkDone = true; });
            do tick();
            while (!isWorkDone || panel.presetDesk().isBusy() || plugin.presets.isCalled());
            ++quietRounds;
        }
    }
    // Calls the handler directly and then settles, so a test can check the result on its next
    // line.
    void command(int id) {
        panel.handleCommandMessage(id);
        settle();
    }
    void choose(const juce::String& name) {
        const auto& items = selector().items;
        const int item = itemOf(items, name);
        // Leaves before a negative index could be stored as the selection.
        ASSERT_GE(item, 0) << name;
        // Equal values mean the section of all presets, whose base is 0: item 3 becomes the place
        // { 3, 3 }.
        selector().selected = selector().menuCode = item;
        command(EditorCommand::presetSelector);
    }
    void saveAs(const juce::String& name) {
        // Set directly, without the clean-up in User_entered_Text, so the name must already be fit
        // for a file.
        selector().enteredName = name;
        command(EditorCommand::savePreset);
    }
    /// The player turns a knob.
    void turn(float talk) {
        // setValue doesn't notify listeners, so the desk is told of the edit separately. The
        // single tick then carries it to the engine without waiting for answers.
        talkControl().setValue(talk);
        panel.presetDesk().markEdited();
        tick();
    }
    juce::AudioProcessorParameter& talkControl() {
        for (auto* const parameter : plugin.getParameters())
            if (parameter->getName(64) == "Talk") return *parameter;
        // Throwing keeps the returned reference valid in every case, and the test framework
        // reports the exception as a failure.
        throw std::runtime_error("no Talk");
    }
    float talk() { return talkControl().getValue(); }
    // Relies on the selector being the panel's first child; with another type there, the cast
    // throws std::bad_cast.
    PresetSelector& selector() { return dynamic_cast<PresetSelector&>(*panel.getChildComponent(0)); }
    juce::String shown() {
        selector().createComponentSnapshot(selector().getLocalBounds());  // it looks its name up while painting
        return selector().shownName;
    }

    EditorContext& context;
    juce::MidiBuffer midi;   // for the next block
    bool isGreeted = false;  // the new window has received the name of what sounds
    test::Listener parent;
    KELOAudioProcessor plugin;
    // Declared last, so it is destroyed first, while the parent it sits in and the plug-in still
    // exist.
    KELO_GUI_PRESET panel{ context };
};

class PresetStrip : public PluginTest {
protected:
    /// See storedTalk.
    void addPreset(const juce::String& name, float talk, bool isFavourite = false) {
        // A separate processor writes the file, so the sound and edited state of an Instance under
        // test stay untouched. The value is set and a short tone rendered before the save.
        KELOAudioProcessor author;
        control(author, "Talk").setValue(talk);
        render(author, steadyTone(0.01), {});
        ASSERT_TRUE(author.presets.save(presetFile(name), { .isFavourite = isFavourite }));
    }
};

}  // namespace tovex

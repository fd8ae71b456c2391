// Presets between their files and the engine: reads and delivers them, saves what plays, and loads those that MIDI
// calls. All work on files is done outside the gate. It is entered only for moments, and what sounds then may be
// another preset.
#pragma once

#include "engine/chain/messages/preset_messages.h"
#include "engine/dsp/toolbox/spsc_ring.h"
#include "plugin/edited_sound.h"
#include "plugin/midi_presets.h"
#include "plugin/preset_change.h"

#include <atomic>

namespace tovex {

class EngineGate;
class OutputBridge;

class Presets {
public:
    Presets(EngineGate& gateToEngine, Engine_FX_Chain& engine, PresetChange& changeOfSound, OutputBridge& output)
        : gate(gateToEngine), chain(engine), change(changeOfSound), bridge(output) {}

    std::unique_ptr<PresetLoad> read(const juce::File& file);        // [outside]
    std::unique_ptr<PresetLoad> read(const juce::XmlElement& root);  // [outside]
    void deliver(int request, std::unique_ptr<PresetLoad> load);     // [outside] for a change that has begun
    /// Abandons a change that has begun: the present sound stays, and the window gets its name again.
    void keepPresent(int request, int ticket);  // [outside]
    /// No file = the preset's own. `asked`: what the player was asked about, if another sound plays by now. True if
    /// what plays belongs to the file now, so that the host's song has changed, too. [service]
    bool save(const juce::File& wanted, const command::SavePreset& how = {}, std::unique_ptr<SoundCopy> asked = {});
    /// In an auto-save session, before this change. False if it has failed: then keep the present sound. [service]
    bool saveEdited(int request);

    // --- Presets called by MIDI
    /// True if the service thread has to load it. [audio]
    bool call(MidiPresetKey key) noexcept;
    bool isCalled() const noexcept { return openCalls.load(std::memory_order_acquire) > 0; }  // a bounce waits for it
    void loadCalled();                                                                        // [service]

private:
    struct Call {
        MidiPresetKey key;
        int choice = 0;
    };
    void load(const Call& call);
    /// What an auto-save session must save before another sound takes its place, or null. [gate]
    std::unique_ptr<SoundCopy> takeEdited();
    bool autoSave(const SoundCopy& edited);  // [outside]
    struct SavedFile {
        juce::String path, name;  // see presetNameOf
        FileStamp stamp;
        bool isFavourite, isCopy = false;
    };
    bool tellSaved(const SoundCopy& sound, const SavedFile& file, int ticket);  // [gate] true as for `save`
    void tellKept(int ticket);                                                  // [gate]

    EngineGate& gate;
    Engine_FX_Chain& chain;
    PresetChange& change;
    OutputBridge& bridge;
    LateSaves late{ [this](const SoundCopy& edited) { return autoSave(edited); } };
    MidiPresets files;  // [service]
    SpscRing<Call, 256> calls;
    std::atomic<int> openCalls{ 0 };
};

}  // namespace tovex

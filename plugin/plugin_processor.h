// What the host talks to: buses, blocks, state. It owns the engine and lets one thread at a time into it.
//
// Threads: [audio] during a block, inside the gate. [gate] any other thread that has entered. [outside] the rest.
#pragma once

#include "engine/chain/engine_fx_chain.h"
#include "plugin/command_channel.h"
#include "plugin/engine_gate.h"
#include "plugin/grid_session.h"
#include "plugin/midi_presets.h"
#include "plugin/output_bridge.h"
#include "plugin/preset_change.h"
#include "plugin/service_thread.h"
#include "plugin/transport_follower.h"

#include <juce_audio_processors/juce_audio_processors.h>

namespace tovex {

/// Where a control stood before a hand moved it.
struct KnobStep {
    int hostParam = -1;  // place in HOST_PARAMS
    float value = 0.0f;
};

/// For the shape editor, with the strokes, the loads and the changed lists that it contains.
struct GeneratorCopy {
    std::unique_ptr<SG> sg;
    int lastStroke = 0, loads = 0, lists = 0;
};

/// A shape set aside, of which a new morph is made.
struct ShapeSnapshot {
    KELO_SHAPE_Store shape;
    int rate = -1;  // step of the rate control that it was heard at, -1 without one
};

struct PresetSave {
    juce::File file;
    int ticket = 0;
    bool isUsers = false, isFavourite = false;
    bool isQuiet = false;  // the browser isn't asked to list the file
    bool isCopy = false;   // what sounds keeps its name and stays edited
    bool isNew = false;    // the file must not exist yet
};

/// Whether there is a window, and which. Written by the window; a new one that opens between two blocks after another
/// has closed is noticed, too.
class EditorPresence {
public:
    void operator=(bool isOpen) noexcept {  // [message]
        const std::uint32_t old = state.load(std::memory_order_relaxed);
        state.store(isOpen ? (old | 1u) + 2u : old & ~1u, std::memory_order_release);
    }
    operator bool() const noexcept { return window() != 0; }
    /// 0 without a window, else another number for each.
    std::uint32_t window() const noexcept {
        const std::uint32_t now = state.load(std::memory_order_acquire);
        return (now & 1u) != 0 ? now : 0;
    }

private:
    std::atomic<std::uint32_t> state{ 0 };
};

/// A base, so that it outlives every record: those in the processor's own queue are a base's as well.
struct OwnsCommandPool {
    CommandPool command_pool{ 4096 };
};

class KELOAudioProcessor : public juce::AudioProcessor,
                           private OwnsCommandPool,
                           public POST_COMMAND,
                           private juce::Timer {
public:
    KELOAudioProcessor();
    ~KELOAudioProcessor() override;

    const juce::String getName() const override { return "ZARN Tovex"; }
    bool acceptsMidi() const override { return true; }
    bool producesMidi() const override { return true; }
    bool isMidiEffect() const override { return false; }
    double getTailLengthSeconds() const override { return 0.0; }

    bool isBusesLayoutSupported(const BusesLayout& layouts) const override;
    void prepareToPlay(double hostRate, int largestBlock) override;
    void releaseResources() override {}
    void processBlock(juce::AudioBuffer<float>& buffer, juce::MidiBuffer& midi) override;
    void processBlockBypassed(juce::AudioBuffer<float>& buffer, juce::MidiBuffer& midi) override;

    bool hasEditor() const override { return true; }
    juce::AudioProcessorEditor* createEditor() override;

    int getNumPrograms() override { return 1; }
    int getCurrentProgram() override { return 0; }
    void setCurrentProgram(int) override {}
    const juce::String getProgramName(int) override { return {}; }
    void changeProgramName(int, const juce::String&) override {}

    void getStateInformation(juce::MemoryBlock& destination) override;
    void setStateInformation(const void* data, int bytes) override;

    // --- Presets
    std::unique_ptr<PresetLoad> readPreset(const juce::File& file);        // [outside]
    std::unique_ptr<PresetLoad> readPreset(const juce::XmlElement& root);  // [outside]
    void deliverPreset(int request, std::unique_ptr<PresetLoad> load);     // [outside] for a change that has begun
    /// Ends a change that has begun: the present sound returns, and the window hears what it is called.
    void keepPreset(int request, int ticket);  // [outside]
    bool savePreset(const PresetSave& save);   // [outside]
    void ACTIVATOR_STORE_ALL_TEXTS();          // [outside] finds the presets that MIDI calls

    /// After every change of the generators' structure. The sound goes on meanwhile. [service thread]
    void rebuildStructure();
    EngineVisit visits();  // [outside] for what the chain does in several short ones

    bool was_preset_saved = false;  // [service thread] the last time that the window asked for it

    // --- Preferences
    bool get_ZARN_Preference(int index) const;                       // [outside]
    void set_ZARN_Preference(int index, bool on, const char* text);  // [outside]
    /// Whether the user's default MIDI map is in use; `save` makes the present map the default one.
    void update_midiauto(bool save);  // [outside]

    // --- The command channel
    void COMMAND_RING_Main_POST_Routine_ENGINE(bool drop_without_editor) noexcept;  // [audio]
    void reportMidiMap() noexcept { ask(sendMidiMap); }                             // [audio]
    void postPresetPanel() noexcept;                                                // [audio]
    /// A modulation generator as it is now; its `sg` is null when there is none. [outside]
    GeneratorCopy copyOf(const SG_ID& generator);
    /// The window goes by the order of the reports, so a copy leaves with the settings of that moment: a knob may have
    /// moved since it was made. [gate]
    void refreshSettings(SG& copy) const noexcept;
    void postGenerator(GeneratorCopy copy);  // [gate] opens the shape editor, or shows it everything anew
    void sendEditedGenerator();              // [service]
    void Update_SNAPSHOTS_to_GUI();          // [service]
    /// How many steps there are, and where a control goes now, if one does. [service, gate]
    void postKnobUndo(int hostParam = -1, float value = 0.0f);
    void keepKnobStep(const KnobStep& before);  // [service] so that UNDO leads back there
    /// A shape has changed: the preset counts as edited, and the host offers to save its project.
    void noteEdit() noexcept;  // [audio, gate]
    /// What isn't a parameter has changed, such as the preset. [outside]
    void tellHostOfChange();

    // --- The window's ends, on the message thread. A new window empties the first ring and says that it is alive; the
    // engine then tells it everything. At each tick it reads, sends, lends memory and stands in for the host. It never
    // enters the gate.
    CommandRing ring_engine_to_gui, ring_gui_to_engine;  // texts of values: see writeValueText
    EditorPresence editor_alive;
    std::atomic<int> gui_height{ 0 };  // as the project has it, 0 = not known yet
    void lendMemory() { fx_chain.lent.refill(); }
    /// Whether blocks come. Between the last one and `false` lies a second and two block lengths. [any thread]
    bool isHostRunning() const noexcept { return !hasPausedFor(1000); }
    /// While no blocks come, somebody must obey the window, and tell it what its edits do. It knows when it isn't
    /// needed.
    void standInForHost();

    EngineGate gate;

    // ===== State, used inside the gate =====

    fast_Bezier bezier_table;
    Engine_FX_Chain fx_chain{ &bezier_table };
    PresetChange preset_change;
    bool midi_learn_mode = false;

    int shape_lists = 0;  // changes so far of the list of shapes that the shape editor shows [gate]

    // ===== State of the service thread, for its commands =====

    std::vector<ShapeSnapshot> shape_snapshots;  // up to SG::maxShapes
    ChangesManager<KnobStep> knob_undo;
    GridSession grid_session{ *this };

private:
    struct Block;  // one block of the host, channel by channel

    void timerCallback() override;
    void serve();  // [outside] the service thread's work
    struct PresetCall {
        int slot, choice;
    };
    void callMidiPreset(PresetCall call);

    /// False while the host has suspended the plug-in.
    bool runBlock(Block& block, const juce::MidiBuffer& midi) noexcept;
    bool hasPausedFor(std::uint32_t ms) const noexcept;  // and two block lengths
    void serveEditor(bool hasPaused, bool isPlaying) noexcept;
    void serveClosedWindow();  // [message]
    void passThrough(Block& block) noexcept;
    void keepMidi(const juce::MidiBuffer& midi, bool isMissed) noexcept;
    void takeNotes(const juce::MidiBuffer& midi) noexcept;
    void processSlice(const TransportInfo& position, const Block& block, const juce::MidiBuffer& midi, int start,
                      int samples) noexcept;
    void runChain(SliceAudio& slice, const TransportInfo& position) noexcept;
    bool isLevelDue(double& sinceReport, int samples) const noexcept;
    void Update_Knobs_in_SG_CHAIN() noexcept;
    void noticeEditor() noexcept;
    /// What only the service thread can do, since it takes memory.
    enum Wish { greetWindow = 1, followLoad = 2, sendMidiMap = 4 };
    void ask(Wish wish) noexcept;  // [audio]
    void grant(int wishes);        // [service]
    bool isWindowBehind() const noexcept;
    void dispatch() noexcept;
    void release(std::unique_ptr<PresetLoad> load) noexcept;

    // Time
    double sample_rate = 44100.0;
    int max_block_size = 256;
    std::atomic<std::uint32_t> last_process_ms{ 0 };
    std::atomic<std::uint32_t> two_blocks_ms{ 0 };
    bool resync_pending = true;
    TempoMemory tempo;
    TransportFollower transport;
    bool TransportSyncFlag = false;  // follow the host's transport; the chain writes it
    float sync_offset = 0.5f;        // the chain writes it
    std::uint32_t knob_pulse_ms = 0, slot_pulse_ms = 0;
    std::uint32_t last_stopped_tick_ms = 0;  // [message]
    std::atomic<bool> hasUntoldEdit{ false };

    // Sound
    OutputBridge bridge;
    bool wasPassedThrough = false;  // the last block was the input itself
    float transport_fade = 0.0f;    // 0 = stopped, the input passes
    float start_fade = 0.0f;
    double input_meter_ms = 0.0, output_meter_ms = 0.0;

    // MIDI
    static constexpr int missedMidiBytes = 8192;
    juce::MidiBuffer missedMidi;             // of blocks that found the gate shut
    float note_value = 0.5f;                 // of the last key
    KELO_HOST_PARAM* noteControl = nullptr;  // a keyboard plays it
    MidiPresetCalls midiPresetCalls;
    std::vector<MidiPresetSlot> midi_presets;  // [service thread]

    // Preferences that the engine itself acts on
    std::atomic<bool> pref_use_PRESETCH2{ false }, pref_fastanimation{ true }, pref_midi_to_note{ true },
        pref_note_to_host{ true };

    // The channel's own lists: their room is taken at the start
    std::vector<CommandRecord> engine_posts_in, engine_posts_out, engine_posts_done;
    std::uint32_t noticed_window = 0;  // see EditorPresence
    int noticed_loads = 0;
    bool mustGreet = false;
    bool post_541_pending = true;
    std::atomic<int> wishes{ 0 };
    std::atomic<int> open_service_commands{ 0 };

    // To the service thread
    CommandRing commandsForService;
    SpscRing<PresetCall, 256> presetCalls;
    std::atomic<int> openPresetCalls{ 0 };  // a bounce waits for them
    SpscRing<std::unique_ptr<PresetLoad>, 64> spentLoads;
    ServiceThread service{ [this] { serve(); } };  // last: it starts at once and uses everything above
};

}  // namespace tovex

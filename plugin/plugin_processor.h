// What the host talks to: buses, blocks, state. It owns the engine and lets one thread at a time into it.
//
// Threads: [audio] during a block, inside the gate. [gate] any other thread that has entered. [outside] the rest;
// [message] and [service] each name one of these.
#pragma once

#include "engine/chain/engine_fx_chain.h"
#include "plugin/command_channel.h"
#include "plugin/engine_gate.h"
#include "plugin/grid_session.h"
#include "plugin/hosts/host_name.h"
#include "plugin/hosts/returned_state.h"
#include "plugin/message_clock.h"
#include "plugin/output_bridge.h"
#include "plugin/presence.h"
#include "plugin/preset_change.h"
#include "plugin/presets.h"
#include "plugin/service_thread.h"
#include "plugin/transport_follower.h"

#include <juce_audio_processors/juce_audio_processors.h>

namespace tovex {

struct KnobStep {
    int hostParam = -1;  // place in HOST_PARAMS
    float value = 0.0f;
};

/// One action of the player on the face: the controls that it moved, where they were before, or the curve that it
/// changed. That one's history knows the shapes, and the controls that moved with them.
struct FaceStep {
    std::vector<KnobStep> knobs = {};
    SG_ID curve = noGenerator;
    std::uint32_t before = 0, after = 0;  // SG::shapeState: if it is another one, the curve has been edited since
    int sound = 0;                        // see EditorSession::LOADS
};

/// A copy for the shape editor. The numbers say which strokes, loaded presets and changed lists it already contains.
struct GeneratorCopy {
    std::unique_ptr<SG> sg;
    int lastStroke = 0, loads = 0, lists = 0;
};

/// A shape set aside for a new morph.
struct ShapeSnapshot {
    KELO_SHAPE_Store shape;
    int rate = -1;  // the step of the rate control at which it was heard, -1 = no such control
};

/// Whether a window is open, and which one. Written by the window. The engine notices a new window even if the old one
/// closed and the new one opened between the same two blocks.
class OpenWindow {
public:
    void operator=(bool isOpen) noexcept {  // [message]
        const std::uint32_t old = state.load(std::memory_order_relaxed);
        state.store(isOpen ? (old | 1u) + 2u : old & ~1u, std::memory_order_release);
    }
    operator bool() const noexcept { return window() != 0; }
    /// 0 without a window, otherwise a different number for each.
    std::uint32_t window() const noexcept {
        const std::uint32_t now = state.load(std::memory_order_acquire);
        return (now & 1u) != 0 ? now : 0;
    }

private:
    std::atomic<std::uint32_t> state{ 0 };
};

/// A base class, so that the pool outlives every record, even those in the queue of the processor's other base.
struct OwnsCommandPool {
    CommandPool command_pool{ 4096 };
};

class KELOAudioProcessor : public juce::AudioProcessor, private OwnsCommandPool, public POST_COMMAND {
public:
    KELOAudioProcessor();
    ~KELOAudioProcessor() override;

    const juce::String getName() const override { return "ZARN Tovex"; }
    bool acceptsMidi() const override { return true; }
    bool producesMidi() const override { return true; }
    bool isMidiEffect() const override { return false; }
    double getTailLengthSeconds() const override { return 0.0; }

    bool isBusesLayoutSupported(const BusesLayout& layouts) const override;
    void processorLayoutsChanged() override;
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

    /// What the plug-in does for these hosts alone is listed in hosts/README.md.
    bool isInArdour = isArdour(), isInAudacity = wrapperType == wrapperType_VST && isAudacity(),
         isInQtractor = isQtractor();

    /// Call after every change to the generators' structure. The sound goes on meanwhile. [service]
    void rebuildStructure();
    EngineVisit visits();  // [outside] for work that the chain splits into several short visits

    // --- Preferences
    /// The engine follows what it reads: another instance may have changed it.
    bool get_ZARN_Preference(int index);                             // [outside]
    void set_ZARN_Preference(int index, bool on, const char* text);  // [outside]
    /// Whether the user's default MIDI map is in use; `save` makes the present map the default one.
    void update_midiauto(bool save);  // [outside]

    // --- The command channel
    void COMMAND_RING_Main_POST_Routine_ENGINE(bool drop_without_editor) noexcept;  // [audio]
    void reportMidiMap() noexcept { ask(sendMidiMap); }                             // [audio]
    void postPresetPanel();                                                         // [outside, gate]
    /// A modulation generator as it is now; `sg` is null if it doesn't exist. [outside]
    GeneratorCopy copyOf(const SG_ID& generator);
    /// Call just before a copy is posted. The window relies on the order of the reports, and a knob may have moved
    /// since the copy was made. [gate]
    void refreshSettings(SG& copy) const noexcept;
    void postGenerator(GeneratorCopy copy);  // [gate] opens the shape editor, or refreshes it
    void sendEditedGenerator();              // [service]
    void Update_SNAPSHOTS_to_GUI();          // [service]
    void postKnobUndo();                     // [service, gate] reports how many steps can be undone and redone
    void keepFaceStep(FaceStep step);        // [service] so that UNDO can take it back
    /// A shape has changed: the preset counts as edited, and the host offers to save its project.
    void noteEdit() noexcept;  // [audio, gate]
    /// Something that isn't a parameter has changed, such as the preset. The next tick tells the host. [any]
    void tellHostOfChange() noexcept { hasUntoldEdit.store(true, std::memory_order_release); }

    // --- For the window, on the message thread. A new window empties the first ring and sets `editor_alive`; the
    // engine then sends it everything. At each tick the window reads, sends, lends memory and stands in for the host.
    // Apart from that last step it never enters the gate.
    CommandRing ring_engine_to_gui, ring_gui_to_engine;  // texts of values: see writeValueText
    OpenWindow editor_alive;
    std::atomic<int> gui_height{ 0 };  // as stored in the project, 0 = not known yet
    void lendMemory() { fx_chain.lent.refill(); }
    /// Whether the host sends blocks. Turns false a second and two block lengths after the last one. In a bounce other
    /// plug-ins may need that long for a single block, so it waits longer there. [any thread]
    bool isHostRunning() const noexcept { return !hasPausedFor(isNonRealtime() ? 10000 : 1000); }
    /// While the host sends no blocks, carries out the window's commands and reports their effects. Does nothing while
    /// blocks arrive.
    void standInForHost();

    EngineGate gate;

    // ===== State, used inside the gate =====

    fast_Bezier bezier_table;
    Engine_FX_Chain fx_chain{ &bezier_table };
    PresetChange preset_change;
    bool midi_learn_mode = false;

    int shape_lists = 0;  // how often the list of shapes in the shape editor has changed so far [gate]

    // ===== State of the service thread, for its commands =====

    std::vector<ShapeSnapshot> shape_snapshots;  // up to SG::maxShapes
    ChangesManager<FaceStep> face_undo;
    GridSession grid_session{ *this };

    // ===== For all threads: each function names its own =====

    Presets presets{ gate, fx_chain, preset_change, bridge };

private:
    struct Block;  // one block of the host, channel by channel
    /// A slice within the host's block, or a part of one.
    struct Part {
        int start, samples;
        int pending = 0;           // samples of the slice that later blocks will bring
        bool isContinued = false;  // an earlier block has begun it
    };

    // --- One block, from the outside in. [audio]
    int inputsOf(const juce::AudioBuffer<float>& buffer) noexcept;
    void play(Block& block) noexcept;
    void passThrough() noexcept;
    void keepMidi(const juce::MidiBuffer& midi, bool isMissed) noexcept;
    void runBlock(const Block& block) noexcept;
    void takeNotes(const juce::MidiBuffer& midi) noexcept;
    void takeControllers(const juce::MidiBuffer& midi, int start, int samples) noexcept;
    int runEffects(const Block& block, const juce::MidiBuffer& midi) noexcept;
    int finishSlice(const TransportInfo& start, const Block& block, const juce::MidiBuffer& midi,
                    bool isInterrupted) noexcept;
    void serveEditor(bool hasPaused, bool isPlaying) noexcept;
    void findPlace(bool hasPaused, bool hasCountedIn) noexcept;
    int runSlices(const TransportInfo& start, const Block& block, const juce::MidiBuffer& midi, int done) noexcept;
    void processSlice(const TransportInfo& position, const Block& block, const juce::MidiBuffer& midi,
                      Part part) noexcept;
    void runChain(SliceAudio& slice, const TransportInfo& position, bool isBypassed) noexcept;
    void runUnheard(SliceAudio& slice, const TransportInfo& position) noexcept;
    void release(std::unique_ptr<PresetLoad> load) noexcept;

    // --- The window's commands, and reports to it. [audio]
    void noticeEditor() noexcept;
    void dispatch() noexcept;
    void Update_Knobs_in_SG_CHAIN() noexcept;
    /// The highest samples on both sides since the last report of a meter.
    struct Peaks {
        float left = 0.0f, right = 0.0f;
        double ms = 0.0;
    };
    std::optional<Peaks> peaksDue(Peaks& peaks, const float* left, const float* right, int samples) const noexcept;
    bool isWindowBehind() const noexcept;
    /// Requests to the service thread for what needs memory.
    enum Wish { greetWindow = 1, followLoad = 2, sendMidiMap = 4 };
    void ask(Wish wish) noexcept;

    // --- Beside the sound
    void tick();                                         // [message]
    void reportChange();                                 // [message]
    void serveClosedWindow();                            // [message]
    void serve();                                        // [service] everything that waits for it
    void grant(int wishes);                              // [service]
    void applyState(const void* data, int bytes);        // [outside]
    void applyReturnedState();                           // [outside] if the host meant it; see ReturnedState
    void followPreference(int index, bool on) noexcept;  // [outside]
    /// Plays a few slices of silence in a new plug-in. Some controls reach others only one slice later, but a bounce
    /// may begin with the first slice.
    void settle();

    /// Whether the host renders faster than it plays. Many don't tell that to a VST2. The first blocks can't know it,
    /// so whatever has to be the same from the first sample on asks isNonRealtime(). [any thread]
    bool isBouncing() const noexcept { return isNonRealtime() || gate.isAheadOfTime(); }
    bool hasPausedFor(std::uint32_t ms) const noexcept;  // plus two block lengths [any thread]

    // Time
    double sample_rate = 44100.0;
    int max_block_size = 256;
    std::atomic<std::uint32_t> last_process_ms{ 0 };
    std::atomic<std::uint32_t> two_blocks_ms{ 0 };
    bool resync_pending = true;
    int pendingSamples = 0;     // of a slice that the last block of a bounce has left unfinished
    bool isSilentSoFar = true;  // in a bounce that began before the first beat
    TempoMemory tempo;
    TransportFollower transport;
    bool TransportSyncFlag = false;          // follow the host's transport; the chain writes it
    KELO_HOST_PARAM* syncControl = nullptr;  // the control that decides it
    float sync_offset = 0.5f;                // the chain writes it
    std::uint32_t knob_pulse_ms = 0, slot_pulse_ms = 0;
    std::uint32_t last_stopped_tick_ms = 0;  // [message]
    std::atomic<bool> hasUntoldEdit{ false }, isSongSaved{ true };
    ReturnedState returnedState;

    // Sound
    std::atomic<bool> isOnlyLeftUsed{ false };  // of two inputs, on a mono track
    Presence presence;
    bool wasPassedThrough = false;  // the last block ended with the input itself [audio]
    OutputBridge bridge;            // hides the cut where a fade would take too long
    OutputBridge inputBridge;       // before the effects: delay lines would repeat the edge that a missed block leaves
    Peaks input_peaks, output_peaks;

    // MIDI
    static constexpr int missedMidiBytes = 8192;
    juce::MidiBuffer missedMidi;             // of blocks that found the gate shut
    float note_value = 0.5f;                 // of the last key
    KELO_HOST_PARAM* noteControl = nullptr;  // a keyboard plays it

    // Preferences that the engine itself acts on
    std::atomic<bool> pref_use_PRESETCH2{ false }, pref_fastanimation{ true }, pref_midi_to_note{ true },
        pref_note_to_host{ true };

    // The channel's own lists, allocated once at the start
    std::vector<CommandRecord> engine_posts_in, engine_posts_out, engine_posts_done;
    std::uint32_t noticed_window = 0;  // see OpenWindow
    int noticed_loads = 0;
    bool mustGreet = false;
    std::atomic<int> wishes{ 0 };
    std::atomic<int> open_service_commands{ 0 };

    MessageClock clock{ [this] { tick(); } };

    // To the service thread
    CommandRing commandsForService;
    SpscRing<std::unique_ptr<PresetLoad>, 64> spentLoads;
    ServiceThread service{ [this] { serve(); } };  // last: it starts at once and uses everything above
};

}  // namespace tovex

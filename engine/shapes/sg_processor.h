// The node that computes one generator: once per slice of at most 64 samples it turns the generator's inputs into a
// block of values, which effects and other nodes read. Nodes refer to each other; the ModulationTree owns them all.
#pragma once

#include "engine/dsp/toolbox/transport.h"
#include "engine/shapes/sg.h"

#include <array>
#include <cstdint>
#include <limits>
#include <memory>
#include <vector>

namespace kqv::dsp::ctrl::env {
class AdsrRc;
}

namespace tovex {

class SG_Processor;

/// The values of one slice of n samples, all 0..1. With out_per_sample 1, entry i belongs to sample i, and entry n to
/// the next slice's first sample. With 0, entry 0 applies to the whole slice.
struct SgBlock {
    int out_per_sample = 0;
    float out[65] = {};

    float at(int sample) const noexcept { return out[sample * out_per_sample]; }
};

/// What the shape editor shows of the generator that is open in it. The chain fills the upper part, the node the lower
/// one.
struct SG_EDITOR_SGC_FOR_GUI_UPDATE {
    bool enabled = false;  // the slot values of `edited_id` are being edited
    SG_ID edited_id{ -1, -1, 0, -1 };
    bool playing = false;
    float morph_snapped = 0.0f;                             // the morph position, on the nearest shape
    bool has_curve = false;                                 // an effect left a curve to display:
    std::array<float, 3> curve_values{ 0.0f, 0.0f, 1.0f };  // its display_in, display_out, display_speed
    std::vector<ShapeMark> extra_list;

    bool updated = false;  // the node wrote its part; the chain clears it
    SlotValues slot_value = initialSlotValues, slot_value_b = initialSlotValues;
    std::array<bool, InputSlot::count> slot_connected{};  // fed by another generator
    float edited_in = 0.0f, edited_out = 0.0f, edited_follow = 0.0f;

    /// The slots of a modulator don't depend on its ID_FX.
    bool shows(const SG_ID& id) const noexcept {
        return edited_id.ID_SG == id.ID_SG && edited_id.ID_LV == id.ID_LV && edited_id.ID_RK == id.ID_RK;
    }
};

/// What a pass of preparation needs to know.
struct SlicePrep {
    bool forced = false;         // the chain was rebuilt: every node is computed
    bool tempo_changed = false;  // tempo or time signature
    bool restart = false;        // one of the four bursts after a preset load: read the value operations again
    double sample_rate = 44100.0;
    double bar_seconds = 2.0;
    const SliceVector<bool>* active_effects = nullptr;  // by effect slot: the effect sounds
};

/// What every node is given while one slice is computed.
struct SliceRun {
    const TransportInfo* info = nullptr;            // position at the slice's first sample
    const float *left = nullptr, *right = nullptr;  // the slice's sound, n samples
    int* triggers = nullptr;   // [67] bits of each sample, [66] all bits of the slice. Nodes only set bits
    int n = 0;                 // 1..64
    int pending = 0;           // samples of the slice that are still to come, when the host's block ends within it
    bool isContinued = false;  // and then its other parts
    SG_EDITOR_SGC_FOR_GUI_UPDATE* editor = nullptr;
    bool forced = false;  // the chain was rebuilt since the last slice
    double bar_seconds = 2.0;
    bool tempo_changed = false;
    const std::int64_t* gate = nullptr;  // opens the envelopes; -1 or no gate at all = closed
    bool transport_sync = false;         // follow the host's transport
    bool read_ahead = false;             // some effect delays its sound, so that slow rises can begin early
    float note_value = 0.0f;             // the last MIDI note / 127
};

/// What other nodes, the tree and the effects read of a node. It fills the node's first cache line, with the first
/// value of its block: most nodes rest, and a project can hold hundreds of instances.
struct SgNodeFront {
    // Links, not owned.
    SG* sg = nullptr;
    SG_Processor* upstream = nullptr;  // feeds the main input
    SG_Processor* owner = nullptr;     // the node that was linked to this one last; a constant's generator
    const SgBlock* block = nullptr;    // the slice's values: the node's own, or those that it passes on unchanged

    // The values of the slice's last sample: position, after the shape, and final.
    float value_in = 0.0f, value_out = 0.0f, value_follow = 0.0f;
    float foreseen = 0.0f;  // what the last slice expected of the first sample of this one

    bool needs_process = true, done_this_slice = false;
    bool passes_input = false;  // an effect parameter that something feeds, and nothing slows down
    bool knows_next = true;     // false when entry n of the block is a guess, because live sound or chance decides it
    std::int8_t proc_selector = -1;  // a ValueOperation, -1 = read the slot again

    // A fall of the input from one slice to the next would click: it is stretched over 64 samples, across any number of
    // slices.
    static constexpr int rampSamples = 64;
    std::uint8_t ramp_done = rampSamples;
};

/// The node of one generator, or, without a generator, a constant that holds the stored value of an input slot. What
/// every slice of a moving node reads is placed first, in the order of use.
class alignas(64) SG_Processor : public SgNodeFront, public SgBlock, public SometimesInSliceMemory {
public:
    SG_Processor();  // a constant
    SG_Processor(SG* generator, fast_Bezier* curves);
    ~SG_Processor();
    SG_Processor(const SG_Processor&) = delete;
    SG_Processor& operator=(const SG_Processor&) = delete;

    /// Computes another generator from now on, starting from that one's current values. [audio]
    void play(SG* generator) noexcept;

    /// Decides whether this node must be computed until the next pass, after asking all nodes that it reads. `prepared`
    /// lists every node of the pass once; its room is reserved by the tree. [audio]
    bool SG_Process_node_Pre_Process_Init(std::vector<SG_Processor*>& prepared, const SlicePrep& prep) noexcept;
    /// A parameter that nothing feeds, as most are: its knob's value, taken over by the preparation. [audio]
    bool isPlainParameter() const noexcept { return isParameter() && upstream == nullptr; }
    /// Forgets all earlier values: the next slice gives what it would give in a new plug-in. [audio]
    void beginSong() noexcept;
    /// Computes the slice, and before it every node that this one reads. [audio]
    void SG_Process_node_Process(const SliceRun& run) noexcept;

    /// A position of the Rate control as a period, and back to the nearest position, under one of the SG_SYNC types.
    double SYNC_Translate_01_to_Real_Second(float value, int sync) const noexcept;
    float SYNC_Translate_Real_Second_to_01(double seconds, int sync) const noexcept;

    /// Moves the input slot that this constant represents, in the generator's settings too. [audio]
    void set_constant(float value) noexcept;

    /// Reads the constants from the settings. [audio]
    void readConstants() noexcept;

    /// The node that feeds the slot: the constant while the slot is edited and nothing else feeds it. Null when nothing
    /// does.
    SG_Processor* slotInput(int slot) const noexcept {
        if (isFed(slot)) return slot_node[slot];
        return is_edited && use_fake[slot] ? fake_node[slot] : nullptr;
    }
    /// Another generator feeds the slot.
    bool isFed(int slot) const noexcept { return (fed_slots >> slot & 1u) != 0; }
    void feed(int slot, SG_Processor* source) noexcept {
        slot_node[slot] = source;
        if (source != nullptr) fed_slots |= 1u << slot;
    }
    float at(int sample) const noexcept { return block->at(sample); }

    // The next cache line ends with the Sync slot's last value.
    bool last_read_ahead = false;
    bool is_edited = false;       // the shape editor has opened this generator's slots
    bool slots_move = true;       // something that feeds the slots isn't at rest
    bool slots_read = false;      // since the last preparation
    std::uint32_t fed_slots = 0;  // a bit for each
    fast_Bezier* bezier = nullptr;
    float rise_step = 1.0f, fall_step = 1.0f, inertia = 1.0f, velocity = 0.0f;  // largest steps per sample
    float ramp_height = 0.0f;
    SlotValues last_slot_value = filledSlots(-1.0f);  // as last read

    // LFO, in a cache line of its own.
    alignas(64) double sample_rate = 44100.0;
    float effective_rate = 0.0f;        // the Rate slot, translated from the sync type of the generator that feeds it
    float readahead_seconds = 0.0f;     // a slow follower asks its LFO to run this far ahead
    const SG* follow_target = nullptr;  // its final value is shown beside this one's position
    double next_ppq = -std::numeric_limits<double>::infinity();  // where the song should be at the next slice
    float last_phase = 1.0f, last_speed = 1.0f;
    int last_segment = -1, last_grid_step = -1, last_tick = -1;
    int resync_counter = 0;  // samples since the phase was last taken from the song

    // The input slots with a node, in ascending order. Rebuilt after a change of the structure and after a restart.
    int children_count = -1;  // -1 = not made yet
    std::array<std::int8_t, InputSlot::count> children_slot{};
    std::array<bool, InputSlot::count> use_fake{};  // nothing feeds the slot, so its constant counts
    std::array<SG_Processor*, InputSlot::count> slot_node{};
    std::array<SG_Processor*, InputSlot::count> fake_node{};  // set while the slots of this generator are edited

    std::size_t order_index = 0;  // in the list of the last preparation that reached this node

    // Envelope.
    std::unique_ptr<kqv::dsp::ctrl::env::AdsrRc> env;
    bool env_gate = false;
    std::array<float, 4> env_last{ -1.0f, -1.0f, -1.0f, -1.0f };

    // Value operations.
    SgBlock work;  // the block before range and offset
    float slope_memory = 0.5f, held_sample = -1.0f, held_value = -1.0f;
    std::int64_t ppq_anchor = -1;           // seed of this node's random numbers; -1 = none drawn yet
    std::unique_ptr<float[]> delay_buffer;  // taken from delay_store by the first slice that needs it
    std::vector<std::unique_ptr<float[]>>* delay_store = nullptr;  // the tree's, filled outside the audio thread
    int delay_position = 0;

private:
    static constexpr SlotValues filledSlots(float value) {
        SlotValues values{};
        values.fill(value);
        return values;
    }

    bool isParameter() const noexcept { return sg->settings.ID_LV < 0 && sg->settings.SG_MODE == SgMode::follow; }
    void passInput(int n) noexcept;  // in place of all stages below

    /// Most slots are fed by knobs at rest: read once, they needn't be looked at until the next preparation.
    bool mustReadSlots() const noexcept;

    // The stages of a slice, in this order. `editing` = the shape editor is open on this generator.
    void processSlots(const SliceRun& run, bool editing) noexcept;  // computes the slot nodes, too
    void followRateAndSync(const SliceRun& run) noexcept;
    void followInput(const SliceRun& run, bool editing) noexcept;  // SgMode::follow: the shape applied to the input
    void runLfo(const SliceRun& run, bool editing) noexcept;
    void runEnvelope(const SliceRun& run) noexcept;
    void copyUpstream() noexcept;
    void processValueStages(const SliceRun& run) noexcept;  // value operation, range and offset
    void reportToEditor(const SliceRun& run) noexcept;      // when the editor is open on this generator

    int valueOperation() const noexcept;  // selected by the Proc slot
    void listChildren() noexcept;
    bool hasMovingRate() const noexcept;
    void alignWithSong(const SliceRun& run) noexcept;
    void reportTriggers(const SliceRun& run, int count, double start, double advance) noexcept;
    void reportTrigger(const SliceRun& run, int sample, double phase) noexcept;
    bool isUneventful(double first, double last, double way) const noexcept;
    double barsOfCycle() const noexcept;
    void recordTrail(const SliceRun& run, float previousPosition) noexcept;
    bool beginsToFall() const noexcept;
    void stretchFall(int n) noexcept;
};

}  // namespace tovex

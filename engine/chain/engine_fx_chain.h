// The instrument: the slots in series, the shape generators that move their parameters, and the controls that host,
// MIDI and editor move. One chain per plug-in; the processor owns it.
//
// Threads: the chain has no locks. Only the thread that holds the engine's gate may use it: the audio thread during a
// block, or any other thread that has entered the gate. [audio] marks what the audio thread calls: it neither allocates
// nor waits. [gate] marks what allocates and is only called by the other threads. [outside] is for everything else,
// without the gate.
#pragma once

#include "engine/chain/command.h"
#include "engine/chain/host_param_list.h"
#include "engine/chain/lent_memory.h"
#include "engine/chain/master_list.h"
#include "engine/chain/preset_locks.h"
#include "engine/dsp/toolbox/files.h"
#include "engine/effects/effect_object.h"
#include "engine/shapes/modulation_tree.h"

#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

namespace juce {
class XmlElement;
}

namespace tovex {

class Engine_FX;

/// Runs some work while no other thread uses the chain.
using EngineVisit = std::function<void(const std::function<void()>& work)>;
/// For a caller that already holds the gate, or is alone with the chain.
inline void visitAtOnce(const std::function<void()>& work) {
    work();
}

inline constexpr SG_ID noGenerator{ -1, -1, 0, -1 };

/// Shared by the chain and the processor, which represents the host.
struct HostSide {
    double SAMPLE_RATE = -1.0;
    int HOST_BLOCK = 0;
    bool COMPUTE_WAVEFORMS = true;
    bool READAHEAD = false;                          // set by the processor before every slice
    bool SYNC_CHANGED = true;                        // for the processor: align the transport again
    std::atomic<bool> needsLook{ true };             // something that a block takes over from HOST_PARAMS has changed
    HostParamList HOST_PARAMS;                       // in the host's order, which never changes
    KELO_HOST_PARAM* at(int place) const noexcept {  // null without one
        const auto i = static_cast<std::size_t>(place);
        return i < HOST_PARAMS.size() ? HOST_PARAMS[i].get() : nullptr;
    }
};

/// Which controller moves which control, and the control that is waiting for one.
struct MidiLearn {
    std::vector<MIDIMAP_Structure> MIDIMAP;
    int LEARN_HOST_POS = -1, LEARN_LEVEL = -1, LEARN_INDEX = -1;
    bool MIDIMAP_CHANGED = false, MIDI_ACTIVITY = false;  // for the processor to report and clear
    bool KEEP_MIDI_LEARN = false;                         // presets leave the bindings alone
    bool MIDIAUTO = false;
    bool LEARN_PANEL_FLAG = false;
    int LEARN_PANEL_VALUE = -1;
};

/// How the sound has come to differ from its preset. Only what was edited by hand is auto-saved: what a host or a
/// controller has moved belongs to the song.
enum class Edited { no, moved, byHand };

/// Who has brought the sound. A project's may be older than the file of its preset, or a stranger's. With INIT all new
/// instances start, so it only changes for players who have chosen it.
enum class Origin { start, project, player };

/// What plays, and what a preset may change.
struct PresetState {
    char PRESET_NAME[512] = "INIT";
    char TEMP_DEV_NAME_FOR_PRESET[128] = "";  // the text before "_PRESET" in preset files
    Edited PRESET_EDITED = Edited::no;
    bool isEditedByHand() const noexcept { return PRESET_EDITED == Edited::byHand; }
    /// True if this is news. A sound that was edited by hand stays so, whatever moves afterwards.
    bool note(Edited how) noexcept {
        const bool isNews = how > PRESET_EDITED;
        if (isNews) PRESET_EDITED = how;
        return isNews;
    }
    bool PRESET_FAVOURITE = false;
    FileStamp file;  // when it was loaded or saved; another file there now is not ours. All 0 = not known
    Origin origin = Origin::start;
    int lastCall = 0;          // of a preset by MIDI: its number among all choices
    bool isAutoSaved = false;  // in an auto-save session: an edit is saved before another preset takes its place
    int PresetLockMode = -1;   // -1 off, 0..2 levels, 3 the user's own locks
    int WLMCD = 0;
    bool GUI_HEIGHT_PENDING = false;
    int GUI_HEIGHT = 0;
};

/// What the window shows, kept here while none is open.
struct EditorSession {
    bool EDITOR_OPEN = false;  // set by the processor: without an editor no value text is sent
    bool HELP_OPEN = false, SETTINGS_OPEN = false;
    int METER_LAYOUT = 0;
    int THEME = 0;  // 0..7, as last reported
    float Global_SCREEN_DIV = 0.75f, Global_SCREEN_DIV_FLW = 0.75f;
    int MASTER_show_ZARN = 0;  // 2 once a structure is loaded
    float ZARN_Lock_WH_Proportion = 6.5f;
    bool ZARN_Lock_WH = false;
    int ZARN_openGL_currently_edited = 0;

    // The generator that is open in the shape editor, while its input slots are being edited
    bool SG_EDITOR_ON = false;
    SG_ID SG_EDITOR_ID = noGenerator;
    bool SG_EDITOR_MORPH_DRAG = false;
    float SG_EDITOR_MORPH_LAST = -1.0f;       // as last reported, -1 = report the next one
    float MORPH_CHOSEN = 0.0f;                // its target: the control that moves it may still be gliding there
    float MORPH_SEEN = 0.0f;                  // at the last check
    bool MORPH_MIXED = false;                 // the window shows a mixture of two shapes
    static constexpr int looksAtMorph = 10;   // one every 10 ms
    int MORPH_LOOKS = 0;                      // checks left without movement until the morph is at rest
    std::array<int, 8> MORPH_SOURCE_COUNT{};  // changes by the host since the editor opened, for MORPHMENUSRC1 to 8
    SG_EDITOR_SGC_FOR_GUI_UPDATE SGC_GUI_RECORD;
    bool RECORD_CHANGED = false;
    int MORPH_SOURCE = -1;    // place in HOST_PARAMS of the control that moves the morph, -1 = none
    int FIRST_SHAPE = 0;      // what the editor showed when it opened
    bool HAS_EDITED = false;  // since then
    int LAST_STROKE = 0;      // the newest stroke that has arrived from the editor
    int LOADS = 0;            // presets and projects so far: the number of the sound that plays
};

class Engine_FX_Chain : public POST_COMMAND {
public:
    explicit Engine_FX_Chain(fast_Bezier* curves);
    ~Engine_FX_Chain() override;

    // --- Sound
    void prepareToPlay(double sampleRate, int hostBlock);  // [gate]
    /// Runs one slice through modulation and slots, in place. While stopped, only effect types whose rows allow it keep
    /// sounding. `note_value` is the last MIDI note / 127.
    void process(SliceAudio& audio, bool stopped, float note_value) noexcept;  // [audio]
    bool get_READAHEAD() const noexcept;                                       // [audio] some slot wants it
    void set_PREFERENCES_Compute_Waveforms(bool on) noexcept;                  // [audio]
    void Clear_Buffer_After_Load_Preset() noexcept;                            // [audio]
    void update_Sync(bool reset_lfos, bool clear_buffers) noexcept;            // [audio]
    /// Restarts everything that runs in time, in four bursts over the next 51 ms: after a load, values and shapes are
    /// still settling during the first ones.
    void restart_modulation() noexcept;  // [audio]
    /// Makes effects that show a curve send it again: after an editor has opened, and after shapes or morphs have
    /// changed.
    void Wake_Up_GUI() noexcept;                                 // [audio]
    void Update_Morph_TRANSFORMED() noexcept { Wake_Up_GUI(); }  // [audio]

    // --- Modulation structure
    /// Level -1: parameter ID_SG of slot ID_FX, clamped to the parameters it has. Any other level: a modulation
    /// generator. Null if there is none.
    SG* get_SG(const SG_ID& address) const noexcept;  // [audio]
    /// The same for modulation generators only, which are all that the editor addresses.
    SG* get_modulator(const SG_ID& address) const noexcept {  // [audio]
        return address.ID_LV >= 0 ? get_SG(address) : nullptr;
    }
    /// Whether the shape editor is open on this generator.
    bool isEdited(const SG_ID& address) const noexcept {  // [audio]
        return editor.SG_EDITOR_ON && editor.SG_EDITOR_ID == SG_ID{ address.ID_RK, address.ID_LV, 0, address.ID_SG };
    }
    SG* Get_SG_containing(std::string_view text) const noexcept;  // [audio] the first whose label contains the text
    /// The master copy of a generator: its position in MASTER_SG_CHAIN or -1, and the master itself or null.
    int get_master_index(const SG_ID& address) const noexcept;  // [audio]
    SG* get_master(const SG_ID& address) const noexcept;        // [audio]
    /// Marks a generator. The next rebuild removes it, with everything that served only it, and repairs every link.
    /// [audio]
    void LV_delete_on_same(SG* sg) noexcept {
        if (sg != nullptr) sg->to_delete = true;
    }
    /// Must follow every change of the structure: repairs and sorts it, then rebuilds master list and nodes. Addresses
    /// may change, generators stay: to keep an address, look its generator up before the call and read its address
    /// after it. `visit` enters the engine twice, briefly each time. Only one thread at a time may change the
    /// structure. [outside]
    void Rebuild_FX_and_send_to_GUI(bool sendViewData, const EngineVisit& visit = visitAtOnce);

    // --- Controls of the host
    /// Creates HOST_PARAMS, once. The processor then claims each record's `unclaimed` parameter, in order.
    void HOST_PARAM_create_vector();  // [gate]
    /// Takes over what has moved. `force`: also what hasn't. `playing`: the host's transport runs.
    void HOST_PARAM_update_from_host(bool force, bool playing) noexcept;                      // [audio]
    void HOST_PARAM_init_all_values_before_preset_Load(const UserLocks& userLocks) noexcept;  // [audio]
    /// `force`: the state of a project, which wins over what the host plays. `defaultMap`: see set_MIDIAUTO_ON. `call`:
    /// the number of a preset that MIDI has called, which leaves what has been played with the call or since. [audio]
    void HOST_PARAM_update_all_values_after_preset_Load(bool force, const std::vector<MIDIMAP_Structure>* defaultMap,
                                                        int call = 0) noexcept;
    /// Position of a master's float parameter, taken over at once; 0.5 when there is none.
    float get_HOST_PARAM_shape_morph(int master_index) noexcept;  // [audio]
    /// Reports to the host what the engine has moved. The host may call back at once, so never call this inside the
    /// gate. A state restore calls it on its own thread; the message thread's timer passes the time, and only then does
    /// what is played become gestures. [outside]
    void HOST_PARAM_notify_host(std::optional<std::uint32_t> timerMs = std::nullopt);
    /// What the host sends from now on is automation, even if it has been told the same position before. [any thread]
    void expectNoEcho() noexcept;

    // --- MIDI map
    std::vector<MIDIMAP_Structure> MIDIMAP_create_vector() const { return midi.MIDIMAP; }  // [gate]
    /// Collects the bindings again from the generators. No control waits for a controller any more.
    void MIDIMAP_CURRENT_VECTOR_RESET() noexcept;                                // [audio]
    void MIDIMAP_start_learn(int host_position, int level, int index) noexcept;  // [audio] for the next controller
    void MIDIMAP_cancel_learn() noexcept;                                        // [audio]
    void MIDIMAP_forget(int level, int index) noexcept;                          // [audio]
    void MIDIMAP_forget_all() noexcept;                                          // [audio]
    /// Controllers move their controls, and the one that is being learnt gets its control. [audio]
    void takeMidi(const SliceAudio& audio) noexcept;
    /// Switches the user's default map on or off. It applies only while nothing else is bound. `defaultMap` has been
    /// read from its file outside the gate; null when there is none.
    void set_MIDIAUTO_ON(bool on, const std::vector<MIDIMAP_Structure>* defaultMap) noexcept;  // [audio]
    /// Binds again as before a preset was loaded, unless that preset has brought bindings of its own.
    void MIDIMAP_restore(const std::vector<MIDIMAP_Structure>& map) noexcept;  // [audio]
    /// Of the controls that presets leave alone: a project stores them beside its preset.
    std::vector<MIDIMAP_Structure> bindingsOutsidePresets() const;                   // [gate]
    void bindOutsidePresets(const std::vector<MIDIMAP_Structure>& stored) noexcept;  // [audio] before the map is reset

    // --- Edits from the editor
    /// Mode 6 follows the editor's choice of a shape and sends no text; every other mode is an edit.
    void FX_SG_KNOB_SetValue(const SG_ID& address, float value, int mode, bool editing) noexcept;  // [audio]
    /// The master that moves the generator's morph, matched by the number in their labels, or null.
    SG* get_PARENT_SG_move_this_one_auto(const SG_ID& address) noexcept;  // [audio]
    void Send_Label_Value_for_this_sg(SG* sg, bool editing) noexcept;     // [audio]
    /// Moves the morph to a shape, along with the controls that drive it. [audio]
    void selectShape(SG& sg, int shape) noexcept;
    /// The sound no longer matches the preset's file. The window is notified once. [audio]
    void markEdited() noexcept;
    /// After new shapes: sound and view take them over. [audio]
    void shapesHaveChanged(SG& sg) noexcept;
    /// Sends the present text of a control on which the mouse rests.
    void FX_SG_MASTER_KNOB_send_Label_Value_to_GUI(const SG_ID& address) noexcept;  // [audio]
    void forget_sent_labels() noexcept;  // [audio] so that each is sent again
    /// A knob of the shape editor for one input slot: while it is dragged, and when it is released.
    void SG_EDITOR_SGC_Set_Value_from_GUI(SG* sg, int slot, float value) noexcept;       // [audio]
    void SG_EDITOR_SGC_Set_Value_from_GUI_UP(SG* sg, int slot, float value) noexcept;    // [audio]
    void SG_EDITOR_SGC_Global_Update_to_GUI(const SG_ID& address, bool force) noexcept;  // [audio]
    void Enable_SG_EDITOR_SGC_Prop(bool on, const SG_ID& address) noexcept;              // [audio]
    /// Closing the shape editor moves the control of the morph to the shape that was chosen or drawn last. If the
    /// control stays put instead, this is its position. [audio]
    std::optional<float> morphAfterEditor(const SG& edited) const noexcept;

    // --- Reports to the editor
    /// Window settings and element list, and the element list alone; `visit` as in a rebuild.
    void resend_MASTER_ZARN_LOCK_WH_INFO(bool send, const EngineVisit& visit = visitAtOnce);       // [outside]
    void OPENGL_Send_FFX_Data(const EngineVisit& visit = visitAtOnce);                             // [outside]
    void COMMAND_get_ENGINE_POST_To_GUI(std::vector<CommandRecord>& out) { fill_all_posts(out); }  // [audio]
    /// Curves travel in memory that the window lends. A curve that is too large for it is copied here.
    static bool wantsCopy(const COMMAND_POST& record) noexcept;
    void attach_copies(COMMAND_POST& record) const;  // [gate]

    // --- Structure definition and presets
    void load_XML_KELO_FX(const juce::XmlElement* allFx);                                       // [gate]
    void fill_XML_KELO_PRESET(juce::XmlElement* parent, int guiHeight, bool withHeader) const;  // [gate]
    void Load_XML_KELO_PRESET(const juce::XmlElement* presetData, const UserLocks* locks,
                              bool fromHostState);  // [gate]

    // ===== State, used inside the gate =====

    GeneratorList SGCHAIN;          // modulation generators, sorted by level and index
    GeneratorList MASTER_SG_CHAIN;  // the copies that host and view see, in the order of the view's elements
    FixedVisuals VISUAL_SG;
    SliceVector<std::unique_ptr<Engine_FX>> FX_CHAIN;  // the slots, in series
    LevelTable levels;

    fast_Bezier* BEZIER;

    // Modulation
    std::unique_ptr<ModulationTree> tree;
    bool NEEDS_PRE_INIT = false;  // something has changed: the next slice computes every node
    bool hasMovedKnob = false;    // the next slice computes those that follow it
    int REFRESH_COUNT = 3;        // bursts still due after a load, less one: each restarts all that runs in time
    double REFRESH_TIMER = 0.0;   // seconds of sound until the next one

    HostSide host;
    MidiLearn midi;
    PresetState preset;
    EditorSession editor;
    LentMemory lent;  // by the window

private:
    std::vector<SG*> allParameters() const;
    void runModulation(const SliceAudio& audio, float note_value) noexcept;
    /// Once per slice. Returns whether the tempo or the time signature has changed.
    bool prepareModulation(const SliceAudio& audio) noexcept;
    void bind(const SG_ID& address, int channel, int controller) noexcept;
    bool isThePresets(const MIDIMAP_Structure& binding) const noexcept;
    void setBinding(const MIDIMAP_Structure& binding) noexcept;
    SG* masterOf(const KELO_HOST_PARAM& parameter) const noexcept;
    SG* generatorOf(const KELO_HOST_PARAM& parameter) const noexcept;
    void moveGenerator(KELO_HOST_PARAM& parameter, float position) noexcept;
    struct ValueText {
        float position;
        int unit;
    };
    ValueText valueTextOf(const SG_Settings& settings) const noexcept;
    /// The constant behind an input slot of the generator that is open in the shape editor, or null.
    SG_Processor* openSlot(const SG* sg, int slot) const noexcept;
    void followSync(SG_Settings& settings, float value) noexcept;
    void moveMorphWith(const SG_Settings& settings, float value) noexcept;
    bool postMorphedShape(SG& sg, bool standsOnShape) noexcept;  // false until there is memory for it
    void watchMorph(SG& sg) noexcept;
    /// Sent to the element of the generator's master. Without a text, only the drag is reported.
    void postValueText(const SG_ID& address, std::optional<ValueText> text, bool editing) noexcept;

    static constexpr double refreshSeconds = 0.017;

    mutable AddressBook generatorPlaces, masterPlaces;
    SliceVector<bool> activeSlots;  // as of the last slice
    double tempo = 0.0, barSeconds = 2.0;
    int numerator = 0, denominator = 0;
    unsigned sliceCount;
    double secondsPlayed = 0.0;
    bool hasWokenNodes = false;  // the last preparation
};

}  // namespace tovex

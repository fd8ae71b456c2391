// The instrument: the slots in series, the shape generators that move their parameters, and the controls that host, MIDI
// and editor move. One chain per plug-in; the processor owns it.
//
// Threads: the chain has no locks. It is used by whoever holds the engine's gate: the audio thread during a block, or any
// other thread that has entered it. [audio] marks what the audio thread calls: it neither allocates nor waits. [gate] marks
// what takes memory and is only called by the others.
#pragma once

#include "engine/chain/command.h"
#include "engine/chain/host_param.h"
#include "engine/effects/effect_object.h"
#include "engine/shapes/sg.h"

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

namespace juce { class File; class MidiBuffer; class XmlElement; }

namespace tovex {

class Engine_FX;
class SG_Processor;
class fast_Bezier;
struct SG_EDITOR_SGC_FOR_GUI_UPDATE;

using GeneratorList = std::vector<std::unique_ptr<SG>>;
using ProcessorList = std::vector<std::unique_ptr<SG_Processor>>;

inline constexpr int maxLevels = 512, maxIndicesPerLevel = 16;

/// One flag per master, by position: the user has locked it against presets. Read from "userlock.txt" outside the gate.
using UserLocks = std::array<bool, 256>;

/// Where the generator of an address stood when it was last looked up. A remembered place is checked before it is used,
/// so it may go stale without harm; addresses outside the table are searched for.
class AddressBook {
public:
    AddressBook();
    /// Position of the first generator with this address, or -1.
    int find(const GeneratorList& generators, const SG_ID& address) const noexcept;  // [audio]

private:
    mutable std::vector<std::int16_t> places;
};

/// Settings of one level of the modulation structure.
struct LevelTable {
    std::array<float, maxLevels> WH_P;  // proportion of the level's controls
    std::array<bool, maxLevels> WH_S;
    std::array<int, maxLevels> WH_C;    // colour of the level's generators
    char WH_N[maxLevels][128];
    LevelTable() { reset(); }
    void reset();
};

class Engine_FX_Chain : public POST_COMMAND {
public:
    explicit Engine_FX_Chain(fast_Bezier* bezier);
    ~Engine_FX_Chain() override;

    // --- Sound
    void prepareToPlay(double sampleRate, int hostBlock);  // [gate]
    /// One slice through modulation and slots, in place. Stopped, only the slots that must keep running do: Distortion,
    /// Volume and type 14. `note_value` is the last MIDI note / 127.
    void process(SliceAudio& audio, bool stopped, float note_value) noexcept;  // [audio]
    bool get_READAHEAD() const noexcept;                                       // [audio] some Volume slot wants it
    void set_PREFERENCES_Compute_Waveforms(bool on) noexcept;                  // [audio]
    void Clear_Buffer_After_Load_Preset() noexcept;                            // [audio]
    void update_Sync(bool reset_lfos, bool clear_buffers) noexcept;            // [audio]
    /// Effects that show a curve send it again: after an editor has opened, and after shapes or morphs have changed.
    void Wake_Up_GUI() noexcept;               // [audio]
    void Update_Morph_TRANSFORMED() noexcept;  // [audio]

    // --- Modulation structure
    /// Level -1: parameter `ID_SG` of slot `ID_FX`, limited to the parameters it has. Else a modulation generator. Or null.
    SG* get_SG(const SG_ID& address) const noexcept;              // [audio]
    SG* Get_SG_containing(std::string_view text) const noexcept;  // [audio] first generator whose label holds the text
    /// The master copy of a generator, or null; and its position in MASTER_SG_CHAIN, or -1.
    SG* get_master(const SG_ID& address) const noexcept;         // [audio]
    int get_master_index(const SG_ID& address) const noexcept;   // [audio]
    /// Marks the generator, and all that feed its input slots, for removal. The caller removes them and rebuilds.
    void LV_delete_on_same(SG* sg) noexcept;  // [audio]
    /// After every change of the structure: repairs and sorts it, then makes the master list and the processors anew.
    void Rebuild_FX_and_send_to_GUI(bool sendViewData);  // [gate]

    // --- Controls of the host
    /// Makes the parameters once; the processor then claims them in order.
    void HOST_PARAM_create_vector();  // [gate]
    /// Takes over what the host has moved. `force`: also what has not changed. `playing`: the host's transport runs.
    void HOST_PARAM_update_from_host(bool force, bool playing) noexcept;                      // [audio]
    void HOST_PARAM_init_all_values_before_preset_Load(const UserLocks& userLocks) noexcept;  // [gate]
    /// `force`: a state of the host's project, which wins over everything.
    void HOST_PARAM_update_all_values_after_preset_Load(bool force);  // [gate]
    float get_HOST_PARAM_shape_morph(int master_index) noexcept;      // [audio]
    /// Tells the host which parameters the engine has moved. Outside the gate: the host may call back at once.
    void HOST_PARAM_notify_host();  // [message thread, or the caller of a state restore]

    // --- MIDI map
    std::vector<MIDIMAP_Structure> MIDIMAP_create_vector() const;  // [gate]
    void MIDIMAP_CURRENT_VECTOR_RESET() noexcept;                  // [audio]
    void MIDIMAP_forget(int host_position, const SG_ID& generator) noexcept;  // [audio]
    void MIDIMAP_forget_all() noexcept;                                       // [audio]
    void MIDIMAP_cancel_learn() noexcept;                                     // [audio]
    /// Switches the default map on or off. `defaultMap`, read from its file, serves only while no control has a binding.
    void set_MIDIAUTO_ON(bool on, const std::vector<MIDIMAP_Structure>* defaultMap);  // [gate]

    // --- Edits from the editor
    void FX_SG_KNOB_SetValue(const SG_ID& address, float value, int mode, bool editing) noexcept;  // [audio]
    SG* get_PARENT_SG_move_this_one_auto(const SG_ID& address) noexcept;                           // [audio]
    void Send_Label_Value_for_this_sg(SG* sg, bool editing) noexcept;                              // [audio]
    void FX_SG_MASTER_KNOB_send_Label_Value_to_GUI(const SG_ID& address, bool dropText, std::string_view text,
                                                   bool editing) noexcept;                 // [audio]
    void SG_EDITOR_SGC_Set_Value_from_GUI_UP(SG* sg, int slot, float value) noexcept;     // [audio]
    void SG_EDITOR_SGC_Global_Update_to_GUI(const SG_ID& address, bool force) noexcept;   // [audio]
    void Enable_SG_EDITOR_SGC_Prop(bool on, const SG_ID& address) noexcept;               // [audio]

    // --- What the editor is told
    void resend_MASTER_ZARN_LOCK_WH_INFO(bool send);  // [gate] window settings and element list
    void OPENGL_Send_FFX_Data();                      // [gate]
    void COMMAND_get_ENGINE_POST_To_GUI(std::vector<CommandRecord>& out) { fill_all_posts(out); }

    // --- Structure definition and presets
    void load_XML_KELO_FX(const juce::XmlElement* allFx);                                             // [gate]
    void fill_XML_KELO_PRESET(juce::XmlElement* parent, int guiHeight, bool withHeader) const;        // [gate]
    void Load_XML_KELO_PRESET(const juce::XmlElement* presetData, bool applyLocks, bool fromHostState);  // [gate]

    // ===== State, used inside the gate =====

    GeneratorList SGCHAIN;          // modulation generators, sorted by level and index
    GeneratorList MASTER_SG_CHAIN;  // copies that face host and view, in the order of the view's elements
    std::array<std::unique_ptr<SG>, 9> VISUAL_SG;  // BACK, FRONT, PLAQUE 1 and 2, SUPERFORM 1 to 5
    std::vector<std::unique_ptr<Engine_FX>> FX_CHAIN;  // the slots, in series
    LevelTable levels;

    fast_Bezier* BEZIER;
    double SAMPLE_RATE = -1.0, INV_SAMPLE_RATE = 1.0;
    int HOST_BLOCK = 0;
    bool COMPUTE_WAVEFORMS = true;
    bool READAHEAD = false;  // set by the processor before every slice

    // Modulation pass
    ProcessorList SG_PROC_ROOTS;  // one per parameter of every slot
    ProcessorList SG_PROC_CHAIN;  // those of the modulation generators
    std::vector<SG_Processor*> SG_PROC_ORDER;  // in the order in which they run
    std::array<SG_Processor*, 18> PROCESSOR_SGS {};  // stand-ins for the open editor's input slots, owned by SG_PROC_CHAIN
    std::unique_ptr<SG_EDITOR_SGC_FOR_GUI_UPDATE> SGC_GUI_RECORD;
    bool RECORD_CHANGED = false;
    bool NEEDS_PRE_INIT = false;
    int REFRESH_COUNT = 3;       // forced refreshes still to run
    double REFRESH_TIMER = 0.0;  // seconds of sound until the next one
    bool SYNC_CHANGED = true;
    double BAR_SECONDS = 2.0;

    // Host parameters and MIDI map
    std::vector<std::unique_ptr<KELO_HOST_PARAM>> HOST_PARAMS;  // the host's order; never changes once made
    std::vector<MIDIMAP_Structure> MIDIMAP;
    int LEARN_HOST_POS = -1, LEARN_LEVEL = -1, LEARN_INDEX = -1;  // the control that waits for a controller
    bool MIDIMAP_CHANGED = false, MIDI_ACTIVITY = false;
    bool KEEP_MIDI_LEARN = false, MIDIAUTO = false;
    bool LEARN_PANEL_FLAG = false;
    int LEARN_PANEL_VALUE = -1;

    // Preset
    char PRESET_NAME[512] = "INIT";
    char TEMP_DEV_NAME_FOR_PRESET[128] = "";  // text before "_PRESET" in preset files
    bool PRESET_EDITED = false, PRESET_FAVOURITE = false;
    int PresetLockMode = -1;  // -1 off, 0..2 levels, 3 the user's own locks
    int WLMCD = 0;
    bool GUI_HEIGHT_PENDING = false;
    int GUI_HEIGHT = 0;

    // Editor
    bool EDITOR_OPEN = false;  // set by the processor; value texts are made for an open editor only
    bool KNOB_REFRESH_ON = false;
    int KNOB_REFRESH_COUNT = -1;
    bool HELP_OPEN = false, SETTINGS_OPEN = false;
    int METER_LAYOUT = 0;
    bool GRID_EDITOR_ON = false;
    int THEME = 0;  // 0..7, as last reported
    float Global_SCREEN_DIV = 0.75f, Global_SCREEN_DIV_FLW = 0.75f;
    int MASTER_show_ZARN = 0;  // 2 once a structure is loaded
    float ZARN_Lock_WH_Proportion = 6.5f;
    bool ZARN_Lock_WH = false;
    int ZARN_openGL_currently_edited = 0;

    // The shape editor's input slots are being edited
    bool SG_EDITOR_ON = false;
    int SG_EDITOR_RK = -1, SG_EDITOR_LV = -1, SG_EDITOR_IX = -1;
    bool SG_EDITOR_MORPH_DRAG = false;
    float SG_EDITOR_MORPH_LAST = -1.0f;
    std::array<int, 8> MORPH_SOURCE_COUNT {};  // host changes of each morph source since the editor opened

private:
    AddressBook generatorPlaces, masterPlaces;
};

}  // namespace tovex

// Shape generator: one control of the instrument. Its value passes through a drawn curve, or runs along it as an LFO or
// an envelope. Knobs, effect parameters and modulators are all of this one kind.
#pragma once

#include "engine/dsp/toolbox/slice_memory.h"
#include "engine/shapes/grid_work.h"
#include "engine/shapes/morph_pair.h"
#include "engine/shapes/shapes.h"

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

namespace juce {
class File;
class String;
class XmlElement;
}  // namespace juce

namespace tovex {

/// The address of a generator. Level -1 holds the parameters of effect slot ID_FX; levels 0..511 hold the modulators,
/// whose slot is 0.
struct SG_ID {
    int ID_RK = 0, ID_LV = 0, ID_FX = 0, ID_SG = 0;  // rack, level, effect slot, index
    bool operator==(const SG_ID&) const = default;
};

struct SgMode {
    enum { follow, lfo, seq, env, wave, out, meta };
};
struct SgSync {
    enum { none, seconds, bar, midiShot, note };
};                                      // 5 to 9 run free
inline constexpr int showsAsCurve = 5;  // an SG_GUI_SHOWS_AS: the control draws its curve
struct PencilMode {
    enum { point, line, decay, attack, step, block };
};
/// The inputs of a generator. Other generators can feed each of them.
struct InputSlot {
    enum {
        in,
        up,
        down,
        inertia,
        morph,
        rate,
        sync,
        rec,
        range,
        offset,
        attack,
        decay,
        sustain,
        release,
        trigger,
        other,
        process,
        mixer,
        count
    };
};
enum { KELO_VPG_VST, KELO_VPG_PRESET, KELO_VPG_MANUAL, KELO_VPG_LOCK };

using SlotValues = std::array<float, InputSlot::count>;
inline constexpr SlotValues initialSlotValues{ 0.0f, 0.0f, 0.0f, 0.0f, 0.0f, 0.81f, 0.0f, 0.5f, 1.0f,
                                               0.5f, 0.0f, 0.1f, 0.5f, 0.2f, 0.0f,  0.0f, 0.0f, 0.5f };

template <std::size_t size>
constexpr std::array<int, size> allUnset() {
    std::array<int, size> values{};
    values.fill(-1);
    return values;
}

/// A generator's name, place and colours. Only the view, the editor and files need it: see sg_looks.h.
struct SG_Looks;

/// The values of a generator. What the audio thread reads in every slice is placed first, in few cache lines, because a
/// project can hold hundreds of instances. Values run 0..1 unless said otherwise, and -1 in an index means none.
struct SG_Settings : SG_ID {
    static constexpr int mostGridSteps = 64;  // that a curve can be cut into

    int SG_MODE = SgMode::lfo;
    int SG_GUI_SHOWS_AS = 0;

    // The value: at the control, after the shape, and at the end of the chain of followers.
    float SG_GUI_POS_CURRENT_IN = 0.0f, SG_GUI_POS_CURRENT_OUT = 0.0f, SG_GUI_POS_FOLLOW_OUT = 0.0f;
    bool value_updated = false;  // the knob update posts the value and clears it
    bool curve_changed = false;  // the same for the curve
    bool rec_updated = false;    // and for the trail
    bool resync = false;         // start the cycle again

    bool SG_IS_MASTER = false;               // the control that the host sees
    bool SG_IS_CONNECTED_TO_MASTER = false;  // has such a copy
    bool SG_GENERATES_KELO_TRIGS = false;
    bool SG_STICK_SECOND_LFO_TO_HOST = true;
    bool host_forced = false;     // set even when the value is unchanged
    bool fx_active = true;        // the effect slot of this parameter sounds
    bool fx_active_hold = false;  // an effect's On switch: always processed, or the effect could never wake up
    bool SG_IS_FX_DRYWET = false;
    bool moves = false;  // every slice computes it: see markMoving()

    int SG_SYNC = SgSync::none, SG_SYNC_PARENT = SgSync::none;
    int fast_case = -1;  // what kind of curve this is; -1 = not classified since the last change
    double lfo_phase = 0.0;
    double lfo_step = 1.0 / 44100.0;  // cycles per sample
    double SG_SYNC_BAR_IN_SECOND = 4.0;

    // The input slots: value after its shape, value, and final value. In this order, what a slice reads of them lies in
    // two cache lines.
    SlotValues SGC_GUI_CURRENT_OUT = initialSlotValues;
    SlotValues SGC_GUI_CURRENT_IN = initialSlotValues;
    SlotValues SGC_GUI_FOLLOW_OUT = initialSlotValues;

    // Of a simple curve, all that is needed to read it.
    float fast_a = 1.0f, fast_b = 0.0f, fast_a2 = 1.0f, fast_b2 = 0.0f, fast_split = 0.5f;
    int SG_SHAPE_MORPH_MODE = MorphMode::eased;
    int read_ahead_label = -2;  // from the label's tag; -2 = not looked up yet

    // The trail behind a moving knob: the last two places, written in turn.
    struct TrailPoint {
        float x = 0.0f, y = 0.0f, weight = 0.0f;
    };
    struct TrailRing {
        std::array<TrailPoint, 2> points;
        int write_index = 0;
    } rec_ring;
    int rec_counter = 0, rec_interval = 64;  // samples
    bool rec_flag = false;

    // The shape editor's grid and tool.
    int SG_GRID_X = 16, SG_GRID_Y = 16, SG_GRID_XY_LINK = 1, SG_GRID_SNAP = 0, SG_PENCIL_MODE = PencilMode::point;

    // The value operations that hold or wander.
    float hold_value = 1.0f;
    float walk_value = 0.0f, walk_period = 0.0f, walk_amp = 1.0f, walk_counter = 0.0f, walk_offset = 0.0f;
    bool walk_playing = false;
    std::int64_t walk_ppq = 0, walk_other = 0, walk_seed = -1;
    int walk_countdown = -1;
    double walk_rate = 0.0;

    // How the host, presets, the window and other generators refer to this one.
    std::array<int, InputSlot::count> SGC_P = allUnset<InputSlot::count>();  // the generator that feeds each slot
    std::array<int, 4> SG_VPG = allUnset<4>();   // host sort number, preset slot, manual id, lock category 0..6
    int host_param_index = -1;                   // position in HOST_PARAMS
    int SG_MIDIMAP_CH = -1, SG_MIDIMAP_CC = -1;  // channel 1..16; both 0 and -1 mean none
    int CONNECTED_TO_PARENT_SG = -1, CONNECTED_TO_PARENT_LV = -1;                      // feeds the main input
    int CONNECTED_TO_CHILD_GUI_FOLLOW_SG = -1, CONNECTED_TO_CHILD_GUI_FOLLOW_LV = -1;  // its final value is shown here
    int CONNECTED_TO_CHILD_FX_LABEL_LV = -1, CONNECTED_TO_CHILD_FX_LABEL_FX = -1, CONNECTED_TO_CHILD_FX_LABEL_SG = -1;
    int SG_FOLLOW_MASTER_CACHE = -2;  // from the label's tag; -2 = not looked up yet
    int SG_UNIT = 0;
    float SG_GUI_POS_DEFAULT = 0.0f;
    float last_sent_in = -1.0f, last_sent_out = -1.0f, last_sent_follow = -1.0f;  // to the editor; -1 sends again
    int label_unit_sent = -1, label_repeat_count = 0;  // keep unchanged value texts from being sent again and again
    float label_value_sent = -1.0f;
    bool SG_IS_FIXED_VISUAL = false;  // one of the nine that belong to no preset
    bool visible = true, link_post_pending = false;
    double sample_rate = 44100.0;
    int block_size = 64;
    float METAFLOAT = 0.0f;
    int METAINT = 0;
    bool METABOOL = false;
};

/// True for buttons, whose steps are meant to be steps.
inline bool isSelector(const SG_Settings& settings) noexcept {
    return settings.SG_GUI_SHOWS_AS == 2 || settings.SG_GUI_SHOWS_AS == 3;
}

class SG;

/// One shape of a generator as the editor has drawn it, with all that the engine needs to play it at once. Made where
/// memory may be allocated. After the swap it holds what the engine had before.
struct ShapeStroke {
    /// Made from the editor's own copy, which already has the new shape.
    ShapeStroke(const SG& generator, int index);

    KELO_SHAPE_Store shape;
    MorphPair withPrevious, withNext;
    std::vector<KELO_SHAPE_SEGMENT_Store> room;  // for the curve at the morph position
    std::size_t shapeCount;
};

/// What earlier slices found out about the curve at the morph position. Most slices need no more, and never read its
/// segments. A new curve begins with a new memo.
struct CurveMemo {
    // One or two straight lines, if the curve consists of them. Otherwise `after` is where the last look-up ended.
    CurveStretch before, after;
    bool isRead = false, isStraight = false;
    std::int8_t neverFalls = -1;  // -1 = not known
    std::int8_t shapeCount = -1;  // how many shapes the curve was made of,
    float position = -1.0f;       // and for which morph position
};

class SG : public SometimesInSliceMemory {
public:
    static constexpr int maxShapes = 10;

    SG();
    /// A deep copy. Its address differs, so links to the source don't lead to the copy.
    SG(const SG& source);
    explicit SG(const SG* source) : SG(*source) {}
    ~SG();
    SG& operator=(const SG&) = delete;

    /// After every change of SG_LFO_SHAPE: makes neighbouring shapes mixable and marks the curve as out of date.
    void Update_Morph();
    /// The curve at the morph position. Rebuilt in place when it is out of date. Sets `*changed` when the view must
    /// draw it again, never clears it. [audio]
    KELO_SHAPE_Store* Update_SG_LFO_SHAPE_MORPHED(bool* changed, bool force) noexcept;
    std::unique_ptr<KELO_SHAPE_Store> get_Current_Morph_Mix() const;
    std::unique_ptr<KELO_SHAPE_Store> get_Current_Follow_Curve() const;  // the first shape
    void clear_SG_LFO_SHAPE() noexcept { SG_LFO_SHAPE.clear(); }
    /// The shape that editors show and change: the nearest one to the morph position, and the last one while the grid
    /// editor works. 0 without shapes.
    int currentShape() const noexcept;
    const KELO_SHAPE_Store* gridShape() const noexcept;  // the same, if the grid editor is making it; otherwise null
    /// Swaps the shapes, their history and all that Update_Morph made of them. New shapes can thus be prepared in a
    /// generator of their own and taken over between two blocks of sound, and the old ones are freed elsewhere. [audio]
    void swapShapes(SG& prepared) noexcept;
    void swapHistory(SG& prepared) noexcept;              // [audio]
    void setShapeSpeed(int index, float speed) noexcept;  // [audio]
    /// Swaps one shape, but keeps its grid editor data. False, and nothing changes, when the length of the list has
    /// changed in the meantime. [audio]
    bool replaceShape(int index, ShapeStroke& stroke) noexcept;
    /// 1 to 9 when the generator only passes its input through a straight line, two of them or a step; 0 otherwise.
    /// Remembered in the settings until the shapes change. See fast_path.h. [audio]
    int is_in_out_fast_process() noexcept;

    float get_morph_position() const noexcept { return settings.SGC_GUI_FOLLOW_OUT[InputSlot::morph]; }
    void set_morph_position(float position) noexcept;

    /// Reads an element of the structure. A missing key gives its default, so a writer must write every key.
    void load_XML_this(const juce::XmlElement* element, bool compact);
    /// Reads an element of a preset: the value, the shapes and how they are edited.
    void load_XML_this_PRESET(const juce::XmlElement* element, bool compact, bool with_midi);
    void load_XML_ALL_LFO_SHAPE(const juce::XmlElement* list);
    /// False when the file could not be written; an older file then stays as it was.
    bool Save_Shape_to_Path(const juce::File& path, int index) const;

    alignas(64) SG_Settings settings;

    alignas(64) CurveMemo memo;
    std::vector<KELO_SHAPE_Store> SG_LFO_SHAPE;  // up to maxShapes, in morph order
    bool morph_dirty = false;                    // the curve at the morph position must be rebuilt
    KELO_SHAPE_Store SG_LFO_SHAPE_MORPHED;

    const std::unique_ptr<SG_Looks> looks;                               // never null
    std::vector<KELO_SHAPE_Store> SG_LFO_MORPH_START, SG_LFO_MORPH_END;  // neighbours with equally many segments
    GridWork grid;                                                       // on SG_LFO_SHAPE
    std::shared_ptr<StrokeHistory> strokes;                              // there; null until an editor shows it
    std::shared_ptr<const ShapeHistory> history;                         // other lists; null if there are none
    std::uint32_t shapeChanges = 0;  // raised by every stroke and swap: shapes prepared before it are out of date
    std::uint32_t shapeState = 0;    // its value when these shapes were made: UNDO and REDO bring it back with them

    std::unique_ptr<KELO_SHAPE_Store> display_shape;  // left by an effect; the knob update takes it
    bool to_delete = false;
};

}  // namespace tovex

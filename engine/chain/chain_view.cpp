// What the chain reports to the editor about its controls: the list of elements, and what is copied for it on the way.
#include "engine/chain/engine_fx_chain.h"
#include "engine/chain/messages/shape_messages.h"
#include "engine/chain/messages/view_messages.h"
#include "engine/chain/reports.h"
#include "engine/chain/units.h"
#include "engine/shapes/sg_looks.h"

#include <juce_core/juce_core.h>

#include <algorithm>
#include <cstring>

namespace tovex {

namespace {

// The table below is indexed by SG_GUI_SHOWS_AS, so its order matters: 7 gives type 1 with fixed
// id 999, and 11 gives type 35 without a fixed id.
struct ElementKind {
    int type;
    int fixedId = 0;  // of the nine fixed visuals, in place of preset slot and manual id
};

/// By SG_GUI_SHOWS_AS.
// clang-format off
constexpr ElementKind elementKinds[] = {
    { ElementType::knob }, { ElementType::knob },
    { ElementType::buttons }, { ElementType::buttons },
    { ElementType::followCurve }, { ElementType::followCurve },
    { ElementType::knob },
    { 1, 999 }, { 29, 998 }, { 7, 997 }, { 8, 996 }, { 35 },             // back, front, plaques
    { 2, 995 }, { 3, 994 }, { 4, 993 }, { 35 }, { 5, 992 }, { 6, 991 },  // superforms
};
// clang-format on

void fillLook(FFX_Element& element, const SG_Settings& s, const SG_Looks& looks) {
    element.level = s.ID_LV, element.index = s.ID_SG;
    element.gridDivisionsX = s.SG_GRID_X, element.gridDivisionsY = s.SG_GRID_Y;
    element.labelX = looks.SG_MASTER_FINAL_LABEL_X, element.labelY = looks.SG_MASTER_FINAL_LABEL_Y;
    element.labelSize = looks.SG_MASTER_FINAL_LABEL_HSIZE, element.labelFont = looks.SG_MASTER_FINAL_LABEL_FONT;
    element.valueX = looks.SG_MASTER_FINAL_UNIT_X, element.valueY = looks.SG_MASTER_FINAL_UNIT_Y;
    element.valueSize = looks.SG_MASTER_FINAL_UNIT_HSIZE, element.valueFont = looks.SG_MASTER_FINAL_UNIT_FONT;
    element.visible = s.visible;
    for (std::size_t i = 0; i < looks.SG_COLOR.size(); ++i)
        for (const int part : { 0, 1, 2, 3 }) {  // red, green, blue, alpha
            // Each colour is packed with alpha on top: 0x80FF4020 gives red 255, green 64, blue 32
            // and alpha 128. The parts stay in the range 0 to 255 and are not scaled to 1.
            constexpr int bits[] = { 16, 8, 0, 24 };
            element.colours[i][part] =
                static_cast<float>(static_cast<unsigned>(looks.SG_COLOR[i]) >> bits[part] & 0xFFu);
        }
    // Both copies run over the full length of the source, so styleValues and groups must be at
    // least as long as FFX_PARAM and FFX_GROUP.
    std::copy(looks.FFX_PARAM.begin(), looks.FFX_PARAM.end(), element.styleValues);
    std::copy(looks.FFX_GROUP.begin(), looks.FFX_GROUP.end(), element.groups);
    element.value = s.SG_GUI_POS_CURRENT_IN, element.outputValue = s.SG_GUI_POS_CURRENT_OUT;
    element.auxValue = s.SG_GUI_POS_FOLLOW_OUT, element.defaultValue = s.SG_GUI_POS_DEFAULT;
    element.unit = s.SG_UNIT;
    element.lockGroup = s.SG_VPG[KELO_VPG_LOCK];
    element.manualId = s.SG_VPG[KELO_VPG_MANUAL], element.linkId = s.SG_VPG[KELO_VPG_PRESET];
    // The size comes from the destination, so SG_FINAL_LABEL must hold at least that many bytes.
    std::memcpy(element.label, looks.SG_FINAL_LABEL, sizeof element.label);

    juce::String text;
    // Building a juce::String can allocate, which is one reason why the elements are described
    // after the visit and not in it.
    UNIT_get_LABEL(false, text, s.SG_UNIT, s.SG_GUI_POS_CURRENT_IN);
    text.copyToUTF8(element.valueText, sizeof element.valueText);
    text.copyToUTF8(element.valueTextCopy, sizeof element.valueTextCopy);
    element.trail = trailOf(s);
}

/// What an element shows of its generator, copied while the engine is paused.
struct Shown {
    // Must be set before copy is called, which reads the kind from it. describe follows this
    // pointer and looks again after the visit, so both objects have to outlive the whole call.
    const SG* master;  // place, size and kind, which only a rebuild changes
    const SG_Looks* looks;
    SG_Settings generator;
    int shapeCount = 0;
    ElementKind kind;
    std::unique_ptr<KELO_SHAPE_Store> shape;

    // The kind comes from the master, but the mode, the settings and the curve come from the
    // source, which is the master itself when there is no generator.
    void copy(const SG& source) {
        looks = source.looks.get();
        generator = source.settings;
        shapeCount = static_cast<int>(source.SG_LFO_SHAPE.size());
        const int showsAs = master->settings.SG_GUI_SHOWS_AS, mode = generator.SG_MODE;
        // The cast turns a negative value into a huge one, so a single comparison rejects both
        // ends. Kind then keeps type 0 and no fixed id.
        if (static_cast<std::size_t>(showsAs) < std::size(elementKinds)) kind = elementKinds[showsAs];
        if (kind.type != ElementType::followCurve) return;

        const bool isOwnCurve = showsAs == showsAsCurve;
        // An element with showsAsCurve shows the first curve in follow and wave mode, the morph
        // mix as morphCurve in lfo mode, and otherwise otherCurve without a shape. Other elements
        // of the followCurve type keep that type in each mode and get a shape only in follow and
        // lfo mode.
        const bool showsFirst = mode == SgMode::follow || (isOwnCurve && mode == SgMode::wave);
        if (isOwnCurve && !showsFirst)
            kind.type = mode == SgMode::lfo ? ElementType::morphCurve : ElementType::otherCurve;
        if (showsFirst)
            shape = source.get_Current_Follow_Curve();
        else if (mode == SgMode::lfo)
            shape = source.get_Current_Morph_Mix();
    }
};

/// Place and size come from the master, everything that an edit can change from the generator itself.
std::unique_ptr<FFX_Element> describe(Shown& shown) {
    // The shape is moved out of shown, so each Shown can be described only once.
    auto element = std::make_unique<FFX_Element>();
    fillLook(*element, shown.generator, *shown.looks);
    element->hostParamIndex = shown.master->settings.host_param_index;
    element->x = shown.master->looks->SG_GUI_X, element->y = shown.master->looks->SG_GUI_Y;
    element->w = shown.master->looks->SG_GUI_W, element->h = shown.master->looks->SG_GUI_H;
    element->shapeCount = shown.shapeCount;
    element->type = shown.kind.type;
    // Has to follow fillLook, which has already written the manual and link ids from the settings.
    // A fixedId of 0 leaves those in place.
    if (shown.kind.fixedId != 0) element->manualId = element->linkId = shown.kind.fixedId;
    element->shape = std::move(shown.shape);
    element->set_all_FFX_PROPS_FINAL_LABEL();
    return element;
}

/// The captions of the shape editor's knobs, with the units of their values.
struct SlotCaption {
    const char* text;
    int unit;
};
// clang-format off
constexpr SlotCaption slotCaptions[InputSlot::count] = {
    { "In : ", unit::percent }, { "Slide Up : ", unit::slideSeconds8 }, { "Slide Dw : ", unit::slideSeconds8 },
    { "Inertia : ", unit::percent }, { "Shape : ", unit::percent }, { "Rate : ", unit::percent /* or by sync type */ },
    { "Sync : ", unit::rateSync }, { "LFO Rec: ", unit::instantRecord }, { "Range : ", unit::percent },
    { "Offset: ", unit::percent }, { "Attack : ", unit::seconds8 }, { "Decay : ", unit::seconds8 },
    { "Sustain : ", unit::percent }, { "Release : ", unit::seconds8 }, { "EnvTrig : ", unit::onOff },
    { "Other : ", unit::percent }, { "Proc : ", unit::process }, { "Mixer: ", unit::bipolarPercent },
};
// clang-format on

juce::String slotText(const report::SlotText& slot) {
    // A slot number out of range gets the first or last caption instead of reading past the table.
    const SlotCaption& caption = slotCaptions[std::clamp(slot.slot, 0, InputSlot::count - 1)];
    juce::String value;
    // Only the rate has a unit that depends on the sync type; the other slots use the one in the
    // table.
    UNIT_get_LABEL(false, value, slot.slot == InputSlot::rate ? UNIT_of_sync(slot.sync, caption.unit) : caption.unit,
                   slot.value);
    return caption.text + value;
}

}  // namespace

FFX_TRAIL_Struct trailOf(const SG_Settings& settings) noexcept {
    // The names stand for places 0 and 1 of the ring, whichever was written last; write_index goes
    // along unchanged. The result lists both x, then both y, then both weights.
    const auto& [older, newer] = settings.rec_ring.points;
    return { older.x, newer.x, older.y, newer.y, older.weight, newer.weight, settings.rec_ring.write_index };
}

void writeValueText(COMMAND_POST& record) {
    juce::String text;
    if (auto* const value = record.as<report::ValueText>()) {
        // The flag is cleared in the record itself, so the text is written once. A record whose
        // flag is already off keeps the text it has.
        if (!std::exchange(value->isUnwritten, false)) return;
        UNIT_get_LABEL(false, text, value->unit, value->position);
    } else if (const auto* const slot = record.as<report::SlotText>()) {
        text = slotText(*slot);
    } else {
        return;
    }
    // The short form cuts the text to what fits in the record and attaches no memory.
    record.text.setShort(text.toRawUTF8());
}

void writeSlotValues(SG_EDITOR_SGC_FOR_GUI_UPDATE& target, const SG& sg,
                     const SG_EDITOR_SGC_FOR_GUI_UPDATE& present) noexcept {
    // The list is set aside with its storage and put back after the assignment, so the capacity it
    // was given earlier is still there when the marks are filled in.
    auto marks = std::move(target.extra_list);
    marks.clear();
    target = present;  // whose own list is always empty
    target.extra_list = std::move(marks);
    target.slot_value = sg.settings.SGC_GUI_CURRENT_IN;
    target.has_curve = sg.display_shape != nullptr;
    // These values stand when there is no curve to show: both positions 0 and speed 1.
    target.curve_values = { 0.0f, 0.0f, 1.0f };
    if (const KELO_SHAPE_Store* const curve = sg.display_shape.get()) {
        target.curve_values = { curve->display_in, curve->display_out, curve->display_speed };
        // Marks beyond the reserved capacity are dropped so that nothing is allocated: with 40
        // marks and room for 32, the first 32 are taken.
        const auto room = std::min(curve->extra_list.size(), target.extra_list.capacity());
        target.extra_list.assign(curve->extra_list.begin(),
                                 curve->extra_list.begin() + static_cast<std::ptrdiff_t>(room));
    }
}

void Engine_FX_Chain::resend_MASTER_ZARN_LOCK_WH_INFO(bool send, const EngineVisit& visit) {
    if (!send) return;
    // The proportion is posted whenever send is set, but the elements are built only for these two
    // values.
    const bool hasView = editor.MASTER_show_ZARN == 1 || editor.MASTER_show_ZARN == 2;
    visit([&] { post(report::ViewProportion{ .widthToHeight = editor.ZARN_Lock_WH_Proportion }); });
    if (hasView) OPENGL_Send_FFX_Data(visit);
}

void Engine_FX_Chain::OPENGL_Send_FFX_Data(const EngineVisit& visit) {
    if (MASTER_SG_CHAIN.empty()) return;
    // Sized before the visit, so that the list itself does not grow while the engine is paused.
    std::vector<Shown> shown(MASTER_SG_CHAIN.size());
    visit([&] {
        for (std::size_t i = 0; i < shown.size(); ++i) {
            const SG& master = *MASTER_SG_CHAIN[i];
            // Fixed visuals have no generator to look up. They, and masters whose address finds
            // nothing, are described from the master itself.
            const SG* const generator = master.settings.SG_IS_FIXED_VISUAL ? nullptr : get_SG(master.settings);
            shown[i].master = &master;
            shown[i].copy(generator != nullptr ? *generator : master);
        }
    });
    auto elements = std::make_unique<ElementList>();
    // Runs between the two visits, so that creating the elements and formatting their texts does
    // not hold up the engine.
    for (Shown& element : shown) elements->push_back(describe(element));
    visit([&] {
        // The list and the reset of the sent values share one visit, so no value can be reported
        // between them and then count as sent to the new elements.
        post({ report::ElementsBuilt{}, CommandPayload(std::move(elements)) });
        for (const auto& generator : SGCHAIN) {  // what was sent before belongs to older elements
            SG_Settings& control = generator->settings;
            control.last_sent_in = control.last_sent_out = control.last_sent_follow = -1.0f;
            control.value_updated = true;
        }
        for (const auto& master : MASTER_SG_CHAIN) {
            // An empty label starts with 0 and matches neither sign.
            const char first = master->looks->SG_FINAL_LABEL[0];
            if ((first == '*' || first == '+') && !master->settings.SG_IS_FIXED_VISUAL)
                Send_Label_Value_for_this_sg(get_SG(master->settings), false);
        }
    });
}

// False once a payload is attached, so a record is not given a second copy.
bool Engine_FX_Chain::wantsCopy(const COMMAND_POST& record) noexcept {
    const auto* const moved = record.as<report::ElementMoved>();
    return !record.payload && (record.as<report::MorphedShape>() != nullptr || (moved != nullptr && moved->hasCurve));
}

// Does not look at hasCurve itself, so wantsCopy has to be asked first. It allocates the copied
// curve and changes only the record, not the chain.
void Engine_FX_Chain::attach_copies(COMMAND_POST& record) const {
    const auto* const moved = record.as<report::ElementMoved>();
    const auto* const morphed = record.as<report::MorphedShape>();
    // as gives null for any other message, so at most one of the two pointers is set. If neither
    // is, or the generator is not found, the record goes on without a payload.
    const SG* const sg = moved != nullptr     ? get_modulator(moved->generator)
                         : morphed != nullptr ? get_modulator(morphed->generator)
                                              : nullptr;
    if (sg != nullptr) record.payload = CommandPayload(std::make_unique<KELO_SHAPE_Store>(shownCurveOf(*sg)));
}

}  // namespace tovex

/*
 * Reads and writes a control's settings and curves as XML, in two forms: its whole state and a
 * preset. Settings go through tables of keys, and the curves sit in a child element of their own.
 * A preset isn't read straight into the live SG: the constructor of SG_PresetValues parses it into
 * an SG of its own, and applyTo then copies the permitted keys and swaps the curves in. Keys come
 * before curves, because takesShapes decides by the settings whether a list is read or replaced by
 * one diagonal.
 */
#include "engine/shapes/sg_keys.h"
#include "engine/shapes/sg_preset.h"
#include "engine/shapes/shape_files.h"

#include "engine/dsp/toolbox/xml.h"

#include <juce_core/juce_core.h>

#include <utility>

namespace tovex {
namespace {

// HS has two meanings: on a preset's element it tells whether there is an editing part, on the
// shape list it is the number of shapes.
constexpr const char *shapeList = "all_shapes", *hasShapeLong = "has_shape", *hasShapeCompact = "HS";

// A control that is drawn as a knob has these proportions unless its element sets others.
const SG_Key knobProportions[] = {
    { "FFX_PARAM52", "I52", KeyRule::real, 1.0, { &SG_Looks::FFX_PARAM, 52 } },
    { "FFX_PARAM53", "I53", KeyRule::real, 0.341, { &SG_Looks::FFX_PARAM, 53 } },
};

}  // namespace

void SG::load_XML_this(const juce::XmlElement* element, bool compact) {
    readKeys(element, compact, *this);

    SG_Settings& s = settings;
    // Comes after readKeys, since the choice depends on the SG_GUI_SHOWS_AS of this element.
    if (s.SG_GUI_SHOWS_AS == 0 || s.SG_GUI_SHOWS_AS == 1 || s.SG_GUI_SHOWS_AS == 6)
        for (const SG_Key& key : knobProportions) readKey(key, element, compact, *this);
    if (s.CONNECTED_TO_CHILD_GUI_FOLLOW_LV == s.ID_LV && s.CONNECTED_TO_CHILD_GUI_FOLLOW_SG == s.ID_SG)  // itself
        s.CONNECTED_TO_CHILD_GUI_FOLLOW_LV = s.CONNECTED_TO_CHILD_GUI_FOLLOW_SG = -1;

    if (element != nullptr) load_XML_ALL_LFO_SHAPE(element->getChildByName(shapeList));
    Update_Morph();
}

// Without a list the present curves stay; with one they are dropped first, whatever it holds.
void SG::load_XML_ALL_LFO_SHAPE(const juce::XmlElement* list) {
    if (list == nullptr) return;
    SG_LFO_SHAPE.clear();
    if (!SG_PresetValues::takesShapes(settings)) {
        SG_LFO_SHAPE.push_back(KELO_SHAPE_Store::diagonal());
        return;
    }
    // The compact form has no shape_size, so the default of -1 leads on to HS; with neither, the
    // count is 0.
    int count = leadingInteger(list->getStringAttribute("shape_size", "-1"));
    if (count == -1) count = leadingInteger(list->getStringAttribute(hasShapeCompact, "0"));
    for (int i = 0; i < std::min(count, maxShapes); ++i) {
        const juce::XmlElement* element = list->getChildByName("SH" + juce::String(i));
        if (element == nullptr) break;
        // A shape that readShape gives nothing for is skipped and the later ones move down: if SH1
        // fails, SH2 lands at index 1. A missing element ends the loop instead.
        if (auto shape = readShape(element)) SG_LFO_SHAPE.push_back(std::move(*shape));
    }
}

void SG::load_XML_this_PRESET(const juce::XmlElement* element, bool compact, bool with_midi) {
    if (element == nullptr) return;
    SG_PresetValues(*element, compact, SG_PresetValues::takesShapes(settings)).applyTo(*this, with_midi);
}

bool SG::Save_Shape_to_Path(const juce::File& path, int index) const {
    return index >= 0 && index < static_cast<int>(SG_LFO_SHAPE.size()) && saveShape(path, SG_LFO_SHAPE[index]);
}

bool SG_PresetValues::takesShapes(const SG_Settings& target) noexcept {
    return !target.SG_IS_CONNECTED_TO_MASTER || target.SG_GUI_SHOWS_AS == showsAsCurve;
}

SG_PresetValues::SG_PresetValues(const juce::XmlElement& element, bool compact, bool target_takes_shapes)
    : prepared(std::make_unique<SG>()),
      hasEditing(element.getBoolAttribute(compact ? hasShapeCompact : hasShapeLong, true)) {
    // load_XML_ALL_LFO_SHAPE below asks takesShapes about the prepared SG, so the target's answer
    // is handed over in this flag.
    prepared->settings.SG_IS_CONNECTED_TO_MASTER = !target_takes_shapes;
    for (const SG_Key& key : sgKeys())
        if (key.preset != PresetPart::none) readKey(key, &element, compact, *prepared);
    // Earlier presets mark every grid as linked. Linking makes both sides equal, so one with unequal sides was never
    // linked.
    if (prepared->settings.SG_GRID_X != prepared->settings.SG_GRID_Y) prepared->settings.SG_GRID_XY_LINK = 0;

    const juce::XmlElement* list = hasEditing ? element.getChildByName(shapeList) : nullptr;
    if (list == nullptr) return;
    hasShapes = true;
    prepared->load_XML_ALL_LFO_SHAPE(list);
    prepared->Update_Morph();
}

// Parsing and Update_Morph are already done in the constructor, so that only copies and swaps
// remain here.
void SG_PresetValues::applyTo(SG& target, bool with_midi) noexcept {
    const auto isTaken = [&](PresetPart part) {
        switch (part) {
            case PresetPart::value:
                return true;
            case PresetPart::editing:
                return hasEditing;
            case PresetPart::midi:
                return hasEditing && with_midi;
            case PresetPart::meta:
                return target.settings.SG_MODE == SgMode::meta;
            default:
                return false;
        }
    };
    for (const SG_Key& key : sgKeys())
        if (isTaken(key.preset)) copyKey(key, *prepared, target);
    target.settings.SG_GUI_POS_CURRENT_OUT = target.settings.SG_GUI_POS_FOLLOW_OUT =
        target.settings.SG_GUI_POS_CURRENT_IN;
    if (hasShapes)
        target.swapShapes(*prepared);
    else
        target.swapHistory(*prepared);  // a load ends the history in any case
}

void fill_XML_this_PRESET(juce::XmlElement& element, const SG& live, bool has_shape) {
    const SG_Settings& settings = live.settings;
    const auto write = [&](PresetPart part, auto isWanted) {
        for (const SG_Key& key : sgKeys())
            if (key.preset == part && isWanted(key)) writeKey(key, element, true, live);
    };
    const auto all = [](const SG_Key&) { return true; };
    const auto changed = [&](const SG_Key& key) { return !isInitial(key, live); };

    if (settings.SG_MODE == SgMode::follow) write(PresetPart::value, changed);  // every other mode computes its value
    // Written even when it is 0, because the constructor of SG_PresetValues takes a missing flag
    // as true.
    element.setAttribute(hasShapeCompact, has_shape ? 1 : 0);
    if (has_shape) {
        write(PresetPart::editing, all);
        auto* list = element.createNewChildElement(shapeList);
        // Three shapes give an HS of 3 and the elements SH0 to SH2, which load_XML_ALL_LFO_SHAPE
        // finds again through its fallback from shape_size.
        list->setAttribute(hasShapeCompact, static_cast<int>(live.SG_LFO_SHAPE.size()));
        for (int i = 0; i < static_cast<int>(live.SG_LFO_SHAPE.size()); ++i)
            writeShape(*list, live.SG_LFO_SHAPE[i], "SH" + juce::String(i));
    }
    if (settings.SG_MIDIMAP_CH > 0) write(PresetPart::midi, all);
    if (settings.SG_MODE == SgMode::meta) write(PresetPart::meta, changed);
}

}  // namespace tovex

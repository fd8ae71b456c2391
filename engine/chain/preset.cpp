/*
 * Carries presets between the engine and XML, in two stages each way. Saving copies the live
 * generators and the header into a PresetSnapshot, which then writes its elements without the
 * chain; loading reads an element into a PreparedPreset against a list of controls, and applyTo
 * hands the finished values to the chain. Both directions identify a control by its preset slot,
 * not by pointer or position. The two Engine_FX_Chain methods run both stages in one call. The
 * user's locks are kept separately, in a file of digits.
 */
#include "engine/chain/preset.h"

#include "engine/chain/label_tags.h"
#include "engine/chain/preferences.h"
#include "engine/chain/preset_locks.h"
#include "engine/chain/preset_trailer.h"
#include "engine/dsp/toolbox/file_names.h"
#include "engine/dsp/toolbox/files.h"
#include "engine/dsp/toolbox/found_files.h"
#include "engine/dsp/toolbox/numeric.h"
#include "engine/dsp/toolbox/paths.h"
#include "engine/dsp/toolbox/text.h"
#include "engine/dsp/toolbox/xml.h"
#include "engine/shapes/grid_walk.h"
#include "engine/shapes/morph_optimizer.h"
#include "engine/shapes/sg_looks.h"

#include <juce_core/juce_core.h>

#include <algorithm>
#include <array>

namespace tovex {
namespace {

constexpr const char* bindingTag = "MIDI";  // a controller and the position of its control in the host's list

/// The generator that a preset's slot moves, or null.
SG* findControl(const Engine_FX_Chain& chain, int presetSlot) noexcept {
    // Searched anew for each value, because a PreparedPreset holds slot numbers and not pointers.
    // A control that has gone since the preset was read gives null and is skipped.
    for (const auto& sg : chain.SGCHAIN)
        if (sg->settings.SG_IS_CONNECTED_TO_MASTER && sg->settings.SG_VPG[KELO_VPG_PRESET] == presetSlot)
            return sg.get();
    return nullptr;
}

/// Projects come from anywhere, and a preset is saved under its name. One that could name a file elsewhere, or none at
/// all, is changed; players may have given their own files names that are only possible on their system.
juce::String nameInside(const juce::String& name) {
    // A name that placeInside leaves unchanged is accepted. Any other is kept only if the presets
    // folder has a file for it whose own preset name is the same text, so a name that leads to a
    // different file doesn't pass.
    const auto inside = placeInside(name);
    if (inside == name) return name;
    const auto own = fileIn(Paths::get(Folder::presets), name + ".txt");
    if (own.existsAsFile() && presetNameOf(own) == name) return name;
    // The last resort uses what follows the last slash or backslash: "a/b\c" gives "c". Without a
    // separator the index is -1, so the substring starts at 0 and is the whole name.
    return inside.isNotEmpty() ? inside : possibleFileName(name.substring(name.lastIndexOfAnyOf("/\\") + 1));
}

}  // namespace

PresetSnapshot::PresetSnapshot(const Engine_FX_Chain& chain) : hasMasters(!chain.MASTER_SG_CHAIN.empty()) {
    std::copy(std::begin(chain.preset.PRESET_NAME), std::end(chain.preset.PRESET_NAME), header.name);
    header.isEdited = chain.preset.isEditedByHand();
    header.isFavourite = chain.preset.PRESET_FAVOURITE;
    header.gridCodes = chain.preset.WLMCD;
    header.otherBindings = chain.bindingsOutsidePresets();
    for (const auto& master : chain.MASTER_SG_CHAIN) {
        const SG_Settings& facing = master->settings;
        const int presetSlot = facing.SG_VPG[KELO_VPG_PRESET];
        if (facing.SG_IS_FIXED_VISUAL || presetSlot == -1) continue;
        // The live generator, not its master: an edit of a shape reaches the master only with the next rebuild.
        const SG* const live = chain.get_SG(facing);
        if (live == nullptr) continue;
        // The copy gets settings, shapes and grid; its other members stay as the constructor
        // leaves them, so writing can't rely on them.
        auto copy = std::make_unique<SG>();
        copy->settings = live->settings;
        copy->SG_LFO_SHAPE = live->SG_LFO_SHAPE;
        copy->grid = live->grid;
        if (live->grid.isOn()) {
            // Goes from a place in the host's list to the master it moves, and from there to the
            // preset slot. The result is -1 if there is no such place or it moves no master; that
            // matches no stored control, as those with slot -1 were skipped above.
            const auto slotOf = [&chain](int place) {
                const KELO_HOST_PARAM* const control = chain.host.at(place);
                const int moved = control != nullptr ? control->HP_MASTER_INDEX : -1;
                return moved < 0
                           ? -1
                           : chain.MASTER_SG_CHAIN[static_cast<std::size_t>(moved)]->settings.SG_VPG[KELO_VPG_PRESET];
            };
            // The size is taken before the push_back below, so it is the index this copy is about
            // to get.
            gridEditor = { controls.size(), slotOf(chain.editor.MORPH_SOURCE), slotOf(live->grid.rate.control),
                           chain.morphAfterEditor(*live) };
        }
        controls.push_back({ presetSlot, facing.SG_MODE < SgMode::seq, std::move(copy) });
    }
}

// Const, yet it changes the copies: `live` points to an SG that isn't const. The engine's own
// generators stay as they are, and the grid editor stays open there.
void PresetSnapshot::leaveGridEditor(const GridEditor& open) const {
    SG& curve = *controls[open.curve].live;
    if (!curve.grid.isOn()) return;  // this copy has been written before
    // Copied now because the grid is cleared below, while the rate's two positions are needed
    // after that.
    const ControlMove rate = curve.grid.rate;
    fast_Bezier curves;
    GridWalk::End end = GridWalk(curve.SG_LFO_SHAPE, curve.grid, &curves, {}).ended();
    if (end.isAllMade && readPreference(Preference::autoOptimize)) optimizeMorphs(end.shapes, true, &curves);
    // Has to come before the grid is cleared, as the earlier morph mode is stored in it.
    if (!end.isKept) curve.settings.SG_SHAPE_MORPH_MODE = curve.grid.own->morphMode;
    curve.SG_LFO_SHAPE = std::move(end.shapes);
    curve.grid = {};
    const int count = static_cast<int>(curve.SG_LFO_SHAPE.size());
    // A fixed position wins if there is one. Otherwise the walk's last morph is rounded to a step
    // among the final shapes, so `count` must be taken after they have moved in.
    const float morph = open.morph.value_or(positionOfStep(quantize_01(end.morph, count), count));
    curve.set_morph_position(morph);
    for (const Control& control : controls) {
        float& position = control.live->settings.SG_GUI_POS_CURRENT_IN;
        if (control.presetSlot == open.morphSlot) position = morph;
        // The rate goes back only if it still stands exactly where the editor's move put it; a
        // position changed since then is stored as it is.
        if (control.presetSlot == open.rateSlot && !end.isKept && position == rate.to) position = rate.from;
    }
}

void PresetSnapshot::writeTo(juce::XmlElement& parent, int guiHeight, bool withHeader) const {
    if (!hasMasters) return;
    // Must run before the controls are written, as it changes the copies they are written from. On
    // a second call the grid is already off and nothing happens.
    if (gridEditor) leaveGridEditor(*gridEditor);
    auto& data = *parent.createNewChildElement("Preset_Data");
    data.setAttribute("SHO", 1);  // compact keys
    if (guiHeight > 0) data.setAttribute("GUIH", guiHeight);
    if (withHeader) {
        // The star in front carries the edited mark: "*Bass" is read back as "Bass", edited.
        data.setAttribute("LP", (header.isEdited ? "*" : "") + juce::String::fromUTF8(header.name));
        data.setAttribute("FV", header.isFavourite ? 1 : 0);
        data.setAttribute("WLMCD", header.gridCodes);
        for (const MIDIMAP_Structure& binding : header.otherBindings) {
            auto& element = *data.createNewChildElement(bindingTag);
            element.setAttribute("MCH", binding.MIDIMAP_CH);
            element.setAttribute("MCC", binding.MIDIMAP_CC);
            element.setAttribute("HOST", binding.MIDIMAP_HOST_POS);
        }
    }
    // Tags count from 1, so slot 0 is written as PR1; the reader subtracts the 1 again.
    for (const Control& control : controls)
        fill_XML_this_PRESET(*data.createNewChildElement("PR" + juce::String(control.presetSlot + 1)), *control.live,
                             control.hasShape);
}

// takesShapes is settled here, during the visit to the chain, so that reading the XML afterwards
// doesn't need the chain.
std::vector<PresetControl> presetControls(const Engine_FX_Chain& chain) {
    std::vector<PresetControl> controls;
    for (const auto& sg : chain.SGCHAIN)
        if (sg->settings.SG_IS_CONNECTED_TO_MASTER && sg->settings.SG_VPG[KELO_VPG_PRESET] >= 0)
            controls.push_back({ sg->settings.SG_VPG[KELO_VPG_PRESET], SG_PresetValues::takesShapes(sg->settings) });
    return controls;
}

PreparedPreset::PreparedPreset(const juce::XmlElement& presetData, const std::vector<PresetControl>& controls,
                               bool fromHostState)
    : isHostState(fromHostState), guiHeight(leadingInteger(presetData.getStringAttribute("GUIH"))) {
    const bool compact = presetData.getBoolAttribute("SHO");
    // No longer than the name that is kept: as a path, a stranger's million slashes would take minutes.
    const auto stored = presetData.getStringAttribute("LP").substring(0, sizeof header.name);
    header.isEdited = stored.startsWithChar('*');
    const auto name = nameInside(stored.substring(header.isEdited ? 1 : 0));
    // Without a name, applyTo leaves the chain's name, edited mark and grid codes alone. The
    // favourite mark is set in either case.
    hasHeader = name.isNotEmpty();
    header.isFavourite = presetData.getBoolAttribute("FV");
    header.gridCodes = leadingInteger(presetData.getStringAttribute("WLMCD"));
    // The limit above counts characters, this one bytes. A name with characters beyond ASCII can
    // therefore be cut further here.
    kqv::toolbox::txt::utf8::strncpy_0(header.name, name.toRawUTF8(), sizeof header.name);

    if (isHostState)
        for (const auto* element : presetData.getChildWithTagNameIterator(bindingTag))
            header.otherBindings.push_back({ element->getIntAttribute("MCH"), element->getIntAttribute("MCC"),
                                             element->getIntAttribute("HOST", -1) });
    // Of a control that a file repeats, only the last element counts: a stranger's file may have a million of them, and
    // the audio thread would apply them all.
    std::vector<const juce::XmlElement*> last(controls.size());
    for (const auto* element : presetData.getChildIterator()) {
        // PR12 becomes 12 and then slot 11. An element whose number belongs to none of the given
        // controls is dropped.
        const int presetSlot = leadingInteger(element->getTagName().removeCharacters("PR")) - 1;
        const auto control = std::ranges::find(controls, presetSlot, &PresetControl::presetSlot);
        if (control != controls.end()) last[static_cast<std::size_t>(control - controls.begin())] = element;
    }
    // A control without an element gets no entry, so applying the preset leaves it as it is.
    for (std::size_t i = 0; i < controls.size(); ++i)
        if (last[i] != nullptr)
            values.push_back({ controls[i].presetSlot, SG_PresetValues(*last[i], compact, controls[i].takesShapes) });
}

void PreparedPreset::applyTo(Engine_FX_Chain& chain, const UserLocks* locks) noexcept {
    ++chain.editor.LOADS;
    chain.preset.PRESET_FAVOURITE = header.isFavourite;
    chain.preset.file = {};
    chain.preset.origin = isHostState ? Origin::project : Origin::player;
    if (hasHeader) {
        std::copy(std::begin(header.name), std::end(header.name), chain.preset.PRESET_NAME);
        chain.preset.PRESET_EDITED = header.isEdited ? Edited::byHand : Edited::no;
        chain.preset.WLMCD = header.gridCodes;
    }
    // A missing GUIH, or a height below 30, leaves the chain's window height untouched.
    if (constexpr int lowest = 30; guiHeight >= lowest) {
        chain.preset.GUI_HEIGHT = guiHeight;
        chain.preset.GUI_HEIGHT_PENDING = true;
    }
    if (isHostState) chain.bindOutsidePresets(header.otherBindings);
    for (Value& value : values) {
        SG* const control = findControl(chain, value.presetSlot);
        // The user's locks are looked up by position among the masters, not by preset slot, so
        // both numbers are needed.
        const int position = control != nullptr ? chain.get_master_index(control->settings) : -1;
        if (position < 0) continue;
        const SG& master = *chain.MASTER_SG_CHAIN[static_cast<std::size_t>(position)];
        // Theme controls follow a project state only; loading a preset keeps the present ones.
        if (!isHostState && isTheme(master.looks->SG_FINAL_LABEL)) continue;
        if (locks != nullptr && isLockedAgainstPresets(master.settings.SG_VPG[KELO_VPG_LOCK], position,
                                                       chain.preset.PresetLockMode, *locks))
            continue;
        // A project state passes true whatever KEEP_MIDI_LEARN says; a preset does so only while
        // it is off.
        value.values.applyTo(*control, isHostState || !chain.midi.KEEP_MIDI_LEARN);
    }
}

void Engine_FX_Chain::fill_XML_KELO_PRESET(juce::XmlElement* parent, int guiHeight, bool withHeader) const {
    PresetSnapshot(*this).writeTo(*parent, guiHeight, withHeader);
}

void Engine_FX_Chain::Load_XML_KELO_PRESET(const juce::XmlElement* presetData, const UserLocks* locks,
                                           bool fromHostState) {
    // The prepared preset is a temporary, so the shapes it took over from the engine are freed at
    // the end of this statement, on the caller's thread.
    if (presetData != nullptr) PreparedPreset(*presetData, presetControls(*this), fromHostState).applyTo(*this, locks);
}

static juce::File userLockFile() {
    return Paths::get(Folder::preferences).getChildFile("userlock.txt");
}

bool _ZARN_set_all_lock_user(const UserLocks& locks) {
    juce::String digits;
    for (const bool isLocked : locks) digits << (isLocked ? "1" : "0");
    return replaceFile(userLockFile(), digits);
}

UserLocks _ZARN_get_all_lock_user() {
    UserLocks locks{};
    const auto file = userLockFile();
    if (!file.existsAsFile()) {
        locks.fill(true);
        (void)_ZARN_set_all_lock_user(locks);
        return locks;
    }
    const std::string digits = readText(file).toStdString();
    // Locks beyond the end of a short file stay unlocked, and surplus digits are ignored: "101"
    // locks the first and third control and no other.
    for (std::size_t i = 0; i < std::min(digits.size(), locks.size()); ++i) locks[i] = digits[i] == '1';
    return locks;
}

}  // namespace tovex

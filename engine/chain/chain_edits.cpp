// Edits that arrive from the editor, and the answers to them. The audio thread answers with numbers; texts and copies
// are made where they are read, see reports.h.
#include "engine/chain/engine_fx_chain.h"
#include "engine/chain/label_tags.h"
#include "engine/chain/messages/preset_messages.h"
#include "engine/chain/messages/shape_messages.h"
#include "engine/chain/messages/view_messages.h"
#include "engine/chain/reports.h"
#include "engine/chain/units.h"
#include "engine/shapes/sg_looks.h"

namespace tovex {

namespace {

constexpr int followSelection = 6;  // mode of FX_SG_KNOB_SetValue

/// The morph position of a generator's nearest shape.
float nearestShape(const SG& generator, float position) noexcept {
    // Rounds to a step among the shapes and converts that step back to a position. Without shapes
    // it answers 0, so that no step is sought among none.
    const int shapes = static_cast<int>(generator.SG_LFO_SHAPE.size());
    return shapes > 0 ? positionOfStep(quantize_01(position, shapes), shapes) : 0.0f;
}

}  // namespace

// Sets a generator's input and marks it for recalculation. In followSelection mode the view first
// gets an answer without a value, and an equal position is still taken; in other modes an equal
// position ends the call unless the host forces it.
void Engine_FX_Chain::FX_SG_KNOB_SetValue(const SG_ID& address, float value, int mode, bool editing) noexcept {
    SG* const generator = get_SG(address);
    if (generator == nullptr) return;
    SG_Settings& settings = generator->settings;
    value = clamp01(value);
    if (mode == followSelection) {
        postValueText(address, {}, editing);
    } else if (settings.SG_GUI_POS_CURRENT_IN == value && !settings.host_forced) {
        return;
    }
    settings.SG_GUI_POS_CURRENT_IN = value;
    settings.value_updated = true;
    hasMovedKnob = true;
    if (mode != followSelection) Send_Label_Value_for_this_sg(generator, editing);
}

SG* Engine_FX_Chain::get_PARENT_SG_move_this_one_auto(const SG_ID& address) noexcept {
    SG* const driven = get_master(address);
    if (driven == nullptr) return nullptr;
    // The label search is done once per driven master. The cache holds -2 before the search, -1
    // when nothing was found, otherwise a place in MASTER_SG_CHAIN.
    int& place = driven->settings.SG_FOLLOW_MASTER_CACHE;
    if (place == -2) {
        constexpr int highestPair = 8;
        const auto pair = numberBehind(driven->looks->SG_FINAL_LABEL, "MORPHMENUDST");
        const auto moves = [&pair](const auto& master) {
            return !master->settings.SG_IS_FIXED_VISUAL &&
                   numberBehind(master->looks->SG_FINAL_LABEL, "MORPHMENUSRC") == pair;
        };
        // The test for a pair comes first because two absent numbers compare equal: without it, a
        // driven master with no number would match the first master that has none either.
        const auto found = pair && *pair >= 0 && *pair <= highestPair
                               ? std::find_if(MASTER_SG_CHAIN.begin(), MASTER_SG_CHAIN.end(), moves)
                               : MASTER_SG_CHAIN.end();
        place = found != MASTER_SG_CHAIN.end() ? static_cast<int>(found - MASTER_SG_CHAIN.begin()) : -1;
    }
    // A cached -1 becomes a huge unsigned number and fails the comparison, which gives null.
    return static_cast<std::size_t>(place) < MASTER_SG_CHAIN.size() ? MASTER_SG_CHAIN[place].get() : nullptr;
}

void Engine_FX_Chain::postValueText(const SG_ID& address, std::optional<ValueText> text, bool editing) noexcept {
    // With the editor closed the place stays -1 and nothing is posted.
    const int place = editor.EDITOR_OPEN ? get_master_index(address) : -1;
    if (place < 0) return;
    report::ValueText answer{ .element = place, .isEditing = editing };
    // Only an answer with a text carries unit and position and is marked as unwritten, for the
    // reader to put into words.
    if (text) {
        answer.isUnwritten = true;
        answer.unit = text->unit;
        answer.position = text->position;
    }
    post(answer);
}

Engine_FX_Chain::ValueText Engine_FX_Chain::valueTextOf(const SG_Settings& s) const noexcept {
    // A generator may show the position of another one beside its own unit. If that other one
    // can't be found, its own position is shown.
    const SG* const shown = s.CONNECTED_TO_CHILD_FX_LABEL_SG == -1
                                ? nullptr
                                : get_SG({ 0, s.CONNECTED_TO_CHILD_FX_LABEL_LV, s.CONNECTED_TO_CHILD_FX_LABEL_FX,
                                           s.CONNECTED_TO_CHILD_FX_LABEL_SG });
    return { shown != nullptr ? shown->settings.SG_GUI_POS_CURRENT_IN : s.SG_GUI_POS_CURRENT_IN,
             UNIT_of_sync(s.SG_SYNC, s.SG_UNIT) };
}

void Engine_FX_Chain::FX_SG_MASTER_KNOB_send_Label_Value_to_GUI(const SG_ID& address) noexcept {
    // This answer skips the count of repeats and doesn't record the text as sent, so it goes out
    // on each request while the editor is open.
    if (const SG* sg = get_SG(address)) postValueText(address, valueTextOf(sg->settings), true);
}

void Engine_FX_Chain::Send_Label_Value_for_this_sg(SG* sg, bool editing) noexcept {
    if (sg == nullptr || !editor.EDITOR_OPEN || !sg->settings.SG_IS_CONNECTED_TO_MASTER) return;
    SG_Settings& s = sg->settings;
    const ValueText text = valueTextOf(s);

    // An unchanged text is sent ten times, then only now and then: the view may have been rebuilt meanwhile.
    constexpr int sentAtOnce = 10, silentUntil = 49;
    if (text.unit == s.label_unit_sent && text.position == s.label_value_sent) {
        // Counts 0 to 9 are sent and 10 to 48 are silent. At 49 the text is sent and the count
        // returns to 9, so the next call sends once more before another 39 silent ones.
        const int repeats = s.label_repeat_count++;
        if (repeats >= sentAtOnce && repeats < silentUntil) return;
        if (repeats >= silentUntil) s.label_repeat_count = sentAtOnce - 1;
    }
    s.label_unit_sent = text.unit;
    s.label_value_sent = text.position;
    postValueText(s, text, editing);
}

void Engine_FX_Chain::forget_sent_labels() noexcept {
    for (const auto& generator : SGCHAIN) {
        // A position of -1 lies below the range of 0 to 1, so the next text differs from the
        // recorded one and is sent at once.
        generator->settings.label_unit_sent = -1;
        generator->settings.label_value_sent = -1.0f;
        generator->settings.label_repeat_count = 0;
    }
}

// --- The input slots of the generator that is open in the shape editor

void Engine_FX_Chain::Enable_SG_EDITOR_SGC_Prop(bool on, const SG_ID& address) noexcept {
    // Opening stores the values of the new generator, closing restores those of the one that was
    // open. This must come before SG_EDITOR_ID is overwritten below, because the restore reads the
    // old address from it.
    if (tree != nullptr) {
        if (on)
            tree->SG_Process_Store_Value_To_Fake(address);
        else
            tree->SG_Process_Restore_Value_From_Fake(editor.SG_EDITOR_ID);
    }
    editor.SG_EDITOR_ON = on;
    editor.SG_EDITOR_ID = address;
    if (!on) return;
    // The counts start afresh with each opening, so morphAfterEditor sees only the moves made
    // while the editor was open.
    editor.MORPH_SOURCE_COUNT.fill(0);
    if (const SG* const sg = get_modulator(address)) editor.MORPH_CHOSEN = sg->get_morph_position();
}

// Tells where the morph should stand once the editor closes. Without a source control it is the
// generator's own position; with one, it is the control's position if that was played, held or
// merely looked at, and otherwise no value.
std::optional<float> Engine_FX_Chain::morphAfterEditor(const SG& edited) const noexcept {
    const KELO_HOST_PARAM* const source = host.at(editor.MORPH_SOURCE);
    if (source == nullptr) return edited.get_morph_position();
    const int pair = numberBehind(edited.looks->SG_FINAL_LABEL, "MORPHMENUDST").value_or(0);
    // Pairs count from 1, so a label without a number gives 0 and never counts as played. Pair 2
    // reads element 1, which HOST_PARAM_update_from_host has raised.
    const bool isPlayed = pair >= 1 && pair <= static_cast<int>(editor.MORPH_SOURCE_COUNT.size()) &&
                          editor.MORPH_SOURCE_COUNT[static_cast<std::size_t>(pair) - 1] > 0;
    const SG* const stay = Get_SG_containing(":ISCHAOSBUTTON:");
    const bool isHeld = stay != nullptr && stay->settings.SG_GUI_POS_CURRENT_IN > 0.5f;
    // While nothing is chosen in the grid editor, closing restores the generator's own shapes.
    const ShapeList* const own = edited.grid.own.get();
    const int shown =
        own != nullptr ? quantize_01(own->morph, static_cast<int>(own->shapes.size())) : edited.currentShape();
    // Nothing was edited and the shape is still the one first shown.
    const bool isOnlySeen = !editor.HAS_EDITED && shown == editor.FIRST_SHAPE;
    if (!isPlayed && !isHeld && !isOnlySeen) return std::nullopt;
    return source->position();
}

void Engine_FX_Chain::selectShape(SG& sg, int shape) noexcept {
    const int count = static_cast<int>(sg.SG_LFO_SHAPE.size());
    // The number is held within the list: shape 9 of 4 selects the last one, number 3. An empty
    // list gives position 0.
    const float position = count > 0 ? positionOfStep(std::clamp(shape, 0, count - 1), count) : 0.0f;
    SG_Settings& s = sg.settings;
    sg.set_morph_position(position);
    if (isEdited(s)) editor.MORPH_CHOSEN = position;
    post(report::MorphPosition{ .generator = s, .position = position });
    if (s.SG_MODE != SgMode::follow && s.SG_MODE != SgMode::lfo) return;
    // The parent is moved in followSelection mode, so it is marked for recalculation even if it
    // already stands at this position.
    if (s.CONNECTED_TO_PARENT_SG != -1)
        FX_SG_KNOB_SetValue({ s.ID_RK, s.CONNECTED_TO_PARENT_LV, 0, s.CONNECTED_TO_PARENT_SG }, position,
                            followSelection, false);
    if (!isEdited(s)) return;
    SG_EDITOR_SGC_Set_Value_from_GUI_UP(&sg, InputSlot::morph, position);
    // The call above may have moved the parent and a master, so the position is set again before
    // the shapes are marked as changed.
    sg.set_morph_position(position);
    shapesHaveChanged(sg);
    // The forced update shows the shape even though no drag is going on.
    SG_EDITOR_SGC_Global_Update_to_GUI(s, true);
}

void Engine_FX_Chain::markEdited() noexcept {
    // note decides whether there is news, so a long drag needn't post the same report again and
    // again.
    if (preset.note(Edited::byHand)) post(report::PresetEdited{});
}

void Engine_FX_Chain::shapesHaveChanged(SG& sg) noexcept {
    sg.morph_dirty = true;
    sg.settings.value_updated = sg.settings.curve_changed = true;
    NEEDS_PRE_INIT = true;  // a generator at rest has a new output
    Update_Morph_TRANSFORMED();
}

// Gives the processor behind an input slot only for the generator that is open in the editor. For
// others it is null, and callers then leave the stored constants alone.
SG_Processor* Engine_FX_Chain::openSlot(const SG* sg, int slot) const noexcept {
    if (sg == nullptr || tree == nullptr || !isEdited(sg->settings)) return nullptr;
    // A negative slot becomes a huge unsigned number and is rejected with those past the end.
    return static_cast<std::size_t>(slot) < tree->PROCESSOR_SGS.size() ? tree->PROCESSOR_SGS[slot] : nullptr;
}

void Engine_FX_Chain::followSync(SG_Settings& s, float value) noexcept {
    constexpr int syncTypes = 10;
    const int sync = quantize_01(value, syncTypes);
    // The flag is only added to here: setting the same sync again can't erase a change that hasn't
    // been dealt with yet.
    host.SYNC_CHANGED |= std::exchange(s.SG_SYNC, sync) != sync;
}

void Engine_FX_Chain::SG_EDITOR_SGC_Set_Value_from_GUI(SG* sg, int slot, float value) noexcept {
    if (sg == nullptr || slot < 0 || slot >= InputSlot::count) return;
    SG_Settings& s = sg->settings;
    if (SG_Processor* const stored = openSlot(sg, slot)) {
        // During a drag the raw value is stored, between shapes too;
        // SG_EDITOR_SGC_Set_Value_from_GUI_UP snaps it on release.
        stored->set_constant(value);
        if (slot == InputSlot::in) s.SG_GUI_POS_CURRENT_IN = clamp01(value);
        if (slot == InputSlot::sync) followSync(s, value);
        if (slot == InputSlot::morph) {
            // The first morph value begins the drag. The last position becomes -1, which no real
            // one equals, so the next update to the view posts a shape.
            if (!std::exchange(editor.SG_EDITOR_MORPH_DRAG, true)) {
                editor.SG_EDITOR_MORPH_LAST = -1.0f;
                post(report::MorphDragBegan{});
            }
            moveMorphWith(s, value);
        }
    }
    // The text is posted for generators that aren't open as well. It comes after followSync so
    // that it carries the new sync.
    post(report::SlotText{ .slot = slot, .sync = s.SG_SYNC, .value = value, .isUnwritten = true });
}

/// Other generators set the morph of this one: they have to move with it.
void Engine_FX_Chain::moveMorphWith(const SG_Settings& s, float value) noexcept {
    // Only the follow and lfo modes pass the morph on; in other modes the parent and the master
    // stay where they are.
    if (s.SG_MODE != SgMode::follow && s.SG_MODE != SgMode::lfo) return;
    if (s.CONNECTED_TO_PARENT_SG != -1)
        FX_SG_KNOB_SetValue({ s.ID_RK, s.CONNECTED_TO_PARENT_LV, 0, s.CONNECTED_TO_PARENT_SG }, value, 0, false);
    // The master is moved only if something feeds the morph slot. Mode 0 ends the call early when
    // the value is already there.
    if (s.SGC_P[InputSlot::morph] != -1)
        if (const SG* master = get_PARENT_SG_move_this_one_auto(s))
            FX_SG_KNOB_SetValue(master->settings, value, 0, false);
}

void Engine_FX_Chain::SG_EDITOR_SGC_Set_Value_from_GUI_UP(SG* sg, int slot, float value) noexcept {
    SG_Processor* const stored = openSlot(sg, slot);
    if (stored == nullptr) return;
    stored->set_constant(value);
    if (slot == InputSlot::sync) followSync(sg->settings, value);
    if (slot != InputSlot::morph) return;
    // Only the end of a drag snaps to a shape. selectShape comes here without one, with a position
    // that already stands on a shape, and goes straight on to moving the others.
    if (std::exchange(editor.SG_EDITOR_MORPH_DRAG, false)) {
        editor.SG_EDITOR_MORPH_LAST = -1.0f;
        value = sg->SG_LFO_SHAPE.size() >= 2 ? nearestShape(*sg, value) : 0.0f;
        // The raw value stored above is replaced by the snapped one, which moveMorphWith then
        // passes on as well.
        if (sg->SG_LFO_SHAPE.size() >= 2) stored->set_constant(value);
        editor.MORPH_CHOSEN = value;
        editor.MORPH_MIXED = false;
        post(report::MorphPosition{ .generator = sg->settings, .position = value });
        post(report::MorphDragEnded{});
    }
    moveMorphWith(sg->settings, value);
}

void Engine_FX_Chain::SG_EDITOR_SGC_Global_Update_to_GUI(const SG_ID& address, bool force) noexcept {
    SG* const sg = editor.SG_EDITOR_ON ? get_modulator(address) : nullptr;
    if (sg == nullptr) return;
    // A drag or a forced call reads the slot's own value. Otherwise the morph may be moved from
    // elsewhere, and watchMorph decides what to show.
    if (editor.SG_EDITOR_MORPH_DRAG || force) {
        const float position = editor.MORPH_CHOSEN = sg->settings.SGC_GUI_CURRENT_IN[InputSlot::morph];
        const float snapped = editor.SGC_GUI_RECORD.morph_snapped = nearestShape(*sg, position);
        if (std::exchange(editor.SG_EDITOR_MORPH_LAST, position) != position) {
            post(report::MorphPosition{ .generator = address, .position = snapped });
            // If no memory was free for the copy, -1 makes the position look new, so the next such
            // call tries again.
            if (!postMorphedShape(*sg, !editor.SG_EDITOR_MORPH_DRAG && snapped == position))
                editor.SG_EDITOR_MORPH_LAST = -1.0f;
        }
        sg->settings.curve_changed = false;
    } else {
        watchMorph(*sg);
    }
    // Slot values go out only when a lent block is free; if none is, this round is left out.
    if (auto values = lent.takeSlotValues()) {
        writeSlotValues(*values, *sg, editor.SGC_GUI_RECORD);
        post({ report::SlotValues{}, CommandPayload(std::move(values)) });
    }
}

/// Host, MIDI and what has just been loaded move the morph through other generators. The editor shows the mixture that
/// sounds, and opens the shape on which the morph comes to rest.
void Engine_FX_Chain::watchMorph(SG& sg) noexcept {
    if (sg.grid.isOn()) return;  // the grid editor plays the last shape, wherever the morph is
    const float heard = sg.get_morph_position(), shape = nearestShape(sg, heard);
    // A mixture needs at least two shapes and a mode that blends. Otherwise the nearest shape is
    // what sounds, and the position is snapped to it.
    const bool isMixed = sg.settings.SG_SHAPE_MORPH_MODE != MorphMode::nearest && sg.SG_LFO_SHAPE.size() > 1;
    const float position = isMixed ? heard : shape;
    const float before = std::exchange(editor.MORPH_SEEN, position);
    const bool isMoving = position != before;
    if (isMoving) {
        // Each move refills the count of looks. At rest it falls by one per call, and only the
        // call that brings it to 0 goes on: from 3, two calls return, the third acts, and later
        // ones return at once.
        editor.MORPH_LOOKS = EditorSession::looksAtMorph;
        const auto wayFrom = [this](float place) { return std::abs(place - editor.MORPH_CHOSEN); };
        // With the choice at 1.0, a step from 0.4 to 0.6 shortens the way from 0.6 to 0.4 and
        // isn't shown. A step away from the choice, or past it to an equal distance, is.
        if (wayFrom(position) < wayFrom(before)) return;  // it is gliding to the shape that the player has chosen
    } else if (editor.MORPH_LOOKS == 0 || --editor.MORPH_LOOKS > 0) {
        return;
    }
    // A shape is opened only at rest and exactly on its position; a morph that rests between two
    // shapes is shown as a mixture.
    const bool isOpen = nearestShape(sg, editor.MORPH_CHOSEN) == shape, opens = !isMoving && position == shape;
    if (opens && isOpen && !editor.MORPH_MIXED) return;
    if (!postMorphedShape(sg, opens)) {
        // At least one look is kept, so the next call at rest counts down to 0 and tries again
        // instead of leaving the view behind.
        editor.MORPH_LOOKS = std::max(1, editor.MORPH_LOOKS);
        return;
    }
    // What is shown now counts as chosen, so later moves are measured from here.
    editor.MORPH_CHOSEN = position;
    if (opens || !isOpen) post(report::MorphPosition{ .generator = sg.settings, .position = shape });
}

bool Engine_FX_Chain::postMorphedShape(SG& sg, bool standsOnShape) noexcept {
    const report::MorphedShape morphed{ .generator = sg.settings, .standsOnShape = standsOnShape };
    bool ignored = false;
    const KELO_SHAPE_Store& shape = *sg.Update_SG_LFO_SHAPE_MORPHED(&ignored, false);
    auto copy = lent.copyOf(shape);
    // Without a copy there are two cases. A shape that would fit found no free memory, and false
    // asks the caller to try again. One too large for the lent memory is reported without a
    // payload, since waiting wouldn't help.
    if (copy == nullptr && LentMemory::fits(shape)) return false;
    post({ morphed, CommandPayload(std::move(copy)) });
    // Remembered so that watchMorph posts the plain shape once more when the morph comes to rest
    // on it after a mixture.
    editor.MORPH_MIXED = !standsOnShape;
    return true;
}

}  // namespace tovex

// The chain's controls: what host and MIDI move, and what a preset does to them.
#include "engine/chain/engine_fx_chain.h"
#include "engine/chain/label_tags.h"
#include "engine/chain/messages/preset_messages.h"
#include "engine/chain/messages/view_messages.h"
#include "engine/chain/midi_map.h"
#include "engine/shapes/sg_looks.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <algorithm>

namespace tovex {

namespace {

std::uint32_t nowMs() noexcept {
    return std::max(1u, juce::Time::getMillisecondCounter());  // 0 means never
}

/// Presets hold no value for such a control and leave it alone: a recording continues, whichever preset is chosen
/// meanwhile.
bool isOutsidePresets(const SG* master) noexcept {
    // A missing master gives false here, so callers treat its control as one that presets may set.
    return master != nullptr && master->settings.SG_VPG[KELO_VPG_PRESET] < 0;
}

/// The sound no longer matches the preset.
void noticeMove(Engine_FX_Chain& chain, const SG* master, bool isByHand) noexcept {
    // Controls that presets don't hold, and the theme selector, can be moved without marking the
    // preset as changed.
    if (master == nullptr || isOutsidePresets(master) || isTheme(master->looks->SG_FINAL_LABEL)) return;
    // A hand's move is noted as Edited::byHand, other moves as Edited::moved; either is reported
    // only when the note returns true.
    if (isByHand) return chain.markEdited();
    if (chain.preset.note(Edited::moved)) chain.post(report::PresetMoved{});
}

}  // namespace

void Engine_FX_Chain::HOST_PARAM_create_vector() {
    // The list is built once. Bindings store positions in it, so a second call must leave it as it
    // is.
    if (!host.HOST_PARAMS.empty()) return;
    host.HOST_PARAMS = makeHostParams(MASTER_SG_CHAIN, host.needsLook);
    // One place per parameter is reserved here, so that MIDIMAP_CURRENT_VECTOR_RESET can refill
    // the map without allocating.
    midi.MIDIMAP.reserve(host.HOST_PARAMS.size());
    for (const auto& parameter : host.HOST_PARAMS) {
        // A selector starts at one of its ends: presets reset it to its default, and a step between would not be exact.
        SG& master = *MASTER_SG_CHAIN[parameter->HP_MASTER_INDEX];
        float& initial = master.settings.SG_GUI_POS_DEFAULT;
        if (!parameter->HP_IS_CHOICE || !isSelector(master.settings) || initial == 0.0f || initial == 1.0f) continue;
        initial = 0.0f;
        // The generator behind the master carries a default of its own, which has to agree with
        // the master's.
        if (SG* generator = get_SG(master.settings)) generator->settings.SG_GUI_POS_DEFAULT = 0.0f;
    }
}

SG* Engine_FX_Chain::masterOf(const KELO_HOST_PARAM& parameter) const noexcept {
    // A negative index becomes a huge unsigned number, so the one comparison below rejects both
    // ends of the range.
    const auto place = static_cast<std::size_t>(parameter.HP_MASTER_INDEX);
    return place < MASTER_SG_CHAIN.size() ? MASTER_SG_CHAIN[place].get() : nullptr;
}

SG* Engine_FX_Chain::generatorOf(const KELO_HOST_PARAM& parameter) const noexcept {
    const SG* master = masterOf(parameter);
    return master != nullptr ? get_SG(master->settings) : nullptr;
}

// Carries a position from the host's parameter to the master, then to the generator behind it. The
// call from HOST_PARAM_update_from_host comes after wasEditing has been exchanged, so there it
// already holds the present state of the hand, not the earlier one.
void Engine_FX_Chain::moveGenerator(KELO_HOST_PARAM& parameter, float position) noexcept {
    SG* master = masterOf(parameter);
    if (master == nullptr) return;
    master->settings.SG_GUI_POS_CURRENT_IN = position;
    if (parameter.HP_IS_CHOICE && isTheme(master->looks->SG_FINAL_LABEL)) {
        constexpr int themes = 8;
        const int chosen = quantize_01(position, themes);
        // The theme is posted only when the step differs from the one in force; a selector moved
        // within the same eighth posts nothing.
        if (std::exchange(editor.THEME, chosen) != chosen) post(report::ThemeChanged{ .theme = chosen });
    }
    if (SG* generator = get_SG(master->settings)) {
        generator->settings.SGC_GUI_CURRENT_IN[InputSlot::in] = position;
        // FX_SG_KNOB_SetValue drops a value equal to the current one unless host_forced is set.
        // While a hand holds the control, even an unmoved value therefore goes through and its
        // label is considered again.
        generator->settings.host_forced = parameter.wasEditing;
        FX_SG_KNOB_SetValue(master->settings, position, 0, parameter.HP_IS_CHOICE && parameter.wasEditing);
    }
}

void Engine_FX_Chain::HOST_PARAM_update_from_host(bool force, bool playing) noexcept {
    // The flag is cleared before the parameters are read, so a change that arrives during the loop
    // raises it again for the next block. It stands before force in the condition so that a forced
    // call clears it too.
    if (!host.needsLook.exchange(false, std::memory_order_acquire) && !force) return;
    // The shape editor chooses shapes with a control that is reported to the host only when the editor closes.
    const KELO_HOST_PARAM* const held = editor.SG_EDITOR_ON ? host.at(editor.MORPH_SOURCE) : nullptr;
    bool isGoingOn = false;  // the next block must look again, even if no control moves
    for (const auto& record : host.HOST_PARAMS) {
        KELO_HOST_PARAM& parameter = *record;
        const bool isHeard = parameter.hearHost(secondsPlayed);
        const float position = parameter.position();
        const bool hasMoved = position != parameter.HP_LAST_VALUE;
        const bool isEditing = parameter.HP_EDITING.load(std::memory_order_relaxed);
        // The previous state is kept for one more pass: when the hand lets go, the control is
        // handled once more even if its value stayed the same, which clears host_forced in the
        // generator.
        const bool wasEditing = std::exchange(parameter.wasEditing, isEditing);
        isGoingOn |= isEditing || parameter.awaited.load(std::memory_order_relaxed) > 0;
        // A forced pass takes all controls except the one held by the shape editor, which still
        // gets through if it has moved or is being edited.
        if (!hasMoved && !isEditing && !wasEditing && (!force || &parameter == held)) continue;

        // A negative last value lies outside the range of positions, so it differs from whatever
        // the parameter holds and makes the control be taken again. Such a pass neither stamps the
        // time of a host move nor counts as a move by hand.
        const bool isTakenAgain = std::exchange(parameter.HP_LAST_VALUE, position) < 0.0f;  // after a load
        if (hasMoved) {
            // A move is the host's when no hand is on the control and either hearHost reported it
            // or the position isn't one that this side set itself.
            const bool isHostsMove = !isEditing && (isHeard || !parameter.isOwnMove(position));
            if (!isTakenAgain) {
                // Only a host move during playback leaves a time. A move by hand, or one while
                // stopped, sets 0, and a later preset then doesn't take the control for an
                // automated one.
                parameter.HP_LAST_HOST_MS = playing && isHostsMove ? nowMs() : 0;
                parameter.lastHostSeconds = secondsPlayed;
            }
            // The window tells of an edit when the hand lets go. Another preset may be called before that.
            const bool isByHand = isEditing && !isTakenAgain && &parameter != held;
            if (isHostsMove || isByHand) noticeMove(*this, masterOf(parameter), isByHand);
            if (const SG* master = masterOf(parameter);
                editor.SG_EDITOR_ON && !parameter.HP_IS_CHOICE && master != nullptr) {
                const int source = numberBehind(master->looks->SG_FINAL_LABEL, "MORPHMENUSRC").value_or(0);
                // Sources are numbered from 1 and counted from index 0: source 3 raises element 2.
                // A label without a number gives 0 and is left out. morphAfterEditor reads these
                // counts.
                if (source >= 1 && source <= static_cast<int>(editor.MORPH_SOURCE_COUNT.size()))
                    ++editor.MORPH_SOURCE_COUNT[static_cast<std::size_t>(source) - 1];
            }
        }
        moveGenerator(parameter, position);
    }
    if (isGoingOn) host.needsLook.store(true, std::memory_order_relaxed);
}

// Puts the controls that a preset may set at their defaults before it is read. Those without a
// generator, outside presets, of the theme or locked by the user keep their positions.
void Engine_FX_Chain::HOST_PARAM_init_all_values_before_preset_Load(const UserLocks& userLocks) noexcept {
    for (const auto& parameter : host.HOST_PARAMS) {
        SG *master = masterOf(*parameter), *generator = generatorOf(*parameter);
        if (generator == nullptr || isOutsidePresets(master)) continue;
        if (parameter->HP_IS_CHOICE && isTheme(master->looks->SG_FINAL_LABEL)) continue;
        if (isLockedAgainstPresets(master->settings.SG_VPG[KELO_VPG_LOCK], parameter->HP_MASTER_INDEX,
                                   preset.PresetLockMode, userLocks))
            continue;
        // Master and generator both take the master's default, in all three positions, so that
        // input, output and follower start level.
        for (SG_Settings* settings : { &master->settings, &generator->settings })
            settings->SG_GUI_POS_CURRENT_IN = settings->SG_GUI_POS_CURRENT_OUT = settings->SG_GUI_POS_FOLLOW_OUT =
                master->settings.SG_GUI_POS_DEFAULT;
    }
}

void Engine_FX_Chain::HOST_PARAM_update_all_values_after_preset_Load(bool force,
                                                                     const std::vector<MIDIMAP_Structure>* defaultMap,
                                                                     int call) noexcept {
    // A map that the user wants to keep survives unless the load is forced. Otherwise it is
    // rebuilt from what the generators now hold, and the default map fills in only where
    // MIDIMAP_restore finds no binding of a preset control.
    if (!midi.KEEP_MIDI_LEARN || force) {
        MIDIMAP_CURRENT_VECTOR_RESET();
        if (midi.MIDIAUTO && defaultMap != nullptr) MIDIMAP_restore(*defaultMap);
    }
    Clear_Buffer_After_Load_Preset();

    // An automation lane that is playing moves its control again at once, so the preset leaves it to the host. The
    // clock alone isn't enough: a bounce plays minutes in a second, and must give every preset the same controls.
    const auto isAutomated = [this, now = nowMs()](const KELO_HOST_PARAM& parameter) {
        // Both clocks must agree. If a bounce last moved a control at 3 s and loads at 190 s
        // played, the wall clock may show only 1000 ms, but 187 s fails the second test and the
        // preset wins. The unsigned subtraction stays right when the millisecond counter wraps.
        return parameter.HP_LAST_HOST_MS != 0 && now - parameter.HP_LAST_HOST_MS < 10000 &&
               secondsPlayed - parameter.lastHostSeconds < 10.0;
    };
    // Reading the file takes longer than the first note of a bar waits.
    const auto isPlayed = [call](const KELO_HOST_PARAM& parameter) {
        // takeMidi stores the latest call number with each played move. A control played after
        // call 4 is kept when preset 4 arrives, but not when preset 5 does; call 0 switches this
        // protection off.
        return call != 0 && parameter.playedAfter >= call;
    };
    for (const auto& parameter : host.HOST_PARAMS) {
        // A project leaves it as it was last played, so that only a press that no block has heard is taken back.
        if (!force && isOutsidePresets(masterOf(*parameter))) continue;
        SG* generator = generatorOf(*parameter);
        const float position = generator != nullptr ? generator->settings.SG_GUI_POS_CURRENT_IN : 0.0f;
        // A generator is found only through its master, so the master can't be null here.
        if (generator != nullptr) masterOf(*parameter)->settings.SG_GUI_POS_CURRENT_IN = position;
        // Selectors follow the preset even under automation, but not if they were just played. A
        // forced load overrides both exceptions.
        if (force || (!isPlayed(*parameter) && (parameter->HP_IS_CHOICE || !isAutomated(*parameter)))) {
            parameter->setFromEngine(position);
            parameter->HP_LAST_HOST_MS = 0;
        }
        parameter->takeAgain();  // brings generator, master and view to the host's value
        Send_Label_Value_for_this_sg(generator, false);
    }

    // All generators are marked, including those whose control was left to the host, because the
    // load may have changed more than positions.
    for (const auto& generator : SGCHAIN) generator->settings.value_updated = generator->settings.curve_changed = true;
    post(report::SelectorsMoved{});
    restart_modulation();
    Wake_Up_GUI();
}

// Brings the continuous control of this master up to date at once, without waiting for the next
// block, and answers with its position, or with the middle if there is none.
float Engine_FX_Chain::get_HOST_PARAM_shape_morph(int master_index) noexcept {
    for (const auto& parameter : host.HOST_PARAMS)
        if (parameter->HP_MASTER_INDEX == master_index && !parameter->HP_IS_CHOICE) {
            // The last value is stored first, so the next regular pass sees no move and doesn't
            // mark the preset as changed.
            parameter->HP_LAST_VALUE = parameter->position();
            moveGenerator(*parameter, parameter->HP_LAST_VALUE);
            return parameter->HP_LAST_VALUE;
        }
    return 0.5f;
}

void Engine_FX_Chain::HOST_PARAM_notify_host(std::optional<std::uint32_t> timerMs) {
    // With a time, each parameter speaks to the host in gestures measured by that timer; without
    // one it reports directly.
    for (const auto& parameter : host.HOST_PARAMS)
        timerMs ? parameter->tellHostInGestures(*timerMs) : parameter->tellHost();
}

void Engine_FX_Chain::expectNoEcho() noexcept {
    // With nothing awaited, HOST_PARAM_update_from_host no longer asks for another look on that
    // account.
    for (const auto& parameter : host.HOST_PARAMS) parameter->awaited.store(0, std::memory_order_relaxed);
}

// --- MIDI map

void Engine_FX_Chain::MIDIMAP_CURRENT_VECTOR_RESET() noexcept {
    // The settings of the generators are the source of the map. This list and the parameters'
    // channel and controller are derived from them, so a change of binding belongs in the
    // settings, followed by a call of this method.
    midi.MIDIMAP.clear();  // never grows beyond one binding per parameter, for which it has room
    for (std::size_t i = 0; i < host.HOST_PARAMS.size(); ++i) {
        KELO_HOST_PARAM& parameter = *host.HOST_PARAMS[i];
        const SG* generator = generatorOf(parameter);
        // Zero in either number means unbound, so controller 0 can't be held as a binding.
        const bool isBound =
            generator != nullptr && generator->settings.SG_MIDIMAP_CH > 0 && generator->settings.SG_MIDIMAP_CC > 0;
        parameter.HP_MIDI_CH = isBound ? generator->settings.SG_MIDIMAP_CH : 0;
        parameter.HP_MIDI_CC = isBound ? generator->settings.SG_MIDIMAP_CC : 0;
        if (isBound) midi.MIDIMAP.push_back({ parameter.HP_MIDI_CH, parameter.HP_MIDI_CC, static_cast<int>(i) });
    }
    midi.LEARN_HOST_POS = midi.LEARN_LEVEL = midi.LEARN_INDEX = -1;  // nor does the window show one with its new map
    midi.MIDIMAP_CHANGED = true;
}

void Engine_FX_Chain::MIDIMAP_start_learn(int host_position, int level, int index) noexcept {
    // The map stays as it is until a controller moves: takeMidi then binds it to the generator at
    // this level and index. A host position of -1 means that nothing is being learned.
    midi.LEARN_HOST_POS = host_position, midi.LEARN_LEVEL = level, midi.LEARN_INDEX = index;
}

void Engine_FX_Chain::MIDIMAP_cancel_learn() noexcept {
    // Rebuilding the map clears the learning fields, and the settings were never touched, so the
    // old bindings return unchanged.
    MIDIMAP_CURRENT_VECTOR_RESET();
}

void Engine_FX_Chain::bind(const SG_ID& address, int channel, int controller) noexcept {
    if (SG* generator = address.ID_LV >= 0 ? get_SG(address) : nullptr)
        generator->settings.SG_MIDIMAP_CH = channel, generator->settings.SG_MIDIMAP_CC = controller;
    // The rebuild follows even if no generator was found, and it ends learning in either case.
    // Zeros for channel and controller remove the binding.
    MIDIMAP_CURRENT_VECTOR_RESET();
}

void Engine_FX_Chain::MIDIMAP_forget(int level, int index) noexcept {
    bind({ 0, level, 0, index }, 0, 0);
}

void Engine_FX_Chain::MIDIMAP_forget_all() noexcept {
    for (const auto& generator : SGCHAIN) generator->settings.SG_MIDIMAP_CH = generator->settings.SG_MIDIMAP_CC = 0;
    MIDIMAP_CURRENT_VECTOR_RESET();
}

void Engine_FX_Chain::set_MIDIAUTO_ON(bool on, const std::vector<MIDIMAP_Structure>* defaultMap) noexcept {
    midi.MIDIAUTO = on;
    // Switching on fills an empty map only; switching off leaves the present bindings in place.
    if (on && defaultMap != nullptr && midi.MIDIMAP.empty()) MIDIMAP_restore(*defaultMap);
}

bool Engine_FX_Chain::isThePresets(const MIDIMAP_Structure& binding) const noexcept {
    const KELO_HOST_PARAM* const parameter = host.at(binding.MIDIMAP_HOST_POS);
    return parameter != nullptr && !isOutsidePresets(masterOf(*parameter));
}

void Engine_FX_Chain::MIDIMAP_restore(const std::vector<MIDIMAP_Structure>& map) noexcept {
    // One binding of a preset control is enough to keep the default map out entirely. Bindings
    // outside presets don't count, and the loop below leaves them as they are.
    if (std::ranges::any_of(midi.MIDIMAP, [this](const auto& binding) { return isThePresets(binding); })) return;
    const auto isBound = [this](const MIDIMAP_Structure& wanted) {
        return std::ranges::find(midi.MIDIMAP, wanted.MIDIMAP_HOST_POS, &MIDIMAP_Structure::MIDIMAP_HOST_POS) !=
               midi.MIDIMAP.end();
    };
    // setBinding writes to the settings and not to the list that isBound searches. If the map
    // names one position twice, both entries pass and the later one stays.
    for (const MIDIMAP_Structure& binding : map)
        if (!isBound(binding)) setBinding(binding);
    MIDIMAP_CURRENT_VECTOR_RESET();
}

std::vector<MIDIMAP_Structure> Engine_FX_Chain::bindingsOutsidePresets() const {
    auto bindings = midi.MIDIMAP;
    std::erase_if(bindings, [this](const MIDIMAP_Structure& binding) { return isThePresets(binding); });
    return bindings;
}

void Engine_FX_Chain::bindOutsidePresets(const std::vector<MIDIMAP_Structure>& stored) noexcept {
    // Old bindings outside presets are zeroed before the stored ones are written, so one that is
    // absent from the stored list disappears. The list itself changes only at the next rebuild.
    for (const MIDIMAP_Structure& binding : midi.MIDIMAP)
        if (!isThePresets(binding)) setBinding({ 0, 0, binding.MIDIMAP_HOST_POS });
    for (const MIDIMAP_Structure& binding : stored)
        if (!isThePresets(binding)) setBinding(binding);
}

void Engine_FX_Chain::setBinding(const MIDIMAP_Structure& binding) noexcept {
    const KELO_HOST_PARAM* const parameter = host.at(binding.MIDIMAP_HOST_POS);
    SG* const generator = parameter != nullptr ? generatorOf(*parameter) : nullptr;
    // A position without a parameter or generator is ignored, so a stored map may name controls
    // that don't exist here.
    if (generator == nullptr) return;
    generator->settings.SG_MIDIMAP_CH = binding.MIDIMAP_CH;
    generator->settings.SG_MIDIMAP_CC = binding.MIDIMAP_CC;
}

void Engine_FX_Chain::takeMidi(const SliceAudio& audio) noexcept {
    if (audio.midi == nullptr || audio.midi->isEmpty()) return;
    // The first slice looks through the whole block for activity, so later slices of the same
    // block needn't repeat it.
    if (audio.slice_start == 0)
        for (const juce::MidiMessageMetadata event : *audio.midi) {
            // The low four bits hold the channel and are masked off: 0xB3 counts as a controller
            // message just like 0xB0.
            const int kind = event.data[0] & 0xF0;
            midi.MIDI_ACTIVITY |= kind == 0xB0 || kind == 0x80 || kind == 0x90;
        }

    for (auto event = audio.midi->findNextSamplePosition(audio.slice_start); event != audio.midi->end(); ++event) {
        const juce::MidiMessageMetadata message = *event;
        // The end is exclusive: a slice from 64 with 32 samples takes positions 64 to 95, and an
        // event at 96 belongs to the next.
        if (message.samplePosition >= audio.slice_start + audio.n) break;
        const std::optional<ControllerMove> move = controllerMoveOf(message.data, message.numBytes);
        if (!move) continue;
        if (midi.LEARN_HOST_POS != -1 && !isReset(*move)) {
            const SG_ID learning{ 0, midi.LEARN_LEVEL, 0, midi.LEARN_INDEX };
            midi.LEARN_PANEL_FLAG = true;
            midi.LEARN_PANEL_VALUE = -1;
            // This rebuilds the map and ends learning before the loop below runs, so one message
            // is learned and the same message already moves its new control.
            bind(learning, move->channel, move->controller);
        }
        for (const MIDIMAP_Structure& binding : midi.MIDIMAP) {
            if (binding.MIDIMAP_CH != move->channel || binding.MIDIMAP_CC != move->controller) continue;
            KELO_HOST_PARAM& parameter = *host.at(binding.MIDIMAP_HOST_POS);
            // A selector is put exactly on one of its steps; other controls take the controller's
            // position as it is. Several controls may share one controller, so the loop goes on
            // after a match.
            parameter.setFromPlayer(
                parameter.HP_IS_CHOICE
                    ? positionOfStep(quantize_01(move->position, parameter.HP_STEPS), parameter.HP_STEPS)
                    : move->position);
            // A reset moves the control but isn't playing, so a preset that is still loading may
            // overwrite it.
            if (!isReset(*move)) parameter.playedAfter = preset.lastCall;
            noticeMove(*this, masterOf(parameter), false);
        }
    }
}

}  // namespace tovex

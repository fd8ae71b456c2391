/*
 * Carries presets from files into the engine and back, keeping slow work apart from the short
 * visits to the gate. A load is read first and then either handed to `PresetChange`, which fades,
 * or, when MIDI has called it, applied at once. Saving copies the sound inside the gate, writes it
 * outside and enters again to report. Another sound may have been loaded between two visits, so
 * request numbers and `chain.editor.LOADS` are compared again before the engine's state is
 * touched.
 */
#include "plugin/presets.h"

#include "engine/chain/midi_map.h"
#include "engine/chain/preset_folder_lock.h"
#include "engine/dsp/toolbox/paths.h"
#include "engine/dsp/toolbox/text.h"
#include "plugin/engine_gate.h"
#include "plugin/output_bridge.h"

#include <string_view>
#include <utility>

namespace tovex {

// ------------------------------------------------------------------------------------------------ loading

std::unique_ptr<PresetLoad> Presets::read(const juce::File& file) {
    // The stamp is taken before the reading. If the file changes meanwhile, the load carries the
    // older stamp, and a later `save` notices the difference instead of taking the file for
    // unchanged.
    const FileStamp stamp = stampOf(file);
    const auto document = readPresetFile(file);
    auto load = document.root != nullptr ? read(*document.root) : std::make_unique<PresetLoad>();
    if (document.root == nullptr) load->error = document.error;
    load->name.set(presetNameOf(file).toRawUTF8());
    load->isFavourite = document.marks.isFavourite;
    load->file = stamp;
    return load;
}

std::unique_ptr<PresetLoad> Presets::read(const juce::XmlElement& root) {
    auto load = std::make_unique<PresetLoad>();
    load->error = checkPreset(root);
    if (load->error != PresetError::none) return load;
    std::vector<PresetControl> controls;
    {
        // Only the list of controls needs the engine. The preset is built from that copy after the
        // gate has been left.
        const EngineGate::Visit visit(gate);
        controls = presetControls(chain);
    }
    load->preset = std::make_unique<PreparedPreset>(*root.getFirstChildElement(), controls, false);
    load->locks = _ZARN_get_all_lock_user();
    load->defaultMidiMap = readDefaultMidiMap();
    return load;
}

void Presets::deliver(int request, std::unique_ptr<PresetLoad> load) {
    // Both are declared outside the block, so what they hold is freed or saved only after the gate
    // has been left.
    std::unique_ptr<PresetLoad> spent;
    std::unique_ptr<SoundCopy> edited;
    {
        const EngineGate::Visit visit(gate);
        if (change.isCurrent(request)) {
            if (load->error != PresetError::none)
                chain.post(report::PresetNotLoaded{ .ticket = load->ticket, .error = load->error });
            else
                edited = takeEdited();  // while the file was being read
        }
        // `takeEdited` has to come first, while the chain still holds the old sound. A load with
        // an error has no preset, so this call ends the waiting and hands it back.
        spent = change.deliver(request, std::move(load));
    }
    if (edited != nullptr) late.add(std::move(edited));
}

void Presets::keepPresent(int request, int ticket) {
    std::unique_ptr<PresetLoad> spent;
    const EngineGate::Visit visit(gate);
    if (!change.isCurrent(request)) return;
    // An empty load ends the waiting without starting a fade. `spent` is declared before `visit`
    // and therefore destroyed after it, outside the gate.
    spent = change.deliver(request, std::make_unique<PresetLoad>());
    tellKept(ticket);
}

/// Another preset was asked for, but the present one stays.
void Presets::tellKept(int ticket) {
    chain.post({ report::PresetLoaded{ .ticket = ticket,
                                       .sound = chain.editor.LOADS,
                                       .isFavourite = chain.preset.PRESET_FAVOURITE,
                                       .isKept = true },
                 CommandText(chain.preset.PRESET_NAME) });
}

// ------------------------------------------------------------------------------------------------ saving

bool Presets::save(const juce::File& wanted, const command::SavePreset& how, std::unique_ptr<SoundCopy> asked) {
    late.tryAgain();  // one that still waits for room may be the same preset
    // An empty `wanted` means the preset's own file. A target outside the preset folder is a mere
    // copy: the playing sound keeps its name, its file and its edited mark.
    const bool isOwn = wanted == juce::File(), isCopy = !isOwn && !wanted.isAChildOf(Paths::get(Folder::presets));
    std::unique_ptr<SoundCopy> sound;
    Edited before = Edited::no;
    {
        const EngineGate::Visit visit(gate);
        if (how.sound == 0 || how.sound == chain.editor.LOADS) {
            sound = std::make_unique<SoundCopy>(chain);
            // The mark is cleared together with the copying, not after the writing, so that a
            // change made during the writing marks the sound anew. `before` is kept in case the
            // writing fails.
            if (!isCopy) before = std::exchange(chain.preset.PRESET_EDITED, Edited::no);
        } else if (asked != nullptr) {
            sound = std::move(asked);
        } else {
            chain.post(report::PresetNotSaved{ .ticket = how.ticket, .isGone = true });
            return false;
        }
    }
    const auto file = isOwn ? presetFile(sound->name) : wanted;
    if (!isCopy) file.getParentDirectory().createDirectory();
    const std::string text = sound->presetText(file, { 'A', true, how.isFavourite }, true);
    PreparedFile prepared(file, text.data(), text.size());
    SavedFile saved{ file.getFullPathName(), presetNameOf(file), {}, how.isFavourite, isCopy };
    Renamed result;
    {
        const PresetFolderLock lock;
        // Comparing and replacing happen under one lock. Without `mayReplace`, a preset's own file
        // is overwritten only if its stamp is still the one the sound carries; a sound that came
        // from a project doesn't qualify.
        const bool isUnchanged = sound->origin != Origin::project && stampOf(file) == sound->file;
        result = prepared.putInPlace(how.mayReplace || (isOwn && isUnchanged));
        saved.stamp = stampOf(file);
    }
    const EngineGate::Visit visit(gate);
    if (result == Renamed::done) return tellSaved(*sound, saved, how.ticket);
    // If another sound has been loaded since, the mark is that sound's and must not be touched.
    if (sound->sound == chain.editor.LOADS) chain.preset.note(before);
    const bool isTaken = result == Renamed::taken;
    // When the name is taken, the copied sound travels with the question, so that it can come back
    // as `asked` even if another sound plays by then.
    chain.post({ report::PresetNotSaved{ .ticket = how.ticket, .isTaken = isTaken },
                 isTaken ? CommandPayload(std::move(sound)) : CommandPayload() });
    return false;
}

/// The sound now belongs to this file, unless another one plays by now.
bool Presets::tellSaved(const SoundCopy& sound, const SavedFile& file, int ticket) {
    auto& preset = chain.preset;
    const bool isPresent = !file.isCopy && sound.sound == chain.editor.LOADS;
    if (isPresent) {
        kqv::toolbox::txt::utf8::strncpy_0(preset.PRESET_NAME, file.name.toRawUTF8(), sizeof preset.PRESET_NAME);
        preset.PRESET_FAVOURITE = file.isFavourite;
        preset.file = file.stamp;
        // From now on `takeEdited` also saves this sound if it is named INIT.
        preset.origin = Origin::player;
    }
    chain.post({ report::PresetSaved{ .ticket = ticket,
                                      .sound = file.isCopy ? 0 : sound.sound,
                                      .isFavourite = file.isFavourite,
                                      .isEdited = preset.isEditedByHand() },
                 CommandText(file.name.toRawUTF8()) });
    if (!file.isCopy) chain.post({ report::PresetAdded{}, CommandText(file.path.toRawUTF8()) });
    if (preset.PRESET_EDITED == Edited::moved) chain.post(report::PresetMoved{});
    return isPresent;
}

// ------------------------------------------------------------------------------------------------ auto-save sessions

bool Presets::saveEdited(int request) {
    late.tryAgain();
    std::unique_ptr<SoundCopy> edited;
    {
        const EngineGate::Visit visit(gate);
        if (change.isCurrent(request)) edited = takeEdited();
    }
    // Nothing to save counts as success, and so does a request that is no longer current.
    return edited == nullptr || autoSave(*edited);
}

std::unique_ptr<SoundCopy> Presets::takeEdited() {
    if (!chain.preset.isAutoSaved || !chain.preset.isEditedByHand()) return nullptr;
    // An edited INIT is left alone unless its origin is the player. The whole name must match:
    // "INIT 2" is saved.
    if (chain.preset.origin != Origin::player && std::string_view(chain.preset.PRESET_NAME) == "INIT") return nullptr;
    chain.preset.PRESET_EDITED = Edited::no;
    return std::make_unique<SoundCopy>(chain);
}

bool Presets::autoSave(const SoundCopy& edited) {
    const AutoSaved saved = saveInPlace(edited);
    const auto name = presetNameOf(saved.file);
    const EngineGate::Visit visit(gate);
    if (saved.result == AutoSaved::done) {
        tellSaved(edited, { saved.file.getFullPathName(), name, saved.stamp, edited.isFavourite }, 0);
        return true;
    }
    // `takeEdited` has cleared the mark, so it is set again, but only if the same sound is still
    // loaded.
    if (edited.sound == chain.editor.LOADS) chain.markEdited();
    // A missing file doesn't hold up the change to another preset, whereas the failure below makes
    // `saveEdited` return false.
    if (saved.result == AutoSaved::missing) return true;
    chain.post({ report::PresetNotSaved{}, CommandText(edited.name.toRawUTF8()) });
    return false;
}

// ------------------------------------------------------------------------------------------------ called by MIDI

bool Presets::call(MidiPresetKey key) noexcept {
    // The number is drawn when the call arrives, not when its file has been read, so it tells
    // which choice came later. A call that finds the ring full isn't counted as open.
    if (Call called{ key, chain.preset.lastCall = change.announce() }; !calls.push(called)) return false;
    openCalls.fetch_add(1, std::memory_order_relaxed);
    return true;
}

void Presets::loadCalled() {
    for (Call called; calls.pop(called);) {
        load(called);
        // Counted down only after the load has been applied or dropped. The release pairs with the
        // acquire in `isCalled`, so a bounce that sees 0 also sees what the load has done.
        openCalls.fetch_sub(1, std::memory_order_release);
    }
}

void Presets::load(const Call& call) {
    const auto file = files.find(call.key);
    if (file == juce::File()) return;
    late.tryAgain();  // it may be this one
    const auto load = read(file);
    std::unique_ptr<PresetLoad> overtaken;
    std::unique_ptr<SoundCopy> edited;
    // The visit ends with the lambda. What is left in `load`, `overtaken` and `edited` is dealt
    // with after that, outside the gate.
    const auto apply = [&] {
        const EngineGate::Visit visit(gate);
        if (load->error != PresetError::none) return chain.post(report::PresetNotLoaded{ .error = load->error });
        // If the call got number 7 and the player chose number 8 during the reading, `current` is
        // 8 and the call is dropped.
        if (!change.isNewest(call.choice)) return;
        edited = takeEdited();
        overtaken = change.cancelFor(call.choice);
        // Called again while it is being edited: the file is about to hold what plays.
        if (edited != nullptr && edited->name == juce::String::fromUTF8(load->name.c_str())) return tellKept(0);
        // The window asks whether to keep the learnt knobs. On a stage nobody could answer, so they stay, unless the
        // preset brings its own or the player has already said no.
        const auto learnt = chain.midi.MIDIMAP;
        const bool areKept = !learnt.empty() && chain.midi.LEARN_PANEL_VALUE != 0;
        // Without a default map `applyTo` passes a null pointer. `learnt` is a copy and is put
        // back after the preset has been applied.
        if (areKept) load->defaultMidiMap.reset();
        load->call = call.choice;
        load->applyTo(chain);
        if (areKept) chain.MIDIMAP_restore(learnt);
        // This switch bypasses the fade of `PresetChange`, so the jump is left to the output
        // bridge.
        bridge.cut();
    };
    apply();
    if (edited != nullptr) late.add(std::move(edited));
}

}  // namespace tovex

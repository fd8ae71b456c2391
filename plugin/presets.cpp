#include "plugin/presets.h"

#include "engine/chain/messages/preset_messages.h"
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
        const EngineGate::Visit visit(gate);
        controls = presetControls(chain);
    }
    load->preset = std::make_unique<PreparedPreset>(*root.getFirstChildElement(), controls, false);
    load->locks = _ZARN_get_all_lock_user();
    load->defaultMidiMap = readDefaultMidiMap();
    return load;
}

void Presets::deliver(int request, std::unique_ptr<PresetLoad> load) {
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
        spent = change.deliver(request, std::move(load));
    }
    if (edited != nullptr) late.add(std::move(edited));
}

void Presets::keepPresent(int request, int ticket) {
    std::unique_ptr<PresetLoad> spent;
    const EngineGate::Visit visit(gate);
    if (!change.isCurrent(request)) return;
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

bool Presets::save(const PresetSave& wanted) {
    const bool isInFolder = wanted.file.isAChildOf(Paths::get(Folder::presets));
    std::unique_ptr<SoundCopy> copy, asked = std::move(askedAbout);
    Edited before = Edited::no;
    {
        const EngineGate::Visit visit(gate);
        if (wanted.sound == 0 || wanted.sound == chain.editor.LOADS) {
            copy = std::make_unique<SoundCopy>(chain);
            if (!wanted.isCopy) before = std::exchange(chain.preset.PRESET_EDITED, Edited::no);
        } else if (!wanted.isNew && asked != nullptr && asked->sound == wanted.sound) {
            copy = std::move(asked);
        } else {
            chain.post(report::PresetNotSaved{ .ticket = wanted.ticket, .isReplaced = true });
            return false;
        }
    }
    if (isInFolder) wanted.file.getParentDirectory().createDirectory();
    const std::string text = copy->presetText(wanted.file, { 'A', wanted.isUsers, wanted.isFavourite }, true);
    PreparedFile prepared(wanted.file, text.data(), text.size());
    const auto isOurs = [&] {
        return wanted.isOwn && copy->origin != Origin::project && stampOf(wanted.file) == copy->file;
    };
    const Renamed result = (PresetFolderLock(), prepared.putInPlace(!wanted.isNew || isOurs()));

    const FileStamp stamp = stampOf(wanted.file);
    const EngineGate::Visit visit(gate);
    if (result != Renamed::done) {
        if (copy->sound == chain.editor.LOADS) chain.preset.note(before);
        chain.post(report::PresetNotSaved{ .ticket = wanted.ticket, .isTaken = result == Renamed::taken });
        if (result == Renamed::taken) askedAbout = std::move(copy);
        return false;
    }
    tellSaved(*copy, stamp, wanted);
    if (!wanted.isQuiet) chain.post({ report::PresetAdded{}, CommandText(wanted.file.getFullPathName().toRawUTF8()) });
    return true;
}

/// The sound now belongs to this file, unless another one plays by now.
void Presets::tellSaved(const SoundCopy& saved, const FileStamp& stamp, const PresetSave& how) {
    auto& preset = chain.preset;
    const auto name = presetNameOf(how.file);
    if (!how.isCopy && saved.sound == chain.editor.LOADS) {
        kqv::toolbox::txt::utf8::strncpy_0(preset.PRESET_NAME, name.toRawUTF8(), sizeof preset.PRESET_NAME);
        preset.PRESET_FAVOURITE = how.isFavourite;
        preset.file = stamp;
        preset.origin = Origin::player;
    }
    chain.post({ report::PresetSaved{ .ticket = how.ticket,
                                      .sound = saved.sound,
                                      .isQuiet = how.isQuiet,
                                      .isFavourite = how.isFavourite,
                                      .isEdited = preset.isEditedByHand() },
                 CommandText(name.toRawUTF8()) });
    if (preset.PRESET_EDITED == Edited::moved) chain.post(report::PresetMoved{});
}

// ------------------------------------------------------------------------------------------------ auto-save sessions

bool Presets::saveEdited(int request) {
    late.tryAgain();
    std::unique_ptr<SoundCopy> edited;
    {
        const EngineGate::Visit visit(gate);
        if (change.isCurrent(request)) edited = takeEdited();
    }
    return edited == nullptr || autoSave(*edited);
}

std::unique_ptr<SoundCopy> Presets::takeEdited() {
    if (!chain.preset.isAutoSaved || !chain.preset.isEditedByHand()) return nullptr;
    if (chain.preset.origin != Origin::player && std::string_view(chain.preset.PRESET_NAME) == "INIT") return nullptr;
    chain.preset.PRESET_EDITED = Edited::no;
    return std::make_unique<SoundCopy>(chain);
}

bool Presets::autoSave(const SoundCopy& edited) {
    const AutoSaved saved = saveInPlace(edited);
    const EngineGate::Visit visit(gate);
    if (saved.result == AutoSaved::done) {
        tellSaved(edited, saved.stamp, { .file = saved.file, .isFavourite = edited.isFavourite, .isQuiet = true });
        return true;
    }
    if (edited.sound == chain.editor.LOADS) chain.markEdited();
    if (saved.result == AutoSaved::missing) return true;
    chain.post({ report::PresetNotSaved{}, CommandText(edited.name.toRawUTF8()) });
    return false;
}

// ------------------------------------------------------------------------------------------------ called by MIDI

bool Presets::call(MidiPresetKey key) noexcept {
    if (Call called{ key, change.announce() }; !calls.push(called)) return false;
    openCalls.fetch_add(1, std::memory_order_relaxed);
    return true;
}

void Presets::loadCalled() {
    for (Call called; calls.pop(called);) {
        load(called);
        openCalls.fetch_sub(1, std::memory_order_release);
    }
}

void Presets::load(const Call& call) {
    const auto file = files.find(call.key);
    if (file == juce::File()) return;
    const auto load = read(file);
    std::unique_ptr<PresetLoad> overtaken;
    std::unique_ptr<SoundCopy> edited;
    const auto apply = [&] {
        const EngineGate::Visit visit(gate);
        if (load->error != PresetError::none) return chain.post(report::PresetNotLoaded{ .error = load->error });
        if (!change.isNewest(call.choice)) return;
        edited = takeEdited();
        overtaken = change.cancelFor(call.choice);
        // Called again while it is being edited: the file is about to hold what plays.
        if (edited != nullptr && edited->name == presetNameOf(file)) return tellKept(0);
        // The window asks whether to keep the learnt knobs. On a stage nobody could answer, so they stay, unless the
        // preset brings its own or the player has already said no.
        const auto learnt = chain.midi.MIDIMAP;
        const bool areKept = !learnt.empty() && chain.midi.LEARN_PANEL_VALUE != 0;
        if (areKept) load->defaultMidiMap.reset();
        load->applyTo(chain);
        if (areKept) chain.MIDIMAP_restore(learnt);
        bridge.cut();
    };
    apply();
    if (edited != nullptr) late.add(std::move(edited));
}

}  // namespace tovex

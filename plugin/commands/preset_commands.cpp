// Loading and saving presets.

#include "engine/chain/messages/preset_messages.h"
#include "engine/dsp/toolbox/text.h"
#include "plugin/commands.h"
#include "plugin/factory_presets.h"
#include "plugin/plugin_processor.h"

namespace tovex {
namespace {

using Processor = KELOAudioProcessor;

/// The file is read while the old sound plays on.
void beginLoad(Processor& processor, command::LoadPreset& load, COMMAND_POST& record) {
    // The same test stands at the start of load. Both must agree: otherwise a change could be
    // begun here that load never delivers or gives up.
    if (record.text.isEmpty()) return;
    load.request = processor.preset_change.begin();
}

// Uses the request that beginLoad has written into the command. Each path with a file name ends
// that request, either by keepPresent, if saveEdited fails and the present sound has to stay, or
// by deliver.
void load(Processor& processor, const command::LoadPreset& load, COMMAND_POST& record) {
    if (record.text.isEmpty()) return;
    if (!processor.presets.saveEdited(load.request)) return processor.presets.keepPresent(load.request, load.ticket);
    auto preset = processor.presets.read(juce::File(juce::String::fromUTF8(record.text.c_str())));
    // The ticket has to be set before deliver takes ownership of the preset.
    preset->ticket = load.ticket;
    processor.presets.deliver(load.request, std::move(preset));
    processor.tellHostOfChange();
}

void save(Processor& processor, const command::SavePreset& save, COMMAND_POST& record) {
    const auto path = juce::String::fromUTF8(record.text.c_str());
    // A relative path is refused, but an empty one passes and reaches presets.save as an empty
    // juce::File. The sound to save is taken out of the record, so it can't be read from there
    // afterwards.
    if (path.isNotEmpty() && !juce::File::isAbsolutePath(path)) return;
    if (processor.presets.save(juce::File(path), save, record.payload.take<SoundCopy>())) processor.tellHostOfChange();
}

void followFile(Processor& processor, const command::SetPresetFile& change, COMMAND_POST& record) {
    auto& preset = processor.fx_chain.preset;
    // A change that was meant for an earlier sound is dropped, since LOADS differs once another
    // preset has been loaded.
    if (change.sound != processor.fx_chain.editor.LOADS) return;
    if (preset.file == change.before) preset.file = change.after;
    if (record.text.isEmpty()) return;
    // sizeof gives the capacity only while PRESET_NAME is an array; for a pointer it would be the
    // size of the pointer.
    kqv::toolbox::txt::utf8::strncpy_0(preset.PRESET_NAME, record.text.c_str(), sizeof preset.PRESET_NAME);
    processor.tellHostOfChange();
}

void installFactory(Processor& processor, const command::InstallFactoryPresets&) {
    // Writing the files comes before the visit, so the gate is entered only to post the result.
    const int failures = Create_factory_presets_from_bundle(false);
    const EngineGate::Visit visit(processor.gate);
    processor.post(report::FactoryPresetsInstalled{ .failures = failures });
}

void updateHostParameters(Processor& processor, const command::UpdateHostParameters&) {
    processor.fx_chain.HOST_PARAM_update_all_values_after_preset_Load(false, nullptr);
}

constexpr CommandRow rows[] = {
    inEngine<updateHostParameters>(),
    inService<load, beginLoad>(),
    inService<save>(),
    inEngine<followFile>(),
    inService<installFactory>(),
    // A window that closes ends its session, but not before the preset that was chosen last.
    inEngineInOrder<[](Processor& p, const command::SetAutoSave& c) { p.fx_chain.preset.isAutoSaved = c.isOn; }>(),
};

}  // namespace

std::span<const CommandRow> presetCommands() {
    return rows;
}

}  // namespace tovex

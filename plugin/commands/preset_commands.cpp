// Loading and saving presets.

#include "engine/dsp/text.h"
#include "plugin/commands.h"
#include "plugin/plugin_processor.h"

namespace tovex {
namespace {

/// The old sound begins to fade at once; the file is read meanwhile.
void beginLoad(KELOAudioProcessor& processor, COMMAND_POST& command) {
    if (command.text.isEmpty()) return;
    command.ints[3] = processor.preset_change.begin();
    processor.post({ .code = 524, .ints = { -1, 0, 0 } });  // knob steps of the old preset can't be undone any more
}

void load(KELOAudioProcessor& processor, COMMAND_POST& command) {
    if (command.text.isEmpty()) return;
    const auto document = command.extra.take<juce::XmlElement>();
    processor.deliverPreset(command.ints[3],
                            document != nullptr
                                ? processor.readPreset(*document)
                                : processor.readPreset(juce::File(juce::String::fromUTF8(command.text.c_str()))));
    // The shapes have changed too, which no parameter tells: the host must offer to save its project.
    processor.updateHostDisplay(juce::AudioProcessorListener::ChangeDetails().withNonParameterStateChanged(true));
}

void save(KELOAudioProcessor& processor, COMMAND_POST& command) {
    const auto path = juce::String::fromUTF8(command.text.c_str());
    if (path.isEmpty() || !juce::File::isAbsolutePath(path)) return;
    processor.savePreset({ .file = path,
                           .isInPack = command.values[0] > 0.5f,
                           .isUsers = command.ints[0] == 1,
                           .isFavourite = command.ints[1] == 1,
                           .isQuiet = command.ints[2] == 1 });
}

void takePresetList(KELOAudioProcessor& processor, COMMAND_POST& command) {
    if (auto* const list = command.payload.get<std::vector<PresetInfo>>(); list != nullptr && !list->empty())
        processor.preset_list_cache.swap(*list);
}

void setName(KELOAudioProcessor& processor, COMMAND_POST& command) {
    kqv::toolbox::txt::utf8::strncpy_0(processor.fx_chain.preset.PRESET_NAME, command.text.c_str(),
                                       sizeof processor.fx_chain.preset.PRESET_NAME);
}

// clang-format off
constexpr CommandRow rows[] = {
    { 1009, CommandRow::engine,
      [](KELOAudioProcessor& p, COMMAND_POST&) { p.fx_chain.HOST_PARAM_update_all_values_after_preset_Load(false, nullptr); } },
    { 1010, CommandRow::service, load, beginLoad },
    { 1011, CommandRow::service, save },
    { 1023, CommandRow::engine, takePresetList },
    { 1031, CommandRow::engine, setName },
};
// clang-format on

}  // namespace

std::span<const CommandRow> presetCommands() {
    return rows;
}

}  // namespace tovex

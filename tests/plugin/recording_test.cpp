// The recorder in the whole plug-in: nothing that was played is lost, whatever happens around it.

#include "tests/plugin/plugin_rig.h"

#include <juce_audio_formats/juce_audio_formats.h>

namespace tovex {
namespace {

class Recordings : public PluginTest {
protected:
    juce::File desktop() const { return home.getChildFile("Desktop"); }
    /// How long each file in the folder is, in frames.
    std::map<juce::String, int> lengths() const {
        std::map<juce::String, int> found;
        for (const auto& file : desktop().findChildFiles(juce::File::findFiles, false, "*.wav")) {
            const std::unique_ptr<juce::AudioFormatReader> reader(
                juce::WavAudioFormat().createReaderFor(new juce::FileInputStream(file), true));
            found[file.getFileName()] = reader != nullptr ? static_cast<int>(reader->lengthInSamples) : -1;
        }
        return found;
    }
};

TEST_F(Recordings, GoOnThroughPresetsAndProjects) {
    auto plugin = std::make_unique<KELOAudioProcessor>();
    plugin->prepareToPlay(48000.0, 480);
    const juce::MemoryBlock project = stateOf(*plugin);
    control(*plugin, "Catch").setValueNotifyingHost(1.0f);
    render(*plugin, steadyTone(0.1), {});
    choosePreset(*plugin, presetFolder().getChildFile("Keys Rain.txt"));
    reportsOf(*plugin, report::PresetLoaded::code);
    restore(*plugin, project);
    render(*plugin, steadyTone(0.1), {});
    EXPECT_EQ(control(*plugin, "Catch").getValue(), 1.0f);
    EXPECT_FALSE(plugin->fx_chain.preset.PRESET_EDITED);
    plugin.reset();
    ASSERT_EQ(lengths().size(), 1u);
    EXPECT_GE(lengths().begin()->second, 2 * 4800);
}

}  // namespace
}  // namespace tovex

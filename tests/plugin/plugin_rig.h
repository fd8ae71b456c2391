// A home folder of its own for each test, and ways to play the processor as a host does.
#pragma once

#include "engine/chain/messages/preset_messages.h"
#include "engine/dsp/toolbox/paths.h"
#include "plugin/plugin_processor.h"
#include "tests/support/temporary_home.h"
#include "tools/host/render.h"
#include "tools/host/test_sounds.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <string>

namespace tovex {

// Paths points to the test's own folder from SetUp to TearDown. Googletest builds the fixture, and
// with it the members of derived fixtures, before SetUp runs, so a processor belongs in the test's
// body, where it finds the new home.
class PluginTest : public testing::Test {
protected:
    void SetUp() override {
        home =
            juce::File::getSpecialLocation(juce::File::tempDirectory).getChildFile("tovex " + juce::Uuid().toString());
        ASSERT_TRUE(home.createDirectory().wasOk());
        Paths::moveTo(home);
    }
    void TearDown() override {
        // Moving Paths away before the deletion means that whatever asks for a path afterwards
        // doesn't get one inside the deleted folder.
        Paths::moveTo(test::temporaryHome.folder);
        home.deleteRecursively();
    }
    juce::File presetFolder() const { return home.getChildFile("ZARN Audio/ZARN Tovex/Presets"); }

    // A name that no control has ends in an exception, so a misspelt name fails the test and no
    // null pointer is passed on.
    static juce::AudioProcessorParameter& control(juce::AudioProcessor& plugin, const juce::String& name) {
        for (auto* const parameter : plugin.getParameters())
            if (parameter->getName(64) == name) return *parameter;
        throw std::runtime_error("no control " + name.toStdString());
    }
    /// Presets are told apart by one control. This is where its file has it.
    static float storedTalk(const juce::String& preset) {
        // A second processor does the reading, so the one under test keeps its sound. The result
        // is the control's position from 0 to 1.
        KELOAudioProcessor reader;
        reader.presets.read(presetFile(preset))->applyTo(reader.fx_chain);
        return control(reader, "Talk").getValue();
    }
    static juce::MemoryBlock stateOf(juce::AudioProcessor& plugin) {
        juce::MemoryBlock state;
        plugin.getStateInformation(state);
        return state;
    }
    static void restore(juce::AudioProcessor& plugin, const juce::MemoryBlock& state) {
        plugin.setStateInformation(state.getData(), static_cast<int>(state.getSize()));
    }
    /// As the window would.
    static bool send(KELOAudioProcessor& plugin, COMMAND_POST content) {
        // This just queues the command. Tests have to render afterwards to see what comes of it.
        CommandRecord record = makeRecord(std::move(content));
        return plugin.ring_gui_to_engine.push(record);
    }
    static void choosePreset(KELOAudioProcessor& plugin, const juce::File& file) {
        // In a helper, ASSERT_TRUE leaves the helper alone: the failure is recorded, but the
        // calling test goes on.
        ASSERT_TRUE(send(plugin, { command::LoadPreset{}, CommandText(file.getFullPathName().toRawUTF8()) }));
    }
    /// The reports that the window would get now: texts by their codes.
    static std::multimap<int, std::string> reportsOf(KELOAudioProcessor& plugin, int awaited = -1) {
        plugin.editor_alive = true;
        std::multimap<int, std::string> reports;
        for (int i = 0; i == 0 || (i < 1000 && awaited >= 0 && !reports.contains(awaited)); ++i) {
            render(plugin, steadyTone(0.01), {});
            for (CommandRecord report; plugin.ring_engine_to_gui.pop(report);)
                reports.emplace(report->code, report->text.c_str());
            // The pause gives other threads time to do work that a report waits for.
            if (awaited >= 0) juce::Thread::sleep(1);
        }
        return reports;
    }
    // The phase starts at zero and both channels are alike. With the defaults, 0.01 seconds are
    // 480 samples, and neighbouring samples differ by at most about 0.25 * 2 * pi * 220 / 48000 =
    // 0.0072, far less than a click.
    static juce::AudioBuffer<float> steadyTone(double seconds, double rate = 48000.0, float level = 0.25f) {
        juce::AudioBuffer<float> tone(2, static_cast<int>(seconds * rate));
        for (int i = 0; i < tone.getNumSamples(); ++i)
            for (int channel = 0; channel < 2; ++channel)
                tone.setSample(
                    channel, i,
                    level * static_cast<float>(std::sin(2.0 * juce::MathConstants<double>::pi * 220.0 * i / rate)));
        return tone;
    }

    juce::File home;
    // JUCE starts with the fixture and stops after TearDown, so it outlives processors made in a
    // test's body.
    const juce::ScopedJuceInitialiser_GUI juceIsRunning;
};

// Just the length that both have is compared, so a missing tail is no difference. b needs at least
// as many channels as a.
inline float largestDifference(const juce::AudioBuffer<float>& a, const juce::AudioBuffer<float>& b) {
    float largest = 0.0f;
    for (int channel = 0; channel < a.getNumChannels(); ++channel)
        for (int i = 0; i < std::min(a.getNumSamples(), b.getNumSamples()); ++i)
            largest = std::max(largest, std::abs(a.getSample(channel, i) - b.getSample(channel, i)));
    return largest;
}

// A step is the difference from the sample before, which is why from is raised to at least 1. The
// sample at to is left out, and a negative to stands for the end.
inline float largestStep(const juce::AudioBuffer<float>& sound, int from = 1, int to = -1) {
    float largest = 0.0f;
    for (int channel = 0; channel < sound.getNumChannels(); ++channel)
        for (int i = std::max(1, from); i < (to < 0 ? sound.getNumSamples() : to); ++i)
            largest = std::max(largest, std::abs(sound.getSample(channel, i) - sound.getSample(channel, i - 1)));
    return largest;
}

// Tests for NaN have to ask here: std::max keeps its first argument when a comparison fails, so
// the two functions above pass over NaN.
inline bool isFinite(const juce::AudioBuffer<float>& sound) {
    for (int channel = 0; channel < sound.getNumChannels(); ++channel)
        if (!allFinite(sound.getReadPointer(channel), sound.getNumSamples())) return false;
    return true;
}

}  // namespace tovex

// The recorder in the whole plug-in: nothing that was played is lost, whatever happens around it.

#include "engine/dsp/toolbox/notices.h"
#include "engine/effects/sound_file.h"
#include "plugin/leftovers.h"
#include "tests/plugin/plugin_rig.h"
#include "tests/support/message_loop.h"
#include "tools/host/plugin_file.h"

#include <juce_audio_formats/juce_audio_formats.h>

namespace tovex {
namespace {

// Plays a steady tone through the whole plug-in with its Catch control on, and judges the result
// by the wave files in the Desktop folder of the test's home or, for learnt pedals, by the
// control's value. Projects and presets are loaded between two renders, while transport moves and
// the sample rate go in with the render settings. The tests that read what a plug-in recorded
// destroy that plug-in first, which is why they hold it by unique_ptr. The last test starts no
// plug-in: it lays out files as a killed host would leave them and calls the recovery itself.
class Recordings : public PluginTest {
protected:
    juce::File desktop() const { return home.getChildFile("Desktop"); }
    /// How long each file in the folder is, in frames.
    std::map<juce::String, int> lengths() const {
        std::map<juce::String, int> found;
        for (const auto& file : desktop().findChildFiles(juce::File::findFiles, false, "*.wav")) {
            const std::unique_ptr<juce::AudioFormatReader> reader(
                juce::WavAudioFormat().createReaderFor(new juce::FileInputStream(file), true));
            // A file that can't be read counts as -1 instead of being left out, so it still shows
            // in the size of the map.
            found[file.getFileName()] = reader != nullptr ? static_cast<int>(reader->lengthInSamples) : -1;
        }
        return found;
    }
};

TEST_F(Recordings, GoOnThroughPresetsAndProjects) {
    auto plugin = std::make_unique<KELOAudioProcessor>();
    plugin->prepareToPlay(48000.0, 480);
    // Stored while Catch is still off, so restoring it further down would end the recording if a
    // project could do that.
    const juce::MemoryBlock project = stateOf(*plugin);
    control(*plugin, "Catch").setValueNotifyingHost(1.0f);
    render(*plugin, steadyTone(0.1), {});
    choosePreset(*plugin, presetFolder().getChildFile("Keys Rain.txt"));
    reportsOf(*plugin, report::PresetLoaded::code);
    restore(*plugin, project);
    render(*plugin, steadyTone(0.1), {});
    EXPECT_EQ(control(*plugin, "Catch").getValue(), 1.0f);
    EXPECT_EQ(plugin->fx_chain.preset.PRESET_EDITED, Edited::no);
    plugin.reset();
    ASSERT_EQ(lengths().size(), 1u);
    // Each render of 0.1 s at 48 kHz gives 4800 frames. A single file of at least 9600 shows that
    // loading the preset and the project neither stopped the recording nor split it.
    EXPECT_GE(lengths().begin()->second, 2 * 4800);
}

// A looper's pedals: presets hold no Catch, so neither a project nor a preset may forget that one or only that one.
TEST_F(Recordings, PedalsLearntForCatchAndOtherControlsBothOutliveProjectsAndPresets) {
    const auto press = [](KELOAudioProcessor& plugin, int controller, int value) {
        RenderSettings settings;
        settings.midi = { { 0.0, juce::MidiMessage::controllerEvent(1, controller, value) } };
        render(plugin, steadyTone(0.01), settings);
    };
    // Looks up the control's place in the host's list and the address its chain entry keeps,
    // starts learning for them, and then sends one message from the controller that is to be
    // bound.
    const auto learn = [&](KELOAudioProcessor& plugin, const char* name, int controller) {
        const int place = control(plugin, name).getParameterIndex();
        const int master = plugin.fx_chain.host.at(place)->HP_MASTER_INDEX;
        const SG_ID address = plugin.fx_chain.MASTER_SG_CHAIN[static_cast<std::size_t>(master)]->settings;
        plugin.fx_chain.MIDIMAP_start_learn(place, address.ID_LV, address.ID_SG);
        press(plugin, controller, 1);
    };
    KELOAudioProcessor plugin;
    learn(plugin, "Talk", 20);
    learn(plugin, "Catch", 80);
    KELOAudioProcessor reopened;
    restore(reopened, stateOf(plugin));
    press(reopened, 80, 127);
    EXPECT_EQ(control(reopened, "Catch").getValue(), 1.0f);
    press(reopened, 80, 0);
    render(reopened, steadyTone(0.01), {});  // hears the release
    KELOAudioProcessor other;
    // The project of a plug-in that has learnt nothing must replace the whole map, so pedal 80 has
    // to lose its hold on Catch.
    restore(reopened, stateOf(other));
    press(reopened, 80, 127);
    EXPECT_EQ(control(reopened, "Catch").getValue(), 0.0f) << "in a project that hasn't learnt it";

    (void)replaceFile(Paths::get(Folder::preferences).getChildFile("midiauto.txt"), juce::String("On"));
    plugin.update_midiauto(true);  // "Set Current MIDI Mapping as Default"
    // Made after the default map was stored, and taught nothing but controller 81. Whatever
    // controller 20 does here can come only from that default.
    KELOAudioProcessor next;
    learn(next, "Catch", 81);
    choosePreset(next, presetFolder().getChildFile("Keys Rain.txt"));
    reportsOf(next, report::PresetLoaded::code);
    press(next, 20, 96);
    // Plain division would give 96 / 127, about 0.756. The engine is held to exactly 0.75 here,
    // and still to a full 1.0 for 127 below.
    EXPECT_EQ(control(next, "Talk").getValue(), 0.75f) << "by the default map";
    press(next, 81, 127);
    EXPECT_EQ(control(next, "Catch").getValue(), 1.0f) << "as learnt since";
}

// Played freely, bypassed for a moment, then along with the host: there all effects begin again.
TEST_F(Recordings, HideGapsAndTheStartOfTheSong) {
    auto plugin = std::make_unique<KELOAudioProcessor>();
    for (const char* const name : { "Pulse", "Talk", "With Host" }) control(*plugin, name).setValue(0.0f);
    control(*plugin, "Catch").setValueNotifyingHost(1.0f);
    RenderSettings live;
    live.isOffline = live.startsPlaying = false;
    live.transport = { { 0.8, TransportMove::bypass, 1.0 },
                       { 0.85, TransportMove::bypass },
                       { 1.0, TransportMove::play } };
    render(*plugin, steadyTone(1.5), live);
    plugin.reset();
    const auto files = desktop().findChildFiles(juce::File::findFiles, false, "*.wav");
    ASSERT_EQ(files.size(), 1);
    const auto take = readSound(files[0], 48000.0);
    // Counted from the end, the last 40000 frames of a 1.5 s take begin near frame 72000 - 40000 =
    // 32000. That is before the bypass at 0.8 s (frame 38400), so they cover both ends of the
    // bypass and the start of the song at 1.0 s.
    EXPECT_LT(largestStep(take, take.getNumSamples() - 40000), 0.02f);
}

// The engine runs at 44.1 kHz or more, whatever the host does.
TEST_F(Recordings, PlayAtTheirSpeedInSlowHosts) {
    auto plugin = std::make_unique<KELOAudioProcessor>();
    control(*plugin, "Catch").setValueNotifyingHost(1.0f);
    RenderSettings settings;
    settings.sampleRate = 22050.0;
    render(*plugin, steadyTone(0.5), settings);
    plugin.reset();
    const auto files = desktop().findChildFiles(juce::File::findFiles, false, "*.wav");
    ASSERT_EQ(files.size(), 1);
    const std::unique_ptr<juce::AudioFormatReader> reader(
        juce::WavAudioFormat().createReaderFor(new juce::FileInputStream(files[0]), true));
    ASSERT_NE(reader, nullptr);
    // The file must state the host's rate. With the engine's rate in its header, a take of 22.05
    // kHz frames would play at least twice too fast.
    EXPECT_EQ(reader->sampleRate, settings.sampleRate);
}

// A host was killed while it recorded. Files that another process is still writing look the same, but are newer.
TEST_F(Recordings, AreRecoveredWithTheNextStart) {
    const auto longAgo = juce::Time::getCurrentTime() - juce::RelativeTime::minutes(11);
    // A failed ASSERT leaves only this lambda. The test is then marked as failed but runs on.
    const auto make = [&](const juce::File& file, const juce::MemoryBlock& content, bool isOld = true) {
        ASSERT_TRUE(file.create().wasOk());
        if (!content.isEmpty()) {
            ASSERT_TRUE(file.replaceWithData(content.getData(), content.getSize()));
        }
        if (isOld) {
            // This has to come last, because writing the content sets the modification time to
            // now.
            ASSERT_TRUE(file.setLastModificationTime(longAgo));
        }
    };
    juce::MemoryBlock wave;
    {
        // The inner block matters: the writer completes the header and its stream settles the size
        // of the block only when they are destroyed, and the bytes are used right after.
        const std::unique_ptr<juce::AudioFormatWriter> writer(
            juce::WavAudioFormat().createWriterFor(new juce::MemoryOutputStream(wave, false), 48000.0, 2, 32, {}, 0));
        writer->writeFromAudioSampleBuffer(steadyTone(1.0), 0, 48000);
    }
    constexpr int frames = 12000;
    // A frame is two channels of 32 bits, so 8 bytes. Cutting (48000 - 12000) * 8 = 288000 bytes
    // off the end leaves a header that still speaks of 48000 frames, and the recovery has to go by
    // the data that is there.
    wave.setSize(wave.getSize() - (48000 - frames) * 8);
    const auto preferences = home.getChildFile("ZARN Audio/ZARN Tovex/Preferences");
    make(desktop().getChildFile("123456789-1.new"), wave);
    make(desktop().getChildFile("123456789-2.new"), wave, false);
    juce::MemoryBlock damaged = wave;
    constexpr std::string_view format = "fmt ";
    constexpr std::size_t toChannels = 10;
    const auto header = std::ranges::search(damaged, format);
    ASSERT_FALSE(header.empty());
    // After the four letters come four bytes of chunk size and two of format, so the channel count
    // starts at 10, low byte first. The low byte stays 2 and the high byte becomes 7, which makes
    // 7 * 256 + 2.
    header.begin()[toChannels + 1] = 7;  // 1794 channels
    make(desktop().getChildFile("123456789-0.new"), damaged);
    make(desktop().getChildFile("FREEZE #1 - BAR 1.wav"), {});
    make(desktop().getChildFile("7-eleven.new"), wave);
    make(desktop().getChildFile("Slot ideas.txt"), {});
    make(preferences.getChildFile("123456789-3.new"), wave);
    const auto update = preferences.getSiblingFile("Update " + juce::Uuid().toString());
    make(update.getChildFile("part"), wave);
    // Set after the file inside was made, since adding a file renews the time of its folder.
    const bool isOldUpdate = update.setLastModificationTime(longAgo);  // JUCE can't do this to folders on Windows

    // Old notices are taken out first, so that the one read at the end can only come from the
    // recovery.
    while (takeNotice()) {
    }
    clearLeftovers();
    // One process at a time recovers recordings, and other tests start plug-ins that do.
    const auto recovered = desktop().getChildFile("Recovered Recording.wav");
    // The comma calls the recovery anew on each try, but lets only the existence of the file
    // decide.
    ASSERT_TRUE(test::pumpUntil([&] { return recoverSounds(desktop()), recovered.exists(); }));
    EXPECT_NEAR(lengths()["Recovered Recording.wav"], frames, 300);
    EXPECT_EQ(lengths().size(), 1u);
    // Six files went in. The empty wave file is gone, or the map above would hold it as -1. That
    // leaves room for the recovered recording and three more, which fits the recent file and the
    // two with names of another kind.
    EXPECT_EQ(desktop().getNumberOfChildFiles(juce::File::findFiles), 4);
    EXPECT_FALSE(preferences.getChildFile("123456789-3.new").exists());
    // Where the folder's time couldn't be set back, the folder still counts as new and has to
    // stay.
    EXPECT_EQ(update.exists(), !isOldUpdate);
    const auto notice = takeNotice();
    ASSERT_TRUE(notice);
    EXPECT_TRUE(notice->text.contains("Recovered Recording")) << notice->text;
}

}  // namespace
}  // namespace tovex

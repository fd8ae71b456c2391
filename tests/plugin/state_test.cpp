// What a musician saves must come back: in this instance, in another one, next year.

#include "engine/chain/messages/midi_messages.h"
#include "engine/chain/messages/panel_messages.h"
#include "engine/chain/messages/view_messages.h"
#include "engine/chain/preferences.h"
#include "engine/chain/preset_trailer.h"
#include "engine/dsp/toolbox/file_names.h"
#include "engine/dsp/toolbox/files.h"
#include "engine/dsp/toolbox/xml.h"
#include "tests/plugin/plugin_rig.h"
#include "tests/support/message_loop.h"

#include <atomic>
#include <functional>
#include <locale>
#include <random>
#include <thread>

namespace tovex {
namespace {

using State = PluginTest;

TEST_F(State, CarriesEveryControlIntoASecondInstance) {
    KELOAudioProcessor first, second;
    std::minstd_rand random(3);
    for (auto* const parameter : first.getParameters())
        parameter->setValue(std::uniform_real_distribution<float>(0.0f, 1.0f)(random));
    first.fx_chain.preset.PRESET_EDITED = Edited::byHand;
    std::strcpy(first.fx_chain.preset.PRESET_NAME, "B");  // as short as a name can be

    control(second, "Catch").setValue(1.0f);  // pressed, but no sound has come yet
    restore(second, stateOf(first));
    EXPECT_EQ(control(second, "Catch").getValue(), 0.0f) << "a project that opens must not begin to record";
    for (int i = 0; i < first.getParameters().size(); ++i) {
        const auto &was = *first.getParameters()[i], &is = *second.getParameters()[i];
        if (was.getName(64) == "Catch") continue;
        EXPECT_NEAR(is.getValue(), was.getValue(), 0.0001f) << was.getName(64);
        EXPECT_EQ(is.getCurrentValueAsText(), was.getCurrentValueAsText());
    }
    EXPECT_STREQ(second.fx_chain.preset.PRESET_NAME, "B");
    EXPECT_TRUE(second.fx_chain.preset.isEditedByHand());

    // Both sound the same: the generators behind the controls have moved too.
    RenderSettings settings;
    const auto input = makeTestSound(TestSound::pad, 1.0, 48000.0);
    EXPECT_LT(largestDifference(render(first, input, settings).sound, render(second, input, settings).sound), 1e-3f);
}

// Audacity writes back the state from before the window opened, then the present positions, and plays. When the player
// loads a preset in Audacity's own menu, the positions are that preset's.
TEST_F(State, APresetChosenInTheWindowOutlivesThePreviewInAudacity) {
    const auto positionsOf = [](const juce::AudioProcessor& plugin) {
        std::vector<float> positions;
        for (const auto* const parameter : plugin.getParameters()) positions.push_back(parameter->getValue());
        return positions;
    };
    const struct {
        const char* chosen;
        bool isMeant;  // the old state
    } cases[] = { { "Voice Chant", false }, { "Voice Chant", true }, { "INIT", true } };
    for (const auto& [chosen, isMeant] : cases) {
        KELOAudioProcessor plugin;
        plugin.isInAudacity = true;
        plugin.prepareToPlay(48000.0, 512);
        const auto old = stateOf(plugin);
        const auto oldPositions = positionsOf(plugin);
        plugin.editor_alive = true;
        choosePreset(plugin, presetFile(chosen));
        const int& loads = plugin.fx_chain.editor.LOADS;
        for (int i = 0, before = loads; i < 1000 && loads == before; ++i) {
            plugin.standInForHost();
            juce::Thread::sleep(1);
        }
        auto& drive = control(plugin, "Drive");
        plugin.fx_chain.host.HOST_PARAMS[static_cast<std::size_t>(drive.getParameterIndex())]->setFromEditor(0.3f);
        const auto positions = isMeant ? oldPositions : positionsOf(plugin);
        ASSERT_NE(positionsOf(plugin), oldPositions);
        drive.setValue(0.2f);  // where the mouse passed: sent back late

        const int before = loads;
        restore(plugin, old);
        for (std::size_t i = 0; i < positions.size(); ++i)
            plugin.getParameters()[static_cast<int>(i)]->setValue(positions[i]);
        plugin.standInForHost();  // the window may take the positions over first
        plugin.prepareToPlay(48000.0, 512);
        EXPECT_EQ(loads != before, isMeant) << chosen;
        EXPECT_STREQ(plugin.fx_chain.preset.PRESET_NAME, isMeant ? "INIT" : chosen);
        EXPECT_EQ(positionsOf(plugin), positions);
    }
}

// At the usual report Qtractor would read the state and write it back at once, in the middle of a stroke: reports of
// controls stand in for it. But those for the positions that a project brings would count as edits of the song.
TEST_F(State, QtractorHearsOfEditsThroughControlsAlone) {
    struct Host : juce::AudioProcessorListener {
        void audioProcessorParameterChanged(juce::AudioProcessor*, int, float) override {
            hearsOfControls = true;
            EXPECT_TRUE(juce::MessageManager::getInstance()->isThisTheMessageThread());
        }
        void audioProcessorChanged(juce::AudioProcessor*, const ChangeDetails&) override { hearsOfPreset = true; }
        std::atomic<bool> hearsOfControls{ false }, hearsOfPreset{ false };
    };
    KELOAudioProcessor saved;
    control(saved, "Pulse").setValue(0.9f);
    for (const bool isInQtractor : { false, true }) {
        Host host;
        KELOAudioProcessor plugin;
        plugin.isInQtractor = isInQtractor;
        plugin.addListener(&host);
        restore(plugin, stateOf(saved));
        EXPECT_EQ(host.hearsOfControls, !isInQtractor);
        plugin.editor_alive = true;
        choosePreset(plugin, fileIn(presetFolder(), "Voice Chant.txt"));
        test::pumpUntil([&] {
            render(plugin, steadyTone(0.01), {});
            return std::strcmp(plugin.fx_chain.preset.PRESET_NAME, "Voice Chant") == 0 &&
                   (isInQtractor || host.hearsOfPreset);  // the report may come a moment later
        });
        EXPECT_EQ(host.hearsOfPreset, !isInQtractor);
        const auto save = [&](const juce::File& file) {
            ASSERT_TRUE(send(plugin, { command::SavePreset{ .mayReplace = true },
                                       CommandText(file.getFullPathName().toRawUTF8()) }));
        };
        const struct {
            const char* whatWouldComeBack;
            std::function<void()> edit;
        } edits[] = {
            { "the old curve", [&] { plugin.noteEdit(); } },
            { "the old name after \"+\"", [&] { save(presetFile("Mine")); } },
            { "the old name after a move",
              [&] {
                  const command::SetPresetFile moved{ .sound = plugin.fx_chain.editor.LOADS };
                  ASSERT_TRUE(send(plugin, { moved, CommandText("Live/Mine") }));
              } },
            { "the old star", [&] { ASSERT_TRUE(send(plugin, command::SetPresetFavourite{ .isFavourite = true })); } },
        };
        const auto play = [&] { render(plugin, steadyTone(0.01), {}); };
        for (const auto& [whatWouldComeBack, edit] : edits) {
            stateOf(plugin);
            host.hearsOfControls = host.hearsOfPreset = false;
            edit();
            EXPECT_TRUE(test::pumpUntil([&] {
                play();
                return isInQtractor ? host.hearsOfControls.load() : host.hearsOfPreset.load();
            })) << whatWouldComeBack;
            EXPECT_EQ(host.hearsOfPreset, !isInQtractor);
        }
        stateOf(plugin);
        host.hearsOfControls = host.hearsOfPreset = false;
        const auto copy = presetFolder().getSiblingFile("Copy.txt");
        save(copy);
        test::pumpUntil([&] {
            play();
            return copy.existsAsFile();
        });
        test::pumpFor(200);
        EXPECT_FALSE(host.hearsOfControls || host.hearsOfPreset) << "a copy elsewhere leaves the song as it is";
        copy.deleteFile();
        plugin.removeListener(&host);
    }
}

// "Save" and the star write to the file of this name.
TEST_F(State, NamesNoFileOutsideThePresetFolder) {
    KELOAudioProcessor stranger, plugin;
    const struct {
        juce::String stored, name;
    } cases[] = {
        { "Stage/~Haze (2)", "Stage/~Haze (2)" },
        { "../../../Documents/Thesis", "Thesis" },
        { "..\\..\\Documents\\Thesis", "Thesis" },
        { "Stage/../../Thesis", "Thesis" },
        { "/etc/passwd", "passwd" },
        { "C:\\Thesis", "C/Thesis" },
        { "Haze:hidden", "Hazehidden" },  // on Windows a part of the file "Haze" that no program shows
        { "Two\nlines", "Twolines" },
        { "Stage/" + juce::String::repeatedString("x", 300), "Stage/" + juce::String::repeatedString("x", 251) },
#if !JUCE_WINDOWS
        { "Why: this?", "Why: this?" },  // the player's own, named in a file manager
#endif
    };
    (void)replaceFile(fileIn(presetFolder(), "Why: this?.txt"), juce::String("mine"));
    for (const auto& c : cases) {
        std::strcpy(stranger.fx_chain.preset.PRESET_NAME, c.stored.toRawUTF8());
        restore(plugin, stateOf(stranger));
        EXPECT_STREQ(plugin.fx_chain.preset.PRESET_NAME, c.name.toRawUTF8()) << c.stored;
    }
}

// Earlier versions stored every grid as linked.
TEST_F(State, AnOldProjectKeepsItsRowsWhenTheColumnsChange) {
    KELOAudioProcessor old, reopened;
    const auto settingsOf = [](KELOAudioProcessor& plugin, int curve) -> SG_Settings& {
        return plugin.fx_chain.get_SG({ 0, 2, 0, curve })->settings;
    };
    constexpr int melody = 3, gate = 0;
    for (const int curve : { melody, gate }) settingsOf(old, curve).SG_GRID_XY_LINK = 1;
    settingsOf(old, gate).SG_GRID_X = settingsOf(old, gate).SG_GRID_Y = 12;
    restore(reopened, stateOf(old));
    const SG_Settings& s = settingsOf(reopened, melody);
    EXPECT_EQ(std::tuple(s.SG_GRID_X, s.SG_GRID_Y, s.SG_GRID_XY_LINK), std::tuple(16, 24, 0));
    EXPECT_EQ(settingsOf(reopened, gate).SG_GRID_XY_LINK, 1) << "equal sides may be linked on purpose";
}

// Some hosts set their user's language for the whole process, and with it the way in which numbers are written.
TEST_F(State, IsTheSameInEveryLanguage) {
    struct German : std::numpunct<char> {
        char do_decimal_point() const override { return ','; }
        char do_thousands_sep() const override { return '.'; }
        std::string do_grouping() const override { return "\3"; }
    };
    KELOAudioProcessor plugin;
    const auto english = stateOf(plugin);
    const std::locale before = std::locale::global(std::locale(std::locale::classic(), new German));
    const auto german = stateOf(plugin);
    std::locale::global(before);
    EXPECT_EQ(german.toString(), english.toString());
}

TEST_F(State, IsUnmovedByGarbage) {
    KELOAudioProcessor plugin;
    control(plugin, "Drive").setValue(0.7f);
    const auto good = stateOf(plugin);
    const auto restoreText = [&](const char* text) { restore(plugin, xmlToBinary(*juce::parseXML(text))); };
    restoreText("<SOMETHING/>");
    restoreText("<PRESET/>");
    std::minstd_rand random(1);
    for (int round = 0; round < 60; ++round) {
        auto damaged = good;
        if (round % 2 == 0)
            damaged.setSize(random() % good.getSize());
        else
            for (int i = 0; i < 20; ++i) damaged[8 + random() % (damaged.getSize() - 8)] = static_cast<char>(random());
        restore(plugin, damaged);
        EXPECT_TRUE(isFinite(render(plugin, steadyTone(0.02), {}).sound));
    }
    restore(plugin, good);
    EXPECT_NEAR(control(plugin, "Drive").getValue(), 0.7f, 0.0001f);

    restoreText(
        R"(<PRESET><Preset_Data SHO="1"><PR1 PA="nan" HS="1" PJ="-5"/><PR6 PA="99999999" HS="1"/></Preset_Data></PRESET>)");
    EXPECT_EQ(control(plugin, "Pulse").getValue(), 0.0f);
    EXPECT_EQ(control(plugin, "Drive").getValue(), 1.0f);

    const auto began = juce::Time::getMillisecondCounter();
    const auto slashes = juce::String::repeatedString("/", 1000000);
    restoreText(("<PRESET><Preset_Data SHO=\"1\" LP=\"" + slashes + "Haze\"/></PRESET>").toRawUTF8());
    EXPECT_LT(juce::Time::getMillisecondCounter() - began, 5000u) << "a name that takes minutes as a path";

    // A million repetitions would fill the memory, and hold the audio thread when it applies them.
    restoreText(
        R"(<PRESET><Preset_Data SHO="1"><PR6 PA="99999999" HS="1"/><PR6 PA="0" HS="1"/></Preset_Data></PRESET>)");
    EXPECT_EQ(control(plugin, "Drive").getValue(), 0.0f) << "only the last counts";
}

// A preset that was chosen a moment ago is still being loaded when the host saves the project.
TEST_F(State, HoldsThePresetThatIsStillFadingIn) {
    KELOAudioProcessor plugin;
    const auto chosen = presetFolder().getChildFile("Bass Engine.txt");
    ASSERT_TRUE(chosen.existsAsFile());
    choosePreset(plugin, chosen);
    render(plugin, steadyTone(0.02), {});

    KELOAudioProcessor reference, reopened;
    reference.presets.read(chosen)->applyTo(reference.fx_chain);
    reference.fx_chain.HOST_PARAM_notify_host();
    restore(reopened, stateOf(plugin));
    for (const char* name : { "Pulse", "Talk", "Drive", "Rate", "Chord" })
        EXPECT_NEAR(control(reopened, name).getValue(), control(reference, name).getValue(), 0.0001f) << name;
}

// On a network or in a cloud, reading a preset can take minutes. The host would be frozen all that time.
TEST_F(State, IsSavedWithoutAPresetThatNeverArrives) {
    KELOAudioProcessor plugin;
    plugin.prepareToPlay(48000.0, 480);
    std::atomic<bool> isPlaying{ true };
    int blocks = 0;
    std::thread audio([&] {
        juce::AudioBuffer<float> sound(2, 480);
        juce::MidiBuffer midi;
        for (; isPlaying; ++blocks) {
            plugin.processBlock(sound, midi);
            juce::Thread::sleep(10);
        }
    });
    {
        const EngineGate::Visit visit(plugin.gate);
        plugin.preset_change.begin();
    }
    EXPECT_GT(stateOf(plugin).getSize(), 1000u);
    isPlaying = false;
    audio.join();
    EXPECT_LT(blocks, 300) << "about 2 s";
}

// Ardour sends no blocks while it loads a preset from its own list, and plays the input instead: two clicks and an
// effect that is missing in between. There is no gap between two blocks to wait for.
TEST_F(State, IsRestoredAtOnceWhereTheHostWaitsForIt) {
    KELOAudioProcessor plugin;
    plugin.prepareToPlay(48000.0, 480);
    const auto state = stateOf(plugin);
    juce::AudioBuffer<float> sound(2, 480);
    juce::MidiBuffer midi;
    const auto shortestMs = [&](bool isPaused) {
        plugin.isInArdour = isPaused;
        double shortest = 1000.0;
        for (int i = 0; i < 10; ++i) {
            plugin.processBlock(sound, midi);
            const double began = juce::Time::getMillisecondCounterHiRes();
            juce::Thread::sleep(5);  // half a block
            restore(plugin, state);
            shortest = std::min(shortest, juce::Time::getMillisecondCounterHiRes() - began);
        }
        return shortest;
    };
    EXPECT_LT(shortestMs(true) + 20.0, shortestMs(false));
}

// Ardour collects for the next block what the window tells it, and doesn't forget it when it loads a preset from its
// own list. On a track that is switched off, that block may come much later.
TEST_F(State, IsToldToAHostThatWouldSendOlderPositions) {
    struct Host : juce::AudioProcessorParameter::Listener {
        void parameterValueChanged(int, float position) override {
            forNextBlock = isRestoring ? forNextBlock : position;
        }
        void parameterGestureChanged(int, bool) override {}
        bool isRestoring = false;
        float forNextBlock = -1.0f;
    } host;
    KELOAudioProcessor plugin;
    plugin.isInArdour = true;
    auto& drive = control(plugin, "Drive");
    drive.setValue(0.25f);
    render(plugin, steadyTone(0.1), {});
    plugin.setNonRealtime(false);
    const auto state = stateOf(plugin);
    drive.addListener(&host);
    juce::Thread::sleep(300);
    drive.setValueNotifyingHost(0.75f);
    host.isRestoring = true;
    restore(plugin, state);
    host.isRestoring = false;
    EXPECT_TRUE(test::pumpUntil([&] { return std::abs(host.forNextBlock - 0.25f) < 0.0001f; }));
    drive.removeListener(&host);
}

TEST_F(State, WinsOverAPresetOnItsWayAndIsShown) {
    KELOAudioProcessor plugin;
    control(plugin, "Talk").setValue(0.321f);
    const std::string name = "My Sound" + std::string(200, '!');  // a file's name may be this long
    std::strcpy(plugin.fx_chain.preset.PRESET_NAME, name.c_str());
    const auto state = stateOf(plugin);
    choosePreset(plugin, presetFolder().getChildFile("Bass Engine.txt"));
    render(plugin, steadyTone(0.02), {});
    restore(plugin, state);
    const auto sound = render(plugin, steadyTone(0.5), {}).sound;
    EXPECT_NEAR(control(plugin, "Talk").getValue(), 0.321f, 0.0001f);
    EXPECT_GT(sound.getMagnitude(12000, 12000), 0.05f) << "the fade for the preset that wasn't loaded must end";
    EXPECT_EQ(reportsOf(plugin, report::PresetPanel::code).find(report::PresetPanel::code)->second, name);
}

// A stopped host with "With Host" off: the effect goes on, through the largest blocks, too.
TEST_F(State, KeepsSoundingWithoutTheSong) {
    for (const int blockSize : { 512, 4096 }) {
        KELOAudioProcessor plugin;
        for (const char* name : { "Talk", "Pulse", "Sway", "With Host" }) control(plugin, name).setValue(0.0f);
        control(plugin, "Drive").setValue(1.0f);
        const auto tone = steadyTone(1.0);
        RenderSettings settings;
        settings.blockSizes = { blockSize };
        settings.isOffline = settings.startsPlaying = false;
        int restoredAt = 0;
        settings.beforeBlock = [&](double seconds) {
            if (restoredAt > 0 || seconds < 0.7) return;
            restoredAt = static_cast<int>(std::lround(seconds * settings.sampleRate));
            restore(plugin, stateOf(plugin));
        };
        const auto sound = render(plugin, tone, settings).sound;
        constexpr int cut = 300, periods = 4800;  // samples: the cut is smoothed, and 22 periods of the tone are whole
        float change = 0.0f, effect = 0.0f;
        for (int i = restoredAt + cut; i < restoredAt + blockSize; ++i) {
            change = std::max(change, std::abs(sound.getSample(0, i) - sound.getSample(0, i - periods)));
            effect = std::max(effect, std::abs(sound.getSample(0, i) - tone.getSample(0, i)));
        }
        EXPECT_LT(change, 0.02f * effect) << "blocks of " << blockSize;
    }
}

// Host, editor and keyboard wait neither for each other nor for the sound: all of them do their worst at the same time.
TEST_F(State, ChangesHandsWhileItPlays) {
    auto owned = std::make_unique<KELOAudioProcessor>();
    KELOAudioProcessor& plugin = *owned;
    ASSERT_TRUE(
        presetFolder().getChildFile("Bass Engine.txt").copyFileTo(presetFolder().getChildFile("=C3 Engine.txt")));
    plugin.set_ZARN_Preference(Preference::midiPresets, true, nullptr);
    plugin.editor_alive = true;
    const auto state = stateOf(plugin);
    const auto preset = presetFolder().getChildFile("Keys Rain.txt").getFullPathName(),
               copy = presetFolder().getChildFile("Copy.txt").getFullPathName();

    std::atomic<bool> isPlaying{ true };
    std::thread saver([&] {
        while (isPlaying) EXPECT_GT(stateOf(plugin).getSize(), 1000u);
    });
    std::thread restorer([&] {
        while (isPlaying) {
            restore(plugin, state);
            plugin.prepareToPlay(48000.0, 256);
        }
    });
    std::thread editor([&] {
        const auto sendNamed = [&](const juce::String& text, const auto&... messages) {
            ((void)send(plugin, { messages, CommandText(text.toRawUTF8()) }), ...);
        };
        for (int round = 0; isPlaying; ++round) {
            const int number = round % 3 - 1;
            const bool flag = number == 1;
            if (round % 20 == 0) sendNamed(preset, command::LoadPreset{});
            if (round % 20 == 10) sendNamed(copy, command::SavePreset{});
            sendNamed("Name", command::SetPreference{ number, flag }, command::UpdateHostParameters{},
                      command::SetLearnMode{ flag }, command::LearnControl{ .hostParam = number, .learns = flag },
                      command::ForgetMidiMap{}, command::StoreDefaultMidiMap{}, command::SetPresetFile{ round },
                      command::SetAutoSave{ !flag }, command::SetPresetEdited{ flag }, command::RefreshVisibility{},
                      command::SetPresetLock{ number }, command::SetManualId{ number, number });
            for (CommandRecord report; plugin.ring_engine_to_gui.pop(report);) {
            }
            juce::Thread::sleep(5);
        }
    });
    RenderSettings settings;
    settings.blockSizes = { 64, 256, 17 };
    settings.inRealTime = true;
    settings.isOffline = false;
    for (int i = 0; i < 14; ++i) settings.midi.push_back({ 0.1 * i, juce::MidiMessage::noteOn(2, 60, 0.5f) });
    const auto sound = render(plugin, steadyTone(1.5), settings).sound;
    isPlaying = false;
    for (auto* const thread : { &saver, &restorer, &editor }) thread->join();
    EXPECT_TRUE(isFinite(sound));
    // No step is larger than those of the tone itself with its gate: 220 Hz at a quarter moves 0.0072 a sample, an
    // opening gate and a vowel filter at most ten times as much. A cut would move up to 0.5.
    EXPECT_LT(largestStep(sound, 1), 0.08f);
    owned.reset();  // finishes the save first
    EXPECT_TRUE(juce::File(copy).existsAsFile());
}

TEST_F(State, PreferencesAreOnOrOffAndNothingElse) {
    KELOAudioProcessor plugin;
    const auto file = home.getChildFile("ZARN Audio/ZARN Tovex/Preferences/use_PRESETCH2.txt");
    EXPECT_FALSE(plugin.get_ZARN_Preference(Preference::midiPresets));
    plugin.set_ZARN_Preference(Preference::midiPresets, true, nullptr);
    EXPECT_EQ(file.loadFileAsString(), "ON");
    EXPECT_TRUE(plugin.get_ZARN_Preference(Preference::midiPresets));
    file.replaceWithText("ON \r\n");  // by hand
    EXPECT_TRUE(plugin.get_ZARN_Preference(Preference::midiPresets));
    file.replaceWithText("on");
    EXPECT_FALSE(plugin.get_ZARN_Preference(Preference::midiPresets));
    EXPECT_TRUE(plugin.get_ZARN_Preference(0));
    for (const int unknown : { -1, static_cast<int>(Preference::count) }) {
        plugin.set_ZARN_Preference(unknown, true, nullptr);
        EXPECT_FALSE(plugin.get_ZARN_Preference(unknown));
    }
}

}  // namespace
}  // namespace tovex

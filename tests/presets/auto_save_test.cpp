// An auto-save session, whatever happens between an edit and the next preset.

#include "engine/chain/preferences.h"
#include "engine/chain/preset_folder_lock.h"
#include "engine/dsp/toolbox/found_files.h"
#include "tests/presets/preset_strip_rig.h"
#include "tests/support/environment.h"
#include "tests/support/full_disk.h"
#include "tests/support/random_hand.h"

#include <random>

namespace tovex {
namespace {

// Leaves edited presets in many ways during an auto-save session and then looks on the disk for
// the edit. One processor writes the files at the start, a window edits and leaves them, and a
// third processor reads back what was stored. A preset's sound is recognised by Sway and its edit
// by Talk, so a value saved into the wrong file is noticed too. Obstacles such as a held folder
// lock or a full disk are set up before the preset is left, and removed before the last check.
class AutoSave : public PresetStrip {
protected:
    /// "Sway" tells whose sound a file holds, "Talk" tells which edit.
    static constexpr std::array names = { "Haze", "Rain", "=C3 Lead", "Mist" };
    // Gives each name its own value: Haze 0.2, Rain 0.4, =C3 Lead 0.6, Mist 0.8. The folder is cut
    // off and only the beginning is compared, so "Live/Rain 2" still gives 0.4. A name like "Keys
    // Rain" gives -1.
    static float swayOf(const juce::String& name) {
        for (std::size_t i = 0; i < names.size(); ++i)
            if (name.fromLastOccurrenceOf("/", false, false).startsWith(names[i]))
                return 0.2f * static_cast<float>(i + 1);
        return -1.0f;
    }
    void write(const juce::String& name, float talk) {
        control(author, "Sway").setValue(swayOf(name));
        control(author, "Talk").setValue(talk);
        // A short render lets the engine take over the two values before they are saved.
        render(author, steadyTone(0.01), {});
        ASSERT_TRUE(author.presets.save(presetFile(name)));
    }
    /// All files of a preset: its own, and those that were written beside it or moved to a pack.
    std::vector<float> editsOf(const juce::String& wanted) {
        std::vector<float> edits;
        for (const auto& file : listFiles(presetFolder(), ".txt")) {
            const auto name = file.getFileNameWithoutExtension();
            // Comparing the beginning also catches copies such as "Haze 2".
            if (!name.startsWith(wanted)) continue;
            reader.presets.read(file)->applyTo(reader.fx_chain);
            edits.push_back(control(reader, "Talk").getValue());
            EXPECT_NEAR(control(reader, "Sway").getValue(), swayOf(name), 1e-4f) << "another sound in " << name;
        }
        return edits;
    }

    KELOAudioProcessor author, reader;
};

TEST_F(AutoSave, LosesNoEditHoweverItsPresetIsLeft) {
    constexpr int rounds = 40;
    // On Linux the trash lies in this folder, so replaced files stay within the test's home.
    setenv("XDG_DATA_HOME", home.getChildFile("data").getFullPathName().toRawUTF8(), 1);
    for (const char* const name : names) write(name, 0.0f);
    test::WindowRig rig;
    rig.prompts.menuId = 2;  // the first pack
    rig.prompts.text = "Live";
    ASSERT_TRUE(presetFile("Stage/x").getParentDirectory().createDirectory().wasOk());
    Instance window(rig.context);
    window.plugin.set_ZARN_Preference(Preference::midiPresets, true, nullptr);
    window.settle();
    window.command(EditorCommand::autoSaveSession);
    // Clicks at 0.186 of a width of 1056, about 196 pixels from the left.
    const auto star = [&] { window.panel.mouseDown(test::mouseAt(window.panel, { 0.186f * 1056, 21 })); };
    const auto click = [&](const juce::String& name) {
        auto& selector = window.selector();
        // The selector is put into the state a menu choice leaves behind, and then the panel is
        // told of it.
        selector.selected = selector.menuCode = itemOf(selector.items, name);
        window.panel.handleCommandMessage(EditorCommand::presetSelector);
    };
    // Taken before any round, so restoring it later replaces the edited preset by an older state.
    const auto project = stateOf(window.plugin);
    KELO_HOST_PARAM& talk = **std::ranges::find_if(window.plugin.fx_chain.host.HOST_PARAMS, [](const auto& knob) {
        return juce::String(knob->HP_NAME) == "Talk";
    });

    struct Step {
        const char* what;
        std::function<void()> act;
        // False where a project is restored. The edit may then be missing from the files, but
        // every other check still applies.
        bool isPromised = true;
    };
    const Step filings[] = {
        { "as it was loaded", [] {} },
        { "starred", star },
        { "moved", [&] { window.panel.handleCommandMessage(EditorCommand::plusRight); } },
        { "packed", [&] { star(), window.settle(), window.command(EditorCommand::exportFavourites); } },
        { "from a project", [&] { restore(window.plugin, stateOf(window.plugin)); } },
    };
    const Step departures[] = {
        { "arrow", [&] { window.selector().handleCommandMessage(EditorCommand::next); } },
        { "die", [&] { window.selector().handleCommandMessage(EditorCommand::random); } },
        { "list", [&] { click("INIT"); } },
        { "two choices", [&] { click("INIT"), window.tick(), click("Keys Rain"); } },
        { "the same again", [&] { window.panel.handleCommandMessage(EditorCommand::presetSelector); } },
        { "drop", [&] { window.panel.importPreset(presetFile("Keys Rain")); } },
        { "key", [&] { window.midi.addEvent(juce::MidiMessage::noteOn(2, 60, 0.5f), 0); } },
        { "list, then key",
          [&] { click("INIT"), window.tick(), window.midi.addEvent(juce::MidiMessage::noteOn(2, 60, 0.5f), 0); } },
        { "project", [&] { restore(window.plugin, project); }, false },
        { "list, then project", [&] { click("INIT"), window.tick(), restore(window.plugin, project); }, false },
    };
    // The last enumerator is the number of moments and serves as the limit for the random draw.
    enum Moment { quiet, slowWindow, slowEngine, fullDisk, otherWindow, moments };
    constexpr const char* momentNames[] = { "quiet", "slow window", "slow engine", "full disk", "another window" };

    const auto seeds = test::seedsFor(rounds, 1);
    std::minstd_rand random(seeds.first);
    const auto pick = [&](const auto& list) -> const auto& {
        return list[random() % std::size(list)];
    };
    // 40 rounds for each seed. The trace below names the drawn combination, so a failure can be
    // told apart.
    for (int round = 0; round < rounds * static_cast<int>(seeds.end - seeds.first); ++round) {
        const juce::String name = pick(names);
        const Step &filing = pick(filings), &departure = pick(departures);
        const auto moment = static_cast<Moment>(random() % moments);
        SCOPED_TRACE(juce::String(round) + ": " + name + " " + filing.what + ", " + momentNames[moment] + ", " +
                     departure.what);
        for (const auto& file : listFiles(presetFolder(), ".txt"))
            if (swayOf(file.getFileNameWithoutExtension()) > 0.0f) file.deleteFile();
        write(name, 0.0f);
        // This preset must exist in each round, whatever was drawn, because key 60 calls it.
        write("=C3 Lead", 0.0f);
        window.panel.presetDesk().refreshList();
        window.settle();
        window.choose(name);
        filing.act();
        window.settle();
        // Moving or packing puts a folder in front of the name, so only its end is compared.
        ASSERT_TRUE(window.panel.presetDesk().currentPreset().name.endsWith(name));

        // Round 250 gives 0.35, and the highest value is 0.899, well below the 0.95 of the other
        // window. Neighbouring rounds differ by ten times the tolerance used in the search.
        float edit = 0.1f + 0.001f * static_cast<float>(round % 800);
        const bool isHeld = random() % 2 == 0;  // the window tells of the edit when the hand lets go of the knob
        if (isHeld) {
            talk.beginEdit();
            window.talkControl().setValue(edit);
            window.tick();
        } else {
            window.turn(edit);
        }
        {
            juce::WaitableEvent diskAnswers;
            std::unique_ptr<PresetFolderLock> busy;
#ifndef _WIN32
            std::optional<test::FullDisk> full;
            if (moment == fullDisk) full.emplace(rlim_t{ 1000 });
#endif
            // Occupies the file worker until the signal comes, or for ten seconds at most.
            if (moment == slowWindow) rig.context.files.run([&] { diskAnswers.wait(10000); });
            if (moment == slowEngine) busy = std::make_unique<PresetFolderLock>();
            // Another window stores its own edit in the same file, so two different edits now need
            // a place.
            if (moment == otherWindow) write(window.panel.presetDesk().currentPreset().name, 0.95f);
            departure.act();
            for (int i = 0; i < 20; ++i) window.tick();
            // The old preset still sounds while the next one loads, and can be turned once more.
            // The wanted value moves along, because the later edit is the one that must be found.
            if (busy != nullptr && window.panel.presetDesk().isLoading()) window.turn(edit += 0.0005f);
            if (isHeld) {
                // The hand lets go only after the preset was left, so the edit is reported late
                // and must still go to the preset it was made on.
                talk.endEdit();
                window.panel.presetDesk().markEdited();
            }
            // The worker and the folder are free again, but a full disk lasts until the end of
            // this block.
            diskAnswers.signal();
            busy.reset();
            window.settle();
        }
        window.choose("INIT");  // what found no room has some now
        window.choose("INIT");
        const auto edits = editsOf(name);
        const auto has = [&](float wanted) {
            return std::ranges::any_of(edits, [&](float found) { return std::abs(found - wanted) < 1e-4f; });
        };
        EXPECT_TRUE(has(edit) || !departure.isPromised) << edit << " of " << testing::PrintToString(edits);
        EXPECT_TRUE(has(0.95f) || moment != otherWindow);
        // A second file is justified only when two windows have edited the same preset.
        EXPECT_TRUE(edits.size() == 1 || moment == otherWindow) << "nothing else needs a second file";
        // Called for the check inside it: no edit may have put a foreign sound into the preset
        // that the key calls.
        editsOf("=C3 Lead");
    }
    unsetenv("XDG_DATA_HOME");
}

TEST_F(AutoSave, ChangesInitOnlyOnceItHasBeenChosen) {
    addPreset("Haze", 0.2f);
    test::WindowRig rig;
    Instance window(rig.context);
    window.settle();
    window.command(EditorCommand::autoSaveSession);
    const auto init = [] { return presetFile("INIT").loadFileAsString(); };
    const auto before = init();
    // INIT is what sounds, but nobody has chosen it in this window. The same edit after choosing
    // it, further down, does reach the file.
    window.turn(0.7f);
    window.choose("Haze");
    EXPECT_EQ(init(), before) << "every new instance would start with it";
    window.choose("INIT");
    window.turn(0.7f);
    window.choose("Haze");
    EXPECT_NE(init(), before);
}

TEST_F(AutoSave, LeavesThePresetInPlaceUntilTheEditIsSafe) {
    setenv("XDG_DATA_HOME", home.getChildFile("data").getFullPathName().toRawUTF8(), 1);
    addPreset("Haze", 0.2f);
    test::WindowRig rig;
    Instance window(rig.context);
    window.settle();
    window.command(EditorCommand::autoSaveSession);
    window.choose("Haze");
    restore(window.plugin, stateOf(window.plugin));  // so the old file goes to the trash
    window.settle();
    window.turn(0.7f);
    auto busy = std::make_unique<PresetFolderLock>();  // another window is filing presets
    window.selector().selected = window.selector().menuCode = itemOf(window.selector().items, "INIT");
    window.panel.handleCommandMessage(EditorCommand::presetSelector);
    const auto end = juce::Time::getMillisecondCounter() + 300;
    while (juce::Time::getMillisecondCounter() < end) window.tick();
    EXPECT_TRUE(presetFile("Haze").existsAsFile()) << "or it would seem deleted, and get no other edit";
    busy.reset();
    window.settle();
    EXPECT_NEAR(storedTalk("Haze"), 0.7f, 1e-4f);
    unsetenv("XDG_DATA_HOME");
}

TEST_F(AutoSave, AKeyThatCallsTheEditedPresetAgainPlaysTheEdit) {
    addPreset("=C3 Lead", 0.2f);
    addPreset("=D3 Haze", 0.1f);
    test::WindowRig rig;
    Instance window(rig.context);
    window.plugin.set_ZARN_Preference(Preference::midiPresets, true, nullptr);
    window.settle();
    window.command(EditorCommand::autoSaveSession);
    window.choose("=D3 Haze");
    window.turn(0.5f);
    // Plays the key once, then ticks until Talk has the expected value. Key 60 calls "=C3 Lead"
    // and key 62 "=D3 Haze".
    const auto hears = [&](int key, float talk) {
        window.midi.addEvent(juce::MidiMessage::noteOn(2, key, 0.5f), 0);
        return test::pumpUntil([&] {
            window.tick();
            return std::abs(window.talk() - talk) < 1e-4f;
        });
    };
    auto busy = std::make_unique<PresetFolderLock>();  // another window is filing presets
    // The next preset plays at once, although the edit of the last one can't be written yet.
    EXPECT_TRUE(hears(60, 0.2f));
    // The lock goes while the next line is already waiting. Its pumping is what lets this timer
    // fire.
    juce::Timer::callAfterDelay(200, [&] { busy.reset(); });
    // The file began with 0.1, so 0.5 shows that the edit was heard and not the old file.
    EXPECT_TRUE(hears(62, 0.5f));

#ifndef _WIN32
    window.turn(0.6f);
    {
        const test::FullDisk fullDisk(1000);
        EXPECT_TRUE(hears(60, 0.2f));
        // The player has to be told, while the edit of 0.6 is kept for the key that follows.
        EXPECT_TRUE(test::pumpUntil([&] {
            window.tick();
            return rig.prompts.asked.joinIntoString(" ").contains("Couldn't Save Preset");
        }));
    }
    EXPECT_TRUE(hears(62, 0.6f)) << "there is room again";
#endif
}

}  // namespace
}  // namespace tovex

// The strip and the engine together: what it names is what sounds, and no preset is lost on the way.

#include "gui/presets/preset_panel.h"
#include "engine/chain/preferences.h"
#include "engine/chain/preset_file.h"
#include "engine/chain/preset_folder_lock.h"
#include "engine/dsp/toolbox/file_names.h"
#include "engine/dsp/toolbox/files.h"
#include "engine/dsp/toolbox/foreign_text.h"
#include "engine/dsp/toolbox/found_files.h"
#include "gui/window/editor_command.h"
#include "tests/presets/preset_strip_rig.h"
#include "tests/support/environment.h"
#include "tests/support/full_disk.h"
#include "tests/support/random_hand.h"

#include <future>
#include <random>

namespace tovex {
namespace {

/// Agrees to everything except the loss of a sound.
struct CarefulHand : test::PreparedPrompts {
    // Decides by the title alone: "Replace Preset ?" is refused, and a title with another
    // beginning than "Replace" or "Save" is agreed to. isOk is false only while the base class
    // handles such a question, so one refusal doesn't carry over to the next question.
    void confirm(juce::Component& asker, juce::String title, juce::String message,
                 std::function<void(bool)> answer) override {
        isOk = !title.startsWith("Replace") && !title.startsWith("Save");
        PreparedPrompts::confirm(asker, title, message, std::move(answer));
        isOk = true;
    }
};

// Two presets share the last part of their name and differ in the value of Talk, which tells by
// ear, so to speak, which of them was loaded. The list, the desk and the engine must agree on it.
TEST_F(PresetStrip, NamesWhatSounds) {
    addPreset("Haze", 0.1f);
    addPreset("Stage/Haze", 0.2f, true);
    test::WindowRig rig;
    Instance window(rig.context);
    window.settle();

    window.choose("Stage/Haze");
    EXPECT_EQ(window.panel.presetDesk().currentPreset().name, "Stage/Haze");
    EXPECT_TRUE(window.panel.presetDesk().currentPreset().isFavourite);
    EXPECT_NEAR(window.talk(), 0.2f, 1e-4f);
    window.choose("Haze");
    EXPECT_NEAR(window.talk(), 0.1f, 1e-4f) << "not its namesake in the pack";

    // The file goes without the window's knowledge, so its list still offers the name. The choice
    // must then fail as a whole: the old name and the old sound both stay, and the player is told.
    presetFile("Stage/Haze").deleteFile();
    window.choose("Stage/Haze");
    EXPECT_EQ(window.panel.presetDesk().currentPreset().name, "Haze");
    EXPECT_EQ(window.shown(), "Haze");
    EXPECT_NEAR(window.talk(), 0.1f, 1e-4f);
    EXPECT_TRUE(rig.prompts.asked.joinIntoString(" ").contains("error 10")) << rig.prompts.asked.joinIntoString(" ");
    EXPECT_LT(itemOf(window.selector().items, "Stage/Haze"), 0) << "and the list no longer has it";
}

/// Projects store the name, and an auto-save looks for its file.
TEST_F(PresetStrip, LeavesLongNamesWhole) {
    const auto song = juce::String::repeatedString(juce::String::fromUTF8("\xe9\x9f\xb3"), 50);  // 150 bytes
    // Two parts of 150 bytes and the slash make 301 bytes. A copy that is cut would name another
    // file, and could even end in the middle of a three-byte character.
    const auto name = song + "/" + song;
    addPreset(name, 0.1f);
    test::WindowRig rig;
    Instance window(rig.context);
    window.settle();
    window.choose(name);
    // Sends the name through the project and back, so both the stored state and the strip that
    // reads it afterwards are covered.
    restore(window.plugin, stateOf(window.plugin));
    window.settle();
    EXPECT_EQ(juce::String::fromUTF8(window.plugin.fx_chain.preset.PRESET_NAME), name);
    EXPECT_EQ(window.panel.presetDesk().currentPreset().name, name);
}

// Follows one edited sound through a save that is agreed to, one that is refused, one under a new
// name and one under a name that is taken. After each, the files show which preset was written.
TEST_F(PresetStrip, ASaveBelongsToThePresetThatSounds) {
    addPreset("Haze", 0.1f);
    addPreset("Stage/Haze", 0.2f, true);
    test::WindowRig rig;
    Instance window(rig.context);
    window.settle();
    window.choose("Stage/Haze");
    window.turn(0.7f);
    // The name is entered without its pack. It must still mean the preset in Stage that is
    // playing, and not the other Haze: 0.7 goes to Stage/Haze, and Haze keeps 0.1.
    window.saveAs("Haze");
    EXPECT_NEAR(storedTalk("Stage/Haze"), 0.7f, 1e-4f);
    EXPECT_NEAR(storedTalk("Haze"), 0.1f, 1e-4f);
    EXPECT_TRUE(rig.prompts.asked[0].startsWith("Replace Preset ?"));
    EXPECT_FALSE(window.panel.presetDesk().currentPreset().isEdited);

    window.turn(0.8f);
    // A refusal must change neither the file, which keeps 0.7, nor the mark of the edit, or the
    // player would take 0.8 for saved.
    rig.prompts.isOk = false;
    window.saveAs("Haze");
    EXPECT_NEAR(storedTalk("Stage/Haze"), 0.7f, 1e-4f);
    EXPECT_TRUE(window.panel.presetDesk().currentPreset().isEdited);
    // A tilde, a character beyond ASCII and brackets all have to survive the way into a file name
    // and back into the list.
    window.saveAs(juce::String::fromUTF8("~夜 (live)"));
    EXPECT_NEAR(storedTalk(juce::String::fromUTF8("~夜 (live)")), 0.8f, 1e-4f);
    EXPECT_EQ(window.panel.presetDesk().currentPreset().name, juce::String::fromUTF8("~夜 (live)"));

    rig.prompts.asked.clear();
    // Differs from the built-in INIT only in case, and that is enough for a question. The earlier
    // questions were cleared, so the count belongs to this save alone.
    window.saveAs("init");
    EXPECT_EQ(rig.prompts.asked.size(), 1) << "the list would show only one of the two";
}

// An export writes a copy under the last part of the name, without the pack. The edit must remain
// marked, because the preset's own file still has the old sound.
TEST_F(PresetStrip, ACopyOnTheDesktopLeavesThePresetAsItIs) {
    addPreset("Stage/Haze", 0.2f);
    test::WindowRig rig;
    Instance window(rig.context);
    window.settle();
    window.choose("Stage/Haze");
    window.turn(0.7f);
    window.command(EditorCommand::exportPreset);
    EXPECT_TRUE(home.getChildFile("Desktop/Haze.txt").existsAsFile());
    EXPECT_EQ(window.panel.presetDesk().currentPreset().name, "Stage/Haze");
    EXPECT_TRUE(window.panel.presetDesk().currentPreset().isEdited);
}

// With a session running, the choice of another preset is what writes the edited one. Three cases
// follow: an untouched file is overwritten, a file that has changed since it was loaded is left
// alone, and an older sound from a project replaces a newer file, which goes to the trash.
TEST_F(PresetStrip, AnAutoSaveNeverLosesAnEdit) {
    addPreset("Haze", 0.1f);
    addPreset("Rain", 0.2f);
    test::WindowRig rig;
    Instance window(rig.context);
    window.settle();
    window.command(EditorCommand::autoSaveSession);
    window.choose("Haze");
    window.turn(0.5f);
    window.choose("Rain");
    EXPECT_NEAR(storedTalk("Haze"), 0.5f, 1e-4f);
    EXPECT_NEAR(window.talk(), 0.2f, 1e-4f);

    // The window has loaded 0.2 and the file now holds 0.9. Writing 0.6 over it would lose the
    // other window's work, so the edit goes to "Rain 2" instead.
    window.turn(0.6f);
    addPreset("Rain", 0.9f);  // another window has saved it meanwhile
    window.choose("Haze");
    EXPECT_NEAR(storedTalk("Rain"), 0.9f, 1e-4f);
    EXPECT_NEAR(storedTalk("Rain 2"), 0.6f, 1e-4f);

    // A project holds an older Haze than the one that was saved in another song.
    const auto project = stateOf(window.plugin);
    // The project was taken while Haze stood at 0.5. After it is restored, the file with 0.8 is
    // one that this sound didn't come from.
    addPreset("Haze", 0.8f);
    restore(window.plugin, project);
    window.settle();
    window.turn(0.3f);
    // On Linux the trash lies below this directory. Pointing it into the temporary home keeps the
    // test out of the real trash and lets it look at what was thrown away.
    setenv("XDG_DATA_HOME", home.getChildFile("data").getFullPathName().toRawUTF8(), 1);
    window.choose("Rain");
    unsetenv("XDG_DATA_HOME");
    EXPECT_NEAR(storedTalk("Haze"), 0.3f, 1e-4f);
#if JUCE_LINUX  // other systems keep their trash out of sight
    // Brought back into the preset folder under a free name, because storedTalk() reads presets by
    // name.
    ASSERT_TRUE(home.getChildFile("data/Trash/files/Haze 2.txt").moveFileTo(presetFile("Old")));
    EXPECT_NEAR(storedTalk("Old"), 0.8f, 1e-4f);
#endif
}

// Moves presets by hand and by export while a session runs. The session has to learn the new place
// each time, or it would write to a path that the preset has left.
TEST_F(PresetStrip, AnAutoSaveFollowsAPresetIntoItsPack) {
    addPreset("Haze", 0.1f);
    addPreset("Rain", 0.2f);
    ASSERT_TRUE(fileIn(presetFolder(), "Stage").createDirectory().wasOk());
    test::WindowRig rig;
    Instance window(rig.context);
    window.settle();
    window.command(EditorCommand::autoSaveSession);
    // Leaving for INIT is what makes the session write the edit.
    const auto turnAndLeave = [&] {
        window.turn(0.5f);
        window.choose("INIT");
    };
    window.choose("Haze");
    // The second entry of the menu that this command opens moves the preset to Stage; the first is
    // for All Presets.
    rig.prompts.menuId = 2;
    window.command(EditorCommand::plusRight);
    turnAndLeave();
    rig.prompts.text = "Live";
    for (const char* const name : { "Rain", "Live/Rain" }) {  // the second time it is already there
        window.choose(name);
        // The export takes the presets with a star, so the current one gets a star first. The
        // export removes it again, which is why the second round has to set it anew.
        window.panel.presetDesk().toggleFavourite();
        window.settle();
        window.command(EditorCommand::exportFavourites);
        EXPECT_FALSE(window.panel.presetDesk().currentPreset().isFavourite) << name;
        turnAndLeave();
    }
    for (const char* const name : { "Stage/Haze", "Live/Rain" }) {
        EXPECT_NEAR(storedTalk(name), 0.5f, 1e-4f) << name;
        // A second file would mean that the session took the moved preset for somebody else's and
        // saved beside it.
        EXPECT_FALSE(presetFile(juce::String(name) + " 2").exists()) << name;
    }
}

#ifndef _WIN32
// If the edit can't be written, the next preset must not be loaded, since the edit exists only in
// the engine. The same choice is made again once there is room, and then both the save and the
// change must happen.
TEST_F(PresetStrip, AnAutoSaveWaitsForRoomOnTheDisk) {
    addPreset("Haze", 0.1f);
    addPreset("Rain", 0.2f);
    test::WindowRig rig;
    Instance window(rig.context);
    window.settle();
    window.command(EditorCommand::autoSaveSession);
    setenv("XDG_DATA_HOME", home.getChildFile("data").getFullPathName().toRawUTF8(), 1);
    window.choose("Haze");
    // The second round takes the preset out of a project first, where the engine knows its file
    // only from the stored state.
    for (const bool isRestored : { false, true }) {
        if (isRestored) {
            window.choose("Haze");
            restore(window.plugin, stateOf(window.plugin));
            window.settle();
        }
        // The first round goes from 0.1 to 0.5 and the second from 0.5 to 0.6, so the old and the
        // new sound can be told apart in both.
        const float before = storedTalk("Haze"), edited = isRestored ? 0.6f : 0.5f;
        window.turn(edited);
        {
            // The disk is full only within this block; the destructor ends it before the choice is
            // repeated.
            const test::FullDisk fullDisk(1000);
            window.choose("Rain");
        }
        EXPECT_NEAR(window.talk(), edited, 1e-4f) << "it sounds on";
        ASSERT_TRUE(presetFile("Haze").existsAsFile());
        // An exact comparison, as the same untouched text is read twice.
        EXPECT_EQ(storedTalk("Haze"), before);
        window.choose("Rain");
        EXPECT_NEAR(window.talk(), 0.2f, 1e-4f);
        EXPECT_NEAR(storedTalk("Haze"), edited, 1e-4f);
    }
    unsetenv("XDG_DATA_HOME");
}
#endif

// How many questions a star asks depends on what the window knows of the file. A preset that it
// loaded itself needs one question. After a project is restored, or when the file has changed
// meanwhile, a second one is needed before the file is replaced.
TEST_F(PresetStrip, AStarAsksBeforeItReplacesAnotherSound) {
    addPreset("Haze", 0.1f);
    test::WindowRig rig;
    Instance window(rig.context);
    window.settle();
    // Edits the sound, clicks the star twice and returns the number of questions. The edit comes
    // first because a star on an edited preset has to save it. Each click is settled before the
    // next, so the second meets the result of the first.
    const auto questions = [&] {
        rig.prompts.asked.clear();
        window.turn(window.talk() + 0.1f);
        // The star's place in the strip: 0.186 of a width of 1056 is about 196, and 21 is half the
        // height of 42.
        window.panel.mouseDown(test::mouseAt(window.panel, { 0.186f * 1056, 21 }));
        window.settle();
        window.panel.mouseDown(test::mouseAt(window.panel, { 0.186f * 1056, 21 }));
        window.settle();
        return rig.prompts.asked.size();
    };
    EXPECT_EQ(questions(), 1) << "INIT, with which the instance has begun";
    window.choose("Haze");
    EXPECT_EQ(questions(), 1) << "whether to save";
    restore(window.plugin, stateOf(window.plugin));  // it could be a stranger's project
    window.settle();
    EXPECT_EQ(questions(), 2) << "and whether to replace";
    addPreset("Haze", 0.9f);  // another window
    EXPECT_EQ(questions(), 2);
}

// The save and both choices wait behind a disk that doesn't answer. The last choice must win, and
// the edit must be in its file although the window ran on for a while in between.
TEST_F(PresetStrip, AnAutoSaveOnASlowDiskKeepsTheEditedSound) {
    addPreset("Haze", 0.1f);
    addPreset("Rain", 0.2f);
    test::WindowRig rig;
    Instance window(rig.context);
    window.settle();
    window.command(EditorCommand::autoSaveSession);
    window.choose("Haze");
    window.turn(0.5f);
    juce::WaitableEvent diskAnswers;
    // Keeps the worker busy until the event is signalled. The limit of ten seconds lets the worker
    // go on even if the test never gets that far.
    rig.context.files.run(
        window.parent, [&] { diskAnswers.wait(10000); }, [] {});
    // Does what a click in the list does, without waiting for the result, so that two clicks can
    // be pending at once.
    const auto click = [&](const juce::String& name) {
        auto& selector = window.selector();
        selector.selected = selector.menuCode = itemOf(selector.items, name);
        window.panel.handleCommandMessage(EditorCommand::presetSelector);
    };
    click("INIT");
    click("Rain");
    // Lets the window and the engine run while the disk is still silent. A preset that was loaded
    // too early would replace the edited sound here, before it is saved.
    for (int i = 0; i < 200; ++i) {
        window.tick();
        juce::Thread::sleep(1);
    }
    diskAnswers.signal();
    window.settle();
    EXPECT_NEAR(window.talk(), 0.2f, 1e-4f);
    EXPECT_NEAR(storedTalk("Haze"), 0.5f, 1e-4f);
}

// Puts a save and a second action right behind each other while the disk is blocked. The save must
// keep the sound and the name it was asked for, whether a choice, a move or the end of the window
// follows.
TEST_F(PresetStrip, ASaveOnASlowDiskComesBeforeTheNextPresetAndTheWindowsEnd) {
    addPreset("Haze", 0.1f);
    ASSERT_TRUE(fileIn(presetFolder(), "Stage").createDirectory().wasOk());
    test::WindowRig rig;
    Instance window(rig.context);
    window.settle();
    // Blocks the worker first, so whatever act() asks of the disk has to queue up. The signal
    // comes before settle(), which would otherwise wait for a disk that can't answer.
    const auto whileTheDiskIsBusy = [&](const auto& act) {
        juce::WaitableEvent diskAnswers;
        rig.context.files.run([&] { diskAnswers.wait(10000); });
        act();
        diskAnswers.signal();
        window.settle();
    };
    // The selector is the panel's first child. The cast to a reference throws if that ever
    // changes, so the test can't go on with the wrong component.
    const auto save = [](KELO_GUI_PRESET& panel, const juce::String& name) {
        dynamic_cast<PresetSelector&>(*panel.getChildComponent(0)).enteredName = name;
        panel.handleCommandMessage(EditorCommand::savePreset);
    };
    const auto star = [&] {
        window.panel.mouseDown(test::mouseAt(window.panel, { 0.186f * 1056, 21 }));
        test::pumpMessages();  // the player has agreed
    };
    for (const float talk : { 0.7f, 0.5f, 0.3f }) {  // under a new name, over that preset, and with a star
        window.turn(talk);
        whileTheDiskIsBusy([&] {
            talk == 0.3f ? star() : save(window.panel, "Mine");
            // Haze is chosen while the save is still waiting. If the sound were read only when the
            // disk answers, Mine would receive Haze's 0.1 instead of 0.7, 0.5 or 0.3.
            window.selector().selected = window.selector().menuCode = itemOf(window.selector().items, "Haze");
            window.panel.handleCommandMessage(EditorCommand::presetSelector);
            for (int i = 0; i < 100; ++i) window.tick();
        });
        EXPECT_NEAR(storedTalk("Mine"), talk, 1e-4f) << rig.prompts.asked.joinIntoString(" ");
        EXPECT_NEAR(window.talk(), 0.1f, 1e-4f);
        // The next round has to begin with Mine, as it saves over that preset.
        window.choose("Mine");
    }
    // The move is asked for before Other exists as a file. It must wait for the save, and must not
    // take Mine, which was current before.
    whileTheDiskIsBusy([&] {
        save(window.panel, "Other");
        window.panel.presetDesk().moveCurrentTo("Stage");
    });
    EXPECT_TRUE(presetFile("Stage/Other").existsAsFile()) << "and not the one that was left";

    // Outlives the panel, whose destructor runs while its save is still waiting. The command must
    // arrive here all the same, since no window is left to send it later.
    POST_COMMAND sent;
    whileTheDiskIsBusy([&] {
        KELO_GUI_PRESET closing(rig.context);
        closing.forwardTo(sent);
        save(closing, "Yours");
    });
    std::vector<CommandRecord> commands;
    sent.fill_all_posts(commands);
    EXPECT_TRUE(std::ranges::any_of(
        commands, [](const auto& sentCommand) { return sentCommand->template as<command::SavePreset>() != nullptr; }));
}

// Whatever is answered first, and whatever plays by then.
TEST_F(PresetStrip, WhatIsClickedBelongsToThePresetThatIsShown) {
    addPreset("Haze", 0.1f);
    addPreset("Rain", 0.2f);
    ASSERT_TRUE(fileIn(presetFolder(), "Stage").createDirectory().wasOk());
    test::WindowRig rig;
    rig.prompts.menuId = 2;
    Instance window(rig.context);
    window.settle();
    PresetDesk& desk = window.panel.presetDesk();
    const auto click = [&](const juce::String& name) {
        window.selector().selected = window.selector().menuCode = itemOf(window.selector().items, name);
        window.panel.handleCommandMessage(EditorCommand::presetSelector);
    };
    // Holds the lock of the preset folder, so that the engine can't finish a write during act()
    // and the blocks after it. The pointer lets go of the lock before settle(), which needs the
    // writes to finish.
    const auto whileTheEngineWrites = [&](const auto& act) {
        auto busy = std::make_unique<PresetFolderLock>();  // another window is filing presets
        act();
        for (int i = 0; i < 50; ++i) window.tick();
        busy.reset();
        window.settle();
    };
    // Reads the star from the file itself and not from the list. The file must exist and carry its
    // marks, as neither is checked.
    const auto isStarred = [](const juce::String& name) {
        return PresetTrailer::readFrom(presetFile(name))->marks->isFavourite;
    };
    window.choose("Haze");
    window.turn(0.7f);
    // The star is clicked before Mine is written. The strip already shows Mine, so the star
    // belongs there and Haze stays without one.
    whileTheEngineWrites([&] { desk.saveAs("Mine", {}), desk.toggleFavourite(); });
    EXPECT_TRUE(isStarred("Mine"));
    EXPECT_FALSE(isStarred("Haze"));
    EXPECT_TRUE(desk.currentPreset().isFavourite);

    // Three requests at once: Yours is saved, then moved, and only then is Rain chosen. Taken in
    // another order, the move would carry Rain into Stage.
    whileTheEngineWrites([&] { desk.saveAs("Yours", {}), desk.moveCurrentTo("Stage"), click("Rain"); });
    EXPECT_TRUE(presetFile("Stage/Yours").existsAsFile());
    EXPECT_TRUE(presetFile("Rain").existsAsFile()) << "it was chosen later";
    EXPECT_EQ(desk.currentPreset().name, "Rain");

    window.choose("Stage/Yours");
    // An empty name moves the preset back out of its pack. The star has to be removed at the new
    // path, because the old one no longer exists.
    whileTheEngineWrites([&] { desk.moveCurrentTo({}), desk.toggleFavourite(); });
    EXPECT_FALSE(isStarred("Yours")) << "its file has moved before its star was taken away";
    // The second click loads Rain again while its star is still being written. The strip must not
    // fall back to the state without a star.
    whileTheEngineWrites([&] { click("Rain"), desk.toggleFavourite(), click("Rain"); });
    EXPECT_TRUE(isStarred("Rain"));
    EXPECT_TRUE(desk.currentPreset().isFavourite) << "it was chosen twice";

    // What never came to play can't be saved, and nothing else may be in its place.
    whileTheEngineWrites([&] { click("Haze"), desk.saveAs("Copy", {}), click("Rain"); });
    // Rain was chosen before Haze could play. A copy made now would hold another sound under the
    // name that was asked for, so none is written and the player is told.
    EXPECT_FALSE(presetFile("Copy").existsAsFile());
    EXPECT_TRUE(rig.prompts.asked.joinIntoString(" ").contains("another preset plays by now"));
}

// A lane that plays moves its control in every block.
TEST_F(PresetStrip, AnAutoSaveLeavesAutomationToTheSong) {
    // Automation changes the control but isn't an edit by hand. The strip shows the difference,
    // and yet the session must keep it out of the file. Tried with a window, without one, during a
    // save and together with a real edit.
    addPreset("Haze", 0.1f);
    addPreset("Rain", 0.2f);
    test::WindowRig rig;
    Instance window(rig.context);
    window.settle();
    window.command(EditorCommand::autoSaveSession);
    float automated = 0.5f;
    const auto play = [&] {
        // Sets the control directly, as a host does, and not through window.turn(). The value goes
        // back and forth between 0.5 and 0.52, so each call is a real change.
        window.talkControl().setValue(automated = 1.02f - automated);
        window.tick();
    };
    window.choose("Haze");
    play();
    // The engine goes on without a window for one block, so the window can't have noted this
    // change itself.
    window.plugin.editor_alive = false;
    play();
    window.plugin.editor_alive = true;  // the next window learns what has happened from the engine
    window.settle();
    EXPECT_TRUE(window.selector().edited) << "it isn't what the preset sounds like";
    window.choose("Rain");
    EXPECT_NEAR(storedTalk("Haze"), 0.1f, 1e-4f);

    window.choose("Haze");
    window.selector().enteredName = "Haze";
    window.panel.handleCommandMessage(EditorCommand::savePreset);
    // Keeps the lane moving until the save is through. Either of the two values may end up in the
    // file, so the test reads it back instead of expecting a fixed one.
    do play();
    while (window.panel.presetDesk().isBusy());
    window.settle();
    const float saved = storedTalk("Haze");
    play();
    EXPECT_TRUE(window.selector().edited);
    window.choose("Rain");
    // Compared exactly: the file must not have been written again after the save.
    EXPECT_EQ(storedTalk("Haze"), saved);

    // The player edits something else meanwhile.
    struct Song : juce::AudioPlayHead {
        // Tells the plug-in that the song is running, and gives nothing else about the position.
        juce::Optional<PositionInfo> getPosition() const override {
            PositionInfo position;
            position.setIsPlaying(true);
            return position;
        }
    } song;
    window.plugin.setPlayHead(&song);
    window.choose("Haze");
    play();
    // Taken away before the edit, and long before the local object ends, so the plug-in keeps no
    // pointer to it.
    window.plugin.setPlayHead(nullptr);
    // The edit by hand. From here on the session has a reason to write Haze: it must store Sway at
    // 0.3 and still leave Talk at the saved value, not at the one that the lane has set.
    control(window.plugin, "Sway").setValue(0.3f);
    window.panel.presetDesk().markEdited();
    window.tick();
    window.choose("Rain");
    EXPECT_EQ(storedTalk("Haze"), saved);
    window.choose("Haze");
    EXPECT_NEAR(control(window.plugin, "Sway").getValue(), 0.3f, 1e-4f);
}

// An edit belongs to the sound that is replaced. If it marked the next one, an auto-save would write over a preset that
// the player has never touched.
TEST_F(PresetStrip, WhatAKeyOrAProjectBringsIsntEdited) {
    addPreset("Haze", 0.1f);
    test::WindowRig rig;
    Instance window(rig.context);
    // Without this preference a note would only play and not bring a preset.
    window.plugin.set_ZARN_Preference(Preference::midiPresets, true, nullptr);
    window.settle();
    window.choose("Haze");
    addPreset("=C3 Lead", 0.2f);  // the window hasn't seen it yet
    // Holds Haze without an edit. It is restored later over an edited sound, whose mark must not
    // pass to it.
    const auto project = stateOf(window.plugin);
    // Waits until the new name has arrived, for up to 500 rounds, and then settles once more so
    // that a late mark would still show. The strip and the engine are both checked, as the next
    // window takes its state from the engine.
    const auto expectUntouched = [&](const juce::String& name) {
        const PresetDesk& desk = window.panel.presetDesk();
        for (int i = 0; i < 500 && desk.currentPreset().name != name; ++i) window.settle();
        window.settle();
        EXPECT_EQ(desk.currentPreset().name, name);
        EXPECT_FALSE(window.selector().edited) << name;
        EXPECT_EQ(window.plugin.fx_chain.preset.PRESET_EDITED, Edited::no) << "the next window would show it: " << name;
    };
    window.turn(0.5f);
    // Note 60 is C3 where middle C counts as octave 3, and that is the key named by "=C3 Lead".
    // The edit comes immediately before it, so its mark is still on the way when the preset
    // changes.
    window.midi.addEvent(juce::MidiMessage::noteOn(2, 60, 0.8f), 0);
    expectUntouched("=C3 Lead");
    window.turn(0.5f);
    restore(window.plugin, project);
    expectUntouched("Haze");
}

// One preset goes through a star, a refused move, a move, a deletion and a new save. After each
// step the file, the strip and the engine must tell the same story.
TEST_F(PresetStrip, FilesFollowTheHand) {
    addPreset("Haze", 0.1f);
    // Creates an empty pack. The x stands for any file in it and is never written.
    ASSERT_TRUE(presetFile("Stage/x").getParentDirectory().createDirectory().wasOk());
    test::WindowRig rig;
    Instance window(rig.context);
    window.settle();
    window.choose("Haze");

    window.panel.mouseDown(test::mouseAt(window.panel, { 0.186f * 1056, 21 }));
    window.settle();
    EXPECT_EQ(PresetTrailer::readFrom(presetFile("Haze"))->marks->tag(), "A11");
    // The star must reach the engine as well as the file, since the project is stored from the
    // engine.
    EXPECT_TRUE(window.plugin.fx_chain.preset.PRESET_FAVOURITE) << "the project keeps it";

    rig.prompts.menuId = 2;
    // The field for a name is a label among the selector's children, so a visible one means that
    // the player is being asked to type.
    const auto isAskedForName = [&] {
        return std::ranges::any_of(window.selector().getChildren(), [](juce::Component* child) {
            return child->isVisible() && dynamic_cast<juce::Label*>(child) != nullptr;
        });
    };
    // An unsaved edit stands in the way of a move. With the question refused, neither the field
    // for a name may open nor the file move.
    window.turn(0.3f);
    rig.prompts.isOk = false;
    window.command(EditorCommand::plusRight);
    EXPECT_TRUE(rig.prompts.asked.joinIntoString(" ").contains("Please save first"));
    EXPECT_FALSE(isAskedForName()) << "the question comes first";
    // Loads the preset afresh, so that no edit is left to ask about when the move is tried again.
    window.choose("Haze");
    rig.prompts.isOk = true;
    window.command(EditorCommand::plusRight);
    EXPECT_EQ(rig.prompts.menuItems.joinIntoString(","), "Move To All Presets,Move To Stage");
    EXPECT_EQ(window.panel.presetDesk().currentPreset().name, "Stage/Haze");
    // The strip shows the new name at once, but the engine learns it only while blocks go by. The
    // gate is entered for each look at the name, because the engine could otherwise change it
    // during the comparison.
    EXPECT_TRUE(test::pumpUntil([&] {
        window.tick();
        const EngineGate::Visit visit(window.plugin.gate);
        return juce::String("Stage/Haze") == window.plugin.fx_chain.preset.PRESET_NAME;
    }));
    // The text at the end of the file repeats the name, so a move has to rewrite it along with the
    // path, and the tag with the star must survive.
    EXPECT_EQ(PresetTrailer::readFrom(presetFile("Stage/Haze"))->text(), "Stage/Haze(A11)");

    setenv("XDG_DATA_HOME", home.getChildFile("data").getFullPathName().toRawUTF8(), 1);
    window.command(EditorCommand::deletePreset);
    unsetenv("XDG_DATA_HOME");
    EXPECT_FALSE(presetFile("Stage/Haze").exists());
#if JUCE_LINUX  // other systems keep their trash out of sight
    EXPECT_TRUE(home.getChildFile("data/Trash/files/Haze.txt").existsAsFile());
#endif
    EXPECT_EQ(window.shown(), "Haze") << "it still sounds";
    // No entry is selected any more, although the name is still shown, since the list has lost the
    // file that it stood for.
    EXPECT_LT(window.selector().selected, 0);
    EXPECT_TRUE(window.selector().edited) << "but it isn't saved";
    // The sound still belongs to Stage after its file is gone, so this creates Stage/Haze again.
    window.saveAs("Haze");
    EXPECT_FALSE(window.selector().edited);
    presetFile("Stage/Haze").deleteFile();  // by another window
    // The loss is noticed when the list is read anew. The sound is then no longer stored anywhere,
    // so it counts as edited.
    window.panel.presetDesk().refreshList();
    window.settle();
    EXPECT_TRUE(window.selector().edited);
}

// The export moves the preset into the new pack and removes its star. The engine's copy of the
// star has to go too, since the next window and the project both rely on it.
TEST_F(PresetStrip, APackTakesTheStarFromTheProjectToo) {
    addPreset("Haze", 0.1f, true);
    test::WindowRig rig;
    Instance window(rig.context);
    window.settle();
    window.choose("Haze");
    rig.prompts.text = "Live";
    window.command(EditorCommand::exportFavourites);
    EXPECT_EQ(window.panel.presetDesk().currentPreset().name, "Live/Haze");
    EXPECT_FALSE(window.plugin.fx_chain.preset.PRESET_FAVOURITE) << "the next window would show it";
}

// The archive brings a Haze with 0.9 into the pack Live, where a Haze with 0.1 is playing. The
// newcomer takes the name and the old file becomes "Live/Haze 2". The strip must follow the sound
// and not the name.
TEST_F(PresetStrip, NamesWhatSoundsWhenAPackTakesItsName) {
    addPreset("Haze", 0.9f);
    const auto archive = home.getChildFile("ZARN Tovex_PACK_Live.zip");
    ASSERT_EQ(exportPack("Live", { "Haze" }, archive).result, FileJob::done);
    addPreset("Live/Haze", 0.1f);
    test::WindowRig rig;
    Instance window(rig.context);
    window.settle();
    window.choose("Live/Haze");
    window.panel.import_PRESET_Pack(archive.getFullPathName());
    window.settle();
    EXPECT_EQ(window.panel.presetDesk().currentPreset().name, "Live/Haze 2");
    EXPECT_EQ(window.shown(), "Haze 2");
    EXPECT_NEAR(storedTalk("Live/Haze 2"), 0.1f, 1e-4f);
}

// Two musicians share a folder and projects, and windows close in the middle of anything. Neither player agrees to
// replace a preset, so every sound that was ever saved must still be in the folder or in the trash, unless an auto-save
// has put a newer version of the same preset in its place. Each strip must name what sounds.
TEST_F(PresetStrip, LosesNothingWhateverTwoWindowsDo) {
    constexpr int rounds = 240;
    setenv("XDG_DATA_HOME", home.getChildFile("data").getFullPathName().toRawUTF8(), 1);
    // The first four get a file at the start. The last is free, so a save can also meet a name
    // that nobody has used.
    const char* const names[] = { "Haze", "Rain", "Haze (live)", "=C3 Lead", "~Night" };
    for (int i = 0; i < 4; ++i) addPreset(names[i], 0.1f * static_cast<float>(i + 1));
    ASSERT_TRUE(fileIn(presetFolder(), "Stage").createDirectory().wasOk());

    // Belongs to no window. It only turns the text of a file into a value of Talk, without
    // disturbing the two that are tested.
    KELOAudioProcessor reader;
    reader.set_ZARN_Preference(Preference::midiPresets, true, nullptr);
    std::map<juce::String, int> known;  // by the sound in the text, so that each is read once
    // Identifies a sound by its value of Talk, so 0.1234 becomes 1234. The text after the last
    // ":END" is left out of the key, so a new star or name doesn't make a new sound. A file that
    // can't be read adds nothing, as it may be moved at any moment.
    const auto addSoundOf = [&](const juce::File& file, std::set<int>& sounds) {
        const auto sound = file.loadFileAsString().upToLastOccurrenceOf(":END", false, false);
        if (!known.contains(sound)) {
            const auto load = reader.presets.read(file);
            if (load->error != PresetError::none) return;
            load->applyTo(reader.fx_chain);
            known[sound] = juce::roundToInt(10000.0f * control(reader, "Talk").getValue());
        }
        sounds.insert(known[sound]);
    };
    const auto soundsIn = [&](const juce::File& folder) {
        std::set<int> sounds;
        for (const auto& file : listFiles(folder, ".txt")) addSoundOf(file, sounds);
        return sounds;
    };

    // Each window has its own player and its own worker, so their disk jobs really overlap. All of
    // this is declared before the windows and therefore outlives them.
    CarefulHand hands[2];
    FileWorker files[2];
    const HostParamList controls;
    EditorContext contexts[2] = { { hands[0], files[0], controls }, { hands[1], files[1], controls } };
    std::unique_ptr<Instance> windows[2];
    // The standard fixes the sequence of this generator. The plain remainder below keeps the draws
    // equal everywhere, which std::uniform_int_distribution doesn't promise.
    std::minstd_rand random(test::seedsFor(rounds, 1).first);
    const auto chance = [&](int of) { return static_cast<int>(random() % static_cast<unsigned>(of)); };
    // The first collects each sound that was found in the folder after a round. The second holds
    // those that a session may rightly overwrite, which are therefore allowed to be missing at the
    // end.
    std::set<int> seen, mayBeRenewed;
    // Which window set a value, and which value a window set last. Both are needed to tell what a
    // session may replace.
    std::map<int, const Instance*> makers;
    std::map<const Instance*, int> lastMoved;
    std::vector<juce::MemoryBlock> projects;
    const auto noteSessions = [&] {
        // A session counts before the engine knows of it, and so do the window's own sounds before the engine has noted
        // their files: the disk may be faster.
        for (const auto& any : windows) {
            if (any == nullptr) continue;
            // The visit lasts until the end of the whole expression, so the state is copied while
            // the gate is held. The checks below then work on the copy and don't hold up the
            // engine.
            const PresetState preset = (EngineGate::Visit(any->plugin.gate), any->plugin.fx_chain.preset);
            if (!preset.isAutoSaved && !any->panel.presetDesk().isAutoSaving()) continue;
            // The sound of the last turn may be written by the session and then replaced by its
            // next save, without ever being saved by hand.
            mayBeRenewed.insert(lastMoved[any.get()]);
            const auto file = presetFile(juce::String::fromUTF8(preset.PRESET_NAME));
            std::set<int> sounds;
            addSoundOf(file, sounds);
            const bool isOwn = std::ranges::any_of(sounds, [&](int sound) { return makers[sound] == any.get(); });
            // A session may replace a file only if the window made its sound, or if the file still
            // has the stamp that the engine remembers. A file that someone else has changed isn't
            // excused, so its loss would fail the test.
            if (isOwn || (preset.origin == Origin::player && stampOf(file) == preset.file)) mayBeRenewed.merge(sounds);
        }
    };
    for (int round = 0; round < rounds; ++round) {
        const int who = chance(2);
        auto& hand = hands[who];
        auto& window = windows[who];
        if (window == nullptr) window = std::make_unique<Instance>(contexts[who]);
        const auto act = [&](int command) { window->panel.handleCommandMessage(command); };
        hand.menuId = 1 + chance(2);
        hand.text = "Live";
        const int action = chance(17);
        // Noted for both kinds of value before anything is done, as the disk may store the sound
        // before the round is over.
        makers[1000 + round] = makers[5000 + round] = window.get();
        if (action < 3)
            window->selector().handleCommandMessage(
                std::array{ EditorCommand::next, EditorCommand::previous,
                            EditorCommand::random }[static_cast<std::size_t>(action)]);
        if (action >= 3 && action < 6) {
            lastMoved[window.get()] = 1000 + round;
            // The value names its round: round 5 sets 0.1005, which is read back as 1005.
            // Automation uses 5000 and up, so the two can't be confused.
            window->turn(0.0001f * static_cast<float>(1000 + round));
            // One of five names, in half of the cases with a number from 0 to 19. So few names
            // make the two players meet on the same file again and again.
            window->selector().enteredName =
                names[chance(5)] + juce::String(chance(2) == 0 ? "" : " " + juce::String(chance(20)));
            act(EditorCommand::savePreset);
        }
        if (action == 6) window->panel.mouseDown(test::mouseAt(window->panel, { 0.186f * 1056, 21 }));
        if (action == 7) act(EditorCommand::plusRight);
        if (action == 8) act(EditorCommand::deletePreset);
        if (action == 9) act(EditorCommand::exportFavourites);
        if (action == 10)
            window->panel.import_PRESET_Pack(home.getChildFile("Desktop/ZARN Tovex_PACK_Live.zip").getFullPathName());
        // Closes the window without settling it, so its saves and moves may still be under way.
        // The next round of this player opens a new one.
        if (action == 11) window.reset();
        if (action == 12) {
            window->settle();  // or the session would belong to presets that the engine has yet to play
            act(EditorCommand::autoSaveSession), test::pumpMessages();  // the player has agreed
        }
        // Both windows add to one list and restore from it, so a project may name files that the
        // other player has changed since.
        if (action == 13) projects.push_back(stateOf(window->plugin));
        if (action == 14 && !projects.empty()) {
            restore(window->plugin, projects[static_cast<std::size_t>(chance(static_cast<int>(projects.size())))]);
            const EngineGate::Visit visit(window->plugin.gate);
            if (window->plugin.fx_chain.preset.isEditedByHand())  // a session saves it as if it were moved here
                lastMoved[window.get()] = juce::roundToInt(10000.0f * window->talk());
        }
        if (action == 15) window->midi.addEvent(juce::MidiMessage::noteOn(2, 60, 0.5f), 0);
        if (action == 16) {  // automation
            lastMoved[window.get()] = 5000 + round;
            // Set as a host does it, and not by hand. The value may still reach a file when the
            // player saves.
            window->talkControl().setValue(0.0001f * static_cast<float>(5000 + round));
        }
        noteSessions();  // the next preset may be on its way, and take the place of this one at once
        // At most eleven blocks for each window, and often none, so the next action tends to fall
        // into unfinished work.
        for (int i = chance(12); i > 0; --i)
            for (auto& any : windows)
                if (any != nullptr) any->tick();
        // Read after each round, since a sound may be in the folder only briefly, and it must
        // count even if the next action replaces it.
        for (const int sound : soundsIn(presetFolder())) seen.insert(sound);
        noteSessions();
    }
    for (auto& window : windows) {
        if (window == nullptr) continue;
        // Unlike in the rounds, everything may finish here. Only then do the strip and the engine
        // have to agree on the name.
        window->settle();
        EXPECT_EQ(window->panel.presetDesk().currentPreset().name,
                  juce::String::fromUTF8(window->plugin.fx_chain.preset.PRESET_NAME));
        window.reset();
    }
    for (FileWorker& worker : files) {  // a window that has closed may have left a preset on its way to a pack
        std::promise<void> isIdle;
        // Waits behind the jobs that are already queued. Without it the folder could be read while
        // a file is between two places.
        worker.run([&] { isIdle.set_value(); });
        isIdle.get_future().wait();
    }
#if JUCE_LINUX
    auto left = soundsIn(presetFolder());
    // A sound may be in the folder, in the trash, or among those that a session was allowed to
    // replace. One that is in none of the three has been lost.
    left.merge(soundsIn(home.getChildFile("data/Trash/files")));
    left.merge(mayBeRenewed);
    for (const int sound : seen) EXPECT_TRUE(left.contains(sound)) << sound;
#endif
    // Guards against a run in which hardly anything was saved: four sounds are there from the
    // start, so more than four must have been added.
    EXPECT_GT(seen.size(), 8u);
    unsetenv("XDG_DATA_HOME");
}

TEST(LockButton, GoesRoundAndAsksBeforeItThrowsAway) {
    // One press of the button: its state before, which side was pressed, the mode that must follow
    // and whether a question has to come first.
    struct Case {
        const char* what;
        LockButton before;
        bool isRight;
        int mode;
        bool asks;
    };
    // A left press steps from 0 by way of 1 and 2 to 3. After a load, 2 goes back to 0 and 3 goes
    // on to 4. A right press leads to 4, or from 4 back to 0. A morph with shapes stays in mode 1
    // and asks, because a step would discard them.
    const Case cases[] = {
        { "off", { 0 }, false, 1, false },
        { "a morph without shapes", { 1 }, false, 2, false },
        { "a morph with shapes", { 1, false, true }, false, 1, true },
        { "the same after a load", { 1, true, true }, false, 1, true },
        { "level 2", { 2 }, false, 3, false },
        { "level 2 after a load", { 2, true }, false, 0, false },
        { "level 3 after a load", { 3, true }, false, 4, false },
        { "the user's own", { 4 }, false, 0, false },
        { "off, right", { 0 }, true, 4, false },
        { "level 2, right", { 2, true }, true, 4, false },
        { "the user's own, right", { 4 }, true, 0, false },
    };
    for (const Case& c : cases) {
        // A copy, as press() changes the button while the table is constant.
        LockButton button = c.before;
        EXPECT_EQ(button.press(c.isRight) == LockButton::Press::asksToApply, c.asks) << c.what;
        EXPECT_EQ(button.mode, c.mode) << c.what;
    }
}

}  // namespace
}  // namespace tovex

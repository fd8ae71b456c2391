// The window without a display: what it receives, what it sends, and how it handles nonsense.

#include "engine/chain/messages/panel_messages.h"
#include "engine/chain/messages/preset_messages.h"
#include "engine/chain/messages/view_messages.h"
#include "gui/window/editor_command.h"
#include "plugin/plugin_editor.h"
#include "tests/plugin/plugin_rig.h"
#include "tests/support/message_loop.h"

#include <random>

#ifdef _WIN32
#include <windows.h>
#endif

namespace tovex {
namespace {

// Runs the plugin's editor inside the test process and checks both directions of its traffic with
// the engine. Commands leave through the ring, where a test can pop them or let the engine act on
// them. Engine state comes back as reports, which reach the window once messages are handled.
// Results that arrive late are awaited with pumpUntil, and audio is rendered where the engine must
// take a step. A processor is declared before its window, so the window is destroyed first.
class Editor : public PluginTest {
protected:
    void SetUp() override {
        PluginTest::SetUp();
        ASSERT_TRUE(presetFolder().createDirectory().wasOk());  // or each test writes a hundred factory presets
    }
    // JUCE hands back the editor that is already open, if there is one, so a second call for the
    // same plugin while the first window lives would give two owners to one object.
    static std::unique_ptr<KELOAudioProcessorEditor> open(KELOAudioProcessor& plugin) {
        return std::unique_ptr<KELOAudioProcessorEditor>(
            dynamic_cast<KELOAudioProcessorEditor*>(plugin.createEditorIfNeeded()));
    }
    // Pops until the ring is empty and keeps only the codes, oldest first. The commands are gone
    // afterwards, so the engine won't see what was counted here.
    static std::vector<int> sentTo(KELOAudioProcessor& plugin) {
        std::vector<int> codes;
        for (CommandRecord command; plugin.ring_gui_to_engine.pop(command);) codes.push_back(command->code);
        return codes;
    }
};

TEST_F(Editor, SendsCommandsInTheirOrder) {
    KELOAudioProcessor plugin;
    auto window = open(plugin);
    KELO_GUI_MAIN& main = window->mainPanel();
    // Opening the window may have sent commands of its own, and the exact list below must hold
    // just the three posts.
    sentTo(plugin);
    main.presetPanel.post(command::SetHelpOpen{});
    main.view.post(command::RefreshVisibility{});
    main.presetPanel.post(command::SetPresetEdited{});
    test::pumpMessages();
    EXPECT_THAT(sentTo(plugin), testing::ElementsAre(command::SetHelpOpen::code, command::RefreshVisibility::code,
                                                     command::SetPresetEdited::code));
    // A full ring makes no thread wait, and the last command counts. Without a host that plays, the window makes the
    // engine obey.
    for (int i = 0; i < 9000; ++i) main.post(command::SetMeterLayout{ .layout = i });
    // The loop posts 0 to 8999, so 8999 can only be seen once the last command has got through.
    EXPECT_TRUE(test::pumpUntil([&] { return plugin.fx_chain.editor.METER_LAYOUT == 8999; }));
}

TEST_F(Editor, ComesBackAtTheHeightItWasLeftWith) {
    KELOAudioProcessor plugin;
    auto window = open(plugin);
    window->setSize(748, 300);
    window.reset();
    // A block is rendered between the two windows, so the height has to survive in the processor
    // while no window exists.
    render(plugin, steadyTone(0.01), {});
    EXPECT_EQ(open(plugin)->getHeight(), 300);
    ASSERT_TRUE(test::pumpUntil([] { return readWindowHeight() == 300; })) << "and so do other instances";
}

TEST_F(Editor, ASmallScreenLeavesTheHeightThatWasChosenOnALargeOne) {
    constexpr int chosen = 3000;
    // The stored height is shared by all instances, so it is in place before this processor is
    // made.
    writeWindowHeight(chosen);
    KELOAudioProcessor plugin;
    auto window = open(plugin);
    // The window opens lower than the 3000 that were asked for. That reduction must not be taken
    // for a choice of the user, which the last check makes sure of.
    EXPECT_LT(window->getHeight(), chosen);
    window.reset();
    EXPECT_EQ(plugin.gui_height, 0) << "nobody has resized it";
}

// All instances share the settings.
TEST_F(Editor, TheEngineFollowsTheSettingsThatTheWindowShows) {
    // Both processors exist before the setting changes, so the second one can't simply have picked
    // it up when it was constructed.
    KELOAudioProcessor other, plugin;
    other.set_ZARN_Preference(Preference::midiToNote, false, nullptr);
    const auto window = open(plugin);
    const float before = control(plugin, "Note").getValue();
    RenderSettings settings;
    // Key 90 at the very start of the tone. An engine that still followed MIDI notes would move
    // "Note" away from the value read before.
    settings.midi = { { 0.0, juce::MidiMessage::noteOn(1, 90, 0.9f) } };
    render(plugin, steadyTone(0.05), settings);
    EXPECT_EQ(control(plugin, "Note").getValue(), before);
}

TEST_F(Editor, HelpIsOpenForANewcomerAndThenAsItWasLeft) {
    EXPECT_TRUE(KELOAudioProcessor().fx_chain.editor.HELP_OPEN);
    {
        KELOAudioProcessor plugin;
        const auto window = open(plugin);
        // The command is handed over directly, as if the help had just been closed by a click.
        window->mainPanel().presetPanel.handleCommandMessage(EditorCommand::helpClosed);
        const auto marker = Paths::get(Folder::preferences).getChildFile("helpactive.txt");
        // The next processor reads this setting while it is constructed, so the test waits until
        // the marker file has gone from the disk.
        ASSERT_TRUE(test::pumpUntil([&] { return !marker.exists(); }));
    }
    EXPECT_FALSE(KELOAudioProcessor().fx_chain.editor.HELP_OPEN);
}

TEST_F(Editor, KeysBelongToAnOpenQuestionAndNotToWhatLiesBeneath) {
    KELOAudioProcessor plugin;
    const auto window = open(plugin);
    KELO_GUI_MAIN& main = window->mainPanel();
    // The shape editor lies beneath the questions and must still be open at the end, although
    // Escape and Return are pressed.
    main.showShapeEditor(true);
    juce::StringArray answers;
    for (auto* const child : window->getChildren())
        if (auto* const prompts = dynamic_cast<WindowPrompts*>(child)) {
            // Both questions are asked at once, and the second waits for its turn. The answers
            // therefore arrive in the order of asking, "cancel" and then the name.
            prompts->confirm(main, "Delete", "", [&](bool isOk) { answers.add(isOk ? "ok" : "cancel"); });
            prompts->askText(main, "Name", "", "Haze", [&](const juce::String& name) { answers.add(name); });
        }
    main.keyPressed({ juce::KeyPress::escapeKey, juce::ModifierKeys::shiftModifier, 0 });  // held for the click before
    ASSERT_TRUE(test::pumpUntil([&] { return answers.size() == 1; }));
    // The typed letter takes the place of the suggested "Haze", so the answer is "x" and not
    // "Hazex".
    main.keyPressed(juce::KeyPress('x', {}, 'x'));
    main.keyPressed(juce::KeyPress(juce::KeyPress::returnKey));
    ASSERT_TRUE(test::pumpUntil([&] { return answers.size() == 2; }));
    EXPECT_EQ(answers, juce::StringArray("cancel", "x"));
    EXPECT_TRUE(main.isShapeEditorOpen());
}

/// A dialog of the host may block the window's thread for long, while the song goes on.
TEST_F(Editor, ShowsTheTruthAfterItsThreadWasHeldForTenSeconds) {
    // One processor has the window, one gets the same input without a window for comparison, and
    // one only writes the preset file.
    KELOAudioProcessor plugin, alone, author;
    control(author, "Talk").setValue(0.7f);
    render(author, steadyTone(0.01), {});
    ASSERT_TRUE(author.presets.save(presetFolder().getChildFile("Haze.txt"), { .isFavourite = true }));

    const auto window = open(plugin);
    RenderSettings song;  // a bounce: live, a busy machine may let blocks pass unchanged
    const int drive = control(plugin, "Drive").getParameterIndex();
    // 1001 points, 10 ms apart, take Drive from 0 to 1 over ten seconds. Point 500, for instance,
    // is 0.5 at 5.0 s.
    for (int i = 0; i <= 1000; ++i) song.automation.push_back({ i / 100.0, drive, static_cast<float>(i) / 1000.0f });
    const auto tone = steadyTone(10.0);
    // The test doesn't pump messages here, so reports for the window pile up. The sound must still
    // match the lone processor sample for sample.
    EXPECT_EQ(largestDifference(render(plugin, tone, song).sound, render(alone, tone, song).sound), 0.0f)
        << "unread reports must not change the sound";

    choosePreset(plugin, presetFolder().getChildFile("Haze.txt"));
    song.automation.clear();
    song.isOffline = false;
    const auto& talk = control(plugin, "Talk");
    // At most 200 blocks of 0.05 s, ten seconds of sound, are given for the preset to load. The
    // loop ends as soon as Talk has the value from the file.
    for (int i = 0; i < 200 && talk.getValue() != 0.7f; ++i) render(plugin, steadyTone(0.05), song);
    ASSERT_EQ(talk.getValue(), 0.7f);

    const auto& desk = window->mainPanel().presetPanel.presetDesk();
    // Looks up what the window displays for a parameter, by its host index. Slots may be null, and
    // -1 means that no element belongs to it, a value no host parameter can have.
    const auto shown = [&](const juce::AudioProcessorParameter& parameter) {
        for (const auto& element : window->mainPanel().view.elements())
            if (element != nullptr && element->hostParamIndex == parameter.getParameterIndex()) return element->value;
        return -1.0f;
    };
    // Only now does the window get its turn. Preset name and knob arrive by separate ways, so both
    // are awaited together.
    EXPECT_TRUE(test::pumpUntil([&] { return desk.currentPreset().name == "Haze" && shown(talk) == 0.7f; }))
        << desk.currentPreset().name << ", Talk " << shown(talk);
    EXPECT_TRUE(desk.currentPreset().isFavourite);
    EXPECT_EQ(shown(control(plugin, "Drive")), control(plugin, "Drive").getValue());
}

TEST_F(Editor, EndsAnAutoSaveSessionAfterTheLastEditIsSaved) {
    KELOAudioProcessor plugin;
    for (const char* const name : { "Haze", "Rain" }) ASSERT_TRUE(plugin.presets.save(presetFile(name)));
    // Both files were saved from the same untouched plugin, so this value also serves for "Rain"
    // at the end.
    const float before = storedTalk("Haze");
    auto window = open(plugin);
    auto& desk = window->mainPanel().presetPanel.presetDesk();
    const auto load = [&](const char* name) {
        desk.want(name);
        desk.loadWanted();
    };
    load("Haze");
    ASSERT_TRUE(test::pumpUntil([&] { return desk.currentPreset().name == "Haze"; }));
    desk.toggleAutoSave();
    // Return agrees to the question that comes before the session. Auto-saving starts only after
    // that, hence the wait.
    window->mainPanel().keyPressed(juce::KeyPress(juce::KeyPress::returnKey));
    ASSERT_TRUE(test::pumpUntil([&] { return desk.isAutoSaving(); }));

    control(plugin, "Talk").setValue(0.7f);
    desk.markEdited();
    load("Rain");
    // The window closes right after asking for the next preset, with no block rendered in between.
    // The engine has to save the edit and load "Rain" without it.
    window.reset();
    RenderSettings live;
    live.isOffline = false;
    // With the window gone, nothing but rendering makes the engine take its commands, so every try
    // plays a block. The name is read during a visit through the gate, since the engine writes it
    // too.
    const auto playUntil = [&](const char* name) {
        return test::pumpUntil([&] {
            render(plugin, steadyTone(0.05), live);
            const EngineGate::Visit visit(plugin.gate);
            return juce::String(name) == plugin.fx_chain.preset.PRESET_NAME;
        });
    };
    ASSERT_TRUE(playUntil("Rain"));
    EXPECT_NEAR(storedTalk("Haze"), 0.7f, 1e-4f);

    // "Rain" is now edited and left with no window open. Its file must keep the old value, which
    // shows that the session ended with the window and doesn't go on in the engine.
    ASSERT_TRUE(send(plugin, command::SetPresetEdited{ .isEdited = true }));
    control(plugin, "Talk").setValue(0.7f);
    render(plugin, steadyTone(0.05), live);
    choosePreset(plugin, presetFile("Haze"));
    ASSERT_TRUE(playUntil("Haze"));
    EXPECT_EQ(storedTalk("Rain"), before);
}

TEST_F(Editor, IgnoresReportsThatMakeNoSense) {
    KELOAudioProcessor plugin;
    const auto window = open(plugin);
    render(plugin, steadyTone(0.05), {});
    std::mt19937 random(1);
    std::vector<CommandRecord> reports;
    // 20 rounds over the codes 490 to 599 make 2200 reports, both known and unknown codes among
    // them.
    for (int round = 0; round < 20; ++round)
        for (int code = 490; code < 600; ++code) {
            COMMAND_POST report;
            report.code = code;
            // Up to 299 copies of one arbitrary byte, which may be zero or no valid UTF-8.
            report.text.set(std::string(random() % 300, static_cast<char>(random())));
            // The payload is drawn without regard to the code, so a handler often meets a type it
            // didn't expect. A draw of 3 leaves the payload out.
            switch (random() % 4) {
                case 0:
                    report.payload = CommandPayload(std::make_unique<KELO_SHAPE_Store>());
                    break;
                case 1:
                    report.payload = CommandPayload(std::make_unique<SG>());
                    break;
                case 2:
                    report.payload = CommandPayload(std::make_unique<ElementList>());
                    break;
            }
            reports.push_back(makeRecord(std::move(report)));
        }
    window->mainPanel().COMMAND_execute_GUI_POST(reports);
    test::pumpMessages();
    // Painting everything once makes the window use whatever the reports have left in its state.
    window->createComponentSnapshot(window->getLocalBounds());
}

#ifdef _WIN32

/// Wine has no vertical sync that would ask for new frames, and some Windows machines have none either.
TEST_F(Editor, GoesOnDrawingWhereTheScreenGivesNoBeat) {
    // Counts its own paints, so a growing number proves that a frame was really drawn.
    struct Picture : juce::Component {
        void paint(juce::Graphics&) override { ++drawn; }
        int drawn = 0;
    };
    KELOAudioProcessor plugin;
    const auto window = open(plugin);
    Picture picture;
    window->addAndMakeVisible(picture);
    picture.setBounds(0, 0, 20, 20);
    window->addToDesktop(0);
    window->setVisible(true);
    ASSERT_TRUE(test::pumpUntil([&] { return picture.drawn > 0; }));
    // The first paint might come from showing the window. Three more, each asked for after the one
    // before was seen, need frames that keep coming.
    for (int round = 0; round < 3; ++round) {
        const int before = picture.drawn;
        picture.repaint();
        ASSERT_TRUE(test::pumpUntil([&] { return picture.drawn > before; }));
    }
}

class EditorWithFileDialog : public Editor {
protected:
    // Hides the function of the base class, puts the window on the desktop, and returns only when
    // the dialog can be seen.
    static std::unique_ptr<KELOAudioProcessorEditor> open(KELOAudioProcessor& plugin) {
        auto window = Editor::open(plugin);
        window->addToDesktop(0);
        window->setVisible(true);
        window->mainPanel().handleCommandMessage(EditorCommand::loadPacks);
        EXPECT_TRUE(test::pumpUntil([] { return IsWindowVisible(dialog()) != 0; }));
        return window;
    }
    // Searches all top-level windows by title, so it would also find the dialog of another test
    // process. The lock below prevents that. Null means that no dialog is open.
    static HWND dialog() { return FindWindowW(nullptr, L"Load Packs"); }

private:
    juce::InterProcessLock desktop{ "tovex file dialog" };  // tests that run side by side share it
    // Declared after the lock it takes, because members are constructed in this order and released
    // in the reverse one.
    const juce::InterProcessLock::ScopedLockType turn{ desktop };
};

/// Until the dialog has gone, closing the window handles messages: timers, and whatever the host does.
TEST_F(EditorWithFileDialog, IsWholeWhileTheDialogCloses) {
    KELOAudioProcessor plugin;
    auto window = open(plugin);
    const juce::Component* closing = window.get();
    const int parts = closing->getNumChildComponents();
    int partsThen = parts;
    // Queued before the window closes, so it runs during the closing if messages are handled
    // there. If it runs later, it finds a null pointer and leaves the count as it was.
    juce::MessageManager::callAsync([&] {
        if (closing != nullptr) partsThen = closing->getNumChildComponents();
    });
    window.reset();
    closing = nullptr;
    test::pumpMessages();
    EXPECT_EQ(partsThen, parts);
    EXPECT_EQ(dialog(), nullptr);
}

/// It holds up all of the plug-in's windows, and the host's may cover it.
TEST_F(EditorWithFileDialog, AClickBringsTheDialogBack) {
    KELOAudioProcessor plugin;
    const auto window = open(plugin);
    auto& peer = *window->getPeer();
    const HWND own = static_cast<HWND>(peer.getNativeHandle());
    // Climbs from the dialog towards the top of the window order. Meeting the plug-in's window on
    // the way means that the dialog lies beneath it. Without a dialog the answer is no.
    const auto isCovered = [own] {
        HWND above = dialog();
        while (above != nullptr && above != own) above = GetWindow(above, GW_HWNDPREV);
        return above == own;
    };
    // Changes the order alone: size, position and activation stay as they are.
    const auto move = [](HWND moved, HWND order) {
        SetWindowPos(moved, order, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    };
    // Where it has just opened, it still comes to the front by itself.
    ASSERT_TRUE(test::pumpUntil([&] {
        move(dialog(), HWND_BOTTOM);
        test::pumpFor(300);
        return isCovered();
    }));
    EXPECT_TRUE(test::pumpUntil([&] {
        move(own, HWND_TOP);  // windows of tests that run side by side may lie over it, and would get the click
        // Button down and then no button make one click at a point inside the window.
        for (const int button : { int{ juce::ModifierKeys::leftButtonModifier }, 0 })
            peer.handleMouseEvent(juce::MouseInputSource::InputSourceType::mouse, { 50.0f, 50.0f }, button, 0.0f, 0.0f,
                                  juce::Time::currentTimeMillis());
        test::pumpFor(300);
        return !isCovered();
    }));
}

#endif

}  // namespace
}  // namespace tovex

// Opening, closing and settings of the shape editor, UNDO of knobs, and the reports that a newly opened window gets.

#include "engine/chain/messages/drawing_messages.h"
#include "engine/chain/messages/grid_messages.h"
#include "engine/chain/messages/midi_messages.h"
#include "engine/chain/messages/panel_messages.h"
#include "engine/chain/messages/preset_messages.h"
#include "engine/chain/messages/view_messages.h"
#include "engine/chain/reports.h"
#include "engine/shapes/sg_looks.h"
#include "plugin/commands.h"
#include "tests/plugin/editor_rig.h"

namespace tovex {
namespace {

// Reaches controls by name. Undo commands take the index from place, while position reads the
// value that the host sees.
struct EditorCommands : EditorTest {
    int place(const char* name) const {
        const auto& controls = plugin->fx_chain.host.HOST_PARAMS;
        // The comparison with juce::String is by text. An unknown name yields the size of the
        // list, which is no valid index.
        const auto found = std::find_if(controls.begin(), controls.end(),
                                        [&](const auto& c) { return juce::String(c->HP_NAME) == name; });
        return static_cast<int>(found - controls.begin());
    }
    float position(const char* name) { return control(*plugin, name).getValue(); }
};

// Pulse starts at 0.1 in each case. Looking leaves it there, choosing the last shape takes it to
// 1.0 on closing, and a host that moves it to 0.3 in between has the last word.
TEST_F(EditorCommands, TheShapeEditorOpensOnAShapeAndLeavesItsKnobThere) {
    const int shapes = static_cast<int>(generator(gate).SG_LFO_SHAPE.size());
    ASSERT_GT(shapes, 2);
    struct Case {
        const char* what;
        bool choosesShape, isPlayedByHost;
        float expected;
    };
    for (const Case& c : { Case{ "only looked at", false, false, 0.1f },
                           { "another shape", true, false, 1.0f },
                           { "played meanwhile", true, true, 0.3f } }) {
        SCOPED_TRACE(c.what);
        // The cases share one plug-in, so each starts by putting the knob back. The block lets the
        // engine take that in before the edited mark and the undo steps are cleared; the other way
        // round, this preparation could count as an edit.
        control(*plugin, "Pulse").setValue(0.1f);
        play();
        plugin->fx_chain.preset.PRESET_EDITED = Edited::no;
        plugin->face_undo.Clear();
        tell(command::OpenShapeEditor{ .generator = gate, .isBlockEditor = true, .zoomFrom = 0.25f });
        // The pointer leads into a record kept in reports, so it has to be read before the next
        // tell clears them.
        const auto* const shown = sentWith<report::GeneratorOpened, SG>();
        ASSERT_NE(shown, nullptr);
        EXPECT_EQ(static_cast<int>(shown->SG_LFO_SHAPE.size()), shapes);
        EXPECT_EQ(shown->settings.SG_PENCIL_MODE, PencilMode::block);
        EXPECT_FLOAT_EQ(heard<report::ZoomWindow>().back().from, 0.25f);
        // play adds to the reports of the last tell instead of clearing them, so slot values may
        // arrive some blocks later.
        play(10);
        EXPECT_NE((sentWith<report::SlotValues, SG_EDITOR_SGC_FOR_GUI_UPDATE>()), nullptr);

        if (c.choosesShape) {
            // Pulse still stands at 0.1 here. Ten blocks give the engine ample chance to fall back
            // to the knob's shape, which it must not do while the editor is open.
            tell(command::SelectShape{ gate, shapes - 1 });
            play(10);
            EXPECT_EQ(generator(gate).currentShape(), shapes - 1) << "its knob must not hold it back";
        }
        // The host's move comes after the choice of shape, and a block passes before closing, so
        // the engine has seen it by then.
        if (c.isPlayedByHost) control(*plugin, "Pulse").setValue(0.3f);
        play();
        tell(command::CloseShapeEditor{});
        play(10);
        EXPECT_FLOAT_EQ(position("Pulse"), c.expected);
        // True just for the case where closing itself moves the knob. That one needs a report and
        // an undo step; a move by the host marks the preset as edited but brings neither.
        const bool hasMoved = c.choosesShape && !c.isPlayedByHost;
        EXPECT_EQ(plugin->fx_chain.preset.PRESET_EDITED != Edited::no, hasMoved || c.isPlayedByHost);
        EXPECT_EQ(heard<report::PresetEdited>().size(), hasMoved ? 1u : 0u);
        const FaceStep* const back = plugin->face_undo.nextUndo();
        ASSERT_EQ(back != nullptr, hasMoved);
        if (hasMoved) {
            // The step holds the position from before the editor opened, so UNDO goes back to 0.1
            // and not to something in between.
            EXPECT_FLOAT_EQ(back->knobs.at(0).value, 0.1f);
        }
        EXPECT_EQ(heard<report::ShapeEditorClosed>().size(), 1u);
        tell(command::CloseShapeEditor{});
        EXPECT_TRUE(heard<report::ShapeEditorClosed>().empty()) << "it is closed already";
    }
}

TEST_F(EditorCommands, AGridEditorThatIsCancelledIsNoEdit) {
    control(*plugin, "Pulse").setValue(0.1f);
    play();
    plugin->fx_chain.preset.PRESET_EDITED = Edited::no;
    tell(command::OpenShapeEditor{ .generator = gate });
    tell(command::StartGrid{ .generator = gate });
    // Switching the grid off with isCancelled takes back what switching it on began. Closing
    // afterwards must find nothing to carry over to the knob.
    tell(command::StartGrid{ .generator = gate, .isOn = false, .isCancelled = true });
    tell(command::CloseShapeEditor{});
    play(10);
    EXPECT_FLOAT_EQ(position("Pulse"), 0.1f);
    EXPECT_EQ(plugin->fx_chain.preset.PRESET_EDITED, Edited::no);
}

TEST_F(EditorCommands, WhatChangesAShapeMarksThePreset) {
    const auto& editor = plugin->fx_chain.editor;
    // Commands of different types share one array as COMMAND_POST. The loop takes them by
    // reference because tell moves them away, so each can be sent once.
    COMMAND_POST edits[] = { command::ReverseShapes{ gate }, command::SetMorphMode{ gate, MorphMode::nearest },
                             command::SetShapeSpeed{ gate, 0, 2.0f, 1, editor.LOADS, plugin->shape_lists } };
    for (COMMAND_POST& edit : edits) {
        SCOPED_TRACE(edit.code);
        // Cleared for each edit, or the mark left by the one before would let the next pass.
        plugin->fx_chain.preset.PRESET_EDITED = Edited::no;
        tell(std::move(edit));
        EXPECT_TRUE(plugin->fx_chain.preset.isEditedByHand());
        EXPECT_EQ(heard<report::PresetEdited>().size(), 1u);
    }
}

TEST_F(EditorCommands, QuestionsAreAnsweredAndChangeNothing) {
    struct Case {
        const char* what;
        COMMAND_POST question;
        int answer;
    };
    // Each question is paired with the code of the report that has to answer it.
    Case cases[] = {
        { "a copy", command::RequestGenerator{ gate }, report::GeneratorSent::code },
        { "everything anew", command::RefreshShapeEditor{}, report::GeneratorOpened::code },
        { "tiles", command::RefreshTiles{ gate }, report::TileSet::code },
        { "a flash", command::RequestEditFlash{}, report::FlashEdit::code },
        { "elements", command::RequestElements{}, report::ElementsBuilt::code },
        { "presets", command::InstallFactoryPresets{}, report::FactoryPresetsInstalled::code },
    };
    tell(command::OpenShapeEditor{ gate });
    // A hundred blocks let the effects of opening settle, so that a later difference in state can
    // only stem from a question.
    play(100);
    const auto before = stateOf(*plugin);
    for (Case& c : cases) {
        tell(std::move(c.question));
        // tell waits for the answer to its own closing command, not for this one. The extra blocks
        // collect answers that take longer.
        play(20);
        EXPECT_TRUE(std::ranges::any_of(reports, [&](const auto& record) { return record->code == c.answer; }))
            << c.what;
        EXPECT_EQ(stateOf(*plugin), before) << c.what;
    }
    // There is no generator at 999 and no tile has been added, so the first two must stay without
    // an answer. The other two are judged by the unchanged state alone.
    tell(command::RequestGenerator{ { 0, 2, 0, 999 } }, command::FlashAddedTile{}, command::ResendValueTexts{},
         command::RestartModulation{});
    EXPECT_TRUE(heard<report::GeneratorSent>().empty() && heard<report::TileFlashed>().empty());
    EXPECT_EQ(stateOf(*plugin), before);
}

TEST_F(EditorCommands, SettingsStayWithinTheirRanges) {
    SG_Settings& s = generator(gate).settings;
    // While the grid is linked, setting X takes Y along: both become 24.
    tell(command::LinkGrid{ gate, true }, command::SetGridX{ gate, 24 });
    EXPECT_EQ(std::pair(s.SG_GRID_X, s.SG_GRID_Y), std::pair(24, 24));
    // Once unlinked, each side is limited by itself: 0 is raised to 1, and 1000 is lowered to 64.
    tell(command::LinkGrid{ gate, false }, command::SetGridX{ gate, 0 }, command::SetGridY{ gate, 1000 });
    EXPECT_EQ(std::pair(s.SG_GRID_X, s.SG_GRID_Y), std::pair(1, 64));
    tell(command::SetPencil{ gate, PencilMode::step }, command::SetGridSnap{ gate, true }, command::SetUnit{ gate, 3 });
    EXPECT_EQ(std::tuple(s.SG_PENCIL_MODE, s.SG_GRID_SNAP, s.SG_UNIT), std::tuple(+PencilMode::step, 1, 3));
    const int loads = plugin->fx_chain.editor.LOADS;
    tell(command::SetShapeSpeed{ .generator = gate, .shape = 1, .speed = 1e9f, .loads = loads });
    EXPECT_FLOAT_EQ(generator(gate).SG_LFO_SHAPE[1].speed, 1000.0f);
    // NaN compares false with both limits, so a plain clamp would let it through. The speed stood
    // at 1000 before, hence 1 shows that NaN is replaced by a default and not just ignored.
    constexpr float nothing = std::numeric_limits<float>::quiet_NaN();
    tell(command::SetShapeSpeed{ .generator = gate, .shape = 1, .speed = nothing, .loads = loads });
    EXPECT_FLOAT_EQ(generator(gate).SG_LFO_SHAPE[1].speed, 1.0f);
}

TEST_F(EditorCommands, SlotKnobsMoveTheGeneratorAndSayTheirValue) {
    tell(command::OpenShapeEditor{ gate });
    tell(command::DragSlot{ gate, InputSlot::sync, 0.5f });
    EXPECT_EQ(generator(gate).settings.SG_SYNC, 5);
    // If this were obeyed, 0.9 would set the sync of the other generator to 8.
    tell(command::DragSlot{ space, InputSlot::sync, 0.9f });
    EXPECT_NE(generator(space).settings.SG_SYNC, 8) << "the editor is open on another one";

    // The report carries numbers, and writeValueText turns them into text on the reader's side.
    // Without a SlotText report the result is empty, which is what the unknown slot 99 has to
    // give.
    const auto textOf = [&](int slot, float value) {
        tell(command::DragSlot{ gate, slot, value });
        for (const CommandRecord& record : reports)
            if (record->as<report::SlotText>() != nullptr) {
                writeValueText(*record);
                return std::string(record->text.c_str());
            }
        return std::string();
    };
    EXPECT_EQ(textOf(InputSlot::range, 0.25f), "Range : 25.0 %");
    EXPECT_EQ(textOf(99, 0.25f), "");

    // Only the first movement of a drag announces it. The second belongs to the same drag and
    // stays quiet, and the release ends it and snaps 0.95 to 1.0.
    tell(command::DragSlot{ gate, InputSlot::morph, 0.9f });
    EXPECT_EQ(heard<report::MorphDragBegan>().size(), 1u);
    tell(command::DragSlot{ gate, InputSlot::morph, 0.95f });
    EXPECT_TRUE(heard<report::MorphDragBegan>().empty());
    tell(command::ReleaseSlot{ gate, InputSlot::morph, 0.95f });
    EXPECT_EQ(heard<report::MorphDragEnded>().size(), 1u);
    EXPECT_FLOAT_EQ(heard<report::MorphPosition>().back().position, 1.0f) << "the nearest shape";
}

TEST_F(EditorCommands, AFeederIsAddedAndRemovedWithItsSlot) {
    const auto count = plugin->fx_chain.SGCHAIN.size();
    // The pointer is kept while SGCHAIN grows and shrinks, so the test relies on the chain leaving
    // its generators where they are in memory.
    const SG* const parent = &generator(gate);
    // Reads the slot anew at each call. The value is the last part of the feeder's address, or -1
    // when nothing feeds the slot.
    const auto feederOf = [&](int slot) { return parent->settings.SGC_P[static_cast<std::size_t>(slot)]; };
    tell(command::FeedSlot{ gate, InputSlot::range, true });
    ASSERT_EQ(plugin->fx_chain.SGCHAIN.size(), count + 1);
    // This reference ends with the feeder, so it must not be used after the command that removes
    // it below.
    const SG& made = generator({ 0, parent->settings.ID_LV, 0, feederOf(InputSlot::range) });
    EXPECT_STREQ(made.looks->SG_NAME, "LFO Range:GATE");
    EXPECT_FLOAT_EQ(made.settings.SG_GUI_POS_DEFAULT, 1.0f);
    tell(command::FeedSlot{ parent->settings, InputSlot::range, false });
    EXPECT_EQ(plugin->fx_chain.SGCHAIN.size(), count);
    EXPECT_EQ(feederOf(InputSlot::range), -1);

    // Here only the link goes: the slot reads -1, but the generator stays in the chain.
    tell(command::FeedSlot{ parent->settings, InputSlot::rate, false });
    EXPECT_EQ(feederOf(InputSlot::rate), -1);
    EXPECT_EQ(plugin->fx_chain.SGCHAIN.size(), count) << "the rate moves three other curves as well";
}

// A MIDI key calls it while an UNDO already waits for the service thread. No block has seen the new sound yet.
TEST_F(EditorCommands, UndoLeavesAPresetThatHasJustBegun) {
    // The waiting step would put Drive back to 0.9.
    tell(command::StoreKnobValue{ place("Drive"), 0.9f });
    plugin->presets.read(presetFolder().getChildFile("INIT.txt"))->applyTo(plugin->fx_chain);
    COMMAND_POST undo = command::UndoKnob{};
    // Runs the command directly on this thread. tell would play blocks first, and the engine could
    // then notice the new preset before the undo came.
    findCommand(undo.code)->run(*plugin, undo);
    // INIT has Drive at 0; 0.9 here would mean that a step of the old sound had reached the new
    // one.
    EXPECT_EQ(position("Drive"), 0.0f);
}

TEST_F(EditorCommands, KnobsGoBackAndForth) {
    const int drive = place("Drive"), talk = place("Talk"), vowel = place("Vowel");
    const auto turn = [this](const char* name, float to) { control(*plugin, name).setValue(to); };
    turn("Drive", 0.7f);
    // The knob is turned first and its old value sent afterwards. Undo returns to the value that
    // was sent, here 0.2, wherever the knob really stood before.
    tell(command::StoreKnobValue{ drive, 0.2f });
    turn("Talk", 0.4f);
    turn("Vowel", 0.6f);
    // The true joins Vowel to the step of Talk, so both go back together. The step for 999 adds
    // nothing, which leaves two steps: Drive, then Talk with Vowel.
    tell(command::StoreKnobValue{ talk, 0.9f }, command::StoreKnobValue{ vowel, 0.8f, true },
         command::StoreKnobStep{ 999 });
    EXPECT_EQ(heard<report::KnobUndo>().back().undoCount, 2);

    struct Step {
        bool isUndo;
        float drive, talk, vowel;
        int undos, redos;
    };
    // From 0.7, 0.4, 0.6 the first undo takes back Talk and Vowel, the second Drive. The third
    // finds nothing and changes neither knobs nor counts. Two redos then lead to the start again,
    // with 2 undos and 0 redos.
    const Step steps[] = {
        { true, 0.7f, 0.9f, 0.8f, 1, 1 },  { true, 0.2f, 0.9f, 0.8f, 0, 2 },  { true, 0.2f, 0.9f, 0.8f, 0, 2 },
        { false, 0.7f, 0.9f, 0.8f, 1, 1 }, { false, 0.7f, 0.4f, 0.6f, 2, 0 },
    };
    for (const Step& step : steps) {
        if (step.isUndo)
            tell(command::UndoKnob{});
        else
            tell(command::RedoKnob{});
        EXPECT_FLOAT_EQ(position("Drive"), step.drive);
        EXPECT_FLOAT_EQ(position("Talk"), step.talk);
        EXPECT_FLOAT_EQ(position("Vowel"), step.vowel);
        // Even an undo with nothing left to take back has to report its counts.
        const auto answer = heard<report::KnobUndo>().back();
        EXPECT_EQ(std::pair(answer.undoCount, answer.redoCount), std::pair(step.undos, step.redos));
    }

    // The restored state equals the present one, so the knobs stay put and only the steps can
    // differ. If they survived, the undo would move Talk to 0.9.
    restore(*plugin, stateOf(*plugin));
    play();
    tell(command::UndoKnob{});
    EXPECT_FLOAT_EQ(position("Talk"), 0.4f) << "the steps belong to another sound";
}

// Whoever has drawn on a curve since the face changed it must not lose that with one click.
TEST_F(EditorCommands, UndoOfTheFaceLeavesDrawingsAlone) {
    const auto shapes = [this] { return generator(gate).SG_LFO_SHAPE.size(); };
    const auto before = shapes();
    // The morph below makes two shapes; with just two before, the counts couldn't tell whether it
    // was undone.
    ASSERT_GT(before, 2u);
    control(*plugin, "Pulse").setValue(0.3f);
    play();
    tell(command::CreateBasicMorph{ gate, 2 });
    // Shapes and knob are compared as a pair because one step has to carry both, back and forth.
    EXPECT_EQ(std::pair(shapes(), position("Pulse")), std::pair(std::size_t{ 2 }, 0.0f));
    tell(command::UndoKnob{});
    EXPECT_EQ(std::pair(shapes(), position("Pulse")), std::pair(before, 0.3f));
    tell(command::RedoKnob{});
    EXPECT_EQ(std::pair(shapes(), position("Pulse")), std::pair(std::size_t{ 2 }, 0.0f));

    const auto& editor = plugin->fx_chain.editor;
    // This edit comes from the shape editor, after the face changed the curve. The face's step is
    // now out of date: undoing must leave the two shapes and discard the step, so its count falls
    // to 0.
    tell(command::SetShapeSpeed{ gate, 0, 2.0f, 1, editor.LOADS, plugin->shape_lists });
    tell(command::UndoKnob{});
    EXPECT_EQ(shapes(), 2u);
    EXPECT_EQ(heard<report::KnobUndo>().back().undoCount, 0);
    tell(command::UndoShapes{ gate });
    EXPECT_EQ(std::pair(shapes(), position("Pulse")), std::pair(before, 0.3f)) << "the shape editor still knows";
}

TEST_F(EditorCommands, EveryWindowGetsAllReports) {
    tell(command::OpenShapeEditor{ gate });
    for (const char* what : { "another window at once", "a window after a while" }) {
        SCOPED_TRACE(what);
        plugin->editor_alive = false;
        // Only "a window after a while" has a space as its second character. In that case a block
        // passes with no window open; in the other, the flag goes off and on between two blocks
        // and the engine must still greet the new window.
        if (what[1] == ' ') play();
        plugin->editor_alive = true;
        hear();
        // The service thread may answer before it greets the window. The open generator comes last.
        for (int i = 0; i < 1000 && sentWith<report::GeneratorOpened, SG>() == nullptr; ++i) {
            juce::Thread::sleep(1);
            play();
        }
        const auto* const elements = sentWith<report::ElementsBuilt, ElementList>();
        ASSERT_NE(elements, nullptr);
        EXPECT_GT(elements->size(), 18u);
        EXPECT_FALSE(heard<report::ViewProportion>().empty() || heard<report::ThemeChanged>().empty());
        EXPECT_FALSE(heard<report::PresetPanel>().empty() || heard<report::KnobUndo>().empty());
        EXPECT_FALSE(heard<report::SnapshotsShown>().empty());
        EXPECT_NE((sentWith<report::MidiMap, std::vector<MIDIMAP_Structure>>()), nullptr);
        EXPECT_NE((sentWith<report::GeneratorOpened, SG>()), nullptr) << "it was being edited";
    }
}

TEST_F(EditorCommands, TheNextWindowShowsWhatTheLastOneDidAsItClosed) {
    tell(command::OpenShapeEditor{ gate });
    const auto& editor = plugin->fx_chain.editor;
    // The outcome depends on how threads interleave, hence twenty rounds. Each has its own speed,
    // from 2 to 21, so a report from an earlier round can't pass for the new one.
    for (int round = 1; round <= 20; ++round) {
        const float speed = 1.0f + static_cast<float>(round);
        // These go into the ring ahead of the speed change. send plays no block, unlike tell, so
        // all of it is still waiting when the window closes.
        for (int i = 0; i < 20; ++i)
            ASSERT_TRUE(send(*plugin, command::FinishStroke{ gate, editor.LOADS, plugin->shape_lists }));
        ASSERT_TRUE(send(*plugin, command::SetShapeSpeed{ gate, 0, speed, round, editor.LOADS, plugin->shape_lists }));
        plugin->editor_alive = false;
        plugin->editor_alive = true;
        reports.clear();
        // sentWith returns the last such report, so an early greeting with the old speed does no
        // harm as long as a newer one follows.
        const auto isShown = [&] {
            const auto* const shown = sentWith<report::GeneratorOpened, SG>();
            return shown != nullptr && shown->SG_LFO_SHAPE.front().speed == speed;
        };
        for (int i = 0; i < 2000 && !isShown(); ++i) {
            play();
            juce::Thread::sleep(1);
        }
        ASSERT_TRUE(isShown()) << round;
    }
}

TEST_F(EditorCommands, AProjectThatLoadsIsShownInTheOpenEditor) {
    const auto state = stateOf(*plugin);
    tell(command::OpenShapeEditor{ gate });
    // The editor reports which load it shows. After the restore a report must come unasked, with a
    // higher number.
    const int loads = heard<report::GeneratorOpened>().back().loads;
    restore(*plugin, state);
    hear();
    ASSERT_FALSE(heard<report::GeneratorOpened>().empty());
    EXPECT_GT(heard<report::GeneratorOpened>().back().loads, loads);
}

TEST_F(EditorCommands, AWindowThatDoesntReadMissesValuesButNoEvents) {
    // send queues without playing or reading, so the answers pile up for a window that doesn't
    // listen.
    for (int i = 0; i < 2000; ++i) ASSERT_TRUE(send(*plugin, command::RequestValueText{ 9 }));
    auto sound = steadyTone(samples / 48000.0);
    juce::MidiBuffer midi;
    // processBlock is called directly because play would empty the ring after each block.
    for (int i = 0; i < 3000; ++i) plugin->processBlock(sound, midi);  // four seconds of sound: forty reports of levels
    plugin->presets.save(presetFolder().getChildFile("Late.txt"));
    hear();
    EXPECT_GE(heard<report::ValueText>().size(), 2000u);
    // Levels are merged while nobody reads: of some forty, one at most may have been queued,
    // whereas all 2000 texts and the saved preset arrive.
    EXPECT_LE(heard<report::InputLevel>().size(), 1u);
    EXPECT_EQ(heard<report::PresetSaved>().size(), 1u);
    hear();
    ASSERT_FALSE(heard<report::InputLevel>().empty());
    // hear plays silence, so a level of 0.25 can only come from the blocks before it: the peak is
    // held until it can be reported.
    EXPECT_GE(heard<report::InputLevel>().front().left, 0.25f) << "the highest peak of the meantime";
}

using StoppedHost = PluginTest;

TEST_F(StoppedHost, IsStoodInForUntilItPlays) {
    KELOAudioProcessor plugin;
    plugin.editor_alive = true;
    std::map<int, int> heard;
    // Plays the part of the window's clock: no processBlock, just a wait, a call to standInForHost
    // and a count of the reports by code.
    const auto tick = [&] {
        juce::Thread::sleep(11);
        plugin.standInForHost();
        for (CommandRecord record; plugin.ring_engine_to_gui.pop(record);) ++heard[record->code];
    };
    choosePreset(plugin, presetFolder().getChildFile("Bass Engine.txt"));
    // The preset is loaded without a single block from the host. The bound keeps a failure from
    // hanging the test.
    for (int i = 0; i < 1000 && plugin.fx_chain.preset.PRESET_NAME != std::string("Bass Engine"); ++i) tick();
    EXPECT_STREQ(plugin.fx_chain.preset.PRESET_NAME, "Bass Engine");
    for (int i = 0; i < 1000 && heard[report::ElementsBuilt::code] == 0; ++i) tick();
    EXPECT_GT(heard[report::ElementsBuilt::code], 0) << "a window that opens now is greeted, too";
    // Standing in must not pass for a running host, or it would stop itself.
    EXPECT_FALSE(plugin.isHostRunning());

    plugin.prepareToPlay(48000.0, 64);
    auto sound = steadyTone(64 / 48000.0);
    juce::MidiBuffer midi;
    plugin.processBlock(sound, midi);
    EXPECT_TRUE(plugin.isHostRunning());
    ASSERT_TRUE(send(plugin, command::SetWindowHeight{ 321 }));
    // Called right after a real block, so the command has to stay in the ring.
    plugin.standInForHost();
    EXPECT_NE(plugin.gui_height.load(), 321) << "the host's own thread does it";
    // Once processing is suspended, the next tick carries out the command that was left waiting.
    plugin.suspendProcessing(true);
    tick();
    EXPECT_EQ(plugin.gui_height.load(), 321);
}

// The window's clock goes on while a heavy project renders, or while its computer sleeps.
TEST_F(StoppedHost, IsNotMistakenForASlowBounce) {
    const auto bounce = [](bool isSlow) {
        KELOAudioProcessor plugin;
        plugin.editor_alive = true;
        RenderSettings settings;
        // The pause comes once, before the first block at or after 0.3 seconds: std::exchange
        // returns the old flag while setting it, and isn't reached when an earlier condition
        // holds. The lambda is mutable to keep that flag.
        settings.beforeBlock = [&, isLate = false](double seconds) mutable {
            if (!isSlow || seconds < 0.3 || std::exchange(isLate, true)) return;
            juce::Thread::sleep(1100);
            plugin.standInForHost();
        };
        return render(plugin, makeTestSound(TestSound::pad, 1.0, 48000.0), settings).sound;
    };
    EXPECT_EQ(largestDifference(bounce(false), bounce(true)), 0.0f);
}

TEST_F(StoppedHost, LosesNothingThatAWindowAskedForLast) {
    const auto file = presetFolder().getChildFile("Last.txt");
    {
        // The inner scope destroys the plug-in before the file is looked for. No block is ever
        // played, so the save has to be carried out by the time the destructor returns.
        KELOAudioProcessor plugin;
        plugin.editor_alive = true;
        ASSERT_TRUE(send(plugin, { command::SavePreset{}, CommandText(file.getFullPathName().toRawUTF8()) }));
        plugin.editor_alive = false;
    }
    EXPECT_TRUE(file.existsAsFile());
}

}  // namespace
}  // namespace tovex

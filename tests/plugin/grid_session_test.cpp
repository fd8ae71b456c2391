// The grid editor at work on a playing instrument: whatever happens meanwhile, the player's own shapes are kept.
#include "engine/chain/messages/drawing_messages.h"
#include "engine/chain/messages/grid_messages.h"
#include "engine/chain/preferences.h"
#include "engine/chain/preset.h"
#include "engine/dsp/toolbox/paths.h"
#include "engine/dsp/toolbox/xml.h"
#include "gui/shape_editor/drawing/curve_sheet.h"
#include "tests/plugin/editor_rig.h"
#include "tests/support/message_loop.h"
#include "tests/support/random_hand.h"

#include <gmock/gmock.h>

#include <optional>
#include <random>

namespace tovex {
namespace {

using Shapes = std::vector<KELO_SHAPE_Store>;

// Makes shapes that can be told apart: for a count of 3, the first y1 is 0, 0.125 and 0.25, and
// the first code 0, 7 and 14. Multiples of 0.125 are exact as floats, so areSame() can compare
// them without a tolerance.
Shapes ownShapes(int count) {
    Shapes shapes;
    for (int i = 0; i < count; ++i) {
        shapes.push_back(KELO_SHAPE_Store::diagonal());
        shapes.back().segments[0].y1 = 0.125f * static_cast<float>(i);
        shapes.back().grid.codes[0] = 7 * i;
    }
    return shapes;
}

// Looks at the first `count` shapes and ignores what follows them, so own shapes with others added
// behind still pass. A list that is too short fails. Each shape needs at least one segment.
bool areSame(const Shapes& a, const Shapes& b, std::size_t count) {
    for (std::size_t i = 0; i < count; ++i) {
        if (i >= a.size() || i >= b.size() || a[i].grid != b[i].grid || a[i].segments.size() != b[i].segments.size())
            return false;
        if (a[i].segments[0].y1 != b[i].segments[0].y1) return false;
    }
    return true;
}

// Sends commands to a playing plug-in with tell() and then reads the generator `gate` directly.
// Each test starts with three own shapes and the shape editor open on them. A session is the time
// between StartGrid with isOn set and whatever ends it; meanwhile the generator's list holds the
// shapes being made, and the own ones must come back or be within reach of UNDO.
class GridSessions : public EditorTest {
protected:
    void SetUp() override {
        EditorTest::SetUp();
        // Taken before the own shapes are set, so restoring it leads back to the untouched
        // instrument.
        firstState = stateOf(*plugin);
        own = ownShapes(3);
        setShapes(gate, own);
        tell(command::OpenShapeEditor{ .generator = gate });
    }
    void setShapes(const SG_ID& address, const Shapes& shapes) {
        // The list is prepared completely before the gate is entered, so the visit lasts no longer
        // than the swap. `visit` is declared after `prepared` and therefore ends first; the
        // prepared generator is destroyed outside the gate.
        auto prepared = std::make_unique<SG>();
        prepared->SG_LFO_SHAPE = shapes;
        prepared->Update_Morph();
        const EngineGate::Visit visit(plugin->gate);
        generator(address).swapShapes(*prepared);
    }
    const Shapes& shapes() const { return generator(gate).SG_LFO_SHAPE; }
    // Looks at what the next UNDO would bring without doing it. With no history or no step left
    // the list is empty, which areSame() doesn't take for the own shapes.
    Shapes undo() const {
        const auto& history = generator(gate).history;
        const ShapeHistoryStep* const step = history != nullptr ? history->nextUndo() : nullptr;
        return step != nullptr ? step->list->shapes : Shapes{};
    }
    bool isWorking() const { return generator(gate).grid.isOn(); }
    void begin(bool adds = false) { tell(command::StartGrid{ .generator = gate, .isOn = true, .adds = adds }); }
    void end(bool cancels = false) {
        tell(command::StartGrid{ .generator = gate, .isOn = false, .isCancelled = cancels });
    }
    // codeOf() takes a hive and a pattern. Filling cells 0 and 1 is the shortest session here that
    // leaves more than one shape.
    void chooseStyleAndPattern() {
        tell(command::ChooseGridCode{ gate, 0, grid::codeOf(12, 400) },
             command::ChooseGridCode{ gate, 1, grid::codeOf(13, 500) });
    }

    Shapes own;
    juce::MemoryBlock firstState;
};

TEST_F(GridSessions, EndAsTheirButtonSays) {
    begin();
    EXPECT_TRUE(isWorking());
    // Without `adds`, the session replaces the list by the single shape it works on.
    EXPECT_EQ(shapes().size(), 1u);
    tell(command::StartGrid{ .generator = gate, .isOn = false, .isCancelled = true });
    EXPECT_FALSE(isWorking());
    EXPECT_TRUE(areSame(shapes(), own, 3)) << "cancelled";

    begin();
    chooseStyleAndPattern();
    tell(command::StartGrid{ .generator = gate, .isOn = false });
    EXPECT_EQ(shapes().size(), 2u) << "the style, and its variation";
    EXPECT_TRUE(areSame(undo(), own, 3)) << "UNDO brings the own shapes back";
    // Back to the three own shapes, which the next part needs: it adds two to them and expects
    // five.
    tell(command::UndoShapes{ gate });
    EXPECT_TRUE(areSame(shapes(), own, 3));

    begin(true);
    chooseStyleAndPattern();
    tell(command::StartGrid{ .generator = gate, .isOn = false });
    EXPECT_EQ(shapes().size(), 5u);
    EXPECT_TRUE(areSame(shapes(), own, 3)) << "added behind the own ones";
}

TEST_F(GridSessions, CancelledLeadBackToTheShapeThatWasShown) {
    tell(command::SelectShape{ gate, 1 });
    begin();
    // The knob that selects the shape is moved away while the session runs. Putting the list back
    // isn't enough then; the place in it has to return as well.
    tell(command::DragSlot{ gate, InputSlot::morph, 0.9f }, command::ReleaseSlot{ gate, InputSlot::morph, 0.9f });
    play(500);
    tell(command::StartGrid{ .generator = gate, .isOn = false, .isCancelled = true });
    play(500);  // the knob glides
    EXPECT_EQ(generator(gate).currentShape(), 1) << "wherever its knob has been turned meanwhile";
}

TEST_F(GridSessions, EndWithWhateverTakesTheEditorAway) {
    // Without a choice the own shapes must simply be in place again. After a choice the made
    // shapes stay, and the own ones are the next UNDO step.
    for (const bool hasChosen : { false, true }) {
        setShapes(gate, own);
        begin();
        if (hasChosen) chooseStyleAndPattern();
        if (hasChosen)
            tell(command::CloseShapeEditor{});
        else
            tell(command::OpenShapeEditor{ .generator = space });
        EXPECT_FALSE(isWorking());
        EXPECT_TRUE(areSame(hasChosen ? undo() : shapes(), own, 3));
        tell(command::OpenShapeEditor{ .generator = gate });
    }
    // New shapes from a preset stay untouched, and later clicks change nothing.
    begin();
    const Shapes loaded = ownShapes(5);
    // Swaps the list while a session is running. The commands that follow still belong to that
    // session and must not reach the five new shapes, not even when it is ended.
    setShapes(gate, loaded);
    chooseStyleAndPattern();
    tell(command::PreviewGridCode{ gate, 0, 4711, true }, command::StartGrid{ .generator = gate, .isOn = false });
    EXPECT_EQ(shapes().size(), 5u);
    EXPECT_TRUE(areSame(shapes(), loaded, 5));
}

TEST_F(GridSessions, LoseAMadeShapeToItsTile) {
    begin();
    chooseStyleAndPattern();
    // Two chosen cells and the shape still being worked on make three, so the two deletions leave
    // 2 and then 1.
    tell(command::DeleteShape{ .generator = gate, .shape = 1, .storesUndo = true });
    EXPECT_EQ(shapes().size(), 2u) << "the shape that is being worked on stays";
    tell(command::DeleteShape{ .generator = gate, .shape = 0, .storesUndo = true });
    EXPECT_EQ(shapes().size(), 1u);
    EXPECT_TRUE(isWorking());
    // A command that changes the whole list gets it as it is when the editor has closed.
    tell(command::ReverseShapes{ gate });
    EXPECT_FALSE(isWorking());
    // The first UNDO takes back the reversal, the second the session, which became a step of its
    // own when the reversal closed it.
    tell(command::UndoShapes{ gate }, command::UndoShapes{ gate });
    EXPECT_TRUE(areSame(shapes(), own, 3));
}

TEST_F(GridSessions, AreLeftOutOfProjects) {
    for (const bool hasChosen : { false, true }) {
        setShapes(gate, own);
        begin();
        if (hasChosen) chooseStyleAndPattern();
        // Heard in the first cell that has no choice yet, but not chosen, so it must not turn up
        // in the project as a further shape.
        tell(command::PreviewGridCode{ gate, hasChosen ? 2 : 0, grid::codeOf(3, 99), true });
        juce::MemoryBlock project;
        plugin->getStateInformation(project);
        EXPECT_TRUE(isWorking()) << "a save doesn't end it";

        // A second instrument reads the project, so the running session can't influence what is
        // found.
        KELOAudioProcessor opened;
        opened.prepareToPlay(48000.0, samples);
        opened.setStateInformation(project.getData(), static_cast<int>(project.getSize()));
        const Shapes& found = opened.fx_chain.get_SG(gate)->SG_LFO_SHAPE;
        if (hasChosen)
            EXPECT_EQ(found.size(), 2u) << "what closing the editor now would leave";
        else
            EXPECT_TRUE(areSame(found, own, 3));
        tell(command::StartGrid{ .generator = gate, .isOn = false, .isCancelled = true });
        EXPECT_TRUE(areSame(shapes(), own, 3));
    }
}

/// Everything a project holds but the name of the preset: by element and attribute.
std::map<juce::String, juce::String> contentOf(const juce::MemoryBlock& project) {
    // The key is the path of tags followed by the attribute's name, so when two maps differ, the
    // output names the place.
    std::map<juce::String, juce::String> content;
    // A lambda can't call itself by an `auto` name while that is being deduced; a std::function,
    // captured by reference, can.
    const std::function<void(const juce::XmlElement&, const juce::String&)> add = [&](const auto& element,
                                                                                      const auto& at) {
        const juce::String path = at + "/" + element.getTagName();
        for (int i = 0; i < element.getNumAttributes(); ++i)
            content[path + " " + element.getAttributeName(i)] = element.getAttributeValue(i);
        for (const auto* child : element.getChildIterator()) add(*child, path);
    };
    add(*xmlFromBinary(project.getData(), project.getSize()), {});
    return content;
}

// A project saved during a session must equal one saved after closing the editor. This goes
// through 24 combinations: three numbers of adaptions, STAY on or off, and four stages of
// progress.
TEST_F(GridSessions, LeaveTheSameInAProjectAsClosingTheEditor) {
    for (const int adaptions : { 0, 1, 2 })
        for (const bool stays : { false, true })
            for (int reached = 0; reached < 4; ++reached) {
                SCOPED_TRACE("level " + std::to_string(reached) + ", " + std::to_string(adaptions) +
                             " times adapted, STAY " + std::to_string(stays));
                // Each combination starts from the same state, because the session before has
                // changed shapes and controls.
                restore(*plugin, firstState);
                setShapes(gate, own);
                control(*plugin, "Stay").setValueNotifyingHost(stays ? 1.0f : 0.0f);
                control(*plugin, "Pulse").setValueNotifyingHost(0.25f);
                play(400);
                tell(command::OpenShapeEditor{ .generator = gate });
                begin();
                for (int i = 0; i < adaptions; ++i) tell(command::AdaptGridRate{ gate });
                // Each level includes those below it: 0 chooses nothing, 1 chooses cell 0, 2 adds
                // a morph in cell 1, and 3 then makes another choice in that same cell.
                if (reached > 0) tell(command::ChooseGridCode{ gate, 0, grid::codeOf(12, 400) });
                if (reached > 1) tell(command::AddGridMorph{ gate, 1, grid::codeOf(13, 500) });
                if (reached > 2) tell(command::ChooseGridCode{ gate, 1, grid::codeOf(14, 600) });
                // The preview goes to cells 0, 1, 2 and 2 for the four levels. It sounds during
                // the save, but must leave no trace in it.
                tell(command::PreviewGridCode{ gate, std::min(reached, 2), grid::codeOf(3, 99), true });
                // Time passes before both snapshots, so that a control still on its way doesn't
                // make them differ.
                play(400);
                const auto saved = contentOf(stateOf(*plugin));
                tell(command::CloseShapeEditor{});
                play(400);
                EXPECT_EQ(saved, contentOf(stateOf(*plugin)));
            }
}

TEST_F(GridSessions, MarkTheSongAsChangedOnlyWhenItIs) {
    // Counts changes of the state that aren't parameters, as moved controls are reported
    // separately. The counter is atomic because a notification may come from another thread.
    struct Host : juce::AudioProcessorListener {
        void audioProcessorParameterChanged(juce::AudioProcessor*, int, float) override {}
        void audioProcessorChanged(juce::AudioProcessor*, const ChangeDetails& details) override {
            changes += details.nonParameterStateChanged ? 1 : 0;
        }
        /// The plug-in's timer notifies the host, twenty times a second.
        bool hears(juce::uint32 withinMs = 10000) {
            // The time is a limit for hearing something, but the full wait for hearing nothing:
            // 300 ms cover about six ticks of the timer.
            const auto end = juce::Time::getMillisecondCounter() + withinMs;
            test::pumpUntil([&] { return changes > 0 || juce::Time::getMillisecondCounter() > end; });
            // Reading and resetting in one go means the next call hears just what comes after this
            // one.
            return changes.exchange(0) > 0;
        }
        std::atomic<int> changes{ 0 };
    } host;
    plugin->addListener(&host);
    begin();
    // Previews and steps through the hives change what sounds, but nothing that a project would
    // keep.
    tell(command::PreviewGridCode{ gate, 0, grid::codeOf(3, 99), true }, command::StepGridHive{ gate, 0, 3 });
    end(true);
    EXPECT_FALSE(host.hears(300)) << "nothing has been chosen";
    begin();
    chooseStyleAndPattern();
    // Also uses up the notification of the choice, so that the next call can hear the cancelling
    // alone.
    EXPECT_TRUE(host.hears());
    end(true);
    EXPECT_TRUE(host.hears()) << "the own shapes are back";
    for (const bool isOptimized : { true, false }) {
        begin();
        chooseStyleAndPattern();
        EXPECT_TRUE(host.hears());
        tell(command::StartGrid{ .generator = gate, .isOn = false, .isOptimized = isOptimized });
        EXPECT_EQ(host.hears(300), !isOptimized) << "a song saved before this holds the optimized shapes";
    }
    // The plug-in outlives this local listener and would otherwise call it after its end.
    plugin->removeListener(&host);
}

TEST_F(GridSessions, LeaveShapesThatMorphOnTheBeat) {
    begin();
    chooseStyleAndPattern();
    // Three more patterns for the same cell, so that the list holds shapes from several sources
    // that have to fit each other.
    for (const int pattern : { 77, 250, 801 }) tell(command::AddGridMorph{ gate, 2, grid::codeOf(14, pattern) });
    end();
    const auto isAtSamePlace = [](float x, float y) { return std::abs(x - y) < 1e-4f; };
    // Corners at the same x in each shape don't move in time when one shape blends into the next.
    // A different number of segments fails as well, as std::ranges::equal compares the sizes too.
    for (const KELO_SHAPE_Store& shape : shapes())
        EXPECT_TRUE(std::ranges::equal(shape.segments, shapes().front().segments, isAtSamePlace,
                                       &KELO_SHAPE_SEGMENT_Store::x1, &KELO_SHAPE_SEGMENT_Store::x1))
            << shape.segments.size() << " and " << shapes().front().segments.size() << " segments";
}

TEST_F(GridSessions, KeepOneCurveForEachCell) {
    begin();
    chooseStyleAndPattern();
    // Previews in cell 2, behind the two chosen ones, so the shape that sounds is the last of the
    // list. It is returned as a copy, which the next preview can't change.
    const auto hear = [&](int pattern) {
        tell(command::PreviewGridCode{ gate, 2, grid::codeOf(14, pattern), true });
        return shapes().back();
    };
    // Hears a pattern, then one 500 further on, then the first again. The curve must depend on the
    // code alone and not on what was heard in between.
    for (int pattern = 1; pattern < 40; ++pattern) {
        const KELO_SHAPE_Store first = hear(pattern);
        hear(pattern + 500);
        EXPECT_TRUE(isSameCurve(hear(pattern), first)) << pattern;
    }
}

/// What a player would write down after each action, to find it again with UNDO and REDO.
struct Noted {
    Shapes shapes;
    int morphMode, current;
    float knob;  // that moves the morph
    // Compares curves and codes instead of the whole grid data, so a difference elsewhere in it
    // doesn't count. Lists of different length are never equal.
    bool operator==(const Noted& other) const {
        return morphMode == other.morphMode && current == other.current && knob == other.knob &&
               std::ranges::equal(shapes, other.shapes, [](const auto& a, const auto& b) {
                   return isSameCurve(a, b) && a.grid.codes == b.grid.codes;
               });
    }
};

// Adds what is needed to compare whole situations instead of lists alone: shapes, morph mode,
// current shape and the position of the knob. `knob` has to be set before the first note(), as
// each test here does at its start.
class ShapeHistories : public GridSessions {
protected:
    Noted note() const {
        const SG& live = generator(gate);
        return { live.SG_LFO_SHAPE, live.settings.SG_SHAPE_MORPH_MODE, live.currentShape(),
                 generator(knob).settings.SG_GUI_POS_CURRENT_IN };
    }
    // Plays a little after the command, so that the engine has caught up before the next note() is
    // taken.
    void step(bool isRedo) {
        tell(command::UndoShapes{ gate, isRedo });
        play(20);
    }
    // The control runs from 0 to 1 in 24 steps, so step 7 is sent as about 0.2917. rate()
    // multiplies by 24 and rounds, which gives 7 again whatever the float has lost.
    void turnRate(int step) {
        control(*plugin, "Rate").setValueNotifyingHost(static_cast<float>(step) / 24.0f);
        play(2);
    }
    int rate() { return juce::roundToInt(24.0f * control(*plugin, "Rate").getValue()); }
    void stroke(float speed) {
        // The session's numbers are read anew for each stroke. The command carries the number
        // after the last stroke, which makes it a new one instead of a continuation.
        const EditorSession& editor = plugin->fx_chain.editor;
        tell(command::SetShapeSpeed{ gate, 0, speed, editor.LAST_STROKE + 1, editor.LOADS, plugin->shape_lists },
             command::FinishStroke{ gate, editor.LOADS, plugin->shape_lists });
    }
    SG_ID knob = {};
};

TEST_F(ShapeHistories, LeadThroughEverySessionWhicheverWayItEnds) {
    knob = plugin->fx_chain.get_PARENT_SG_move_this_one_auto(gate)->settings;
    enum End { done, cancel, close, other };
    // Four ways to end the same session. The checks after it are shared, because each way must
    // leave a history that leads to the same places.
    for (const End way : { done, cancel, close, other }) {
        SCOPED_TRACE(static_cast<int>(way));
        setShapes(gate, own);
        turnRate(7);
        tell(command::OpenShapeEditor{ .generator = gate }, command::SelectShape{ gate, 1 });
        play(20);
        const Noted first = note();
        begin();
        // Adapting twice takes the rate from 7 to 12. This belongs to the session, so UNDO and
        // REDO have to move the rate together with the shapes.
        tell(command::AdaptGridRate{ gate }, command::AdaptGridRate{ gate });
        play(2);
        EXPECT_EQ(rate(), 12);
        chooseStyleAndPattern();
        if (way == close) tell(command::CloseShapeEditor{});
        if (way == other) tell(command::OpenShapeEditor{ .generator = space });
        if (way == close || way == other) tell(command::OpenShapeEditor{ .generator = gate });
        if (way == done || way == cancel) end(way == cancel);
        play(20);
        // After cancelling, shapes and rate are as before, yet REDO still leads to what had been
        // made. With that one step the cancelled session joins the other three.
        if (way == cancel) {
            EXPECT_EQ(note(), first);
            EXPECT_EQ(rate(), 7);
            step(true);
        }
        const Noted made = note();
        EXPECT_EQ(made.shapes.size(), 2u);
        EXPECT_EQ(rate(), 12);
        // Adds a second step, so the history now has three places: `first`, `made` and `last`.
        tell(command::DeleteShape{ .generator = gate, .shape = 0, .storesUndo = true });
        play(20);
        const Noted last = note();
        step(false);
        EXPECT_EQ(note(), made);
        step(false);
        EXPECT_EQ(note(), first);
        EXPECT_EQ(rate(), 7);
        // One UNDO more than there are steps; it must change nothing.
        step(false);
        EXPECT_EQ(note(), first) << "the very beginning";
        step(true);
        EXPECT_EQ(note(), made);
        EXPECT_EQ(rate(), 12);
        step(true);
        // Again one more than there is to redo, so the end of the history has to hold as well.
        step(true);
        EXPECT_EQ(note(), last);
    }
}

// Runs random actions against a simple model: `lists` holds what each place of the history should
// look like, and `present` is the index of the current one.
TEST_F(ShapeHistories, LeadBackAndForthWhateverHappensBetween) {
    knob = plugin->fx_chain.get_PARENT_SG_move_this_one_auto(gate)->settings;
    const auto [firstSeed, endSeed] = test::seedsFor(100, 1);
    for (unsigned seed = firstSeed; seed != endSeed && !HasFailure(); ++seed) {
        std::minstd_rand random(seed);
        const auto draw = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
        const auto code = [&] { return grid::codeOf(draw(grid::hiveCount), 1 + draw(grid::patternCount - 1)); };
        setShapes(gate, own);
        play(20);

        struct List {
            Noted noted;
            int rateFrom = 0, rateTo = 0;  // as changed by the session that led here
        };
        std::vector<List> lists{ { note() } };
        std::size_t present = 0;
        std::string way;
        for (int action = 0; action < 100; ++action) {
            // Choosing a shape, changing the morph mode or drawing a stroke makes no step of its
            // own. Noting the present place again before each action lets a later return find it
            // as it was left.
            lists[present].noted = note();
            // Does to the model what a new step does to the history: places after the present one
            // are dropped and the new one is added. Beyond the capacity the oldest goes, and
            // `present` moves down with the rest.
            const auto follow = [&](int rateBefore) {
                lists.resize(present + 1);
                lists.push_back({ note(), rateBefore, rate() });
                if (++present > ShapeHistory::capacity) lists.erase(lists.begin()), --present;
            };
            const int choice = draw(10), rateBefore = rate();
            way += ' ' + std::to_string(choice);
            int wantedRate = rateBefore;
            switch (choice) {
                case 0:
                    // With a full list nothing is sent and no step is expected; below, the same
                    // goes for deleting the last shape.
                    if (shapes().size() >= SG::maxShapes) break;
                    tell(command::AddShape{ gate, draw(10), draw(2) == 0, 0.01f * static_cast<float>(draw(100)) });
                    follow(rateBefore);
                    break;
                case 1:
                    if (shapes().size() < 2) break;
                    tell(command::DeleteShape{ gate, draw(static_cast<int>(shapes().size())), true });
                    follow(rateBefore);
                    break;
                case 2:
                case 3: {
                    begin();
                    // Zero cells is a case of its own: a session in which nothing was chosen
                    // leaves neither a step nor a changed rate, however it ends and however often
                    // the rate was adapted.
                    const int adaptions = draw(3), cells = draw(4);
                    for (int i = 0; i < adaptions; ++i) tell(command::AdaptGridRate{ gate });
                    for (int i = 0; i < cells; ++i) tell(command::ChooseGridCode{ gate, i, code() });
                    play(2);
                    const int adapted = rate();
                    const bool cancels = draw(2) == 0;
                    end(cancels);
                    play(20);
                    if (cells == 0 || cancels) {
                        ASSERT_EQ(note(), lists[present].noted) << way;
                        ASSERT_EQ(rate(), rateBefore) << way;
                    }
                    if (cells == 0) break;
                    if (cancels) step(true);  // REDO leads to what was cancelled, and from there on all is the same
                    wantedRate = adapted;
                    follow(rateBefore);
                    break;
                }
                case 4:
                    stroke(1.0f + static_cast<float>(draw(7)));
                    // A stroke ends what REDO could reach, but adds no place to go back to. Its
                    // result becomes part of the present one.
                    lists.resize(present + 1);
                    break;
                case 5:
                    tell(command::SelectShape{ gate, draw(static_cast<int>(shapes().size())) },
                         command::SetMorphMode{ gate, draw(3) });
                    break;
                case 6:
                    // Half of the draws return to 7, so the rate often equals what a session has
                    // left, and both outcomes of the rule for UNDO and REDO below occur.
                    wantedRate = draw(2) == 0 ? 7 : draw(25);
                    turnRate(wantedRate);
                    break;
                default: {
                    const bool isRedo = draw(3) == 0, isEnd = isRedo ? present + 1 == lists.size() : present == 0;
                    if (!isEnd) {
                        // The rates are kept with the newer of the two places: the present one for
                        // UNDO, the next one for REDO.
                        const List& later = lists[isRedo ? present + 1 : present];
                        const int from = isRedo ? later.rateFrom : later.rateTo;
                        // The rate follows only if it is still where the session put it. After a
                        // session from 7 to 12, UNDO at 12 gives 7; if the player has since turned
                        // it to 15, it stays at 15.
                        if (rateBefore == from) wantedRate = isRedo ? later.rateTo : later.rateFrom;
                        present = isRedo ? present + 1 : present - 1;
                    }
                    // Sent at either end of the history too, where neither the shapes nor the rate
                    // may change.
                    step(isRedo);
                    ASSERT_EQ(note(), lists[present].noted) << "seed " << seed << ":" << way;
                    break;
                }
            }
            play(20);
            ASSERT_EQ(rate(), wantedRate) << "seed " << seed << ":" << way;
        }
    }
}

TEST_F(GridSessions, TellTheWindowWhatSounds) {
    begin();
    EXPECT_THAT(heard<report::GridRecall>(), testing::SizeIs(1));
    // The window works with a copy of the generator. It has to show the session as already
    // running, or the editor would open on the old state.
    const auto* const copy = sentWith<report::GeneratorOpened, SG>();
    ASSERT_NE(copy, nullptr);
    EXPECT_TRUE(copy->grid.isOn());
    tell(command::PreviewGridCode{ gate, 0, grid::codeOf(3, 99), true });
    const auto* const curve = sentWith<report::ShapeReplaced, KELO_SHAPE_Store>();
    ASSERT_NE(curve, nullptr);
    EXPECT_EQ(curve->grid.previewedPattern, 99);
    // The engine needs to play before the previewed curve arrives in the morphed shape, which is
    // the one read here.
    play(2);
    EXPECT_EQ(generator(gate).SG_LFO_SHAPE_MORPHED.segments.size(), curve->segments.size()) << "it is what sounds";
}

/// Bit for bit, as far as a player can hear or see it.
bool holds(const Shapes& list, const Shapes& wanted) {
    const auto valuesOf = [](const KELO_SHAPE_SEGMENT_Store& s) {
        return std::array{ s.x1, s.y1, s.cx, s.cy, s.x2, s.y2 };
    };
    // `wanted` has to be at the front of the list, and more may follow, as when a session has
    // added shapes. The size comes first because std::equal reads as many entries from `list` as
    // `wanted` has.
    return list.size() >= wanted.size() &&
           std::equal(wanted.begin(), wanted.end(), list.begin(), [&](auto& a, auto& b) {
               return a.start == b.start && a.speed == b.speed && a.grid == b.grid &&
                      std::ranges::equal(a.segments, b.segments, {}, valuesOf, valuesOf);
           });
}

/// Every command of the grid editor at random, mixed with projects, a host that moves controls, and everything that can
/// end the work. A repeated and shuffled run takes a different path each time.
TEST_F(GridSessions, NeverLoseOwnShapesOnARandomWalk) {
    // Without shuffling, the walk is the same in each run. The 1 is added because minstd_rand
    // turns a seed of 0 into 1, so seeds 0 and 1 would otherwise give the same walk.
    const int seed = GTEST_FLAG_GET(shuffle) ? testing::UnitTest::GetInstance()->random_seed() : 0;
    std::minstd_rand random(static_cast<unsigned>(seed) + 1);
    const auto draw = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
    const auto code = [&] { return grid::codeOf(draw(grid::hiveCount), draw(grid::patternCount)); };
    const juce::MemoryBlock project = stateOf(*plugin);
    const Shapes projectsShapes = shapes();

    Shapes before = own;  // as they were when the work began
    int walks = 0;
    for (int step = 0; step < 150; ++step) {
        const bool wasWorking = isWorking();
        // Refreshed only while no session runs. Once one has begun, this keeps the list that its
        // end must give back.
        if (!wasWorking) before = shapes();
        bool isLoaded = false;
        // Outside a session the first eight actions are drawn: starting, recalling, controls,
        // ending, loading, UNDO and saving. The rest are added while one runs, and four of the 22
        // numbers are previews.
        const int action = draw(wasWorking ? 22 : 8);
        switch (action) {
            case 0:
            case 1:
                tell(command::StartGrid{ .generator = gate, .isOn = true, .adds = draw(3) == 0 });
                break;
            case 2:
                tell(command::RecallGrid{ gate, { code(), code(), code() }, draw(4), draw(2) == 0 });
                break;
            case 3:
                control(*plugin, draw(2) == 0 ? "Rate" : "Pulse")
                    .setValueNotifyingHost(static_cast<float>(draw(100)) / 99.0f);
                play(2);
                break;
            case 4:
                tell(command::StartGrid{ gate, false, draw(2) == 0, false, draw(2) == 0 });
                break;
            case 5:
                // Loading ends the session, so two out of three draws skip it and leave the walk
                // time to get further.
                if (draw(3) != 0) break;
                restore(*plugin, project);
                isLoaded = true;
                break;
            case 6:
                if (!wasWorking) tell(command::UndoShapes{ gate });  // or it may undo something older
                break;
            case 7: {
                juce::MemoryBlock saved = stateOf(*plugin);
                ASSERT_GT(saved.getSize(), 0u);
                ASSERT_EQ(isWorking(), wasWorking) << "a save doesn't end it";
                break;
            }
            case 8:
                tell(command::CloseShapeEditor{});
                break;
            case 9:
                tell(command::OpenShapeEditor{ .generator = space });
                break;
            case 10:
                // The index may lie beyond the end of the list, so a command for a shape that
                // doesn't exist is part of the walk.
                tell(command::DeleteShape{ .generator = gate, .shape = draw(10), .storesUndo = true });
                break;
            case 11:
                tell(command::AdaptGridRate{ gate });
                break;
            case 12:
                tell(command::StepGridBack{ gate });
                break;
            case 13:
                tell(command::StepGridHive{ gate, draw(4), draw(9) - 4 });
                break;
            case 14:
                tell(command::SetGridCodes{ gate, { code(), code(), code() }, draw(5) - 1 });
                break;
            case 15:
                tell(command::AddGridMorph{ gate, draw(4), code() });
                break;
            case 16:
            case 17:
                tell(command::ChooseGridCode{ gate, draw(4), code() });
                break;
            default:  // a mouse that doesn't wait for answers
                (void)send(*plugin, command::PreviewGridCode{ gate, draw(3), code(), draw(4) != 0 });
                break;
        }
        // Holds after each action, inside a session and outside: there is at least one shape and
        // no more than the generator can take.
        ASSERT_FALSE(shapes().empty());
        ASSERT_LE(shapes().size(), static_cast<std::size_t>(SG::maxShapes));
        if (!wasWorking && isWorking()) ++walks;
        // A loaded project replaces the shapes, so its own are expected. If a session ended in
        // another way, the earlier shapes must be at the front of the list or one UNDO away.
        if (isLoaded) {
            ASSERT_FALSE(isWorking());
            ASSERT_TRUE(holds(shapes(), projectsShapes)) << "seed " << seed << ", step " << step;
        } else if (wasWorking && !isWorking()) {
            ASSERT_TRUE(holds(shapes(), before) || holds(undo(), before))
                << "seed " << seed << ", step " << step << ", action " << action;
        }
        // Some actions close the editor or move it to another generator. It is opened again here
        // so that the next session can begin.
        if (!wasWorking && !isWorking()) tell(command::OpenShapeEditor{ .generator = gate });
    }
    // Guards the test itself: a walk that hardly ever started a session would pass the checks
    // above without having tried much.
    EXPECT_GT(walks, 3);
}

TEST_F(GridSessions, ACopyOfTheSoundCanBeWrittenAgain) {
    begin();
    chooseStyleAndPattern();
    // Optional, so that the copy can be made inside the gate and still be there after it. Both
    // writings take place outside, while the engine is free to go on.
    std::optional<PresetSnapshot> copy;
    {
        const EngineGate::Visit visit(plugin->gate);
        copy.emplace(plugin->fx_chain);
    }
    juce::XmlElement first("PRESET"), second("PRESET");
    copy->writeTo(first, 0, false);
    copy->writeTo(second, 0, false);  // as when a full disk has refused the first
    // With `false` the order of the attributes counts too, so the second writing has to match the
    // first in that as well.
    EXPECT_TRUE(first.isEquivalentTo(&second, false));
}

}  // namespace
}  // namespace tovex

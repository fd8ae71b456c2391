// Steps, throws of the die and names in the preset selector.

#include "gui/presets/preset_selector.h"
#include "gui/window/editor_command.h"
#include "tests/support/window_rig.h"

#include <gmock/gmock.h>

namespace tovex {
namespace {

using testing::ElementsAre;

// Checks how the preset selector moves from one preset to another, first in the functions
// steppedPreset, randomPreset and findPreset, then in the PresetSelector component. A PresetPlace
// pairs an index into the item list with a menu code, a section base plus a position, so the same
// preset can have different neighbours in different sections. The tags in the last brackets decide
// which sections an item belongs to, and the expected numbers below count on the order given here.
// The component tests hand it commands directly and read from a listening parent what it passes
// on.
const juce::StringArray items{ "INIT(A10)", "Bass Deep(B00)", "Bass(A11)", "Stage/Bass(A00)", "Haze (live)(B01)" };

// The pack lists Stage/Bass twice and Stage/Gone, which items lacks, so steps through it meet both
// a duplicate and a missing preset.
PresetPacks stagePack() {
    PresetPacks packs;
    packs.push_back(
        std::make_unique<PRESET_PACK>(PRESET_PACK{ "Stage", { "Stage/Bass", "Stage/Gone", "Stage/Bass" } }));
    return packs;
}

TEST(PresetSteps, StayWithinTheirSection) {
    struct Case {
        const char* where;
        PresetPlace from;
        bool forwards;
        // Empty when there is nowhere to go, in which case the place must stay as it is.
        std::optional<PresetPlace> to;
    };
    constexpr int user = 10000, favourites = 20000, pack = 110000;
    // Favourites are items 2 and 4, whose tags end in 1, so a step from 20002 passes over item 3
    // and lands on 20004. The category at 40000 goes from 1 to 4, the two items tagged B.
    const Case cases[] = {
        { "all", { 1, 1 }, true, PresetPlace{ 2, 2 } },
        { "all, at the end", { 4, 4 }, true, {} },
        { "nothing chosen yet", {}, true, PresetPlace{ 0, 0 } },
        { "user's own; INIT isn't one", { 2, user + 2 }, false, {} },
        { "favourites", { 2, favourites + 2 }, true, PresetPlace{ 4, favourites + 4 } },
        { "favourites, back", { 4, favourites + 4 }, false, PresetPlace{ 2, favourites + 2 } },
        { "favourites, the last one isn't loaded again", { 4, favourites + 4 }, true, {} },
        { "a category", { 1, 40000 + 1 }, true, PresetPlace{ 4, 40000 + 4 } },
        { "a pack, whose preset is gone", { 3, pack }, true, PresetPlace{ 3, pack + 1 } },
        { "a pack, at the end", { 3, pack + 2 }, true, {} },
        { "a pack that doesn't exist", { 3, pack + 10000 }, true, {} },
    };
    for (const Case& c : cases) EXPECT_EQ(steppedPreset(items, stagePack(), c.from, c.forwards), c.to) << c.where;
}

TEST(PresetSteps, ReachEveryPresetOfAPackHoweverAlikeTheNamesAre) {
    // The names differ only in case or in a bracketed ending that resembles a tag. Stepping by
    // name could stick or jump here, so the position in the menu code has to lead: 110000 goes to
    // 110001, and so on.
    const juce::StringArray names{ "Stage/Pad", "Stage/Pad (old)", "Stage/Pad (wet)", "Stage/pad", "Stage/Zed" };
    PresetPacks packs;
    packs.push_back(std::make_unique<PRESET_PACK>(PRESET_PACK{ "Stage", names }));
    juce::StringArray tagged;
    for (const auto& name : names) tagged.add(name + "(A10)");
    for (int i = 0; i + 1 < names.size(); ++i)
        EXPECT_EQ(steppedPreset(tagged, packs, { i, 110000 + i }, true), (PresetPlace{ i + 1, 110000 + i + 1 }))
            << names[i];
}

TEST(PresetSteps, TheDieChangesThePresetAndFindsItsWayBack) {
    RandomWalk walk(1);
    PresetPlace here{ 2, 20000 + 2 };
    for (int i = 0; i < 20; ++i) {
        // Only items 2 and 4 are favourites, so each throw has to swap one for the other. The
        // assertion leaves the test before an empty result could be dereferenced.
        const auto next = randomPreset(items, {}, here, walk, true);
        ASSERT_TRUE(next && next->selected != here.selected && passesFilter(items[next->selected], 2));
        here = *next;
    }
    EXPECT_FALSE(randomPreset({ "Only(A01)", "Other(A00)" }, {}, { 0, 20000 }, walk, true)) << "the only favourite";

    // With 1000 names, a throw back that merely picked at random would hardly hit the first place
    // by chance. The same walk has to serve all three calls, as the way back depends on the throws
    // made with it.
    juce::StringArray many;
    for (int i = 0; i < 1000; ++i) many.add(juce::String(i));
    const auto first = randomPreset(many, {}, { 0, 0 }, walk, true),
               second = randomPreset(many, {}, *first, walk, true);
    EXPECT_NE(first, second);
    EXPECT_EQ(randomPreset(many, {}, *second, walk, false), first);
}

TEST(PresetSteps, FindTheNameThatIsMeant) {
    struct Case {
        const char* name;
        int place;
    };
    // Case doesn't matter, and a whole name beats a partial one: bass finds item 2, not Bass Deep
    // before it. An unknown folder falls back to the bare name, and -1 means no match.
    for (const Case& c : { Case{ "bass", 2 },
                           { "Stage/Bass", 3 },
                           { "Lost/Bass", 2 },
                           { "Haze (live)", 4 },
                           { "deep", 1 },
                           { "none", -1 } })
        EXPECT_EQ(findPreset(items, c.name), c.place) << c.name;
}

TEST(PresetSelector, PassesOnWhatItsPanelDecides) {
    test::WindowRig rig;
    test::Listener panel;
    PresetSelector selector(rig.prompts, EditorCommand::presetSelector);
    panel.addAndMakeVisible(selector);
    selector.setSize(200, 24);

    selector.handleCommandMessage(EditorCommand::next);
    EXPECT_THAT(panel.take(), ElementsAre(EditorCommand::nextOfEmpty)) << "the panel reads its list first";
    selector.items = items;
    selector.handleCommandMessage(EditorCommand::next);
    EXPECT_THAT(panel.take(), ElementsAre(EditorCommand::presetSelector));
    EXPECT_EQ(selector.selected, 0);

    selector.setPlace({ 4, 20000 + 4 });
    for (const int command : { EditorCommand::random, EditorCommand::random, EditorCommand::randomBack })
        selector.handleCommandMessage(command);
    // The new item shifts Haze (live) from 4 to 5. The throws went from 4 to 2 and 4 again, and
    // the first way back led to 2, so the second must find the old start at its new index.
    selector.items.insert(0, "Airy(B00)");
    selector.handleCommandMessage(EditorCommand::randomBack);
    EXPECT_EQ(selector.place(), (PresetPlace{ 5, 20000 + 5 })) << "where the first throw began";
    panel.take();

    // The slash, the colon and the trailing space are dropped before the name is stored and the
    // save is requested.
    selector.User_entered_Text("My/Ha:ze ");
    EXPECT_EQ(selector.enteredName, "MyHaze");
    EXPECT_THAT(panel.take(), ElementsAre(EditorCommand::savePreset));
    for (const char* const nothing : { "///", " ... " }) {
        // Cleared each time, so that the prompt of the previous name can't satisfy the check
        // below.
        rig.prompts.asked.clear();
        selector.User_entered_Text(nothing);
        EXPECT_THAT(panel.take(), ElementsAre());
        EXPECT_TRUE(rig.prompts.asked.joinIntoString(" ").startsWith("Preset Name too Short")) << nothing;
    }
}

TEST(PresetSelector, ShowsTheWholeNameOfAPresetThatIsNotInTheList) {
    test::WindowRig rig;
    PresetSelector selector(rig.prompts, EditorCommand::presetSelector);
    selector.setSize(200, 24);
    selector.items = items;
    selector.fallbackName = "Stage/Gone (live)";
    juce::Image picture(juce::Image::RGB, 200, 24, true);
    juce::Graphics g(picture);
    // Painting is what fills shownName. The folder goes, but (live) must stay, as it belongs to
    // the name and isn't a tag.
    selector.paint(g);
    EXPECT_EQ(selector.shownName, "Gone (live)");
}

}  // namespace
}  // namespace tovex

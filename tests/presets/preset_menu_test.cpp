// What the preset menu offers, and which part of the strip reacts at each place.

#include "engine/dsp/toolbox/found_files.h"
#include "gui/presets/preset_list.h"
#include "gui/presets/preset_panel.h"
#include "gui/window/editor_command.h"
#include "gui/window/popup_menu.h"
#include "tests/support/temporary_home.h"
#include "tests/support/window_rig.h"

#include <gtest/gtest.h>

#include <map>

namespace tovex {
namespace {

// What a case compares. The defaults describe an enabled entry without a tick, so { 4 } is enough
// for an ordinary preset. The comparison covers all three fields, so a right code with a wrong
// tick fails too.
struct Entry {
    int code;
    bool isActive = true, isTicked = false;
    bool operator==(const Entry&) const = default;
};
// GoogleTest finds this by argument-dependent lookup, so it must stay in the namespace of Entry;
// without it a failure would print raw bytes. { 2, true, true } reads "2 ticked", and { 0, false }
// reads "0 grey".
void PrintTo(const Entry& entry, std::ostream* out) {
    *out << entry.code << (entry.isActive ? "" : " grey") << (entry.isTicked ? " ticked" : "");
}

/// Each entry by its path, "Favorites/Haze". Submenus have the code 0: a click on one leaves the menu open.
std::map<std::string, Entry> entriesOf(const juce::PopupMenu& menu, const std::string& path = {}) {
    std::map<std::string, Entry> found;
    for (juce::PopupMenu::MenuItemIterator next(menu); next.next();) {
        const auto& item = next.getItem();
        if (item.isSeparator) continue;
        const auto name = path + item.text.toStdString();
        found[name] = { item.itemID, item.isEnabled, item.isTicked };
        // The name of the submenu becomes the prefix of what it holds, so "Bass" within "All
        // Presets (6)" is found as "All Presets (6)/Bass".
        if (item.subMenu != nullptr) found.merge(entriesOf(*item.subMenu, name + "/"));
    }
    return found;
}

/// These names, and then others such as "P6" until there are `count`.
juce::StringArray presets(int count) {
    // The order counts, because the expected codes come from it: Bass has index 1 and so the code
    // 2, or 10002 in the submenu of the user's presets. An added name carries its own index, so P7
    // has the code 8.
    juce::StringArray items{ "INIT(A10)", "Bass(B11)", "warm(A01)", "Stage/Haze(A10)", "Plain", "9 Lives(C00)" };
    while (items.size() < count) items.add("P" + juce::String(items.size()) + "(A00)");
    return items;
}

TEST(PresetMenu, LeadsToEachPresetByItsCode) {
    // Stands for a path that the menu doesn't have. As an Entry it can be expected like any other,
    // so one comparison covers both what must be there and what must not.
    constexpr Entry missing{ -1 };
    struct Case {
        const char* path;
        int presets;
        PresetMenu menu;
        PresetPlace selection;
        Entry expected;
    };
    // Each submenu adds its own base to the place of a preset. The user's presets keep their place
    // in the whole list, so Haze, the fourth, has 10004. A pack counts its own entries from one,
    // so Gone, its second, has 110002.
    constexpr int user = 10000, favourites = 20000, pack = 110000;
    // The second number of a selection is one below the code that gets the tick: { 1, 1 } ticks 2,
    // and also the submenu around it. The counts lie on both sides of a limit: 200 presets offer
    // no choice to organize and 201 do, while 1401 are organized without being asked. Letters
    // ignore case, "9 Lives" goes under A, INIT stays outside them, and a letter without presets
    // is grey.
    const Case cases[] = {
        { "All Presets (6)", 6, {}, { 1, 1 }, { 0, true, true } },
        { "All Presets (6)/INIT", 6, {}, { 1, 1 }, { 1 } },
        { "All Presets (6)/Bass", 6, {}, { 1, 1 }, { 2, true, true } },
        { "All Presets (6)/Haze", 6, {}, { 1, 1 }, { 4 } },
        { "User/Bass", 6, {}, { 1, user + 1 }, { user + 2, true, true } },
        { "User", 6, {}, { 1, user + 1 }, { 0, true, true } },
        { "User/INIT", 6, {}, {}, missing },  // the plug-in's own
        { "User/Haze", 6, {}, {}, { user + 4 } },
        { "Favorites/warm", 6, {}, {}, { favourites + 3 } },
        { "Favorites/Plain", 6, {}, {}, missing },  // without a tag
        { "Stage", 6, {}, { 3, pack }, { 0, true, true } },
        { "Stage/Haze", 6, {}, { 3, pack }, { pack + 1, true, true } },
        { "Stage/Gone", 6, {}, {}, { pack + 2 } },
        { "Options/Organize All Presets in Submenus", 200, {}, {}, missing },
        { "Options/Organize All Presets in Submenus", 201, {}, {}, { PresetMenu::organize } },
        { "All Presets (201)/P7", 201, {}, {}, { 8 } },
        { "All Presets (201)/P/P7", 201, { .isOrganized = true }, {}, { 8 } },
        { "All Presets (201)/INIT", 201, { .isOrganized = true }, {}, { 1 } },
        { "All Presets (201)/W/warm", 201, { .isOrganized = true }, {}, { 3 } },
        { "All Presets (201)/A/9 Lives", 201, { .isOrganized = true }, {}, { 6 } },
        { "All Presets (201)/Q", 201, { .isOrganized = true }, {}, { 0, false } },
        { "All Presets (1401)/P/P7", 1401, {}, {}, { 8 } },
        { "Options/Organize All Presets in Submenus", 1401, {}, {}, { PresetMenu::organize, true, true } },
        { "All Presets (12000)/P/P9998", 12000, {}, {}, { 9999 } },
        { "All Presets (12000)/P/P9999", 12000, {}, {}, missing },  // its code would be the first user preset's
        { "Options/Set Current MIDI Mapping as Default",
          6,
          { .hasMidiMap = true },
          {},
          { PresetMenu::defaultMidiMap, true, true } },
        { "Export Favorite as Pack...", 6, {}, {}, missing },
        { "Export Favorite as Pack...", 6, { .hasModifier = true }, {}, { PresetMenu::exportFavourites } },
        { "Start/Stop Auto Save Session...", 6, { .hasModifier = true }, {}, { PresetMenu::autoSave } },
    };
    for (const Case& c : cases) {
        PresetPacks packs;
        // Gone is in no list that presets() returns, and yet the pack must offer it.
        packs.push_back(std::make_unique<PRESET_PACK>(PRESET_PACK{ "Stage", { "Stage/Haze", "Stage/Gone" } }));
        const auto entries = entriesOf(c.menu.build(presets(c.presets), packs, c.selection));
        const auto found = entries.find(c.path);
        EXPECT_EQ(found != entries.end() ? found->second : missing, c.expected) << c.path;
    }
}

/// A collector's packs fill several columns, each as wide as JUCE measures its entries.
TEST(PresetMenu, ShowsTheWholeNamesOfPacks) {
    PresetPacks packs;
    packs.push_back(std::make_unique<PRESET_PACK>(PRESET_PACK{ "Dark Rooms Vol 2", { "Dark Rooms Vol 2/Haze" } }));
    const auto menu = PresetMenu{}.build(presets(6), packs, {});
    auto& look = PopupMenuLookAndFeel::shared();
    // Counts the entries that were measured. Without it the test would pass if no entry had a
    // picture and the loop compared nothing.
    int pictures = 0;
    for (juce::PopupMenu::MenuItemIterator entries(menu); entries.next();) {
        const auto& item = entries.getItem();
        if (item.image == nullptr) continue;
        ++pictures;
        const auto keys = item.shortcutKeyDescription;
        int width = 0, height = 0;
        // JUCE measures the name and the shortcut text as one string with three spaces between
        // them, so the same string is measured here. The call fills in the width and height.
        look.getIdealPopupMenuItemSize(keys.isEmpty() ? item.text : item.text + "   " + keys, false, 26, width, height);
        // Draws the entry on a transparent picture and adds up the alpha of its pixels. A name
        // that is cut short leaves different ink from the whole name, so the sum at the measured
        // width must equal the sum with 200 pixels to spare. The entry is drawn without a
        // highlight, as anything that filled the row would add to the wider picture.
        const auto namePixels = [&](int extraWidth) {
            juce::Image image(juce::Image::ARGB, width + extraWidth, height, true, juce::SoftwareImageType());
            juce::Graphics g(image);
            look.drawPopupMenuItem(g, image.getBounds(), false, true, false, false, true, item.text, keys,
                                   item.image.get(), nullptr);
            int opaque = 0;
            for (int x = 0; x < image.getWidth(); ++x)
                for (int y = 0; y < height; ++y) opaque += image.getPixelAt(x, y).getAlpha();
            return opaque;
        };
        EXPECT_EQ(namePixels(0), namePixels(200)) << "its end would become dots";
    }
    EXPECT_EQ(pictures, 1);
}

/// Each part shows its own help line when the pointer enters it.
TEST(PresetStripLayout, AnswersWhereItIsSeen) {
    using enum HelpLine;
    // The values are the indices into inState, so their order must match the three columns of the
    // table.
    enum State { usual, collectingMorphs, inputAlone };
    struct Case {
        const char* what;
        float x, y;  // 0 to 1 within the strip
        HelpLine inState[3];
    };
    // Read a row from left to right by state: the lower meter answers for the output, then not at
    // all while morphs are collected, then for the input when that is shown alone.
    constexpr Case cases[] = {
        { "mark", 0.03f, 0.5f, { about, about, about } },
        { "globe", 0.095f, 0.5f, { website, website, website } },
        { "section", 0.14f, 0.5f, { none, none, none } },
        { "star", 0.186f, 0.5f, { favourite, favourite, favourite } },
        { "die", 0.207f, 0.5f, { randomPreset, randomPreset, randomPreset } },
        { "name", 0.31f, 0.5f, { presetList, presetList, presetList } },
        { "save", 0.408f, 0.5f, { save, addMorph, save } },  // the row of the new morph lies over it
        { "undo", 0.444f, 0.5f, { undo, addMorph, undo } },
        { "redo", 0.484f, 0.5f, { redo, none, redo } },
        { "upper meter", 0.7f, 0.2f, { inputMeter, none, inputMeter } },
        { "lower meter", 0.7f, 0.8f, { outputMeter, none, inputMeter } },
        { "end of the meter", 0.81f, 0.2f, { inputMeter, createMorph, inputMeter } },
        { "lock", 0.86f, 0.5f, { lock, lock, lock } },
        { "learn", 0.9f, 0.5f, { midiLearn, midiLearn, midiLearn } },
        { "help", 0.94f, 0.5f, { help, help, help } },
        { "settings", 0.98f, 0.5f, { settings, settings, settings } },
    };
    test::WindowRig rig;
    // The height follows the width, so 1056 gives a strip of 42 pixels and 499 one of 20. Places
    // are given as fractions to hit the same parts at each size.
    for (const int width : { 499, 1056, 2112 })
        for (const State state : { usual, collectingMorphs, inputAlone }) {
            // Declared before the panel, so that it is still there when the panel goes. It
            // receives the help line that the test reads.
            test::Listener parent;
            KELO_GUI_PRESET panel(rig.context);
            parent.addAndMakeVisible(panel);
            panel.setBounds(0, 0, width, juce::roundToInt(0.0398 * width));
            if (state == inputAlone) panel.handleCommandMessage(EditorCommand::inputMeter);
            if (state == collectingMorphs) {
                panel.setLockMode(1);
                // The row needs a moment to appear.
                test::pumpUntil([&] { return !panel.meter(KELO_VUMETER::input).isVisible(); });
            }
            // The part under the pointer in the case before. It has to be left before the next one
            // is entered, as with a real mouse, or a line that is cleared on leaving would go
            // untested.
            juce::Component* left = nullptr;
            for (const Case& c : cases) {
                const juce::Point<int> place(juce::roundToInt(c.x * static_cast<float>(panel.getWidth())),
                                             juce::roundToInt(c.y * static_cast<float>(panel.getHeight())));
                // Gives the innermost visible component at the place, or the panel itself where no
                // child lies. The places must stay inside the panel, since outside it the result
                // is null.
                auto* const under = panel.getComponentAt(place);
                if (left != nullptr) left->mouseExit(test::mouseAt(*left));
                // The event needs the position within the part itself, as one component may answer
                // differently from place to place.
                under->mouseEnter(test::mouseAt(*under, under->getLocalPoint(&panel, place).toFloat()));
                test::pumpMessages();  // no later message may hide the line
                EXPECT_EQ(parent.helpLine, c.inState[state]) << c.what << ", width " << width << ", state " << state;
                left = under;
            }
        }
}

}  // namespace
}  // namespace tovex

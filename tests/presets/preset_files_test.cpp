// The list of presets, its menu, and what the browser does to files. No window is needed for any of it.

#include "engine/chain/preset_file.h"
#include "engine/dsp/toolbox/file_names.h"
#include "engine/dsp/toolbox/files.h"
#include "engine/dsp/toolbox/paths.h"
#include "gui/presets/preset_desk.h"
#include "gui/presets/preset_jobs.h"
#include "gui/presets/preset_list.h"
#include "gui/shape_editor/library/shape_library.h"
#include "gui/window/dropped_file.h"
#include "tests/support/environment.h"
#include "tests/support/full_disk.h"
#include "tests/support/message_loop.h"
#include "tests/support/temporary_home.h"

#include <gmock/gmock.h>

#ifndef _WIN32
#include <sys/stat.h>
#endif

namespace tovex {
namespace {

namespace fs = std::filesystem;
using testing::AllOf;
using testing::ElementsAre;
using testing::Field;
using testing::IsEmpty;

// Runs the list of presets and the browser's jobs on real files, then puts a desk with a scripted
// player and engine on top of them. Every test gets its own empty home folder, so what the list
// shows is exactly what the test has written. Presets carry a number as their sound, which tells
// whose content a file holds after a move, an import or a restore. The tag at the end of a file is
// watched as well, since jobs change parts of it and must leave the rest alone.
class PresetFiles : public testing::Test {
protected:
    void SetUp() override {
        // A random name keeps tests that run at the same time out of each other's files.
        home =
            juce::File::getSpecialLocation(juce::File::tempDirectory).getChildFile("tovex " + juce::Uuid().toString());
        ASSERT_TRUE(home.createDirectory().wasOk());
        Paths::moveTo(home);
        // The Linux trash follows this variable, so a test can look at what was thrown away.
        setenv("XDG_DATA_HOME", home.getChildFile("data").getFullPathName().toRawUTF8(), 1);
    }
    void TearDown() override {
        unsetenv("XDG_DATA_HOME");
        // The paths go back to the shared temporary home before this one is deleted, so they don't
        // point to a folder that has gone.
        Paths::moveTo(test::temporaryHome.folder);
        home.deleteRecursively();
    }

    /// `sound` tells presets apart.
    static std::string textOf(const juce::String& storedName, int sound = 0) {
        juce::XmlElement root("PRESET");
        root.createNewChildElement("Preset_Data")->setAttribute("SOUND", sound);
        return writePresetText(root, "ZARN Tovex", {}, "x", {}, juce::Time(2026, 1, 1, 12, 0))
                   .upToLastOccurrenceOf("(", false, false)
                   .toStdString() +
               storedName.toStdString();
    }
    // The name goes into the trailer together with its folder, as in "Stage/Haze(A00)". An
    // existing file is replaced.
    static juce::File add(const juce::String& name, const juce::String& tag = "(A00)", int sound = 0) {
        const auto file = presetFile(name);
        file.getParentDirectory().createDirectory();
        const auto text = textOf(name + tag, sound);
        EXPECT_TRUE(replaceFile(file, text.data(), text.size())) << name;
        return file;
    }
    // Gives -1 for a file that can't be read as a preset, which no test uses as a sound.
    static int soundOf(const juce::String& name) {
        const auto document = readPresetFile(presetFile(name));
        return document.root != nullptr ? document.root->getFirstChildElement()->getIntAttribute("SOUND") : -1;
    }
    static juce::String trailerOf(const juce::String& name) {
        const auto trailer = PresetTrailer::readFrom(presetFile(name));
        return trailer ? trailer->text() : juce::String("none");
    }
    // Starts with a new cache object each time, so it knows only what the cache file and the disk
    // tell it.
    static std::vector<std::string> list() {
        PresetCacheManager cache;
        cache.refresh();
        std::vector<std::string> items;
        for (const auto& item : presetItems(cache.presets, cache.presetsRoot).items)
            items.push_back(item.toStdString());
        return items;
    }

    juce::File home;
};

TEST_F(PresetFiles, TheListFollowsTheDisk) {
    EXPECT_THAT(list(), IsEmpty());
    add("warm", "(B11)");
    add("Haze (live)", "(C01)");
    add("Stage/Haze");
    add("INIT", "(A10)", 1);
    // Nine files are written but eight are listed: the INIT inside a folder is missing from the
    // list.
    add("Stage/INIT", "(A00)", 2);
    add("~Night");
    add(juce::String::fromUTF8("夜の音"));
    add(juce::String::fromUTF8("🎹 1"));
    ASSERT_TRUE(replaceFile(presetFile("notes"), juce::String("remember the milk")));
    // The order follows the name without its folder, which is why "Stage/Haze" stands before "Haze
    // (live)". A text without a trailer is listed with (F00).
    const auto expected = ElementsAre("Stage/Haze(A00)", "Haze (live)(C01)", "INIT(A10)", "notes(F00)", "warm(B11)",
                                      "~Night(A00)", "夜の音(A00)", "🎹 1(A00)");
    EXPECT_THAT(list(), expected);
    EXPECT_THAT(list(), expected) << "now from the file";

    // Whatever happens to that file, the list is right.
    const PresetCacheManager cache;
    const auto good = cache.cacheFile.loadFileAsString();
    // Broken syntax, half a file, very deep nesting, paths that leave the folder, another home,
    // and entries without a name. The list has to come out the same each time.
    for (const juce::String& content :
         { juce::String("{}"), juce::String("nonsense"), juce::String(), good.substring(0, good.length() / 2),
           juce::String::repeatedString("[", 100000), good.replace("/warm.txt", "/../../warm.txt"),
           good.replace(home.getFullPathName(), "/home/before"), good.replace("/warm.txt", "/"),
           good.replace("/warm.txt", "/.txt") }) {
        cache.cacheFile.replaceWithText(content);
        EXPECT_THAT(list(), expected) << content.substring(0, 60);
    }
    presetFile("notes").deleteFile();
    EXPECT_EQ(list().size(), 7u) << "deleted by hand";
    ASSERT_EQ(renameFile(presetFile("warm"), presetFile("Air"), false), Renamed::done);
    EXPECT_EQ(list().front(), "Air(B11)") << "renamed by hand";

    // Dates don't always tell.
    add("Aria");
    const auto now = fs::file_time_type::clock::now();
    // The cache file gets a time later than the new preset's, so comparing dates alone would miss
    // "Aria".
    fs::last_write_time(nativePath(cache.cacheFile), now);
    EXPECT_EQ(list()[1], "Aria(A00)") << "copied with the dates of the folders";
    fs::last_write_time(nativePath(cache.cacheFile), now + std::chrono::hours(1));
    // The file exists already and only its tag changes, while the cache claims to be an hour
    // ahead.
    add("Air", "(B10)");
    EXPECT_EQ(list().front(), "Air(B10)") << "after the clock was set back";
}

TEST_F(PresetFiles, AStarChangesNothingElse) {
    struct Case {
        const char *stored, *starred;
    };
    // The last digit of the tag is the star. "(live)" and "(Stage/A10)" look like tags but belong
    // to the name, so a new tag (A01) is appended after them.
    for (const Case& c : { Case{ "Haze(C10)", "Haze(C11)" }, Case{ "Haze (live)", "Haze (live)(A01)" },
                           Case{ "A(Stage/A10)", "A(Stage/A10)(A01)" } }) {
        const auto text = textOf(c.stored, 5);
        ASSERT_TRUE(replaceFile(presetFile("Haze"), text.data(), text.size()));
        EXPECT_EQ(markPreset(presetFile("Haze"), true), FileJob::done);
        EXPECT_EQ(trailerOf("Haze"), c.starred);
        EXPECT_EQ(soundOf("Haze"), 5);
    }
    EXPECT_EQ(markPreset(presetFile("Gone"), true), FileJob::missing);
    ASSERT_TRUE(replaceFile(presetFile("notes"), juce::String("remember the milk")));
    // A text that is no preset has no place for a star, so the job refuses and leaves every byte
    // as it was.
    EXPECT_EQ(markPreset(presetFile("notes"), true), FileJob::refused);
    EXPECT_EQ(presetFile("notes").loadFileAsString(), "remember the milk");
}

TEST_F(PresetFiles, AMoveAsksBeforeItReplaces) {
    add("Haze", "(B11)", 1);
    add("Stage/Haze", "(A00)", 2);
    // Without permission to replace, the job only reports that the name is taken, and both files
    // stay.
    EXPECT_EQ(movePreset(presetFile("Haze"), presetFile("Stage/Haze"), false), FileJob::taken);
    EXPECT_EQ(soundOf("Stage/Haze"), 2);
    EXPECT_EQ(movePreset(presetFile("Haze"), presetFile("Stage/Haze"), true), FileJob::done);
    EXPECT_EQ(soundOf("Stage/Haze"), 1);
    // The stored name follows the file to its new place, while the tag (B11) travels unchanged.
    EXPECT_EQ(trailerOf("Stage/Haze"), "Stage/Haze(B11)");
    EXPECT_FALSE(presetFile("Haze").exists());
    EXPECT_EQ(movePreset(presetFile("Haze"), presetFile("Other"), false), FileJob::missing);

    add("INIT", "(A10)", 3);
    // INIT is the exception among moves: it is copied, and the first file stays where it was.
    EXPECT_EQ(movePreset(presetFile("INIT"), presetFile("Stage/INIT"), false), FileJob::done);
    EXPECT_EQ(soundOf("INIT"), 3) << "each window begins with it";
    EXPECT_EQ(soundOf("Stage/INIT"), 3);
}

TEST_F(PresetFiles, InitInAPackIsACopyThatTheListShows) {
    add("INIT", "(A11)", 1);
    EXPECT_EQ(exportPack("Live", { "INIT" }, home.getChildFile("ZARN Tovex_PACK_Live.zip")).result, FileJob::done);
    // Plain "Live/INIT" would be left out of the list, so the copy gets a number. The star is
    // cleared on the way, from (A11) to (A10).
    EXPECT_THAT(list(), ElementsAre("INIT(A10)", "Live/INIT 2(A10)"));
    EXPECT_EQ(soundOf("Live/INIT 2"), 1);
}

TEST_F(PresetFiles, APackTravelsToAnotherHome) {
    add("Haze", "(B11)", 1);
    add("Old/Haze", "(C01)", 2);
    add("Live/Rain", "(A10)", 3);
    add("Keep", "(A00)", 4);
    ASSERT_TRUE(replaceFile(presetFile("Live/readme"), juce::String("play loud")));
    // The trailer is well formed but the content isn't a preset, so it is listed and yet can't be
    // packed.
    ASSERT_TRUE(replaceFile(presetFile("Broken"), juce::String("X_PRESET:AAAA:ENDBroken(A01)")));
    const auto archive = home.getChildFile("ZARN Tovex_PACK_Live.zip");

    const auto exported = exportPack("Live", { "Haze", "Old/Haze", "Broken", "Gone" }, archive);
    EXPECT_EQ(exported.result, FileJob::done);
    EXPECT_EQ(exported.leftOut, juce::StringArray("Broken", "Gone"));
    // Describes one move as it should be reported, with the stamp of the file that is now on the
    // disk. It must therefore be built after the export.
    const auto moved = [](const char* from, const char* to) {
        return AllOf(Field(&MovedPreset::from, from), Field(&MovedPreset::to, to),
                     Field(&MovedPreset::after, stampOf(presetFile(to))));
    };
    // What the folder already held comes first, then the chosen presets in their order. The second
    // "Haze" finds the name taken and becomes "Haze 2".
    EXPECT_THAT(exported.moved, ElementsAre(moved("Live/Rain", "Live/Rain"), moved("Haze", "Live/Haze"),
                                            moved("Old/Haze", "Live/Haze 2")));
    // Packed presets have lost their star: (B11) became (B10) and (C01) became (C00). What was
    // left out keeps its star, and the readme stays in the folder.
    EXPECT_THAT(list(), ElementsAre("Broken(A01)", "Live/Haze(B10)", "Live/Haze 2(C00)", "Keep(A00)", "Live/Rain(A10)",
                                    "Live/readme(F00)"));
    EXPECT_EQ(presetFile("Live/readme").loadFileAsString(), "play loud");

    const auto second = home.getChildFile("second");
    ASSERT_TRUE(second.createDirectory().wasOk());
    Paths::moveTo(second);
    add("Live/Haze", "(A11)", 77);  // the user's own
    add("Live/Rain", "(A01)", 3);   // the same sound, starred here
    // The second import meets its own results. It must give the same list again and not add
    // further copies.
    for (int round = 0; round < 2; ++round) {
        const auto imported = importPack(archive, [] { return false; });
        EXPECT_EQ(imported.errorCode, 0);
        EXPECT_EQ(imported.added, 3);
        EXPECT_TRUE(imported.damaged.isEmpty());
        // The user's "Haze" steps aside with its tag (A11), and goes to 3 because the pack brings
        // a "Haze 2" itself. "Rain" has the same sound, so only its star (A01) survives.
        EXPECT_THAT(list(), ElementsAre("Live/Haze(B00)", "Live/Haze 2(C00)", "Live/Haze 3(A11)", "Live/Rain(A01)"));
        EXPECT_EQ(soundOf("Live/Haze 3"), 77);
    }
}

TEST_F(PresetFiles, WhatAPackReplacesKeepsItsStarAndCanBeTakenBack) {
    const auto archive = home.getChildFile("ZARN Tovex_PACK_Live.zip");
    add("Haze", "(B11)", 1);
    ASSERT_EQ(exportPack("Live", { "Haze" }, archive).result, FileJob::done);
    ASSERT_TRUE(presetFile("Live/Haze").deleteFile());
    // The middle digit is 0 here, unlike the (A11) of the user's own preset in the test above.
    // This file is replaced and not set aside.
    add("Live/Haze", "(A01)", 2);  // from another pack of this name
    const auto imported = importPack(archive, [] { return false; });
    EXPECT_EQ(imported.added, 1);
    // The letter B comes from the archive and the star from the file that was replaced.
    EXPECT_THAT(list(), ElementsAre("Live/Haze(B01)"));
    EXPECT_EQ(soundOf("Live/Haze"), 1);
#if JUCE_LINUX  // other systems keep their trash out of sight
    // The replaced file is fetched out of the trash, and its sound 2 proves that nothing was
    // overwritten for good.
    ASSERT_TRUE(home.getChildFile("data/Trash/files/Haze.txt").moveFileTo(presetFile("Old")));
    EXPECT_EQ(soundOf("Old"), 2);
#endif
}

TEST_F(PresetFiles, HostileArchivesChangeNothing) {
    // The prefix is written in lower case on purpose. The folder is still recognised as "Bad".
    const auto archive = home.getChildFile("zarn tovex_pack_Bad.zip");
    const auto write = [&](std::initializer_list<std::pair<const char*, std::string>> entries) {
        juce::ZipFile::Builder builder;
        for (const auto& [name, text] : entries)
            builder.addEntry(new juce::MemoryInputStream(text.data(), text.size(), true), 9, name, juce::Time());
        juce::MemoryOutputStream bytes;
        builder.writeToStream(bytes, nullptr);
        return replaceFile(archive, bytes.getMemoryBlock());
    };
    // Folders inside the archive are dropped, so "../../Out.txt" becomes "Bad/Out" and the two
    // files named Haze end up as "Haze" and "Haze 2". The cut preset and the one whose name would
    // be ".." are reported as damaged. The other entries are passed over silently.
    ASSERT_TRUE(write({ { "../../Out.txt", textOf("x(A00)", 1) },
                        { "__MACOSX/._Haze.txt", "junk" },
                        { "a/Haze.txt", textOf("x(A11)", 2) },
                        { "b/Haze.txt", textOf("y(A00)", 3) },
                        { "Cut.txt", textOf("x(A00)").substr(0, 100) },
                        { "readme.txt", "hello" },
                        { "...txt", textOf("z(A00)", 4) },
                        { "virus.exe", "MZ" } }));
    const auto imported = importPack(archive, [] { return false; });
    EXPECT_EQ(imported.errorCode, 0);
    EXPECT_EQ(imported.damaged, juce::StringArray("Cut", ".."));
    EXPECT_THAT(list(), ElementsAre("Bad/Haze(A00)", "Bad/Haze 2(A00)", "Bad/Out(A00)"));
    EXPECT_EQ(imported.added, 3);

    ASSERT_TRUE(replaceFile(archive, juce::String("no archive")));
    // The folder of the first import is removed, so the last check of this part sees only what a
    // cancelled import leaves.
    fileIn(Paths::get(Folder::presets), "Bad").deleteRecursively();
    EXPECT_EQ(importPack(archive, [] { return false; }).errorCode, 3);
    ASSERT_TRUE(write({ { "Haze.txt", textOf("x(A00)", 2) } }));
    // The callback asks for a stop from the beginning, and then neither a preset nor the folder
    // may appear.
    EXPECT_EQ(importPack(archive, [] { return true; }).added, 0);
    EXPECT_FALSE(fileIn(Paths::get(Folder::presets), "Bad").exists()) << "nothing stays of what was given up";

    // An empty name, a name made only of dots and a missing prefix give no folder, which is told
    // by an empty string.
    for (const char* name : { "ZARN Tovex_PACK_.zip", "ZARN Tovex_PACK_...zip", "Presets.zip" })
        EXPECT_EQ(packFolderOf(home.getChildFile(name)), "") << name;
}

#ifndef _WIN32
// A host that opened one would wait for ever, since nobody writes into it.
TEST_F(PresetFiles, PipesInPlaceOfFilesAreNeverOpened) {
    const PresetCacheManager cache;
    // Makes a pipe without a writer. Opening it for reading in the usual way would block, so a
    // mistake shows up as a test that never ends.
    const auto pipe = [](const juce::File& file) {
        (void)file.getParentDirectory().createDirectory();
        EXPECT_EQ(mkfifo(file.getFullPathName().toRawUTF8(), 0600), 0);
        return file;
    };
    add("warm");
    // The cache file itself is a pipe here, so the list has to come from the folder.
    pipe(cache.cacheFile);
    EXPECT_THAT(list(), ElementsAre("warm(A00)"));

    const auto preset = pipe(presetFile("Haze"));
    EXPECT_EQ(PresetTrailer::readFrom(preset), std::nullopt);
    EXPECT_EQ(copyPreset(preset, presetFile("Copy"), false), FileJob::missing);
    EXPECT_EQ(classifyDrop({ preset.getFullPathName() }, "ZARN Tovex", false).kind, DroppedFile::nothing);
    EXPECT_EQ(importPack(pipe(home.getChildFile("ZARN Tovex_PACK_Bad.zip")), [] { return false; }).errorCode, 3);

    pipe(Paths::get(Folder::preferences).getChildFile("SORT.txt"));
    // Falls back to 0, as the order can't be read from a pipe.
    EXPECT_EQ(storedSetOrder(), 0);
}
#endif

/// A desk between a player who agrees or not and an engine that answers when the test does.
struct DeskRig : PresetDeskOwner {
    void inform(const juce::String& title, const juce::String&) override { asked.add(title); }
    // The answer is given inside the call, so the desk goes on before this returns.
    void confirm(const juce::String& title, const juce::String&, std::function<void(bool)> answer) override {
        asked.add(title);
        answer(isOk);
    }
    /// The last message of this kind that the desk has sent by now.
    template <typename Message>
    std::optional<Message> sent() {
        std::vector<CommandRecord> records;
        desk.fill_all_posts(records);
        std::optional<Message> last;
        // Later records overwrite earlier ones, so the result is the newest message of the type,
        // or nothing if there was none.
        for (const auto& record : records)
            if (const auto* const message = record->as<Message>()) last = *message;
        return last;
    }
    /// All work on files that is asked for now, and what follows from it.
    void settle() {
        // A finished job may lead to another one. An empty job is therefore sent through the
        // worker three times, and each round waits for its completion message.
        for (int round = 0; round < 3; ++round) {
            bool isDone = false;
            files.run(
                desk, [] {}, [&] { isDone = true; });
            ASSERT_TRUE(test::pumpUntil([&] { return isDone; }));
        }
    }

    // Declared first, so JUCE is running before the worker and the desk are built and until both
    // are gone.
    const juce::ScopedJuceInitialiser_GUI juceIsRunning;
    bool isOk = false;
    juce::StringArray asked;
    FileWorker files;
    // The desk refers to the worker, so it comes after it and is destroyed before it.
    PresetDesk desk{ *this, files };
};

TEST_F(PresetFiles, ADeskReplacesNothingWithoutAsking) {
    // Both ways of filing a preset go through the same check, each with files and a desk of its
    // own.
    struct Case {
        const char* what;
        void (*act)(PresetDesk& desk);
    };
    const Case cases[] = {
        { "move", [](PresetDesk& desk) { desk.moveCurrentTo("Stage"); } },
        { "drop", [](PresetDesk& desk) { desk.importPreset(presetFile("Haze"), "Stage"); } },
    };
    for (const Case& c : cases) {
        add("Haze", "(A00)", 1);
        add("Stage/Haze", "(A00)", 2);
        DeskRig rig;
        rig.desk.restore({ .name = "Haze" });
        // The player first refuses and then agrees. The target keeps sound 2 after the first
        // answer and has sound 1 after the second.
        for (const bool isOk : { false, true }) {
            rig.isOk = isOk;
            c.act(rig.desk);
            rig.settle();
            EXPECT_EQ(soundOf("Stage/Haze"), isOk ? 1 : 2) << c.what;
        }
        EXPECT_EQ(rig.asked.joinIntoString(","), "Replace Preset ?,Replace Preset ?") << c.what;
    }

    // Only the engine can tell whether a name is taken when it saves.
    DeskRig rig;
    rig.isOk = true;
    rig.desk.saveAs("Haze", "Stage");
    rig.settle();
    const auto first = rig.sent<command::SavePreset>();
    // The first command doesn't allow replacing, since nobody has been asked yet.
    ASSERT_TRUE(first && !first->mayReplace);
    // The answer carries the ticket of the save it belongs to. Only then does the question appear,
    // and agreeing to it sends the save again with permission.
    rig.desk.saveAnswered(report::PresetNotSaved{ .ticket = first->ticket, .isTaken = true });
    rig.settle();
    const auto second = rig.sent<command::SavePreset>();
    ASSERT_TRUE(second && second->mayReplace);
    EXPECT_EQ(rig.asked.joinIntoString(","), "Replace Preset ?");
}

TEST_F(PresetFiles, ADeskHearsWhatBecameOfASaveHoweverLongItTook) {
    add("INIT", "(A00)");
    DeskRig rig;
    rig.desk.saveAs("Haze", {});
    rig.settle();
    const auto save = rig.sent<command::SavePreset>();
    ASSERT_TRUE(save);
    // The star is clicked while the save is still unanswered. It has to wait, because the preset
    // shown may turn out to be INIT or the new "Haze".
    rig.desk.toggleFavourite();
    rig.settle();
    // A starred tag ends in "1)", so this text is enough to recognise the star.
    EXPECT_FALSE(trailerOf("INIT").contains("1)")) << "it may belong to the new file";
    // The player refuses to replace, as the flag is false. INIT is still the current preset, and
    // the waiting star now goes to it.
    rig.desk.saveAnswered(report::PresetNotSaved{ .ticket = save->ticket, .isTaken = true });
    EXPECT_EQ(rig.asked.joinIntoString(","), "Replace Preset ?");
    rig.settle();
    EXPECT_TRUE(trailerOf("INIT").contains("1)")) << "the player has not agreed";

    rig.desk.saveAs("Rain", {});  // its answer never comes
    rig.settle();
    rig.desk.toggleFavourite();
    rig.desk.want("INIT");
    rig.desk.loadWanted();
    // Another preset has been loaded, which also settles the question of the save. The waiting
    // click takes the star from INIT again.
    rig.desk.presetLoaded({ .ticket = rig.sent<command::LoadPreset>()->ticket }, "INIT");
    rig.settle();
    EXPECT_TRUE(trailerOf("INIT").contains("0)"));
}

TEST_F(PresetFiles, ADeskHearsWhatTheLastWindowHasSaved) {
    // Two desks stand for a window that was closed while its save was running, and for the one
    // opened after it.
    DeskRig closed, rig;
    closed.desk.saveAs("Rain", {});
    closed.settle();
    // The sound number is the same as in the answers below, which lets the desk recognise that
    // they concern what it shows.
    rig.desk.restore({ .name = "Haze", .sound = 3 });
    rig.desk.exportToDesktop();
    rig.desk.saveAs("Mist", {});
    rig.settle();
    const auto answer = [&](int ticket, int sound, const char* name) {
        rig.desk.saveAnswered({ report::PresetSaved{ .ticket = ticket, .sound = sound }, CommandText(name) });
        return rig.desk.currentPreset().name;
    };
    // The ticket is from the other desk, but the sound is the one shown here, so the desk takes
    // over the name "Rain".
    EXPECT_EQ(answer(closed.sent<command::SavePreset>()->ticket, 3, "Rain"), "Rain");
    EXPECT_TRUE(rig.desk.isBusy()) << "its own save isn't answered yet";
    // The answer with its own ticket ends the waiting and gives the preset its last name.
    EXPECT_EQ(answer(rig.sent<command::SavePreset>()->ticket, 3, "Mist"), "Mist");
    EXPECT_FALSE(rig.desk.isBusy());
}

#ifndef _WIN32
TEST_F(PresetFiles, ARestoreWithoutRoomChangesNothing) {
    add("Haze", "(A10)", 1);
    add("Stage/Rain", "(A10)", 2);
    add("Bass Factory", "(A00)", 3);
    DeskRig rig;
    rig.isOk = true;
    rig.desk.restoreFactoryPresets();
    rig.settle();
    // The old presets have been put aside before the engine is asked to install, so the list is
    // empty at this moment.
    ASSERT_TRUE(rig.sent<command::InstallFactoryPresets>());
    EXPECT_THAT(list(), IsEmpty());
    add("Bass Factory", "(A00)", 3);  // the disk was full after this one
    {
        // The limit holds only within this block, while the desk learns of the installation and
        // has to undo it.
        const test::FullDisk fullDisk(10);
        rig.desk.presetsInstalled(50);
        rig.settle();
    }
    // The player's presets are back. "Bass Factory" existed before and was also installed, and it
    // must appear once only.
    EXPECT_THAT(list(), ElementsAre("Bass Factory(A00)", "Haze(A10)", "Stage/Rain(A10)"));
    // The folder with the old presets must not stay behind once its content has been returned.
    EXPECT_EQ(Paths::get(Folder::plugin).getNumberOfChildFiles(juce::File::findDirectories, "Replaced*"), 0);
    EXPECT_EQ(rig.asked.joinIntoString(","), "Restore Factory Presets ?,Couldn't Restore Presets");
}
#endif

TEST_F(PresetFiles, ARestoreThatWasCutOffKeepsThePresetsWhateverTheClockSays) {
    constexpr juce::int64 yearMs = 31536000000;
    // The folder's name ends in a time, here 365 days before and after now. Neither may make it
    // look too old or not yet due.
    for (const juce::int64 offset : { -yearMs, yearMs }) {
        presetFile("Haze").getParentDirectory().deleteRecursively();
        add("Haze");
        const auto name = "Replaced Presets " + juce::String(juce::Time::currentTimeMillis() + offset);
        // Renaming the whole folder leaves the disk as a restore does when it is cut off before
        // the new presets arrive.
        ASSERT_EQ(renameFile(Paths::get(Folder::presets), Paths::get(Folder::plugin).getChildFile(name), false),
                  Renamed::done);
        DeskRig rig;
        // Opening a desk is enough to find the folder and bring it back as a pack.
        rig.desk.open();
        rig.settle();
        EXPECT_THAT(list(), ElementsAre("Before Restore 1/Haze(A00)"));
    }
}

// The list shows only one INIT: a second one would be out of the player's reach.
TEST_F(PresetFiles, ADeskPutsNoSecondInitIntoAPack) {
    add("INIT", "(A00)", 1);
    add("Stage/Haze");
    DeskRig rig;
    rig.desk.restore({ .name = "INIT" });
    rig.desk.moveCurrentTo("Stage");
    rig.settle();
    // The move turned into a copy with a number. The INIT outside the pack is still there.
    EXPECT_THAT(list(), ElementsAre("Stage/Haze(A00)", "INIT(A00)", "Stage/INIT 2(A00)"));

    rig.desk.restore({ .name = "Stage/Haze" });
    // Written in another case on purpose, since "Init" and "INIT" are one file on some systems.
    rig.desk.saveAs("Init", "Stage");
    rig.desk.importPreset(presetFile("INIT"), "Stage");
    rig.settle();
    EXPECT_FALSE(presetFile("Stage/INIT").exists());
    std::vector<CommandRecord> records;
    rig.desk.fill_all_posts(records);
    // A save may have been sent or not. If it was, it must aim at the INIT outside any pack.
    for (const auto& record : records) {
        if (record->as<command::SavePreset>() == nullptr) continue;
        EXPECT_STREQ(record->text.c_str(), presetFile("INIT").getFullPathName().toRawUTF8());
    }
}

TEST_F(PresetFiles, ADeskFilesThePresetThatIsShownWhileItLoads) {
    add("Haze", "(A00)", 1);
    add("Rain", "(A00)", 2);
    add("Stage/Other");
    DeskRig rig;
    // "Haze" is shown when the test begins, and "Rain" is wanted but not loaded when the move is
    // asked for.
    rig.desk.restore({ .name = "Haze" });
    rig.desk.want("Rain");
    rig.desk.loadWanted();
    rig.desk.moveCurrentTo("Stage");
    rig.settle();
    EXPECT_EQ(soundOf("Rain"), 2) << "the engine still reads it";
    // The answer with the ticket of the load makes "Rain" current, and only then does the waiting
    // move run.
    rig.desk.presetLoaded({ .ticket = rig.sent<command::LoadPreset>()->ticket }, "Rain");
    rig.settle();
    EXPECT_EQ(soundOf("Stage/Rain"), 2);
    // The preset that was shown before the load must not have been moved in place of the wanted
    // one.
    EXPECT_EQ(soundOf("Haze"), 1);
    EXPECT_EQ(rig.desk.currentPreset().name, "Stage/Rain");
}

}  // namespace
}  // namespace tovex

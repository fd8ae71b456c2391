// Preset files: what the plug-in brings, what the user saves, and what can be wrong with a file from anywhere.

#include "engine/chain/preset_folder_lock.h"
#include "engine/dsp/toolbox/xml.h"
#include "engine/shapes/shape_files.h"
#include "resources/embedded.h"
#include "tests/plugin/editor_rig.h"
#include "tests/support/full_disk.h"

#ifndef _WIN32
#include <sys/stat.h>
#include <unistd.h>
#endif
#include <algorithm>
#include <functional>
#include <map>
#include <memory>
#include <random>
#include <set>
#include <thread>

namespace tovex {
namespace {

// The number of factory presets comes from the embedded data, not from the folder, so it is known
// before SetUp and doesn't depend on what a processor writes. Files in subfolders aren't counted,
// because getNumberOfChildFiles doesn't descend.
struct Presets : PluginTest {
    int presetCount() const { return presetFolder().getNumberOfChildFiles(juce::File::findFiles, "*.txt"); }
    const int factoryPresetCount = static_cast<int>(embedded::factoryPresets().size());
};

// The braces end the first processor before the files are changed, so the second one goes through
// a start of its own and meets a folder that is already filled.
TEST_F(Presets, AppearOnceAndAreTheUsersFromThenOn) {
    { const KELOAudioProcessor first; }
    EXPECT_EQ(presetCount(), factoryPresetCount);
    const auto edited = presetFolder().getChildFile("Keys Rain.txt"),
               removed = presetFolder().getChildFile("Wild Static.txt");
    edited.replaceWithText("mine");
    removed.deleteFile();
    // INIT is the exception among the removed files: the next start has to write it again, while
    // the other one stays away.
    presetFolder().getChildFile("INIT.txt").deleteFile();
    { const KELOAudioProcessor second; }
    EXPECT_EQ(edited.loadFileAsString(), "mine");
    EXPECT_FALSE(removed.exists());
    EXPECT_TRUE(presetFolder().getChildFile("INIT.txt").existsAsFile());
    // Exactly one folder whose name begins with Presets may be there, so a start must not leave a
    // second one beside it.
    EXPECT_EQ(home.getChildFile("ZARN Audio/ZARN Tovex").getNumberOfChildFiles(juce::File::findDirectories, "Presets*"),
              1);
}

TEST_F(Presets, ADamagedInitIsWrittenAnew) {
    { const KELOAudioProcessor first; }
    const auto init = presetFolder().getChildFile("INIT.txt"), aside = presetFolder().getChildFile("INIT.damaged");
    const auto good = init.loadFileAsString();
    // One damage is an empty file, the other a file cut after 500 characters. Making the processor
    // has to repair both, and the damaged text must be kept beside the new file.
    for (const juce::String& damage : { juce::String(), good.substring(0, 500) }) {
        init.replaceWithText(damage);
        KELOAudioProcessor plugin;
        EXPECT_EQ(init.loadFileAsString(), good);
        EXPECT_EQ(aside.loadFileAsString(), damage);
        // Without this, the copy from the first round would still lie there when the second round
        // sets its own aside.
        aside.deleteFile();
    }
}

TEST_F(Presets, RingAnswersWithoutInit) {
    ASSERT_TRUE(presetFolder().createDirectory().wasOk());
    // A folder that bears the file's name blocks it: it can't be read as a preset, nor can a file
    // of that name be made.
    ASSERT_TRUE(presetFolder().getChildFile("INIT.txt").createDirectory().wasOk());  // no INIT, and none can be written
    KELOAudioProcessor plugin;
    auto& mode = control(plugin, "Ring Mode");
    EXPECT_EQ(mode.getCurrentValueAsText(), "R");
    // The default is asked for as well as the current position, since a host may show or restore
    // it without a preset having been loaded.
    EXPECT_EQ(mode.getText(mode.getDefaultValue(), 10), "R");
}

#ifndef _WIN32
TEST_F(Presets, AFirstStartOnAFullDiskIsFinishedLater) {
    const auto folder = presetFolder();
    {
        // The limit holds until the brace closes. Locals go in reverse order, so the first
        // processor ends while the disk is still full, and the second starts without a limit.
        const test::FullDisk fullDisk(3400);  // half of the presets are larger
        const KELOAudioProcessor first;
    }
    const int written = presetCount();
    // Both bounds matter: with no file or with all of them written, the first start wouldn't have
    // been interrupted halfway and the rest of the test would show nothing.
    EXPECT_TRUE(written > 0 && written < factoryPresetCount) << written;
    // This is one of the files that did get written. The second start has to add the missing ones
    // without touching it.
    const auto edited = folder.findChildFiles(juce::File::findFiles, false, "*.txt").getFirst();
    edited.replaceWithText("mine");

    const KELOAudioProcessor second;
    EXPECT_EQ(presetCount(), factoryPresetCount);
    EXPECT_EQ(edited.loadFileAsString(), "mine");
}

TEST_F(Presets, AHomeThatCannotBeWrittenIsNoReasonToFail) {
    // Root isn't held back by permission bits, so taking away the right to write would change
    // nothing for it.
    if (geteuid() == 0)
        Paths::moveTo(juce::File("/proc/nowhere"));  // root may write everywhere else
    else
        ASSERT_EQ(chmod(home.getFullPathName().toRawUTF8(), 0500), 0);
    KELOAudioProcessor plugin;
    // Samples 40000 to 47999 are the last sixth of the second, well after the start. A tone of
    // level 0.25 has to come through there, so a processor without its files must still play.
    EXPECT_GT(render(plugin, steadyTone(1.0), {}).sound.getMagnitude(40000, 8000), 0.05f);
    // TearDown can delete the contents of the folder only when its owner may write in it again.
    chmod(home.getFullPathName().toRawUTF8(), 0700);
}

#endif
TEST_F(Presets, ComeBackAsTheyWereSaved) {
    KELOAudioProcessor author, reader;
    // The fixed seed makes a failure repeatable. Random positions differ from the defaults of the
    // reader, so a control that the file misses shows up.
    std::minstd_rand random(9);
    for (auto* const parameter : author.getParameters())
        parameter->setValue(std::uniform_real_distribution<float>(0.0f, 1.0f)(random));
    render(author, steadyTone(0.02), {});
    // The first segment ends at 0.6, 0.1, just where the second begins, so together they cover 0
    // to 1 without a gap.
    KELO_SHAPE_Store drawn;
    drawn.push_segment({ 0.0f, 0.9f, 0.3f, 0.7f, 0.6f, 0.1f });
    drawn.push_segment({ 0.6f, 0.1f, 0.5f, 0.5f, 1.0f, 1.0f });
    const SG_ID gate{ 0, 2, 0, 0 };
    // The drawn shape goes first and the diagonal second. That order is checked too, since the
    // comparison below takes the front one.
    author.fx_chain.get_SG(gate)->SG_LFO_SHAPE = { drawn, KELO_SHAPE_Store::diagonal() };

    // The colon is there on purpose. In the text it becomes a hyphen, as colons set off the parts
    // of a preset there.
    const auto file = presetFolder().getChildFile("Mine: loud.txt");
    author.presets.save(file);
    const auto text = file.loadFileAsString();
    EXPECT_TRUE(text.startsWith("ZARN Tovex_PRESET:"));
    EXPECT_TRUE(text.endsWith(":ENDMine- loud(A10)")) << text.getLastCharacters(30);

    const auto load = reader.presets.read(file);
    // ASSERT stops the test here, so a preset that wasn't read isn't applied.
    ASSERT_EQ(load->error, PresetError::none);
    load->applyTo(reader.fx_chain);
    for (const auto* const parameter : author.getParameters()) {
        const auto name = parameter->getName(64);
        const bool isUsersOwn = name == "Theme" || name == "Catch";  // colours and recordings aren't part of a sound
        EXPECT_NEAR(control(reader, name).getValue(), isUsersOwn ? 0.0f : parameter->getValue(), 0.0001f) << name;
    }
    const auto& shapes = reader.fx_chain.get_SG(gate)->SG_LFO_SHAPE;
    ASSERT_EQ(shapes.size(), 2u);
    fast_Bezier curves;
    KELO_SHAPE_Store loaded = shapes.front();
    // The curves are compared by their heights. Positions 0, 0.2 and 0.4 lie in the first segment,
    // 0.7 and 1 in the second, so both segments have to survive the file.
    for (const float x : { 0.0f, 0.2f, 0.4f, 0.7f, 1.0f })
        EXPECT_NEAR(loaded.get_value_at_X_Position(x, &curves), drawn.get_value_at_X_Position(x, &curves), 0.0001f)
            << x;
}

// Drawn points lie between all round numbers, so that each takes its full length in the file. What opens is limited,
// since a stranger's few kilobytes can unpack to gigabytes.
TEST_F(Presets, TheLargestThatCanBeDrawnCanBeOpened) {
    KELOAudioProcessor plugin;
    const auto controls = presetControls(plugin.fx_chain);
    const auto curves = std::ranges::count_if(controls, &PresetControl::takesShapes);
    // This guards the estimate below: if no control counted as taking shapes, the product would be
    // zero and the test would pass for nothing.
    ASSERT_GE(curves, 4);
    std::minstd_rand random(5);
    const auto anywhere = [&] { return std::uniform_real_distribution<float>(0.0f, 1.0f)(random); };
    KELO_SHAPE_Store drawn;
    // The segments go straight into the list, so their number is exactly the maximum. Their order
    // and whether they join don't matter for the size.
    for (int i = 0; i < maxShapeSegments; ++i)
        drawn.segments.push_back({ anywhere(), anywhere(), anywhere(), anywhere(), anywhere(), anywhere() });
    juce::XmlElement document("PRESET");
    writeShape(document, drawn, "SH0");
    constexpr std::size_t mostBytes = 32 << 20;
    // One full shape is measured and multiplied by the shapes of a control and the controls that
    // take them. Whoever raises maxShapeSegments or SG::maxShapes has to keep the product below 32
    // MB. The small frame of the document is counted with each shape, so that part errs on the
    // high side.
    EXPECT_LT(static_cast<std::size_t>(curves * SG::maxShapes) * xmlToBinary(document).getSize(), mostBytes);
}

TEST_F(Presets, LockedControlsStayWhereTheyAre) {
    KELOAudioProcessor author;
    for (auto* const parameter : author.getParameters())
        parameter->setValue(1.0f - 0.9f * parameter->getDefaultValue());
    render(author, steadyTone(0.02), {});
    const auto file = presetFolder().getChildFile("All Different.txt");
    author.presets.save(file);
    // One digit for each element of the face, in its order: PULSE and RATE are locked, and nothing is locked beyond the
    // end of the file.
    const auto locks = home.getChildFile("ZARN Audio/ZARN Tovex/Preferences/userlock.txt");
    locks.replaceWithText("0000000000000011");

    // For each lock mode, kept names the controls that must not move when the preset is applied.
    struct Case {
        int lockMode;
        std::set<juce::String> kept;
    };
    // Modes 0 to 2 bring their own sets, and mode 3 follows the user's file, whose last two digits
    // lock Pulse and Rate. Mix, With Host and Stay are kept in the first three modes, but not in
    // mode 3 unless the file says so.
    const Case cases[] = {
        { -1, { "Catch", "Theme" } },  // presets never hold these two
        { 0, { "Catch", "Theme", "Mix", "With Host", "Stay", "Pulse", "Rate", "Sway" } },
        { 1, { "Catch", "Theme", "Mix", "With Host", "Stay", "Talk", "Vowel", "Word", "Drive" } },
        { 2,
          { "Catch", "Theme", "Mix", "With Host", "Stay", "Sway", "Melody", "Chord", "Note", "Ring", "Pitch",
            "Ring Mode" } },
        { 3, { "Catch", "Theme", "Pulse", "Rate" } },
    };
    for (const Case& c : cases) {
        KELOAudioProcessor plugin;
        // A new processor in each case starts from the defaults, so what one case loads can't pass
        // for a kept control in the next.
        std::map<juce::String, float> before;
        for (const auto* const parameter : plugin.getParameters())
            before[parameter->getName(64)] = parameter->getValue();
        // The mode is set before the preset is read and applied, so it is in force for both steps.
        plugin.fx_chain.preset.PresetLockMode = c.lockMode;
        plugin.presets.read(file)->applyTo(plugin.fx_chain);
        std::set<juce::String> kept;
        for (const auto& [name, value] : before)
            if (std::abs(control(plugin, name).getValue() - value) < 1e-4f) kept.insert(name);
        // Comparing whole sets catches both mistakes: a locked control that moved and a free one
        // that stayed.
        EXPECT_EQ(kept, c.kept) << "lock mode " << c.lockMode;
    }

    // Without the file all elements count as locked, and asking for the locks writes a file of 256
    // ones.
    locks.deleteFile();
    for (const bool isLocked : _ZARN_get_all_lock_user()) EXPECT_TRUE(isLocked);
    EXPECT_EQ(locks.loadFileAsString(), juce::String::repeatedString("1", 256));
}

TEST_F(Presets, ASaveReportsWhatHappened) {
    KELOAudioProcessor plugin;
    struct Case {
        const char* path;
        std::multimap<int, std::string> reports;
    };
    const auto at = [&](const char* path) { return presetFolder().getChildFile(path); };
    const auto full = [&](const char* path) { return at(path).getFullPathName().toStdString(); };
    constexpr int saved = report::PresetSaved::code, added = report::PresetAdded::code,
                  notSaved = report::PresetNotSaved::code;
    // The name in the report is the path inside the preset folder without its ending, so a pack's
    // name stays in front. A file outside the folder is reported as saved, but not as added. A
    // folder that doesn't exist isn't made, and the save fails with an empty text.
    const Case cases[] = {
        { "One.txt", { { saved, "One" }, { added, full("One.txt") } } },
        { "Pack/Two.txt", { { saved, "Pack/Two" }, { added, full("Pack/Two.txt") } } },
        { "../Copy.txt", { { saved, "Copy" } } },
        { "../Missing/Three.txt", { { notSaved, "" } } },
    };
    for (const Case& c : cases) {
        plugin.presets.save(at(c.path));
        auto reports = reportsOf(plugin);
        // One block can bring reports on other matters too. They are dropped, so the comparison
        // covers just those about saving.
        std::erase_if(reports, [](const auto& report) {
            return report.first != saved && report.first != added && report.first != notSaved;
        });
        EXPECT_EQ(reports, c.reports) << c.path;
        EXPECT_EQ(at(c.path).existsAsFile(), !c.reports.contains(notSaved));
    }
}

// The next preset may play by the time the player agrees, and other saves may have been made.
TEST_F(Presets, EachQuestionKeepsItsSound) {
    KELOAudioProcessor plugin;
    plugin.editor_alive = true;
    const auto taken = presetFile("Bass Engine");
    // Sends one save and plays until its answer comes, which is handed over whole, since its
    // payload may hold the sound that was asked about.
    const auto save = [&](const juce::File& file, bool mayReplace, int sound, CommandPayload asked = {}) {
        // Reports that the last save left in the ring go first, or an old answer could be taken
        // for the new one.
        for (CommandRecord old; plugin.ring_engine_to_gui.pop(old);) old.reset();
        EXPECT_TRUE(send(plugin, { command::SavePreset{ .sound = sound, .mayReplace = mayReplace },
                                   CommandText(file.getFullPathName().toRawUTF8()), std::move(asked) }));
        for (;;) {
            render(plugin, steadyTone(0.01), {});
            for (CommandRecord report; plugin.ring_engine_to_gui.pop(report);)
                if (report->as<report::PresetSaved>() || report->as<report::PresetNotSaved>())
                    return std::move(*report);
        }
    };
    std::vector<std::pair<int, CommandPayload>> questions;
    for (const float talk : { 0.3f, 0.6f }) {
        control(plugin, "Talk").setValue(talk);
        render(plugin, steadyTone(0.01), {});
        // This number tells the sounds apart. It is noted before the save and sent with it, and
        // again with the player's answer.
        const int sound = plugin.fx_chain.editor.LOADS;
        auto answer = save(taken, false, sound);
        // The file exists and mayReplace is false, so the save is refused as taken. The payload of
        // the refusal is kept for the answer.
        ASSERT_TRUE(answer.as<report::PresetNotSaved>()->isTaken);
        questions.emplace_back(sound, std::move(answer.payload));
        // Restoring the plug-in's own state counts as loading another sound, and the save after it
        // is the other save that may come in between.
        restore(plugin, stateOf(plugin));  // another sound
        save(presetFile("Between"), true, 0);
    }
    // The questions are answered after both were asked. The first answer has to store 0.3 although
    // 0.6 was set later, and the second then replaces it in the same file. Comparing floats with
    // == works here, as both sides come from the same literal.
    for (const float talk : { 0.3f, 0.6f }) {
        auto& [sound, asked] = questions[talk == 0.3f ? 0 : 1];
        EXPECT_TRUE(save(taken, true, sound, std::move(asked)).as<report::PresetSaved>());
        EXPECT_NEAR(storedTalk("Bass Engine"), talk, 1e-4f);
    }
}

TEST_F(Presets, AnEditStaysOneWhenItsSaveFailsWhileTheSongMovesAControl) {
    KELOAudioProcessor plugin;
    // The flag is read during a visit to the gate, because the saving thread works on the same
    // chain meanwhile.
    const auto isEdited = [&] {
        const EngineGate::Visit visit(plugin.gate);
        return plugin.fx_chain.preset.isEditedByHand();
    };
    send(plugin, command::SetPresetEdited{ .isEdited = true });
    render(plugin, steadyTone(0.01), {});
    ASSERT_TRUE(isEdited());

    // While this lock is held, the save can't finish. That holds the moment open in which the edit
    // mark is already cleared but the outcome isn't known.
    auto busy = std::make_unique<PresetFolderLock>();  // another window is filing presets
    // INIT.txt exists since the processor was made and must not be replaced, so this save is bound
    // to fail once it gets the lock. The loop below waits until the save has cleared the mark.
    std::thread saving(
        [&] { EXPECT_FALSE(plugin.presets.save(presetFolder().getChildFile("INIT.txt"), { .mayReplace = false })); });
    while (isEdited()) juce::Thread::sleep(1);
    // The control moves between the clearing of the mark and the failure of the save. The mark
    // must come back all the same.
    control(plugin, "Talk").setValue(0.7f);
    render(plugin, steadyTone(0.01), {});
    // The lock has to be released before join, since the saving thread waits for it and join waits
    // for the thread.
    busy.reset();
    saving.join();
    EXPECT_TRUE(isEdited());
}

using PresetsAndWindow = EditorTest;

// Name and star always belong to the sound that plays. When loading another one fails, they stay.
TEST_F(PresetsAndWindow, TheWindowKnowsWhatSounds) {
    tell(command::InstallFactoryPresets{});
    const auto bass = presetFolder().getChildFile("Bass Engine.txt"),
               rain = presetFolder().getChildFile("Stage/Rain.txt");
    ASSERT_TRUE(rain.getParentDirectory().createDirectory().wasOk());
    ASSERT_TRUE(presetFolder().getChildFile("Keys Rain.txt").copyFileTo(rain));
    // The last digit before the closing bracket holds the star, so this makes the copy a
    // favourite. Base64 text has no brackets, so the data in front stays as it is.
    rain.replaceWithText(rain.loadFileAsString().replace("00)", "01)"));
    const auto gone = presetFolder().getChildFile("Gone.txt");

    // All commands of a case are sent before anything is played. After that, heard and isFavourite
    // must fit both the report and the chain, and answer is the code of the one report expected.
    struct Case {
        const char* what;
        std::vector<COMMAND_POST> commands;
        const char* heard;
        bool isFavourite;
        int answer;
        bool isDiskFull = false;
    };
    const auto load = [](const juce::File& file) {
        // The ticket comes back in the answer, whether the preset was loaded or not.
        return COMMAND_POST(command::LoadPreset{ .ticket = 7 }, CommandText(file.getFullPathName().toRawUTF8()));
    };
    const auto session = [] { return COMMAND_POST(command::SetAutoSave{ .isOn = true }); };
    const auto edit = [] { return COMMAND_POST(command::SetPresetEdited{ .isEdited = true }); };
    // The list is filled by moving, since an initializer list would copy the records.
    const auto commands = [](auto&&... records) {
        std::vector<COMMAND_POST> list;
        (list.push_back(std::move(records)), ...);
        return list;
    };
    // The order of the cases counts, because each one starts with the sound that the last one
    // left. The missing file leaves Stage/Rain playing. Of two loads at once the last one wins.
    // When the auto-save fails, the edited Bass Engine stays and is reported as loaded, and the
    // same commands then succeed with room on the disk.
    Case cases[] = {
        { "a favourite in a pack", commands(load(rain)), "Stage/Rain", true, report::PresetLoaded::code },
        { "a missing file", commands(load(gone)), "Stage/Rain", true, report::PresetNotLoaded::code },
        { "two at once", commands(load(gone), load(bass)), "Bass Engine", false, report::PresetLoaded::code },
#ifndef _WIN32
        { "after an auto-save that failed", commands(session(), edit(), load(rain)), "Bass Engine", false,
          report::PresetLoaded::code, true },
#endif
        { "after an auto-save", commands(session(), edit(), load(rain)), "Stage/Rain", true,
          report::PresetLoaded::code },
    };
    for (Case& c : cases) {
        for (COMMAND_POST& command : c.commands) ASSERT_TRUE(send(*plugin, std::move(command)));
#ifndef _WIN32
        // The limit belongs to this round and goes at its end, so the next case can write again.
        std::optional<test::FullDisk> fullDisk;
        if (c.isDiskFull) fullDisk.emplace(rlim_t{ 1000 });
#endif
        hear();
        play(100);  // the old sound has to fade out first
        std::vector<int> answers;
        for (const CommandRecord& report : reports) {
            const auto* const loaded = report->as<report::PresetLoaded>();
            const auto* const failed = report->as<report::PresetNotLoaded>();
            if (loaded == nullptr && failed == nullptr) continue;
            answers.push_back(report->code);
            EXPECT_EQ(loaded != nullptr ? loaded->ticket : failed->ticket, 7) << c.what;
            if (loaded == nullptr) continue;
            EXPECT_STREQ(report->text.c_str(), c.heard) << c.what;
            EXPECT_EQ(loaded->isFavourite, c.isFavourite) << c.what;
        }
        // Exactly one answer is allowed for each case. Of two loads at once, the one that was
        // overtaken gets none.
        EXPECT_EQ(answers, std::vector{ c.answer }) << c.what;
        EXPECT_STREQ(plugin->fx_chain.preset.PRESET_NAME, c.heard) << c.what;
        EXPECT_EQ(plugin->fx_chain.preset.PRESET_FAVOURITE, c.isFavourite) << c.what;
    }
}

TEST_F(Presets, FollowEachOtherWithoutAHoleOrAClick) {
    KELOAudioProcessor plugin;
    // The preset is chosen after one second, at sample 48000, and a window is 48 samples, which is
    // one millisecond.
    constexpr int rate = 48000, chosenAt = rate, window = rate / 1000;
    render(plugin, steadyTone(0.6), {});                                        // a new plug-in fades in
    for (const char* name : { "Voice Giant", "Voice Gnome", "Voice Radio" }) {  // none of them shuts the gate
        RenderSettings settings;
        settings.inRealTime = true;  // the service thread reads the file meanwhile
        // Blocks of 64 put the start of a block at sample 48000, as 48000 / 64 = 750. With a size
        // that doesn't divide it, the comparison with chosenAt below would miss the moment.
        settings.blockSizes = { 64 };
        int heardAt = 0;  // a slow disk takes its time
        std::atomic<bool> isOver{ false };
        settings.mustEnd = &isOver;
        // Runs before each block: it chooses the preset once, notes when its name first shows in
        // the chain, and ends the rendering a second later. Zero in heardAt means not yet, and the
        // 30 seconds of tone are the most that a slow disk gets.
        settings.beforeBlock = [&](double seconds) {
            const int now = juce::roundToInt(seconds * rate);
            if (now == chosenAt) choosePreset(plugin, presetFolder().getChildFile(juce::String(name) + ".txt"));
            if (heardAt == 0 && plugin.fx_chain.preset.PRESET_NAME == std::string_view(name)) heardAt = now;
            isOver = heardAt > 0 && now > heardAt + rate;
        };
        const auto sound = render(plugin, steadyTone(30.0), settings).sound;
        ASSERT_STREQ(plugin.fx_chain.preset.PRESET_NAME, name);

        int silentMs = 0, longestMs = 0;
        // Counts quiet windows in a row. A louder one sets the count back to zero, so the short
        // dips of the tone itself don't add up, and the longest run must not exceed 30 ms.
        for (int start = chosenAt; start + window < sound.getNumSamples(); start += window) {
            silentMs = sound.getMagnitude(start, window) < 0.0025f ? silentMs + 1 : 0;
            longestMs = std::max(longestMs, silentMs);
        }
        EXPECT_LE(longestMs, 30) << name;
        // The change counts as over a quarter of a second, or 12000 samples, after the new name
        // shows.
        const int settled = heardAt + rate / 4;
        // Presets differ in how steep their waves are, so there is no fixed limit for a click. The
        // steps during the change may be 1.2 times as large as the largest before or after it.
        EXPECT_LT(largestStep(sound, chosenAt, settled),
                  1.2f * std::max(largestStep(sound, 1, chosenAt), largestStep(sound, settled)))
            << name;
    }
}

TEST_F(Presets, DamagedFilesEndInTheirErrorCode) {
    const auto good = juce::String::fromUTF8(embedded::factoryPresets().front().data(),
                                             static_cast<int>(embedded::factoryPresets().front().size()));
    // Packs the bytes as the one entry of a zip archive, in base64 between the marks of a preset.
    // So a case can be sound on the outside and wrong at the innermost layer.
    const auto wrapped = [](const juce::MemoryBlock& entry) {
        juce::ZipFile::Builder builder;
        builder.addEntry(new juce::MemoryInputStream(entry, true), 9, "a.xml", juce::Time());
        juce::MemoryOutputStream archive;
        builder.writeToStream(archive, nullptr);
        return "X_PRESET:" + juce::Base64::toBase64(archive.getData(), archive.getDataSize()) + ":ENDname(A00)";
    };
    // Lays the XML out as JUCE's copyXmlToBinary does: four characters, the length in bytes, the
    // text and a closing zero. The length leaves the closing zero out.
    const auto document = [&](const juce::String& xml) {
        juce::MemoryOutputStream block;
        block.write("VC2!", 4);
        block.writeInt(static_cast<int>(xml.getNumBytesAsUTF8()));
        block << xml;
        block.writeByte(0);
        return wrapped(block.getMemoryBlock());
    };
    // Repeated text shrinks to very little in the archive, but a parser that calls itself for each
    // level would have to go 50000 deep.
    const auto nested = juce::String::repeatedString("<a>", 50000) + juce::String::repeatedString("</a>", 50000);
    juce::MemoryBlock huge;
    // 33 MB of zeroes are just above the 32 MB that the test of the largest shapes stays under.
    huge.setSize(33 << 20, true);
    struct Case {
        const char* what;
        juce::String text;
        PresetError error;
    };
    // The cases follow the way into a file: end mark, base64, archive, entry, XML and root
    // element. Each has to stop with the code of its own layer. The last one shows that the case
    // of the root's name doesn't matter.
    const Case cases[] = {
        { "whole", good, PresetError::none },
        { "a name with colons", good.replace("INIT(", "12:30:END(x)("), PresetError::none },
        { "no end", "X_PRESET:AAAA:BEGIN", PresetError::noEndMark },
        { "cut", good.substring(0, good.length() / 2), PresetError::noEndMark },
        { "no base64", "X_PRESET:!!!!:ENDname", PresetError::notBase64 },
        { "no archive", "X_PRESET:AAAAAAAA:ENDname", PresetError::emptyArchive },
        { "empty entry", wrapped({}), PresetError::emptyEntry },
        { "no XML", wrapped({ "nonsense", 8 }), PresetError::notXml },
        { "a bomb of nested elements", document("<PRESET>" + nested + "</PRESET>"), PresetError::notXml },
        { "a bomb of zeroes", wrapped(huge), PresetError::unreadableEntry },
        { "another document", document("<SONG><a/></SONG>"), PresetError::notAPreset },
        { "without data", document("<PRESET/>"), PresetError::notXml },
        { "lower case", document("<preset><a/></preset>"), PresetError::none },
    };
    for (const Case& c : cases) EXPECT_EQ(readPresetText(c.text).error, c.error) << c.what;
    // A folder in place of a file counts as no file.
    EXPECT_EQ(readPresetFile(home).error, PresetError::noFile);
    const auto tiny = home.getChildFile("tiny.txt");
    tiny.replaceWithText("123456789");
    EXPECT_EQ(readPresetFile(tiny).error, PresetError::tooShort);
    // Curves full of points make 9 MB. A file of that size is read, here up to its nonsense; a huge one isn't touched.
    const auto large = home.getChildFile("large.txt");
    // Both files hold the same nonsense. At 10 MB it is read and found not to be base64, and at 17
    // MB the answer is the one for a file that is left unread.
    for (const auto& [megabytes, error] : { std::pair(10, PresetError::notBase64), { 17, PresetError::notXml } }) {
        large.replaceWithText("X_PRESET:" + juce::String::repeatedString("!", megabytes << 20) + ":ENDname");
        EXPECT_EQ(readPresetFile(large).error, error) << megabytes;
    }
}

// Some hosts store only the positions of the controls, and restore them in a new plug-in before it plays.
TEST_F(Presets, MoveWhatTheHostHasRestored) {
    KELOAudioProcessor plugin;
    // The host's value is set before the first block, as after restoring a song.
    control(plugin, "Drive").setValue(0.9f);
    RenderSettings live;
    live.isOffline = false;
    render(plugin, steadyTone(0.1), live);
    plugin.presets.read(presetFolder().getChildFile("INIT.txt"))->applyTo(plugin.fx_chain);
    // INIT has Drive at zero, and a preset chosen after playing has to win over the 0.9 that the
    // host had set.
    EXPECT_EQ(control(plugin, "Drive").getValue(), 0.0f);
}

// The text is well-formed, but its values aren't.
TEST_F(Presets, HostileNumbersAreTamed) {
    // One processor goes through all rounds, so a bad value that stays behind in it can also show
    // in a later round.
    KELOAudioProcessor plugin;
    std::minstd_rand random(5);
    const auto presets = embedded::factoryPresets();
    for (int round = 0; round < 40; ++round) {
        const std::string_view source = presets[random() % presets.size()];
        auto root = readPresetText(juce::String::fromUTF8(source.data(), static_cast<int>(source.size()))).root;
        // Among them are words that parse as no number or as infinity, 2147483648, which is one
        // more than a 32-bit int holds, and 1e999, which is beyond a double.
        constexpr const char* hostile[] = {
            "nan", "inf", "-1", "-99999999999999999999", "2147483648", "1e999", "", "x"
        };
        // Changes about one attribute in ten, through all levels. It is a std::function because it
        // has to call itself by name.
        const std::function<void(juce::XmlElement&)> poison = [&](juce::XmlElement& element) {
            for (int i = 0; i < element.getNumAttributes(); ++i)
                if (random() % 10 == 0)
                    element.setAttribute(element.getAttributeName(i), hostile[random() % std::size(hostile)]);
            for (auto* child : element.getChildIterator()) poison(*child);
        };
        poison(*root);
        const auto load = plugin.presets.read(*root);
        // Bad numbers are no reason to refuse a preset. It loads, and the values have to be
        // brought into range.
        ASSERT_EQ(load->error, PresetError::none);
        load->applyTo(plugin.fx_chain);
        // NaN fails both comparisons, so this check catches it as well.
        for (const auto* const parameter : plugin.getParameters())
            EXPECT_TRUE(parameter->getValue() >= 0.0f && parameter->getValue() <= 1.0f) << parameter->getName(64);
        // The sound has to stay finite and below 4, so a value that passes the controls but upsets
        // the engine is noticed too.
        const auto sound = render(plugin, steadyTone(0.1), {}).sound;
        EXPECT_TRUE(isFinite(sound) && sound.getMagnitude(0, sound.getNumSamples()) < 4.0f) << "round " << round;
    }
}

}  // namespace
}  // namespace tovex

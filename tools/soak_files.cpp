// Feeds damaged and hostile files to every part of the preset browser that reads files from others: packs, presets and
// the cached list. Each must lead to an error or to presets that can be played, and nothing may change outside the
// pack's own folder.
//
// usage: tovex_soak_files COUNT [SEED]

#include "engine/chain/preset_file.h"
#include "engine/dsp/toolbox/paths.h"
#include "gui/presets/preset_cache.h"
#include "gui/presets/preset_jobs.h"
#include "plugin/plugin_processor.h"

#include <array>
#include <cstdio>
#include <random>

namespace tovex {
namespace {

// Makes one good preset and one good list at the start. Each test then damages a copy, feeds it to
// its reader and deletes it, so that the next test finds the same folder again.
class Soak {
public:
    // Paths must already point to newHome, since the folders used here are asked from there.
    Soak(const juce::File& newHome, unsigned seed) : home(newHome), random(seed) {
        const juce::ScopedJuceInitialiser_GUI juceIsRunning;
        (void)presets().createDirectory();
        (void)presets().getChildFile(".installed").create();
        {
            // In a scope of its own: the plug-in is gone before its saved preset is read back.
            KELOAudioProcessor author;
            (void)author.presets.save(presets().getChildFile("Haze.txt"));
        }
        preset = presets().getChildFile("Haze.txt").loadFileAsString().toStdString();
        PresetCacheManager cache;
        cache.rebuildCacheFromDisk();
        list = cache.cacheFile.loadFileAsString().toStdString();
        (void)cache.cacheFile.deleteFile();
        packs();  // creates the desktop folder and the files that all instances share
        // That first pack only prepared the folders, so its counts are dropped. The list of files
        // is made after it, or the files it created would look like changes.
        faults = arrived = 0;
        before = filesOutsidePack();
    }

    // Builds a pack with two entries under random names, damages most packs as a whole, imports it
    // and checks what has arrived.
    void packs() {
        // Names that climb out of the folder, that are absolute, that are no real names or that
        // Windows reserves, beside an ordinary one.
        constexpr std::array names{ "Haze.txt", "../Haze.txt",   "/tmp/Haze.txt", "C:\\Haze.txt",
                                    "..",       "a/../../b.txt", "..\\..\\b.txt", ".txt",
                                    "INIT.txt", "con.txt",       "~x.txt" };
        juce::ZipFile::Builder builder;
        for (int i = 0; i < 2; ++i) {
            // The first entry is whole and the second damaged, so one pack can bring both kinds.
            const auto text = i == 0 ? preset : damaged(preset);
            // The stream has to copy the text (the last true), because the builder reads it only
            // when the archive is written, after text is gone.
            builder.addEntry(new juce::MemoryInputStream(text.data(), text.size(), true), chance(3) == 0 ? 0 : 6,
                             names[chance(names.size())], {});
        }
        juce::MemoryOutputStream written;
        builder.writeToStream(written, nullptr);
        auto bytes = std::string(static_cast<const char*>(written.getData()), written.getDataSize());
        // One pack in eight stays whole, so that odd names also reach the importer in an archive
        // that can be read.
        if (chance(8) != 0) damage(bytes);
        // The end of this name has to match the folder in pack(), where the results are looked
        // for.
        const auto archive = Paths::desktop().getChildFile("ZARN Tovex_PACK_Soak.zip");
        (void)Paths::desktop().createDirectory();
        (void)archive.replaceWithData(bytes.data(), bytes.size());
        const auto result = importPack(archive, [] { return false; });
        (void)archive.deleteFile();
        for (const auto& file : pack().findChildFiles(juce::File::findFiles, true)) {
            expect(readPresetFile(file).error == PresetError::none, "a pack brought a damaged preset");
            ++arrived;
        }
        // An import that fails must not leave even an empty folder.
        expect(result.errorCode == 0 || !pack().exists(), "a refused pack left files behind");
        (void)pack().deleteRecursively();
        const auto now = filesOutsidePack();
        // The list is still empty during the call from the constructor, when there is nothing to
        // compare with.
        expect(now == before || before.isEmpty(), "a pack changed files outside its folder");
    }

    void text() {
        const auto file = home.getChildFile("Damaged.txt");
        const auto bytes = damaged(preset);
        (void)file.replaceWithData(bytes.data(), bytes.size());
        const auto document = readPresetFile(file);
        (void)file.deleteFile();
        // Exactly one of the two must be there. Damage may still leave a valid preset, which is
        // counted and is no fault.
        expect((document.error == PresetError::none) == (document.root != nullptr), "neither an error nor a preset");
        read += document.root != nullptr;
    }

    void cache() {
        PresetCacheManager reader;
        const auto bytes = damaged(list);
        (void)reader.cacheFile.replaceWithData(bytes.data(), bytes.size());
        // A refused list is fine. One that is accepted may only name absolute paths below the
        // preset folder.
        if (reader.loadCache())
            for (const auto& info : reader.presets)
                expect(juce::File::isAbsolutePath(info.path) && juce::File(info.path).isAChildOf(reader.presetsRoot),
                       "the list leads out of the preset folder");
        (void)reader.cacheFile.deleteFile();
    }

    int faults = 0, arrived = 0, read = 0;

private:
    static juce::File presets() { return Paths::get(Folder::presets); }
    static juce::File pack() { return presets().getChildFile("Soak"); }

    // From 0 to count - 1; count must not be 0.
    std::size_t chance(std::size_t count) { return random() % count; }
    void expect(bool holds, const char* fault) {
        if (!holds && ++faults <= 20) std::fprintf(stderr, "%s\n", fault);
    }
    // One line for each file or folder, its path followed by its size, so anything added, removed
    // or changed in length shows. Sorted, because the search promises no order.
    juce::StringArray filesOutsidePack() const {
        juce::StringArray found;
        for (const auto& file : home.findChildFiles(juce::File::findFilesAndDirectories, true))
            if (!file.isAChildOf(pack()) && file != pack())
                found.add(file.getFullPathName() + juce::String(file.isDirectory() ? 0 : file.getSize()));
        found.sort(false);
        return found;
    }

    // Damages the bytes one to four times. Bytes that have been cut down to nothing end the loop,
    // since there is no place left to choose.
    void damage(std::string& bytes) {
        for (std::size_t times = 1 + chance(4); times > 0 && !bytes.empty(); --times) {
            // The length is cut at the end of the bytes: at place 90 of 100 it is at most 10. It
            // may also be 0.
            const std::size_t at = chance(bytes.size()), length = std::min(bytes.size() - at, chance(64));
            switch (chance(6)) {
                case 0:
                    bytes.resize(at);
                    break;
                case 1:
                    bytes.insert(at, bytes.substr(chance(bytes.size()), length));
                    break;
                case 2:
                    bytes.erase(at, length);
                    break;
                case 3:
                    bytes.replace(at, length, length, static_cast<char>(chance(2) == 0 ? 0 : 0xff));
                    break;
                default:
                    // Two of the six numbers lead here, so flipping a single bit is the most
                    // frequent damage.
                    bytes[at] = static_cast<char>(bytes[at] ^ (1 << chance(8)));
            }
        }
    }
    // Works on its own copy, so the good preset and the good list stay whole.
    std::string damaged(std::string bytes) {
        damage(bytes);
        return bytes;
    }

    const juce::File home;
    std::mt19937 random;
    std::string preset, list;
    juce::StringArray before;
};

int run(int argc, char** argv) {
    const int count = argc > 1 ? std::atoi(argv[1]) : 1000;
    const auto home = juce::File::createTempFile("soak");
    if (!home.createDirectory().wasOk()) return 1;
    Paths::moveTo(home);
    Soak soak(home, argc > 2 ? static_cast<unsigned>(std::atoi(argv[2])) : 1);
    for (int i = 0; i < count; ++i) {
        // The three tests take turns: a count of 1000 gives 334 packs, 333 texts and 333 lists.
        if (i % 3 == 0) soak.packs();
        if (i % 3 == 1) soak.text();
        if (i % 3 == 2) soak.cache();
    }
    std::printf("%d files, %d faults; %d presets out of packs and %d texts were still whole\n", count, soak.faults,
                soak.arrived, soak.read);
    home.deleteRecursively();
    return soak.faults > 0 ? 1 : 0;
}

}  // namespace
}  // namespace tovex

int main(int argc, char** argv) {
    return tovex::run(argc, argv);
}

/*
 * Does the work on preset files: marking, copying, moving and deleting single ones, and exporting
 * or importing packs as archives. The jobs share one pattern: read the text, change its trailer,
 * write the result beside the target and put it in place, with the outcome returned as a FileJob.
 * Packs go through two phases. The first collects and checks the presets, and the second touches
 * the files that stand in the folders, so a cancelled import or an archive that can't be written
 * leaves those as they were.
 */
#include "gui/preset_jobs.h"

#include "engine/chain/preset_file.h"
#include "engine/dsp/archive_reader.h"
#include "engine/dsp/files.h"
#include "engine/dsp/foreign_text.h"
#include "engine/dsp/paths.h"

#include <algorithm>
#include <optional>
#include <set>

namespace tovex {
namespace {

constexpr const char* packMark = "ZARN Tovex_PACK_";

// Yields nothing for a file that is missing, larger than 16 MiB or unreadable; markPreset and
// copyPreset report each of these as missing.
std::optional<std::string> contentOf(const juce::File& file) {
    constexpr juce::int64 longestPreset = 16 << 20;
    juce::MemoryBlock data;
    if (!file.existsAsFile() || file.getSize() > longestPreset || !file.loadFileAsData(data)) return std::nullopt;
    return std::string(static_cast<const char*>(data.getData()), data.getSize());
}

/// The same preset under another name and, if given, other marks. Empty when the text isn't a preset's.
std::string renamed(const std::string& text, const juce::String& name, std::optional<PresetMarks> marks = {}) {
    auto trailer = PresetTrailer::find(text);
    if (!trailer) return {};
    trailer->name = name;
    if (marks) trailer->marks = marks;
    return trailer->writeInto(text);
}

/// The marks that presets have in packs: their group alone.
PresetMarks unmarked(const std::string& text) {
    const auto trailer = PresetTrailer::find(text);
    return { trailer && trailer->marks ? trailer->marks->group : 'A', false, false };
}

/// What sounds: everything in front of name and marks.
std::string_view soundOf(const std::string& text) {
    // The view points into text, so it is valid just as long as that string lives unchanged.
    const auto trailer = PresetTrailer::find(text);
    return std::string_view(text).substr(0, trailer ? trailer->begin : text.size());
}

bool isWhole(const std::string& text) {
    // The encoding is checked first, because fromUTF8 needs valid bytes. A preset is whole when
    // the reader finds a root in it.
    return isUtf8(text) &&
           readPresetText(juce::String::fromUTF8(text.data(), static_cast<int>(text.size()))).root != nullptr;
}

bool isInit(const juce::File& file) {
    return file.getFileNameWithoutExtension().equalsIgnoreCase("INIT");
}

FileJob asJob(Renamed result) {
    return result == Renamed::done ? FileJob::done : result == Renamed::taken ? FileJob::taken : FileJob::failed;
}

juce::File freeFile(const juce::File& wanted, const std::set<juce::File>& promised = {}) {
    auto file = wanted;
    for (int number = 2; file.exists() || promised.contains(file); ++number)
        file = fileIn(wanted.getParentDirectory(),
                      wanted.getFileNameWithoutExtension() + " " + juce::String(number) + ".txt");
    return file;
}

}  // namespace

juce::File presetFile(const juce::String& name) {
    return fileIn(Paths::get(Folder::presets), name + ".txt");
}

juce::String freePresetName(const juce::String& name) {
    return presetNameOf(freeFile(presetFile(name)));
}

FileJob markPreset(const juce::File& file, bool isFavourite) {
    // Each round stamps the file before reading it and compares again once the new text is
    // prepared. If someone saved in between, the stamps differ and the next round starts from the
    // newer text, so the old sound doesn't overwrite it. After ten such rounds the job gives up.
    for (int attempt = 0; attempt < 10; ++attempt) {
        const FileStamp stamp = stampOf(file);
        const auto text = contentOf(file);
        if (!text) return FileJob::missing;
        auto trailer = PresetTrailer::find(*text);
        if (!trailer) return FileJob::refused;
        if (!trailer->marks) trailer->marks = PresetMarks{};
        trailer->marks->isFavourite = isFavourite;
        const std::string marked = trailer->writeInto(*text);
        PreparedFile prepared(file, marked.data(), marked.size());
        if (!prepared.isWritten()) return FileJob::failed;
        if (stampOf(file) != stamp) continue;  // saved meanwhile: the new sound gets the star
        return asJob(prepared.putInPlace(true));
    }
    return FileJob::failed;
}

FileJob copyPreset(const juce::File& from, const juce::File& to, bool mayReplace) {
    const auto text = contentOf(from);
    if (!text) return FileJob::missing;
    const std::string copy = renamed(*text, presetNameOf(to));
    // A text without a trailer can't be renamed and is copied byte for byte.
    const std::string& written = copy.empty() ? *text : copy;
    return asJob(PreparedFile(to, written.data(), written.size()).putInPlace(mayReplace));
}

FileJob movePreset(const juce::File& from, const juce::File& to, bool mayReplace) {
    if (from == to) return FileJob::done;
    if (!from.existsAsFile()) return FileJob::missing;
    // INIT is copied instead of moved, so the original stays where it is. Callers that report
    // moves have to allow for this.
    if (isInit(from)) return copyPreset(from, to, mayReplace);
    const FileJob result = asJob(renameFile(from, to, mayReplace));
    // The stored name follows. It only sorts, so a full disk does no harm here.
    if (const auto text = result == FileJob::done ? contentOf(to) : std::nullopt)
        if (const auto moved = renamed(*text, presetNameOf(to)); !moved.empty())
            (void)replaceFile(to, moved.data(), moved.size());
    return result;
}

FileJob deletePreset(const juce::File& file) {
    if (!file.existsAsFile()) return FileJob::missing;
    if (moveToTrash(file)) return FileJob::done;
    // If the file vanished while the trash was tried, the result is missing and not failed.
    return file.existsAsFile() ? FileJob::failed : FileJob::missing;
}

// ------------------------------------------------------------------------------------------------ packs

juce::String packFolderOf(const juce::File& archive) {
    // What follows the mark names the folder: the mark and then Stage gives Stage, whatever stands
    // in front. Upper and lower case don't matter for finding the mark.
    const auto name = archive.getFileNameWithoutExtension();
    return name.containsIgnoreCase(packMark) ? possibleFileName(name.fromFirstOccurrenceOf(packMark, false, true))
                                             : juce::String();
}

// The presets end up in the pack's folder as well as in the archive. They are held in memory until
// the archive is written, and the moves come last.
PackExport exportPack(const juce::String& pack, const juce::StringArray& names, const juce::File& archive) {
    struct Packed {
        juce::File from, to;
        std::string text;
    };
    PackExport done;
    std::vector<Packed> presets;
    std::set<juce::File> promised;
    const auto folder = fileIn(Paths::get(Folder::presets), pack);
    const auto add = [&](const juce::File& from, const juce::File& to) {
        const auto text = contentOf(from);
        if (!text || !isWhole(*text)) return false;
        // The text gets the name of its target and loses its marks except the group, so the
        // archive doesn't carry the user's own flags.
        presets.push_back({ from, to, renamed(*text, presetNameOf(to), unmarked(*text)) });
        promised.insert(to);
        return true;
    };
    for (const auto& file : listFiles(folder, ".txt"))
        add(file, file);  // readmes and the like stay as they are, and out
    for (const auto& name : names) {
        const auto file = presetFile(name);
        // Presets that already lie in the pack's folder were added by the loop above.
        if (promised.contains(file)) continue;
        if (!add(file, freeFile(fileIn(folder, file.getFileName()), promised))) done.leftOut.add(name);
    }

    // The streams read straight from the texts in presets without copying them, so the vector must
    // not change before writeToStream is done. The builder owns the streams.
    juce::ZipFile::Builder builder;
    for (const Packed& preset : presets)
        builder.addEntry(new juce::MemoryInputStream(preset.text.data(), preset.text.size(), false), 9,
                         preset.to.getFileName(), juce::Time::getCurrentTime());
    juce::MemoryOutputStream bytes;
    builder.writeToStream(bytes, nullptr);
    folder.createDirectory();
    // Failing here comes before the first move: the presets still lie where they were.
    if (!folder.isDirectory() || !replaceFile(archive, bytes.getMemoryBlock())) {
        done.result = FileJob::failed;
        return done;
    }
    for (const Packed& preset : presets) {
        // A preset from elsewhere may not replace a file that has appeared at its target since; it
        // is left out and stays in its place. It is in the archive nonetheless.
        const FileJob moved = movePreset(preset.from, preset.to, preset.from == preset.to);
        if (moved != FileJob::done) {
            done.leftOut.add(presetNameOf(preset.from));
            continue;
        }
        (void)replaceFile(preset.to, preset.text.data(), preset.text.size());
        // An INIT was copied and still exists under its old name, so it isn't reported as moved.
        if (preset.from != preset.to && !isInit(preset.from))
            done.moved.emplace_back(presetNameOf(preset.from), presetNameOf(preset.to));
    }
    return done;
}

PackImport importPack(const juce::File& file, const std::function<bool()>& isCancelled) {
    enum { noFolder = 2, noArchive = 3, notWritten = 5 };
    PackImport done;
    const auto folder = fileIn(Paths::get(Folder::presets), packFolderOf(file));
    // Must be asked before createDirectory, so that fail removes just a folder that this import
    // has made.
    const bool isNew = !folder.exists();
    const auto fail = [&](int code) {
        if (isNew) folder.deleteFile();  // only an empty folder goes
        return PackImport{ .errorCode = code };
    };
    ArchiveReader archive(file, {});
    if (archive.entries().empty()) return fail(noArchive);
    folder.createDirectory();
    if (!folder.isDirectory()) return fail(noFolder);

    struct Arrival {
        juce::File target;
        PreparedFile content;
        FileStamp old;  // what stands there now
        bool movesOld;  // the user's own preset of this name stays beside it
    };
    std::vector<Arrival> arrivals;
    std::set<juce::File> promised;
    juce::MemoryBlock data;
    for (const auto& entry : archive.entries()) {
        // The arrivals are destroyed before fail runs, since it can remove the folder only when
        // nothing is left in it. Cancelling gives code 0.
        if (isCancelled()) return arrivals.clear(), fail(0);
        const auto name = entry.fileName();
        // Files starting with ._ and the folder __MACOSX are companions that macOS adds to
        // archives, and not presets, whatever their ending.
        if (!entry.isPlainFile || !name.endsWithIgnoreCase(".txt") || name.startsWith("._") ||
            entry.path.containsIgnoreCase("__MACOSX"))
            continue;
        const bool isRead = archive.read(entry, data);
        const std::string text(static_cast<const char*>(data.getData()), data.getSize());
        if (isRead && text.find("_PRESET:") == std::string::npos) continue;  // a readme
        const auto stem = possibleFileName(name.dropLastCharacters(4));
        // Entries that can't be read, have no usable name or don't parse are reported as damaged,
        // and the import goes on with the next.
        if (!isRead || stem.isEmpty() || !isWhole(text)) {
            done.damaged.add(name.dropLastCharacters(4));
            continue;
        }
        auto target = fileIn(folder, stem + ".txt");
        if (promised.contains(target)) target = freeFile(target, promised);  // the same name from two folders
        // The stamp is taken before the content is read, so a save in between shows up as a
        // difference in the second phase.
        const FileStamp stamp = stampOf(target);
        const auto old = contentOf(target);
        ++done.added;
        // The same sound is already there: it counts as added, but the file keeps its name and
        // marks. Importing an unchanged pack twice thus writes nothing the second time.
        if (old && soundOf(*old) == soundOf(text)) continue;
        const auto oldTrailer = old ? PresetTrailer::find(*old) : std::nullopt;
        // Presets from packs are written without this mark, so a newer edition of a pack replaces
        // them, while presets the user has saved are moved aside.
        const bool isUsers = oldTrailer && oldTrailer->marks && oldTrailer->marks->isUsers;
        const std::string arriving = renamed(text, presetNameOf(target), unmarked(text));
        arrivals.push_back({ target, PreparedFile(target, arriving.data(), arriving.size()), stamp, isUsers });
        promised.insert(target);
        if (!arrivals.back().content.isWritten()) return arrivals.clear(), fail(notWritten);
    }
    for (Arrival& arrival : arrivals) {
        // Another window may have saved here meanwhile: that stays too.
        const bool isKept = arrival.movesOld || stampOf(arrival.target) != arrival.old;
        // The old preset goes first, to a free name such as Haze 2. If that fails, the new one is
        // dropped. Replacing is allowed just where a file stood before and needn't be kept; a file
        // that turns up at the last moment stays, and the count goes down by one.
        if (isKept && movePreset(arrival.target, freeFile(arrival.target, promised), false) == FileJob::failed)
            --done.added;  // rather without the new one
        else if (arrival.content.putInPlace(arrival.old != FileStamp{} && !isKept) != Renamed::done)
            --done.added;
    }
    return done;
}

}  // namespace tovex

/*
 * Changes preset files on disk: marks, copies, moves and deletes single presets, and writes or
 * imports whole pack archives. A preset is read together with its stamp, altered in memory and
 * written to a PreparedFile; the folder lock is then held just for the swap, and a stamp that no
 * longer matches means that the file was saved in between. Export builds its archive before it
 * moves a preset, and import prepares its arrivals before it puts the first one in place. A moved
 * file is rewritten afterwards, because the preset stores its name, too.
 */
#include "gui/presets/preset_jobs.h"

#include "engine/chain/preset_file.h"
#include "engine/chain/preset_folder_lock.h"
#include "engine/dsp/toolbox/archive_reader.h"
#include "engine/dsp/toolbox/file_names.h"
#include "engine/dsp/toolbox/files.h"
#include "engine/dsp/toolbox/foreign_text.h"
#include "engine/dsp/toolbox/found_files.h"
#include "engine/dsp/toolbox/paths.h"
#include "engine/dsp/toolbox/trash.h"

#include <algorithm>
#include <optional>
#include <set>

namespace tovex {
namespace {

// Found regardless of case; what follows it in an archive's name becomes the pack's folder.
constexpr const char* packMark = "ZARN Tovex_PACK_";

struct Content {
    std::string text;
    FileStamp stamp;
};

std::optional<Content> contentOf(const juce::File& file) {
    constexpr juce::int64 longestPreset = 16 << 20;
    // The stamp is taken before the text. If the file changes between the two, the stamp is too
    // old and replaceUnchanged refuses, instead of overwriting a text that was never read.
    const FileStamp stamp = stampOf(file);
    juce::MemoryBlock data;
    if (!readFile(file, data, longestPreset)) return std::nullopt;
    return Content{ std::string(static_cast<const char*>(data.getData()), data.getSize()), stamp };
}

/// `taken`: another window has saved something else there meanwhile, which stays.
Renamed replaceUnchanged(const juce::File& file, const std::string& text, const FileStamp& known) {
    // The slow writing happens before the lock is taken. Comparing the stamp and swapping the file
    // then share one lock, so nobody else who respects it can save between the two.
    PreparedFile prepared(file, text.data(), text.size());
    if (!prepared.isWritten()) return Renamed::failed;
    const PresetFolderLock lock;
    return stampOf(file) == known ? prepared.putInPlace(true) : Renamed::taken;
}

Renamed renameInTurn(const juce::File& from, const juce::File& to, bool mayReplace) {
    const PresetFolderLock lock;
    return renameFile(from, to, mayReplace);
}

/// The same preset under another name and, if given, other marks. Empty when the text isn't a preset's.
std::string renamed(const std::string& text, const juce::String& name, std::optional<PresetMarks> marks = {}) {
    auto trailer = PresetTrailer::find(text);
    if (!trailer) return {};
    trailer->name = name;
    // Without given marks, those in the text stay as they are.
    if (marks) trailer->marks = marks;
    return trailer->writeInto(text);
}

/// In an archive a preset has only its group. In the preset folder it also stays marked as the user's own, so that no
/// import replaces it.
PresetMarks marksInPack(const std::string& text, bool isAtHome) {
    const auto trailer = PresetTrailer::find(text);
    const PresetMarks marks = trailer ? trailer->marks.value_or(PresetMarks{}) : PresetMarks{};
    return { marks.group, isAtHome && marks.isUsers, false };
}

/// The part that determines the sound: everything before name and marks.
std::string_view soundOf(const std::string& text) {
    // The view points into `text`, which must outlive it. A text without a trailer counts as sound
    // to its end.
    const auto trailer = PresetTrailer::find(text);
    return std::string_view(text).substr(0, trailer ? trailer->begin : text.size());
}

bool isWhole(const std::string& text) {
    // The encoding is checked first, because fromUTF8 expects valid UTF-8. After that, a text that
    // the parser finds no root in is refused.
    return isUtf8(text) &&
           readPresetText(juce::String::fromUTF8(text.data(), static_cast<int>(text.size()))).root != nullptr;
}

bool isInit(const juce::File& file) {
    return file.getFileNameWithoutExtension().equalsIgnoreCase("INIT");
}

FileJob asJob(Renamed result) {
    return result == Renamed::done ? FileJob::done : result == Renamed::taken ? FileJob::taken : FileJob::failed;
}

/// Updates the stored name to the file's. It is only used for sorting, so a full disk does no harm here.
void storeName(const juce::File& file) {
    const auto content = contentOf(file);
    const std::string text = content ? renamed(content->text, presetNameOf(file)) : std::string();
    // This changes the file's stamp, so callers that report a stamp must read it after this call.
    // If the file was saved meanwhile, nothing is written.
    if (!text.empty()) (void)replaceUnchanged(file, text, content->stamp);
}

}  // namespace

juce::StringArray findPackNames() {
    juce::StringArray names;
    const auto root = Paths::get(Folder::presets);
    // Only direct children of the preset folder are packs; a folder inside a pack is passed over.
    // The natural order puts "Pack 2" before "Pack 10".
    for (const auto& folder : listFolders(root))
        if (folder.getParentDirectory() == root) names.add(folder.getFileName());
    names.sortNatural();
    return names;
}

FileJob markPreset(const juce::File& file, bool isFavourite) {
    // Each attempt reads the file again, so the mark is added to what was saved last and not to an
    // old copy. After ten lost races it gives up with `failed`.
    for (int attempt = 0; attempt < 10; ++attempt) {
        const auto content = contentOf(file);
        if (!content) return FileJob::missing;
        auto trailer = PresetTrailer::find(content->text);
        if (!trailer) return FileJob::refused;
        if (!trailer->marks) trailer->marks = PresetMarks{};
        trailer->marks->isFavourite = isFavourite;
        const Renamed result = replaceUnchanged(file, trailer->writeInto(content->text), content->stamp);
        if (result != Renamed::taken) return asJob(result);  // saved meanwhile: the new sound gets the star
    }
    return FileJob::failed;
}

FileJob copyPreset(const juce::File& from, const juce::File& to, bool mayReplace) {
    const auto content = contentOf(from);
    if (!content) return FileJob::missing;
    const std::string copy = renamed(content->text, presetNameOf(to));
    // A text without a trailer can't take a new name and is copied byte for byte.
    const std::string& written = copy.empty() ? content->text : copy;
    PreparedFile prepared(to, written.data(), written.size());
    const PresetFolderLock lock;
    return asJob(prepared.putInPlace(mayReplace));
}

FileJob movePreset(const juce::File& from, const juce::File& to, bool mayReplace) {
    // Comes before the check for existence, and also keeps a preset from being renamed onto
    // itself.
    if (from == to) return FileJob::done;
    if (!from.existsAsFile()) return FileJob::missing;
    if (isInit(from)) return copyPreset(from, to, mayReplace);
    const FileJob result = asJob(renameInTurn(from, to, mayReplace));
    // The rename alone decides the result. The name is stored only once the file has its new
    // place, since it is derived from that place.
    if (result == FileJob::done) storeName(to);
    return result;
}

FileJob deletePreset(const juce::File& file) {
    if (!file.existsAsFile()) return FileJob::missing;
    if (moveToTrash(file)) return FileJob::done;
    // If the file vanished while it was on its way to the trash, that is reported as missing and
    // not as a failure.
    return file.existsAsFile() ? FileJob::failed : FileJob::missing;
}

// ------------------------------------------------------------------------------------------------ packs

juce::String packFolderOf(const juce::File& archive) {
    // "ZARN Tovex_PACK_Stage.zip" gives "Stage", passed through possibleFileName. A name without
    // the mark gives an empty string.
    const auto name = archive.getFileNameWithoutExtension();
    return name.containsIgnoreCase(packMark) ? possibleFileName(name.fromFirstOccurrenceOf(packMark, false, true))
                                             : juce::String();
}

PackExport exportPack(const juce::String& pack, const juce::StringArray& names, const juce::File& archive) {
    // `packed` is the text for the archive and `kept` the one for the pack's folder; they differ
    // in whether the user's mark survives.
    struct Packed {
        juce::File from, to;
        std::string packed, kept;
        FileStamp stamp;
    };
    PackExport done;
    std::vector<Packed> presets;
    // Targets that are already assigned, although no file may be there yet. Without them, two
    // chosen presets of the same name could get the same target.
    std::set<juce::File> promised;
    const auto folder = fileIn(Paths::get(Folder::presets), pack);
    const auto add = [&](const juce::File& from, const juce::File& to) {
        const auto content = contentOf(from);
        if (!content || !isWhole(content->text)) return false;
        const auto text = [&](bool isAtHome) {
            return renamed(content->text, presetNameOf(to), marksInPack(content->text, isAtHome));
        };
        presets.push_back({ from, to, text(false), text(true), content->stamp });
        promised.insert(to);
        return true;
    };
    for (const auto& file : listFiles(folder, ".txt"))
        add(file, file);  // readmes and the like are left out, and stay where they are
    for (const auto& name : names) {
        const auto file = presetFile(name);
        // Already collected from the pack's own folder by the loop above.
        if (promised.contains(file)) continue;
        auto target = fileIn(folder, file.getFileName());
        if (isInit(file)) promised.insert(target);  // the list shows only one INIT, so the copy gets a number
        target = freePresetFile(target, promised);
        if (!add(file, target)) done.leftOut.add(name);
    }

    juce::ZipFile::Builder builder;
    // The streams don't copy the texts but read them from `presets`, which must stay unchanged
    // until writeToStream is done. The 9 is the strongest compression.
    for (const Packed& preset : presets)
        builder.addEntry(new juce::MemoryInputStream(preset.packed.data(), preset.packed.size(), false), 9,
                         preset.to.getFileName(), juce::Time::getCurrentTime());
    juce::MemoryOutputStream bytes;
    builder.writeToStream(bytes, nullptr);
    folder.createDirectory();
    // Up to here no preset has been touched, so a failure can simply return.
    if (!folder.isDirectory() || !replaceFile(archive, bytes.getMemoryBlock())) {
        done.result = FileJob::failed;
        return done;
    }
    for (const Packed& preset : presets) {
        // INIT stays where it is and only loses its star, while a numbered copy goes to the pack.
        // Losing the star rewrites the file, so the old and new stamps are reported under the same
        // name. An INIT that is already in the pack's folder takes the usual path below.
        if (isInit(preset.from) && preset.from != preset.to) {
            if (markPreset(preset.from, false) == FileJob::done)
                done.moved.push_back({ "INIT", "INIT", preset.stamp, stampOf(preset.from) });
            (void)copyPreset(preset.from, preset.to, false);
            continue;
        }
        // The rename may not replace anything: if a file has appeared at the target meanwhile,
        // that one stays and the preset is reported as left out.
        const bool isMoved = preset.from == preset.to || renameInTurn(preset.from, preset.to, false) == Renamed::done;
        if (!isMoved) {
            done.leftOut.add(presetNameOf(preset.from));
            continue;
        }
        // A renamed file keeps its stamp.
        const bool isRewritten = replaceUnchanged(preset.to, preset.kept, preset.stamp) == Renamed::done;
        // A preset that changed its place is reported even if its text couldn't be rewritten. One
        // that stayed in place is reported only if it was rewritten, as otherwise its stamp is
        // still the old one.
        if (isRewritten || preset.from != preset.to)
            done.moved.push_back(
                { presetNameOf(preset.from), presetNameOf(preset.to), preset.stamp, stampOf(preset.to) });
    }
    return done;
}

namespace {

/// A preset from a pack, ready to be put in place.
struct Arrival {
    juce::File target;
    PreparedFile content;
    FileStamp old;  // what is there now
    bool movesOld;  // the user's own preset of this name is kept beside it
};

/// Nothing if the same sound is there already.
std::optional<Arrival> prepareArrival(const std::string& text, const juce::File& target) {
    const auto old = contentOf(target);
    // Name and marks are left out of the comparison, so a preset that was only renamed or starred
    // counts as the same.
    if (old && soundOf(old->text) == soundOf(text)) return std::nullopt;
    const auto oldTrailer = old ? PresetTrailer::find(old->text) : std::nullopt;
    const PresetMarks oldMarks = oldTrailer ? oldTrailer->marks.value_or(PresetMarks{}) : PresetMarks{};
    // The arriving preset isn't marked as the user's own, so a later import may replace it in
    // turn.
    PresetMarks marks = marksInPack(text, false);
    marks.isFavourite = oldMarks.isFavourite && !oldMarks.isUsers;  // the user's own keeps its star beside it
    const std::string arriving = renamed(text, presetNameOf(target), marks);
    return Arrival{ target, PreparedFile(target, arriving.data(), arriving.size()), old ? old->stamp : FileStamp{},
                    oldMarks.isUsers };
}

/// What another window has saved there meanwhile is kept, too. False if the existing file stays, without the new one.
bool putInPlace(Arrival& arrival, const std::set<juce::File>& promised, std::vector<MovedPreset>& movedAside) {
    const PresetFolderLock lock;
    // Kept if it was the user's own when the arrival was prepared, or if its stamp has changed
    // since, which includes a file that wasn't there at all then.
    const bool isKept = arrival.movesOld || stampOf(arrival.target) != arrival.old;
    if (arrival.target.existsAsFile() && !isKept) {
        (void)moveToTrash(arrival.target);  // it may be newer, or from another pack of this name
    } else if (arrival.target.existsAsFile()) {
        // The new name must also avoid targets of arrivals that are still waiting, or one of them
        // would find its place occupied.
        const auto aside = freePresetFile(arrival.target, promised);
        if (renameFile(arrival.target, aside, false) == Renamed::done)
            movedAside.push_back({ presetNameOf(arrival.target), presetNameOf(aside), stampOf(aside), {} });
    }
    // If a kept file couldn't be renamed, it still occupies the place, and the new one may not
    // replace it.
    return arrival.content.putInPlace(!isKept) == Renamed::done;
}

}  // namespace

PackImport importPack(const juce::File& file, const std::function<bool()>& isCancelled) {
    enum { noFolder = 2, noArchive = 3, notWritten = 5 };
    PackImport done;
    const auto folder = fileIn(Paths::get(Folder::presets), packFolderOf(file));
    // Asked before the folder is created, so that a failed import removes only a folder that it
    // may have made itself.
    const bool isNew = !folder.exists();
    const auto fail = [&](int code) {
        if (isNew) folder.deleteFile();  // deletes only an empty folder
        return PackImport{ .errorCode = code };
    };
    ArchiveReader archive(file, {});
    if (archive.entries().empty()) return fail(noArchive);
    folder.createDirectory();
    if (!folder.isDirectory()) return fail(noFolder);

    // Everything is prepared before anything is put in place, so cancelling or a full disk up to
    // then leaves the existing presets as they were.
    std::vector<Arrival> arrivals;
    std::set<juce::File> promised;
    juce::MemoryBlock data;
    for (const auto& entry : archive.entries()) {
        // The prepared contents are dropped before `fail`, which can remove the folder only when
        // it is empty. Code 0 shows no error.
        if (isCancelled()) return arrivals.clear(), fail(0);
        const auto name = entry.fileName();
        // Skips folders, other kinds of files and the companion files that macOS adds to archives.
        if (!entry.isPlainFile || !name.endsWithIgnoreCase(".txt") || name.startsWith("._") ||
            entry.path.containsIgnoreCase("__MACOSX"))
            continue;
        const bool isRead = archive.read(entry, data);
        const std::string text(static_cast<const char*>(data.getData()), data.getSize());
        // An entry that couldn't be read is not taken for a readme, but goes on to be listed as
        // damaged.
        if (isRead && text.find("_PRESET:") == std::string::npos) continue;  // a readme
        const auto stem = possibleFileName(name.dropLastCharacters(4));
        if (!isRead || stem.isEmpty() || !isWhole(text)) {
            done.damaged.add(name.dropLastCharacters(4));
            continue;
        }
        auto target = fileIn(folder, stem + ".txt");
        if (promised.contains(target)) target = freePresetFile(target, promised);  // the same name from two folders
        // Counted before the comparison, so a preset whose sound is there already counts as added,
        // too.
        ++done.added;
        auto arrival = prepareArrival(text, target);
        if (!arrival) continue;
        promised.insert(target);
        arrivals.push_back(std::move(*arrival));
        if (!arrivals.back().content.isWritten()) return arrivals.clear(), fail(notWritten);
    }
    // From here on cancelling is no longer possible. A single arrival that finds no place is taken
    // off the count and listed as damaged, and the others go on.
    for (Arrival& arrival : arrivals) {
        if (putInPlace(arrival, promised, done.moved)) continue;
        --done.added;
        done.damaged.add(arrival.target.getFileNameWithoutExtension());
    }
    for (MovedPreset& old : done.moved) {
        // The file was renamed but still stores its old name. Storing the new one changes the
        // stamp, so `after` is read last.
        storeName(presetFile(old.to));
        old.after = stampOf(presetFile(old.to));
    }
    return done;
}

}  // namespace tovex

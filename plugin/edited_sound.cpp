/*
 * Writes a copied sound to its preset's file and copes with others who write there at the same
 * time. The copy is turned into text and prepared first; then, under the folder lock, the file's
 * stamp is compared once more before the new text takes its place. A changed stamp leads to
 * another round or to a free file name. Sounds that could not be saved wait in a list for the next
 * try.
 */
#include "plugin/edited_sound.h"

#include "engine/chain/preset_automation.h"
#include "engine/chain/preset_file.h"
#include "engine/chain/preset_folder_lock.h"
#include "engine/dsp/toolbox/found_files.h"
#include "engine/dsp/toolbox/trash.h"

namespace tovex {

SoundCopy::SoundCopy(const Engine_FX_Chain& chain)
    : sound(chain.editor.LOADS),
      name(juce::String::fromUTF8(chain.preset.PRESET_NAME)),
      file(chain.preset.file),
      isFavourite(chain.preset.PRESET_FAVOURITE),
      origin(chain.preset.origin),
      snapshot(chain),
      automated(automatedSlots(chain)),
      product(juce::String::fromUTF8(chain.preset.TEMP_DEV_NAME_FOR_PRESET)) {}

std::string SoundCopy::presetText(const juce::File& target, PresetMarks marks, bool hasAutomation) const {
    juce::XmlElement root("PRESET");
    snapshot.writeTo(root, 0, false);
    // The old file is read only if there are positions to keep. If it can't be read, those of the
    // snapshot stay.
    if (!hasAutomation && !automated.empty() && root.getFirstChildElement() != nullptr)
        if (const auto before = readPresetFile(target); before.root != nullptr)
            keepPositions(*root.getFirstChildElement(), *before.root->getFirstChildElement(), automated);
    return writePresetText(root, product, presetNameOf(target), target.getFileNameWithoutExtension(), marks)
        .toStdString();
}

/// What a project's sound replaces can be taken back from the trash. The file itself never leaves its place.
static bool keepOld(const juce::File& file) {
    constexpr juce::int64 longestPreset = 16 << 20;
    juce::MemoryBlock old;
    // A false result makes saveInPlace start another round, so the file isn't replaced before its
    // old content has been copied.
    if (!readFile(file, old, longestPreset)) return false;
    const auto copy = freePresetFile(file);
    if (PreparedFile(copy, old.getData(), old.getSize()).putInPlace(false) != Renamed::done) return false;
    (void)moveToTrash(copy);  // without one it stays beside the new sound
    return true;
}

AutoSaved saveInPlace(const SoundCopy& edited) {
    const auto file = presetFile(edited.name);
    constexpr int attempts = 10;  // others may save there again and again
    for (int i = 0; i < attempts; ++i) {
        const FileStamp found = stampOf(file);
        // Only the first look counts as deleted. If the file vanishes later, a known stamp no
        // longer matches and the sound goes to a free name.
        if (found == FileStamp{} && i == 0) return { AutoSaved::missing };
        // An empty stamp in the copy means that there is nothing to compare with. The file is then
        // taken as ours, but its content is kept first.
        const bool isUnknown = edited.file == FileStamp{}, isOurs = isUnknown || found == edited.file;
        const auto target = isOurs ? file : freePresetFile(file);
        const auto text = edited.presetText(target, { 'A', true, edited.isFavourite }, false);
        PreparedFile prepared(target, text.data(), text.size());
        if (!prepared.isWritten()) break;
        if (isOurs && (isUnknown || edited.origin == Origin::project) && !keepOld(file)) continue;
        const PresetFolderLock lock;
        // Making the text takes time, so a save by others since the first look starts a new round.
        if (isOurs && stampOf(file) != found) continue;
        if (prepared.putInPlace(isOurs) == Renamed::done) return { AutoSaved::done, target, stampOf(target) };
    }
    return { AutoSaved::failed, file };
}

void LateSaves::add(std::unique_ptr<SoundCopy> edited) {
    if (!save(*edited)) unsaved.push_back(std::move(edited));
}

void LateSaves::tryAgain() {
    std::erase_if(unsaved, [this](const auto& edited) { return save(*edited); });
}

}  // namespace tovex

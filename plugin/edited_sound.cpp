#include "plugin/edited_sound.h"

#include "engine/chain/preset_automation.h"
#include "engine/chain/preset_file.h"
#include "engine/chain/preset_folder_lock.h"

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
    if (!hasAutomation && !automated.empty() && root.getFirstChildElement() != nullptr)
        if (const auto before = readPresetFile(target); before.root != nullptr)
            keepPositions(*root.getFirstChildElement(), *before.root->getFirstChildElement(), automated);
    return writePresetText(root, product, presetNameOf(target), target.getFileNameWithoutExtension(), marks)
        .toStdString();
}

AutoSaved saveInPlace(const SoundCopy& edited) {
    const auto file = presetFile(edited.name);
    constexpr int attempts = 10;  // others may save there again and again
    for (int i = 0; i < attempts; ++i) {
        const FileStamp found = stampOf(file);
        if (found == FileStamp{} && i == 0) return { AutoSaved::missing };
        const bool isUnknown = edited.file == FileStamp{}, isOurs = isUnknown || found == edited.file;
        const bool isRecoverable = isOurs && (edited.origin == Origin::project || isUnknown);
        const auto home = isOurs ? file : freePresetFile(file), target = isRecoverable ? freePresetFile(file) : home;
        const auto text = edited.presetText(home, { 'A', true, edited.isFavourite }, false);
        PreparedFile prepared(target, text.data(), text.size());
        if (!prepared.isWritten()) break;
        FileStamp stamp;  // a renamed file keeps it
        {
            const bool mayReplace = target == file;
            const PresetFolderLock lock;
            if (mayReplace && stampOf(file) != found) continue;
            if (prepared.putInPlace(mayReplace) != Renamed::done) continue;
            stamp = stampOf(target);
        }
        // The old file only makes room once the new one is safe beside it.
        const bool isMoved = isRecoverable && target != file &&
                             (moveToTrash(file) || renameFile(file, freePresetFile(file), false) == Renamed::done) &&
                             renameFile(target, file, false) == Renamed::done;
        return { AutoSaved::done, isMoved ? file : target, stamp };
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

#include "plugin/factory_presets.h"

#include "engine/chain/preset_file.h"
#include "engine/chain/preset_folder_lock.h"
#include "engine/dsp/toolbox/files.h"
#include "engine/dsp/toolbox/paths.h"
#include "resources/embedded.h"

namespace tovex {
namespace {

/// Returns how many presets are still missing from the folder.
int install(const juce::File& folder, bool onlyInit) {
    int missing = 0;
    for (const std::string_view bundled : embedded::factoryPresets()) {
        const auto text = juce::String::fromUTF8(bundled.data(), static_cast<int>(bundled.size()));
        const auto name = text.fromLastOccurrenceOf(":END", false, false).upToLastOccurrenceOf("(", false, false);
        if (onlyInit && name != "INIT") continue;
        if (const auto file = folder.getChildFile(name + ".txt"); !file.exists()) missing += !replaceFile(file, text);
    }
    return missing;
}

}  // namespace

void installFactoryPresets() {
    // Neither the folder nor a preset in it proves that all of them were installed: the disk may have been full, or a
    // host that only scanned the plug-in may have quit at once. This mark is written last and deleted with the folder.
    const auto folder = Paths::get(Folder::presets);
    const auto mark = folder.getChildFile(".installed");
    if (mark.existsAsFile()) {
        install(folder, true);
        return;
    }
    if (install(folder, false) == 0)
        (void)replaceFile(mark, juce::String("Without this file, factory presets that are missing come back.\n"));
}

bool repairInitPreset() {
    const auto file = Paths::get(Folder::presets).getChildFile("INIT.txt");
    const PresetFolderLock lock;
    if (!file.hasReadAccess() || readPresetFile(file).error == PresetError::none) return false;
    return renameFile(file, file.getSiblingFile("INIT.damaged").getNonexistentSibling(), false) == Renamed::done &&
           install(file.getParentDirectory(), true) == 0;
}

int Create_factory_presets_from_bundle(bool onlyInit) {
    return install(Paths::get(Folder::presets), onlyInit);
}

}  // namespace tovex

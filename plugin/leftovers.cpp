#include "plugin/leftovers.h"

#include "engine/chain/preferences.h"
#include "engine/dsp/toolbox/found_files.h"
#include "engine/dsp/toolbox/paths.h"
#include "engine/effects/sound_file.h"

namespace tovex {
namespace {

/// An update is unpacked next to its target folder. Earlier versions also filled a folder for presets there.
bool isWorkFolder(const juce::String& name) {
    constexpr int idDigits = 32;
    const auto id = name.fromFirstOccurrenceOf("Update ", false, false);
    return (id.length() == idDigits && id.containsOnly("0123456789abcdef")) ||
           name.matchesWildcard("Presets.*.new", false);
}

}  // namespace

void clearLeftovers() {
    for (const auto& folder : entriesOf(Paths::get(Folder::plugin)))
        if (isWorkFolder(folder.getFileName()) && folder.isDirectory() && isAbandoned(folder))
            folder.deleteRecursively();
    for (const auto& folder : listFolders(Paths::get(Folder::maker)))
        for (const auto& file : abandonedFiles(folder)) file.deleteFile();

    // Don't create a missing desktop folder just for this.
    if (!readPreference(Preference::exportFolder) &&
        !juce::File::getSpecialLocation(juce::File::userDesktopDirectory).isDirectory())
        return;
    const auto exports = Paths::exportFolder();
    recoverSounds(exports);
    for (const auto& folder : entriesOf(exports))
        if (folder.getFileName().startsWithIgnoreCase("DUV ") && folder.isDirectory()) recoverSounds(folder);
}

}  // namespace tovex

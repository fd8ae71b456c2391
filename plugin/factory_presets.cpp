#include "plugin/factory_presets.h"

#include "engine/dsp/files.h"
#include "engine/dsp/paths.h"
#include "resources/embedded.h"

namespace tovex {
namespace {

void install(const juce::File& folder, bool onlyInit) {
    for (const std::string_view bundled : embedded::factoryPresets()) {
        const auto text = juce::String::fromUTF8(bundled.data(), static_cast<int>(bundled.size()));
        const auto name = text.fromLastOccurrenceOf(":END", false, false).upToLastOccurrenceOf("(", false, false);
        if (onlyInit && name != "INIT") continue;
        if (const auto file = folder.getChildFile(name + ".txt"); !file.exists()) (void)replaceFile(file, text);
    }
}

}  // namespace

void installFactoryPresets() {
    const auto folder = Paths::get(Folder::plugin).getChildFile("Presets");
    if (folder.isDirectory()) return install(folder, true);

    // The folder appears whole. Were it filled in place, a host that only scans the plug-in and ends could leave half
    // of it, and the next start would take that for the user's choice.
    const auto beside = folder.getSiblingFile("Presets." + juce::Uuid().toString() + ".new");
    if (beside.createDirectory().failed()) return;
    install(beside, false);
    std::error_code error;
    std::filesystem::rename(nativePath(beside), nativePath(folder), error);
    if (error) beside.deleteRecursively();  // another instance was quicker
}

void Create_factory_presets_from_bundle(bool onlyInit) {
    install(Paths::get(Folder::presets), onlyInit);
}

}  // namespace tovex

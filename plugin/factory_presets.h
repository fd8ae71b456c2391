// Puts the presets that come with the plug-in into the user's folder. A file that exists is never touched.
#pragma once

namespace tovex {

/// All of them when the user has no preset folder yet; later only INIT, when it is missing.
void installFactoryPresets();
/// Writes INIT anew where its file can be read but holds no preset. The damaged one stays beside it, out of the list.
/// False when the file isn't damaged, or can't be repaired.
bool repairInitPreset();
/// Brings back every one that is missing. Returns how many could not be written.
int Create_factory_presets_from_bundle(bool onlyInit);

}  // namespace tovex

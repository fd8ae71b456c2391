// Puts the presets that come with the plug-in into the user's folder. A file that exists is never touched.
#pragma once

namespace tovex {

/// Installs all of them when the user has no preset folder yet; afterwards only INIT, if it is missing.
void installFactoryPresets();
/// Writes a new INIT if the file can be read but holds no preset. The damaged one is kept beside it under a name that
/// the preset list ignores. False if the file isn't damaged, or can't be repaired.
bool repairInitPreset();
/// Restores the missing ones, or only INIT. Returns how many could not be written.
int Create_factory_presets_from_bundle(bool onlyInit);

}  // namespace tovex

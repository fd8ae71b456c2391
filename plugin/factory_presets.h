// Puts the presets that come with the plug-in into the user's folder. A file that exists is never touched.
#pragma once

namespace tovex {

/// All of them when the user has no preset folder yet; later only INIT, when it is missing.
void installFactoryPresets();
/// Brings back every one that is missing. Returns how many could not be written.
int Create_factory_presets_from_bundle(bool onlyInit);

}  // namespace tovex

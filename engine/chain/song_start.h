// The start of a song. Nothing played before may affect it, so a bounce from the same place always sounds the same.
#pragma once

namespace tovex {

class Engine_FX_Chain;

/// Stops everything that still rings, turns or glides. The caller hides the jump in the sound. [audio]
void beginSong(Engine_FX_Chain& chain) noexcept;

}  // namespace tovex

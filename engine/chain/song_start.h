// A song that starts. What was played before has no part in it, so a bounce from one place always sounds the same.
#pragma once

namespace tovex {

class Engine_FX_Chain;

/// Nothing rings, turns or glides on. The caller hides the step. [audio]
void beginSong(Engine_FX_Chain& chain) noexcept;

}  // namespace tovex

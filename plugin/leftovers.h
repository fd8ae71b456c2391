// Cleans up what hosts that crashed or were killed have left behind in the plug-in's folders.
#pragma once

namespace tovex {

/// Removes half-written files, and recovers the recordings among them. Anything changed within the last ten minutes may
/// belong to another process and is left alone. [service thread]
void clearLeftovers();

}  // namespace tovex

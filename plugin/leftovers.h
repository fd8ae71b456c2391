// What hosts that crashed or were killed have left in the plug-in's folders.
#pragma once

namespace tovex {

/// Removes half-written files, and recovers recordings among them. Whatever has changed within ten minutes may belong
/// to another process and stays. [service thread]
void clearLeftovers();

}  // namespace tovex

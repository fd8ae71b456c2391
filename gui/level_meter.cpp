/*
 * Remembers its channel; levels and host state change nothing here.
 */
#include "gui/level_meter.h"

namespace tovex {

KELO_VUMETER::KELO_VUMETER(int newChannel) : channel(newChannel) {}
void KELO_VUMETER::setLevels(float, float) {}
void KELO_VUMETER::setHostStopped(bool) {}

}  // namespace tovex

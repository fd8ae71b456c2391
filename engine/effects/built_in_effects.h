// The built-in effects as the catalogue of effect types makes them.
#pragma once

#include "engine/effects/effect_object.h"

#include <memory>

namespace tovex {

std::unique_ptr<EffectObject> makeVolume(double sampleRate);
std::unique_ptr<EffectObject> makeRingMod(double sampleRate);

// An effect module each, behind the frame of module_effect.h.
std::unique_ptr<EffectObject> makeColorMe(double sampleRate);
std::unique_ptr<EffectObject> makeDistApf(double sampleRate);
std::unique_ptr<EffectObject> makePitchShifter(double sampleRate);

}  // namespace tovex

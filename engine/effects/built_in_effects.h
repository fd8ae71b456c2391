// The effects that are more than a module, as the catalogue of effect types makes them.
#pragma once

#include "engine/effects/effect_object.h"

#include <memory>

namespace tovex {

// Each function here makes one effect for a sample rate and hands it over as an owning pointer to
// the common EffectObject, so a caller needs no concrete class and must keep the pointer for as
// long as the effect runs. The delay, compex, Cuedeck, diode clipper and distortion classes stand
// in unnamed namespaces, which leaves these functions as the way to them. A changed rate goes to
// the finished object through set_Samplerate.
std::unique_ptr<EffectObject> makeDelay(double sampleRate);
std::unique_ptr<EffectObject> makeFlanger(double sampleRate);
std::unique_ptr<EffectObject> makePhaser(double sampleRate);
std::unique_ptr<EffectObject> makeReverb(double sampleRate);
std::unique_ptr<EffectObject> makeVolume(double sampleRate);
std::unique_ptr<EffectObject> makeRingMod(double sampleRate);
std::unique_ptr<EffectObject> makeCompex(double sampleRate);
std::unique_ptr<EffectObject> makeDiodeClipper(double sampleRate);
std::unique_ptr<EffectObject> makeMoogLpf(double sampleRate);
std::unique_ptr<EffectObject> makeBitReducer(double sampleRate);
std::unique_ptr<EffectObject> makeZiroDovi(double sampleRate);
std::unique_ptr<EffectObject> makeRerizuve(double sampleRate);
std::unique_ptr<EffectObject> makeFreezeMachine(double sampleRate);
std::unique_ptr<EffectObject> makeFilter(double sampleRate);
std::unique_ptr<EffectObject> makeDistortion(double sampleRate);
std::unique_ptr<EffectObject> makeCuedeck(double sampleRate);
std::unique_ptr<EffectObject> makeFlux(double sampleRate);
std::unique_ptr<EffectObject> makeVizizEverur(double sampleRate);
std::unique_ptr<EffectObject> makeVuvera(double sampleRate);
std::unique_ptr<EffectObject> makeDuv2(double sampleRate);

}  // namespace tovex

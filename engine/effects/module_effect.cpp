#include "engine/effects/module_effect.h"

#include "engine/effects/built_in_effects.h"
#include "engine/modules/color_me.h"
#include "engine/modules/dist_apf.h"
#include "engine/modules/pitch_shift1.h"

#include <algorithm>

namespace tovex {

ModuleEffect::ModuleEffect(Make makeModule, double sampleRate) : module(makeModule(host)) {
    lastSent.fill(-1.0f);  // no control stands there, so the first slice sends them all
    for (std::size_t i = 0; i < events.size(); ++i) eventPointers[i] = &events[i];
    set_Samplerate(sampleRate);
}

void ModuleEffect::set_Samplerate(double newSampleRate) {
    int latency = 0;
    module->reset(newSampleRate, maxSliceSamples, latency);
}

void ModuleEffect::process(SliceAudio& audio, const SlotInputs& inputs) noexcept {
    const int parameterCount = inputs.size() - 2, n = audio.n;
    const bool isOn = inputs.on(parameterCount + 1);
    const float* const heard[] = { audio.left, audio.right };
    if (!isOn && fade.fade_level == 0.0f) {
        mixSmoother.restart();
        return module->listen(heard, 2, n);
    }

    const ParamPair mix = mixSmoother.follow(inputs.pair(parameterCount), n);
    if (mix.restsAt(0.0f)) {
        // Nobody hears the switch now. The effect must still count as active when it is on, else it would never see
        // that its Dry/Wet is turned up.
        fade.fade_level = isOn ? std::max(fade.fade_level, OnOffFade::stepPerSample) : 0.0f;
        return module->listen(heard, 2, n);
    }

    input.take(audio.left, audio.right, n);
    const float* const in[] = { input.left, input.right };
    float* const out[] = { audio.left, audio.right };
    kqv::piapi::ProcInfo block;
    block.in_arr = in;
    block.out_arr = out;
    block.nbr_chn_in = block.nbr_chn_out = 2;
    block.nbr_spl = n;
    block.evt_arr = eventPointers.data();
    block.nbr_evt = collectEvents(inputs, parameterCount);
    module->process_block(block);

    mixDryWet(input, mix, audio.left, audio.right, n);
    fadeOnOff(fade, isOn, input, audio.left, audio.right, n);
}

int ModuleEffect::collectEvents(const SlotInputs& inputs, int parameterCount) noexcept {
    int count = 0;
    for (int i = 0; i < parameterCount; ++i) {
        float& last = lastSent[static_cast<std::size_t>(i)];
        if (inputs.first(i) == last) continue;
        last = inputs.first(i);
        kqv::piapi::EventTs& event = events[static_cast<std::size_t>(count++)];
        event.type = kqv::piapi::paramChange;
        event.index = i;
        event.val = last;
    }
    if (mustClear) {
        kqv::piapi::EventTs& event = events[static_cast<std::size_t>(count++)];
        event.type = kqv::piapi::resetRequest;
        event.steady = event.clear = 1;
        mustClear = false;
    }
    return count;
}

namespace {

template <class Module>
std::unique_ptr<EffectObject> makeEffect(double sampleRate) {
    const auto makeModule = [](kqv::piapi::HostInterface& host) -> std::unique_ptr<kqv::piapi::PluginInterface> {
        return std::make_unique<Module>(host);
    };
    return std::make_unique<ModuleEffect>(makeModule, sampleRate);
}

}  // namespace

std::unique_ptr<EffectObject> makeColorMe(double sampleRate) {
    return makeEffect<kqv::pi::colorme::ColorMe>(sampleRate);
}
std::unique_ptr<EffectObject> makeDistApf(double sampleRate) {
    return makeEffect<kqv::pi::distapf::DistApf>(sampleRate);
}
std::unique_ptr<EffectObject> makePitchShifter(double sampleRate) {
    return makeEffect<kqv::pi::psh1::PitchShift1>(sampleRate);
}

}  // namespace tovex

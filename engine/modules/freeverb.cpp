/*
 * Sends each side of the input through the room, band-limits both results in one go, and mixes for
 * each output its own side of the room, the other side and the dry input. `freezeLevel` moves from
 * 0 to 1 as the room freezes and governs its feedback, its damping and the entry gain together.
 * Gains run in a straight line from the last block's values, kept in `inputGain` and `lastLevels`,
 * to the current ones.
 */
#include "engine/modules/freeverb.h"

#include <algorithm>

namespace kqv::pi::fv {
namespace {

using namespace param;

// The order must match the rows of `parameters`.
enum Parameter { reflectivity, damping, levelWet, levelDry, width, mode, lowCut, highCut };

constexpr double glideSeconds = 0.01;

constexpr ParamRow parameters[] = {
    // labels, unit, scale, initial, display, group, glide
    { "Reflectivity\nReflect\nRf", "%", saturatingBelowOne(), 0.75, percent("%5.1f"), 0, glideSeconds },
    { "Damping\nDamp\nD", "%", saturatingBelowOne(), 0.5, percent("%5.1f"), 0, glideSeconds },
    { "Level Wet\nLvl Wet\nWet\nWL", "dB", pseudoLog(0.0, 4.0), 0.5, decibels("%+5.1f"), 0, glideSeconds },
    { "Level Dry\nLvl Dry\nDry\nDL", "dB", pseudoLog(0.0, 1.0), 0.75, decibels("%+5.1f"), 0, glideSeconds },
    { "Width\nW", "%", linear(0.0, 1.0), 0.5, times(100.0, "%5.1f"), 0, glideSeconds },
    { "Mode\nM", "", choice("Normal\nFreeze"), 0.0, chosenText() },
    { "Low Cut\nLow C\nLC", "Hz", logarithmic(20.0, 4000.0), 20.0, plain("%5.0f"), 0, glideSeconds },
    { "High Cut\nHigh C\nHC", "Hz", logarithmic(500.0, 20000.0), 20000.0, plain("%5.0f"), 0, glideSeconds },
};

constexpr ModuleIdentity identity{ "freeverb", "Freeverb", "reverb\nspatial", parameters, 1, 2 };

}  // namespace

FreeverbDesc::FreeverbDesc() : ModuleDesc(identity) {}
Freeverb::Freeverb(piapi::HostInterface& newHost) : EffectModule(newHost, identity) {}

void Freeverb::prepare(double newSampleRate, int maxBlockLength) {
    sampleRate = newSampleRate;
    room.set_sample_freq(sampleRate);
    for (auto* buffer : { &wet[0], &wet[1], &entering }) buffer->resize(static_cast<std::size_t>(maxBlockLength));
}

void Freeverb::update(Groups) noexcept {
    const float level = 1.5f * static_cast<float>(value(levelWet)), spread = static_cast<float>(value(width)) / 2.0f;
    // Width shares out the wet level: at 0.5 the own side gets 0.75 of it and the other 0.25; at 0
    // both get half, and at 1 the other side gets nothing.
    levels = { level * (0.5f + spread), level * (0.5f - spread), static_cast<float>(value(levelDry)) };
    band.tune(value(lowCut), value(highCut), sampleRate);
}

/// A frozen room loses nothing and lets nothing in.
void Freeverb::setRoom() noexcept {
    const float feedback = static_cast<float>(value(reflectivity)),
                highsLost = std::min(0.99f, static_cast<float>(value(damping)));
    // Halfway to frozen, a feedback of 0.75 becomes 0.875 and a damping of 0.5 becomes 0.25.
    room.set_reverb(feedback + (1.0f - feedback) * freezeLevel, highsLost * (1.0f - freezeLevel));
}

void Freeverb::clear() noexcept {
    // The room is emptied here, so the level may jump.
    freezeLevel = isOn(mode) ? 1.0f : 0.0f;
    setRoom();
    room.clear_buffers();
    band.clear_buffers();
}

void Freeverb::process(const Block& block) noexcept {
    const auto n = static_cast<std::size_t>(block.n);
    const float perSample = 1.0f / static_cast<float>(block.n);
    const float frozen = isOn(mode) ? 1.0f : 0.0f, way = static_cast<float>(block.n / (glideSeconds * sampleRate));
    // A full change takes 10 ms: 64 samples at 44100 Hz move the level by 0.145.
    freezeLevel = block.isSteady ? frozen : std::clamp(frozen, freezeLevel - way, freezeLevel + way);
    setRoom();
    const float entry = 0.03f * (1.0f - freezeLevel);
    if (block.isSteady) {
        inputGain = entry;
        lastLevels = levels;
    }
    const float entryStep = (entry - inputGain) * perSample;
    for (int side : { 0, 1 }) {
        for (std::size_t i = 0; i < n; ++i)
            entering[i] = block.in[side][i] * (inputGain + entryStep * static_cast<float>(i));
        room.process_block(side, wet[static_cast<std::size_t>(side)].data(), entering.data(), block.n);
    }
    // Stored only now, as both sides must ramp from the same start.
    inputGain = entry;

    // begin() comes before the copy, because the copy does the filtering; it is stored again so
    // that the filter's state carries over to the next block.
    band.begin(block.n, block.isSteady);
    dsp::iir::BandLimits filter = band;
    float* const both[] = { wet[0].data(), wet[1].data() };
    dsp::runBothSides(both, both, block.n, [&filter](dsp::Float4 x) { return filter.process_sample(x); });
    band = filter;

    const Levels step{ (levels.own - lastLevels.own) * perSample, (levels.other - lastLevels.other) * perSample,
                       (levels.dry - lastLevels.dry) * perSample };
    // Each output also takes the other side's wet sound, so both sides must have left the filter
    // by now.
    for (std::size_t side : { 0, 1 })
        for (std::size_t i = 0; i < n; ++i) {
            const float k = static_cast<float>(i);
            block.out[side][i] = block.in[side][i] * (lastLevels.dry + step.dry * k) +
                                 wet[side][i] * (lastLevels.own + step.own * k) +
                                 wet[1 - side][i] * (lastLevels.other + step.other * k);
        }
    lastLevels = levels;
}

}  // namespace kqv::pi::fv

/*
 * Shapes audio sample by sample, with state that carries over between blocks. DistAttract switches
 * between follow and oscillate, which share the last output; DistRandWalk averages the input over
 * one line to aim the next. Until a sample rate is set, both work as at 44.1 kHz.
 */
#include "engine/dsp/chaos.h"

#include <cmath>

namespace kqv::dsp::shape {
namespace {

constexpr float threshold = 2.0f;

}  // namespace

void DistAttract::set_sample_freq(float sample_freq) noexcept {
    rateScale = 44100.0f / sample_freq;
    levelCoef = followerCoef(1.0, sample_freq);
}

// Direction and speed can stay, because follow sets both before oscillate reads them.
void DistAttract::clear_buffers() noexcept {
    isOscillating = false;
    output = meanSquare = 0.0f;
}

float DistAttract::follow(float x) noexcept {
    const float size = std::abs(x);
    if (size < 0.001f) return x;
    // At 44.1 kHz the old output cancels out: an input of 0.25 has a pull of 0.5 and gives 0.625.
    const float pull = 1.0f - 1.0f / (4.0f * size + 1.0f), target = std::copysign(1.0f, x);
    const float next = output + ((1.0f - pull) * (x - output) + pull * (target - output)) * rateScale;
    if (size >= threshold) {
        isOscillating = true;
        direction = next < 0.0f ? 1.0f : -1.0f;
        speed = 0.0f;
    }
    return next;
}

float DistAttract::oscillate(float x, float level) noexcept {
    speed += std::copysign(1.0f / 16.0f, threshold * direction - output) * rateScale;
    // The floor keeps the limit positive, so the bounds of std::clamp stay ordered.
    const float limit = std::max(rateScale / 256.0f, fastLog2(level + 0.00001f) * 0.25f - 1.0f);
    speed = std::clamp(speed, -limit, limit);
    const float next = output + speed * rateScale;
    if (direction * next > threshold) direction = -direction;
    // An input of 2 or more can't end the swing: the output would have to exceed it yet stay below
    // 2.
    if (std::abs(next) > std::abs(x) && std::abs(next) < threshold) isOscillating = false;
    return next;
}

void DistAttract::process_block(float* dst, const float* src, int nbr_spl) noexcept {
    for (int i = 0; i < nbr_spl; ++i) {
        const float x = src[i];
        meanSquare += (x * x - meanSquare) * levelCoef;
        output = isOscillating ? oscillate(x, std::sqrt(meanSquare)) : follow(x);
        dst[i] = output;
    }
}

void DistRandWalk::clear_buffers() noexcept {
    sum = output = step = 0.0f;
    position = 0;
    length = 1;
    random.seed();
}

/// A quarter to four times the mean length, and mostly around it.
int DistRandWalk::drawLength() noexcept {
    int draws = 0;
    for (int i = 0; i < 4; ++i) draws += static_cast<int>(random() >> 15);
    const float octaves = static_cast<float>(draws - 131072) * 0x1p-16f;
    // Rounds up, so that the length, later a divisor, is at least 1.
    return -fastFloor(-fastExp2(octaves) * meanLength);
}

void DistRandWalk::process_block(float* dst, const float* src, int nbr_spl) noexcept {
    for (int i = 0; i < nbr_spl; ++i) {
        sum += src[i];
        output += step;
        dst[i] = output;
        if (++position >= length) {
            const int next = drawLength();
            // The mean needs the old length, the slope the new one: from 0 to 0.5 in 20 samples is
            // 0.025 each.
            step = (sum / static_cast<float>(length) - output) / static_cast<float>(next);
            sum = 0.0f;
            length = next;
            position = 0;
        }
    }
}

}  // namespace kqv::dsp::shape

#include "engine/dsp/comb.h"

#include <algorithm>
#include <cmath>

namespace kqv::dsp::iir {

void FilterComb::updateSize() {
    constexpr int tapsAfterFirst = 3;
    ring.set_sample_freq(1.0);
    ring.set_max_delay_time(std::ceil(sampleRate / lowestFrequency) + 2.0);
    ring.set_margins(tapsAfterFirst, tapsAfterFirst);
    ring.update_buffer_size();
    set_freq(frequency);
    clear_buffers();
}

void FilterComb::set_sample_freq(double sample_freq) {
    sampleRate = sample_freq;
    loop.limiter.set_sample_freq(sample_freq);
    updateSize();
}

void FilterComb::set_min_freq(double freq) {
    lowestFrequency = freq;
    updateSize();
}

void FilterComb::set_freq(double freq) noexcept {
    frequency = std::max(lowestFrequency, std::min(freq, sampleRate / 4.0));
    target.delay = static_cast<float>(sampleRate / frequency + 1.0);
}

void FilterComb::set_limit(float level, double seconds) noexcept {
    loop.limiter.set_level(level);
    loop.limiter.set_time(seconds);
}

void FilterComb::clear_buffers() noexcept {
    ring.clear_buffers();
    writePos = 0;
    loop.resonance.clear_buffers();
    loop.damping.clear_buffers();
    loop.limiter.clear_buffers();
    current = target;
}

FilterComb::Taps FilterComb::tapsFor(Tuning tuning) noexcept {
    // Cubic through the four samples around the wanted one, which lies u after the second.
    const int delay = -fastFloor(-tuning.delay);
    const float u = static_cast<float>(delay) - tuning.delay, g = tuning.feedback;
    const float before = u + 1.0f, after = u - 1.0f, far = u - 2.0f;
    return { delay,
             { -g * u * after * far / 6.0f, g * before * after * far / 2.0f, -g * before * u * far / 2.0f,
               g * before * u * after / 6.0f } };
}

void FilterComb::process_block(float* dst, const float* src, int nbr_spl) noexcept {
    if (nbr_spl <= 0) return;
    const float share = 1.0f / static_cast<float>(nbr_spl);
    const Tuning step{ (target.delay - current.delay) * share, (target.feedback - current.feedback) * share };
    const bool gliding = step.delay != 0.0f || step.feedback != 0.0f;
    const float* const samples = ring.get_buffer();
    const int mask = ring.get_mask();

    Loop filters = loop;  // copies, since the compiler can't keep members in registers while it writes to floats
    Tuning tuning = current;
    Taps taps = tapsFor(tuning);
    for (int i = 0; i < nbr_spl; ++i) {
        if (gliding) {
            tuning.delay += step.delay;
            tuning.feedback += step.feedback;
            taps = tapsFor(tuning);
        }
        const float* const oldest = samples + ((writePos - taps.delay) & mask);
        const auto& g = taps.gains;
        const float delayed = g[0] * oldest[0] + g[1] * oldest[1] + g[2] * oldest[2] + g[3] * oldest[3];
        const float sum = src[i] + filters.process(delayed);
        dst[i] = sum;
        ring.write_sample(writePos, sum);
        writePos = (writePos + 1) & mask;
    }
    loop = filters;
    current = target;
}

}  // namespace kqv::dsp::iir

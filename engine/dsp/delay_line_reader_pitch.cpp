#include "engine/dsp/delay_line_reader_pitch.h"

#include <algorithm>
#include <cmath>

namespace kqv::dsp::dly {

/// A reader that is faster than the writer catches up with it while it fades in and out, and starts that far behind.
double DelayLineReaderPitch::startDelay() const noexcept {
    const double catchUp = isTransposing() ? std::max(speed - 1.0, 0.0) * 2.0 * window : 0.0;
    return line->get_min_delay_time() + catchUp;
}

void DelayLineReaderPitch::clear_buffers() noexcept {
    fresh = { startDelay(), 0.0 };
    fade = 1.0;
}

void DelayLineReaderPitch::startFade() noexcept {
    const Reader next{ startDelay(), isTransposing() ? (1.0 - speed) / line->get_sample_freq() : 0.0 };
    if (!isTransposing() && fresh.step == 0.0 && fresh.delay == next.delay) return;
    fading = fresh;
    if (isTransposing()) fading.step = next.step;  // both sound at the same pitch
    fresh = next;
    fade = 0.0;
}

/// Normally one window long, shorter where the old reader would catch up with the writer before it is silent.
double DelayLineReaderPitch::fadeStep() const noexcept {
    const double rate = line->get_sample_freq(), normal = 1.0 / (window * rate);
    if (fading.step >= 0.0) return normal;
    const double samplesLeft = (fading.delay - line->get_min_delay_time()) / -fading.step;
    const double fastest = 1.0 / (shortestWindow * rate);
    return samplesLeft * fastest > 1.0 - fade ? std::max(normal, (1.0 - fade) / samplesLeft) : fastest;
}

void DelayLineReaderPitch::render(Reader& reader, float* dst, int nbr_spl, int pos_in_block) const noexcept {
    const double begin = reader.delay;
    reader.delay = std::clamp(begin + nbr_spl * reader.step, line->get_min_delay_time(), line->get_max_delay_time());
    line->read_block(dst, nbr_spl, begin, reader.delay, pos_in_block);
}

void DelayLineReaderPitch::read_data(float* dst, int nbr_spl, int pos_in_block) noexcept {
    for (int done = 0, count = 0; done < nbr_spl; done += count) {
        if (fade >= 1.0) startFade();
        count = nbr_spl - done;
        if (fade >= 1.0) {
            render(fresh, dst + done, count, pos_in_block + done);
            continue;
        }
        const double step = fadeStep();
        const int samplesLeft = std::max(1, static_cast<int>(std::lround((1.0 - fade) / step)));
        count = std::min({ count, samplesLeft, scratchLength });
        render(fresh, dst + done, count, pos_in_block + done);
        render(fading, scratch, count, pos_in_block + done);
        for (int i = 0; i < count; ++i) {
            const float x = std::min(1.0f, static_cast<float>(fade + i * step));
            float& y = dst[done + i];
            y = scratch[i] + (y - scratch[i]) * (x * x * (3.0f - 2.0f * x));
        }
        fade = count == samplesLeft ? 1.0 : fade + count * step;
    }
}

}  // namespace kqv::dsp::dly

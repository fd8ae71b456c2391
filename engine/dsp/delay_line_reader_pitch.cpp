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

double DelayLineReaderPitch::fittingLag(double delay, int pos_in_block) noexcept {
    if (leader != nullptr) return leader->lag;
    constexpr double comparedSeconds = 0.006, coarseRate = 12000.0;
    constexpr int mostSamples = 6144, mostPlaces = 512, mostCompared = 128;
    const double rate = line->get_sample_freq();
    const int step = std::max(1, static_cast<int>(rate / coarseRate));  // between the samples that are compared
    const int compared = static_cast<int>(comparedSeconds * rate) / step,
              last = static_cast<int>(longestLag * rate) / step;
    lag = 0.0;
    if ((last + compared) * step > mostSamples || last >= mostPlaces || compared > mostCompared) return lag;

    // Place 0 lies furthest back, `last` at `delay` itself.
    float samples[mostSamples], old[mostCompared], wave[mostPlaces + mostCompared];
    float products[mostPlaces] = {}, energies[mostPlaces] = {}, oldEnergy = 1e-9f;
    const DelayLineReadInterface* const lines[] = { line, otherSide };
    for (int side = 0; side < (otherSide != nullptr ? 2 : 1); ++side) {
        lines[side]->read_block(samples, compared * step, fresh.delay, fresh.delay, pos_in_block - compared * step);
        for (int i = 0; i < compared; ++i) old[i] = samples[i * step];
        const int count = (last + compared) * step;
        lines[side]->read_block(samples, count, delay, delay, pos_in_block - count);
        for (int i = 0; i < last + compared; ++i) wave[i] = samples[i * step];
        float energy = 1e-9f;
        for (int i = 0; i < compared; ++i) {
            oldEnergy += old[i] * old[i];
            energy += wave[i] * wave[i];
            for (int place = 0; place <= last; ++place) products[place] += old[i] * wave[place + i];
        }
        for (int place = 0; place <= last; ++place) {
            energies[place] += std::max(energy, 1e-9f);
            if (place < last) energy += wave[place + compared] * wave[place + compared] - wave[place] * wave[place];
        }
    }
    float highest = 0.0f;
    for (int place = 0; place <= last; ++place)
        highest = std::max(highest, products[place] /= std::sqrt(energies[place]));
    // A drum fits nowhere, and mustn't wait for it. Of the places that fit equally well the earliest is taken.
    if (highest < 0.7f * std::sqrt(oldEnergy)) return lag;
    int place = last;
    while (products[place] < 0.995f * highest || (place > 0 && products[place - 1] > products[place])) --place;
    double summit = place;  // of the parabola through three places
    if (place > 0 && place < last) {
        const float before = products[place - 1], behind = products[place + 1];
        const float bend = before - 2.0f * products[place] + behind;
        if (bend < 0.0f) summit += static_cast<double>(0.5f * (before - behind) / bend);
    }
    return lag = (last - summit) * step / rate;
}

void DelayLineReaderPitch::startFade(int pos_in_block) noexcept {
    const Reader next{ isTransposing() ? startDelay() + fittingLag(startDelay(), pos_in_block) : startDelay(),
                       isTransposing() ? (1.0 - speed) / line->get_sample_freq() : 0.0 };
    if (!isTransposing() && fresh.step == 0.0 && fresh.delay == next.delay) return;
    fading = fresh;
    if (isTransposing()) fading.step = next.step;  // both sound at the same pitch
    fresh = next;
    fade = 0.0;
}

void DelayLineReaderPitch::follow() noexcept {
    if (fade >= 1.0) return;
    fresh.step = fading.step = isTransposing() ? (1.0 - speed) / line->get_sample_freq() : 0.0;
}

/// Normally one window long, shorter where a reader would catch up with the writer before it is silent.
double DelayLineReaderPitch::fadeStep() const noexcept {
    const double rate = line->get_sample_freq(), normal = 1.0 / (window * rate);
    if (fading.step >= 0.0) return normal;
    const double shortest = line->get_min_delay_time(), fastest = 1.0 / (shortestWindow * rate);
    const double samplesLeft = std::min(fading.delay - shortest, 0.5 * (fresh.delay - shortest)) / -fading.step;
    return samplesLeft * fastest > 1.0 - fade ? std::max(normal, (1.0 - fade) / samplesLeft) : fastest;
}

void DelayLineReaderPitch::render(Reader& reader, float* dst, int nbr_spl, int pos_in_block) const noexcept {
    const double begin = reader.delay;
    reader.delay = std::clamp(begin + nbr_spl * reader.step, line->get_min_delay_time(), line->get_max_delay_time());
    line->read_block(dst, nbr_spl, begin, reader.delay, pos_in_block);
}

void DelayLineReaderPitch::read_data(float* dst, int nbr_spl, int pos_in_block) noexcept {
    follow();
    for (int done = 0, count = 0; done < nbr_spl; done += count) {
        if (fade >= 1.0) startFade(pos_in_block + done);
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

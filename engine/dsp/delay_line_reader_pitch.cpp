#include "engine/dsp/delay_line_reader_pitch.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace kqv::dsp::dly {

void DelayLineReaderPitch::clear_buffers() noexcept {
    readers[0] = { shortestDelay, 1.0 };
    count = 1;
}

double DelayLineReaderPitch::samplesLeft(const Reader& reader) const noexcept {
    return step < 0 ? static_cast<double>(reader.delay - shortestDelay) / static_cast<double>(-step)
                    : std::numeric_limits<double>::infinity();
}

bool DelayLineReaderPitch::needsReader() const noexcept {
    const Reader& newest = readers[count - 1];
    if (!isTransposing() && newest.delay == shortestDelay) return false;
    if (count == 1 || count == mostReaders) return count == 1;
    // A reader that started for a lower note can be too close to the writer to fade in and out at the new speed. One
    // that has just begun for this note has exactly two of the shortest windows, or more.
    return !isTransposing() || samplesLeft(newest) < (1.99 - newest.fade) * shortestWindow * sampleRate();
}

/// How many seconds further back than `delay` the wave continues the current sound. From any other place the two
/// readers would cancel each other while they fade, and each hand-over would pull the tone off its pitch.
double DelayLineReaderPitch::fittingLag(Delay delay, int pos_in_block) const noexcept {
    constexpr double comparedRate = 12000.0, highestRate = 1.5 * comparedRate;  // after whole numbers of samples
    constexpr int mostPlaces = static_cast<int>(longestLag * highestRate) + 1,
                  mostCompared = static_cast<int>(comparedSeconds * highestRate) + 1;
    const int stride = std::max(1, static_cast<int>(std::lround(sampleRate() / comparedRate)));
    const int compared = static_cast<int>(comparedSeconds * sampleRate()) / stride;
    const int last = static_cast<int>(longestLag * sampleRate()) / stride;  // place 0 is the furthest back

    float playing[mostCompared], wave[mostPlaces + mostCompared], fits[mostPlaces] = {}, energies[mostPlaces] = {};
    float playingEnergy = 1e-9f;
    for (const DelayLineReadInterface* line : lines) {
        const auto readPast = [&](float* dst, int length, double from) {  // every `stride`th sample up to now
            line->read_block(dst, length, from + length * (stride - 1) / sampleRate(), from, pos_in_block - length);
        };
        readPast(playing, compared, secondsOf(readers[count - 1].delay));
        readPast(wave, last + compared, secondsOf(delay));
        float energy = 0.0f;
        for (int i = 0; i < compared; ++i) {
            playingEnergy += playing[i] * playing[i];
            energy += wave[i] * wave[i];
            for (int place = 0; place <= last; ++place) fits[place] += playing[i] * wave[place + i];
        }
        for (int place = 0; place <= last; ++place) {
            energies[place] += std::max(energy, 1e-9f);
            if (place < last) energy += wave[place + compared] * wave[place + compared] - wave[place] * wave[place];
        }
    }
    for (int place = 0; place <= last; ++place) fits[place] /= std::sqrt(energies[place]);
    const auto isSummit = [&](int place) { return fits[place] >= fits[place - 1] && fits[place] >= fits[place + 1]; };
    float best = 0.0f;
    for (int place = 1; place < last; ++place)
        if (isSummit(place)) best = std::max(best, fits[place]);
    if (!(best >= 0.7f * std::sqrt(playingEnergy))) return 0.0;  // a drum fits nowhere, and mustn't wait for it

    int place = last - 1;  // the latest of the periods that fit equally well
    while (!isSummit(place) || fits[place] < 0.995f * best) --place;
    // A parabola through three places finds the summit between them.
    const float before = fits[place - 1], behind = fits[place + 1], bend = before - 2.0f * fits[place] + behind;
    const double summit = place + (bend < 0.0f ? static_cast<double>(0.5f * (before - behind) / bend) : 0.0);
    return (last - summit) * stride / sampleRate();
}

void DelayLineReaderPitch::startReader(int pos_in_block) noexcept {
    Delay delay = shortestDelay;
    if (isTransposing()) {
        // A reader that is faster than the writer catches up with it during its fades, so it starts that far behind.
        delay += delayOf(std::max(speed - 1.0, 0.0) * 2.0 * window);
        delay += delayOf(fittingLag(delay, pos_in_block));
    }
    readers[count++] = { delay, 0.0 };
}

/// What is left of a fade. It lasts one window, or less where a reader would catch up with the writer while it is
/// audible. Untransposed sound has no place where its wave fits, and starts at once.
int DelayLineReaderPitch::fadeSamples(const Reader& before, const Reader& reader) const noexcept {
    const double left = (1.0 - reader.fade) * sampleRate(), shortest = left * shortestWindow;
    const double time = isTransposing() ? std::min(samplesLeft(before), 0.5 * samplesLeft(reader)) : shortest;
    return std::max(1, static_cast<int>(std::lround(std::max(shortest, std::min(left * window, time)))));
}

/// For how long the reader moves evenly. One that has reached an end of the line stays there.
int DelayLineReaderPitch::evenSamples(const Reader& reader) const noexcept {
    const Delay end = step < 0 ? shortestDelay : furthestDelay;
    if (step == 0 || reader.delay == end) return std::numeric_limits<int>::max();
    return static_cast<int>(std::max<Delay>(1, (end - reader.delay) / step));
}

void DelayLineReaderPitch::planFades() noexcept {
    for (int i = 1; i < count; ++i) {
        Reader& reader = readers[i];
        reader.samplesToFade = fadeSamples(readers[i - 1], reader);
        reader.fadeStep = (1.0 - reader.fade) / reader.samplesToFade;
    }
}

void DelayLineReaderPitch::read_data(float* const* dst, int nbr_spl, int pos_in_block, bool isContinued) noexcept {
    constexpr int mostSamples = 64;
    hasHandedOver |= !isContinued;
    for (int done = 0, length = 0; done < nbr_spl; done += length) {
        if (hasHandedOver) {
            if (needsReader()) startReader(pos_in_block + done);
            planFades();
        }
        length = std::min(nbr_spl - done, mostSamples);
        for (int i = 1; i < count; ++i) length = std::min(length, readers[i].samplesToFade);
        for (int i = 0; i < count; ++i) length = std::min(length, evenSamples(readers[i]));
        int oldest = 0;
        for (int i = 0; i < count; ++i) {
            Reader& reader = readers[i];
            const double begin = secondsOf(reader.delay);
            reader.delay = std::clamp(reader.delay + length * step, shortestDelay, furthestDelay);
            const double end = secondsOf(reader.delay);
            for (int side = 0; side < 2; ++side) {
                float fresh[mostSamples], *const to = dst[side] + done;
                lines[side]->read_block(i == 0 ? to : fresh, length, begin, end, pos_in_block + done);
                if (i == 0) continue;
                for (int k = 0; k < length; ++k) {
                    const float x = static_cast<float>(reader.fade + k * reader.fadeStep);
                    to[k] += (fresh[k] - to[k]) * (x * x * (3.0f - 2.0f * x));
                }
            }
            if (i == 0) continue;
            reader.fade += length * reader.fadeStep;
            reader.samplesToFade -= length;
            if (reader.samplesToFade == 0) oldest = i;  // nothing is left of those before it
        }
        std::copy(readers + oldest, readers + count, readers);
        count -= oldest;
        hasHandedOver = oldest > 0;
        if (hasHandedOver) readers[0].fade = 1.0;
    }
}

}  // namespace kqv::dsp::dly

// Transposes what the two delay lines of a stereo sound hold. A reader runs through them at the wanted speed; before it
// reaches an end, the next one takes over from a new place, where the wave continues.
#pragma once

#include "engine/dsp/delay_line.h"

#include <array>
#include <cmath>
#include <cstdint>

namespace kqv::dsp::dly {

class DelayLineReaderPitch {
    static constexpr double longestLag = 0.025;       // a period of 40 Hz
    static constexpr double comparedSeconds = 0.008;  // of the two waves that must match

public:
    static constexpr double shortestWindow = 0.01, longestWindow = 0.32;  // seconds
    /// What the lines must hold beyond the longest block.
    static constexpr double longestDelay = 2.0 * longestWindow + longestLag + comparedSeconds;

    /// Both lines have the same rate and length.
    void set_delay_lines(const DelayLineReadInterface& left, const DelayLineReadInterface& right) noexcept {
        lines = { &left, &right };
        shortestDelay = delayOf(left.get_min_delay_time());
        furthestDelay = delayOf(left.get_max_delay_time());
    }
    /// The playing speed, 0.5 to 2. Within 0.001 of 1 the sound passes with the shortest delay.
    void set_rate(double rate) noexcept {
        speed = rate;
        step = isTransposing() ? std::llround((1.0 - speed) * delayUnits) : 0;
    }
    /// How long one reader takes to hand over to the next. A running fade continues at the new pace.
    void set_window(double seconds) noexcept { window = seconds; }

    /// Forgets the running fades. Clearing the lines is up to their owner.
    void clear_buffers() noexcept;
    /// `pos_in_block` counts from the next sample to be written, as in the lines themselves. `isContinued`: the samples
    /// belong to the last block, and are read as if they had been part of it.
    void read_data(float* const* dst, int nbr_spl, int pos_in_block, bool isContinued = false) noexcept;

private:
    /// Delays count in 2^-24 samples. Their sums are exact, so the length of the blocks doesn't matter: the smallest
    /// difference would lead the next reader to another place.
    using Delay = std::int64_t;
    static constexpr double delayUnits = 0x1p24;  // per sample

    struct Reader {
        Delay delay = 0;
        double fade = 1.0;  // how far it has replaced the readers before it
        double fadeStep = 0.0;
        int samplesToFade = 0;
    };

    Delay delayOf(double seconds) const noexcept { return std::llround(seconds * sampleRate() * delayUnits); }
    /// Half a unit less, so that rounding on the way to the line can't change the unit.
    double secondsOf(Delay delay) const noexcept {
        return (static_cast<double>(delay) - 0.5) / (sampleRate() * delayUnits);
    }

    bool isTransposing() const noexcept { return std::abs(speed - 1.0) > 0.001; }
    double sampleRate() const noexcept { return lines[0]->get_sample_freq(); }
    /// Until a reader catches up with the writer. From there on it would play untransposed.
    double samplesLeft(const Reader& reader) const noexcept;
    bool needsReader() const noexcept;
    void startReader(int pos_in_block) noexcept;
    double fittingLag(Delay delay, int pos_in_block) const noexcept;
    int evenSamples(const Reader& reader) const noexcept;
    void planFades() noexcept;
    int fadeSamples(const Reader& before, const Reader& reader) const noexcept;

    std::array<const DelayLineReadInterface*, 2> lines{};
    Delay shortestDelay = 0, furthestDelay = 0;  // that the lines allow
    Delay step = 0;  // how far a reader moves in each sample: away from the writer, or towards it
    double speed = 1.0, window = 0.1;
    // The oldest is first. Two take turns; a new note that leaves the second no time to take over starts a third.
    static constexpr int mostReaders = 3;
    Reader readers[mostReaders];
    int count = 1;
    bool hasHandedOver = false;  // with the last sample
};

}  // namespace kqv::dsp::dly

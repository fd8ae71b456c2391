// Transposes what a delay line holds. Two readers run through the line at the wanted speed; before one reaches an end,
// the other takes over from a fresh place.
#pragma once

#include "engine/dsp/delay_line.h"

#include <cmath>

namespace kqv::dsp::dly {

class DelayLineReaderPitch {
public:
    static constexpr double shortestWindow = 0.01, longestWindow = 0.32;  // seconds
    /// What the line must hold beyond the longest block.
    static constexpr double longestLag = 0.025;  // a period of 40 Hz
    static constexpr double longestDelay = 2.0 * longestWindow + longestLag;

    void set_delay_line(const DelayLineReadInterface& delay) noexcept { line = &delay; }
    /// Both sides of a stereo sound: the first reader listens to the other side's line, too, the second one follows it.
    void set_other_side(const DelayLineReadInterface& otherLine) noexcept { otherSide = &otherLine; }
    void set_leader(const DelayLineReaderPitch& reader) noexcept { leader = &reader; }
    /// Memory for the reader that is faded out, shared with others while no block is read.
    void set_tmp_buf(float* buf, int len) noexcept {
        scratch = buf;
        scratchLength = len;
    }
    /// The playing speed, 0.5 to 2. Within 0.001 of 1 the sound passes with the shortest delay.
    void set_rate(double rate) noexcept { speed = rate; }
    /// How long one reader takes to hand over to the other. A running fade goes on at the new pace.
    void set_window(double seconds) noexcept { window = seconds; }

    /// Forgets the running fade. The line is its owner's to clear.
    void clear_buffers() noexcept;
    /// `pos_in_block` counts from the next sample to be written, as in the line itself.
    void read_data(float* dst, int nbr_spl, int pos_in_block) noexcept;

private:
    struct Reader {
        double delay = 0.0, step = 0.0;  // seconds, and seconds per sample
    };

    bool isTransposing() const noexcept { return std::abs(speed - 1.0) > 0.001; }
    double startDelay() const noexcept;
    void startFade(int pos_in_block) noexcept;
    /// How much further back than `delay` a reader must start to continue the wave of the one that sounds. Otherwise the
    /// two cancel each other while they fade, and each hand-over pulls the tone off its pitch.
    double fittingLag(double delay, int pos_in_block) noexcept;
    double fadeStep() const noexcept;
    /// Both readers take a new speed at once: a note that waits for the next fade comes late.
    void follow() noexcept;
    void render(Reader& reader, float* dst, int nbr_spl, int pos_in_block) const noexcept;

    const DelayLineReadInterface* line = nullptr;
    const DelayLineReadInterface* otherSide = nullptr;
    const DelayLineReaderPitch* leader = nullptr;
    double lag = 0.0;  // seconds
    float* scratch = nullptr;
    int scratchLength = 0;
    double speed = 1.0, window = 0.1;
    Reader fresh, fading;
    double fade = 1.0;  // from `fading` to `fresh`
};

}  // namespace kqv::dsp::dly

/*
 * Stores sound in rings and reads it back at delays that may lie between samples or move.
 * DelayLineData does the wrapping and copying, DelayLine turns seconds into fixed-point ring
 * positions for its interpolator, and DelayLineReader decides whether a new delay is reached by a
 * glide or a fade and reads through the line's interface. Positions in a block count from the next
 * sample to be written, so a block is read before it is written. RingBufVectorizer stands apart
 * and splits loops that walk several rings at once.
 */
#include "engine/dsp/delay_line.h"

#include "engine/dsp/toolbox/slice_memory.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace kqv::dsp::dly {

void DelayLineData::update_buffer_size() {
    // Written as negations so that a NaN also leaves the ring alone.
    if (!(maxDelay > 0.0) || !(sampleRate > 0.0)) return;
    const int longest = static_cast<int>(std::ceil(maxDelay * sampleRate)) - 1 + extraLength;
    // Half a second at 44100 Hz with 8 extra samples needs 22058, so the ring gets 32768.
    length = static_cast<int>(std::bit_ceil(static_cast<unsigned>(longest) + 1));
    // Samples already held keep their index; only added memory is zeroed.
    samples.resize(static_cast<std::size_t>(length) + static_cast<std::size_t>(margin));
}

int DelayLineData::write_block(int pos, const float* src, int nbr_spl) noexcept {
    // In a ring of 1024, a block of 64 at 1000 puts 24 samples at the end and 40 at the start, and
    // returns 40.
    const int first = std::min(nbr_spl, length - pos);
    float* const ring = samples.data();
    std::copy_n(src, first, ring + pos);
    std::copy_n(src + first, nbr_spl - first, ring);
    // The repeated samples change only if the block touched the start of the ring, either directly
    // or by wrapping.
    if (pos < margin || first < nbr_spl) std::copy_n(ring, margin, ring + length);
    const int next = (pos + nbr_spl) & get_mask();
    tovex::fetchForWriting(ring + next, ring + length);
    return next;
}

void DelayLineData::read_block(float* dst, int pos, int nbr_spl) const noexcept {
    // The mask also wraps negative positions: in a ring of 1024, -10 becomes 1014.
    pos &= get_mask();
    const int first = std::min(nbr_spl, length - pos);
    std::copy_n(samples.data() + pos, first, dst);
    std::copy_n(samples.data(), nbr_spl - first, dst + first);
}

void DelayLineData::mix_block(float* dst, int pos, int nbr_spl, float gain) const noexcept {
    pos &= get_mask();
    const int first = std::min(nbr_spl, length - pos);
    const float* const src = samples.data();
    for (int i = 0; i < first; ++i) dst[i] += src[pos + i] * gain;
    for (int i = first; i < nbr_spl; ++i) dst[i] += src[i - first] * gain;
}

void DelayLine::updateSize() {
    ring.set_sample_freq(sampleRate);
    ring.set_max_delay_time(maxDelay);
    const int taps = interpolator == nullptr ? 0 : interpolator->get_impulse_len();
    // The interpolator reads several samples in a row, so its length is added both to the history
    // and behind the end.
    ring.set_margins(taps, taps);
    ring.update_buffer_size();
    // Brings the position back inside a ring that may have become shorter.
    if (ring.get_len() > 0) writePos &= ring.get_mask();
    // In seconds, like every delay here. With 8 taps and a group delay of 3 it is 6 samples, which
    // keeps the taps behind the write position.
    if (interpolator != nullptr) minDelay = (taps - interpolator->get_group_delay().whole() + 1) / sampleRate;
}

void DelayLine::set_sample_freq(double sample_freq, int ovrspl_l2) {
    sampleRate = sample_freq;
    oversampling = ovrspl_l2;
    updateSize();
}

void DelayLine::set_max_delay_time(double delay) {
    maxDelay = delay;
    updateSize();
}

void DelayLine::set_interpolator(rspl::InterpolatorInterface& interp) {
    interpolator = &interp;
    interpolator->start(1);
    updateSize();
}

void DelayLine::clear_buffers() noexcept {
    ring.clear_buffers();
    writePos = 0;
}

int DelayLine::do_estimate_max_one_shot_proc_w_feedback(double dly_min) const noexcept {
    // How far the interpolator reaches past the wanted sample. With 8 taps and a group delay of 3,
    // a delay of 100 samples allows a block of 95. The result can fall to 0 or below for delays
    // under the minimum.
    const int ahead = interpolator->get_impulse_len() - interpolator->get_group_delay().whole();
    return static_cast<int>(std::floor(dly_min * sampleRate)) - ahead;
}

void DelayLine::do_read_block(float* dst, int nbr_spl, double dly_beg, double dly_end,
                              int pos_in_block) const noexcept {
    const double lineSamples = std::ldexp(1.0, -oversampling);
    // A growing delay slows the reading: 32 line samples more over a block of 64, without
    // oversampling, give a step of 0.5.
    const auto step = rspl::FixedPoint::from(lineSamples + (dly_beg - dly_end) * sampleRate / nbr_spl);
    // Apart, or the rounding would depend on where in the ring the line is.
    auto position = rspl::FixedPoint::from(pos_in_block * lineSamples + writePos) -
                    rspl::FixedPoint::from(dly_beg * sampleRate) - interpolator->get_group_delay();
    const float* const source = ring.get_buffer();
    // The low 32 bits are the fraction, so this wraps whole part and fraction together, negative
    // positions included.
    const std::int64_t mask = (static_cast<std::int64_t>(ring.get_len()) << 32) - 1;
    // The interpolator may read into the repeated samples. Where it stops before the block is
    // full, the next pass wraps the position and goes on.
    const int sourceEnd = ring.get_len() + interpolator->get_impulse_len();
    for (int done = 0; done < nbr_spl;) {
        position.raw &= mask;
        const int count =
            interpolator->process_block(&dst, &source, done, position, nbr_spl, 0, sourceEnd, step, rspl::FixedPoint{});
        position.raw += step.raw * count;
        done += count;
    }
}

float DelayLine::do_read_sample(double dly) const noexcept {
    float sample = 0.0f;
    do_read_block(&sample, 1, dly, dly, 0);
    return sample;
}

void DelayLineReader::set_delay_time(double delay, int len) noexcept {
    requested = delay;
    // A fade can't be redirected without a click, so the request waits and its time runs on. A
    // glide is simply replaced, starting from where it has got to.
    if (fading && position >= 0)
        countdown = len;
    else
        startTransition(len);
}

void DelayLineReader::startTransition(int newLength) noexcept {
    start = current;
    end = requested;
    position = 0;
    length = newLength;
    countdown = -1;
    const double lineSamples = std::ldexp(newLength, -line->get_ovrspl_l2());
    // Going from 20 to 10 ms at 44100 Hz moves 441 samples: over 882 samples the speed is 1.5 and
    // glides, over 220 it is 3 and exceeds the default limit of 2, so it fades.
    const double speed = newLength > 0 ? (start - end) * line->get_sample_freq() / lineSamples + 1.0 : 0.0;
    fading = newLength <= 0 || speed < lowestSpeed || speed > highestSpeed;
    if (fading) length = fadeLength;
    // Nothing to move, and a negative position makes the other methods ignore the fading flag.
    if (start == end) position = -1;
}

void DelayLineReader::clear_buffers() noexcept {
    current = start = end = requested;
    position = countdown = -1;
    fading = false;
}

int DelayLineReader::readFade(float* dst, int nbr_spl, int pos_in_block) noexcept {
    // A fade longer than the scratch memory is done in several calls, as read_data loops until the
    // block is full.
    const int count = std::min(nbr_spl, scratchLength);
    line->read_block(scratch, count, start, start, pos_in_block);
    line->read_block(dst, count, end, end, pos_in_block);
    const float step = 1.0f / static_cast<float>(length);
    for (int i = 0; i < count; ++i) {
        // The first weight is 0, the old place alone. The straight line stops one step short of 1,
        // and the steady reading that follows supplies the rest.
        const float weight = fadeShape != nullptr ? fadeShape[position + i] : static_cast<float>(position + i) * step;
        dst[i] = scratch[i] + (dst[i] - scratch[i]) * weight;
    }
    return count;
}

void DelayLineReader::read_data(float* dst, int nbr_spl, int pos_in_block) noexcept {
    for (int done = 0; done < nbr_spl;) {
        float* const to = dst + done;
        const int place = pos_in_block + done;
        int count = nbr_spl - done;
        if (position < 0) {
            line->read_block(to, count, current, current, place);
        } else {
            count = std::min(count, length - position);
            if (fading) {
                count = readFade(to, count, place);
            } else {
                // Computed from the start each time, so that errors don't add up over many short
                // blocks.
                const double reached = start + (end - start) * (position + count) / length;
                line->read_block(to, count, current, reached, place);
                current = reached;
            }
            position += count;
            if (position == length) {
                position = -1;
                // Sets the delay exactly, whatever rounding the last step left.
                current = start = end;
            }
        }
        done += count;
        if (countdown >= 0) {
            countdown = std::max(countdown - count, 0);
            // The waiting request gets the time it has left: asked for within 100 samples when the
            // fade had 40 to go, it now has 60. With none left it becomes another fade.
            if (position < 0) startTransition(countdown);
        }
    }
}

void RingBufVectorizer::next() noexcept {
    left -= run;
    int shortest = left;
    for (int i = 0; i < count; ++i) {
        int& pos = positions[static_cast<std::size_t>(i)];
        pos += run;
        // Equality is enough, since no run takes a cursor past the end. With a ring of 4096 and a
        // cursor at 4080, a block of 64 becomes runs of 16 and 48.
        if (pos == bufferLength) pos = 0;
        shortest = std::min(shortest, bufferLength - pos);
    }
    run = shortest;
}

}  // namespace kqv::dsp::dly

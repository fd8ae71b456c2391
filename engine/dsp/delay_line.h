// Delay lines that can be read between samples and while their delay moves.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <vector>

#include "engine/dsp/interpolators.h"

namespace kqv::dsp::dly {

/// The ring behind a delay line. Its first samples are repeated after its end, so that reading a few samples in a row
/// never has to wrap.
class DelayLineData {
public:
    /// Delay times are in seconds; an owner that counts in samples sets the rate to 1.
    void set_sample_freq(double sample_freq) noexcept { sampleRate = sample_freq; }
    void set_max_delay_time(double delay) noexcept { maxDelay = delay; }
    /// Samples that the ring holds beyond the longest delay, and samples repeated after its end.
    void set_margins(int extra_len, int post_margin) noexcept {
        extraLength = extra_len;
        margin = post_margin;
    }
    /// Takes the memory, a power of two. Does nothing before both rate and delay are known. New memory is silent.
    void update_buffer_size();
    void clear_buffers() noexcept { std::fill(samples.begin(), samples.end(), 0.0f); }

    int get_len() const noexcept { return length; }
    int get_mask() const noexcept { return length - 1; }
    const float* get_buffer() const noexcept { return samples.data(); }

    /// Returns the position after the block. `nbr_spl` is at most the ring's length.
    int write_block(int pos, const float* src, int nbr_spl) noexcept;
    /// Any position is valid: it is wrapped into the ring.
    void read_block(float* dst, int pos, int nbr_spl) const noexcept;
    /// Adds the samples times `gain` to `dst`.
    void mix_block(float* dst, int pos, int nbr_spl, float gain) const noexcept;

private:
    std::vector<float> samples;
    double sampleRate = 0.0, maxDelay = 0.0;
    int extraLength = 0, margin = 0, length = 0;
};

/// What a reader needs to know of a line. Delays are in seconds.
class DelayLineReadInterface {
public:
    virtual ~DelayLineReadInterface() = default;

    double get_sample_freq() const noexcept { return do_get_sample_freq(); }
    /// The reader makes 2^this samples for each one in the line.
    int get_ovrspl_l2() const noexcept { return do_get_ovrspl_l2(); }
    double get_min_delay_time() const noexcept { return do_get_min_delay_time(); }
    double get_max_delay_time() const noexcept { return do_get_max_delay_time(); }
    /// The longest block that can be read before it is written, for a line that is fed with its own output.
    int estimate_max_one_shot_proc_w_feedback(double dly_min) const noexcept {
        return do_estimate_max_one_shot_proc_w_feedback(dly_min);
    }
    /// Reads while the delay moves evenly from `dly_beg` to `dly_end`. `pos_in_block` is the first sample's place,
    /// counted from the next one to be written. The caller keeps the delay between the minimum and the maximum.
    void read_block(float* dst, int nbr_spl, double dly_beg, double dly_end, int pos_in_block) const noexcept {
        do_read_block(dst, nbr_spl, dly_beg, dly_end, pos_in_block);
    }
    float read_sample(double dly) const noexcept { return do_read_sample(dly); }

protected:
    virtual double do_get_sample_freq() const noexcept = 0;
    virtual int do_get_ovrspl_l2() const noexcept = 0;
    virtual double do_get_min_delay_time() const noexcept = 0;
    virtual double do_get_max_delay_time() const noexcept = 0;
    virtual int do_estimate_max_one_shot_proc_w_feedback(double dly_min) const noexcept = 0;
    virtual void do_read_block(float* dst, int nbr_spl, double dly_beg, double dly_end,
                               int pos_in_block) const noexcept = 0;
    virtual float do_read_sample(double dly) const noexcept = 0;
};

/// Every setter may take memory, so none of them may be called while a block is processed.
class DelayLine final : public DelayLineReadInterface {
public:
    void set_sample_freq(double sample_freq, int ovrspl_l2 = 0);
    void set_max_delay_time(double delay);
    /// The interpolator outlives the line; several lines may share it.
    void set_interpolator(rspl::InterpolatorInterface& interp);
    void clear_buffers() noexcept;

    void write_block(const float* src, int nbr_spl) noexcept { writePos = ring.write_block(writePos, src, nbr_spl); }

protected:
    double do_get_sample_freq() const noexcept override { return sampleRate; }
    int do_get_ovrspl_l2() const noexcept override { return oversampling; }
    double do_get_min_delay_time() const noexcept override { return minDelay; }
    double do_get_max_delay_time() const noexcept override { return maxDelay; }
    int do_estimate_max_one_shot_proc_w_feedback(double dly_min) const noexcept override;
    void do_read_block(float* dst, int nbr_spl, double dly_beg, double dly_end,
                       int pos_in_block) const noexcept override;
    float do_read_sample(double dly) const noexcept override;

private:
    void updateSize();

    rspl::InterpolatorInterface* interpolator = nullptr;
    DelayLineData ring;
    int writePos = 0, oversampling = 0;
    double sampleRate = 44100.0, minDelay = 0.0, maxDelay = 0.0;
};

/// Follows a delay time that its owner changes: it glides, or fades between two places where a glide would bend the
/// pitch too far.
class DelayLineReader {
public:
    void set_delay_line(const DelayLineReadInterface& delay) noexcept { line = &delay; }
    /// Memory for one of the two places of a fade, shared with others while no block is read.
    void set_tmp_buf(float* buf, int len) noexcept {
        scratch = buf;
        scratchLength = len;
    }
    /// `shape` rises from 0 to 1 over `len` samples; without one the fade is a straight line.
    void set_crossfade(int len, const float* shape = nullptr) noexcept {
        fadeLength = len;
        fadeShape = shape;
    }
    /// The slowest and fastest playing speed of a glide; 1 is the normal one, below 0 runs backwards.
    void set_speed_limits(double lowest, double highest) noexcept {
        lowestSpeed = lowest;
        highestSpeed = highest;
    }
    /// Moves to a new delay within `len` samples, or fades to it when that is 0 or too fast. While a fade runs, the
    /// newest request waits for its end.
    void set_delay_time(double delay, int len) noexcept;
    /// Jumps to the newest request.
    void clear_buffers() noexcept;

    void read_data(float* dst, int nbr_spl, int pos_in_block) noexcept;

private:
    void startTransition(int length) noexcept;
    int readFade(float* dst, int nbr_spl, int pos_in_block) noexcept;

    const DelayLineReadInterface* line = nullptr;
    float* scratch = nullptr;
    int scratchLength = 0;
    const float* fadeShape = nullptr;
    int fadeLength = 64;
    double lowestSpeed = 0.0, highestSpeed = 2.0;

    double current = 0.0, start = 0.0, end = 0.0, requested = 0.0;
    int length = 0, position = -1;  // of the transition; -1 where none runs
    int countdown = -1;             // samples left for a waiting request; -1 without one
    bool fading = false;
};

/// Splits a block into runs during which no cursor passes the end of its ring. Up to 16 cursors.
class RingBufVectorizer {
public:
    RingBufVectorizer(int buf_len, int nbr_spl) noexcept : bufferLength(buf_len), left(nbr_spl), run(nbr_spl) {}
    /// Returns the cursor's number. All cursors are added before the first `next`.
    int add_cursor(int pos) noexcept {
        positions[static_cast<std::size_t>(count)] = pos;
        run = std::min(run, bufferLength - pos);
        return count++;
    }
    int get_pos(int cursor) const noexcept { return positions[static_cast<std::size_t>(cursor)]; }
    /// Length of the current run; 0 after the last one.
    int get_run_len() const noexcept { return run; }
    void next() noexcept;

private:
    int bufferLength, left, run, count = 0;
    std::array<int, 16> positions{};
};

}  // namespace kqv::dsp::dly

/*
 * Plays a stereo comb that stores its own output: each sample is read one loop back, passes
 * feedback gain, resonance, damping and limiter, is added to the input and written again. The
 * setters leave goals behind, and process_block glides or fades to them. CombInput keeps recent
 * input, from which begin_within can fill the ring before the first block. Both rings hold left
 * and right in turn, in a power of two of frames, so that positions wrap with a mask.
 */
#include "engine/dsp/comb.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace kqv::dsp::iir {
namespace {

constexpr int tapsAfterFirst = 3;

}  // namespace

void CombInput::prepare(int longest) {
    // A request for 1000 frames gives a ring of 1024, of which longestLength still lets only 1000
    // count as remembered.
    const auto frames = std::bit_ceil(static_cast<unsigned>(longest));
    mask = static_cast<int>(frames) - 1;
    longestLength = longest;
    ring.assign(2 * static_cast<std::size_t>(frames), 0.0f);
    writePos = length = 0;
}

void CombInput::take(const float* const* in, int n) noexcept {
    const float *const left = in[0], *const right = in[1];
    float* const frames = ring.data();
    for (int i = 0; i < n; ++i) {
        float* const frame = frames + 2 * ((writePos + i) & mask);
        frame[0] = left[i];
        frame[1] = right[i];
    }
    writePos = (writePos + n) & mask;
    // Counts only frames taken since the last clear, which resets nothing but this length, so
    // older ones are never handed out.
    length = std::min(length + n, longestLength);
}

void FilterComb::updateSize() {
    // At 44100 Hz and a lowest frequency of 50 Hz this is 882 + 5 = 887, so the ring gets 1024
    // frames and 3 repeated ones.
    const double longest = std::ceil(sampleRate / lowestFrequency) + 2.0 + tapsAfterFirst;
    const int length = static_cast<int>(std::bit_ceil(static_cast<unsigned>(longest)));
    mask = length - 1;
    ring.assign(2 * static_cast<std::size_t>(length + tapsAfterFirst), 0.0f);
    // The limits may have moved, so the frequency is clamped again and its delay fits the new
    // ring.
    set_freq(frequency);
    clear_buffers();
}

void FilterComb::set_sample_freq(double sample_freq) {
    sampleRate = sample_freq;
    for (auto& limiter : limiters) limiter.set_sample_freq(sample_freq);
    updateSize();
}

void FilterComb::set_min_freq(double freq) {
    lowestFrequency = freq;
    updateSize();
}

void FilterComb::set_freq(double freq) noexcept {
    frequency = std::max(lowestFrequency, std::min(freq, sampleRate / 4.0));
    // At a quarter of the sample rate the delay is 5 and the taps lie 5 to 2 samples back, all of
    // them already written.
    targetDelay = static_cast<float>(sampleRate / frequency + 1.0);
}

void FilterComb::set_limit(float level, double seconds) noexcept {
    for (auto& limiter : limiters) {
        limiter.set_level(level);
        limiter.set_time(seconds);
    }
}

void FilterComb::clear_buffers() noexcept {
    // The ring isn't erased. With written at 0, read returns silence until the line has filled up
    // to the oldest tap.
    writePos = written = 0;
    resonance.clear_buffers();
    damping.clear_buffers();
    for (auto& limiter : limiters) limiter.clear_buffers();
    isFresh = true;
}

inline void FilterComb::write(float left, float right) noexcept {
    float* const frame = ring.data() + 2 * writePos;
    frame[0] = left;
    frame[1] = right;
    // Keeps the copies behind the end current, so that read can load four frames in a row from any
    // start.
    if (writePos < tapsAfterFirst) {
        frame[2 * (mask + 1)] = left;
        frame[2 * (mask + 1) + 1] = right;
    }
    writePos = (writePos + 1) & mask;
    ++written;
}

// A delay of 100.5 gives whole 101, u 0.5 and gains of -0.0625, 0.5625, 0.5625 and -0.0625, which
// add up to 1. A delay of 101 gives u 0 and takes only the second tap, 100 samples back.
FilterComb::Taps FilterComb::tapsFor(float delay) noexcept {
    // Cubic through the four samples around the wanted one, which lies u after the second.
    const int whole = -fastFloor(-delay);
    const float u = static_cast<float>(whole) - delay, before = u + 1.0f, after = u - 1.0f, far = u - 2.0f;
    const float g0 = -u * after * far / 6.0f, g1 = before * after * far / 2.0f, g2 = -before * u * far / 2.0f,
                g3 = before * u * after / 6.0f;
    return { whole, { Float4(g0, g0, g1, g1), Float4(g2, g2, g3, g3) } };
}

Float4 FilterComb::read(const Taps& taps) const noexcept {
    if (taps.delay > written) return {};
    const float* const oldest = ring.data() + 2 * ((writePos - taps.delay) & mask);
    // Lanes 0 and 1 sum the first and third frame, lanes 2 and 3 the second and fourth. Adding the
    // swapped halves completes both sides.
    const Float4 sum = taps.gains[0] * Float4::load(oldest) + taps.gains[1] * Float4::load(oldest + 4);
    return sum + swapped(sum);
}

// Runs up to 16 loops of the past through the line, with the feedback already at its goal. isFresh
// stays set, so the next block starts at this same delay.
void FilterComb::begin_within(const CombInput& past, float gain) noexcept {
    clear_buffers();
    // The filters are left out: they change little in so few trips.
    constexpr float trips = 16.0f;
    const int length = std::min(past.size(), static_cast<int>(trips * targetDelay));
    const Taps taps = tapsFor(targetDelay);
    const Float4 back(feedback.goal());
    const float step = gain / static_cast<float>(length);
    auto held = limiters;
    for (int ago = length; ago > 0; --ago) {
        const Float4 loop = read(taps) * back;
        const float *const frame = past.ago(ago), entry = step * static_cast<float>(length - ago);
        const float left = frame[0] * entry + held[0].process_sample(loop.lanes[0]);
        write(left, frame[1] * entry + held[1].process_sample(loop.lanes[1]));
    }
    limiters = held;
    written = std::min(written, mask + 1);
}

void FilterComb::process_block(float* const* dst, const float* const* src, int nbr_spl) noexcept {
    if (nbr_spl <= 0) return;
    const float samples = static_cast<float>(nbr_spl);
    if (isFresh) {
        delay = lastDelay = targetDelay;
        share = 1.0f;
    }
    // A pitch that bends reads faster or slower for a while. One that leaps would chirp through everything in between.
    constexpr float largestBend = 0.25f, fadeLength = 64.0f;
    float bend = 0.0f;
    // While a fade runs, a new target waits. In a block of 64, going from 101 to 111 bends by 0.16
    // per sample and glides; going to 201 would take 1.56 and fades.
    if (share == 1.0f && delay != targetDelay) {
        bend = (targetDelay - delay) / samples;
        if (std::abs(bend) > largestBend) {
            bend = 0.0f;
            lastDelay = std::exchange(delay, targetDelay);
            share = 0.0f;
        }
    }
    const bool isFading = share < 1.0f;
    // Blocks of 32 reach 0.5 and then 1. A block longer than 64 spreads the fade over its whole
    // length.
    const float end = std::min(1.0f, share + samples / fadeLength), shareStep = (end - share) / samples;
    const Taps oldTaps = tapsFor(lastDelay);
    Taps taps = tapsFor(delay);

    Ramp back = feedback.over(nbr_spl, isFresh);
    resonance.begin(nbr_spl, isFresh);
    damping.begin(nbr_spl, isFresh);
    isFresh = false;
    StateVariable ringing =
        resonance;  // copies, since the compiler can't keep members in registers while it writes to floats
    FirstOrder damped = damping;
    auto held = limiters;
    runBothSides(dst, src, nbr_spl, [&](Float4 x) {
        if (bend != 0.0f) taps = tapsFor(delay += bend);
        Float4 delayed = read(taps);
        if (isFading) {
            share += shareStep;
            const Float4 old = read(oldTaps);
            delayed = old + (delayed - old) * Float4(share);
        }
        const Float4 loop = damped.process_sample(ringing.process_sample(delayed * Float4(back.next())));
        // The input joins behind the limiter, so only the returning sound is held down.
        const float left = x.lanes[0] + held[0].process_sample(loop.lanes[0]);
        const float right = x.lanes[1] + held[1].process_sample(loop.lanes[1]);
        write(left, right);
        return Float4(left, right, 0.0f, 0.0f);
    });
    resonance = ringing;
    damping = damped;
    limiters = held;
    // A full ring is enough for any tap, and the cap keeps the count from overflowing.
    written = std::min(written, mask + 1);
    // Set exactly, since the summed steps may miss 1 and the test for a finished fade is for
    // equality.
    if (isFading) share = end;
    // Drops the rounding error too, which would otherwise start another bend in the next block.
    if (bend != 0.0f) delay = targetDelay;
}

}  // namespace kqv::dsp::iir

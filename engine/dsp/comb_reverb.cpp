/*
 * Makes reverberation from one signal per side: CombBank sums its echoes into the output buffer,
 * and the all-passes then rework that buffer in place. Setting lengths takes memory and silences
 * the rings, while set_reverb only stores a target to which the next block glides. FreeverbCore
 * runs two such channels of different lengths. revmodel runs one, in short pieces, and adds input,
 * wet and dry gains and a frozen state.
 */
#include "engine/dsp/comb_reverb.h"

#include "engine/dsp/delay_line.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <span>

namespace kqv::dsp::spat {
namespace fv {

void DelayAllPassSimd::set_delay(int newDelay) {
    delay = newDelay;
    // Twice the delay, rounded up: 225 samples give a ring of 512.
    ring.assign(std::bit_ceil(static_cast<unsigned>(2 * delay)), 0.0f);
    writePos = 0;
}

void DelayAllPassSimd::clear_buffers() noexcept {
    // The write position may stay where it is, as silence is the same from any place.
    std::fill(ring.begin(), ring.end(), 0.0f);
}

void DelayAllPassSimd::process_block(float* dst, const float* src, int nbr_spl) noexcept {
    const int length = static_cast<int>(ring.size()), mask = length - 1;
    for (int done = 0, run = 0; done < nbr_spl; done += run) {
        const int readPos = (writePos - delay) & mask;
        // A run is at most one delay long, so it reads only what earlier runs wrote. With a delay
        // of 225, a block of 300 from position 0 splits into 225 and 75. The delay must be set
        // first: with 0 the loop would never advance.
        run = std::min({ nbr_spl - done, delay, length - writePos, length - readPos });
        const float* const old = &ring[static_cast<std::size_t>(readPos)];
        float* const now = &ring[static_cast<std::size_t>(writePos)];
        for (int i = 0; i < run; ++i) {
            // Both values are taken before anything is stored, which lets the output replace the
            // input.
            const float x = src[done + i], echo = old[i];
            now[i] = echo * gain + x;
            dst[done + i] = echo - x;
        }
        writePos = (writePos + run) & mask;
    }
}

void CombBank::set_delays(const std::array<int, combCount>& newDelays) {
    delays = newDelays;
    const int longest = *std::max_element(delays.begin(), delays.end());
    // All rings share the longest one's size, so one write position and one mask serve them all. A
    // longest delay of 1617 gives 4096.
    ringLength = static_cast<int>(std::bit_ceil(static_cast<unsigned>(2 * longest)));
    rings.assign(static_cast<std::size_t>(ringLength) * combCount, 0.0f);
    clear_buffers();
}

void CombBank::clear_buffers() noexcept {
    std::fill(rings.begin(), rings.end(), 0.0f);
    echoes = {};
    writePos = 0;
    // With no echoes left to disturb, the loop gains can jump to their target.
    loop = target;
}

void CombBank::process_block(float* dst, const float* src, int nbr_spl) noexcept {
    const Float4 keepStep((target.keep - loop.keep) / static_cast<float>(nbr_spl)),
        takeStep((target.take - loop.take) / static_cast<float>(nbr_spl));
    Float4 runKeep(loop.keep), runTake(loop.take);
    dly::RingBufVectorizer runs(ringLength, nbr_spl);
    const int write = runs.add_cursor(writePos);
    std::array<int, combCount> reads{};
    // With the write cursor this makes nine, within the sixteen that the vectorizer holds.
    for (std::size_t i = 0; i < combCount; ++i) reads[i] = runs.add_cursor((writePos - delays[i]) & (ringLength - 1));

    // The combs add to the output, so it starts at zero; this would erase the input if both were
    // one buffer.
    std::fill_n(dst, nbr_spl, 0.0f);
    for (int run = 0; (run = runs.get_run_len()) > 0; runs.next(), src += run, dst += run) {
        const Float4 length(static_cast<float>(run));
        for (std::size_t group = 0; group < echoes.size(); ++group) {
            // Four combs side by side, since each echo needs the one before.
            std::array<const float*, 4> old{};
            std::array<float*, 4> now{};
            for (std::size_t i = 0; i < 4; ++i) {
                float* const ring = &rings[(4 * group + i) * static_cast<std::size_t>(ringLength)];
                old[i] = ring + runs.get_pos(reads[4 * group + i]);
                now[i] = ring + runs.get_pos(write);
            }
            // Both groups cover the same run, so each starts from the same gains. The shared ones
            // move on only after the second group.
            Float4 echo = echoes[group], keep = runKeep, take = runTake;
            for (int i = 0; i < run; ++i) {
                const Float4 output(old[0][i], old[1][i], old[2][i], old[3][i]);
                keep = keep + keepStep;
                take = take + takeStep;
                // A one-pole low-pass in the loop. Feedback 0.84 and damping 0.2 give keep 0.2 and
                // take 0.672, so a steady level returns at 0.672 / (1 - 0.2) = 0.84.
                echo = echo * keep + output * take;
                alignas(16) float fed[4];
                (echo + Float4(src[i])).store(fed);
                for (std::size_t k = 0; k < 4; ++k) now[k][i] = fed[k];
                dst[i] += laneSum(output);
            }
            echoes[group] = echo;
        }
        runKeep = runKeep + keepStep * length;
        runTake = runTake + takeStep * length;
    }
    // Lands exactly on the target, without the rounding of the summed steps.
    loop = target;
    writePos = (writePos + nbr_spl) & (ringLength - 1);
}

void Channel::set_size(bool isRight, int multiple) {
    constexpr int rightIsLongerBy = 23;
    std::array<int, CombBank::combCount> delays{ 1116, 1188, 1277, 1356, 1422, 1491, 1557, 1617 };
    // The offset is scaled as well: the first right comb has 1139 samples, or 2278 with a multiple
    // of 2.
    for (int& delay : delays) delay = (delay + (isRight ? rightIsLongerBy : 0)) * multiple;
    combs.set_delays(delays);
    constexpr std::array<int, 4> blurs{ 556, 441, 341, 225 };
    for (std::size_t i = 0; i < blurs.size(); ++i) allPasses[i].set_delay(blurs[i] * multiple);
}

void Channel::clear_buffers() noexcept {
    combs.clear_buffers();
    for (auto& allPass : allPasses) allPass.clear_buffers();
}

void Channel::process_block(float* dst, const float* src, int nbr_spl) noexcept {
    combs.process_block(dst, src, nbr_spl);
    // The all-passes work in place, so the combs' output needs no second buffer.
    for (auto& allPass : allPasses) allPass.process_block(dst, dst, nbr_spl);
}

int lengthMultiple(double sampleFreq) noexcept {
    // 48 kHz gives 1 and 96 kHz gives 2. Very low rates would round to 0, which no delay can use,
    // hence the lower bound.
    return std::max(1, static_cast<int>(std::lround(sampleFreq / 44100.0)));
}

void FreeverbCore::set_sample_freq(double sample_freq) {
    // Feedback and damping survive the new size, because only the rings and echoes are cleared.
    channels[0].set_size(false, lengthMultiple(sample_freq));
    channels[1].set_size(true, lengthMultiple(sample_freq));
}

void FreeverbCore::set_reverb(float feedback, float damping) noexcept {
    for (Channel& channel : channels) channel.set_reverb(feedback, damping);
}

void FreeverbCore::clear_buffers() noexcept {
    for (Channel& channel : channels) channel.clear_buffers();
}

}  // namespace fv

void revmodel::set_sample_freq(double sample_freq) {
    room.set_size(false, fv::lengthMultiple(sample_freq));
}

void revmodel::update() noexcept {
    inputGain = isFrozen ? 0.0f : 0.015f;
    // Width 1 passes the full wet gain, width 0 half of it.
    outputGain = wet * (width / 2.0f + 0.5f);
    // Frozen, the loop keeps nothing of the last echo and takes all of the output, so each trip
    // returns the same samples.
    room.set_reverb(isFrozen ? 1.0f : roomSize, isFrozen ? 0.0f : damping);
}

void revmodel::mute() noexcept {
    if (!isFrozen) room.clear_buffers();
}

void revmodel::processmono(float* samples, int nbr_spl) noexcept {
    constexpr int pieceLength = 64;
    std::array<float, pieceLength> input{}, output{};
    for (int start = 0; start < nbr_spl; start += pieceLength) {
        const std::span piece(samples + start, static_cast<std::size_t>(std::min(pieceLength, nbr_spl - start)));
        // A copy, since the room needs separate buffers and the dry sound is still read from the
        // piece afterwards.
        for (std::size_t i = 0; i < piece.size(); ++i) input[i] = piece[i] * inputGain;
        room.process_block(output.data(), input.data(), static_cast<int>(piece.size()));
        // A new output gain is reached within the first piece; later pieces have a step of 0. The
        // combs' glide also lasts one piece, however long the caller's block is.
        const float step = (outputGain - lastOutputGain) / static_cast<float>(piece.size());
        for (std::size_t i = 0; i < piece.size(); ++i) {
            lastOutputGain += step;
            piece[i] = output[i] * lastOutputGain + piece[i] * dry;
        }
        lastOutputGain = outputGain;
    }
}

}  // namespace kqv::dsp::spat

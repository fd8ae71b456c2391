/*
 * Plays a repeating cycle at a variable pitch without letting high tones fold back. MipMapFlt
 * collects the cycle and derives copies, each half as long as the one before. For a given pitch,
 * ResamplerFlt picks a copy and a step, interpolates into `work` with two places per output
 * sample, and lets Downsampler2Flt halve that. A change of copy or rate is crossfaded between two
 * voices. init_sample has to come before set_sample, and set_sample before positions or output are
 * asked for.
 */
#include "engine/dsp/resampler.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace kqv::dsp::resampler {
namespace {

constexpr int pointsPerSample = 64;

/// An impulse given by its spectrum: `passBand` turns per impulse at the level `gain`, then four levels that fall to
/// nothing. Every other whole number of turns is silent, so the level of a low tone doesn't depend on where it is read;
/// the four levels keep everything else below -83 dB.
struct Kernel {
    // `taps` is a multiple of 4, because InterpFlt loads four at a time. With 24 taps and a pass
    // band of 10, turns 0 to 10 have the level `gain` and turns 11 to 14 the four slopes.
    int taps, passBand;
    double gain;
    std::array<double, 4> slope;
    std::array<double, 3> edge;  // the first values after the 0 at either end
};

// Sums the cosines of the spectrum around the middle and mirrors the result, so only one side is
// computed. Point 0 stays 0, and the three points next to either end come from `edge` instead of
// the sum.
std::vector<double> makeImpulse(const Kernel& kernel) {
    const int length = kernel.taps * pointsPerSample, middle = length / 2;
    std::vector<double> impulse(static_cast<std::size_t>(length), 0.0);
    for (int i = 1; i <= middle; ++i) {
        const double angle = 2.0 * std::numbers::pi * (i - middle) / length;
        double value = kernel.gain;
        for (int turns = 1; turns <= kernel.passBand; ++turns) value += 2.0 * kernel.gain * std::cos(turns * angle);
        for (int j = 0; j < 4; ++j)
            value += 2.0 * kernel.slope[static_cast<std::size_t>(j)] * std::cos((kernel.passBand + 1 + j) * angle);
        value /= kernel.taps;
        if (i <= 3) value = kernel.edge[static_cast<std::size_t>(i) - 1];
        impulse[static_cast<std::size_t>(i)] = impulse[static_cast<std::size_t>(length - i)] = value;
    }
    return impulse;
}

// In C++ the remainder takes the sign of the dividend: with length 8, index -1 leaves -1, which
// becomes 7. `length` must be above 0.
int wrapped(int index, int length) noexcept {
    const int rest = index % length;
    return rest < 0 ? rest + length : rest;
}

}  // namespace

// One side of a symmetric filter, its middle value first, as init_sample expects it. The middle
// plus twice the rest is about 1, so halving keeps the level of low tones.
const std::array<double, 41> mipMapImpulse = {
    0.4900274,   0.31763828,  0.00990893,  -0.1041019,  -0.00971955, 0.0603716,   0.00941137,  -0.04095867, -0.00899369,
    0.02971806,  0.00847959,  -0.02225966, -0.00788476, 0.01690352,  0.00722661,  -0.01286996, -0.00652481, 0.00974696,
    0.00579846,  -0.00729403, -0.00506746, 0.00535836,  0.00434705,  -0.00383823, -0.00365775, 0.00265528,  0.00300989,
    -0.00175019, -0.00241732, 0.00107647,  0.00188637,  -0.00059036, -0.00142733, 0.00026186,  0.00104301,  -0.00005638,
    -0.00076416, -0.00005208, 0.00073218,  0.00065268,  0.00019916,
};

template <int taps>
InterpFlt<taps>::InterpFlt(const std::vector<double>& impulse) {
    // The slope of the last phase at tap 0 needs the point just past the impulse's end, which
    // counts as 0.
    const auto point = [&impulse](std::size_t i) { return i < impulse.size() ? impulse[i] : 0.0; };
    for (std::size_t phase = 0; phase < phaseCount; ++phase) {
        float coefs[taps], slopes[taps];
        // The last tap lies ahead of the position, at the impulse's start.
        for (std::size_t tap = 0; tap < taps; ++tap) {
            const std::size_t i = phase + phaseCount * (taps - 1 - tap);
            coefs[tap] = static_cast<float>(point(i));
            slopes[tap] = static_cast<float>(point(i + 1) - point(i));
        }
        for (std::size_t i = 0; i < taps / 4; ++i) {
            phases[phase].coefs[i] = Float4::load(coefs + 4 * i);
            phases[phase].slopes[i] = Float4::load(slopes + 4 * i);
        }
    }
}

// The upper 6 bits of the fraction choose one of 64 phases, and the other 26 blend towards the
// next one. A fraction of 0.5 + 1/128 gives phase 32 and a rest of 0.5. Reads taps / 2 - 1 samples
// before the whole position and taps / 2 after it, 11 and 12 with 24 taps, so the margins around a
// table must be at least that wide.
template <int taps>
float InterpFlt<taps>::interpolate(const float* signal, FixedPoint position) const noexcept {
    static_assert(phaseCount == 64);
    const auto fraction = static_cast<std::uint32_t>(position.raw);
    const Phase& phase = phases[fraction >> 26];
    const float rest = static_cast<float>(static_cast<int>(fraction & 0x3ffffff)) * 0x1p-26f;
    const float* const from = signal + position.whole() - (taps / 2 - 1);
    Float4 value, slope;
    for (std::size_t i = 0; i < taps / 4; ++i) {
        const Float4 x = Float4::load(from + 4 * i);
        value = value + x * phase.coefs[i];
        slope = slope + x * phase.slopes[i];
    }
    return laneSum(value + slope * Float4(rest));
}

// An output sample costs 24 taps once or 12 taps twice, so both rates take about the same work.
InterpPack::InterpPack()
    : atOutputRate(makeImpulse(
          { 24, 10, 0.99417, { 0.7592, 0.32125, 0.0579, 0.00213 }, { 0.00084549, 0.00025079, 0.00028614 } })),
      atDoubleRate(makeImpulse(
          { 12, 5, 0.99597, { 0.87461, 0.48507, 0.11618, 0.00569 }, { 0.00174228, 0.00032273, 0.00035042 } })) {}

// Copies the filter. Each level has the same margins, however short its cycle; an odd length is
// rounded up when halved. At least one table is needed, since filling starts with levels[0].
void MipMapFlt::init_sample(int len, int add_len_pre, int add_len_post, int nbr_tables, const double* imp,
                            int nbr_taps) {
    impulse.assign(imp, imp + nbr_taps);
    marginBefore = add_len_pre;
    filled = 0;
    levels.clear();
    for (int i = 0; i < nbr_tables; ++i, len = (len + 1) / 2)
        levels.push_back({ std::vector<float>(static_cast<std::size_t>(len + add_len_pre + add_len_post)), len });
}

// The last level reached by exact halving: lengths 12, 6, 3, 2 give 2, because 3 has no exact
// half.
int MipMapFlt::highestOctave() const noexcept {
    int octave = 0;
    while (octave + 1 < get_nbr_tables() && 2 * get_len(octave + 1) == get_len(octave)) ++octave;
    return octave;
}

// The cycle may arrive in pieces. What exceeds it is dropped, and the copies are built once, when
// its last sample comes in.
void MipMapFlt::fill_sample(const float* data, int nbr_spl) {
    const int count = std::min(nbr_spl, levels[0].length - filled);
    std::copy(data, data + count, levels[0].samples.begin() + marginBefore + filled);
    filled += count;
    if (count > 0 && filled == levels[0].length) check_sample_and_build_mip_map();
}

void MipMapFlt::check_sample_and_build_mip_map() {
    Level& first = levels[0];
    const float* const cycle = first.samples.data() + marginBefore;
    // Samples inside the cycle are copied onto themselves, so the source stays intact while the
    // margins fill, even if they are longer than the cycle.
    for (int i = 0; i < static_cast<int>(first.samples.size()); ++i)
        first.samples[static_cast<std::size_t>(i)] = cycle[wrapped(i - marginBefore, first.length)];

    for (std::size_t level = 1; level < levels.size(); ++level) {
        const float* const source = levels[level - 1].samples.data() + marginBefore;
        const int length = levels[level - 1].length;
        const auto at = [source, length](int i) { return static_cast<double>(source[wrapped(i, length)]); };
        // The first stored sample is number -marginBefore of this level, which lies at twice that
        // in the level above. The margins are thus filtered like the rest.
        int centre = -2 * marginBefore;
        for (float& sample : levels[level].samples) {
            double sum = impulse[0] * at(centre);
            for (int i = 1; i < static_cast<int>(impulse.size()); ++i)
                sum += impulse[static_cast<std::size_t>(i)] * (at(centre - i) + at(centre + i));
            sample = static_cast<float>(sum);
            centre += 2;
        }
    }
}

Downsampler2Flt::Downsampler2Flt() {
    static const auto coefs = halfband::design<7>(0.05);
    lanes.set_coefs(coefs.data());
}

void Downsampler2Flt::downsample_block(float* dst, const float* src, int nbr_spl) noexcept {
    auto filter = lanes;
    for (int i = 0; i < nbr_spl; ++i, src += 2) {
        const float early = src[0], late = src[1];
        const Float4 chains = filter.process({ late, late, early, early });
        dst[i] = lastLane(chains) + firstLane(chains);
    }
    lanes = filter;
}

// Keeps a pointer, and its voices keep tables of `mipMap`, so that must outlive its use here and
// not be initialised again meanwhile.
void ResamplerFlt::set_sample(const MipMapFlt& mipMap) noexcept {
    sample = &mipMap;
    current = {};
    clear_buffers();
}

// Counts in samples of the full-length cycle and wraps at either end. With length 2048, -1 becomes
// 2047, which is 1023.5 in the copy at level 1.
void ResamplerFlt::set_playback_pos(FixedPoint position) noexcept {
    const std::int64_t length = static_cast<std::int64_t>(sample->get_len(0)) << 32;
    const std::int64_t rest = position.raw % length;
    current.position.raw = (rest < 0 ? rest + length : rest) >> current.level;
}

void ResamplerFlt::clear_buffers() noexcept {
    downsampler.clear_buffers();
    fadePosition = fadeLength;
    applyPitch(false);
}

// `pitch` counts 65536 to the octave, with 0 as the cycle's own pitch. At 1.5 octaves, level 1
// advances 0.707 samples twice per output sample, which is 2.83 of the original. At -0.5, level 0
// advances 0.707 once. A step is always shorter than one sample, and the lower limit keeps it
// above 0.
ResamplerFlt::Voice ResamplerFlt::voiceFor(int pitch) const noexcept {
    // As far as the cycle can be halved exactly: positions couldn't be carried over to any other copy.
    pitch = std::clamp(pitch, -(30 << 16), ((sample->highestOctave() + 1) << 16) - 1);
    // 2^31 steps of 2^-32 are half a sample: a copy at its own pitch advances that far twice per output sample.
    const auto halfStep = static_cast<std::int64_t>(std::exp2((pitch & 0xffff) / 65536.0) * 0x1p31);
    const int octave = pitch >> 16;
    Voice voice;
    voice.doubleRate = octave >= 0;
    voice.level = std::max(octave, 0);
    voice.step.raw = voice.doubleRate ? halfStep : halfStep >> (-octave - 1);
    voice.table = sample->get_table(voice.level);
    voice.length = sample->get_len(voice.level);
    voice.position.raw = voice.level > current.level ? current.position.raw >> (voice.level - current.level)
                                                     : current.position.raw << (current.level - voice.level);
    return voice;
}

void ResamplerFlt::applyPitch(bool fade) noexcept {
    const Voice next = voiceFor(wantedPitch);
    // If the copy and the rate stay the same, only the step changes and the voice runs on from its
    // position, so there is nothing to fade.
    if (fade && (next.level != current.level || next.doubleRate != current.doubleRate)) {
        previous = current;
        fadePosition = 0;
    }
    current = next;
    // Stores the pitch as asked for, not as limited by voiceFor; otherwise one out of range would
    // be applied again for each piece.
    playedPitch = wantedPitch;
}

void ResamplerFlt::add(Voice& voice, float gain, float gainStep, int nbr_spl) noexcept {
    const FixedPoint end{ static_cast<std::int64_t>(voice.length) << 32 };
    const auto next = [&](const auto& filter) {
        const float value = filter.interpolate(voice.table, voice.position);
        voice.position = voice.position + voice.step;
        // One subtraction is enough, because a step is shorter than a sample and so than the
        // cycle.
        if (voice.position.raw >= end.raw) voice.position = voice.position - end;
        return value;
    };
    for (std::size_t i = 0; i < 2 * static_cast<std::size_t>(nbr_spl); i += 2, gain += gainStep) {
        if (voice.doubleRate) {
            // Both places are filled here, but only the first at the output rate. Half the gain
            // for each keeps the two kinds of voice equally loud after the downsampler.
            work[i] += 0.5f * gain * next(filters->atDoubleRate);
            work[i + 1] += 0.5f * gain * next(filters->atDoubleRate);
        } else {
            work[i] += gain * next(filters->atOutputRate);
        }
    }
}

void ResamplerFlt::interpolate_block(float* dst, int nbr_spl) noexcept {
    for (int done = 0, length = 0; done < nbr_spl; done += length) {
        // A new pitch waits for a running fade, so that both voices stay in tune with each other.
        if (fadePosition == fadeLength && wantedPitch != playedPitch) applyPitch(true);
        const bool fading = fadePosition < fadeLength;
        // A piece ends where the fade ends, so one call can finish a fade, take up a waiting pitch
        // and go on. `work` must hold twice the larger of maxBlock and fadeLength.
        length = std::min(nbr_spl - done, fading ? fadeLength - fadePosition : maxBlock);
        std::fill_n(work.begin(), 2 * length, 0.0f);
        if (fading) {
            constexpr float fadeStep = 1.0f / fadeLength;
            // Derived from the position for each piece, so the curve doesn't depend on how the
            // output is cut into blocks.
            const float gain = static_cast<float>(fadePosition) * fadeStep;
            add(previous, 1.0f - gain, -fadeStep, length);
            add(current, gain, fadeStep, length);
            fadePosition += length;
        } else {
            add(current, 1.0f, 0.0f, length);
        }
        downsampler.downsample_block(dst + done, work.data(), length);
    }
}

}  // namespace kqv::dsp::resampler

/*
 * Reverb in two parts: a delay line for each side gives the pre-delayed sound and its early
 * reflections, and their sum feeds a plate that makes the diffuse field. update() passes changed
 * filter and tank settings to the plate at once, but just marks the reflections as old. process()
 * rebuilds them at the start of a block and crossfades from the previous set, one crossfade at a
 * time. Dry, early and diffuse sound are then added with ramped levels, and a last filter removes
 * what lies below the audible range.
 */
#include "engine/modules/platitude.h"

#include "engine/dsp/design.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace kqv::pi::verb2 {
namespace {

using namespace param;

// Indices into `parameters`, so the order must match its rows.
enum Parameter {
    dryLevel,
    earlyLevel,
    diffuseLevel,
    preDelay,
    tapCount,
    duration,
    decay,
    stereoDepth,
    inputLowCut,
    inputHighCut,
    inputDiffusion,
    tankDecay,
    roomSize,
    pitchShift,
    pitchMode,
    tankLowCut,
    tankHighCut,
    tankDiffusion,
    freeze,
    flush
};
enum Group { levelGroup, reflectionGroup, inputGroup, filterGroup, tankGroup, freezeGroup };

// The two longest times are the limits of their parameters and also set the size of the delay
// lines, so they grow together.
constexpr double longestPreDelay = 0.5, longestDuration = 0.5, glide = 0.01, fadeSeconds = 0.02;

constexpr MapPoint dryPoints[] = { { 0.0, 0.0 }, { 0.2, 0.01 }, { 1.0, 1.0, true } };
constexpr MapPoint wetPoints[] = { { 0.0, 0.0 }, { 0.2, 0.1 }, { 1.0, 10.0, true } };
constexpr MapPoint sizePoints[] = { { 0.0, 1.0 / 256.0 }, { 0.75, 1.0, true }, { 1.0, 4.0 } };
constexpr MapPoint pitchPoints[] = { { 0.0, -1200.0 }, { 0.15, -250.0 }, { 0.2, -100.0 }, { 0.25, -50.0 },
                                     { 0.75, 50.0 },   { 0.8, 100.0 },   { 0.85, 250.0 }, { 1.0, 1200.0 } };
constexpr MapPoint tankHz[] = { { 0.0, 2.5 }, { 0.1, 40.0, true }, { 0.9, 10240.0, true }, { 1.0, 40960.0, true } };

constexpr ParamRow share(const char* labels, int group, double glideSeconds) {
    return { labels, "%", linear(0.0, 1.0), 1.0, times(100.0, "%5.1f"), group, glideSeconds };
}

// The reflection rows have no glide: their delays can't slide without bending the pitch, so
// process() crossfades between whole sets instead.
constexpr ParamRow parameters[] = {
    // labels, unit, scale, initial, display, group, glide
    { "Dry level\nDry lvl\nDry", "dB", piecewise(dryPoints, 0.0, 1.0), 1.0, decibels("%+5.1f"), levelGroup, glide },
    { "Early reflection level\nEarly ref level\nEarly ref lvl\nEarly lvl\nER lvl\nERl", "dB",
      piecewise(wetPoints, 0.0, 10.0), 0.316228, decibels("%+5.1f"), levelGroup, glide },
    { "Diffuse field level\nDiffuse fld level\nDiffuse fld lvl\nDiffuse lvl\nDiffuse\nDif", "dB",
      piecewise(wetPoints, 0.0, 10.0), 0.1, decibels("%+5.1f"), levelGroup, glide },
    { "Predelay time\nPredelay T\nPredelay\nPredly\nPdl", "ms", logSegments(8, 0.0, longestPreDelay), 0.025,
      milliseconds("%5.1f"), reflectionGroup },
    { "Number of taps\nNbr taps\nER taps\nETp", "", integer(0, 50), 16.0, plain("%.0f"), reflectionGroup },
    { "Early reflection duration\nEarly ref duration\nEarly ref dur\nER dur\nEDu", "ms",
      logSegments(8, 0.001, longestDuration), 0.25, milliseconds("%5.1f"), reflectionGroup },
    { "Early reflection decay\nEarly ref decay\nER decay\nER dcy\nEDc", "dB", logSegments(8, 0.01, 1.0), 0.1,
      decibels("%+5.1f"), reflectionGroup },
    share("Early reflection stereo depth\nEarly ref stereo\nER stereo\nER st\nESt", reflectionGroup, 0.0),
    { "Input low-cut frequency\nInput LC freq\nIn LC freq\nInLCFrq\nILF", "Hz", logarithmic(20.0, 20480.0), 80.0,
      plain("%5.0f"), inputGroup, glide },
    { "Input high-cut frequency\nInput HC freq\nIn HC freq\nInHCFrq\nIHF", "Hz", logarithmic(20.0, 20480.0), 20480.0,
      plain("%5.0f"), inputGroup, glide },
    share("Input diffusion\nInput diff\nIn diff\nIDf", inputGroup, glide),
    { "Decay coefficient\nDecay coef\nDecay\nDcy", "", saturating(), 0.5, times(100.0, "%5.1f"), tankGroup, glide },
    { "Room size\nSize\nSz", "%", piecewise(sizePoints, 1.0 / 256.0, 4.0), 1.0, times(100.0, "%5.1f"), tankGroup },
    { "Pitch shift\nPitch\nPtS", "cents", piecewise(pitchPoints, -1200.0, 1200.0), 0.0, plain("%+5.0f"), tankGroup },
    { "Pitch shift mode\nPitch mode\nPitchM\nPSM", "", choice("Single\nMulti"), 1.0, chosenText(), tankGroup },
    { "Tank low-cut frequency\nTank LC freq\nTnk LC freq\nTkLCFrq\nTLF", "Hz", piecewise(tankHz, 2.5, 40960.0), 2.5,
      plain("%5.0f"), filterGroup, glide },
    { "Tank high-cut frequency\nTank HC freq\nTnk HC freq\nTkHCFrq\nTHF", "Hz", piecewise(tankHz, 2.5, 40960.0),
      40960.0, plain("%5.0f"), filterGroup, glide },
    share("Tank diffusion\nTank diff\nTk diff\nTDf", filterGroup, glide),
    { "Freeze\nFrz", "", choice("Off\nOn"), 0.0, chosenText(), freezeGroup },
    { "Flush\nFlu", "", choice("Off\nOn"), 0.0, chosenText(), freezeGroup },
};

constexpr ModuleIdentity identity{
    "platitude", "Platitude Reverb\nPlatitudeVerb\nPlatitude\nPlat\nPV", "reverb\nspatial", parameters, 1, 2
};

/// A number from 0 up to 1 that depends only on `x`, so that a room always has the same walls.
double scattered(std::uint32_t x) noexcept {
    // Each step can be undone, so different x give different numbers, while neighbours end up far
    // apart. 0 stays 0, and the largest result is just below 1.
    x ^= x >> 16;
    x *= 0x7feb352du;
    x ^= x >> 15;
    x *= 0x846ca68bu;
    x ^= x >> 16;
    return x * 0x1p-32;
}

}  // namespace

PlatitudeDesc::PlatitudeDesc() : ModuleDesc(identity) {}
Platitude::Platitude(piapi::HostInterface& newHost) : EffectModule(newHost, identity) {}

void Platitude::prepare(double newSampleRate, int maxBlockLength) {
    sampleRate = newSampleRate;
    plate.set_sample_freq(sampleRate);
    // A high-pass at 5 Hz, against a constant offset in the output.
    offsetFilter.tune({ 0.0, 0.0, 1.0, 1.0, 2.0 * dsp::squareRoot2, 1.0 }, dsp::prewarp(5.0, sampleRate));
    scratch.resize(static_cast<std::size_t>(maxBlockLength));
    for (Side& side : sides) {
        // Enough for the last reflection after the longest pre-delay: 44101 samples at 44100 Hz.
        side.line.set_max_len(static_cast<int>((longestPreDelay + longestDuration) * sampleRate) + 1);
        for (auto* buffer : { &side.delayed, &side.early, &side.diffuse })
            buffer->resize(static_cast<std::size_t>(maxBlockLength));
    }
}

void Platitude::update(Groups changed) noexcept {
    const auto now = [this](int parameter) { return static_cast<float>(value(parameter)); };
    levels = { now(dryLevel), now(earlyLevel), now(diffuseLevel) };
    // Keeps an earlier request: update() may run again, for another group, before process() has
    // rebuilt the reflections.
    areReflectionsOld = areReflectionsOld || changed[reflectionGroup];
    if (changed[inputGroup]) {
        plate.set_input_filter(now(inputLowCut), now(inputHighCut));
        plate.set_input_diffusion(now(inputDiffusion));
    }
    if (changed[filterGroup]) {
        plate.set_tank_filter(now(tankLowCut), now(tankHighCut));
        plate.set_tank_diffusion(now(tankDiffusion));
    }
    if (changed[tankGroup]) {
        plate.set_decay(now(tankDecay));
        plate.set_room_size(now(roomSize));
        plate.set_pitch_shift(now(pitchShift), isOn(pitchMode));
    }
    if (changed[freezeGroup]) {
        plate.set_freeze(isOn(freeze));
        // Flushes once when the switch goes on; while it stays on, other changes in this group
        // don't empty the tank again.
        if (isOn(flush) && !wasFlushed) plate.flush_tank();
        wasFlushed = isOn(flush);
    }
}

void Platitude::clear() noexcept {
    plate.clear_buffers();
    offsetFilter.clear_buffers();
    for (Side& side : sides) side.line.clear_buffers();
    // Makes the next process() build the reflections, as the equal fade positions say that no
    // crossfade is running.
    areReflectionsOld = true;
    fadePosition = fadeLength = 0;
}

/// Reflections at random distances, with random signs, under an envelope that falls to `decay` over `duration`.
void Platitude::fillTaps(Reflections& reflections, unsigned seed) const noexcept {
    // Gaps and gains draw from separate ranges of numbers: with 50 taps the gaps use at most 1 +
    // 4321 * 49 = 211730, which is below where the gains begin. The seed, 0 or 1, tells left from
    // right.
    constexpr unsigned step = 4321, gainSeed = 276544;
    const int count = static_cast<int>(value(tapCount));
    reflections.count = count;
    // Without taps the sum below would be 0, and the scale a division by it.
    if (count < 1) return;

    std::array<double, 50> gaps{};
    double sum = 0.0;
    // The 0.1 keeps neighbouring reflections apart and the sum above 0.
    for (unsigned i = 0; i < static_cast<unsigned>(count); ++i) sum += gaps[i] = scattered(seed + step * i) + 0.1;
    // Stretches the gaps so that the last tap falls at the end of the duration: gaps of 0.1, 0.4
    // and 0.5 over 12000 samples give delays of 1200, 6000 and 12000.
    const double scale = value(duration) * sampleRate / sum;
    // Negative, or 0 for a decay of 1. With a decay of 0.1 the envelope is about 0.32 halfway and
    // 0.1 at the end.
    const double fall = std::log(value(decay)) / (value(duration) * sampleRate);
    // More taps are each made softer, so that the sum doesn't grow as fast as their number: 16
    // give a level of 0.67, and 50 give 0.53.
    const double level = 1.0 / (std::sqrt(count / 64.0) + 1.0);
    double time = 0.0;
    for (unsigned i = 0; i < static_cast<unsigned>(count); ++i) {
        // Rounds the exact time, not a sum of rounded gaps, so the errors don't add up.
        const int delay = static_cast<int>(std::lround(time + gaps[i] * scale));
        // Carries a random size as well as a sign: 0.25 gives -0.5.
        const double sign = 2.0 * scattered(seed + gainSeed + step * i) - 1.0;
        reflections.taps[i] = { delay, static_cast<float>(sign * level * std::exp(fall * delay)) };
        time += gaps[i] * scale;
    }
}

void Platitude::makeReflections() noexcept {
    for (unsigned i : { 0u, 1u }) {
        // The set heard until now becomes the one to fade from. Calling this during a crossfade
        // would drop the older set in mid-fade, so process() waits for its end or, in a steady
        // block, does without the fade.
        sides[i].old = sides[i].current;
        sides[i].current.preDelay = static_cast<int>(std::lround(value(preDelay) * sampleRate));
        fillTaps(sides[i].current, i);
    }
    // Pulls the right side towards the left, which stays as it is. With a depth of 0.25, delays of
    // 1000 and 2000 become 1000 and 1250; with 0 both sides are equal. Both have the same number
    // of taps, so they can be paired by index.
    const float together = 1.0f - static_cast<float>(value(stereoDepth));
    for (std::size_t i = 0; i < static_cast<std::size_t>(sides[0].current.count); ++i) {
        const Reflections::Tap& left = sides[0].current.taps[i];
        Reflections::Tap& right = sides[1].current.taps[i];
        right.delay = static_cast<int>(
            std::lround(static_cast<float>(right.delay) + static_cast<float>(left.delay - right.delay) * together));
        right.gain += (left.gain - right.gain) * together;
    }
    areReflectionsOld = false;
}

void Platitude::reflect(Side& side, const float* in, int n) noexcept {
    // Adds up what one set of reflections makes of the line: the sound after the pre-delay, and
    // the taps, whose delays count from there.
    const auto answer = [&side, n](const Reflections& reflections, float* delayed, float* early) {
        std::fill_n(delayed, n, 0.0f);
        std::fill_n(early, n, 0.0f);
        side.line.mixTap(delayed, n, reflections.preDelay, 1.0f);
        for (std::size_t i = 0; i < static_cast<std::size_t>(reflections.count); ++i)
            side.line.mixTap(early, n, reflections.preDelay + reflections.taps[i].delay, reflections.taps[i].gain);
    };
    // Comes before the taps are read, as a pre-delay of 0 needs the current block.
    side.line.write(in, n);
    answer(side.current, side.delayed.data(), side.early.data());
    if (fadePosition >= fadeLength) return;
    // The old set borrows `diffuse` as a second scratch buffer, which is free until the plate
    // fills it later in process().
    answer(side.old, scratch.data(), side.diffuse.data());
    for (int i = 0; i < n; ++i) {
        // Falls from 1 to 0. The limit is needed when the fade ends within the block: with a
        // length of 960, position 900 and i = 100 would give a negative share.
        const float oldShare =
            std::max(0.0f, 1.0f - static_cast<float>(fadePosition + i) / static_cast<float>(fadeLength));
        const auto k = static_cast<std::size_t>(i);
        side.delayed[k] += (scratch[k] - side.delayed[k]) * oldShare;
        side.early[k] += (side.diffuse[k] - side.early[k]) * oldShare;
    }
}

void Platitude::process(const Block& block) noexcept {
    if (block.isSteady) {
        lastLevels = levels;
        makeReflections();
        fadePosition = fadeLength = 0;
    } else if (areReflectionsOld && fadePosition >= fadeLength) {
        // Changes that arrive during a crossfade gather in `areReflectionsOld` and are taken
        // together in one new set when it ends.
        makeReflections();
        fadePosition = 0;
        fadeLength = static_cast<int>(fadeSeconds * sampleRate);
    }
    const float perSample = 1.0f / static_cast<float>(block.n);
    const Levels step{ (levels.dry - lastLevels.dry) * perSample, (levels.early - lastLevels.early) * perSample,
                       (levels.diffuse - lastLevels.diffuse) * perSample };
    const auto n = static_cast<std::size_t>(block.n);
    for (std::size_t c : { 0, 1 }) {
        reflect(sides[c], block.in[c], block.n);
        for (std::size_t i = 0; i < n; ++i) {
            // The level is applied before the reflections are added to the plate's input, so it
            // also sets how strongly they excite the diffuse field.
            sides[c].early[i] *= lastLevels.early + step.early * static_cast<float>(i);
            sides[c].delayed[i] += sides[c].early[i];
        }
    }
    // Moves on after both sides are done, so that they fade alike. Stopping at the length marks
    // the crossfade as finished.
    fadePosition = std::min(fadePosition + block.n, fadeLength);

    // Takes both sides at once and overwrites `diffuse`, so reflect() must have finished with both
    // of them.
    plate.process_block(sides[0].diffuse.data(), sides[1].diffuse.data(), sides[0].delayed.data(),
                        sides[1].delayed.data(), block.n);
    for (std::size_t c : { 0, 1 })
        for (std::size_t i = 0; i < n; ++i) {
            const float k = static_cast<float>(i);
            // The early reflections already have their level from above and are added as they are.
            block.out[c][i] = block.in[c][i] * (lastLevels.dry + step.dry * k) + sides[c].early[i] +
                              sides[c].diffuse[i] * (lastLevels.diffuse + step.diffuse * k);
        }
    lastLevels = levels;

    offsetFilter.begin(block.n, block.isSteady);
    // Runs on a copy, which is written back below so that the filter continues in the next block.
    // It treats the whole mix in place, dry sound included.
    dsp::iir::StateVariable filter = offsetFilter;
    dsp::runBothSides(block.out, block.out, block.n, [&filter](dsp::Float4 x) { return filter.process_sample(x); });
    offsetFilter = filter;
}

}  // namespace kqv::pi::verb2

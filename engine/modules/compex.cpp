/*
 * Measures the power of both sides together, follows it with separate attack and release, smooths
 * it and reads a gain from a curve over the level in octaves. `update` turns the controls into
 * follower shares, a filter corner and a curve, which `process` then applies to both sides.
 * `findPower` carries its state from block to block and runs in `process` and `do_listen` alike,
 * so the level stays current in both. A changed curve comes in by mixing the gains of the old and
 * the new one.
 */
#include "engine/modules/compex.h"

#include "engine/dsp/simd_math.h"

#include <algorithm>
#include <cmath>

namespace kqv::pi::cpx {
namespace {

using namespace param;
using dsp::Float4;

enum Parameter { ratioHigh, ratioLow, threshold, attackSeconds, releaseSeconds, makeupGain, kneeShape };
enum Group { timeGroup, curveGroup };

// Turns octaves of amplitude into the dB shown: the initial threshold of -2 reads -12.0.
constexpr double dbPerOctave = 6.020599913279624;

constexpr ParamRow parameters[] = {
    // labels, unit, scale, initial, display, group
    { "RH\nRHi\nR.High\nRatio High\nRatio above threshold", "", ratio(), 1.0, oneToRatio("%.1f"), curveGroup },
    { "RL\nRLo\nR.Low\nRatio Low\nRatio below threshold", "", ratio(), 1.0, oneToRatio("%.1f"), curveGroup },
    { "Th\nThr\nThres\nThreshold", "dB", linear(-14.0, 2.0), -2.0, times(dbPerOctave, "%+5.1f"), curveGroup },
    { "A\nAtk\nAttack\nAttack Time", "ms", logarithmic(0.0001, 0.1), 0.0001, milliseconds("%5.1f"), timeGroup },
    { "R\nRls\nRelease\nRelease Time", "ms", logarithmic(0.001, 1.0), 0.15, milliseconds("%4.1f"), timeGroup },
    { "G\nGain\nMakeup gain", "dB", linear(-8.0, 8.0), 0.0, times(dbPerOctave, "%+5.1f"), curveGroup },
    { "KS\nKnSh\nKnee S\nKnee shape", "dB", linear(0.0, 4.0), 0.0, times(dbPerOctave, "%4.1f"), curveGroup },
};

constexpr ModuleIdentity identity{ "compex", "CompEx", "dyn:compressor\ndyn:gate/expander", parameters };

/// Between these levels the curve fades in, so that silence isn't raised: no effect below the first, full effect above
/// the second.
constexpr float silence = -14.0f, quiet = -10.0f;

}  // namespace

CompexDesc::CompexDesc() : ModuleDesc(identity) {}
Compex::Compex(piapi::HostInterface& newHost) : EffectModule(newHost, identity) {}

// The gain is the curve's output level minus the input level, so a slope of 1 changes nothing.
// With a threshold of -2, a slope of 0.5 above it and no knee or makeup, level 0 lies 2 above,
// comes out 1 above and gets a gain of -1, half the amplitude.
Float4 Compex::Curve::gain(Float4 level) const noexcept {
    const Float4 above = level - Float4(threshold), below(slopeBelow), beyond(slopeAbove);
    const Float4 slope = above.lanes < 0.0f ? below.lanes : beyond.lanes,
                 inner = (Float4(knee2) * above + Float4(knee1)) * above + Float4(knee0);
    const Float4 bent = abs(above).lanes < kneeHalf ? inner.lanes : (slope * above).lanes;
    // Scales the curve's part only; the makeup gain acts in silence too. Level -12 gets half the
    // effect.
    const Float4 heard = limited((level - Float4(silence)) * Float4(1.0f / (quiet - silence)), Float4(), Float4(1.0f));
    return limited(bent - above, Float4(-16.0f), Float4(8.0f)) * heard + Float4(makeup);
}

// The same form as dsp::iir::StateVariable, without what a low-pass doesn't need.
void Compex::Smoother::tune(double cornerHz, double sampleRate) noexcept {
    constexpr double damping = 1.85;
    // The coefficients give the change of each memory, not its new value. A constant input makes
    // `rise` zero once `low` has reached it, so the level passes unscaled.
    const double g = 1.0 / dsp::prewarp(cornerHz, sampleRate), scale = 2.0 / (1.0 + g * (g + damping));
    tuning.set({ g * scale, -g * (g + damping) * scale, g * g * scale });
}

template <typename Next>
void Compex::Smoother::process(float* out, int length, bool isSteady, Next next) noexcept {
    auto way = tuning.over(length, isSteady);
    // Lane k works on the sample 2k steps back, so its coefficients start that much earlier on the
    // ramp. Otherwise the four filters would treat the same sample with different tunings.
    for (std::size_t i = 0; i < way.now.size(); ++i)
        way.now[i] = way.now[i] - way.step[i] * Float4(0.0f, 2.0f, 4.0f, 6.0f);
    Float4 nowBand = band, nowLow = low, last, beforeLast;  // the compiler can't keep members in registers here
    const auto step = [&](float x) {
        const auto& [g0, g1, g2] = way.next();
        // Each lane takes what the lane before it put out two steps ago, so `beforeLast` must be
        // used before it is moved on.
        const Float4 rise = dsp::shiftIn(x, beforeLast) - nowLow, lastBand = nowBand, lastLow = nowLow;
        nowBand = (lastBand + g1 * lastBand) + g0 * rise;
        nowLow = (lastLow + g0 * lastBand) + g2 * rise;
        beforeLast = last;
        last = Float4(0.5f) * (lastLow + nowLow);
    };
    // A lane keeps its memory before the block has reached it and after it has left.
    constexpr int behind = 6;
    const auto stepSomeLanes = [&](int i) {
        const Float4 lastBand = nowBand, lastLow = nowLow;
        // `next` advances the follower, so it is called once for each sample, in order, and not
        // past the end.
        step(i < length ? next(i) : 0.0f);
        // At step i, lane k holds sample i - 2k, which must lie inside the block. With 64 samples,
        // step 66 leaves only lanes 2 and 3 at work, on samples 62 and 60.
        const int first = (i - length + 2) / 2, final = i / 2;
        nowBand = dsp::mergeLanes(first, final, nowBand, lastBand);
        nowLow = dsp::mergeLanes(first, final, nowLow, lastLow);
    };
    int i = 0;
    for (; i < behind; ++i) stepSomeLanes(i);
    for (; i < length; ++i) {
        step(next(i));
        out[i - behind] = dsp::lastLane(last);
    }
    // Six more steps bring the last samples through all lanes, so the output isn't late. Blocks
    // shorter than six samples get their whole output here.
    for (; i < length + behind; ++i) {
        stepSomeLanes(i);
        out[i - behind] = dsp::lastLane(last);
    }
    band = nowBand;
    low = nowLow;
}

void Compex::update(Groups changed) noexcept {
    if (changed[timeGroup]) {
        const double up = value(attackSeconds), down = value(releaseSeconds);
        const auto shareOf = [this](double seconds) {
            // `expm1` keeps precision for tiny shares. A time of one sample or less makes the
            // follower jump at once.
            return sampleRate * seconds > 1.0
                       ? static_cast<float>(-std::expm1(-0.4804530139182014 / (sampleRate * seconds)))
                       : 1.0f;
        };
        attack = shareOf(up);
        release = shareOf(down);
        // The faster of the two times sets the smoothing: 50 ms and 150 ms give 20 Hz.
        const double cornerHz = std::clamp(1.0 / std::min(up, down), 1.0, 2000.0);
        smoother.tune(cornerHz, sampleRate);
    }
    // New times alone must not start a fade between curves.
    if (!changed[curveGroup]) return;
    const float above = static_cast<float>(value(ratioHigh)), below = static_cast<float>(value(ratioLow));
    Curve wanted;
    wanted.threshold = static_cast<float>(value(threshold));
    wanted.slopeAbove = above;
    wanted.slopeBelow = below;
    // A low threshold makes everything quieter; a sound at -24 dB keeps its level.
    constexpr float reference = -4.0f;
    // With a threshold of -6 and a slope of 0.5 this adds 1, just what the curve takes from a
    // sound at -4. Thresholds above -4 add nothing.
    wanted.makeup =
        static_cast<float>(value(makeupGain)) - (1.0f - above) * std::min(0.0f, wanted.threshold - reference);
    // A parabola that meets both lines at the knee's ends.
    wanted.kneeHalf = std::max(0.01f, static_cast<float>(value(kneeShape))) / 2.0f;
    const float bend = (above - below) / 4.0f;
    wanted.knee2 = bend / wanted.kneeHalf;
    wanted.knee1 = (below + above) / 2.0f;
    wanted.knee0 = bend * wanted.kneeHalf;
    curve.to(wanted);
}

void Compex::clear() noexcept {
    power = 0.0f;
    smoother.clear();
}

void Compex::findPower(const float* const* in, int n, bool isSteady, float* powers) noexcept {
    const float *const left = in[0], *const right = in[1], up = attack, down = release;
    float now = power;
    smoother.process(powers, n, isSteady, [&](int i) {
        // The tiny offset keeps silence from decaying into denormal numbers.
        const float rise = 0.5f * (left[i] * left[i] + right[i] * right[i]) + 1e-30f - now;
        const float risen = rise * up, fallen = rise * down;  // both at once: the next sample waits for this one
        return now += rise > 0.0f ? risen : fallen;
    });
    power = now;
}

void Compex::process(const Block& block) noexcept {
    // Zeroed because the search for the peak reads the whole array, even after a short block.
    alignas(16) float powers[maxBlock]{}, gains[maxBlock];
    findPower(block.in, block.n, block.isSteady, powers);
    dsp::Ramp share = curve.over(block.n, block.isSteady);
    const Curve now = curve.now(), before = curve.before();

    float highest = 0.0f;
    for (const float x : powers) highest = std::max(highest, x);
    const float loudest = 0.5f * dsp::fastLog2(highest);
    // Both curves must be at rest with equal makeup, or a fade between them would be cut short.
    // Then one constant gain does for the block.
    if (now.restsUpTo(loudest) && before.restsUpTo(loudest) && now.makeup == before.makeup) {
        const float gain = dsp::fastExp2(now.makeup);
        for (int side : { 0, 1 })
            for (int i = 0; i < block.n; ++i) block.out[side][i] = block.in[side][i] * gain;
        return;
    }
    const Float4 tiny(1e-8f);  // rounding can make it slightly negative
    const bool isMoving = share.value < 1.0f;
    // The four lanes hold the new curve's share for four successive samples, hence the advance by
    // four steps below.
    Float4 part = Float4(share.value) + Float4(share.step) * Float4(1.0f, 2.0f, 3.0f, 4.0f);
    for (int i = 0; i < block.n; i += 4) {
        const Float4 x = Float4::load(powers + i);
        const Float4 level = Float4(0.5f) * dsp::fastLog2(x.lanes > 0.0f ? x.lanes : tiny.lanes);
        Float4 gain = dsp::fastExp2(now.gain(level));
        if (isMoving) {
            const Float4 old = dsp::fastExp2(before.gain(level));
            gain = old + part * (gain - old);
            part = part + Float4(4.0f * share.step);
        }
        gain.store(gains + i);
    }
    for (int side : { 0, 1 })
        for (int i = 0; i < block.n; ++i) block.out[side][i] = block.in[side][i] * gains[i];
}

// The powers themselves are dropped; what counts is the state that `findPower` leaves for the next
// block. `n` must fit into `maxBlock`.
void Compex::do_listen(const float* const* in, int n) noexcept {
    float powers[maxBlock];
    findPower(in, n, false, powers);
    events.request_steady();
}

}  // namespace kqv::pi::cpx

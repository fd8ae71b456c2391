#include "engine/modules/compex.h"

#include <algorithm>
#include <cmath>

namespace kqv::pi::cpx {
namespace {

using namespace param;
using dsp::Float4;

enum Parameter { ratioHigh, ratioLow, threshold, attackSeconds, releaseSeconds, makeupGain, kneeShape };
enum Group { timeGroup, curveGroup };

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

/// Below this level the curve lets go, so that silence isn't pulled up: wholly at the first, not at all at the second.
constexpr float silence = -14.0f, quiet = -10.0f;

}  // namespace

CompexDesc::CompexDesc() : ModuleDesc(identity) {}
Compex::Compex(piapi::HostInterface& newHost) : EffectModule(newHost, identity) {}

float Compex::Curve::gain(float level) const noexcept {
    const float above = level - threshold;
    const float outer = (above < 0.0f ? slopeBelow : slopeAbove) * above,
                inner = (knee2 * above + knee1) * above + knee0;
    const float change = (std::abs(above) < kneeHalf ? inner : outer) - above;
    return std::clamp(change, -16.0f, 8.0f) * std::clamp((level - silence) / (quiet - silence), 0.0f, 1.0f) + makeup;
}

void Compex::update(Groups changed) noexcept {
    if (changed[timeGroup]) {
        const double up = value(attackSeconds), down = value(releaseSeconds);
        const auto shareOf = [this](double seconds) {
            return sampleRate * seconds > 1.0
                       ? static_cast<float>(-std::expm1(-0.4804530139182014 / (sampleRate * seconds)))
                       : 1.0f;
        };
        attack = shareOf(up);
        release = shareOf(down);
        const double cornerHz = std::clamp(1.0 / std::min(up, down), 1.0, 2000.0);
        for (auto& smoother : smoothers)
            smoother.tune({ 1.0, 0.0, 0.0, 1.0, 1.85, 1.0 }, dsp::prewarp(cornerHz, sampleRate));
    }
    if (!changed[curveGroup]) return;
    const float above = static_cast<float>(value(ratioHigh)), below = static_cast<float>(value(ratioLow));
    Curve wanted;
    wanted.threshold = static_cast<float>(value(threshold));
    wanted.slopeAbove = above;
    wanted.slopeBelow = below;
    // A low threshold makes everything quieter; a sound at -24 dB keeps its level.
    constexpr float reference = -4.0f;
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
    for (auto& smoother : smoothers) smoother.clear_buffers();
}

void Compex::findPower(const float* const* in, int n, bool isSteady, float* powers) noexcept {
    float now = power;
    for (int i = 0; i < n; ++i) {
        const float rise = 0.5f * (in[0][i] * in[0][i] + in[1][i] * in[1][i]) + 1e-30f - now;
        powers[i] = now += rise * (rise > 0.0f ? attack : release);
    }
    power = now;
    auto sections = smoothers;
    for (auto& section : sections) section.begin(n, isSteady);
    for (int i = 0; i < n; ++i) {
        Float4 x(powers[i]);
        for (auto& section : sections) x = section.process_sample(x);
        powers[i] = dsp::firstLane(x);
    }
    smoothers = sections;
}

void Compex::process(const Block& block) noexcept {
    float levels[maxBlock], gains[maxBlock];
    findPower(block.in, block.n, block.isSteady, levels);
    for (int i = 0; i < block.n; ++i) levels[i] = 0.5f * dsp::fastLog2(levels[i]);
    dsp::Ramp share = curve.over(block.n, block.isSteady);
    const Curve now = curve.now(), before = curve.before();
    for (int i = 0; i < block.n; ++i) gains[i] = dsp::fastExp2(now.gain(levels[i]));
    if (share.value < 1.0f)
        for (int i = 0; i < block.n; ++i) {
            const float old = dsp::fastExp2(before.gain(levels[i]));
            gains[i] = old + share.next() * (gains[i] - old);
        }
    for (int side : { 0, 1 })
        for (int i = 0; i < block.n; ++i) block.out[side][i] = block.in[side][i] * gains[i];
}

void Compex::do_listen(const float* const* in, int n) noexcept {
    float powers[maxBlock];
    findPower(in, n, false, powers);
    events.request_steady();
}

}  // namespace kqv::pi::cpx

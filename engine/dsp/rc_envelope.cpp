#include "engine/dsp/rc_envelope.h"

#include "engine/dsp/toolbox/numeric.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace kqv::dsp::ctrl::env {
namespace {

constexpr double attackAim = 1.5;    // the closer to 1, the rounder the attack
constexpr double fallMargin = 0.01;  // a falling curve ends with 1 % of its distance left
constexpr float endlessSeconds = 1999.0f;
constexpr int endless = std::numeric_limits<int>::max();

}  // namespace

AdsrRc::AdsrRc() noexcept {
    set_sample_freq(sampleRate);
}

void AdsrRc::set_sample_freq(float hz) noexcept {
    sampleRate = hz;
    set_atk_time(attackSeconds);
    set_dcy_time(decaySeconds);
    set_sus_time(sustainSeconds);
    set_sus_lvl(sustainLevel);
    set_rls_time(releaseSeconds);
}

void AdsrRc::set_atk_time(float seconds) noexcept {
    attackSeconds = seconds;
    shape(attack, 1.0, attackAim - 1.0, std::log((attackAim - 1.0) / attackAim), seconds);
}

void AdsrRc::set_dcy_time(float seconds) noexcept {
    decaySeconds = seconds;
    shape(decay, sustainLevel, fallMargin, std::log(fallMargin), seconds);
}

void AdsrRc::set_sus_time(float seconds) noexcept {
    sustainSeconds = seconds;
    shape(sustain, 0.0, fallMargin, seconds >= endlessSeconds ? 0.0 : std::log(fallMargin), seconds);
}

void AdsrRc::set_sus_lvl(float newLevel) noexcept {
    sustainLevel = tovex::clamp01(newLevel);
    set_dcy_time(decaySeconds);
    if (stage == sustain && sustainSeconds >= endlessSeconds) enter(decay);  // glides to the new level and holds it
}

void AdsrRc::set_rls_time(float seconds) noexcept {
    releaseSeconds = seconds;
    shape(release, 0.0, fallMargin, std::log(fallMargin), seconds);
}

void AdsrRc::note_on() noexcept {
    enter(attack);
}

void AdsrRc::note_off() noexcept {
    if (stage != idle && stage != release) enter(release);
}

void AdsrRc::process_block(float* dst, int nbr_spl) noexcept {
    while (nbr_spl > 0) {
        if (stage == idle) {
            std::fill_n(dst, nbr_spl, 0.0f);
            return;
        }
        const int run = std::min(nbr_spl, samplesLeft);
        if (samplesLeft == endless) {
            std::fill_n(dst, run, static_cast<float>(level));
        } else {
            for (int i = 0; i < run; ++i) {
                dst[i] = static_cast<float>(aim + distance);
                distance *= factor;
            }
            samplesLeft -= run;
            // The last step of a short stage would lead beyond its end, and so out of 0..1.
            level = samplesLeft > 0 ? aim + distance : curves[stage].finalLevel;
            skipArrivedStages();
        }
        dst += run;
        nbr_spl -= run;
    }
}

void AdsrRc::shape(Stage which, double finalLevel, double margin, double logOfShrinkage, float seconds) noexcept {
    const double samples = std::max(1.0, static_cast<double>(seconds) * sampleRate);  // NaN gives 1 as well
    curves[which] = { finalLevel, margin, logOfShrinkage / samples };
    if (which != stage) return;
    startCurve();
    if (which == decay) {  // starts its full time again, and reaches the sustain level exactly at its end
        distance = (level - finalLevel) / (1.0 - fallMargin);
        aim = level - distance;
        samplesLeft = static_cast<int>(std::min(std::round(samples), endless - 1.0));
    }
    skipArrivedStages();
}

void AdsrRc::enter(Stage next) noexcept {
    stage = next;
    startCurve();
    skipArrivedStages();
}

/// Starts the current stage's curve at the current level.
void AdsrRc::startCurve() noexcept {
    const Curve& curve = curves[stage];
    const double above = level - curve.finalLevel;
    const bool arrived = std::abs(above) <= std::min(0.05, curve.margin);
    aim = arrived ? curve.finalLevel : curve.finalLevel - std::copysign(curve.margin, above);
    distance = level - aim;
    factor = std::exp(curve.logPerSample);
    if (curve.logPerSample == 0.0) {
        samplesLeft = endless;
    } else if (arrived) {
        samplesLeft = 0;
    } else {
        // The thousandth keeps a whole number of samples whole when rounding makes the quotient slightly too large.
        const double samples = std::log(curve.margin / std::abs(distance)) / curve.logPerSample;
        samplesLeft = static_cast<int>(std::min(std::ceil(samples - 0.001), endless - 1.0));
    }
}

void AdsrRc::skipArrivedStages() noexcept {
    while (stage != idle && samplesLeft <= 0) {
        stage = stage == release ? idle : static_cast<Stage>(stage + 1);
        if (stage == idle)
            level = 0.0;
        else
            startCurve();
    }
}

}  // namespace kqv::dsp::ctrl::env

// Attack, decay, sustain and release as the curves of a charging capacitor.
// Each curve aims a little beyond the level where its stage ends, so it arrives there after a known number of samples.
#pragma once

#include <array>

namespace kqv::dsp::ctrl::env {

/// One envelope of the audio thread, 0..1, one value a sample. Times in seconds. A setting that changes in the middle
/// of a stage bends the curve from there on; no jump is larger than 0.01.
class AdsrRc {
public:
    AdsrRc() noexcept;
    virtual ~AdsrRc() = default;

    void set_sample_freq(float hz) noexcept;
    void set_atk_time(float seconds) noexcept;  // from 0 to 1
    void set_dcy_time(float seconds) noexcept;
    void set_sus_time(float seconds) noexcept;  // 1999 and more: for as long as the gate stays open
    void set_sus_lvl(float level) noexcept;
    void set_rls_time(float seconds) noexcept;

    void note_on() noexcept;
    void note_off() noexcept;
    void process_block(float* dst, int nbr_spl) noexcept;

private:
    enum Stage { idle, attack, decay, sustain, release, stageCount };

    struct Curve {
        double finalLevel = 0.0;
        double margin = 0.01;        // how far beyond the final level the curve aims
        double logPerSample = -1.0;  // of the factor by which the distance to the aim shrinks; 0 holds the level
    };

    void shape(Stage, double finalLevel, double margin, double logOfShrinkage, float seconds) noexcept;
    void enter(Stage) noexcept;
    void startCurve() noexcept;
    void skipArrivedStages() noexcept;

    std::array<Curve, stageCount> curves;
    Stage stage = idle;
    double level = 0.0;  // of the next sample
    // Doubles, because the slowest curves shrink by less than a millionth a sample.
    double aim = 0.0, distance = 0.0, factor = 1.0;
    int samplesLeft = 0;

    float sampleRate = 44100.0f;
    float attackSeconds = 0.005f, decaySeconds = 0.05f, sustainSeconds = 1999.0f, releaseSeconds = 0.1f;
    float sustainLevel = 0.75f;
};

}  // namespace kqv::dsp::ctrl::env

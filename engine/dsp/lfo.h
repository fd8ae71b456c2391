// Low-frequency oscillator of the modulation effects: ten waveforms, some of which stumble at random, then
// sample-and-hold, then smoothing. It is read once per slice, so each step covers any number of samples at once.
#pragma once

#include <array>
#include <random>
#include <variant>

namespace kqv::dsp::ctrl::lfo {

/// The settings of all oscillators. Phases and their offsets count in turns.
struct LfoSettings {
    double sampleFreq = 44100.0;
    double period = 1.0;           // s
    double chaos = 0.0;            // 0..1: how many of the stumbles are whole turns
    double phaseDist = 0.5;        // the first half of the waveform takes this share of the turn
    double phaseDistOffset = 0.0;  // where in the turn it starts
    bool isInverted = false;
    bool isUnipolar = false;  // 0..1 instead of -1..1
    std::array<double, 2> variation{};

    double periodSamples() const noexcept;
    /// Sign and polarity of a value that runs from -1 to 1.
    double shaped(double value) const noexcept;
};

class OscInterface {
public:
    virtual ~OscInterface() = default;

    virtual void configure(const LfoSettings& newSettings) noexcept = 0;
    virtual void set_phase(double phase) noexcept = 0;
    virtual double get_phase() const noexcept = 0;
    virtual void tick(int nbr_spl) noexcept = 0;
    virtual double get_val() const noexcept = 0;
    virtual void clear_buffers() noexcept {}
};

/// Bends a phase so that the waveform's halves take unequal shares of the turn.
class PhaseDistortion {
public:
    void configure(const LfoSettings& settings) noexcept;
    double apply(double phase) const noexcept;

private:
    bool isActive = false;
    double point = 0.5, offset = 0.0;
};

/// Bumps of the phase at random times: a wobble that returns, or a slide over a whole turn. The waveform thus never
/// drifts from its tempo.
class PhaseGenChaos {
public:
    void configure(const LfoSettings& settings) noexcept;
    void set_phase(double newPhase) noexcept { phase = newPhase; }
    double get_phase() const noexcept;
    void tick(int nbr_spl) noexcept;
    void clear_buffers() noexcept;

private:
    void startBump() noexcept;
    void endBump() noexcept;

    double phase = 0.0, periodSamples = 44100.0;
    int chaosLevel = 0;  // 0..256
    double untilBump = 0.0;
    bool isBumping = false, isWholeTurn = false;
    double bumpPosition = 0.0, bumpStep = 0.0, bumpHeight = 0.0, bumpValue = 0.0;  // position from -1 to 1
    std::minstd_rand random;
};

/// Any waveform that is a function of the phase.
class OscPhase final : public OscInterface {
public:
    using Wave = double (*)(double phase, const LfoSettings& settings);
    explicit OscPhase(Wave newWave) noexcept : wave(newWave) {}

    void configure(const LfoSettings& newSettings) noexcept override;
    void set_phase(double phase) noexcept override { generator.set_phase(phase); }
    double get_phase() const noexcept override { return generator.get_phase(); }
    void tick(int nbr_spl) noexcept override { generator.tick(nbr_spl); }
    double get_val() const noexcept override;
    void clear_buffers() noexcept override { generator.clear_buffers(); }

private:
    Wave wave;
    LfoSettings settings;
    PhaseGenChaos generator;
    PhaseDistortion distortion;
};

/// A sine whose phase jumps: 2 to 8 evenly spread steps, or two whose distance is variation 1. Variation 0 makes the
/// jumps up to 256 times faster.
class OscNPhase final : public OscInterface {
public:
    explicit OscNPhase(bool hasTwoSteps) noexcept : isBiphase(hasTwoSteps) {}

    void configure(const LfoSettings& newSettings) noexcept override;
    void set_phase(double newPhase) noexcept override;
    double get_phase() const noexcept override { return phase; }
    void tick(int nbr_spl) noexcept override;
    double get_val() const noexcept override;

private:
    bool isBiphase;
    LfoSettings settings;
    PhaseDistortion distortion;
    double phase = 0.0, phaseStep = 0.0, counter = 0.0, counterStep = 0.0, jump = 0.5, speed = 1.0;
    int steps = 2;
};

/// Random curves that turn about once per period. The noise is made at about 700 Hz, whatever the rate.
class OscNoiseFlt final : public OscInterface {
public:
    explicit OscNoiseFlt(int newOrder) noexcept : order(newOrder) {}

    void configure(const LfoSettings& newSettings) noexcept override;
    void set_phase(double newPhase) noexcept override { phase = newPhase; }
    double get_phase() const noexcept override { return phase; }
    void tick(int nbr_spl) noexcept override;
    double get_val() const noexcept override { return stages[order - 1]; }
    void clear_buffers() noexcept override;

private:
    int order;  // low-pass stages, 1 or 2
    double phase = 0.0, phaseStep = 0.0, coef = 1.0, gain = 1.0;
    double stages[2] = {};
    int interval = 64, counter = 0;  // samples between two random values
    std::minstd_rand random;
};

class LfoModule {
public:
    enum class Type { sine, triangle, square, saw, parabola, nPhase, biphase, variSlope, noiseFlt1, noiseFlt2 };

    LfoModule() noexcept { configure(); }

    void set_sample_freq(double hz) noexcept { change(settings.sampleFreq, hz); }
    void set_period(double seconds) noexcept { change(settings.period, seconds); }
    /// The new waveform continues at the old one's phase.
    void set_type(Type newType) noexcept;
    void set_phase(double phase) noexcept;
    void set_chaos(double amount) noexcept { change(settings.chaos, amount); }
    void set_phase_dist(double point) noexcept { change(settings.phaseDist, point); }
    void set_phase_dist_offset(double offset) noexcept { change(settings.phaseDistOffset, offset); }
    void set_sign(bool isInverted) noexcept { change(settings.isInverted, isInverted); }
    void set_polarity(bool isUnipolar) noexcept { change(settings.isUnipolar, isUnipolar); }
    void set_variation(int index, double value) noexcept {
        change(settings.variation[static_cast<std::size_t>(index)], value);
    }
    /// How long a value is held, as a share of the period; 0 turns the stage off.
    void set_snh(double share) noexcept;
    /// How long the smoothing takes, as a share of the period; 0 turns it off.
    void set_smooth(double share) noexcept;

    void tick(int nbr_spl) noexcept;
    double get_val() const noexcept { return smoothShare > 0.0 ? smoothed[2] : unsmoothed(); }
    double get_phase() const noexcept { return osc().get_phase(); }
    void clear_buffers() noexcept;

private:
    using Oscillator = std::variant<OscPhase, OscNPhase, OscNoiseFlt>;
    static Oscillator makeOscillator(Type type) noexcept;

    template <class Value>
    void change(Value& setting, Value value) noexcept {
        if (setting == value) return;
        setting = value;
        configure();
    }
    void configure() noexcept;
    void tickPart(int nbr_spl) noexcept;
    double unsmoothed() const noexcept { return isHolding() ? held : osc().get_val(); }
    bool isHolding() const noexcept { return holdShare > 1e-6; }
    OscInterface& osc() noexcept;
    const OscInterface& osc() const noexcept;

    LfoSettings settings;
    Type type = Type::sine;
    Oscillator oscillator = makeOscillator(Type::sine);
    double holdShare = 0.0, holdPosition = 0.0, holdStep = 0.0, held = 0.0;
    double smoothShare = 0.0, smoothCoef = 0.0;
    std::array<double, 3> smoothed{};
};

}  // namespace kqv::dsp::ctrl::lfo

// What modules with an oscillator share: its eleven controls, and timing that doesn't depend on the slices.
#pragma once

#include "engine/dsp/framework/param_desc.h"
#include "engine/dsp/lfo.h"

#include <algorithm>
#include <array>
#include <cstddef>

namespace kqv::pi {

/// Oscillators are read every 64 samples, counted from the last clear and across slices: a host's block of 65 samples
/// ends in a slice of one, in which a whole step of the sweep would be a click.
class SweepSteps {
public:
    static constexpr int length = 64;

    void restart() noexcept { position = 0; }

    /// Calls `begin()` where a step starts, and `part(first, count, position)` for the part of it in this slice: its
    /// first sample in the slice, the number of samples, and how far into the step the first one is.
    template <class Begin, class Part>
    void run(int n, Begin begin, Part part) {
        for (int done = 0; done < n;) {
            if (position == 0) begin();
            const int count = std::min(n - done, length - position);
            part(done, count, position);
            done += count;
            position = (position + count) % length;
        }
    }

private:
    int position = 0;
};

/// A value that is known at the two ends of a step and moves evenly between them.
template <class Value>
struct StepRamp {
    Value start{}, end{};

    void moveTo(Value next) noexcept {
        start = end;
        end = next;
    }
    void jumpTo(Value next) noexcept { start = end = next; }
};

/// The oscillator's controls, in the order of their rows.
struct SweepControl {
    static constexpr int waveform = 0, hold = 1, smooth = 2, chaos = 3, phaseDist = 4, phaseDistOffset = 5, sign = 6,
                         polarity = 7, variation1 = 8, variation2 = 9, phaseSet = 10, count = 11;
    static constexpr int phaseGroup = 1;  // only a changed phase moves the oscillator; otherwise it runs on
};

/// A module's own rows, followed by those of its oscillator.
template <std::size_t own>
constexpr auto withSweep(const param::ParamRow (&rows)[own], double firstWaveform, const char* holdLabels) {
    using namespace param;
    constexpr auto share = [](const char* labels, double initial) {
        return ParamRow{ labels, "%", linear(0.0, 1.0), initial, times(100.0, "%5.1f") };
    };
    std::array<ParamRow, own + SweepControl::count> all{};
    std::copy_n(rows, own, all.begin());
    const ParamRow sweep[] = {
        { "W\nWavef\nWaveform", "", choice("Sine\nTriangle\nSquare\nSaw\nParabola\nBiphase\nN-Phase\nVarislope\nNoise"),
          firstWaveform, chosenText() },
        share(holdLabels, 0.0),
        share("Sm\nSmooth\nSmoothing", 0.0),
        share("C\nChaos\nChaos amt\nChaos amount", 0.0),
        share("PDA\nPhDistA\nPhDistAmt\nPhase dist amt\nPhase dist amount\nPhase distortion amount", 0.5),
        share("PDO\nPhDistO\nPhDistOfs\nPhase dist ofs\nPhase dist offset\nPhase distortion offset", 0.0),
        { "Si\nSign", "", choice("Normal\nInvert"), 0.0, chosenText() },
        { "Po\nPolar\nPolarity", "", choice("Bipolar\nUnipolar"), 0.0, chosenText() },
        share("V1\nVar 1\nVariation 1", 0.0),
        share("V2\nVar 2\nVariation 2", 0.0),
        { "PS\nPh set\nPhase set", "°", linear(0.0, 1.0), 0.0, times(360.0, "%3.0f"), SweepControl::phaseGroup },
    };
    std::copy_n(sweep, static_cast<std::size_t>(SweepControl::count), all.begin() + own);
    return all;
}

/// Passes all of them to an oscillator, except the phase. `valueOf(SweepControl)` returns natural values.
template <class ValueOf>
void setSweep(dsp::ctrl::lfo::LfoModule& lfo, ValueOf valueOf) noexcept {
    using Type = dsp::ctrl::lfo::LfoModule::Type;
    constexpr Type types[] = { Type::sine,    Type::triangle, Type::square,    Type::saw,      Type::parabola,
                               Type::biphase, Type::nPhase,   Type::variSlope, Type::noiseFlt2 };
    lfo.set_type(types[static_cast<int>(valueOf(SweepControl::waveform))]);
    lfo.set_snh(valueOf(SweepControl::hold));
    lfo.set_smooth(valueOf(SweepControl::smooth));
    lfo.set_chaos(valueOf(SweepControl::chaos));
    lfo.set_phase_dist(valueOf(SweepControl::phaseDist));
    lfo.set_phase_dist_offset(valueOf(SweepControl::phaseDistOffset));
    lfo.set_sign(valueOf(SweepControl::sign) >= 0.5);
    lfo.set_polarity(valueOf(SweepControl::polarity) >= 0.5);
    lfo.set_variation(0, valueOf(SweepControl::variation1));
    lfo.set_variation(1, valueOf(SweepControl::variation2));
}

/// A whole turn is the start.
inline double sweepPhase(double turns) noexcept {
    return turns >= 1.0 ? 0.0 : turns;
}

}  // namespace kqv::pi

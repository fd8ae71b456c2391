// Modules that filter, against the curves of their analogue formulas at every rate.
#include "tests/support/module_player.h"
#include "tests/support/tone.h"

#include <gtest/gtest.h>

#include <functional>

namespace kqv::pi {
namespace {

using namespace tovex::test;
using Complex = std::complex<double>;
constexpr double sampleRates[] = { 44100.0, 48000.0, 96000.0, 192000.0 };

double tangent(double hz, double rate) {
    return std::tan(std::numbers::pi * hz / rate);
}

struct Case {
    const char* name;
    int type;
    std::vector<std::pair<int, double>> settings;  // in their own units
    std::vector<double> tonesHz;
    std::function<Complex(double hz, double rate)> gain;
};

/// A filter whose corner keeps its place.
auto analogue(double cornerHz, std::array<double, 3> numerator, std::array<double, 3> denominator) {
    return [=](double hz, double rate) {
        const Complex s(0.0, tangent(hz, rate) / tangent(cornerHz, rate));
        return (numerator[0] + s * (numerator[1] + s * numerator[2])) /
               (denominator[0] + s * (denominator[1] + s * denominator[2]));
    };
}

/// Four stages in a loop, at four times the rate, where the loop is tuned up by what it pulls down.
auto ladder(double cornerHz, double resonance, double compensation, std::array<double, 5> weights) {
    return [=](double hz, double rate) {
        const double feedback = 4.0 * resonance, root = std::pow(feedback, 0.25);
        const double g = tangent(cornerHz, 4.0 * rate) / std::sqrt(1.0 - std::sqrt(2.0) * root + root * root);
        const Complex stage = g / (g + Complex(0.0, tangent(hz, 4.0 * rate)));
        Complex sum = 0.0;
        for (double weight : { weights[4], weights[3], weights[2], weights[1], weights[0] }) sum = sum * stage + weight;
        return sum * (1.0 + feedback * compensation) / (1.0 + feedback * std::pow(stage, 4.0));
    };
}

/// A circuit of known gain, input corner, resonance and taper of its pedal. The values follow from the GCB-95's parts.
Complex wahCircuit(double hz, double rate) {
    constexpr double gain = -32.2415, inputHz = 234.05, tankHz = 2250.79, share = 0.0215827, q = 2.69727,
                     taper = 0.514025;
    const Complex s(0.0, tangent(hz, rate) / tangent(inputHz, rate));
    const double w = 2.0 * std::numbers::pi * tankHz / rate, alpha = std::sin(w) / (2.0 * q);
    const double band = q * alpha / (2.0 * std::numbers::pi * tankHz * 68000.0 * 1e-8);
    const double back = -gain * (1.0 + std::cos(w)) / 2.0 * taper;
    const Complex z = std::polar(1.0, -2.0 * std::numbers::pi * hz / rate);
    return gain * s / (s + 1.0) *
           (share * (1.0 + alpha) + band - 2.0 * share * std::cos(w) * z + (share * (1.0 - alpha) - band) * z * z) /
           (1.0 + alpha + back - (2.0 * std::cos(w) + 2.0 * back) * z + (1.0 - alpha + back) * z * z);
}

TEST(FilterModules, FollowTheirFormulas) {
    const std::vector<double> wide = { 100.0, 700.0, 1000.0, 1400.0, 8000.0 };
    const Case cases[] = {
        { "wah",
          86,
          {},
          { 200.0, 678.82, 3000.0 },
          analogue(678.82, { 0.0, 1.01823, 0.067882 }, { 1.0, 0.804393 * 0.135764, 1.0 }) },
        { "wah, lowest and sharpest",
          86,
          { { 0, 120.0 }, { 1, 32.0 } },
          { 60.0, 300.0 },
          analogue(120.0, { 0.0, 0.18, 0.001875 }, { 1.0, 0.000651, 1.0 }) },
        { "tone",
          70,
          {},
          wide,
          analogue(530.0, { 13600.0 + 40000.0 * 0.38, 1026.08 * 0.38 + 4598.704 * 1.8, 1143.0157 * 0.62 },
                   { 33600.0, 12645.546 * 0.8, 819.2734375 }) },
        { "tone, bass, mid cut",
          70,
          { { 0, 0.0 }, { 1, -1.0 }, { 2, 1200.0 } },
          wide,
          analogue(1200.0, { 53600.0, 1026.08 + 4598.704 * 0.6, 0.0 }, { 33600.0, 12645.546 * 1.1, 819.2734375 }) },
        { "pedal wah", 87, {}, wide, wahCircuit },
        { "ladder LP4", 76, { { 2, 1000.0 } }, wide, ladder(1000.0, 0.0, 0.5, { 0, 0, 0, 0, 1 }) },
        { "ladder LP4, resonant",
          76,
          { { 2, 1000.0 }, { 3, 0.8 }, { 4, 1.0 } },
          wide,
          ladder(1000.0, 0.8, 1.0, { 0, 0, 0, 0, 1 }) },
        { "ladder LP2",
          76,
          { { 0, 1 }, { 2, 1000.0 }, { 3, 0.3 } },
          wide,
          ladder(1000.0, 0.3, 0.5, { 0, 0, 1, 0, 0 }) },
        { "ladder BP4", 76, { { 0, 2 }, { 2, 1000.0 } }, wide, ladder(1000.0, 0.0, 0.5, { 0, 0, 4, -8, 4 }) },
        { "ladder BP2", 76, { { 0, 3 }, { 2, 1000.0 } }, wide, ladder(1000.0, 0.0, 0.5, { 0, 2, -2, 0, 0 }) },
        { "ladder HP4",
          76,
          { { 0, 4 }, { 2, 1000.0 } },
          { 700.0, 8000.0 },
          ladder(1000.0, 0.0, 0.5, { 1, -4, 6, -4, 1 }) },
        { "ladder HP2", 76, { { 0, 5 }, { 2, 1000.0 } }, wide, ladder(1000.0, 0.0, 0.5, { 1, -2, 1, 0, 0 }) },
        { "ladder N4",
          76,
          { { 0, 6 }, { 2, 1000.0 } },
          { 100.0, 700.0, 8000.0 },
          ladder(1000.0, 0.0, 0.5, { 1, -4, 8, -8, 4 }) },
        { "ladder N2",
          76,
          { { 0, 7 }, { 2, 1000.0 } },
          { 100.0, 700.0, 8000.0 },
          ladder(1000.0, 0.0, 0.5, { 1, -2, 2, 0, 0 }) },
        { "ladder N2X",
          76,
          { { 0, 8 }, { 2, 1000.0 } },
          { 100.0, 1000.0, 8000.0 },
          ladder(1000.0, 0.0, 0.5, { 1, -4, 10.25, -12.5, 6.25 }) },
        { "ladder PK", 76, { { 0, 9 }, { 2, 1000.0 }, { 3, 0.8 } }, wide, ladder(1000.0, 0.8, 0.5, { 1, 0, 0, 0, 0 }) },
    };
    for (const Case& c : cases)
        for (double rate : sampleRates)
            for (double hz : c.tonesHz) {
                ModulePlayer player(c.type, rate);
                for (const auto& [index, value] : c.settings) player.setNatural(index, value);
                constexpr double level = 1e-4;  // below every bend
                const auto sound = player.play(sine(hz, rate, static_cast<int>(rate / 2), level));
                EXPECT_NEAR(levelDb(std::span(sound).subspan(sound.size() / 2), hz, rate),
                            toDb(level * std::abs(c.gain(hz, rate))), 0.1)
                    << c.name << ", " << hz << " Hz at " << rate;
            }
}

}  // namespace
}  // namespace kqv::pi

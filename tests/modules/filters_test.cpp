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
    // The bilinear transform maps a digital frequency to this analogue one. Dividing by the
    // tangent of the corner makes the two agree at the corner, while higher tones are stretched:
    // at 48 kHz, 8000 Hz over 1000 Hz gives 8.81 instead of 8. Tones must stay below half the
    // rate.
    return std::tan(std::numbers::pi * hz / rate);
}

struct Case {
    const char* name;
    int type;
    std::vector<std::pair<int, double>> settings;  // in their own units
    std::vector<double> tonesHz;
    // Takes the rate as well, because warping and rounded delays make the curve depend on it. The
    // test compares only the magnitude, so a delay or an all-pass may be left out.
    std::function<Complex(double hz, double rate)> gain;
};

/// A filter whose corner doesn't move.
auto analogue(double cornerHz, std::array<double, 3> numerator, std::array<double, 3> denominator) {
    return [=](double hz, double rate) {
        // At the corner s is exactly j. Coefficients are in ascending powers of s, so the first
        // one sets the gain at 0 Hz and the last the gain far above the corner.
        const Complex s(0.0, tangent(hz, rate) / tangent(cornerHz, rate));
        return (numerator[0] + s * (numerator[1] + s * numerator[2])) /
               (denominator[0] + s * (denominator[1] + s * denominator[2]));
    };
}

/// Four stages in a loop, at four times the rate, with the loop tuned up to compensate for its downward pull.
auto ladder(double cornerHz, double resonance, double compensation, std::array<double, 5> weights) {
    return [=](double hz, double rate) {
        // Each stage turns the phase by 45 degrees at its corner and leaves 1/sqrt(2). Four of
        // them leave a quarter, upside down, so a feedback of 4 is where the loop would ring
        // forever: resonance 1.
        const double feedback = 4.0 * resonance, root = std::pow(feedback, 0.25);
        // Closing the loop moves the resonant poles to g times this square root. Dividing by it
        // puts them back on the corner. At resonance 0.8 the root is 0.947, so the stages are
        // tuned 5.6 % higher; at 0 and at 1 it is 1 and nothing changes.
        const double g = tangent(cornerHz, 4.0 * rate) / std::sqrt(1.0 - std::sqrt(2.0) * root + root * root);
        const Complex stage = g / (g + Complex(0.0, tangent(hz, 4.0 * rate)));
        Complex sum = 0.0;
        // Sums the input and the four stage outputs, weights[0] being the input's. 1, -4, 6, -4, 1
        // is (1 - stage)^4, a high-pass of fourth order.
        for (double weight : { weights[4], weights[3], weights[2], weights[1], weights[0] }) sum = sum * stage + weight;
        // Feedback takes 1 + feedback away from the bass, and the compensation returns part of it.
        // At resonance 0.8 a compensation of 0.5 leaves 2.6 / 4.2, or -4.2 dB, and 1.0 leaves the
        // bass at full level.
        return sum * (1.0 + feedback * compensation) / (1.0 + feedback * std::pow(stage, 4.0));
    };
}

/// A circuit of known gain, input corner, resonance and taper of its pedal. The values follow from the GCB-95's parts.
Complex wahCircuit(double hz, double rate) {
    constexpr double gain = -32.2415, inputHz = 234.05, tankHz = 2250.79, share = 0.0215827, q = 2.69727,
                     taper = 0.514025;
    const Complex s(0.0, tangent(hz, rate) / tangent(inputHz, rate));
    // The usual digital resonance: the terms 1 + alpha, -2 cos w and 1 - alpha make up its
    // denominator.
    const double w = 2.0 * std::numbers::pi * tankHz / rate, alpha = std::sin(w) / (2.0 * q);
    const double band = q * alpha / (2.0 * std::numbers::pi * tankHz * 68000.0 * 1e-8);
    // A high-pass over that same denominator, 1 - 2z + z² times this factor, is fed back. The gain
    // is negative, so this is positive and adds to the denominator below.
    const double back = -gain * (1.0 + std::cos(w)) / 2.0 * taper;
    // Stands for a delay of one sample.
    const Complex z = std::polar(1.0, -2.0 * std::numbers::pi * hz / rate);
    // Input corner, then the closed loop: a share of the direct sound plus a band-pass, over the
    // resonance's denominator with the feedback added. Both filters have the same denominator,
    // which therefore cancels.
    return gain * s / (s + 1.0) *
           (share * (1.0 + alpha) + band - 2.0 * share * std::cos(w) * z + (share * (1.0 - alpha) - band) * z * z) /
           (1.0 + alpha + back - (2.0 * std::cos(w) + 2.0 * back) * z + (1.0 - alpha + back) * z * z);
}

/// Four stages whose feedback is a sample of the fast rate late. The slope of its bend at 0 is 1.203.
auto squeezer(double cornerHz, double resonance) {
    return [=](double hz, double rate) {
        const double turns = cornerHz / (4.0 * rate), distance = turns - 0.25;
        // At 1000 Hz and 48 kHz, turns is 0.0052. A resonance of 0.25 then gives a feedback of
        // 1.354 and a loudness of 1.235. At resonance 0 they are 0 and 1, and the four stages are
        // left alone.
        const double feedback = 11.0 * resonance / (((8.0 * turns + 5.0) * turns + 6.0) * turns + 2.0);
        const double loudness = (distance * distance * 24.0 + 0.5) * resonance + 1.0 - resonance;
        const double g = tangent(cornerHz, 4.0 * rate);
        const Complex stages = std::pow(g / (g + Complex(0.0, tangent(hz, 4.0 * rate))), 4.0);
        const Complex late = std::polar(1.0, -2.0 * std::numbers::pi * hz / (4.0 * rate));
        // A faint tone sees the bend as its slope at 0, hence the constant factor. With the
        // numbers above, the bass comes out at 1.235 / (1 + 1.354 * 1.203) = 0.47, or -6.6 dB.
        return loudness * stages / (1.0 + feedback * 1.203125 * late * stages);
    };
}

// The values index the table of forms in speaker(), so both must keep the same order.
enum Form { bell, shelfUp, shelfDown, resonantShelfUp, resonantShelfDown, highPass, lowPass };
struct Section {
    double hz;
    Form form;
    double gain, q;
};

/// A cabinet by the names of its filters, and one reflection of an eighth.
auto speaker(std::vector<Section> sections) {
    return [=](double hz, double rate) {
        // The reflection comes 24 samples late at 44.1 kHz, and the nearest whole number at other
        // rates: 26 at 48 kHz, 104 at 192 kHz. It moves the gain between 0.875 and 1.125.
        Complex product =
            1.0 - 0.125 * std::polar(1.0, -2.0 * std::numbers::pi * hz / rate * std::round(24.0 * rate / 44100.0));
        for (const auto& [sectionHz, form, g, q] : sections) {
            // A bell reaches root * root = g at its centre. The plain shelves pass through the
            // root of g at their corner, half of their decibels, and reach g at the far end. The
            // two passes ignore the gain.
            const double root = std::sqrt(g), fourth = std::sqrt(root);
            const std::array<double, 6> forms[] = {
                { 1.0, root / q, 1.0, 1.0, 1.0 / (root * q), 1.0 },
                { 1.0, fourth / q, root, 1.0, fourth / q / root, 1.0 / root },
                { g, root * fourth / q, root, 1.0, fourth / q, root },
                { 1.0, root / q, g, 1.0, 1.0 / q, 1.0 },
                { g, root / q, 1.0, 1.0, 1.0 / q, 1.0 },
                { 0.0, 0.0, 1.0, 1.0, 1.0 / q, 1.0 },
                { 1.0, 0.0, 0.0, 1.0, 1.0 / q, 1.0 },
            };
            const auto& f = forms[form];
            // The sections are in series, so their gains multiply and their order doesn't matter.
            // Each is warped around its own frequency.
            product *= analogue(sectionHz, { f[0], f[1], f[2] }, { f[3], f[4], f[5] })(hz, rate);
        }
        return product;
    };
}

// Numerator s and denominator 1 + s for analogue(). Together they leave 0.707 at the corner, which
// is -3 dB.
constexpr std::array<double, 3> allOrders{ 0.0, 1.0, 0.0 }, firstOrder{ 1.0, 1.0, 0.0 };
/// What distortions do to a faint sound, besides their low-cuts of 5 Hz.
auto lowCut(double cornerHz) {
    return analogue(cornerHz, allOrders, firstOrder);
}
auto butterworth(double cornerHz, bool isLowPass) {
    return analogue(cornerHz, { isLowPass ? 1.0 : 0.0, 0.0, isLowPass ? 0.0 : 1.0 }, { 1.0, std::sqrt(2.0), 1.0 });
}

/// The diodes' resistor and capacitor, which the trapezoidal rule bends a little.
Complex diodes(double hz, double rate) {
    // The corner is divided by its angle, not by its tangent, because the circuit isn't corrected
    // for the warping. At 44.1 kHz a tone of 8000 Hz therefore counts as 8.05 corners instead of
    // 8. The 1000 Hz must match control 1 of the test case.
    return 1.0 / (1.0 + Complex(0.0, tangent(hz, 4.0 * rate) / (std::numbers::pi * 1000.0 / (4.0 * rate))));
}

/// Its bass is held back by the drive of 8, and class A receives the sound twice.
Complex amplifier(double hz, double rate) {
    // Far below 300 Hz an eighth remains, or -18 dB, and far above it the whole sound. The 40 Hz
    // filter runs at four times the rate, so it is warped for that rate; the other two run at the
    // plain one.
    return 2.0 * analogue(300.0, { 0.125, 1.0, 0.0 }, firstOrder)(hz, rate) * butterworth(40.0, false)(hz, 4.0 * rate) *
           analogue(3000.0, { 1.0, 0.0, 0.0 }, firstOrder)(hz, rate);
}

Complex doubleDistortion(double hz, double rate) {
    const Complex s(0.0, tangent(hz, rate) / tangent(1000.0, rate)), square = s * s;
    // Two all-passes, each of gain 1 everywhere. At 0 Hz both are 1 and cancel; far above the
    // corner they are 1 and -1, and half their difference is 1. The result is a high-pass: at 1000
    // Hz it is (-1 - j) / 2, or -3 dB.
    const Complex direct = (square - 1.5 * s + 1.0) / (square + 1.5 * s + 1.0),
                  other = (1.0 - s) / (1.0 + s) * (square - 0.5 * s + 1.0) / (square + 0.5 * s + 1.0);
    Complex gain = (direct - other) / 2.0 * lowCut(30.0)(hz, rate) * butterworth(5000.0, true)(hz, rate);
    // Each pass is one stage of the distortion with its own low-cut and high-cut. The corners
    // repeat the settings of the test case and have to change together with them.
    for (double highHz : { 3000.0, 8000.0 })
        gain *= butterworth(300.0, false)(hz, rate) * butterworth(highHz, true)(hz, rate);
    return gain;
}

/// A note of 130.8 Hz that rings for a tenth of a second, with half of the resonance in its loop. The line is read by a
/// cubic through four samples.
Complex comb(double hz, double rate) {
    // The share that survives one period. After 0.1 s, or 13.08 periods, 2^-10 is left, which is
    // -60 dB. For one period that makes 0.589.
    const double noteHz = 440.0 * std::exp2(-21.0 / 12.0), kept = std::exp2(-100.0 / noteHz);
    const double damping = std::exp2(-0.5), high = 1.0 - std::pow(0.5, 4.0);
    // Centres the loop filter's rise around 1: 0.854 in the bass and its inverse, 1.171, at 4000
    // Hz. Times 0.589 the loop stays below 1 there, so the note dies away.
    const double level = std::sqrt(damping * std::sqrt(2.0 / (1.0 + high * high)));
    // At 48 kHz the period is 366.94 samples. The four samples read are 365 to 368 back, and d =
    // 1.94 is the place among them, always between the middle two, where a cubic is most accurate.
    const double period = rate / noteHz, whole = std::floor(period), d = 1.0 + period - whole;
    Complex loop = 0.0;
    for (int i = 0; i < 4; ++i) {
        double share = 1.0;
        // Lagrange's weights: each is 1 at its own sample and 0 at the other three.
        for (int k = 0; k < 4; ++k)
            if (k != i) share *= (d - k) / (i - k);
        loop += share * std::polar(1.0, -2.0 * std::numbers::pi * hz / rate * (whole - 1.0 + i));
    }
    loop *= kept * analogue(4000.0, { level, level, level }, { 1.0, damping, 1.0 })(hz, rate) *
            analogue(4000.0, { 1.0, high, 0.0 }, firstOrder)(hz, rate);
    // Echoes that each keep this part of the last add up to a power of 1 / (1 - kept²). The root
    // cancels that growth.
    const double share = std::sqrt(1.0 - kept * kept);
    return (share + (1.0 - share) * 0.09375) / (1.0 - loop);
}

TEST(FilterModules, FollowTheirFormulas) {
    const std::vector<double> wide = { 100.0, 700.0, 1000.0, 1400.0, 8000.0 };
    // The corners in the settings and in the formulas have to agree. Tones are left out where
    // almost nothing would remain to measure: the ladder's N4 and N2 are silent at their corner,
    // while N2X still leaves 0.5625 there, or -5 dB.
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
        { "diodes", 63, { { 1, 1000.0 } }, wide, diodes },
        { "amplifier", 64, { { 0, 300.0 }, { 8, 6.0 }, { 13, 3000.0 } }, wide, amplifier },
        { "double distortion",
          66,
          { { 0, 1000.0 }, { 1, 5000.0 }, { 4, 300.0 }, { 8, 3000.0 }, { 9, 300.0 }, { 13, 8000.0 } },
          { 300.0, 700.0, 1000.0, 1400.0, 8000.0 },
          doubleDistortion },
        { "simple distortion",
          69,
          { { 1, 300.0 }, { 2, 0.0 } },
          wide,
          [](double hz, double rate) { return lowCut(300.0)(hz, rate) * lowCut(30.0)(hz, rate); } },
        { "comb", 75, { { 1, 0.1 }, { 4, 0.5 } }, { 65.4, 130.8, 700.0, 3000.0, 8000.0 }, comb },
        { "eight open bands", 77, {}, { 60.0, 125.0, 700.0, 4000.0, 15000.0 }, [](double, double) { return 1.0; } },
        { "squeezer", 84, { { 0, 1000.0 }, { 1, 0.0 } }, wide, squeezer(1000.0, 0.0) },
        { "squeezer, resonant", 84, { { 0, 1000.0 }, { 1, 0.25 }, { 2, 0.0 } }, wide, squeezer(1000.0, 0.25) },
        { "speaker 0",
          83,
          {},
          { 100.0, 1050.0, 1700.0, 4000.0, 7000.0 },
          speaker({ { 320.0, bell, 0.870964, 3.0 },
                    { 1050.0, bell, 1.678804, 2.0 },
                    { 1500.0, bell, 0.630957, 3.0 },
                    { 10000.0, bell, 0.316228, 3.0 },
                    { 1700.0, shelfUp, 2.238721, 1.5 },
                    { 6500.0, shelfUp, 0.281838, 0.75 },
                    { 6500.0, shelfUp, 0.281838, 0.75 },
                    { 6500.0, shelfUp, 0.281838, 0.75 } }) },
        { "speaker 1A",
          83,
          { { 0, 1.0 } },
          { 73.0, 300.0, 1000.0, 1580.0, 3600.0, 7000.0 },
          speaker({ { 73.0, resonantShelfDown, 0.34, 1.3 },
                    { 73.0, highPass, 1.0, 1.25 },
                    { 144.0, bell, 0.5, 2.0 },
                    { 180.0, bell, 1.5, 2.0 },
                    { 300.0, bell, 0.85, 5.0 },
                    { 620.0, bell, 0.65, 7.0 },
                    { 760.0, resonantShelfUp, 0.98, 20.0 },
                    { 920.0, bell, 1.6, 10.0 },
                    { 1100.0, resonantShelfUp, 1.02, 15.0 },
                    { 1580.0, bell, 0.34, 4.0 },
                    { 2200.0, resonantShelfUp, 0.25, 1.6 },
                    { 3300.0, shelfUp, 0.75, 0.707 },
                    { 3600.0, lowPass, 1.0, 8.5 },
                    { 5000.0, bell, 2.25, 7.0 },
                    { 7000.0, shelfUp, 1.05, 18.0 },
                    { 9700.0, bell, 3.25, 4.0 } }) },
        { "speaker 1B",
          83,
          { { 0, 2.0 } },
          { 73.0, 300.0, 1000.0, 1780.0, 3700.0, 7000.0 },
          speaker({ { 73.0, resonantShelfDown, 0.34, 1.3 },
                    { 73.0, highPass, 1.0, 1.25 },
                    { 130.0, bell, 0.5, 2.0 },
                    { 170.0, bell, 2.0, 2.7 },
                    { 300.0, shelfDown, 0.8, 0.5 },
                    { 870.0, shelfUp, 1.1, 6.0 },
                    { 1780.0, shelfUp, 1.4, 4.7 },
                    { 3750.0, lowPass, 1.0, 0.8 },
                    { 3720.0, resonantShelfUp, 0.94, 20.0 },
                    { 6000.0, lowPass, 1.0, 0.8 },
                    { 8500.0, resonantShelfUp, 1.25, 4.0 },
                    { 10000.0, resonantShelfUp, 0.01, 1.0 } }) },
    };
    for (const Case& c : cases)
        for (double rate : sampleRates)
            for (double hz : c.tonesHz) {
                // A new player for each tone, so that nothing rings on from the last one.
                ModulePlayer player(c.type, rate);
                for (const auto& [index, value] : c.settings) player.setNatural(index, value);
                constexpr double level = 1e-4;  // below every bend
                const auto sound = player.play(sine(hz, rate, static_cast<int>(rate / 2), level));
                // The first quarter of a second is left out, for the filters and moving controls
                // to settle.
                EXPECT_NEAR(levelDb(std::span(sound).subspan(sound.size() / 2), hz, rate),
                            toDb(level * std::abs(c.gain(hz, rate))), 0.1)
                    << c.name << ", " << hz << " Hz at " << rate;
            }
}

TEST(Wah, StaysNearFullScaleWhereItResonates) {
    for (const double selectivity : { 5.0, 32.0 }) {
        ModulePlayer player(86, 48000.0);
        player.setNatural(1, selectivity);
        const auto sound = player.play(sine(678.8, 48000.0, 48000, 0.5));
        // By the formula for faint tones the default wah has a gain of 9.3 here, which would take
        // 0.5 to 4.7. The level has to settle at an RMS of 1 instead, at either selectivity, and
        // the maximum covers the start as well.
        EXPECT_LE(std::ranges::max(sound), 2.0f);
        EXPECT_NEAR(rmsDb(std::span(sound).subspan(24000)), 0.0, 0.1);
    }
}

// When the previous period is subtracted from a periodic wave, only noise is left.
TEST(CircuitWah, IsFreeOfNoiseAtHighRates) {
    constexpr std::size_t period = 384;
    // One hertz at a rate of 384 is just a way to get a period of 384 samples. Played at 192 kHz
    // it is a tone of 500 Hz.
    std::vector<float> tone = sine(1.0, period, 192000, 0.001);
    // Copies the first period over the rest, so that the input repeats to the last bit. Rounding
    // in the sine would otherwise count as noise of the module.
    for (std::size_t i = period; i < tone.size(); ++i) tone[i] = tone[i - period];
    ModulePlayer player(87, 192000.0);
    player.setNatural(1, 5.0);
    // The first pass only settles the module. The tone is 500 whole periods long, so the second
    // one continues it without a jump.
    player.play(tone);
    const auto sound = player.play(tone);
    std::vector<float> noise;
    for (std::size_t i = period; i < sound.size(); ++i) noise.push_back(sound[i] - sound[i - period]);
    EXPECT_LT(rmsDb(noise), rmsDb(sound) - 90.0);
}

}  // namespace
}  // namespace kqv::pi

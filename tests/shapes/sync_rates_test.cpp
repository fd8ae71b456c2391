/*
 * Checks the conversion between the position of a rate knob, 0 to 1, and the period it stands for
 * in seconds. The sync mode decides what the positions mean, and the length of a bar comes in as
 * an argument. One test goes from position to period, the other back again and then both ways in
 * turn.
 */
#include "engine/shapes/sync_rates.h"
#include "engine/shapes/sg.h"

#include <gtest/gtest.h>

namespace tovex {
namespace {

constexpr double barSeconds = 2.0;

TEST(SyncRates, PositionsMeanPeriods) {
    struct Case {
        int sync;
        float rate;
        double seconds;
    };
    // With bars of two seconds, 0 is four bars and 7/24 is one. Notes last eight cycles, so
    // position 69/127 gives 8 / 440 seconds.
    const Case cases[] = {
        { SgSync::bar, 0.0f, 8.0 },
        { SgSync::bar, 7.0f / 24.0f, 2.0 },
        { SgSync::bar, 1.0f, 0.125 },
        { SgSync::midiShot, 0.0f, 8.0 },
        { SgSync::midiShot, 1.0f, 0.001 },
        { SgSync::note, 0.0f, 8 / 8.1757989 },
        { SgSync::note, 69.0f / 127.0f, 8 / 440.0 },
        { SgSync::note, 1.0f, 8 / 12543.854 },
        { SgSync::none, 0.0f, 0.001 },
        { SgSync::seconds, 0.5f, 0.5009375 },
        { 9, 1.0f, 8.0 },
    };
    for (const Case& c : cases)
        EXPECT_NEAR(periodOfRate(c.rate, c.sync, barSeconds), c.seconds, 1e-7 * c.seconds)
            << "sync " << c.sync << ", " << c.rate;
}

TEST(SyncRates, PeriodsFindTheNearestPosition) {
    struct Case {
        int sync;
        double seconds;
        float rate;
    };
    const double a4 = 8 / 440.0, aSharp4 = 8 / 466.1637615;
    // The bar steps are 24ths, and position 1 shares its period with 23/24, which is the one that
    // comes back. The two mixes of a4 and aSharp4 lie just on either side of the middle between
    // two notes.
    const Case cases[] = {
        { SgSync::bar, 2.0, 7.0f / 24.0f },
        { SgSync::bar, 0.125, 23.0f / 24.0f },
        { SgSync::bar, 100.0, 0.0f },
        { SgSync::midiShot, 2.0, 7.0f / 24.0f },
        { SgSync::note, a4, 69.0f / 127.0f },
        { SgSync::note, 9.0, 0.0f },
        { SgSync::note, a4 * 0.51 + aSharp4 * 0.49, 69.0f / 127.0f },
        { SgSync::note, a4 * 0.49 + aSharp4 * 0.51, 70.0f / 127.0f },
        { SgSync::note, 0.0, 1.0f },
        { SgSync::none, 0.0, 0.0f },
        { 5, 8.5, 1.0f },
    };
    for (const Case& c : cases)
        EXPECT_NEAR(rateOfPeriod(c.seconds, c.sync, barSeconds), c.rate, 1e-6f)
            << "sync " << c.sync << ", " << c.seconds << " s";
    // Sync 4 has only whole notes, so up to half a step is lost: 0.1 * 127 = 12.7 becomes 13.
    for (int sync : { 0, 1, 4, 7 })
        for (float rate : { 0.1f, 0.5f, 0.9f })
            EXPECT_NEAR(rateOfPeriod(periodOfRate(rate, sync, barSeconds), sync, barSeconds), rate,
                        sync == 4 ? 0.5f / 127.0f : 1e-5f);
}

}  // namespace
}  // namespace tovex

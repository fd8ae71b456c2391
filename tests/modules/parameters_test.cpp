// From a control's travel to the natural value, to its text and back; and how values glide.
#include "engine/dsp/framework/param_desc.h"
#include "engine/dsp/framework/param_state.h"
#include "engine/dsp/toolbox/text.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <limits>

namespace kqv::pi {
namespace {

using namespace param;
using testing::DoubleNear;
using testing::ElementsAre;

// Serves twice: as wild input for the maps, and as the mark for a refused text. It equals nothing,
// itself included, so the tests ask std::isnan.
constexpr double nan = std::numeric_limits<double>::quiet_NaN();

// The flag belongs to the stretch that ends at its point. From 0.5 to 4.0 the way is logarithmic,
// so position 0.125, halfway, gives sqrt(0.5 * 4) = sqrt(2); from 4.0 to 10.0 it is linear, and
// halfway gives 7.
const MapPoint speedPoints[] = { { 0.0, 0.5 }, { 0.25, 4.0, true }, { 0.75, 10.0 }, { 1.0, 50.0, true } };
constexpr const char* shapes = "Sine\nTriangle\nSquare";

ParamPtr make(const Scale& scale, const Display& display = plain("%f")) {
    return makeParam({ "P", "", scale, 0.0, display });
}

TEST(ValueMap, LeadsFromTheControlToTheNaturalValueAndBack) {
    struct Case {
        const char* name;
        Scale scale;
        // Must be an exact pair, because the loop converts it both ways. For stepped scales, nrm
        // has to be the step's own place: 3 in integer(1, 4) comes back as 2/3, not as some
        // position near it.
        double nrm, nat;
    };
    // Some of the sums: -12 + 0.75 * 24 = 6; sqrt(20 * 20480) = 640; 1 + 4 * 0.5² = 2.
    // logSegments(2, 1, 100) has points at 1, 10 and 100 with straight lines between them, so 0.75
    // gives 55 rather than the curve's 31.6.
    const Case cases[] = {
        { "linear", linear(-12.0, 12.0), 0.75, 6.0 },
        { "logarithmic, the middle is the geometric mean", logarithmic(20.0, 20480.0), 0.5, 640.0 },
        { "ratio, lower end", ratio(), 0.0, 4.0 },
        { "ratio, middle", ratio(), 0.5, 1.0 },
        { "ratio, upper end", ratio(), 1.0, 1.0 / 16.0 },
        { "S, lower half", sShaped(0.0, 8.0), 0.25, 1.0 },
        { "S, upper half", sShaped(0.0, 8.0), 0.75, 7.0 },
        { "pseudo-logarithmic", pseudoLog(0.0, 1.0), 0.5, 0.017986 },
        { "square", square(1.0, 5.0), 0.5, 2.0 },
        { "saturating", saturating(), 0.5, 0.75 },
        { "saturating, end", saturatingBelowOne(), 1.0, 0.995 },
        { "saturating on both sides, middle", saturatingBipolar(), 0.5, 0.0 },
        { "saturating on both sides, left", saturatingBipolar(), 0.0, -0.995 },
        { "points, logarithmic part", piecewise(speedPoints, 0.5, 50.0), 0.125, std::sqrt(2.0) },
        { "points, linear part", piecewise(speedPoints, 0.5, 50.0), 0.5, 7.0 },
        { "segments along a curve, on a point", logSegments(8, 0.01, 100.0), 0.375, 0.01 * std::pow(10000.0, 0.375) },
        { "segments along a curve, between points", logSegments(2, 1.0, 100.0), 0.75, 55.0 },
        { "segments from 0, first", logSegments(4, 0.0, 16.0), 0.125, 1.0 },
        { "segments from 0, third point", logSegments(4, 0.0, 16.0), 0.75, 8.0 },
        { "integer", integer(1, 4), 2.0 / 3.0, 3.0 },
        { "choice", choice(shapes), 0.5, 1.0 },
        { "pan, zone near the side", pan(), 0.2, -0.6375 },
    };
    for (const Case& c : cases) {
        const ParamPtr param = make(c.scale);
        EXPECT_NEAR(param->conv_nrm_to_nat(c.nrm), c.nat, 1e-6) << c.name;
        EXPECT_NEAR(param->conv_nat_to_nrm(c.nat), c.nrm, 1e-5) << c.name;
        // Hosts and presets may send anything.
        for (double wild : { -1.0, 2.0, 1e30, -1e30, nan }) {
            // A NaN result fails both comparisons, so it cannot slip through. As ratio() falls
            // from 4 to 1/16, get_nat_min() must be the smaller number and not the value at
            // position 0.
            const double nat = param->conv_nrm_to_nat(wild);
            EXPECT_TRUE(nat >= param->get_nat_min() && nat <= param->get_nat_max()) << c.name << " at " << wild;
        }
    }
    // The extra parentheses keep the macro from splitting its argument at the commas between the
    // template arguments.
    EXPECT_THROW((TplMapped<MapSat<std::ratio<1, 1>, std::ratio<1, 2>>>(0.0, 2.0, "P", "", {}, 0, "%f")),
                 std::range_error);
}

// Presets store positions, so a longer list must not move the old choices.
TEST(GrowingChoice, KeepsItsPlacesWhenTheListGrows) {
    // Each list begins with the whole of the one before, so a choice keeps its index and its place
    // can be compared across lists.
    const char* lists[] = { "a\nb",          "a\nb\nc",          "a\nb\nc\nd",
                            "a\nb\nc\nd\ne", "a\nb\nc\nd\ne\nf", "a\nb\nc\nd\ne\nf\ng\nh\ni\nj" };
    // Indexed by choice. The ends come first, then each new place halves a gap between older ones.
    // All are exact in binary, which is why EXPECT_EQ will do. A list of more than ten entries
    // needs more places here.
    constexpr double places[] = { 0.0, 1.0, 0.5, 0.25, 0.75, 0.125, 0.375, 0.625, 0.875, 0.0625 };
    for (const char* list : lists) {
        const ParamPtr param = make(growingChoice(list));
        for (int i = 0; i <= param->get_nat_max(); ++i) {
            EXPECT_EQ(param->conv_nat_to_nrm(i), places[i]) << list;
            EXPECT_EQ(param->conv_nrm_to_nat(places[i]), i) << list;
        }
    }
    const ParamPtr five = make(growingChoice(lists[3]));
    // Between places the nearest one wins: 0.3 lies closer to 0.25, choice 3, than to 0.5, choice
    // 2; and 0.6 lies closer to 0.5 than to 0.75, choice 4.
    EXPECT_EQ(five->conv_nrm_to_nat(0.3), 3.0);
    EXPECT_EQ(five->conv_nrm_to_nat(0.6), 2.0);
}

TEST(ParameterText, ShowsAndReadsEveryKindOfNumber) {
    using Preset = HelperDispNum::Preset;
    const auto as = [](Preset preset, const char* format) { return Display{ preset, format }; };
    struct Case {
        Scale scale;
        Display display;
        double nat;
        const char* text;
    };
    // Note 60 is C5, so the octave is the number divided by 12, and a fraction of a note is shown
    // in cents: 69.25 is A5+25. In the list with "e", "u" and "eu", reading "eu" must find the
    // whole entry and not stop at an earlier one that it contains.
    const Case cases[] = {
        { linear(0.0, 1.0), percent("%5.1f"), 0.25, " 25.0" },
        { linear(0.0, 1.0), milliseconds("%5.1f"), 0.1, "100.0" },
        { linear(0.0, 4.0), decibels("%+5.1f"), 1.0, " +0.0" },
        { linear(0.0, 4.0), decibels("%+5.1f"), 0.0, "-∞" },
        { linear(-1.0, 1.0), times(12.0, "%+6.2f"), -0.5, " -6.00" },
        { integer(0, 127), as(Preset::noteName, "%s"), 60.0, " C5" },
        { linear(0.0, 127.0), as(Preset::noteName, "%s"), 69.25, " A5+25" },
        { linear(20.0, 20000.0), as(Preset::frequencyAsNote, "%s"), 440.0, " A5" },
        { linear(0.5, 2.0), as(Preset::semitones, "%+.1f"), 2.0, "+12.0" },
        { linear(0.0, 16.0), as(Preset::mixedFraction, "%f"), 2.25, "2 1/4" },
        { linear(0.0, 16.0), as(Preset::mixedFraction, "%f"), 0.75, "3/4" },
        { linear(0.0, 16.0), as(Preset::mixedFraction, "%f"), 3.0, "3" },
        { ratio(), as(Preset::oneToRatio, "%.1f"), 4.0, "1:4.0" },
        { ratio(), as(Preset::oneToRatio, "%.1f"), 0.0625, "16.0:1" },
        { linear(0.0, 16.0), as(Preset::ratioToOne, "%.0f"), 4.0, "4:1" },
        { choice(shapes), chosenText(), 2.0, "Square" },
        { choice("e\nu\neu\nou"), chosenText(), 2.0, "eu" },
        { pan(), plain(""), 0.004, "Mid" },
    };
    for (const Case& c : cases) {
        const ParamPtr param = make(c.scale, c.display);
        EXPECT_EQ(param->conv_nat_to_str(c.nat, 0), c.text);
        // Lies outside the ranges above, so a conversion that reports success without writing a
        // value fails the next check.
        double read = -99.0;
        EXPECT_TRUE(param->conv_str_to_nat(read, c.text)) << c.text;
        EXPECT_NEAR(read, c.nat, 0.005) << c.text;
    }
    EXPECT_EQ(make(pan())->conv_nat_to_str(-0.5, 0), "L 50");
    // The limit counts bytes here: ∞ takes three in UTF-8, so "-∞" needs four, and at two the
    // whole sign has to go.
    EXPECT_EQ(make(linear(0.0, 4.0), decibels("%+5.1f"))->conv_nat_to_str(0.0, 2), "-") << "no character is cut";
}

TEST(ParameterText, RefusesWhatItCannotReadAndLimitsTheRest) {
    struct Case {
        Scale scale;
        Display display;
        const char* text;
        double nat;
    };  // nan: refused
    // -6.02 dB is a factor of 0.5, and the unit behind the number is ignored. Too large a number
    // is limited to the range, as 99 dB to 4.0, but a choice that does not exist, an integer
    // beyond 64 bits and a division by zero are refused.
    const Case cases[] = {
        { linear(0.0, 4.0), decibels("%f"), "-6.02 dB", 0.5 },
        { linear(0.0, 4.0), decibels("%f"), "99", 4.0 },
        { linear(0.0, 4.0), decibels("%f"), "loud", nan },
        { linear(0.0, 4.0), plain("%f"), "inf", nan },
        { choice(shapes), chosenText(), "a SQUARE wave", 2.0 },
        { choice(shapes), chosenText(), "2", 2.0 },
        { choice(shapes), chosenText(), "7", nan },
        { integer(0, 9), plain("%.0f"), "99999999999999999999", nan },
        { ratio(), { HelperDispNum::Preset::oneToRatio, "" }, "0:1", nan },
        { linear(0.0, 9.0), { HelperDispNum::Preset::mixedFraction, "" }, "1/0", nan },
    };
    for (const Case& c : cases) {
        double read = -99.0;
        EXPECT_EQ(make(c.scale, c.display)->conv_str_to_nat(read, c.text), !std::isnan(c.nat)) << c.text;
        // A refused text must leave the caller's variable as it was, hence -99 again.
        EXPECT_NEAR(read, std::isnan(c.nat) ? -99.0 : c.nat, 0.001) << c.text;
    }
}

TEST(Labels, TheLongestThatFitsIsShown) {
    // The labels stand from longest to shortest, and %d becomes the 3 at the end. A limit of 0
    // returns them all; other limits count characters, so "R°3" fits into 3 although it has four
    // bytes.
    const ParamPtr param =
        makeParam({ "Voice %d resonance\nV%d reso\nR°%d", "", linear(0.0, 1.0), 0.0, plain("%f"), 0, 0.0, 3 });
    EXPECT_EQ(param->get_name(0), "Voice 3 resonance\nV3 reso\nR°3");
    EXPECT_EQ(param->get_name(50), "Voice 3 resonance");
    EXPECT_EQ(param->get_name(7), "V3 reso");
    EXPECT_EQ(param->get_name(3), "R°3");
    EXPECT_EQ(param->get_name(2), "R°") << "when none fits, the shortest is cut, by characters";
}

TEST(Utf8, SearchesInAnyCaseAndSurvivesDamage) {
    using namespace toolbox::txt::utf8;
    struct Case {
        const char *text, *part;
        int result, place;
    };
    // \xC3\xA9 is é and \xC3\x89 is É. \xFF cannot begin a character, and \xC3 promises a second
    // byte that does not come. Damage is reported even where the part stands behind it, as the z
    // does.
    constexpr Case cases[] = {
        { "Sawtooth", "saw", found, 0 },
        { "caf\xC3\xA9", "\xC3\x89", found, 3 },
        { "square", "sine", notFound, -1 },
        { "a\xFFz", "z", badLeadByte, -1 },
        { "a\xC3", "\xC3\xA9", missingContinuation, -1 },
    };
    for (const Case& c : cases) {
        // Starts at 0 so that a failed search has to write the -1 itself.
        std::ptrdiff_t place = 0;
        EXPECT_EQ(strstr_ci(c.text, c.part, place), c.result) << c.text;
        EXPECT_EQ(place, c.place) << c.text;
    }
    char text[8] = "";
    // The size includes the closing NUL. Four bytes hold a, the two of ° and the NUL; with three,
    // ° would be split and is left out.
    strncpy_0(text, "a°b", 4);
    EXPECT_STREQ(text, "a°");
    strncpy_0(text, "a°b", 3);
    EXPECT_STREQ(text, "a");
    const char cut[] = { 'a', '\xE2', '\0', '\x80', '\x80', '\0' };  // must stop at the first NUL
    strncat_0(text, cut, sizeof text);
    EXPECT_STREQ(text, "aa");

    std::int64_t number = 0;
    // Tab and no-break space are skipped. The smallest number has no positive counterpart in 64
    // bits, so reading the digits first and negating afterwards would overflow.
    EXPECT_TRUE(ConvNum::conv_str_to_int64(number, "\t\xC2\xA0-9223372036854775808 dB"));
    EXPECT_EQ(number, std::numeric_limits<std::int64_t>::min());
    // Too large a number returns false but still writes the nearest limit.
    EXPECT_FALSE(ConvNum::conv_str_to_int64(number, "9223372036854775808"));
    EXPECT_EQ(number, std::numeric_limits<std::int64_t>::max());
}

// Glides
// ---------------------------------------------------------------------------------------------------------------

class Glide : public testing::Test {
protected:
    Glide() {
        for (int i = 0; i < count; ++i) descriptors.set_desc(i, make(linear(0.0, 1.0)));
        states.init(piapi::ParamCateg::global, descriptors);
        // Runs one block before the flag observes anything, so that the start values are settled
        // first.
        states.process_block(64);
        for (int i = 0; i < count; ++i) states.use_notif_flag(i).add_observer(flag);
    }

    /// The value after one block, and whether an observer was notified.
    std::pair<double, bool> play(int index) {
        // Cleared first, so the flag tells of this block alone.
        flag.reset();
        states.process_block(64);
        return { states.get_val_end(index), flag.get_state() };
    }

    static constexpr int count = 70;  // more than one word of change bits
    ParamDescSet descriptors{ count };
    ParamStateSet states;
    toolbox::util::NotificationFlag flag;
};

TEST_F(Glide, ReachesItsTargetInTimeAndFallsSilent) {
    // 0.01 s is 441 samples at 44100 Hz. Six blocks make 384 samples, and the target falls inside
    // the seventh. Index 69 is the last one and lies beyond the first 64.
    states.set_ramp_time(69, 0.01);  // 441 samples, nearly seven blocks
    states.set_val(69, 1.0);
    for (int block = 1; block < 7; ++block) {
        const auto [value, told] = play(69);
        EXPECT_NEAR(value, block * 64 / 441.0, 1e-9);
        EXPECT_TRUE(told);
    }
    EXPECT_EQ(play(69).first, 1.0) << "not a bit more";
    // Not checked: one more block may still notify before silence is required.
    play(69);
    EXPECT_FALSE(play(69).second);

    // A control turned further in small steps keeps its speed; one turned back starts again.
    states.set_val(69, 0.0);
    play(69);
    // Still downwards, so the step stays 1/441 per sample, and two blocks after 1.0 the value is 1
    // - 128/441, about 0.710. The way back up is a new glide that takes the full 441 samples for
    // the remaining distance.
    states.set_val(69, 0.5);
    const double down = play(69).first;
    EXPECT_NEAR(down, 1.0 - 128 / 441.0, 1e-9);
    states.set_val(69, 1.0);
    EXPECT_NEAR(play(69).first, down + (1.0 - down) * 64 / 441.0, 1e-9);
}

TEST_F(Glide, EventsTakeEffectAtTheStartOfTheirBlock) {
    ParamProcSimple events(states);
    // Without the steady request a glide of one second would have covered only a tiny part of its
    // way after 64 samples.
    states.set_ramp_time(2, 1.0);
    const auto change = [](int index, float value) {
        piapi::EventTs event;
        // The last sample of the block, yet the value must hold from the first.
        event.timestamp = 63;
        event.index = index;
        event.val = value;
        return event;
    };
    // Index 1 comes twice, count and -1 lie just outside the set, and a NaN must leave parameter 3
    // at 0.
    const piapi::EventTs sent[] = { change(1, 0.3f),  change(1, 0.7f),
                                    change(2, 1.0f),  change(count, 1.0f),
                                    change(-1, 1.0f), change(3, std::numeric_limits<float>::quiet_NaN()) };
    std::vector<const piapi::EventTs*> pointers;
    for (const auto& event : sent) pointers.push_back(&event);
    piapi::ProcInfo block;
    block.evt_arr = pointers.data();
    block.nbr_evt = static_cast<int>(pointers.size());

    events.request_steady();
    events.handle_msg(block);
    states.process_block(64);
    EXPECT_FLOAT_EQ(static_cast<float>(states.get_val_beg(1)), 0.7f) << "the last one counts";
    EXPECT_EQ(states.get_val_end(2), 1.0) << "a steady request also ends the glides of its own block";
    EXPECT_EQ(states.get_val_end(3), 0.0);
    // The request lasts for one call: the next one, even without events, clears it.
    events.handle_msg({});
    EXPECT_FALSE(events.is_steady_requested());
}

TEST(NotificationFlags, RiseThroughTheWholeChain) {
    using namespace toolbox::util;
    NotificationFlagCascadeMulti parameter;
    NotificationFlagCascadeSingle group, otherGroup;
    NotificationFlag root;
    parameter.add_observer(group);
    group.add_observer(root);
    otherGroup.add_observer(root);

    parameter.notify_observers();
    EXPECT_TRUE(group.get_state() && root.get_state());
    // Notifying raises the observers, not the sender, and does not reach a sibling that shares the
    // root.
    EXPECT_FALSE(parameter.get_state() || otherGroup.get_state());

    // Only the root is cleared. The group stays up, so one that passed on nothing but its own rise
    // would leave the root down.
    root.reset();
    parameter.notify_observers();
    EXPECT_TRUE(root.get_state()) << "a group that is up still passes changes on";
    root.reset();
    parameter.remove_observer(group);
    parameter.notify_observers();
    EXPECT_FALSE(root.get_state());
}

}  // namespace
}  // namespace kqv::pi

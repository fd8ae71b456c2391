/*
 * Turns a parameter's natural value into display text and typed text back into a natural value.
 * Both directions share the type, the logarithm flag, the multiplier and the offset that a preset
 * selects: writing computes an optional logarithm, then multiplies and adds, while reading undoes
 * these steps in reverse and clamps the result to the natural limits. The helpers above the class
 * methods each print or parse one notation, and the type decides which is used. Choose the preset
 * before converting, because a text is only read back correctly under the settings it was written
 * with.
 */
#include "engine/dsp/framework/number_display.h"

#include "engine/dsp/toolbox/notes.h"
#include "engine/dsp/toolbox/text.h"

#include <juce_core/juce_core.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <numbers>

namespace kqv::pi::param {
namespace {

constexpr const char* infinitySign = "∞";
using tovex::noteNames;

// Lengths outside 1..1023 count as 1024, so 0 means practically unlimited. The fixed buffers here
// rely on this ceiling.
int usableLength(int maxLength) {
    return maxLength >= 1 && maxLength <= 1023 ? maxLength : 1024;
}

// The format must match the types of the values passed. Longer output is cut to 1023 bytes.
template <class... Values>
std::string print(const std::string& format, Values... values) {
    char text[1024];
    std::snprintf(text, sizeof text, format.c_str(), values...);
    return text;
}

std::string printNumber(const std::string& format, double value) {
    std::string text = print(format, value);
    std::replace(text.begin(), text.end(), ',', '.');  // a host may have set a locale with a decimal comma
    return text;
}

// Moves `txt` past the number on success, so that calls can be chained; on failure both arguments
// stay as they were.
bool readNumber(const char*& txt, double& value) {
    juce::CharPointer_UTF8 end(txt);
    const double number = juce::CharacterFunctions::readDoubleValue(end);
    // The parsed value alone can't tell "0" from text without a number, so at least one digit must
    // have been consumed.
    const bool hasDigit =
        std::any_of(txt, static_cast<const char*>(end.getAddress()), [](char c) { return c >= '0' && c <= '9'; });
    if (!hasDigit || !std::isfinite(number)) return false;
    txt = end.getAddress();
    value = number;
    return true;
}

bool contains(const char* txt, const char* part) {
    return std::string_view(txt).find(part) != std::string_view::npos;
}
bool saysInfinite(const char* txt) {
    return contains(txt, infinitySign) || contains(txt, "oo");
}

/// Sharps are tried before plain letters. The octave must follow the name, cents may.
bool readNote(const char* txt, double& note) {
    const std::string_view text(txt);
    for (int i = 11; i >= 0; --i) {
        const std::string_view name = noteNames[static_cast<std::size_t>(i)];
        const std::size_t place = text.find(name);
        if (place == std::string_view::npos) continue;
        char* end = nullptr;
        const char* octaveText = txt + place + name.size();
        const long octave = std::strtol(octaveText, &end, 10);
        if (end == octaveText) return false;
        note = i + 12.0 * static_cast<double>(octave) + static_cast<double>(std::strtol(end, nullptr, 10)) / 100.0;
        return true;
    }
    return false;
}

/// "a", "a/b" or "a b/c".
bool readFraction(const char* txt, double& value) {
    double numbers[3] = {};
    int count = 0;
    while (count < 3 && readNumber(txt, numbers[count])) {
        ++count;
        while (*txt == ' ' || *txt == '/') ++txt;
    }
    // Only the last number divides, so only that one must not be near zero. "3/4" gives 0.75 and
    // "1 1/2" gives 1.5.
    if (count == 0 || (count > 1 && std::abs(numbers[count - 1]) <= 1e-9)) return false;
    value = count == 1 ? numbers[0] : count == 2 ? numbers[0] / numbers[1] : numbers[0] + numbers[1] / numbers[2];
    return true;
}

/// "a:b", or "a" for a:1. An infinite side counts as 0, which makes the other side infinitely larger.
bool readRatio(const std::string& text, double& first, double& second) {
    const std::size_t colon = text.find(':');
    const auto readSide = [](const std::string& side, double& value) {
        const char* txt = side.c_str();
        value = 0.0;
        return saysInfinite(txt) || readNumber(txt, value);
    };
    second = 1.0;
    // Without a colon, `substr` takes the whole text and `second` keeps its 1.
    if (!readSide(text.substr(0, colon), first)) return false;
    if (colon != std::string::npos && !readSide(text.substr(colon + 1), second)) return false;
    // Two zero sides have no quotient, so they count as 1:1.
    if (first == 0.0 && second == 0.0) first = second = 1.0;
    return true;
}

}  // namespace

int nearest(double value) {
    return static_cast<int>(std::nearbyintf(static_cast<float>(value)));
}

std::string limitText(const std::string& text, int maxLength) {
    char limited[1025];
    // The size includes the terminator, so it is at most 1025, exactly the size of `limited`.
    toolbox::txt::utf8::strncpy_0(limited, text.c_str(), static_cast<std::size_t>(usableLength(maxLength)) + 1);
    return limited;
}

void HelperDispNum::set_preset(Preset preset) {
    struct Row {
        Type type;
        bool isLog;
        double mult, offset;
    };
    constexpr double octave = 1.0 / std::numbers::ln2;
    // Indexed by the value of `Preset`, so the rows must keep the order of that enumeration.
    // Logarithmic rows scale a natural logarithm: with 20 / ln 10, a value of 2 is shown as about
    // 6.02.
    static constexpr Row rows[] = {
        { Type::number, false, 1.0, 0.0 },
        { Type::number, false, 100.0, 0.0 },
        { Type::number, false, 1e3, 0.0 },
        { Type::number, false, 1e6, 0.0 },
        { Type::number, true, 20.0 / std::numbers::ln10, 0.0 },
        { Type::number, false, 20.0 * std::numbers::ln2 / std::numbers::ln10, 0.0 },
        { Type::integer, false, 1.0, 0.0 },
        { Type::integer, false, 1.0, 1.0 },
        { Type::note, false, 1.0, 0.0 },
        { Type::number, true, 12.0 * octave, 0.0 },
        { Type::number, true, 1200.0 * octave, 0.0 },
        { Type::note, true, 12.0 * octave, -36.37631656229591 },  // 440 Hz is note 69
        { Type::fraction, false, 1.0, 0.0 },
        { Type::ratioToOne, false, 1.0, 0.0 },
        { Type::oneToRatio, false, 1.0, 0.0 },
    };
    const Row& row = rows[static_cast<std::size_t>(preset)];
    type = row.type;
    isLog = row.isLog;
    mult = row.mult;
    offset = row.offset;
}

std::string HelperDispNum::conv_to_str(double nat, int len) const {
    return limitText(write(nat, usableLength(len)), len);
}

std::string HelperDispNum::write(double nat, int len) const {
    // The logarithm of 0 has no finite value; a negative `mult` turns its sign around.
    if (isLog && nat == 0.0) return std::string(mult < 0.0 ? "+" : "-") + infinitySign;
    const double shown = (isLog ? std::log(nat) : nat) * mult + offset;

    switch (type) {
        case Type::number:
            return printNumber(format, shown);
        case Type::integer:
            // `printNumber` passes a `double`, so `format` needs a floating-point conversion even
            // for integers.
            return printNumber(format, std::floor(shown + 0.5));
        case Type::note: {
            const int note = nearest(shown), cents = nearest((shown - note) * 100.0);
            // Rounding down keeps the name index within 0..11 below zero too: note -1 is index 11
            // of octave -1, note 69 index 9 of octave 5.
            const int octave = static_cast<int>(std::floor(note / 12.0));
            // The forced sign separates the cents from the octave digits, and `readNote` depends
            // on it.
            return print("%2s%d", noteNames[static_cast<std::size_t>(note - 12 * octave)], octave) +
                   (cents != 0 ? print("%+03d", cents) : "");
        }
        case Type::fraction: {
            int whole = static_cast<int>(shown), num = 0, den = 1;
            // Reserves the digits of the whole part and a space; the slash takes one more below.
            // For 2.75 in five characters, two remain for digits, which gives "2 3/4".
            const int room = len - (whole >= 1 ? static_cast<int>(std::to_string(whole).size()) + 1 : 0);
            find_frac(num, den, shown - whole, room - 1);
            // For example, 2.99 in five characters finds 2/2 and is shown as 3.
            if (num >= den) {  // rounded up to 1
                ++whole;
                num = 0;
            }
            const std::string fraction = num > 0 ? std::to_string(num) + "/" + std::to_string(den) : "";
            if (num > 0 && whole < 1) return fraction;
            return std::to_string(whole) + (num > 0 ? " " + fraction : "");
        }
        case Type::ratioToOne:
        case Type::oneToRatio: {
            const bool showsLeft = type == Type::ratioToOne;
            if (nat == 0.0) return showsLeft ? "0" : infinitySign;
            // The larger side is printed and the other is 1: a shown value of 0.25 becomes "1:4"
            // for `ratioToOne` and "4:1" for `oneToRatio`.
            const std::string ratio = printNumber(format, shown >= 1.0 ? std::abs(shown) : 1.0 / std::abs(shown));
            return (shown >= 1.0) == showsLeft ? ratio + ":1" : std::string("1:").append(ratio);
        }
    }
    return {};
}

// Tries denominators in ascending order and keeps the closest fraction whose digits fit into
// `len`, which excludes the slash. An odd length gives its extra digit to the denominator.
void HelperDispNum::find_frac(int& num, int& den, double x, int len) {
    constexpr int candidates[] = { 2, 3, 4, 5, 6, 7, 8, 9, 10, 12, 14, 16, 20, 24, 32, 48, 64, 96, 128, 192, 256 };
    constexpr int powers[] = { 1, 10, 100, 1000, 10000 };
    const int half = len / 2;
    const int numDigits = std::clamp(half, 1, 4), denDigits = std::clamp(len - half, 1, 4);
    const int numLimit = powers[numDigits], denLimit = powers[denDigits];

    num = 0;
    den = 1;
    double bestError = 1.0;
    for (int candidate : candidates) {
        const int above = nearest(candidate * x);
        // A numerator that leaves a digit free lends it to the denominator.
        const bool fits =
            (candidate < denLimit && above < numLimit) || (above * 10 < numLimit && candidate < denLimit * 10);
        // Numerators grow with the denominators, so once one is too wide, no later one fits.
        if (!fits) return;
        const double error = std::abs(x - static_cast<double>(above) / candidate);
        // Only a real improvement replaces the best, so 0.5 stays 1/2 and doesn't become 2/4.
        if (error >= bestError) continue;
        // Ends the whole search: for 11/24, the closer 9/20 already stops it and 4/9 remains.
        if (numDigits >= 2 && candidate >= 16 && above > 8) return;  // 11/24 is no easier to read than 4/9
        bestError = error;
        num = above;
        den = candidate;
    }
}

bool HelperDispNum::read(const char* txt, double& shown) const {
    switch (type) {
        case Type::number:
            return readNumber(txt, shown);
        case Type::integer: {
            std::int64_t whole = 0;
            if (!toolbox::txt::utf8::ConvNum::conv_str_to_int64(whole, txt)) return false;
            shown = static_cast<double>(whole);
            return true;
        }
        case Type::note:
            return readNote(txt, shown);
        case Type::fraction:
            return readFraction(txt, shown);
        case Type::ratioToOne:
        case Type::oneToRatio: {
            double first = 0.0, second = 0.0;
            if (!readRatio(txt, first, second)) return false;
            // `write` puts the value on the right for this type, so "1:4" must read as 4.
            if (type == Type::oneToRatio) std::swap(first, second);
            if (second == 0.0) return false;
            shown = first / second;
            return true;
        }
    }
    return false;
}

bool HelperDispNum::conv_from_str(const char* txt, double& nat) const {
    // Checked before parsing, since infinity isn't accepted as a number. Either sign leads to 0,
    // limited to the natural range.
    if (isLog && saysInfinite(txt)) {
        nat = std::clamp(0.0, natMin, natMax);
        return true;
    }
    double shown = 0.0;
    if (!read(txt, shown)) return false;
    // Undoes `write`: 6.02 with a multiplier of 20 / ln 10 gives about 0.693, whose exponential is
    // 2.
    const double value = (shown - offset) / mult;
    nat = std::clamp(isLog ? std::exp(value) : value, natMin, natMax);
    return true;
}

}  // namespace kqv::pi::param

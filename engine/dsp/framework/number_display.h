// How a parameter's natural value is written and read: as a number, a note, a fraction or a ratio, in the unit the
// musician sees.
#pragma once

#include <string>

namespace kqv::pi::param {

class HelperDispNum {
public:
    /// How the natural value is displayed. Presets in rows and texts rely on the order.
    enum class Preset : int {
        plain,
        percent,        // a fraction
        milliseconds,   // seconds
        microseconds,   // seconds
        decibels,       // a gain
        doublingsInDb,  // a number of doublings
        integer,
        countedFromOne,   // an index from 0
        noteName,         // a note number; 60 is C 5
        semitones,        // a frequency ratio
        cents,            // a frequency ratio
        frequencyAsNote,  // Hz; 440 is A 5
        mixedFraction,
        ratioToOne,  // 4 is 4:1
        oneToRatio,  // 4 is 1:4
    };

    HelperDispNum(double min, double max, const char* numberFormat) : natMin(min), natMax(max), format(numberFormat) {}

    void set_preset(Preset preset);
    /// The number shown is value × multiplier + offset.
    void set_scale(double multiplier, double newOffset) {
        mult = multiplier;
        offset = newOffset;
    }

    /// At most `len` bytes, never a cut character. A `len` outside 1..1023 means 1024.
    std::string conv_to_str(double nat, int len) const;
    /// False, with `nat` unchanged, when the text can't be read. The value is limited to the parameter's range.
    bool conv_from_str(const char* txt, double& nat) const;

    /// The simple fraction nearest to x, 0 <= x < 1, that can be written in `len` characters.
    static void find_frac(int& num, int& den, double x, int len);

private:
    enum class Type { number, integer, note, fraction, ratioToOne, oneToRatio };

    std::string write(double nat, int len) const;
    bool read(const char* txt, double& shown) const;

    double mult = 1.0, offset = 0.0, natMin, natMax;
    std::string format;  // for printf, with one double
    Type type = Type::number;
    bool isLog = false;  // the logarithm of the value is shown
};

/// The nearest whole number in single precision; halves go to the even neighbour.
int nearest(double value);

/// The text, cut to `maxLength` bytes without cutting a character; a length outside 1..1023 means 1024.
std::string limitText(const std::string& text, int maxLength);

}  // namespace kqv::pi::param

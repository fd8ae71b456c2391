/*
 * Turns constant parameter rows into descriptors and does the conversions behind them. makeParam
 * calls the function stored in the row's scale; that function builds the concrete descriptor, and
 * finish adds the multiplier, category and flags before it is handed out as const. From then on a
 * descriptor converts between the control's travel from 0 to 1, the natural value and the text.
 * Mapped descriptors leave the travel to a value map, while whole numbers, choices and pan compute
 * it here.
 */
#include "engine/dsp/framework/param_desc.h"

#include "engine/dsp/toolbox/text.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdio>
#include <string_view>

namespace kqv::pi::param {
namespace {

std::string withIndex(std::string labels, int index) {
    const std::string number = std::to_string(index);
    // The search goes on behind the inserted digits, so replaced text isn't scanned again.
    for (std::size_t place = 0; (place = labels.find("%d", place)) != std::string::npos; place += number.size())
        labels.replace(place, 2, number);
    return labels;
}

// The views point into the list and are valid only as long as its text is. An empty list still
// gives one empty line, and so does a '\n' at the end.
template <class Use>
void forEachLine(std::string_view list, Use&& use) {
    for (;;) {
        const std::size_t end = list.find('\n');
        use(list.substr(0, end));
        if (end == std::string_view::npos) return;
        list.remove_prefix(end + 1);
    }
}

// Empty lines are kept, since a choice's place in the list is its natural value.
std::vector<std::string> splitLines(std::string_view list) {
    std::vector<std::string> lines;
    forEachLine(list, [&](std::string_view line) { lines.emplace_back(line); });
    return lines;
}

std::size_t characterCount(std::string_view text) {
    // Every byte of a character except the first is a continuation byte.
    return static_cast<std::size_t>(std::count_if(text.begin(), text.end(), [](char c) { return (c & 0xC0) != 0x80; }));
}

// Stops at the first byte of the character after the last one wanted, so a multi-byte character is
// never split.
std::size_t bytesOfCharacters(std::string_view text, std::size_t characters) {
    std::size_t bytes = 0;
    for (; bytes < text.size(); ++bytes)
        if ((text[bytes] & 0xC0) != 0x80 && characters-- == 0) break;
    return bytes;
}

// A length of 0 asks for the whole list, line breaks included.
std::string bestFit(const std::string& labels, int max_len) {
    return max_len == 0 ? labels : Tools::print_name_bestfit(static_cast<std::size_t>(max_len), labels.c_str());
}

}  // namespace

std::string Tools::print_name_bestfit(std::size_t max_len, const char* list) {
    std::string_view best;  // into the list: value texts are also made on the audio thread
    std::size_t bestLength = 0;
    forEachLine(list, [&](std::string_view label) {
        const std::size_t length = characterCount(label);
        if (length == 0) return;
        // After the first label that isn't empty, a longer one wins if it fits, and a shorter one
        // if the best so far doesn't fit. With "Pitch\nPtch\nP" and 4 characters, Ptch replaces
        // Pitch because 5 > 4, and P is refused because Ptch fits.
        const bool isBetter = bestLength == 0 || (length > bestLength && length <= max_len) ||
                              (length < bestLength && bestLength > max_len);
        if (!isBetter) return;
        best = label;
        bestLength = length;
    });
    // Cuts only when even the shortest label is too long.
    return std::string(best.substr(0, bytesOfCharacters(best, max_len)));
}

TplBase::TplBase(const char* labels, const char* unit, int index)
    : nameLabels(withIndex(labels, index)), unitLabels(unit) {}
std::string TplBase::do_get_name(int max_len) const {
    return bestFit(nameLabels, max_len);
}
std::string TplBase::do_get_unit(int max_len) const {
    return bestFit(unitLabels, max_len);
}

TplInt::TplInt(int nat_min, int nat_max, const char* labels, const char* unit, int index, const char* format)
    : TplBase(labels, unit, index), natMin(nat_min), natMax(nat_max), disp(nat_min, nat_max, format) {
    disp.set_preset(HelperDispNum::Preset::integer);
}

std::string TplInt::do_conv_nat_to_str(double nat, int max_len) const {
    return disp.conv_to_str(std::floor(nat + 0.5), max_len);
}

bool TplInt::do_conv_str_to_nat(double& nat, const std::string& txt) const {
    if (!disp.conv_from_str(txt.c_str(), nat)) return false;
    nat = std::floor(nat + 0.5);
    return true;
}

// Rounding to the nearest step leaves the two end values half as much travel as the others. From 0
// to 4, nrm 0.3 gives floor(1.2 + 0.5) = 1, and 4 begins at 0.875.
double TplInt::do_conv_nrm_to_nat(double nrm) const noexcept {
    return std::floor((natMax - natMin) * nrm + 0.5) + natMin;
}
// natMax must differ from natMin, as their difference is the divisor.
double TplInt::do_conv_nat_to_nrm(double nat) const noexcept {
    return std::floor(nat - natMin + 0.5) / (natMax - natMin);
}

TplEnum::TplEnum(const char* choice_list, const char* labels, const char* unit, int index, const char* newFormat)
    : TplBase(labels, unit, index), choices(splitLines(choice_list)), format(newFormat) {}

std::string TplEnum::do_conv_nat_to_str(double nat, int max_len) const {
    // The number becomes an index, so a value outside the list shows the first or last choice.
    const int i = std::clamp(nearest(nat), 0, choiceCount() - 1);
    char text[1024];
    std::snprintf(text, sizeof text, format.c_str(), choices[static_cast<std::size_t>(i)].c_str());
    return limitText(text, max_len);
}

bool TplEnum::do_conv_str_to_nat(double& nat, const std::string& txt) const {
    using namespace toolbox::txt::utf8;
    std::size_t longest = 0;  // "u" is also part of "eu"
    for (std::size_t i = 0; i < choices.size(); ++i) {
        std::ptrdiff_t place = 0;
        // Only a longer match replaces an earlier one, so among equally long choices the first
        // wins. An empty choice is never matched, as its size isn't above 0.
        if (choices[i].size() <= longest || strstr_ci(txt.c_str(), choices[i].c_str(), place) != found) continue;
        longest = choices[i].size();
        nat = static_cast<double>(i);
    }
    if (longest > 0) return true;
    // Without a match the text may still be a choice's number from 0. With 3 choices, 2 is
    // accepted and 3 is refused, leaving nat as it was.
    std::int64_t number = 0;
    if (!ConvNum::conv_str_to_int64(number, txt.c_str()) || number < 0 || number >= choiceCount()) return false;
    nat = static_cast<double>(number);
    return true;
}

double TplEnum::do_conv_nrm_to_nat(double nrm) const noexcept {
    return std::floor((choiceCount() - 1) * nrm + 0.5);
}
double TplEnum::do_conv_nat_to_nrm(double nat) const noexcept {
    return std::floor(nat + 0.5) / (choiceCount() - 1);
}

TplEnumEvol::TplEnumEvol(int, const char* choice_list, const char* labels, const char* unit, int index,
                         const char* newFormat)
    : TplEnum(choice_list, labels, unit, index, newFormat) {
    const int count = choiceCount();
    for (int i = 0; i < count; ++i) {
        // The number of places in the choice's row, whose first choice is number row + 1. Choice 5
        // has row 4 and lies at (5 - 4 - 0.5) / 4 = 1/8, choice 6 at 3/8.
        const int row =
            i < 2 ? 0 : static_cast<int>(std::bit_floor(static_cast<unsigned>(i - 1)));  // 1/2; 1/4, 3/4; ...
        positions.push_back(i < 2 ? i : (i - row - 0.5) / row);
    }

    // Between two choices the grid keeps the one from which the newer, finer rows would branch off.
    const int steps = count < 3 ? 1 : static_cast<int>(std::bit_ceil(static_cast<unsigned>(count - 1)));
    // The factors of two in k tell which row the place k / steps belongs to; here row is an
    // exponent, unlike above. With 4 choices there are 4 steps: k = 1 gives choice 3, k = 2 gives
    // choice 2, and k = 3 asks for choice 4, which doesn't exist. The grid becomes 0, 3, 2, 2, 1.
    for (int k = 0; k <= steps; ++k) {
        if (k == 0 || k == steps) {
            grid.push_back(k == 0 ? 0 : 1);
            continue;
        }
        const int zeros = std::countr_zero(static_cast<unsigned>(k));
        const int row = std::countr_zero(static_cast<unsigned>(steps)) - 1 - zeros;
        int choice = (1 << row) + (k >> (zeros + 1)) + 1;
        // Only the finest row can be incomplete, because steps is the smallest power of two with
        // room for the list, so going back one row is enough. For k = 3 of 4 this gives 1 + (3 >>
        // 2) + 1 = 2, the choice at 1/2.
        if (choice >= count && row > 0) choice = (1 << (row - 1)) + (k >> (zeros + 2)) + 1;
        grid.push_back(std::min(choice, count - 1));
    }
}

double TplEnumEvol::do_conv_nrm_to_nat(double nrm) const noexcept {
    // nrm must be from 0 to 1, since the rounded product is the index into the grid.
    return grid[static_cast<std::size_t>(nearest(static_cast<double>(grid.size() - 1) * nrm))];
}

double TplEnumEvol::do_conv_nat_to_nrm(double nat) const noexcept {
    return positions[static_cast<std::size_t>(std::clamp(nearest(nat), 0, choiceCount() - 1))];
}

std::string TplPan::do_conv_nat_to_str(double nat, int max_len) const {
    // The side is chosen after rounding, so 0.004 and -0.004 both read "Mid", while -0.5 becomes
    // "L 50" and 1 becomes "R100".
    const int percentage = nearest(std::abs(nat) * 100.0);
    if (percentage == 0) return limitText("Mid", max_len);
    char text[16];
    std::snprintf(text, sizeof text, "%s%3d", nat < 0.0 ? "L" : "R", percentage);
    return limitText(text, max_len);
}

bool TplPan::do_conv_str_to_nat(double& nat, const std::string& txt) const {
    std::string text;
    for (char c : txt) text += c >= 'A' && c <= 'Z' ? static_cast<char>(c + 'a' - 'A') : c;
    constexpr const char* blanks = " \t\r\n\v\f";
    // Blanks alone are emptied here; the next line then gets npos + 1, which wraps to 0, and has
    // nothing left to remove.
    text.erase(0, text.find_first_not_of(blanks));
    text.erase(text.find_last_not_of(blanks) + 1);
    if (text == "mid") {
        nat = 0.0;
        return true;
    }
    const bool isLeft = text.starts_with('l');
    if (isLeft || text.starts_with('r')) text.erase(0, 1);
    // A local variable, so that nat changes only once the number has been read.
    double value = 0.0;
    if (!HelperDispNum(-1.0, 1.0, "").conv_from_str(text.c_str(), value)) return false;
    nat = isLeft ? -value : value;
    return true;
}

double TplPan::do_conv_nrm_to_nat(double nrm) const noexcept {
    if (nrm < 0.125) return 0.5 * nrm - 1.0;
    if (nrm < 0.21875) return 4.0 * nrm - 1.4375;
    if (nrm <= 0.78125) return 2.0 * nrm - 1.0;
    if (nrm < 0.875) return 4.0 * nrm - 2.5625;
    return 0.5 * nrm + 0.5;
}

double TplPan::do_conv_nat_to_nrm(double nat) const noexcept {
    if (nat < -0.9375) return 2.0 * nat + 2.0;
    if (nat < -0.5625) return 0.25 * nat + 0.359375;
    if (nat <= 0.5625) return 0.5 * nat + 0.5;
    if (nat < 0.9375) return 0.25 * nat + 0.640625;
    return 2.0 * nat - 1.0;
}

// Rows ----------------------------------------------------------------------------------------------------------------

namespace {

template <class Param>
ParamPtr finish(std::shared_ptr<Param> param, const ParamRow& row) {
    // Choices and pan have no use_disp_num, so a multiplier in their rows is ignored. For the
    // others it must come after the preset, whose scale it replaces.
    if constexpr (requires { param->use_disp_num(); })
        if (row.display.multiplier != 0.0) param->use_disp_num().set_scale(row.display.multiplier, 0.0);
    param->set_categ(row.categ);
    param->set_flags(row.flags);
    return param;
}

// Returns the concrete type, so that piecewise can still fill the map before finish hides it
// behind a const interface.
template <class Map>
std::shared_ptr<TplMapped<Map>> makeMapped(const ParamRow& row) {
    return std::make_shared<TplMapped<Map>>(row.scale.min, row.scale.max, row.labels, row.unit, row.display.preset,
                                            row.number, row.display.format);
}

}  // namespace

ParamPtr makeParam(const ParamRow& row) {
    return row.scale.make(row);
}

namespace make {

template <class Map>
ParamPtr mapped(const ParamRow& row) {
    return finish(makeMapped<Map>(row), row);
}

// The template's body is visible only here, while the scales in the header take the addresses of
// its instances. A new map needs a line here, or linking fails.
template ParamPtr mapped<MapLin>(const ParamRow&);
template ParamPtr mapped<MapLog>(const ParamRow&);
template ParamPtr mapped<MapPseudoLog>(const ParamRow&);
template ParamPtr mapped<MapSq>(const ParamRow&);
template ParamPtr mapped<MapS>(const ParamRow&);
template ParamPtr mapped<MapRatio>(const ParamRow&);
template ParamPtr mapped<MapSat<std::ratio<1, 1>, std::ratio<1, 2>>>(const ParamRow&);
template ParamPtr mapped<MapSat<std::ratio<995, 1000>, std::ratio<1, 2>>>(const ParamRow&);
template ParamPtr mapped<MapSatBipolar<std::ratio<995, 1000>, std::ratio<1, 2>>>(const ParamRow&);

ParamPtr piecewise(const ParamRow& row) {
    auto param = makeMapped<MapPiecewiseLinLog>(row);
    MapPiecewiseLinLog& map = param->use_map();
    if (row.scale.segments > 0) {
        map.gen_log(row.scale.segments, row.scale.base);
    } else {
        // The first point gives only the starting value; its nrm and isLog aren't read. Without
        // segments there must be at least one point.
        map.set_first_value(row.scale.points.front().nat);
        for (const MapPoint& point : row.scale.points.subspan(1)) map.add_segment(point.nrm, point.nat, point.isLog);
    }
    return finish(std::move(param), row);
}

ParamPtr integer(const ParamRow& row) {
    auto param = std::make_shared<TplInt>(static_cast<int>(row.scale.min), static_cast<int>(row.scale.max), row.labels,
                                          row.unit, row.number, row.display.format);
    // The constructor has already chosen the integer preset, and plain in the row keeps it.
    if (row.display.preset != HelperDispNum::Preset::plain) param->use_disp_num().set_preset(row.display.preset);
    return finish(std::move(param), row);
}

ParamPtr choice(const ParamRow& row) {
    // The row's min and max aren't used; the range follows from the number of choices.
    return finish(std::make_shared<TplEnum>(row.scale.choices, row.labels, row.unit, row.number, row.display.format),
                  row);
}

ParamPtr growingChoice(const ParamRow& row) {
    return finish(
        std::make_shared<TplEnumEvol>(0, row.scale.choices, row.labels, row.unit, row.number, row.display.format), row);
}

ParamPtr pan(const ParamRow& row) {
    // TplPan fixes its unit and its text, so the row's unit and display have no effect.
    return finish(std::make_shared<TplPan>(row.labels, row.number), row);
}

}  // namespace make
}  // namespace kqv::pi::param

// The parameters of effect modules. A module lists them as constant rows; a descriptor, made from each row, knows the
// parameter's labels, its range and its texts.
//
// clang-format off
//     constexpr ParamRow parameters[] = {
//         // labels, longest first      unit  scale                     initial  shown as               group  glide
//         { "Pitch\nPtch\nP",           "%",  linear(-1.0, 1.0),        0.0,     times(12, "%+6.2f"),   0 },
//         { "Window duration\nWin dur", "ms", logarithmic(0.01, 0.32),  0.1,     milliseconds("%5.1f"), 0,     0.01 },
//     };
// clang-format on
#pragma once

#include "engine/dsp/framework/module.h"
#include "engine/dsp/framework/number_display.h"
#include "engine/dsp/framework/value_map.h"

#include <memory>
#include <span>
#include <string>
#include <vector>

namespace kqv::pi::param {

using piapi::ParamDescInterface;

struct Tools {
    /// The longest label of a '\n'-separated list that fits into `max_len` characters, or the shortest one, cut.
    static std::string print_name_bestfit(std::size_t max_len, const char* list);
};

/// What all descriptors have. Every "%d" in the labels becomes the index.
class TplBase : public ParamDescInterface {
public:
    void set_categ(int newCateg) { categ = newCateg; }
    void set_flags(int newFlags) { flags = newFlags; }

protected:
    TplBase(const char* labels, const char* unit, int index);

    std::string do_get_name(int max_len) const override;
    std::string do_get_unit(int max_len) const override;
    int do_get_categ() const override { return categ; }
    int do_get_flags() const override { return flags; }

private:
    std::string nameLabels, unitLabels;
    int categ = 0, flags = 0;
};

/// A continuous number. `Map` is one of the value maps.
template <class Map>
class TplMapped : public TplBase {
public:
    TplMapped(double nat_min, double nat_max, const char* labels, const char* unit, HelperDispNum::Preset preset,
              int index, const char* format)
        : TplBase(labels, unit, index),
          natMin(nat_min),
          natMax(nat_max),
          map(nat_min, nat_max),
          disp(nat_min, nat_max, format) {
        disp.set_preset(preset);
    }

    Map& use_map() { return map; }
    HelperDispNum& use_disp_num() { return disp; }

protected:
    Range do_get_range() const override { return continuous; }
    double do_get_nat_min() const override { return natMin; }
    double do_get_nat_max() const override { return natMax; }
    std::string do_conv_nat_to_str(double nat, int max_len) const override { return disp.conv_to_str(nat, max_len); }
    bool do_conv_str_to_nat(double& nat, const std::string& txt) const override {
        return disp.conv_from_str(txt.c_str(), nat);
    }
    double do_conv_nrm_to_nat(double nrm) const noexcept override {
        const double nat = map.nat(nrm);
        return nat < natMin ? natMin : nat > natMax ? natMax : nat;
    }
    double do_conv_nat_to_nrm(double nat) const noexcept override { return map.nrm(nat); }

private:
    double natMin, natMax;
    Map map;
    HelperDispNum disp;
};

class TplLin : public TplMapped<MapLin> {
public:
    TplLin(double nat_min, double nat_max, const char* labels, const char* unit, int index, const char* format)
        : TplMapped(nat_min, nat_max, labels, unit, HelperDispNum::Preset::plain, index, format) {}
};

/// A whole number. Its format takes a double ("%.0f").
class TplInt final : public TplBase {
public:
    TplInt(int nat_min, int nat_max, const char* labels, const char* unit, int index, const char* format);
    HelperDispNum& use_disp_num() { return disp; }

protected:
    Range do_get_range() const override { return discrete; }
    double do_get_nat_min() const override { return natMin; }
    double do_get_nat_max() const override { return natMax; }
    std::string do_conv_nat_to_str(double nat, int max_len) const override;
    bool do_conv_str_to_nat(double& nat, const std::string& txt) const override;
    double do_conv_nrm_to_nat(double nrm) const noexcept override;
    double do_conv_nat_to_nrm(double nat) const noexcept override;

private:
    double natMin, natMax;
    HelperDispNum disp;
};

/// One of a list of choices, separated by '\n'; the natural value is its number from 0.
class TplEnum : public TplBase {
public:
    TplEnum(const char* choice_list, const char* labels, const char* unit, int index, const char* format);

protected:
    int choiceCount() const noexcept { return static_cast<int>(choices.size()); }

    Range do_get_range() const override { return discrete; }
    double do_get_nat_min() const override { return 0.0; }
    double do_get_nat_max() const override { return choiceCount() - 1; }
    std::string do_conv_nat_to_str(double nat, int max_len) const override;
    bool do_conv_str_to_nat(double& nat, const std::string& txt) const override;
    double do_conv_nrm_to_nat(double nrm) const noexcept override;
    double do_conv_nat_to_nrm(double nat) const noexcept override;

private:
    std::vector<std::string> choices;
    std::string format;  // with one "%s"
};

/// A list that may grow: the choices are at 0, 1, 1/2, 1/4, 3/4, 1/8 ..., so that new ones at its end never move the
/// old ones.
class TplEnumEvol final : public TplEnum {
public:
    TplEnumEvol(int, const char* choice_list, const char* labels, const char* unit, int index, const char* format);

protected:
    double do_conv_nrm_to_nat(double nrm) const noexcept override;
    double do_conv_nat_to_nrm(double nat) const noexcept override;

private:
    std::vector<int> grid;          // the choice at k / (size - 1)
    std::vector<double> positions;  // of each choice
};

/// -1 left, 1 right, with flat stretches at both ends.
class TplPan final : public TplBase {
public:
    TplPan(const char* labels, int index) : TplBase(labels, "%", index) {}

protected:
    Range do_get_range() const override { return continuous; }
    double do_get_nat_min() const override { return -1.0; }
    double do_get_nat_max() const override { return 1.0; }
    std::string do_conv_nat_to_str(double nat, int max_len) const override;
    bool do_conv_str_to_nat(double& nat, const std::string& txt) const override;
    double do_conv_nrm_to_nat(double nrm) const noexcept override;
    double do_conv_nat_to_nrm(double nat) const noexcept override;
};

// Rows ----------------------------------------------------------------------------------------------------------------

struct ParamRow;
using ParamPtr = std::shared_ptr<const ParamDescInterface>;

/// A point of a piecewise map. `isLog` bends the segment that ends here.
struct MapPoint {
    double nrm, nat;
    bool isLog = false;
};

/// How the control's travel maps to the natural value.
struct Scale {
    ParamPtr (*make)(const ParamRow&);
    double min = 0.0, max = 1.0;
    const char* choices = nullptr;
    int segments = 0;
    double base = 2.0;
    std::span<const MapPoint> points = {};
};

/// How the natural value is written. `multiplier` 0 keeps that of the preset.
struct Display {
    HelperDispNum::Preset preset;
    const char* format;
    double multiplier = 0.0;
};

struct ParamRow {
    const char* labels;  // '\n'-separated, longest first; every "%d" becomes `number`
    const char* unit;
    Scale scale;
    double initial;  // natural value
    Display display;
    int group = 0;              // parameters of one group are re-read together
    double glideSeconds = 0.0;  // 0: a new value is taken at once
    int number = 0;
    int categ = 0;
    int flags = 0;
};

ParamPtr makeParam(const ParamRow& row);

namespace make {
template <class Map>
ParamPtr mapped(const ParamRow& row);
ParamPtr piecewise(const ParamRow& row);
ParamPtr integer(const ParamRow& row);
ParamPtr choice(const ParamRow& row);
ParamPtr growingChoice(const ParamRow& row);
ParamPtr pan(const ParamRow& row);
}  // namespace make

// clang-format off
constexpr Scale linear(double min, double max) { return { make::mapped<MapLin>, min, max }; }
constexpr Scale logarithmic(double min, double max) { return { make::mapped<MapLog>, min, max }; }
constexpr Scale pseudoLog(double min, double max) { return { make::mapped<MapPseudoLog>, min, max }; }
constexpr Scale square(double min, double max) { return { make::mapped<MapSq>, min, max }; }
constexpr Scale sShaped(double min, double max) { return { make::mapped<MapS>, min, max }; }
constexpr Scale ratio() { return { make::mapped<MapRatio>, 1.0 / 16.0, 4.0 }; }
constexpr Scale saturating() { return { make::mapped<MapSat<std::ratio<1, 1>, std::ratio<1, 2>>>, 0.0, 1.0 }; }
constexpr Scale saturatingBelowOne() { return { make::mapped<MapSat<std::ratio<995, 1000>, std::ratio<1, 2>>>, 0.0, 0.995 }; }
constexpr Scale saturatingBipolar() { return { make::mapped<MapSatBipolar<std::ratio<995, 1000>, std::ratio<1, 2>>>, -0.995, 0.995 }; }
/// Straight segments along an exponential curve; from a minimum of 0 the values fall by `base` per segment.
constexpr Scale logSegments(int segments, double min, double max, double base = 2.0) { return { make::piecewise, min, max, nullptr, segments, base }; }
/// The first point is at nrm 0, the last at nrm 1.
constexpr Scale piecewise(std::span<const MapPoint> points, double min, double max) { return { make::piecewise, min, max, nullptr, 0, 0.0, points }; }
constexpr Scale integer(int min, int max) { return { make::integer, static_cast<double>(min), static_cast<double>(max) }; }
constexpr Scale choice(const char* choices) { return { make::choice, 0.0, 0.0, choices }; }
constexpr Scale growingChoice(const char* choices) { return { make::growingChoice, 0.0, 0.0, choices }; }
constexpr Scale pan() { return { make::pan, -1.0, 1.0 }; }

constexpr Display plain(const char* format) { return { HelperDispNum::Preset::plain, format }; }
constexpr Display percent(const char* format) { return { HelperDispNum::Preset::percent, format }; }
constexpr Display milliseconds(const char* format) { return { HelperDispNum::Preset::milliseconds, format }; }
constexpr Display decibels(const char* format) { return { HelperDispNum::Preset::decibels, format }; }
/// The natural value times a constant.
constexpr Display times(double multiplier, const char* format) { return { HelperDispNum::Preset::plain, format, multiplier }; }
constexpr Display oneToRatio(const char* format) { return { HelperDispNum::Preset::oneToRatio, format }; }
constexpr Display chosenText() { return { HelperDispNum::Preset::plain, "%s" }; }
// clang-format on

}  // namespace kqv::pi::param

namespace kqv::pi {

/// The descriptors of one module. Only the global category is ever filled.
class ParamDescSet {
public:
    explicit ParamDescSet(int nbr_glob) : global(static_cast<std::size_t>(nbr_glob)) {}

    /// Every slot is filled once, before it is first read.
    void set_desc(int index, param::ParamPtr desc) { global[static_cast<std::size_t>(index)] = std::move(desc); }
    int get_nbr_param(piapi::ParamCateg categ) const noexcept {
        return categ == piapi::ParamCateg::global ? static_cast<int>(global.size()) : 0;
    }
    const piapi::ParamDescInterface& get_param(piapi::ParamCateg, int index) const noexcept {
        return *global[static_cast<std::size_t>(index)];
    }

private:
    std::vector<param::ParamPtr> global;
};

}  // namespace kqv::pi

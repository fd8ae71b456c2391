// The curves between a control's travel 0..1 (nrm) and a parameter's natural value (nat). Each map is made for a
// natural range and holds two conversions; a descriptor keeps the result of `nat` inside that range.
#pragma once

#include <cmath>
#include <ratio>
#include <stdexcept>
#include <vector>

namespace kqv::pi::param {

class MapLin {
public:
    MapLin(double min, double max) : scale(max - min), offset(min) {}
    double nat(double nrm) const noexcept { return offset + scale * nrm; }
    double nrm(double nat) const noexcept { return (nat - offset) / scale; }

private:
    double scale, offset;
};

/// Equal steps of the control are equal ratios.
class MapLog {
public:
    MapLog(double min, double max) : base(std::log(min)), span(std::log(max) - base) {}
    double nat(double nrm) const noexcept { return std::exp(nrm * span + base); }
    double nrm(double nat) const noexcept { return (std::log(nat) - base) / span; }

private:
    double base, span;
};

/// A ratio that falls from 4 through 1 in the middle to 1/16, flat around the middle.
class MapRatio {
public:
    MapRatio(double, double) {}
    double nat(double nrm) const noexcept {
        const double bend = 0.375 / (0.75 - std::abs(nrm - 0.5)) - 0.5;
        return std::exp2(bend * (nrm < 0.5 ? octavesUp : -octavesDown));
    }
    double nrm(double nat) const noexcept {
        const double octaves = std::log2(nat);
        const bool isAbove = octaves >= 0.0;
        const double distance = 0.75 - 0.375 / (octaves / (isAbove ? octavesUp : -octavesDown) + 0.5);
        return isAbove ? 0.5 - distance : 0.5 + distance;
    }

private:
    static constexpr double octavesUp = 2.0, octavesDown = 4.0;
};

/// Slow at both ends.
class MapS {
public:
    MapS(double min, double max) : scale(max - min), offset(min) {}
    double nat(double nrm) const noexcept {
        return offset + scale * (nrm < 0.5 ? 2.0 * nrm * nrm : (4.0 - 2.0 * nrm) * nrm - 1.0);
    }
    double nrm(double nat) const noexcept {
        const double y = (nat - offset) / scale;
        return y < 0.5 ? std::sqrt(y * 0.5) : 1.0 - std::sqrt((1.0 - y) * 0.5);
    }

private:
    double scale, offset;
};

/// Nearly logarithmic, but reaches 0. It starts there whatever the minimum is; the minimum only limits the result.
class MapPseudoLog {
public:
    MapPseudoLog(double, double max) : scale(max) {}
    double nat(double nrm) const noexcept { return scale * std::expm1(curvature * nrm) / std::expm1(curvature); }
    double nrm(double nat) const noexcept { return std::log1p(nat / scale * std::expm1(curvature)) / curvature; }

private:
    static constexpr double curvature = 8.0;
    double scale;
};

/// Slow at the lower end.
class MapSq {
public:
    MapSq(double min, double max) : scale(max - min), offset(min) {}
    double nat(double nrm) const noexcept { return offset + scale * nrm * nrm; }
    double nrm(double nat) const noexcept { return std::sqrt((nat - offset) / scale); }

private:
    double scale, offset;
};

/// Fast at first, then bending towards `Limit`. Throws an exception for any other range than 0..Limit.
template <class Limit, class Curvature>
class MapSat {
public:
    MapSat(double min, double max) {
        if (min != 0.0 || max != limit) throw std::range_error("MapSat: invalid range");
    }
    double nat(double nrm) const noexcept { return forward(nrm); }
    double nrm(double nat) const noexcept { return inverse(nat); }

    static constexpr double limit = static_cast<double>(Limit::num) / Limit::den;
    static constexpr double curvature = static_cast<double>(Curvature::num) / Curvature::den;
    static constexpr double forward(double nrm) noexcept { return limit * (1.0 + curvature) * nrm / (nrm + curvature); }
    static constexpr double inverse(double nat) noexcept { return curvature * nat / (limit * (1.0 + curvature) - nat); }
};

/// `MapSat` on both sides of a middle that means 0.
template <class Limit, class Curvature>
class MapSatBipolar {
    using Half = MapSat<Limit, Curvature>;

public:
    MapSatBipolar(double min, double max) {
        if (min != -Half::limit || max != Half::limit) throw std::range_error("MapSatBipolar: invalid range");
    }
    double nat(double nrm) const noexcept { return std::copysign(Half::forward(2.0 * std::abs(nrm - 0.5)), nrm - 0.5); }
    double nrm(double nat) const noexcept { return 0.5 + 0.5 * std::copysign(Half::inverse(std::abs(nat)), nat); }
};

/// Points joined by segments, each straight in the value or in its logarithm. It is built empty: `set_first_value` and
/// `add_segment` up to nrm 1, or `gen_log`, complete it.
class MapPiecewiseLinLog {
public:
    MapPiecewiseLinLog(double min, double max) : natMin(min), natMax(max) {}

    void set_first_value(double nat) {
        segments.clear();
        lastNrm = 0.0;
        lastNat = nat;
    }

    void add_segment(double nrmEnd, double natEnd, bool isLog) {
        const auto bent = [isLog](double value) { return isLog ? std::log(std::abs(value)) : value; };
        const double slope = (bent(natEnd) - bent(lastNat)) / (nrmEnd - lastNrm);
        segments.push_back({ nrmEnd, natEnd, slope, bent(lastNat) - lastNrm * slope, isLog, natEnd < 0.0 });
        if (segments.size() == 1) firstNat = lastNat;
        lastNrm = nrmEnd;
        lastNat = natEnd;
    }

    /// `count` straight segments along an exponential curve. From a minimum of 0 the values fall by `base` per segment,
    /// and the first segment leads to 0.
    void gen_log(int count, double base) {
        const bool startsAtZero = natMin == 0.0;
        const double start = startsAtZero ? natMax / std::pow(base, count) : natMin;
        set_first_value(natMin);
        for (int i = 1; i < count; ++i) {
            const double nrm = static_cast<double>(i) / count;
            add_segment(nrm, start * std::pow(natMax / start, nrm), false);
        }
        add_segment(1.0, natMax, false);
    }

    double nat(double nrm) const noexcept {
        const Segment& s = find([nrm](const Segment& segment) { return segment.nrmEnd >= nrm; });
        const double w = nrm * s.slope + s.intercept;
        return !s.isLog ? w : s.isNegative ? -std::exp(w) : std::exp(w);
    }

    double nrm(double nat) const noexcept {
        const bool isFalling = nat < firstNat;
        const Segment& s =
            find([=](const Segment& segment) { return isFalling ? segment.natEnd <= nat : segment.natEnd >= nat; });
        return ((s.isLog ? std::log(std::abs(nat)) : nat) - s.intercept) / s.slope;
    }

private:
    struct Segment {
        double nrmEnd, natEnd, slope, intercept;
        bool isLog, isNegative;
    };

    /// The first segment that fits, or the last one: a value outside the range continues it.
    template <class Fits>
    const Segment& find(Fits fits) const noexcept {
        for (const Segment& segment : segments)
            if (fits(segment)) return segment;
        return segments.back();
    }

    std::vector<Segment> segments;
    double natMin, natMax, firstNat = 0.0, lastNrm = 0.0, lastNat = 0.0;
};

}  // namespace kqv::pi::param

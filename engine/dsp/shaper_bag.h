// The curves of the distortions. Each is a table of cubic pieces: smooth, and as cheap as three multiplications
// whatever the formula behind it.
#pragma once

#include <algorithm>
#include <array>
#include <vector>

namespace kqv {
namespace dsp::shape {

/// A curve that is defined from `min` to `max` and constant beyond. Read-only once it is built.
class FncFiniteAsym {
public:
    using Function = double (*)(double);

    /// `resolution` is the number of pieces per unit of the input.
    FncFiniteAsym(Function function, int min, int max, int resolution);

    /// Any input is safe: NaN gives the value at `min`.
    float operator()(float x) const noexcept {
        // In pieces from 0. The first and the last piece are constant and cover everything outside.
        const float place = std::max(first, std::min(x * piecesPerUnit, last));
        const int piece = static_cast<int>(place - first);
        const float t =
            place - (first + static_cast<float>(piece));  // exact, so that the faintest sound keeps its shape
        const auto& [c0, c1, c2, c3] = pieces[static_cast<std::size_t>(piece)];
        return ((c3 * t + c2) * t + c1) * t + c0;
    }
    /// `dst` may be `src`.
    void process_block(float* dst, const float* src, int nbr_spl) const noexcept {
        for (int i = 0; i < nbr_spl; ++i) dst[i] = (*this)(src[i]);
    }

private:
    struct Piece {
        float c0, c1, c2, c3;  // of the way through the piece, from 0 to 1
    };
    std::vector<Piece> pieces;
    float first, last, piecesPerUnit;
};

}  // namespace dsp::shape

namespace pi::cdsp {

/// The curves that all distortions share.
class ShaperBag {
public:
    enum Curve {
        tanh,
        atan,
        asinh,         // never levels off
        asinhScaled,   // the same, four times as soon
        progClipper1,  // folds back a little before it clips
        progClipper2,  // a soft clipper with a straight end
        puncherB1,     // folds over once, or twice
        puncherB2,
        puncherA,  // a sine
        overshootAsym,
        lopsided,
        smartE1,  // starts against the signal
        smartE2,
        tanhLinear,   // straight up to a half
        breakLinear,  // straight up to three quarters
        asym2,
        curveCount
    };

    /// Builds the tables on the first call, so call it where a module is built, not where it plays.
    static const ShaperBag& use();
    const dsp::shape::FncFiniteAsym& operator[](Curve curve) const noexcept { return curves[curve]; }

private:
    ShaperBag();
    std::vector<dsp::shape::FncFiniteAsym> curves;
};

}  // namespace pi::cdsp
}  // namespace kqv

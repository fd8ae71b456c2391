// Distortion whose curve is drawn: the shape of the generator behind "WS 1", folded back and forth by loud sounds.
#include "engine/dsp/halfband.h"
#include "engine/effects/built_in_effects.h"
#include "engine/effects/mixing.h"
#include "engine/shapes/sg.h"

#include <array>
#include <cmath>
#include <memory>
#include <utility>
#include <vector>

namespace tovex {
namespace {

// Bends sound through the curve of a generator, at the host's rate or at sixteen times that. In
// each slice followCurve loads a changed curve, process gathers gains and fades in a Slice, render
// picks the path and has shape do the sums, and show hands a picture of the curve to the
// generator. The plain and the fine path read the same const Slice, and process moves the fades on
// once after render, so both stay in step. `isFresh` makes the first slice after a restart begin
// without fades.
enum Parameter { curveSource = 3, strength = 9, isFine, wetLevel, shaperOn, dryWet, on };

constexpr int fadeSamples = 64, fineFactor = 16;
constexpr int mostSegments = 8192;  // of a stored shape

/// One curve, and what it makes of a sample.
class Curve {
public:
    // Room for the largest stored shape, so that `set` need not allocate while sound runs.
    Curve() { shape.segments.reserve(mostSegments); }

    void set(const KELO_SHAPE_Store& source, float amount) noexcept {
        blendInto(shape, source, amount);
        drive = source.speed;
        // A start of 0 gives 0.5, which bends nothing. A start of 0.5 at full amount gives 0.75.
        bend = clamp01((source.start * amount + 1.0f) * 0.5f);
        hasTable = false;
    }
    /// Must be called after each change, before `quick`.
    void makeTable() noexcept {
        if (std::exchange(hasTable, true)) return;
        CurveStretch here;
        for (int i = 0; i <= cells; ++i) {
            const float x = warped(static_cast<float>(i) / cells);
            // Neighbouring cells can share a stretch, so a new one is looked up only when x leaves
            // the last.
            if (!here.holds(x)) here = shape.stretchAt(x, &reader);
            table[static_cast<std::size_t>(i)] = here.at(x);
        }
        // `quick` reads one entry past its cell, and at a place of exactly 4096 that is this one.
        table[cells + 1] = table[cells];
    }
    /// Loud samples run through the curve forwards, then backwards, then through its mirror image below.
    float at(float x) noexcept {
        const float driven = x * drive;
        // Infinity and NaN would survive the folding as NaN, so they become silence.
        if (!std::isfinite(driven)) return 0.0f;
        float a = std::abs(driven);
        // One round is 4 long: 6.5 becomes 2.5, whose place is 0.5 and whose result is negated.
        if (a > 4.0f) a -= 4.0f * std::floor(a * 0.25f);
        const bool isBelow = a > 2.0f, isBackwards = a > 1.0f && a <= 3.0f;
        const float place = isBackwards ? std::abs(2.0f - a) : isBelow ? 4.0f - a : a;
        const float y = shape.get_value_at_X_Position(warped(place), &reader);
        return std::signbit(driven) != isBelow ? -y : y;
    }

    /// `at` from the table, for many samples that lie close together.
    float quick(float x) const noexcept {
        const float driven = x * drive, distance = std::abs(driven) * 0.25f;
        // Written so that NaN fails too. The bound also keeps the cast to int below in range.
        if (!(distance < 1e6f)) return 0.0f;
        const float round = 4.0f * (distance - static_cast<float>(static_cast<int>(distance)));
        // The same fold as in `at` without branches: a round of 2.5 gives 0.5 at each of the three
        // steps, so place 2048.
        const float place = cells * (1.0f - std::abs(1.0f - std::abs(round - 2.0f)));
        const auto cell = static_cast<std::size_t>(place);
        const float y = table[cell] + (table[cell + 1] - table[cell]) * (place - static_cast<float>(cell));
        return (round > 2.0f) != std::signbit(driven) ? -y : y;
    }

private:
    /// The shape's start bends the lower half of the way through the curve.
    float warped(float place) noexcept {
        if (bend == 0.5f || place >= 0.5f) return place;
        // The curve runs from (0, 0) to (1, 1), so places 0 and 0.5 stay put and the bent half
        // joins the straight one.
        return 0.5f * bender.get_Y_01_from_X_01_DATA(2.0f * place, { 0.0f, 0.0f, 1.0f - bend, bend, 1.0f, 1.0f });
    }

    static constexpr int cells = 4096;
    std::array<float, cells + 2> table{};
    bool hasTable = false;
    KELO_SHAPE_Store shape;
    fast_Bezier reader, bender;
    float drive = 1.0f, bend = 0.5f;
};

class Zazure_FX_Distortion final : public EffectObject {
public:
    explicit Zazure_FX_Distortion(double newSampleRate) {
        // Calculated once and shared by all instances. Buffers and stores get their full size in
        // this constructor, so that process finds them ready.
        static const auto coefs42 = kqv::dsp::halfband::design<3>(0.225513);
        static const auto coefs21 = kqv::dsp::halfband::design<8>(0.0159287);
        for (auto& stage : up) stage.set_coefs(coefs42.data(), coefs21.data());
        for (auto& stage : down) stage.set_coefs(coefs42.data(), coefs21.data());
        for (auto& buffer : fineSamples) buffer.resize(fineFactor * maxSliceSamples);
        for (auto& store : displays) {
            store = std::make_unique<KELO_SHAPE_Store>();
            store->segments.reserve(maxFoldedSegments);
        }
        set_Samplerate(newSampleRate);
    }

    void set_Samplerate(double newSampleRate) override { sampleRate = newSampleRate; }
    void Clear_Buffers() noexcept override {}  // holds no tail
    void reinitialise() noexcept override {
        frame.restart();
        clearFinePath();
        finePosition = 0;
        curveFade = 1.0f;
        isFresh = true;
        mix.restart();
        levelSmoother.restart();
    }
    bool is_active() const noexcept override { return frame.isActive(); }
    void refresh_display() noexcept override { displaysDue = 3; }

    void process(SliceAudio& audio, const SlotInputs& inputs) noexcept override {
        static constexpr float mixesByItself = 1.0f;
        if (frame.begin(audio, { &mixesByItself }, inputs.on(on)) == SlotFrame::off) {
            // Once is enough: this raises `isFresh`, and the following slices that are off skip
            // it.
            if (!isFresh) reinitialise();
            return;
        }
        SG* const source = inputs.source_sg(curveSource);
        if (source == nullptr) return frame.end(audio);
        // Comes before `curveFade` is copied, since a new curve sets it to 0.
        followCurve(source->SG_LFO_SHAPE_MORPHED, clamp01(inputs.first(strength)));

        Slice slice;
        slice.n = audio.n;
        DryWetValues mixGains;
        mix.follow(inputs.pair(dryWet), audio.n, mixGains);
        slice.dry = mix.dry;
        slice.wet = mix.wet;
        slice.level = levelSmoother.follow(inputs.pair(wetLevel), audio.n);
        slice.curveFade = curveFade;
        // Shaping fades with its switch, and while there is nothing to shape but hiss below -80 dBFS.
        const auto isQuiet = [&](const float* side) {
            return std::all_of(side, side + audio.n, [](float x) { return std::abs(x) < 1e-4f; });
        };
        const bool isShaping = inputs.on(shaperOn) && !(isQuiet(audio.left) && isQuiet(audio.right));
        if (isFresh) shaperShare = isShaping ? 1.0f : 0.0f;
        slice.shaperShare = shaperShare;
        slice.shaperTarget = isShaping ? 1.0f : 0.0f;

        // render works in place, so the input level must be taken first.
        inputLevel = std::max(inputLevel, peak(audio));
        render(audio, slice, inputs.on(isFine) && inputs.on(shaperOn) && !mix.isDry());
        outputLevel = std::max(outputLevel, peak(audio));
        // A slice of 32 samples moves both fades by half, as far as shape has gone through them.
        const float way = static_cast<float>(audio.n) / fadeSamples;
        shaperShare = moved(shaperShare, slice.shaperTarget, way);
        curveFade = std::min(1.0f, curveFade + way);
        isFresh = false;
        show(*source, clamp01(inputs.first(strength)), audio.n);
        // The fine path is heard only past fadeSamples, as render mixes it, so the 5 is passed
        // from there on.
        frame.end(audio, finePosition > fadeSamples ? 5 : 0);
    }

private:
    struct Slice {
        int n = 0;
        ParamPair dry, wet, level;
        float curveFade = 1.0f, shaperShare = 1.0f, shaperTarget = 1.0f;  // at its start
    };

    static float peak(const SliceAudio& audio) noexcept {
        return std::max(std::abs(audio.left[0]), std::abs(audio.right[0]));
    }

    /// Another curve, or more of it, fades in beside the old one. While it does, further changes wait.
    void followCurve(const KELO_SHAPE_Store& shape, float amount) noexcept {
        const bool isSame = &shape == lastShape && shape.changed == lastChange && amount == lastAmount;
        // The older curve is overwritten below, which must wait until its fade is over. The `last`
        // values stay as they are meanwhile, so a change is found again later.
        if (!isFresh && (isSame || curveFade < 1.0f)) return;
        if (!isFresh || !isSame) displaysDue = std::max(displaysDue, 1);
        current = 1 - current;
        curves[current].set(shape, amount);
        curveFade = isFresh ? 1.0f : 0.0f;
        lastShape = &shape;
        lastChange = shape.changed;
        lastAmount = amount;
    }

    /// In place, at a multiple of the host's rate.
    void shape(float* left, float* right, const Slice& slice, int factor) noexcept {
        // Either factor takes 64 host samples: 1/64 a step at the host's rate, 1/1024 at sixteen
        // times that.
        const float fadeStep = 1.0f / static_cast<float>(fadeSamples * factor);
        float fade = slice.curveFade, share = slice.shaperShare;
        const bool rests = fade >= 1.0f && share == 1.0f && slice.shaperTarget == 1.0f &&
                           (slice.dry.per_sample | slice.wet.per_sample | slice.level.per_sample) == 0;
        // At rest the old curve and the unshaped sound drop out of the sums, so one table look-up
        // a sample gives the result.
        if (factor > 1 && rests) {
            Curve& curve = curves[current];
            curve.makeTable();
            const float dry = slice.dry.v[0], wet = slice.wet.v[0] * slice.level.v[0];
            for (float* side : { left, right })
                for (int i = 0; i < slice.n * factor; ++i) side[i] = side[i] * dry + curve.quick(side[i]) * wet;
            return;
        }
        for (int i = 0; i < slice.n * factor; ++i) {
            // Controls have one value per host sample: with a factor of 16, fine samples 16 to 31
            // all use value 1.
            const float dry = slice.dry.at(i / factor), wet = slice.wet.at(i / factor);
            const float level = slice.level.at(i / factor);
            for (float* side : { left, right }) {
                const float x = side[i];
                float y = x;
                if (share > 0.0f) {
                    float shaped = curves[current].at(x);
                    if (fade < 1.0f) {
                        const float before = curves[1 - current].at(x);
                        shaped = before + (shaped - before) * fade;
                    }
                    // The level fades with the shaping: at a share of 0 neither changes the
                    // sample.
                    y += (shaped * level - x) * share;
                }
                side[i] = x * dry + y * wet;
            }
            fade = std::min(1.0f, fade + fadeStep);
            share = moved(share, slice.shaperTarget, fadeStep);
        }
    }

    /// The path at sixteen times the rate runs unheard until its filters have filled, then takes over.
    void render(SliceAudio& audio, const Slice& slice, bool wantsFine) noexcept {
        constexpr int full = 2 * fadeSamples;
        // After a restart there is nothing to cross-fade from, so the fine path is heard at once.
        if (isFresh && wantsFine) finePosition = full;
        const int before = finePosition;
        if (wantsFine && before == 0) clearFinePath();
        // With slices of 32 this goes 0, 32, 64, 96, 128. Up to 64 the fine path is unheard, then
        // it fades in. Switched off, it goes back the same way.
        finePosition = wantsFine ? std::min(full, before + slice.n) : std::max(0, before - slice.n);
        if (before == 0 && finePosition == 0) return shape(audio.left, audio.right, slice, 1);

        // The filters below overwrite the audio, and the plain path still needs the input.
        StereoCopy plain;
        plain.take(audio.left, audio.right, slice.n);
        auto &left = fineSamples[0], &right = fineSamples[1];
        auto &halfLeft = fineSamples[2], &halfRight = fineSamples[3];
        // Two stages of 4 make 16. A slice of 32 becomes 128 and then 512 samples a side, so
        // slices must not exceed maxSliceSamples.
        up[0].process_block(halfLeft.data(), halfRight.data(), audio.left, audio.right, slice.n);
        up[1].process_block(left.data(), right.data(), halfLeft.data(), halfRight.data(), 4 * slice.n);
        shape(left.data(), right.data(), slice, fineFactor);
        down[1].process_block(halfLeft.data(), halfRight.data(), left.data(), right.data(), 4 * slice.n);
        down[0].process_block(audio.left, audio.right, halfLeft.data(), halfRight.data(), slice.n);
        if (before == full && finePosition == full) return;

        shape(plain.left, plain.right, slice, 1);
        for (int i = 0; i < slice.n; ++i) {
            const int position = wantsFine ? before + i : before - i;
            // A position of 96 gives (96 - 64) / 64 = 0.5, an equal blend.
            const float share = clamp01(static_cast<float>(position - fadeSamples) / fadeSamples);
            audio.left[i] = plain.left[i] + (audio.left[i] - plain.left[i]) * share;
            audio.right[i] = plain.right[i] + (audio.right[i] - plain.right[i]) * share;
        }
    }
    void clearFinePath() noexcept {
        for (auto& stage : up) stage.clear_buffers();
        for (auto& stage : down) stage.clear_buffers();
    }

    /// Leaves the whole transfer curve with the generator, for the editor.
    void show(SG& source, float amount, int n) noexcept {
        // A full level sinks to 0 in a tenth of a second.
        const float fall = static_cast<float>(10.0 * n / sampleRate);
        std::unique_ptr<KELO_SHAPE_Store>& store = displays[0] != nullptr ? displays[0] : displays[1];
        // A store that came back by the swap may be missing or too small for the folded curve.
        // Then the display stays due.
        if (displaysDue > 0 && store != nullptr && store->segments.capacity() >= maxFoldedSegments) {
            --displaysDue;
            foldInto(*store, source.SG_LFO_SHAPE_MORPHED, amount);
            store->display_in = inputLevel;
            store->display_out = outputLevel;
            store->display_speed = store->speed;
            // The filled store goes to the generator without a copy, and its former one comes back
            // to be filled.
            std::swap(store, source.display_shape);
            source.settings.curve_changed = true;
        }
        inputLevel = std::max(0.0f, inputLevel - fall);
        outputLevel = std::max(0.0f, outputLevel - fall);
    }

    double sampleRate = 44100.0;
    std::array<Curve, 2> curves;
    std::size_t current = 0;
    float curveFade = 1.0f, shaperShare = 0.0f;
    const KELO_SHAPE_Store* lastShape = nullptr;  // only compared
    int lastChange = -1;
    float lastAmount = -1.0f;
    bool isFresh = true;

    // The 3 and 8 must match the two designs in the constructor.
    std::array<kqv::dsp::iir::Upsampler4xSimd<3, 8>, 2> up;
    std::array<kqv::dsp::iir::Downsampler4xSimd<3, 8>, 2> down;
    std::array<std::vector<float>, 4> fineSamples;
    int finePosition = 0;  // samples since the fine path began

    std::array<std::unique_ptr<KELO_SHAPE_Store>, 2> displays;  // one lies with the generator, one is being filled
    int displaysDue = 1;
    float inputLevel = 0.0f, outputLevel = 0.0f;
    SlotFrame frame;
    DryWetMix mix;
    StepSmoother levelSmoother;
};

}  // namespace

std::unique_ptr<EffectObject> makeDistortion(double sampleRate) {
    return std::make_unique<Zazure_FX_Distortion>(sampleRate);
}

}  // namespace tovex

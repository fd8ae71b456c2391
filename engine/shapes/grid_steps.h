// What the grid editor's composer reads from one code: a rhythm of steps and the numbers that define how they are
// drawn.
#pragma once

#include <array>
#include <cstdint>

namespace tovex {

/// One number drawn from a sequence. It can be read in several ways.
struct GridDraw {
    int below(int count) const noexcept {
        return static_cast<int>((std::uint64_t{ bits } * static_cast<std::uint64_t>(count)) >> 32);
    }
    /// 0 up to 1.
    float fraction() const noexcept;
    bool flip() const noexcept { return (bits & 0x40000000u) != 0; }

    std::uint32_t bits = 0;
};

/// The sequence that belongs to a number. Its rule never changes: curves are stored as the numbers that they were
/// composed from.
class GridRandom {
public:
    explicit GridRandom(std::uint64_t seed) noexcept : state(seed) {
        for (int i = 0; i < 17; ++i) next();  // neighbouring seeds begin alike
    }
    GridDraw next() noexcept {
        state = (state * 0x5deece66d + 11) & 0xffffffffffff;
        return { static_cast<std::uint32_t>(state >> 16) };
    }

private:
    std::uint64_t state;
};

/// Steps in a cycle, by step index.
inline constexpr std::array WLM_COMPOSER_STEP_ALL{ 6,  6,  8,  8,  8,  8,  8,  10, 12, 12, 12, 16, 16, 16, 16,
                                                   16, 16, 16, 16, 16, 16, 24, 24, 24, 24, 28, 32, 32, 32, 32 };

class WLM_COMPOSER_SG_DATA {
public:
    enum Parameter {
        stepIndex,   // into the table above
        pulseCount,  // steps that carry a level
        rotation,    // of the pattern
        levelScale,  // from here on 0..255 means 0..1
        smoothing,   // passes over the whole curve; only the low byte counts
        lowerBound,
        upperBound,
        decayShape,
        attackLength,
        attackShape,
        controlSwing,
        curveMode,  // bits, see the composer
        attackJitter,
        jitterSeed,
        parameterCount = 21
    };

    explicit WLM_COMPOSER_SG_DATA(int code);

    /// A value imposed by the composer takes precedence over the code's own.
    int value(int parameter) const noexcept {
        const auto i = static_cast<std::size_t>(parameter);
        return Given_Flag[i] ? Given_Value[i] : Drawn_Value[i];
    }
    /// The low byte as 0..1.
    float fraction(int parameter) const noexcept { return static_cast<float>(value(parameter) & 255) / 255.0f; }
    void impose(int parameter, int newValue) noexcept;
    void release(int parameter) noexcept { Given_Flag[static_cast<std::size_t>(parameter)] = false; }
    /// Keeps only the values that are imposed on every record.
    void resetImposed() noexcept;

    int stepCount() const noexcept;
    /// Draws the levels of the steps. Call it after the step index or the number of pulses has changed.
    void init_Slot_Step_Value_ONE(int seed_offset);

    int Code;
    std::array<float, 32> Step_Value{};  // 0 for steps without a pulse

private:
    std::array<bool, parameterCount> Given_Flag{};
    std::array<int, parameterCount> Given_Value{}, Drawn_Value{};
};

}  // namespace tovex

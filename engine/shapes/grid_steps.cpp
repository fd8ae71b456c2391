/*
 * Turns a code into a repeatable rhythm: the constructor seeds a sequence with the code, draws
 * every parameter from it a byte at a time, then places the pulses and draws their levels from a
 * second sequence. Imposed values hide the drawn ones without erasing them. Since stored codes are
 * composed again, the order and number of draws must stay as they are.
 */
#include "engine/shapes/grid_steps.h"

#include <algorithm>
#include <cstdlib>

namespace tovex {
namespace {

constexpr std::array WLM_COMPOSER_STEP_CLOSEST{ 3,  4,  4,  6,  6,  8, 8, 8, 12, 12, 13, 16, 16, 16, 16,
                                                16, 16, 16, 16, 16, 4, 4, 4, 4,  4,  8,  8,  8,  8,  8 };

/// Spreads the pulses over the steps as evenly as whole steps allow.
std::array<bool, 32> spread(int pulses, int steps) {
    // Needs at least one pulse, no more pulses than steps and at most 32 steps. For 3 pulses in 8
    // steps, gap is 1 and longer is 2, so the pulses fall on steps 0, 3 and 5.
    const int gap = (steps - pulses) / pulses;
    int longer = (steps - pulses) % pulses;  // gaps that are one step longer
    const int distance = longer > 0 ? pulses / longer : 0;
    int farApart = longer > 0 ? (pulses - longer) / distance : 0;
    std::array<bool, 32> pattern{};
    for (int step = 0, skip = 0; step < steps;) {
        pattern[static_cast<std::size_t>(step)] = true;
        if (longer > 0 && skip == 0) {
            --longer;
            skip = farApart-- > 0 ? distance : 0;
            step += gap + 2;
        } else {
            --skip;
            step += gap + 1;
        }
    }
    return pattern;
}

}  // namespace

float GridDraw::fraction() const noexcept {
    // The highest draws round up to 4294967296 as a float and would give exactly 1; the limit
    // keeps the result below it.
    return std::min(static_cast<float>(bits) / 4294967296.0f, 1.0f - 1.0f / 8388608.0f);
}

void WLM_COMPOSER_SG_DATA::impose(int parameter, int newValue) noexcept {
    Given_Flag[static_cast<std::size_t>(parameter)] = true;
    Given_Value[static_cast<std::size_t>(parameter)] = newValue;
}

void WLM_COMPOSER_SG_DATA::resetImposed() noexcept {
    Given_Flag.fill(false);
    impose(lowerBound, 0);
    impose(upperBound, 255);
    impose(attackJitter, 0);
    impose(jitterSeed, 0);
}

int WLM_COMPOSER_SG_DATA::stepCount() const noexcept {
    // The unsigned remainder keeps any imposed index inside the table: 30 wraps to entry 0, which
    // means 6 steps.
    return WLM_COMPOSER_STEP_ALL[static_cast<unsigned>(value(stepIndex)) % WLM_COMPOSER_STEP_ALL.size()];
}

WLM_COMPOSER_SG_DATA::WLM_COMPOSER_SG_DATA(int code) : Code(code) {
    resetImposed();
    GridRandom random(static_cast<std::uint64_t>(code));
    const auto byte = [&random] { return random.next().below(256); };
    const auto index = static_cast<std::size_t>(byte() % 30);
    const int steps = byte() % 6 == 0 ? WLM_COMPOSER_STEP_ALL[index] : WLM_COMPOSER_STEP_CLOSEST[index];
    Drawn_Value[stepIndex] = steps - 3;
    const int pulses = byte() % (steps - 1);
    Drawn_Value[pulseCount] = pulses == 0 ? steps - 1 : pulses;

    // The ranges keep attack, hold and decay in proportions that sound like a rhythm.
    for (int parameter = rotation; parameter < parameterCount; ++parameter) {
        int v = byte();
        switch (parameter) {
            case rotation:
                v %= 65;
                break;
            case smoothing:
                v = v < 175 ? 0 : v / 3;
                break;
            case decayShape:
                v = v > 222 ? v - 92 : v;
                break;
            case attackLength:
                v = v < 37 ? v + 37 : std::min(v, 197);
                break;
            case attackShape:
                // Relies on attackLength being drawn earlier, by its place in the enum. The two
                // add up to at least 250: length 100 and draw 90 give 150.
                if (Drawn_Value[attackLength] + v <= 249) v = 250 - Drawn_Value[attackLength];
                if (v < 62) v += 62;
                break;
            case attackJitter:
                v = v > 62 ? v / 4 : v;
                break;
            default:
                break;
        }
        Drawn_Value[static_cast<std::size_t>(parameter)] = v;
    }
    int &decay = Drawn_Value[decayShape], &length = Drawn_Value[attackLength], &attack = Drawn_Value[attackShape];
    if (decay + length + attack > 325) {
        length = length * 3 / 4;
        attack = attack * 3 / 4;
    }
    // The closer decay and attack are, the shorter decay gets: 100 against 90 gives 100 * 10 / 128
    // = 7.
    if (const int difference = std::abs(decay - attack); difference <= 127) decay = decay * difference / 128;
    init_Slot_Step_Value_ONE(code);
}

void WLM_COMPOSER_SG_DATA::init_Slot_Step_Value_ONE(int seed_offset) {
    const int steps = stepCount(), pulses = std::min(std::clamp(value(pulseCount), 1, 32), steps);
    const std::array<bool, 32> pattern = spread(pulses, steps);
    GridRandom random(static_cast<std::uint64_t>(std::int64_t{ Code } + seed_offset));
    float highest = 0.0f;
    for (std::size_t i = 0; i < Step_Value.size(); ++i) {
        // Only steps with a pulse take a draw. The 0.001 keeps their level above the 0 that marks
        // an empty step.
        Step_Value[i] = pattern[i] ? std::min(random.next().fraction() + 0.001f, 1.0f) : 0.0f;
        highest = std::max(highest, Step_Value[i]);
    }
    if (highest <= 0.01f) return;
    for (float& level : Step_Value) level /= highest;
}

}  // namespace tovex

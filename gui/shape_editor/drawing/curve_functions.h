// What the function buttons do to the curve: all of it, or the block that is selected.
#pragma once

#include "gui/shape_editor/drawing/curve_sheet.h"
#include "gui/shape_editor/drawing/pencils.h"

#include <juce_core/juce_core.h>

#include <array>

namespace tovex {

/// What lies over the curve while the mouse is on a button that changes it.
struct CurveCaption {
    juce::String plain, withShift, withPencil;  // while Shift is held, while the decay or the attack pencil is chosen
};

enum class ShapeFunction {
    smooth,
    doubled,
    normalize,
    mirror,
    flipHorizontal,
    flipVertical,
    randomOrder,  // these four draw random steps while the decay or the attack pencil is chosen
    randomCurve,
    randomSequence,
    randomize,
    rollLeft,  // by one point; with Shift by one step of the grid
    rollRight,
    chopOnGrid,
    simplify,
};

/// Rotates the whole cycle by `amount` of it, to the right if positive. Removes no point except the one where both ends
/// met, and that only if the curve stays the same.
void rollShape(KELO_SHAPE& shape, float amount, fast_Bezier* curves);

class ShapeFunctions {
public:
    ShapeFunctions(CurveSheet& shared, Pencils& pencilsOfEditor);

    struct Context {
        bool shift = false;
        float sync = 0.0f, rate = 0.0f;  // input slots of the generator: random steps fit its tempo
    };
    void apply(ShapeFunction function, const Context& context);
    /// Determines all random results from here on. Each window starts with another seed.
    void setSeed(juce::int64 seed);

    /// Each press on SMOOTH or SIMPLIFY shortly after the last one has a stronger effect. -1 = at rest.
    int functionRepeatLevel = -1;

private:
    void applyToAll(KELO_SHAPE& shape, ShapeFunction function, const Context& context);
    void applyToBlock(ShapeFunction function, const CurveRange& range, const Context& context);
    void Randomize(KELO_SHAPE& shape, ShapeFunction mode, const Context& context);
    void drawRandomSteps(KELO_SHAPE& shape, int variant, int steps);
    void drawWithPencil(ShapeFunction mode, bool mixesPencils);

    CurveSheet& sheet;
    Pencils& pencils;
    juce::Random dice;  // seeded by the clock; seeds the others, too
    std::array<juce::Random, 4> randomGenerators;
    std::array<juce::int64, 4> randomSeedCounters;
};

}  // namespace tovex

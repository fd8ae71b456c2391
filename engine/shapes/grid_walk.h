// The steps of the grid editor: what each click does to the shapes of a generator. The last shape is the working one;
// it takes the previews, and it is the one that sounds, whatever moves the morph. Those before it are finished. The
// shapes that the generator had before are kept aside.
#pragma once

#include "engine/shapes/grid_codes.h"
#include "engine/shapes/grid_work.h"

#include <functional>

namespace tovex {

class GridWalk {
public:
    using Shapes = std::vector<KELO_SHAPE_Store>;

    /// `draw` gives a random number from 0 to below its argument.
    GridWalk(Shapes& shapesToChange, GridWork& workInProgress, fast_Bezier* reader, std::function<int(int)> draw)
        : shapes(shapesToChange), work(workInProgress), curves(reader), random(std::move(draw)) {}

    /// `own` holds the generator's shapes so far. False when there is no room for a new one beside them.
    bool begin(ShapeList own, bool adds, int tempo, int rateStep);

    // While the work is in progress. False when nothing has changed.
    bool choose(int code);
    /// Keeps the working shape with this code and continues with a copy. False when there is no room for one.
    bool add(int level, int code);
    /// Lets the player hear a code. Without a cell the shape returns to its own curve.
    bool preview(int level, int code, bool isCell);
    bool back();
    bool stepHive(int hives);
    bool setCodes(const GridRequest& request);
    bool setHalvings(int halvings);

    GridRequest request() const { return requestOf(shapes.back()); }
    static GridRequest requestOf(const KELO_SHAPE_Store& shape);

    /// What remains when the work ends, and what UNDO, or REDO after CANCEL, then restores.
    struct End {
        Shapes shapes, undo;
        float morph = 1.0f;
        bool isKept = true;
        bool isAllMade = true;  // none is from before the work: those are never optimized
    };
    End ended(bool cancels) const;
    /// How the screen's button would end it now: it cancels until a style has been chosen.
    End ended() const { return ended(requestOf(shapes.back()).level == grid::style); }

private:
    KELO_SHAPE_Store& working() { return shapes.back(); }
    bool hasRoom() const;
    void show(int transition, int pattern);
    void compose(const GridRequest& request);
    void composeOwn();
    int variantFor(int level, int code);
    Shapes made(bool onlyChosen) const;

    Shapes& shapes;
    GridWork& work;
    fast_Bezier* curves;
    std::function<int(int)> random;
};

}  // namespace tovex

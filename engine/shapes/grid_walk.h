// The steps of the grid editor: what each click does to the shapes of a generator. The last shape is the working one;
// it takes the previews and sounds whatever moves the morph. Those before it have been made. The own shapes wait aside.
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

    /// `own` is what the shapes are so far. False when the new shape would find no room beside them.
    bool begin(ShapeList own, bool adds, int tempo, int rateStep);

    // While the work is in progress. False when nothing has changed.
    bool choose(int code);
    /// Keeps the working shape with this code and goes on with a copy. False when there is no room for one.
    bool add(int level, int code);
    /// Lets a code be heard. Without a cell the shape's own curve comes back.
    bool preview(int level, int code, bool isCell);
    bool back();
    bool stepHive(int hives);
    bool setCodes(const GridRequest& request);
    bool setHalvings(int halvings);

    GridRequest request() const { return requestOf(shapes.back()); }
    static GridRequest requestOf(const KELO_SHAPE_Store& shape);

    /// What is there when the work ends, and what UNDO, or REDO after CANCEL, brings back then.
    struct End {
        Shapes shapes, undo;
        float morph = 1.0f;
        bool isKept = true;
        bool isAllMade = true;  // no own shape is among them: those are never optimized
    };
    End ended(bool cancels) const;
    /// As the button of the screen ends it now: it cancels until a style has been chosen.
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

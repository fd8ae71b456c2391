/*
 * Leads the user through the grid level by level, composing the working shape again after each
 * choice. The last entry of shapes is the working shape, and those before it are finished. Its
 * codes hold what has been clicked; a preview composes a changed copy of the request and leaves
 * them alone, so composeOwn() can always return to the clicked state. begin() must come first,
 * since it sets up the working shape and the list that ended() gives back or extends.
 */
#include "engine/shapes/grid_walk.h"

#include "engine/shapes/grid_composer.h"
#include "engine/shapes/sg.h"

#include <algorithm>
#include <utility>

namespace tovex {
namespace {

using Shape = KELO_SHAPE_Store;

/// The code keeps its hive. Without a cell it changes nothing.
void forgetCell(int& code) {
    code = grid::codeOf(grid::hiveOf(code), 0);
}

/// An ordinary shape that remembers its codes.
Shape released(Shape shape) {
    shape.grid.isWorkedOn = false;
    shape.grid.previewedPattern = shape.grid.transition = shape.grid.transitionPattern = 0;
    return shape;
}

}  // namespace

GridRequest GridWalk::requestOf(const Shape& shape) {
    const GridMarks& marks = shape.grid;
    return { marks.codes, std::clamp<int>(marks.level, grid::style, grid::random), marks.halvings, marks.variant };
}

bool GridWalk::hasRoom() const {
    // The shapes from before the walk take up room only if the new ones are added to them. The
    // working shape is already counted in shapes.
    const std::size_t own = work.adds ? work.own->shapes.size() : 0;
    return own + shapes.size() < static_cast<std::size_t>(SG::maxShapes);
}

void GridWalk::show(int transition, int pattern) {
    working().grid.transition = transition;
    working().grid.transitionPattern = pattern;
}

void GridWalk::compose(const GridRequest& request) {
    const Shape curve = composeGridShape(request, curves);
    working().copy_from_store_keep_ELS(&curve);
    working().lookup_hint = 0;
}

void GridWalk::composeOwn() {
    // Ends any preview: -1 means that none is heard, and the variant goes back from the previewed
    // cell's to the chosen one. Callers therefore set codes, level and chosenVariant first.
    work.previewedCode = -1;
    working().grid.variant = work.chosenVariant;
    working().grid.previewedPattern = 0;
    compose(request());
}

int GridWalk::variantFor(int level, int code) {
    if (level < grid::morph || grid::patternOf(code) == 0) return 0;
    // The variant is drawn once per code and then remembered, so a cell gives the same curve when
    // it is previewed, clicked or visited again. 0 stands for not drawn yet, hence the + 1.
    int& variant = work.variants[code];
    if (variant == 0) variant = random(grid::variantCount) + 1;
    return variant;
}

bool GridWalk::begin(ShapeList own, bool adds, int tempo, int rateStep) {
    // Checked before anything changes, so a refused start leaves the present walk as it was.
    if (adds && own.shapes.size() >= static_cast<std::size_t>(SG::maxShapes)) return false;
    work = {};
    work.own = std::make_shared<const ShapeList>(std::move(own));
    work.adds = adds;
    Shape fresh;
    fresh.grid.isWorkedOn = true;
    fresh.grid.tempo = tempo;
    fresh.grid.rateStep = rateStep;
    for (int level = grid::style; level <= grid::morph; ++level)
        fresh.grid.codeAt(level) = grid::codeOf(random(grid::hiveCount), 0);
    shapes.assign(1, std::move(fresh));
    show(grid::begun, 0);
    composeOwn();
    return true;
}

bool GridWalk::choose(int code) {
    const int level = request().level;
    if (level == grid::random && code == working().grid.codeAt(level)) return back();
    work.chosenVariant = variantFor(level, code);
    working().grid.codeAt(level) = code;
    // Cells of later levels belonged to the old choice, so they are dropped, but their hives stay.
    for (int later = level + 1; later <= grid::morph; ++later) forgetCell(working().grid.codeAt(later));
    working().grid.level = std::min<int>(level + 1, grid::random);
    show(level < grid::random ? grid::styleChosen + level : grid::none, grid::patternOf(code));
    composeOwn();
    // The copy becomes the working shape and the original stays behind as finished. This has to
    // follow composeOwn(), so that both have the new curve. Without room, the walk goes on with
    // the single shape.
    if (level == grid::style && hasRoom()) shapes.push_back(Shape(shapes.back()));  // the style itself is kept, too
    return true;
}

bool GridWalk::add(int level, int code) {
    level = grid::codeIndex(level);
    // Asked before composing, because it decides whether a fresh working shape follows. If not,
    // the cell is still composed into the last shape, and false tells the caller that nothing more
    // fits.
    const bool goesOn = hasRoom();
    work.chosenVariant = variantFor(level, code);
    working().grid.level = level;
    working().grid.codeAt(level) = code;
    for (int later = level + 1; later <= grid::morph; ++later) forgetCell(working().grid.codeAt(later));
    show(grid::none, 0);
    composeOwn();
    if (goesOn) shapes.push_back(Shape(shapes.back()));
    return goesOn;
}

bool GridWalk::preview(int level, int code, bool isCell) {
    // A preview that was asked for before the last click is out of date.
    GridRequest wanted = request();
    if (wanted.level != level || level > grid::morph) return false;
    const int pattern = grid::patternOf(code);
    // Resting on no cell, or on the one already chosen, ends the preview. If none was running, the
    // curve is already right and isn't composed again.
    if (pattern == 0 || code == wanted.codes[static_cast<std::size_t>(level)]) {
        if (work.previewedCode == -1) return false;
        composeOwn();
        show(grid::none, 0);
        return true;
    }
    if (code == work.previewedCode) return false;
    wanted.codes[static_cast<std::size_t>(level)] = code;
    wanted.variant = variantFor(level, code);
    work.previewedCode = code;
    working().grid.previewedPattern = isCell ? pattern : 0;
    working().grid.variant = wanted.variant;
    show(grid::none, 0);
    compose(wanted);
    return true;
}

bool GridWalk::back() {
    const int level = request().level;
    if (level == grid::style) return false;
    const int previous = grid::patternOf(working().grid.codeAt(level - 1));
    // Leaving the random level keeps the morph cell and its variant, so the curve stays the same.
    // From the other levels, the cell of the level being left is dropped.
    if (level < grid::random) {
        forgetCell(working().grid.codeAt(level));
        work.chosenVariant = 0;
    }
    working().grid.level = level - 1;
    show(level == grid::random  ? grid::backFromRandom
         : level == grid::morph ? grid::backFromMorph
                                : grid::backFromVariation,
         previous);
    composeOwn();
    return true;
}

bool GridWalk::stepHive(int hives) {
    int& code = working().grid.codeAt(request().level);
    code = grid::stepHive(code, hives);
    work.chosenVariant = 0;
    show(hives > 0 ? grid::hiveUp : hives < 0 ? grid::hiveDown : grid::none, 0);
    composeOwn();
    return true;
}

bool GridWalk::setCodes(const GridRequest& wanted) {
    GridRequest present = request();
    // Only codes and level are compared; a different variant alone doesn't count as a change.
    if (present.codes == wanted.codes && present.level == wanted.level) return false;
    for (int level = grid::style; level <= grid::morph; ++level)
        working().grid.codeAt(level) = wanted.codes[static_cast<std::size_t>(level)];
    working().grid.level = std::clamp<int>(wanted.level, grid::style, grid::random);
    // Storing the given variant first makes variantFor() return it instead of drawing another, now
    // or when the code is chosen later.
    if (wanted.variant > 0) work.variants[wanted.codes[2]] = wanted.variant;
    work.chosenVariant = variantFor(wanted.level, wanted.codes[2]);
    show(grid::none, 0);
    composeOwn();
    return true;
}

bool GridWalk::setHalvings(int halvings) {
    if (std::exchange(working().grid.halvings, halvings) == halvings) return false;
    GridRequest heard = request();
    // A running preview goes on with the new halvings. The request already carries its variant, so
    // only the code has to be put in.
    if (work.previewedCode != -1) heard.codes[static_cast<std::size_t>(heard.level)] = work.previewedCode;
    compose(heard);
    return true;
}

GridWalk::Shapes GridWalk::made(bool onlyChosen) const {
    Shapes result;
    for (std::size_t i = 0; i + 1 < shapes.size(); ++i) result.push_back(released(shapes[i]));
    // The working shape counts only if a cell has been chosen for it that the last finished shape doesn't have.
    const GridRequest last = request();
    const auto isIn = [&last](const Shape& other) {
        for (int level = grid::style; level <= grid::codeIndex(last.level); ++level) {
            const auto i = static_cast<std::size_t>(level);
            // Levels without a cell are skipped. Right after a style is chosen, the working copy
            // has the same style and no further cell, so it counts as contained and isn't returned
            // twice.
            if (grid::patternOf(last.codes[i]) != 0 && last.codes[i] != other.grid.codes[i]) return false;
        }
        return true;
    };
    // A lone shape is kept even without a choice unless onlyChosen is set; then the level must
    // have moved past style.
    const bool isKept = shapes.size() == 1 ? !onlyChosen || last.level > grid::style : !isIn(shapes[shapes.size() - 2]);
    if (!isKept) return result;
    Shape own = shapes.back();
    if (work.previewedCode != -1) {  // the mouse rests on a cell that hasn't been clicked
        // The curve is composed again from the clicked codes on a copy, so the walk itself and its
        // preview stay untouched.
        own.grid.variant = work.chosenVariant;
        const Shape curve = composeGridShape(requestOf(own), curves);
        own.copy_from_store_keep_ELS(&curve);
    }
    result.push_back(released(std::move(own)));
    return result;
}

GridWalk::End GridWalk::ended(bool cancels) const {
    End end;
    if (cancels) {
        end.shapes = work.own->shapes;
        end.morph = work.own->morph;
        end.isKept = end.isAllMade = false;
        // Cancelling swaps the roles: the old list is the result, and what was made becomes the
        // undo state. With true, an untouched first shape is left out.
        end.undo = made(true);
        return end;
    }
    end.undo = work.own->shapes;
    end.isAllMade = !work.adds;
    if (work.adds) end.shapes = work.own->shapes;
    for (Shape& shape : made(false))
        if (end.shapes.size() < static_cast<std::size_t>(SG::maxShapes)) end.shapes.push_back(std::move(shape));
    return end;
}

}  // namespace tovex

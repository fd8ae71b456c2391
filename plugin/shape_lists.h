// Changes to a generator's list of shapes: it grows, shrinks or is reordered. They are made on a copy while the present
// shapes sound, then swapped in. Belongs to the service thread, outside the gate.
#pragma once

#include "engine/shapes/sg.h"

#include <functional>
#include <optional>

namespace tovex {

class Engine_FX_Chain;
class KELOAudioProcessor;

/// The copy, while it is being changed.
struct ShapeEdit {
    SG& copy;
    std::vector<KELO_SHAPE_Store>& shapes = copy.SG_LFO_SHAPE;
    SG_Settings& settings = copy.settings;  // only changes to SG_SHAPE_MORPH_MODE are kept
    GridWork& grid = copy.grid;             // the grid editor's own record; while it works, only this says what sounds
    int current = copy.currentShape();      // the shape that the editor shows
    const std::uint32_t before = copy.shapeState;
    std::uint32_t after = copy.shapeChanges + 1;  // the new state; UNDO and REDO return to an older one

    int selected = -1;                // the shape that the editor shows afterwards; -1 leaves the morph where it is
    std::vector<int> flashes = {};    // tiles that flash
    std::optional<float> morph = {};  // instead of `selected`: a place between shapes
    std::vector<ControlMove> controls = {};  // move too, if they are still where these moves begin
    bool joinsLastStep = false;              // UNDO reverts it together with the previous change
    bool isPreview = false;                  // nothing but the curve of the last shape has changed
    bool isStored = true;                    // the change is part of a saved project

    bool isFull() const noexcept { return static_cast<int>(shapes.size()) >= SG::maxShapes; }
    ShapeList present() const {
        return { shapes, settings.SG_SHAPE_MORPH_MODE, copy.get_morph_position(), copy.strokes, before };
    }
    /// Makes the copy a new step in the history: UNDO leads back to `before`.
    void follow(std::shared_ptr<const ShapeList> before, std::vector<ControlMove> between = {});
    void bringBack(const ShapeList& list);
    /// Restores the next list in the history, and keeps `left` for the way back. False at the end of the history.
    bool undo(ShapeList left) { return step(std::move(left), false); }
    bool redo(ShapeList left) { return step(std::move(left), true); }

private:
    bool step(ShapeList left, bool isForward);
};

/// Applies `change` to the generator's shapes, and again if a stroke or a preset interfered. Returns false and leaves
/// everything as it was if there is no such generator or `change` returns false. An open editor shows the result, and
/// its UNDO leads back.
///
/// Work in progress in the grid editor is ended first, which puts the player's own shapes back in place.
bool changeShapes(KELOAudioProcessor& processor, const SG_ID& generator, const std::function<bool(ShapeEdit&)>& change);
/// The same, but the grid editor stays at work, and `change` itself keeps the history. While the grid editor works, its
/// shape is the last one and must stay last.
bool changeShapesDirectly(KELOAudioProcessor& processor, const SG_ID& generator,
                          const std::function<bool(ShapeEdit&)>& change);
/// Like `changeShapes`, for a change that is made on the face, whose own UNDO takes it back, too.
void changeShapesOnFace(KELOAudioProcessor& processor, const SG_ID& generator,
                        const std::function<bool(ShapeEdit&)>& change);
/// The next list in the generator's history. False if there is none, or if the shapes aren't those of state `from`.
bool stepThroughShapes(KELOAudioProcessor& processor, const SG_ID& generator, bool isForward,
                       std::optional<std::uint32_t> from = {});
/// The host's control that moves the morph of a generator, as its place in HOST_PARAMS, or -1. [gate]
int morphSourceOf(Engine_FX_Chain& chain, const SG_ID& generator) noexcept;
/// Reports to the open editor whether UNDO and REDO are possible. [gate]
void reportShapeHistory(KELOAudioProcessor& processor, const SG& live) noexcept;

}  // namespace tovex

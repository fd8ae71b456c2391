// Changes of a generator's shapes as a whole: the list grows, shrinks or gets another order. They are made on a copy
// while the present shapes sound, and then swapped in. Belongs to the service thread, outside the gate.
#pragma once

#include "engine/shapes/sg.h"

#include <functional>
#include <optional>

namespace tovex {

class KELOAudioProcessor;

/// The copy, while it is being changed.
struct ShapeEdit {
    SG& copy;
    std::vector<KELO_SHAPE_Store>& shapes = copy.SG_LFO_SHAPE;
    SG_Settings& settings = copy.settings;  // SG_SHAPE_MORPH_MODE counts, the rest is there to be read
    GridWork& grid = copy.grid;  // what the grid editor keeps with this list; while it works, only it knows what sounds
    int current = copy.currentShape();  // the shape that the editor shows

    int selected = -1;                // the shape that it shows afterwards; -1 leaves the morph where it is
    std::vector<int> flashes = {};    // tiles
    std::optional<float> morph = {};  // instead of `selected`: a place between shapes
    ControlMove rate = {};            // RATE goes along, if it is where this begins
    bool joinsLastStep = false;       // UNDO takes it back together with the change before it
    bool isPreview = false;           // nothing but the curve of the last shape has changed
    bool isStored = true;             // a project that is saved now differs from one saved before

    bool isFull() const noexcept { return static_cast<int>(shapes.size()) >= SG::maxShapes; }
    ShapeList present() const {
        return { shapes, settings.SG_SHAPE_MORPH_MODE, copy.get_morph_position(), copy.strokes };
    }
    /// The copy is a new list, and UNDO leads from there to the one before it.
    void follow(std::shared_ptr<const ShapeList> before, const ControlMove& rateBetween = {});
    void bringBack(const ShapeList& list);
    /// The next list of the history comes back; the way back leads to `left`. False at its end.
    bool undo(ShapeList left) { return step(std::move(left), false); }
    bool redo(ShapeList left) { return step(std::move(left), true); }

private:
    bool step(ShapeList left, bool isForward);
};

/// Takes the generator's shapes through `change`, once more if a stroke or a preset came between. False, with
/// everything as it was, when there is no such generator or `change` says so. An open editor shows it, and its UNDO
/// leads back.
///
/// What the grid editor is working on there ends first, so that the player's own shapes are back in their place.
bool changeShapes(KELOAudioProcessor& processor, const SG_ID& generator, const std::function<bool(ShapeEdit&)>& change);
/// The same without both: the grid editor goes on, and the history is `change`'s. While it works, its shape is the last
/// one and has to stay there.
bool changeShapesInGridEditor(KELOAudioProcessor& processor, const SG_ID& generator,
                              const std::function<bool(ShapeEdit&)>& change);
/// Tells the open editor where its UNDO and REDO lead. [gate]
void reportShapeHistory(KELOAudioProcessor& processor, const SG& live) noexcept;

}  // namespace tovex

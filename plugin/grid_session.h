// The grid editor at work on one generator, from the first curve that is tried to DONE or CANCEL. Belongs to the
// service thread, which calls it outside the gate. What each step does to the shapes is in engine/shapes/grid_walk.h.
#pragma once

#include "engine/shapes/grid_walk.h"
#include "engine/shapes/sg.h"

#include <juce_core/juce_core.h>

#include <optional>

namespace tovex {

class KELOAudioProcessor;
struct ShapeEdit;

class GridSession {
public:
    explicit GridSession(KELOAudioProcessor& processorToServe) : processor(processorToServe) {}

    void begin(const SG_ID& generator, bool adds);
    /// Always cancels if no style has been chosen yet. New shapes are optimized only if the player has chosen that,
    /// too.
    void finish(bool cancels = false, bool optimizes = true);
    void choose(int level, int code);
    void adaptRate();
    void recall(const SG_ID& generator, const GridRequest& request, bool adds);
    void add(int level, int code);
    void preview(int level, int code, bool isCell);
    void back();
    void stepHive(int level, int hives);
    void setCodes(const GridRequest& request);
    int takeAddedTile() { return std::exchange(added_tile, -1); }  // the tile to flash once, or -1

    bool isOn(const SG_ID& generator) const { return working == generator; }

private:
    /// False if the work has ended in the meantime, for example because a preset was loaded, or if `step` changes
    /// nothing.
    bool walk(const std::function<bool(GridWalk&, ShapeEdit&)>& step);
    GridWalk walkOn(ShapeEdit& edit);
    int rateControlOf(const SG_ID& generator) const;  // place in HOST_PARAMS, -1 = none

    KELOAudioProcessor& processor;
    std::optional<SG_ID> working;
    GridRequest remembered;  // what had made the current shape before the work began
    int added_tile = -1;
    fast_Bezier curves;
    juce::Random random;
};

}  // namespace tovex

// The grid editor at work on one generator: from the first curve that is tried to DONE or CANCEL. Belongs to the
// service thread, which calls it outside the gate.
#pragma once

#include "engine/shapes/grid_codes.h"
#include "engine/shapes/sg.h"

namespace tovex {

class KELOAudioProcessor;

class GridSession {
public:
    explicit GridSession(KELOAudioProcessor& processorToServe) : processor(processorToServe) {}

    void begin(const SG_ID& generator, bool adds);
    void finish(bool cancels, int heldKeys);
    void choose(int level, int code);
    void adaptRate();
    void recall(const SG_ID& generator, const GridRequest& request, bool adds);
    void add(int level, int code);
    void preview(int level, int code, bool isCell);
    void back();
    void stepHive(int level, int hives);
    void setCodes(const GridRequest& request);
    int takeAddedTile();  // the tile to flash once, or -1

    /// Whether it works on this generator.
    bool isOn(const SG_ID& generator) const;

private:
    KELOAudioProcessor& processor;
};

}  // namespace tovex

// The grid editor, where curves have numbers. A code is hive x 1075 + pattern; each level has one.
#pragma once

#include "engine/shapes/sg.h"

#include <array>

namespace tovex::report {

/// What RECALL would bring back.
struct GridRecall {
    static constexpr int code = 556;
    std::array<int, 3> codes = {};
    int level = 0;
};

struct GridRateChosen {
    static constexpr int code = 560;
    int choice = 0;
};

}  // namespace tovex::report

namespace tovex::command {

/// Cuts the shapes so that they blend into each other well.
struct OptimizeMorphs {
    static constexpr int code = 1044;
    SG_ID generator = {};
    bool all = false;  // brings all of them to the same points, not only neighbours
};

/// Flat shapes get one segment.
struct SimplifyMorphs {
    static constexpr int code = 1045;
    SG_ID generator = {};
};

struct StartGrid {
    static constexpr int code = 1066;
    SG_ID generator = {};
    bool isOn = true;
    bool isCancelled = false;  // when it ends
    bool adds = false;         // to the shapes that are there, when it starts
    bool isOptimized = true;   // when it ends, if the player has chosen that in the settings
};

struct ChooseGridCode {
    static constexpr int code = 1067;
    SG_ID generator = {};
    int level = 0, gridCode = 0;
};

struct AdaptGridRate {
    static constexpr int code = 1068;
    SG_ID generator = {};
};

struct RecallGrid {
    static constexpr int code = 1069;
    SG_ID generator = {};
    std::array<int, 3> codes = {};
    int level = 0;
    bool adds = false;
};

struct AddGridMorph {
    static constexpr int code = 1070;
    SG_ID generator = {};
    int level = 0, gridCode = 0;
};

struct PreviewGridCode {
    static constexpr int code = 1071;
    SG_ID generator = {};
    int level = 0, gridCode = 0;
    bool isCell = false;
};

struct StepGridBack {
    static constexpr int code = 1072;
    SG_ID generator = {};
};

struct StepGridHive {
    static constexpr int code = 1073;
    SG_ID generator = {};
    int level = 0, hives = 0;
};

struct RandomizeGrid {
    static constexpr int code = 1074;
    SG_ID generator = {};
    std::array<int, 3> codes = {};
    bool flashes = false;
};

struct SetGridCodes {
    static constexpr int code = 1075;
    SG_ID generator = {};
    std::array<int, 3> codes = {};
    int level = 0;
};

}  // namespace tovex::command

// The instrument as data: which controls it has, what they move, and where they sit on its face.
#pragma once

#include "engine/shapes/sg.h"

#include <array>
#include <span>
#include <string_view>
#include <vector>

namespace tovex::instrument {

enum class Kind {
    curve,  // drawn by the user; runs in time with the song
    knob,
    toggle,
    selector,  // a row of buttons
    hidden,    // between a control and the sound: bends its response, softens its edges
};

struct Point {
    float x, y;
};
using Way = std::vector<Point>;  // straight lines from point to point; two points at the same x make a step

/// Fractions of the view. A knob is centred in its place, and the width sets its size; a greater height makes the ring
/// thicker.
struct Place {
    float x, y, w, h = 0.43f;
};

struct Feed {
    int inputSlot;
    std::string_view source;  // key of the generator that feeds it
};

struct StyleValue {
    int style;  // a Style
    float value;
};

struct Grid {
    int columns = 16, rows = 16;
    bool snaps = false;
};

struct Generator {
    std::string_view key;
    int level, index;
    Kind kind;
    const char* label;  // caption, tags, help text
    int unit;
    float initial = 0.0f;
    int host = -1, preset = -1, lock = -1;  // position for the host, slot in presets, lock category
    std::string_view source{};              // feeds the main input
    std::vector<Feed> feeds{};
    Way way{};                       // of hidden ones
    float rise = 0.0f, fall = 0.0f;  // how slowly it follows, 0 = at once
    int morph = MorphMode::eased;
    bool givesTriggers = false;
    std::string_view ringShows{};  // the knob's ring shows this generator's output
    Grid grid{};
    Place place{ -1.0f, 0.0f, 0.1f, 1.0f };
    float captionSize = 0.155f;  // 0.14 is text with 5 percent of the view's height
    bool hidesCaption = false;
    std::vector<StyleValue> styles{};
};
std::span<const Generator> generators();
const Generator& generator(std::string_view key);  // aborts if there is none: the tables are then wrong

/// A parameter that doesn't keep its type's initial value: either a generator moves it, or it stays at `value`.
struct Setting {
    std::string_view parameter;  // its name in the type's row
    std::string_view source{};
    float value = 0.0f;
};
struct Slot {
    int type;
    std::vector<Setting> settings;
};
std::span<const Slot> slots();  // in signal order

/// One of the plates on the instrument's face, or a layer behind or in front of everything.
struct Visual {
    const char* element;  // in the structure definition
    int showsAs;
    Place place;
};
std::span<const Visual> visuals();

inline constexpr float widthToHeight = 1912.0f / 701.0f;  // of the view and its picture
inline constexpr const char* name = "ZARN Tovex";

}  // namespace tovex::instrument

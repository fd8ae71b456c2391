// What each type of the catalogue does to the sound, and which of its controls take part in it.
#pragma once

#include "engine/effects/effect_types.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string_view>
#include <vector>

namespace tovex::test {

/// What comes out of a slot with Dry/Wet in the middle.
enum class Gives { sound, doubledInput, input };

/// Which controls change what is heard; `names` lists the exceptions, with ".." for all in between.
enum class Controls { allBut, noneBut };

struct Row {
    int type;
    Gives gives;
    Controls controls;
    std::vector<std::string_view> names;
};

/// Types that aren't listed here have a sound of their own, and all controls act. Types 14 and 17 to 59 have no effect.
inline const std::vector<Row> exceptions = {
    { 1, Gives::sound, Controls::allBut, { "DFL" } },
    { 2, Gives::sound, Controls::noneBut, { "STRENGTH..Dry/Wet", "On" } },
    { 6, Gives::sound, Controls::allBut, { "SYNC", "WET REC", "Export", "16offset", "R.AHEAD", "KICK" } },
    { 7,
      Gives::sound,
      Controls::allBut,
      { "OSC NOTE", "OSYNC DIV", "Legato", "V2A..V2A Vel", "OSC Type", "MONOLOW..P.OSC" } },
    { 9, Gives::input, Controls::noneBut, {} },
    { 12, Gives::sound, Controls::allBut, { "GATE..BLEACH", "FUTUR1..FUTUR3", "META 1..META 8" } },
    { 13, Gives::doubledInput, Controls::noneBut, { "Export Stereo", "Dry/Wet", "On" } },
    { 15, Gives::sound, Controls::allBut, { "Futur", "AUTO", "P.Tune", "P.Fine" } },
    { 16, Gives::doubledInput, Controls::noneBut, { "D/W", "On" } },
    { 61, Gives::sound, Controls::allBut, { "Hard Clip" } },
    { 68, Gives::sound, Controls::allBut, { "Lvl" } },
    { 76, Gives::sound, Controls::allBut, { "SideCH ENA..Self LPF" } },
    { 89, Gives::sound, Controls::allBut, { "LOCK" } },
    { 91, Gives::doubledInput, Controls::noneBut, { "Dry/Wet", "On" } },
};

inline const Row& rowOf(const EffectType& type) {
    static const Row usual{ 0, Gives::sound, Controls::allBut, {} };
    const auto found = std::ranges::find(exceptions, type.type, &Row::type);
    return found != exceptions.end() ? *found : usual;
}

inline bool shouldAct(const EffectType& type, int control) {
    const auto place = [&](std::string_view name) {
        const auto found = std::ranges::find_if(type.parameters, [&](const auto& p) { return p.name == name; });
        EXPECT_NE(found, type.parameters.end()) << type.name << ": " << name;
        return static_cast<int>(found - type.parameters.begin());
    };
    const Row& row = rowOf(type);
    const bool isNamed = std::ranges::any_of(row.names, [&](std::string_view names) {
        const std::size_t dots = names.find("..");
        if (dots == names.npos) return place(names) == control;
        return place(names.substr(0, dots)) <= control && control <= place(names.substr(dots + 2));
    });
    return isNamed == (row.controls == Controls::noneBut);
}

}  // namespace tovex::test

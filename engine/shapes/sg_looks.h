// A generator's name, and how the main view draws it. The audio thread never reads this.
#pragma once

#include <array>

namespace tovex {

struct SG_Looks {
    char SG_NAME[128] = "";
    char SG_FINAL_LABEL[128] = "";  // caption, then ":TAGS:", then "::" and the help text

    int SG_GUI_SHOWS_IS = 0, SG_GUI_SHOWS_AS_FORCED = -1;
    std::array<int, 13> SG_COLOR{};  // ARGB
    int SG_COLOR_DEFAULT = 0;        // index into the colours of the levels
    std::array<float, 64> FFX_PARAM{};
    std::array<bool, 4> FFX_GROUP{};

    float SG_GUI_X = 0.0f, SG_GUI_Y = 0.0f, SG_GUI_W = 0.1f, SG_GUI_H = 1.0f;  // fractions of the view
    float SG_MASTER_GUI_X = -1.0f, SG_MASTER_GUI_Y = 0.0f, SG_MASTER_GUI_W = 0.1f, SG_MASTER_GUI_H = 1.0f;
    float SG_MASTER_FINAL_LABEL_X = 0.5f, SG_MASTER_FINAL_LABEL_Y = 0.5f, SG_MASTER_FINAL_LABEL_HSIZE = 0.25f,
          SG_MASTER_FINAL_LABEL_FONT = 0.0f;  // HSIZE is the size of the text
    float SG_MASTER_FINAL_UNIT_X = 0.5f, SG_MASTER_FINAL_UNIT_Y = 0.5f, SG_MASTER_FINAL_UNIT_HSIZE = 0.25f,
          SG_MASTER_FINAL_UNIT_FONT = 0.0f;
};

}  // namespace tovex

/*
 * Checks the names and value texts that the modules give for their parameters, asked for by module
 * type, parameter index and position from 0 to 1. One test compares chosen cases exactly, and the
 * other walks through the whole module list to find empty texts.
 */
#include "engine/chain/units.h"
#include "engine/modules/module_list.h"

#include <gtest/gtest.h>

#include <limits>

namespace tovex {
namespace {

TEST(ModuleTexts, SpeakForTheModulesParameters) {
    struct Case {
        int type, index;
        float position;
        int parameterCount;
        const char *name, *text;
    };
    constexpr float nan = std::numeric_limits<float>::quiet_NaN();
    constexpr Case cases[] = {
        { 65, 0, 0.0f, 3, "Gain", "  0.0 db" },
        { 65, 2, 1.0f, 3, "Oversampling rate", "×4 " },
        { 60, 1, 1.0f, 14, "Formant resonance", "40.0 dB" },
        { 60, 12, nan, 14, "Vowel 4 type", "i " },
        { 60, 14, 0.5f, -1, "", "" },
        { 91, 0, 0.5f, -1, "", "" },
    };
    for (const Case& c : cases) {
        // Emptied for each case: an unknown module, or index 14 of 14 parameters, returns -1 and
        // must leave both as they are. Name and text are asked for separately, so each must work
        // with null for the other.
        char name[512] = "", text[512] = "";
        EXPECT_EQ(UNIT_get_QV_String_from_Norm(c.type, c.index, c.position, name, nullptr), c.parameterCount);
        EXPECT_EQ(UNIT_get_QV_String_from_Norm(c.type, c.index, c.position, nullptr, text), c.parameterCount);
        EXPECT_STREQ(name, c.name);
        EXPECT_STREQ(text, c.text);
    }
}

TEST(ModuleTexts, NameEachParameterOfEachModule) {
    for (const kqv::pi::ModuleRow& row : kqv::pi::moduleList())
        for (int i = 0; i < row.describe()->get_nbr_param(); ++i)
            for (float position : { 0.0f, 0.5f, 1.0f }) {
                char name[512] = "", text[512] = "";
                // The result is the number of parameters, so it must be greater than a valid
                // index.
                EXPECT_GT(UNIT_get_QV_String_from_Norm(row.type, i, position, name, nullptr), i);
                UNIT_get_QV_String_from_Norm(row.type, i, position, nullptr, text);
                EXPECT_STRNE(name, "") << row.type << ' ' << i;
                EXPECT_STRNE(text, "") << row.type << ' ' << i;
            }
}

}  // namespace
}  // namespace tovex

#include "engine/chain/master_list.h"

#include <juce_core/juce_core.h>

namespace tovex {

namespace {

struct FixedVisual {
    const char* name;
    int showsAs;
    int place;  // among the categories of the master list
};

// clang-format off
constexpr FixedVisual fixedVisuals[] = {
    { "BACK",        7,  1 },
    { "FRONT",       8,  29 },
    { "PLAQUE 1",    9,  7 },
    { "PLAQUE 2",    10, 8 },
    { "SUPERFORM 1", 12, 2 },
    { "SUPERFORM 2", 13, 3 },
    { "SUPERFORM 3", 14, 4 },
    { "SUPERFORM 4", 16, 5 },
    { "SUPERFORM 5", 17, 6 },
};
// clang-format on

/// Where a generator's copy stands, by its SG_GUI_SHOWS_AS; 0 = it has none.
constexpr int categories[] = { 17, 18, 23, 23, 9, 9, 19, 0, 0, 0, 0, 35, 0, 0, 0, 35 };
constexpr int categoryCount = 41;

int categoryOf(const SG_Settings& settings) noexcept {
    const auto showsAs = static_cast<std::size_t>(settings.SG_GUI_SHOWS_AS);
    return settings.SG_IS_CONNECTED_TO_MASTER && showsAs < std::size(categories) ? categories[showsAs] : 0;
}

/// Without the generator's shapes, which the view gets from the generator itself.
std::unique_ptr<SG> makeMaster(const SG_Settings& generator, int position) {
    auto master = std::make_unique<SG>();
    SG_Settings& s = master->settings;
    s.SG_GUI_X = generator.SG_MASTER_GUI_X, s.SG_GUI_Y = generator.SG_MASTER_GUI_Y;
    s.SG_GUI_W = generator.SG_MASTER_GUI_W, s.SG_GUI_H = generator.SG_MASTER_GUI_H;
    if (generator.SG_MASTER_GUI_X <= -1.0f) {  // nobody has placed it: two rows of ten
        s.SG_GUI_X = static_cast<float>(position % 10) * 0.1f, s.SG_GUI_Y = position % 20 < 10 ? 0.0f : 0.5f;
        s.SG_GUI_W = 0.1f, s.SG_GUI_H = 0.5f;
    }
    updateMaster(*master, generator);
    return master;
}

}  // namespace

void updateMaster(SG& master, const SG_Settings& generator) noexcept {
    SG_Settings& s = master.settings;
    const float x = s.SG_GUI_X, y = s.SG_GUI_Y, w = s.SG_GUI_W, h = s.SG_GUI_H;
    s = generator;
    s.SG_IS_MASTER = true;
    s.SG_IS_CONNECTED_TO_MASTER = false;
    s.SG_GUI_X = x, s.SG_GUI_Y = y, s.SG_GUI_W = w, s.SG_GUI_H = h;
}

FixedVisuals makeFixedVisuals() {
    FixedVisuals visuals;
    for (std::size_t i = 0; i < visuals.size(); ++i) {
        visuals[i] = std::make_unique<SG>();
        SG_Settings& s = visuals[i]->settings;
        const juce::String name = juce::translate(fixedVisuals[i].name);
        name.copyToUTF8(s.SG_NAME, sizeof s.SG_NAME);
        name.copyToUTF8(s.SG_FINAL_LABEL, sizeof s.SG_FINAL_LABEL);
        s.SG_GUI_SHOWS_AS = fixedVisuals[i].showsAs;
        s.SG_IS_FIXED_VISUAL = true;
    }
    return visuals;
}

GeneratorList makeMasterList(const GeneratorList& generators, const FixedVisuals& visuals) {
    GeneratorList masters;
    for (int category = 1; category < categoryCount; ++category) {
        for (std::size_t i = 0; i < visuals.size(); ++i)
            if (fixedVisuals[i].place == category) {
                masters.push_back(std::make_unique<SG>());
                masters.back()->settings = visuals[i]->settings;
            }
        for (std::size_t j = 0; j < generators.size(); ++j)
            if (categoryOf(generators[j]->settings) == category)
                masters.push_back(makeMaster(generators[j]->settings, static_cast<int>(j)));
    }
    return masters;
}

}  // namespace tovex

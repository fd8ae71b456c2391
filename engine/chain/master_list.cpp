/*
 * Builds the masters in drawing order, by going through the categories in turn and collecting what
 * belongs to each. Fixed visuals get their category from `place`, generators from categoryOf. Each
 * entry is a new SG, so the generators and visuals passed in stay unchanged.
 */
#include "engine/chain/master_list.h"
#include "engine/shapes/sg_looks.h"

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

/// The category of a generator's copy, by its SG_GUI_SHOWS_AS; 0 = it has no copy.
constexpr int categories[] = { 17, 18, 23, 23, 9, 9, 19, 0, 0, 0, 0, 35, 0, 0, 0, 35 };
// One past the last category that is visited: a place or category of 41 or more would never reach
// the list.
constexpr int categoryCount = 41;

int categoryOf(const SG_Settings& settings) noexcept {
    // A negative value becomes huge here and fails the range check, which gives 0. A connected
    // generator that shows as 4 gets category 9.
    const auto showsAs = static_cast<std::size_t>(settings.SG_GUI_SHOWS_AS);
    return settings.SG_IS_CONNECTED_TO_MASTER && showsAs < std::size(categories) ? categories[showsAs] : 0;
}

/// Without the generator's shapes, which the view gets from the generator itself.
std::unique_ptr<SG> makeMaster(const SG& generator, int position) {
    auto master = std::make_unique<SG>();
    // Copies the looks into the master's own object, so the new geometry below doesn't touch the
    // generator.
    SG_Looks& looks = *master->looks = *generator.looks;
    looks.SG_GUI_X = looks.SG_MASTER_GUI_X, looks.SG_GUI_Y = looks.SG_MASTER_GUI_Y;
    looks.SG_GUI_W = looks.SG_MASTER_GUI_W, looks.SG_GUI_H = looks.SG_MASTER_GUI_H;
    if (looks.SG_MASTER_GUI_X <= -1.0f) {  // not placed yet: two rows of ten
        // The position is the generator's in its list: 13 lands at x 0.3 in the lower row, and 23
        // lies on the same place as 3.
        looks.SG_GUI_X = static_cast<float>(position % 10) * 0.1f, looks.SG_GUI_Y = position % 20 < 10 ? 0.0f : 0.5f;
        looks.SG_GUI_W = 0.1f, looks.SG_GUI_H = 0.5f;
    }
    updateMaster(*master, generator.settings);
    return master;
}

}  // namespace

void updateMaster(SG& master, const SG_Settings& generator) noexcept {
    master.settings = generator;
    // Both flags must be set after the copy, which overwrites them. Without its connection,
    // categoryOf gives a master 0.
    master.settings.SG_IS_MASTER = true;
    master.settings.SG_IS_CONNECTED_TO_MASTER = false;
}

FixedVisuals makeFixedVisuals() {
    FixedVisuals visuals;
    // visuals[i] and fixedVisuals[i] belong together; makeMasterList relies on the same order to
    // find the place.
    for (std::size_t i = 0; i < visuals.size(); ++i) {
        visuals[i] = std::make_unique<SG>();
        SG_Looks& looks = *visuals[i]->looks;
        const juce::String name = juce::translate(fixedVisuals[i].name);
        name.copyToUTF8(looks.SG_NAME, sizeof looks.SG_NAME);
        name.copyToUTF8(looks.SG_FINAL_LABEL, sizeof looks.SG_FINAL_LABEL);
        visuals[i]->settings.SG_GUI_SHOWS_AS = fixedVisuals[i].showsAs;
        visuals[i]->settings.SG_IS_FIXED_VISUAL = true;
    }
    return visuals;
}

GeneratorList makeMasterList(const GeneratorList& generators, const FixedVisuals& visuals) {
    GeneratorList masters;
    // BACK comes first with category 1, and FRONT with 29 follows all generators except those of
    // category 35. Within a category, generators keep their own order.
    for (int category = 1; category < categoryCount; ++category) {
        for (std::size_t i = 0; i < visuals.size(); ++i)
            if (fixedVisuals[i].place == category) masters.push_back(std::make_unique<SG>(*visuals[i]));
        for (std::size_t j = 0; j < generators.size(); ++j)
            if (categoryOf(generators[j]->settings) == category)
                masters.push_back(makeMaster(*generators[j], static_cast<int>(j)));
    }
    return masters;
}

}  // namespace tovex

/*
 * Checks that the picture shows what it should after a change, by comparing pixels or the areas
 * marked for drawing. The main test applies the same random changes to one picture that is kept
 * and, each round, to a new one drawn completely, and expects no difference. The others compare
 * whole windows before and after a preference changes, and watch which area a new help line marks.
 */
#include "tests/face/face_rig.h"

#include <gtest/gtest.h>

#include <random>

namespace tovex {
namespace {

int differences(const juce::Image& a, const juce::Image& b) {
    int count = 0;
    // The loops follow the size of the first picture, so both must have the same size for the
    // count to mean anything.
    for (int y = 0; y < a.getHeight(); ++y)
        for (int x = 0; x < a.getWidth(); ++x) count += a.getPixelAt(x, y) != b.getPixelAt(x, y);
    return count;
}

// Only what has changed is drawn again. A line that is left behind or drawn twice would stay until the next preset.
TEST(StandingPicture, EqualsOneDrawnFromNothing) {
    test::FaceRig rig;
    std::mt19937 dice(7);
    const auto roll = [&](int n) { return static_cast<int>(dice() % static_cast<unsigned>(n)); };
    const auto chance = [&] { return static_cast<float>(roll(1001)) / 1000.0f; };
    face::Model model;
    model.adopt(rig.elements());
    face::StandingPicture picture;
    face::Look look;
    constexpr std::pair<int, float> sizes[] = { { 499, 1.0f }, { 800, 1.25f }, { 1056, 1.0f }, { 640, 2.0f } };

    for (int round = 0; round < 40; ++round) {
        // Ten rounds for each size. The picture is kept when the size changes, so rounds 10, 20
        // and 30 also test that nothing of the old size remains.
        const auto& [width, density] = sizes[round / 10];
        const juce::Point<int> size(width, test::FaceRig::heightOf(width));
        picture.setSize(size, density);
        for (int i = roll(12); i >= 0; --i) {
            const int index = roll(model.size());
            const bool isCurve = model.curveOf(index) != nullptr;
            std::unique_ptr<KELO_SHAPE_Store> shape;
            if (isCurve && roll(2) == 0) {
                shape = std::make_unique<KELO_SHAPE_Store>();
                float x = 0.0f, y = chance();
                // Segments are 0.05 to 0.35 wide, and the last is cut to end at exactly 1. One in
                // three is followed by a jump, the others go on at the height where they end.
                while (x < 1.0f) {
                    const float end = std::min(1.0f, x + 0.05f + 0.3f * chance()), height = chance();
                    shape->push_segment({ x, y, chance(), chance(), end, height });
                    x = end, y = roll(3) == 0 ? chance() : height;
                }
                shape->speed = roll(3) == 0 ? 2.5f : 1.0f;
            }
            // One value in four is exactly 0 or 1, which chance alone would rarely hit, to draw
            // the ends of the range too.
            const float value = roll(4) == 0 ? static_cast<float>(roll(2)) : chance();
            model.update({ .element = index,
                           .gridX = 1 + roll(16),
                           .gridY = 1 + roll(24),
                           .value = value,
                           .output = value,
                           .shown = chance() },
                         std::move(shape), 0.0);
            model.fadeValue(index, chance(), 0.5f);
            if (roll(3) == 0) model.setText(index, std::string(static_cast<std::size_t>(roll(9)), 'W'));
            const int glowing = roll(model.size());
            // The glow belongs to the look, of which the model knows nothing, so its changes are
            // marked here: the control that loses it as well as the one that gains it.
            for (const int moved : { std::exchange(look.glowing, glowing), glowing })
                if (moved >= 0) model.changes.standing.set(static_cast<std::size_t>(moved));
            look.glow = chance();
        }
        picture.refresh(model, look);
        face::StandingPicture fresh;
        fresh.setSize(size, density);
        fresh.refresh(model, look);
        ASSERT_EQ(differences(picture.image(), fresh.image()), 0)
            << "round " << round << " at " << width << " x" << density;
    }
}

TEST(ContrastLabels, AreStillOnInTheNextWindow) {
    test::FaceRig rig;
    const auto plain = rig.picture();
    rig.view->set_Preference(Preference::contrastLabels, true, false);
    const auto contrasted = rig.picture();
    EXPECT_GT(differences(plain, contrasted), 0);
    // The preference is set in the shared context before the window opens, so the new window has
    // to read it for its first picture.
    rig.context.preferences[Preference::contrastLabels] = true;
    rig.open();
    EXPECT_EQ(differences(rig.picture(), contrasted), 0);
}

/// Collects the area of a component that has to be drawn again.
struct Watcher : juce::CachedComponentImage {
    explicit Watcher(juce::Rectangle<int>& area) : stale(area) {}
    void paint(juce::Graphics&) override {}
    // Stands for the whole component, whose size isn't known here. Returning true lets JUCE pass
    // the area on as usual.
    bool invalidateAll() override { return invalidate({ 0, 0, 10000, 10000 }); }
    bool invalidate(const juce::Rectangle<int>& area) override {
        stale = stale.getUnion(area);
        return true;
    }
    void releaseResources() override {}
    juce::Rectangle<int>& stale;
};

TEST(HelpLine, ReplacesTheOneBeforeItAtOnce) {
    test::FaceRig rig;
    juce::Rectangle<int> stale;
    // JUCE ignores repaint() on an invisible component, and the watcher would then see nothing.
    rig.view->setVisible(true);
    rig.view->setCachedComponentImage(new Watcher(stale));
    rig.view->showHelpLine(HelpLine::help);
    // An empty rectangle adds nothing to a union, so from here on only the second line counts.
    stale = {};
    rig.view->showHelpLine(HelpLine::inputMeter);
    EXPECT_TRUE(stale.contains(rig.view->getWidth() / 2, rig.view->getHeight() * 23 / 24)) << stale.toString();
    // The component owns the watcher, which refers to the rectangle above. That one is destroyed
    // before the rig, so the watcher has to go first.
    rig.view->setCachedComponentImage(nullptr);
}

}  // namespace
}  // namespace tovex

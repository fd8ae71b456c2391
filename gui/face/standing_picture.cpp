/*
 * Keeps two pictures, the bare ground and the ground with its elements, and repaints only the
 * areas that need it. setSize must come before the first refresh, as it creates both. refresh
 * takes the model's changes, gathers the old and new rectangles of the changed elements, joins
 * them until no element is cut, and paints each area again with whatever lies in it.
 */
#include "gui/face/standing_picture.h"

#include <cmath>

namespace tovex::face {

void StandingPicture::setSize(juce::Point<int> size, float density) {
    const Point wanted = size.toFloat() * density;
    if (wanted == pixels && density == scale) return;
    pixels = wanted;
    scale = density;
    // A view may end within a pixel. Without alpha, a row is copied as it is.
    bounds = { std::max(1, static_cast<int>(std::ceil(pixels.x))), std::max(1, static_cast<int>(std::ceil(pixels.y))) };
    // Rounded up to a multiple of 256: a width of 1000 gives 1024, and the memory is kept for
    // widths from 769 to 1024.
    constexpr int step = 256;
    const int width = (bounds.getWidth() + step - 1) / step * step,
              height = (bounds.getHeight() + step - 1) / step * step;
    if (picture.getWidth() != width || picture.getHeight() != height)
        for (juce::Image* image : { &ground, &picture }) *image = juce::Image(juce::Image::RGB, width, height, false);
    isNew = true;
}

std::vector<juce::Rectangle<int>> StandingPicture::refresh(Model& model, const Look& look) {
    const ElementSet changed = std::exchange(model.changes.standing, {});
    const bool isGroundChanged = std::exchange(model.changes.ground, false);
    // isNew stands first so that it is reset even if the ground has changed as well.
    const bool isAll = std::exchange(isNew, false) || isGroundChanged;
    if (!isAll && changed.none()) return {};
    if (isAll) {
        juce::Graphics g(ground);
        g.reduceClipRegion(bounds);
        paintGround({ g, pixels, scale }, model, look.isContrasted);
    }

    std::vector<juce::Rectangle<int>> areas;
    covered.resize(static_cast<std::size_t>(model.size()));
    for (std::size_t i = 0; i < covered.size(); ++i) {
        if (!isAll && !changed[i]) continue;
        // The old place is listed as well as the new one, or an element that moved or shrank would
        // leave a remnant behind.
        areas.push_back(covered[i]);
        covered[i] = coveredBy(model, static_cast<int>(i), look, pixels, scale)
                         .getSmallestIntegerContainer()
                         .getIntersection(bounds);
        areas.push_back(covered[i]);
    }
    if (isAll) areas = { bounds };
    joinTouching(areas);

    for (const auto& area : areas) {
        // The ground also wipes out unchanged elements in this area, so they must be painted again
        // too.
        ElementSet touched;
        for (std::size_t i = 0; i < covered.size(); ++i) touched[i] = area.intersects(covered[i]);
        juce::Graphics g(picture);
        g.reduceClipRegion(area);
        drawPart(g, ground, {}, area);
        paintElements({ g, pixels, scale }, picture, model, look, touched);
    }
    return areas;
}

/// Joins areas until each holds only whole elements and touches no other. JUCE rounds a path differently when a clip
/// cuts it or consists of several rectangles, and the picture would then depend on its past.
void StandingPicture::joinTouching(std::vector<juce::Rectangle<int>>& areas) const {
    std::erase_if(areas, [](const auto& area) { return area.isEmpty(); });
    // Growing around one element can cut the next, so both steps repeat until a pass changes
    // nothing.
    for (bool isGrowing = true; std::exchange(isGrowing, false);) {
        for (auto& area : areas)
            for (const auto& element : covered)
                if (area.intersects(element) && !area.contains(element)) {
                    area = area.getUnion(element);
                    isGrowing = true;
                }
        // k runs downwards, so erasing an area doesn't shift those still to be compared.
        for (std::size_t i = 0; i < areas.size(); ++i)
            for (std::size_t k = areas.size(); --k > i;)
                if (areas[i].intersects(areas[k])) {
                    areas[i] = areas[i].getUnion(areas[k]);
                    areas.erase(areas.begin() + static_cast<std::ptrdiff_t>(k));
                    isGrowing = true;
                }
    }
}

}  // namespace tovex::face

/*
 * Turns the fractions in an element's look into pixel areas, with placeOf as the base from which
 * the others are cut. Nothing is kept between calls, so callers whose areas must agree have to
 * pass the same look, span and size. Span and Reach count upwards in fractions, while pixels count
 * downwards, hence the 1 - top() where one becomes the other.
 */
#include "gui/face/geometry.h"

#include "engine/dsp/toolbox/numeric.h"

#include <cmath>

namespace tovex::face {

namespace {

constexpr float smallestGrip = 16.0f;  // pixels: still easy to hit on a trackpad

Area atLeast(Area area, float side) noexcept {
    return area.withSizeKeepingCentre(std::max(area.getWidth(), side), std::max(area.getHeight(), side));
}

}  // namespace

Area placeOf(const FFX_ElementLook& element, Point size) noexcept {
    const Area place(element.x * size.x, element.y * size.y, element.w * size.x, element.h * size.y);
    const bool isScreen = element.type == ElementType::followCurve || element.type == ElementType::morphCurve;
    return isScreen ? place.toNearestInt().toFloat() : place;  // a dark screen has sharp edges
}

Area discOf(const FFX_ElementLook& knob, float radius, Point size) noexcept {
    // Only the width of the place counts, so the disc stays round: 100 pixels and a radius of 0.3
    // give a diameter of 60.
    const float diameter = 2.0f * radius * knob.w * size.x;
    return placeOf(knob, size).withSizeKeepingCentre(diameter, diameter);
}

float ringHole(const FFX_ElementLook& knob) noexcept {
    // The limit takes over where knob.h is below about 0.31, so the ring of a flat knob keeps at
    // least 0.068 of its radius.
    return std::min(0.932f, 1.0f - 0.22f * knob.h);
}

ButtonGrid gridOf(const FFX_ElementLook& selector) noexcept {
    const float scale = selector.styleValues[Style::isLargeGrid] > 0.5f ? 90.0f : 9.0f;
    // The cast cuts off the fraction: 0.34 gives 3.06 and so 4 columns, but 0.33 gives 2.97 and so
    // 3. The added 1 keeps buttonsOf from dividing by 0.
    const auto count = [&](int style) { return static_cast<int>(scale * clamp01(selector.styleValues[style])); };
    return { count(Style::columns) + 1, count(Style::rows) + 1, count(Style::singles) };
}

std::vector<Area> buttonsOf(const FFX_ElementLook& selector, Point size) {
    const Area place = placeOf(selector, size);
    const ButtonGrid grid = gridOf(selector);
    if (grid.count() < 2) return { place };
    const float cellWidth = place.getWidth() / static_cast<float>(grid.columns);
    const float cellHeight = place.getHeight() / static_cast<float>(grid.rows + (grid.singles > 0 ? 1 : 0));
    const float insetX = 0.35f * cellWidth * selector.styleValues[Style::insetX];
    const float insetY = 0.35f * cellHeight * selector.styleValues[Style::insetY];

    std::vector<Area> all;
    all.reserve(static_cast<std::size_t>(grid.count()));
    const auto add = [&](float left, int row) {
        all.emplace_back(place.getX() + left + insetX, place.getY() + static_cast<float>(row) * cellHeight + insetY,
                         cellWidth - 2.0f * insetX, cellHeight - 2.0f * insetY);
    };
    for (int i = 0; i < grid.singles; ++i) {
        // Fewer singles than columns keep the width of a cell and stand centred: 2 under 4 columns
        // start one cell in.
        const bool fits = grid.singles < grid.columns;
        const float step = fits ? cellWidth : place.getWidth() / static_cast<float>(grid.singles);
        const float first = fits ? static_cast<float>(grid.columns - grid.singles) * 0.5f * cellWidth : 0.0f;
        add(first + static_cast<float>(i) * step, grid.rows);
    }
    for (int row = grid.rows; --row >= 0;)
        for (int column = 0; column < grid.columns; ++column) add(static_cast<float>(column) * cellWidth, row);
    return all;
}

Key keyOf(const FFX_ElementLook& selector, Area button) noexcept {
    constexpr float inset = 0.041f;
    return { button.reduced(inset * button.getWidth(), inset * button.getHeight()),
             selector.styleValues[Style::corner] * button.getHeight() };
}

Span Span::between(float bottom, float top) noexcept {
    // Solves bottom() and top() for range and offset: 0.2 and 0.6 give 0.4 and 0.2 / 0.6 = 0.33. A
    // full range would divide by 0, so it gets the middle.
    const float range = clamp01(top - bottom);
    return { range, range < 1.0f ? clamp01(bottom / (1.0f - range)) : 0.5f };
}

float Reach::rangeAt(float position) const noexcept {
    // With a bend of 1, positions up to 1 end here, before the division by 1 - bend. With bend 0.5
    // and widest 0.8, position 0.75 goes on to give 0.65.
    if (position <= bend) return position;
    return bend + (widest - bend) * (position - bend) / (1.0f - bend);
}

float Reach::positionFor(float range) const noexcept {
    if (range <= bend) return range;
    // Testing widest first also avoids dividing by 0 where it equals the bend.
    return range >= widest ? 1.0f : bend + (1.0f - bend) * (range - bend) / (widest - bend);
}

Area windowOf(const FFX_ElementLook& curve, Span span, Point size) noexcept {
    const Area place = placeOf(curve, size);
    if (!(span.range < 1.0f)) return place;
    const float top = place.getY() + place.getHeight() * (1.0f - span.top());
    return place.withTop(top).withHeight(std::min(place.getHeight() * span.range, place.getBottom() - top));
}

RangeBar rangeBarOf(const FFX_ElementLook& curve, Span span, Point size) noexcept {
    const Area place = placeOf(curve, size);
    RangeBar bar;
    bar.strip = place.withLeft(place.getX() + 0.882f * place.getWidth());
    const float upper = place.getY() + place.getHeight() * (1.0f - span.top());
    const float lower = place.getY() + place.getHeight() * (1.0f - span.bottom());

    const float side = 0.32f * bar.strip.getWidth();
    bar.handle = { bar.strip.getRight() - 1.95f * side, 0.5f * (upper + lower - side), side, side };
    bar.grip = atLeast(bar.handle.expanded(0.88f * side), smallestGrip);

    float height = std::max(0.16f * place.getHeight(), 23.0f);
    if (place.getHeight() < 1.7f * height) height = 0.25f * place.getHeight();
    // Grows from nothing at a range of 0.1 to half a height each way at 0, where the two ends just
    // touch.
    const float apart = std::max(0.0f, 0.1f - span.range) * 5.0f * height;  // the ends of a narrow window stay apart
    const auto end = [&](float middle) {
        return Area(bar.strip.getX(), middle - 0.5f * height, bar.strip.getWidth(), height);
    };
    bar.upperEnd = end(upper - apart);
    bar.lowerEnd = end(lower + apart);
    return bar;
}

MenuGrip menuGripOf(const FFX_ElementLook& curve, Point size) noexcept {
    const Area place = placeOf(curve, size);
    const float side = std::max(0.05f * place.getHeight(), 0.023f * size.y);
    const Area square(place.getX() + 0.2f * side, place.getCentreY() - 0.5f * side, side, side);
    return { square, atLeast(square, smallestGrip) };
}

}  // namespace tovex::face

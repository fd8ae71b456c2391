/*
 * Finds the control under a point by walking the model's visible elements in index order and
 * stopping at the first hit. Knobs are tested against their round disc, curves and buttons against
 * their place; most curves then go to curveAt, which tells their handles from their surface. Where
 * two elements overlap, the lower index wins.
 */
#include "gui/face/target.h"

namespace tovex::face {

namespace {

// The index must be one that find knows, since its result is used without a test. The bar's parts
// are tested before the menu grip and win where they overlap it.
Target curveAt(const Model& model, int index, Point position, Point size) {
    const FFX_Element& element = *model.find(index);
    if (model.hasRangeBar(index)) {
        const RangeBar bar = rangeBarOf(element, model.spanOf(index), size);
        if (bar.grip.contains(position)) return { Target::rangeHandle, index };
        if (bar.upperEnd.contains(position)) return { Target::upperEnd, index };
        if (bar.lowerEnd.contains(position)) return { Target::lowerEnd, index };
    }
    return { menuGripOf(element, size).grip.contains(position) ? Target::menuGrip : Target::curve, index };
}

}  // namespace

Target targetAt(const Model& model, Point position, Point size) {
    for (int i = 0; i < model.size(); ++i) {
        const FFX_Element* const element = model.visible(i);
        if (element == nullptr) continue;
        if (isKnob(*element)) {
            const Area disc = discOf(*element, handRadius, size);
            const float radius = 0.5f * disc.getWidth(), across = position.x - disc.getCentreX();
            // Points around the disc stay free for elements later in the list.
            if (position.getDistanceFrom(disc.getCentre()) >= radius) continue;
            constexpr float side = 0.322f;
            // For a disc 100 pixels wide the radius is 50 and the border lies at 16.1: 17 pixels
            // left of the centre is Zone::left, 10 is still the middle.
            const Zone zone = across < -side * radius  ? Zone::left
                              : across > side * radius ? Zone::right
                                                       : Zone::middle;
            return { Target::knob, i, -1, zone };
        }
        if (element->type < ElementType::followCurve || !placeOf(*element, size).contains(position)) continue;
        if (isCurve(*element)) return curveAt(model, i, position, size);
        if (element->type == ElementType::otherCurve) return { Target::curve, i };
        if (!isButtons(*element)) continue;
        const auto all = buttonsOf(*element, size);
        const auto pressed =
            std::find_if(all.begin(), all.end(), [&](const Area& area) { return area.contains(position); });
        return { Target::key, i, pressed != all.end() ? static_cast<int>(pressed - all.begin()) : -1 };
    }
    return {};
}

}  // namespace tovex::face

/*
 * Paints the parts of the face that change from frame to frame. paintPlaying fills the picture of
 * one curve from the bottom to the top: value bar, hover light, lines, then the trail. These
 * helpers work in the coordinates of the whole face, as the graphics origin is shifted by the
 * curve's corner; the glow writes pixels directly and needs that corner subtracted. paintWaking
 * and paintHalfRing stand apart and draw on the canvas they are given.
 */
#include "gui/face/playing.h"

#include "engine/dsp/toolbox/numeric.h"
#include "gui/face/colours.h"

#include <cmath>
#include <numbers>

namespace tovex::face {

namespace {

/// Where a curve of this speed is in its own cycle.
float positionOn(const FFX_Element& element, const KELO_SHAPE_Short* curve) noexcept {
    if (element.type == ElementType::morphCurve) return element.value;
    // A curve that starts at 0 stays at its end once the value reaches 1. At a whole speed, taking
    // the fraction would throw the line back to the left edge.
    if (curve == nullptr || (curve->start == 0.0f && element.value >= 1.0f)) return element.value;
    // At speed 2, a value of 0.75 is 1.5 turns, which is the middle of the second cycle.
    const float turns = curve->speed * element.value;
    return turns - std::floor(turns);
}

void paintValueBar(const Canvas& canvas, const FFX_Element& element, Area place) {
    const float* const style = element.styleValues;
    if (style[Style::barAlpha] <= 0.0f) return;
    const float width = (style[Style::barWidth] + 0.0001f) * place.getWidth();
    // A barPlace of 0 puts the bar's left edge 0.2 widths outside the area, 0.5 in its middle, and
    // 1 puts it 0.2 widths beyond the right side.
    const float left = place.getX() + (1.4f * style[Style::barPlace] - 0.2f) * place.getWidth();
    const float from = hasTag(element, Tag::bipolar) ? 0.5f : 0.0f;
    constexpr float tooSmall = 0.001f;
    if (std::abs(element.auxValue - from) <= tooSmall) return;
    const auto height = [&](float value) { return place.getBottom() - value * place.getHeight(); };
    canvas.g.setColour(colourOf(element, Paint::bar).withAlpha(clamp01(style[Style::barAlpha])));
    // The rectangle sorts its two corners, so a bipolar value below the middle needs no case of
    // its own.
    canvas.g.fillRoundedRectangle(Area({ left, height(from) }, { left + width, height(element.auxValue) }),
                                  0.5f * width * style[Style::barCorner]);
}

/// The menu's grip, and a breath of light over the whole curve.
void paintHover(const Canvas& canvas, const FFX_Element& curve, float level, float gripLevel) {
    juce::Graphics& g = canvas.g;
    Area place = placeOf(curve, canvas.size);
    const Area square = menuGripOf(curve, canvas.size).square;
    const float side = square.getWidth();
    // The light then covers just the upper right quarter.
    if (hasTag(curve, Tag::dynamic)) place = place.withLeft(place.getCentreX()).withBottom(place.getCentreY());
    g.setColour(juce::Colours::white.withAlpha(0.028f * level));
    g.fillRect(place);
    g.setColour(juce::Colours::white.withAlpha(0.127f * level + 0.2f));
    g.fillRoundedRectangle(square, 0.07f * side);
    g.setColour(juce::Colours::white.withAlpha(std::min(1.0f, 0.5f * gripLevel + 0.25f * level + 0.25f)));
    for (const float row : { -0.23f, 0.0f, 0.23f })
        g.fillRect(square.reduced(0.127f * side, 0.45f * side).translated(0.0f, row * side));
}

void paintLines(const Canvas& canvas, const FFX_Element& element, const KELO_SHAPE_Short* curve, Area place) {
    juce::Graphics& g = canvas.g;
    // At least one logical pixel. At density 1, the share of the width takes over from about 510
    // pixels.
    const float thickness = std::max(canvas.density, 2.8f * 0.0007f * place.getWidth());
    const auto upright = [&](float x) {
        g.fillRect(place.getX() + x * place.getWidth() - 0.5f * thickness, place.getY(), thickness, place.getHeight());
    };
    g.setColour(colourOf(element, Paint::moving));
    upright(positionOn(element, curve));
    if (element.type == ElementType::followCurve)
        g.fillRect(place.getX(), place.getBottom() - element.outputValue * place.getHeight() - 0.5f * thickness,
                   place.getWidth(), thickness);
    // A start of 0 is the left edge and gets no marker. A negative one counts back from the end:
    // -0.25 is drawn at 0.75.
    if (curve == nullptr || curve->start == 0.0f) return;
    g.setColour(juce::Colours::orange.withAlpha(0.64f));
    upright(curve->start < 0.0f ? curve->start + 1.0f : curve->start);
}

/// The trail lies on the curve as it is drawn, inside its window. The newer of its two points glows.
void paintTrail(const Canvas& canvas, const FFX_Element& element, Area window, const Glow& glow, juce::Image& screen,
                juce::Point<int> corner) {
    const FFX_TRAIL_Struct& trail = element.trail;
    const struct {
        float x, y, level;
    } points[] = { { trail.x1, trail.y1, trail.level1 }, { trail.x2, trail.y2, trail.level2 } };
    for (int i = 0; i < 2; ++i) {
        const auto& point = points[i];
        // Written as a negation so that NaN is skipped too.
        if (!(point.level > 0.0f)) continue;
        const Point at(window.getX() + point.x * window.getWidth(),
                       window.getY() + (1.0f - point.y) * window.getHeight());
        const float diameter = (4.0f * point.level + 3.7f) * 0.0007f * window.getWidth();
        canvas.g.setColour(juce::Colours::white);
        canvas.g.fillEllipse(Area(diameter, diameter).withCentre(at));
        // currentPair is the older point, which gets its dot but no light.
        if (i == trail.currentPair) continue;
        const float gain = std::clamp(2.0f * element.h, 0.25f, 1.0f);
        // Only strong points shine: at level 0.6 the strength is negative and shineOn returns,
        // while at level 1 with full gain it is 1.02 and gets limited to 1. The corner is
        // subtracted because shineOn counts from the picture's own corner.
        glow.shineOn(screen, at.toInt() - corner, (point.level * point.level - 0.4f) * 1.7f * gain);
    }
}

/// In 16 bits, so that the compiler can process many at once. A gain of 257 adds the light at its full strength.
void addLight(juce::uint8* __restrict colours, const juce::uint8* __restrict levels, int count,
              std::uint16_t gain) noexcept {
    for (int i = 0; i < count; ++i) {
        // The product is at most 255 * 255 = 65025, which just fits. Only a share of what is
        // missing to 255 is added, so a channel can't overflow: 55 with level 128 and gain 257
        // gains 100 of the missing 200.
        const auto rest = static_cast<std::uint16_t>((255 - colours[i]) * levels[i]);
        colours[i] = static_cast<juce::uint8>(colours[i] + (static_cast<std::uint32_t>(rest) * gain >> 16));
    }
}

}  // namespace

Glow::Glow(int side) : light(juce::Image::RGB, std::max(1, side), std::max(1, side), false) {
    juce::Image::BitmapData data(light, juce::Image::BitmapData::writeOnly);
    const float half = 0.5f * static_cast<float>(side);
    for (int y = 0; y < data.height; ++y)
        for (int x = 0; x < data.width; ++x) {
            const float dx = (static_cast<float>(x) - half) / half, dy = (static_cast<float>(y) - half) / half;
            // Scaled so that a corner has distance 1, where the light has faded to 0. The middle
            // has distance 0, by which the formula can't divide, so it is set to full light.
            const float distance = std::sqrt(0.5f * (dx * dx + dy * dy));
            const float alpha = distance > 0.0f ? clamp01((1.7f / distance - 1.7f) * 0.0055f) : 1.0f;
            // Each byte of a pixel gets the same level, so a row can be added as plain bytes,
            // whatever the order of the channels.
            std::fill_n(data.getPixelPointer(x, y), data.pixelStride, static_cast<juce::uint8>(alpha * 255.0f + 0.5f));
        }
}

void Glow::shineOn(juce::Image& picture, juce::Point<int> middle, float strength) const {
    const auto corner = middle - juce::Point<int>(light.getWidth() / 2, light.getHeight() / 2);
    // Cut to the picture, so a light near the border is added in part. The distance from the
    // light's corner then finds the matching pixel inside the light.
    const auto area = picture.getBounds().getIntersection(light.getBounds() + corner);
    if (area.isEmpty() || !(strength > 0.0f)) return;
    juce::Image::BitmapData to(picture, area.getX(), area.getY(), area.getWidth(), area.getHeight(),
                               juce::Image::BitmapData::readWrite);
    const juce::Image::BitmapData from(light, juce::Image::BitmapData::readOnly);
    const auto gain = static_cast<std::uint16_t>(std::min(strength, 1.0f) * 257.0f);
    // Rows are added byte by byte, so the picture must have as many bytes per pixel as the light.
    for (int y = 0; y < to.height; ++y)
        addLight(to.getLinePointer(y), from.getPixelPointer(area.getX() - corner.x, area.getY() - corner.y + y),
                 to.width * to.pixelStride, gain);
}

void paintPlaying(const Canvas& canvas, const Model& model, int index, const Playing& playing, juce::Image& screen) {
    const FFX_Element& element = *model.find(index);
    const Area place = placeOf(element, canvas.size);
    const auto corner = place.toNearestInt().getPosition();
    const KELO_SHAPE_Short* const curve = model.curveOf(index);
    const bool isPlayed = isEditable(element) && !hasTag(element, Tag::hidesCurve);

    juce::Graphics g(screen);
    g.setOrigin(-corner);
    const Canvas own{ g, canvas.size, canvas.density };
    paintValueBar(own, element, place);
    if (playing.hover > 0.0f) paintHover(own, element, playing.hover, playing.gripHover);
    if (isPlayed && playing.showsLine) paintLines(own, element, curve, place);
    constexpr float smallest = 0.1f;
    if (isPlayed && playing.glow != nullptr && element.h > smallest)
        paintTrail(own, element, windowOf(element, model.spanOf(index), canvas.size), *playing.glow, screen, corner);
}

void paintWaking(const Canvas& canvas, const FFX_Element& element, float level) {
    juce::Graphics& g = canvas.g;
    const float* const style = element.styleValues;
    // Reads four style values in a row, left, top, width and height, as fractions of the canvas.
    const auto area = [&](int first) {
        return Area(canvas.size.x * style[first], canvas.size.y * style[first + 1], canvas.size.x * style[first + 2],
                    canvas.size.y * style[first + 3]);
    };
    const juce::Colour colour = colourOf(element, Paint::waking).withAlpha(1.0f);
    if (style[Style::hasSecondLight] > 0.5f) {
        const Area second = area(Style::secondLight);
        constexpr float isDisc = 0.09f;
        g.setColour(colour.withAlpha(clamp01(style[Style::secondAlpha] * level)));
        const float diameter = 0.5f * (second.getWidth() + second.getHeight());
        // Above the limit the light is a circle with the mean of width and height as its diameter.
        // Up to it, the corners grow to about a quarter of the height.
        if (style[Style::secondCorner] > isDisc)
            g.fillEllipse(second.withSizeKeepingCentre(diameter, diameter));
        else
            g.fillRoundedRectangle(second, 2.8f * style[Style::secondCorner] * second.getHeight());
    }
    g.setColour(colour.withAlpha(clamp01(style[Style::lightAlpha] * level)));
    g.fillRoundedRectangle(area(Style::light).expanded(2.0f * canvas.density),
                           style[Style::lightCorner] * canvas.size.y);
}

void paintHalfRing(const Canvas& canvas, const HalfRing& ring, juce::Colour colour, float level) {
    constexpr float pi = std::numbers::pi_v<float>;
    juce::Path path;
    // JUCE measures these angles clockwise from the top, so ending at pi gives the right half and
    // ending at -pi the left one. The hole is a share of the outer size.
    path.addPieSegment(Area(ring.side, ring.side).withCentre(ring.centre), 0.0f, ring.isLeft ? -pi : pi, ring.hole);
    canvas.g.setColour(colour.withMultipliedAlpha(level));
    canvas.g.fillPath(path);
    canvas.g.setColour(juce::Colours::white.withAlpha(level));
    canvas.g.strokePath(path, juce::PathStrokeType(0.17f * 0.0061f * canvas.size.y));
}

}  // namespace tovex::face

/*
 * Paints the screen in layers, from the honeycomb at the bottom up to the fade to black. paint()
 * collects what a frame needs in a Scene and hands it to the methods for the present transition
 * and level. The honeycomb itself comes from pictures that preparePictures calculates once for
 * each size and display scale; they have to be ready before drawPicture is called. The movement
 * comes from the fades, countdowns and phases that frame() advances. Drawing changes little of the
 * screen's state: the pictures and their scale, and the last named cell, which is kept so that a
 * style's name can fade out.
 */
#include "gui/shape_editor/grid/grid_screen.h"
#include "gui/shape_editor/grid/honeycomb.h"
#include "gui/widgets/grid_colours.h"
#include "gui/widgets/grid_glyphs.h"
#include "gui/window/look.h"

#include <numbers>

namespace tovex {
namespace {

using juce::AffineTransform;
namespace Colours = juce::Colours;
using juce::Justification;
using Box = juce::Rectangle<float>;
using gridGlyph::fitted;

const juce::Colour dark{ 0xff1f1f1f }, visited = Colours::mediumvioletred;

Box boxAround(juce::Point<float> centre, float side) {
    return Box(side, side).withCentre(centre);
}

// Built at the first use and then shared, since it is fitted into a new box for each cell that is
// drawn.
const juce::Path& hexagon() {
    static const juce::Path path = gridGlyph::cell();
    return path;
}

float cube(float x) {
    return x * x * x;
}

/// By how many times its size the honeycomb has grown when a zoom ends.
constexpr float zoomed = 28.0f;
/// Below this opacity it isn't worth filling a whole screen.
constexpr float invisible = 0.02f;

}  // namespace

// Where a cell lies after the layout's transform, in the component's coordinates.
struct KELO_SG_EDITOR_WAVLOOM_SCREEN::Cell {
    juce::Point<float> centre;
    float radius;  // of the marker: a little smaller than the cell
};

// Lives only during one paint(), because it refers to the shape in the window's copy. reached
// selects one of the four headers and hints; level selects one of the three codes, colours and
// pictures.
struct KELO_SG_EDITOR_WAVLOOM_SCREEN::Scene {
    const KELO_SHAPE_Store& shape;
    int reached, level;  // the level, and the one whose code is being chosen
    int shapeCount;
    float width, height;
    Cell hovered;
};

// mat00 is the horizontal scale and is used as the scale of the radius. This is right as long as
// the layout neither turns nor stretches the honeycomb.
KELO_SG_EDITOR_WAVLOOM_SCREEN::Cell KELO_SG_EDITOR_WAVLOOM_SCREEN::placeOf(int cell) const {
    return { honeycomb::centreOf(cell).transformedBy(honeycomb_to_screen),
             0.9f * honeycomb::cellRadius * honeycomb_to_screen.mat00 };
}

// Calculates three pictures that differ in colour only, and a fourth for the style level with its
// groups of cells. They are made in the display's own pixels, so at a scale of 2 a screen 600 wide
// gets pictures 1200 wide.
void KELO_SG_EDITOR_WAVLOOM_SCREEN::preparePictures(float displayScale) {
    if (picture_scale == displayScale) return;
    picture_scale = displayScale;
    const int width = juce::roundToInt(static_cast<float>(getWidth()) * displayScale);
    const int height = juce::roundToInt(static_cast<float>(getHeight()) * displayScale);
    if (width < 1 || height < 1) return;

    // Ready-tinted pictures draw ten times faster than a mask. Thousands of edges would take a quarter of a second in
    // every frame while the window is resized, so each pixel is calculated from its distance to the nearest wall.
    const AffineTransform place = honeycomb_to_screen.scaled(displayScale), toHoneycomb = place.inverted();
    // Smooths an edge over one pixel: exactly on the edge the result is half the strength, half a
    // pixel further in it is the full strength, and half a pixel outside it is 0.
    const auto alphaOf = [pixels = place.mat00](float unitsInside, float strength) {
        return strength * juce::jlimit(0.0f, 1.0f, 0.5f + pixels * unitsInside);
    };
    // A table of every opacity for each level, so that the loop over the pixels only looks colours
    // up. PixelARGB is premultiplied, which is what an ARGB image stores.
    std::array<std::array<juce::PixelARGB, 256>, 3> tints;
    for (std::size_t level = 0; level < tints.size(); ++level)
        for (std::size_t alpha = 0; alpha < 256; ++alpha)
            tints[level][alpha] =
                WLM_get_level_colour(static_cast<int>(level), static_cast<float>(alpha) / 255.0f).getPixelARGB();
    // The new image isn't cleared, so the loop below has to write each pixel, including the
    // transparent ones.
    const auto open = [&](juce::Image& picture) {
        picture = juce::Image(juce::Image::ARGB, width, height, false);
        return juce::Image::BitmapData(picture, juce::Image::BitmapData::writeOnly);
    };
    const juce::Image::BitmapData levels[] = { open(level_pictures[0]), open(level_pictures[1]),
                                               open(level_pictures[2]) };
    const juce::Image::BitmapData styles = open(style_picture);
    const auto set = [](const juce::Image::BitmapData& picture, int x, int y, juce::PixelARGB colour) {
        *reinterpret_cast<juce::PixelARGB*>(picture.getPixelPointer(x, y)) = colour;
    };
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            // Measures from the middle of the pixel; its corner would shift the picture by half a
            // pixel.
            const auto middle = juce::Point(static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f);
            const auto [cell, toWall] = honeycomb::nearestCell(middle.transformedBy(toHoneycomb));
            // A wall reaches 0.5 units to either side of the border. The body begins 1.169 units
            // inside it, which leaves a dark gap between them. Cell 0 gets walls but no body.
            const float wall = alphaOf(0.5f - std::abs(toWall), 0.61f);
            const float body = cell == 0 ? 0.0f : alphaOf(toWall - 1.169f, 1.0f);
            // The inside of a cell at 0.17 gives index 43 and a wall at 0.61 gives 156. Where wall
            // and body overlap in a small picture, one fades as the other grows and their shares
            // don't add up to more than 1, so the index stays within the table.
            const auto shade = [&](float strength) {
                return static_cast<std::size_t>(255.0f * (wall + strength * body) + 0.5f);
            };
            // Each level picture has the same shading in its own colour. In the style picture,
            // styles with an odd number get a body of 0.58 and the others 0.25, so that neighbours
            // with different parity can be told apart.
            for (std::size_t level = 0; level < tints.size(); ++level)
                set(levels[level], x, y, tints[level][shade(0.17f)]);
            set(styles, x, y, tints[grid::style][shade(grid::styleOf(cell) % 2 == 1 ? 0.58f : 0.25f)]);
        }
}

// Undoes the display scale before placing the picture, so callers give their transforms in the
// component's coordinates. It divides by picture_scale, which is 0 until preparePictures has run.
// The saved state keeps the low quality and the opacity from reaching what is drawn next.
void KELO_SG_EDITOR_WAVLOOM_SCREEN::drawPicture(juce::Graphics& g, const juce::Image& picture,
                                                const AffineTransform& place, float alpha) {
    if (alpha <= 0.0f) return;
    const juce::Graphics::ScopedSaveState saved(g);
    g.setImageResamplingQuality(juce::Graphics::lowResamplingQuality);  // it is only scaled while it moves fast
    g.setOpacity(std::min(alpha, 1.0f));
    g.drawImageTransformed(picture, AffineTransform::scale(1.0f / picture_scale).followedBy(place));
}

void KELO_SG_EDITOR_WAVLOOM_SCREEN::paint(juce::Graphics& g) {
    g.fillAll(Colours::black);
    const KELO_SHAPE_Store* const shape = gridShape();
    if (shape == nullptr || getLocalBounds().isEmpty()) return;
    // Whatever made the screen repaint may also have started a movement. frame() puts the ticks
    // back to sleep if not.
    ticks.wake();
    preparePictures(g.getInternalContext().getPhysicalPixelScaleFactor());

    const int reached = shape->grid.reached();
    const Scene scene{ *shape,
                       reached,
                       grid::codeIndex(reached),
                       static_cast<int>(sg_data->SG_LFO_SHAPE.size()),
                       static_cast<float>(getWidth()),
                       static_cast<float>(getHeight()),
                       placeOf(hover_cell) };
    switch (transition_kind) {
        case none:
            drawResting(g, scene);
            break;
        // Only black for now: the splash follows below.
        case begun:
            break;
        case hiveUp:
        case hiveDown: {  // one hive slides out while the next one follows it in
            const float sign = transition_kind == hiveUp ? -1.0f : 1.0f, distance = 1.27f * scene.height;
            // At a height of 100 the distance is 127. For hiveUp the first picture moves from 0 to
            // -127 and the second from 127 to 0; after a quarter of the time they are at -63.5 and
            // 63.5, since the root makes the start fast. One picture serves for both, because the
            // hives of a level look alike.
            const float way = sign * std::sqrt(transition_progress) * distance;
            const auto toPixel = [this](float y) { return std::round(y * picture_scale) / picture_scale; };
            for (const float y :
                 { toPixel(way), toPixel(way - sign * distance) })  // drawing between pixels takes far longer
                drawPicture(g, level_pictures[static_cast<std::size_t>(scene.level)],
                            AffineTransform::translation(0.0f, y), 1.0f);
            break;
        }
        case morphChosen:
        case backFromRandom:
            // The honeycomb stands still here; the movement is the ring that drawRandomLevel puts
            // on top.
            drawPicture(g, level_pictures[static_cast<std::size_t>(scene.level)], {}, 1.0f);
            break;
        default:
            drawZoom(g, scene);
            break;
    }
    if (reached == grid::random || transition_kind == morphChosen || transition_kind == backFromRandom)
        drawRandomLevel(g, scene);
    // The splash takes precedence, and a refusal that falls into it isn't shown.
    if (activation_countdown > 0.0f)
        drawSplash(g, scene);
    else if (refuse_flash > 0.0f)
        drawRefusal(g, scene);
    // No controls while hives slide or zoom: the buttons' fades were reset at the start of the
    // transition, and the header would already name the new level.
    if (transition_kind == none || transition_kind == morphChosen || transition_kind == backFromRandom)
        drawControls(g, scene);
    // Last, so that it covers the controls too.
    g.setColour(Colours::black.withAlpha(fade_to_black));
    if (fade_to_black > 0.0f) g.fillAll();
}

// --- The honeycomb

void KELO_SG_EDITOR_WAVLOOM_SCREEN::drawResting(juce::Graphics& g, const Scene& scene) {
    if (scene.reached != grid::style) {
        drawPicture(g, level_pictures[static_cast<std::size_t>(scene.level)], {}, 1.0f);
        drawTrace(g, scene);
    } else {
        // In honeycomb units, so these paths are built once and remain right after a change of
        // size; the transform is applied while filling.
        static const auto others = [] {
            std::array<juce::Path, grid::styleNames.size()> paths;
            for (std::size_t i = 0; i < paths.size(); ++i) paths[i] = honeycomb::allBut(static_cast<int>(i));
            return paths;
        }();
        drawPicture(g, style_picture, {}, 1.0f);
        // When the mouse leaves the cells, the last style stays named until hover_fade has reached
        // 0. Without this the name would vanish at once or change while it fades.
        if (hover_cell > 0) last_hover_cell = hover_cell;
        const auto style = static_cast<std::size_t>(grid::styleOf(last_hover_cell));
        const bool isNamed = last_hover_cell > 0 && hover_fade.value > 0.0f;
        if (isNamed) {
            g.setColour(Colours::black.withAlpha(0.5f * hover_fade.value));
            g.fillPath(others[style], honeycomb_to_screen);
        }
        drawTrace(g, scene);
        if (isNamed) {
            g.setFont(editorFont(FontRole::large, 0.12f * scene.height));
            g.setColour(Colours::white.withAlpha(hover_fade.value));
            g.drawText(grid::styleNames[style], Box(0.0f, 0.01f * scene.height, scene.width, 0.17f * scene.height),
                       Justification::centred);
        }
    }
    if (hover_cell > 0) drawLines(g, scene);
    drawMarker(g, scene);
}

// Shows where the mouse has been on this level. Cells that were only brushed are grey; from a heat
// of 0.37 they turn white with a dot. The hovered cell is left out because the marker is drawn
// there.
void KELO_SG_EDITOR_WAVLOOM_SCREEN::drawTrace(juce::Graphics& g, const Scene& scene) {
    if (trace_fade.value <= 0.0f) return;
    const auto& heats = cell_heat[static_cast<std::size_t>(scene.level)];
    for (int cell = 0; cell < grid::patternCount; ++cell) {
        const float heat = heats[static_cast<std::size_t>(cell)];
        if (heat <= 0.007f || cell == hover_cell) continue;
        const Cell place = placeOf(cell);
        // The marker's radius is 0.9 of the cell's, so dividing by 0.9 gives the cell's own, and
        // the box is 1.6 of that.
        const Box box = boxAround(place.centre, 1.6f / 0.9f * place.radius);
        const bool isKnown = heat >= 0.37f;
        // Begins at 0.5 when a cell becomes known. A click, with its heat of 1, gives 0.5 + 0.5 *
        // sqrt(0.63), about 0.9.
        const float alpha = 0.5f + 0.5f * std::sqrt(juce::jlimit(0.0f, 1.0f, heat - 0.37f));
        g.setColour(isKnown ? Colours::white.withAlpha(trace_fade.value * alpha)
                            : Colours::grey.withAlpha(trace_fade.value));
        g.fillPath(hexagon(), hexagon().getTransformToScaleToFit(box, true));
        if (!isKnown) continue;
        g.setColour(visited.withAlpha(trace_fade.value * alpha));
        g.fillEllipse(boxAround(place.centre, 0.44f * box.getWidth()));
    }
}

void KELO_SG_EDITOR_WAVLOOM_SCREEN::drawLines(juce::Graphics& g, const Scene& scene) {
    // Negative anchors mean that no place has been set. Without the curve's own anchor there are
    // no lines at all, while a missing row only drops its own line.
    if (anchor_y[0] < 0.0f) return;
    const float dash = scene.hovered.radius;
    const auto line = [&](float y, float thickness, float phase, juce::Colour colour) {
        if (y < 0.0f) return;
        juce::Path path, dashes;
        path.startNewSubPath(scene.width, y);
        path.lineTo(scene.hovered.centre);
        // Two pairs of dash and gap that always add up to 2 dashes. At phase 0.5 they are 0, 0.5,
        // 1, 0.5, so the dash starts half a length in; at 1.5 they are 0.5, 1, 0.5, 0, so it is
        // split between the end and the start. Phase 2 looks like phase 0. Since the path starts
        // at the right edge, a growing phase moves the dashes to the cell.
        const float lengths[] = { phase < 1.0f ? 0.0f : (phase - 1.0f) * dash, phase < 1.0f ? phase * dash : dash,
                                  phase < 1.0f ? dash : (2.0f - phase) * dash,
                                  phase < 1.0f ? (1.0f - phase) * dash : 0.0f };
        juce::PathStrokeType(thickness).createDashedStroke(dashes, path, lengths, 4);
        g.setColour(colour);
        g.fillPath(dashes);
        g.setColour(Colours::black);
        g.strokePath(dashes, juce::PathStrokeType(0.23f * dash));
    };
    // The codes move from the panel to the cell, and the curve moves back.
    for (int level = 0; level <= scene.level; ++level)
        line(anchor_y[static_cast<std::size_t>(level + 1)], 0.73f * dash, 2.0f * phase_slow,
             WLM_get_level_colour(level, level == scene.level ? 1.0f : 0.55f));
    // The reversed phase makes these dashes run from the cell to the edge, at the speed of
    // phase_fast.
    line(anchor_y[0], 1.58f * dash, 2.0f * (1.0f - phase_fast), Colours::white.withAlpha(0.777f));
}

// Draws the hexagon at the hovered cell, then its glyphs: a preview sign that gives way to a plus
// when a click adds a shape, and the plus that flies off to the tile. On the random level it stops
// at the plain hexagon.
void KELO_SG_EDITOR_WAVLOOM_SCREEN::drawMarker(juce::Graphics& g, const Scene& scene) {
    const auto [centre, radius] = scene.hovered;
    const juce::Path marker = fitted(hexagon(), boxAround(centre, 2.0f * radius));
    const bool hasRoom = scene.shapeCount <= SG::maxShapes;
    const float glow = hasRoom ? click_glow.value : 0.0f;
    // Black goes first because the colour above is translucent; otherwise the picture would shine
    // through.
    g.setColour(Colours::black);
    g.fillPath(marker);
    g.setColour(WLM_get_level_colour(scene.level, 0.777f));
    g.fillPath(marker);
    g.setColour(Colours::black.withAlpha(0.5f * glow));
    if (glow > 0.0f) g.fillPath(marker);
    g.setColour(Colours::lightgrey);
    g.strokePath(marker, juce::PathStrokeType(0.2f * radius));
    if (scene.reached == grid::random) return;

    static const juce::Path previewGlyph = gridGlyph::preview(), plusGlyph = gridGlyph::plus();
    const float cell = radius / 0.9f;
    const Box half = boxAround(centre, cell);
    const float previewAlpha = scene.shapeCount < SG::maxShapes ? 1.0f - glow : 1.0f;
    g.setColour(Colours::white.withAlpha(0.95f * previewAlpha));
    g.fillPath(fitted(previewGlyph, half));
    // step_countdown runs from 1 to 0, so way runs from 0 to 1 during the flight.
    const float rest = step_countdown, way = 1.0f - step_countdown;
    if (glow > 0.0f) {  // a click adds a shape
        // The plus shrinks onto the cell while it appears. Each side starts 15.54 cell radii
        // further out, and is still 3.9 further out at half time, because the rest is squared.
        const float growth = 15.54f * rest * rest * cell;
        const juce::Path plus = fitted(plusGlyph, half.expanded(growth));
        g.setColour(Colours::white.withAlpha(std::sqrt(0.55f * glow) * way));
        g.fillPath(plus);
        g.setColour(Colours::black.withAlpha(way));
        if (growth > 0.0f) g.strokePath(plus, juce::PathStrokeType(0.07f * growth));
    }
    if (rest > 0.0f) {  // and it flies to its tile
        // Starts from the clicked cell, since the mouse may have moved on. The squared way makes
        // it accelerate: at half time it has crossed a quarter of the width.
        const Box from = boxAround(placeOf(clicked_cell).centre, cell).expanded(1.6f * cell * std::sqrt(way));
        g.setColour(Colours::white.withAlpha(0.97f));
        g.fillPath(fitted(plusGlyph, from.translated(scene.width * way * way, 0.0f)));
    }
    // After a step back, the cell that had been chosen on this level is marked, so the player
    // finds it again. The mark stays until another kind of transition ends.
    if (last_was_back) {
        const int chosen = grid::patternOf(scene.shape.grid.codes[static_cast<std::size_t>(scene.level)]);
        g.setColour(WLM_get_level_colour(scene.level, 0.7f));
        g.fillPath(fitted(hexagon(), boxAround(placeOf(chosen).centre, 1.554f * cell)));
    }
}

// Draws the cells as paths where an enlarged picture would be too coarse. The opacities 0.61 and
// 0.17 and a wall of one unit match the level pictures, so that the change between the two methods
// isn't noticed.
void KELO_SG_EDITOR_WAVLOOM_SCREEN::drawCellsNear(juce::Graphics& g, const AffineTransform& place,
                                                  juce::Colour colour) {
    if (colour.getFloatAlpha() < invisible) return;
    // When enlarged, only a few cells are visible, and their edges are sharp.
    const AffineTransform toScreen = honeycomb_to_screen.followedBy(place);
    const float radius = honeycomb::cellRadius * toScreen.mat00;
    // Larger by one radius, since a cell whose centre lies just outside still reaches into the
    // screen.
    const Box inSight = getLocalBounds().toFloat().expanded(radius);
    juce::Path walls;
    for (int cell = 1; cell < grid::patternCount; ++cell)
        if (const auto centre = honeycomb::centreOf(cell).transformedBy(toScreen); inSight.contains(centre))
            walls.addPolygon(centre, 6, radius);
    g.setColour(colour.withMultipliedAlpha(0.61f));
    g.strokePath(walls, juce::PathStrokeType(toScreen.mat00));
    g.setColour(colour.withMultipliedAlpha(0.17f));
    g.fillPath(walls);
}

void KELO_SG_EDITOR_WAVLOOM_SCREEN::drawZoom(juce::Graphics& g, const Scene& scene) {
    // Going in, the new level grows out of the clicked cell while the old one is enlarged; going out is the reverse.
    const bool goesIn = transition_kind == styleChosen || transition_kind == variationChosen;
    // t tells how far the outer level is enlarged: 0 is its normal size, 1 the end of the zoom.
    // Going in is fast at first; going out runs evenly from 1 back to 0.
    const float t = goesIn ? std::sqrt(transition_progress) : 1.0f - transition_progress;
    const float innerAlpha = std::sqrt(goesIn ? transition_progress : 1.0f - transition_progress);
    // Only the two neighbouring levels take part: 0 and 1 for a step between style and variation,
    // otherwise 1 and 2.
    const int outer = transition_kind == styleChosen || transition_kind == backFromVariation ? 0 : 1;
    const int inner = outer + 1;

    const Cell cell = placeOf(transition_cell);
    const juce::Point<float> middle{ 0.5f * scene.width, 0.5f * scene.height };
    const auto zoom = [&](float way) {
        // Grows around the cell and at the same time moves it to the middle of the screen. At the
        // end the scale is 29.
        const float scale = 1.0f + zoomed * way;
        return AffineTransform::scale(scale, scale, cell.centre.x, cell.centre.y)
            .translated((middle - cell.centre) * way);
    };
    const AffineTransform place = zoom(t);
    // Sets the inner picture relative to the end of the zoom. At t = 1 both transforms cancel out
    // and it lies exactly where drawResting will draw it, without a jump; at t = 0 it is 1/29 of
    // its size, inside the cell.
    drawPicture(g, level_pictures[static_cast<std::size_t>(inner)], zoom(1.0f).inverted().followedBy(place),
                innerAlpha);
    // Up to this scale the picture is good enough: its pixels can't be seen within two frames, and there would be too
    // many cells to draw one by one.
    constexpr float mostGrowth = 3.5f;
    // The limit of 3.5 is reached at t = 2.5 / 28, about 0.09. Going in begins with a progress of
    // 0.01 and therefore at t = 0.1, which is beyond it, so the picture serves the end of the way
    // out.
    if (place.mat00 < mostGrowth)
        drawPicture(g, level_pictures[static_cast<std::size_t>(outer)], place, cube(1.0f - t));
    else
        drawCellsNear(g, place, WLM_get_level_colour(outer, cube(1.0f - t)));

    if (1.0f - t < invisible) return;
    // The marker takes part in the zoom, and its outline is thickened by the same scale, because a
    // stroke made after the transform wouldn't grow by itself.
    juce::Path marker = fitted(hexagon(), boxAround(cell.centre, 2.0f * cell.radius * (1.0f + 0.7f * t)));
    marker.applyTransform(place);
    // Half opaque at the start, and falling quickly at first because of the fourth root. The
    // outline turns from white to this colour and fades evenly.
    const juce::Colour colour = WLM_get_level_colour(inner, (1.0f - std::sqrt(std::sqrt(t))) * 0.5f * (1.0f - t));
    g.setColour(colour);
    if (colour.getFloatAlpha() >= invisible) g.fillPath(marker);
    g.setColour(Colours::white.interpolatedWith(colour.withAlpha(1.0f), t).withAlpha(1.0f - t));
    g.strokePath(marker, juce::PathStrokeType(0.2f * cell.radius * (1.0f + zoomed * t)));
}

void KELO_SG_EDITOR_WAVLOOM_SCREEN::drawRandomLevel(juce::Graphics& g, const Scene& scene) {
    // The screen darkens while a ring closes in on the cell.
    const float closed = transition_kind == morphChosen      ? std::sqrt(transition_progress)
                         : transition_kind == backFromRandom ? std::sqrt(1.0f - transition_progress)
                                                             : 1.0f;
    // 1 when the ring is wide open and 0 when it has closed. The cube lets it close quickly at
    // first and settle slowly.
    const float open = cube(1.0f - closed);
    const Cell cell = placeOf(grid::patternOf(scene.shape.grid.codes[2]));
    const float radius = cell.radius / 0.9f;
    // Rests at 0.52, so the honeycomb remains visible behind the ring on the random level.
    g.setColour(Colours::black.withAlpha(0.52f * (1.0f - open)));
    g.fillAll();
    g.setColour(Colours::white.withAlpha(closed));
    g.fillEllipse(boxAround(cell.centre, radius));
    g.setColour(Colours::white.withAlpha(0.88f * closed));
    // Starts at four times its final diameter, which is about that of the cell.
    g.drawEllipse(boxAround(cell.centre, 2.04f * radius * (1.0f + 3.0f * open)), 0.3f * radius);
}

void KELO_SG_EDITOR_WAVLOOM_SCREEN::drawSplash(juce::Graphics& g, const Scene& scene) {
    const float rest = activation_countdown;
    // The countdown begins at 2. The picture appears while it falls to 1.6, stays until 1 and then
    // fades with the rest: 1.8 gives 0.5, 1.2 gives 1, and 0.5 gives 0.5.
    const float alpha = rest > 1.6f ? (2.0f - rest) / 0.4f : std::min(rest, 1.0f);
    // Fully black at 2 and clear from 1 on, so the honeycomb comes out behind the logo before the
    // logo itself fades.
    g.setColour(Colours::black.withAlpha(juce::jlimit(0.0f, 1.0f, rest - 1.0f)));
    g.fillAll();

    const float logoScale = 0.7f - 0.017f * rest, wordScale = 0.64f - 0.017f * rest * rest;
    const float size = std::min(0.37f * scene.width, 0.7f * scene.height) * logoScale;
    const juce::Point<float> centre{ 0.6f * scene.width - 0.185f * scene.width * logoScale, 0.5f * scene.height };
    for (int ring = 0; ring < 3; ++ring) {
        // Each ring further inside lags behind. The innermost appears only when alpha exceeds 0.6
        // / 1.36, about 0.44, and reaches 0.76 at most.
        const float ringAlpha = juce::jlimit(0.0f, 1.0f, 1.36f * alpha - 0.3f * static_cast<float>(ring));
        g.setColour(WLM_get_level_colour(ring, ringAlpha));
        g.strokePath(fitted(hexagon(), boxAround(centre, size * (1.0f - 0.3f * static_cast<float>(ring)))),
                     juce::PathStrokeType(0.073f * size));
    }
    // The dot in the middle goes first, at 0.3, while the rings and the word are still fading.
    g.setColour(Colours::white.withAlpha(juce::jlimit(0.0f, 1.0f, rest - 0.3f) * alpha));
    g.fillEllipse(boxAround(centre, 0.17f * size));

    static const juce::Path word = gridGlyph::wordmark();
    // Only the vertical part of the centre remains, because withX then sets the left edge. The
    // word thus begins at a fixed place while its size changes.
    const Box place = Box(0.37f * scene.width * wordScale, 0.386f * scene.height * wordScale)
                          .withCentre({ 0.0f, 0.5f * scene.height })
                          .withX(0.6f * scene.width);
    g.setColour(Colours::white.withAlpha(alpha));
    g.fillPath(word, word.getTransformToScaleToFit(place, true, Justification::centredLeft));
}

void KELO_SG_EDITOR_WAVLOOM_SCREEN::drawRefusal(juce::Graphics& g, const Scene& scene) {
    // Squared, so the flash drops quickly and ends softly.
    const float strength = refuse_flash * refuse_flash;
    g.setColour(visited.withAlpha(0.37f * strength));
    g.fillAll();
    g.setFont(editorFont(FontRole::large, 0.15f * scene.height));
    g.setColour(Colours::white.withAlpha(strength));
    g.drawText("ALL SLOTS UTILIZED", Box(0.0f, 0.0f, scene.width, 0.17f * scene.height), Justification::centred);
}

// --- Buttons, captions, help

void KELO_SG_EDITOR_WAVLOOM_SCREEN::drawControls(juce::Graphics& g, const Scene& scene) {
    const auto over = [this](Button button) { return button_fades[static_cast<std::size_t>(button)].value; };
    const auto area = [this](Button button) { return buttons[static_cast<std::size_t>(button)]; };
    const float side = 0.02f * scene.width, ring = 0.0037f * scene.height;
    // recall counts only as far as it is visible, because its place can be hovered while there is
    // nothing to recall.
    const float dimmed =
        juce::jlimit(0.0f, 1.0f, over(help) + over(trace) + over(done) + recall_fade.value * over(recall));
    g.setColour(Colours::black.withAlpha(0.5f * dimmed));
    if (dimmed > 0.0f) g.fillAll();

    if (over(help) > 0.0f) drawHelp(g, scene, over(help));
    drawCaptions(g, scene);
    // The card gives way while a button's explanation is shown, and returns as that fades.
    if (help_active && activation_countdown <= 0.0f) drawCard(g, scene, 1.0f - dimmed);

    const float traceAlpha = juce::jlimit(0.0f, 1.0f, 0.5f + 0.5f * trace_fade.value + 0.5f * over(trace));
    g.setColour(Colours::white.withAlpha(traceAlpha));
    g.fillPath(fitted(gridGlyph::trace(), area(trace)));
    if (recall_fade.value > 0.0f) {
        g.setColour(Colours::white.withAlpha(0.5f * (recall_fade.value + over(recall))));
        g.strokePath(fitted(gridGlyph::recall(), area(recall).reduced(0.1f * side)),
                     juce::PathStrokeType(0.73f * ring));
    }
    // The same condition as in press(), so the arrow isn't shown where it would do nothing.
    if (scene.reached >= grid::variation) {
        juce::Path arrow = fitted(gridGlyph::triangle(), area(back).reduced(0.1f * side));
        const auto centre = area(back).getCentre();
        arrow.applyTransform(AffineTransform::rotation(0.5f * std::numbers::pi_v<float>, centre.x, centre.y));
        g.setColour(Colours::white.withAlpha(0.5f + 0.5f * over(back)));
        g.fillPath(arrow);
    }
    const float helpFill = juce::jlimit(0.0f, 1.0f, over(help) + help_fade.value),
                helpAlpha = 0.5f + 0.5f * help_fade.value;
    g.setColour(Colours::white.withAlpha(helpFill));
    g.fillEllipse(area(help));
    g.setColour(Colours::white.withAlpha(helpAlpha));
    g.drawEllipse(area(help), ring);
    // The sign turns from white to black as the disc behind it fills with white, so it remains
    // readable whether help is off, on or hovered.
    g.setColour(Colours::white.interpolatedWith(Colours::black, helpFill).withAlpha(std::max(helpAlpha, helpFill)));
    g.setFont(editorFont(FontRole::textBold, side));
    g.drawText("?", area(help), Justification::centred);

    // What to do now, beside the column of buttons
    constexpr const char* headers[] = { "CHOOSE LFO STYLE", "SELECT VARIATION", "ADD MORPH(S)", "CORE LOCKED" };
    constexpr const char* hints[] = { "Click: choose a style. Right click: adapt the rate",
                                      "Click: add as a new shape. Right click: advanced mode. Arrow: back",
                                      "Click: add as a new shape. Right click: back",
                                      "Click: keep it. Right click: back" };
    // At least as high as the room that the honeycomb leaves for the header, also in a low window.
    const float line = std::max(0.04f * scene.height, honeycomb::headerHeight);
    const Box header =
        Box::leftTopRightBottom(area(help).getX() + 1.8f * side, 0.0f, area(done).getX() - 0.5f * side, line);
    g.setFont(editorFont(FontRole::text, std::max(12.0f, 0.034f * scene.height)));
    g.setColour(WLM_get_level_colour(scene.level, 1.0f).interpolatedWith(Colours::white, 0.5f));
    g.drawText(headers[scene.reached], header, Justification::centredLeft);
    if (over(help) > 0.0f) {  // beside its button, since the pictures begin below the header
        const juce::String hint = juce::String("Rest the mouse to hear a curve. ") + hints[scene.reached];
        // A hint that is wider than the header gets two lines, counted up from the bottom edge.
        // drawFittedText may squeeze it to 0.8 of its width.
        const float lines = widthOf(hint, g.getCurrentFont()) < header.getWidth() ? 1.0f : 2.0f;
        g.setColour(Colours::white.withAlpha(over(help)));
        g.drawFittedText(hint, header.withY(scene.height - lines * line).withHeight(lines * line).toNearestInt(),
                         Justification::centredLeft, 2, 0.8f);
    }

    // Choices without a name in this list draw an empty text. The root keeps the words bright for
    // most of the flash.
    if (rate_flash > 0.0f) {
        const char* const rate = rate_choice == 0    ? "RATE ONE BAR"
                                 : rate_choice == 1  ? "RATE 1/2 BAR"
                                 : rate_choice == 2  ? "RATE 4TH"
                                 : rate_choice == 16 ? "RATE BAR"
                                                     : "";
        g.setFont(editorFont(FontRole::large, 0.12f * scene.height));
        g.setColour(panelColour::hint.withAlpha(std::min(std::sqrt(rate_flash), 1.0f)));
        g.drawText(rate, Box(0.0f, 0.34f * scene.height, scene.width, scene.height), Justification::centred);
    }
    drawDone(g, scene);
}

void KELO_SG_EDITOR_WAVLOOM_SCREEN::drawHelp(juce::Graphics& g, const Scene& scene, float alpha) {
    // Three sentences without words: move = listen, click = one level deeper, wheel = another hive.
    const float line = 0.0055f * scene.height;
    // Leaves the colour at black, so the glyphs that are filled directly afterwards have to set
    // their own again.
    const auto draw = [&](const juce::Path& glyph, Box box) {
        const juce::Path path = fitted(glyph, box);
        g.setColour(Colours::white.withAlpha(alpha));
        g.fillPath(path);
        g.setColour(Colours::black.withAlpha(alpha));
        g.strokePath(path, juce::PathStrokeType(line));
    };
    const juce::Point<float> places[] = { { 0.36f, 0.03f }, { 0.0407f, 0.36f }, { 0.7037f, 0.36f } };
    for (int panel = 0; panel < 3; ++panel) {
        // removeFromLeft cuts this box down: after the two calls below, rest is the right third,
        // where the result of the gesture is drawn.
        Box rest(places[panel].x * scene.width, places[panel].y * scene.height, 0.28f * scene.width,
                 0.28f * scene.height);
        const float w = rest.getWidth(), third = w / 3.0f;
        const Box left = rest.removeFromLeft(third), middle = rest.removeFromLeft(third);
        constexpr gridGlyph::MouseButton used[] = { gridGlyph::none, gridGlyph::leftButton, gridGlyph::wheelButton };
        gridGlyph::drawMouse(g, left, used[panel], alpha);
        draw(gridGlyph::equals(), middle.reduced(0.073f * w));
        g.setColour(dark.withAlpha(alpha));
        if (panel == 0) {
            g.fillPath(fitted(gridGlyph::arrows(), left.reduced(0.3f * third)));
            draw(gridGlyph::preview(), rest.reduced(0.043f * w));
        } else if (panel == 1) {
            draw(gridGlyph::cell(), rest.reduced(0.064f * w).translated(-0.044f * w, 0.04f * w));
            draw(gridGlyph::triangle(), rest.reduced(0.086f * w).translated(-0.044f * w, -0.17f * w));
        } else {
            // A square that fits both the third and the height, so the dots keep their places on
            // the die.
            const Box box = boxAround(rest.getCentre(), std::min(third, rest.getHeight()) - 0.086f * w);
            draw(gridGlyph::die(), box);
            g.setColour(dark.withAlpha(alpha));
            g.fillPath(gridGlyph::dots(box, 0.15f, 0.23f));
        }
    }
}

// All captions share the middle of the screen. They are faded by their buttons, so moving from one
// button to the next blends one text into the other. The words for trace and help follow the
// switches at once, also while they are being shown.
void KELO_SG_EDITOR_WAVLOOM_SCREEN::drawCaptions(juce::Graphics& g, const Scene& scene) {
    const auto over = [this](Button button) { return button_fades[static_cast<std::size_t>(button)].value; };
    const auto write = [&](const char* text, juce::Colour colour, float alpha) {
        if (alpha <= 0.0f) return;
        g.setFont(editorFont(FontRole::large, 0.12f * scene.height));
        g.setColour(colour.withAlpha(alpha));
        g.drawText(text, Box(scene.width, scene.height), Justification::centred);
    };
    const auto mouse = [&](float y, float size, gridGlyph::MouseButton button, float alpha) {
        gridGlyph::drawMouse(g, boxAround({ 0.5f * scene.width, y * scene.height }, size * scene.height), button,
                             alpha);
    };
    write(trace_active ? "TRACE ACTIVE" : "TRACE OFF", trace_active ? Colours::white : Colours::grey, over(trace));
    mouse(0.37f, 0.12f, gridGlyph::leftButton, over(trace));
    write(help_active ? "HELP ACTIVE" : "HELP OFF", help_active ? Colours::white : Colours::grey, over(help));
    // The product hides the caption if there is nothing to recall, although the mouse may be over
    // the button's place.
    const float recallAlpha = recall_fade.value * over(recall);
    write("RECALL", Colours::white, recallAlpha);
    mouse(0.37f, 0.12f, gridGlyph::leftButton, recallAlpha);

    const float doneAlpha = over(done);
    if (doneAlpha <= 0.0f) return;
    // Read again in each frame, so holding a key changes the word while the mouse rests on the
    // button, provided that something causes a repaint.
    const bool cancels = isCancelling();
    write(cancels ? "CANCEL" : "DONE", Colours::white, doneAlpha);
    mouse(0.37f, 0.12f, gridGlyph::leftButton, doneAlpha);
    mouse(0.68f, 0.091f, gridGlyph::rightButton, doneAlpha);
    g.setFont(editorFont(FontRole::textBold, 0.035f * scene.height));
    g.setColour(Colours::lightgrey.withAlpha(doneAlpha));
    g.drawFittedText(cancels ? "CANCEL & EXIT EDITOR" : "DONE & EXIT EDITOR\nSHIFT = CANCEL",
                     Box(0.0f, 0.73f * scene.height, scene.width, 0.12f * scene.height).toNearestInt(),
                     Justification::centredTop, 3);
}

void KELO_SG_EDITOR_WAVLOOM_SCREEN::drawCard(juce::Graphics& g, const Scene& scene, float alpha) {
    // 0 at the starting angle and 2 at most. The card grows with it and becomes fainter, until it
    // is gone at 1 / 0.55, about 1.82.
    const float breath = std::sin(help_angle) + 1.0f;
    const float fading = juce::jlimit(0.0f, 1.0f, 1.0f - 0.55f * breath);
    // Fades in during the first 0.18 radians, or half a second; without it the card would appear
    // suddenly, since it starts at full strength.
    const float begins = juce::jlimit(0.0f, 1.0f, (help_angle - 1.5f * std::numbers::pi_v<float>)*5.5f);
    alpha *= std::sqrt(std::sqrt(fading)) * begins;
    // There is no card for the random level.
    if (alpha <= 0.0f || scene.reached == grid::random) return;

    constexpr const char* titles[] = { "CHOOSE LFO STYLE", "ADD MORE PATTERNS", "ADD ADV. PATTERNS" };
    constexpr const char* others[] = { "ADAPT RATE", "ENTER ADVANCED MODE", "BACK TO NORMAL MODE" };
    const float h = scene.height, growth = 1.0f + 0.074f * breath;
    const juce::Point<float> middle{ 0.5f * scene.width, 0.464f * h };
    const juce::Graphics::ScopedSaveState saved(g);
    // Enlarges everything that follows around the card's middle, by up to 13 percent before it has
    // faded; the saved state ends this with the method.
    g.addTransform(AffineTransform::scale(growth, growth, middle.x, middle.y));
    const Box card = Box(0.7f * scene.width, 0.46f * h).withCentre(middle);
    g.setColour(Colours::black.withAlpha(0.55f * alpha));
    g.fillRoundedRectangle(card, 0.23f * h);
    g.setColour(Colours::white.withAlpha(alpha));
    g.setFont(editorFont(FontRole::large, 0.11f * h));
    // A row across the card; both numbers are fractions of the screen's height, counted from the
    // top of the card.
    const auto row = [&](float top, float height) {
        return card.withTop(card.getY() + top * h).withHeight(height * h);
    };
    g.drawText(titles[scene.level], row(0.03f, 0.12f), Justification::centred);
    gridGlyph::drawMouse(g, row(0.16f, 0.12f), gridGlyph::leftButton, alpha);
    g.setColour(Colours::white.withAlpha(alpha));
    g.setFont(editorFont(FontRole::text, std::max(12.0f, 0.034f * h)));
    g.drawText(others[scene.level], row(0.305f, 0.04f), Justification::centred);
    gridGlyph::drawMouse(g, row(0.355f, 0.075f), gridGlyph::rightButton, alpha);
}

// Draws the word and the cross above the button's own area; buttonAt moves and enlarges the area
// it tests to match.
void KELO_SG_EDITOR_WAVLOOM_SCREEN::drawDone(juce::Graphics& g, const Scene& scene) {
    const Box area = buttons[done];
    const float h = area.getHeight(), side = 0.37f * h;
    const juce::Colour colour =
        panelColour::hint.interpolatedWith(Colours::white, button_fades[static_cast<std::size_t>(done)].value);
    if (blink_level > 0.0f && !isCancelling()) {  // a shape has been added
        g.setColour(colour.withAlpha(0.55f * blink_level));
        // The spot grows from 0.07 to almost 0.2 of the height while it fades, close to the right
        // edge where the added shape has flown.
        g.fillEllipse(boxAround({ 0.982f * scene.width, 0.034f * scene.height },
                                scene.height * (0.07f + 0.127f * (1.0f - blink_level))));
    }
    g.setColour(colour);
    g.setFont(editorFont(FontRole::large, 0.72f * h));
    // Word and cross share this right edge, so they stay aligned when the word changes between
    // DONE and CANCEL.
    const float right = area.getRight() + 0.2f * h;
    g.drawText(isCancelling() ? "CANCEL" : "DONE", Box(right - 3.0f * h, area.getY() - h, 3.0f * h, 0.8f * h),
               Justification::centredRight);
    const juce::Point<float> centre{ right - 0.5f * side, area.getY() + 0.1f * h };
    const Box cross = boxAround(centre, side);
    g.drawLine({ cross.getTopLeft(), cross.getBottomRight() }, 0.17f * side);
    g.drawLine({ cross.getTopRight(), cross.getBottomLeft() }, 0.17f * side);
}

}  // namespace tovex

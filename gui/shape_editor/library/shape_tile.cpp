#include "gui/shape_editor/library/shape_tile.h"

#include "engine/shapes/grid_codes.h"
#include "engine/shapes/sg_looks.h"
#include "gui/widgets/grid_colours.h"
#include "gui/widgets/grid_glyphs.h"
#include "gui/widgets/level_colours.h"
#include "gui/window/editor_command.h"
#include "gui/window/look.h"
#include "gui/window/on_screen.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace tovex {
namespace {

constexpr int starCount = 5;
const juce::Colour amber = juce::Colours::orange.interpolatedWith(juce::Colours::yellow, 0.5f);
const juce::Colour lightGrey = juce::Colours::lightgrey;

juce::Colour darkened(juce::Colour colour, float divisor) {
    const auto part = [&](juce::uint8 value) { return static_cast<juce::uint8>(static_cast<float>(value) / divisor); };
    return { part(colour.getRed()), part(colour.getGreen()), part(colour.getBlue()), colour.getAlpha() };
}

bool looksLike(const KELO_SHAPE_Store& a, const KELO_SHAPE_Store& b) noexcept {
    return a.start == b.start && a.speed == b.speed && a.eS == b.eS && a.segments.size() == b.segments.size() &&
           a.segments.size() > 0 &&
           std::memcmp(a.segments.data(), b.segments.data(), a.segments.size() * sizeof(KELO_SHAPE_SEGMENT_Store)) == 0;
}

}  // namespace

KELO_SHAPE_PREVIEW_CONTAINER::KELO_SHAPE_PREVIEW_CONTAINER(Place where)
    : place(where), ticks([this](float seconds) { frame(seconds); }) {
    setInterceptsMouseClicks(place == Place::browser, true);
    if (place == Place::browser) return;
    closeButton = std::make_unique<KELO_SG_EDITOR_CLOSE>();
    rate = std::make_unique<KELO_SHAPE_PREVIEW_CONTAINER_RATE>();
    addChildComponent(*closeButton);
    addChildComponent(*rate);
}
KELO_SHAPE_PREVIEW_CONTAINER::~KELO_SHAPE_PREVIEW_CONTAINER() = default;

// --- What it shows

void KELO_SHAPE_PREVIEW_CONTAINER::setGenerator(const SG* generator) {
    sg = generator;
    if (colours() != painted) repaint();
}

void KELO_SHAPE_PREVIEW_CONTAINER::Update_Shape_from_engine(const KELO_SHAPE_Store& store) {
    if (rate != nullptr) rate->set_CURRENT_SHAPE_SPEED(store.speed, false);
    if (looksLike(store, shown)) return;  // of a generator's copy most shapes are as before
    shown = store;
    picture.invalidate();
    repaint();
}

void KELO_SHAPE_PREVIEW_CONTAINER::setSet(const ShapeSet& set) {
    ownSet = std::make_unique<ShapeSet>(set);
    melting = nullptr;
    Update_Shape_from_engine(set.shapes.empty() ? KELO_SHAPE_Store() : set.shapes.front());
}

/// There and back again, a second each way.
void KELO_SHAPE_PREVIEW_CONTAINER::melt(float seconds) {
    if (melting == nullptr) return;
    meltPhase = std::fmod(meltPhase + seconds, 2.0f);
    melting->set_morph_position(meltPhase <= 1.0f ? meltPhase : 2.0f - meltPhase);
    Update_Shape_from_engine(*melting->get_Current_Morph_Mix());
}

void KELO_SHAPE_PREVIEW_CONTAINER::light(Highlight& highlight, float level) {
    highlight.level = level;
    ticks.wake();
    repaint();
}
void KELO_SHAPE_PREVIEW_CONTAINER::flash(float level) {
    light(white, level);
}
void KELO_SHAPE_PREVIEW_CONTAINER::mark(float level) {
    white.level = 0.0f;
    light(green, level);
}
void KELO_SHAPE_PREVIEW_CONTAINER::refuse() {
    white.level = 0.0f;
    light(red, 1.0f);
}

void KELO_SHAPE_PREVIEW_CONTAINER::frame(float seconds) {
    if (!isSeen(*this)) return ticks.sleep();  // paint() wakes it again
    bool isLit = false;
    for (Highlight* const highlight : { &white, &green, &red })
        if (highlight->level > 0.0f) {
            highlight->level = std::max(0.0f, highlight->level - highlight->fall * seconds);
            isLit = true;
        }
    melt(seconds);
    if (isLit) repaint();
    if (!isLit && melting == nullptr) ticks.sleep();
}

void KELO_SHAPE_PREVIEW_CONTAINER::setOn(bool& flag, bool isOn) {
    if (std::exchange(flag, isOn) != isOn) repaint();
}

// --- In the strip

void KELO_SHAPE_PREVIEW_CONTAINER::setRateDisplay(bool on) {
    if (rate != nullptr && rate->isVisible() != on && (on || !rate->isTyping())) {
        rate->setVisible(on);
        repaint();
    }
}
void KELO_SHAPE_PREVIEW_CONTAINER::setGridFlag(bool isOn) {
    setOn(isOnGrid, isOn);
}
bool KELO_SHAPE_PREVIEW_CONTAINER::isTyping() const noexcept {
    return rate != nullptr && rate->isTyping();
}
bool KELO_SHAPE_PREVIEW_CONTAINER::takeClosed() noexcept {
    return std::exchange(isClosed, false);
}
std::optional<float> KELO_SHAPE_PREVIEW_CONTAINER::takeRate() noexcept {
    return std::exchange(newRate, {});
}

void KELO_SHAPE_PREVIEW_CONTAINER::handleCommandMessage(int command) {
    if (closeButton == nullptr) return;
    juce::Component* const strip = getParentComponent();
    switch (command) {
        case EditorCommand::close:
            isClosed = true;
            if (strip != nullptr) tellParent(*strip, EditorCommand::deleteTile);
            break;
        case EditorCommand::tileRate:
            shown.speed = rate->speed();
            newRate = rate->speed();
            if (strip != nullptr) tellParent(*strip, EditorCommand::tileRate);
            break;
        case EditorCommand::tileEntered:
        case EditorCommand::tileLeft:
            // What the grid editor works on goes with its own button.
            closeButton->setVisible(command == EditorCommand::tileEntered && !(isOnGrid && isActive()));
            repaint();
            break;
        default:
            break;
    }
}

// --- In the browser

void KELO_SHAPE_PREVIEW_CONTAINER::setSelected(bool on) {
    setOn(isSelected, on);
}
void KELO_SHAPE_PREVIEW_CONTAINER::setTrashHint(bool isOn) {
    setOn(hasTrashHint, isOn);
}
void KELO_SHAPE_PREVIEW_CONTAINER::setRating(int stars) {
    if (ownSet == nullptr) return;
    ownSet->rating = juce::jlimit(0, starCount, stars);
    repaint();
}

void KELO_SHAPE_PREVIEW_CONTAINER::mouseEnter(const juce::MouseEvent&) {
    if (place != Place::browser) return;
    isHovered = true;
    if (ownSet != nullptr && !ownSet->shapes.empty()) {
        melting = std::make_unique<SG>();
        melting->SG_LFO_SHAPE = ownSet->shapes;
        melting->Update_Morph();
        meltPhase = 0.0f;
        ticks.wake();
    }
    repaint();
}
void KELO_SHAPE_PREVIEW_CONTAINER::mouseExit(const juce::MouseEvent&) {
    if (place != Place::browser) return;
    isHovered = false;
    if (std::exchange(melting, nullptr) != nullptr) Update_Shape_from_engine(ownSet->shapes.front());
    repaint();
}

void KELO_SHAPE_PREVIEW_CONTAINER::press(int command) {
    flash();
    if (command >= 0) tellParent(*this, command);
}
void KELO_SHAPE_PREVIEW_CONTAINER::mouseDown(const juce::MouseEvent& click) {
    if (place != Place::browser) return;
    const int star = starAt(click.getPosition());
    if (star == 0) return press(pressId);
    const bool isSecond = click.getNumberOfClicks() > 1;  // it would take back what the first one has set
    if (!isSecond && onRating != nullptr) onRating(star == ownSet->rating ? 0 : star);
}
void KELO_SHAPE_PREVIEW_CONTAINER::mouseDoubleClick(const juce::MouseEvent& click) {
    if (place == Place::browser && starAt(click.getPosition()) == 0) press(doubleClickId);
}
void KELO_SHAPE_PREVIEW_CONTAINER::mouseUp(const juce::MouseEvent&) {
    if (place == Place::browser) tellParent(*this, EditorCommand::tileReleased);
}

// --- Places

juce::Rectangle<float> KELO_SHAPE_PREVIEW_CONTAINER::inner() const {
    return { 4.0f, 2.5f, std::max(static_cast<float>(getWidth()) - 8.0f, 1.0f),
             std::max(static_cast<float>(getHeight()) - 5.0f, 1.0f) };
}

juce::Rectangle<float> KELO_SHAPE_PREVIEW_CONTAINER::ratePlace() const {
    const auto width = static_cast<float>(getWidth()), height = static_cast<float>(getHeight());
    return { std::round(0.1f * width), std::round(0.4f * height), std::round(0.8f * width),
             std::min(std::round(0.25f * width), std::round(0.49f * height)) };
}

juce::Rectangle<float> KELO_SHAPE_PREVIEW_CONTAINER::starPlace(int star) const {
    const float step = std::round(static_cast<float>(getWidth()) / 6.0f);
    const float size = 0.7f * std::round(0.35f * static_cast<float>(getHeight()));
    return juce::Rectangle<float>(size, size).withCentre({ static_cast<float>(star) * step, 0.88f * step });
}

int KELO_SHAPE_PREVIEW_CONTAINER::starAt(juce::Point<int> where) const {
    if (ownSet == nullptr) return 0;
    for (int star = 1; star <= starCount; ++star)
        if (starPlace(star).contains(where.toFloat())) return star;
    return 0;
}

void KELO_SHAPE_PREVIEW_CONTAINER::resized() {
    if (getLocalBounds().isEmpty() || closeButton == nullptr) return;
    const auto width = static_cast<float>(getWidth()), height = static_cast<float>(getHeight());
    const int size = juce::roundToInt(0.16f * width);
    closeButton->setBounds(juce::roundToInt(0.73f * width), juce::roundToInt(0.12f * height), size, size);
    rate->setBounds(ratePlace().toNearestInt());
}

// --- Looks

bool KELO_SHAPE_PREVIEW_CONTAINER::isActive() const noexcept {
    if (place == Place::browser) return isHovered;
    return sg != nullptr && !sg->SG_LFO_SHAPE.empty() && index == sg->currentShape();
}

KELO_SHAPE_PREVIEW_CONTAINER::Colours KELO_SHAPE_PREVIEW_CONTAINER::colours() const {
    Colours c{ juce::Colours::black, lightGrey, lightGrey.withAlpha(juce::uint8{ 0xc6 }),
               lightGrey.withAlpha(juce::uint8{ 0xba }) };
    if (isActive() && sg != nullptr) {
        const auto own = [&](std::size_t number, juce::Colour otherwise) {
            const auto argb = static_cast<juce::uint32>(sg->looks->SG_COLOR[number]);
            return argb != 0 ? juce::Colour(argb) : otherwise;
        };
        const juce::Colour level = sg->settings.SG_GUI_SHOWS_AS == showsAsCurve
                                       ? _get_Level_Color(sg->looks->SG_COLOR_DEFAULT)
                                       : juce::Colours::white;
        c = { own(1, juce::Colour(0xff0d0d0d)), own(3, level), own(4, level), isOnGrid ? amber : panelColour::value };
    }
    const juce::Colour chosen = juce::Colours::lightgreen;
    if (place == Place::strip && isActive()) c.ground = c.ground.interpolatedWith(juce::Colours::white, 0.07f);
    if (isSelected) {
        c.ground = c.ground.interpolatedWith(chosen, 0.3f);
        c.frame = juce::Colours::white.interpolatedWith(chosen, 0.3f);
    }
    if (isHovered) c.frame = juce::Colours::white;
    return c;
}

void KELO_SHAPE_PREVIEW_CONTAINER::paint(juce::Graphics& g) {
    if (getLocalBounds().isEmpty()) return;
    const auto area = onPixels(g, inner());
    const bool active = isActive();
    Colours c = painted = colours();
    const float corner = place == Place::strip ? 0.0f : 2.0f;  // as the frame has it; round ones take longer
    const auto fill = [&](juce::Colour colour) {
        g.setColour(colour);
        corner > 0.0f ? g.fillRoundedRectangle(area, corner) : g.fillRect(area);
    };
    fill(c.ground);

    float top = 0.46f, bottom = 0.7f;
    const float brightness = std::min(1.0f, white.level);
    for (const Highlight* const highlight : { &white, &green, &red }) {
        if (highlight->level <= 0.0f) continue;
        ticks.wake();  // it may have been covered
        // Above 1 it blinks.
        const float level = highlight->level < 1.0f
                                ? highlight->level
                                : 0.8f * (0.5f + 0.5f * std::sin(87.9646f * std::min(1.0f, 2.0f - highlight->level)));
        fill(highlight->colour.withAlpha(highlight->opacity * std::min(1.0f, level)));
        top += (1.0f - top) * brightness;
        bottom += (1.0f - bottom) * brightness;
        c.curve = darkened(c.curve, 1.0f + 0.5f * brightness);
        c.line = c.line.interpolatedWith(juce::Colours::black.withAlpha(0.5f), std::min(1.0f, highlight->level));
    }
    if (melting != nullptr) ticks.wake();

    paintGridCodes(g);
    const float strength = active ? 1.0f : 0.88f;
    picture.paint(g, shown, area, getLocalBounds().toFloat(),
                  { c.curve.withAlpha(strength * top), c.curve.withAlpha(strength * bottom), c.line });

    g.setColour(c.frame);
    if (place == Place::browser) {
        const float line = std::max(1.0f, 0.01f * area.getWidth());  // a page of them has to stay calm
        g.drawRoundedRectangle(area, corner, isHovered || isSelected ? 2.0f * line : line);
    } else {
        const float line = active ? std::max(1.5f, 0.07f * area.getHeight()) : 0.7f;
        g.drawRect(active ? area.expanded(0.5f * line) : area, line);  // half of it outside, or it would hide peaks
    }
    if (closeButton != nullptr && closeButton->isVisible()) {
        g.setColour(lightGrey.withAlpha(juce::uint8{ 0x57 }));
        g.drawRoundedRectangle(area, 2.0f, 1.27f);
        g.setColour(lightGrey.withAlpha(juce::uint8{ 0x14 }));
        g.fillRect(area);
    }
    if (ownSet != nullptr) paintSet(g);
    paintSpeed(g);
}

void KELO_SHAPE_PREVIEW_CONTAINER::paintGridCodes(juce::Graphics& g) const {
    const auto width = static_cast<float>(getWidth()), height = static_cast<float>(getHeight());
    const auto middle = getLocalBounds().toFloat().getCentre();
    // The grid editor changes them in the generator's copy.
    const bool isInGenerator = place == Place::strip && sg != nullptr && index >= 0 &&
                               index < static_cast<int>(sg->SG_LFO_SHAPE.size()) && shown.eS[grid::isGridShape] == 1;
    const auto& codes = isInGenerator ? sg->SG_LFO_SHAPE[static_cast<std::size_t>(index)].eS : shown.eS;
    const auto square = [](float size, juce::Point<float> at) {
        return juce::Rectangle<float>(size, size).withCentre(at);
    };
    if (codes[grid::isGridShape] == 1) {
        for (int level = 0; level <= std::min<int>(codes[grid::currentLevel], grid::random); ++level) {
            const float size = 1.1f * (0.55f - 0.17f * static_cast<float>(level)) * height;
            g.setColour(WLM_get_colour(level, isActive() ? 1.0f : 0.5f));
            if (level <= grid::morph)
                g.strokePath(gridGlyph::fitted(gridGlyph::cell(), square(size, middle)),
                             juce::PathStrokeType(0.055f * height));
            else
                g.fillEllipse(square(2.2f * size, middle));
        }
        return;
    }
    const int level = grid::codeIndex(codes[grid::currentLevel]);
    const bool isMade = std::any_of(codes.begin(), codes.begin() + 4, [](int code) { return code != 0; });
    if (!isMade || (level == grid::style && grid::patternOf(codes[grid::firstCode]) == 0)) return;
    const bool isSmall = place == Place::strip;
    const float size = (isSmall ? 0.154f : 0.197f) * width;
    const auto at = isSmall ? juce::Point(1.27f * size, 1.09f * size) : juce::Point(0.5f * width, 0.7f * height);
    const auto badge = gridGlyph::fitted(gridGlyph::cell(), square(size, at));
    const juce::Colour colour = WLM_get_level_colour(level, isSmall && !isActive() ? 0.1f : 1.0f);
    g.setColour(colour.withMultipliedAlpha(isSmall ? 0.37f : 0.55f));
    g.fillPath(badge);
    g.setColour(colour.withMultipliedAlpha(isSmall ? 0.37f : 1.0f));
    g.strokePath(badge, juce::PathStrokeType(0.028f * height));
}

void KELO_SHAPE_PREVIEW_CONTAINER::paintSet(juce::Graphics& g) const {
    const auto width = static_cast<float>(getWidth()), height = static_cast<float>(getHeight());
    const float size = std::round(0.35f * height);
    if (const auto count = ownSet->shapes.size(); count > 1) {
        const juce::Rectangle<float> badge(std::round(0.1f * height), std::round(0.55f * height), size, size);
        g.setColour(juce::Colours::black);
        g.fillEllipse(badge);
        g.setColour(juce::Colours::white);
        g.drawEllipse(badge, 0.061f * size);
        g.setFont(editorFont(FontRole::text, 0.7f * size));
        g.drawText(juce::String(count), badge, juce::Justification::centred, false);
    }
    for (int star = 1; star <= starCount; ++star) {
        const auto centre = starPlace(star).getCentre();
        juce::Path path;
        constexpr float innerRadius = 0.423f, outerRadius = 1.0f;
        path.addStar({}, starCount, innerRadius, outerRadius);
        path.applyTransform(juce::AffineTransform::scale(0.25f * size).translated(centre));
        if (star <= ownSet->rating) {
            g.setColour(amber);
            g.fillPath(path);
        } else {
            g.setColour(lightGrey.withAlpha(juce::uint8{ 0x33 }));
            g.strokePath(path, juce::PathStrokeType(0.061f * size));
        }
    }
    if (isHovered && hasTrashHint) {
        const auto cross =
            juce::Rectangle<float>(0.7f * height, 0.7f * height).withCentre({ 0.5f * width, 0.5f * height });
        g.setColour(juce::Colours::red.interpolatedWith(juce::Colours::white, 0.55f));
        g.drawLine({ cross.getTopLeft(), cross.getBottomRight() }, 0.08f * width);
        g.drawLine({ cross.getTopRight(), cross.getBottomLeft() }, 0.08f * width);
    }
}

void KELO_SHAPE_PREVIEW_CONTAINER::paintSpeed(juce::Graphics& g) const {
    const bool isStrip = place == Place::strip;
    if (shown.speed <= 1.0f || (isStrip ? rate->isVisible() : melting == nullptr)) return;
    const auto area = ratePlace().reduced(0.7f * ratePlace().getHeight(), 0.0f);
    g.setColour(juce::Colours::yellow.withAlpha(juce::uint8{ 0xa3 }));
    g.fillRect(area);
    g.setColour(juce::Colours::black);
    g.setFont(editorFont(FontRole::text, 0.93f * area.getHeight()));
    g.drawText(isStrip ? "x " + speedText(shown.speed) : "x" + juce::String(shown.speed, 1), area,
               juce::Justification::centred, false);
}

}  // namespace tovex

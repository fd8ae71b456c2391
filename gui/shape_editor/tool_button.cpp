/*
 * Holds the table of the tool panel's buttons, and draws and drives each button from its row. A
 * button's id is the index of its row, so the first rows must stay in the order of ToolId. On a
 * press, commandFor picks the command from the row, the state and the modifier keys, nextState
 * gives the new state, and the parent is told; the button carries nothing out itself. paint
 * chooses between a disc and a box, then between die, sketch and icon, and puts the caption on
 * top.
 */
#include "gui/shape_editor/tool_button.h"

#include "gui/window/look.h"

#include <algorithm>

namespace tovex {
namespace {

using C = EditorCommand;
using B = ToolButton;
using F = ShapeFunction;
using juce::Justification;

#if JUCE_MAC
constexpr char lineKey[] = "(COMMAND)";
#else
constexpr char lineKey[] = "(CTRL)";
#endif
constexpr char onScreen[] = "(RIGHTCLICK on screen)", gridHint[] = "Left=Down / Right=Up / Shift=fine";

// clang-format off
constexpr ToolButton rows[] = {
    { B::tool, { C::pointEditor }, { icon::points, "Points" }, { 2, 0.25f, 0.5f }, "POINT EDITOR", onScreen },
    { B::tool, { C::linePencil }, { icon::line }, { 2, 0.75f, 0.25f }, "LINE PENCIL", lineKey },
    { B::tool, { C::stepPencil }, { icon::steps }, { 3, 0.75f, 0.25f }, "STEP PENCIL", "(ALT)" },
    { B::tool, { C::decayPencil }, { .sketch = B::decay }, { 2, 0.0f, 0.25f }, "DECAY PENCIL" },
    { B::tool, { C::attackPencil }, { .sketch = B::attack }, { 3, 0.0f, 0.25f }, "ATTACK PENCIL" },
    { B::tool, { C::blockEditor }, { icon::flipAcross, "Select\n& Rate" }, { 3, 0.25f, 0.5f }, "SELECT - BLOCK EDITOR", onScreen },

    { B::toggle, { C::snapOn }, { icon::snap }, { 0, 0.375f, 0.25f }, "SNAP TO GRID", "(SHIFT)" },
    { B::steps, { C::gridXDown, C::gridXUp }, { icon::columns }, { 1, 0.0f, 0.375f }, "SNAP GRID X", gridHint },
    { B::toggle, { C::gridLinkOn }, { icon::link }, { 1, 0.375f, 0.25f }, "X & Y GRID LINK" },
    { B::steps, { C::gridYDown, C::gridYUp }, { icon::rows }, { 1, 0.625f, 0.375f }, "SNAP GRID Y", gridHint },
    { B::cycle, { C::morphOff }, {}, {}, "MORPH MODE", "(Off / Smooth / Linear)" },  // lies above the others

    { B::function, { { C::randomOrder, F::randomOrder } }, { .sketch = B::die1 }, { 8, 0.75f, 0.25f }, "RANDOM RE-ORDER", "(STEP RANDOM KEEP)", { .withPencil = "STEP RANDOM KEEP" } },
    { B::function, { { C::randomCurve, F::randomCurve } }, { .sketch = B::die2 }, { 7, 0.75f, 0.25f }, "RANDOM CURVE", "(STEP RANDOM FEW)", { .withPencil = "STEP RANDOM FEW" } },
    { B::function, { { C::randomSequence, F::randomSequence } }, { .sketch = B::die3 }, { 6, 0.75f, 0.25f }, "RANDOM SEQUENCE", "(STEP RANDOM MORE)", { .withPencil = "STEP RANDOM MORE" } },
    { B::function, { { C::randomize, F::randomize } }, { .sketch = B::die4 }, { 5, 0.75f, 0.25f }, "RANDOMIZE", "(STEP RANDOM FULL)", { .withPencil = "STEP RANDOM FULL" } },
    { B::function, { { C::smooth, F::smooth } }, { icon::smooth }, { 5, 0.0f, 0.25f }, "SMOOTH" },
    { B::function, { { C::normalize, F::normalize } }, { icon::normalize }, { 5, 0.25f, 0.25f }, "NORMALIZE" },
    { B::function, { { C::doubled, F::doubled }, { C::doubledRight, F::doubled } }, { icon::doubled }, { 6, 0.0f, 0.25f }, "DOUBLE" },
    { B::function, { { C::mirror, F::mirror } }, { icon::mirror }, { 6, 0.25f, 0.25f }, "MIRROR" },
    { B::function, { { C::simplify, F::simplify }, 0, { C::chop, F::chopOnGrid }, { C::simplifyMorphs, B::editorOnAll } }, { .sketch = B::simplify }, { 7, 0.5f, 0.25f }, "SIMPLIFY / ALT=FLAT SHAPES", "SHIFT=CHOP ON GRID X", { .withShift = "CHOP ON GRID" } },
    { B::function, { { C::optimizeMorphs, B::editorOnAll } }, { .sketch = B::optimize }, { 8, 0.5f, 0.25f }, "OPTIMIZE MORPHS", "SHIFT=GRID / ALT=ALL POINTS", { .withShift = "CHOP ALL ON GRID" } },
    { B::function, { { C::rollLeft, F::rollLeft } }, { icon::rollLeft }, { 7, 0.0f, 0.25f }, "ROLL POINTS LEFT", "SHIFT=ROLL ON GRID", { .withShift = "ROLL ON GRID LEFT" } },
    { B::function, { { C::rollRight, F::rollRight } }, { icon::rollRight }, { 7, 0.25f, 0.25f }, "ROLL POINTS RIGHT", "SHIFT=ROLL ON GRID", { .withShift = "ROLL ON GRID RIGHT" } },
    { B::function, { { C::flipVertical, F::flipVertical } }, { icon::flipDown }, { 5, 0.5f, 0.25f }, "FLIP VERTICAL" },
    { B::function, { { C::flipHorizontal, F::flipHorizontal } }, { icon::flipAcross }, { 6, 0.5f, 0.25f }, "FLIP HORIZONTAL" },
    { B::function, { { C::copy, B::editor } }, { icon::copy }, { 8, 0.0f, 0.25f }, "COPY" },
    { B::function, { { C::paste, B::editor } }, { icon::paste }, { 8, 0.25f, 0.25f }, "PASTE", "(can paste from other ZARN)" },
    { B::function, { { C::openBrowser, B::editor } }, { icon::load, "Load" }, { 9, 0.0f, 0.5f }, "LOAD MORPH" },
    { B::function, { { C::saveMorph, B::editorOnAll } }, { icon::save, "Save" }, { 9, 0.5f, 0.5f }, "SAVE MORPH" },
    { B::function, { { C::undo, B::editor } }, { icon::undo, "Undo" }, { 0, 0.0f, 0.375f }, "UNDO", "", { .isShown = false } },
    { B::function, { { C::redo, B::editor } }, { icon::redo, "Redo" }, { 0, 0.625f, 0.375f }, "REDO", "", { .isShown = false } },
};
// clang-format on

}  // namespace

// The table is static, so the span and references to its rows stay valid, and a position in it is
// a button id.
std::span<const ToolButton> toolButtons() noexcept {
    return rows;
}

// Compares only the ids written in the table. Those that commandFor derives by adding to `left`,
// such as the one for switching a toggle off, are found only if some row lists them.
ToolButton::Command findToolCommand(int id) noexcept {
    for (const ToolButton& row : rows) {
        // Binds by position, so the names must follow the order of the members of Commands.
        const auto& [left, right, shift, alt] = row.commands;
        for (const ToolButton::Command& command : { left, right, shift, alt })
            if (command.id == id) return command;
    }
    return {};
}

CurveCaption ToolButton::curveCaption() const {
    // Undo and redo are functions too, but their rows switch the caption off.
    if (kind != function || !caption.isShown) return {};
    // "SIMPLIFY / ALT=FLAT SHAPES" becomes "SIMPLIFY", and a name without " / " stays whole. It is
    // cut before it is translated, so translations need the short name as their key.
    return { juce::translate(juce::String(name).upToFirstOccurrenceOf(" / ", false, false)),
             juce::translate(caption.withShift), juce::translate(caption.withPencil) };
}

// A toggle goes 0, 1, 0 and a cycle 0, 1, 2, 0. The other kinds go to 1 from any state, so a
// second click on a chosen tool leaves it pressed.
int ToolButton::nextState(int state) const noexcept {
    constexpr int cycleStates = 3;
    return kind == toggle ? 1 - state : kind == cycle ? (state + 1) % cycleStates : 1;
}

// Expects the state before the press. A toggle at 0 sends `left` and at 1 the id after it; a cycle
// at 2 wraps to state 0 and sends `left` again. The ids of such a row must therefore be
// consecutive in EditorCommand.
int ToolButton::commandFor(int state, juce::ModifierKeys keys) const noexcept {
    const auto& [left, right, shift, alt] = commands;
    if (kind == toggle) return left.id + state;
    if (kind == cycle) return left.id + nextState(state);
    // On a Mac a click with Ctrl counts as a popup click too. A right click on a row without a
    // `right` command falls through to Shift, Alt and finally `left`.
    if (right.id != 0 && keys.isPopupMenu()) return right.id;
    if (shift.id != 0 && keys.isShiftDown()) return shift.id;
    return alt.id != 0 && keys.isAltDown() ? alt.id : left.id;
}

// The id is used as an index without a check, so it must be that of an existing row.
KELO_SG_EDITOR_BUTTON::KELO_SG_EDITOR_BUTTON(int id)
    : button_id(id), row(rows[static_cast<std::size_t>(id)]), pressedColour(panelColour::pressed) {}

// ------------------------------------------------------------------------------------------------ the mouse

void KELO_SG_EDITOR_BUTTON::mouseEnter(const juce::MouseEvent&) {
    const bool isClipboard = row.commands.left.id == C::copy || row.commands.left.id == C::paste;
    // Set before the parent is told, so that isHovered() already gives the new answer when it
    // asks.
    hovered = true;
    // Functions with a caption, such as load and undo, are not round and send only buttonHover.
    if (row.isRound()) tellParent(*this, isClipboard ? C::clipboardEntered : C::functionEntered);
    tellParent(*this, C::buttonHover);
    repaint();
}

void KELO_SG_EDITOR_BUTTON::mouseExit(const juce::MouseEvent&) {
    hovered = false;
    tellParent(*this, C::buttonLeft);
    tellParent(*this, C::buttonHover);
    repaint();
}

void KELO_SG_EDITOR_BUTTON::mouseDown(const juce::MouseEvent& press) {
    // Has to be read before setState: for a toggle that is off, the new state would pick the
    // command for switching it off.
    const int command = row.commandFor(button_state, press.mods);
    setState(row.nextState(button_state));
    // Comes after setState, so the parent finds the new state and can still overrule it.
    tellParent(*this, command);
}

void KELO_SG_EDITOR_BUTTON::mouseUp(const juce::MouseEvent&) {
    // The other kinds keep their state; a tool is released by a setState(0) from outside.
    if (row.kind == B::steps || row.kind == B::function) setState(0);
}

// ------------------------------------------------------------------------------------------------ its look

juce::String KELO_SG_EDITOR_BUTTON::captionText() const {
    // Indexed by the state, so a cycle button must never be set to anything but 0, 1 or 2.
    constexpr const char* morphModes[] = { "OFF", "SMOOTH", "LINEAR" };
    if (row.kind == B::steps) return juce::String(button_value);
    if (row.kind == B::cycle) return juce::translate(morphModes[button_state]);
    // paint centres the icon when this is empty.
    return row.look.caption != nullptr ? juce::translate(row.look.caption) : juce::String();
}

void KELO_SG_EDITOR_BUTTON::paint(juce::Graphics& g) {
    auto body = getLocalBounds().toFloat().reduced(1.0f);
    // Limits the height to the width, so a disc as wide as the body is high fits: 40 by 50 becomes
    // 40 by 40, while 60 by 20 stays.
    if (row.isRound()) body = body.withSizeKeepingCentre(body.getWidth(), std::min(body.getWidth(), body.getHeight()));
    if (body.isEmpty()) return;
    // The third state of a cycle looks pressed as well.
    const bool isPressed = button_state != 0;
    const float height = body.getHeight();
    const juce::Colour fill = isPressed ? pressedColour : panelColour::button;
    const juce::Colour frame = isPressed ? pressedColour : juce::Colours::white.withAlpha(hovered ? 1.0f : 0.44f);
    const juce::Colour ink = isPressed ? panelColour::onPressed : juce::Colours::white;

    if (row.isRound()) {
        constexpr float leastForTwoRings = 18.0f;
        // The smaller disc lies on the larger one and leaves a double ring: a height of 20 gives
        // diameters of 20 and 17. Below 18 only the outer one is drawn.
        for (const float part : { 1.0f, 0.85f }) {
            if (part < 1.0f && height < leastForTwoRings) break;
            const auto disc = juce::Rectangle<float>(part * height, part * height).withCentre(body.getCentre());
            g.setColour(fill);
            g.fillEllipse(disc);
            // A pressed button's frame has the colour of its fill, so the inner ring needs the ink
            // to be seen.
            g.setColour(isPressed && part < 1.0f ? ink.withAlpha(0.3f) : frame);
            g.drawEllipse(disc.reduced(0.5f), 1.0f);
        }
    } else {
        // Half the height as the corner gives the cycle button round ends.
        const float corner = row.kind == B::cycle ? 0.5f * height : 0.0f;
        g.setColour(fill);
        g.fillRoundedRectangle(body, corner);
        g.setColour(frame);
        g.drawRoundedRectangle(body.reduced(0.5f), corner, 1.0f);
    }

    const juce::String caption = captionText();
    const float side = 0.6f * height;
    // Relies on the dice being the last sketches and in order: die3 gives 3 pips.
    if (row.look.sketch >= B::die1) {
        paintDie(g, body, row.look.sketch - B::die1 + 1);
    } else if (row.look.sketch != B::none) {
        paintSketch(g, body);
    } else if (row.look.icon != nullptr) {
        const auto square = juce::Rectangle<float>(side, side);
        // Beside a caption the icon keeps a margin of 0.2 of the height: at 50 it is 30 wide and
        // starts 10 from the left and the top.
        drawIcon(g, row.look.icon,
                 caption.isEmpty() ? square.withCentre(body.getCentre())
                                   : square.withPosition(body.getX() + 0.2f * height, body.getY() + 0.2f * height),
                 ink);
    }
    // In the smallest window captions take all the room there is, or they would be illegible.
    constexpr float leastTextHeight = 9.0f;
    // An empty caption has no lines; the quotient below is then infinite, min takes 9, and the
    // loop draws nothing.
    const auto lines = juce::StringArray::fromLines(caption);
    // One line at a height of 50 gets 18; at 20 it gets 9 instead of 7.2. Two lines at 16 get 7.2
    // each, as 9 would not fit.
    const float lineHeight = std::max((row.kind == B::cycle ? 0.42f : 0.36f) * height,
                                      std::min(leastTextHeight, 0.9f * height / static_cast<float>(lines.size())));
    const bool standsAlone = row.look.icon == nullptr;
    // The icon ends at 0.8 of the height, so the text starts just after it.
    auto place = standsAlone ? body : body.withTrimmedLeft(0.85f * height).withTrimmedRight(0.13f * height);
    // Draws two lines closer together than the full height would.
    if (lines.size() > 1) place = place.withSizeKeepingCentre(place.getWidth(), std::max(0.82f * height, lineHeight));
    g.setColour(ink);
    g.setFont(editorFont(FontRole::text, lineHeight));
    for (int i = 0; i < lines.size(); ++i) {
        const auto line =
            place.withHeight(place.getHeight() / static_cast<float>(lines.size()))
                .translated(0.0f, static_cast<float>(i) * place.getHeight() / static_cast<float>(lines.size()));
        // Text that is too wide is squeezed to 0.7 of its width at most before it is shortened.
        g.drawFittedText(lines[i], line.toNearestInt(),
                         standsAlone || lines.size() > 1 ? Justification::centred : Justification::centredRight, 1,
                         0.7f);
    }
}

// The die is half as high as the body, and its pips are painted in the colour of the button, as if
// they were holes.
void KELO_SG_EDITOR_BUTTON::paintDie(juce::Graphics& g, juce::Rectangle<float> body, int pips) const {
    const bool isPressed = button_state != 0;
    const float half = 0.25f * body.getHeight(), radius = 0.2f * half;
    // Pressed wins over the alternate look.
    const juce::Colour colour = isPressed        ? juce::Colours::black
                                : alternate_look ? panelColour::hint
                                                 : juce::Colours::white;
    g.setColour(colour.withAlpha(0.88f));
    g.fillRoundedRectangle(juce::Rectangle<float>(2.0f * half, 2.0f * half).withCentre(body.getCentre()), 0.38f * half);
    g.setColour(isPressed ? pressedColour : panelColour::button);
    constexpr struct {
        int x, y, from, to;  // a pip, drawn when the die shows `from` to `to`
    } places[] = { { 0, 0, 1, 1 }, { 0, 0, 3, 3 }, { -1, -1, 2, 4 }, { 1, 1, 2, 4 }, { 1, -1, 4, 4 }, { -1, 1, 4, 4 } };
    // Two pips are one diagonal, three add the centre and four add the other diagonal instead. The
    // centre has two entries because it shows for 1 and 3 but not for 2.
    for (const auto& place : places)
        if (pips >= place.from && pips <= place.to)
            g.fillEllipse(juce::Rectangle<float>(2.0f * radius, 2.0f * radius)
                              .withCentre(body.getCentre().translated(0.42f * static_cast<float>(place.x) * half,
                                                                      0.45f * static_cast<float>(place.y) * half)));
}

/// Ramps for the pencils, curves with their points for the functions that remove points.
void KELO_SG_EDITOR_BUTTON::paintSketch(juce::Graphics& g, juce::Rectangle<float> body) const {
    using Points = std::vector<juce::Point<float>>;
    // Points are fractions of the area with y pointing down, so 0.3 lies above 0.7.
    static const Points decay{ { 0.28f, 0.7f }, { 0.28f, 0.3f }, { 0.72f, 0.7f } },
        attack{ { 0.28f, 0.7f }, { 0.72f, 0.3f }, { 0.72f, 0.7f } },
        simple{ { 0.3f, 0.6f }, { 0.45f, 0.38f }, { 0.57f, 0.62f }, { 0.7f, 0.42f } },
        pair{ { 0.29f, 0.36f }, { 0.5f, 0.5f }, { 0.71f, 0.36f } };
    const B::Sketch sketch = row.look.sketch;
    // Any sketch not named here is drawn as `pair`, so a new one needs its own branch.
    const Points& shape = sketch == B::decay      ? decay
                          : sketch == B::attack   ? attack
                          : sketch == B::simplify ? simple
                                                  : pair;
    // Depends on the order of Sketch: the pencils' ramps come before `simplify`. The dice would
    // pass as well, but paint sends them to paintDie.
    const bool hasPoints = sketch >= B::simplify;
    const float height = body.getHeight(), dot = 0.045f * height;
    // Round buttons lie in wide cells; the sketch stays inside the disc.
    const auto place = hasPoints ? body.withSizeKeepingCentre(1.4f * height, height) : body;
    g.setColour(button_state != 0 ? panelColour::onPressed : hasPoints ? panelColour::hint : juce::Colours::lightgrey);
    // Optimize shows the same curve twice, the second 0.2 lower, so its first point lies at 0.36
    // and then at 0.56.
    for (int i = 0; i < (sketch == B::optimize ? 2 : 1); ++i) {
        juce::Path line;
        for (const juce::Point<float>& point : shape) {
            const auto at = place.getRelativePoint(point.x, point.y + 0.2f * static_cast<float>(i));
            // Compares addresses, so the loop must go by reference; with copies no point would be
            // the first and no sub-path would be started.
            if (&point == &shape.front())
                line.startNewSubPath(at);
            else
                line.lineTo(at);
            if (hasPoints) g.fillEllipse(juce::Rectangle<float>(2.0f * dot, 2.0f * dot).withCentre(at));
        }
        // The line grows with the button only above a height of 30, where 0.04 of it exceeds 1.2.
        g.strokePath(line, juce::PathStrokeType(std::max(1.2f, 0.04f * height)));
    }
}

}  // namespace tovex

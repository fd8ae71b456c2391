/*
 * Fades help texts in and out in a panel, and draws the button that switches help on and off.
 * set_Current_Help only stores the text and its number, then wakes the frame ticks; frame moves
 * the fades on and asks for repaints until nothing changes. paint mixes the old and the new text
 * by those fades and wakes the ticks if a fade is unfinished. The button doesn't touch the panel
 * but tells its parent.
 */
#include "gui/widgets/help_panel.h"

#include "gui/widgets/help_lines.h"
#include "gui/window/editor_command.h"
#include "gui/window/look.h"
#include "gui/window/on_screen.h"

namespace tovex {
namespace {

void drawQuestionMark(juce::Graphics& g, juce::Rectangle<float> square, float stroke) {
    const float size = square.getWidth();
    g.drawEllipse(square.reduced(size * 0.17f), stroke * size);
    g.setFont(editorFont(FontRole::caption, size * 0.52f));
    g.drawText("?", square, juce::Justification::centred, false);
}

}  // namespace

KELO_HELP::KELO_HELP() : ticks([this](float seconds) { frame(seconds); }) {
    setOpaque(true);
}

void KELO_HELP::set_Current_Help(const juce::String& newText, int index) {
    if (!enabled && !plainMode) return;
    // The first request after a pause forgets the current number. Of the requests 5, 5, -1, 5, the
    // second changes nothing, the third hides the text and the last shows it anew.
    if (index >= 0 && requestedIndex < 0) currentIndex = -1;
    if (index < 0) {
        // The text itself stays, so that it can fade out.
        hasText = false;
    } else if (index != currentIndex) {
        currentIndex = index;
        previousText = std::exchange(text, newText);
        if (!plainMode && newText.length() > 2 && !newText.endsWithChar('.')) text += ".";
        change.value = 0.0f;
        hasText = true;
    }
    requestedIndex = index;
    ticks.wake();
}

void KELO_HELP::frame(float seconds) {
    if (!isSeen(*this)) return ticks.sleep();  // paint wakes it again
    // The single | makes each fade take its step. With || the first one still moving would hold up
    // those behind it.
    const bool fades = change.step(true, seconds) | (!plainMode && badge.step(true, seconds)) |
                       visibility.step(hasText && isWanted, seconds);
    if (fades)
        repaint();
    else
        ticks.sleep();
}

void KELO_HELP::paint(juce::Graphics& g) {
    const bool hasBadge = !plainMode && badge.value < 1.0f;
    const float wanted = hasText && isWanted ? 1.0f : 0.0f;
    // The ticks may have gone to sleep in the middle of a fade while the panel was out of sight,
    // so painting starts them again.
    if (hasBadge || change.value < 1.0f || visibility.value != wanted) ticks.wake();
    g.fillAll(panelColour::screen);
    const auto area = getLocalBounds().toFloat();
    if (hasBadge) {
        const auto colour = badge.value < (enabled ? 0.15f : 0.035f) ? juce::Colours::white : juce::Colour(0xff949494);
        g.setColour(colour.withMultipliedAlpha(1.0f - badge.value));
        drawQuestionMark(g, area.withWidth(area.getHeight()), 0.07f * (1.0f - 0.99f * badge.value));
    }
    g.setFont(editorFont(FontRole::text, juce::jlimit(0.1f, 10000.0f, 0.36f * area.getHeight())));
    const auto write = [&](const juce::String& words, float level) {
        if (level <= 0.0f) return;
        g.setColour(juce::Colours::white.withAlpha(level));
        g.drawFittedText(words, getLocalBounds().reduced(getHeight() / 5, 0), juce::Justification::centred, 2, 0.8f);
    };
    // At a change of 0.25 and full visibility the old text has a level of 0.75 and the new one
    // 0.25.
    write(previousText, (1.0f - change.value) * visibility.value);
    write(text, change.value * visibility.value);
}

void KELO_HELP::mouseDown(const juce::MouseEvent&) {
    if (!plainMode) return;
    // Only the wish is switched. The text is kept, and frame fades it towards the new state.
    isWanted = !isWanted;
    ticks.wake();
}

void KELO_HELP_SHOW::paint(juce::Graphics& g) {
    g.fillAll(on ? panelColour::menuHighlight : panelColour::screen);
    const auto lit = juce::Colour(on ? 0xfff8f8f8 : 0xff949494), resting = juce::Colour(on ? 0xffd3d3d3 : 0xff6a6d70);
    g.setColour(hovered ? lit : resting);
    drawQuestionMark(g,
                     getLocalBounds().toFloat().withSizeKeepingCentre(static_cast<float>(getWidth()),
                                                                      static_cast<float>(getWidth())),
                     0.07f);
    g.setColour(panelColour::hairline);
    // Only the right side of this frame is visible. At a width of 30 and a height of 40 its right
    // line is at x = 29, while the left and top lines are at -1 and the bottom line at 40, all
    // outside.
    g.drawRect(-1, -1, getWidth() + 1, getHeight() + 2);
}

void KELO_HELP_SHOW::mouseEnter(const juce::MouseEvent&) {
    hovered = true;
    repaint();
    showHelpLine(*this, HelpLine::help);
}
void KELO_HELP_SHOW::mouseExit(const juce::MouseEvent&) {
    hovered = false;
    repaint();
    showHelpLine(*this, HelpLine::none);
}
void KELO_HELP_SHOW::mouseDown(const juce::MouseEvent&) {
    on = !on;
    // The new state appears in its resting colour until the pointer enters again.
    hovered = false;
    repaint();
    tellParent(*this, on ? EditorCommand::helpOpened : EditorCommand::helpClosed);
}

}  // namespace tovex

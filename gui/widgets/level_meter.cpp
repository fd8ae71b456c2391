/*
 * Turns stereo peaks into two bars, a red clip tint and, on hover or when expanded, a decibel
 * scale with held readings. New levels feed the ballistics and wake the ticks; each frame then
 * advances ballistics and hover fade, and repaints only if the rounded look differs from the one
 * last painted. The ticks sleep once all has settled or the meter is out of sight, so levels,
 * paint and the mouse have to wake them again.
 */
#include "gui/widgets/level_meter.h"

#include "gui/widgets/help_lines.h"
#include "gui/window/editor_command.h"
#include "gui/window/look.h"
#include "gui/window/on_screen.h"

#include <algorithm>
#include <cmath>

namespace tovex {
namespace {

constexpr float margin = 0.7f;  // pixels around a bar
constexpr float silenceDb = -60.0f;

float decibels(float gain) {
    // The logarithm has no finite value at 0, so a gain of 0 or less becomes -200, far below
    // silence. A gain of 0.5 gives about -6.0.
    return gain > 0.0f ? 20.0f * std::log10(gain) : -200.0f;
}

juce::String reading(float db) {
    return db <= silenceDb ? juce::String("-inf.") : juce::String(db, 1) + " dB";
}

}  // namespace

void MeterBallistics::deliver(float left, float right) noexcept {
    const float peaks[] = { left, right };
    // A report can only raise a level, so of several reports between two frames the loudest
    // counts; the fall is left to step().
    for (std::size_t i = 0; i < sides.size(); ++i)
        if (peaks[i] > sides[i].level) sides[i].level = std::min(peaks[i], 1.0f);
}

void MeterBallistics::step(float seconds) noexcept {
    for (Side& side : sides) {
        side.clip = std::max(0.0f, side.clip - 0.5f * seconds);
        side.level = std::max(0.0f, side.level - 0.2f * seconds);
        // The bar cannot drop below the level, which loses only 0.2 per second, so from full scale
        // it takes five seconds to empty.
        side.display = std::max(side.level, side.display - 0.66f * seconds);
        // This comes after the lamp's own fall above, so the lamp stays at 1 for as long as the
        // bar is above 0.99.
        if (side.display > 0.99f) side.clip = 1.0f;
        const float db = decibels(side.display);
        if (db > side.peakDb) {
            side.peakDb = db;
            hold = 1.0f;
        }
        // The hold is shared, so a new peak on either side keeps both readings. It runs down once
        // per side, 1.6 per second in all, and thus lasts about 0.6 seconds. After that each
        // reading follows its bar.
        hold = std::max(0.0f, hold - 0.8f * seconds);
        if (hold == 0.0f) side.peakDb = db;
    }
}

bool MeterBallistics::isAtRest() const noexcept {
    // Comparing with exactly 0 works because step() clamps both values there.
    return std::ranges::all_of(
        sides, [](const Side& side) { return side.display == 0.0f && side.clip == 0.0f && side.peakDb <= silenceDb; });
}

KELO_VUMETER::KELO_VUMETER(int newChannel) : channel(newChannel), ticks([this](float seconds) { frame(seconds); }) {
    setOpaque(true);
}

void KELO_VUMETER::setLevels(float left, float right) {
    meter.deliver(left, right);
    // Delivering changes only the level, while the test for rest looks at the bar, so the new
    // peaks must be tested themselves to wake a resting meter.
    if (!meter.isAtRest() || left > 0.0f || right > 0.0f) ticks.wake();
}

void KELO_VUMETER::setHostStopped(bool stopped) {
    if (std::exchange(hostStopped, stopped) != stopped) repaint();
}

void KELO_VUMETER::frame(float seconds) {
    if (!isSeen(*this)) {
        meter = {};            // what is loud meanwhile has passed when it is seen again
        return ticks.sleep();  // paint wakes it again
    }
    meter.step(seconds);
    hover.step(hovered, seconds);
    if (look() != painted) repaint();
    if (isAtRest()) ticks.sleep();
}

bool KELO_VUMETER::isAtRest() const {
    return meter.isAtRest() && hover.value == (hovered ? 1.0f : 0.0f);
}

KELO_VUMETER::Look KELO_VUMETER::look() const {
    // Bar lengths are compared in physical pixels. At width 200 and scale 2, a bar going from 0.5
    // to 0.501 stays at 200 pixels and costs no repaint. Without a peer the platform's factor
    // counts as 1.
    const float scale = juce::Component::getApproximateScaleFactorForComponent(this) *
                        (getPeer() != nullptr ? static_cast<float>(getPeer()->getPlatformScaleFactor()) : 1.0f);
    const auto steps = [](float level) { return juce::roundToInt(level * 255.0f); };
    Look now;
    now.readings = expanded ? 255 : steps(hover.value);
    for (std::size_t i = 0; i < meter.sides.size(); ++i) {
        const auto& side = meter.sides[i];
        now.barPixels[i] = juce::roundToInt(static_cast<float>(getWidth()) * scale * side.display);
        now.clip[i] = steps(side.clip);
        // While no reading is visible this stays 0, so a moving peak alone causes no repaint. The
        // clamp does the same for everything that reads as "-inf.".
        if (now.readings > 0) now.peakTenthDb[i] = juce::roundToInt(std::max(side.peakDb, silenceDb) * 10.0f);
    }
    return now;
}

void KELO_VUMETER::paint(juce::Graphics& g) {
    if (!isAtRest()) ticks.wake();  // also after a time out of sight, since the song may have ended
    // Recorded here and not in frame(), so that repaints with another cause count as well.
    painted = look();
    g.fillAll(panelColour::screen);
    const auto area = getLocalBounds().toFloat();
    const float readings = expanded ? 1.0f : hover.value;
    const auto rest = juce::Colour(0x4de0e0e0).interpolatedWith(juce::Colour(0x73e0e0e0), readings);
    for (std::size_t i = 0; i < meter.sides.size(); ++i) {
        const auto half =
            i == 0 ? area.withTrimmedBottom(area.getHeight() / 2) : area.withTrimmedTop(area.getHeight() / 2);
        const auto bar = half.reduced(margin);
        g.setColour(rest.interpolatedWith(juce::Colours::red.withAlpha(0.8f), meter.sides[i].clip));
        g.fillRect(bar.withWidth(bar.getWidth() * meter.sides[i].display));
    }
    if (readings > 0.0f) paintScale(g, readings);
    g.setColour(panelColour::hairline);
    g.fillRect(0, getHeight() - 1, getWidth(), 1);
    if (!hostStopped) return;
    g.setColour(juce::Colours::white.withAlpha(0.64f));
    g.setFont(editorFont(FontRole::text, std::min(16.0f, area.getHeight() * 0.75f)));
    g.drawFittedText("BYPASS (Host Stopped)", getLocalBounds().reduced(2), juce::Justification::centred, 1, 0.5f);
}

void KELO_VUMETER::paintScale(juce::Graphics& g, float readings) const {
    const auto area = getLocalBounds().reduced(3, 1).toFloat();
    const float height = area.getHeight(), lineHeight = 0.48f * height;
    const juce::Font font = editorFont(FontRole::text, lineHeight), small = font.withHeight(0.8f * lineHeight);
    // Measured from a sample text, so the room does not shift as the digits change.
    const auto readingRoom = area.withLeft(area.getRight() - widthOf("-00.0 dB", font));
    if (getWidth() >= 3 * getHeight()) {
        constexpr float apart = 4.0f;  // pixels: lines that are closer merge into grey
        g.setFont(small);
        float lastLine = area.getRight(), lastLabel = readingRoom.getX();
        for (int db = 3; db <= 45; db += 3) {
            // The line stands where a bar of that level ends: -6 dB is a gain of 0.501, about half
            // the width.
            const float x = static_cast<float>(getWidth()) * std::pow(10.0f, static_cast<float>(-db) / 20.0f);
            // Each gap between lines is about 0.71 times the one before, so once two lines come
            // too close, the later ones would too.
            if (lastLine - x < apart) break;
            lastLine = x;
            g.setColour(juce::Colours::white.withAlpha(0.3f * readings));
            g.fillRect(x, 0.0f, 1.0f, height + 2.0f);
            const auto text = "-" + juce::String(db) + "dB";
            const juce::Rectangle<float> place(x + 3.0f, area.getY(), widthOf(text, small) + 1.0f, lineHeight);
            // The loop runs from right to left, so a label has to end before the one drawn last,
            // or before the reading. A label that is left out keeps its line and does not move
            // that limit.
            if (db > 21 || db == 15 || db == 18 || place.getRight() > lastLabel) continue;
            g.setColour(juce::Colours::white.withAlpha(0.7f * readings));
            g.drawText(text, place, juce::Justification::centredLeft, false);
            lastLabel = x;
        }
    }
    g.setColour(panelColour::text.withAlpha(readings));
    g.setFont(font);
    for (std::size_t i = 0; i < meter.sides.size(); ++i)
        g.drawText(reading(meter.sides[i].peakDb),
                   i == 0 ? readingRoom.withHeight(lineHeight) : readingRoom.withTrimmedTop(height - lineHeight),
                   juce::Justification::centredRight, false);
}

void KELO_VUMETER::mouseEnter(const juce::MouseEvent&) {
    hovered = true;
    ticks.wake();
    showHelpLine(*this, channel == input ? HelpLine::inputMeter : HelpLine::outputMeter);
}
void KELO_VUMETER::mouseExit(const juce::MouseEvent&) {
    hovered = false;
    ticks.wake();
    showHelpLine(*this, HelpLine::none);
}
void KELO_VUMETER::mouseDown(const juce::MouseEvent&) {
    tellParent(*this, channel == input ? EditorCommand::inputMeter : EditorCommand::outputMeter);
}

}  // namespace tovex

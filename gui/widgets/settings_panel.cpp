/*
 * Shows the preferences as a grid of switches over a gear cut off by the lower edge, and draws the
 * gear button that opens and closes the panel. Each switch has its preference's index as id, so a
 * click comes back as that number and goes on as a SetPreference. Only switching on the export
 * folder takes a detour, through a file chooser. Panel and button have ticks of their own, for the
 * opening turn and for the turning under the pointer.
 */
#include "gui/widgets/settings_panel.h"

#include "engine/chain/messages/panel_messages.h"
#include "gui/widgets/help_lines.h"
#include "gui/window/editor_command.h"
#include "gui/window/look.h"
#include "gui/window/on_screen.h"

#include <cmath>
#include <numbers>

namespace tovex {
namespace {

constexpr float pi = std::numbers::pi_v<float>;

/// Ten teeth on a disc with a hole. `phase` turns it by teeth.
void drawGear(juce::Graphics& g, juce::Point<float> centre, float body, float teethRadius, float phase,
              juce::Colour colour, juce::Colour hole) {
    juce::Path gear;
    gear.addCentredArc(centre.x, centre.y, body, body, 0.0f, 0.0f, 2.0f * pi, true);
    juce::Path tooth;
    tooth.addQuadrilateral(-12.0f, -10.0f, 12.0f, -10.0f, 20.0f, 10.0f, -20.0f, 10.0f);
    for (int k = 0; k < 10; ++k) {
        // Teeth are pi/5 apart and the phase counts half, so a phase of 2 moves the gear by one
        // whole tooth and looks the same as 0.
        const float angle = (static_cast<float>(k) + 0.5f * phase) * pi / 5.0f;
        // The tooth is built around the origin with its narrow side up, while angle 0 points
        // right. The extra quarter turn brings the narrow side outward.
        gear.addPath(tooth, juce::AffineTransform::scale(0.01171f * body)
                                .rotated(angle + pi / 2.0f)
                                .translated(centre + juce::Point(std::cos(angle), std::sin(angle)) * teethRadius));
    }
    g.setColour(colour);
    g.fillPath(gear);
    // The hole is painted over the disc, not cut out, so the caller has to pass the colour of its
    // background.
    g.setColour(hole);
    g.fillEllipse(juce::Rectangle<float>(1.36f * body, 1.36f * body).withCentre(centre));
}

}  // namespace

KELO_SETTINGS::KELO_SETTINGS(EditorContext& window)
    : context(window), ticks([this](float seconds) { frame(seconds); }) {
    setOpaque(true);
    for (int i = 0; i < Preference::count; ++i) {
        const auto index = static_cast<std::size_t>(i);
        auto& option = options[index];
        option = std::make_unique<ToggleSelector>(i);
        const PreferenceRow& row = preferenceRows()[index];
        option->add_selection(row.label);
        option->helpLine = helpLineOf(i);
        option->state = context.preferences[index];
        // A negative row means no place in the grid. The switch is still created, so that options
        // can be indexed by preference, but it stays hidden.
        if (row.cell.row >= 0)
            addAndMakeVisible(*option);
        else
            addChildComponent(*option);
    }
}

void KELO_SETTINGS::open() {
    openLevel = 0.0f;
    ticks.wake();
}

void KELO_SETTINGS::frame(float seconds) {
    // The speed falls from 0.5 per second to 0.02 near the end but never to 0, so the end is
    // reached, after about 6.7 seconds. The clamp makes the comparison with 1 below exact.
    openLevel = std::min(1.0f, openLevel + (0.5f - 0.48f * openLevel) * seconds);
    if (openLevel == 1.0f) ticks.sleep();
    repaint();
}

void KELO_SETTINGS::handleCommandMessage(int command) {
    if (command < 0 || command >= Preference::count) return;
    // The switch has flipped before it sends its id, so this is the new state.
    const bool on = options[static_cast<std::size_t>(command)]->state;
    if (command != Preference::exportFolder || !on) return send(command, on);
    const auto desktop = juce::File::getSpecialLocation(juce::File::userDesktopDirectory);
    context.prompts.chooseFiles(*this, { .title = "Set export directory", .folder = desktop, .isFolderWanted = true },
                                [this](const juce::Array<juce::File>& chosen) {
                                    // A cancelled choice is tested for first. The preference is
                                    // then still sent as on, but with an empty folder.
                                    const bool isFolder = !chosen.isEmpty() && chosen[0].isDirectory();
                                    send(Preference::exportFolder, true,
                                         isFolder ? chosen[0].getFullPathName() : juce::String());
                                });
}

void KELO_SETTINGS::send(int index, bool on, const juce::String& folder) {
    post({ command::SetPreference{ .preference = index, .isOn = on }, CommandText(folder.toRawUTF8()) });
}

void KELO_SETTINGS::resized() {
    const auto part = [](double share, int whole) { return juce::roundToInt(share * whole); };
    const int width = getWidth(), height = getHeight();
    for (std::size_t i = 0; i < options.size(); ++i) {
        // At 800 by 100, column 2 of row 1 lands at x 352 and y 30, 136 wide and 40 high. The row
        // step is rounded before it is multiplied, so rows stay evenly spaced.
        const auto& place = preferenceRows()[i].cell;
        if (place.row >= 0)
            options[i]->setBounds(part(0.1 + 0.17 * place.column, width),
                                  part(0.01, height) + place.row * part(0.29, height), part(0.17, width),
                                  part(0.4, height));
    }
}

void KELO_SETTINGS::paint(juce::Graphics& g) {
    const float height = static_cast<float>(getHeight());
    g.fillAll(panelColour::screen);
    // The root makes the turn start fast and settle slowly: at a level of 0.25 half of it is done.
    // The full phase of 7 is three and a half teeth.
    drawGear(g, { 0.21f * height, 0.95f * height }, 0.69f * height, 0.759f * height, 7.0f * std::sqrt(openLevel),
             juce::Colour(0xff4a4d50), panelColour::screen);
    g.setColour(panelColour::hairline);
    // The left and top edges fall outside the component, so only the right and bottom lines show.
    g.drawRect(-1, -1, getWidth() + 1, getHeight() + 1);
}

// ------------------------------------------------------------------------------------------------ the button

KELO_PREFERENCE_SHOW::KELO_PREFERENCE_SHOW()
    : ticks([this](float seconds) {
          if (!isSeen(*this)) return ticks.sleep();  // paint wakes it again
          // Wrapping at 2 goes unseen, since that is exactly one tooth. The gear moves by one and
          // a quarter teeth per second.
          gearPhase = std::fmod(gearPhase + 2.5f * seconds, 2.0f);
          repaint();
      }) {
    setOpaque(true);
}

void KELO_PREFERENCE_SHOW::paint(juce::Graphics& g) {
    if (hovered) ticks.wake();
    const float width = static_cast<float>(getWidth());
    const auto ground = open ? panelColour::menuHighlight : panelColour::screen;
    const auto lit = juce::Colour(open ? 0xfff8f8f8 : 0xff949494),
               resting = juce::Colour(open ? 0xffd3d3d3 : 0xff6a6d70);
    g.fillAll(ground);
    drawGear(g, getLocalBounds().toFloat().getCentre(), 0.3f * width, 0.33f * width, gearPhase, hovered ? lit : resting,
             ground);
    g.setColour(panelColour::hairline);
    // One taller than in the panel, which pushes the bottom line out of sight too and leaves only
    // the right one.
    g.drawRect(-1, -1, getWidth() + 1, getHeight() + 2);
}

void KELO_PREFERENCE_SHOW::mouseEnter(const juce::MouseEvent&) {
    hovered = true;
    repaint();
    ticks.wake();
    showHelpLine(*this, HelpLine::settings);
}
void KELO_PREFERENCE_SHOW::mouseExit(const juce::MouseEvent&) {
    hovered = false;
    repaint();
    ticks.sleep();
    showHelpLine(*this, HelpLine::none);
}
void KELO_PREFERENCE_SHOW::mouseDown(const juce::MouseEvent&) {
    open = !open;
    // The gear takes its resting colour until the pointer enters again.
    hovered = false;
    repaint();
    tellParent(*this, open ? EditorCommand::settingsOpened : EditorCommand::settingsClosed);
}

}  // namespace tovex

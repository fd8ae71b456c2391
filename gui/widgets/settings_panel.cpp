#include "gui/widgets/settings_panel.h"

#include "engine/chain/messages/panel_messages.h"
#include "gui/window/editor_command.h"
#include "gui/window/look.h"
#include "gui/window/on_screen.h"

#include <cmath>
#include <numbers>

namespace tovex {
namespace {

constexpr float pi = std::numbers::pi_v<float>;

struct OptionRow {
    const char* label;
    int row = -1, column = -1;  // -1: kept in its file, never offered
};

// clang-format off
constexpr OptionRow optionRows[] = {  // by Preference
    { "ESC Exits Editor" },
    { "Fastest Anim." },
    { "MIDI to Note", 0, 2 },
    { "OBS MouseClick" },
    { "MIDI Preset Load", 2, 2 },
    { "FULL OpenGL" },
    { "OpenGL Active" },
    { "MouseWheel (MW)", 0, 1 },
    { "Latency Compensate" },
    { "Waveform Graphic" },
    { "Mouse Hide", 1, 3 },
    { "Custom Export Path" },
    { "Glowing Point", 1, 0 },
    { "Fast Animation", 0, 0 },
    { "Half Glowing", 2, 0 },
    { "Auto Optimize", 0, 3 },
    { "MW Invert Zoom", 1, 1 },
    { "Show Routing" },
    { "Contrast Labels", 0, 4 },
    { "R.Click Knob Menu", 2, 3 },
    { "NOTE to Host" },
    { "MIDI Out(7/77)" },
    { "MW Quick Zoom Edit" },
    { "Reveal After Rec" },
};
// clang-format on
static_assert(std::size(optionRows) == Preference::count);

/// Ten teeth on a disc with a hole. `phase` turns it by teeth.
void drawGear(juce::Graphics& g, juce::Point<float> centre, float body, float teethRadius, float phase,
              juce::Colour colour, juce::Colour hole) {
    juce::Path gear;
    gear.addCentredArc(centre.x, centre.y, body, body, 0.0f, 0.0f, 2.0f * pi, true);
    juce::Path tooth;
    tooth.addQuadrilateral(-12.0f, -10.0f, 12.0f, -10.0f, 20.0f, 10.0f, -20.0f, 10.0f);
    for (int k = 0; k < 10; ++k) {
        const float angle = (static_cast<float>(k) + 0.5f * phase) * pi / 5.0f;
        gear.addPath(tooth, juce::AffineTransform::scale(0.01171f * body)
                                .rotated(angle + pi / 2.0f)
                                .translated(centre + juce::Point(std::cos(angle), std::sin(angle)) * teethRadius));
    }
    g.setColour(colour);
    g.fillPath(gear);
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
        option->add_selection(optionRows[index].label);
        option->helpIndex = i;
        option->state = context.preferences[index];
        if (optionRows[index].row >= 0)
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
    openLevel = std::min(1.0f, openLevel + (5.0f - 4.8f * openLevel) * seconds);
    if (openLevel == 1.0f) ticks.sleep();
    repaint();
}

void KELO_SETTINGS::handleCommandMessage(int command) {
    if (command < 0 || command >= Preference::count) return;
    const bool on = options[static_cast<std::size_t>(command)]->state;
    if (command != Preference::exportFolder || !on) return send(command, on);
    const auto desktop = juce::File::getSpecialLocation(juce::File::userDesktopDirectory);
    context.prompts.chooseFiles(*this, { .title = "Set export directory", .folder = desktop, .isFolderWanted = true },
                                [this](const juce::Array<juce::File>& chosen) {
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
        const OptionRow& place = optionRows[i];
        if (place.row >= 0)
            options[i]->setBounds(part(0.1 + 0.17 * place.column, width),
                                  part(0.01, height) + place.row * part(0.29, height), part(0.17, width),
                                  part(0.4, height));
    }
}

void KELO_SETTINGS::paint(juce::Graphics& g) {
    const float height = static_cast<float>(getHeight());
    g.fillAll(panelColour::screen);
    drawGear(g, { 0.21f * height, 0.95f * height }, 0.69f * height, 0.759f * height, 7.0f * std::sqrt(openLevel),
             juce::Colour(0xff4a4d50), panelColour::screen);
    g.setColour(panelColour::hairline);
    g.drawRect(-1, -1, getWidth() + 1, getHeight() + 1);
}

// ------------------------------------------------------------------------------------------------ the button

KELO_PREFERENCE_SHOW::KELO_PREFERENCE_SHOW()
    : ticks([this](float seconds) {
          if (!isSeen(*this)) return ticks.sleep();  // paint wakes it again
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
    g.drawRect(-1, -1, getWidth() + 1, getHeight() + 2);
}

void KELO_PREFERENCE_SHOW::mouseEnter(const juce::MouseEvent&) {
    constexpr int line = 36;
    hovered = true;
    repaint();
    ticks.wake();
    showHelpLine(*this, line);
}
void KELO_PREFERENCE_SHOW::mouseExit(const juce::MouseEvent&) {
    hovered = false;
    repaint();
    ticks.sleep();
    showHelpLine(*this, noHelpLine);
}
void KELO_PREFERENCE_SHOW::mouseDown(const juce::MouseEvent&) {
    open = !open;
    hovered = false;
    repaint();
    tellParent(*this, open ? EditorCommand::settingsOpened : EditorCommand::settingsClosed);
}

}  // namespace tovex

/*
 * Paints the passing layers over the face: the MIDI learn view, the message for a dragged file,
 * the help line and the about box. Each of the four public functions draws nothing at a level of 0
 * and otherwise fades with it, so a caller can call them in every frame. The learn view keeps its
 * tint image in the Learning it is given; the others hold nothing between calls. Lengths derive
 * from the canvas size, so the layers grow with the window.
 */
#include "gui/face/overlays.h"

#include "gui/face/colours.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <cmath>
#include <numbers>

namespace tovex::face {

namespace {

constexpr float pi = std::numbers::pi_v<float>;

bool canBeLearnt(const FFX_Element& element) noexcept {
    return isKnob(element) || isButtons(element);
}

/// Blue wherever nothing can be learnt.
juce::Image makeLearningTint(const Model& model, Point size) {
    const int width = static_cast<int>(std::ceil(size.x)), height = static_cast<int>(std::ceil(size.y));
    // A mask: 0 where nothing can be learnt, 255 inside a control, and values between along the
    // smoothed edges.
    juce::Image holes(juce::Image::SingleChannel, width, height, true);
    {
        // In a block of its own, so that the drawing is finished before the pixels are read.
        juce::Graphics g(holes);
        g.setColour(juce::Colours::white);
        for (int i = 0; i < model.size(); ++i) {
            const FFX_Element* const element = model.visible(i);
            if (element == nullptr) continue;
            if (isKnob(*element)) g.fillEllipse(discOf(*element, rimRadius, size));
            if (!isButtons(*element)) continue;
            for (const Area& button : buttonsOf(*element, size)) {
                const Key key = keyOf(*element, button);
                g.fillRoundedRectangle(key.area, key.corner);
            }
        }
    }
    // Not cleared, since the loop below writes each pixel.
    juce::Image tint(juce::Image::ARGB, width, height, false);
    const juce::Image::BitmapData from(holes, juce::Image::BitmapData::readOnly);
    const juce::Image::BitmapData to(tint, juce::Image::BitmapData::writeOnly);
    // The mask turned round into opacity: 0 gives solid blue, 255 nothing, and an edge of 64 gives
    // 191. The premultiplied colours are worked out once here instead of for each pixel.
    juce::PixelARGB blues[256];
    for (int i = 0; i < 256; ++i)
        blues[i] = juce::Colour(0xff6363ff).withAlpha(static_cast<juce::uint8>(255 - i)).getPixelARGB();
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            *reinterpret_cast<juce::PixelARGB*>(to.getPixelPointer(x, y)) = blues[*from.getPixelPointer(x, y)];
    return tint;
}

void paintWords(const Canvas& canvas, FontRole role, const juce::String& text, Point middle, float height,
                juce::Colour colour) {
    write(canvas, { text, Area(0.95f * canvas.size.x, height).withCentre(middle), height }, role, colour);
}

void paintSocket(const Canvas& canvas, float alpha) {
    juce::Graphics& g = canvas.g;
    const float diameter = 0.514f * canvas.size.y;
    const Point middle = 0.5f * canvas.size;
    g.setColour(juce::Colours::white.withAlpha(alpha));
    g.drawEllipse(Area(diameter, diameter).withCentre(middle), 0.1f * diameter);
    for (int pin = 0; pin < 5; ++pin) {
        // Steps of 45 degrees from 0 to 180. As y grows downwards, the pins lie in the lower half,
        // opposite the notch.
        const float angle = static_cast<float>(pin) * 0.25f * pi;
        const Point at = middle + Point(std::cos(angle), std::sin(angle)) * (0.325f * diameter);
        g.fillEllipse(Area(0.14f * diameter, 0.14f * diameter).withCentre(at));
    }
    constexpr float notch = 0.0777f;
    // -0.5 + 1.38 * 0.0777 is about -0.39, which puts the notch just inside the top of the ring.
    g.fillRect(Area(0.197f * diameter, notch * diameter)
                   .withCentre({ middle.x, middle.y + (-0.5f + 1.38f * notch) * diameter }));
}

struct Format {
    juce::AudioProcessor::WrapperType type;
    const char *name, *trademark;
};
constexpr const char* steinberg = "VST and VST3 are trademarks of Steinberg Media Technologies GmbH.";
constexpr const char* apple = "Audio Unit is a trademark of Apple, Inc.";
// Looked up by how the plug-in was loaded. A type without a row gets neither a name nor a
// trademark line in the about box.
constexpr Format formats[] = {
    { juce::AudioProcessor::wrapperType_VST, "VST", steinberg },
    { juce::AudioProcessor::wrapperType_VST3, "VST3", steinberg },
    { juce::AudioProcessor::wrapperType_AudioUnit, "Audio Unit", apple },
    { juce::AudioProcessor::wrapperType_AudioUnitv3, "Audio Unit", apple },
    { juce::AudioProcessor::wrapperType_AAX, "AAX",
      "AAX is a trademark or registered trademark of Avid Technology, Inc. or its subsidiaries in the United States "
      "and/or "
      "other countries." },
    { juce::AudioProcessor::wrapperType_Standalone, "Standalone", "Standalone version for testing purposes." },
    { juce::AudioProcessor::wrapperType_Unity, "Unity",
      "Unity, Unity logos, and other Unity trademarks are trademarks or registered trademarks." },
};

}  // namespace

void paintLearning(const Canvas& canvas, const Model& model, Learning& learning, int hovered) {
    juce::Graphics& g = canvas.g;
    // Without its sign the sine peaks twice in a full turn of the phase, so the pulse repeats
    // every pi.
    const float level = learning.level, pulse = std::min(1.0f, std::abs(std::sin(learning.phase)));
    const float corner = 0.0037f * canvas.size.y;
    if (level <= 0.0f) return;

    // Kept for later frames. It depends on the size and on which controls are visible, and nothing
    // here compares them, so whoever changes either has to reset the tint.
    if (!learning.tint.isValid()) learning.tint = makeLearningTint(model, canvas.size);
    // While a control waits, the tint swings between 0 and 0.55; otherwise it rests at 0.55 *
    // 0.37, about 0.2, at full level.
    g.setOpacity(0.55f * (learning.waiting >= 0 ? pulse : 0.37f * level));
    g.drawImageAt(learning.tint, 0, 0);

    // A fill of {} is transparent, so the control under the mouse gets a frame alone.
    if (const FFX_Element* element = model.visible(hovered); element != nullptr && canBeLearnt(*element))
        paintCover(canvas, *element, { {}, juce::Colours::white.withAlpha(0.777f), 0.017f * canvas.size.y });
    if (learning.phase > 0.0f) paintSocket(canvas, pulse);

    for (const MIDIMAP_Structure& entry : learning.map) {
        // A controller may be mapped to a parameter without a visible control; such entries are
        // passed over.
        const FFX_Element* const element = model.visible(model.findByHostParam(entry.MIDIMAP_HOST_POS));
        if (element == nullptr || !canBeLearnt(*element)) continue;
        paintCover(canvas, *element,
                   { juce::Colours::blue.withAlpha(0.7f * level), juce::Colours::white.withAlpha(level), corner });
        paintWords(canvas, FontRole::text, controllerText(entry.MIDIMAP_CC, entry.MIDIMAP_CH),
                   placeOf(*element, canvas.size).getCentre(), 0.037f * canvas.size.y,
                   juce::Colours::white.withAlpha(level));
    }
    // After the mapped ones, so that a control that has a controller and waits for another shows
    // the waiting cover on top.
    if (const FFX_Element* element = model.visible(learning.waiting); element != nullptr && canBeLearnt(*element))
        paintCover(canvas, *element,
                   { juce::Colours::lightblue.withAlpha(0.5f * pulse + 0.37f), juce::Colours::white.withAlpha(pulse),
                     corner });

    if (const float t = learning.title; t > 0.0f) {
        // t falls from 1: the words come in quickly while 3.4 * (1 - t) is below 1, down to about
        // t = 0.7, and then fade with t itself. At full level, t = 0.9 gives 0.31 and t = 0.5
        // gives 0.5.
        const float alpha = level * std::clamp(t * level * std::clamp(3.4f * (1.0f - t), 0.0f, 1.0f), 0.0f, 1.0f);
        const juce::Colour white = juce::Colours::white.withAlpha(alpha);
        // Offsets are parts of the height from the middle. Since t * t shrinks, both lines drift
        // upwards; the upper one goes from 0.05 to 0.12 above the middle.
        const auto at = [&](float offset) { return Point(0.5f * canvas.size.x, (0.5f + offset) * canvas.size.y); };
        paintWords(canvas, FontRole::textBold, "MIDI LEARN", at((t * t - 0.7f) * 0.17f), 0.25f * canvas.size.y, white);
        paintWords(canvas, FontRole::text, "SHIFT = DE-ASSIGN", at((t * t + 0.37f) * 0.16f), 0.088f * canvas.size.y,
                   white);
    }
}

void paintDrop(const Canvas& canvas, Drop kind, const juce::String& name, float level) {
    if (kind == Drop::none || level <= 0.0f) return;
    const float height = 0.13f * canvas.size.y;
    const auto line = [&](const juce::String& text, float middle, float size) {
        paintWords(canvas, FontRole::large, text, { 0.5f * canvas.size.x, middle * canvas.size.y }, size,
                   juce::Colours::black);
    };
    canvas.g.setColour(juce::Colours::white.withAlpha(level));
    canvas.g.fillRect(Area(canvas.size.x, canvas.size.y));
    if (kind == Drop::update) {  // 151 is version 1.5.1
        juce::StringArray digits;
        for (const auto digit : name) digits.add(juce::String::charToString(digit));
        line("Drop to Update to " + digits.joinIntoString("."), 0.5f, height);
    }
    if (kind == Drop::pack) {
        line("Drop to Install Preset Pack:", 0.5f, height);
        line(name, 0.65f, height);
    }
    if (kind == Drop::preset) {
        line("Drop to Load Preset :", 0.35f, height);
        line(name, 0.5f, height);
        line("Preset will be also imported into manager", 0.78f, 0.08f * canvas.size.y);
    }
}

void paintHelpLine(const Canvas& canvas, const juce::String& text, float level) {
    if (level <= 0.0f) return;
    // Rounded down to whole pixels: a height of 610 gives a strip of 50.
    const float height = std::floor(canvas.size.y / 12.0f);
    const Area strip(0.0f, canvas.size.y - height, canvas.size.x, height);
    canvas.g.setColour(juce::Colours::black.withAlpha(0.88f * level));
    canvas.g.fillRect(strip);
    canvas.g.setColour(juce::Colours::white.withAlpha(level));
    canvas.g.setFont(editorFont(FontRole::text, 0.037f * canvas.size.y));
    canvas.g.drawFittedText(text, strip.toNearestInt(), juce::Justification::centred, 4);
}

void paintAbout(const Canvas& canvas, float level) {
    if (level <= 0.0f) return;
    juce::Graphics& g = canvas.g;
    const float width = canvas.size.x, height = canvas.size.y, unit = 0.0777f * width / 2.33f;
    const auto black = [&](float alpha) { return juce::Colours::black.withAlpha(alpha * level); };
    // The squared level lets the background come in later than the text: at 0.5 it has a quarter
    // of its opacity.
    g.setColour(juce::Colour(0xfffcfcfc).withAlpha(level * level));
    g.fillRect(Area(width, height));

    const float scale = 0.36f * width / 190.0f;
    g.setColour(black(0.96f));
    // The transform moves the points but leaves the thickness as it is, which is why the stroke is
    // scaled by itself.
    g.strokePath(markPath(), juce::PathStrokeType(5.0f * scale),
                 juce::AffineTransform::scale(scale).translated(0.58f * width, 0.5f * height - 26.0f * scale));

    // This text contains the licence, so it has to be legible in the smallest window.
    const auto legible = [&](float size) { return std::max(size, 11.0f * canvas.density); };
    const float left = 0.05f * width, column = 0.45f * width;
    float top = 0.12f * height;
    const juce::Font title = editorFont(FontRole::textBold, legible(unit));
    const juce::String name = "TOVEX";
    const Area panel(left, top, widthOf(name, title) + 0.6f * unit, 1.1f * title.getHeight());
    g.setColour(black(0.96f));
    g.fillRect(panel);
    g.setColour(juce::Colours::white.withAlpha(level));
    g.setFont(title);
    g.drawText(name, panel, juce::Justification::centred, false);
    top = panel.getBottom() + 0.4f * unit;

    const auto type = juce::PluginHostType::getPluginLoadedAs();
    const Format* const format =
        std::find_if(std::begin(formats), std::end(formats), [&](const Format& f) { return f.type == type; });
    const bool isKnown = format != std::end(formats);
    // Sets a paragraph at `top` and moves `top` below it, so the next one follows however many
    // lines this one was broken into.
    const auto write = [&](const juce::String& text, float size) {
        juce::AttributedString words;
        words.append(text, editorFont(FontRole::text, legible(size)), black(0.73f));
        juce::TextLayout layout;
        layout.createLayout(words, column);
        layout.draw(g, { left, top, column, layout.getHeight() });
        top += layout.getHeight() + 0.3f * unit;
    };
    write("Version " TOVEX_VERSION + (isKnown ? " - " + juce::String(format->name) : juce::String()), 0.37f * unit);
    write("Copyright ZARN Audio. No warranty. Share and change it under the GPL.", 0.17f * unit);
    write("Made with JUCE " + juce::String(JUCE_MAJOR_VERSION) +
              ". Fonts: Inter, Noto Sans, Bebas Neue (SIL Open Font License 1.1).",
          0.17f * unit);
    if (isKnown) write(format->trademark, 0.17f * unit);

    g.setColour(black(0.777f));
    g.setFont(editorFont(FontRole::text, legible(0.25f * unit)));
    g.drawText("Free software: GNU GPL 3.0 or later",
               Area(0.5f * width, 0.03f * height, 0.47f * width, legible(0.25f * unit)), juce::Justification::right,
               false);
}

}  // namespace tovex::face

/*
 * Makes fonts from the files embedded in the plug-in, measures text and builds the path of the
 * mark. editorFont uses the role as an index into fontFiles, gets the typeface from the Typefaces
 * singleton and sets the height. A typeface is made when its role is first asked for, then kept
 * until JUCE shuts down.
 */
#include "gui/window/look.h"

#include "gui/window/system_letters.h"
#include "resources/embedded_file.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace tovex {
namespace {

constexpr std::string_view fontFiles[] = {
    // by FontRole
    "Inter-SemiBold.otf", "Inter-Regular.otf", "Inter-Bold.otf", "BebasNeue-Bold.otf", "NotoSans-Regular.ttf",
};

/// Created on first use, and deleted before JUCE's font engine.
class Typefaces : private juce::DeletedAtShutdown {
public:
    // JUCE deletes this object at shutdown. Without the reset, getInstance would go on returning
    // the deleted one.
    ~Typefaces() override { clearSingletonInstance(); }

    juce::Typeface::Ptr get(std::size_t role) {
        // A reference, so that the typeface made below stays in the array.
        auto& typeface = made[role];
        if (typeface == nullptr) {
            const auto files = embedded::files();
            const auto file = std::ranges::find(files, fontFiles[role], &embedded::File::name);
            jassert(file != files.end());
            if (file != files.end()) typeface = juce::Typeface::createSystemTypefaceFor(file->data, file->size);
            typeface = withSystemLetters(typeface);
        }
        return typeface;
    }

    JUCE_DECLARE_SINGLETON(Typefaces, false)

private:
    std::array<juce::Typeface::Ptr, std::size(fontFiles)> made;
};
JUCE_IMPLEMENT_SINGLETON(Typefaces)

}  // namespace

juce::Font editorFont(FontRole role, float height) {
    // A height of 0 or less becomes 0.1.
    const float drawable = juce::jlimit(0.1f, 10000.0f, height);
    const auto typeface = Typefaces::getInstance()->get(static_cast<std::size_t>(role));
#if JUCE_MAJOR_VERSION < 8
    return typeface != nullptr ? juce::Font(typeface).withHeight(drawable) : juce::Font(drawable);
#else
    return (typeface != nullptr ? juce::FontOptions(typeface) : juce::FontOptions()).withHeight(drawable);
#endif
}

float widthOf(const juce::String& text, const juce::Font& font) {
#if JUCE_MAJOR_VERSION < 8
    return font.getStringWidthFloat(text);
#else
    return juce::GlyphArrangement::getStringWidth(font, text);
#endif
}

juce::Path markPath() {
    juce::Path path;
    path.startNewSubPath(0.0f, 26.0f);
    constexpr int points = 40;
    // The wave's height grows until t = 0.45 and is full from there. At t = 0.25 the factor is
    // 0.55, so the crest is at y = 26 - 22 * 0.55 = 13.9; at t = 0.75 the trough reaches 48. The
    // first point, (24, 26), also ends the still part.
    for (int i = 0; i <= points; ++i) {
        const float t = static_cast<float>(i) / points;
        path.lineTo(24.0f + 62.0f * t,
                    26.0f - 22.0f * std::sin(2.0f * std::numbers::pi_v<float> * t) * std::min(1.0f, 2.2f * t));
    }
    constexpr juce::Point<float> steps[] = { { 100, 26 }, { 100, 8 },  { 118, 8 }, { 118, 44 },
                                             { 138, 44 }, { 138, 0 },  { 158, 0 }, { 158, 52 },
                                             { 176, 52 }, { 176, 26 }, { 190, 26 } };
    for (const auto step : steps) path.lineTo(step);
    return path;
}

}  // namespace tovex

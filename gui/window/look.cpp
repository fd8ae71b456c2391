#include "gui/window/look.h"

#include "resources/embedded_file.h"

#include <algorithm>
#include <array>
#include <set>
#include <utility>

namespace tovex {
namespace {

constexpr std::string_view fontFiles[] = {
    // by FontRole
    "Inter-SemiBold.otf", "Inter-Regular.otf", "Inter-Bold.otf", "BebasNeue-Bold.otf", "NotoSans-Regular.ttf",
};

/// Created on first use, and deleted before JUCE's font engine.
class Typefaces : private juce::DeletedAtShutdown {
public:
    ~Typefaces() override { clearSingletonInstance(); }

    juce::Typeface::Ptr get(std::size_t role) {
        auto& typeface = made[role];
        if (typeface == nullptr) {
            const auto files = embedded::files();
            const auto file = std::ranges::find(files, fontFiles[role], &embedded::File::name);
            jassert(file != files.end());
            if (file != files.end()) typeface = juce::Typeface::createSystemTypefaceFor(file->data, file->size);
        }
        return typeface;
    }

#if JUCE_MAJOR_VERSION < 8
    void learn(juce::juce_wchar letter) {
        if (!learnt.insert(letter).second || findSystemFont() == nullptr) return;
        constexpr juce::juce_wchar inNoFont = 0xFFFF;
        const auto outlineOf = [&](juce::juce_wchar wanted) {
            juce::Array<int> glyphs;
            juce::Array<float> ends;
            juce::Path outline;
            systemFont->getGlyphPositions(juce::String::charToString(wanted), glyphs, ends);
            (void)systemFont->getOutlineForGlyph(glyphs[0], outline);
            return std::pair(outline, ends[1]);
        };
        const auto [outline, width] = outlineOf(letter);
        if (outline == outlineOf(inNoFont).first) return;
        for (std::size_t role = 0; role < made.size(); ++role)
            if (auto* const typeface = dynamic_cast<juce::CustomTypeface*>(get(role).get()))
                typeface->addGlyph(letter, outline, width);
    }
#endif

    JUCE_DECLARE_SINGLETON(Typefaces, false)

private:
#if JUCE_MAJOR_VERSION < 8
    juce::Typeface* findSystemFont() {
        if (std::exchange(hasLooked, true)) return systemFont.get();
        const auto installed = juce::Font::findAllTypefaceNames();
        for (const char* const name : { "Noto Sans CJK JP", "Noto Sans CJK SC", "Source Han Sans",
                                        "WenQuanYi Micro Hei", "Droid Sans Fallback", "Unifont" })
            if (systemFont == nullptr && installed.contains(name))
                systemFont = juce::Font(name, 10.0f, juce::Font::plain).getTypefacePtr();
        return systemFont.get();
    }

    std::set<juce::juce_wchar> learnt;
    juce::Typeface::Ptr systemFont;
    bool hasLooked = false;
#endif
    std::array<juce::Typeface::Ptr, std::size(fontFiles)> made;
};
JUCE_IMPLEMENT_SINGLETON(Typefaces)

}  // namespace

juce::Font editorFont(FontRole role, float height) {
    const float drawable = juce::jlimit(0.1f, 10000.0f, height);
    const auto typeface = Typefaces::getInstance()->get(static_cast<std::size_t>(role));
#if JUCE_MAJOR_VERSION < 8
    return typeface != nullptr ? juce::Font(typeface).withHeight(drawable) : juce::Font(drawable);
#else  // its own metrics would draw every text a little smaller than version 7 does
    const auto options = typeface != nullptr ? juce::FontOptions(typeface) : juce::FontOptions();
    return options.withMetricsKind(juce::TypefaceMetricsKind::legacy).withHeight(drawable);
#endif
}

float widthOf(const juce::String& text, const juce::Font& font) {
#if JUCE_MAJOR_VERSION < 8
    return font.getStringWidthFloat(text);
#else
    return juce::GlyphArrangement::getStringWidth(font, text);
#endif
}

/// Only JUCE 7 on Linux needs this, since it draws our fonts itself. Everywhere else the system finds missing letters.
void learnLettersOf([[maybe_unused]] const juce::String& text) {
#if JUCE_LINUX && JUCE_MAJOR_VERSION < 8
    constexpr juce::juce_wchar afterEuropean = 0x0590, firstExtension = 0x1E00, afterSymbols = 0x2E80;
    for (auto letter = text.getCharPointer(); !letter.isEmpty(); ++letter)
        if (*letter >= afterEuropean && (*letter < firstExtension || *letter >= afterSymbols))
            Typefaces::getInstance()->learn(*letter);
#endif
}

}  // namespace tovex

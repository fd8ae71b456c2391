#include "gui/window/look.h"

#include "resources/embedded_file.h"

#include <algorithm>
#include <array>
#include <set>
#include <utility>
#include <vector>

namespace tovex {
namespace {

#if JUCE_WINDOWS && JUCE_MAJOR_VERSION < 8

/// JUCE 7 draws nothing on Windows where a font lacks a letter. Here it comes from the first of the system's fonts that
/// has it.
class CompletedTypeface : public juce::Typeface {
public:
    explicit CompletedTypeface(Ptr typeface)
        : Typeface(typeface->getName(), typeface->getStyle()), fonts{ std::move(typeface) } {}

    float getAscent() const override { return fonts[0]->getAscent(); }
    float getDescent() const override { return fonts[0]->getDescent(); }
    float getHeightToPointsFactor() const override { return fonts[0]->getHeightToPointsFactor(); }
    float getStringWidth(const juce::String& text) override {
        juce::Array<int> glyphs;
        juce::Array<float> ends;
        getGlyphPositions(text, glyphs, ends);
        return ends.getLast();
    }
    void getGlyphPositions(const juce::String& text, juce::Array<int>& glyphs, juce::Array<float>& ends) override {
        fonts[0]->getGlyphPositions(text, glyphs, ends);
        if (!glyphs.contains(missing)) return;
        glyphs.clearQuick();
        ends.clearQuick();
        ends.add(0.0f);
        for (auto letter = text.getCharPointer(); !letter.isEmpty(); ++letter) {
            const auto [glyph, width] = find(juce::String::charToString(*letter));
            glyphs.add(glyph);
            ends.add(ends.getLast() + width);
        }
    }
    bool getOutlineForGlyph(int glyph, juce::Path& outline) override {
        return fonts[static_cast<std::size_t>(glyph / perFont)]->getOutlineForGlyph(glyph % perFont, outline);
    }

private:
    static constexpr int missing = 0xffff, perFont = 0x10000;

    std::pair<int, float> find(const juce::String& letter) {
        constexpr const char* names[] = { "Yu Gothic UI", "Microsoft YaHei UI", "Malgun Gothic",
                                          "Segoe UI",     "Segoe UI Symbol",    "Droid Sans Fallback" };
        for (std::size_t i = 0; i <= std::size(names); ++i) {
            if (i == fonts.size()) fonts.push_back(juce::Font(names[i - 1], 10.0f, juce::Font::plain).getTypefacePtr());
            juce::Array<int> glyphs;
            juce::Array<float> ends;
            fonts[i]->getGlyphPositions(letter, glyphs, ends);
            if (glyphs.size() == 1 && glyphs[0] != missing)
                return { static_cast<int>(i) * perFont + glyphs[0], ends[1] };
        }
        return { missing, 0.0f };
    }

    std::vector<Ptr> fonts;  // ours, then those of the system that have been needed
};

#endif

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
#if JUCE_WINDOWS && JUCE_MAJOR_VERSION < 8
            typeface = new CompletedTypeface(typeface);
#endif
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

/// Only JUCE 7 on Linux needs this, since it draws our fonts itself.
void learnLettersOf([[maybe_unused]] const juce::String& text) {
#if JUCE_LINUX && JUCE_MAJOR_VERSION < 8
    constexpr juce::juce_wchar afterEuropean = 0x0590, firstExtension = 0x1E00, afterSymbols = 0x2E80;
    for (auto letter = text.getCharPointer(); !letter.isEmpty(); ++letter)
        if (*letter >= afterEuropean && (*letter < firstExtension || *letter >= afterSymbols))
            Typefaces::getInstance()->learn(*letter);
#endif
}

}  // namespace tovex

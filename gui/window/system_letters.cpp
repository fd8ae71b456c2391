#include "gui/window/system_letters.h"

#include <algorithm>
#include <map>
#include <utility>
#include <vector>

namespace tovex {

#if JUCE_MAJOR_VERSION < 8 && !JUCE_MAC
namespace {

/// Where a font lacks a letter, JUCE 7 draws a box on Linux and nothing on Windows.
bool hasLetter(juce::Typeface& font, juce::juce_wchar letter) {
#if JUCE_WINDOWS
    juce::Array<int> glyphs;
    juce::Array<float> ends;
    font.getGlyphPositions(juce::String::charToString(letter), glyphs, ends);
    return glyphs.size() == 1 && glyphs[0] != 0xffff;
#else
    const auto outlineOf = [&font](juce::juce_wchar wanted) {  // here glyphs have the numbers of their letters
        juce::Path outline;
        (void)font.getOutlineForGlyph(static_cast<int>(wanted), outline);
        return outline;
    };
    constexpr juce::juce_wchar inNoFont = 0xffff;
    return outlineOf(letter) != outlineOf(inNoFont);
#endif
}

/// Takes the letters that our font lacks from the first of the system's fonts that has them.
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
        // Windows counts an emoji as two letters, JUCE as one: together, the end of the text would be missing.
        constexpr juce::juce_wchar lastShort = 0xffff;
        bool isOurs = true;
        for (auto letter = text.getCharPointer(); !letter.isEmpty(); ++letter)
            isOurs = isOurs && *letter <= lastShort && fontOf(*letter) == 0;
        if (isOurs) return fonts[0]->getGlyphPositions(text, glyphs, ends);
        ends.add(0.0f);
        for (auto letter = text.getCharPointer(); !letter.isEmpty(); ++letter) {
            const std::size_t font = fontOf(*letter);
            juce::Array<int> glyph;
            juce::Array<float> width;
            fonts[font]->getGlyphPositions(juce::String::charToString(*letter), glyph, width);
            glyphs.add(static_cast<int>(font) * perFont + glyph[0]);
            ends.add(ends.getLast() + width.getLast());
        }
    }
    bool getOutlineForGlyph(int glyph, juce::Path& outline) override {
        return fonts[static_cast<std::size_t>(glyph / perFont)]->getOutlineForGlyph(glyph % perFont, outline);
    }
    juce::EdgeTable* getEdgeTableForGlyph(int glyph, const juce::AffineTransform& transform, float height) override {
        return fonts[static_cast<std::size_t>(glyph / perFont)]->getEdgeTableForGlyph(glyph % perFont, transform,
                                                                                      height);
    }

private:
    static constexpr int perFont = 0x110000;  // more than any letter's number

    /// The first one, which is ours, also where no font has the letter.
    std::size_t fontOf(juce::juce_wchar letter) {
        const auto [known, isNew] = fontOfLetter.try_emplace(letter, std::size_t{ 0 });
        if (!isNew || hasLetter(*fonts[0], letter)) return known->second;
        if (!std::exchange(hasSystemFonts, true)) addSystemFonts();
        const auto found =
            std::find_if(fonts.begin() + 1, fonts.end(), [&](auto& font) { return hasLetter(*font, letter); });
        if (found != fonts.end()) known->second = static_cast<std::size_t>(found - fonts.begin());
        return known->second;
    }
    void addSystemFonts() {
        const auto installed = juce::Font::findAllTypefaceNames();
        for (const char* const family :
             { "Yu Gothic UI", "Microsoft YaHei UI", "Malgun Gothic", "Segoe UI", "Segoe UI Symbol", "Noto Sans CJK JP",
               "Noto Sans CJK SC", "Source Han Sans", "WenQuanYi Micro Hei", "Droid Sans Fallback", "Unifont" })
            if (installed.contains(family))
                fonts.push_back(juce::Font(family, 10.0f, juce::Font::plain).getTypefacePtr());
    }

    std::vector<Ptr> fonts;  // ours, then those of the system
    std::map<juce::juce_wchar, std::size_t> fontOfLetter;
    bool hasSystemFonts = false;
};

}  // namespace

juce::Typeface::Ptr withSystemLetters(juce::Typeface::Ptr ours) {
    return new CompletedTypeface(std::move(ours));
}

#else

juce::Typeface::Ptr withSystemLetters(juce::Typeface::Ptr ours) {
    return ours;
}

#endif

}  // namespace tovex

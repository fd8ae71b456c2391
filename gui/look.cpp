/*
 * Turns a font role and a height into a JUCE font, using typefaces embedded in the program. The
 * role is the index into both fontFiles and the cache, so the table must keep the order of
 * FontRole. Typefaces loads each file on first request and keeps it until JUCE shuts down.
 */
#include "gui/look.h"

#include "resources/embedded_file.h"

#include <algorithm>
#include <array>

namespace tovex {
namespace {

constexpr std::string_view fontFiles[] = {
    // by FontRole
    "Inter-SemiBold.otf", "Inter-Regular.otf", "Inter-Bold.otf", "BebasNeue-Bold.otf", "NotoSans-Regular.ttf",
};

/// Made on first use, and gone before JUCE's font engine is.
class Typefaces : private juce::DeletedAtShutdown {
public:
    ~Typefaces() override { clearSingletonInstance(); }

    juce::Typeface::Ptr get(std::size_t role) {
        // A typeface that couldn't be loaded stays null here, so the next call tries again.
        auto& typeface = made[role];
        if (typeface == nullptr) {
            const auto files = embedded::files();
            const auto file = std::ranges::find(files, fontFiles[role], &embedded::File::name);
            jassert(file != files.end());
            if (file != files.end()) typeface = juce::Typeface::createSystemTypefaceFor(file->data, file->size);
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
    const float drawable = juce::jlimit(0.1f, 10000.0f, height);
    const auto typeface = Typefaces::getInstance()->get(static_cast<std::size_t>(role));
    // Without the typeface, JUCE's default font stands in at the same height.
    return typeface != nullptr ? juce::Font(typeface).withHeight(drawable) : juce::Font(drawable);
}

}  // namespace tovex

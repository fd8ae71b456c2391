/*
 * Guards the framework's XML parser and converts values to and from attributes. A text passes
 * three checks, for valid UTF-8, for known entities and for plain tags within the limits, before
 * `parseXml` gives it to the parser. The binary form is unwrapped first and then takes the same
 * path. Numbers are written without regard to the process's locale, and read back with a fallback
 * or a limit for values that can't be used.
 */
#include "engine/dsp/toolbox/xml.h"

#include "engine/dsp/toolbox/numeric.h"
#include "engine/dsp/toolbox/text.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <algorithm>
#include <iomanip>
#include <limits>
#include <locale>
#include <sstream>
#include <unordered_set>

namespace tovex {
namespace {

constexpr int maxDepth = 64;
constexpr std::size_t maxNames = 16384;  // the framework sorts each new name into one long list
constexpr std::string_view blanks = " \t\r\n";

/// Walks over the tags of a document without building anything. It accepts less than the parser does, and the parser
/// reads whatever it accepts in the same way; otherwise the levels counted here would not be those of the parser.
class TagWalker {
public:
    // Keeps only views, in `names` too, so the document must outlive the walker.
    explicit TagWalker(std::string_view document) : text(document) {}

    bool isPlain() {
        skip(blanks);
        // Without a closing "?>" the rest of the text is dropped, and the loop then fails for want
        // of a tag.
        if (take("<?xml")) text.remove_prefix(std::min(text.size(), text.find("?>")));
        int depth = 0;
        do {
            text.remove_prefix(std::min(text.size(), text.find('<')));
            // Must be tried before "<", which would match a closing tag too. Comments, document
            // types and CDATA fail in `takeName`, since "!" can't be part of a name.
            if (take("</")) {
                if (!takeName() || !takeLast(">")) return false;
                --depth;
            } else if (take("<")) {
                if (!takeName()) return false;
                // An element that closes itself leaves the loop without changing the depth. For
                // <a><b/></a> the depth is 1, 1 and 0 after each tag, and 0 ends the walk.
                while (!takeLast("/>")) {
                    if (takeLast(">")) {
                        if (++depth > maxDepth) return false;
                        break;
                    }
                    if (!takeAttribute()) return false;
                }
            } else {
                return false;
            }
        } while (depth > 0);
        // Below 0 when the document begins with a closing tag.
        return depth == 0;
    }

private:
    void skip(std::string_view characters) {
        text.remove_prefix(std::min(text.size(), text.find_first_not_of(characters)));
    }
    bool take(std::string_view expected) {
        if (!text.starts_with(expected)) return false;
        text.remove_prefix(expected.size());
        return true;
    }
    bool takeLast(std::string_view expected) {
        // The blanks are gone even when `expected` doesn't follow. The loop in `isPlain` relies on
        // this: `takeAttribute` then begins right at a name.
        skip(blanks);
        return take(expected);
    }
    bool takeName() {
        const std::string_view before = text;
        skip("abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_-:.");
        const std::string_view name = before.substr(0, before.size() - text.size());
        names.insert(name);
        // A name that occurs again doesn't count again. Elements and attributes share the one
        // limit.
        return !name.empty() && names.size() <= maxNames;
    }
    bool takeAttribute() {
        if (!takeName() || !takeLast("=")) return false;
        skip(blanks);
        for (const char quote : { '"', '\'' }) {
            if (!text.starts_with(quote)) continue;
            // Jumps over the whole value, so that a "<" or ">" inside the quotes isn't taken for a
            // tag.
            const std::size_t end = text.find(quote, 1);
            if (end == std::string_view::npos) return false;
            text.remove_prefix(end + 1);
            return true;
        }
        return false;
    }

    std::string_view text;
    std::unordered_set<std::string_view> names;
};

/// The parser looks for the end of an unknown entity anywhere after it, even beyond the attribute.
bool hasOnlyKnownEntities(std::string_view text) {
    constexpr std::string_view names[] = { "amp;", "quot;", "apos;", "lt;", "gt;" };
    for (auto at = text.find('&'); at != std::string_view::npos; at = text.find('&')) {
        text.remove_prefix(at + 1);
        if (std::ranges::any_of(names, [&](std::string_view name) { return text.starts_with(name); })) continue;
        // The position after the digits: 4 for "#233;". From 2 to 8 means one to seven digits.
        // Hexadecimal references stop at the "x", at 1, and are refused.
        const auto end = text.find_first_not_of("0123456789", 1);
        if (!text.starts_with('#') || end < 2 || end > 8 || end == std::string_view::npos || text[end] != ';')
            return false;
    }
    return true;
}

}  // namespace

std::unique_ptr<juce::XmlElement> parseXml(std::string_view utf8) {
    // A JUCE string ends at the first NUL, so the checks must see the same end as the parser.
    utf8 = utf8.substr(0, utf8.find('\0'));
    const int bytes = static_cast<int>(std::min<std::size_t>(utf8.size(), std::numeric_limits<int>::max()));
    const bool isOurs = juce::CharPointer_UTF8::isValidString(utf8.data(), bytes) && hasOnlyKnownEntities(utf8) &&
                        TagWalker(utf8).isPlain();
    if (!isOurs) return nullptr;
    return juce::parseXML(juce::String::fromUTF8(utf8.data(), bytes));
}

std::unique_ptr<juce::XmlElement> xmlFromBinary(const void* data, std::size_t bytes) {
    constexpr std::size_t headerBytes = 8;
    const std::string_view block(static_cast<const char*>(data), bytes);
    if (bytes <= headerBytes || !block.starts_with("VC2!")) return nullptr;
    // The stored length may claim more than there is: `substr` stops at the end of the block. The
    // size check above ensures that all four bytes of the length can be read.
    return parseXml(block.substr(headerBytes, juce::ByteOrder::littleEndianInt(block.data() + 4)));
}

juce::MemoryBlock xmlToBinary(const juce::XmlElement& document) {
    juce::MemoryBlock block;
    juce::AudioProcessor::copyXmlToBinary(document, block);
    return block;
}

void setNumber(juce::XmlElement& element, const juce::String& name, double value) {
    std::ostringstream text;
    text.imbue(std::locale::classic());
    // Nine digits for a float: 0.1f is written as 0.100000001 and reads back as the same float.
    text << std::setprecision(std::numeric_limits<float>::max_digits10) << value;
    element.setAttribute(name, juce::String(text.str()));
}

double finiteAttribute(const juce::XmlElement& element, const char* name, double missing) {
    // The first `missing` covers an absent attribute, the second a value that was read but isn't
    // finite.
    return finiteOr(element.getDoubleAttribute(name, missing), missing);
}

int leadingInteger(const juce::String& text) {
    std::int64_t number = 0;  // the nearest one when the number doesn't fit
    // The result can be ignored, since `number` is usable after a failure too. "12 dB" gives 12,
    // "dB" gives 0, and 99999999999 fits here but is limited to 2147483647 below.
    kqv::toolbox::txt::utf8::ConvNum::conv_str_to_int64(number, text.toRawUTF8());
    using Limits = std::numeric_limits<int>;
    return static_cast<int>(std::clamp<std::int64_t>(number, Limits::min(), Limits::max()));
}

}  // namespace tovex

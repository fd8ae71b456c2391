/*
 * Checks the way from a document to binary and back, and the parser's guard against harmful text.
 * A block that was written must be read back as an equivalent document, while text that could
 * exhaust the stack or the memory must yield a null pointer. Two helpers build the large texts
 * from small parts.
 */
#include "engine/dsp/toolbox/xml.h"

#include <gtest/gtest.h>

#include <juce_core/juce_core.h>

namespace tovex {
namespace {

// Opens all levels before it closes the first, so the depth equals the count; 0 gives an empty
// text.
std::string nested(int levels) {
    std::string text;
    for (int i = 0; i < levels; ++i) text += "<a>";
    for (int i = 0; i < levels; ++i) text += "</a>";
    return text;
}

std::string repeated(std::string_view part, int times) {
    std::string text;
    for (int i = 0; i < times; ++i) text += part;
    return text;
}

TEST(Xml, ReadsBackWhatItWrote) {
    juce::XmlElement document("PRESET");
    const auto name = juce::String::fromUTF8("Tom's \"<&>\" Prése\nt");
    document.createNewChildElement("PR1")->setAttribute("LP", name);
    document.createNewChildElement("PR2")->createNewChildElement("S0");
    const juce::MemoryBlock block = xmlToBinary(document);
    const auto read = xmlFromBinary(block.getData(), block.getSize());
    ASSERT_NE(read, nullptr);
    EXPECT_TRUE(read->isEquivalentTo(&document, false));
    // A block that ends early must give null, whether it stops after eight bytes or halfway
    // through.
    EXPECT_EQ(xmlFromBinary(block.getData(), 8), nullptr);
    EXPECT_EQ(xmlFromBinary(block.getData(), block.getSize() / 2), nullptr) << "cut off";
}

TEST(Xml, RefusesWhatCouldEndTheProcess) {
    // The parser calls itself for every level, so each of these would overflow the stack or take endless memory if it
    // reached the parser. Most hide their levels from code that counts brackets.
    constexpr int many = 300000;
    std::string newNames;
    // These elements are siblings, so the depth stays at two; what grows is the number of
    // different names, from S0 to S299999.
    for (int i = 0; i < many; ++i) newNames += "<S" + std::to_string(i) + "/>";
    const struct {
        const char* what;
        std::string text;
    } cases[] = {
        { "levels", nested(many) },
        { "levels behind a quote that opens nothing", "<a \">" + repeated("<b>", many) },
        { "levels behind an attribute without a value", "<a b=\">" + repeated("<b>", many) + "<c d=\"\">" },
        { "levels that look closed", repeated("<a x=\"/>\">", many) },
        { "levels behind a comment", "<a><!-- \" -->" + repeated("<b>", many) + "</a>" },
        { "levels behind an entity that ends far away", "<a x=\"&b\" y=\"/\">" + repeated("<b y=\"/\">", many) + ";" },
        { "entities that unfold", "<!DOCTYPE a [<!ENTITY b \"&c;&c;\"><!ENTITY c \"xxxx\">]><a>&b;</a>" },
        { "new names without end", "<a>" + newNames + "</a>" },
        { "damaged characters", "<a x=\"\xf0\x28\"/>" },
        { "no end", "<a><b/>" },
        { "no document", "" },
    };
    for (const auto& c : cases) EXPECT_EQ(parseXml(c.text), nullptr) << c.what;
    // The counterpart to the refusals: a declaration, single quotes, character references and 61
    // nested levels are ordinary input and must pass.
    EXPECT_NE(parseXml("<?xml version=\"1.0\" encoding=\"UTF-8\"?> <a x='&#233;&amp;'>" + nested(60) + "</a>"),
              nullptr);
}

}  // namespace
}  // namespace tovex

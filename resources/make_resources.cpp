// Writes what the plug-in carries inside: make_resources OUTPUT.cpp

#include "resources/structure_definition.h"

#include <juce_core/juce_core.h>

#include <cstdio>

namespace {

/// A text of any length as C++ source: compilers limit one literal to 64 KiB, so it becomes an array of bytes.
void writeBytes(juce::OutputStream& source, const juce::String& name, const juce::String& text) {
    source << "extern const unsigned char " << name << "[];\nconst unsigned char " << name << "[] = {";
    const auto* const bytes = reinterpret_cast<const unsigned char*>(text.toRawUTF8());
    const auto size = text.getNumBytesAsUTF8();
    for (std::size_t i = 0; i <= size; ++i) source << (i % 32 == 0 ? "\n" : "") << static_cast<int>(bytes[i]) << ",";
    source << "\n};\nextern const unsigned " << name << "Size;\nconst unsigned " << name << "Size = "
           << static_cast<juce::int64>(size) << ";\n";
}

}  // namespace

int main(int argc, char** argv) {
    if (argc != 2) {
        std::fputs("usage: make_resources OUTPUT.cpp\n", stderr);
        return 2;
    }
    juce::MemoryOutputStream source;
    source << "namespace tovex::embedded {\n";
    const auto structure = tovex::instrument::makeStructureDefinition();
    writeBytes(source, "structureDefinition", structure->toString(juce::XmlElement::TextFormat().singleLine()));
    source << "}\n";
    const auto output = juce::File::getCurrentWorkingDirectory().getChildFile(juce::String::fromUTF8(argv[1]));
    if (output.replaceWithData(source.getData(), source.getDataSize())) return 0;
    std::fprintf(stderr, "make_resources: %s could not be written\n", argv[1]);
    return 1;
}

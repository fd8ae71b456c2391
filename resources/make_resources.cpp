// Writes the data that is built into the plug-in: make_resources OUTPUT.cpp
// The plug-in's own engine and writer make the preset files, so that they match what a user would save.

#include "engine/chain/preset.h"
#include "engine/chain/preset_file.h"
#include "resources/factory_presets.h"
#include "resources/instrument.h"
#include "resources/structure_definition.h"

#include <juce_core/juce_core.h>

#include <cstdio>

namespace tovex::instrument {
namespace {

/// Writes a text as an array of bytes, since some compilers limit a string literal to 64 KiB.
void writeBytes(juce::OutputStream& source, const juce::String& name, const juce::String& text) {
    // The extern declaration comes first because a const at namespace scope is otherwise visible
    // only within its own source file.
    source << "extern const unsigned char " << name << "[];\nconst unsigned char " << name << "[] = {";
    const auto* const bytes = reinterpret_cast<const unsigned char*>(text.toRawUTF8());
    const auto size = text.getNumBytesAsUTF8();
    // Runs one past the last byte, so the array ends with the text's zero, while the Size written
    // below leaves it out: a text of three bytes gives four numbers and a Size of 3.
    for (std::size_t i = 0; i <= size; ++i) source << (i % 32 == 0 ? "\n" : "") << static_cast<int>(bytes[i]) << ",";
    source << "\n};\nextern const unsigned " << name << "Size;\nconst unsigned " << name
           << "Size = " << static_cast<juce::int64>(size) << ";\n";
}

// Holds one chain for all presets. print resets nothing, so a control or curve that a preset
// doesn't list is written with what the structure or an earlier preset left there.
class PresetPress {
public:
    explicit PresetPress(const juce::XmlElement& structure) {
        chain.prepareToPlay(44100.0, 0);
        // The first child of the root is ALL_FX, which holds the slots and generators that find
        // looks up later.
        chain.load_XML_KELO_FX(structure.getFirstChildElement());
        chain.Rebuild_FX_and_send_to_GUI(false);
    }

    juce::String print(const FactoryPreset& preset) {
        for (const auto& [key, value] : preset.controls) {
            SG_Settings& control = find(key).settings;
            control.SG_GUI_POS_CURRENT_IN = control.SG_GUI_POS_CURRENT_OUT = control.SG_GUI_POS_FOLLOW_OUT = value;
        }
        for (const auto& [key, shapes] : preset.curves) {
            find(key).SG_LFO_SHAPE = shapes;
            find(key).Update_Morph();
        }
        juce::XmlElement root("PRESET");
        chain.fill_XML_KELO_PRESET(&root, 0, false);
        // JUCE counts months from 0, so 11 is December.
        const juce::Time sameEveryTime(2026, 11, 31, 12, 0);  // otherwise no two builds would match
        return writePresetText(root, name, preset.name, preset.name, { preset.group, false, false }, sameEveryTime);
    }

private:
    SG& find(std::string_view key) {
        const Generator& row = generator(key);
        return *chain.get_SG({ 0, row.level, 0, row.index });
    }

    // Must stay above chain, which is given its address when it is constructed.
    fast_Bezier curves;
    Engine_FX_Chain chain{ &curves };
};

// Collects everything in memory and writes it once at the end, so a mistake in the tables that
// aborts the structure leaves an earlier output file as it was.
int run(const char* outputPath) {
    juce::MemoryOutputStream source;
    source << "namespace tovex::embedded {\n";
    const auto structure = makeStructureDefinition();
    writeBytes(source, "structureDefinition", structure->toString(juce::XmlElement::TextFormat().singleLine()));

    juce::StringArray presets;
    PresetPress press(*structure);
    for (const FactoryPreset& preset : factoryPresets()) presets.add(press.print(preset));
    writeBytes(source, "presetBundle", presets.joinIntoString("\n"));
    source << "}\n";
    // An absolute path is taken as it is, a relative one from the working directory.
    const auto output = juce::File::getCurrentWorkingDirectory().getChildFile(juce::String::fromUTF8(outputPath));
    if (output.replaceWithData(source.getData(), source.getDataSize())) return 0;
    std::fprintf(stderr, "make_resources: %s could not be written\n", outputPath);
    return 1;
}

}  // namespace
}  // namespace tovex::instrument

int main(int argc, char** argv) {
    if (argc == 2) return tovex::instrument::run(argv[1]);
    std::fputs("usage: make_resources OUTPUT.cpp\n", stderr);
    return 2;
}

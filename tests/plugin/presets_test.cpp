// Preset files: what the plug-in brings, what the user saves, and what can be wrong with a file from anywhere.

#include "engine/dsp/xml.h"
#include "resources/embedded.h"
#include "tests/plugin/plugin_rig.h"

#include <sys/stat.h>
#include <unistd.h>

namespace tovex {
namespace {

using Presets = PluginTest;

TEST_F(Presets, AppearOnceAndAreTheUsersFromThenOn) {
    const auto count = [&] { return presetFolder().getNumberOfChildFiles(juce::File::findFiles, "*.txt"); };
    { const KELOAudioProcessor first; }
    EXPECT_EQ(count(), 107);
    const auto edited = presetFolder().getChildFile("Glass Rain.txt"), removed = presetFolder().getChildFile("Neon Kettle.txt");
    edited.replaceWithText("mine");
    removed.deleteFile();
    presetFolder().getChildFile("INIT.txt").deleteFile();
    { const KELOAudioProcessor second; }
    EXPECT_EQ(edited.loadFileAsString(), "mine");
    EXPECT_FALSE(removed.exists());
    EXPECT_TRUE(presetFolder().getChildFile("INIT.txt").existsAsFile());
    EXPECT_EQ(home.getChildFile("ZARN Audio/ZARN Tovex").getNumberOfChildFiles(juce::File::findDirectories, "Presets*"), 1);
}

TEST_F(Presets, AHomeThatCannotBeWrittenIsNoReasonToFail) {
    if (geteuid() == 0) Paths::moveTo(juce::File("/proc/nowhere"));  // root may write everywhere else
    else ASSERT_EQ(chmod(home.getFullPathName().toRawUTF8(), 0500), 0);
    KELOAudioProcessor plugin;
    EXPECT_GT(render(plugin, steadyTone(1.0), {}).sound.getMagnitude(40000, 8000), 0.05f);
    chmod(home.getFullPathName().toRawUTF8(), 0700);
}

TEST_F(Presets, ComeBackAsTheyWereSaved) {
    KELOAudioProcessor plugin;
    control(plugin, "Talk").setValue(0.123f);
    control(plugin, "Theme").setValue(1.0f);
    render(plugin, steadyTone(0.02), {});
    const auto file = presetFolder().getChildFile("Mine: loud.txt");
    plugin.savePreset({ .file = file });

    const auto text = file.loadFileAsString();
    EXPECT_TRUE(text.startsWith("ZARN Tovex_PRESET:"));
    EXPECT_TRUE(text.endsWith(":ENDMine- loud(A00)")) << text.getLastCharacters(30);
    KELOAudioProcessor other;
    const auto load = other.readPreset(file);
    ASSERT_EQ(load->error, PresetError::none);
    load->applyTo(other.fx_chain);
    EXPECT_NEAR(control(other, "Talk").getValue(), 0.123f, 0.0001f);
    EXPECT_EQ(control(other, "Theme").getValue(), 0.0f) << "colours are the user's, not the preset's";
}

TEST_F(Presets, DamagedFilesEndInTheirErrorCode) {
    const auto good = juce::String::fromUTF8(embedded::factoryPresets().front().data(), static_cast<int>(embedded::factoryPresets().front().size()));
    const auto wrapped = [](const juce::MemoryBlock& entry) {
        juce::ZipFile::Builder builder;
        builder.addEntry(new juce::MemoryInputStream(entry, true), 9, "a.xml", juce::Time());
        juce::MemoryOutputStream archive;
        builder.writeToStream(archive, nullptr);
        return "X_PRESET:" + juce::Base64::toBase64(archive.getData(), archive.getDataSize()) + ":ENDname(A00)";
    };
    const auto document = [&](const juce::String& xml) {
        juce::MemoryOutputStream block;
        block.write("VC2!", 4);
        block.writeInt(static_cast<int>(xml.getNumBytesAsUTF8()));
        block << xml;
        block.writeByte(0);
        return wrapped(block.getMemoryBlock());
    };
    const auto nested = juce::String::repeatedString("<a>", 50000) + juce::String::repeatedString("</a>", 50000);
    juce::MemoryBlock huge;
    huge.setSize(33 << 20, true);
    struct Case { const char* what; juce::String text; PresetError error; };
    const Case cases[] = {
        { "whole", good, PresetError::none },
        { "no end", "X_PRESET:AAAA:BEGIN", PresetError::noEndMark },
        { "cut", good.substring(0, good.length() / 2), PresetError::noEndMark },
        { "no base64", "X_PRESET:!!!!:ENDname", PresetError::notBase64 },
        { "no archive", "X_PRESET:AAAAAAAA:ENDname", PresetError::emptyArchive },
        { "empty entry", wrapped({}), PresetError::emptyEntry },
        { "no XML", wrapped({ "nonsense", 8 }), PresetError::notXml },
        { "a bomb of nested elements", document("<PRESET>" + nested + "</PRESET>"), PresetError::notXml },
        { "a bomb of zeroes", wrapped(huge), PresetError::notXml },
        { "another document", document("<SONG><a/></SONG>"), PresetError::notAPreset },
        { "without data", document("<PRESET/>"), PresetError::notXml },
        { "lower case", document("<preset><a/></preset>"), PresetError::none },
    };
    for (const Case& c : cases) EXPECT_EQ(readPresetText(c.text).error, c.error) << c.what;
    EXPECT_EQ(readPresetFile(home).error, PresetError::noFile);
    const auto tiny = home.getChildFile("tiny.txt");
    tiny.replaceWithText("123456789");
    EXPECT_EQ(readPresetFile(tiny).error, PresetError::tooShort);
}

}  // namespace
}  // namespace tovex

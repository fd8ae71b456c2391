#include "tests/effects/sound.h"

#include <juce_audio_formats/juce_audio_formats.h>
#include <juce_core/juce_core.h>

namespace tovex {
namespace {

using namespace test;

constexpr int volumeType = 6;

class Recorder : public testing::Test {
protected:
    void SetUp() override { desktop.deleteRecursively(); }  // the recorder makes a missing one

    static std::unique_ptr<EffectPlayer> armedPlayer(double rate, double startSeconds) {
        auto player = std::make_unique<EffectPlayer>(volumeType, rate);
        player->set("WET REC", 1.0f);
        player->startSeconds = startSeconds;
        return player;
    }
    /// Records the sound, and gives the take a slice to set off.
    static void record(EffectPlayer& player, const Stereo& sound) {
        player.set("Export", 1.0f);
        player.play(sound);
        player.set("Export", 0.0f);
        player.play(Stereo(std::vector<float>(2 * maxSliceSamples)));
    }

    struct Recording {
        juce::String name;
        double sampleRate;
        juce::AudioBuffer<float> sound;
    };
    std::vector<Recording> recordings() const {
        std::vector<Recording> all;
        const auto files = desktop.findChildFiles(juce::File::findFiles, false, "*.wav");
        for (const juce::File& file : files) {
            const std::unique_ptr<juce::AudioFormatReader> reader(
                juce::WavAudioFormat().createReaderFor(new juce::FileInputStream(file), true));
            EXPECT_NE(reader, nullptr) << file.getFullPathName();
            if (reader == nullptr) continue;
            EXPECT_TRUE(reader->usesFloatingPointData && reader->bitsPerSample == 32 && reader->numChannels == 2);
            juce::AudioBuffer<float> sound(2, static_cast<int>(reader->lengthInSamples));
            reader->read(&sound, 0, sound.getNumSamples(), 0, true, true);
            all.push_back({ file.getFileName(), reader->sampleRate, std::move(sound) });
        }
        return all;
    }

    const juce::File desktop = temporaryHome.folder.getChildFile("Desktop");
};

// 13.5 s into 4/4 at 120 bpm is three beats into the seventh bar.
TEST_F(Recorder, WritesEachTakeInTimeWithItsBar) {
    constexpr double rate = 48000.0;
    const Stereo sound(sine(300.0, rate, 9600, 0.5), sine(500.0, rate, 9600, 2.0));
    auto player = armedPlayer(rate, 13.5);
    player->set("Dry/Wet", 0.5f);
    record(*player, sound);
    while (recordings().empty()) juce::Thread::sleep(1);

    const auto take = recordings()[0];
    EXPECT_TRUE(take.name.matchesWildcard("FREEZE #* - BAR 7.wav", false)) << take.name;
    EXPECT_EQ(take.sampleRate, rate);
    const int start = 72000;
    ASSERT_EQ(take.sound.getNumSamples(), start + sound.size() + maxSliceSamples);
    EXPECT_EQ(take.sound.getMagnitude(0, start - 1), 0.0f);
    for (int i : { 1, 1234, 9599 }) {
        EXPECT_EQ(take.sound.getSample(0, start + i), 0.5f * sound.left[static_cast<size_t>(i)]) << i;
        EXPECT_EQ(take.sound.getSample(1, start + i), 0.5f * sound.right[static_cast<size_t>(i)]) << i;
    }

    // The next take gets a file of its own, as soon as there is memory for it again.
    while (recordings().size() < 2) record(*player, sound);
}

TEST_F(Recorder, StopsAfterAMinute) {
    auto player = armedPlayer(8000.0, 0.0);
    record(*player, Stereo(std::vector<float>(8000 * 61, 0.25f)));
    player.reset();
    const auto takes = recordings();
    ASSERT_EQ(takes.size(), 1u);
    EXPECT_EQ(takes[0].sound.getNumSamples(), 8000 * 60 - 1);
}

TEST_F(Recorder, ANewSampleRateEndsTheTake) {
    auto player = armedPlayer(48000.0, 0.0);
    player->set("Export", 1.0f);
    player->play(Stereo(std::vector<float>(6400, 0.25f)));
    player->effect->set_Samplerate(48000.0);  // hosts prepare again whenever they like
    player->play(Stereo(std::vector<float>(6400, 0.25f)));
    player->effect->set_Samplerate(96000.0);
    player.reset();
    const auto takes = recordings();
    ASSERT_EQ(takes.size(), 1u);
    EXPECT_EQ(takes[0].sampleRate, 48000.0);
    EXPECT_EQ(takes[0].sound.getNumSamples(), 12800);
}

}  // namespace
}  // namespace tovex

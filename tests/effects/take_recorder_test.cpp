#include "engine/dsp/toolbox/notices.h"
#include "tests/effects/sound.h"
#include "tests/support/full_disk.h"

#include <juce_audio_formats/juce_audio_formats.h>
#include <juce_core/juce_core.h>

namespace tovex {
namespace {

using namespace test;

constexpr int volumeType = 6;

class Recorder : public testing::Test {
protected:
    void SetUp() override { desktop.deleteRecursively(); }  // the recorder creates it

    static std::unique_ptr<EffectPlayer> armedPlayer(double rate, double startSeconds) {
        auto player = std::make_unique<EffectPlayer>(volumeType, rate);
        player->set("WET REC", 1.0f);
        player->startSeconds = startSeconds;
        return player;
    }
    /// Records the sound, and plays on until the take has been handed over.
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
    player.reset();  // waits for the file
    ASSERT_EQ(recordings().size(), 1u);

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
}

// The tempo or the meter has changed earlier in the song: 13.5 s into it, it has reached beat 30.
TEST_F(Recorder, FindsTheBarLineAfterChangesOfTempoAndMeter) {
    struct Case {
        const char* host;
        double barStart;
        int silence;  // 24000 samples are a beat
    };
    for (const Case& c : { Case{ "knows its bars", 29.0, 24000 },
                           { "reports no bar line", 0.0, 48000 },
                           { "reports the next bar line", 32.0, 48000 } }) {
        desktop.deleteRecursively();
        auto player = armedPlayer(48000.0, 13.5);
        player->beatsAhead = 3.0;
        player->barStart = c.barStart;
        record(*player, Stereo(std::vector<float>(6400, 0.25f)));
        player.reset();
        ASSERT_EQ(recordings().size(), 1u);
        EXPECT_EQ(recordings()[0].sound.getNumSamples(), c.silence + 6400 + maxSliceSamples) << c.host;
    }
}

// The song plays the first two beats of the bar at 120 bpm, and slows down to 60.
TEST_F(Recorder, FindsTheBarLineWhenTheTempoChangesWithinTheBar) {
    auto player = armedPlayer(48000.0, 12.0);
    player->barStart = 24.0;
    player->play(Stereo(std::vector<float>(48000)));
    player->transport.bpm = 60.0;
    player->beatsAhead = 13.0;
    record(*player, Stereo(std::vector<float>(6400, 0.25f)));
    player.reset();
    ASSERT_EQ(recordings().size(), 1u);
    EXPECT_EQ(recordings()[0].sound.getNumSamples(), 48000 + 6400 + maxSliceSamples);
}

// Players switch Catch on, and then start the song: here three beats into its seventh bar.
TEST_F(Recorder, FitsTheSongThatStartsDuringATake) {
    struct Case {
        int before, silence;  // 96000 samples are a bar
        const char* name;
    };
    for (const Case& c : { Case{ 6400, 72000 - 6400, "FREEZE #* - BAR 7.wav" },
                           { 80000, 96000 + 72000 - 80000, "FREEZE #* - BAR 6.wav" } }) {
        desktop.deleteRecursively();
        auto player = armedPlayer(48000.0, 0.3);
        player->set("Export", 1.0f);
        player->play(Stereo(std::vector<float>(static_cast<size_t>(c.before), 0.25f)));
        player->transport.isPlaying = true;
        player->startSeconds = 13.5 - c.before / 48000.0;
        record(*player, Stereo(std::vector<float>(6400, 0.25f)));
        player.reset();
        ASSERT_EQ(recordings().size(), 1u);
        const auto take = recordings()[0];
        EXPECT_TRUE(take.name.matchesWildcard(c.name, false)) << take.name;
        EXPECT_EQ(take.sound.getNumSamples(), c.silence + c.before + 6400 + maxSliceSamples);
    }
}

// A player lets go of the foot switch for a moment, and closes the project while it is down again.
TEST_F(Recorder, LosesNothingBetweenTwoTakesNorAtTheEnd) {
    constexpr int closes = 50 * maxSliceSamples, reopens = closes + maxSliceSamples, ends = 2 * closes;
    std::vector<float> ramp(ends);
    for (int i = 0; i < ends; ++i) ramp[static_cast<size_t>(i)] = static_cast<float>(i + 1) / ends;
    // Another thread allocates the second take's memory, and may be late on a busy machine.
    for (int patienceMs = 1;; patienceMs *= 4) {
        desktop.deleteRecursively();
        auto player = armedPlayer(48000.0, 0.0);
        player->play(Stereo(ramp), [&](int begin) {
            player->set("Export", begin == closes ? 0.0f : 1.0f);
            if (begin == closes) juce::Thread::sleep(patienceMs);
        });
        player.reset();
        auto takes = recordings();
        std::ranges::sort(takes, {}, [](const Recording& take) { return take.sound.getNumSamples(); });
        ASSERT_FALSE(takes.empty());
        EXPECT_EQ(takes[0].sound.getNumSamples(), reopens);
        if (takes.size() == 2 && takes[1].sound.getSample(0, reopens) == ramp[reopens]) {
            ASSERT_EQ(takes[1].sound.getNumSamples(), ends);
            EXPECT_EQ(takes[1].sound.getSample(0, ends - 1), 1.0f);
            break;
        }
        ASSERT_LT(patienceMs, 1000) << "the second take lacks its beginning";
    }
}

#ifndef _WIN32
// The disk is full, or its folder locked. The next takes are recorded all the same, and saved later.
TEST_F(Recorder, KeepsTakesUntilTheyCanBeSaved) {
    while (takeNotice()) {
    }
    auto player = armedPlayer(48000.0, 0.0);
    std::vector<int> ends;
    {
        const FullDisk disk(20000);
        for (int take = 1, end = 0; take <= 4; ++take) {
            juce::Thread::sleep(100);  // another thread has the memory ready
            record(*player, Stereo(std::vector<float>(6400, 0.1f * static_cast<float>(take))));
            end += 6400 + 2 * maxSliceSamples;
            ends.push_back(end - maxSliceSamples);
        }
        std::optional<Notice> notice;
        for (int i = 0; i < 1000 && !(notice = takeNotice()); ++i) juce::Thread::sleep(5);
        ASSERT_TRUE(notice);
        EXPECT_TRUE(notice->text.contains("waits in memory")) << notice->text;
    }
    const auto countFiles = [this] {  // empty files are created first, to reserve their names
        const auto files = desktop.findChildFiles(juce::File::findFiles, false, "*.wav");
        return std::ranges::count_if(files, [](const juce::File& file) { return file.getSize() > 0; });
    };
    for (int i = 0; i < 1000 && countFiles() < std::ssize(ends); ++i) juce::Thread::sleep(10);
    auto takes = recordings();
    std::ranges::sort(takes, {}, [](const Recording& take) { return take.sound.getNumSamples(); });
    ASSERT_EQ(takes.size(), ends.size());
    for (std::size_t i = 0; i < takes.size(); ++i) {
        EXPECT_EQ(takes[i].sound.getNumSamples(), ends[i]);
        EXPECT_EQ(takes[i].sound.getSample(0, ends[i] - 6400 - maxSliceSamples), 0.1f * static_cast<float>(i + 1));
    }
}
#endif

// A preset may change the sound from one sample to the next. The player hears a fade; a click in the file would stay.
TEST_F(Recorder, HidesTheCutOfANewPreset) {
    auto player = armedPlayer(48000.0, 0.0);
    std::vector<float> sound(9600, 0.5f);
    std::fill(sound.begin() + 4800, sound.end(), -0.5f);
    player->set("Export", 1.0f);
    player->play(Stereo(sound), [&](int begin) {
        if (begin == 4800) player->effect->Clear_Buffers();
    });
    player.reset();
    ASSERT_EQ(recordings().size(), 1u);
    const auto take = recordings()[0].sound;
    EXPECT_EQ(take.getSample(0, 4799), 0.5f);
    EXPECT_EQ(take.getSample(0, 9599), -0.5f);
    EXPECT_LT(largestStep({ take.getReadPointer(0), 9600 }), 0.03f);
}

// Nor does a click stay where the player catches a part of a held chord.
TEST_F(Recorder, BeginsAndEndsSoftlyWithinASound) {
    auto player = armedPlayer(48000.0, 0.5);
    player->set("Export", 1.0f);
    player->play(Stereo(std::vector<float>(9600, 0.5f)));
    player->set("Export", 0.0f);
    player->play(Stereo(std::vector<float>(4800, 0.5f)));
    player.reset();
    ASSERT_EQ(recordings().size(), 1u);
    const auto take = recordings()[0].sound;
    const int length = take.getNumSamples(), start = 24000;
    ASSERT_GE(length, start + 9600);
    EXPECT_EQ(take.getSample(0, start), 0.5f) << "it starts as it was played";
    EXPECT_EQ(take.getSample(1, length - 1), 0.0f);
    for (const int side : { 0, 1 })
        EXPECT_LT(largestStep({ take.getReadPointer(side), static_cast<std::size_t>(length) }), 0.015f);
}

// However fast they follow each other, no take waits for memory.
TEST_F(Recorder, KeepsEachOfManyShortTakes) {
    auto player = armedPlayer(48000.0, 0.0);
    constexpr int takes = 12, length = 1280;
    for (int take = 1; take <= takes; ++take)
        record(*player, Stereo(std::vector<float>(length, 0.05f * static_cast<float>(take))));
    player.reset();
    auto found = recordings();
    ASSERT_EQ(found.size(), static_cast<std::size_t>(takes));
    std::ranges::sort(found, {}, [](const Recording& take) { return take.sound.getNumSamples(); });
    for (int i = 0; i < takes; ++i) {
        const auto& sound = found[static_cast<std::size_t>(i)].sound;
        const int start = i * (length + 2 * maxSliceSamples);
        ASSERT_EQ(sound.getNumSamples(), start + length + maxSliceSamples);
        for (const int at : { start, start + length - 1 })
            EXPECT_EQ(sound.getSample(0, at), 0.05f * static_cast<float>(i + 1)) << i;
    }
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
    player->effect->set_Samplerate(48000.0);  // hosts may do this again at any time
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

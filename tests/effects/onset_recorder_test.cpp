/*
 * Drives a sound recorder effect with test audio and button changes, then compares the files it
 * writes with what was played. The fixture holds one EffectPlayer and a temporary desktop folder:
 * burst() and pause() feed it sounds and the silence that ends them, press() works its buttons,
 * and exported() makes it write AIFF files, destroys it and returns their lengths in slot order.
 * saved() can still read the files after that, but a test that goes on playing must empty the
 * folder and call open() again.
 */
#include "engine/dsp/toolbox/notices.h"
#include "tests/effects/sound.h"
#include "tests/support/environment.h"
#include "tests/support/full_disk.h"

#include <gmock/gmock.h>
#include <juce_audio_formats/juce_audio_formats.h>

#include <cstdlib>
#include <random>

namespace tovex {
namespace {

using namespace test;
using testing::ElementsAre;
using testing::UnorderedElementsAreArray;

constexpr int duv2Type = 13;

/// Plays bursts whose samples all have the same magnitude, so that a file shows every frame that is missing.
class OnsetRecorderTest : public testing::Test {
protected:
    void SetUp() override {
        // temporaryHome outlives a single test, so files left by the test before would be counted
        // in this one.
        desktop.deleteRecursively();
        setenv("PATH", temporaryHome.folder.getFullPathName().toRawUTF8(), 1);  // or a second press opens a window
        open(48000.0);
    }
    void TearDown() override { setenv("PATH", path.c_str(), 1); }

    void open(double rate) {
        player = std::make_unique<EffectPlayer>(duv2Type, rate);
        player->transport.isPlaying = true;
        player->set("Record", 1.0f);
        player->set("Decay", 0.0f);
        // With AIFF off, a press("Export") inside a test writes files that saved() and exported()
        // don't see, as both look for *.aif. So a test can export early without changing the final
        // count.
        player->set("Export Aif", 0.0f);
        player->set("Export 24bit", 1.0f);
    }
    /// The first frame is faded to 0, so a file is one frame shorter.
    void burst(int frames, float level = 0.5f, double frequency = 12000.0, double rate = 48000.0) {
        std::vector<float> sound(static_cast<std::size_t>(frames));
        // At the default 12 kHz and 48 kHz the phase moves by 0.25 a frame, which gives two frames
        // of +level, then two of -level. No sample is 0, and the RMS equals the peak.
        for (std::size_t i = 0; i < sound.size(); ++i)
            sound[i] = std::fmod(static_cast<double>(i) * frequency / rate, 1.0) < 0.5 ? level : -level;
        player->play(Stereo(sound));
    }
    // Silence of 25600 frames, 0.53 s at 48 kHz, which ends the sound before it. A burst that
    // follows without it continues the same sound.
    void pause() { player->play(Stereo(std::vector<float>(25600))); }
    void press(const char* button) {
        // Each value gets a slice of its own, so that the effect sees the button go down and come
        // up again. This also feeds silence, so tests that press a button while a sound rings use
        // set() between two bursts instead.
        for (float value : { 1.0f, 0.0f }) {
            player->set(button, value);
            player->play(Stereo(std::vector<float>(maxSliceSamples)));
        }
    }

    juce::Array<juce::File> files(const char* names) const {
        return desktop.findChildFiles(juce::File::findFiles, true, names);
    }
    struct Sound {
        juce::String name;
        double sampleRate;
        int frames;
        // The peak is taken over all channels, the step over the first one.
        float peak, step;
    };
    /// What the last export wrote, in the order of the slots.
    std::vector<Sound> saved() const {
        std::vector<Sound> sounds;
        juce::AudioFormatManager formats;
        formats.registerBasicFormats();
        for (const juce::File& file : files("*.aif")) {
            const std::unique_ptr<juce::AudioFormatReader> reader(formats.createReaderFor(file));
            EXPECT_NE(reader, nullptr) << file.getFullPathName();
            if (reader == nullptr) continue;
            juce::AudioBuffer<float> content(static_cast<int>(reader->numChannels),
                                             static_cast<int>(reader->lengthInSamples));
            reader->read(&content, 0, content.getNumSamples(), 0, true, true);
            sounds.push_back(
                { file.getFileNameWithoutExtension(), reader->sampleRate, content.getNumSamples(),
                  content.getMagnitude(0, content.getNumSamples()),
                  largestStep({ content.getReadPointer(0), static_cast<std::size_t>(content.getNumSamples()) }) });
        }
        // The folder's order can't be relied on, and by text "Slot 10" would come before "Slot 2".
        // getIntValue() stops at the first character that isn't a digit, so "DUV Slot 1" gives 1
        // and "Slot 2 - A3 - ..." gives 2.
        const auto slot = [](const Sound& sound) {
            return sound.name.fromFirstOccurrenceOf("Slot ", false, false).getIntValue();
        };
        std::ranges::sort(sounds, {}, slot);
        return sounds;
    }
    std::vector<int> savedFrames() const {
        std::vector<int> frames;
        for (const Sound& sound : saved()) frames.push_back(sound.frames);
        return frames;
    }
    /// Exports as AIFF once earlier exports are done, and closes the effect, which finishes its files first.
    std::vector<int> exported() {
        player->set("Export Aif", 1.0f);
        const auto hasBegun = [this] { return !files("*.aif").isEmpty(); };
        // A press may come while an earlier export still runs, so it is repeated until a file
        // appears. An .aif file that is already there ends the loop before any press, so the
        // folder must hold none when this is called.
        for (int i = 0; i < 100 && !hasBegun(); ++i) {
            for (int j = 0; j < 4; ++j) pause();  // a second press would show the folder
            press("Export");
            for (int j = 0; j < 100 && !hasBegun(); ++j) juce::Thread::sleep(5);
        }
        // A file that has begun may not be whole yet, so the files are read after the effect is
        // gone. From here on player is null.
        player.reset();
        return savedFrames();
    }

    const juce::File desktop = temporaryHome.folder.getChildFile("Desktop");
    std::unique_ptr<EffectPlayer> player;

private:
    // Read when the fixture is constructed, before SetUp() changes PATH, so TearDown() can put the
    // original value back.
    const std::string path = std::getenv("PATH");
};

TEST_F(OnsetRecorderTest, CutsWhatItHearsIntoSounds) {
    for (int frames : { 3000, 12001, 700 }) {
        burst(frames);
        pause();
    }
    EXPECT_THAT(exported(), ElementsAre(2999, 12000, 699));
    const Sound first = saved()[0];
    EXPECT_EQ(first.name, "DUV Slot 1");
    EXPECT_EQ(first.sampleRate, 48000.0);
    EXPECT_NEAR(first.peak, 0.5f, 1e-6f);
}

TEST_F(OnsetRecorderTest, SortsNormalisesAndDeletes) {
    struct Burst {
        int frames;
        float level;
        double hz;
    };
    // Each property ranks the sounds in its own way: b is the loudest, shortest and lowest, c the
    // longest and highest, and a was recorded first.
    constexpr Burst bursts[] = { { 24001, 0.3f, 440.0 }, { 12001, 0.9f, 110.0 }, { 48001, 0.4f, 1760.0 } };
    constexpr int a = 24000, b = 12000, c = 48000;
    struct Case {
        const char* button;
        std::vector<int> order, inverted;
    };
    // Uninverted, the loudest, longest, oldest or lowest sound comes first. Peak and RMS agree
    // because all samples of a burst have the same magnitude.
    const Case cases[] = { { "Reorder Peak", { b, c, a }, { a, c, b } },
                           { "Reorder RMS", { b, c, a }, { a, c, b } },
                           { "Reorder Length", { c, a, b }, { b, a, c } },
                           { "Reorder Date", { a, b, c }, { c, b, a } },
                           { "Reorder Note", { b, a, c }, { c, a, b } } };
    for (const Case& test : cases)
        for (const bool isInverted : { false, true }) {
            desktop.deleteRecursively();
            open(48000.0);
            for (const Burst& sound : bursts) {
                burst(sound.frames, sound.level, sound.hz);
                pause();
            }
            player->set("Reorder Invert", isInverted ? 1.0f : 0.0f);
            press(test.button);
            press("Export");  // files are written once the sounds have been measured
            while (files("*").isEmpty()) juce::Thread::sleep(1);
            EXPECT_EQ(exported(), isInverted ? test.inverted : test.order) << test.button << isInverted;
            // The 440 Hz sound is a, which is in the middle of both { b, a, c } and { c, a, b },
            // so slot 2 is right in either direction.
            if (test.button == std::string_view("Reorder Note")) {
                EXPECT_TRUE(saved()[1].name.startsWith("Slot 2 - A3 - ")) << saved()[1].name;  // 440 Hz
            }
        }

    desktop.deleteRecursively();
    open(48000.0);
    burst(3001, 0.25f);
    pause();
    press("Select All");
    press("Normalize");
    burst(6001);
    pause();
    // The 6000 frame sound came after Select All and isn't selected. Inverting selects it and
    // releases the first one, so Delete removes just the second.
    press("Select Inv");
    press("Delete");
    burst(9001);
    pause();
    EXPECT_THAT(exported(), ElementsAre(3000, 9000));
    EXPECT_NEAR(saved()[0].peak, 1.0f, 1e-6f);
}

TEST_F(OnsetRecorderTest, NeitherEditsNorSwitchesBreakTheSoundThatRings) {
    burst(3001);
    pause();
    press("Select All");
    burst(6400);
    // Select All came before this burst, so Delete removes the 3000 frame sound and leaves the one
    // that rings. That one goes on with the next burst: 6400 + 6401 - 1 = 12800 frames.
    player->set("Delete", 1.0f);
    burst(6401);
    pause();
    player->set("Record", 1.0f);
    burst(5121);
    player->set("Record", 0.0f);  // the last frame fades to 0 as well
    pause();
    player->set("Record", 1.0f);
    burst(2561);
    // A change of the rate ends the sound as well, with a fade at both ends: 2561 - 2 = 2559
    // frames. Its file must keep the rate it was recorded at.
    player->effect->set_Samplerate(96000.0);
    pause();
    EXPECT_THAT(exported(), ElementsAre(12800, 5119, 2559));
    EXPECT_EQ(saved()[2].sampleRate, 48000.0);
}

TEST_F(OnsetRecorderTest, KeepsOneHundredAndTwentyEightSounds) {
    for (int i = 0; i < 130; ++i) {
        burst(1001 + 10 * i);
        pause();
    }
    const std::vector<int> frames = exported();
    ASSERT_EQ(frames.size(), 128u);
    // The last file belongs to i = 127, so the first 128 sounds are kept and the two after them
    // are dropped, rather than the oldest ones being replaced.
    EXPECT_EQ(frames.back(), 1000 + 1270);
}

TEST_F(OnsetRecorderTest, ASoundThatFillsItsMemoryEndsThere) {
    player->set("Export 24bit", 0.0f);
    player->set("Export Stereo", 0.0f);
    player->set("Loop Record", 1.0f);
    constexpr int capacity = 26460000 / 256 * 256;
    // Six bursts make 28800000 frames, more than the 26459904 of capacity. The file may fall short
    // of that by less than a block of 256 frames.
    for (int done = 0; done < capacity + 48000; done += 4800000) burst(4800000);
    player->set("Loop Record", 0.0f);
    pause();
    burst(3001);  // there is no room left for it
    pause();
    EXPECT_THAT(exported(), ElementsAre(testing::AllOf(testing::Gt(capacity - 256), testing::Le(capacity))));
}

#ifndef _WIN32
TEST_F(OnsetRecorderTest, TellsWhatCouldntBeSavedAndSavesItWithTheNextPress) {
    // Notices left by earlier tests would be taken for the one expected below.
    while (takeNotice()) {
    }
    burst(1001);
    pause();
    burst(48001);
    pause();
    {
        // Leaves room for the file of 1000 frames, but not for that of 48000. The limit ends with
        // this block, so the export further down can succeed.
        const FullDisk disk(20000);
        press("Export");
        std::optional<Notice> notice;
        for (int i = 0; i < 1000 && !(notice = takeNotice()); ++i) juce::Thread::sleep(5);
        ASSERT_TRUE(notice);
        EXPECT_EQ(notice->title, "Couldn't Save Recording");
        EXPECT_TRUE(notice->text.contains("Slot 2")) << notice->text;
        EXPECT_EQ(files("*").size(), 1) << "no half one stays";
    }
    desktop.deleteRecursively();
    burst(2001);
    pause();
    // The sound of 1000 frames was saved and isn't exported again, though its file has been
    // deleted since. The one that failed is still due, and the new one joins it.
    EXPECT_THAT(exported(), ElementsAre(48000, 2000)) << "the first one has its file";
}
#endif

TEST_F(OnsetRecorderTest, WhatExportHasSelectedIsntTheNextExport) {
    burst(1001);
    pause();
    press("Export");
    burst(2001);
    pause();
    // Export selects everything if nothing is selected. If that selection stayed in force for the
    // next export, the sound recorded since would be left out.
    EXPECT_THAT(exported(), ElementsAre(1000, 2000));

    desktop.deleteRecursively();
    open(48000.0);
    burst(1001);
    pause();
    press("Export");
    burst(2001);
    pause();
    // Delete, unlike the next Export, does act on what Export has selected: the first sound goes,
    // the newer one stays.
    press("Delete");
    EXPECT_THAT(exported(), ElementsAre(2000));
}

// A loop of a bar must last a bar, however quiet its ends are, and whenever it is started.
TEST_F(OnsetRecorderTest, ALoopIsAsLongAsItWasRecorded) {
    player->set("Record", 0.0f);
    // Moves the start of the loop away from the start of the song by 100 frames, so that it falls
    // at an odd place.
    player->play(Stereo(std::vector<float>(100)));
    player->set("Loop Record", 1.0f);
    player->set("Record", 1.0f);
    // The silence counts as part of the loop: 24000 + 48000 + 24000 = 96000 frames, and no frame
    // is taken off at the start.
    player->play(Stereo(std::vector<float>(24000)));
    burst(48000);
    player->play(Stereo(std::vector<float>(24000)));
    player->set("Record", 0.0f);
    pause();
    EXPECT_THAT(exported(), ElementsAre(96000));
}

TEST_F(OnsetRecorderTest, ALoopOfAnyLengthEndsWithoutAClick) {
    player->set("Loop Record", 1.0f);
    // 4874 frames are 10.15 periods of 480, so the loop stops in mid-wave at about 0.41, and 10
    // frames past a multiple of 256. A fade over just those 10 would step by 0.04; the sine's own
    // steps stay below 0.007.
    player->play(Stereo(sine(100.0, 48000.0, 19 * 256 + 10, 0.5)));
    player->set("Record", 0.0f);
    pause();
    exported();
    EXPECT_LT(saved()[0].step, 0.02f);
}

// What counts is how loud the sound is after its fade.
TEST_F(OnsetRecorderTest, ALoopWhoseEndWasLoudestIsNormalisedToFullLevel) {
    player->set("Loop Record", 1.0f);
    std::vector<float> sound = sine(100.0, 48000.0, 19 * 256 + 10, 0.1);
    // The fade lowers these last 30 frames. A gain taken from the 0.9 before it would leave the
    // file's peak below 1.
    std::fill(sound.end() - 30, sound.end(), 0.9f);
    player->play(Stereo(sound));
    player->set("Record", 0.0f);
    pause();
    press("Select All");
    press("Normalize");
    exported();
    EXPECT_NEAR(saved()[0].peak, 1.0f, 1e-6f);
}

TEST_F(OnsetRecorderTest, AStopOfTheSongEndsTheSoundAndLeavesTheButtons) {
    burst(3001);
    player->transport.isPlaying = false;
    burst(5001);  // the input goes on, but isn't part of the song
    player->transport.isPlaying = true;
    // Record isn't set again after the stop, so this sound is recorded only if the button has
    // stayed on.
    burst(7001);
    player->transport.isPlaying = false;
    EXPECT_THAT(exported(), ElementsAre(2999, 6999)) << "the last frame fades to 0 as well";
}

// Whatever is pressed while a sound rings, each one that wasn't deleted is exported whole, and once.
TEST_F(OnsetRecorderTest, LosesNoSoundWhateverIsPressed) {
    struct Kept {
        int frames;
        bool isSelected;
    };
    std::vector<Kept> kept;
    // The fixed seed gives the same presses in every run, so a failure can be repeated.
    std::mt19937 random(7);
    constexpr const char* buttons[] = { "Select All",   "Select None", "Select Inv",   "Normalize",    "Delete",
                                        "Reorder Peak", "Reorder RMS", "Reorder Note", "Reorder Date", "Export" };
    for (int i = 0; i < 400; ++i) {
        // Each length occurs once, so it identifies its sound in the files even after the slots
        // were reordered.
        const int frames = 600 + 7 * i, half = frames / 2;
        // Read before Delete is applied: a sound that starts while all 128 slots are taken isn't
        // kept, even if the button frees some while it rings.
        const bool hasRoom = kept.size() < 128;
        const std::string_view button = buttons[random() % std::size(buttons)];
        burst(half);
        player->set(button, 1.0f);
        burst(frames - half);
        player->set(button, 0.0f);
        // Must come before the push_back(), as the ringing sound is not yet among those that
        // Delete can remove.
        if (button == "Delete") std::erase_if(kept, [](const Kept& sound) { return sound.isSelected; });
        if (hasRoom) kept.push_back({ frames - 1, false });
        pause();
        if (button == "Export") press("Select None");  // if none is selected, Export selects all
        for (Kept& sound : kept) {
            // The last entry is the sound that rang during the press, which the selection doesn't
            // reach. Without room there was no such sound, and the last entry is an older one that
            // is selected like the rest.
            if (button == "Select All") sound.isSelected = &sound != &kept.back() || !hasRoom;
            if (button == "Select None" || button == "Export") sound.isSelected = false;
            if (button == "Select Inv" && (&sound != &kept.back() || !hasRoom)) sound.isSelected = !sound.isSelected;
        }
    }
    // Otherwise a selection left by the last presses would limit the export to a part of the
    // sounds.
    press("Select All");
    std::vector<int> expected;
    for (const Kept& sound : kept) expected.push_back(sound.frames);
    EXPECT_THAT(exported(), UnorderedElementsAreArray(expected));
}

}  // namespace
}  // namespace tovex

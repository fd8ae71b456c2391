// The plug-in in a host's hands: any block size, any transport, MIDI, mono and stereo.

#include "engine/chain/midi_map.h"
#include "engine/chain/preferences.h"
#include "engine/dsp/toolbox/files.h"
#include "tests/plugin/plugin_rig.h"
#include "tests/support/allocations.h"
#include "tests/support/message_loop.h"

#include <atomic>
#include <cstdint>
#include <optional>
#include <set>
#include <thread>

namespace tovex {
namespace {

using Playing = PluginTest;

// Takes an offline render in blocks of 64 as the reference. Live, the same blocks have to give
// nearly the same samples, and larger blocks may differ a little more: 1e-6 against 1e-4. Three
// effects are turned up, so that there is enough running that could depend on the block size.
TEST_F(Playing, SoundsTheSameAtEveryBlockSize) {
    const auto input = makeTestSound(TestSound::drums, 3.0, 48000.0);
    const auto play = [&](std::vector<int> blocks, bool offline) {
        KELOAudioProcessor plugin;
        for (const auto* name : { "Pitch", "Ring" }) control(plugin, name).setValue(1.0f);
        control(plugin, "Drive").setValue(0.5f);
        RenderSettings settings;
        settings.blockSizes = std::move(blocks);
        settings.isOffline = offline;
        return render(plugin, input, settings).sound;
    };
    // Slightly more than half a second. Both sounds are cut at the same sample, so they stay
    // aligned. The offline comparisons below need no cut.
    const auto withoutStart = [&](const juce::AudioBuffer<float>& sound) {
        constexpr int start = 24100;  // live, a new plug-in fades in
        juce::AudioBuffer<float> rest(2, sound.getNumSamples() - start);
        for (int c : { 0, 1 }) rest.copyFrom(c, 0, sound, c, start, rest.getNumSamples());
        return rest;
    };
    const auto reference = play({ 64 }, true);
    EXPECT_TRUE(isFinite(reference));
    // Live, a block passes unchanged while another thread is in the engine. On a busy machine that can happen.
    float liveDifference = 1.0f;
    // The difference starts above the limit, so at least one live render is made. Each try has a
    // new plug-in, and the first one that matches ends the loop. A real difference fails all ten.
    for (int tries = 0; tries < 10 && liveDifference >= 1e-6f; ++tries)
        liveDifference = largestDifference(withoutStart(reference), withoutStart(play({ 64 }, false)));
    EXPECT_LT(liveDifference, 1e-6f) << "live";
    EXPECT_LT(largestDifference(reference, play({ 512 }, true)), 1e-4f);
    EXPECT_LT(largestDifference(reference, play({ 8192 }, true)), 1e-4f);
}

#ifndef __SANITIZE_ADDRESS__
/// In a project with many instances, each page costs more than the work that is done on it.
TEST_F(Playing, ReadsGeneratorsThatMoveOnFewPages) {
    // Address sanitizer pads and spreads what is allocated, so the count of pages would mean
    // nothing in its builds. The rebuild comes between the two renders, so what is awake at the
    // end belongs to the rebuilt structure of a plug-in that has played.
    KELOAudioProcessor plugin;
    render(plugin, makeTestSound(TestSound::drums, 0.5, 48000.0), {});
    plugin.rebuildStructure();
    render(plugin, makeTestSound(TestSound::drums, 0.5, 48000.0), {});
    // A set, because objects on the same page count once: addresses 0x5010 and 0x5f00 both divide
    // down to page 5.
    std::set<std::uintptr_t> pages;
    const auto& moving = plugin.fx_chain.tree->awake;
    for (const SG_Processor* node : moving)
        for (const void* object : { static_cast<const void*>(node), static_cast<const void*>(node->sg) })
            pages.insert(reinterpret_cast<std::uintptr_t>(object) / 4096);
    EXPECT_GT(moving.size(), 10u);
    // Each node brings two objects. With 20 nodes awake, the 40 objects may begin on no more than
    // 24 pages. The check above keeps a nearly empty list from passing.
    EXPECT_LE(pages.size(), moving.size() + 4) << "of " << 2 * moving.size() << " objects";
}
#endif

// Ardour asks for one input on a mono track, and sends two. The right one is silent until the player connects it.
TEST_F(Playing, AMonoTrackInArdourSoundsOnBothSides) {
    const auto mono = juce::AudioChannelSet::mono(), stereo = juce::AudioChannelSet::stereo();
    const auto both = makeTestSound(TestSound::voice, 0.5, 48000.0);
    auto left = both;
    left.clear(1, 0, left.getNumSamples());

    KELOAudioProcessor inArdour, elsewhere;
    // Set by hand and before the layout is asked for, since the number of inputs that a mono
    // layout gets depends on it. The test then gives the same result in whatever program it runs.
    inArdour.isInArdour = true;
    elsewhere.isInArdour = false;
    for (auto* const plugin : { &inArdour, &elsewhere }) ASSERT_TRUE(plugin->setBusesLayout({ { mono }, { stereo } }));
    ASSERT_EQ(inArdour.getTotalNumInputChannels(), 2) << "or JUCE discards what Ardour sends";
    EXPECT_EQ(elsewhere.getTotalNumInputChannels(), 1);
    const auto sound = render(inArdour, left, {}).sound;
    EXPECT_GT(sound.getMagnitude(1, 0, sound.getNumSamples()), 0.05f);
    // Not a sample may differ: with a silent right input, the instance in Ardour must sound like
    // one that has a single input.
    EXPECT_EQ(largestDifference(sound, render(elsewhere, left, {}).sound), 0.0f);

    auto right = both;
    right.clear(0, 0, right.getNumSamples());
    EXPECT_GT(render(inArdour, right, {}).sound.getMagnitude(1, 0, right.getNumSamples()), 0.05f);
}

// A mono output gets the left side of the stereo sound, not the sum of both. SWAY is at its end to
// pull the sides apart, and the assertion in the middle makes sure that it did, because with equal
// sides a mixture of them would pass too.
TEST_F(Playing, OneOutputCarriesTheLeftSide) {
    const auto mono = juce::AudioChannelSet::mono(), stereo = juce::AudioChannelSet::stereo();
    auto left = makeTestSound(TestSound::voice, 2.0, 48000.0);
    left.clear(1, 0, left.getNumSamples());
    const auto play = [&](const juce::AudioChannelSet& output) {
        KELOAudioProcessor plugin;
        EXPECT_TRUE(plugin.setBusesLayout({ { mono }, { output } }));
        control(plugin, "Sway").setValue(1.0f);
        return render(plugin, left, {}).sound;
    };
    auto sides = play(stereo), one = play(mono);
    // These buffers refer to the samples of sides and copy nothing, so sides has to stay alive and
    // unchanged while they are used. The second begins one channel pointer further, at the right
    // side.
    const juce::AudioBuffer<float> onTheLeft(sides.getArrayOfWritePointers(), 1, sides.getNumSamples()),
        onTheRight(sides.getArrayOfWritePointers() + 1, 1, sides.getNumSamples());
    ASSERT_GT(largestDifference(onTheLeft, onTheRight), 0.05f) << "the sound must move to a side";
    EXPECT_LT(largestDifference(onTheLeft, one), 1e-5f);
}

// Some hosts bounce one region directly after the other, without telling the plug-in that they bounce.
TEST_F(Playing, ABounceBeginsWithNothingOfTheOneBefore) {
    // The song begins with 0.1 s of silence. Whatever sounds in the first 5 ms of the next bounce
    // is therefore left over from the one before, which ends in the middle of the tone.
    auto song = steadyTone(2.0);
    song.clear(0, 4800);
    RenderSettings unannounced;
    unannounced.isOffline = false;
    KELOAudioProcessor plugin;
    const auto first = render(plugin, song, unannounced).sound;
    ASSERT_GT(first.getMagnitude(first.getNumSamples() - 2, 2), 0.003f) << "it ends within the sound";
    // On a busy machine a bounce can stall near its end. Then it can't be told from a song that is played.
    float remains = 1.0f;
    for (int tries = 0; tries < 10 && remains >= 1e-4f; ++tries)
        remains = render(plugin, song, unannounced).sound.getMagnitude(0, 240);
    EXPECT_LT(remains, 1e-4f);
}

// The effects count at least 44100 samples in a second, the song as many as the host has. From its first block on.
TEST_F(Playing, TheShapesAreOnTheBeatAtEverySampleRate) {
    for (const double rate : { 22050.0, 32000.0, 44100.0, 192000.0 }) {
        KELOAudioProcessor plugin;
        RenderSettings settings;
        settings.sampleRate = rate;
        // One block of a tenth of a second is the whole render: 2205 samples at 22050 Hz, 19200 at
        // 192000 Hz. An error in the very first block can't be evened out by later ones.
        settings.blockSizes = { static_cast<int>(rate / 10.0) };
        render(plugin, steadyTone(0.1, rate), settings);
        int shapes = 0;
        for (const SG_Processor* node : plugin.fx_chain.tree->awake) {
            const SG_Settings& generator = node->sg->settings;
            // Shapes that follow the bar have a place that can be told from the song's time, the
            // others are skipped. They are counted, so that the test can't pass for want of any.
            if (generator.SG_MODE != SgMode::lfo || generator.SG_SYNC != SgSync::bar) continue;
            ++shapes;
            // At 120 bpm, 0.1 s is 0.2 beats, and a bar has four, so the phase is 0.05. The
            // tolerance of 1e-4 of a bar is 0.2 ms.
            EXPECT_NEAR(generator.lfo_phase, 0.2 / 4.0, 1e-4) << "of a bar at " << rate;
        }
        EXPECT_GT(shapes, 0);
    }
}

TEST_F(Playing, SurvivesWhateverAHostDoes) {
    KELOAudioProcessor plugin;
    // Sample rates that no device has, together with a block size of 0. The same plug-in goes on
    // to play afterwards and has to recover from them.
    for (const double damaged : { 0.0, -1.0, 1e15, HUGE_VAL }) plugin.prepareToPlay(damaged, 0);
    RenderSettings settings;
    settings.blockSizes = { 1, 64, 8192, 0, 63, 500, 65, 3 };
    settings.announcedBlockSize = 64;  // some hosts send more than they announced
    settings.transport = { { 0.3, TransportMove::stop },
                           { 0.5, TransportMove::play },
                           { 0.7, TransportMove::jump, 700.0 },
                           { 0.9, TransportMove::tempo, 0.0 },
                           { 1.1, TransportMove::tempo, 1e9 },
                           { 1.3, TransportMove::tempo, NAN },
                           { 1.5, TransportMove::loop, 0.0, 0.01 },
                           { 1.8, TransportMove::jump, -8.0 },
                           { 2.0, TransportMove::tempo, 97.3 } };
    // Eighteen parameters move one after another, 0.1 s apart, to 0, 0.5 or 1. The controllers
    // below run through 16 channels, and the last one comes at 1.98 s. The sound of 2.2 s is long
    // enough for all of it.
    for (int i = 0; i < 18; ++i) settings.automation.push_back({ 0.1 * i, i, static_cast<float>(i % 3) * 0.5f });
    for (int i = 0; i < 100; ++i)
        settings.midi.push_back({ 0.02 * i, juce::MidiMessage::controllerEvent(1 + i % 16, i, i) });
    for (const double rate : { 22050.0, 44100.0, 192000.0 }) {
        settings.sampleRate = rate;
        EXPECT_TRUE(isFinite(render(plugin, makeTestSound(TestSound::voice, 2.2, rate), settings).sound)) << rate;
    }
    // From a faulty plug-in in front of this one. Such a sample must neither silence the plug-in nor ring on in it.
    for (const float bad : { NAN, INFINITY, 1e38f }) {
        auto poison = steadyTone(0.5);
        poison.setSample(0, 1000, bad);
        poison.setSample(1, 9000, bad);
        const auto after = render(plugin, poison, {}).sound;
        // The last 0.1 s of half a second. The second bad sample is at 9000, 0.2 s earlier, so
        // what is measured is the state it leaves behind and not the sample itself.
        const float level = after.getMagnitude(0, after.getNumSamples() - 4800, 4800);
        EXPECT_TRUE(level > 0.01f && level < 1.0f) << bad << " leaves " << level;
    }
}

// There is no expectation: the test passes if the destructor at the end of the scope returns while
// reports wait in both directions.
TEST_F(Playing, ClosesWhileReportsAreOnTheirWay) {
    KELOAudioProcessor plugin;
    plugin.editor_alive = true;
    render(plugin, steadyTone(0.3), {});                          // what the window hasn't fetched yet
    plugin.set_ZARN_Preference(Preference::waveforms, true, "");  // what no block has sent yet
}

// Some hosts load and close projects on a thread of their own.
TEST_F(Playing, ClosesOnAnotherThreadWhileItReportsToTheHost) {
    // Its callback dawdles for 10 ms and says so first. That gives the loader time to delete the
    // plug-in in the middle of a report.
    struct Host : juce::AudioProcessorListener {
        void audioProcessorParameterChanged(juce::AudioProcessor*, int, float) override {
            isBusy = true;
            juce::Thread::sleep(10);
        }
        void audioProcessorChanged(juce::AudioProcessor*, const ChangeDetails&) override {}
        std::atomic<bool> isBusy{ false };
    };
    std::atomic<int> closed{ 0 };
    std::thread loader([&] {
        for (; closed < 5; ++closed) {
            // The host is declared first and so outlives the plug-in, which still has it as a
            // listener when it is deleted.
            Host host;
            auto plugin = std::make_unique<KELOAudioProcessor>();
            plugin->addListener(&host);
            plugin->presets.read(presetFolder().getChildFile("Bass Engine.txt"))->applyTo(plugin->fx_chain);
            // Waits until the first report is under way, for 5 s or a little more at the longest.
            // Applying the preset above is what gives the plug-in something to report.
            for (int i = 0; i < 5000 && !host.isBusy; ++i) juce::Thread::sleep(1);
            plugin.reset();
        }
    });
    // This thread has to go on serving messages while the loader works, and it would serve none if
    // it were waiting in join(). closed is atomic because both threads use it.
    EXPECT_TRUE(test::pumpUntil([&] { return closed == 5; }));
    loader.join();
}

// Others show a box in the middle of a report, and messages go on arriving.
TEST_F(Playing, SurvivesAHostThatServesMessagesDuringAReport) {
    struct Host : juce::AudioProcessorListener {
        void audioProcessorParameterChanged(juce::AudioProcessor*, int, float) override {
            // The first report alone stays in here. Those that arrive while it pumps come in
            // through the same callback, are counted and return at once; otherwise each would open
            // a loop inside the last.
            if (reports++ > 0) return;
            const auto end = juce::Time::getMillisecondCounter() + 700;  // the next tick comes after 300
            test::pumpUntil([end] { return juce::Time::getMillisecondCounter() > end; });
        }
        void audioProcessorChanged(juce::AudioProcessor*, const ChangeDetails&) override {}
        int reports = 0;
    };
    Host host;
    KELOAudioProcessor plugin;
    plugin.addListener(&host);
    plugin.presets.read(presetFolder().getChildFile("Bass Engine.txt"))->applyTo(plugin.fx_chain);
    EXPECT_TRUE(test::pumpUntil([&] { return host.reports > 5; }));
    plugin.removeListener(&host);
}

TEST_F(Playing, NeverAllocatesWhileItPlays) {
    KELOAudioProcessor plugin;
    // The order in which a host does it: first the rate and block size are stored in the base
    // class, then prepareToPlay() may allocate. The blocks after that have to do without.
    plugin.setRateAndBufferSizeDetails(48000.0, 512);
    plugin.prepareToPlay(48000.0, 512);
    juce::AudioBuffer<float> buffer(2, 512);
    juce::MidiBuffer midi;
    midi.addEvent(juce::MidiMessage::noteOn(1, 60, 0.5f), 3);
    midi.addEvent(juce::MidiMessage::controllerEvent(1, 7, 99), 100);
    auto& parameters = plugin.getParameters();
    for (int block = 0; block < 300; ++block) {
        for (int i = 0; i < 512; ++i)
            for (int channel = 0; channel < 2; ++channel)
                buffer.setSample(channel, i, 0.3f * static_cast<float>((i * 37 + channel) % 100) / 100.0f);
        // One parameter a block, in turn, goes to one of seven positions from 0 to 1. Block 9, for
        // example, asks for 2/6. The 300 blocks last 3.2 s.
        parameters[block % parameters.size()]->setValue(static_cast<float>(block % 7) / 6.0f);
        // The count covers processBlock() alone. Setting the parameter and filling the buffer,
        // which the last block has overwritten, happen before it.
        EXPECT_EQ(allocationsIn([&] { plugin.processBlock(buffer, midi); }), 0) << "block " << block;
    }
}

TEST_F(Playing, AcceptsTheLayoutsOfItsTracks) {
    struct Case {
        int in, out;
        bool isAccepted;
    };
    constexpr Case cases[] = { { 1, 1, true }, { 1, 2, true }, { 2, 2, true }, { 2, 1, false }, { 0, 2, false } };
    for (const Case& c : cases) {
        KELOAudioProcessor plugin;
        juce::AudioProcessor::BusesLayout layout;
        layout.inputBuses.add(juce::AudioChannelSet::canonicalChannelSet(c.in));
        layout.outputBuses.add(juce::AudioChannelSet::canonicalChannelSet(c.out));
        ASSERT_EQ(plugin.setBusesLayout(layout), c.isAccepted) << c.in << " to " << c.out;
        if (!c.isAccepted) continue;
        control(plugin, "Mix").setValue(0.0f);
        const auto tone = steadyTone(1.0);
        const auto sound = render(plugin, tone, {}).sound;
        EXPECT_EQ(sound.getNumChannels(), c.out);
        // With MIX at 0 the tone comes out at its own level of 0.25. Each output is measured by
        // itself, so a mono input has to fill both sides of a stereo output. The first 40000
        // samples are left out.
        for (int channel = 0; channel < c.out; ++channel)
            EXPECT_NEAR(sound.getMagnitude(channel, 40000, 8000), 0.25f, 0.001f) << c.in << " to " << c.out;
    }
}

// With everything turned down the chain is a wire.
TEST_F(Playing, IsTransparentWhenNothingIsTurnedUp) {
    for (const bool mixIsOff : { false, true }) {
        KELOAudioProcessor plugin;
        if (mixIsOff)
            control(plugin, "Mix").setValue(0.0f);
        else
            for (const char* name : { "Talk", "Pulse", "Sway", "Drive" }) control(plugin, name).setValue(0.0f);
        const auto input = makeTestSound(TestSound::drums, 3.0, 48000.0);
        // Holds output minus input after the loop. That works sample by sample, so a delay between
        // the two would fail as well.
        auto rest = render(plugin, input, {}).sound;
        for (int channel = 0; channel < 2; ++channel)
            rest.addFrom(channel, 0, input, channel, 0, input.getNumSamples(), -1.0f);
        EXPECT_LT(rest.getMagnitude(48000, 96000), 3e-5f) << (mixIsOff ? "Mix" : "knobs");  // -90 dB
    }
}

// "With Host": the effects sleep while the song is stopped. Neither stop nor start may click, and in between the input
// passes unchanged. A click has more treble than anything that these settings do to a low tone.
TEST_F(Playing, StopsAndStartsWithTheHostWithoutAClick) {
    // largestChange bounds the distance from the input over the whole measured stretch. 1.0 is far
    // more than such a tone needs and leaves the sound free; with MIX at 0 hardly anything may
    // change.
    struct Case {
        const char* name;
        std::vector<std::pair<const char*, float>> controls;
        float largestChange;
    };
    const Case cases[] = { { "place", { { "Sway", 1.0f } }, 1.0f },
                           { "melody", { { "Pitch", 1.0f }, { "Melody", 0.9f } }, 1.0f },
                           { "mix", { { "Sway", 1.0f }, { "Mix", 0.0f } }, 0.01f } };  // the untouched sound
    const auto tone = steadyTone(4.0);
    for (const Case& c : cases) {
        KELOAudioProcessor plugin;
        for (const char* name : { "Pulse", "Talk" }) control(plugin, name).setValue(0.0f);
        for (const auto& [name, value] : c.controls) control(plugin, name).setValue(value);
        control(plugin, "With Host").setValue(1.0f);
        RenderSettings settings;
        settings.transport = { { 2.003, TransportMove::stop }, { 2.511, TransportMove::play } };
        const auto sound = render(plugin, tone, settings).sound;
        const float* const samples = sound.getReadPointer(0);
        const float* const input = tone.getReadPointer(0);
        float sharpest = 0.0f, standing = 0.0f, always = 0.0f;
        for (int i = 72000; i < 132000; ++i) {
            // The third difference of the wave. It nearly cancels a low tone, while a step shows
            // at twice its height, so 0.02 stands for a step of about 0.01.
            sharpest = std::max(sharpest,
                                std::abs(samples[i] - 3.0f * samples[i - 1] + 3.0f * samples[i - 2] - samples[i - 3]));
            always = std::max(always, std::abs(samples[i] - input[i]));
            // From 122 ms after the stop, at sample 96144, to 11 ms before the start, at 120528.
            // In between the output has to equal the input exactly.
            if (i > 102000 && i < 120000) standing = std::max(standing, std::abs(samples[i] - input[i]));
        }
        EXPECT_LT(sharpest, 0.02f) << c.name;
        EXPECT_EQ(standing, 0.0f) << c.name;
        EXPECT_LT(always, c.largestChange) << c.name;
    }
}

// However long the host was stopped before, and whatever was heard meanwhile.
TEST_F(Playing, TwoBouncesFromOnePlaceSoundTheSame) {
    const auto song = makeTestSound(TestSound::pad, 1.0, 48000.0);
    // The host stands still for some samples and sends the beginning of the song meanwhile; then
    // it plays the song from its start. What comes after the start is cut out, so renders with
    // different waits line up. standing mustn't exceed the length of the song, 48000 samples.
    const auto bounce = [&](const juce::File& preset, int standing) {
        KELOAudioProcessor plugin;
        plugin.presets.read(preset)->applyTo(plugin.fx_chain);
        juce::AudioBuffer<float> input(2, standing + song.getNumSamples());
        for (int c : { 0, 1 }) {
            input.copyFrom(c, 0, song, c, 0, standing);
            input.copyFrom(c, standing, song, c, 0, song.getNumSamples());
        }
        RenderSettings settings;
        settings.blockSizes.assign(1000, 512);
        // The whole wait is one block, so play begins on the edge of a block. 999 blocks of 512
        // samples follow, more than the song needs, so the odd first size can't come round again.
        settings.blockSizes.front() = standing;
        settings.startsPlaying = false;
        settings.transport = { { standing / 48000.0, TransportMove::play } };
        const auto sound = render(plugin, input, settings).sound;
        juce::AudioBuffer<float> bounced(2, song.getNumSamples());
        for (int c : { 0, 1 }) bounced.copyFrom(c, 0, sound, c, standing, song.getNumSamples());
        return bounced;
    };
    // Made for its side effect: the preset files are looked up below, and an instance puts them
    // into the folder.
    const KELOAudioProcessor installer;
    struct Case {
        const char *preset, *what;
    };
    for (const Case& c : { Case{ "Beat Stutter", "a gate" },
                           { "Play Gong", "a ring" },
                           { "Drift Foghorn", "a loop of what came in" },
                           { "Voice Choir", "the melody" },
                           { "Wild Circuit", "all of them" } }) {
        const auto preset = presetFolder().getChildFile(juce::String(c.preset) + ".txt");
        ASSERT_TRUE(preset.existsAsFile()) << c.preset;
        EXPECT_LT(largestDifference(bounce(preset, 30000), bounce(preset, 41234)), 1e-5f) << c.what;
    }
}

// Hosts begin a bounce with blocks of any length, depending on the delays in their mixer.
TEST_F(Playing, ABounceSoundsTheSameWhereverItsBlocksBegin) {
    const KELOAudioProcessor installer;
    struct Case {
        const char *preset, *what;
    };
    constexpr Case cases[] = { { "INIT", "the vowel, the limiter and the gate" },
                               { "Play Gong", "the ring, which rests while nothing sounds" },
                               { "Drift Foghorn", "a loop of what came in" },
                               { "Keys Bells", "the melody, which finds its way back to the wave" },
                               { "Bass Fuzz", "grit, which raises every difference by 60 dB" } };
    for (const double rate : { 44100.0, 48000.0 }) {
        auto song = makeTestSound(TestSound::drums, 3.0, rate);
        // Silence at the start, and again for 40000 samples from 70001 on, gives the effects a
        // chance to rest and to wake within a block.
        song.clear(0, 5000);
        song.clear(70001, 40000);
        for (const Case& c : cases) {
            const auto bounce = [&](int firstBlock, int otherBlocks) {
                KELOAudioProcessor plugin;
                plugin.presets.read(presetFolder().getChildFile(juce::String(c.preset) + ".txt"))
                    ->applyTo(plugin.fx_chain);
                RenderSettings settings;
                settings.sampleRate = rate;
                settings.blockSizes.assign(10000, otherBlocks);
                settings.blockSizes.front() = firstBlock;
                settings.transport = { { 0.0, TransportMove::jump, 2.7 } };  // between two slices of the grid
                return render(plugin, song, settings).sound;
            };
            const auto expected = bounce(512, 512);
            EXPECT_GT(expected.getMagnitude(0, expected.getNumSamples()), 0.1f) << c.preset;
            for (const auto& [first, others] : { std::pair(272, 512), std::pair(17, 512), std::pair(37, 37) })
                EXPECT_LT(largestDifference(expected, bounce(first, others)), 1e-5f)
                    << c.what << ", at " << rate << " Hz in blocks of " << first << " and " << others;
        }
    }
}

// A mixer with delays runs some blocks before the song, so that its first beat isn't late.
TEST_F(Playing, ABounceSoundsTheSameHoweverEarlyItBegins) {
    constexpr double beatsPerSample = 120.0 / (60.0 * 48000.0);
    const auto song = makeTestSound(TestSound::pad, 2.0, 48000.0);
    const KELOAudioProcessor installer;
    for (const char* const preset : { "INIT", "Play Gong", "Drift Foghorn", "Wild Siren" }) {
        // Puts early samples of silence before the song and starts the transport just as far
        // before beat 0, so that the first beat meets the first sample of the song. The silence is
        // then cut off again, which makes renders with different starts comparable.
        const auto bounce = [&](int early, bool hasPlayed = false) {
            KELOAudioProcessor plugin;
            plugin.presets.read(presetFolder().getChildFile(juce::String(preset) + ".txt"))->applyTo(plugin.fx_chain);
            if (hasPlayed) {  // and was stopped before the first beat
                RenderSettings live;
                live.isOffline = false;
                live.transport = { { 0.0, TransportMove::jump, -16.0 } };
                render(plugin, song, live);
            }
            juce::AudioBuffer<float> input(2, early + song.getNumSamples()), bounced(2, song.getNumSamples());
            input.clear();
            for (int c : { 0, 1 }) input.copyFrom(c, early, song, c, 0, song.getNumSamples());
            RenderSettings settings;
            settings.blockSizes.assign(1000, 1024);
            settings.blockSizes.front() = early;
            settings.transport = { { 0.0, TransportMove::jump, -early * beatsPerSample } };
            const auto sound = render(plugin, input, settings).sound;
            for (int c : { 0, 1 }) bounced.copyFrom(c, 0, sound, c, early, song.getNumSamples());
            return bounced;
        };
        const auto expected = bounce(1776);
        EXPECT_GT(expected.getMagnitude(0, expected.getNumSamples()), 0.05f) << preset;
        for (const int early : { 1792, 1009 })
            EXPECT_LT(largestDifference(expected, bounce(early)), 1e-5f) << preset << ", " << early << " samples early";
        EXPECT_LT(largestDifference(expected, bounce(1009, true)), 1e-5f) << preset << ", after it has played";
    }
}

// Here the song itself sounds before beat 0, not silence as in the test above. Crossing beat 0
// mustn't reset anything: the render from beat -1 crosses it after half a second, the one from 63
// doesn't come near it.
TEST_F(Playing, ABounceGoesOnWhereTheSongSoundsBeforeItsFirstBeat) {
    const auto song = makeTestSound(TestSound::pad, 2.0, 48000.0);
    const KELOAudioProcessor installer;
    for (const char* const preset : { "INIT", "Drift Foghorn" }) {
        const auto bounce = [&](double firstBeat) {
            KELOAudioProcessor plugin;
            plugin.presets.read(presetFolder().getChildFile(juce::String(preset) + ".txt"))->applyTo(plugin.fx_chain);
            RenderSettings settings;
            settings.blockSizes = { 1000 };
            settings.transport = { { 0.0, TransportMove::jump, firstBeat } };
            return render(plugin, song, settings).sound;
        };
        EXPECT_LT(largestDifference(bounce(-1.0), bounce(63.0)), 1e-3f) << preset << ", the same place 16 bars later";
    }
}

// Hosts skip parts of a song, or bounce one part after another without a stop.
TEST_F(Playing, ABounceFollowsASongThatJumpsForwardAsWellAsBack) {
    const auto song = makeTestSound(TestSound::pad, 2.0, 48000.0);
    const auto bounce = [&](double firstBeat) {
        KELOAudioProcessor plugin;
        RenderSettings settings;
        settings.blockSizes = { 441 };  // the jump falls within a slice
        // After half a second the renders are at beats 1 and 49. Both go to 20.3, one forward and
        // one back. They start 12 bars apart and so at the same place in a bar, which makes them
        // comparable before the jump too.
        settings.transport = { { 0.0, TransportMove::jump, firstBeat }, { 0.5, TransportMove::jump, 20.3 } };
        return render(plugin, song, settings).sound;
    };
    EXPECT_LT(largestDifference(bounce(0.0), bounce(48.0)), 1e-3f);
}

// Some hosts open a project, or copy its plug-ins for a bounce, and send nothing before the song plays from any place.
TEST_F(Playing, AProjectSoundsWholeFromItsFirstSample) {
    const auto song = makeTestSound(TestSound::pad, 0.6, 48000.0);
    KELOAudioProcessor saved;
    control(saved, "Drive").setValue(1.0f);
    // Makes a new plug-in from the saved project and plays at once from beat 64, in the middle of
    // a song. No half second is cut from the live sound here: it has to match the bounce from its
    // first sample on.
    const auto play = [&](bool isOffline) {
        KELOAudioProcessor plugin;
        restore(plugin, stateOf(saved));
        RenderSettings settings;
        settings.blockSizes = { 64 };
        settings.isOffline = isOffline;
        settings.transport = { { 0.0, TransportMove::jump, 64.0 } };
        return render(plugin, song, settings).sound;
    };
    // On a busy machine, live blocks can pass unchanged.
    float difference = 1.0f;
    for (int tries = 0; tries < 10 && difference >= 1e-4f; ++tries)
        difference = largestDifference(play(true), play(false));
    EXPECT_LT(difference, 1e-4f);
}

// Some hosts bounce with a new plug-in, others with the one that the player has heard.
TEST_F(Playing, ABounceSoundsAsInANewPlugIn) {
    const auto song = makeTestSound(TestSound::pad, 1.0, 44100.0),
               before = makeTestSound(TestSound::drums, 1.03, 44100.0);
    RenderSettings settings;
    settings.sampleRate = 44100.0;
    settings.blockSizes = { 37 };
    const KELOAudioProcessor installer;
    const auto load = [this](KELOAudioProcessor& plugin, const char* preset) {
        plugin.presets.read(presetFolder().getChildFile(juce::String(preset) + ".txt"))->applyTo(plugin.fx_chain);
        plugin.fx_chain.HOST_PARAM_notify_host();
    };
    for (const char* preset : { "INIT", "Voice Choir", "Wild Circuit", "Drift Foghorn" }) {
        for (const bool followsHost : { false, true }) {
            // One plug-in has played drums with another preset, and the other has played nothing.
            // Both then get the same preset and the same switch, so a difference can come only
            // from what the used one remembers.
            KELOAudioProcessor fresh, used;
            load(used, "Wild Comet");
            render(used, before, settings);
            for (KELOAudioProcessor* plugin : { &fresh, &used }) {
                load(*plugin, preset);
                control(*plugin, "With Host").setValue(followsHost ? 1.0f : 0.0f);
            }
            EXPECT_LT(largestDifference(render(fresh, song, settings).sound, render(used, song, settings).sound), 1e-5f)
                << preset << (followsHost ? ", with its host" : "");
        }
    }
}

// While the old sound still fades out, or the new one in.
TEST_F(Playing, ABounceBeginsWithThePresetThatWasJustChosen) {
    const KELOAudioProcessor installer;
    const auto file = presetFolder().getChildFile("Bass Fuzz.txt");
    KELOAudioProcessor reference;
    reference.presets.read(file)->applyTo(reference.fx_chain);
    const auto expected = render(reference, steadyTone(0.1), {}).sound;
    // The old sound takes 43 ms to fade out, so one bounce starts in that fade and the other 3 ms
    // after it, in the next.
    for (const double seconds : { 0.02, 0.046 }) {
        KELOAudioProcessor plugin;
        RenderSettings live;
        live.isOffline = false;
        render(plugin, steadyTone(0.6), live);
        // deliver() takes the way of a choice made while playing, with fades, where applyTo()
        // above sets the chain directly.
        plugin.presets.deliver(plugin.preset_change.begin(), plugin.presets.read(file));
        render(plugin, steadyTone(seconds), live);
        EXPECT_LT(largestDifference(render(plugin, steadyTone(0.1), {}).sound, expected), 1e-4f)
            << seconds << " s after the choice";
    }
}

// Its first value differs from the project's, and the next one is the same again. Many hosts don't say that they
// bounce.
TEST_F(Playing, ABounceFollowsItsAutomationFromTheStart) {
    for (const bool isAnnounced : { true, false }) {
        KELOAudioProcessor plugin;
        // The project holds RING at 1, and so does the control. Automation then asks for 0 at the
        // start and for 1 again after 0.05 s. The second value equals the stored one and must
        // still count.
        control(plugin, "Ring").setValue(1.0f);
        render(plugin, steadyTone(0.1), {});
        restore(plugin, stateOf(plugin));
        RenderSettings settings;
        settings.isOffline = isAnnounced;
        const int ring = control(plugin, "Ring").getParameterIndex();
        settings.automation = { { 0.0, ring, 0.0f }, { 0.05, ring, 1.0f } };
        float lowest = 1.0f;
        settings.beforeBlock = [&](double seconds) {
            // Before the first block the automation hasn't arrived yet, so that call is left out.
            // lowest starts at 1 and falls to 0 only if the automation's first value really took
            // hold, which the end value can't show.
            if (seconds > 0.0) lowest = std::min(lowest, control(plugin, "Ring").getValue());
        };
        render(plugin, steadyTone(0.5), settings);
        EXPECT_EQ(lowest, 0.0f) << isAnnounced;
        EXPECT_EQ(control(plugin, "Ring").getValue(), 1.0f) << isAnnounced;
    }
}

// It begins with the position that the control had before the project came.
TEST_F(Playing, AutomationCountsAsSoonAsAProjectIsOpen) {
    KELOAudioProcessor saved, opened;
    control(saved, "Ring").setValue(1.0f);
    render(saved, steadyTone(0.1), {});
    // Raises RING from where a new plug-in has it to the project's 1. The automation's 0 must then
    // be taken as a move, though it is what the control showed before.
    restore(opened, stateOf(saved));
    RenderSettings live;
    live.isOffline = false;
    live.automation = { { 0.0, control(opened, "Ring").getParameterIndex(), 0.0f } };
    render(opened, steadyTone(0.1), live);
    EXPECT_EQ(control(opened, "Ring").getValue(), 0.0f);
}

// It ends where the control stood when the plug-in was made.
TEST_F(Playing, ANewInstanceFollowsItsFirstAutomation) {
    KELOAudioProcessor plugin;
    RenderSettings live;
    live.isOffline = false;
    live.automation = { { 0.0, control(plugin, "Ring").getParameterIndex(), 1.0f },
                        { 0.05, control(plugin, "Ring").getParameterIndex(), 0.0f } };
    // Reports to the host before each block, so the plug-in's own reports fall between the two
    // moves. They mustn't bring back the 1 after the 0 has come.
    live.beforeBlock = [&](double) { plugin.fx_chain.HOST_PARAM_notify_host(); };
    render(plugin, steadyTone(0.1), live);
    EXPECT_EQ(control(plugin, "Ring").getValue(), 0.0f);
}

TEST_F(Playing, AKeyboardPlaysTheRing) {
    KELOAudioProcessor plugin;
    RenderSettings settings;
    // Note 72 is C4 in this naming, which makes 60 C3. Neither the release nor a controller may
    // move the knob away from it.
    settings.midi = { { 0.01, juce::MidiMessage::noteOn(1, 72, 0.9f) },
                      { 0.02, juce::MidiMessage::noteOff(1, 72) },
                      { 0.03, juce::MidiMessage::controllerEvent(1, 20, 64) } };
    render(plugin, steadyTone(0.1), settings);
    EXPECT_EQ(control(plugin, "Note").getCurrentValueAsText(), "C4");
    plugin.set_ZARN_Preference(Preference::midiToNote, false, nullptr);
    settings.midi = { { 0.01, juce::MidiMessage::noteOn(1, 60, 0.9f) } };
    render(plugin, steadyTone(0.1), settings);
    EXPECT_EQ(control(plugin, "Note").getCurrentValueAsText(), "C4");
}

TEST_F(Playing, NotesLeaveTheHostAloneWhereThePlayerWantsIt) {
    struct Host : juce::AudioProcessorListener {
        void audioProcessorParameterChanged(juce::AudioProcessor*, int, float) override { hasHeard = true; }
        void audioProcessorChanged(juce::AudioProcessor*, const ChangeDetails&) override {}
        bool hasHeard = false;
    };
    for (const bool isTold : { true, false }) {
        writePreference(Preference::noteToHost, isTold, {});
        Host host;
        KELOAudioProcessor plugin;
        plugin.addListener(&host);
        RenderSettings settings;
        settings.midi = { { 0.01, juce::MidiMessage::noteOn(1, 72, 0.9f) } };
        render(plugin, steadyTone(0.1), settings);
        plugin.fx_chain.HOST_PARAM_notify_host(juce::Time::getMillisecondCounter());
        EXPECT_EQ(host.hasHeard, isTold);
        EXPECT_NEAR(control(plugin, "Note").getValue(), 72.0f / 127.0f, 1e-4f) << "it plays";
        plugin.removeListener(&host);
    }
}

// If a block arrives while the project is being saved, the input passes unchanged, and the MIDI of that block is used
// with the next one.
TEST_F(Playing, LosesNoMidiOfABlockThatFoundTheEngineTaken) {
    KELOAudioProcessor plugin;
    plugin.prepareToPlay(48000.0, 512);
    juce::AudioBuffer<float> buffer(2, 512);
    const auto play = [&](const juce::MidiMessage& message, bool isBypassed = false) {
        juce::MidiBuffer midi;
        midi.addEvent(message, 500);
        buffer.clear();
        isBypassed ? plugin.processBlockBypassed(buffer, midi) : plugin.processBlock(buffer, midi);
    };
    plugin.setNonRealtime(true);  // the plug-in's own thread may be inside, too; only a bounce waits for it
    auto& chain = plugin.fx_chain;
    const int talk = control(plugin, "Talk").getParameterIndex();
    const SG_ID master = chain
                             .MASTER_SG_CHAIN[static_cast<std::size_t>(
                                 chain.host.HOST_PARAMS[static_cast<std::size_t>(talk)]->HP_MASTER_INDEX)]
                             ->settings;
    // The next controller to arrive is bound to TALK. Controller 20 does that in the block below
    // and sets it too: 32/128 is 0.25.
    chain.MIDIMAP_start_learn(talk, master.ID_LV, master.ID_SG);
    play(juce::MidiMessage::controllerEvent(1, 20, 32));
    {
        // Takes the engine as a save would. The plug-in has to be in real time while blocks are
        // sent: a bounce would wait for the gate, and this same thread holds it, so the block
        // would never return. No block runs between the switch back and the end of the visit.
        const EngineGate::Visit visit(plugin.gate);
        plugin.setNonRealtime(false);
        play(juce::MidiMessage::controllerEvent(1, 20, 64));
        play(juce::MidiMessage::noteOn(1, 72, 0.9f));
        plugin.setNonRealtime(true);
    }
    EXPECT_EQ(control(plugin, "Talk").getValue(), 0.25f);
    // Controller 21 is bound to nothing. This block is there to let the plug-in catch up with the
    // two it missed: 64/128 gives 0.5, and the note is there as well.
    play(juce::MidiMessage::controllerEvent(1, 21, 0));
    EXPECT_EQ(control(plugin, "Talk").getValue(), 0.5f);
    EXPECT_EQ(control(plugin, "Note").getCurrentValueAsText(), "C4");
    for (const int value : { 32, 64 }) {  // while the effect fades out for the host's bypass, and after that
        play(juce::MidiMessage::controllerEvent(1, 20, value), true);
        EXPECT_EQ(control(plugin, "Talk").getValue(), static_cast<float>(value) / 128.0f);
    }
}

// Delay lines play the edges of the gap later, when the sound itself has long been whole again.
TEST_F(Playing, ABlockThatTheEffectsMissLeavesNoClickInThem) {
    // A block is missed every 9920 samples, about 0.2 s. The first 480 samples from the start of a
    // gap, 10 ms, aren't judged, because there the gap itself is heard.
    constexpr int blockSize = 64, distance = 155 * blockSize, settled = 480;
    const auto play = [&](bool missesBlocks) {
        KELOAudioProcessor plugin;
        plugin.presets.read(presetFolder().getChildFile("Voice Gnome.txt"))->applyTo(plugin.fx_chain);
        std::optional<EngineGate::Visit> visitor;
        RenderSettings live;
        live.isOffline = false;
        live.blockSizes = { blockSize };
        // The visitor holds the engine during exactly one block: it is let go before each block
        // and taken again at multiples of distance. The count lives in the lambda itself, hence
        // mutable.
        live.beforeBlock = [&, sample = 0](double) mutable {
            visitor.reset();
            if (missesBlocks && sample % distance == 0) visitor.emplace(plugin.gate);
            sample += blockSize;
        };
        const auto sound = render(plugin, steadyTone(3.0), live).sound;
        float largest = 0.0f;
        for (int missed = 3 * distance; missed + distance <= sound.getNumSamples(); missed += distance)
            largest = std::max(largest, largestStep(sound, missed + settled, missed + distance));
        return largest;
    };
    EXPECT_LT(play(true), 2.0f * play(false));
}

TEST_F(Playing, MidiCallsPresetsByTheirFileNames) {
    { const KELOAudioProcessor firstStart; }
    ASSERT_TRUE(
        presetFolder().getChildFile("Bass Engine.txt").copyFileTo(presetFolder().getChildFile("=C3 Engine.txt")));
    ASSERT_TRUE(presetFolder().getChildFile("Keys Rain.txt").copyFileTo(presetFolder().getChildFile("=7 Rain.txt")));
    struct Case {
        juce::MidiMessage message;
        bool preference;
        const char* name;
    };
    // Calls come on channel 2, by note or by program number, and the file name says which: =C3 or
    // =7. The other three mustn't call anything, each for a reason of its own: a velocity of 0,
    // the wrong channel, and the preference turned off.
    const Case cases[] = {
        { juce::MidiMessage::noteOn(2, 60, 0.5f), true, "=C3 Engine" },
        { juce::MidiMessage::programChange(2, 7), true, "=7 Rain" },
        { juce::MidiMessage::noteOn(2, static_cast<juce::uint8>(60), static_cast<juce::uint8>(0)), true,
          "INIT" },  // a key released
        { juce::MidiMessage::noteOn(1, 60, 0.5f), true, "INIT" },
        { juce::MidiMessage::noteOn(2, 60, 0.5f), false, "INIT" },
    };
    for (const Case& c : cases) {
        KELOAudioProcessor plugin;
        plugin.set_ZARN_Preference(4, c.preference, nullptr);
        RenderSettings settings;
        settings.midi = { { 0.01, c.message } };
        render(plugin, steadyTone(0.1), settings);
        EXPECT_STREQ(plugin.fx_chain.preset.PRESET_NAME, c.name);
    }
}

// A song calls a preset and plays its first note in the same moment. Reading the preset takes longer than that.
TEST_F(Playing, ANoteThatComesWithTheCallTunesThePreset) {
    { const KELOAudioProcessor firstStart; }
    ASSERT_TRUE(presetFolder().getChildFile("Play Flute.txt").copyFileTo(presetFolder().getChildFile("=C3 Flute.txt")));
    const auto call = juce::MidiMessage::noteOn(2, 60, 0.5f), note = juce::MidiMessage::noteOn(1, 69, 0.5f);
    const auto noteAfter = [](const std::vector<MidiMove>& midi) {
        KELOAudioProcessor plugin;
        plugin.set_ZARN_Preference(Preference::midiPresets, true, nullptr);
        RenderSettings settings;
        settings.midi = midi;
        render(plugin, steadyTone(0.1), settings);
        EXPECT_STREQ(plugin.fx_chain.preset.PRESET_NAME, "=C3 Flute");
        return control(plugin, "Note").getCurrentValueAsText();
    };
    // With the same time, the order of the two messages doesn't matter: note 69 wins over the
    // preset's own NOTE. In the last line it came 0.04 s earlier, belongs to the old sound and is
    // replaced.
    EXPECT_EQ(noteAfter({ { 0.05, call }, { 0.05, note } }), "A3");
    EXPECT_EQ(noteAfter({ { 0.05, note }, { 0.05, call } }), "A3");
    EXPECT_EQ(noteAfter({ { 0.01, note }, { 0.05, call } }), noteAfter({ { 0.05, call } })) << "the preset's own";
}

// When a song starts, many hosts send each controller's place in it, or put it to rest if the song doesn't move it.
TEST_F(Playing, AControllerThatComesWithTheCallMovesThePreset) {
    { const KELOAudioProcessor firstStart; }
    ASSERT_TRUE(
        presetFolder().getChildFile("Voice Gnome.txt").copyFileTo(presetFolder().getChildFile("=C3 Gnome.txt")));
    const float own = storedTalk("=C3 Gnome");
    // 96/128 is 0.75, which must win over the preset. A 0 is a controller at rest and must leave
    // the value that the preset stores.
    for (const auto& [sent, talk] : { std::pair(96, 0.75f), { 0, own } }) {
        KELOAudioProcessor plugin;
        plugin.set_ZARN_Preference(Preference::midiPresets, true, nullptr);
        auto& chain = plugin.fx_chain;
        const int place = control(plugin, "Talk").getParameterIndex();
        const SG_ID address =
            chain.MASTER_SG_CHAIN[static_cast<std::size_t>(chain.host.at(place)->HP_MASTER_INDEX)]->settings;
        chain.MIDIMAP_start_learn(place, address.ID_LV, address.ID_SG);
        RenderSettings settings;
        // The first message binds controller 1 to TALK, which start_learn has made ready. The
        // other two come together, the call before the controller.
        settings.midi = { { 0.0, juce::MidiMessage::controllerEvent(1, 1, 50) },
                          { 0.05, juce::MidiMessage::noteOn(2, 60, 0.5f) },
                          { 0.05, juce::MidiMessage::controllerEvent(1, 1, sent) } };
        render(plugin, steadyTone(0.1), settings);
        EXPECT_STREQ(chain.preset.PRESET_NAME, "=C3 Gnome");
        EXPECT_NEAR(control(plugin, "Talk").getValue(), talk, 1e-4f) << sent;
    }
}

// Nobody can answer the window's question while playing.
TEST_F(Playing, APresetCalledByMidiLeavesTheLearntKnobs) {
    { const KELOAudioProcessor firstStart; }
    ASSERT_TRUE(presetFolder().getChildFile("Keys Rain.txt").copyFileTo(presetFolder().getChildFile("=C3 Rain.txt")));
    const auto preferences = Paths::get(Folder::preferences);
    ASSERT_TRUE(saveMIDIMappingToFile({ { 1, 74, 0 } }, preferences.getChildFile("defaultusermidimapping.dat")));
    struct Case {
        const char* what;
        std::vector<const char*> learnt;
        bool hasDefaultMap;  // for sounds without learnt knobs
    };
    const Case cases[] = { { "presets hold no Catch", { "Talk", "Catch" }, false },
                           { "a default map", { "Talk" }, true } };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        // The file stays for the rest of the test, so the case with the default map has to be the
        // last one.
        if (c.hasDefaultMap) (void)replaceFile(preferences.getChildFile("midiauto.txt"), juce::String("On"));
        KELOAudioProcessor plugin, reopened;
        restore(reopened, stateOf(plugin));
        EXPECT_FALSE(reopened.fx_chain.midi.LEARN_PANEL_FLAG) << "nothing has been learnt yet";
        plugin.set_ZARN_Preference(Preference::midiPresets, true, nullptr);
        auto& chain = plugin.fx_chain;
        RenderSettings settings;
        // Controllers count up from 20, so TALK gets 20 and CATCH 21. Each knob needs its own
        // short render, because a controller binds to the knob that is being learnt at that
        // moment.
        for (int controller = 20; const char* const name : c.learnt) {
            const int place = control(plugin, name).getParameterIndex();
            const int master = chain.host.HOST_PARAMS[static_cast<std::size_t>(place)]->HP_MASTER_INDEX;
            const SG_ID address = chain.MASTER_SG_CHAIN[static_cast<std::size_t>(master)]->settings;
            chain.MIDIMAP_start_learn(place, address.ID_LV, address.ID_SG);
            settings.midi = { { 0.0, juce::MidiMessage::controllerEvent(1, controller++, 1) } };
            render(plugin, steadyTone(0.01), settings);
        }
        // The preset is called first. Controller 20 moves TALK 60 ms later, and 96/128 = 0.75
        // shows that it is still bound.
        settings.midi = { { 0.02, juce::MidiMessage::noteOn(2, 60, 0.5f) },
                          { 0.08, juce::MidiMessage::controllerEvent(1, 20, 96) } };
        render(plugin, steadyTone(0.1), settings);
        EXPECT_STREQ(chain.preset.PRESET_NAME, "=C3 Rain");
        EXPECT_EQ(control(plugin, "Talk").getValue(), 0.75f);

        restore(reopened, stateOf(plugin));
        EXPECT_TRUE(reopened.fx_chain.midi.LEARN_PANEL_FLAG) << "the window asks before it drops them";
    }
}

TEST_F(Playing, APresetCalledDuringTheHostsBypassIsThereAfterIt) {
    { const KELOAudioProcessor firstStart; }
    ASSERT_TRUE(presetFolder().getChildFile("Keys Rain.txt").copyFileTo(presetFolder().getChildFile("=C3 Rain.txt")));
    KELOAudioProcessor plugin;
    plugin.set_ZARN_Preference(Preference::midiPresets, true, nullptr);
    RenderSettings settings;
    settings.isOffline = false;
    settings.inRealTime = true;
    settings.transport = { { 0.1, TransportMove::bypass, 1.0 }, { 0.5, TransportMove::bypass, 0.0 } };
    settings.midi = { { 0.2, juce::MidiMessage::noteOn(2, 60, 0.5f) } };
    const auto sound = render(plugin, steadyTone(0.6), settings).sound;
    while (plugin.presets.isCalled()) juce::Thread::sleep(1);  // a slow disk takes its time
    EXPECT_STREQ(plugin.fx_chain.preset.PRESET_NAME, "=C3 Rain");
    // Samples 5000 to 23000 lie within the bypass, which lasts from 4800 to 24000.
    EXPECT_LT(largestStep(sound, 5000, 23000), 0.01f) << "the input passes unharmed";
}

// Players name the files in other programs, or in another instance, while this one plays.
TEST_F(Playing, MidiFindsPresetsUnderTheirPresentNames) {
    KELOAudioProcessor plugin;
    plugin.set_ZARN_Preference(Preference::midiPresets, true, nullptr);
    ASSERT_TRUE(presetFolder().getChildFile("Live Set").createDirectory().wasOk());
    struct Case {
        const char* name;
        juce::MidiMessage call;
    };
    // One file wanders through these names. The last two have neither note nor number, and program
    // 0 finds them both, in a folder of their own.
    const Case cases[] = { { "=C3 Engine", juce::MidiMessage::noteOn(2, 60, 0.5f) },
                           { "=D3 Engine", juce::MidiMessage::noteOn(2, 62, 0.5f) },
                           { "Live Set/=Engine", juce::MidiMessage::programChange(2, 0) },
                           { "Live Set/=Other Engine", juce::MidiMessage::programChange(2, 0) } };
    // Each round moves the file on from where the last one left it, so the former name is gone.
    // The plug-in is the same throughout and has to notice by itself.
    auto file = presetFolder().getChildFile("Bass Engine.txt");
    for (const auto& [name, call] : cases) {
        juce::Thread::sleep(20);  // disks count time in steps of some milliseconds
        const auto renamed = presetFolder().getChildFile(juce::String(name) + ".txt");
        ASSERT_TRUE(file.moveFileTo(renamed));
        file = renamed;
        RenderSettings settings;
        settings.midi = { { 0.01, call } };
        render(plugin, steadyTone(0.1), settings);
        EXPECT_STREQ(plugin.fx_chain.preset.PRESET_NAME, name);
    }
}

// Most songs begin with a drum. Until then hosts send silence, or what the microphone hears.
TEST_F(Playing, TheFirstHitOfTheSongIsWholeLiveToo) {
    constexpr int start = 24000;
    const auto drums = makeTestSound(TestSound::drums, 1.0, 48000.0);
    for (const float level : { 0.0f, 0.01f }) {
        auto song = steadyTone(0.5 + 1.0, 48000.0, level);
        for (const int side : { 0, 1 }) song.copyFrom(side, start, drums, side, 0, drums.getNumSamples());
        RenderSettings settings;
        settings.isOffline = settings.startsPlaying = false;
        settings.blockSizes = { 480 };
        settings.transport = { { 0.5, TransportMove::play } };
        float difference = 1.0f;  // on a busy machine, live blocks can pass unchanged
        for (int tries = 0; tries < 10 && difference >= 1e-6f; ++tries) {
            KELOAudioProcessor plugin;
            // With these knobs down the output must equal the input once the song plays, so a
            // fade-in would show as a difference in the first hit.
            for (const char* const name : { "Pulse", "Talk" }) control(plugin, name).setValue(0.0f);
            control(plugin, "With Host").setValue(1.0f);
            const auto sound = render(plugin, song, settings).sound;
            difference = 0.0f;
            for (int i = start; i < song.getNumSamples(); ++i)
                difference = std::max(difference, std::abs(sound.getSample(0, i) - song.getSample(0, i)));
        }
        EXPECT_LT(difference, 1e-6f) << "after " << level;
    }
}

// The effect comes slowly, but the song stays as loud as it is.
TEST_F(Playing, FadesInWhereItIsInsertedWhileTheSongPlays) {
    const auto song = makeTestSound(TestSound::pad, 0.7, 48000.0);
    const auto changeBetween = [&](float drive, int from, int to) {
        KELOAudioProcessor plugin;
        for (const char* const name : { "Pulse", "Talk" }) control(plugin, name).setValue(0.0f);
        control(plugin, "Drive").setValue(drive);
        RenderSettings live;
        live.isOffline = false;
        live.inRealTime = true;
        live.transport = { { 0.0, TransportMove::jump, 64.0 } };
        const auto sound = render(plugin, song, live).sound;
        float change = 0.0f;
        for (int i = from; i < to; ++i)
            change = std::max(change, std::abs(sound.getSample(0, i) - song.getSample(0, i)));
        return change;
    };
    // Without drive the song passes untouched from its first sample, so the fade may not dip the
    // level. With drive, the first 50 ms may change it by less than a fifth of what the last 100
    // ms show.
    EXPECT_LT(changeBetween(0.0f, 0, 33600), 1e-6f);
    EXPECT_LT(changeBetween(1.0f, 0, 2400), 0.2f * changeBetween(1.0f, 28800, 33600));
}

// Players compare with the original, and automate the bypass on bar lines, where the drums are.
TEST_F(Playing, TheHostsBypassTakesNothingFromADrum) {
    const auto input = makeTestSound(TestSound::drums, 2.0, 48000.0);
    for (const int block : { 1, 64, 480, 8192 }) {
        KELOAudioProcessor plugin;
        for (const char* const name : { "Pulse", "Talk" }) control(plugin, name).setValue(0.0f);
        RenderSettings settings;
        settings.blockSizes = { block };
        // The whole render is compared, both transitions included. With these knobs down the
        // plug-in's sound equals the input, so a fade between the two has to keep their sum at 1
        // or the level would dip.
        settings.transport = { { 0.5, TransportMove::bypass, 1.0 }, { 1.0, TransportMove::bypass, 0.0 } };
        EXPECT_LT(largestDifference(render(plugin, input, settings).sound, input), 1e-6f) << block;
    }
}

// Within 5 ms, but without a click.
TEST_F(Playing, TheHostsBypassLeavesOnlyTheInput) {
    const auto tone = steadyTone(1.0);
    for (const int block : { 1, 37, 480, 8192 }) {
        KELOAudioProcessor plugin;
        for (const char* const name : { "Pulse", "Talk" }) control(plugin, name).setValue(0.0f);
        control(plugin, "Drive").setValue(1.0f);
        RenderSettings settings;
        settings.blockSizes = { block };
        settings.transport = { { 0.3, TransportMove::bypass, 1.0 }, { 0.6, TransportMove::bypass, 0.0 } };
        const auto sound = render(plugin, tone, settings).sound;
        // Rounds up to the edge of a block, because the bypass can begin only there: 14400 stays
        // as it is for blocks of 480, becomes 14430 for 37 and 16384 for 8192. The 241 samples
        // added below are the 5 ms of the fade and one more.
        const auto firstBlockFrom = [&](int sample) { return (sample + block - 1) / block * block; };
        float left = 0.0f;
        for (int i = firstBlockFrom(14400) + 241; i < firstBlockFrom(28800); ++i)
            left = std::max(left, std::abs(sound.getSample(0, i) - tone.getSample(0, i)));
        EXPECT_EQ(left, 0.0f) << block;
        // The steps of the driven tone before the bypass, from 0.1 to 0.3 s, serve as the measure.
        // A click at either transition would stand out against them.
        EXPECT_LT(largestStep(sound, 9600), 1.5f * largestStep(sound, 4800, 14400)) << block;
    }
}

// The old sound fades out for 43 ms, and the new one fades in as long. The bypass begins or ends in between.
TEST_F(Playing, ABypassDuringAChangeOfPresetDoesntClick) {
    { const KELOAudioProcessor firstStart; }
    const auto file = presetFolder().getChildFile("INIT.txt");
    // The preset is chosen at 0.3 s, so its fades meet at about 0.343 s. The bypass begins early
    // in the first fade, at its very end, and in the second.
    for (const double bypassed : { 0.31, 0.34, 0.36 }) {
        KELOAudioProcessor plugin;
        RenderSettings settings;
        settings.isOffline = false;
        settings.blockSizes = { 64 };
        settings.transport = { { bypassed, TransportMove::bypass, 1.0 }, { 0.5, TransportMove::bypass, 0.0 } };
        bool isChosen = false;
        settings.beforeBlock = [&](double now) {
            // The time is checked first, so exchange() leaves the flag alone until 0.3 s. After
            // that it is set once, and the preset is chosen before a single block.
            if (now >= 0.3 && !std::exchange(isChosen, true))
                plugin.presets.deliver(plugin.preset_change.begin(), plugin.presets.read(file));
        };
        const auto sound = render(plugin, steadyTone(0.8), settings).sound;
        EXPECT_LT(largestStep(sound, 9600), 1.5f * largestStep(sound, 4800, 14400)) << bypassed;
    }
}

// Reading a file takes time, above all while a preset is being saved. The preset that was chosen last must win.
TEST_F(Playing, TheLastChosenPresetStays) {
    { const KELOAudioProcessor firstStart; }
    const auto copy = [&](const char* from, const char* to) {
        ASSERT_TRUE(presetFolder().getChildFile(from).copyFileTo(presetFolder().getChildFile(to)));
    };
    copy("Bass Engine.txt", "=C3 Engine.txt");
    copy("Bass Growl.txt", "=D3 Growl.txt");
    const auto picked = presetFolder().getChildFile("Keys Rain.txt");
    for (const bool mouseIsLast : { true, false }) {
        KELOAudioProcessor plugin, reference;
        plugin.set_ZARN_Preference(Preference::midiPresets, true, nullptr);
        plugin.prepareToPlay(48000.0, 64);
        juce::AudioBuffer<float> buffer(2, 64);
        // Plays one block of 64 samples with the given calls, all at its first sample and in the
        // order of the list. An empty list lets the plug-in take its next step.
        const auto play = [&](std::initializer_list<int> notes) {
            juce::MidiBuffer midi;
            for (const int note : notes) midi.addEvent(juce::MidiMessage::noteOn(2, note, 0.5f), 0);
            buffer.clear();
            plugin.processBlock(buffer, midi);
        };
        // Saving is started first, so that the choices below arrive while the files are busy.
        ASSERT_TRUE(
            send(plugin, { command::SavePreset{},
                           CommandText(presetFolder().getChildFile("Saved.txt").getFullPathName().toRawUTF8()) }));
        if (!mouseIsLast) choosePreset(plugin, picked);
        play({});
        // Two calls in one block. D3 is the later one, so Bass Growl has to win over the Bass
        // Engine of C3.
        play({ 60, 62 });
        if (mouseIsLast) choosePreset(plugin, picked);
        play({});
        plugin.setNonRealtime(true);  // a bounce waits for the preset that MIDI has chosen
        play({});

        const auto last = mouseIsLast ? picked : presetFolder().getChildFile("Bass Growl.txt");
        reference.presets.read(last)->applyTo(reference.fx_chain);
        stateOf(plugin);  // and saving a project for the one that the mouse has chosen
        for (const char* name : { "Pulse", "Talk", "Drive", "Rate", "Vowel" })
            EXPECT_NEAR(control(plugin, name).getValue(), control(reference, name).getValue(), 0.0001f)
                << name << (mouseIsLast ? ", mouse" : ", keys");
    }
}

}  // namespace
}  // namespace tovex

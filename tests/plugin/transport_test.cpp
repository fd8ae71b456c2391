// The engine's position in the song, whatever the host reports or leaves out.

#include "plugin/transport_follower.h"

#include <gtest/gtest.h>

namespace tovex {
namespace {

// At 120 bpm a beat lasts 24000 samples at this rate, which is where the 24000 in the tests below
// comes from.
constexpr double rate = 48000.0;

// Derives seconds and samples from the beat as if the tempo had been the same since beat 0: beat 8
// at 120 bpm is 4 seconds or 192000 samples. Tests with a ramp, a pick-up or a rounded position
// overwrite what this gets wrong for them.
TransportInfo playingAt(double ppq, double bpm = 120.0) {
    TransportInfo song;
    song.bpm = bpm;
    song.ppq = ppq;
    song.seconds = ppq * 60.0 / bpm;
    song.samples = static_cast<std::int64_t>(song.seconds * rate);
    song.isPlaying = true;
    return song;
}

TEST(TransportFollower, RunsOnWithoutAHostAndWhileTheHostIsStopped) {
    TransportFollower transport;
    transport.prepare(rate);
    EXPECT_TRUE(transport.beginBlock(std::nullopt, false, 0.5f).isPlaying);
    // Half a second. With no host to name a tempo, the next block is expected one beat on, which
    // means 120 bpm.
    transport.endBlock(24000);
    EXPECT_NEAR(transport.beginBlock(std::nullopt, false, 0.5f).ppq, 1.0, 1e-9);
    EXPECT_FALSE(transport.hasJumped());

    // The host plays, stops, and starts somewhere else.
    EXPECT_EQ(transport.beginBlock(playingAt(8.0), false, 0.5f).ppq, 8.0);
    // The engine moves on from 8.0 to 9.0, while the host stops at 8.5. The free-running position
    // must be the engine's 9.0 and not the host's.
    transport.endBlock(24000);
    TransportInfo standing = playingAt(8.5);
    standing.isPlaying = false;
    const TransportInfo free = transport.beginBlock(standing, false, 0.5f);
    EXPECT_TRUE(free.isPlaying);
    EXPECT_NEAR(free.ppq, 9.0, 1e-9) << "the shapes go on from where they were";
    EXPECT_FALSE(transport.beginBlock(standing, true, 0.5f).isPlaying) << "With Host";
    EXPECT_EQ(transport.beginBlock(playingAt(20.0), false, 0.5f).ppq, 20.0);
    EXPECT_TRUE(transport.hasJumped());
}

TEST(TransportFollower, TellsJumpsFromPlaying) {
    struct Case {
        const char* what;
        TransportInfo next;
        float offset;
        bool hasJumped;
        // Stands last with a default, so that most cases can leave it out.
        TransportInfo last = playingAt(4.0);
    };
    // Tempo, samples and seconds keep the defaults of TransportInfo, so the jump has to be found
    // from the beats.
    const auto onlyBeats = [](double ppq) { return TransportInfo{ .ppq = ppq, .isPlaying = true }; };
    // The loop is 1/48 beat or 500 samples long, so every block starts at 4.0 again. The loop
    // fields are what tells this jump from a host whose position merely rests, which must not
    // count as one.
    const auto looping = [](double ppq) {  // as long as the block
        TransportInfo song = playingAt(ppq);
        song.isLooping = true;
        song.loopStartPpq = 4.0;
        song.loopEndPpq = 4.0 + 1.0 / 48.0;
        return song;
    };
    const Case cases[] = {
        { "the next block", playingAt(4.0 + 1.0 / 48.0), 0.5f, false },
        { "a later place", playingAt(4.1), 0.5f, true },
        { "a loop that is shorter than most blocks", looping(4.0), 0.5f, true, looping(4.0) },
        { "a loop", playingAt(2.0), 0.5f, true },
        { "a loop of a host that knows only beats", onlyBeats(2.0), 0.5f, true, onlyBeats(4.0) },
        { "a new tempo", playingAt(4.1, 121.0), 0.5f, true },
        { "a new offset", playingAt(4.0 + 1.0 / 48.0), 0.6f, true },
    };
    for (const Case& c : cases) {
        TransportFollower transport;
        transport.prepare(rate);
        transport.beginBlock(c.last, true, 0.5f);
        // 500 samples are 1/48 beat, so a song that plays on is at 4 + 1/48 next. Any other place
        // is a jump, and so is a changed offset at the right place, because it moves the shapes.
        transport.endBlock(500);
        transport.beginBlock(c.next, true, c.offset);
        EXPECT_EQ(transport.hasJumped(), c.hasJumped) << c.what;
    }
}

TEST(TransportFollower, NoticesTheStartInHostsThatSendNoBlocksWhileTheyAreStopped) {
    struct Case {
        const char* what;
        double next;
        bool hasPaused, hasStarted;
    };
    // The song is due at 4.5. A start takes both a pause and a position elsewhere: the loop lacks
    // the pause, and the slow bounce resumes exactly at 4.5.
    for (const Case& c : { Case{ "played again from the beginning", 0.0, true, true },
                           { "played from a later place", 8.0, true, true },
                           { "a loop", 0.0, false, false },
                           { "a slow bounce", 4.5, true, false } }) {
        TransportFollower transport;
        transport.prepare(rate);
        transport.beginBlock(playingAt(4.0), false, 0.5f);
        transport.endBlock(12000);  // half a beat
        transport.beginBlock(playingAt(c.next), false, 0.5f, c.hasPaused);
        EXPECT_EQ(transport.hasStarted(), c.hasStarted) << c.what;
    }
}

// A count-in, a host that fills its buffers, or one that reports the beginning of a block for each of its pieces.
TEST(TransportFollower, GoesOnWhileThePositionOfAPlayingHostRests) {
    // A resting position must be bridged in both modes, since the host says that it is playing.
    for (const bool followsHost : { false, true }) {
        TransportFollower transport;
        transport.prepare(rate);
        const auto block = [&](double ppq) {
            const TransportInfo song = transport.beginBlock(playingAt(ppq), followsHost, 0.5f);
            transport.endBlock(12000);  // half a beat
            return song;
        };
        // Three blocks report 4.0 while the engine counts 4.0, 4.5 and 5.0. It is due at 5.5 when
        // the host finally moves by 1/48 beat, so going back to the host's place is a jump.
        block(4.0);
        EXPECT_NEAR(block(4.0).ppq, 4.5, 1e-9);
        EXPECT_TRUE(block(4.0).isPlaying);
        EXPECT_FALSE(transport.hasJumped());
        EXPECT_EQ(block(4.0 + 1.0 / 48.0).ppq, 4.0 + 1.0 / 48.0);
        EXPECT_TRUE(transport.hasJumped()) << "the song has begun while the shapes were ahead";
        // The second piece with the same position. Two halves of a beat bring the engine to 5 +
        // 1/48, just where the host goes next, so nothing jumps.
        block(4.0 + 1.0 / 48.0);
        EXPECT_EQ(block(5.0 + 1.0 / 48.0).ppq, 5.0 + 1.0 / 48.0);
        EXPECT_FALSE(transport.hasJumped()) << "only pieces of a block";
    }
}

/// Some hosts report the tempo at the start of a ramp until it ends, and round their positions.
TEST(TransportFollower, KeepsTheShapesOnTheBeatInATempoRamp) {
    constexpr double seconds = 10.0, ticksPerBeat = 1920.0;
    constexpr auto lastSample = static_cast<std::int64_t>(seconds * rate);
    struct Case {
        const char* what;
        double startBpm, endBpm;
        int mostJumps;
    };
    constexpr Case cases[] = { { "steady", 120.0, 120.0, 0 },
                               { "reported a little too low", 120.0, 120.01, 2 },
                               { "slower", 140.0, 70.0, 100 },
                               { "faster", 60.0, 180.0, 100 },
                               { "into a fermata", 132.0, 20.0, 100 } };
    for (const Case& c : cases)
        for (const int blockSize : { 64, 1024, 4096 }) {
            TransportFollower transport;
            transport.prepare(rate);
            // A model of the shapes: it takes over the position only when a jump is reported and
            // otherwise runs on at the block's tempo. A wrong tempo without a jump therefore adds
            // up in worst.
            double shapes = 0.0, worst = 0.0;
            int jumps = 0;
            // The song may begin within a block. The samples before it count as beats, but not as samples.
            constexpr int countIn = 768;
            // 768 samples are 16 ms, so at 120 bpm the song is reported at beat -0.032.
            TransportInfo before = playingAt(-countIn * c.startBpm / (60.0 * rate), c.startBpm);
            before.seconds = 0.0;
            before.samples = 0;
            transport.beginBlock(before, false, 0.5f);
            transport.endBlock(countIn);
            for (std::int64_t sample = 0; sample < lastSample; sample += blockSize) {
                const double time = static_cast<double>(sample) / rate;
                // The beats covered so far are the mean of the starting and the present tempo
                // times the time. From 140 to 70 bpm, ten seconds make 105 * 10 / 60 = 17.5 beats.
                const double beats = (c.startBpm + (c.endBpm - c.startBpm) * time / seconds / 2.0) * time / 60.0;
                TransportInfo song = playingAt(std::floor(beats * ticksPerBeat) / ticksPerBeat, c.startBpm);
                // Replaces what playingAt derived from the starting tempo, which does not hold
                // within a ramp.
                song.seconds = time;
                song.samples = sample;
                const TransportInfo block = transport.beginBlock(song, false, 0.5f);
                if (transport.hasJumped()) shapes = block.ppq, ++jumps;
                worst = std::max(worst, std::abs(shapes - beats));
                shapes += blockSize * block.bpm / (60.0 * rate);
                transport.endBlock(blockSize);
            }
            EXPECT_LT(worst, 0.01) << c.what << ", blocks of " << blockSize;
            // A jump in every block would keep the distance small as well, so jumps are limited
            // too. Ten seconds hold 7500 blocks of 64 samples, and even the ramps may use no more
            // than 100 jumps.
            EXPECT_LE(jumps, c.mostJumps) << c.what << ", blocks of " << blockSize;
        }
}

// The host follows a tape or another computer. It reports the song's own tempo, and its position shows the real one.
TEST(TransportFollower, StaysWithASongThatFollowsAnotherClock) {
    for (const double speed : { 0.98, 0.997, 1.0001, 1.003, 1.02 })
        for (const int blockSize : { 64, 1024 }) {
            TransportFollower transport;
            transport.prepare(rate);
            double shapes = 0.0, worst = 0.0;
            // A whole minute lets small differences add up. At 1.0001 of the speed, the reported
            // 120 bpm alone would end 0.012 beats off, beyond the limit of 0.01.
            for (int played = 0; played < 60 * 48000; played += blockSize) {
                // Seconds and samples follow from the beat, so they run at the song's real speed
                // as well. Only the tempo stays at 120.
                const TransportInfo song = playingAt(played * speed / 24000.0);
                const TransportInfo block = transport.beginBlock(song, false, 0.5f);
                if (transport.hasJumped()) shapes = block.ppq;
                worst = std::max(worst, std::abs(shapes - song.ppq));
                shapes += blockSize * block.bpm / (60.0 * rate);
                transport.endBlock(blockSize);
            }
            EXPECT_LT(worst, 0.01) << "at " << speed << " of its speed, blocks of " << blockSize;
        }
}

// The host reports the tempo at the start of the ramp, 80 bpm, and the player starts where the song has reached 160.
TEST(TransportFollower, FindsTheTempoAtOnceWhenTheSongStartsWithinARamp) {
    TransportFollower transport;
    transport.prepare(rate);
    double shapes = 0.0, worst = 0.0;
    for (int sample = 0; sample < 48000; sample += 256) {
        // Beats advance at 160 bpm while 80 is reported. A block of 256 samples at the reported
        // tempo falls 0.0071 beats behind, so three of them without a correction would already
        // break the limit of 0.02.
        TransportInfo song = playingAt(40.0 + sample / rate * 160.0 / 60.0, 80.0);
        song.samples = sample;
        song.seconds = sample / rate;
        const TransportInfo block = transport.beginBlock(song, false, 0.5f);
        if (transport.hasJumped()) shapes = block.ppq;
        worst = std::max(worst, std::abs(shapes - song.ppq));
        shapes += 256 * block.bpm / (60.0 * rate);
        transport.endBlock(256);
    }
    EXPECT_LT(worst, 0.02);
}

// With 48 ticks to the beat at 120 bpm, a tick lasts 500 samples: in blocks of 64 the position
// rests for several blocks and then leaps. The reported tempo must come back exactly, not one
// estimated from such leaps.
TEST(TransportFollower, KeepsASteadyTempoHoweverRoughlyPositionsAreRounded) {
    for (const double ticksPerBeat : { 1920.0, 480.0, 96.0, 48.0 })
        for (const double bpm : { 60.0, 120.0, 174.0 })
            for (const int blockSize : { 64, 512, 1024 }) {
                TransportFollower transport;
                transport.prepare(rate);
                int jumps = 0;
                for (int sample = 0; sample < 480000; sample += blockSize) {
                    const double beats = sample / rate * bpm / 60.0;
                    TransportInfo song = playingAt(std::floor(beats * ticksPerBeat) / ticksPerBeat, bpm);
                    // The sample count is exact, while the seconds keep the rounding of the beat
                    // that they were derived from.
                    song.samples = sample;
                    const TransportInfo block = transport.beginBlock(song, false, 0.5f);
                    EXPECT_EQ(block.bpm, bpm) << ticksPerBeat << ", blocks of " << blockSize << ", " << sample;
                    // The first block has nothing before it to continue, so a jump there does not
                    // count.
                    if (sample > 0) jumps += transport.hasJumped();
                    transport.endBlock(blockSize);
                }
                EXPECT_EQ(jumps, 0) << ticksPerBeat << " at " << bpm << ", blocks of " << blockSize;
            }
}

// A song with a pick-up bar: the host reports beat 0 for as long as a tick lasts.
TEST(TransportFollower, StaysWithTheSongAtBeatZeroInSmallBlocks) {
    constexpr int beatZero = 100000;
    for (const double ticksPerBeat : { 960.0, 48.0 })
        for (const int blockSize : { 1, 17, 64 })
            for (const int start : { beatZero, beatZero - 5000 }) {
                TransportFollower transport;
                transport.prepare(rate);
                double worst = 0.0;
                for (int sample = start; sample < beatZero + 5000; sample += blockSize) {
                    const double beats = (sample - beatZero) / 24000.0;
                    // Rounding down also holds before beat 0, so the reported position lags by
                    // less than a tick. At 48 ticks it stays at 0 for 500 samples, or 500 blocks
                    // of one sample.
                    TransportInfo song = playingAt(std::floor(beats * ticksPerBeat) / ticksPerBeat);
                    song.samples = sample;
                    worst = std::max(worst, std::abs(transport.beginBlock(song, false, 0.5f).ppq - beats));
                    transport.endBlock(blockSize);
                }
                // One tick is what the host's own rounding can cost. The extra thousandth leaves
                // room for floating-point error.
                EXPECT_LE(worst, 1.001 / ticksPerBeat) << "blocks of " << blockSize << " from " << start - beatZero;
            }
}

TEST(TransportFollower, CountsBeatsForAHostThatDoesNot) {
    for (const int pieces : { 1, 2 }) {  // some hosts report the start of a block for each of its pieces
        TransportFollower transport;
        transport.prepare(rate);
        for (const int start : { 0, 480000 }) {
            // The beat stays 0 throughout, so the position has to come from the samples: 480000
            // must give beat 20.
            TransportInfo song = playingAt(0.0);
            song.samples = start;
            song.isPlaying = false;
            // A stopped block comes before each start, so the first playing block counts as a
            // jump, also when the song goes on to the second place.
            transport.beginBlock(song, true, 0.5f);
            transport.endBlock(512);
            song.isPlaying = true;
            for (; song.samples < start + 48000; song.samples += 512)
                for (int sample = 0; sample < 512; sample += 512 / pieces) {
                    const TransportInfo position = transport.beginBlock(song, false, 0.5f);
                    EXPECT_EQ(position.bpm, 120.0);
                    EXPECT_NEAR(position.ppq, static_cast<double>(song.samples + sample) / 24000.0, 1e-9);
                    EXPECT_EQ(transport.hasJumped(), song.samples + sample == start);
                    transport.endBlock(512 / pieces);
                }
        }
    }
}

TEST(TransportFollower, ShiftsTheShapesByUpToTwoBeats) {
    struct Case {
        float offset;
        double beats;
    };
    // Half way means no shift, and the full range spans four beats. Offsets above the middle shift
    // back, but show as 16 beats minus the shift: offset 1 takes beat 4 to 18 rather than to 2.
    for (const Case& c : { Case{ 0.5f, 0.0 }, { 0.0f, 2.0 }, { 1.0f, 16.0 - 2.0 }, { 9.0f / 16.0f, 16.0 - 0.25 } }) {
        TransportFollower transport;
        transport.prepare(rate);
        const TransportInfo shifted = transport.beginBlock(playingAt(4.0), true, c.offset);
        EXPECT_NEAR(shifted.ppq, 4.0 + c.beats, 1e-9) << c.offset;
        // At 120 bpm a beat is half a second, so the seconds move by half the number of beats and
        // stay in line with them.
        EXPECT_NEAR(shifted.seconds, 2.0 + c.beats / 2.0, 1e-9) << c.offset;
        transport.endBlock(24000);  // the shift must not add up from block to block
        EXPECT_NEAR(transport.beginBlock(playingAt(5.0), true, c.offset).ppq, 5.0 + c.beats, 1e-9) << c.offset;
    }
}

}  // namespace
}  // namespace tovex

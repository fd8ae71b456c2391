#include "plugin/engine_gate.h"
#include "plugin/output_bridge.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cmath>
#include <thread>
#include <vector>

namespace tovex {
namespace {

using namespace std::chrono_literals;

// `value` takes the place of the engine. Two threads inside at once lose counts, and the thread sanitizer finds a race.
TEST(EngineGate, LetsOneThreadInAtATime) {
    EngineGate gate;
    std::int64_t value = 0, counted = 0;
    std::atomic<bool> isRunning{ true };
    std::thread audio([&] {
        while (isRunning) {
            std::this_thread::sleep_for(300us);
            if (!gate.tryEnter()) continue;
            for (int i = 0; i < 10000; ++i) value = value + 1;
            counted += 10000;
            gate.leave(1ms);
        }
    });
    constexpr int visits = 50;
    std::vector<std::thread> others;
    for (int t = 0; t < 2; ++t)
        others.emplace_back([&] {
            for (int i = 0; i < visits; ++i) {
                const EngineGate::Visit visit(gate);
                value = value + 1;
            }
        });
    for (auto& thread : others) thread.join();
    isRunning = false;
    audio.join();
    EXPECT_EQ(value, counted + 2 * visits);
}

TEST(EngineGate, IsPassedWhileTheHostIsStoppedAndWhileItRendersWithoutAGap) {
    EngineGate gate;
    {
        const EngineGate::Visit visit(gate);
        EXPECT_FALSE(gate.tryEnter());
    }
    EXPECT_TRUE(gate.tryEnter());
    gate.leave(1ms);

    std::atomic<bool> isRunning{ true };
    std::thread offline([&] {
        while (isRunning) {
            gate.enterPatiently(true, [] { return false; });
            gate.leave(1ms);
        }
    });
    for (int i = 0; i < 20; ++i) const EngineGate::Visit visit(gate);
    isRunning = false;
    offline.join();
}

// A host that bounces without a word may then play live through the same plug-in: no block may wait any longer.
TEST(EngineGate, TakesAHostForABouncingOneOnlyWhileItBounces) {
    EngineGate gate;
    const auto play = [&gate](int blocks, std::chrono::milliseconds length, std::chrono::milliseconds pause) {
        for (int i = 0; i < blocks; ++i) {
            std::this_thread::sleep_for(pause);
            if (gate.tryEnter()) gate.leave(length);
        }
    };
    play(10, 1000ms, 0ms);
    EXPECT_TRUE(gate.isAheadOfTime());
    play(1, 10ms, 10ms);
    EXPECT_FALSE(gate.isAheadOfTime());
}

TEST(EngineGate, MakesABouncingHostWaitButNoneThatPlaysLive) {
    const auto never = [] { return false; };
    EngineGate gate;
    auto visit = std::make_unique<EngineGate::Visit>(gate);
    EXPECT_FALSE(gate.enterPatiently(false, never)) << "nothing is known yet";
    visit.reset();
    ASSERT_TRUE(gate.tryEnter());
    gate.leave(150ms);  // a sound card with large buffers: the next block may be due then
    visit = std::make_unique<EngineGate::Visit>(gate);
    EXPECT_FALSE(gate.enterPatiently(false, never)) << "the visitor stays too long";
    visit.reset();
    ASSERT_TRUE(gate.tryEnter());
    gate.leave(1min);
    std::atomic<bool> isInside{ false };
    std::thread visitor([&] {
        const EngineGate::Visit own(gate);
        isInside = true;
        std::this_thread::sleep_for(20ms);
    });
    while (!isInside) std::this_thread::yield();
    EXPECT_TRUE(gate.enterPatiently(false, never));
    gate.leave(0ms);
    visitor.join();
}

// Some hosts cut a block wherever a control moves. If the last piece is tiny, there is still time after it, and the
// host mustn't freeze while it saves a project.
TEST(EngineGate, IsPassedSoonWhereverBlocksAreCut) {
    for (const auto lastPiece : { 0us, 20us }) {
        EngineGate gate;
        std::atomic<bool> isRunning{ true };
        int blocks = 0;
        std::thread audio([&] {
            for (; isRunning; ++blocks) {
                for (const auto piece : { 5000us, lastPiece })
                    if (gate.tryEnter()) gate.leave(piece);
                std::this_thread::sleep_for(5ms);
            }
        });
        constexpr int visits = 20;
        for (int i = 0; i < visits; ++i) {
            std::this_thread::sleep_for(2ms);
            const EngineGate::Visit visit(gate);
        }
        isRunning = false;
        audio.join();
        EXPECT_LT(blocks, 4 * visits) << "last piece: " << lastPiece.count() << " us";
    }
}

TEST(OutputBridge, NeverStepsAndEndsInTheNewSound) {
    OutputBridge bridge;
    bridge.prepare(48000.0);
    std::vector<float> left(480, 0.8f), right(480, -0.5f);
    bridge.process(left.data(), right.data(), 480);
    bridge.cut();
    std::vector<float> newLeft(480, -0.8f), newRight(480, 0.5f);
    for (int start = 0; start < 480; start += 37)  // the fade runs across blocks
        bridge.process(newLeft.data() + start, newRight.data() + start, std::min(37, 480 - start));
    float previous = 0.8f, largestStep = 0.0f;
    for (float sample : newLeft) {
        largestStep = std::max(largestStep, std::abs(sample - previous));
        previous = sample;
    }
    EXPECT_LT(largestStep, 1.5f * 1.6f / 240.0f + 1e-6f);  // the steepest point of a smooth fade over 240 samples
    EXPECT_EQ(newLeft[241], -0.8f);
    EXPECT_EQ(newRight[241], 0.5f);
}

// Songs start, presets change and projects open on the beat.
TEST(OutputBridge, LeavesADrumOnTheCutAsLoudAsItIs) {
    const auto wave = [](float level, double hz, double phase) {
        std::vector<float> sound(480);
        for (std::size_t i = 0; i < sound.size(); ++i)
            sound[i] =
                level * static_cast<float>(std::sin(2.0 * 3.14159265 * hz * static_cast<double>(i) / 48000.0 + phase));
        return sound;
    };
    const auto peakOf = [](const std::vector<float>& sound) {
        return std::abs(*std::ranges::max_element(sound, {}, [](float x) { return std::abs(x); }));
    };
    for (const float before : { 0.02f, 0.8f }) {
        OutputBridge bridge;
        bridge.prepare(48000.0);
        auto old = wave(before, 100.0, 0.0), drum = wave(0.8f, 400.0, 0.0);
        old.resize(120);  // to its peak
        bridge.process(old.data(), nullptr, 120);
        bridge.cut();
        bridge.process(drum.data(), nullptr, 480);
        EXPECT_NEAR(peakOf({ drum.begin(), drum.begin() + 100 }), 0.8f, 0.02f) << before;
    }
}

}  // namespace
}  // namespace tovex

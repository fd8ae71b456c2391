// The grid editor: what its frames cost the thread that also draws the host, and how long a curve takes from the mouse
// to the sound.

#include "engine/chain/messages/grid_messages.h"
#include "engine/chain/messages/shape_messages.h"
#include "gui/shape_editor/grid/honeycomb.h"
#include "plugin/plugin_editor.h"
#include "plugin/plugin_processor.h"
#include "tests/support/temporary_home.h"
#include "tests/support/window_rig.h"
#include "tools/host/render.h"
#include "tools/host/test_sounds.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <atomic>
#include <ctime>
#include <random>
#include <string>
#include <thread>

namespace tovex {
namespace {

// Measures the grid editor in two ways. The drawing benchmarks paint a screen into an image and
// count the processor time of this thread alone, so sleeping and waiting for the next frame cost
// nothing. The benchmark from mouse to ear opens the real editor, lets a second thread play the
// host in real time, and counts elapsed time from the last mouse move until that thread sees the
// chosen cell in the engine. The two threads meet in two atomics and at the gate of the plug-in.
double threadMs() {
    timespec now{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return 1e3 * static_cast<double>(now.tv_sec) + 1e-6 * static_cast<double>(now.tv_nsec);
}

// Uses the present size of the component, so the place is right after a resize too, provided it is
// asked for anew.
juce::Point<float> placeOf(const juce::Component& screen, int cell) {
    const auto size = screen.getLocalBounds().toFloat();
    return honeycomb::centreOf(cell).transformedBy(honeycomb::placeOn(size.getWidth(), size.getHeight()));
}

// ------------------------------------------------------------------------------------------------ drawing

struct GridScreen {
    explicit GridScreen(int level) {
        screen.setBounds(0, 0, 1000, 600);
        screen.setVisible(true);
        screen.setAnchors({ 500.0f, 100.0f, 200.0f, 300.0f });
        screen.mouseEnter(test::mouseAt(screen));
        show(level, 0);
    }
    /// As the engine reports a change; 0 = none.
    void show(int level, int change) {
        // The data belong to `generator`, and the screen is only told to look at them again. They
        // have to be complete before that call.
        auto& data = generator.SG_LFO_SHAPE.front().grid;
        data.isWorkedOn = true;
        data.level = level;
        data.transition = change;
        data.transitionPattern = 500;
        screen.update_SG_Current(&generator);
    }
    double paint() {
        // Creating the Graphics counts as well; pumping messages and sleeping happen outside, in
        // the caller.
        const double begin = threadMs();
        juce::Graphics g(picture);
        screen.paintEntireComponent(g, true);
        return threadMs() - begin;
    }

    // The order of the members matters: the screen is built with the context of the rig and is
    // given a pointer to the generator, so it comes last and is destroyed first.
    test::WindowRig rig;
    SG generator;
    juce::Image picture{ juce::Image::RGB, 1000, 600, true };
    KELO_SG_EDITOR_WAVLOOM_SCREEN screen{ rig.context };
};

/// All frames of a change at 1000 x 600 pixels; with change 0, those while the mouse moves. A frame lasts 16.7 ms.
void gridFrames(benchmark::State& state) {
    const int change = static_cast<int>(state.range(0)), level = static_cast<int>(state.range(1));
    constexpr const char* changes[] = { "the mouse walks",   "begins", "to the variations",    "to the morphs",
                                        "a morph is chosen", "",       "back from the morphs", "back to the styles",
                                        "another hive" };
    state.SetLabel(changes[change] + std::string(", level ") + std::to_string(level));
    GridScreen grid(level);
    // The very first drawing isn't counted among the frames.
    grid.paint();
    std::vector<double> frames;
    for (auto _ : state) {
        // Goes back to "no change" first, so that the second call is a new change in each
        // iteration and not a repetition of the last one.
        grid.show(level, 0);
        grid.show(level, change);
        // Beginning gets 1.7 s, the other changes half a second. The loop ends by the clock and
        // not by a number of frames, so slow drawing yields fewer frames.
        const auto end = juce::Time::getMillisecondCounter() + (change == 1 ? 1700u : 500u);
        for (int cell = 400; juce::Time::getMillisecondCounter() < end; ++cell) {
            // One cell further per frame, from 400 on, so the mouse is on a new cell each time.
            if (change == 0) grid.screen.mouseMove(test::mouseAt(grid.screen, placeOf(grid.screen, cell)));
            juce::Thread::sleep(15);
            // Timers and repaints that came due during the sleep are handled here, before the
            // frame is painted.
            test::pumpMessages();
            frames.push_back(grid.paint());
        }
    }
    std::ranges::sort(frames);
    // Frames of all iterations are pooled. With an even count this is the upper of the two middle
    // values.
    state.counters["median_ms"] = frames[frames.size() / 2];
    state.counters["worst_ms"] = frames.back();
}
BENCHMARK(gridFrames)
    ->ArgNames({ "change", "level" })
    ->Args({ 0, 0 })
    ->Args({ 0, 2 })
    ->Args({ 1, 0 })
    ->Args({ 2, 1 })
    ->Args({ 3, 2 })
    ->Args({ 4, 3 })
    ->Args({ 6, 1 })
    ->Args({ 7, 0 })
    ->Args({ 8, 1 })
    ->Iterations(3)
    ->Unit(benchmark::kMillisecond);

/// While the window is being resized, each frame rebuilds the honeycomb.
void gridNewSize(benchmark::State& state) {
    GridScreen grid(0);
    grid.paint();
    int width = 1000;
    for (auto _ : state) {
        // Runs from 999 down to 900 and then jumps back to 1000. The width thus changes in each
        // iteration and never exceeds the image, which is 1000 pixels wide.
        width = width > 900 ? width - 1 : 1000;
        grid.screen.setSize(width, 600);
        grid.paint();
    }
}
BENCHMARK(gridNewSize)->Unit(benchmark::kMillisecond);

// ------------------------------------------------------------------------------------------------ from mouse to ear

/// The mouse crosses some cells and stops on one. How long until a block starts that plays its curve?
void restingMouse(benchmark::State& state) {
    const juce::ScopedJuceInitialiser_GUI juceIsRunning;
    // Leaves before the plug-in, window and thread exist, so there is nothing to clean up.
    if (juce::Desktop::getInstance().getDisplays().getPrimaryDisplay() == nullptr)
        return state.SkipWithError("needs a display");
    constexpr SG_ID generator{ 0, 2, 0, 0 };
    KELOAudioProcessor plugin;
    // createEditorIfNeeded hands over ownership. Declared after the plug-in, the window is
    // destroyed before it, as JUCE requires.
    const std::unique_ptr<KELOAudioProcessorEditor> window(
        dynamic_cast<KELOAudioProcessorEditor*>(plugin.createEditorIfNeeded()));
    window->addToDesktop(0);
    window->setVisible(true);

    std::atomic<int> heardCell{ -1 };
    std::atomic<bool> isOver{ false };
    RenderSettings settings;
    settings.blockSizes = { static_cast<int>(state.range(0)) };
    settings.isOffline = false;
    settings.inRealTime = true;
    settings.beforeBlock = [&](double) {
        // This runs on the host thread. If the gate is taken, the chain must not be read, so
        // `heardCell` keeps its old value until a later block. After a successful entry, leave has
        // to follow.
        if (!plugin.gate.tryEnter()) return;
        const SG* const played = plugin.fx_chain.get_SG(generator);
        // -1 while the grid is off; it can't match, since the cells chosen below start at 1.
        heardCell = played->grid.isOn() ? played->SG_LFO_SHAPE.back().grid.previewedPattern : -1;
        plugin.gate.leave(std::chrono::milliseconds(1));
    };
    // Plays the same second of drums over and over. The thread uses `settings` by reference, so
    // they must not change from here on.
    std::thread host([&] {
        const auto second = makeTestSound(TestSound::drums, 1.0, 48000.0);
        while (!isOver) (void)render(plugin, second, settings);
    });

    auto& panel = window->mainPanel();
    const auto hasEditor = [&] { return panel.isShapeEditorOpen() && panel.shapeEditor()->SG_Current != nullptr; };
    panel.post(command::OpenShapeEditor{ generator });
    bool isReady = test::pumpUntil(hasEditor);
    panel.post(command::StartGrid{ .generator = generator });
    // The && also protects the pointer: if the editor never opened, shapeEditor() isn't followed.
    isReady = isReady && test::pumpUntil([&] { return panel.shapeEditor()->WLM_SCREEN->isVisible(); });
    // No return here: the host thread is still running, and destroying a thread that hasn't been
    // joined ends the program.
    if (!isReady) state.SkipWithError("the grid editor doesn't open");

    std::vector<double> waits;
    // A fixed seed gives each block size the same walks.
    std::mt19937 random(1);
    for (auto _ : state) {
        if (!isReady) break;
        auto& screen = *panel.shapeEditor()->WLM_SCREEN;
        int cell = 0;
        // Between 1 and 40 cells. Cell 0 is left out by the line below, which draws from 1 to
        // patternCount - 1.
        for (int cells = 1 + static_cast<int>(random() % 40); cells > 0; --cells) {
            cell = 1 + static_cast<int>(random() % (grid::patternCount - 1));
            screen.mouseMove(test::mouseAt(screen, placeOf(screen, cell)));
            const auto next = juce::Time::getMillisecondCounterHiRes() + 8.0;
            // Waits 8 ms between two moves but not after the last one, because the clock has to
            // start as soon as the mouse rests.
            if (cells > 1) test::pumpUntil([&] { return juce::Time::getMillisecondCounterHiRes() > next; });
        }
        const double rests = juce::Time::getMillisecondCounterHiRes();
        // Messages have to be pumped while waiting, as this is the thread on which the editor
        // works.
        if (!test::pumpUntil([&] { return heardCell == cell; })) state.SkipWithError("never heard");
        waits.push_back(juce::Time::getMillisecondCounterHiRes() - rests);
        // In seconds: a wait of 25 ms is reported as 0.025. back() is the newest wait here; after
        // the sorting below it is the longest.
        state.SetIterationTime(1e-3 * waits.back());
    }
    // Before the join, or the thread would go on forever. The host only looks at it between two
    // renders, so the join can take up to about a second.
    isOver = true;
    host.join();
    // Without a single wait there is no median, and the indexing below would run off an empty
    // vector.
    if (waits.empty()) return;
    std::ranges::sort(waits);
    state.counters["median_ms"] = waits[waits.size() / 2];
    state.counters["worst_ms"] = waits.back();
}
BENCHMARK(restingMouse)
    ->ArgName("block")
    ->Arg(64)
    ->Arg(512)
    ->Arg(1024)
    ->Iterations(100)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace tovex

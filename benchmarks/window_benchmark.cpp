// What a window costs: to open, to keep open, and to keep up to date. Benchmarks that need a display are skipped
// without one, with a message.

#include "engine/chain/messages/preset_messages.h"
#include "engine/dsp/toolbox/paths.h"
#include "gui/window/editor_command.h"
#include "plugin/plugin_editor.h"
#include "plugin/plugin_processor.h"
#include "tests/support/message_loop.h"
#include "tests/support/temporary_home.h"
#include "tests/support/window_rig.h"
#include "tools/host/render.h"
#include "tools/host/test_sounds.h"

#include <benchmark/benchmark.h>

#include <atomic>
#include <ctime>
#include <thread>

namespace tovex {
namespace {

// The thread clock belongs to the calling thread, so each thread has to read its own. Only
// differences between two readings are used.
double cpuSeconds(clockid_t clock) {
    timespec now{};
    clock_gettime(clock, &now);
    return static_cast<double>(now.tv_sec) + 1e-9 * static_cast<double>(now.tv_nsec);
}

bool hasDisplay() {
    return juce::Desktop::getInstance().getDisplays().getPrimaryDisplay() != nullptr;
}

// The caller becomes the owner. JUCE returns the existing editor while one is open, so a second
// call before the first window is destroyed would give the same object two owners. The result is
// null if the editor is of another type.
std::unique_ptr<KELOAudioProcessorEditor> openWindow(KELOAudioProcessor& plugin) {
    return std::unique_ptr<KELOAudioProcessorEditor>(
        dynamic_cast<KELOAudioProcessorEditor*>(plugin.createEditorIfNeeded()));
}

/// A song that plays by itself, in real time, until it is destroyed.
class Song {
public:
    explicit Song(KELOAudioProcessor& plugin, bool allMoves) {
        settings.blockSizes = { 512 };
        settings.isOffline = false;
        settings.inRealTime = true;
        // Runs in the course of render, on the song's thread, and so reads that thread's clock.
        // The value is renewed once per block of 512 samples and can lag by the work of one block.
        settings.beforeBlock = [this](double) { cpu = cpuSeconds(CLOCK_THREAD_CPUTIME_ID); };
        constexpr double seconds = 20.0;
        // Fifty steps a second for twenty seconds: each of the four knobs climbs from 0 to 0.99 in
        // a hundred steps, which is two seconds, and then jumps back.
        if (allMoves)
            for (int i = 0; i < static_cast<int>(seconds * 50.0); ++i)
                for (const char* const knob : { "Melody", "Word", "Pulse", "Sway" })
                    for (const auto* const control : plugin.getParameters())
                        if (control->getName(64) == knob)
                            settings.automation.push_back(
                                { i / 50.0, control->getParameterIndex(), static_cast<float>(i % 100) / 100.0f });
        // Started last, because the thread reads the settings, which must not change from here on.
        // It holds the plug-in by reference, so the plug-in must outlive the song.
        thread = std::thread(
            [this, &plugin] { (void)render(plugin, makeTestSound(TestSound::drums, seconds, 48000.0), settings); });
    }
    // Nothing stops the song early: this blocks until render has returned.
    ~Song() { thread.join(); }
    double audioSeconds() const { return cpu; }

private:
    RenderSettings settings;
    // Atomic because the song's thread writes it while the message thread reads it.
    std::atomic<double> cpu{ 0.0 };
    std::thread thread;
};

// ------------------------------------------------------------------------------------------------ opening

void openingAWindow(benchmark::State& state) {
    state.SetLabel(state.range(0) == 0 ? "until the host has it" : "until it is drawn");
    const juce::ScopedJuceInitialiser_GUI juceIsRunning;
    KELOAudioProcessor plugin;
    plugin.prepareToPlay(48000.0, 512);
    openWindow(plugin).reset();  // the first font of a process reads all that are installed
    juce::AudioBuffer<float> block(2, 512);
    for (auto _ : state) {
        auto window = openWindow(plugin);
        if (state.range(0) > 0) {
            // Without a display the window stays off the desktop, yet the benchmark goes on, since
            // the snapshot below draws into an image.
            if (hasDisplay()) window->addToDesktop(0);
            window->setVisible(true);
            // Drawing waits until the main panel has its first elements. Each turn plays a silent
            // block on this same thread, in place of a host; the block is cleared every time
            // because the plug-in writes its output into it.
            test::pumpUntil([&] {
                juce::MidiBuffer midi;
                block.clear();
                plugin.processBlock(block, midi);
                return !window->mainPanel().view.elements().empty();
            });
            benchmark::DoNotOptimize(window->createComponentSnapshot(window->getLocalBounds()));
        }
        // Closing the window isn't counted. It must be gone before the next pass asks for a new
        // one.
        state.PauseTiming();
        window.reset();
        state.ResumeTiming();
    }
}
BENCHMARK(openingAWindow)
    ->ArgName("drawn")
    ->Arg(0)
    ->Arg(1)
    ->Iterations(20)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

// ------------------------------------------------------------------------------------------------ keeping it open

/// Percent of a core, for the whole process except the sound itself.
void openWindowForSeconds(benchmark::State& state) {
    constexpr const char* windows[] = { "an empty one of JUCE's", "ours, the host rests", "a song plays",
                                        "and all shapes and rings move" };
    state.SetLabel(windows[state.range(0)]);
    const juce::ScopedJuceInitialiser_GUI juceIsRunning;
    if (!hasDisplay()) return state.SkipWithError("needs a display");
    KELOAudioProcessor plugin;
    std::unique_ptr<juce::Component> window;
    // The empty window has the same size as ours and shows what the toolkit costs by itself, a
    // base to compare the other three with.
    if (state.range(0) == 0) {
        window = std::make_unique<juce::Component>();
        window->setSize(1056, 423);
    } else {
        window = openWindow(plugin);
        window->setSize(1056, 423);
    }
    window->addToDesktop(0);
    window->setVisible(true);
    std::unique_ptr<Song> song;
    // Cases 0 and 1 have no song, 2 plays one with the knobs at rest, and 3 moves them as well.
    if (state.range(0) > 1) song = std::make_unique<Song>(plugin, state.range(0) > 2);
    const auto runFor = [](double seconds) {
        const auto end = juce::Time::getMillisecondCounterHiRes() + 1000.0 * seconds;
        juce::Timer::callAfterDelay(static_cast<int>(1000.0 * seconds), [] {});  // wakes the loop one last time
        while (juce::Time::getMillisecondCounterHiRes() < end) juce::dispatchNextMessageOnSystemQueue(false);
    };
    // The process clock adds up all threads, so the share of the song's thread is taken off to
    // leave what the window causes.
    const auto spent = [&] {
        return cpuSeconds(CLOCK_PROCESS_CPUTIME_ID) - (song != nullptr ? song->audioSeconds() : 0.0);
    };
    // Lets the opening and the first drawing pass before anything is counted.
    runFor(3.0);
    for (auto _ : state) {
        const double before = spent(), thread = cpuSeconds(CLOCK_THREAD_CPUTIME_ID);
        runFor(10.0);
        // CPU seconds over a span of 10 seconds, as a percentage: 0.5 s gives 5 %. The factor 10
        // is 100 / 10 and has to change together with the length of the run.
        state.counters["process_%"] = 10.0 * (spent() - before);
        state.counters["message_thread_%"] = 10.0 * (cpuSeconds(CLOCK_THREAD_CPUTIME_ID) - thread);
    }
    // Closed by hand before the locals are destroyed. Otherwise the song, declared later, would go
    // first, and the window would stay open while its thread is waited for.
    window.reset();
}
// One pass of fixed length: its time says nothing, the result is in the counters.
BENCHMARK(openWindowForSeconds)
    ->ArgName("what")
    ->DenseRange(0, 3)
    ->Iterations(1)
    ->Unit(benchmark::kSecond)
    ->UseRealTime();

/// All reports from a second of the moving instrument, read and passed on, without the drawing.
void reportsOfASecond(benchmark::State& state) {
    const juce::ScopedJuceInitialiser_GUI juceIsRunning;
    KELOAudioProcessor plugin;
    // Never put on the desktop, so it takes in the reports without being painted.
    const auto window = openWindow(plugin);
    RenderSettings settings;
    settings.blockSizes = { 64 };
    settings.isOffline = false;
    for (int i = 0; i < 1000; ++i)
        for (int knob = 0; knob < 4; ++knob)
            settings.automation.push_back({ i / 1000.0, knob, static_cast<float>(i % 100) / 100.0f });
    const auto sound = makeTestSound(TestSound::drums, 1.0, 48000.0);
    double read = 0.0, spentInAll = 0.0;
    for (auto _ : state) {
        std::vector<CommandRecord> reports;
        double spent = 0.0;
        // Set anew in each pass, because it refers to that pass's list and sum, and its own clock
        // has to start at 0 again.
        settings.beforeBlock = [&, next = 0.0](double now) mutable {
            // Blocks of 64 samples come 750 times a second at 48 kHz, the reading only 60 times,
            // as a screen would: about one block in twelve or thirteen gets past this line.
            if (now < next) return;
            next += 1.0 / 60.0;
            const double start = cpuSeconds(CLOCK_THREAD_CPUTIME_ID);
            plugin.lendMemory();
            for (CommandRecord record; plugin.ring_engine_to_gui.pop(record);) reports.push_back(std::move(record));
            read += static_cast<double>(reports.size());
            window->mainPanel().COMMAND_execute_GUI_POST(reports);
            spent += cpuSeconds(CLOCK_THREAD_CPUTIME_ID) - start;
        };
        render(plugin, sound, settings);
        // Only the time spent on the reports is handed to the library; the rendering around it is
        // left out.
        state.SetIterationTime(spent);
        spentInAll += spent;
    }
    state.counters["reports"] = read / static_cast<double>(state.iterations());
    // The mean over all passes, in microseconds; it needs at least one report.
    state.counters["us_each"] = 1e6 * spentInAll / read;
}
BENCHMARK(reportsOfASecond)->Iterations(5)->Unit(benchmark::kMillisecond)->UseManualTime();

// ------------------------------------------------------------------------------------------------ the preset strip

/// A home folder with this many presets of the usual size.
class PresetHome {
public:
    // The order matters: the paths move first, so that the preset folder, the saved files and the
    // cache all land in the new home. One real preset is saved as P0 and serves as the pattern for
    // the rest.
    explicit PresetHome(int count) : home(juce::File::createTempFile("presets")) {
        (void)home.createDirectory();
        Paths::moveTo(home);
        const auto folder = Paths::get(Folder::presets);
        (void)folder.createDirectory();
        (void)folder.getChildFile(".installed").create();
        const juce::ScopedJuceInitialiser_GUI juceIsRunning;
        KELOAudioProcessor author;
        const auto first = folder.getChildFile("P0.txt");
        (void)author.presets.save(first);
        const std::string text = first.loadFileAsString().toStdString();
        auto trailer = PresetTrailer::find(text).value();
        // Every copy is made from the unchanged text of P0 with only the name in its trailer
        // replaced, giving P1 up to P(count - 1). A preset without a trailer would already have
        // ended in an exception at value().
        for (int i = 1; i < count; ++i) {
            trailer.name = "P" + juce::String(i);
            const std::string renamed = trailer.writeInto(text);
            (void)folder.getChildFile(trailer.name + ".txt").replaceWithData(renamed.data(), renamed.size());
        }
        // Leaves a cache file behind, so that the benchmarks can load the list without a scan of
        // their own.
        PresetCacheManager().rebuildCacheFromDisk();
    }
    ~PresetHome() {
        // The paths return to the shared temporary home before the folder disappears, so that they
        // never point to a deleted one.
        Paths::moveTo(test::temporaryHome.folder);
        home.deleteRecursively();
    }

private:
    const juce::File home;
};

// The rig is declared before the panel, which takes its context and so has to be built after it
// and destroyed before it. The height follows the width: 1056 gives 42, 528 gives 21.
struct Strip {
    explicit Strip(int width = 1056) {
        panel.setBounds(0, 0, width, width * 42 / 1056);
        panel.setFade(0.0f);
    }
    test::WindowRig rig;
    KELO_GUI_PRESET panel{ rig.context };
};

/// The picture at 1 or 2 pixels per point: all of it, or only the LOCK button.
void drawStrip(benchmark::State& state, juce::Rectangle<int> part) {
    Strip strip;
    const float density = static_cast<float>(state.range(0));
    juce::Image screen(juce::Image::RGB, static_cast<int>(1056 * density), static_cast<int>(42 * density), false);
    for (auto _ : state) {
        juce::Graphics g(screen);
        g.addTransform(juce::AffineTransform::scale(density));
        // Comes after the scaling, so the part is given in points: at scale 2 the button at 888
        // covers the pixels from 1776 to 1860.
        g.reduceClipRegion(part);
        strip.panel.paintEntireComponent(g, true);
    }
}
BENCHMARK_CAPTURE(drawStrip, all, { 0, 0, 1056, 42 })->ArgName("scale")->Arg(1)->Arg(2)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(drawStrip, aButton, { 888, 0, 42, 42 })
    ->ArgName("scale")
    ->Arg(1)
    ->Arg(2)
    ->Unit(benchmark::kMicrosecond);

/// From the list to the menu, as it is passed to the system.
void presetMenu(benchmark::State& state) {
    const PresetHome home(static_cast<int>(state.range(0)));
    PresetCacheManager cache;
    cache.loadCache();
    const auto list = presetItems(cache.presets, cache.presetsRoot);
    // The list was loaded before the loop, so only the building of the menu is timed.
    for (auto _ : state) benchmark::DoNotOptimize(PresetMenu().build(list.items, list.packs, { 0, 0 }));
}
BENCHMARK(presetMenu)->ArgName("presets")->Arg(1000)->Arg(9999)->Unit(benchmark::kMillisecond);

/// What the message thread spends on a click on the arrow.
void presetStep(benchmark::State& state) {
    const PresetHome home(1000);
    Strip strip;
    test::pumpMessages();
    std::vector<CommandRecord> sent;
    for (int i = 0; auto _ : state) {
        // Relies on the selector being the first child of the strip; with another order the cast
        // would give null.
        auto& selector = *dynamic_cast<PresetSelector*>(strip.panel.getChildComponent(0));
        // Five hundred steps forward, then as many back, so over a thousand passes the steps
        // cancel out.
        selector.handleCommandMessage(i++ % 1000 < 500 ? EditorCommand::next : EditorCommand::previous);
        test::pumpMessages();
        // Collected and dropped in each pass, since no engine takes the strip's messages here.
        strip.panel.fill_all_posts(sent);
        sent.clear();
    }
}
BENCHMARK(presetStep)->Unit(benchmark::kMicrosecond);

/// The worker's part.
void presetList(benchmark::State& state) {
    state.SetLabel(state.range(0) == 0 ? "from the cache file" : "from 1000 presets");
    const PresetHome home(1000);
    PresetCacheManager cache;
    for (auto _ : state)
        if (state.range(0) == 0)
            cache.loadCache();
        else
            cache.rebuildCacheFromDisk();
}
BENCHMARK(presetList)->ArgName("scan")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

/// A pack of 1,000 presets that all exist already, so that nothing is written.
void presetPack(benchmark::State& state) {
    const PresetHome home(1000);
    juce::StringArray names;
    // The same names that PresetHome gave its files, P0 to P999.
    for (int i = 0; i < 1000; ++i) names.add("P" + juce::String(i));
    const auto archive = Paths::get(Folder::presets).getSiblingFile("ZARN Tovex_PACK_Thousand.zip");
    (void)exportPack("Thousand", names, archive);
    for (auto _ : state)
        if (importPack(archive, [] { return false; }).added != 1000) state.SkipWithError("left presets out");
}
BENCHMARK(presetPack)->Iterations(3)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace tovex

// How long the player waits for the library. 0.3 s feels immediate, a second feels like waiting.
#include "engine/dsp/toolbox/paths.h"
#include "engine/shapes/shape_files.h"
#include "gui/shape_editor/shape_editor.h"
#include "gui/window/editor_command.h"
#include "tests/support/window_rig.h"

#include <benchmark/benchmark.h>

namespace tovex {
namespace {

/// A thousand curves of 64 segments, in sets of up to ten.
struct Library {
    Library() {
        // Has to come first, since the shape folder asked for below depends on where the home is.
        Paths::moveTo(home);
        KELO_SHAPE_Store shape;
        for (int i = 0; i < 64; ++i) {
            const float x = static_cast<float>(i) / 64.0f;
            // Even segments climb from 0.1 to 0.9 and odd ones fall back, so each starts at the
            // height where the last one ended.
            shape.push_segment({ x, i % 2 ? 0.9f : 0.1f, 0.3f, 0.6f, x + 1.0f / 64.0f, i % 2 ? 0.1f : 0.9f });
        }
        const juce::File folder = shapeFolder(SgMode::lfo), first = folder.getChildFile("Curve 0_0.xml");
        (void)saveShape(first, shape);
        // Set s holds s % 10 + 1 files, so ten sets hold 55. Eighteen such rounds make 990, and
        // the next four sets add 1 + 2 + 3 + 4, which ends at exactly 1000. The count starts at 1
        // because Curve 0_0 exists already.
        for (int set = 0, files = 1; files < 1000; ++set)
            for (int i = set == 0 ? 1 : 0; i <= set % 10; ++i, ++files)
                first.copyFileTo(folder.getChildFile("Curve " + juce::String(set) + "_" + juce::String(i) + ".xml"));
    }
    ~Library() { home.deleteRecursively(); }

    const juce::File home = juce::File::createTempFile("library");
};

void openLibrary(benchmark::State& state) {
    const Library library;
    test::WindowRig rig;
    SG generator;
    for (auto _ : state) {
        state.PauseTiming();
        // A new editor in each pass, built off the clock, so that every pass opens the browser for
        // the first time.
        KELO_SG_EDITOR_COMMON editor(rig.context);
        editor.setVisible(true);
        editor.setSize(1300, 520);
        editor.update_SG_Current(&generator);
        juce::Image screen(juce::Image::RGB, editor.getWidth(), editor.getHeight(), true);
        state.ResumeTiming();

        editor.handleCommandMessage(EditorCommand::openBrowser);
        bool isRead = false;
        // An empty job: the wait below ends when its second function runs, not on a sign from the
        // browser itself.
        rig.files.run(
            editor, [] {}, [&] { isRead = true; });
        test::pumpUntil([&] { return isRead; });
        juce::Graphics g(screen);
        editor.paintEntireComponent(g, true);

        state.PauseTiming();
        editor.update_SG_Current(nullptr);
        state.ResumeTiming();
    }
}
// Real time includes the waiting for the reading of the files, which the CPU time of this thread
// would miss.
BENCHMARK(openLibrary)->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime();

}  // namespace
}  // namespace tovex

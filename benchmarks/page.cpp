// Prints what everything costs as a page to read: first the ten figures that a musician feels, then all others. It
// takes the options of the benchmark library; with --benchmark_filter=WORDS it prints only what matches.

#include "tools/host/plugin_file.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <string>
#include <string_view>
#include <vector>

namespace {

using benchmark::BenchmarkReporter;

/// "frameWhilePlaying/scale:2" as "frame while playing, scale 2".
std::string inWords(std::string_view name) {
    std::string words;
    for (const char letter : name) {
        // Looks at the text written so far, which is already in lower case, so a capital directly
        // after another one gets a space as well: "openingAWindow" becomes "opening a window".
        // After ", " no second space is added. The casts are needed because the character
        // functions are undefined for negative values.
        if (std::isupper(static_cast<unsigned char>(letter)) && !words.empty() &&
            std::islower(static_cast<unsigned char>(words.back())))
            words += ' ';
        if (letter == '/')
            words += ", ";
        else if (letter == ':' || letter == '_')
            words += ' ';
        else
            words += static_cast<char>(std::tolower(static_cast<unsigned char>(letter)));
    }
    return words;
}

/// The library calls it "skipped" since version 1.8, "error_occurred" before.
template <typename Run>
bool wasSkipped(const Run& run) {
    // The condition depends on the template parameter, so the branch whose member the installed
    // library lacks is discarded instead of failing to compile. In a plain function both branches
    // would have to be valid.
    if constexpr (requires { run.error_occurred; })
        return run.error_occurred;
    else
        return static_cast<int>(run.skipped) != 0;
}

class Page : public BenchmarkReporter {
public:
    // False would keep the library from running the benchmarks. Nothing is printed here, so the
    // page has no header about the machine.
    bool ReportContext(const Context&) override { return true; }
    void ReportRuns(const std::vector<Run>& runs) override {
        for (const Run& run : runs) {
            // The label replaces the arguments instead of following them: openingAWindow with
            // drawn:0 reads "opening a window, until the host has it".
            std::string title = inWords(run.run_name.function_name);
            // A label says in words what the numbers of the arguments mean.
            if (!run.report_label.empty())
                title += ", " + run.report_label;
            else if (!run.run_name.args.empty())
                title += ", " + inWords(run.run_name.args);
            std::printf("%-64s ", title.c_str());
            if (wasSkipped(run)) {
                std::puts("needs a display");
                continue;
            }
            std::printf("%10.3g %s", run.GetAdjustedRealTime(), benchmark::GetTimeUnitString(run.time_unit));
            for (const auto& [name, counter] : run.counters)
                std::printf("   %s %.3g", inWords(name).c_str(), static_cast<double>(counter));
            std::puts("");
            // Output into a pipe or file is buffered in large pieces; this lets each line appear
            // as soon as its benchmark has ended.
            std::fflush(stdout);
        }
    }
};

struct Headline {
    const char *benchmark, *title;  // the beginning of its name
    const char* counter;            // null: its time
    // Multiplies the counter or the time before printing. A counter of 2e-8 seconds per sample
    // times 1e9 prints as 20 ns, and the time of a 64-sample slice times 1/64 is the time per
    // sample.
    double factor;
    const char* unit;
};
// The first column is a regular expression that main anchors at the start. A closing "$" keeps
// instances:1 from also matching instances:128; a closing "/" stands where the library appends
// more to the name, such as iterations:150.
constexpr Headline headlines[] = {
    { "playInit/block:64/", "INIT plays", "load_%", 1.0, "% of a core" },
    { "playWithEverythingMoving/block:64/", "the same while every knob moves", "load_%", 1.0, "% of a core" },
    { "playInstances/instances:1$", "a sample of INIT, alone", "s_per_sample", 1e9, "ns" },
    { "playInstances/instances:128$", "a sample of INIT, one of 128 instances", "s_per_sample", 1e9, "ns" },
    { "Effect/Distortion/x4", "the heaviest effect, for each sample", nullptr, 1.0 / 64.0, "ns" },
    { "makeInstances", "a new instance", nullptr, 1.0, "ms" },
    { "presetTakesOver", "a preset takes over, on the audio thread", nullptr, 1e-3, "us" },
    { "shapeCommand", "from a stroke to its sound", "median_ms", 1.0, "ms" },
    { "openingAWindow/drawn:1/", "a window opens and is drawn", nullptr, 1.0, "ms" },
    { "frameWhilePlaying/scale:1$", "a frame of the window while a song plays", nullptr, 1.0, "us" },
};

class Figure : public BenchmarkReporter {
public:
    explicit Figure(const Headline& shown) : row(shown) {}
    bool ReportContext(const Context&) override { return true; }
    void ReportRuns(const std::vector<Run>& runs) override {
        for (const Run& run : runs) {
            // A null counter yields end(), which is also what find returns for an absent name, so
            // both cases fall back to the time.
            const auto counter = row.counter != nullptr ? run.counters.find(row.counter) : run.counters.end();
            const double value =
                counter != run.counters.end() ? static_cast<double>(counter->second) : run.GetAdjustedRealTime();
            std::printf("%-64s %10.3g %s\n", row.title, row.factor * value, row.unit);
            std::fflush(stdout);
        }
    }

private:
    // Only a reference: the row must outlive the reporter, as the entries of the constant table
    // do.
    const Headline& row;
};

}  // namespace

int main(int argc, char** argv) {
    // Must be read before Initialize, which removes the options it knows from argv. Comparing only
    // the beginning also catches the form with "=WORDS".
    const bool isWhole =
        std::none_of(argv, argv + argc, [](std::string_view word) { return word.starts_with("--benchmark_filter"); });
    benchmark::Initialize(&argc, argv);
    if (benchmark::ReportUnrecognizedArguments(argc, argv)) return 1;
    tovex::prepareScreen();
    if (isWhole) {
        std::puts("What a musician feels, at 48 kHz\n");
        // Each headline is a run of its own with its own reporter and pattern, which keeps the
        // order of the table. In a whole run these benchmarks are therefore measured twice, as the
        // page below runs them again.
        for (const Headline& row : headlines) {
            Figure figure(row);
            benchmark::RunSpecifiedBenchmarks(&figure, nullptr, std::string("^") + row.benchmark);
        }
        std::puts("\nEverything, each time for one pass\n");
    }
    Page page;
    // Without a pattern of its own this call follows the filter from the command line, or runs
    // everything if there is none.
    benchmark::RunSpecifiedBenchmarks(&page);
    benchmark::Shutdown();
}

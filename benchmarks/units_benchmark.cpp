// A value text is made on the audio thread whenever a knob moves while the editor is open.
#include "engine/chain/units.h"

#include <benchmark/benchmark.h>

namespace tovex {
namespace {

void makeTexts(benchmark::State& state, int firstUnit, int unitCount) {
    int unit = 0;
    for (auto _ : state) {
        juce::String text;
        UNIT_get_LABEL(false, text, firstUnit + unit, 0.37f);
        unit = (unit + 1) % unitCount;
        benchmark::DoNotOptimize(text);
    }
}
BENCHMARK_CAPTURE(makeTexts, ownUnits, 0, ownUnitCount);
BENCHMARK_CAPTURE(makeTexts, moduleParameters, unit::firstOfModules, 14);

}  // namespace
}  // namespace tovex

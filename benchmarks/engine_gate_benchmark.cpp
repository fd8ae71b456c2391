// How many blocks a visitor costs. In real time there should be none: a visitor enters right after a block and leaves
// before the next.
#include "plugin/engine_gate.h"

#include <benchmark/benchmark.h>

#include <chrono>
#include <thread>

namespace tovex {
namespace {

void visitsDuringSound(benchmark::State& state) {
    using namespace std::chrono_literals;
    EngineGate gate;
    std::atomic<bool> isRunning{ true };
    std::atomic<int> blocks{ 0 }, missed{ 0 };
    std::thread audio([&] {  // 64 samples at 48 kHz, a third of the time at work
        for (auto next = std::chrono::steady_clock::now(); isRunning; next += 1333us, ++blocks) {
            std::this_thread::sleep_until(next);
            if (!gate.tryEnter()) {
                ++missed;
                continue;
            }
            for (const auto end = std::chrono::steady_clock::now() + 400us; std::chrono::steady_clock::now() < end;) {
            }
            gate.leave(1333us);
        }
    });
    for (auto _ : state) const EngineGate::Visit visit(gate);
    isRunning = false;
    audio.join();
    state.counters["blocks"] = blocks.load();
    state.counters["missed"] = missed.load();
}
BENCHMARK(visitsDuringSound)->Unit(benchmark::kMicrosecond)->UseRealTime();

}  // namespace
}  // namespace tovex

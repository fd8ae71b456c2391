// Listens to every effect for its maker: effect_report [TYPE...]
// How loud each type plays a drum loop and a pad, against the dry sound: at its initial values, and where its controls
// make it loudest. With "frozen" in place of types: what has become of a caught chord after ten minutes.

#include "engine/dsp/numeric.h"
#include "engine/effects/effect_parameters.h"
#include "tests/support/module_player.h"
#include "tests/support/slot_player.h"
#include "tests/support/tone.h"
#include "tools/host/measure.h"
#include "tools/host/test_sounds.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <string>
#include <thread>
#include <vector>

namespace tovex {
namespace {

constexpr double rate = 48000.0;

/// Works the jobs off on half of the cores, and prints their lines in order.
void printAll(const std::vector<std::function<std::string()>>& jobs) {
    std::vector<std::string> lines(jobs.size());
    std::vector<std::atomic<bool>> isDone(jobs.size());
    std::atomic<std::size_t> next = 0;
    std::vector<std::jthread> workers;
    for (unsigned i = 0; i < std::max(1u, std::thread::hardware_concurrency() / 2); ++i)
        workers.emplace_back([&] {
            const FlushToZero flush;
            for (std::size_t job = next++; job < jobs.size(); job = next++) {
                lines[job] = jobs[job]();
                isDone[job] = true;
                isDone[job].notify_all();
            }
        });
    for (std::size_t i = 0; i < jobs.size(); ++i) {
        isDone[i].wait(false);
        std::fputs(lines[i].c_str(), stdout);
        std::fflush(stdout);
    }
}

template <typename... Values>
std::string text(const char* format, Values... values) {
    char line[400];
    std::snprintf(line, sizeof line, format, values...);
    return line;
}

struct Level {
    double loudness, peakDb;
};

Level levelOf(const juce::AudioBuffer<float>& sound) {
    return { loudnessOf(sound, rate), peakDbOf(sound) };
}

using Places = std::vector<float>;  // of all controls

/// The second half of the sound: the first one fills delays and rooms.
Level play(int type, const Places& places, const juce::AudioBuffer<float>& sound) {
    test::SlotPlayer player(type, rate);
    for (int i = 0; i < player.size(); ++i) player.set(i, places[static_cast<std::size_t>(i)]);
    juce::AudioBuffer<float> played(sound);
    const int length = played.getNumSamples();
    for (int start = 0; start < length; start += maxSliceSamples)
        player.process(played.getWritePointer(0, start), played.getWritePointer(1, start),
                       std::min(maxSliceSamples, length - start));
    juce::AudioBuffer<float> settled(2, length / 2);
    for (int side : { 0, 1 }) settled.copyFrom(side, 0, played, side, length - length / 2, length / 2);
    return levelOf(settled);
}

std::string loudnessLine(const EffectType& type, const char* name, const juce::AudioBuffer<float>& sound) {
    Places places;
    for (const EffectParameter& control : type.parameters) places.push_back(control.initial);
    const auto count = places.size();
    for (std::size_t i = 0; i < count; ++i)
        if (type.parameters[i].role == Role::on) places[i] = 1.0f;
    const Places initial = places;
    const Level dry = play(16, { 0.0f, 0.0f }, sound), first = play(type.type, places, sound);

    // One control after the other to where it is loudest, until none brings more.
    Level loudest = first;
    for (bool isLouder = true; isLouder;) {
        isLouder = false;
        for (std::size_t i = 0; i < count; ++i) {
            const EffectParameter& control = type.parameters[i];
            if (control.role == Role::on || control.look == effect_parameters::pushButton) continue;
            for (const float place : { 0.0f, 0.25f, 0.5f, 0.75f, 1.0f }) {
                Places tried = places;
                tried[i] = place;
                if (tried == places) continue;
                const Level level = play(type.type, tried, sound);
                if (level.loudness < loudest.loudness + 0.3) continue;
                loudest = level;
                places = tried;
                isLouder = true;
            }
        }
    }
    std::string line = text("%2d %-24s %-5s %+6.1f LU %+6.1f dB   loudest %+6.1f LU %+6.1f dB ", type.type, type.name,
                            name, first.loudness - dry.loudness, first.peakDb - dry.peakDb,
                            loudest.loudness - dry.loudness, loudest.peakDb - dry.peakDb);
    for (std::size_t i = 0; i < count; ++i)
        if (places[i] != initial[i]) line += text(" %s %.2f", type.parameters[i].name, static_cast<double>(places[i]));
    return line + '\n';
}

void reportLoudness(const std::vector<int>& types) {
    const std::pair<const char*, juce::AudioBuffer<float>> sounds[] = {
        { "drums", makeTestSound(TestSound::drums, 4.0, rate) }, { "pad", makeTestSound(TestSound::pad, 4.0, rate) }
    };
    std::vector<std::function<std::string()>> jobs;
    for (const EffectType& type : effectTypes())
        if (type.hasEffect() && (types.empty() || std::ranges::count(types, type.type) > 0))
            for (const auto& [name, sound] : sounds)
                jobs.push_back([&type, name = name, &sound = sound] { return loudnessLine(type, name, sound); });
    printAll(jobs);
}

struct Setting {
    int parameter;
    double value;  // in the parameter's own unit
};
struct Frozen {
    int type, freeze;  // the parameter that holds the sound
    std::vector<Setting> settings;
    std::string name;
};

std::string frozenLine(const Frozen& frozen) {
    test::ModulePlayer player(frozen.type, rate);
    for (const Setting& setting : frozen.settings) player.setNatural(setting.parameter, setting.value);
    const int second = static_cast<int>(rate);
    const juce::AudioBuffer<float> pad = makeTestSound(TestSound::pad, 3.0, rate);
    const std::span left(pad.getReadPointer(0), static_cast<std::size_t>(pad.getNumSamples())),
        right(pad.getReadPointer(1), left.size());
    player.play(left, right);
    player.setNatural(frozen.freeze, 1.0);
    const std::vector<float> silence(static_cast<std::size_t>(second));

    const auto levelNow = [&](int seconds) {  // the echoes of a frozen room beat
        double sum = 0.0;
        for (int i = 0; i < seconds; ++i) {
            const auto played = player.play(silence, silence);
            for (const auto& side : played) sum += std::pow(10.0, test::rmsDb(side) / 10.0);
        }
        return 10.0 * std::log10(sum / (2.0 * seconds) + 1e-20);
    };
    levelNow(1);
    const double caught = levelNow(4);
    double loudest = caught, last = caught, atOne = 0.0;
    for (int played = 5; played < 600; played += 5) {
        last = levelNow(5);
        loudest = std::max(loudest, last);
        if (played == 60) atOne = last;
    }
    return text("%2d %-52s caught %6.1f dB  after a minute %+6.1f  ten %+6.1f  at most %+5.1f\n", frozen.type,
                frozen.name.c_str(), caught, atOne - caught, last - caught, loudest - caught);
}

void reportFrozen() {
    std::vector<Frozen> rows;
    for (const double size : { 1.0 / 256.0, 0.02, 0.1, 0.5, 1.0, 2.0, 4.0 })
        for (const double cents : { -1200.0, -700.0, -50.0, 0.0, 50.0, 700.0, 1200.0 })
            for (const double isSpread : { 0.0, 1.0 }) {
                if (cents == 0.0 && isSpread == 0.0) continue;
                rows.push_back(
                    { 88,
                      18,
                      { { 0, 0.0 }, { 1, 0.0 }, { 2, 1.0 }, { 12, size }, { 13, cents }, { 14, isSpread } },
                      text("plate, size %.3f, %+.0f cents%s", size, cents, isSpread > 0.0 ? " in four" : "") });
            }
    for (const double reflectivity : { 0.0, 0.75, 0.995 })
        rows.push_back({ 72, 5, { { 3, 0.0 }, { 0, reflectivity } }, text("room, reflectivity %.3f", reflectivity) });
    for (const double crystal : { 0.0, 0.5 })
        for (const double mode : { 0.0, 2.0 })
            rows.push_back({ 89,
                             0,
                             { { 10, mode }, { 11, 5.0 }, { 12, crystal } },
                             text("spectrum, crystal %.1f%s", crystal, mode > 0.0 ? ", levelled" : "") });
    for (const double grain : { 0.03125, 0.25, 0.5 })
        for (const double density : { 4.0, 32.0, 64.0 })
            rows.push_back({ 90,
                             0,
                             { { 10, 2.0 }, { 11, grain }, { 12, density } },
                             text("grains of %.0f ms, density %.0f", 1000.0 * grain, density) });
    std::vector<std::function<std::string()>> jobs;
    for (const Frozen& row : rows) jobs.push_back([row] { return frozenLine(row); });
    printAll(jobs);
}

}  // namespace
}  // namespace tovex

int main(int argc, char** argv) {
    if (argc > 1 && std::string(argv[1]) == "frozen") {
        tovex::reportFrozen();
        return 0;
    }
    std::vector<int> types;
    for (int i = 1; i < argc; ++i) types.push_back(std::atoi(argv[i]));
    tovex::reportLoudness(types);
    return 0;
}

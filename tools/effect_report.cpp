// Measures every effect for its developer: effect_report loudest|controls|switching [TYPE...] [CONTROL=VALUE...]
// loudest: the level of a drum loop and a pad through each type, relative to the dry sound, at its initial values and
// at the loudest setting of its controls. controls: the same for each control at both ends, plus a voice. switching:
// how much louder an effect starts than it continues, if that is more than 3 dB. CONTROL=VALUE fixes a control.
// effect_report frozen: how much the level of a frozen chord has changed after ten minutes.

#include "engine/dsp/toolbox/numeric.h"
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

// Sample positions written as plain numbers elsewhere rely on this rate: 24000 samples are half a
// second and 240 are 5 ms. They have to change together with it.
constexpr double rate = 48000.0;

// Filled by main before the first job starts and only read after that, so the worker threads share
// it without a lock. The names are views into argv, which lives as long as the program.
std::vector<std::pair<std::string_view, float>> chosen;  // controls fixed on the command line

/// Runs the jobs on half of the cores, and prints their lines in order.
void printAll(const std::vector<std::function<std::string()>>& jobs) {
    // Sized once and never resized, so a worker can write its own line while others write theirs.
    std::vector<std::string> lines(jobs.size());
    // The flags start as false, since C++20 initialises a default-constructed atomic with zero.
    std::vector<std::atomic<bool>> isDone(jobs.size());
    std::atomic<std::size_t> next = 0;
    std::vector<std::thread> workers;
    // hardware_concurrency may return 0 when the number is unknown, and 1 / 2 is 0 as well, so at
    // least one worker is made. Eight cores give four workers.
    for (unsigned i = 0; i < std::max(1u, std::thread::hardware_concurrency() / 2); ++i)
        workers.emplace_back([&] {
            const FlushToZero flush;
            // The atomic increment hands each index to exactly one worker. A worker ends when the
            // index it draws lies behind the last job.
            for (std::size_t job = next++; job < jobs.size(); job = next++) {
                lines[job] = jobs[job]();
                // Set after the line is complete: the printing thread reads the line as soon as it
                // sees this flag, so the order of these two writes matters.
                isDone[job] = true;
                isDone[job].notify_all();
            }
        });
    for (std::size_t i = 0; i < jobs.size(); ++i) {
        // Blocks while the flag is still false and returns at once if the job is done. A later job
        // that finishes early waits in `lines` until all jobs before it have been printed.
        isDone[i].wait(false);
        std::fputs(lines[i].c_str(), stdout);
        std::fflush(stdout);
    }
    // The workers hold references to the local variables above, so they have to end before this
    // function returns.
    for (std::thread& worker : workers) worker.join();
}

template <typename... Values>
std::string text(const char* format, Values... values) {
    // Longer text is cut to 399 characters and the closing zero. The arguments go through C's
    // variadic call, so strings have to be passed as c_str() and every type has to match the
    // format.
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

using Places = std::vector<float>;  // the positions of all controls

/// Measures the second half of the sound: the first one fills delays and reverbs.
Level play(int type, const Places& places, const juce::AudioBuffer<float>& sound) {
    // A new player for each measurement, so that no echo or setting of an earlier one is heard in
    // it.
    test::SlotPlayer player(type, rate);
    // Places are matched to controls by index, so the list needs at least as many entries as the
    // player has controls.
    for (int i = 0; i < player.size(); ++i) player.set(i, places[static_cast<std::size_t>(i)]);
    // The player works in place, and the caller uses the same source for many settings, so it gets
    // a copy.
    juce::AudioBuffer<float> played(sound);
    const int length = played.getNumSamples();
    // The last slice is shorter if the length is no multiple of maxSliceSamples.
    for (int start = 0; start < length; start += maxSliceSamples)
        player.process(played.getWritePointer(0, start), played.getWritePointer(1, start),
                       std::min(maxSliceSamples, length - start));
    juce::AudioBuffer<float> settled(2, length / 2);
    // A sound of 192000 samples is measured from sample 96000 on. With an odd length the extra
    // sample belongs to the half that is left out.
    for (int side : { 0, 1 }) settled.copyFrom(side, 0, played, side, length - length / 2, length / 2);
    return levelOf(settled);
}

std::string loudnessLine(const EffectType& type, const char* name, const juce::AudioBuffer<float>& sound) {
    Places places;
    for (const EffectParameter& control : type.parameters) places.push_back(control.initial);
    const auto count = places.size();
    std::vector<bool> isFixed(count);
    for (std::size_t i = 0; i < count; ++i) {
        // Otherwise an effect that is initially off would be compared with itself switched off.
        // The choices from the command line come afterwards, so they can still turn it off.
        if (type.parameters[i].role == Role::on) places[i] = 1.0f;
        // Names have to match exactly, and a name that this type lacks has no effect on it. If a
        // control is given twice, the later value holds.
        for (const auto& [control, value] : chosen)
            if (control == type.parameters[i].name) places[i] = value, isFixed[i] = true;
    }
    // Kept for the end of the line, which names only the controls that the search has moved.
    const Places initial = places;
    // Type 16 with both controls at 0 gives the dry reference. Taking it through the same player
    // and the same half of the sound keeps the differences comparable.
    const Level dry = play(16, { 0.0f, 0.0f }, sound), first = play(type.type, places, sound);

    // Moves one control after another to its loudest position, until none makes it any louder.
    Level loudest = first;
    // One control may only become loud after another has moved, so a full round follows any gain.
    // The result is a maximum for moves of single controls; a louder setting that needs two moves
    // at once can be missed.
    for (bool isLouder = true; isLouder;) {
        isLouder = false;
        for (std::size_t i = 0; i < count; ++i) {
            const EffectParameter& control = type.parameters[i];
            // Skipped controls stay where they are: the ones fixed by the user, the on switch, and
            // push buttons.
            if (isFixed[i] || control.role == Role::on || control.look == effect_parameters::pushButton) continue;
            for (const float place : { 0.0f, 0.25f, 0.5f, 0.75f, 1.0f }) {
                Places tried = places;
                tried[i] = place;
                // This is the setting already in force, so playing it again would tell nothing
                // new.
                if (tried == places) continue;
                const Level level = play(type.type, tried, sound);
                // A move has to gain at least 0.3 LU. From -20.0, a result of -19.8 is dropped and
                // one of -19.5 is taken. The step keeps the search from going round after round
                // for tiny gains.
                if (level.loudness < loudest.loudness + 0.3) continue;
                loudest = level;
                // Takes effect at once, so the remaining positions and controls are tried from the
                // new setting.
                places = tried;
                isLouder = true;
            }
        }
    }
    // Both pairs are differences from the dry sound, so +0.0 means that the effect leaves loudness
    // or peak as it was.
    std::string line = text("%2d %-24s %-5s %+6.1f LU %+6.1f dB   loudest %+6.1f LU %+6.1f dB ", type.type, type.name,
                            name, first.loudness - dry.loudness, first.peakDb - dry.peakDb,
                            loudest.loudness - dry.loudness, loudest.peakDb - dry.peakDb);
    for (std::size_t i = 0; i < count; ++i)
        if (places[i] != initial[i]) line += text(" %s %.2f", type.parameters[i].name, static_cast<double>(places[i]));
    return line + '\n';
}

void reportLoudness(const std::vector<int>& types) {
    // The jobs refer to these buffers instead of copying them. That works because printAll returns
    // only after its workers have ended.
    const std::pair<const char*, juce::AudioBuffer<float>> sounds[] = {
        { "drums", makeTestSound(TestSound::drums, 4.0, rate) }, { "pad", makeTestSound(TestSound::pad, 4.0, rate) }
    };
    // One job for each pair of type and sound. An empty list of types stands for all that have an
    // effect.
    std::vector<std::function<std::string()>> jobs;
    for (const EffectType& type : effectTypes())
        if (type.hasEffect() && (types.empty() || std::ranges::count(types, type.type) > 0))
            for (const auto& [name, sound] : sounds)
                jobs.push_back([&type, name = name, &sound = sound] { return loudnessLine(type, name, sound); });
    printAll(jobs);
}

/// Controls without which a type would be silent or dry.
struct Awake {
    int type;
    const char* control;
    // A position on the control's scale, as SlotPlayer::set takes it, and not a value in a unit.
    float value;
};
// A type may have several rows, and Listener applies all of them. They come before the command
// line and the place under test, so either can override them. The search for the loudest setting
// does not use this table.
constexpr Awake awake[] = {
    { 5, "Dry/Wet", 1.0f },  { 8, "Dry/Wet", 1.0f },      { 11, "Dry/Wet", 1.0f }, { 66, "X-Over", 0.5f },
    { 66, "Pre LPF", 1.0f }, { 66, "S1 LPF Post", 1.0f }, { 66, "S1 Gain", 0.2f }, { 66, "S2 LPF Post", 1.0f },
    { 66, "S2 Gain", 0.2f }, { 66, "S12 Mix", 0.5f },     { 66, "LB Mix", 0.5f },  { 75, "0_POLARITY", 0.5f },
    { 76, "Dry/Wet", 1.0f },
};

/// One control at one end of its range, or just the initial values.
struct Place {
    // -1 moves no control, which makes a default Place the measurement at the initial values.
    int control = -1;
    float value = 0.0f;

    std::string nameIn(const EffectType& type) const {
        if (control < 0) return "initial";
        // No decimals are needed, since the places made by bothEnds are 0 or 1.
        return text("%s %.0f", type.parameters[static_cast<std::size_t>(control)].name, static_cast<double>(value));
    }
};

std::vector<Place> bothEnds(const EffectType& type) {
    // Starts with one default Place, the initial values, so that they come first in the report.
    // Two suitable controls give five places in all.
    std::vector<Place> places(1);
    for (int i = 0; i < static_cast<int>(type.parameters.size()); ++i) {
        const EffectParameter& control = type.parameters[static_cast<std::size_t>(i)];
        // Controls with a role are left out, among them the on switch and the dry/wet mix, which
        // the switching report moves itself. The comparison relies on the order in which the looks
        // are declared.
        if (control.role == Role::none && control.look <= effect_parameters::toggle)
            places.insert(places.end(), { { i, 0.0f }, { i, 1.0f } });
    }
    return places;
}

/// Plays a whole sound, with a trigger on each beat.
class Listener {
public:
    // The order decides who wins: first the table of controls that wake a type, then the command
    // line, then the place under test. A control fixed on the command line is therefore still
    // moved when its own turn comes.
    Listener(const EffectType& newType, const Place& place) : type(newType), player(type.type, rate) {
        for (const Awake& row : awake)
            if (row.type == type.type) set(row.control, row.value);
        for (const auto& [name, value] : chosen) set(name, value);
        if (place.control >= 0) player.set(place.control, place.value);
    }
    void set(Role role, float value) {
        // A type without this role stays as it is. In burstOf both runs are then set alike.
        if (const int control = player.find(role); control >= 0) player.set(control, value);
    }
    // Replaces the samples from begin up to end, and the effect keeps its state between calls. So
    // a sound can be played in parts with a control changed in between, which burstOf does.
    void play(juce::AudioBuffer<float>& sound, int begin, int end) {
        for (; begin < end; begin += maxSliceSamples) {
            // Cleared for each slice, so that a trigger lasts for one slice only.
            std::ranges::fill(player.triggers, 0);
            // Slices need not start exactly on a beat: stepping by maxSliceSamples, exactly one of
            // them begins within that distance behind each multiple of 24000. A beat is half a
            // second, or 120 BPM.
            if (begin % 24000 < maxSliceSamples) player.triggers[0] = player.triggers[66] = 0x7fffffff;
            player.process(sound.getWritePointer(0, begin), sound.getWritePointer(1, begin),
                           std::min(maxSliceSamples, end - begin));
        }
    }

private:
    void set(std::string_view name, float value) {
        // Sets all controls of this exact name, and does nothing if there are none.
        for (int i = 0; i < player.size(); ++i)
            if (type.parameters[static_cast<std::size_t>(i)].name == name) player.set(i, value);
    }

    // Has to stay above `player`: members are initialised in the order of declaration, and the
    // player is made from type.type.
    const EffectType& type;
    test::SlotPlayer player;
};

using Sounds = std::vector<std::pair<std::string, juce::AudioBuffer<float>>>;

std::string controlLine(const EffectType& type, const Place& place, const Sounds& sounds) {
    const auto levelBehindFirstBeat = [](const juce::AudioBuffer<float>& sound) {
        // Leaves out the first half second, in which the effect is still starting up. Sounds have
        // to be longer than that.
        constexpr int start = 24000;
        juce::AudioBuffer<float> rest(2, sound.getNumSamples() - start);
        for (int side : { 0, 1 }) rest.copyFrom(side, 0, sound, side, start, rest.getNumSamples());
        return levelOf(rest);
    };
    // A row of a Markdown table. Its columns follow the order of `sounds`, which has to match the
    // heading that main prints.
    std::string line = text("| %d %s | %s", type.type, type.name, place.nameIn(type).c_str());
    double peakDb = -150.0;
    for (const auto& [name, dry] : sounds) {
        // The dry sound is still needed as the reference, so a copy is played through the effect.
        juce::AudioBuffer<float> sound = dry;
        // A new listener for each sound, so that the tail of one does not run into the next.
        Listener(type, place).play(sound, 0, sound.getNumSamples());
        const Level level = levelBehindFirstBeat(sound);
        // A silent result would give a huge negative number, so the column stops at -99.9.
        line += text(" | %+.1f", std::max(-99.9, level.loudness - levelBehindFirstBeat(dry).loudness));
        // The last column holds the highest peak among all the sounds, as an absolute level.
        peakDb = std::max(peakDb, level.peakDb);
    }
    return line + text(" | %+.1f |\n", peakDb);
}

// loudestAround and burstOf count in these windows: ten of them make its 50 ms, and four make the
// first 20 ms.
constexpr int windowSamples = 240;  // 5 ms

/// The RMS level of the louder side in each window, from `begin` on.
std::vector<double> levelsOf(const juce::AudioBuffer<float>& sound, int begin) {
    std::vector<double> levels;
    // An incomplete window at the end is dropped: 1000 samples give four levels.
    for (; begin + windowSamples <= sound.getNumSamples(); begin += windowSamples)
        levels.push_back(
            juce::Decibels::gainToDecibels(static_cast<double>(std::max(sound.getRMSLevel(0, begin, windowSamples),
                                                                        sound.getRMSLevel(1, begin, windowSamples))),
                                           -150.0));
    return levels;
}

/// The loudest level within 50 ms, at least -40 dBFS: anything quieter is masked by the dry sound that has just ended.
double loudestAround(const std::vector<double>& levels, std::size_t place) {
    // Ten windows to either side, cut at both ends of the list. Subtracting the smaller of place
    // and 10 keeps the unsigned index from wrapping: place 3 gives windows 0 to 13. The place has
    // to lie inside the list, or the range could be empty.
    const auto first = levels.begin() + static_cast<std::ptrdiff_t>(place - std::min<std::size_t>(place, 10)),
               last = levels.begin() + static_cast<std::ptrdiff_t>(std::min(levels.size(), place + 11));
    return std::max(-40.0, *std::max_element(first, last));
}

struct Burst {
    // `db` is the excess over the usual level, `levelDb` the level itself in that window. Starting
    // from 0, only an effect that is louder than usual can replace the default.
    double db = 0.0, levelDb = 0.0;
    std::size_t afterMs = 0;
};

/// How much louder an effect is just after being switched on than if it had been on all along. For the first 20 ms it
/// may be as loud as the dry sound before it, since a notch or a gate takes a moment.
Burst burstOf(const EffectType& type, const Place& place, const juce::AudioBuffer<float>& dry, Role role, int wakesAt) {
    // Both runs use the same listener settings, source and moment, and differ only in where the
    // role stood before wakesAt. The listener lives through both parts, so the effect keeps what
    // it gathered before the switch.
    const auto play = [&](float before) {
        Listener listener(type, place);
        juce::AudioBuffer<float> sound = dry;
        listener.set(role, before);
        listener.play(sound, 0, wakesAt);
        listener.set(role, 1.0f);
        listener.play(sound, wakesAt, sound.getNumSamples());
        return levelsOf(sound, wakesAt);
    };
    // All three lists start at wakesAt and have the same length, so one index means the same
    // moment in each.
    const auto steady = play(1.0f), woken = play(0.0f), source = levelsOf(dry, wakesAt);
    Burst worst;
    for (std::size_t i = 0; i < woken.size(); ++i) {
        // Say the steady effect is at -30 dB, the source at -10 and the woken effect at -12.
        // Within the first four windows the source sets the limit and nothing is reported; later
        // the same level is 18 dB too loud. The -150 never wins, as loudestAround returns at least
        // -40.
        const double usual = std::max(loudestAround(steady, i), i < 4 ? loudestAround(source, i) : -150.0);
        // Windows are 5 ms long, so the seventh after the first is given as 35 ms.
        if (woken[i] - usual > worst.db) worst = { woken[i] - usual, woken[i], 5 * i };
    }
    return worst;
}

std::string switchingLines(const EffectType& type, const Place& place, const Sounds& sounds) {
    std::string lines;
    for (const auto& [roleName, role] : { std::pair("On", Role::on), { "Dry/Wet", Role::dryWet } })
        for (const auto& [name, sound] : sounds) {
            Burst worst;
            // A click depends on where in the wave the switch falls. 38400 samples complete 88
            // periods of the 110 Hz tone, and 38528 lies about 0.29 of a period further. The worst
            // of the four moments is kept.
            for (const int wakesAt : { 38400, 38464, 38528, 38656 }) {  // on crests of the wave and between them
                const Burst burst = burstOf(type, place, sound, role, wakesAt);
                if (burst.db > worst.db) worst = burst;
            }
            // Smaller bursts give no line, so a place without any returns an empty string and
            // prints nothing.
            if (worst.db > 3.0)
                lines +=
                    text("%d %s, %s: %s, %s: %+.1f dB (%.1f dBFS) after %zu ms\n", type.type, type.name,
                         place.nameIn(type).c_str(), roleName, name.c_str(), worst.db, worst.levelDb, worst.afterMs);
        }
    return lines;
}

/// Prints one or more lines for each type, with each control at both ends.
template <class Line>
void reportControls(const std::vector<int>& types, const Sounds& sounds, Line line) {
    // `sounds` is held by reference and has to live until printAll returns, which a temporary in
    // the caller's argument does. The place is copied, because the list from bothEnds is gone
    // before the jobs run.
    std::vector<std::function<std::string()>> jobs;
    for (const EffectType& type : effectTypes())
        if (type.hasEffect() && (types.empty() || std::ranges::count(types, type.type) > 0))
            for (const Place& place : bothEnds(type))
                jobs.push_back([&type, &sounds, place, line] { return line(type, place, sounds); });
    printAll(jobs);
}

Sounds tonesAndMusic() {
    Sounds sounds;
    for (const double hz : { 110.0, 700.0, 4000.0 }) {
        // Two seconds, of which about 1.2 remain after the latest switch in switchingLines.
        const auto tone = test::sine(hz, rate, 96000, 0.5);
        juce::AudioBuffer<float> sound(2, static_cast<int>(tone.size()));
        // Both sides get the same tone.
        for (int side : { 0, 1 }) sound.copyFrom(side, 0, tone.data(), sound.getNumSamples());
        sounds.emplace_back(text("%.0f Hz", hz), sound);
    }
    sounds.emplace_back("pad", makeTestSound(TestSound::pad, 2.0, rate));
    sounds.emplace_back("voice", makeTestSound(TestSound::voice, 2.0, rate));
    return sounds;
}

// The parameter is an index, here and in Frozen.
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
    // Applied in the order of the list, before any sound is played.
    for (const Setting& setting : frozen.settings) player.setNatural(setting.parameter, setting.value);
    const int second = static_cast<int>(rate);
    const juce::AudioBuffer<float> pad = makeTestSound(TestSound::pad, 3.0, rate);
    // The spans only point into `pad`, so it has to outlive them.
    const std::span left(pad.getReadPointer(0), static_cast<std::size_t>(pad.getNumSamples())),
        right(pad.getReadPointer(1), left.size());
    // The pad is played before the freeze, since there has to be something to hold.
    player.play(left, right);
    player.setNatural(frozen.freeze, 1.0);
    // From here on only silence goes in, so what is measured is the held sound.
    const std::vector<float> silence(static_cast<std::size_t>(second));

    const auto levelNow = [&](int seconds) {  // averaged, since the echoes in a frozen reverb beat
        double sum = 0.0;
        for (int i = 0; i < seconds; ++i) {
            const auto played = player.play(silence, silence);
            // Adds powers and not decibels, so the mean is that of the energy. One second at 0 dB
            // and one at -10 dB on both sides give -2.6 dB, not -5.
            for (const auto& side : played) sum += std::pow(10.0, test::rmsDb(side) / 10.0);
        }
        // Divides by the two sides of every second. The tiny addend keeps the logarithm finite in
        // silence, at -200 dB.
        return 10.0 * std::log10(sum / (2.0 * seconds) + 1e-20);
    };
    // The first second after freezing is played but not counted, so that the change itself does
    // not colour the reference.
    levelNow(1);
    const double caught = levelNow(4);
    double loudest = caught, last = caught, atOne = 0.0;
    // Five seconds have passed before the loop, one dropped and four measured. 119 rounds of five
    // seconds then bring the total to 600.
    for (int played = 5; played < 600; played += 5) {
        last = levelNow(5);
        loudest = std::max(loudest, last);
        // The loop counts in fives, so it meets 60 exactly; this round covers the seconds from 60
        // to 65.
        if (played == 60) atOne = last;
    }
    // All but the first number are relative to the caught level. The last can't be negative, since
    // the search for the loudest starts from that level.
    return text("%2d %-52s caught %6.1f dB  after a minute %+6.1f  ten %+6.1f  at most %+5.1f\n", frozen.type,
                frozen.name.c_str(), caught, atOne - caught, last - caught, loudest - caught);
}

void reportFrozen() {
    std::vector<Frozen> rows;
    for (const double size : { 1.0 / 256.0, 0.02, 0.1, 0.5, 1.0, 2.0, 4.0 })
        for (const double cents : { -1200.0, -700.0, -50.0, 0.0, 50.0, 700.0, 1200.0 })
            for (const double isSpread : { 0.0, 1.0 }) {
                // Leaves out 7 of the 98 combinations, those with neither a shift nor a spread, so
                // 91 rows remain.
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
    // Given in seconds and shown in milliseconds: 0.25 becomes 250 ms.
    for (const double grain : { 0.03125, 0.25, 0.5 })
        for (const double density : { 4.0, 32.0, 64.0 })
            rows.push_back({ 90,
                             0,
                             { { 10, 2.0 }, { 11, grain }, { 12, density } },
                             text("grains of %.0f ms, density %.0f", 1000.0 * grain, density) });
    std::vector<std::function<std::string()>> jobs;
    // Each job owns a copy of its row. With the plates, rooms, spectra and grains there are 107 of
    // them, each playing ten minutes of sound.
    for (const Frozen& row : rows) jobs.push_back([row] { return frozenLine(row); });
    printAll(jobs);
}

}  // namespace
}  // namespace tovex

int main(int argc, char** argv) {
    using namespace tovex;
    std::vector<int> types;
    for (int i = 2; i < argc; ++i) {
        const std::string_view word = argv[i];
        // The first equals sign decides: with one, the word fixes a control, and without one it is
        // the number of a type. Names with spaces have to be quoted in the shell.
        const std::size_t sign = word.find('=');
        if (sign == word.npos)
            types.push_back(std::atoi(argv[i]));
        else
            chosen.emplace_back(word.substr(0, sign), static_cast<float>(std::atof(argv[i] + sign + 1)));
    }
    // Without any argument this is empty, matches none of the reports and leads to the usage text.
    const std::string_view what = argc > 1 ? argv[1] : "";
    if (what == "loudest") {
        reportLoudness(types);
    } else if (what == "controls") {
        std::puts(
            "| Effect | Control | Drums, LU | Pad, LU | Voice, LU | Highest peak, dBFS |\n|---|---|---|---|---|---|");
        // The sounds stand in the order of the columns printed above.
        reportControls(types,
                       { { "drums", makeTestSound(TestSound::drums, 4.0, rate) },
                         { "pad", makeTestSound(TestSound::pad, 4.0, rate) },
                         { "voice", makeTestSound(TestSound::voice, 4.0, rate) } },
                       controlLine);
    } else if (what == "switching") {
        reportControls(types, tonesAndMusic(), switchingLines);
    } else if (what == "frozen") {
        // Neither types nor fixed controls are used here: the rows bring their own.
        reportFrozen();
    } else {
        std::fputs("effect_report loudest|controls|switching|frozen [TYPE...] [CONTROL=VALUE...]\n", stderr);
        return 1;
    }
    return 0;
}

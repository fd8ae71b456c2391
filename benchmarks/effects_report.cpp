// Listens to effects for their maker: effects_report levels|switching [TYPE...] [CONTROL=VALUE...]
// levels: how loud drums, a pad and a voice come out against the dry sound, at the initial values and with each control
// at both ends. switching: how much louder an effect begins than it goes on, where that is more than 3 dB.
#include "engine/shapes/sg.h"
#include "tests/support/slice_host.h"
#include "tests/support/temporary_home.h"
#include "tools/host/measure.h"
#include "tools/host/test_sounds.h"

#include "engine/effects/effect_types.h"

#include <array>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <numbers>
#include <string_view>

namespace tovex {
namespace {

constexpr double rate = 48000.0;

struct Setting {
    int type;
    const char* control;
    float value;
};

/// By their initial values these are silent, or leave the sound dry.
constexpr Setting awake[] = {
    { 1, "Type", 0.0f },        { 8, "Dry/Wet", 1.0f },  { 5, "Dry/Wet", 1.0f },      { 11, "Dry/Wet", 1.0f },
    { 66, "X-Over", 0.5f },     { 66, "Pre LPF", 1.0f }, { 66, "S1 LPF Post", 1.0f }, { 66, "S2 LPF Post", 1.0f },
    { 66, "S1 Gain", 0.2f },    { 66, "S2 Gain", 0.2f }, { 66, "S12 Mix", 0.5f },     { 66, "LB Mix", 0.5f },
    { 75, "0_POLARITY", 0.5f }, { 76, "Dry/Wet", 1.0f },
};

/// From the command line.
std::vector<std::pair<std::string_view, float>> chosen;

class Player : public test::SliceHost {
public:
    explicit Player(const EffectType& newRow) : row(newRow), effect(row.makeEffect(rate)) {
        for (const EffectParameter& parameter : row.parameters) values.push_back(parameter.initial);
        for (const Setting& setting : awake)
            if (setting.type == row.type) set(setting.control, setting.value);
        for (const auto& [name, value] : chosen) set(name, value);
        pairs.resize(values.size());
        sources.assign(values.size(), &curve);
        auto& segment = curve.SG_LFO_SHAPE_MORPHED.segments[0];  // what a distortion draws its sound from
        segment.y1 = 0.0f;
    }

    void set(int control, float value) { values[static_cast<std::size_t>(control)] = value; }
    void set(std::string_view name, float value) {
        for (int i = 0; i < static_cast<int>(values.size()); ++i)
            if (row.parameters[static_cast<std::size_t>(i)].name == name) set(i, value);
    }
    void set(Role role, float value) {
        for (int i = 0; i < static_cast<int>(values.size()); ++i)
            if (row.parameters[static_cast<std::size_t>(i)].role == role) set(i, value);
    }

    /// Plays a part of the sound in place, with a trigger on each beat.
    void play(juce::AudioBuffer<float>& sound, int begin, int end) {
        for (; begin < end; begin += maxSliceSamples) {
            std::ranges::transform(values, pairs.begin(), [](const float& value) { return ParamPair{ &value }; });
            transport.seconds = begin / rate;
            std::ranges::fill(triggers, 0);
            if (begin % 24000 < maxSliceSamples) triggers[0] = triggers[66] = 0x7fffffff;
            SliceAudio audio = slice(sound.getWritePointer(0, begin), sound.getWritePointer(1, begin),
                                     std::min(maxSliceSamples, end - begin));
            effect->process(audio, SlotInputs(pairs.data(), sources.data(), static_cast<int>(pairs.size())));
        }
    }

private:
    const EffectType& row;
    std::unique_ptr<EffectObject> effect;
    std::vector<float> values;
    std::vector<ParamPair> pairs;
    std::vector<SG*> sources;
    SG curve;
};

/// Calls `use(name, player maker)` for the initial values and for each control at both ends.
template <class Use>
void forEachSetting(const EffectType& row, Use use) {
    use("initial", -1, 0.0f);
    for (int i = 0; i < static_cast<int>(row.parameters.size()); ++i) {
        const EffectParameter& parameter = row.parameters[static_cast<std::size_t>(i)];
        if (parameter.role != Role::none || parameter.look == 7 || parameter.look >= 11) continue;
        use(parameter.name, i, 0.0f);
        use(parameter.name, i, 1.0f);
    }
}

/// Leaves out the first beat, in which the effect fades in.
juce::AudioBuffer<float> withoutStart(const juce::AudioBuffer<float>& sound) {
    constexpr int start = 24000;
    juce::AudioBuffer<float> rest(2, sound.getNumSamples() - start);
    for (int side : { 0, 1 }) rest.copyFrom(side, 0, sound, side, start, rest.getNumSamples());
    return rest;
}

void reportLevels(const EffectType& row) {
    static const std::array<juce::AudioBuffer<float>, 3> sounds{ makeTestSound(TestSound::drums, 4.0, rate),
                                                                 makeTestSound(TestSound::pad, 4.0, rate),
                                                                 makeTestSound(TestSound::voice, 4.0, rate) };
    forEachSetting(row, [&](const char* name, int control, float value) {
        std::printf("| %d %s | %s", row.type, row.name, name);
        if (control >= 0) std::printf(" %.0f", static_cast<double>(value));
        double peak = -150.0;
        for (const auto& dry : sounds) {
            Player player(row);
            if (control >= 0) player.set(control, value);
            juce::AudioBuffer<float> sound = dry;
            player.play(sound, 0, sound.getNumSamples());
            const auto heard = withoutStart(sound);
            std::printf(" | %+.1f", std::max(-99.9, loudnessOf(heard, rate) - loudnessOf(withoutStart(dry), rate)));
            peak = std::max(peak, peakDbOf(heard));
        }
        std::printf(" | %+.1f |\n", peak);
        std::fflush(stdout);
    });
}

constexpr int window = 240;  // 5 ms

/// The louder side's mean level in windows from `begin` on.
std::vector<double> levelsOf(const juce::AudioBuffer<float>& sound, int begin) {
    std::vector<double> levels;
    for (; begin + window <= sound.getNumSamples(); begin += window)
        levels.push_back(juce::Decibels::gainToDecibels(
            static_cast<double>(std::max(sound.getRMSLevel(0, begin, window), sound.getRMSLevel(1, begin, window))),
            -150.0));
    return levels;
}

/// Within 50 ms. What is fainter than -40 dBFS is hidden by the dry sound that has just gone.
double loudestAround(const std::vector<double>& levels, std::size_t place) {
    const std::size_t first = place - std::min<std::size_t>(place, 10), last = std::min(levels.size(), place + 11);
    return std::max(-40.0, *std::max_element(levels.begin() + static_cast<std::ptrdiff_t>(first),
                                             levels.begin() + static_cast<std::ptrdiff_t>(last)));
}

struct Burst {
    double db = 0.0, levelDb = 0.0;
    std::size_t afterMs = 0;
};

/// By how much an effect that is switched on outdoes one that has played all along. For the first 20 ms it may be as
/// loud as the dry sound before it, since a notch or a gate takes a moment.
Burst burstOf(const EffectType& row, int control, float value, const juce::AudioBuffer<float>& dry, Role role,
              int wakesAt) {
    const auto play = [&](bool isLate) {
        Player player(row);
        if (control >= 0) player.set(control, value);
        juce::AudioBuffer<float> sound = dry;
        if (isLate) player.set(role, 0.0f);
        player.play(sound, 0, wakesAt);
        player.set(role, 1.0f);
        player.play(sound, wakesAt, sound.getNumSamples());
        return levelsOf(sound, wakesAt);
    };
    const auto steady = play(false), woken = play(true), source = levelsOf(dry, wakesAt);
    Burst worst;
    for (std::size_t i = 0; i < woken.size(); ++i) {
        const double usual = std::max(loudestAround(steady, i), i < 4 ? loudestAround(source, i) : -150.0);
        if (woken[i] - usual > worst.db) worst = { woken[i] - usual, woken[i], 5 * i };
    }
    return worst;
}

void reportSwitching(const EffectType& row) {
    struct Source {
        const char* name;
        juce::AudioBuffer<float> sound;
    };
    static const std::vector<Source> sources = [] {
        std::vector<Source> made;
        for (const auto& [name, hz] : { std::pair("110 Hz", 110.0), { "700 Hz", 700.0 }, { "4 kHz", 4000.0 } }) {
            juce::AudioBuffer<float> sound(2, 96000);
            for (int i = 0; i < sound.getNumSamples(); ++i)
                for (int side : { 0, 1 })
                    sound.setSample(side, i,
                                    0.5f * static_cast<float>(std::sin(2.0 * std::numbers::pi * hz * i / rate)));
            made.push_back({ name, sound });
        }
        made.push_back({ "pad", makeTestSound(TestSound::pad, 2.0, rate) });
        made.push_back({ "voice", makeTestSound(TestSound::voice, 2.0, rate) });
        return made;
    }();
    forEachSetting(row, [&](const char* name, int control, float value) {
        for (const auto& [roleName, role] : { std::pair("On", Role::on), { "Dry/Wet", Role::dryWet } })
            for (const Source& source : sources) {
                Burst worst;
                for (const int wakesAt : { 38400, 38464, 38528, 38656 }) {  // on crests and between
                    const Burst burst = burstOf(row, control, value, source.sound, role, wakesAt);
                    if (burst.db > worst.db) worst = burst;
                }
                if (worst.db <= 3.0) continue;
                std::printf("%d %s, %s", row.type, row.name, name);
                if (control >= 0) std::printf(" %.0f", static_cast<double>(value));
                std::printf(": %s, %s: %+.1f dB (%.1f dBFS) after %zu ms\n", roleName, source.name, worst.db,
                            worst.levelDb, worst.afterMs);
                std::fflush(stdout);
            }
    });
}

}  // namespace
}  // namespace tovex

int main(int argc, char** argv) {
    using namespace tovex;
    const std::string_view what = argc > 1 ? argv[1] : "";
    if (what != "levels" && what != "switching") {
        std::fputs("effects_report levels|switching [TYPE...] [CONTROL=VALUE...]\n", stderr);
        return 1;
    }
    const FlushToZero flushToZero;
    std::vector<int> types;
    for (int i = 2; i < argc; ++i) {
        const std::string_view text = argv[i];
        const std::size_t sign = text.find('=');
        if (sign == text.npos)
            types.push_back(std::atoi(argv[i]));
        else
            chosen.emplace_back(text.substr(0, sign), static_cast<float>(std::atof(argv[i] + sign + 1)));
    }
    const auto report = what == "levels" ? reportLevels : reportSwitching;
    if (what == "levels")
        std::puts("| Effect | Control | Drums | Pad | Voice | Highest peak, dBFS |\n|---|---|---|---|---|---|");
    for (const EffectType& row : effectTypes())
        if (row.hasEffect() && (types.empty() || std::ranges::count(types, row.type) > 0)) report(row);
    return 0;
}

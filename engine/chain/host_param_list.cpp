#include "engine/chain/host_param_list.h"

#include "engine/chain/label_tags.h"
#include "engine/chain/units.h"
#include "engine/dsp/toolbox/numeric.h"
#include "engine/shapes/sg_looks.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <algorithm>
#include <set>
#include <utility>

namespace tovex {

namespace {

constexpr double longestWay = 0.7;  // of an echo, in seconds
// In touch mode, automation returns to where the mouse has begun, as soon as it lets go.
constexpr double longestWayAfterEdit = 0.15;

/// Reports each new value, so that a block needn't ask all parameters of hundreds of instances.
template <typename Parameter, typename Value>
class Reporting final : public Parameter {
public:
    template <typename... Arguments>
    explicit Reporting(std::atomic<bool>& flag, Arguments&&... arguments)
        : Parameter(std::forward<Arguments>(arguments)...), needsLook(flag) {}

private:
    void valueChanged(Value) override { needsLook.store(true, std::memory_order_release); }

    std::atomic<bool>& needsLook;
};

}  // namespace

KELO_HOST_PARAM::KELO_HOST_PARAM(std::atomic<bool>& flag) : needsLook(flag) {}
KELO_HOST_PARAM::~KELO_HOST_PARAM() = default;

juce::RangedAudioParameter* KELO_HOST_PARAM::parameter() const noexcept {
    return HP_IS_CHOICE ? static_cast<juce::RangedAudioParameter*>(HP_CHOICE) : HP_FLOAT;
}

float KELO_HOST_PARAM::position() const noexcept {
    const float now = hostsPosition(), own = HP_OWN_VALUE.load(std::memory_order_relaxed);
    return !isSentBack(now, own) && findTold(now) != 0 ? own : now;
}

float KELO_HOST_PARAM::hostsPosition() const noexcept {
    if (!HP_IS_CHOICE) return clamp01(HP_FLOAT->get() * 0.01f);
    return positionOfStep(HP_CHOICE->getIndex(), HP_STEPS);
}

void KELO_HOST_PARAM::setFromEditor(float newPosition) {
    awaitEcho(newPosition);
    HP_NOTIFY.store(Mover::nobody, std::memory_order_relaxed);
    HP_OWN_VALUE.store(newPosition, std::memory_order_relaxed);
    parameter()->setValueNotifyingHost(newPosition);
}

void KELO_HOST_PARAM::setFromPlayer(float newPosition) noexcept {
    move(newPosition, Mover::player);
}

void KELO_HOST_PARAM::setFromEngine(float newPosition) noexcept {
    move(newPosition, Mover::engine);
}

void KELO_HOST_PARAM::setUntold(float newPosition) noexcept {
    HP_OWN_VALUE.store(newPosition, std::memory_order_relaxed);
    // Only the base class has a public setValue, which just stores the value; the parameter's own setter would call the
    // host's listeners.
    static_cast<juce::AudioProcessorParameter*>(parameter())->setValue(newPosition);
}

void KELO_HOST_PARAM::move(float newPosition, Mover mover) noexcept {
    setUntold(newPosition);
    HP_NOTIFY.store(mover, std::memory_order_release);
}

void KELO_HOST_PARAM::beginEdit() {
    endPlaying();
    HP_EDITING.store(true, std::memory_order_relaxed);
    needsLook.store(true, std::memory_order_release);
    parameter()->beginChangeGesture();
}

void KELO_HOST_PARAM::endEdit() {
    if (!HP_EDITING.exchange(false, std::memory_order_relaxed)) return;
    needsLook.store(true, std::memory_order_release);
    parameter()->endChangeGesture();
}

void KELO_HOST_PARAM::endPlaying() {
    if (std::exchange(isPlayed, false)) parameter()->endChangeGesture();
}

void KELO_HOST_PARAM::tellHost() {
    sendToHost(HP_NOTIFY.exchange(Mover::nobody, std::memory_order_acquire));
}

void KELO_HOST_PARAM::tellHostInGestures(std::uint32_t nowMs) {
    constexpr std::uint32_t longestRestMs = 400;  // between the notes of a melody
    const Mover mover = HP_NOTIFY.exchange(Mover::nobody, std::memory_order_acquire);
    if (mover == Mover::player && !HP_EDITING.load(std::memory_order_relaxed)) {
        lastPlayedMs = nowMs;
        if (!std::exchange(isPlayed, true)) parameter()->beginChangeGesture();
    } else if (mover == Mover::engine || nowMs - lastPlayedMs >= longestRestMs) {
        endPlaying();
    }
    sendToHost(mover);
}

void KELO_HOST_PARAM::sendToHost(Mover mover) {
    if (mover == Mover::host) {  // what it sends now is automation, which may return to any position
        awaited.store(0, std::memory_order_relaxed);
        needsLook.store(true, std::memory_order_release);
        return;
    }
    const float own = HP_OWN_VALUE.load(std::memory_order_relaxed);
    if (mover == Mover::nobody || !isSentBack(position(), own)) return;  // the host has moved it since
    awaitEcho(own);
    if (!isSamePosition(hostsPosition(), own)) setUntold(own);  // an echo has arrived meanwhile
    parameter()->sendValueChangedMessageToListeners(parameter()->getValue());
}

/// Control surfaces round to 7 or 10 bits. Automation is seldom exactly on their steps, even where it is near.
bool KELO_HOST_PARAM::isSentBack(float heard, float sent) const noexcept {
    if (isSamePosition(heard, sent)) return true;
    if (HP_IS_CHOICE || awaited.load(std::memory_order_relaxed) == 0) return false;
    return std::ranges::any_of(std::array{ 127.0f, 1023.0f }, [=](float steps) {
        return std::abs(heard - sent) < 0.5f / steps + 1e-4f &&
               isSamePosition(heard, std::round(heard * steps) / steps);
    });
}

bool KELO_HOST_PARAM::isOwnMove(float movedTo) const noexcept {
    return isSentBack(movedTo, HP_OWN_VALUE.load(std::memory_order_relaxed));
}

void KELO_HOST_PARAM::awaitEcho(float newPosition) noexcept {
    const std::uint32_t number = toldCount.load(std::memory_order_relaxed);
    told[number % mostTold].store(newPosition, std::memory_order_relaxed);
    toldCount.store(number + 1, std::memory_order_release);
    awaited.fetch_add(1, std::memory_order_release);
    needsLook.store(true, std::memory_order_release);
}

/// How many positions ago the host was told this one, from 1; 0 = its echo isn't awaited.
std::uint32_t KELO_HOST_PARAM::findTold(float position) const noexcept {
    const std::uint32_t count = toldCount.load(std::memory_order_acquire);
    std::uint32_t ago = std::min(awaited.load(std::memory_order_acquire), mostTold);
    while (ago > 0 && !isSentBack(position, told[(count - ago) % mostTold].load(std::memory_order_relaxed))) --ago;
    return ago;
}

bool KELO_HOST_PARAM::hearHost(double secondsPlayed) noexcept {
    std::uint32_t before = awaited.load(std::memory_order_acquire);
    if (before == 0) return false;
    const std::uint32_t count = toldCount.load(std::memory_order_acquire);
    if (std::exchange(heardCount, count) != count) awaitedUntil = secondsPlayed + longestWay;
    if (wasEditing && !HP_EDITING.load(std::memory_order_relaxed)) awaitedUntil = secondsPlayed + longestWayAfterEdit;
    if (secondsPlayed > awaitedUntil) {  // no newer echo will come: the host's last word counts
        awaited.compare_exchange_strong(before, 0, std::memory_order_relaxed);
        return false;
    }
    float own = HP_OWN_VALUE.load(std::memory_order_relaxed);
    const float now = hostsPosition();
    const bool isOwn = isSentBack(now, own);
    const std::uint32_t ago = isOwn ? 0 : findTold(now);
    if (isOwn || ago != 0) {
        if (ago != 0) awaited.compare_exchange_strong(before, ago, std::memory_order_relaxed);  // hosts answer in order
        return false;
    }
    if (!HP_OWN_VALUE.compare_exchange_strong(own, now, std::memory_order_relaxed)) return false;
    HP_NOTIFY.store(Mover::host, std::memory_order_release);
    return true;
}

void KELO_HOST_PARAM::takeAgain() noexcept {
    HP_LAST_VALUE = -1.0f;
    needsLook.store(true, std::memory_order_release);
}

juce::String hostNameOf(std::string_view label) {
    const auto skip = [&label](char marker) {
        if (!label.starts_with(marker)) return false;
        label.remove_prefix(std::min(label.find_first_not_of(marker), label.size()));
        return true;
    };
    if (!skip('+')) skip('*');

    const juce::String text = juce::String::fromUTF8(label.data(), static_cast<int>(label.size()));
    juce::String name;
    if (const int tag = text.indexOfIgnoreCase(":NAME_"); tag >= 0) {
        name = text.substring(tag + 6).upToFirstOccurrenceOf(":", false, false);
    } else {
        name = text.upToFirstOccurrenceOf(":", false, false);
        if (const int dash = name.indexOf(";-"); dash >= 0) name = name.replaceSection(dash, 2, " ");
        name = name.replaceCharacter(';', ' ');
    }
    while (name.contains("  ")) name = name.replace("  ", " ");

    // Not by the player's language: in Turkish, "MIX" would lose its dot, and hosts store values under these names.
    juce::String titled;
    bool isWordStart = true;
    for (auto letter = name.getCharPointer(); !letter.isEmpty(); ++letter) {
        const juce::juce_wchar written = *letter, firstToTurn = isWordStart ? 'a' : 'A', caseBit = 'a' ^ 'A';
        const bool isTurned = written >= firstToTurn && written < firstToTurn + 26;
        titled << juce::String::charToString(isTurned ? written ^ caseBit : written);
        isWordStart = written == ' ';
    }
    return titled;
}

namespace {

/// The buttons of a selector: a grid of them, and single ones beside it.
int countButtons(const SG_Looks& master) noexcept {
    const float scale = master.FFX_PARAM[20] > 0.5f ? 10.0f : 1.0f;
    const auto count = [&](std::size_t entry) {
        return static_cast<int>(std::floor(9.0f * scale * master.FFX_PARAM[entry]));
    };
    return (count(16) + 1) * (count(17) + 1) + count(15);
}

/// 0 for a continuous control.
int countChoices(const SG& generator) noexcept {
    const SG_Settings& master = generator.settings;
    const int choices = UNIT_get_host_choices(master.SG_UNIT);
    if (choices != hostChoicesFollowButtons) return choices;
    const int buttons = isSelector(master) ? countButtons(*generator.looks) : 0;
    return buttons > 1 ? buttons : 0;
}

juce::StringArray choiceTexts(const SG_Settings& master, int choices) {
    // The long names of these choices mean nothing to a player, and the first is empty. The keys show the short ones.
    const bool isShort = master.SG_UNIT == unit::modulationSource;
    juce::StringArray texts;
    for (int i = 0; i < choices; ++i) {
        juce::String text;
        if (UNIT_get_host_choices(master.SG_UNIT) == hostChoicesFollowButtons)
            text = juce::String(i + 1);
        else
            UNIT_get_LABEL(isShort, text, master.SG_UNIT, positionOfStep(i, choices));
        texts.add(text);
    }
    if (choices == 1) texts.add(texts[0]);  // the framework divides by the number of steps between the choices
    return texts;
}

std::unique_ptr<KELO_HOST_PARAM> makeHostParam(const SG& generator, const juce::String& name, const juce::String& key,
                                               std::atomic<bool>& needsLook) {
    const SG_Settings& master = generator.settings;
    auto record = std::make_unique<KELO_HOST_PARAM>(needsLook);
    const juce::ParameterID id{ key, 1 };
    if (const int choices = countChoices(generator); choices > 0) {
        auto parameter = std::make_unique<Reporting<juce::AudioParameterChoice, int>>(
            needsLook, id, name, choiceTexts(master, choices), quantize_01(master.SG_GUI_POS_DEFAULT, choices));
        record->HP_IS_CHOICE = true;
        record->HP_CHOICE = parameter.get();
        record->HP_STEPS = choices;
        record->unclaimed = std::move(parameter);
    } else {
        const int shown = master.SG_UNIT >= 0 && master.SG_UNIT < ownUnitCount ? master.SG_UNIT : unit::percent;
        auto parameter = std::make_unique<Reporting<juce::AudioParameterFloat, float>>(
            needsLook, id, name, juce::NormalisableRange<float>(0.0f, 100.0f, 0.01f),
            100.0f * clamp01(master.SG_GUI_POS_DEFAULT),
            juce::AudioParameterFloatAttributes().withStringFromValueFunction(
                valueToKELO_UNIT[static_cast<std::size_t>(shown)]));
        record->HP_FLOAT = parameter.get();
        record->HP_HAS_FOLLOW = containsAnyCase(generator.looks->SG_FINAL_LABEL, ":HASFOL:");
        record->unclaimed = std::move(parameter);
    }
    name.copyToUTF8(record->HP_NAME, sizeof record->HP_NAME);
    record->HP_HOST_INDEX = master.SG_VPG[KELO_VPG_VST];
    return record;
}

}  // namespace

HostParamList makeHostParams(const GeneratorList& masters, std::atomic<bool>& needsLook) {
    std::vector<const SG*> exposed;
    for (const auto& master : masters)
        if (master->settings.SG_VPG[KELO_VPG_VST] != -1) exposed.push_back(master.get());
    std::stable_sort(exposed.begin(), exposed.end(), [](const SG* a, const SG* b) {
        return a->settings.SG_VPG[KELO_VPG_VST] < b->settings.SG_VPG[KELO_VPG_VST];
    });

    HostParamList parameters;
    std::set<juce::String> keys;  // VST3 numbers its parameters by a hash of the key: equal keys would be one parameter
    for (const SG* master : exposed) {
        const juce::String name = hostNameOf(master->looks->SG_FINAL_LABEL);
        juce::String key = name;
        for (int n = 2; !keys.insert(key).second; ++n) key = name + " " + juce::String(n);
        parameters.push_back(makeHostParam(*master, name, key, needsLook));
    }
    relinkHostParams(parameters, masters);
    return parameters;
}

void relinkHostParams(const HostParamList& parameters, const GeneratorList& masters) noexcept {
    const auto hostIndexAt = [&masters](std::size_t place) { return masters[place]->settings.SG_VPG[KELO_VPG_VST]; };
    for (const auto& master : masters) master->settings.host_param_index = -1;
    std::size_t place = 0;
    int lastHostIndex = -1;
    for (std::size_t i = 0; i < parameters.size(); ++i) {  // sorted, so parameters of one host index are adjacent
        KELO_HOST_PARAM& parameter = *parameters[i];
        if (std::exchange(lastHostIndex, parameter.HP_HOST_INDEX) != parameter.HP_HOST_INDEX) place = 0;
        while (place < masters.size() && hostIndexAt(place) != parameter.HP_HOST_INDEX) ++place;
        const bool isFound = place < masters.size();
        parameter.HP_MASTER_INDEX = isFound ? static_cast<int>(place) : -1;
        if (isFound) masters[place++]->settings.host_param_index = static_cast<int>(i);
    }
}

}  // namespace tovex

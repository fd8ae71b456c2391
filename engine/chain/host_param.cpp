#include "engine/chain/host_param.h"

#include "engine/dsp/toolbox/numeric.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <algorithm>
#include <utility>

namespace tovex {
namespace {

constexpr double longestWay = 0.7;  // of an echo, in seconds
// In touch mode, automation returns to where the mouse has begun, as soon as it lets go.
constexpr double longestWayAfterEdit = 0.15;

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
    const bool isLate = secondsPlayed > awaitedUntil;
    if (isLate && !isOnlyEchoed) {  // no newer echo will come: the host's last word counts
        awaited.compare_exchange_strong(before, 0, std::memory_order_relaxed);
        return false;
    }
    float own = HP_OWN_VALUE.load(std::memory_order_relaxed);
    const float now = hostsPosition();
    const bool isOwn = isSentBack(now, own);
    const std::uint32_t ago = isOwn ? 0 : findTold(now);
    if (isLate && ago != 0) {  // the last echo is missing: tell the host once more
        awaitedUntil = secondsPlayed + longestWay;
        HP_NOTIFY.store(Mover::engine, std::memory_order_release);
    }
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

}  // namespace tovex

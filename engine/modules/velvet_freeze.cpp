/*
 * Each channel writes its input into a ring and cuts a windowed grain out of it for every slot
 * that is switched on. The grain then sounds as many overlapping copies, at random places and with
 * random signs. process() stores the input first, then lets catchGrains() take each slot from off
 * through asked and catching to playing, and then mixes the slots with the dry sound. A slot's two
 * trains take turns. Both channels share the switches and the clock for the gain steps.
 */
#include "engine/modules/velvet_freeze.h"

#include "engine/dsp/design.h"
#include "engine/modules/freeze_slots.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>

namespace kqv::pi::vfreeze {
namespace {

using namespace param;

// Each of the four slots has its switch at 2 * slot and its gain at 2 * slot + 1, so crossfade
// comes at 8. The order has to match the table below.
enum Parameter { firstSlot = 0, crossfade = 8, crossfadeGain, dryMode, grainSize, grainDensity };
enum DryMode { mix, cut, mute };

constexpr double longestGrain = 0.5, fadeSeconds = 0.01, followSeconds = 0.03;
constexpr int caughtPerSlice = 4096;  // a grain at 192 kHz takes 24 slices, or 8 ms

constexpr ParamRow parameters[] = {
    // labels, unit, scale, initial, display, group, glide
    freezeSwitch(0),
    freezeGain(0),
    freezeSwitch(1),
    freezeGain(1),
    freezeSwitch(2),
    freezeGain(2),
    freezeSwitch(3),
    freezeGain(3),
    { "Crossfade\nXFade\nXFd", "", linear(0.0, 4.0), 0.0, times(100.0, "%5.1f"), 0, freezeGlide },
    { "Crossfade gain\nXFade gain\nXfd gain\nXfG", "dB", freezeGainScale, 0.0, decibels("%+5.1f"), 0, freezeGlide },
    { "Dry mode\nDMode\nDrM", "", choice("Mix\nCut\nMute"), mix, chosenText() },
    { "Grain size\nGr size\nGSz", "ms", logSegments(4, 0.03125, longestGrain), 0.25, milliseconds("%3.0f") },
    { "Density\nDens\nDns", "", logSegments(4, 4.0, 64.0), 32.0, plain("%4.1f") },
};

constexpr ModuleIdentity identity{ "velvetfreeze", "Velvet freeze\nVelv freeze\nVelFrz", "spectral", parameters };

/// The same numbers for the same counter, everywhere: a frozen chord sounds the same in each bounce.
std::uint32_t scattered(std::uint32_t x) noexcept {
    x ^= x >> 16;
    x *= 0x7feb352du;
    x ^= x >> 15;
    x *= 0x846ca68bu;
    x ^= x >> 16;
    return x;
}

}  // namespace

VelvetFreezeDesc::VelvetFreezeDesc() : ModuleDesc(identity) {}
VelvetFreeze::VelvetFreeze(piapi::HostInterface& newHost) : EffectModule(newHost, identity) {}

void VelvetFreeze::prepare(double newSampleRate, int) {
    sampleRate = newSampleRate;
    followShare = dsp::followerCoef(followSeconds, sampleRate);
    // Large enough for the longest grain after rounding, so catching never has to allocate. At
    // 44.1 kHz this is 22051 samples and the ring gets 32768, a power of two because positions are
    // wrapped with a mask.
    const auto longest = static_cast<std::size_t>(std::ceil(longestGrain * sampleRate)) + 1;
    for (Channel& channel : channels) {
        // Room after the grain for the input that arrives while four of them are caught.
        channel.history.assign(std::bit_ceil(longest + longest / 4), 0.0f);
        channel.writePos = 0;
        channel.known = 0;
        for (Slot& slot : channel.slots) {
            slot.state = Slot::off;
            for (Train& train : slot.trains) {
                train.grain.assign(longest, 0.0f);
                train.isOn = false;
                train.fade = 0.0f;
            }
        }
    }
}

void VelvetFreeze::update(Groups) noexcept {
    for (std::size_t i = 0; i < slotCount; ++i) isAsked[i] = isOn(firstSlot + 2 * static_cast<int>(i));
    // Only grains caught from now on get this length; a frozen one keeps its own in train.length.
    grainLength = static_cast<int>(std::lround(value(grainSize) * sampleRate));
    density = static_cast<float>(value(grainDensity));
    for (Channel& channel : channels)
        for (Slot& slot : channel.slots)
            for (Train& train : slot.trains)
                if (train.isHeard()) train.setDensity(density);
}

// Frozen grains survive and start over from the same random numbers, while fading ones are cut
// off. With known at 0, nothing from before can be caught, although writePos stays where it is.
void VelvetFreeze::clear() noexcept {
    steps.restart();
    for (Channel& channel : channels) {
        std::ranges::fill(channel.history, 0.0f);
        channel.known = 0;
        channel.catchLater();
        for (Slot& slot : channel.slots)
            for (Train& train : slot.trains)
                if (train.isOn)
                    train.restart(density);
                else
                    train.fade = 0.0f;
    }
}

void VelvetFreeze::Train::setDensity(float newDensity) noexcept {
    // A random number up to this one starts a copy. Density 32 and a grain of 11025 samples give
    // 32 / 11025 * 2^32, so about one sample in 345 starts a copy and 32 overlap on average. The
    // cap keeps the conversion within 32 bits.
    threshold = static_cast<std::uint32_t>(
        std::min(4294967040.0, static_cast<double>(newDensity) / std::max(1, length) * 0x1p32));
}

/// As if it had run for a whole grain already, which takes the first one to fill up.
void VelvetFreeze::Train::restart(float newDensity) noexcept {
    setDensity(newDensity);
    counter = 0;
    copyCount = 0;
    const int count = static_cast<int>(newDensity);
    // Each copy gets its own stretch of the grain: of 32 copies, number 3 begins between 3/32 and
    // 4/32 of it. ~i counts down from the top, away from the numbers that play() draws from 0
    // upwards.
    for (int i = 0; i < count; ++i) {
        const std::uint32_t random = scattered(static_cast<std::uint32_t>(~i));
        const double place = (i + random * 0x1p-32) / count;
        start(static_cast<int>(place * length), random % 2 != 0);
    }
    // The mean of sin^4 is 3/8, and copies with random signs add up in power. Density 32 gives 12
    // times the grain's power, hence a first gain of 1 / sqrt(12), about 0.29. A silent grain gets
    // 0.
    power = level * level * newDensity * 3.0f / 8.0f;  // the power that a grain's window leaves
    gain.jumpTo(std::min(16.0f, level / (std::sqrt(power) + 1e-9f)));
}

void VelvetFreeze::Train::start(int position, bool isInverted) noexcept {
    if (copyCount < maxCopies) copies[static_cast<std::size_t>(copyCount++)] = { position, isInverted ? -1.0f : 1.0f };
}

void VelvetFreeze::Train::play(float* out, int n) noexcept {
    std::fill_n(out, n, 0.0f);
    const auto add = [&](Copy& copy, int first) {
        const int count = std::min(n - first, length - copy.position);
        const float* const from = grain.data() + copy.position;
        for (int i = 0; i < count; ++i) out[first + i] += copy.sign * from[i];
        copy.position += count;
    };
    for (int i = 0; i < copyCount; ++i) add(copies[static_cast<std::size_t>(i)], 0);
    for (int i = 0; i < n; ++i) {
        const std::uint32_t random = scattered(counter++);
        if (random > threshold) continue;
        // start() drops a copy when all places are taken, and then there is nothing to add.
        const int before = copyCount;
        start(0, random % 2 != 0);
        if (copyCount > before) add(copies[static_cast<std::size_t>(before)], i);
    }
    const auto ended = std::remove_if(copies.begin(), copies.begin() + copyCount,
                                      [this](const Copy& copy) { return copy.position >= length; });
    copyCount = static_cast<int>(ended - copies.begin());
}

/// A grain whose halves don't follow each other would crackle.
void VelvetFreeze::Channel::catchLater() noexcept {
    for (Slot& slot : slots)
        if (slot.state != Slot::playing) slot.state = Slot::off;
}

void VelvetFreeze::remember(Channel& channel, const float* in, int n) noexcept {
    const std::size_t mask = channel.history.size() - 1;
    for (int i = 0; i < n; ++i) channel.history[(channel.writePos + static_cast<std::size_t>(i)) & mask] = in[i];
    channel.writePos = (channel.writePos + static_cast<std::size_t>(n)) & mask;
    channel.known = std::min(channel.known + n, static_cast<int>(mask));
}

void VelvetFreeze::catchGrains(Channel& channel) noexcept {
    const std::size_t mask = channel.history.size() - 1;
    // Shared by the channel's four slots, lower ones first. What doesn't fit goes on in the next
    // slice.
    int left = caughtPerSlice;
    for (std::size_t i = 0; i < slotCount; ++i) {
        Slot& slot = channel.slots[i];
        if (!isAsked[i]) {
            slot.state = Slot::off;
            for (Train& train : slot.trains) train.isOn = false;
            continue;
        }
        if (slot.state == Slot::off) {
            // It catches what has just sounded. While that is less than a grain, the rest is still to come.
            slot.firstSample = channel.writePos - static_cast<std::size_t>(std::min(grainLength, channel.known));
            slot.state = Slot::asked;
        }
        if (slot.state == Slot::asked) {
            const std::size_t next = 1 - slot.current;
            // The other train may still be fading out, and overwriting its grain would be heard.
            // The slot stays asked, and firstSample still marks the moment when that began.
            if (slot.trains[next].isHeard()) continue;
            slot.current = next;
            slot.trains[next].length = grainLength;
            slot.caught = 0;
            slot.sum = 0.0;
            slot.state = Slot::catching;
        }
        if (slot.state != Slot::catching) continue;
        Train& train = slot.trains[slot.current];
        const auto caught = static_cast<std::size_t>(slot.caught);
        // The differences may wrap below zero, but the mask still yields the distance in the ring.
        // With 3000 known samples and a grain of 11025, those 3000 can be taken now and the rest
        // as it comes in.
        const int arrived = static_cast<int>((channel.writePos - slot.firstSample - caught) & mask);
        const int count = std::min({ left, train.length - slot.caught, arrived });
        const double turn = std::numbers::pi / train.length;
        // sin² of a rising angle, by the recursion of a slow oscillator
        double s = std::sin(turn * slot.caught),
               velocity = std::cos(turn * (slot.caught + 0.5)) * 2.0 * std::sin(turn / 2.0);
        // s and velocity start from exact sines in each slice, so rounding can't pile up over a
        // long grain. velocity is the step from one sine to the next, and pull, which equals 2 - 2
        // * cos(turn), bends it.
        const double pull = 4.0 * std::sin(turn / 2.0) * std::sin(turn / 2.0);
        float sum = 0.0f;
        for (int k = 0; k < count; ++k) {
            const auto at = static_cast<std::size_t>(slot.caught + k);
            const float x = channel.history[(slot.firstSample + at) & mask];
            sum += x * x;
            train.grain[at] = x * static_cast<float>(s * s);
            s += velocity;
            velocity -= pull * s;
        }
        slot.sum += static_cast<double>(sum);
        slot.caught += count;
        left -= count;
        if (slot.caught < train.length) continue;
        // Measured before the window, as this is the level that the copies are brought back to.
        // isOn waits until the grain is whole; from then on playSlot() fades it in.
        train.level = static_cast<float>(std::sqrt(slot.sum / train.length));
        train.isOn = true;
        train.restart(density);
        slot.state = Slot::playing;
    }
}

float VelvetFreeze::gainOf(int slot) const noexcept {
    const double place = value(crossfade), distance = std::min(std::abs(place - slot), std::abs(place - slot - 4.0));
    double lift = 0.0;
    if (distance < 1.0) {
        // The crossfade is a circle, in which 3.5 lies between slots 3 and 0. Halfway, x is 0.25
        // and near about 0.838, so both neighbours get 0.70 of the crossfade gain and keep about
        // the same power together.
        const double x = distance * (1.0 - distance), near = 1.0 - distance + (1.51 * x + 0.975) * x;
        lift = near * near * value(crossfadeGain);
    }
    return static_cast<float>(value(firstSlot + 2 * slot + 1) + lift);
}

void VelvetFreeze::playSlot(Slot& slot, float gain, float* out, int n) noexcept {
    const float slotStep = (gain - slot.lastGain) / static_cast<float>(n);
    const float fadeStep = static_cast<float>(1.0 / (fadeSeconds * sampleRate));
    for (Train& train : slot.trains) {
        if (!train.isHeard()) continue;
        // n must not exceed the size of this buffer.
        float copies[64];
        train.play(copies, n);
        // Each train runs its own copy of the clock, so all of them see the same steps. process()
        // moves the real one on after both channels.
        SweepSteps clock = steps;
        clock.run(
            n, [&train] { train.gain.moveTo(std::min(16.0f, train.level / (std::sqrt(train.power) + 1e-9f))); },
            [&](int first, int count, int position) {
                const float step = (train.gain.end - train.gain.start) / SweepSteps::length;
                for (int i = 0; i < count; ++i) {
                    const float x = copies[first + i];
                    train.power += (x * x - train.power) * followShare;
                    train.fade = std::clamp(train.isOn ? 1.0f : 0.0f, train.fade - fadeStep, train.fade + fadeStep);
                    const float slotGain = slot.lastGain + slotStep * static_cast<float>(first + i);
                    out[first + i] +=
                        x * (train.gain.start + step * static_cast<float>(position + i)) * train.fade * slotGain;
                }
            });
    }
    // Kept up to date even when no train is heard, so the next grain doesn't start with a ramp
    // from an old gain.
    slot.lastGain = gain;
}

void VelvetFreeze::process(const Block& block) noexcept {
    for (std::size_t c : { 0, 1 }) {
        Channel& channel = channels[c];
        float* const out = block.out[c];
        const float* const in = block.in[c];
        remember(channel, in, block.n);
        catchGrains(channel);
        // The input is read again below for the dry sound, so it must not share a buffer with the
        // output.
        std::fill_n(out, block.n, 0.0f);
        bool isFrozen = false;
        for (int i = 0; i < slotCount; ++i) {
            Slot& slot = channel.slots[static_cast<std::size_t>(i)];
            const float gain = gainOf(i);
            if (block.isSteady) slot.lastGain = gain;
            playSlot(slot, gain, out, block.n);
            isFrozen = isFrozen || slot.state == Slot::playing;
        }
        // The dry sound makes room within half a grain, slowly at first.
        const int mode = static_cast<int>(value(dryMode));
        const float target = mode == mute || (mode == cut && isFrozen) ? 0.0f : 1.0f;
        const float step = 2.0f / static_cast<float>(std::max(2, grainLength));
        if (block.isSteady) channel.dry = target;
        for (int i = 0; i < block.n; ++i) {
            // The dry gain stays at 1 until channel.dry falls below 0.8. At 0.4 rest is 0.5 and
            // the gain 0.75, and at 0 there is silence.
            const float rest = std::max(0.0f, 1.0f - 1.25f * channel.dry);
            out[i] += in[i] * (1.0f - rest * rest);
            channel.dry = std::clamp(target, channel.dry - step, channel.dry + step);
        }
    }
    steps.run(
        block.n, [] {}, [](int, int, int) {});
}

void VelvetFreeze::do_listen(const float* const* in, int n) noexcept {
    events.request_steady();
    // The history goes on while nothing is heard, so a later freeze can reach back into this
    // sound. Playing slots stand still meanwhile.
    for (std::size_t c : { 0, 1 }) {
        remember(channels[c], in[c], n);
        channels[c].catchLater();
    }
}

}  // namespace kqv::pi::vfreeze

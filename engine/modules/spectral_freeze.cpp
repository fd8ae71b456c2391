#include "engine/modules/spectral_freeze.h"

#include "engine/modules/freeze_slots.h"

#include <juce_dsp/juce_dsp.h>

#include <algorithm>
#include <cmath>
#include <numbers>

namespace kqv::pi::sfreeze {
namespace {

using namespace param;

enum Parameter { firstSlot = 0, comb = 8, combSpacing, dryMode, phasing, crystal, crystalRange };
constexpr int muted = 2;  // of the dry mode's choices
constexpr double highestHz = 20000.0;

constexpr MapPoint phasingPoints[] = {
    { 0.0, 0.0 }, { 0.1, 0.01 }, { 0.5, 1.0, true }, { 0.9, 10.0, true }, { 1.0, 20.0 }
};

constexpr ParamRow parameters[] = {
    // labels, unit, scale, initial, display
    freezeSwitch(0),
    freezeGain(0),
    freezeSwitch(1),
    freezeGain(1),
    freezeSwitch(2),
    freezeGain(2),
    freezeSwitch(3),
    freezeGain(3),
    { "Crossfade\nXFade\nXFd", "", linear(0.0, 4.0), 0.0, percent("%5.1f") },
    { "Crossfade gain\nXFade gain\nXfd gain\nXfG", "dB", freezeGainScale, 0.0, decibels("%+5.1f") },
    { "Dry mode\nDMode\nDrM", "", choice("Mix\nCut\nMute"), 0.0, chosenText() },
    { "Phasing speed\nPhasing spd\nPhasing\nPhase\nPha", "Hz", piecewise(phasingPoints, 0.0, 20.0), 0.0,
      plain("%6.3f") },
    { "Crystalise amount\nCrystalise amt\nCrystalise\nCrystal\nCryst\nCr", "%", linear(0.0, 1.0), 0.0,
      percent("%5.1f") },
    { "Crystalise radius", "bins", integer(1, 16), 16.0, plain("%.0f") },
};

constexpr ModuleIdentity identity{ "specfreeze", "Spectral freeze\nSpec freeze\nSpeFrz", "spectral", parameters };

/// To the nearest whole number, for loops that the compiler vectorises. |x| stays below 2^51.
inline double rounded(double x) noexcept {
    constexpr double shift = 0x1.8p52;
    return (x + shift) - shift;
}

/// sin(2 pi turns) within 0.001, for -0.5 to 0.5.
inline float quickSine(float turns) noexcept {
    const float y = 8.0f * turns - 16.0f * turns * std::abs(turns);
    return y + 0.224008f * (std::abs(y) * y - y);
}

/// The angle of (x, y) in turns, within 0.001.
inline float quickTurns(float x, float y) noexcept {
    const float height = std::abs(y) + 1e-10f, sign = x < 0.0f ? -1.0f : 1.0f;
    const float r = (x - sign * height) / (std::abs(x) + height);
    const float angle = r * (0.18208f * r * r - 0.96747816f) + (x < 0.0f ? 0.75f : 0.25f) * std::numbers::pi_v<float>;
    return (y < 0.0f ? -angle : angle) * 0.15915494f;
}

}  // namespace

SpectralFreezeDesc::SpectralFreezeDesc() : ModuleDesc(identity) {}
SpectralFreeze::SpectralFreeze(piapi::HostInterface& newHost)
    : EffectModule(newHost, identity), transform(std::make_unique<juce::dsp::FFT>(11)) {}
SpectralFreeze::~SpectralFreeze() = default;

void SpectralFreeze::prepare(double newSampleRate, int maxBlockLength) {
    sampleRate = newSampleRate;
    const int order = 12 + std::clamp(static_cast<int>(std::lround(std::log2(sampleRate / 48000.0))), 0, 2);
    frameLength = 1 << order;
    halfFrame = frameLength / 2;
    hop = frameLength / 4;
    transform = std::make_unique<juce::dsp::FFT>(order - 1);
    binEnd = std::min(static_cast<int>(std::ceil(highestHz * frameLength / sampleRate)), halfFrame);
    const auto half = static_cast<std::size_t>(halfFrame), whole = 2 * half;
    packed.resize(half);
    transformed.resize(half);
    twiddles.resize(half);
    window.resize(whole);
    real.assign(half + 1, 0.0f);
    imaginary.assign(half + 1, 0.0f);
    power.assign(half + 1, 0.0f);
    turning.assign(half + 1, 0.0f);
    rank.resize(half + 1);
    higher.resize(half + 1);
    for (std::size_t i = 0; i < twiddles.size(); ++i)
        twiddles[i] =
            static_cast<Complex>(std::polar(1.0, -2.0 * std::numbers::pi * static_cast<double>(i) / frameLength));
    for (std::size_t i = 0; i < window.size(); ++i) {
        const double sine = std::sin(std::numbers::pi * static_cast<double>(i) / frameLength);
        window[i] = static_cast<float>(sine * sine);
    }
    // The two sides transform half a hop apart, and each synthesis comes a slice after the analysis: no slice does two.
    for (int c : { 0, 1 }) {
        Channel& channel = channels[static_cast<std::size_t>(c)];
        const int apart = c * hop / 2, later = maxBlockLength < hop ? maxBlockLength : 0;
        channel.inputStart = (hop - apart) % hop;
        channel.outputStart = (hop - (later + apart) % hop) % hop;
        channel.input.assign(whole, 0.0f);
        channel.output.assign(2 * whole, 0.0f);
        channel.dry = 1.0f;
        channel.isDryLeaving = false;
        for (Slot& slot : channel.slots) {
            slot.state = Slot::off;
            for (auto* values : { &slot.magnitude, &slot.advance, &slot.phase }) values->assign(half + 1, 0.0f);
        }
    }
}

void SpectralFreeze::update(Groups) noexcept {
    const auto position = [this](int parameter) { return static_cast<float>(states.get_val_end(parameter)); };
    float sum = 0.0f;
    for (int i = 0; i < slotCount; ++i) {
        isAsked[static_cast<std::size_t>(i)] = isOn(firstSlot + 2 * i);
        gains[static_cast<std::size_t>(i)] = static_cast<float>(value(firstSlot + 2 * i + 1));
        sum += position(firstSlot + 2 * i + 1);
    }
    combDepth = position(comb);
    const float spacing = position(combSpacing);
    combWidth = spacing > 0.0f ? std::min(15, static_cast<int>((spacing + 1.0f / 30.0f) * 15.0f)) : 0;
    levelControl = position(phasing) * position(phasing);
    isLevelled = static_cast<int>(value(dryMode)) == muted;
    crystalAmount = static_cast<float>(value(crystal));
    crystalRadius = static_cast<int>(value(crystalRange));
    outputGain = std::clamp(2.0f * position(crystal), 1.0f, 2.0f) * 2.0f / std::clamp(sum, 0.5f, 2.0f);
    if (combDepth > 0.0f) outputGain *= 1.0f + 0.15f * static_cast<float>(combWidth) * combDepth;
}

void SpectralFreeze::clear() noexcept {
    for (Channel& channel : channels) {
        std::ranges::fill(channel.input, 0.0f);
        std::ranges::fill(channel.output, 0.0f);
        channel.writePos = channel.readPos = 0;
        channel.inputCounter = channel.inputStart;
        channel.outputCounter = channel.outputStart;
        channel.dry = channel.isDryLeaving ? 0.0f : 1.0f;
    }
}

void SpectralFreeze::askSlots() noexcept {
    for (Channel& channel : channels)
        for (std::size_t i = 0; i < slotCount; ++i) {
            Slot& slot = channel.slots[i];
            if (!isAsked[i])
                slot.state = Slot::off;
            else if (slot.state == Slot::off)
                slot.state = Slot::first;
        }
}

void SpectralFreeze::take(Channel& channel, const float* in, int n) noexcept {
    for (int i = 0; i < n; ++i)
        channel.input[static_cast<std::size_t>((channel.writePos + i) & (frameLength - 1))] = in[i];
    channel.writePos = (channel.writePos + n) & (frameLength - 1);
    channel.inputCounter += n;
    if (channel.inputCounter < hop) return;
    channel.inputCounter = 0;
    analyse(channel);
}

/// The frame's partials, for slots that catch them.
void SpectralFreeze::analyse(Channel& channel) noexcept {
    if (std::ranges::none_of(channel.slots,
                             [](const Slot& s) { return s.state == Slot::first || s.state == Slot::second; }))
        return;
    const auto sample = [&](std::size_t i) {
        return window[i] * channel.input[(static_cast<std::size_t>(channel.writePos) + i) & (frameLength - 1)];
    };
    for (std::size_t i = 0; i < packed.size(); ++i) packed[i] = { sample(2 * i), sample(2 * i + 1) };
    transform->perform(packed.data(), transformed.data(), false);
    // Even and odd samples come apart again, since a real signal's spectrum mirrors itself.
    for (std::size_t k = 1; k < static_cast<std::size_t>(binEnd); ++k) {
        const Complex a = transformed[k], b = std::conj(transformed[halfFrame - k]);
        const Complex even = a + b, odd = a - b,
                      turned(odd.real() * twiddles[k].real() - odd.imag() * twiddles[k].imag(),
                             odd.real() * twiddles[k].imag() + odd.imag() * twiddles[k].real());
        real[k] = 0.5f * (even.real() + turned.imag());
        imaginary[k] = 0.5f * (even.imag() - turned.real());
    }
    for (Slot& slot : channel.slots) {
        if (slot.state == Slot::first) {
            for (std::size_t k = 1; k < static_cast<std::size_t>(binEnd); ++k) {
                const float square = real[k] * real[k] + imaginary[k] * imaginary[k];
                const float scale = square > 1e-9f ? 1.0f / std::sqrt(square) : 0.0f;
                slot.magnitude[k] = square > 1e-9f ? real[k] * scale : 1.0f;
                slot.advance[k] = imaginary[k] * scale;
            }
            slot.state = Slot::second;
        } else if (slot.state == Slot::second) {
            for (std::size_t k = 1; k < static_cast<std::size_t>(binEnd); ++k) {
                const float x = real[k], y = imaginary[k], cosine = slot.magnitude[k], sine = slot.advance[k];
                slot.magnitude[k] = std::sqrt(x * x + y * y);
                slot.phase[k] = quickTurns(x, y);
                power[k] = x * cosine + y * sine;
                turning[k] = y * cosine - x * sine;
            }
            const std::size_t number = static_cast<std::size_t>(&slot - channel.slots.data());
            followPeaks(slot, channels[&channel == &channels[0] ? 1 : 0].slots[number]);
            slot.state = Slot::frozen;
            slot.frame = 1;
        }
    }
}

void SpectralFreeze::followPeaks(Slot& slot, const Slot& otherSide) noexcept {
    const std::vector<float>& level = slot.magnitude;
    const bool isOtherCaught = otherSide.state == Slot::frozen && otherSide.frame <= 2;  // a moment ago
    const auto speedOf = [&](int peak) {
        if (isOtherCaught)
            for (int k : { peak, peak - 1, peak + 1 }) {
                const auto bin = static_cast<std::size_t>(std::max(1, k));
                if (otherSide.magnitude[bin] > 0.3f * level[static_cast<std::size_t>(peak)]) return otherSide.advance[bin];
            }
        const auto bin = static_cast<std::size_t>(peak);
        return std::atan2(turning[bin], power[bin]) / (2.0f * std::numbers::pi_v<float>);
    };
    int begin = 1, peak = 1, lowest = 1;
    const auto fill = [&](int end) {
        std::fill(slot.advance.begin() + begin, slot.advance.begin() + end, speedOf(peak));
        begin = end;
    };
    for (int k = 2; k < binEnd - 2; ++k) {
        const float* const at = &level[static_cast<std::size_t>(k)];
        if (at[0] < level[static_cast<std::size_t>(lowest)]) lowest = k;
        if (at[0] < at[-1] || at[0] < at[-2] || at[0] <= at[1] || at[0] <= at[2]) continue;
        if (peak > 1) fill(lowest);
        peak = k;
        lowest = k + 1;
    }
    fill(binEnd);
}

void SpectralFreeze::addSlot(Slot& slot, float gain) noexcept {
    ++slot.frame;
    if (gain < 1e-6f) return;
    const float scale = 2.0f / (3.0f * static_cast<float>(frameLength));
    const double time = slot.frame - 1;
    for (int k = 1; k < binEnd; ++k) {
        const auto bin = static_cast<std::size_t>(k);
        // In single precision the phases would grow into noise within an hour.
        const double turns = time * static_cast<double>(slot.advance[bin]) + static_cast<double>(slot.phase[bin]);
        const float phase = static_cast<float>(turns - rounded(turns)), level = gain * scale * slot.magnitude[bin];
        real[bin] += level * quickSine(phase > 0.25f ? phase - 0.75f : phase + 0.25f);
        imaginary[bin] += level * quickSine(phase);
    }
}

/// Keeps the partials that are the loudest of their neighbourhood.
void SpectralFreeze::crystalise() noexcept {
    if (crystalAmount < 0.001f) return;
    const auto bin = [](int k) { return static_cast<std::size_t>(k); };
    for (int k = 1; k < binEnd; ++k)
        power[bin(k)] = real[bin(k)] * real[bin(k)] + imaginary[bin(k)] * imaginary[bin(k)];
    // How many neighbours lie below each before a louder one comes, first downwards, then upwards.
    const auto count = [&](int from, int to, int step, bool isFirst) {
        int waiting = 0;
        for (int k = from; k != to; k += step) {
            while (waiting > 0 && power[bin(higher[bin(waiting - 1)])] <= power[bin(k)]) --waiting;
            const int free = waiting > 0 ? std::abs(k - higher[bin(waiting - 1)]) - 1 : crystalRadius;
            rank[bin(k)] = (isFirst ? 0 : rank[bin(k)]) + std::min(free, crystalRadius);
            higher[bin(waiting++)] = k;
        }
    };
    count(1, binEnd, 1, true);
    count(binEnd - 1, 0, -1, false);
    const float threshold =
        crystalAmount * (0.625f * crystalAmount + 0.375f) * static_cast<float>(2 * crystalRadius + 1);
    for (int k = 1; k < binEnd; ++k) {
        const float z = (threshold - static_cast<float>(rank[bin(k)])) / 2.0f;
        if (z <= 0.0f) continue;
        const float share = z < 1.0f ? 1.0f - (3.0f - 2.0f * z) * z * z : 0.0f;
        real[bin(k)] *= share;
        imaginary[bin(k)] *= share;
    }
}

void SpectralFreeze::thinOut() noexcept {
    if (combDepth <= 0.0f || combWidth < 1) return;
    const float rest = (1.0f - combDepth) * (1.0f - combDepth);
    for (std::size_t k = 1, period = static_cast<std::size_t>(combWidth) + 2; k < static_cast<std::size_t>(halfFrame) - 1; ++k)
        if ((k - 1) % period != 0) {
            real[k] *= rest;
            imaginary[k] *= rest;
        }
}

void SpectralFreeze::setLevel() noexcept {
    float gain = std::max(1.0f, outputGain);
    if (isLevelled) {
        double sum = 0.0;
        for (std::size_t k = 1; k < static_cast<std::size_t>(halfFrame); ++k)
            sum += static_cast<double>(real[k] * real[k] + imaginary[k] * imaginary[k]);
        const double level = std::sqrt(sum / (halfFrame - 1));
        gain = level > 0.0 ? static_cast<float>(std::min(160.0, 0.007 * std::sqrt(4096.0 / frameLength) * levelControl / level)) : 1.0f;
    }
    for (std::size_t k = 1; k < static_cast<std::size_t>(halfFrame); ++k) {
        real[k] *= gain;
        imaginary[k] *= gain;
    }
}

void SpectralFreeze::synthesise(Channel& channel) noexcept {
    channel.isDryLeaving = true;
    if (std::ranges::none_of(channel.slots, [](const Slot& slot) { return slot.state == Slot::frozen; })) return;
    std::ranges::fill(real, 0.0f);
    std::ranges::fill(imaginary, 0.0f);
    for (std::size_t i = 0; i < slotCount; ++i)
        if (channel.slots[i].state == Slot::frozen) addSlot(channel.slots[i], gains[i]);
    crystalise();
    thinOut();
    setLevel();
    play(channel);
}

/// Turns the spectrum into a frame of sound, and lays it over those before.
void SpectralFreeze::play(Channel& channel) noexcept {
    packed[0] = {};
    for (std::size_t k = 1; k < static_cast<std::size_t>(halfFrame); ++k) {
        const Complex a(real[k], imaginary[k]), b(real[halfFrame - k], -imaginary[halfFrame - k]);
        const Complex even = a + b, odd = a - b, back = std::conj(twiddles[k]);
        const Complex turned(odd.real() * back.real() - odd.imag() * back.imag(),
                             odd.real() * back.imag() + odd.imag() * back.real());
        packed[k] = { even.real() - turned.imag(), even.imag() + turned.real() };
    }
    transform->perform(packed.data(), transformed.data(), true);
    const float scale = 0.5f * static_cast<float>(frameLength);
    const std::size_t mask = channel.output.size() - 1;
    for (std::size_t i = 0; i < static_cast<std::size_t>(halfFrame); ++i) {
        const std::size_t at = static_cast<std::size_t>(channel.readPos) + 2 * i;
        channel.output[at & mask] += scale * window[2 * i] * transformed[i].real();
        channel.output[(at + 1) & mask] += scale * window[2 * i + 1] * transformed[i].imag();
    }
}

void SpectralFreeze::process(const Block& block) noexcept {
    askSlots();
    for (std::size_t c : { 0, 1 }) {
        Channel& channel = channels[c];
        const int mask = static_cast<int>(channel.output.size()) - 1;
        for (int done = 0, count = 0; done < block.n; done += count) {
            count = std::min({ block.n - done, hop - channel.inputCounter, hop - channel.outputCounter });
            const float* const in = block.in[c] + done;
            float* const out = block.out[c] + done;
            for (int i = 0; i < count; ++i) {
                float& frozen = channel.output[static_cast<std::size_t>((channel.readPos + i) & mask)];
                // The dry sound passes until the first frame could play, then makes room.
                const float v = channel.dry, square = v * v, rest = std::max(0.0f, 1.0f - v - square * square);
                out[i] = frozen + in[i] * (1.0f - rest * rest * rest * rest);
                frozen = 0.0f;
                if (channel.isDryLeaving) channel.dry = std::max(0.0f, v - 1.0f / static_cast<float>(halfFrame));
            }
            channel.readPos = (channel.readPos + count) & mask;
            channel.outputCounter += count;
            take(channel, in, count);
            if (channel.outputCounter < hop) continue;
            channel.outputCounter = 0;
            synthesise(channel);
        }
    }
}

void SpectralFreeze::do_listen(const float* const* in, int n) noexcept {
    events.request_steady();
    for (std::size_t c : { 0, 1 })
        for (int done = 0, count = 0; done < n; done += count) {
            count = std::min(n - done, hop - channels[c].inputCounter);
            take(channels[c], in[c] + done, count);
        }
}

}  // namespace kqv::pi::sfreeze

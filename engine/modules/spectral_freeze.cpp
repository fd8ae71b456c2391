/*
 * Catches short spectra of the input in slots and plays them on for as long as a slot is held.
 * `take` fills the input rings and starts an analysis at each hop; `play` empties the output rings
 * and starts a synthesis. `analyse` and `synthesise` do one step per call, which spreads the
 * transforms over several blocks. Once a slot has two frames of both sides, `findPartials` splits
 * its spectrum into regions and `addSlot` turns these on from frame to frame. Both sides share the
 * work buffers, so their jobs must not overlap.
 */
#include "engine/modules/spectral_freeze.h"

#include "engine/dsp/rotor.h"
#include "engine/modules/freeze_slots.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace kqv::pi::sfreeze {
namespace {

using namespace param;

enum Parameter { firstSlot = 0, comb = 8, combSpacing, dryMode, phasing, crystal, crystalRange };
constexpr int muted = 2;  // of the dry mode's choices
constexpr double highestHz = 20000.0;
constexpr int usualHalf = 2048;  // of a frame at 44.1 and 48 kHz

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

}  // namespace

SpectralFreezeDesc::SpectralFreezeDesc() : ModuleDesc(identity) {}
SpectralFreeze::SpectralFreeze(piapi::HostInterface& newHost) : EffectModule(newHost, identity) {}

void SpectralFreeze::prepare(double newSampleRate, int) {
    sampleRate = newSampleRate;
    // 4096 samples at 44.1 and 48 kHz, 8192 at 96 kHz, 16384 at 192 kHz: bins stay about equally
    // wide in hertz, and lengths stay powers of two, as the ring masks need.
    const int doublings = std::clamp(static_cast<int>(std::lround(std::log2(sampleRate / 48000.0))), 0, 2);
    frameLength = 2 * usualHalf << doublings;
    hop = frameLength / 4;
    binEnd = std::min(static_cast<int>(std::ceil(highestHz * frameLength / sampleRate)), frameLength / 2);
    forward.emplace(frameLength);
    back.emplace(frameLength);
    const auto length = static_cast<std::size_t>(frameLength), binCount = static_cast<std::size_t>(binEnd);
    window.resize(length);
    for (std::size_t i = 0; i < length; ++i) {
        const double sine = std::sin(std::numbers::pi * static_cast<double>(i) / frameLength);
        window[i] = static_cast<float>(sine * sine);
    }
    for (auto* frame : { &heardFrame, &playedFrame }) frame->assign(length, 0.0f);
    for (auto* bins : { &heard, &played }) bins->assign(binCount, {});
    power.assign(binCount, 0.0f);
    rank.resize(binCount);
    higher.resize(binCount);
    for (Side& side : sides) {
        side = {};
        for (auto* ring : { &side.input, &side.output }) ring->assign(2 * length, 0.0f);
    }
    for (Slot& slot : slots) {
        slot.isFrozen = false;
        slot.caught = {};
        for (auto* bins : { &slot.bins[0], &slot.bins[1], &slot.turns }) bins->assign(binCount, {});
        // Reserved here so that `findPartials` can add partials without allocating memory.
        slot.partials.reserve(binCount);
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
    // Rounds to the nearest fifteenth: a position of 0.2 gives 3.5, hence 3. Below 1/30 the result
    // is 0, which switches the comb off.
    combWidth = spacing > 0.0f ? std::min(15, static_cast<int>((spacing + 1.0f / 30.0f) * 15.0f)) : 0;
    levelControl = position(phasing) * position(phasing);
    isLevelled = static_cast<int>(value(dryMode)) == muted;
    crystalAmount = static_cast<float>(value(crystal));
    crystalRadius = static_cast<int>(value(crystalRange));
    // Lower slot gains are made up for: positions that add up to 1 give 2, a sum of 2 or more
    // gives 1. The upper half of the crystal control raises this up to twofold, against the bins
    // it removes.
    outputGain = std::clamp(2.0f * position(crystal), 1.0f, 2.0f) * 2.0f / std::clamp(sum, 0.5f, 2.0f);
    if (combDepth > 0.0f) outputGain *= 1.0f + 0.15f * static_cast<float>(combWidth) * combDepth;
}

void SpectralFreeze::clear() noexcept {
    const bool isNothingFrozen = std::ranges::none_of(slots, &Slot::isFrozen);
    for (const int s : { 0, 1 }) {
        Side& side = sides[static_cast<std::size_t>(s)];
        std::ranges::fill(side.input, 0.0f);
        std::ranges::fill(side.output, 0.0f);
        if (isNothingFrozen) {
            // The two sides work half a hop apart, and each plays a quarter behind its analysis, so that no slice has
            // two steps.
            side.inputCounter = s * hop / 2;
            // With a hop of 1024 the inputs start at 0 and 512 and the outputs at 768 and 256, so
            // jobs fall due after 256, 512, 768 and 1024 samples. While a slot is frozen the
            // counters are kept, because its phases were worked out from them.
            side.outputCounter = (side.inputCounter + 3 * hop / 4) % hop;
            side.isDryLeaving = false;
        }
        side.dry = side.isDryLeaving ? 0.0f : 1.0f;
    }
    for (Slot& slot : slots)
        if (!slot.isFrozen) slot.caught = {};
    analysis.step = synthesis.step = stepCount;
}

// Letting go also forgets frames already caught, so a slot that is asked for again starts with
// fresh ones.
void SpectralFreeze::askSlots() noexcept {
    for (std::size_t i = 0; i < slotCount; ++i) {
        if (isAsked[i]) continue;
        slots[i].isFrozen = false;
        slots[i].caught = {};
    }
}

void SpectralFreeze::take(std::size_t which, const float* in, int n) noexcept {
    Side& side = sides[which];
    const int mask = 2 * frameLength - 1;
    float* const ring = side.input.data();
    for (int i = 0; i < n; ++i) ring[(side.writePos + i) & mask] = in[i];
    side.writePos = (side.writePos + n) & mask;
    side.inputCounter += n;
    if (side.inputCounter < hop) return;
    side.inputCounter -= hop;
    // The frame ends where the hop was full, not where the block ends: 900 + 300 samples leave a
    // counter of 176, and the frame ends 176 samples back. The position may be negative, as it is
    // masked on reading. A block must not be longer than a hop, since one hop is subtracted.
    analysis = { which, side.writePos - side.inputCounter - frameLength, 0 };
}

void SpectralFreeze::play(std::size_t which, float* out, const float* in, int n) noexcept {
    Side& side = sides[which];
    const int mask = 2 * frameLength - 1;
    const float dryStep = 2.0f / static_cast<float>(frameLength);
    // Up to this index the dry level holds; from there it falls from 1 to 0 within half a frame.
    const int dryLeavesAt = side.isDryLeaving ? 0 : hop - side.outputCounter;
    float* const ring = side.output.data();
    for (int i = 0; i < n; ++i) {
        float& frozen = ring[(side.readPos + i) & mask];
        // The dry sound passes until the first frame can play, then makes room.
        const float v = side.dry, square = v * v, rest = std::max(0.0f, 1.0f - v - square * square);
        out[i] = frozen + in[i] * (1.0f - rest * rest * rest * rest);
        frozen = 0.0f;
        if (i >= dryLeavesAt) side.dry = std::max(0.0f, v - dryStep);
    }
    side.readPos = (side.readPos + n) & mask;
    side.outputCounter += n;
    if (side.outputCounter < hop) return;
    side.outputCounter -= hop;
    // `frameDelay` puts the frame ahead of the reader, which leaves the steps of the synthesis
    // time to finish.
    synthesis = { which, side.readPos - side.outputCounter + frameDelay, 0 };
    side.isDryLeaving = true;
}

/// One step of analysing what the slots may catch.
void SpectralFreeze::analyse() noexcept {
    // Finding partials takes the place of an analysis step, which waits for the next call.
    for (Slot& slot : slots)
        if (!slot.isFrozen && slot.caught == std::array{ 2, 2 }) return findPartials(slot);
    bool isWaiting[slotCount], isAnyWaiting = false;
    for (std::size_t i = 0; i < slotCount; ++i) isAnyWaiting |= isWaiting[i] = isAsked[i] && !slots[i].isFrozen;
    if (!isAnyWaiting) analysis.step = stepCount;
    if (analysis.step == stepCount) return;
    const int step = analysis.step++;
    if (step == 0) {
        const int mask = 2 * frameLength - 1;
        const float* const ring = sides[analysis.side].input.data();
        for (std::size_t i = 0; i < window.size(); ++i)
            heardFrame[i] = window[i] * ring[(analysis.position + static_cast<int>(i)) & mask];
    }
    if (step < 2) return forward->takeHalf(heardFrame.data(), step);
    forward->giveSpectrum(heard.data(), binEnd);
    for (std::size_t i = 0; i < slotCount; ++i)
        if (isWaiting[i]) catchFrame(slots[i], analysis.side);
}

// The new value times the conjugate of the old one tells how far a bin has turned within a hop.
// The first side to get its second frame starts the sum and the other side adds to it, so both
// share one turn, in which the louder side weighs more.
void SpectralFreeze::catchFrame(Slot& slot, std::size_t side) noexcept {
    std::vector<Complex>& bins = slot.bins[side];
    const int other = slot.caught[1 - side];
    if (slot.caught[side] > 0)
        for (std::size_t k = 1; k < heard.size(); ++k) {
            const Complex a = heard[k], b = bins[k], before = other == 2 ? slot.turns[k] : Complex();
            slot.turns[k] = { before.real() + a.real() * b.real() + a.imag() * b.imag(),
                              before.imag() + a.imag() * b.real() - a.real() * b.imag() };
        }
    bins = heard;
    slot.caught[side] = std::min(2, slot.caught[side] + 1);
}

void SpectralFreeze::findPartials(Slot& slot) noexcept {
    for (std::size_t k = 1; k < power.size(); ++k)
        power[k] = slot.turns[k].real() * slot.turns[k].real() + slot.turns[k].imag() * slot.turns[k].imag();
    slot.partials.clear();
    const auto add = [&](int peak, int end) {
        const Complex turn = slot.turns[static_cast<std::size_t>(peak)];
        // The phase shows only the fraction of the turns within a hop. The whole ones follow from the bin's frequency.
        const double part = std::atan2(turn.imag(), turn.real()) / (2.0 * std::numbers::pi), whole = 0.25 * peak;
        // A tone in bin k makes k turns in a frame, so k / 4 in a hop. Peak 10 expects 2.5; with a
        // measured part of 0.4 the nearest fit is 2.4.
        const double perHop = whole + std::remainder(part - whole, 1.0);
        Partial partial{ end, dsp::turned(part), {} };
        for (std::size_t s : { 0, 1 }) {
            // Samples from the start of the caught frame to the start of the next one this side
            // plays. That need not be a whole number of hops, so whole turns count here, while
            // from hop to hop the fraction is enough.
            const int sinceCaught = frameLength + sides[s].inputCounter + hop - sides[s].outputCounter + frameDelay;
            partial.now[s] = dsp::turned(perHop * sinceCaught / hop);
        }
        slot.partials.push_back(partial);
    };
    // A region ends before the lowest bin on the way to the next peak. The first one begins at bin
    // 1, as in `addSlot`. Without a peak, as in silence, a single region covers the whole range.
    int peak = 1, lowest = 1;
    for (int k = 2; k < binEnd - 1; ++k) {
        const float* const at = &power[static_cast<std::size_t>(k)];
        if (at[0] < power[static_cast<std::size_t>(lowest)]) lowest = k;
        if (at[0] <= at[-1] || at[0] < at[1]) continue;
        if (peak > 1) add(peak, lowest);
        peak = k;
        lowest = k + 1;
    }
    add(peak, binEnd);
    slot.isFrozen = true;
}

void SpectralFreeze::addSlot(Slot& slot, std::size_t side, float gain) noexcept {
    constexpr float overlap = 1.5f;  // of the squared windows
    std::size_t k = 1;
    for (Partial& partial : slot.partials) {
        // One turn for a whole region keeps the phases of its bins relative to each other as they
        // were caught.
        const Complex turn = static_cast<Complex>(partial.now[side]) * (gain / overlap);
        for (; k < static_cast<std::size_t>(partial.end); ++k) played[k] += dsp::product(slot.bins[side][k], turn);
        partial.now[side] = dsp::product(partial.now[side], partial.perHop);
    }
}

/// Keeps the bins that are the loudest in their neighbourhood.
void SpectralFreeze::crystalise() noexcept {
    if (crystalAmount < 0.001f) return;
    const auto bin = [](int k) { return static_cast<std::size_t>(k); };
    for (std::size_t k = 1; k < played.size(); ++k) power[k] = std::norm(played[k]);
    // How many quieter neighbours each bin has before a louder one, first downwards, then upwards.
    const auto count = [&](int from, int to, int step, bool isFirst) {
        // `higher` is a stack of bins with falling power. Each bin drops those that are no louder,
        // which leaves its nearest louder neighbour on top; if there is none, it counts as free
        // for the full radius.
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
    for (std::size_t k = 1; k < played.size(); ++k) {
        // At the full amount and a radius of 16 the threshold is 33. A bin that beats all its
        // neighbours has rank 32, so z = 0.5 and it keeps half its level; rank 31 gives z = 1 and
        // silence.
        const float z = (threshold - static_cast<float>(rank[k])) / 2.0f;
        if (z > 0.0f) played[k] *= z < 1.0f ? 1.0f - (3.0f - 2.0f * z) * z * z : 0.0f;
    }
}

void SpectralFreeze::thinOut() noexcept {
    if (combDepth <= 0.0f || combWidth < 1) return;
    const float rest = (1.0f - combDepth) * (1.0f - combDepth);
    // A width of 3 makes the period 5 and spares the bins 1, 6, 11 and so on.
    for (std::size_t k = 1, period = static_cast<std::size_t>(combWidth) + 2; k < played.size(); ++k)
        if ((k - 1) % period != 0) played[k] *= rest;
}

void SpectralFreeze::setLevel() noexcept {
    float gain = std::max(1.0f, outputGain);
    if (isLevelled) {
        double sum = 0.0;
        for (const Complex bin : played) sum += static_cast<double>(std::norm(bin));
        const double level = std::sqrt(sum / (usualHalf - 1)) / frameLength;
        // Divides by the measured level, so that the control decides the loudness, up to a gain of
        // 160. Silence gets 1 to avoid a division by zero.
        gain = level > 0.0 ? static_cast<float>(std::min(160.0, 0.007 * levelControl / level)) : 1.0f;
    }
    for (Complex& bin : played) bin *= gain;
}

/// One step of synthesising the next frame.
void SpectralFreeze::synthesise() noexcept {
    // Tested at step 0, so a frame already begun is still finished and a released slot fades out
    // with the window.
    if (synthesis.step == 0 && std::ranges::none_of(slots, &Slot::isFrozen)) synthesis.step = stepCount;
    if (synthesis.step == stepCount) return;
    const int step = synthesis.step++;
    if (step == 0) {
        std::ranges::fill(played, Complex());
        for (std::size_t i = 0; i < slotCount; ++i)
            if (slots[i].isFrozen) addSlot(slots[i], synthesis.side, gains[i]);
        crystalise();
        thinOut();
        setLevel();
        return back->takeSpectrum(played.data(), binEnd);
    }
    back->giveHalf(playedFrame.data(), step - 1);
    if (step == 1) return;
    const int mask = 2 * frameLength - 1;
    float* const ring = sides[synthesis.side].output.data();
    for (std::size_t i = 0; i < window.size(); ++i)
        ring[(synthesis.position + static_cast<int>(i)) & mask] += window[i] * playedFrame[i];
}

void SpectralFreeze::process(const Block& block) noexcept {
    askSlots();
    for (std::size_t side : { 0, 1 }) {
        take(side, block.in[side], block.n);
        play(side, block.out[side], block.in[side], block.n);
    }
    // Synthesis has to come first. `analyse` sets the phases of a newly frozen slot for the next
    // frame to begin; in the other order, a frame begun in this block would use them one hop too
    // early.
    synthesise();
    analyse();
}

// Keeps the input rings filled and the analysis going, so that a slot can freeze while nothing is
// played.
void SpectralFreeze::do_listen(const float* const* in, int n) noexcept {
    events.request_steady();
    for (std::size_t side : { 0, 1 }) take(side, in[side], n);
    analyse();
}

}  // namespace kqv::pi::sfreeze

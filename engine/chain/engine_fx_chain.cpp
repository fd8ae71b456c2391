/*
 * Runs the chain one slice at a time and finds its generators and parameters by address. process
 * takes in MIDI, then moves the modulation, then lets the slots work on the audio. runModulation
 * asks prepareModulation, for slices that are not continued, whether the tree needs a preparing
 * pass. prepareToPlay, update_Sync and restart_modulation leave flags or counters behind that
 * later slices act on.
 */
#include "engine/chain/engine_fx_chain.h"

#include "engine/effects/engine_fx.h"
#include "engine/shapes/sg_looks.h"

#include <juce_audio_basics/juce_audio_basics.h>

#include <algorithm>
#include <atomic>

namespace tovex {

namespace {

constexpr unsigned slicesBetweenFullPasses = 500;

/// Instances that start together would all make their full passes in the same block.
unsigned firstSliceCount() noexcept {
    // The first instance starts at 0, the second at 61, the tenth at 549 % 500 = 49. As 61 and 500
    // share no factor, the starts repeat only after 500 instances. The counter is atomic because
    // it is shared by all instances, whichever thread creates them.
    static std::atomic<unsigned> instances{ 0 };
    return instances++ * 61u % slicesBetweenFullPasses;
}

}  // namespace

Engine_FX_Chain::Engine_FX_Chain(fast_Bezier* curves)
    : VISUAL_SG(makeFixedVisuals()), BEZIER(curves), sliceCount(firstSliceCount()) {
    const juce::String header = juce::translate("DEV") + juce::String(juce::Random::getSystemRandom().nextInt(999999));
    header.copyToUTF8(preset.TEMP_DEV_NAME_FOR_PRESET, sizeof preset.TEMP_DEV_NAME_FOR_PRESET);
    juce::translate("INIT").copyToUTF8(preset.PRESET_NAME, sizeof preset.PRESET_NAME);
}

Engine_FX_Chain::~Engine_FX_Chain() = default;

// --- Sound

void Engine_FX_Chain::prepareToPlay(double sampleRate, int hostBlock) {
    host.SAMPLE_RATE = sampleRate;
    host.HOST_BLOCK = hostBlock;
    NEEDS_PRE_INIT = true;
    for (const auto& slot : FX_CHAIN) slot->prepareToPlay(sampleRate, maxSliceSamples, hostBlock);
    for (const auto& generator : SGCHAIN) {
        generator->settings.sample_rate = sampleRate;
        generator->settings.block_size = maxSliceSamples;
    }
}

void Engine_FX_Chain::process(SliceAudio& audio, bool stopped, float note_value) noexcept {
    takeMidi(audio);
    runModulation(audio, note_value);
    // Also counts while stopped: 480 samples at 48000 Hz add 0.01 seconds.
    secondsPlayed += audio.n / host.SAMPLE_RATE;
    for (const auto& slot : FX_CHAIN)
        if (!stopped || slot->playsOnAtStandstill()) slot->process(audio);
}

void Engine_FX_Chain::runModulation(const SliceAudio& audio, float note_value) noexcept {
    // Returns before any flag is consumed, so NEEDS_PRE_INIT still stands for the first slice that
    // has a tree.
    if (tree == nullptr) return;
    const TransportInfo& info = *audio.info;
    // A continued slice skips the preparation altogether and therefore reports no new tempo.
    const bool hasNewTempo = !audio.isContinued && prepareModulation(audio);
    editor.SGC_GUI_RECORD.enabled = editor.SG_EDITOR_ON;
    editor.SGC_GUI_RECORD.edited_id = editor.SG_EDITOR_ID;
    editor.SGC_GUI_RECORD.playing = info.isPlaying;
    tree->process({ .info = audio.info,
                    .left = audio.left,
                    .right = audio.right,
                    .triggers = audio.grid_trigger_record,
                    .n = audio.n,
                    .pending = audio.pending,
                    .isContinued = audio.isContinued,
                    .editor = &editor.SGC_GUI_RECORD,
                    .forced = NEEDS_PRE_INIT,
                    .bar_seconds = barSeconds,
                    .tempo_changed = hasNewTempo,
                    .transport_sync = *audio.transport_sync,
                    .read_ahead = host.READAHEAD,
                    .note_value = note_value });
    if (std::exchange(tree->isAwakeNew, false))
        for (const auto& slot : FX_CHAIN) slot->copyRestingValues();
    // Combined with what is already there, so a change that has not been picked up yet is not
    // lost.
    editor.RECORD_CHANGED |= std::exchange(editor.SGC_GUI_RECORD.updated, false);
    // Cleared only at the end, because prepare and process both read it as forced in this slice.
    NEEDS_PRE_INIT = false;
}

bool Engine_FX_Chain::prepareModulation(const SliceAudio& audio) noexcept {
    const TransportInfo& info = *audio.info;
    const bool hasNewTempo = info.bpm != tempo || info.numerator != numerator || info.denominator != denominator;
    if (hasNewTempo) {
        tempo = info.bpm, numerator = info.numerator, denominator = info.denominator;
        barSeconds = info.barSeconds();
    }

    bool isBurst = false;
    // A count below 0 means that no restart is due. At 0 there is still one to come, after which
    // the count is -1.
    if (REFRESH_COUNT >= 0) {
        REFRESH_TIMER -= (audio.n + audio.pending) / host.SAMPLE_RATE;
        if (REFRESH_TIMER < 0.0) {
            REFRESH_TIMER = refreshSeconds;
            --REFRESH_COUNT;
            isBurst = true;
        }
    }

    // A slot that wakes needs its modulation with the very next slice.
    // It may have missed moves of its controls, so everything is computed once.
    bool hasSlotChanged = false, hasSlotWoken = false;
    // activeSlots must have as many entries as FX_CHAIN; a rebuild sets it up that way. A slot
    // that falls asleep counts as changed, but only one that wakes counts as woken.
    for (std::size_t i = 0; i < activeSlots.size(); ++i) {
        const bool isActive = FX_CHAIN[i]->get_is_active();
        hasSlotChanged |= activeSlots[i] != isActive;
        hasSlotWoken |= isActive && !activeSlots[i];
        activeSlots[i] = isActive;
    }

    // The old count is tested, so an instance that starts at 0 makes a full pass in its first
    // slice here and then every 500th.
    const bool isFullPass = sliceCount++ % slicesBetweenFullPasses == 0;
    const bool hasMidi = audio.midi != nullptr && !audio.midi->isEmpty();
    // Read and cleared up front, so the flag is used up even when there is another reason for a
    // pass.
    const bool isMoved = std::exchange(hasMovedKnob, false);
    // One reason is enough. If a knob moves, this slice prepares the tree and sets hasWokenNodes;
    // the next one prepares it again because of that flag and clears it; the third does nothing
    // unless there is a new reason.
    const bool mustPrepare =
        isFullPass || hasNewTempo || NEEDS_PRE_INIT || isMoved || hasMidi || isBurst || hasSlotChanged;
    // A pass after a change wakes nodes. The one after it lets those at rest sleep again.
    if (std::exchange(hasWokenNodes, NEEDS_PRE_INIT || isMoved || isBurst || hasSlotWoken) || mustPrepare)
        tree->prepare({ .forced = NEEDS_PRE_INIT || hasSlotWoken,
                        .tempo_changed = hasNewTempo,
                        .restart = isBurst,
                        .sample_rate = host.SAMPLE_RATE,
                        .bar_seconds = barSeconds,
                        .active_effects = &activeSlots });
    return hasNewTempo;
}

bool Engine_FX_Chain::get_READAHEAD() const noexcept {
    return std::any_of(FX_CHAIN.begin(), FX_CHAIN.end(),
                       [](const auto& slot) { return slot->effect != nullptr && slot->effect->wants_read_ahead(); });
}

void Engine_FX_Chain::set_PREFERENCES_Compute_Waveforms(bool on) noexcept {
    host.COMPUTE_WAVEFORMS = on;
}

void Engine_FX_Chain::Clear_Buffer_After_Load_Preset() noexcept {
    for (const auto& slot : FX_CHAIN) slot->Clear_Buffers();
}

// Only generators in lfo mode are restarted, and only by a flag on their settings. The buffers are
// cleared at once.
void Engine_FX_Chain::update_Sync(bool reset_lfos, bool clear_buffers) noexcept {
    if (reset_lfos)
        for (const auto& generator : SGCHAIN)
            if (generator->settings.SG_MODE == SgMode::lfo) generator->settings.resync = true;
    if (clear_buffers) Clear_Buffer_After_Load_Preset();
}

void Engine_FX_Chain::restart_modulation() noexcept {
    // Gives four restarts in all, at counts 3, 2, 1 and 0: one at once and three more at intervals
    // of refreshSeconds.
    REFRESH_COUNT = 3;
    REFRESH_TIMER = 0.0;  // the first at once: the last one would disturb a new preset that has faded in
}

void Engine_FX_Chain::Wake_Up_GUI() noexcept {
    for (const auto& slot : FX_CHAIN)
        if (slot->effect != nullptr) slot->effect->refresh_display();
}

// --- Modulation structure

SG* Engine_FX_Chain::get_SG(const SG_ID& address) const noexcept {
    // A level of 0 or more means a generator in SGCHAIN. A negative level means a parameter of an
    // effect, where ID_FX is the slot and ID_SG the place within it.
    if (address.ID_LV >= 0) {
        const int place = generatorPlaces.find(SGCHAIN, address);
        return place < 0 ? nullptr : SGCHAIN[place].get();
    }
    const auto slot = static_cast<std::size_t>(address.ID_FX);
    if (address.ID_FX < 0 || slot >= FX_CHAIN.size() || FX_CHAIN[slot]->params.empty()) return nullptr;
    const auto& parameters = FX_CHAIN[slot]->params;
    // The place is clamped, not refused: in a slot with 4 parameters, 9 gives the last and -1 the
    // first. Only a wrong or empty slot gives null.
    return parameters[std::clamp(address.ID_SG, 0, static_cast<int>(parameters.size()) - 1)].get();
}

// Returns the first match in chain order and respects case. An empty text matches the first
// generator; parameters of effects are not searched.
SG* Engine_FX_Chain::Get_SG_containing(std::string_view text) const noexcept {
    for (const auto& generator : SGCHAIN)
        if (std::string_view(generator->looks->SG_FINAL_LABEL).find(text) != std::string_view::npos)
            return generator.get();
    return nullptr;
}

// Negative if no master has this address, so check the result before using it as an index.
int Engine_FX_Chain::get_master_index(const SG_ID& address) const noexcept {
    return masterPlaces.find(MASTER_SG_CHAIN, address);
}

SG* Engine_FX_Chain::get_master(const SG_ID& address) const noexcept {
    const int place = get_master_index(address);
    return place < 0 ? nullptr : MASTER_SG_CHAIN[place].get();
}

// The order, slot by slot, is part of the contract: a rebuild adds the tree's roots in this order
// and hands them back to the slots by counting. The pointers stay owned by the slots.
std::vector<SG*> Engine_FX_Chain::allParameters() const {
    std::vector<SG*> parameters;
    for (const auto& slot : FX_CHAIN)
        for (const auto& parameter : slot->params) parameters.push_back(parameter.get());
    return parameters;
}

}  // namespace tovex

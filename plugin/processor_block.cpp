// One block of the host: MIDI, controls and commands first, then the sound in slices of at most 64 samples.

#include "engine/chain/messages/preset_messages.h"
#include "engine/chain/messages/view_messages.h"
#include "engine/chain/song_start.h"
#include "engine/dsp/toolbox/numeric.h"
#include "plugin/commands.h"
#include "plugin/plugin_processor.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <cmath>

namespace tovex {
namespace {

/// In the engine's seconds of `engineRate` samples. At a host's rate below that the song is faster in them.
std::optional<TransportInfo> read(juce::AudioPlayHead* playHead, TempoMemory& tempo, double hostRate,
                                  double engineRate) {
    const auto position =
        playHead != nullptr ? playHead->getPosition() : juce::Optional<juce::AudioPlayHead::PositionInfo>();
    if (!position) return std::nullopt;
    const auto finite = [](const juce::Optional<double>& number) { return finiteOr(number.orFallback(0.0), 0.0); };
    const auto signature = position->getTimeSignature().orFallback(juce::AudioPlayHead::TimeSignature());
    const auto loop = position->getLoopPoints().orFallback(juce::AudioPlayHead::LoopPoints());
    const double faster = hostRate > 0.0 ? std::clamp(engineRate / hostRate, 1.0, 10.0) : 1.0;
    const double bpm = std::min(tempo.usable(position->getBpm().orFallback(0.0)) * faster, 10000.0);
    // Some hosts know only one of these.
    const auto beats = position->getPpqPosition(), time = position->getTimeInSeconds();
    const auto samples = position->getTimeInSamples();
    const double seconds = time.hasValue()    ? finite(time) / faster
                           : beats.hasValue() ? finite(beats) * 60.0 / bpm
                                              : static_cast<double>(samples.orFallback(0)) / engineRate;
    return TransportInfo{
        .bpm = bpm,
        .numerator = std::clamp(signature.numerator, 1, 64),
        .denominator = std::clamp(signature.denominator, 1, 64),
        .ppq = beats.hasValue() ? finite(beats) : seconds * bpm / 60.0,
        .ppqOfBarStart = finite(position->getPpqPositionOfLastBarStart()),
        .seconds = seconds,
        .samples = samples.orFallback(static_cast<std::int64_t>(std::clamp(seconds, -1e9, 1e9) * engineRate)),
        .speedup = faster,
        .loopStartPpq = finiteOr(loop.ppqStart, 0.0),
        .loopEndPpq = finiteOr(loop.ppqEnd, 0.0),
        .isPlaying = position->getIsPlaying(),
        .isRecording = position->getIsRecording(),
        .isLooping = position->getIsLooping(),
    };
}

float peakOf(const float* samples, int count) noexcept {
    float peak = 0.0f;
    for (int i = 0; i < count; ++i) peak = std::max(peak, std::abs(samples[i]));
    return peak;
}

}  // namespace

/// The host's channels: one or two in, one or two out, in the same memory.
struct KELOAudioProcessor::Block {
    Block(juce::AudioBuffer<float>& buffer, juce::MidiBuffer& midiBuffer, int inputs, int outputs)
        : midi(&midiBuffer),
          left(buffer.getNumChannels() > 0 ? buffer.getWritePointer(0) : nullptr),
          right(buffer.getNumChannels() > 1 && outputs > 1 ? buffer.getWritePointer(1) : nullptr),
          samples(left != nullptr ? buffer.getNumSamples() : 0) {
        // A mono source sounds on both sides. Without any input the buffer may hold anything.
        if (right != nullptr && inputs == 1) std::copy_n(left, samples, right);
        if (inputs > 0) return;
        for (float* const side : { left, right })
            if (side != nullptr) std::fill_n(side, samples, 0.0f);
    }

    juce::MidiBuffer* midi;  // the host's own, for what effects add; the input may be one kept from earlier blocks
    float *left, *right;     // null: mono
    int samples;
    bool isBypassed = false;  // by the host: the effect fades out, and then the input passes
    bool isAfterGap = false;  // the effects haven't heard the block before it
};

/// A player may connect the right input later, so it counts as soon as it brings sound.
int KELOAudioProcessor::inputsOf(const juce::AudioBuffer<float>& buffer) noexcept {
    const int inputs = getTotalNumInputChannels();
    if (inputs < 2 || !isOnlyLeftUsed) return inputs;
    isOnlyLeftUsed = buffer.getMagnitude(1, 0, buffer.getNumSamples()) == 0.0f;
    return isOnlyLeftUsed ? 1 : inputs;
}

void KELOAudioProcessor::processBlock(juce::AudioBuffer<float>& buffer, juce::MidiBuffer& midi) {
    Block block(buffer, midi, inputsOf(buffer), getTotalNumOutputChannels());
    play(block);
}

void KELOAudioProcessor::processBlockBypassed(juce::AudioBuffer<float>& buffer, juce::MidiBuffer& midi) {
    Block block(buffer, midi, inputsOf(buffer), getTotalNumOutputChannels());
    block.isBypassed = true;
    play(block);
}

void KELOAudioProcessor::play(Block& block) noexcept {
    const FlushToZero flushing;
    const auto awaitsPreset = [this] { return presets.isCalled(); };
    block.isAfterGap = wasPassedThrough;
    if (isBouncing() ? gate.enterPatiently(isNonRealtime(), awaitsPreset) : gate.tryEnter()) {
        runBlock(block);
        gate.leave(std::chrono::nanoseconds(static_cast<std::int64_t>(1e9 * block.samples / sample_rate)));
    } else {
        keepMidi(*block.midi, true);
        passThrough();
    }
    bridge.process(block.left, block.right, block.samples);
}

/// The block stays as the host has sent it.
void KELOAudioProcessor::passThrough() noexcept {
    if (!std::exchange(wasPassedThrough, true)) bridge.cut();
}

void KELOAudioProcessor::keepMidi(const juce::MidiBuffer& midi, bool isMissed) noexcept {
    constexpr int headerBytes = 6;  // of each event in the buffer
    for (const auto event : midi)
        if (missedMidi.data.size() + headerBytes + event.numBytes <= missedMidiBytes)
            missedMidi.addEvent(event.data, event.numBytes, isMissed ? 0 : event.samplePosition);
}

void KELOAudioProcessor::runBlock(const Block& block) noexcept {
    if (!missedMidi.isEmpty()) keepMidi(*block.midi, false);
    const juce::MidiBuffer& midi = missedMidi.isEmpty() ? *block.midi : missedMidi;
    takeNotes(midi);
    // What is called, played or turned during a bypass sounds when the effect returns.
    const int heard = block.isBypassed && wasPassedThrough ? 0 : runEffects(block, midi);
    if (heard < block.samples) takeControllers(midi, heard, block.samples - heard);
    missedMidi.clear();
}

void KELOAudioProcessor::takeNotes(const juce::MidiBuffer& midi) noexcept {
    const bool callsPresets = pref_use_PRESETCH2.load(std::memory_order_relaxed);
    bool isPlayed = false;
    for (const auto event : midi) {
        if (event.numBytes < 2 || event.data[0] >= 0xf0) continue;
        const int kind = event.data[0] & 0xf0, channel = (event.data[0] & 0x0f) + 1, number = event.data[1] & 0x7f;
        const int velocity = event.numBytes > 2 ? event.data[2] & 0x7f : 0;
        const bool isNoteOn = kind == 0x90 && velocity > 0;
        if (callsPresets && channel == 2) {
            const MidiPresetKey key{ isNoteOn ? number : -1, kind == 0xc0 ? number : -1 };
            if (key.note < 0 && key.program < 0) continue;
            if (presets.call(key)) service.wake();
        } else if (isNoteOn && pref_midi_to_note.load(std::memory_order_relaxed)) {
            note_value = static_cast<float>(number) / 127.0f;
            if (noteControl == nullptr) continue;
            isPlayed = true;
            if (pref_note_to_host.load(std::memory_order_relaxed))
                noteControl->setFromPlayer(note_value);
            else
                noteControl->setUntold(note_value);
        }
    }
    // The first note of a bar often comes together with the call, in any order.
    if (isPlayed) noteControl->playedAfter = fx_chain.preset.lastCall;
}

void KELOAudioProcessor::takeControllers(const juce::MidiBuffer& midi, int start, int samples) noexcept {
    SliceAudio unheard;
    unheard.midi = const_cast<juce::MidiBuffer*>(&midi);
    unheard.slice_start = start;
    unheard.n = samples;
    fx_chain.takeMidi(unheard);
}

/// Returns after how many samples only the input is heard, since the host bypasses the plug-in.
int KELOAudioProcessor::runEffects(const Block& block, const juce::MidiBuffer& midi) noexcept {
    const std::uint32_t now = juce::Time::getMillisecondCounter(), elapsed = now - last_process_ms.exchange(now);
    if (isSuspended()) {
        resync_pending = true;
        passThrough();
        return block.samples;
    }
    // A pause means that the song went on without us. In a bounce the clock says nothing about that.
    const double longestPause = 100.0 + 2000.0 * std::max(max_block_size, block.samples) / sample_rate;
    const bool hasPaused = !isNonRealtime() && elapsed > longestPause;
    if (hasPaused) bridge.begin();

    const auto host = read(getPlayHead(), tempo, getSampleRate(), sample_rate);
    const TransportInfo start = transport.beginBlock(host, TransportSyncFlag, sync_offset, hasPaused);
    // Hosts begin a bounce some silent blocks before the song, and not always equally early. What sounds there belongs
    // to the song, and goes on.
    const bool hasCountedIn = isNonRealtime() && transport.hasCountedIn() && isSilentSoFar;
    constexpr float silence = 1e-5f;
    isSilentSoFar = !host || host->ppq >= 0.0 ||
                    ((isSilentSoFar || transport.hasStarted()) && peakOf(block.left, block.samples) < silence &&
                     (block.right == nullptr || peakOf(block.right, block.samples) < silence));
    // After a bypass the effects' input has already faded out.
    if (wasPassedThrough && presence.cut()) inputBridge.cut();
    // Many hosts don't tell a VST2 that they bounce, and some of them make a new one for it or send nothing until the
    // song starts.
    if (isBouncing() || hasPaused || !host || !host->isPlaying || host->samples <= 0) presence.hurry();

    const bool isInterrupted = wasPassedThrough || hasCountedIn || !isNonRealtime();
    int done = finishSlice(start, block, midi, isInterrupted);
    if (pendingSamples == 0) {  // otherwise it goes on in the next block, and so the controls have to wait
        serveEditor(hasPaused, host && host->isPlaying);
        findPlace(hasPaused, hasCountedIn);
        done = runSlices(start, block, midi, done);
    }
    transport.endBlock(block.samples);
    wasPassedThrough = block.isBypassed && !presence.isHeard();
    return done;
}

/// Continues the slice that the last block has left unfinished, before anything moves a control: controls move from
/// slice to slice. Returns how many samples of the block that took.
int KELOAudioProcessor::finishSlice(const TransportInfo& start, const Block& block, const juce::MidiBuffer& midi,
                                    bool isInterrupted) noexcept {
    if (isInterrupted || transport.hasJumped() || resync_pending || fx_chain.host.SYNC_CHANGED ||
        fx_chain.NEEDS_PRE_INIT)
        pendingSamples = 0;
    const int samples = std::min(pendingSamples, block.samples);
    if (samples == 0) return 0;
    pendingSamples -= samples;
    processSlice(start, block, midi, { 0, samples, pendingSamples, true });
    return samples;
}

/// First the host's values of the controls, then the window's commands, then the reports to the window.
void KELOAudioProcessor::serveEditor(bool hasPaused, bool isPlaying) noexcept {
    noticeEditor();
    // A bounce tells the host nothing, so nothing comes back. What looks like an echo is automation.
    if (isBouncing()) fx_chain.expectNoEcho();
    fx_chain.HOST_PARAM_update_from_host(hasPaused, isPlaying);
    COMMAND_RING_Main_POST_Routine_ENGINE(true);
    if (std::exchange(mustGreet, false)) ask(greetWindow);  // after the previous window's last commands
}

/// After the start of a song nothing is left of what sounded before. After a jump all curves go on at the new place.
void KELOAudioProcessor::findPlace(bool hasPaused, bool hasCountedIn) noexcept {
    const bool isPrepared = std::exchange(resync_pending, false),
               mustResync = std::exchange(fx_chain.host.SYNC_CHANGED, false) || isPrepared || hasPaused;
    if (transport.hasStarted() || (isPrepared && isBouncing())) {
        beginSong(fx_chain);
        inputBridge.begin();
        // With "With Host" off, the effect was sounding until now, unless the host has been silent.
        if (presence.cut() && !isNonRealtime() && !bridge.isSilent()) bridge.cut();
    }
    if (hasCountedIn) beginSong(fx_chain);  // the silence needs no fade
    fx_chain.update_Sync(mustResync || transport.hasJumped() || hasCountedIn, mustResync);
    Update_Knobs_in_SG_CHAIN();
}

/// Curves and effects move from slice to slice. In a bounce the slices lie on a grid of the song, so that it sounds the
/// same however the host divides it into blocks. Live, the grid would cost one more slice per block.
int KELOAudioProcessor::runSlices(const TransportInfo& start, const Block& block, const juce::MidiBuffer& midi,
                                  int done) noexcept {
    for (int samples = 0; done < block.samples && (presence.isHeard() || !block.isBypassed); done += samples) {
        const TransportInfo position = advanced(start, done, sample_rate);
        const int intoGrid = isNonRealtime() ? static_cast<int>(position.samples & (maxSliceSamples - 1)) : 0;
        const int length = maxSliceSamples - intoGrid;
        samples = std::min(length, block.samples - done);
        if (isNonRealtime()) pendingSamples = length - samples;
        processSlice(position, block, midi, { done, samples, pendingSamples });
    }
    return done;
}

void KELOAudioProcessor::processSlice(const TransportInfo& position, const Block& block, const juce::MidiBuffer& midi,
                                      Part part) noexcept {
    const int start = part.start, samples = part.samples;
    std::array<float, maxSliceSamples> left, right, dryLeft, dryRight;
    std::copy_n(block.left + start, samples, left.data());
    std::copy_n((block.right != nullptr ? block.right : block.left) + start, samples, right.data());
    std::copy_n(left.data(), samples, dryLeft.data());
    std::copy_n(right.data(), samples, dryRight.data());
    if (const auto peaks = peaksDue(input_peaks, left.data(), right.data(), samples))
        post(report::InputLevel{ .left = peaks->left,
                                 .right = peaks->right,
                                 .isStopped = !position.isPlaying,
                                 .isSynced = TransportSyncFlag });

    SliceAudio slice;
    slice.left = left.data();
    slice.right = right.data();
    slice.dry_left = dryLeft.data();
    slice.dry_right = dryRight.data();
    slice.transport_sync = &TransportSyncFlag;
    slice.sync_offset = &sync_offset;
    slice.midi = const_cast<juce::MidiBuffer*>(&midi);
    slice.midiOut = block.midi;
    slice.slice_start = start;
    slice.n = samples;
    slice.pending = part.pending;
    slice.isContinued = part.isContinued;
    slice.isAfterGap = block.isAfterGap && part.start == 0;
    slice.compute_waveforms = fx_chain.host.COMPUTE_WAVEFORMS;
    runChain(slice, position, block.isBypassed);

    if (const auto peaks = peaksDue(output_peaks, left.data(), right.data(), samples))
        post(report::OutputLevel{ .left = peaks->left, .right = peaks->right });
    std::copy_n(left.data(), samples, block.left + start);
    if (block.right != nullptr) std::copy_n(right.data(), samples, block.right + start);
}

void KELOAudioProcessor::runChain(SliceAudio& slice, const TransportInfo& position, bool isBypassed) noexcept {
    std::array<int, 67> triggers{};
    slice.grid_trigger_record = triggers.data();
    if (!position.isPlaying && !presence.isHeard()) return runUnheard(slice, position);
    slice.info = &position;
    fx_chain.host.READAHEAD = fx_chain.get_READAHEAD();

    // The effects' input fades with their sound: every delay line would repeat a hard edge. A chain that changes
    // nothing still passes its input untouched, so that no drum suffers.
    const float *const inputLeft = slice.dry_left, *const inputRight = slice.dry_right;
    const Presence::Fade fade = presence.advance(slice.n, sample_rate, position.isPlaying, isBypassed);
    std::array<float, maxSliceSamples> softLeft, softRight;
    for (int i = 0; i < slice.n && !fade.isWhole(); ++i) {
        slice.left[i] = fade.at(i) * inputLeft[i];
        slice.right[i] = fade.at(i) * inputRight[i];
    }
    inputBridge.process(slice.left, slice.right, slice.n);
    if (!fade.isWhole()) {
        std::copy_n(slice.left, slice.n, softLeft.data());
        std::copy_n(slice.right, slice.n, softRight.data());
        slice.dry_left = softLeft.data();
        slice.dry_right = softRight.data();
    }
    fx_chain.process(slice, false, note_value);
    // A change of preset fades only the effect: a bypass leaves the input whole, however far that fade has come.
    release(preset_change.process(fx_chain, slice.left, slice.right, slice.n));
    for (int i = 0; i < slice.n && !fade.isWhole(); ++i) {
        const float wet = fade.at(i), dry = 1.0f - wet * wet;
        slice.left[i] = dry * inputLeft[i] + wet * slice.left[i];
        slice.right[i] = dry * inputRight[i] + wet * slice.right[i];
    }
}

/// The song stands, and the window shows what the effect would do. Only the input is heard: the fade has ended there,
/// and will start from it.
void KELOAudioProcessor::runUnheard(SliceAudio& slice, const TransportInfo& position) noexcept {
    const float *const inputLeft = slice.dry_left, *const inputRight = slice.dry_right;
    TransportInfo standing = position;
    standing.ppq = standing.seconds = 0.0;
    standing.samples = 0;
    slice.info = &standing;
    slice.dry_left = slice.dry_right = nullptr;
    fx_chain.process(slice, true, note_value);
    release(preset_change.process(fx_chain, slice.left, slice.right, slice.n));
    std::copy_n(inputLeft, slice.n, slice.left);
    std::copy_n(inputRight, slice.n, slice.right);
}

// ------------------------------------------------------------------------------------------------ without a host

bool KELOAudioProcessor::hasPausedFor(std::uint32_t ms) const noexcept {
    const std::uint32_t last = last_process_ms;
    return last == 0 || isSuspended() || juce::Time::getMillisecondCounter() - last > ms + two_blocks_ms;
}

void KELOAudioProcessor::standInForHost() {
    constexpr std::uint32_t commandsWaitMs = 200, intervalMs = 10;
    if (!hasPausedFor(commandsWaitMs)) return;
    juce::AudioBuffer<float> silence(2, 4 * maxSliceSamples);
    silence.clear();
    const juce::MidiBuffer noMidi;
    juce::MidiBuffer unheard;
    std::unique_ptr<PresetLoad> applied;
    const FlushToZero flushing;
    const EngineGate::Visit visit(gate);
    if (!hasPausedFor(commandsWaitMs)) return;  // a block has arrived in the meantime
    serveEditor(false, false);
    const std::uint32_t now = juce::Time::getMillisecondCounter();
    if (isHostRunning() || now - last_stopped_tick_ms <= intervalMs) return;
    last_stopped_tick_ms = now;
    pendingSamples = 0;

    // Nothing is heard, but the window must show what its commands do: the engine runs on silence.
    TransportInfo standing;
    standing.bpm = tempo.usable(0.0);
    const bool mustResync = std::exchange(resync_pending, false) || std::exchange(fx_chain.host.SYNC_CHANGED, false);
    fx_chain.update_Sync(mustResync, mustResync);
    Update_Knobs_in_SG_CHAIN();
    fx_chain.restart_modulation();
    Block block(silence, unheard, 2, 2);
    for (int done = 0; done < block.samples; done += maxSliceSamples)
        processSlice(standing, block, noMidi, { done, maxSliceSamples });
    applied = preset_change.finish(fx_chain);
}

void KELOAudioProcessor::settle() {
    constexpr int playingSlices = 4, slices = 8;  // it also stops, or a window would show that a song has played
    juce::AudioBuffer<float> silence(2, slices * maxSliceSamples);
    silence.clear();
    juce::MidiBuffer noMidi;
    const Block block(silence, noMidi, 2, 2);
    const FlushToZero flushing;
    fx_chain.HOST_PARAM_update_from_host(false, false);
    TransportInfo song;
    for (int i = 0; i < slices; ++i) {
        song.isPlaying = i < playingSlices;
        processSlice(song, block, noMidi, { i * maxSliceSamples, maxSliceSamples });
    }
    presence = Presence();
    // What the host restores before its first block is no automation, which a preset would have to leave alone.
    for (const auto& control : fx_chain.host.HOST_PARAMS) control->takeAgain();
}

// ------------------------------------------------------------------------------------------------ reports

bool KELOAudioProcessor::isWindowBehind() const noexcept {
    constexpr int mostValues = 1024;  // of 4096 records; the rest is for reports that are sent only once
    return command_pool.inUse() > mostValues;
}

std::optional<KELOAudioProcessor::Peaks> KELOAudioProcessor::peaksDue(Peaks& peaks, const float* left,
                                                                      const float* right, int samples) const noexcept {
    constexpr double intervalMs = 100.0;
    if (!fx_chain.editor.EDITOR_OPEN) {
        peaks = {};
        return std::nullopt;
    }
    peaks.left = std::max(peaks.left, peakOf(left, samples));
    peaks.right = std::max(peaks.right, peakOf(right, samples));
    peaks.ms += 1000.0 * samples / sample_rate;
    if (peaks.ms <= intervalMs || isWindowBehind()) return std::nullopt;
    return std::exchange(peaks, {});
}

void KELOAudioProcessor::ask(Wish wish) noexcept {
    wishes.fetch_or(wish, std::memory_order_release);
    service.wake();
}

void KELOAudioProcessor::noticeEditor() noexcept {
    const std::uint32_t window = editor_alive.window(), lastWindow = std::exchange(noticed_window, window);
    const bool isOpen = fx_chain.editor.EDITOR_OPEN = window != 0;
    if (window != lastWindow && lastWindow != 0) {
        midi_learn_mode = false;
        fx_chain.MIDIMAP_cancel_learn();
        fx_chain.preset.PresetLockMode = -1;
    }
    const bool hasLoaded = std::exchange(noticed_loads, fx_chain.editor.LOADS) != fx_chain.editor.LOADS;
    if (hasLoaded) ask(followLoad);
    if (!isOpen) return;
    if (window != lastWindow) {
        fx_chain.midi.MIDIMAP_CHANGED = false;  // part of the greeting
        mustGreet = true;
        return;
    }
    if (std::exchange(fx_chain.midi.MIDIMAP_CHANGED, false)) ask(sendMidiMap);
}

void KELOAudioProcessor::postPresetPanel() {
    COMMAND_POST state(report::PresetPanel{ .sound = fx_chain.editor.LOADS,
                                            .isEdited = fx_chain.preset.isEditedByHand(),
                                            .isFavourite = fx_chain.preset.PRESET_FAVOURITE,
                                            .isHelpOpen = fx_chain.editor.HELP_OPEN,
                                            .isSettingsOpen = fx_chain.editor.SETTINGS_OPEN,
                                            .isLearning = midi_learn_mode,
                                            .meterLayout = fx_chain.editor.METER_LAYOUT,
                                            .lockMode = fx_chain.preset.PresetLockMode });
    state.text.set(fx_chain.preset.PRESET_NAME);
    post(std::move(state));
    if (fx_chain.preset.PRESET_EDITED == Edited::moved) post(report::PresetMoved{});
}

void KELOAudioProcessor::COMMAND_RING_Main_POST_Routine_ENGINE(bool drop_without_editor) noexcept {
    drain(ring_gui_to_engine, engine_posts_in, engine_posts_done);
    dispatch();

    fill_all_posts(engine_posts_out);
    if (drop_without_editor && !fx_chain.editor.EDITOR_OPEN) {
        std::move(engine_posts_out.begin(), engine_posts_out.end(), std::back_inserter(engine_posts_done));
        engine_posts_out.clear();
    }
    bool hasWork = false;
    for (CommandRecord& record : engine_posts_out)
        if (Engine_FX_Chain::wantsCopy(*record)) hasWork |= commandsForService.push(record);
    push(engine_posts_out, ring_engine_to_gui, engine_posts_done);

    // Records return to their pool here, unless they own memory; everything else is freed by the service thread.
    auto kept = engine_posts_done.begin();
    for (CommandRecord& record : engine_posts_done) {
        if (record.get_deleter().pool != nullptr && !record->ownsMemory())
            record.reset();
        else if (commandsForService.push(record))
            hasWork = true;
        else
            *kept++ = std::move(record);
    }
    engine_posts_done.erase(kept, engine_posts_done.end());
    if (hasWork) service.wake();
}

void KELOAudioProcessor::dispatch() noexcept {
    bool hasWork = false;
    for (CommandRecord& record : engine_posts_in) {
        const CommandRow* const row = record->pending ? findCommand(record->code) : nullptr;
        const bool isForService = row != nullptr && row->where == CommandRow::service;
        const bool mustQueue = row != nullptr && row->where == CommandRow::inOrder &&
                               open_service_commands.load(std::memory_order_acquire) > 0;
        if ((isForService || mustQueue) && !commandsForService.isFull()) {
            if (row->begin != nullptr) row->begin(*this, *record);
            open_service_commands.fetch_add(1, std::memory_order_relaxed);
            hasWork |= commandsForService.push(record);
            continue;
        }
        if (row != nullptr && !isForService) row->run(*this, *record);
        record->pending = false;
        engine_posts_done.push_back(std::move(record));
    }
    engine_posts_in.clear();
    if (hasWork) service.wake();
}

}  // namespace tovex

/*
 * Drives a processor through a whole input buffer, one block at a time, and collects its sound,
 * MIDI and timing. Before each block the due moves are taken from the sorted lists; transport
 * moves change a local play head, which the processor may query while it works. After the block
 * the output is stored and the play head advances, so the position seen during a block is that of
 * its first sample. Block times and lengths are stored in parallel, and the load figures rely on
 * that.
 */
#include "tools/host/render.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <ctime>
#include <thread>

namespace tovex {
namespace {

// Only the difference between two calls on the same thread means anything. The fallback is a wall
// clock, so there it includes time when the thread was waiting.
double threadCpuSeconds() {
#if JUCE_LINUX || JUCE_MAC
    timespec now{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return static_cast<double>(now.tv_sec) + 1e-9 * static_cast<double>(now.tv_nsec);
#else
    return juce::Time::highResolutionTicksToSeconds(juce::Time::getHighResolutionTicks());
#endif
}

// Holds the transport without any locking: render changes it between blocks, on the thread that
// also runs the processor.
class PlayHead : public juce::AudioPlayHead {
public:
    explicit PlayHead(const RenderSettings& settings)
        : sampleRate(settings.sampleRate),
          bpm(settings.bpm),
          numerator(settings.numerator),
          denominator(settings.denominator),
          isPlaying(settings.startsPlaying) {}

    juce::Optional<PositionInfo> getPosition() const override {
        PositionInfo info;
        // Positions count quarter notes, so a bar of 6/8 has 6 * 4 / 8 = 3.
        const double barBeats = numerator * 4.0 / denominator;
        info.setBpm(bpm);
        info.setTimeSignature(TimeSignature{ numerator, denominator });
        info.setPpqPosition(beat);
        // In 4/4, beat 7.5 lies in the bar that starts at floor(1.875) * 4 = 4.
        info.setPpqPositionOfLastBarStart(std::floor(beat / barBeats) * barBeats);
        info.setTimeInSamples(static_cast<juce::int64>(std::llround(seconds * sampleRate)));
        info.setTimeInSeconds(seconds);
        info.setIsPlaying(isPlaying);
        info.setIsLooping(loopEnd > loopStart);
        info.setLoopPoints(LoopPoints{ loopStart, loopEnd });
        return info;
    }

    void apply(const TransportMove& move) {
        switch (move.what) {
            case TransportMove::play:
                isPlaying = true;
                break;
            case TransportMove::stop:
                isPlaying = false;
                break;
            case TransportMove::jump:
                moveTo(move.value);
                break;
            case TransportMove::tempo:
                // Position and time stay where they are; the new tempo only affects later blocks.
                bpm = move.value;
                break;
            case TransportMove::loop:
                loopStart = move.value;
                loopEnd = move.loopEnd;
                break;
            case TransportMove::bypass:
                // This isn't part of the reported position. render reads it to choose which
                // process method to call.
                isBypassed = move.value > 0.0;
                break;
        }
    }

    void advance(int samples) {
        if (!isPlaying) return;
        seconds += samples / sampleRate;
        // A tempo that is infinite or not a number would spoil the beat for good, so the beat then
        // stands still while the seconds go on.
        if (std::isfinite(bpm)) beat += samples / sampleRate * bpm / 60.0;
        // The overshoot is kept: in a loop from 4 to 8, beat 8.01 becomes 4.01. The wrap happens
        // only between blocks.
        if (loopEnd > loopStart && beat >= loopEnd) moveTo(loopStart + (beat - loopEnd));
    }

    bool isBypassed = false;

private:
    void moveTo(double newBeat) {
        beat = newBeat;
        // The time is derived as if the current tempo had applied from the start: beat 8 at 120
        // bpm is 4 s. A tempo of 0 or less gives 0.
        seconds = bpm > 0.0 ? beat * 60.0 / bpm : 0.0;
    }

    double sampleRate, bpm;
    int numerator, denominator;
    bool isPlaying;
    double beat = 0.0, seconds = 0.0, loopStart = 0.0, loopEnd = 0.0;
};

/// Calls `apply` for every move that is due, and forgets it.
template <typename Move, typename Apply>
void applyDue(const std::vector<Move>& moves, std::size_t& next, double untilSeconds, Apply apply) {
    // The caller keeps next between blocks, so a move is applied once. The list must be sorted,
    // since a later move at the front would hold back those behind it.
    for (; next < moves.size() && moves[next].seconds < untilSeconds; ++next) apply(moves[next]);
}

}  // namespace

// Two blocks of 480 samples at 48 kHz that take 1 ms and 3 ms give 4 / 20 = 0.2 here and 0.3 in
// worstLoad.
double Rendered::load(double sampleRate) const {
    double spent = 0.0, played = 0.0;
    for (std::size_t i = 0; i < blockCpuSeconds.size(); ++i) {
        spent += blockCpuSeconds[i];
        played += blockSamples[i] / sampleRate;
    }
    return played > 0.0 ? spent / played : 0.0;
}

double Rendered::worstLoad(double sampleRate) const {
    double worst = 0.0;
    for (std::size_t i = 0; i < blockCpuSeconds.size(); ++i)
        if (blockSamples[i] > 0) worst = std::max(worst, blockCpuSeconds[i] * sampleRate / blockSamples[i]);
    return worst;
}

Rendered render(juce::AudioProcessor& processor, const juce::AudioBuffer<float>& input,
                const RenderSettings& settings) {
    // The list of block sizes must not be empty: this dereferences its maximum, and the loop takes
    // a remainder by its size.
    const int largest = *std::max_element(settings.blockSizes.begin(), settings.blockSizes.end());
    const int announced = settings.announcedBlockSize > 0 ? settings.announcedBlockSize : largest;
    const int total = input.getNumSamples();

    PlayHead playHead(settings);
    // The processor gets a pointer to a local object, so it has to be withdrawn before this
    // function returns.
    processor.setPlayHead(settings.hasPlayHead ? &playHead : nullptr);
    // The mode, rate and block size are set before prepareToPlay, so the processor can already
    // query them there.
    processor.setNonRealtime(settings.isOffline);
    processor.setRateAndBufferSizeDetails(settings.sampleRate, announced);
    processor.prepareToPlay(settings.sampleRate, announced);

    // Input and output share one buffer, which must hold the larger number of channels.
    const int channels = std::max(processor.getTotalNumInputChannels(), processor.getTotalNumOutputChannels());
    Rendered result;
    result.sound.setSize(processor.getTotalNumOutputChannels(), total);
    result.blockCpuSeconds.reserve(static_cast<std::size_t>(total / 16 + 16));
    result.blockSamples.reserve(result.blockCpuSeconds.capacity());

    std::size_t transportMove = 0, parameterMove = 0, midiMove = 0;
    const auto started = std::chrono::steady_clock::now();
    const auto& parameters = processor.getParameters();
    int start = 0;
    for (int block = 0; start < total && (settings.mustEnd == nullptr || !*settings.mustEnd); ++block) {
        // The last block is cut to what is left: 1000 samples in blocks of 512 end with one of
        // 488.
        const int samples =
            std::min(settings.blockSizes[static_cast<std::size_t>(block) % settings.blockSizes.size()], total - start);
        const double now = start / settings.sampleRate, end = (start + samples) / settings.sampleRate;

        if (settings.beforeBlock) settings.beforeBlock(now);
        // The small margin makes a move at exactly this block's start due. One that falls inside
        // the block waits for the next, whereas automation up to the block's end is applied at its
        // start.
        applyDue(settings.transport, transportMove, now + 1e-9,
                 [&](const TransportMove& move) { playHead.apply(move); });
        applyDue(settings.automation, parameterMove, end, [&](const ParameterMove& move) {
            // JUCE's array returns null for an index out of range, so such a move is skipped.
            if (auto* parameter = parameters[move.index]) parameter->setValue(move.value);
        });
        juce::MidiBuffer midi;
        applyDue(settings.midi, midiMove, end, [&](const MidiMove& move) {
            // MIDI keeps its place within the block: 5 ms after the start at 48 kHz is sample 240.
            // The clamp also catches events before the block, and the inner maximum keeps its
            // range valid for an empty block.
            midi.addEvent(move.message, std::clamp(static_cast<int>((move.seconds - now) * settings.sampleRate), 0,
                                                   std::max(0, samples - 1)));
        });

        juce::AudioBuffer<float> buffer(channels, samples);
        // A new buffer isn't zeroed, and channels without input would otherwise carry stray
        // values.
        buffer.clear();
        for (int channel = 0; channel < std::min(input.getNumChannels(), processor.getTotalNumInputChannels());
             ++channel)
            buffer.copyFrom(channel, 0, input, channel, start, samples);

        const double before = threadCpuSeconds();
        {
            // Other threads that hold the callback lock keep the processor from running meanwhile,
            // as in a real host.
            const juce::ScopedLock lock(processor.getCallbackLock());
            if (playHead.isBypassed)
                processor.processBlockBypassed(buffer, midi);
            else
                processor.processBlock(buffer, midi);
        }
        result.blockCpuSeconds.push_back(threadCpuSeconds() - before);
        result.blockSamples.push_back(samples);

        for (int channel = 0; channel < result.sound.getNumChannels(); ++channel)
            result.sound.copyFrom(channel, start, buffer, channel, 0, samples);
        // After processing, this buffer holds whatever the processor left in it, including input
        // events that it didn't remove.
        for (const auto event : midi) {
            auto message = event.getMessage();
            message.setTimeStamp(start + event.samplePosition);
            result.midi.push_back(message);
        }
        playHead.advance(samples);
        start += samples;
        // The deadline is counted from the start of the render, so delays of single blocks don't
        // add up.
        if (settings.inRealTime)
            std::this_thread::sleep_until(started + std::chrono::duration<double>(start / settings.sampleRate));
        if (samples == 0 && block > total + 1000) break;  // a list of nothing but empty blocks would never end
    }
    // If the render ended early, the unplayed rest is cut off and the sound so far is kept.
    result.sound.setSize(result.sound.getNumChannels(), start, true);
    processor.releaseResources();
    processor.setPlayHead(nullptr);
    return result;
}

}  // namespace tovex

#include "engine/effects/take_recorder.h"

#include "engine/dsp/toolbox/paths.h"
#include "engine/dsp/toolbox/waiting.h"
#include "engine/effects/sound_file.h"

#include <juce_audio_formats/juce_audio_formats.h>

#include <algorithm>
#include <cmath>

namespace tovex {
namespace {

constexpr double longestSeconds = 60.0;
constexpr std::int64_t shortestSamples = 100;  // whatever is shorter was a slip of the finger

juce::File fileFor(const Take& take) {
    const auto stamp = juce::Time::currentTimeMillis() % 1000000;
    return Paths::exportFolder().getChildFile(juce::translate("FREEZE #") + juce::String(stamp) +
                                              juce::translate(" - BAR ") + juce::String(take.bar + 1) +
                                              juce::translate(".wav"));
}

void save(const Take& take) noexcept {
    if (take.length <= shortestSamples) return;
    const float* const channels[] = { take.left.get(), take.right.get() };
    const int samples = static_cast<int>(std::min(take.length, take.capacity - 1));
    const juce::File file = fileFor(take);
    const SaveError error =
        saveSound(file, { .sampleRate = take.sampleRate }, samples,
                  [&](juce::AudioFormatWriter& writer) { return writer.writeFromFloatArrays(channels, 2, samples); });
    if (error != SaveError::none) tellUnsaved(file.getFileName(), error, file.getParentDirectory());
}

}  // namespace

Take::Take(double newSampleRate) noexcept : sampleRate(newSampleRate) {
    const auto samples = static_cast<std::int64_t>(longestSeconds * newSampleRate);
    for (RecordingPages* const side : { &left, &right }) *side = RecordingPages(static_cast<std::size_t>(samples));
    if (left.get() != nullptr && right.get() != nullptr) capacity = samples;
}

// ------------------------------------------------------------------------------------------------ to the disk

WR_Export_Class::WR_Export_Class() : juce::Thread("WR_Export_to_Destop") {
    // Without a thread nothing is taken here, and a recorder keeps its first take until it closes.
    if (!startThread(juce::Thread::Priority::low)) isClosing = true;
}

WR_Export_Class::~WR_Export_Class() {
    isClosing.store(true, std::memory_order_release);
    makeSpare();
    stopThread(-1);
}

bool WR_Export_Class::write(Take& take) noexcept {
    if (isClosing.load(std::memory_order_relaxed) || !finished.push(take)) return false;
    take = Take();
    makeSpare();
    return true;
}

void WR_Export_Class::makeSpare() noexcept {
    calls.fetch_add(1, std::memory_order_release);
    wakeAll(calls);
}

void WR_Export_Class::run() {
    for (int served = 0;;) {
        sleepWhile(calls, served);
        served = calls.load(std::memory_order_acquire);
        const bool isLastRound =
            isClosing.load(std::memory_order_acquire);  // read before the work: all that comes is here
        refill();
        for (Take take; finished.pop(take); refill()) save(take);
        if (isLastRound) return;
    }
}

void WR_Export_Class::refill() noexcept {
    if (spares.isFull() || isClosing.load(std::memory_order_relaxed)) return;
    if (Take spare(sampleRate.load(std::memory_order_relaxed)); spare.capacity > 0) spares.push(spare);
}

// ------------------------------------------------------------------------------------------------ from the sound

TakeRecorder::~TakeRecorder() {
    keep();
}

void TakeRecorder::prepare(double newSampleRate) {
    if (newSampleRate == sampleRate) return;
    keep();
    sampleRate = newSampleRate;
    exporter.setSampleRate(newSampleRate);
    take = Take(newSampleRate);
}

/// What has been recorded so far becomes a take. [not the audio thread]
void TakeRecorder::keep() noexcept {
    if ((isCapturing || isFinished) && !exporter.write(take)) save(take);
    isCapturing = isFinished = false;
}

void TakeRecorder::deliver() noexcept {
    if (isFinished && exporter.write(take)) isFinished = false;
}

/// Whether a recording can begin in this slice.
bool TakeRecorder::hasMemory() noexcept {
    if (isFinished) return false;  // the disk is far behind
    if (take.capacity == 0 && !exporter.takeSpare(take)) exporter.makeSpare();
    // A spare that was on its way while the rate changed goes back as it came.
    if (take.capacity > 0 && take.sampleRate != sampleRate) exporter.write(take);
    return take.capacity > 0 && take.sampleRate == sampleRate;
}

void TakeRecorder::record(const SliceAudio& audio, ParamPair gain, bool isArmed, bool isGateOpen) noexcept {
    if (isArmed && isGateOpen && !isCapturing && hasMemory())
        start(audio.info != nullptr ? *audio.info : TransportInfo());
    if (!isCapturing) return;
    if (isArmed) {
        const int count = static_cast<int>(std::min<std::int64_t>(audio.n, take.capacity - take.length));
        for (RecordingPages* const side : { &take.left, &take.right })
            side->reach(static_cast<std::size_t>(take.length));
        float *const left = take.left.get() + take.length, *const right = take.right.get() + take.length;
        for (int i = 0; i < count; ++i) {
            left[i] = finiteOr(audio.left[i] * gain.at(i), 0.0f);
            right[i] = finiteOr(audio.right[i] * gain.at(i), 0.0f);
        }
        take.length += count;
    }
    if (!isGateOpen) {
        isCapturing = false;
        isFinished = true;
    }
}

void TakeRecorder::start(const TransportInfo& info) noexcept {
    // The silence before the first sample keeps the file in time with the bar. The rounding allowance is for hosts that
    // report the last sample before a bar line when they mean the line.
    constexpr double allowanceSeconds = 1e-5;
    const double barSeconds = info.barSeconds();
    const double seconds = std::clamp(finiteOr(info.seconds, 0.0), -1e9, 1e9);
    const double bars = (seconds + allowanceSeconds) / barSeconds;
    const double offset = (bars - std::floor(bars)) * barSeconds * take.sampleRate;
    take.bar = static_cast<std::int64_t>(std::floor(bars));
    take.length = static_cast<std::int64_t>(std::clamp(offset, 0.0, static_cast<double>(take.capacity)));
    isCapturing = true;
    exporter.makeSpare();
}

}  // namespace tovex

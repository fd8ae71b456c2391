#include "engine/effects/take_recorder.h"

#include "engine/dsp/files.h"
#include "engine/dsp/paths.h"
#include "engine/dsp/waiting.h"

#include <juce_audio_formats/juce_audio_formats.h>

#include <algorithm>
#include <cmath>
#include <new>

#ifdef _WIN32
#include <cstdlib>
#else
#include <sys/mman.h>
#endif

namespace tovex {
namespace {

/// Empty when there is no memory.
SystemPages takePages(std::size_t bytes) {
#ifdef _WIN32
    void* const memory = std::calloc(bytes, 1);
#else
    void* memory = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (memory == MAP_FAILED) memory = nullptr;
#endif
    return SystemPages(static_cast<float*>(memory), ReturnPages{ bytes });
}

constexpr double longestSeconds = 60.0;
constexpr std::int64_t shortestSamples = 100;  // whatever is shorter was a slip of the finger

juce::File freeFileFor(const Take& take) {
    const auto folder = Paths::exportFolder();
    folder.createDirectory();
    const auto stamp = juce::Time::currentTimeMillis() % 1000000;
    const auto name = juce::translate("FREEZE #") + juce::String(stamp) + juce::translate(" - BAR ") +
                      juce::String(take.bar + 1) + juce::translate(".wav");
    return folder.getChildFile(name).getNonexistentSibling();
}

void save(const Take& take) {
    const auto length = static_cast<int>(std::min(take.length, take.capacity - 1));
    juce::MemoryBlock file;
    auto stream = std::make_unique<juce::MemoryOutputStream>(file, false);
    stream->preallocate(static_cast<size_t>(length) * 2 * sizeof(float) + 1024);
    std::unique_ptr<juce::AudioFormatWriter> writer(juce::WavAudioFormat().createWriterFor(
        stream.get(), take.sampleRate, juce::AudioChannelSet::canonicalChannelSet(2), 32, {}, 0));
    if (writer == nullptr) return;
    stream.release();  // the writer's now
    const float* const channels[] = { take.left.get(), take.right.get() };
    const bool isWritten = writer->writeFromFloatArrays(channels, 2, length);
    writer.reset();  // completes the header
    // Nobody waits for an answer: a take that finds no room on the disk is gone, but no half of it stays behind.
    if (isWritten) (void)replaceFile(freeFileFor(take), file);
}

}  // namespace

void ReturnPages::operator()(float* samples) const noexcept {
#ifdef _WIN32
    std::free(samples);
#else
    munmap(samples, bytes);
#endif
}

Take::Take(double newSampleRate) : sampleRate(newSampleRate) {
    const auto samples = static_cast<std::int64_t>(longestSeconds * newSampleRate);
    for (SystemPages* const side : { &left, &right })
        *side = takePages(static_cast<std::size_t>(samples) * sizeof(float));
    if (left != nullptr && right != nullptr) capacity = samples;
}

WR_Export_Class::WR_Export_Class() : juce::Thread("WR_Export_to_Destop") {
    if (!startThread(juce::Thread::Priority::low)) state = closed;  // never idle: there will be no recording
}

WR_Export_Class::~WR_Export_Class() {
    waitUntilIdle();
    if (isIdle()) {
        moveTo(closing);
        sleepWhile(state, closing);
    }
    stopThread(-1);
}

void WR_Export_Class::moveTo(State next) noexcept {
    state.store(next, std::memory_order_release);
    wakeAll(state);
}

void WR_Export_Class::waitUntilIdle() const noexcept {
    sleepWhile(state, writing);
}

void WR_Export_Class::write() noexcept {
    moveTo(writing);
}

void WR_Export_Class::run() {
    for (;;) {
        sleepWhile(state, idle);
        if (state.load(std::memory_order_acquire) == closing) return moveTo(closed);
        try {
            save(take);
        } catch (const std::bad_alloc&) {  // an exception here would end the host
        }
        take = Take();  // first gives the old memory back
        take = Take(nextSampleRate);
        moveTo(idle);
    }
}

TakeRecorder::~TakeRecorder() {
    exporter.waitUntilIdle();
    deliver();
}

void TakeRecorder::prepare(double sampleRate) {
    if (sampleRate == exporter.nextSampleRate) return;
    exporter.waitUntilIdle();
    exporter.nextSampleRate = sampleRate;
    isFinished |= isCapturing;
    isCapturing = false;
    deliver();
    if (exporter.isIdle()) exporter.take = Take(sampleRate);
    isFinished = false;
}

void TakeRecorder::deliver() noexcept {
    if (!isFinished || !exporter.isIdle() || exporter.take.length <= shortestSamples) return;
    exporter.write();
    isFinished = false;
}

void TakeRecorder::record(const SliceAudio& audio, ParamPair gain, bool isArmed, bool isGateOpen) noexcept {
    if (isArmed && isGateOpen && !isCapturing && exporter.isIdle())
        start(audio.info != nullptr ? *audio.info : TransportInfo());
    if (!isCapturing) return;
    Take& take = exporter.take;
    if (isArmed) {
        const int count = static_cast<int>(std::min<std::int64_t>(audio.n, take.capacity - take.length));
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
    Take& take = exporter.take;
    if (take.capacity == 0) return;
    // A take that was too short to keep has left its samples at the beginning.
    std::fill_n(take.left.get(), take.length, 0.0f);
    std::fill_n(take.right.get(), take.length, 0.0f);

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
    isFinished = false;
}

}  // namespace tovex

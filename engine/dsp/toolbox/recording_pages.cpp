#include "engine/dsp/toolbox/recording_pages.h"

#include "engine/dsp/toolbox/waiting.h"

#include <juce_core/juce_core.h>

#include <algorithm>
#include <mutex>
#include <new>
#include <thread>
#include <utility>
#include <vector>

namespace tovex {
namespace {

constexpr std::size_t aheadSamples = std::size_t{ 1 } << 18;  // a megabyte

}  // namespace

struct RecordingPages::Area {
    /// One for all recordings of the process, while there are any.
    class Backer;

    explicit Area(std::size_t newCount);
    ~Area();

    SystemPages samples;
    std::size_t count;
    std::size_t asked = 0;                 // [audio]
    std::atomic<std::size_t> wanted{ 0 };  // has memory soon
    std::size_t backed = 0;                // has it. Only the backer's
    std::shared_ptr<Backer> backer;
};

class RecordingPages::Area::Backer : private juce::Thread {
public:
    static std::shared_ptr<Backer> shared() {
        static std::mutex mutex;
        static std::weak_ptr<Backer> present;
        const std::lock_guard lock(mutex);
        std::shared_ptr<Backer> backer = present.lock();
        if (backer == nullptr) present = backer = std::make_shared<Backer>();
        return backer;
    }

    Backer() : juce::Thread("Recording memory") { startThread(); }  // without it the first writes wait, as anywhere
    ~Backer() override {
        signalThreadShouldExit();
        wake();
        stopThread(-1);
    }

    void add(Area& area) {
        ++visitors;
        {
            const std::lock_guard lock(access);
            areas.push_back(&area);
        }
        --visitors;
    }
    void remove(Area& area) noexcept {
        ++visitors;
        {
            const std::lock_guard lock(access);
            std::erase(areas, &area);
        }
        --visitors;
    }
    void wake() noexcept {  // [audio]
        calls.fetch_add(1, std::memory_order_release);
        wakeAll(calls);
    }

private:
    void run() override {
        for (int served = 0; !threadShouldExit();) {
            sleepWhile(calls, served);
            served = calls.load(std::memory_order_acquire);
            while (backSome()) {
                while (visitors.load(std::memory_order_relaxed) > 0) std::this_thread::yield();
            }
        }
    }

    /// A piece at a time, so that whoever makes or frees a recording never waits for all the others'.
    bool backSome() {
        constexpr std::size_t piece = 16384;
        const std::lock_guard lock(access);
        for (Area* const area : areas) {
            const std::size_t end = std::min(area->wanted.load(std::memory_order_relaxed), area->backed + piece);
            if (end <= area->backed) continue;
            backPages(area->samples.get() + area->backed, end - area->backed);
            area->backed = end;
            return true;
        }
        return false;
    }

    std::atomic<int> visitors{ 0 };
    std::mutex access;
    std::vector<Area*> areas;
    std::atomic<int> calls{ 0 };
};

RecordingPages::Area::Area(std::size_t newCount)
    : samples(takePages(newCount)), count(newCount), backer(Backer::shared()) {
    backer->add(*this);
}

RecordingPages::Area::~Area() {
    backer->remove(*this);
}

RecordingPages::RecordingPages() noexcept = default;
RecordingPages::RecordingPages(RecordingPages&& other) noexcept
    : area(std::move(other.area)), samples(std::exchange(other.samples, nullptr)) {}
RecordingPages& RecordingPages::operator=(RecordingPages&& other) noexcept {
    area = std::move(other.area);
    samples = std::exchange(other.samples, nullptr);
    return *this;
}
RecordingPages::~RecordingPages() = default;

RecordingPages::RecordingPages(std::size_t count) noexcept {
    try {
        area = std::make_unique<Area>(count);
        samples = area->samples.get();
    } catch (const std::bad_alloc&) {
    }
}

void RecordingPages::reach(std::size_t sample) noexcept {
    if (samples == nullptr || area->asked == area->count || sample + aheadSamples / 2 < area->asked) return;
    area->asked = std::min(area->count, sample + aheadSamples);
    area->wanted.store(area->asked, std::memory_order_relaxed);
    area->backer->wake();
}

}  // namespace tovex

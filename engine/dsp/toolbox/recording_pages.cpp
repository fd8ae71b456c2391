#include "engine/dsp/toolbox/recording_pages.h"

#include "engine/dsp/toolbox/spsc_ring.h"
#include "engine/dsp/toolbox/waiting.h"

#include <juce_core/juce_core.h>

#include <algorithm>
#include <mutex>
#include <new>
#include <utility>
#include <vector>

namespace tovex {
namespace {

constexpr std::size_t aheadSamples = std::size_t{ 1 } << 16;  // 1.4 s at 48 kHz
constexpr std::size_t pieceSamples = std::size_t{ 1 } << 13;  // per step, so that all recordings take turns
constexpr std::size_t keptSamples = std::size_t{ 1 } << 24;   // 64 MB, of recordings that have ended

}  // namespace

/// The thread may still be working here when the recording ends. Whichever of the two releases it last frees the
/// memory.
struct RecordingPages::Area {
    explicit Area(std::size_t newCount) noexcept : samples(takePages(newCount)), count(newCount) {}

    std::size_t missing() const noexcept {
        const std::size_t there = backed.load(std::memory_order_relaxed);
        return std::max(wanted.load(std::memory_order_relaxed), there) - there;
    }
    /// False when there is no memory. The recording then asks again.
    bool backPiece() noexcept {
        const std::size_t there = backed.load(std::memory_order_relaxed), piece = std::min(pieceSamples, count - there);
        if (!claimPages(samples.get() + there, piece)) {
            wanted.store(there, std::memory_order_relaxed);
            return false;
        }
        backPages(samples.get() + there, piece);
        backed.store(there + piece, std::memory_order_release);
        return true;
    }

    const SystemPages samples;
    const std::size_t count;
    std::size_t asked = 0;  // [audio]
    std::atomic<int> users{ 0 };
    std::atomic<std::size_t> wanted{ 0 };  // will soon have memory
    std::atomic<std::size_t> backed{ 0 };  // has memory. Only the thread increases it
};

struct SparePages::Shelf {
    explicit Shelf(std::size_t newCount) noexcept : count(newCount) {}

    static constexpr std::size_t room = 1;
    const std::size_t count;
    SpscRing<std::shared_ptr<RecordingPages::Area>, room> spares;
};

/// One for all recordings of the process, while there are any.
class RecordingPages::Backer : private juce::Thread {
public:
    static std::shared_ptr<Backer> shared() {
        static std::mutex mutex;
        static std::weak_ptr<Backer> present;
        const std::lock_guard lock(mutex);
        std::shared_ptr<Backer> backer = present.lock();
        if (backer == nullptr) present = backer = std::make_shared<Backer>();
        return backer;
    }

    Backer() : juce::Thread("Recording memory") {
        constexpr std::size_t mostKept = 256;
        ended.reserve(mostKept);
        startThread(Priority::high);  // if this fails, the first writes wait for the system
    }
    ~Backer() override {
        signalThreadShouldExit();
        bell.ring();
        stopThread(-1);
    }

    void add(const std::shared_ptr<SparePages::Shelf>& shelf) {
        const std::lock_guard lock(access);
        std::erase_if(shelves, [](const auto& known) { return known.expired(); });
        shelves.push_back(shelf);
    }
    /// Null when there is no memory.
    std::shared_ptr<Area> make(std::size_t count) {
        if (auto used = reuse(count)) return used;
        auto area = std::make_shared<Area>(count);
        if (area->samples == nullptr) return nullptr;
        const std::lock_guard lock(access);
        std::erase_if(areas, [](const auto& known) { return known.expired(); });
        areas.push_back(area);
        return area;
    }
    /// A new recording can begin there at once: its first pages are backed, and the thread follows with the others.
    bool fill(SparePages::Shelf& shelf) {
        auto area = make(shelf.count);
        if (area == nullptr) return false;
        if (area->backed.load(std::memory_order_relaxed) == 0 && !area->backPiece()) return false;
        return shelf.spares.push(area);
    }
    /// Pages that the system has already provided cost nothing the next time. On a virtual machine with forty recorders
    /// that decides whether memory for the next take is ready in time.
    void giveBack(std::shared_ptr<Area> area) noexcept {
        area->asked = 0;
        area->wanted.store(0, std::memory_order_relaxed);
        {
            const std::lock_guard lock(access);
            if (ended.size() < ended.capacity()) ended.push_back(std::move(area));
        }
        while (const auto oldest = takeExcess()) {  // freed outside of the lock
        }
    }
    void wake() noexcept { bell.ring(); }  // [audio]

private:
    void run() override {
        while (!threadShouldExit()) {
            bell.wait();
            while (!threadShouldExit() && (fillShelf() || backArea())) {
            }
        }
    }

    bool fillShelf() noexcept {
        const auto shelf = choose(shelves, [](const SparePages::Shelf& s) { return s.room - s.spares.size(); });
        try {
            return shelf != nullptr && fill(*shelf);
        } catch (const std::bad_alloc&) {  // the next recording asks again
            return false;
        }
    }
    bool backArea() noexcept {
        const auto area = choose(areas, [](const Area& a) { return a.missing(); });
        return area != nullptr && area->backPiece();
    }

    std::shared_ptr<Area> reuse(std::size_t count) noexcept {
        const std::lock_guard lock(access);
        const auto found = std::ranges::find(ended, count, [](const auto& area) { return area->count; });
        return found != ended.end() ? takeOut(found) : nullptr;
    }
    std::shared_ptr<Area> takeExcess() noexcept {
        const std::lock_guard lock(access);
        std::size_t kept = 0;
        for (const auto& area : ended) kept += area->backed.load(std::memory_order_relaxed);
        return kept > keptSamples ? takeOut(ended.begin()) : nullptr;
    }
    std::shared_ptr<Area> takeOut(std::vector<std::shared_ptr<Area>>::iterator place) noexcept {
        auto area = std::move(*place);
        ended.erase(place);
        return area;
    }

    /// The item that needs memory most, or null. The item is held, not the lock, so no other thread waits while the
    /// system provides its pages.
    template <class Item, class Need>
    std::shared_ptr<Item> choose(const std::vector<std::weak_ptr<Item>>& items, Need need) noexcept {
        std::shared_ptr<Item> chosen;
        std::size_t most = 0;
        const std::lock_guard lock(access);
        for (const auto& known : items)
            if (auto item = known.lock(); item != nullptr && need(*item) > most) {
                most = need(*item);
                chosen = std::move(item);
            }
        return chosen;
    }

    std::mutex access;
    std::vector<std::weak_ptr<Area>> areas;
    std::vector<std::weak_ptr<SparePages::Shelf>> shelves;
    std::vector<std::shared_ptr<Area>> ended;
    Bell bell;
};

// ------------------------------------------------------------------------------------------------ recordings

RecordingPages::RecordingPages() noexcept = default;
RecordingPages::RecordingPages(RecordingPages&& other) noexcept
    : area(std::move(other.area)), backer(std::move(other.backer)), samples(std::exchange(other.samples, nullptr)) {}
RecordingPages& RecordingPages::operator=(RecordingPages&& other) noexcept {
    const RecordingPages ended(std::move(*this));
    area = std::move(other.area);
    backer = std::move(other.backer);
    samples = std::exchange(other.samples, nullptr);
    return *this;
}
RecordingPages::~RecordingPages() {
    if (area != nullptr && area->users.fetch_sub(1, std::memory_order_acq_rel) == 1) backer->giveBack(std::move(area));
}

RecordingPages::RecordingPages(std::shared_ptr<Area> newArea, std::shared_ptr<Backer> newBacker,
                               std::size_t first) noexcept
    : area(std::move(newArea)), backer(std::move(newBacker)), samples(area->samples.get() + first) {
    area->users.fetch_add(1, std::memory_order_relaxed);
}

std::size_t RecordingPages::size() const noexcept {
    return area != nullptr ? area->count - static_cast<std::size_t>(samples - area->samples.get()) : 0;
}

RecordingPages RecordingPages::from(std::size_t sample) const noexcept {
    if (area == nullptr) return {};
    return { area, backer, area->count - size() + std::min(sample, size()) };
}

RecordingPages::RecordingPages(std::size_t count) noexcept {
    try {
        auto thread = Backer::shared();
        if (auto made = thread->make(count)) *this = RecordingPages(std::move(made), std::move(thread));
    } catch (const std::bad_alloc&) {
    }
}

bool RecordingPages::reach(std::size_t sample) noexcept {
    if (samples == nullptr || sample >= size()) return false;
    const std::size_t place = area->count - size() + sample, end = std::min(area->count, place + reachedSamples);
    if (area->asked < area->count && place + aheadSamples / 2 >= area->asked) {
        area->asked = std::min(area->count, place + aheadSamples);
        area->wanted.store(area->asked, std::memory_order_relaxed);
        backer->wake();
    }
    return end <= area->backed.load(std::memory_order_acquire) || claimPages(samples + sample, end - place);
}

SparePages::SparePages() noexcept = default;
SparePages::SparePages(SparePages&&) noexcept = default;
SparePages& SparePages::operator=(SparePages&&) noexcept = default;
SparePages::~SparePages() = default;

SparePages::SparePages(std::size_t samples) noexcept {
    try {
        const auto made = std::make_shared<Shelf>(samples);
        const auto thread = RecordingPages::Backer::shared();
        (void)thread->fill(*made);
        thread->add(made);
        thread->wake();
        shelf = made;
        backer = thread;
    } catch (const std::bad_alloc&) {
    }
}

RecordingPages SparePages::take() noexcept {
    if (shelf == nullptr) return {};
    std::shared_ptr<RecordingPages::Area> area;
    const bool isThere = shelf->spares.pop(area);
    backer->wake();
    return isThere ? RecordingPages(std::move(area), backer) : RecordingPages();
}

}  // namespace tovex

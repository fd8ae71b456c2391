#include "engine/dsp/toolbox/slice_memory.h"

#include "engine/dsp/toolbox/system_pages.h"

#include <algorithm>
#include <array>
#include <mutex>
#include <new>
#include <utility>

namespace tovex {
namespace {

constexpr std::size_t cacheLine = 64, smallest = 16;
constexpr std::size_t largest = 4096;  // of more than a page, a slice reads only a part
constexpr std::size_t areaSize = 256 * 1024;

#ifdef __SANITIZE_ADDRESS__
constexpr bool usesPool = false;  // the sanitizer only watches the heap
#else
constexpr bool usesPool = true;
#endif

thread_local std::int64_t takenByThisThread = 0;

constexpr std::size_t alignmentOf(std::size_t bytes) noexcept {
    return bytes < cacheLine ? smallest : cacheLine;
}

constexpr std::size_t roundedUp(std::size_t value, std::size_t unit) noexcept {
    return (value + unit - 1) / unit * unit;
}

/// Returned memory is kept for objects of the same size. Once all of it has been returned, the system gets it back.
class Pool {
public:
    /// Null when there is no memory.
    void* take(std::size_t bytes) {
        const std::size_t room = roomFor(bytes);
        const std::lock_guard lock(mutex);
        Free*& list = freed[room / smallest];
        void* const memory = list != nullptr ? std::exchange(list, list->next) : takeNew(room);
        if (memory != nullptr) ++inUse;
        return memory;
    }

    /// False when the memory isn't from here.
    bool takeBack(void* memory, std::size_t bytes) noexcept {
        const std::lock_guard lock(mutex);
        const auto holds = [place = addressOf(memory)](const SystemPages& area) {
            return place - addressOf(area.get()) < areaSize;
        };
        if (std::ranges::none_of(areas, holds)) return false;
        if (--inUse == 0) {
            areas.clear();
            freed.fill(nullptr);
            next = end = 0;
        } else {
            Free*& list = freed[roomFor(bytes) / smallest];
            list = new (memory) Free{ list };
        }
        return true;
    }

private:
    struct Free {
        Free* next;
    };

    static std::uintptr_t addressOf(const void* memory) noexcept { return reinterpret_cast<std::uintptr_t>(memory); }
    static std::size_t roomFor(std::size_t bytes) noexcept {
        return roundedUp(std::max(bytes, smallest), alignmentOf(bytes));
    }

    void* takeNew(std::size_t room) {
        next = roundedUp(next, alignmentOf(room));
        if (next + room > end) {
            SystemPages area = takePages(areaSize / sizeof(float));
            if (area == nullptr || !claimPages(area.get(), areaSize / sizeof(float))) return nullptr;
            areas.push_back(std::move(area));  // first, since this may throw
            next = addressOf(areas.back().get());
            end = next + areaSize;
        }
        return reinterpret_cast<void*>(std::exchange(next, next + room));
    }

    std::mutex mutex;
    std::vector<SystemPages> areas;
    std::uintptr_t next = 0, end = 0;                   // what is left of the newest area
    std::array<Free*, largest / smallest + 1> freed{};  // by size
    std::size_t inUse = 0;                              // objects
};

/// Never destroyed, since static objects may outlive it.
Pool& pool() {
    static Pool& shared = *new Pool;
    return shared;
}

}  // namespace

void* takeSliceMemory(std::size_t bytes) {
    ++takenByThisThread;
    if (usesPool && bytes <= largest)
        if (void* const memory = pool().take(bytes)) return memory;
    return takeHeapMemory(bytes);
}

void* takeHeapMemory(std::size_t bytes) {
    return ::operator new (bytes, std::align_val_t{ cacheLine });
}

void freeMemory(void* memory, std::size_t bytes) noexcept {
    if (usesPool && bytes <= largest && pool().takeBack(memory, bytes)) return;
    ::operator delete (memory, std::align_val_t{ cacheLine });
}

std::int64_t sliceMemoryTaken() noexcept {
    return takenByThisThread;
}

}  // namespace tovex

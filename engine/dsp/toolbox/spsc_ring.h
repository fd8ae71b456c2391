// A ring between exactly two threads: one writes, one reads, neither waits.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <utility>

namespace tovex {

/// `capacity` is a power of two. The counters run on for ever and never wrap in practice.
template <typename Item, std::uint64_t capacity>
class SpscRing {
    static_assert(capacity > 0 && (capacity & (capacity - 1)) == 0);

public:
    bool push(Item& item) noexcept {  // [writer] takes the item; false when full, and the caller still has it
        const std::uint64_t written = writeCount.load(std::memory_order_relaxed);
        if (written - readCount.load(std::memory_order_acquire) == capacity) return false;
        slots[written & (capacity - 1)] = std::move(item);
        writeCount.store(written + 1, std::memory_order_release);
        return true;
    }
    bool pop(Item& item) noexcept {  // [reader] false when empty
        const std::uint64_t taken = readCount.load(std::memory_order_relaxed);
        if (taken == writeCount.load(std::memory_order_acquire)) return false;
        item = std::move(slots[taken & (capacity - 1)]);
        readCount.store(taken + 1, std::memory_order_release);
        return true;
    }
    bool isFull() const noexcept { return size() == capacity; }  // [writer] the next push would fail
    /// Exact on either thread for its own side, a lower or upper bound for the other's.
    std::uint64_t size() const noexcept {
        return writeCount.load(std::memory_order_acquire) - readCount.load(std::memory_order_acquire);
    }

private:
    alignas(64) std::atomic<std::uint64_t> writeCount{ 0 };
    alignas(64) std::atomic<std::uint64_t> readCount{ 0 };
    // Apart from the counters, which are read all the time.
    alignas(64) const std::unique_ptr<Item[]> slots = std::make_unique<Item[]>(capacity);
};

}  // namespace tovex

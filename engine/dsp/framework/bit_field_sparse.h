// A set of small numbers that is found quickly while it is nearly empty: above the bits lies one bit per word that
// isn't zero, above those again one per word, so that a search reads one word per level.
#pragma once

#include "engine/dsp/toolbox/slice_memory.h"

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>

namespace kqv::toolbox {

class BitFieldSparse {
public:
    static constexpr int notFound = -9998;

    BitFieldSparse() { set_nbr_elt(0); }

    /// Makes room for the numbers 0 .. count - 1 and empties the set.
    void set_nbr_elt(int count) {
        levels.clear();
        int bits = std::max(count, 0);
        do {
            const int words = (bits + 31) / 32;
            levels.emplace_back(static_cast<std::size_t>(words), 0u);
            bits = words;
        } while (bits > 1);
    }

    void set_bit(int i) noexcept {
        for (auto& level : levels) {
            std::uint32_t& word = level[static_cast<std::size_t>(i / 32)];
            const bool wasEmpty = word == 0;
            word |= 1u << (i % 32);
            if (!wasEmpty) return;
            i /= 32;
        }
    }

    void clear_bit(int i) noexcept {
        for (auto& level : levels) {
            std::uint32_t& word = level[static_cast<std::size_t>(i / 32)];
            word &= ~(1u << (i % 32));
            if (word != 0) return;
            i /= 32;
        }
    }

    /// The first bit of a level from `start` to `stop` - 1, or `notFound`. Level 0 holds the numbers themselves.
    int get_next_bit_set_from_rec(int depth, int start, int stop) const noexcept {
        const auto& level = levels[static_cast<std::size_t>(depth)];
        while (start < stop && !level.empty()) {
            const std::uint32_t rest = level[static_cast<std::size_t>(start / 32)] >> (start % 32);
            if (rest != 0) {
                const int found = start + std::countr_zero(rest);
                return found < stop ? found : notFound;
            }
            const int nextWord = start / 32 + 1, lastWord = (stop - 1) / 32;
            if (nextWord > lastWord) return notFound;
            const int word = get_next_bit_set_from_rec(depth + 1, nextWord, lastWord + 1);  // the top has one word
            if (word < 0) return notFound;
            start = word * 32;
        }
        return notFound;
    }

    int levelCount() const noexcept { return static_cast<int>(levels.size()); }

private:
    tovex::SliceVector<tovex::SliceVector<std::uint32_t>> levels;  // bit i of level k + 1: word i of level k isn't zero
};

}  // namespace kqv::toolbox

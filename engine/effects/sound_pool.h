// Where the recorder keeps its sounds: ten minutes at 44.1 kHz in short pieces, chained in the order in which they were
// recorded. Deleting or sorting sounds moves none of them.
#pragma once

#include "engine/dsp/toolbox/recording_pages.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <memory>

namespace tovex {

struct PieceChain {
    int first = -1, last = -1, count = 0;
};

class SoundPool {
public:
    static constexpr int pieceFrames = 256;

    SoundPool();  // without memory it holds nothing. Not on the audio thread

    /// Announces more sound, so that memory for it is ready in time. [audio]
    bool expectSound() noexcept {
        static_assert(2 * pieceFrames <= RecordingPages::reachedSamples);
        return samples.reach(std::size_t{ 2 } * pieceFrames * static_cast<std::size_t>(untouched));
    }
    /// False when every piece is taken. [audio]
    bool append(PieceChain& chain, const float* left, const float* right) noexcept;
    /// Adds `added` to the end of `chain`, and leaves `added` empty. [audio]
    void join(PieceChain& chain, PieceChain& added) noexcept;
    void free(PieceChain& chain) noexcept;  // [audio]

    float* left(int piece) const noexcept { return samples.get() + std::ptrdiff_t(piece) * 2 * pieceFrames; }
    float* right(int piece) const noexcept { return left(piece) + pieceFrames; }
    /// A thread that reads a chain while it may be freed must stop at its last piece.
    int next(int piece) const noexcept { return following[static_cast<std::size_t>(piece)]; }

private:
    static constexpr int capacity = 26460000 / pieceFrames;  // ten minutes at 44.1 kHz

    RecordingPages samples;
    std::unique_ptr<int[]> following;
    int untouched = 0;  // from here on no piece was ever taken, and none has memory yet
    int freed = -1;
};

/// One sound in the pool. It may begin within its first piece.
struct RecordedSound {
    bool exists() const noexcept { return chain.count > 0; }

    PieceChain chain;
    int offset = 0;
    std::int64_t length = 0;  // frames
    std::int64_t number = 0;  // in the order of recording, never twice
    double sampleRate = 0.0;
    float peak = 0.0f;       // as recorded
    float gain = 1.0f;       // as exported
    float loudness = -1.0f;  // as recorded; -1 = not measured yet
    int note = -1;           // -1 = not measured yet
    bool isSelected = false;
    bool isLoop = false;     // as long as it was recorded, silence included
    bool isWritten = false;  // by an export that couldn't write all
};

/// Calls `use(left, right, count)` for each stretch of the sound's frames from `begin` to `end`.
template <class Use>
void forFrames(const SoundPool& pool, const RecordedSound& sound, std::int64_t begin, std::int64_t end, Use use) {
    std::int64_t start = -sound.offset;  // of the piece, in frames of the sound
    for (int i = 0, piece = sound.chain.first; i < sound.chain.count && start < end; ++i) {
        const std::int64_t from = std::max(begin, start), to = std::min(end, start + SoundPool::pieceFrames);
        if (from < to)
            use(pool.left(piece) + (from - start), pool.right(piece) + (from - start), static_cast<int>(to - from));
        start += SoundPool::pieceFrames;
        if (i + 1 < sound.chain.count) piece = pool.next(piece);
    }
}

}  // namespace tovex

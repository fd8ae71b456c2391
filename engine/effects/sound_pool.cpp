/*
 * Hands out pieces of stereo sound by index and links them through one array of successors, so
 * appending, joining and freeing take the same time however long a chain is.
 */
#include "engine/effects/sound_pool.h"

namespace tovex {

SoundPool::SoundPool()
    : samples(std::size_t{ 2 } * pieceFrames * capacity), following(std::make_unique_for_overwrite<int[]>(capacity)) {
    // With every piece counted as taken and none freed, append returns false before it touches the
    // absent memory.
    if (samples.get() == nullptr) untouched = capacity;
}

bool SoundPool::append(PieceChain& chain, const float* left, const float* right) noexcept {
    int piece = freed;
    if (piece >= 0)
        freed = next(piece);
    else if (untouched < capacity && expectSound())
        piece = untouched++;
    else
        return false;
    std::copy_n(left, pieceFrames, this->left(piece));
    std::copy_n(right, pieceFrames, this->right(piece));
    PieceChain added{ piece, piece, 1 };
    join(chain, added);
    return true;
}

void SoundPool::join(PieceChain& chain, PieceChain& added) noexcept {
    if (added.count == 0) return;
    if (chain.count == 0)
        chain = added;
    else {
        following[static_cast<std::size_t>(chain.last)] = added.first;
        chain.last = added.last;
        chain.count += added.count;
    }
    added = {};
}

void SoundPool::free(PieceChain& chain) noexcept {
    if (chain.count == 0) return;
    // 5-6-7 freed while `freed` is 2 becomes 5-6-7-2.
    following[static_cast<std::size_t>(chain.last)] = freed;
    freed = chain.first;
    chain = {};
}

}  // namespace tovex

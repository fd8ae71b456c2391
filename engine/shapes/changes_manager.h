// Undo and redo for one kind of value.
#pragma once

#include <deque>
#include <utility>

namespace tovex {

/// The values that something had before its changes, and those that were undone. Its current value is in neither list.
template <typename Value, std::size_t mostSteps = 169>
class ChangesManager {
public:
    static constexpr std::size_t capacity = mostSteps;  // of each list; when it is full, the oldest entry is dropped

    /// Before a change: remembers the value that is about to be replaced. What had been undone can no longer be redone.
    void AddPrevValue(Value value) {
        dropRedo();
        remember(undoList, std::move(value));
    }
    void dropRedo() noexcept { redoList.clear(); }
    /// Steps back or forward. False, and nothing changes, at the end of the list.
    bool undo(Value& current) { return step(undoList, redoList, current); }
    bool redo(Value& current) { return step(redoList, undoList, current); }
    /// The value that the next undo would restore, or null.
    const Value* nextUndo() const noexcept { return undoList.empty() ? nullptr : &undoList.back(); }
    const Value* nextRedo() const noexcept { return redoList.empty() ? nullptr : &redoList.back(); }
    /// To what the last change replaced, something can be added that was changed along with it. Null without one.
    Value* newest() noexcept { return undoList.empty() ? nullptr : &undoList.back(); }
    /// Forgets what the next undo or redo would restore.
    void dropNext(bool isForward) noexcept {
        if (auto& list = isForward ? redoList : undoList; !list.empty()) list.pop_back();
    }
    void Clear() noexcept {
        undoList.clear();
        redoList.clear();
    }
    std::size_t undoCount() const noexcept { return undoList.size(); }
    std::size_t redoCount() const noexcept { return redoList.size(); }

private:
    static void remember(std::deque<Value>& list, Value value) {
        list.push_back(std::move(value));
        if (list.size() > capacity) list.pop_front();
    }
    static bool step(std::deque<Value>& from, std::deque<Value>& to, Value& current) {
        if (from.empty()) return false;
        remember(to, std::exchange(current, std::move(from.back())));
        from.pop_back();
        return true;
    }

    std::deque<Value> undoList, redoList;  // oldest value first
};

}  // namespace tovex

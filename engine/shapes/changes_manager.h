// Undo and redo for one kind of value.
#pragma once

#include <deque>
#include <utility>

namespace tovex {

/// Values that an owner had before its changes. The value it holds now stands in neither list.
template <typename Value, std::size_t mostSteps = 169>
class ChangesManager {
public:
    static constexpr std::size_t capacity = mostSteps;  // of each list; the oldest entry makes room

    /// Before a change: remembers the value that is about to go. What had been undone can't be redone any more.
    void AddPrevValue(Value value) {
        dropRedo();
        remember(undoList, std::move(value));
    }
    void dropRedo() noexcept { redoList.clear(); }
    /// Steps back or forward. False, and nothing changes, at the end of the list.
    bool undo(Value& current) { return step(undoList, redoList, current); }
    bool redo(Value& current) { return step(redoList, undoList, current); }
    /// What the next step would bring back, or null.
    const Value* nextUndo() const noexcept { return undoList.empty() ? nullptr : &undoList.back(); }
    const Value* nextRedo() const noexcept { return redoList.empty() ? nullptr : &redoList.back(); }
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

    std::deque<Value> undoList, redoList;  // the oldest value in front
};

}  // namespace tovex

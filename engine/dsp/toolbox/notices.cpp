/*
 * Holds one queue of messages for the whole process behind a mutex: addNotice appends from the
 * thread that met the problem, and takeNotice hands each one out once, oldest first.
 */
#include "engine/dsp/toolbox/notices.h"

#include <algorithm>
#include <deque>
#include <mutex>

namespace tovex {
namespace {

constexpr std::size_t mostNotices = 16;  // more than any user reads

std::mutex access;

// Call this only with `access` held, since the reference leads straight into the shared queue.
std::deque<Notice>& waitingNotices() {
    static std::deque<Notice> notices;
    return notices;
}

}  // namespace

void addNotice(const juce::String& title, const juce::String& text) {
    const std::lock_guard lock(access);
    auto& waiting = waitingNotices();
    const Notice notice{ title, text };
    // Title and text must both match to count as a duplicate. When 16 are waiting, the new one is
    // dropped.
    if (waiting.size() < mostNotices && std::find(waiting.begin(), waiting.end(), notice) == waiting.end())
        waiting.push_back(notice);
}

void tellUnwritten(const juce::String& title, const juce::File& folder) {
    addNotice(title, "The disk is full, or nothing may be written there.\n" + folder.getFullPathName());
}

std::optional<Notice> takeNotice() {
    const std::lock_guard lock(access);
    auto& waiting = waitingNotices();
    if (waiting.empty()) return std::nullopt;
    Notice oldest = std::move(waiting.front());
    waiting.pop_front();
    return oldest;
}

}  // namespace tovex

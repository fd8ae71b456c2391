/*
 * Moves command records between the rings and plain vectors, and hands what is discarded to the
 * caller in `dropped` instead of releasing it here.
 */
#include "plugin/command_channel.h"

namespace tovex {

void drain(CommandRing& ring, std::vector<CommandRecord>& in, std::vector<CommandRecord>& dropped) noexcept {
    constexpr std::size_t overload = 4096, forgotten = 4095;
    // Taken once, so that a busy writer can't keep this loop running.
    const auto waiting = ring.size();
    CommandRecord record;
    for (std::uint64_t i = 0; i < waiting && ring.pop(record); ++i)
        if (record != nullptr) in.push_back(std::move(record));
    // Up to 4096 records all stay; of 4097 only the newest 2 do.
    if (in.size() <= overload) return;
    const auto newer = in.begin() + forgotten;
    for (auto old = in.begin(); old != newer; ++old) {
        (*old)->pending = false;
        dropped.push_back(std::move(*old));
    }
    in.erase(in.begin(), newer);
}

void push(std::vector<CommandRecord>& out, CommandRing& ring, std::vector<CommandRecord>& dropped) noexcept {
    for (CommandRecord& record : out)
        if (record != nullptr && (!record->pending || !ring.push(record))) dropped.push_back(std::move(record));
    out.clear();
}

}  // namespace tovex

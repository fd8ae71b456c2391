/*
 * Carries commands from a sender to whoever collects them, in records from a fixed pool or from
 * the heap. take pops from the engine's own list and refills it from the shared one, onto which
 * giveBack pushes through the deleter of a record. post passes a command on to the next queue if
 * there is one, otherwise it queues a record until fill_all_posts collects it.
 */
#include "engine/chain/command.h"

namespace tovex {

struct CommandPool::Slot : COMMAND_POST {
    Slot* next = nullptr;
};

CommandPool::CommandPool(int recordCount) : count(recordCount), slots(new Slot[static_cast<std::size_t>(recordCount)]) {
    for (int i = count; --i >= 0;) {
        slots[static_cast<std::size_t>(i)].next = waiting;
        waiting = &slots[static_cast<std::size_t>(i)];
    }
}

CommandPool::~CommandPool() = default;

CommandRecord CommandPool::take() noexcept {
    // Only the engine takes, and it takes the whole list at once: no other thread can see a slot leave and come back.
    if (waiting == nullptr) waiting = returned.exchange(nullptr, std::memory_order_acquire);
    if (waiting == nullptr) return {};
    Slot* slot = std::exchange(waiting, waiting->next);
    ++taken;
    return { slot, CommandReturn{ this } };
}

void CommandPool::giveBack(COMMAND_POST* record) noexcept {
    *record = {};
    Slot* slot = static_cast<Slot*>(record);
    slot->next = returned.load(std::memory_order_relaxed);
    // A failed exchange writes the current head into slot->next, so the loop needs no body. The
    // release pairs with the acquire in take, which makes the emptied record and its link visible
    // to the engine.
    while (!returned.compare_exchange_weak(slot->next, slot, std::memory_order_release, std::memory_order_relaxed)) {
    }
    home.fetch_add(1, std::memory_order_relaxed);
}

void CommandReturn::operator()(COMMAND_POST* record) const noexcept {
    if (pool != nullptr)
        pool->giveBack(record);
    else
        delete record;
}

void POST_COMMAND::usePool(CommandPool* poolOfTheEngine) {
    pool = poolOfTheEngine;
    if (pool != nullptr) queue.reserve(static_cast<std::size_t>(pool->size()));
}

void POST_COMMAND::post(COMMAND_POST command) {
    if (next != nullptr) return next->post(std::move(command));
    if (pool == nullptr) {
        queue.push_back(makeRecord(std::move(command)));
    } else {
        CommandRecord record = pool->take();
        if (record == nullptr) return;
        *record = std::move(command);
        queue.push_back(std::move(record));
    }
    commandWaits();
}

void POST_COMMAND::fill_all_posts(std::vector<CommandRecord>& out) {
    for (CommandRecord& record : queue)
        if (isCommandCode(record->code)) out.push_back(std::move(record));
    queue.clear();
}

}  // namespace tovex

/*
 * Checks how messages travel from POST_COMMAND through fill_all_posts to a receiver, and who frees
 * what they carry. The engine's side draws its records from a CommandPool of fixed size, while the
 * editor's side is used without one. Probes count the living payloads, and allocationsIn shows
 * that the engine's side takes no memory.
 */
#include "engine/chain/command.h"
#include "tests/support/allocations.h"

#include <gtest/gtest.h>

#include <thread>

namespace tovex {
namespace {

struct Message {
    static constexpr int code = firstCommandCode;
    int number;
};
// Its code is just below the first valid one, so it can't be taken for a Message.
struct Unknown {
    static constexpr int code = firstCommandCode - 1;
};

struct Probe {
    explicit Probe(int& counter) : alive(counter) { ++alive; }
    ~Probe() { --alive; }
    int& alive;
};

TEST(Command, FreesWhatItCarriesWhereverItIsDropped) {
    // Declared outside the block, since probes still count down while the pool and the posts are
    // destroyed.
    int alive = 0;
    const auto carrying = [&] { return COMMAND_POST(Message{}, CommandPayload(std::make_unique<Probe>(alive))); };
    {
        CommandPool pool(1);
        POST_COMMAND engine, editor;
        engine.usePool(&pool);
        engine.post(carrying());
        engine.post(carrying());  // the pool is empty
        // The second record was refused and its probe freed at once, so one is left and not two.
        EXPECT_EQ(alive, 1);
        editor.post(carrying());
        editor.post({ Unknown{}, CommandPayload(std::make_unique<Probe>(alive)) });

        std::vector<CommandRecord> collected;
        engine.fill_all_posts(collected);
        editor.fill_all_posts(collected);
        // One from the engine and one from the editor. The Unknown isn't delivered.
        ASSERT_EQ(collected.size(), 2u);
        EXPECT_EQ(collected[0]->as<Unknown>(), nullptr) << "another message is not misread";
        EXPECT_EQ(collected[0]->payload.get<int>(), nullptr) << "nor a payload of another type";
        // The taken pointer is a temporary and frees its probe at the end of this line, which
        // leaves only the probe in the editor's record.
        EXPECT_NE(collected[0]->payload.take<Probe>(), nullptr);
        EXPECT_EQ(alive, 1);
        editor.post(carrying());  // never collected
    }
    EXPECT_EQ(alive, 0);
}

TEST(Command, CutsLongTextsBetweenCharacters) {
    CommandText text;
    text.setShort(std::string(126, 'x') + "\u00e9");  // two bytes, only one of which would fit
    EXPECT_EQ(std::string(text.c_str()), std::string(126, 'x'));
    text.set(std::string(300, 'y'));
    EXPECT_EQ(std::string(text.c_str()).size(), 300u);
    // A shorter text must fully replace the long one, with nothing of it left behind.
    text.set("short again");
    EXPECT_STREQ(text.c_str(), "short again");
}

TEST(Command, PoolServesTheEngineWhileAnotherThreadReturnsRecords) {
    CommandPool pool(16);
    POST_COMMAND engine;
    engine.usePool(&pool);
    std::vector<CommandRecord> sent;
    // Reserved in advance, or the growing vector would be counted as an allocation of the engine.
    sent.reserve(16);
    int delivered = 0;
    for (int round = 0; round < 200; ++round) {
        std::int64_t allocations = allocationsIn([&] {
            // Four more than the pool holds, so 16 are delivered each round, provided that all
            // records came back from the last one.
            for (int i = 0; i < 20; ++i) engine.post(Message{ i });
            engine.fill_all_posts(sent);
        });
        EXPECT_EQ(allocations, 0);
        delivered += static_cast<int>(sent.size());
        std::vector<CommandRecord> travelling = std::exchange(sent, {});
        sent.reserve(16);
        std::thread editor([records = std::move(travelling)]() mutable { records.clear(); });
        // Takes records while the other thread may still be returning some. How many get through
        // depends on timing, so they aren't counted.
        for (int i = 0; i < 4; ++i) engine.post(Message{});
        engine.fill_all_posts(sent);
        sent.clear();
        // After this, every record is back in the pool for the next round.
        editor.join();
    }
    EXPECT_EQ(delivered, 200 * 16) << "every record returns to the pool";
}

}  // namespace
}  // namespace tovex

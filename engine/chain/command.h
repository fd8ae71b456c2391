// Editor and engine never touch each other's objects: every edit, answer and display value travels as one command
// record.
#pragma once

#include <atomic>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <memory>
#include <new>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

namespace tovex {

/// An object that a record owns, together with the function that frees it. So a record that is dropped on the way leaks
/// nothing, whatever it carries.
class CommandPayload {
public:
    CommandPayload() = default;
    template <typename Object>
    explicit CommandPayload(std::unique_ptr<Object> owned) noexcept
        : object(owned.release()), release(object != nullptr ? &destroy<Object> : nullptr) {}
    CommandPayload(CommandPayload&& other) noexcept
        : object(std::exchange(other.object, nullptr)), release(std::exchange(other.release, nullptr)) {}
    CommandPayload& operator=(CommandPayload&& other) noexcept {
        std::swap(object, other.object);
        std::swap(release, other.release);
        return *this;
    }
    ~CommandPayload() {
        if (object != nullptr) release(object);
    }

    explicit operator bool() const noexcept { return object != nullptr; }
    /// The object if it is of this type, or null: a command with the wrong payload is ignored, not misread.
    template <typename Object>
    Object* get() const noexcept {
        return release == &destroy<Object> ? static_cast<Object*>(object) : nullptr;
    }
    template <typename Object>
    std::unique_ptr<Object> take() noexcept {
        std::unique_ptr<Object> owned(get<Object>());
        if (owned != nullptr) {
            object = nullptr;
            release = nullptr;
        }
        return owned;
    }

private:
    template <typename Object>
    static void destroy(void* pointer) {
        delete static_cast<Object*>(pointer);
    }

    void* object = nullptr;
    void (*release)(void*) = nullptr;
};

/// The text of a record. Up to 127 bytes are stored in the record itself, so that the audio thread can send them; other
/// threads may attach a text of any length, such as a path or the name of a preset.
class CommandText {
public:
    CommandText() = default;
    explicit CommandText(std::string_view text) { set(text); }

    void set(std::string_view text) {  // [outside] any length
        if (text.size() < sizeof inlineText) return setShort(text);
        longText = std::make_unique<char[]>(text.size() + 1);
        std::memcpy(longText.get(), text.data(), text.size());
    }
    void setShort(std::string_view text) noexcept {  // [any] cut to 127 bytes, never inside a character
        std::size_t length = std::min(text.size(), sizeof inlineText - 1);
        while (length < text.size() && length > 0 && (static_cast<unsigned char>(text[length]) & 0xC0u) == 0x80u)
            --length;
        std::memcpy(inlineText, text.data(), length);
        inlineText[length] = 0;
        longText.reset();
    }
    const char* c_str() const noexcept { return longText != nullptr ? longText.get() : inlineText; }
    bool isEmpty() const noexcept { return c_str()[0] == 0; }
    bool ownsMemory() const noexcept { return longText != nullptr; }

private:
    char inlineText[128] = {};
    std::unique_ptr<char[]> longText;
};

/// A message is a small plain struct that names what it carries. Its static member `code` is the number under which it
/// travels: 502 to 578 to the editor (namespace `report`), 1002 to 1089 to the engine (namespace `command`).
template <typename Message>
concept CommandMessage = std::is_trivially_copyable_v<Message> && requires {
    { Message::code } -> std::convertible_to<int>;
};

/// One message on its way, with the text and the object that go with it. All records have the same size.
struct COMMAND_POST {
    COMMAND_POST() = default;
    template <CommandMessage Message>
    COMMAND_POST(const Message& message, CommandText itsText = {}, CommandPayload itsPayload = {})
    noexcept : code(Message::code), payload(std::move(itsPayload)), text(std::move(itsText)) {
        static_assert(sizeof(Message) <= sizeof fields && alignof(Message) <= fieldAlignment,
                      "what is large travels as payload");
        ::new (static_cast<void*>(fields)) Message(message);
    }
    template <CommandMessage Message>
    COMMAND_POST(const Message& message, CommandPayload itsPayload)
    noexcept : COMMAND_POST(message, CommandText(), std::move(itsPayload)) {}

    /// The message if it is this one, or null.
    template <CommandMessage Message>
    Message* as() noexcept {
        return code == Message::code ? std::launder(reinterpret_cast<Message*>(fields)) : nullptr;
    }
    template <CommandMessage Message>
    const Message* as() const noexcept {
        return const_cast<COMMAND_POST*>(this)->as<Message>();
    }
    bool ownsMemory() const noexcept { return payload || text.ownsMemory(); }

    int code = 0;
    bool pending = true;  // cleared once the record has been handled
    CommandPayload payload{};
    CommandText text{};

private:
    static constexpr std::size_t fieldAlignment = 8;
    alignas(fieldAlignment) std::byte fields[96] = {};
};

inline constexpr int firstCommandCode = 502, lastCommandCode = 1089;
constexpr bool isCommandCode(int code) noexcept {
    return code >= firstCommandCode && code <= lastCommandCode;
}

class CommandPool;

/// Frees a record: back to the pool it came from, or from the heap. What the record carries is freed by the thread that
/// drops it, so the audio thread passes on records with a payload instead of dropping them.
struct CommandReturn {
    CommandPool* pool = nullptr;
    void operator()(COMMAND_POST* record) const noexcept;
};
using CommandRecord = std::unique_ptr<COMMAND_POST, CommandReturn>;
/// [outside] A record with memory of its own.
inline CommandRecord makeRecord(COMMAND_POST content) {
    return CommandRecord(new COMMAND_POST(std::move(content)), CommandReturn{});
}

/// The engine's supply of records: the audio thread neither allocates nor frees one. The pool must outlive its records.
class CommandPool {
public:
    explicit CommandPool(int recordCount);
    ~CommandPool();
    /// [audio] Empty when all records are on their way.
    CommandRecord take() noexcept;
    int size() const noexcept { return count; }
    /// Records on their way. [audio]
    int inUse() const noexcept { return static_cast<int>(taken - home.load(std::memory_order_relaxed)); }

private:
    friend struct CommandReturn;
    struct Slot;
    void giveBack(COMMAND_POST* record) noexcept;  // [any thread]

    int count;
    std::unique_ptr<Slot[]> slots;
    Slot* waiting = nullptr;                 // the engine's own list
    std::uint32_t taken = 0;                 // so far
    std::atomic<std::uint32_t> home{ 0 };    // how many of those have been returned
    std::atomic<Slot*> returned{ nullptr };  // returned since `waiting` was last refilled
};

/// Base of everything that sends commands. The records wait here until the command channel collects them.
class POST_COMMAND {
public:
    POST_COMMAND() = default;
    virtual ~POST_COMMAND() = default;
    POST_COMMAND(const POST_COMMAND&) = delete;
    POST_COMMAND& operator=(const POST_COMMAND&) = delete;

    /// With a pool, records are taken from it and posting never allocates; an empty pool drops the command.
    void usePool(CommandPool* poolOfTheEngine);
    void post(COMMAND_POST command);
    /// From now on everything that is posted here enters that queue, so that several panels' commands keep their order.
    void forwardTo(POST_COMMAND& other) noexcept { next = &other; }
    /// Appends the waiting records in the order they were posted, and empties the queue.
    void fill_all_posts(std::vector<CommandRecord>& out);

protected:
    virtual void commandWaits() {}  // called after a command has entered the queue

private:
    CommandPool* pool = nullptr;
    POST_COMMAND* next = nullptr;
    std::vector<CommandRecord> queue;
};

}  // namespace tovex

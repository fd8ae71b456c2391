// What the editor can ask of the engine: one row a command. The frame finds the row and clears the record afterwards.
#pragma once

#include "engine/chain/messages/handler.h"

#include <span>

namespace tovex {

class KELOAudioProcessor;

struct CommandRow {
    int code;
    enum Where {
        engine,   // inside the gate, on the audio thread: neither allocates nor waits
        service,  // outside, where files may be read and written
    } where;
    void (*run)(KELOAudioProcessor& processor, COMMAND_POST& command);
    /// What a command of the service does in the engine first, before it goes there.
    void (*begin)(KELOAudioProcessor& processor, COMMAND_POST& command) = nullptr;
};

template <auto run>
constexpr CommandRow inEngine() {
    return { codeHandledBy<run>, CommandRow::engine, handle<run> };
}
template <auto run>
constexpr CommandRow inService() {
    return { codeHandledBy<run>, CommandRow::service, handle<run> };
}
template <auto run, auto begin>
constexpr CommandRow inService() {
    static_assert(codeHandledBy<run> == codeHandledBy<begin>);
    return { codeHandledBy<run>, CommandRow::service, handle<run>, handle<begin> };
}

/// Null for a code that nobody listens to.
const CommandRow* findCommand(int code) noexcept;

std::span<const CommandRow> presetCommands();
std::span<const CommandRow> midiCommands();
std::span<const CommandRow> panelCommands();

}  // namespace tovex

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
        service,  // outside, where memory may be taken, and files read and written
        inOrder,  // like `engine`, but behind all earlier commands for the service thread
    } where;
    void (*run)(KELOAudioProcessor& processor, COMMAND_POST& command);
    /// What a command of the service does in the engine first, before it goes there.
    void (*begin)(KELOAudioProcessor& processor, COMMAND_POST& command) = nullptr;
};

template <auto run>
constexpr CommandRow inEngine() {
    return { codeHandledBy<run>, CommandRow::engine, handle<run> };
}
/// For edits of what commands of the service thread change too. Else a stroke on the third shape would overtake the
/// command that deletes the first, and land on the wrong one.
template <auto run>
constexpr CommandRow inEngineInOrder() {
    return { codeHandledBy<run>, CommandRow::inOrder, handle<run> };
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
std::span<const CommandRow> controlCommands();
std::span<const CommandRow> shapeEditorCommands();
std::span<const CommandRow> shapeListCommands();
std::span<const CommandRow> drawingCommands();
std::span<const CommandRow> snapshotCommands();
std::span<const CommandRow> slotCommands();
std::span<const CommandRow> gridCommands();

}  // namespace tovex

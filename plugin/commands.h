// What the editor can ask of the engine: one row per command. The caller looks up the row and clears the record
// afterwards.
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
        inOrder,  // like `engine`, but after all earlier commands for the service thread
    } where;
    void (*run)(KELOAudioProcessor& processor, COMMAND_POST& command);
    /// For a `service` command: what it does in the engine before the service thread gets it.
    void (*begin)(KELOAudioProcessor& processor, COMMAND_POST& command) = nullptr;
};

template <auto run>
constexpr CommandRow inEngine() {
    return { codeHandledBy<run>, CommandRow::engine, handle<run> };
}
/// For edits to data that service commands change as well. Otherwise a stroke on the third shape could overtake the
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

/// Null for a code without a handler.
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

/*
 * Gathers the rows of the command families into one array indexed by code, so that a lookup is a
 * range check and one access.
 */
#include "plugin/commands.h"

#include <array>

namespace tovex {
namespace {

constexpr int firstEngineCode = 1002, lastEngineCode = lastCommandCode;
using Table = std::array<const CommandRow*, lastEngineCode - firstEngineCode + 1>;

// Stores pointers to the families' rows, which must outlive the table. Code 1002 has index 0, and
// codes without a row stay null.
Table makeTable() {
    Table table{};
    for (const auto family :
         { presetCommands(), midiCommands(), panelCommands(), controlCommands(), shapeEditorCommands(),
           shapeListCommands(), drawingCommands(), snapshotCommands(), slotCommands(), gridCommands() })
        for (const CommandRow& row : family) table[static_cast<std::size_t>(row.code - firstEngineCode)] = &row;
    return table;
}

const Table commands = makeTable();  // before any audio thread exists

}  // namespace

const CommandRow* findCommand(int code) noexcept {
    return code >= firstEngineCode && code <= lastEngineCode
               ? commands[static_cast<std::size_t>(code - firstEngineCode)]
               : nullptr;
}

}  // namespace tovex

// Commands of the grid editor. Any integer that the window sends as a code is turned into a valid one here.

#include "engine/chain/messages/grid_messages.h"
#include "engine/shapes/grid_codes.h"
#include "engine/shapes/morph_optimizer.h"
#include "plugin/commands.h"
#include "plugin/plugin_processor.h"
#include "plugin/shape_lists.h"

namespace tovex {
namespace {

using Processor = KELOAudioProcessor;

// Works on its own copy of the array, so the codes inside the const command stay as they were
// sent.
std::array<int, 3> normalised(std::array<int, 3> codes) noexcept {
    for (int& code : codes) code = grid::normalised(code);
    return codes;
}

// Limits a level to the range from grid::style to grid::random, so a level outside it ends up at
// the nearer end instead of being refused.
int levelOf(int level) noexcept {
    return std::clamp<int>(level, grid::style, grid::random);
}

/// The session that a command belongs to; null if the grid editor isn't at work on that generator.
GridSession* sessionOf(Processor& processor, const SG_ID& generator) {
    return processor.grid_session.isOn(generator) ? &processor.grid_session : nullptr;
}

// Beginning needs no running session on this generator, so it bypasses sessionOf. Ending goes
// through it: a late request to end the work on one generator can't finish a session that has
// moved on to another.
void startOrEnd(Processor& processor, const command::StartGrid& command) {
    if (command.isOn)
        processor.grid_session.begin(command.generator, command.adds);
    else if (auto* const session = sessionOf(processor, command.generator))
        session->finish(command.isCancelled, command.isOptimized);
}

// Like the other functions that use sessionOf, this does nothing if the session is on another
// generator or on none. Level and code are corrected before the session sees them.
void choose(Processor& processor, const command::ChooseGridCode& command) {
    if (auto* const session = sessionOf(processor, command.generator))
        session->choose(levelOf(command.level), grid::normalised(command.gridCode));
}

void adaptRate(Processor& processor, const command::AdaptGridRate& command) {
    if (auto* const session = sessionOf(processor, command.generator)) session->adaptRate();
}

// Goes straight to grid_session without sessionOf, so the recalled codes reach it even if it isn't
// at work on this generator. The session gets the generator's id for that reason.
void recall(Processor& processor, const command::RecallGrid& command) {
    processor.grid_session.recall(
        command.generator, { .codes = normalised(command.codes), .level = levelOf(command.level) }, command.adds);
}

void addMorph(Processor& processor, const command::AddGridMorph& command) {
    if (auto* const session = sessionOf(processor, command.generator))
        session->add(levelOf(command.level), grid::normalised(command.gridCode));
}

void preview(Processor& processor, const command::PreviewGridCode& command) {
    if (auto* const session = sessionOf(processor, command.generator))
        session->preview(levelOf(command.level), grid::normalised(command.gridCode), command.isCell);
}

void back(Processor& processor, const command::StepGridBack& command) {
    if (auto* const session = sessionOf(processor, command.generator)) session->back();
}

// Only the level is corrected here; the number of hives is passed on as it came, so stepHive of
// the session has to cope with any value.
void stepHive(Processor& processor, const command::StepGridHive& command) {
    if (auto* const session = sessionOf(processor, command.generator))
        session->stepHive(levelOf(command.level), command.hives);
}

// The random codes come with the command and are not drawn here. The level is fixed to
// grid::random; otherwise this is the same step as setCodes.
void randomize(Processor& processor, const command::RandomizeGrid& command) {
    if (auto* const session = sessionOf(processor, command.generator))
        session->setCodes({ .codes = normalised(command.codes), .level = grid::random });
}

void setCodes(Processor& processor, const command::SetGridCodes& command) {
    if (auto* const session = sessionOf(processor, command.generator))
        session->setCodes({ .codes = normalised(command.codes), .level = levelOf(command.level) });
}

// --- Morphs, whether drawn or generated

void optimize(Processor& processor, const command::OptimizeMorphs& command) {
    // A morph needs two shapes, so a shorter list is refused by returning false. The curves object
    // is working space for this one call, and command.all is handed through to optimizeMorphs.
    changeShapes(processor, command.generator, [&](ShapeEdit& edit) {
        if (edit.shapes.size() < 2) return false;
        fast_Bezier curves;
        optimizeMorphs(edit.shapes, command.all, &curves);
        return true;
    });
}

// Follows the same pattern as optimize, including the refusal of fewer than two shapes, but needs
// no working space. Neither asks for a grid session, so both also work on morphs drawn by hand.
void simplify(Processor& processor, const command::SimplifyMorphs& command) {
    changeShapes(processor, command.generator, [&](ShapeEdit& edit) {
        if (edit.shapes.size() < 2) return false;
        simplifyFlatShapes(edit.shapes);
        return true;
    });
}

constexpr CommandRow rows[] = {
    inService<optimize>(),  inService<simplify>(), inService<startOrEnd>(), inService<choose>(),
    inService<adaptRate>(), inService<recall>(),   inService<addMorph>(),   inService<preview>(),
    inService<back>(),      inService<stepHive>(), inService<randomize>(),  inService<setCodes>(),
};

}  // namespace

// The span points into the constexpr table above, which lives as long as the program, so callers
// may keep it.
std::span<const CommandRow> gridCommands() {
    return rows;
}

}  // namespace tovex

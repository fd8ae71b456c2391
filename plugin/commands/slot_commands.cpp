// Adds and removes the generators that feed the input slots of another one.

#include "engine/chain/messages/shape_messages.h"
#include "engine/chain/units.h"
#include "engine/dsp/toolbox/text.h"
#include "engine/effects/unit_ids.h"
#include "engine/shapes/sg_looks.h"
#include "engine/shapes/value_operations.h"
#include "plugin/commands.h"
#include "plugin/plugin_processor.h"

#include <algorithm>

namespace tovex {
namespace {

using Processor = KELOAudioProcessor;
using Op = ValueOperation;

/// How a new generator looks. Its place is relative to the generator that it feeds: to the left (-) or right of it.
struct Feeder {
    // nameOf puts it before the parent's name. The slot named other has its caption worked out
    // from the parent's operation instead.
    const char* caption;
    // `place` counts in knob widths. -1 is one width left of the parent's left edge, 0 starts at
    // its right edge, and 1 leaves a gap of one width there.
    int unit, place;
};
// Markers in the unit column for units that depend on the parent's settings. unitOf tests for them
// before it takes the number as a real unit, so no real unit may share their values.
constexpr int parentsUnit = -1, byRate = -2, byOperation = -3;

// clang-format off
constexpr Feeder feeders[InputSlot::count] = {
    { "In", parentsUnit, -2 }, { "Slide Up", unit::seconds8, 0 }, { "Slide Down", unit::seconds8, 1 },
    { "Inertia", unit::percent, 2 }, { "MORPH", unit::percent, -1 }, { "LFO Rate", byRate, -2 },
    { "Sync", unit::rateSync, -3 }, { "LFO Rec", unit::instantRecord, 0 }, { "LFO Range", unit::percent, 1 },
    { "LFO Offset", unit::percent, 2 }, { "A", unit::seconds8, 0 }, { "D", unit::seconds8, 1 },
    { "S", unit::decibels, 2 }, { "R", unit::seconds8, 3 }, { "Trig", unit::onOff, 4 },
    { "", byOperation, 4 }, { "Proc", unit::process, 3 }, { "Mixer", byOperation, 5 },
};
// clang-format on

int unitOfOther(const SG_Settings& parent) noexcept {
    // The process slot holds a control position, which has to be turned into an operation before
    // it can be compared.
    const int operation = operationAt(parent.SGC_GUI_FOLLOW_OUT[InputSlot::process]);
    // These take the parent's own unit. They have to leave before the lookup, which would give
    // them percent.
    if (operation == Op::thru || operation == Op::delay || operation >= Op::firstUnused) return parent.SG_UNIT;
    struct Row {
        int operation, unit;
    };
    constexpr Row rows[] = {
        { Op::plus05, unit::bipolarPercent },
        { Op::minus05, unit::bipolarPercent },
        { Op::timesBi2, unit::bipolarPercent },
        { Op::lfoBi, unit::bipolarPercent },
        { Op::lfoBiPercent, unit::bipolarPercent },
        { Op::plusMinus1, unit::bipolarPercent },
        { Op::input, unit::decibels },
        { Op::inputLevel, unit::decibels },
        { Op::subInput, unit::decibels },
        { Op::subLevel, unit::decibels },
        { Op::quantTrigger, unit::decibels },
        { Op::dryWet, unit::mix },
        { Op::times100, unit::times100 },
        { Op::times10, unit::times10 },
        { Op::divide16, unit::times16 },
        { Op::chaos, unit::chaos100 },
        { Op::noteNumber, unit::note },
    };
    const auto row =
        std::find_if(std::begin(rows), std::end(rows), [&](const Row& r) { return r.operation == operation; });
    // An operation without a row gets percent, so the table needs rows only for those that differ.
    return row != std::end(rows) ? row->unit : unit::percent;
}

int unitOfMixer(const SG_Settings& parent) noexcept {
    const int operation = operationAt(parent.SGC_GUI_FOLLOW_OUT[InputSlot::process]);
    if (operation == Op::squareCrossfade) return unit::squareCrossfade;
    // Dry/wet counts in both lookups: the other input is then shown in unit::mix, and the mixer in
    // unit::crossfade.
    return operation == Op::crossfade || operation == Op::dryWet ? unit::crossfade : unit::bipolarPercent;
}

int unitOf(int slot, const SG_Settings& parent) noexcept {
    const int unit = feeders[slot].unit;
    // The last branch takes every slot marked byOperation except the other input, so a further row
    // with that marker would get the mixer's unit.
    return unit == parentsUnit        ? parent.SG_UNIT
           : unit == byRate           ? UNIT_of_sync(parent.SG_SYNC, unit::percent)
           : unit != byOperation      ? unit
           : slot == InputSlot::other ? unitOfOther(parent)
                                      : unitOfMixer(parent);
}

// The caption of a slot and the parent's name are joined by a colon: "LFO Rate" on a generator
// called Wobble gives "LFO Rate:Wobble".
juce::String nameOf(int slot, const SG& generator) {
    const SG_Settings& parent = generator.settings;
    juce::String name = feeders[slot].caption;
    if (slot == InputSlot::other)
        UNIT_get_LABEL(false, name, unit::process, parent.SGC_GUI_FOLLOW_OUT[InputSlot::process]);
    return name + ":" + juce::String::fromUTF8(generator.looks->SG_NAME);
}

/// `width` is that of a knob at this level.
float placeOf(int slot, const SG_Looks& parent, float width) noexcept {
    const int place = feeders[slot].place;
    float x = parent.SG_GUI_X;
    // Clamped after each step, so a feeder near the left edge stops there: from 0.1 with a width
    // of 0.08, two steps lead to 0.02 and then to 0.
    for (int i = 0; i < -place; ++i) x = std::clamp(x - width, 0.0f, 1.0f);
    // To the right, the parent's width is added first: X 0.5, W 0.1, a knob width of 0.1 and place
    // 1 give 0.7.
    return place < 0 ? x : x + parent.SG_GUI_W + width * static_cast<float>(place);
}

// Works from a copy of the parent and touches nothing live, so feedSlot can call it before it
// visits the gate.
std::unique_ptr<SG> makeFeeder(int slot, const SG& generator, float levelProportion) {
    const SG_Settings& parent = generator.settings;
    auto feeder = std::make_unique<SG>();
    SG_Settings& s = feeder->settings;
    SG_Looks& looks = *feeder->looks;
    // This brings the parent's level, where the feeder has to be as well, since a link stores no
    // more than an index. The index copied along with it is replaced in feedSlot.
    static_cast<SG_ID&>(s) = parent;
    kqv::toolbox::txt::utf8::strncpy_0(looks.SG_NAME, nameOf(slot, generator).toRawUTF8(), sizeof looks.SG_NAME);
    s.SG_MODE = SgMode::follow;
    looks.SG_GUI_Y = generator.looks->SG_GUI_Y, looks.SG_GUI_H = generator.looks->SG_GUI_H;
    // The height is the parent's but the width is not, so a wide parent still gets a feeder of
    // knob width. placeOf needs this width in the next step.
    looks.SG_GUI_W = generator.looks->SG_GUI_H / levelProportion;
    looks.SG_GUI_X = placeOf(slot, *generator.looks, looks.SG_GUI_W);
    s.SG_UNIT = unitOf(slot, parent);
    s.SG_SYNC = parent.SG_SYNC;
    const auto i = static_cast<std::size_t>(slot);
    s.SG_GUI_POS_DEFAULT = initialSlotValues[i];
    // The feeder takes over the positions that the slot has now, not its default, so feeding a
    // slot doesn't make its value jump back to the initial one.
    s.SG_GUI_POS_CURRENT_IN = parent.SGC_GUI_CURRENT_IN[i];
    s.SG_GUI_POS_CURRENT_OUT = parent.SGC_GUI_CURRENT_OUT[i];
    s.SG_GUI_POS_FOLLOW_OUT = parent.SGC_GUI_FOLLOW_OUT[i];
    return feeder;
}

// Gives the lowest index that is not in use at this level; other levels don't count. With 0, 1 and
// 3 taken it returns 2.
int freeIndex(const GeneratorList& generators, int level) noexcept {
    const auto isTaken = [&](int index) {
        return std::any_of(generators.begin(), generators.end(), [&](const auto& generator) {
            return generator->settings.ID_LV == level && generator->settings.ID_SG == index;
        });
    };
    int index = 0;
    while (isTaken(index)) ++index;
    return index;
}

void feedSlot(Processor& processor, const command::FeedSlot& command) {
    // The slot indexes several arrays below, so a number out of range has to be dropped first.
    if (command.slot < 0 || command.slot >= InputSlot::count) return;
    const auto parent = processor.copyOf(command.generator).sg;
    if (parent == nullptr) return;
    Engine_FX_Chain& chain = processor.fx_chain;
    const int level = parent->settings.ID_LV;
    // From here on a null feeder means that the slot is to be released.
    auto feeder = command.isFed ? makeFeeder(command.slot, *parent, chain.levels[level].WH_P) : nullptr;
    {
        const EngineGate::Visit visit(processor.gate);
        SG_Settings& s = chain.get_modulator(command.generator)->settings;  // only this thread changes the structure
        int& link = s.SGC_P[static_cast<std::size_t>(command.slot)];
        if (feeder != nullptr) {
            // The link and the feeder's own index must be equal, or the slot would point to
            // another generator. If the slot was fed before, this replaces the old link.
            link = feeder->settings.ID_SG = freeIndex(chain.SGCHAIN, level);
            chain.SGCHAIN.push_back(std::move(feeder));
        } else {
            // The rebuild removes generators that no longer feed anything. One that also feeds others stays.
            link = -1;
            // The morph slot of an LFO has a second connection, which has to be cut too. In other
            // slots and modes these two fields stay as they are.
            if (command.slot == InputSlot::morph && s.SG_MODE == SgMode::lfo)
                s.CONNECTED_TO_PARENT_SG = s.CONNECTED_TO_PARENT_LV = -1;
        }
        processor.noteEdit();
    }
    processor.rebuildStructure();
}

constexpr CommandRow rows[] = { inService<feedSlot>() };

}  // namespace

// The span points to a static table, so it stays valid after the return.
std::span<const CommandRow> slotCommands() {
    return rows;
}

}  // namespace tovex

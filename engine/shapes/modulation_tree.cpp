/*
 * Turns the links stored in the generators' settings into nodes that point at what they read, and
 * runs those nodes slice by slice. The roots are added first; link() walks down from them and
 * makes one node for each generator it reaches. Then prepare() lets the roots list the nodes and
 * picks out those that need computing, and process() starts the roots among these. New links empty
 * both lists, so nothing is computed after link() until prepare() has run.
 */
#include "engine/shapes/modulation_tree.h"

#include "engine/shapes/sg_looks.h"
#include "engine/shapes/value_operations.h"

#include <juce_core/juce_core.h>

#include <algorithm>
#include <unordered_map>

namespace tovex {
namespace {

struct HashOfAddress {
    std::size_t operator()(const SG_ID& id) const noexcept {
        // Each part multiplies what came before, so their order counts: 0, 0, 1, 5 gives 1000008,
        // but 0, 0, 5, 1 gives 5000016.
        std::size_t hash = 0;
        for (int part : { id.ID_RK, id.ID_LV, id.ID_FX, id.ID_SG })
            hash = hash * 1000003u + static_cast<std::size_t>(part);
        return hash;
    }
};

/// Nodes that move lie side by side, as their generators do.
std::unique_ptr<SG_Processor> makeNode(SG* generator, fast_Bezier* curves) {
    if (!generator->settings.moves) return std::make_unique<SG_Processor>(generator, curves);
    return std::unique_ptr<SG_Processor>(new (SG_Processor::everySlice) SG_Processor(generator, curves));
}

/// Looked up here once, because the audio thread touches no text.
void readLabelTag(SG& generator) {
    generator.settings.read_ahead_label =
        juce::String::fromUTF8(generator.looks->SG_FINAL_LABEL).contains(juce::translate(":READAHEAD:"));
}

}  // namespace

/// Walks from the roots to everything that feeds them. Each generator gets one node, however many it feeds.
class ModulationTree::Linker {
public:
    Linker(ModulationTree& owner, std::span<const std::unique_ptr<SG>> generators, std::span<const int> colours)
        : tree(owner), levelColour(colours) {
        for (const auto& generator : generators) byAddress.try_emplace(generator->settings, generator.get());
    }

    void linkBelow(SG_Processor& node) {
        SG_Settings& settings = node.sg->settings;
        readLabelTag(*node.sg);
        node.follow_target =
            find({ 0, settings.CONNECTED_TO_CHILD_GUI_FOLLOW_LV, 0, settings.CONNECTED_TO_CHILD_GUI_FOLLOW_SG });

        if (settings.CONNECTED_TO_PARENT_SG != -1) {
            node.upstream =
                feeding(node, { settings.ID_RK, settings.CONNECTED_TO_PARENT_LV, 0, settings.CONNECTED_TO_PARENT_SG });
            if (node.upstream != nullptr) settings.resync = true;
        }
        if (settings.ID_LV < 0) return;  // effect parameters have no slots
        for (int slot = 0; slot < InputSlot::count; ++slot)
            if (settings.SGC_P[slot] != -1)
                node.feed(slot,
                          feeding(node, { settings.ID_RK, settings.ID_LV, settings.ID_FX, settings.SGC_P[slot] }));
    }

private:
    struct Known {
        SG_Processor* node = nullptr;
        bool isComplete = false;  // false while the walk is still below it
    };

    SG* find(const SG_ID& address) const {
        const auto found = byAddress.find(address);
        return found == byAddress.end() ? nullptr : found->second;
    }

    // Gives null for an address without a generator, for the reader itself, and for a source still
    // being walked. If A reads B and B reads A, A's entry is incomplete when B asks for it, so
    // that second link is dropped and the recursion ends.
    SG_Processor* feeding(SG_Processor& reader, const SG_ID& address) {
        SG* const source = find(address);
        if (source == nullptr || source == reader.sg) return nullptr;
        // The reference outlasts the recursion below, though that adds entries: an unordered_map
        // may rehash but does not move its elements.
        Known& known = nodes[source];
        if (known.node == nullptr) {
            known.node = tree.SG_PROC_CHAIN.emplace_back(makeNode(source, tree.curves)).get();
            linkBelow(*known.node);
            known.isComplete = true;
        } else if (!known.isComplete) {
            return nullptr;  // the reader feeds this generator already
        }
        // With several readers, the last one linked becomes the owner. For process() it matters
        // that this is not null, which tells these nodes from roots.
        known.node->owner = &reader;
        takeLevelColour(*reader.sg);
        return known.node;
    }

    // Colours the reader, not the source, by the level of its parent if it names one, otherwise by
    // its own. A level outside the list gives colour 0.
    void takeLevelColour(SG& generator) const {
        const SG_Settings& settings = generator.settings;
        const int level = settings.CONNECTED_TO_PARENT_SG != -1 ? settings.CONNECTED_TO_PARENT_LV : settings.ID_LV;
        const bool isKnown = level >= 0 && static_cast<std::size_t>(level) < levelColour.size();
        generator.looks->SG_COLOR_DEFAULT = isKnown ? levelColour[level] : 0;
    }

    ModulationTree& tree;
    std::span<const int> levelColour;
    std::unordered_map<SG_ID, SG*, HashOfAddress> byAddress;  // the first of each address
    std::unordered_map<const SG*, Known> nodes;
};

ModulationTree::ModulationTree(fast_Bezier* curvesOfAudioThread) : curves(curvesOfAudioThread) {}
ModulationTree::~ModulationTree() = default;

SG_Processor* ModulationTree::addRoot(SG* parameter) {
    return SG_PROC_ROOTS.emplace_back(makeNode(parameter, curves)).get();
}

void ModulationTree::link(std::span<const std::unique_ptr<SG>> generators, std::span<const int> level_colour,
                          const SG_ID& edited) {
    // The constants' owner points into the chain, and opening the slots at the end of this method
    // looks there first. Forgetting them before the chain is cleared keeps it from following a
    // node that is gone.
    PROCESSOR_SGS.fill(nullptr);
    SG_PROC_CHAIN.clear();
    Linker linker(*this, generators, level_colour);
    for (auto& root : SG_PROC_ROOTS) linker.linkBelow(*root);
    SG_PROC_ORDER.clear();
    awake.clear();
    SG_PROC_ORDER.reserve(SG_PROC_ROOTS.size() + SG_PROC_CHAIN.size());
    awake.reserve(SG_PROC_ORDER.capacity());
    provideDelayMemory();
    SG_Process_Store_Value_To_Fake(edited);
}

/// Delays need more memory than the audio thread may ask for. One buffer more than are in use is kept ready for the
/// next delay that the player chooses.
void ModulationTree::provideDelayMemory() {
    std::size_t wanted = 1;
    for (auto& node : SG_PROC_CHAIN) {
        const SG_Settings& settings = node->sg->settings;
        // A process slot that is fed may arrive at the delay by itself, so it counts whatever its
        // stored value. With two such nodes, three buffers are wanted; the list grows to that and
        // is not cut when fewer are needed.
        const bool canDelay = node->slot_node[InputSlot::process] != nullptr ||
                              operationAt(settings.SGC_GUI_CURRENT_IN[InputSlot::process]) == ValueOperation::delay;
        if (canDelay) ++wanted;
        node->delay_store = &delayStore;
    }
    while (delayStore.size() < wanted) delayStore.push_back(std::make_unique<float[]>(delayCapacity));
}

void ModulationTree::prepare(const SlicePrep& prep) noexcept {
    SG_PROC_ORDER.clear();
    for (auto& root : SG_PROC_ROOTS) root->SG_Process_node_Pre_Process_Init(SG_PROC_ORDER, prep);
    findAwake();
}

/// Most of an instrument is at rest. Not even looking at it leaves the cache free for the sound.
void ModulationTree::findAwake() noexcept {
    awake.clear();
    std::copy_if(SG_PROC_ORDER.begin(), SG_PROC_ORDER.end(), std::back_inserter(awake),
                 [](const SG_Processor* node) { return node->needs_process; });
    isAwakeNew = true;
}

void ModulationTree::process(const SliceRun& run) noexcept {
    // All flags are cleared before the first root starts. In a single loop, a node computed for
    // one root could lose its mark before another root reads it.
    for (SG_Processor* node : awake) node->done_this_slice = false;
    for (SG_Processor* node : awake)
        if (node->owner == nullptr) node->SG_Process_node_Process(run);  // a root; it asks for what it reads
}

void ModulationTree::wakeAll() noexcept {
    for (SG_Processor* node : SG_PROC_ORDER) {
        // Plain parameters stay at rest even now. Right after link() the order is still empty, so
        // this wakes nothing and prepare() has to follow.
        node->needs_process = !node->isPlainParameter();
        node->slots_move = true;
    }
    findAwake();
}

// Looks through the chain alone, so roots cannot be opened for editing. ID_FX takes no part in the
// comparison.
SG_Processor* ModulationTree::find(const SG_ID& id) const noexcept {
    for (auto& node : SG_PROC_CHAIN) {
        const SG_Settings& settings = node->sg->settings;
        if (settings.ID_SG == id.ID_SG && settings.ID_LV == id.ID_LV && settings.ID_RK == id.ID_RK) return node.get();
    }
    return nullptr;
}

void ModulationTree::SG_Process_Store_Value_To_Fake(const SG_ID& id) noexcept {
    // One generator is open at a time. The one before is closed first, even when the new id turns
    // out to match nothing.
    if (PROCESSOR_SGS[0] != nullptr) SG_Process_Restore_Value_From_Fake(PROCESSOR_SGS[0]->owner->sg->settings);
    SG_Processor* const node = find(id);
    if (node == nullptr) return;
    for (std::size_t slot = 0; slot < constants.size(); ++slot) {
        constants[slot].owner = node;
        PROCESSOR_SGS[slot] = node->fake_node[slot] = &constants[slot];
        node->use_fake[slot] = node->slot_node[slot] == nullptr && slot != InputSlot::in;  // "In" is the knob itself
    }
    node->is_edited = true;
    node->readConstants();
    wakeAll();
}

void ModulationTree::SG_Process_Restore_Value_From_Fake(const SG_ID& id) noexcept {
    SG_Processor* const node = find(id);
    if (node == nullptr || !node->is_edited) return;
    node->is_edited = false;
    node->fake_node.fill(nullptr);
    node->use_fake.fill(false);
    PROCESSOR_SGS.fill(nullptr);
    wakeAll();
}

}  // namespace tovex

// All nodes of one chain: a root for each effect parameter, and below it every generator that moves it.
// A tree is built and linked outside the audio thread, and then handed to the chain as a whole.
#pragma once

#include "engine/shapes/sg_processor.h"

#include <array>
#include <memory>
#include <span>
#include <vector>

namespace tovex {

class ModulationTree {
public:
    /// `curves` serves the thread that processes the chain, and outlives the tree.
    explicit ModulationTree(fast_Bezier* curves);
    ~ModulationTree();

    /// The node of an effect parameter; the effect slot reads its block. Call link() after the last one.
    SG_Processor* addRoot(SG* parameter);
    /// Finds what feeds every root, and what feeds that. `level_colour` holds 512 colour indices.
    /// A generator that feeds itself, directly or through others, loses the link that closes the circle.
    void link(const std::vector<SG*>& generators, std::span<const int> level_colour);

    /// One pass over all nodes, needed after anything has changed. [audio]
    void prepare(const SlicePrep& prep) noexcept;
    /// Computes one slice; every root's block is then valid. [audio]
    void process(const SliceRun& run) noexcept;

    /// While the shape editor is open on a generator, the stored values of its slots can be edited: each slot that nothing
    /// feeds reads its constant, PROCESSOR_SGS[slot]. [audio]
    void SG_Process_Store_Value_To_Fake(const SG_ID& id) noexcept;
    /// Closes the slots of the generator and keeps their values. [audio]
    void SG_Process_Restore_Value_From_Fake(const SG_ID& id) noexcept;

    std::vector<std::unique_ptr<SG_Processor>> SG_PROC_ROOTS;  // in the order of addRoot
    std::vector<std::unique_ptr<SG_Processor>> SG_PROC_CHAIN;  // all others, each generator once
    std::vector<SG_Processor*> SG_PROC_ORDER;                  // reached by the last preparation
    std::array<SG_Processor*, InputSlot::count> PROCESSOR_SGS {};  // the edited generator's constants, null when none is open

private:
    fast_Bezier* curves;
    std::array<SG_Processor, InputSlot::count> constants;
};

}  // namespace tovex

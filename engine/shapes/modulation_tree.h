// All nodes of one chain: a root for each effect parameter, and below it every generator that moves it.
// A tree is built and linked outside the audio thread, and then handed to the chain as a whole.
#pragma once

#include "engine/shapes/sg_processor.h"

#include <array>
#include <memory>
#include <span>
#include <vector>

namespace tovex {

class ModulationTree : public InSliceMemory {
public:
    /// `curves` belongs to the thread that processes the chain, and must outlive the tree.
    explicit ModulationTree(fast_Bezier* curves);
    ~ModulationTree();

    /// The node of an effect parameter; the effect slot reads its block. Call link() after the last one.
    SG_Processor* addRoot(SG* parameter);
    /// Finds what feeds every root, and what feeds that. `level_colour` holds the colour index of each level; `edited`
    /// is the generator whose slots are being edited, if any. A link through which a generator would feed itself is
    /// left out.
    void link(std::span<const std::unique_ptr<SG>> generators, std::span<const int> level_colour, const SG_ID& edited);

    /// One pass over all nodes, needed after anything has changed. [audio]
    void prepare(const SlicePrep& prep) noexcept;
    /// Computes one slice; every root's block is then valid. [audio]
    void process(const SliceRun& run) noexcept;

    /// Opens the slots of a generator for editing: each slot that nothing feeds reads its constant,
    /// PROCESSOR_SGS[slot], which starts at the stored value. [audio]
    void SG_Process_Store_Value_To_Fake(const SG_ID& id) noexcept;
    /// Closes them. The generator keeps the values. [audio]
    void SG_Process_Restore_Value_From_Fake(const SG_ID& id) noexcept;

    std::vector<std::unique_ptr<SG_Processor>> SG_PROC_ROOTS;  // in the order of addRoot
    std::vector<std::unique_ptr<SG_Processor>> SG_PROC_CHAIN;  // all others, each generator once
    std::vector<SG_Processor*> SG_PROC_ORDER;                  // reached by the last preparation
    SliceVector<SG_Processor*> awake;                          // those of them that every slice computes
    bool isAwakeNew = false;                                   // that list has been rebuilt; its reader clears this
    std::array<SG_Processor*, InputSlot::count>
        PROCESSOR_SGS{};  // constants of the edited generator, null while none is edited

private:
    class Linker;

    void provideDelayMemory();
    void findAwake() noexcept;
    void wakeAll() noexcept;  // until the next preparation
    SG_Processor* find(const SG_ID& id) const noexcept;

    fast_Bezier* curves;
    std::vector<SG_Processor> constants = std::vector<SG_Processor>(InputSlot::count);
    std::vector<std::unique_ptr<float[]>> delayStore;  // for the value operation that delays
};

}  // namespace tovex

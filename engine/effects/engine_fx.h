// One slot of the chain: an effect, and a shape generator for each of its parameters.
//
// Like the chain, a slot has no locks: only the thread that holds the engine's gate may use it. [audio] functions
// neither allocate nor wait.
#pragma once

#include "engine/effects/effect_object.h"
#include "engine/shapes/sg.h"

#include <memory>
#include <vector>

namespace juce {
class XmlElement;
}

namespace tovex {

class ModulationTree;
class SG_Processor;
struct EffectType;

/// What every slice reads of a slot.
class SlotFront : public InSliceMemory {
public:
    std::unique_ptr<EffectObject> effect;  // null where the type has none
    int internal_block = -1;               // -1 = not prepared, and the sound passes unchanged

protected:
    struct Moved {
        ParamPair* pair;
        const SG_Processor* node;
    };

    bool hasNodes = false, sourcesKnown = false;
    const EffectType* row = nullptr;  // null when the type doesn't exist
    SliceVector<ParamPair> pairs;     // the slice's values, one per parameter. Resting ones lie here, side by side
    SliceVector<Moved> moved;         // parameters that may change within a slice; the others hold one value
    SliceVector<SG*> sources;         // what feeds the parameters' main inputs
};

class Engine_FX : public SlotFront {
public:
    /// Reads a slot's element of the structure; null makes a Delay at its initial values. The effect is built here,
    /// once.
    Engine_FX(const juce::XmlElement* element, double sampleRate, int hostBlock, bool compactKeys);  // [gate]
    ~Engine_FX();

    /// Cheap when nothing has changed.
    void prepareToPlay(double sampleRate, int internalBlock, int hostBlock);  // [gate]
    /// Adds a root for each parameter. The slot reads them, so the tree must live as long as the slot is processed.
    void SG_Process_Construct_LEVEL_FX(ModulationTree& tree);  // [gate]
    /// Reads these nodes from now on, one for each parameter.
    void readFrom(const std::unique_ptr<SG_Processor>* nodes) noexcept;  // [audio]
    /// After the tree has decided which nodes rest, and computed the others: takes the resting values over.
    void copyRestingValues() noexcept;  // [audio]

    /// Runs one slice through the effect, in place, once the modulation of the slice is computed.
    void process(SliceAudio& audio) noexcept;  // [audio]
    /// Silences what the effect still holds: echoes, tails.
    void Clear_Buffers() noexcept;  // [audio]
    /// Whether the effect can be heard, or is about to be.
    bool get_is_active() const noexcept;        // [audio]
    bool playsOnAtStandstill() const noexcept;  // [audio] while the song is stopped

    SG_ID id{ 0, -1, 0, 0 };  // of the first parameter; ID_SG counts the others
    int type = 0;
    std::vector<std::unique_ptr<SG>> params;
    std::vector<SG_Processor*> processors;  // their nodes, owned by the tree; null until it is built
    double sample_rate = -1.0;
    int host_block = 0;

private:
    static double usableRate(double sampleRate) noexcept;
    void findSources() noexcept;

    std::vector<float> firstValues;  // of a slice that ends in a later block
};

}  // namespace tovex

// Runs an effect module in a slot. The slot's controls are those of the module in the same order; Dry/Wet and On are
// found by their roles.
#pragma once

#include "engine/effects/effect_types.h"
#include "engine/effects/mixing.h"
#include "engine/modules/module_list.h"

#include <array>
#include <memory>
#include <span>

namespace tovex {

/// What a type needs beyond the common frame.
struct ModuleNeeds {
    bool runsWhileDry = false;             // its tail, its sweep or its voices go on while Dry/Wet rests at 0
    bool isCleared = false;                // the slot's Clear_Buffers reaches the module
    std::span<const int> exactSwitches{};  // controls that act at the very sample where they rise, not once a slice
    float gain = 1.0f;                     // of the module's output
};

class ModuleEffect : public EffectObject {
public:
    ModuleEffect(const kqv::pi::ModuleRow& row, std::span<const EffectParameter> controls, const ModuleNeeds& newNeeds,
                 double sampleRate);

    void set_Samplerate(double newSampleRate) override;
    void Clear_Buffers() noexcept override { mustClear |= needs.isCleared; }
    void reinitialise() noexcept override { mustClear = true; }
    bool is_active() const noexcept override { return frame.isActive(); }
    void process(SliceAudio& audio, const SlotInputs& inputs) noexcept override;

protected:
    /// Leaves the module's sound of `frame.input()` in `audio`. Types that change it, or what comes in, stand on this.
    virtual void makeWet(const SliceAudio& audio, const SlotInputs& inputs) noexcept;

    SlotFrame frame;

private:
    static constexpr int maxParameters = 64;

    void processPiece(const SliceAudio& audio, const SlotInputs& inputs) noexcept;
    /// The first sample behind `begin` where one of the exact switches rises, or the slice's end.
    int nextCut(const SlotInputs& inputs, int begin, int n) const noexcept;
    /// The module hears of a parameter when it has moved, once per slice. Returns the number of events.
    int collectEvents(const SlotInputs& inputs) noexcept;

    const ModuleNeeds needs;
    int dryWet = 0, on = 0, parameterCount = 0;  // a slot may have more controls than its module, and fewer
    kqv::PluginPoolHostMini host;                // outlives the module
    std::unique_ptr<kqv::piapi::PluginInterface> module;
    bool mustClear = false;
    std::array<float, maxParameters> lastSent;
    std::array<kqv::piapi::EventTs, maxParameters + 1> events;
    std::array<const kqv::piapi::EventTs*, maxParameters + 1> eventPointers;
};

std::unique_ptr<EffectObject> makeModuleEffect(const kqv::pi::ModuleRow& row, std::span<const EffectParameter> controls,
                                               double sampleRate);

}  // namespace tovex

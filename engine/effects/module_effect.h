// Runs an effect module in a slot. The slot's controls are those of the module in the same order; Dry/Wet and On are
// found by their roles.
#pragma once

#include "engine/dsp/output_offset.h"
#include "engine/effects/effect_types.h"
#include "engine/effects/mixing.h"
#include "engine/effects/module_runner.h"
#include "engine/modules/module_list.h"

#include <span>

namespace tovex {

class ModuleEffect : public EffectObject {
public:
    ModuleEffect(const kqv::pi::ModuleRow& row, std::span<const EffectParameter> controls, double sampleRate);

    void set_Samplerate(double newSampleRate) override;
    void Clear_Buffers() noexcept override {
        if (needs.isCleared) module.clear();
    }
    void reinitialise() noexcept override {
        frame.restart();
        module.clear();
        offset.start({});
    }
    bool is_active() const noexcept override { return frame.isActive(); }
    void process(SliceAudio& audio, const SlotInputs& inputs) noexcept override;

protected:
    /// Leaves the module's sound of `frame.input()` in `audio`. Types that change it, or the module's input, override
    /// this.
    virtual void makeWet(const SliceAudio& audio, const SlotInputs& inputs) noexcept;
    /// Replaces `makeWet` while the module isn't heard.
    void listen(int n) noexcept;

    SlotFrame frame;

private:
    void sendParameters(const SlotInputs& inputs) noexcept;
    void processPiece(SliceAudio& audio, const SlotInputs& inputs) noexcept;
    /// The first sample after `begin` where one of the exact switches rises, or the slice's end.
    int nextCut(const SlotInputs& inputs, int begin, int n) const noexcept;

    int dryWet = 0, on = 0, parameterCount = 0;  // a slot may have more controls than its module, and fewer
    const kqv::pi::ModuleNeeds needs;
    ModuleRunner module;
    kqv::dsp::OutputOffset offset;  // of a module that leaves one
};

}  // namespace tovex

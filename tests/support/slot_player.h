// Plays one effect slot alone. The caller holds the controls, where the modulation tree would otherwise move them.
#pragma once

#include "engine/effects/effect_types.h"
#include "engine/effects/engine_fx.h"
#include "engine/shapes/bezier.h"
#include "engine/shapes/modulation_tree.h"
#include "tests/support/slice_host.h"
#include "tests/support/temporary_home.h"

#include <juce_core/juce_core.h>

#include <algorithm>
#include <utility>

namespace tovex::test {

inline juce::XmlElement slotElement(int type) {
    juce::XmlElement element("FX0");
    element.setAttribute("ID_SG", type);
    return element;
}

class SlotPlayer : public SliceHost {
public:
    explicit SlotPlayer(int type, double sampleRate = 48000.0)
        : element(slotElement(type)), slot(&element, sampleRate, 512, false) {
        slot.prepareToPlay(sampleRate, maxSliceSamples, 512);
        slot.SG_Process_Construct_LEVEL_FX(tree);
        for (int i = 0; i < size(); ++i) set(i, slot.params[static_cast<std::size_t>(i)]->settings.SG_GUI_POS_DEFAULT);
    }

    int size() const noexcept { return static_cast<int>(slot.params.size()); }
    /// The parameter with a role, or -1.
    int find(Role role) const noexcept {
        const EffectType* type = findEffectType(slot.type);
        const auto parameters = type != nullptr ? type->parameters : std::span<const EffectParameter>();
        const auto found = std::ranges::find(parameters, role, &EffectParameter::role);
        return found == parameters.end() ? -1 : static_cast<int>(found - parameters.begin());
    }

    void set(int parameter, float value) noexcept {
        SgBlock& block = node(parameter);
        block.out[0] = value;
        block.out_per_sample = 0;
    }
    /// One slice in which the parameter runs from its last value to the new one.
    void glide(int parameter, float value, int n) noexcept {
        if (!std::exchange(hasCurves, true)) slot.copyRestingValues();  // the slot asks all controls for curves now
        SgBlock& block = node(parameter);
        const float start = block.out[block.out_per_sample * n], step = (value - start) / static_cast<float>(n);
        for (int i = 0; i <= n; ++i) block.out[i] = start + step * static_cast<float>(i);
        block.out_per_sample = 1;
    }

    void process(float* left, float* right, int n) noexcept {
        SliceAudio audio = slice(left, right, n);
        slot.process(audio);
    }

private:
    SgBlock& node(int parameter) noexcept { return *slot.processors[static_cast<std::size_t>(parameter)]; }

    juce::XmlElement element;
    fast_Bezier curves;
    ModulationTree tree{ &curves };
    bool hasCurves = false;

public:
    Engine_FX slot;
};

}  // namespace tovex::test

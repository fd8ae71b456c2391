/*
 * Keeps host automation out of a saved preset. automatedSlots collects the preset slots of
 * controls with a host time other than 0, and keepPositions then puts the values of the earlier
 * preset back into the new element for those slots.
 */
#include "engine/chain/preset_automation.h"

#include "engine/chain/engine_fx_chain.h"
#include "engine/shapes/sg_keys.h"

#include <juce_core/juce_core.h>

namespace tovex {

std::vector<int> automatedSlots(const Engine_FX_Chain& chain) {
    std::vector<int> slots;
    for (const auto& parameter : chain.host.HOST_PARAMS) {
        // An index of -1 turns into the largest size_t, so the one comparison with the size
        // refuses it too.
        const auto master = static_cast<std::size_t>(parameter->HP_MASTER_INDEX);
        if (parameter->HP_LAST_HOST_MS != 0 && master < chain.MASTER_SG_CHAIN.size())
            slots.push_back(chain.MASTER_SG_CHAIN[master]->settings.SG_VPG[KELO_VPG_PRESET]);
    }
    return slots;
}

void keepPositions(juce::XmlElement& saved, const juce::XmlElement& before, const std::vector<int>& slots) {
    if (!before.getBoolAttribute("SHO")) return;  // an old preset with other keys
    for (const int slot : slots) {
        const auto tag = "PR" + juce::String(slot + 1);
        auto* const control = saved.getChildByName(tag);
        const auto* const old = before.getChildByName(tag);
        if (control == nullptr || old == nullptr) continue;
        for (const SG_Key& key : sgKeys()) {
            // Keys that aren't values keep what was just saved, even for an automated control.
            if (key.preset != PresetPart::value) continue;
            control->removeAttribute(key.compactName);  // a missing one is at its initial position
            if (old->hasAttribute(key.compactName))
                control->setAttribute(key.compactName, old->getStringAttribute(key.compactName));
        }
    }
}

}  // namespace tovex

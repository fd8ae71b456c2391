// Every type of effect, with a control for each of its parameters, sounds the same after it was saved and loaded.

#include "engine/chain/preset_file.h"
#include "engine/dsp/toolbox/xml.h"
#include "engine/effects/effect_types.h"
#include "engine/shapes/sg_keys.h"
#include "tests/chain/small_chain.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

namespace tovex {
namespace {

// Goes through the shared table of keys, so a setting that is added there is covered here as well.
void addGenerator(juce::XmlElement& parent, int place, const SG& sg) {
    auto* const element = parent.createNewChildElement("SG" + juce::String(place));
    for (const SG_Key& key : sgKeys()) writeKey(key, *element, true, sg);
}

/// One slot, and for each parameter a control that host and presets move.
juce::XmlElement structureWith(const EffectType& type) {
    juce::XmlElement all("ALL_FX");
    all.createNewChildElement("PGUI")->setAttribute("SHO", 1);
    auto& slots = *all.createNewChildElement("FXC")->createNewChildElement("FXCHAIN");
    auto& controls =
        *all.createNewChildElement("SGC")->createNewChildElement("SGCHAIN")->createNewChildElement("Structure");
    auto& slot = *slots.createNewChildElement("FX0");
    slots.setAttribute("A", 1);
    slot.setAttribute("D", type.type);
    controls.setAttribute("As", static_cast<int>(type.parameters.size()));
    for (int i = 0; i < static_cast<int>(type.parameters.size()); ++i) {
        const EffectParameter& described = type.parameters[static_cast<std::size_t>(i)];
        SG control, parameter;
        // The cast assigns only the address within the settings. A level takes maxIndicesPerLevel
        // controls, so the control with just that number starts level 1 at index 0.
        static_cast<SG_ID&>(control.settings) = { 0, i / maxIndicesPerLevel, 0, i % maxIndicesPerLevel };
        control.settings.SG_MODE = SgMode::follow;
        control.settings.SG_IS_CONNECTED_TO_MASTER = true;
        // The control has the same number as its parameter, for the host too. The test relies on
        // this when it compares control(i) with parameter i.
        control.settings.SG_VPG = { i, i, -1, 0 };
        control.settings.SG_UNIT = described.unit;
        control.settings.SG_GUI_POS_DEFAULT = control.settings.SG_GUI_POS_CURRENT_IN = described.initial;
        std::snprintf(control.looks->SG_FINAL_LABEL, sizeof control.looks->SG_FINAL_LABEL, "%s::", described.name);
        addGenerator(controls, i, control);

        describeParameter(parameter, type.type, i);
        // The link is stated on the side of the parameter only; its parent is the control written
        // just before.
        parameter.settings.CONNECTED_TO_PARENT_LV = control.settings.ID_LV;
        parameter.settings.CONNECTED_TO_PARENT_SG = control.settings.ID_SG;
        addGenerator(slot, i, parameter);
    }
    return all;
}

// A chain with a single effect, loaded from a structure in memory. The host's list is created
// after the rebuild, because it is made from the generators that are there by then, and the last
// call needs that list.
struct Instrument : test::SmallChain {
    explicit Instrument(const EffectType& type) : SmallChain({}) {
        const auto structure = structureWith(type);
        chain.load_XML_KELO_FX(&structure);
        chain.Rebuild_FX_and_send_to_GUI(false);
        chain.HOST_PARAM_create_vector();
        chain.HOST_PARAM_update_from_host(true, false);
    }
    const KELO_HOST_PARAM& control(std::size_t i) const { return *chain.host.HOST_PARAMS[i]; }
    std::string textOf(std::size_t i) const { return control(i).parameter()->getCurrentValueAsText().toStdString(); }

    /// Two tones under a little noise, the same each time.
    std::vector<float> sound(int slices) {
        // Starts from the same seed in each call, so two instruments hear identical input and
        // their outputs can be compared value by value.
        std::minstd_rand noise(1);
        std::vector<float> heard;
        for (int slice = 0; slice < slices; ++slice) {
            for (int i = 0; i < 64; ++i) {
                const float time = static_cast<float>(slice * 64 + i) / 48000.0f;
                const float hiss = 0.02f * std::uniform_real_distribution<float>(-1.0f, 1.0f)(noise);
                left[i] = dry[i] = 0.3f * std::sin(2.0f * 3.14159265f * 220.0f * time) + hiss;
                right[i] = 0.3f * std::sin(2.0f * 3.14159265f * 330.0f * time) - hiss;
            }
            // Cleared in each slice, so a trigger lasts for one slice and returns after ten: 640
            // samples, or about 13 ms.
            std::ranges::fill(triggers, 0);
            if (slice % 10 == 0) triggers[0] = triggers[66] = 0x7fffffff;  // all of them, for effects that wait for one
            chain.HOST_PARAM_update_from_host(false, true);
            playWhatIsThere();
            // The result holds 64 values of the left side, then 64 of the right, for each slice.
            heard.insert(heard.end(), left, left + 64);
            heard.insert(heard.end(), right, right + 64);
        }
        return heard;
    }
};

TEST(SavedEffects, SoundAsTheyDid) {
    constexpr int slices = 150;  // 0.2 s: past the restarts that follow a load
    for (const EffectType& type : effectTypes()) {
        SCOPED_TRACE(type.name);
        Instrument played(type);
        const std::size_t count = type.parameters.size();
        ASSERT_EQ(played.chain.host.HOST_PARAMS.size(), count);
        // Seeded by the type, so that a failure comes back with the same settings in the next run.
        std::minstd_rand random(static_cast<unsigned>(type.type + 1));
        for (std::size_t i = 0; i < count; ++i) {
            const EffectParameter& parameter = type.parameters[i];
            // A parameter with a role stays in the upper part of its range, from 0.7, so that the
            // effect is strong enough for a difference to be heard. The others may land anywhere.
            const bool isHeard = parameter.role != Role::none;
            // Held at 0, or the test would leave files behind.
            const bool writesFiles = std::string_view(parameter.name).starts_with("Export");
            const float place = std::uniform_real_distribution<float>(isHeard ? 0.7f : 0.0f, 1.0f)(random);
            played.control(i).parameter()->setValue(writesFiles ? 0.0f : place);
        }
        played.chain.HOST_PARAM_update_from_host(false, false);
        played.chain.Clear_Buffer_After_Load_Preset();  // as every load does, so that both start from the same state
        const auto before = played.sound(slices);

        // Read after the sound, when the processors have had 150 slices to reach the values of
        // their controls. Without this check, an effect that ignored its controls would sound the
        // same both times and pass.
        if (type.hasEffect()) {
            const Engine_FX& slot = *played.chain.FX_CHAIN[0];
            for (std::size_t i = 0; i < count; ++i) {
                if (slot.params[i]->settings.SG_MODE == SgMode::meta) continue;  // the effect sets that value itself
                EXPECT_NEAR(slot.processors[i]->out[0], played.control(i).position(), 1e-5f)
                    << type.parameters[i].name << " doesn't follow its control";
            }
        }

        juce::XmlElement preset("PRESET"), project("PRESET");
        // The last argument chooses between preset and project. The preset then travels as text
        // and the project as binary data, so both ways of saving are covered.
        played.chain.fill_XML_KELO_PRESET(&preset, 0, false);
        played.chain.fill_XML_KELO_PRESET(&project, 0, true);
        const auto text = writePresetText(preset, "Test", "Name", "Name", {});
        const auto state = xmlToBinary(project);

        for (const bool isProject : { false, true }) {
            SCOPED_TRACE(isProject ? "project" : "preset");
            const auto root = isProject ? xmlFromBinary(state.getData(), state.getSize()) : readPresetText(text).root;
            ASSERT_NE(root, nullptr);
            // A new instrument stands at the initial values, so what matches below must have come
            // from the saved data.
            Instrument restored(type);
            const UserLocks noLocks{};
            // Only a preset sets the values back first and respects locks, none of which are set
            // here. A project passes null for them.
            if (!isProject) restored.chain.HOST_PARAM_init_all_values_before_preset_Load(noLocks);
            restored.chain.Load_XML_KELO_PRESET(root->getFirstChildElement(), isProject ? nullptr : &noLocks,
                                                isProject);
            restored.chain.HOST_PARAM_update_all_values_after_preset_Load(isProject, nullptr);
            for (std::size_t i = 0; i < count; ++i) {
                // Compared without tolerance: saving must not round a position, neither in the
                // text nor in the binary form.
                EXPECT_EQ(restored.control(i).position(), played.control(i).position()) << type.parameters[i].name;
                EXPECT_EQ(restored.textOf(i), played.textOf(i)) << type.parameters[i].name;
            }
            // All 150 * 128 = 19200 values must be equal to the last bit. One setting that is lost
            // or slightly changed is enough to fail.
            EXPECT_TRUE(restored.sound(slices) == before);
        }
    }
}

}  // namespace
}  // namespace tovex

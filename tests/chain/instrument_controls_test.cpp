// The controls of the real instrument, from host and MIDI into a saved project and back.
#include "engine/chain/preset.h"
#include "resources/embedded.h"
#include "tests/chain/small_chain.h"
#include "tests/support/allocations.h"

#include <gmock/gmock.h>

namespace tovex {
namespace {

using test::SmallChain;

// Starts from an empty chain and fills it with the embedded structure. The rebuild has to follow
// the loading, since it makes the host parameters from the controls, and the last call takes over
// all their positions whether they have moved or not.
struct Loaded : SmallChain {
    Loaded() : SmallChain({}) {
        chain.load_XML_KELO_FX(embedded::structure()->getFirstChildElement());
        chain.Rebuild_FX_and_send_to_GUI(false);
        chain.prepareToPlay(48000.0, 512);
        chain.HOST_PARAM_update_from_host(true, false);
    }
    // Host moves are taken over before each slice of 64 samples, as in a playing host.
    void playBlocks(int count) {
        for (int i = 0; i < count; ++i) {
            chain.HOST_PARAM_update_from_host(false, true);
            play(64, 0.1f);
        }
    }
};

// Sets the host parameters of one instance at random, teaches it a MIDI controller, and saves it
// as a project. A second instance that has already been playing loads that state and must end up
// with the same positions, in the host parameters and in the engine.
TEST(InstrumentControls, SurviveSaveAndReloadInASecondInstance) {
    Loaded first, second;
    // A fixed seed gives the same positions in each run, so a failure can be repeated.
    juce::Random random(7);
    for (const auto& parameter : first.chain.host.HOST_PARAMS)
        parameter->parameter()->setValueNotifyingHost(
            parameter->HP_IS_CHOICE ? positionOfStep(random.nextInt(parameter->HP_STEPS), parameter->HP_STEPS)
                                    : random.nextFloat());
    first.playBlocks(50);
    // A control change on MIDI channel 5: controller 11 with the value 1.
    const std::uint8_t controller[] = { 0xB4, 11, 1 };
    // Learning must start before the event is played, because the next controller to arrive is
    // bound to host position 3.
    first.chain.MIDIMAP_start_learn(3, first.chain.MASTER_SG_CHAIN[18]->settings.ID_LV,
                                    first.chain.MASTER_SG_CHAIN[18]->settings.ID_SG);
    first.midi.addEvent(controller, 3, 0);
    first.playBlocks(50);

    juce::XmlElement state("PRESET");
    first.chain.fill_XML_KELO_PRESET(&state, 400, true);
    second.playBlocks(10);
    second.chain.HOST_PARAM_init_all_values_before_preset_Load({});
    // The preset was written as a child of the outer element, so the child is what gets loaded.
    // The reset comes before it, and the hand-over to the host parameters after it.
    second.chain.Load_XML_KELO_PRESET(state.getFirstChildElement(), nullptr, true);
    second.chain.HOST_PARAM_update_all_values_after_preset_Load(true, nullptr);
    second.playBlocks(10);

    ASSERT_EQ(first.chain.host.HOST_PARAMS.size(), 18u);
    for (std::size_t i = 0; i < 18; ++i) {
        const KELO_HOST_PARAM &saved = *first.chain.host.HOST_PARAMS[i], &restored = *second.chain.host.HOST_PARAMS[i];
        // One master index serves both chains, as both were built from the same structure.
        const auto inEngine = [&restored](const Engine_FX_Chain& chain) {
            return chain.get_SG(chain.MASTER_SG_CHAIN[static_cast<std::size_t>(restored.HP_MASTER_INDEX)]->settings)
                ->settings.SG_GUI_POS_CURRENT_IN;
        };
        // A choice has to come back on exactly the same step, while a continuous value may lose a
        // little in the saved text.
        EXPECT_NEAR(restored.position(), saved.position(), saved.HP_IS_CHOICE ? 0.0f : 1e-4f) << saved.HP_NAME;
        EXPECT_NEAR(inEngine(second.chain), inEngine(first.chain), 1e-4f) << saved.HP_NAME;
    }
    ASSERT_EQ(second.chain.midi.MIDIMAP.size(), 1u);
    EXPECT_EQ(second.chain.midi.MIDIMAP[0].MIDIMAP_HOST_POS, 3);
    EXPECT_EQ(second.chain.midi.MIDIMAP[0].MIDIMAP_CC, 11);
}

TEST(InstrumentControls, PlayWithoutTakingMemory) {
    Loaded loaded;
    // An open editor makes the engine send its reports too, so their cost falls inside the
    // measured blocks.
    loaded.chain.editor.EDITOR_OPEN = true;
    // Lets the instrument settle before anything is measured.
    loaded.playBlocks(100);
    for (std::size_t i = 0; i < 18; ++i)
        for (const float end : { 1.0f, 0.5f, 0.0f }) {
            loaded.chain.host.HOST_PARAMS[i]->setFromEngine(end);
            EXPECT_EQ(allocationsIn([&] { loaded.playBlocks(20); }), 0)
                << loaded.chain.host.HOST_PARAMS[i]->HP_NAME << ' ' << end;
            // Emptied outside the measured call, so that reports don't pile up from one round to
            // the next.
            loaded.reports();
            EXPECT_TRUE(allFinite(loaded.left, 64));
        }
}

}  // namespace
}  // namespace tovex

/*
 * Checks the parameters that the plug-in shows to its host: their names, steps and keys, and how
 * positions travel between host, controls and presets. A rebuild makes the parameters from the
 * controls. HOST_PARAM_update_from_host then carries host moves into the controls, and
 * HOST_PARAM_notify_host carries the engine's own moves out to the host. Much of the rest settles
 * who wins when automation, a preset, the player and a late answer from the host meet on one
 * control.
 */
#include "engine/chain/messages/view_messages.h"
#include "tests/chain/small_chain.h"
#include "tests/support/allocations.h"

#include <gmock/gmock.h>

#ifdef __linux__
#include <cwctype>

// Shared by the whole test program, so it must be true just around the one expectation that needs
// it.
static bool isTurkish = false;

/// In place of the system's own, whose languages may not be installed: the small "I" of Turkish has no dot.
extern "C" wint_t towlower(wint_t letter) noexcept {
    // Character 0x131 is the dotless small i. With it, "DRIVE" would no longer come out as "Drive"
    // if names were lowered through the system.
    if (isTurkish && letter == 'I') return 0x131;
    return letter >= 'A' && letter <= 'Z' ? letter + ('a' - 'A') : letter;
}
#endif

namespace tovex {
namespace {

using test::SmallChain;

// A name is the label up to the first colon, unless a NAME_ tag in either case replaces it.
// Semicolons become spaces, runs of spaces shrink to one, and words start with a capital. Not all
// leading signs go: "*+NOTE" keeps its plus, "-THEME " its minus and its trailing space, and a
// sign that stays takes the place of the capital, so the letter after it is small.
TEST(HostParameter, NamesAreThoseOfTheLabels) {
    struct Case {
        const char *label, *name;
    };
    constexpr Case cases[] = {
        { "+Rate:Morph:ColorMe::Sets morph shape timing.", "Rate" },
        { "FREE;RUN:Volume::Go on with effect when host stops", "Free Run" },
        { "MODE:NAME_Ring Mode::R rings, F sings", "Ring Mode" },
        { "x:name_pitch  SHIFT:y", "Pitch Shift" },
        { "*+NOTE::help", "+note" },
        { "++*GAIN;-IN", "*gain In" },
        { "-THEME :ISTHEME:MIDI FX::Select color theme", "-theme " },
        { ":TAG", "" },
        { "", "" },
    };
    for (const Case& c : cases) EXPECT_EQ(hostNameOf(c.label).toStdString(), c.name) << c.label;
#ifdef __linux__
    isTurkish = true;
    EXPECT_EQ(hostNameOf("DRIVE"), "Drive") << "in every language";
    // Reset at once, since later tests in the same program lower letters through the same
    // function.
    isTurkish = false;
#endif
}

// Steps number from 0 to steps minus one across the range 0 to 1. So 0.5 of 25 rates is step 12,
// and 0.37795 of 128 notes is step 48, because 48 / 127 is 0.37795. Zero steps mean a continuous
// parameter.
TEST(HostParameter, OffersTheStepsOfItsUnit) {
    struct Case {
        const char* what;
        int unit, showsAs;
        float extra, columns, rows, initial;
        int steps, initialStep;
        const char* lastText;
    };
    // For unit 51 the steps come from the buttons, 2 x 3 + 1 = 7, and both the buttons and the
    // selector are required. Without either, the parameter is continuous. A null last text means
    // that the text isn't checked.
    constexpr Case cases[] = {
        { "a switch", 11, 3, 0, 0, 0, 1, 2, 1, "On" },
        { "25 rates", 1, 0, 0, 0, 0, 0.5f, 25, 12, nullptr },
        { "a note", 3, 0, 0, 0, 0, 0.37795f, 128, 48, "G8" },
        { "as many as there are buttons: 2 x 3 and 1 beside", 51, 3, 0.12f, 0.12f, 0.23f, 0, 7, 0, "7" },
        { "buttons without a selector", 51, 0, 0.12f, 0.12f, 0.23f, 0, 0, 0, nullptr },
        { "a selector without buttons", 51, 3, 0, 0, 0, 0, 0, 0, nullptr },
        { "a unit with one text", 105, 3, 0, 0, 0, 1, 1, 0, nullptr },
        { "a percentage", 7, 0, 0, 0, 0, 0.25f, 0, 0, "100.0 %" },
        { "a module's own unit", 10103, 0, 0, 0, 0, 0.25f, 0, 0, "100.0 %" },
    };
    for (const Case& c : cases) {
        // A new chain for each row, because a host's parameter list is not shortened by a rebuild.
        SmallChain small;
        SG& control = small.addControl(0, 0, "CONTROL", 0);
        control.settings.SG_UNIT = c.unit, control.settings.SG_GUI_POS_DEFAULT = c.initial;
        SG_Looks& looks = *control.looks;
        looks.SG_GUI_SHOWS_AS_FORCED = c.showsAs;
        looks.FFX_PARAM[15] = c.extra, looks.FFX_PARAM[16] = c.columns, looks.FFX_PARAM[17] = c.rows;
        // Unit, default and looks must be set before this call, which makes the parameter from
        // them.
        small.chain.Rebuild_FX_and_send_to_GUI(false);

        ASSERT_EQ(small.chain.host.HOST_PARAMS.size(), 1u);
        const KELO_HOST_PARAM& parameter = *small.chain.host.HOST_PARAMS[0];
        EXPECT_EQ(parameter.HP_STEPS, c.steps) << c.what;
        EXPECT_EQ(parameter.HP_IS_CHOICE, c.steps > 0) << c.what;
        // One step is the dangerous count: dividing by steps minus one would divide by zero, and
        // the host would be handed a position that is no number.
        EXPECT_TRUE(std::isfinite(parameter.parameter()->getValue())) << c.what;
        EXPECT_TRUE(std::isfinite(parameter.parameter()->getDefaultValue())) << c.what;
        // A choice must sit exactly on one of its steps, so its default is compared with the
        // step's position and not with the raw default.
        const float initial = c.steps > 0 ? positionOfStep(c.initialStep, c.steps) : c.initial;
        EXPECT_NEAR(parameter.position(), initial, 1e-4f) << c.what;
        if (c.lastText == nullptr) continue;
        EXPECT_EQ(parameter.parameter()->getText(1.0f, 100).toStdString(), c.lastText) << c.what;
    }
}

TEST(HostParameter, StaysWithItsControlWhenTheStructureChanges) {
    SmallChain small;
    // The fourth argument orders the parameters and may have gaps or repeats. The two controls
    // with 2 come first and this one with 7 becomes the third, although it was added before them.
    small.addControl(0, 0, "THIRD", 7);
    SG& first = small.addControl(1, 0, "MORPH", 2, 1);
    SG& second = small.addControl(1, 1, "MORPH", 2, 2);
    small.chain.Rebuild_FX_and_send_to_GUI(false);
    const HostParamList& parameters = small.chain.host.HOST_PARAMS;
    // The key is what the host stores, so it must be unique. The displayed name may repeat, which
    // is why both are checked.
    const auto key = [&](std::size_t i) { return parameters[i]->parameter()->getParameterID().toStdString(); };
    EXPECT_EQ(key(0), "Morph");
    EXPECT_EQ(key(1), "Morph 2") << "hosts take parameters with one key for the same one";
    EXPECT_STREQ(parameters[1]->HP_NAME, "Morph");

    // A new master in front shifts the places of the others, so the stored master indices have to
    // be worked out again by the rebuild.
    SG& curve = small.add(0, 1);  // ends up in front of all knobs
    small.feed(curve, { 0, -1, 0, 3 });
    curve.settings.SG_MODE = SgMode::lfo;
    curve.settings.SG_IS_CONNECTED_TO_MASTER = true;
    small.chain.LV_delete_on_same(&second);
    small.chain.Rebuild_FX_and_send_to_GUI(false);

    // Usable just for parameters that still have a control: the index -1 of a deleted one would
    // turn into a huge position.
    const auto masterOf = [&](std::size_t i) {
        return small.chain.MASTER_SG_CHAIN[static_cast<std::size_t>(parameters[i]->HP_MASTER_INDEX)].get();
    };
    ASSERT_EQ(parameters.size(), 3u) << "the host's list never changes";
    EXPECT_EQ(small.chain.get_SG(masterOf(0)->settings), &first);
    EXPECT_EQ(parameters[1]->HP_MASTER_INDEX, -1);
    EXPECT_STREQ(masterOf(2)->looks->SG_FINAL_LABEL, "THIRD");
    EXPECT_EQ(masterOf(2)->settings.host_param_index, 2);
    // One parameter has no control now. These two calls go over the list with its -1 in it and
    // have to come back.
    small.chain.HOST_PARAM_update_from_host(true, true);
    small.chain.HOST_PARAM_update_all_values_after_preset_Load(true, nullptr);
}

// One continuous knob and one theme choice, both known to the host. The knob's default of 0.3 is
// what an unlocked control falls back to before a preset is loaded.
struct HostAndPreset : testing::Test {
    HostAndPreset() {
        small.chain.editor.EDITOR_OPEN = true;
        knob.settings.SG_GUI_POS_DEFAULT = 0.3f;
        knob.settings.SG_VPG[KELO_VPG_PRESET] = 0;
        theme.settings.SG_UNIT = 90;
        theme.looks->SG_GUI_SHOWS_AS_FORCED = 3;
        small.chain.Rebuild_FX_and_send_to_GUI(false);
        // Takes over the positions that the host starts with, so that a test's first update sees
        // its own moves alone. The reports of the setup are dropped after that.
        update(false);
        small.reports();
    }

    KELO_HOST_PARAM& parameter(std::size_t i) { return *small.chain.host.HOST_PARAMS[i]; }
    // Plays the part of the host, moving a parameter. The control follows at the next update.
    void automate(std::size_t i, float position) { parameter(i).parameter()->setValueNotifyingHost(position); }
    void update(bool playing) { small.chain.HOST_PARAM_update_from_host(false, playing); }
    // The order is that of a real load: reset what isn't locked, write the preset's values into
    // the controls, pass them on to the parameters, then run the update of the next playing block.
    // That last step would expose a parameter that pulls its control back.
    void loadPreset(float knobPosition, bool isProjectState = false) {
        small.chain.HOST_PARAM_init_all_values_before_preset_Load(locks);
        knob.settings.SG_GUI_POS_CURRENT_IN = knobPosition;
        small.chain.HOST_PARAM_update_all_values_after_preset_Load(isProjectState, nullptr);
        update(true);
    }

    // Has to be declared before the two controls, because their initialisers call it.
    SmallChain small;
    SG& knob = small.addControl(0, 0, "KNOB", 0);
    SG& theme = small.addControl(1, 0, "THEME:ISTHEME", 1, 1);
    UserLocks locks{};
};

TEST_F(HostAndPreset, HostMovesTheControls) {
    automate(0, 0.75f);
    // Theme 3 of eight lies at 3 / 7.
    automate(1, 3.0f / 7.0f);
    update(false);
    EXPECT_FLOAT_EQ(knob.settings.SG_GUI_POS_CURRENT_IN, 0.75f);
    EXPECT_FLOAT_EQ(theme.settings.SG_GUI_POS_CURRENT_IN, 3.0f / 7.0f);
    EXPECT_FLOAT_EQ(small.chain.get_master(knob.settings)->settings.SG_GUI_POS_CURRENT_IN, 0.75f);
    const auto themes = small.reports<report::ThemeChanged>();
    ASSERT_EQ(themes.size(), 1u);
    EXPECT_EQ(themes[0].theme, 3);

    // Written behind the parameter's back. An ordinary update looks for moves and finds none, so
    // the value stays. With a first argument of true, positions are taken over even without a
    // move, and 0.75 returns. The theme is still the same, so it isn't reported again.
    knob.settings.SG_GUI_POS_CURRENT_IN = 0.1f;
    update(false);
    EXPECT_FLOAT_EQ(knob.settings.SG_GUI_POS_CURRENT_IN, 0.1f) << "nothing has moved";
    small.chain.HOST_PARAM_update_from_host(true, false);
    EXPECT_FLOAT_EQ(knob.settings.SG_GUI_POS_CURRENT_IN, 0.75f);
    EXPECT_TRUE(small.reports<report::ThemeChanged>().empty());
}

// Host parameter, control and master must agree after a load, whoever wins. A host move seen while
// playing counts as automation and beats a preset, but not a project's state. Moves while the song
// stands, moves from the editor and an earlier preset give way.
TEST_F(HostAndPreset, PresetMovesHostAndControlsToTheSamePlace) {
    struct Case {
        const char* what;
        void (*before)(HostAndPreset&);
        bool isProjectState;
        float expected;
    };
    const Case cases[] = {
        { "at rest", [](HostAndPreset&) {}, false, 0.6f },
        { "moved while the song stood",
          [](HostAndPreset& t) {
              t.automate(0, 0.9f);
              t.update(false);
          },
          false, 0.6f },
        { "an automation lane is playing",
          [](HostAndPreset& t) {
              t.automate(0, 0.9f);
              t.update(true);
          },
          false, 0.9f },
        { "but a project's state wins",
          [](HostAndPreset& t) {
              t.automate(0, 0.9f);
              t.update(true);
          },
          true, 0.6f },
        { "the user turned the knob",
          [](HostAndPreset& t) {
              t.parameter(0).setFromEditor(0.9f);
              t.update(true);
          },
          false, 0.6f },
        { "another preset came just before", [](HostAndPreset& t) { t.loadPreset(0.9f); }, false, 0.6f },
    };
    for (const Case& c : cases) {
        // Starts a row from zero with the song standing, so that the place reached in the row
        // before can't pass for a result.
        automate(0, 0.0f);
        update(false);
        c.before(*this);
        loadPreset(0.6f, c.isProjectState);
        EXPECT_NEAR(parameter(0).position(), c.expected, 1e-4f) << c.what;
        EXPECT_NEAR(knob.settings.SG_GUI_POS_CURRENT_IN, c.expected, 1e-4f) << c.what;
        EXPECT_NEAR(small.chain.get_master(knob.settings)->settings.SG_GUI_POS_CURRENT_IN, c.expected, 1e-4f) << c.what;
    }
}

// The hold is measured from the last automation. Two steps of 6000 ms make 6 seconds, still held
// at 0.9, and then 12 seconds, when the preset's 0.6 gets through.
TEST_F(HostAndPreset, AutomationHoldsAControlForTenSeconds) {
    automate(0, 0.9f);
    update(true);
    // Moves the stored time back instead of waiting.
    parameter(0).HP_LAST_HOST_MS -= 6000;
    loadPreset(0.6f);
    EXPECT_NEAR(parameter(0).position(), 0.9f, 1e-4f);
    parameter(0).HP_LAST_HOST_MS -= 6000;  // the preset in between doesn't start the time again
    loadPreset(0.6f);
    EXPECT_NEAR(parameter(0).position(), 0.6f, 1e-4f);

    automate(0, 0.9f);
    update(true);
    // Makes 11 * 48000 / 64 = 8250 slices, eleven seconds of sound in far less real time. The hold
    // must therefore also run out by the sound played, not by the clock alone.
    for (int slice = 0; slice < 11 * 48000 / 64; ++slice) small.play();
    loadPreset(0.6f);
    EXPECT_NEAR(parameter(0).position(), 0.6f, 1e-4f) << "a bounce plays ten seconds in no time";
}

TEST_F(HostAndPreset, AMoveOfTheHostMakesItAnotherSound) {
    loadPreset(0.6f, true);
    // Set by hand, so that the load itself has no part in the result.
    small.chain.preset.PRESET_EDITED = Edited::no;
    automate(0, 0.6f);
    update(true);
    EXPECT_EQ(small.chain.preset.PRESET_EDITED, Edited::no) << "where it was";
    automate(0, 0.4f);
    update(true);
    EXPECT_EQ(small.chain.preset.PRESET_EDITED, Edited::moved);
}

// Mode -1 ignores even the user's locks. In mode 0 category 3 is kept and 1 is not, mode 1 keeps 3
// but not 4, mode 2 keeps 4 but not 9, and mode 3 goes by the user's own locks. What isn't kept
// falls back to the default, 0.3.
TEST_F(HostAndPreset, PresetLeavesLockedControlsAlone) {
    struct Case {
        int lockMode, category;
        bool isUserLocked, isKept;
    };
    constexpr Case cases[] = {
        { -1, 3, true, false }, { 0, 3, false, true },  { 0, 1, false, false }, { 1, 3, false, true },
        { 1, 4, false, false }, { 2, 4, false, true },  { 2, 9, false, false }, { 0, -1, false, false },
        { 3, 0, true, true },   { 3, 0, false, false },
    };
    for (const Case& c : cases) {
        small.chain.preset.PresetLockMode = c.lockMode;
        // The category is read from the master, and the user's locks are numbered by master index,
        // not by host parameter.
        small.chain.get_master(knob.settings)->settings.SG_VPG[KELO_VPG_LOCK] = c.category;
        locks.fill(false);
        locks[static_cast<std::size_t>(small.chain.get_master_index(knob.settings))] = c.isUserLocked;
        // Set again for each row, since the row before may have reset it.
        knob.settings.SG_GUI_POS_CURRENT_IN = 0.8f;
        theme.settings.SG_GUI_POS_CURRENT_IN = 1.0f;
        small.chain.HOST_PARAM_init_all_values_before_preset_Load(locks);
        EXPECT_FLOAT_EQ(knob.settings.SG_GUI_POS_CURRENT_IN, c.isKept ? 0.8f : 0.3f) << c.lockMode << ' ' << c.category;
        EXPECT_FLOAT_EQ(theme.settings.SG_GUI_POS_CURRENT_IN, 1.0f) << "a preset never changes the colours";
    }
}

// setFromEngine leaves the host uninformed until HOST_PARAM_notify_host runs. Of several moves in
// between, the host hears just the last, 0.7 and not 0.5, and a second call without a new move
// tells it nothing.
TEST_F(HostAndPreset, EngineNeverCallsTheHostInsideABlock) {
    struct Listener : juce::AudioProcessorParameter::Listener {
        void parameterValueChanged(int, float value) override { heard.push_back(value); }
        void parameterGestureChanged(int, bool) override {}
        std::vector<float> heard;
    } host;
    parameter(0).parameter()->addListener(&host);
    EXPECT_EQ(allocationsIn([&] {
                  parameter(0).setFromEngine(0.5f);
                  parameter(0).setFromEngine(0.7f);
                  update(true);
              }),
              0);
    EXPECT_TRUE(host.heard.empty());
    EXPECT_FLOAT_EQ(knob.settings.SG_GUI_POS_CURRENT_IN, 0.7f);
    small.chain.HOST_PARAM_notify_host();
    small.chain.HOST_PARAM_notify_host();
    EXPECT_THAT(host.heard, testing::ElementsAre(testing::FloatEq(0.7f)));
    // The listener lives on this test's stack while the parameter belongs to the fixture, so it
    // must be taken off before the test returns.
    parameter(0).parameter()->removeListener(&host);
}

// Hosts in touch mode record only what moves inside a gesture.
TEST_F(HostAndPreset, WhatIsPlayedIsOneGesture) {
    // Writes what the host hears as text: a bracket opens or closes a gesture, and a number is the
    // position in percent.
    struct Listener : juce::AudioProcessorParameter::Listener {
        void parameterValueChanged(int, float value) override { heard << ' ' << juce::roundToInt(100.0f * value); }
        void parameterGestureChanged(int, bool begins) override { heard << (begins ? " (" : " )"); }
        juce::String heard;
    } host;
    KELO_HOST_PARAM& control = parameter(0);
    control.parameter()->addListener(&host);
    // The time is passed in, so the pauses below don't depend on the speed of the machine.
    const auto tickAt = [&](std::uint32_t ms) { small.chain.HOST_PARAM_notify_host(ms); };

    // The first tick opens the gesture and a later note keeps it open. The last move goes out at
    // 1350: at 1700, after 350 ms, the gesture is still open, and at 1750, after 400 ms, it ends.
    // Later ticks add nothing.
    control.setFromPlayer(0.1f);
    tickAt(1000);
    tickAt(1300);
    control.setFromPlayer(0.2f);
    tickAt(1350);
    tickAt(1700);
    EXPECT_EQ(std::exchange(host.heard, {}), " ( 10 20");
    tickAt(1750);
    tickAt(9000);
    EXPECT_EQ(std::exchange(host.heard, {}), " )");

    control.setFromPlayer(0.3f);
    tickAt(9050);
    // The played gesture has to close before 40 is told to the host, or a host in touch mode would
    // record the preset.
    control.setFromEngine(0.4f);  // loading a preset isn't playing
    tickAt(9100);
    EXPECT_EQ(std::exchange(host.heard, {}), " ( 30 ) 40");

    control.setFromPlayer(0.5f);
    tickAt(9150);
    // Gestures must not nest, so the played one ends before the mouse opens its own. While the
    // mouse holds the knob, a pause of 500 ms doesn't end the gesture; endEdit() does.
    control.beginEdit();  // the mouse grabs the knob while the keyboard still moves it
    control.setFromPlayer(0.6f);
    tickAt(9200);
    tickAt(9700);
    control.endEdit();
    EXPECT_EQ(std::exchange(host.heard, {}), " ( 50 ) ( 60 )");
    control.parameter()->removeListener(&host);
}

// A host may send back a value it was given after the engine has moved on. Such an echo must
// neither move the control nor count as automation, while a real move must still get through, even
// one that happens to equal an earlier value.
TEST_F(HostAndPreset, AHostThatAnswersLateMovesNothingBack) {
    parameter(0).setFromEngine(0.5f);
    small.chain.HOST_PARAM_notify_host();
    // The engine moves on before the answer to 0.5 arrives, so the parameter itself must also
    // return to 0.7 after the echo.
    parameter(0).setFromEngine(0.7f);
    update(true);
    automate(0, 0.5f);  // the host sends back the value that it was given
    update(true);
    EXPECT_NEAR(knob.settings.SG_GUI_POS_CURRENT_IN, 0.7f, 1e-4f);
    EXPECT_NEAR(parameter(0).position(), 0.7f, 1e-4f);
    loadPreset(0.6f);
    EXPECT_NEAR(knob.settings.SG_GUI_POS_CURRENT_IN, 0.6f, 1e-4f) << "and this was no automation";

    // The host hasn't heard of 0.6 yet, so 0.9 can't be an echo, and it replaces the preset's
    // value that was still waiting to be sent.
    automate(0, 0.9f);  // before the host has been given the preset's value
    small.chain.HOST_PARAM_notify_host();
    update(true);
    EXPECT_NEAR(knob.settings.SG_GUI_POS_CURRENT_IN, 0.9f, 1e-4f) << "this one was meant";

    // Loaded as a project's state, because the automation to 0.9 would hold the knob against an
    // ordinary preset.
    loadPreset(0.3f, true);
    small.chain.HOST_PARAM_notify_host();
    automate(0, 0.8f);  // already on its way when the host was given the preset's value
    update(true);
    update(true);
    // This 0.3 arrives after the host's own 0.8. Taking it for a move would undo the host's last
    // word.
    automate(0, 0.3f);  // the preset's value, sent back
    update(true);
    EXPECT_NEAR(knob.settings.SG_GUI_POS_CURRENT_IN, 0.8f, 1e-4f) << "the last word is the host's";

    // Both values are handed to the host before it answers, so an echo of the older one, 0.2, has
    // to be recognised as well as that of the latest.
    for (const float position : { 0.2f, 0.7f }) {  // two presets in a row
        loadPreset(position, true);
        small.chain.HOST_PARAM_notify_host();
    }
    automate(0, 0.2f);  // the first one's value, sent back later than the second one was given
    update(true);
    update(true);
    automate(0, 0.7f);
    update(true);
    EXPECT_NEAR(knob.settings.SG_GUI_POS_CURRENT_IN, 0.7f, 1e-4f) << "the preset that was chosen last";

    loadPreset(0.4f, true);
    small.chain.HOST_PARAM_notify_host();
    // Here the return to 0.4 is a real move, unlike the echo of 0.3 above. What differs is the
    // time between: four blocks, each with a call to notify the host, pass at 1.0 before 0.4
    // arrives.
    for (const float position : { 1.0f, 0.4f }) {  // automation leaves the preset's value, and comes back to it
        automate(0, position);
        for (int block = 0; block < 4; ++block) {
            update(true);
            small.chain.HOST_PARAM_notify_host();
        }
        EXPECT_NEAR(knob.settings.SG_GUI_POS_CURRENT_IN, position, 1e-4f) << "automation soon after a preset";
    }
}

}  // namespace
}  // namespace tovex

// A host with motor faders, which sends back what it is told: late, rounded, thinned out or never.
#include "tests/chain/small_chain.h"

#include <gmock/gmock.h>

#include <deque>
#include <random>
#include <sstream>
#include <utility>

namespace tovex {
namespace {

// Says who may move the control in a story; who only names the case if it fails.
struct Movers {
    const char* who;
    bool mouse, player, presets, automation;
};

/// Some seconds in which these move one control, each after the other but within the way of an echo.
class Story : juce::AudioProcessorParameter::Listener {
public:
    // The listener is added after makeControl has run, so what the setup does to the parameter
    // isn't counted as the plug-in speaking.
    Story(const Movers& all, unsigned seed) : movers(all), random(seed) { control.parameter()->addListener(this); }
    ~Story() override { control.parameter()->removeListener(this); }

    /// Returns what went wrong.
    std::string tell() {
        // One to five acts. An act whose mover isn't in this case returns without doing anything.
        for (int acts = 1 + below(5); acts > 0; --acts) {
            const float goal = upTo(1.0f);
            switch (below(4)) {
                case 0:
                    drag(goal);
                    break;
                case 1:
                    play();
                    break;
                case 2:
                    loadPreset(goal);
                    break;
                default:
                    automate(goal);
            }
            // Half of the acts follow the one before without a pause, while its echoes are still
            // under way.
            if (below(2) == 0) wait(upTo(0.8f));
        }
        // Longer than the slowest echo, which takes half a second, so all of them have arrived and
        // been dealt with. Anything told in the half second after that can only be an answer to an
        // answer.
        wait(1.5);
        const int toldSoFar = told;
        wait(0.5);
        if (told != toldSoFar) fail("host and plug-in answer each other without end");
        if (openGestures != 0) fail("a gesture stays open");
        // The late echo of a surface may move the host itself away from its automation: then both must agree on that.
        if (!movers.automation || !isEchoing) expect(last, "the last move is lost");
        // The host may be off by the rounding of its echo, but the control and the sound are both
        // inside the plug-in and must match closely.
        if (std::abs(hostPosition - heard()) > rounding || std::abs(control.position() - heard()) > 1e-4f)
            fail("host, control and sound differ");
        if (!movers.automation && control.HP_LAST_HOST_MS != 0) fail("an echo counts as automation");
        return fault;
    }

private:
    // Moves in 1 to 30 steps of at least 10 ms, the last of which lands on the goal. After each
    // step the sound must be where the mouse is, whatever echoes came in meanwhile; only
    // automation may pull it away.
    void drag(float goal) {
        if (!movers.mouse) return;
        control.beginEdit();
        const float from = control.position();
        for (int step = 1, steps = 1 + below(30); step <= steps; ++step) {
            last = between(from, goal, step, steps);
            control.setFromEditor(last);
            wait(0.01);
            if (!movers.automation) expect(last, "the knob leaves the mouse");
        }
        control.endEdit();
    }
    void play() {
        // Without the player there are 0 notes, and the loop is skipped.
        for (int notes = movers.player ? 1 + below(30) : 0; notes > 0; --notes) {
            last = upTo(1.0f);
            control.setFromPlayer(last);
            wait(0.02);
            if (!movers.automation) expect(last, "an older note returns");
        }
    }
    // Follows the order of a real load: prepare the parameters, set the value, then let the
    // parameters take it over.
    void loadPreset(float position) {
        if (!movers.presets) return;
        Engine_FX_Chain& chain = small.chain;
        chain.HOST_PARAM_init_all_values_before_preset_Load(UserLocks{});
        knob.settings.SG_GUI_POS_CURRENT_IN = position;
        chain.HOST_PARAM_update_all_values_after_preset_Load(false, nullptr);
        last = control.position();  // automation may hold it
        if (!movers.automation && std::abs(last - position) > 1e-4f) fail("a preset has another one's value");
    }
    void automate(float goal) {
        const float from = hostPosition;
        // In half of the cases below(2) is 0 and the automation is a single jump to the goal.
        // Otherwise it has 1 to 30 steps.
        for (int step = 1, steps = movers.automation ? 1 + below(30) * below(2) : 0; step <= steps; ++step) {
            last = between(from, goal, step, steps);
            // Echoes that are due go first, so that automation overwrites them. isAutomated then
            // makes the following wait skip its first delivery, and the plug-in gets at least one
            // block with the automated position.
            deliver();
            write(last);
            isAutomated = true;
            wait(0.02);
        }
    }

    void parameterGestureChanged(int, bool begins) override { openGestures += begins ? 1 : -1; }
    // Called for changes from either side. Those that write makes are skipped, so told counts only
    // what the plug-in says, and an echo never causes another one by itself.
    void parameterValueChanged(int, float position) override {
        if (isHostWriting) return;
        ++told;
        hostPosition = position;
        if (!isEchoing) return;
        // With 7 bits there are 127 steps, so 0.5 becomes 64 / 127, about 0.504. 0 bits stands for
        // an exact echo.
        const float echo = bits == 0 ? position : std::round(position * steps()) / steps();
        // Each echo takes between half of wayBack and all of it, but never arrives before the one
        // ahead of it. deliver relies on this order when it stops at the first echo that isn't
        // due.
        const double due = std::max(echoes.empty() ? 0.0 : echoes.back().first, now + wayBack * (0.5 + upTo(0.5f)));
        // Drops a waiting echo only when a newer one takes its place, so the last position always
        // comes back.
        if (isThinning && !echoes.empty() && below(2) == 0) echoes.pop_back();
        echoes.emplace_back(due, echo);
    }
    void write(float position) {
        // Set even if the plug-in is already there and needs no call, since the host has moved all
        // the same.
        hostPosition = position;
        if (control.parameter()->getValue() == position) return;
        isHostWriting = true;
        control.parameter()->setValueNotifyingHost(position);
        isHostWriting = false;
    }
    void deliver() {
        for (; !echoes.empty() && echoes.front().first <= now; echoes.pop_front()) write(echoes.front().second);
    }
    // Plays whole blocks until the time is over, and at least one. With 32 slices a block lasts
    // about 43 ms, so even a wait of 10 ms takes that long.
    void wait(double seconds) {
        const double end = now + seconds;
        do {
            if (!std::exchange(isAutomated, false)) deliver();
            small.chain.HOST_PARAM_update_from_host(false, true);
            for (int slice = 0; slice < slices; ++slice) small.play();
            now += slices * 64 / 48000.0;
            // In a do loop, continue goes on to the condition, so the wait still ends on time. The
            // host is told at most every 50 ms, and less often if blocks are longer.
            if (now < nextTick) continue;
            small.chain.HOST_PARAM_notify_host(100000 + static_cast<std::uint32_t>(1000.0 * now));
            nextTick = now + 0.05;
        } while (now < end);
    }

    // Runs while the members are being initialised, so it may use only small and knob, which are
    // declared before control. The parameter is fetched after the rebuild, which takes in the new
    // knob.
    KELO_HOST_PARAM& makeControl() {
        knob.settings.SG_VPG[KELO_VPG_PRESET] = 0;
        small.chain.Rebuild_FX_and_send_to_GUI(false);
        small.chain.HOST_PARAM_update_from_host(false, false);
        return *small.chain.host.HOST_PARAMS[0];
    }
    float heard() const { return knob.settings.SG_GUI_POS_CURRENT_IN; }
    void expect(float position, const char* otherwise) {
        if (std::abs(heard() - position) > rounding) fail(otherwise);
    }
    void fail(const char* what) {
        // Keeps the first fault, since later ones are often only its consequences.
        if (!fault.empty()) return;
        std::ostringstream text;
        text << what << " after " << now << " s: " << heard() << ", moved to " << last << ", host " << hostPosition
             << "; echo of " << bits << " bits after " << (isEchoing ? wayBack : -1.0) << " s, blocks of "
             << 64 * slices;
        fault = text.str();
    }
    // Gives 0 to count - 1, so count must be at least 1.
    int below(int count) { return std::uniform_int_distribution(0, count - 1)(random); }
    float upTo(float most) { return std::uniform_real_distribution(0.0f, most)(random); }
    float steps() const { return static_cast<float>((1 << bits) - 1); }
    static float between(float from, float to, int step, int steps) {
        return from + (to - from) * static_cast<float>(step) / static_cast<float>(steps);
    }

    test::SmallChain small;
    SG& knob = small.addControl(0, 0, "KNOB", 0);
    KELO_HOST_PARAM& control = makeControl();
    // Half a step of a 7-bit echo, the coarsest one used, plus a little for arithmetic: about
    // 0.0041.
    static constexpr float rounding = 0.5f / 127.0f + 2e-4f;
    const Movers& movers;
    // Must stay above the members that draw from it. They draw in the order of declaration, so
    // moving one changes the story that belongs to each seed.
    std::mt19937 random;
    const int bits = std::array{ 0, 7, 10, 14, 16 }[static_cast<std::size_t>(below(5))];
    const bool isEchoing = below(4) != 0, isThinning = below(2) == 0;
    // Long ways of up to half a second occur only without the mouse; otherwise an echo takes at
    // most 50 ms.
    const double wayBack = upTo(!movers.mouse && below(2) == 0 ? 0.5f : 0.05f);
    // Blocks of 64 to 8192 samples. With the mouse, the longest is left out.
    const int slices =
        std::array{ 1, 2, 8, 32, 128 }[static_cast<std::size_t>(below(movers.mouse ? 4 : 5))];  // in a block
    std::deque<std::pair<double, float>> echoes;                                                // when they arrive
    double now = 0.0, nextTick = 0.05;
    float hostPosition = control.position(), last = hostPosition;
    int told = 0, openGestures = 0;
    bool isHostWriting = false, isAutomated = false;
    std::string fault;
};

TEST(ControlSurface, LeavesEachControlToWhoeverMovedItLast) {
    constexpr Movers cases[] = {
        { "mouse", true, false, false, false },
        { "player", false, true, false, false },
        { "presets", false, false, true, false },
        { "mouse, player and presets", true, true, true, false },
        { "automation", false, false, false, true },
        { "mouse and automation", true, false, false, true },
        { "presets and automation", false, false, true, true },
        { "player and automation", false, true, false, true },
        { "all", true, true, true, true },
    };
    for (const Movers& movers : cases) {
        // Nine cases of 50 stories each. A failure names its case and seed, and the same seed
        // tells the same story again.
        for (unsigned seed = 0; seed < 50; ++seed) {
            const std::string fault = Story(movers, seed).tell();
            ASSERT_EQ(fault, "") << movers.who << ", story " << seed;
        }
    }
}

// Audacity keeps the last position back until it is told another one, maybe minutes later.
TEST(ControlSurface, AudacityTakesNothingBackFromAKnobOrFromTheNextPreset) {
    struct Host : juce::AudioProcessorParameter::Listener {
        void parameterValueChanged(int, float position) override {
            // Passes on the position before the one just told: after 0.4, 0.5 and 0.7, it sends
            // 0.5 and keeps 0.7. The -1 at the start means that there is nothing to send.
            if (!isWriting) sent = std::exchange(kept, position);
        }
        void parameterGestureChanged(int, bool) override {}
        bool isWriting = false;
        float kept = -1.0f, sent = -1.0f;
    };
    test::SmallChain small;
    SG& knob = small.addControl(0, 0, "KNOB", 0);
    knob.settings.SG_VPG[KELO_VPG_PRESET] = 0;
    small.chain.Rebuild_FX_and_send_to_GUI(false);
    KELO_HOST_PARAM& control = *small.chain.host.HOST_PARAMS[0];
    control.isOnlyEchoed = true;
    Host host;
    control.parameter()->addListener(&host);
    std::uint32_t ms = 1000;
    const auto play = [&](double seconds) {
        // Each turn stands for 10 ms, so play(0.01) is one block and play(2.0) is 200.
        for (const double end = ms + 1000.0 * seconds; ms < end; ms += 10) {
            // Taking the position out means that it is written once and not again in every block.
            if (const float position = std::exchange(host.sent, -1.0f); position >= 0.0f) {
                host.isWriting = true;
                control.parameter()->setValueNotifyingHost(position);
                host.isWriting = false;
            }
            small.chain.HOST_PARAM_update_from_host(false, true);
            for (int slice = 0; slice < 8; ++slice) small.play();
            small.chain.HOST_PARAM_notify_host(ms);
        }
    };
    // The second round begins with the preset's 0.9 still kept by the host, so the next drag must
    // not be pulled back to it.
    for (const float goal : { 0.7f, 0.2f }) {
        control.beginEdit();
        for (const float position : { 0.4f, 0.5f, goal }) {
            control.setFromEditor(position);
            play(0.01);
        }
        control.endEdit();
        play(2.0);
        EXPECT_NEAR(knob.settings.SG_GUI_POS_CURRENT_IN, goal, 1e-4f);
        EXPECT_NEAR(control.parameter()->getValue(), goal, 1e-4f) << "what the host stores";

        small.chain.HOST_PARAM_init_all_values_before_preset_Load(UserLocks{});
        knob.settings.SG_GUI_POS_CURRENT_IN = 0.9f;
        small.chain.HOST_PARAM_update_all_values_after_preset_Load(false, nullptr);
        play(2.0);
        // When the host is told of the preset, it sends back the goal of the drag before, which
        // must not replace 0.9.
        EXPECT_NEAR(knob.settings.SG_GUI_POS_CURRENT_IN, 0.9f, 1e-4f) << "the preset's own";
    }
    control.parameter()->removeListener(&host);
}

// In touch mode, automation returns as soon as the hand lets go, through positions that the hand has just passed.
TEST(ControlSurface, AutomationIsFollowedAtOnceAndNeverAnswered) {
    struct Host : juce::AudioProcessorParameter::Listener {
        // Adds one only for changes that don't come from the host itself.
        void parameterValueChanged(int, float) override { told += !isWriting; }
        void parameterGestureChanged(int, bool) override {}
        bool isWriting = false;
        int told = 0;
    };
    struct Case {
        const char* after;
        void (*move)(KELO_HOST_PARAM&, float position);
    };
    constexpr Case cases[] = {
        { "the mouse", [](KELO_HOST_PARAM& control, float position) { control.setFromEditor(position); } },
        { "notes", [](KELO_HOST_PARAM& control, float position) { control.setFromPlayer(position); } },
        { "presets", [](KELO_HOST_PARAM& control, float position) { control.setFromEngine(position); } },
    };
    for (const Case& c : cases) {
        test::SmallChain small;
        const SG& knob = small.addControl(0, 0, "KNOB", 0);
        small.chain.Rebuild_FX_and_send_to_GUI(false);
        KELO_HOST_PARAM& control = *small.chain.host.HOST_PARAMS[0];
        Host host;
        control.parameter()->addListener(&host);
        std::uint32_t ms = 1000;
        // One block in the order of a real one: read the host, play, then tell the host. The clock
        // moves on 50 ms each time, as in the stories above.
        const auto play = [&] {
            small.chain.HOST_PARAM_update_from_host(false, true);
            small.play();
            small.chain.HOST_PARAM_notify_host(ms += 50);
        };
        for (const float position : { 0.5f, 0.6f, 0.7f }) {
            c.move(control, position);
            play();
        }
        // Each of the three moves was told once. The exchange also sets the count back to 0 for
        // the automation that follows.
        EXPECT_EQ(std::exchange(host.told, 0), 3) << c.after;
        // 0.603, 0.498 and 0.6 are within 0.003 of positions that the control has just told the
        // host, so they look like rounded echoes and must still be followed. 0.2 comes twice
        // because automation may also stand still.
        for (const float position : { 0.603f, 0.2f, 0.2f, 0.498f, 0.6f }) {
            host.isWriting = true;
            control.parameter()->setValueNotifyingHost(position);
            host.isWriting = false;
            play();
            EXPECT_NEAR(knob.settings.SG_GUI_POS_CURRENT_IN, position, 1e-4f) << "after " << c.after;
        }
        // Following automation must not make the plug-in tell the host anything, or it would
        // overwrite what it is reading.
        EXPECT_EQ(host.told, 0) << "after " << c.after;
        control.parameter()->removeListener(&host);
    }
}

}  // namespace
}  // namespace tovex

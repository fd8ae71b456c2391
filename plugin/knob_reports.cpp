// Reports to the window what has moved (values, curves, trails), fifteen times a second or faster, as the user prefers.

#include "engine/chain/messages/midi_messages.h"
#include "engine/chain/messages/view_messages.h"
#include "engine/chain/reports.h"
#include "engine/shapes/sg_looks.h"
#include "plugin/plugin_processor.h"

#include <algorithm>

namespace tovex {
namespace {

/// The generator whose output the control shows next to its own value, or null.
const SG* visualSourceOf(const SG_Settings& control, const Engine_FX_Chain& chain) noexcept {
    const bool canFollow =
        control.SG_MODE == SgMode::follow || control.SG_MODE == SgMode::lfo || control.SG_MODE == SgMode::out;
    // A negative index means that no generator is connected, so it must not get as far as the
    // lookup.
    if (!canFollow || control.CONNECTED_TO_CHILD_GUI_FOLLOW_LV < 0 || control.CONNECTED_TO_CHILD_GUI_FOLLOW_SG < 0)
        return nullptr;
    return chain.get_SG(
        { control.ID_RK, control.CONNECTED_TO_CHILD_GUI_FOLLOW_LV, 0, control.CONNECTED_TO_CHILD_GUI_FOLLOW_SG });
}

// A single point heavier than 0.001 is enough. Without one, new records alone cause no trail to be
// sent.
bool hasTrail(const SG_Settings& control) noexcept {
    return std::any_of(control.rec_ring.points.begin(), control.rec_ring.points.end(),
                       [](const auto& point) { return point.weight > 0.001f; });
}

// Copies the control's positions to its master and posts one report if anything differs from what
// was sent last. The marks are cleared even if the control has no master, and so nothing to report
// to.
void reportControl(Engine_FX_Chain& chain, SG& sg, bool resendsAll) noexcept {
    SG_Settings& control = sg.settings;
    const SG* const source = visualSourceOf(control, chain);
    // A control with a source is looked at each time, because the source moves without marking the
    // control.
    if (!control.value_updated && !control.rec_updated && !control.curve_changed && source == nullptr && !resendsAll)
        return;

    bool mustWait = false;  // until the window has lent more memory for curves
    const int position =
        control.SG_IS_CONNECTED_TO_MASTER && !control.SG_IS_MASTER ? chain.get_master_index(control) : -1;
    if (position >= 0) {
        SG& masterSg = *chain.MASTER_SG_CHAIN[static_cast<std::size_t>(position)];
        SG_Settings& master = masterSg.settings;
        // As long as -1 stands for the last one sent, the follow position starts from the output.
        // This must come before it is copied to the master.
        if (control.last_sent_follow == -1.0f) control.SG_GUI_POS_FOLLOW_OUT = control.SG_GUI_POS_CURRENT_OUT;
        master.SG_GUI_POS_CURRENT_IN = control.SG_GUI_POS_CURRENT_IN;
        master.SG_GUI_POS_CURRENT_OUT = control.SG_GUI_POS_CURRENT_OUT;
        master.SG_GUI_POS_FOLLOW_OUT = control.SG_GUI_POS_FOLLOW_OUT;
        if (control.SG_MODE != SgMode::out && masterSg.looks->SG_FINAL_LABEL[0] == '*')
            chain.Send_Label_Value_for_this_sg(&sg, true);

        const float value = control.SG_GUI_POS_CURRENT_IN, output = control.SG_GUI_POS_CURRENT_OUT;
        const float shown = source != nullptr ? source->settings.SG_GUI_POS_FOLLOW_OUT : control.SG_GUI_POS_FOLLOW_OUT;
        const bool hasNewCurve =
            control.curve_changed && !sg.SG_LFO_SHAPE.empty() && control.SG_GUI_SHOWS_AS == showsAsCurve;
        auto curve = hasNewCurve ? chain.lent.copyOf(shownCurveOf(sg)) : nullptr;
        // Only a curve that fits is worth waiting for. One that never could would keep its mark
        // for good and be tried again in every round.
        mustWait = hasNewCurve && curve == nullptr && LentMemory::fits(shownCurveOf(sg));
        const bool sendsCurve = hasNewCurve && !mustWait;
        // While the song is stopped there is no new trail, and the last one lies on the old curve.
        const bool sendsTrail = resendsAll || sendsCurve || (control.rec_updated && hasTrail(control));
        // Compared exactly with what was last sent, so a marked control that ended up where it was
        // costs no message.
        if (sendsCurve || sendsTrail || value != control.last_sent_in || output != control.last_sent_out ||
            shown != control.last_sent_follow)
            chain.post({ report::ElementMoved{
                             .generator = master,
                             .element = position,
                             .gridX = control.SG_GRID_X,
                             .gridY = control.SG_GRID_Y,
                             .shapeCount = std::max(1, static_cast<int>(sg.SG_LFO_SHAPE.size())),
                             .value = value,
                             .output = output,
                             .shown = shown,
                             .isFollowing = source != nullptr,
                             .hasCurve = sendsCurve,
                             .hasTrail = sendsTrail,
                             .trail = trailOf(control),
                         },
                         CommandPayload(std::move(curve)) });
        control.last_sent_in = value;
        control.last_sent_out = output;
        control.last_sent_follow = shown;
    }
    control.value_updated = control.rec_updated = false;
    // A curve that found no memory stays marked for the next round, while its values have already
    // gone out.
    control.curve_changed = mustWait;
}

}  // namespace

// Works at two paces: the open generator editor at most every 10 ms, the controls every 6 or 66
// ms. The controls are left out while that editor is on.
void KELOAudioProcessor::Update_Knobs_in_SG_CHAIN() noexcept {
    // A window that has stopped reading, perhaps behind a dialog of the host, must not miss reports that are sent only
    // once. Values can wait: their controls stay marked.
    if (isWindowBehind()) return;
    // The unsigned differences stay right when the counter wraps: 5 minus 4294967290 gives 11.
    const std::uint32_t now = juce::Time::getMillisecondCounter();
    if (constexpr std::uint32_t slotIntervalMs = 10;
        fx_chain.editor.SG_EDITOR_ON && fx_chain.editor.EDITOR_OPEN && now - slot_pulse_ms >= slotIntervalMs) {
        slot_pulse_ms = now;
        fx_chain.SG_EDITOR_SGC_Global_Update_to_GUI(fx_chain.editor.SG_EDITOR_ID, false);
    }
    const std::uint32_t intervalMs = pref_fastanimation.load(std::memory_order_relaxed) ? 6 : 66;
    if (now - knob_pulse_ms < intervalMs) return;
    knob_pulse_ms = now;
    const bool isOpen = fx_chain.editor.EDITOR_OPEN;
    // The exchange stands first so that the mark is cleared even with the window closed. Otherwise
    // old activity would be reported when it opens.
    if (std::exchange(fx_chain.midi.MIDI_ACTIVITY, false) && isOpen) post(report::MidiActivity{});
    if (isOpen && !fx_chain.editor.SG_EDITOR_ON) {
        // Taken only while the controls are shown. Until then the mark stays, and the first round
        // afterwards resends all trails.
        const bool resendsAll = std::exchange(fx_chain.editor.RECORD_CHANGED, false);
        for (const auto& sg : fx_chain.SGCHAIN) {
            SG_Settings& control = sg->settings;
            // Visibility is posted before the control's values, and once for each change that was
            // marked.
            if (std::exchange(control.link_post_pending, false))
                post(report::ElementVisible{ .element = fx_chain.get_master_index(control),
                                             .isVisible = control.visible });
            reportControl(fx_chain, *sg, resendsAll);
        }
    }
}

}  // namespace tovex

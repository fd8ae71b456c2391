// The inputs of a generator: the nodes that feed its slots, and its main input, which passes through the drawn curve.
#include "engine/dsp/toolbox/numeric.h"
#include "engine/shapes/fast_path.h"
#include "engine/shapes/sg_processor.h"
#include "engine/shapes/value_operations.h"

#include <algorithm>
#include <cmath>

namespace tovex {
namespace {

/// A selector or switch whose value goes straight through: its steps are meant to be steps.
bool isPlainSwitch(const SG& generator) noexcept {
    const SG_Settings& s = generator.settings;
    if (!isSelector(s)) return false;
    if (s.ID_LV < 0) return true;
    if (s.CONNECTED_TO_CHILD_GUI_FOLLOW_SG != -1 || generator.SG_LFO_SHAPE.size() != 1) return false;
    for (int slot : { InputSlot::up, InputSlot::down, InputSlot::inertia })
        if (s.SGC_GUI_CURRENT_IN[slot] > 0.0f) return false;
    const auto& segments = generator.SG_LFO_SHAPE.front().segments;
    return segments.size() == 1 && segments[0].y1 == 0.0f && segments[0].y2 == 1.0f && segments[0].cx == 0.5f &&
           segments[0].cy == 0.5f;
}

/// The largest step per sample with which the full range takes 8 v^4 seconds, v being the slot's value. Returns those
/// seconds, or -1 when the slot hasn't moved.
float followSpeedSlot(SG_Processor& node, int slot, float& step) noexcept {
    const SG_Processor* source = node.slotInput(slot);
    const float value = source != nullptr ? source->value_follow : node.sg->settings.SGC_GUI_CURRENT_IN[slot];
    if (value == node.last_slot_value[slot]) return -1.0f;
    node.last_slot_value[slot] = value;
    const float seconds = 8.0f * value * value * value * value;
    const float samples = seconds * static_cast<float>(node.sample_rate);
    step = samples > 1.0f ? 1.0f / samples : 1.0f;
    return seconds;
}

/// A slow rise makes the effect late. The LFO that feeds it runs ahead by the same time, up to 50 ms; beyond that the
/// rise is meant to be heard, and the lead shrinks again.
void askForLead(const SG_Processor& node, SG_Processor& input, float riseSeconds) noexcept {
    if (input.sg == nullptr || riseSeconds < 0.0f) return;
    const SG_Settings& source = input.sg->settings;
    if (source.SG_MODE != SgMode::lfo || source.SG_GUI_SHOWS_AS != showsAsCurve || source.read_ahead_label != 1 ||
        std::abs(source.ID_LV - node.sg->settings.ID_LV) > 1)
        return;
    input.readahead_seconds = std::min(riseSeconds, std::max(0.0f, 0.1f - riseSeconds));
}

/// What the window shows. A restored project and the host write parts of it, too, so each is compared.
bool showValue(SG_Settings& settings, float in, float out, float follow) noexcept {
    if (settings.SG_GUI_POS_CURRENT_IN == in && settings.SG_GUI_POS_CURRENT_OUT == out &&
        settings.SG_GUI_POS_FOLLOW_OUT == follow)
        return false;
    settings.SG_GUI_POS_CURRENT_IN = in;
    settings.SG_GUI_POS_CURRENT_OUT = out;
    settings.SG_GUI_POS_FOLLOW_OUT = follow;
    return true;
}

/// A value on its way to the target, no faster than its two limits, or swinging in like a mass.
struct Follower {
    float position, velocity;
    const float rise, fall, inertia;  // per sample; inertia 1 = none

    /// Replaces a slice's targets by the positions on the way there.
    void run(float* targets, int count) noexcept {
        if (inertia == 1.0f && keepsUpWith(targets, count)) {
            position = targets[count - 1];
            velocity = 0.0f;
            return;
        }
        for (int i = 0; i < count; ++i) {
            step(targets[i]);
            targets[i] = position;
        }
    }

    /// While a loudness falls slowly, most slices lie wholly below it, and their curve needn't be read.
    bool staysAbove(CurveReader& curve, const float* positions, int count) const noexcept {
        const float lowest = position - fall * static_cast<float>(count);
        if (inertia != 1.0f || fall >= 1.0f || curve.at(positions[0]) > lowest || !curve.neverFalls()) return false;
        float highest = positions[0];
        for (int i = 1; i < count; ++i) highest = std::max(highest, positions[i]);
        return curve.at(highest) <= lowest;
    }
    void sink(float* positions, int count) noexcept {
        for (int i = 0; i < count; ++i) positions[i] = position - fall * static_cast<float>(i + 1);
        position = positions[count - 1];
        velocity = 0.0f;
    }

    void step(float target) noexcept {
        if (inertia != 1.0f) return swing(target);
        position = std::clamp(target, position - fall, position + rise);
        velocity = 0.0f;
    }

private:
    /// Each target lies within the limits from the one before: most are slow enough, and all where nothing limits them.
    bool keepsUpWith(const float* targets, int count) const noexcept {
        if (!(targets[0] >= position - fall && targets[0] <= position + rise)) return false;
        int lags = 0;
        for (int i = 1; i < count; ++i)
            lags |= (targets[i] < targets[i - 1] - fall) | (targets[i] > targets[i - 1] + rise);
        return lags == 0;
    }

    void swing(float target) noexcept {
        const float damping = std::min(1.0f, std::sqrt(std::abs(position - target)) * 0.0001f + 0.9999f);
        // The pull doesn't weaken near the target, so the last swings would never end and would buzz. Those that take
        // less than 32 samples are cut off where the next step reaches the target. So is a swing that was stopped there
        // by the end of the range.
        const float fastestEnd = 8.0f * inertia * std::max(rise, fall), stepLength = std::abs(velocity);
        const bool isCaught = stepLength <= fastestEnd && std::abs(position - target) <= stepLength;
        position = clamp01(position + velocity);
        if (isCaught || position == target) {
            position = target;
            velocity = 0.0f;
        } else if (target > position) {
            velocity = std::min(rise, damping * (velocity + inertia * std::abs(velocity - rise)));
        } else {
            velocity = std::max(-fall, damping * (velocity - inertia * std::abs(velocity - fall)));
        }
    }
};

}  // namespace

bool SG_Processor::mustReadSlots() const noexcept {
    if (slots_move || !slots_read || is_edited) return true;
    // Others write into the settings, too: slots that nothing feeds, and the morph position, which then has to follow
    // its knob again.
    const SG_Settings& settings = sg->settings;
    const auto isNew = [&](int slot) {
        return !isFed(slot) && settings.SGC_GUI_CURRENT_IN[slot] != last_slot_value[slot];
    };
    return isNew(InputSlot::rate) || isNew(InputSlot::sync) ||
           last_slot_value[InputSlot::morph] != sg->get_morph_position();
}

void SG_Processor::processSlots(const SliceRun& run, bool editing) noexcept {
    SG_Settings& settings = sg->settings;
    for (int i = 0; i < children_count; ++i) {
        const int slot = children_slot[i];
        SG_Processor& child = *slot_node[slot];
        // Only "Thru" skips the Other input. While the Mixer merely hides it, an LFO there must still keep time.
        if (slot != InputSlot::other || proc_selector != ValueOperation::thru || editing)
            child.SG_Process_node_Process(run);

        // The editor's knob of a fed slot shows what arrives there.
        settings.SGC_GUI_CURRENT_IN[slot] = editing ? child.value_follow : child.value_in;
        settings.SGC_GUI_CURRENT_OUT[slot] = editing ? child.value_follow : child.value_out;
        settings.SGC_GUI_FOLLOW_OUT[slot] = child.value_follow;
        if (slot == InputSlot::morph) {
            if (settings.SG_MODE == SgMode::follow) settings.value_updated = true;
            if (child.sg->settings.value_updated) settings.curve_changed = true;
        }
    }
    if (!editing) return;
    run.editor->slot_value = run.editor->slot_value_b = settings.SGC_GUI_FOLLOW_OUT;
    for (int slot = 0; slot < InputSlot::count; ++slot) run.editor->slot_connected[slot] = slot_node[slot] != nullptr;
}

void SG_Processor::followInput(const SliceRun& run, bool editing) noexcept {
    SG_Settings& settings = sg->settings;
    sg->Update_SG_LFO_SHAPE_MORPHED(&settings.curve_changed, false);
    CurveReader curve(*sg, bezier, CurveReader::Input::position);

    // Not value_in, which wasn't updated while the effect slept.
    const float knob = clamp01(settings.SG_GUI_POS_CURRENT_IN);
    const float* positions = &knob;
    int perSample = 0;
    float translated[65];
    SG_Processor* const input = upstream != nullptr ? upstream : slotInput(InputSlot::in);
    if (input != nullptr) {
        positions = input->out;
        perSample = input->out_per_sample;
        // A rate that was set under another sync type keeps its period.
        const int from = settings.SG_SYNC_PARENT, to = settings.SG_SYNC;
        if (settings.ID_LV >= 0 && from > 0 && to > 0 && from != to) {
            for (int i = 0; i <= run.n * perSample; ++i) {
                const double seconds = SYNC_Translate_01_to_Real_Second(positions[i], from);
                translated[i] = clamp01(SYNC_Translate_Real_Second_to_01(seconds, to));
            }
            positions = translated;
        }
    }

    const float riseSeconds = followSpeedSlot(*this, InputSlot::up, rise_step);
    // A whole number of the finest steps between 0.5 and 1: falls are exact then, whatever slices they go through.
    constexpr float finest = 0x1p-24f;
    if (followSpeedSlot(*this, InputSlot::down, fall_step) >= 0.0f)
        fall_step = std::max(1.0f, std::round(fall_step / finest)) * finest;
    followSpeedSlot(*this, InputSlot::inertia, inertia);
    if (run.read_ahead && input != nullptr) askForLead(*this, *input, riseSeconds);

    const float target = curve.at(positions[0]);
    if (std::isinf(velocity)) {  // a song begins: no movement led up to it
        value_follow = target;
        velocity = 0.0f;
    }
    float next = target;
    const bool isAtRest = perSample == 0 && target == value_follow && velocity == 0.0f;
    if (isAtRest) {
        value_in = positions[0];
        value_out = out[0] = target;
        out_per_sample = 0;
    } else {
        const int last = run.n - 1, count = run.n + 1;  // one more than the slice has: the next one's first sample
        value_in = positions[last * perSample];
        Follower follower{ value_follow, velocity, rise_step, fall_step, inertia };
        const bool isSinking = perSample == 1 && follower.staysAbove(curve, positions, count);
        const auto move = [&](float* targets, int length) {
            isSinking ? follower.sink(targets, length) : follower.run(targets, length);
        };
        if (isSinking)
            out[last] = curve.at(value_in);
        else if (perSample == 1)
            curve.follow(positions, out, count);
        else
            std::fill(out, out + count, target);
        value_out = out[last];
        move(out, run.n);
        value_follow = follower.position;
        velocity = follower.velocity;
        move(out + run.n, 1);
        out_per_sample = 1;
        next = follower.position;
    }
    knows_next = input == nullptr || input->knows_next;
    if (!isPlainSwitch(*sg)) stretchFall(run.n);
    foreseen = knows_next ? next : 0.0f;  // from where nothing falls

    if (showValue(settings, value_in, value_out, value_follow) || !isAtRest) settings.value_updated = true;
    if (input != nullptr && !(isFed(InputSlot::in) && input == slot_node[InputSlot::in])) {
        settings.SGC_GUI_CURRENT_IN[InputSlot::in] = value_in;
        settings.SGC_GUI_CURRENT_OUT[InputSlot::in] = value_out;
        settings.SGC_GUI_FOLLOW_OUT[InputSlot::in] = value_follow;
    }
    if (editing) reportToEditor(run);
}

void SG_Processor::passInput(int n) noexcept {
    const SG_Processor& input = *upstream;
    const float next = input.at(n);
    block = &input;
    out[0] = input.out[0];
    out_per_sample = input.out_per_sample;
    if (out_per_sample == 0 && next != value_follow) {  // a jump needs a value for each sample: a fall is stretched
        std::fill_n(out, n + 1, next);
        out_per_sample = 1;
        block = this;
    }
    if (!isSelector(sg->settings) && (beginsToFall() || ramp_done < rampSamples)) {
        if (block != this) std::copy_n(input.out, n * out_per_sample + 1, out);
        stretchFall(n);
        block = this;
    }
    value_in = value_out = value_follow = input.at(n - 1);
    knows_next = input.knows_next;
    foreseen = knows_next ? next : 0.0f;  // from where nothing falls

    if (showValue(sg->settings, value_in, value_in, value_in)) sg->settings.value_updated = true;
}

bool SG_Processor::beginsToFall() const noexcept {
    constexpr float inaudible = 0.0001f;
    return out_per_sample == 1 && foreseen - out[0] > inaudible;
}

/// A value that falls from one slice to the next would click. It glides down over 64 samples instead, however many
/// slices that takes.
void SG_Processor::stretchFall(int n) noexcept {
    const auto remaining = [&](int sample) {
        return ramp_height * static_cast<float>(std::max(0, rampSamples - ramp_done - sample)) / rampSamples;
    };
    if (beginsToFall()) {
        ramp_height = remaining(0) + (foreseen - out[0]);
        ramp_done = 0;
    }
    if (ramp_done >= rampSamples) return;

    if (out_per_sample == 0) std::fill_n(out + 1, n, out[0]);
    out_per_sample = 1;
    for (int i = 0; i <= n; ++i) out[i] = clamp01(out[i] + remaining(i));
    ramp_done = static_cast<std::uint8_t>(ramp_done + n);
}

}  // namespace tovex

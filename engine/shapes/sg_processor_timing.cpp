// Time: how long a cycle lasts, where in it the song is, and the LFO and envelope that run on it.
#include "engine/dsp/rc_envelope.h"
#include "engine/dsp/toolbox/numeric.h"
#include "engine/shapes/fast_path.h"
#include "engine/shapes/sg_processor.h"
#include "engine/shapes/sync_rates.h"
#include "engine/shapes/value_operations.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <optional>

namespace tovex {
namespace {

bool isBarSynced(const SG_Settings& settings) noexcept {
    return settings.SG_SYNC == SgSync::bar || settings.SG_SYNC == SgSync::midiShot;
}

/// Sums of a few such numbers below 2 are exact, so a phase doesn't depend on the sizes of the slices that it went
/// through.
double roundedForSums(double cycles) noexcept {
    return (cycles + 1.0) - 1.0;
}

int syncTypeOf(float slotValue) noexcept {
    return quantize_01(slotValue, 10);
}

/// The segment that x lies in, searched from `hint` on, because phases move little.
int segmentAt(const std::vector<KELO_SHAPE_SEGMENT_Store>& segments, float x, int hint) noexcept {
    const int count = static_cast<int>(segments.size());
    for (int i = 0, index = std::clamp(hint, 0, std::max(count - 1, 0)); i < count; ++i, index = (index + 1) % count)
        if (const auto& segment = segments[index]; segment.x1 <= x && x < segment.x2) return index;
    return 0;
}

constexpr int triggersOfSlice = 66;  // entry that collects the bits of all samples

/// Ticks and steps start again on the same sample as the curve. Otherwise a cycle that ends a hair short of a sample
/// would trigger there and on the next one.
double cyclePhase(double phase) noexcept {
    return curvePosition(phase) > 0.0f ? phase : 0.0;
}

// A tick or a step that falls on a sample must not trigger one sample late.
constexpr double tickRounding = 1e-8;
int tickAt(double phase, double bars) noexcept {
    constexpr int ticksOfBar = 192;
    return static_cast<int>(cyclePhase(phase) * bars * ticksOfBar + tickRounding) % ticksOfBar;
}
int gridStepAt(double phase, int steps) noexcept {
    return static_cast<int>(cyclePhase(phase) * steps + tickRounding) % steps;
}

}  // namespace

void SG_Processor::followRateAndSync(const SliceRun& run) noexcept {
    SG_Settings& settings = sg->settings;
    const SG_Processor* const rateInput = slotInput(InputSlot::rate);
    const SG_Processor* const syncInput = slotInput(InputSlot::sync);
    const bool followsUpstream = upstream != nullptr && upstream->sg->settings.SG_MODE == SgMode::follow;

    float rate = settings.SGC_GUI_CURRENT_IN[InputSlot::rate];
    if (rateInput != nullptr)
        rate = rateInput->value_follow;
    else if (settings.SG_MODE == SgMode::follow && settings.SG_SYNC > 0 && followsUpstream &&
             upstream->sg->settings.SG_SYNC > 0)
        rate = upstream->value_follow;
    const float sync = syncInput != nullptr ? syncInput->value_follow : settings.SGC_GUI_CURRENT_IN[InputSlot::sync];

    const SG_Processor* const rateSource = slot_node[InputSlot::rate] != nullptr ? slot_node[InputSlot::rate]
                                           : followsUpstream                     ? upstream
                                                                                 : nullptr;
    const int sourceSync =
        rateSource != nullptr ? syncTypeOf(rateSource->sg->settings.SGC_GUI_FOLLOW_OUT[InputSlot::sync]) : SgSync::none;

    settings.SG_SYNC_BAR_IN_SECOND = run.bar_seconds;
    if (run.tempo_changed) settings.resync = true;
    if (rate != last_slot_value[InputSlot::rate] || sync != last_slot_value[InputSlot::sync] ||
        sourceSync != settings.SG_SYNC_PARENT || run.tempo_changed) {
        last_slot_value[InputSlot::rate] = effective_rate = rate;
        last_slot_value[InputSlot::sync] = sync;
        settings.SG_SYNC = syncTypeOf(sync);
        settings.SG_SYNC_PARENT = sourceSync;
        if (sourceSync != SgSync::none && settings.SG_SYNC != SgSync::none && sourceSync != settings.SG_SYNC) {
            // Set under another sync type, it keeps its period.
            effective_rate =
                SYNC_Translate_Real_Second_to_01(SYNC_Translate_01_to_Real_Second(rate, sourceSync), settings.SG_SYNC);
            if (settings.SG_SYNC <= SgSync::note) settings.SG_UNIT = settings.SG_SYNC - 1;
        }
    }

    if (!isBarSynced(settings)) return;  // the others keep the step they have
    const double step = mult_values_INV[quantize_01(effective_rate, rateSteps)] / (sample_rate * run.bar_seconds);
    if (step == settings.lfo_step || !std::isfinite(step)) return;
    settings.lfo_step = step;
    settings.resync = true;
}

/// Takes the phase from the song's position whenever the song isn't where it should be after the last slice, on
/// request, and once a second to correct what rounding and the host's clock add up to.
void SG_Processor::alignWithSong(const SliceRun& run) noexcept {
    SG_Settings& settings = sg->settings;
    const TransportInfo& song = *run.info;
    if (!song.isPlaying) {
        next_ppq = -std::numeric_limits<double>::infinity();
        return;
    }
    // Half a millisecond or so: hosts round their positions. While the host is stopped, a free-running song begins each
    // block at the same place, so only a leap forward counts there.
    constexpr double tolerance = 0.001;
    const double leap = song.ppq - next_ppq;
    next_ppq = song.ppq + run.n * song.bpm / (60.0 * sample_rate);

    if (run.isContinued) return;
    resync_counter = std::min(resync_counter + run.n + run.pending, 1 << 30);  // without a host it counts for days
    const bool isDue = run.transport_sync && resync_counter > sample_rate;
    const bool hasLeapt = leap > tolerance || (run.transport_sync && leap < -tolerance);
    if (!settings.resync && !isDue && !hasLeapt) return;

    settings.resync = false;
    resync_counter = 0;
    const double bars = song.ppq / std::clamp(song.numerator, 1, 64);
    const double cycles = bars * mult_values_INV[quantize_01(effective_rate, rateSteps)];
    settings.lfo_phase = roundedForSums(finiteOr(turn(cycles * last_speed), 0.0));
}

namespace {

/// Bends an LFO's phase through the curve of another one, which feeds its Other slot.
class PhaseWarp {
public:
    PhaseWarp(const SG_Processor& node, float nodeSpeed) noexcept
        : source(*node.slot_node[InputSlot::other]), speed(nodeSpeed) {
        ratio = source.sg->settings.lfo_step / node.sg->settings.lfo_step;
        if (ratio >= 1.0) ratio *= source.last_speed;
        if (!(ratio > 0.0 && std::isfinite(ratio))) ratio = 1.0;
        curve = source.sg->Update_SG_LFO_SHAPE_MORPHED(&node.sg->settings.curve_changed, false);
        curves = node.bezier;

        const SG_Processor* const mixer = node.slot_node[InputSlot::mixer];
        const SG_Processor* const morph = source.slot_node[InputSlot::morph];
        if (mixer == nullptr || morph == nullptr || morph->value_out <= 0.0f) return;
        const auto steps = static_cast<float>(mixer->sg->settings.SG_GRID_X);
        shift = clamp01(mixer->value_out);
        if (mixer->sg->settings.SG_GRID_SNAP == 1 && steps >= 1.0f) shift = std::floor(shift * steps) / steps;
    }

    float at(float position, int sample) const noexcept {
        if (ratio >= 1.0) {  // the other LFO runs through several cycles in one of ours
            const double cycles = position * ratio, whole = std::floor(cycles);
            position = static_cast<float>(
                (curve->get_value_at_X_Position(static_cast<float>(cycles - whole), curves) + whole) / ratio);
        } else {
            position = static_cast<float>(turn(source.at(sample) / ratio * std::max(speed, 1.0f)));
        }
        const float shifted = clamp01(position) + shift;
        return shift > 0.0f && shifted >= 1.0f ? shifted - 1.0f : std::min(shifted, 1.0f);
    }

private:
    const SG_Processor& source;
    KELO_SHAPE_Store* curve;
    fast_Bezier* curves;
    double ratio;
    float speed, shift = 0.0f;
};

}  // namespace

void SG_Processor::runLfo(const SliceRun& run, bool editing) noexcept {
    SG_Settings& settings = sg->settings;
    const KELO_SHAPE_Store& shape = *sg->Update_SG_LFO_SHAPE_MORPHED(&settings.curve_changed, false);
    if (shape.speed != last_speed) {
        last_speed = shape.speed;
        resync_counter = 0;  // between two shapes the speed slides, and so must the phase
        if (settings.SG_SHAPE_MORPH_MODE == MorphMode::nearest || last_speed == 1.0f) settings.resync = true;
    }
    if (proc_selector == ValueOperation::chaos) return;  // a random walk in place of the curve

    if (isBarSynced(settings)) alignWithSong(run);
    double advance = roundedForSums(turn(settings.lfo_step * last_speed));
    if (!run.info->isPlaying && settings.SG_SYNC != SgSync::midiShot) {
        settings.lfo_phase = advance = 0.0;
        last_tick = last_segment = last_grid_step = -1;  // so that the first beat of the song triggers
    }
    const double readAheadCycles =
        run.read_ahead ? readahead_seconds * sample_rate * settings.lfo_step * last_speed : 0.0;
    const double start = settings.lfo_phase + roundedForSums(turn(shape.start + readAheadCycles));

    const bool triggers = settings.SG_GENERATES_KELO_TRIGS && advance > 0.0;
    const bool warps = proc_selector == ValueOperation::retime && slot_node[InputSlot::other] != nullptr;
    std::optional<PhaseWarp> warp;
    if (warps) warp.emplace(*this, last_speed);
    CurveReader curve(*sg, bezier, CurveReader::Input::phase);
    const float previousPosition = value_in;

    out_per_sample = advance > 0.0 || warps;
    knows_next = true;
    const int count = out_per_sample == 1 ? run.n : 1;
    const auto phaseOf = [&](int sample) { return turn(start + sample * advance); };
    // One value more than the slice has: the next one's first sample.
    if (warps) {
        for (int i = 0; i <= count; ++i) {
            const float position = warp->at(curvePosition(phaseOf(i)), i);
            out[i] = curve.at(position);
            if (i == count) break;
            value_in = position;
            if (triggers) reportTrigger(run, i, position);
        }
    } else {
        curve.run(start, advance, out, count + 1);
        value_in = curvePosition(phaseOf(count - 1));
        if (triggers) reportTriggers(run, count, start, advance);
    }
    value_out = value_follow = out[count - 1];
    settings.lfo_phase = turn(settings.lfo_phase + run.n * advance);

    settings.SG_GUI_POS_CURRENT_IN = value_in;
    settings.SG_GUI_POS_CURRENT_OUT = settings.SG_GUI_POS_FOLLOW_OUT = value_out;
    settings.value_updated = true;
    if (editing) reportToEditor(run);
    if (settings.SG_IS_CONNECTED_TO_MASTER) recordTrail(run, previousPosition);
}

void SG_Processor::reportTriggers(const SliceRun& run, int count, double start, double advance) noexcept {
    // Halves that hold no event are passed over, until the samples with one are left.
    const auto report = [&](const auto& self, int from, int length) noexcept -> void {
        const double first = turn(start + from * advance), last = turn(start + (from + length - 1) * advance);
        if (isUneventful(first, last, advance * length)) {
            last_phase = curvePosition(last);
        } else if (length == 1) {
            reportTrigger(run, from, first);
        } else {
            self(self, from, length / 2);
            self(self, from + length / 2, length - length / 2);
        }
    };
    report(report, 0, count);
}

double SG_Processor::barsOfCycle() const noexcept {
    return isBarSynced(sg->settings) ? mult_values[quantize_01(effective_rate, rateSteps)] : 1.0;
}

/// Most slices lie between two ticks, in one segment and one step of the grid. `way` is their length in cycles.
bool SG_Processor::isUneventful(double first, double last, double way) const noexcept {
    const auto& segments = sg->SG_LFO_SHAPE_MORPHED.segments;
    const auto segment = static_cast<std::size_t>(last_segment);
    const double bars = barsOfCycle();
    const int steps = sg->settings.SG_GRID_X;
    if (last_segment < 0 || segment >= segments.size() || way >= 0.5 || way * bars >= 0.5) return false;
    const float from = curvePosition(first), to = curvePosition(last);
    return from >= last_phase && to >= from && from >= segments[segment].x1 && to < segments[segment].x2 &&
           tickAt(first, bars) == last_tick && tickAt(last, bars) == last_tick &&
           (steps < 1 || (gridStepAt(first, steps) == last_grid_step && gridStepAt(last, steps) == last_grid_step));
}

void SG_Processor::reportTrigger(const SliceRun& run, int sample, double phase) noexcept {
    constexpr int newSegment = 0x1, firstDivision = 0x4, newGridStep = 0x2000;
    constexpr int divisions[] = { 96, 64, 48, 32, 24, 16, 12, 8, 6, 4, 3 };  // in ticks

    const auto& segments = sg->SG_LFO_SHAPE_MORPHED.segments;
    const float position = curvePosition(phase);
    int found = 0;

    const int tick = tickAt(phase, barsOfCycle());
    if (tick != last_tick)
        for (int i = 0; i < static_cast<int>(std::size(divisions)); ++i)
            if (tick % divisions[i] == 0) found |= firstDivision << i;
    last_tick = tick;

    if (position < last_phase && segments.size() == 1) last_segment = -1;
    last_phase = position;
    const int segment = segmentAt(segments, position, last_segment);
    if (segment != last_segment) found |= newSegment;
    last_segment = segment;

    if (const int steps = sg->settings.SG_GRID_X; steps >= 1) {
        const int step = gridStepAt(phase, steps);
        if (step != last_grid_step) found |= newGridStep;
        last_grid_step = step;
    }
    run.triggers[sample] |= found;
    run.triggers[triggersOfSlice] |= found;
}

/// The last two places of the knob and of what it moves, from which the view draws a fading trail.
void SG_Processor::recordTrail(const SliceRun& run, float previousPosition) noexcept {
    SG_Settings& settings = sg->settings;
    settings.rec_updated = true;
    settings.rec_counter += run.n;
    if (settings.rec_counter < settings.rec_interval) return;
    settings.rec_counter -= settings.rec_interval;

    auto& [points, index] = settings.rec_ring;
    auto& point = points[index];
    index = (index + 1) % 2;
    const auto& other = points[index];
    point.x = follow_target != nullptr ? previousPosition : value_in;
    point.y = follow_target != nullptr ? follow_target->settings.SG_GUI_POS_FOLLOW_OUT : value_follow;
    point.weight = run.info->isPlaying ? std::min(std::abs(point.y - other.y) * 1.8f + 1.0f, 2.0f) : 0.0f;
    for (auto& each : points) {
        each.weight = (each.weight * 0.97f) * (each.weight * 0.97f);
        if (each.weight < 0.01f) each.weight = 0.0f;
    }
}

void SG_Processor::runEnvelope(const SliceRun& run) noexcept {
    if (env == nullptr) return;  // effect parameters have none
    const bool isOpen = run.gate != nullptr && *run.gate != -1;
    if (isOpen != env_gate) isOpen ? env->note_on() : env->note_off();
    env_gate = isOpen;

    using Envelope = kqv::dsp::ctrl::env::AdsrRc;
    struct Input {
        int slot;
        void (Envelope::*set)(float) noexcept;
        bool isTime;
    };
    static constexpr Input inputs[] = { { InputSlot::attack, &Envelope::set_atk_time, true },
                                        { InputSlot::decay, &Envelope::set_dcy_time, true },
                                        { InputSlot::sustain, &Envelope::set_sus_lvl, false },
                                        { InputSlot::release, &Envelope::set_rls_time, true } };
    for (std::size_t i = 0; i < std::size(inputs); ++i) {
        const SG_Processor* const source = slot_node[inputs[i].slot];
        if (source == nullptr || source->out[0] == env_last[i]) continue;
        const float value = env_last[i] = source->out[0], square = value * value;
        (env.get()->*inputs[i].set)(inputs[i].isTime ? square * square * 32.0f + 0.001f : value);  // 1 ms to 32 s
    }

    env->process_block(out, run.n);
    out[run.n] = out[run.n - 1];
    knows_next = false;
    out_per_sample = 1;
}

void SG_Processor::copyUpstream() noexcept {
    if (upstream == nullptr) return;
    static_cast<SgBlock&>(*this) = *upstream;
    knows_next = upstream->knows_next;
    value_in = upstream->value_in;
    value_out = upstream->value_out;
    value_follow = upstream->value_follow;
}

}  // namespace tovex

#include "engine/shapes/value_operations.h"

#include "engine/dsp/toolbox/numeric.h"
#include "engine/shapes/sg_processor.h"

#include <juce_core/juce_core.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

namespace tovex {
namespace {

/// What an operation reads during one slice: the block of a node, or one value where no node feeds the slot.
struct Signal {
    const float* values;
    int perSample = 0;
    bool knowsNext = true;

    explicit Signal(const float& constant) noexcept : values(&constant) {}
    explicit Signal(const SG_Processor& node) noexcept
        : values(node.out), perSample(node.out_per_sample), knowsNext(node.knows_next) {}

    float at(int sample) const noexcept { return values[sample * perSample]; }
};

Signal slotSignal(const SG_Processor& node, int slot, const float& absent) noexcept {
    const SG_Processor* input = node.slotInput(slot);
    return input != nullptr ? Signal(*input) : Signal(absent);
}

/// The node's own value. At rest it is kept aside, because the result goes into the same block.
struct OwnSignal : Signal {
    explicit OwnSignal(const SG_Processor& node) noexcept : Signal(node), resting(node.out[0]) {
        if (perSample == 0) values = &resting;
    }
    OwnSignal(const OwnSignal&) = delete;
    float resting;
};

constexpr float middle = 0.5f;

void setConstant(SG_Processor& node, float value) noexcept {
    node.out[0] = clamp01(value);
    node.out_per_sample = 0;
    node.knows_next = true;
}

/// Writes valueAt(i) for every sample and for the first one of the next slice; `inputs` are what the formula reads.
template <typename Formula, typename... Inputs>
void compute(SG_Processor& node, int n, Formula valueAt, const Inputs&... inputs) noexcept {
    const int last = (inputs.perSample | ...) != 0 ? n : 0;
    for (int i = 0; i <= last; ++i) node.out[i] = clamp01(valueAt(i));
    node.out_per_sample = last > 0 ? 1 : 0;
    node.knows_next = (inputs.knowsNext && ...);
}

/// The same where sound, triggers or chance decide, so that the next slice's first sample can't be known.
template <typename Formula>
void computeLive(SG_Processor& node, int n, Formula valueAt) noexcept {
    for (int i = 0; i < n; ++i) node.out[i] = clamp01(valueAt(i));
    node.out[n] = node.out[n - 1];
    node.out_per_sample = 1;
    node.knows_next = false;
}

// The three families. Their formulas take the node's own value a, the Other input b and the Mixer input m, or sound.

template <auto formula>
void pointByPoint(SG_Processor& node, const SliceRun& run) noexcept {
    const OwnSignal a(node);
    const Signal b = slotSignal(node, InputSlot::other, node.sg->settings.SGC_GUI_FOLLOW_OUT[InputSlot::other]);
    compute(
        node, run.n, [&](int i) { return formula(a.at(i), b.at(i)); }, a, b);
}

template <auto formula>
void mixing(SG_Processor& node, const SliceRun& run) noexcept {
    const OwnSignal a(node);
    const Signal b = slotSignal(node, InputSlot::other, middle), m = slotSignal(node, InputSlot::mixer, middle);
    compute(
        node, run.n, [&](int i) { return formula(a.at(i), b.at(i), m.at(i)); }, a, b, m);
}

template <auto formula>
void audio(SG_Processor& node, const SliceRun& run) noexcept {
    computeLive(node, run.n, [&](int i) { return formula(run.left[i], run.right[i]); });
}

constexpr auto waveform = [](float left, float right) { return (left + right) * 0.25f + 0.5f; };
constexpr auto level = [](float left, float right) { return (std::abs(left) + std::abs(right)) * 0.5f; };

/// The "dry/wet" law: both sides are full in the middle.
float dryWet(float dry, float wet, float mix) noexcept {
    return clamp01(2.0f * (1.0f - mix)) * dry + clamp01(2.0f * mix) * wet;
}

// Operations with rules of their own.

void switchedLevel(SG_Processor& node, const SliceRun& run) noexcept {
    const SG_Processor* mixer = node.slot_node[InputSlot::mixer];
    if (mixer == nullptr) return;
    const OwnSignal a(node);
    const Signal m(*mixer);
    computeLive(node, run.n, [&](int i) { return m.at(i) > 0.5f ? level(run.left[i], run.right[i]) : a.at(i); });
}

void noise(SG_Processor& node, const SliceRun& run) noexcept {
    const auto& settings = node.sg->settings;
    const Signal amount = slotSignal(node, InputSlot::other, settings.SGC_GUI_FOLLOW_OUT[InputSlot::other]);
    juce::Random random(node.ppq_anchor >= 0 ? node.ppq_anchor : settings.ID_LV * 1000 + settings.ID_SG);
    computeLive(node, run.n, [&](int i) { return (random.nextFloat() - 0.5f) * amount.at(i) + 0.5f; });
    node.ppq_anchor = random.getSeed();
}

/// The slope of the value, mixed in by the Other input. A value at rest gives the middle.
void derive(SG_Processor& node, const SliceRun& run) noexcept {
    const OwnSignal a(node);
    const Signal b = slotSignal(node, InputSlot::other, node.sg->settings.SGC_GUI_FOLLOW_OUT[InputSlot::other]);
    float previous = node.slope_memory;
    for (int i = 0; i <= run.n; ++i) {
        const float value = a.at(i), slope = clamp01((value - previous) * 500.0f + 0.5f);
        if (i < run.n) node.slope_memory = value;  // sample n is repeated as the next slice's first one
        previous = value;
        node.out[i] = clamp01((1.0f - b.at(i)) * value + b.at(i) * slope);
    }
    node.out_per_sample = 1;
    node.knows_next = a.knowsNext && b.knowsNext;
}

void playState(SG_Processor& node, const SliceRun& run) noexcept {
    setConstant(node, run.info->isPlaying ? 1.0f : 0.0f);
}

/// An echo of the value. The Other input sets its time, up to two seconds; at 0 the delay line stops.
void delay(SG_Processor& node, const SliceRun& run) noexcept {
    if (node.delay_buffer == nullptr && node.delay_store != nullptr && !node.delay_store->empty()) {
        node.delay_buffer = std::move(node.delay_store->back());
        node.delay_store->pop_back();
    }
    constexpr float none = 0.0f;
    const OwnSignal a(node);
    const Signal m = slotSignal(node, InputSlot::mixer, middle), time = slotSignal(node, InputSlot::other, none);
    for (int i = 0; i <= run.n; ++i) {
        const float value = a.at(i);
        const bool hasEcho = node.delay_buffer != nullptr && time.at(i) > 0.0f;
        float* const memory = hasEcho ? &node.delay_buffer[static_cast<std::size_t>(node.delay_position)] : nullptr;
        node.out[i] = clamp01(dryWet(value, hasEcho ? *memory : 0.0f, m.at(i)));
        if (!hasEcho || i == run.n) continue;  // sample n is repeated as the next slice's first one
        *memory = value;
        const double length = std::min(node.sample_rate * 2.0 * time.at(i), delayCapacity - 1.0);
        if (++node.delay_position >= static_cast<int>(length)) node.delay_position = 0;
    }
    node.out_per_sample = 1;
    node.knows_next = a.knowsNext && m.knowsNext && time.knowsNext;
}

/// The upstream value where the Other input is low.
void switchToUpstream(SG_Processor& node, const SliceRun& run) noexcept {
    const SG_Processor* other = node.slot_node[InputSlot::other];
    if (node.upstream == nullptr || other == nullptr) return;
    const OwnSignal a(node);
    const Signal b(*other), u(*node.upstream);
    compute(
        node, run.n, [&](int i) { return b.at(i) < 0.5f ? u.at(i) : a.at(i); }, a, b, u);
}

void gate(SG_Processor& node, const SliceRun& run) noexcept {
    const SG_Processor *other = node.slot_node[InputSlot::other], *mixer = node.slot_node[InputSlot::mixer];
    if (node.upstream == nullptr || other == nullptr || mixer == nullptr) return;
    const Signal b(*other), m(*mixer), u(*node.upstream);
    compute(
        node, run.n, [&](int i) { return m.at(i) < 0.5f ? u.at(i) : b.at(i) * u.at(i); }, b, m, u);
}

void upstreamBeforeRange(SG_Processor& node, const SliceRun& run) noexcept {
    if (node.upstream == nullptr) return setConstant(node, node.sg->settings.SGC_GUI_FOLLOW_OUT[InputSlot::other]);
    const SG_Processor& up = *node.upstream;
    const bool isScaled = up.slotInput(InputSlot::range) != nullptr && up.slotInput(InputSlot::offset) != nullptr;
    const SgBlock& block = isScaled ? up.work : up;
    Signal u(up);
    u.values = block.out;
    u.perSample = block.out_per_sample;
    compute(
        node, run.n, [&](int i) { return u.at(i); }, u);
}

/// Takes the upstream value whenever the rhythm that the Other input selects strikes, and holds it in between.
void holdOnTriggers(SG_Processor& node, const SliceRun& run) noexcept {
    const SG_Processor* other = node.slot_node[InputSlot::other];
    if (node.upstream == nullptr || other == nullptr) return;
    const OwnSignal a(node);
    const Signal b(*other), u(*node.upstream);
    computeLive(node, run.n, [&](int i) {
        const int bit = triggerBit(quantize_01(b.at(i), triggerChoices));
        if (bit == 0) return a.at(i);
        if ((run.triggers[i] & bit) != 0) node.held_sample = u.at(i);
        return node.held_sample >= 0.0f ? node.held_sample : u.at(i);
    });
}

void heldVelocity(SG_Processor& node, const SliceRun&) noexcept {
    setConstant(node, node.sg->settings.hold_value);
}

void heldNote(SG_Processor& node, const SliceRun& run) noexcept {
    if (node.held_value < 0.0f) node.held_value = run.note_value;
    setConstant(node, node.held_value);
}

/// The next stretch of a random walk: half a cosine from the value reached so far to a new one within -1..1.
void drawStretch(SG_Settings& s, juce::Random& random, float cycleSamples, bool isFirst) noexcept {
    constexpr int range = 32768, tries = 9;
    // The first stretch after a restart leads to where it would lead from rest. So the seed alone decides, and
    // everything after it repeats.
    const float from = isFirst ? 0.0f : s.walk_value;
    float length = 0.0f, height = 0.0f;
    for (int attempt = 0; attempt <= tries; ++attempt) {
        length = static_cast<float>(random.nextInt(range)) / 16384.0f;
        height = attempt < tries ? static_cast<float>(random.nextInt(range)) / 16384.0f - 1.0f : 0.0f;
        if (std::abs(from - 2.0f * height) <= 1.0f) break;
    }
    s.walk_amp = height + 0.5f * (s.walk_value - from);
    s.walk_offset = s.walk_value - s.walk_amp;
    s.walk_period = (length * 0.5f + 0.5f) * cycleSamples;
    s.walk_counter = 0.0f;
}

/// A smooth random walk at the pace of the LFO. It starts again where the song starts or loops, when its inputs change,
/// and with the Mixer up on every beat. The beat is its seed, so a song sounds the same each time it is played.
void chaos(SG_Processor& node, const SliceRun& run) noexcept {
    SG_Settings& s = node.sg->settings;
    const TransportInfo& info = *run.info;
    const auto& segments = node.sg->SG_LFO_SHAPE_MORPHED.segments;
    if (!segments.empty() && segments.front().y2 == 0.0f) return setConstant(node, 1.0f);

    // Nearest beat. The hair above a half settles positions that differ by rounding only.
    const auto beatAt = [](double ppq) { return static_cast<std::int64_t>(std::floor(ppq + 0.500001)); };
    const double start = finiteOr(info.ppq, 0.0);
    const bool wasPlaying = std::exchange(s.walk_playing, info.isPlaying);
    const bool samePace = s.lfo_step == std::exchange(s.walk_rate, s.lfo_step);
    bool restart = !samePace || !wasPlaying || (info.isLooping && s.walk_ppq > beatAt(start));
    if (!info.isPlaying) return setConstant(node, 0.0f);

    constexpr float none = 0.0f;
    const Signal variations = slotSignal(node, InputSlot::other, none);
    const Signal mixer = slotSignal(node, InputSlot::mixer, none);
    const double samplesPerBeat = node.sample_rate * 60.0 / info.bpm;
    const float cycleSamples = static_cast<float>(std::max(1.0, std::floor(1.0 / s.lfo_step + 0.5)));
    juce::Random random(node.ppq_anchor >= 0 ? node.ppq_anchor : beatAt(start));
    computeLive(node, run.n, [&](int i) {
        const double ppq = start + i / samplesPerBeat;
        const std::int64_t beat = beatAt(ppq), variation = quantize_01(variations.at(i), 100);
        restart |= variation != s.walk_other || (mixer.at(i) >= 0.5f && beat != s.walk_ppq);
        if (restart) {
            s.walk_countdown = static_cast<int>(std::lround((ppq - std::floor(ppq)) * samplesPerBeat));
            s.walk_seed = beat + variation;
            restart = false;
        }
        s.walk_other = variation;
        s.walk_ppq = beat;

        s.walk_counter += 1.0f;
        if (s.walk_countdown == 0) random.setSeed(s.walk_seed);
        if (s.walk_countdown == 0 || s.walk_counter >= s.walk_period)
            drawStretch(s, random, cycleSamples, s.walk_countdown == 0);
        s.walk_countdown = std::max(-1, s.walk_countdown - 1);
        const float turn = s.walk_counter / s.walk_period * std::numbers::pi_v<float>;
        s.walk_value = std::clamp(std::cos(turn) * s.walk_amp + s.walk_offset, -1.0f, 1.0f);
        s.walk_counter += 1.0f;  // two steps a sample
        return s.walk_value * 0.5f + 0.5f;
    });
    node.ppq_anchor = random.getSeed();
}

struct Row {
    int operation;
    void (*compute)(SG_Processor&, const SliceRun&) noexcept;  // null leaves the value as it is
    bool movesByItself = false;
};
using Op = ValueOperation;

constexpr Row operations[] = {
    { Op::thru, nullptr },
    { Op::plus, pointByPoint<[](float a, float b) { return a + b; }> },
    { Op::plus05, pointByPoint<[](float a, float b) { return a + b - 0.5f; }> },
    { Op::minus, pointByPoint<[](float a, float b) { return a - b; }> },
    { Op::minus05, pointByPoint<[](float a, float b) { return a - b + 0.5f; }> },
    { Op::times, pointByPoint<[](float a, float b) { return a * b; }> },
    { Op::timesBi, pointByPoint<[](float a, float b) { return (a - 0.5f) * b + 0.5f; }> },
    { Op::timesTop, pointByPoint<[](float a, float b) { return (a - 1.0f) * b + 1.0f; }> },
    { Op::smaller, pointByPoint<[](float a, float b) { return std::min(a, b); }> },
    { Op::larger, pointByPoint<[](float a, float b) { return std::max(a, b); }> },
    { Op::input, audio<waveform>, true },
    { Op::inputLevel, audio<level>, true },
    { Op::subInput, audio<waveform>, true },
    { Op::subLevel, switchedLevel, true },
    { Op::crossfade, mixing<[](float a, float b, float m) { return (1.0f - m) * a + m * b; }> },
    { Op::squareCrossfade, mixing<[](float a, float b, float m) { return a + std::sqrt(m) * (b - a); }> },
    { Op::dryWet, mixing<dryWet> },
    { Op::noise, noise, true },
    { Op::times100, pointByPoint<[](float a, float b) { return a * (99.0f * b + 1.0f); }> },
    { Op::times10, pointByPoint<[](float a, float b) { return a * b * 10.0f; }> },
    { Op::derive, derive },
    { Op::retime, nullptr },  // the LFO does it
    { Op::invert, pointByPoint<[](float a, float b) { return (a - 0.5f) * (0.5f - b) * 2.0f + 0.5f; }> },
    { Op::playStop, playState, true },
    { Op::divide16, pointByPoint<[](float a, float b) { return a / (15.0f * b + 1.0f); }> },
    { Op::delay, delay, true },
    { Op::lfoSwitch, switchToUpstream },
    { Op::chaos, chaos, true },
    { Op::timesBi2, pointByPoint<[](float a, float b) { return (a - 0.5f) * (b - 0.5f) * 2.0f + 0.5f; }> },
    { Op::rangeOffset, nullptr },  // always on
    { Op::minusInverted, pointByPoint<[](float a, float b) { return b - a; }> },
    { Op::beforeRange, upstreamBeforeRange },
    { Op::lfoSwitch2, gate },
    { Op::quantTrigger, holdOnTriggers, true },
    { Op::lfoBi, mixing<[](float a, float b, float m) { return a + 4.0f * (m - 0.5f) * (b - 0.5f); }> },
    { Op::lfoBiPercent, mixing<[](float a, float b, float m) {
          const float amount = 2.0f * std::abs(m - 0.5f);
          return (1.0f - amount) * a + amount * (m > 0.5f ? b : 1.0f - b);
      }> },
    { Op::velocity, heldVelocity, true },
    { Op::plusMinus1, pointByPoint<[](float a, float b) { return a + (b - 0.5f) * 2.0f; }> },
    { Op::noteNumber, heldNote, true },
    // At m = 0 the square of a is left, so that nothing jumps when the Mixer arrives there.
    { Op::crossfadeTimes, mixing<[](float a, float b, float m) { return ((1.0f - m) * a + m * b) * a; }> },
};
static_assert(std::size(operations) == Op::firstUnused);
static_assert([] {
    for (int place = 0; const Row& row : operations)
        if (row.operation != place++) return false;
    return true;
}());

/// Scales the value towards the offset. False when nothing asks for it.
bool applyRange(SG_Processor& node, int n) noexcept {
    const SG_Processor *range = node.slotInput(InputSlot::range), *offset = node.slotInput(InputSlot::offset);
    if (range == nullptr || offset == nullptr) return false;
    node.work = node;
    const OwnSignal a(node);
    const Signal r(*range), o(*offset);
    if (a.perSample == 1 && r.perSample == 0 && o.perSample == 0) {  // mostly only the value moves
        const float share = r.at(0), base = (1.0f - share) * o.at(0);
        for (int i = 0; i <= n; ++i) node.out[i] = clamp01(base + share * node.out[i]);
        node.knows_next = a.knowsNext && r.knowsNext && o.knowsNext;
        return true;
    }
    compute(
        node, n, [&](int i) { return (1.0f - r.at(i)) * o.at(i) + r.at(i) * a.at(i); }, a, r, o);
    return true;
}

}  // namespace

bool movesByItself(int operation) noexcept {
    return operation < Op::firstUnused && operations[operation].movesByItself;
}

void SG_Processor::processValueStages(const SliceRun& run) noexcept {
    const bool hasOperation = proc_selector > Op::thru;
    if (hasOperation && proc_selector < Op::firstUnused) {
        const auto compute = operations[proc_selector].compute;
        if (compute != nullptr) compute(*this, run);
    }
    if (applyRange(*this, run.n) || hasOperation) {  // what leaves here is what the view shows
        sg->settings.SG_GUI_POS_FOLLOW_OUT = at(run.n - 1);
        sg->settings.value_updated = true;
    }
    if (out_per_sample == 0 || out[run.n] != out[0]) return;
    int moves = 0;
    for (int i = 1; i <= run.n; ++i) moves |= out[i] != out[0];
    out_per_sample = moves != 0;  // readers work faster with one value
}

}  // namespace tovex

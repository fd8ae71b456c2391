// Level, pan, polarity and a short delay, and the place where the chain meets the plug-in's own input again. It also
// sets how the processor follows the host's transport, and records the input.
#include "engine/effects/built_in_effects.h"
#include "engine/effects/mixing.h"
#include "engine/effects/take_recorder.h"

#include <array>
#include <cmath>
#include <utility>
#include <vector>

namespace tovex {
namespace {

// clang-format off
enum Parameter {
    level, pan, mainDryWet, dryWet, on, sync, wetRecord, exportGate, syncOffset, phaseInvert, phaseShift, readAhead, panLaw,
    fineVolume, fineRange, fineOn, kick, hasDelay
};

/// Gain of one side; `towards` is 1 when the sound is fully on that side, 0.5 in the middle, where every law gives 1.
using PanLaw = float (*)(float towards);
constexpr PanLaw panLaws[] = {
    [](float towards) { return towards <= 0.5f ? 2.0f * towards : 0.5f + towards; },  // "3dB"
    [](float towards) { return std::sqrt(2.0f * clamp01(towards)); },                 // "4.5dB"
    [](float towards) { return 1.4142135f * std::sin(1.5707963f * towards); },        // "POWER"
    [](float towards) { return std::min(1.0f, 2.0f * towards); },                     // "LINEAR"
};
// clang-format on

/// Delays both channels by up to 100 ms. A new time is reached by playing a tenth faster or slower, as a tape does.
class PhaseShift {
public:
    void prepare(double newSampleRate) {
        sampleRate = static_cast<float>(newSampleRate);
        for (auto& line : lines) line.assign(static_cast<size_t>(longestSeconds * sampleRate) + 5, 0.0f);
        clear();
    }
    void clear() noexcept {
        for (auto& line : lines) std::fill(line.begin(), line.end(), 0.0f);
        writeIndex = 0;
        delaySamples = unknown;
        blend = 0.0f;
    }

    void process(float* left, float* right, int n, bool isOn, float position) noexcept {
        target = std::ceil(sampleRate * longestSeconds * clamp01(position)) + shortestSamples;
        if ((!isOn && blend == 0.0f) || delaySamples == unknown) delaySamples = target;  // the way there isn't heard
        const auto isDelayed = [&] { return delaySamples != shortestSamples || target != shortestSamples; };
        if (blend == 0.0f && !(isOn && isDelayed())) return listen(left, right, n);
        const size_t length = lines[0].size();
        for (int i = 0; i < n; ++i) {
            const bool isHeard = isOn && isDelayed();
            blend = moved(blend, isHeard ? 1.0f : 0.0f, OnOffFade::stepPerSample);
            delaySamples = moved(delaySamples, target, 0.1f);

            const auto whole = static_cast<size_t>(delaySamples);
            const float fraction = delaySamples - static_cast<float>(whole);
            const size_t newer = writeIndex >= whole ? writeIndex - whole : writeIndex + length - whole;
            const size_t older = newer > 0 ? newer - 1 : length - 1;
            float* const channels[] = { left + i, right + i };
            for (int side : { 0, 1 }) {
                float& sample = *channels[side];
                auto& line = lines[side];
                const float delayed = (1.0f - fraction) * line[newer] + fraction * line[older];
                line[writeIndex] = sample;
                sample = (1.0f - blend) * sample + blend * delayed;
            }
            if (++writeIndex == length) writeIndex = 0;
        }
    }

    /// The next time that it is heard, the delay is where its control is by then.
    void arrive() noexcept { delaySamples = unknown; }
    /// Keeps the lines up to date while they aren't heard. Otherwise switching the delay on would play old sound.
    void listen(const float* left, const float* right, int n) noexcept {
        blend = 0.0f;
        const size_t length = lines[0].size(), count = static_cast<size_t>(n);
        const size_t first = std::min(count, length - writeIndex);
        for (int side : { 0, 1 }) {
            const float* samples = side == 0 ? left : right;
            std::copy_n(samples, first, lines[side].data() + writeIndex);
            std::copy_n(samples + first, count - first, lines[side].data());
        }
        writeIndex = (writeIndex + count) % length;
    }

private:
    static constexpr float longestSeconds = 0.1f;
    static constexpr float shortestSamples = 3.0f;  // means no delay at all
    static constexpr float unknown = 0.0f;

    std::vector<float> lines[2];
    size_t writeIndex = 0;
    float sampleRate = 44100.0f, target = shortestSamples, delaySamples = unknown;
    float blend = 0.0f;  // 1 = the delayed sound alone
};

class Zazure_FX_Volume_Pedal final : public EffectObject {
public:
    explicit Zazure_FX_Volume_Pedal(double sampleRate) { set_Samplerate(sampleRate); }

    void set_Samplerate(double sampleRate) override {
        delay.prepare(sampleRate);
        recorder.prepare(sampleRate);
    }
    // At most 100 ms of sound are in here, and they belong to the song that continues.
    void Clear_Buffers() noexcept override { recorder.cut(); }
    void reinitialise() noexcept override {
        frame.restart();
        recorder.cut();
        delay.clear();
        for (StepGlide* glide : { &leftGlide, &rightGlide }) glide->restart();
        share.restart();
        isFresh = true;
    }
    bool is_active() const noexcept override { return frame.isActive(); }
    bool wants_read_ahead() const noexcept override { return isMainMix && isReadAhead; }

    void process(SliceAudio& audio, const SlotInputs& inputs) noexcept override {
        isMainMix = inputs.on(mainDryWet);
        isReadAhead = inputs.on(readAhead);
        filter(audio, inputs);
        if (isMainMix && audio.transport_sync != nullptr) {  // of several such slots the last one decides
            *audio.transport_sync = inputs.on(sync);
            *audio.sync_offset = inputs.first(syncOffset);
        }
    }

private:
    void filter(SliceAudio& audio, const SlotInputs& inputs) noexcept;
    /// The gains of both sides from level, pan, fine volume and pan law, without steps.
    struct Gains {
        ParamPair left, right;
    };
    using GainValues = std::array<float, maxSliceSamples + 1>;
    Gains gains(const SlotInputs& inputs, const SliceAudio& audio, std::array<GainValues, 2>& values) noexcept;
    void mix(const SliceAudio& audio) noexcept;

    // What each slice reads lies together, in front of the 8 KB that only recordings need.
    bool isMainMix = false, isReadAhead = false, wasStanding = false, isFresh = true;
    float polarity = 1.0f;   // moves between 1 and -1, so that a switch doesn't click
    float mainShare = 0.0f;  // 1 = the dry sound is the plug-in's input, 0 = the slot's
    StepGlide leftGlide, rightGlide;
    DryWetMix share;
    PhaseShift delay;
    SlotFrame frame;
    TakeRecorder recorder;
};

auto Zazure_FX_Volume_Pedal::gains(const SlotInputs& inputs, const SliceAudio& audio,
                                   std::array<GainValues, 2>& values) noexcept -> Gains {
    const int n = audio.n;
    const bool isFine = inputs.on(fineOn);
    const ParamPair volume = inputs.pair(isFine ? fineVolume : level), position = inputs.pair(pan);
    const float rangeDb = static_cast<float>(inputs.choice(fineRange, 36));
    const PanLaw law = panLaws[inputs.choice(panLaw, std::size(panLaws))];

    const int perSample = volume.per_sample | position.per_sample, count = n * perSample + 1;
    const auto gainOf = [=](float v) { return isFine ? std::pow(10.0f, (v - 0.5f) * rangeDb / 20.0f) : v; };

    // Gains at rest are calculated once.
    float both[maxSliceSamples + 1];
    if (volume.per_sample == 0)
        std::fill_n(both, count, gainOf(volume.v[0]));
    else
        std::transform(volume.v, volume.v + count, both, gainOf);
    for (int side : { 0, 1 }) {
        const auto towards = [=](int i) { return side == 0 ? 1.0f - position.at(i) : position.at(i); };
        const float resting = law(towards(0));
        float* const gain = values[static_cast<size_t>(side)].data();
        for (int i = 0; i < count; ++i) gain[i] = both[i] * (position.per_sample == 0 ? resting : law(towards(i)));
    }
    float *const left = values[0].data(), *const right = values[1].data();
    return { leftGlide.follow({ left, perSample }, n, left, audio.isContinued),
             rightGlide.follow({ right, perSample }, n, right, audio.isContinued) };
}

void Zazure_FX_Volume_Pedal::filter(SliceAudio& audio, const SlotInputs& inputs) noexcept {
    const int n = audio.n;
    float *const left = audio.left, *const right = audio.right;
    const bool isArmed = inputs.on(wetRecord);
    if (isArmed) recorder.deliver();
    static constexpr float mixesByItself = 1.0f;
    if (frame.begin(audio, { &mixesByItself }, inputs.on(on)) == SlotFrame::off) {
        for (StepGlide* glide : { &leftGlide, &rightGlide }) glide->restart();
        share.restart();
        isFresh = true;
        delay.arrive();
        return delay.listen(left, right, n);
    }
    // While the song is stopped the input bypasses all effects.
    const bool isStanding = audio.dry_left == nullptr;
    if (std::exchange(wasStanding, isStanding) != isStanding || audio.isAfterGap) recorder.cut();
    recorder.record(audio, inputs.pair(dryWet), isArmed, inputs.on(exportGate));

    std::array<GainValues, 2> gainValues;
    const auto [gainLeft, gainRight] = gains(inputs, audio, gainValues);
    // A pan law rounds its 1 in the middle. A slot that does nothing must be transparent to the bit.
    const auto isUnity = [](ParamPair gain) { return gain.per_sample == 0 && std::abs(gain.v[0] - 1.0f) < 1e-5f; };
    if (!isUnity(gainLeft) || !isUnity(gainRight)) {
        multiply(left, gainLeft, n);
        multiply(right, gainRight, n);
    }
    delay.process(left, right, n, inputs.on(hasDelay), inputs.first(phaseShift));
    const float targetPolarity = inputs.on(phaseInvert) ? -1.0f : 1.0f;
    if (isFresh) polarity = targetPolarity;
    if (polarity != 1.0f || targetPolarity != 1.0f) {
        for (int i = 0; i < n; ++i) {
            left[i] *= polarity;
            right[i] *= polarity;
            polarity = moved(polarity, targetPolarity, OnOffFade::stepPerSample);
        }
    }
    DryWetValues shareValues;
    share.follow(inputs.pair(dryWet), n, shareValues, audio.isContinued);
    if (share.isWet())
        mainShare = isMainMix ? 1.0f : 0.0f;
    else
        mix(audio);
    isFresh = false;
    frame.end(audio);
}

void Zazure_FX_Volume_Pedal::mix(const SliceAudio& audio) noexcept {
    const bool hasMain = audio.dry_left != nullptr && audio.dry_right != nullptr;
    if (!hasMain) mainShare = 0.0f;  // the host has stopped, and so has its sound
    const float target = isMainMix && hasMain ? 1.0f : 0.0f;
    if (isFresh) mainShare = target;
    const StereoCopy& input = frame.input();
    if (mainShare == 0.0f && target == 0.0f) return share.mix(input, audio.left, audio.right, audio.n);
    StereoCopy dry;
    for (int i = 0; i < audio.n; ++i) {
        mainShare = moved(mainShare, target, OnOffFade::stepPerSample);
        dry.left[i] = (1.0f - mainShare) * input.left[i] + mainShare * audio.dry_left[i];
        dry.right[i] = (1.0f - mainShare) * input.right[i] + mainShare * audio.dry_right[i];
    }
    share.mix(dry, audio.left, audio.right, audio.n);
}

}  // namespace

std::unique_ptr<EffectObject> makeVolume(double sampleRate) {
    return std::make_unique<Zazure_FX_Volume_Pedal>(sampleRate);
}

}  // namespace tovex

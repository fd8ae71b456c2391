/*
 * Drives the sound through a choice of curves at a movable bias, with slew limits on both sides
 * and a power supply that can sag. processPiece() builds a bias for each fast sample from a static
 * part and a filtered level, taken from the driven input or from earlier output; then it
 * upsamples, bends and downsamples, and subtracts what the static bias alone would put out.
 * do_listen() makes no sound but keeps the input filters and the bias current, so that a later
 * start finds them settled. clearSound() sets isFresh, and the next piece then takes its starting
 * levels from the bias.
 */
#include "engine/modules/dist3.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace kqv::pi::dist3 {
namespace {

using namespace param;
using dsp::Float4;

enum Parameter {
    lowCutHz,
    distortionGain,
    inputSlewHz,
    classChoice,
    biasShare,
    dynamicBias,
    biasHz,
    biasSource,
    distortionType,
    outputSlewHz,
    supplySwitch,
    supplyLoad,
    supplyHz,
    highCutHz
};
// update() recalculates by group. The gain also enters the input shelf and the bias from feedback,
// so those branches watch the distortion group as well.
enum Group { inputGroup, outputGroup, biasGroup, supplyGroup, distortionGroup };

// The first fifth of the range covers gains from 1/64, about -36 dB, up to 1; the rest goes on to
// 1024, about +60 dB.
constexpr MapPoint gainPoints[] = { { 0.0, 0.015625 }, { 0.2, 1.0, true }, { 1.0, 1024.0, true } };
constexpr int audioFrequency = 3;

constexpr ParamRow parameters[] = {
    // labels, unit, scale, initial, display, group, glide, number, category
    { "Input high-pass filter cutoff frequency\nInput HPF frequency\nHPF cutoff frequency\nHPF frequency\nHPF "
      "freq\nHPF",
      "Hz", logarithmic(3.0, 3000.0), 30.0, plain("%4.0f"), inputGroup, 0.01, 0, audioFrequency },
    { "Distortion gain\nDist gain\nGain", "dB", piecewise(gainPoints, 0.015625, 1024.0), 1.0, decibels("%+5.1f"),
      distortionGroup, 0.01 },
    { "Slew rate limiting, input\nSlew rate limit in\nSlew rate lim in\nSlew rate in\nSRLI", "Hz",
      logSegments(8, 250.0, 64000.0), 64000.0, plain("%5.0f"), inputGroup, 0.01 },
    { "Class\nCla", "", choice("A\nB"), 0.0, chosenText(), distortionGroup },
    { "Bias, static\nBias stat\nBSta", "%", linear(0.0, 1.0), 0.0, percent("%5.1f"), biasGroup, 0.01 },
    { "Bias, dynamic\nBias dyn\nBDyn", "%", linear(0.0, 1.0), 0.0, percent("%5.1f"), biasGroup, 0.01 },
    { "Bias low-pass filter cutoff frequency\nBias LPF cutoff frequency\nBias LPF frequency\nBias LPF freq\nBias "
      "LPF\nBLpf",
      "Hz", logarithmic(1.0, 1024.0), 512.0, plain("%6.1f"), biasGroup, 0.01, 0, audioFrequency },
    { "Bias source\nBias src\nBSrc", "", choice("Direct\nFeedback"), 0.0, chosenText(), biasGroup },
    { "Distortion type\nDist type\nType", "",
      growingChoice("Arcsinh\nAsym 1\nProg 1\nProg 2\nProg 3\nSudden\nHardclip\nPuncher 1\nPuncher 2\nPuncher 3\n"
                    "Overshoot\nBitcrush\nLopsided\nPorridge\nSmartE 1\nSmartE 2\nAttract\nRandWalk\nSq Root\nBelt\n"
                    "Bad mood\nBounce\nLight 1\nLight 2\nLight 3\nTanh\nTanh+lin\nBreak\nAsym 2"),
      0.0, chosenText(), distortionGroup },
    { "Slew rate limiting, output\nSlew rate limit, out\nSlew rate lim, out\nSlew rate out\nSRLO", "Hz",
      logSegments(6, 250.0, 16000.0), 16000.0, plain("%5.0f"), outputGroup, 0.01 },
    { "PSU overload\nPSU ovrld\nPSU ovr\nPsuO", "", choice("Off\nOn"), 0.0, chosenText(), supplyGroup },
    { "PSU load amount\nPSU load\nPsuL", "%", logSegments(4, 0.1, 10.0), 1.0, percent("%4.0f"), supplyGroup, 0.01 },
    { "PSU frequency\nPSU freq\nPsuF", "Hz", logarithmic(27.5, 110.0), 55.0, plain("%5.1f"), supplyGroup, 0.01, 0,
      audioFrequency },
    { "Low-pass filter cutoff frequency\nLPF cutoff frequency\nLPF frequency\nLPF freq\nLPF", "Hz",
      logarithmic(20.0, 20480.0), 20480.0, plain("%5.0f"), outputGroup, 0.01, 0, audioFrequency },
};

constexpr ModuleIdentity identity{ "dist3", "Distortion 3\nDistort 3\nDisto 3\nDist 3\nD3", "distortion\namp-simulator",
                                   parameters };

// Picked by the number of the distortion type, so the order has to stay that of the names in the
// table. An entry inserted before the end would shift the later numbers to other curves.
constexpr WaveShaper::Type types[] = {
    WaveShaper::arcsinhScaled, WaveShaper::asym1,      WaveShaper::prog1,      WaveShaper::prog2,
    WaveShaper::prog3,         WaveShaper::sudden,     WaveShaper::hardclip,   WaveShaper::puncher1,
    WaveShaper::puncher2,      WaveShaper::puncher3,   WaveShaper::overshoot,  WaveShaper::bitcrush,
    WaveShaper::lopsided,      WaveShaper::porridge,   WaveShaper::smartE1,    WaveShaper::smartE2,
    WaveShaper::attract,       WaveShaper::randomWalk, WaveShaper::squareRoot, WaveShaper::belt,
    WaveShaper::badMood,       WaveShaper::bounce,     WaveShaper::light1,     WaveShaper::light2,
    WaveShaper::light3,        WaveShaper::tanh,       WaveShaper::tanhLinear, WaveShaper::breakLinear,
    WaveShaper::asym2,
};

constexpr double lowestHz = 5.0;    // anything lower is an offset
constexpr float inputScale = 8.0f;  // full scale reaches well into the curves

/// Types that have no fixed output level for silence.
bool isRestless(WaveShaper::Type type) noexcept {
    constexpr WaveShaper::Type restless[] = { WaveShaper::porridge, WaveShaper::attract, WaveShaper::randomWalk,
                                              WaveShaper::bounce };
    return std::ranges::find(restless, type) != std::end(restless);
}

/// Lets the upper half pass, with a round corner.
float rectified(float x) noexcept {
    // The parabola meets both straight parts without a kink: at x = 1/16 it gives 4 * (1/8) *
    // (1/8) = 1/16 with a slope of 1. rectified(x) - rectified(-x) is x again, so splitting a wave
    // at zero bias loses nothing.
    constexpr float corner = 1.0f / 16.0f;
    const float inCorner = x + corner;
    return x < -corner ? 0.0f : x < corner ? 4.0f * inCorner * inCorner : x;
}

/// Bends from three quarters of the supply's voltage on, and levels off at the full voltage.
float held(float x, float voltage) noexcept {
    // Negative samples leave here unchanged, which lets Psu::process() treat one polarity at a
    // time.
    if (x <= 0.75f * voltage) return x;
    if (x >= 1.25f * voltage) return voltage;
    // At a voltage of 1, an input of 1 gives rest = 0.5 and a result of 0.75 + 0.25 * 0.75 =
    // 0.9375. The slope falls from 1 to 0 across this range. A voltage of 0 can't cause a division
    // by zero, because the two tests above catch it.
    const float quarter = 0.25f * voltage, rest = 1.0f - 0.5f * (x - 3.0f * quarter) / quarter;
    return 3.0f * quarter + quarter * (1.0f - rest * rest);
}

/// Moves a limiter's output towards each sample, no faster than its step.
template <class Limiter>
void limitSlew(Limiter& limiter, float* const* sound, int length, bool isSteady) noexcept {
    // The step is the largest change per sample: with 0.1, a jump from 0 to 0.25 comes out as 0.1,
    // 0.2, 0.25. Keeping the output in the limiter continues the movement in the next piece.
    dsp::Ramp step = limiter.step.over(length, isSteady);
    Float4 y = limiter.output;
    dsp::runBothSides(sound, sound, length, [&](Float4 x) {
        const Float4 fastest(step.next());
        return y = y + dsp::limited(x - y, -fastest, fastest);
    });
    limiter.output = y;
}

}  // namespace

Dist3Desc::Dist3Desc() : ModuleDesc(identity) {}
Dist3::Dist3(piapi::HostInterface& newHost) : EffectModule(newHost, identity), oversampler(dsp::HalfbandPair::deep()) {}

void Psu::set(double sampleRate, double frequencyHz, float peak) noexcept {
    // Drawing the full voltage halves it within half a cycle of the mains.
    const double kept = std::exp2(-2.0 * frequencyHz / sampleRate);
    // Charge is counted in output per sample: a voltage V stands for a charge of V * chargeFactor,
    // and drawing V once leaves the share kept. At 55 Hz and a fast rate of 192000 Hz the factor
    // is about 2518.
    chargeFactor = static_cast<float>(1.0 / (1.0 - kept));
    dischargeFactor = static_cast<float>(1.0 - kept);
    // One cycle of the mains spans the whole range of 32 bits, so the phase wraps by itself.
    increment = static_cast<std::uint32_t>(std::llround(frequencyHz / sampleRate * 4294967296.0));
    smoothing = dsp::followerCoef(0.00006, sampleRate);
    peakVoltage = peak;
}

void Psu::clear() noexcept {
    // The supply starts fully charged. peakVoltage and chargeFactor come from set(), which has to
    // run first.
    positive = negative = { peakVoltage, peakVoltage, peakVoltage * chargeFactor };
    phase = 0;
}

float Psu::draw(Polarity& side, float x, float ripple) noexcept {
    // A rise passes through two smoothers in a row. A fall resets both, or the old height in the
    // first would pull the voltage up again.
    const auto follow = [&](float target) {  // falls at once
        if (target < side.voltage) return side.first = side.voltage = target;
        side.first += (target - side.first) * smoothing;
        return side.voltage += (side.first - side.voltage) * smoothing;
    };
    // While the rectified mains stands above the capacitor, it feeds the load and refills the
    // charge. In the valleys between, the load lives on the charge, and louder sound drains it
    // faster.
    if (ripple > side.voltage) {
        const float voltage = follow(ripple);
        side.charge = voltage * chargeFactor;
        return held(x, voltage);
    }
    const float output = held(x, side.voltage);
    // Sound of the other polarity takes nothing from this side.
    if (output > 0.0f) {
        side.charge -= output;
        follow(side.charge * dischargeFactor);
    }
    return output;
}

float Psu::process(float x) noexcept {
    // Read as a signed number, the phase runs from -0.5 to 0.5 of a cycle. bow is a parabola that
    // reaches 1 at a quarter cycle; the next line bends it closer to a sine, and abs() turns it
    // into two humps per cycle.
    const float turn = static_cast<float>(static_cast<std::int32_t>(phase)) * 0x1p-32f;
    const float bow = 8.0f * turn - 16.0f * turn * std::abs(turn);
    const float ripple = std::abs((0.224008f * (bow * std::abs(bow) - bow) + bow) * peakVoltage);
    phase += increment;
    // draw() limits upwards, so the second call gets the wave upside down. Both run for each
    // sample, because a side has to recharge even while the other one carries the sound.
    return -draw(negative, -draw(positive, x, ripple), ripple);
}

void Dist3::prepare(double newSampleRate, int maxBlockLength) {
    sampleRate = newSampleRate;
    inputOffset.tune(dsp::firstOrderHighpass, dsp::prewarp(lowestHz, sampleRate));
    outputOffset.prepare(sampleRate, lowestHz);
    // This filter and the shapers work between upsampling and downsampling, hence the fast rate.
    // The other filters and the final limiter work at the normal one.
    lowCut.tune(dsp::butterworthHighpass, dsp::prewarp(40.0, oversampling * sampleRate));
    oversampler.prepare(maxBlockLength);
    makeup.prepare(sampleRate);
    limiter.set_sample_freq(sampleRate);
    for (Channel& channel : channels)
        for (WaveShaper& shaper : channel.shapers)
            shaper.set_sample_freq(static_cast<float>(oversampling * sampleRate));
}

int Dist3::latencySamples() const noexcept {
    return static_cast<int>(std::lround(oversampler.delaySamples(sampleRate)));
}

void Dist3::update(Groups changed) noexcept {
    const double fastRate = oversampling * sampleRate;
    const float gain = static_cast<float>(value(distortionGain)), fullDrive = inputScale * gain;
    const bool isClassB = isOn(classChoice);
    if (changed[inputGroup] || changed[distortionGroup]) {
        // Low notes aren't driven harder than at a gain of 1, otherwise they would drown everything.
        inputShelf.tune({ 1.0 / static_cast<double>(std::max(1.0f, fullDrive)), 1.0, 0.0, 1.0, 1.0, 0.0 },
                        dsp::prewarp(value(lowCutHz), sampleRate));
        inputSlew.step.to(static_cast<float>(value(inputSlewHz) / fastRate));
    }
    if (changed[outputGroup]) {
        outputFilter.tune(dsp::firstOrderLowpass, dsp::prewarp(value(highCutHz), sampleRate));
        outputSlew.step.to(static_cast<float>(value(outputSlewHz) / fastRate));
    }
    if (changed[biasGroup] || changed[distortionGroup]) {
        const float dynamic = static_cast<float>(value(dynamicBias)), always = static_cast<float>(value(biasShare));
        const bool isBehind = isOn(biasSource);
        // This has to come before to(), while goal() still returns the old bias: the size of the
        // jump is what counts.
        outputOffset.hurryUp(std::abs(always - staticBias.goal()));
        staticBias.to(always);
        // Neither factor is ever positive, so louder sound lowers the bias. One of the two goals
        // is 0, which leaves the chosen source in charge once the glides have ended.
        directBias.to(isBehind ? 0.0f : -dynamic * (isClassB ? 1.0f : 4.0f));
        feedbackBias.to(!isBehind ? 0.0f : isClassB ? -dynamic * fullDrive : -16.0f * dynamic);
        biasFilter.tune(dsp::butterworthLowpass, dsp::prewarp(value(biasHz), sampleRate));
    }
    if (changed[supplyGroup]) {
        hasSupply.to(isOn(supplySwitch));
        // set() doesn't touch the charge, so these can change while the supply is at work. A load
        // of 10 gives a peak voltage of 0.1, and sound starts to bend at 0.075.
        for (Channel& channel : channels)
            channel.supply.set(fastRate, value(supplyHz), static_cast<float>(1.0 / value(supplyLoad)));
    }
    if (changed[distortionGroup]) {
        drive.to(fullDrive);
        // At a gain of 0.25 the drive is 2 and the makeup 1/2: turning the gain down reduces the
        // distortion, not the level.
        makeup.to(1.0f / (inputScale * std::min(1.0f, gain)));
        const Way wanted{ types[std::lround(value(distortionType))], isClassB };
        // The comparison needs the old way, so it comes before to().
        if (!(wanted == way.now())) outputOffset.hurryUp(1.0f);
        way.to(wanted);
    }
}

void Dist3::clear() noexcept {
    inputOffset.clear_buffers();
    inputShelf.clear_buffers();
    biasFilter.clear_buffers();
    // clearSound() copies expectedLevel into the feedback, so this has to be zeroed first.
    driven = expectedLevel = {};
    clearSound();
}

void Dist3::do_listen(const float* const* in, int n) noexcept {
    inputOffset.begin(n, true);
    inputShelf.begin(n, true);
    biasFilter.begin(n, true);
    const Float4 direct(directBias.over(n, true).value), behind(feedbackBias.over(n, true).value);
    const Float4 always(staticBias.over(n, true).value);
    const float gain = drive.over(n, true).value, back = makeup.over(n, true).value;
    way.over(n, true);

    // A few samples show how loud the output would be. They are unevenly spaced, so that no tone hides between them.
    constexpr int places[] = { 0, 9, 17, 26, 35, 41, 50, 59 }, most = std::size(places);
    int count = 0;
    float output[2][most], bias[2][most], standing[2][most] = {};
    for (int i = 0; i < n; ++i) {
        const Float4 x =
            inputShelf.process_sample(inputOffset.process_sample({ in[0][i], in[1][i], 0.0f, 0.0f })) * Float4(gain);
        const Float4 level = always + biasFilter.process_sample(drivenLevel(x) * direct + expectedLevel * behind);
        // The filters above need every sample to stay current; the costly bending gets by with
        // these few. A short block simply yields a lower count.
        if (count == most || i != places[count]) continue;
        for (int side : { 0, 1 }) {
            output[side][count] = x.lanes[side];
            bias[side][count] = level.lanes[side];
        }
        ++count;
    }
    if (!feedbackBias.restsAt(0.0f)) {
        // The follower moves once per block, so its rate is that of the blocks.
        const float share = dsp::followerCoef(0.01, sampleRate / n);
        for (int side : { 0, 1 }) {
            bend(idle, way.now(), output[side], bias[side], count);
            if (!isRestless(way.now().type)) bend(idle, way.now(), standing[side], bias[side], count);
            float level = 0.0f;
            for (int i = 0; i < count; ++i) level += std::abs(output[side][i] - standing[side][i]);
            // The makeup brings the level to the scale that rememberOutput() uses, so the bias
            // finds the same kind of value when the sound starts.
            expectedLevel.lanes[side] += (level * back / static_cast<float>(count) - expectedLevel.lanes[side]) * share;
        }
    }
    events.request_steady();
    clearSound();
}

void Dist3::clearSound() noexcept {
    outputOffset.start({});
    outputFilter.clear_buffers();
    lowCut.clear_buffers();
    inputSlew.output = outputSlew.output = lastBias = {};
    // With equal entries it doesn't matter where feedbackIndex stands. After do_listen() they hold
    // the expected level, after clear() they hold 0.
    feedback.fill(expectedLevel);
    for (Channel& channel : channels) {
        for (WaveShaper& shaper : channel.shapers) shaper.clear_buffers();
        channel.supply.clear();
    }
    oversampler.clear_buffers();
    limiter.clear_buffers();
    isFresh = true;
}

void Dist3::process(const Block& block) noexcept {
    const bool isFollowing = !feedbackBias.restsAt(0.0f);
    for (int begin = 0, n = 0; begin < block.n; begin += n) {
        // A piece reads its feedback before it writes any. If it were longer than the delay, its
        // later samples would read values that are still to be written.
        n = std::min(block.n - begin, isFollowing ? feedbackDelay : block.n);
        const float* const in[] = { block.in[0] + begin, block.in[1] + begin };
        float* const out[] = { block.out[0] + begin, block.out[1] + begin };
        processPiece(out, in, n, block.isSteady && begin == 0);
    }
}

void Dist3::bend(Channel& channel, Way how, float* samples, const float* bias, int n) noexcept {
    if (!how.isClassB) {
        for (int i = 0; i < n; ++i) samples[i] = 2.0f * samples[i] + bias[i];
        return channel.shapers[0].process(how.type, samples, n);
    }
    float upper[oversampling * maxBlock];
    // With a bias of 0.5, a sample of 0.2 becomes 0.7 in the upper half and -0.3 in the lower.
    // With a bias of -0.5 neither half lets it through, which opens a gap around zero.
    for (int i = 0; i < n; ++i) {
        upper[i] = rectified(bias[i] + samples[i]);
        samples[i] = -rectified(bias[i] - samples[i]);
    }
    // The halves and class A have separate shapers, so the history of one doesn't leak into
    // another, even while the class is fading.
    channel.shapers[1].process(how.type, samples, n);
    channel.shapers[2].process(how.type, upper, n);
    for (int i = 0; i < n; ++i) samples[i] = 2.0f * samples[i] + upper[i];
}

/// The output for silence at a constant bias. Without it, turning the bias or switching the effect on would thump.
float Dist3::levelAtRest(Way how, float bias) noexcept {
    if (isRestless(how.type)) return 0.0f;
    float x = 0.0f;
    // Running this on idle leaves the history of the sounding channels alone.
    bend(idle, how, &x, &bias, 1);
    return x;
}

/// The bias follows this. Movement caused by the bias itself doesn't count: it would pull itself down, and the sound
/// with it.
void Dist3::rememberOutput(const float* const* sound, const float* leftBias, const float* rightBias, int n,
                           float gain) noexcept {
    const float* const biases[] = { leftBias, rightBias };
    for (int side : { 0, 1 }) {
        float standing[oversampling * maxBlock] = {};
        if (!isRestless(way.now().type)) bend(idle, way.now(), standing, biases[side], oversampling * n);
        for (int i = 0; i < n; ++i) {
            float sum = 0.0f;
            // Averages the fast samples that belong to one normal sample. The sign is kept here;
            // processPiece() takes the absolute value when it reads the entry.
            for (int k = oversampling * i; k < oversampling * (i + 1); ++k) sum += sound[side][k] - standing[k];
            feedback[static_cast<std::size_t>((feedbackIndex + i) % feedbackDelay)].lanes[side] =
                sum * gain / oversampling;
        }
    }
    // Both sides write to the same entries, so the index moves on after the second.
    feedbackIndex = (feedbackIndex + n) % feedbackDelay;
}

void Dist3::processPiece(float* const* out, const float* const* in, int n, bool isSteady) noexcept {
    const int length = oversampling * n;
    float bias[2][oversampling * maxBlock];
    for (auto* filter : { &inputOffset, &inputShelf, &outputFilter }) filter->begin(n, isSteady);
    biasFilter.begin(n, isSteady);
    const dsp::Ramp share = way.over(length, isSteady), supplyShare = hasSupply.over(length, isSteady);
    dsp::Ramp gain = drive.over(n, isSteady), back = makeup.over(n, isSteady), standing = staticBias.over(n, isSteady),
              direct = directBias.over(n, isSteady), behind = feedbackBias.over(n, isSteady);
    // Only the static bias enters the level at rest. Whatever offset the dynamic part causes stays
    // in the sound until outputOffset.
    const float biasAtEnd = standing.value + standing.step * static_cast<float>(n);
    float wantedRest = levelAtRest(way.now(), biasAtEnd);
    if (share.value < 1.0f) {
        const float old = levelAtRest(way.before(), biasAtEnd);
        // During a fade, the level at rest is mixed as the sound will be at the end of this piece.
        wantedRest = old + (share.value + share.step * static_cast<float>(length)) * (wantedRest - old);
    }
    if (isFresh) restLevel = wantedRest;
    {
        auto offset = inputOffset, shelf = inputShelf;
        auto follower = biasFilter;
        Float4 last = lastBias;
        int i = 0;
        dsp::runBothSides(out, in, n, [&](Float4 x) {
            const Float4 y = shelf.process_sample(offset.process_sample(x)) * Float4(gain.next());
            // This was written feedbackDelay samples ago and is overwritten once the piece has
            // been bent.
            const Float4 output = feedback[static_cast<std::size_t>((feedbackIndex + i) % feedbackDelay)];
            const Float4 level = drivenLevel(y) * Float4(direct.next()) + dsp::abs(output) * Float4(behind.next());
            const Float4 wanted = Float4(standing.next()) + follower.process_sample(level);
            // Otherwise the bias would climb from 0 during the first sample.
            if (isFresh && i == 0) last = wanted;
            // The bias is calculated at the normal rate and reaches the fast one as a straight
            // line between neighbouring values.
            const Float4 step = (wanted - last) * Float4(1.0f / oversampling);
            for (int k = 0; k < oversampling; ++k) {
                last = last + step;
                bias[0][oversampling * i + k] = last.lanes[0];
                bias[1][oversampling * i + k] = last.lanes[1];
            }
            last = wanted;
            ++i;
            return y;
        });
        inputOffset = offset;
        inputShelf = shelf;
        biasFilter = follower;
        lastBias = last;
    }
    if (isFresh) {
        // If the sound has already moved the bias, the output starts at that level, not with a step.
        const Float4 standingLevels(levelAtRest(way.now(), bias[0][0]), levelAtRest(way.now(), bias[1][0]), 0.0f, 0.0f);
        outputSlew.output = standingLevels;
        // This is what silence at the first bias would send to outputOffset further down: the
        // level at rest taken off, then the makeup applied.
        outputOffset.start((standingLevels - Float4(restLevel)) * Float4(back.value));
    }
    isFresh = false;

    float* const* const fast = oversampler.up(out, n);
    limitSlew(inputSlew, fast, length, isSteady);
    lowCut.begin(length, isSteady);
    auto cut = lowCut;
    dsp::runBothSides(fast, fast, length, [&](Float4 x) { return cut.process_sample(x); });
    lowCut = cut;

    const auto fade = [length](float* samples, const float* old, dsp::Ramp ramp) {
        for (int i = 0; i < length; ++i) samples[i] = old[i] + ramp.next() * (samples[i] - old[i]);
    };
    for (std::size_t side : { 0u, 1u }) {
        float old[oversampling * maxBlock];
        if (share.value < 1.0f) {
            // bend() works in place, so the old way needs a copy of its own.
            std::copy_n(fast[side], length, old);
            bend(channels[side], way.before(), old, bias[side], length);
        }
        bend(channels[side], way.now(), fast[side], bias[side], length);
        if (share.value < 1.0f) fade(fast[side], old, share);
    }
    // Taken before the output slew limit and the supply, so neither of them influences the bias.
    if (!feedbackBias.restsAt(0.0f)) rememberOutput(fast, bias[0], bias[1], n, back.value);
    limitSlew(outputSlew, fast, length, isSteady);
    // A supply that has been switched off keeps running until its fade is over.
    if (hasSupply.now() || supplyShare.value < 1.0f)
        for (std::size_t side : { 0u, 1u }) {
            float before[oversampling * maxBlock];
            std::copy_n(fast[side], length, before);
            // A supply that is switched on begins with a full charge, not with what was left from
            // its last use.
            if (hasSupply.isNew() && hasSupply.now()) channels[side].supply.clear();
            for (int i = 0; i < length; ++i) fast[side][i] = channels[side].supply.process(fast[side][i]);
            if (supplyShare.value < 1.0f) {
                // The supply is fading either in or out.
                dsp::Ramp ramp = supplyShare;
                // The ramp counts towards the new choice. When that is off, a value of 0.25 means
                // that the supply still has a share of 0.75.
                if (!hasSupply.now()) ramp = { 1.0f - ramp.value, -ramp.step };
                fade(fast[side], before, ramp);
            }
        }
    // Going from 0.2 to 0.6 in four samples subtracts 0.3, 0.4, 0.5 and 0.6. The last one is
    // exactly the new level, where the next piece carries on.
    const float restStep = (wantedRest - restLevel) / static_cast<float>(length);
    for (int side : { 0, 1 })
        for (int i = 0; i < length; ++i) fast[side][i] -= restLevel + restStep * static_cast<float>(i + 1);
    restLevel = wantedRest;
    oversampler.down(out, n);

    auto offset = outputOffset;
    auto filter = outputFilter;
    // The makeup comes before the offset filter because the level handed to start() already
    // contains it.
    dsp::runBothSides(out, out, n,
                      [&](Float4 x) { return filter.process_sample(offset.process_sample(x * Float4(back.next()))); });
    outputOffset = offset;
    outputFilter = filter;
    limiter.process_block(out, n);
}

}  // namespace kqv::pi::dist3

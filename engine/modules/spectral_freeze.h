// Freezes a spectrum: each of its partials goes on at the pitch it had, for ever.
#pragma once

#include "engine/modules/effect_module.h"

#include <array>
#include <complex>
#include <memory>
#include <vector>

namespace juce::dsp {
class FFT;
}

namespace kqv::pi::sfreeze {

class SpectralFreezeDesc final : public ModuleDesc {
public:
    SpectralFreezeDesc();
};

class SpectralFreeze final : public EffectModule {
public:
    explicit SpectralFreeze(piapi::HostInterface& newHost);
    ~SpectralFreeze() override;

private:
    static constexpr int slotCount = 4;
    using Complex = std::complex<float>;

    struct Slot {
        /// It takes two frames: the turn of a partial's phase between them is its pitch.
        enum { off, first, second, frozen } state = off;
        std::vector<float> magnitude, advance, phase;  // of each bin; in turns per hop, and in turns when it was caught
        int frame = 0;
    };
    struct Channel {
        std::vector<float> input, output;  // rings
        int writePos = 0, readPos = 0;
        int inputCounter = 0, outputCounter = 0, inputStart = 0, outputStart = 0;  // samples into the present hop
        std::array<Slot, slotCount> slots;
        float dry = 1.0f;
        bool isDryLeaving = false;
    };

    void prepare(double newSampleRate, int maxBlockLength) override;
    void update(Groups) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;
    void do_listen(const float* const* in, int n) noexcept override;

    void askSlots() noexcept;
    void take(Channel& channel, const float* in, int n) noexcept;
    void analyse(Channel& channel) noexcept;
    /// All bins of a partial go on at its own speed, and on both sides at the same one. Else they drift apart, and the
    /// partial fades and comes back for ever.
    void followPeaks(Slot& slot, const Slot& otherSide) noexcept;
    void synthesise(Channel& channel) noexcept;
    void addSlot(Slot& slot, float gain) noexcept;
    void crystalise() noexcept;
    void thinOut() noexcept;
    void setLevel() noexcept;
    void play(Channel& channel) noexcept;

    double sampleRate = 44100.0;
    int frameLength = 4096, halfFrame = 2048, hop = 1024;  // the same time at every rate
    std::unique_ptr<juce::dsp::FFT> transform;  // of pairs of real samples. It holds a lock, so each module has its own
    std::vector<Complex> packed, transformed, twiddles;
    std::vector<float> window, real, imaginary, power, turning;
    std::vector<int> rank, higher;  // of a partial among its neighbours; partials that wait for a louder one
    int binEnd = 0;                 // partials lie from 1 up to here, below 20 kHz
    std::array<Channel, 2> channels;
    std::array<bool, slotCount> isAsked{};
    std::array<float, slotCount> gains{};
    float combDepth = 0.0f, levelControl = 0.0f, crystalAmount = 0.0f, outputGain = 1.0f;
    int combWidth = 0, crystalRadius = 1;
    bool isLevelled = false;
};

}  // namespace kqv::pi::sfreeze

// Freezes a spectrum: each of its partials continues at its pitch for ever.
#pragma once

#include "engine/dsp/real_transform.h"
#include "engine/modules/effect_module.h"

#include <array>
#include <complex>
#include <optional>
#include <vector>

namespace kqv::pi::sfreeze {

class SpectralFreezeDesc final : public ModuleDesc {
public:
    SpectralFreezeDesc();
};

class SpectralFreeze final : public EffectModule {
public:
    explicit SpectralFreeze(piapi::HostInterface& newHost);

private:
    static constexpr int slotCount = 4;
    /// A frame is processed during three slices, and added to the output after them.
    static constexpr int stepCount = 3, frameDelay = stepCount * maxBlock;
    using Complex = std::complex<float>;
    using Turn = std::complex<double>;  // in single precision the phases would grow into noise within an hour

    /// The bins around a peak. They turn together, and on both sides by the same angle. Otherwise they would drift
    /// apart, and the partial would fade and return for ever.
    struct Partial {
        int end;  // one past its last bin
        Turn perHop;
        std::array<Turn, 2> now;  // of each side: from the caught frame to the next one to be played
    };
    struct Slot {
        bool isFrozen = false;
        std::array<int, 2> caught{};  // frames of each side. Two show how far a bin turns in a hop
        std::array<std::vector<Complex>, 2> bins;
        std::vector<Complex> turns;  // of both sides together, the louder one counts more
        std::vector<Partial> partials;
    };
    struct Side {
        std::vector<float> input, output;  // rings
        int writePos = 0, readPos = 0;
        int inputCounter = 0, outputCounter = 0;  // samples into the current hop
        float dry = 1.0f;
        bool isDryLeaving = false;
    };
    /// A frame that is being processed.
    struct Job {
        std::size_t side = 0;
        int position = 0;  // in the side's ring
        int step = stepCount;
    };

    void prepare(double newSampleRate, int) override;
    void update(Groups) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;
    void do_listen(const float* const* in, int n) noexcept override;

    void askSlots() noexcept;
    void take(std::size_t side, const float* in, int n) noexcept;
    void play(std::size_t side, float* out, const float* in, int n) noexcept;
    void analyse() noexcept;
    void synthesise() noexcept;
    void catchFrame(Slot& slot, std::size_t side) noexcept;
    void findPartials(Slot& slot) noexcept;
    void addSlot(Slot& slot, std::size_t side, float gain) noexcept;
    void crystalise() noexcept;
    void thinOut() noexcept;
    void setLevel() noexcept;

    double sampleRate = 44100.0;
    int frameLength = 4096, hop = 1024;  // about the same time at every rate
    int binEnd = 0;                      // bins count from 1 up to here, below 20 kHz
    std::optional<dsp::RealTransform> forward, back;
    Job analysis, synthesis;
    std::vector<float> window, heardFrame, playedFrame, power;
    std::vector<Complex> heard, played;  // spectra
    std::vector<int> rank, higher;       // of a bin among its neighbours; bins that wait for a louder one
    std::array<Side, 2> sides;
    std::array<Slot, slotCount> slots;
    std::array<bool, slotCount> isAsked{};
    std::array<float, slotCount> gains{};
    float combDepth = 0.0f, levelControl = 0.0f, crystalAmount = 0.0f, outputGain = 1.0f;
    int combWidth = 0, crystalRadius = 1;
    bool isLevelled = false;
};

}  // namespace kqv::pi::sfreeze

// Freezes a moment of sound: a short grain is repeated at random places, so densely that the repetition is inaudible.
#pragma once

#include "engine/modules/effect_module.h"
#include "engine/modules/sweep.h"

#include <array>
#include <cstdint>
#include <vector>

namespace kqv::pi::vfreeze {

class VelvetFreezeDesc final : public ModuleDesc {
public:
    VelvetFreezeDesc();
};

class VelvetFreeze final : public EffectModule {
public:
    explicit VelvetFreeze(piapi::HostInterface& newHost);

private:
    static constexpr int slotCount = 4, maxCopies = 192;  // 64 overlap on average

    /// A grain and the copies of it that are sounding.
    struct Train {
        struct Copy {
            int position;  // in the grain
            float sign;
        };
        std::vector<float> grain;
        int length = 0;
        float level = 0.0f;  // of what was caught, root of the mean square
        std::uint32_t counter = 0, threshold = 0;
        std::array<Copy, maxCopies> copies;
        int copyCount = 0;
        float power = 0.0f, fade = 0.0f;
        bool isOn = false;
        StepRamp<float> gain;  // from the copies' level to that of the grain

        void restart(float density) noexcept;
        void setDensity(float density) noexcept;
        bool isHeard() const noexcept { return isOn || fade > 0.0f; }
        void start(int position, bool isInverted) noexcept;
        void play(float* out, int n) noexcept;
    };
    /// Two grains, so that a new one can be caught while the old one fades out.
    struct Slot {
        enum { off, asked, catching, playing } state = off;
        std::array<Train, 2> trains;
        std::size_t current = 0;
        std::size_t firstSample = 0;  // in the history, of what is being caught
        int caught = 0;
        double sum = 0.0;
        float lastGain = 0.0f;
    };
    struct Channel {
        std::vector<float> history;
        std::size_t writePos = 0;
        int known = 0;  // samples in the history since it was empty
        std::array<Slot, slotCount> slots;
        float dry = 1.0f;

        /// What was being caught is given up. The next slice that is heard begins anew.
        void catchLater() noexcept;
    };

    void prepare(double newSampleRate, int) override;
    void update(Groups) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;
    void do_listen(const float* const* in, int n) noexcept override;

    void remember(Channel& channel, const float* in, int n) noexcept;
    /// A part of the work for one grain, so that no slice waits for a whole one.
    void catchGrains(Channel& channel) noexcept;
    void playSlot(Slot& slot, float gain, float* out, int n) noexcept;
    float gainOf(int slot) const noexcept;

    double sampleRate = 44100.0;
    std::array<Channel, 2> channels;
    std::array<bool, slotCount> isAsked{};
    float density = 32.0f, followShare = 0.0f;
    int grainLength = 0;
    SweepSteps steps;
};

}  // namespace kqv::pi::vfreeze

// The loudspeaker of a guitar amplifier in its cabinet: three of them, the first with controls, and one reflection.
#pragma once

#include "engine/dsp/filters.h"
#include "engine/dsp/glide.h"
#include "engine/modules/effect_module.h"

#include <array>
#include <vector>

namespace kqv::pi::spkem {

class SpeakerEmuDesc final : public ModuleDesc {
public:
    SpeakerEmuDesc();
};

class SpeakerEmu final : public EffectModule {
public:
    explicit SpeakerEmu(piapi::HostInterface& newHost);

private:
    struct Cabinet {
        std::array<dsp::iir::StateVariable, 8> pairs;  // of sections, all in series
        std::size_t count = 0;                         // of sections

        void begin(int n, bool isSteady) noexcept;
        void process(dsp::Float4* samples, int n) noexcept;
    };

    void prepare(double newSampleRate, int maxBlockLength) override;
    void update(Groups changed) noexcept override;
    void clear() noexcept override;
    void process(const Block& block) noexcept override;

    void tune(Cabinet& cabinet, int whichModel) noexcept;

    double sampleRate = 44100.0;
    dsp::Choice<int> model;
    std::array<Cabinet, 2> cabinets;  // the current one, and the previous one while that fades out
    dsp::Glide reflection;
    std::array<dsp::Glide, 2> shares;  // of the effect on the left and on the right
    std::vector<dsp::Float4> line;
    std::size_t writeIndex = 0;
};

}  // namespace kqv::pi::spkem

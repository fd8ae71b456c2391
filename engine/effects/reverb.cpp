// Reverb: one mono room for each side.
#include "engine/effects/built_in_effects.h"
#include "engine/effects/tone_stage.h"

#include "engine/dsp/comb_reverb.h"

#include <array>

namespace tovex {
namespace {

enum Parameter { size, colour, dryWet, on };

class Zazure_FX_Freeverb final : public EffectObject {
public:
    explicit Zazure_FX_Freeverb(double sampleRate) {
        for (auto& room : rooms) {
            room.set_damp(0.2f);
            room.set_wet(3.0f);
            room.set_dry(0.0f);
        }
        set_Samplerate(sampleRate);
    }

    void set_Samplerate(double sampleRate) override {
        for (auto& room : rooms) room.set_sample_freq(sampleRate);
        tone.set_Samplerate(sampleRate);
    }
    void Clear_Buffers() noexcept override {
        for (auto& room : rooms) room.mute();
        tone.clear();
        isEmpty = true;
    }
    void reinitialise() noexcept override {
        frame.restart();
        sizeSmoother.restart();
        Clear_Buffers();
    }
    bool is_active() const noexcept override { return frame.isActive(); }

    void process(SliceAudio& audio, const SlotInputs& inputs) noexcept override {
        const SlotFrame::State state = frame.begin(audio, inputs.pair(dryWet), inputs.on(on));
        if (state == SlotFrame::off) {
            sizeSmoother.restart();
            if (!isEmpty) Clear_Buffers();
            return;
        }
        isEmpty = false;
        const float room = clamp01(sizeSmoother.follow(inputs.pair(size), audio.n).at(audio.n));
        tone.process(audio.left, audio.right, audio.n, inputs.pair(colour));
        SlotFrame::Entry entry = frame.entry();
        for (int i = 0; i < audio.n; ++i) {
            const float level = entry.next();
            audio.left[i] *= level;
            audio.right[i] *= level;
        }
        float* const sides[] = { audio.left, audio.right };
        for (std::size_t side : { std::size_t(0), std::size_t(1) }) {
            rooms[side].set_roomsize(room);
            rooms[side].set_width(room);
            rooms[side].processmono(sides[side], audio.n);
        }
        frame.end(audio);
    }

private:
    std::array<kqv::dsp::spat::revmodel, 2> rooms;
    ToneStage tone;
    SlotFrame frame;
    StepSmoother sizeSmoother;
    bool isEmpty = true;
};

}  // namespace

std::unique_ptr<EffectObject> makeReverb(double sampleRate) {
    return std::make_unique<Zazure_FX_Freeverb>(sampleRate);
}

}  // namespace tovex

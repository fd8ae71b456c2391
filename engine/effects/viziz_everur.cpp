// Noise gate in eight bands, each with its threshold and its solo.
#include "engine/effects/built_in_effects.h"
#include "engine/effects/mixing.h"
#include "engine/effects/module_runner.h"
#include "engine/modules/noise_bleach.h"

#include <array>

namespace tovex {
namespace {

namespace nzbl = kqv::pi::nzbl;

/// Each band has its threshold at twice its number, and its solo right after it.
enum Parameter { firstBand = 0, isInverted = 16, depth = 20, dryWet = 32, on = 33 };

std::unique_ptr<kqv::piapi::PluginInterface> makeGate(kqv::piapi::HostInterface& host) {
    return std::make_unique<nzbl::NoiseBleach>(host);
}

// Drives the gate module from the slot's controls. Thresholds go in as module parameters; solos,
// inversion and depth travel in a GateControl, which the module gets through one of its output
// pointers.
class Zazure_FX_Noise_Bleach final : public EffectObject {
public:
    explicit Zazure_FX_Noise_Bleach(double sampleRate) : gate(makeGate) { set_Samplerate(sampleRate); }

    void set_Samplerate(double sampleRate) override { gate.set_Samplerate(sampleRate); }
    void Clear_Buffers() noexcept override {}  // rings for a moment at most
    void reinitialise() noexcept override {
        frame.restart();
        gate.clear();
    }
    bool is_active() const noexcept override { return frame.isActive(); }

    void process(SliceAudio& audio, const SlotInputs& inputs) noexcept override {
        const SlotFrame::State state = frame.begin(audio, inputs.pair(dryWet), inputs.on(on));
        const float* const in[] = { frame.input().left, frame.input().right };
        // The module still gets the slice while the slot isn't heard, but nothing is written back
        // and the frame isn't ended.
        if (state != SlotFrame::heard) {
            const float* const unheard[] = { audio.left, audio.right };
            return gate.listen(unheard, audio.n);
        }
        gate.set(0, 1.0f);
        // Module parameter 0 is taken, so the bands start at 1. Band 3 reads its threshold from
        // input 6 and its solo from input 7, and sets parameter 4.
        for (int band = 0; band < nzbl::bandCount; ++band) {
            gate.set(band + 1, inputs.first(firstBand + 2 * band));
            control.isSolo[static_cast<std::size_t>(band)] = inputs.on(firstBand + 2 * band + 1) ? 1.0f : 0.0f;
        }
        control.isInverted = inputs.on(isInverted) ? 1.0f : 0.0f;
        control.depth = inputs.first(depth);
        // Entries that are neither a channel nor the control stay null.
        std::array<float*, nzbl::controlOutput + 1> out{ audio.left, audio.right };
        // This entry holds no samples: the module has to read it as a GateControl, so both sides
        // must agree on that type.
        out[nzbl::controlOutput] = reinterpret_cast<float*>(&control);
        // Reads the frame's input and writes to the slice's own buffers.
        gate.process(in, out.data(), audio.n, static_cast<int>(out.size()));
        frame.end(audio);
    }

private:
    ModuleRunner gate;
    nzbl::GateControl control;
    SlotFrame frame;
};

}  // namespace

std::unique_ptr<EffectObject> makeVizizEverur(double sampleRate) {
    return std::make_unique<Zazure_FX_Noise_Bleach>(sampleRate);
}

}  // namespace tovex

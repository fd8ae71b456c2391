// Slots whose own sound is their input. With both halves of the Dry/Wet control open it is twice as loud.
#include "engine/effects/built_in_effects.h"
#include "engine/effects/effect_parameters.h"
#include "engine/effects/mixing.h"

namespace tovex {
namespace {

// Passes the slot's sound on unchanged. process only opens the slot frame with the Dry/Wet pair
// and the on switch, and closes it when the frame says that the slot is heard; nothing here
// touches the audio in between. The two factories differ only in the control table in which the
// constructor looks up those two controls.
class Thru final : public EffectObject {
public:
    explicit Thru(std::span<const EffectParameter> controls) noexcept
        : dryWet(indexOf(controls, Role::dryWet)), on(indexOf(controls, Role::on)) {}

    void set_Samplerate(double) override {}
    void Clear_Buffers() noexcept override {}
    void reinitialise() noexcept override { frame.restart(); }
    bool is_active() const noexcept override { return frame.isActive(); }
    void process(SliceAudio& audio, const SlotInputs& inputs) noexcept override {
        if (frame.begin(audio, inputs.pair(dryWet), inputs.on(on)) == SlotFrame::heard) frame.end(audio);
    }

private:
    // Both roles must be in the table: a missing one gives the table's size, an index past its
    // last control.
    static int indexOf(std::span<const EffectParameter> controls, Role role) noexcept {
        return static_cast<int>(std::ranges::find(controls, role, &EffectParameter::role) - controls.begin());
    }

    int dryWet, on;
    SlotFrame frame;
};

}  // namespace

std::unique_ptr<EffectObject> makeRerizuve(double) {
    return std::make_unique<Thru>(effect_parameters::rerizuve);
}

std::unique_ptr<EffectObject> makeFreezeMachine(double) {
    return std::make_unique<Thru>(effect_parameters::moduleFreezeMachine);
}

}  // namespace tovex

/*
 * Plays a module as a slot effect: the frame takes in the input, the module makes the wet sound
 * from it, and the frame mixes the two. A slice is first cut where certain switches turn on, and
 * the pieces then pass through the same steps in order, since frame, module and offset filter
 * carry their state along. The frame must begin a piece before the module reads its input, and end
 * it once offset and gain are done.
 */
#include "engine/effects/module_effect.h"

#include <algorithm>

namespace tovex {

ModuleEffect::ModuleEffect(const kqv::pi::ModuleRow& row, std::span<const EffectParameter> controls, double sampleRate)
    : needs(row.needs), module(row.make) {
    const auto indexOf = [&](Role role) {
        return static_cast<int>(std::ranges::find(controls, role, &EffectParameter::role) - controls.begin());
    };
    dryWet = indexOf(Role::dryWet);
    on = indexOf(Role::on);
    // Control i feeds module parameter i, so the module's own controls must lead the list. With 6
    // parameters and Dry/Wet at index 4, only 0 to 3 are sent.
    parameterCount = std::min(row.describe()->get_nbr_param(), dryWet);
    ModuleEffect::set_Samplerate(sampleRate);
}

void ModuleEffect::set_Samplerate(double newSampleRate) {
    constexpr double lowestHz = 10.0;
    module.set_Samplerate(newSampleRate);
    offset.prepare(newSampleRate, lowestHz);
    offset.start({});
}

void ModuleEffect::process(SliceAudio& audio, const SlotInputs& inputs) noexcept {
    for (int begin = 0, end = 0; begin < audio.n; begin = end) {
        end = nextCut(inputs, begin, audio.n);
        if (end - begin == audio.n) return processPiece(audio, inputs);

        std::array<ParamPair, 64> pairs;
        for (int i = 0; i < inputs.size(); ++i) {
            const ParamPair& pair = inputs.pair(i);
            // A resting control has a single value, so its pointer must stay: begin * 0 adds
            // nothing.
            pairs[static_cast<std::size_t>(i)] = { pair.v + begin * pair.per_sample, pair.per_sample };
        }
        SliceAudio piece = audio;
        piece.left += begin;
        piece.right += begin;
        piece.n = end - begin;
        piece.pending = end == audio.n ? audio.pending : 0;
        piece.isContinued = begin == 0 && audio.isContinued;
        processPiece(piece, SlotInputs(pairs.data(), nullptr, inputs.size(),
                                       piece.isContinued ? inputs.firstValues() : nullptr));
    }
}

// Parameters are sent once per piece, so a piece must begin on the very sample where an exact
// switch rises to 0.5. Values 0, 0, 1, 1 from `begin` 0 give a cut at 2. The search starts after
// `begin`, so no piece is empty.
int ModuleEffect::nextCut(const SlotInputs& inputs, int begin, int n) const noexcept {
    int cut = n;
    for (int index : needs.exactSwitches) {
        const ParamPair& control = inputs.pair(index);
        if (control.per_sample == 0) continue;
        for (int i = begin + 1; i < cut; ++i)
            if (control.at(i - 1) < 0.5f && control.at(i) >= 0.5f) cut = i;
    }
    return cut;
}

void ModuleEffect::processPiece(SliceAudio& audio, const SlotInputs& inputs) noexcept {
    const SlotFrame::State state = frame.begin(audio, inputs.pair(dryWet), inputs.on(on));
    if (state == SlotFrame::heard || (state == SlotFrame::dry && needs.runsWhileDry)) {
        makeWet(audio, inputs);
        const bool isFine = needs.fineSwitch >= 0 && inputs.on(needs.fineSwitch);
        return frame.end(audio, isFine ? needs.fineSamples : needs.lateSamples);
    }
    if (needs.isMeasuring) sendParameters(inputs);
    // Read from the slice, not from frame.input(): when the effect is off, the frame returns
    // before it takes the input.
    const float* const unheard[] = { audio.left, audio.right };
    module.listen(unheard, audio.n);
    offset.start({});
}

void ModuleEffect::sendParameters(const SlotInputs& inputs) noexcept {
    for (int i = 0; i < parameterCount; ++i) module.set(i, inputs.first(i));
}

void ModuleEffect::listen(int n) noexcept {
    const float* const in[] = { frame.input().left, frame.input().right };
    module.listen(in, n);
}

void ModuleEffect::makeWet(const SliceAudio& audio, const SlotInputs& inputs) noexcept {
    const float* in[] = { frame.input().left, frame.input().right };
    float* const out[] = { audio.left, audio.right };
    sendParameters(inputs);
    float entering[2][maxSliceSamples];
    SlotFrame::Entry fade = frame.entry();
    // `fade` is a copy, so the frame's own fade still advances only in end(). A first level of 1
    // means that the whole piece enters unchanged.
    if (float level = fade.next(); needs.entersSoftly && level < 1.0f) {
        for (int i = 0; i < audio.n; ++i, level = fade.next())
            for (int side : { 0, 1 }) entering[side][i] = in[side][i] * level;
        in[0] = entering[0];
        in[1] = entering[1];
    }
    module.process(in, out, audio.n, 2, audio.pending, audio.isContinued);
    if (needs.leavesOffset) {
        kqv::dsp::OutputOffset running = offset;  // the compiler can't keep members in registers
        kqv::dsp::runBothSides(out, out, audio.n, [&](kqv::dsp::Float4 x) { return running.process_sample(x); });
        offset = running;
    }
    // Applied before the frame mixes, so the dry sound keeps its level.
    if (needs.gain == 1.0f) return;
    for (float* side : out)
        for (int i = 0; i < audio.n; ++i) side[i] *= needs.gain;
}

}  // namespace tovex

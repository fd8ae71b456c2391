// Cuts its input into single sounds, and writes them to files. The sound itself passes through.
#include "engine/effects/built_in_effects.h"
#include "engine/effects/mixing.h"
#include "engine/effects/onset_recorder.h"

namespace tovex {
namespace {

// The values index the slot's inputs, so their order is part of the logic: edit walks resetAll to
// sortByNote as one run of buttons, and finds a sort key by the distance from sortByPeak.
enum Parameter {
    record,
    hearsSpectrum,
    gate,
    trigger,
    decay,
    resetAll,
    selectAll,
    selectNone,
    selectInverse,
    normalise,
    remove,
    exportFiles,
    sortByPeak,
    sortByLoudness,
    sortByLength,
    sortByDate,
    sortByNote,
    sortInverted,
    loopRecord,
    exportAiff,
    export24Bit,
    exportStereo,
    dryWet = 26,
    on
};

class Zazure_FX_DUV2 final : public EffectObject {
public:
    explicit Zazure_FX_DUV2(double newSampleRate) { set_Samplerate(newSampleRate); }

    void set_Samplerate(double newSampleRate) override {
        sampleRate = newSampleRate;
        recorder.setSampleRate(newSampleRate);
    }
    void Clear_Buffers() noexcept override {}  // what was recorded stays until it is deleted
    // Leaves the recorder and the button states alone, so a button that is still held down doesn't
    // act a second time.
    void reinitialise() noexcept override {
        frame.restart();
        mono = 0.0f;
    }
    bool is_active() const noexcept override { return frame.isActive(); }

    void process(SliceAudio& audio, const SlotInputs& inputs) noexcept override {
        edit(inputs, audio.n);
        const SlotFrame::State state = frame.begin(audio, inputs.pair(dryWet), inputs.on(on));
        // While the song is stopped only the buttons work: a stop ends the sound that is being recorded.
        const bool isHearing = state != SlotFrame::off && (audio.info == nullptr || audio.info->isPlaying);
        // Comes before the return, so that switching the effect off rests the recorder too.
        // Without transport information the song counts as playing.
        if (!isHearing) recorder.rest();
        if (state == SlotFrame::off) return;
        const bool isStereo = inputs.on(exportStereo);
        OnsetRecorder::Settings settings;
        settings.gate = clamp01(inputs.first(gate));
        // The trigger level never lies below the gate: gate 0.6 with trigger 0.4 gives 0.6 for
        // both.
        settings.trigger = std::max(settings.gate, clamp01(inputs.first(trigger)));
        settings.decay = clamp01(inputs.first(decay));
        settings.hearsSpectrum = inputs.on(hearsSpectrum);
        settings.isStereo = isStereo;
        settings.isRecording = inputs.on(record);
        settings.isLoop = inputs.on(loopRecord);
        if (isHearing) recorder.listen(frame.input().left, frame.input().right, audio.n, settings);
        // The recorder has been served by now; a dry slot only skips the change to the sound.
        if (state == SlotFrame::dry) return;

        constexpr float step = 1.0f / 64;
        for (int i = 0; i < audio.n; ++i) {
            mono = moved(mono, isStereo ? 0.0f : 1.0f, step);
            // With left 0.8, right 0.2 and mono 0.5 the right side becomes 0.5; with mono 1 it
            // equals the left.
            audio.right[i] += (audio.left[i] - audio.right[i]) * mono;
        }
        frame.end(audio);
    }

private:
    void edit(const SlotInputs& inputs, int n) noexcept;
    void pressExport(const SlotInputs& inputs) noexcept;

    OnsetRecorder recorder;
    SlotFrame frame;
    double sampleRate = 44100.0;
    double secondPressMs = 0.0;  // within this time Export shows the folder
    float mono = 0.0f;           // 1 = the left side alone
    bool pressed[sortByNote + 1] = {};
};

void Zazure_FX_DUV2::edit(const SlotInputs& inputs, int n) noexcept {
    // A slice of 64 samples at 44100 Hz takes off about 1.45 ms. process calls this before it
    // looks at the state, so the time also runs while the effect is off.
    secondPressMs = std::max(0.0, secondPressMs - n * 1000.0 / sampleRate);
    bool rises[std::size(pressed)];
    for (int i = resetAll; i <= sortByNote; ++i) {
        // A button acts once, in the slice where its value is first above 0.5, however long it is
        // held.
        rises[i] = inputs.on(i) && !pressed[i];
        pressed[i] = inputs.on(i);
    }
    // The order counts when several buttons rise in one slice: select none comes after select all,
    // and the inversion follows remove and export.
    if (rises[resetAll]) recorder.reset();
    if (rises[selectAll]) recorder.selectAll(true);
    if (rises[selectNone]) recorder.selectAll(false);
    if (rises[normalise]) recorder.normaliseSelected();
    if (rises[remove]) recorder.removeSelected();
    if (rises[exportFiles]) pressExport(inputs);
    // Must keep the order of the sort parameters: sortByDate is 15 and sortByPeak 12, which gives
    // keys[3], the date.
    constexpr SoundKey keys[] = { SoundKey::peak, SoundKey::loudness, SoundKey::length, SoundKey::date,
                                  SoundKey::note };
    for (int i = sortByPeak; i <= sortByNote; ++i)
        if (rises[i]) recorder.sort(keys[i - sortByPeak], inputs.on(sortInverted));
    if (rises[selectInverse]) recorder.invertSelection();
}

// The two seconds run from the accepted save, not from its end. If the files are done after 0.5 s,
// a press at 1.5 s shows the folder and one at 2.5 s saves again.
void Zazure_FX_DUV2::pressExport(const SlotInputs& inputs) noexcept {
    const SoundWorker::SaveState state = recorder.saveState();
    if (state == SoundWorker::saving || (state == SoundWorker::saved && secondPressMs > 0.0)) {
        recorder.showFolder();
        return;
    }
    if (recorder.save({ inputs.on(exportAiff), inputs.on(export24Bit), inputs.on(exportStereo) }))
        secondPressMs = 2000.0;
}

}  // namespace

std::unique_ptr<EffectObject> makeDuv2(double sampleRate) {
    return std::make_unique<Zazure_FX_DUV2>(sampleRate);
}

}  // namespace tovex

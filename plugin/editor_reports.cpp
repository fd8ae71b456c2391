// Reports to the editor that need memory and are therefore made on the service thread: all that a new window needs, the
// generator that is open in the shape editor, and the shapes set aside.

#include "engine/chain/messages/midi_messages.h"
#include "engine/chain/messages/preset_messages.h"
#include "engine/chain/messages/shape_messages.h"
#include "engine/chain/messages/view_messages.h"
#include "engine/shapes/sg_looks.h"
#include "plugin/plugin_processor.h"
#include "plugin/shape_lists.h"

namespace tovex {

// `wished` is a set of bits, and one call may serve several of them.
void KELOAudioProcessor::grant(int wished) {
    if ((wished & greetWindow) != 0) {
        fx_chain.resend_MASTER_ZARN_LOCK_WH_INFO(true, visits());
        {
            // The visit has to end before the snapshots are sent, because that function visits the
            // gate itself.
            const EngineGate::Visit visit(gate);
            fx_chain.post(report::ThemeChanged{ .theme = fx_chain.editor.THEME });
            postKnobUndo();
            postPresetPanel();
        }
        Update_SNAPSHOTS_to_GUI();
        // A new window needs the MIDI map too, so its bit is added for the test further down.
        wished |= sendMidiMap;
    }
    if ((wished & followLoad) != 0) {  // undoing older knob steps would bring back parts of another sound
        // Cleared before the counts are posted, so that the editor is told of an empty history.
        face_undo.Clear();
        const EngineGate::Visit visit(gate);
        postKnobUndo();
    }
    if ((wished & sendMidiMap) != 0) {
        const EngineGate::Visit visit(gate);
        const auto& midi = fx_chain.midi;
        post({ report::MidiMap{ .isLearning = midi_learn_mode,
                                .keepsMap = midi.KEEP_MIDI_LEARN,
                                .asksToKeep = midi.LEARN_PANEL_VALUE != 0 && midi.LEARN_PANEL_FLAG },
               CommandPayload(std::make_unique<std::vector<MIDIMAP_Structure>>(fx_chain.MIDIMAP_create_vector())) });
    }
    // Tested once for both bits, so a new window that coincides with a load gets the generator a
    // single time.
    if ((wished & (greetWindow | followLoad)) != 0) sendEditedGenerator();
}

GeneratorCopy KELOAudioProcessor::copyOf(const SG_ID& generator) {
    GeneratorCopy copy{ std::make_unique<SG>() };
    // Made before the visit to keep memory work out of it. If the generator already has a history,
    // this one is dropped.
    auto strokes = std::make_shared<StrokeHistory>();
    {
        const EngineGate::Visit visit(gate);
        SG* const live = fx_chain.get_modulator(generator);
        // The result then has a null `sg`, which callers have to test for.
        if (live == nullptr) return {};
        if (live->strokes == nullptr) live->strokes = std::move(strokes);
        copy.sg->settings = live->settings;
        *copy.sg->looks = *live->looks;
        copy.sg->SG_LFO_SHAPE = live->SG_LFO_SHAPE;
        copy.sg->grid = live->grid;
        // Shared, not duplicated: the copy and the live generator refer to the same stroke
        // history.
        copy.sg->strokes = live->strokes;
        copy.sg->history = live->history;
        copy.lastStroke = fx_chain.editor.LAST_STROKE;
        copy.loads = fx_chain.editor.LOADS;
        copy.lists = shape_lists;
    }
    // Works on the copy alone, so it can wait until the engine is free again.
    copy.sg->Update_Morph();
    return copy;
}

// Brings a copy from an earlier visit up to date, as controls may have moved since. Shapes are
// left as copied, and a generator that is gone leaves the settings unchanged. Call it during a
// visit; it makes none itself.
void KELOAudioProcessor::refreshSettings(SG& copy) const noexcept {
    if (const SG* const live = fx_chain.get_modulator(copy.settings)) copy.settings = live->settings;
    if (fx_chain.isEdited(copy.settings)) copy.set_morph_position(fx_chain.editor.MORPH_CHOSEN);
}

// Call it during a visit. The generator moves into the report, so the caller can't use the copy
// afterwards.
void KELOAudioProcessor::postGenerator(GeneratorCopy copy) {
    refreshSettings(*copy.sg);
    const EditorSession& editor = fx_chain.editor;
    post({ report::GeneratorOpened{ .screenPart = editor.Global_SCREEN_DIV,
                                    .followScreenPart = editor.Global_SCREEN_DIV_FLW,
                                    .lastStroke = copy.lastStroke,
                                    .loads = copy.loads,
                                    .lists = copy.lists },
           CommandPayload(std::move(copy.sg)) });
}

// Takes three visits: one for the id, one inside copyOf, and one to post. The generator may
// disappear between them, so it is looked up again in the last.
void KELOAudioProcessor::sendEditedGenerator() {
    SG_ID edited = noGenerator;
    {
        const EngineGate::Visit visit(gate);
        if (fx_chain.editor.SG_EDITOR_ON) edited = fx_chain.editor.SG_EDITOR_ID;
    }
    auto copy = copyOf(edited);
    const EngineGate::Visit visit(gate);
    const SG* const live = fx_chain.get_modulator(edited);
    if (copy.sg == nullptr || live == nullptr) return;
    // Has to come before postGenerator, which puts MORPH_CHOSEN into the copy; otherwise the copy
    // would get the position chosen earlier.
    fx_chain.editor.MORPH_CHOSEN = live->get_morph_position();
    fx_chain.editor.MORPH_LOOKS = EditorSession::looksAtMorph;
    postGenerator(std::move(copy));
    reportShapeHistory(*this, *live);
    fx_chain.SG_EDITOR_SGC_Global_Update_to_GUI(edited, true);
}

// Copies the shapes before the visit, so that the engine doesn't wait for the memory. Call it
// outside of any visit.
void KELOAudioProcessor::Update_SNAPSHOTS_to_GUI() {
    std::vector<std::unique_ptr<KELO_SHAPE_Store>> copies;
    for (const ShapeSnapshot& snapshot : shape_snapshots)
        copies.push_back(std::make_unique<KELO_SHAPE_Store>(snapshot.shape));
    const EngineGate::Visit visit(gate);
    // Three snapshots give 2, followed by reports for 0, 1 and 2. An empty list gives -1 and no
    // further reports.
    post(report::SnapshotsShown{ .last = static_cast<int>(copies.size()) - 1 });
    for (int i = 0; auto& copy : copies)
        post({ report::SnapshotSet{ .snapshot = i++ }, CommandPayload(std::move(copy)) });
}

// Makes no visit of its own; the callers here hold one.
void KELOAudioProcessor::postKnobUndo() {
    post(report::KnobUndo{ .undoCount = static_cast<int>(face_undo.undoCount()),
                           .redoCount = static_cast<int>(face_undo.redoCount()) });
}

// The step is marked with the number of the sound that it belongs to. The history itself is
// changed between the two visits, not during one.
void KELOAudioProcessor::keepFaceStep(FaceStep step) {
    {
        const EngineGate::Visit visit(gate);
        step.sound = fx_chain.editor.LOADS;
    }
    face_undo.AddPrevValue(std::move(step));
    const EngineGate::Visit visit(gate);
    postKnobUndo();
}

void KELOAudioProcessor::noteEdit() noexcept {
    fx_chain.markEdited();
    fx_chain.editor.HAS_EDITED = true;
    tellHostOfChange();
}

void KELOAudioProcessor::reportChange() {
    if (isInQtractor) {  // see hosts/README.md
        // The report of an unmoved control counts as an edit of the song, unless it was the last to move: hence two.
        if (isSongSaved.exchange(false))
            for (const int last : { 1, 2 }) {  // Stay and Theme, which don't sound
                // Counted from the end: 1 is the last parameter, 2 the one before it. Each reports
                // the value that it already has, so nothing moves.
                auto* const control = getParameters()[getParameters().size() - last];
                control->sendValueChangedMessageToListeners(control->getValue());
            }
        return;
    }
    // JUCE's VST2 client passes on only a change of program.
    updateHostDisplay(
        juce::AudioProcessorListener::ChangeDetails().withNonParameterStateChanged(true).withProgramChanged(true));
}

}  // namespace tovex

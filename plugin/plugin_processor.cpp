#include "plugin/plugin_processor.h"

#include "engine/chain/messages/panel_messages.h"
#include "engine/chain/midi_map.h"
#include "engine/chain/preferences.h"
#include "engine/dsp/toolbox/notices.h"
#include "engine/dsp/toolbox/paths.h"
#include "engine/dsp/toolbox/xml.h"
#include "plugin/commands.h"
#include "plugin/factory_presets.h"
#include "plugin/leftovers.h"
#include "plugin/plugin_editor.h"
#include "resources/embedded.h"

#include <algorithm>
#include <tuple>

namespace tovex {
namespace {

constexpr double lowestRate = 44100.0;
constexpr double highestRate = 1536000.0;  // a damaged number would take all the memory there is
constexpr int commandCapacity = 16384;     // two full rings and one block's reports

bool isSameMap(const std::vector<MIDIMAP_Structure>& a, const std::vector<MIDIMAP_Structure>& b) {
    const auto fields = [](const MIDIMAP_Structure& binding) {
        return std::tuple(binding.MIDIMAP_CH, binding.MIDIMAP_CC, binding.MIDIMAP_HOST_POS);
    };
    return std::ranges::equal(a, b, {}, fields, fields);
}

ReturnedState::Positions positionsOf(const juce::AudioProcessor& plugin) {
    ReturnedState::Positions positions;
    for (const auto* const parameter : plugin.getParameters()) positions.push_back(parameter->getValue());
    return positions;
}

ReturnedState::Positions ownPositionsOf(const Engine_FX_Chain& chain) {
    ReturnedState::Positions positions;
    for (const auto& control : chain.host.HOST_PARAMS) positions.push_back(control->HP_OWN_VALUE);
    return positions;
}

}  // namespace

// ------------------------------------------------------------------------------------------------ start and end

KELOAudioProcessor::KELOAudioProcessor()
    : AudioProcessor(BusesProperties()
                         .withInput("Input", juce::AudioChannelSet::stereo(), true)
                         .withOutput("Output", juce::AudioChannelSet::stereo(), true)) {
    for (auto* const list : { &engine_posts_in, &engine_posts_out, &engine_posts_done }) list->reserve(commandCapacity);
    missedMidi.ensureSize(missedMidiBytes);
    usePool(&command_pool);
    fx_chain.forwardTo(*this);  // one queue, so that all reports keep their order
    for (const int followed :
         { Preference::midiPresets, Preference::fastAnimation, Preference::midiToNote, Preference::noteToHost })
        get_ZARN_Preference(followed);

    fx_chain.prepareToPlay(lowestRate, 0);
    static const auto structure = embedded::structure();  // shared by all instances: parsing takes longer than using it
    if (structure != nullptr) fx_chain.load_XML_KELO_FX(structure->getFirstChildElement());
    fx_chain.Rebuild_FX_and_send_to_GUI(false);

    for (const auto folder : { Folder::updates, Folder::shapesLfo, Folder::gridEditor, Folder::trainingData })
        Paths::get(folder);
    installFactoryPresets();

    fx_chain.HOST_PARAM_create_vector();
    for (const auto& control : fx_chain.host.HOST_PARAMS) {
        addParameter(control->unclaimed.release());
        if (control->HP_IS_CHOICE && juce::String(control->HP_NAME).equalsIgnoreCase("Note"))
            noteControl = control.get();
        if (juce::String(control->HP_NAME) == "With Host") syncControl = control.get();
        control->takeAgain();  // even one at 0
    }
    update_midiauto(false);
    const auto initFile = Paths::get(Folder::presets).getChildFile("INIT.txt");
    auto init = presets.read(initFile);
    if (init->error != PresetError::none && repairInitPreset()) init = presets.read(initFile);
    init->applyTo(fx_chain);
    fx_chain.preset.origin = Origin::start;
    fx_chain.HOST_PARAM_notify_host();
    fx_chain.expectNoEcho();  // no host listens yet: what comes now is automation
    settle();
    fx_chain.editor.HELP_OPEN = Paths::get(Folder::preferences).getChildFile("helpactive.txt").existsAsFile();
    clock.start(20);
}

KELOAudioProcessor::~KELOAudioProcessor() {
    clock.stop();
    serveClosedWindow();  // the host may have stopped sending blocks before the window's last commands
}

bool KELOAudioProcessor::isBusesLayoutSupported(const BusesLayout& layouts) const {
    const auto in = layouts.getMainInputChannelSet(), out = layouts.getMainOutputChannelSet();
    const auto mono = juce::AudioChannelSet::mono(), stereo = juce::AudioChannelSet::stereo();
    return (in == mono && (out == mono || out == stereo)) || (in == stereo && out == stereo);
}

/// Ardour asks for one input on a mono track, and then sends two, the second one silent. JUCE would discard them.
void KELOAudioProcessor::processorLayoutsChanged() {
    if (!isInArdour || getTotalNumInputChannels() != 1) return;
    isOnlyLeftUsed = true;
    setBusesLayout({ { juce::AudioChannelSet::stereo() }, { juce::AudioChannelSet::stereo() } });
}

juce::AudioProcessorEditor* KELOAudioProcessor::createEditor() {
    return new KELOAudioProcessorEditor(*this);
}

void KELOAudioProcessor::prepareToPlay(double hostRate, int largestBlock) {
    applyReturnedState();
    setLatencySamples(0);
    std::unique_ptr<PresetLoad> applied;
    const EngineGate::Visit visit(gate);
    sample_rate = std::min(highestRate, std::max(lowestRate, hostRate));  // NaN gives the lowest
    max_block_size = largestBlock;
    for (const auto& control : fx_chain.host.HOST_PARAMS) control->isOnlyEchoed = isInAudacity;
    fx_chain.prepareToPlay(sample_rate, 0);
    fx_chain.set_PREFERENCES_Compute_Waveforms(true);
    transport.prepare(sample_rate);
    applied = preset_change.prepare(fx_chain, sample_rate);
    bridge.prepare(sample_rate);
    inputBridge.prepare(sample_rate, 0.001);  // over before the effects are heard again
    // Some hosts prepare again while they play. A bounce must not begin with the tail of what was heard before it.
    two_blocks_ms = static_cast<std::uint32_t>(2000.0 * largestBlock / sample_rate);
    const std::uint32_t now = juce::Time::getMillisecondCounter(), silentMs = now - last_process_ms.exchange(now);
    if (isBouncing() || silentMs > 100) {
        bridge.begin();
        presence.cut();
    } else {
        bridge.cut();
    }
    resync_pending = true;
    pendingSamples = 0;
    isSilentSoFar = true;
}

/// The engine moves a control with one atomic store. The host is notified from here, on a thread that may wait for it.
void KELOAudioProcessor::tick() {
    applyReturnedState();
    if (hasPausedFor(200)) serveClosedWindow();
    if (hasUntoldEdit.exchange(false, std::memory_order_acquire)) reportChange();  // not for each bit of a stroke
    // A bounce renders seconds of the song between two ticks. The host would get each value late and send it back later
    // still, over newer automation, and the same song would sound different each time.
    if (isBouncing()) return;
    fx_chain.HOST_PARAM_notify_host(juce::Time::getMillisecondCounter());
}

/// Carries out what a window asked for just before it closed, such as saving a preset, while the host sends no blocks.
void KELOAudioProcessor::serveClosedWindow() {
    if (editor_alive || ring_gui_to_engine.size() == 0) return;
    const EngineGate::Visit visit(gate);
    serveEditor(false, false);
}

// ------------------------------------------------------------------------------------------------ the host's project

void KELOAudioProcessor::getStateInformation(juce::MemoryBlock& destination) {
    isSongSaved = true;
    applyReturnedState();
    constexpr std::uint32_t longestReadMs = 2000;  // a file that the system must fetch first can take minutes
    const std::uint32_t began = juce::Time::getMillisecondCounter();
    std::unique_ptr<PresetLoad> finished;
    std::optional<PresetSnapshot> snapshot;
    int height = 0;
    while (!snapshot) {
        {
            const EngineGate::Visit visit(gate);
            // The project must hold the preset that the user chose last, even if it is still fading in or being read.
            if (!preset_change.isWaiting() || juce::Time::getMillisecondCounter() - began >= longestReadMs) {
                finished = preset_change.finish(fx_chain);
                if (finished != nullptr) bridge.cut();
                fx_chain.HOST_PARAM_update_from_host(false, false);  // moved while no audio ran
                snapshot.emplace(fx_chain);
                height = gui_height;
                break;
            }
        }
        juce::Thread::sleep(1);
    }
    juce::XmlElement root("PRESET");
    snapshot->writeTo(root, height, true);
    destination = xmlToBinary(root);
    if (isInAudacity) returnedState.noteRead(destination);
}

void KELOAudioProcessor::setStateInformation(const void* data, int bytes) {
    // Ardour sends no blocks while it loads a preset from its own list, and plays the input instead. The shorter, the
    // less is heard of it.
    const EngineGate::Pause pause(gate, isInArdour);
    if (!isInAudacity ||
        !returnedState.keepWaiting(data, bytes, editor_alive, positionsOf(*this), ownPositionsOf(fx_chain)))
        applyState(data, bytes);
}

void KELOAudioProcessor::applyReturnedState() {
    if (!isInAudacity) return;
    const auto change = returnedState.take(positionsOf(*this));
    if (!change) return;
    applyState(change->state.getData(), static_cast<int>(change->state.getSize()));
    for (int i = 0; i < getParameters().size(); ++i)
        getParameters()[i]->setValue(change->positions[static_cast<std::size_t>(i)]);
}

void KELOAudioProcessor::applyState(const void* data, int bytes) {
    const auto root = bytes > 0 ? xmlFromBinary(data, static_cast<std::size_t>(bytes)) : nullptr;
    if (root == nullptr || checkPreset(*root) != PresetError::none) return;
    const auto midiMap = readDefaultMidiMap();
    std::vector<PresetControl> controls;
    {
        const EngineGate::Visit visit(gate);
        controls = presetControls(fx_chain);
    }
    PreparedPreset preset(*root->getFirstChildElement(), controls, true);
    std::unique_ptr<PresetLoad> cancelled;
    {
        const EngineGate::Visit visit(gate);
        cancelled = preset_change.cancelFor(preset_change.announce());
        preset.applyTo(fx_chain, nullptr);
        fx_chain.HOST_PARAM_update_all_values_after_preset_Load(true, midiMap ? &*midiMap : nullptr);
        // Ask before a preset drops these knobs. The default map returns by itself.
        fx_chain.midi.LEARN_PANEL_FLAG |=
            !fx_chain.midi.MIDIMAP.empty() && !(midiMap && isSameMap(*midiMap, fx_chain.midi.MIDIMAP));
        if (std::exchange(fx_chain.preset.GUI_HEIGHT_PENDING, false)) gui_height = fx_chain.preset.GUI_HEIGHT;
        if (fx_chain.editor.EDITOR_OPEN) postPresetPanel();  // a new window is greeted with it
        // The chain writes it too late for the next block, in which the effect would fade out, or sound unasked.
        TransportSyncFlag = syncControl == nullptr || syncControl->position() > 0.5f;
        bridge.cut();
        presence.hurry();
    }
    if (isInQtractor)  // it reads the positions itself, and takes each one that it is told for a new edit of the song
        for (const auto& parameter : fx_chain.host.HOST_PARAMS) parameter->HP_NOTIFY = KELO_HOST_PARAM::Mover::nobody;
    fx_chain.HOST_PARAM_notify_host();
    fx_chain.expectNoEcho();  // the host knew all this: what comes now is automation
    // But on a track that is switched off, Ardour still keeps what the window told it, for the next block.
    if (isInArdour && last_process_ms != 0 && hasPausedFor(200))
        for (const auto& parameter : fx_chain.host.HOST_PARAMS) parameter->setFromEngine(parameter->position());
}

// ------------------------------------------------------------------------------------------------ preferences

bool KELOAudioProcessor::get_ZARN_Preference(int index) {
    const bool on = readPreference(index);
    followPreference(index, on);
    return on;
}

void KELOAudioProcessor::followPreference(int index, bool on) noexcept {
    if (index == Preference::midiPresets) pref_use_PRESETCH2 = on;
    if (index == Preference::fastAnimation) pref_fastanimation = on;
    if (index == Preference::midiToNote) pref_midi_to_note = on;
    if (index == Preference::noteToHost) pref_note_to_host = on;
}

void KELOAudioProcessor::set_ZARN_Preference(int index, bool on, const char* text) {
    if (index < 0 || index >= Preference::count) return;
    on = writePreference(index, on, juce::String::fromUTF8(text != nullptr ? text : ""));
    followPreference(index, on);
    const EngineGate::Visit visit(gate);
    if (index == Preference::waveforms) fx_chain.set_PREFERENCES_Compute_Waveforms(on);
    post(report::PreferenceChanged{ .preference = index, .isOn = on });
}

void KELOAudioProcessor::update_midiauto(bool save) {
    const bool isOn = usesDefaultMidiMap();
    if (isOn && save) {
        std::vector<MIDIMAP_Structure> map;
        {
            const EngineGate::Visit visit(gate);
            map = fx_chain.MIDIMAP_create_vector();
        }
        if (!saveMIDIMappingToFile(map, defaultMidiMapFile()))
            tellUnwritten("Couldn't Save MIDI Map", Paths::get(Folder::preferences));
    }
    const auto map = readDefaultMidiMap();
    const EngineGate::Visit visit(gate);
    fx_chain.set_MIDIAUTO_ON(isOn, map ? &*map : nullptr);
}

// ------------------------------------------------------------------------------------------------ the service thread

void KELOAudioProcessor::serve() {
    static std::atomic<bool> hasClearedLeftovers{ false };  // one instance is enough
    if (!hasClearedLeftovers.exchange(true)) clearLeftovers();
    std::unique_ptr<PresetLoad> spent;
    while (spentLoads.pop(spent)) spent.reset();
    const int granted = wishes.exchange(0, std::memory_order_acquire);
    grant(granted);
    // The last stroke drawn in the previous window may still be waiting here.
    const bool mustShowAgain = (granted & greetWindow) != 0 && commandsForService.size() > 0;
    CommandRecord command;
    while (commandsForService.pop(command)) {
        const CommandRow* const row = command->pending ? findCommand(command->code) : nullptr;
        if (row != nullptr) {
            if (row->where == CommandRow::service) {
                row->run(*this, *command);
            } else {
                const EngineGate::Visit visit(gate);
                row->run(*this, *command);
            }
            open_service_commands.fetch_sub(1, std::memory_order_release);
        } else if (command->pending && Engine_FX_Chain::wantsCopy(*command)) {
            const EngineGate::Visit visit(gate);
            fx_chain.attach_copies(*command);
            if (command->payload) fx_chain.post(std::move(*command));
        }
        command.reset();
    }
    if (mustShowAgain) sendEditedGenerator();
    presets.loadCalled();
}

EngineVisit KELOAudioProcessor::visits() {
    return [this](const std::function<void()>& work) {
        const EngineGate::Visit visit(gate);
        work();
    };
}

void KELOAudioProcessor::rebuildStructure() {
    fx_chain.Rebuild_FX_and_send_to_GUI(true, visits());
}

void KELOAudioProcessor::release(std::unique_ptr<PresetLoad> load) noexcept {
    if (load == nullptr) return;
    if (!spentLoads.push(load)) load.release();  // 64 in one block can't happen; a leak is better than a stall
    service.wake();
}

}  // namespace tovex

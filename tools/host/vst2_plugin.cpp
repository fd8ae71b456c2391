/*
 * Loads a VST2 binary and translates between juce::AudioProcessor and the plug-in's AEffect.
 * open() obtains the AEffect and hands it to the constructor inside a Library, which holds the
 * state that both directions share: time, MIDI, sample rate and owner. Calls to the plug-in go
 * through its dispatcher and function pointers; its own questions arrive in Library::answer, which
 * finds the Library through effect->user. In a block, time and MIDI go in first, then the audio is
 * processed, then the plug-in's MIDI is handed back. The editor opens the plug-in's window later,
 * from a timer.
 */
#include "tools/host/vst2_plugin.h"

#include <juce_gui_extra/juce_gui_extra.h>

#include <cstring>
#include <vector>

#if JUCE_WINDOWS
#include <windows.h>
#endif

// JUCE's headers declare an AEffect of their own.
namespace vst2 {
#include <pluginterfaces/vst2.x/aeffect.h>
}

namespace tovex {
using namespace vst2;
namespace {

// Sizes both midiIn and the pointer array, so one index, kept below this limit by sendMidi, fits
// both.
constexpr int maxMidiEvents = 512;

/// VST2's list of events ends in an array of pointers; this one has room for a block's worth.
struct EventList {
    // The plug-in reads this struct through a pointer as its own list type, so the order and types
    // of the fields must stay.
    int count = 0;
    t_fstPtrInt reserved = 0;
    t_fstEvent* events[maxMidiEvents] = {};
};

}  // namespace

// Lives at a fixed address on the heap: effect->user points to it, and the plug-in may hold a
// pointer to `time`. Moving the unique_ptr is harmless, moving the object would not be.
struct Vst2Plugin::Library {
    using EntryPoint = vst2::AEffect* (*)(t_fstPtrInt (*)(vst2::AEffect*, int, int, t_fstPtrInt, void*, float));

    // Unloads the plug-in's code when destroyed. That comes after the body of ~Library, so
    // effClose still finds the code in memory.
    juce::DynamicLibrary file;
    vst2::AEffect* effect = nullptr;
    juce::AudioProcessor* owner = nullptr;
    VstTimeInfo time{};
    double sampleRate = 48000.0;
    int blockSize = 512;
    juce::MidiBuffer midiOut;
    // Sized once and not resized later, because eventList stores pointers to the elements.
    std::vector<VstMidiEvent> midiIn{ maxMidiEvents };
    EventList eventList;
    // Becomes null by itself when the editor is deleted.
    juce::Component::SafePointer<juce::Component> window;

    t_fstPtrInt call(int opcode, int index = 0, t_fstPtrInt value = 0, void* pointer = nullptr, float number = 0.0f) {
        return effect->dispatcher(effect, opcode, index, value, pointer, number);
    }

    /// Answers what the plug-in asks its host. While the plug-in is being constructed, `effect` is null.
    static t_fstPtrInt answer(vst2::AEffect* effect, int opcode, int index, t_fstPtrInt value, void* pointer,
                              float number) {
        auto* const self = effect != nullptr ? static_cast<Library*>(effect->user) : nullptr;
        // These questions need no Library and so are answered even before the constructor of
        // Vst2Plugin has set effect->user.
        switch (opcode) {
            case audioMasterVersion:
                return 2400;
            case audioMasterGetVendorString:
            case audioMasterGetProductString:
                std::strcpy(static_cast<char*>(pointer), "Tovex host");
                return 1;
            case audioMasterCanDo:
                return std::strcmp(static_cast<const char*>(pointer), "sizeWindow") == 0;
            default:
                break;
        }
        if (self == nullptr) return 0;
        const auto& controls = self->owner->getParameters();
        switch (opcode) {
            case audioMasterAutomate:
                // The plug-in already has the new value, so this tells the listeners without
                // calling setValue again. An index out of range yields null, as does any index
                // before the parameters have been added.
                if (auto* const control = controls[index]) control->sendValueChangedMessageToListeners(number);
                return 0;
            case audioMasterBeginEdit:
                if (auto* const control = controls[index]) control->beginChangeGesture();
                return 0;
            case audioMasterEndEdit:
                if (auto* const control = controls[index]) control->endChangeGesture();
                return 0;
            case audioMasterUpdateDisplay:
                self->owner->updateHostDisplay(juce::AudioProcessorListener::ChangeDetails().withProgramChanged(true));
                return 0;
            case audioMasterSizeWindow:  // called on the plug-in's own message thread
                // The plug-in passes the width in `index` and the height in `value`. The lambda
                // holds a copy of the safe pointer, not `self`, so nothing happens if the editor
                // is gone when the message arrives.
                juce::MessageManager::callAsync([window = self->window, index, value] {
                    if (window != nullptr) window->setSize(index, static_cast<int>(value));
                });
                return 1;
            case audioMasterGetTime:
                return self->owner->getPlayHead() != nullptr ? reinterpret_cast<t_fstPtrInt>(&self->time) : 0;
            case audioMasterGetSampleRate:
                return static_cast<t_fstPtrInt>(self->sampleRate);
            case audioMasterGetBlockSize:
                return self->blockSize;
            case audioMasterGetCurrentProcessLevel:
                return self->owner->isNonRealtime() ? 4 : 2;
            case audioMasterProcessEvents: {
                const auto* const list = static_cast<const VstEvents*>(pointer);
                for (int i = 0; i < list->numEvents; ++i)
                    if (list->events[i]->type == kVstMidiType) {
                        const auto* const event = reinterpret_cast<const VstMidiEvent*>(list->events[i]);
                        // Collects what the plug-in plays, for processBlock to hand out. Three
                        // bytes are the upper bound; JUCE takes the true length from the status
                        // byte.
                        self->midiOut.addEvent(event->midiData, 3, event->deltaFrames);
                    }
                return 1;
            }
            default:
                return 0;
        }
    }

    void updateTime() {
        const auto* const playHead = owner->getPlayHead();
        const auto position =
            playHead != nullptr ? playHead->getPosition() : juce::Optional<juce::AudioPlayHead::PositionInfo>();
        // Without a play head or a position, `time` keeps its previous contents.
        if (!position) return;
        time.samplePos = static_cast<double>(position->getTimeInSamples().orFallback(0));
        time.sampleRate = sampleRate;
        time.tempo = position->getBpm().orFallback(120.0);
        time.ppqPos = position->getPpqPosition().orFallback(0.0);
        time.barStartPos = position->getPpqPositionOfLastBarStart().orFallback(0.0);
        const auto signature = position->getTimeSignature().orFallback(juce::AudioPlayHead::TimeSignature());
        time.timeSigNumerator = signature.numerator;
        time.timeSigDenominator = signature.denominator;
        // The fields count as valid even where a fallback filled them, so a host that reports no
        // tempo or metre appears as 120 BPM in 4/4. Only the playing flag depends on the position.
        time.flags = kVstPpqPosValid | kVstTempoValid | kVstBarsValid | kVstTimeSigValid |
                     (position->getIsPlaying() ? kVstTransportPlaying : 0);
    }

    void sendMidi(const juce::MidiBuffer& midi) {
        eventList.count = 0;
        for (const auto event : midi) {
            // Longer messages, such as system exclusive, do not fit a VstMidiEvent. Of 600 short
            // events the first 512 are sent and the other 88 dropped.
            if (event.numBytes > 3 || eventList.count == maxMidiEvents) continue;
            auto& sent = midiIn[static_cast<std::size_t>(eventList.count)];
            // Clears what the previous block left, or a two-byte message would carry an old third
            // byte.
            sent = {};
            sent.type = kVstMidiType;
            sent.byteSize = sizeof sent;
            sent.deltaFrames = event.samplePosition;
            std::memcpy(sent.midiData, event.data, static_cast<std::size_t>(event.numBytes));
            // The event stays unchanged in midiIn until the next sendMidi, so the plug-in can
            // still read it during the processReplacing that follows.
            eventList.events[eventList.count++] = reinterpret_cast<t_fstEvent*>(&sent);
        }
        if (eventList.count > 0) call(effProcessEvents, 0, 0, &eventList);
    }

    ~Library() {
        // Null when open() failed before accepting the plug-in; then there is nothing to close.
        if (effect != nullptr) call(effClose);
    }
};

namespace {

/// One control of the plug-in.
class Vst2Parameter : public juce::AudioProcessorParameter {
public:
    Vst2Parameter(vst2::AEffect* owner, int position) : effect(owner), index(position) {}

    // The value lives in the plug-in alone. Without a copy here, changes made in its own window
    // show up at once.
    float getValue() const override { return effect->getParameter(effect, index); }
    void setValue(float value) override { effect->setParameter(effect, index, value); }
    float getDefaultValue() const override { return 0.0f; }
    juce::String getName(int length) const override { return text(effGetParamName).substring(0, length); }
    juce::String getLabel() const override { return text(effGetParamLabel); }
    juce::String getCurrentValueAsText() const override { return text(effGetParamDisplay); }
    float getValueForText(const juce::String& value) const override { return value.getFloatValue(); }

private:
    juce::String text(int opcode) const {
        // Zero-filled, so an opcode that the plug-in ignores gives an empty string.
        char answer[256] = {};
        effect->dispatcher(effect, opcode, index, 0, answer, 0.0f);
        return juce::String::fromUTF8(answer);
    }

    vst2::AEffect* effect;
    int index;
};

#if JUCE_LINUX

/// The place in the host's window that holds the plug-in's window.
class Frame : public juce::XEmbedComponent {
public:
    // Takes the keyboard focus, but does not let the plug-in's window resize the component: sizes
    // come through takeSize and audioMasterSizeWindow.
    Frame() : XEmbedComponent(true, false) {}
    void* handle() { return reinterpret_cast<void*>(getHostWindowID()); }
    /// Call before the plug-in closes its window: JUCE would look for it later, and the X error would end the program.
    void letGo() { removeClient(); }
};

#elif JUCE_WINDOWS

class Frame : public juce::HWNDComponent {
public:
    Frame() {
        // WS_CLIPCHILDREN keeps this window from painting over the plug-in's window inside it.
        setHWND(CreateWindowExW(0, L"STATIC", L"", WS_POPUP | WS_CLIPCHILDREN, 0, 0, 1, 1, nullptr, nullptr, nullptr,
                                nullptr));
    }
    void* handle() { return getHWND(); }
    void letGo() {}
};

#endif

#if JUCE_LINUX || JUCE_WINDOWS
/// The plug-in's window inside the host's.
class Vst2Editor : public juce::AudioProcessorEditor, private juce::Timer {
public:
    Vst2Editor(juce::AudioProcessor& plugin, vst2::AEffect* owner) : AudioProcessorEditor(plugin), effect(owner) {
        addAndMakeVisible(frame);
        setResizable(true, false);
        takeSize();
        startTimerHz(30);
    }
    ~Vst2Editor() override {
        frame.letGo();
        // If the editor goes before the first timer call, the plug-in has opened no window and
        // must not be told to close one.
        if (isOpen) effect->dispatcher(effect, effEditClose, 0, 0, nullptr, 0.0f);
    }

    void resized() override { frame.setBounds(getLocalBounds()); }
    /// The plug-in itself draws at this scale.
    void setScaleFactor(float scale) override {
        constexpr int vendor = 0x50726553, contentScale = 0x41654373;  // one host's extension, adopted by others
        effect->dispatcher(effect, effVendorSpecific, vendor, contentScale, nullptr, scale);
        takeSize();
    }

private:
    void takeSize() {
        // The plug-in points this at a rectangle of its own. If it gives none, the editor keeps
        // its size.
        ERect* area = nullptr;
        effect->dispatcher(effect, effEditGetRect, 0, 0, &area, 0.0f);
        if (area != nullptr) setSize(area->right - area->left, area->bottom - area->top);
    }
    /// Opens the window at the first call. The plug-in has its own connection to the X server, which must know the
    /// frame by then.
    void timerCallback() override {
        void* const place = isOpen ? nullptr : frame.handle();
        // exchange returns the old flag: the first call sees false and sends effEditOpen with the
        // frame's handle, later ones send effEditIdle with null. `place` must be worked out
        // before, while the flag is still unchanged.
        effect->dispatcher(effect, std::exchange(isOpen, true) ? effEditIdle : effEditOpen, 0, 0, place, 0.0f);
    }

    vst2::AEffect* effect;
    Frame frame;
    bool isOpen = false;
};
#endif

}  // namespace

std::unique_ptr<juce::AudioProcessor> Vst2Plugin::open(const juce::File& file, juce::String& error) {
    auto library = std::make_unique<Library>();
    // Set in advance, so that the failing returns below share it; success clears it.
    error = "No VST2 plug-in answers in " + file.getFullPathName();
    if (!library->file.open(file.getFullPathName())) return nullptr;
    const auto entry = reinterpret_cast<Library::EntryPoint>(library->file.getFunction("VSTPluginMain"));
    if (entry == nullptr) return nullptr;
    library->effect = entry(&Library::answer);
    if (library->effect == nullptr || library->effect->magic != kEffectMagic) {
        // Keeps ~Library from calling effClose through a struct that is not a valid AEffect.
        library->effect = nullptr;
        return nullptr;
    }
    error.clear();
    return std::unique_ptr<juce::AudioProcessor>(new Vst2Plugin(std::move(library)));
}

Vst2Plugin::Vst2Plugin(std::unique_ptr<Library> opened)
    : AudioProcessor(BusesProperties()
                         .withInput("Input", juce::AudioChannelSet::stereo(), true)
                         .withOutput("Output", juce::AudioChannelSet::stereo(), true)),
      library(std::move(opened)) {
    // Both links must stand before effOpen, during which the plug-in may already call answer(),
    // which follows `user` and then `owner`.
    library->owner = this;
    library->effect->user = library.get();
    library->call(effOpen);
    char text[256] = {};
    library->call(effGetEffectName, 0, 0, text);
    name = juce::String::fromUTF8(text);
    // Added in the plug-in's order, so that answer() can use the plug-in's index for
    // getParameters(). The processor takes ownership.
    for (int i = 0; i < library->effect->numParams; ++i) addParameter(new Vst2Parameter(library->effect, i));
}

// Defined here because the unique_ptr can delete a Library only where the type is complete.
Vst2Plugin::~Vst2Plugin() = default;

void Vst2Plugin::prepareToPlay(double sampleRate, int largestBlock) {
    // Stored before the calls below, in case the plug-in asks for them in return. Processing is
    // switched on last, once rate and block size are known.
    library->sampleRate = sampleRate;
    library->blockSize = largestBlock;
    library->call(effSetSampleRate, 0, 0, nullptr, static_cast<float>(sampleRate));
    library->call(effSetBlockSize, 0, largestBlock);
    library->call(effMainsChanged, 0, 1);
}

void Vst2Plugin::releaseResources() {
    library->call(effMainsChanged, 0, 0);
}

void Vst2Plugin::processBlock(juce::AudioBuffer<float>& buffer, juce::MidiBuffer& midi) {
    library->updateTime();
    library->sendMidi(midi);
    // A separate buffer lets the plug-in write one channel while it still reads another, and a
    // channel it leaves untouched stays silent.
    juce::AudioBuffer<float> output(buffer.getNumChannels(), buffer.getNumSamples());
    output.clear();
    library->midiOut.clear();
    library->effect->processReplacing(library->effect, const_cast<float**>(buffer.getArrayOfWritePointers()),
                                      const_cast<float**>(output.getArrayOfWritePointers()), buffer.getNumSamples());
    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
        buffer.copyFrom(channel, 0, output, channel, 0, buffer.getNumSamples());
    midi.swapWith(library->midiOut);
}

bool Vst2Plugin::hasEditor() const {
#if JUCE_LINUX || JUCE_WINDOWS
    return (library->effect->flags & effFlagsHasEditor) != 0;
#else
    return false;
#endif
}

juce::AudioProcessorEditor* Vst2Plugin::createEditor() {
#if JUCE_LINUX || JUCE_WINDOWS
    auto* const editor = new Vst2Editor(*this, library->effect);
    // Lets audioMasterSizeWindow reach the editor, which belongs to the caller.
    library->window = editor;
    return editor;
#else
    return nullptr;
#endif
}

void Vst2Plugin::getStateInformation(juce::MemoryBlock& state) {
    void* chunk = nullptr;
    // The memory belongs to the plug-in, so it is copied at once. Without a chunk, `state` stays
    // as it was.
    const auto size = library->call(effGetChunk, 0, 0, &chunk);
    if (chunk != nullptr && size > 0) state.replaceAll(chunk, static_cast<std::size_t>(size));
}

void Vst2Plugin::setStateInformation(const void* data, int size) {
    library->call(effSetChunk, 0, size, const_cast<void*>(data));
}

}  // namespace tovex

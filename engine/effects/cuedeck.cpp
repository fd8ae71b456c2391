// A remote control for the stage: two keys start songs, jump to markers, and record, undo and level a looper that
// listens to MIDI. The sound passes unchanged.
#include "engine/effects/built_in_effects.h"
#include "engine/effects/page_keys.h"

#include <juce_audio_basics/juce_audio_basics.h>

#include <algorithm>
#include <cmath>
#include <utility>

namespace tovex {
namespace {

enum Parameter { startSong = 1, startMarker, startRecording, startLevel = 6, on = 11 };

constexpr int choices = 16, lastChoice = choices - 1;
constexpr double usualLevel = 0.8538;

/// Controllers on channel 1 that the looper listens to.
enum Controller { recordToggle = 25, undo, clearAll, levelControl, stopAndReset, play, songStart, recordOn };

enum class Gesture { none, tap, doubleTap, hold, longHold };

/// Tells taps from double taps, holds and long holds.
class Key_Analyser {
public:
    void set_Samplerate(double sampleRate) noexcept { msPerSample = 1000.0 / sampleRate; }

    Gesture Process_Key(bool isDown, int n) noexcept {
        // While a key is held its time counts twice, so that a hold is recognised after 1.1 seconds.
        constexpr double tapMs = 430.0, holdMs = 2200.0, longHoldMs = 7000.0;
        const double ms = n * msPerSample;
        const bool isPress = isDown && !wasDown, isRelease = wasDown && !isDown;
        wasDown = isDown;
        if (state != idle) elapsedMs += ms;
        switch (state) {
            case tapped:
                if (elapsedMs <= tapMs && !isPress) return Gesture::none;
                state = idle;
                return elapsedMs > tapMs ? Gesture::tap : Gesture::doubleTap;
            case idle:
                if (!isPress) return Gesture::none;
                elapsedMs = 0.0;
                state = pressed;
                break;
            case pressed:
                if (isRelease) {
                    state = tapped;
                    return Gesture::none;
                }
                break;
            case held:
                if (isRelease) state = idle;
                if (!isDown || (elapsedMs += ms) <= longHoldMs) return Gesture::none;
                state = heldLong;
                return Gesture::longHold;
            case heldLong:
                if (isRelease) state = idle;
                return Gesture::none;
        }
        if ((elapsedMs += ms) <= holdMs) return Gesture::none;
        state = held;
        return Gesture::hold;
    }

private:
    enum State { idle, pressed, held, heldLong, tapped } state = idle;
    bool wasDown = false;
    double elapsedMs = 0.0, msPerSample = 1000.0 / 44100.0;
};

class Zazure_FX_oldFilter final : public EffectObject {
public:
    explicit Zazure_FX_oldFilter(double sampleRate) { set_Samplerate(sampleRate); }

    void set_Samplerate(double sampleRate) override {
        for (Key_Analyser* key : { &pageUp, &pageDown }) key->set_Samplerate(std::max(11025.0, sampleRate));
    }
    void Clear_Buffers() noexcept override {}
    void reinitialise() noexcept override {}
    bool is_active() const noexcept override { return true; }

    void process(SliceAudio& audio, const SlotInputs& inputs) noexcept override {
        // Strokes that are older than this slice count, but not those from a time when no sound was processed.
        constexpr std::uint32_t longestBlockMs = 500;
        const std::uint32_t now = juce::Time::getMillisecondCounter(), elapsedMs = now - std::exchange(lastMs, now);
        if (!inputs.on(on) || audio.midiOut == nullptr || elapsedMs > longestBlockMs) {
            upMoves.skip(keys->up);
            downMoves.skip(keys->down);
        }
        if (!inputs.on(on) || audio.midiOut == nullptr) return;
        if (slicesToStart > 0) {  // the project's values arrive in the first slices
            --slicesToStart;
            song = inputs.choice(startSong, choices);
            marker = inputs.choice(startMarker, choices);
            level = static_cast<double>(inputs.pair(startLevel).at(audio.n - 1));
            isRecording = inputs.on(startRecording);
            return;
        }
        // Plug-in formats hand over a buffer with this much memory. More would be allocated here, on the audio thread,
        // so in a block full of notes the keys wait for the next one.
        constexpr int safeBytes = 2048, longestAnswerBytes = 9 * 9;
        unheardSamples += audio.n;
        if (audio.midiOut->data.size() > safeBytes - longestAnswerBytes) return;
        const int n = std::exchange(unheardSamples, 0);
        out = { audio.midiOut, audio.slice_start, audio.slice_start + audio.n - 1 };
        const bool isUp = upMoves.follow(keys->up), isDown = downMoves.follow(keys->down);
        listen(pageUp.Process_Key(isUp, n), isUp, pageDown.Process_Key(isDown, n), isDown);
    }

private:
    void listen(Gesture up, bool isUp, Gesture down, bool isDown) noexcept {
        if (!isUp) isLevelling = wasUndone = false;
        if (!isUp && up == Gesture::none) {
            if (down == Gesture::hold) armNextSong();
            if (down == Gesture::longHold) startOver();
            if (down == Gesture::tap) goOn();
            return;
        }
        if (isWaitingForSong && up == Gesture::doubleTap && down == Gesture::none && !isDown && song > 0) {
            --song;
            return;
        }
        if (!isUp) return;
        if (isLevelling) {
            if (down == Gesture::hold) setLevel(usualLevel);
            if (down == Gesture::doubleTap) setLevel(level + 0.01);
            if (down == Gesture::tap) setLevel(level - 0.01);
            return;
        }
        if (down == Gesture::hold) isLevelling = true;
        if (down == Gesture::doubleTap) takeBack();
        if (down == Gesture::tap) record();
    }

    void armNextSong() noexcept {
        wasUndone = false;
        if (song == lastChoice) return;
        ++song;
        marker = 0;
        isWaitingForSong = true;
    }
    /// Starts the waiting song, or jumps to its next marker.
    void goOn() noexcept {
        wasUndone = false;
        if (!isWaitingForSong) {
            if (marker == lastChoice) return;
            ++marker;
            return sendNote(0);
        }
        sendPulse(clearAll, 0);
        sendNote(4);
        if (song == 0 && marker == 0) sendPulse(play, 8);
        sendPulse(songStart, 12);
        level = usualLevel;
        isRecording = isLevelling = isWaitingForSong = false;
        send(0, 0xb0, levelControl, valueOf(level));
    }
    void startOver() noexcept {
        wasUndone = false;
        isWaitingForSong = true;
        song = marker = 0;
        sendPulse(stopAndReset, 0);
        sendNote(4);
        sendPulse(clearAll, 8);
        send(12, 0xb0, songStart, 127);
        send(12, 0xb0, songStart, 0);
    }
    void record() noexcept {
        wasUndone = false;
        sendPulse(recordToggle, 0);
        if (!isRecording) sendPulse(recordOn, 0);
        isRecording = !isRecording;
    }
    /// The second time in a row it clears everything.
    void takeBack() noexcept {
        sendPulse(wasUndone ? clearAll : undo, 0);
        if (wasUndone) isRecording = false;
        wasUndone = !wasUndone;
    }
    void setLevel(double newLevel) noexcept {
        wasUndone = false;
        level = std::clamp(newLevel, 0.0, 1.0);
        send(0, 0xb0, levelControl, valueOf(level));
    }

    static int valueOf(double position) noexcept { return quantize_01(static_cast<float>(position), 128); }
    void sendPulse(int controller, int sample) noexcept {
        send(sample, 0xb0, controller, 127);
        send(sample + 2, 0xb0, controller, 0);
    }
    void sendNote(int sample) noexcept {
        send(sample, 0x90 + song, marker, 64);
        send(sample + 2, 0x80 + song, marker, 64);
    }
    /// Hosts drop what lies beyond their block, note-offs too, so what would end up after a short slice is sent at its
    /// end.
    void send(int sample, int status, int first, int second) noexcept {
        const juce::uint8 bytes[] = { static_cast<juce::uint8>(status), static_cast<juce::uint8>(first),
                                      static_cast<juce::uint8>(second) };
        out.buffer->addEvent(bytes, 3, std::min(out.first + sample, out.last));
    }

    const std::shared_ptr<PageKeys> keys = PageKeys::shared();
    KeyFollower upMoves, downMoves;
    std::uint32_t lastMs = 0;
    Key_Analyser pageUp, pageDown;
    int song = 0, marker = 0, slicesToStart = 10, unheardSamples = 0;
    double level = usualLevel;
    bool isWaitingForSong = true, isRecording = false, wasUndone = false, isLevelling = false;
    struct Output {
        juce::MidiBuffer* buffer;
        int first, last;
    } out{};
};

}  // namespace

std::unique_ptr<EffectObject> makeCuedeck(double sampleRate) {
    return std::make_unique<Zazure_FX_oldFilter>(sampleRate);
}

}  // namespace tovex

// Opens and closes the windows of several plug-ins at random, in the middle of random gestures, while songs play, stop,
// are saved and restored, and change presets. Needs a display for menus and boxes. A build with a sanitizer finds more;
// without one this still finds gestures left open, samples that aren't finite, and deadlocks.
//
// usage: tovex_soak SECONDS [SEED [PLUG-INS]]

#include "engine/chain/messages/preset_messages.h"
#include "engine/dsp/toolbox/paths.h"
#include "plugin/plugin_editor.h"
#include "plugin/plugin_processor.h"
#include "tests/support/message_loop.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdio>
#include <map>
#include <mutex>
#include <random>
#include <thread>

namespace tovex {
namespace {

// Atomic, because audio threads report as well as the thread that handles the windows.
std::atomic<int> faults{ 0 };

// Counts every fault but prints only the first twenty, so that one that repeats with each sample
// doesn't flood the output.
void report(const char* fault, const juce::String& detail = {}) {
    if (++faults <= 20) std::fprintf(stderr, "%s %s\n", fault, detail.toRawUTF8());
}

/// A host with one plug-in. It plays blocks on a thread of its own and records every gesture.
class Track : private juce::AudioProcessorListener, private juce::AudioPlayHead {
public:
    // The thread starts last, when the listener, the play head and the block size are set and all
    // members exist, since play uses them at once.
    explicit Track(unsigned seed) : random(seed) {
        plugin.addListener(this);
        plugin.setPlayHead(this);
        plugin.prepareToPlay(48000.0, largestBlock);
        audio = std::thread([this] { play(); });
    }
    // The flag also frees a stalled thread, so that join can return. Only then may the window and
    // the plug-in go. The listener is removed after the window, so gestures that end with the
    // window are still counted.
    ~Track() override {
        isEnding = true;
        audio.join();
        window.reset();
        plugin.removeListener(this);
    }

    // To be called only without a window, as run does: createEditorIfNeeded would return the one
    // that exists, and reset would then delete it.
    void openWindow() {
        window.reset(plugin.createEditorIfNeeded());
        window->addToDesktop(0);
        window->setVisible(true);
    }
    // Closes the window, if there is one, and then waits until no gesture is open any more. One
    // that stays open is reported with the name of its control.
    void closeWindow() {
        window.reset();
        // Gestures made by keys and controllers soon end by themselves.
        for (int waited = 0; const auto* const open = openTouch(); ++waited) {
            // Counts rounds, not time: each handles a message or sleeps for 1 ms. With an empty
            // queue the limit comes after about five seconds.
            if (waited > 5000) return report("left open by a closed window:", open->getName(64));
            if (!juce::dispatchNextMessageOnSystemQueue(true)) juce::Thread::sleep(1);
        }
    }

    KELOAudioProcessor plugin;
    std::unique_ptr<juce::AudioProcessorEditor> window;
    // Set by the main loop and read by the audio thread, hence atomic.
    std::atomic<bool> isStalled{ false }, isPlaying{ true };

private:
    // Promised in prepareToPlay, so no block may be longer.
    static constexpr int largestBlock = 1024;

    // The audio thread: blocks of random length with a sawtooth and now and then a note or a
    // controller, until the track ends. It is the only user of the track's random numbers, which
    // therefore need no lock.
    void play() {
        juce::AudioBuffer<float> sound(2, largestBlock);
        for (float phase = 0.0f; !isEnding;) {
            while (isStalled && !isEnding) juce::Thread::sleep(1);
            // From 1 to 1024 samples, never none.
            const int samples = 1 + static_cast<int>(random() % largestBlock);
            // Refers to the memory of sound instead of allocating its own, so only the length
            // changes from block to block.
            juce::AudioBuffer<float> block(sound.getArrayOfWritePointers(), 2, samples);
            for (int i = 0; i < samples; ++i) {
                // A step of 0.01 repeats after 100 samples, which is 480 Hz at 48000 Hz, between
                // -0.2 and 0.2.
                phase = std::fmod(phase + 0.01f, 1.0f);
                for (int channel = 0; channel < 2; ++channel) block.setSample(channel, i, 0.4f * phase - 0.2f);
            }
            juce::MidiBuffer midi;
            // About one block in fifty brings a note, and independently one in fifty a controller.
            if (random() % 50 == 0)
                midi.addEvent(juce::MidiMessage::noteOn(1, static_cast<int>(random() % 128), 0.5f), 0);
            if (random() % 50 == 0)
                midi.addEvent(juce::MidiMessage::controllerEvent(1, static_cast<int>(random() % 8),
                                                                 static_cast<int>(random() % 128)),
                              0);
            const double start = juce::Time::getMillisecondCounterHiRes();
            plugin.processBlock(block, midi);
            const double spentMs = juce::Time::getMillisecondCounterHiRes() - start;
            // Each bad sample of the first channel is a fault of its own, so a single block can
            // add up to 1024.
            for (int i = 0; i < samples; ++i)
                if (!std::isfinite(block.getSample(0, i))) report("sound that isn't finite");
            // At 120 bpm and 48000 Hz a beat lasts 24000 samples. Reading and writing are two
            // steps here, which is enough because no other thread writes it.
            if (isPlaying) beat = beat + samples / 24000.0;
            // Sleeps as long as the block lasts, or three times as long as it took to process if
            // that is more: 960 samples sleep for 20 ms, or for 30 ms after 10 ms of work. The
            // processing thus takes at most about a quarter of the thread's time.
            juce::Thread::sleep(std::max(samples / 48, static_cast<int>(3.0 * spentMs)));  // sanitizers slow it down
        }
    }

    // Made from the atomic fields alone, so it can be asked from any thread. Two beats pass in a
    // second, so beat 8 is at 4 seconds.
    juce::Optional<PositionInfo> getPosition() const override {
        PositionInfo info;
        info.setBpm(120.0);
        info.setPpqPosition(beat);
        info.setTimeInSeconds(beat / 2.0);
        info.setIsPlaying(isPlaying);
        return info;
    }

    void audioProcessorParameterChanged(juce::AudioProcessor*, int, float) override {}
    void audioProcessorChanged(juce::AudioProcessor*, const ChangeDetails&) override {}
    // Controls that were touched once stay in the map with a count of 0, so a count other than 0
    // is what makes a gesture open. The plug-in owns the parameter, which is why the pointer
    // outlasts the lock.
    const juce::AudioProcessorParameter* openTouch() {
        const std::lock_guard lock(mutex);
        const auto open = std::ranges::find_if(touches, [](const auto& touched) { return touched.second != 0; });
        return open != touches.end() ? plugin.getParameters()[open->first] : nullptr;
    }
    // A control's count may only go from 0 to 1 and back. Anything else is reported.
    void touch(int control, int change) {
        const std::lock_guard lock(mutex);
        int& count = touches[control] += change;
        if (count < 0 || count > 1) {
            report(count < 0 ? "ended, but never begun:" : "begun twice:",
                   plugin.getParameters()[control]->getName(64));
            // Back into the range, so that one fault isn't reported again as another: an end
            // without a beginning gives -1 and is set to 0, and the next beginning is in order.
            count = std::clamp(count, 0, 1);
        }
    }
    void audioProcessorParameterChangeGestureBegin(juce::AudioProcessor*, int control) override { touch(control, 1); }
    void audioProcessorParameterChangeGestureEnd(juce::AudioProcessor*, int control) override { touch(control, -1); }

    std::mt19937 random;
    // Guards touches, because gestures are announced on the thread that makes them.
    std::mutex mutex;
    std::map<int, int> touches;
    std::atomic<double> beat{ 0.0 };
    std::atomic<bool> isEnding{ false };
    std::thread audio;
};

/// The mouse and keyboard for all windows, menus and boxes of the process.
class Hand {
public:
    // Keeps a reference: the generator is shared with the loop in run and has to outlive the hand.
    explicit Hand(std::mt19937& source) : random(source) {}

    // Does one random thing to one random window. Every native window of the process is a peer, so
    // open menus and boxes get their share too.
    void act() {
        const int peers = juce::ComponentPeer::getNumPeers();
        if (peers == 0) return;
        auto* const peer = juce::ComponentPeer::getPeer(static_cast<int>(random() % static_cast<unsigned>(peers)));
        const auto area = peer->getComponent().getLocalBounds().toFloat();
        const auto at = [&](float size) { return size * static_cast<float>(random() % 1000) / 1000.0f; };
        // While a button is held, three moves in four go at most 30 pixels from the last place,
        // which makes drags; otherwise the mouse jumps anywhere in the window.
        if (buttons == 0 || random() % 4 == 0)
            place = { at(area.getWidth()), at(area.getHeight()) };
        else
            place += { at(60.0f) - 30.0f, at(60.0f) - 30.0f };
        // The three zeros let half of the left clicks come without a key.
        constexpr int keys[] = { 0,
                                 0,
                                 0,
                                 juce::ModifierKeys::shiftModifier,
                                 juce::ModifierKeys::ctrlModifier,
                                 juce::ModifierKeys::altModifier };
        // 8 to 11 have no case: the buttons stay as they are and the mouse only moves, or drags if
        // one is held.
        switch (random() % 12) {
            case 0:
            case 1:
                buttons = juce::ModifierKeys::leftButtonModifier | keys[random() % std::size(keys)];
                break;
            case 2:
                buttons = juce::ModifierKeys::rightButtonModifier;
                break;
            case 3:
            case 4:
            case 5:
                buttons = 0;
                break;
            case 6: {
                juce::MouseWheelDetails wheel{};
                wheel.deltaY = at(1.0f) - 0.5f;
                // The wheel and the keys return early, so they don't send a mouse event as well
                // and can come in the middle of a drag.
                return peer->handleMouseWheel(type, place, now(), wheel);
            }
            case 7: {
                const int pressed[] = { juce::KeyPress::escapeKey, juce::KeyPress::returnKey, 'a',
                                        juce::KeyPress::deleteKey };
                const int key = pressed[random() % std::size(pressed)];
                peer->handleKeyPress(key, key == 'a' ? 'a' : 0);
                return;
            }
        }
        // JUCE also keeps the current modifiers in this global; it is set first so that code
        // asking for it during the event finds the same buttons.
        juce::ModifierKeys::currentModifiers = juce::ModifierKeys(buttons);
        peer->handleMouseEvent(type, place, juce::ModifierKeys(buttons), 0.0f, 0.0f, now());
    }

private:
    static constexpr auto type = juce::MouseInputSource::InputSourceType::mouse;
    static juce::int64 now() { return juce::Time::currentTimeMillis(); }

    std::mt19937& random;
    juce::Point<float> place;
    // Holds the modifier keys of the click too, so they stay down until the button is released. It
    // is kept from call to call, as is the place.
    int buttons = 0;
};

// Handles at most this many messages and stops early when none is waiting. The limit matters for
// windows that keep posting new ones.
void pump(int most) {
    for (int i = 0; i < most && juce::dispatchNextMessageOnSystemQueue(true);) ++i;
}

// Returns 1 after a fault or without a temporary folder, 2 without a display and 0 otherwise.
// PLUG-INS has to be at least 1, because the first track provides the first project.
int run(int argc, char** argv) {
    const double seconds = argc > 1 ? std::atof(argv[1]) : 60.0;
    const unsigned seed = argc > 2 ? static_cast<unsigned>(std::atoi(argv[2])) : 1;
    const unsigned plugins = argc > 3 ? static_cast<unsigned>(std::atoi(argv[3])) : 3;
    const auto home = juce::File::createTempFile("soak");
    if (!home.createDirectory().wasOk()) return 1;
    // Done before the first plug-in exists, so that folders asked from Paths lie in the temporary
    // one.
    Paths::moveTo(home);
#if !JUCE_WINDOWS
    setenv("PATH", "", 1);  // so that the windows can't open a file manager
#endif

    std::mt19937 random(seed);
    const juce::ScopedJuceInitialiser_GUI juceIsRunning;
    if (juce::Desktop::getInstance().getDisplays().getPrimaryDisplay() == nullptr) return 2;
    int opened = 0, actions = 0;
    {
        // This scope ends before the last messages are handled and the folder is deleted, so by
        // then all audio threads have been joined and all plug-ins are gone.
        Hand hand(random);
        std::vector<std::unique_ptr<Track>> tracks;
        for (unsigned i = 0; i < plugins; ++i) tracks.push_back(std::make_unique<Track>(seed + i));
        juce::MemoryBlock project;
        // A first project, so that a restore drawn before any save has something to give. All
        // tracks share it: what one saves, another may restore.
        tracks[0]->plugin.getStateInformation(project);
        const auto end = juce::Time::getMillisecondCounterHiRes() + 1000.0 * seconds;
        while (juce::Time::getMillisecondCounterHiRes() < end) {
            auto& track = *tracks[random() % tracks.size()];
            // Out of 400, 377 numbers go to the mouse and the keys, 8 close the window and the few
            // others share the rest. A track without a window opens one, whatever was drawn.
            const auto what = static_cast<unsigned>(random() % 400);
            if (track.window == nullptr) {
                track.openWindow();
                ++opened;
            } else if (what < 8) {
                track.closeWindow();
            } else if (what < 10) {
                track.plugin.getStateInformation(project);
            } else if (what < 12) {
                track.plugin.setStateInformation(project.getData(), static_cast<int>(project.getSize()));
            } else if (what < 16) {
                const auto presets = Paths::get(Folder::presets).findChildFiles(juce::File::findFiles, false, "*.txt");
                if (!presets.isEmpty()) {
                    auto record = makeRecord(
                        { command::LoadPreset{},
                          CommandText(presets[static_cast<int>(random() % static_cast<unsigned>(presets.size()))]
                                          .getFullPathName()
                                          .toRawUTF8()) });
                    (void)track.plugin.ring_gui_to_engine.push(record);
                }
            } else if (what < 18) {
                // A stalled track gets no blocks until this is drawn for it again, while its
                // window goes on being used.
                track.isStalled = !track.isStalled;
            } else if (what < 20) {
                track.isPlaying = !track.isPlaying;
            } else if (what < 22) {
                // Heights from 150 to 649, with a width two and a half times as large.
                const int height = 150 + static_cast<int>(random() % 500);
                track.window->setSize(static_cast<int>(height * 2.5), height);
            } else if (what < 23) {
                // Holds up the windows for a moment while the audio threads go on.
                juce::Thread::sleep(100);
            } else {
                hand.act();
                ++actions;
            }
            // Up to 29 messages, often fewer than are waiting, so the next action can fall between
            // a message and its answer.
            pump(static_cast<int>(random() % 30));
        }
        // The destructor doesn't look for open gestures, so each window is closed here first.
        for (auto& track : tracks) track->closeWindow();
    }
    pump(1000);
    home.deleteRecursively();
    std::printf("%d windows, %d actions, %d faults\n", opened, actions, faults.load());
    return faults > 0 ? 1 : 0;
}

}  // namespace
}  // namespace tovex

int main(int argc, char** argv) {
    return tovex::run(argc, argv);
}

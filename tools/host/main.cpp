// The host as a program: plays a plug-in file from the command line, or opens its window.

#include "engine/dsp/toolbox/files.h"
#include "tools/host/plugin_file.h"
#include "tools/host/render.h"
#include "tools/host/test_sounds.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <atomic>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <thread>

namespace tovex {
namespace {

// Goes to standard output when asked for and to standard error after a mistake. An option added to
// optionRows has to be described here by hand.
constexpr const char* usage =
    R"(usage: tovex_host PLUGIN [options]      PLUGIN: a .vst3 folder, or the library of a VST2
  --list                     names and values of all parameters
  --in FILE | --sound NAME   what to play: a sound file, or drums, pad, voice, song (the default: drums over a pad)
  --out FILE                 write what comes out as WAV
  --seconds N                length of a made sound (16)
  --rate HZ  --block N,N...  sample rate (the file's, or 48000) and block sizes, used in turn (512)
  --tempo BPM  --signature 4/4
  --set NAME=VALUE@SECOND    move a parameter (0..1); may stand many times, as may the next seven:
  --play SECOND  --stop SECOND  --jump BEAT@SECOND  --loop BEAT-BEAT@SECOND
  --bypass SECOND-SECOND     the host bypasses the plug-in (VST3)
  --note NUMBER@SECOND       a key held for half a second
  --controller NUMBER=VALUE@SECOND
  --load-state FILE  --save-state FILE
  --realtime                 one second takes one second
  --unannounced              as fast as possible, without telling the plug-in, as many hosts do with a VST2
  --window                   open the editor and leave it open
  --picture FILE             open the editor, save what it shows as PNG, and close
  --screen FILE              the same with the whole screen, since menus reach beyond the window
  --size WIDTHxHEIGHT        of the editor, in logical pixels
  --scale FACTOR             pixels of the screen for each of them, as hosts ask for on fine displays
  --after SECONDS            when the picture is taken (2.5)
  --listen                   print what the plug-in tells its host: gestures, values, and keys that it leaves to it
  --help                     print this
)";

// Filled by the rows of optionRows and completed in run, which may take the rate from the input
// file. An empty file or text means that the option was not given.
struct Options {
    juce::File plugin, input, output, loadState, saveState, picture, screen;
    juce::String sound;  // a song, if it has none of the names
    double seconds = 16.0;
    RenderSettings render;
    // Names can only be looked up once the plug-in is open, so these moves wait here until play
    // turns them into automation.
    std::vector<std::pair<juce::String, ParameterMove>> namedMoves;
    // `hasRate` records that the user chose a rate, so that the one of the input file does not
    // replace it.
    bool hasRate = false, isListing = false, opensWindow = false, isListening = false;
    juce::Point<int> size;  // 0 = as the editor opens
    float scale = 1.0f;
    double pictureSeconds = 2.5;

    bool wantsPicture() const { return picture != juce::File() || screen != juce::File(); }
    // Playing is what happens if nothing else is asked for. With --list alone nothing is played,
    // while --list together with --out does both.
    bool wantsSound() const {
        return input != juce::File() || output != juce::File() || sound.isNotEmpty() ||
               (!isListing && !opensWindow && !wantsPicture());
    }
};

juce::File fileAt(const juce::String& path) {
    // Relative paths start from the directory in which the program was called; an absolute path
    // stays as it is.
    return juce::File::getCurrentWorkingDirectory().getChildFile(path);
}

/// Splits "what@second" in two; without "@" the time is 0.
std::pair<juce::String, double> atSecond(const juce::String& text) {
    // Splits at the last @, so a parameter's name may contain one as long as a time follows.
    // "Mix=0.5@2" becomes "Mix=0.5" and 2.0. A text that starts with its only @ is kept whole.
    return { text.upToLastOccurrenceOf("@", false, false).isEmpty() ? text
                                                                    : text.upToLastOccurrenceOf("@", false, false),
             text.containsChar('@') ? text.fromLastOccurrenceOf("@", false, false).getDoubleValue() : 0.0 };
}

using Handler = void (*)(Options&, const juce::String& value);
// The handlers are plain function pointers, which lambdas without captures convert to, so the
// table can be a constant. A row without a value gets an empty string.
struct OptionRow {
    const char* name;
    bool takesValue;
    Handler apply;
};

// clang-format off
constexpr OptionRow optionRows[] = {
    { "--list", false, [](Options& o, const juce::String&) { o.isListing = true; } },
    { "--in", true, [](Options& o, const juce::String& v) { o.input = fileAt(v); } },
    { "--sound", true, [](Options& o, const juce::String& v) { o.sound = v; } },
    { "--out", true, [](Options& o, const juce::String& v) { o.output = fileAt(v); } },
    { "--seconds", true, [](Options& o, const juce::String& v) { o.seconds = juce::jlimit(0.01, 7200.0, v.getDoubleValue()); } },
    { "--rate", true, [](Options& o, const juce::String& v) {
         // Text that is not a number reads as 0 and so ends up at the lower limit.
         o.render.sampleRate = juce::jlimit(8000.0, 768000.0, v.getDoubleValue());
         o.hasRate = true;
     } },
    { "--block", true, [](Options& o, const juce::String& v) {
         // The list replaces the default instead of adding to it. run later opens the plug-in with
         // the first size.
         o.render.blockSizes.clear();
         for (const auto& size : juce::StringArray::fromTokens(v, ",", {}))
             o.render.blockSizes.push_back(juce::jlimit(1, 1 << 20, size.getIntValue()));
     } },
    { "--tempo", true, [](Options& o, const juce::String& v) { o.render.bpm = v.getDoubleValue(); } },
    { "--signature", true, [](Options& o, const juce::String& v) {
         // At least 1 on both sides of the slash, so a missing or unreadable number can't become a
         // zero. "7/8" gives 7 and 8, and "3" alone gives 3/1.
         o.render.numerator = juce::jmax(1, v.upToFirstOccurrenceOf("/", false, false).getIntValue());
         o.render.denominator = juce::jmax(1, v.fromFirstOccurrenceOf("/", false, false).getIntValue());
     } },
    { "--set", true, [](Options& o, const juce::String& v) {
         // The last equals sign separates the value, so a name may contain one. The index stays -1
         // until play has found the parameter.
         const auto [move, second] = atSecond(v);
         o.namedMoves.push_back({ move.upToLastOccurrenceOf("=", false, false),
                                  { second, -1, move.fromLastOccurrenceOf("=", false, false).getFloatValue() } });
     } },
    { "--play", true, [](Options& o, const juce::String& v) { o.render.transport.push_back({ v.getDoubleValue(), TransportMove::play }); } },
    { "--stop", true, [](Options& o, const juce::String& v) { o.render.transport.push_back({ v.getDoubleValue(), TransportMove::stop }); } },
    { "--jump", true, [](Options& o, const juce::String& v) {
         // "16@2" jumps to beat 16 after two seconds.
         const auto [beat, second] = atSecond(v);
         o.render.transport.push_back({ second, TransportMove::jump, beat.getDoubleValue() });
     } },
    { "--loop", true, [](Options& o, const juce::String& v) {
         // "4-8@2" sets a loop from beat 4 to beat 8 after two seconds. Without @ it applies from
         // the start.
         const auto [beats, second] = atSecond(v);
         o.render.transport.push_back({ second, TransportMove::loop, beats.upToFirstOccurrenceOf("-", false, false).getDoubleValue(),
                                        beats.fromFirstOccurrenceOf("-", false, false).getDoubleValue() });
     } },
    { "--bypass", true, [](Options& o, const juce::String& v) {
         // One option makes two moves: the bypass with the value 1 at the first time, and another
         // without a value at the second. They need not be adjacent later, since readOptions sorts
         // all moves by time.
         o.render.transport.push_back({ v.upToFirstOccurrenceOf("-", false, false).getDoubleValue(), TransportMove::bypass, 1.0 });
         o.render.transport.push_back({ v.fromFirstOccurrenceOf("-", false, false).getDoubleValue(), TransportMove::bypass });
     } },
    { "--note", true, [](Options& o, const juce::String& v) {
         const auto [note, second] = atSecond(v);
         // Keeps the number within MIDI's range by dropping higher bits, so 128 becomes 0.
         const int number = note.getIntValue() & 127;
         o.render.midi.push_back({ second, juce::MidiMessage::noteOn(1, number, 0.8f) });
         // The end of the note is queued together with its start. Notes that overlap come out in
         // the right order only through the sorting in readOptions.
         o.render.midi.push_back({ second + 0.5, juce::MidiMessage::noteOff(1, number) });
     } },
    { "--controller", true, [](Options& o, const juce::String& v) {
         const auto [move, second] = atSecond(v);
         // Controller and value are both cut to seven bits, as MIDI data bytes require.
         o.render.midi.push_back({ second, juce::MidiMessage::controllerEvent(1, move.upToFirstOccurrenceOf("=", false, false).getIntValue() & 127,
                                                                              move.fromFirstOccurrenceOf("=", false, false).getIntValue() & 127) });
     } },
    { "--load-state", true, [](Options& o, const juce::String& v) { o.loadState = fileAt(v); } },
    { "--save-state", true, [](Options& o, const juce::String& v) { o.saveState = fileAt(v); } },
    { "--realtime", false, [](Options& o, const juce::String&) { o.render.inRealTime = true; o.render.isOffline = false; } },
    { "--unannounced", false, [](Options& o, const juce::String&) { o.render.isOffline = false; } },
    { "--window", false, [](Options& o, const juce::String&) { o.opensWindow = true; } },
    { "--picture", true, [](Options& o, const juce::String& v) { o.picture = fileAt(v); } },
    { "--screen", true, [](Options& o, const juce::String& v) { o.screen = fileAt(v); } },
    { "--size", true, [](Options& o, const juce::String& v) {
         // The x may be written large or small. EditorWindow applies the size only if both numbers
         // are above zero.
         o.size = { v.upToFirstOccurrenceOf("x", false, true).getIntValue(), v.fromFirstOccurrenceOf("x", false, true).getIntValue() };
     } },
    { "--scale", true, [](Options& o, const juce::String& v) { o.scale = juce::jlimit(0.25f, 8.0f, v.getFloatValue()); } },
    { "--listen", false, [](Options& o, const juce::String&) { o.isListening = true; } },
    { "--after", true, [](Options& o, const juce::String& v) { o.pictureSeconds = juce::jlimit(0.0, 3600.0, v.getDoubleValue()); } },
};
// clang-format on

bool readOptions(int argc, char** argv, Options& options) {
    if (argc < 2) return false;
    // The first word is taken as the plug-in whatever it looks like; options start with the
    // second.
    options.plugin = fileAt(juce::String::fromUTF8(argv[1]));
    for (int i = 2; i < argc; ++i) {
        const auto row = std::find_if(std::begin(optionRows), std::end(optionRows), [&](const OptionRow& candidate) {
            return juce::StringRef(candidate.name) == juce::String(argv[i]);
        });
        // Fails for a word that is in no row, and for an option at the very end that still needs
        // its value.
        if (row == std::end(optionRows) || (row->takesValue && i + 1 == argc)) {
            std::fprintf(stderr, "tovex_host: %s: not understood\n", argv[i]);
            return false;
        }
        // The increment steps over the value, so the loop does not read it as an option. The next
        // word is taken as the value even if it starts with dashes.
        row->apply(options, row->takesValue ? juce::String::fromUTF8(argv[++i]) : juce::String());
    }
    // The sort is stable, so moves at the same second keep the order of the command line.
    // Automation is missing here because its moves are still waiting for their indices; play sorts
    // it.
    const auto earlier = [](const auto& a, const auto& b) { return a.seconds < b.seconds; };
    std::stable_sort(options.render.transport.begin(), options.render.transport.end(), earlier);
    std::stable_sort(options.render.midi.begin(), options.render.midi.end(), earlier);
    return true;
}

juce::AudioBuffer<float> chooseSound(const Options& options) {
    const double rate = options.render.sampleRate;
    // A file takes precedence over --sound. An empty buffer tells play that it could not be read.
    if (options.input != juce::File()) return readSound(options.input, rate);
    const auto make = [&](TestSound sound) { return makeTestSound(sound, options.seconds, rate, options.render.bpm); };
    if (options.sound == "drums") return make(TestSound::drums);
    if (options.sound == "pad") return make(TestSound::pad);
    if (options.sound == "voice") return make(TestSound::voice);
    // Reached without --sound, with "song", and with a name that is not known.
    auto song = make(TestSound::drums);
    const auto pad = make(TestSound::pad);
    // Both parts are made with the same length and rate, so the pad covers the drums to the end.
    // It is added at half its level.
    for (int channel = 0; channel < 2; ++channel) song.addFrom(channel, 0, pad, channel, 0, song.getNumSamples(), 0.5f);
    // Brings the highest peak to 0.501, about -6 dBFS, to leave the plug-in some headroom. The
    // lower limit of 0.001 prevents a division by zero in a silent sound.
    song.applyGain(0.501187f / juce::jmax(0.001f, song.getMagnitude(0, song.getNumSamples())));
    return song;
}

void listParameters(const juce::AudioProcessor& plugin) {
    for (const auto* parameter : plugin.getParameters()) {
        if (parameter->getName(64).startsWith("MIDI CC "))
            continue;  // two thousand parameters that JUCE's client adds for MIDI controllers
        std::printf("%3d  %-24s %.5f  %s\n", parameter->getParameterIndex(), parameter->getName(64).toRawUTF8(),
                    static_cast<double>(parameter->getValue()), parameter->getCurrentValueAsText().toRawUTF8());
    }
}

// Runs on the audio thread that run starts. Failures are printed here and returned as false, which
// becomes the exit code.
bool play(juce::AudioProcessor& plugin, Options& options) {
    for (auto& [name, move] : options.namedMoves) {
        // Upper and lower case don't matter. If several parameters share the name, the last one is
        // moved.
        for (const auto* parameter : plugin.getParameters())
            if (parameter->getName(128).equalsIgnoreCase(name)) move.index = parameter->getParameterIndex();
        if (move.index < 0) {
            std::fprintf(stderr, "tovex_host: the plug-in has no parameter \"%s\"\n", name.toRawUTF8());
            return false;
        }
        options.render.automation.push_back(move);
    }
    // Sorted only now, when the moves are complete. Moves at the same second keep the order in
    // which they were given.
    std::stable_sort(options.render.automation.begin(), options.render.automation.end(),
                     [](const auto& a, const auto& b) { return a.seconds < b.seconds; });
    const auto input = chooseSound(options);
    // Made sounds last at least 0.01 s, so an empty one points to an input file that could not be
    // read.
    if (input.getNumSamples() == 0) {
        std::fprintf(stderr, "tovex_host: %s is not a sound file that can be read\n",
                     options.input.getFullPathName().toRawUTF8());
        return false;
    }
    const double rate = options.render.sampleRate;
    const auto result = render(plugin, input, options.render);
    // Silence is shown as -120 dBFS instead of minus infinity.
    const double peakDb = juce::Decibels::gainToDecibels(
        static_cast<double>(result.sound.getMagnitude(0, result.sound.getNumSamples())), -120.0);
    std::printf("Played %.1f s at %.0f Hz: peak %.1f dBFS, load %.2f %% of a core, worst block %.1f %% of its time\n",
                result.sound.getNumSamples() / rate, rate, peakDb, 100.0 * result.load(rate),
                100.0 * result.worstLoad(rate));
    if (peakDb > 0.0)
        std::printf(
            "Its peaks pass full scale. The file keeps them whole; turn it down by %.1f dB before you play it.\n",
            std::ceil(10.0 * peakDb) / 10.0);
    // Without --out the printed measurement is the whole result.
    if (options.output == juce::File()) return true;
    if (writeWav(options.output, result.sound, rate)) return true;
    std::fprintf(stderr, "tovex_host: %s could not be written\n", options.output.getFullPathName().toRawUTF8());
    return false;
}

/// Succeeds without doing anything if the name is empty.
bool savePicture(const juce::File& file, void* nativeHandle) {
    if (file == juce::File()) return true;
    // With a null handle the picture shows the whole screen, which is how run serves --screen.
    const auto picture = photographWindow(nativeHandle);
    juce::MemoryOutputStream png;
    // The picture is encoded in memory first, so the file is replaced only once a complete PNG
    // exists. The first step that fails skips the rest.
    if (picture.isValid() && juce::PNGImageFormat().writeImageToStream(picture, png) &&
        replaceFile(file, png.getMemoryBlock()))
        return true;
    std::fprintf(stderr, "tovex_host: %s could not be written\n", file.getFullPathName().toRawUTF8());
    return false;
}

/// Prints what a DAW would record as automation.
class Listener : public juce::AudioProcessorListener {
public:
    // Registers itself with the plug-in and leaves it in the destructor, so the plug-in has to
    // outlive it. run declares them in that order.
    explicit Listener(juce::AudioProcessor& pluginToHear) : plugin(pluginToHear) { plugin.addListener(this); }
    ~Listener() override { plugin.removeListener(this); }

private:
    void print(const char* what, int index, float value) {
        std::printf("%s %s %.5f\n", what, plugin.getParameters()[index]->getName(64).toRawUTF8(),
                    static_cast<double>(value));
        // Flushed after each line, so that a program reading through a pipe sees the event when it
        // happens. JUCE may call this from the thread that plays the sound as well as from the one
        // that serves the window.
        std::fflush(stdout);
    }
    void audioProcessorParameterChanged(juce::AudioProcessor*, int index, float value) override {
        print("value", index, value);
    }
    void audioProcessorParameterChangeGestureBegin(juce::AudioProcessor*, int index) override {
        // JUCE reports a gesture without a value, so the current one is read from the parameter.
        print("begin", index, plugin.getParameters()[index]->getValue());
    }
    void audioProcessorParameterChangeGestureEnd(juce::AudioProcessor*, int index) override {
        print("end", index, plugin.getParameters()[index]->getValue());
    }
    void audioProcessorChanged(juce::AudioProcessor*, const ChangeDetails& details) override {
        // The words appear only for what has changed, and several may follow one another, as in
        // "changed state latency".
        std::printf("changed%s%s%s\n", details.nonParameterStateChanged ? " state" : "",
                    details.programChanged ? " program" : "", details.latencyChanged ? " latency" : "");
        std::fflush(stdout);
    }

    juce::AudioProcessor& plugin;
};

class EditorWindow : public juce::DocumentWindow, private juce::KeyListener, private juce::Timer {
public:
    EditorWindow(juce::AudioProcessor& plugin, juce::Point<int> size, float scale, bool printsKeys,
                 std::function<void()> whenClosed)
        : DocumentWindow(plugin.getName(), juce::Colours::black, DocumentWindow::closeButton),
          onClose(std::move(whenClosed)) {
        setUsingNativeTitleBar(true);
        // The pointer is used without a test, so callers have to check hasEditor first, as run
        // does.
        auto* const editor = plugin.createEditorIfNeeded();
        // The window now owns the editor and deletes it with itself. The second argument makes the
        // window follow the editor's size.
        setContentOwned(editor, true);
        if (printsKeys) {
            addKeyListener(this);
            editor->addKeyListener(this);  // JUCE's frame around it swallows the other keys
        }
        // Set before the size, which is then given in pixels of the screen.
        if (scale != 1.0f) editor->setScaleFactor(scale);
        // 800 by 600 logical pixels at a scale of 1.5 become 1200 by 900.
        const auto pixels = (size.toFloat() * scale).roundToInt();
        if (size.x > 0 && size.y > 0) editor->setSize(pixels.x, pixels.y);
        setResizable(true, false);
        // Comes after the resizing, since it centres the window with the size it has by then.
        centreWithSize(getWidth(), getHeight());
        setVisible(true);
        startTimerHz(10);
    }
    // The window doesn't delete itself here. The callback only ends the message loop, or lets the
    // sound end it, and run destroys the window afterwards.
    void closeButtonPressed() override { onClose(); }

private:
    void timerCallback() override {
        // Tried ten times a second until it succeeds, then never again.
        if (passDropsOn(getWindowHandle())) stopTimer();
    }
    bool keyPressed(const juce::KeyPress& key, juce::Component*) override {
        std::printf("key %s\n", key.getTextDescription().toRawUTF8());
        std::fflush(stdout);
        // Marks the key as used, so that it does not travel on from the editor to the window and
        // get printed twice.
        return true;
    }

    std::function<void()> onClose;
};

int run(int argc, char** argv) {
    // Looked for before anything is parsed, so it works in any place and even beside options that
    // are wrong.
    if (std::any_of(argv, argv + argc, [](const char* word) { return std::strcmp(word, "--help") == 0; })) {
        std::fputs(usage, stdout);
        return 0;
    }
    Options options;
    if (!readOptions(argc, argv, options)) {
        std::fputs(usage, stderr);
        // 2 stands for a command line that was not understood, 1 for anything that fails later.
        return 2;
    }
    prepareScreen();
    // Declared before the plug-in and the window, so JUCE's message system is still there when
    // they are destroyed.
    const juce::ScopedJuceInitialiser_GUI juceIsRunning;
    // The rate of the input file is used unless --rate was given. A result below 8000, as for a
    // file without a usable rate, leaves the default in place.
    if (const double rate = sampleRateOf(options.input); rate >= 8000.0 && !options.hasRate)
        options.render.sampleRate = rate;
    juce::String error;
    const auto plugin =
        openPluginFile(options.plugin, options.render.sampleRate, options.render.blockSizes.front(), error);
    if (plugin == nullptr) {
        std::fprintf(stderr, "tovex_host: %s\n", error.toRawUTF8());
        return 1;
    }
    // Used for loading here and again for saving at the end.
    juce::MemoryBlock state;
    if (options.loadState != juce::File()) {
        if (!options.loadState.loadFileAsData(state)) {
            std::fprintf(stderr, "tovex_host: %s can't be read\n", options.loadState.getFullPathName().toRawUTF8());
            return 1;
        }
        // Happens before the listing and the sound, so both show the loaded state.
        plugin->setStateInformation(state.getData(), static_cast<int>(state.getSize()));
    }
    if (options.isListing) listParameters(*plugin);
    // Made after the state has been loaded, so the changes from loading are not printed.
    const auto listener = options.isListening ? std::make_unique<Listener>(*plugin) : nullptr;

    // The sound plays on a thread of its own while this one serves windows, timers and messages, as in a DAW.
    bool hasPlayed = true;
    // Fetched here on the main thread and captured as a pointer by the lambdas that stop the loop.
    auto* const messages = juce::MessageManager::getInstance();
    // Called from the audio thread, so it only posts a message; the loop is then stopped on its
    // own thread.
    const auto finish = [messages] { juce::MessageManager::callAsync([messages] { messages->stopDispatchLoop(); }); };
    // A plug-in may need this thread's messages until the sound has ended, so the loop goes on as long.
    std::atomic<bool> isClosed{ false }, isPlaying{ options.wantsSound() };
    const auto close = [&] {
        // This order matters. Here isClosed is set before isPlaying is read, while the audio
        // thread clears isPlaying before it reads isClosed. Whichever comes second sees the
        // other's change, so one of them stops the loop.
        isClosed = true;
        if (!isPlaying) messages->stopDispatchLoop();
    };
    // Only a performance in real time is cut short when the window closes; a faster one runs to
    // its end. The flag outlives its reader, since the audio thread is joined before run returns.
    if (options.render.inRealTime) options.render.mustEnd = &isClosed;
    std::unique_ptr<EditorWindow> window;
    if (options.opensWindow || options.wantsPicture()) {
        // This check and the next return before the audio thread is started. Returning with a
        // running thread would end the program abnormally.
        if (juce::Desktop::getInstance().getDisplays().getPrimaryDisplay() == nullptr) {
            std::fprintf(stderr, "tovex_host: there is no display to open a window on\n");
            return 1;
        }
        if (!plugin->hasEditor()) {
            std::fprintf(stderr, "tovex_host: the plug-in has no window here\n");
            return 1;
        }
        window = std::make_unique<EditorWindow>(*plugin, options.size, options.scale, options.isListening, close);
    }
    // The delayed call arrives on this thread while the loop runs, 2500 ms later by default.
    // Closing follows whether or not the pictures could be saved, so a failure doesn't leave the
    // program waiting.
    if (options.wantsPicture())
        juce::Timer::callAfterDelay(juce::roundToInt(options.pictureSeconds * 1000.0), [&] {
            // A picture that was not asked for counts as saved. If the first fails, the second is
            // not tried.
            hasPlayed = savePicture(options.picture, window->getWindowHandle()) && savePicture(options.screen, nullptr);
            close();
        });
    // Stays empty if nothing is to be played, and joinable() then tells the lines below.
    std::thread audio;
    if (options.wantsSound())
        audio = std::thread([&] {
            hasPlayed = play(*plugin, options);
            isPlaying = false;
            // Without a window, the end of the sound is the end of the loop. An open window keeps
            // it running until it is closed.
            if (window == nullptr || isClosed) finish();
        });
    // Entered only if there is a sound or a window, since nothing else would stop the loop again.
    if (audio.joinable() || window != nullptr) messages->runDispatchLoop();
    // The plug-in has to be at rest before its state is read and its editor is destroyed.
    if (audio.joinable()) audio.join();
    // The editor has to be gone before its processor, so the window is closed here and not left to
    // the end of the scope.
    window.reset();

    if (options.saveState != juce::File()) {
        // Drops the bytes that --load-state may have left. The state is read after playing, so it
        // contains the moves made on the way.
        state.reset();
        plugin->getStateInformation(state);
        if (!replaceFile(options.saveState, state)) {
            std::fprintf(stderr, "tovex_host: %s could not be written\n",
                         options.saveState.getFullPathName().toRawUTF8());
            return 1;
        }
    }
    // A failed sound or picture gives exit code 1, even though the state has still been saved.
    return hasPlayed ? 0 : 1;
}

}  // namespace
}  // namespace tovex

int main(int argc, char** argv) {
    return tovex::run(argc, argv);
}

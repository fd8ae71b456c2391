// Checks that what is restored is what it was: restore_report sound|pictures [PRESET...]
// "sound" bounces each factory preset with a new plug-in, in other blocks, and with plug-ins that have been in use.
// "pictures" compares windows after a project was restored, pixel by pixel, and writes those that differ to the folder
// "pictures"; it needs a screen, such as that of xvfb-run. Exits with 1 after any difference.

#include "engine/chain/messages/midi_messages.h"
#include "engine/chain/messages/preset_messages.h"
#include "engine/chain/messages/shape_messages.h"
#include "engine/dsp/toolbox/paths.h"
#include "plugin/plugin_editor.h"
#include "plugin/plugin_processor.h"
#include "tests/support/message_loop.h"
#include "tools/host/plugin_file.h"
#include "tools/host/render.h"
#include "tools/host/test_sounds.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdio>
#include <mutex>
#include <thread>
#include <vector>

namespace tovex {
namespace {

using Files = juce::Array<juce::File>;

// Looks a control up by its displayed name, cut to 64 characters. An unknown name aborts the run,
// so a renamed control can't leave a comparison running without the setting it was meant to have.
juce::AudioProcessorParameter& control(juce::AudioProcessor& plugin, const juce::String& name) {
    for (auto* const parameter : plugin.getParameters())
        if (parameter->getName(64) == name) return *parameter;
    std::abort();
}

// ------------------------------------------------------------------------------------------------ sound

using Sound = juce::AudioBuffer<float>;
// Relative to a full scale of 1.0, this allows samples to differ by 0.00001.
constexpr double limitDb = -100.0;

// Mixes the drums at full level with the pad and the voice at half level. Each part must be at
// least as long as the drums, since addFrom takes the drums' number of samples from it; equal
// seconds and rate are passed for that reason.
Sound songOf(double seconds, double rate) {
    Sound song = makeTestSound(TestSound::drums, seconds, rate);
    for (const TestSound sound : { TestSound::pad, TestSound::voice }) {
        const Sound part = makeTestSound(sound, seconds, rate);
        for (int c : { 0, 1 }) song.addFrom(c, 0, part, c, 0, song.getNumSamples(), 0.5f);
    }
    return song;
}

// Applies the preset on the calling thread, without the command ring that Instance::load uses, so
// it is in place when this returns. The result of read is used unchecked: the file has to be a
// readable preset.
void load(KELOAudioProcessor& plugin, const juce::File& preset) {
    plugin.presets.read(preset)->applyTo(plugin.fx_chain);
    plugin.fx_chain.HOST_PARAM_notify_host();
}

// The largest difference between two samples at the same place, in dB. A difference of 0.001 gives
// -60; equal sounds give -200, because the starting value of 1e-10 also keeps the logarithm away
// from zero. The length of a counts, so b must not be shorter.
double differenceInDb(const Sound& a, const Sound& b) {
    float largest = 1e-10f;
    for (int c : { 0, 1 })
        for (int i = 0; i < a.getNumSamples(); ++i)
            largest = std::max(largest, std::abs(a.getSample(c, i) - b.getSample(c, i)));
    return 20.0 * std::log10(static_cast<double>(largest));
}

/// What has happened to a plug-in before it bounces a preset. The odd lengths leave all that turns somewhere else.
struct Use {
    // Ends up in the printed line, after the preset's name.
    const char* what;
    double seconds;
    // The first two are passed on to the render settings; hearsOther decides which preset is
    // loaded for that first render.
    bool isOffline, startsPlaying, hearsOther;
};
// At 48000 Hz, 1.2757 seconds are about 119.6 blocks of 512 samples, so the earlier use doesn't
// end on a round number of blocks.
constexpr Use uses[] = {
    { "after it has stood still", 0.8591, true, false, false },
    { "after it has bounced", 1.2757, true, true, false },
    { "after it has played live", 1.2757, false, true, false },
    { "after it has played another preset", 1.0675, true, true, true },
    { "after it has played another preset live", 1.0675, false, true, true },
};

// Renders four seconds with a plug-in made for this call. Without a use it is new; with one it
// first renders another length of song, at the same rate and in the same blocks, and that sound is
// thrown away.
Sound bounce(const juce::File& preset, const juce::File& other, const Use* use, RenderSettings settings,
             bool followsHost) {
    KELOAudioProcessor plugin;
    if (use != nullptr) {
        load(plugin, use->hearsOther ? other : preset);
        RenderSettings before = settings;
        before.isOffline = use->isOffline;
        before.startsPlaying = use->startsPlaying;
        render(plugin, songOf(use->seconds, settings.sampleRate), before);
    }
    // The preset is loaded again even if the earlier use had already loaded it: what is tested is
    // that loading leaves nothing of that use behind.
    load(plugin, preset);
    // Set after loading, so that it holds whatever the preset has done to this control.
    control(plugin, "With Host").setValue(followsHost ? 1.0f : 0.0f);
    return render(plugin, songOf(4.0, settings.sampleRate), settings).sound;
}

// Bounces every chosen preset on four threads and returns how many comparisons were too far apart,
// not how many presets. One preset takes 24 bounces: in each of three settings a first one, five
// after some use and two in other blocks.
int checkSound(const Files& all, const Files& presets) {
    struct Setting {
        double rate;
        int block;
        bool followsHost;
    };
    // Blocks of 37 samples fit no power of two, and the middle setting is the one that follows the
    // host.
    constexpr Setting all3[] = { { 48000.0, 512, false }, { 48000.0, 64, true }, { 44100.0, 37, false } };
    std::atomic<int> next{ 0 }, faults{ 0 };
    std::mutex output;
    const auto work = [&] {
        // Taking the index and advancing it is one atomic step, so no two threads get the same
        // preset. Each thread ends with the first index past the end.
        for (int i; (i = next++) < presets.size();) {
            // The other preset stands 41 places further on in the whole list and wraps around: of
            // 100 presets, number 80 is paired with number 21. Only in a list of 1 or 41 would a
            // preset meet itself.
            const juce::File &preset = presets[i], &other = all[(all.indexOf(preset) + 41) % all.size()];
            double worst = -200.0;
            for (const Setting& s : all3) {
                RenderSettings settings;
                settings.sampleRate = s.rate;
                settings.blockSizes = { s.block };
                // The reference for this setting: a new plug-in, and blocks of one size
                // throughout.
                const Sound first = bounce(preset, other, nullptr, settings, s.followsHost);
                // Holds settings by reference, so the calls further down compare with the block
                // sizes as they are by then, while first keeps the sound of the original ones.
                const auto compare = [&](const Use* use, const char* when) {
                    const double db = differenceInDb(first, bounce(preset, other, use, settings, s.followsHost));
                    // Kept before the limit is tested, so the summary line also shows how close a
                    // preset without faults came.
                    worst = std::max(worst, db);
                    if (db <= limitDb) return;
                    ++faults;
                    // The workers share the output; the lock is taken only to print, never during
                    // a bounce.
                    const std::lock_guard lock(output);
                    std::printf("! %.0f dB  %s, %s, at %.0f Hz\n", db, preset.getFileName().toRawUTF8(), when, s.rate);
                };
                for (const Use& use : uses) compare(&use, use.what);
                // A thousand blocks of 512 make 512000 samples, more than the 192000 of four
                // seconds at 48000 Hz, so the list covers the whole bounce and only its first
                // block is odd.
                settings.blockSizes.assign(1000, 512);
                for (const int firstBlock : { 272, 17 }) {  // hosts begin a bounce with a block of any length
                    settings.blockSizes.front() = firstBlock;
                    compare(nullptr, "in other blocks");
                }
            }
            const std::lock_guard lock(output);
            std::printf("%6.0f dB  %s\n", worst, preset.getFileNameWithoutExtension().toRawUTF8());
            std::fflush(stdout);
        }
    };
    std::vector<std::thread> workers;
    for (int i = 0; i < 4; ++i) workers.emplace_back(work);
    for (std::thread& worker : workers) worker.join();
    // Read after all workers have been joined, so the count is final.
    return faults;
}

// ------------------------------------------------------------------------------------------------ pictures

struct StandingSong : juce::AudioPlayHead {
    juce::Optional<PositionInfo> getPosition() const override {
        PositionInfo info;
        info.setBpm(120.0);
        info.setPpqPosition(0.0);
        info.setTimeInSamples(0);
        return info;
    }
};

/// A plug-in with a window, in a host that stands still.
struct Instance {
    Instance() {
        plugin.setPlayHead(&song);
        plugin.prepareToPlay(48000.0, blockSamples);
    }
    ~Instance() { window.reset(); }

    void open() {
        // The old window has to go first: createEditorIfNeeded returns an editor that still
        // exists, and the next reset would then delete the very object it was given.
        window.reset();
        window.reset(dynamic_cast<KELOAudioProcessorEditor*>(plugin.createEditorIfNeeded()));
        window->addToDesktop(0);
        window->setVisible(true);
    }
    // Processes one block of silence, with the MIDI events if there are any. The buffer is taken
    // by value because processBlock may change it.
    void play(juce::MidiBuffer midi = {}) {
        juce::AudioBuffer<float> silence(2, blockSamples);
        silence.clear();
        plugin.processBlock(silence, midi);
    }
    // Puts a command into the ring that leads from the window to the engine, as a click would. The
    // text stays empty for commands that need none.
    template <class Command>
    void send(Command command, const juce::String& text = {}) {
        CommandRecord record = makeRecord({ command, CommandText(text.toRawUTF8()) });
        plugin.ring_gui_to_engine.push(record);
    }
    // The name is emptied first and serves as the sign that loading goes on. Emptied after
    // sending, it could wipe out a name that had already arrived, and the wait in checkPictures
    // would not end.
    void load(const juce::File& preset) {
        plugin.fx_chain.preset.PRESET_NAME[0] = 0;
        send(command::LoadPreset{}, preset.getFullPathName());
    }
    bool isLoading() const { return plugin.fx_chain.preset.PRESET_NAME[0] == 0; }
    juce::MemoryBlock state() {
        juce::MemoryBlock state;
        plugin.getStateInformation(state);
        return state;
    }
    void restore(const juce::MemoryBlock& state) {
        plugin.setStateInformation(state.getData(), static_cast<int>(state.getSize()));
    }
    // Paints the component into an image instead of copying the screen, so windows that lie on top
    // of each other don't matter.
    juce::Image picture() { return window->createComponentSnapshot(window->getLocalBounds()); }

    static constexpr int blockSamples = 512;
    // The order of these three matters: members are destroyed from the last to the first, so the
    // window goes before its plug-in and the plug-in before the play head it points to.
    StandingSong song;
    KELOAudioProcessor plugin;
    std::unique_ptr<KELOAudioProcessorEditor> window;
};

// Lets time pass: plays a block in each listed instance, then handles messages for 5 ms, and so on
// until ms are over. Messages reach the windows of all instances, but those that aren't listed get
// no blocks.
void run(std::initializer_list<Instance*> instances, int ms) {
    const auto now = [] { return juce::Time::getMillisecondCounter(); };
    for (const auto end = now() + static_cast<std::uint32_t>(ms); now() < end;) {
        for (Instance* const instance : instances) instance->play();
        for (const auto next = now() + 5; now() < next;)
            if (!juce::dispatchNextMessageOnSystemQueue(true)) juce::Thread::sleep(1);
    }
}

/// Black where both pictures are equal.
juce::Image difference(const juce::Image& a, const juce::Image& b, int& pixels) {
    juce::Image result(juce::Image::RGB, a.getWidth(), a.getHeight(), true);
    // Pictures of different sizes aren't compared point by point: all pixels of a count as
    // different and the result stays black. For a of 900 x 400 that is 360000.
    pixels = a.getBounds() == b.getBounds() ? 0 : a.getWidth() * a.getHeight();
    for (int y = 0; y < a.getHeight() && a.getBounds() == b.getBounds(); ++y)
        for (int x = 0; x < a.getWidth(); ++x)
            if (a.getPixelAt(x, y) != b.getPixelAt(x, y)) {
                result.setPixelAt(x, y, juce::Colours::white);
                ++pixels;
            }
    return result;
}

/// Writes both pictures and their difference, one below the other.
void write(const juce::Image& a, const juce::Image& b, const juce::Image& where, const juce::String& name) {
    // The difference has the size of a, which is why the height of a counts twice.
    juce::Image page(juce::Image::RGB, std::max(a.getWidth(), b.getWidth()), 2 * a.getHeight() + b.getHeight(), true);
    juce::Graphics g(page);
    g.drawImageAt(a, 0, 0);
    g.drawImageAt(b, 0, a.getHeight());
    g.drawImageAt(where, 0, a.getHeight() + b.getHeight());
    const auto file = juce::File::getCurrentWorkingDirectory().getChildFile("pictures/" + name + ".png");
    file.getParentDirectory().createDirectory();
    // A FileOutputStream appends to a file that exists, so the picture of an earlier run has to be
    // removed.
    file.deleteFile();
    juce::FileOutputStream stream(file);
    juce::PNGImageFormat().writeImageToStream(page, stream);
}

/// Whether the two windows go on differing: a new one first shows a hint or two.
bool differ(Instance& a, Instance& b, const juce::String& name) {
    // Holds the count of the latest comparison, which is the one printed at the end.
    int pixels = 0;
    for (int tries = 0; tries < 8; ++tries) {
        // Up to eight comparisons, about a second apart; the first equal pair ends them. Only the
        // eighth writes its pictures, with a on top.
        const juce::Image first = a.picture(), second = b.picture(), where = difference(first, second, pixels);
        if (pixels == 0) return false;
        if (tries == 7) write(first, second, where, name);
        run({ &a, &b }, 1000);
    }
    std::printf("! %s: %d pixels differ\n", name.toRawUTF8(), pixels);
    std::fflush(stdout);
    return true;
}

/// What only a project holds: a curve drawn by hand, moved controls, bound controllers and another colour.
void makeOwn(Instance& player) {
    // The gate is the generator whose shape editor checkPictures opens in the other instance.
    const SG_ID gate{ 0, 2, 0, 0 }, drive{ 0, 6, 0, 0 };
    player.send(command::ScaleShapes{ .generator = gate, .scale = 0.7654321f, .centre = 0.1f });
    control(player.plugin, "Drive").setValue(0.31f);
    // setValue takes the range from 0 to 1: this is the sixth of eight evenly spaced values.
    control(player.plugin, "Theme").setValue(5.0f / 7.0f);
    player.send(command::LearnControl{ .generator = drive, .hostParam = 5, .learns = true });
    // An empty block comes between the request to learn and the controller, so that the engine can
    // take the request before controller 20 arrives.
    player.play();
    juce::MidiBuffer midi;
    midi.addEvent(juce::MidiMessage::controllerEvent(1, 20, 77), 0);
    player.play(midi);
}

// Compares three instances for each preset: player has chosen it, fresh gets player's project
// before its window is opened, and open gets it while its window shows another preset. Returns how
// many comparisons went on differing, out of four for a plain preset and six for one with changes
// of its own.
int checkPictures(const Files& all, const Files& presets) {
    // Far from the windows, so that nothing is drawn as if the mouse were over it.
    juce::Desktop::setMousePosition({ 9999, 9999 });
    Instance player, open;
    {  // The first window of a new user is some pixels wider than those that follow it.
        Instance first;
        first.open();
        run({ &first }, 300);
    }
    run({ &player }, 300);
    player.open();
    open.open();
    int faults = 0;
    for (const juce::File& preset : presets) {
        const auto name = preset.getFileNameWithoutExtension();
        for (const bool isOwn : { false, true }) {
            // The longer test with own changes is made for the first of the chosen presets and
            // every twelfth after it.
            if (isOwn && presets.indexOf(preset) % 12 != 0) continue;
            player.load(preset);
            // A different preset, so that the restored project has something to replace.
            open.load(all[(all.indexOf(preset) + 41) % all.size()]);
            // Runs for at least half a second, even if both presets are there at once, and goes on
            // until both names have been filled in.
            do run({ &player, &open }, 500);
            while (player.isLoading() || open.isLoading());
            if (isOwn) makeOwn(player);
            control(player.plugin, "With Host").setValue(1.0f);  // or the curves would go on playing
            // The host has moved a control, and a project keeps the stars only of what was edited by hand.
            player.send(command::SetPresetEdited{ .isEdited = true });
            // Gives the commands and the changed controls some blocks to take effect before the
            // state is saved.
            run({ &player, &open }, 200);

            if (isOwn)
                open.send(command::OpenShapeEditor{ .generator = { 0, 2, 0, 0 } });  // which the project finds open
            run({ &open }, 500);
            const auto state = player.state();
            player.plugin.face_undo.Clear();  // a project doesn't hold it
            player.open();                    // the old window shows where the song has stopped
            Instance fresh;
            fresh.restore(state);
            fresh.open();
            open.restore(state);
            run({ &player, &open, &fresh }, 1000);
            // Closed only now, so that the project was restored while the editor was open. The
            // other two instances never opened one, and the pictures should be equal.
            if (isOwn) open.send(command::CloseShapeEditor{});
            const auto title = name + (isOwn ? ", own" : "");
            faults += differ(fresh, player, title + ", chosen");
            faults += differ(fresh, open, title + ", restored in an open window");

            // Some hosts then set all controls once more.
            for (Instance* const instance : { &open, &fresh })
                for (int i = 0; i < player.plugin.getParameters().size(); ++i)
                    instance->plugin.getParameters()[i]->setValue(player.plugin.getParameters()[i]->getValue());
            run({ &open, &fresh }, 500);
            faults += differ(player, fresh, title + ", set again");
            faults += differ(player, open, title + ", set again in an open window");
            if (!isOwn) continue;
            // The second round compares nothing: it switches the mode off again, because player
            // and open live on to the next preset.
            for (const bool isLearning : { true, false }) {
                for (Instance* const instance : { &player, &open, &fresh })
                    instance->send(command::SetLearnMode{ .isOn = isLearning, .wantsMap = isLearning });
                run({ &player, &open, &fresh }, 500);
                if (isLearning) faults += differ(player, fresh, title + ", its MIDI controllers");
                if (isLearning) faults += differ(player, open, title + ", its MIDI controllers in an open window");
            }
        }
    }
    return faults;
}

}  // namespace
}  // namespace tovex

// Returns 2 for a wrong call, 1 after differences and 0 otherwise, also if no preset has a name
// that fits.
int main(int argc, char** argv) {
    using namespace tovex;
    const juce::String mode(argc > 1 ? argv[1] : "");
    if (mode != "sound" && mode != "pictures") {
        std::fputs("usage: restore_report sound|pictures [PRESET...]      PRESET: the beginning of a name\n", stderr);
        return 2;
    }
    prepareScreen();
    const juce::ScopedJuceInitialiser_GUI juceIsRunning;
    // Created before the preset folder is searched and kept until the end. It needs JUCE to be
    // running, hence its place after the initialiser.
    const KELOAudioProcessor installer;
    Files all = Paths::get(Folder::presets).findChildFiles(juce::File::findFiles, true, "*.txt"), presets;
    // The search promises no order, while the distance of 41 places needs one that stays the same
    // from run to run.
    all.sort();
    for (const juce::File& preset : all)
        if (argc == 2 ||
            std::any_of(argv + 2, argv + argc, [&](const char* name) { return preset.getFileName().startsWith(name); }))
            presets.add(preset);
    // Both lists are passed on: the partner is looked up among all presets, so it stays the same
    // when only a few are chosen.
    const int faults = mode == "sound" ? checkSound(all, presets) : checkPictures(all, presets);
    std::printf("%d presets, %d differences\n", presets.size(), faults);
    return faults > 0 ? 1 : 0;
}

// The built plug-in in a host that isn't made with JUCE. Needs a display.

#include "tests/host/plain_host.h"

#include <gtest/gtest.h>

#include <dlfcn.h>

#include <chrono>
#include <cstring>
#include <filesystem>
#include <future>
#include <string>

#ifdef TOVEX_VST2
namespace vst2 {
#include <pluginterfaces/vst2.x/aeffect.h>
}
#endif

namespace tovex::test {
namespace {

std::ptrdiff_t entriesOf(const char* folder) {
    return std::distance(std::filesystem::directory_iterator(folder), {});
}

bool isPainted(const Track& track) {
    return track.frame->countColours() > 500;
}

class PlainHost : public testing::Test {
protected:
    static void SetUpTestSuite() {
        setenv("HOME", home.getFullPathName().toRawUTF8(), 1);
        presets.getChildFile(".installed").create();  // INIT is enough here
        screen = XOpenDisplay(nullptr);
    }
    static void TearDownTestSuite() {
        home.deleteRecursively();
        if (screen != nullptr) XCloseDisplay(screen);
    }
    void SetUp() override {
        if (loop.display == nullptr) GTEST_SKIP() << "no display";
        forgetSize();
    }
    void TearDown() override { EXPECT_TRUE(loop.xErrors.empty()) << loop.xErrors.front(); }

    /// The next window opens as the first one does.
    static void forgetSize() {
        home.getChildFile(".config/ZARN Audio/ZARN Tovex/Preferences/last_resized_H.txt").deleteFile();
    }

    void show(Track& track, int top = 0) {
        track.makeView();
        track.attach(top);
        ASSERT_TRUE(loop.runUntil([&] { return isPainted(track); }));
    }
    void giveKeysTo(Window window) const {
        XSetInputFocus(loop.display, window, RevertToParent, CurrentTime);
        XSync(loop.display, 0);
    }
    bool hasKeys(Window window) const {
        Window focused = 0;
        int revert = 0;
        XGetInputFocus(loop.display, &focused, &revert);
        return focused == window;
    }

    static inline const juce::File home = juce::File::createTempFile("host"),
                                   presets = home.getChildFile(".config/ZARN Audio/ZARN Tovex/Presets");
    /// A server that only tests use starts anew when its last program disconnects, and refuses the next test meanwhile.
    static inline Display* screen = nullptr;
    EventLoop loop;
};

TEST_F(PlainHost, OpensTwoPluginsAndIsLeftAsItWas) {
    const PluginFile file(TOVEX_VST3);
    const auto threads = entriesOf("/proc/self/task"), descriptors = entriesOf("/proc/self/fd");
    {
        Track first(file, loop);
        auto second = std::make_unique<Track>(file, loop);
        first.makeView();
        loop.run(100);  // some hosts ask for a view long before they show it, or never do
        second->makeView();
        first.attach();
        second->attach(450);
        EXPECT_TRUE(loop.runUntil([&] { return isPainted(first) && isPainted(*second); }));

        first.resize(700, 700);
        const auto small = first.size();
        EXPECT_EQ(small.getWidth(), 700);
        EXPECT_NEAR(small.getHeight(), 281, 1) << "it keeps its proportions";
        first.setScale(2.0f);
        EXPECT_NEAR(first.frame->pluginSize().getWidth(), 1400, 2);

        const auto project = first.state();
        EXPECT_GT(project.size(), 10000u);
        second->restore(project);
        second.reset();  // with its window open
        EXPECT_FALSE(loop.isUnused());
        first.detach();
        EXPECT_TRUE(loop.isUnused());
        first.attach();
        EXPECT_TRUE(loop.runUntil([&] { return isPainted(first) && first.hasSounded; }));
        EXPECT_NEAR(first.size().getWidth(), 1400, 4);
        EXPECT_EQ(first.frame->callsFromOtherThreads() + first.controls.callsFromOtherThreads(), 0);
    }
    EXPECT_TRUE(loop.isUnused());
    EXPECT_EQ(entriesOf("/proc/self/task"), threads);
    EXPECT_EQ(entriesOf("/proc/self/fd"), descriptors);
}

// The client that JUCE puts around the plug-in adds the bypass to each project, and the length of what it has added.
void bypass(std::string& project) {
    constexpr std::size_t bypassByte = 25;  // from the end
    constexpr char isBypassed = 2;
    project[project.size() - bypassByte] = isBypassed;
}

TEST_F(PlainHost, ProjectsOpenWhateverBitIsDamagedBehindTheSound) {
    const PluginFile file(TOVEX_VST3);
    Track track(file, loop);
    const auto saved = track.state();
    constexpr std::size_t addedBytes = 60;
    std::string projects[] = { { saved.begin(), saved.end() }, { saved.begin(), saved.end() } };
    for (std::string& project : projects) bypass(project);
    projects[1].replace(projects[1].find("INIT"), 4, "ECHO");
    const auto reopened = [&](const std::string& project) {
        track.restore({ project.begin(), project.end() });
        const auto now = track.state();
        return std::string(now.begin(), now.end());
    };
    for (const std::string& project : projects) ASSERT_EQ(reopened(project), project);
    const auto soundOf = [](const std::string& project) { return project.substr(0, project.size() - addedBytes); };
    for (std::size_t bit = 0; bit < addedBytes * 8; ++bit) {
        const std::string& project = projects[bit % 2];
        std::string damaged = project;
        damaged[project.size() - 1 - bit / 8] ^= static_cast<char>(1 << bit % 8);
        ASSERT_EQ(soundOf(reopened(damaged)), soundOf(project)) << bit;
    }
}

/// A project in the host's file. The stream may know how long the project is, and read on behind it. To streams of the
/// VST3 SDK, a read has failed if the file ends before it does.
class ProjectInFile : public MemoryStream {
public:
    ProjectInFile(std::string& file, std::size_t projectBytes)
        : MemoryStream(file.data(), static_cast<TSize>(file.size())), length(projectBytes) {}
    tresult PLUGIN_API read(void* data, int32 wanted, int32* bytes) override {
        MemoryStream::read(data, wanted, bytes);
        return *bytes == wanted ? kResultOk : kResultFalse;
    }
    tresult PLUGIN_API queryInterface(const TUID wanted, void** object) override {
        return length.bytes > 0 && FUnknownPrivate::iidEqual(wanted, ISizeableStream::iid)
                   ? length.queryInterface(wanted, object)
                   : MemoryStream::queryInterface(wanted, object);
    }

private:
    struct Length : HostObject<ISizeableStream> {
        explicit Length(std::size_t known) : bytes(static_cast<int64>(known)) {}
        tresult PLUGIN_API getStreamSize(int64& size) override { return size = bytes, kResultOk; }
        tresult PLUGIN_API setStreamSize(int64) override { return kNotImplemented; }
        const int64 bytes;
    };
    Length length;
};

TEST_F(PlainHost, ProjectsOpenFromAFileThatEndsOrGoesOnBehindThem) {
    const PluginFile file(TOVEX_VST3);
    Track track(file, loop);
    const auto initial = track.state();
    std::string project(initial.begin(), initial.end());
    project.replace(project.find("INIT"), 4, "ECHO");
    bypass(project);
    std::string alone = project, first = project + std::string(initial.begin(), initial.end());
    const std::pair<std::string&, std::size_t> files[] = { { alone, 0 },
                                                           { alone, alone.size() },
                                                           { first, alone.size() } };
    for (const auto& [text, knownBytes] : files) {
        track.restore(initial);
        ProjectInFile stream(text, knownBytes);
        track.restore(stream);
        const auto now = track.state();
        EXPECT_EQ(std::string(now.begin(), now.end()), project) << text.size() << ", known " << knownBytes;
    }
}

// Ardour would hang at the report: it holds a lock meanwhile that it needs for the answer. It reads the values itself,
// but only after a success.
TEST_F(PlainHost, AllHostsButArdourAndItsKinAreToldOfTheValuesInAPreset) {
    const PluginFile file(TOVEX_VST3);
    for (const std::string name : { "Ardour", "Mixbus", "Mixbus32C", "Another Host" }) {
        Track track(file, loop, name);
        EXPECT_TRUE(track.restore(track.state()));
        EXPECT_EQ(track.controls.valueReports, name == "Another Host" ? 1 : 0) << name;
    }
}

// Qtractor would save the rate as 0 or 1, and set it to that when the song is opened again.
TEST_F(PlainHost, AllHostsButQtractorHearOfControlsWithSteps) {
    const PluginFile file(TOVEX_VST3);
    EXPECT_FALSE(Track(file, loop, "qtractorVst3PluginHost").hasControlWithSteps());
    EXPECT_TRUE(Track(file, loop).hasControlWithSteps());
}

TEST_F(PlainHost, AFirstWindowIsAsWideOnTheScreenAtAnyScale) {
    const PluginFile file(TOVEX_VST3);
    const auto width = [share = 0.55f * static_cast<float>(DisplayWidth(loop.display, 0))](float scale) {
        return std::max(share, 499.0f * scale);  // unless the smallest window is wider
    };
    for (const float scale : { 1.0f, 1.5f, 2.0f, 3.0f })
        for (const bool isToldEarly : { true, false }) {
            forgetSize();
            Track track(file, loop);
            track.makeView();
            if (isToldEarly) track.setScale(scale);
            track.attach();
            if (!isToldEarly) track.setScale(scale);
            EXPECT_NEAR(track.size().getWidth(), width(scale), 4) << scale << ", early " << isToldEarly;
            EXPECT_NEAR(track.frame->pluginSize().getWidth(), width(scale), 4) << scale << ", early " << isToldEarly;
            for (const float other : { 1.0f, scale }) {  // dragged to another screen, and back
                track.setScale(other);
                EXPECT_NEAR(track.size().getWidth(), width(other), 4) << scale << ", now " << other;
            }
            track.resize(700, 700);
            EXPECT_NEAR(track.size().getWidth(), std::max(700.0f, 499.0f * scale), 4) << "players choose any size";
        }
}

void sendMouse(const Frame& frame, int type, float x, float y, unsigned state, unsigned button = 1) {
    const Window target = frame.pluginWindow();
    const auto size = frame.pluginSize();
    XEvent event{};
    event.xbutton.type = type;
    event.xbutton.window = target;
    event.xbutton.time = juce::Time::getMillisecondCounter();
    event.xbutton.x = static_cast<int>(x * static_cast<float>(size.getWidth()));
    event.xbutton.y = static_cast<int>(y * static_cast<float>(size.getHeight()));
    event.xbutton.state = state;
    event.xbutton.button = type == MotionNotify ? 0u : button;
    XSendEvent(frame.loop.display, target, 0, 0, &event);
    XFlush(frame.loop.display);
}

void click(const Frame& frame, std::pair<float, float> place) {
    sendMouse(frame, ButtonPress, place.first, place.second, 0);
    sendMouse(frame, ButtonRelease, place.first, place.second, Button1Mask);
}
constexpr std::pair savePreset{ 0.41f, 0.04f };  // the button that asks for a name

struct Mouse {
    EventLoop& loop;
    const Track& track;

    void send(int type, float x, float y, unsigned state, unsigned button = 1) const {
        sendMouse(*track.frame, type, x, y, state, button);
    }
    /// For what asks where the pointer is.
    void place(float x, float y) const {
        const auto size = track.frame->pluginSize();
        XWarpPointer(loop.display, 0, track.frame->pluginWindow(), 0, 0, 0, 0,
                     static_cast<int>(x * static_cast<float>(size.getWidth())),
                     static_cast<int>(y * static_cast<float>(size.getHeight())));
    }
    /// Drags the knob in the middle of the face, and doesn't release it.
    bool drag() const {
        loop.run(1100);  // sooner after the last press, this one could be the second half of a double-click
        send(ButtonPress, 0.6f, 0.77f, 0);
        for (const float y : { 0.75f, 0.72f, 0.7f }) {
            loop.run(20);
            send(MotionNotify, 0.6f, y, Button1Mask);
        }
        return loop.runUntil([&] { return track.controls.openGestures() == 1; });
    }
};

TEST_F(PlainHost, ADragEndsWithItsWindow) {
    const PluginFile file(TOVEX_VST3);
    Track track(file, loop);
    track.makeView();
    const Mouse mouse{ loop, track };
    for (int round = 0; round < 2; ++round) {  // nothing left over from the first round may disturb the second
        track.attach();
        EXPECT_TRUE(loop.runUntil([&] { return isPainted(track); }));
        EXPECT_TRUE(mouse.drag());
        track.detach();
        EXPECT_EQ(track.controls.openGestures(), 0);
    }
    track.attach();
    EXPECT_TRUE(loop.runUntil([&] { return isPainted(track); }));
    EXPECT_TRUE(mouse.drag());
    track.frame->show(false);
    EXPECT_TRUE(loop.runUntil([&] { return track.controls.openGestures() == 0; })) << "hidden, but not closed";
    EXPECT_EQ(track.controls.faults, 0);
}

// The answer to any question to the X server brings along what else has arrived. Nothing tells the host that it waits.
TEST_F(PlainHost, WhatWasReadWithAnAnswerIsHandledToo) {
    const PluginFile file(TOVEX_VST3);
    Track track(file, loop);
    ASSERT_NO_FATAL_FAILURE(show(track));
    const Mouse mouse{ loop, track };
    EXPECT_TRUE(mouse.drag());
    mouse.send(ButtonRelease, 0.6f, 0.7f, Button1Mask);
    EXPECT_TRUE(loop.runUntilWithoutScreen([&] { return track.controls.openGestures() == 0; }));
}

// Window managers and toolkits give the keyboard to the host's window at a click, sometimes late.
TEST_F(PlainHost, TheShapeEditorKeepsTheKeysAfterAClickAndTheHostAfterwards) {
    const PluginFile file(TOVEX_VST3);
    Track track(file, loop);
    ASSERT_NO_FATAL_FAILURE(show(track));
    const Window plugin = track.frame->pluginWindow();
    const Mouse mouse{ loop, track };
    constexpr float x = 0.42f, y = 0.4f;  // on a curve
    mouse.place(x, y);
    loop.run(1100);
    for (const int type : { ButtonPress, ButtonRelease, ButtonPress, ButtonRelease })
        mouse.send(type, x, y, type == ButtonRelease ? Button1Mask : 0);
    loop.run(1500);
    ASSERT_TRUE(hasKeys(plugin)) << "the shape editor is open";
    mouse.send(ButtonPress, x, y, 0);
    mouse.send(ButtonRelease, x, y, Button1Mask);
    loop.run(30);
    giveKeysTo(track.frame->window);
    EXPECT_TRUE(loop.runUntil([&] { return hasKeys(plugin); }));
    loop.run(1000);
    giveKeysTo(track.frame->window);  // the player has clicked into a text of the host's
    loop.run(1000);
    EXPECT_TRUE(hasKeys(track.frame->window));
}

TEST_F(PlainHost, AQuestionThatFollowsAMenuEntryChosenByKeysKeepsTheKeys) {
    const PluginFile file(TOVEX_VST3);
    Track track(file, loop);
    ASSERT_NO_FATAL_FAILURE(show(track));
    const Mouse mouse{ loop, track };
    constexpr float x = 0.6f, y = 0.4f;  // on a curve
    constexpr unsigned rightButton = 3;
    mouse.place(x, y);
    mouse.send(ButtonPress, x, y, 0, rightButton);
    mouse.send(ButtonRelease, x, y, Button3Mask, rightButton);
    loop.run(1000);
    mouse.place(x, 1.3f);                                   // the menu reaches beyond the window
    for (const KeySym key : { XK_Up, XK_Up, XK_Return }) {  // "Start With This Morph"
        mouse.send(KeyPress, x, y, 0, XKeysymToKeycode(loop.display, key));
        loop.run(50);
    }
    giveKeysTo(track.frame->window);
    EXPECT_TRUE(loop.runUntil([&] { return hasKeys(track.frame->pluginWindow()); }));
}

// The host gets the release of Shift, since the window has no keys before the click.
TEST_F(PlainHost, EscapeClosesAShapeEditorThatAClickWithShiftHasOpened) {
    const PluginFile file(TOVEX_VST3);
    Track track(file, loop);
    ASSERT_NO_FATAL_FAILURE(show(track));
    const Mouse mouse{ loop, track };
    constexpr float x = 0.42f, y = 0.4f;  // on a curve
    mouse.send(ButtonPress, x, y, ShiftMask);
    mouse.send(ButtonRelease, x, y, ShiftMask | Button1Mask);
    loop.run(500);  // each click gets the keys for a moment
    ASSERT_TRUE(loop.runUntil([&] { return hasKeys(track.frame->pluginWindow()); }));
    mouse.send(KeyPress, x, y, 0, XKeysymToKeycode(loop.display, XK_Escape));  // X lays keys out like buttons
    EXPECT_TRUE(loop.runUntil([&] { return hasKeys(track.frame->window); }));
}

// JUCE takes the windows of two instances for a pile, with the one on top that was opened or clicked last.
TEST_F(PlainHost, TheWheelTurnsTheKnobUnderThePointerWhicheverWindowIsTheNewest) {
    const auto wheelTurnsKnobs = home.getChildFile(".config/ZARN Audio/ZARN Tovex/Preferences/MouseWheel.txt");
    ASSERT_TRUE(wheelTurnsKnobs.create().wasOk() && wheelTurnsKnobs.replaceWithText("ON"));
    const PluginFile file(TOVEX_VST3);
    Track first(file, loop), second(file, loop);
    ASSERT_NO_FATAL_FAILURE(show(first));
    ASSERT_NO_FATAL_FAILURE(show(second, 450));
    const auto openGestures = [&] { return first.controls.openGestures() + second.controls.openGestures(); };
    for (const Track* const pointed : { &first, &second }) {
        constexpr unsigned wheelUp = 4;
        Mouse{ loop, *pointed }.send(ButtonPress, 0.6f, 0.77f, 0, wheelUp);  // over a knob
        EXPECT_TRUE(loop.runUntil([&] { return openGestures() > 0; }));
        EXPECT_EQ(pointed->controls.openGestures(), 1);
        EXPECT_TRUE(loop.runUntil([&] { return openGestures() == 0; })) << "the turn ends";
    }
}

TEST_F(PlainHost, WhileOneWindowAsksForANameAClickInAnotherWorksThere) {
    const PluginFile file(TOVEX_VST3);
    Track asking(file, loop), clicked(file, loop);
    ASSERT_NO_FATAL_FAILURE(show(asking));
    ASSERT_NO_FATAL_FAILURE(show(clicked, 450));
    click(*asking.frame, savePreset);
    ASSERT_TRUE(loop.runUntil([&] { return hasKeys(asking.frame->pluginWindow()); }));
    const Mouse other{ loop, clicked };
    other.place(0.6f, 0.77f);
    EXPECT_TRUE(other.drag());
    EXPECT_EQ(asking.controls.openGestures(), 0);
}

/// Another program that drags files: its side of X11's protocol, on a connection of its own.
class DragSource {
public:
    DragSource(EventLoop& hostLoop, Window over, std::string dragged)
        : loop(hostLoop), target(over), uris(std::move(dragged)) {
        XSetSelectionOwner(display, atom("XdndSelection"), window, 0);
        send("XdndEnter", 3 << 24, static_cast<long>(atom("text/uri-list")), 0);
        for (int x = 10; x < 14; ++x) {
            move(x);
            answer(30);
        }
    }
    ~DragSource() { XCloseDisplay(display); }
    void move(int x) {
        int left = 0, top = 0;
        Window child = 0;
        XTranslateCoordinates(display, target, DefaultRootWindow(display), 300 + x, 200, &left, &top, &child);
        send("XdndPosition", 0, left << 16 | top, static_cast<long>(atom("XdndActionCopy")));
    }
    void drop() {
        send("XdndDrop", 0, 0, 0);
        answer(300);
    }

private:
    Atom atom(const char* name) { return XInternAtom(display, name, 0); }
    void send(const char* what, long first, long second, long last) {
        XEvent event{};
        auto& message = event.xclient;
        message.type = ClientMessage;
        message.window = target;
        message.message_type = atom(what);
        message.format = 32;
        message.data.l[0] = static_cast<long>(window);
        message.data.l[1] = first, message.data.l[2] = second, message.data.l[4] = last;
        XSendEvent(display, target, 0, 0, &event);
        XFlush(display);
    }
    void answer(int milliseconds) {
        for (int waited = 0; waited < milliseconds; waited += 10) {
            loop.run(10);
            while (XPending(display) > 0) {
                XEvent event;
                XNextEvent(display, &event);
                if (event.type != SelectionRequest) continue;
                const auto& asked = event.xselectionrequest;
                XChangeProperty(display, asked.requestor, asked.property, asked.target, 8, PropModeReplace,
                                reinterpret_cast<const unsigned char*>(uris.data()), static_cast<int>(uris.size()));
                XEvent reply{};
                reply.xselection.type = SelectionNotify;
                reply.xselection.requestor = asked.requestor;
                reply.xselection.selection = asked.selection;
                reply.xselection.target = asked.target;
                reply.xselection.property = asked.property;
                XSendEvent(display, asked.requestor, 0, 0, &reply);
                XFlush(display);
            }
        }
    }

    EventLoop& loop;
    Display* const display = XOpenDisplay(nullptr);
    const Window window = XCreateSimpleWindow(display, DefaultRootWindow(display), 0, 0, 1, 1, 0, 0, 0), target;
    const std::string uris;
};

TEST_F(PlainHost, TakesADroppedPresetAfterFilesThatItRefused) {
    const PluginFile file(TOVEX_VST3);
    Track track(file, loop);
    ASSERT_NO_FATAL_FAILURE(show(track));
    ASSERT_TRUE(presets.getChildFile("INIT.txt").copyFileTo(home.getChildFile("100% J\xc3\xb6rg + me.txt")));
    const auto base = "file://" + home.getFullPathName().toStdString();
    DragSource(loop, track.frame->pluginWindow(), base + "/a.txt\r\n" + base + "/b.txt\r\n").drop();
    DragSource(loop, track.frame->pluginWindow(), base + "/100%25%20J%C3%B6rg%20+%20me.txt\r\n").drop();
    EXPECT_TRUE(loop.runUntil(
        [&] { return presets.getChildFile(juce::String::fromUTF8("100% J\xc3\xb6rg + me.txt")).existsAsFile(); }));
}

TEST_F(PlainHost, OutlivesAProgramThatEndsBeforeItIsAnswered) {
    const PluginFile file(TOVEX_VST3);
    Track track(file, loop);
    ASSERT_NO_FATAL_FAILURE(show(track));
    DragSource(loop, track.frame->pluginWindow(), "file:///a.txt\r\n").move(20);
    loop.run(200);
}

// What has the keys gives them up while the window is taken apart, when much of it no longer exists.
TEST_F(PlainHost, ClosesWhateverHasTheKeys) {
    using Clicks = std::vector<std::pair<float, float>>;
    constexpr std::pair curve{ 0.6f, 0.36f }, rates{ 0.85f, 0.43f }, rate{ 0.9735f, 0.19f };  // of a curve's tile
    const PluginFile file(TOVEX_VST3);
    for (const Clicks& clicks : { Clicks{ savePreset }, Clicks{ curve }, Clicks{ curve, rates, rate, rate } }) {
        Track track(file, loop);
        ASSERT_NO_FATAL_FAILURE(show(track));
        const Mouse mouse{ loop, track };
        std::pair last{ 0.0f, 0.0f };
        for (const auto& [x, y] : clicks) {
            const bool isSecond = std::exchange(last, { x, y }) == std::pair(x, y);  // of a double-click
            mouse.place(x, y);
            loop.run(isSecond ? 50 : 1100);
            click(*track.frame, { x, y });
        }
        loop.run(500);  // each click gets the keys for a moment
        ASSERT_TRUE(loop.runUntil([&] { return hasKeys(track.frame->pluginWindow()); }));
        mouse.send(MotionNotify, last.first, 0.01f, 0);  // on its way to the button that closes the window
        loop.run(50);
        track.detach();
        EXPECT_TRUE(loop.isUnused());
    }
}

#ifdef TOVEX_VST2
class Vst2 {
public:
    Vst2() : library(dlopen(TOVEX_VST2, RTLD_NOW)) {
        if (library == nullptr) throw std::runtime_error(dlerror());
        plugin = reinterpret_cast<vst2::AEffect* (*)(Answer)>(dlsym(library, "VSTPluginMain"))(answer);
    }
    ~Vst2() { dlclose(library); }
    void call(int opcode, Window window = 0) const {
        plugin->dispatcher(plugin, opcode, 0, 0, reinterpret_cast<void*>(window), 0.0f);
    }

private:
    using Answer = vst2::t_fstPtrInt (*)(vst2::AEffect*, int, int, vst2::t_fstPtrInt, void*, float);
    static vst2::t_fstPtrInt answer(vst2::AEffect*, int opcode, int, vst2::t_fstPtrInt, void*, float) {
        return vst2::t_fstPtrInt{ opcode == vst2::audioMasterVersion ? 2400 : 0 };
    }
    void* const library;
    vst2::AEffect* plugin = nullptr;
};

/// As in MusE, where the thread of the windows waits meanwhile.
TEST_F(PlainHost, AVst2ClosesOnTheAudioThreadWhileTheWindowOfAnotherIsOpen) {
    using namespace std::chrono_literals;
    const Vst2 shown, closed;
    const Frame frame(loop, 0);
    shown.call(vst2::effEditOpen, frame.window);

    const auto closing = std::async(std::launch::async, [&] { closed.call(vst2::effClose); });
    EXPECT_EQ(closing.wait_for(10s), std::future_status::ready) << "the host would hang";

    while (closing.wait_for(10ms) != std::future_status::ready) shown.call(vst2::effEditIdle);
    shown.call(vst2::effEditClose);
    shown.call(vst2::effClose);
}

TEST_F(PlainHost, AVst2sWindowIsGoneOnceItHasClosedAlsoWhileANameIsTyped) {
    const Vst2 plugin;
    const Frame frame(loop, 0);
    plugin.call(vst2::effEditOpen, frame.window);
    const auto serve = [&] { return plugin.call(vst2::effEditIdle), frame.countColours() > 500; };
    EXPECT_TRUE(loop.runUntil(serve));
    click(frame, savePreset);
    for (int i = 0; i < 50; ++i) serve();  // each click gets the keys for a moment
    ASSERT_TRUE(hasKeys(frame.pluginWindow()));
    plugin.call(vst2::effEditClose);
    EXPECT_EQ(frame.pluginWindow(), 0u);
    plugin.call(vst2::effClose);
}

// The thread that JUCE starts when the last window is gone must not meet what is left of it.
TEST_F(PlainHost, AVst2CanBeRemovedWithItsWindowOpen) {
    for (int round = 0; round < 10; ++round) {
        const Vst2 plugin;
        const Frame frame(loop, 0);
        plugin.call(vst2::effEditOpen, frame.window);
        plugin.call(vst2::effEditIdle);
        loop.run(10);  // a first picture is due
        plugin.call(vst2::effClose);
    }
}
#endif

}  // namespace
}  // namespace tovex::test

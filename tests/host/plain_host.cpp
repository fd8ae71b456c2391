/*
 * Plays a small VST 3 host on Linux, so that tests can load the plug-in, let it sound and open its
 * window under X11. PluginFile loads the library and yields the factory, from which a Track
 * creates the processor and the controller and connects them. The Track feeds audio from a thread
 * of its own, while the window's events and timers are served only as long as the caller runs the
 * EventLoop. The plug-in reaches that loop through the Frame. Misuse is counted or collected for
 * the test to look at. A Track has to end before its PluginFile, which shuts the module down.
 */
#include "tests/host/plain_host.h"

#include <dlfcn.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/un.h>

#include <algorithm>
#include <cmath>
#include <set>

namespace tovex::test {
namespace {

constexpr int samples = 256;  // of a block
// One block lasts 256 / 48000 seconds, about 5.3 ms.
constexpr double rate = 48000.0;

juce::int64 nowMs() {
    return juce::Time::currentTimeMillis();
}

/// Whether this is a connection to another program, such as the X server, and not one within the plug-in.
bool leadsToServer(int fd) {
    sockaddr_un address{};
    socklen_t size = sizeof address;
    // Other descriptors, such as pipes, have no peer and fail here. An unnamed pair of sockets
    // within the process gives only the family, so the size is no larger than that field; a
    // server's socket has a name and gives more.
    return getpeername(fd, reinterpret_cast<sockaddr*>(&address), &size) == 0 && size > sizeof address.sun_family;
}

/// Connects the two halves of the plug-in without showing either one the other's object.
class Wire : public HostObject<Vst::IConnectionPoint> {
public:
    explicit Wire(Vst::IConnectionPoint* end) : receiver(end) {}
    tresult PLUGIN_API connect(IConnectionPoint*) override { return kResultFalse; }
    tresult PLUGIN_API disconnect(IConnectionPoint*) override { return kResultFalse; }
    // Passes the message on at once, in the thread of the sender.
    tresult PLUGIN_API notify(Vst::IMessage* message) override { return receiver->notify(message); }

private:
    const IPtr<Vst::IConnectionPoint> receiver;
};

template <typename Interface>
IPtr<Interface> create(const PluginFile& file, const TUID id) {
    Interface* object = nullptr;
    file.factory->createInstance(id, Interface::iid, reinterpret_cast<void**>(&object));
    // Takes over the reference that createInstance has already counted, without adding another. If
    // nothing was created, the pointer stays empty.
    return owned(object);
}

}  // namespace

// ------------------------------------------------------------------------------------------------ the event loop

std::vector<std::string> EventLoop::xErrors;

// XInitThreads has to come before any other call to Xlib, so the comma puts it ahead of opening
// the display within the initialiser.
EventLoop::EventLoop() : display((XInitThreads(), XOpenDisplay(nullptr))) {
    // The list is static because Xlib has one handler for the whole process and passes it no
    // object of ours. Clearing it keeps the errors of an earlier loop out of the next test.
    xErrors.clear();
    // Xlib's own handler would end the program at the first error; this one notes it and lets the
    // test go on.
    XSetErrorHandler([](Display* where, XErrorEvent* error) {
        char text[128] = {};
        XGetErrorText(where, error->error_code, text, sizeof text);
        xErrors.push_back(std::string(text) + ", request " + std::to_string(error->request_code));
        return 0;
    });
}

EventLoop::~EventLoop() {
    if (display != nullptr) XCloseDisplay(display);
}

bool EventLoop::runUntil(const std::function<bool()>& condition) {
    // The condition is checked before the first round, so one that is already met costs no
    // waiting. After 30 seconds the answer is false.
    for (const auto end = nowMs() + 30000; !condition(); serve())
        if (nowMs() > end) return false;
    return true;
}

bool EventLoop::runUntilWithoutScreen(const std::function<bool()>& condition) {
    // Keeps back events from the X server while timers and the plug-in's inner descriptors go on,
    // as if the screen were slow to answer.
    servesScreen = false;
    const bool isMet = runUntil(condition);
    servesScreen = true;
    return isMet;
}

void EventLoop::run(int milliseconds) {
    for (const auto end = nowMs() + milliseconds; nowMs() < end;) serve();
}

void EventLoop::serve() {
    auto served = descriptors;  // a call may change the list
    if (!servesScreen) std::erase_if(served, [](const Descriptor& one) { return leadsToServer(one.fd); });
    std::vector<pollfd> waiting;
    for (const Descriptor& one : served) waiting.push_back({ one.fd, POLLIN, 0 });
    // Timers are looked at only after poll returns, so this bounds how late they can be. With no
    // descriptors it is simply a pause.
    constexpr int longestWaitMs = 5;
    poll(waiting.data(), waiting.size(), longestWaitMs);
    // A handler called earlier in this round may have unregistered a later one, which may be gone
    // by now. So each is looked up in the current list before it is called.
    for (std::size_t i = 0; i < served.size(); ++i)
        if (waiting[i].revents != 0 && std::ranges::count(descriptors, served[i]) > 0)
            served[i].handler->onFDIsSet(served[i].fd);
    // Goes by index, because onTimer may register or unregister timers and so invalidate
    // iterators.
    for (std::size_t i = 0; i < timers.size(); ++i)
        if (nowMs() >= timers[i].dueMs) {
            // Set before the call, since the entry may have been removed after it. Counting from
            // now means that missed ticks are not made up for.
            timers[i].dueMs = nowMs() + timers[i].interval;
            timers[i].handler->onTimer();
        }
}

tresult EventLoop::registerEventHandler(Linux::IEventHandler* handler, Linux::FileDescriptor fd) {
    noteCall();
    descriptors.push_back({ handler, fd });
    return kResultTrue;
}
tresult EventLoop::unregisterEventHandler(Linux::IEventHandler* handler) {
    noteCall();
    // One handler may have registered several descriptors; all of them go.
    std::erase_if(descriptors, [&](const Descriptor& one) { return one.handler == handler; });
    return kResultTrue;
}
tresult EventLoop::registerTimer(Linux::ITimerHandler* handler, Linux::TimerInterval milliseconds) {
    noteCall();
    // Due at once: the first tick comes in the next round and not after a full interval.
    timers.push_back({ handler, static_cast<juce::int64>(milliseconds), nowMs() });
    return kResultTrue;
}
tresult EventLoop::unregisterTimer(Linux::ITimerHandler* handler) {
    noteCall();
    std::erase_if(timers, [&](const Timer& one) { return one.handler == handler; });
    return kResultTrue;
}

// ------------------------------------------------------------------------------------------------ the window

Frame::Frame(EventLoop& hostLoop, int top)
    : loop(hostLoop),
      window(XCreateSimpleWindow(loop.display, DefaultRootWindow(loop.display), 0, top, 640, 480, 0, 0, 0)) {
    XSetWindowAttributes place{};
    place.override_redirect = 1;  // no window manager moves it
    // Has to happen before the window is shown, because the flag is looked at when a window is
    // mapped.
    XChangeWindowAttributes(loop.display, window, CWOverrideRedirect, &place);
    show(true);
}

Frame::~Frame() {
    // Destroys the windows inside it too, so the plug-in must have let go of its own before;
    // Track::detach sees to that.
    XDestroyWindow(loop.display, window);
    XSync(loop.display, 0);
}

// The plug-in gets its run loop by asking the frame for IRunLoop. The loop is an object of its
// own, so the question is handed on to it.
tresult Frame::queryInterface(const TUID wanted, void** object) {
    return FUnknownPrivate::iidEqual(wanted, Linux::IRunLoop::iid) ? loop.queryInterface(wanted, object)
                                                                   : HostObject::queryInterface(wanted, object);
}

// The plug-in asks for a new size, and hears of it through onSize before its own call returns.
tresult Frame::resizeView(IPlugView* view, ViewRect* size) {
    noteCall();
    resize(*size);
    return view->onSize(size);
}

void Frame::resize(const ViewRect& size) {
    XResizeWindow(loop.display, window, static_cast<unsigned>(size.getWidth()),
                  static_cast<unsigned>(size.getHeight()));
    // Waits until the server has handled the request, so that an error is noted here and the next
    // query sees the new size.
    XSync(loop.display, 0);
}

void Frame::show(bool isShown) {
    (isShown ? XMapWindow : XUnmapWindow)(loop.display, window);
    XSync(loop.display, 0);
}

Window Frame::pluginWindow() const {
    Window root = 0, parent = 0, *children = nullptr;
    unsigned count = 0;
    XQueryTree(loop.display, window, &root, &parent, &children, &count);
    // The plug-in puts its window into ours as a child. Without one the result is 0, and
    // pluginSize then reports an empty size.
    const Window found = count > 0 ? children[0] : 0;
    if (children != nullptr) XFree(children);
    return found;
}

ViewRect Frame::pluginSize() const {
    XWindowAttributes now{};
    if (const Window inside = pluginWindow(); inside != 0) XGetWindowAttributes(loop.display, inside, &now);
    return { 0, 0, now.width, now.height };
}

int Frame::countColours() const {
    XWindowAttributes now{};
    XGetWindowAttributes(loop.display, window, &now);
    // XGetImage fails for an area beyond the screen, so a larger window is read only up to the
    // screen's size.
    const int width = std::min(now.width, WidthOfScreen(now.screen)),
              height = std::min(now.height, HeightOfScreen(now.screen));
    XImage* const image = XGetImage(loop.display, window, 0, 0, static_cast<unsigned>(width),
                                    static_cast<unsigned>(height), AllPlanes, ZPixmap);
    // A window filled with a single colour counts 1, and a picture that could not be read counts
    // 0.
    std::set<unsigned long> colours;
    for (int y = 0; image != nullptr && y < image->height; ++y)
        for (int x = 0; x < image->width; ++x) colours.insert(XGetPixel(image, x, y));
    if (image != nullptr) XDestroyImage(image);
    return static_cast<int>(colours.size());
}

// ------------------------------------------------------------------------------------------------ the controls

tresult Controls::beginEdit(Vst::ParamID id) {
    noteCall();
    // The old state tells whether the order was kept: begin, perform, end adds nothing, while a
    // second begin without an end adds one fault. An unknown id starts as closed.
    faults += std::exchange(isOpen[id], true);
    return kResultOk;
}
tresult Controls::performEdit(Vst::ParamID id, Vst::ParamValue) {
    noteCall();
    faults += !isOpen[id];
    return kResultOk;
}
tresult Controls::endEdit(Vst::ParamID id) {
    noteCall();
    faults += !std::exchange(isOpen[id], false);
    return kResultOk;
}
tresult Controls::restartComponent(int32 flags) {
    noteCall();
    valueReports += (flags & Vst::kParamValuesChanged) != 0;
    return kResultOk;
}
int Controls::openGestures() const {
    // Finished gestures stay in the map as false, so its size would be too large.
    return static_cast<int>(std::ranges::count_if(isOpen, [](const auto& control) { return control.second; }));
}

// ------------------------------------------------------------------------------------------------ the plug-in

PluginFile::PluginFile(const char* path) : library(dlopen(path, RTLD_LOCAL | RTLD_NOW)) {
    // RTLD_NOW resolves every function while loading, so a missing symbol shows here, with a
    // message, and not in the middle of a test.
    if (library == nullptr) throw std::runtime_error(dlerror());
    // The module has to be entered before its factory may be asked for.
    reinterpret_cast<bool (*)(void*)>(dlsym(library, "ModuleEntry"))(library);
    factory = owned(reinterpret_cast<IPluginFactory* (*)()>(dlsym(library, "GetPluginFactory"))());
}

PluginFile::~PluginFile() {
    // Released first, because no object of the module may be used after ModuleExit.
    factory = nullptr;
    reinterpret_cast<bool (*)()>(dlsym(library, "ModuleExit"))();
}

// The name and its closing zero have to fit into 128 characters; longer names are not cut.
tresult Application::getName(Vst::String128 name) {
    *std::ranges::copy(ownName, name).out = 0;
    return kResultOk;
}

Track::Track(const PluginFile& file, EventLoop& hostLoop, std::string hostName)
    : loop(hostLoop), application(std::move(hostName)) {
    for (int32 i = 0; i < file.factory->countClasses(); ++i) {
        PClassInfo info{};
        file.factory->getClassInfo(i, &info);
        // The factory lists the controller's class as well. Only the processor has this category,
        // and it names its controller itself further down.
        if (std::string(info.category) == kVstAudioEffectClass) component = create<Vst::IComponent>(file, info.cid);
    }
    component->initialize(&application);
    TUID controllerId;
    component->getControllerClassId(controllerId);
    controller = create<Vst::IEditController>(file, controllerId);
    controller->initialize(&application);
    controller->setComponentHandler(&controls);
    const FUnknownPtr<Vst::IConnectionPoint> sound(component), editor(controller);
    wires.push_back(std::make_unique<Wire>(editor));
    wires.push_back(std::make_unique<Wire>(sound));
    // Each half gets the wire that leads to the other one: wires[0] ends at the editor, wires[1]
    // at the sound.
    sound->connect(wires[0].get());
    editor->connect(wires[1].get());

    const FUnknownPtr<Vst::IAudioProcessor> processor(component);
    Vst::ProcessSetup setup{ Vst::kRealtime, Vst::kSample32, samples, rate };
    // The setup has to be known before the component becomes active, and processing starts only
    // after that.
    processor->setupProcessing(setup);
    for (const auto direction : { Vst::kInput, Vst::kOutput }) component->activateBus(Vst::kAudio, direction, 0, true);
    component->setActive(true);
    processor->setProcessing(true);
    // Comes last, since the thread calls process at once and needs everything above.
    audio = std::thread([this] { play(); });
}

Track::~Track() {
    detach();
    isEnding = true;
    // The thread must have left process before processing is switched off. The rest undoes the
    // constructor in reverse, with the view released before its controller is terminated.
    audio.join();
    FUnknownPtr<Vst::IAudioProcessor>(component)->setProcessing(false);
    component->setActive(false);
    view = nullptr;
    FUnknownPtr<Vst::IConnectionPoint>(component)->disconnect(wires[0].get());
    FUnknownPtr<Vst::IConnectionPoint>(controller)->disconnect(wires[1].get());
    controller->setComponentHandler(nullptr);
    controller->terminate();
    component->terminate();
}

void Track::play() {
    const FUnknownPtr<Vst::IAudioProcessor> processor(component);
    std::vector<float> in(samples), out[2] = { in, in };
    float *inputs[] = { in.data(), in.data() }, *outputs[] = { out[0].data(), out[1].data() };
    Vst::ProcessContext song{};
    // The flags tell the plug-in which fields of the context it may read; tempo and musical
    // position would be ignored without them.
    song.state =
        Vst::ProcessContext::kPlaying | Vst::ProcessContext::kTempoValid | Vst::ProcessContext::kProjectTimeMusicValid;
    song.sampleRate = rate;
    song.tempo = 120.0;
    while (!isEnding) {
        // Counts from the start of the song, so the sine runs on without a jump between blocks.
        // 0.05 radians per sample are about 382 Hz.
        for (int i = 0; i < samples; ++i)
            in[static_cast<std::size_t>(i)] = 0.3f * std::sin(0.05f * static_cast<float>(song.projectTimeSamples + i));
        Vst::AudioBusBuffers input, output;
        input.numChannels = output.numChannels = 2;
        input.channelBuffers32 = inputs;
        output.channelBuffers32 = outputs;
        Vst::ProcessData block;
        block.processMode = Vst::kRealtime;
        block.symbolicSampleSize = Vst::kSample32;
        block.numSamples = samples;
        block.numInputs = block.numOutputs = 1;
        block.inputs = &input;
        block.outputs = &output;
        block.processContext = &song;
        processor->process(block);
        // Once set it stays set, so a test can't miss a short sound.
        if (std::ranges::any_of(out[0], [](float sample) { return std::abs(sample) > 0.01f; })) hasSounded = true;
        song.projectTimeSamples += samples;
        // The position counts quarter notes, and 120 beats per minute are 2 per second: a block
        // adds about 0.0107.
        song.projectTimeMusic += samples / rate * 2.0;
        std::this_thread::sleep_for(std::chrono::duration<double>(samples / rate));
    }
}

bool Track::hasControlWithSteps() const {
    // A step count of 0 is a continuous control and 1 a switch, so only more than 1 means a choice
    // between several values.
    for (int32 i = 0; i < controller->getParameterCount(); ++i)
        if (Vst::ParameterInfo info{}; controller->getParameterInfo(i, info) == kResultOk && info.stepCount > 1)
            return true;
    return false;
}

void Track::makeView() {
    view = owned(controller->createView(Vst::ViewType::kEditor));
}

void Track::attach(int top) {
    frame = std::make_unique<Frame>(loop, top);
    if (size().getWidth() > 0) frame->resize(size());  // a view that was detached has no size
    // The frame has to be set first, because the plug-in looks for the run loop through it while
    // it is being attached.
    view->setFrame(frame.get());
    view->attached(reinterpret_cast<void*>(frame->window), kPlatformTypeX11EmbedWindowID);
}

void Track::detach() {
    // Without a frame nothing is attached, so the destructor may call this in any case.
    if (frame == nullptr) return;
    // The plug-in closes its window while ours still exists; only then does the frame go.
    view->removed();
    view->setFrame(nullptr);
    frame.reset();
}

void Track::resize(int width, int height) {
    ViewRect wanted{ 0, 0, width, height };
    // The plug-in may change the rectangle, for instance to keep its proportions, and the
    // corrected size is the one used for both window and view.
    view->checkSizeConstraint(&wanted);
    frame->resize(wanted);
    view->onSize(&wanted);
}

void Track::setScale(float factor) {
    FUnknownPtr<IPlugViewContentScaleSupport>(view)->setContentScaleFactor(factor);
}

ViewRect Track::size() const {
    ViewRect now;
    view->getSize(&now);
    return now;
}

std::vector<char> Track::state() const {
    MemoryStream stream;
    component->getState(&stream);
    return { stream.getData(), stream.getData() + stream.getSize() };
}

bool Track::restore(const std::vector<char>& state) {
    // The stream works on the given memory without a copy. The cast is needed because it takes a
    // pointer to writable bytes, though restoring only reads them.
    MemoryStream stream(const_cast<char*>(state.data()), static_cast<TSize>(state.size()));
    return restore(stream);
}

bool Track::restore(IBStream& state) {
    component->setState(&state);
    // The component has read the stream to its end, and the controller needs the same state from
    // the beginning.
    state.seek(0, IBStream::kIBSeekSet, nullptr);
    return controller->setComponentState(&state) == kResultOk;
}

}  // namespace tovex::test

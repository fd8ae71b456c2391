// A host that uses nothing but the VST3 interfaces and X11: it serves the plug-in's events and timers, owns the
// windows, and notes the calls that it gets.
#pragma once

#include <public.sdk/source/vst/hosting/hostclasses.h>
// After the host's classes, since it undefines their macros.
#define JUCE_VST3HEADERS_INCLUDE_HEADERS_ONLY 1
#include <juce_core/juce_core.h>

#include <juce_audio_processors/format_types/juce_VST3Headers.h>

#include <X11/Xlib.h>
#include <X11/Xutil.h>
#undef Bool
#undef None
#undef Status

#include <atomic>
#include <functional>
#include <map>
#include <string>
#include <thread>
#include <vector>

namespace tovex::test {

using namespace Steinberg;

/// Part of the host, which lives on whether it is referenced or not. Only the thread of the host's windows may call it.
template <typename Interface>
class HostObject : public Interface {
public:
    virtual ~HostObject() = default;
    uint32 PLUGIN_API addRef() override { return 1; }
    uint32 PLUGIN_API release() override { return 1; }
    tresult PLUGIN_API queryInterface(const TUID wanted, void** object) override {
        const bool isThis = FUnknownPrivate::iidEqual(wanted, Interface::iid);
        *object = isThis ? static_cast<Interface*>(this) : nullptr;
        return isThis ? kResultOk : kNoInterface;
    }
    int callsFromOtherThreads() const noexcept { return foreignCalls; }

protected:
    void noteCall() {
        if (std::this_thread::get_id() != owner) ++foreignCalls;
    }

private:
    const std::thread::id owner = std::this_thread::get_id();
    std::atomic<int> foreignCalls{ 0 };
};

class EventLoop : public HostObject<Linux::IRunLoop> {
public:
    EventLoop();
    ~EventLoop() override;

    /// Serves the plug-in until the condition holds, or for half a minute, which no working window needs.
    bool runUntil(const std::function<bool()>& condition);
    /// The same, but the plug-in isn't told that the screen's server has sent it something.
    bool runUntilWithoutScreen(const std::function<bool()>& condition);
    void run(int milliseconds);
    bool isUnused() const noexcept { return descriptors.empty() && timers.empty(); }

    tresult PLUGIN_API registerEventHandler(Linux::IEventHandler* handler, Linux::FileDescriptor fd) override;
    tresult PLUGIN_API unregisterEventHandler(Linux::IEventHandler* handler) override;
    tresult PLUGIN_API registerTimer(Linux::ITimerHandler* handler, Linux::TimerInterval milliseconds) override;
    tresult PLUGIN_API unregisterTimer(Linux::ITimerHandler* handler) override;

    Display* const display;                   // null without a screen
    static std::vector<std::string> xErrors;  // each one would terminate most hosts

private:
    void serve();

    struct Descriptor {
        Linux::IEventHandler* handler;
        int fd;
        bool operator==(const Descriptor&) const = default;
    };
    struct Timer {
        Linux::ITimerHandler* handler;
        juce::int64 interval, dueMs;
    };
    bool servesScreen = true;
    std::vector<Descriptor> descriptors;
    std::vector<Timer> timers;
};

/// The host's window around a view.
class Frame : public HostObject<IPlugFrame> {
public:
    Frame(EventLoop& hostLoop, int top);
    ~Frame() override;
    tresult PLUGIN_API queryInterface(const TUID wanted, void** object) override;
    tresult PLUGIN_API resizeView(IPlugView* view, ViewRect* size) override;

    void resize(const ViewRect& size);
    void show(bool isShown);
    Window pluginWindow() const;  // 0 while there is none
    ViewRect pluginSize() const;  // of that window
    int countColours() const;     // of what is seen

    EventLoop& loop;
    const Window window;
};

/// What the plug-in reports about its controls.
class Controls : public HostObject<Vst::IComponentHandler> {
public:
    tresult PLUGIN_API beginEdit(Vst::ParamID id) override;
    tresult PLUGIN_API performEdit(Vst::ParamID id, Vst::ParamValue value) override;
    tresult PLUGIN_API endEdit(Vst::ParamID id) override;
    tresult PLUGIN_API restartComponent(int32 flags) override;
    int openGestures() const;

    int faults = 0;        // begun twice, ended without a beginning, or moved without either
    int valueReports = 0;  // that all controls may have moved

private:
    std::map<Vst::ParamID, bool> isOpen;
};

/// The plug-in's file. Must outlive its instances.
class PluginFile {
public:
    explicit PluginFile(const char* path);
    ~PluginFile();

    IPtr<IPluginFactory> factory;

private:
    void* const library;
};

/// What the host tells the plug-in about itself.
class Application : public Vst::HostApplication {
public:
    explicit Application(std::string hostName) : ownName(std::move(hostName)) {}
    tresult PLUGIN_API getName(Vst::String128 name) override;

private:
    const std::string ownName;
};

/// A plug-in whose two halves know each other only through the host, on a track that plays.
class Track {
public:
    Track(const PluginFile& file, EventLoop& hostLoop, std::string hostName = "Plain Host");
    ~Track();

    void makeView();           // perhaps long before there is a window
    void attach(int top = 0);  // the upper edge of the host's window
    void detach();
    /// As far as the view allows.
    void resize(int width, int height);
    void setScale(float factor);
    ViewRect size() const;

    std::vector<char> state() const;
    bool restore(const std::vector<char>& state);
    bool restore(IBStream& state);  // whether its controls have followed
    bool hasControlWithSteps() const;

    Controls controls;
    std::unique_ptr<Frame> frame;
    std::atomic<bool> hasSounded{ false };

private:
    void play();

    EventLoop& loop;
    Application application;
    IPtr<Vst::IComponent> component;
    IPtr<Vst::IEditController> controller;
    IPtr<IPlugView> view;
    std::vector<std::unique_ptr<HostObject<Vst::IConnectionPoint>>> wires;
    std::atomic<bool> isEnding{ false };
    std::thread audio;
};

}  // namespace tovex::test

// How JUCE's VST2 client deletes its window on Linux. While a name is being typed, it puts that off, and nobody serves
// the window any more. And if the plug-in is removed with its window open, the client's own thread takes over all
// messages too early: two threads then take the window apart.
#pragma once

#define JUCE_GUI_BASICS_INCLUDE_XHEADERS 1  // as in the client
#include <juce_gui_basics/juce_gui_basics.h>

#include <limits>
#include <optional>

/// The client finds none, and deletes the window at once. Here no modal loop ever runs that could still need it.
#define getCurrentlyModalComponent() getCurrentlyModalComponent(std::numeric_limits<int>::max())

#if JUCE_MAJOR_VERSION >= 8
namespace juce::detail {
class HostDrivenEventLoop;
}
using juce::detail::HostDrivenEventLoop;
#endif

/// The client has a variable of this name only where it deletes the window. The one that follows it here keeps the
/// messages on the host's thread until that is done.
#define svs(...)                                                            \
    svs(__VA_ARGS__);                                                       \
    std::optional<SharedResourcePointer<HostDrivenEventLoop>> untilDeleted; \
    if (editorComp != nullptr) untilDeleted.emplace()

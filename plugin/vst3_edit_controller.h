// Ardour restores a preset while it holds a lock, and takes the same lock when a plug-in reports new values. JUCE's
// VST3 client reports them from within setComponentState, and would hang Ardour. No report is needed: Ardour reads the
// values itself if the call succeeds, which JUCE 7 denies.
#pragma once

#define JUCE_VST3HEADERS_INCLUDE_HEADERS_ONLY 1
#include <juce_core/system/juce_TargetPlatform.h>

#include <juce_core/system/juce_CompilerWarnings.h>

#include <juce_audio_processors/format_types/juce_VST3Headers.h>

#include <algorithm>
#include <array>
#include <string_view>

/// JUCE's client looks here first and so inherits this EditController. All other names in `Vst` stay the usual ones.
namespace juce::Vst {
using namespace Steinberg::Vst;

class EditController : public Steinberg::Vst::EditController {
public:
    Steinberg::tresult PLUGIN_API setComponentState(Steinberg::IBStream*) override { return Steinberg::kResultOk; }

    /// The client uses it only for that report, and for a host's own menus, which Ardour doesn't have.
    IComponentHandler* getComponentHandler() const { return isArdour() ? nullptr : componentHandler; }

private:
    /// Or Mixbus and Mixbus32C, which are made from Ardour's source.
    bool isArdour() const {
        const Steinberg::FUnknownPtr<IHostApplication> host(hostContext);
        String128 name = {};
        return host != nullptr && host->getName(name) == Steinberg::kResultOk &&
               std::ranges::any_of(std::array<std::string_view, 2>{ "Ardour", "Mixbus" },
                                   [&name](const auto known) { return std::equal(known.begin(), known.end(), name); });
    }
};

}  // namespace juce::Vst

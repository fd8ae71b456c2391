// Ardour restores a preset while it holds a lock, and takes the same lock when a plug-in reports new values. JUCE's
// VST3 client reports them from within setComponentState, and would hang Ardour. No report is needed: Ardour reads the
// values itself if the call succeeds, which JUCE 7 denies.
#pragma once

#include "plugin/hosts/host_name.h"

#define JUCE_VST3HEADERS_INCLUDE_HEADERS_ONLY 1
#include <juce_core/system/juce_TargetPlatform.h>

#include <juce_core/system/juce_CompilerWarnings.h>

#include <juce_audio_processors/format_types/juce_VST3Headers.h>

#include <algorithm>
#include <string>

/// JUCE's client looks here first and so inherits this EditController. All other names in `Vst` stay the usual ones.
namespace juce::Vst {
using namespace Steinberg::Vst;

class EditController : public Steinberg::Vst::EditController {
public:
    Steinberg::tresult PLUGIN_API setComponentState(Steinberg::IBStream*) override { return Steinberg::kResultOk; }

    /// Qtractor cuts the positions of controls with steps, which lie between 0 and 1, down to whole numbers.
    Steinberg::tresult PLUGIN_API getParameterInfo(Steinberg::int32 index, ParameterInfo& info) override {
        const auto result = Steinberg::Vst::EditController::getParameterInfo(index, info);
        if (info.stepCount > 1 && tovex::isQtractor(hostName())) info.stepCount = 0;
        return result;
    }

    /// The client uses it only for that report, and for a host's own menus, which Ardour doesn't have.
    IComponentHandler* getComponentHandler() const { return tovex::isArdour(hostName()) ? nullptr : componentHandler; }

private:
    std::string hostName() const {
        const Steinberg::FUnknownPtr<IHostApplication> host(hostContext);
        String128 name = {};
        if (host == nullptr || host->getName(name) != Steinberg::kResultOk) return {};
        return { std::begin(name), std::ranges::find(name, 0) };
    }
};

}  // namespace juce::Vst

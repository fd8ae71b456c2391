#include "plugin/plugin_processor.h"

// The plug-in clients of all formats make their instances here.
juce::AudioProcessor* JUCE_CALLTYPE createPluginFilter() {
    return new tovex::KELOAudioProcessor();
}

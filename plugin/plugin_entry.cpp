#include "plugin/plugin_processor.h"

// JUCE's client for each plug-in format creates its instances here.
juce::AudioProcessor* JUCE_CALLTYPE createPluginFilter() {
    return new tovex::KELOAudioProcessor();
}

#include "plugin/plugin_processor.h"

#include "resources/embedded.h"

namespace tovex {

KELOAudioProcessor::KELOAudioProcessor()
    : AudioProcessor(BusesProperties()
                         .withInput("Input", juce::AudioChannelSet::stereo(), true)
                         .withOutput("Output", juce::AudioChannelSet::stereo(), true)) {
    fx_chain.prepareToPlay(44100.0, 0);
    fx_chain.load_XML_KELO_FX(embedded::structure()->getFirstChildElement());
    fx_chain.Rebuild_FX_and_send_to_GUI(false);
    fx_chain.HOST_PARAM_create_vector();
    for (const auto& parameter : fx_chain.HOST_PARAMS) addParameter(parameter->unclaimed.release());
}

void KELOAudioProcessor::prepareToPlay(double sampleRate, int blockSize) { fx_chain.prepareToPlay(sampleRate, blockSize); }

bool KELOAudioProcessor::isBusesLayoutSupported(const BusesLayout& layouts) const {
    const auto in = layouts.getMainInputChannelSet(), out = layouts.getMainOutputChannelSet();
    const auto mono = juce::AudioChannelSet::mono(), stereo = juce::AudioChannelSet::stereo();
    return (in == mono && (out == mono || out == stereo)) || (in == stereo && out == stereo);
}

void KELOAudioProcessor::processBlock(juce::AudioBuffer<float>& buffer, juce::MidiBuffer& midi) {
    const FlushToZero flushing;
    if (getTotalNumInputChannels() == 1 && getTotalNumOutputChannels() == 2)
        buffer.copyFrom(1, 0, buffer, 0, 0, buffer.getNumSamples());
    TransportInfo info;
    if (auto* const playHead = getPlayHead())
        if (const auto position = playHead->getPosition()) {
            info.bpm = tempo.usable(position->getBpm().orFallback(0.0));
            info.ppq = position->getPpqPosition().orFallback(0.0);
            info.seconds = position->getTimeInSeconds().orFallback(0.0);
            info.isPlaying = position->getIsPlaying();
        }
    fx_chain.HOST_PARAM_update_from_host(false, info.isPlaying);
    for (int start = 0; start < buffer.getNumSamples(); start += maxSliceSamples) {
        float dryLeft[maxSliceSamples], dryRight[maxSliceSamples];
        int triggers[67] = {};
        SliceAudio slice;
        slice.n = std::min(maxSliceSamples, buffer.getNumSamples() - start);
        slice.slice_start = start;
        slice.left = buffer.getWritePointer(0, start);
        slice.right = buffer.getWritePointer(buffer.getNumChannels() > 1 ? 1 : 0, start);
        std::copy_n(slice.left, slice.n, dryLeft);
        std::copy_n(slice.right, slice.n, dryRight);
        slice.dry_left = dryLeft;
        slice.dry_right = dryRight;
        slice.grid_trigger_record = triggers;
        slice.info = &info;
        slice.transport_sync = &TransportSyncFlag;
        slice.sync_offset = &sync_offset;
        slice.midi = &midi;
        fx_chain.process(slice, false, 0.5f);
        info.ppq += slice.n / getSampleRate() * info.bpm / 60.0;
        info.seconds += slice.n / getSampleRate();
    }
}

juce::AudioProcessorEditor* KELOAudioProcessor::createEditor() { return new juce::GenericAudioProcessorEditor(*this); }

}  // namespace tovex

// What the host talks to: buses, blocks, state.
#pragma once

#include "engine/chain/engine_fx_chain.h"

#include <juce_audio_processors/juce_audio_processors.h>

namespace tovex {

class KELOAudioProcessor : public juce::AudioProcessor {
public:
    KELOAudioProcessor();

    const juce::String getName() const override { return "ZARN Tovex"; }
    bool acceptsMidi() const override { return true; }
    bool producesMidi() const override { return true; }
    bool isMidiEffect() const override { return false; }
    double getTailLengthSeconds() const override { return 0.0; }

    bool isBusesLayoutSupported(const BusesLayout& layouts) const override;
    void prepareToPlay(double sampleRate, int blockSize) override;
    void releaseResources() override {}
    void processBlock(juce::AudioBuffer<float>& buffer, juce::MidiBuffer& midi) override;

    bool hasEditor() const override { return true; }
    juce::AudioProcessorEditor* createEditor() override;

    int getNumPrograms() override { return 1; }
    int getCurrentProgram() override { return 0; }
    void setCurrentProgram(int) override {}
    const juce::String getProgramName(int) override { return {}; }
    void changeProgramName(int, const juce::String&) override {}

    void getStateInformation(juce::MemoryBlock&) override {}
    void setStateInformation(const void*, int) override {}

    Engine_FX_Chain& chain() noexcept { return fx_chain; }

private:
    fast_Bezier bezier_table;
    Engine_FX_Chain fx_chain { &bezier_table };
    TempoMemory tempo;
    bool TransportSyncFlag = false;
    float sync_offset = 0.5f;
};

}  // namespace tovex

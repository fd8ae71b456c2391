// Wraps a VST2 plug-in as a processor, so that the code that plays the VST3 can play it, too.
#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

#include <memory>

namespace tovex {

class Vst2Plugin : public juce::AudioProcessor {
public:
    static std::unique_ptr<juce::AudioProcessor> open(const juce::File& file, juce::String& error);
    ~Vst2Plugin() override;

    const juce::String getName() const override { return name; }
    void prepareToPlay(double sampleRate, int largestBlock) override;
    void releaseResources() override;
    void processBlock(juce::AudioBuffer<float>& buffer, juce::MidiBuffer& midi) override;
    void getStateInformation(juce::MemoryBlock& state) override;
    void setStateInformation(const void* data, int size) override;

    bool acceptsMidi() const override { return true; }
    bool producesMidi() const override { return true; }
    double getTailLengthSeconds() const override { return 0.0; }
    bool hasEditor() const override;
    juce::AudioProcessorEditor* createEditor() override;
    int getNumPrograms() override { return 1; }
    int getCurrentProgram() override { return 0; }
    void setCurrentProgram(int) override {}
    const juce::String getProgramName(int) override { return {}; }
    void changeProgramName(int, const juce::String&) override {}

private:
    struct Library;  // keeps the plug-in's own types out of this header
    explicit Vst2Plugin(std::unique_ptr<Library> opened);

    std::unique_ptr<Library> library;
    juce::String name;
};

}  // namespace tovex

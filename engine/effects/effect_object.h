// What sounds in a slot. Each effect reads its own parameters and processes one slice of at most 64 samples in place;
// the slot knows nothing else about it.
#pragma once

#include "engine/dsp/toolbox/numeric.h"
#include "engine/dsp/toolbox/slice_memory.h"
#include "engine/dsp/toolbox/transport.h"

#include <algorithm>
#include <vector>

namespace juce {
class MidiBuffer;
}

namespace tovex {

class SG;
struct WTS_Structure;

inline constexpr int maxSliceSamples = 64;

/// One parameter over a slice: sample i is v[i * per_sample]. With per_sample 0 the one value applies to the whole
/// slice, with 1 there are n + 1 values: the last one already belongs to the next slice, so that a reader can tell a
/// continuing curve from a control that was moved between two slices.
struct ParamPair {
    const float* v = nullptr;
    int per_sample = 0;
    float resting = 0.0f;  // `v` may point here: then the value needs no memory of its own

    float at(int sample) const noexcept { return v[sample * per_sample]; }
    /// The control rests at this value for the whole slice.
    bool restsAt(float value) const noexcept { return per_sample == 0 && v[0] == value; }
};

/// The parameters of one slot for one slice, in the order of its type's descriptors. All values run 0..1.
class SlotInputs {
public:
    /// `firstValues`: those of the whole slice, when this is the rest of one. Otherwise null.
    SlotInputs(const ParamPair* parameterPairs, SG* const* sources, int parameterCount,
               const float* firstValues = nullptr) noexcept
        : pairs(parameterPairs), sourceGenerators(sources), earlier(firstValues), count(parameterCount) {}

    int size() const noexcept { return count; }
    const ParamPair& pair(int i) const noexcept { return pairs[i]; }
    /// What applies to the whole slice, where a control isn't followed from sample to sample.
    float first(int i) const noexcept { return earlier != nullptr ? earlier[i] : pairs[i].v[0]; }
    const float* firstValues() const noexcept { return earlier; }
    bool on(int i) const noexcept { return first(i) > 0.5f; }
    int choice(int i, int steps) const noexcept { return quantize_01(first(i), steps); }
    /// The generator that feeds the parameter's main input, or null.
    SG* source_sg(int i) const noexcept { return sourceGenerators != nullptr ? sourceGenerators[i] : nullptr; }

private:
    const ParamPair* pairs;
    SG* const* sourceGenerators;
    const float* earlier;
    int count;
};

/// A copy of a slice's two channels.
struct StereoCopy {
    float left[maxSliceSamples], right[maxSliceSamples];

    void take(const float* newLeft, const float* newRight, int n) noexcept {
        std::copy_n(newLeft, n, left);
        std::copy_n(newRight, n, right);
    }
};

/// Two gains over a slice, each with the first value of the next one.
struct DryWetValues {
    float dry[maxSliceSamples + 1], wet[maxSliceSamples + 1];
};

/// One slice of sound and everything that accompanies it. Chain, slot and effect share this record. [audio]
struct SliceAudio {
    float *left = nullptr, *right = nullptr;          // processed in place
    float *ch3 = nullptr, *ch4 = nullptr;             // the host's channels 3 and 4, null when it has none
    float *dry_left = nullptr, *dry_right = nullptr;  // the plug-in's own input, null while the chain is stopped
    int* grid_trigger_record = nullptr;               // [67] trigger bits per sample, [66] the slice's division mask
    const TransportInfo* info = nullptr;              // position at the slice's first sample
    bool* transport_sync = nullptr;                   // Volume writes: follow the host's transport
    float* sync_offset = nullptr;                     // Volume writes: shift of the transport, 0.5 = none
    std::vector<WTS_Structure*>* trails = nullptr;
    juce::MidiBuffer* midi = nullptr;     // what arrived with the whole block
    juce::MidiBuffer* midiOut = nullptr;  // the host's own buffer. New events stay within the slice
    int slice_start = 0;                  // of this slice within the host's block
    int n = 0;                            // 1..64
    // In a bounce a slice can begin in one block of the host and end in a later one. It must sound as if it were whole,
    // so what is decided once per slice is decided in its first part.
    int pending = 0;                // samples that later parts will bring
    bool isContinued = false;       // not the first part
    bool isAfterGap = false;        // what the host sent before it didn't pass through here
    bool compute_waveforms = true;  // the editor's preference: effects may skip their displays
    bool isChecked = false;         // left and right hold nothing that isn't sound, such as NaN
    bool isUntouched = false;       // the effect has left them as they were

    // What a slot needs only until it has processed the slice. Lying here, it is always in the cache; with a hundred
    // instances, memory of each effect's own would have left it by the next slice.
    StereoCopy input;
    DryWetValues mix;
};

class EffectObject : public InSliceMemory {
public:
    virtual ~EffectObject() = default;

    /// Takes all memory that the effect will ever need at this rate. Never on the audio thread.
    virtual void set_Samplerate(double newSampleRate) = 0;
    /// Forgets the sound that is still inside: tails, delay lines, captures. [audio]
    virtual void Clear_Buffers() noexcept = 0;
    /// The next slice sounds as in a new effect: a song begins, or there was a sample that wasn't finite. Only what the
    /// player has recorded or frozen stays. [audio]
    virtual void reinitialise() noexcept = 0;
    /// False when the slot passes its input unchanged and nothing needs its parameters.
    virtual bool is_active() const noexcept = 0;
    /// True when the effect wants its modulation computed ahead of the sound.
    virtual bool wants_read_ahead() const noexcept { return false; }
    /// Makes the effect send its display values again, after an editor has opened.
    virtual void refresh_display() noexcept {}

    virtual void process(SliceAudio& audio, const SlotInputs& inputs) noexcept = 0;
};

/// The on/off fade that effects share: 200 samples from one end to the other, silent ends included.
/// An effect is active while its level is above 1e-6.
struct OnOffFade {
    static constexpr float stepPerSample = 0.005f, audibleLevel = 1e-6f;
    float fade_level = 0.0f;

    bool isAudible() const noexcept { return fade_level > audibleLevel; }
    float next(bool isOn) noexcept {
        return fade_level =
                   isOn ? std::min(1.0f, fade_level + stepPerSample) : std::max(0.0f, fade_level - stepPerSample);
    }
};

}  // namespace tovex

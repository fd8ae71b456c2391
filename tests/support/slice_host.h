// What a player of slices passes to an effect besides its controls: the song's position, triggers, and room for its
// results.
#pragma once

#include "engine/effects/effect_object.h"

#include <juce_audio_basics/juce_audio_basics.h>

#include <algorithm>

namespace tovex::test {

class SliceHost {
public:
    TransportInfo transport;
    int triggers[67] = {};
    bool transportSync = false;
    float syncOffset = 0.5f;
    juce::MidiBuffer midi;

protected:
    float dry[2][maxSliceSamples];  // the plug-in's own input, as an effect has left it

    /// A slice to be processed in place. The plug-in's own input is the effect's input.
    SliceAudio slice(float* left, float* right, int n) noexcept {
        std::copy_n(left, n, dry[0]);
        std::copy_n(right, n, dry[1]);
        SliceAudio audio;
        audio.left = left;
        audio.right = right;
        audio.dry_left = dry[0];
        audio.dry_right = dry[1];
        audio.grid_trigger_record = triggers;
        audio.info = &transport;
        audio.transport_sync = &transportSync;
        audio.sync_offset = &syncOffset;
        audio.midi = audio.midiOut = &midi;
        audio.n = n;
        return audio;
    }
};

}  // namespace tovex::test

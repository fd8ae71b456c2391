// A small chain: slots of chosen types, and generators that a test connects by itself.
#pragma once

#include "engine/chain/engine_fx_chain.h"
#include "engine/effects/engine_fx.h"
#include "engine/shapes/sg_looks.h"
#include "tests/support/temporary_home.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <cstdio>
#include <initializer_list>

namespace tovex::test {

// Holds the chain together with what it borrows by pointer: the curves, the pool, and the buffers
// and transport of a slice. It must therefore stay in place while the chain is in use.
struct SmallChain {
    // The position in the list becomes the slot: { 1, 6 } puts type 1 in slot 0 and type 6 in slot
    // 1. An empty list creates no slots.
    explicit SmallChain(std::initializer_list<int> effectTypes = { volumeType }) {
        for (const int type : effectTypes) {
            juce::XmlElement element("FX");
            element.setAttribute("ID_FX", static_cast<int>(chain.FX_CHAIN.size()));
            element.setAttribute("ID_SG", type);
            chain.FX_CHAIN.push_back(std::make_unique<Engine_FX>(&element, 48000.0, 0, false));
        }
        chain.prepareToPlay(48000.0, 0);
        chain.usePool(&pool);
    }

    /// A control that the host sees, unless its host index is -1. It feeds a parameter of slot 0.
    SG& addControl(int level, int index, const char* label, int hostIndex, int parameter = 0) {
        SG& generator = add(level, index, label);
        generator.settings.SG_VPG[KELO_VPG_VST] = hostIndex;
        generator.settings.SG_IS_CONNECTED_TO_MASTER = true;
        // Level -1 stands for effect parameters, followed by slot and parameter: { 0, -1, 0, 2 }
        // is the third parameter of slot 0.
        feed(generator, SG_ID{ 0, -1, 0, parameter });
        return generator;
    }

    SG& add(int level, int index, const char* label = "") {
        SG& generator = *chain.SGCHAIN.emplace_back(std::make_unique<SG>());
        // Assigning through the base class sets the address alone and leaves the other settings at
        // their initial values.
        static_cast<SG_ID&>(generator.settings) = { 0, level, 0, index };
        generator.settings.SG_MODE = SgMode::follow;
        std::snprintf(generator.looks->SG_FINAL_LABEL, sizeof generator.looks->SG_FINAL_LABEL, "%s", label);
        return generator;
    }

    // The target remembers its source, so one source can feed several targets, but a second call
    // for the same target replaces the first. The target must already be in the chain.
    void feed(const SG& source, const SG_ID& target) {
        SG_Settings& settings = chain.get_SG(target)->settings;
        settings.CONNECTED_TO_PARENT_LV = source.settings.ID_LV;
        settings.CONNECTED_TO_PARENT_SG = source.settings.ID_SG;
    }
    static void feedSlot(const SG& source, SG& target, int slot) {
        target.settings.SGC_P[static_cast<std::size_t>(slot)] = source.settings.ID_SG;
    }

    SG& parameter(int slot, int index) {
        return *chain.FX_CHAIN[static_cast<std::size_t>(slot)]->params[static_cast<std::size_t>(index)];
    }

    /// One slice of the same value on both sides.
    void play(int samples = 64, float input = 0.5f, int start = 0, bool stopped = false) {
        // At most 64 samples fit into the buffers.
        std::fill_n(left, samples, input);
        std::fill_n(right, samples, input);
        std::fill_n(triggers, 67, 0);
        playWhatIsThere(samples, start, stopped);
    }
    /// One slice of the sound and the triggers that are already in the buffers.
    void playWhatIsThere(int samples = 64, int start = 0, bool stopped = false) {
        audio = {};
        audio.left = left, audio.right = right, audio.dry_left = dry, audio.dry_right = dry;
        audio.grid_trigger_record = triggers, audio.info = &transport;
        audio.transport_sync = &transportSync, audio.sync_offset = &syncOffset, audio.trails = &trails;
        audio.midi = &midi, audio.slice_start = start, audio.n = samples;
        chain.process(audio, stopped, 0.0f);
        // The clock moves on after the slice, even if stopped is set, so the next call continues
        // without a gap. At 120 bpm, 64 samples are 64 / 48000 * 120 / 60 = 0.00267 quarter notes.
        transport.samples += samples;
        transport.seconds += samples / 48000.0;
        transport.ppq += samples / 48000.0 * transport.bpm / 60.0;
    }

    std::vector<CommandRecord> reports() {
        std::vector<CommandRecord> all;
        chain.COMMAND_get_ENGINE_POST_To_GUI(all);
        return all;
    }
    template <CommandMessage Message>
    std::vector<Message> reports() {
        // Keeps one kind of message, in the order the chain hands them over; as() yields null for
        // the other kinds.
        std::vector<Message> wanted;
        for (const CommandRecord& record : reports())
            if (const auto* const message = record->as<Message>()) wanted.push_back(*message);
        return wanted;
    }

    static constexpr int filterType = 1, volumeType = 6;
    // The curves and the pool come before chain, so they exist when it takes their addresses and
    // are destroyed after it.
    fast_Bezier curves;
    CommandPool pool{ 200 };
    Engine_FX_Chain chain{ &curves };
    juce::MidiBuffer midi;
    TransportInfo transport{ .isPlaying = true };
    bool transportSync = false;
    float syncOffset = 0.5f, left[64] = {}, right[64] = {}, dry[64] = {};
    int triggers[67] = {};
    std::vector<WTS_Structure*> trails;
    SliceAudio audio;
};

}  // namespace tovex::test

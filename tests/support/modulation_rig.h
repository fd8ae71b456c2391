// Generators, the tree of their nodes, and a host that plays: what tests and benchmarks of the modulation need.
#pragma once

#include "engine/shapes/modulation_tree.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

namespace tovex {

// Owns generators and parameters, links them into a modulation tree and drives that slice by slice
// under a simulated transport. The add methods come first, and the feed methods connect what they
// returned by ids. Then build() makes the tree, which has to exist before root, node, runSlice or
// play is called. What is added later is unknown to the tree until the next build(). play cuts
// time into slices and moves the song on, while runSlice decides what the tree has to prepare and
// then processes it.
class ModulationRig {
public:
    // Refers to the rig's own trigger array and song, which the next slice changes: a visitor has
    // to copy what it wants to keep.
    struct Slice {
        int n;
        const std::array<int, 67>& triggers;
        const TransportInfo& info;
    };

    /// A modulation generator with a plain diagonal as its shape.
    SG& add(int level, int index, int mode = SgMode::follow) {
        // Each generator has its own heap block, so the returned reference stays valid when the
        // vector grows.
        SG& generator = *generators.emplace_back(std::make_unique<SG>());
        generator.settings.ID_LV = level;
        generator.settings.ID_SG = index;
        generator.settings.SG_MODE = mode;
        return generator;
    }
    /// A bar-synced LFO; the steps of `rate` are those of mult_values, 7 = one bar.
    SG& addLfo(int level, int index, int rate = 7) {
        SG& lfo = add(level, index, SgMode::lfo);
        // The slot is normalised over 24 steps: the default 7 becomes 7 / 24, about 0.29.
        setSlot(lfo, InputSlot::rate, static_cast<float>(rate) / 24.0f);
        setSlot(lfo, InputSlot::sync, 2.0f / 9.0f);
        return lfo;
    }
    /// A parameter of effect slot `effect`, moved by `source` unless that is null.
    SG& addParameter(const SG* source, int effect = 0) {
        SG& parameter = *parameters.emplace_back(std::make_unique<SG>());
        parameter.settings.ID_LV = -1;
        parameter.settings.ID_FX = effect;
        // Counted over the parameters of all effects together: the first gets 0, the second 1,
        // even if it belongs to another effect.
        parameter.settings.ID_SG = static_cast<int>(parameters.size()) - 1;
        parameter.settings.SG_MODE = SgMode::follow;
        if (source != nullptr) feed(parameter, *source);
        return parameter;
    }
    // Copies the source's ids as they are now, so changing them afterwards breaks the connection.
    static void feed(SG& reader, const SG& source) {
        reader.settings.CONNECTED_TO_PARENT_LV = source.settings.ID_LV;
        reader.settings.CONNECTED_TO_PARENT_SG = source.settings.ID_SG;
    }
    static void feedSlot(SG& reader, int slot, const SG& sourceOfSameLevel) {
        // Only the index is stored, without a level, hence the source has to be on the reader's
        // level.
        reader.settings.SGC_P[slot] = sourceOfSameLevel.settings.ID_SG;
    }
    static void setSlot(SG& generator, int slot, float value) {
        SG_Settings& s = generator.settings;
        const auto i = static_cast<std::size_t>(slot);
        s.SGC_GUI_CURRENT_IN[i] = s.SGC_GUI_CURRENT_OUT[i] = s.SGC_GUI_FOLLOW_OUT[i] = value;
    }
    static void setShape(SG& generator, std::vector<KELO_SHAPE_SEGMENT_Store> segments) {
        // Leaves exactly one shape, however many there were.
        generator.SG_LFO_SHAPE.resize(1);
        generator.SG_LFO_SHAPE[0].segments = std::move(segments);
        generator.Update_Morph();
    }
    void turn(SG& generator, float value) {
        generator.settings.SG_GUI_POS_CURRENT_IN = value;
        // Stays set until the next runSlice has passed it to the tree.
        forced = true;
    }

    void build() {
        // Replaces a tree from an earlier build(), so references from root() and node() end here.
        tree.emplace(&curves);
        for (auto& parameter : parameters) tree->addRoot(parameter.get());
        tree->link(generators, std::array<int, 512>{}, edited);
        forced = true;
        // The first restart falls on the next slice, since the countdown starts at 0. The other
        // three follow about 17 ms apart: 816 samples at 48 kHz, which slices of 64 reach with the
        // 13th.
        restarts = 4;
        untilRestart = 0;
    }
    const SG_Processor& root(std::size_t index) const { return *tree->SG_PROC_ROOTS[index]; }
    const SG_Processor& node(const SG& generator) const {
        // The generator has to be in the chain, as the result of the search is dereferenced.
        return **std::find_if(tree->SG_PROC_CHAIN.begin(), tree->SG_PROC_CHAIN.end(),
                              [&](const auto& each) { return each->sg == &generator; });
    }

    /// Plays blocks of `blockSize` in slices of at most 64, as the plug-in does, and calls `visit` for each slice.
    template <typename Visit>
    void play(int samples, int blockSize, Visit&& visit) {
        const double start = song.ppq;
        for (int played = 0; played < samples;) {
            const int blockEnd = std::min(played + blockSize, samples);
            while (played < blockEnd) {
                // Slices don't cross the end of a block: a block of 100 gives 64 and 36.
                const int n = std::min(64, blockEnd - played);
                runSlice(n);
                visit(Slice{ n, triggers, song });
                played += n;
                // Worked out from the start, so that rounding errors don't add up: 24000 samples
                // at 120 bpm and 48 kHz are one quarter note. The tempo therefore has to stay the
                // same during one call.
                if (song.isPlaying) song.ppq = start + played * song.bpm / (60.0 * sampleRate);
            }
        }
    }
    void play(int samples, int blockSize = 64) {
        play(samples, blockSize, [](const Slice&) {});
    }

    // At most 64 samples, the length of left and right. Doesn't move the song; play does that.
    void runSlice(int n) noexcept {
        const double bar = song.barSeconds();
        const bool tempoChanged = bar != lastBar || song.numerator != lastNumerator;
        // The countdown runs only while restarts are left.
        const bool restart = restarts > 0 && (untilRestart -= n) <= 0;
        if (restart) {
            --restarts;
            untilRestart = static_cast<int>(0.017 * sampleRate);
        }
        // Includes the first slice, as the count starts at 0. Later every 500th is prepared even
        // if nothing has changed, about every 0.67 s with slices of 64 at 48 kHz.
        if (tempoChanged || forced || restart || slices % 500 == 0)
            tree->prepare({ .forced = forced,
                            .tempo_changed = tempoChanged,
                            .restart = restart,
                            .sample_rate = sampleRate,
                            .bar_seconds = bar,
                            .active_effects = &activeEffects });
        triggers.fill(0);
        tree->process({ .info = &song,
                        .left = left,
                        .right = right,
                        .triggers = triggers.data(),
                        .n = n,
                        .editor = &editor,
                        .forced = forced,
                        .bar_seconds = bar,
                        .tempo_changed = tempoChanged,
                        .gate = &gate,
                        .transport_sync = followsHost,
                        .note_value = 0.5f });
        // Only now, as prepare and process both have to see it.
        forced = false;
        lastBar = bar;
        lastNumerator = song.numerator;
        ++slices;
    }

    double sampleRate = 48000.0;
    TransportInfo song{ .isPlaying = true };
    bool followsHost = true;
    std::int64_t gate = -1;
    float left[64] = {}, right[64] = {};
    SliceVector<bool> activeEffects{ true };
    SG_ID edited{ -1, -1, -1, -1 };
    SG_EDITOR_SGC_FOR_GUI_UPDATE editor;
    std::vector<std::unique_ptr<SG>> generators, parameters;
    // Declared after the generators and parameters it points to, so that it is destroyed before
    // them.
    std::optional<ModulationTree> tree;
    bool forced = true;

private:
    fast_Bezier curves;
    std::array<int, 67> triggers{};
    double lastBar = 0.0;
    int lastNumerator = 0, slices = 0, restarts = 0, untilRestart = 0;
};

}  // namespace tovex

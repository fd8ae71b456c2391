// Plays a stored cycle at any pitch without aliasing: a copy at half the rate for every octave, a long interpolation
// filter on the copy that fits, and a short fade where the pitch leaves it.
#pragma once

#include <array>
#include <vector>

#include "engine/dsp/halfband.h"
#include "engine/dsp/interpolators.h"

namespace kqv::dsp::resampler {

using toolbox::FixedPoint;

/// An interpolation filter for 64 positions between two samples, and the differences from each position to the next.
template <int taps>
class InterpFlt {
public:
    static constexpr int phaseCount = 64;

    /// `impulse` holds taps x 64 values around its centre.
    explicit InterpFlt(const std::vector<double>& impulse);
    /// The signal at `position`. Reads taps / 2 - 1 samples before it and taps / 2 after it.
    float interpolate(const float* signal, FixedPoint position) const noexcept;

private:
    struct Phase {
        std::array<Float4, taps / 4> coefs, slopes;
    };
    std::array<Phase, phaseCount> phases;
};

/// The filters that all voices share. Read-only once it is built.
struct InterpPack {
    InterpPack();
    InterpFlt<24> atOutputRate;
    InterpFlt<12> atDoubleRate;
};

/// Half-band low-pass for the copies: its centre value, then one side.
extern const std::array<double, 41> mipMapImpulse;

/// One cycle, endlessly repeated, and its copies at 1/2, 1/4 ... of the rate. Read-only once it is filled; any number
/// of voices can share it.
class MipMapFlt {
public:
    /// The margins hold what an interpolator reads before the first and after the last sample.
    void init_sample(int len = 1024, int add_len_pre = 80, int add_len_post = 80, int nbr_tables = 12,
                     const double* imp = mipMapImpulse.data(), int nbr_taps = 41);
    /// Appends to the cycle. Once it is complete, the copies are made.
    void fill_sample(const float* data, int nbr_spl);

    int get_nbr_tables() const noexcept { return static_cast<int>(levels.size()); }
    /// How often the cycle can be halved.
    int highestOctave() const noexcept;
    int get_len(int level) const noexcept { return levels[static_cast<std::size_t>(level)].length; }
    /// The first sample of the cycle; the margins lie around it.
    const float* get_table(int level) const noexcept {
        return levels[static_cast<std::size_t>(level)].samples.data() + marginBefore;
    }

private:
    struct Level {
        std::vector<float> samples;
        int length;
    };
    void check_sample_and_build_mip_map();

    std::vector<double> impulse;
    std::vector<Level> levels;
    int marginBefore = 0, filled = 0;
};

/// Halves the sample rate. In a pair of input samples the first is the earlier one.
class Downsampler2Flt {
public:
    Downsampler2Flt();
    void clear_buffers() noexcept { lanes.clear_buffers(); }
    /// `src` holds 2 x nbr_spl samples at twice their final level.
    void downsample_block(float* dst, const float* src, int nbr_spl) noexcept;

private:
    iir::HalfbandLanes<7> lanes;
};

/// One voice. It takes no memory after its construction.
class ResamplerFlt {
public:
    /// Both outlive the voice. The cycle must be complete.
    void set_sample(const MipMapFlt& mipMap) noexcept;
    void set_interp(const InterpPack& pack) noexcept { filters = &pack; }
    /// Octaves in steps of 1/65536; 0 plays one stored sample per output sample. Limited to -30 .. highestOctave() + 1:
    /// 11 for a cycle of 1024 samples, which then lasts half an output sample.
    void set_pitch(int pitch) noexcept { wantedPitch = pitch; }
    /// Place in the stored cycle, in samples, wrapped into it.
    void set_playback_pos(FixedPoint position) noexcept;
    /// Silences what is still in the filters and ends a fade. Pitch and place stay.
    void clear_buffers() noexcept;
    void interpolate_block(float* dst, int nbr_spl) noexcept;

private:
    struct Voice {
        FixedPoint position, step;  // in samples of its level
        const float* table = nullptr;
        int level = 0, length = 0;
        bool doubleRate = false;  // it makes two samples for each output sample
    };
    static constexpr int maxBlock = 128, fadeLength = 64;

    Voice voiceFor(int pitch) const noexcept;
    void applyPitch(bool fade) noexcept;
    void add(Voice& voice, float gain, float gainStep, int nbr_spl) noexcept;

    const MipMapFlt* sample = nullptr;
    const InterpPack* filters = nullptr;
    int wantedPitch = 0, playedPitch = 0;
    Voice current, previous;
    int fadePosition = fadeLength;  // up to fadeLength, where no fade runs
    std::array<float, std::size_t{ 2 } * maxBlock> work{};
    Downsampler2Flt downsampler;
};

}  // namespace kqv::dsp::resampler

// Detects where sounds begin and end, by their level or by how their spectrum changes.
#pragma once

#include <array>
#include <complex>
#include <memory>

namespace juce::dsp {
class FFT;
}

namespace tovex {

class OnsetDetector {
public:
    static constexpr int frames = 256;  // analysed at once

    struct Settings {
        float gate = 0.1f, trigger = 0.2f, decay = 0.5f;  // 0..1; the trigger lies at the gate or above
        bool hearsSpectrum = false, isStereo = true;
    };
    struct Onset {
        int frame;          // the first one above the threshold, or 0
        float left, right;  // envelopes, 0..1
        float threshold;
    };

    OnsetDetector();
    ~OnsetDetector();

    void clear() noexcept { left = right = 0.0f; }
    /// In mono the sound begins where it crosses 0: that frame becomes 0 on both sides.
    Onset listen(float* leftFrames, float* rightFrames, const Settings& settings) noexcept;

private:
    static constexpr int size = 128, bins = size / 2, transforms = 16;
    using Bin = std::complex<float>;
    using Spectrum = std::array<Bin, bins>;

    std::array<float, transforms - 1> changes(const float* leftFrames, const float* rightFrames) noexcept;
    void transform(const float* mono, Spectrum& spectrum) noexcept;

    std::unique_ptr<juce::dsp::FFT> halfTransform;  // an even and an odd sample make one complex value
    Spectrum turns;                                 // of the odd samples against the even ones
    float left = 0.0f, right = 0.0f;
};

}  // namespace tovex

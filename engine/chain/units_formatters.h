// Texts for one kind of value each. They append to the string they get and know nothing of units or parameters.
#pragma once

#include <juce_core/juce_core.h>

#include <charconv>
#include <cstddef>
#include <cstring>
#include <initializer_list>
#include <string_view>
#ifdef __APPLE__
#include <xlocale.h>
#endif

namespace tovex {

/// A text built on the stack, so that the caller's string is the only memory taken. Labels are also made on the audio
/// thread: they use neither streams, which allocate, nor the translation table, which takes a lock.
class Label {
public:
    Label& text(std::string_view utf8) noexcept {
        const std::size_t count = std::min(utf8.size(), static_cast<std::size_t>(bytes + sizeof(bytes) - end));
        std::memcpy(end, utf8.data(), count);
        end += count;
        return *this;
    }
    /// Exactly `decimals` digits after the point, rounded to the nearest.
    Label& fixed(float value, int decimals) noexcept { return fraction("%.*f", decimals, value); }
    /// Up to six significant digits and no point for a whole number.
    Label& plain(float value) noexcept { return fraction("%.*g", 6, value); }
    Label& whole(int value) noexcept { return written(std::to_chars(end, bytes + sizeof(bytes), value)); }

    void appendTo(juce::String& out) const {
        out.appendCharPointer(juce::CharPointer_UTF8(bytes), juce::CharPointer_UTF8(end));
    }

private:
    Label& fraction(const char* format, int digits, float value) noexcept {
#ifdef __APPLE__  // std::to_chars writes fractions from macOS 13.4 on
        const auto room = bytes + sizeof(bytes) - end;
        const int length = snprintf_l(end, static_cast<std::size_t>(room), nullptr, format, digits, double{ value });
        if (length > 0 && length < room) end += length;
        return *this;
#else
        const auto style = format[3] == 'f' ? std::chars_format::fixed : std::chars_format::general;
        return written(std::to_chars(end, bytes + sizeof(bytes), double{ value }, style, digits));
#endif
    }
    Label& written(std::to_chars_result result) noexcept {
        if (result.ec == std::errc()) end = result.ptr;
        return *this;
    }

    char bytes[160];  // two numbers of the largest size, 3.4e38 written out, and their units
    char* end = bytes;
};

// Times in seconds, gains as plain factors, everything else a position 0..1.
void UNIT_getString_Time_Second_or_MS(juce::String& out, float seconds);
void UNIT_getString_KELO_UNIT_KS_ENV_TIME(juce::String& out, float x);
void UNIT_getString_Pan(juce::String& out, float x);
void UNIT_getString_Percent_DW(juce::String& out, float x);
void UNIT_getString_CrossFade(juce::String& out, float x);
void UNIT_getString_CrossFadeSqr(juce::String& out, float x);
void UNIT_getString_Mult_100(juce::String& out, float x);
void UNIT_getString_Mult_10(juce::String& out, float x);
void UNIT_getString_dB(juce::String& out, float gain);
void UNIT_getString_dB_expX(juce::String& out, float x);
void UNIT_getString_KELO_UNIT_QV_SF_GAIN(juce::String& out, float x);
void UNIT_getString_STABLE_FILTER_FREQ(juce::String& out, float x);
void UNIT_getString_MOOGFILTER_FREQ(juce::String& out, float x);

// One option of a list, the nearest to the position 0..1.
void UNIT_getString_QV_COLORME_VOWELS(juce::String& out, float x);
void UNIT_getString_QV_COLORME_VOWELS_N_SET(juce::String& out, float x);
void UNIT_getString_QV_COLORME_VOWEL_NUM(juce::String& out, float x);
void UNIT_getString_KELO_UNIT_QV_MOOGLPF_MODE(juce::String& out, float x);
void UNIT_getString_VOCAL_FREEZE_MODE(juce::String& out, float x);
void UNIT_getString_KELO_UNIT_KELO_FILTER_TYPE(juce::String& out, float x);
void UNIT_getString_KELO_UNIT_KELO_FILTER_TYPE_s(juce::String& out, float x);
void UNIT_getString_KELO_UNIT_KELO_VUVERA2_TYPE(juce::String& out, float x);
void UNIT_getString_KELO_UNIT_KELO_VUVERA2_TYPE_s(juce::String& out, float x);
void UNIT_getString_KELO_UNIT_QV_SF_SYNTH_MODE(juce::String& out, float x);
void UNIT_getString_KELO_UNIT_KELO_SEED_FX_TYPE(juce::String& out, float x);
void UNIT_getString_KELO_UNIT_KELO_SEED_VC_OSC2_TYPE(juce::String& out, float x);
void UNIT_getString_KELO_UNIT_KELO_SEED_VC_O_WS_TYPE(juce::String& out, float x);
void UNIT_getString_KELO_UNIT_MIDI_FX_COLOR(juce::String& out, float x);
void UNIT_getString_16TH_OFFSET(juce::String& out, float x);
void UNIT_getString_RINGMOD_OSYNC_DIV(juce::String& out, float x);
void UNIT_getString_VISUALIZER_MODE(juce::String& out, float x);
void UNIT_getString_PAN_LAW(juce::String& out, float x);
void UNIT_getString_RATE_BAR_X_16(juce::String& out, float x);
void UNIT_getString_LOOP_DELAY_MODE(juce::String& out, float x);

}  // namespace tovex

/*
 * Ties the number of an effect to the code that makes its module and its description, and to what
 * the module needs of its slot. The table is built at compile time and holds functions, so no
 * module exists until a caller uses a row's make(). Callers either walk all rows through
 * moduleList() or ask findModule() for one, and both hand out views of the same constant table,
 * which stay valid for the whole run.
 */
#include "engine/modules/module_list.h"

#include "engine/modules/color_me.h"
#include "engine/modules/compex.h"
#include "engine/modules/delay.h"
#include "engine/modules/diode_clipper.h"
#include "engine/modules/dist3.h"
#include "engine/modules/dist_apf.h"
#include "engine/modules/dist_tone.h"
#include "engine/modules/disto2x.h"
#include "engine/modules/disto_pwm.h"
#include "engine/modules/disto_pwm2.h"
#include "engine/modules/disto_simple.h"
#include "engine/modules/flancho.h"
#include "engine/modules/freeverb.h"
#include "engine/modules/frequency_shifter.h"
#include "engine/modules/harmonic_tremolo.h"
#include "engine/modules/hyper_comb.h"
#include "engine/modules/moog_lpf.h"
#include "engine/modules/noise_bleach.h"
#include "engine/modules/noise_chlorine.h"
#include "engine/modules/phaser_all_pass.h"
#include "engine/modules/phaser_hilbert.h"
#include "engine/modules/pitch_shift1.h"
#include "engine/modules/platitude.h"
#include "engine/modules/skool_mood.h"
#include "engine/modules/speaker_emu.h"
#include "engine/modules/spectral_freeze.h"
#include "engine/modules/squeezer.h"
#include "engine/modules/tremolo.h"
#include "engine/modules/velvet_freeze.h"
#include "engine/modules/wah.h"
#include "engine/modules/wah2.h"

#include <algorithm>

namespace kqv::pi {
namespace {

// The lambdas capture nothing, so they turn into the plain function pointers of ModuleRow. Their
// return types are spelled out because a pointer to a function that returns unique_ptr<Module>
// wouldn't convert to one that returns the interface. Both classes must derive from the interfaces
// named here.
template <class Module, class Desc>
constexpr ModuleRow row(int type, const ModuleNeeds& needs = {}) {
    return { type,
             [](piapi::HostInterface& host) -> std::unique_ptr<piapi::PluginInterface> {
                 return std::make_unique<Module>(host);
             },
             []() -> std::unique_ptr<piapi::PluginDescInterface> { return std::make_unique<Desc>(); }, needs };
}

// A span holds only an address and a length, so this array needs a static lifetime, and it must
// stand before the table that refers to it. The numbers are indices of controls.
constexpr int freezeSwitches[] = { 0, 2, 4, 6 };

// Needs that a row leaves out keep the defaults of ModuleNeeds, and those it names must follow the
// order of the fields there, or the row won't compile. Types must differ, since a search stops at
// the first match. For 65, the sound is 1 sample late, but 5 while control 2 is on.
constexpr ModuleRow modules[] = {
    row<colorme::ColorMe, colorme::ColorMeDesc>(60),
    row<cpx::Compex, cpx::CompexDesc>(61, { .isMeasuring = true }),
    row<dly1::Delay, dly1::DelayDesc>(62, { .runsWhileDry = true }),
    row<dclip::DiodeClipper, dclip::DiodeClipperDesc>(63, { .lateSamples = 5 }),
    row<dist3::Dist3, dist3::Dist3Desc>(64, { .isMeasuring = true, .lateSamples = 4 }),
    row<distapf::DistApf, distapf::DistApfDesc>(
        65, { .leavesOffset = true, .lateSamples = 1, .fineSwitch = 2, .fineSamples = 5 }),
    row<dist2::Disto2x, dist2::Disto2xDesc>(66, { .isMeasuring = true, .lateSamples = 8 }),
    row<distpwm::DistoPwm, distpwm::DistoPwmDesc>(67),
    row<distpwm2::DistoPwm2, distpwm2::DistoPwm2Desc>(68),
    row<dist1::DistoSimple, dist1::DistoSimpleDesc>(69, { .lateSamples = 4 }),
    row<dtone1::DistTone, dtone1::DistToneDesc>(70),
    row<flancho::Flancho, flancho::FlanchoDesc>(71, { .runsWhileDry = true }),
    row<fv::Freeverb, fv::FreeverbDesc>(72, { .runsWhileDry = true, .entersSoftly = true }),
    row<freqsh::FrequencyShifter, freqsh::FreqShiftDesc>(73, { .runsWhileDry = true }),
    row<tremh::HarmTrem, tremh::HarmTremDesc>(74, { .runsWhileDry = true }),
    row<hcomb::HyperComb, hcomb::HyperCombDesc>(75, { .runsWhileDry = true }),
    row<moog1::MoogLpf, moog1::MoogLpfDesc>(76),
    row<nzbl::NoiseBleach, nzbl::NoiseBleachDesc>(77),
    row<nzcl::NoiseChlorine, nzcl::NoiseChlorineDesc>(78),
    row<phase1::Phaser, phase1::PhaserDesc>(79, { .runsWhileDry = true }),
    row<phase2::Phaser2, phase2::Phaser2Desc>(80, { .runsWhileDry = true, .entersSoftly = true }),
    row<psh1::PitchShift1, psh1::PitchShift1Desc>(81, { .lateSamples = 4 }),
    row<smood::SkoolMood, smood::SkoolMoodDesc>(82, { .runsWhileDry = true }),
    row<spkem::SpeakerEmu, spkem::SpeakerEmuDesc>(83),
    row<lpfs::Squeezer, lpfs::SqueezerDesc>(84, { .leavesOffset = true, .lateSamples = 4 }),
    row<trem1::Tremolo, trem1::TremoloDesc>(85, { .runsWhileDry = true }),
    row<wah1::Wah, wah1::WahDesc>(86, { .isMeasuring = true }),
    row<wah2::Wah2, wah2::Wah2Desc>(87, { .isMeasuring = true }),
    row<verb2::Platitude, verb2::PlatitudeDesc>(88, { .runsWhileDry = true, .isCleared = true, .entersSoftly = true }),
    row<sfreeze::SpectralFreeze, sfreeze::SpectralFreezeDesc>(
        89, { .runsWhileDry = true, .exactSwitches = freezeSwitches, .gain = 2.0f }),
    row<vfreeze::VelvetFreeze, vfreeze::VelvetFreezeDesc>(90, { .runsWhileDry = true }),
};

}  // namespace

// The rows come in the order of the table, which at present is also that of the types, from 60 to
// 90.
std::span<const ModuleRow> moduleList() noexcept {
    return modules;
}

const ModuleRow* findModule(int type) noexcept {
    // The table is a plain array, so the result of the search is already a pointer to the row. 73
    // finds the frequency shifter; 59 runs to the end and gives null.
    const auto found = std::ranges::find(modules, type, &ModuleRow::type);
    return found == std::end(modules) ? nullptr : found;
}

}  // namespace kqv::pi

#include "engine/modules/module_list.h"

#include "engine/modules/color_me.h"
#include "engine/modules/compex.h"
#include "engine/modules/dist_apf.h"
#include "engine/modules/dist_tone.h"
#include "engine/modules/disto_pwm.h"
#include "engine/modules/disto_pwm2.h"
#include "engine/modules/disto_simple.h"
#include "engine/modules/moog_lpf.h"
#include "engine/modules/noise_bleach.h"
#include "engine/modules/noise_chlorine.h"
#include "engine/modules/pitch_shift1.h"
#include "engine/modules/wah.h"
#include "engine/modules/wah2.h"

#include <algorithm>

namespace kqv::pi {
namespace {

template <class Module, class Desc>
constexpr ModuleRow row(int type) {
    return { type,
             [](piapi::HostInterface& host) -> std::unique_ptr<piapi::PluginInterface> {
                 return std::make_unique<Module>(host);
             },
             []() -> std::unique_ptr<piapi::PluginDescInterface> { return std::make_unique<Desc>(); } };
}

constexpr ModuleRow modules[] = {
    row<colorme::ColorMe, colorme::ColorMeDesc>(60),
    row<cpx::Compex, cpx::CompexDesc>(61),
    row<distapf::DistApf, distapf::DistApfDesc>(65),
    row<distpwm::DistoPwm, distpwm::DistoPwmDesc>(67),
    row<distpwm2::DistoPwm2, distpwm2::DistoPwm2Desc>(68),
    row<dist1::DistoSimple, dist1::DistoSimpleDesc>(69),
    row<dtone1::DistTone, dtone1::DistToneDesc>(70),
    row<moog1::MoogLpf, moog1::MoogLpfDesc>(76),
    row<nzbl::NoiseBleach, nzbl::NoiseBleachDesc>(77),
    row<nzcl::NoiseChlorine, nzcl::NoiseChlorineDesc>(78),
    row<psh1::PitchShift1, psh1::PitchShift1Desc>(81),
    row<wah1::Wah, wah1::WahDesc>(86),
    row<wah2::Wah2, wah2::Wah2Desc>(87),
};

}  // namespace

std::span<const ModuleRow> moduleList() noexcept {
    return modules;
}

const ModuleRow* findModule(int type) noexcept {
    const auto found = std::ranges::find(modules, type, &ModuleRow::type);
    return found == std::end(modules) ? nullptr : found;
}

}  // namespace kqv::pi

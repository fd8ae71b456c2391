#include "engine/modules/module_list.h"

#include "engine/modules/color_me.h"
#include "engine/modules/dist_apf.h"
#include "engine/modules/pitch_shift1.h"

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
    row<distapf::DistApf, distapf::DistApfDesc>(65),
    row<psh1::PitchShift1, psh1::PitchShift1Desc>(81),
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

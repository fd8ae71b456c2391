// Sets a module's parameters in their own units: `Settings(row).set(player, 2, 0.375)` for 375 ms.
#pragma once

#include "engine/modules/module_list.h"
#include "tests/support/module_player.h"

namespace tovex::test {

class Settings {
public:
    explicit Settings(const kqv::pi::ModuleRow& row) : descriptor(row.describe()) {}

    void set(ModulePlayer& player, int index, double natural) const {
        const auto& parameter = descriptor->get_param_info(kqv::piapi::ParamCateg::global, index);
        player.set(index, static_cast<float>(parameter.conv_nat_to_nrm(natural)));
    }

private:
    std::unique_ptr<kqv::piapi::PluginDescInterface> descriptor;
};

}  // namespace tovex::test

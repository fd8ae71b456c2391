// The effect modules that exist. The catalogue of effects, value texts, tests and benchmarks walk these rows: a new
// module is one row here.
#pragma once

#include "engine/dsp/framework/module.h"

#include <memory>
#include <span>

namespace kqv::pi {

struct ModuleRow {
    int type;  // of the effect that the module is heard in
    std::unique_ptr<piapi::PluginInterface> (*make)(piapi::HostInterface&);
    std::unique_ptr<piapi::PluginDescInterface> (*describe)();
};

std::span<const ModuleRow> moduleList() noexcept;

/// Null where no module stands behind the type.
const ModuleRow* findModule(int type) noexcept;

}  // namespace kqv::pi

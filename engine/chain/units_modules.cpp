// Names and value texts of effect-module parameters, written by each module's own descriptor.
#include "engine/chain/units.h"
#include "engine/dsp/framework/module.h"
#include "engine/modules/module_list.h"

#include <algorithm>
#include <map>
#include <memory>

namespace tovex {
namespace {

using Descriptor = kqv::piapi::PluginDescInterface;

constexpr int bufferBytes = 512;

// Made when the plug-in is loaded, so that no text takes memory of its own.
const auto descriptors = [] {
    std::map<int, std::unique_ptr<const Descriptor>> byType;
    for (const kqv::pi::ModuleRow& row : kqv::pi::moduleList()) byType[row.type] = row.describe();
    return byType;
}();

void write(char* buffer, const std::string& text) noexcept {  // never cuts a character in two
    juce::CharPointer_UTF8(buffer).writeWithDestByteLimit(juce::CharPointer_UTF8(text.c_str()), bufferBytes);
}

}  // namespace

int UNIT_get_QV_String_from_Norm(int type, int index, float x, char* nameOut, char* textOut) {
    const auto found = descriptors.find(type);
    if (found == descriptors.end()) return -1;
    const Descriptor& module = *found->second;
    const int count = module.get_nbr_param();
    if (index < 0 || index >= count) return -1;

    const auto& parameter = module.get_param_info(kqv::piapi::ParamCateg::global, index);
    if (nameOut != nullptr) {
        write(nameOut, parameter.get_name(50));
        return count;
    }
    std::string text = parameter.conv_nat_to_str(parameter.conv_nrm_to_nat(double{ x }), bufferBytes);
    text.erase(std::remove(text.begin(), text.end(), '+'), text.end());
    std::replace(text.begin(), text.end(), ',', '.');  // descriptors may format with the host's locale
    write(textOut, text + ' ' + parameter.get_unit(bufferBytes));
    return count;
}

}  // namespace tovex

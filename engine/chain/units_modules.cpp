// Names and value texts of effect-module parameters, written by each module's own descriptor.
#include "engine/chain/units.h"
#include "engine/dsp/module.h"
#include "engine/modules/color_me.h"
#include "engine/modules/dist_apf.h"
#include "engine/modules/pitch_shift1.h"

#include <algorithm>
#include <memory>

namespace tovex {
namespace {

using Descriptor = kqv::piapi::PluginDescInterface;

constexpr int firstModuleType = 60, moduleTypeCount = 31, bufferBytes = 512;

// Made when the plug-in is loaded: several threads ask for texts. Null where a type's module doesn't exist.
const auto descriptors = [] {
    std::array<std::unique_ptr<const Descriptor>, moduleTypeCount> byType;
    byType[60 - firstModuleType] = std::make_unique<kqv::pi::colorme::ColorMeDesc>();
    byType[65 - firstModuleType] = std::make_unique<kqv::pi::distapf::DistApfDesc>();
    byType[81 - firstModuleType] = std::make_unique<kqv::pi::psh1::PitchShift1Desc>();
    return byType;
}();

void write(char* buffer, const std::string& text) noexcept {  // never cuts a character in two
    juce::CharPointer_UTF8(buffer).writeWithDestByteLimit(juce::CharPointer_UTF8(text.c_str()), bufferBytes);
}

}  // namespace

int UNIT_get_QV_String_from_Norm(int type, int index, float x, char* nameOut, char* textOut) {
    if (type < firstModuleType || type >= firstModuleType + moduleTypeCount) return -1;
    const Descriptor* module = descriptors[static_cast<std::size_t>(type - firstModuleType)].get();
    const int count = module != nullptr ? module->get_nbr_param() : 0;
    if (index < 0 || index >= count) return -1;

    const auto& parameter = module->get_param_info(kqv::piapi::ParamCateg::global, index);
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

// Which host this is, for what only a single one needs.
#pragma once

#include <string>

namespace tovex {

/// The file name of the host's program, such as "ardour-7.3.0".
std::string hostProgram();

/// Or Mixbus, which is made from Ardour's source. To a VST3 the host also tells its name.
bool isArdour(const std::string& host = hostProgram());
bool isQtractor(const std::string& host = hostProgram());
bool isAudacity();

}  // namespace tovex

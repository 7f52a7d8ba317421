// The names by which modules, message destinations and the routing table know each other.
#pragma once

#include <cstdint>
#include <string>

namespace CoreFrame {

// "CmdDealMdl-0000000005_0000001b": the prefix, a number and the tick count of the moment.
std::string MakeModuleId(const std::string& strPrefix, int32_t nNumber);

// The same with a number that no other module of the process has.
std::string MakeModuleId(const std::string& strPrefix);

}  // namespace CoreFrame

#include "message/module_name.h"

#include <atomic>
#include <cstdio>

#include "runtime/threads.h"

namespace CoreFrame {

std::string MakeModuleId(const std::string& strPrefix, int32_t nNumber) {
    char szNumber[32];
    std::snprintf(szNumber, sizeof(szNumber), "-%.10d_%08x", nNumber, AX_OS::GetTickCountMs());
    return strPrefix + szNumber;
}

std::string MakeModuleId(const std::string& strPrefix) {
    static std::atomic<int32_t> nNext{1};
    return MakeModuleId(strPrefix, nNext++);
}

}  // namespace CoreFrame

// What the tests of the device configuration share.
#pragma once

#include <numeric>

#include "api/api_test.h"

// Every byte differs from its neighbours.
inline std::string MakePattern(size_t nSize, uint8_t nFirst = 1) {
    std::string strBlock(nSize, '\0');
    std::iota(strBlock.begin(), strBlock.end(), static_cast<char>(nFirst));
    return strBlock;
}

// The number of bytes that are different, and a failure when there are more of them than the test names.
inline testing::AssertionResult DiffersAt(const std::string& strOne, const std::string& strOther,
                                          const std::vector<size_t>& offsets) {
    std::vector<size_t> found;
    for (size_t i = 0; i < std::max(strOne.size(), strOther.size()); ++i)
        if (i >= strOne.size() || i >= strOther.size() || strOne[i] != strOther[i]) found.push_back(i);
    if (found == offsets) return testing::AssertionSuccess();
    return testing::AssertionFailure() << "different are " << testing::PrintToString(found);
}

class DeviceConfigTest : public ApiTest {
  protected:
    explicit DeviceConfigTest(const CDeviceSettings& settings = {}) : m_device(settings) {}

    // Both return 0 or the last error.
    template <class T>
    uint32_t Get(uint32_t dwCommand, int32_t lChannel, T* pStructures, size_t nSize) {
        const auto nBytes = static_cast<uint32_t>(nSize);
        m_nReturned = 0xFFFF;
        const int32_t nResult =
            QVNET_GetDevConfig(m_lLoginID, dwCommand, lChannel, pStructures, nBytes, &m_nReturned, 20000);
        return nResult == 1 ? 0 : QVNET_GetLastError();
    }
    template <class T>
    uint32_t Set(uint32_t dwCommand, int32_t lChannel, const T* pStructures, size_t nSize) {
        const auto nBytes = static_cast<uint32_t>(nSize);
        return QVNET_SetDevConfig(m_lLoginID, dwCommand, lChannel, pStructures, nBytes, 20000) == 1
                   ? 0
                   : QVNET_GetLastError();
    }

    CSimulatedDevice m_device;
    const int32_t m_lLoginID = LogIn(m_device);
    uint32_t m_nReturned = 0;
};

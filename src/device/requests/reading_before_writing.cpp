#include "device/requests/reading_before_writing.h"

#include <algorithm>
#include <chrono>

#include "device/requests/device_requests.h"
#include "protocol/query_messages.h"
#include "runtime/data_center_ex.h"
#include "runtime/error_codes.h"
#include "runtime/intervals.h"

uint32_t ReadBeforeWriting(int32_t nLoginID, CSDKDeviceInfo& device, const std::string& strSetting, uint32_t nWaitMs,
                           const std::function<uint32_t(uint32_t nWaitMs)>& ask, bool& bPaused) {
    using Clock = std::chrono::steady_clock;
    constexpr int32_t kSerialNumber = CDevSystemInfo::kSerialNumber;
    const uint32_t nFirst = ask(nWaitMs);
    if (nFirst != QVNET_ERROR_NO_ANSWER) device.SetUntold(strSetting, false);
    if (nFirst == kSuccess) device.SetAnswered(strSetting);
    if (nFirst != QVNET_ERROR_NO_ANSWER || device.IsUntold(strSetting)) return nFirst;

    // Who has answered just now answers again soon: the caller's wait is over already.
    constexpr uint32_t kSoonMs = 250;
    const uint32_t nUsualMs = CSDKDataCenterEx::GetInstance().GetNetworkParam().nWaitTime;
    const uint32_t nWholeMs = std::max(nWaitMs > 0 ? nWaitMs : nUsualMs, kSoonMs);
    uint32_t nAgainMs = std::max(nWholeMs / 4, kSoonMs);
    if (device.HasAnswered(std::to_string(kSerialNumber))) {
        const auto asked = Clock::now();
        std::string strSerial;
        bPaused = QueryDevSystemInfo(nLoginID, kSerialNumber, strSerial, nWholeMs) == QVNET_ERROR_NO_ANSWER;
        if (bPaused) return nFirst;
        const auto took = std::chrono::ceil<std::chrono::milliseconds>(Clock::now() - asked);
        nAgainMs = std::min(nWholeMs, nAgainMs + 4 * static_cast<uint32_t>(took.count()));
    } else {
        nAgainMs += 2 * Intervals().nLateAnswerMs;  // it may be kept back for so long
    }
    const uint32_t nSecond = ask(nAgainMs);
    if (nSecond == kSuccess) device.SetAnswered(strSetting);
    // Who has told it before hasn't been given enough time.
    bPaused = nSecond == QVNET_ERROR_NO_ANSWER && device.HasAnswered(strSetting);
    if (!bPaused) device.SetUntold(strSetting, nSecond == QVNET_ERROR_NO_ANSWER);
    return nSecond;
}

#include "qvnet/device_control.h"

#include <cstring>

#include "api/f6/common_f6_api_server.h"
#include "api/management/control_types.h"
#include "config/blocks/channel_records.h"
#include "device/requests/control_requests.h"

namespace {

uint32_t RefreshLines(int32_t lLoginID, uint8_t nChannel, const void* pData, int32_t nSize, uint32_t nWaitMs) {
    QVNET_CFG_35 lines;
    if (!pData || nSize != sizeof(lines)) return QVNET_ERROR_PARAMETER;
    std::memcpy(&lines, pData, sizeof(lines));
    return InfoRefreshRequest(lLoginID, nChannel, 1, 0, BuildConfig35Record(lines), nWaitMs);
}

int32_t Speak(int32_t lLoginID, const char* szText, uint32_t nWaitMs) {
    constexpr uint32_t kStartWaitMs = 3000;
    CF6JsonCommon start;  // only the text itself decides
    CCommonF6ApiServer::ExecF6Method(lLoginID, start, "speak.start", -1, kStartWaitMs);
    CF6JsonSpeakTTS speech;
    speech.m_pInput = szText;
    return CCommonF6ApiServer::ExecF6Method(lLoginID, speech, "speak.ttsSpeech", -1, nWaitMs);
}

int32_t RefreshInfo(int32_t lLoginID, int32_t nChannel, int32_t nKind, const void* pData, int32_t nSize,
                    uint32_t nWaitMs) {
    const auto device = CSDKDeviceInfo::Find(lLoginID);
    if (!device) return ToResult(QVNET_ERROR_INVALID_HANDLE);
    if (static_cast<uint32_t>(nChannel) >= device->GetInfo(kInfoChannelCount)) return ToResult(QVNET_ERROR_PARAMETER);
    switch (nKind) {
        case QVNET_REFRESH_LINES:
            return ToResult(RefreshLines(lLoginID, static_cast<uint8_t>(nChannel), pData, nSize, nWaitMs));
        case QVNET_REFRESH_SPEECH:
            return Speak(lLoginID, static_cast<const char*>(pData), nWaitMs);
        default:
            return ToResult(QVNET_ERROR_BUSY);
    }
}

}  // namespace

int32_t QVNET_ControlDevice(int32_t lLoginID, int32_t nType, void* pParam, uint32_t nWait) {
    return lLoginID < 0 ? 0 : Report([&] { return ControlDevice(lLoginID, nType, pParam, nWait); });
}

int32_t QVNET_RebootDev(int32_t lLoginID) {
    return QVNET_ControlDevice(lLoginID, QVNET_CONTROL_REBOOT, nullptr, 0);
}

int32_t QVNET_ShutDownDev(int32_t lLoginID) {
    return QVNET_ControlDevice(lLoginID, QVNET_CONTROL_SHUT_DOWN, nullptr, 0);
}

int32_t QVNET_RefreshInfo(int32_t lLoginID, int32_t nChannel, int32_t nKind, uint32_t, const void* pData, int32_t nSize,
                          uint32_t nWait) {
    return ApiCall([&] { return RefreshInfo(lLoginID, nChannel, nKind, pData, nSize, nWait); });
}

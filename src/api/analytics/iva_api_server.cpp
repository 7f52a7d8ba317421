#include "api/analytics/iva_api_server.h"

#include <string>

#include "api/settings/common_f5_api_server.h"
#include "f5/analytics_linkage.h"

namespace {

// What the settings of a scene begin with.
const char* GetScene(int32_t nAlarmType) {
    constexpr struct {
        int32_t nFirst;
        int32_t nLast;
        const char* szScene;
    } kScenes[] = {{51, 51, "PLATEID_"}, {61, 63, "HDCT_"}, {71, 83, "SSB1_"}, {101, 114, "BZS_"}, {131, 133, "FACE_"}};
    for (const auto& scene : kScenes)
        if (nAlarmType >= scene.nFirst && nAlarmType <= scene.nLast) return scene.szScene;
    return "ATM1_";
}

// A setting that each scene has for each of its alarm types.
template <class Message>
int32_t GetOfScene(const char* szSetting, int32_t lLoginID, int32_t nAlarmType, typename Message::Structure* pConfig,
                   int32_t nChannel) {
    if (lLoginID <= 0) return ToResult(QVNET_ERROR_INVALID_HANDLE);
    const std::string strName = std::string(GetScene(nAlarmType)) + szSetting;
    return GetF5<Message>(lLoginID, pConfig,
                          {.nChannel = nChannel, .szName = strName.c_str(), .params = {{"alarmType", nAlarmType}}});
}
template <class Message>
int32_t SetOfScene(const char* szSetting, int32_t lLoginID, int32_t nAlarmType,
                   const typename Message::Structure* pConfig, int32_t nChannel) {
    if (lLoginID <= 0) return ToResult(QVNET_ERROR_INVALID_HANDLE);
    const std::string strName = std::string(GetScene(nAlarmType)) + szSetting;
    return SetF5<Message>(lLoginID, pConfig,
                          {.nChannel = nChannel, .szName = strName.c_str(), .params = {{"alarmType", nAlarmType}}});
}

}  // namespace

int32_t CIvaApiServer::GetAlarmAssc(int32_t lLoginID, int32_t nAlarmType, ALARMASSC_CFG* pConfig, int32_t nChannel) {
    return GetOfScene<CJosnAlarmConfig>("ALARMASSC", lLoginID, nAlarmType, pConfig, nChannel);
}

int32_t CIvaApiServer::SetAlarmAssc(int32_t lLoginID, int32_t nAlarmType, const ALARMASSC_CFG* pConfig,
                                    int32_t nChannel) {
    return SetOfScene<CJosnAlarmConfig>("ALARMASSC", lLoginID, nAlarmType, pConfig, nChannel);
}

int32_t CIvaApiServer::GetWorkSheet(int32_t lLoginID, int32_t nAlarmType, ALARMWORKSHEET_CFG* pConfig,
                                    int32_t nChannel) {
    return GetOfScene<CJsonAlarmWorkSheet>("ALARMWORKSHEET", lLoginID, nAlarmType, pConfig, nChannel);
}

int32_t CIvaApiServer::SetWorkSheet(int32_t lLoginID, int32_t nAlarmType, const ALARMWORKSHEET_CFG* pConfig,
                                    int32_t nChannel) {
    return SetOfScene<CJsonAlarmWorkSheet>("ALARMWORKSHEET", lLoginID, nAlarmType, pConfig, nChannel);
}

#include "qvnet/analytics_audio.h"

#include "api/f6/common_f6_api_server.h"
#include "api/settings/common_f5_api_server.h"
#include "f5/analytics_audio.h"
#include "f6/audio_files.h"

int32_t QVNET_IVA_GetAudioUploadInfo(int32_t lLoginID, AUDIO_UPLOAD_INFO_CFG* pInfo) {
    return ApiCall([&] {
        constexpr uint32_t kWaitMs = 3000;
        if (!CCommonF6ApiServer::IsSupportF6(lLoginID, kF6Any)) return GetF5<CJosnAudioUploadInfo>(lLoginID, pInfo);
        if (!pInfo) return ToResult(QVNET_ERROR_PARAMETER);
        CF6JsonFileList message;
        return CCommonF6ApiServer::CallF6Method(lLoginID, message, "FileManager.listSpecialFile", *pInfo, -1, kWaitMs);
    });
}

int32_t QVNET_IVA_StartAudioPlay(int32_t lLoginID, int32_t nAudioNO, int32_t nInterval, int32_t) {
    const ATM_AUDIOMANUAL_INFO order{.nOperate = 1, .nAudioNO = nAudioNO, .nInterval = nInterval};
    return SetF5<CJosnUserAudioOperate>(lLoginID, &order);
}
int32_t QVNET_IVA_StopAudioPlay(int32_t lLoginID, int32_t nAudioNO, int32_t) {
    const ATM_AUDIOMANUAL_INFO order{.nOperate = 0, .nAudioNO = nAudioNO, .nInterval = -1};
    return SetF5<CJosnUserAudioOperate>(lLoginID, &order);
}

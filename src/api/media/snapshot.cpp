#include "qvnet/snapshot.h"

#include "api/api_server.h"
#include "device/requests/request.h"
#include "protocol/media_messages.h"
#include "runtime/byte_writer.h"
#include "runtime/callback_slots.h"

static_assert(sizeof(SnapParam) == 40);

namespace {

uint32_t SnapPicture(int32_t lLoginID, const SnapParam& param) {
    const uint32_t nSerial = param.nSerial % 65535;
    const uint32_t nHasMode = param.nMode != QVNET_SNAP_NO_MODE ? 1 : 0;
    CByteWriter record;
    for (const uint32_t nWord : {param.nChannel, 0U, param.nWord2, param.nMode, param.nWord4, nSerial, nHasMode})
        record.U32(nWord);
    record.Zeros(sizeof(SnapParam) - record.GetSize());

    const auto request = CRealPlay::Create();
    request->m_nMode = CRealPlay::kSnapshot;
    request->m_nChannel = param.nChannel;
    request->m_nStreamType = nSerial;
    request->m_nNoExtension = 1;
    request->WriteBytes(0, record.GetData());
    DebugLine("SDK SnapPicture, lLoginID = %d, channel = %d, serial = %d, mode = %d.\n", lLoginID,
              static_cast<int32_t>(param.nChannel), static_cast<int32_t>(nSerial), static_cast<int32_t>(param.nMode));
    return AskDevice<CRealPlayAck>(lLoginID, request, 0, {}, [](const CRealPlayAck&) { return kSuccess; });
}

}  // namespace

int32_t QVNET_SnapPicture(int32_t lLoginID, SnapParam param) {
    return lLoginID < 1 ? 0 : Report([&] { return SnapPicture(lLoginID, param); });
}

int32_t QVNET_SetSnapRevCallBack(SnapRevCallBack pCallBack, void* pUser) {
    CSDKDataCenterEx::GetInstance().SetCallback(kSnapCallback, pCallBack, pUser);
    return 1;
}

void QVNET_IVA_SetSnapRevCallBack(SnapRevCallBack pCallBack, void* pUser, int32_t lLoginID, int32_t bSet) {
    if (bSet && !pCallBack) return;
    ApiCall([&] { CSDKDataCenterEx::GetInstance().SetSnapCallback(lLoginID, bSet ? pCallBack : nullptr, pUser); });
}

#include "device/endpoint/snapshot_listener.h"

#include "device/endpoint/api_comm_mdl.h"
#include "protocol/media_messages.h"
#include "runtime/callback_slots.h"
#include "runtime/log_writer.h"

bool CSnapshotListener::OnMessage(const CoreFrame::CPduRef& message) {
    const auto picture = message.Cast<CRealMedia>();
    if (!picture) return false;
    m_backlog.Tell(picture->GetExtBuffer().size(),
                   [nLoginID = m_endpoint.GetLoginID(), picture] { OnSnapPicture(nLoginID, *picture); });
    return true;
}

void CSnapshotListener::OnSnapPicture(int32_t nLoginID, const CRealMedia& picture) {
    WriteLog("SnapPicture SUCCESS, lLoginID = %d, serial = %d.", nLoginID, picture.m_nFragmentId);
    const CSDKDataCenterEx& store = CSDKDataCenterEx::GetInstance();
    auto callback = store.GetSnapCallback<SnapRevCallBack>(nLoginID);
    if (!callback) callback = store.GetCallback(kSnapCallback);
    const auto bytes = picture.GetExtBuffer();
    if (!callback || bytes.empty()) return;
    callback(nLoginID, bytes.data(), static_cast<uint32_t>(bytes.size()), picture.m_nByte28, picture.m_nFragmentId);
}

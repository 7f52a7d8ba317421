#include "protocol/dvrip_pdu.h"

#include "protocol/alarm_messages.h"
#include "protocol/config_messages.h"
#include "protocol/control_messages.h"
#include "protocol/login_messages.h"
#include "protocol/media_messages.h"
#include "protocol/playback_messages.h"
#include "protocol/query_messages.h"

namespace {

using Maker = AX_OS::CRefPtr<CDvripPDU> (*)(CDvripBase&&);

template <class T>
AX_OS::CRefPtr<CDvripPDU> Make(CDvripBase&& frame) {
    return T::CreateReceived(std::move(frame));
}

class CMakers {
  public:
    template <class T>
    constexpr void Add() {
        m_makers[T::kKind][T::kCommand] = Make<T>;
    }
    Maker Find(int32_t nKind, uint8_t nCommand) const {
        return nKind == kUnknownKind ? nullptr : m_makers[nKind][nCommand];
    }

  private:
    Maker m_makers[2][256] = {};
};

template <class... Classes>
constexpr CMakers MakersOf() {
    CMakers makers;
    (makers.Add<Classes>(), ...);
    return makers;
}

// The classes that a received frame can become. All others are only sent.
constexpr CMakers kReceived = MakersOf<
    // Requests, which are also what devices send of their own accord.
    CDevPTZControl, CDevDealInfo, CDevStatus, CDevQueryLog, CDevConfigInfo, CDevSystemInfo, CDevQueryRecord,
    CDevAccount, CPlaybackData, CRealMedia, CDevPlayback, CDevStopPlayback, CRecordTimeControl, CDevRecordVideo,
    CDevPausePlayback, CDevProtocal, CDvripLogin, CIAlarmInfo, CJsonF5Config,
    // Replies.
    CDevAlarminOnOffAck, CDevAlarmoutOnOffAck, CTalkDataAck, CDevSerialAck, CTimeManageAck, CInfoRefreshAck,
    CTunnelProtoAck, CDevControlAck, CGeneralInfoAck, CDevAlarmEventAck, CSetIFrameAck, CDDNSRequestAck,
    CDevDSPCapacityAck, CNVRSearchAck, CIPCOperateAck, CNetKeyControlAck, CDvripLoginAck, CDevStatusAck,
    CDevQueryLogAck, CDevConfigInfoAck, CDevSystemInfoAck, CDevAccountAck, CDevQueryRecordAck, CDevChannelNameAck,
    CDevUpgrageAck, CTalkPlayAck, CDevConfigSetAck, CIDVRDownloadAck, CAlarmDeployAck, CDevProtocalAck, CRelateLoginAck,
    CIAlarmFileAck, CImExDevConfigAck, CJsonF5ConfigAck, CF6ProtocolAck>();

}  // namespace

AX_OS::CRefPtr<CDvripPDU> CDvripPDU::CreateFromFrame(CDvripBase&& frame) {
    const Maker maker = kReceived.Find(frame.GetKind(), frame.GetCommand());
    return maker ? maker(std::move(frame)) : nullptr;
}

std::string CDvripPDU::GetContentType() const {
    switch (GetCommand()) {
        case CDvripBase::kJsonF5:
            return "F5/json/32octets";
        case CDvripBase::kJsonF6:
            return "F6/json/32octets";
        default:
            return "octets";
    }
}

std::span<const uint8_t> CDvripPDU::GetExtBuffer(size_t nOffset) const {
    const auto extension = m_frame.GetBody();
    return extension.subspan(std::min(nOffset, extension.size()));
}

std::string CDvripPDU::ReadExtText(size_t nOffset, size_t nWidth) const {
    const auto field = GetExtBuffer(nOffset);
    const size_t nLength = std::min(field.size(), nWidth);
    return std::string(CByteReader(field).Text(nLength));
}

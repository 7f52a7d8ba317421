#include "protocol/dvrip_pdu.h"

#include <array>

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
    constexpr CMakers() { m_directions.fill(kUnknownKind); }
    template <class T>
    constexpr void Add() {
        m_makers[T::kKind][T::kCommand] = Make<T>;
        m_directions[T::kCommand] = T::kKind;
    }
    // Of the commands that have a class. F5 goes both ways, and its text tells which.
    constexpr const std::array<EFrameKind, 256>& GetDirections() const { return m_directions; }
    Maker Find(int32_t nKind, uint8_t nCommand) const {
        return nKind == kUnknownKind ? nullptr : m_makers[nKind][nCommand];
    }

  private:
    Maker m_makers[2][256] = {};
    std::array<EFrameKind, 256> m_directions{};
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

// Those without a class, whose frames are dropped.
constexpr uint8_t kOtherRequests[] = {0x11, 0x17, 0x1E, 0x23, 0x25, 0x62, 0x68, 0x6A, 0x81, 0x88, 0xA9, 0xB9,
                                      0xC2, 0xC5, 0xC6, 0xC7, 0xC8, 0xCB, 0xD0, 0xE0, 0xE1, 0xE6, 0xFB};
constexpr uint8_t kOtherReplies[] = {0x10, 0xBE, 0xBF};

constexpr auto kDirections = [] {
    std::array<EFrameKind, 256> directions = kReceived.GetDirections();
    for (const uint8_t nCommand : kOtherRequests)
        directions[nCommand] = kRequest;
    for (const uint8_t nCommand : kOtherReplies)
        directions[nCommand] = kReply;
    return directions;
}();

}  // namespace

EFrameKind DvripCommandDirection(uint8_t nCommand) {
    return kDirections[nCommand];
}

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

#include "framework/filter_func_mdls.h"

#include <algorithm>
#include <cstdlib>

namespace {

using enum CFilterRow::EProtocol;
using enum CFilterRow::EKind;

constexpr CFilterRow kAlarmRows[] = {
    {kDvrip, kOnlyRequest, 0x68},  // CDevAlarmEvent
    {kDvrip, kOnlyRequest, 0xA1},  // CDevStatus
    {kDvrip, kOnlyRequest, 0xEE},  // CIAlarmInfo
    {kDvrip, kOnlyReply, 0x69},    // CDevAlarmEventAck
    {kDvrip, kOnlyReply, 0xB1},    // CDevStatusAck
    {kInner, kOnlyRequest, 3004},  // CInterF6AlarmSubscribe
    {kInner, kOnlyRequest, 3005},  // CInterF6AlarmVideoDownload
    {kInner, kOnlyRequest, 3006},  // CInterF6AlarmPicDownload
};

constexpr CFilterRow kConfigRows[] = {
    {kDvrip, kOnlyRequest, 0x1B},  // CDevAlarmoutOnOff
    {kDvrip, kOnlyRequest, 0x23},  // CAlarmDeploy
    {kDvrip, kOnlyRequest, 0x24},  // CTimeManage
    {kDvrip, kOnlyRequest, 0x61},  // CDevDealInfo
    {kDvrip, kOnlyRequest, 0x83},  // CDevDSPCapacity
    {kDvrip, kOnlyRequest, 0xA2},  // CDevQueryLog
    {kDvrip, kOnlyRequest, 0xA3},  // CDevConfigInfo
    {kDvrip, kOnlyRequest, 0xA4},  // CDevSystemInfo
    {kDvrip, kOnlyRequest, 0xA6},  // CDevAccount
    {kDvrip, kOnlyRequest, 0xA8},  // CDevChannelName
    {kDvrip, kOnlyRequest, 0xC1},  // CDevConfigSet
    {kDvrip, kOnlyRequest, 0xC6},  // CSetChannelName
    {kDvrip, kOnlyRequest, 0xCD},  // CDevProtocal
    {kDvrip, kAnyKind, 0x20},      // CDevSerial
    {kDvrip, kAnyKind, 0x91},      // CIPCOperate
    {kDvrip, kAnyKind, 0xF2},      // CIAlarmFile
    {kDvrip, kAnyKind, 0xF3},      // CImExDevConfig
    {kDvrip, kAnyKind, 0xF5},      // CJsonF5Config
    {kDvrip, kAnyKind, 0xF6},      // CF6Protocol
    {kInner, kOnlyRequest, 3000},  // CInterF6Common
};

constexpr CFilterRow kMediaRows[] = {
    {kDvrip, kOnlyRequest, 0x11},  // CRealPlay
    {kDvrip, kOnlyRequest, 0x1D},  // CTalkData
    {kDvrip, kOnlyRequest, 0x80},  // CSetIFrame
    {kDvrip, kOnlyRequest, 0xA5},  // CDevQueryRecord
    {kDvrip, kOnlyRequest, 0xBC},  // CRealMedia
    {kDvrip, kOnlyRequest, 0xC2},  // CDevPlayback
    {kDvrip, kOnlyRequest, 0xC9},  // CDevStopPlayback
    {kDvrip, kOnlyRequest, 0xCA},  // CRecordTimeControl
    {kDvrip, kOnlyRequest, 0xCB},  // CDevRecordVideo
    {kDvrip, kOnlyRequest, 0xCC},  // CDevPausePlayback
    {kDvrip, kOnlyRequest, 0xD3},  // CIDVRDownload
    {kInner, kOnlyRequest, 4002},  // CInterF6Playback
    {kInner, kOnlyRequest, 4003},  // CInterF6StopPlayback
    {kInner, kOnlyRequest, 4102},  // CInterF6CommData, which is none today
};

}  // namespace

bool CFilterRow::Passes(std::span<const CFilterRow> rows, const CoreFrame::CInnerProtocolStack& pdu) {
    const std::string strProtocol = pdu.GetProtocolType();
    if (strProtocol != "kodvrip" && strProtocol != "InterPdu") return false;
    const EProtocol eProtocol = strProtocol == "kodvrip" ? kDvrip : kInner;
    const int32_t nCommand = std::atoi(pdu.GetCmdId().c_str());
    const int32_t nKind = pdu.GetPduKind();
    return std::any_of(rows.begin(), rows.end(), [&](const CFilterRow& row) {
        if (row.eProtocol != eProtocol || row.nCommand != nCommand) return false;
        return row.eKind == kAnyKind || nKind == (row.eKind == kOnlyRequest ? 1 : 0);
    });
}

void CFilterFuncMdl::DealPdu(const CoreFrame::CPduRef& pdu) {
    if (CFilterRow::Passes(m_rows, *pdu)) PostPdu(pdu);
}

CAlarmFuncMdl::CAlarmFuncMdl() : CFilterFuncMdl("alarm.svrfun", kAlarmRows) {}
CConfigFuncMdl::CConfigFuncMdl() : CFilterFuncMdl("config.svrfun", kConfigRows) {}
CMediaFuncMdl::CMediaFuncMdl() : CFilterFuncMdl("media.svrfun", kMediaRows) {}

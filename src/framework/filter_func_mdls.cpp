#include "framework/filter_func_mdls.h"

#include <algorithm>
#include <cstdlib>

#include "message/inner_messages.h"
#include "protocol/alarm_messages.h"
#include "protocol/config_messages.h"
#include "protocol/control_messages.h"
#include "protocol/login_messages.h"
#include "protocol/media_messages.h"
#include "protocol/playback_messages.h"
#include "protocol/query_messages.h"

namespace {

using enum CFilterRow::EProtocol;
using enum CFilterRow::EKind;

constexpr CFilterRow kAlarmRows[] = {
    {kDvrip, kOnlyRequest, CDevAlarmEvent::kCommand},   {kDvrip, kOnlyRequest, CDevStatus::kCommand},
    {kDvrip, kOnlyRequest, CIAlarmInfo::kCommand},      {kDvrip, kOnlyReply, CDevAlarmEventAck::kCommand},
    {kDvrip, kOnlyReply, CDevStatusAck::kCommand},      {kInner, kOnlyRequest, kInterF6AlarmSubscribe},
    {kInner, kOnlyRequest, kInterF6AlarmVideoDownload}, {kInner, kOnlyRequest, kInterF6AlarmPicDownload},
};

constexpr CFilterRow kConfigRows[] = {
    {kDvrip, kOnlyRequest, CDevAlarmoutOnOff::kCommand}, {kDvrip, kOnlyRequest, CAlarmDeploy::kCommand},
    {kDvrip, kOnlyRequest, CTimeManage::kCommand},       {kDvrip, kOnlyRequest, CDevDealInfo::kCommand},
    {kDvrip, kOnlyRequest, CDevDSPCapacity::kCommand},   {kDvrip, kOnlyRequest, CDevQueryLog::kCommand},
    {kDvrip, kOnlyRequest, CDevConfigInfo::kCommand},    {kDvrip, kOnlyRequest, CDevSystemInfo::kCommand},
    {kDvrip, kOnlyRequest, CDevAccount::kCommand},       {kDvrip, kOnlyRequest, CDevChannelName::kCommand},
    {kDvrip, kOnlyRequest, CDevConfigSet::kCommand},     {kDvrip, kOnlyRequest, CSetChannelName::kCommand},
    {kDvrip, kOnlyRequest, CDevProtocal::kCommand},      {kDvrip, kAnyKind, CDevSerial::kCommand},
    {kDvrip, kAnyKind, CIPCOperate::kCommand},           {kDvrip, kAnyKind, CIAlarmFile::kCommand},
    {kDvrip, kAnyKind, CImExDevConfig::kCommand},        {kDvrip, kAnyKind, CJsonF5Config::kCommand},
    {kDvrip, kAnyKind, CF6Protocol::kCommand},           {kInner, kOnlyRequest, kInterF6Common},
};

constexpr CFilterRow kMediaRows[] = {
    {kDvrip, kOnlyRequest, CRealPlay::kCommand},
    {kDvrip, kOnlyRequest, CTalkData::kCommand},
    {kDvrip, kOnlyRequest, CSetIFrame::kCommand},
    {kDvrip, kOnlyRequest, CDevQueryRecord::kCommand},
    {kDvrip, kOnlyRequest, CRealMedia::kCommand},
    {kDvrip, kOnlyRequest, CDevPlayback::kCommand},
    {kDvrip, kOnlyRequest, CDevStopPlayback::kCommand},
    {kDvrip, kOnlyRequest, CRecordTimeControl::kCommand},
    {kDvrip, kOnlyRequest, CDevRecordVideo::kCommand},
    {kDvrip, kOnlyRequest, CDevPausePlayback::kCommand},
    {kDvrip, kOnlyRequest, CIDVRDownload::kCommand},
    {kInner, kOnlyRequest, kInterF6Playback},
    {kInner, kOnlyRequest, kInterF6StopPlayback},
    {kInner, kOnlyRequest, kInterF6CommData},  // which is none today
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

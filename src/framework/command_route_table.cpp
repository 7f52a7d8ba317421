#include "framework/command_route_table.h"

#include <cstdlib>
#include <fstream>
#include <iterator>
#include <span>
#include <utility>

#include "message/inner_messages.h"
#include "protocol/alarm_messages.h"
#include "protocol/config_messages.h"
#include "protocol/control_messages.h"
#include "protocol/login_messages.h"
#include "protocol/media_messages.h"
#include "protocol/playback_messages.h"
#include "protocol/query_messages.h"

struct CommandRouteTable::Row {
    int32_t nCommand;
    const char* szFunction;
    int32_t nPipe = 0;
};

namespace {

constexpr char kAlarm[] = "alarm.svrfun";
constexpr char kConfig[] = "config.svrfun";
constexpr char kControl[] = "control.svrfun";
constexpr char kMedia[] = "media.svrfun";

// A member that is a list, or one object that stands for a list of one.
std::vector<CJsonView> GetList(CJsonView value) {
    if (value.IsObject()) return {value};
    std::vector<CJsonView> elements;
    for (size_t i = 0; i < value.GetSize(); ++i)
        elements.push_back(value[i]);
    return elements;
}

bool IsMissing(CJsonView value) {
    return value.IsAbsent() || value.IsNull();
}

int32_t ReadNumber(CJsonView value) {
    return std::atoi(value.Or("0").c_str());
}

std::string ReadFile(const std::string& strPath) {
    std::ifstream file(strPath, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

}  // namespace

std::shared_ptr<const CommandRouteTable> CommandRouteTable::GetBuiltIn() {
    static constexpr Row kDvrip[] = {
        {CDvripLogin::kCommand, kControl},
        {CNVRSearch::kCommand, kControl},
        {0x02, kControl},
        {0x04, kControl},
        {CDDNSRequest::kCommand, kControl},
        {CImExDevConfig::kCommand, kConfig},
        {CDevSystemInfo::kCommand, kConfig},
        {CDevConfigInfo::kCommand, kConfig},
        {CDevQueryLog::kCommand, kConfig},
        {CJsonF5Config::kCommand, kConfig},
        {CF6Protocol::kCommand, kConfig},
        {CRealPlay::kCommand, kMedia},
        {CRealMedia::kCommand, kMedia, 1},
        {CSetIFrame::kCommand, kMedia},
        {CDevConfigSet::kCommand, kConfig},
        {CDevPlayback::kCommand, kMedia},
        {CPlaybackData::kCommand, kMedia, 1},
        {CDevPausePlayback::kCommand, kMedia},
        {CDevQueryRecord::kCommand, kMedia},
        {CTalkData::kCommand, kMedia, 2},
        {CRecordTimeControl::kCommand, kMedia},
        {CDevStopPlayback::kCommand, kMedia},
        {CDevRecordVideo::kCommand, kMedia},
        {CIDVRDownload::kCommand, kMedia, 1},
        {CDevPTZControl::kCommand, kControl},
        {CDevControl::kCommand, kControl},
        {CDevUpgrageAck::kCommand, kControl},
        {CDevUpgrage::kCommand, kControl},
        {CTimeManage::kCommand, kConfig},
        {CAlarmDeploy::kCommand, kConfig},
        {CDevAlarminOnOff::kCommand, kConfig},
        {CDevAlarmoutOnOff::kCommand, kConfig},
        {CDevChannelName::kCommand, kConfig},
        {CDevAccount::kCommand, kConfig},
        {CRecordControl::kCommand, kControl},
        {CNetKeyControl::kCommand, kControl},
        {CSetChannelName::kCommand, kConfig},
        {CDevProtocal::kCommand, kConfig},
        {CDevDSPCapacity::kCommand, kConfig},
        {CDevStatus::kCommand, kAlarm},
        {CDevStatusAck::kCommand, kAlarm},
        {CDevAlarmEvent::kCommand, kAlarm, 3},
        {CDevAlarmEventAck::kCommand, kAlarm, 3},
        {CIAlarmInfo::kCommand, kAlarm, 3},
        {CIPCOperate::kCommand, kConfig},
        {CIAlarmFile::kCommand, kConfig},
        {CDevDealInfo::kCommand, kConfig},
        {CDevSerial::kCommand, kConfig},
        {CInfoRefresh::kCommand, kControl},
        {CTunnelProto::kCommand, kControl},
    };
    static constexpr Row kInner[] = {
        {kInterDeviceDiscon, kControl},       {kInterF6Common, kConfig},          {kInterF6Alarm, kAlarm, 3},
        {kInterF6AlarmVideo, kAlarm, 3},      {kInterF6AlarmPic, kAlarm, 3},      {kInterF6AlarmSubscribe, kAlarm, 3},
        {kInterF6AlarmVideoDownload, kAlarm}, {kInterF6AlarmPicDownload, kAlarm}, {kInterF6SensorNotify, kAlarm},
        {kInterF6Playback, kMedia},           {kInterF6StopPlayback, kMedia},     {kInterF6OpenComm, kControl},
        {kInterF6CloseComm, kControl},        {kInterF6CommData, kMedia},         {kInterDeviceConnect, kControl},
    };
    static const auto* const pTable = [] {
        auto pBuiltIn = std::make_shared<CommandRouteTable>();
        pBuiltIn->AddRows("kodvrip", kDvrip, std::size(kDvrip));
        pBuiltIn->AddRows("InterPdu", kInner, std::size(kInner));
        return new std::shared_ptr<const CommandRouteTable>(std::move(pBuiltIn));
    }();
    return *pTable;
}

bool CommandRouteTable::Load(const std::string& strText, bool bIsText) {
    if (!strText.empty()) return AddText(bIsText ? strText : ReadFile(strText));

    static constexpr Row kDvrip[] = {
        {0xD2, kControl}, {0xA4, kConfig}, {0xA3, kConfig},   {0xF5, kConfig},  {0x11, kMedia},   {0xBC, kMedia, 1},
        {0x80, kMedia},   {0xC2, kMedia},  {0xBB, kMedia, 1}, {0xCC, kMedia},   {0xA5, kMedia},   {0x1D, kMedia, 2},
        {0xCA, kMedia},   {0xC9, kMedia},  {0xCB, kMedia},    {0x12, kControl}, {0x60, kControl}, {0x24, kConfig},
        {0x23, kConfig},  {0x1B, kConfig}, {0xA8, kConfig},   {0xC6, kConfig},  {0xA1, kAlarm},   {0xB1, kAlarm},
        {0x68, kAlarm},   {0x69, kAlarm},  {0xEE, kAlarm},
    };
    static constexpr Row kInner[] = {{6, kControl}};
    AddRows("kodvrip", kDvrip, std::size(kDvrip));
    AddRows("InterPdu", kInner, std::size(kInner));
    return true;
}

std::vector<std::string> CommandRouteTable::FindDealFunctions(const CoreFrame::CInnerProtocolStack& pdu) const {
    std::vector<std::string> names;
    if (const Command* pCommand = Find(pdu)) {
        for (const DealFunction& function : pCommand->functions)
            names.push_back(function.strName);
    }
    return names;
}

std::vector<std::string> CommandRouteTable::FindNextFunctions(const CoreFrame::CInnerProtocolStack& pdu) const {
    const Command* pCommand = m_bHasNextFunctions ? Find(pdu) : nullptr;
    if (!pCommand) return {};
    for (const DealFunction& function : pCommand->functions) {
        if (function.next.empty() || function.strName != pdu.GetSrcSvrFuncMdl()) continue;
        std::vector<std::string> names;
        for (const NextFunction& next : function.next) {
            if (next.strCondition == pdu.GetSubId()) names.push_back(next.strName);
        }
        return names;
    }
    return {};
}

int32_t CommandRouteTable::FindPipe(const CoreFrame::CInnerProtocolStack& pdu) const {
    const Command* pCommand = Find(pdu);
    return pCommand ? pCommand->nPipe : 0;
}

const CommandRouteTable::Command* CommandRouteTable::Find(const CoreFrame::CInnerProtocolStack& pdu) const {
    const auto type = m_types.find(pdu.GetProtocolType());
    if (type == m_types.end()) return nullptr;
    const auto command = type->second.find(pdu.GetCmdId());
    return command == type->second.end() ? nullptr : &command->second;
}

void CommandRouteTable::AddRows(const std::string& strType, const Row* pRows, size_t nRows) {
    CommandMap& commands = m_types[strType];
    for (const Row& row : std::span(pRows, nRows))
        commands[std::to_string(row.nCommand)] = {row.nPipe, {{row.szFunction, {}}}};
}

bool CommandRouteTable::AddText(const std::string& strText) {
    CJson json;
    if (!json.Parse(strText)) return false;
    const CJsonView types = json.View()["server-app"]["command-type"];
    if (IsMissing(types)) return false;
    for (const CJsonView type : GetList(types)) {
        if (IsMissing(type["command"])) break;  // the rest isn't read either
        m_types[type["type"].Or("")] = ReadCommands(type["command"]);
    }
    return true;
}

CommandRouteTable::CommandMap CommandRouteTable::ReadCommands(CJsonView commands) {
    CommandMap map;
    for (const CJsonView command : GetList(commands)) {
        if (IsMissing(command["deal-function"])) break;  // nor are those behind it
        map[command["id"].Or("")] = ReadCommand(command);
    }
    return map;
}

CommandRouteTable::Command CommandRouteTable::ReadCommand(CJsonView command) {
    Command result;
    result.nPipe = ReadNumber(command["Pipe"]);
    for (const CJsonView function : GetList(command["deal-function"])) {
        if (ReadNumber(function["entrance"]) != 1) continue;
        DealFunction& deal = result.functions.emplace_back();
        deal.strName = function["funcName"].Or("");
        if (IsMissing(function["next-function"])) break;
        m_bHasNextFunctions = true;
        for (const CJsonView next : GetList(function["next-function"]))
            deal.next.push_back({next["funcName"].Or(""), next["condition"].Or("")});
    }
    return result;
}

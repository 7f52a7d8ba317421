#include "framework/command_route_table.h"

#include <cstdlib>
#include <fstream>
#include <iterator>
#include <span>
#include <utility>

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
        {0xD2, kControl},                                       // CDvripLogin
        {0x90, kControl},                                       // CNVRSearch
        {0x02, kControl},  {0x04, kControl}, {0x81, kControl},  // CDDNSRequest
        {0xF3, kConfig},                                        // CImExDevConfig
        {0xA4, kConfig},                                        // CDevSystemInfo
        {0xA3, kConfig},                                        // CDevConfigInfo
        {0xA2, kConfig},                                        // CDevQueryLog
        {0xF5, kConfig},                                        // CJsonF5Config
        {0xF6, kConfig},                                        // CF6Protocol
        {0x11, kMedia},                                         // CRealPlay
        {0xBC, kMedia, 1},                                      // CRealMedia
        {0x80, kMedia},                                         // CSetIFrame
        {0xC1, kConfig},                                        // CDevConfigSet
        {0xC2, kMedia},                                         // CDevPlayback
        {0xBB, kMedia, 1},                                      // CPlaybackData
        {0xCC, kMedia},                                         // CDevPausePlayback
        {0xA5, kMedia},                                         // CDevQueryRecord
        {0x1D, kMedia, 2},                                      // CTalkData
        {0xCA, kMedia},                                         // CRecordTimeControl
        {0xC9, kMedia},                                         // CDevStopPlayback
        {0xCB, kMedia},                                         // CDevRecordVideo
        {0xD3, kMedia, 1},                                      // CIDVRDownload
        {0x12, kControl},                                       // CDevPTZControl
        {0x60, kControl},                                       // CDevControl
        {0xBA, kControl},                                       // CDevUpgrageAck
        {0xC7, kControl},                                       // CDevUpgrage
        {0x24, kConfig},                                        // CTimeManage
        {0x23, kConfig},                                        // CAlarmDeploy
        {0x1A, kConfig},                                        // CDevAlarminOnOff
        {0x1B, kConfig},                                        // CDevAlarmoutOnOff
        {0xA8, kConfig},                                        // CDevChannelName
        {0xA6, kConfig},                                        // CDevAccount
        {0xC5, kControl},                                       // CRecordControl
        {0x99, kControl},                                       // CNetKeyControl
        {0xC6, kConfig},                                        // CSetChannelName
        {0xCD, kConfig},                                        // CDevProtocal
        {0x83, kConfig},                                        // CDevDSPCapacity
        {0xA1, kAlarm},                                         // CDevStatus
        {0xB1, kAlarm},                                         // CDevStatusAck
        {0x68, kAlarm, 3},                                      // CDevAlarmEvent
        {0x69, kAlarm, 3},                                      // CDevAlarmEventAck
        {0xEE, kAlarm, 3},                                      // CIAlarmInfo
        {0x91, kConfig},                                        // CIPCOperate
        {0xF2, kConfig},                                        // CIAlarmFile
        {0x61, kConfig},                                        // CDevDealInfo
        {0x20, kConfig},                                        // CDevSerial
        {0x31, kControl},                                       // CInfoRefresh
        {0x44, kControl},                                       // CTunnelProto
    };
    static constexpr Row kInner[] = {
        {2001, kControl},   // CInterDeviceDiscon
        {3000, kConfig},    // CInterF6Common
        {3001, kAlarm, 3},  // CInterF6Alarm
        {3002, kAlarm, 3},  // CInterF6AlarmVideo
        {3003, kAlarm, 3},  // CInterF6AlarmPic
        {3004, kAlarm, 3},  // CInterF6AlarmSubscribe
        {3005, kAlarm},     // CInterF6AlarmVideoDownload
        {3006, kAlarm},     // CInterF6AlarmPicDownload
        {3007, kAlarm},     // CInterF6SensorNotify
        {4002, kMedia},     // CInterF6Playback
        {4003, kMedia},     // CInterF6StopPlayback
        {4100, kControl},   // CInterF6OpenComm
        {4101, kControl},   // CInterF6CloseComm
        {4102, kMedia},     // CInterF6CommData
        {2002, kControl},   // CInterDeviceConnect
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

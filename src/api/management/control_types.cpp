#include "api/management/control_types.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "api/f6/common_f6_api_server.h"
#include "config/dev_config_converter.h"
#include "config/state/alarm_io.h"
#include "config/state/disk_states.h"
#include "device/requests/control_requests.h"
#include "f6/remote_devices.h"
#include "qvnet/device_control.h"
#include "qvnet/system_info.h"
#include "runtime/byte_writer.h"
#include "runtime/public_time.h"
#include "runtime/settings.h"
#include "runtime/text_bytes.h"

static_assert(sizeof(QVNET_DISK_OPERATION) == 12 && sizeof(QVNET_OUTPUT_SWITCH) == 12);
static_assert(sizeof(QVNET_CONTROL_VALUES) == 12 && offsetof(QVNET_RECORD_CONTROL, byValue) == 4);
static_assert(offsetof(QVNET_PARTITION_LAYOUT, bySize) == 2 && offsetof(QVNET_NAMED_VALUE, nValue) == 32);

namespace {

struct CControlCall {
    int32_t nLoginID;
    int32_t nType;
    void* pParam;
    uint32_t nWaitMs;
    AX_OS::CRefPtr<CSDKDeviceInfo> device;  // for the types that need it

    // The parameter, of which the application may hold no more than what is used.
    template <class T>
    T Get(size_t nUsed = sizeof(T)) const {
        T value{};
        std::memcpy(&value, pParam, nUsed);
        return value;
    }
    char* GetText() const { return static_cast<char*>(pParam); }

    uint32_t Control(uint8_t nControl, uint32_t nParam1 = 0, uint32_t nParam2 = 0, std::string_view strData = {},
                     decltype(DevControlRequest)* pSend = DevControlRequest) const {
        const std::span data = TextAsBytes(strData);
        return pSend(nLoginID, nControl, static_cast<uint8_t>(nParam1), static_cast<uint8_t>(nParam2), data, nWaitMs);
    }
    uint32_t CallMethod(CF6JsonParser&& message, std::string_view strMethod) const {
        const int32_t bDone = CCommonF6ApiServer::ExecF6Method(nLoginID, message, strMethod, -1, nWaitMs);
        return bDone ? kSuccess : QVNET_ERROR_FAILED;
    }
};

// --- Commands of a few bytes

template <uint8_t nControl>
uint32_t SendCommand(const CControlCall& call) {
    return call.Control(nControl);
}

uint32_t SendCommand6(const CControlCall& call) {
    const auto values = call.Get<QVNET_CONTROL_VALUES>();
    return call.Control(6, values.dwValue2, values.dwValue1);
}

uint32_t SendCommand7(const CControlCall& call) {
    const auto values = call.Get<QVNET_CONTROL_VALUES>();
    return call.Control(7, values.dwValue1, values.dwValue2);
}

uint32_t SendText(const CControlCall& call) {
    call.GetText()[15] = '\0';
    return call.Control(8, 0, 0, call.GetText());
}

uint32_t SendCommand9(const CControlCall& call) {
    return call.Control(9, 0, call.Get<uint32_t>(), {}, BeginDevControl);
}

uint32_t SendCommand11(const CControlCall& call) {
    return call.Control(11, 0, call.Get<uint32_t>() != 0, {}, BeginDevControl);
}

uint32_t PressKey(const CControlCall& call) {
    const auto nKey = static_cast<uint8_t>(call.nType - QVNET_CONTROL_FIRST_KEY);
    return NetKeyControlRequest(call.nLoginID, {0, nKey}, call.nWaitMs);
}

template <uint8_t nOperation>
uint32_t SwitchOutput(const CControlCall& call) {
    constexpr uint8_t kUnchanged = 2;
    const auto output = call.Get<QVNET_OUTPUT_SWITCH>();
    const auto nOutput = static_cast<uint32_t>(output.nOutput);
    CIoStates states;
    if (nOutput >= states.size()) return QVNET_ERROR_PARAMETER;
    states.fill(kUnchanged);
    states[nOutput] = output.bOn != 0;
    return AlarmOutOnOffRequest(call.nLoginID, nOperation, states, call.nWaitMs);
}

// --- Disks

constexpr uint8_t kDiskControl = 3;
constexpr uint32_t kDiskBits = 0x0F;  // of a partition's identifier

uint32_t QueryPartitionAbility(const CControlCall& call, QVNET_PARTITION_ABILITY& ability) {
    constexpr int32_t kPartitionAbility = 321;
    uint32_t nLength = 0;
    return CDevConfigConverter::QuerySystemInfo(call.nLoginID, kPartitionAbility, &ability, sizeof(ability), &nLength,
                                                call.nWaitMs);
}

uint32_t OperateDisk(const CControlCall& call) {
    const auto operation = call.Get<QVNET_DISK_OPERATION>();
    const auto nPartition = FindPartition(call.nLoginID, operation.nDisk);
    if (!nPartition) return QVNET_ERROR_NO_PARTITION;
    QVNET_PARTITION_ABILITY ability{};
    const bool bDivided = QueryPartitionAbility(call, ability) == kSuccess && ability.dwSupportPart != 0;
    CControlCall start = call;
    start.nWaitMs = 1000;
    return start.Control(kDiskControl, bDivided ? *nPartition & kDiskBits : *nPartition, operation.dwOperation,
                         std::to_string(*nPartition) + "&&", BeginDevControl);
}

uint32_t DivideDisk(const CControlCall& call) {
    constexpr uint8_t kDivide = 6;
    constexpr size_t kTextSize = 1024;
    constexpr size_t kHead = offsetof(QVNET_PARTITION_LAYOUT, bySize);
    auto layout = call.Get<QVNET_PARTITION_LAYOUT>(kHead);
    QVNET_PARTITION_ABILITY ability{};
    if (const uint32_t nError = QueryPartitionAbility(call, ability)) return nError;
    if (static_cast<int32_t>(ability.dwSupportPart) < 1) return QVNET_ERROR_NO_DISK;
    if (static_cast<int32_t>(ability.dwMaxPartNum) < layout.byCount) return QVNET_ERROR_PARAMETER;
    const auto nPartition = FindPartition(call.nLoginID, layout.byDisk);
    if (!nPartition) return QVNET_ERROR_NO_PARTITION;

    if (layout.byCount > std::size(layout.bySize)) return QVNET_ERROR_PARAMETER;
    layout = call.Get<QVNET_PARTITION_LAYOUT>(kHead + layout.byCount);
    std::string strText;
    for (const uint8_t nSize : std::span(layout.bySize, layout.byCount))
        strText += "PartSize:" + std::to_string(nSize) + "\r\n";
    strText += "\r\n";
    if (strText.size() >= kTextSize) return QVNET_ERROR_PARAMETER;
    return call.Control(kDiskControl, *nPartition & kDiskBits, kDivide, strText);
}

// --- Recording

template <uint8_t nAction>
uint32_t ControlRecord(const CControlCall& call) {
    const auto control = call.Get<QVNET_RECORD_CONTROL>(offsetof(QVNET_RECORD_CONTROL, byReserved));
    return RecordControlRequest(call.nLoginID, {control.dwValue, {control.byValue, 1, nAction}}, {}, call.nWaitMs);
}

// Here the years go round every 64.
uint32_t PackTime(const DateTime& time) {
    auto fields = FromPublicTime(time);
    fields.nYear = 2000 + ((fields.nYear - 2000) & 63);
    return PackDateTime(fields);
}

uint32_t ControlRecordTime(const CControlCall& call) {
    const auto record = call.Get<RecordFileInfo>();
    const uint32_t nKind = record.byRecordType == QVNET_RECORD_CARD ? 0 : 0x20 | (record.byRecordType & 3U) << 6;
    CByteWriter block;
    block.U32(nKind | (record.nChannel & 0x0F));
    block.U32(PackTime(record.stStartTime));
    block.U32(PackTime(record.stEndTime));
    block.U32(record.nLength);
    block.U32(record.nCluster);
    block.U8(static_cast<uint8_t>(record.nDisk));
    block.U8(record.byExtra2);
    block.U8(record.byExtra1);
    block.U8(0);
    return RecordControlRequest(call.nLoginID, {0, {0, 0, 2}}, block.GetData(), call.nWaitMs);
}

// --- Information texts

template <uint8_t nField>
uint32_t WriteInfo(const CControlCall& call, std::span<const uint8_t> data) {
    return DevDealInfoRequest(call.nLoginID, {2, nField}, data, call.nWaitMs);
}

// The text travels with its whole length and two bytes more, which are zeros from where it is cut.
template <uint8_t nField, size_t nMostBytes, bool bOneLine>
uint32_t WriteInfoText(const CControlCall& call) {
    char* const szText = call.GetText();
    const size_t nLength = strnlen(szText, nMostBytes + 1);
    if (nLength > nMostBytes) return QVNET_ERROR_PARAMETER;
    if (bOneLine) std::replace(szText, szText + nLength, '\n', '\0');
    std::vector<uint8_t> data(szText, szText + std::strlen(szText));
    data.resize(nLength + 2);
    const auto nKey = static_cast<uint8_t>(GetSettingNumber("info.key", 0x5A));
    for (uint8_t& nByte : data)
        nByte ^= nKey;
    return WriteInfo<nField>(call, data);
}

uint32_t WriteEmptyInfo(const CControlCall& call) {
    return WriteInfo<2>(call, {});
}

// --- Factory settings, and the cameras of a recorder

bool HasOneChannel(const CControlCall& call) {
    return call.device->GetInfo(kInfoChannelCount) == 1;
}

uint32_t RestoreExcept(const CControlCall& call) {
    if (HasOneChannel(call)) return call.CallMethod(CF6JsonRemoteDeviceRestoreExcept(), "configManager.restoreExcept");
    return call.Control(10, 0, 0, {call.GetText(), sizeof(uint32_t)});
}

uint32_t Restore(const CControlCall& call) {
    const bool bF6 = (call.pParam && call.Get<uint32_t>() != 0) || HasOneChannel(call);
    return bF6 ? call.CallMethod(CF6JsonRemoteDeviceRestore(), "configManager.restore") : call.Control(12);
}

uint32_t RestartRemoteDevice(const CControlCall& call) {
    const auto nChannel = call.Get<uint32_t>();  // a negative one is too large
    if (nChannel >= call.device->GetInfo(kInfoChannelCount)) return QVNET_ERROR_PARAMETER;
    CF6JsonRemoteDeviceGroup group(nChannel);
    std::array<uint8_t, 32> id{};
    size_t nLength = 0;
    CCommonF6ApiServer::CallF6Method(call.nLoginID, group, "configManager.getConfig", id, nLength, -1, call.nWaitMs);
    if (id[0] == 0) return QVNET_ERROR_FAILED;
    CF6JsonRemoteDeviceRestart restart;
    restart.m_pInput = reinterpret_cast<const char*>(id.data());
    return call.CallMethod(std::move(restart), "RemoteDeviceManager.restartRemoteDevice");
}

// --- Types that send nothing

template <uint32_t nResult>
uint32_t Return(const CControlCall&) {
    return nResult;
}

uint32_t CheckText(const CControlCall& call) {
    return *call.GetText() == '\0' ? QVNET_ERROR_PARAMETER : QVNET_ERROR_FAILED;
}

uint32_t CheckNamedValue(const CControlCall& call) {
    return call.Get<QVNET_NAMED_VALUE>().nValue < 1 ? QVNET_ERROR_PARAMETER : CheckText(call);
}

// --- The table

enum ENeeds : uint8_t { kNothing = 0, kParameter = 1, kDevice = 2 };

struct CControlType {
    int32_t nType;
    uint32_t (*pRun)(const CControlCall& call);
    uint8_t nNeeds = kParameter;
};

constexpr CControlType kControlTypes[] = {
    {QVNET_CONTROL_REBOOT, SendCommand<1>, kNothing},
    {QVNET_CONTROL_SHUT_DOWN, SendCommand<2>, kNothing},
    {QVNET_CONTROL_DISK, OperateDisk},
    {QVNET_CONTROL_FIRST_KEY, PressKey, kNothing},  // stands for all keys
    {QVNET_CONTROL_NOTHING, Return<kSuccess>, kNothing},
    {QVNET_CONTROL_ALARM_OUTPUT, SwitchOutput<0>},
    {QVNET_CONTROL_COMMAND_6, SendCommand6},
    {QVNET_CONTROL_COMMAND_7, SendCommand7},
    {QVNET_CONTROL_RECORD_1, ControlRecord<1>},
    {QVNET_CONTROL_RECORD_0, ControlRecord<0>},
    {QVNET_CONTROL_INFO_0, WriteInfoText<0, 8, false>},
    {QVNET_CONTROL_INFO_1, WriteInfoText<1, 1024, true>},
    {QVNET_CONTROL_INFO_2, WriteEmptyInfo, kNothing},
    {QVNET_CONTROL_INFO_3, WriteInfoText<3, 1024, true>},
    {QVNET_CONTROL_RESTORE_EXCEPT, RestoreExcept, kDevice | kParameter},
    {QVNET_CONTROL_TEXT, SendText},
    {QVNET_CONTROL_COMMAND_9, SendCommand9},
    {QVNET_CONTROL_OUTPUT_SWITCH, SwitchOutput<101>},
    {QVNET_CONTROL_RECORD_TIME, ControlRecordTime},
    {QVNET_CONTROL_PARTITIONS, DivideDisk},
    {QVNET_CONTROL_RESERVED_203, Return<QVNET_ERROR_FAILED>},
    {QVNET_CONTROL_RECORD_2, ControlRecord<2>},
    {QVNET_CONTROL_RECORD_3, ControlRecord<3>},
    {QVNET_CONTROL_RECORD_4, ControlRecord<4>},
    {QVNET_CONTROL_COMMAND_11, SendCommand11},
    {QVNET_CONTROL_RESERVED_208, CheckNamedValue},
    {QVNET_CONTROL_RESERVED_209, CheckText},
    {QVNET_CONTROL_RESTORE, Restore, kDevice},
    {QVNET_CONTROL_RESTART_REMOTE, RestartRemoteDevice, kDevice | kParameter},
};

}  // namespace

uint32_t ControlDevice(int32_t nLoginID, int32_t nType, void* pParam, uint32_t nWaitMs) {
    const bool bKey = nType >= QVNET_CONTROL_FIRST_KEY && nType <= QVNET_CONTROL_LAST_KEY;
    const auto row = std::ranges::find(kControlTypes, bKey ? QVNET_CONTROL_FIRST_KEY : nType, &CControlType::nType);
    if (row == std::end(kControlTypes)) return QVNET_ERROR_FAILED;
    const auto device = CSDKDeviceInfo::Find(nLoginID);
    if ((row->nNeeds & kDevice) != 0 && !device) return QVNET_ERROR_INVALID_HANDLE;
    if ((row->nNeeds & kParameter) != 0 && !pParam) return QVNET_ERROR_PARAMETER;
    return row->pRun({nLoginID, nType, pParam, nWaitMs, device});
}

#include "config/state/alarm_io.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <mutex>
#include <vector>

#include "device/endpoint/sdk_device_info.h"
#include "device/requests/request.h"
#include "protocol/alarm_messages.h"

static_assert(sizeof(AlarmIoState) == 4);
static_assert(sizeof(AlarmOutputAction) == 8);
static_assert(sizeof(AlarmOutputControl) == 32);

namespace {

constexpr uint8_t kUnchanged = 2;

uint32_t GetCount(int32_t nLoginID, EInfoNumber eCount) {
    const auto device = CSDKDeviceInfo::Find(nLoginID);
    return device ? device->GetInfo(eCount) : 0;
}

CIoStates NoChanges() {
    CIoStates states;
    states.fill(kUnchanged);
    return states;
}

// The application's records, which may stand anywhere in memory.
template <class Record>
std::vector<Record> TakeRecords(const void* pRecords, uint32_t nSize) {
    std::vector<Record> records(nSize / sizeof(Record));
    if (!records.empty()) std::memcpy(records.data(), pRecords, records.size() * sizeof(Record));
    return records;
}

// Puts the states in. False when an input or output isn't there.
template <class Record>
bool PutStates(const std::vector<Record>& records, uint32_t nLast, CIoStates& states) {
    for (const Record& record : records) {
        if (record.wIndex >= states.size() || record.wIndex > nLast) return false;
        states[record.wIndex] = static_cast<uint8_t>(record.wState);
    }
    return true;
}

// --- Outputs that are switched by hand number their states differently from the device.

constexpr uint8_t kToApplication[] = {1, 2, 0};
constexpr uint8_t kToDevice[] = {2, 0, 1};

uint32_t QueryOutputControl(const CIoStates& states, uint32_t nOutputs, void* pRecords, uint32_t nSize) {
    nOutputs = std::min<uint32_t>(nOutputs, states.size());
    if (!pRecords) return nOutputs;
    std::vector<AlarmOutputControl> records = TakeRecords<AlarmOutputControl>(pRecords, nSize);
    records.resize(std::min<size_t>(records.size(), nOutputs));
    for (size_t i = 0; i < records.size(); ++i) {
        records[i].wIndex = static_cast<uint16_t>(i);
        if (states[i] < std::size(kToApplication)) records[i].wState = kToApplication[states[i]];
    }
    if (!records.empty()) std::memcpy(pRecords, records.data(), records.size() * sizeof(records[0]));
    return nOutputs;
}

uint32_t ControlOutputs(int32_t nLoginID, std::vector<AlarmOutputControl> records) {
    // All outputs are read and written back as one: two threads that switch different ones must not undo each other.
    const auto device = CSDKDeviceInfo::Find(nLoginID);
    std::unique_lock<std::mutex> lock;
    if (device) lock = std::unique_lock(device->GetConfigMutex());
    CIoStates states;
    const uint32_t nResult = AlarmDeployRequest(nLoginID, 5, states);
    if (nResult != kSuccess) return nResult;
    for (AlarmOutputControl& record : records)
        if (record.wState < std::size(kToDevice)) record.wState = kToDevice[record.wState];
    if (!PutStates(records, GetCount(nLoginID, kInfoAlarmOutputs), states)) return QVNET_ERROR_PARAMETER;
    return AlarmDeployRequest(nLoginID, 6, states);
}

// --- The others

uint32_t QueryStates(const CIoStates& states, void* pRecords, uint32_t nSize) {
    const auto nCount =
        static_cast<uint32_t>(std::ranges::find_if(states, [](uint8_t nState) { return nState > 1; }) - states.begin());
    std::vector<AlarmIoState> records(pRecords ? std::min<size_t>(nSize / sizeof(AlarmIoState), nCount) : 0);
    for (size_t i = 0; i < records.size(); ++i)
        records[i] = {static_cast<uint16_t>(i), states[i]};
    if (!records.empty()) std::memcpy(pRecords, records.data(), records.size() * sizeof(records[0]));
    return nCount;
}

// One request for each record; the first failure is returned.
uint32_t ActOnOutputs(int32_t nLoginID, const std::vector<AlarmOutputAction>& records) {
    uint32_t nResult = kSuccess;
    for (const AlarmOutputAction& record : records) {
        CIoStates states = NoChanges();
        if (record.wIndex >= states.size()) break;
        states[record.wIndex] = record.byState;
        const uint32_t nOne = AlarmOutOnOffRequest(nLoginID, static_cast<uint8_t>(record.dwOperation + 1), states);
        if (nResult == kSuccess) nResult = nOne;
    }
    return nResult;
}

uint32_t SwitchOutputs(int32_t nLoginID, const std::vector<AlarmIoState>& records) {
    constexpr uint8_t kSwitch = 101;
    CIoStates states = NoChanges();
    PutStates(records, UINT32_MAX, states);  // up to the first that isn't there
    return AlarmOutOnOffRequest(nLoginID, kSwitch, states);
}

}  // namespace

uint32_t AlarmDeployRequest(int32_t nLoginID, uint8_t nOperation, CIoStates& states, uint32_t nWaitMs) {
    const bool bWrite = nOperation == 2 || nOperation == 3 || nOperation == 6;
    if (nLoginID <= 0) return QVNET_ERROR_PARAMETER;
    const auto request = CAlarmDeploy::Create();
    request->SetDirect(true);
    request->m_nOperation = nOperation;
    if (bWrite) request->m_states = states;
    return AskDevice<CAlarmDeployAck>(nLoginID, request, nWaitMs, {}, [&](const CAlarmDeployAck& ack) {
        if (ack.m_nResult != 0) return QVNET_ERROR_FAILED;
        if (!bWrite) states = ack.m_states;
        return kSuccess;
    });
}

uint32_t AlarmOutOnOffRequest(int32_t nLoginID, uint8_t nOperation, const CIoStates& states, uint32_t nWaitMs) {
    if (nLoginID <= 0) return QVNET_ERROR_PARAMETER;
    const auto request = CDevAlarmoutOnOff::Create();
    request->SetDirect(true);
    request->m_nType = nOperation;
    request->m_states = states;
    return AskDevice<CDevAlarmoutOnOffAck>(nLoginID, request, nWaitMs, {}, [](const CDevAlarmoutOnOffAck& ack) {
        return ack.m_nResult == 0 ? kSuccess : QVNET_ERROR_FAILED;
    });
}

uint32_t QueryIOControlState(int32_t nLoginID, int32_t nType, void* pRecords, uint32_t nSize, uint32_t* pnCount,
                             uint32_t nWaitMs) {
    if (nLoginID < 1 || !pnCount) return QVNET_ERROR_PARAMETER;
    if (nType != QVNET_IO_ALARM_INPUT && nType != QVNET_IO_ALARM_OUTPUT && nType != QVNET_IO_OUTPUT_CONTROL) {
        return QVNET_ERROR_PARAMETER;
    }
    const bool bControl = nType == QVNET_IO_OUTPUT_CONTROL;
    const uint8_t nOperation = bControl ? 5 : nType == QVNET_IO_ALARM_OUTPUT ? 1 : 0;
    CIoStates states;
    const uint32_t nResult = AlarmDeployRequest(nLoginID, nOperation, states, nWaitMs);
    if (nResult != kSuccess) return nResult;
    *pnCount = bControl ? QueryOutputControl(states, GetCount(nLoginID, kInfoAlarmOutputs), pRecords, nSize)
                        : QueryStates(states, pRecords, nSize);
    return kSuccess;
}

uint32_t IOControl(int32_t nLoginID, int32_t nType, const void* pRecords, uint32_t nSize) {
    if (nLoginID < 1 || !pRecords || nSize < 1) return QVNET_ERROR_PARAMETER;
    CIoStates states = NoChanges();
    switch (nType) {
        case QVNET_IO_ALARM_INPUT:
            if (!PutStates(TakeRecords<AlarmIoState>(pRecords, nSize), GetCount(nLoginID, kInfoMostInputs), states)) {
                return QVNET_ERROR_PARAMETER;
            }
            return AlarmDeployRequest(nLoginID, 2, states);
        case QVNET_IO_ALARM_OUTPUT:
            if (!PutStates(TakeRecords<AlarmIoState>(pRecords, nSize), GetCount(nLoginID, kInfoAlarmOutputs), states)) {
                return QVNET_ERROR_PARAMETER;
            }
            return AlarmOutOnOffRequest(nLoginID, 0, states);
        case QVNET_IO_OUTPUT_ACTION:
            return ActOnOutputs(nLoginID, TakeRecords<AlarmOutputAction>(pRecords, nSize));
        case QVNET_IO_OUTPUT_SWITCH:
            return SwitchOutputs(nLoginID, TakeRecords<AlarmIoState>(pRecords, nSize));
        case QVNET_IO_OUTPUT_CONTROL:
            return ControlOutputs(nLoginID, TakeRecords<AlarmOutputControl>(pRecords, nSize));
        default:
            return kSuccess;
    }
}

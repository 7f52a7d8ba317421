#include "device/endpoint/analytics_debug.h"

#include <cstddef>
#include <cstring>
#include <span>
#include <vector>

#include "device/endpoint/alarm_backlog.h"
#include "device/endpoint/login_callbacks.h"
#include "protocol/alarm_messages.h"

static_assert(sizeof(IVA_ALARM_DEBUG) == 20);
static_assert(sizeof(IVA_SCENE_DEBUG) == 244);
static_assert(sizeof(IVA_SCENE_DEBUG_EX) == 484);
static_assert(sizeof(IVA_STAFF_DEBUG) == 732);
static_assert(sizeof(IVA_DEBUG_INFO) == 3076 && offsetof(IVA_DEBUG_INFO, dwData) == 1028);

namespace {

using Bytes = std::span<const uint8_t>;

template <class Record, const auto& slot>
void TellRecord(CApiCommMdl& endpoint, int32_t nSubType, Bytes bytes) {
    Record record{};
    if (bytes.size() == sizeof(record)) std::memcpy(&record, bytes.data(), sizeof(record));
    CallApplication(endpoint, slot, nSubType, record);
}

void TellInfo(CApiCommMdl& endpoint, int32_t nSubType, Bytes bytes) {
    IVA_DEBUG_INFO info{};
    uint8_t padded[sizeof(info.dwValue) + sizeof(info.dwData)] = {};
    std::memcpy(padded, bytes.data(), std::min(bytes.size(), sizeof(padded)));
    std::memcpy(&info.dwValue, padded, sizeof(info.dwValue));
    std::memcpy(info.dwData, padded + sizeof(info.dwValue), sizeof(info.dwData));
    CallApplication(endpoint, kDebugInfoCallback, nSubType, &info, 0);
}

constexpr size_t kAnyLength = 0;

constexpr struct {
    EDebugKind eKind;
    size_t nLength;
    void (*pTell)(CApiCommMdl& endpoint, int32_t nSubType, Bytes bytes);
} kKinds[] = {
    {kAlarmDebug, kAnyLength, TellRecord<IVA_ALARM_DEBUG, kAlarmDebugCallback>},
    {kSsbDebug, kAnyLength, TellRecord<IVA_SCENE_DEBUG, kSsbDebugCallback>},
    {kBzsDebug, sizeof(IVA_SCENE_DEBUG), TellRecord<IVA_SCENE_DEBUG, kBzsDebugCallback>},
    {kBzsDebug, sizeof(IVA_SCENE_DEBUG_EX), TellRecord<IVA_SCENE_DEBUG_EX, kBzsDebugExCallback>},
    {kFaceDebug, kAnyLength, TellRecord<IVA_SCENE_DEBUG, kFaceDebugCallback>},
    {kStaffDebug, kAnyLength, TellRecord<IVA_STAFF_DEBUG, kStaffDebugCallback>},
    {kDebugInfo, kAnyLength, TellInfo},
};

}  // namespace

void CopyAlarmRecord(CApiCommMdl& endpoint, CAlarmBacklog& backlog, const CDevAlarmEventAck& event) {
    constexpr uint8_t kRecord = 1;
    if (event.m_nByte8 != kRecord) return;
    const Bytes extension = event.GetExtBuffer();
    const uint32_t nKind = endpoint.GetLoginParam(&LoginParam::nDebugKind);
    for (const auto& row : kKinds) {
        if (row.eKind != nKind || (row.nLength != kAnyLength && row.nLength != extension.size())) continue;
        backlog.Tell(extension.size(), [&endpoint, &row, nSubType = event.m_nByte13,
                                        bytes = std::vector(extension.begin(), extension.end())] {
            if (endpoint.GetLoginParam(&LoginParam::nDebugKind) == row.eKind) row.pTell(endpoint, nSubType, bytes);
        });
    }
}

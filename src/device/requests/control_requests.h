// What makes a device do something: the same kind of functions as in device_requests.h, with the same results.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>

#include "device/requests/answer_buffer.h"
#include "runtime/date_time.h"

uint32_t DevControlRequest(int32_t nLoginID, uint8_t nControl, uint8_t nParam1, uint8_t nParam2,
                           std::span<const uint8_t> data = {}, uint32_t nWaitMs = 0);
// For work that may take longer than the wait: a device that has been told and doesn't answer is at it.
uint32_t BeginDevControl(int32_t nLoginID, uint8_t nControl, uint8_t nParam1, uint8_t nParam2,
                         std::span<const uint8_t> data = {}, uint32_t nWaitMs = 0);

// Writes information into the device, such as the text lines of a channel.
uint32_t DevDealInfoRequest(int32_t nLoginID, const std::array<uint8_t, 5>& fields, std::span<const uint8_t> data,
                            uint32_t nWaitMs = 0);
uint32_t InfoRefreshRequest(int32_t nLoginID, uint8_t nChannel, uint8_t nParam1, uint8_t nParam2,
                            std::span<const uint8_t> data, uint32_t nWaitMs = 0);

// Reads the device's clock, or sets it. The time changes only when it was read.
uint32_t TimeManageRequest(int32_t nLoginID, bool bRead, CDateTime& time, uint32_t nWaitMs = 0);

// The names of all channels, with "&&" between them.
uint32_t SetChannelNameRequest(int32_t nLoginID, std::string_view strNames, uint32_t nWaitMs = 0);

// One byte for each channel says how it records.
uint32_t RecordControlRequest(int32_t nLoginID, std::span<const uint8_t> states, uint32_t nWaitMs = 0);
struct CRecordCommand {
    uint32_t nValue = 0;
    std::array<uint8_t, 3> params{};
};
uint32_t RecordControlRequest(int32_t nLoginID, const CRecordCommand& command, std::span<const uint8_t> data = {},
                              uint32_t nWaitMs = 0);

// A key of the network keyboard. The last two bytes aren't sent.
uint32_t NetKeyControlRequest(int32_t nLoginID, const std::array<uint8_t, 7>& key, uint32_t nWaitMs = 0);

// Cameras of a recorder: looks for them, works on them.
uint32_t NVRSearchRequest(int32_t nLoginID, bool bStart, uint8_t nSearchType);
uint32_t IPCOperateRequest(int32_t nLoginID, bool bOn, uint8_t nValue);

// Subscribes to alarms, or asks for them. The record: the operation (1 ask, 2 subscribe, 3 unsubscribe), the class of
// alarms and four bytes for it; two words from byte 8 on. An answer that is too long for its buffer is cut.
uint32_t AlarmEventRequest(int32_t nLoginID, std::span<const uint8_t, 16> record, CAnswerBuffer answer = nullptr);

// Questions to a device about itself: its configuration, what it is and can do, its log, its recordings, its accounts.
//
// Each function asks one question through a login and waits for the answer, on the calling thread and for the given
// time at most; a wait of 0 is the one of the network parameters. It returns 0 or the reason of its failure and leaves
// the last error alone. What the types and operations mean is between the caller and the device.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "device/requests/answer_buffer.h"
#include "qvnet/record_query.h"

// --- Configuration blocks. The index is a channel or the number of an entry, where the type has several blocks.

// Empties the answer first. A block of type 13 or 14 begins with four characters, a number of the device.
// Says, for who asks, when the block may be another one, which an earlier question was about.
uint32_t QueryDevConfig(int32_t nLoginID, int32_t nType, uint32_t nIndex, CAnswerBuffer answer, uint32_t nWaitMs = 0,
                        bool* pbInDoubt = nullptr);
uint32_t SetupDevConfig(int32_t nLoginID, int32_t nType, uint32_t nIndex, std::span<const uint8_t> data,
                        uint32_t nWaitMs = 0);

// --- Information

// These two empty the answer first.
uint32_t QueryDevSystemInfo(int32_t nLoginID, int32_t nType, CAnswerBuffer answer, uint32_t nWaitMs = 0);
uint32_t QueryDSPCapacity(int32_t nLoginID, uint8_t nType, uint8_t nChannel, CAnswerBuffer answer,
                          uint32_t nWaitMs = 0);

// The names of the channels: a text with "&&" between them for type 1, fields of 32 bytes for type 0.
uint32_t QueryDevChannelName(int32_t nLoginID, uint8_t nType, CAnswerBuffer answer, uint32_t nWaitMs = 0);

// The protocols that the device knows.
struct CProtocolValues {
    uint8_t nByte = 0;
    uint32_t nWord = 0;
};
uint32_t DevProtocalRequest(int32_t nLoginID, uint8_t nList, uint8_t nSelector, CAnswerBuffer answer,
                            CProtocolValues& values, uint32_t nWaitMs = 0);

// --- Log and recordings

struct CLogQuery {
    uint8_t nForm = 1;  // 1 by type, 2 by a condition
    uint8_t nLogType = 0;
    uint8_t nXml = 0;  // 1 for an answer in XML
    std::string strCondition;
};
uint32_t QueryDevLog(int32_t nLoginID, const CLogQuery& query, CAnswerBuffer answer, uint32_t nWaitMs = 0);  // empties

// Gives a list of entries, which is empty when there is no recording.
uint32_t QueryDevRecord(int32_t nLoginID, const RecordQueryParam& query, CAnswerBuffer answer, uint32_t nWaitMs = 0);

// --- Accounts. The operations 1, 5, 9 and 11 ask, the others change.

uint32_t DevAccountRequest(int32_t nLoginID, uint8_t nOperation, std::string_view strData, CAnswerBuffer answer,
                           uint32_t nWaitMs = 0);
// What a device's answer to a change means.
uint32_t MapDeviceError(int32_t nOperation, uint32_t nDeviceResult);

// --- F5: a JSON text for a JSON text

struct CF5Result {
    uint8_t nResult = 0;
    uint8_t nSecondResult = 0;
};
// The device's results are kept when it has answered in JSON, also for a refusal.
uint32_t F5JsonRequest(int32_t nLoginID, std::string_view strJson, CAnswerBuffer answer, CF5Result& result,
                       uint32_t nWaitMs = 0);

// --- A server that knows where devices are. The login needs no device.

struct CResolveQuery {
    uint8_t nKind = 0;
    uint8_t nSubKind = 0;
    std::string strServer;  // dotted
    uint32_t nPort = 0;
    std::string strName;
};
uint32_t QueryIPByResolveSvr(int32_t nLoginID, const CResolveQuery& query, CAnswerBuffer answer, uint32_t nWaitMs = 0);

// How a device is asked for something: send, wait, judge, copy.
//
//   const auto request = CDevSystemInfo::Create();
//   request->m_nType = 7;
//   return AskDevice<CDevSystemInfoAck>(nLoginID, request, nWaitMs, {}, [&](const CDevSystemInfoAck& ack) {
//       return ack.m_nResult == 0 ? answer.Put(ack.GetExtBuffer()) : QVNET_ERROR_FAILED;
//   });
//
// The requests themselves stand in device_requests.h, control_requests.h, device_status.h and f6_calls.h. A new one is
// a function like the above.
#pragma once

#include <cstdint>
#include <optional>

#include "message/protocol_message.h"
#include "runtime/error_codes.h"

// What a request returns for the failures that all requests have in common.
struct CRequestPolicy {
    uint32_t nNoLogin = QVNET_ERROR_INVALID_HANDLE;
    uint32_t nNoAnswer = QVNET_ERROR_NO_ANSWER;
    // The same for a request that has gone out: kSuccess for work that may take longer than the wait.
    std::optional<uint32_t> nSilence{};
    // The connection to the device has refused the request, or couldn't read the answer. Without a code of its own
    // (kSuccess) such an answer is judged like any other.
    uint32_t nRefused = QVNET_ERROR_FAILED;
};

// A wait of 0 is the one of the network parameters.
uint32_t ExchangePdu(int32_t nLoginID, const CoreFrame::CPduRef& request, uint32_t nWaitMs,
                     const CRequestPolicy& policy, CoreFrame::CPduRef& answer);

// The judge gets the answer and gives the result.
template <class Ack, class Judge>
uint32_t AskDevice(int32_t nLoginID, const CoreFrame::CPduRef& request, uint32_t nWaitMs, const CRequestPolicy& policy,
                   Judge judge) {
    CoreFrame::CPduRef answer;
    const uint32_t nResult = ExchangePdu(nLoginID, request, nWaitMs, policy, answer);
    if (nResult != kSuccess || !answer) return nResult;
    const auto ack = answer.Cast<Ack>();
    return ack ? static_cast<uint32_t>(judge(*ack)) : QVNET_ERROR_WRONG_ANSWER;
}

/*
 * Sends one request over a login, waits, and turns the outcome into success or one of the policy's
 * codes.
 */
#include "device/requests/request.h"

#include <algorithm>

#include "device/endpoint/api_comm_mdl.h"
#include "runtime/text.h"

using CoreFrame::CPduRef;

uint32_t ExchangePdu(int32_t nLoginID, const CPduRef& request, uint32_t nWaitMs, const CRequestPolicy& policy,
                     CPduRef& answer) {
    const auto apiMdl = CApiCommMdl::Find(nLoginID);
    if (!apiMdl) return policy.nNoLogin;
    // A larger wait would turn negative in the cast, so 0xFFFFFFFF becomes 2147483647.
    request->SetTimeout(static_cast<int32_t>(std::min<uint32_t>(nWaitMs, INT32_MAX)));
    answer = apiMdl->Request(request);
    if (!answer) return request->IsSent() ? policy.nSilence.value_or(policy.nNoAnswer) : policy.nNoAnswer;
    return TextToInt(answer->GetSubId()) == 0 ? kSuccess : policy.nRefused;
}

// Users and groups of a device.
#include "device/device_requests.h"
#include "device/request.h"
#include "protocol/query_messages.h"

namespace {

struct CAccountError {
    int32_t nOperation;
    uint32_t nDeviceResult;
    uint32_t nCode;
};

constexpr CAccountError kAccountErrors[] = {
    // clang-format off
    { 2, 1, 0x80000007}, { 2,  2, 0x8000008C}, { 2,  3, 0x8000008E}, { 2, 11, 0x80000166},
    { 3, 1, 0x80000007}, { 3,  4, 0x8000008D}, { 3,  5, 0x8000008F}, { 3,  6, 0x80000019},
    { 4, 1, 0x80000007}, { 4,  2, 0x80000091}, { 4,  4, 0x8000008D}, { 4,  5, 0x80000090}, { 4,  6, 0x80000019},
    { 6, 1, 0x80000007}, { 6,  2, 0x80000092}, { 6,  4, 0x8000008D}, { 6,  6, 0x80000094}, { 6, 12, 0x80000167},
    { 7, 1, 0x80000007}, { 7,  4, 0x80000093}, { 7,  6, 0x80000019},
    { 8, 1, 0x80000007}, { 8,  2, 0x80000092}, { 8,  4, 0x80000093}, { 8,  6, 0x80000094},
    {10, 1, 0x80000007}, {10,  6, 0x80000019}, {10,  8, 0x80000096}, {10,  9, 0x80000097}, {10, 10, 0x80000095},
    {10, 11, 0x80000056},
    // clang-format on
};

bool IsAccountQuery(uint8_t nOperation) {
    return nOperation == 1 || nOperation == 5 || nOperation == 9 || nOperation == 11;
}

uint32_t PutAccounts(const CDevAccountAck& ack, CAnswerBuffer answer) {
    const auto accounts = ack.GetExtBuffer();
    if (accounts.empty()) return kErrorWrongAnswer;
    switch (ack.m_nResult) {
        case 0:
            return answer.Put(accounts);
        case 3:
            return 0x8000001F;
        case 6:
            return kErrorNoRight;
        default:
            return kErrorWrongAnswer;
    }
}

}  // namespace

uint32_t MapDeviceError(int32_t nOperation, uint32_t nDeviceResult) {
    if (nOperation < 2 || nOperation > 10 || nOperation == 5 || nOperation == 9) return kErrorParameter;
    if (nDeviceResult == 0) return kSuccess;
    for (const CAccountError& error : kAccountErrors) {
        if (error.nOperation == nOperation && error.nDeviceResult == nDeviceResult) return error.nCode;
    }
    return kErrorRefused;
}

uint32_t DevAccountRequest(int32_t nLoginID, uint8_t nOperation, std::string_view strData, CAnswerBuffer answer,
                           uint32_t nWaitMs) {
    const auto request = CDevAccount::Create();
    request->m_nOperation = nOperation;
    request->WriteBytes(0, strData);
    return AskDevice<CDevAccountAck>(nLoginID, request, nWaitMs, {}, [&](const CDevAccountAck& ack) {
        return IsAccountQuery(nOperation) ? PutAccounts(ack, answer) : MapDeviceError(nOperation, ack.m_nResult);
    });
}

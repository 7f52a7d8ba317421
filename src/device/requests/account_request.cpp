// Users and groups of a device.
#include "device/requests/device_requests.h"
#include "device/requests/request.h"
#include "protocol/query_messages.h"

namespace {

struct CAccountError {
    int32_t nOperation;
    uint32_t nDeviceResult;
    uint32_t nCode;
};

constexpr CAccountError kAccountErrors[] = {
    // add a group
    {2, 1, QVNET_ERROR_PARAMETER},
    {2, 2, QVNET_ERROR_GROUP_EXISTS},
    {2, 3, QVNET_ERROR_TOO_MANY_GROUPS},
    {2, 11, QVNET_ERROR_GROUP_REFUSED},
    // delete a group
    {3, 1, QVNET_ERROR_PARAMETER},
    {3, 4, QVNET_ERROR_NO_SUCH_GROUP},
    {3, 5, QVNET_ERROR_GROUP_NOT_DELETED},
    {3, 6, QVNET_ERROR_NO_RIGHT},
    // change a group
    {4, 1, QVNET_ERROR_PARAMETER},
    {4, 2, QVNET_ERROR_GROUP_NAME_TAKEN},
    {4, 4, QVNET_ERROR_NO_SUCH_GROUP},
    {4, 5, QVNET_ERROR_GROUP_NOT_CHANGED},
    {4, 6, QVNET_ERROR_NO_RIGHT},
    // add a user
    {6, 1, QVNET_ERROR_PARAMETER},
    {6, 2, QVNET_ERROR_USER_EXISTS},
    {6, 4, QVNET_ERROR_NO_SUCH_GROUP},
    {6, 6, QVNET_ERROR_USER_RIGHTS},
    {6, 12, QVNET_ERROR_USER_REFUSED},
    // delete a user
    {7, 1, QVNET_ERROR_PARAMETER},
    {7, 4, QVNET_ERROR_NO_SUCH_USER},
    {7, 6, QVNET_ERROR_NO_RIGHT},
    // change a user
    {8, 1, QVNET_ERROR_PARAMETER},
    {8, 2, QVNET_ERROR_USER_EXISTS},
    {8, 4, QVNET_ERROR_NO_SUCH_USER},
    {8, 6, QVNET_ERROR_USER_RIGHTS},
    // change a password
    {10, 1, QVNET_ERROR_PARAMETER},
    {10, 6, QVNET_ERROR_NO_RIGHT},
    {10, 8, QVNET_ERROR_PASSWORD_REFUSED_8},
    {10, 9, QVNET_ERROR_PASSWORD_REFUSED_9},
    {10, 10, QVNET_ERROR_PASSWORD_REFUSED_10},
    {10, 11, QVNET_ERROR_PASSWORD_REFUSED_11},
};

bool IsAccountQuery(uint8_t nOperation) {
    return nOperation == 1 || nOperation == 5 || nOperation == 9 || nOperation == 11;
}

uint32_t PutAccounts(const CDevAccountAck& ack, CAnswerBuffer answer) {
    const auto accounts = ack.GetExtBuffer();
    if (accounts.empty()) return QVNET_ERROR_WRONG_ANSWER;
    switch (ack.m_nResult) {
        case 0:
            return answer.Put(accounts);
        case 3:
            return QVNET_ERROR_NO_LIST;
        case 6:
            return QVNET_ERROR_NO_RIGHT;
        default:
            return QVNET_ERROR_WRONG_ANSWER;
    }
}

}  // namespace

uint32_t MapDeviceError(int32_t nOperation, uint32_t nDeviceResult) {
    if (nOperation < 2 || nOperation > 10 || nOperation == 5 || nOperation == 9) return QVNET_ERROR_PARAMETER;
    if (nDeviceResult == 0) return kSuccess;
    for (const CAccountError& error : kAccountErrors) {
        if (error.nOperation == nOperation && error.nDeviceResult == nDeviceResult) return error.nCode;
    }
    return QVNET_ERROR_FAILED;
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

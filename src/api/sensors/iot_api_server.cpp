#include "api/sensors/iot_api_server.h"

#include <utility>
#include <vector>

#include "api/f6/common_f6_api_server.h"
#include "device/endpoint/login_callbacks.h"
#include "device/requests/f6_message_calls.h"
#include "f6/sensors.h"

namespace {

// One subscription of a login, or for an id of 0 all.
std::vector<int32_t> TakeSubscriptions(LoginParam& param, int32_t nSubscriptionID) {
    std::vector<int32_t> taken;
    if (nSubscriptionID == 0) {
        taken = std::exchange(param.sensorSubscriptions, {});
    } else if (std::erase(param.sensorSubscriptions, nSubscriptionID) > 0) {
        taken.push_back(nSubscriptionID);
    }
    param.bSensorsStopped = param.sensorSubscriptions.empty();  // also when they have ended with their connection
    return taken;
}

}  // namespace

int32_t CIOTApiServer::SubscribeSensorData(int32_t lLoginID, const SENSOR_SUBSCRIBE_CFG* pCondition) {
    const auto endpoint = CApiCommMdl::Find(lLoginID);
    if (!endpoint) return ToResult(QVNET_ERROR_INVALID_HANDLE);
    if (const uint32_t nError = CCommonF6ApiServer::CheckF6(lLoginID)) return ToResult(nError);
    if (!pCondition) return ToResult(QVNET_ERROR_PARAMETER);

    // The first values may be here before this thread has seen the answer.
    int32_t nSubscriptionID = 0;
    const uint32_t nError = TryWithParam(*endpoint, &LoginParam::bSensorsStopped, false, [&] {
        CF6JsonSensorAttach message;
        message.m_pInput = pCondition;
        const uint32_t nResult = CallF6(lLoginID, message, "sensor.attach", nSubscriptionID, -1, kWaitMs);
        return nResult == kSuccess && nSubscriptionID < 1 ? QVNET_ERROR_WRONG_ANSWER : nResult;
    });
    endpoint->ChangeLoginParam([&](LoginParam& param) {
        if (nError == kSuccess) param.sensorSubscriptions.push_back(nSubscriptionID);
        if (!param.sensorSubscriptions.empty()) param.bSensorsStopped = false;  // whatever other threads did meanwhile
    });
    return ToResult(nError, kClearLastError) ? nSubscriptionID : 0;
}

int32_t CIOTApiServer::StopSensorDataCallback(int32_t lLoginID, int32_t nSubscriptionID) {
    const auto endpoint = CApiCommMdl::FindToStop(lLoginID);
    if (!endpoint) return ToResult(QVNET_ERROR_PARAMETER);
    const std::vector<int32_t> taken =
        endpoint->ChangeLoginParam([&](LoginParam& param) { return TakeSubscriptions(param, nSubscriptionID); });
    for (const int32_t nId : taken) {
        CF6JsonSensorDetach message(nId);
        CCommonF6ApiServer::ExecF6Method(lLoginID, message, "sensor.detach", -1, kWaitMs);
    }
    endpoint->AwaitEvent();  // also when the callback itself has ended the subscription
    return taken.empty() ? ToResult(QVNET_ERROR_PARAMETER) : 1;
}

#include "qvnet/sensors.h"

#include <algorithm>
#include <memory>
#include <mutex>
#include <vector>

#include "api/f6/f6_exports.h"
#include "api/search_steps.h"
#include "api/sensors/iot_api_server.h"
#include "device/endpoint/login_callbacks.h"
#include "f6/sensors.h"

namespace {

// The sensors that have not been handed out yet.
class CSensorQueue {
  public:
    explicit CSensorQueue(std::span<const SENSOR_DEVICE_INFO> sensors) : m_sensors(sensors.begin(), sensors.end()) {}

    size_t Take(std::span<SENSOR_DEVICE_INFO> sensors) {
        std::lock_guard lock(m_mutex);
        const size_t nCount = std::min(sensors.size(), m_sensors.size() - m_nTaken);
        std::ranges::copy(std::span(m_sensors).subspan(m_nTaken, nCount), sensors.begin());
        m_nTaken += nCount;
        return nCount;
    }

  private:
    const std::vector<SENSOR_DEVICE_INFO> m_sensors;
    std::mutex m_mutex;
    size_t m_nTaken = 0;
};

struct CSensorListing {
    int32_t lLoginID;
    std::shared_ptr<CSensorQueue> pQueue;
};

template <class Function>
int32_t SetCallback(int32_t lLoginID, CCallbackSlot<Function> slot, Function pFunction, void* pUser) noexcept {
    return Report([&] {
        if (lLoginID != 0 && !pFunction && !CApiCommMdl::FindToStop(lLoginID)) return QVNET_ERROR_INVALID_HANDLE;
        if (const uint32_t nError = lLoginID != 0 ? CCommonF6ApiServer::CheckF6(lLoginID) : kSuccess) return nError;
        return SetLoginOrSharedCallback(lLoginID, slot, pFunction, pUser);
    });
}

}  // namespace

int32_t QVNET_GetSensorCaps(int32_t lLoginID, SENSOR_CAPS* pCaps, uint32_t nWait) {
    return WithF6(lLoginID, [&] { return ReadF6(lLoginID, CF6JsonSensorCaps(), "sensor.getCaps", pCaps, nWait); });
}

// --- The sensors

int32_t QVNET_QuerySensorDevice(int32_t lLoginID, SENSOR_DEVICE_INFO* pSensors, int32_t nCapacity, int32_t* pnCount,
                                uint32_t nWait) {
    const CRecordCount count(pnCount);
    return WithF6(lLoginID, [&] {
        if (nCapacity < 1) return ToResult(QVNET_ERROR_PARAMETER);
        CF6JsonSensorList message;
        return ReadF6Records(lLoginID, message, "sensor.getList", pSensors, nCapacity, count.GetPointer(), nWait);
    });
}

int32_t QVNET_QuerySensorDeviceBegin(int32_t lLoginID, uint32_t nWait) {
    return ApiCall([&] {
        constexpr int32_t kMaxSensors = 200;
        std::vector<SENSOR_DEVICE_INFO> sensors(kMaxSensors);
        int32_t nCount = 0;
        if (!QVNET_QuerySensorDevice(lLoginID, sensors.data(), kMaxSensors, &nCount, nWait)) return 0;
        return KeepSearch(kSuccess,
                          CSensorListing{lLoginID, std::make_shared<CSensorQueue>(ArrayOf(sensors.data(), nCount))});
    });
}

int32_t QVNET_QuerySensorDeviceNext(int32_t lHandle, SENSOR_DEVICE_INFO* pSensors, int32_t nCapacity, int32_t* pnCount,
                                    uint32_t) {
    return ApiCall([&] {
        const CRecordCount count(pnCount);
        if (!pSensors || nCapacity < 1) return ToResult(QVNET_ERROR_PARAMETER);
        const std::span sensors = ClearedArrayOf(pSensors, nCapacity);
        const auto listing = FindSearch<CSensorListing>(lHandle);
        if (!listing) return 0;
        count.Set(listing->pQueue->Take(sensors));
        return 1;
    });
}

int32_t QVNET_QuerySensorDeviceEnd(int32_t lHandle) {
    return ApiCall([&] { return TakeSearch<CSensorListing>(lHandle) ? 1 : 0; });
}

int32_t QVNET_QuerySensorState(int32_t lLoginID, int32_t nSensorID, SENSOR_STATE* pState, uint32_t nWait) {
    return WithF6(lLoginID, [&] {
        if (!pState || nSensorID < 1) return ToResult(QVNET_ERROR_PARAMETER);
        if (!ReadF6(lLoginID, CF6JsonSensorState(nSensorID), "sensor.getState", pState, nWait)) return 0;
        pState->nSensorID = nSensorID;
        return 1;
    });
}

// --- Their values as they come

int32_t QVNET_SetSensorDataCallback(int32_t lLoginID, SensorDataCallBack cbData, void* pUser) {
    return SetCallback(lLoginID, kSensorCallback, cbData, pUser);
}

int32_t QVNET_SetSensorDataCallbackEx(int32_t lLoginID, SensorDataCallBackEx cbData, void* pUser) {
    return SetCallback(lLoginID, kSensorExCallback, cbData, pUser);
}

int32_t QVNET_SubscribeSensorData(int32_t lLoginID, const SENSOR_SUBSCRIBE_CFG* pCondition) {
    return Forward<&CIOTApiServer::SubscribeSensorData>(lLoginID, pCondition);
}

int32_t QVNET_StopSensorDataCallback(int32_t lLoginID, int32_t nSubscriptionID) {
    return Forward<&CIOTApiServer::StopSensorDataCallback>(lLoginID, nSubscriptionID);
}

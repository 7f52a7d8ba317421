// The way to every F5 setting of a device: a message class that knows the setting's JSON, and this server to send it.
//
// An exported function that reads or writes one setting needs nothing but its message class (f5/f5_message.h):
//
//     int32_t QVNET_GetNetCardMode(int32_t lLoginID, NET_CARD_MODE_CFG* pConfig) {
//         return GetF5<CJosnNetCardMode>(lLoginID, pConfig);
//     }
//     int32_t QVNET_SetNetCardMode(int32_t lLoginID, const NET_CARD_MODE_CFG* pConfig) {
//         return SetF5<CJosnNetCardMode>(lLoginID, pConfig, {.nWaitMs = 5000});
//     }
//
// Further integers go out with {.params = {{"alarmType", nAlarmType}}}. One that does more than that makes the message
// object itself, and calls GetConfig or SetConfig.
#pragma once

#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <utility>

#include "api/api_server.h"
#include "device/endpoint/sdk_device_info.h"
#include "f5/f5_message.h"
#include "qvnet/network_access.h"

struct CF5Options {
    int32_t nChannel = -1;  // -1: none is sent
    uint32_t nWaitMs = 3000;
    const char* szName = "";                                          // for messages without a name of their own
    std::initializer_list<std::pair<const char*, int32_t>> params{};  // sent beside the name
    bool bNeedsAnswer = false;  // a setting that is read first isn't written when it can't be read
};

class CCommonF5ApiServer : public CApiServer<CCommonF5ApiServer> {
  public:
    // Each returns 1, or 0. A setting that can't be written into a request, or an answer that isn't one for it, leaves
    // the last error as it is.
    template <class T>
    int32_t GetConfig(int32_t lLoginID, T* pStructure, CF5Setting<T>& message, const CF5Options& options = {}) {
        return GetAnyConfig(lLoginID, pStructure, sizeof(T), message, options);
    }
    template <class T>
    int32_t SetConfig(int32_t lLoginID, const T* pStructure, CF5Setting<T>& message, const CF5Options& options = {}) {
        return SetAnyConfig(lLoginID, pStructure, message, options);
    }

    int32_t GetNewDevConfig(int32_t lLoginID, const char* szRequest, char* szReply, uint32_t nSize, int32_t* pnResult,
                            uint32_t nWaitMs);
    int32_t SetNewDevConfig(int32_t lLoginID, const char* szRequest, uint32_t nLength, int32_t* pnResult,
                            int32_t* pnSecondResult, uint32_t nWaitMs);
    int32_t Dev_Enable(int32_t lLoginID, DEVICE_ENABLE_INFO* pInfo);

  private:
    static int32_t GetAnyConfig(int32_t lLoginID, void* pStructure, size_t nSize, CJosnParser& message,
                                const CF5Options& options);
    static int32_t SetAnyConfig(int32_t lLoginID, const void* pStructure, CJosnParser& message,
                                const CF5Options& options);
    static uint32_t KeepFurtherEntries(int32_t lLoginID, CSDKDeviceInfo& device, const void* pStructure,
                                       const CJosnParser& message, const CF5Options& options, std::string& strRequest);
};

template <class Message>
int32_t GetF5(int32_t lLoginID, typename Message::Structure* pStructure, const CF5Options& options = {}) noexcept {
    return ApiCall([&] {
        Message message;
        return CCommonF5ApiServer::GetInstance().GetConfig(lLoginID, pStructure, message, options);
    });
}

template <class Message>
int32_t SetF5(int32_t lLoginID, const typename Message::Structure* pStructure,
              const CF5Options& options = {}) noexcept {
    return ApiCall([&] {
        Message message;
        return CCommonF5ApiServer::GetInstance().SetConfig(lLoginID, pStructure, message, options);
    });
}

// The way to every F6 method of a device: a message class that knows the method's JSON, and this server to send it.
//
//     CF6DevP2PState message;
//     P2P_STATE_INFO state;
//     if (server.CallF6Method(lLoginID, message, "P2PCon.getState", state, -1, nWaitMs)) ...
//
// The calls return 1 or 0 and always set the last error, to 0 when the device has answered. Its result code stands in
// the message. A channel of -1 is none.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "api/api_server.h"
#include "device/requests/answer_buffer.h"
#include "f6/capabilities.h"
#include "f6/f6_message.h"
#include "qvnet/f6_device.h"

class CCommonF6ApiServer : public CApiServer<CCommonF6ApiServer> {
  public:
    // Whether the device has a group of methods (EF6Group). A device that was busy during the login is asked once more,
    // and waited for: that may take seconds. Sets no last error.
    static bool IsSupportF6(int32_t lLoginID, int32_t nGroup);
    // The same as the reason of a failure: 0, QVNET_ERROR_INVALID_HANDLE without a login, or what is given.
    static uint32_t CheckF6(int32_t lLoginID, int32_t nGroup = kF6Any, uint32_t nMissing = QVNET_ERROR_NO_F6);

    // Calls a method and reads its answer. The output is cleared first; the length is that of what was read.
    static int32_t CallF6Method(int32_t lLoginID, CF6JsonParser& message, std::string_view strMethod,
                                std::span<uint8_t> output, size_t& nLength, int32_t nChannel, uint32_t nWaitMs);
    template <class Message>
    static int32_t CallF6Method(int32_t lLoginID, Message& message, std::string_view strMethod,
                                typename Message::Output& output, int32_t nChannel, uint32_t nWaitMs) {
        size_t nLength = 0;
        return CallF6Method(lLoginID, message, strMethod, {reinterpret_cast<uint8_t*>(&output), sizeof(output)},
                            nLength, nChannel, nWaitMs);
    }
    // The same for an answer with binary data behind it.
    static int32_t CallF6MethodWithData(int32_t lLoginID, CF6JsonParser& message, std::string_view strMethod,
                                        std::span<uint8_t> output, CAnswerBuffer tail, int32_t nChannel,
                                        uint32_t nWaitMs);
    // Calls a method of which only the result matters.
    static int32_t ExecF6Method(int32_t lLoginID, CF6JsonParser& message, std::string_view strMethod, int32_t nChannel,
                                uint32_t nWaitMs);

    int32_t GetGlobalCaps(int32_t lLoginID, F6_GLOBAL_CAPS* pCaps, uint32_t nWaitMs);
    int32_t QueryOptionCmp(int32_t lLoginID, const SYS_OPTION_CMP_INFO* pInfo);
    int32_t GetF6DevConfig(int32_t lLoginID, int32_t nType, int32_t nRule, int32_t nChannel, char* szReply,
                           uint32_t nSize, uint32_t* pnLength, uint32_t nWaitMs);
    int32_t SetF6DevConfig(int32_t lLoginID, int32_t nType, int32_t nRule, int32_t nChannel, const char* szRequest,
                           uint32_t nLength, uint32_t nWaitMs);
};

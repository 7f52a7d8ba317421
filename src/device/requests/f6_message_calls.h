// Calls of F6 methods: the message writes the request and reads the answer. None sets the last error.
//
//     CF6JsonGeneral message;
//     GENERAL_CFG config;
//     CallF6(nLoginID, message, "configManager.getConfig", config, nChannel, nWaitMs);
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>

#include "device/requests/answer_buffer.h"
#include "f6/f6_message.h"
#include "message/inner_messages.h"
#include "runtime/error_codes.h"

// Fills the output, which is cleared first, and tells its length. Returns 0 or the reason of the failure:
// QVNET_ERROR_WRONG_ANSWER when the message can't read what the device has answered. The device's own result stands in
// the message in any case. Also gives the answer's text, for who asks.
uint32_t CallF6(int32_t nLoginID, CF6JsonParser& message, std::string_view strMethod, std::span<uint8_t> output,
                size_t& nLength, int32_t nChannel, uint32_t nWaitMs, std::string* pstrReply = nullptr);

template <class Message>
uint32_t CallF6(int32_t nLoginID, Message& message, std::string_view strMethod, typename Message::Output& output,
                int32_t nChannel, uint32_t nWaitMs) {
    size_t nLength = 0;
    return CallF6(nLoginID, message, strMethod, {reinterpret_cast<uint8_t*>(&output), sizeof(output)}, nLength,
                  nChannel, nWaitMs);
}

// For methods of which only the result matters.
uint32_t CallF6(int32_t nLoginID, CF6JsonParser& message, std::string_view strMethod, int32_t nChannel,
                uint32_t nWaitMs);

// Gets the answer as a text, which the message has yet to read. The tail takes the binary data behind it.
uint32_t CallF6ForText(int32_t nLoginID, CF6JsonParser& message, std::string_view strMethod, std::string& strReply,
                       CAnswerBuffer tail, int32_t nChannel, uint32_t nWaitMs);

// Reads a configuration table, has it changed, and writes it back: for sets by structures that hold only a part of it.
// The function gets the "params" of the set, in which "table" is missing when the device has refused to give one, and
// returns 0 or why nothing is to be written. Without an answer nothing is written either.
//
// The caller holds the login's configuration lock.
uint32_t ChangeF6Config(int32_t nLoginID, CF6JsonParser& message, int32_t nChannel, uint32_t nWaitMs,
                        const std::function<uint32_t(CJsonRef params)>& change);

// The same by the message's input, see CF6Setting::ChangeTable.
template <class Message>
uint32_t ChangeF6Config(int32_t nLoginID, Message& message, int32_t nChannel, uint32_t nWaitMs) {
    std::string strUnused;  // an input that can't be written isn't worth a question
    if (!message.BuildJson(strUnused, "configManager.setConfig", nChannel)) return QVNET_ERROR_PARAMETER;
    return ChangeF6Config(nLoginID, message, nChannel, nWaitMs, [&](CJsonRef params) {
        return message.ChangeTable(params) ? kSuccess : QVNET_ERROR_WRONG_ANSWER;
    });
}

// The call as a message, for a module that sends it in its own name. Empty when the message lacks its input.
AX_OS::CRefPtr<CInterPdu> MakeF6Call(const CF6JsonParser& message, std::string_view strMethod, int32_t nChannel = -1);

// Decoders and video walls, which are driven by F6 methods alone. The server has no state; most exported functions are
// one message, and only those that take several calls have a method here.
#pragma once

#include <cstdint>
#include <string_view>

#include "api/f6/f6_exports.h"
#include "qvnet/decoder_nodes.h"
#include "qvnet/decoder_outputs.h"

class CDecoderApiServer : public CApiServer<CDecoderApiServer> {
  public:
    static constexpr uint32_t kWaitMs = 3000;  // of the functions that aren't given one

    // Calls a method of which only the result matters.
    template <class Message>
    static int32_t Exec(int32_t lLoginID, Message&& message, std::string_view strMethod, uint32_t nWaitMs = kWaitMs,
                        int32_t nOutput = -1) {
        return CCommonF6ApiServer::ExecF6Method(lLoginID, message, strMethod, nOutput, nWaitMs);
    }
    // The same with an input.
    template <class Message>
    static int32_t Write(int32_t lLoginID, Message&& message, std::string_view strMethod,
                         const typename std::remove_reference_t<Message>::Input* pInput, uint32_t nWaitMs = kWaitMs,
                         int32_t nOutput = -1) {
        message.m_pInput = pInput;
        return Exec(lLoginID, message, strMethod, nWaitMs, nOutput);
    }

    int32_t GetNodeState(int32_t lLoginID, NVD_NODE_LIST* pList, int32_t nWait);
    int32_t GetVideoOutCfg(int32_t lLoginID, NVD_VIDEO_OUT_LIST* pList, int32_t nWait);
    int32_t SetVideoOutCfg(int32_t lLoginID, const NVD_VIDEO_OUT_LIST* pList, int32_t nWait);
};

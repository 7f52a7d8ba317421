#include "qvnet/decoder_split.h"

#include <memory>

#include "api/decoders/decoder_api_server.h"
#include "f6/decoder_split.h"

namespace {

using Server = CDecoderApiServer;

template <class Message>
int32_t Get(int32_t lLoginID, const char* szMethod, int32_t nOutput, typename Message::Output* pOutput) noexcept {
    return ApiCall([&] { return ReadF6(lLoginID, Message(), szMethod, pOutput, Server::kWaitMs, nOutput); });
}

template <class Message>
int32_t Set(int32_t lLoginID, const char* szMethod, int32_t nOutput, const typename Message::Input* pInput) noexcept {
    return ApiCall([&] { return Server::Write(lLoginID, Message(), szMethod, pInput, Server::kWaitMs, nOutput); });
}

}  // namespace

int32_t QVNET_DEC_GetCapbility(int32_t lLoginID, DEC_SPLIT_CAPS* pCaps) {
    return Get<CF6DecCaps>(lLoginID, "split.getCaps", -1, pCaps);
}

int32_t QVNET_DEC_GetResolution(int32_t lLoginID, int32_t nOutput, DEC_SPLIT_RESOLUTION* pResolution) {
    return Get<CF6DecResolution>(lLoginID, "split.getResolution", nOutput, pResolution);
}

int32_t QVNET_DEC_GetMode(int32_t lLoginID, int32_t nOutput, DEC_SPLIT_MODE* pMode) {
    return Get<CF6DecSplitMode>(lLoginID, "split.getMode", nOutput, pMode);
}

int32_t QVNET_DEC_SetMode(int32_t lLoginID, int32_t nOutput, const DEC_SPLIT_MODE* pMode) {
    return Set<CF6DecSplitMode>(lLoginID, "split.setMode", nOutput, pMode);
}

int32_t QVNET_DEC_StartPlay(int32_t lLoginID, int32_t nOutput, const DEC_SPLIT_SOURCE* pSource) {
    return Set<CF6DecSource>(lLoginID, "split.setSource", nOutput, pSource);
}

int32_t QVNET_DEC_StartMultiPlay(int32_t lLoginID, int32_t nOutput, const DEC_MULTI_SPLIT_SOURCE* pSources) {
    return Set<CF6DecMultiSource>(lLoginID, "split.setMultiWindowSource", nOutput, pSources);
}

// To stop is to play nothing.
int32_t QVNET_DEC_StopPlay(int32_t lLoginID, int32_t nOutput, int32_t nWindow) {
    return ApiCall([&] {
        if (nOutput == -1 || nWindow == -1) {
            const auto none = std::make_unique<DEC_MULTI_SPLIT_SOURCE>();
            return QVNET_DEC_StartMultiPlay(lLoginID, nOutput == -1 ? 0 : nOutput, none.get());
        }
        const auto none = std::make_unique<DEC_SPLIT_SOURCE>();
        none->nWindow = nWindow;
        return QVNET_DEC_StartPlay(lLoginID, nOutput, none.get());
    });
}

int32_t QVNET_DEC_GetPlayState(int32_t lLoginID, int32_t nOutput, int32_t nWindow, DEC_SPLIT_SOURCE* pSource) {
    return ApiCall([&] {
        if (!ReadF6(lLoginID, CF6DecSource(nWindow), "split.getSource", pSource, Server::kWaitMs, nOutput)) return 0;
        pSource->nWindow = nWindow;
        return 1;
    });
}

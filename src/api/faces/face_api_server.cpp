#include "api/faces/face_api_server.h"

#include <string>

#include "api/f6/common_f6_api_server.h"
#include "device/requests/f6_calls.h"
#include "media/formats/picture_argument.h"

bool CFaceApiServer::CheckSupport(int32_t lLoginID) {
    return ToResult(CCommonF6ApiServer::CheckF6(lLoginID, kF6FaceAlignment, QVNET_ERROR_NOT_SUPPORTED)) != 0;
}

uint32_t CFaceApiServer::ReadPicture(const void* pPicture, int32_t nLength, std::vector<uint8_t>& picture) {
    const uint32_t nError = ReadPictureArgument(pPicture, static_cast<size_t>(nLength), picture);
    return nError == kSuccess && picture.empty() ? QVNET_ERROR_FILE : nError;
}

uint32_t CFaceApiServer::CallWithPicture(int32_t lLoginID, CF6JsonParser& message, std::string_view strMethod,
                                         std::span<const uint8_t> picture, std::span<std::byte> output, size_t& nLength,
                                         uint32_t nWaitMs) {
    std::string strRequest;
    std::string strReply;
    if (!message.BuildJson(strRequest, strMethod, -1)) return QVNET_ERROR_PARAMETER;
    if (const uint32_t nError = F6MethodCallWithData(lLoginID, strRequest, picture, strReply, nWaitMs)) return nError;
    const std::span bytes(reinterpret_cast<uint8_t*>(output.data()), output.size());
    return bytes.empty() || message.ParseJson(strReply, bytes, nLength) ? kSuccess : QVNET_ERROR_WRONG_ANSWER;
}

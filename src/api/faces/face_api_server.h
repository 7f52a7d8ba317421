// What the families of the face library share. The server has no state: a search lives in its handle, and a transfer in
// its job.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "api/api_server.h"
#include "f6/f6_message.h"
#include "qvnet/face_records.h"

class CFaceApiServer : public CApiServer<CFaceApiServer> {
  public:
    static constexpr uint32_t kWaitMs = 3000;  // of the functions that are given none

    // False, with the last error, for a device without a face library.
    static bool CheckSupport(int32_t lLoginID);

    // The bytes of a picture argument, whose length is above 0. This and the next return kSuccess or the reason.
    static uint32_t ReadPicture(const void* pPicture, int32_t nLength, std::vector<uint8_t>& picture);
    // Calls a method with a picture behind the request, and reads the answer unless the output is empty.
    static uint32_t CallWithPicture(int32_t lLoginID, CF6JsonParser& message, std::string_view strMethod,
                                    std::span<const uint8_t> picture, std::span<std::byte> output, size_t& nLength,
                                    uint32_t nWaitMs);

    // The exported functions by which a batch does its work, too.
    int32_t FACE_AddPerson(int32_t lLoginID, const char* szGroupID, const FACE_PERSON_INFO* pPerson, char* szPersonID,
                           int32_t nSize, uint32_t nWaitMs);
    int32_t FACE_AddFaceImage(int32_t lLoginID, const char* szPersonID, const void* pPicture, int32_t nLength,
                              FACE_IMAGE_INFO* pImage, int32_t nWaitMs);
};

#include "qvnet/face_library.h"

#include <algorithm>
#include <string>

#include "api/f6/f6_exports.h"
#include "api/faces/face_api_server.h"
#include "api/search_steps.h"
#include "f6/face_library.h"
#include "media/formats/picture_argument.h"
#include "runtime/sdk_file.h"
#include "runtime/text.h"

namespace {

constexpr uint32_t kWaitMs = CFaceApiServer::kWaitMs;

bool IsValid(const FACE_GROUP_INFO* pGroup) {
    return pGroup && pGroup->nThreshold >= 0 && pGroup->nThreshold <= 100;
}

bool IsValid(const FACE_PERSON_INFO* pPerson) {
    return pPerson && pPerson->nAge >= 0 && pPerson->nAge <= 300 && HasText(pPerson->szName);
}

// Calls a method of which only the result matters.
template <class Message>
int32_t Send(int32_t lLoginID, std::string_view strMethod, const typename Message::Input* pInput, uint32_t nWaitMs) {
    Message message;
    message.m_pInput = pInput;
    return CCommonF6ApiServer::ExecF6Method(lLoginID, message, strMethod, -1, nWaitMs);
}

// Calls one that answers with the id of what it has made.
template <class Message>
int32_t Add(int32_t lLoginID, Message& message, std::string_view strMethod, char* szId, int32_t nSize,
            uint32_t nWaitMs) {
    CFaceId id;
    if (!ReadF6(lLoginID, message, strMethod, &id, nWaitMs)) return 0;
    if (nSize > 0) SafeStrCopy(szId, id.szText, static_cast<size_t>(nSize));
    return 1;
}

// Reads a list into an array, or without one tells how long it is.
template <class Message>
int32_t ReadOrCount(int32_t lLoginID, Message& message, std::string_view strMethod, typename Message::Output* pRecords,
                    int32_t nCapacity, const CRecordCount& count, uint32_t nWaitMs) {
    if (nCapacity < 0) return ToResult(QVNET_ERROR_PARAMETER);
    if (pRecords && nCapacity > 0) {
        return ReadF6Records(lLoginID, message, strMethod, pRecords, nCapacity, count.GetPointer(), nWaitMs);
    }
    typename Message::Output first;
    if (!ReadF6(lLoginID, message, strMethod, &first, nWaitMs)) return 0;
    count.Set(message.m_nListSize);
    return 1;
}

// Makes the folders on the way to a file, and tells its path as this system writes it.
bool PrepareFile(const char* szPath, std::string& strPath) {
    strPath = FieldText(szPath, CSDKFile::kMaxPath);
    std::ranges::replace(strPath, '\\', '/');
    const size_t nSeparator = strPath.rfind('/');
    return strPath.size() < CSDKFile::kMaxPath && nSeparator != std::string::npos &&
           CreateDirectories(strPath.substr(0, nSeparator + 1).c_str());
}

uint32_t FetchPicture(int32_t lLoginID, const char* szImageID, size_t nMaxSize, std::vector<uint8_t>& picture) {
    CF6JsonFaceGetFace message{CFaceId(szImageID)};
    std::string strReply;
    return CallF6ForText(lLoginID, message, "FaceAlignment.getFace", strReply, {picture, nMaxSize}, -1, kWaitMs);
}

uint32_t FetchPictureFile(int32_t lLoginID, const char* szImageID, const char* szPath, std::vector<uint8_t>& picture) {
    constexpr size_t kMaxSize = 1 << 20;
    std::string strPath;
    if (!PrepareFile(szPath, strPath)) return QVNET_ERROR_FILE;
    if (const uint32_t nError = FetchPicture(lLoginID, szImageID, kMaxSize, picture)) return nError;
    return picture.empty() ? kSuccess : WritePictureFile(strPath.c_str(), picture);
}

}  // namespace

// --- Groups

int32_t QVNET_FACE_AddGroup(int32_t lLoginID, const FACE_GROUP_INFO* pGroup, char* szGroupID, int32_t nSize,
                            uint32_t nWait) {
    return ApiCall([&] {
        if (!IsValid(pGroup)) return ToResult(QVNET_ERROR_PARAMETER);
        if (!CFaceApiServer::CheckSupport(lLoginID)) return 0;
        CF6JsonFaceAddGroup message;
        message.m_pInput = pGroup;
        return Add(lLoginID, message, "FaceAlignment.addGroup", szGroupID, nSize, nWait);
    });
}

int32_t QVNET_FACE_GetAllGroups(int32_t lLoginID, FACE_GROUP_INFO* pGroups, int32_t nCapacity, int32_t* pnCount,
                                uint32_t nWait) {
    return ApiCall([&] {
        const CRecordCount count(pnCount);
        if (!CFaceApiServer::CheckSupport(lLoginID)) return 0;
        CF6JsonFaceGetAllGroup message;
        return ReadOrCount(lLoginID, message, "FaceAlignment.getGroups", pGroups, nCapacity, count, nWait);
    });
}

int32_t QVNET_FACE_GetGroup(int32_t lLoginID, const char* szGroupID, FACE_GROUP_INFO* pGroup, uint32_t nWait) {
    return ApiCall([&] {
        if (!CFaceApiServer::CheckSupport(lLoginID)) return 0;
        if (!HasText(szGroupID)) return ToResult(QVNET_ERROR_PARAMETER);
        return ReadF6(lLoginID, CF6JsonFaceGetGroup(CFaceId(szGroupID)), "FaceAlignment.getGroup", pGroup, nWait);
    });
}

int32_t QVNET_FACE_ModifyGroup(int32_t lLoginID, const FACE_GROUP_INFO* pGroup, uint32_t nWait) {
    return ApiCall([&] {
        if (!CFaceApiServer::CheckSupport(lLoginID)) return 0;
        if (!IsValid(pGroup) || !HasText(pGroup->szGroupID)) return ToResult(QVNET_ERROR_PARAMETER);
        CF6JsonFaceGetGroup search{CFaceId(pGroup->szGroupID)};
        std::string strReply;
        const auto ask = [&] {
            return CallF6ForText(lLoginID, search, "FaceAlignment.getGroup", strReply, nullptr, -1, nWait);
        };
        uint32_t nError = ask();
        if (search.m_nResult < 0) nError = ask();  // what it doesn't tell would be lost
        if (nError != kSuccess && search.m_nResult >= 0) return ToResult(nError);
        CJson reply;
        reply.Parse(strReply);
        CF6JsonFaceModGroup message(reply.View()["params"]["group"], *pGroup);
        return CCommonF6ApiServer::ExecF6Method(lLoginID, message, "FaceAlignment.modifyGroup", -1, nWait);
    });
}

int32_t QVNET_FACE_DelGroup(int32_t lLoginID, const char* szGroupID) {
    return ApiCall([&] {
        if (!HasText(szGroupID)) return ToResult(QVNET_ERROR_PARAMETER);
        return Send<CF6JsonFaceDelGroup>(lLoginID, "FaceAlignment.delGroup", szGroupID, kWaitMs);
    });
}

// --- Persons

int32_t CFaceApiServer::FACE_AddPerson(int32_t lLoginID, const char* szGroupID, const FACE_PERSON_INFO* pPerson,
                                       char* szPersonID, int32_t nSize, uint32_t nWaitMs) {
    if (!szGroupID || !IsValid(pPerson)) return ToResult(QVNET_ERROR_PARAMETER);
    if (!CheckSupport(lLoginID)) return 0;
    CF6JsonFaceAddPerson message(CFaceId(szGroupID), *pPerson);
    return Add(lLoginID, message, "FaceAlignment.addPerson", szPersonID, nSize, nWaitMs);
}

int32_t QVNET_FACE_AddPerson(int32_t lLoginID, const char* szGroupID, const FACE_PERSON_INFO* pPerson, char* szPersonID,
                             int32_t nSize, uint32_t nWait) {
    return Forward<&CFaceApiServer::FACE_AddPerson>(lLoginID, szGroupID, pPerson, szPersonID, nSize, nWait);
}

int32_t QVNET_FACE_ModifyPerson(int32_t lLoginID, const char* szPersonID, const FACE_PERSON_INFO* pPerson,
                                uint32_t nWait) {
    return ApiCall([&] {
        if (!IsValid(pPerson) || !HasText(szPersonID)) return ToResult(QVNET_ERROR_PARAMETER);
        if (lLoginID <= 0) return ToResult(QVNET_ERROR_INVALID_HANDLE);
        FACE_PERSON_CONDITION condition{};
        const CFaceId id(szPersonID);
        SafeStrCopy(condition.szPersonID, id.szText);
        CF6JsonFaceGetPerson search(-1, 1);
        search.m_pInput = &condition;
        FACE_PERSON_RECORD record;
        size_t nLength = 0;
        std::string strReply;
        const uint32_t nError =
            CallF6(lLoginID, search, "FaceAlignment.getPersons", {reinterpret_cast<uint8_t*>(&record), sizeof(record)},
                   nLength, -1, nWait, &strReply);
        if (!ToResult(nError, kClearLastError)) return 0;
        // A device may find persons whose ids only begin like this.
        if (FieldText(record.szPersonID) != FieldText(id.szText)) return ToResult(QVNET_ERROR_PARAMETER);
        CJson reply;
        reply.Parse(strReply);
        CF6JsonFaceModPerson message(reply.View()["params"]["persons"][0], *pPerson);
        return CCommonF6ApiServer::ExecF6Method(lLoginID, message, "FaceAlignment.modifyPerson", -1, nWait);
    });
}

int32_t QVNET_FACE_DelPerson(int32_t lLoginID, const char* szPersonID) {
    return ApiCall([&] {
        if (!HasText(szPersonID)) return ToResult(QVNET_ERROR_PARAMETER);
        return Send<CF6JsonFaceDelPerson>(lLoginID, "FaceAlignment.delPerson", szPersonID, kWaitMs);
    });
}

int32_t QVNET_FACE_GetPersonByCond(int32_t lLoginID, const FACE_PERSON_CONDITION* pCondition,
                                   FACE_PERSON_RECORD* pPersons, int32_t nCapacity, int32_t* pnCount, uint32_t nWait) {
    return QVNET_FACE_GetPersonByCondEx(lLoginID, pCondition, pPersons, nCapacity, -1, 0, pnCount, nWait);
}

int32_t QVNET_FACE_GetPersonByCondEx(int32_t lLoginID, const FACE_PERSON_CONDITION* pCondition,
                                     FACE_PERSON_RECORD* pPersons, int32_t nCapacity, int32_t nStart, int32_t nNum,
                                     int32_t* pnCount, uint32_t nWait) {
    return ApiCall([&] {
        const CRecordCount count(pnCount);
        if (!pCondition) return ToResult(QVNET_ERROR_PARAMETER);
        CF6JsonFaceGetPerson message(nStart, nNum > 0 ? nNum : nCapacity);
        message.m_pInput = pCondition;
        return ReadOrCount(lLoginID, message, "FaceAlignment.getPersons", pPersons, nCapacity, count, nWait);
    });
}

int32_t QVNET_FACE_GetPersonByGroup(int32_t lLoginID, const char* szGroupID, int32_t nStart,
                                    FACE_PERSON_RECORD* pPersons, int32_t nCapacity, int32_t* pnCount, uint32_t nWait) {
    return ApiCall([&] {
        const CRecordCount count(pnCount);
        if (!HasText(szGroupID) || !pPersons || nCapacity < 0) return ToResult(QVNET_ERROR_PARAMETER);
        if (!CFaceApiServer::CheckSupport(lLoginID)) return 0;
        CF6JsonFaceGroupPerson message(CFaceId(szGroupID), nStart, nCapacity);
        return ReadF6Records(lLoginID, message, "FaceAlignment.getGroupPersons", pPersons, nCapacity,
                             count.GetPointer(), nWait);
    });
}

// --- Images

int32_t CFaceApiServer::FACE_AddFaceImage(int32_t lLoginID, const char* szPersonID, const void* pPicture,
                                          int32_t nLength, FACE_IMAGE_INFO* pImage, int32_t nWaitMs) {
    if (!szPersonID || !pPicture || nLength < 1 || nWaitMs < 0) return ToResult(QVNET_ERROR_PARAMETER);
    const auto output = std::as_writable_bytes(ClearedArrayOf(pImage, pImage ? 1 : 0));
    if (!CheckSupport(lLoginID)) return 0;
    std::vector<uint8_t> picture;
    if (!ToResult(ReadPicture(pPicture, nLength, picture))) return 0;
    CF6JsonFaceAddFace message{CFaceId(szPersonID)};
    size_t nRead = 0;
    return ToResult(CallWithPicture(lLoginID, message, "FaceAlignment.addFace", picture, output, nRead,
                                    static_cast<uint32_t>(nWaitMs)));
}

int32_t QVNET_FACE_AddFaceImage(int32_t lLoginID, const char* szPersonID, const void* pPicture, int32_t nLength,
                                FACE_IMAGE_INFO* pImage, int32_t nWait) {
    return Forward<&CFaceApiServer::FACE_AddFaceImage>(lLoginID, szPersonID, pPicture, nLength, pImage, nWait);
}

int32_t QVNET_FACE_GetFaceImage(int32_t lLoginID, const char* szImageID, void* pTarget, int32_t nLength,
                                int32_t* pnReceived) {
    return ApiCall([&] {
        const CRecordCount received(pnReceived);
        if (!szImageID || !pTarget || nLength < 1) return ToResult(QVNET_ERROR_PARAMETER);
        const auto nSize = static_cast<size_t>(nLength);
        std::vector<uint8_t> picture;
        const uint32_t nError = IsPicturePath(nSize)
                                    ? FetchPictureFile(lLoginID, szImageID, static_cast<const char*>(pTarget), picture)
                                    : FetchPicture(lLoginID, szImageID, nSize, picture);
        if (!ToResult(nError, kClearLastError)) return 0;
        if (!IsPicturePath(nSize)) std::ranges::copy(picture, static_cast<uint8_t*>(pTarget));
        received.Set(picture.size());
        return 1;
    });
}

int32_t QVNET_FACE_DelFaceImage(int32_t lLoginID, const char* szImageID) {
    return ApiCall([&] {
        if (!szImageID) return ToResult(QVNET_ERROR_PARAMETER);
        return Send<CF6JsonFaceDelFace>(lLoginID, "FaceAlignment.delFace", szImageID, kWaitMs);
    });
}

#include "qvnet/face_search.h"

#include <functional>
#include <string>
#include <unordered_set>

#include "api/f6/f6_exports.h"
#include "api/faces/face_api_server.h"
#include "api/search_steps.h"
#include "f6/face_library.h"
#include "f6/face_search.h"

namespace {

struct CFaceSearch {
    int32_t lLoginID;
    int32_t nToken;
};

uint32_t Open(CFaceSearch& search, const FACE_SEARCH_CONDITION& condition, uint32_t nWaitMs) {
    std::vector<uint8_t> picture;
    if (condition.nPictureLength > 0) {
        if (!condition.pPicture) return QVNET_ERROR_PARAMETER;
        const uint32_t nError = CFaceApiServer::ReadPicture(condition.pPicture, condition.nPictureLength, picture);
        if (nError != kSuccess) return nError;
    }
    CF6JsonFaceSearchBegin message;
    message.m_pInput = &condition;
    size_t nLength = 0;
    const uint32_t nError =
        CFaceApiServer::CallWithPicture(search.lLoginID, message, "FaceAlignment.findFaceEvent", picture,
                                        std::as_writable_bytes(std::span(&search.nToken, 1)), nLength, nWaitMs);
    return nError == kSuccess && search.nToken < 1 ? QVNET_ERROR_WRONG_ANSWER : nError;
}

// Long runs of strangers are nothing unusual, and some may look the same. But a device may also give one page for ever,
// or begin again when it has no more.
class CRepeatedEvents {
  public:
    bool AreTooMany(const std::string& strReply, size_t nEvents) {
        constexpr size_t kMost = 10000;
        CJson reply;
        reply.Parse(strReply);
        const size_t nPage = std::hash<std::string>()(reply.View()["params"]["Datas"].ToText());
        m_nRepeated = m_pages.insert(nPage).second ? 0 : m_nRepeated + nEvents;
        return m_nRepeated > kMost;
    }

  private:
    std::unordered_set<size_t> m_pages;  // hashes of all that have come
    size_t m_nRepeated = 0;              // events since the last new page
};

CPager<FACE_MATCH_RECORD> MakePager(const CFaceSearch& search, uint32_t nWaitMs) {
    constexpr CPageRules kRules = {.nMaxUselessPages = SIZE_MAX};
    const auto fetch = [=, repeated = CRepeatedEvents()](CPage<FACE_MATCH_RECORD>& page) mutable {
        CF6JsonFaceSearchNext message(search.nToken, page.nAsked);
        std::string strReply;
        const uint32_t nError =
            FetchF6Page(search.lLoginID, message, "FaceAlignment.nextFaceEvent", page, nWaitMs, &strReply);
        if (nError != kSuccess) return nError;
        page.nSent = message.m_nListSize;
        return repeated.AreTooMany(strReply, page.nSent) ? QVNET_ERROR_WRONG_ANSWER : kSuccess;
    };
    const auto judge = [](const FACE_MATCH_RECORD& event) {
        return HasText(event.szPersonID) ? kTakeRecord : kSkipRecord;
    };
    return {kRules, fetch, judge};
}

}  // namespace

int32_t QVNET_FACE_SearchBegin(int32_t lLoginID, const FACE_SEARCH_CONDITION* pCondition, int32_t nWait) {
    return ApiCall([&] {
        if (!CFaceApiServer::CheckSupport(lLoginID)) return 0;
        if (!pCondition || nWait < 1 || pCondition->nEvents < 0 || pCondition->nEvents > QVNET_FACE_EVENTS_ALL) {
            return ToResult(QVNET_ERROR_PARAMETER);
        }
        CFaceSearch search{lLoginID, 0};
        return KeepSearch(Open(search, *pCondition, static_cast<uint32_t>(nWait)), search);
    });
}

int32_t QVNET_FACE_SearchNext(int32_t lSearchHandle, FACE_MATCH_RECORD* pEvents, int32_t nCapacity, int32_t* pnCount,
                              int32_t nWait) {
    return ApiCall([&] {
        const CRecordCount count(pnCount);
        if (!pEvents || nCapacity < 1 || nWait < 1) return ToResult(QVNET_ERROR_PARAMETER);
        const auto search = FindSearch<CFaceSearch>(lSearchHandle);
        if (!search) return 0;
        return ReadOn(MakePager(*search, static_cast<uint32_t>(nWait)), ArrayOf(pEvents, nCapacity), count);
    });
}

int32_t QVNET_FACE_SearchEnd(int32_t lSearchHandle) {
    return ApiCall([&] {
        const auto search = TakeSearch<CFaceSearch>(lSearchHandle);
        if (!search) return 0;
        CF6JsonFaceSearchEnd message(search->nToken);
        return CCommonF6ApiServer::ExecF6Method(search->lLoginID, message, "FaceAlignment.findClose", -1,
                                                CFaceApiServer::kWaitMs);
    });
}

int32_t QVNET_FACE_ImageMatch(int32_t lLoginID, const void* pPicture, int32_t nLength, FACE_PERSON_RECORD* pPersons,
                              int32_t nCapacity, int32_t* pnCount, int32_t nWait) {
    return ApiCall([&] {
        if (!pPicture || nLength < 1 || !pPersons || nCapacity < 1 || !pnCount || nWait < 1) {
            return ToResult(QVNET_ERROR_PARAMETER);
        }
        if (!CFaceApiServer::CheckSupport(lLoginID)) return 0;
        CF6JsonFaceImageMatch message;
        size_t nRead = 0;
        const uint32_t nError = CFaceApiServer::CallWithPicture(
            lLoginID, message, "FaceAlignment.photoAlign", ArrayOf(static_cast<const uint8_t*>(pPicture), nLength),
            std::as_writable_bytes(ClearedArrayOf(pPersons, nCapacity)), nRead, static_cast<uint32_t>(nWait));
        *pnCount = static_cast<int32_t>(nRead / sizeof(FACE_PERSON_RECORD));
        return ToResult(nError);
    });
}

#include "simulator/f6_records.h"

#include <utility>

namespace {

constexpr const char* kRefusal = R"({"result":false})";

}  // namespace

CF6Records::CF6Records(CSimulatedDevice& device, EKind eKind, std::vector<std::string> records, int64_t nFirstToken)
    : m_eKind(eKind), m_records(std::move(records)), m_nNextToken(nFirstToken) {
    const auto serve = [&](const char* szMethod, std::string (CF6Records::*pAnswer)(CJsonView)) {
        device.On(szMethod, [this, pAnswer](const CDeviceRequest& call) {
            std::lock_guard lock(m_mutex);
            return F6Reply((this->*pAnswer)(call.GetJson()))(call);
        });
    };
    serve(eKind == kLog ? "log.startFind" : "RecordFinder.startFind", &CF6Records::Open);
    serve(eKind == kLog ? "log.doFind" : "RecordFinder.doFind", &CF6Records::Fetch);
    serve(eKind == kLog ? "log.stopFind" : "RecordFinder.stopFind", &CF6Records::Close);
}

void CF6Records::RefusePage(size_t nPage) {
    std::lock_guard lock(m_mutex);
    m_nRefusedPage = nPage;
}

size_t CF6Records::CountOpenSearches() const {
    std::lock_guard lock(m_mutex);
    return m_searches.size();
}

int64_t CF6Records::GetKey(CJsonView call) const {
    return (m_eKind == kLog ? call["params"]["token"] : call["transaction"]).Or(int64_t{-1});
}

std::string CF6Records::Open(CJsonView call) {
    const int64_t nKey = m_eKind == kLog ? m_nNextToken++ : GetKey(call);
    if (nKey < 0) return kRefusal;
    m_searches[nKey] = {};
    return m_eKind == kLog ? R"({"result":true,"params":{"token":)" + std::to_string(nKey) + "}}"
                           : R"({"result":true})";
}

std::string CF6Records::Fetch(CJsonView call) {
    const auto it = m_searches.find(GetKey(call));
    if (it == m_searches.end() || ++it->second.nPages == m_nRefusedPage) return kRefusal;
    const size_t nAsked = call["params"]["count"].Or(size_t{0});
    std::string strList;
    size_t nFound = 0;
    for (size_t& nNext = it->second.nNext; nFound < nAsked && nNext < m_records.size(); ++nFound)
        strList += (nFound == 0 ? "" : ",") + m_records[nNext++];
    if (nFound > 0) strList = (m_eKind == kLog ? R"(,"items":[)" : R"(,"records":[)") + strList + "]";
    return R"({"result":true,"params":{"found":)" + std::to_string(nFound) + strList + "}}";
}

std::string CF6Records::Close(CJsonView call) {
    return m_searches.erase(GetKey(call)) > 0 ? R"({"result":true})" : kRefusal;
}

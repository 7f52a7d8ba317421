#include "protocol/parsers.h"

#include "protocol/dvrip_pdu.h"
#include "protocol/search_messages.h"
#include "runtime/diagnostics.h"

namespace {

std::span<const uint8_t> SpanOf(const uint8_t* pData, int32_t nLength) {
    return {pData, nLength > 0 ? static_cast<size_t>(nLength) : 0};
}

}  // namespace

void CLargestBody::Note(size_t nLength) {
    size_t nLargest = m_nLargest.load(std::memory_order_relaxed);
    while (nLength > nLargest) {
        if (!m_nLargest.compare_exchange_weak(nLargest, nLength)) continue;
        if (nLargest > 0)
            DebugLine("[++++++++++++++ new pdu info] max pdu ext len :%d\n", static_cast<int32_t>(nLength));
        return;
    }
}

int32_t CKodvripParser::Parse(const uint8_t* pData, int32_t nLength, IPduReceiver& receiver) {
    auto rest = SpanOf(pData, nLength);
    while (!rest.empty()) {
        CDvripBase frame;
        const size_t nRest = frame.Parse(rest, rest.front() == CDvripBase::kJsonF5 && receiver.IsPeerKnown());
        if (nRest == rest.size()) break;
        rest = rest.last(nRest);
        if (auto pdu = CDvripPDU::CreateFromFrame(std::move(frame))) {
            m_largest.Note(pdu->GetExtBuffer().size());
            receiver.OnRecvPdu(std::move(pdu));
        } else {
            DebugLine("[invalid pdu ] pdu first data :0x%x, extend data len : %d, rest data len : %d\n",
                      frame.GetCommand(), static_cast<int32_t>(frame.GetBody().size()), static_cast<int32_t>(nRest));
        }
    }
    return static_cast<int32_t>(rest.size());
}

int32_t CKoSearchParser::Parse(const uint8_t* pData, int32_t nLength, IPduReceiver& receiver) {
    const auto data = SpanOf(pData, nLength);
    CSearchBase frame;
    if (frame.Parse(data) == data.size()) return 0;
    if (auto pdu = CSearchPDU::CreateFromFrame(std::move(frame))) {
        m_largest.Note(pdu->GetDataBuffer().size());
        receiver.OnRecvPdu(std::move(pdu));
    } else {
        DebugLine("[invalid pdu ] pdu first data :%d, data len : %d\n", data[0], nLength);
    }
    return 0;
}

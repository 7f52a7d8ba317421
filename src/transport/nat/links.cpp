#include "transport/nat/links.h"

#include <algorithm>

namespace {

constexpr size_t kIdField = 100;

enum ERefusal : int32_t { kNoLinksWanted = -2, kNoLinkFree = -3 };

}  // namespace

CWQLinks::CWQLinks(CWQService& service, const CWQCallbacks& callbacks)
    : m_service(service),
      m_context{service, m_streams, callbacks, [this](const CWQPacket& packet) { OnServiceMessage(packet); }},
      m_nLastSession(RandomBetween(1, 65535)) {}

CWQLinks::LinkRef CWQLinks::Open(std::string_view strPeerId, const std::function<void(int32_t, uint32_t)>& onNumbered) {
    auto link = Allocate({.strPeerId = std::string(strPeerId.substr(0, kIdField - 1))});
    if (!link) return nullptr;
    if (onNumbered) onNumbered(link->GetId(), link->GetSessionId());
    link->Start();
    return link;
}

CWQLinks::LinkRef CWQLinks::Allocate(CWQLink::Party party) {
    std::lock_guard lock(m_mutex);
    if (m_bStopping) return nullptr;
    const auto isFree = [](const LinkRef& link) { return !link || link->HasEnded(); };
    const auto place = std::find_if(m_links.begin(), m_links.end(), isFree);
    if (place == m_links.end()) return nullptr;
    if (*place) (*place)->Join();
    party.nLinkId = static_cast<int32_t>(place - m_links.begin()) + 1;
    party.nSessionId = ++m_nLastSession;
    auto link = std::make_shared<CWQLink>(m_context, std::move(party));
    if (!link->Bind(m_service.GetLocalPort())) return nullptr;
    *place = link;
    return link;
}

template <class Condition>
CWQLinks::LinkRef CWQLinks::FindIf(Condition condition) const {
    std::lock_guard lock(m_mutex);
    const auto it = std::find_if(m_links.begin(), m_links.end(),
                                 [&](const LinkRef& link) { return link && !link->HasEnded() && condition(*link); });
    return it == m_links.end() ? nullptr : *it;
}

CWQLinks::LinkRef CWQLinks::Find(int32_t nLinkId, uint32_t nSessionId) const {
    return FindIf([&](const CWQLink& link) {
        return link.GetId() == nLinkId && (nSessionId == 0 || link.GetSessionId() == nSessionId);
    });
}

void CWQLinks::OnServiceMessage(const CWQPacket& packet) {
    if (packet.GetType() == kWQLinkState) {
        const auto link = FindIf([&](const CWQLink& other) { return other.GetSessionId() == packet.U32At(4); });
        if (link) link->SetServiceState(packet.I32At(8));
    } else if (packet.U32At(328) == 0) {
        OnRequest(packet);
    } else if (const auto link = FindIf([&](const CWQLink& other) { return other.IsAnsweredBy(packet); })) {
        link->Introduce(packet);
    }
}

void CWQLinks::OnRequest(const CWQPacket& request) {
    const uint32_t nPeerSession = request.U32At(4);
    if (nPeerSession == 0) return;
    // A request that comes again, because the peer repeats it or the network does, is for the same link.
    if (const auto link = FindIf([&](const CWQLink& other) { return other.IsRequestedBy(request); })) {
        return link->Introduce(request);
    }
    if (!m_service.AcceptsLinks()) return Refuse(request, kNoLinksWanted);
    const auto link = Allocate(
        {.nPeerSessionId = nPeerSession, .strPeerId = request.TextAt(8, kIdField), .nMode = request.U8At(351)});
    if (!link) return Refuse(request, kNoLinkFree);
    link->Introduce(request);
    link->Start();
}

void CWQLinks::Refuse(const CWQPacket& request, int32_t nCode) {
    const CWQSelf self = m_service.GetSelf();
    CWQMessage refusal(kWQIntroduction, 504);
    refusal.U32At(4, 1);
    refusal.TextAt(8, kIdField, self.strLocalId);
    refusal.TextAt(108, kIdField, request.TextAt(8, kIdField));
    refusal.TextAt(208, 16, "127.0.0.1");
    refusal.TextAt(228, 100, "127.0.0.1");
    refusal.U16At(224, 1);
    refusal.U16At(226, 1);
    refusal.U32At(328, request.U32At(4));
    refusal.U8At(351, request.U8At(351));
    refusal.U32At(352, CWQTime::Now().nSeconds);
    refusal.U32At(356, kWQVersion);
    refusal.U32At(360, static_cast<uint32_t>(self.nNatType));
    refusal.U32At(464, static_cast<uint32_t>(nCode));
    m_service.SendToService(refusal);
}

void CWQLinks::Stop() {
    std::array<LinkRef, kMaxLinks> links;
    {
        std::lock_guard lock(m_mutex);
        m_bStopping = true;
        links = m_links;
    }
    for (const auto& link : links) {
        if (link) link->Close();
    }
    for (const auto& link : links) {
        if (link) link->Join();
    }
    m_streams.Stop();
}

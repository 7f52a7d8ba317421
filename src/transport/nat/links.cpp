#include "transport/nat/links.h"

#include <algorithm>

#include "runtime/address.h"

namespace {

enum ERefusal : int32_t { kNoLinksWanted = -2, kNoLinkFree = -3 };

}  // namespace

CWQLinks::CWQLinks(CWQService& service, const CWQCallbacks& callbacks)
    : m_service(service),
      m_context{service, m_streams, callbacks, [this](const CWQPacket& packet) { OnServiceMessage(packet); }},
      m_nLastSession(RandomBetween(1, 65535)) {}

CWQLinks::LinkRef CWQLinks::Open(std::string_view strPeerId, const std::function<void(int32_t, uint32_t)>& onNumbered) {
    auto link = Allocate({.strPeerId = std::string(strPeerId.substr(0, kWQTextField - 1))});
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
        return;
    }
    const CWQIntroduction introduction(packet);
    if (introduction.nPeerSessionId == 0) {
        OnRequest(introduction);
    } else if (const auto link = FindIf([&](const CWQLink& other) { return other.IsAnsweredBy(introduction); })) {
        link->Introduce(introduction);
    }
}

void CWQLinks::OnRequest(const CWQIntroduction& request) {
    if (request.nSessionId == 0) return;
    // A request that comes again, because the peer repeats it or the network does, is for the same link.
    if (const auto link = FindIf([&](const CWQLink& other) { return other.IsRequestedBy(request); })) {
        return link->Introduce(request);
    }
    if (!m_service.AcceptsLinks()) return Refuse(request, kNoLinksWanted);
    const auto link =
        Allocate({.nPeerSessionId = request.nSessionId, .strPeerId = request.strId, .nMode = request.nMode});
    if (!link) return Refuse(request, kNoLinkFree);
    link->Introduce(request);
    link->Start();
}

void CWQLinks::Refuse(const CWQIntroduction& request, int32_t nCode) {
    constexpr const char* kNowhere = "127.0.0.1";
    const CWQSelf self = m_service.GetSelf();
    CWQIntroduction refusal;
    refusal.nSessionId = 1;
    refusal.strId = self.strLocalId;
    refusal.strPeerId = request.strId;
    refusal.address = {TextToIpv4(kNowhere), 1};
    refusal.nLocalPort = 1;
    refusal.strLocalAddresses = kNowhere;
    refusal.nPeerSessionId = request.nSessionId;
    refusal.nMode = request.nMode;
    refusal.nSeconds = CWQTime::Now().nSeconds;
    refusal.nNatType = self.nNatType;
    refusal.nRefusal = nCode;
    m_service.SendToService(refusal.Write());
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

// The links of a NAT-traversal client, each known by its number.
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <mutex>
#include <string_view>

#include "transport/nat/link.h"

class CWQLinks {
  public:
    static constexpr int32_t kMaxLinks = 100;
    using LinkRef = std::shared_ptr<CWQLink>;

    CWQLinks(CWQService& service, const CWQCallbacks& callbacks);
    ~CWQLinks() { Stop(); }

    // Starts to look for a peer. onNumbered hears the link's number and session before anything can happen on it. None
    // when all numbers are taken.
    LinkRef Open(std::string_view strPeerId, const std::function<void(int32_t, uint32_t)>& onNumbered);
    // None when no link has that number now. A session other than 0 must be the link's.
    LinkRef Find(int32_t nLinkId, uint32_t nSessionId) const;
    // Introductions and link states: they find the link they are for. A peer's request makes one.
    void OnServiceMessage(const CWQPacket& packet);
    void Stop();  // for good; returns when all links have ended

  private:
    LinkRef Allocate(CWQLink::Party party);
    template <class Condition>
    LinkRef FindIf(Condition condition) const;
    void OnRequest(const CWQIntroduction& request);
    void Refuse(const CWQIntroduction& request, int32_t nCode);

    CWQService& m_service;
    CWQStreamEngine m_streams;
    const CWQLinkContext m_context;

    mutable std::mutex m_mutex;  // guards what follows; taken before a link's own lock
    // A link leaves its place when another one needs it. Its thread has ended by then.
    std::array<LinkRef, kMaxLinks> m_links;
    uint32_t m_nLastSession;
    bool m_bStopping = false;
};

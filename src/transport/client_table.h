// Finds a connection by its number without keeping it alive.
#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <vector>

#include "runtime/ref_ptr.h"

// A connection takes itself out at the latest when it is destroyed.
template <class Client>
class CClientTable {
  public:
    // Whoever had the number before has lost it.
    void Set(uint32_t nId, Client* pClient) {
        std::lock_guard lock(m_mutex);
        m_clients[nId] = pClient;
    }
    void Remove(uint32_t nId, const Client* pClient) {
        std::lock_guard lock(m_mutex);
        const auto it = m_clients.find(nId);
        if (it != m_clients.end() && it->second == pClient) m_clients.erase(it);
    }
    // Empty when nobody holds it any more, or when there is none.
    AX_OS::CRefPtr<Client> Find(uint32_t nId) const {
        std::lock_guard lock(m_mutex);
        const auto it = m_clients.find(nId);
        return it == m_clients.end() ? nullptr : AX_OS::CRefPtr<Client>::IfHeld(it->second);
    }
    std::vector<AX_OS::CRefPtr<Client>> GetAll() const {
        std::vector<AX_OS::CRefPtr<Client>> clients;
        std::lock_guard lock(m_mutex);
        for (const auto& [nId, pClient] : m_clients) {
            if (auto client = AX_OS::CRefPtr<Client>::IfHeld(pClient)) clients.push_back(std::move(client));
        }
        return clients;
    }

  private:
    mutable std::mutex m_mutex;
    std::map<uint32_t, Client*> m_clients;
};

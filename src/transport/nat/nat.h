// The NAT-traversal client: reaches devices behind a NAT router, by their ids.
//
// The order of calls: wq_nat_set_timeout at any time, wq_nat_init, wq_nat_set_key, then wq_nat_get_status until it is
// positive; links after that, wq_nat_exit last. All operations may be called by any thread; wq_nat_init and wq_nat_exit
// not from inside a callback.
//
// The number of a link that has ended goes to another one. Whoever may call too late for the first gives the link's
// session along with its number, and doesn't reach the second.
//
// What runs between init and exit is one object, with its sockets and threads: the session with the service
// (service.h), the links (link.h) and the streams on them (stream.h).
#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <span>
#include <string>

#include "transport/nat/link.h"

class CWQNat {
  public:
    ~CWQNat() { wq_nat_exit(); }

    // The local id is what the service knows this party by; without one (null) the client makes one. 1 when the client
    // runs, 0 when it could have no port. Ends an earlier run first.
    int32_t wq_nat_init(const char* szService, uint16_t nPort, const char* szLocalId, uint16_t nLocalPort,
                        CWQCallbacks callbacks);
    int32_t wq_nat_exit();  // 1

    void wq_nat_set_key(const char* szKey);                                            // null for none
    void wq_nat_set_timeout(uint32_t nMilliseconds) { m_nTimeoutMs = nMilliseconds; }  // of a connect; 0 for ever
    int32_t wq_nat_get_version() const { return kWQVersion; }
    // 1 registered; 0 not, or not any more; -1 stopped; -2 the service refuses the key; -3 it refuses the client.
    int32_t wq_nat_get_status() const;
    // Asks the service for a device: the bytes of the reply, or -1 no such device, -2 no answer, -3 a wrong call.
    int32_t wq_nat_query(const char* szDeviceId, std::span<char> reply, std::string& strServiceText) const;
    // The same without a wait: 0 when it is asked, and then nothing as long as no answer has come.
    int32_t Ask(std::string_view strDeviceId, CWQQuestion& question) const;
    std::optional<int32_t> TakeAnswer(const CWQQuestion& question, std::span<char> reply,
                                      std::string& strServiceText) const;

    // A link's number, 1 to 100, when it is up (or at once when the caller doesn't wait). 0 it couldn't be made, -1 not
    // registered, -2 no link is free, -3 the time-out has passed. onNumbered hears the number and the session before
    // anything can happen on the link.
    int32_t wq_nat_connect(const char* szPeerId, bool bWait,
                           const std::function<void(int32_t nLinkId, uint32_t nSessionId)>& onNumbered = {});
    void wq_nat_close(int32_t nLinkId, uint32_t nSessionId = 0);
    // The bytes sent, or that wait to be sent if the caller doesn't. 0 when the link is not connected, -1 for a wrong
    // number or a broken stream, -3 when the peer hasn't acknowledged them, -4 when too many blocks wait already.
    int32_t wq_nat_send(int32_t nLinkId, std::span<const uint8_t> data, bool bAcknowledge, bool bWait = true,
                        uint32_t nSessionId = 0) {
        return SendBlock(nLinkId, {.bAcknowledge = bAcknowledge}, data, bWait, nSessionId);
    }
    int32_t SendBlock(int32_t nLinkId, const CWQBlockType& type, std::span<const uint8_t> data, bool bWait = true,
                      uint32_t nSessionId = 0);
    // Whether the peer has all that was sent. True also for a link that has ended.
    bool HasPeerTakenAll(int32_t nLinkId, uint32_t nSessionId) const;
    // One datagram of at most 1400 bytes, which may get lost: its length; 0 when the link is not connected, -1 for a
    // wrong number, -2 for too many bytes, -3 for port 0.
    int32_t wq_nat_send_port(int32_t nLinkId, uint16_t nPort, std::span<const uint8_t> data, uint32_t nSessionId = 0);

  private:
    class CRun;
    std::shared_ptr<CRun> GetRun() const;
    void StopRun();  // with m_startMutex held

    std::atomic<uint32_t> m_nTimeoutMs{0};
    std::mutex m_startMutex;  // one init or exit at a time
    mutable std::mutex m_mutex;
    std::shared_ptr<CRun> m_run;
};

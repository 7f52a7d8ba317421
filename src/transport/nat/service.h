// The client's session with its NAT-traversal service.
//
// The service is a set of servers that know where each registered party is. The session finds them (it asks one for the
// list), measures them and learns from their answers how this machine looks from outside, registers there, and keeps
// the registration alive. Five messages in a row without an answer start it all again, with a new look-up of the
// service's name.
//
// One thread does all of that: it sends what is due, waits for a datagram, and serves it. One lock, m_mutex, guards
// everything that can change; it is not held while the thread waits, looks up a name or calls somebody.
//
// Settings: "nat.statistics_host" is the server that gets a statistics record every few hours. Without one, as the
// library comes, none is sent.
#pragma once

#include <atomic>
#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "transport/nat/packet.h"
#include "transport/nat/socket.h"

// What the client tells others about itself.
struct CWQSelf {
    std::string strLocalId;          // what the service knows it by
    int32_t nNatType = 0;            // 0 not known yet, 1 no NAT, 2 to 4 cone types, 5 symmetric, -1 undetermined
    std::string strPublicAddresses;  // each followed by a comma
    CNetAddress service;             // the server in use
};

// A question to the service that is on its way.
struct CWQQuestion {
    CFileDescriptor socket;
    CNetAddress service;
};

class CWQService {
  public:
    struct Settings {
        std::string strAddress;  // dotted, or a host name
        uint16_t nPort = 0;
        std::string strLocalId;   // empty: the session makes one
        uint16_t nLocalPort = 0;  // 0: any
    };
    struct Events {
        std::function<void(const CWQPacket&)> onLinkMessage;                           // introductions and link states
        std::function<void(std::string_view strText, uint32_t nValue)> onQueryAnswer;  // that nobody asked for
    };

    CWQService(Settings settings, Events events);
    ~CWQService() { Stop(); }

    bool Start();  // false when no port could be had
    void Stop();

    // An empty key registers without one.
    void SetKey(std::string_view strKey);
    // 1 registered; 0 not, or not any more; -1 stopped; -2 the service refuses the key; -3 it refuses the client.
    int32_t GetStatus() const;
    // Asks the service for a device: the bytes of the reply, or -1 no such device, -2 no answer, -3 a wrong call.
    int32_t Query(std::string_view strDeviceId, std::span<char> reply, std::string& strServiceText) const;
    // The same in two steps: 0 when it is asked, and then nothing as long as no answer has come.
    int32_t Ask(std::string_view strDeviceId, CWQQuestion& question) const;
    std::optional<int32_t> TakeAnswer(const CWQQuestion& question, std::chrono::microseconds wait,
                                      std::span<char> reply, std::string& strServiceText) const;

    CWQSelf GetSelf() const;
    uint16_t GetLocalPort() const;
    bool AcceptsLinks() const;
    // Whether a datagram from there can be one of the service.
    bool IsServer(const CNetAddress& source) const;
    void SendToService(const CWQMessage& message);

  private:
    using Lock = std::unique_lock<std::mutex>;
    using Time = CWQClock::time_point;
    struct Server {
        CNetAddress address;
        std::string strAddress;
        uint16_t nMappedPort = 0;  // how that server saw the client's socket
        std::string strMappedAddress;
        uint32_t nRoundTripUs = 0;
    };

    static int32_t SendQuestion(std::string_view strDeviceId, CWQQuestion& question);

    void Run();
    void Pause(std::chrono::milliseconds time);
    bool Resolve();
    void SendDue();
    void SendHello();
    void SendReport();
    void SendStatistics(Lock& lock);
    void SendRegistration();
    void DetectNatType(Lock& lock);
    void Receive();
    void Rebind();

    void Dispatch(const CWQPacket& packet);
    void OnServerList(const CWQPacket& packet);
    void OnPingAnswer(const CWQPacket& packet);
    void OnServerAnswer(Server& server, const CWQPacket& packet, uint32_t nRoundTripUs);
    void OnKeyAnswer(const CWQPacket& packet);
    void OnReportAnswer(const CWQPacket& packet, bool& bPause);
    void OnStatisticsSetting(const CWQPacket& packet);
    void TakeKeepalive(uint32_t nSeconds);
    void Confirm();
    bool IsDue(const std::optional<Time>& last, std::chrono::seconds interval) const;
    void Send(const CWQMessage& message, const CNetAddress& target);

    const Settings m_settings;
    const Events m_events;
    std::thread m_thread;
    CWakeSignal m_wake;
    std::atomic<bool> m_bStopping{false};

    mutable std::mutex m_mutex;  // guards all that follows
    CFileDescriptor m_socket;
    std::vector<std::pair<CWQMessage, CNetAddress>> m_outgoing;
    CNetAddress m_resolved;  // the service's name
    CWQSelf m_self;
    std::vector<Server> m_servers;
    int32_t m_nPingAnswers = 0;
    int32_t m_nUnanswered = 0;  // hellos and registrations since the last confirmation
    std::optional<Time> m_lastConfirmation;
    std::chrono::seconds m_keepalive{30};

    std::string m_strKey;
    bool m_bKeyRefused = false;
    int32_t m_nMode = 1;  // above 0 the client registers; 0 it must not; below, the service hasn't said yet
    bool m_bAcceptsLinks = true;
    std::optional<Time> m_lastRegistration;

    // Both only for a client with an id of its own. An interval of 0 means never.
    std::chrono::seconds m_reportInterval{0};
    std::optional<Time> m_lastReport;  // sent
    std::optional<Time> m_lastReportAnswer;
    std::chrono::seconds m_statisticsInterval{0};
    std::optional<Time> m_lastStatistics;
};

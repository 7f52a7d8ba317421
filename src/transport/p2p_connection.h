// Connections to devices through the P2P service, each to a device's id.
//
// The sessions themselves are made and carried by an engine that is not part of the library. Without one every connect
// fails at once. What an engine would have to do: start a session (StartSession), and report on it through OnP2PEvent.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <span>
#include <string>

#include "transport/connection.h"
#include "transport/delivery_gate.h"
#include "transport/pdu_delivery.h"

// The engine's start and end.
int32_t UdxEngineInit(const char* szServer, uint16_t nPort, int32_t nValue);  // 0
void UdxEngineCleanup();

enum EP2PEvent : int32_t {
    kP2PSessionUp = 0,
    kP2PSessionFailed = 1,
    kP2PSessionClosed = 2,
    kP2PData = 3,
    kP2PMessageRead = 4,
    kP2PMessageMissing = 5,
};

class CSDKUdxClient : public ISDKConnection {
  public:
    // What the owner notes on the connection. Received data gets a media header for that channel and stream, unless the
    // owner says that it comes with headers of its own.
    struct Owner {
        int32_t nChannel = 0;
        int32_t nStream = 0;
        int32_t nHasHeaders = 0;
    };

    CSDKUdxClient(ISDKTPListener* pListener, uint32_t nClientId, int32_t nParserId);
    ~CSDKUdxClient() override;

    // 0 when the session is up in time, else -1.
    int32_t Connect(const char* szDeviceId, uint32_t nTimeoutMs);
    int32_t Send(int32_t nSendId, AX_OS::CRefPtr<CAutoBuffer> buffer) override;  // -1: the engine would send
    int32_t Close() override;
    bool IsConnected() const override;

    void SetOwner(const Owner& owner);
    Owner GetOwner() const;

    // The connection that has a session; empty when none has. The second takes it out of the table.
    static AX_OS::CRefPtr<CSDKUdxClient> FindSession(uint32_t nSession);
    static AX_OS::CRefPtr<CSDKUdxClient> RemoveSession(uint32_t nSession);

    // What an engine reports: its own number of the session, data or the length of a message, and the session that it
    // was started for. One call at a time for each session.
    static void OnP2PEvent(int32_t nEvent, int32_t nSid, std::span<const uint8_t> data, uint32_t nSession);

  protected:
    // Asks the engine for a session. 0 when the attempt is under way.
    virtual int32_t StartSession(const std::string& /*strDeviceId*/, uint32_t /*nSession*/) { return -1; }

  private:
    enum class EState { kClosed, kUp, kFailed };

    void SetStateAndSid(EState eState, int32_t nSid);
    void Serve(int32_t nEvent, int32_t nSid, std::span<const uint8_t> data);
    void OnClosed(int32_t nSid);
    void OnData(std::span<const uint8_t> data);

    const uint32_t m_nSession;
    CPduDelivery m_delivery;
    CDeliveryGate m_gate;

    mutable std::mutex m_mutex;  // guards what follows
    std::condition_variable m_changed;
    EState m_eState = EState::kClosed;
    int32_t m_nSid = 0;
    std::string m_strUuid;
    Owner m_owner;
};

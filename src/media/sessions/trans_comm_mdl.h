// One serial channel or tunnel. Its requests go out in its name, and what the device sends back becomes an event of the
// login: an application may answer from inside the callback.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <mutex>
#include <span>
#include <vector>

#include "device/requests/channel_requests.h"
#include "media/sessions/sdk_media_mdl.h"
#include "qvnet/trans_channels.h"

struct TransParam {
    enum EKind { kSerial, kF6Serial, kTunnel };

    TransDataCallBack pSerialCallback = nullptr;
    TransDataCallBack pTunnelCallback = nullptr;
    void* pUser = nullptr;
    CSerialSettings serial;  // as the port was set up
    CTunnelAddress tunnel;   // its number counts the modules of the process
    int32_t nF6Port = 0;
    EKind eKind = kSerial;
};

class CTransCommMdl final : public CSDKMediaMdl {
  public:
    CTransCommMdl(int32_t nHandle, int32_t nLoginID);

    // The tunnels of a login, oldest first.
    static std::vector<AX_OS::CRefPtr<CTransCommMdl>> FindTunnels(int32_t nLoginID);

    TransParam GetTransParam() const;
    template <class Change>
    void ChangeTransParam(Change change) {
        std::lock_guard lock(m_paramMutex);
        change(m_param);
    }
    // Makes it a tunnel, with a number that no other tunnel of the login has. False when there is none left.
    bool BecomeTunnel();

    // Always waits for the reply.
    CoreFrame::CPduRef DealApiRequest(const CoreFrame::CPduRef& request, bool bWait) override;
    RequestGateway GetGateway();  // for as long as the caller holds the module

    void DealPdu(const CoreFrame::CPduRef& pdu) override;

  private:
    // The bytes lie in the message.
    void Tell(TransDataCallBack TransParam::*pCallback, const CoreFrame::CPduRef& pdu, std::span<const uint8_t> data);

    std::atomic<size_t> m_nWaitingBytes{0};  // among the login's events

    mutable std::mutex m_paramMutex;
    TransParam m_param;
};

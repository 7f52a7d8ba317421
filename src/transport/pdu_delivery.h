// Cuts the bytes of a connection into messages and hands them to whoever owns the connection now.
#pragma once

#include <cstdint>
#include <mutex>

#include "transport/connection.h"
#include "transport/receive_ring.h"

class CPduDelivery : public CCommHelper {
  public:
    CPduDelivery(ISDKConnection* pConnection, ISDKTPListener* pListener, uint32_t nClientId, int32_t nParserId,
                 size_t nMaxFrame = kMaxFrame);

    // Takes effect with the next message, even within one piece of data. None ends the delivery.
    void SetListener(ISDKTPListener* pListener, uint32_t nClientId);
    uint32_t GetClientId() const;

    int32_t OnData(std::span<const uint8_t> data) { return OnRecvData(m_nParserId, data); }
    void OnRecvPdu(CoreFrame::CPduRef pdu) override;
    bool IsPeerKnown() override;

  private:
    template <class Call>
    void CallListener(Call call);

    ISDKConnection* const m_pConnection;
    const int32_t m_nParserId;

    mutable std::mutex m_mutex;  // not held while the listener is called
    ISDKTPListener* m_pListener = nullptr;
    AX_OS::IReferable* m_pCounted = nullptr;  // the listener, when it is reference-counted
    uint32_t m_nClientId = 0;
};

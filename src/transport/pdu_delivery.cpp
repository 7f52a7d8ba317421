#include "transport/pdu_delivery.h"

CPduDelivery::CPduDelivery(ISDKConnection* pConnection, ISDKTPListener* pListener, uint32_t nClientId,
                           int32_t nParserId, size_t nMaxFrame)
    : CCommHelper(nMaxFrame), m_pConnection(pConnection), m_nParserId(nParserId) {
    SetListener(pListener, nClientId);
}

void CPduDelivery::SetListener(ISDKTPListener* pListener, uint32_t nClientId) {
    auto* const pCounted = dynamic_cast<AX_OS::IReferable*>(pListener);
    std::lock_guard lock(m_mutex);
    m_pListener = pListener;
    m_pCounted = pCounted;
    m_nClientId = nClientId;
}

uint32_t CPduDelivery::GetClientId() const {
    std::lock_guard lock(m_mutex);
    return m_nClientId;
}

template <class Call>
void CPduDelivery::CallListener(Call call) {
    std::unique_lock lock(m_mutex);
    ISDKTPListener* const pListener = m_pListener;
    const auto held = AX_OS::CRefPtr<>::IfHeld(m_pCounted);
    if (!pListener || (m_pCounted && !held)) return;
    const uint32_t nClientId = m_nClientId;
    lock.unlock();
    call(*pListener, nClientId);
}

void CPduDelivery::OnRecvPdu(CoreFrame::CPduRef pdu) {
    CallListener([&](ISDKTPListener& listener, uint32_t nClientId) {
        listener.OnNetPacket(std::move(pdu), m_pConnection, nClientId);
    });
}

bool CPduDelivery::IsPeerKnown() {
    bool bKnown = false;
    CallListener([&](const ISDKTPListener& listener, uint32_t) { bKnown = listener.IsPeerKnown(); });
    return bKnown;
}

#include "protocol/config_messages.h"

void CConfigTarget::SetTarget(int32_t nType, uint32_t nIndex) {
    const auto nLow = static_cast<uint8_t>(nIndex);
    *this = CConfigTarget();
    m_nType = static_cast<uint8_t>(nType);
    if (nType >= 243 && nType <= 260) {
        m_nType = 124;
        m_nByte24 = static_cast<uint8_t>(nType - 242);
        m_nByte25 = nLow;
        return;
    }
    switch (nType) {
        case 125:
            m_nByte24 = static_cast<uint8_t>(nIndex >> 16);
            m_nByte25 = nLow;
            break;
        case 0:
        case 39:
        case 131:
        case 134:
            m_nByte24 = nLow;
            break;
        case 34:
        case 45:
        case 190:
            m_nByte17 = nLow;
            break;
        case 30:
            m_nByte18 = nLow;
            break;
        default:
            break;
    }
}

void CDevConfigSet::SetTarget(int32_t nType, uint32_t nIndex) {
    CConfigTarget::SetTarget(nType, nIndex);
    if (nType == 9) m_nByte17 = static_cast<uint8_t>(nIndex);
}

#include "protocol/search_messages.h"

namespace {

// What fits into an extra part.
std::string_view Cut(const std::string& strText) {
    return std::string_view(strText).substr(0, 255);
}

}  // namespace

AX_OS::CRefPtr<CSearchPDU> CSearchPDU::CreateFromFrame(CSearchBase&& frame) {
    if (frame.GetKind() == kUnknownKind) return nullptr;
    switch (frame.GetCommand()) {
        case CSearchDevice::kCommand:
            return CSearchDevice::CreateReceived(std::move(frame));
        case CSearchLogin::kCommand:
            return CSearchLogin::CreateReceived(std::move(frame));
        case CSearchDeviceAck::kCommand:
            return CSearchDeviceAck::CreateReceived(std::move(frame));
        case CSearchLoginAck::kCommand:
            return CSearchLoginAck::CreateReceived(std::move(frame));
        case CSearchSetConfigAck::kCommand:
            return CSearchSetConfigAck::CreateReceived(std::move(frame));
        default:
            return nullptr;
    }
}

std::span<const uint8_t> CSearchPDU::GetDataBuffer(size_t nOffset, EFramePart ePart) const {
    const auto part = ePart == kFrameExtra ? m_frame.GetExtra() : m_frame.GetData();
    return part.subspan(std::min(nOffset, part.size()));
}

void CSearchLogin::Fields(CHeaderTable& header) {
    header.Text(8, 8, m_strUserName);
    header.Text(16, 8, m_strPassword);
    header.Constant(24, 4);
    header.Constant(25, 1);
    if (!header.IsPacking()) return;
    WriteBytes(0, Cut(m_strCredentials));
    WriteBytes(0, Cut(m_strIdentity), kFrameExtra);
}

void CSearchSetConfig::Fields(CHeaderTable& header) {
    header.Constant(8, "config");
    header.Constant(16, 2);
    if (header.IsPacking()) {
        WriteBytes(0, Cut(m_strIdentity), kFrameExtra);
    } else {
        const auto extra = GetDataBuffer(0, kFrameExtra);
        m_strIdentity = CByteReader(extra).Text(extra.size());
    }
}

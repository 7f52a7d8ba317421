#include "protocol/media_messages.h"

namespace {

// The codes of 64 channels share 16 bytes: channel i has bits 2 * (i / 16) and up of byte i % 16.
constexpr size_t kCodeBytes = 16;
using CodeBytes = std::array<uint8_t, kCodeBytes>;

constexpr size_t Shift(size_t nChannel) {
    return 2 * (nChannel / kCodeBytes);
}

}  // namespace

void CRealPlay::Fields(CHeaderTable& header) {
    if (header.IsPacking()) {
        PackChannels(header);
    } else {
        ReadChannels(header);
    }
    header.U8(24, m_nPictureCount);
    header.U8(25, m_nPictureIndex);
    header.U8(26, m_nTransport);
    header.U8(27, m_nByte27);
    header.U8(28, m_nMode);
    header.U16(30, m_nWord30);
}

void CRealPlay::PackChannels(CHeaderTable& header) {
    CodeBytes bytes{};
    if (m_nChannelCount < 1 || m_nChannelCount > kMaxChannels) {
        m_nChannelCount = 0;
        std::copy_n(m_channelCodes.begin(), kCodeBytes, bytes.begin());
    }
    const auto nCount = static_cast<size_t>(m_nChannelCount);
    for (size_t i = 0; i < nCount; ++i)
        bytes[i % kCodeBytes] |= static_cast<uint8_t>(m_channelCodes[i] << Shift(i));
    header.Bytes(8, bytes);
    if (m_nNoExtension == 0) WriteBytes(0, std::span<const uint8_t>(m_channelBytes).first(nCount));
}

void CRealPlay::ReadChannels(CHeaderTable& header) {
    CodeBytes bytes{};
    header.Bytes(8, bytes);
    m_nChannelCount = static_cast<int32_t>(GetExtBuffer().size());
    if (m_nChannelCount == 0) {
        std::copy(bytes.begin(), bytes.end(), m_channelCodes.begin());
        return;
    }
    const size_t nCount = std::min(GetExtBuffer().size(), m_channelCodes.size());
    for (size_t i = 0; i < nCount; ++i)
        m_channelCodes[i] = bytes[i % kCodeBytes] >> Shift(i) & 3;
    ReadExtData(0, m_channelBytes);
}

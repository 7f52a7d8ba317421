#include "protocol/qvav/frame_pack.h"

#include <atomic>
#include <bit>
#include <ctime>
#include <functional>
#include <numeric>
#include <span>

#include "runtime/byte_reader.h"
#include "runtime/byte_writer.h"
#include "runtime/date_time.h"

namespace {

constexpr std::array kExtensionTags{QvavFrame::kSmallSizeBlock, QvavFrame::kVideoBlock, QvavFrame::kAudioBlock};
constexpr size_t kChecksumBlockSize = 8;

// Table n holds the sums of a byte with n zero bytes behind it, so that eight bytes are taken in one step.
constexpr auto kCrcTables = [] {
    std::array<std::array<uint32_t, 256>, 8> tables{};
    for (uint32_t n = 0; n < 256; ++n) {
        uint32_t nCrc = n;
        for (int nBit = 0; nBit < 8; ++nBit)
            nCrc = (nCrc >> 1) ^ ((nCrc & 1) != 0 ? 0xEDB88320 : 0);
        tables[0][n] = nCrc;
    }
    for (size_t i = 1; i < 8; ++i) {
        for (size_t n = 0; n < 256; ++n) {
            tables[i][n] = (tables[i - 1][n] >> 8) ^ tables[0][tables[i - 1][n] & 0xFF];
        }
    }
    return tables;
}();

uint32_t Checksum(int32_t nType, std::span<const uint8_t> payload) {
    switch (nType) {
        case CFramePack::kSum:
            return std::accumulate(payload.begin(), payload.end(), uint32_t{0});
        case CFramePack::kXor:
            return std::accumulate(payload.begin(), payload.end(), uint32_t{0}, std::bit_xor<uint32_t>());
        case CFramePack::kCrc32:
            return Crc32Calc(payload.data(), payload.size());
        default:
            return 0;
    }
}

uint32_t NextFrameSequence() {
    static std::atomic<uint32_t> s_nLast{0};
    return ++s_nLast;
}

}  // namespace

uint32_t Crc32Calc(const void* pData, size_t nLength, uint32_t nPrevious) {
    const auto& t = kCrcTables;
    uint32_t nCrc = ~nPrevious;
    CByteReader reader(pData, nLength);
    while (reader.GetLeft() >= 8) {
        const uint32_t a = reader.U32() ^ nCrc;
        const uint32_t b = reader.U32();
        nCrc = t[7][a & 0xFF] ^ t[6][(a >> 8) & 0xFF] ^ t[5][(a >> 16) & 0xFF] ^ t[4][a >> 24] ^ t[3][b & 0xFF] ^
               t[2][(b >> 8) & 0xFF] ^ t[1][(b >> 16) & 0xFF] ^ t[0][b >> 24];
    }
    while (reader.GetLeft() > 0)
        nCrc = (nCrc >> 8) ^ t[0][(nCrc ^ reader.U8()) & 0xFF];
    return ~nCrc;
}

void CFramePack::SetParam(int32_t nChannel, int32_t nFrameType, int32_t nChecksumType) {
    m_nChannel = nChannel;
    m_nFrameType = nFrameType;
    m_nChecksumType = nChecksumType;
}

void CFramePack::SetSubType(int32_t nSubType) {
    if (m_nFrameType == QvavFrame::kData) m_nSubType = nSubType;
}

void CFramePack::SetExtension(uint32_t nFlag, const std::array<uint8_t, 3>& bytes) {
    const auto nBlock = static_cast<size_t>(std::countr_zero(nFlag));
    if (nBlock < m_extensions.size() && (m_nExtensions & nFlag) != 0) m_extensions[nBlock] = bytes;
}

size_t CFramePack::GetExtensionSize() const {
    const uint32_t nBlocks = m_nExtensions & (kSizeExtension | kVideoExtension | kAudioExtension);
    return 4 * static_cast<size_t>(std::popcount(nBlocks)) + (m_nChecksumType != kNoChecksum ? kChecksumBlockSize : 0);
}

int32_t CFramePack::Pack(const uint8_t* pPayload, uint32_t nPayloadLength, uint8_t* pOut, uint32_t& nSize) const {
    if (pOut && (!pPayload || nPayloadLength == 0 || nSize == 0)) return -1;
    if (m_nFrameType == 0) return -3;
    const size_t nExtension = GetExtensionSize();
    const size_t nPayloadAt = QvavFrame::kHeaderSize + nExtension;
    const size_t nFrame = nPayloadAt + nPayloadLength + QvavFrame::kTrailerSize;
    if (nFrame > INT32_MAX) return -1;
    const auto nFrameLength = static_cast<uint32_t>(nFrame);
    if (!pOut) {
        nSize = nFrameLength;
        return 0;
    }
    if (nSize < nFrameLength) return -2;

    const std::span payload(pPayload, nPayloadLength);
    std::memset(pOut, 0, nPayloadAt);
    CFieldWriter frame(pOut, nFrame);
    frame.TextAt(0, 4, QvavFrame::kTag);
    frame.U8At(4, static_cast<uint8_t>(m_nFrameType));
    frame.U8At(5, static_cast<uint8_t>(m_nFrameType == QvavFrame::kData ? m_nSubType : 0));
    frame.U8At(6, static_cast<uint8_t>(m_nChannel));
    frame.U32At(8, NextFrameSequence());
    frame.U32At(12, nFrameLength);
    frame.U32At(16, PackDateTime(Time64ToDateTime(std::time(nullptr), kLocalZone)));
    frame.U8At(22, static_cast<uint8_t>(nExtension));
    frame.U8At(23, std::accumulate(pOut, pOut + 23, uint8_t{0}));

    size_t nAt = QvavFrame::kHeaderSize;
    for (size_t i = 0; i < m_extensions.size(); ++i) {
        if ((m_nExtensions & (1U << i)) == 0) continue;
        frame.U8At(nAt, kExtensionTags[i]);
        frame.BytesAt(nAt + 1, m_extensions[i]);
        nAt += 4;
    }
    if (m_nChecksumType != kNoChecksum) {
        frame.U8At(nAt, QvavFrame::kChecksumBlock);
        frame.U32At(nAt + 1, Checksum(m_nChecksumType, payload));
        frame.U8At(nAt + 7, static_cast<uint8_t>(m_nChecksumType));
    }
    frame.BytesAt(nPayloadAt, payload);
    frame.TextAt(nPayloadAt + nPayloadLength, 4, QvavFrame::kTrailerTag);
    frame.U32At(nPayloadAt + nPayloadLength + 4, nFrameLength);
    return static_cast<int32_t>(nFrameLength);
}

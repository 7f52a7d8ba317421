#include "protocol/search_frame.h"

#include <algorithm>

#include "runtime/byte_reader.h"
#include "runtime/byte_writer.h"
#include "runtime/text_bytes.h"

namespace {

constexpr uint8_t kVersion = 6;
constexpr size_t kExtraLengthOffset = 2;
constexpr size_t kDataLengthOffset = 4;
constexpr size_t kMaxExtraLength = 255;

EFrameKind Direction(uint8_t nCommand) {
    switch (nCommand) {
        case 0xA3:
        case 0xD2:
            return kRequest;
        case 0xB0:
        case 0xB3:
        case 0xC1:
            return kReply;
        default:
            return kUnknownKind;
    }
}

}  // namespace

CSearchBase::CSearchBase(EFrameKind eKind, uint8_t nCommand, std::string_view strText, int32_t nSubId, uint8_t,
                         size_t nCapacity)
    : CFrame(eKind, nCommand, nSubId, kVersion, nCapacity) {
    WriteBytes(0, TextAsBytes(strText), kFrameBody);
}

size_t CSearchBase::Parse(std::span<const uint8_t> data) {
    *this = CSearchBase();
    CByteReader reader(data);
    const uint8_t nExtraLength = reader.U8At(kExtraLengthOffset);
    if (!Cut(data, uint64_t{reader.U32At(kDataLengthOffset)} + nExtraLength)) return data.size();
    m_nExtraLength = nExtraLength;
    m_nKind = Direction(GetCommand());
    return data.size() - GetFrameBytes().size();
}

bool CSearchBase::WriteBytes(size_t nOffset, std::span<const uint8_t> source, EFramePart ePart) {
    if (IsEmpty() || source.empty()) return false;
    if (ePart == kFrameHeader) return WriteHeader(nOffset, source);

    size_t nStart = 0;
    size_t nLimit = GetCapacity();
    if (ePart == kFrameExtra) {
        nStart = GetData().size();
        nLimit = std::min(nLimit - nStart, kMaxExtraLength);
    } else if (m_nExtraLength > 0) {
        nLimit = GetData().size();
    }
    if (nOffset > nLimit || source.size() > nLimit - nOffset) return false;
    WriteBody(nStart + nOffset, source);

    const auto header = GetHeader();
    CFieldWriter writer(header.data(), header.size());
    if (ePart == kFrameExtra) {
        m_nExtraLength = static_cast<uint8_t>(GetBody().size() - nStart);
        writer.U8At(kExtraLengthOffset, m_nExtraLength);
    } else {
        writer.U32At(kDataLengthOffset, static_cast<uint32_t>(GetData().size()));
    }
    return true;
}

#include "transport/receive_ring.h"

#include <algorithm>
#include <atomic>

#include "runtime/byte_reader.h"
#include "runtime/diagnostics.h"

namespace {

constexpr size_t kHeaderSize = 32;
constexpr size_t kAbsurdSize = 16 * 1024 * 1024;

size_t GetFrameSize(std::span<const uint8_t> header) {
    CByteReader reader(header);
    reader.Skip(4);
    return kHeaderSize + reader.U32();
}

void NoteLargest(size_t nLength) {
    static std::atomic<size_t> s_nLargest{0};
    size_t nLargest = s_nLargest.load(std::memory_order_relaxed);
    while (nLength > nLargest) {
        if (!s_nLargest.compare_exchange_weak(nLargest, nLength)) continue;
        DebugLine("[>>>>>>>>>>new iocp data info] max data len :%zu\n", nLength);
        return;
    }
}

}  // namespace

int32_t CCommHelper::OnRecvData(int32_t nParserId, std::span<const uint8_t> data) {
    NoteLargest(data.size());
    IInnerParser* const pParser = GetProtocolParser(nParserId);
    if (!pParser || data.empty()) {
        DebugLine("[invalid parameter] port : %d, pParser : %s, Data Len : %zu, Data buffer : %s\n", nParserId,
                  pParser ? "*" : "NULL", data.size(), data.data() ? "*" : "NULL");
        return kInvalidParameter;
    }
    int32_t nResult = kDone;
    while (!data.empty()) {
        const size_t nSkipped = std::min(m_nSkip, data.size());
        m_nSkip -= nSkipped;
        data = data.subspan(nSkipped);
        if (data.empty()) break;
        const int32_t nStep = m_kept.empty() ? ParseInPlace(*pParser, data) : ParseKept(*pParser, data);
        if (nStep != kDone) nResult = nStep;
        if (nStep == kBroken || nStep == kParserError) break;
    }
    return nResult;
}

void CCommHelper::Reset() {
    m_nSkip = 0;
    Forget();
}

int32_t CCommHelper::ParseInPlace(IInnerParser& parser, std::span<const uint8_t>& data) {
    const int32_t nLeft = parser.Parse(data.data(), static_cast<int32_t>(data.size()), *this);
    if (nLeft < 0) return kParserError;
    const auto rest = data.last(std::min(static_cast<size_t>(nLeft), data.size()));
    data = {};
    m_kept.assign(rest.begin(), rest.end());
    return CheckKept();
}

// Takes no more than the kept frame lacks: what follows it is parsed in place again.
int32_t CCommHelper::ParseKept(IInnerParser& parser, std::span<const uint8_t>& data) {
    const auto next = data.first(std::min(GetMissing(), data.size()));
    data = data.subspan(next.size());
    m_kept.insert(m_kept.end(), next.begin(), next.end());
    if (const int32_t nResult = CheckKept()) return nResult;
    if (GetMissing() > 0) return kDone;
    const int32_t nLeft = parser.Parse(m_kept.data(), static_cast<int32_t>(m_kept.size()), *this);
    Forget();
    return nLeft == 0 ? kDone : kParserError;
}

// Judges the size of the kept frame as soon as its header is there.
int32_t CCommHelper::CheckKept() {
    if (m_kept.size() < kHeaderSize) return kDone;
    const size_t nSize = GetFrameSize(m_kept);
    // A registration is short, and so is the answer to a login. Anybody may begin a frame and leave it at that.
    constexpr size_t kMaxOfStranger = 4096;
    if (nSize <= m_nMaxFrame && (nSize <= kMaxOfStranger || IsPeerKnown())) {
        m_kept.reserve(nSize);
        return kDone;
    }
    DebugLine("[%p][overflow.00.n] last data len :%zu, rest data len : %zu, Command=0x%x, extLen=%zu\n",
              static_cast<const void*>(this), m_kept.size(), nSize - m_kept.size(), m_kept[0], nSize - kHeaderSize);
    m_nSkip = nSize > kAbsurdSize ? 0 : nSize - std::min(nSize, m_kept.size());
    Forget();
    return nSize > kAbsurdSize ? kBroken : kTooLarge;
}

size_t CCommHelper::GetMissing() const {
    const size_t nWanted = m_kept.size() < kHeaderSize ? kHeaderSize : GetFrameSize(m_kept);
    return nWanted - std::min(nWanted, m_kept.size());
}

void CCommHelper::Forget() {
    constexpr size_t kCheapToKeep = 32 * 1024;
    m_kept.clear();
    if (m_kept.capacity() > kCheapToKeep) m_kept.shrink_to_fit();
}

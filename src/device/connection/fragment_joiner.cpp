#include "device/connection/fragment_joiner.h"

#include <algorithm>
#include <utility>

#include "runtime/diagnostics.h"
#include "runtime/intervals.h"
#include "runtime/settings.h"

namespace {

constexpr int64_t kLimit = 64 << 20;
constexpr uint64_t kPieceCost = 512;  // beside its bytes

}  // namespace

CFragmentJoiner::CFragmentJoiner()
    : m_nLimit(static_cast<uint64_t>(std::max<int64_t>(GetSettingNumber("fragments.limit", kLimit), 0))) {}

uint64_t CFragmentJoiner::GetCost(const Message& message) {
    return message.nBytes + message.pieces.size() * kPieceCost;
}

std::vector<CFragmentJoiner::Piece> CFragmentJoiner::Add(const Key& key, const Piece& piece, const Goal& goal) {
    const uint64_t nBytes = piece->GetExtBuffer().size();
    if (nBytes >= goal.nBytes && goal.nPieces <= 1) return {piece};  // the usual case

    std::lock_guard lock(m_mutex);
    Message& message = m_messages[key];
    m_nCost -= GetCost(message);
    message.pieces.push_back(piece);
    message.nBytes += nBytes;
    message.last = Clock::now();
    if (message.nBytes >= goal.nBytes && message.pieces.size() >= goal.nPieces) {
        auto pieces = std::move(message.pieces);
        m_messages.erase(key);
        return pieces;
    }
    m_nCost += GetCost(message);
    if (m_nCost > m_nLimit || goal.nBytes > m_nLimit) {
        DebugLine("[qvnetsdk] a message in pieces is too large, command = %x\n", key.nCommand);
        m_nCost -= GetCost(message);
        m_messages.erase(key);
    }
    return {};
}

void CFragmentJoiner::Sweep() {
    const auto oldest = Clock::now() - std::chrono::milliseconds(Intervals().nFragmentAgeMs);
    std::lock_guard lock(m_mutex);
    std::erase_if(m_messages, [&](const auto& entry) {
        if (entry.second.last >= oldest) return false;
        m_nCost -= GetCost(entry.second);
        return true;
    });
}

void CFragmentJoiner::Clear() {
    std::lock_guard lock(m_mutex);
    m_messages.clear();
    m_nCost = 0;
}

#include "transport/nat/outbox.h"

CWQOutbox::BlockRef CWQOutbox::Add(const CWQBlockType& type, std::span<const uint8_t> data) {
    auto block = std::make_shared<Block>();
    block->type = type;
    block->data.assign(data.begin(), data.end());
    std::lock_guard lock(m_mutex);
    if (m_bClosed || m_blocks.size() >= kMaxBlocks) return nullptr;
    m_blocks.push_back(block);
    return block;
}

bool CWQOutbox::IsClosed() const {
    std::lock_guard lock(m_mutex);
    return m_bClosed;
}

bool CWQOutbox::HasSentAll() const {
    std::lock_guard lock(m_mutex);
    return m_blocks.empty() && !m_bFailed;
}

int32_t CWQOutbox::Await(const BlockRef& block) {
    std::unique_lock lock(m_mutex);
    m_done.wait(lock, [&] { return block->bDone; });
    return block->nResult;
}

CWQOutbox::BlockRef CWQOutbox::GetFront() {
    std::lock_guard lock(m_mutex);
    return m_blocks.empty() ? nullptr : m_blocks.front();
}

void CWQOutbox::FinishFront(int32_t nResult) {
    std::lock_guard lock(m_mutex);
    if (m_blocks.empty()) return;
    Finish(*m_blocks.front(), nResult);
    m_blocks.pop_front();
}

void CWQOutbox::Close(int32_t nResult) {
    std::lock_guard lock(m_mutex);
    m_bClosed = true;
    for (const auto& block : m_blocks)
        Finish(*block, nResult);
    m_blocks.clear();
}

void CWQOutbox::Finish(Block& block, int32_t nResult) {
    block.bDone = true;
    block.nResult = nResult;
    m_bFailed = nResult < 0;
    m_done.notify_all();
}

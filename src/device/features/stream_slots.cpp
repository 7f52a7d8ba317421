#include "device/features/stream_slots.h"

#include <algorithm>
#include <utility>

using CoreFrame::CCommMdlRef;

void CStreamSlot::AddWatcher(const CCommMdlRef& watcher) {
    auto modules = watchers ? *watchers : std::vector<CCommMdlRef>();
    if (std::ranges::find(modules, watcher) == modules.end()) modules.push_back(watcher);
    watchers = std::make_shared<const std::vector<CCommMdlRef>>(std::move(modules));
}

void CStreamSlot::RemoveWatcher(const std::string& strName) {
    if (!watchers) return;
    auto modules = *watchers;
    std::erase_if(modules, [&](const CCommMdlRef& module) { return module->GetName() == strName; });
    watchers = modules.empty() ? nullptr : std::make_shared<const std::vector<CCommMdlRef>>(std::move(modules));
}

CStreamSlot CStreamSlots::GetStreamSlot(const Key& key) const {
    std::lock_guard lock(m_mutex);
    const auto it = m_channels.find(key.nChannel);
    return it == m_channels.end() ? CStreamSlot() : it->second.at(key.nStream);
}

bool CStreamSlots::SetStreamSlot(const Key& key, CStreamSlot slot, uint32_t nEra) {
    std::lock_guard lock(m_mutex);
    if (nEra != m_nEra) return false;
    std::swap(m_channels[key.nChannel].at(key.nStream), slot);  // the old watchers are let go after the lock
    return true;
}

std::optional<CWatchers> CStreamSlots::FindStreamSlot(uint32_t nChannel, int32_t nStreamId) const {
    std::lock_guard lock(m_mutex);
    const auto it = m_channels.find(nChannel);
    if (it == m_channels.end()) return std::nullopt;
    for (const CStreamSlot& slot : it->second) {
        if (slot.IsActive() && slot.nStreamId == nStreamId) return slot.watchers;
    }
    return CWatchers();
}

void CStreamSlots::Clear() {
    decltype(m_channels) dropped;
    std::lock_guard lock(m_mutex);
    m_channels.swap(dropped);
    ++m_nEra;
}

uint32_t CStreamSlots::GetEra() const {
    std::lock_guard lock(m_mutex);
    return m_nEra;
}

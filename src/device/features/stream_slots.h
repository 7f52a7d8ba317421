// Which live streams of a device run, and who watches them. For any number of threads.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <mutex>
#include <optional>

#include "device/connection/live_queue.h"
#include "device/connection/video_channel.h"

struct CStreamSlot {
    int32_t nStreamId = 0;  // the device's session of an F6 stream
    CWatchers watchers;     // null while the stream doesn't run

    bool IsActive() const { return watchers != nullptr; }
    void AddWatcher(const CoreFrame::CCommMdlRef& watcher);  // unless it is one
    void RemoveWatcher(const std::string& strName);
};

class CStreamSlots {
  public:
    struct Key {
        uint32_t nChannel = 0;
        uint32_t nStream = 0;  // below CVideoChannel::kStreams
        bool operator==(const Key&) const = default;
    };

    CStreamSlot GetStreamSlot(const Key& key) const;
    // False, and nothing changed, when the slots have been cleared since that era.
    bool SetStreamSlot(const Key& key, CStreamSlot slot, uint32_t nEra);
    // The watchers of the channel's running stream with that id: null when there is none, and nothing for a channel
    // that has never been watched.
    std::optional<CWatchers> FindStreamSlot(uint32_t nChannel, int32_t nStreamId) const;

    // When the device has forgotten its streams. A new era begins.
    void Clear();
    uint32_t GetEra() const;

  private:
    mutable std::mutex m_mutex;
    std::map<uint32_t, std::array<CStreamSlot, CVideoChannel::kStreams>> m_channels;
    uint32_t m_nEra = 0;
};

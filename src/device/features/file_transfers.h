// Files that travel over the main link: firmware, the configuration, and what a device keeps of an analytics alarm.
//
// The frames of such a transfer don't say whose they are. So one of each kind runs at a time, and its frames go to the
// module that has started it last: as a stream, which keeps their order and tells when it has lost one.
#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>
#include <string>

#include "device/features/device_feature.h"
#include "device/features/stream_keys.h"
#include "protocol/config_messages.h"
#include "protocol/control_messages.h"
#include "protocol/playback_messages.h"

class CFileTransfers final : public CDeviceFeature {
  public:
    explicit CFileTransfers(IDeviceConnection& connection);

    bool Start() override { return m_keys.Begin(); }
    void Stop() override { m_keys.End(); }
    bool OnRequest(const Request& request) override;
    bool OnFrame(const Answer& frame, uint32_t nSlot) override;
    void Poll() override;
    void OnSessionDropped() override;
    // A device that takes new firmware shuts down whatever it doesn't need for that.
    bool ExpectsLinkLoss() override { return IsUpgrading() || IsEndUntaken(); }

  private:
    // The names of the modules; empty for none.
    struct Requesters {
        std::string strAnnounced;  // has announced firmware, and waits for the answer
        std::string strUpgrade;    // whose firmware the device has agreed to take last
        std::string strExport;
        std::string strDownload;
    };
    using Requester = std::string Requesters::*;

    void OnSetSendQueueReq(const AX_OS::CRefPtr<CDevUpgrage>& request);
    void OnUpgradeDeviceAck(const AX_OS::CRefPtr<CDevUpgrageAck>& answer);
    void OnImExConfigReq(const AX_OS::CRefPtr<CImExDevConfig>& request);
    void OnImExConfigSubReq(const AX_OS::CRefPtr<CImExDevConfig>& request);
    void OnImExConfigAck(const AX_OS::CRefPtr<CImExDevConfigAck>& answer);
    void OnIDVRDownloadReq(const AX_OS::CRefPtr<CIDVRDownload>& request);
    void SendStart(const Request& request);
    void OnDataOf(Requester pRequester, const Answer& frame);

    bool IsUpgrading() const;
    void SetSendQueueMax(uint32_t nMax);
    void ResetSendQueue();
    bool IsEndUntaken() const;
    void SetRequester(Requester pRequester, std::string strName);
    std::string GetRequester(Requester pRequester) const;
    bool PostTo(Requester pRequester, const Answer& frame);  // false when there is none

    CStreamKeys m_keys;  // by the command
    mutable std::mutex m_mutex;
    Requesters m_requesters;

    std::atomic<bool> m_bAwaitsVerdict{false};
    std::atomic<bool> m_bQueueFitted{false};  // to the size of the firmware
    std::atomic<bool> m_bEndOnItsWay{false};  // behind the last block
};

// New firmware for a device. Start announces the file, Send sends it, and the device then tells how it gets on.
#pragma once

#include <cstdint>
#include <vector>

#include "media/jobs/file_job.h"
#include "protocol/control_messages.h"
#include "runtime/sdk_file.h"

// It runs from Send to the device's verdict.
class CUpgradeJob final : public CFileJob {
  public:
    CUpgradeJob(CFileCommMdl& module, FileParam param, int32_t nType, int32_t nSubType);

    bool Start() override;
    uint32_t Send();  // kSuccess, or why not

  private:
    int32_t Step() override;
    void OnMessage(const CoreFrame::CPduRef& pdu) override;

    // These two give an ETransportResult.
    int32_t SendBlock();
    int32_t SendEnd();
    int32_t SendStep(const AX_OS::CRefPtr<CDevUpgrage>& request);
    bool HasBlock();
    void OnUpgradeAck(const CDevUpgrageAck& answer);

    const uint8_t m_nType;
    const uint8_t m_nSubType;
    CSDKFile m_file;
    uint32_t m_nSize = 0;  // as announced

    // Of the steps.
    std::vector<uint8_t> m_block;  // the last one read, until it has been sent
    bool m_bAllRead = false;
};

#include "media/jobs/upgrade_job.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "protocol/qvav/frame_pack.h"
#include "runtime/log_writer.h"
#include "runtime/text.h"
#include "runtime/text_bytes.h"
#include "transport/connection.h"

namespace {

constexpr int32_t kBlocksOfStep = 25;

// 0 for a file that can't be opened.
uint32_t GetFileCrc(const char* szPath, int64_t nSize) {
    CSDKFile file;
    file.Open(szPath, "rb");
    std::vector<uint8_t> piece(64 * 1024);
    uint32_t nCrc = 0;
    for (auto nLeft = static_cast<size_t>(nSize); nLeft > 0;) {
        const size_t nRead = file.Read(piece.data(), std::min(piece.size(), nLeft));
        if (nRead == 0) break;
        nCrc = Crc32Calc(piece.data(), nRead, nCrc);
        nLeft -= nRead;
    }
    return nCrc;
}

// Firmware is handed out under several marks, of which devices know one.
void SetOwnMark(std::span<uint8_t> block) {
    const std::string_view strBlock = BytesAsText(block);
    if (!strBlock.starts_with("KO") && !strBlock.starts_with("RQ")) return;
    block[0] = 'Q';
    block[1] = 'V';
}

}  // namespace

CUpgradeJob::CUpgradeJob(CFileCommMdl& module, FileParam param, int32_t nType, int32_t nSubType)
    : CFileJob(module, std::move(param)),
      m_nType(static_cast<uint8_t>(nType)),
      m_nSubType(static_cast<uint8_t>(nSubType)) {}

bool CUpgradeJob::Start() {
    const char* const szPath = m_param.strFilePath.c_str();
    // An empty one would be reported as installed.
    if (!m_file.Open(szPath, "rb") || m_file.GetSize() < 1 || m_file.GetSize() > INT32_MAX) {
        WriteLog("DeviceUpgrade: open file %s failed.", szPath);
        return Fail(QVNET_ERROR_FILE);
    }
    m_nSize = static_cast<uint32_t>(m_file.GetSize());

    const auto request = CDevUpgrage::Create();
    request->m_nStep = CDevUpgrage::kStart;
    request->m_strStep = "start";
    request->m_nFileSize = m_nSize;
    request->m_nChecksum = GetFileCrc(szPath, m_nSize);
    request->m_nValue2 = m_nSubType;
    const auto answer = Ask(request).Cast<CDevUpgrageAck>();
    if (!answer) return Fail(QVNET_ERROR_NO_ANSWER);
    return answer->IsAccepted() || Fail(QVNET_ERROR_NOT_SUPPORTED);
}

uint32_t CUpgradeJob::Send() {
    if (m_bRunning.exchange(true)) return QVNET_ERROR_NOT_NOW;
    BeginSteps();
    return kSuccess;
}

int32_t CUpgradeJob::Step() {
    for (int32_t i = 0; m_bRunning; ++i) {
        if (i == kBlocksOfStep && !m_bAllRead) return kStepPauseMs;
        const bool bEnd = !HasBlock();
        const int32_t nResult = bEnd ? SendEnd() : SendBlock();
        if (nResult == kTransportQueueFull) return kStepPauseMs;  // then the same is sent again
        if (nResult != kTransportDone && m_bRunning.exchange(false)) ReportProgress(0, QVNET_TRANSFER_FAILED);
        if (bEnd) break;
    }
    m_file.Close();
    m_block.clear();
    return 0;
}

// Reads the next one when the last has been sent. False at the end of the file.
bool CUpgradeJob::HasBlock() {
    constexpr size_t kSize = CDevUpgrage::kBlockSize;
    if (m_block.empty() && !m_bAllRead) {
        const auto nLeft = static_cast<size_t>(m_nSize - m_file.Tell());
        m_block.resize(kSize);
        m_block.resize(m_file.Read(m_block.data(), std::min(kSize, nLeft)));
        m_bAllRead = m_block.size() < kSize;
        if (m_file.GetReadCount() == 1) SetOwnMark(m_block);
    }
    return !m_block.empty();
}

int32_t CUpgradeJob::SendBlock() {
    const auto request = CDevUpgrage::Create();
    request->m_nStep = CDevUpgrage::kData;
    request->m_nValue1 = m_nType;
    request->m_nBlockIndex = m_file.GetReadCount() - 1;
    request->m_nFileSize = m_nSize;
    request->WriteBytes(0, m_block);
    request->SetDirect(true);
    const int32_t nResult = SendStep(request);
    if (nResult == kTransportDone) {
        m_block.clear();
        ReportProgress(m_nSize, m_file.Tell());
    }
    return nResult;
}

int32_t CUpgradeJob::SendEnd() {
    // The end would have the device install a part of its firmware.
    if (m_file.Tell() != m_nSize) return kTransportFailed;
    const auto request = CDevUpgrage::Create();
    request->m_nStep = CDevUpgrage::kEnd;
    request->m_strStep = "End";
    request->m_nValue1 = m_nType;
    request->m_nValue2 = m_nSubType;
    request->m_nBlockCount = static_cast<uint8_t>(m_file.GetReadCount());
    HoldMessages();  // the application hears of the end before it hears what the device makes of it
    const int32_t nResult = SendStep(request);
    if (nResult == kTransportDone) ReportProgress(m_nSize, QVNET_TRANSFER_DONE);
    ReleaseMessages();
    return nResult;
}

int32_t CUpgradeJob::SendStep(const AX_OS::CRefPtr<CDevUpgrage>& request) {
    request->SetTimeout(kSendWaitMs);
    const CoreFrame::CPduRef answer = GetAnswer(request);
    return answer ? TextToInt(answer->GetSubId()) : kTransportFailed;
}

void CUpgradeJob::OnMessage(const CoreFrame::CPduRef& pdu) {
    if (const auto answer = pdu.Cast<CDevUpgrageAck>()) OnUpgradeAck(*answer);
}

void CUpgradeJob::OnUpgradeAck(const CDevUpgrageAck& answer) {
    constexpr uint8_t kProgressState = 2;
    int32_t nTotal = 0;
    int32_t nPosition = 0;
    if (answer.IsDone() || answer.HasFailed()) {
        nPosition = answer.IsDone() ? QVNET_TRANSFER_DONE : QVNET_TRANSFER_FAILED;
        m_bRunning = false;
    } else if (answer.m_nState == kProgressState) {
        nTotal = -1;
        nPosition = answer.m_nPosition;
    }
    WriteLog("CFileCommMdl::OnUpgradeAck nTotal = %d, nPos = %d.", nTotal, nPosition);
    ReportAsEvent(nTotal, nPosition);
}

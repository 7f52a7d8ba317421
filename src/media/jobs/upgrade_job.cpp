#include "media/jobs/upgrade_job.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "protocol/qvav/frame_pack.h"
#include "runtime/log_writer.h"
#include "runtime/text_bytes.h"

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
    if (!m_file.Open(szPath, "rb") || m_file.GetSize() > INT32_MAX) {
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
        if (i == kBlocksOfStep) return kStepPauseMs;
        if (SendBlock()) continue;
        if (m_bRunning) SendEnd();
        break;
    }
    m_file.Close();
    return 0;
}

// False after the last one, which is short or empty.
bool CUpgradeJob::SendBlock() {
    std::array<uint8_t, CDevUpgrage::kBlockSize> buffer;
    const auto nLeft = static_cast<size_t>(m_nSize - m_file.Tell());
    const std::span block(buffer.data(), m_file.Read(buffer.data(), std::min(buffer.size(), nLeft)));
    if (block.empty()) return false;

    const auto request = CDevUpgrage::Create();
    request->m_nStep = CDevUpgrage::kData;
    request->m_nValue1 = m_nType;
    request->m_nBlockIndex = m_file.GetReadCount() - 1;
    request->m_nFileSize = m_nSize;
    if (request->m_nBlockIndex == 0) SetOwnMark(block);
    request->WriteBytes(0, block);
    request->SetDirect(true);
    Post(request);
    ReportProgress(m_nSize, m_file.Tell());
    return block.size() == buffer.size();
}

void CUpgradeJob::SendEnd() {
    if (m_file.Tell() != m_nSize) {
        // The end would have the device install a part of its firmware.
        m_bRunning = false;
        return ReportProgress(0, kFailed);
    }
    const auto request = CDevUpgrage::Create();
    request->m_nStep = CDevUpgrage::kEnd;
    request->m_strStep = "End";
    request->m_nValue1 = m_nType;
    request->m_nValue2 = m_nSubType;
    request->m_nBlockCount = static_cast<uint8_t>(m_file.GetReadCount());
    HoldMessages();  // the application hears of the end before it hears what the device makes of it
    Post(request);
    ReportProgress(m_nSize, kAtEnd);
    ReleaseMessages();
}

void CUpgradeJob::OnMessage(const CoreFrame::CPduRef& pdu) {
    if (const auto answer = pdu.Cast<CDevUpgrageAck>()) OnUpgradeAck(*answer);
}

void CUpgradeJob::OnUpgradeAck(const CDevUpgrageAck& answer) {
    constexpr uint8_t kProgressState = 2;
    int32_t nTotal = 0;
    int32_t nPosition = 0;
    if (answer.IsDone() || answer.HasFailed()) {
        nPosition = answer.IsDone() ? kAtEnd : kFailed;
        m_bRunning = false;
    } else if (answer.m_nState == kProgressState) {
        nTotal = -1;
        nPosition = answer.m_nPosition;
    }
    WriteLog("CFileCommMdl::OnUpgradeAck nTotal = %d, nPos = %d.", nTotal, nPosition);
    ReportAsEvent(nTotal, nPosition);
}

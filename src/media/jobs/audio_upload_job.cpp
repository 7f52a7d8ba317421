#include "media/jobs/audio_upload_job.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "device/endpoint/sdk_device_info.h"
#include "device/requests/f6_message_calls.h"
#include "f6/audio_files.h"
#include "media/codecs/talk_encoder.h"
#include "protocol/alarm_messages.h"
#include "protocol/qvav/codecs.h"
#include "runtime/callback_wait.h"
#include "runtime/text.h"

using CoreFrame::CPduRef;

namespace {

constexpr size_t kFrameSamples = 640;

}  // namespace

CAudioUploadJob::CAudioUploadJob(CFileCommMdl& module, FileParam param, int32_t nRuleType, int32_t nChannel)
    : CFileJob(module, std::move(param)), m_nRuleType(nRuleType), m_nChannel(nChannel) {}

bool CAudioUploadJob::Start() {
    if (!m_wave.Open(m_param.strFilePath.c_str())) return Fail(QVNET_ERROR_FILE);
    const auto device = CSDKDeviceInfo::Find(GetLoginId());
    m_bF6 = device && device->GetInfo(kInfoSpeaksF6) == 1;
    m_bRunning = true;
    BeginSteps();
    return true;
}

int32_t CAudioUploadJob::Step() {
    if (m_finished.Wait(0) == 0) return 0;
    std::vector<uint8_t> samples;
    const auto eRead = m_bRunning ? m_wave.Read(samples) : CWaveReader::kNoMore;
    const bool bFailed = eRead == CWaveReader::kUnknownFormat || !SendSamples(samples);
    if (bFailed) {
        ReportProgress(-1, -1);
    } else if (eRead == CWaveReader::kBlock) {
        ReportProgress(m_wave.GetSize(), m_wave.Tell() - 1);  // the whole size is for the end
        if (m_bRunning) return kStepPauseMs;
    }

    m_bRunning = false;
    m_wave.Close();
    const bool bRefused = !SendEnd();
    if (!bFailed) {
        const int64_t nEnd = bRefused ? -1 : m_wave.GetSize();
        ReportProgress(nEnd, nEnd);
    }
    m_finished.Set();
    return 0;
}

// The last step is left to end the upload and to report that. But the handle goes when this returns, and that step may
// be the caller, or held up by the application.
void CAudioUploadJob::OnStop() {
    static constexpr std::chrono::milliseconds kLastStep(1000);
    m_bRunning = false;
    CCallbackWait::Spend([this](std::chrono::milliseconds left) {
        BeginSteps();
        m_finished.Wait(static_cast<uint32_t>(std::min(left, kLastStep).count()));
    });
    SendEnd();
}

// False when the device hasn't taken a frame.
bool CAudioUploadJob::SendSamples(std::span<const uint8_t> samples) {
    while (!samples.empty() && m_bRunning) {
        const auto piece = samples.first(std::min(samples.size(), 2 * kFrameSamples));
        samples = samples.subspan(piece.size());
        // Empty without a whole sample.
        const auto frame = CTalkEncoder::PackSound(QvavCodec::kALaw, CTalkEncoder::EncodeG711(QvavCodec::kALaw, piece),
                                                   m_wave.GetChannels());
        if (!frame.empty() && !SendFrame(frame)) return false;
    }
    return true;
}

bool CAudioUploadJob::SendFrame(std::span<const uint8_t> frame) {
    std::lock_guard lock(m_sendMutex);
    return m_eNext == kEndBlock || SendAudioBlock(std::exchange(m_eNext, kFurtherBlock), frame) == kTaken;
}

// False when the device has refused the end. Some don't answer it.
bool CAudioUploadJob::SendEnd() {
    std::lock_guard lock(m_sendMutex);
    return std::exchange(m_eNext, kEndBlock) == kEndBlock || SendAudioBlock(kEndBlock, {}) != kRefused;
}

CAudioUploadJob::EOutcome CAudioUploadJob::SendAudioBlock(EBlockKind eKind, std::span<const uint8_t> frame) {
    constexpr int32_t kWaitMs = 2000;
    const CPduRef request = m_bF6 ? MakeF6Block(eKind, frame) : MakeDvripBlock(eKind, frame);
    if (!request) return kRefused;
    request->SetTimeout(kWaitMs);
    const CPduRef answer = GetAnswer(request);
    if (!answer) return kUnanswered;
    return answer->GetSubId() == "0" ? kTaken : kRefused;
}

CPduRef CAudioUploadJob::MakeDvripBlock(EBlockKind eKind, std::span<const uint8_t> frame) const {
    const auto request = CIAlarmFile::Create();
    request->m_nLength = static_cast<uint32_t>(m_wave.GetSampleCount());
    request->m_nFileKind = static_cast<uint8_t>(m_nRuleType);
    request->m_nIndex = static_cast<uint8_t>(std::max(m_nChannel, 0));
    request->m_nStep = eKind;
    if (!frame.empty()) request->WriteBytes(0, frame);
    return request;
}

CPduRef CAudioUploadJob::MakeF6Block(EBlockKind eKind, std::span<const uint8_t> frame) const {
    AUDIO_FILE_UPLOAD_INFO upload{};
    upload.nTransaction = GetHandle();
    upload.nFileLength = m_wave.GetSampleCount();
    upload.nStatus = eKind;
    upload.nAlarmType = m_nRuleType;
    SafeStrCopy(upload.szFileName, m_param.strFilePath);
    if (m_nChannel >= 0) upload.byChannels[m_nChannel] = 1;
    CF6JsonFileUpload message;
    message.m_pInput = &upload;
    const auto call = MakeF6Call(message, "FileManager.uploadFile");
    if (call && !frame.empty()) call->SetTailData(frame);
    return call;
}

#include "media/render/video_render.h"

#include <algorithm>
#include <functional>
#include <type_traits>
#include <utility>

#include "media/render/player_access.h"
#include "runtime/data_center_ex.h"
#include "runtime/diagnostics.h"
#include "runtime/error_codes.h"
#include "runtime/log_writer.h"
#include "runtime/public_time.h"

namespace {

// The application counts an adjustment from 0 to 255, the player from 0 to 128.
int32_t ToPlayerScale(uint8_t nValue) {
    return (nValue + 1) / 2;
}
uint8_t FromPlayerScale(int32_t nValue) {
    return static_cast<uint8_t>(nValue == 0 ? 0 : 2 * nValue - 1);
}

}  // namespace

CVideoRender::CVideoRender(void* hWindow, PlayCallbacks callbacks)
    : m_hWindow(hWindow), m_callbacks(std::move(callbacks)) {}

std::shared_ptr<IPlayPort> CVideoRender::GetPort() const {
    std::lock_guard lock(m_mutex);
    return m_pPort;
}

// Runs an operation on the port, if there is one. An operation without a result cannot fail.
template <class Operation>
int32_t CVideoRender::Control(Operation operation) const {
    const auto pPort = GetPort();
    if (!pPort) return 0;
    if constexpr (std::is_void_v<std::invoke_result_t<Operation, IPlayPort&>>) {
        std::invoke(operation, *pPort);
        return 1;
    } else {
        return std::invoke(operation, *pPort) ? 1 : 0;
    }
}

// Nothing when the render has been opened or closed before.
std::optional<PlayCallbacks> CVideoRender::BeginOpening() {
    std::lock_guard lock(m_mutex);
    return std::exchange(m_callbacks, std::nullopt);
}

int32_t CVideoRender::Keep(const std::shared_ptr<IPlayPort>& pPort) {
    if (!pPort) return -1;
    {
        std::lock_guard lock(m_mutex);
        if (!m_bClosed) {
            m_pPort = pPort;
            return 0;
        }
    }
    pPort->Close();
    return -1;
}

int32_t CVideoRender::OpenStream(bool bRecorded, EPortChoice ePort) {
    std::optional<PlayCallbacks> callbacks = BeginOpening();
    IPlayer* const pPlayer = callbacks ? GetPlayer() : nullptr;
    if (!pPlayer) return -1;
    PlayStreamKind eKind = bRecorded ? PlayStreamKind::Recorded : PlayStreamKind::Live;
    if (ePort == kTalkFramesPort) eKind = PlayStreamKind::TalkFrames;
    if (ePort == kTalkSamplesPort) eKind = PlayStreamKind::TalkSamples;
    const auto pPort = pPlayer->OpenStream(eKind, m_hWindow, std::move(*callbacks));
    if (!pPort) return -1;
    pPort->SetFluency(IPlayPort::kMaxFluency);
    if (ePort != kFreePort) pPort->OpenSound();  // a talk goes on without a sound device
    return Keep(pPort);
}

int32_t CVideoRender::OpenFile(const char* szPath) {
    IPlayer* const pPlayer = BeginOpening() ? GetPlayer() : nullptr;
    return pPlayer ? Keep(pPlayer->OpenFile(szPath, m_hWindow)) : -1;
}

int32_t CVideoRender::Close() {
    const std::optional<PlayCallbacks> unused = BeginOpening();
    std::shared_ptr<IPlayPort> pPort;
    {
        std::lock_guard lock(m_mutex);
        m_bClosed = true;
        pPort.swap(m_pPort);
    }
    if (!pPort) return -1;
    pPort->Close();
    return 0;
}

int32_t CVideoRender::InputData(const uint8_t* pData, size_t nLength) {
    const auto pPort = GetPort();
    return !pPort || pPort->InputData({pData, nLength}) ? 1 : 0;
}

void CVideoRender::InputLiveData(std::span<const uint8_t> piece) {
    Control([&](IPlayPort& port) { port.InputLiveData(piece); });
}

void CVideoRender::FinishInput() {
    Control(&IPlayPort::FinishInput);
}

int32_t CVideoRender::GetBufferedCount() const {
    return Control(&IPlayPort::IsEmpty);
}

int32_t CVideoRender::ResetBuffer() {
    return Control(&IPlayPort::ResetBuffer) ? 0 : -1;
}

int32_t CVideoRender::AdjustFluency(int32_t nLevel) {
    if (nLevel < 0 || nLevel > IPlayPort::kMaxFluency) return 0;
    return Control([&](IPlayPort& port) { return port.SetFluency(nLevel); });
}

int32_t CVideoRender::Pause(bool bPause) {
    return Control([&](IPlayPort& port) { port.Pause(bPause); });
}

int32_t CVideoRender::Fast() {
    return Control(&IPlayPort::Faster);
}

int32_t CVideoRender::Slow() {
    return Control(&IPlayPort::Slower);
}

int32_t CVideoRender::NormalPlay() {
    return Control(&IPlayPort::Play);
}

int32_t CVideoRender::StepForward(bool bLeave) {
    return Step(bLeave, &IPlayPort::StepForward, "start OneByOne play failed!");
}

int32_t CVideoRender::StepBackward(bool bLeave) {
    return Step(bLeave, &IPlayPort::StepBackward, "start OneByOneBack play failed!");
}

int32_t CVideoRender::Step(bool bLeave, bool (IPlayPort::*pStep)(), const char* szFailure) {
    if (!IsOpen()) return 0;
    if (bLeave && !m_bStepping.exchange(false)) return 0;
    if (!bLeave) m_bStepping = true;
    const int32_t nResult = bLeave ? NormalPlay() : Control(pStep);
    if (!nResult) WriteLog("%s", bLeave ? "recover from step failed!" : szFailure);
    return nResult;
}

int32_t CVideoRender::GetTotalFrames() const {
    const auto pPort = GetPort();
    return pPort ? static_cast<int32_t>(pPort->GetTotalFrames()) : -1;
}

int32_t CVideoRender::SetCurrentFrame(int32_t nFrame) {
    return Control([&](IPlayPort& port) { return nFrame >= 0 && port.JumpToFrame(static_cast<uint32_t>(nFrame)); });
}

uint32_t CVideoRender::GetFileTime() const {
    const auto pPort = GetPort();
    return pPort ? pPort->GetTotalSeconds() : 0;
}

uint32_t CVideoRender::GetPlayedTime() const {
    const auto pPort = GetPort();
    return pPort ? pPort->GetPlayedSeconds() : 0;
}

int32_t CVideoRender::SetPlayedTime(uint32_t nSeconds) {
    return Control([&](IPlayPort& port) { return port.JumpToTime(uint64_t{nSeconds} * 1000); });
}

std::optional<DateTime> CVideoRender::GetOsdTime() const {
    const auto pPort = GetPort();
    const auto picture = pPort ? pPort->GetShownPicture() : std::nullopt;
    if (!picture) return std::nullopt;
    const CDateTime time = UnpackDateTime(picture->nPackedTime);
    if (time.nMonth == 0 || time.nDay == 0) return std::nullopt;  // the frame carries no time
    return ToPublicTime(time);
}

int32_t CVideoRender::CapturePicture(const char* szPath) const {
    return Control([&](IPlayPort& port) {
        if (!szPath || !port.GetShownPicture()) return false;
        return port.SaveSnapshot(szPath) || CSDKDataCenterEx::SetLastError(QVNET_ERROR_FILE) != 0;
    });
}

int32_t CVideoRender::GetPictureSize(int32_t& nWidth, int32_t& nHeight) const {
    return Control([&](IPlayPort& port) {
        const auto picture = port.GetShownPicture();
        if (!picture) return false;
        nWidth = picture->nWidth;
        nHeight = picture->nHeight;
        return true;
    });
}

int32_t CVideoRender::SetVideoEffect(uint8_t nBrightness, uint8_t nContrast, uint8_t nHue, uint8_t nSaturation) {
    return Control([&](IPlayPort& port) {
        port.SetAdjustment({.nBrightness = ToPlayerScale(nBrightness),
                            .nContrast = ToPlayerScale(nContrast),
                            .nSaturation = ToPlayerScale(nSaturation),
                            .nHue = ToPlayerScale(nHue)});
    });
}

int32_t CVideoRender::GetVideoEffect(uint8_t& nBrightness, uint8_t& nContrast, uint8_t& nHue,
                                     uint8_t& nSaturation) const {
    return Control([&](IPlayPort& port) {
        const PictureAdjustment adjustment = port.GetAdjustment();
        nBrightness = FromPlayerScale(adjustment.nBrightness);
        nContrast = FromPlayerScale(adjustment.nContrast);
        nHue = FromPlayerScale(adjustment.nHue);
        nSaturation = FromPlayerScale(adjustment.nSaturation);
    });
}

int32_t CVideoRender::SetDisplayRegion(int32_t nLeft, int32_t nTop, int32_t nRight, int32_t nBottom) {
    return Control([&](IPlayPort& port) { return port.SetRegion({nLeft, nTop, nRight, nBottom}); });
}

int32_t CVideoRender::ThrowBFrameNum(int32_t nCount) {
    return Control([&](IPlayPort& port) { return port.SkipBPictures(nCount); });
}

int32_t CVideoRender::OpenSound() {
    return Control([&](IPlayPort& port) {
        std::lock_guard lock(m_soundMutex);
        if (m_bSoundOn) return false;
        m_bSoundOn = port.OpenSound();
        if (!m_bSoundOn) DebugLine("open sound ERROR!\n");
        return m_bSoundOn;
    });
}

int32_t CVideoRender::CloseSound() {
    return Control([&](IPlayPort& port) {
        std::lock_guard lock(m_soundMutex);
        if (!std::exchange(m_bSoundOn, false)) return false;
        port.CloseSound();
        return true;
    });
}

int32_t CVideoRender::SetVolume(int32_t nPercent) {
    const auto nLimited = static_cast<uint32_t>(std::clamp(nPercent, 0, 100));
    return Control([&](IPlayPort& port) { port.SetVolume(nLimited * IPlayPort::kMaxVolume / 100); });
}

int32_t CVideoRender::GetVolume(int32_t& nPercent) const {
    return Control([&](IPlayPort& port) {
        constexpr uint32_t kHalf = IPlayPort::kMaxVolume / 2;
        nPercent = static_cast<int32_t>((port.GetVolume() * 100 + kHalf) / IPlayPort::kMaxVolume);
    });
}

#include "qvnet/talk.h"

#include <algorithm>

#include "api/handle_guard.h"
#include "api/media/local_audio.h"
#include "api/settings/common_f5_api_server.h"
#include "config/dev_config_converter.h"
#include "device/endpoint/api_comm_mdl.h"
#include "f5/channel_talk_list.h"
#include "media/codecs/talk_encoder.h"
#include "media/render/player_access.h"
#include "media/sessions/talk_mdl.h"
#include "protocol/qvav/codecs.h"
#include "runtime/byte_writer.h"
#include "runtime/log_writer.h"

static_assert(sizeof(QVNET_AUDIO_FORMAT) == 12);

namespace {

AX_OS::CRefPtr<CTalkMdl> FindTalk(int32_t lTalkHandle) {
    return FindHandleModule<CTalkMdl>(kTalkModule, lTalkHandle);
}

int32_t StopTalkEx(int32_t lTalkHandle) {
    const auto talk = FindModuleToStop<CTalkMdl>(kTalkModule, lTalkHandle);
    if (!talk) return 0;
    talk->StopTalk();
    CSDKDataCenter::GetInstance().FreeHandle(kTalkModule, lTalkHandle);
    return 1;
}

// Gives the login the device's first format unless it has one. Plain samples also stand for an answer that hasn't come,
// so the login doesn't keep them before the second time.
bool AgreeOnFormat(CApiCommMdl& apiMdl, QVNET_TALK_TYPE& format) {
    constexpr uint32_t kWaitMs = 2000;
    constexpr int32_t kInDoubt = -2;
    if (format.encodeType >= 0) return true;
    QVNET_CHANNEL_TALK_LIST list{};
    if (CDevConfigConverter::QueryTalkAudioFormats(apiMdl.GetLoginID(), &list, kWaitMs) != kSuccess) return false;
    if (list.nSupportNum < 1) return false;
    QVNET_TALK_TYPE kept = list.type[0];
    if (kept.encodeType == QVNET_TALK_PCM8 && format.encodeType != kInDoubt) kept.encodeType = kInDoubt;
    format = list.type[0];
    apiMdl.ChangeLoginParam([&](LoginParam& param) {
        if (param.talkFormat.encodeType < 0) param.talkFormat = kept;
    });
    return true;
}

int32_t StartTalkV3(int32_t lLoginID, int32_t nChannel, CCallbackPair<TalkDataCallBack> callback) {
    constexpr int32_t kLastChannel = 254;
    if (lLoginID <= 0 || nChannel < -1 || nChannel > kLastChannel) return ToResult(QVNET_ERROR_PARAMETER);
    const auto apiMdl = CApiCommMdl::Find(lLoginID);
    if (!apiMdl) return 0;
    LoginParam login = apiMdl->GetLoginParam();
    if (!AgreeOnFormat(*apiMdl, login.talkFormat)) return ToResult(QVNET_ERROR_NO_LIST);
    const bool bLocal = login.nTalkMode == 0;

    CHandleGuard<CTalkMdl> talk(kTalkModule, lLoginID);
    if (!talk) return 0;
    talk->SetMediaParam([&](MediaParam& param) {
        param.nChannel = std::max(nChannel, 0);
        param.nStreamType = login.talkFormat.encodeType;
        if (bLocal) param.eRenderMode = kRenderTalk;
    });
    if (bLocal) StopTalkEx(CLocalAudio::GetInstance().ExchangeLocalTalk(talk.GetHandle()));
    if (const uint32_t nError = talk->StartTalk(login.talkFormat.bySubType, callback)) {
        talk->StopTalk();
        return ToResult(nError);
    }
    CLocalAudio::GetInstance().SetTalkFormat(login.talkFormat);  // one that is refused leaves that of the others alone
    talk->TakeMicrophone();
    if (bLocal) talk->GetVideoRender();  // the talk does without one
    return talk.Keep();
}

int32_t TalkSendData(int32_t lTalkHandle, const uint8_t* pData, int32_t nLength) {
    constexpr int32_t kMaxLength = 8192;
    if (lTalkHandle < 1) return ToResult(QVNET_ERROR_PARAMETER);
    if (nLength > kMaxLength) return ToResult(QVNET_ERROR_SOUND_TOO_LONG);
    if (!pData || nLength < 1) return ToResult(QVNET_ERROR_PARAMETER);
    const auto talk = FindTalk(lTalkHandle);
    if (!talk) return 0;
    talk->SendSound({pData, static_cast<size_t>(nLength)}, CTalkMdl::kApplication);
    return nLength;
}

int32_t SetBroadcast(int32_t lLoginID, bool bListed) {
    if (lLoginID < 1) return 0;
    CLocalAudio::GetInstance().SetBroadcast(lLoginID, bListed);
    return 1;
}

int32_t AudioDec(uint8_t* pData, uint32_t nLength) {
    const auto talk = FindTalk(CLocalAudio::GetInstance().GetLocalTalk());
    if (!talk || !pData || nLength == 0) return ToResult(QVNET_ERROR_PARAMETER);
    const auto pRender = talk->GetVideoRender();
    if (!pRender) return ToResult(QVNET_ERROR_NOT_SUPPORTED);
    if (talk->GetMediaParam().nStreamType == QVNET_TALK_PCM8) {
        for (uint8_t& nSample : std::span(pData, nLength))
            nSample ^= 0x80;
    }
    return pRender->InputData(pData, nLength);
}

int32_t SetAudioClientVolume(int32_t lTalkHandle, uint16_t nVolume) {
    if (lTalkHandle <= 0) return ToResult(QVNET_ERROR_PARAMETER);
    const auto talk = FindTalk(lTalkHandle);
    if (!talk) return ToResult(QVNET_ERROR_INVALID_HANDLE);
    const auto pRender = talk->GetVideoRender();
    return pRender ? pRender->SetVolume(nVolume) : ToResult(QVNET_ERROR_NOT_SUPPORTED);
}

// --- The encoders

uint32_t AudioEncode(const uint8_t* pInput, uint32_t* pnInLength, uint8_t* pOutput, uint32_t* pnOutLength) {
    constexpr uint32_t kTooLong = 131054, kHeaderSize = 8;
    constexpr uint8_t kHeader[] = {0, 0, 1, 0xF0, QvavCodec::kPcm8, QvavCodec::kRate8000};
    if (!pInput || !pnInLength || !pOutput || !pnOutLength || *pnInLength == 0) return QVNET_ERROR_PARAMETER;
    if (*pnInLength >= kTooLong) {
        *pnInLength = kTooLong;
        return QVNET_ERROR_SOUND_TOO_LONG;
    }
    const uint32_t nSamples = *pnInLength / 2;
    if (std::exchange(*pnOutLength, kHeaderSize + nSamples) < kHeaderSize + nSamples) {
        return QVNET_ERROR_BUFFER_TOO_SMALL;
    }
    CFieldWriter header(pOutput, kHeaderSize);
    header.BytesAt(0, kHeader);
    header.U16At(sizeof(kHeader), static_cast<uint16_t>(nSamples));
    for (uint32_t i = 0; i < nSamples; ++i)
        pOutput[kHeaderSize + i] = pInput[2 * i + 1];
    *pnInLength = 0;
    return kSuccess;
}

uint32_t AudioFormatQV(const uint8_t* pInput, const uint32_t* pnInLength, uint8_t* pOutput, uint32_t* pnOutLength,
                       const QVNET_AUDIO_FORMAT& format) {
    if (!pInput || !pnInLength || !pOutput || !pnOutLength) return QVNET_ERROR_PARAMETER;
    if (format.byFormat != 0 || format.nChannels != 1 || format.nBitsPerSample != 16 || format.nSampleRate != 8000) {
        return QVNET_ERROR_PARAMETER;
    }
    if (*pnOutLength <= *pnInLength / 2) return QVNET_ERROR_BUFFER_TOO_SMALL;
    const auto sound = CTalkEncoder::EncodeG711(QvavCodec::kALaw, {pInput, *pnInLength});
    const auto frame = CTalkEncoder::PackSound(QvavCodec::kALaw, sound);
    if (frame.empty()) {
        WriteLog("QVNET_AudioFormatQV PackFrame err, return %d", -1);
        return 0;
    }
    const auto nLength = static_cast<uint32_t>(frame.size());
    if (std::exchange(*pnOutLength, nLength) < nLength) return QVNET_ERROR_BUFFER_TOO_SMALL;
    std::ranges::copy(frame, pOutput);
    return 1;
}

}  // namespace

int32_t QVNET_StartTalkV3(int32_t lLoginID, int32_t nChannel, TalkDataCallBack pCallBack, void* pUser) {
    return ApiCall([&] { return StartTalkV3(lLoginID, nChannel, {pCallBack, pUser}); });
}
int32_t QVNET_StartTalkEx(int32_t lLoginID, TalkDataCallBack pCallBack, void* pUser) {
    return QVNET_StartTalkV3(lLoginID, 0, pCallBack, pUser);
}
int32_t QVNET_StopTalkEx(int32_t lTalkHandle) {
    return ApiCall([&] { return StopTalkEx(lTalkHandle); });
}
int32_t QVNET_TalkSendData(int32_t lTalkHandle, const uint8_t* pData, int32_t nLength) {
    return ApiCall([&] { return TalkSendData(lTalkHandle, pData, nLength); });
}
int32_t QVNET_ChannelTalkInfo(int32_t lLoginID, int32_t nChannel, QVNET_CHANNEL_TALK_LIST* pList) {
    return GetF5<CJsonChannelTalkList>(lLoginID, pList, {.params = {{"nChannel", nChannel}}});
}

int32_t QVNET_RecordStart() {
    return Report([] { return CLocalAudio::GetInstance().RecordStart(); });
}
int32_t QVNET_RecordStop() {
    return ApiCall([] {
        IPlayer* const pPlayer = GetPlayer();
        return pPlayer ? int32_t{pPlayer->StopCapture()} : ToResult(QVNET_ERROR_NOT_SUPPORTED);
    });
}
int32_t QVNET_AudioBroadcastAddDev(int32_t lLoginID) {
    return ApiCall([&] { return SetBroadcast(lLoginID, true); });
}
int32_t QVNET_AudioBroadcastDelDev(int32_t lLoginID) {
    return ApiCall([&] { return SetBroadcast(lLoginID, false); });
}
int32_t QVNET_AudioDec(uint8_t* pData, uint32_t nLength) {
    return ApiCall([&] { return AudioDec(pData, nLength); });
}
int32_t QVNET_SetAudioClientVolume(int32_t lTalkHandle, uint16_t nVolume) {
    return ApiCall([&] { return SetAudioClientVolume(lTalkHandle, nVolume); });
}

int32_t QVNET_AudioEncode(int32_t, const uint8_t* pInput, uint32_t* pnInLength, uint8_t* pOutput,
                          uint32_t* pnOutLength) {
    const uint32_t nError = AudioEncode(pInput, pnInLength, pOutput, pnOutLength);
    ToResult(nError);
    return static_cast<int32_t>(nError);
}
int32_t QVNET_AudioFormatQV(const uint8_t* pInput, const uint32_t* pnInLength, uint8_t* pOutput, uint32_t* pnOutLength,
                            QVNET_AUDIO_FORMAT format) {
    return static_cast<int32_t>(
        ApiCall([&] { return AudioFormatQV(pInput, pnInLength, pOutput, pnOutLength, format); }));
}
int32_t QVNET_ReleaseAudioEncode() {
    return 0;
}

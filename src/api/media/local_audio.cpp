#include "api/media/local_audio.h"

#include <memory>
#include <utility>
#include <vector>

#include "api/handle_guard.h"
#include "media/codecs/talk_encoder.h"
#include "media/render/player_access.h"
#include "media/sessions/talk_mdl.h"
#include "runtime/error_codes.h"

namespace {

std::vector<AX_OS::CRefPtr<CTalkMdl>> GetTalksWithMicrophone() {
    const CSDKDataCenterEx& store = CSDKDataCenterEx::GetInstance();
    std::vector<AX_OS::CRefPtr<CTalkMdl>> talks;
    for (const int32_t lLoginID : store.GetLoginIDs()) {
        const auto record = store.GetDeviceInfo(lLoginID);
        if (!record) continue;
        for (const int32_t lTalkHandle : record->GetCommModules(kTalkModule)) {
            auto talk = FindHandleModule<CTalkMdl>(kTalkModule, lTalkHandle);
            if (talk && talk->TakesMicrophone()) talks.push_back(std::move(talk));
        }
    }
    return talks;
}

}  // namespace

CLocalAudio& CLocalAudio::GetInstance() {
    static auto* const pInstance = new CLocalAudio;
    return *pInstance;
}

int32_t CLocalAudio::ExchangeLocalTalk(int32_t lTalkHandle) {
    std::lock_guard lock(m_mutex);
    return std::exchange(m_localTalkHandle, lTalkHandle);
}

int32_t CLocalAudio::GetLocalTalk() const {
    std::lock_guard lock(m_mutex);
    return m_localTalkHandle;
}

void CLocalAudio::SetTalkFormat(const QVNET_TALK_TYPE& format) {
    std::lock_guard lock(m_mutex);
    m_talkFormat = format;
}

void CLocalAudio::SetBroadcast(int32_t lLoginID, bool bListed) {
    std::lock_guard lock(m_mutex);
    if (bListed) {
        m_broadcastLogins.insert(lLoginID);
    } else {
        m_broadcastLogins.erase(lLoginID);
    }
}

void CLocalAudio::Reset() {
    std::lock_guard lock(m_mutex);
    m_localTalkHandle = 0;
    m_talkFormat = {};
    m_broadcastLogins.clear();
}

uint32_t CLocalAudio::RecordStart() {
    IPlayer* const pPlayer = GetPlayer();
    if (!pPlayer) return QVNET_ERROR_NOT_SUPPORTED;
    const auto onBlock = [this, pEncoder = std::make_shared<CTalkEncoder>(GetSpeechCodec())](auto block) {
        TalkAudioEncode(*pEncoder, block);
    };
    return pPlayer->StartCapture(onBlock) ? kSuccess : QVNET_ERROR_NOT_SUPPORTED;
}

// On the thread that captures.
void CLocalAudio::TalkAudioEncode(CTalkEncoder& encoder, std::span<const uint8_t> block) {
    // The talks come first: each of them has set its format by then.
    const auto talks = GetTalksWithMicrophone();
    std::unique_lock lock(m_mutex);
    const QVNET_TALK_TYPE format = m_talkFormat;
    const std::set<int32_t> broadcastLogins = m_broadcastLogins;
    lock.unlock();

    for (const CTalkEncoder::Bytes& frame : encoder.Encode(format.encodeType, format.bySubType, block)) {
        for (const auto& talk : talks) {
            if (broadcastLogins.contains(talk->GetLoginId())) talk->SendSound(frame, CTalkMdl::kBroadcast);
        }
        for (const auto& talk : talks)
            talk->OnLocalSound(frame);
    }
}

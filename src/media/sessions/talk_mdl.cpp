#include "media/sessions/talk_mdl.h"

#include <vector>

#include "protocol/media_messages.h"
#include "runtime/error_codes.h"
#include "runtime/text.h"

namespace {

// The device connection answers 10 more than the device.
uint32_t ToTalkError(int32_t nAnswer) {
    switch (nAnswer) {
        case 0:
            return kSuccess;
        case 10:
            return QVNET_ERROR_TALK_REFUSED;
        case 12:
            return QVNET_ERROR_TALK_REFUSED_2;
        case 13:
            return QVNET_ERROR_TALK_REFUSED_3;
        case 14:
            return QVNET_ERROR_NO_RIGHT;
        default:
            return QVNET_ERROR_FAILED;
    }
}

}  // namespace

AX_OS::CRefPtr<CTalkData> CTalkMdl::MakeRequest(uint8_t nOperation) const {
    const auto request = CTalkData::Create();
    request->m_nOperation = nOperation;
    request->m_nChannel = static_cast<uint8_t>(GetMediaParam().nChannel);
    return request;
}

uint32_t CTalkMdl::StartTalk(uint8_t nSubType, CCallbackPair<TalkDataCallBack> callback) {
    m_callback.Set(callback.pFunction, callback.pUser);
    const auto request = MakeRequest(CTalkData::kTalk);
    request->m_nTalkValue = static_cast<uint8_t>(GetMediaParam().nStreamType);
    request->m_nByte17 = nSubType;
    const CoreFrame::CPduRef answer = DealApiRequest(request, true);
    if (!answer || m_bStopped) return QVNET_ERROR_FAILED;
    return ToTalkError(TextToInt(answer->GetSubId()));
}

// A talk that loses the loudspeaker while it starts is stopped twice, and the first stop may have overtaken the start.
// The second one can't wait, for the module may have been taken out.
void CTalkMdl::StopTalk() {
    const bool bFirst = !m_bStopped.exchange(true);
    DealApiRequest(MakeRequest(CTalkData::kStop), bFirst);
    WaitStreamIdle();
}

// A talk whose handle is taken away must not keep its channel.
void CTalkMdl::Stop() {
    if (!m_bStopped.exchange(true)) DealApiRequest(MakeRequest(CTalkData::kStop), false);
    CMediaCommMdl::Stop();
}

void CTalkMdl::SendSound(std::span<const uint8_t> sound, ESound eSound) {
    if (sound.empty()) return;  // it would be taken for a start
    const auto request = MakeRequest(CTalkData::kTalk);
    request->m_nTalkValue = eSound;
    request->WriteBytes(0, sound);
    DealApiRequest(request, false);
}

void CTalkMdl::OnLocalSound(std::span<const uint8_t> frame) {
    CallBack(frame, QVNET_TALK_FROM_MICROPHONE);
}

void CTalkMdl::DealPdu(const CoreFrame::CPduRef& pdu) {
    CallBack(GetPayload(*pdu), QVNET_TALK_FROM_DEVICE);
}

void CTalkMdl::CallBack(std::span<const uint8_t> sound, uint8_t nSource) {
    const CCallbackGate::CPass pass(GetGate());
    const auto callback = m_callback.Get();
    if (!pass || !callback || sound.empty()) return;
    std::vector<uint8_t> copy(sound.begin(), sound.end());  // QVNET_AudioDec may change it
    callback(GetModuleId(), copy.data(), static_cast<uint32_t>(copy.size()), nSource);
}

// One talk: sends sound to a channel of the device, and hands the device's sound to the application.
#pragma once

#include <atomic>
#include <cstdint>
#include <span>

#include "media/sessions/media_comm_mdl.h"
#include "qvnet/talk.h"
#include "runtime/callback_pair.h"

class CTalkData;

class CTalkMdl final : public CMediaCommMdl {
  public:
    // What the frames of sound carry as their talk value.
    enum ESound : uint8_t { kBroadcast = 0, kApplication = 2 };

    CTalkMdl(int32_t nHandle, int32_t nLoginId) : CMediaCommMdl(nHandle, nLoginId) {}

    // Returns kSuccess or the reason of the failure, after which the talk is to be stopped like one that runs.
    uint32_t StartTalk(uint8_t nSubType, CCallbackPair<TalkDataCallBack> callback);
    // Tells the device connection, and closes the stream.
    void StopTalk();

    // Once the microphone's format is that of the talk.
    void TakeMicrophone() { m_bTakesMicrophone = true; }
    bool TakesMicrophone() const { return m_bTakesMicrophone; }

    void SendSound(std::span<const uint8_t> sound, ESound eSound);
    // A frame from the microphone, for the application.
    void OnLocalSound(std::span<const uint8_t> frame);

    void Stop() override;
    void DealPdu(const CoreFrame::CPduRef& pdu) override;

  private:
    AX_OS::CRefPtr<CTalkData> MakeRequest(uint8_t nOperation) const;
    void CallBack(std::span<const uint8_t> sound, uint8_t nSource);

    CSharedCallback<TalkDataCallBack> m_callback;
    std::atomic<bool> m_bTakesMicrophone{false};
    std::atomic<bool> m_bStopped{false};
};

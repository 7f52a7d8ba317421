// One live view: asks the device connection for its stream, and hands the stream to the application.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>

#include "framework/session_interfaces.h"
#include "media/sessions/media_comm_mdl.h"
#include "qvnet/live_view.h"
#include "runtime/callback_pair.h"

class CRealPlay;

// What a view asks for beside its channel and stream.
struct LiveViewParam {
    uint8_t nPictureCount = 0;  // of a combined view
    uint8_t nPictureGroup = 0;
    int32_t nScreen = -1;
    std::string strMediaAddress;  // of a stream that comes as datagrams
    uint32_t nMediaPort = 0;
};

class CLiveViewMdl final : public CMediaCommMdl, public ILiveView {
  public:
    CLiveViewMdl(int32_t nHandle, int32_t nLoginId) : CMediaCommMdl(nHandle, nLoginId) {}

    // The first start. Returns 1, or 0; the device connection's reason for a refusal is then the last error.
    int32_t StartRealStream(const LiveViewParam& param);
    int32_t StartRealStream() override;
    bool IsStopped() const override { return m_bStopped; }
    void OnPieceDropped() override { MissPiece(); }
    // Tells the device connection, and closes the stream.
    void StopRealStream();

    void SetDataCallback(RealDataCallBack pFunction, void* pUser) { m_dataCallback.Set(pFunction, pUser); }
    void SetDataCallbackEx(RealDataCallBackEx pFunction, void* pUser, uint32_t nDataFlags);

    void DealPdu(const CoreFrame::CPduRef& pdu) override;

  private:
    AX_OS::CRefPtr<CRealPlay> MakeRequest() const;
    void OnRealData(std::span<const uint8_t> piece);
    void OnFrame(const FrameInfo& frame);
    void OnDecodedVideo(std::span<const uint8_t> picture, int32_t nWidth, int32_t nHeight, int32_t nTimeMs) override;
    void OnDecodedAudio(std::span<const uint8_t> samples, const DecodedSoundInfo& info) override;
    void CallEx(uint32_t nWanted, uint32_t nDataType, std::span<const uint8_t> data, void* pInfo);

    LiveViewParam m_view;  // never changes once m_bStarted is set
    std::atomic<bool> m_bStarted{false};
    std::atomic<bool> m_bStopped{false};
    CSharedCallback<RealDataCallBack> m_dataCallback;

    std::mutex m_exMutex;  // a callback gets nothing but what was asked for with it
    CCallbackPair<RealDataCallBackEx> m_dataCallbackEx;
    uint32_t m_nExFlags = 0;
};

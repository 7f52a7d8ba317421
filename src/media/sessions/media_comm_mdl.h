// What live views, playbacks, downloads and talks have in common: parameters, traffic, the render, saving, the frames
// of the stream, and an end after which the application is not called any more.
//
// A session handles a piece of its stream like this:
//
//     const CCallbackGate::CPass pass(GetGate());
//     if (!pass) return;  // the stream is closed
//     AddFlux(piece.size() + kFrameHeaderSize);
//     SplitFrames(piece, param.nDataFlags, [&](const FrameInfo& frame) { ... });
//     SavePiece(piece);
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <span>

#include "media/render/video_render.h"
#include "media/sessions/render_owner.h"
#include "media/sessions/sdk_media_mdl.h"
#include "media/sessions/stream_saver.h"
#include "protocol/qvav/frame_splitter.h"
#include "qvnet/media_data.h"

enum ERenderMode : int32_t {
    kRenderUnseen = 0,    // no window: what is decoded is handed over at once
    kRenderLive = 1,      // in a window
    kRenderPlayback = 2,  // in a window, at the pace of the recording
    kRenderTalk = 3,
};

// The parameters that all kinds of sessions have. Each kind keeps its own beside them.
struct MediaParam {
    int32_t nChannel = 0;
    int32_t nStreamType = 0;  // 0 the main stream, 1 to 3 the others; of a talk its encode type
    bool bF6 = false;         // the device is asked in F6
    ERenderMode eRenderMode = kRenderUnseen;
    void* hWindow = nullptr;
    uint32_t nDataFlags = QVNET_WANT_RAW;

    bool NeedsRender() const {
        return hWindow || (nDataFlags & (QVNET_WANT_DECODED_VIDEO | QVNET_WANT_DECODED_AUDIO)) != 0;
    }
};

class CMediaCommMdl : public CSDKMediaMdl, public IRenderOwner {
  public:
    ~CMediaCommMdl() override;

    // Closes the stream, finishes the files and closes the render. Sends nothing.
    void Stop() override;
    // Serves the requests of live view, talk, playback and download, in both protocols.
    CoreFrame::CPduRef DealApiRequest(const CoreFrame::CPduRef& request, bool bWait) override;

    MediaParam GetMediaParam() const;
    // The change runs under the lock of the parameters.
    void SetMediaParam(const std::function<void(MediaParam&)>& change);

    // Null too once the module has stopped.
    std::shared_ptr<CVideoRender> GetVideoRender() override;
    // Only one that exists: never loads the player.
    std::shared_ptr<CVideoRender> FindVideoRender() const;

    // The bytes received since the last call. Counting begins with the first.
    uint32_t GetFlux();

    // See CStreamSaver.
    bool SaveRealData(const char* szPath, bool bMp4) { return m_saver.Open(szPath, bMp4); }
    bool StopSaveRealData() { return m_saver.Close(); }
    bool FinishSaving(bool bWholeStream) { return m_saver.Finish(bWholeStream); }

  protected:
    static constexpr size_t kFrameHeaderSize = 32;  // counts as traffic with each piece

    CMediaCommMdl(int32_t nHandle, int32_t nLoginId, int32_t nStreamQueues = 0);

    // Closes the stream and the render for good. Whoever holds a pass asks IsStreamClosed before each further call.
    void CloseStream();
    // And waits for those who hold one.
    void WaitStreamIdle();
    bool IsStreamClosed() const { return GetGate().IsShut(); }

    // The data of a stream message: the extension of a device frame, or the tail of an F6 message.
    static std::span<const uint8_t> GetPayload(const CoreFrame::CInnerProtocolStack& pdu);

    void AddFlux(size_t nBytes);
    bool SavePiece(std::span<const uint8_t> piece) { return m_saver.Write(piece); }
    void MissPiece() { m_saver.MissPiece(); }

    // Takes the next piece of the stream and hands over the pictures and blocks of sound that it completes, as far as
    // the flags ask for them and the stream is open. For one thread at a time, as the next one.
    void SplitFrames(std::span<const uint8_t> piece, uint32_t nDataFlags,
                     const std::function<void(const FrameInfo&)>& onFrame);
    // Forgets a frame that has begun, where the stream jumps.
    void ResetFrames() { m_pSplitter.reset(); }
    static VideoFrameInfo MakeVideoFrameInfo(const FrameInfo& frame);
    static AudioFrameInfo MakeAudioFrameInfo(const FrameInfo& frame);

    // What the render has decoded, if the flags ask for it. On the player's threads, with a pass.
    virtual void OnDecodedVideo(std::span<const uint8_t> /*picture*/, int32_t /*nWidth*/, int32_t /*nHeight*/,
                                int32_t /*nTimeMs*/) {}
    virtual void OnDecodedAudio(std::span<const uint8_t> /*samples*/, const DecodedSoundInfo& /*info*/) {}
    // The render has room again, or has played all that it was given. On the player's threads, without a pass.
    virtual void OnRenderRoom() {}

  private:
    PlayCallbacks MakeRenderCallbacks();
    void CloseRender();

    mutable std::mutex m_paramMutex;
    MediaParam m_param;

    std::mutex m_openMutex;            // held while the render is made
    mutable std::mutex m_renderMutex;  // guards these two
    std::shared_ptr<CVideoRender> m_pRender;
    bool m_bRenderEnded = false;

    std::atomic<bool> m_bCounting{false};
    std::atomic<uint32_t> m_nFlux{0};

    CStreamSaver m_saver;
    FrameSplitterPtr m_pSplitter;
};

// Decodes pictures, and follows a change of codec or size.
//
// One picture comes out for each that goes in, in the order in which they are shown, and perhaps a few pictures later.
// A damaged one comes out without an image, so that numbers and times stay right.
#pragma once

#include <deque>
#include <memory>

#include "player/av.h"
#include "player/packets.h"

struct PlayPicture {
    PictureStamp stamp;
    std::shared_ptr<const AVFrame> pImage{};  // planar YUV 4:2:0 in the range of video
    bool bBPicture = false;
};

class CPictureDecoder {
  public:
    // These two add to the pictures.
    void Decode(const PlayPacket& packet, std::deque<PlayPicture>& pictures);
    void Finish(std::deque<PlayPicture>& pictures);  // all that is held back; a key picture must follow
    void Forget();                                   // the same, for nobody

    // Whether pictures may need what came before their key picture.
    bool MayReorder() const { return !m_pCodec || m_pCodec->has_b_frames > 0; }

  private:
    void Receive(size_t nHeldBack, std::deque<PlayPicture>& pictures);
    AvFramePtr Normalize(AvFramePtr pImage);

    StreamFormat m_format;
    AvCodecPtr m_pCodec;
    std::deque<PictureStamp> m_stamps;  // of the pictures inside; the next that comes out takes the oldest
    CScaler m_scaler;
};

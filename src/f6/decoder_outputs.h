// The video outputs of a wall, and the screens that are composed of them.
#pragma once

#include "f6/f6_message.h"
#include "qvnet/decoder_outputs.h"

// The table "DecoderVideoOut": all of the outputs but their states and the modes that they support.
class CF6JsonNVDOutCfg : public CF6Setting<NVD_VIDEO_OUT_LIST> {
  public:
    CF6JsonNVDOutCfg();
};

// "decoderVideoOut.getState": ids and states.
class CF6JsonNVDOutState : public CF6Message<CF6None, NVD_VIDEO_OUT_LIST> {
  public:
    CF6JsonNVDOutState();
};

// "decoderVideoOut.enumModes"
class CF6JsonNVDOutModes : public CF6Message<CF6None, decltype(NVD_VIDEO_OUT_INFO::stSupportedMode)> {
  public:
    explicit CF6JsonNVDOutModes(std::string_view strVideoOutID);
};

// "decoderVideoOut.showName"; the id may be null.
class CF6JsonNVDOutShowName : public CF6Message<CF6None, CF6None> {
  public:
    CF6JsonNVDOutShowName(const char* szVideoOutID, bool bShow);
};

// The table "DecoderMonitorWall", of which the structure holds the first wall. An answer without it is an empty one.
class CF6JsonNVDMatrixCfg : public CF6Setting<NVD_MONITOR_WALL> {
  public:
    CF6JsonNVDMatrixCfg();

    using CF6Setting::ParseJson;
    bool ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength) override;
};

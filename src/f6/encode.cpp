#include "f6/encode.h"

#include "f6/code_tables.h"
#include "f6/f6_fields.h"
#include "f6/table_helpers.h"

static_assert(sizeof(ENCODE_FORMAT) == 304 && offsetof(ENCODE_FORMAT, stVideo.fFPS) == 56 &&
              offsetof(ENCODE_FORMAT, stVideo.nWidth) == 256);
static_assert(sizeof(ENCODE_CFG) == 3040);
static_assert(sizeof(ENCODE_VIDEO_CAPS) == 804 && sizeof(ENCODE_CAPS) == 8460);

namespace {

constexpr int32_t kH264 = 7;  // stands for every codec that has no number
constexpr CJsonWord kRateControls[] = {{"CBR", 0}, {"VBR", 1}};
constexpr CJsonWord kPackings[] = {{"QVAV", 0}, {"PS", 1}, {"RQAV", 2}};
constexpr CJsonWord kSvcLayers[] = {{"SvcInvalid", 0}, {"SvcTime", 1}, {"SvcSpace", 2}};

// --- What the table and the question for the capabilities share

JSON_TABLE(BasicVideo, ENCODE_VIDEO_FORMAT) = {
    PRESET(nCompression, kH264),   FIELD_AS("Compression", nCompression).Words(kVideoCodecs, kH264, "H.264"),
    FIELD_AS("BitRate", nBitRate), FIELD_AS("FPS", fFPS),
    FIELD_AS("GOP", nGOP),         FIELD_AS("QualityRange", nQualityRange),
    FIELD_AS("Quality", nQuality), FIELD_AS("Width", nWidth),
    FIELD_AS("Height", nHeight),
};

JSON_TABLE(BasicAudio, ENCODE_AUDIO_FORMAT) = {
    FIELD_AS("Compression", nCompression).Words(kAudioCodecs, 0, "G.711A"),
    FIELD_AS("Mode", nMode),
    FIELD_AS("Frequency", nFrequency),
    FIELD_AS("Depth", nDepth),
    FIELD_AS("PacketPeriod", nPacketPeriod),
};

// --- The table

JSON_TABLE(Video, ENCODE_VIDEO_FORMAT) = {
    WHOLE("").Of<BasicVideo>(),
    FIELD_AS("BitRateControl", nBitRateControl).Words(kRateControls, 0, "CBR"),
    FIELD_AS("Pack", nPack).Words(kPackings, 0, "QVAV"),
    FIELD_AS("Profile", nProfile).Words(kH264Profiles, 0, "Baseline"),
    FIELD_AS("SVCTLayer", nSVCTLayer).Words(kSvcLayers, 0, "SvcInvalid"),
};

JSON_TABLE(Audio, ENCODE_AUDIO_FORMAT) = {
    WHOLE("").Of<BasicAudio>(),
    FIELD_AS("Pack", nPack).Words(kPackings, 0, "QVAV"),
    FIELD_AS("Bitrate", nBitrate),
};

JSON_TABLE(Format, ENCODE_FORMAT) = {
    FIELD_AS("VideoEnable", nVideoEnable),
    FIELD_AS("Video", stVideo).Of<Video>(),
    FIELD_AS("AudioEnable", nAudioEnable),
    FIELD_AS("Audio", stAudio).Of<Audio>(),
};

JSON_TABLE(MainFormat, ENCODE_FORMAT) = {
    WHOLE("").Of<Format>(),
    FIELD_AS("OverlayIdentifyBoxEnable", nOverlayIdentifyBoxEnable).ReadOnly(),
    FIELD_AS("OverlayIdentifyBoxEnable", nOverlayIdentifyBoxEnable).Truth().WriteOnly(),
};

JSON_TABLE(Encode, ENCODE_CFG) = {
    FIELD_AS("MainFormat", stMain).Of<MainFormat>(),
    FIELD_AS("ExtraFormat", stExtra).Of<Format>(),
    FIELD_AS("SnapFormat", stSnap).Of<Format>(),
};

// --- The question for the capabilities

JSON_TABLE(BasicFormat, ENCODE_FORMAT) = {
    FIELD_AS("VideoEnable", nVideoEnable).Truth(),
    FIELD_AS("Video", stVideo).Of<BasicVideo>(),
    FIELD_AS("AudioEnable", nAudioEnable).Truth(),
    FIELD_AS("Audio", stAudio).Of<BasicAudio>(),
};

JSON_TABLE(BasicEncode, ENCODE_CFG) = {
    FIELD_AS("MainFormat", stMain).Of<BasicFormat>(),
    FIELD_AS("ExtraFormat", stExtra).Of<BasicFormat>(),
    FIELD_AS("SnapFormat", stSnap).Of<BasicFormat>(),
};

JSON_TABLE(CapsRequest, ENCODE_CFG) = {
    WHOLE("params.config.oldConfig").By<nullptr, SetJsonListOfOne<BasicEncode>>(),
    WHOLE("params.config.newConfig").By<nullptr, SetJsonListOfOne<BasicEncode>>(),
    Constant("params.stream", "Main"),
};

// --- Its answer

void ReadBitRateRange(CJsonView value, int32_t (&nRange)[2]) {
    if (value.GetSize() < 2) return;
    GetJsonInt(value[0], nRange[0]);
    GetJsonInt(value[1], nRange[1]);
}

JSON_TABLE(VideoCaps, ENCODE_VIDEO_CAPS) = {
    LIST_AS("CompressionTypes", nCompression, nCompressionNum).Words(kVideoCodecs, kH264, nullptr).Counts(),
    LIST_AS("ResolutionTypes", nResolution, nResolutionNum).Words(kResolutions).Counts(),
    FIELD_AS("bitRateOptions", nBitRateRange).By<ReadBitRateRange, nullptr>(),
    FIELD_AS("FPSMax", nMaxFPS),
    FIELD_AS("MAXGop", nMaxGOP),
    LIST_AS("H264Profile", nProfile, nProfileNum).Words(kH264Profiles).Counts(),
    LIST_AS("RefModes", nRefMode, nRefModeNum).Words(kRefModes).Counts(),
};

JSON_TABLE(FormatCaps, ENCODE_FORMAT_CAPS) = {
    FIELD_AS("Video", stVideo).Of<VideoCaps>(),
    FIELD_AS("Audio.CompressionTypes", stAudio.nCompression).Words(kAudioCodecs),
    FIELD_AS("Audio.outChannel", stAudio.nOutChannel),
};

JSON_TABLE(Caps, ENCODE_CAPS) = {
    FIELD_AS("MainFormat", stMain).Of<FormatCaps>(),
    FIELD_AS("ExtraFormat", stExtra).Of<FormatCaps>(),
    FIELD_AS("SnapFormat", stSnap).Of<FormatCaps>(),
};

JSON_TABLE(CapsReply, ENCODE_CAPS) = {
    Needs("params"),
    WHOLE("params.caps").By<GetJsonFirstOfList<Caps>, nullptr>(),
};

}  // namespace

CF6JsonEncode::CF6JsonEncode()
    : CF6Setting({.szName = "Encode.[%d]",
                  .rows = kTable<Encode>,
                  .bSendsChannel = true,
                  .bRecords = true,
                  .bWritesOne = true}) {}

CF6JsonEncodeCaps::CF6JsonEncodeCaps(int32_t nChannel)
    : CF6Message({.request = kTable<CapsRequest>, .reply = kTable<CapsReply>}) {
    Member("params.channel") = nChannel;
}

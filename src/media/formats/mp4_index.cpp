#include "media/formats/mp4_index.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <ratio>
#include <span>
#include <string_view>

#include "runtime/byte_writer.h"

namespace {

constexpr uint32_t kMovieTimescale = 1000;
constexpr uint32_t kCreationTime = 2082844800;  // 1970, counted from 1904
constexpr uint32_t kNextTrackId = 5;
constexpr uint32_t kVideoTrackId = 1;
constexpr uint32_t kAudioTrackId = 2;
constexpr uint32_t kUnity = 0x00010000;

constexpr std::array<uint32_t, 13> kAacRates{96000, 88200, 64000, 48000, 44100, 32000, 24000,
                                             22050, 16000, 12000, 11025, 8000,  7350};

// A box that is open until the end of its scope, where its length becomes known.
class CBox {
  public:
    CBox(CByteWriter& out, std::string_view strType) : m_out(out), m_nStart(out.GetSize()) {
        out.U32(0);
        out.Text(strType);
    }
    CBox(CByteWriter& out, std::string_view strType, uint8_t nVersion, uint32_t nFlags) : CBox(out, strType) {
        out.U32BE(static_cast<uint32_t>(nVersion) << 24 | nFlags);
    }
    ~CBox() { m_out.Fields().U32At(m_nStart, __builtin_bswap32(static_cast<uint32_t>(m_out.GetSize() - m_nStart))); }
    CBox(const CBox&) = delete;
    CBox& operator=(const CBox&) = delete;

  private:
    CByteWriter& m_out;
    const size_t m_nStart;
};

// So many samples that last equally long.
struct Steps {
    uint32_t nCount;
    uint32_t nDelta;
};

// What the boxes of one track need to know.
struct Track {
    const mp4track_t& media;
    const bool bVideo;
    uint32_t nTimescale = kMovieTimescale;
    std::vector<Steps> steps;
    uint32_t nSkipped = 0;  // of the media, before it is heard

    explicit Track(const mp4track_t& track, bool bIsVideo) : media(track), bVideo(bIsVideo) {
        const auto nSamples = static_cast<uint32_t>(track.samples.size());
        if (!bVideo) {
            nTimescale = std::max(track.nSampleRate, 1U);
            steps = {{nSamples, kAacSamples}};
            if (track.nCodec != MP4_AAC && nSamples > 0) nSkipped = kAacDelay;
        } else if (!track.steps.empty()) {
            // A picture may have stayed for hours, and a step has 32 bits.
            int64_t nUnit = 1;
            for (const PictureSteps& pictures : track.steps) {
                while (pictures.step.count() / nUnit > UINT32_MAX)
                    nUnit *= 10;
            }
            nTimescale = static_cast<uint32_t>(std::micro::den / nUnit);
            uint32_t nLeft = nSamples;  // fewer than there are steps after a failed write
            for (const PictureSteps& pictures : track.steps) {
                steps.push_back(
                    {std::min(pictures.nCount, nLeft), static_cast<uint32_t>(pictures.step.count() / nUnit)});
                nLeft -= steps.back().nCount;
            }
        } else if (track.nFrameRate > 0 && kMovieTimescale % track.nFrameRate == 0) {
            steps = {{nSamples, kMovieTimescale / track.nFrameRate}};
        } else {
            // A picture doesn't last whole milliseconds.
            nTimescale = std::max(track.nFrameRate, 1U) * 1000;
            steps = {{nSamples, 1000}};
        }
    }

    uint64_t GetMediaDuration() const {
        uint64_t nDuration = 0;
        for (const Steps& step : steps)
            nDuration += uint64_t{step.nCount} * step.nDelta;
        return nDuration;
    }
    uint64_t GetDuration() const { return (GetMediaDuration() - nSkipped) * kMovieTimescale / nTimescale; }
};

// Times take 64 bits, in version 1 of a box, only where 32 don't do.
uint8_t VersionFor(uint64_t nDuration) {
    return nDuration > UINT32_MAX ? 1 : 0;
}

void WriteTime(CByteWriter& out, uint8_t nVersion, uint64_t nTime) {
    if (nVersion == 1) {
        out.U64BE(nTime);
    } else {
        out.U32BE(static_cast<uint32_t>(nTime));
    }
}

void WriteCreationTimes(CByteWriter& out, uint8_t nVersion) {
    WriteTime(out, nVersion, kCreationTime);
    WriteTime(out, nVersion, kCreationTime);
}

void WriteMatrix(CByteWriter& out) {
    for (const uint32_t nValue : {kUnity, 0U, 0U, 0U, kUnity, 0U, 0U, 0U, 0x40000000U})
        out.U32BE(nValue);
}

void WriteMovieHeader(CByteWriter& out, uint64_t nDuration) {
    const uint8_t nVersion = VersionFor(nDuration);
    const CBox mvhd(out, "mvhd", nVersion, 0);
    WriteCreationTimes(out, nVersion);
    out.U32BE(kMovieTimescale);
    WriteTime(out, nVersion, nDuration);
    out.U32BE(kUnity);  // rate
    out.U16BE(0x0100);  // volume
    out.Zeros(10);
    WriteMatrix(out);
    out.Zeros(24);
    out.U32BE(kNextTrackId);
}

void WriteTrackHeader(CByteWriter& out, const Track& track) {
    const uint8_t nVersion = VersionFor(track.GetDuration());
    const CBox tkhd(out, "tkhd", nVersion, 3);  // enabled, in the movie
    WriteCreationTimes(out, nVersion);
    out.U32BE(track.bVideo ? kVideoTrackId : kAudioTrackId);
    out.Zeros(4);
    WriteTime(out, nVersion, track.GetDuration());
    out.Zeros(12);  // and layer, alternate group
    out.U16BE(track.bVideo ? 0 : 0x0100);
    out.Zeros(2);
    WriteMatrix(out);
    out.U32BE(track.bVideo ? track.media.nWidth << 16 : 0);
    out.U32BE(track.bVideo ? track.media.nHeight << 16 : 0);
}

void WriteEdits(CByteWriter& out, const Track& track) {
    const CBox edts(out, "edts");
    const uint8_t nVersion = VersionFor(track.GetDuration());
    const CBox elst(out, "elst", nVersion, 0);
    out.U32BE(1);
    WriteTime(out, nVersion, track.GetDuration());
    WriteTime(out, nVersion, track.nSkipped);
    out.U32BE(kUnity);
}

void WriteMediaHeader(CByteWriter& out, const Track& track) {
    const uint8_t nVersion = VersionFor(track.GetMediaDuration());
    const CBox mdhd(out, "mdhd", nVersion, 0);
    WriteCreationTimes(out, nVersion);
    out.U32BE(track.nTimescale);
    WriteTime(out, nVersion, track.GetMediaDuration());
    out.U16BE(0x15C7);  // language
    out.Zeros(2);
}

void WriteHandler(CByteWriter& out, bool bVideo) {
    const CBox hdlr(out, "hdlr", 0, 0);
    out.Zeros(4);
    out.Text(bVideo ? "vide" : "soun");
    out.Zeros(12);
    out.Text(bVideo ? "VideoHandler" : "SoundHandler");
    out.U8(0);
}

void WriteDataInformation(CByteWriter& out) {
    const CBox dinf(out, "dinf");
    const CBox dref(out, "dref", 0, 0);
    out.U32BE(1);
    const CBox url(out, "url ", 0, 1);  // in this file
}

void WriteParameterSet(CByteWriter& out, const std::vector<uint8_t>& set) {
    out.U16BE(static_cast<uint16_t>(set.size()));
    out.Bytes(set);
}

void WriteAvcConfiguration(CByteWriter& out, const mp4track_t& video) {
    const CBox avcC(out, "avcC");
    if (video.SPS.size() < 4 || video.PPS.empty()) return;
    out.U8(1);
    out.Bytes(std::span(video.SPS).subspan(1, 3));  // profile, compatibility, level
    out.U8(0xFF);                                   // lengths of 4 bytes
    out.U8(0xE1);                                   // one sequence parameter set
    WriteParameterSet(out, video.SPS);
    out.U8(1);
    WriteParameterSet(out, video.PPS);
}

void WriteHevcConfiguration(CByteWriter& out, const mp4track_t& video) {
    const CBox hvcC(out, "hvcC");
    if (video.VPS.empty() || video.SPS.empty() || video.PPS.empty()) return;
    out.U8(1);
    out.Zeros(12);  // profile, compatibility, constraints and level: players take them from the parameter sets
    out.U16BE(0xF000);
    for (const uint8_t nByte : {0xFC, 0xFD, 0xF8, 0xF8})
        out.U8(nByte);
    out.U16BE(0);  // average frame rate
    out.U8(0x03);  // lengths of 4 bytes
    out.U8(3);
    uint8_t nType = 32;
    for (const auto* pSet : {&video.VPS, &video.SPS, &video.PPS}) {
        out.U8(nType++);
        out.U16BE(1);
        WriteParameterSet(out, *pSet);
    }
}

void WriteVideoEntry(CByteWriter& out, const mp4track_t& video) {
    const CBox entry(out, video.nCodec == MP4_H265 ? "hev1" : "avc1");
    out.Zeros(6);
    out.U16BE(1);  // data reference
    out.Zeros(16);
    out.U16BE(static_cast<uint16_t>(video.nWidth));
    out.U16BE(static_cast<uint16_t>(video.nHeight));
    out.U32BE(0x00480000);  // 72 dots per inch, both ways
    out.U32BE(0x00480000);
    out.Zeros(4);
    out.U16BE(1);
    out.Zeros(32);
    out.U16BE(0x0018);
    out.U16BE(0xFFFF);
    if (video.nCodec == MP4_H265) {
        WriteHevcConfiguration(out, video);
    } else {
        WriteAvcConfiguration(out, video);
    }
}

// Tag and length of an MPEG-4 descriptor, in the form of four bytes.
void WriteDescriptor(CByteWriter& out, uint8_t nTag, uint8_t nLength) {
    for (const uint8_t nByte : {nTag, uint8_t{0x80}, uint8_t{0x80}, uint8_t{0x80}, nLength})
        out.U8(nByte);
}

void WriteStreamDescriptor(CByteWriter& out, const mp4track_t& audio) {
    const CBox esds(out, "esds", 0, 0);
    WriteDescriptor(out, 3, 34);
    out.U16BE(kAudioTrackId);
    out.U8(0);
    WriteDescriptor(out, 4, 20);
    out.U8(0x40);           // MPEG-4 sound
    out.U32BE(0x15000210);  // kind of stream, size of the decoder's buffer
    out.U32BE(128000);
    out.U32BE(128000);
    WriteDescriptor(out, 5, 2);
    const auto nRateIndex = static_cast<uint32_t>(std::max(AacRateIndex(audio.nSampleRate), 0));
    const uint32_t nChannels = audio.nChannels == 8 ? 7 : audio.nChannels & 7;  // 7 stands for eight
    out.U16BE(static_cast<uint16_t>(audio.nObjectType << 11 | nRateIndex << 7 | nChannels << 3));
    WriteDescriptor(out, 6, 1);
    out.U8(2);
}

void WriteAudioEntry(CByteWriter& out, const mp4track_t& audio) {
    const CBox entry(out, "mp4a");
    out.Zeros(6);
    out.U16BE(1);  // data reference
    out.Zeros(8);
    out.U16BE(static_cast<uint16_t>(audio.nChannels));
    out.U16BE(static_cast<uint16_t>(audio.nSampleSize));
    out.Zeros(4);
    out.U32BE(audio.nSampleRate <= UINT16_MAX ? audio.nSampleRate << 16 : 0);
    WriteStreamDescriptor(out, audio);
}

void WriteSyncSamples(CByteWriter& out, const std::vector<mp4sample_t>& samples) {
    const CBox stss(out, "stss", 0, 0);
    out.U32BE(static_cast<uint32_t>(std::count_if(samples.begin(), samples.end(), [](auto& s) { return s.bSync; })));
    for (size_t i = 0; i < samples.size(); ++i) {
        if (samples[i].bSync) out.U32BE(static_cast<uint32_t>(i + 1));
    }
}

// Every sample is a chunk of its own.
void WriteChunks(CByteWriter& out, const std::vector<mp4sample_t>& samples) {
    const auto nCount = static_cast<uint32_t>(samples.size());
    {
        const CBox stsc(out, "stsc", 0, 0);
        for (const uint32_t nValue : {1, 1, 1, 1})
            out.U32BE(nValue);  // one entry: from chunk 1 on, 1 sample, kind 1
    }
    {
        const CBox stsz(out, "stsz", 0, 0);
        out.U32BE(0);
        out.U32BE(nCount);
        for (const auto& sample : samples)
            out.U32BE(sample.nSize);
    }
    const uint8_t nWide = VersionFor(samples.back().nOffset);
    const CBox offsets(out, nWide == 1 ? "co64" : "stco", 0, 0);
    out.U32BE(nCount);
    for (const auto& sample : samples)
        WriteTime(out, nWide, sample.nOffset);
}

void WriteSampleTable(CByteWriter& out, const Track& track) {
    const CBox stbl(out, "stbl");
    {
        const CBox stsd(out, "stsd", 0, 0);
        out.U32BE(1);
        if (track.bVideo) {
            WriteVideoEntry(out, track.media);
        } else {
            WriteAudioEntry(out, track.media);
        }
    }
    {
        const CBox stts(out, "stts", 0, 0);
        out.U32BE(static_cast<uint32_t>(track.steps.size()));
        for (const Steps& step : track.steps) {
            out.U32BE(step.nCount);
            out.U32BE(step.nDelta);
        }
    }
    if (track.bVideo) WriteSyncSamples(out, track.media.samples);
    WriteChunks(out, track.media.samples);
}

void WriteTrack(CByteWriter& out, const Track& track) {
    const CBox trak(out, "trak");
    WriteTrackHeader(out, track);
    if (track.bVideo || track.nSkipped > 0) WriteEdits(out, track);
    const CBox mdia(out, "mdia");
    WriteMediaHeader(out, track);
    WriteHandler(out, track.bVideo);
    const CBox minf(out, "minf");
    {
        const CBox header(out, track.bVideo ? "vmhd" : "smhd", 0, track.bVideo ? 1 : 0);
        out.Zeros(8);
    }
    WriteDataInformation(out);
    WriteSampleTable(out, track);
}

}  // namespace

int32_t AacRateIndex(uint32_t nSampleRate) {
    const auto rate = std::find(kAacRates.begin(), kAacRates.end(), nSampleRate);
    return rate == kAacRates.end() ? -1 : static_cast<int32_t>(std::distance(kAacRates.begin(), rate));
}

uint32_t AacRateFromIndex(uint32_t nIndex) {
    return nIndex < kAacRates.size() ? kAacRates[nIndex] : 0;
}

std::vector<uint8_t> MP4_MakeIndex(const mp4muxer_t& muxer) {
    const Track video(muxer.video, true);
    const Track audio(muxer.audio, false);
    CByteWriter out;
    {
        const CBox moov(out, "moov");
        WriteMovieHeader(out, std::max(video.GetDuration(), audio.GetDuration()));
        // Some players refuse a file with a track that has no samples.
        if (!muxer.video.samples.empty()) WriteTrack(out, video);
        if (!muxer.audio.samples.empty()) WriteTrack(out, audio);
    }
    return out.Take();
}

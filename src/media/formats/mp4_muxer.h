// Writes an MP4 file with at most one video track (H.264 or H.265) and one sound track (AAC).
//
//     mp4muxer_ptr pMuxer;
//     MP4_CreateMuxer(pMuxer);
//     if (MP4_OpenFile(*pMuxer, szPath) == 0) {
//         MP4_SetVideoTrack(*pMuxer, MP4_H264, 1920, 1080, 25);
//         MP4_WriteVideoData(*pMuxer, pPicture, nLength);  // one picture at a time
//         MP4_StartWriteContent(*pMuxer);
//     }
//     MP4_FreeMuxer(pMuxer);
//
// Media goes to the file as it arrives and only the index is kept in memory, 16 bytes for each picture or block of
// sound; it is written at the end. What has been opened and not finished is no playable file.
#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <memory>
#include <vector>

#include "media/codecs/aac_encoder.h"
#include "media/formats/picture_times.h"
#include "runtime/byte_writer.h"

enum : uint8_t {
    MP4_NoCodec = 0,
    MP4_H264 = 1,
    MP4_H265 = 2,
    MP4_AAC = 3,    // with ADTS headers, as received
    MP4_ToAAC = 4,  // to 14: sound that is encoded here, numbered like AACDecoderKind
    MP4_ToAACLast = 14
};

// One picture, or one AAC frame.
struct mp4sample_t {
    uint64_t nOffset = 0;
    uint32_t nSize = 0;
    bool bSync = false;  // a player may start here
};

struct mp4track_t {
    uint8_t nCodec = MP4_NoCodec;
    std::vector<mp4sample_t> samples;

    // Video.
    uint32_t nWidth = 0;
    uint32_t nHeight = 0;
    uint32_t nFrameRate = 0;
    std::vector<PictureSteps> steps;     // set before the end, or left to the frame rate
    std::vector<uint8_t> VPS, SPS, PPS;  // the first of each
    CByteWriter waitingSets;             // for the next slice

    // Sound. Without a sample rate there is no track.
    uint32_t nSampleRate = 0;
    uint32_t nSampleSize = 0;
    uint32_t nChannels = 0;
    uint32_t nObjectType = 2;    // of AAC: 2 is LC
    uint32_t nSilentFrames = 0;  // that didn't come from the device or the encoder
};

struct mp4muxer_t {
    struct FileCloser {
        void operator()(std::FILE* pFile) const { std::fclose(pFile); }
    };

    AACEncContextPtr pAACContext;  // from the first sound that must be encoded
    std::unique_ptr<std::FILE, FileCloser> pFile;
    uint64_t nWritten = 0;  // bytes in the file
    CByteWriter pending;    // what follows them
    bool bFailed = false;   // a write has failed; nothing more is taken
    mp4track_t video;
    mp4track_t audio;
};
using mp4muxer_ptr = std::unique_ptr<mp4muxer_t>;

// What has a result returns 0, or -1 when the file can't be written.

int32_t MP4_CreateMuxer(mp4muxer_ptr& pMuxer);
int32_t MP4_OpenFile(mp4muxer_t& muxer, const char* szPath);

void MP4_SetVideoTrack(mp4muxer_t& muxer, uint8_t nCodec, uint32_t nWidth, uint32_t nHeight, uint32_t nFrameRate);
// A rate of 0 is unknown: AAC as received then brings its own, other sound is left out.
void MP4_SetAudioTrack(mp4muxer_t& muxer, uint8_t nCodec, uint32_t nSampleRate, uint32_t nSampleSize,
                       uint32_t nChannels);

// One picture as a byte stream with start codes. Data before the track is set is ignored.
int32_t MP4_WriteVideoData(mp4muxer_t& muxer, const uint8_t* pData, size_t nLength);
// How long a block of sound is; 0 for one that the file can't take.
std::chrono::microseconds MP4_GetSoundDuration(mp4muxer_t& muxer, const uint8_t* pData, size_t nLength);
// One block of sound as the device sent it. Its time counts from the first picture: when the sound before it ends much
// earlier, silence goes between them.
int32_t AAC_AnalyzeDataOpenStream(mp4muxer_t& muxer, const uint8_t* pData, size_t nLength,
                                  std::chrono::microseconds time = {});

// Finishes the file and closes it. After a failed write the file still gets its index where that is possible, and the
// result is -1.
int32_t MP4_StartWriteContent(mp4muxer_t& muxer);
void MP4_FreeMuxer(mp4muxer_ptr& pMuxer);

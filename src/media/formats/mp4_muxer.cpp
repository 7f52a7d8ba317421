#include "media/formats/mp4_muxer.h"

#include <unistd.h>

#include <algorithm>
#include <cinttypes>
#include <cstring>
#include <filesystem>
#include <optional>
#include <ratio>
#include <span>
#include <system_error>
#include <utility>

#include "media/formats/mp4_index.h"
#include "runtime/byte_reader.h"
#include "runtime/diagnostics.h"

namespace {

using Bytes = std::span<const uint8_t>;

constexpr size_t kFreeBoxAt = 32;   // an empty box that gives way when the media needs a 64-bit length
constexpr size_t kMediaBoxAt = 40;  // the header of the box that holds all media
constexpr size_t kPendingLimit = 256 * 1024;
constexpr size_t kMaxParameterSet = UINT16_MAX;
constexpr size_t kSoundPiece = 1024;  // the encoder takes no more than 4096 bytes at a time
constexpr size_t kAdtsHeader = 7;
// AAC frames without any sound, in one channel and in two.
constexpr uint8_t kSilentMono[] = {0x00, 0x00, 0x00, 0x07};
constexpr uint8_t kSilentStereo[] = {0x21, 0x00, 0x00, 0x00, 0x00, 0x1C};

uint64_t GetPosition(const mp4muxer_t& muxer) {
    return muxer.nWritten + muxer.pending.GetSize();
}

int32_t Flush(mp4muxer_t& muxer) {
    const std::vector<uint8_t>& data = muxer.pending.GetData();
    const size_t nWritten = muxer.bFailed ? 0 : std::fwrite(data.data(), 1, data.size(), muxer.pFile.get());
    muxer.nWritten += nWritten;
    if (nWritten < data.size()) muxer.bFailed = true;
    muxer.pending.Clear();
    return muxer.bFailed ? -1 : 0;
}

// Ends a sample that has been appended to the pending bytes from nOffset on.
int32_t AddSample(mp4muxer_t& muxer, mp4track_t& track, uint64_t nOffset, bool bSync) {
    const uint64_t nSize = GetPosition(muxer) - nOffset;
    if (nSize > 0) track.samples.push_back({nOffset, static_cast<uint32_t>(nSize), bSync});
    if (muxer.bFailed || muxer.pending.GetSize() >= kPendingLimit) return Flush(muxer);
    return 0;
}

struct StartCode {
    size_t nBegin;  // the first of its zero bytes
    size_t nEnd;
};

// The next start code: two zero bytes or more, then a byte of 1.
StartCode MP4_FindStartCode(Bytes data, size_t nFrom) {
    for (size_t nOne = nFrom + 2; nOne < data.size(); ++nOne) {
        const void* pOne = std::memchr(data.data() + nOne, 1, data.size() - nOne);
        if (!pOne) break;
        nOne = static_cast<size_t>(static_cast<const uint8_t*>(pOne) - data.data());
        if (data[nOne - 1] != 0 || data[nOne - 2] != 0) continue;
        size_t nBegin = nOne - 2;
        while (nBegin > nFrom && data[nBegin - 1] == 0)
            --nBegin;
        return {nBegin, nOne + 1};
    }
    return {data.size(), data.size()};
}

void AppendNalu(CByteWriter& out, Bytes nalu) {
    out.U32BE(static_cast<uint32_t>(nalu.size()));
    out.Bytes(nalu);
}

// The index names the first set of each kind. All stay with their pictures too, since the device may change them or use
// several by turns.
void KeepParameterSet(mp4track_t& video, std::vector<uint8_t>& first, Bytes nalu) {
    if (nalu.size() > kMaxParameterSet) return;
    if (first.empty()) first.assign(nalu.begin(), nalu.end());
    if (video.waitingSets.GetSize() > kPendingLimit) video.waitingSets.Clear();
    AppendNalu(video.waitingSets, nalu);
}

void AppendSlice(mp4muxer_t& muxer, Bytes nalu) {
    muxer.pending.Bytes(muxer.video.waitingSets.GetData());
    muxer.video.waitingSets.Clear();
    AppendNalu(muxer.pending, nalu);
}

// Keep the parameter sets and append the slices. True for a slice of a picture where players may start.
bool MP4_WriteH264Nalu(mp4muxer_t& muxer, Bytes nalu) {
    mp4track_t& video = muxer.video;
    const int nType = nalu[0] & 31;
    if (nType == 1 || nType == 5) AppendSlice(muxer, nalu);
    if (nType == 7) KeepParameterSet(video, video.SPS, nalu);
    if (nType == 8) KeepParameterSet(video, video.PPS, nalu);
    return nType == 5;
}

bool MP4_WriteH265Nalu(mp4muxer_t& muxer, Bytes nalu) {
    mp4track_t& video = muxer.video;
    const int nType = (nalu[0] >> 1) & 63;
    const bool bSync = nType >= 16 && nType <= 21;
    if (nType <= 9 || bSync) AppendSlice(muxer, nalu);
    if (nType == 32) KeepParameterSet(video, video.VPS, nalu);
    if (nType == 33) KeepParameterSet(video, video.SPS, nalu);
    if (nType == 34) KeepParameterSet(video, video.PPS, nalu);
    return bSync;
}

// What the header of an AAC frame says.
struct AdtsHeader {
    size_t nSize;
    size_t nFrameLength;  // with the header
    uint32_t nObjectType;
    uint32_t nSampleRate;
    uint32_t nChannels;  // 0 when the frame itself describes them
};

std::optional<AdtsHeader> ReadAdtsHeader(Bytes data) {
    CByteReader reader(data);
    const uint32_t nSync = reader.U16BE();
    const uint32_t nFormat = reader.U32BE();
    if (data.size() < kAdtsHeader || (nSync & 0xFFF6) != 0xFFF0) return std::nullopt;
    AdtsHeader header{};
    header.nSize = (nSync & 1) != 0 ? kAdtsHeader : kAdtsHeader + 2;  // with a checksum
    header.nFrameLength = nFormat >> 5 & 0x1FFF;
    header.nObjectType = (nFormat >> 30) + 1;
    header.nSampleRate = AacRateFromIndex(nFormat >> 26 & 15);
    header.nChannels = nFormat >> 22 & 7;
    if (header.nSampleRate == 0 || header.nFrameLength <= header.nSize) return std::nullopt;
    return header;
}

// AAC knows its own format better than the frame it came in.
void UseAdtsFormat(mp4track_t& audio, const AdtsHeader& header) {
    audio.nObjectType = header.nObjectType;
    audio.nSampleRate = header.nSampleRate;
    if (header.nChannels > 0) audio.nChannels = header.nChannels == 7 ? 8 : header.nChannels;
}

// --- Silence where sound is missing

std::chrono::microseconds GetDuration(const mp4track_t& audio, uint64_t nFrames) {
    return std::chrono::microseconds(nFrames * kAacSamples * std::micro::den / audio.nSampleRate);
}

// What is missing of the sound up to a time; no more than the file is worth, since a few pictures may be years apart.
std::chrono::microseconds GetMissingSound(const mp4muxer_t& muxer, std::chrono::microseconds time) {
    const uint64_t nSilent = muxer.audio.nSilentFrames;
    const auto sound = muxer.pAACContext ? AAC_EncGetDuration(*muxer.pAACContext) + GetDuration(muxer.audio, nSilent)
                                         : GetDuration(muxer.audio, muxer.audio.samples.size());
    const uint64_t nMostSilent = std::max(nSilent, 10'000 + GetPosition(muxer) / 8);
    return std::min(time - sound, GetDuration(muxer.audio, nMostSilent - nSilent));
}

// A device sends a block when it is whole, and not always on the instant; and its time is only that of a picture.
bool IsSoundMissing(const mp4muxer_t& muxer, std::chrono::microseconds time, std::chrono::microseconds block) {
    if (muxer.audio.nChannels > 2) return false;  // there are no silent frames for them
    constexpr std::chrono::milliseconds kDelay(300);
    const auto picture = std::chrono::microseconds(std::micro::den) / std::max(muxer.video.nFrameRate, 1U);
    return GetMissingSound(muxer, time) > kDelay + picture + block;
}

int32_t WriteSilentFrames(mp4muxer_t& muxer, std::chrono::microseconds duration) {
    mp4track_t& audio = muxer.audio;
    int32_t nResult = 0;
    for (int64_t n = duration / GetDuration(audio, 1); n > 0 && nResult == 0; --n) {
        const uint64_t nOffset = GetPosition(muxer);
        muxer.pending.Bytes(audio.nChannels == 1 ? Bytes(kSilentMono) : Bytes(kSilentStereo));
        nResult = AddSample(muxer, audio, nOffset, true);
        ++audio.nSilentFrames;
    }
    return nResult;
}

// --- Sound

// Sound with ADTS headers, which an MP4 file does without. A device may send several frames in one block.
int32_t WriteAdts(mp4muxer_t& muxer, Bytes data) {
    int32_t nResult = 0;
    while (data.size() > kAdtsHeader) {
        const auto header = ReadAdtsHeader(data);
        if (header && muxer.audio.samples.empty()) UseAdtsFormat(muxer.audio, *header);
        if (muxer.audio.nSampleRate == 0) return nResult;
        size_t nFrame = data.size();
        if (header && header->nFrameLength < nFrame && ReadAdtsHeader(data.subspan(header->nFrameLength))) {
            nFrame = header->nFrameLength;
        }
        const uint64_t nOffset = GetPosition(muxer);
        muxer.pending.Bytes(data.first(nFrame).subspan(std::min(header ? header->nSize : kAdtsHeader, nFrame)));
        nResult = AddSample(muxer, muxer.audio, nOffset, true);
        data = data.subspan(nFrame);
    }
    return nResult;
}

std::chrono::microseconds GetAacDuration(mp4muxer_t& muxer, Bytes data) {
    uint64_t nFrames = 0;
    for (Bytes rest = data; const auto header = ReadAdtsHeader(rest); ++nFrames) {
        if (nFrames == 0 && muxer.audio.samples.empty()) UseAdtsFormat(muxer.audio, *header);
        rest = rest.subspan(std::min(header->nFrameLength, rest.size()));
    }
    return muxer.audio.nSampleRate > 0 ? GetDuration(muxer.audio, nFrames) : std::chrono::microseconds();
}

int32_t WriteReceivedAac(mp4muxer_t& muxer, Bytes data, std::chrono::microseconds time) {
    const auto duration = GetAacDuration(muxer, data);
    if (muxer.audio.nSampleRate > 0 && IsSoundMissing(muxer, time, duration)) {
        WriteSilentFrames(muxer, GetMissingSound(muxer, time) + GetDuration(muxer.audio, 1) / 2);
    }
    return WriteAdts(muxer, data);
}

// What the encoder has ready.
int32_t WriteEncoded(mp4muxer_t& muxer) {
    int32_t nResult = 0;
    uint32_t nSize = 0;
    while (const uint8_t* pFrame = AAC_EncEncode(muxer.pAACContext.get(), &nSize)) {
        if (nSize > kAdtsHeader) nResult = WriteAdts(muxer, {pFrame, nSize});
    }
    return nResult;
}

// The encoder gets as much silence as brings out the sound before it. A longer one isn't worth its time.
void EncodeSilence(mp4muxer_t& muxer, std::chrono::microseconds time) {
    constexpr int kEncodedFrames = 8;
    constexpr std::chrono::milliseconds kUnheard(1);
    for (int i = 0; i <= kEncodedFrames && GetMissingSound(muxer, time) > kUnheard && !muxer.bFailed; ++i) {
        if (i == kEncodedFrames) WriteSilentFrames(muxer, GetMissingSound(muxer, time));
        AAC_EncAppendSilence(*muxer.pAACContext, GetMissingSound(muxer, time));
        WriteEncoded(muxer);
    }
}

bool OpenEncoder(mp4muxer_t& muxer) {
    mp4track_t& audio = muxer.audio;
    if (muxer.pAACContext) return true;
    if (audio.nSampleRate == 0) return false;
    DebugLine("AAC_AnalyzeDataOpenStream...\n");
    const auto kind = static_cast<AACDecoderKind>(audio.nCodec - MP4_ToAAC);
    if (AAC_EncOpen(muxer.pAACContext, audio.nSampleRate, 16, audio.nChannels, kind) > 0) return true;
    audio.nSampleRate = 0;  // no track, and no further attempt
    return false;
}

int32_t EncodeSound(mp4muxer_t& muxer, Bytes data, std::chrono::microseconds time) {
    if (!OpenEncoder(muxer)) return 0;
    if (IsSoundMissing(muxer, time, AAC_EncGetDuration(*muxer.pAACContext, data.size()))) EncodeSilence(muxer, time);
    int32_t nResult = 0;
    while (!data.empty()) {
        const Bytes piece = data.first(std::min(data.size(), kSoundPiece));
        data = data.subspan(piece.size());
        AAC_EncAppend(muxer.pAACContext.get(), piece.data(), piece.size());
        if (WriteEncoded(muxer) != 0) nResult = -1;
    }
    return nResult;
}

// Sets the length of the media box, which ends where the index begins.
bool CloseMediaBox(const mp4muxer_t& muxer) {
    const uint64_t nSize = muxer.nWritten - kMediaBoxAt;
    const bool bWide = nSize > UINT32_MAX;
    CByteWriter header;
    header.U32BE(bWide ? 1 : 8);
    header.Text(bWide ? "mdat" : "free");
    if (bWide) {
        header.U64BE(muxer.nWritten - kFreeBoxAt);
    } else {
        header.U32BE(static_cast<uint32_t>(nSize));
        header.Text("mdat");
    }
    std::FILE* const pFile = muxer.pFile.get();
    return std::fseek(pFile, kFreeBoxAt, SEEK_SET) == 0 &&
           std::fwrite(header.GetData().data(), 1, header.GetSize(), pFile) == header.GetSize() &&
           fseeko(pFile, static_cast<off_t>(muxer.nWritten), SEEK_SET) == 0;
}

// Writes the index behind the media. What a failed write has left there goes.
bool WriteIndex(mp4muxer_t& muxer) {
    const std::vector<uint8_t> index = MP4_MakeIndex(muxer);
    std::FILE* const pFile = muxer.pFile.get();
    if (!CloseMediaBox(muxer) || std::fwrite(index.data(), 1, index.size(), pFile) != index.size()) return false;
    muxer.nWritten += index.size();
    return !muxer.bFailed || ftruncate(fileno(pFile), static_cast<off_t>(muxer.nWritten)) == 0;
}

// Forgets what ends behind the media in the file.
void DropLostSamples(mp4muxer_t& muxer) {
    for (mp4track_t* pTrack : {&muxer.video, &muxer.audio}) {
        std::erase_if(pTrack->samples, [&](auto& sample) { return sample.nOffset + sample.nSize > muxer.nWritten; });
    }
}

// On a full disk the index takes the place of the last media.
void MakeRoomForIndex(mp4muxer_t& muxer) {
    const uint64_t nMedia = muxer.nWritten - (kMediaBoxAt + 8);
    muxer.nWritten -= std::min<uint64_t>(MP4_MakeIndex(muxer).size(), nMedia);
    DropLostSamples(muxer);
}

}  // namespace

int32_t MP4_CreateMuxer(mp4muxer_ptr& pMuxer) {
    pMuxer = std::make_unique<mp4muxer_t>();
    return 0;
}

int32_t MP4_OpenFile(mp4muxer_t& muxer, const char* szPath) {
    std::error_code error;
    if (std::filesystem::is_fifo(szPath, error)) return -1;  // the lengths come last, and belong to the front
    muxer.pFile.reset(std::fopen(szPath, "wbe"));
    if (!muxer.pFile) return -1;
    // What is pending here is written in large pieces, so that a failure is seen where it happens.
    std::setvbuf(muxer.pFile.get(), nullptr, _IONBF, 0);
    CByteWriter& head = muxer.pending;
    head.U32BE(32);
    head.Text("ftypisom");
    head.U32BE(512);
    head.Text("isomiso2avc1mp41");
    head.U32BE(8);
    head.Text("free");
    head.U32BE(8);
    head.Text("mdat");
    return Flush(muxer);
}

void MP4_SetVideoTrack(mp4muxer_t& muxer, uint8_t nCodec, uint32_t nWidth, uint32_t nHeight, uint32_t nFrameRate) {
    muxer.video.nCodec = nCodec;
    muxer.video.nWidth = nWidth;
    muxer.video.nHeight = nHeight;
    muxer.video.nFrameRate = nFrameRate > 0 ? nFrameRate : 25;
}

void MP4_SetAudioTrack(mp4muxer_t& muxer, uint8_t nCodec, uint32_t nSampleRate, uint32_t nSampleSize,
                       uint32_t nChannels) {
    muxer.audio.nCodec = nCodec;
    const bool bEncodable = nCodec != MP4_AAC && nSampleRate == 4000;  // at twice the rate
    muxer.audio.nSampleRate = bEncodable || AacRateIndex(nSampleRate) >= 0 ? nSampleRate : 0;
    muxer.audio.nSampleSize = nSampleSize;
    muxer.audio.nChannels = nChannels;
}

int32_t MP4_WriteVideoData(mp4muxer_t& muxer, const uint8_t* pData, size_t nLength) {
    if (muxer.video.nCodec == MP4_NoCodec) return 0;
    const Bytes data(pData, nLength);
    const uint64_t nOffset = GetPosition(muxer);
    bool bSync = false;
    StartCode code = MP4_FindStartCode(data, 0);
    while (code.nEnd < data.size()) {
        const StartCode next = MP4_FindStartCode(data, code.nEnd);
        const Bytes nalu = data.subspan(code.nEnd, next.nBegin - code.nEnd);
        if (!nalu.empty()) {
            bSync |= muxer.video.nCodec == MP4_H265 ? MP4_WriteH265Nalu(muxer, nalu) : MP4_WriteH264Nalu(muxer, nalu);
        }
        code = next;
    }
    return AddSample(muxer, muxer.video, nOffset, bSync);
}

std::chrono::microseconds MP4_GetSoundDuration(mp4muxer_t& muxer, const uint8_t* pData, size_t nLength) {
    if (muxer.audio.nCodec == MP4_AAC) return GetAacDuration(muxer, {pData, nLength});
    const bool bEncoded = muxer.audio.nCodec >= MP4_ToAAC && muxer.audio.nCodec <= MP4_ToAACLast && OpenEncoder(muxer);
    return bEncoded ? AAC_EncGetDuration(*muxer.pAACContext, nLength) : std::chrono::microseconds();
}

int32_t AAC_AnalyzeDataOpenStream(mp4muxer_t& muxer, const uint8_t* pData, size_t nLength,
                                  std::chrono::microseconds time) {
    const Bytes data(pData, nLength);
    if (muxer.audio.nCodec == MP4_AAC) return WriteReceivedAac(muxer, data, time);
    return muxer.audio.nCodec >= MP4_ToAAC && muxer.audio.nCodec <= MP4_ToAACLast ? EncodeSound(muxer, data, time) : 0;
}

int32_t MP4_StartWriteContent(mp4muxer_t& muxer) {
    DebugLine("MP4_StartWriteContent ...\n");
    if (!muxer.pFile) return -1;
    if (muxer.pAACContext) {
        AAC_EncFinish(*muxer.pAACContext);
        WriteEncoded(muxer);
    }
    if (Flush(muxer) != 0) DropLostSamples(muxer);
    if (!WriteIndex(muxer)) {
        muxer.bFailed = true;
        MakeRoomForIndex(muxer);
        WriteIndex(muxer);
    }
    if (std::fclose(muxer.pFile.release()) != 0) muxer.bFailed = true;
    return muxer.bFailed ? -1 : 0;
}

void MP4_FreeMuxer(mp4muxer_ptr& pMuxer) {
    if (pMuxer) DebugLine("all file size = %" PRIu64 "\n", pMuxer->nWritten);
    pMuxer.reset();
}

#include "player/images.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <numbers>

extern "C" {
#include <libavutil/imgutils.h>
}

namespace {

constexpr int32_t kNeutral = PictureAdjustment::kNeutral;
constexpr int32_t kMiddle = 128;       // grey, and no colour
constexpr int32_t kJpegQuantizer = 2;  // the finest in common use

uint8_t ToByte(int32_t nValue) {
    return static_cast<uint8_t>(std::clamp(nValue, 0, 255));
}

uint8_t* GetRow(const AVFrame& image, int nPlane, int32_t nRow) {
    return image.data[nPlane] + ptrdiff_t{nRow} * image.linesize[nPlane];
}

void CopyLuma(const AVFrame& from, const PictureRegion& region, const PictureAdjustment& adjustment, AVFrame& to) {
    std::array<uint8_t, 256> shades;
    for (int32_t n = 0; n < 256; ++n) {
        shades[static_cast<size_t>(n)] =
            ToByte(kMiddle + (n - kMiddle) * adjustment.nContrast / kNeutral + 2 * (adjustment.nBrightness - kNeutral));
    }
    for (int32_t nRow = 0; nRow < to.height; ++nRow) {
        const uint8_t* const pFrom = GetRow(from, 0, region.nTop + nRow) + region.nLeft;
        std::transform(pFrom, pFrom + to.width, GetRow(to, 0, nRow), [&](uint8_t nShade) { return shades[nShade]; });
    }
}

// The hue turns the colours, by half a circle at either end of its scale, and the saturation stretches them.
void CopyChroma(const AVFrame& from, const PictureRegion& region, const PictureAdjustment& adjustment, AVFrame& to) {
    constexpr int32_t kOne = 1024;
    const double angle = std::numbers::pi * (adjustment.nHue - kNeutral) / kNeutral;
    const auto nCos = static_cast<int32_t>(std::lround(std::cos(angle) * kOne * adjustment.nSaturation / kNeutral));
    const auto nSin = static_cast<int32_t>(std::lround(std::sin(angle) * kOne * adjustment.nSaturation / kNeutral));
    for (int32_t nRow = 0; nRow < (to.height + 1) / 2; ++nRow) {
        const uint8_t* const pFromU = GetRow(from, 1, region.nTop / 2 + nRow) + region.nLeft / 2;
        const uint8_t* const pFromV = GetRow(from, 2, region.nTop / 2 + nRow) + region.nLeft / 2;
        uint8_t* const pU = GetRow(to, 1, nRow);
        uint8_t* const pV = GetRow(to, 2, nRow);
        for (int32_t n = 0; n < (to.width + 1) / 2; ++n) {
            const int32_t nU = pFromU[n] - kMiddle;
            const int32_t nV = pFromV[n] - kMiddle;
            pU[n] = ToByte(kMiddle + (nU * nCos - nV * nSin) / kOne);
            pV[n] = ToByte(kMiddle + (nU * nSin + nV * nCos) / kOne);
        }
    }
}

AvPacketPtr EncodeImage(const AVFrame& image, AVCodecID eCodec, AVPixelFormat eFormat) {
    const AvFramePtr pImage = CScaler().Convert(image, image.width, image.height, eFormat);
    const AvCodecPtr pEncoder = OpenAvCodec(avcodec_find_encoder(eCodec), [&](AVCodecContext& codec) {
        codec.width = image.width;
        codec.height = image.height;
        codec.pix_fmt = eFormat;
        codec.time_base = {1, 1};
        codec.flags |= AV_CODEC_FLAG_QSCALE;
    });
    if (!pImage || !pEncoder) return nullptr;
    pImage->quality = kJpegQuantizer * FF_QP2LAMBDA;
    return EncodeAvFrame(*pEncoder, *pImage);
}

}  // namespace

void PackImage(const AVFrame& image, std::vector<uint8_t>& bytes) {
    const int nSize = std::max(av_image_get_buffer_size(AV_PIX_FMT_YUV420P, image.width, image.height, 1), 0);
    bytes.resize(static_cast<size_t>(nSize));
    av_image_copy_to_buffer(bytes.data(), nSize, image.data, image.linesize, AV_PIX_FMT_YUV420P, image.width,
                            image.height, 1);
}

AvFramePtr CutAndAdjust(const AVFrame& image, PictureRegion region, const PictureAdjustment& adjustment) {
    region.nRight = std::min(region.nRight, image.width);
    region.nBottom = std::min(region.nBottom, image.height);
    if (region.nLeft >= region.nRight || region.nTop >= region.nBottom) region = {0, 0, image.width, image.height};
    AvFramePtr pResult = MakeAvImage(region.nRight - region.nLeft, region.nBottom - region.nTop, AV_PIX_FMT_YUV420P);
    if (!pResult) return nullptr;
    pResult->colorspace = image.colorspace;
    CopyLuma(image, region, adjustment, *pResult);
    CopyChroma(image, region, adjustment, *pResult);
    return pResult;
}

bool SaveImage(const AVFrame& image, const std::string& strPath) {
    const AvPacketPtr pData = strPath.ends_with(".jpg") || strPath.ends_with(".jpeg")
                                  ? EncodeImage(image, AV_CODEC_ID_MJPEG, AV_PIX_FMT_YUVJ420P)
                                  : EncodeImage(image, AV_CODEC_ID_BMP, AV_PIX_FMT_BGR24);
    if (!pData) return false;
    std::FILE* const pFile = std::fopen(strPath.c_str(), "wbe");
    if (!pFile) return false;
    const auto nSize = static_cast<size_t>(pData->size);
    const bool bWritten = std::fwrite(pData->data, 1, nSize, pFile) == nSize;
    return std::fclose(pFile) == 0 && bWritten;
}

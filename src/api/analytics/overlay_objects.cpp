#include "qvnet/overlay_objects.h"

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <memory>
#include <span>

#include "api/api_server.h"
#include "media/formats/jpeg_exif.h"
#include "media/formats/picture_argument.h"
#include "metadata/overlay_objects.h"
#include "metadata/rq_metadata.h"

static_assert(sizeof(OverlayObjectInfo) == 2064 && offsetof(OverlayObjectInfo, nDirection) == 8);
static_assert(offsetof(OverlayObjectInfo, nPointCount) == 1040);
static_assert(sizeof(OverlayObjectInfo::stPoints) == RQMetadata::MAX_OVERLAY_POINTS * sizeof(OverlayObjectPoint));

using namespace RQMetadata;

namespace {

constexpr int32_t kWireCode = 100;
constexpr int32_t kAreaCode = 200;

// Sub-types that follow each other, and so do their codes.
struct CCodeRange {
    int32_t nFirst;
    int32_t nLast;
    int32_t nFirstCode;
};
constexpr CCodeRange kStaffCodes[] = {{1, 5, 400}};
constexpr CCodeRange kAtmCodes[] = {
    {1, 6, 210}, {7, 12, 251}, {13, 16, 301}, {18, 18, 201}, {19, 21, 305}, {22, 24, 351}, {25, 26, 257},
};

int32_t FindCode(std::span<const CCodeRange> ranges, int32_t nSubType) {
    for (const CCodeRange& range : ranges) {
        if (nSubType >= range.nFirst && nSubType <= range.nLast) return range.nFirstCode + nSubType - range.nFirst;
    }
    return 0;
}

int32_t GetEventCode(const OverlayObject& object) {
    constexpr int32_t kParkedCode = 450, kOtherParkingCode = 451, kPlateCode = 354;
    switch (object.eType) {
        case EXTRA_BOXES:
            if (object.nAssortment == 1) return FindCode(kStaffCodes, object.nEventType);
            return object.nAssortment == 2 ? FindCode(kAtmCodes, object.nEventType) : kAreaCode;
        case EXTRA_LINES:
            if (object.nAssortment == 1) return object.nEventType == 0 ? kParkedCode : kOtherParkingCode;
            return object.nAssortment == 2 && object.nEventType == 0 ? kPlateCode : 0;
        case EXTRA_WIRE:
            return kWireCode;
        default:
            return kAreaCode;
    }
}

void FillObject(const OverlayObject& object, OverlayObjectInfo& info) {
    info.nEventCode = GetEventCode(object);
    for (size_t i = 0; i < std::size(info.byColor); ++i)
        info.byColor[i] = static_cast<uint8_t>(object.nColor >> 8 * i);
    info.byBox = object.eType == EXTRA_BOXES ? 255 : 0;
    info.nDirection = object.nDirection;
    info.nObjectID = object.nObjectID;
    for (const OverlayPoint& point : object.points)
        info.stPoints[info.nPointCount++] = {point.nX, point.nY};
}

uint32_t ReadJpeg(const void* pPicture, size_t nLength, CJpegExif& reader) {
    if (!IsPicturePath(nLength)) return reader.ReadJpegBuffer(pPicture, nLength) ? kSuccess : QVNET_ERROR_BAD_DATA;
    const PictureFile pFile = OpenPictureFile(static_cast<const char*>(pPicture));
    if (!pFile) return QVNET_ERROR_FILE;
    return reader.ReadJpegFile(pFile.get()) ? kSuccess : QVNET_ERROR_BAD_DATA;
}

uint32_t GetOverlayObject(const void* pPicture, size_t nLength, std::span<OverlayObjectInfo> infos, int32_t& nCount) {
    constexpr size_t kLeastMetadata = 6;
    std::memset(infos.data(), 0, infos.size_bytes());
    nCount = 0;
    const auto pReader = std::make_unique<CJpegExif>();
    if (const uint32_t nError = ReadJpeg(pPicture, nLength, *pReader)) return nError;
    const JPEG_IMAGE_INFO& image = pReader->GetInfo();
    if (image.nCommentLength < kLeastMetadata) return QVNET_ERROR_BAD_DATA;
    DynaStruct::RegisterAllTables();
    const auto objects =
        ReadOverlayObjects({reinterpret_cast<const uint8_t*>(image.szComment), image.nCommentLength}, infos.size());
    if (!objects) return QVNET_ERROR_BAD_DATA;
    for (const OverlayObject& object : *objects)
        FillObject(object, infos[static_cast<size_t>(nCount++)]);
    return kSuccess;
}

}  // namespace

int32_t QVNET_GetOverlayObject(const void* pPicture, int32_t nLength, OverlayObjectInfo* pObjects, int32_t nMaxCount,
                               int32_t* pnCount) {
    return Report([=] {
        if (!pPicture || nLength == 0 || !pObjects || nMaxCount <= 0 || !pnCount) return QVNET_ERROR_PARAMETER;
        const auto nSize = static_cast<size_t>(std::max(nLength, 0));  // a negative length is a path's, too
        return GetOverlayObject(pPicture, nSize, {pObjects, static_cast<size_t>(nMaxCount)}, *pnCount);
    });
}
